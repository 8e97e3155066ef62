/*
 * Turns a text into a small picture and draws it as a textured quad that keeps its size in pixels.
 * RenderText has the toolkit paint the glyphs' coverage, packs it into the chosen layout and keeps
 * the result in a Picture, which a cache and the bitmaps share. DrawAt projects the anchor through
 * the current matrices, has the texture made on the first draw and lays the quad over the
 * viewport. Without a picture DrawAt does nothing and the getters report emptiness, so a failed
 * RenderText leaves a usable object.
 */
#include "engine/render/images/LitBitmap.h"

#include "engine/render/gl/LitClipPlanes.h"
#include "Fennix/values/LitColor.h"
#include "Fennix/values/LitLogFont.h"
#include "sgl/geosets/sglDataPtr.h"
#include "sgl/state/sglStateCache.h"
#include "sgl/texture/sglTexture2D.h"

#include <QCache>
#include <QFontMetrics>
#include <QImage>
#include <QPainter>

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

/// Longer sides are cut off, in pixels: fonts and texts come from documents.
constexpr int MAX_TEXT_SIDE = 4096;
// Counts bytes of packed pixels: a text of 100 by 20 pixels in LIT_RGBA costs 8000, so about a
// thousand of them fit.
constexpr qsizetype TEXT_CACHE_BYTES = 8 << 20;

// Yields 0 for LIT_NONE and for numbers beyond the table, which is how RenderText recognises a
// layout that it can't render.
int CountComponents(CLitBitmap::Mode mode) {
    constexpr int components[] = {0, 1, 3, 4, 1, 2};
    return mode < std::size(components) ? components[mode] : 0;
}

// Needs a mode with at least one component, as RenderText has checked: LIT_LUMINANCE_ALPHA has 2
// and takes formats[1].
GLenum GetTextFormat(CLitBitmap::Mode mode) {
    constexpr GLenum formats[] = {GL_ALPHA, GL_LUMINANCE_ALPHA, GL_RGB, GL_RGBA};
    return formats[CountComponents(mode) - 1];
}

/// How much of each pixel the glyphs cover; null when the text has no extent.
QImage RasterizeText(const QFont& font, const QString& text, Qt::Alignment alignment) {
    // Measuring and painting share these flags, so that tabs take the same room in both.
    // TextDontClip lets slanted glyphs run on into the overhang.
    const int flags = Qt::TextExpandTabs | Qt::TextDontClip;
    const QFontMetrics metrics(font);
    const QSize measured = metrics.size(flags, text);
    if (measured.isEmpty()) return {};
    // Italic glyphs lean out beyond their advance.
    const QSize overhang(font.italic() ? metrics.ascent() / 4 : 0, 0);
    QImage coverage((measured + overhang).boundedTo({MAX_TEXT_SIDE, MAX_TEXT_SIDE}),
                    QImage::Format_Alpha8);
    // A new QImage holds undefined bytes.
    coverage.fill(0);
    QPainter painter(&coverage);
    painter.setFont(font);
    // Lines are aligned within the measured width, without the overhang; vertical alignment is
    // masked out.
    painter.drawText(QRect({}, measured), flags | int(alignment & Qt::AlignHorizontal_Mask), text);
    return coverage;
}

// Goes from the last row to the first, since OpenGL takes the bottom row first, and drops the
// padding that QImage may have at the end of a row.
std::unique_ptr<std::uint8_t[]> PackText(const QImage& coverage, CLitBitmap::Mode mode) {
    const int components = CountComponents(mode);
    // Zeroed by make_unique, so the colour bytes that the loop skips stay black.
    auto pixels = std::make_unique<std::uint8_t[]>(std::size_t(coverage.width()) *
                                                   coverage.height() * components);
    std::uint8_t* pixel = pixels.get();
    for (int y = coverage.height() - 1; y >= 0; --y) {
        const std::uint8_t* const row = coverage.constScanLine(y);
        for (int x = 0; x < coverage.width(); ++x, pixel += components) {
            // LIT_RGB has no alpha and inverts the coverage instead: 255 becomes 0, black on
            // white. The other layouts take it as their last byte, pixel[3] for LIT_RGBA.
            if (mode == CLitBitmap::LIT_RGB)
                std::fill_n(pixel, 3, std::uint8_t(255 - row[x]));
            else
                pixel[components - 1] = row[x];
        }
    }
    return pixels;
}

