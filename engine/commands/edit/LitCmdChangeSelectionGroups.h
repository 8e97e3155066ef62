#pragma once

#include "engine/commands/history/LitCommand.h"
#include "engine/selection/LitSelection.h"

class CLitSelectionManager;
class CLitVornic;

/// Adds, removes and renames selection sets.
class CLitCmdChangeSelectionGroups : public CLitCommand {
public:
    explicit CLitCmdChangeSelectionGroups(CLitSelectionManager* manager) : m_pManager(manager) {}

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeSelectionGroups); }

    /// Null is ignored.
    /// @{
    void AddGroup(CLitSelection* group);
    void RemoveGroup(CLitSelection* group);
    void RenameGroup(CLitSelection* group, const QString& name);
    /// @}
    bool IsEmpty() const { return m_added.empty() && m_removed.empty() && m_renamed.empty(); }

    bool Apply() override;
    bool Swap() override;
    void Capture() override {}

private:
    struct Entry {
        LitRef<CLitSelection> m_group;
        /// Where it stands, or stood, in the manager's list; beyond the end for a new one.
        std::size_t m_nPlace;
    };

    struct Name {
        LitRef<CLitSelection> m_group;
        QString m_name;
        QString m_former;
    };

    CLitSelectionManager* m_pManager; // not owned
    std::vector<Entry> m_added;
    std::vector<Entry> m_removed;
    std::vector<Name> m_renamed;
};

/// Adds objects to selection sets and families, and removes them. A selection set that becomes
/// empty by it goes in the same step.
class CLitKCmdChangeModifiableSelection : public CLitCommand {
public:
    explicit CLitKCmdChangeModifiableSelection(CLitVornic* core);
    ~CLitKCmdChangeModifiableSelection() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitKCmdChangeModifiableSelection); }

    /// Null is ignored. An object can join and leave any number of groups.
    /// @{
    void AddMember(CLitModifiable* object, CLitSelection* group);
    void RemoveMember(CLitModifiable* object, CLitSelection* group);
    /// @}
    bool IsEmpty() const { return m_additions.empty() && m_removals.empty(); }

    bool Apply() override;
    bool Swap() override;
    /// Drops the changes that change nothing, which undo must not reverse.
    void Capture() override;

private:
    using Memberships = std::vector<std::pair<LitRef<CLitModifiable>, LitRef<CLitSelection>>>;

    /// False when it wasn't a member.
    bool Leave(CLitModifiable& object, CLitSelection& group) const;
    /// True when there are any among these.
    bool RemoveEmptyGroups(CLitSelectionManager& manager,
                           const std::set<CLitSelection*>& groups) const;

    CLitVornic* m_pVornic; // not owned
    Memberships m_additions;
    Memberships m_removals;
};

/// For what follows from another change: chained to the command that is being executed, and applied
/// without a step when there is none.
void LitChainOrApply(CLitVornic& core, const LitRef<CLitCommand>& command);
