/*
 * Gives the drawables of measurements what they have in common. A kind describes its shapes once,
 * in Paint, and different painters turn that into a bound, a span, a picture on the screen or
 * components for vector output. The label and its leader are handled beside Paint, depending on
 * whether there is a leader target. Values pass through m_scale and the document's units on their
 * way to text. CLitDrawDimension is a ready kind with a fixed text and an optional line.
 */
#include "engine/measurements/base/LitDrawQuotation.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/measurements/base/LitMeasureComponents.h"
#include "engine/measurements/base/LitMeasureGLPainter.h"
#include "Fennix/values/LitUnitManager.h"
#include "platform/Texts.h"

namespace {

/// Finds how far a measurement reaches, and what its dimension line measures.
class LitMeasureExtent final : public LitMeasurePainter {
public:
    // The box starts as the label's point, so it isn't empty even if nothing is painted. Paint
    // runs in the body, when the members that its callbacks fill have been initialized; the
    // results are ready once the object exists.
    LitMeasureExtent(const CLitDrawQuotation& drawable, const sglVec3f& labelCorner)
        : LitMeasurePainter(drawable.GetTextPosition(), labelCorner, LIT_ATTACH_NONE),
          m_box(m_labelPoint, m_labelPoint) {
        drawable.Paint(*this);
    }

    // The span comes from the feet, which are the measured points, and the middle from the line
    // itself, which may lie apart from them. If a kind paints several lines, the last one decides
    // both.
    void Dimension(const LitDimensionLine& line) override {
        m_span = {line.m_startFoot, line.m_endFoot};
        m_middle = LitSpan{line.m_start, line.m_end}.GetMiddle();
        Stroke(std::array{line.m_start, line.m_end, line.m_startFoot, line.m_endFoot}, 1);
        for (const LitDimensionLine::Segment& segment : line.GetOvershoot())
            Stroke(segment, 1);
    }
    void Stroke(Points points, float) override {
        for (const sglVec3f& point : points)
            m_box.ExtendBy(point);
    }
    void Mark(Points points, const LitMarkLook&) override { Stroke(points, 1); }
    // Arrowheads don't enlarge the box.
    void Arrow(const sglVec3f&, const sglVec3f&) override {}
    // The arc is drawn a little inside of the label.
    void Sector(const sglVec3f& vertex, Points arc) override {
        // Takes the direction of the arc's middle sample and goes as far from the vertex as the
        // label is: with the vertex at the origin, a sample at (2, 0, 0) and a label 3 away, this
        // is (3, 0, 0). The arc must have points.
        m_middle =
            vertex + (arc[arc.size() / 2] - vertex).normalized() * m_labelPoint.distance(vertex);
    }
    void Dot(const sglVec3f& point, std::int32_t, std::optional<LitMeasureComponent>) override {
        m_box.ExtendBy(point);
    }

    CLitBBox m_box;
    std::optional<LitSpan> m_span;
    std::optional<sglVec3f> m_middle;
};

} // namespace

void CLitDrawQuotation::CopyFrom(const CLitModifiable& source) {
    CLitDrawText::CopyFrom(source);
    if (const auto* const other = dynamic_cast<const CLitDrawQuotation*>(&source)) {
        m_scale = other->m_scale;
        m_bBetweenCorners = other->m_bBetweenCorners;
    }
}

CLitBBox CLitDrawQuotation::GetExtent(const sglVec3f& labelCorner) const {
    CLitBBox box = LitMeasureExtent(*this, labelCorner).m_box;
    // Paint leaves out the leader, so its far end has to be added here.
    if (const std::optional<sglVec3f> target = GetLeaderTarget()) box.ExtendBy(*target);
    return box;
}

std::optional<LitSpan> CLitDrawQuotation::GetSpan() const {
    return LitMeasureExtent(*this, GetTextPosition()).m_span;
}

std::optional<sglVec3f> CLitDrawQuotation::FindMiddleForLabel() const {
    return LitMeasureExtent(*this, GetTextPosition()).m_middle;
}

void CLitDrawQuotation::computeBound() {
    m_bound = GetExtent(GetTextPosition());
    clearBoundDirty();
}

std::optional<LitLabelLayout> CLitDrawQuotation::ComputeLayout(const LitLabelView& view) {
    return IsCentered() ? ComputeCenteredLayout(view, GetTextPosition())
                        : CLitDrawText::ComputeLayout(view);
}

