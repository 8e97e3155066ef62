/*
 * Builds the dialog with a document's terms from its signature record; LIT_ID_OK alone counts as
 * agreement.
 */
#include "gui/player/LitPWSceneManager.h"

#include "engine/document/core/LitVornic.h"
#include "engine/storage/io/LitIOManager.h"
#include "gui/player/LitDlgSignatureSplash.h"

bool CLitPWSceneManager::ConfirmAgreement() { return MakeAgreement()->DoModal() == LIT_ID_OK; }

std::unique_ptr<CLitDlgSignatureSplash> CLitPWSceneManager::MakeAgreement(QWidget* parent) const {
    CLitIOManager& io = *GetVornic()->GetIOManager();
    const LitSignature& signature = io.m_record.m_signature;
    // The picture is fetched first, as the dialog receives its path on construction.
    io.FetchResources({signature.m_picturePath});
    return std::make_unique<CLitDlgSignatureSplash>(
        io.GetSignaturePicturePath(), io.GetAgreementText(),
        signature.m_nMode != LitSignature::LIT_AGREEMENT_SHOW, parent);
}
