/*
 * Makes the library a COM server for two classes and enters one of them as an add-in of the CAD
 * program. The exported functions share one module description, which is built on first use and
 * answers for class objects, unloading and registration. Registering writes the add-in's keys
 * before the classes; unregistering starts with the classes.
 */
#include "platform/ClassModule.h"
#include "platform/Registry.h"
#include "Products/cadhost/BitmapHandler.h"
#include "Products/cadhost/BkVrkAddin.h"

using namespace platform;

namespace {

// Also names the add-in's two registry keys, so the CAD program finds the class by it.
const QString ADD_IN_CLASS = QStringLiteral("{1A49690A-CC1F-4C81-9B96-303C52F14AC3}");
const QString LIBRARY = QStringLiteral("{47BCF06C-DF16-49C4-95BB-C0338A7D4F06}");

// The description is a local static: the first caller builds it, and later callers get the same
// object.
const ClassModule& GetModule() {
    static const ClassModule module(
        {.typeLibraryId = LIBRARY,
         .version = QStringLiteral("1.0"),
         .help = QStringLiteral("Kavro Vornic 1.0 Type Library"),
         .appId = LIBRARY,
         .appName = QStringLiteral("BkVrkAddin")},
        {{{.classId = ADD_IN_CLASS,
           .name = QStringLiteral("CBkVrkAddin Object"),
           .progId = QStringLiteral("BkVrkAddin.BkVrkAddin.1"),
           .versionIndependentProgId = QStringLiteral("BkVrkAddin.BkVrkAddin"),
           .marks = {QStringLiteral("Programmable")}},
          [] { return std::make_shared<CBkVrkAddin>(); }},
         {{.classId = QStringLiteral("{058A9702-99EA-4E2D-BD61-314A6130AA95}"),
           .name = QStringLiteral("CBitmapHandler Object"),
           .progId = QStringLiteral("BkVrkAddin.BitmapHandler.1"),
           .versionIndependentProgId = QStringLiteral("BkVrkAddin.BitmapHandler"),
           .marks = {QStringLiteral("Programmable")}},
          [] { return std::make_shared<CBitmapHandler>(); }}});
    return module;
}

/// Where the CAD program looks for its add-ins.
RegistryKey GetAddInKey() {
    return RegistryKey::localMachine().subkey("SOFTWARE\\Blockara\\AddIns").subkey(ADD_IN_CLASS);
}

/// And for those that it connects when it starts.
RegistryKey GetStartUpKey() {
    return RegistryKey::currentUser()
        .subkey("SOFTWARE\\Blockara\\AddInsStartup")
        .subkey(ADD_IN_CLASS);
}

} // namespace

extern "C" {

Status DllGetClassObject(const char* classId, const ClassFactory** factory) {
    return GetModule().getClassObject(classId, factory);
}

Status DllCanUnloadNow() { return GetModule().canUnloadNow(); }

Status DllRegisterServer() {
    const QString title = QStringLiteral("Kavro Blockara Plug-in");
    const RegistryKey addIn = GetAddInKey();
    // The chain stops at the first value that can't be written. The classes are then not
    // registered, but the values written before it stay.
    const bool isKnown = addIn.setValue({}, 1u) && addIn.setValue("Description", title) &&
                         addIn.setValue("Title", title) && GetStartUpKey().setValue({}, 1u);
    return isKnown ? GetModule().registerServer() : Status::ClassRegistrationFailed;
}

Status DllUnregisterServer() {
    const Status status = GetModule().unregisterServer();
    bool isRemoved = true;
    // Both keys are tried even if the first can't be removed, and a key that doesn't exist counts
    // as removed. Unregistering twice therefore doesn't fail on account of the keys.
    for (const RegistryKey& key : {GetAddInKey(), GetStartUpKey()})
        isRemoved &= !key.exists() || key.remove();
    // A failure of the module is passed on as it is; a key that is left turns only a success into
    // a failure.
    return succeeded(status) && !isRemoved ? Status::ClassRegistrationFailed : status;
}
}
