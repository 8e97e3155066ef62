/*
 * Replaces the neutral sets of objects, each as a whole. SetValues and SetPresentValues put an
 * object's complete new set into m_target and its present neutral set into m_before; Apply hands
 * out the targets, and Swap exchanges both maps for the way back. Since the former sets are taken
 * so early, the neutral values shouldn't change between that and Apply, or the change would be
 * overwritten and undo wouldn't know of it.
 */
#include "engine/commands/keys/LitCmdChangeNeutralProperties.h"

#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/scene/group/LitHandleT.h"
#include "engine/selection/LitVisitModifiers.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "platform/Xml.h"

#include <utility>
#include <vector>

namespace {

// Objects change their sets; the properties in them are only replaced.
LitRef<CLitPropertySet> Share(const CLitPropertySet& set) {
    const auto shared = LitMake<CLitPropertySet>();
    shared->Merge(set);
    return shared;
}

} // namespace

std::set<std::int32_t> LitListWithCompanions(const CLitPropertySet& values) {
    // The first of a pair brings in the second, not the other way round. A set with nothing but
    // Actor.Color gives the ids of Actor.Color and LIT_COLOR_GIVEN.
    constexpr std::pair<QStringView, QStringView> companions[] = {
        {u"Actor.LinkedToolTipProperty", u"Actor.LinkedToolTipPropertyName"},
        {u"Text.LinkedProperty", u"Text.LinkedPropertyName"},
        {u"Actor.Color", LIT_COLOR_GIVEN},
        {u"Actor.Alpha", LIT_ALPHA_GIVEN}};
    std::vector<CLitProperty*> properties;
    values.GetProperties(properties);
    std::set<std::int32_t> ids;
    for (const CLitProperty* const property : properties)
        ids.insert(property->GetNameID());
    CLitPropIDServer& server = CLitPropIDServer::Instance();
    for (const auto& [value, companion] : companions)
        if (ids.contains(server.GetID(value))) ids.insert(server.GetID(companion));
    return ids;
}

std::size_t CLitCmdChangeNeutralProperties::GetMemoryUsage() const {
    return m_target->GetMemoryUsage() + m_before->GetMemoryUsage();
}

void CLitCmdChangeNeutralProperties::SetValues(const std::vector<CLitModifiable*>& objects,
                                               const CLitPropertySet* values) {
    if (!values || values->GetCount() == 0) return;
    const std::set<std::int32_t> ids = LitListWithCompanions(*values);
    const std::vector<std::int32_t> changed(ids.begin(), ids.end());

    for (CLitModifiable* object : objects) {
        const CLitPropertySet* const neutral = object ? object->GetNeutralSet() : nullptr;
        if (!neutral) continue;
        // The target starts as all neutral values of the object, so that those not named in
        // `values` survive when Apply replaces the set. It starts from the object, not from the
        // target of an earlier call.
        const LitRef<CLitPropertySet> target = Share(*neutral);
        LitVisitModifiers(*object, changed, true, [&](const CLitIModifier& modifier) {
            const CLitProperty* const value = values->FindProperty(modifier.GetPropertyID());
            // A companion that `values` lacks is taken from the object's present state. With only
            // Actor.Color given, the colour comes from `values` and LIT_COLOR_GIVEN from the
            // object. Given values are cloned for each object, so that no two objects share a
            // property.
            target->SetProperty(value ? LitClone(*value) : LitRef(modifier.GetProperty()));
        });
        m_before->SetObjectSet(object, Share(*neutral));
        m_target->SetObjectSet(object, target);
    }
}

void CLitCmdChangeNeutralProperties::SetPresentValues(const std::vector<CLitModifiable*>& objects) {
    for (CLitModifiable* const object : objects) {
        if (!object || !object->GetNeutralSet()) continue;
        m_before->SetObjectSet(object, Share(*object->GetNeutralSet()));
        // This set takes the place of the neutral one and isn't merged into it.
        m_target->SetObjectSet(object, object->CreatePropertySet());
    }
}

bool CLitCmdChangeNeutralProperties::Apply() {
    for (const auto& [object, set] : m_target->GetObjectSets()) {
        LitNoteEdited(*object);
        // The object gets a set of its own over the same properties. If it later changes that set,
        // m_target keeps what redo needs.
        object->SetNeutralSet(Share(*set));
    }
    return true;
}

bool CLitCmdChangeNeutralProperties::Swap() {
    m_target->Swap(*m_before);
    return true;
}

void CLitCmdChangeNeutralProperties::SaveXml(const platform::XmlElement& parent) const {
    m_target->WriteXml(parent.appendElement("CLitCmdChangeNeutralProperties"), true);
}

void CLitCmdChangeNeutralProperties::LoadXml(const platform::XmlElement& element,
                                             CLitObjGlobalServer* server) {
    m_target->ReadXml(element, server, LIT_MATCH_PLAIN_NAME);
}
