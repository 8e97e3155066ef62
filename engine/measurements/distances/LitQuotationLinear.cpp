/*
 * Draws and words lengths that run from the origin along the x axis of the measurement. One kind
 * carries a given length along its edge; the other derives it from two anchors each time these are
 * followed. The drawable keeps the length as it was measured and applies the scale only for
 * drawing, so code that changes it must set m_fLength and not the scaled value.
 */
#include "engine/measurements/distances/LitQuotationLinear.h"

#include "engine/measurements/base/LitMeasurePainter.h"
#include "engine/measurements/base/LitQuotationRows.h"

namespace {

const LitMeasurementRegistrar<CLitQuotationLinear> s_linearRegistrar{"CLitQuotationLinear"};
const LitMeasurementRegistrar<CLitQuotationBetweenPoints> s_betweenPointsRegistrar{
    "CLitQuotationBetweenPoints"};

} // namespace

// Runs up the chain of bases first. A source that isn't a linear dimension leaves the length and
// the edge flag unchanged.
void CLitDrawQuotationLinear::CopyFrom(const CLitModifiable& source) {
    CLitDrawQuotation::CopyFrom(source);
    if (const auto* const other = dynamic_cast<const CLitDrawQuotationLinear*>(&source)) {
        m_fLength = other->m_fLength;
        m_bConstructionLine = other->m_bConstructionLine;
    }
}

void CLitDrawQuotationBetweenPoints::CopyFrom(const CLitModifiable& source) {
    CLitDrawQuotationLinear::CopyFrom(source);
    // A plain linear source has passed on its length by now, but can't tell about a box, so that
    // flag stays.
    if (const auto* const other = dynamic_cast<const CLitDrawQuotationBetweenPoints*>(&source))
        m_bOfBox = other->m_bOfBox;
}

void CLitDrawQuotationLinear::Paint(LitMeasurePainter& painter) const {
    // Drawn to scale: a stored length of 50 at scale 2 ends at x = 100. Without a scale the length
    // is 0 and the dimension shrinks to a point.
    const sglVec3f end{GetLength(), 0, 0};
    // Both flags are needed: one tells that an edge was measured, the other that construction is
    // to be shown.
    if (m_bConstructionLine && m_bShowConstruction)
        painter.Line(
            {}, end,
            {.m_nAlpha = 196, .m_nHiddenAlpha = 196, .m_nHiddenStipple = LitMarkLook::DASHED});
    painter.Distance({{}, end});
}

// Passes on the stored length and not GetLength, which has the scale in it already.
QString CLitDrawQuotationLinear::FormatValue(const CLitUnitManager& units) const {
    return FormatScaled(units, m_fLength);
}

// Sets only the number shown and reports the change. The Length row below goes through SetEdgeSize
// instead, with the present and the wanted length.
void CLitQuotationLinear::SetLength(float length) {
    if (Drawable* const drawable = GetDrawableAs<Drawable>()) drawable->m_fLength = length;
    OnGeometryChanged();
}

// Only x follows the given point: with the label at (10, 5, 0), the point (30, 8, 2) gives (30, 5,
// 0). Without a label the result is the origin.
sglVec3f CLitQuotationLinear::GetTextPoint(const sglVec3f& point) const {
    const CLitDrawText* const label = GetDrawText();
    if (!label) return {};
    return {point.x, label->GetTextPosition().y, label->GetTextPosition().z};
}

const CLitQuotation::Table& CLitQuotationLinear::GetMeasureProperties() const {
    static const auto s_table = [] {
        Table table;
        LitQuotationRows::AddLabel(table);
        LitQuotationRows::AddDimensionLine(table);
        LitQuotationRows::AddShowConstruction(table);
        LitQuotationRows::AddCenterValue(table);
        table.Add(
            MakeLengthPrototype(u"Length", {LIT_MEASURE_LENGTH}),
            [](CLitQuotation& owner) -> std::optional<float> {
                const Drawable* const drawable = owner.GetDrawableAs<Drawable>();
                return drawable ? std::optional(drawable->m_fLength) : std::nullopt;
            },
            [](CLitQuotation& owner, float length) {
                if (Drawable* const drawable = owner.GetDrawableAs<Drawable>())
                    owner.SetEdgeSize(drawable->m_fLength, length);
            });
        LitQuotationRows::AddGeometry<Drawable>(
            table,
            MakePropertyPrototype<CLitProp<bool>>(
                u"Quotation.Edge", {.m_nOff = LIT_PROP_VISIBLE | LIT_PROP_ANIMATABLE}),
            &Drawable::m_bConstructionLine);
        LitQuotationRows::AddBetweenCorners(table);
        return table;
    }();
    return s_table;
}

void CLitQuotationLinear::FollowAnchors() { FollowMeasuredEdge(); }

// Replaces the table of the base instead of extending it. There is no Length row, because
// FollowAnchors would overwrite a length typed in by the next one it measures.
const CLitQuotation::Table& CLitQuotationBetweenPoints::GetMeasureProperties() const {
    static const auto s_table = [] {
        Table table;
        LitQuotationRows::AddLabel(table);
        LitQuotationRows::AddDimensionLine(table);
        LitQuotationRows::AddCenterValue(table);
        LitQuotationRows::AddSide(table);
        LitQuotationRows::AddBetweenCorners(table);
        LitQuotationRows::AddGeometry<Drawable>(
            table,
            MakePropertyPrototype<CLitProp<bool>>(
                u"Quotation.Box", {.m_nOff = LIT_PROP_VISIBLE | LIT_PROP_ANIMATABLE}),
            &Drawable::m_bOfBox);
        return table;
    }();
    return s_table;
}

void CLitQuotationBetweenPoints::FollowAnchors() {
    Drawable* const drawable = GetDrawableAs<Drawable>();
    // The anchors are taken relative to a point close by, so their coordinates stay small and the
    // difference keeps its digits: around 1,000,000 a float can only step by 0.0625.
    const sglVec3f near = FindPointNearAnchors();
    const std::optional<CLitFrame> first = FindAnchorFrameFrom(near, 0),
                                   second = FindAnchorFrameFrom(near, 1);
    // If either anchor is missing, the measurement keeps its last place and length.
    if (!drawable || !first || !second) return;
    const LitSpan span{first->GetOrigin(), second->GetOrigin()};
    CLitFrame frame = KeepSide(span.GetFrame());
    // Up to here the frame is relative to the near point. It must be moved back before PlaceAt,
    // while the length isn't affected by the move.
    frame.Translate(near);
    PlaceAt(frame);
    drawable->m_fLength = span.GetLength();
}
