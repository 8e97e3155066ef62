/*
 * Checks what a click, a measuring tool and the end of a leader hit when curves, axes, arrows,
 * dimensions and labels lie above or below a plate. The marks are built by AddMark with staying on
 * top switched off, so that the plate can cover them until a test switches it on. PickAt gives
 * what a click would select, MeasureAt the point that a tool would get, and both draw the view
 * first. Tests that add marks in turn hide the former ones, as these would otherwise be hit at the
 * same place.
 */
#include "engine/actors/axes/LitCS.h"
#include "engine/actors/axes/LitDrawCS.h"
#include "engine/actors/shapes/LitActorAxis.h"
#include "engine/actors/shapes/LitActorCurveWire.h"
#include "engine/annotations/arrows/LitDrawRLArrowKinds.h"
#include "engine/annotations/arrows/LitRLArrowLinear.h"
#include "engine/annotations/curves/LitActorCurvePolylinePath.h"
#include "engine/annotations/lines/LitDraggedHandle.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/measurements/distances/LitQuotationLinear.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/selection/LitQuery.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/LitQueryPicking.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/values/LitLink.h"
#include "samples/sample/Surveyor.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "tests/engine/annotations/TextFixture.h"

namespace {

/// A plate between -0.2 and 0.2 at the height 0, seen from above.
class HiddenMarks : public TextFixture {
protected:
    // The base comes first, as it sets up the document that the plate is added to.
    void SetUp() override {
        TextFixture::SetUp();
        m_plate = AddMesh("Plate", 0, 0);
    }

    // Builds a mark from its drawable and points. It joins the scene's tree before it gets its
    // anchors, and TakeIn comes last, when the mark is complete.
    template <class Mark, class Drawable>
    LitRef<Mark> AddMark(std::initializer_list<sglVec3f> points) {
        const auto mark = LitMake<Mark>(m_core.get());
        mark->SetName("Mark");
        mark->SetGeode(MakeAnnotationGeode(sglMake<Drawable>().get()).get());
        GetRoot().AddChild(mark.get());
        std::int32_t id = 0;
        for (const sglVec3f& point : points) {
            const auto anchor = LitMake<CLitAnchor3D>();
            // Anchors are numbered from 0 in the order of the points, which is the order in which
            // the mark runs through them.
            anchor->m_nId = id++;
            anchor->SetOrigin(point);
            mark->AddAnchor(anchor.get());
        }
        // Needs all the anchors, as the shape is made from them.
        mark->UpdateFromAnchors();
        // Lets parts cover the mark; tests that want it on top set this again.
        Set<CLitProp<bool>>(*mark, u"Text.StayOnTop", false);
        LitActorList taken;
        GetScene().TakeIn({mark.get()}, taken);
        return mark;
    }
    /// From left to right, and around the plate: its box reaches above it.
    LitRef<CLitActorCurvePolyline> AddCurve(float z) {
        // The first two points lie at the given height and cross the whole plate. The third is far
        // from the plate at height 0.5, so the box tells nothing about whether the curve is
        // covered.
        return AddMark<CLitActorCurvePolyline, CLitDrawPolyline>(
            {{-0.6f, 0, z}, {0.6f, 0, z}, {0.6f, 0.6f, 0.5f}});
    }

    // Draws first, so that marks and settings changed since the last picture count. The point is
    // rounded to a whole pixel.
    CLitSensor* PickAt(const QPointF& point) {
        Look();
        return GetSelections().PickAt(GetSelections().GetPickArea(point.toPoint()));
    }
    /// What a tool gets there.
    sglVec3f MeasureAt(const QPointF& point) {
        // Goes through the search that tools use, which may find another object or point than a
        // click does.
        Look();
        LitPick pick{{point.toPoint(), Qt::LeftButton, Qt::NoModifier},
                     *m_viewport,
                     m_viewport->GetRenderer().GetDC()};
        FindPickedActor(pick);
        return pick.m_point;
    }

