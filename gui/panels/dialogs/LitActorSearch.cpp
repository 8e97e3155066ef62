/*
 * Steps through the assembly tree from its caret, tests rows against a property condition, and
 * turns the matches into one composite command that selects, shows, ghosts or hides. Run leads: it
 * fixes the scope, lets Find walk the rows with the filter from MakeFilter, builds the changes,
 * pushes them, and then moves the caret and the camera. Between calls the object remembers the
 * scope it began with and the one its last step left. So a user can step through a selection
 * although each step replaces that selection.
 */
#include "gui/panels/dialogs/LitActorSearch.h"

#include "engine/bom/LitBOMManager.h"
#include "engine/bom/LitNumberedParts.h"
#include "engine/commands/edit/LitKCmdChangeSelection.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/filters/LitFilterEvaluator.h"
#include "engine/selection/filters/LitOperatorSet.h"
#include "engine/selection/filters/LitPropOperator.h"
#include "engine/selection/LitBranches.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitActorBoxes.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "gui/panels/trees/LitBranchStates.h"
#include "gui/panels/trees/LitSelectionGroupsTreeCtrl.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <unordered_set>

namespace {

/// The matches that are actors, and the actors of the others' branches.
std::unordered_set<CLitActor*>
GetMatchedActors(const std::vector<LitRef<CLitKAssyGroup>>& matches) {
    // Collected in a set, so an actor that matches itself and also lies in a matched group counts
    // once.
    const auto objects = LitMake<CLitSelection>();
    for (const LitRef<CLitKAssyGroup>& match : matches)
        match->IsActor() ? objects->Add(match.get())
                         : CollectBranchSelection(match.get(), *objects, true);
    std::unordered_set<CLitActor*> actors;
    for (const LitRef<CLitModifiable>& object : objects->GetObjects())
        if (auto* const actor = dynamic_cast<CLitActor*>(object.get())) actors.insert(actor);
    return actors;
}

void ZoomToMatches(CLitVornic& core, const std::vector<LitRef<CLitKAssyGroup>>& matches) {
    const CLitViewport* const viewport = core.GetCurrentViewport();
    CLitNavigator* const navigator = viewport ? viewport->GetNavigator() : nullptr;
    // Without a camera, or while the zoom is locked, the view stays where it is.
    if (!navigator || !navigator->GetCamera() || navigator->IsZoomLocked()) return;
    std::vector<CLitKAssyGroup*> objects;
    std::ranges::transform(matches, std::back_inserter(objects), &LitRef<CLitKAssyGroup>::get);
    const CLitBBox box = LitGetBoxToShow(*core.GetViewportManager(), objects);
    // Matches with nothing to show have no box to zoom to.
    if (box.isEmpty()) return;
    const CLitNavigator::Move move(*navigator);
    navigator->ZoomToBoxSmooth(box);
}

} // namespace

bool LitActorSearch::Run(CLitSelectionGroupsTreeCtrl& tree, Way way) {
    CLitVornic* const core = tree.GetVornic();
    if (!core) return false;
    // The rows must agree with the document before they are walked and the caret is read.
    tree.Update(0);
    const LitRef<CLitSelection> present = CollectScope(*core);
    // A step narrows its own scope. With A, B and C selected, the first step may select A alone;
    // the scope is then what that step left, so the search goes on in all three and can find B. If
    // the user selects D in between, the scope differs from m_left and the search begins anew with
    // D.
    if (m_nSearchedScope != m_nScope || !m_left || present->IsNotEqual(*m_left))
        m_searched = present;
    m_nSearchedScope = m_nScope;
    const Matches matches = Find(tree, way);
    // Nothing is pushed then. Without a caret the next search sets out from an end of the tree.
    if (matches.empty()) {
        tree.MoveCaret({});
        return false;
    }

    const auto step = LitMake<CLitCmdComposite>();
    // First: what it loads is selected with its assembly.
    const LitRef<CLitCommand> visibility = MakeVisibilityChange(*core, matches);
    step->AddCommand(MakeSelectionChange(*core, matches));
    step->AddCommand(visibility);
    // With neither change, as when the match is selected and shown already, the history gets no
    // empty step.
    if (!step->GetCommands().empty()) core->GetCommandManager()->PushCommand(step);
    // Taken after the push, so that it includes what this step changed. Searching for all matches
    // ends the stepping, and the next call takes its scope afresh.
    m_left = way == Way::ALL ? nullptr : CollectScope(*core);
    // The tree follows the selection first, so that the caret stays on the match.
    tree.Update(0);
    if (way != Way::ALL) tree.MoveCaret(tree.FindFirstItem(matches.front().get()));
    if (m_bZoomFit) ZoomToMatches(*core, matches);
    core->RedrawAll();
    return true;
}

