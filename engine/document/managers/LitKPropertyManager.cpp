#include "engine/document/managers/LitKPropertyManager.h"

#include "engine/document/core/LitIStyles.h"
#include "engine/document/core/LitManagerRegistrar.h"

static const LitManagerRegistrar<CLitKPropertyManager, CLitIObsProperties> s_registrar;

void CLitKPropertyManager::ApplyCurrentStyle(CLitModifiable* object, std::int32_t option) {
    if (!object || !m_pVornic) return;
    if (auto* styles = dynamic_cast<CLitIStyles*>(m_pVornic->GetObject<CLitKStyleManager>()))
        styles->ApplyFamilyDefaultStyle(*object, option);
}
