/*
 * Derives an image's pixels and its size on paper from the settings. The constructor takes the
 * stored values, multiplies pixels and resolution by the scale, lets the paper replace the
 * millimetres, applies the aspect and at last derives pixels or millimetres from the rest. The
 * order matters, since each step reads what the earlier ones left.
 */
#include "engine/passes/images/LitImageSize.h"

#include "engine/settings/profiles/LitImageProperties.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr double MILLIMETERS_PER_INCH = 25.4;

/// "ViewportManager.HiResolutionSlaveParameter"
enum DerivedQuantity : std::uint32_t { DERIVED_PIXELS = 0, DERIVED_MILLIMETERS = 2 };

// Rounds halves up. Zero, negative numbers, NaN and lengths beyond an int become 0, which makes
// the size empty.
int RoundToPixels(double length) {
    return length > 0 && length < std::numeric_limits<int>::max() ? int(length + 0.5) : 0;
}

} // namespace

int LitGetPrintWidth(double inches) {
    // 6.5 inches give 1300 pixels; from 20 inches on it stays at 4000.
    constexpr double DOTS_PER_INCH = 200, WIDEST = 4000;
    return int(std::min(inches * DOTS_PER_INCH, WIDEST));
}

LitImageSize::LitImageSize(const CLitImageProperties& settings, double aspect, const QSizeF& paper,
                           int scale)
    : m_pixels(RoundToPixels(double(settings.GetHiResolutionSizeX()) * scale),
               RoundToPixels(double(settings.GetHiResolutionSizeY()) * scale)),
      m_millimeters(settings.GetHiResolutionSizeXmm(), settings.GetHiResolutionSizeYmm()),
      m_resolution(QSizeF(settings.GetHiResolutionDPIX(), settings.GetHiResolutionDPIY()) * scale) {
    const bool usesPaper = settings.GetHiResolutionUseDocPaper() && !paper.isEmpty();
    if (usesPaper) m_millimeters = paper;

    QSizeF dpi = m_resolution;
    // The width leads if both proportions are to be kept: 1600 pixels at an aspect of 1.6 give a
    // height of 1000.
    if (settings.GetHiResolutionKARY()) {
        m_pixels.setHeight(RoundToPixels(m_pixels.width() / aspect));
        m_millimeters.setHeight(m_millimeters.width() / aspect);
        dpi.setHeight(dpi.width());
    } else if (settings.GetHiResolutionKARX()) {
        m_pixels.setWidth(RoundToPixels(m_pixels.height() * aspect));
        m_millimeters.setWidth(m_millimeters.height() * aspect);
        dpi.setWidth(dpi.height());
    }

    const std::uint32_t derived = settings.GetHiResolutionSlaveParameter();
    // 210 mm at 300 dots per inch give 2480 pixels.
    if (derived == DERIVED_PIXELS)
        m_pixels = {RoundToPixels(dpi.width() * m_millimeters.width() / MILLIMETERS_PER_INCH),
                    RoundToPixels(dpi.height() * m_millimeters.height() / MILLIMETERS_PER_INCH)};
    else if (derived == DERIVED_MILLIMETERS && !usesPaper && !dpi.isEmpty())
        m_millimeters = QSizeF(m_pixels.width() / dpi.width(), m_pixels.height() / dpi.height()) *
                        MILLIMETERS_PER_INCH;
}
