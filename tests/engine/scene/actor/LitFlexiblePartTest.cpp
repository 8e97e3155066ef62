/*
 * Checks that a part with the pipe type is rebuilt as a tube around a Bezier path whose control
 * points are handles that can be moved. SetUp builds a straight tube from such a curve, SetType
 * hands it the geometry type, and the tests then move handles and compare bounds, measured edges,
 * texture coordinates and undo steps. Handles may be there before the type is set, and then their
 * number decides how many control points the path has. The curve and circle-fit mathematics are
 * tested on their own, without a scene.
 */
#include "tests/engine/scene/ActorFixture.h"
#include "tests/engine/storage/DocumentFixture.h"

#include "engine/commands/history/LitCommandManager.h"
#include "engine/geometry/math/LitBezier.h"
#include "engine/geometry/math/LitCircleFit.h"
#include "engine/geometry/math/LitCurve.h"
#include "engine/geometry/math/LitPropFrameTex.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "Fennix/property/LitPropEnum.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/geosets/sglTexCoordPtr.h"

#include <algorithm>
#include <cmath>

namespace {

/// A pipe of radius 2 along the x axis, 3 long.
class LitFlexiblePartTest : public ActorFixture {
protected:
    void SetUp() override {
        ActorFixture::SetUp();
        // The switch belongs to the class and not to one part, so it would stay on for later tests
        // in the same process if TearDown didn't turn it off.
        CLitActor::AreFlexiblePartsOn() = true;
        CLitBezier line;
        line.SetControlPoints({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}});
        // One curve piece gives 32 rings of 8 vertices here, which is where the 32 * 8 texture
        // coordinates of a later test come from.
        m_pipe = MakePart(MakeGeode({line.BuildTube(2, 8)}));
    }
    void TearDown() override { CLitActor::AreFlexiblePartsOn() = false; }

    void SetType(std::uint32_t type) {
        const auto property = LitMake<CLitPropEnum>(u"Actor.GeometryType");
        property->SetValue(type);
        m_pipe->SetGeometryType(property.get());
    }

    /// Of the curves that measurements find on the pipe.
    CLitBBox GetEdgesBound() const {
        std::vector<LitRef<CLitObject>> edges;
        m_pipe->GetRecognizedFeatures(edges);
        CLitBBox bound;
        // The cast to a reference throws if a recognized feature is no curve, so a feature of
        // another kind fails the test instead of being left out of the bound.
        for (const LitRef<CLitObject>& edge : edges)
            bound.Merge(dynamic_cast<CLitCurve&>(*edge).GetBound());
        return bound;
    }

    /// Where the top of the first ring lies in the texture; -1 without coordinates.
    float GetTopInTexture() const {
        // The drawable is looked up on each call because moving a handle changes the tube. Its
        // rings have 16 vertices once the type is set, so vertex 8 lies halfway around the first
        // one.
        const auto& coords = m_pipe->GetDrawables().front()->getStateSet(0)->getTexCoords();
        return coords.empty() ? -1 : coords[0].getTexCoord(8).x;
    }

    LitRef<PlainPart> m_pipe;
};

TEST_F(LitFlexiblePartTest, APipeGetsHandlesAlongItsMiddle) {
    SetType(LIT_GEOMETRY_PIPE);
    ASSERT_TRUE(m_pipe->GetPath());
    // 32 rings, and as many points more as make whole pieces of the curve.
    EXPECT_EQ(m_pipe->GetAnchorCount(), 34u);
    // The pieces are cubic and share their end points, so a path has 3n + 1 points. 32 isn't of
    // that form; the next that is, 34, makes 11 pieces with ids 0 to 33.
    EXPECT_TRUE(m_pipe->FindAnchor(0)->GetOrigin().equals({0, 0, 0}, 1e-4));
    EXPECT_TRUE(m_pipe->FindAnchor(33)->GetOrigin().equals({3, 0, 0}, 1e-4));
    EXPECT_LT(m_pipe->FindAnchor(32)->GetOrigin().x, 2.99f); // else the end would have several
    // Every third point is a joint that the curve passes through, and the two between only steer
    // it. Id 3 is a joint and id 4 isn't, hence the two colours.
    EXPECT_EQ(m_pipe->FindAnchor(3)->m_color, CLitColor(255, 0, 0));
    EXPECT_EQ(m_pipe->FindAnchor(4)->m_color, CLitColor(0, 0, 255));
    EXPECT_NEAR(m_pipe->GetBound().max.y, 2, 1e-3);
}

