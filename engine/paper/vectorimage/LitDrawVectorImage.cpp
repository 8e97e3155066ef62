/*
 * Shows a vector image as a widget on the sheet and writes it to vector output. GetLayout turns
 * the widget's rectangle into placement, line unit and opacity, and both screen drawing and export
 * start from it. The shape then decides the outline, which hit tests and masks use as well.
 */
#include "engine/paper/vectorimage/LitDrawVectorImage.h"

#include "engine/document/core/LitVornic.h"
#include "engine/paper/widgets/Lit2dWidgetPanel.h"
#include "engine/render/images/LitRasterSurfaceBase.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitDC.h"

void CLitDrawVectorImage::CopyFrom(const CLitModifiable& source) {
    if (const auto* const other = dynamic_cast<const CLitDrawVectorImage*>(&source)) {
        CLitDrawVectorImageBase::operator=(*other);
        m_bNaturalSize = other->m_bNaturalSize;
    }
    CLitDraw2dWidgetPaperSpace::CopyFrom(source);
}

QRectF CLitDrawVectorImage::GetPixelRect(const CLitViewport* viewport) const {
    return GetShapeRect(CLitDraw2dWidgetPaperSpace::GetPixelRect(viewport));
}

// The point is in fractions of the shape's rectangle, so (0.5, 0.5) is its centre. With a circle,
// the corners of that rectangle count as outside.
bool CLitDrawVectorImage::IsOpaqueAt(const QPointF& point) const {
    const CLitVornic* const core = GetPanel() ? GetPanel()->GetVornic() : nullptr;
    const QRectF rect = GetPixelRect(core ? core->GetCurrentViewport() : nullptr);
    const QPointF inside(point.x() * rect.width(), point.y() * rect.height());
    return BuildOutline(rect).containsPoint(rect.topLeft() + inside, Qt::OddEvenFill);
}

LitRef<CLitRasterSurfaceBase> CLitDrawVectorImage::GetShapeMask() const {
    return CreateShapeMask(GetPixelRect(nullptr).size());
}

CLitDrawVectorImageBase::Layout CLitDrawVectorImage::GetLayout(const CLitViewport& viewport,
                                                               std::uint8_t alpha) const {
    // Takes the base class's rectangle, because the drawing code widens it for the shape itself.
    // Otherwise a 30 by 40 image would get a circle of about 71 instead of 50.
    const QRectF rect = CLitDraw2dWidgetPaperSpace::GetPixelRect(&viewport);
    Layout layout{rect, FitInto(rect), PaperToDrawnPixels(1), float(alpha) / 255};
    if (m_bNaturalSize) {
        const double scale = GetMapping(&viewport).m11();
        // Read from the last step to the first: centre the drawing on the origin, scale it, move
        // it to the middle of the widget. At 4 pixels to a millimetre, a 100 by 50 drawing covers
        // 400 by 200, and the zoom has no say in it.
        layout.m_placement =
            QTransform::fromTranslate(rect.center().x(), rect.center().y())
                .scale(scale, scale)
                .translate(-GetImageBox().width() / 2, -GetImageBox().height() / 2);
    }
    return layout;
}

void CLitDrawVectorImage::DrawBody(const CLitViewport& viewport, const QRectF& rect,
                                   const CLitColor& color) {
    const Layout layout = GetLayout(viewport, color.m_nAlpha);
    if (m_bBackground || (m_bNaturalSize && GetGroup()))
        DrawShadow(viewport, rect, layout.m_fOpacity);
    DrawImage(layout, *m_border);
}

void CLitDrawVectorImage::DrawRect(const QRectF& rect) {
    const CLitViewport* const viewport = CLitDC::GetCurrent().GetViewport();
    if ((m_bBackground && m_nBackgroundOpacity > 0) || !viewport)
        CLitDraw2dWidgetPaperSpace::DrawRect(rect);
    else
        DrawImage(GetLayout(*viewport, 255), *m_border);
}

void CLitDrawVectorImage::WriteVector(CLitVectoWriter& writer, const CLitViewport& viewport,
                                      float lineScale) const {
    // Without a panel the image is written at full opacity.
    WriteImage(GetLayout(viewport, GetPanel() ? GetPanel()->GetEffectiveAlpha() : 255), *m_border,
               {.m_writer = writer, .m_fWidthFactor = lineScale}, {});
}
