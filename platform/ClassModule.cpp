/*
 * Registers a library's classes in the user's part of the registry, and makes objects of classes
 * registered there or for the whole machine. On the providing side, a ClassModule writes or
 * removes the keys and hands out its factories by class id. On the using side, createObject goes
 * from a name to a class id, from there to a library's path, and asks that library's entry for the
 * factory. The two sides meet in the registry, so the key names in registerClass and
 * findClassFactory must agree. A shared lock counts the live objects for canUnloadNow.
 */
#include "platform/ClassModule.h"

#include "platform/Registry.h"
#include "platform/SharedLibrary.h"

#include <QFileInfo>
#include <QLibrary>

#include <cassert>
#include <new>

namespace platform {
namespace {

constexpr QLatin1StringView classesPath("Software\\Classes");
constexpr qsizetype longestCategoryDescription = 127;

/// Sets a key's unnamed value; an empty text is left out.
bool setKeyText(const RegistryKey& key, const QString& text) {
    return text.isEmpty() || key.setValue({}, text);
}

// An empty name or a missing key counts as removed, so unregistering twice succeeds. The empty
// name has to be caught here: it stands for an entry that was never written, and must not lead to
// the removal of the parent.
bool removeClassKey(const QString& parent, const QString& name) {
    const RegistryKey key = classesKey().subkey(parent).subkey(name);
    return name.isEmpty() || !key.exists() || key.remove();
}

// CurVer goes only under a name that differs from info.progId. With the progId "Lib.Thing.1" and
// the version-independent "Lib.Thing", the key Lib.Thing gets CurVer "Lib.Thing.1" and the key
// Lib.Thing.1 gets none.
bool registerProgId(const QString& progId, const ClassInfo& info) {
    if (progId.isEmpty()) return true;
    const RegistryKey key = classesKey().subkey(progId);
    return setKeyText(key, info.name) && setKeyText(key.subkey("CLSID"), info.classId) &&
           (progId == info.progId || setKeyText(key.subkey("CurVer"), info.progId));
}

/// A class works without its categories, so failures are ignored.
void registerCategories(const ClassInfo& info, const RegistryKey& classKey) {
    for (const auto& [id, description] : info.categories) {
        // The class refers to a category only if the category's own description could be written.
        const RegistryKey category = classesKey().subkey("Component Categories").subkey(id);
        // The value is named after the description's locale, in hexadecimal.
        if (category.setValue("409", description.left(longestCategoryDescription)))
            classKey.subkey("Implemented Categories").subkey(id).create();
    }
}

/// What the user has registered, then what is for everybody.
QStringList registeredClassTexts(const QString& path) {
    QStringList texts;
    for (const RegistryKey& tree : {RegistryKey::currentUser(), RegistryKey::localMachine()})
        if (const auto text = tree.subkey(classesPath).subkey(path).text({})) texts << *text;
    return texts;
}

/// The library is never unloaded: objects and posted work may still refer to its code.
template <class Entry>
Entry* serverEntry(const QString& path, const char* name) {
    return reinterpret_cast<Entry*>(QLibrary::resolve(QFileInfo(path).absoluteFilePath(), name));
}

Status callServerEntry(const QString& path, const char* name) {
    const auto entry = serverEntry<ServerEntry>(path, name);
    return entry ? entry() : Status::LibraryNotLoaded;
}

Status findClassFactory(const QString& name, const ClassFactory** factory) {
    // A name in braces is the class id itself. Any other is looked up as a program id, where the
    // user's entry wins over the machine's.
    const QString classId =
        (name.startsWith('{') ? name : registeredClassTexts(name + "\\CLSID").value(0)).toUpper();
    Status status = Status::ClassNotRegistered;
    for (const QString& path : registeredClassTexts("CLSID\\" + classId + "\\InprocServer32")) {
        // A relative path would be resolved against the current folder, which has nothing to do
        // with the registration.
        if (QFileInfo(path).isRelative()) continue;
        // The first library that has the entry decides, even if it then refuses the class. The
        // next path is tried only when this entry can't be found.
        if (const auto entry = serverEntry<GetClassObjectEntry>(path, "DllGetClassObject"))
            return entry(qPrintable(classId), factory);
        // It may have been removed since.
        status = Status::LibraryNotLoaded;
    }
    return status;
}

} // namespace

RegistryKey classesKey() { return RegistryKey::currentUser().subkey(classesPath); }

// A failure of the search is passed on as it is; a search that succeeds without yielding an object
// becomes OutOfMemory. `status` may be null.
std::shared_ptr<AutomationObject> createObject(const QString& name, Status* status) {
    const ClassFactory* factory = nullptr;
    Status outcome = findClassFactory(name, &factory);
    auto object = factory ? factory->create() : nullptr;
    if (succeeded(outcome) && !object) outcome = Status::OutOfMemory;
    if (status) *status = outcome;
    return object;
}

Status registerLibrary(const QString& path) { return callServerEntry(path, "DllRegisterServer"); }

Status unregisterLibrary(const QString& path) {
    return callServerEntry(path, "DllUnregisterServer");
}

std::shared_ptr<AutomationObject> ClassModule::Factory::create() const {
    try {
        auto object = made.create();
        // Taken before the move below empties `object`.
        AutomationObject* const address = object.get();
        if (!address) return nullptr;
        // The deleter owns the object together with a reference to the module's lock, so the
        // lock's count rises with each object and falls when its last user lets go.
        return {address, [object = std::move(object), held = lock.lock()](auto*) mutable {
                    // The object must be gone before the lock is released, else canUnloadNow could
                    // agree while the destructor is still running.
                    object.reset();
                    held.reset();
                }};
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

ClassModule::ClassModule(ModuleInfo info, std::vector<Class> classes) : m_info(std::move(info)) {
    for (Class& made : classes) {
        // getClassObject puts the requested id in upper case before comparing, so an id stored in
        // lower case would never match.
        assert(made.info.classId.startsWith('{') && made.info.classId.isUpper());
        m_factories.emplace_back(std::move(made), m_lock);
    }
}

Status ClassModule::getClassObject(const char* classId, const ClassFactory** factory) const {
    if (!factory) return Status::Failed;
    *factory = nullptr;
    // The caller gets a pointer into m_factories. It stays valid as long as the module, because
    // the vector grows only in the constructor.
    for (const Factory& candidate : m_factories) {
        if (candidate.made.info.classId != QString::fromLatin1(classId).toUpper()) continue;
        *factory = &candidate;
        return Status::Ok;
    }
    return Status::ClassNotAvailable;
}

Status ClassModule::canUnloadNow() const {
    // The one remaining reference is m_lock itself; the factories hold weak ones, which don't
    // count.
    return m_lock.use_count() == 1 ? Status::Ok : Status::False;
}

// Stops at the first failure and leaves the keys written so far. unregisterServer can remove such
// a partial set, since it accepts missing keys.
Status ClassModule::registerServer() const {
    const QString path = libraryPath();
    const RegistryKey types =
        classesKey().subkey("TypeLib").subkey(m_info.typeLibraryId).subkey(m_info.version);
    if (path.isEmpty() || !setKeyText(types, m_info.help) || !types.setValue("Module", path))
        return Status::TypeLibraryNotRegistered;

    if (!m_info.appId.isEmpty()) {
        // The key of the id holds the application's name; a second key, called after the library's
        // file, leads from the file to the id.
        const RegistryKey applications = classesKey().subkey("AppID");
        if (!setKeyText(applications.subkey(m_info.appId), m_info.appName) ||
            !applications.subkey(QFileInfo(path).fileName()).setValue("AppID", m_info.appId))
            return Status::ClassRegistrationFailed;
    }
    for (const Factory& factory : m_factories)
        if (!registerClass(factory.made.info, path)) return Status::ClassRegistrationFailed;
    return Status::Ok;
}

Status ClassModule::unregisterServer() const {
    if (!removeClassKey("TypeLib", m_info.typeLibraryId)) return Status::TypeLibraryNotRegistered;
    bool removed =
        m_info.appId.isEmpty() || (removeClassKey("AppID", m_info.appId) &&
                                   removeClassKey("AppID", QFileInfo(libraryPath()).fileName()));
    // `&=` calls its right side even after a failure, so one key that can't be removed doesn't
    // keep the others in place.
    for (const Factory& factory : m_factories) {
        const ClassInfo& info = factory.made.info;
        removed &= removeClassKey("CLSID", info.classId);
        removed &= removeClassKey({}, info.progId);
        removed &= removeClassKey({}, info.versionIndependentProgId);
    }
    return removed ? Status::Ok : Status::ClassRegistrationFailed;
}

bool ClassModule::registerClass(const ClassInfo& info, const QString& path) const {
    const RegistryKey key = classesKey().subkey("CLSID").subkey(info.classId);
    // The entry with the empty name is the class's key itself. A miscStatus of 0 is written as
    // "0"; only an absent one gives an empty text and is skipped.
    const std::pair<const char*, QString> texts[] = {
        {"", info.name},
        {"ProgID", info.progId},
        {"VersionIndependentProgID", info.versionIndependentProgId},
        {"InprocServer32", path},
        {"TypeLib", m_info.typeLibraryId},
        {"Version", m_info.version},
        {"MiscStatus", info.miscStatus ? QString::number(*info.miscStatus) : QString()}};
    for (const auto& [name, text] : texts)
        if (!setKeyText(key.subkey(name), text)) return false;
    for (const QString& mark : info.marks)
        if (!key.subkey(mark).create()) return false;
    registerCategories(info, key);
    return key.subkey("InprocServer32").setValue("ThreadingModel", QStringLiteral("apartment")) &&
           (m_info.appId.isEmpty() || key.setValue("AppID", m_info.appId)) &&
           registerProgId(info.progId, info) && registerProgId(info.versionIndependentProgId, info);
}

QString ClassModule::libraryPath() const {
    return QString::fromStdString(SharedLibrary::pathOf(this));
}

} // namespace platform
