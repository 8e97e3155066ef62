/*
 * Measures the angle between two arms that meet at one anchor and end at two others. Following the
 * anchors reduces their places to the length of the first arm and the end of the second, both in
 * the measurement's own frame. The drawable rebuilds the angle from these two values whenever it
 * paints or formats it.
 */
#include "engine/measurements/arcs/LitQuotationAngle.h"

#include "engine/measurements/base/LitMeasurePainter.h"
#include "engine/measurements/base/LitQuotationRows.h"

namespace {

const LitMeasurementRegistrar<CLitQuotationAngle> s_angleRegistrar{"CLitQuotationAngle"};

} // namespace

void CLitDrawQuotationAngle::CopyFrom(const CLitModifiable& source) {
    CLitDrawQuotation::CopyFrom(source);
    if (const auto* const other = dynamic_cast<const CLitDrawQuotationAngle*>(&source)) {
        m_fRadius = other->m_fRadius;
        m_vEndPoint = other->m_vEndPoint;
    }
}

void CLitDrawQuotationAngle::Paint(LitMeasurePainter& painter) const { painter.Angle(GetAngle()); }

QString CLitDrawQuotationAngle::FormatValue(const CLitUnitManager& units) const {
    return FormatMeasure(units, GetAngle());
}

// The table is built on the first call and shared from then on, so its rows must not hold anything
// of a single measurement.
const CLitQuotation::Table& CLitQuotationAngle::GetMeasureProperties() const {
    static const auto s_table = [] {
        Table table;
        LitQuotationRows::AddLabel(table);
        LitQuotationRows::AddDimensionLine(table);
        LitQuotationRows::AddBetweenCorners(table);
        return table;
    }();
    return s_table;
}

void CLitQuotationAngle::FollowAnchors() {
    Drawable* const drawable = GetDrawableAs<Drawable>();
    // The anchors are read relative to this point and the frame is moved back by it at the end,
    // which keeps float precision far from the origin: at 1,000,000 neighbouring floats are 0.0625
    // apart.
    const sglVec3f near = FindPointNearAnchors();
    const std::optional<CLitFrame> vertex = FindAnchorFrameFrom(near, 0),
                                   first = FindAnchorFrameFrom(near, 1),
                                   second = FindAnchorFrameFrom(near, 2);
    if (!drawable || !vertex || !first || !second) return;
    const LitAngle angle{vertex->GetOrigin(), first->GetOrigin(), second->GetOrigin()};
    CLitFrame frame = angle.GetFrame();
    drawable->m_fRadius = angle.m_first.distance(angle.m_vertex);
    drawable->m_vEndPoint = frame.VectorToLocal(angle.m_second - angle.m_vertex);
    frame.Translate(near);
    PlaceAt(frame);
}
