/*
 * Turns what the user does to rows into changes of the document. Switching visibility, renaming,
 * deleting and dropping push commands to the command manager, where they become steps of the
 * history; LoadAndShow applies its command without a push. The tree's rows aren't edited here:
 * they follow through the notifications that the changes cause. Loading may list the rows anew, so
 * a row needed afterwards has to be copied first. Deleting also depends on the chosen branches in
 * m_states, which tell a set that was picked from its members.
 */
#include "engine/bom/LitNumberedParts.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitCmdChangeSelectionGroups.h"
#include "engine/commands/edit/LitKCmdChangeAssy.h"
#include "engine/commands/edit/LitKCmdChangeSelection.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitMissingContent.h"
#include "engine/selection/LitBranches.h"
#include "engine/selection/LitFamily.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitLockedProperties.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/viewport/LitIHotSpot.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "Fennix/property/LitPropString.h"
#include "gui/panels/trees/LitSelectionGroupsTreeCtrl.h"

#include <QScopedValueRollback>

#include <algorithm>

// The tree changes the document.

namespace {

void AppendListedActors(CLitKAssyGroup& group, bool show, std::vector<CLitActor*>& actors) {
    // Filtered in a vector of its own, because the caller gathers several groups in the same
    // result and the earlier ones mustn't pass the filter again.
    std::vector<CLitActor*> branch;
    group.CollectActors(branch);
    std::erase_if(branch, [](const CLitActor* actor) { return !IsShownInBranch(*actor); });
    if (!show) SpareLights(branch);
    actors.insert(actors.end(), branch.begin(), branch.end());
}

/// The groups and actors that a row's check box stands for.
std::vector<CLitKAssyGroup*> GetCheckedGroups(const LitTreeRow& row) {
    // A group stands for itself. A set gives those direct members that are groups and are shown as
    // members, and other rows give an empty list.
    if (row.GetGroup()) return {row.GetGroup()};
    std::vector<CLitKAssyGroup*> groups;
    if (const auto* const set = row.As<CLitSelection>())
        for (CLitModifiable* const member : set->GetList())
            if (auto* const group = dynamic_cast<CLitKAssyGroup*>(member);
                group && IsShownAsMember(*member))
                groups.push_back(group);
    return groups;
}

/// Of what somebody has asked for, but there is no file.
void ReportMissing(const CLitLoadOnDemandManager& loader,
                   const std::vector<CLitKAssyGroup*>& groups) {
    // Must run while m_bHeadOnly is still as it was for the load: it decides whether just the
    // groups are checked or their whole branches. Content that is lacking although its path can be
    // resolved isn't reported.
    std::vector<CLitAssyNode*> nodes;
    for (CLitKAssyGroup* const group : groups)
        if (loader.m_bHeadOnly)
            nodes.push_back(group);
        else
            group->CollectNodes(nodes);
    for (CLitAssyNode* const node : nodes)
        if (const CLitAssyGroup* const group = node->AsGroup();
            group && LitLacksContent(*group) && group->GetAbsoluteInstanceOfPath().isEmpty())
            LitReportFileError(loader.GetVornic(), LIT_FILE_LACKS_OTHER,
                               {loader.GetVornic()->GetDocumentPath(), group->GetInstanceOfPath()});
}

} // namespace

