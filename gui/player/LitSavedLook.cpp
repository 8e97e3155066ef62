#include "gui/player/LitSavedLook.h"

#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"

#include <algorithm>

void LitSavedLook::OnSaved(const CLitVornic& core) {
    *this = {};
    const CLitCommandManager& history = *core.GetCommandManager();
    for (std::size_t place = 0; place < history.GetHistory().size(); ++place) {
        auto* const step =
            dynamic_cast<CLitCmdChangeVisibility*>(history.GetHistory()[place].get());
        if (!step) continue;
        const bool isInFile = place < history.GetDoneCount() && !step->GetResting().IsEmpty();
        step->m_undone = isInFile && !step->IsAside() ? m_undone : nullptr;
        if (!isInFile) continue;
        // Whoever has hidden it last.
        for (const CLitAssyGroup* const group : step->GetResting().FindHidden())
            if (step->IsByScript())
                m_hidden.remove(group->GetIdent());
            else
                m_hidden.insert(group->GetIdent());
    }
}

bool LitSavedLook::IsGone(const CLitVornic& core) const {
    if (*m_undone > 0) return true;
    return !m_hidden.isEmpty() &&
           std::ranges::any_of(core.GetSceneManager()->GetActors(LitActorCategory::LIT_ALL),
                               [this](const CLitActor* actor) {
                                   return actor->GetVisibilityAtRest() == LIT_LIVING &&
                                          m_hidden.contains(actor->GetIdent());
                               });
}
