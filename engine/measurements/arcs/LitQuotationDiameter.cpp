/*
 * Shows one measured circle with its radius or its diameter, and lets both be edited through a
 * property table. The drawable works in the plane of the circle, with the centre at the origin:
 * Paint, the leader's target and the edge points take the scaled radius from GetRadius, while the
 * table and FormatValue start from the stored one. GetRadiusCount, 1 or 2, is what separates a
 * radius from a diameter in the shared code. When the scale is empty, the shapes and edge points
 * are left out and the leader goes to the centre. Setters that change the geometry call
 * OnGeometryChanged after they have stored the value.
 */
#include "engine/measurements/arcs/LitQuotationDiameter.h"

#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/measurements/base/LitMeasurePainter.h"
#include "engine/measurements/base/LitQuotationRows.h"

namespace {

/// Text numbers.
enum CircleMeasureLabel : std::int32_t {
    CIRCLE_DOUBLE = 11283,
    CIRCLE_DIAMETER = 11730,
    CIRCLE_SIMPLE = 11757,
    CIRCLE_TYPE = 11758,
    CIRCLE_SHOW_AXIS = 11761
};

constexpr QStringView SIMPLE_ARROW_KEY = u"ActorCurve.Extremity.Leader.Simple";
constexpr QStringView DOUBLE_ARROW_KEY = u"ActorCurve.Extremity.Leader";

const LitMeasurementRegistrar<CLitQuotationDiameter> s_diameterRegistrar{"CLitQuotationDiameter"};
const LitMeasurementRegistrar<CLitQuotationRadius> s_radiusRegistrar{"CLitQuotationRadius"};

bool IsShownSimple(const CLitQuotation& measurement) {
    const auto* const circle = measurement.GetDrawableAs<CLitDrawQuotationCircle>();
    return circle && circle->IsSimple();
}

LitRef<CLitIModifier> MakeCircleArrowModifier(CLitQuotation& measurement, bool simple) {
    return LitQuotationRows::MakeArrowModifier(
        measurement, simple ? SIMPLE_ARROW_KEY : DOUBLE_ARROW_KEY, !simple);
}

} // namespace

// The drawable

void CLitDrawQuotationCircle::CopyFrom(const CLitModifiable& source) {
    CLitDrawQuotation::CopyFrom(source);
    // A source of another kind fails the cast: its label is still copied, and the circle's own
    // values stay. Assigning the whole base struct also takes along fields that are added to it
    // later.
    if (const auto* const other = dynamic_cast<const CLitDrawQuotationCircle*>(&source))
        LitMeasuredCircle::operator=(*other);
}

sglVec3f CLitDrawQuotationCircle::GetLabelDirection() const {
    // The label's height above the plane is dropped, so a label at (3, 4, 7) gives (0.6, 0.8, 0).
    // One that lies right over the centre leaves a zero vector, which has no direction, and the x
    // axis stands in.
    const sglVec3f direction{GetTextPosition().x, GetTextPosition().y, 0};
    return direction.length() > 0 ? direction.normalized() : sglVec3f{1, 0, 0};
}

// Empty only for the dimension line of a circle that has a scale; the label is then centred on
// that line. Without a scale GetRadius is 0, so the target becomes the centre.
std::optional<sglVec3f> CLitDrawQuotationCircle::GetLeaderTarget() const {
    // An ellipse has only its centre.
    return IsSimple() || !m_scale ? std::optional(GetLabelDirection() * GetRadius()) : std::nullopt;
}

std::vector<sglVec3f> CLitDrawQuotationCircle::GetEdgePoints() const {
    // With a radius of 0 the samples would all fall on the centre and look like a measured edge.
    if (!m_scale) return {};
    const auto points = SampleArc<63>({}, GetRadius(), 0, m_fSweep);
    return {points.begin(), points.end()};
}

void CLitDrawQuotationCircle::Paint(LitMeasurePainter& painter) const {
    if (!m_scale) return;
    const CLitFrame center;
    LitCircleMarks{center, GetRadius(), m_fSweep, m_bShowRedline, m_bShowConstruction, m_bShowAxis}
        .Paint(painter);
    const sglVec3f direction = GetLabelDirection(), rim = direction * GetRadius();
    if (!IsSimple()) {
        // The line lies across the direction of the label: for a radius of 5 and a label along x,
        // it goes from (0, 5, 0) to (0, -5, 0). A radius gets the same line, and a dot at the
        // centre besides.
        painter.Distance({{-rim.y, rim.x, 0}, {rim.y, -rim.x, 0}});
        if (GetRadiusCount() == 1) painter.Dot({}, painter.m_nDotKind, {});
        return;
    }
    // A radius starts at the centre, since rim * (1 - 1) is zero; a diameter starts at the
    // opposite side, rim * (1 - 2).
    const sglVec3f start = rim * (1 - GetRadiusCount());
    painter.Stroke(std::array{start, rim}, 0.75f);
    painter.Arrow(rim, direction);
    // The leader brings the dot on the rim.
    painter.Dot(start, painter.m_nDotKind, {});
    painter.Dot({}, LIT_ATTACH_NONE, LIT_COMPONENT_POINT);
}

QString CLitDrawQuotationCircle::FormatValue(const CLitUnitManager& units) const {
    // The stored radius goes in, because FormatScaled applies the scale itself. With a radius of 5
    // and a scale of 2, a diameter passes 10 and shows 20; GetRadius here would count the scale
    // twice.
    return FormatScaled(units, GetRadiusCount() * m_fRadius);
}

// The actors

