#include "engine/measurements/base/LitFormerSizes.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/geometry/math/LitCurve.h"
#include "engine/geometry/math/LitIntersect.h"
#include "engine/geometry/measure/LitMeasure.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/optimize/LitOptimizer.h"
#include "engine/measurements/arcs/LitQuotationAngle.h"
#include "engine/measurements/arcs/LitQuotationArc.h"
#include "engine/measurements/arcs/LitQuotationDiameter.h"
#include "engine/measurements/distances/LitQuotationBetween.h"
#include "engine/measurements/distances/LitQuotationLinear.h"
#include "engine/measurements/distances/LitQuotationPlanes.h"
#include "engine/measurements/values/LitQuotationCoord.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitMissingContent.h"
#include "engine/selection/LitBranches.h"
#include "engine/storage/io/LitIOManager.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "sgl/geosets/LitUserDataGeoset.h"
#include "sgl/geosets/sglGeoSet.h"
#include "sgl/geosets/sglTriangleWalk.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numbers>
#include <optional>
#include <vector>

namespace {

/// In the coordinates of its part.
struct MeasuredEdge {
    bool m_bCircle;
    /// The middle and the axis of a circle; the start of a line, and where it runs.
    CLitAxis m_axis;
    /// Radius or length.
    float m_fSize;
    /// Of an arc, in radians, and where it begins and ends.
    /// @{
    float m_fSweep = 0;
    std::vector<sglVec3f> m_ends = {};
    /// @}
};

std::optional<MeasuredEdge> FindMeasuredArc(const CLitAnchor& start, const LitMeasuredArc& arc) {
    const std::optional<float> unit = GetScaleOfCircle(start);
    if (!unit || !(arc.m_fRadius * *unit > 0)) return {};
    MeasuredEdge edge{
        true,
        {start.PointToGlobal({arc.m_fRadius, 0, 0}), start.GetXAxis().cross(start.GetYAxis())},
        arc.m_fRadius * *unit};
    if (arc.m_bWholeCircle) return edge;
    edge.m_fSweep = arc.m_fSweep;
    edge.m_ends = {start.GetOrigin(), start.PointToGlobal(arc.GetPoint(arc.m_fSweep))};
    return edge;
}

std::optional<MeasuredEdge> FindMeasuredEdge(const CLitQuotation& measurement) {
    if (const auto* const arc = measurement.GetDrawableAs<CLitDrawQuotationArc>();
        arc && arc->GetArc() && measurement.FindAnchor(0))
        return FindMeasuredArc(*measurement.FindAnchor(0), *arc->GetArc());
    const auto* const circle = measurement.GetDrawableAs<CLitDrawQuotationCircle>();
    const auto* const line = measurement.GetDrawableAs<CLitDrawQuotationLinear>();
    const CLitAnchor* const anchor = measurement.FindAnchor(0);
    if (!anchor || !(circle || (line && line->m_bConstructionLine))) return {};
    // The anchor was as long as a unit when the size was taken.
    const std::optional<float> unit =
        circle ? GetScaleOfCircle(*anchor) : std::optional(anchor->GetXAxis().length());
    const float size = (circle ? circle->m_fRadius : line->m_fLength) * unit.value_or(0);
    if (!(size > 0)) return {};
    return MeasuredEdge{circle != nullptr,
                        {anchor->GetOrigin(), circle ? anchor->GetXAxis().cross(anchor->GetYAxis())
                                                     : anchor->GetXAxis()},
                        size};
}

/// How far points may be off for the way in which files hold them.
float GetRounding(const CLitVornic& core, const CLitActor& part) {
    const CLitIOManager* const io = core.GetIOManager();
    const CLitKUnitManager* const units = core.GetUnitManager();
    const float steps = io && io->GetIOCompressionBits() <= 8 ? 255 : 65535;
    float step = part.GetDrawablesBound().GetDiagonal() / steps;
    for (const auto& drawable : part.GetDrawables())
        if (const auto* data = dynamic_cast<const CLitUserDataGeoset*>(drawable->getUserData()))
            step = std::max(step, data->m_fRoundedTo);
    if (!io || !units || !io->GetIOReduceAccuracy()) return step;
    // That is a length in the world.
    const double accuracy = units->GetLengthUnit().ConvertBack(io->GetIOReduceAccuracyValue());
    return std::max(step, float(accuracy) / part.GetWorldFrame().GetXAxis().length());
}

/// Points of the geometry that lie on a measured edge, as far as they are needed to know it again.
class PointsOfEdge {
public:
    PointsOfEdge(const MeasuredEdge& edge, float rounding)
        : m_edge(edge),
          m_fRounding(rounding),
          m_fApart(std::max(2 * rounding, edge.m_fSize / 100)) {}

