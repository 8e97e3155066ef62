#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "engine/document/scenemanager/LitIObsSceneManager.h"
#include "engine/selection/LitPulsingActors.h"
#include "engine/selection/LitSelectionManager.h"
#include "sgl/sglVec.h"

#include <optional>

class QPoint;

/// The selection manager of a document core: what the user points at and drags in its viewports.
class CLitKSelectionManager : public CLitSelectionManager,
                              public CLitIObsSceneManager,
                              public CLitVornicHandler {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitKSelectionManager); }

    /// The point of the scene under a pixel of the active viewport; empty when there is none.
    std::optional<sglVec3f> UnprojectScreenPoint(const QPoint& pixel) const;

    /// The point by which the user holds what is dragged.
    /// @{
    const sglVec3f& GetDragPoint() const { return m_dragPoint; }
    void SetDragPoint(const sglVec3f& point) { m_dragPoint = point; }
    /// The point under the pixel on the plane through the drag point that faces the viewer; the
    /// drag point itself without a viewport.
    sglVec3f UnprojectOnDragPlane(const QPoint& pixel) const;
    /// @}

    /// Lets the handles of the selected objects follow them; false when there are none.
    virtual bool RefreshSelection() { return false; }

    LitPulsingActors& GetPulsingActors() { return m_pulsingActors; }

    void OnActorsAdded(CLitObject*, const std::vector<CLitActor*>&) override {}
    /// They are selected no longer, nor the groups.
    void OnActorsRemoved(CLitObject* sender, const std::vector<CLitActor*>& actors,
                         const std::set<CLitKAssyGroup*>& groups) override;

private:
    sglVec3f m_dragPoint{};
    LitPulsingActors m_pulsingActors;
};
