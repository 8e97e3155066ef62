/*
 * Keeps a group's place twice, in the coordinates of its frame parent and in the world, and
 * derives its bounds from that. A local change goes through RefreshWorldLocation, which multiplies
 * by the parent's world matrix, so the parent must be up to date first; a world change is taken
 * back through the parent's inverse matrix. Placing a group doesn't move its children here. Until
 * OnChildrenFollowed is called, m_nLead records that the group is ahead of them and whether its
 * bound was measured meanwhile.
 */
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/scene/group/LitCarriedParts.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "Fennix/property/LitPropertySet.h"

inline CLitKAssyGroup* CLitKAssyGroup::GetFrameParent(std::uint32_t kinds) const {
    // Annotations stand in world coordinates, but for those that belong to a part of the product.
    constexpr std::uint32_t placedByParent =
        LIT_KIND_COORDINATE_SYSTEM | LIT_KIND_PMI | LIT_KIND_LIGHT;
    // A special kind gets a parent only if it also has one of the three kinds above. Null means
    // that local and world coordinates are the same, and the conversions below then return their
    // input unchanged.
    if ((kinds & LIT_KINDS_SPECIAL) && !(kinds & placedByParent)) return nullptr;
    CLitAssyGroup* const parent = GetParent();
    return parent ? parent->AsKGroup() : nullptr;
}

CLitKAssyGroup* CLitKAssyGroup::GetFrameParent() const { return GetFrameParent(GetKinds()); }

inline void CLitKAssyGroup::OnPlaced() {
    m_bWorldBoundValid = false;
    StopBeingCarried();
    // MEASURED_AHEAD must survive a second placement, or OnChildrenFollowed would keep a bound
    // that was taken half-way.
    if (m_nLead == IN_STEP) m_nLead = AHEAD;
}

const sglMatrixf* CLitKAssyGroup::GetParentMatrix() const {
    const CLitKAssyGroup* const parent = GetFrameParent();
    return parent ? &parent->GetWorldFrame().GetMatrix() : nullptr;
}

void CLitKAssyGroup::SetLocalFrame(const CLitFrame& frame) {
    m_location.SetFrame(frame, true);
    CLitKAssyGroup::RefreshWorldLocation();
}

void CLitKAssyGroup::SetLocalAttachedFrame(const CLitFrame& frame) {
    // Neither RefreshWorldLocation nor OnPlaced runs here, so both attached frames have to be
    // written by hand, and the bounds and the lead stay as they are.
    m_worldLocation.SetAttachedFrameCopy(FrameToWorld(frame));
    m_location.SetAttachedFrameCopy(frame);
}

void CLitKAssyGroup::SetLocalLocation(const CLitLocation& location) {
    m_location = location;
    CLitKAssyGroup::RefreshWorldLocation();
}

void CLitKAssyGroup::SetWorldFrame(const CLitFrame& frame) {
    // The caller may pass this group's own world frame, which SetLocalFrame overwrites before it
    // is needed again below.
    const CLitFrame exact = frame;
    CLitKAssyGroup::SetLocalFrame(FrameToLocal(exact));
    // Going through the inverse matrix and back rounds, so the frame that was asked for replaces
    // the computed one.
    m_worldLocation.SetFrame(exact, false);
}

void CLitKAssyGroup::SetWorldAttachedFrame(const CLitFrame& frame) {
    m_location.SetAttachedFrameCopy(FrameToLocal(frame));
    m_worldLocation.SetAttachedFrameCopy(frame);
}

void CLitKAssyGroup::SetWorldLocation(const CLitLocation& location) {
    m_location = LocationToLocal(location);
    m_worldLocation = location;
    // RefreshWorldLocation isn't used here, so its closing step has to be called directly.
    OnPlaced();
}

CLitFrame CLitKAssyGroup::FrameToLocal(const CLitFrame& frame) const {
    CLitFrame result = frame;
    if (const CLitKAssyGroup* parent = GetFrameParent())
        result.ApplyMatrix(parent->GetWorldFrame().GetInverseMatrix());
    return result;
}

