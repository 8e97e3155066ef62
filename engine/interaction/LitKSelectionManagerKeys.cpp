/*
 * Handles the keys of the selection mode: ghosts, walking the tree, deleting, and leaving modes
 * step by step. OnKeyDown and OnKeyUp open an InputScope and pass the key to one of the methods
 * below them. Escape acts when the key is released, while Tab, K, the arrows and Delete act when
 * it is pressed; Alt is followed on both. A locked selection stops these keys except Escape.
 */
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitVornic.h"
#include "engine/interaction/LitInteraction.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitMissingContent.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/selection/LitCompleteGroups.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/object/LitNaturalLess.h"

#include <algorithm>

// Keys of the selection mode.

namespace {

std::vector<CLitKAssyGroup*> GetChildrenByName(const CLitAssyGroup* group) {
    std::vector<CLitKAssyGroup*> children;
    if (!group) return children;
    for (CLitAssyNode& child : group->GetChildren())
        if (child.AsKGroup()) children.push_back(child.AsKGroup());
    // Natural order by display name decides what is next in the tree; the stable sort leaves
    // children with equal names in the group's order.
    std::ranges::stable_sort(children, NaturalLess, &CLitKAssyGroup::GetDisplayName);
    return children;
}

/// Where an arrow key leads in the tree; null when there is nothing. Up and down go round, past
/// what isn't seen.
CLitKAssyGroup* GetTreeNeighbour(CLitKAssyGroup& node, int key) {
    if (key == Qt::Key_Left) return node.GetParent() ? node.GetParent()->AsKGroup() : nullptr;
    auto nodes = GetChildrenByName(key == Qt::Key_Right ? &node : node.GetParent());
    // The node itself stays in the list even if it isn't seen, since its place is looked up below.
    std::erase_if(nodes,
                  [&](CLitKAssyGroup* other) { return other != &node && !LitIsSeen(*other); });
    if (nodes.empty()) return nullptr;
    if (key == Qt::Key_Right) return nodes.front();
    // With three nodes, Up from place 0 gives (0 + 2) % 3 = 2, the last one, and Down from place 2
    // gives (2 + 1) % 3 = 0. Adding size - 1 steps back without an unsigned value going below
    // zero. A node without seen siblings leads to itself.
    const auto place = std::size_t(std::ranges::find(nodes, &node) - nodes.begin());
    return nodes[(place + (key == Qt::Key_Up ? nodes.size() - 1 : 1)) % nodes.size()];
}

/// The group stands for a document that isn't there, and would come hidden.
bool IsHiddenContent(const CLitVornic& core, const CLitKAssyGroup& group) {
    if (!LitLacksContent(group)) return false;
    const CLitViewManager::MissingContent& changed = core.GetViewManager()->m_missingContent;
    const QString ident = group.GetIdent();
    // A change recorded in the view manager comes before what the current view says. The group's
    // visibility at rest decides only when there is neither.
    if (const auto own = changed.find(ident); own != changed.end())
        return own->second == LIT_MODE_HIDDEN;
    const CLitView* const view = core.GetCurrentView();
    return view ? CLitViewManager::GetHiddenContent(*view).contains(ident)
                : group.GetVisibilityAtRest() == LIT_INVISIBLE;
}

} // namespace

void CLitKSelectionManager::OnKeyDown(int key) {
    if (m_bLockSelection || !GetViewport()) return;
    // While the scope lives, OnHistoryChanging returns at once, so a command pushed by one of
    // these keys doesn't clear ghosts or cancel a drag through it.
    const InputScope input(*this);
    switch (key) {
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
        CycleGhosts(key == Qt::Key_Backtab || GetKeys() & Qt::ShiftModifier);
        break;
    case Qt::Key_K:
        KeepGhosts();
        break;
    case Qt::Key_Alt:
        FollowAltKey();
        break;
    case Qt::Key_Left:
    case Qt::Key_Right:
    case Qt::Key_Up:
    case Qt::Key_Down:
        WalkTree(key);
        break;
    case Qt::Key_Delete:
        DeleteSelection();
        break;
    }
    UpdateCursor();
}

void CLitKSelectionManager::OnKeyUp(int key) {
    if (!GetViewport()) return;
    const InputScope input(*this);
    if (key == Qt::Key_Escape) Escape();
    if (key == Qt::Key_Alt && !m_bLockSelection) FollowAltKey();
}

