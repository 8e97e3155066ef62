/*
 * Presents the control and its two property pages to the system as one loadable module. The
 * exported functions at the end hand each request to the module that GetModule builds. Its table
 * holds a creator for each class, and each creator runs InitInstance before it makes its object.
 * So the engine starts with the first object, not when the library is loaded or registered.
 * InitInstance also arranges for ExitInstance to clean up when the Qt application ends.
 */
#include "Products/activex/TrellaneEmbeddedApp.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitIO.h"
#include "Fennix/services/LitAppInfo.h"
#include "gui/pages/application/LitLanguages.h"
#include "gui/player/LitPWEmbedFrameWnd.h"
#include "platform/Folders.h"
#include "platform/GlContext.h"
#include "Products/activex/pages/TrellaneEmbeddedPropPage.h"
#include "Products/activex/TrellaneEmbeddedCtrl.h"

#include <QCoreApplication>

using platform::ClassFactory;
using platform::ClassModule;
using platform::Status;

namespace {

/// How containers may treat the control: it is drawn anew when its size changes, can't be linked to
/// from inside, is active whenever it is visible, and wants its site before its properties.
constexpr std::uint32_t CONTROL_STATUS = 0x20191;

/// Makes an object in an engine that is ready.
template <class Object>
ClassModule::Create MakeCreator() {
    // The module only stores this function. Looking up or registering a class doesn't run it.
    return [] {
        CtrellaneEmbeddedApp::InitInstance();
        return std::make_shared<Object>();
    };
}

} // namespace

void CtrellaneEmbeddedApp::InitInstance() {
    static bool isReady = false;
    // The flag is set before the work begins, so a nested call returns at once. It is never
    // cleared: the engine is set up once in a process.
    if (std::exchange(isReady, true)) return;
    CLitAppInfo& info = CLitAppInfo::Instance();
    info.SetBuildDate(QStringLiteral("Sep 19 2012"));
    info.SetKind(CLitAppInfo::LIT_APP_PLAYER_ACTIVEX);
    CLitPreferences::GetInstance().Initialise(platform::programFolder());
    platform::GlContext::startDriver();
    CLitIO::OpenLog();
    CLitVornicPreferences::GetInstance().LoadFromPreferencesKey();
    LoadInterfaceLanguage(QStringLiteral("KavroPlayer"));
    // Qt calls this when the application object is destroyed. The flag above keeps it from being
    // added twice.
    qAddPostRoutine(ExitInstance);
}

void CtrellaneEmbeddedApp::ExitInstance() {
    // Frames that controls have retired instead of deleting go first, while the folders in which
    // their documents may lie still exist.
    CLitPWEmbedFrameWnd::DeleteRetired();
    CLitIO::DeleteTemporaryFolders();
    CLitIO::DeleteTemporaryFiles();
}

const ClassModule& CtrellaneEmbeddedApp::GetModule() {
    // Built at the first call and kept until the process ends, so the reference stays valid for
    // callers. The class IDs are the constants that the control returns from classId and
    // propertyPages. An ID changed in one place only would leave a container asking for a page
    // that isn't registered.
    static const ClassModule module(
        {"{C6E5311F-BEB6-4B2B-BCF7-8A8D9ED49935}", "4.18", "Kavro Vornic Player ActiveX module"},
        {{{.classId = s_controlId,
           .name = "Kavro Vornic Player ActiveX",
           .progId = "QM.KavroPlayerActiveXCtrl",
           .marks = {"Control", "Insertable"},
           .miscStatus = CONTROL_STATUS,
           .categories = {{"{7DD95801-9882-11CF-9FA9-00AA006C42C4}",
                           "Controls that are safely scriptable"},
                          {"{7DD95802-9882-11CF-9FA9-00AA006C42C4}",
                           "Controls safely initializable from persistent data"}}},
          MakeCreator<CtrellaneEmbeddedCtrl>()},
         {{.classId = s_layoutPageId,
           .name = "KavroVornicPlayerActiveX Layout Property Page",
           .progId = "QM.KavroPlayerActiveXLayoutPropPage"},
          MakeCreator<CtrellaneEmbeddedLayoutPropPage>()},
         {{.classId = s_generalPageId,
           .name = "KavroVornicPlayerActiveX Property Page",
           .progId = "QM.KavroPlayerActiveXPropPage"},
          MakeCreator<CtrellaneEmbeddedPropPage>()}});
    return module;
}

extern "C" {

// COM prescribes these four names, and C linkage keeps them unmangled so that they can be found by
// name.
Status DllGetClassObject(const char* classId, const ClassFactory** factory) {
    return CtrellaneEmbeddedApp::GetModule().getClassObject(classId, factory);
}

Status DllCanUnloadNow() { return CtrellaneEmbeddedApp::GetModule().canUnloadNow(); }

// Works from the table alone, so registering needs no running engine.
Status DllRegisterServer() { return CtrellaneEmbeddedApp::GetModule().registerServer(); }

Status DllUnregisterServer() { return CtrellaneEmbeddedApp::GetModule().unregisterServer(); }

} // extern "C"