    void Add(const sglVec3f& point) {
        std::erase_if(m_missingEnds,
                      [&](const sglVec3f& end) { return end.distance(point) <= m_fRounding; });
        if (m_points.size() < GetNeededCount() && LiesOnEdge(point) &&
            std::ranges::none_of(
                m_points, [&](const sglVec3f& known) { return known.distance(point) <= m_fApart; }))
            m_points.push_back(point);
    }
    bool IsComplete() const { return m_points.size() == GetNeededCount() && m_missingEnds.empty(); }

private:
    std::size_t GetNeededCount() const { return m_edge.m_bCircle ? 3 : 2; }
    bool LiesOnEdge(const sglVec3f& point) const {
        const sglVec3f way = point - m_edge.m_axis.GetOrigin();
        const float along = way.dot(m_edge.m_axis.GetDirection());
        const float aside = (way - m_edge.m_axis.GetDirection() * along).length();
        if (m_edge.m_bCircle)
            return std::abs(along) <= m_fRounding &&
                   std::abs(aside - m_edge.m_fSize) <= m_fRounding;
        return aside <= m_fRounding &&
               std::min(std::abs(along), std::abs(along - m_edge.m_fSize)) <= m_fRounding;
    }

    const MeasuredEdge& m_edge;
    const float m_fRounding, m_fApart;
    std::vector<sglVec3f> m_points;
    std::vector<sglVec3f> m_missingEnds = m_edge.m_ends;
};

/// Whether the curve lies where the edge was, whatever its size.
bool LiesInPlace(const MeasuredEdge& edge, const CLitCurve& curve, float rounding) {
    constexpr float PARALLEL = 0.999f;
    const CLitFrame& frame = curve.GetFrame();
    const sglVec3f& direction = edge.m_axis.GetDirection();
    const auto* const line = dynamic_cast<const CLitLine*>(&curve);
    if (edge.m_bCircle)
        return dynamic_cast<const CLitArc*>(&curve) &&
               frame.GetOrigin().distance(edge.m_axis.GetOrigin()) <=
                   std::max(rounding, edge.m_fSize / 100) &&
               std::abs(frame.GetZAxis().dot(direction)) >= PARALLEL;
    if (!line) return false;
    const sglVec3f start = frame.GetOrigin(),
                   end = start + frame.GetXAxis() * float(line->GetLength());
    const auto [from, to] = std::minmax({(start - edge.m_axis.GetOrigin()).dot(direction),
                                         (end - edge.m_axis.GetOrigin()).dot(direction)});
    const double aside =
        std::max(edge.m_axis.SquaredDistanceTo(start), edge.m_axis.SquaredDistanceTo(end));
    return std::sqrt(aside) <= rounding && from < edge.m_fSize && to > 0;
}

/// Whether the curve has the size of the edge, wherever it lies.
bool HasSameSize(const MeasuredEdge& edge, const CLitCurve& curve, float rounding) {
    const auto* const arc = dynamic_cast<const CLitArc*>(&curve);
    const auto* const line = dynamic_cast<const CLitLine*>(&curve);
    if (!edge.m_bCircle)
        return line && std::abs(float(line->GetLength()) - edge.m_fSize) <= 2 * rounding;
    if (!arc) return false;
    // The flatter the arc, the less its points tell of its radius.
    const double rise = 1 - std::cos(std::min(arc->GetAngle(), std::numbers::pi) / 2);
    const double radius = arc->GetRadius(), reach = 2 * rounding / rise, tolerance = reach / radius;
    // Of a whole circle, any piece may have been measured.
    return std::abs(radius - edge.m_fSize) <= reach &&
           (edge.m_ends.empty() || std::abs(arc->GetAngle() - edge.m_fSweep) <= tolerance ||
            arc->GetAngle() >= 2 * std::numbers::pi - tolerance);
}

template <class Fits>
bool HasVertexThat(const CLitActor& part, Fits fits) {
    for (const auto& drawable : part.GetDrawables()) {
        const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get());
        if (!set || !set->getVertices().isUsable()) continue;
        for (std::size_t i = 0, count = geoset::CountVertices(*set); i < count; ++i)
            if (fits(set->getVertices().getPoint<float>(i))) return true;
    }
    return false;
}

template <class Curve>
std::vector<LitRef<const Curve>> FindCurves(CLitActor& part) {
    std::vector<LitRef<CLitObject>> features;
    part.GetRecognizedFeatures(features);
    std::vector<LitRef<const Curve>> curves;
    for (const LitRef<CLitObject>& feature : features)
        if (const auto* const curve = dynamic_cast<const Curve*>(feature.get()))
            curves.emplace_back(curve);
    return curves;
}