    LitRef<CLitActorMesh> m_plate;
};

TEST_F(HiddenMarks, ACurveIsHitWhereItIsSeen) {
    // Over the plate, to the right of it, and on its border at 0.2.
    const QPointF inside = Project({0.05f, 0, 0}), beside = Project({0.4f, 0, 0}),
                  edge = Project({0.2f, 0, 0});
    for (const float z : {0.1f, 0.0f, -0.1f}) {
        SCOPED_TRACE(z);
        const auto curve = AddCurve(z);
        // At height 0 the curve lies in the plate's surface and still counts as seen.
        const bool isHidden = z < 0;
        EXPECT_EQ(PickAt(beside), curve.get());
        EXPECT_EQ(PickAt(edge), curve.get());
        EXPECT_EQ(PickAt(inside) == m_plate.get(), isHidden);
        // Where the curve is covered, the tool gets the plate's surface at height 0; elsewhere it
        // gets the height of the curve.
        EXPECT_NEAR(MeasureAt(inside).z, isHidden ? 0 : z, 1e-3);
        // A hidden style means that the covered stretch is drawn as well, so it can be hit.
        Set<CLitProp<bool>>(*curve, u"ActorCurve.UseHiddenStyle", true);
        EXPECT_EQ(PickAt(inside), curve.get());
        Set<CLitProp<bool>>(*curve, u"Text.StayOnTop", true);
        EXPECT_EQ(PickAt(inside), curve.get());
        // The next curve runs over the same pixels.
        GetManager().SetActorVisibilityMode(curve.get(), LIT_MODE_HIDDEN);
    }
}

TEST_F(HiddenMarks, APathOnTopIsHitThroughAPart) {
    const auto path = AddMark<CLitActorCurvePolylinePath, CLitDrawPolyline>(
        {{-0.6f, 0, -0.3f}, {0.6f, 0, -0.3f}});
    const QPointF inside = Project({0.05f, 0, 0});
    // The path runs 0.3 below the plate and is covered here.
    EXPECT_EQ(PickAt(inside), m_plate.get());
    Set<CLitProp<bool>>(*path, u"Text.StayOnTop", true);
    EXPECT_EQ(PickAt(inside), path.get());
}

TEST_F(HiddenMarks, AxesOnTopAreHitThroughAPartWhileToolsWorkOnThat) {
    const auto axes = LitMake<CLitCS>(m_core.get());
    axes->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawCS>().get()).get());
    // The origin of the axes lies straight below the point that is clicked, 0.3 under the plate.
    axes->SetLocalFrame(At(0.05f, 0, -0.3f));
    GetRoot().AddChild(axes.get());
    LitActorList taken;
    GetScene().TakeIn({axes.get()}, taken);
    const QPointF inside = Project({0.05f, 0, 0});
    axes->GetDrawCS()->SetStayOnTop(false);
    EXPECT_EQ(PickAt(inside), m_plate.get());
    axes->GetDrawCS()->SetStayOnTop(true);
    EXPECT_EQ(PickAt(inside), axes.get());
    // With a query active the same click goes to the plate again, although the axes are still
    // drawn on top.
    m_core->GetQueryManager()->PushQuery(LitMake<CLitQuery>());
    EXPECT_EQ(PickAt(inside), m_plate.get());
}

TEST_F(HiddenMarks, TheCustomModeHasCurvesBeforeMoreParts) {
    // Seven more plates, from 0.05 to 0.35 below the first, all under the pointer.
    for (int number = 1; number < 8; ++number)
        AddPlate<CLitActorMesh>(0, 0, -0.05f * float(number));
    m_viewport->GetRenderer().ApplyRenderMode(LIT_RENDER_CUSTOM);
    const QPointF inside = Project({0.05f, 0, 0});
    EXPECT_EQ(PickAt(inside), m_plate.get());
    // Below all eight plates, so it is covered until it stays on top.
    const auto below = AddCurve(-0.5f);
    EXPECT_EQ(PickAt(inside), m_plate.get());
    Set<CLitProp<bool>>(*below, u"Text.StayOnTop", true);
    EXPECT_EQ(PickAt(inside), below.get());
    GetManager().SetActorVisibilityMode(below.get(), LIT_MODE_HIDDEN);
    // Above the plates, and hit without staying on top.
    const auto above = AddCurve(0.1f);
    EXPECT_EQ(PickAt(inside), above.get());
}

TEST_F(HiddenMarks, ManyArrowsBehindAPartLeaveItToClicks) {
    m_viewport->GetRenderer().ApplyRenderMode(LIT_RENDER_CUSTOM);
    // Eight arrows, 0.05 to 0.4 below the plate, one behind the other in the view.
    for (int number = 1; number < 9; ++number) {
        const float z = -0.05f * float(number);
        AddMark<CLitRLArrowLinear, CLitDrawRLArrowLinear>({{-0.6f, 0, z}, {0.6f, 0, z}});
    }
    // Beside the plate any of the arrows will do, so just the kind is checked. The cast gives null
    // for anything else.
    EXPECT_TRUE(dynamic_cast<CLitRLArrow*>(PickAt(Project({0.4f, 0, 0}))));
    EXPECT_EQ(PickAt(Project({0.05f, 0, 0})), m_plate.get());
}

