#pragma once

#include <cstdint>

/// Whether properties of this id are widths and sizes in millimetres of the sheet. They have no
/// kind of quantity: the document's unit of lengths is that of the model.
bool LitIsSheetWidth(std::int32_t id);
