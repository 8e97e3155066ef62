#include "gui/player/LitPWSceneManager.h"

#include "engine/document/core/LitVornic.h"
#include "engine/storage/io/LitIOManager.h"
#include "gui/player/LitDlgSignatureSplash.h"

bool CLitPWSceneManager::ConfirmAgreement() {
    const CLitVornic* const core = GetVornic();
    const CLitIOManager* const io = core ? core->GetIOManager() : nullptr;
    if (!io) return true;
    const bool asks = io->m_record.m_signature.m_nMode != LitSignature::LIT_AGREEMENT_SHOW;
    return CLitDlgSignatureSplash(io->GetSignaturePicturePath(), io->GetAgreementText(), asks)
               .DoModal() == LIT_ID_OK;
}
