/*
 * Finds the measurements whose parts no longer have what was measured, and lists their readings.
 * FindFormerSizes first lets NoteWhatWasMeasured record in m_radii what each anchor lay on, then
 * IsAllThere looks for the same things in the present geometry. PresentShape does this in the
 * part's coordinates, with a tolerance for the rounding of files; overall dimensions are compared
 * with boxes instead. A measurement that fails is listed unless m_dShape, a number made from the
 * present shape, says that this state was told before. Those numbers travel as properties of the
 * measurement, and are also kept in the registry under the document's path.
 */
#include "engine/measurements/base/LitFormerSizes.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/geometry/math/LitCurve.h"
#include "engine/geometry/math/LitIntersect.h"
#include "engine/geometry/measure/LitMeasure.h"
#include "engine/geometry/mesh/LitGeometryQueries.h"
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
#include "platform/Profile.h"
#include "platform/Registry.h"
#include "sgl/geosets/sglGeoSet.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <map>
#include <numbers>
#include <optional>
#include <set>
#include <utility>
#include <vector>

namespace {

/// How far such a place in the world may be off.
float GetWorldRounding(const sglVec3f& place) {
    // Grows with the distance from the origin, as the steps of a float do: at 1,000,000 it is
    // about 0.48.
    return 4 * std::numeric_limits<float>::epsilon() * place.length();
}

/// In the coordinates of its part.
struct MeasuredCircle {
    CLitAxis m_axis;
    float m_fRadius;
    /// Of an arc, in radians, and where it begins and ends.
    /// @{
    float m_fSweep = 0;
    std::vector<sglVec3f> m_ends = {};
    /// @}
    /// How far it may be off: an arc was taken in the world, whose coordinates are coarse far from
    /// its origin.
    float m_fRounding = 0;
};

// Turns the size, which is held in units of anchor 0, into the part's coordinates by the present
// length of the anchor. A radius of 5 on an anchor that is now 2 long gives 10. Empty for
// measurements that are neither circle nor fitted arc.
std::optional<MeasuredCircle> FindMeasuredCircle(const CLitQuotation& measurement) {
    const auto* const measured = measurement.GetDrawableAs<CLitDrawQuotationArc>();
    const auto* const circle = measurement.GetDrawableAs<CLitDrawQuotationCircle>();
    const CLitAnchor* const anchor = measurement.FindAnchor(0);
    if (!anchor || !(circle || (measured && measured->GetArc()))) return {};
    // The anchor was as long as a unit when the size was taken.
    const float unit = GetScaleOfCircle(*anchor).value_or(0);
    const sglVec3f normal = anchor->GetXAxis().cross(anchor->GetYAxis());
    // Covers a missing scale, which was made 0 above, as well as NaN.
    if (!(unit > 0)) return {};
    if (circle) return MeasuredCircle{{anchor->GetOrigin(), normal}, circle->m_fRadius * unit};
    const LitMeasuredArc& arc = *measured->GetArc();
    // The anchor of an arc lies where the arc begins, with its x axis towards the centre. The
    // radius goes in unscaled here, because PointToGlobal applies the anchor's length itself; the
    // radius beside it needs the factor.
    MeasuredCircle found{{anchor->PointToGlobal({arc.m_fRadius, 0, 0}), normal},
                         arc.m_fRadius * unit};
    found.m_fRounding = GetWorldRounding(measured->GetAttachPoints()[LIT_ARC_START]) * unit;
    // Without ends, the result stands for a whole circle in HasCircle and IsSame.
    if (arc.m_bWholeCircle) return found;
    found.m_fSweep = arc.m_fSweep;
    found.m_ends = {anchor->GetOrigin(), anchor->PointToGlobal(arc.GetPoint(arc.m_fSweep))};
    return found;
}

/// How far points may be off for the way in which files hold them.
float GetRounding(const CLitVornic& core, const CLitActor& part) {
    const CLitIOManager* const io = core.GetIOManager();
    const CLitKUnitManager* const units = core.GetUnitManager();
    // Without a manager, the finer steps are assumed. A part with a diagonal of 100 may be off by
    // about 0.39 with 255 steps, and by about 0.0015 with 65535.
    const float steps = io && io->GetIOCompressionBits() <= 8 ? 255 : 65535;
    const float step = std::max(part.GetDrawablesBound().GetDiagonal() / steps,
                                GetStoredStep(part.GetDrawables()));
    if (!io || !units || !io->GetIOReduceAccuracy()) return step;
    // That is a length in the world.
    const double accuracy = units->GetLengthUnit().ConvertBack(io->GetIOReduceAccuracyValue());
    // Dividing by the length of the part's axis brings the world length into its coordinates: a
    // part that is shown twice as large gets half of it.
    return std::max(step, float(accuracy) / part.GetWorldFrame().GetXAxis().length());
}

/// Null for other things, and while the part's geometry is missing.
CLitActor* FindPart(const CLitAnchor* anchor) {
    auto* const part = anchor ? dynamic_cast<CLitActor*>(anchor->GetOwner()) : nullptr;
    return part && part->IsMesh() && !part->GetDrawables().empty() ? part : nullptr;
}

/// Of a line; an arc has none.
std::vector<sglVec3f> GetEnds(const CLitCurve& edge) {
    const auto* const line = dynamic_cast<const CLitLine*>(&edge);
    const CLitFrame& frame = edge.GetFrame();
    if (!line) return {};
    // The line runs along the x axis of its frame, from the origin.
    return {frame.GetOrigin(), frame.PointToGlobal({float(line->GetLength()), 0, 0})};
}

std::vector<LitRef<CLitCurve>> FindCurves(CLitActor& part) {
    std::vector<LitRef<CLitObject>> features;
    part.GetRecognizedFeatures(features);
    std::vector<LitRef<CLitCurve>> curves;
    // Features that aren't curves are dropped; the references keep the others alive after the list
    // of features has gone.
    for (const LitRef<CLitObject>& feature : features)
        if (auto* const curve = dynamic_cast<CLitCurve*>(feature.get())) curves.emplace_back(curve);
    return curves;
}

/// What a part has now, to be compared with what was measured. In its coordinates.
class PresentShape {
public:
    /// What is sought in it may be off by the rounding.
    PresentShape(const CLitVornic& core, CLitActor& part, float rounding = 0)
        : m_part(part),
          m_curves(FindCurves(part)),
          m_fTolerance(2 * GetRounding(core, part) + rounding) {}

