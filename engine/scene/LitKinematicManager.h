#pragma once

#include "engine/document/LitVornicHandler.h"
#include "engine/scene/LitKineLink.h"
#include "Fennix/LitDispatcher.h"
#include "Fennix/LitIObsKinematicManager.h"
#include "Fennix/LitManager.h"

#include <set>

/// Knows the kinematic links of a document and lets the user drag groups that have one.
class CLitKinematicManager : public CLitManager,
                             public CLitVornicHandler,
                             public CLitDispatcher<CLitIObsKinematicManager> {
public:
    CLitKinematicManager() = default;
    ~CLitKinematicManager() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitKinematicManager); }

    /// Links
    /// @{
    /// Tells the observers, also of a link that is registered already. False then, and for null.
    bool AddLink(const LitRef<CLitKineLink>& link);
    /// False when the link wasn't registered.
    bool RemoveLink(const LitRef<CLitKineLink>& link);
    const std::set<LitRef<CLitKineLink>>& GetLinks() const { return m_links; }
    /// The group's link has changed: the mechanism has to be built anew.
    void NotifyLinksChanged(CLitKAssyGroup* group);
    /// The linked groups with everything above them.
    void CollectLinkedGroups(std::set<CLitAssyGroup*>& groups) const;
    /// @}

    /// Free dragging
    /// @{
    bool IsFreeDragging() const { return m_bFreeDragging; }
    /// 0 off, 2 while groups are dragged freely; with 1, moving a group rebuilds the mechanism.
    std::int32_t GetMode() const { return m_nMode; }
    /// The next drag builds the mechanism first.
    void RequestRebuild() { m_bRebuildRequested = true; }
    bool IsRebuildRequested() const { return m_bRebuildRequested; }
    /// @}

private:
    std::set<LitRef<CLitKineLink>> m_links;
    std::int32_t m_nMode = 0;
    bool m_bFreeDragging = false;
    bool m_bRebuildRequested = false;
};
