#pragma once

#include <QSize>
#include <QSizeF>

class CLitImageProperties;

/// The size of an image once the settings' rules have derived what the user left open.
struct LitImageSize {
    /// `aspect` is width by height of what is rendered, `paper` its size in millimetres.
    LitImageSize(const CLitImageProperties& settings, double aspect, const QSizeF& paper);

    /// Empty when the settings give no size that an int holds.
    QSize m_pixels;
    QSizeF m_millimeters;
    /// Dots per inch.
    QSizeF m_resolution;
};