    /// What the anchor of such a feature lies on, as CLitQuotation::m_radii has it; 0 for nothing
    /// that every mesh of the part would have there.
    float FindKind(const CLitAnchor& anchor, LitAnchored feature) const {
        const sglVec3f& point = anchor.GetOrigin();
        // A plane is noted only if edges show that it is really flat; a facet of a round face
        // could be gone in the next mesh.
        if (feature == LitAnchored::PLANE)
            return Has(anchor, feature, LIT_ON_FACE) && IsFlatAt(GetNormal(anchor)) ? LIT_ON_FACE
                                                                                    : 0;
        float radius = 0;
        for (const auto& curve : m_curves) {
            const float kind = FindPointKind(*curve, point);
            // A corner wins over the centre of an arc at the same place. Of several centres there,
            // the largest radius is kept: circles of 3 and 5 around one point give 5.
            if (kind == LIT_AT_CORNER) return kind;
            radius = std::max(radius, kind);
        }
        if (radius > 0) return radius;
        // From the strictest test to the loosest: a point that lies exactly on an edge would also
        // pass as within it, and be noted as less than it is.
        for (const float kind : {LIT_ON_EDGE, LIT_WITHIN_EDGE, LIT_ON_ROUND_FACE})
            if (IsOnCurve(point, kind)) return kind;
        // The surface comes last, and only where it is flat.
        const CLitIntersectResult face = FindFace(point);
        return IsNear(point, face.m_vSurfacePoint) && IsFlatAt({point, face.m_vNormal})
                   ? LIT_ON_FACE
                   : 0;
    }

    /// Whether it is still there.
    bool Has(const CLitAnchor& anchor, LitAnchored feature, float kind) const {
        const sglVec3f& point = anchor.GetOrigin();
        if (feature == LitAnchored::PLANE) {
            const CLitAxis normal = GetNormal(anchor);
            const CLitIntersectResult face = FindFace(point);
            // It isn't enough that the surface passes through the point: the whole triangle has to
            // lie in the plane, so that a face which has been tilted counts as gone.
            return IsNear(point, face.m_vSurfacePoint) &&
                   std::ranges::all_of(face.m_vTriangle, [&](const sglVec3f& corner) {
                       return IsInPlane(corner, normal);
                   });
        }
        if (feature == LitAnchored::LINE) return HasLine({point, anchor.GetXAxis()});
        const auto isOnFace = [&] { return IsNear(point, FindFace(point).m_vSurfacePoint); };
        // A kind above 0 is the radius of a circle around the point.
        if (kind > 0 || kind == LIT_AT_CORNER) return HasPoint(point, kind);
        if (kind == LIT_ON_FACE) return isOnFace();
        // Once its points were rounded, a mesh may not let its edges be recognized.
        return IsOnCurve(point, kind) ||
               (kind == LIT_ON_ROUND_FACE ? isOnFace() : HasPoint(point, LIT_AT_CORNER));
    }

    /// A corner, or the centre of a circle.
    bool HasPoint(const sglVec3f& point, float kind) const {
        // For a corner the radius is 0, and one vertex at the point will do. For a centre, three
        // vertices are needed at that distance from it, more than a tenth of the radius apart:
        // with a radius of 10, more than 1.
        const float radius = std::max(kind, 0.0f);
        std::vector<sglVec3f> rim;
        const auto isComplete = [&](const sglVec3f& vertex) {
            if (std::abs(vertex.distance(point) - radius) <= m_fTolerance)
                AddApart(rim, vertex, radius / 10);
            return rim.size() == (radius > 0 ? 3 : 1);
        };
        // The product is above 0 when a centre meets a centre or a corner meets a corner. The
        // radii aren't compared, so a bore that was widened around the same centre still has it.
        // Vertices are searched only when no curve fits.
        return std::ranges::any_of(
                   m_curves,
                   [&](const auto& curve) { return FindPointKind(*curve, point) * kind > 0; }) ||
               HasVertexThat(isComplete);
    }

    bool HasRoundEdge(const MeasuredCircle& circle) const {
        return std::ranges::any_of(m_curves, [&](const auto& curve) {
            const auto* const arc = dynamic_cast<const CLitArc*>(curve.get());
            return arc && IsSame(circle, *arc);
        });
    }

