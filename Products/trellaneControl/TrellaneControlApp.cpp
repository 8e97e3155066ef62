/*
 * Prepares the engine for the player control, from the kind of application through preferences,
 * graphics driver and log to the interface language.
 */
#include "Products/trellaneControl/TrellaneControlApp.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitIO.h"
#include "Fennix/services/LitAppInfo.h"
#include "gui/pages/application/LitLanguages.h"
#include "platform/Folders.h"
#include "platform/GlContext.h"

#include <QCoreApplication>

void CtrellaneControlApp::InitInstance() {
    CLitAppInfo& info = CLitAppInfo::Instance();
    info.SetKind(CLitAppInfo::LIT_APP_PLAYER_CONTROL);
    CLitPreferences::GetInstance().Initialise(platform::programFolder());
    platform::GlContext::startDriver();
    CLitIO::OpenLog();
    CLitVornicPreferences::GetInstance().LoadFromPreferencesKey();
    LoadInterfaceLanguage(QStringLiteral("KavroPlayer"));
    // Qt runs this when the application object is destroyed, so the temporary folders last as long
    // as it.
    qAddPostRoutine(CLitIO::DeleteTemporaryFolders);
}
