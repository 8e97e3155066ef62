/*
 * Changes the manager's list of selection groups and the membership of objects in them. One
 * command adds, removes and renames groups; the other adds and removes members, and hands groups
 * that it has emptied to the first. Both are reversed by exchanging their lists of additions and
 * removals, after which the same Apply does the opposite. Observers are told once, after all
 * changes of an Apply.
 */
#include "engine/commands/edit/LitCmdChangeSelectionGroups.h"

#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/tree/LitModifiable.h"
#include "engine/selection/LitKSelectionManager.h"

#include <algorithm>

namespace {

// The highest number there is, so that new groups are sorted behind those that return to a known
// place.
constexpr std::size_t LAST_GROUP_PLACE = std::numeric_limits<std::size_t>::max();

// A group that isn't in the list gets the list's size: 3 for a list of three, where the last one
// has 2.
std::size_t FindGroupPlace(const CLitSelectionManager* manager, const CLitSelection* group) {
    if (!manager) return LAST_GROUP_PLACE;
    const auto& groups = manager->GetGroups();
    return std::size_t(std::find(groups.begin(), groups.end(), group) - groups.begin());
}

void NoteEdited(const CLitSelectionManager& manager, const CLitSelection& group) {
    const auto* const owned = dynamic_cast<const CLitVornicHandler*>(&manager);
    if (owned && !group.IsFamily()) LitNoteEdited(owned->GetVornic(), group.GetIdent());
}

} // namespace

// During an undo the command is applied directly instead of being pushed, as it is when there is
// no history or nothing is being executed. It isn't captured here in that case.
void LitChainOrApply(CLitVornic& core, const LitRef<CLitCommand>& command) {
    CLitCommandManager* const history = core.GetCommandManager();
    if (history && history->IsExecuting() && !history->IsUndoing())
        history->PushCommand(command);
    else
        command->Apply();
}

// Groups

void CLitCmdChangeSelectionGroups::AddGroup(CLitSelection* group) {
    if (group) m_added.push_back({group, LAST_GROUP_PLACE});
}

void CLitCmdChangeSelectionGroups::RemoveGroup(CLitSelection* group) {
    // The place is taken now, before Apply removes anything, so all places refer to the same full
    // list.
    if (group) m_removed.push_back({group, FindGroupPlace(m_pManager, group)});
}

void CLitCmdChangeSelectionGroups::RenameGroup(CLitSelection* group, const QString& name) {
    if (group) m_renamed.push_back({group, name, group->GetName()});
}

bool CLitCmdChangeSelectionGroups::Apply() {
    if (!m_pManager || IsEmpty()) return false;
    CLitFList<CLitSelection>& groups = m_pManager->GetGroups();
    for (const Entry& entry : m_removed) {
        if (!groups.Contains(entry.m_group.get())) continue;
        NoteEdited(*m_pManager, *entry.m_group);
        // The manager is told while the group is still in its list. The entry holds a reference,
        // so the group outlives its removal and can return.
        m_pManager->OnSelectionGroupRemoved(entry.m_group.get());
        groups.Remove(entry.m_group.get());
    }
    // Places count in the full list, so the lowest must go in first. If A (0) and C (2) were
    // removed from A B C D, inserting A and then C into B D gives A B C D; the other way round it
    // would be A B D C. Being stable, the sort keeps new groups in the order in which they were
    // added.
    std::ranges::stable_sort(m_added, {}, &Entry::m_nPlace);
    for (const Entry& entry : m_added) {
        if (groups.Contains(entry.m_group.get())) continue;
        m_pManager->OnSelectionGroupAdded(entry.m_group.get());
        groups.InsertUnique(entry.m_group, entry.m_nPlace);
    }
    for (const Name& entry : m_renamed) {
        NoteEdited(*m_pManager, *entry.m_group);
        entry.m_group->SetDisplayName(entry.m_name);
    }
    m_pManager->Send(&CLitIObsSelection::OnSelectionGroupsChanged, m_pManager, &groups);
    return true;
}

