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
#include "engine/measurements/distances/LitQuotationCircles.h"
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

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <numeric>
#include <optional>
#include <set>
#include <vector>

namespace {

/// In the coordinates of its part.
struct MeasuredCircle {
    CLitAxis m_axis;
    float m_fRadius;
    /// Of an arc, in radians, and where it begins and ends.
    /// @{
    float m_fSweep = 0;
    std::vector<sglVec3f> m_ends = {};
    /// @}
};

std::optional<MeasuredCircle> FindMeasuredCircle(const CLitQuotation& measurement) {
    const auto* const measured = measurement.GetDrawableAs<CLitDrawQuotationArc>();
    const auto* const circle = measurement.GetDrawableAs<CLitDrawQuotationCircle>();
    const CLitAnchor* const anchor = measurement.FindAnchor(0);
    if (!anchor || !(circle || (measured && measured->GetArc()))) return {};
    // The anchor was as long as a unit when the size was taken.
    const float unit = GetScaleOfCircle(*anchor).value_or(0);
    const sglVec3f normal = anchor->GetXAxis().cross(anchor->GetYAxis());
    if (!(unit > 0)) return {};
    if (circle) return MeasuredCircle{{anchor->GetOrigin(), normal}, circle->m_fRadius * unit};
    const LitMeasuredArc& arc = *measured->GetArc();
    MeasuredCircle found{{anchor->PointToGlobal({arc.m_fRadius, 0, 0}), normal},
                         arc.m_fRadius * unit};
    if (arc.m_bWholeCircle) return found;
    found.m_fSweep = arc.m_fSweep;
    found.m_ends = {anchor->GetOrigin(), anchor->PointToGlobal(arc.GetPoint(arc.m_fSweep))};
    return found;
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

bool IsConcentric(const MeasuredCircle& circle, const CLitArc& arc, float rounding) {
    constexpr float PARALLEL = 0.999f;
    return arc.GetFrame().GetOrigin().distance(circle.m_axis.GetOrigin()) <=
               std::max(rounding, circle.m_fRadius / 100) &&
           std::abs(arc.GetFrame().GetZAxis().dot(circle.m_axis.GetDirection())) >= PARALLEL;
}

bool HasSameSize(const MeasuredCircle& circle, const CLitArc& arc, float rounding) {
    // The flatter the arc, the less its points tell of its radius.
    const double rise = 1 - std::cos(std::min(arc.GetAngle(), std::numbers::pi) / 2);
    const double radius = arc.GetRadius(), reach = 2 * rounding / rise, tolerance = reach / radius;
    // Of a whole circle, any piece may have been measured.
    return std::abs(radius - circle.m_fRadius) <= reach &&
           (circle.m_ends.empty() || std::abs(arc.GetAngle() - circle.m_fSweep) <= tolerance ||
            arc.GetAngle() >= 2 * std::numbers::pi - tolerance);
}

/// Circles are also measured through other points, such as the middles of bores.
bool HasPointsOn(CLitActor& part, const MeasuredCircle& circle, float rounding) {
    std::vector<sglVec3f> found, missingEnds = circle.m_ends;
    const float apart = std::max(2 * rounding, circle.m_fRadius / 100);
    const auto complete = [&](const sglVec3f& point) {
        const auto isNear = [&](float reach) {
            return
                [&point, reach](const sglVec3f& other) { return other.distance(point) <= reach; };
        };
        std::erase_if(missingEnds, isNear(rounding));
        const sglVec3f way = point - circle.m_axis.GetOrigin();
        if (std::abs(way.dot(circle.m_axis.GetDirection())) <= rounding &&
            std::abs(way.length() - circle.m_fRadius) <= rounding &&
            std::ranges::none_of(found, isNear(apart)))
            found.push_back(point);
        return found.size() >= 3 && missingEnds.empty();
    };
    return HasVertexThat(part, complete) ||
           std::ranges::any_of(FindCurves<CLitArc>(part), [&](const auto& arc) {
               return complete(arc->GetFrame().GetOrigin());
           });
}

/// Edges of the part that have only moved have kept their size.
bool HasAnotherSize(CLitActor& part, const MeasuredCircle& circle, bool isEdge, float rounding) {
    if (HasPointsOn(part, circle, rounding)) return false;
    bool isAnother = false, isKept = false;
    for (const auto& arc : FindCurves<CLitArc>(part)) {
        const bool isInPlace = IsConcentric(circle, *arc, rounding),
                   isSame = HasSameSize(circle, *arc, rounding);
        if (isInPlace && isSame) return false;
        isAnother |= isInPlace;
        isKept |= isSame;
    }
    return isAnother || (isEdge && !isKept);
}

/// At the point, or around it if a radius is given: not every mesh lets a circle be recognized.
bool HasVertices(const CLitActor& part, const sglVec3f& point, float radius, float rounding) {
    std::vector<sglVec3f> rim;
    return HasVertexThat(part, [&](const sglVec3f& vertex) {
        const auto isNear = [&](const sglVec3f& other) {
            return other.distance(vertex) <= radius / 10;
        };
        if (std::abs(vertex.distance(point) - radius) <= rounding &&
            std::ranges::none_of(rim, isNear))
            rim.push_back(vertex);
        return rim.size() == (radius > 0 ? 3 : 1);
    });
}

/// Of at least one.
sglVec3f GetNearest(const std::vector<sglVec3f>& places, const sglVec3f& point) {
    return *std::ranges::min_element(places, {},
                                     [&](const sglVec3f& place) { return place.distance(point); });
}

/// Of a line; an arc has none.
std::vector<sglVec3f> GetEnds(const CLitCurve& edge) {
    const auto* const line = dynamic_cast<const CLitLine*>(&edge);
    const CLitFrame& frame = edge.GetFrame();
    if (!line) return {};
    return {frame.GetOrigin(), frame.PointToGlobal({float(line->GetLength()), 0, 0})};
}

/// Next to the point on the edge, or on the round face that the edge ends.
sglVec3f FindNearestOnEdge(const CLitCurve& edge, const sglVec3f& point, bool onFace = false) {
    const sglVec3f local = edge.GetFrame().PointToLocal(point);
    if (const auto* const line = dynamic_cast<const CLitLine*>(&edge))
        return edge.GetFrame().PointToGlobal(
            {std::clamp(local.x, 0.0f, float(line->GetLength())), 0, 0});
    const auto& arc = dynamic_cast<const CLitArc&>(edge);
    constexpr double CIRCLE = 2 * std::numbers::pi;
    const double turn = std::atan2(local.y, local.x), angle = turn < 0 ? turn + CIRCLE : turn;
    const double beyond = angle - arc.GetAngle();
    const double nearest = beyond <= 0 ? angle : beyond < CIRCLE - angle ? arc.GetAngle() : 0;
    const sglVec3f foot = edge.GetFrame().PointToGlobal({float(arc.GetRadius() * std::cos(nearest)),
                                                         float(arc.GetRadius() * std::sin(nearest)),
                                                         onFace ? local.z : 0});
    // Between its corners, a mesh lies within the circle.
    return foot.distance(point) <= arc.GetRadius() / 100 ? point : foot;
}

/// Where the part has points of the kind, which is as CLitQuotation::m_radii has it; on its edges
/// and round faces only the one next to the point.
std::vector<sglVec3f> FindPointsLike(CLitActor& part, const sglVec3f& point, float kind) {
    std::vector<sglVec3f> found;
    for (const auto& curve : FindCurves<CLitCurve>(part)) {
        const bool isArc = dynamic_cast<const CLitArc*>(curve.get());
        if (kind == LIT_AT_CORNER)
            std::ranges::copy(GetEnds(*curve), std::back_inserter(found));
        else if (kind > 0 && isArc)
            found.push_back(curve->GetFrame().GetOrigin());
        else if (kind == LIT_WITHIN_EDGE || (kind == LIT_ON_ROUND_FACE && isArc))
            found.push_back(FindNearestOnEdge(*curve, point, kind == LIT_ON_ROUND_FACE));
    }
    const bool isNext = kind == LIT_WITHIN_EDGE || kind == LIT_ON_ROUND_FACE;
    return isNext && !found.empty() ? std::vector{GetNearest(found, point)} : found;
}

/// 0 if the part has nothing at the point.
float FindKind(CLitActor& part, const sglVec3f& point, float rounding) {
    const auto isAt = [&](const sglVec3f& place) { return place.distance(point) <= rounding; };
    const auto isOfKind = [&](float kind) {
        return std::ranges::any_of(FindPointsLike(part, point, kind), isAt);
    };
    if (isOfKind(LIT_AT_CORNER)) return LIT_AT_CORNER;
    for (const auto& arc : FindCurves<CLitArc>(part))
        if (isAt(arc->GetFrame().GetOrigin())) return float(arc->GetRadius());
    return isOfKind(LIT_WITHIN_EDGE)     ? LIT_WITHIN_EDGE
           : isOfKind(LIT_ON_ROUND_FACE) ? LIT_ON_ROUND_FACE
                                         : 0;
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

/// Of what was measured between points or faces.
std::vector<std::int32_t> ListMeasuredAnchors(const CLitQuotation& measurement) {
    if (dynamic_cast<const CLitQuotationCoord*>(&measurement)) return {LIT_ANCHOR_TARGET};
    if (measurement.GetDrawableAs<CLitDrawQuotationAngle>()) return {0, 1, 2};
    const bool isDistance = measurement.GetDrawableAs<CLitDrawQuotationBetweenPoints>() ||
                            measurement.GetDrawableAs<CLitDrawQuotationBetween>();
    return isDistance ? std::vector<std::int32_t>{0, 1} : std::vector<std::int32_t>();
}

bool IsFace(const CLitQuotation& measurement, std::int32_t id) {
    const auto* const between = measurement.GetDrawableAs<CLitDrawQuotationBetween>();
    return between && between->GetKind(std::size_t(id)) == LitAnchored::PLANE;
}

/// What a measurement was taken at: a corner, a centre, an edge or a face of a part, which may have
/// it elsewhere now. In the world, but for the part's own directions.
class MeasuredPoint {
public:
    /// Takes a point of the part's coordinates. The kind is as CLitQuotation::m_radii has it.
    MeasuredPoint(const CLitVornic& core, CLitActor* part, const sglVec3f& point, float kind)
        : m_part(part) {
        if (!part) return;
        m_place = part->GetWorldFrame().PointToGlobal(point);
        m_fRounding = GetRounding(core, *part);
        if (part->IsMesh()) m_fKind = kind;
    }
    MeasuredPoint(const CLitVornic& core, const CLitQuotation& measurement, std::int32_t id)
        : MeasuredPoint(core, FindPart(measurement.FindAnchor(id)),
                        measurement.FindAnchor(id) ? measurement.FindAnchor(id)->GetOrigin()
                                                   : sglVec3f(),
                        measurement.m_radii[id]) {
        const auto* const distance = dynamic_cast<const CLitQuotationPlanePoint*>(&measurement);
        const auto* const between = measurement.GetDrawableAs<CLitDrawQuotationBetween>();
        if (!m_part || !m_part->IsMesh() || !between) return;
        if (IsFace(measurement, id))
            m_normal = GetNormal(*measurement.FindAnchor(id)).GetDirection();
        else if (distance)
            m_normal = distance->m_vFace;
        if (dynamic_cast<const CLitDrawQuotationBetweenCentres*>(between)) return;
        const CLitFrame& first = between->m_frames[0];
        const bool isLine = between->GetKind(0) == LitAnchored::LINE;
        m_bOnlyAlong = between->GetKind(0) == LitAnchored::PLANE;
        m_axis = measurement.GetWorldFrame()
                     .VectorToGlobal(isLine ? first.GetXAxis() : first.GetZAxis())
                     .normalized();
    }

    bool HasPart() const { return m_part; }
    /// Nobody knows what is measured at other points.
    bool IsKnown() const { return m_part && (m_fKind != 0 || m_normal != sglVec3f()); }
    const sglVec3f& GetPlace() const { return m_place; }
    float GetTolerance() const {
        return 2 * m_fRounding * m_part->GetWorldFrame().GetXAxis().length();
    }

    /// Where the part has the like now; of an edge or a face, next to the place.
    std::vector<sglVec3f> FindAlike(const sglVec3f& place) const {
        const CLitFrame& frame = m_part->GetWorldFrame();
        const sglVec3f point = frame.PointToLocal(place);
        std::vector<sglVec3f> found;
        if (m_normal != sglVec3f()) {
            const CLitAxis normal(point, m_normal);
            const CLitIntersectResult met = FindNextFace(*m_part, normal);
            if (HasFace(*m_part, normal, m_fRounding))
                found = {point};
            else if (met.m_bHit)
                found = {met.m_vSurfacePoint};
        } else {
            found = FindPointsLike(*m_part, point, m_fKind);
        }
        for (sglVec3f& each : found)
            each = frame.PointToGlobal(each);
        return found;
    }

    /// Where it may have been moved to: a large part has too many places to try them all.
    std::vector<sglVec3f> FindNextPlaces() const {
        constexpr std::size_t MOST = 100;
        std::vector<sglVec3f> places = FindAlike(m_place);
        const std::size_t count = std::min(places.size(), MOST);
        std::ranges::partial_sort(places, places.begin() + std::ptrdiff_t(count), {},
                                  [&](const sglVec3f& place) { return place.distance(m_place); });
        places.resize(count);
        return places;
    }

    /// Whether the part has the like at the end of the way, as far as that matters to the distance.
    bool IsThere(const sglVec3f& way = {}) const {
        const bool isHere = way == sglVec3f();
        if (!IsKnown()) return m_part && isHere;
        const sglVec3f place = m_place + way;
        if (isHere && m_fKind != 0 &&
            HasVertices(*m_part, m_part->GetWorldFrame().PointToLocal(place),
                        std::max(m_fKind, 0.0f), m_fRounding))
            return true;
        const std::vector<sglVec3f> alike = FindAlike(place);
        if (alike.empty()) return false;
        const sglVec3f aside = GetNearest(alike, place) - place, along = m_axis * aside.dot(m_axis);
        return (m_bOnlyAlong ? along : aside - along).length() <= GetTolerance();
    }

private:
    CLitActor* m_part;
    sglVec3f m_place;
    float m_fRounding = 0;
    /// As CLitQuotation::m_radii has it.
    float m_fKind = 0;
    /// Of a face.
    sglVec3f m_normal;
    /// A distance from a plane or line changes only along the plane's normal, or across the line.
    /// @{
    sglVec3f m_axis;
    bool m_bOnlyAlong = false;
    /// @}
};

/// What was moved together has kept its distance.
bool HasAnotherDistance(const MeasuredPoint& first, const MeasuredPoint& second) {
    if (!first.HasPart() || !second.HasPart()) return false;
    const bool isFirst = first.IsThere(), isSecond = second.IsThere();
    if (isFirst || isSecond) return isFirst != isSecond;
    return std::ranges::none_of(first.FindNextPlaces(), [&](const sglVec3f& place) {
        return second.IsThere(place - first.GetPlace());
    });
}

/// Arms may have become longer or shorter.
bool HasAnotherAngle(const MeasuredPoint& vertex, const MeasuredPoint& first,
                     const MeasuredPoint& second) {
    if (vertex.IsThere() && first.IsThere() && second.IsThere()) return false;
    const auto hasArm = [&](const sglVec3f& corner, const MeasuredPoint& end) {
        const sglVec3f arm = (end.GetPlace() - vertex.GetPlace()).normalized();
        return std::ranges::any_of(end.FindAlike(corner + end.GetPlace() - vertex.GetPlace()),
                                   [&](const sglVec3f& place) {
                                       const sglVec3f way = place - corner;
                                       return way.dot(arm) > end.GetTolerance() &&
                                              way.cross(arm).length() <= end.GetTolerance();
                                   });
    };
    const auto isLike = [&](const sglVec3f& corner) {
        return hasArm(corner, first) && hasArm(corner, second);
    };
    return vertex.IsThere() ? !isLike(vertex.GetPlace())
                            : std::ranges::none_of(vertex.FindNextPlaces(), isLike);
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

/// Whether edges of the part bound a face across the direction, wherever it lies.
bool HasFaceAcross(CLitActor& part, const sglVec3f& direction) {
    constexpr float STRAIGHT = 1e-3f;
    std::optional<sglVec3f> first;
    for (const auto& curve : FindCurves<CLitCurve>(part)) {
        const CLitFrame& frame = curve->GetFrame();
        if (dynamic_cast<const CLitArc*>(curve.get())) {
            if (frame.GetZAxis().cross(direction).length() <= STRAIGHT) return true;
        } else if (std::abs(frame.GetXAxis().dot(direction)) <= STRAIGHT) {
            if (!first) first = frame.GetXAxis();
            if (first->cross(frame.GetXAxis()).length() > STRAIGHT) return true;
        }
    }
    return false;
}

/// Whether another face has taken the place of the measured one: it meets that in an edge, or the
/// part has none like it any more. One that has only moved has kept its angles.
bool IsFaceTurned(const CLitVornic& core, const CLitAnchor* anchor) {
    CLitActor* const part = FindPart(anchor);
    if (!part || !part->IsMesh()) return false;
    const CLitAxis normal = GetNormal(*anchor);
    const float rounding = GetRounding(core, *part);
    if (HasFace(*part, normal, rounding)) return false;
    const CLitIntersectResult met = FindNextFace(*part, normal);
    return met.m_bHit &&
           (HasEdgeBetween(*part, normal, {met.m_vSurfacePoint, met.m_vNormal}, rounding) ||
            !HasFaceAcross(*part, normal.GetDirection()));
}

bool IsCornerElsewhere(const CLitVornic& core, const CLitQuotationCoord& coordinates) {
    const MeasuredPoint corner(core, coordinates, LIT_ANCHOR_TARGET);
    // The label may have been pulled to another point.
    return corner.HasPart() && coordinates.m_vCorner != sglVec3f() &&
           coordinates.FindAnchor(LIT_ANCHOR_TARGET)->GetOrigin().distance(coordinates.m_vCorner) <=
               corner.GetTolerance() &&
           !corner.IsThere();
}

/// What lies in the part, the group or the document that an overall dimension hangs on.
struct MeasuredBoxes {
    /// Of each part at rest, along the axes of the measured box and from where the dimension
    /// begins; none while some are missing.
    std::vector<CLitBBox> m_boxes;
    /// The dimension.
    sglVec3f m_way;
    float m_fTolerance = 0;
};

MeasuredBoxes FindMeasuredBoxes(const CLitVornic& core, const CLitQuotation& dimension) {
    const CLitAnchor *const from = dimension.FindAnchor(0), *const to = dimension.FindAnchor(1);
    if (!from || !to || LacksOwner(*from) || to->GetOwner() != from->GetOwner()) return {};
    auto* const owner = dynamic_cast<CLitKAssyGroup*>(from->GetOwner());
    CLitAssyGroup* const measured = owner ? owner : core.GetSceneManager()->GetAssyRoot();
    const bool isPart = owner && owner->IsMesh();
    // Around a group, the box has the axes that the world had then; its anchors have kept them.
    CLitFrame frame = isPart ? CLitFrame() : CLitFrame(*from);
    frame.SetOrigin(from->GetOrigin());
    MeasuredBoxes found{{}, frame.VectorToLocal(to->GetOrigin() - from->GetOrigin())};
    if (owner && !isPart) frame.ApplyMatrix(owner->GetWorldFrameAtRest().GetMatrix());
    std::vector<CLitActor*> parts;
    CollectBranchActors(measured, parts, false);
    std::erase_if(parts, [](const CLitActor* part) { return !part->IsMesh(); });
    const auto isMissing = [](const CLitActor* part) { return part->GetDrawables().empty(); };
    if (LitHasMissingContent(*measured) || std::ranges::any_of(parts, isMissing)) return found;
    for (const CLitActor* const part : parts) {
        CLitFrame place = part == measured ? CLitFrame() : part->GetWorldFrameAtRest();
        place.ApplyMatrix(frame.GetInverseMatrix());
        found.m_boxes.push_back(
            CLitOptimizer::GetListBound(part->GetDrawables(), place.GetMatrix()));
        found.m_fTolerance =
            std::max(found.m_fTolerance, 2 * GetRounding(core, *part) * place.GetXAxis().length());
    }
    return found;
}

/// Of some parts in a group, nobody knows which: one of them still ends where the dimension does.
bool HasBoxAnotherSize(const CLitVornic& core, const CLitQuotation& dimension) {
    const auto [boxes, way, tolerance] = FindMeasuredBoxes(core, dimension);
    if (boxes.empty()) return false;
    CLitBBox all;
    for (const CLitBBox& box : boxes)
        all.Merge(box);
    const bool isOfAll = dimension.GetDrawableAs<CLitDrawQuotationBetweenPoints>()->m_bOfBox;
    for (const int axis : {0, 1, 2}) {
        const float length = way[axis];
        if (std::abs(length) <= tolerance) continue;
        const auto isEnd = [&](float place) {
            return std::ranges::any_of(boxes, [&](const CLitBBox& box) {
                return std::abs(box.min[axis] - place) <= tolerance ||
                       std::abs(box.max[axis] - place) <= tolerance;
            });
        };
        if (isOfAll ? std::abs(std::abs(length) - all.GetSize()[axis]) > tolerance
                    : !isEnd(0) || !isEnd(length))
            return true;
    }
    return false;
}

struct Shape {
    void Add(double length) {
        m_dLength += length;
        m_dSquares += length * length;
    }
    /// Each of the lengths is only as exact as its points.
    bool Is(double former) const {
        constexpr double ROUNDING = 1e-6;
        return std::abs(m_dLength - former) <= ROUNDING * std::sqrt(m_dSquares);
    }

    double m_dLength = 0, m_dSquares = 0;
};

/// A length that tells whether the measured parts have changed, be it a small thing in a large one.
/// It stays the same when a part is moved, turned, mirrored or meshed in another way, unless the
/// measurement tells its place.
Shape GetShape(const CLitVornic& core, const CLitQuotation& measurement) {
    std::set<CLitActor*> parts;
    for (const std::int32_t id : {0, 1, 2})
        if (CLitActor* const part = FindPart(measurement.FindAnchor(id))) parts.insert(part);
    const bool hasPlace = parts.size() > 1 || dynamic_cast<const CLitQuotationCoord*>(&measurement);
    constexpr sglVec3f ASIDE{1, 2, 3};
    Shape shape;
    shape.Add(double(parts.size()));
    if (parts.empty())
        for (const CLitBBox& box : FindMeasuredBoxes(core, measurement).m_boxes)
            shape.Add(box.min.distance(ASIDE) + box.max.distance(ASIDE));
    for (CLitActor* const part : parts) {
        std::vector<sglVec3f> points;
        for (const auto& curve : FindCurves<CLitCurve>(*part)) {
            std::ranges::copy(GetEnds(*curve), std::back_inserter(points));
            if (const auto* const arc = dynamic_cast<const CLitArc*>(curve.get())) {
                points.push_back(arc->GetFrame().GetOrigin());
                shape.Add(arc->GetRadius());
            }
        }
        const sglVec3f middle = std::accumulate(points.begin(), points.end(), sglVec3f()) /
                                std::max(float(points.size()), 1.0f);
        for (const sglVec3f& point : points)
            shape.Add(point.distance(hasPlace ? ASIDE : middle));
    }
    return shape;
}

bool ShowsFormerSize(const CLitVornic& core, const CLitQuotation& measurement) {
    if (const auto* const coordinates = dynamic_cast<const CLitQuotationCoord*>(&measurement))
        return IsCornerElsewhere(core, *coordinates);
    if (const auto* const distance = measurement.GetDrawableAs<CLitDrawQuotationBetweenPoints>();
        distance && (distance->m_bOfBox || measurement.m_radii[0] == LIT_ON_BOX))
        return HasBoxAnotherSize(core, measurement);
    const auto* const drawable = measurement.GetDrawableAs<CLitDrawQuotation>();
    if (!drawable || !drawable->m_bBetweenCorners) return false;
    const auto at = [&](std::int32_t id) { return MeasuredPoint(core, measurement, id); };
    const auto* const between = dynamic_cast<const CLitDrawQuotationBetween*>(drawable);
    if (between && between->IsAngle())
        return IsFace(measurement, 1) && (IsFaceTurned(core, measurement.FindAnchor(0)) ||
                                          IsFaceTurned(core, measurement.FindAnchor(1)));
    if (between) return HasAnotherDistance(at(0), at(1));
    if (const std::vector<std::int32_t> ids = ListMeasuredAnchors(measurement); !ids.empty()) {
        if (!std::ranges::all_of(ids, [&](std::int32_t id) { return at(id).IsKnown(); }))
            return false;
        return ids.size() == 2 ? HasAnotherDistance(at(0), at(1))
                               : HasAnotherAngle(at(0), at(1), at(2));
    }
    const CLitAnchor* const anchor = measurement.FindAnchor(0);
    CLitActor* const part = FindPart(anchor);
    if (!part || !part->IsMesh()) return false;
    if (const auto* const line = dynamic_cast<const CLitDrawQuotationLinear*>(drawable))
        return line->m_bConstructionLine &&
               HasAnotherDistance(
                   {core, part, anchor->GetOrigin(), LIT_AT_CORNER},
                   {core, part, anchor->PointToGlobal({line->m_fLength, 0, 0}), LIT_AT_CORNER});
    const std::optional<MeasuredCircle> circle = FindMeasuredCircle(measurement);
    return circle &&
           HasAnotherSize(*part, *circle, measurement.m_radii[0] != 0, GetRounding(core, *part));
}

} // namespace

/// Of the face parallel to the plane on which the point lies; 0 if there is none, or the point lies
/// on an edge.
static sglVec3f FindParallelFace(const CLitVornic& core, const CLitQuotationPlanePoint& distance) {
    const CLitAnchor *const plane = distance.FindAnchor(0), *const point = distance.FindAnchor(1);
    const CLitActor* const part = FindPart(point);
    if (!plane || !part || !part->IsMesh() || distance.m_radii[1] != 0) return {};
    const float rounding = GetRounding(core, *part);
    CLitFrame face = plane->GetWorldFrame();
    face.ApplyMatrix(part->GetWorldFrame().GetInverseMatrix());
    const sglVec3f normal = face.GetXAxis().cross(face.GetYAxis()).normalized();
    return HasFace(*part, {point->GetOrigin(), normal}, rounding) ? normal : sglVec3f();
}

/// Not a circle through some points of the part.
static bool IsRoundEdge(const CLitVornic& core, const CLitQuotation& measurement) {
    const std::optional<MeasuredCircle> circle = FindMeasuredCircle(measurement);
    CLitActor* const part = circle ? FindPart(measurement.FindAnchor(0)) : nullptr;
    if (!part || !part->IsMesh()) return false;
    const float rounding = GetRounding(core, *part);
    return std::ranges::any_of(FindCurves<CLitArc>(*part), [&](const auto& arc) {
        return IsConcentric(*circle, *arc, rounding) && HasSameSize(*circle, *arc, rounding);
    });
}

/// For the document; a new measurement is kept as a whole.
static void KeepNote(const CLitVornic& core, CLitQuotation& measurement, QStringView key) {
    if (!measurement.GetNeutralSet()) return;
    const std::int32_t id = CLitPropIDServer::Instance().GetID(key);
    measurement.AddNeutralProperty(id);
    // Labels have keys also for what nobody changes.
    if (measurement.GetTrack(id)) core.GetKeyframer()->RemoveTrack(&measurement, id);
}

/// Returns whether the measured parts had another shape when it was last noted.
static bool NoteShape(const CLitVornic& core, CLitQuotation& measurement) {
    const Shape shape = GetShape(core, measurement);
    if (shape.Is(measurement.m_dShape)) return false;
    measurement.m_dShape = shape.m_dLength;
    KeepNote(core, measurement, u"Quotation.Shape");
    return true;
}

void NoteWhatWasMeasured(const CLitVornic& core, CLitQuotation& measurement) {
    const auto isMissing = [](const auto& anchor) { return LacksOwner(*anchor.second); };
    if (measurement.m_dShape != 0 || std::ranges::any_of(measurement.GetAnchorMap(), isMissing))
        return;
    const std::vector<std::int32_t> ids = ListMeasuredAnchors(measurement);
    auto* const coordinates = dynamic_cast<CLitQuotationCoord*>(&measurement);
    auto* const drawable = measurement.GetDrawableAs<CLitDrawQuotation>();
    const bool isBetween = measurement.GetDrawableAs<CLitDrawQuotationBetween>();
    // Former versions have noted less, and the part may have changed since.
    const bool isNoted = coordinates ? coordinates->m_vCorner != sglVec3f()
                                     : drawable && drawable->m_bBetweenCorners;
    for (const std::int32_t id : ids) {
        const CLitAnchor* const anchor = measurement.FindAnchor(id);
        CLitActor* const part = FindPart(anchor);
        float& kind = measurement.m_radii[id];
        if (!part || !part->IsMesh() || kind != 0 || IsFace(measurement, id)) continue;
        kind = FindKind(*part, anchor->GetOrigin(), GetRounding(core, *part));
        if (isNoted && (kind < 0 || (kind == 0 && !isBetween))) kind = LIT_AT_CORNER;
    }
    if (IsRoundEdge(core, measurement)) measurement.m_radii[0] = LIT_WITHIN_EDGE;
    if (auto* const distance = dynamic_cast<CLitQuotationPlanePoint*>(&measurement);
        distance && distance->m_vFace == sglVec3f())
        distance->m_vFace = FindParallelFace(core, *distance);
    if (!isNoted && !ids.empty() && std::ranges::all_of(ids, [&](std::int32_t id) {
            const MeasuredPoint point(core, measurement, id);
            return point.IsThere() && (point.IsKnown() || isBetween);
        })) {
        if (drawable) drawable->m_bBetweenCorners = true;
        if (coordinates)
            coordinates->m_vCorner = coordinates->FindAnchor(LIT_ANCHOR_TARGET)->GetOrigin();
    }
    for (const QStringView key :
         {u"Quotation.Radii", u"Quotation.Face", u"Quotation.Corner", u"Quotation.Corners"})
        KeepNote(core, measurement, key);
    if (!ShowsFormerSize(core, measurement)) NoteShape(core, measurement);
}

void NoteMeasuredBox(const CLitVornic& core, CLitQuotation& dimension) {
    auto& drawable = *dimension.GetDrawableAs<CLitDrawQuotationBetweenPoints>();
    drawable.m_bOfBox = true;
    if (!HasBoxAnotherSize(core, dimension)) return;
    drawable.m_bOfBox = false;
    if (!HasBoxAnotherSize(core, dimension)) dimension.m_radii[0] = LIT_ON_BOX;
}

QStringList FindFormerSizes(const CLitVornic& core, const std::vector<CLitActor*>& actors) {
    QStringList readings;
    for (CLitActor* const actor : actors) {
        auto* const measurement = dynamic_cast<CLitQuotation*>(actor);
        if (!measurement) continue;
        NoteWhatWasMeasured(core, *measurement);
        // Who has been told and then saves the document isn't told again.
        if (!ShowsFormerSize(core, *measurement) || !NoteShape(core, *measurement)) continue;
        QString value = measurement->GetStudioValue()->GetValue();
        readings << measurement->GetDisplayName() + QStringLiteral(": ") +
                        value.replace(u'\n', u' ');
    }
    return readings;
}
