#pragma once

#include "Fennix/object/LitObject.h"

#include <set>

class CLitAssyGroup;

/// Hears of changes in the assembly tree, from its root.
class CLitIObsAssy : public virtual CLitObject {
public:
    /// Children of these groups came, went or moved. Sent once a change, by whoever made it.
    virtual void OnAssyChanged(CLitObject* /*sender*/, const std::set<CLitAssyGroup*>& /*groups*/) {
    }
    /// Nodes have been placed or coloured anew.
    virtual void OnNodesUpdated(CLitObject* /*sender*/) {}
};
