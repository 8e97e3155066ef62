#include "engine/annotations/labels/LitTextCoverage.h"

#include "engine/annotations/lines/LitPrimitiveBatch.h"
#include "engine/geometry/math/LitBBox.h"
#include "engine/vectorize/LitVectorFontServer.h"
#include "sgl/sgl.h"

#include <QImage>
#include <QPainter>
#include <QTransform>

#include <algorithm>
#include <array>

#include <GL/gl.h>

namespace {

/// Empty, and at least so large. It stays for all texts: a new picture's painter would first have
/// to find out how much memory letters take.
QImage& GetCanvas(const QSize& size) {
    static QImage s_canvas;
    // Pictures of other kinds are painted by several threads, which are woken up for each glyph.
    if (s_canvas.size().expandedTo(size) != s_canvas.size())
        s_canvas = QImage(s_canvas.size().expandedTo(size), QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < size.height(); ++y)
        std::fill_n(reinterpret_cast<QRgb*>(s_canvas.scanLine(y)), size.width(), QRgb(0));
    return s_canvas;
}

/// The first row is the lowest. The last one lies above the area and is covered wholly.
QImage PaintCoverage(const LitGlyphLine& line, const QRect& area, float emPixels) {
    QImage& canvas = GetCanvas(area.size());
    QPainter painter(&canvas);
    painter.setRenderHint(QPainter::Antialiasing);
    for (const VectorGlyph& glyph : line.m_glyphs) {
        const QPointF place = QPointF(glyph.m_position.x, glyph.m_position.y) * emPixels;
        painter.setTransform(QTransform::fromTranslate(place.x() - area.x(), place.y() - area.y())
                                 .scale(emPixels, emPixels));
        painter.fillPath(glyph.m_shape->m_path, Qt::black);
    }
    painter.end();
    QImage image(area.width(), area.height() + 1, QImage::Format_Alpha8);
    for (int y = 0; y < area.height(); ++y) {
        const auto* const row = reinterpret_cast<const QRgb*>(canvas.constScanLine(y));
        std::transform(row, row + area.width(), image.scanLine(y),
                       [](QRgb pixel) { return std::uint8_t(qAlpha(pixel)); });
    }
    std::ranges::fill_n(image.scanLine(area.height()), area.width(), std::uint8_t(255));
    return image;
}

} // namespace

bool LitTextCoverage::Suits(const CLitBBox& bound, float emPixels) {
    constexpr float LARGEST_EM = 200, LARGEST_SIDE = 2000;
    return emPixels <= LARGEST_EM && bound.GetMaxSize() * emPixels <= LARGEST_SIDE;
}

// With an empty pixel all around.
QRect LitTextCoverage::GetArea(const CLitBBox& bound, float emPixels) {
    const sglVec3f low = bound.min * emPixels, high = bound.max * emPixels;
    return QRectF(QPointF(low.x, low.y), QPointF(high.x, high.y))
        .toAlignedRect()
        .adjusted(-1, -1, 1, 1);
}

LitTextCoverage::LitTextCoverage(const LitGlyphLine& line, const CLitBBox& bound, float emPixels)
    : m_fEmPixels(emPixels),
      m_area(GetArea(bound, emPixels)),
      m_nContextGroup(sgl::getCurrentGroup()) {
    const QImage image = PaintCoverage(line, m_area, emPixels);
    GLint former = 0;
    glGetIntegerv(GL_TEXTURE_BINDING_2D, &former);
    glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
    glGenTextures(1, &m_nTexture);
    glBindTexture(GL_TEXTURE_2D, m_nTexture);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4); // as the image's rows are
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_INTENSITY8, image.width(), image.height(), 0, GL_LUMINANCE,
                 GL_UNSIGNED_BYTE, image.constBits());
    glPopClientAttrib();
    glBindTexture(GL_TEXTURE_2D, unsigned(former));
}

LitTextCoverage::~LitTextCoverage() { sgl::releaseTexture(m_nTexture, m_nContextGroup); }

bool LitTextCoverage::Serves(float emPixels) const {
    // Sizes that are worked out from matrices vary a little from frame to frame.
    constexpr float TOLERANCE = 0.004f;
    return std::abs(emPixels - m_fEmPixels) <= TOLERANCE * m_fEmPixels &&
           m_nContextGroup == sgl::getCurrentGroup();
}

void LitTextCoverage::Draw() const {
    const float rows = float(m_area.height() + 1), top = 1 - 1 / rows;
    const auto getCorner = [&](int x, int y) -> LitPrimitiveBatch::Corner {
        return {{float(m_area.x() + x * m_area.width()), float(m_area.y() + y * m_area.height())},
                {float(x), float(y) * top}};
    };
    const std::array corners{getCorner(0, 0), getCorner(1, 0), getCorner(1, 1), getCorner(0, 1)};
    if (LitPrimitiveBatch::AddCovered({m_nTexture, {0.5f, 1 - 0.5f / rows}}, corners)) return;
    const LitModulation texture(m_nTexture);
    glEnable(GL_TEXTURE_2D);
    glBegin(GL_QUADS);
    for (const auto& [position, texture] : corners) {
        glTexCoord2fv(texture.data());
        glVertex2fv(position.data());
    }
    glEnd();
    glDisable(GL_TEXTURE_2D);
}
