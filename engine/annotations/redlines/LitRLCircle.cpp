/*
 * Makes a redline circle editable, by a table of properties and by dragging. The values live in
 * the drawable, which may be missing: getters then answer a default or null, and setters do
 * nothing. One table serves all circles; it is built on first use, and the circle in question is
 * handed to its rows, so whatever differs between circles has to be decided in their functions and
 * not while the table is built.
 */
#include "engine/annotations/redlines/LitRLCircle.h"

#include "engine/annotations/redlines/LitDrawRLCircle.h"
#include "engine/annotations/redlines/LitRedlineRows.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"

namespace {

enum CircleLabel : std::int32_t {
    CIRCLE_LABEL_WIDTH = 11700,
    CIRCLE_LABEL_RADIUS = 11701,
    CIRCLE_LABEL_NONE = 11744,
    CIRCLE_LABEL_FILL = 11745,
    CIRCLE_LABEL_GRADIENT = 11746,
    CIRCLE_LABEL_TYPE = 11747
};

using CircleRows = LitRedlineRows<CLitRLCircle>;

void AddCircleBackground(CircleRows::Table& table) {
    constexpr std::int32_t GROUP = 6;
    // A circle without a drawable counts as empty, so the conditions below can ask without
    // checking for null.
    const auto getBackground = [](CLitRLCircle& circle) {
        return circle.GetDrawable() ? circle.GetDrawable()->m_nBackground : LIT_CIRCLE_EMPTY;
    };
    // The labels follow the order of LitCircleBackground: none 0, gradient 1, filled 2.
    table.AddField(
        MakeChoicePrototype(u"Actor.Circle.Background", {CIRCLE_LABEL_TYPE, GROUP, 6},
                            {CIRCLE_LABEL_NONE, CIRCLE_LABEL_GRADIENT, CIRCLE_LABEL_FILL}),
        &CLitRLCircle::GetDrawable, &LitCircleData::m_nBackground);
    CircleRows::AddAlpha(table, 7);
    // The rows from here on are listed only while there is a background, by the condition at the
    // end. The alpha row stays above the mark because it also governs the outline.
    const std::size_t details = table.GetSize();
    CircleRows::AddBackgroundOpacity(table, &CLitRLCircle::GetDrawable,
                                     &LitCircleData::m_nBackgroundOpacity);
    CircleRows::AddColor(table, GROUP, 8);
    table
        .AddField(MakePropertyPrototype<CLitPropNumerical<float>>(u"Actor.Thickness",
                                                                  {CIRCLE_LABEL_WIDTH, GROUP, 9}),
                  &CLitRLCircle::GetDrawable, &LitCircleData::m_fThickness)
        .When([=](CLitRLCircle& circle) { return getBackground(circle) == LIT_CIRCLE_GRADIENT; })
        .Adjust([](CLitRLCircle& circle, CLitProperty& thickness) {
            // Has to agree with CLitDrawRLCircle::GetRing, which reads the same number as percent
            // of the radius or as pixels.
            const bool percent = circle.GetDrawable() && circle.GetDrawable()->m_bNewVersion;
            auto& number = static_cast<CLitPropNumerical<float>&>(thickness);
            number.SetRange(0, percent ? 100 : 300, true);
            number.SetPlainUnit(percent ? LitPlainUnit::Percent : LitPlainUnit::Pixel);
        });
    table.Since(details).When(
        [=](CLitRLCircle& circle) { return getBackground(circle) != LIT_CIRCLE_EMPTY; });
}

const CircleRows::Table& GetCircleProperties() {
    static const auto properties = [] {
        CircleRows::Table table;
        CircleRows::AddName(table);
        CircleRows::AddLocation(table, 3);
        table
            .Add(
                MakeLengthPrototype(u"Actor.Radius", {CIRCLE_LABEL_RADIUS, 0, 4}),
                [](CLitRLCircle& circle) {
                    return circle.GetDrawable() ? circle.GetDrawable()->m_fRadius : 0;
                },
                &CLitRLCircle::SetRadius)
            .Adjust([](CLitRLCircle&, CLitProperty& radius) { SlideToMultiple(radius, 20); });
        CircleRows::AddStayOnTop(table, 5);
        AddCircleBackground(table);
        // No `m_show` key is given, so these four rows don't depend on `m_bShowLine`.
        LitStrokeBinder<CLitRLCircle>{&CLitRLCircle::GetLineStyle,
                                      &CLitDrawLineStyle::m_pLineStroke}
            .AddTo(table, {.m_nGroup = 3,
                           .m_width = {u"ActorCurve.Line.Width", 20},
                           .m_opacity = {u"ActorCurve.Line.Opacity", 21},
                           .m_color = {u"ActorCurve.Line.Color", 22},
                           .m_type = {u"ActorCurve.Line.Type", 23}});
        CircleRows::AddCurveBorder(table, &CLitRLCircle::GetLineStyle);
        // Switching this doesn't convert the thickness: a stored 20 changes from 20 pixels to 20
        // percent.
        table.AddField(MakePropertyPrototype<CLitProp<bool>>(u"Actor.Circle.NewVersion",
                                                             {.m_nOff = LIT_PROP_VISIBLE}),
                       &CLitRLCircle::GetDrawable, &LitCircleData::m_bNewVersion);
        // Covers the rows added so far. The common and meta rows come after it on purpose of
        // order: they are offered without a drawable too.
        table.Since(0).When(&CLitRLCircle::GetDrawable);
        CircleRows::AddCommon(table);
        CircleRows::AddMetaProperties(table);
        return table;
    }();
    return properties;
}

} // namespace

