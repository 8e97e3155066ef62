#pragma once

#include "engine/commands/history/LitCommand.h"
#include "Fennix/object/LitRef.h"

#include <set>
#include <vector>

class CLitActor;
class CLitKAssyGroup;
class CLitPropertySet;
class CLitView;
class CLitViewportManager;

/// Takes parts, annotations and groups that leave the document out of its views, and puts them
/// back. Or has new actors join a view.
class CLitCmdChangeActorView : public CLitCommand {
public:
    explicit CLitCmdChangeActorView(CLitViewportManager* manager);
    ~CLitCmdChangeActorView() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeActorView); }

    /// These pass over views that don't know the object.
    /// @{
    void RemoveObjectFromView(CLitKAssyGroup* object, CLitView* view);
    void RemoveObjectsFromViews(const std::set<CLitKAssyGroup*>& objects);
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
        LitRef<CLitKAssyGroup> m_object;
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
