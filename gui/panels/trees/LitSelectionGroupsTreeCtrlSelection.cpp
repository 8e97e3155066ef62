/*
 * Carries the selection both ways between the tree and the document, and the highlight from the
 * tree to the views. Clicks are turned into a set of objects and a set of chosen branches, which
 * SelectInDocument applies together: the objects through a command that can be undone, the
 * branches in m_states. The branches matter because the same selected parts can be reached through
 * different rows, and the caret should return to the row that was chosen. ExchangeChoice keeps
 * them in step with undo and redo. Colours and the caret are worked out from the document's
 * selection, not from a selection of the tree's own.
 */
#include "engine/commands/edit/LitKCmdChangeSelection.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitBranches.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"
#include "gui/controls/frame/LitColors.h"
#include "gui/panels/trees/LitSelectionGroupsTreeCtrl.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <utility>

// Selection and highlight, between the tree and the document.

namespace {

/// By how much the colours of selections are lightened behind a row's text, and again for the rows
/// that are being dragged.
constexpr double SELECTED_ROW_LIGHTNESS = 0.6;
constexpr double DRAGGED_ROW_LIGHTNESS = 0.5;

QColor ToRowColor(const CLitColor& color) {
    return LightenColor(QColor(color.m_nRed, color.m_nGreen, color.m_nBlue),
                        SELECTED_ROW_LIGHTNESS);
}

// The hot spot's own row has no group, so this is true only for the rows below it.
bool IsHotSpotMember(const LitTreeRow& row) {
    return row.GetSection() == TreeSection::HOT_SPOTS && row.GetGroup();
}

/// The chosen branch that has brought the group into the selection, or the group itself.
CLitAssyGroup* FindChosenBranch(CLitKAssyGroup& group, const LitBranchStates::Groups& chosen) {
    // Walks from the group to the root, so the nearest chosen branch wins. For part P in A in B,
    // the result is B if only B was chosen, and A if both were.
    for (CLitAssyGroup* above = &group; above; above = above->GetParent())
        if (chosen.contains(above)) return above;
    return &group;
}

/// With or without what a line of the parts list counts, whose parts may be selected one by one.
LitRef<CLitSelection> ExchangeLine(const LitTreeRow& line, const CLitSelection& present, bool add) {
    LitValue<CLitSelection> counted, branches;
    if (const auto* const several = line.As<CLitSelection>())
        *counted += several->GetObjects();
    else
        counted->Add(line.GetGroup());
    for (const LitRef<CLitModifiable>& object : counted->GetObjects())
        AddBranchToSelection(dynamic_cast<CLitAssyNode*>(object.get()), *branches, true);
    // All that lies in the counted branches goes first, so that no single part remains beside its
    // assembly. If the line counts assembly A with parts P and Q, and P and X are selected, adding
    // gives X and A, and removing gives X alone. The copy leaves the caller's selection as it was.
    const auto selection = LitMake<CLitSelection>(present);
    *selection -= *branches;
    if (add) *selection += *counted;
    return selection;
}

} // namespace

bool CLitSelectionGroupsTreeCtrl::IsItemSelected(const QModelIndex& item) const {
    const LitTreeRow* const row = GetRow(item);
    CLitKSelectionManager* const manager = GetSelectionManager();
    if (!row || !manager) return false;
    const CLitSelection& selection = *manager->GetSelection();
    // An assembly can count as selected through its parts without being in the selection itself.
    // That is why this test comes before the plain search for the object.
    if (row->GetGroup()) return GetStates().IsComplete(*row->GetGroup(), selection);
    if (auto* const object = row->As<CLitModifiable>()) return selection.Contains(object);
    if (const auto* const group = row->As<CLitSelection>())
        return GetStates().IsComplete(*group, selection);
    // Headings and views can't be selected in the document.
    return item == currentIndex() && selection.IsEmpty();
}