TEST_F(LitFlexiblePartTest, TheTubeFollowsItsHandlesAndWhatTheyAreAttachedTo) {
    for (int id = 0; id < 4; ++id) {
        const auto anchor = LitMake<CLitAnchor3D>();
        anchor->m_nId = id;
        anchor->SetOrigin({float(id), 0, 0});
        m_pipe->AddAnchor(anchor.get());
    }
    // The four handles are there before the type is set, so the path takes them as its control
    // points and doesn't make 34 of its own.
    SetType(LIT_GEOMETRY_PIPE);
    ASSERT_TRUE(m_pipe->GetPath());
    EXPECT_EQ(m_pipe->GetPath()->GetControlPoints().size(), 4u);
    GetScene().UpdateScene();
    m_pipe->AttachDrawables(true, 1);

    CLitAnchor3D moved(*dynamic_cast<CLitAnchor3D*>(m_pipe->FindAnchor(3)));
    moved.SetOrigin({3, 0, 50});
    m_pipe->MoveAnchor(LitMake<CLitPropAnchor>(moved).get());
    // The end of the middle line is at z = 50. The ring around it can reach at most the radius of
    // 2 higher, depending on how the end is tilted, and 0.1 is slack.
    EXPECT_NEAR(m_pipe->GetBound().max.z, 50, 2.1);
    EXPECT_NEAR(GetEdgesBound().max.z, 50, 2.1);
    const sglGeode& drawn = *m_pipe->GetGeometryGeode();
    ASSERT_EQ(drawn.getNumGeometries(), 2u);
    // The bound of the part alone wouldn't show whether what is drawn was bent too, so the second
    // geometry of the geode is measured as well.
    EXPECT_NEAR(CLitBBox(drawn.getGeometry(1)->getBound()).max.z, 50, 2.1);

    const auto machine = MakePart(MakeGeode({MakeTriangle()}, "machine"));
    // The machine still stands at the origin here, so the handle's place of z = 50 means the same
    // with the new owner as without one.
    moved.SetOwner(machine.get());
    m_pipe->MoveAnchor(LitMake<CLitPropAnchor>(moved).get());
    machine->SetLocalFrame(At(0, 0, 100));
    // The new frame of the machine reaches the pipe when the root publishes its changes. The
    // handle then stands at 100 + 50 = 150.
    GetRoot().PublishChanges();
    EXPECT_NEAR(m_pipe->GetBound().max.z, 150, 2.1);
    EXPECT_NEAR(GetEdgesBound().max.z, 150, 2.1);
}

// Documents give an actor its handles first, and their places later.
TEST_F(LitFlexiblePartTest, ABentPipeKeepsItsShapeWhileItIsRead) {
    for (int id = 0; id < 4; ++id) {
        const auto anchor = LitMake<CLitAnchor3D>();
        anchor->m_nId = id;
        // These handles have an id but no place yet. Taking their places as they are would pull
        // the whole tube together into one point.
        m_pipe->AddAnchor(anchor.get());
    }
    SetType(LIT_GEOMETRY_PIPE);
    ASSERT_TRUE(m_pipe->GetPath());
    // The places come from the rings instead: four handles make one piece, which gives 32 points,
    // just as many as the pipe has rings. The handles are then put on the points found.
    EXPECT_TRUE(m_pipe->GetPath()->GetControlPoints()[1].equals({1, 0, 0}, 1e-3));
    EXPECT_TRUE(m_pipe->FindAnchor(3)->GetOrigin().equals({3, 0, 0}, 1e-3));
}

