/*
 * Computes a polyline's points from its anchors, either through all of them or along one axis at a
 * time from the first anchor to the last. A change of mode, axis order or location ends in the
 * virtual Recompute, which by default runs UpdateFromAnchors and so SetPoints. Mode and order are
 * offered as properties after those of the polyline, and outside the authoring product the whole
 * set is hidden.
 */
#include "engine/annotations/curves/LitActorCurvePolylinePath.h"

#include "engine/annotations/lines/LitActorRows.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "Fennix/services/LitAppInfo.h"

#include <algorithm>

namespace {

// Each row lists axis numbers in the order a route takes them. m_nAxeOrder is the index of a row,
// so the rows must keep their places.
constexpr std::array<std::array<int, 3>, 6> PATH_AXIS_ORDERS{
    {{0, 1, 2}, {0, 2, 1}, {1, 2, 0}, {1, 0, 2}, {2, 0, 1}, {2, 1, 0}}};

enum PathLabel : std::int32_t {
    PATH_LABEL_LOCAL_AXES = 11301,
    PATH_LABEL_WORLD_AXES = 11303,
    PATH_LABEL_ORDER = 11305,
    PATH_LABEL_MODE = 11306,
    PATH_LABEL_FREE = 11636
};

} // namespace

CLitActorCurvePolylinePath* CLitActorCurvePolylinePath::Clone() const {
    auto* const copy = new CLitActorCurvePolylinePath(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

void CLitActorCurvePolylinePath::CopyCurveFrom(const CLitActorCurve& source) {
    // A source of another curve type leaves mode and order as they are.
    if (const auto* const path = dynamic_cast<const CLitActorCurvePolylinePath*>(&source)) {
        m_nMode = path->m_nMode;
        m_nAxeOrder = path->m_nAxeOrder;
    }
    CLitActorCurvePolyline::CopyCurveFrom(source);
    // The copy has to watch the owners of its own anchors to follow them.
    m_observed.ObserveOwners(*this);
    Recompute();
}

void CLitActorCurvePolylinePath::SetModeAndOrder(std::int32_t mode, std::int32_t order) {
    m_nMode = mode;
    // ComputeAxisRoute uses this as an unchecked index, so it must stay in range: 9 becomes 5 and
    // -1 becomes 0.
    m_nAxeOrder = std::clamp(order, 0, std::int32_t(PATH_AXIS_ORDERS.size()) - 1);
    Recompute();
}

void CLitActorCurvePolylinePath::OnLocationChanged(CLitKAssyGroup* group,
                                                   CLitPropLocation* location) {
    if (group && location) Recompute();
}

void CLitActorCurvePolylinePath::UpdateFromAnchors() {
    AttachAnchors();
    const std::vector<std::int32_t>& order = GetAnchorOrder();
    // With too few anchors the present points stay, whereas an unknown mode clears them.
    if (GetAnchorCount() < 2 || order.empty()) return;
    const bool free = m_nMode == LIT_PATH_FREE;
    // Anchors between the ends have no effect on an axis route, so only the first and last can be
    // seen and dragged.
    for (const auto& [id, anchor] : GetAnchorMap())
        anchor->m_bVisible = anchor->m_bDraggable =
            free || id == order.front() || id == order.back();
    if (free) return SetPoints(GetAnchorPoints());

    const CLitAnchor *const start = FindAnchor(order.front()), *const end =
                                                                   FindAnchor(order.back());
    const bool routed = m_nMode == LIT_PATH_WORLD_AXES || m_nMode == LIT_PATH_LOCAL_AXES;
    SetPoints(routed && start && end ? ComputeAxisRoute(start->GetOrigin(), end->GetOrigin())
                                     : std::vector<sglVec3f>());
}

std::vector<sglVec3f> CLitActorCurvePolylinePath::ComputeAxisRoute(const sglVec3f& from,
                                                                   const sglVec3f& to) const {
    constexpr float SHORTEST_STEP = 0.0001f;
    const CLitFrame axes = m_nMode == LIT_PATH_WORLD_AXES ? GetWorldFrame() : CLitFrame();
    // Each component is now the length to go along one of the chosen axes.
    const sglVec3f way = axes.VectorToGlobal(to - from);
    std::vector<sglVec3f> points{from};
    for (const int axis : PATH_AXIS_ORDERS[std::size_t(m_nAxeOrder)]) {
        // The negated comparison skips a NaN as well as a tiny step.
        if (!(std::abs(way[axis]) > SHORTEST_STEP)) continue;
        sglVec3f step;
        // The first axis that is really used goes half its way here and the other half at the end.
        // From (0,0,0) to (4,2,0) in order 0, the points are (0,0,0), (2,0,0), (2,2,0) and
        // (4,2,0).
        step[axis] = points.size() == 1 ? way[axis] / 2 : way[axis];
        points.push_back(points.back() + axes.VectorToLocal(step));
    }
    if (points.size() > 1) points.push_back(points.back() + (points[1] - from));
    return points;
}

std::int32_t CLitActorCurvePolylinePath::GetFreeModeLabel() const { return PATH_LABEL_FREE; }

void CLitActorCurvePolylinePath::AppendPathModifiers(CLitModifierList& list, bool all) {
    using Path = CLitActorCurvePolylinePath;
    static const auto properties = [] {
        LitPropertyTable<Path> table;
        table
            .Add(
                MakeChoicePrototype(
                    u"ActorCurvePath.Mode", {PATH_LABEL_MODE, 0, 40, LIT_PROP_ANIMATABLE},
                    {PATH_LABEL_FREE, PATH_LABEL_WORLD_AXES, PATH_LABEL_LOCAL_AXES}),
                [](Path& path) { return std::uint32_t(path.m_nMode); },
                [](Path& path, std::uint32_t mode) {
                    path.SetModeAndOrder(std::int32_t(mode), path.m_nAxeOrder);
                })
            .Adjust([](Path& path, CLitProperty& mode) {
                // Subclasses share this static table, so the name of the free mode is asked of the
                // path at hand.
                static_cast<CLitPropEnum&>(mode).AddItemById(LIT_PATH_FREE,
                                                             path.GetFreeModeLabel());
            });
        table
            .Add(
                MakeChoicePrototype(u"ActorCurvePath.AxeOrder",
                                    {PATH_LABEL_ORDER, 0, 41, LIT_PROP_ANIMATABLE},
                                    {11307, 11308, 11309, 11310, 11311, 11312}),
                [](Path& path) { return std::uint32_t(path.m_nAxeOrder); },
                [](Path& path, std::uint32_t order) {
                    path.SetModeAndOrder(path.m_nMode, std::int32_t(order));
                })
            .When([](Path& path) { return path.m_nMode != LIT_PATH_FREE; });
        return table;
    }();
    properties.Append(*this, list, all);
}

void CLitActorCurvePolylinePath::GetModifiers(CLitModifierList& list, bool all) {
    if (!all && !IsUpdateEnabled()) return;
    // Entries that the caller already had in the list keep their visibility.
    const std::size_t first = list.size();
    CLitActorCurvePolyline::GetModifiers(list, all);
    AppendPathModifiers(list, all);
    if (CLitAppInfo::Instance().IsAuthoringProduct()) return;
    for (std::size_t i = first; i < list.size(); ++i)
        list[i]->GetProperty()->SetVisible(false);
}

LitRef<CLitIModifier> CLitActorCurvePolylinePath::FindModifier(std::int32_t id, bool all) {
    // This searches the polyline's table, which has no path properties; other ids go on to
    // CLitActor.
    const LitRef<CLitIModifier> modifier = CLitActorCurvePolyline::FindModifier(id, all);
    if (!modifier) return CLitActor::FindModifier(id, all);
    if (!CLitAppInfo::Instance().IsAuthoringProduct()) modifier->GetProperty()->SetVisible(false);
    return modifier;
}
