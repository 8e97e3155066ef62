/*
 * Draws and words two measurements between a pair of circles: the distance of their axes and that
 * of their centres. Both paint the circles through PaintBothCircles and share one property table.
 * For axes, GetLeaderTarget decides whether they meet, and both Paint and FormatValue ask it, so
 * the drawing and the text change from distance to place together.
 */
#include "engine/measurements/distances/LitQuotationCircles.h"

#include "engine/measurements/base/LitMeasurePainter.h"
#include "engine/measurements/base/LitQuotationRows.h"

namespace {

/// Axes meet within as many millimetres, and are parallel when their cosine is as near to 1.
constexpr float AXIS_TOLERANCE = 1e-4f;

const LitMeasurementRegistrar<CLitQuotationBetweenAxis> s_betweenAxisRegistrar{
    "CLitQuotationBetweenAxis"};
const LitMeasurementRegistrar<CLitQuotationBetweenCentres> s_betweenCentresRegistrar{
    "CLitQuotationBetweenCentres"};

// The cross of each circle follows m_bShowConstruction, while the axes are up to the caller: they
// are drawn only where they are what is measured.
void PaintBothCircles(LitMeasurePainter& painter, const CLitDrawQuotationBetween& drawable,
                      bool withAxes) {
    for (const std::size_t circle : {0u, 1u})
        LitCircleMarks{.m_frame = drawable.m_frames[circle],
                       .m_fRadius = drawable.GetSize(circle),
                       .m_bCross = drawable.m_bShowConstruction,
                       .m_bAxis = withAxes,
                       .m_bBold = true}
            .Paint(painter);
}

} // namespace

LitSpan CLitDrawQuotationBetweenAxis::Measure() const {
    // The axes go in reversed, and the ends are swapped back below so that the span still starts
    // on the first axis. The order matters for nearly parallel axes, whose distance depends on
    // where it is taken.
    const LitSpan span = MeasureBetweenAxes(GetAxis(1), GetAxis(0), AXIS_TOLERANCE);
    return {span.m_to, span.m_from};
}

// Circles on one axis meet in the centre of the first.
std::optional<sglVec3f> CLitDrawQuotationBetweenAxis::GetLeaderTarget() const {
    const LitSpan span = Measure();
    // Compared in the document's unit, with the limit itself still counting as a meeting. Measure
    // runs from first to second, so the point returned is the one on the second axis.
    return span.GetLength() <= FromMillimetres(GetVornic(), AXIS_TOLERANCE)
               ? std::optional(span.m_to)
               : std::nullopt;
}

void CLitDrawQuotationBetweenAxis::Paint(LitMeasurePainter& painter) const {
    constexpr float GUIDE_WIDTH = 1.5f;
    PaintBothCircles(painter, *this, true);
    // Where the axes meet there is no length to draw, so the guides get a span whose two ends are
    // the meeting point.
    if (const std::optional<sglVec3f> meeting = GetLeaderTarget())
        return PaintGuides(painter, {*meeting, *meeting}, GUIDE_WIDTH);
    const LitSpan span = Measure();
    painter.Distance(span);
    PaintGuides(painter, span, GUIDE_WIDTH);
}

QString CLitDrawQuotationBetweenAxis::FormatValue(const CLitUnitManager& units) const {
    if (const std::optional<sglVec3f> meeting = GetLeaderTarget())
        return FormatPlace(units, *meeting);
    return FormatMeasure(units, Measure());
}

// Has no case for a meeting: circles with a common centre are still treated as a distance, of
// length 0.
void CLitDrawQuotationBetweenCentres::Paint(LitMeasurePainter& painter) const {
    PaintBothCircles(painter, *this, false);
    painter.Distance({GetOrigin(0), GetOrigin(1)});
    for (const CLitFrame& circle : m_frames)
        painter.Dot(circle.GetOrigin(), LIT_ATTACH_VERTEX, {});
}

QString CLitDrawQuotationBetweenCentres::FormatValue(const CLitUnitManager& units) const {
    return FormatMeasure(units, LitSpan{GetOrigin(0), GetOrigin(1)});
}

const CLitQuotation::Table& CLitQuotationBetweenCircles::GetMeasureProperties() const {
    // Built once and used by both kinds of measurement, so a row added here appears in both.
    static const Table s_table =
        MakeFeatureTable({u"Actor.Radius1", u"Actor.Radius2"}, {u"Actor.Frame1", u"Actor.Frame2"},
                         LIT_MEASURE_RADIUS);
    return s_table;
}
