/*
 * Draws a widget's picture with its shadow and border, and derives the height from the image while
 * the proportions are kept. The base class asks for the outline and the mask of the shape; Draw
 * discards what was built from them once the image has other pixels.
 */
#include "engine/paper/images/LitDraw2dWidgetImage.h"

#include "engine/render/images/LitImage.h"
#include "engine/render/images/LitRasterSurfaceBase.h"
#include "sgl/geosets/sglDataPtr.h"

#include <cmath>

// Defined here, where the include of sglDataPtr.h makes the type behind m_masked complete.
CLitDraw2dWidgetImagePaperSpace::CLitDraw2dWidgetImagePaperSpace() = default;
CLitDraw2dWidgetImagePaperSpace::~CLitDraw2dWidgetImagePaperSpace() = default;

void CLitDraw2dWidgetImagePaperSpace::CopyFrom(const CLitModifiable& source) {
    if (const auto* const other = dynamic_cast<const CLitDraw2dWidgetImagePaperSpace*>(&source))
        m_picture.CopyFrom(other->m_picture);
    CLitDraw2dWidgetPaperSpace::CopyFrom(source);
}

// At a width of 80, an image of 400 by 200 gives 40. The stored height still supplies the sign, so
// -10 turns this into -40; it is returned unchanged when there is no image or the image has no
// width.
float CLitDraw2dWidgetImagePaperSpace::GetHeight() const {
    const CLitImage* const image = m_bKeepAspectRatio ? m_picture.GetImage() : nullptr;
    if (!image || image->GetWidth() <= 0) return m_fHeight;
    const float height = GetWidth() * float(image->GetHeight()) / float(image->GetWidth());
    return std::copysign(height, m_fHeight);
}

QPolygonF CLitDraw2dWidgetImagePaperSpace::GetOutline(const QRectF& rect) const {
    // An ellipse drawn with four points is a rhombus, so one function serves both shapes. The
    // remaining shapes, LIT_SHAPE_USER among them, have the plain rectangle as outline.
    constexpr int ELLIPSE_POINTS = 64, RHOMBUS_POINTS = 4;
    switch (m_picture.GetShape()) {
    case LIT_SHAPE_ELLIPSE:
        return GetEllipse(rect, ELLIPSE_POINTS);
    case LIT_SHAPE_RHOMBUS:
        return GetEllipse(rect, RHOMBUS_POINTS);
    default:
        return GetCorners(rect);
    }
}

LitRef<CLitRasterSurfaceBase> CLitDraw2dWidgetImagePaperSpace::GetShapeMask() const {
    const auto mask = LitMake<CLitRasterSurfaceBase>();
    return mask->FromImage(m_picture.GetImage(), true) ? mask : nullptr;
}

void CLitDraw2dWidgetImagePaperSpace::Draw(const CLitDC& dc, const CLitColor& color) {
    const CLitImage* const image = m_picture.GetImage();
    // Pixels are compared by identity. m_masked holds a reference to the former ones, so their
    // address can't be reused by a new image and pass for unchanged.
    if (const auto pixels = image ? image->GetPixels() : nullptr; pixels != m_masked) {
        m_masked = pixels;
        InvalidateShapeMask();
    }
    CLitDraw2dWidgetPaperSpace::Draw(dc, color);
}

void CLitDraw2dWidgetImagePaperSpace::DrawBody(const CLitViewport& viewport, const QRectF& rect,
                                               const CLitColor& color) {
    // Alpha 51 gives 0.2, and the shadow and border fade with the picture. The shadow is drawn
    // first to lie beneath it, the border last to lie on top.
    const float opacity = float(color.m_nAlpha) / 255;
    DrawShadow(viewport, rect, opacity);
    ApplyColorGL(color);
    m_picture.Draw(rect);
    if (m_picture.HasBorder()) DrawBorder(rect, opacity);
}

QRectF CLitDraw2dWidgetImage::GetPixelRect(const CLitViewport* viewport) const {
    QRectF rect = CLitDraw2dWidgetImagePaperSpace::GetPixelRect(viewport);
    // At 200 pixels wide, an image of 400 by 300 becomes 150 high. The top left corner stays where
    // the base class put it.
    if (const CLitImage* const image = m_bKeepAspectRatio ? m_picture.GetImage() : nullptr)
        rect.setHeight(rect.width() * image->GetHeight() / image->GetWidth());
    return rect;
}
