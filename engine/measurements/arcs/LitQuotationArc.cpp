/*
 * Measures the length of an arc or a circle given by attach points in the world, and draws it.
 * FitArc and SetArcPoint both end in SetPoints, which refits the arc, places the measurement in
 * the arc's frame and takes the target anchor along if it sat at the former arc. The drawable
 * holds the points, the fitted arc and the length side by side, and the length is not derived
 * again when a single point changes. SetComplementary switches to the rest of the circle by a
 * series of property changes.
 */
#include "engine/measurements/arcs/LitQuotationArc.h"

#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/measurements/base/LitMeasurePainter.h"
#include "engine/measurements/base/LitQuotationRows.h"
#include "engine/scene/anchors/LitPropAnchor.h"

namespace {

/// By LitArcPoint.
constexpr QStringView ARC_POINT_KEYS[] = {u"Actor.Attach0", u"Actor.Attach1", u"Actor.Attach2",
                                          u"Actor.Attach3"};

/// Two frames of an arc are the same up to this, in each coordinate: in millimetres between their
/// origins, and between their axes.
constexpr float SAME_PLACE = 1e-2f, SAME_AXIS = 1e-2f;

const LitMeasurementRegistrar<CLitQuotationArc> s_arcRegistrar{"CLitQuotationArc"};

CLitQuotationArc& AsArc(CLitQuotation& measurement) {
    return dynamic_cast<CLitQuotationArc&>(measurement);
}

// The point is captured by value because the lambdas stay in the table after this returns. Writing
// goes through SetArcPoint, so it refits the arc but leaves the length as it is.
void AddArcPoint(CLitQuotation::Table& table, LitArcPoint which) {
    table.Add(
        MakePropertyPrototype<CLitPropVect>(ARC_POINT_KEYS[which], {.m_nOff = LIT_PROP_VISIBLE}),
        [which](CLitQuotation& measurement) {
            const auto* const drawable = measurement.GetDrawableAs<CLitDrawQuotationArc>();
            return drawable ? drawable->GetAttachPoints()[which] : sglVec3f();
        },
        [which](CLitQuotation& measurement, const sglVec3f& point) {
            AsArc(measurement).SetArcPoint(which, point);
        });
}

} // namespace

void CLitDrawQuotationArc::CopyFrom(const CLitModifiable& source) {
    CLitDrawQuotation::CopyFrom(source);
    if (const auto* const other = dynamic_cast<const CLitDrawQuotationArc*>(&source)) {
        m_fLength = other->m_fLength;
        m_vAttach = other->m_vAttach;
        m_arc = other->m_arc;
    }
}

void CLitDrawQuotationArc::SetAttachPoints(const LitArcPoints& points) {
    // Taken before the refit, which may move the main point. If that goes from (5, 0, 0) to (8, 0,
    // 0), a text at (5, 2, 0) ends up at (8, 2, 0).
    const sglVec3f offset = GetTextPosition() - GetMainPoint();
    m_vAttach = points;
    m_arc = LitMeasuredArc::Fit(points);
    SetTextPosition(GetMainPoint() + offset);
}

// The attach points are in the world, so the middle one is brought into the arc's frame and then
// scaled. Without an arc or a scale the target is the origin.
std::optional<sglVec3f> CLitDrawQuotationArc::GetLeaderTarget() const {
    if (!m_arc) return sglVec3f();
    return m_arc->m_frame.PointToLocal(m_vAttach[LIT_ARC_MIDDLE]) * m_scale.value_or(0);
}

std::optional<LitLabelLayout> CLitDrawQuotationArc::ComputeLayout(const LitLabelView& view) {
    return m_arc ? CLitDrawQuotation::ComputeLayout(view) : std::nullopt;
}