TEST_F(LitFlexiblePartTest, APictureThatCameWithThePipeStaysWhereItIs) {
    auto& pipe = dynamic_cast<sglGeoSet&>(*m_pipe->GetDrawables().front());
    // From 0 to 1 along the pipe, and from 0 to 4 and back around it.
    const auto texCoord = [](std::size_t i) {
        // The division i / 8 is one of integers and gives the ring, 0 to 31. Around a ring the
        // second coordinate runs 0, 1, 2, 3, 4, 3, 2, 1.
        return sglVec2f{float(i / 8) / 31, 4 - std::fabs(4 - float(i % 8))};
    };
    pipe.setTexCoords({{geoset::Fill<sglVec2f>(32 * 8, texCoord), SGL_FLOAT, 2}});
    SetType(LIT_GEOMETRY_PIPE);
    const auto& tube = dynamic_cast<sglGeoSet&>(*m_pipe->GetDrawables().front());
    const std::size_t count = geoset::CountVertices(tube);
    const sglTexCoordList before = geoset::GetTexCoords(tube);
    ASSERT_EQ(before.size(), 1u);
    // The pipe is 3 long, so x / 3 is how far along it a vertex lies, whichever rings the new tube
    // has.
    for (std::size_t i = 0; i < count; ++i)
        ASSERT_NEAR(before[0].getTexCoord(i).x, tube.getVertices().getPoint<float>(i).x / 3, 1e-3);
    // It has 16 sides now.
    EXPECT_NEAR(before[0].getTexCoord(count - 16 + 3).y, 1.5, 1e-2);
    // Both checks look at the last ring. With 16 sides in place of 8, vertex 3 lies where 1.5 was
    // before, and vertex 8 where 4 was, at the turning point.
    EXPECT_NEAR(before[0].getTexCoord(count - 16 + 8).y, 4, 1e-2);

    CLitAnchor3D moved(*dynamic_cast<CLitAnchor3D*>(m_pipe->FindAnchor(33)));
    moved.SetOrigin({3, 0, 50});
    m_pipe->MoveAnchor(LitMake<CLitPropAnchor>(moved).get());
    const auto& bent = dynamic_cast<sglGeoSet&>(*m_pipe->GetDrawables().front());
    ASSERT_EQ(geoset::GetTexCoords(bent).size(), 1u);
    // The coordinates must be equal, not just near: bending moves the vertices, but the picture
    // stays fixed to them and isn't projected anew from their places.
    for (std::size_t i = 0; i < count; ++i)
        ASSERT_EQ(geoset::GetTexCoords(bent)[0].getTexCoord(i).x, before[0].getTexCoord(i).x);
}

TEST_F(LitFlexiblePartTest, AnAttachedEndFollowsItsPartAlsoInAReopenedDocument) {
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    CLitAssyGroup& root = *core->GetSceneManager()->GetAssyRoot();
    const auto machine = AddPart(*core, root, "machine", "Machine", 0);
    const auto pipe = AddPart(*core, root, "pipe", "Pipe", 0);
    CLitBezier line;
    line.SetControlPoints({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}});
    pipe->SetGeode(MakeGeode({line.BuildTube(2, 8)}).get());
    for (int id = 0; id < 4; ++id) {
        const auto anchor = LitMake<CLitAnchor3D>();
        anchor->m_nId = id;
        // Only the end is tied to the machine. The other three handles have no owner and must stay
        // when it moves.
        if (id == 3) anchor->SetOwner(machine.get());
        anchor->SetOrigin({float(id), 0, 0});
        pipe->AddAnchor(anchor.get());
    }
    const auto type = LitMake<CLitPropEnum>(u"Actor.GeometryType");
    type->SetValue(std::uint32_t(LIT_GEOMETRY_PIPE));
    pipe->SetGeometryType(type.get());
    pipe->CaptureNeutralSet();
    TakeInEverything(*core);
    const QTemporaryDir folder;
    const QString path = folder.filePath("pipe.vrk");
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, path, {})) << ErrorsOf(*core);

    const LitRef<CLitVornic> opened = OpenDocument(path);
    const auto find = [&](const char* name) {
        // The reopened document has objects of its own, so they are looked up by the names given
        // to AddPart. The pointers from above still lead into the first document.
        return dynamic_cast<CLitActor*>(opened->GetObjGlobalServer()->FindModifiable(name));
    };
    ASSERT_TRUE(find("machine") && find("pipe")) << ErrorsOf(*opened);
    ASSERT_TRUE(find("pipe")->GetPath());
    EXPECT_EQ(find("pipe")->GetPath()->GetControlPoints().size(), 4u);
    EXPECT_TRUE(find("pipe")->GetPath()->GetControlPoints().back().equals({3, 0, 0}, 1e-3));
    find("machine")->SetLocalFrame(At(0, 0, 100));
    opened->GetSceneManager()->GetAssyRoot()->PublishChanges();
    // The machine moved by 100, and the attached end was at z = 0 before, so the end alone rises
    // to 100.
    EXPECT_NEAR(find("pipe")->GetBound().max.z, 100, 2.1);
}

