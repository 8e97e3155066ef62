#pragma once

#include "engine/commands/history/LitFluxManager.h"
#include "engine/document/core/LitVornicHandler.h"
#include "engine/document/managers/LitKCommandInstanceFactory.h"

#include <memory>

/// Receives the commands of a document core, which gives it their factory.
class CLitKFluxManager : public CLitFluxManager, public CLitVornicHandler {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitKFluxManager); }

    /// Null before one is set.
    CLitCommandInstanceFactory* GetCommandFactory() const override { return m_factory.get(); }
    void SetCommandFactory(std::unique_ptr<CLitKCommandInstanceFactory> factory);
    void SetVornic(CLitVornic* core) override;

private:
    std::unique_ptr<CLitKCommandInstanceFactory> m_factory;
};
