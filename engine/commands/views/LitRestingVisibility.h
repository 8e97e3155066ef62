#pragma once

#include "engine/scene/tree/LitAssyGroup.h"
#include "engine/views/LitView.h"
#include "Fennix/object/LitRef.h"

#include <array>
#include <unordered_map>
#include <utility>
#include <vector>

class CLitKAssyGroup;

/// Changes what documents store of objects' visibility, for a command that can be undone.
class LitRestingVisibility {
public:
    LitRestingVisibility();
    ~LitRestingVisibility();

    /// Of actors, and of groups whose content is missing.
    using States = std::vector<std::pair<CLitKAssyGroup*, LitVisibility>>;
    /// The objects will be so when the document is opened again; what lies below them rests as
    /// before.
    void Take(const States& objects);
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

    using Changed = std::unordered_map<const CLitKAssyGroup*, LitVisibility>;
    /// Whether something below the object will be shown at rest that wouldn't be so if the object's
    /// state held for it, too.
    static bool ShowsMoreBelow(CLitAssyGroup& object, LitVisibility state, const Changed& changed);
    void Take(CLitKAssyGroup& object, LitVisibility state, const Changed& changed);
    /// What the next version of a linked product brings into something that is hidden as a whole is
    /// hidden, too.
    void HideProducts(const States& objects);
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