QColor CLitSelectionGroupsTreeCtrl::GetRowColor(const QModelIndex& item) const {
    const bool isTarget = IsDragging() && item == GetDropTarget();
    // An invalid colour means that the row gets none of its own. The drop target is coloured even
    // if it isn't marked.
    if (!m_pVornic || (!isTarget && !IsItemMarked(item))) return {};
    const LitTreeRow& row = *GetRow(item);
    const CLitViewportPropSet& settings = *m_pVornic->GetViewportManager();
    CLitKAssyGroup* const group = row.GetGroup();

    QColor color = ToRowColor(settings.GetSelectionColor());
    // The assembly colour is for an assembly that is itself in the selection. One that is marked
    // only through its parts keeps the ordinary colour.
    if (group && !group->IsActor() && GetSelectionManager()->GetSelection()->Contains(group))
        color = ToRowColor(settings.GetSelectionAssyColor());
    else if (!group && !row.As<CLitSelection>())
        color = LightenColor(palette().color(QPalette::Highlight), SELECTED_ROW_LIGHTNESS);
    // Rows being dragged are lightened once more, while the target keeps its full colour and
    // stands out.
    return IsDragging() && !isTarget ? LightenColor(color, DRAGGED_ROW_LIGHTNESS) : color;
}

bool CLitSelectionGroupsTreeCtrl::IsWorthScrollingTo(CLitKAssyGroup& group) const {
    // SyncCaretFromDocument goes to other groups only if the selection holds nothing that passes
    // here.
    return group.IsActor();
}

void CLitSelectionGroupsTreeCtrl::SyncCaretFromDocument() {
    CLitKSelectionManager* const manager = GetSelectionManager();
    if (!manager) return;
    const CLitSelection& selection = *manager->GetSelection();
    // An emptied selection takes the caret away even if the preference below is off.
    if (selection.IsEmpty()) return MoveCaret({});
    if (!CLitPreferences::GetInstance().GetTreeEnsureVisible()) return;

    CLitKAssyGroup* assembly = nullptr;
    // The first object worth scrolling to decides and ends the search, even if it has no row.
    // Assemblies are only remembered, the last one replacing those before it. With assemblies A
    // and B and part P selected the caret goes to P's branch, with A and B alone to B.
    for (const LitRef<CLitModifiable>& object : selection.GetObjects()) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get());
        if (group && !group->IsActor()) assembly = group;
        if (!group || !IsWorthScrollingTo(*group)) continue;
        // The caret goes to the branch that the user chose, rather than to a part deep inside it.
        CLitAssyGroup* const branch = FindChosenBranch(*group, m_states.GetChosenBranches());
        if (const QModelIndex item = FindFirstItem(branch); item.isValid()) MoveCaret(item);
        return;
    }
    if (const QModelIndex item = assembly ? FindFirstItem(assembly) : QModelIndex(); item.isValid())
        MoveCaret(item);
}

void CLitSelectionGroupsTreeCtrl::OnSelectItems(const QModelIndexList& items) {
    if (items.isEmpty()) return SelectView();
    LitValue<CLitSelection> selection;
    LitBranchStates::Groups chosen;
    // Both flags hold for the whole selection: one row that needs them sets them for all.
    bool exact = false, underHotSpot = false;
    for (const QModelIndex& item : items) {
        const LitTreeRow& row = *GetRow(item);
        chosen.insert(row.GetObject());
        underHotSpot |= IsHotSpotMember(row);
        // A line of the parts list is about what it counts, which may be an assembly.
        exact |= row.GetSection() == TreeSection::BOM;
        if (row.GetSection() == TreeSection::SCENARIOS && !row.IsHeading()) {
            // Its properties have nothing in common with those of other objects.
            LitValue<CLitSelection> scenario;
            scenario->Add(row.As<CLitModifiable>());
            // The first scenario ends the loop. Objects gathered from rows before it are dropped,
            // and the scenario is selected alone.
            return SelectInDocument(*scenario, true, false, chosen);
        }
        if (CLitModifiable* const object =
                row.GetGroup() ? row.GetGroup() : row.As<CLitModifiable>()) {
            // A set is replaced by its members here, whereas an object or assembly is added as it
            // is.
            selection->Add(object);
        } else if (const auto* const group = row.As<CLitSelection>()) {
            *selection += group->GetObjects();
            exact = true;
        }
    }
    SelectInDocument(*selection, exact, underHotSpot, chosen);
}

void CLitSelectionGroupsTreeCtrl::SelectView() {
    CLitKSelectionManager* const manager = GetSelectionManager();
    if (!manager || manager->IsSelectionLocked()) return;
    LitValue<CLitSelection> selection;
    // Without a main viewport the selection stays empty.
    if (CLitViewport* const viewport = m_pVornic->GetMainViewport()) selection->Add(viewport);
    // No step to undo: nothing in the scene looks different.
    if (manager->GetSelection()->IsEmpty())
        manager->SetSelection(*selection);
    else
        SelectInDocument(*selection, true, false, {});
}