std::vector<sglVec3f> CLitDrawQuotationArc::GetEdgePoints() const {
    if (!m_arc || !m_scale) return {};
    const float radius = m_arc->m_fRadius * *m_scale;
    // The arc's frame has its origin at the start and its x axis towards the center, so the center
    // lies at (radius, 0, 0) and looks back along -x. With radius 10 a quarter turn runs from (0,
    // 0, 0) to (10, 10, 0).
    const CLitFrame center({radius, 0, 0}, {-1, 0, 0}, {0, 1, 0});
    const auto points = SampleArc<63>(center, radius, 0, m_arc->m_fSweep);
    return {points.begin(), points.end()};
}

void CLitDrawQuotationArc::Paint(LitMeasurePainter& painter) const {
    const std::vector<sglVec3f> points = GetEdgePoints();
    if (points.empty()) return;
    painter.Mark(points, {.m_output = LitMarkLook::LABEL_LINE, .m_nOutputPattern = -1});
    if (m_arc->m_bWholeCircle) return;
    for (const sglVec3f& point : {points.front(), points.back(), GetMainPoint()})
        painter.Dot(point, LIT_ATTACH_VERTEX, LIT_COMPONENT_POINT);
}

QString CLitDrawQuotationArc::FormatValue(const CLitUnitManager& units) const {
    return FormatScaled(units, m_fLength);
}

bool CLitQuotationArc::FitArc(const LitArcPoints& points) {
    Drawable* const drawable = GetDrawableAs<Drawable>();
    // Tried before anything is written, so points that make no arc leave the measurement
    // unchanged.
    const std::optional<LitMeasuredArc> arc = LitMeasuredArc::Fit(points);
    if (!drawable || !arc) return false;
    // Has to come before SetPoints, which reports the changed geometry at its end.
    drawable->m_fLength = arc->GetLength();
    SetPoints(points);
    return true;
}

void CLitQuotationArc::SetArcPoint(LitArcPoint which, const sglVec3f& point) {
    const Drawable* const drawable = GetDrawableAs<Drawable>();
    if (!drawable || drawable->GetAttachPoints()[which] == point) return;
    LitArcPoints points = drawable->GetAttachPoints();
    points[which] = point;
    SetPoints(points);
}

// Needs a drawable, which both callers have checked. Points that make no arc are stored all the
// same, but the measurement's frame and the anchor then stay where they are.
void CLitQuotationArc::SetPoints(const LitArcPoints& points) {
    Drawable& drawable = *GetDrawableAs<Drawable>();
    const std::optional<LitMeasuredArc> former = drawable.GetArc();
    drawable.SetAttachPoints(points);
    if (const std::optional<LitMeasuredArc>& arc = drawable.GetArc()) {
        PlaceAt(arc->m_frame);
        const std::optional<CLitFrame> start = FindAnchorFrame(LIT_ANCHOR_TARGET, LitAnchored::ARC);
        CLitAnchor* const anchor = FindAnchor(LIT_ANCHOR_TARGET);
        // Else the part has been moved or scaled since.
        if (former && start && IsNear(anchor->GetWorldFrame(), former->m_frame)) {
            // During an edit the anchor itself isn't touched here: a clone is moved and handed to
            // ChangeProperty. Otherwise the anchor is moved directly.
            const bool isEditing = m_pVornic && LitIsEditing(*m_pVornic);
            const LitRef<CLitAnchor> moved = isEditing ? LitClone(*anchor) : LitRef(anchor);
            moved->SetWorldFrame(arc->m_frame);
            if (isEditing) ChangeProperty(LitMake<CLitPropAnchor>(*moved), false);
        }
    }
    OnGeometryChanged();
}

void CLitQuotationArc::FollowAnchors() { FollowMeasuredEdge(); }

void CLitQuotationArc::OnSceneEntered() {
    // Comes first so that the base class already finds the anchor with the axes of the arc.
    CompleteAnchor();
    CLitQuotation::OnSceneEntered();
}

bool CLitQuotationArc::IsNear(const CLitFrame& frame, const CLitFrame& arc) const {
    // Only the distance between the origins depends on the document's unit and is converted; axes
    // have no unit. The z axis needs no test, as it follows from the other two.
    return frame.GetOrigin().equals(arc.GetOrigin(), FromMillimetres(m_pVornic, SAME_PLACE)) &&
           frame.GetXAxis().equals(arc.GetXAxis(), SAME_AXIS) &&
           frame.GetYAxis().equals(arc.GetYAxis(), SAME_AXIS);
}

