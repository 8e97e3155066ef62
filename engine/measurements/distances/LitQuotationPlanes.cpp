/*
 * Draws and labels the distance or angle of two planes and the distance from a plane to a point,
 * and marks a plane for tools. Both measuring drawables work out their Measure() afresh from the
 * anchor frames when they paint and when they format the text, so picture and value come from the
 * same calculation. PaintGap does the drawing that both distances share; the actors add the
 * property tables, which are built once per class.
 */
#include "engine/measurements/distances/LitQuotationPlanes.h"

#include "engine/measurements/base/LitMeasureGLPainter.h"
#include "engine/measurements/base/LitQuotationRows.h"
#include "Fennix/property/LitPropVect.h"

namespace {

const LitMeasurementRegistrar<CLitQuotationBetweenPlanes> s_betweenPlanesRegistrar{
    "CLitQuotationBetweenPlanes"};
const LitMeasurementRegistrar<CLitQuotationPlanePoint> s_planePointRegistrar{
    "CLitQuotationPlanePoint"};

} // namespace

// The gap is applied to both origins, which gives the four corners. With origins (0,0,0) and
// (3,0,4) and a gap of (0,0,4), they are (0,0,0), (0,0,4), (3,0,4) and (3,0,0). Only the first
// gets its dot here; the callers add those they need.
void CLitDrawQuotationFromPlane::PaintGap(LitMeasurePainter& painter, const LitSpan& span,
                                          const std::array<std::uint8_t, 3>& color) const {
    const LitMarkLook across{.m_color = color,
                             .m_nAlpha = 128,
                             .m_fWidth = 2,
                             .m_nStipple = LitMarkLook::DOTTED,
                             .m_output = LitMarkLook::LABEL_LINE};
    constexpr LitMarkLook ALONG{.m_color = {255, 128, 0},
                                .m_nAlpha = 128,
                                .m_fWidth = 2,
                                .m_output = LitMarkLook::LABEL_LINE};
    const sglVec3f first = GetOrigin(0), second = GetOrigin(1), gap = span.m_to - span.m_from;
    painter.PlaneSquare(m_frames[0]);
    painter.Line(first, first + gap, across);
    painter.Line(second - gap, second, across);
    painter.Line(first, second - gap, ALONG);
    painter.Line(first + gap, second, ALONG);
    painter.Distance(span);
    painter.Dot(first, LIT_ATTACH_NONE, LIT_COMPONENT_PLAIN);
}

// Two planes

void CLitDrawQuotationBetweenPlanes::Paint(LitMeasurePainter& painter) const {
    const LitSpanOrAngle measure = Measure();
    const auto* const span = std::get_if<LitSpan>(&measure);
    // Planes that meet have no gap, so the angle replaces the rectangle and the squares
    // altogether.
    if (!span) return painter.Angle(std::get<LitAngle>(measure));
    painter.PlaneSquare(m_frames[1]);
    PaintGap(painter, *span, {0, 0, 0});
    const sglVec3f gap = span->m_to - span->m_from;
    // The three corners that PaintGap leaves without a dot.
    for (const sglVec3f& corner : {GetOrigin(1), GetOrigin(0) + gap, GetOrigin(1) - gap})
        painter.Dot(corner, LIT_ATTACH_NONE, LIT_COMPONENT_PLAIN);
}

QString CLitDrawQuotationBetweenPlanes::FormatValue(const CLitUnitManager& units) const {
    return FormatMeasure(units, Measure());
}

const CLitQuotation::Table& CLitQuotationBetweenPlanes::GetMeasureProperties() const {
    static const auto s_table = [] {
        Table table;
        LitQuotationRows::AddLabel(table);
        LitQuotationRows::AddDimensionLine(table);
        LitQuotationRows::AddCenterValue(table);
        LitQuotationRows::AddBetweenCorners(table);
        LitQuotationRows::AddSide(table);
        return table;
    }();
    return s_table;
}

// A plane and a point

void CLitDrawQuotationPlanePoint::Paint(LitMeasurePainter& painter) const {
    const LitSpan span = Measure();
    PaintGap(painter, span, {0, 0, 128});
    painter.Dot(span.m_from, LIT_ATTACH_MODEL, {});
}

QString CLitDrawQuotationPlanePoint::FormatValue(const CLitUnitManager& units) const {
    return FormatMeasure(units, Measure());
}

void CLitQuotationPlanePoint::CopyFrom(const CLitModifiable& source) {
    // The base copies what both classes share, so a source of another class still passes that on
    // and leaves m_vFace as it was.
    CLitQuotationBetween::CopyFrom(source);
    if (const auto* const other = dynamic_cast<const CLitQuotationPlanePoint*>(&source))
        m_vFace = other->m_vFace;
}

const CLitQuotation::Table& CLitQuotationPlanePoint::GetMeasureProperties() const {
    static const auto s_table = [] {
        Table table;
        LitQuotationRows::AddLabel(table);
        LitQuotationRows::AddAttachLine(table);
        LitQuotationRows::AddCenterValue(table);
        LitQuotationRows::AddBetweenCorners(table);
        // The table is typed for the base class, so the accessor has to cast down; it yields null
        // for an owner of another class.
        table.AddField(
            MakePropertyPrototype<CLitPropVect>(u"Quotation.Face",
                                                {.m_nOff = LIT_PROP_VISIBLE | LIT_PROP_ANIMATABLE}),
            [](CLitQuotation& owner) { return dynamic_cast<CLitQuotationPlanePoint*>(&owner); },
            &CLitQuotationPlanePoint::m_vFace);
        LitQuotationRows::AddSide(table);
        return table;
    }();
    return s_table;
}

// The mark of a tool

void CLitDrawPlaneAndNormal::CopyFrom(const CLitModifiable& source) {
    CLitDrawText::CopyFrom(source);
    if (const auto* const other = dynamic_cast<const CLitDrawPlaneAndNormal*>(&source))
        m_frPlane = other->m_frPlane;
}

void CLitDrawPlaneAndNormal::DrawLeaders(const LitLabelView& view, const LitLabelLayout& layout) {
    // The square comes first, then the leaders of the plain label. The frame is passed on without
    // conversion, as it is already in the drawable's coordinates.
    LitMeasureGLPainter(*this, layout).PlaneSquare(m_frPlane);
    CLitDrawText::DrawLeaders(view, layout);
}
