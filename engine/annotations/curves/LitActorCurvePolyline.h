#pragma once

#include "engine/annotations/curves/LitActorCurve.h"
#include "engine/document/core/LitIRayTarget.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/drawn/LitDragTransaction.h"

#include <array>
#include <map>

class CLitDrawPolyline;

/// A line through anchors, in an order of their own. They are points of the curve, whatever the
/// document has attached them to. What isn't in the line style (fill, smoothing, motifs, the back
/// line) is kept by its polyline drawable, the first of its geode; without one those properties
/// have no values.
class CLitActorCurvePolyline : public CLitActorCurve, public CLitIRayTarget {
public:
    explicit CLitActorCurvePolyline(CLitVornic* core);
    ~CLitActorCurvePolyline() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitActorCurvePolyline); }
    CLitActorCurvePolyline* Clone() const override;
    void CopyCurveFrom(const CLitActorCurve& source) override;
    std::uint32_t GetKinds() const override { return LIT_KIND_PUBLICATION | LIT_KIND_POLYLINE; }

    /// The polyline drawable takes the actor's line style.
    void SetGeode(sglNode* node) override;
    /// May be null.
    CLitDrawPolyline* GetPolyline() const;

    /// Anchors; each change of the order rebuilds the points
    /// @{
    /// Also an id that is taken joins the order again.
    bool AddAnchor(CLitAnchor* anchor) override;
    /// Before the anchor at that position; beyond the end it gets no place in the order.
    bool InsertAnchor(CLitAnchor* anchor, std::size_t position);
    bool RemoveAnchor(CLitAnchor* anchor) override;
    void ClearAnchors();
    const std::vector<std::int32_t>& GetAnchorOrder() const { return m_anchorOrder; }
    /// Ids without an anchor are dropped, and so are the anchors that aren't named.
    void SetAnchorOrder(std::vector<std::int32_t> ids);
    /// -2 for null and for an anchor that isn't in the order.
    std::int32_t GetAnchorPosition(const CLitAnchor* anchor) const;
    /// Null when there is none.
    CLitAnchor* GetAnchorAt(std::ptrdiff_t position) const;
    /// 99999 and 0 without anchors.
    std::int32_t GetMinAnchorId() const;
    std::int32_t GetMaxAnchorId() const;
    /// The document attaches the anchors to the curve, too.
    void ReattachAnchors();
    void MoveAnchor(CLitPropAnchor* property) override;
    /// With the owners that the document gives the anchors.
    void AppendAnchorModifiers(CLitModifierList& list) override;
    void UpdateFromAnchors() override;
    /// @}

    /// Of the line as it is drawn, in the world. The middle is the start of the segment that
    /// crosses it.
    /// @{
    float GetCurveLength() const override;
    bool GetCurveMidPoint(sglVec3f& point) const override;
    /// Over a filled area, what is measured is the line around it.
    std::optional<sglVec3f> FindPointOnRay(const CLitAxis& ray, const CLitViewport& viewport,
                                           CLitIntersectResult& result) const override;
    /// @}

    /// Look: of a material the line takes the opacity; it has no outline
    /// @{
    using CLitActorCurve::GetMaterial;
    CLitMaterial& GetMaterial(CLitMaterial& material, bool force = false) const override;
    void UpdateRenderStates(const CLitMaterial& material, unsigned frontFace = 0) override;
    void BuildRepresentation(std::int32_t) override {}
    void RecognizeFeatures() override {}
    void SetStayOnTop(CLitProp<bool>* property) override;
    using CLitActorCurve::SetAlpha;
    void SetAlpha(CLitPropUChar* property) override;
    LitRef<CLitIModifier> MakeAlphaModifier() override;
    /// @}

    /// Editing: handles move anchors, with Alt along one of their segments; with Alt a segment is
    /// dragged, else the whole curve
    /// @{
    bool IsMouseDraggable() const override { return true; }
    bool OnMouseDown(CLitViewport* viewport, const QPoint& point) override;
    void OnMouseMove(CLitViewport* viewport, const QPoint& press, const QPoint& current) override;
    void OnMouseUp(CLitViewport* viewport, const QPoint& press, const QPoint& release,
                   CLitPropertyMap* changes) override;
    using CLitActorCurve::OnClick;
    /// The drag is cancelled, or was only a click.
    void OnClick(CLitViewport* viewport, const QPoint& press) override;
    bool OnAnchorDragStart(CLitAnchor* anchor) override;
    void OnAnchorDrag(CLitAnchor* anchor) override;
    void OnAnchorDragEnd(CLitAnchor* anchor) override;
    void AbortAnchorDrag() override { m_drag.Cancel(); }
    /// @}

    /// Vector output: the line as 1, its ends as 2 and 3, and the motifs that the current viewport
    /// shows.
    void GetFramedComponents(std::vector<FramedComponent>& list) override;
    bool HasDepthTestedLines() const override { return !m_bStayOnTop; }
    bool IsPlacedByLocation() const override { return true; }

    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;
    bool PrefersModifierLookup() const override { return true; }
    /// With the order of the anchors as "ListIdAnchor".
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;

protected:
    /// The origins of the anchors, in their order.
    std::vector<sglVec3f> GetAnchorPoints() const;
    void SetPoints(std::vector<sglVec3f> points);
    /// Also tells the measurements that show its length.
    void OnShapeChanged();
    /// The curve becomes the owner of its anchors, so that its handles move with it.
    void AttachAnchors();

private:
    struct Properties;

    /// The four symbols that the user chooses for a line's motifs; 0 for none.
    using MotifChoices = std::array<std::int32_t, 4>;

    /// Segments of the drawn line, in the world.
    std::vector<std::array<sglVec3f, 2>> GetWorldSegments() const;
    /// Of the plane that is filled, in the world; null for a mere line.
    sglVec3f FindFillNormal() const;
    void AppendMotifComponents(std::vector<FramedComponent>& list, bool back) const;
    bool IsDraggingSegment() const;
    void DragSegment(const CLitAxis& ray);
    void FollowHandle(const CLitAnchor& handle);

    std::vector<std::int32_t> m_anchorOrder;
    // Of the anchors that the document doesn't attach to the curve; null for none.
    std::map<std::int32_t, LitRef<CLitHandle>> m_storedOwners;
    // Of the line and of the back line.
    std::array<MotifChoices, 2> m_motifChoices{};
    LitDragTransaction m_drag{*this};
    // The lines of the segments that meet at the dragged anchor, in its coordinates.
    std::vector<CLitAxis> m_tangents;
};