TEST_F(HiddenMarks, ADimensionIsHitWhereItIsSeen) {
    constexpr float BELOW = -0.3f;
    // Measures 1.2 units below the plate, with its line at y = 0.1. Dimensions stay on top unless
    // told otherwise, hence the hits through the plate.
    auto* const dimension = Surveyor(*m_core).Add<CLitQuotationBetweenPoints>(
        "Width",
        {Surveyor::Point(nullptr, {-0.6f, 0, BELOW}), Surveyor::Point(nullptr, {0.6f, 0, BELOW})},
        {0, 0.1f, BELOW});
    Look();
    // The second point is on the dimension's line, just inside the plate's border. The third is
    // 0.05 away from the line, where nothing but the plate is.
    const QPointF label = GetBox(*dimension).center(), line = Project({0.19f, 0.1f, BELOW}),
                  beside = Project({0.19f, 0.05f, 0});
    EXPECT_EQ(PickAt(label), dimension);
    EXPECT_EQ(PickAt(line), dimension);
    EXPECT_EQ(PickAt(beside), m_plate.get());
    const auto note = AddText("Note", nullptr, {-0.6f, 0.6f, 0});
    EXPECT_EQ(PickDropTarget(*note, line.toPoint()), m_plate.get()) << "a leader ends on the part";
    Set<CLitProp<bool>>(*dimension, u"Text.StayOnTop", false);
    // Without staying on top even the label is covered.
    EXPECT_EQ(PickAt(label), m_plate.get());
}

TEST_F(HiddenMarks, ALabelThatIsPulledFromAPartToAThinObjectStaysWhereItWasDropped) {
    constexpr float BELOW = -0.3f;
    // To the right of the plate, whose border is at 0.2, and lower than it.
    const sglVec3f place{0.4f, 0, BELOW};
    // Adds a note that points at the plate's middle, drags the end of its leader to the place, and
    // checks which object owns the end and where it lies. The pixels shift the drop across the
    // line.
    const auto pullBeside = [&](const CLitActor& target, int pixels) {
        const auto note =
            AddText<CLitTextMultiplePoints>("Note", m_plate.get(), {}, {-0.6f, 0.6f, 0});
        Look();
        // The note is selected and drawn again before the drag, since the end is pulled by a
        // handle that belongs to the selection.
        GetSelections().Select(note.get());
        Look();
        Drag(Project({}).toPoint(), Project(place).toPoint() + QPoint(0, pixels));
        const CLitAnchor* const end = note->FindAnchor(LIT_ANCHOR_TARGET);
        EXPECT_EQ(end->GetOwner(), &target);
        EXPECT_LT(end->GetWorldFrame().GetOrigin().distance(place), 0.01f);
        // Otherwise the next note would start at the same point as this one.
        GetManager().SetActorVisibilityMode(note.get(), LIT_MODE_HIDDEN);
    };
    const auto curve = AddCurve(BELOW);
    pullBeside(*curve, 0);
    GetManager().SetActorVisibilityMode(curve.get(), LIT_MODE_HIDDEN);
    // A rectangle whose nearest side, at x = 0.3, is 0.1 from the place. The drop hits its
    // filling, not its line.
    const auto area = AddMark<CLitActorCurvePolyline, CLitDrawPolyline>(
        {{0.3f, -0.2f, BELOW}, {0.6f, -0.2f, BELOW}, {0.6f, 0.3f, BELOW}, {0.3f, 0.3f, BELOW}});
    area->GetPolyline()->m_bFill = true;
    pullBeside(*area, 0);
    // A tool gets a point on the outline, 0.1 away, whereas the label's end has to stay within
    // 0.01 of the drop.
    EXPECT_GT(MeasureAt(Project(place)).distance(place), 0.09f) << "the line is measured";
    GetManager().SetActorVisibilityMode(area.get(), LIT_MODE_HIDDEN);
    const auto axis = AddPart<CLitActorAxis>({sglMake<CLitDrawAxis>()});
    // The origin of the axis is 0.3 to the right of the place, and its z axis runs along the
    // world's x.
    axis->SetLocalFrame({{0.7f, 0, BELOW}, {0, 1, 0}, {0, 0, 1}});
    axis->SetLength(0.5f);
    pullBeside(*axis, 0);
    // A tool is given that origin, 0.3 away. The label must not jump there.
    EXPECT_GT(MeasureAt(Project(place)).distance(place), 0.29f) << "the origin is measured";
    GetManager().SetActorVisibilityMode(axis.get(), LIT_MODE_HIDDEN);
    const auto line = sglMake<sglLineStripSet>();
    line->setNumPrimitives(1);
    line->setVertices(geoset::Copy(std::vector<sglVec3f>{{-0.6f, 0, BELOW}, {0.6f, 0, BELOW}}));
    // One strip of two vertices, which makes a single straight line.
    line->setStripLengths(geoset::Copy(std::vector<std::uint32_t>{2}));
    const auto wire = AddPart<CLitActorCurveWire>({line});
    // A line is thin, so a drop two pixels to either side has to find it as well.
    for (const int pixels : {-2, 0, 2}) {
        SCOPED_TRACE(pixels);
        pullBeside(*wire, pixels);
    }
}

