#include "engine/measurements/base/LitFormerSizes.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/geometry/math/LitCurve.h"
#include "engine/geometry/math/LitIntersect.h"
#include "engine/geometry/measure/LitMeasure.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/measurements/arcs/LitQuotationArc.h"
#include "engine/measurements/arcs/LitQuotationDiameter.h"
#include "engine/measurements/distances/LitQuotationBetween.h"
#include "engine/measurements/distances/LitQuotationLinear.h"
#include "engine/measurements/values/LitQuotationCoord.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/storage/io/LitIOManager.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "sgl/geosets/sglGeoSet.h"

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
    const float step = part.GetDrawablesBound().GetDiagonal() / steps;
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

/// Whether the curve has the size of the edge; nothing if it lies elsewhere.
std::optional<bool> HasSameSizeInPlace(const MeasuredEdge& edge, const CLitCurve& curve,
                                       float rounding) {
    constexpr float PARALLEL = 0.999f;
    const CLitFrame& frame = curve.GetFrame();
    const sglVec3f& direction = edge.m_axis.GetDirection();
    const auto* const arc = dynamic_cast<const CLitArc*>(&curve);
    const auto* const line = dynamic_cast<const CLitLine*>(&curve);
    if (edge.m_bCircle && arc) {
        const float reach = std::max(rounding, edge.m_fSize / 100);
        const bool isThere = frame.GetOrigin().distance(edge.m_axis.GetOrigin()) <= reach &&
                             std::abs(frame.GetZAxis().dot(direction)) >= PARALLEL;
        if (!isThere) return {};
        const double radius = arc->GetRadius(), tolerance = 2 * rounding / radius;
        // Of a whole circle, any piece may have been measured.
        return std::abs(radius - edge.m_fSize) <= rounding &&
               (edge.m_ends.empty() || std::abs(arc->GetAngle() - edge.m_fSweep) <= tolerance ||
                arc->GetAngle() >= 2 * std::numbers::pi - tolerance);
    }
    if (edge.m_bCircle || !line) return {};
    const auto length = float(line->GetLength());
    const sglVec3f start = frame.GetOrigin(), end = start + frame.GetXAxis() * length;
    const auto [from, to] = std::minmax({(start - edge.m_axis.GetOrigin()).dot(direction),
                                         (end - edge.m_axis.GetOrigin()).dot(direction)});
    const double aside =
        std::max(edge.m_axis.SquaredDistanceTo(start), edge.m_axis.SquaredDistanceTo(end));
    const bool isThere = std::sqrt(aside) <= rounding && from < edge.m_fSize && to > 0;
    return isThere ? std::optional(std::abs(length - edge.m_fSize) <= rounding) : std::nullopt;
}

bool HasAnotherSize(CLitActor& part, const MeasuredEdge& edge, float rounding) {
    PointsOfEdge points(edge, rounding);
    for (const auto& drawable : part.GetDrawables()) {
        const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get());
        if (!set || !set->getVertices().isUsable()) continue;
        for (std::size_t i = 0, count = geoset::CountVertices(*set); i < count; ++i)
            points.Add(set->getVertices().getPoint<float>(i));
        if (points.IsComplete()) return false;
    }
    std::vector<LitRef<CLitObject>> features;
    part.GetRecognizedFeatures(features);
    bool isAnother = false;
    for (const LitRef<CLitObject>& feature : features) {
        const auto* const curve = dynamic_cast<const CLitCurve*>(feature.get());
        if (!curve) continue;
        // Circles are also measured through the middles of bores.
        if (dynamic_cast<const CLitArc*>(curve)) points.Add(curve->GetFrame().GetOrigin());
        const std::optional<bool> isSame = HasSameSizeInPlace(edge, *curve, rounding);
        if (points.IsComplete() || isSame.value_or(false)) return false;
        isAnother |= isSame.has_value();
    }
    return isAnother;
}

bool HasVertex(CLitActor& part, const sglVec3f& point, float rounding) {
    for (const auto& drawable : part.GetDrawables()) {
        const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get());
        if (!set || !set->getVertices().isUsable()) continue;
        for (std::size_t i = 0, count = geoset::CountVertices(*set); i < count; ++i)
            if (set->getVertices().getPoint<float>(i).distance(point) <= rounding) return true;
    }
    return false;
}

