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

/// Changes what views say of objects: takes out those that leave the document, has new actors join,
/// shows or hides others. What is seen at the moment stays as it is.
class CLitCmdChangeActorView : public CLitCommand {
public:
    explicit CLitCmdChangeActorView(CLitViewportManager* manager);
    ~CLitCmdChangeActorView() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeActorView); }
    std::size_t GetMemoryUsage() const override { return m_entries.capacity() * sizeof(Entry); }

    /// These pass over views that don't know the object.
    /// @{
    void RemoveObjectFromView(CLitKAssyGroup* object, CLitView* view);
    void RemoveObjectsFromViews(const std::set<CLitKAssyGroup*>& objects);
    /// @}
    /// As the actor is shown now.
    void AddActorToView(CLitActor& actor, CLitView& view);
    /// The view keeps its values for the actor.
    void SetShown(CLitActor& actor, CLitView& view, bool on);
    /// The same for the animation.
    void SetShownAtRest(CLitActor& actor, bool on);
    bool IsEmpty() const { return m_entries.empty(); }

    bool Apply() override;
    bool Swap() override;
    void Capture() override {}

private:
    /// Instead of a LitVisibilityMode, for what a view doesn't list: it has values for the object
    /// at most, or nothing.
    static constexpr std::int32_t UNLISTED = -1, UNKNOWN = -2;
    struct Entry {
        /// Null for the animation.
        LitRef<CLitView> m_view;
        LitRef<CLitKAssyGroup> m_object;
        std::int32_t m_nBefore;
        std::int32_t m_nTarget;
        /// Of an object that has left the view.
        LitRef<CLitPropertySet> m_values = nullptr;
    };

    static std::int32_t FindState(const CLitView& view, CLitKAssyGroup* object);
    void RemoveLayers(const std::vector<CLitView*>& layers);

    CLitViewportManager* m_pManager; // not owned
    // Those that leave a view together stand together.
    std::vector<Entry> m_entries;
};
