/*
 * Maps class names to functions that make commands, and has the factory look a name up and run the
 * function found with its own core. Registrars at namespace scope fill the table while static
 * objects are initialised; after that, Create only reads it.
 */
#include "engine/document/managers/LitKCommandInstanceFactory.h"

#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitKCmdChangePropertyMap.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKFluxManager.h"
#include "engine/document/managers/LitKPropertyManager.h"

#include <QHash>

namespace {

// A static inside a function, since registrars in other sources may run first: the order of
// initialisation between source files isn't defined.
QHash<QString, LitCommandRegistrar::Create>& GetCreators() {
    static QHash<QString, LitCommandRegistrar::Create> creators;
    return creators;
}

const LitCommandRegistrar s_propertyMap("CLitCmdChangePropertyMap", [](CLitVornic& core) {
    return LitRef<CLitCommand>(new CLitCmdChangePropertyMap(core.GetPropertyManager()));
});
const LitCommandRegistrar s_propertySet("CLitCmdChangePropertySet", [](CLitVornic& core) {
    return LitRef<CLitCommand>(new CLitCmdChangePropertySet(core.GetPropertyManager()));
});
const LitCommandRegistrar s_smoothPropertyMap("CLitKCmdChangePropertyMap", [](CLitVornic& core) {
    return LitRef<CLitCommand>(new CLitKCmdChangePropertyMap(&core));
});
const LitCommandRegistrar s_composite("CLitKCmdComposite", [](CLitVornic& core) {
    // Without a flux manager the composite gets a null factory.
    const CLitKFluxManager* const flux = core.GetFluxManager();
    return LitRef<CLitCommand>(new CLitCmdComposite(flux ? flux->GetCommandFactory() : nullptr));
});

} // namespace

LitCommandRegistrar::LitCommandRegistrar(const char* className, Create create) {
    // A second registration of a name replaces the first.
    GetCreators().insert(QString::fromLatin1(className), create);
}

LitRef<CLitCommand> CLitKCommandInstanceFactory::Create(const QString& className) const {
    // An unknown name yields a null pointer, which the next line turns into a null command.
    const LitCommandRegistrar::Create create = GetCreators().value(className);
    return create && m_pVornic ? create(*m_pVornic) : nullptr;
}
