#pragma once

#include "engine/annotations/curves/LitActorCurvePolyline.h"
#include "engine/scene/anchors/LitObservedGroups.h"

/// How a path finds its points ("ActorCurvePath.Mode").
enum LitPathMode : std::int32_t {
    /// Through all anchors; for an associative path, the way that its part really takes.
    LIT_PATH_FREE = 0,
    /// From start to end along one axis at a time.
    LIT_PATH_WORLD_AXES = 1,
    LIT_PATH_LOCAL_AXES = 2
};

/// A polyline whose points are computed from its anchors, to show how something travels. Only the
/// authoring program offers its properties to the user.
class CLitActorCurvePolylinePath : public CLitActorCurvePolyline {
public:
    using CLitActorCurvePolyline::CLitActorCurvePolyline;

    std::size_t GetObjectSize() const override { return sizeof(CLitActorCurvePolylinePath); }
    CLitActorCurvePolylinePath* Clone() const override;
    void CopyCurveFrom(const CLitActorCurve& source) override;
    std::uint32_t GetKinds() const override { return LIT_KIND_PUBLICATION | LIT_KIND_PATH; }
    bool IsMouseDraggable() const override { return false; }

    /// LitPathMode; other values leave the path without points.
    std::int32_t GetMode() const { return m_nMode; }
    /// `order` is 0 to 5 for XYZ, XZY, YZX, YXZ, ZXY and ZYX; other values are clamped.
    void SetModeAndOrder(std::int32_t mode, std::int32_t order);

    void UpdateFromAnchors() override;
    void FollowAnchorOwner(CLitKAssyGroup& owner) override { m_observed.Observe(owner); }
    void OnLocationChanged(CLitKAssyGroup* group, CLitPropLocation* location) override;

    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;
    bool PrefersModifierLookup() const override { return false; }

protected:
    /// The properties of subclasses, which stay out of the property grid with the rest.
    virtual void AppendPathModifiers(CLitModifierList& list, bool all);
    /// Text number of the name of LIT_PATH_FREE.
    virtual std::int32_t GetFreeModeLabel() const;
    /// To be called when data that the points depend on has changed.
    virtual void Recompute() { UpdateFromAnchors(); }
    /// The points along the axes in the present mode and order, in the path's coordinates. The
    /// route leaves and arrives along the first axis.
    std::vector<sglVec3f> ComputeAxisRoute(const sglVec3f& from, const sglVec3f& to) const;

    LitObservedGroups m_observed{*this};

private:
    std::int32_t m_nMode = LIT_PATH_FREE;
    std::int32_t m_nAxeOrder = 0;
};
