#pragma once

#include <QColor>

/// Moves every channel towards white or black by a share in (0, 1]; other shares change nothing.
/// @{
QColor LightenColor(const QColor& colour, double share);
QColor DarkenColor(const QColor& colour, double share);
/// @}

/// Colours of the interface. They follow the desktop's palette, also a dark one.
/// @{
QColor GetDialogBackgroundColor();
QColor GetGridLineColor();
/// Behind the captions of panes and pages.
QColor GetBarCaptionColor();
/// Text of the headings of sections and lists.
QColor GetHeadingColor();
/// @}