void CLitQuotationCircle::SetRadius(float radius) {
    auto* const circle = GetDrawableAs<CLitDrawQuotationCircle>();
    // An infinite radius or NaN is dropped before it can reach the geometry.
    if (!circle || !std::isfinite(radius)) return;
    circle->m_fRadius = radius;
    OnGeometryChanged();
}

void CLitQuotationCircle::SetLeaderExtremity(std::int32_t shape) {
    // An unchanged shape ends here, so that it doesn't touch the notes about the other key below.
    if (!GetAttachLine() || GetAttachLine()->m_nLeaderShape == shape) return;
    CLitQuotation::SetLeaderExtremity(shape);
    if (!m_pVornic || !LitIsEditing(*m_pVornic)) return;
    // The value of rest under the other key would undo this change when the document is opened.
    const std::int32_t other = CLitPropIDServer::Instance().GetID(
        IsShownSimple(*this) ? DOUBLE_ARROW_KEY : SIMPLE_ARROW_KEY);
    if (HasNeutralProperty(other)) AddNeutralProperty(other);
}

LitRef<CLitIModifier> CLitQuotationCircle::MakeExtremityEndModifier() {
    return MakeCircleArrowModifier(*this, IsShownSimple(*this));
}

void CLitQuotationCircle::FollowAnchors() { FollowMeasuredEdge(); }

CLitQuotation::Table CLitQuotationCircle::MakeCircleTable(const LitPropertyLook& valueLook) {
    using Circle = CLitDrawQuotationCircle;
    Table table;
    LitQuotationRows::AddLabel(table);
    LitQuotationRows::AddAttachLine(table);
    // Both keys get a row, and the conditions exclude each other, so one row applies at a time. A
    // drawable that isn't a circle counts as not simple. The lambdas copy `simple`, as they run
    // long after the loop has ended.
    for (const bool simple : {true, false})
        table
            .AddMaker(simple ? SIMPLE_ARROW_KEY : DOUBLE_ARROW_KEY,
                      [=](CLitQuotation& owner) { return MakeCircleArrowModifier(owner, simple); })
            .When([=](CLitQuotation& owner) { return IsShownSimple(owner) == simple; });
    LitQuotationRows::AddArrowSize(table);
    LitQuotationRows::AddShowRedline(table);
    LitQuotationRows::AddShowConstruction(table).When(
        [](CLitQuotation& owner) { return owner.GetDrawText()->m_bShowRedline; });
    table
        .Add(
            MakeLengthPrototype(u"Actor.Radius", valueLook),
            [](CLitQuotation& owner) {
                // Reading and writing are inverse: a diameter of 10 is stored as a radius of 5 and
                // read as 2 * 5.
                const Circle* const circle = owner.GetDrawableAs<Circle>();
                return circle ? circle->GetRadiusCount() * circle->m_fRadius : 0;
            },
            [](CLitQuotation& owner, float value) {
                if (Circle* const circle = owner.GetDrawableAs<Circle>())
                    owner.SetEdgeSize(circle->m_fRadius, value / circle->GetRadiusCount());
            })
        .Adjust(&LitQuotationRows::HideOfEllipse);
    LitQuotationRows::AddGeometry<Circle>(table,
                                          MakeChoicePrototype(u"Text.Attach.Type",
                                                              {CIRCLE_TYPE, ATTACH_GROUP},
                                                              {CIRCLE_SIMPLE, CIRCLE_DOUBLE}),
                                          &Circle::m_nAttachType);
    LitQuotationRows::AddGeometry<Circle>(
        table, MakePropertyPrototype<CLitProp<bool>>(u"Text.ShowAxisVertice", {CIRCLE_SHOW_AXIS}),
        &Circle::m_bShowAxis);
    // As a share of the circle, so that a whole one is exact in files.
    table.Add(
        MakePropertyPrototype<CLitProp<float>>(u"Quotation.Edge.Share",
                                               {.m_nOff = LIT_PROP_VISIBLE | LIT_PROP_ANIMATABLE}),
        [](CLitQuotation& owner) {
            const Circle* const circle = owner.GetDrawableAs<Circle>();
            return circle ? circle->m_fSweep / LitCircleMarks::TURN : 1;
        },
        [](CLitQuotation& owner, float share) {
            Circle* const circle = owner.GetDrawableAs<Circle>();
            // Written as a negation so that NaN is refused together with 0, negative shares and
            // those above 1. A share of 0.25 gives a sweep of a quarter turn.
            if (!circle || !(share > 0 && share <= 1)) return;
            circle->m_fSweep = share * LitCircleMarks::TURN;
            owner.OnGeometryChanged();
        });
    LitQuotationRows::AddBetweenCorners(table);
    return table;
}

LitRef<CLitPropString> CLitQuotationDiameter::GetStudioValue() const {
    const LitRef<CLitPropString> property = CLitQuotationCircle::GetStudioValue();
    // Trimming removes the blank after the sign when there is no value text.
    property->SetValue(QStringLiteral("Ø %1").arg(GetValueText()).trimmed());
    return property;
}

const CLitQuotation::Table& CLitQuotationDiameter::GetMeasureProperties() const {
    // Built at the first call and then shared by the measurements of this class, which is why the
    // rows are handed their owner and mustn't capture one.
    static const Table s_table = MakeCircleTable({CIRCLE_DIAMETER});
    return s_table;
}

const CLitQuotation::Table& CLitQuotationRadius::GetMeasureProperties() const {
    static const Table s_table = MakeCircleTable({LIT_MEASURE_RADIUS, 0, 14});
    return s_table;
}
