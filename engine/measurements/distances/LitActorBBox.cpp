/*
 * Keeps a box between two corner anchors and hands it to the drawable that paints it. The anchors
 * own the corners: property edits and drag steps both go through MoveAnchor, which writes an
 * anchor and then lets SyncCornersFromAnchors copy the origins to the drawable and invalidate the
 * bounds. Colour, opacity and the switches for the numbers live in the drawable itself, which may
 * be missing. A drag runs from OnAnchorDragStart through OnAnchorDrag to OnAnchorDragEnd or
 * AbortAnchorDrag, with m_drag holding the transaction between them.
 */
#include "engine/measurements/distances/LitActorBBox.h"

#include "engine/annotations/lines/LitActorRows.h"
#include "engine/annotations/lines/LitDraggedHandle.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAnnotationFactory.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/measurements/base/LitQuotation.h"
#include "engine/measurements/distances/LitDrawActorBBox.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitPropNumerical.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace {

constexpr std::int32_t BOX_CORNER_IDS[] = {CLitActorBBox::FIRST_CORNER,
                                           CLitActorBBox::SECOND_CORNER};

const LitAnnotationRegistrar<CLitActorBBox, CLitDrawActorBBox> s_boxRegistrar{"CLitActorBBox"};

// Built in the first call and then shared by the boxes, so the accessors take the box as an
// argument and must not capture one.
const LitPropertyTable<CLitActorBBox>& GetBoxProperties() {
    static const auto s_table = [] {
        constexpr std::int32_t COLOR = 11773, DIMENSION = 11774, SURFACE = 11775, VOLUME = 11776;
        constexpr std::int32_t GROUP = 57;
        LitPropertyTable<CLitActorBBox> table;
        LitActorRows<CLitActorBBox>::AddName(table);
        table.AddMaker(u"Actor.Alpha", &CLitActorBBox::MakeAlphaModifier);
        table.AddList(&CLitActorBBox::AppendAnchorModifiers);
        table.Add(
            MakePropertyPrototype<CLitPropColor>(u"ActorBBox.Color", {COLOR}),
            [](CLitActorBBox& box) {
                // Without a drawable the row still has a value to show: the red, green and blue
                // that LitBoxData starts with.
                return box.GetDrawable() ? box.GetDrawable()->m_faceColor : CLitColor(255, 128, 0);
            },
            [](CLitActorBBox& box, const CLitColor& color) {
                if (box.GetDrawable()) box.GetDrawable()->SetColor(color);
            });
        const auto addSwitch = [&](QStringView key, std::int32_t label, bool LitBoxData::*field) {
            table.AddField(MakePropertyPrototype<CLitProp<bool>>(key, {label, GROUP}),
                           &CLitActorBBox::GetDrawable, field);
        };
        addSwitch(u"ActorBBox.ShowQuotation", DIMENSION, &LitBoxData::m_bShowQuotation);
        addSwitch(u"ActorBBox.ShowSurface", SURFACE, &LitBoxData::m_bShowSurface);
        addSwitch(u"ActorBBox.ShowVolume", VOLUME, &LitBoxData::m_bShowVolume);
        return table;
    }();
    return s_table;
}

/// Of a block whose edges are the matrix's axes, around its origin.
CLitBBox GetBoxAround(const sglMatrixf& block) {
    // A unit cube, so that the length of a column becomes the length of an edge: columns (2,0,0),
    // (0,3,0), (0,0,4) and origin (5,0,0) give the box from (4,-1.5,-2) to (6,1.5,2).
    CLitBBox box({-0.5f, -0.5f, -0.5f}, {0.5f, 0.5f, 0.5f});
    box.Transform(block);
    return box;
}

// An edge is parallel to some axis when at most one of its parts exceeds the tolerance. Quarter
// turns therefore count as not turned: (0,2,0) has one such part, (1.4,1.4,0) has two.
bool IsTurned(const sglMatrixf& block, double tolerance) {
    return std::ranges::any_of(std::array{0, 1, 2}, [&](int edge) {
        const sglVec3f way = block.column(edge);
        return std::ranges::count_if(std::array{way.x, way.y, way.z}, [tolerance](float part) {
                   return std::abs(part) > tolerance;
               }) > 1;
    });
}

} // namespace

CLitActorBBox::CLitActorBBox(CLitVornic* core) : CLitPub(core) {
    constexpr std::uint32_t SHOWN_IN_TREE = 4;
    m_nTreeFlags = SHOWN_IN_TREE;
    m_bInEffectPasses = false;
}

CLitActorBBox* CLitActorBBox::Clone() const { return CloneMeasurement(*this); }

// Looks at the first drawable alone; an empty list and a drawable of another type both give null,
// so callers have to test the result.
CLitDrawActorBBox* CLitActorBBox::GetDrawable() const {
    return GetDrawables().empty() ? nullptr
                                  : dynamic_cast<CLitDrawActorBBox*>(GetDrawables().front().get());
}

