#include "engine/measurements/base/LitFormerSizes.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/geometry/math/LitCurve.h"
#include "engine/geometry/measure/LitMeasure.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/measurements/arcs/LitQuotationDiameter.h"
#include "engine/measurements/distances/LitQuotationLinear.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitIOManager.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/services/LitError.h"
#include "platform/Texts.h"
#include "sgl/geosets/sglGeoSet.h"

#include <QStringList>

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

/// In the coordinates of its part.
struct MeasuredEdge {
    bool m_bCircle;
    /// The middle and the axis of a circle; the start of a line, and where it runs.
    CLitAxis m_axis;
    /// Radius or length.
    float m_fSize;
};

std::optional<MeasuredEdge> FindMeasuredEdge(const CLitQuotation& measurement) {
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
        if (!IsComplete() && LiesOnEdge(point) &&
            std::ranges::none_of(
                m_points, [&](const sglVec3f& known) { return known.distance(point) <= m_fApart; }))
            m_points.push_back(point);
    }
    bool IsComplete() const { return m_points.size() == (m_edge.m_bCircle ? 3 : 2); }

private:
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
};

/// The size of the curve if it lies where the edge was.
std::optional<float> FindSizeInPlace(const MeasuredEdge& edge, const CLitCurve& curve,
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
        return isThere ? std::optional(float(arc->GetRadius())) : std::nullopt;
    }
    if (edge.m_bCircle || !line) return {};
    const auto length = float(line->GetLength());
    const sglVec3f start = frame.GetOrigin(), end = start + frame.GetXAxis() * length;
    const auto [from, to] = std::minmax({(start - edge.m_axis.GetOrigin()).dot(direction),
                                         (end - edge.m_axis.GetOrigin()).dot(direction)});
    const double aside =
        std::max(edge.m_axis.SquaredDistanceTo(start), edge.m_axis.SquaredDistanceTo(end));
    const bool isThere = std::sqrt(aside) <= rounding && from < edge.m_fSize && to > 0;
    return isThere ? std::optional(length) : std::nullopt;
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
        const std::optional<float> size = FindSizeInPlace(edge, *curve, rounding);
        if (points.IsComplete() || (size && std::abs(*size - edge.m_fSize) <= rounding))
            return false;
        isAnother |= size.has_value();
    }
    return isAnother;
}

} // namespace

void TellOfFormerSizes(CLitVornic& core) {
    constexpr int TEXT_FORMER_SIZES = 70010;
    if (!core.GetSceneManager()) return;
    QStringList readings;
    for (CLitActor* const actor : core.GetSceneManager()->GetActors(LitActorCategory::LIT_TEXTS)) {
        const auto* const measurement = dynamic_cast<const CLitQuotation*>(actor);
        const std::optional<MeasuredEdge> edge =
            measurement ? FindMeasuredEdge(*measurement) : std::nullopt;
        if (!edge) continue;
        auto* const part = dynamic_cast<CLitActor*>(measurement->FindAnchor(0)->GetOwner());
        if (part && part->IsMesh() && HasAnotherSize(*part, *edge, GetRounding(core, *part)))
            readings << measurement->GetDisplayName() + QStringLiteral(": ") +
                            measurement->GetStudioValue()->GetValue();
    }
    if (readings.isEmpty()) return;
    const auto message = LitMake<CLitError>(
        CLitError::LIT_OUTDATED, platform::text(TEXT_FORMER_SIZES, {LitListFiles(readings)}));
    core.Send(&CLitIObsError::OnError, &core, message.get());
}