/// Normalised device coordinates in the current matrices; none behind the viewer.
std::optional<sglVec3d> ProjectToDevice(const sglVec3f& position) {
    sglVec4d point{position.x, position.y, position.z, 1};
    // Modelview first, then projection. OpenGL stores matrices by column, so the elements of one
    // row lie 4 apart.
    for (const GLenum name : {GL_MODELVIEW_MATRIX, GL_PROJECTION_MATRIX}) {
        double m[16];
        glGetDoublev(name, m);
        const sglVec4d former = point;
        for (int row = 0; row < 4; ++row)
            point[row] = former.dot({m[row], m[4 + row], m[8 + row], m[12 + row]});
    }
    // Written so that a NaN fails as well. x and y may still lie beyond -1 to 1, for a text whose
    // corner is outside the view.
    if (!(point.w > 0)) return std::nullopt;
    return point.xyz() / point.w;
}

// Works in pixels from the viewport's lower left corner, one texel to a pixel. The three matrices
// are put back; the matrix mode ends as GL_MODELVIEW.
void DrawTextQuad(const QSize& size, const sglVec3d& corner) {
    GLint view[4];
    glGetIntegerv(GL_VIEWPORT, view);
    // On whole pixels, so that the glyphs stay sharp.
    const double left = std::round((corner.x + 1) * view[2] / 2);
    // In a viewport 600 pixels high, y = 0.5 gives 1.5 * 600 / 2 = 450.
    const double bottom = std::round((corner.y + 1) * view[3] / 2);
    // An anchor outside the depth range is drawn at its nearer end, where the quad would otherwise
    // be clipped.
    const double depth = std::clamp(corner.z, -1.0, 1.0);
    glMatrixMode(GL_TEXTURE);
    glPushMatrix();
    glLoadIdentity();
    glMatrixMode(GL_PROJECTION);
    glPushMatrix();
    glLoadIdentity();
    // Near 1 and far -1 let z through unchanged, so the quad gets the anchor's own device depth.
    glOrtho(0, view[2], 0, view[3], 1, -1);
    glMatrixMode(GL_MODELVIEW);
    glPushMatrix();
    glLoadIdentity();
    glBegin(GL_QUADS);
    for (const auto& [s, t] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}}) {
        glTexCoord2i(s, t);
        glVertex3d(left + s * size.width(), bottom + t * size.height(), depth);
    }
    glEnd();
    for (const GLenum matrix : {GL_TEXTURE, GL_PROJECTION, GL_MODELVIEW}) {
        glMatrixMode(matrix);
        glPopMatrix();
    }
}

} // namespace

// Owned jointly by the cache and the bitmaps: a text that the cache drops lives on while a bitmap
// holds it.
struct CLitBitmap::Picture {
    Picture(const QImage& coverage, Mode layout)
        : size(coverage.size()),
          mode(layout),
          pixels(sglMake<sglDeleteableDataPtr<std::uint8_t>>(PackText(coverage, layout))) {}

    /// The texture is made by the first draw: only then the driver's limits are known.
    void Bind() const {
        if (!texture) {
            texture = sglMake<sglTexture2D>();
            texture->setImage(pixels, GetTextFormat(mode), GL_UNSIGNED_BYTE, size.width(),
                              size.height());
            texture->setMinFilter(GL_NEAREST);
            texture->setMagFilter(GL_NEAREST);
        }
        texture->bind();
        sglStateCache cache;
        texture->apply(cache, 0);
    }

    QSize size;
    Mode mode;
    sglRef<sglDeleteableDataPtr<std::uint8_t>> pixels;
    // Null until the first Bind; mutable because the sharers hold the picture as const.
    mutable sglRef<sglTexture2D> texture;
};

