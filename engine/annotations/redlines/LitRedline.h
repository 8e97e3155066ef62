#pragma once

#include "engine/scene/anchors/LitObservedGroups.h"
#include "engine/scene/drawn/LitDragTransaction.h"
#include "engine/scene/drawn/LitPub.h"

#include <set>
#include <utility>

/// A mark that a reviewer draws over the model. Itself it is the freehand line, whose geode holds
/// one polyline; circles and arrows derive from it.
///
/// A redline stands where its anchors say, and follows the parts that they are attached to.
/// Documents keep the anchors, not the location.
class CLitRedline : public CLitPub {
public:
    explicit CLitRedline(CLitVornic* core);
    ~CLitRedline() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitRedline); }
    CLitRedline* Clone() const override;
    void CopyFrom(const CLitModifiable& source) override;
    std::uint32_t GetKinds() const override { return LIT_KIND_PUBLICATION | LIT_KIND_POLYLINE; }
    void SetGeode(sglNode* node) override;
    /// Its size is in world units, not in pixels.
    virtual bool IsWorldSized() const { return true; }
    /// What is drawn over the parts is also picked before them, as curves are.
    float GetCurrentPickBias() const override { return m_bStayOnTop ? -10000.0f : 0.0f; }

    /// Placement
    /// @{
    /// Takes the frame of anchor 0.
    void UpdateFromAnchors() override;
    /// The anchors follow.
    void SetLocation(CLitPropLocation* property) override;
    void MoveAnchor(CLitPropAnchor* property) override;
    /// Only anchors that are saved, without the handles.
    void AppendAnchorModifiers(CLitModifierList& list) override;
    void FollowAnchorOwner(CLitKAssyGroup& owner) override;
    /// Empty while the redline can't be seen.
    CLitBBox GetDrawablesBound() const override;
    /// Nor does it show as selected then.
    void DrawContent(CLitDC* dc) override;
    void OnLocationChanged(CLitKAssyGroup* group, CLitPropLocation* location) override;
    /// @}

    /// Look: the drawable manages its render states, and has no outline
    /// @{
    /// With the opacity of the whole mark as alpha.
    virtual CLitColor GetMarkColor() const;
    virtual void SetMarkColor(const CLitColor& color);
    void SetColor(CLitPropColor* property) override;
    using CLitPub::SetAlpha;
    void SetAlpha(CLitPropUChar* property) override;
    /// Of the freehand line, in millimetres of the sheet.
    float GetLineWidth() const;
    bool IsStayOnTop() const override { return m_bStayOnTop; }
    void SetStayOnTop(bool on);
    using CLitPub::GetMaterial;
    CLitMaterial& GetMaterial(CLitMaterial& material, bool force = false) const override;
    void UpdateRenderStates(const CLitMaterial& material, unsigned frontFace) override;
    void SetMaterialStatelet(sglMaterial*) override {}
    void BuildRepresentation(std::int32_t) override {}
    void RecognizeFeatures() override {}
    /// @}

    /// Drags of the body and of handles; each is one step to undo
    /// @{
    bool IsMouseDraggable() const override { return true; }
    bool OnMouseDown(CLitViewport* viewport, const QPoint& point) override;
    void OnMouseMove(CLitViewport* viewport, const QPoint& press, const QPoint& current) override;
    void OnMouseUp(CLitViewport* viewport, const QPoint& press, const QPoint& release,
                   CLitPropertyMap* changes) override;
    using CLitPub::OnClick;
    /// The drag is cancelled, or was only a click.
    void OnClick(CLitViewport*, const QPoint&) override { AbortAnchorDrag(); }
    /// Of the drag that has begun: what these anchors are attached to is dragged, too, and carries
    /// them. Only the others follow the pointer.
    void SetCarriedAnchors(std::set<std::int32_t> ids) { m_carriedAnchors = std::move(ids); }
    bool OnAnchorDragStart(CLitAnchor* anchor) override;
    void OnAnchorDrag(CLitAnchor* anchor) override;
    void OnAnchorDragEnd(CLitAnchor* anchor) override;
    void AbortAnchorDrag() override;
    /// @}

    void GetFramedComponents(std::vector<FramedComponent>& list) override;
    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;

protected:
    /// The first drawable of the geode when it is of that class, else null.
    template <class Drawable>
    Drawable* FindDrawable() const {
        const LitDrawableList& drawables = GetDrawables();
        return drawables.empty() ? nullptr : dynamic_cast<Drawable*>(drawables.front().get());
    }

    /// While a part that it lies on hasn't been loaded, it can't be seen, and stays as it is.
    bool AwaitsParts();
    /// Moves the anchors to where the redline stands.
    virtual void PlaceAnchors();
    /// Takes the frame unless it is the present one.
    void PlaceAt(const CLitFrame& frame);
    /// Makes the present anchors the document's, outside of the history.
    void RecordAnchors();
    /// What the anchor is attached to is being dragged, too.
    bool IsCarried(std::int32_t anchor) const { return m_carriedAnchors.contains(anchor); }
    /// A value of the drawable that its extent depends on has changed.
    virtual void OnShapeChanged();

    /// Begins the transaction over everything that drags of this kind of mark change.
    virtual void BeginDrag();
    /// Moves the whole mark, from where the drag found it. A kind may change its shape instead, but
    /// not while several selected objects are dragged together.
    virtual void DragBody(CLitViewport& viewport, const QPoint& press, const QPoint& current);
    /// `dropped` for the last place of the drag.
    virtual void DragHandle(const CLitAnchor& handle, bool dropped);
    /// The drag is over, whether it is kept or not.
    virtual void OnDragOver() {}

    LitDragTransaction m_drag{*this};

private:
    void ApplyStayOnTop();
    /// All but the carried ones.
    void DragAnchors(const sglVec3f& way);

    LitObservedGroups m_observed{*this};
    std::set<std::int32_t> m_carriedAnchors;
    bool m_bStayOnTop = true;
    bool m_bAwaitsParts = false;
};