    /// Whether it lies on a round edge, however that is meshed.
    bool HasEdgeAround(const MeasuredCircle& piece) const {
        // The sweep isn't compared: it is enough that both ends lie on an edge of the same circle,
        // so a piece of a longer edge passes.
        return std::ranges::any_of(m_curves, [&](const auto& curve) {
            const auto* const arc = dynamic_cast<const CLitArc*>(curve.get());
            return arc && IsOfSameCircle(piece, *arc) &&
                   std::ranges::all_of(piece.m_ends, [&](const sglVec3f& end) {
                       return IsOn(*arc, end, LIT_WITHIN_EDGE);
                   });
        });
    }

    /// The points of it that must be there lie that part of its radius apart.
    bool HasCircle(const MeasuredCircle& circle, float apart) const {
        // Ends are struck from this copy as points near them turn up.
        std::vector<sglVec3f> found, missingEnds = circle.m_ends;
        // It may also have been measured through other points, such as the middles of bores.
        const auto complete = [&](const sglVec3f& point) {
            std::erase_if(missingEnds, [&](const sglVec3f& end) { return IsNear(end, point); });
            const sglVec3f way = point - circle.m_axis.GetOrigin();
            // Kept points have to be more than this distance apart. With a radius of 10 and
            // `apart` 0.01, that is 0.1; with `apart` 1 it is 10, the chord of 60 degrees, so that
            // the three points must be spread around the circle.
            if (IsInPlane(point, circle.m_axis) &&
                std::abs(way.length() - circle.m_fRadius) <= m_fTolerance)
                AddApart(found, point, std::max(m_fTolerance, circle.m_fRadius * apart));
            // Three points settle a circle; an arc also needs both of its ends. What the centres
            // of arcs have contributed still counts when the vertices are searched afterwards.
            return found.size() >= 3 && missingEnds.empty();
        };
        return HasRoundEdge(circle) ||
               std::ranges::any_of(m_curves,
                                   [&](const auto& curve) {
                                       return dynamic_cast<const CLitArc*>(curve.get()) &&
                                              complete(curve->GetFrame().GetOrigin());
                                   }) ||
               HasVertexThat(complete);
    }

private:
    static CLitAxis GetNormal(const CLitAnchor& anchor) {
        return {anchor.GetOrigin(), anchor.GetXAxis().cross(anchor.GetYAxis())};
    }

    static void AddApart(std::vector<sglVec3f>& points, const sglVec3f& point, float apart) {
        if (std::ranges::none_of(
                points, [&](const sglVec3f& other) { return other.distance(point) <= apart; }))
            points.push_back(point);
    }

    bool IsNear(const sglVec3f& point, const sglVec3f& other) const {
        return other.distance(point) <= m_fTolerance;
    }
    bool IsInPlane(const sglVec3f& point, const CLitAxis& normal) const {
        return std::abs((point - normal.GetOrigin()).dot(normal.GetDirection())) <= m_fTolerance;
    }

    template <class Fits>
    bool HasVertexThat(Fits fits) const {
        // Stops at the first vertex that satisfies the test. The test is passed by value, but
        // those used here collect their points through references, so what they have found stays
        // with the caller. Sets without usable vertices are passed over.
        for (const auto& drawable : m_part.GetDrawables()) {
            const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get());
            if (!set || !set->getVertices().isUsable()) continue;
            for (std::size_t i = 0, count = geoset::CountVertices(*set); i < count; ++i)
                if (fits(set->getVertices().getPoint<float>(i))) return true;
        }
        return false;
    }

    /// What of the part's surface lies nearest to the point.
    CLitIntersectResult FindFace(const sglVec3f& point) const {
        return CLitIntersect::FindNearest(m_part.GetDrawables(), point);
    }

    /// Edges bound a flat face; a round one is flat only between the lines of its mesh.
    bool IsFlatAt(const CLitAxis& normal) const {
        // The cosine of about 2.6 degrees.
        constexpr float PARALLEL = 0.999f;
        // One edge in the plane proves nothing, since a round face has straight lines too. An arc
        // that lies flat in it does, or a second line with an end off the first one. Lines that
        // continue each other don't count.
        std::optional<CLitAxis> first;
        for (const auto& curve : m_curves) {
            const CLitFrame& frame = curve->GetFrame();
            if (!IsInPlane(frame.GetOrigin(), normal)) continue;
            if (dynamic_cast<const CLitArc*>(curve.get())) {
                if (std::abs(frame.GetZAxis().dot(normal.GetDirection())) >= PARALLEL) return true;
            } else if (const sglVec3f end = GetEnds(*curve)[1]; IsInPlane(end, normal)) {
                if (!first) first.emplace(frame.GetOrigin(), frame.GetXAxis());
                for (const sglVec3f& point : {frame.GetOrigin(), end})
                    if (std::sqrt(first->SquaredDistanceTo(point)) > m_fTolerance) return true;
            }
        }
        return false;
    }

    /// Of the end of a line or the centre of an arc; 0 for another point.
    float FindPointKind(const CLitCurve& curve, const sglVec3f& point) const {
        const auto* const arc = dynamic_cast<const CLitArc*>(&curve);
        // Only the centre of an arc is considered, not its ends.
        if (arc) return IsNear(point, arc->GetFrame().GetOrigin()) ? float(arc->GetRadius()) : 0;
        return std::ranges::any_of(GetEnds(curve),
                                   [&](const sglVec3f& end) { return IsNear(point, end); })
                   ? LIT_AT_CORNER
                   : 0;
    }

