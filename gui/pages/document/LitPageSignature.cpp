/*
 * Edits the signature of a document: whether it is signed, the agreement text and a picture. The
 * page is made only for saving and exporting, and MakeSignaturePage may decline it depending on
 * the document's assemblies. Reading takes the values from the signature record of the IO manager,
 * and writing hands them back in one call and then notes whether the signature differs from the
 * loaded one.
 */
#include "gui/pages/document/LitPageSignature.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/settings/document/LitVornicProperties.h"
#include "engine/storage/io/LitIOManager.h"
#include "gui/controls/inputs/LitPictureCtrl.h"
#include "gui/pages/LitPageRegistrar.h"

#include <algorithm>

namespace {

constexpr int SIGNATURE_DIALOG = 13612, SIGNATURE_CAPTION = 13519, SIGNATURE_ICON = 13616;

// True as soon as one assembly group has a path that it is an instance of; false without groups.
bool RefersToFiles(const CLitVornic& core) {
    std::vector<CLitKAssyGroup*> groups;
    core.GetSceneManager()->ListAssyGroups(groups);
    return std::ranges::any_of(
        groups, [](const CLitKAssyGroup* group) { return !group->GetInstanceOfPath().isEmpty(); });
}

CLitPageRegistrar::Page MakeSignaturePage(const LitPageRequest& request) {
    if (!request.HasAny(LIT_PAGES_SAVE | LIT_PAGES_EXPORT)) return nullptr;
    auto page = std::make_unique<CLitPageSignature>();
    // Set before EditsDefaults is asked below, so that the answer fits this request. Defaults get
    // the page even where a document that refers to files doesn't.
    page->SetContext(request.m_context);
    if (!page->EditsDefaults() && request.HasAny(LIT_PAGES_SIGN_ONLY_WHOLE) && request.m_pVornic &&
        RefersToFiles(*request.m_pVornic))
        return nullptr;
    return page;
}

const CLitPageRegistrar s_signaturePage(LitPropertiesPlace::Signature, LitPageKey::Signature,
                                        MakeSignaturePage);

} // namespace

CLitPageSignature::CLitPageSignature()
    : CLitPagePropertiesBase(SIGNATURE_DIALOG, SIGNATURE_CAPTION) {
    SetPageIconId(SIGNATURE_ICON);
    // The picture's path and the mode have hidden rows: the user doesn't see them, but they are
    // loaded and saved with the others.
    AddRows({
        Row::CheckHeading(ID_SIGNED, "Signature"),
        Row::Text(ID_PICTURE_PATH, "SignaturePicturePath").ShownIf(false),
        Row::Lines(ID_AGREEMENT, "AgreementText"),
        Row::Custom(ID_PICTURE, [] { return new CLitPictureCtrl; }).Beside().EnabledBy(ID_SIGNED),
        Row::Unsigned(ID_MODE, "AgreementMode").ShownIf(false),
    });
}

void CLitPageSignature::OnInitDialog() {
    // The base comes first, as the picture control is looked up right after it.
    CLitPagePropertiesBase::OnInitDialog();
    const bool ofDocument = GetVornic() && !EditsDefaults();
    FindControl<CLitPictureCtrl>(*this, ID_PICTURE)
        ->SetPicturePath(ofDocument ? GetVornic()->GetIOManager()->GetSignaturePicturePath()
                                    : GetValue(ID_PICTURE_PATH).toString());
}

void CLitPageSignature::EnableControls(bool enable) {
    CLitPagePropertiesBase::EnableControls(enable);
    // The agreement has no EnabledBy like the picture: without a signature its field is made
    // read-only instead. This follows the base, so that it has the last word.
    if (QWidget* const agreement = FindControl(*this, ID_AGREEMENT))
        SetFieldReadOnly(*agreement, !GetValue(ID_SIGNED).toBool());
}

void CLitPageSignature::ReadFromDocument(CLitVornicProperties& set) {
    const CLitIOManager& io = *GetVornic()->GetIOManager();
    const LitSignature& signature = io.m_record.m_signature;
    set.SetSignature(signature.m_bOn);
    set.SetSignaturePicturePath(signature.m_picturePath);
    set.SetAgreementText(io.GetAgreementText());
    set.SetAgreementMode(signature.m_nMode);
    // The check value has no row on the page; it travels through the set so that WriteToDocument
    // can hand it back.
    set.SetSignatureCRC(signature.m_nCheck);
}

void CLitPageSignature::WriteToDocument(const CLitVornicProperties& set) {
    CLitIOManager& io = *GetVornic()->GetIOManager();
    io.SetSignature(set.GetSignature(), set.GetSignaturePicturePath(), set.GetAgreementText(),
                    set.GetAgreementMode(), set.GetSignatureCRC());
    LitDocumentRecord& record = io.m_record;
    // Once set, the mark stays, even if a later change brings back the loaded signature.
    record.m_bSignatureModified |= record.m_signature != record.m_loadedSignature;
}