// Gives the target anchor the axes of the arc when it holds a bare position or has its y axis
// reversed. An anchor that already agrees, belongs to the measurement itself or no longer lies at
// the start of the arc is left alone.
void CLitQuotationArc::CompleteAnchor() {
    const Drawable* const drawable = GetDrawableAs<Drawable>();
    CLitAnchor* const anchor = FindAnchor(LIT_ANCHOR_TARGET);
    if (!drawable || !drawable->GetArc() || !anchor || anchor->GetOwner() == this) return;
    const CLitFrame& arc = drawable->GetArc()->m_frame;
    // The parts of a document that is being opened have no place in the world yet.
    const auto* const part = dynamic_cast<const CLitKAssyGroup*>(anchor->GetOwner());
    const CLitFrame place = part ? part->GetWorldFrameAtRest() : CLitFrame();
    CLitFrame stored = *anchor;
    stored.ApplyMatrix(place.GetMatrix());
    // Tests the stored origin, placed by the part at rest, together with axes of the caller's
    // choice. Passing the arc's own axes leaves only the origin to be compared.
    const auto lies = [&](const sglVec3f& x, const sglVec3f& y) {
        return IsNear(CLitFrame(stored.GetOrigin(), x, y), arc);
    };
    const sglVec3f x = stored.GetXAxis(), y = stored.GetYAxis();
    if (IsNear(anchor->GetWorldFrame(), arc) || lies(x, y)) return;
    const bool isPoint = CLitFrame(anchor->GetOrigin(), {1, 0, 0}, {0, 1, 0}).IsNear(*anchor);
    const bool isTurnedOver = lies(x, -y) && !CLitFrame::IsMirrored(stored.GetMatrix());
    // Else the part has been moved since.
    if (!isTurnedOver && !(isPoint && lies(arc.GetXAxis(), arc.GetYAxis()))) return;
    // Brought back into the coordinates of the part: if an unturned part rests at (100, 0, 0) and
    // the arc starts at (103, 0, 0), the anchor gets the origin (3, 0, 0).
    CLitFrame frame = arc;
    frame.ApplyMatrix(place.GetInverseMatrix());
    // The cast limits the assignment to the frame, so the anchor keeps its owner and its other
    // members.
    static_cast<CLitFrame&>(*anchor) = frame;
    AddNeutralProperty(CLitPropAnchor::GetIDOf(LIT_ANCHOR_TARGET));
}

bool CLitQuotationArc::HasComplement() const {
    const Drawable* const drawable = GetDrawableAs<Drawable>();
    return drawable && drawable->GetArc() && !drawable->GetArc()->m_bWholeCircle;
}

void CLitQuotationArc::SetComplementary() {
    if (!HasComplement()) return;
    const Drawable& drawable = *GetDrawableAs<Drawable>();
    const LitMeasuredArc arc = *drawable.GetArc();
    // The label's place in the world and the anchor's frame are noted before the first change, as
    // the changes below may move both.
    const sglVec3f label = GetWorldFrame().PointToGlobal(drawable.GetTextPosition());
    const float rest = LitCircleMarks::TURN - arc.m_fSweep;
    const bool isAnchored = FindAnchorFrame(LIT_ANCHOR_TARGET).has_value();
    const CLitFrame start =
        isAnchored ? FindAnchor(LIT_ANCHOR_TARGET)->GetWorldFrame() : CLitFrame();
    // Which of the two arcs is measured doesn't change with the time.
    const LitEditsSettings choice;
    // Goes back from the start by half of the rest: a sweep of 90 degrees leaves 270, and -135
    // lies opposite the old middle at 45.
    ChangeValue<CLitPropVect>(ARC_POINT_KEYS[LIT_ARC_MIDDLE],
                              arc.m_frame.PointToGlobal(arc.GetPoint(-rest / 2)));
    // Needs its own change, because a new middle point doesn't touch the length. With radius 10
    // and a sweep of a quarter turn it becomes 10 * 4.712 = 47.12.
    ChangeValue<CLitPropNumerical<float>>(u"Length", rest * arc.m_fRadius);
    // The other arc sets out in the opposite direction.
    if (isAnchored) {
        CLitFrame frame;
        frame.SetFromXAndYAxes(start.GetOrigin(), start.GetXAxis(), -start.GetYAxis(), false);
        const LitRef<CLitAnchor> turned = LitClone(*FindAnchor(LIT_ANCHOR_TARGET));
        turned->SetWorldFrame(frame);
        ChangeProperty(LitMake<CLitPropAnchor>(*turned), false);
    }
    // Set for this one change only, which is how IsChangedInPart recognizes it. The label is
    // expressed in the new frame so that it stays where it was in the world.
    m_bChangesArc = true;
    ChangeValue<CLitPropVect>(u"Text.Position",
                              GetWorldFrame().PointToLocal(label) - GetPositionOrigin());
    m_bChangesArc = false;
}

