/*
 * Compares how actors are shown at rest with how they were when the document was opened, and finds
 * what the user has shown or hidden since. OnOpened records the first states, OnSaved notes which
 * of them the saved state has replaced, and IsGone tells whether such a replaced state has come
 * back. FindUnseen and Settle work on the command history instead, from the number of the last
 * settling onwards. OnOpened has to come first, because actors without a recorded state are passed
 * over in the comparisons.
 */
#include "gui/player/LitSavedLook.h"

#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/LitView.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <unordered_set>
#include <vector>

using Groups = std::unordered_set<const CLitAssyGroup*>;
using Looks = std::vector<CLitCmdChangeVisibility*>;

// The last step to touch a group decides, so steps must come in oldest first. A group hidden by a
// page and then shown by the user is taken out of the set again; the other way round it stays in.
static void NoteShownOrHidden(const CLitCommand& step, bool byPage, Groups& byPages) {
    if (const auto* const composite = dynamic_cast<const CLitCmdComposite*>(&step))
        for (const LitRef<CLitCommand>& inner : composite->GetCommands())
            NoteShownOrHidden(*inner, byPage, byPages);
    const auto* const change = dynamic_cast<const CLitCmdChangeVisibility*>(&step);
    if (!change) return;
    for (const CLitAssyGroup* const group : change->GetResting().GetChanged())
        if (byPage)
            byPages.insert(group);
        else
            byPages.erase(group);
}

/// The ground is shown and hidden by settings.
static bool IsOfGround(const CLitAssyGroup* group) {
    const auto* const object = dynamic_cast<const CLitKAssyGroup*>(group);
    return object && object->IsGround();
}

/// Areas and tables on the paper are deleted by hiding them.
static bool IsOnPaper(const CLitAssyGroup* group) {
    const auto* const object = dynamic_cast<const CLitKAssyGroup*>(group);
    return object && (object->Is2dArea() || object->IsBomVectorImage());
}

// Collects the changes numbered above the given one, going through composites backwards to keep
// the newest first. A single ground object drops the whole change, whereas objects on paper drop
// it only if there is nothing else in it. A change without any objects is dropped, too, since the
// test for all holds for an empty list.
static void AddLooks(CLitCommand& step, std::uint64_t since, Looks& looks) {
    // A section that another one has replaced stays off as long as that one is there.
    if (step.IsEdit()) return;
    if (auto* const composite = dynamic_cast<CLitCmdComposite*>(&step))
        for (const LitRef<CLitCommand>& inner : composite->GetCommands() | std::views::reverse)
            AddLooks(*inner, since, looks);
    auto* const change = dynamic_cast<CLitCmdChangeVisibility*>(&step);
    if (!change || change->GetRestingNumber() <= since) return;
    const std::vector<const CLitAssyGroup*> changed = change->GetResting().GetChanged();
    if (std::ranges::none_of(changed, IsOfGround) && !std::ranges::all_of(changed, IsOnPaper))
        looks.push_back(change);
}

/// All that the user has shown or hidden since then for a look, newest first.
static Looks FindLooks(const CLitVornic& core, std::uint64_t since) {
    Looks looks;
    const CLitCommandManager& history = *core.GetCommandManager();
    // Counts down from the last done step; steps of scripts are left out.
    for (std::size_t place = history.GetDoneCount(); place-- > 0;)
        if (CLitCommand& step = *history.GetHistory()[place]; !step.IsByScript())
            AddLooks(step, since, looks);
    return looks;
}

/// Whatever is otherwise at rest since then
static Groups FindChanged(const Looks& looks) {
    Groups changed;
    for (const CLitCmdChangeVisibility* const look : looks)
        for (const CLitAssyGroup* const group : look->GetResting().GetChanged())
            changed.insert(group);
    return changed;
}

/// Those that have changed one of the objects, and what was done later to the same things as they.
static Looks FindLooksAt(const Looks& looks, Groups objects) {
    // Goes from the oldest to the newest while the set of objects grows. If the first change hid A
    // and B and the second showed B, asking for A finds both: the first brings B into the set. Had
    // B alone been changed before, that earlier change would stay out. Inserting at the front
    // keeps the result newest first.
    Looks found;
    for (CLitCmdChangeVisibility* const look : looks | std::views::reverse) {
        const std::vector<const CLitAssyGroup*> changed = look->GetResting().GetChanged();
        if (std::ranges::none_of(changed,
                                 [&](const auto* group) { return objects.contains(group); }))
            continue;
        objects.insert(changed.begin(), changed.end());
        found.insert(found.begin(), look);
    }
    return found;
}

static LitActorList GetActors(const CLitVornic& core) {
    return core.GetSceneManager()->GetActors(LitActorCategory::LIT_ALL);
}