CLitRLCircle* CLitRLCircle::Clone() const {
    auto* const copy = new CLitRLCircle(GetVornic());
    copy->CopyFrom(*this);
    return copy;
}

CLitDrawRLCircle* CLitRLCircle::GetDrawable() const { return FindDrawable<CLitDrawRLCircle>(); }

// Null is an accepted answer for LitStrokeBinder, whose rows then have no value and ignore being
// set.
CLitDrawLineStyle* CLitRLCircle::GetLineStyle() const {
    return GetDrawable() ? &*GetDrawable()->m_style : nullptr;
}

void CLitRLCircle::SetRadius(float radius) {
    // An infinite radius or one that is not a number leaves the circle as it was. A negative one
    // loses its sign, so -2 becomes 2.
    if (!GetDrawable() || !std::isfinite(radius)) return;
    GetDrawable()->m_fRadius = std::abs(radius);
    OnShapeChanged();
}

CLitColor CLitRLCircle::GetMarkColor() const {
    return GetDrawable() ? GetDrawable()->m_color : CLitColor();
}

void CLitRLCircle::SetMarkColor(const CLitColor& color) {
    if (GetDrawable()) GetDrawable()->m_color = color;
}

// Changes the radius by as much as the pointer has moved away from the centre, so the circle
// doesn't jump to the pointer when it is seized beside its line. With a radius of 10, a press at
// distance 9 and the pointer now at 12, the result is 13. Moving far inwards can make the sum
// negative, which SetRadius turns positive.
void CLitRLCircle::DragBody(CLitViewport& viewport, const QPoint& press, const QPoint& current) {
    if (!GetDrawable() || !viewport.GetCamera()) return;
    const CLitFrame& eye = viewport.GetCamera()->GetFrame();
    // The plane through the centre, parallel to the screen, is the one in which the circle is
    // seen; axis 2 is its normal.
    const CLitFrame plane(GetWorldFrame().GetOrigin(), eye.GetXAxis(), eye.GetYAxis());
    const auto distanceAt = [&](const QPoint& pixel) {
        const sglVec3f hit = plane.IntersectAxisWithPlane(viewport.GetPickAxis(pixel), 2);
        // Measured in the circle's own coordinates, as the radius is: in a frame scaled by 2, a
        // distance of 4 in the world counts as 2.
        return GetWorldFrame().PointToLocal(hit).length();
    };
    SetRadius(GetDrawable()->m_fRadius + distanceAt(current) - distanceAt(press));
}

void CLitRLCircle::DragHandle(const CLitAnchor& handle, bool dropped) {
    // Handles with other numbers are ignored.
    if (handle.m_nId == 0) CLitRedline::DragHandle(handle, dropped);
}

void CLitRLCircle::GetFramedComponents(std::vector<FramedComponent>& list) {
    // The list receives a copy, so changes to it don't reach the circle's own drawable.
    if (GetDrawable()) list.push_back({LitClone(*GetDrawable())});
}

void CLitRLCircle::GetModifiers(CLitModifierList& list, bool all) {
    if (all || IsUpdateEnabled()) GetCircleProperties().Append(*this, list, all);
}

LitRef<CLitIModifier> CLitRLCircle::FindModifier(std::int32_t id, bool all) {
    // The same condition as in GetModifiers, so that a property of a circle with updates disabled
    // is neither listed nor found unless `all` is set.
    return all || IsUpdateEnabled() ? GetCircleProperties().Find(*this, id, all) : nullptr;
}