/// Where the corner is now that was at the point: at the next end of the edge that ended there. The
/// point itself if there is no such edge.
sglVec3f FindPresentCorner(CLitActor& part, const sglVec3f& point, float rounding) {
    if (HasVertex(part, point, rounding)) return point;
    std::vector<LitRef<CLitObject>> features;
    part.GetRecognizedFeatures(features);
    sglVec3f corner = point;
    float nearest = std::numeric_limits<float>::max();
    for (const LitRef<CLitObject>& feature : features) {
        const auto* const curve = dynamic_cast<const CLitCurve*>(feature.get());
        const auto* const line = dynamic_cast<const CLitLine*>(curve);
        if (curve && !line && curve->GetFrame().GetOrigin().distance(point) <= rounding)
            return point;
        if (!line) continue;
        const CLitFrame& frame = line->GetFrame();
        if (CLitAxis(frame.GetOrigin(), frame.GetXAxis()).SquaredDistanceTo(point) >
            rounding * rounding)
            continue;
        for (const float end : {0.0f, float(line->GetLength())}) {
            const sglVec3f place = frame.GetOrigin() + frame.GetXAxis() * end;
            const float distance = place.distance(point);
            if (distance >= nearest) continue;
            nearest = distance;
            corner = place;
        }
    }
    return corner;
}

/// Whether corners of the part span the plane.
bool HasFace(CLitActor& part, const CLitAxis& normal, float rounding) {
    std::vector<sglVec3f> corners;
    for (const auto& drawable : part.GetDrawables()) {
        const auto* const set = dynamic_cast<const sglGeoSet*>(drawable.get());
        if (!set || !set->getVertices().isUsable()) continue;
        for (std::size_t i = 0, count = geoset::CountVertices(*set); i < count; ++i) {
            const auto point = set->getVertices().getPoint<float>(i);
            if (std::abs((point - normal.GetOrigin()).dot(normal.GetDirection())) > rounding)
                continue;
            const double apart =
                corners.empty() ? std::numeric_limits<double>::max()
                : corners.size() == 1
                    ? corners[0].distance(point)
                    : std::sqrt(
                          CLitAxis(corners[0], corners[1] - corners[0]).SquaredDistanceTo(point));
            if (apart > 2 * rounding) corners.push_back(point);
            if (corners.size() == 3) return true;
        }
    }
    return false;
}

/// Where the face is now that was at the origin of its normal: at the next one before or behind it.
sglVec3f FindPresentFace(CLitActor& part, const CLitAxis& normal, float rounding) {
    if (HasFace(part, normal, rounding)) return normal.GetOrigin();
    std::vector<sglDrawable*> drawables;
    for (const auto& drawable : part.GetDrawables())
        drawables.push_back(drawable.get());
    CLitIntersectResult met;
    CLitIntersect::IntersectDrawables(drawables, normal, normal.GetOrigin(), met, 0, false);
    return met.m_bHit ? met.m_vSurfacePoint : normal.GetOrigin();
}

/// Anchors stay where they were put, also when the corner, edge or face there has moved. In the
/// world.
struct MeasuredPlace {
    sglVec3f m_former, m_present;
    float m_fTolerance;

    bool HasMoved() const { return m_former.distance(m_present) > m_fTolerance; }
};

/// Nothing without a part.
std::optional<MeasuredPlace> FindPlace(const CLitVornic& core, const CLitAnchor* anchor,
                                       bool isFace = false) {
    auto* const part = anchor ? dynamic_cast<CLitActor*>(anchor->GetOwner()) : nullptr;
    if (!part) return {};
    const float rounding = GetRounding(core, *part);
    const CLitFrame& place = part->GetWorldFrame();
    const sglVec3f former = anchor->GetOrigin();
    const CLitAxis normal(former, anchor->GetXAxis().cross(anchor->GetYAxis()));
    const sglVec3f present = !part->IsMesh() ? former
                             : isFace        ? FindPresentFace(*part, normal, rounding)
                                             : FindPresentCorner(*part, former, rounding);
    return MeasuredPlace{place.PointToGlobal(former), place.PointToGlobal(present),
                         2 * rounding * place.GetXAxis().length()};
}

bool AreCornersElsewhere(const CLitVornic& core, const CLitQuotation& distance) {
    const std::optional<MeasuredPlace> from = FindPlace(core, distance.FindAnchor(0)),
                                       to = FindPlace(core, distance.FindAnchor(1));
    return from && to &&
           std::abs(from->m_former.distance(to->m_former) -
                    from->m_present.distance(to->m_present)) >
               from->m_fTolerance + to->m_fTolerance;
}

std::optional<MeasuredPlace> FindPlaceOfFeature(const CLitVornic& core,
                                                const CLitQuotation& measurement,
                                                const CLitDrawQuotationBetween& drawable, int i) {
    return FindPlace(core, measurement.FindAnchor(i), drawable.GetKind(i) == LitAnchored::PLANE);
}

/// Whether the features have another distance where they are now.
bool AreFeaturesElsewhere(const CLitVornic& core, const CLitQuotation& measurement,
                          const CLitDrawQuotationBetween& drawable) {
    const LitRef<CLitDrawQuotationBetween> present = LitClone(drawable);
    float tolerance = 0;
    for (const int i : {0, 1}) {
        const std::optional<MeasuredPlace> place =
            FindPlaceOfFeature(core, measurement, drawable, i);
        if (!place) return false;
        CLitFrame& feature = present->m_frames[i];
        const CLitFrame& frame = measurement.GetWorldFrame();
        feature.SetOrigin(feature.GetOrigin() + frame.PointToLocal(place->m_present) -
                          frame.PointToLocal(place->m_former));
        tolerance += place->m_fTolerance;
    }
    const auto measure = [](const CLitDrawQuotation& label) {
        return label.GetSpan().value_or(LitSpan()).GetLength();
    };
    return std::abs(measure(drawable) - measure(*present)) > tolerance;
}

