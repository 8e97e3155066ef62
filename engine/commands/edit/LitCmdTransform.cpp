#include "engine/commands/edit/LitCmdTransform.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKCommandInstanceFactory.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "Fennix/forms/LitXml.h"

static const LitCommandRegistrar s_cmdTransformRegistrar("CLitCmdTransform", [](CLitVornic& core) {
    return LitRef<CLitCommand>(new CLitCmdTransform(&core));
});

CLitCmdTransform::CLitCmdTransform(CLitVornic* core)
    : CLitCmdChangePropertyMap(core ? core->GetPropertyManager() : nullptr), m_pVornic(core) {}

bool CLitCmdTransform::Apply() {
    if (!CLitCmdChangePropertyMap::Apply()) return false;
    CLitKSelectionManager* const selection = m_pVornic ? m_pVornic->GetSelectionManager() : nullptr;
    if (selection) selection->RefreshSelection();
    return true;
}

void CLitCmdTransform::SaveXml(const platform::XmlElement& parent) const {
    CLitCmdChangePropertyMap::SaveXml(XmlAppendElement(parent, "CLitCmdTransform"));
}

void CLitCmdTransform::LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) {
    CLitCmdChangePropertyMap::LoadXml(element.firstChild(), server);
}