// While it is held, features are highlighted and selected curves show what a drag would move.
void CLitKSelectionManager::FollowAltKey() {
    if (IsInteracting()) return;
    // Picked again at the last point because the pointer hasn't moved. The hover isn't redrawn
    // here, as the overlay redraw below follows in either case.
    if (GetActiveSensor()) UpdateHover(m_interaction->m_lastPoint, false);
    RedrawAll(LIT_REDRAW_OVERLAY);
}

void CLitKSelectionManager::CycleGhosts(bool back) {
    QPoint& point = m_interaction->m_lastPoint;
    // The window may have come under a pointer that hasn't moved since.
    if (point.isNull()) point = GetViewport()->GetCursorPos().value_or(point);
    if (back)
        RemoveLastGhost(true);
    else
        AddGhost(GetActiveSensor() ? GetActiveSensor() : UpdateHover(point, false), true);
    // The ghosts have changed under a resting pointer, so the hover is picked anew and the next
    // Tab starts from what is found now.
    UpdateHover(point, true);
}

void CLitKSelectionManager::KeepGhosts() {
    if (!HasGhosts() || !m_pVornic->GetCommandManager()) return;
    const auto command = LitMake<CLitCmdChangeVisibility>(GetViewportManager());
    // The actors have to be read before ClearGhosts empties the list. The command is pushed last,
    // when the temporary ghosts are gone.
    command->SetActorsVisibility(m_interaction->m_ghosts.GetActors(), LIT_MODE_GHOSTED);
    ClearGhosts();
    m_pVornic->GetCommandManager()->PushCommand(command);
}

void CLitKSelectionManager::WalkTree(int key) {
    // With Alt the arrows move the camera.
    if (GetKeys() & Qt::AltModifier) return;
    CLitKAssyGroup* const selected = GetSingleSelectedGroup();
    if (CLitKAssyGroup* const next = selected ? GetTreeNeighbour(*selected, key) : nullptr)
        Select(next, true);
}

void CLitKSelectionManager::DeleteSelection() {
    CancelInteraction();
    ClearGhosts();
    // What isn't seen stays, and with it the assemblies around it.
    LitValue<CLitSelection> seen(*GetSelection()), unseen;
    // The unseen objects are gathered in a selection of their own and subtracted afterwards, so
    // the lists aren't changed while they are walked.
    for (const LitRef<CLitModifiable>& object : seen->GetObjects())
        if (!LitIsSeen(*object)) unseen->Add(object.get());
    // Groups without their content are kept in a separate list, and for them IsHiddenContent
    // decides instead of LitIsSeen.
    for (const LitRef<CLitModifiable>& missing : seen->GetMissing())
        if (const auto* const group = dynamic_cast<CLitKAssyGroup*>(missing.get());
            group && IsHiddenContent(*m_pVornic, *group))
            unseen->AddMissing(*missing);
    *seen -= *unseen;
    CLitUICommands(nullptr, m_pVornic).DeleteActors(LitCompleteGroups().CollectMeant(*seen));
}

// Each press undoes one thing: a drag or stroke, the selection, then the modes.
void CLitKSelectionManager::Escape() {
    if (m_bRedlineMode)
        return m_interaction->m_stroke ? CancelInteraction() : SetRedlineMode(false);
    // Must be read before CancelInteraction, which ends the very state it asks about.
    const bool keepsSelection = IsInteracting();
    CancelInteraction();
    ClearGhosts();
    if (keepsSelection) return;
    if (GetSelection()->GetSingleViewport()) {
        CLitKinematicManager* const kinematics = m_pVornic->GetKinematicManager();
        // The drag mode goes back to normal in any case; the kinematics are stopped only if it was
        // free dragging.
        if (std::exchange(m_nDragMode, LitDragMode::LIT_NORMAL) == LitDragMode::LIT_FREE &&
            kinematics)
            kinematics->StopFreeDragging();
        // One press drops the constraint server and leaves the selection mode alone; the mode is
        // reset by a press that finds no server.
        if (GetConstraintServer())
            SetConstraintServer(nullptr);
        else
            SetSelectionMode(false, false);
        m_bAssemblyLevel = m_bAssemblyMode;
        RedrawAll(LIT_REDRAW_OVERLAY);
    }
    // The viewport takes the place of the selection, so a further press finds it as the single
    // viewport and comes to the modes above.
    SelectViewport(GetViewport());
}
