/*
 * Gives access to the path that a group's location keys describe and prepares it for editing.
 * GetPathKeys decides whether there is such a path, and CompletePathTangents adds the missing
 * control points for Bezier interpolation, writing them straight into the key values.
 */
#include "engine/animation/LitInterpolator.h"
#include "engine/animation/LitTrack.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/anchors/LitAnchor3DPath.h"
#include "engine/scene/group/LitKAssyGroup.h"

// The keys of the group's path; null when nothing can be edited.
CLitKeyMap* CLitKAssyGroup::GetPathKeys() const {
    const CLitTrack* const track = GetTrack(GetLocationId());
    // A track whose last key lies at time 0 describes no movement and counts as no path.
    return track && track->GetLastKeyTime() > 0 ? track->GetKeyMap() : nullptr;
}

sglVec3f CLitKAssyGroup::GetPathCenter() {
    return m_pathCenter ? *m_pathCenter : GetBound().GetCenter();
}

void CLitKAssyGroup::RemovePathAnchors() {
    // The handles are collected first, because removing one while walking the anchor map would
    // disturb the iteration. The references keep them alive until then.
    std::vector<LitRef<CLitAnchor>> handles;
    for (const auto& [id, anchor] : GetAnchorMap())
        if (dynamic_cast<const CLitAnchor3DPath*>(anchor.get())) handles.push_back(anchor);
    for (const LitRef<CLitAnchor>& handle : handles)
        RemoveAnchor(handle.get());
}

std::int32_t CLitKAssyGroup::GetFirstAnchorId() const {
    return GetAnchorMap().empty() ? 0 : GetAnchorMap().begin()->first;
}

void CLitKAssyGroup::CompletePathTangents() {
    const CLitKeyMap* const keys =
        m_nInterpolationMode == LIT_INTERPOLATE_BEZIER ? GetPathKeys() : nullptr;
    if (!keys) return;

    std::vector<CLitPropLocation*> path;
    const auto add = [&path](CLitProperty* value) {
        if (auto* location = dynamic_cast<CLitPropLocation*>(value)) path.push_back(location);
    };
    // If the first key comes at time 1 or later, the path starts at the location of rest, which
    // then needs a tangent too.
    if (keys->GetFirstTime() >= 1) add(GetNeutralProperty(GetLocationId()));
    for (const auto& [time, key] : keys->GetKeys())
        add(key->GetValue());

    const auto position = [&path](std::size_t i) {
        return path[i]->GetValue().GetFrame().GetOrigin();
    };
    for (std::size_t i = 0; i < path.size(); ++i) {
        CLitLocation location = path[i]->GetValue();
        CLitFrame pivot = location.GetAttachedFrame();
        // The first point has no left neighbour and the last no right one. Control points that
        // exist are kept, so a second run changes nothing.
        const bool needsLeft = i > 0 && !pivot.GetLeftCtrl();
        const bool needsRight = i + 1 < path.size() && !pivot.GetRightCtrl();
        if (!needsLeft && !needsRight) continue;
        // A quarter of the way to the neighbour.
        if (needsLeft) {
            // With the neighbour at 0 and this point at 8, the offset is (0 - 8) * 0.25 = -2. It
            // is added to the pivot's origin, which may differ from that of the frame.
            const sglVec3f ctrl = pivot.GetOrigin() + (position(i - 1) - position(i)) * 0.25f;
            pivot.SetLeftCtrl(&ctrl);
        }
        if (needsRight) {
            const sglVec3f ctrl = pivot.GetOrigin() + (position(i + 1) - position(i)) * 0.25f;
            pivot.SetRightCtrl(&ctrl);
        }
        location.SetAttachedFrameCopy(pivot);
        path[i]->SetValue(location);
    }
}
