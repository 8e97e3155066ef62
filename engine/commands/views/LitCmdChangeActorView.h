#pragma once

#include "engine/commands/history/LitCommand.h"
#include "Fennix/object/LitRef.h"

#include <vector>

class CLitActor;
class CLitPropertySet;
class CLitView;
class CLitViewportManager;

/// Takes actors that leave the document out of its views, and puts them back. Or has new ones join
/// a view.
class CLitCmdChangeActorView : public CLitCommand {
public:
    explicit CLitCmdChangeActorView(CLitViewportManager* manager);
    ~CLitCmdChangeActorView() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeActorView); }

    /// These pass over views that don't know the actor.
    /// @{
    void RemoveActorFromView(CLitActor* actor, CLitView* view);
    void RemoveActorsFromViews(const std::vector<CLitActor*>& actors);
    /// @}
    /// As the actor is shown now. Such a command removes nothing.
    void AddActorToView(CLitActor& actor, CLitView& view);
    bool IsEmpty() const { return m_entries.empty(); }

    bool Apply() override;
    bool Swap() override;
    void Capture() override {}

private:
    struct Entry {
        LitRef<CLitView> m_view;
        LitRef<CLitActor> m_actor;
        /// LitVisibilityMode; -1 when the view says nothing of it.
        std::int32_t m_nState;
        LitRef<CLitPropertySet> m_values;
    };

    void RemoveEmptyConfigurations();

    CLitViewportManager* m_pManager; // not owned
    // Each view's together.
    std::vector<Entry> m_entries;
    bool m_bAdds = false;
};