bool CLitQuotationArc::IsChangedInPart(const CLitProperty& value) const {
    return m_bChangesArc && value.GetName() == u"Text.Position";
}

// Carries the difference between the kept and the former value over to the new one. With former
// (0, 0, 0), kept (1, 2, 3) and value (5, 5, 0) the result is (6, 3, -3). The casts throw unless
// all three are vectors, which holds for the one property that IsChangedInPart lets through.
LitRef<CLitProperty> CLitQuotationArc::MakeChanged(const CLitProperty& kept,
                                                   const CLitProperty& former,
                                                   const CLitProperty& value) const {
    const LitRef<CLitPropVect> changed = LitClone(dynamic_cast<const CLitPropVect&>(value));
    const sglVec3f apart = dynamic_cast<const CLitPropVect&>(kept).GetValue() -
                           dynamic_cast<const CLitPropVect&>(former).GetValue();
    // The axes of the other arc are those of this one, turned over around the first.
    changed->SetValue(changed->GetValue() + sglVec3f(apart.x, -apart.y, -apart.z));
    return changed;
}

// The text position is counted from here, so SetComplementary subtracts it after turning the
// label's place into local coordinates.
sglVec3f CLitQuotationArc::GetPositionOrigin() const {
    return GetDrawText() ? GetDrawText()->GetMainPoint() : sglVec3f();
}

void CLitQuotationArc::GetModifiers(CLitModifierList& list, bool all) {
    CLitQuotation::GetModifiers(list, all);
    if (!all) RemoveModifiers(list, {u"Text.CalloutAlignment"});
}

const CLitQuotation::Table& CLitQuotationArc::GetMeasureProperties() const {
    // Built once and shared, so whatever depends on a single measurement, such as whether the
    // button shows, is decided in callbacks that receive that measurement.
    static const auto s_table = [] {
        constexpr std::int32_t COMPLEMENTARY = 11614;
        Table table;
        LitQuotationRows::AddLabel(table);
        AddArcPoint(table, LIT_ARC_CIRCLE);
        LitQuotationRows::AddAction(
            table, u"Unknown",
            {.m_nLabel = COMPLEMENTARY, .m_nOff = LIT_PROP_ANIMATABLE | LIT_PROP_SAVE},
            [](CLitQuotation& measurement) { AsArc(measurement).SetComplementary(); })
            .Adjust([](CLitQuotation& measurement, CLitProperty& button) {
                button.SetVisible(AsArc(measurement).HasComplement());
            });
        LitQuotationRows::AddGeometry<Drawable>(
            table, MakeLengthPrototype(u"Length", {LIT_MEASURE_LENGTH}), &Drawable::m_fLength)
            .Adjust(&LitQuotationRows::HideOfEllipse);
        for (const LitArcPoint which : {LIT_ARC_START, LIT_ARC_END, LIT_ARC_MIDDLE})
            AddArcPoint(table, which);
        LitQuotationRows::AddBetweenCorners(table);
        return table;
    }();
    return s_table;
}
