#include "engine/document/managers/LitKPropertyManager.h"

#include "engine/document/core/LitIStyles.h"
#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/viewport/LitViewport.h"

static const LitManagerRegistrar<CLitKPropertyManager, CLitIObsProperties>
    s_propertyManagerRegistrar;

CLitModifiable* CLitKPropertyManager::FindUnselected() const {
    return m_pVornic ? m_pVornic->GetMainViewport() : nullptr;
}

void CLitKPropertyManager::ApplyCurrentStyle(CLitModifiable* object, std::int32_t option) {
    if (!object || !m_pVornic) return;
    if (auto* styles = m_pVornic->GetInterface<CLitIStyles>())
        styles->ApplyFamilyDefaultStyle(*object, option);
}
