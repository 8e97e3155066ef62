#pragma once

#include "engine/scene/tree/LitAssyGroup.h"
#include "Fennix/object/LitRef.h"

#include <utility>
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
    void Set(CLitAssyGroup& group, LitVisibility state);

    std::vector<std::pair<LitRef<CLitAssyGroup>, LitVisibility>> m_former;
};
