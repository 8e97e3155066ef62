#pragma once

#include <optional>

class CLitViewport;

/// How many times as large the sheet would have to be to hold all that the window shows: 1 where
/// everything stands on the sheet, and where the sheet itself is shown. Empty for a document that
/// nobody has laid out: it has only its model.
std::optional<double> LitCountSeenSheets(CLitViewport& viewport);