// Only an empty box shows; a full or partial one hides. A set with one of its three members
// visible is therefore hidden by the first click and shown completely by the second.
void CLitSelectionGroupsTreeCtrl::ToggleVisibility(const QModelIndex& item) {
    if (!m_pVornic || !item.isValid()) return;
    // A copy: loading lists the rows anew.
    const LitTreeRow row = *GetRow(item);
    const std::optional<Qt::CheckState> state = GetCheckState(row);
    if (!state) return;
    const bool show = state == Qt::Unchecked;
    CLitLoadOnDemandManager* const loader = m_pVornic->GetLoadOnDemandManager();
    const LitFileErrorScope errors(*m_pVornic);
    const auto* const set = row.GetGroup() ? nullptr : row.As<CLitSelection>();
    const CLitAssyGroup& tree = *m_pVornic->GetSceneManager()->GetAssyRoot();
    // What comes with the members of a set isn't meant.
    if (set && show && loader && loader->IsOn()) loader->LoadUnseen(ListAwaited(*set, tree));
    // Asked for after LoadUnseen, so that members which have come with that load can be among
    // them.
    const std::vector<CLitKAssyGroup*> groups = GetCheckedGroups(row);
    const std::int32_t mode = show ? LIT_MODE_SHOWN : LIT_MODE_HIDDEN;
    const auto command = LitMake<CLitCmdChangeVisibility>(m_pVornic->GetViewportManager());
    if (show && loader) command->AddLoaded(loader->LoadToShow(groups));
    // Outside the assembly section an actor's row switches just that actor. With two child parts,
    // the same actor switches all three in the assembly section, as far as they are listed.
    const bool standsAlone = row.GetActor() && row.GetSection() != TreeSection::ASSEMBLY;
    std::vector<CLitActor*> actors;
    for (CLitKAssyGroup* const group : groups) {
        if (group->IsActor()) actors.push_back(group->AsActor());
        if (group->HasChildren() && !standsAlone) AppendListedActors(*group, show, actors);
    }
    if (!standsAlone) command->SetMissingVisibility(groups, mode);
    command->SetActorsVisibility(actors, mode);
    // A command without effect isn't pushed, so it leaves no step in the history.
    if (command->ChangesAnything()) m_pVornic->GetCommandManager()->PushCommand(command);
    m_pVornic->RedrawAll();
    // Reports only when showing has found no actor at all; with at least one the click has had a
    // visible result.
    if (!show || !loader || !actors.empty()) return;
    // The box stays empty.
    ReportMissing(*loader, groups);
    if (set) ReportMissing(*loader, ListAwaited(*set, tree));
}

// True means that loading was tried, not that it brought anything. The command is applied directly
// and doesn't enter the history, so the user can't undo it as a step of its own.
bool CLitSelectionGroupsTreeCtrl::LoadAndShow(const LitTreeRow& row) {
    CLitKAssyGroup* const group = row.GetGroup();
    CLitLoadOnDemandManager* const loader =
        m_pVornic ? m_pVornic->GetLoadOnDemandManager() : nullptr;
    if (!group || !loader || (group->IsInstanceLoaded() && !LitLacksContent(*group))) return false;
    const LitFileErrorScope errors(*m_pVornic);
    const QScopedValueRollback headOnly(loader->m_bHeadOnly, true);
    // The actors are shown by the command below instead. Both flags get their former values back
    // when the method returns.
    const QScopedValueRollback unseen(loader->m_bShowLoaded, false);
    loader->LoadGroups({group});
    ReportMissing(*loader, {group});
    const auto show = LitMake<CLitCmdChangeVisibility>(m_pVornic->GetViewportManager());
    std::vector<CLitActor*> actors;
    AppendListedActors(*group, true, actors);
    show->SetActorsVisibility(actors, LIT_MODE_SHOWN);
    show->Apply();
    m_pVornic->GetSceneManager()->ShowFirstParts();
    return true;
}

void CLitSelectionGroupsTreeCtrl::LoadOnDemand(bool headOnly) {
    CLitLoadOnDemandManager* const loader =
        m_pVornic ? m_pVornic->GetLoadOnDemandManager() : nullptr;
    if (!loader) return;
    std::vector<CLitKAssyGroup*> groups = GetSelectionManager()->GetSelectedGroups();
    // In part mode a click on an assembly selects only the parts that it has already.
    if (const LitTreeRow* const caret = GetRow(currentIndex());
        caret && caret->GetGroup() && IsItemSelected(currentIndex()))
        groups.push_back(caret->GetGroup());
    // The caret's group may be selected too, and unique drops only neighbours: A, B, A is sorted
    // to A, A, B and becomes A, B. The resulting order is that of addresses and has no meaning.
    std::ranges::sort(groups);
    groups.erase(std::ranges::unique(groups).begin(), groups.end());
    groups = KeepTopLevel(groups);
    const LitFileErrorScope errors(*m_pVornic);
    const QScopedValueRollback mode(loader->m_bHeadOnly, headOnly);
    loader->LoadGroups(groups);
    ReportMissing(*loader, groups);
}

