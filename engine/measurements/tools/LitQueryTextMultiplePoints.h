#pragma once

#include "engine/measurements/tools/LitQueryCreation.h"

/// Measures the length of a curve that is clicked, or the total length of those that it is given.
class CLitQueryTextMultiplePoints : public CLitQueryCreation {
public:
    CLitQueryTextMultiplePoints();

    /// Unless there are none, the next click places their total.
    void SetInitialActors(const std::vector<CLitActor*>& actors);
    /// What the tool has been given is no step of the user's.
    bool StepBack() override { return m_bPickedByClick && CLitQueryCreation::StepBack(); }
    bool WantsCurve(const LitMouse&) const override { return false; }

    /// One label with a leader to each curve; there is at least one.
    static LitRef<CLitText> BuildMultiLabel(const LitPlacement& placement, LitReferences curves);

private:
    std::optional<LitReference> FindCandidate(const LitPick& pick) const override;
    LitRef<CLitActor> Build(const LitPlacement& placement, LitReferences references) const override;
    void PrepareStep(const LitPick&) override { m_bPickedByClick = true; }

    bool m_bPickedByClick = false;
};
