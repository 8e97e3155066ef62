#pragma once

#include <QSize>
#include <QSizeF>

class CLitImageProperties;

/// Pixels of a picture that is as wide on paper: it is drawn for that, not enlarged from the
/// screen.
int LitGetPrintWidth(double inches);

/// The size of an image once the settings' rules have derived what the user left open.
struct LitImageSize {
    /// `aspect` is width by height of what is rendered, `paper` its size in millimetres. `scale`
    /// makes the image finer, not larger on paper.
    LitImageSize(const CLitImageProperties& settings, double aspect, const QSizeF& paper,
                 int scale = 1);

    /// Empty when the settings give no size that an int holds.
    QSize m_pixels;
    QSizeF m_millimeters;
    /// Dots per inch.
    QSizeF m_resolution;
};
