#pragma once

#include "engine/commands/history/LitCommand.h"
#include "engine/document/core/LitForwardRef.h"

#include <set>
#include <vector>

class CLitKAssyGroup;
class CLitLoadOnDemandManager;
class CLitModifiable;
class CLitView;

/// Loads what groups of the assembly refer to, and what a view shows. Undone, the groups' parts
/// that weren't there before are unloaded again.
class CLitCmdLoadOnDemand : public CLitCommand {
public:
    explicit CLitCmdLoadOnDemand(CLitLoadOnDemandManager* manager);
    ~CLitCmdLoadOnDemand() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdLoadOnDemand); }
    std::size_t GetMemoryUsage() const override;

    void AddGroupToLoad(CLitKAssyGroup* group);
    /// Objects that are no groups don't count.
    void AddGroupsToLoad(const std::set<LitRef<CLitModifiable>>& objects);
    void SetView(const LitForwardRef<CLitView>& view) { m_view = view; }

    bool IsEdit() const override { return false; }
    /// False without a document.
    bool Apply() override;
    bool Swap() override;
    void Capture() override;

private:
    using Groups = std::vector<LitRef<CLitKAssyGroup>>;
    struct Change {
        Groups m_load;
        Groups m_unload;
    };

    void LoadForView();

    CLitLoadOnDemandManager* m_pManager; // not owned
    Change m_target;
    Change m_before;
    LitForwardRef<CLitView> m_view;
};
