#pragma once

#include "Fennix/object/LitManager.h"

class CLitCommand;
class CLitCommandInstanceFactory;

/// Receives the commands of a document and has the factory that makes them.
class CLitFluxManager : public CLitManager {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitFluxManager); }

    /// Keeps nothing.
    virtual void RecordCommand(CLitCommand* /*command*/) {}
    /// Not owned by the caller; null without a document.
    virtual CLitCommandInstanceFactory* GetCommandFactory() const { return nullptr; }
};