    bool HasLine(const CLitAxis& axis) const {
        return std::ranges::any_of(m_curves, [&](const auto& curve) {
            const std::vector<sglVec3f> ends = GetEnds(*curve);
            // The edge may have become longer or shorter, as long as it still runs along the axis
            // and passes the anchor's origin.
            return !ends.empty() && IsOn(*curve, axis.GetOrigin(), LIT_ON_EDGE) &&
                   std::ranges::all_of(ends, [&](const sglVec3f& end) {
                       return std::sqrt(axis.SquaredDistanceTo(end)) <= m_fTolerance;
                   });
        });
    }

    bool IsOnCurve(const sglVec3f& point, float kind) const {
        return std::ranges::any_of(m_curves,
                                   [&](const auto& curve) { return IsOn(*curve, point, kind); });
    }

    bool IsOn(const CLitCurve& edge, const sglVec3f& point, float kind) const {
        // Both kinds of curve are tested by their nearest point in the curve's own frame. For a
        // line of length 10, a point at x = 12 is compared with the end at 10.
        sglVec3f local = edge.GetFrame().PointToLocal(point);
        if (const auto* const line = dynamic_cast<const CLitLine*>(&edge))
            return kind != LIT_ON_ROUND_FACE &&
                   IsNear(local, {std::clamp(local.x, 0.0f, float(line->GetLength())), 0, 0});
        const auto& arc = dynamic_cast<const CLitArc&>(edge);
        // On a round face, the height above the edge doesn't matter, only the distance from the
        // axis.
        if (kind == LIT_ON_ROUND_FACE) local.z = 0;
        constexpr double CIRCLE = 2 * std::numbers::pi;
        // atan2 gives angles from -pi to pi, while the arc runs from 0 up to its angle; negative
        // ones are therefore turned once around.
        const double turn = std::atan2(local.y, local.x), angle = turn < 0 ? turn + CIRCLE : turn;
        const double beyond = angle - arc.GetAngle();
        // Beyond the arc, the nearer end is taken. For an arc of 90 degrees, a point at 200 is 110
        // past the end and 160 before the start, so the end is used; a point at 300 goes to the
        // start.
        const double nearest = beyond <= 0 ? angle : beyond < CIRCLE - angle ? arc.GetAngle() : 0;
        const sglVec3f foot{float(arc.GetRadius() * std::cos(nearest)),
                            float(arc.GetRadius() * std::sin(nearest)), 0};
        // Between its corners, a mesh lies within the circle.
        return IsNear(local, foot) ||
               (kind != LIT_ON_EDGE && foot.distance(local) <= arc.GetRadius() / 100);
    }

    /// The flatter the arc, the less its points tell of its radius.
    float GetReach(const CLitArc& arc) const {
        // The tolerance is divided by the height of the arc over its chord, as a share of the
        // radius. From a half circle on, that is 1 and the tolerance stays; for 60 degrees it is
        // about 0.134, and the radius may be off by some 7.5 times as much.
        return float(m_fTolerance / (1 - std::cos(std::min(arc.GetAngle(), std::numbers::pi) / 2)));
    }

    bool IsOfSameCircle(const MeasuredCircle& circle, const CLitArc& arc) const {
        constexpr float PARALLEL = 0.999f;
        // The centre may be off by a hundredth of the radius, and the axis may point either way.
        return arc.GetFrame().GetOrigin().distance(circle.m_axis.GetOrigin()) <=
                   std::max(m_fTolerance, circle.m_fRadius / 100) &&
               std::abs(arc.GetFrame().GetZAxis().dot(circle.m_axis.GetDirection())) >= PARALLEL &&
               std::abs(arc.GetRadius() - circle.m_fRadius) <= GetReach(arc);
    }

    bool IsSame(const MeasuredCircle& circle, const CLitArc& arc) const {
        // The same uncertainty as an angle in radians: 0.5 at a radius of 50 allows 0.01.
        const double slack = GetReach(arc) / arc.GetRadius();
        return IsOfSameCircle(circle, arc) &&
               // Of a whole circle, any piece may have been measured.
               (circle.m_ends.empty() || std::abs(arc.GetAngle() - circle.m_fSweep) <= slack ||
                arc.GetAngle() >= 2 * std::numbers::pi - slack);
    }

    // Held by reference, so the part has to outlive this object.
    const CLitActor& m_part;
    // Recognized once for each object; several questions about one part should therefore go to the
    // same one.
    std::vector<LitRef<CLitCurve>> m_curves;
    // A length in the part's coordinates, used for distances from points, planes and axes alike.
    float m_fTolerance;
};

// Such a dimension has one of two marks: m_bOfBox when it spans all the parts together, or
// LIT_ON_BOX in m_radii[0] when its ends belong to boxes of single parts.
bool IsOfBox(const CLitQuotation& measurement) {
    const auto* const distance = measurement.GetDrawableAs<CLitDrawQuotationBetweenPoints>();
    return distance && (distance->m_bOfBox || measurement.m_radii[0] == LIT_ON_BOX);
}

