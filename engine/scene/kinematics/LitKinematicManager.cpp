/*
 * Keeps the set of kinematic links and reports their changes. Adding, removing or changing a link
 * tells the observers which group is concerned and requests a rebuild, but builds nothing here. A
 * registered link may have lost its group, so the group is looked up and tested before it is used.
 */
#include "engine/scene/kinematics/LitKinematicManager.h"

#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/scene/group/LitKAssyGroup.h"

namespace {

const LitManagerRegistrar<CLitKinematicManager, CLitIObsKinematicManager>
    s_kinematicManagerRegistrar;

CLitKAssyGroup* GroupOf(const CLitKineLink& link) {
    return link.GetGroup() ? link.GetGroup()->AsKGroup() : nullptr;
}

} // namespace

CLitKinematicManager::CLitKinematicManager() = default;

CLitKinematicManager::~CLitKinematicManager() = default;

bool CLitKinematicManager::AddLink(const LitRef<CLitKineLink>& link) {
    if (!link) return false;
    const bool added = m_links.insert(link).second;
    if (CLitKAssyGroup* group = GroupOf(*link)) NotifyLinksChanged(group);
    return added;
}

bool CLitKinematicManager::RemoveLink(const LitRef<CLitKineLink>& link) {
    if (!link) return false;
    // The argument may be the very element of the set that is erased, so this copy keeps the link
    // alive until the observers have been told.
    const LitRef<CLitKineLink> held = link;
    const bool removed = m_links.erase(held) != 0;
    // Needed besides the notification, which isn't sent for a link without a group.
    m_bRebuildRequested |= removed;
    if (CLitKAssyGroup* group = GroupOf(*held)) NotifyLinksChanged(group);
    return removed;
}

void CLitKinematicManager::NotifyLinksChanged(CLitKAssyGroup* group) {
    Send(&CLitIObsKinematicManager::OnGroupChanged, this, group);
    m_bRebuildRequested = true;
}

void CLitKinematicManager::CollectLinkedGroups(std::set<CLitAssyGroup*>& groups) const {
    groups.clear();
    for (const LitRef<CLitKineLink>& link : m_links)
        if (CLitAssyGroup* group = link->GetGroup()) group->AddWithAncestors(groups);
}

void CLitKinematicManager::DrawLinkGizmos() const {
    for (const LitRef<CLitKineLink>& link : m_links)
        if (CLitKAssyGroup* const group = GroupOf(*link)) DrawLinkGizmo(*group);
}

void CLitKinematicManager::DrawLinkGizmo(CLitKAssyGroup& group) const {
    // The history keeps what is deleted, together with its links.
    if (group.GetKineLink() && group.GetAssyRoot() && group.IsVisible()) group.DrawLinkIndicator();
}
