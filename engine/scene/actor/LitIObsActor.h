#pragma once

#include "Fennix/object/LitObject.h"

class CLitKAssyGroup;
class CLitPropEnum;
class CLitPropLocation;

/// Hears of a group or actor: its placement, its interpolation and its drags.
class CLitIObsActor : public virtual CLitObject {
public:
    /// The property holds the new local location.
    virtual void OnLocationChanged(CLitKAssyGroup* group, CLitPropLocation* location) = 0;
    virtual void OnInterpolationModeChanged(CLitKAssyGroup* group, CLitPropEnum* mode) = 0;
    virtual void OnDragStart(CLitKAssyGroup* /*group*/) {}
    virtual void OnDragMove(CLitKAssyGroup* /*group*/) {}
    virtual void OnDragEnd(CLitKAssyGroup* /*group*/) {}
    /// A click without a drag.
    virtual void OnClick(CLitKAssyGroup* /*group*/) {}
};
