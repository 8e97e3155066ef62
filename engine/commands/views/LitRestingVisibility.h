#pragma once

#include "engine/scene/tree/LitAssyGroup.h"
#include "engine/views/LitView.h"
#include "Fennix/object/LitRef.h"

#include <array>
#include <unordered_map>
#include <utility>
#include <vector>

class CLitActor;

/// Changes what documents store of objects' visibility, for a command that can be undone.
class LitRestingVisibility {
public:
    LitRestingVisibility();
    ~LitRestingVisibility();

    using States = std::vector<std::pair<CLitActor*, LitVisibility>>;
    /// The actors will be so when the document is opened again; what lies below them rests as
    /// before.
    void Take(const States& actors);
    void TakeInView(CLitView& view, const States& actors);
    /// Before something is moved to another group: what is seen of it won't be hidden there, and
    /// what is hidden with its present group stays so.
    void KeepMoved(CLitAssyGroup& moved, CLitAssyGroup& parent);
    void Restore();

private:
    struct Former {
        LitRef<CLitAssyGroup> m_group;
        LitVisibility m_nState;
        bool m_bAlone;
    };

    void Take(CLitActor& actor, LitVisibility state,
              const std::unordered_map<const CLitActor*, LitVisibility>& changed);
    /// What the next version of a linked product brings into something that is hidden as a whole is
    /// hidden, too.
    void HideProducts(const States& actors);
    /// Nothing from the group upwards keeps what comes to it from that state.
    void MakeRoom(CLitAssyGroup* parent, LitVisibility state);
    void Set(CLitAssyGroup& group, LitVisibility state, bool alone = false);
    /// What lies below the group takes the state over that it has had from there.
    void HandDown(LitVisibility state, CLitAssyGroup& group);
    /// The group has that state from above, and keeps it without what is above.
    void TakeOver(LitVisibility state, CLitAssyGroup& group);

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