/// Of what was measured between points, lines or faces.
std::vector<std::int32_t> ListMeasuredAnchors(const CLitQuotation& measurement) {
    // The numbers also index m_radii, so they must lie between 0 and 2. Circles, arcs and overall
    // dimensions get an empty list or are tested in another way by IsAllThere.
    if (dynamic_cast<const CLitQuotationCoord*>(&measurement)) return {LIT_ANCHOR_TARGET};
    if (measurement.GetDrawableAs<CLitDrawQuotationAngle>()) return {0, 1, 2};
    const bool isDistance = measurement.GetDrawableAs<CLitDrawQuotationBetweenPoints>() ||
                            measurement.GetDrawableAs<CLitDrawQuotationBetween>();
    return isDistance && !IsOfBox(measurement) ? std::vector<std::int32_t>{0, 1}
                                               : std::vector<std::int32_t>();
}

LitAnchored GetFeature(const CLitQuotation& measurement, std::int32_t id) {
    const auto* const between = measurement.GetDrawableAs<CLitDrawQuotationBetween>();
    // PresentShape has no branch for AXIS, so such an anchor is treated as a point.
    return between ? between->GetKind(std::size_t(id)) : LitAnchored::AXIS;
}

/// A part at rest, along the axes of a measured box and from where the dimension begins.
struct BoxedPart {
    CLitActor* m_part;
    CLitFrame m_place;
    /// Around its mesh.
    CLitBBox m_box;
};

/// What lies in the part, the group or the document that an overall dimension hangs on.
struct MeasuredBox {
    /// None while some are missing.
    std::vector<BoxedPart> m_parts;
    /// The dimension.
    sglVec3f m_way;
    /// How far places in the world may be off, far from its origin.
    float m_fRounding = 0;
};

MeasuredBox FindMeasuredBox(const CLitVornic& core, const CLitQuotation& dimension) {
    const CLitAnchor *const from = dimension.FindAnchor(0), *const to = dimension.FindAnchor(1);
    // Both anchors must hang on the same thing, as their origins are subtracted below. An empty
    // result makes HasBox answer that nothing has changed.
    if (!from || !to || LacksOwner(*from) || to->GetOwner() != from->GetOwner()) return {};
    auto* const owner = dynamic_cast<CLitKAssyGroup*>(from->GetOwner());
    // Anchors without an owner belong to the document, whose root then stands for everything in
    // it.
    CLitAssyGroup* const measured = owner ? owner : core.GetSceneManager()->GetAssyRoot();
    const bool isPart = owner && owner->IsMesh();
    // Around a group, the box has the axes that the world had then; its anchors have kept them.
    CLitFrame frame = isPart ? CLitFrame() : CLitFrame(*from);
    frame.SetOrigin(from->GetOrigin());
    // Has to be taken before the frame is moved into the world: the anchors, and the frame so far,
    // are in the coordinates of their owner.
    MeasuredBox found{{}, frame.VectorToLocal(to->GetOrigin() - from->GetOrigin())};
    if (owner && !isPart) frame.ApplyMatrix(owner->GetWorldFrameAtRest().GetMatrix());
    if (!isPart) found.m_fRounding = GetWorldRounding(frame.GetOrigin());
    std::vector<CLitActor*> parts;
    CollectBranchActors(measured, parts, false);
    std::erase_if(parts, [](const CLitActor* part) { return !part->IsMesh(); });
    const auto isMissing = [](const CLitActor* part) { return part->GetDrawables().empty(); };
    // With something missing, the box would be too small and look like a change; the list of parts
    // stays empty instead.
    if (LitHasMissingContent(*measured) || std::ranges::any_of(parts, isMissing)) return found;
    for (CLitActor* const part : parts) {
        // The measured part itself is already in the coordinates of the frame. Others go through
        // the world, at rest, so that an animation or an exploded view doesn't change the box.
        CLitFrame place = part == measured ? CLitFrame() : part->GetWorldFrameAtRest();
        place.ApplyMatrix(frame.GetInverseMatrix());
        found.m_parts.push_back(
            {part, place, CLitOptimizer::GetListBound(part->GetDrawables(), place.GetMatrix())});
    }
    return found;
}

