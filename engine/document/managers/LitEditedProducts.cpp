#include "engine/document/managers/LitEditedProducts.h"

#include "engine/commands/history/LitObjectState.h"
#include "engine/scene/tree/LitAssyGroup.h"
#include "Fennix/property/LitPropertySet.h"

#include <algorithm>
#include <set>

LitInstanceReference::LitInstanceReference(const CLitAssyGroup& group)
    : m_reference(group.GetInstanceOfPath()),
      m_resolvedPath(group.GetAbsoluteInstanceOfPath()),
      m_bResolved(group.IsInstanceResolved()),
      m_content(group.GetInstanceContent()) {}

void LitInstanceReference::Apply(CLitAssyGroup& group) const {
    group.SetInstance(m_reference, m_resolvedPath, m_bResolved, true);
    group.SetInstanceContent(m_content);
}

LitEditedProducts::Resting::Resting(CLitAssyNode& object) {
    if (const CLitAssyGroup* const group = object.AsGroup()) {
        m_nVisibility = group->GetVisibilityState();
        m_bVisibilityAlone = group->IsVisibilityAlone();
    }
    std::vector<CLitProperty*> values;
    if (const CLitPropertySet* const rest = object.GetNeutralSet()) rest->GetProperties(values);
    for (CLitProperty* const value : values)
        m_values.emplace(value->GetNameID(), Value{value, true});
}

bool LitEditedProducts::Resting::IsPresent(CLitAssyNode& object) const {
    const Resting present(object);
    const auto isKnown = [this](const auto& entry) {
        const auto former = m_values.find(entry.first);
        return former != m_values.end() &&
               (former->second.m_value == entry.second.m_value ||
                LitObjectState::HaveSameValue(*former->second.m_value, *entry.second.m_value));
    };
    const auto isThere = [&present](const auto& entry) {
        return !entry.second.m_bIsStored || present.m_values.contains(entry.first);
    };
    return m_nVisibility == present.m_nVisibility &&
           m_bVisibilityAlone == present.m_bVisibilityAlone &&
           std::ranges::all_of(present.m_values, isKnown) && std::ranges::all_of(m_values, isThere);
}

LitEditedProducts::LitEditedProducts() = default;

LitEditedProducts::~LitEditedProducts() = default;

void LitEditedProducts::SetReference(CLitAssyGroup& group, const LitInstanceReference* reference) {
    if (reference)
        m_edited.insert_or_assign(&group, Edited{&group, *reference});
    else
        m_edited.erase(&group);
}

const LitInstanceReference* LitEditedProducts::FindReference(const CLitAssyGroup& group) const {
    const auto known = m_edited.find(&group);
    return known == m_edited.end() ? nullptr : &known->second.m_reference;
}

void LitEditedProducts::KeepFormer(CLitAssyNode& object, const std::vector<std::int32_t>& ids) {
    auto former = m_former.find(&object);
    if (former == m_former.end()) former = m_former.emplace(&object, Resting(object)).first;
    for (const std::int32_t id : ids)
        if (!former->second.m_values.contains(id) && !object.HasNeutralProperty(id) &&
            !object.GetTrack(id))
            if (const LitRef<CLitProperty> value = object.GetPropertyById(id))
                former->second.m_values.emplace(id, Resting::Value{value, false});
}

bool LitEditedProducts::HasFormer(CLitAssyNode& object) const { return m_former.contains(&object); }

std::vector<CLitAssyGroup*> LitEditedProducts::ListUnchanged() const {
    std::set<const CLitAssyGroup*> changed;
    const auto isChanged = [&](const auto& entry) { return changed.contains(entry.first); };
    for (const auto& [object, former] : m_former) {
        // Most often, what was edited stays so.
        if (std::ranges::all_of(m_edited, isChanged)) return {};
        if (former.IsPresent(*object)) continue;
        for (const CLitAssyGroup* above = object->GetParent(); above; above = above->GetParent())
            changed.insert(above);
    }
    std::vector<CLitAssyGroup*> groups;
    for (const auto& entry : m_edited)
        if (!isChanged(entry)) groups.push_back(entry.second.m_group.get());
    return groups;
}