/// Edges of the part that have only moved have kept their size.
bool HasAnotherSize(CLitActor& part, const MeasuredEdge& edge, bool isOfPart, float rounding) {
    PointsOfEdge points(edge, rounding);
    const auto complete = [&](const sglVec3f& point) {
        points.Add(point);
        return points.IsComplete();
    };
    if (HasVertexThat(part, complete)) return false;
    bool isAnother = false, isKept = false;
    const auto curves = FindCurves<CLitCurve>(part);
    for (const auto& curve : curves) {
        // Circles are also measured through the middles of bores.
        if (dynamic_cast<const CLitArc*>(curve.get())) points.Add(curve->GetFrame().GetOrigin());
        const bool isInPlace = LiesInPlace(edge, *curve, rounding),
                   isSame = HasSameSize(edge, *curve, rounding);
        if (points.IsComplete() || (isInPlace && isSame)) return false;
        isAnother |= isInPlace;
        isKept |= isSame;
    }
    return isAnother || (isOfPart && !curves.empty() && !isKept);
}

bool HasVertex(const CLitActor& part, const sglVec3f& point, float rounding) {
    return HasVertexThat(
        part, [&](const sglVec3f& vertex) { return vertex.distance(point) <= rounding; });
}

sglVec3f FindNearestOnEdge(const CLitCurve& edge, const sglVec3f& point) {
    const sglVec3f local = edge.GetFrame().PointToLocal(point);
    if (const auto* const line = dynamic_cast<const CLitLine*>(&edge))
        return edge.GetFrame().PointToGlobal(
            {std::clamp(local.x, 0.0f, float(line->GetLength())), 0, 0});
    const auto& arc = dynamic_cast<const CLitArc&>(edge);
    constexpr double CIRCLE = 2 * std::numbers::pi;
    const double turn = std::atan2(local.y, local.x), angle = turn < 0 ? turn + CIRCLE : turn;
    const double beyond = angle - arc.GetAngle();
    const double nearest = beyond <= 0 ? angle : beyond < CIRCLE - angle ? arc.GetAngle() : 0;
    const sglVec3f foot =
        edge.GetFrame().PointToGlobal({float(arc.GetRadius() * std::cos(nearest)),
                                       float(arc.GetRadius() * std::sin(nearest)), 0});
    // Between its corners, a mesh lies within the circle.
    return foot.distance(point) <= arc.GetRadius() / 100 ? point : foot;
}

/// On the edges of the part; nothing if it has none.
std::optional<sglVec3f> FindNearestOnEdges(CLitActor& part, const sglVec3f& point) {
    std::optional<sglVec3f> nearest;
    for (const auto& edge : FindCurves<CLitCurve>(part)) {
        const sglVec3f foot = FindNearestOnEdge(*edge, point);
        if (!nearest || foot.distance(point) < nearest->distance(point)) nearest = foot;
    }
    return nearest;
}

/// Where the corner may be now that was at the point: at either end of the edge that ended there.
/// Nowhere if there is no such edge.
std::vector<sglVec3f> FindPresentCorners(CLitActor& part, const sglVec3f& point, float rounding) {
    std::vector<sglVec3f> ends;
    for (const auto& line : FindCurves<CLitLine>(part)) {
        const sglVec3f start = line->GetFrame().GetOrigin(), way = line->GetFrame().GetXAxis();
        if (CLitAxis(start, way).SquaredDistanceTo(point) <= rounding * rounding)
            ends.insert(ends.end(), {start, start + way * float(line->GetLength())});
    }
    return ends;
}

/// Of a circle around the point, or LIT_WITHIN_EDGE; 0 for corners and all else.
float FindRadiusAround(CLitActor& part, const sglVec3f& point, float rounding) {
    // The mesh has vertices within round edges, too.
    if (std::ranges::any_of(FindPresentCorners(part, point, rounding), [&](const sglVec3f& corner) {
            return corner.distance(point) <= rounding;
        }))
        return 0;
    for (const auto& arc : FindCurves<CLitArc>(part))
        if (arc->GetFrame().GetOrigin().distance(point) <= rounding) return float(arc->GetRadius());
    const std::optional<sglVec3f> onEdge = FindNearestOnEdges(part, point);
    return onEdge && onEdge->distance(point) <= rounding ? LIT_WITHIN_EDGE : 0;
}

/// The same for the centre of a circle: at the nearest one, or at another one on the same axis.
std::vector<sglVec3f> FindPresentCenters(CLitActor& part, const sglVec3f& point, float radius,
                                         float rounding) {
    // Not every mesh lets the circle be recognized.
    std::vector<sglVec3f> rim;
    const auto completeRim = [&](const sglVec3f& vertex) {
        const auto isNear = [&](const sglVec3f& other) {
            return other.distance(vertex) <= radius / 10;
        };
        if (std::abs(vertex.distance(point) - radius) <= rounding &&
            std::ranges::none_of(rim, isNear))
            rim.push_back(vertex);
        return rim.size() == 3;
    };
    if (HasVertexThat(part, completeRim)) return {point};
    std::vector<sglVec3f> centers;
    sglVec3f nearest = point;
    float distance = std::numeric_limits<float>::max();
    for (const auto& arc : FindCurves<CLitArc>(part)) {
        const sglVec3f center = arc->GetFrame().GetOrigin();
        const float apart = center.distance(point);
        if (apart <= rounding) return {point};
        if (CLitAxis(center, arc->GetFrame().GetZAxis()).SquaredDistanceTo(point) <=
            rounding * rounding)
            centers.push_back(center);
        if (apart >= distance) continue;
        distance = apart;
        nearest = center;
    }
    centers.push_back(nearest);
    return centers;
}