/// Of some parts in a group, nobody knows which: one of them still ends where the dimension does.
bool HasBox(const CLitVornic& core, const CLitQuotation& dimension) {
    const MeasuredBox measured = FindMeasuredBox(core, dimension);
    // Without parts there is nothing to judge by, and the dimension counts as valid.
    if (measured.m_parts.empty()) return true;
    const sglVec3f& way = measured.m_way;
    // The dimension runs along the axis where it is longest: (0.1, 40, 0) gives the y axis. Its
    // ends lie at 0 and at way[axis], as the frame begins at the first anchor.
    const int axis = std::ranges::max({0, 1, 2}, {}, [&](int i) { return std::abs(way[i]); });
    const auto hasEnd = [axis](const CLitBBox& box, float end, float reach) {
        return std::abs(box.min[axis] - end) <= reach || std::abs(box.max[axis] - end) <= reach;
    };
    // The drawable isn't tested for null, so callers must make sure that it is one between points.
    const bool isOfAll = dimension.GetDrawableAs<CLitDrawQuotationBetweenPoints>()->m_bOfBox;
    CLitBBox mesh, all;
    for (const BoxedPart& part : measured.m_parts)
        mesh.Merge(part.m_box);
    float tolerance = 0;
    std::vector<CLitBBox> boxes;
    for (const auto& [part, place, box] : measured.m_parts) {
        const float reach = box.GetDiagonal() / 10;
        // When single parts count, those that end nowhere near the dimension are left out by a
        // coarse test: a diagonal of 50 lets a part through within 5. If none is left, the answer
        // is false.
        if (!isOfAll && !hasEnd(box, 0, reach) && !hasEnd(box, way[axis], reach)) continue;
        boxes.push_back(part->GetShapeBound(place.GetMatrix(), isOfAll ? mesh : CLitBBox()));
        all.Merge(boxes.back());
        // Round faces and edges are known to some percent of what their mesh may be off, which is
        // less in small parts. Former versions took the box of the mesh.
        const float size = box.GetDiagonal(), scale = place.GetXAxis().length();
        // The chordal error is brought to the scale of the box and limited to a hundredth of its
        // size. An error of 0.2 on a part of size 10 becomes 0.1, of which a twentieth, 0.005, is
        // allowed for boxes that were noted with LIT_ON_BOX.
        const float meshError =
            std::min(std::max(part->GetChordalError(), 0.0f) * scale, size / 100);
        const float deviation = dimension.m_radii[1] == LIT_ON_BOX
                                    ? meshError / 20
                                    : 4 * (boxes.back().GetDiagonal() - size);
        // The least exact part sets the tolerance for all of them.
        tolerance = std::max(tolerance, 2 * GetRounding(core, *part) * scale + deviation);
    }
    if (isOfAll) boxes = {all};
    // Both ends must be met, but different parts may do so.
    return std::ranges::all_of(std::array{0.0f, way[axis]}, [&](float end) {
        return std::ranges::any_of(boxes, [&](const CLitBBox& box) {
            return hasEnd(box, end, tolerance + measured.m_fRounding);
        });
    });
}

// A sum that serves as a fingerprint of the geometry. The squares are collected beside it to
// estimate how exact the sum can be.
struct Shape {
    void Add(double length) {
        m_dLength += length;
        m_dSquares += length * length;
    }
    /// Each of the lengths is only as exact as its points.
    bool Is(double former) const {
        constexpr double ROUNDING = 1e-6;
        // Lengths of 3 and 4 give a sum of 7 with squares of 25, so another sum may differ by
        // 5e-6. A single large length doesn't hide a change as much as a fixed share of the sum
        // would with many of them.
        return std::abs(m_dLength - former) <= ROUNDING * std::sqrt(m_dSquares);
    }

    double m_dLength = 0, m_dSquares = 0;
};

/// A length that tells whether the measured parts have changed, be it a small thing in a large one.
/// Another mesh of the same shape has the same.
Shape GetShape(const CLitVornic& core, const CLitQuotation& measurement) {
    // A set, so that a part which holds several anchors is counted once.
    std::set<CLitActor*> parts;
    for (const std::int32_t id : {0, 1, 2})
        if (CLitActor* const part = FindPart(measurement.FindAnchor(id))) parts.insert(part);
    // A point off the planes of symmetry: corners at (5, 0, 0) and (-5, 0, 0) are equally far from
    // the origin, but about 5.4 and 7 from here, so mirroring a part changes the sum.
    constexpr sglVec3f ASIDE{1, 2, 3};
    Shape shape;
    // The number of parts goes in too, so that the loss of one is noticed and a part without
    // recognized curves still gives more than 0, which means that nothing was told.
    shape.Add(double(parts.size()));
    // No anchor lies on a part when an overall dimension hangs on a group or on the document; the
    // boxes of its parts stand in for the curves.
    if (parts.empty())
        for (const BoxedPart& part : FindMeasuredBox(core, measurement).m_parts)
            shape.Add(part.m_box.min.distance(ASIDE) + part.m_box.max.distance(ASIDE));
    for (CLitActor* const part : parts)
        for (const auto& curve : FindCurves(*part)) {
            for (const sglVec3f& end : GetEnds(*curve))
                shape.Add(end.distance(ASIDE));
            if (const auto* const arc = dynamic_cast<const CLitArc*>(curve.get()))
                shape.Add(arc->GetFrame().GetOrigin().distance(ASIDE) + arc->GetRadius());
        }
    return shape;
}

/// Whether the parts still have everything that was measured, where it was.
bool IsAllThere(const CLitVornic& core, const CLitQuotation& measurement) {
    if (IsOfBox(measurement)) return HasBox(core, measurement);
    for (const std::int32_t id : ListMeasuredAnchors(measurement)) {
        const CLitAnchor* const anchor = measurement.FindAnchor(id);
        CLitActor* const part = FindPart(anchor);
        // 0 means that nothing was noted for this anchor, so nothing can be missed.
        const float kind = measurement.m_radii[id];
        if (part && kind != 0 &&
            !PresentShape(core, *part).Has(*anchor, GetFeature(measurement, id), kind))
            return false;
    }
    const auto* const drawable = measurement.GetDrawableAs<CLitDrawQuotation>();
    const CLitAnchor* const anchor = measurement.FindAnchor(0);
    CLitActor* const part = FindPart(anchor);
    if (!drawable || !drawable->m_bBetweenCorners || !part) return true;
    // A construction line isn't an edge of the part; only its two ends can be looked for, as
    // corners.
    if (const auto* const line = dynamic_cast<const CLitDrawQuotationLinear*>(drawable);
        line && line->m_bConstructionLine) {
        const PresentShape shape(core, *part);
        return shape.HasPoint(anchor->GetOrigin(), LIT_AT_CORNER) &&
               shape.HasPoint(anchor->PointToGlobal({line->m_fLength, 0, 0}), LIT_AT_CORNER);
    }
    const std::optional<MeasuredCircle> circle = FindMeasuredCircle(measurement);
    // What is neither circle nor arc has passed with the tests above.
    if (!circle) return true;
    // Another circle that touches it has points of it, too.
    const bool isWholeEdge = circle->m_ends.empty() && measurement.m_radii[0] == LIT_WITHIN_EDGE;
    const PresentShape shape(core, *part, circle->m_fRounding);
    return shape.HasCircle(*circle, isWholeEdge ? 1 : 0.01f) ||
           (measurement.m_radii[0] == LIT_ON_EDGE && shape.HasEdgeAround(*circle));
}

