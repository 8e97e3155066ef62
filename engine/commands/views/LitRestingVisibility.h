#pragma once

#include "engine/scene/tree/LitAssyGroup.h"
#include "Fennix/object/LitRef.h"

#include <vector>

class CLitActor;

/// Changes what documents store of objects' visibility, for a command that can be undone.
class LitRestingVisibility {
public:
    LitRestingVisibility();
    ~LitRestingVisibility();

    /// The actor will be as it is shown now when the document is opened again.
    void Take(CLitActor& actor);
    void Restore();
    void Clear() { m_former.clear(); }

private:
    struct Former {
        LitRef<CLitAssyGroup> m_group;
        LitVisibility m_nState;
        bool m_bAlone;
    };

    void Set(CLitAssyGroup& group, LitVisibility state, bool alone = false);
    /// What lies below the group takes the state over that it has had from there.
    void HandDown(LitVisibility state, CLitAssyGroup& group);

    std::vector<Former> m_former;
};
