#pragma once

#include "platform/Texts.h"

/// In the files of texts, those of a dialog or page stand under the numbers of the dialog and of
/// the control: `12020.12022 Enter the name`. Control 0 is the caption.
namespace platform {

/// The number by which `text` finds it.
constexpr int controlText(int dialog, int control) { return -(dialog * 0x10000 + control); }

} // namespace platform
