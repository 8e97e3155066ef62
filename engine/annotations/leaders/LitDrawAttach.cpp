/*
 * Keeps a leader with its line style as a component of the scene, offers its attach kind as a
 * property to edit, and turns it into strips of points for vector output. Vectorize gets the path
 * from one of two helpers: a window leader is laid out in pixels and brought back, a leader in
 * space stays in the component's coordinates throughout. SetLeader has to come first; without a
 * leader nothing is output and a new kind is ignored.
 */
#include "engine/annotations/leaders/LitDrawAttach.h"

#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/lines/LitVectorView.h"
#include "engine/scene/tree/LitPropertyPrototype.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"

namespace {

// At the depth of its end, in the component's coordinates.
std::vector<sglVec3f> GetWindowLeaderPath(LitLeader leader, const CLitDrawLineStyle& style,
                                          const CLitFrame& frame, const CLitViewport* viewport) {
    // Without a viewport that can project there are no pixels to lay the leader out in, and the
    // path is empty.
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(viewport);
    if (!projection) return {};
    const sglVec3f end = frame.PointToGlobal(leader.m_end);
    const sglVec2f seen = projection->Project(end);
    // The leader came by value, so the component's own keeps its end in space while this copy gets
    // pixels.
    leader.m_end = leader.m_target = {seen.x, seen.y, 0};
    std::vector<sglVec3f> path = leader.GetPath(style, viewport);
    // Reverses the way in: from pixels to the world at the depth of the leader's end, then through
    // the frame to the component's coordinates.
    for (sglVec3f& point : path)
        point = frame.PointToLocal(projection->Unproject({point.x, point.y}, end));
    return path;
}

// The path is the leader's own but for the tip of a wedge, which moves toward the viewer by a
// tenth of the distance between the path's first and last points: 5 for a wedge 50 long.
std::vector<sglVec3f> GetSpaceLeaderPath(const LitLeader& leader, const CLitDrawLineStyle& style,
                                         const LitVectorView& view) {
    const CLitViewport* const viewport = view.GetViewport();
    std::vector<sglVec3f> path = leader.GetPath(style, viewport);
    // The tip of a wedge isn't to be hidden by the surface that it points at.
    if (const CLitCamera* const camera = viewport ? viewport->GetCamera() : nullptr;
        camera && leader.IsWedge())
        path.back() = MoveTowardViewer(path.back(), view.GetEye(), camera->IsPerspective(),
                                       path.back().distance(path.front()) / 10);
    return path;
}

} // namespace

// With perspective the way leads to the eye itself, otherwise along its z axis, which is the same
// for every point. It is normalized, so `distance` is a true length in the coordinates of `point`.
sglVec3f MoveTowardViewer(const sglVec3f& point, const CLitFrame& eye, bool perspective,
                          float distance) {
    return point + (perspective ? eye.GetOrigin() - point : eye.GetZAxis()).normalized() * distance;
}

CLitDrawAttach* CLitDrawAttach::Clone() const {
    auto* const copy = new CLitDrawAttach;
    copy->m_leader = m_leader;
    copy->m_lineStyle = m_lineStyle;
    copy->CopyFrom(*this);
    return copy;
}

void CLitDrawAttach::GetModifiers(CLitModifierList& list, bool) {
    list.push_back(MakeAttachKindModifier());
}

// The prototype with its list of choices is built once, on the first call; each call then hands
// out a copy with the leader's present kind, or 0 without a leader.
LitRef<CLitIModifier> CLitDrawAttach::MakeAttachKindModifier() {
    static const auto s_prototype = [] {
        constexpr std::int32_t LABEL = 11225, GROUP = 18;
        const auto property =
            MakePropertyPrototype<CLitPropEnum>(u"Text.DrawAnchor", {LABEL, GROUP});
        std::uint32_t kind = LIT_ATTACH_NONE;
        // The values count up from LIT_ATTACH_NONE in the order of these labels, so the fourth,
        // 11291, is three above it. The order has to match LitAttachKind, since SetAttachKind
        // casts the value straight back.
        for (const std::int32_t label : {10628, 11223, 11224, 11291, 11235, 11063, 11377, 11384})
            property->AddItemById(kind++, label);
        return property;
    }();
    const LitLeader* const leader = GetLeader();
    return LitBind<&CLitDrawAttach::SetAttachKind>(
        this, CopyWithValue(s_prototype, std::uint32_t(leader ? leader->m_nKind : 0)));
}

void CLitDrawAttach::SetAttachKind(CLitPropEnum* property) {
    if (m_leader && property) m_leader->m_nKind = std::int32_t(property->GetValue());
}

// The style is copied into the object that the component already has, so later changes of the
// caller's style don't reach it by way of the reference.
void CLitDrawAttach::SetLeader(const LitLeader& leader, const CLitDrawLineStyle& style) {
    m_leader = leader;
    m_lineStyle->CopyFrom(style);
}

// The bound is empty on purpose of this method, whatever the leader's length; clearing the flag
// marks it as computed.
void CLitDrawAttach::computeBound() {
    m_bound.setEmpty();
    clearBoundDirty();
}

void CLitDrawAttach::Vectorize(Segments& segments, const CLitFrame& frame, CLitDC* dc) {
    const LitVectorView view(frame, dc);
    const LitLeader* const leader = GetLeader();
    // A kind of LIT_ATTACH_NONE is treated like a missing leader: the segments stay untouched.
    if (!leader || leader->m_nKind == LIT_ATTACH_NONE) return;
    view.AppendStrip(segments[0],
                     leader->m_bWindow
                         ? GetWindowLeaderPath(*leader, *m_lineStyle, frame, view.GetViewport())
                         : GetSpaceLeaderPath(*leader, *m_lineStyle, view),
                     leader->IsWedge() || leader->IsTail());
}