/// Whether corners of the part span the plane.
bool HasFace(const CLitActor& part, const CLitAxis& normal, float rounding) {
    std::vector<sglVec3f> corners;
    return HasVertexThat(part, [&](const sglVec3f& point) {
        if (std::abs((point - normal.GetOrigin()).dot(normal.GetDirection())) > rounding)
            return false;
        const double apart =
            corners.empty() ? std::numeric_limits<double>::max()
            : corners.size() == 1
                ? corners[0].distance(point)
                : std::sqrt(CLitAxis(corners[0], corners[1] - corners[0]).SquaredDistanceTo(point));
        if (apart > 2 * rounding) corners.push_back(point);
        return corners.size() == 3;
    });
}

/// The next face of the part before or behind the one whose normal that was.
CLitIntersectResult FindNextFace(const CLitActor& part, const CLitAxis& normal) {
    std::vector<sglDrawable*> drawables;
    for (const auto& drawable : part.GetDrawables())
        drawables.push_back(drawable.get());
    CLitIntersectResult met;
    CLitIntersect::IntersectDrawables(drawables, normal, normal.GetOrigin(), met, 0, false);
    return met;
}

CLitActor* FindPart(const CLitAnchor* anchor) {
    return anchor ? dynamic_cast<CLitActor*>(anchor->GetOwner()) : nullptr;
}

CLitAxis GetNormal(const CLitAnchor& anchor) {
    return {anchor.GetOrigin(), anchor.GetXAxis().cross(anchor.GetYAxis())};
}

/// Anchors stay where they were put, also when the corner, centre, edge or face there has moved. In
/// the world.
struct MeasuredPlace {
    sglVec3f m_former;
    /// Where it may be now; empty if nobody knows.
    std::vector<sglVec3f> m_present;
    float m_fTolerance;

    bool HasMoved() const {
        return std::ranges::none_of(m_present, [&](const sglVec3f& place) {
            return place.distance(m_former) <= m_fTolerance;
        });
    }
};

bool IsFace(const CLitQuotation& measurement, std::int32_t id) {
    const auto* const between = measurement.GetDrawableAs<CLitDrawQuotationBetween>();
    return between && between->GetKind(std::size_t(id)) == LitAnchored::PLANE;
}

/// Of the face that was measured with the anchor, in the coordinates of its part; 0 for points that
/// lay on none.
sglVec3f GetFaceNormal(const CLitQuotation& measurement, std::int32_t id) {
    if (IsFace(measurement, id)) return GetNormal(*measurement.FindAnchor(id)).GetDirection();
    const auto* const distance = dynamic_cast<const CLitQuotationPlanePoint*>(&measurement);
    return distance && id == 1 ? distance->m_vFace : sglVec3f();
}

/// Of an anchor that was at the point of its part.
std::vector<sglVec3f> FindPresentPoints(const CLitVornic& core, const CLitQuotation& measurement,
                                        std::int32_t id, const sglVec3f& point) {
    const CLitAnchor& anchor = *measurement.FindAnchor(id);
    CLitActor& part = *FindPart(&anchor);
    if (!part.IsMesh()) return {point};
    const float rounding = GetRounding(core, part), radius = measurement.m_radii[id];
    if (const sglVec3f direction = GetFaceNormal(measurement, id); direction != sglVec3f()) {
        const CLitAxis normal(point, direction);
        if (HasFace(part, normal, rounding)) return {point};
        const CLitIntersectResult met = FindNextFace(part, normal);
        return {met.m_bHit ? met.m_vSurfacePoint : point};
    }
    if (radius > 0) return FindPresentCenters(part, point, radius, rounding);
    if (HasVertex(part, point, rounding)) return {point};
    if (radius < 0) return {FindNearestOnEdges(part, point).value_or(point)};
    return FindPresentCorners(part, point, rounding);
}

/// Nothing without a part.
std::optional<MeasuredPlace> FindPlace(const CLitVornic& core, const CLitQuotation& measurement,
                                       std::int32_t id) {
    const CLitAnchor* const anchor = measurement.FindAnchor(id);
    const CLitActor* const part = FindPart(anchor);
    if (!part) return {};
    const CLitFrame& frame = part->GetWorldFrame();
    MeasuredPlace place{frame.PointToGlobal(anchor->GetOrigin()),
                        FindPresentPoints(core, measurement, id, anchor->GetOrigin()),
                        2 * GetRounding(core, *part) * frame.GetXAxis().length()};
    for (sglVec3f& point : place.m_present)
        point = frame.PointToGlobal(point);
    // Distances from a face or an edge can also go to points that never were corners.
    if (place.m_present.empty() && measurement.GetDrawableAs<CLitDrawQuotationBetween>())
        place.m_present = {place.m_former};
    return place;
}