CLitLocation CLitKAssyGroup::LocationToLocal(const CLitLocation& location) const {
    CLitLocation result = location;
    if (const CLitKAssyGroup* parent = GetFrameParent())
        result.ApplyMatrix(parent->GetWorldFrame().GetInverseMatrix());
    return result;
}

sglVec3f CLitKAssyGroup::PointToLocal(const sglVec3f& point) const {
    const CLitKAssyGroup* const parent = GetFrameParent();
    return parent ? parent->GetWorldFrame().PointToLocal(point) : point;
}

sglVec3f CLitKAssyGroup::VectorToLocal(const sglVec3f& vector) const {
    const CLitKAssyGroup* const parent = GetFrameParent();
    return parent ? parent->GetWorldFrame().VectorToLocal(vector) : vector;
}

CLitFrame CLitKAssyGroup::FrameToWorld(const CLitFrame& frame) const {
    CLitFrame result = frame;
    if (const sglMatrixf* parent = GetParentMatrix()) result.ApplyMatrix(*parent);
    return result;
}

CLitLocation CLitKAssyGroup::LocationToWorld(const CLitLocation& location) const {
    CLitLocation result = location;
    if (const sglMatrixf* parent = GetParentMatrix()) result.ApplyMatrix(*parent);
    return result;
}

sglVec3f CLitKAssyGroup::PointToWorld(const sglVec3f& point) const {
    const CLitKAssyGroup* const parent = GetFrameParent();
    return parent ? parent->GetWorldFrame().PointToGlobal(point) : point;
}

sglVec3f CLitKAssyGroup::VectorToWorld(const sglVec3f& vector) const {
    const CLitKAssyGroup* const parent = GetFrameParent();
    return parent ? parent->GetWorldFrame().VectorToGlobal(vector) : vector;
}

CLitFrame CLitKAssyGroup::GetWorldFrameAtRest() const {
    CLitFrame frame;
    // Goes from the group outwards, applying one matrix per level, until a group has no frame
    // parent. A level without a neutral location counts with its present local frame: with a
    // neutral x of 2 here and a parent that has none but stands at x = 10, both unrotated, the
    // result is x = 12.
    for (const CLitKAssyGroup* group = this; group; group = group->GetFrameParent()) {
        const auto* const rest =
            dynamic_cast<const CLitPropLocation*>(group->GetNeutralProperty(GetLocationId()));
        frame.ApplyMatrix(
            (rest ? rest->GetValue().GetFrame() : group->GetLocalFrame()).GetMatrix());
    }
    return frame;
}

void CLitKAssyGroup::LeaveAtRest() {
    // A change that still waits would bring its present place back. Its return marks it anew.
    CLitAssyNode::ApplyPendingChanges();
    // Only the world location changes. m_location keeps the present place, and the next
    // RefreshWorldLocation returns the group to it.
    m_worldLocation.SetFrame(GetWorldFrameAtRest(), true);
    OnPlaced();
}

bool CLitKAssyGroup::MoveStoredValue(CLitProperty& value, const sglMatrixf& place) const {
    // The ground and what lies over the picture belong to the document that is shown.
    constexpr std::uint32_t STAYS = LIT_KIND_GROUND | LIT_KIND_COMPASS | LIT_KIND_2D_OVERLAY;
    constexpr std::uint32_t HAS_NO_SIZE = LIT_KIND_CUTTING_PLANE | LIT_KIND_CAMERA;
    if (!IsSpecialActor() || HasKind(STAYS)) return false;
    // Free anchors are in world coordinates, whatever the location is.
    if (value.GetID() == GetLocationId() && GetFrameParent()) return false;
    return MovePlace(value, place, HasKind(HAS_NO_SIZE));
}

/// A redline stands where its anchor is, and another location would move that, too.
static bool IsPlacedByAnchor(const CLitKAssyGroup& group) {
    const auto* const mark =
        group.IsPolylineKind() ? dynamic_cast<const CLitPub*>(&group) : nullptr;
    return mark && !mark->IsPlacedByLocation() && mark->FindAnchor(0);
}

