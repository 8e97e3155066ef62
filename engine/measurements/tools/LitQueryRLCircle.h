#pragma once

#include "engine/measurements/tools/LitQueryCreation.h"

class CLitRLCircle;

/// Makes a redline circle with two clicks: on its centre and on its rim.
class CLitQueryRLCircle : public CLitQueryCreation {
public:
    CLitQueryRLCircle();

    bool WantsCurve(const LitMouse&) const override { return false; }
    /// One for the document takes the next number for its name.
    static LitRef<CLitRLCircle> BuildCircle(const LitPlacement& placement,
                                            const LitReference& center);

private:
    std::optional<LitReference> FindCandidate(const LitPick& pick) const override;
    LitRef<CLitActor> Build(const LitPlacement& placement, LitReferences references) const override;
};