/// What was moved together has kept its distances: points that have left their places may also have
/// gone the way of another one.
void AddCommonWays(const CLitVornic& core, const CLitQuotation& measurement,
                   std::vector<MeasuredPlace>& places) {
    const std::vector<MeasuredPlace> found = places;
    for (std::size_t i = 0; i < places.size(); ++i) {
        const auto id = std::int32_t(i);
        if (!found[i].HasMoved() || IsFace(measurement, id)) continue;
        const CLitFrame& frame = FindPart(measurement.FindAnchor(id))->GetWorldFrame();
        for (const MeasuredPlace& other : found)
            for (const sglVec3f& place : other.m_present) {
                const sglVec3f moved = found[i].m_former + place - other.m_former;
                for (const sglVec3f& point :
                     FindPresentPoints(core, measurement, id, frame.PointToLocal(moved)))
                    places[i].m_present.push_back(frame.PointToGlobal(point));
            }
    }
}

/// Whether the reading is another one, wherever the measured points may be now. It is a length, and
/// takes the points of the anchors, which count from 0, in the world.
template <class Read>
bool HasAnotherReading(const CLitVornic& core, const CLitQuotation& measurement, std::int32_t count,
                       Read read) {
    std::vector<MeasuredPlace> places;
    std::vector<sglVec3f> points;
    float tolerance = 0;
    for (std::int32_t id = 0; id < count; ++id) {
        const std::optional<MeasuredPlace> place = FindPlace(core, measurement, id);
        if (!place) return false;
        places.push_back(*place);
        points.push_back(place->m_former);
        tolerance += place->m_fTolerance;
    }
    const float former = read(points);
    const auto isKept = [&](const auto& self, std::size_t i) -> bool {
        if (i == places.size()) return std::abs(read(points) - former) <= tolerance;
        return std::ranges::any_of(places[i].m_present, [&](const sglVec3f& point) {
            points[i] = point;
            return self(self, i + 1);
        });
    };
    if (isKept(isKept, 0)) return false;
    AddCommonWays(core, measurement, places);
    return std::ranges::none_of(
               places, [](const MeasuredPlace& place) { return place.m_present.empty(); }) &&
           !isKept(isKept, 0);
}

bool IsAngleOfCornersElsewhere(const CLitVornic& core, const CLitQuotation& measurement) {
    const CLitAnchor* const anchors[] = {measurement.FindAnchor(0), measurement.FindAnchor(1),
                                         measurement.FindAnchor(2)};
    if (std::ranges::find(anchors, nullptr) != std::end(anchors)) return false;
    const sglVec3f vertex = anchors[0]->GetWorldFrame().GetOrigin();
    // Rounding turns the shorter arm more.
    const float arm = std::min(vertex.distance(anchors[1]->GetWorldFrame().GetOrigin()),
                               vertex.distance(anchors[2]->GetWorldFrame().GetOrigin()));
    return HasAnotherReading(core, measurement, 3, [&](const auto& points) {
        return arm * float(LitAngle{points[0], points[1], points[2]}.GetValue());
    });
}

/// Whether the features have another distance where they are now.
bool AreFeaturesElsewhere(const CLitVornic& core, const CLitQuotation& measurement,
                          const CLitDrawQuotationBetween& drawable) {
    const LitRef<CLitDrawQuotationBetween> present = LitClone(drawable);
    return HasAnotherReading(core, measurement, 2, [&](const auto& points) {
        for (const int i : {0, 1}) {
            const CLitFrame& frame = measurement.GetWorldFrame();
            const sglVec3f former = measurement.FindAnchor(i)->GetWorldFrame().GetOrigin();
            present->m_frames[i].SetOrigin(drawable.m_frames[i].GetOrigin() +
                                           frame.PointToLocal(points[i]) -
                                           frame.PointToLocal(former));
        }
        const CLitDrawQuotation& label = *present;
        return label.GetSpan().value_or(LitSpan()).GetLength();
    });
}

/// The least height of a triangle with these sides.
float GetAltitude(const sglVec3f& u, const sglVec3f& v) {
    return u.cross(v).length() / std::max({u.length(), v.length(), u.distance(v)});
}