// Moves the neutral values and the values of all keys, so that rest and animation stay together.
// The location made in the condition only tests whether such a value would move; the neutral one
// added after that is moved in the loop with the others, so it has to be there before the values
// are collected.
void CLitKAssyGroup::MoveStoredValues(const sglMatrixf& place) {
    if (!IsSpecialActor()) return;
    // What stands in the origin has no location in its document.
    if (!HasNeutralProperty(GetLocationId()) && GetLocalFrame().IsIdentity() &&
        !IsPlacedByAnchor(*this) &&
        MoveStoredValue(*MakeLocationProperty(GetLocalLocation()), place))
        AddNeutralProperty(GetLocationId());
    PlaceAnchorOwners(*this);
    UpdateFromAnchors();

    std::vector<CLitProperty*> values;
    if (GetNeutralSet()) GetNeutralSet()->GetProperties(values);
    for (const auto& [id, track] : GetTracks())
        if (const CLitKeyMap* const keys = track->GetKeyMap())
            for (const auto& [time, key] : keys->GetKeys())
                values.push_back(key->GetValue());
    std::set<std::int32_t> moved;
    for (CLitProperty* const value : values) {
        // Moving must leave the changed mark as it was found, whatever MovePlace does to it.
        const bool wasChanged = value->IsChanged();
        if (MoveStoredValue(*value, place)) moved.insert(value->GetID());
        value->SetChanged(wasChanged);
    }
    // Waits until all values are moved. The set holds an id once, so a neutral location and three
    // location keys lead to one reset.
    for (const std::int32_t id : moved)
        ResetToNeutral(id);
}

void CLitKAssyGroup::SetDirty(std::uint8_t marks) {
    StopBeingCarried();
    CLitAssyNode::SetDirty(marks);
}

void CLitKAssyGroup::RefreshWorldLocation() {
    const std::uint32_t kinds = GetKinds();
    const CLitKAssyGroup* const parent = GetFrameParent(kinds);
    m_worldLocation.SetMoved(m_location,
                             parent ? parent->GetWorldFrame().GetMatrix() : sglIdentity<float>);
    // The scale is dropped from the world frame alone, be it the point's own or its parent's;
    // m_location keeps its own.
    if (kinds & LIT_KIND_POINT)
        m_worldLocation.SetFrame(m_worldLocation.GetFrame().CopyWithoutScale(), true);
    OnPlaced();
}

void CLitKAssyGroup::ApplyPendingChanges() {
    // Read once, so that the last test doesn't depend on what the base class does with the marks.
    // Observers are told at the end, when the world location is already new.
    const std::uint8_t marks = GetOwnMarks();
    if ((marks & LIT_NODE_APPEARANCE) && !IsSpecialActor()) RefreshAppearance();
    if (marks & LIT_NODE_LOCATION) RefreshWorldLocation();
    CLitAssyNode::ApplyPendingChanges();
    if (marks & LIT_NODE_LOCATION) SendLocation();
}

void CLitKAssyGroup::SendLocation() {
    if (GetObservers().empty()) return;
    const auto property = MakeLocationProperty(m_location);
    property->SetChanged(true);
    Send(&CLitIObsActor::OnLocationChanged, this, property.get());
}

void CLitKAssyGroup::ComputeBound() {
    m_bWorldBoundValid = false;
    m_bound.setEmpty();
    // The children's bounds are collected in world coordinates and then taken into the group's
    // own. If the group has gone from x = 0 to 10 and a child's box still lies at 0 to 2, this
    // gives -10 to -8, which is why the lead becomes MEASURED_AHEAD.
    CLitKAssyGroup::CollectBound(m_bound);
    if (m_bound.isEmpty()) return;
    m_bound.Transform(GetWorldFrame().GetInverseMatrix());
    if (m_nLead == AHEAD) m_nLead = MEASURED_AHEAD;
}

