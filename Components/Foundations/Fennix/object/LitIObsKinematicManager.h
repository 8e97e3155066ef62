#pragma once

#include "Fennix/object/LitObject.h"

#include <set>

class CLitKAssyGroup;

/// Hears which assembly groups have new kinematic links.
class CLitIObsKinematicManager : public virtual CLitObject {
public:
    virtual void OnGroupsChanged(CLitObject* sender, const std::set<CLitKAssyGroup*>& groups) = 0;
    /// The group may be null.
    virtual void OnGroupChanged(CLitObject* sender, CLitKAssyGroup* group) = 0;
};