void CLitSelectionGroupsTreeCtrl::OnToggleItem(const QModelIndex& item) {
    CLitKSelectionManager* const manager = GetSelectionManager();
    if (!manager) return;
    const LitTreeRow& row = *GetRow(item);
    const bool assemblies = manager->IsAssemblyModeEffective();
    LitValue<CLitSelection> present;
    // The view is selected only while nothing else is.
    if (!manager->GetSelection()->GetSingleViewport()) *present += *manager->GetSelection();
    LitValue<CLitSelection> toggled;
    CLitKAssyGroup* const group = row.GetGroup();
    // A copy, which takes effect only when SelectInDocument accepts the change. If the selection
    // is locked, the stored branches stay as they were.
    LitBranchStates::Groups chosen = m_states.GetChosenBranches();
    // Read before anything changes, as it decides both whether the branch is chosen and whether a
    // line of the parts list is added or removed.
    const bool wasSelected = IsItemSelected(item);
    if (wasSelected)
        chosen.erase(row.GetObject());
    else
        chosen.insert(row.GetObject());
    if (row.GetSection() == TreeSection::BOM)
        return SelectInDocument(*ExchangeLine(row, *present, !wasSelected), true, false, chosen);
    // Outside assembly mode an assembly is toggled through its parts. In that mode it falls to the
    // next case and is added as an object.
    if (group && !assemblies)
        CollectBranchSelection(group, *toggled, false);
    else if (auto* const object = row.As<CLitModifiable>())
        toggled->Add(object);
    else if (const auto* const set = row.As<CLitSelection>())
        *toggled += set->GetObjects();

    // An assembly whose parts haven't come stands for them, unless one around it is selected.
    if (group && toggled->IsEmpty() &&
        !present->GetMissing().contains(LitRef<CLitModifiable>(group))) {
        toggled->Clear();
        toggled->Add(group);
    }

    // In assembly mode an assembly's row stands for that assembly, even inside a selected one.
    const bool exact = manager->GetAssemblyMode() && group && !group->IsActor();
    // Both sides of the exchange below have to be in the same form, or an assembly on one side
    // would not be matched with its parts on the other.
    const auto asSelected = [&](const CLitSelection& objects) {
        return exact ? LitMake<CLitSelection>(objects) : ToSelectionMode(objects, assemblies);
    };
    const LitRef<CLitSelection> selection = asSelected(*present);
    *selection ^= *asSelected(*toggled);
    // Labels that are selected stay so, unless the row would bring others.
    const bool bringsNone = std::ranges::none_of(toggled->GetObjects(), [](const auto& object) {
        // One special actor among the toggled objects is enough to let the tree's filter act,
        // except for members of hot spots.
        const auto* const actor = dynamic_cast<const CLitActor*>(object.get());
        return actor && actor->IsSpecialActor();
    });
    SelectInDocument(*selection, exact, bringsNone || IsHotSpotMember(row), chosen);
}

void CLitSelectionGroupsTreeCtrl::OnSelectForMenu(const QModelIndex& item) {
    const LitTreeRow& row = *GetRow(item);
    const auto* const set = row.As<CLitSelection>();
    // The menu opens on the selection as it stands: for a selected row, and for a set that isn't a
    // family, only the caret moves.
    if (IsItemSelected(item) || (set && !set->IsFamily())) return MoveCaret(item);
    if (!row.GetGroup() || row.GetActor()) return SelectOnClick(item, Qt::NoModifier);
    // The menu's commands are about the assembly itself, whatever the selection mode.
    LitValue<CLitSelection> selection;
    selection->Add(row.GetGroup());
    const bool underHotSpot = IsHotSpotMember(row);
    // The caret has to move first, because SelectInDocument reads the current row to set the last
    // selected actor.
    MoveCaret(item);
    SelectInDocument(*selection, true, underHotSpot, {row.GetGroup()});
}

