#include "gui/player/LitSavedLook.h"

#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"

#include <unordered_set>

using Groups = std::unordered_set<const CLitAssyGroup*>;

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

static LitActorList GetActors(const CLitVornic& core) {
    return core.GetSceneManager()->GetActors(LitActorCategory::LIT_ALL);
}

void LitSavedLook::OnOpened(const CLitVornic& core) {
    *this = {};
    for (const CLitActor* const actor : GetActors(core))
        m_atOpening.emplace(actor, actor->GetVisibilityAtRest());
}

void LitSavedLook::OnSaved(const CLitVornic& core) {
    m_lost.clear();
    Groups byPages;
    const CLitCommandManager& history = *core.GetCommandManager();
    for (std::size_t place = 0; place < history.GetDoneCount(); ++place) {
        const CLitCommand& step = *history.GetHistory()[place];
        NoteShownOrHidden(step, step.IsByScript(), byPages);
    }
    for (const CLitActor* const actor : GetActors(core)) {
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