TEST_F(LitFlexiblePartTest, OtherTypesAndShapesStayAsTheyAre) {
    SetType(LIT_GEOMETRY_SOLID);
    EXPECT_FALSE(m_pipe->GetPath());
    m_pipe = MakePart(MakeGeode({MakeTriangle()}));
    SetType(LIT_GEOMETRY_PIPE);
    EXPECT_FALSE(m_pipe->GetPath());
    // A triangle has no rings to find a path in. The type is kept all the same; just the path is
    // missing.
    EXPECT_EQ(m_pipe->GetGeometryType(), LIT_GEOMETRY_PIPE);
}

TEST(LitBezier, HandlesStayInLineWithTheirPoint) {
    CLitBezier curve;
    // Six points don't fit 3n + 1. Four would make one piece, and the seven below make two.
    EXPECT_FALSE(curve.SetControlPoints(std::vector<sglVec3f>(6)));
    ASSERT_TRUE(curve.SetControlPoints(
        {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {5, 0, 0}, {6, 0, 0}, {7, 0, 0}}));
    std::vector<sglVec3f> points;
    curve.Tessellate(points);
    // Each piece gives 32 points and the joint is shared, so two pieces give 2 * 31 + 1 = 63.
    EXPECT_EQ(points.size(), 63u);
    curve.MoveControlPoint(2, {3, -1, 0});
    // Point 2 now lies 1 below the joint at {3, 0, 0}, so point 4 turns to the opposite side,
    // straight above it. It keeps its own distance of 2 and doesn't take over the 1.
    EXPECT_TRUE(curve.GetControlPoints()[4].equals({3, 2, 0}, 1e-5));
    curve.MoveControlPoint(3, {3, 0, 9});
    // Moving a joint takes both of its neighbours along by the same step, here 9 in z, so the
    // direction of the curve there doesn't change.
    EXPECT_TRUE(curve.GetControlPoints()[2].equals({3, -1, 9}, 1e-5));
    EXPECT_TRUE(curve.GetControlPoints()[4].equals({3, 2, 9}, 1e-5));
}

TEST(LitBezier, IsFoundAgainFromItsTessellation) {
    CLitBezier curve, found;
    ASSERT_TRUE(curve.SetControlPoints(
        {{0, 0, 0}, {1, 5, 0}, {2, 0, 9}, {3, 0, 0}, {5, -4, 0}, {6, 0, 1}, {7, 0, 0}}));
    std::vector<sglVec3f> points;
    curve.Tessellate(points);
    ASSERT_TRUE(found.SetTessellation(points));
    ASSERT_EQ(found.GetControlPoints().size(), 7u);
    // Points 2 and 4 aren't in line with the joint between them. They must be found as they were
    // given, without being straightened.
    for (std::size_t i = 0; i < 7; ++i)
        EXPECT_TRUE(found.GetControlPoints()[i].equals(curve.GetControlPoints()[i], 1e-4)) << i;
    points.pop_back();
    // 62 points aren't 31n + 1 and so don't divide into whole pieces.
    EXPECT_FALSE(found.SetTessellation(points));
}

