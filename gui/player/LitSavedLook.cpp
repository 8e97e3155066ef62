#include "gui/player/LitSavedLook.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "platform/Prompts.h"

#include <algorithm>

QSet<QString> LitSavedLook::GetHidden(const CLitVornic& core) {
    QSet<QString> hidden;
    for (const CLitActor* const actor :
         core.GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
        if (actor->GetVisibilityAtRest() != LIT_LIVING) hidden.insert(actor->GetIdent());
    return hidden;
}

void LitSavedLook::OnOpened(const CLitVornic& core) { m_atOpening = m_inFile = GetHidden(core); }

void LitSavedLook::OnSaved(const CLitVornic& core) {
    m_inFile = GetHidden(core);
    // What a script saves is no look of the user's.
    if (platform::Unattended::isScriptAtWork()) m_atOpening = m_inFile;
}

bool LitSavedLook::IsGone(const CLitVornic& core) const {
    if (m_inFile == m_atOpening) return false;
    const QSet<QString> present = GetHidden(core);
    return present == m_atOpening || std::ranges::any_of(m_inFile, [&](const QString& path) {
               return !m_atOpening.contains(path) && !present.contains(path);
           });
}
