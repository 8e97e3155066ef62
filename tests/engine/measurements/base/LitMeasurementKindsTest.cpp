/*
 * Puts measurements of many kinds on two plates and runs the same checks over the whole set: text,
 * units, pictures, saving, copying, dragging, vector output and nonsense input. SetUp calls the
 * Add functions, which place the measurements through the surveyor and note the name and the
 * expected labels of each in m_kinds. The tests loop over that list and look measurements up by
 * name, so names must differ, and they still work after a document is reopened. As the
 * measurements overlap in one scene, tests that judge or touch a single one show it alone with
 * ShowOnly first.
 */
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/annotations/lines/LitLineEnd.h"
#include "engine/measurements/arcs/LitQuotationAngle.h"
#include "engine/measurements/arcs/LitQuotationArc.h"
#include "engine/measurements/arcs/LitQuotationDiameter.h"
#include "engine/measurements/base/LitMeasurePainter.h"
#include "engine/measurements/distances/LitQuotationBetweenObjects.h"
#include "engine/measurements/distances/LitQuotationCircles.h"
#include "engine/measurements/distances/LitQuotationLinear.h"
#include "engine/measurements/distances/LitQuotationLines.h"
#include "engine/measurements/distances/LitQuotationPlanes.h"
#include "engine/measurements/distances/LitQuotationProjected.h"
#include "engine/measurements/values/LitQuotationCoord.h"
#include "engine/measurements/values/LitQuotationGDT.h"
#include "engine/measurements/values/LitQuotationMultiplePoints.h"
#include "engine/measurements/values/LitQuotationProperty.h"
#include "engine/scene/drawn/LitFramedComponent.h"
#include "tests/engine/measurements/MeasurementFixture.h"

namespace {

// The expected numbers follow from OnLeft at (-0.6, -0.25, 0) and OnRight at (0.6, 0.25, 0). These
// are 1.2 apart in x and 0.5 in y, hence 1.30 in a straight line. The move by (0.3, 0.3, 0) turns
// this into 1.5 and 0.8, hence 1.70. Kinds that measure along one direction show one of the
// components instead.
class LitMeasurementKindsTest : public MeasurementFixture {
protected:
    /// The label of a measurement, and the label when the right plate has moved by (0.3, 0.3, 0).
    struct Kind {
        QString name, label, moved;
    };

    void SetUp() override {
        // Must come first, since the Add functions use the surveyor, the plates and the unit
        // manager, which aren't made here.
        MeasurementFixture::SetUp();
        AddDistances();
        AddAnglesAndCircles();
        AddObjects();
        AddValues();
    }

    template <class Measurement, class... Prepare>
    void Add(const Kind& kind, const std::vector<Surveyor::Place>& places, Prepare... prepare) {
        // Labels are put at (0.1, 0.6, 0). For angles this is part of the expected value, because
        // the sector that holds the label is the one that is measured.
        m_surveyor->Add<Measurement>(kind.name, places, {0.1f, 0.6f, 0}, prepare...);
        m_kinds.push_back(kind);
    }
    static auto Sized(float size) {
        return [=](CLitQuotation& measurement) {
            // The size is captured by value, as the lambda is used after this function has
            // returned.
            measurement.GetDrawableAs<CLitDrawQuotationBetween>()->m_sizes = {size, size};
        };
    }
    Surveyor::Place LeftFace(const sglVec3f& normal) {
        return Surveyor::Face(m_left.get(), LEFT, normal);
    }
    Surveyor::Place RightFace(const sglVec3f& normal) {
        return Surveyor::Face(m_right.get(), RIGHT, normal);
    }

