#pragma once

#include "engine/scene/tree/LitAssyGroup.h"
#include "engine/views/LitView.h"
#include "Fennix/object/LitRef.h"

#include <array>
#include <vector>

class CLitActor;

/// Changes what documents store of objects' visibility, for a command that can be undone.
class LitRestingVisibility {
public:
    LitRestingVisibility();
    ~LitRestingVisibility();

    /// The actor will be as it is shown now when the document is opened again.
    void Take(CLitActor& actor);
    /// The view will show the actors as they are shown now.
    void TakeInView(CLitView& view, const std::vector<CLitActor*>& actors);
    void Restore();

private:
    struct Former {
        LitRef<CLitAssyGroup> m_group;
        LitVisibility m_nState;
        bool m_bAlone;
    };

    void Set(CLitAssyGroup& group, LitVisibility state, bool alone = false);
    /// What lies below the group takes the state over that it has had from there.
    void HandDown(LitVisibility state, CLitAssyGroup& group);

    /// By their states in the view
    using ObjectsInView = std::array<LitViewObjects, CLitView::STATE_COUNT>;
    struct FormerInView {
        LitRef<CLitView> m_view;
        LitViewObjects m_all;
        ObjectsInView m_listed;
    };

    static void SetInView(CLitView& view, const LitViewObjects& all, const ObjectsInView& listed);

    std::vector<Former> m_former;
    std::vector<FormerInView> m_formerInViews;
};
