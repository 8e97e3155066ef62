#pragma once

#include "engine/selection/LitQuery.h"

#include <set>

class CLitFrame;
class CLitVornic;

// The tools that act at once on the face that is clicked. An arrow shows the face's normal.

/// Turns the camera to look straight at a face, from the distance that it has.
class CLitQueryCameraAlignment : public CLitQuery {
public:
    CLitQueryCameraAlignment();

    bool OnClickAxis(const LitPick& pick) override;
    Preview OnHoverAxis(const LitPick& pick) override;
    bool WantsCurve(const LitMouse&) const override { return false; }
};

/// Lays a cutting plane on a face; with Alt held, across a straight edge or through the axis of a
/// round one. It cuts the selected parts, or everything.
class CLitQueryCuttingPlane : public CLitQuery {
public:
    /// An `exclusive` plane hides those that are there; another one shows its spaces as they do.
    explicit CLitQueryCuttingPlane(bool exclusive);

    bool OnClickAxis(const LitPick& pick) override;
    Preview OnHoverAxis(const LitPick& pick) override;
    bool OnClickDrawable(const LitPick& pick) override;
    Preview OnHoverDrawable(const LitPick& pick) override;
    bool WantsCurve(const LitMouse& mouse) const override;

    /// The selected parts and the annotations that are attached to them.
    static std::set<CLitActor*> CollectCutActors(const CLitVornic& core);

private:
    /// False without a frame.
    bool CreatePlaneFromFrame(const LitPick& pick, const std::optional<CLitFrame>& frame);

    bool m_bExclusive;
};
