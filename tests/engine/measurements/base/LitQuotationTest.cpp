/*
 * Checks the behaviour of single measurements in depth: how the label is put together with
 * symbols, tolerances and units, and how the value follows parts, curves, animations, views and
 * the mouse. Most tests add a measurement through the surveyor, change it by its properties, and
 * compare its text, its place or a picture with numbers worked out by hand. Many then go through
 * undo or through saving and reopening; after the latter, measurements are looked up by name
 * again, since the document has been loaded anew. A recurring case is a measurement whose part has
 * gone, which is set up by giving an anchor a handle that has a name but no target.
 */
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/annotations/curves/LitActorCurvePolyline.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/annotations/lines/LitLineEnd.h"
#include "engine/measurements/arcs/LitQuotationAngle.h"
#include "engine/measurements/arcs/LitQuotationArc.h"
#include "engine/measurements/arcs/LitQuotationDiameter.h"
#include "engine/measurements/distances/LitQuotationBetweenObjects.h"
#include "engine/measurements/distances/LitQuotationCircles.h"
#include "engine/measurements/distances/LitQuotationLinear.h"
#include "engine/measurements/distances/LitQuotationLines.h"
#include "engine/measurements/distances/LitQuotationPlanes.h"
#include "engine/measurements/values/LitQuotationCoord.h"
#include "engine/measurements/values/LitQuotationGDT.h"
#include "engine/measurements/values/LitQuotationMultiplePoints.h"
#include "engine/measurements/values/LitQuotationProperty.h"
#include "engine/passes/images/LitImageRequest.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/storage/io/LitFList.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/measurements/MeasurementFixture.h"