/// Parts that it was measured on haven't been loaded yet.
bool AwaitsParts(const CLitVornic& core, CLitQuotation& measurement) {
    // Without a note there is nothing to lose, and large assemblies take long.
    if (IsOfBox(measurement))
        return measurement.m_dShape != 0 && FindMeasuredBox(core, measurement).m_parts.empty();
    // A part can already be in the scene while its geometry is still to come.
    const auto lacksMesh = [](const auto& entry) {
        const auto* const part = dynamic_cast<CLitActor*>(entry.second->GetOwner());
        return part && part->IsMesh() && part->GetDrawables().empty();
    };
    return AwaitsLoadedOwner(measurement) ||
           std::ranges::any_of(measurement.GetAnchorMap(), lacksMesh);
}

/// For the document; a new measurement is kept as a whole.
void KeepNote(const CLitVornic& core, CLitQuotation& measurement, QStringView key) {
    if (!measurement.GetNeutralSet()) return;
    const std::int32_t id = CLitPropIDServer::Instance().GetID(key);
    measurement.AddNeutralProperty(id);
    // Labels have keys also for what nobody changes.
    if (measurement.GetTrack(id)) core.GetKeyframer()->RemoveTrack(&measurement, id);
}

/// Of what the user has been told; 0 for nothing.
void NoteShape(const CLitVornic& core, CLitQuotation& measurement, double shape) {
    // The note is written only when the number really changes, so that repeated searches leave the
    // document alone.
    if (std::exchange(measurement.m_dShape, shape) != shape)
        KeepNote(core, measurement, u"Quotation.Shape");
}

/// Former versions have noted less: that everything was there, and the normals of faces.
/// @{
bool WasBetweenCorners(const CLitQuotation& measurement) {
    const auto* const drawable = measurement.GetDrawableAs<CLitDrawQuotation>();
    return drawable && drawable->m_bBetweenCorners &&
           !dynamic_cast<const CLitDrawQuotationBetween*>(drawable);
}

bool WasOnFace(const CLitQuotation& measurement, std::int32_t id) {
    const auto* const drawable = measurement.GetDrawableAs<CLitDrawQuotationBetween>();
    const auto* const distance = dynamic_cast<const CLitQuotationPlanePoint*>(&measurement);
    // The kind of an anchor is asked for only after the drawable is known to be there; the other
    // case is the distance from a point to a plane, whose second anchor has a face.
    return (drawable && drawable->m_bBetweenCorners &&
            drawable->GetKind(std::size_t(id)) == LitAnchored::PLANE) ||
           (distance && id == 1 && distance->m_vFace != sglVec3f());
}
/// @}

} // namespace

// Has to run before IsAllThere, which relies on m_radii. Kinds that are already noted are kept:
// finding them anew in a changed part would describe the new shape and hide the change.
void NoteWhatWasMeasured(const CLitVornic& core, CLitQuotation& measurement) {
    const sglVec3f former = measurement.m_radii;
    for (const std::int32_t id : ListMeasuredAnchors(measurement)) {
        const CLitAnchor* const anchor = measurement.FindAnchor(id);
        CLitActor* const part = FindPart(anchor);
        if (!part) continue;
        float& kind = measurement.m_radii[id];
        auto* const label = dynamic_cast<CLitQuotationCoord*>(&measurement);
        // The label's target has been moved away from the noted corner by more than rounding
        // explains. The old kind says nothing about the new place, so it is cleared and sought
        // again.
        const bool isPulled =
            label && label->m_vCorner.distance(anchor->GetOrigin()) > GetRounding(core, *part);
        if (isPulled) kind = 0;
        if (kind != 0) continue;
        kind = WasOnFace(measurement, id)
                   ? LIT_ON_FACE
                   : PresentShape(core, *part).FindKind(*anchor, GetFeature(measurement, id));
        const bool isNoted = label && !isPulled && label->m_vCorner != sglVec3f();
        // An earlier note says that something was there, though no centre of a circle is found
        // now. Calling it a corner makes IsAllThere look for one, and a change since that note is
        // still reported.
        if (kind <= 0 && (isNoted || WasBetweenCorners(measurement))) kind = LIT_AT_CORNER;
        if (!label || kind == 0) continue;
        // The place is stored along with the kind, for the comparison with the target the next
        // time.
        label->m_vCorner = anchor->GetOrigin();
        KeepNote(core, measurement, u"Quotation.Corner");
    }
    const std::optional<MeasuredCircle> circle = FindMeasuredCircle(measurement);
    CLitActor* const part = circle ? FindPart(measurement.FindAnchor(0)) : nullptr;
    if (part) {
        const PresentShape shape(core, *part, circle->m_fRounding);
        // A complete edge is tried first. A piece of one must also have its own points in the
        // mesh. If neither fits, m_radii[0] keeps what it had, as for an arc through points that
        // aren't on one edge.
        if (shape.HasRoundEdge(*circle))
            measurement.m_radii[0] = LIT_WITHIN_EDGE;
        else if (shape.HasEdgeAround(*circle) && shape.HasCircle(*circle, 0.01f))
            measurement.m_radii[0] = LIT_ON_EDGE;
    }
    // Compared with the state at the start, so that several changes give one note and no change
    // gives none.
    if (measurement.m_radii != former) KeepNote(core, measurement, u"Quotation.Radii");
}