LitValue<CLitDrawLineStyle> CLitDrawQuotation::GetLineStyle() const {
    LitValue<CLitDrawLineStyle> style = m_lineStyle;
    // Otherwise only the stroke is replaced by that of the outline; the rest of the line style
    // stays.
    if (HasOwnStroke()) return style;
    style->m_pLineStroke->CopyFrom(*m_BorderStyle->m_pLineStroke);
    style->m_pLineStroke->m_bCustom = false;
    return style;
}

void CLitDrawQuotation::DrawLeaders(const LitLabelView& view, const LitLabelLayout& layout) {
    LitMeasureGLPainter painter(*this, layout);
    Paint(painter);
    // A centred label has no target, and so no leader to draw.
    if (GetLeaderTarget()) CLitDrawText::DrawLeaders(view, layout);
}

void CLitDrawQuotation::AppendComponents(std::vector<FramedComponent>& list,
                                         const CLitViewport* viewport) {
    const std::optional<LitWindowLabel> layout = LayOutInWindow(viewport);
    if (!layout) return;
    // A centred label goes into the list as a dimension without m_line, so that it brings its look
    // and its text but no second set of shapes.
    if (!GetLeaderTarget()) {
        const auto label = LitMake<CLitDrawDimension>();
        label->TakeLook(*this);
        label->m_shown = GetDisplayedText();
        list.push_back({label, {}, LIT_COMPONENT_DIMENSION_LABEL});
    }
    LitMeasureComponents painter(list, *this, *layout);
    Paint(painter);
}

QString CLitDrawQuotation::FormatPlace(const CLitUnitManager& units, const sglVec3f& point) const {
    const CLitUnit unit = units.GetLengthUnit();
    const sglVec3f place = GetWorldFrame().PointToGlobal(point);
    return QStringLiteral("%1 %2 %3")
        .arg(unit.FormatValue(place.x, false), unit.FormatValue(place.y, false),
             unit.FormatValue(place.z, false));
}

QString CLitDrawQuotation::FormatScaled(const CLitUnitManager& units, float length) const {
    constexpr int TEXT_NOT_MEASURABLE = 11735;
    // For example, an edge that was 10 long and has a scale of 1.5 is shown as 15.
    return m_scale ? FormatLength(units, *m_scale * length) : platform::text(TEXT_NOT_MEASURABLE);
}

float FromMillimetres(const CLitVornic* core, float length) {
    constexpr double METRES = 0.001;
    const CLitUnitManager* const units = core ? core->GetUnitManager() : nullptr;
    // Goes by way of metres, in double precision up to the end: 25 mm in a document in centimetres
    // is 0.025 / 0.01 = 2.5.
    return units ? float(length * METRES / units->GetLengthUnit().GetFactorToSI()) : length;
}

QString FormatLength(const CLitUnitManager& units, double length) {
    return units.GetLengthUnit().FormatValue(length, true);
}

QString FormatMeasure(const CLitUnitManager& units, const LitSpanOrAngle& measure) {
    if (const auto* const span = std::get_if<LitSpan>(&measure))
        return FormatLength(units, span->GetLength());
    return units.GetAngleUnit().FormatValue(std::get<LitAngle>(measure).GetValue(), true);
}

void CLitDrawDimension::CopyFrom(const CLitModifiable& source) {
    CLitDrawQuotation::CopyFrom(source);
    if (const auto* const other = dynamic_cast<const CLitDrawDimension*>(&source)) {
        m_shown = other->m_shown;
        m_line = other->m_line;
    }
}

void CLitDrawDimension::TakeLook(const CLitDrawText& source) {
    // Calls the copy of the plain label on purpose: scale, text and line of this dimension stay as
    // they are, even when the source is a measurement.
    CLitDrawText::CopyFrom(source);
    SetVornic(source.GetVornic());
}

void CLitDrawDimension::Paint(LitMeasurePainter& painter) const {
    // Without a line, only the text is shown.
    if (!m_line) return;
    painter.Dimension({.m_start = m_line->m_ends.m_from,
                       .m_end = m_line->m_ends.m_to,
                       .m_startFoot = m_line->m_feet.m_from,
                       .m_endFoot = m_line->m_feet.m_to,
                       .m_textPoint = painter.m_labelCorner,
                       .m_bDottedBase = m_line->m_bDottedBase,
                       .m_nDotKind = painter.m_nDotKind});
}