void CLitSelectionGroupsTreeCtrl::SelectInDocument(const CLitSelection& selection, bool exact,
                                                   bool keepsUnlisted,
                                                   const LitBranchStates::Groups& chosen) {
    CLitKSelectionManager* const manager = GetSelectionManager();
    // Leaves before anything is touched, so that the chosen branches can't part from a locked
    // selection.
    if (!manager || manager->IsSelectionLocked()) return;
    // The former value returns on every way out, including an exception.
    const QScopedValueRollback selecting(m_bSelecting, true);
    if (const LitTreeRow* const caret = GetRow(currentIndex()))
        manager->SetLastSelectedActor(caret->GetActor());
    const auto command = LitMake<CLitKCmdChangeSelection>(manager);
    command->SetExact(exact);
    command->SetTreeFilter(DropsUnlistedActors() && !keepsUnlisted);
    command->SetSelection(selection);
    // A selection that changes nothing leaves no step to undo.
    if (command->ChangesAnything()) m_pVornic->GetCommandManager()->PushCommand(command);
    // Set after the push, since ExchangeChoice replaces the branches when it runs during the
    // command. It is also set if no command was pushed: the same parts may have been chosen
    // through another row.
    m_states.SetChosenBranches(chosen);
    Repaint();
}

void CLitSelectionGroupsTreeCtrl::ExchangeChoice() {
    const CLitCommandManager& history = *m_pVornic->GetCommandManager();
    const auto& commands = history.GetHistory();
    const bool isRecorded = history.IsUndoing() || history.IsRedoing();
    // The count is the index of the step being undone or redone, but one past that of a step being
    // executed. With a count of 3 these are commands 3 and 2. A count of 0 during execution wraps
    // round to the largest value, which the test against the size below catches.
    std::size_t place = history.GetDoneCount() - (isRecorded ? 0 : 1);
    if ((!isRecorded && !history.IsExecuting()) || place >= commands.size())
        return m_states.SetChosenBranches({});
    // Chained commands belong to the step before them. If 4 and 5 are chained and 3 isn't, all
    // three lead to 3.
    while (place > 0 && commands[place]->IsChained())
        --place;
    const CLitCommand* const step = commands[place].get();
    // One step may change the selection several times.
    if (std::exchange(m_pChoosingStep, step) == step) return;
    LitBranchStates::Groups& other = m_otherChoices[step];
    // The address may have been that of a step which is gone.
    if (!isRecorded) other.clear();
    // Swaps the present branches with those kept for the step. If A was chosen before a step and B
    // after it, execution files A, undo files B and brings A back, and redo does the reverse.
    m_states.SetChosenBranches(std::exchange(other, m_states.GetChosenBranches()));
}

void CLitSelectionGroupsTreeCtrl::Highlight(const LitTreeRow* row) {
    CLitKSelectionManager* const manager = GetSelectionManager();
    if (!manager || manager->IsInteracting() || m_pVornic->IsChangingView()) return;
    CLitViewportManager& viewports = *m_pVornic->GetViewportManager();
    // A row that can't be highlighted is treated as no row, instead of returning, so that the
    // former highlight still goes out.
    if (row && (!row->GetGroup() || IsHotSpotMember(*row) || !viewports.GetHighLighting()))
        row = nullptr;
    CLitKAssyGroup* const group = row ? row->GetGroup() : nullptr;
    CLitKAssyGroup* const former = m_hovered ? m_hovered->GetGroup() : nullptr;
    // Moving within a row, or between rows of the same group, sends nothing and redraws nothing.
    if (group == former) return;

    // Observers hear of the loss before the gain, and also of assemblies, which the view itself
    // doesn't highlight.
    if (former) Send(&CLitIObsSelection::OnHighlightLost, this, former);
    if (group) Send(&CLitIObsSelection::OnHighlightGained, this, group);
    // The view highlights actors only.
    CLitActor* const actor = row ? row->GetActor() : nullptr;
    // Without a new actor the view's highlight is cleared only if it is still the one set from
    // here. An actor that has been highlighted by other means since then keeps it.
    if (actor || (former && manager->GetHighlightedActor() == former->AsActor()))
        manager->SetHoveredSensor(actor);
    m_hovered = row ? std::optional(*row) : std::nullopt;

    const CLitQueryManager* const queries = m_pVornic->GetQueryManager();
    if (queries && queries->HasActiveQuery())
        viewports.DrawCurrent();
    else
        viewports.RedrawAll(LIT_REDRAW_REPAINT);
}
