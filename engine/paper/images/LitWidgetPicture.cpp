/*
 * Shows a texture's image cut to a shape, and tells where the result can be seen. Changing the
 * shape or the mask only clears `m_source`. The cut is made in GetImage, which compares the
 * texture's pixels with `m_source` and refreshes `m_cut` and `m_drawn` together. Draw and
 * IsOpaqueAt go through it first, so both work on the present cut.
 */
#include "engine/paper/images/LitWidgetPicture.h"

#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitTexture.h"
#include "sgl/geosets/sglDataPtr.h"

#include <algorithm>

#include <GL/gl.h>

LitWidgetPicture::LitWidgetPicture() = default;
LitWidgetPicture::~LitWidgetPicture() = default;

void LitWidgetPicture::CopyFrom(const LitWidgetPicture& source) {
    m_texture = source.m_texture;
    m_nShape = source.m_nShape;
    m_maskPath = source.m_maskPath;
    m_maskFile = source.m_maskFile;
    // The cut isn't copied; with no source noted, this object makes its own at the next GetImage.
    m_source = nullptr;
}

void LitWidgetPicture::SetTexture(CLitTexture* texture) { m_texture = texture; }

void LitWidgetPicture::SetShape(LitImageShape shape) {
    if (std::exchange(m_nShape, shape) != shape) m_source = nullptr;
}

void LitWidgetPicture::SetMask(const QString& path, const QString& file) {
    m_maskPath = path;
    m_maskFile = file;
    m_source = nullptr; // the same file may have been written anew
}

CLitImage* LitWidgetPicture::GetImage() const {
    CLitImage* const source = m_texture ? m_texture->GetImage() : nullptr;
    if (!source || !source->HasPixels()) return nullptr;
    // SetTexture resets nothing, since another texture's pixels are noticed here.
    if (source->GetPixels() != m_source) {
        m_source = source->GetPixels();
        m_cut = ApplyShapeMask(source);
        m_drawn.SetImage(m_cut.get());
    }
    return m_cut.get();
}

// Returns `source` itself where nothing is cut, also when the user's mask has no path or can't be
// applied. Otherwise the work is done on a clone, as the texture still uses the source.
LitRef<CLitImage> LitWidgetPicture::ApplyShapeMask(const LitRef<CLitImage>& source) const {
    if (m_nShape == LIT_SHAPE_NONE || (m_nShape == LIT_SHAPE_USER && m_maskPath.isEmpty()))
        return source;
    const LitRef<CLitImage> cut = LitClone(*source);
    cut->RemoveBackground();
    if (m_nShape == LIT_SHAPE_AUTO) return cut;
    if (m_nShape == LIT_SHAPE_ELLIPSE) cut->ApplyEllipseMask();
    if (m_nShape == LIT_SHAPE_RHOMBUS) cut->ApplyDiamondMask();
    if (m_nShape == LIT_SHAPE_USER && !cut->SetAlphaFile(m_maskFile, 1)) return source;
    cut->MultiplyAlpha(*source); // the mask has replaced the opacity
    return cut;
}

bool LitWidgetPicture::IsOpaqueAt(const QPointF& point) const {
    constexpr std::uint8_t FAINTEST_SEEN = 10;
    const CLitImage* const image = GetImage();
    if (!image || image->GetFormat() != GL_RGBA) return true;
    // Of 200 pixels, 0.5 gives index 100; 1.0 would give 200 and is held at 199.
    const auto index = [](double fraction, std::uint32_t count) {
        return std::uint32_t(std::clamp(fraction * count, 0.0, count - 1.0));
    };
    // The point counts from the top but rows count from the bottom: y = 0 gives the last row.
    const std::uint8_t* const pixel = image->GetPixel(index(point.x(), image->GetWidth()),
                                                      index(1 - point.y(), image->GetHeight()));
    return pixel && pixel[3] >= FAINTEST_SEEN;
}

void LitWidgetPicture::Draw(const QRectF& rect) const {
    if (GetImage()) m_drawn.Draw(rect);
}