    void AddDistances() {
        Add<CLitQuotationLinear>({"linear", "0.40 mm", "0.40 mm"}, {OnRight()},
                                 [](CLitQuotationLinear& length) { length.SetLength(0.4f); });
        Add<CLitQuotationLinear>(
            {"edge", "0.40 mm", "0.40 mm"}, {OnRight()}, [](CLitQuotationLinear& length) {
                length.GetDrawableAs<CLitDrawQuotationLinear>()->m_bConstructionLine = true;
                length.SetLength(0.4f);
            });
        Add<CLitQuotationBetweenPoints>({"points", "1.30 mm", "1.70 mm"}, {OnLeft(), OnRight()});
        Add<CLitQuotationBetweenLines>({"lines", "0.50 mm", "0.80 mm"}, {OnLeft(), OnRight()},
                                       Sized(0.2f));
        Add<CLitQuotationLinePoint>({"line-point", "0.50 mm", "0.80 mm"}, {OnLeft(), OnRight()},
                                    Sized(0.2f));
        // The line runs from LEFT through RIGHT, so the point lies on it and its coordinates are
        // shown instead of a zero distance. After the move it is off the line by |0.3 * 0.5 - 0.3
        // * 1.2| / 1.3 = 0.16.
        Add<CLitQuotationLinePoint>({"on the line", "0.60 0.25 0.00", "0.16 mm"},
                                    {Surveyor::Line(m_left.get(), LEFT, RIGHT - LEFT), OnRight()});
        Add<CLitQuotationBetweenAxis>({"axes", "1.30 mm", "1.70 mm"}, {LeftFace(Z), RightFace(Z)},
                                      Sized(0.15f));
        // Axes that cross show the crossing point. One runs along x at y = -0.25, the other along
        // y at x = 0.6, and the move shifts just the second, to x = 0.9.
        Add<CLitQuotationBetweenAxis>({"axes meet", "0.60 -0.25 0.00", "0.90 -0.25 0.00"},
                                      {LeftFace(X), RightFace(Y)}, Sized(0.15f));
        Add<CLitQuotationBetweenCentres>({"centres", "1.30 mm", "1.70 mm"},
                                         {LeftFace(Z), RightFace(X)}, Sized(0.15f));
        Add<CLitQuotationBetweenPlanes>({"planes", "1.20 mm", "1.50 mm"},
                                        {LeftFace(X), RightFace(-X)});
        Add<CLitQuotationPlanePoint>({"plane-point", "0.50 mm", "0.80 mm"},
                                     {LeftFace(-Y), OnRight()});
        // This kind shows no value, so its label is expected to be empty. Its last two places
        // belong to no part.
        Add<CLitQuotationProjected>({"chain", "", ""},
                                    {OnLeft(), OnRight(), Surveyor::Point(nullptr, {0.5f, 0, 0.1f}),
                                     Surveyor::Point(nullptr, {})});
    }

    void AddAnglesAndCircles() {
        const auto degrees = [&](double value) {
            return m_core->GetUnitManager()->GetAngleUnit().FormatValue(value, true);
        };
        // The corner is the first place. The angle lies between the direction to the right plate,
        // (1.2, 0.5), and y, hence atan2(1.2, 0.5) with x before y.
        Add<CLitQuotationAngle>(
            {"angle", degrees(std::atan2(1.2, 0.5)), degrees(std::atan2(1.5, 0.8))},
            {OnLeft(), OnRight(), Surveyor::Point(m_left.get(), LEFT + Y * 0.2f)});
        const QString wide = degrees(0.75 * std::numbers::pi);
        // The lines cross at (0.1, -0.25), straight below the label, which therefore stands in the
        // sector from 45 to 180 degrees: 135. The move by (0.3, 0.3, 0) slides the second line
        // along itself, so nothing changes.
        Add<CLitQuotationBetweenLines>({"lines meet", wide, wide},
                                       {OnLeft(), Surveyor::Line(m_right.get(), RIGHT, X + Y)});
        const QString narrow = degrees(std::numbers::pi / 4);
        // The planes y = -0.25 and x + y = 0.85 meet at x = 1.1. Seen from there the label is up
        // and to the left, between 135 and 180 degrees, so the narrow sector is measured.
        Add<CLitQuotationBetweenPlanes>({"planes meet", narrow, narrow},
                                        {LeftFace(Y), RightFace(X + Y)});
        const auto sized = [](CLitQuotationCircle& circle) { circle.SetRadius(0.15f); };
        Add<CLitQuotationDiameter>({"diameter", "0.30 mm", "0.30 mm"}, {RightFace(Z)}, sized);
        Add<CLitQuotationRadius>({"radius", "0.15 mm", "0.15 mm"}, {RightFace(Z)}, sized);
        Add<CLitQuotationRadius>({"rounding", "0.30 mm", "0.30 mm"}, {RightFace(Z)},
                                 [](CLitQuotationCircle& circle) {
                                     circle.GetDrawableAs<CLitDrawQuotationCircle>()->m_fSweep = 1;
                                     circle.SetRadius(0.3f);
                                 });
        Add<CLitQuotationArc>(
            {"arc", "0.94 mm", "0.94 mm"}, {Surveyor::Point(m_right.get(), RIGHT + X * 0.3f)},
            [](CLitQuotationArc& arc) {
                // The first two points are the ends and the third lies between them. This is half
                // a circle of radius 0.3, so its length is 0.3 * pi = 0.94.
                arc.FitArc({RIGHT + X * 0.3f, RIGHT - X * 0.3f, RIGHT + Y * 0.3f, {}});
            });
    }

