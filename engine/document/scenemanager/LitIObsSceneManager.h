#pragma once

#include "Fennix/object/LitObject.h"

#include <set>
#include <vector>

class CLitActor;
class CLitCS;
class CLitKAssyGroup;

/// Hears which actors the document gets and loses, and when its scene is brought up to date.
class CLitIObsSceneManager : public virtual CLitObject {
public:
    virtual void OnActorsAdded(CLitObject* sender, const std::vector<CLitActor*>& actors) = 0;
    /// They are still in the tree; OnActorsRemoved follows.
    virtual void OnActorsLeaving(CLitObject* /*sender*/,
                                 const std::vector<CLitActor*>& /*actors*/) {}
    /// The groups are those in which the actors stood.
    virtual void OnActorsRemoved(CLitObject* sender, const std::vector<CLitActor*>& actors,
                                 const std::set<CLitKAssyGroup*>& groups) = 0;

    /// Models are about to be loaded or unloaded. Exactly one OnUpdateEnd follows, whatever
    /// happens.
    virtual void OnUpdateBegin(CLitObject* /*sender*/) {}
    /// With the actors that were loaded.
    virtual void OnUpdateEnd(CLitObject* /*sender*/, const std::vector<CLitActor*>& /*loaded*/) {}

    /// With the coordinate system that was active before, or null.
    virtual void OnActiveCSChanged(CLitObject* /*sender*/, CLitCS* /*previous*/) {}
    /// The active coordinate system was announced again.
    virtual void OnActiveCSRefreshed(CLitObject* /*sender*/, CLitCS* /*active*/) {}
};