/// Whether the part has a face across the direction, wherever it lies.
bool HasFaceAcross(const CLitActor& part, const sglVec3f& direction, float rounding) {
    // Smaller triangles may lie anyhow.
    const float least = 50 * rounding;
    bool isFound = false;
    for (const auto& drawable : part.GetDrawables()) {
        const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get());
        if (!set || !set->isValid()) continue;
        const sglGeoTopology topology = set->getTopology();
        const auto at = [&](std::size_t corner) {
            return set->getVertices().getPoint<float>(
                topology.vertexIndices ? (*topology.vertexIndices)[corner] : corner);
        };
        sglVisitTriangles(set->getPrimitiveMode(), set->getNumPrimitives(), topology.lengths,
                          [&](std::size_t a, std::size_t b, std::size_t c) {
                              const sglVec3f u = at(b) - at(a), v = at(c) - at(a);
                              isFound |= std::abs(u.dot(direction)) <= 2 * rounding &&
                                         std::abs(v.dot(direction)) <= 2 * rounding &&
                                         GetAltitude(u, v) > least;
                          });
    }
    return isFound;
}

/// Whether the faces meet in an edge of the part.
bool HasEdgeBetween(const CLitActor& part, const CLitAxis& first, const CLitAxis& second,
                    float rounding) {
    std::optional<sglVec3f> end;
    return HasVertexThat(part, [&](const sglVec3f& point) {
        for (const CLitAxis& normal : {first, second})
            if (std::abs((point - normal.GetOrigin()).dot(normal.GetDirection())) > rounding)
                return false;
        if (!end) end = point;
        return end->distance(point) > 2 * rounding;
    });
}

/// Of a face, in the world.
struct MeasuredDirection {
    sglVec3f m_former, m_present;
    /// In radians.
    float m_fTolerance = 0;
};

std::optional<MeasuredDirection> FindDirection(const CLitVornic& core,
                                               const CLitQuotation& measurement, std::int32_t id) {
    const CLitAnchor* const anchor = measurement.FindAnchor(id);
    const CLitActor* const part = FindPart(anchor);
    if (!part || !part->IsMesh()) return {};
    const auto toWorld = [&](const sglVec3f& normal) {
        CLitFrame face;
        face.SetFromOriginAndZAxis({}, normal);
        face.ApplyMatrix(part->GetWorldFrame().GetMatrix());
        return face.GetXAxis().cross(face.GetYAxis()).normalized();
    };
    const float rounding = GetRounding(core, *part);
    const CLitAxis normal = GetNormal(*anchor);
    const sglVec3f former = toWorld(normal.GetDirection());
    if (HasFace(*part, normal, rounding)) return MeasuredDirection{former, former};
    const CLitIntersectResult met = FindNextFace(*part, normal);
    // A face that has only moved is still across the direction, but not the one that comes next
    // there. One that was turned around an edge has kept that.
    if (!met.m_bHit ||
        (!HasEdgeBetween(*part, normal, {met.m_vSurfacePoint, met.m_vNormal}, rounding) &&
         HasFaceAcross(*part, normal.GetDirection(), rounding)))
        return MeasuredDirection{former, former};
    const auto& [a, b, c] = met.m_vTriangle;
    return MeasuredDirection{former, toWorld(met.m_vNormal),
                             2 * rounding / GetAltitude(b - a, c - a)};
}

bool AreFacesTurned(const CLitVornic& core, const CLitQuotation& measurement) {
    const auto first = FindDirection(core, measurement, 0),
               second = FindDirection(core, measurement, 1);
    if (!first || !second) return false;
    // Faces have normals on either side.
    const auto measure = [](const sglVec3f& a, const sglVec3f& b) {
        return LitAngle{{}, a, a.dot(b) < 0 ? -b : b}.GetValue();
    };
    constexpr float LEAST = 1e-4f;
    return std::abs(measure(first->m_former, second->m_former) -
                    measure(first->m_present, second->m_present)) >
           LEAST + first->m_fTolerance + second->m_fTolerance;
}

bool IsCornerElsewhere(const CLitVornic& core, const CLitQuotationCoord& coordinates) {
    const CLitAnchor* const anchor = coordinates.FindAnchor(LIT_ANCHOR_TARGET);
    const std::optional<MeasuredPlace> place = FindPlace(core, coordinates, LIT_ANCHOR_TARGET);
    // The label may have been pulled to another point.
    return place && coordinates.m_vCorner != sglVec3f() &&
           anchor->GetOrigin().distance(coordinates.m_vCorner) <= place->m_fTolerance &&
           !place->m_present.empty() && place->HasMoved();
}

/// In the frame, which lies in the coordinates of the part, or in the world for all parts in a
/// group at rest; empty while some are missing. `rounding` is how far it may be off.
CLitBBox FindBoxAtRest(const CLitVornic& core, CLitAssyGroup& measured, const CLitFrame& frame,
                       float& rounding) {
    std::vector<CLitActor*> parts;
    CollectBranchActors(&measured, parts, false);
    std::erase_if(parts, [](const CLitActor* part) { return !part->IsMesh(); });
    CLitBBox box;
    rounding = 0;
    if (LitHasMissingContent(measured)) return box;
    for (const CLitActor* const part : parts) {
        if (part->GetDrawables().empty()) return CLitBBox();
        CLitFrame place = part == &measured ? CLitFrame() : part->GetWorldFrameAtRest();
        place.ApplyMatrix(frame.GetInverseMatrix());
        box.Merge(CLitOptimizer::GetListBound(part->GetDrawables(), place.GetMatrix()));
        rounding = std::max(rounding, GetRounding(core, *part) * place.GetXAxis().length());
    }
    return box;
}