void CLitKAssyGroup::CollectBound(CLitBBox& bound) {
    if (!GetFirstChild()) return;
    // The union is kept in world coordinates until InvalidateContentBound or OnChildrenFollowed
    // drops it. Children that aren't such groups add nothing.
    if (!m_childrenBound) {
        CLitBBox children;
        for (CLitAssyNode& child : GetChildren())
            if (CLitKAssyGroup* const group = child.AsKGroup()) group->CollectBound(children);
        m_childrenBound = std::make_unique<CLitBBox>(children);
    }
    bound.Merge(*m_childrenBound);
}

const CLitBBox& CLitKAssyGroup::GetWorldBound() {
    if (!IsBoundValid() || !m_bWorldBoundValid) {
        m_worldBound = GetBound();
        m_worldBound.Transform(GetWorldFrame().GetMatrix());
        // Set last, because ComputeBound clears the flag. An empty bound is never marked valid and
        // is worked out again at the next call.
        m_bWorldBoundValid = !m_worldBound.isEmpty();
    }
    return m_worldBound;
}

CLitBBox CLitKAssyGroup::GetAnimatedBound() {
    CLitBBox swept = CLitSensor::GetAnimatedBound();
    const CLitTrack* const track = GetTrack(GetLocationId());
    const CLitKeyMap* const keys = track ? track->GetKeyMap() : nullptr;
    if (!keys) return swept;
    for (const auto& [time, key] : keys->GetKeys()) {
        const auto* const location = dynamic_cast<const CLitPropLocation*>(key->GetValue());
        if (!location) continue;
        // The key's location takes the box into the parent's coordinates. A box from 0 to 1 with
        // keys at x = 0 and x = 5 adds 0 to 1 and 5 to 6.
        CLitBBox placed = GetBound();
        placed.Transform(location->GetValue().GetFrame().GetMatrix());
        swept.Merge(placed);
    }
    return swept;
}

CLitBBox CLitKAssyGroup::GetWorldAnimatedBound() {
    CLitBBox swept = GetAnimatedBound();
    // The swept box already contains the group's own location, so only the parent's matrix is
    // still to be applied.
    if (const sglMatrixf* parent = GetParentMatrix()) swept.Transform(*parent);
    return swept;
}

inline void CLitKAssyGroup::InvalidateContentBound() {
    InvalidateBound();
    // Both go together: with the old union left in place, ComputeBound would measure the same
    // stale box again.
    m_childrenBound.reset();
}

void CLitKAssyGroup::InvalidateBoundsAbove() {
    // Follows the tree and not the frame parents, since an annotation placed in the world still
    // counts in the bounds of the groups above it.
    for (CLitAssyGroup* group = GetParent(); group; group = group->GetParent())
        if (CLitKAssyGroup* above = group->AsKGroup()) above->InvalidateContentBound();
}

void CLitKAssyGroup::OnChildrenChanged() {
    LitNoteEditedContent(*this);
    // The carried parts were built from the former children. OnChildrenMoved keeps them, as the
    // set of children is then the same.
    m_carriedParts.reset();
    StopBeingCarried();
    OnChildrenMoved();
}

void CLitKAssyGroup::OnChildrenMoved() {
    InvalidateContentBound();
    InvalidateBoundsAbove();
}

bool CLitKAssyGroup::CarryChildren(std::vector<const CLitAssyNode*>& carried,
                                   std::vector<CLitAssyNode*>& others) {
    if (!m_carriedParts) m_carriedParts = std::make_unique<LitCarriedParts>(*this);
    m_carriedParts->Carry(GetWorldFrame().GetMatrix(), carried, others);
    return true;
}

// The bound in the group's own coordinates has moved along, unless it was taken half-way.
void CLitKAssyGroup::OnChildrenFollowed() {
    m_childrenBound.reset();
    // Tested before the lead is reset, as IN_STEP would hide that the bound is wrong.
    if (m_nLead == MEASURED_AHEAD) InvalidateBound();
    m_nLead = IN_STEP;
}