    void AddObjects() {
        using Generic = CLitDrawGeneric;
        const auto add = [&](const Kind& kind, const Generic& first, const Generic& second,
                             const sglVec3f& normal) {
            // Both places are made the same way for each pair; the generics alone decide what they
            // are taken for. The normal turns the left one, while the right one, taken as an edge,
            // runs along x.
            Add<CLitQuotationBetweenObjects>(
                kind, {LeftFace(normal), OnRight()}, [&](CLitQuotation& objects) {
                    objects.GetDrawableAs<CLitDrawQuotationBetweenObjects>()->m_generics = {first,
                                                                                            second};
                });
        };
        const Generic point, plane{Generic::LIT_GENERIC_PLANE, {}, {}};
        const Generic edge{Generic::LIT_GENERIC_EDGE, 0.2f, {}};
        const Generic circle{Generic::LIT_GENERIC_CIRCLE, {}, 0.14f};
        const QString square =
            m_core->GetUnitManager()->GetAngleUnit().FormatValue(std::numbers::pi / 2, true);
        add({"two edges", "0.50 mm", "0.80 mm"}, edge, edge, Z);
        // Counted from the axis of the circle, which runs along y through LEFT. Hence 1.20, the
        // gap in x, and neither the 1.30 between the places nor a distance to the rim.
        add({"circle, point", "1.20 mm", "1.50 mm"}, circle, point, Y);
        add({"plane, edge", "0.50 mm", "0.80 mm"}, plane, edge, Y);
        // The edge runs along x and pierces the plane x = -0.6 at its own height, so the move
        // changes y from 0.25 to 0.55 and leaves x as it is.
        add({"edge crosses", "Inter = -0.60 0.25 0.00  -  Angle = " + square,
             "Inter = -0.60 0.55 0.00  -  Angle = " + square},
            plane, edge, X);
        add({"two planes", square, square}, plane, plane, X);
        // The second object has a type that none of the others use. The pair must give an empty
        // label and still get through the other tests.
        add({"unknown", "", ""}, point, {7, {}, {}}, X);
    }

