#pragma once

#include "engine/document/core/LitIRayTarget.h"
#include "engine/paper/panels/LitDrawPanelBase.h"
#include "engine/scene/drawn/LitDragTransaction.h"
#include "engine/scene/drawn/LitPub.h"

/// Base of the actors that show a flat picture in the scene, fixed or turned to the viewer. Its
/// size is held by the first drawable of its geode, a CLitDrawPanelBase; until it has one, setters
/// do nothing. It is moved parallel to the view and resized by a handle on its top right corner;
/// each drag is one step to undo.
class CLitPanelBase : public CLitPub, public CLitIRayTarget {
public:
    using CLitPub::CLitPub;
    ~CLitPanelBase() override;

    CLitPanelBase* Clone() const override = 0;
    void CopyFrom(const CLitModifiable& source) override;
    std::uint32_t GetKinds() const override { return LIT_KIND_PUBLICATION | LIT_KIND_PANEL; }
    bool ForcesTransparency() const override { return true; }
    void BuildRepresentation(std::int32_t) override {}

    /// The drawable
    /// @{
    /// May be null.
    CLitDrawPanelBase* GetDrawPanel() const;
    /// Makes the handle. A new drawable is white.
    void SetGeode(sglNode* node) override;
    void GetFramedComponents(std::vector<FramedComponent>& list) override;
    /// The drawable covers another space now.
    void OnExtentChanged();
    /// In the actor's coordinates.
    void PlaceHandle(const sglVec3f& point);
    /// @}

    /// Where the panel lies from the origin to (width, height), in the actor's coordinates. Without
    /// a viewport, billboards aren't turned.
    CLitFrame ComputePanelFrame(const CLitViewport* viewport) const;
    std::optional<sglVec3f> FindPointOnRay(const CLitAxis& ray, const CLitViewport& viewport,
                                           CLitIntersectResult& result) const override;

    /// The setters of the properties. Sizes that aren't positive are ignored. With the aspect lock,
    /// an edit of one side also changes the other side.
    /// @{
    virtual void OnPanelWidthChanged(float width);
    virtual void OnPanelHeightChanged(float height);
    void OnKeepAspectRatioChanged(bool on);
    void SetBillboardMode(LitBillboardMode mode);
    void SetCenterFrame(bool on);
    /// @}
    bool KeepsAspectRatio() const { return m_bKeepAspectRatio; }
    /// A billboard turns about its middle, not about its lower left corner.
    bool IsCenterFrame() const { return m_bCenterFrame; }

    /// Mouse
    /// @{
    bool IsMouseDraggable() const override { return true; }
    bool OnMouseDown(CLitViewport* viewport, const QPoint& point) override;
    void OnMouseMove(CLitViewport* viewport, const QPoint& press, const QPoint& current) override;
    void OnMouseUp(CLitViewport* viewport, const QPoint& press, const QPoint& release,
                   CLitPropertyMap* changes) override;
    using CLitPub::OnClick;
    void OnClick(CLitViewport*, const QPoint&) override { m_drag.Cancel(); }
    bool OnAnchorDragStart(CLitAnchor* anchor) override;
    void OnAnchorDrag(CLitAnchor* anchor) override;
    void OnAnchorDragEnd(CLitAnchor* anchor) override;
    void AbortAnchorDrag() override { m_drag.Cancel(); }
    /// The handle follows from the size: documents don't keep it.
    void AppendAnchorModifiers(CLitModifierList&) override {}
    /// Only whether the handle can be dragged is taken over.
    void MoveAnchor(CLitPropAnchor* property) override;
    /// @}

protected:
    template <class Panel>
    Panel* CloneAs() const {
        auto* const copy = new Panel(GetVornic());
        copy->CopyFrom(*this);
        return copy;
    }

    /// For the subclasses' lists: the aspect lock, "Billboard", any "Panel." key, and the keys of
    /// actors that panels show. Without `all`, those that don't apply now are left out.
    void AppendPanelModifiers(CLitModifierList& list, bool all,
                              std::initializer_list<QStringView> keys);
    /// The style, the tool tip's link, the link, the pulse and the meta-properties.
    void AppendCommonModifiers(CLitModifierList& list, bool all);

    /// The world size that puts the handle on a point, given from the panel's fixed point: its
    /// middle when that is `centered`, else its lower left corner.
    virtual QSizeF GetSizeForHandle(const QPointF& point, bool centered) const;
    /// A handle drag has given the panel a new size.
    virtual void OnResized(const CLitViewport* /*viewport*/) {}
    /// Stores it as both of the drawable's sizes; see CLitDrawPanelBase::GetSize.
    void SetSize(const QSizeF& size);
    /// During an edit, with the aspect lock: one side follows from the other and the content.
    void KeepProportions(bool byWidth);
    /// Gives a new panel the document's current style, and takes its values as those at rest.
    void CompleteNew();

    bool m_bKeepAspectRatio = false;

private:
    bool IsCentered() const;
    void Resize(const sglVec3f& handle);

    bool m_bCenterFrame = true;
    LitDragTransaction m_drag{*this};
};
