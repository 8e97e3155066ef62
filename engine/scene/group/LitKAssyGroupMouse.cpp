/*
 * Moves a group with the mouse, either freely on the drag plane or within its mechanism. Pressing
 * the button stores the held point, each move applies the step since the previous pointer
 * position, and the release ends the drag. MovesWithMechanism chooses the way at every stage: a
 * linked group is moved by the kinematic manager, another by its own location. The held point
 * lives in the selection manager, so OnMouseDown has to come before the moves that read it.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/kinematics/LitKineLink.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitPointOnPlane.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"

#include <algorithm>
#include <array>

namespace {

// Null both at the top and below a parent that is no group of this class.
CLitKAssyGroup* ParentOf(const CLitKAssyGroup& group) {
    return group.GetParent() ? group.GetParent()->AsKGroup() : nullptr;
}

/// The group whose joint alone lets this one move; null when several do.
CLitKAssyGroup* FindOnlyMoving(CLitKAssyGroup& group) {
    // Climbs from the group through its linked ancestors. A rigid joint frees nothing and is
    // passed over, so a group fixed rigidly to one on a pivot yields the latter. A second joint
    // with freedom makes the answer null, and the caller falls back to the drag plane.
    CLitKAssyGroup* moving = nullptr;
    for (CLitKAssyGroup* at = &group; at->IsLinked() && at->GetKineLink(); at = ParentOf(*at)) {
        // Guarantees that a group returned from here has a parent, which GetWayOnJoint uses
        // without a check.
        if (!ParentOf(*at)) return nullptr;
        const std::array<bool, 6>& free = at->GetKineLink()->m_bFree;
        if (std::ranges::find(free, true) == free.end()) continue;
        if (moving) return nullptr;
        moving = at;
    }
    return moving;
}

/// From one place of the pointer to another, on the way that the joint leaves to the held point.
sglVec3f GetWayOnJoint(const CLitKAssyGroup& moving, const CLitViewport& viewport,
                       const sglVec3f& held, const QPoint& from, const QPoint& to) {
    // The sine of the angle to the line of sight below which a shift can't be followed.
    constexpr float END_ON = 0.25f;
    const std::array<bool, 6>& free = moving.GetKineLink()->m_bFree;
    // The first free degree tells both kind and axis: 4 is a turn, as it isn't below 3, about
    // column 4 % 3 = 1; 1 is a shift along the same column. There must be a free one, which
    // FindOnlyMoving has ensured.
    const auto freedom = std::ranges::find(free, true) - free.begin();
    const CLitLocation& base = ParentOf(moving)->GetWorldLocation();
    const bool isMirrored = CLitFrame::IsMirrored(base.GetFrame().GetMatrix());
    const sglVec3f direction = GetJointPivot(moving.GetParent(), base, isMirrored)
                                   .GetMatrix()
                                   .column(int(freedom % 3))
                                   .normalized();
    const CLitLocation& place = moving.GetWorldLocation();
    const CLitFrame* const pivot = place.FindAttachedFrame();
    const sglVec3f center = pivot ? pivot->GetOrigin() : place.GetFrame().GetOrigin();
    // A ball has three free turns and so no single axis; it passes a zero vector in place of the
    // direction.
    const bool isBall = std::ranges::count(free, true) > 1;
    const auto find = [&](const QPoint& pixel) {
        const CLitAxis ray = viewport.GetPickAxis(pixel);
        return freedom < 3 ? FindPointOnAxis(viewport, ray, held, direction, END_ON)
                           : FindPointOnCircle(viewport, ray, held,
                                               {center, isBall ? sglVec3f() : direction});
    };
    // Both places are sought from the same held point, so their difference is the way of the
    // pointer alone, without a jump at the start.
    return find(to) - find(from);
}

} // namespace

bool CLitKAssyGroup::IsActorSensor(CLitSensor* sensor) {
    const auto* const group = dynamic_cast<CLitKAssyGroup*>(sensor);
    return group && group->IsActor();
}

bool CLitKAssyGroup::OnMouseDown(CLitViewport*, const QPoint& point) {
    CLitKSelectionManager* const selections =
        m_pVornic ? m_pVornic->GetSelectionManager() : nullptr;
    if (!selections) return false;
    const std::optional<sglVec3f> hit = selections->UnprojectScreenPoint(point);
    // The drag point is set even when false is returned below, since a drag outside the mechanism
    // needs it too. If nothing is hit under the pointer, the middle of the bounds serves.
    selections->SetDragPoint(hit ? *hit : GetWorldBound().GetCenter());

    // A selection is dragged as a whole, a group outside it alone.
    const CLitSelection& selection = *selections->GetSelection();
    if (!MovesWithMechanism() || (selection.GetCount() > 1 && selection.Contains(this)))
        return false;
    // MovesWithMechanism has already made sure that there is a manager. The point is stored in the
    // group's own coordinates, so it keeps its place on the group while that moves.
    GetKinematicManager()->SetGrabPoint(this,
                                        GetWorldFrame().PointToLocal(selections->GetDragPoint()));
    Send(&CLitIObsActor::OnDragStart, this);
    return true;
}

// Needs m_pVornic, which both callers check first. Without a selection manager the vector is zero
// and the group stays put.
sglVec3f CLitKAssyGroup::GetDragVector(const QPoint& from, const QPoint& to) const {
    CLitKSelectionManager* const selections = m_pVornic->GetSelectionManager();
    if (!selections) return {};
    return selections->UnprojectOnDragPlane(to) - selections->UnprojectOnDragPlane(from);
}

// The shift is in world coordinates, so it is added to the world location and the result converted
// to local ones. Nothing is changed here; callers set the property or hand it on.
LitRef<CLitPropLocation> CLitKAssyGroup::MakeDraggedLocation(const sglVec3f& vector) const {
    CLitFrame frame = m_worldLocation.GetFrame();
    frame.Translate(vector);
    CLitLocation location = m_worldLocation;
    location.SetFrame(frame, true);
    return MakeLocationProperty(LocationToLocal(location));
}

bool CLitKAssyGroup::MovesWithMechanism() const {
    const CLitKinematicManager* const kinematics = GetKinematicManager();
    return m_bLinked && kinematics && kinematics->IsFreeDragging();
}

void CLitKAssyGroup::OnMouseMove(CLitViewport* viewport, const QPoint& previous,
                                 const QPoint& current) {
    if (!m_pVornic) return;
    CLitKinematicManager* const kinematics = GetKinematicManager();
    // Changes to a link merely request a rebuild. It has to happen before the drag, or the
    // movement would be applied to the mechanism as it was.
    if (kinematics && kinematics->IsFreeDragging() && kinematics->IsRebuildRequested())
        kinematics->RebuildKinematics();
    if (MovesWithMechanism()) {
        const CLitKSelectionManager* const selections = m_pVornic->GetSelectionManager();
        const CLitKAssyGroup* const moving =
            selections && viewport ? FindOnlyMoving(*this) : nullptr;
        const auto movement = sglMatrixf::translation(
            moving
                ? GetWayOnJoint(*moving, *viewport, selections->GetDragPoint(), previous, current)
                : GetDragVector(previous, current));
        kinematics->DragLinkedGroup(this, movement);
        // The group itself moves first, then the same movement is passed on along its chain.
        kinematics->PropagateDrag(this, movement, kinematics->CollectDragChain(this));
    } else {
        // Sets the location without a command. Each call adds one step to the present location, so
        // the steps must follow one another without overlap.
        SetLocation(MakeDraggedLocation(GetDragVector(previous, current)).get());
    }
    Send(&CLitIObsActor::OnDragMove, this);
}

void CLitKAssyGroup::OnMouseUp(CLitViewport*, const QPoint& previous, const QPoint& release,
                               CLitPropertyMap* changes) {
    // The last step goes into the caller's map instead of being set here. A group in the mechanism
    // adds nothing to the map.
    if (m_pVornic && changes && !MovesWithMechanism()) {
        const auto set = LitMake<CLitPropertySet>();
        set->SetProperty(MakeDraggedLocation(GetDragVector(previous, release)));
        changes->AddObjectSet(this, set);
    }
    Send(&CLitIObsActor::OnDragEnd, this);
}

void CLitKAssyGroup::OnClick(CLitViewport*, const QPoint&) { Send(&CLitIObsActor::OnClick, this); }

void CLitKAssyGroup::SetHoverCursor() {
    if (!m_pVornic || IsSpecialActor() || MovesWithMechanism()) CLitSensor::SetHoverCursor();
}

void CLitKAssyGroup::AppendMoveModifiers(CLitModifierList& list) {
    list.push_back(MakeDragLocationModifier());
}

void CLitKAssyGroup::AppendDragModifiers(CLitModifierList& list) {
    if (m_pVornic) list.push_back(MakeDragLocationModifier());
}

// A special actor can be moved in any case, another group only within the mechanism and when no
// other object is selected. Otherwise the result is null, and the append methods put it into their
// list as it is.
LitRef<CLitIModifier> CLitKAssyGroup::MakeDragLocationModifier() {
    if (IsSpecialActor()) return MakeLocationModifier();
    const CLitKSelectionManager* const selections =
        m_pVornic ? m_pVornic->GetSelectionManager() : nullptr;
    if (!selections || !MovesWithMechanism()) return nullptr;
    const CLitSelection& selection = *selections->GetSelection();
    const bool alone =
        selection.IsEmpty() || (selection.GetCount() == 1 && selection.Contains(this));
    return alone ? MakeLocationModifier() : nullptr;
}
