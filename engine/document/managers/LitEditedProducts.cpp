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
        m_values.emplace_back(value->GetNameID(), value);
}

bool LitEditedProducts::Resting::IsPresent(CLitAssyNode& object) const {
    const Resting present(object);
    return m_nVisibility == present.m_nVisibility &&
           m_bVisibilityAlone == present.m_bVisibilityAlone &&
           std::ranges::equal(m_values, present.m_values, [](const auto& one, const auto& other) {
               return one.first == other.first &&
                      (one.second == other.second ||
                       LitObjectState::HaveSameValue(*one.second, *other.second));
           });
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

void LitEditedProducts::KeepFormer(CLitAssyNode& object) {
    if (!m_former.contains(&object)) m_former.emplace(&object, Resting(object));
}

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
