#pragma once

#include "engine/paper/widgets/LitDraw2dWidget.h"
#include "engine/scene/drawn/LitPub.h"

/// The x and y of a vector, and back.
/// @{
inline QPointF ToPoint(const sglVec3f& vector) { return {vector.x, vector.y}; }
inline sglVec3f ToVector(const QPointF& point) { return {float(point.x()), float(point.y()), 0}; }
/// @}

/// The depth above all widgets that the document has so far; 0 without one.
std::int32_t TakeWidgetDepth(CLitVornic* core);
/// The place of a widget among the overlays. The number above it is free for the labels and lines
/// on the widget, which so lie below the next one.
std::int32_t GetWidgetOrder(std::int32_t depth);
/// What the hit of an overlay is ranked by: the lowest wins, and the scene's hits lie near 1.
double GetWidgetPickValue(std::int32_t order, bool background);

/// Base of the actors that lie over the 3D view instead of standing in the scene: panels and
/// magnetic lines. The 2D passes draw them by ascending depth, background widgets before
/// the scene and the others after it; they are picked by their place on the screen.
class CLit2dWidget : public CLitPub {
public:
    /// Lies over the widgets that the document has so far.
    explicit CLit2dWidget(CLitVornic* core);

    CLit2dWidget* Clone() const override = 0;
    void CopyFrom(const CLitModifiable& source) override;
    std::uint32_t GetKinds() const override { return LIT_KIND_PUBLICATION | LIT_KIND_2D_OVERLAY; }
    bool IsInSceneBound() const override { return false; }
    bool IsStayOnTop() const override { return true; }

    /// Null for widgets that are no panels, and without a geode.
    virtual CLitDraw2dWidget* GetDrawable2d() const { return nullptr; }
    bool IsClippingForTechnicalIllustration() const;

    /// Stacking
    /// @{
    virtual std::int32_t GetDepth() const { return m_nDepth; }
    /// Later widgets of the document come above it. Ignored without a document.
    void SetDepth(std::int32_t depth);
    std::int32_t GetOverlayOrder() const override { return GetWidgetOrder(GetDepth()); }
    bool IsBackground() const override { return m_bBackground; }
    void SetBackground(bool on) { m_bBackground = on; }
    /// @}

    /// Freezing
    /// @{
    LitFreezeMode GetFreezeMode() const;
    bool IsFrozenInPlayer() const { return GetFreezeMode() == LIT_FREEZE_IN_PLAYER; }
    bool IsFrozen() const;
    bool IsSelectionExcluded() const override { return IsFrozen() && !IsBomVectorImage(); }
    /// @}

    /// Picking
    /// @{
    bool IsMouseDraggable() const override { return true; }
    bool IsLinkActive() const override { return m_bLinkArea; }
    /// The link leads to a file that the document can take along.
    bool LinksToFile() const;
    /// The box is in pixels of the current viewport. Never true for a frozen widget.
    virtual bool IntersectsScreenBox(const QRectF& box) const;
    /// By the rectangle of the running pick.
    bool HitTest(CLitDC* dc, const CLitAxis* ray) override;
    /// @}

    /// Places the handles for the current viewport.
    virtual void UpdateHandles() {}
    void Draw(CLitDC* dc) override { DrawContent(dc); }
    void DrawContent(CLitDC* dc) override;
    void DrawAnchors(CLitDC* dc) override;

    /// "Widget.Background", "Widget.Depth" and the meta-properties.
    void GetModifiers(CLitModifierList& list, bool all) override;

protected:
    template <class Widget>
    Widget* CloneAs() const {
        auto* const copy = new Widget(GetVornic());
        copy->CopyFrom(*this);
        return copy;
    }

    /// The current one; may be null.
    CLitViewport* GetViewport() const;
    double GetPickValue() const { return GetWidgetPickValue(GetOverlayOrder(), IsBackground()); }

    /// The last pick found the pointer where a click follows the link.
    bool m_bLinkArea = true;
    std::int32_t m_nDepth = 0;

private:
    bool m_bBackground = false;
};