// The order of the checks matters: special actors may be renamed even when the name property is
// locked, and the root never. Without a group, only sets that aren't families have a name to edit.
bool CLitSelectionGroupsTreeCtrl::CanEditLabel(const LitTreeRow& row) const {
    CLitKAssyGroup* const group = row.GetGroup();
    if (!group) return row.As<CLitSelection>() && !row.As<CLitFamily>();
    if (group->AsRoot()) return false;
    if (group->IsSpecialActor()) return true;
    return !LitLockedProperties().Contains(QStringLiteral("Actor.Name"));
}

void CLitSelectionGroupsTreeCtrl::RenameItem(const LitTreeRow& row, const QString& text) {
    CLitKSelectionManager* const manager = GetSelectionManager();
    if (!manager) return;
    CLitCommandManager& history = *m_pVornic->GetCommandManager();
    auto* const set = row.As<CLitSelection>();
    if (row.GetGroup()) {
        const auto name = LitMake<CLitPropString>(u"Actor.Name");
        name->SetValue(text);
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_pVornic->GetPropertyManager());
        command->GetMap().SetProperty(row.GetGroup(), name);
        // Works on the map before the push, so names that it adds belong to the same step as the
        // one typed.
        LitNumberedParts::RenameAlike(command->GetMap());
        history.PushCommand(command);
        m_pVornic->RedrawAll();
    } else if (set) {
        const auto command = LitMake<CLitCmdChangeSelectionGroups>(manager);
        command->RenameGroup(set, text);
        history.PushCommand(command);
    }
}

// Removes a set only if its row was chosen and it is completely selected; families and hot spots
// are left out. With A, B and C selected and the set of A and B chosen, the set goes and only C
// stays selected. If A was chosen by itself too, it is selected again. The caller has checked that
// there is a selection manager.
LitRef<CLitCommand> CLitSelectionGroupsTreeCtrl::DeleteChosenSets() {
    CLitKSelectionManager* const manager = GetSelectionManager();
    const auto removal = LitMake<CLitCmdChangeSelectionGroups>(manager);
    const auto others = LitMake<CLitSelection>(*manager->GetSelection());
    // A copy, since sets are erased from it while the loop still asks for the original choice.
    LitBranchStates::Groups chosen = m_states.GetChosenBranches();
    for (const LitRef<CLitSelection>& set : manager->GetGroups()) {
        if (!m_states.GetChosenBranches().contains(set.get()) || set->IsFamily() ||
            dynamic_cast<CLitIHotSpot*>(set.get()) ||
            !GetStates().IsComplete(*set, *manager->GetSelection()))
            continue;
        removal->RemoveGroup(set.get());
        chosen.erase(set.get());
        *others -= set->GetObjects();
        *others -= *ToSelectionMode(*set, manager->IsAssemblyModeEffective());
    }
    if (removal->IsEmpty()) return nullptr;
    // An assembly may have been chosen beside a set of its parts.
    for (CLitModifiable* const object : manager->GetSelection()->GetList())
        if (chosen.contains(object)) others->Add(object);
    // Or the parts of the sets would be deleted next.
    const auto deselect = LitMake<CLitKCmdChangeSelection>(manager);
    deselect->SetExact(true);
    deselect->SetSelection(*others);
    // One composite, so that undoing brings back the sets together with the selection.
    const auto step = LitMake<CLitCmdComposite>();
    step->AddCommand(removal);
    step->AddCommand(deselect);
    m_pVornic->GetCommandManager()->PushCommand(step);
    // Set after the push, because the change of selection makes OnSelectionChanged exchange the
    // choice.
    m_states.SetChosenBranches(chosen);
    return step;
}

