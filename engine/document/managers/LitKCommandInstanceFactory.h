#pragma once

#include "engine/commands/history/LitCommandInstanceFactory.h"
#include "engine/document/core/LitVornicHandler.h"

/// Makes commands that are bound to a document core: to its managers, its viewport or its frame.
class CLitKCommandInstanceFactory : public CLitCommandInstanceFactory, public CLitVornicHandler {
public:
    /// Null without a core and for a name that no class has registered.
    LitRef<CLitCommand> Create(const QString& className) const override;
};

/// Has documents make commands of a class by its name. One stands at namespace scope in the
/// command's source:
///
///     const LitCommandRegistrar s_registrar("CLitCmdFade", [](CLitVornic& core) {
///         return LitRef<CLitCommand>(new CLitCmdFade(core.GetKeyframer()));
///     });
struct LitCommandRegistrar {
    using Create = LitRef<CLitCommand> (*)(CLitVornic& core);
    LitCommandRegistrar(const char* className, Create create);
};