bool ShowsFormerSize(const CLitVornic& core, const CLitQuotation& measurement) {
    if (const auto* const coordinates = dynamic_cast<const CLitQuotationCoord*>(&measurement))
        return IsCornerElsewhere(core, *coordinates);
    if (const auto* const distance = measurement.GetDrawableAs<CLitDrawQuotationBetweenPoints>();
        distance && distance->m_bOfBox)
        return HasBoxAnotherSize(core, measurement);
    const auto* const drawable = measurement.GetDrawableAs<CLitDrawQuotation>();
    if (!drawable || !drawable->m_bBetweenCorners) return false;
    if (dynamic_cast<const CLitDrawQuotationBetweenPoints*>(drawable))
        return HasAnotherReading(core, measurement, 2,
                                 [](const auto& points) { return points[0].distance(points[1]); });
    if (dynamic_cast<const CLitDrawQuotationAngle*>(drawable))
        return IsAngleOfCornersElsewhere(core, measurement);
    if (const auto* const between = dynamic_cast<const CLitDrawQuotationBetween*>(drawable))
        return IsFace(measurement, 1) && between->IsAngle()
                   ? AreFacesTurned(core, measurement)
                   : AreFeaturesElsewhere(core, measurement, *between);
    const std::optional<MeasuredEdge> edge = FindMeasuredEdge(measurement);
    CLitActor* const part = edge ? FindPart(measurement.FindAnchor(0)) : nullptr;
    return part && part->IsMesh() &&
           HasAnotherSize(*part, *edge, measurement.m_radii[0] != 0, GetRounding(core, *part));
}

} // namespace

bool HasBoxAnotherSize(const CLitVornic& core, const CLitQuotation& dimension) {
    const CLitAnchor *const from = dimension.FindAnchor(0), *const to = dimension.FindAnchor(1);
    if (!from || !to || LacksOwner(*from) || to->GetOwner() != from->GetOwner()) return false;
    auto* const owner = dynamic_cast<CLitKAssyGroup*>(from->GetOwner());
    CLitAssyGroup* const measured = owner ? owner : core.GetSceneManager()->GetAssyRoot();
    const bool isPart = owner && owner->IsMesh();
    // Around a group, the box has the axes that the world had then; its anchors have kept them.
    CLitFrame frame = isPart ? CLitFrame() : CLitFrame(*from);
    const sglVec3f way = frame.VectorToLocal(to->GetOrigin() - from->GetOrigin());
    if (owner && !isPart) frame.ApplyMatrix(owner->GetWorldFrameAtRest().GetMatrix());
    float tolerance = 0;
    const CLitBBox box = FindBoxAtRest(core, *measured, frame, tolerance);
    tolerance *= 2;
    return !box.isEmpty() && std::ranges::any_of(std::array{0, 1, 2}, [&](int axis) {
        const float length = std::abs(way[axis]);
        return length > tolerance && std::abs(length - box.GetSize()[axis]) > tolerance;
    });
}

/// Of what was measured between points or faces.
static std::vector<std::int32_t> ListMeasuredAnchors(const CLitQuotation& measurement) {
    if (dynamic_cast<const CLitQuotationCoord*>(&measurement)) return {LIT_ANCHOR_TARGET};
    if (measurement.GetDrawableAs<CLitDrawQuotationAngle>()) return {0, 1, 2};
    const bool isDistance = measurement.GetDrawableAs<CLitDrawQuotationBetweenPoints>() ||
                            measurement.GetDrawableAs<CLitDrawQuotationBetween>();
    return isDistance ? std::vector<std::int32_t>{0, 1} : std::vector<std::int32_t>();
}

/// As CLitQuotation::m_radii has it.
static float FindMeasuredRadius(const CLitVornic& core, const CLitQuotation& measurement,
                                std::int32_t id) {
    const CLitAnchor* const anchor = measurement.FindAnchor(id);
    CLitActor* const part = FindPart(anchor);
    if (!part || !part->IsMesh() || IsFace(measurement, id)) return 0;
    return FindRadiusAround(*part, anchor->GetOrigin(), GetRounding(core, *part));
}

