#pragma once

#include "engine/measurements/tools/LitQueryCreation.h"

// The tools that measure from a flat face.

/// The distance of two parallel faces, else their angle.
class CLitQueryQuotationBetweenPlanes : public CLitQueryCreation {
public:
    CLitQueryQuotationBetweenPlanes();

    bool WantsCurve(const LitMouse&) const override { return false; }
    /// The coordinates of the plane's origin, with a mark of the plane.
    static LitRef<CLitQuotation> BuildPlaneLabel(const LitPlacement& placement,
                                                 const LitReference& plane);

private:
    std::optional<LitReference> FindCandidate(const LitPick& pick) const override;
    LitRef<CLitActor> Build(const LitPlacement& placement, LitReferences planes) const override;
    LitRef<CLitActor> BuildPartial(const LitPick& pick, LitReferences plane) const override;
};

/// The distance of a point from a face.
class CLitQueryQuotationPlanePoint : public CLitQueryLinked {
public:
    CLitQueryQuotationPlanePoint();

private:
    std::optional<LitReference> FindCandidate(const LitPick& pick) const override;
    LitRef<CLitActor> Build(const LitPlacement& placement, LitReferences references) const override;
    LitRef<CLitActor> BuildPartial(const LitPick& pick, LitReferences plane) const override;
    LitToolText GetPrompt(LitReferences fixed, const LitReference* candidate) const override;
};
