/*
 * Turns a toolkit image into the tightly packed, bottom-up bytes that OpenGL uploads. The file and
 * resource loaders both end in LoadFromBitmap, which applies the key colour, scales if asked to
 * and copies the rows. SetRGBAOutput must come before loading, as it discards what is there.
 */
#include "engine/render/images/LitGLBitmap.h"

#include "engine/render/images/LitImage.h"
#include "platform/GlContext.h"

#include <QImage>

#include <algorithm>
#include <bit>
#include <limits>

#include <GL/gl.h>

namespace {

// Of two that are equally near, the lower.
int GetNearestPowerOfTwo(int side, int largest) {
    // A side of 100 lies between 64 and 128 and becomes 128; 96 becomes 64. The comparison with
    // half the limit keeps the doubled side within it.
    const auto lower = int(std::bit_floor(unsigned(std::min(side, largest))));
    return lower <= largest / 2 && 2 * lower - side < side - lower ? 2 * lower : lower;
}

} // namespace

void CLitGLBitmap::SetRGBAOutput(const CLitColor& key) {
    Reset();
    m_bRGBA = true;
    m_keyColor = key;
}

bool CLitGLBitmap::LoadFromFile(const QString& path) { return LoadFromBitmap(QImage(path, "BMP")); }

bool CLitGLBitmap::LoadFromResource(int id) {
    return LoadFromBitmap(CLitImage::ReadBitmapResource(id));
}

bool CLitGLBitmap::LoadFromBitmap(const QImage& bitmap) {
    Reset();
    QImage image = Convert(bitmap);
    // Scaling comes after the key colour, because smoothing mixes colours and the exact comparison
    // would then miss pixels.
    if (m_bPowerOfTwo && !image.isNull()) image = ScaleToPowerOfTwo(image);
    image.convertTo(m_bRGBA ? QImage::Format_RGBA8888 : QImage::Format_RGB888);
    if (image.isNull()) return false;

    m_nWidth = image.width();
    m_nHeight = image.height();
    const std::size_t rowSize = std::size_t(m_nWidth) * (m_bRGBA ? 4 : 3);
    m_pixels.reserve(rowSize * std::size_t(m_nHeight));
    // The toolkit's rows start at the top and may be padded, hence the reverse order and the copy
    // by row size.
    for (int y = m_nHeight - 1; y >= 0; --y)
        m_pixels.insert(m_pixels.end(), image.constScanLine(y), image.constScanLine(y) + rowSize);
    return true;
}

void CLitGLBitmap::Reset() {
    m_pixels = {};
    m_nWidth = m_nHeight = 0;
}

QImage CLitGLBitmap::Convert(const QImage& bitmap) const {
    QImage image = bitmap.convertToFormat(m_bRGBA ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    if (!m_bRGBA || bitmap.hasAlphaChannel()) return image;
    const QRgb key = qRgb(m_keyColor.m_nRed, m_keyColor.m_nGreen, m_keyColor.m_nBlue);
    for (int y = 0; y < image.height(); ++y) {
        auto* const row = reinterpret_cast<QRgb*>(image.scanLine(y));
        // The conversion made the pixels opaque, so the key needs alpha 255 to match; only its
        // alpha is cleared.
        std::replace(row, row + image.width(), key, key & RGB_MASK);
    }
    return image;
}

QImage CLitGLBitmap::ScaleToPowerOfTwo(const QImage& image) {
    GLint largest = std::numeric_limits<GLint>::max();
    if (platform::GlContext::current()) glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largest);
    return image.scaled(GetNearestPowerOfTwo(image.width(), largest),
                        GetNearestPowerOfTwo(image.height(), largest), Qt::IgnoreAspectRatio,
                        Qt::SmoothTransformation);
}
