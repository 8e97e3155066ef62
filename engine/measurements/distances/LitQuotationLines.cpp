/*
 * Measures between two lines, as a distance or an angle, and between a line and a point. Two lines
 * form four sectors, and the label chooses the one to measure until that choice is stored in
 * m_sector. FollowAnchors stores it, dragging the label clears it, and the property row can do
 * either. Painting and text both start from Measure, so they agree on what is shown.
 */
#include "engine/measurements/distances/LitQuotationLines.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/measurements/base/LitMeasurePainter.h"
#include "engine/measurements/base/LitQuotationRows.h"

namespace {

const LitMeasurementRegistrar<CLitQuotationBetweenLines> s_betweenLinesRegistrar{
    "CLitQuotationBetweenLines"};
const LitMeasurementRegistrar<CLitQuotationLinePoint> s_linePointRegistrar{
    "CLitQuotationLinePoint"};

} // namespace

// Two lines

void CLitDrawQuotationBetweenLines::CopyFrom(const CLitModifiable& source) {
    CLitDrawQuotationBetween::CopyFrom(source);
    // An empty sector is copied as well, so the copy then goes by its own label.
    if (const auto* const other = dynamic_cast<const CLitDrawQuotationBetweenLines*>(&source))
        m_sector = other->m_sector;
}

// A stored sector wins over the label. Without one the answer can change whenever the label or a
// line moves.
LitSector CLitDrawQuotationBetweenLines::GetSector() const {
    return m_sector ? *m_sector : LitSector::Find(GetAxis(0), GetAxis(1), GetTextPosition());
}

LitSpanOrAngle CLitDrawQuotationBetweenLines::Measure() const {
    return MeasureBetweenLines(GetAxis(0), GetAxis(1), GetSector(),
                               FromMillimetres(GetVornic(), 0.01f));
}

void CLitDrawQuotationBetweenLines::Paint(LitMeasurePainter& painter) const {
    PaintLine(painter, 0);
    PaintLine(painter, 1);
    const LitSpanOrAngle measure = Measure();
    // The result holds either a span or an angle. The branch returns, so std::get below can rely
    // on finding an angle.
    if (const auto* const span = std::get_if<LitSpan>(&measure)) {
        painter.Distance(*span);
        return PaintGuides(painter, *span);
    }
    const auto& [vertex, first, second] = std::get<LitAngle>(measure);
    // Puts the end of an arm as far from the vertex as its line is long, in the same direction:
    // length 25 moves an end at 3 out to 25. A line without length gets 1, since an arm of 0 would
    // have no direction.
    const auto lengthen = [&](const sglVec3f& arm, float length) {
        return vertex + (arm - vertex).normalized() * (length > 0 ? length : 1);
    };
    painter.Angle({vertex, lengthen(first, GetSize(0)), lengthen(second, GetSize(1))});
    PaintGuides(painter, {vertex, vertex});
}

QString CLitDrawQuotationBetweenLines::FormatValue(const CLitUnitManager& units) const {
    return FormatMeasure(units, Measure());
}

// The base goes first, so that the sector is found with the new frames. Storing it keeps later
// moves from jumping to a neighbouring angle; if one is stored already, GetSector returns it and
// nothing changes.
void CLitQuotationBetweenLines::FollowAnchors() {
    CLitQuotationBetween::FollowAnchors();
    // While it is made, the label still goes to its place.
    const CLitSceneManager* const scene = GetVornic() ? GetVornic()->GetSceneManager() : nullptr;
    auto* const drawable = GetDrawableAs<Drawable>();
    if (drawable && drawable->IsAngle() && scene && scene->IsRegistered(this))
        drawable->m_sector = drawable->GetSector();
}

void CLitQuotationBetweenLines::OnLabelDragged() {
    // Must be cleared before the update, or GetSector would return the old sector and ignore where
    // the label was dropped.
    if (auto* const drawable = GetDrawableAs<Drawable>()) drawable->m_sector.reset();
    UpdateFromAnchors();
}

const CLitQuotation::Table& CLitQuotationBetweenLines::GetMeasureProperties() const {
    static const auto s_table = [] {
        Table table = MakeFeatureTable({u"Actor.Length1", u"Actor.Length2"},
                                       {u"Actor.Frame1", u"Actor.Frame2"}, LIT_MEASURE_LENGTH);
        // Documents number the sectors from 1; 0 is that of the label.
        table.Add(
            MakePropertyPrototype<CLitPropNumerical<std::uint32_t>>(
                u"Quotation.Sector", {.m_nOff = LIT_PROP_VISIBLE | LIT_PROP_ANIMATABLE}),
            [](CLitQuotation& measurement) -> std::uint32_t {
                const auto* const drawable = measurement.GetDrawableAs<Drawable>();
                // A distance has no sector and gives 0. An angle gives 1 to 4 even if its sector
                // still comes from the label.
                if (!drawable || !drawable->IsAngle()) return 0;
                const LitSector sector = drawable->GetSector();
                // The first line pointing back adds 1 and the second adds 2, so both forward is 1
                // and both back is 4.
                return 1 + sector.m_bFirstBack + 2 * sector.m_bSecondBack;
            },
            [](CLitQuotation& measurement, std::uint32_t number) {
                auto* const drawable = measurement.GetDrawableAs<Drawable>();
                if (!drawable) return;
                // Cleared first, so 0 and numbers above 4 leave the choice to the label. Number 3
                // becomes 2 in bits: the first line forward, the second back.
                drawable->m_sector.reset();
                if (number >= 1 && number <= 4)
                    drawable->m_sector = {.m_bFirstBack = bool((number - 1) & 1),
                                          .m_bSecondBack = bool((number - 1) & 2)};
                measurement.OnGeometryChanged();
            });
        return table;
    }();
    return s_table;
}

// A line and a point

void CLitDrawQuotationLinePoint::SetLine(const CLitLine& line) {
    // The line is object 0. Frame and length must be set together, because painting and measuring
    // use both.
    m_frames[0] = line.GetFrame();
    m_sizes[0] = float(line.GetLength());
}

std::optional<sglVec3f> CLitDrawQuotationLinePoint::GetLeaderTarget() const {
    constexpr float ON_LINE = 0.001f;
    const LitSpan span = Measure();
    // A point nearer than the limit counts as lying on the line, and the start of the span then
    // stands for the place.
    return span.GetLength() < FromMillimetres(GetVornic(), ON_LINE) ? std::optional(span.m_from)
                                                                    : std::nullopt;
}

void CLitDrawQuotationLinePoint::Paint(LitMeasurePainter& painter) const {
    PaintLine(painter, 0);
    const LitSpan span = Measure();
    // A point on the line gets no dimension, as FormatValue then gives a place. The guide to the
    // line's origin is drawn in both cases.
    if (!GetLeaderTarget()) painter.Distance(span);
    painter.Line(span.m_from, GetOrigin(0), LIT_MARK_GUIDE);
}

QString CLitDrawQuotationLinePoint::FormatValue(const CLitUnitManager& units) const {
    const std::optional<sglVec3f> onLine = GetLeaderTarget();
    return onLine ? FormatPlace(units, *onLine) : FormatMeasure(units, Measure());
}

const CLitQuotation::Table& CLitQuotationLinePoint::GetMeasureProperties() const {
    // Only the line has a length and a frame to show, so there is one row name of each where two
    // lines have two.
    static const Table s_table =
        MakeFeatureTable({u"Actor.Length1"}, {u"Actor.Frame"}, LIT_MEASURE_LENGTH);
    return s_table;
}