bool IsCornerElsewhere(const CLitVornic& core, const CLitQuotationCoord& coordinates) {
    const CLitAnchor* const anchor = coordinates.FindAnchor(LIT_ANCHOR_TARGET);
    const std::optional<MeasuredPlace> place = FindPlace(core, anchor);
    // The label may have been pulled to another point.
    return place && coordinates.m_vCorner != sglVec3f() &&
           anchor->GetOrigin().distance(coordinates.m_vCorner) <= place->m_fTolerance &&
           place->HasMoved();
}

bool HasBoxAnotherSize(const CLitVornic& core, const CLitQuotation& dimension) {
    const CLitAnchor *const from = dimension.FindAnchor(0), *const to = dimension.FindAnchor(1);
    const auto* const part = from ? dynamic_cast<const CLitActor*>(from->GetOwner()) : nullptr;
    if (!part || !part->IsMesh() || !to || to->GetOwner() != part) return false;
    const CLitBBox box = part->GetDrawablesBound();
    const float tolerance = 2 * GetRounding(core, *part);
    return !box.isEmpty() && std::ranges::any_of(std::array{0, 1, 2}, [&](int axis) {
        const float length = std::abs(to->GetOrigin()[axis] - from->GetOrigin()[axis]);
        return length > tolerance && std::abs(length - box.GetSize()[axis]) > tolerance;
    });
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
        return AreCornersElsewhere(core, measurement);
    if (const auto* const between = dynamic_cast<const CLitDrawQuotationBetween*>(drawable))
        return AreFeaturesElsewhere(core, measurement, *between);
    const std::optional<MeasuredEdge> edge = FindMeasuredEdge(measurement);
    auto* const part =
        edge ? dynamic_cast<CLitActor*>(measurement.FindAnchor(0)->GetOwner()) : nullptr;
    return part && part->IsMesh() && HasAnotherSize(*part, *edge, GetRounding(core, *part));
}

} // namespace

bool LiesOnItsParts(const CLitVornic& core, const CLitQuotation& measurement) {
    const auto* const drawable = measurement.GetDrawableAs<CLitDrawQuotationBetween>();
    return drawable && std::ranges::all_of(std::array{0, 1}, [&](int i) {
               const std::optional<MeasuredPlace> place =
                   FindPlaceOfFeature(core, measurement, *drawable, i);
               return place && !place->HasMoved();
           });
}

static bool AreBetweenCorners(const CLitVornic& core, const CLitQuotation& distance) {
    return std::ranges::all_of(std::array{0, 1}, [&](int i) {
        const CLitAnchor* const anchor = distance.FindAnchor(i);
        auto* const part = anchor ? dynamic_cast<CLitActor*>(anchor->GetOwner()) : nullptr;
        return part && part->IsMesh() &&
               HasVertex(*part, anchor->GetOrigin(), GetRounding(core, *part));
    });
}

/// Older documents don't tell whether corners and faces of the parts were measured. As long as the
/// parts have them there, it can be seen.
static void NoteWhatWasMeasured(const CLitVornic& core, CLitQuotation& measurement) {
    static const std::int32_t s_nCorners = CLitPropIDServer::Instance().GetID(u"Quotation.Corners");
    auto* const drawable = measurement.GetDrawableAs<CLitDrawQuotation>();
    if (!drawable || drawable->m_bBetweenCorners || measurement.HasNeutralProperty(s_nCorners))
        return;
    drawable->m_bBetweenCorners = dynamic_cast<CLitDrawQuotationBetweenPoints*>(drawable)
                                      ? AreBetweenCorners(core, measurement)
                                      : LiesOnItsParts(core, measurement);
    if (drawable->m_bBetweenCorners) measurement.AddNeutralProperty(s_nCorners);
}

QStringList FindFormerSizes(CLitVornic& core) {
    QStringList readings;
    for (CLitActor* const actor : core.GetSceneManager()->GetActors(LitActorCategory::LIT_TEXTS)) {
        auto* const measurement = dynamic_cast<CLitQuotation*>(actor);
        if (measurement) NoteWhatWasMeasured(core, *measurement);
        if (!measurement || !ShowsFormerSize(core, *measurement)) continue;
        QString value = measurement->GetStudioValue()->GetValue();
        readings << measurement->GetDisplayName() + QStringLiteral(": ") +
                        value.replace(u'\n', u' ');
    }
    return readings;
}
