#pragma once

#include "engine/paper/vectorimage/LitDrawVectorImageBase.h"
#include "engine/paper/widgets/LitDraw2dWidgetPaperSpace.h"

/// The drawable of a vector image on the sheet. It casts its shadow while it has a background.
class CLitDrawVectorImage : public CLitDraw2dWidgetPaperSpace, public CLitDrawVectorImageBase {
public:
    CLitDrawVectorImage() { m_bKeepAspectRatio = true; }

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawVectorImage); }
    CLitDrawVectorImage* Clone() const override { return CloneAs<CLitDrawVectorImage>(); }
    void CopyFrom(const CLitModifiable& source) override;

    /// Around the shape: a circumscribed circle reaches beyond the widget's rectangle.
    QRectF GetPixelRect(const CLitViewport* viewport) const override;
    /// Within the shape.
    bool IsOpaqueAt(const QPointF& point) const override;
    /// In device pixels of the viewport, of which a millimetre of a line's width is `lineScale`.
    /// For an image whose outline nothing hides.
    void WriteVector(CLitVectoWriter& writer, const CLitViewport& viewport, float lineScale) const;

    /// A unit of the drawing is a millimetre, whatever the widget's size. The drawing is taken to
    /// begin at its origin, and is centred.
    bool m_bNaturalSize = false;

protected:
    QPolygonF GetOutline(const QRectF& rect) const override { return BuildOutline(rect); }
    LitRef<CLitRasterSurfaceBase> GetShapeMask() const override;
    void DrawBody(const CLitViewport& viewport, const QRectF& rect,
                  const CLitColor& color) override;
    void DrawRect(const QRectF& rect) override;

private:
    Layout GetLayout(const CLitViewport& viewport, std::uint8_t alpha) const;
};
