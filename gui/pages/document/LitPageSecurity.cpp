/*
 * Handles the password of a package and the reduced accuracy of its geometry, for saving,
 * exporting and the security properties. The check box for the password has no property of its
 * own: loading derives it from whether a password is set, and saving empties the password when it
 * is off. The unit shown beside the accuracy comes from the document or, failing that, from the
 * preferences.
 */
#include "gui/pages/document/LitPageSecurity.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/settings/document/LitVornicProperties.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitIOManager.h"
#include "gui/pages/LitPageRegistrar.h"

namespace {

constexpr int SECURITY_DIALOG = 13600, SECURITY_CAPTION = 13633, SECURITY_ICON = 13601;

CLitPageRegistrar::Page MakeSecurityPage(const LitPageRequest& request) {
    if (!request.HasAny(LIT_PAGES_SECURITY | LIT_PAGES_SAVE | LIT_PAGES_EXPORT)) return nullptr;
    // The password is unlocked only when export is the sole flag; export together with saving
    // keeps it locked.
    return std::make_unique<CLitPageSecurity>(request.m_nPageSet != LIT_PAGES_EXPORT);
}

const CLitPageRegistrar s_securityPage(LitPropertiesPlace::Security, LitPageKey::Security,
                                       MakeSecurityPage);

} // namespace

CLitPageSecurity::CLitPageSecurity(bool passwordLocked)
    : CLitPagePropertiesBase(SECURITY_DIALOG, SECURITY_CAPTION) {
    SetPageIconId(SECURITY_ICON);
    // The context is asked for on each call, not in the constructor, as it may be set only after
    // the page is made.
    const auto isOpen = [this, passwordLocked] {
        return !passwordLocked || GetContext() == LitPageContext::Defaults;
    };
    AddRows({
        Row::Check(ID_HAS_PASSWORD).EnabledIf(isOpen),
        Row::Password(ID_PASSWORD, "Security.Password").Beside().EnabledBy(ID_HAS_PASSWORD),
        Row::Check(ID_REDUCE_ACCURACY, "IOReduceAccuracy"),
        Row::Real(ID_ACCURACY, "IOReduceAccuracyValue")
            .Unit([this] { return GetValue(ID_UNIT).toString(); })
            .Beside()
            .EnabledBy(ID_REDUCE_ACCURACY),
        Row::Label(ID_UNIT).Beside().EnabledBy(ID_REDUCE_ACCURACY),
    });
}

void CLitPageSecurity::LoadFromProperties(const CLitVornicPropertiesBase& set) {
    const auto* const own = dynamic_cast<const CLitVornicProperties*>(&set);
    // Another kind of property set has no password to ask for, so the box then keeps its state.
    if (own) SetValue(ID_HAS_PASSWORD, !own->GetSecurityPassword().isEmpty());
    const CLitUnitManagerPropSet* units = &CLitVornicPreferences::GetInstance();
    if (!EditsDefaults() && GetVornic()) units = GetVornic()->GetUnitManager();
    // Set before the rows are loaded, since the accuracy row takes its unit from this label.
    SetValue(ID_UNIT, units->GetLengthUnit().GetAbbreviation());
    LoadRows(set);
}

void CLitPageSecurity::SaveToProperties(CLitVornicPropertiesBase& set) {
    SaveRows(set);
    auto* const own = dynamic_cast<CLitVornicProperties*>(&set);
    // Must follow SaveRows, which may have stored a password still standing in the disabled field.
    if (own && !GetValue(ID_HAS_PASSWORD).toBool()) own->SetSecurityPassword({});
}

void CLitPageSecurity::ReadFromDocument(CLitVornicProperties& set) {
    const CLitIOManager& io = *GetVornic()->GetIOManager();
    CopyEditedProperties(io, set);
    set.SetSecurityPassword(io.GetPassword());
}

void CLitPageSecurity::WriteToDocument(const CLitVornicProperties& set) {
    CLitIOManager& io = *GetVornic()->GetIOManager();
    CopyEditedProperties(set, io);
    io.SetPassword(set.GetSecurityPassword());
}
