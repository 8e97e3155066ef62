/*
 * Keeps the command factory on the same core as the manager, whichever of the two is set first,
 * because both setters pass the core on.
 */
#include "engine/document/managers/LitKFluxManager.h"

#include "engine/document/core/LitManagerRegistrar.h"

static const LitManagerRegistrar<CLitKFluxManager> s_fluxManagerRegistrar;

void CLitKFluxManager::SetCommandFactory(std::unique_ptr<CLitKCommandInstanceFactory> factory) {
    m_factory = std::move(factory);
    if (m_factory) m_factory->SetVornic(m_pVornic);
}

void CLitKFluxManager::SetVornic(CLitVornic* core) {
    CLitVornicHandler::SetVornic(core);
    if (m_factory) m_factory->SetVornic(core);
}
