/*
 * Keeps one observer registered with the groups that own an annotation's anchors. ObserveOwners
 * adds the owners that are new and drops the groups that no longer own an anchor; the destructor
 * leaves the rest.
 */
#include "engine/scene/anchors/LitObservedGroups.h"

#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/group/LitKAssyGroup.h"

LitObservedGroups::~LitObservedGroups() {
    for (const auto& [group, handle] : m_groups)
        Leave(*handle);
}

void LitObservedGroups::Observe(CLitKAssyGroup& group) {
    LitRef<CLitHandle>& handle = m_groups[&group];
    // An entry whose group has gone may stand under the address of a new one, so it counts only
    // while its handle has a target.
    if (handle && handle->GetTarget()) return;
    handle = LitMake<CLitHandle>(&group);
    group.AddObserver(&m_observer);
}

void LitObservedGroups::ObserveOwners(const CLitSensor& annotation) {
    std::set<const CLitKAssyGroup*> owners;
    for (const auto& [id, anchor] : annotation.GetAnchorMap()) {
        auto* const owner = dynamic_cast<CLitKAssyGroup*>(anchor->GetOwner());
        if (!owner || static_cast<const CLitSensor*>(owner) == &annotation) continue;
        owners.insert(owner);
        Observe(*owner);
    }
    std::erase_if(m_groups, [&](const auto& entry) {
        if (owners.count(entry.first)) return false;
        Leave(*entry.second);
        return true;
    });
}

void LitObservedGroups::Leave(const CLitHandle& group) {
    if (auto* const target = dynamic_cast<CLitKAssyGroup*>(group.GetTarget()))
        target->RemoveObserver(&m_observer);
}
