#pragma once

#include "engine/paper/images/LitWidgetPicture.h"
#include "engine/paper/widgets/LitDraw2dWidgetPaperSpace.h"

/// The drawable of an image on the sheet, which casts the shadow of its shape. Without an image it
/// draws nothing at all.
class CLitDraw2dWidgetImagePaperSpace : public CLitDraw2dWidgetPaperSpace {
public:
    CLitDraw2dWidgetImagePaperSpace();
    ~CLitDraw2dWidgetImagePaperSpace() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitDraw2dWidgetImagePaperSpace); }
    CLitDraw2dWidgetImagePaperSpace* Clone() const override {
        return CloneAs<CLitDraw2dWidgetImagePaperSpace>();
    }
    void CopyFrom(const CLitModifiable& source) override;

    /// While the aspect is kept, it follows from the width: the picture may be replaced.
    float GetHeight() const override;
    bool IsOpaqueAt(const QPointF& point) const override { return m_picture.IsOpaqueAt(point); }
    void Draw(const CLitDC& dc, const CLitColor& color) override;

    LitWidgetPicture m_picture;

protected:
    bool HasContent() const override { return m_picture.GetImage(); }
    QPolygonF GetOutline(const QRectF& rect) const override;
    LitRef<CLitRasterSurfaceBase> GetShapeMask() const override;
    void DrawBody(const CLitViewport& viewport, const QRectF& rect,
                  const CLitColor& color) override;
    void DrawRect(const QRectF& rect) override { m_picture.Draw(rect); }

private:
    /// Input from which the shadow and the highlight were built.
    sglRef<sglDataPtr> m_masked;
};

/// The drawable of an image on the screen. It has no shadow, and is highlighted by a frame alone.
class CLitDraw2dWidgetImage : public CLitDraw2dWidgetImagePaperSpace {
public:
    CLitDraw2dWidgetImage* Clone() const override { return CloneAs<CLitDraw2dWidgetImage>(); }

    float GetHeight() const override { return m_fHeight; }
    /// While the aspect is kept, the height follows from the width whatever the viewport's shape.
    QRectF GetPixelRect(const CLitViewport* viewport) const override;

protected:
    void DrawHighlight(const CLitDC& dc, const QRectF& rect, const CLitColor&) override {
        DrawOutline(dc, rect);
    }
};