// The alpha comes from m_nOpacity and not from the face colour, whose own alpha applies to the
// faces only. UpdateRenderStates writes the same member back.
CLitMaterial& CLitActorBBox::GetMaterial(CLitMaterial& material, bool) const {
    material = CLitMaterial();
    if (const CLitDrawActorBBox* const box = GetDrawable())
        material.m_diffuse = CLitColor(box->m_faceColor.GetColorRef(), box->m_nOpacity);
    return material;
}

void CLitActorBBox::UpdateRenderStates(const CLitMaterial& material, unsigned) {
    if (GetDrawable()) GetDrawable()->m_nOpacity = material.m_diffuse.m_nAlpha;
}

void CLitActorBBox::SetAlpha(CLitPropUChar* property) {
    if (!property) return;
    const std::uint8_t alpha = property->GetValue();
    LitStoreAlpha(*this, alpha);
    // While the box is ghostly its drawable keeps the opacity it has; the new alpha then goes to
    // LitStoreAlpha only.
    if (GetDrawable() && GetVisibilityMode() != LIT_GHOSTLY) GetDrawable()->m_nOpacity = alpha;
}

// The corners

void CLitActorBBox::ResetAnchors() {
    // The old anchor goes first, so that an id stands for one corner. The drawable isn't told
    // here; SetCorners does that by syncing once both origins are set.
    for (const std::int32_t id : BOX_CORNER_IDS) {
        RemoveAnchor(FindAnchor(id));
        const auto anchor = LitMake<CLitAnchor3D>();
        anchor->SetMatrix(GetLocalFrame().GetMatrix());
        anchor->m_nId = id;
        anchor->m_bDraggable = true;
        AddAnchor(anchor.get());
    }
}

void CLitActorBBox::SetCorners(const sglVec3f& first, const sglVec3f& second) {
    // One missing anchor renews both, which costs no position because both origins are written
    // next. When both exist, only their origins change and their axes stay, which MoveStoredValue
    // has to reckon with.
    if (!FindAnchor(FIRST_CORNER) || !FindAnchor(SECOND_CORNER)) ResetAnchors();
    FindAnchor(FIRST_CORNER)->SetOrigin(first);
    FindAnchor(SECOND_CORNER)->SetOrigin(second);
    SyncCornersFromAnchors();
}

void CLitActorBBox::UpdateFromAnchors() {
    const CLitAnchor *const first = FindAnchor(FIRST_CORNER), *const second =
                                                                  FindAnchor(SECOND_CORNER);
    // With both anchors gone the drawable keeps its last corners. With one gone, the box reaches
    // from (0,0,0) to the other.
    if (GetDrawable() && (first || second))
        GetDrawable()->SetCorners(first ? first->GetOrigin() : sglVec3f(),
                                  second ? second->GetOrigin() : sglVec3f());
}

void CLitActorBBox::SyncCornersFromAnchors() {
    UpdateFromAnchors();
    InvalidateBound();
    InvalidateBoundsAbove();
}

void CLitActorBBox::MoveAnchor(CLitPropAnchor* property) {
    // The value names its target by its id; a null property or an unknown id changes nothing.
    // Otherwise the whole anchor is replaced, axes included.
    CLitAnchor* const anchor = property ? FindAnchor(property->GetValue().m_nId) : nullptr;
    if (!anchor) return;
    *anchor = property->GetValue();
    SyncCornersFromAnchors();
}

void CLitActorBBox::AppendAnchorModifiers(CLitModifierList& list) {
    for (const std::int32_t id : BOX_CORNER_IDS)
        if (FindAnchor(id)) list.push_back(MakeAnchorModifier(id, true));
}

void CLitActorBBox::GetModifiers(CLitModifierList& list, bool all) {
    if (all || IsUpdateEnabled()) GetBoxProperties().Append(*this, list, all);
}

// The box stays parallel to the axes, and large enough for what it was put around. Each turn would
// make it larger if nothing else were known of that: so the axes of the corners are its edges, as
// they have turned since. They no longer fill the box when a corner has been given another place.
// Other values than the present ones, as of keys, are moved one by one.
bool CLitActorBBox::MoveStoredValue(CLitProperty& value, const sglMatrixf& place) const {
    auto* const corner = dynamic_cast<CLitPropAnchor*>(&value);
    const CLitAnchor *const first = FindAnchor(FIRST_CORNER), *const second =
                                                                  FindAnchor(SECOND_CORNER);
    const CLitAnchor* const present = corner ? FindAnchor(corner->GetValue().m_nId) : nullptr;
    // The comparison is exact: only a value that sits where its corner is now can be moved
    // together with the other corner as one box.
    if (!present || !first || !second || present->GetOrigin() != corner->GetValue().GetOrigin())
        return CLitPub::MoveStoredValue(value, place);
    const CLitBBox box(first->GetOrigin(), second->GetOrigin());
    // Grows with the distance from the origin, as the rounding of floats does: corners 1000 and
    // 2000 away allow 0.03.
    const double rounding = 1e-5 * (box.min.length() + box.max.length());
    sglMatrixf content = corner->GetValue().GetMatrix();
    content.setColumn(3, box.GetCenter());
    // Axes that don't span the present box are stale or were never set. They are replaced by the
    // box's own edges: size (4,2,1) gives (4,0,0), (0,2,0), (0,0,1).
    if (!GetBoxAround(content).GetSize().equals(box.GetSize(), rounding))
        for (int axis = 0; axis < 3; ++axis) {
            sglVec3f edge;
            edge[axis] = box.GetSize()[axis];
            content.setColumn(axis, edge);
        }
    content = place * content;
    CLitAnchor3D moved = corner->GetValue();
    // Keeping the turned axes lets a later turn start from the true edges. A 4 by 2 box turned by
    // 45 degrees about z needs 4.24 by 4.24; turned back it is 4 by 2 again, where boxing the
    // larger box would give 6 by 6. Straight axes needn't be kept, since the next call rebuilds
    // them from the size.
    moved.SetMatrix(IsTurned(content, rounding) ? content : sglIdentity<float>);
    const CLitBBox around = GetBoxAround(content);
    // The first corner becomes the minimum and the second the maximum, whichever way round they
    // were before.
    moved.SetOrigin(moved.m_nId == FIRST_CORNER ? around.min : around.max);
    corner->SetValue(moved);
    return true;
}

