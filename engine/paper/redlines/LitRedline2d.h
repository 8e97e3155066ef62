#pragma once

#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/annotations/redlines/LitRedline.h"

#include <QPolygonF>

class CLit2dWidgetPanel;

/// The freehand line on a panel, in fractions of the panel's rectangle. The scene graph leaves it
/// out: its actor draws it.
class CLitDrawRedline2d : public CLitDrawPolyline {
public:
    CLitDrawRedline2d* Clone() const override;
    void computeBound() override;
    void drawImpl(const sglTexCoordList&) override {}
    /// Over the viewport of the drawing context, with the panel's rectangle in device pixels.
    void DrawOn(const QRectF& panel);
};

/// A freehand line on a photo, a drawing or another panel. It lies on top of the panel, and is
/// moved, resized, hidden and deleted with it. Its anchor 0 is a 2D one of the panel, from which
/// its points count.
class CLitRedline2d : public CLitRedline {
public:
    explicit CLitRedline2d(CLitVornic* core);

    /// Through these pixels of the current viewport. It has no place in the document yet.
    static LitRef<CLitRedline2d> Create(CLit2dWidgetPanel& panel,
                                        const std::vector<sglVec3f>& pixels);

    std::size_t GetObjectSize() const override { return sizeof(CLitRedline2d); }
    CLitRedline2d* Clone() const override;
    std::uint32_t GetKinds() const override {
        return CLitRedline::GetKinds() | LIT_KIND_2D_OVERLAY;
    }

    /// Where it stands
    /// @{
    void UpdateFromAnchors() override {}
    void SetLocation(CLitPropLocation*) override {}
    bool IsInSceneBound() const override { return false; }
    CLitBBox GetDrawablesBound() const override { return CLitBBox(); }
    std::int32_t GetOverlayOrder() const override;
    bool IsBackground() const override;
    /// @}
    void Draw(CLitDC* dc) override { DrawContent(dc); }
    void DrawContent(CLitDC* dc) override;
    void GetFramedComponents(std::vector<FramedComponent>& list) override;

    /// Mouse
    /// @{
    double GetScreenPickDepth(int x, int y) override;
    bool HitTest(CLitDC* dc, const CLitAxis* ray) override;
    void OnMouseMove(CLitViewport* viewport, const QPoint& press, const QPoint& current) override;
    /// @}

    /// Those of a redline in space, but for its place there.
    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;

private:
    /// Null while it isn't seen.
    CLit2dWidgetPanel* GetSeenPanel() const;
    /// In device pixels, moved by the anchor; empty while the panel isn't seen.
    QRectF GetArea(const CLitViewport* viewport) const;
    QPolygonF GetPixels(const CLitViewport* viewport) const;
    bool Touches(const QRectF& box) const;
};