LitRef<CLitSelection> LitActorSearch::CollectScope(CLitVornic& core) const {
    // A copy, as the manager's own selection changes with the steps and couldn't be compared with
    // the earlier one.
    if (m_nScope == SELECTION)
        return LitMake<CLitSelection>(*core.GetSelectionManager()->GetSelection());
    const auto visible = LitMake<CLitSelection>();
    if (m_nScope == VISIBLE_ACTORS)
        for (CLitActor* const actor : core.GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
            // Texts that appear under the mouse are in no branch.
            if (actor->IsVisible() && IsShownInBranch(*actor)) visible->Add(actor);
    return visible;
}

bool LitActorSearch::IsCandidate(const CLitSelectionGroupsTreeCtrl& tree,
                                 const QModelIndex& item) const {
    const LitTreeRow& row = *tree.GetRow(item);
    // The other sections list the same objects again.
    if (row.GetSection() != TreeSection::ASSEMBLY) return false;
    // A row with children is a node, one without is a leaf; just the option for its own kind is
    // asked.
    if (tree.model()->hasChildren(item) ? m_bIgnoreNodes : m_bIgnoreLeaves) return false;
    return m_nScope == ALL_ACTORS || m_searched->Contains(row.GetGroup());
}

LitRef<CLitOperatorSet> LitActorSearch::MakeFilter() const {
    // The examples below take 2.5 typed, with a range from 2.495 to 2.505.
    const auto filter = LitMake<CLitOperatorSet>();
    const auto add = [&filter](const LitRef<CLitProperty>& reference, std::int32_t kind) {
        // A condition that can't be made is left out. If none remains, Find returns no match
        // rather than every row.
        if (const auto condition = CLitPropOperator::Create(reference, kind))
            filter->AddProperty(condition);
    };
    if (!m_upper) {
        add(m_reference, m_nOperator);
    } else if (m_nOperator == LIT_OPERATOR_EQUAL) {
        // Equal means within the range, so both must hold: at least 2.495 and at most 2.505.
        filter->SetFilterMode(LIT_FILTER_ALL);
        add(m_reference, LIT_OPERATOR_SUPEQUAL);
        add(m_upper, LIT_OPERATOR_INFEQUAL);
    } else if (m_nOperator == LIT_OPERATOR_DIFF) {
        // Different means below 2.495 or above 2.505. No number meets both conditions, so this set
        // isn't switched to LIT_FILTER_ALL.
        add(m_reference, LIT_OPERATOR_INF);
        add(m_upper, LIT_OPERATOR_SUP);
    } else {
        // Above and at most are split at the upper end, below and at least at the lower one. So
        // 2.503, which looks like 2.50, isn't above 2.5 but is at least 2.5.
        const bool isUpper =
            m_nOperator == LIT_OPERATOR_SUP || m_nOperator == LIT_OPERATOR_INFEQUAL;
        add(isUpper ? m_upper : m_reference, m_nOperator);
    }
    return filter;
}

LitActorSearch::Matches LitActorSearch::Find(const CLitSelectionGroupsTreeCtrl& tree,
                                             Way way) const {
    const LitRef<CLitOperatorSet> filter = MakeFilter();
    const bool backwards = way == Way::PREVIOUS;
    // For all matches the caret doesn't matter, as the whole tree is walked.
    QModelIndex start = way == Way::ALL ? QModelIndex() : tree.currentIndex();
    if (!start.isValid()) start = backwards ? tree.GetLastItem() : tree.GetFirstItem();
    if (filter->GetConditions().empty() || !start.isValid()) return {};

    // The flag is global, so it is set for this search alone and put back on return. It must be
    // set before the evaluator is made and used.
    const QScopedValueRollback matchCase(g_bFilterCaseSensitive, m_bMatchCase);
    LitFilterEvaluator evaluator(*filter);
    // The number of a part may stand at a group around it. That isn't in the other scopes.
    const bool isNumberAbove = m_nScope != ALL_ACTORS && m_reference->GetName() == LIT_BOM_ID;
    const auto passes = [&](CLitKAssyGroup& group) {
        return evaluator.Passes(isNumberAbove && !group.IsSpecialActor()
                                    ? LitNumberedParts::FindNumbered(group)
                                    : group);
    };

    // A part from CAD and its only solid have one name, and look the same when they are selected.
    const auto isFoundAbove = [&](const QModelIndex& item, const CLitKAssyGroup& group) {
        // Stepping would otherwise stop twice at what looks like one thing. An actor is passed
        // over only if its parent has the same name, no other child, and would itself be found.
        // With nodes ignored the parent is no candidate, so the solid is the stop.
        const QModelIndex above = item.parent();
        CLitKAssyGroup* const part = above.isValid() ? tree.GetRow(above)->GetGroup() : nullptr;
        return part && group.IsActor() && part->GetDisplayName() == group.GetDisplayName() &&
               tree.model()->rowCount(above) == 1 && IsCandidate(tree, above) && passes(*part);
    };

    Matches matches;
    QModelIndex item = start;
    // The row at the start is tested last, so a step leaves the caret's row first, and still finds
    // it again when it is the only match. The loop relies on the wrapped walk coming back to that
    // row.
    do {
        item = backwards ? tree.GetPrevItemWrapped(item) : tree.GetNextItemWrapped(item);
        CLitKAssyGroup* const group = tree.GetRow(item)->GetGroup();
        if (IsCandidate(tree, item) && passes(*group) &&
            (way == Way::ALL || !isFoundAbove(item, *group)))
            matches.emplace_back(group);
    } while (item != start && (way == Way::ALL || matches.empty()));
    return matches;
}

LitRef<CLitCommand> LitActorSearch::MakeSelectionChange(CLitVornic& core,
                                                        const Matches& matches) const {
    // A locked selection drops just this part of the step; the visibility can still change.
    if (!m_bSelect || core.GetSelectionManager()->IsSelectionLocked()) return {};
    const auto selection = LitMake<CLitSelection>();
    for (const LitRef<CLitKAssyGroup>& match : matches)
        selection->Add(match.get());
    const auto command = LitMake<CLitKCmdChangeSelection>(core.GetSelectionManager());
    command->SetSelection(*selection);
    return command->ChangesAnything() ? command : nullptr;
}

LitRef<CLitCommand> LitActorSearch::MakeVisibilityChange(CLitVornic& core,
                                                         const Matches& matches) const {
    // Matches that are no actors are kept apart, as parts of them may have to be loaded first.
    std::vector<CLitKAssyGroup*> assemblies;
    for (const LitRef<CLitKAssyGroup>& match : matches)
        if (!match->IsActor()) assemblies.push_back(match.get());
    const auto command = LitMake<CLitCmdChangeVisibility>(core.GetViewportManager());
    if (CLitLoadOnDemandManager* const loader = core.GetLoadOnDemandManager(); loader && m_bShow)
        command->AddLoaded(loader->LoadToShow(assemblies));
    // Must follow the loading: actors that came in with a matched assembly would otherwise count
    // as others, and be hidden or ghosted.
    const std::unordered_set<CLitActor*> matched = GetMatchedActors(matches);
    if (m_bShow) {
        for (CLitActor* const actor : matched)
            command->SetActorVisibility(actor, LIT_MODE_SHOWN);
        command->SetMissingVisibility(assemblies, LIT_MODE_SHOWN);
    }
    if (m_bGhostOthers || m_bHideOthers) {
        // If both options are on, ghosting wins. Only geometry is touched here, so actors of other
        // categories keep their visibility.
        const std::int32_t mode = m_bGhostOthers ? LIT_MODE_GHOSTED : LIT_MODE_HIDDEN;
        for (CLitActor* const actor :
             core.GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY))
            // What is hidden isn't to come back as a ghost.
            if (!matched.contains(actor) && (!m_bGhostOthers || actor->IsVisible()))
                command->SetActorVisibility(actor, mode);
        command->SetMissingVisibility({core.GetSceneManager()->GetAssyRoot()}, mode, assemblies);
    }
    return command->ChangesAnything() ? command : nullptr;
}