TEST(LitCircleFit, FindsTheCircleOfAnArcOfPoints) {
    std::vector<sglVec3f> points;
    for (int i = 0; i < 7; ++i)
        points.push_back({100, 3 + 2 * std::cos(i * 0.3f), 4 + 2 * std::sin(i * 0.3f)});
    // The points cover 6 * 0.3 = 1.8 radians, less than a third of the circle, so the centre can't
    // be had by averaging them.
    const auto circle = FitCircle(points);
    ASSERT_TRUE(circle);
    EXPECT_TRUE(circle->m_center.equals({100, 3, 4}, 1e-3));
    EXPECT_NEAR(circle->m_fRadius, 2, 1e-3);
    // The normal may point either way along x, so its sign is left open.
    EXPECT_NEAR(std::fabs(circle->m_normal.x), 1, 1e-4);
    EXPECT_FALSE(FitCircle(std::vector<sglVec3f>{{0, 0, 0}, {1, 1, 1}, {2, 2, 2}}));
}

TEST_F(LitFlexiblePartTest, ADragOfAHandleIsOneStepAndSelectsThePipe) {
    CLitCommandManager* const history = m_core->GetCommandManager();
    ASSERT_TRUE(history && m_core->GetSelectionManager());
    SetType(LIT_GEOMETRY_PIPE);
    const auto projection = LitMake<CLitProp<CLitFrameTex>>(u"Texture.Frame.Gen");
    projection->SetValue({CLitFrame({0, 0, 0}, {0, 0, 1}, {0, 1, 0}), LIT_PROJECTION_PLANAR});
    m_pipe->SetTextureFrameGen(projection.get());
    // The projection spreads the texture over the height of the pipe, z from -2 to 2, so the top
    // at 2 gets (2 + 2) / 4 = 1.
    EXPECT_NEAR(GetTopInTexture(), 1, 1e-3);
    const LitRef<CLitAnchor> original = LitClone(*m_pipe->FindAnchor(33));
    const sglVec3f end = original->GetOrigin();
    // The drag works on a copy, as the handle in the pipe is put back before the end. The final
    // place can therefore only come from what is passed to the drag calls.
    CLitAnchor3D dragged(*dynamic_cast<CLitAnchor3D*>(m_pipe->FindAnchor(33)));
    history->ClearHistory();
    EXPECT_TRUE(m_pipe->OnAnchorDragStart(&dragged));
    for (int z = 1; z <= 5; ++z) {
        dragged.SetOrigin(end + sglVec3f{0, 0, float(z)});
        m_pipe->OnAnchorDrag(&dragged);
    }
    // The mouse puts the handle back before it ends a drag.
    *m_pipe->FindAnchor(33) = *original;
    m_pipe->OnAnchorDragEnd(&dragged);
    EXPECT_TRUE(m_core->GetSelectionManager()->GetSelection()->Contains(m_pipe.get()));
    EXPECT_TRUE(m_pipe->FindAnchor(33)->GetOrigin().equals(end + sglVec3f{0, 0, 5}, 1e-4));
    // The end is now at z = 5 and the tube there stands almost upright, so the height runs from -2
    // to 5. The first ring hasn't moved, and its top gets (2 + 2) / 7.
    EXPECT_NEAR(GetTopInTexture(), 4.0 / 7, 0.01);
    // Chained commands belong to the step before them. The two that count are the move, one for
    // all five drag calls, and the selection, which is undone first.
    EXPECT_EQ(std::ranges::count_if(history->GetHistory(),
                                    [](const auto& command) { return !command->IsChained(); }),
              2);

    history->Undo();
    EXPECT_TRUE(m_core->GetSelectionManager()->GetSelection()->IsEmpty());
    history->Undo();
    EXPECT_TRUE(m_pipe->FindAnchor(33)->GetOrigin().equals(end, 1e-4));
    EXPECT_NEAR(GetTopInTexture(), 1, 1e-3);

    m_pipe->OnAnchorDragStart(m_pipe->FindAnchor(33));
    // The copy still stands at z = 5 from the first drag, so the pipe is bent until the drag is
    // given up.
    m_pipe->OnAnchorDrag(&dragged);
    *m_pipe->FindAnchor(33) = *original;
    m_pipe->AbortAnchorDrag();
    EXPECT_TRUE(m_pipe->FindAnchor(33)->GetOrigin().equals(end, 1e-4)) << "a drag given up";
    EXPECT_NEAR(m_pipe->GetBound().max.z, 2, 1e-3);
}

} // namespace