TEST_F(HiddenMarks, AWireOfSeveralLinesIsHitWhicheverWayItRuns) {
    // Nothing may cover the wires or be hit in their stead.
    GetManager().SetActorVisibilityMode(m_plate.get(), LIT_MODE_HIDDEN);
    CLitFrame eye;
    // The eye's z axis points away from the origin, so it looks back at it. From (7, 6, 5) none of
    // the three directions is seen end-on.
    eye.SetFromOriginAndZAxis({7, 6, 5}, {7, 6, 5});
    m_viewport->GetCamera()->SetFrame(eye);
    for (const sglVec3f& way : {sglVec3f{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}) {
        SCOPED_TRACE(way);
        LitDrawableList lines;
        // Two lines make one wire: from -0.5 to 0 and from 0 to 0.5.
        for (const float start : {-0.5f, 0.0f}) {
            const auto line = sglMake<sglLineStripSet>();
            line->setNumPrimitives(1);
            line->setVertices(
                geoset::Copy(std::vector<sglVec3f>{way * start, way * (start + 0.5f)}));
            line->setStripLengths(geoset::Copy(std::vector<std::uint32_t>{2}));
            lines.push_back(line);
        }
        const auto wire = AddPart<CLitActorCurveWire>(lines);
        // Two places on each line, none of them at the joint.
        for (const float place : {-0.4f, -0.13f, 0.17f, 0.4f})
            EXPECT_EQ(PickAt(Project(way * place)), wire.get()) << place;
        GetManager().SetActorVisibilityMode(wire.get(), LIT_MODE_HIDDEN);
    }
}

TEST_F(HiddenMarks, ALabelIsHitWhereItIsSeen) {
    // Stands beside the plate and serves as the owner of the leader that is dropped below.
    const auto note = AddText("Note", nullptr, {-0.6f, 0.6f, 0});
    // The link must make no difference to what is hit.
    for (const char* link : {"", "view://next"}) {
        SCOPED_TRACE(link);
        // The label's point is 0.3 below the middle of the plate.
        const auto label = AddText("HHHH", nullptr, {0, 0, -0.3f}, {0, 0, 0});
        label->SetLink(CLitLink(QString(link)));
        Look();
        const QPointF middle = GetBox(*label).center();
        EXPECT_EQ(PickAt(middle), label.get());
        EXPECT_EQ(PickDropTarget(*note, middle.toPoint()), m_plate.get()) << "leaders pass it by";
        Set<CLitProp<bool>>(*label, u"Text.StayOnTop", false);
        EXPECT_EQ(PickAt(middle), m_plate.get());
        GetSelections().Select(label.get());
        EXPECT_EQ(PickAt(middle), label.get()) << "the selection shows through the parts";
        // Selecting an empty selection clears the former one, which would keep the label visible.
        GetSelections().Select(*LitValue<CLitSelection>());
        // Below 255 the plate is see-through, and what lies behind it can be clicked.
        Set<CLitPropUChar>(*m_plate, u"Actor.Alpha", 100);
        EXPECT_EQ(PickAt(middle), label.get()) << "through glass";
        Set<CLitPropUChar>(*m_plate, u"Actor.Alpha", 255);
        GetManager().SetActorVisibilityMode(m_plate.get(), LIT_MODE_HIDDEN);
        EXPECT_EQ(PickAt(middle), label.get());
        // Shows the plate again for the next pass, and then hides this label, which would be in
        // the way.
        GetManager().SetActorVisibilityMode(m_plate.get(), LIT_MODE_SHOWN);
        GetManager().SetActorVisibilityMode(label.get(), LIT_MODE_HIDDEN);
    }
}

} // namespace
