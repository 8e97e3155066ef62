#include "Products/activex/scripting/LitScriptValues.h"

#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/group/LitRealLength.h"
#include "engine/selection/LitVisitModifiers.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"

LitScriptValues::LitScriptValues(const CLitVornic& core, const platform::XmlDocument& document)
    : m_core(core), m_document(document) {
    for (const platform::XmlElement& child : m_document.documentElement())
        if (child.isElement())
            m_ids.push_back(CLitPropIDServer::Instance().GetID(child.baseName()));
    std::ranges::sort(m_ids);
    m_ids.erase(std::ranges::unique(m_ids).begin(), m_ids.end());
}

void AddSeenValues(const CLitModifiable& object, const CLitPropertySet& kept,
                   CLitPropertySet& target) {
    std::vector<CLitProperty*> properties;
    kept.GetProperties(properties);
    for (CLitProperty* const property : properties)
        target.AddProperty(LitToSeenValue(object, LitRef(property)));
}

void TakeRealLengths(const CLitModifiable& object, const CLitPropertySet& values) {
    std::vector<CLitProperty*> properties;
    values.GetProperties(properties);
    for (CLitProperty* const property : properties)
        LitFromRealLength(object, *property);
}

LitRef<CLitPropertySet> LitScriptValues::MakeEmptySet() { return LitMake<CLitPropertySet>(); }

void LitScriptValues::AddValues(CLitModifiable& object, std::vector<std::int32_t>& ids,
                                CLitPropertySet& values) const {
    const CLitPropertyContext context{.m_pServer = m_core.GetObjGlobalServer(),
                                      .m_pOwner = &object};
    LitVisitModifiers(object, ids, true, [&](const CLitIModifier& modifier) {
        if (!modifier.GetProperty()) return;
        const LitRef<CLitProperty> value = LitClone(*modifier.GetProperty());
        if (!value->ReadXml(m_document.documentElement(), context)) return;
        value->SetChanged(true);
        values.SetProperty(value);
    });
    std::erase_if(ids, [&values](std::int32_t id) { return values.HasProperty(id); });
}

LitRef<CLitPropertySet> LitScriptValues::ReadFor(CLitModifiable& object) const {
    const LitRef<CLitPropertySet> values = MakeEmptySet();
    std::vector<std::int32_t> ids = m_ids;
    AddValues(object, ids, *values);
    TakeRealLengths(object, *values);
    return values;
}
