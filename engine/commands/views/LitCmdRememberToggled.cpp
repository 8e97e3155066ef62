/*
 * Replaces the document's list of toggled actors as a command, and brings the list of the
 * animation's view into line with it. Push puts such a command on the history, and Forget uses it
 * to drop actors that are shown again. Undo works by exchanging the new list with the one that
 * Capture took, so Capture has to come before the first Apply.
 */
#include "engine/commands/views/LitCmdRememberToggled.h"

#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/LitView.h"

#include <algorithm>
#include <utility>

CLitCmdRememberToggled::CLitCmdRememberToggled(CLitVornic& core, Actors actors)
    : m_core(core), m_actors(std::move(actors)) {}

CLitCmdRememberToggled::~CLitCmdRememberToggled() = default;

bool CLitCmdRememberToggled::Apply() {
    m_core.m_toggledActors = m_actors;
    CLitView* const animation = m_core.GetViewOfAnimation();
    if (!animation) return true;
    // The animation has the same ones hidden, but for those that the shown view alone decides on,
    // and for what the animation doesn't show anyway.
    const auto isShared = [this](const auto& actor) {
        const LitKeeper keeper = LitFindKeeper(m_core, *actor, nullptr);
        return keeper == LitKeeper::VIEW ? actor->GetVisibilityAtRest() != LIT_INVISIBLE
                                         : keeper != LitKeeper::UPDATED_VIEW;
    };
    // Entries that aren't shared stay. If the animation has A and B, only B isn't shared, and the
    // new list is a shared C, it ends up with B and C.
    std::erase_if(animation->m_toggledActors, isShared);
    std::ranges::copy_if(m_actors, std::back_inserter(animation->m_toggledActors), isShared);
    return true;
}

bool CLitCmdRememberToggled::Swap() {
    // Apply writes `m_actors` whichever way the command goes, so the exchange is enough for both
    // undo and redo.
    std::swap(m_actors, m_before);
    return true;
}

void CLitCmdRememberToggled::Capture() { m_before = m_core.m_toggledActors; }

void CLitCmdRememberToggled::Push(CLitVornic& core, Actors actors) {
    // An empty list still needs a command when the document has one to clear.
    if (actors.empty() && core.m_toggledActors.empty()) return;
    const auto command = LitMake<CLitCmdRememberToggled>(core, std::move(actors));
    command->SetChained(true);
    core.GetCommandManager()->PushCommand(command);
}

void CLitCmdRememberToggled::Forget(CLitVornic& core, const std::vector<CLitActor*>& shown) {
    const CLitCommandManager* const history = core.GetCommandManager();
    // What is shown for a moment, or by a view, returns to where it was.
    if (core.m_toggledActors.empty() || !history || !history->IsExecuting() ||
        core.IsChangingView())
        return;
    // The binary search below needs sorted pointers; the caller's order stays as it is.
    std::vector<CLitActor*> sorted = shown;
    std::ranges::sort(sorted);
    Actors left = core.m_toggledActors;
    // A command is pushed only if something was removed: A, B and C with B shown leave A and C.
    if (std::erase_if(left, [&sorted](const auto& actor) {
            return std::ranges::binary_search(sorted, actor.get());
        }))
        Push(core, std::move(left));
}
