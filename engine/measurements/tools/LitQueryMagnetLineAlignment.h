#pragma once

#include "engine/selection/LitQuery.h"

/// Turns the selected magnetic lines about their middles until they are parallel to the straight
/// edge that is clicked, as it is seen. End A comes to the side of the edge's far end.
class CLitQueryMagnetLineAlignment : public CLitQuery {
public:
    CLitQueryMagnetLineAlignment();

    void OnClickOther(const LitPick& pick) override;
    Preview OnHoverOther(const LitPick& pick) override;
};