    void AddValues() {
        Add<CLitQuotationCoord>(
            {"coordinates", "x = 0.60\ny = 0.25\nz = 0.00", "x = 0.90\ny = 0.55\nz = 0.00"},
            {OnRight()});
        Add<CLitQuotationGDT>({"tolerance", "| GD&T", "| GD&T"}, {OnRight()},
                              [](CLitQuotation& label) { label.SetPreString("| GD&T"); });
        // Generic, because it is passed to measurements of different classes.
        const auto valued = [](auto& measurement) {
            measurement.SetPreString("Sum");
            measurement.SetValue(2000);
        };
        const auto sum = [&](const QString& name, CLitUnit::Type type) {
            const QString label =
                "Sum " + m_core->GetUnitManager()->GetUnit(type).FormatValue(2000, true);
            // The value is given and not measured between the plates, so the label stays the same
            // after the move.
            return Kind{name, label, label};
        };
        using enum CLitUnit::Type;
        const std::vector both{OnLeft(), OnRight()};
        Add<CLitQuotationVolume>(sum("volume", LIT_UNIT_VOLUME), {OnRight()}, valued);
        Add<CLitQuotationArea>(sum("area", LIT_UNIT_AREA), {OnRight()}, valued);
        Add<CLitQuotationPipeLength>(sum("pipe", LIT_UNIT_LENGTH), {OnRight()}, valued);
        Add<CLitQuotationVolumeMultiplePoints>(sum("volumes", LIT_UNIT_VOLUME), both, valued);
        Add<CLitQuotationAreaMultiplePoints>(sum("areas", LIT_UNIT_AREA), both, valued);
        Add<CLitQuotationPipeLengthMultiplePoints>(sum("pipes", LIT_UNIT_LENGTH), both, valued);
        // No value is set here or for the next one, so they show the words that stand for a
        // missing value.
        Add<CLitQuotationArea>({"no area", "Undefined", "Undefined"}, {OnRight()});
        Add<CLitQuotationPipeLengthMultiplePoints>({"no pipe", "Not measurable", "Not measurable"},
                                                   both);
    }

    // With nullptr nothing matches, so the whole set is hidden. That gives the bare picture that
    // others are compared with.
    void ShowOnly(const CLitActor* shown) {
        for (const Kind& kind : m_kinds)
            GetManager().SetActorVisibilityMode(
                Find(kind.name), Find(kind.name) == shown ? LIT_MODE_SHOWN : LIT_MODE_HIDDEN);
    }
    // The pictures are in the order of m_kinds, so that an index fits both. The last measurement
    // is left shown.
    std::vector<QImage> LookAtEach() {
        std::vector<QImage> pictures;
        for (const Kind& kind : m_kinds) {
            ShowOnly(Find(kind.name));
            pictures.push_back(Look());
        }
        return pictures;
    }