bool CLitCmdChangeSelectionGroups::Swap() {
    // An entry carries its place along, so a removed group is put back where it stood.
    m_added.swap(m_removed);
    for (Name& entry : m_renamed)
        entry.m_name.swap(entry.m_former);
    return true;
}

// Members

CLitKCmdChangeModifiableSelection::CLitKCmdChangeModifiableSelection(CLitVornic* core)
    : m_pVornic(core) {}

CLitKCmdChangeModifiableSelection::~CLitKCmdChangeModifiableSelection() = default;

void CLitKCmdChangeModifiableSelection::AddMember(CLitModifiable* object, CLitSelection* group) {
    if (object && group) m_additions.emplace_back(object, group);
}

void CLitKCmdChangeModifiableSelection::RemoveMember(CLitModifiable* object, CLitSelection* group) {
    if (object && group) m_removals.emplace_back(object, group);
}

void CLitKCmdChangeModifiableSelection::Capture() {
    const auto isMember = [](const auto& entry) {
        return entry.second->Contains(entry.first.get());
    };
    // Membership has to be looked at before Apply changes it. An object that was in the group
    // already would otherwise be thrown out by undoing its addition.
    std::erase_if(m_additions, isMember);
    std::erase_if(m_removals, std::not_fn(isMember));
}

// An object that is being unloaded leaves a handle, by which it comes back.
bool CLitKCmdChangeModifiableSelection::Leave(CLitModifiable& object, CLitSelection& group) const {
    const CLitLoadOnDemandManager* const loader = m_pVornic->GetLoadOnDemandManager();
    CLitObjGlobalServer* const server = m_pVornic->GetObjGlobalServer();
    if (!server || !loader || !loader->IsActive()) return group.Remove(&object);
    // The loader's ident goes first; the object's own one is used only if the loader has none.
    const QString ident = loader->GetObjectIdent(&object);
    return group.Remove(&object, server, ident.isEmpty() ? object.GetIdent() : ident);
}

bool CLitKCmdChangeModifiableSelection::RemoveEmptyGroups(
    CLitSelectionManager& manager, const std::set<CLitSelection*>& groups) const {
    // A redo wouldn't find a group that an undo had removed.
    const CLitCommandManager* const history = m_pVornic->GetCommandManager();
    if (history && history->IsUndoing()) return false;
    const auto removal = LitMake<CLitCmdChangeSelectionGroups>(&manager);
    // Only collects, since removing changes the very list that is being walked. A group with
    // handles left isn't empty: they stand for objects that may come back.
    for (const LitRef<CLitSelection>& group : manager.GetGroups())
        if (groups.contains(group.get()) && !group->IsFamily() && group->IsEmpty() &&
            group->GetHandles().empty())
            removal->RemoveGroup(group.get());
    if (removal->IsEmpty()) return false;
    LitChainOrApply(*m_pVornic, removal);
    return true;
}

bool CLitKCmdChangeModifiableSelection::Apply() {
    CLitSelectionManager* const manager = m_pVornic ? m_pVornic->GetSelectionManager() : nullptr;
    if (!manager || IsEmpty()) return false;
    bool familiesOnly = true;
    // Additions come first, so an object that is both added to and removed from the same group
    // ends up outside it.
    for (const auto& [object, group] : m_additions) {
        group->Add(object.get());
        NoteEdited(*manager, *group);
        familiesOnly &= group->IsFamily();
    }
    std::set<CLitSelection*> left;
    for (const auto& [object, group] : m_removals) {
        // Only a group that has really lost a member may be removed as empty; one that was empty
        // before stays.
        if (Leave(*object, *group)) left.insert(group.get());
        NoteEdited(*manager, *group);
        familiesOnly &= group->IsFamily();
    }
    if (RemoveEmptyGroups(*manager, left)) familiesOnly = false;
    // The narrower notification is sent only if all groups touched were families.
    manager->Send(familiesOnly ? &CLitIObsSelection::OnFamiliesChanged
                               : &CLitIObsSelection::OnSelectionGroupsChanged,
                  manager, &manager->GetGroups());
    return true;
}

bool CLitKCmdChangeModifiableSelection::Swap() {
    m_additions.swap(m_removals);
    return true;
}
