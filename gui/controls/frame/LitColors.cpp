/*
 * Derives the interface's colours from the application's palette at each call, so that none goes
 * stale when the palette changes. Lines and bars shift the window colour, headings the highlight
 * colour, towards white on a dark palette and black on a light one.
 */
#include "gui/controls/frame/LitColors.h"

#include <QGuiApplication>
#include <QPalette>

namespace {

QColor MoveChannelsTo(const QColor& colour, int end, double share) {
    if (share <= 0 || share > 1) return colour;
    // The result is cut to a whole number: 100 moved towards 255 by 0.125 is 119.375 and gives
    // 119.
    const auto move = [&](int value) { return int((end - value) * share + value); };
    return {move(colour.red()), move(colour.green()), move(colour.blue()), colour.alpha()};
}

bool IsDarkPalette() { return GetDialogBackgroundColor().lightness() < 128; }

QColor SetOffFromBackground(double share) {
    return MoveChannelsTo(GetDialogBackgroundColor(), IsDarkPalette() ? 255 : 0, share);
}

} // namespace

QColor LightenColor(const QColor& colour, double share) {
    return MoveChannelsTo(colour, 255, share);
}

QColor DarkenColor(const QColor& colour, double share) { return MoveChannelsTo(colour, 0, share); }

QColor GetDialogBackgroundColor() { return QGuiApplication::palette().color(QPalette::Window); }

QColor GetGridLineColor() { return SetOffFromBackground(0.075); }

QColor GetBarCaptionColor() { return SetOffFromBackground(0.125); }

QColor GetHeadingColor() {
    const QColor accent = QGuiApplication::palette().color(QPalette::Active, QPalette::Highlight);
    return IsDarkPalette() ? LightenColor(accent, 0.4) : DarkenColor(accent, 0.25);
}