namespace {

class LitQuotationTest : public MeasurementFixture {
protected:
    CLitQuotation& AddDistance() {
        return *m_surveyor->Add<CLitQuotationBetweenPoints>("Distance", {OnLeft(), OnRight()},
                                                            {-0.2f, 0.5f, 0});
    }
    /// A quarter of a circle, on the left part.
    CLitQuotationArc& AddArc() {
        return *m_surveyor->Add<CLitQuotationArc>(
            "Arc", {Surveyor::Point(m_left.get(), X * 100)}, {90, 70, 0},
            [](CLitQuotationArc& made) {
                // The ends come first, then a point between them. That point needn't be the
                // middle: (80, 60, 0) also has the radius 100, and it is where the arc's main
                // point lies until the complement is taken.
                made.FitArc({X * 100, Y * 100, {80, 60, 0}, {}});
            });
    }
    /// Along x, from there.
    LitRef<CLitActorCurvePolyline> AddCurve(float length, const sglVec3f& start = {}) {
        const auto curve = LitMake<CLitActorCurvePolyline>(m_core.get());
        GiveDrawable(*curve, *LitMake<CLitDrawPolyline>());
        // Anchor 0 is the start and anchor 1 the end. Tests make the curve longer by moving anchor
        // 1.
        for (const std::int32_t id : {0, 1}) {
            const auto anchor = LitMake<CLitAnchor3D>();
            anchor->m_nId = id;
            anchor->SetOrigin(start + X * length * float(id));
            curve->AddAnchor(anchor.get());
        }
        m_surveyor->Enter(*curve, "Curve");
        return curve;
    }
    /// Brings x to y, and y to z.
    void TurnLeftPart() {
        CLitFrame frame = m_left->GetLocalFrame(), turn;
        // The third axis follows from the other two, so z goes to x. A point (80, 60, 0) ends up
        // at (0, 80, 60).
        turn.SetFromXAndYAxes({}, Y, Z);
        frame.ApplyMatrix(turn.GetMatrix());
        CLitLocation location = m_left->GetLocalLocation();
        location.SetFrame(frame, true);
        // Changed as a property rather than set on the frame, so that the turn is a step in the
        // history that a test can undo.
        Change<CLitPropLocation>(*m_left, u"Actor.Location", location);
    }
    void ExpectArcThrough(const sglVec3f& point) {
        // A frame has to be drawn first, so that the arc has followed its part. It is looked up by
        // name to work after reopening too.
        Look();
        const CLitText& arc = *Find("Arc");
        const sglVec3f middle =
            arc.GetWorldFrame().PointToGlobal(arc.GetDrawText()->GetMainPoint());
        EXPECT_TRUE(middle.equals(point, 0.01f)) << middle.x << ' ' << middle.y << ' ' << middle.z;
    }
};

TEST_F(LitQuotationTest, TheLabelIsComposedAroundTheValue) {
    CLitQuotation& distance = AddDistance();
    const QString room = distance.GetDrawText()->GetColumnSpacer();
    Change<CLitPropEnum>(distance, u"Actor.PreSymbol", LIT_SYMBOL_DIAMETER);
    // A symbol takes no characters of its own. The text leaves room for it with the column spacer,
    // which is why that is expected in front.
    EXPECT_EQ(distance.GetTextString(), room + "1.30 mm");
    Change<CLitPropString>(distance, u"Text.PreString", "2x");
    Change<CLitPropString>(distance, u"Text.PostString", " typ.");
    EXPECT_EQ(distance.GetTextString(), room + "2x 1.30 mm typ.");
    Change<CLitProp<bool>>(distance, u"Actor.DisplayValue", false);
    // Without the value, the space that parted it from the text before it must go too, or there
    // would be two spaces before "typ.".
    EXPECT_EQ(distance.GetTextString(), room + "2x typ.");
}

TEST_F(LitQuotationTest, OnlyAPlainNumberBehindASignIsATolerance) {
    constexpr std::int32_t POSITION = 10;
    // A unit is added to a number other than zero behind plus, minus or both. A decimal comma
    // becomes a point and outer spaces go, but the notation stays, as in 1e-1. Text that has a
    // unit already, "nan" and numbers behind another symbol are left as typed.
    const std::tuple<std::int32_t, QString, QString> cases[] = {
        {LIT_SYMBOL_PLUS_MINUS, "0.05", "0.05 mm"},
        {LIT_SYMBOL_PLUS_MINUS, "0,002", "0.002 mm"},
        {LIT_SYMBOL_MINUS, " 1e-1", "1e-1 mm"},
        {LIT_SYMBOL_PLUS, "0", "0"},
        {LIT_SYMBOL_PLUS, "0.004 \"", "0.004 \""},
        {LIT_SYMBOL_PLUS, "nan", "nan"},
        {POSITION, "0.05", "0.05"}};
    CLitQuotation& distance = AddDistance();
    for (const auto& [symbol, typed, shown] : cases) {
        // The sign goes first, since it decides what becomes of the text that is typed after it.
        Change<CLitPropEnum>(distance, u"Actor.PostSymbol", symbol);
        Change<CLitPropString>(distance, u"Text.PostString", typed);
        EXPECT_EQ(distance.GetDrawText()->GetSymbolString(LIT_SYMBOL_POST), shown);
    }

    // Also when the sign comes last.
    const auto getMiddle = [&] {
        return distance.GetDrawText()->GetSymbolString(LIT_SYMBOL_MIDDLE);
    };
    Change<CLitPropString>(distance, u"Text.MiddleString", "0.05");
    Change<CLitPropEnum>(distance, u"Actor.MiddleSymbol", LIT_SYMBOL_PLUS_MINUS);
    EXPECT_EQ(getMiddle(), "0.05 mm");
    // The unit must reach the neutral set as well, not just the text on the screen.
    const auto* const kept = dynamic_cast<const CLitPropString*>(
        distance.GetNeutralProperty(IdOf(u"Text.MiddleString")));
    ASSERT_TRUE(kept);
    EXPECT_EQ(kept->GetValue(), "0.05 mm");
    // The sign and the unit that it brought belong to one step, so a single undo takes both back.
    GetHistory().Undo();
    EXPECT_EQ(getMiddle(), "0.05");
}

TEST_F(LitQuotationTest, AToleranceStaysAsItIsFromFileToFile) {
    CLitQuotation& distance = AddDistance();
    UseInches();
    Change<CLitPropEnum>(distance, u"Actor.MiddleSymbol", LIT_SYMBOL_PLUS_MINUS);
    Change<CLitPropString>(distance, u"Text.MiddleString", "0.1");
    const QString label = distance.GetTextString();
    EXPECT_TRUE(label.endsWith(" 0.1 \"")) << label.toStdString();
    // Several rounds, because a unit that is added or converted again on loading would change the
    // label a little more each time.
    for (int i = 0; i < 3; ++i) {
        SaveAndReopen();
        EXPECT_EQ(Find("Distance")->GetTextString(), label);
    }
}

TEST_F(LitQuotationTest, AToleranceShowsItsUnitLikeItsValueAndKeepsIt) {
    CLitQuotation& distance = AddDistance();
    CLitQuotation& frame = *m_surveyor->Add<CLitQuotationGDT>("Frame", {OnLeft()}, Y);
    CLitUnit unit = m_core->GetUnitManager()->GetLengthUnit();
    // Sets how the unit's name is shown, refreshes the scene and checks both labels. A value and a
    // frame without a value must behave alike.
    const auto expectEnds = [&](std::int32_t shownName, const QString& end) {
        unit.m_nShowName = shownName;
        m_core->GetUnitManager()->SetLengthUnit(unit);
        GetScene().RefreshUnitAnnotations();
        for (const CLitText* const text : {&distance, &frame})
            EXPECT_TRUE(text->GetTextString().endsWith(end)) << text->GetTextString().toStdString();
    };
    // Any text ends with an empty one, so this call just hides the unit's name before the
    // tolerances are typed.
    expectEnds(CLitUnit::LIT_UNIT_NO_NAME, {});
    for (CLitQuotation* const text : {&distance, &frame}) {
        Change<CLitPropEnum>(*text, u"Actor.PostSymbol", LIT_SYMBOL_PLUS_MINUS);
        Change<CLitPropString>(*text, u"Text.PostString", "0.1");
    }
    expectEnds(CLitUnit::LIT_UNIT_NO_NAME, " 0.1");
    expectEnds(CLitUnit::LIT_UNIT_SHORT_NAME, " 0.1 mm");
    expectEnds(CLitUnit::LIT_UNIT_NO_NAME, " 0.1");
    unit.m_nRange = CLitUnit::LIT_UNIT_INCH;
    // The tolerance was typed in millimetres and isn't converted. As the document now counts in
    // inches, its unit has to be shown although names are hidden; a bare 0.1 would be read as
    // inches.
    expectEnds(CLitUnit::LIT_UNIT_NO_NAME, " 0.1 mm");
}

TEST_F(LitQuotationTest, TheSignOfASecondToleranceStandsBeforeItsNumber) {
    CLitUnit unit = m_core->GetUnitManager()->GetLengthUnit();
    unit.m_nShowName = CLitUnit::LIT_UNIT_NO_NAME;
    m_core->GetUnitManager()->SetLengthUnit(unit);
    CLitQuotation& distance = AddDistance();
    Change<CLitPropEnum>(distance, u"Actor.MiddleSymbol", LIT_SYMBOL_PLUS);
    Change<CLitPropString>(distance, u"Text.MiddleString", "0.1");
    Change<CLitPropEnum>(distance, u"Actor.PostSymbol", LIT_SYMBOL_MINUS);
    Change<CLitPropString>(distance, u"Text.PostString", "0.2");
    // The first tolerance carries a unit that isn't shown. This picture is compared with one where
    // the text has no unit at all, so a hidden unit that still took up room would push the second
    // sign away from its number.
    const QImage seen = Look();
    // As if no unit had ever been there.
    distance.GetDrawText()->SetSymbolString(LIT_SYMBOL_MIDDLE, "0.1");
    distance.UpdateText();
    EXPECT_EQ(Look(), seen);
}

TEST_F(LitQuotationTest, AToleranceHasTheUnitOfItsValue) {
    const std::vector places{OnLeft(), Surveyor::Point(m_right.get(), LEFT + X),
                             Surveyor::Point(m_left.get(), LEFT + Y)};
    const std::vector faces{Surveyor::Face(m_left.get(), LEFT, X),
                            Surveyor::Face(m_right.get(), RIGHT, Y)};
    const std::vector edges{Surveyor::Line(m_left.get(), LEFT, X),
                            Surveyor::Line(m_right.get(), LEFT, Y)};
    // The unit comes from what is measured and not from the class alone: lines, planes and objects
    // that meet show an angle, so their tolerance is in degrees, while they would show a length if
    // they were parallel.
    const std::pair<CLitQuotation*, QString> cases[] = {
        {m_surveyor->Add<CLitQuotationAngle>("Angle", places, Y), "0.5 Deg"},
        {m_surveyor->Add<CLitQuotationBetweenPlanes>("Planes", faces, Y), "0.5 Deg"},
        {m_surveyor->Add<CLitQuotationBetweenObjects>(
             "Objects", faces, Y,
             [](CLitQuotation& made) {
                 // The type of both objects has to be set before the measurement is worked out, as
                 // it makes two planes of them.
                 for (CLitDrawGeneric& face :
                      made.GetDrawableAs<CLitDrawQuotationBetweenObjects>()->m_generics)
                     face.m_nType = CLitDrawGeneric::LIT_GENERIC_PLANE;
             }),
         "0.5 Deg"},
        {m_surveyor->Add<CLitQuotationBetweenLines>("Lines", edges, Y), "0.5 Deg"},
        {m_surveyor->Add<CLitQuotationArea>("Area", {OnLeft()}, Y), "0.5 cm²"},
        {m_surveyor->Add<CLitQuotationVolume>("Volume", {OnLeft()}, Y), "0.5 cm³"}};
    for (const auto& [measurement, shown] : cases) {
        Change<CLitPropEnum>(*measurement, u"Actor.MiddleSymbol", LIT_SYMBOL_PLUS_MINUS);
        Change<CLitPropString>(*measurement, u"Text.MiddleString", "0.5");
        EXPECT_EQ(measurement->GetDrawText()->GetSymbolString(LIT_SYMBOL_MIDDLE), shown)
            << measurement->GetTextString().toStdString();
    }
}

TEST_F(LitQuotationTest, AnAngleIsAnotherOneOnlyWhereAPersonDragsItsLabel) {
    // Two lines through the origin at 60 and 120 degrees. A label above lies in the sector of 60
    // degrees, a label beside them in that of 120.
    const std::vector edges{Surveyor::Line(nullptr, {}, {0.5f, 0.8660254f, 0}),
                            Surveyor::Line(nullptr, {}, {-0.5f, 0.8660254f, 0})};
    CLitQuotation& angle = *m_surveyor->Add<CLitQuotationBetweenLines>("Angle", edges, Y);
    // A layout moves the label by itself and may put it in the other sector. The value must not
    // follow, neither in the text nor in what the drawable works out.
    for (int layout = 0; layout < LIT_ALIGN_LAYOUT_COUNT; ++layout) {
        angle.SetCalloutAlignment(layout);
        Look();
        const auto& drawable = *angle.GetDrawableAs<CLitDrawQuotation>();
        EXPECT_EQ(angle.GetValueText(), "60.00 Deg") << layout;
        EXPECT_EQ(drawable.FormatValue(*m_core->GetUnitManager()), "60.00 Deg") << layout;
    }

    angle.SetCalloutAlignment(LIT_ALIGN_FREE_3D);
    // The position is local to the measurement, so the place (0, 0.5, 0) in the world has to be
    // converted.
    const sglVec3f above = angle.GetWorldFrame().PointToLocal(Y / 2);
    angle.SetPosition(above);
    Look();
    const QPoint label = GetBox(angle).center().toPoint();
    Click(label);
    // At 200 pixels to the millimetre this takes the label from (0, 0.5) to about (0.6, 0.05).
    // That is beside the crossing, so the wide sector is chosen.
    Drag(label, label + QPoint(120, 90));
    EXPECT_EQ(angle.GetValueText(), "120.00 Deg");
    GetHistory().Undo();
    EXPECT_EQ(angle.GetValueText(), "60.00 Deg");
    GetHistory().Redo();
    EXPECT_EQ(angle.GetValueText(), "120.00 Deg");

    // Saved where a layout has put the label.
    angle.SetPosition(above);
    m_surveyor->Add<CLitQuotationBetweenLines>("Old", edges, Y);
    SaveAndReopen();
    EXPECT_EQ(Find<CLitQuotation>("Angle")->GetValueText(), "120.00 Deg");
    // Older documents have nothing but the label.
    Find<CLitQuotation>("Old")->GetNeutralSet()->RemoveProperty(IdOf(u"Quotation.Sector"));
    SaveAtRestAndReopen();
    EXPECT_EQ(Find<CLitQuotation>("Old")->GetValueText(), "60.00 Deg");
}

TEST_F(LitQuotationTest, AnAngleBetweenTurnedPartsOpensAsItWas) {
    CLitFrame turned;
    // Turns the right part by 120 degrees. Its line is given in the world at 60 degrees, so its
    // direction in the part's own frame is a different one.
    turned.SetFromXAndYAxes({}, {-0.5f, 0.8660254f, 0}, {-0.8660254f, -0.5f, 0});
    m_right->SetLocalFrame(turned);
    Look();
    m_surveyor->Add<CLitQuotationBetweenLines>(
        "Angle",
        std::vector{Surveyor::Line(m_left.get(), {}, X),
                    Surveyor::Line(m_right.get(), {}, {0.5f, 0.8660254f, 0})},
        {0.5f, 0.3f, 0});
    SaveAndReopen();
    Find<CLitQuotation>("Angle")->GetNeutralSet()->RemoveProperty(IdOf(u"Quotation.Sector"));
    SaveAtRestAndReopen();
    EXPECT_EQ(Find<CLitQuotation>("Angle")->GetValueText(), "60.00 Deg");
}

TEST_F(LitQuotationTest, TheLineBetweenAPlaneAndAPointKeepsItsLook) {
    auto* distance = m_surveyor->Add<CLitQuotationPlanePoint>(
        "Distance", {Surveyor::Face(m_left.get(), LEFT, X), OnRight()}, Y);
    // The line has to be switched on first; its colour is a property that applies while it is
    // shown.
    Change<CLitProp<bool>>(*distance, u"Text.Attach.Line.Show", true);
    Change<CLitPropColor>(*distance, u"Text.Attach.Line.Color", CLitColor(0, 255, 0));
    const QImage picture = Look();
    SaveAndReopen();
    EXPECT_LT(CountDifferences(picture, Look()), 20);
    EXPECT_TRUE(ListKeys(*Find("Distance")).contains("Text.Attach.Line.Color"));
}

TEST_F(LitQuotationTest, HalfAMillimetreIsADistanceInADocumentInMetresToo) {
    CLitUnit unit = m_core->GetUnitManager()->GetLengthUnit();
    // One unit of the document is now a metre, so the gap below is 0.0005. A fixed limit for what
    // counts as touching, made for millimetres, would take it for zero.
    unit.SetRangeLitToSI(CLitUnit::LIT_UNIT_METER);
    m_core->GetUnitManager()->SetLengthUnit(unit);
    const Surveyor::Place edge = Surveyor::Line(m_left.get(), {}, X);
    const auto read = [&](const sglVec3f& point) {
        return m_surveyor
            ->Add<CLitQuotationLinePoint>("Gap", {edge, Surveyor::Point(m_left.get(), point)}, Y)
            ->GetTextString();
    };
    EXPECT_EQ(read({0.1f, 0.0005f, 0}), "0.50 mm");
    // This point does lie on the line, so its coordinates are shown: 0.1 m is 100 mm.
    EXPECT_EQ(read({0.1f, 0, 0}), "100.00 0.00 0.00");
    // The axes are 5e-5 m apart, which is 0.05 mm and still has to read as a distance between
    // parallel axes.
    const auto* const axes = m_surveyor->Add<CLitQuotationBetweenAxis>(
        "Axes", {Surveyor::Face(m_left.get(), {}, Z), Surveyor::Face(m_left.get(), X * 5e-5f, Z)},
        Y);
    EXPECT_EQ(axes->GetTextString(), "0.05 mm");
}

TEST_F(LitQuotationTest, AMeasurementWaitsUnseenForPartsThatArentLoaded) {
    CLitQuotation& distance = AddDistance();
    const auto isShown = [&] {
        return distance.GetDrawText()->LayOutInWindow(m_viewport.get()).has_value();
    };
    EXPECT_TRUE(isShown());
    // A handle with neither a name nor a target stands for a part that is still to come. The
    // measurement is hidden but keeps its last text. The tests below give the handle a name, and
    // then the measurement stays visible.
    const auto part = LitMake<CLitHandle>();
    distance.FindAnchor(1)->SetOwnerHandle(part);
    distance.UpdateFromAnchors();
    EXPECT_FALSE(isShown());
    EXPECT_EQ(distance.GetTextString(), "1.30 mm");

    part->SetTarget(m_right.get(), false);
    // The part arrives in another place, with its point 0.15 to the right of LEFT. The value must
    // be measured afresh when the anchors are updated, not taken from before.
    Move(*m_right, LEFT - RIGHT + X * 0.15f);
    Look();
    distance.UpdateFromAnchors();
    EXPECT_TRUE(isShown());
    EXPECT_EQ(distance.GetTextString(), "0.15 mm");
}

TEST_F(LitQuotationTest, LengthsFollowTheCurvesThatTheyPointAt) {
    const auto first = AddCurve(1), second = AddCurve(0.5f);
    const Surveyor::Place onFirst = Surveyor::Point(first.get(), {}),
                          onSecond = Surveyor::Point(second.get(), {});
    auto& length = *m_surveyor->Add<CLitQuotationPipeLength>("Length", {onFirst}, Y);
    auto& total =
        *m_surveyor->Add<CLitQuotationPipeLengthMultiplePoints>("Total", {onFirst, onSecond}, Y);
    EXPECT_EQ(length.GetTextString(), "1.00 mm");
    EXPECT_EQ(total.GetTextString(), "1.50 mm");

    // The change is made on a clone and handed over as a property, so the curve hears of it in the
    // way it does for any other change.
    const auto end = LitClone(static_cast<CLitAnchor3D&>(*first->FindAnchor(1)));
    end->SetOrigin(X * 2);
    Set<CLitPropAnchor>(*first, u"Anchor.1", *end);
    // Reads the text as a property, before a frame has been drawn. The total must be up to date by
    // then: 2 + 0.5.
    EXPECT_EQ(
        dynamic_cast<CLitPropString&>(*total.GetPropertyById(IdOf(u"Text.String"))).GetValue(),
        "2.50 mm")
        << "before the next frame";
    Look();
    EXPECT_EQ(length.GetTextString(), "2.00 mm");
    EXPECT_EQ(total.GetTextString(), "2.50 mm");

    const auto target = LitClone(static_cast<CLitAnchor3D&>(*length.FindAnchor(0)));
    // Pointing the label at another curve changes its value at once, without a frame in between.
    target->SetOwner(second.get());
    Set<CLitPropAnchor>(length, u"Anchor.0", *target);
    EXPECT_EQ(length.GetTextString(), "0.50 mm");
}

TEST_F(LitQuotationTest, TheLastLengthStaysWhenItsCurveIsDeleted) {
    const auto curve = AddCurve(1);
    m_surveyor->Add<CLitQuotationPipeLength>("Length", {Surveyor::Point(curve.get(), {})}, Y);
    m_surveyor->Add<CLitQuotationPipeLengthMultiplePoints>("Total",
                                                           {Surveyor::Point(curve.get(), {})}, Y);
    const auto end = LitClone(static_cast<CLitAnchor3D&>(*curve->FindAnchor(1)));
    end->SetOrigin(X * 2);
    Set<CLitPropAnchor>(*curve, u"Anchor.1", *end);
    // Makes the new length the curve's state at rest. Saving at rest goes by that state, and the
    // labels must keep 2.00 and not the first 1.00.
    curve->CaptureNeutralSet();
    Look();
    CLitUICommands(m_viewport.get(), m_core.get()).DeleteActors({curve.get()});
    SaveAtRestAndReopen();
    for (const char* const name : {"Length", "Total"})
        EXPECT_EQ(Find(name)->GetTextString(), "2.00 mm") << name;
}

TEST_F(LitQuotationTest, VolumesAndAreasAreThoseOfThePartAsItIsSeen) {
    // These are in square and cubic millimetres: 100 is 1 cm² and 1000 is 1 cm³.
    m_right->StoreArea(100);
    m_right->StoreVolume(1000);
    // Doubled in size, the part has 4 times the area and 8 times the volume. The shift by -RIGHT
    // keeps its middle where it was, as 2 * RIGHT - RIGHT = RIGHT, so the drag below still ends on
    // it.
    m_right->SetLocalFrame(test::MakeScaled({2, 2, 2}, -RIGHT));
    const sglVec3f place{0, 0.8f, 0};
    // The label starts on the left part and is pulled over to the scaled one, whose values it must
    // take. It is hidden afterwards because the next label goes to the same place.
    const auto expect = [this](CLitText* label, const char* shown) {
        label->FindAnchor(0)->m_bDraggable = true;
        Look();
        GetSelections().Select(label);
        Look();
        Drag(Seen(label->FindAnchor(0)), Project(RIGHT).toPoint());
        EXPECT_EQ(label->GetTextString(), shown);
        GetManager().SetActorVisibilityMode(label, LIT_MODE_HIDDEN);
    };
    expect(m_surveyor->Add<CLitQuotationVolume>("Volume", {OnLeft()}, place), "8.00 cm³");
    expect(m_surveyor->Add<CLitQuotationArea>("Area", {OnLeft()}, place), "4.00 cm²");
    expect(m_surveyor->Add<CLitQuotationVolumeMultiplePoints>("Total", {OnLeft()}, place),
           "8.00 cm³");
}

TEST_F(LitQuotationTest, VolumesAndAreasFollowTheSizeOfThePart) {
    m_left->StoreArea(100);
    m_left->StoreVolume(1000);
    m_left->CaptureNeutralSet();
    m_surveyor->Add<CLitQuotationVolume>("Volume", {OnLeft()}, Y);
    m_surveyor->Add<CLitQuotationArea>("Area", {OnLeft()}, Y);
    m_surveyor->Add<CLitQuotationVolumeMultiplePoints>("Total", {OnLeft()}, Y);
    const auto expect = [this](const char* volume, const char* area) {
        Look();
        EXPECT_EQ(Find("Volume")->GetTextString(), volume);
        EXPECT_EQ(Find("Total")->GetTextString(), volume);
        EXPECT_EQ(Find("Area")->GetTextString(), area);
    };
    // Looks the part up by name, since this is also called after the document has been reopened.
    const auto scale = [this](const sglVec3f& factors) {
        CLitLocation location;
        location.SetFrame(test::MakeScaled(factors), true);
        Change<CLitPropLocation>(*Find<CLitActor>("Left"), u"Actor.Location", location);
    };
    expect("1.00 cm³", "1.00 cm²");
    Change<CLitPropNumerical<float>>(*m_left, u"Actor.Prop.Volume", 5000.0f);
    Change<CLitPropNumerical<float>>(*m_left, u"Actor.Prop.Area", 300.0f);
    expect("5.00 cm³", "3.00 cm²");
    // The volume and the area were changed in two steps, so two undos are needed.
    GetHistory().Undo();
    GetHistory().Undo();
    expect("1.00 cm³", "1.00 cm²");
    scale({2, 2, 2});
    expect("8.00 cm³", "4.00 cm²");
    SaveAtRestAndReopen();
    expect("8.00 cm³", "4.00 cm²");
    scale({2, 1, 1});
    // Stretched along one axis, the volume is still known, twice the first one. The area isn't: it
    // depends on how the surfaces lie to that axis, so there is no single factor for it.
    expect("2.00 cm³", "Undefined");
    GetHistory().Undo();
    expect("8.00 cm³", "4.00 cm²");
    // After this the scale belongs to the state at rest, so the labels can keep the scaled values
    // when the part is deleted.
    Find<CLitActor>("Left")->CaptureNeutralSet();
    CLitUICommands(m_viewport.get(), m_core.get()).DeleteActors({Find<CLitActor>("Left")});
    expect("8.00 cm³", "4.00 cm²");
}

TEST_F(LitQuotationTest, ATotalLengthIsThatOfWhatTheUserMakesItPointAt) {
    const auto first = AddCurve(1);
    // Lies below the first curve, so the mouse can hit the one without the other.
    AddCurve(0.5f, Y * -0.6f);
    m_surveyor->Add<CLitQuotationPipeLengthMultiplePoints>(
        "Total", {Surveyor::Point(first.get(), {})}, {0.3f, 0.6f, 0});
    SaveAndReopen();
    auto& total = *Find<CLitQuotationMultiplePoints>("Total");
    GetSelections().Select(&total);
    Look();
    std::optional<QPoint> icon;
    // The place of the icon isn't known here, so the row through the middle of the label is
    // searched from the left. The four pixels added lead from the icon's edge into it.
    for (int x = 0; x < SIZE.width() && !icon; ++x)
        if (const QPoint point(x, int(GetBox(total).center().y()));
            total.GetPointsDrawable()->IsOverSecondIcon(m_viewport.get(), point))
            icon = point + QPoint(4, 0);
    ASSERT_TRUE(icon) << "to pull leaders out of";

    // Ends in the middle of the second curve, which runs from x = 0 to 0.5. The new leader adds
    // its 0.5 to the total.
    Drag(*icon, Project({0.25f, -0.6f, 0}).toPoint());
    Look();
    EXPECT_EQ(total.GetTextString(), "1.50 mm");
    ASSERT_EQ(total.GetAnchorCount(), 2u);
    // The highest id belongs to the leader just pulled out. It is dropped on a mesh, which has no
    // length, and one such place makes the whole total not measurable.
    Drag(Seen(total.GetAnchorMap().rbegin()->second.get()), Project(LEFT).toPoint());
    Look();
    EXPECT_EQ(total.GetTextString(), "Not measurable");
    // Two drags were made, so the first undo brings back both curves and the second one leaves the
    // first curve alone.
    for (const QString& before : {QStringLiteral("1.50 mm"), QStringLiteral("1.00 mm")}) {
        GetHistory().Undo();
        Look();
        EXPECT_EQ(total.GetTextString(), before);
    }
}

TEST_F(LitQuotationTest, OnScreenACoordinatesLabelTakesNoRoomButItsPoint) {
    auto& label =
        *m_surveyor->Add<CLitQuotationCoord>("Coordinates", {OnLeft()}, Y, [](CLitQuotation& made) {
            const auto system = LitMake<CLitAnchor3D>();
            system->m_nId = 1003;
            // Far away from the point. If this anchor counted, the bound would be some 500 long.
            system->SetOrigin(X * 500);
            made.AddAnchor(system.get());
        });
    label.SetCalloutAlignment(LIT_ALIGN_FREE_2D);
    EXPECT_LT(label.GetWorldBound().GetDiagonal(), 0.01f);
}

TEST_F(LitQuotationTest, AMeasurementKeepsItsValueAndPlaceWhenItsPartHasGone) {
    CLitQuotation& distance = AddDistance();
    Change<CLitPropString>(distance, u"Text.PreString", "2x");
    distance.CaptureNeutralSet();
    const auto part = LitMake<CLitHandle>();
    part->SetName("gone");
    distance.FindAnchor(1)->SetOwnerHandle(part);
    const sglMatrixf place = distance.GetWorldFrame().GetMatrix();
    // Wipes out the frame, so the right place afterwards must come from what was kept when the
    // neutral set was captured and not from what happens to be there still.
    distance.SetLocalFrame({});
    distance.UpdateFromAnchors();
    EXPECT_EQ(distance.GetTextString(), "2x 1.30 mm");
    EXPECT_EQ(distance.GetWorldFrame().GetMatrix(), place);
    EXPECT_TRUE(distance.GetDrawText()->LayOutInWindow(m_viewport.get()));
}

TEST_F(LitQuotationTest, CoordinatesFollowThePointThatIsPulledOffAPartThatHasGone) {
    auto& label = *m_surveyor->Add<CLitQuotationCoord>(
        "Coordinates", {OnRight()}, Y, [](CLitQuotation& made) {
            const auto system = LitMake<CLitAnchor3D>();
            system->m_nId = 1003;
            made.AddAnchor(system.get());
        });
    CLitAnchor& point = *label.FindAnchor(0);
    const auto part = LitMake<CLitHandle>();
    part->SetName("gone");
    // The frame given with the handle says where the part was, so the point has a place although
    // the part has gone.
    point.SetOwnerHandle(part, LitMake<CLitFrame>(m_right->GetWorldFrame()));
    point.m_bDraggable = true;
    label.CaptureNeutralSet();
    Look();
    const QString former = label.GetTextString();
    const QRectF box = GetBox(label);
    Click(GetBox(label).center().toPoint());
    Look();
    // With the origin at pixel (300, 200) and 200 pixels to the millimetre, this is (0, -0.9),
    // where there is no part. The anchor then stands free, which is why its handle must be gone.
    Drag(Seen(&point), {300, 380});
    EXPECT_FALSE(point.GetOwnerHandle());
    EXPECT_EQ(label.GetTextString(), "x = 0.00\ny = -0.90\nz = 0.00");
    EXPECT_TRUE(label.GetWorldFrame().GetOrigin().equals({0, -0.9f, 0}, 0.01f));
    GetHistory().Undo();
    Look();
    EXPECT_EQ(label.GetTextString(), former);
    // Undo has to restore the label's place too, to the exact box.
    EXPECT_EQ(GetBox(label), box);
    GetHistory().Redo();
    EXPECT_EQ(label.GetTextString(), "x = 0.00\ny = -0.90\nz = 0.00");
}

TEST_F(LitQuotationTest, CoordinatesFollowTheirPointInASystemThatHasGone) {
    auto& label = *m_surveyor->Add<CLitQuotationCoord>(
        "Coordinates", {OnRight()}, Y, [](CLitQuotation& made) {
            const auto anchor = LitMake<CLitAnchor3D>();
            anchor->m_nId = CLitQuotationCoord::SYSTEM_ANCHOR;
            const auto system = LitMake<CLitHandle>();
            system->SetName("gone");
            // The system has gone as well, but its frame is known: its origin is at x = 0.5. The
            // point at (0, -0.9) therefore reads x = -0.5, and the first one 0.6 - 0.5 = 0.1.
            anchor->SetOwnerHandle(system, LitMake<CLitFrame>(X * 0.5f, X, Y));
            made.AddAnchor(anchor.get());
        });
    label.FindAnchor(0)->m_bDraggable = true;
    label.CaptureNeutralSet();
    Click(GetBox(label).center().toPoint());
    Look();
    Drag(Seen(label.FindAnchor(0)), {300, 380});
    EXPECT_EQ(label.GetTextString(), "x = -0.50\ny = -0.90\nz = 0.00");
    GetHistory().Undo();
    Look();
    EXPECT_EQ(label.GetTextString(), "x = 0.10\ny = 0.25\nz = 0.00");
}

TEST_F(LitQuotationTest, AMeasurementWhosePartHasGoneShowsWhatItMeasuredAtRestWhenItWasSaved) {
    CLitQuotation& distance = AddDistance();
    Change<CLitPropEnum>(distance, u"Actor.PreSymbol", LIT_SYMBOL_DIAMETER);
    distance.CaptureNeutralSet();
    // Changed after the neutral set was captured, so the text in front differs from the one at
    // rest while the value is taken from there.
    Change<CLitPropString>(distance, u"Text.PreString", "A");
    const auto save = [&](const platform::XmlDocument& document) {
        Look();
        distance.SaveXML(document.root(), nullptr);
    };
    // Empties the value before loading, so that a number can't simply be left over from before.
    // Trimming removes the room kept for the diameter sign.
    const auto open = [&](const platform::XmlDocument& document) {
        distance.SetValueText({});
        distance.LoadNeutral(document.documentElement(), {});
        distance.UpdateFromAnchors();
        return distance.GetTextString().trimmed();
    };
    // Puts the right point straight above the left one, at y = 0.95, which is 1.20 away. Captured
    // on the next line, this becomes the distance at rest.
    Move(*m_right, {-1.2f, 0.7f, 0});
    m_right->CaptureNeutralSet();
    const platform::XmlDocument atRest, exploded, edited;
    save(atRest);
    // Now it is 2.20 on the screen but still 1.20 at rest. Both documents must give 1.20, whatever
    // was seen when they were saved.
    Move(*m_right, Y);
    save(exploded);
    EXPECT_EQ(distance.GetValueText(), "2.20 mm");

    const auto part = LitMake<CLitHandle>();
    part->SetName("gone");
    distance.FindAnchor(1)->SetOwnerHandle(part);
    EXPECT_EQ(open(atRest), "A 1.20 mm");
    EXPECT_EQ(open(exploded), "A 1.20 mm");
    Change<CLitPropString>(distance, u"Text.PreString", "2x");
    // Saved again while the part is missing. The value can't be measured any more, so it has to be
    // carried over from the earlier document.
    save(edited);
    EXPECT_EQ(distance.GetTextString().trimmed(), "2x 1.20 mm");
    EXPECT_EQ(open(edited), "2x 1.20 mm");
}

TEST_F(LitQuotationTest, AMeasurementWhosePartHasGoneReadsRightInAnotherUnit) {
    CLitQuotation& distance = AddDistance();
    distance.CaptureNeutralSet();
    const auto part = LitMake<CLitHandle>();
    part->SetName("gone");
    // With the frame of the missing part at hand, the distance can be worked out again, even after
    // the value has been emptied.
    distance.FindAnchor(1)->SetOwnerHandle(part, LitMake<CLitFrame>(m_right->GetWorldFrame()));
    distance.SetValueText({});
    distance.UpdateFromAnchors();
    EXPECT_EQ(distance.GetValueText(), "1.30 mm");
    CLitUnit unit = m_core->GetUnitManager()->GetLengthUnit();
    for (const auto& [range, text] : {std::pair{CLitUnit::LIT_UNIT_CENTIMETER, "0.13 cm"},
                                      {CLitUnit::LIT_UNIT_MILLIMETER, "1.30 mm"}}) {
        // As a view moves the other part.
        Move(*m_left, X);
        Look();
        unit.m_nRange = range;
        m_core->GetUnitManager()->SetLengthUnit(unit);
        GetScene().RefreshUnitAnnotations();
        // The unit was changed while the left part was away. When it comes back, the label must
        // show the distance at rest in the new unit, and neither the old text nor the distance
        // from the moved place.
        Move(*m_left, -X);
        Look();
        EXPECT_EQ(distance.GetValueText(), text);
    }
}

TEST_F(LitQuotationTest, AMeasurementWhosePartHasGoneReadsWhatIsTyped) {
    const auto lose = [this](CLitQuotation& measurement) {
        measurement.CaptureNeutralSet();
        const auto part = LitMake<CLitHandle>();
        part->SetName("gone");
        measurement.FindAnchor(0)->SetOwnerHandle(part,
                                                  LitMake<CLitFrame>(m_right->GetWorldFrame()));
        measurement.UpdateFromAnchors();
    };
    auto& bore = *m_surveyor->Add<CLitQuotationDiameter>("Bore", {OnRight()}, Y);
    auto& corner = *m_surveyor->Add<CLitQuotationCoord>("Corner", {OnRight()}, Y);
    lose(bore);
    lose(corner);
    const QString former = bore.GetTextString();
    // For a diameter, the property called Actor.Radius holds the diameter, so typing 10 reads
    // 10.00 mm.
    Change<Real>(bore, u"Actor.Radius", 10.0f);
    EXPECT_EQ(bore.GetTextString().trimmed(), "10.00 mm");
    GetHistory().Undo();
    EXPECT_EQ(bore.GetTextString(), former);
    // The other format puts the coordinates on one line. It must take effect although the point's
    // part has gone.
    Change<CLitProp<bool>>(corner, u"QuotationCoord.CoordFormat", false);
    EXPECT_EQ(corner.GetTextString(), "x = 0.60 y = 0.25 z = 0.00");
}

TEST_F(LitQuotationTest, ATextQuotesNoRadiusOfAnEllipse) {
    auto& bore = *m_surveyor->Add<CLitQuotationDiameter>("Bore", {OnLeft()}, Y);
    const auto text = AddText("", m_left.get(), {});
    // Quotes a property of the measurement by its ident. The unit written after the reference
    // counts as part of the quoted value: it is shown once with it and disappears when there is no
    // value.
    text->SetString("Bore $(" + bore.GetIdent() + "#Actor.Radius)  mm!");
    Change<Real>(bore, u"Actor.Radius", 10.0f);
    EXPECT_EQ(text->GetDrawText()->GetDisplayedText(), "Bore 10.00 mm!");
    // Stretched along x, the circle becomes an ellipse, which has no single radius to quote.
    Change<Real>(*m_left, u"Scale.X", 2.0f);
    Look();
    EXPECT_EQ(text->GetDrawText()->GetDisplayedText(), "Bore !");
}

// There, the place that is known of the part is coarser than the digits that are shown.
TEST_F(LitQuotationTest, AMeasurementFarAwayWhosePartHasGoneFollowsAnotherUnit) {
    // Parent of both parts, so that one move takes them far away together without changing their
    // distance. The fixture's parts are replaced for the helpers that use them.
    const auto machine = AddMesh("Machine", 0, 0);
    m_left = AddMesh("Left", LEFT.x, LEFT.y, machine.get());
    m_right = AddMesh("Right", RIGHT.x, RIGHT.y, machine.get());
    CLitQuotation& distance = AddDistance();
    // The gap in x becomes 1.2 + 44.006 = 45.206. Together with 0.5 in y this is 45.21.
    Move(*m_right, {44.006f, 0, 0});
    // At 200000, neighbouring float values are 1/64 apart, about 0.016, while the label shows
    // steps of 0.01. Working the distance out again from the kept places could change the last
    // digit.
    Move(*machine, {200000, 0, 0});
    Look();
    ASSERT_EQ(distance.GetValueText(), "45.21 mm");
    machine->CaptureNeutralSet();
    distance.CaptureNeutralSet();
    const auto part = LitMake<CLitHandle>();
    part->SetName("gone");
    distance.FindAnchor(1)->SetOwnerHandle(part, LitMake<CLitFrame>(m_right->GetWorldFrame()));
    distance.UpdateFromAnchors();
    EXPECT_EQ(distance.GetValueText(), "45.21 mm");
    CLitUnit unit = m_core->GetUnitManager()->GetLengthUnit();
    unit.m_nRange = CLitUnit::LIT_UNIT_CENTIMETER;
    m_core->GetUnitManager()->SetLengthUnit(unit);
    GetScene().RefreshUnitAnnotations();
    EXPECT_EQ(distance.GetValueText(), "4.52 cm");
}

TEST_F(LitQuotationTest, AToleranceWhosePartHasGoneSaysWhatIsTyped) {
    CLitQuotation& tolerance = *m_surveyor->Add<CLitQuotationGDT>("Tolerance", {OnRight()}, Y);
    Change<CLitPropString>(tolerance, u"Text.PreString", "| 0.1 | A | B");
    tolerance.CaptureNeutralSet();
    const auto part = LitMake<CLitHandle>();
    part->SetName("gone");
    tolerance.FindAnchor(0)->SetOwnerHandle(part);
    // Typed after the part has gone, so it is newer than the text in the neutral set and must win
    // over it.
    Change<CLitPropString>(tolerance, u"Text.PreString", "| 0.1 | A");
    tolerance.UpdateFromAnchors();
    EXPECT_EQ(tolerance.GetTextString().trimmed(), "| 0.1 | A");
}

TEST_F(LitQuotationTest, TheLeastDistanceOfObjectsStaysWhenOneHasGone) {
    auto& distance = *m_surveyor->Add<CLitQuotationBetweenObjects>("Gap", {OnLeft(), OnRight()}, Y);
    // As in the test of distances at rest, the points are now 1.20 apart. The handle below comes
    // without a frame, so the value can only be the one that was saved.
    Move(*m_right, {-1.2f, 0.7f, 0});
    m_right->CaptureNeutralSet();
    Look();
    const platform::XmlDocument document;
    distance.SaveXML(document.root(), nullptr);
    const auto part = LitMake<CLitHandle>();
    part->SetName("gone");
    distance.FindAnchor(1)->SetOwnerHandle(part);
    distance.SetValueText({});
    distance.LoadNeutral(document.documentElement(), {});
    distance.UpdateFromAnchors();
    EXPECT_EQ(distance.GetTextString().trimmed(), "1.20 mm");
}

TEST_F(LitQuotationTest, AxesThatAreNearlyParallelAreMeasuredWhereTheDimensionIsDrawn) {
    constexpr float HALF_A_DEGREE = 0.0087f;
    const auto& distance = *m_surveyor->Add<CLitQuotationBetweenAxis>(
        "Axes",
        {Surveyor::Face(m_left.get(), LEFT, Z),
         Surveyor::Face(m_right.get(), RIGHT + Z * 50, {HALF_A_DEGREE, 0, 1})},
        Y);
    const auto span = distance.GetDrawableAs<CLitDrawQuotation>()->GetSpan();
    ASSERT_TRUE(span);
    EXPECT_EQ(distance.GetValueText(), QStringLiteral("%1 mm").arg(span->GetLength(), 0, 'f', 2));
}

TEST_F(LitQuotationTest, PropertiesAreListedWhileTheyApply) {
    CLitQuotation& distance = AddDistance();
    auto& bore = *m_surveyor->Add<CLitQuotationDiameter>("Bore", {OnLeft()}, Y);
    auto& corner = *m_surveyor->Add<CLitQuotationCoord>("Corner", {OnLeft()}, Y);
    const auto lists = [](CLitModifiable& object, const char* key) {
        return ListKeys(object).contains(key);
    };
    EXPECT_FALSE(lists(distance, "Length"));
    EXPECT_FALSE(lists(corner, "Text.PreString"));
    EXPECT_FALSE(lists(distance, "Text.Attach.Line.Color"));
    Change<CLitProp<bool>>(distance, u"Text.Attach.Line.Show", true);
    EXPECT_TRUE(lists(distance, "Text.Attach.Line.Color"));
    EXPECT_TRUE(lists(distance, "ActorCurve.Extremity.Size"));
    Change<CLitPropEnum>(distance, u"ActorCurve.Extremity.Leader", LIT_END_NONE);
    // The size belongs to the arrow, so it is listed no longer once the line ends in none.
    EXPECT_FALSE(lists(distance, "ActorCurve.Extremity.Size"));

    EXPECT_TRUE(lists(bore, "ActorCurve.Extremity.Leader"));
    Change<CLitPropEnum>(bore, u"ActorCurve.Extremity.Leader", LIT_END_UPPER_HALF_ARROW);
    Change<CLitPropEnum>(bore, u"Text.Attach.Type", LIT_CIRCLE_SIMPLE);
    // With this kind of attachment the arrow has a property of its own, with a shorter name list
    // to choose from; the shape chosen before must be in it.
    EXPECT_FALSE(lists(bore, "ActorCurve.Extremity.Leader"));
    const auto arrow = bore.GetPropertyById(IdOf(u"ActorCurve.Extremity.Leader.Simple"));
    EXPECT_TRUE(dynamic_cast<CLitPropEnum&>(*arrow).GetItems().contains(LIT_END_UPPER_HALF_ARROW));
    Change<CLitPropEnum>(bore, u"ActorCurve.Extremity.Leader.Simple", LIT_END_RHOMBUS);
    Change<Real>(bore, u"Actor.Radius", 10.0f);
    // The value typed is the diameter, so the drawable has half of it.
    EXPECT_EQ(bore.GetDrawableAs<CLitDrawQuotationCircle>()->m_fRadius, 5);
    SaveAndReopen();
    EXPECT_EQ(Find("Bore")->GetAttachLine()->m_nLeaderShape, LIT_END_RHOMBUS);
    EXPECT_EQ(Find("Bore")->GetTextString(), "10.00 mm");
}

TEST_F(LitQuotationTest, TheLabelSlidesAlongItsLineAndIsCentredOnIt) {
    auto& gap = *m_surveyor->Add<CLitQuotationBetweenPlanes>(
        "Gap", {Surveyor::Face(m_left.get(), LEFT, X), Surveyor::Face(m_right.get(), RIGHT, X)},
        {-0.3f, 0.7f, 0});
    const auto isAt = [&](const sglVec3f& place) {
        return gap.GetWorldFrame()
            .PointToGlobal(gap.GetDrawText()->GetTextPosition())
            .equals(place, 0.02f);
    };
    Look();
    const QPoint middle = GetBox(gap).center().toPoint();
    Press(middle);
    // The mouse goes 1.2 to the right and 0.75 down, but the label just gets from x = -0.3 to 0.9
    // and stays at y = 0.7, on its line.
    Release(middle + QPoint(240, 150), Qt::AltModifier);
    EXPECT_TRUE(isAt({0.9f, 0.7f, 0}));
    gap.SetCalloutAlignment(LIT_ALIGN_FREE_2D);
    // Centring also ends the layout in the window, since the label's place is now one in the
    // scene: midway between the planes at x = -0.6 and 0.6.
    Change<CLitPropAction>(gap, u"Quotation.CenterValue", true);
    EXPECT_TRUE(isAt({0, 0.7f, 0}));
    EXPECT_EQ(gap.GetCalloutAlignment(), LIT_ALIGN_FREE_3D);
}

TEST_F(LitQuotationTest, TheLabelOfAnAngleIsCentredOnItsArc) {
    // The planes x = -0.6 and x + y = 0.85 meet at (-0.6, 1.45), so the label stands 1.5 below
    // that and the arc has this radius. Its middle is 22.5 degrees off the vertical: x = -0.6 +
    // 1.5 * 0.383 = -0.026 and y = 1.45 - 1.5 * 0.924 = 0.064.
    auto& angle = *m_surveyor->Add<CLitQuotationBetweenPlanes>(
        "Angle",
        {Surveyor::Face(m_left.get(), LEFT, X), Surveyor::Face(m_right.get(), RIGHT, X + Y)},
        {-0.6f, -0.05f, 0});
    ASSERT_EQ(angle.GetValueText(), "45.00 Deg");
    // Again, it stays there.
    for (int i = 0; i < 2; ++i) {
        Change<CLitPropAction>(angle, u"Quotation.CenterValue", true);
        EXPECT_TRUE(angle.GetWorldFrame()
                        .PointToGlobal(angle.GetDrawText()->GetTextPosition())
                        .equals({-0.026f, 0.064f, 0}, 0.001f));
    }
}

TEST_F(LitQuotationTest, TheLabelOfAnUprightDistanceStaysOnItsSideWhereverThePartsGo) {
    // The two points have the same x and y, so the distance is upright and gives no hint of which
    // side the label belongs to. Rounding of the parts' places could then decide it and flip the
    // label.
    constexpr sglVec3f LOWER{12.4f, 5.9f, 0.1f}, UPPER{12.4f, 5.9f, 11.2f}, ASIDE{3, -2, 5};
    m_left->SetLocalFrame(CLitFrame({12.3f, 5.7f, 0}, X, Y));
    m_right->SetLocalFrame(CLitFrame({12.35f, 0.65f, 11}, X, Y));
    Look();
    const QStringList kinds{"Points", "Planes", "Plane and point", "Objects"};
    const std::vector points{Surveyor::Point(m_left.get(), LOWER),
                             Surveyor::Point(m_right.get(), UPPER)};
    const std::vector faces{Surveyor::Face(m_left.get(), LOWER, Z),
                            Surveyor::Face(m_right.get(), UPPER, Z)};
    m_surveyor->Add<CLitQuotationBetweenPoints>(kinds[0], points, LOWER + ASIDE);
    m_surveyor->Add<CLitQuotationBetweenPlanes>(kinds[1], faces, LOWER + ASIDE);
    m_surveyor->Add<CLitQuotationPlanePoint>(kinds[2], faces, LOWER + ASIDE);
    m_surveyor->Add<CLitQuotationBetweenObjects>(kinds[3], points, LOWER + ASIDE);
    const auto findLabels = [&] {
        Look();
        std::vector<sglVec3f> labels;
        for (const QString& kind : kinds) {
            const CLitText& text = *Find(kind);
            // Converted as a vector, without the origin, so the labels can be compared although
            // the parts have moved.
            labels.push_back(
                text.GetWorldFrame().VectorToGlobal(text.GetDrawText()->GetTextPosition()));
        }
        return labels;
    };
    const auto expectLabels = [&](const std::vector<sglVec3f>& expected) {
        const std::vector<sglVec3f> labels = findLabels();
        for (std::size_t i = 0; i < labels.size(); ++i)
            EXPECT_TRUE(labels[i].equals(expected[i], 0.01f))
                << kinds[qsizetype(i)].toStdString() << ' ' << labels[i].x << ' ' << labels[i].y;
    };
    const auto moveParts = [&](const std::vector<sglVec3f>& expected) {
        // Rounding differs from place to place, so many places are tried. Both parts move alike,
        // and the labels must keep their side at each of them.
        for (int i = 0; i < 10; ++i) {
            for (const char* const part : {"Left", "Right"})
                Move(*Find<CLitActor>(part), {7.3f, -0.9f, 0});
            expectLabels(expected);
        }
    };

    const std::vector<sglVec3f> placed = findLabels();
    moveParts(placed);
    SaveAndReopen();
    expectLabels(placed);

    // Older documents don't tell the side: their labels stand where rounding has put them.
    for (const QString& kind : kinds)
        Find<CLitQuotation>(kind)->GetNeutralSet()->RemoveProperty(IdOf(u"Quotation.Side"));
    std::vector<sglVec3f> former = placed;
    // Without the stored side a label may flip as the parts move. The loop goes on until the first
    // one has done so, and the check after it makes sure that this case did occur.
    for (int i = 0; i < 20 && former[0].equals(placed[0], 1); ++i) {
        for (const char* const part : {"Left", "Right"})
            Move(*Find<CLitActor>(part), {0.9f, 4.7f, 0});
        former = findLabels();
    }
    EXPECT_FALSE(former[0].equals(placed[0], 1));
    SaveAtRestAndReopen();
    expectLabels(former);
    // Once reopened, the side found in such a document must be kept like a stored one, also when
    // the parts move on.
    moveParts(former);
}

TEST_F(LitQuotationTest, ADraggedAnchorChangesTheValueInOneStep) {
    CLitQuotation& distance = AddDistance();
    distance.FindAnchor(1)->m_bDraggable = true;
    Look();
    Click(GetBox(distance).center().toPoint());
    Look();
    // Drops the end on the left part, 0.15 from the other end, so the anchor changes its owner as
    // well as its place.
    Drag(Seen(distance.FindAnchor(1)), Project(LEFT + X * 0.15f).toPoint());
    EXPECT_EQ(distance.GetTextString(), "0.15 mm");
    EXPECT_EQ(distance.FindAnchor(1)->GetOwner(), m_left.get());
    GetHistory().Undo();
    EXPECT_EQ(distance.GetTextString(), "1.30 mm");
}

TEST_F(LitQuotationTest, AClickOnTheEndOfASelectedMeasurementIsMeantForThePart) {
    CLitQuotation& distance = AddDistance();
    // The part must get the click whether or not the end can be dragged: a click without a drag
    // isn't meant for the handle. Value and anchor stay as they are.
    for (const bool isDraggable : {false, true}) {
        distance.FindAnchor(1)->m_bDraggable = isDraggable;
        Look();
        Click(GetBox(distance).center().toPoint());
        Look();
        EXPECT_EQ(GetSelected(), Objects{&distance});
        Click(Seen(distance.FindAnchor(1)) + QPoint(6, 6));
        EXPECT_EQ(GetSelected(), Objects{m_right.get()});
        EXPECT_EQ(distance.GetTextString(), "1.30 mm");
    }
}

TEST_F(LitQuotationTest, EscapePutsADraggedAnchorBack) {
    CLitQuotation& distance = AddDistance();
    distance.FindAnchor(1)->m_bDraggable = true;
    // Selects the measurement if it isn't yet and moves the mouse to a corner, so that nothing is
    // lit up under it and pictures can be compared pixel by pixel.
    const auto lookAtSelected = [&] {
        Look();
        if (GetSelected() != Objects{&distance}) Click(GetBox(distance).center().toPoint());
        MoveTo({5, 5});
        return Look();
    };
    const QImage before = lookAtSelected();
    // Over the other part, and over nothing.
    for (const QPoint& to : {Project(LEFT + X * 0.15f).toPoint(), QPoint(300, 380)}) {
        Press(Seen(distance.FindAnchor(1)));
        MoveTo(to);
        // Makes sure that the drag was under way and could be seen before Escape is typed.
        EXPECT_FALSE(Look() == before);
        Type(Qt::Key_Escape);
        Release(to);
        EXPECT_EQ(distance.GetTextString(), "1.30 mm");
        EXPECT_EQ(distance.FindAnchor(1)->GetOwner(), m_right.get());
        EXPECT_EQ(CountDifferences(lookAtSelected(), before), 0);
    }
}

TEST_F(LitQuotationTest, TheValueChangesInTheFrameThatAnAnimationMovesAPart) {
    CLitQuotation& distance = AddDistance();
    const auto keys = LitMake<CLitKeyMap>();
    for (const std::int32_t time : {0, 10}) {
        CLitLocation location;
        // The keys are at (0, 0, 0) and (0.6, 0.6, 0). Halfway, at time 5, the part has moved by
        // (0.3, 0.3, 0), which makes the distance 1.70.
        location.Translate(sglVec3f{0.06f, 0.06f, 0} * float(time));
        const auto value = LitMake<CLitPropLocation>(u"Actor.Location");
        value->SetValue(location);
        keys->AddKeyValue(time, value);
    }
    const auto track = LitMake<CLitTrack>(m_right->MakeLocationModifier());
    track->SetKeyMap(keys);
    m_core->GetKeyframer()->AddTracks({track});
    Look();
    m_core->GetKeyframer()->SetTimePos(5, nullptr, true);
    // The label has to be right in the first frame at the new time; if it lagged behind the part,
    // the second frame would differ.
    const QImage firstFrame = Look();
    EXPECT_EQ(distance.GetTextString(), "1.70 mm");
    EXPECT_TRUE(firstFrame == Look());
}

TEST_F(LitQuotationTest, TheComplementIsTheRestOfTheCircleWhereverThePartGoes) {
    CLitQuotationArc& arc = AddArc();
    EXPECT_EQ(arc.GetTextString(), "157.08 mm");
    ExpectArcThrough({80, 60, 0});
    // This action swaps the arc for the rest of its circle. The two lengths add up to the whole of
    // 628.32, so a quarter of 157.08 becomes 471.24. The middle is then opposite, at -70.711 in x
    // and y.
    Change<CLitPropAction>(arc, u"Unknown", true);
    EXPECT_EQ(arc.GetTextString(), "471.24 mm");
    ExpectArcThrough({-70.711f, -70.711f, 0});

    TurnLeftPart();
    ExpectArcThrough({0, -70.711f, -70.711f});
    Change<CLitPropAction>(arc, u"Unknown", true);
    EXPECT_EQ(arc.GetTextString(), "157.08 mm");
    // Taken twice, the arc is the first quarter again, but its main point is now the true middle
    // and not the point (80, 60) that it was fitted through.
    ExpectArcThrough({0, 70.711f, 70.711f});
    // Undo goes back through the second swap, the turn of the part and the first swap, so the
    // expected points come in that order. The last one is the point of the first fit.
    for (const sglVec3f& point :
         {sglVec3f{0, -70.711f, -70.711f}, {-70.711f, -70.711f, 0}, {80, 60, 0}}) {
        GetHistory().Undo();
        ExpectArcThrough(point);
    }
    EXPECT_EQ(arc.GetTextString(), "157.08 mm");
}

TEST_F(LitQuotationTest, TheComplementIsMeasuredAtAllTimes) {
    CLitQuotationArc& arc = AddArc();
    CLitKeyframer& keyframer = *m_core->GetKeyframer();
    const auto getLabel = [&arc] {
        return arc.GetWorldFrame().PointToGlobal(arc.GetDrawText()->GetTextPosition());
    };
    const sglVec3f label = getLabel();
    keyframer.SetTimePos(50, nullptr, true);
    // Done in the middle of the time line, it must hold before and after this time too, with no
    // key made of it and the label left in its place.
    Change<CLitPropAction>(arc, u"Unknown", true);
    for (const float time : {0, 25, 50}) {
        keyframer.SetTimePos(time, nullptr, true);
        EXPECT_EQ(arc.GetTextString(), "471.24 mm") << time;
        EXPECT_TRUE(getLabel().equals(label, 0.01f)) << time;
        ExpectArcThrough({-70.711f, -70.711f, 0});
    }
}

TEST_F(LitQuotationTest, TheLabelOfAnArcStaysInEachViewWhenTheRestOfTheCircleIsMeasured) {
    CLitQuotationArc& arc = AddArc();
    const auto getLabel = [&arc] {
        return arc.GetWorldFrame().PointToGlobal(arc.GetDrawText()->GetTextPosition());
    };
    const auto own = LitMake<CLitPropVect>(u"Text.Position");
    // The view has a label position of its own, apart from that outside the view. Positions are
    // local to the arc, so if the swap changes the arc's frame, both must be adapted to stay put
    // in the world.
    own->SetValue({3, 20, 7});
    const LitRef<CLitView> view = m_core->GetViewManager()->CaptureView(*m_viewport, "Own", false);
    view->SetRecord(arc, own->GetNameID(), own);
    m_core->GetViewportManager()->GetViews().AddUnique(view);
    // Returns the label's place in the view and then outside it, and leaves the document in
    // animation mode.
    const auto look = [&] {
        CLitUICommands(m_viewport.get(), m_core.get()).ApplyView(*view);
        const sglVec3f inView = getLabel();
        m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
        return std::pair(inView, getLabel());
    };
    const auto before = look();
    // The two places have to differ, otherwise mixing them up would go unnoticed.
    EXPECT_FALSE(before.first.equals(before.second, 1));
    // The swap is made outside the view first and within it next. Neither may move the label in
    // the other.
    for (const bool isInView : {false, true}) {
        SCOPED_TRACE(isInView);
        if (isInView) CLitUICommands(m_viewport.get(), m_core.get()).ApplyView(*view);
        Change<CLitPropAction>(arc, u"Unknown", true);
        const auto after = look();
        EXPECT_TRUE(after.first.equals(before.first, 0.01f));
        EXPECT_TRUE(after.second.equals(before.second, 0.01f));
    }
}

TEST_F(LitQuotationTest, AnArcOnATurnedPartIsSavedWhereItLies) {
    AddArc();
    TurnLeftPart();
    SaveAndReopen();
    // The fitted point (80, 60, 0) on the turned part. If the turn were left out or applied twice
    // on loading, the arc would lie elsewhere.
    ExpectArcThrough({0, 80, 60});
    Change<CLitPropAction>(*Find("Arc"), u"Unknown", true);
    SaveAndReopen();
    ExpectArcThrough({0, -70.711f, -70.711f});
}

TEST_F(LitQuotationTest, AnArcOnAPartThatWasScaledOrMovedALittleIsSavedAsItIs) {
    CLitUnit unit = m_core->GetUnitManager()->GetLengthUnit();
    unit.SetRangeLitToSI(CLitUnit::LIT_UNIT_METER);
    m_core->GetUnitManager()->SetLengthUnit(unit);
    // Half a circle of radius 0.1 around (0.1, 1, 0), in metres.
    const LitArcPoints points{{Y, Y + X * 0.2f, {0.1f, 1.1f, 0}, {}}};
    struct Seen {
        QString name, value;
        sglVec3f middle;
    };
    const auto look = [&](const QString& name) {
        const auto& arc = *Find(name);
        return Seen{name, arc.GetTextString(),
                    arc.GetWorldFrame().PointToGlobal(arc.GetDrawText()->GetMainPoint())};
    };
    std::vector<Seen> arcs;
    // Goes through larger, equal, mirrored, and smaller and mirrored parts, each at its place or
    // moved by 5 mm, and measured before or after the change. That makes 16 arcs.
    for (const sglVec3f& scale : {sglVec3f{2, 2, 2}, {1, 1, 1}, {1, -1, 1}, {0.5f, 0.5f, -0.5f}})
        for (const sglVec3f& way : {sglVec3f(), X * 0.005f})
            for (const bool isMeasuredFirst : {true, false}) {
                // Named by its index, as an arc is added to the list at the end of each round.
                const QString name = QString::number(arcs.size());
                const auto part = AddMesh("Part" + name, 0, 1);
                const auto measure = [&] {
                    m_surveyor->Add<CLitQuotationArc>(
                        name, {{part.get(), LitMeasuredArc::Fit(points)->m_frame}}, Y,
                        [&](CLitQuotationArc& made) { made.FitArc(points); });
                };
                if (isMeasuredFirst) measure();
                CLitFrame frame;
                frame.SetMatrix(
                    {{scale.x, 0, 0, 0, 0, scale.y, 0, 0, 0, 0, scale.z, 0, way.x, 1, 0, 1}});
                CLitLocation location = part->GetLocalLocation();
                location.SetFrame(frame, true);
                Change<CLitPropLocation>(*part, u"Actor.Location", location);
                Look();
                if (!isMeasuredFirst) measure();
                arcs.push_back(look(name));
            }
    SaveAndReopen();
    for (const Seen& arc : arcs) {
        EXPECT_EQ(look(arc.name).value, arc.value) << arc.name.toStdString();
        // In metres, so the middle may be off by a hundredth of a millimetre at most.
        EXPECT_LT(look(arc.name).middle.distance(arc.middle), 1e-5f) << arc.name.toStdString();
    }
}

TEST_F(LitQuotationTest, ACentredValueGoesBackWithOneUndo) {
    CLitQuotation& distance = AddDistance();
    const sglVec3f place = distance.GetDrawText()->GetTextPosition();
    Change<CLitPropAction>(distance, u"Quotation.CenterValue", true);
    // Confirms that the value did move, as the undo would otherwise have nothing to show.
    EXPECT_FALSE(distance.GetDrawText()->GetTextPosition().equals(place, 1e-3));
    GetHistory().Undo();
    EXPECT_TRUE(distance.GetDrawText()->GetTextPosition().equals(place, 1e-3));
}

TEST_F(LitQuotationTest, OnlyASelectedMeasurementHasTheOrangeBar) {
    CLitQuotation& distance = AddDistance();
    // Counts pixels with twice as much red as green and almost no blue, such as (204, 102, 0).
    // More than 100 of them make a bar, so a few blended pixels at edges don't count.
    const auto hasBar = [](const QImage& picture) {
        int orange = 0;
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x) {
                // Darker than the colour of a selection.
                const QRgb c = picture.pixel(x, y);
                orange += qRed(c) > 170 && qRed(c) < 240 && std::abs(qRed(c) - 2 * qGreen(c)) < 4 &&
                          qBlue(c) < 4;
            }
        return orange > 100;
    };
    EXPECT_FALSE(hasBar(Look()));
    // Asks for a picture larger than the window. It is of the measurement while it isn't selected,
    // so it must show no bar either.
    const auto large = LitMake<CLitImageProperties>();
    large->SetHiResolution(true);
    large->SetHiResolutionAA(false);
    large->SetHiResolutionSlaveParameter(1);
    large->SetHiResolutionKARY(true);
    large->SetHiResolutionSizeX(1700);
    // Blue has no place in the colours counted above, so the label can't be taken for the bar,
    // while it still shows as ink in the picture.
    distance.GetDrawText()->SetTextColor({0, 0, 255});
    const QImage tiled = m_viewport->CaptureImage({large.get(), 24})->ToImage();
    EXPECT_FALSE(FindInk(tiled).isEmpty());
    EXPECT_FALSE(hasBar(tiled));

    Look();
    Click(GetBox(distance).center().toPoint());
    // Takes the mouse off the label, so that the bar is there because of the selection and not
    // because the mouse is over it.
    MoveTo({5, 5});
    EXPECT_TRUE(hasBar(Look()));
}

} // namespace
