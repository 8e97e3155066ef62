#pragma once

#include "platform/Automation.h"

#include <functional>

namespace platform {

class RegistryKey;

/// The user's key of registered classes.
RegistryKey classesKey();

/// Ids are written in braces and upper case. Empty texts are not registered.
struct ModuleInfo {
    QString typeLibraryId;
    QString version;
    QString help;
    QString appId = {};
    QString appName = {};
};

struct ClassInfo {
    /// A kind of class that containers look for.
    struct Category {
        QString id;
        QString description;
    };

    QString classId;
    QString name;
    QString progId;
    QString versionIndependentProgId = {};
    /// Keys without a value below the class's key: "Control", "Insertable", "Programmable".
    QStringList marks = {};
    std::optional<std::uint32_t> miscStatus = {};
    std::vector<Category> categories = {};
};

/// The classes of one library; its four C entries forward to this. It must be a static object of
/// that library, whose path is found from its address.
class ClassModule {
public:
    using Create = std::function<std::shared_ptr<AutomationObject>()>;
    struct Class {
        ClassInfo info;
        Create create;
    };

    ClassModule(ModuleInfo info, std::vector<Class> classes);

    Status getClassObject(const char* classId, const ClassFactory** factory) const;
    /// False while an object made by one of the factories lives.
    Status canUnloadNow() const;
    Status registerServer() const;
    /// Removes the library's own keys; categories stay. Succeeds also when none is there.
    Status unregisterServer() const;

private:
    /// Every live object holds a reference to this.
    using Lock = std::shared_ptr<const int>;

    struct Factory : ClassFactory {
        Factory(Class made, const Lock& lock) : made(std::move(made)), lock(lock) {}
        std::shared_ptr<AutomationObject> create() const override;

        Class made;
        Lock::weak_type lock;
    };

    bool registerClass(const ClassInfo& info, const QString& path) const;
    QString libraryPath() const;

    ModuleInfo m_info;
    Lock m_lock = std::make_shared<int>();
    std::vector<Factory> m_factories;
};

} // namespace platform
