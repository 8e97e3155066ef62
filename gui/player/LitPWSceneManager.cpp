#include "gui/player/LitPWSceneManager.h"

#include "engine/document/core/LitVornic.h"
#include "engine/storage/io/LitIOManager.h"
#include "platform/Prompts.h"

bool CLitPWSceneManager::ConfirmAgreement() {
    const CLitVornic* const core = GetVornic();
    const CLitIOManager* const io = core ? core->GetIOManager() : nullptr;
    if (!io) return true;
    return platform::ask({.text = io->GetAgreementText(),
                          .buttons = platform::PromptButtons::OkCancel,
                          .icon = platform::PromptIcon::Information}) == platform::PromptAnswer::Ok;
}
