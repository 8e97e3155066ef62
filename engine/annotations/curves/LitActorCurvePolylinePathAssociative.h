#pragma once

#include "engine/annotations/curves/LitActorCurvePolylinePath.h"

/// Shows where one point of a part travels when the part is animated: anchor 0 is that point. The
/// path places itself where the point starts, and its points are never saved.
class CLitActorCurvePolylinePathAssociative : public CLitActorCurvePolylinePath {
public:
    using CLitActorCurvePolylinePath::CLitActorCurvePolylinePath;

    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLitActorCurvePolylinePathAssociative* Clone() const override;
    void CopyCurveFrom(const CLitActorCurve& source) override;

    /// Only when something has changed since the last time.
    void UpdateFromAnchors() override;
    void Recompute() override;
    /// The part travels otherwise than before, though it may stay where it is now.
    /// @{
    void RefreshMarked() override { Recompute(); }
    void OnInterpolationModeChanged(CLitKAssyGroup*, CLitPropEnum*) override { Recompute(); }
    /// @}
    /// The part's own path follows the same point.
    void MoveAnchor(CLitPropAnchor* property) override;
    void AppendAnchorModifiers(CLitModifierList& list) override;
    void SetLocation(CLitPropLocation*) override {}
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;

protected:
    void AppendPathModifiers(CLitModifierList& list, bool all) override;
    std::int32_t GetFreeModeLabel() const override;

private:
    /// The owner of anchor 0; may be null.
    CLitKAssyGroup* GetPart() const;
    /// Where anchor 0 is in the world while the part has this "Actor.Location".
    std::optional<sglVec3f> GetPointAt(const CLitProperty* location) const;
    std::optional<sglVec3f> GetStartPoint() const;
    /// Places the path and returns its points; none when it has nothing to follow.
    std::vector<sglVec3f> ComputeRealPath();
    /// In the world.
    std::vector<sglVec3f> SampleTrack() const;

    /// The whole way, not only up to the present time.
    bool m_bFull = false;
    /// One straight segment from the part's place of rest.
    bool m_bFromNeutral = false;
    bool m_bComputed = false;
};