// Dragging a corner

bool CLitActorBBox::OnAnchorDragStart(CLitAnchor* anchor) {
    if (!LitDraggedHandle::Find(*this, anchor)) return false;
    m_drag.Begin();
    return true;
}

void CLitActorBBox::OnAnchorDrag(CLitAnchor* anchor) {
    const std::optional<LitDraggedHandle> handle = LitDraggedHandle::Find(*this, anchor);
    if (!handle || !GetDrawable() || !FindAnchor(anchor->m_nId)) return;
    // Each step starts again from the state before the drag, so steps don't add up and Alt
    // measures from the corner's starting place.
    m_drag.Restore();
    // Cleared in each step, so the guides vanish as soon as Alt is released; ConstrainToBoxAxis
    // sets the mark again if it finds an axis.
    GetDrawable()->m_axisMark.reset();
    const std::optional<sglVec3f> place = handle->m_viewport.IsAltDown()
                                              ? ConstrainToBoxAxis(*handle, anchor->m_nId)
                                              : SnapToSurface(*handle);
    // Works on a clone, whose world frame can be set without touching the real anchor; only the
    // origin differs, so the axes stay.
    const LitRef<CLitAnchor> moved = LitClone(*anchor);
    CLitFrame frame = moved->GetWorldFrame();
    frame.SetOrigin(place.value_or(handle->m_point));
    moved->SetWorldFrame(frame);
    MoveAnchor(LitMake<CLitPropAnchor>(*moved).get());
}

void CLitActorBBox::OnAnchorDragEnd(CLitAnchor* anchor) {
    // An end without a start begins the drag itself, so that a single call still makes one
    // complete, committed move.
    if (!m_drag.IsActive() && !OnAnchorDragStart(anchor)) return;
    OnAnchorDrag(anchor);
    if (GetDrawable()) GetDrawable()->m_axisMark.reset();
    m_drag.Commit();
}

void CLitActorBBox::AbortAnchorDrag() {
    if (GetDrawable()) GetDrawable()->m_axisMark.reset();
    m_drag.Cancel();
}

std::optional<sglVec3f> CLitActorBBox::SnapToSurface(const LitDraggedHandle& handle) {
    const QPoint pixel = handle.GetPixel();
    CLitActor* const part = PickDropTarget(*this, pixel);
    // Empty makes OnAnchorDrag fall back to the point of the handle.
    if (!part || part->IsSpecialActor()) return {};
    return FindDropPoint(*this, *part, pixel);
}

// Of two edges that are equally near, the first corner prefers y and the second x.
std::optional<sglVec3f> CLitActorBBox::ConstrainToBoxAxis(const LitDraggedHandle& handle,
                                                          std::int32_t id) {
    // Neither the anchor nor the drawable is tested here; OnAnchorDrag has done so before the
    // call.
    const CLitAnchor& corner = *FindAnchor(id);
    const CLitFrame owner = corner.GetOwner() ? corner.GetOwner()->GetWorldFrame() : CLitFrame();
    // In the owner's coordinates the box's edges run along x, y and z, so plain unit vectors can
    // serve as directions.
    const CLitAxis ray = owner.AxisToLocal(handle.m_ray);
    double least = std::numeric_limits<double>::infinity();
    std::optional<sglVec3f> place;
    // The order decides ties, because a later axis must be strictly nearer to replace an earlier
    // one.
    for (const int axis : {id == FIRST_CORNER ? 1 : 0, id == FIRST_CORNER ? 0 : 1, 2}) {
        sglVec3f direction, nearest;
        direction[axis] = 1;
        const double distance = CLitAxis(corner.GetOrigin(), direction).Distance(ray, &nearest);
        if (distance < 0 || distance >= least) continue;
        least = distance;
        place = owner.PointToGlobal(nearest);
        // Overwritten with each better axis, so that in the end the mark and the place belong to
        // the same one.
        GetDrawable()->m_axisMark = axis;
    }
    return place;
}