bool CLitBitmap::RenderText(const CLitLogFont& font, const QString& text, Mode mode,
                            Qt::Alignment alignment, float scale) {
    // Dropped first, so that a failure below leaves no pixels.
    m_picture = nullptr;
    if (text.isEmpty() || !CountComponents(mode)) return false;
    QFont face = font.ToFont();
    // A font sized in points has a pixelSize of -1; QFontInfo tells what it comes to. 12 pixels at
    // a scale of 1.5 become 18.
    const int height = face.pixelSize() > 0 ? face.pixelSize() : QFontInfo(face).pixelSize();
    face.setPixelSize(int(std::clamp(std::round(float(height) * scale), 1.0f, 1024.0f)));
    if (mode == LIT_MONOCHROME) face.setStyleStrategy(QFont::NoAntialias);

    using Shared = std::shared_ptr<const Picture>;
    // Never destroyed: at exit the textures' contexts are gone.
    static auto* const cache = new QCache<QString, Shared>(TEXT_CACHE_BYTES);
    const QString key =
        face.key() + QChar(char16_t(mode)) + QChar(char16_t(alignment.toInt())) + text;
    // The scaled size is in the key through face.key(), so the same text at another scale is
    // another entry.
    if (const Shared* const known = cache->object(key)) {
        m_picture = *known;
        return true;
    }
    const QImage coverage = RasterizeText(face, text, alignment);
    if (coverage.isNull()) return false;
    m_picture = std::make_shared<const Picture>(coverage, mode);
    // QCache deletes at once an entry that costs more than the whole limit; m_picture already
    // holds its own share by then.
    cache->insert(key, new Shared(m_picture), coverage.sizeInBytes() * CountComponents(mode));
    return true;
}

void CLitBitmap::DrawAt(float alpha, const sglVec3f& color, const sglVec3f& position) const {
    if (!m_picture) return;
    GLint renderMode = GL_RENDER;
    glGetIntegerv(GL_RENDER_MODE, &renderMode);
    // For picks and feedback a text is its anchor.
    if (renderMode != GL_RENDER) return glRasterPos3fv(position.data());
    const std::optional<sglVec3d> corner = ProjectToDevice(position);
    if (!corner) return;

    // Covers the state altered below, including the clip planes' switches and the texture binding.
    // The early returns come before it, so push and pop stay paired.
    glPushAttrib(GL_CURRENT_BIT | GL_ENABLE_BIT | GL_POLYGON_BIT | GL_TEXTURE_BIT);
    for (const GLenum capability : {GL_LIGHTING, GL_CULL_FACE, GL_POLYGON_STIPPLE,
                                    GL_POLYGON_SMOOTH, GL_TEXTURE_GEN_S, GL_TEXTURE_GEN_T})
        glDisable(capability);
    LitDisableAllClipPlanes();
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    m_picture->Bind();
    // Adds the colours and multiplies the alphas: black glyphs take on `color`, while the white of
    // LIT_RGB stays white.
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_ADD);
    glColor4f(color.x, color.y, color.z, alpha);
    DrawTextQuad(m_picture->size, *corner);
    glPopAttrib();
}

void CLitBitmap::DrawAt(const CLitColor& color, const sglVec3f& position) const {
    const sglVec3f parts{float(color.m_nRed), float(color.m_nGreen), float(color.m_nBlue)};
    DrawAt(color.m_nAlpha / 255.0f, parts / 255.0f, position);
}

QSize CLitBitmap::GetSize() const { return m_picture ? m_picture->size : QSize(0, 0); }

CLitBitmap::Mode CLitBitmap::GetMode() const { return m_picture ? m_picture->mode : LIT_NONE; }

int CLitBitmap::GetComponents() const { return CountComponents(GetMode()); }

const std::uint8_t* CLitBitmap::GetPixels() const {
    return m_picture ? m_picture->pixels->getArray() : nullptr;
}