// Sets go first, since DeleteChosenSets takes their members out of the selection. What is selected
// after that is deleted: objects that are selections themselves by one command, groups by
// DeleteActors.
void CLitSelectionGroupsTreeCtrl::DeleteSelection() {
    CLitKSelectionManager* const manager = GetSelectionManager();
    if (!manager) return;
    const LitRef<CLitCommand> sets = DeleteChosenSets();
    const std::vector<CLitKAssyGroup*> groups = GetStates().CollectMeant(*manager->GetSelection());
    const auto hotSpots = LitMake<CLitCmdChangeSelectionGroups>(manager);
    for (CLitModifiable* const object : manager->GetSelection()->GetList())
        hotSpots->RemoveGroup(dynamic_cast<CLitSelection*>(object));
    if (!hotSpots->IsEmpty()) m_pVornic->GetCommandManager()->PushCommand(hotSpots);
    CLitUICommands(nullptr, m_pVornic).DeleteActors(groups);
    // All of it is one step.
    const auto& history = m_pVornic->GetCommandManager()->GetHistory();
    // Walks back from the newest step to the removal of the sets and chains those after it. With
    // sets, hot spots and actors in that order, the last two are chained and the first isn't.
    for (auto step = history.rbegin(); sets && step != history.rend() && *step != sets; ++step)
        (*step)->SetChained(true);
    m_pVornic->RedrawAll();
}

// The item has to be valid. An unselected row can't be dragged, because OnDrop may move what is
// selected along with it.
bool CLitSelectionGroupsTreeCtrl::CanDrag(const QModelIndex& item) const {
    const LitTreeRow& row = *GetRow(item);
    return item.parent().isValid() && row.GetGroup() && row.GetSection() != TreeSection::VIEWS &&
           row.GetSection() != TreeSection::BOM && !row.GetGroup()->IsCADView() &&
           IsItemSelected(item);
}

bool CLitSelectionGroupsTreeCtrl::CanMoveGroup(const CLitKAssyGroup& group) const {
    return !group.IsSpecialActor();
}

void CLitSelectionGroupsTreeCtrl::OnDrop(const QModelIndex& dragged, const QModelIndex& target) {
    // Other sections don't show where in the assembly their parts lie.
    if (GetRow(target)->GetSection() != TreeSection::ASSEMBLY) return;
    CLitKAssyGroup* const source = GetRow(dragged)->GetGroup();
    CLitKAssyGroup* const parent = GetRow(target)->GetGroup();
    // A group can't go into its own branch, which would make it its own ancestor, and a drop on
    // its present parent would change nothing.
    if (!m_pVornic || !source || !parent || parent->IsCADView() || parent == source ||
        parent == source->GetParent() || CLitAssyNode::IsInBranch(source, parent))
        return;
    // The row that was clicked last says whether parts or their assembly were selected. What lies
    // in a selected assembly is dragged out of it.
    const LitTreeRow* const caret = GetRow(currentIndex());
    CLitKAssyGroup* const clicked =
        caret && IsItemSelected(currentIndex()) ? caret->GetGroup() : nullptr;
    std::vector<CLitKAssyGroup*> groups{source};
    // With assembly A clicked last and part P inside it, dragging P moves P alone. Dragging a
    // selected Q from elsewhere moves what the whole selection means, judged from A.
    if (!CLitAssyNode::IsInBranch(clicked, source))
        groups = GetStates().CollectMeant(*GetSelectionManager()->GetSelection(),
                                          clicked ? clicked : source);
    LitValue<CLitSelection> moved;
    for (CLitKAssyGroup* const group : groups)
        if (CanMoveGroup(*group)) moved->Add(group);
    const auto command = LitMake<CLitKCmdChangeAssy>(m_pVornic);
    command->MoveActors(*moved, parent);
    // Nothing may be left after CanMoveGroup, and then no step is wanted.
    if (!command->HasMoves()) return;
    m_pVornic->GetCommandManager()->PushCommand(command);
    m_pVornic->RedrawAll();
}