/// Of the face parallel to the plane on which the point lies; 0 if there is none, or a corner.
static sglVec3f FindParallelFace(const CLitVornic& core, const CLitQuotationPlanePoint& distance) {
    const CLitAnchor *const plane = distance.FindAnchor(0), *const point = distance.FindAnchor(1);
    const CLitActor* const part = FindPart(point);
    if (!plane || !part || !part->IsMesh() || distance.m_radii[1] > 0) return {};
    const float rounding = GetRounding(core, *part);
    if (HasVertex(*part, point->GetOrigin(), rounding)) return {};
    CLitFrame face = plane->GetWorldFrame();
    face.ApplyMatrix(part->GetWorldFrame().GetInverseMatrix());
    const sglVec3f normal = face.GetXAxis().cross(face.GetYAxis()).normalized();
    return HasFace(*part, {point->GetOrigin(), normal}, rounding) ? normal : sglVec3f();
}

/// Whether the part has what was measured there: of a cut, only what lies on an edge. Distances
/// from a face or an edge can also go to any other point.
static bool IsOfPart(const CLitVornic& core, const CLitQuotation& measurement, std::int32_t id) {
    const CLitAnchor* const anchor = measurement.FindAnchor(id);
    const CLitActor* const part = FindPart(anchor);
    if (!part) return false;
    if (measurement.GetDrawableAs<CLitDrawQuotationBetween>())
        return !FindPlace(core, measurement, id)->HasMoved();
    return part->IsMesh() && (measurement.m_radii[id] != 0 ||
                              HasVertex(*part, anchor->GetOrigin(), GetRounding(core, *part)));
}

/// Not a circle through some points of the part.
static bool IsEdgeOfPart(const CLitVornic& core, const CLitQuotation& measurement) {
    const std::optional<MeasuredEdge> edge = FindMeasuredEdge(measurement);
    CLitActor* const part = edge ? FindPart(measurement.FindAnchor(0)) : nullptr;
    if (!part || !part->IsMesh()) return false;
    const float rounding = GetRounding(core, *part);
    return std::ranges::any_of(FindCurves<CLitCurve>(*part), [&](const auto& curve) {
        return LiesInPlace(*edge, *curve, rounding) && HasSameSize(*edge, *curve, rounding);
    });
}

void NoteWhatWasMeasured(const CLitVornic& core, CLitQuotation& measurement) {
    const std::vector<std::int32_t> ids = ListMeasuredAnchors(measurement);
    const auto isUnknown = [&](QStringView key) {
        return !measurement.HasNeutralProperty(CLitPropIDServer::Instance().GetID(key));
    };
    const auto keep = [&](QStringView key) {
        if (!measurement.GetNeutralSet()) return;
        const std::int32_t id = CLitPropIDServer::Instance().GetID(key);
        measurement.AddNeutralProperty(id);
        // Labels have keys also for what nobody changes.
        if (measurement.GetTrack(id)) core.GetKeyframer()->RemoveTrack(&measurement, id);
    };
    auto* const coordinates = dynamic_cast<CLitQuotationCoord*>(&measurement);
    auto* const drawable = measurement.GetDrawableAs<CLitDrawQuotation>();
    // The part may have changed since.
    const bool isNoted = coordinates ? coordinates->m_vCorner != sglVec3f()
                                     : drawable && drawable->m_bBetweenCorners;
    if (!isNoted) {
        for (const std::int32_t id : ids)
            measurement.m_radii[id] = FindMeasuredRadius(core, measurement, id);
        if (measurement.m_radii != sglVec3f()) keep(u"Quotation.Radii");
    }
    if (isUnknown(u"Quotation.Radii") && IsEdgeOfPart(core, measurement)) {
        measurement.m_radii[0] = LIT_WITHIN_EDGE;
        keep(u"Quotation.Radii");
    }
    if (auto* const distance = dynamic_cast<CLitQuotationPlanePoint*>(&measurement);
        distance && isUnknown(u"Quotation.Face")) {
        distance->m_vFace = FindParallelFace(core, *distance);
        if (distance->m_vFace != sglVec3f()) keep(u"Quotation.Face");
    }
    const auto isOfParts = [&] {
        return std::ranges::all_of(
            ids, [&](std::int32_t id) { return IsOfPart(core, measurement, id); });
    };
    if (coordinates && isUnknown(u"Quotation.Corner") && isOfParts()) {
        coordinates->m_vCorner = coordinates->FindAnchor(LIT_ANCHOR_TARGET)->GetOrigin();
        keep(u"Quotation.Corner");
    }
    if (drawable && !isNoted && !ids.empty() && isOfParts()) {
        drawable->m_bBetweenCorners = true;
        keep(u"Quotation.Corners");
    }
}

QStringList FindFormerSizes(const CLitVornic& core, const std::vector<CLitActor*>& actors) {
    QStringList readings;
    for (CLitActor* const actor : actors) {
        auto* const measurement = dynamic_cast<CLitQuotation*>(actor);
        if (!measurement) continue;
        NoteWhatWasMeasured(core, *measurement);
        if (!ShowsFormerSize(core, *measurement)) continue;
        QString value = measurement->GetStudioValue()->GetValue();
        readings << measurement->GetDisplayName() + QStringLiteral(": ") +
                        value.replace(u'\n', u' ');
    }
    return readings;
}