void NoteMeasuredBox(const CLitVornic& core, CLitQuotation& dimension) {
    auto& drawable = *dimension.GetDrawableAs<CLitDrawQuotationBetweenPoints>();
    drawable.m_bOfBox = true;
    // Set before the first test, because HasBox chooses its tolerance by this mark.
    dimension.m_radii[1] = LIT_ON_BOX;
    if (HasBox(core, dimension)) return;
    // The box of everything doesn't fit; now the ends are sought on the boxes of single parts. If
    // that fails too, the dimension is no longer treated as one of a box.
    drawable.m_bOfBox = false;
    dimension.m_radii[0] = LIT_ON_BOX;
    if (!HasBox(core, dimension)) ForgetMeasuredBox(dimension);
}

void ForgetMeasuredBox(CLitQuotation& measurement) {
    // Other measurements use m_radii for their own notes, which mustn't be cleared here.
    if (!IsOfBox(measurement)) return;
    measurement.GetDrawableAs<CLitDrawQuotationBetweenPoints>()->m_bOfBox = false;
    measurement.m_radii = {};
}

QStringList FindFormerSizes(const CLitVornic& core, const std::vector<CLitActor*>& actors) {
    QStringList readings;
    for (CLitActor* const actor : actors) {
        auto* const measurement = dynamic_cast<CLitQuotation*>(actor);
        // What still awaits its parts is left alone: neither reported, nor are its notes changed.
        if (!measurement || AwaitsParts(core, *measurement)) continue;
        NoteWhatWasMeasured(core, *measurement);
        if (IsAllThere(core, *measurement)) {
            // Clearing the number lets a later change be told, even if it leads back to a shape
            // that was told before.
            NoteShape(core, *measurement, 0);
            continue;
        }
        // Who has been told and then saves the document isn't told again.
        const Shape shape = GetShape(core, *measurement);
        // Only the same state is silent; if the part changes once more, its sum differs and the
        // reading is listed again.
        if (shape.Is(measurement->m_dShape)) continue;
        NoteShape(core, *measurement, shape.m_dLength);
        QString value = measurement->GetStudioValue()->GetValue();
        // A value of several lines is joined with blanks, so that a reading takes one line in the
        // message.
        readings << measurement->GetDisplayName() + QStringLiteral(": ") +
                        value.replace(u'\n', u' ');
    }
    return readings;
}

static std::vector<CLitQuotation*> FindToldSizes(const CLitVornic& core) {
    std::vector<CLitQuotation*> told;
    for (CLitActor* const actor : core.GetSceneManager()->GetActors(LitActorCategory::LIT_TEXTS))
        if (auto* const measurement = dynamic_cast<CLitQuotation*>(actor);
            measurement && measurement->m_dShape != 0)
            told.push_back(measurement);
    return told;
}

QStringList FindFormerSizes(const CLitVornic& core, LitToldSizes& told) {
    const auto& actors = core.GetSceneManager()->GetActors(LitActorCategory::LIT_TEXTS);
    for (CLitActor* const actor : actors)
        if (auto* const measurement = dynamic_cast<CLitQuotation*>(actor))
            if (const auto known = told.find(actor->GetIdent()); known != told.end())
                NoteShape(core, *measurement, known->second);
    const QStringList readings = FindFormerSizes(core, actors);
    // Rebuilt from the document: those that fit again or have gone drop out, and those that still
    // await their parts stay with the numbers they have.
    told.clear();
    for (const CLitQuotation* const measurement : FindToldSizes(core))
        told[measurement->GetIdent()] = measurement->m_dShape;
    return readings;
}

static platform::RegistryKey GetToldSizesKey() {
    return platform::applicationProfile().subkey(QStringLiteral("Former Sizes"));
}

void RememberToldSizes(const CLitVornic& core, const QString& path) {
    QStringList told;
    for (const CLitQuotation* const measurement : FindToldSizes(core))
        told << QString::number(measurement->m_dShape, 'g', 17) + u' ' + measurement->GetIdent();
    // An old entry is removed when nothing is left to remember, and can't silence a later change.
    if (told.isEmpty())
        GetToldSizesKey().removeValue(path);
    else
        GetToldSizesKey().setValue(path, told.join(u'\n'));
}

void ForgetSizesToldToOthers(const CLitVornic& core, const QString& path) {
    LitToldSizes own;
    // Without an entry, splitting gives one empty line, which adds only a 0 under an empty
    // identifier.
    for (const QString& told : GetToldSizesKey().text(path).value_or(QString()).split(u'\n'))
        own[told.section(u' ', 1)] = told.section(u' ', 0, 0).toDouble();
    for (CLitQuotation* const measurement : FindToldSizes(core))
        measurement->m_dShape = own[measurement->GetIdent()];
}