    std::vector<Kind> m_kinds;
};

TEST_F(LitMeasurementKindsTest, ValuesFollowThePartsAndTheUnit) {
    for (const Kind& kind : m_kinds)
        EXPECT_EQ(Find(kind.name)->GetTextString(), kind.label) << kind.name.toStdString();
    Move(*m_right, {0.3f, 0.3f, 0});
    const QImage firstFrame = Look();
    // The first frame after the move must already be final. A label or line that caught up one
    // frame late would make the second picture differ.
    EXPECT_TRUE(firstFrame == Look());
    for (const Kind& kind : m_kinds)
        EXPECT_EQ(Find(kind.name)->GetTextString(), kind.moved) << kind.name.toStdString();
    EXPECT_TRUE(Find("radius")->GetWorldFrame().GetOrigin().equals({0.9f, 0.55f, 0}, 1e-6f));

    UseInches();
    // Labels that ended in mm must now end in the inch sign. Angles, coordinates, areas and
    // volumes must not, which the comparison of the two conditions covers as well.
    for (const Kind& kind : m_kinds)
        EXPECT_EQ(Find(kind.name)->GetTextString().endsWith(u'"'), kind.moved.endsWith(" mm"))
            << kind.name.toStdString();
    // 1.70 / 25.4 = 0.067, for the plates are still in their moved places. Likewise 0.9 and 0.55
    // become 0.035 and 0.022.
    EXPECT_EQ(Find("points")->GetTextString(), "0.067 \"");
    EXPECT_EQ(Find("coordinates")->GetTextString(), "x = 0.035\ny = 0.022\nz = 0.000");
}

TEST_F(LitMeasurementKindsTest, DistancesAreThoseOfTheWorldOnAScaledPart) {
    CLitLocation location;
    // Doubles the left part about the origin, which takes its place from y = -0.25 to -0.5. The
    // distance to y = 0.25 is then 0.75 in the world, where lengths taken in the part's own frame
    // would be half as long.
    location.ApplyMatrix({{2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1}});
    Change<CLitPropLocation>(*m_left, u"Actor.Location", location);
    Look();
    for (const char* const name : {"lines", "line-point", "plane-point", "plane, edge"})
        EXPECT_EQ(Find(name)->GetTextString(), "0.75 mm") << name;
}

TEST_F(LitMeasurementKindsTest, LeadersOfValuesHaveTheChosenArrow) {
    for (const char* const name : {"coordinates", "tolerance"}) {
        CLitText& label = *Find(name);
        label.GetDrawText()->m_nAttachKind = LIT_ATTACH_SIMPLE;
        ShowOnly(&label);
        EXPECT_TRUE(ListKeys(label).contains("ActorCurve.Extremity.Leader")) << name;
        const auto look = [&](std::int32_t arrow) {
            Change<CLitPropEnum>(label, u"ActorCurve.Extremity.Leader", std::uint32_t(arrow));
            return Look();
        };
        // The two calls may run in either order. This does no harm, as each sets its own arrow
        // before it looks and the count of differences is symmetric.
        EXPECT_GT(CountDifferences(look(LIT_END_NONE), look(LIT_END_ROUND)), 10) << name;
        label.GetDrawText()->m_nAttachKind = LIT_ATTACH_MODEL;
        EXPECT_FALSE(ListKeys(label).contains("ActorCurve.Extremity.Leader")) << "it ends in a dot";
    }
}

TEST_F(LitMeasurementKindsTest, EachLooksTheSameAfterSavingAndReopening) {
    ShowOnly(nullptr);
    const QImage bare = Look();
    const std::vector<QImage> made = LookAtEach();
    SaveAndReopen();
    const std::vector<QImage> loaded = LookAtEach();
    SaveAndReopen();
    const std::vector<QImage> reloaded = LookAtEach();
    for (std::size_t i = 0; i < m_kinds.size(); ++i) {
        SCOPED_TRACE(m_kinds[i].name.toStdString());
        EXPECT_EQ(Find(m_kinds[i].name)->GetTextString(), m_kinds[i].label);
        // Makes sure that there is something to compare: two empty pictures would pass the checks
        // below.
        EXPECT_GT(CountDifferences(made[i], bare), 100);
        // A few pixels may change when a made measurement is first loaded. From then on saving
        // must change nothing, or a document would drift each time it is saved.
        EXPECT_LT(CountDifferences(made[i], loaded[i]), 10);
        EXPECT_EQ(CountDifferences(loaded[i], reloaded[i]), 0);
    }
}

TEST_F(LitMeasurementKindsTest, ACopyLooksLikeItsSourceAndListsEachKeyOnce) {
    for (const Kind& kind : m_kinds) {
        SCOPED_TRACE(kind.name.toStdString());
        CLitText* const source = Find(kind.name);
        ShowOnly(source);
        const QImage picture = Look();
        const LitRef<CLitText> copy = LitClone(*source);
        // The source must be hidden before the copy is shown, otherwise it would be seen in the
        // copy's place and the pictures would agree anyway.
        ShowOnly(nullptr);
        m_surveyor->Enter(*copy, "Copy");
        GetManager().SetActorVisibilityMode(copy.get(), LIT_MODE_SHOWN);
        EXPECT_EQ(typeid(*copy), typeid(*source));
        EXPECT_TRUE(Look() == picture);
        // The copy belongs to the scene but not to m_kinds, so ShowOnly doesn't reach it and it
        // has to be hidden here for the next round.
        GetManager().SetActorVisibilityMode(copy.get(), LIT_MODE_HIDDEN);
        EXPECT_EQ(ListKeys(*copy, true).removeDuplicates(), 0);
    }
}

TEST_F(LitMeasurementKindsTest, ALabelIsDraggedInOneStep) {
    for (const Kind& kind : m_kinds) {
        // Without text there is no box to take hold of.
        if (kind.label.isEmpty()) continue;
        SCOPED_TRACE(kind.name.toStdString());
        CLitText& text = *Find(kind.name);
        ShowOnly(&text);
        Look();
        const sglVec3f before = text.GetDrawText()->GetTextPosition();
        const auto moved = [&] { return text.GetDrawText()->GetTextPosition().distance(before); };
        // At about 200 pixels to the millimetre this is some 0.18 mm, well above the 0.1 that is
        // asked for below.
        const QPoint middle = GetBox(text).center().toPoint(), aside = middle + QPoint(-20, -30);
        Click(middle);
        ASSERT_EQ(GetSelected(), Objects{&text});
        Press(middle);
        MoveTo(aside);
        EXPECT_GT(moved(), 0.1);
        Type(Qt::Key_Escape);
        // The button is still down when Escape is typed. Letting go afterwards must not finish the
        // drag after all.
        Release(aside);
        EXPECT_LT(moved(), 1e-6) << "Escape";
        Drag(middle, aside);
        EXPECT_GT(moved(), 0.1);
        // One undo has to bring the label all the way back, which fails if the drag left several
        // steps in the history.
        GetHistory().Undo();
        EXPECT_LT(moved(), 1e-6) << "Undo";
        Click({5, 395});
    }
}

TEST_F(LitMeasurementKindsTest, AnAnchorIsDraggedInOneStep) {
    for (const Kind& kind : m_kinds) {
        CLitText& text = *Find(kind.name);
        ShowOnly(&text);
        // The frame is recorded by its origin and the ends of its x and y axes, so a turn is
        // noticed as well as a shift. Then come the label and the anchors; the index in a failure
        // message tells which of them moved.
        const auto describe = [&text] {
            std::vector<sglVec3f> places{text.GetWorldFrame().PointToGlobal({}),
                                         text.GetWorldFrame().PointToGlobal({1, 0, 0}),
                                         text.GetWorldFrame().PointToGlobal({0, 1, 0}),
                                         text.GetDrawText()->GetTextPosition()};
            for (const auto& [id, anchor] : text.GetAnchorMap())
                places.push_back(anchor->GetWorldFrame().GetOrigin());
            return std::pair(text.GetTextString(), places);
        };
        const auto before = describe();
        const auto expectNothingChanged = [&](const char* after) {
            const auto now = describe();
            EXPECT_EQ(now.first, before.first) << after;
            for (std::size_t i = 0; i < now.second.size(); ++i)
                EXPECT_LT(now.second[i].distance(before.second[i]), 1e-5) << after << i;
        };
        for (const auto& [id, anchor] : text.GetAnchorMap()) {
            // Places that hang on no part are passed over.
            if (!anchor->GetOwner()) continue;
            SCOPED_TRACE(kind.name.toStdString() + ", anchor " + std::to_string(id));
            // Anchors may lie close together on the screen. With one draggable at a time, the
            // press can't take hold of a neighbour.
            for (const auto& [other, handle] : text.GetAnchorMap())
                handle->m_bDraggable = other == id;
            GetSelections().Select(&text, true);
            Look();
            const QPoint handle = Seen(text.FindAnchor(id)), aside = handle + QPoint(14, -18);
            const sglVec3f place = text.FindAnchor(id)->GetWorldFrame().GetOrigin();
            const auto moved = [&] {
                return text.FindAnchor(id)->GetWorldFrame().GetOrigin().distance(place);
            };
            MoveTo(handle);
            Press(handle);
            MoveTo(aside);
            EXPECT_GT(moved(), 0.05);
            Type(Qt::Key_Escape);
            Release(aside);
            expectNothingChanged("Escape");
            EXPECT_EQ(GetSelected(), Objects{&text});
            Look();
            Drag(handle, aside);
            EXPECT_GT(moved(), 0.05);
            GetHistory().Undo();
            expectNothingChanged("Undo");
        }
        Click({5, 395});
    }
}

TEST_F(LitMeasurementKindsTest, VectorOutputLiesOnWhatIsDrawn) {
    ShowOnly(nullptr);
    const QImage bare = Look();
    for (const Kind& kind : m_kinds) {
        SCOPED_TRACE(kind.name.toStdString());
        CLitText& text = *Find(kind.name);
        ShowOnly(&text);
        const QImage picture = Look();
        // Takes a point in the camera's frame, finds its pixel and compares the square around it
        // with the bare picture. A reach of 2 gives a square of 5 by 5 pixels. Where the square
        // isn't wholly inside the picture there is nothing to compare, so the point counts as
        // good.
        const auto isNearInk = [&](const sglVec3d& seen, int reach) {
            const QPoint pixel =
                Project(m_viewport->GetCamera()->GetFrame().PointToGlobal(sglVec3f(seen)))
                    .toPoint();
            const QRect around(pixel - QPoint(reach, reach), pixel + QPoint(reach, reach));
            return !picture.rect().contains(around) || picture.copy(around) != bare.copy(around);
        };
        std::vector<FramedComponent> components;
        text.GetFramedComponents(components);
        int labels = 0, astray = 0;
        for (const auto& [component, frame, number] : components) {
            labels += dynamic_cast<CLitDrawText*>(component.get()) != nullptr;
            // Points that have no dot on the screen have one on paper.
            if (const auto* const dot = dynamic_cast<LitLineEnd*>(component.get());
                dot && dot->m_nShape == LIT_END_ROUND)
                continue;
            // An axis may end between two of its dashes.
            const auto* const line = dynamic_cast<CLitDrawPolyline*>(component.get());
            const bool isAxis =
                line && line->m_pLineStyle->m_pLineStroke->m_nPattern == LitMarkLook::OUTPUT_AXIS;
            const int reach = isAxis ? 6 : 2;
            // The component's frame is relative to the measurement, so the world frame has to be
            // applied to it before the lines can be compared with the screen.
            CLitFrame place = frame;
            place.ApplyMatrix(text.GetWorldFrame().GetMatrix());
            CLitDrawComponent::Segments segments;
            component->Vectorize(segments, place, &m_viewport->GetRenderer().GetDC());
            for (const auto& [part, lines] : segments)
                for (const auto& [from, to] : lines)
                    astray += !isNearInk(from, reach) || !isNearInk(to, reach);
        }
        // Exactly one text is expected for each kind, also for those whose label is empty.
        EXPECT_EQ(labels, 1);
        EXPECT_EQ(astray, 0);
    }
}

TEST_F(LitMeasurementKindsTest, SizesAndAnchorsThatMakeNoSenseAreSurvived) {
    // Zero, negative, huge and not a number. The last one fails any comparison, so a check such as
    // size <= 0 lets it through. There is no expected picture: setting the values and drawing has
    // to work.
    for (const float size : {0.0f, -1.0f, 1e30f, std::numeric_limits<float>::quiet_NaN()}) {
        for (const Kind& kind : m_kinds)
            for (const QStringView key :
                 {u"Length", u"Actor.Radius", u"Actor.Radius1", u"Actor.Length2"})
                if (Find(kind.name)->FindModifier(IdOf(key), true))
                    Set<Real>(*Find(kind.name), key, size);
        Look();
    }
    // Brings both places together, so directions between them have no length. The distance must
    // still read as zero.
    Move(*m_right, LEFT - RIGHT);
    Look();
    EXPECT_EQ(Find("points")->GetTextString(), "0.00 mm");
    // Takes the second place away before the first, so that measurements are updated with one
    // place left and then without it. The frame must keep a scale of 1 even then.
    for (const std::int32_t id : {1, 0}) {
        for (const Kind& kind : m_kinds) {
            CLitText& text = *Find(kind.name);
            text.RemoveAnchor(text.FindAnchor(id));
            text.UpdateFromAnchors();
            EXPECT_TRUE(text.GetWorldFrame().GetScale().equals({1, 1, 1}, 1e-5f));
        }
        Look();
    }
}

} // namespace