// Assigning an empty object also drops the lost states and the settled number of the document
// before.
void LitSavedLook::OnOpened(const CLitVornic& core) {
    *this = {};
    for (const CLitActor* const actor : GetActors(core))
        m_atOpening.emplace(actor, actor->GetVisibilityAtRest());
}

void LitSavedLook::OnSaved(const CLitVornic& core) {
    // With nothing left out no change is taken back; this only moves the settled number, so that
    // what was done before saving is no longer found.
    Settle(core, {});
    m_lost.clear();
    Groups byPages;
    const CLitCommandManager& history = *core.GetCommandManager();
    for (std::size_t place = 0; place < history.GetDoneCount(); ++place) {
        const CLitCommand& step = *history.GetHistory()[place];
        NoteShownOrHidden(step, step.IsByScript(), byPages);
    }
    for (const CLitActor* const actor : GetActors(core)) {
        // An actor that was not there at opening has no former state to lose.
        const auto former = m_atOpening.find(actor);
        if (former == m_atOpening.end()) continue;
        const LitVisibility state = actor->GetVisibilityAtRest();
        // Pages show and hide things again as they like.
        if (byPages.contains(actor))
            former->second = state;
        else if (former->second != state)
            m_lost.insert(*former);
    }
}

// An actor opened as living and saved hidden is lost, and showing it again gives true at once. One
// opened hidden and saved as living counts when it is hidden again, but only if no actor outside
// the lost ones has left its opening state for one that is not living.
bool LitSavedLook::IsGone(const CLitVornic& core) const {
    if (m_lost.empty()) return false;
    bool isHiddenAgain = false, isLook = false;
    for (const CLitActor* const actor : GetActors(core)) {
        const LitVisibility state = actor->GetVisibilityAtRest();
        const auto former = m_atOpening.find(actor);
        if (former == m_atOpening.end()) continue;
        const bool isAsAtOpening = former->second == state;
        if (!m_lost.contains(actor))
            isLook = isLook || (!isAsAtOpening && state != LIT_LIVING);
        else if (isAsAtOpening && state == LIT_LIVING)
            return true;
        else
            isHiddenAgain = isHiddenAgain || isAsAtOpening;
    }
    // Who shows one part alone hides all others, too.
    return isHiddenAgain && !isLook;
}

std::optional<LitVisibility> LitSavedLook::FindAtOpening(const CLitActor& actor) const {
    const auto former = m_atOpening.find(&actor);
    return former == m_atOpening.end() ? std::nullopt : std::optional(former->second);
}

// Finds actors whose state at rest was changed since the last settling but differs from what the
// current view shows. Those back in their opening state are left out, and so are those without
// one, as their own state then stands in for it.
std::vector<const CLitActor*> LitSavedLook::FindUnseen(const CLitVornic& core) const {
    std::vector<const CLitActor*> unseen;
    if (!core.GetCurrentView() || !LitIsViewApart(core)) return unseen;
    const Groups changed = FindChanged(FindLooks(core, m_nSettled));
    std::ranges::copy_if(GetActors(core), std::back_inserter(unseen), [&](const CLitActor* actor) {
        const LitVisibility state = actor->GetVisibilityAtRest();
        return changed.contains(actor) && state != actor->GetVisibilityMode() &&
               state != FindAtOpening(*actor).value_or(state) && !m_lost.contains(actor);
    });
    return unseen;
}

// Expects the newest change first, so that each is taken back before the one it was built upon.
static void TakeBack(const CLitVornic& core, const Looks& looks) {
    const Groups changed = FindChanged(looks);
    for (CLitCmdChangeVisibility* const look : looks)
        look->TakeBackResting();
    CLitView* const animation = core.GetViewOfAnimation();
    if (!animation) return;
    // Whoever leaves the shown view finds the animation as it rests.
    for (CLitActor* const actor : GetActors(core)) {
        if (!changed.contains(actor)) continue;
        // Removed from every state before being added to one, so that the actor does not stand in
        // two lists.
        for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state)
            animation->GetActorState(state).m_objects.Remove(actor);
        animation->AddToState(actor->GetVisibilityAtRest(), actor);
    }
}

// Takes back the changes to the objects left out, with the later ones that depend on them, and
// lets the others stand. The search needs the old number, so the new one is taken last; changes up
// to it are skipped from then on.
void LitSavedLook::Settle(const CLitVornic& core, const std::vector<const CLitActor*>& leftOut) {
    TakeBack(core, FindLooksAt(FindLooks(core, m_nSettled), {leftOut.begin(), leftOut.end()}));
    m_nSettled = core.GetCommandManager()->TakeNumber();
}
