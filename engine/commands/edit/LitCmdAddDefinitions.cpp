/*
 * Carries definitions of user properties from one document to another by way of XML. WriteUsed
 * lists those that a branch of elements needs, and the constructor reads such a list and keeps
 * only names that are unknown here. Apply then adds or removes them, depending on the direction
 * that Swap turns round.
 */
#include "engine/commands/edit/LitCmdAddDefinitions.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "platform/Xml.h"

#include <set>
#include <vector>

using platform::XmlElement;

CLitCmdAddDefinitions::CLitCmdAddDefinitions(CLitVornic& core, const XmlElement& list,
                                             CLitMetaPropertyManager::Definitions& others)
    : m_core(core) {
    for (const XmlElement& element : list) {
        const auto definition = LitMake<CLitMetaPropertyDef>(u"Meta");
        definition->ReadXml(element);
        const QString& name = definition->GetName();
        // A known name of the same kind needs nothing and is dropped; one of another kind goes to
        // the caller.
        const CLitMetaPropertyDef* const known = core.GetPropertyManager()->FindDefinition(name);
        if (!known)
            m_definitions[name] = definition;
        else if (!known->IsSameKind(*definition))
            others[name] = definition;
    }
}

void CLitCmdAddDefinitions::WriteUsed(const CLitVornic& core, const XmlElement& element,
                                      const XmlElement& list) {
    std::set<const CLitMetaPropertyDef*> used;
    // A stack instead of recursion: each element taken off puts its children on, so the whole
    // branch is searched.
    std::vector<XmlElement> elements{element};
    while (!elements.empty()) {
        const XmlElement next = elements.back();
        elements.pop_back();
        elements.insert(elements.end(), next.begin(), next.end());
        if (next.rawName().starts_with("Meta."))
            used.insert(core.GetPropertyManager()->FindDefinition(next.name()));
    }
    // Names without a definition here have left a null in the set. Being a set, it also has each
    // definition written once, however many values use it.
    used.erase(nullptr);
    for (const CLitMetaPropertyDef* const definition : used)
        definition->WriteXml(list);
}

bool CLitCmdAddDefinitions::Apply() {
    CLitKPropertyManager& manager = *m_core.GetPropertyManager();
    for (const auto& [name, definition] : m_definitions)
        if (m_bAdds) manager.AddDefinition(definition);
        // It may have been replaced since.
        else if (manager.FindDefinition(name) == definition)
            manager.RemoveDefinition(name);
    return true;
}

bool CLitCmdAddDefinitions::Swap() {
    m_bAdds = !m_bAdds;
    return true;
}
