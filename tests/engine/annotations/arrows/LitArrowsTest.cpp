/*
 * Checks arrow annotations from their bare outlines up to dragging, picking, drawing and saving.
 * The ArrowShapes tests build drawables alone and compare points and triangles. The Arrows tests
 * put whole arrows into a document, act on them through pixels of the viewport as a user would,
 * and read the result from anchors, sizes, pictures or a reopened document. Many expected numbers
 * follow from the sizes that the Add methods of the fixture give, so a change there shifts the
 * points that tests grab.
 */
#include "engine/annotations/arrows/LitDrawRLArrowKinds.h"
#include "engine/annotations/arrows/LitRLArrowCircular.h"
#include "engine/annotations/arrows/LitRLArrowCorner.h"
#include "engine/annotations/arrows/LitRLArrowLinear.h"
#include "engine/annotations/curves/LitActorCurvePolylinePath.h"
#include "engine/annotations/redlines/LitDrawRLCircle.h"
#include "engine/annotations/redlines/LitRLCircle.h"
#include "engine/factories/LitKObjGlobalServer.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/selection/LitSelection.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "sgl/geosets/sglGeoSet.h"
#include "tests/engine/annotations/MarkFixture.h"

namespace {

// The numbers are chosen to be read off an outline: a band 2 wide reaches 1 to each side, and its
// head is 4 long and 2 to each side.
template <class Kind>
LitRef<Kind> MakeArrowDrawable(LitArrowEnds ends) {
    const auto arrow = LitMake<Kind>();
    arrow->m_nAspectRatio = LIT_SIZING_WORLD;
    arrow->m_nExtremity = ends;
    arrow->SetThickness(2);
    arrow->m_fHeadBack = 0.25f;
    arrow->m_fLength = 20;
    arrow->m_fLength2 = 10;
    return arrow;
}

} // namespace

// For the straight arrow the tip is at 0 and the barbs at 4. The band meets the head at 3, since
// the head back of 0.25 takes a quarter of the length 4 away. The tail stays at 20, so the head
// lies within the length. A corner's head is added beyond it instead: barbs at 20, neck at 21, tip
// at 24.
TEST(ArrowShapes, OutlinesRunAroundBandAndHeads) {
    EXPECT_TRUE(AreNear(
        MakeArrowDrawable<CLitDrawRLArrowLinear>(LIT_HEAD_START)->BuildOutline(1),
        {{3, 1, 0}, {4, 2, 0}, {0, 0, 0}, {4, -2, 0}, {3, -1, 0}, {20, -1, 0}, {20, 1, 0}}));
    EXPECT_TRUE(AreNear(MakeArrowDrawable<CLitDrawRLArrowCorner>(LIT_HEAD_END)->BuildOutline(1),
                        {{1, 10, 0},
                         {-1, 10, 0},
                         {-1, -1, 0},
                         {21, -1, 0},
                         {20, -2, 0},
                         {24, 0, 0},
                         {20, 2, 0},
                         {21, 1, 0},
                         {1, 1, 0}}));
    // An angle of 450 ends where 90 does, at (0, 20), and that is where the start head sits. With
    // step 0 the band is a single straight piece, so only the points at its two ends appear, at
    // radius 19 and 21.
    const auto arc = MakeArrowDrawable<CLitDrawRLArrowCircular>(LIT_HEAD_START);
    arc->SetAngle(450);
    arc->SetStep(0);
    EXPECT_TRUE(AreNear(
        arc->BuildOutline(1),
        {{0, 21, 0}, {1, 22, 0}, {-4, 20, 0}, {1, 18, 0}, {0, 19, 0}, {19, 0, 0}, {21, 0, 0}}));

    // Sized in pixels, the head follows the thickness.
    const auto absolute = MakeArrowDrawable<CLitDrawRLArrowLinear>(LIT_HEAD_END);
    // For the argument 4 the band is 4 wide and the head 8 long and 4 to each side, the same
    // proportions as in world units. The neck is level with the barbs at 12, so the head back has
    // no effect here.
    absolute->m_nAspectRatio = LIT_SIZING_ABSOLUTE;
    EXPECT_TRUE(AreNear(
        absolute->BuildOutline(4),
        {{0, 2, 0}, {0, -2, 0}, {12, -2, 0}, {12, -4, 0}, {20, 0, 0}, {12, 4, 0}, {12, 2, 0}}));
}

// A simple polygon of n points splits into n - 2 triangles: the straight outline with one head has
// 7 points and needs 5, the corner's has 9 and needs 7. A different count means that the filled
// shape and the outline have drifted apart.
TEST(ArrowShapes, TrianglesFillTheOutline) {
    for (const LitArrowEnds ends : {LIT_HEAD_START, LIT_HEAD_END, LIT_HEAD_BOTH, LIT_HEAD_NONE})
        for (const LitRef<CLitDrawRLArrow>& arrow :
             std::vector<LitRef<CLitDrawRLArrow>>{MakeArrowDrawable<CLitDrawRLArrowLinear>(ends),
                                                  MakeArrowDrawable<CLitDrawRLArrowCorner>(ends),
                                                  MakeArrowDrawable<CLitDrawRLArrowCircular>(ends)})
            EXPECT_EQ(arrow->CreateGeoSet(nullptr, {}, false)->getNumPrimitives(),
                      arrow->BuildOutline(1).size() - 2);
}

// Fixture whose arrows have known places and sizes, so that tests can name the points to grab. The
// band is 0.2 wide, which is 0.1 to each side of its line, and the head is 0.4 long and reaches
// 0.3 to each side.
class Arrows : public MarkFixture {
protected:
    /// Red, with a head at its start, in world units.
    template <class Arrow, class Drawable>
    LitRef<Arrow> AddArrow(const std::vector<sglVec3f>& points) {
        const auto arrow = AddMark<Arrow, Drawable>(points);
        Set<CLitPropEnum>(*arrow, u"ActorArrow.AspectRatio", LIT_SIZING_WORLD);
        Set<CLitPropNumerical<double>>(*arrow, u"Actor.Thickness2", 0.2);
        Set<Real>(*arrow, u"ActorArrow.Extremity.y", 0.3f);
        Set<Real>(*arrow, u"ActorArrow.Extremity.Head", 0.4f);
        Set<CLitPropColor>(*arrow, u"Actor.Color", CLitColor(255, 0, 0));
        Set<CLitPropUChar>(*arrow, u"Actor.Alpha", 255);
        return arrow;
    }
    // The tip is at x = -1 and the tail at 1, so the head ends at -0.6 and the plain band runs
    // from there.
    LitRef<CLitRLArrow> AddStraight() {
        return AddArrow<CLitRLArrowLinear, CLitDrawRLArrowLinear>({{-1, 0, 0}, {1, 0, 0}});
    }
    /// As a document has it. Null when it can't be read.
    LitRef<CLitRLArrow> ReadArrow(const QByteArray& text) {
        // Reads the element through the object server with the root as its parent, so the arrow
        // joins the scene of m_core. Objects are resolved only after creation. An element of
        // another class also gives null, because of the cast. The document version must be set
        // before the call, as tests of old documents do.
        platform::XmlDocument document;
        document.parse(text);
        CLitLoadContext context;
        context.m_pParentGroup = &GetRoot();
        LitCreatedObjects created;
        auto& server = *m_core->GetObjGlobalServer();
        if (!server.CreateObject(document.documentElement(), created, true, context))
            return nullptr;
        server.ResolveObjects(context);
        return dynamic_cast<CLitRLArrow*>(created.front().get());
    }
    // The bend is at (-0.5, -0.6). The long leg runs right to (0.5, -0.6), the short one up to
    // (-0.5, 0.2).
    LitRef<CLitRLArrow> AddCorner() {
        const auto arrow = AddArrow<CLitRLArrowCorner, CLitDrawRLArrowCorner>({{-0.5f, -0.6f, 0}});
        Set<Real>(*arrow, u"Length", 1.0f);
        Set<Real>(*arrow, u"Actor.Length2", 0.8f);
        return arrow;
    }
    // The arc starts at (0.6, 0) and runs counterclockwise past the top for 200 degrees. Its band
    // lies between radius 0.5 and 0.7.
    LitRef<CLitRLArrow> AddCircular() {
        const auto arrow = AddArrow<CLitRLArrowCircular, CLitDrawRLArrowCircular>({{0, 0, 0}});
        Set<Real>(*arrow, u"Actor.Radius", 0.6f);
        Set<Real>(*arrow, u"Actor.Angle", 200.0f);
        return arrow;
    }

    // The arrow must have an anchor with this number, as the result of the search is used
    // unchecked.
    static sglVec3f PlaceOf(const CLitRLArrow& arrow, std::int32_t handle) {
        return arrow.FindAnchor(handle)->GetWorldFrame().GetOrigin();
    }
    /// Each handle is dragged by its way; it gets there, and can be put back.
    void ExpectHandlesToFollow(CLitRLArrow& arrow, const std::map<std::int32_t, sglVec3f>& ways) {
        for (const auto& [handle, way] : ways) {
            SCOPED_TRACE(handle);
            // The barb and head handles of the second end are tried with a head at that end, all
            // others with one at the start.
            const bool second = handle == CLitRLArrow::HANDLE_SECOND_BARB ||
                                handle == CLitRLArrow::HANDLE_SECOND_HEAD;
            Set<CLitPropEnum>(arrow, u"ActorArrow.Extremity",
                              second ? LIT_HEAD_END : LIT_HEAD_START);
            // Taken after the head has been switched, because that can move the handles.
            const sglVec3f from = PlaceOf(arrow, handle);
            ExpectUndoableDrag(arrow, Pixel(from), Pixel(from + way));
            EXPECT_TRUE(AreNear({PlaceOf(arrow, handle)}, {from + way}, 0.05));
            // Takes back the drag, so that each handle starts from the same shape and its way
            // doesn't depend on the ones before.
            GetHistory().Undo();
        }
    }
};

TEST_F(Arrows, StraightOnesFollowTheirHandles) {
    const auto arrow = AddStraight();
    ExpectHandlesToFollow(*arrow, {{0, {-0.3f, 0.3f, 0}},
                                   {1, {0, -0.5f, 0}},
                                   {2, {0, 0.08f, 0}},
                                   {5, {-0.1f, 0.1f, 0}},
                                   {6, {0.1f, 0.1f, 0}},
                                   {7, {0.15f, 0, 0}},
                                   {8, {0.15f, 0, 0}},
                                   {9, {0, -0.06f, 0}}});
    // Held by its band and not by a handle, the arrow moves as a whole: both ends rise by 0.4 and
    // the length stays 2.
    ExpectUndoableDrag(*arrow, Pixel({0.6f, 0, 0}), Pixel({0.6f, 0.4f, 0}));
    EXPECT_TRUE(
        AreNear({PlaceOf(*arrow, 0), PlaceOf(*arrow, 1)}, {{-1, 0.4f, 0}, {1, 0.4f, 0}}, 0.02));
}

TEST_F(Arrows, CornersFollowTheirHandles) {
    const auto arrow = AddCorner();
    ExpectHandlesToFollow(*arrow, {{0, {0.2f, 0, 0}},
                                   {1, {0.3f, 0, 0}},
                                   {2, {0, -0.3f, 0}},
                                   {3, {-0.07f, -0.07f, 0}},
                                   {5, {-0.1f, 0.1f, 0}},
                                   {6, {0.1f, -0.1f, 0}},
                                   {7, {0.15f, 0, 0}},
                                   {8, {0, 0.15f, 0}},
                                   {9, {0.2f, 0.16f, 0}}});
    // The middle of the long leg, away from the handles at its ends.
    ExpectUndoableDrag(*arrow, Pixel({0, -0.6f, 0}), Pixel({0.5f, -0.4f, 0}));
}

TEST_F(Arrows, CircularOnesFollowTheirHandles) {
    const auto arrow = AddCircular();
    ExpectHandlesToFollow(*arrow, {{0, {0.3f, 0, 0}},
                                   {1, {-0.04f, 0.2f, 0}},
                                   {2, {0.1f, -0.18f, 0}},
                                   {4, {0.05f, 0.06f, 0}},
                                   {5, {0.1f, 0.1f, 0}},
                                   {6, {-0.15f, 0.05f, 0}},
                                   {7, {0, -0.1f, 0}},
                                   {8, {0.04f, -0.1f, 0}},
                                   {9, {0.15f, 0.15f, 0}}});
    // Pulling the band sets the radius to the pointer's distance from the centre, whatever the
    // direction. (-0.8, 0) is 0.8 away, so the handle at the top goes from 0.6 to 0.8.
    ExpectUndoableDrag(*arrow, Pixel({0, 0.6f, 0}), Pixel({-0.8f, 0, 0}));
    EXPECT_TRUE(AreNear({PlaceOf(*arrow, 1)}, {{0, 0.8f, 0}}, 0.02));
}

// The centre belongs to a part whose frame is mirrored in x or stretched threefold in y, while the
// arrow keeps a plain world frame. The same pull as on a free arrow must therefore give the same
// radius of 0.8. A radius worked out in the part's own coordinates would be wrong.
TEST_F(Arrows, ACircularOneFollowsTheMouseAlsoOnAMirroredOrStretchedPart) {
    const auto part = AddPart(-2);
    for (const sglVec3f& scale : {sglVec3f{-1, 1, 1}, sglVec3f{1, 3, 1}}) {
        sglMatrixf matrix;
        matrix.setColumn(0, {scale.x, 0, 0});
        matrix.setColumn(1, {0, scale.y, 0});
        CLitFrame place;
        place.SetMatrix(matrix);
        part->SetLocalFrame(place);
        const auto arrow = AddCircular();
        CLitAnchor& center = *arrow->FindAnchor(0);
        center.SetOwner(part.get());
        center.SetWorldFrame({});
        // The arrow takes its place from its anchors, so it has to be updated after the centre is
        // moved by hand.
        arrow->UpdateFromAnchors();
        ExpectUndoableDrag(*arrow, Pixel({0, 0.6f, 0}), Pixel({-0.8f, 0, 0}));
        EXPECT_TRUE(AreNear({PlaceOf(*arrow, 1)}, {{0, 0.8f, 0}}, 0.02)) << scale;
        // The next round adds its own arrow at the same place, where this one would be in the way
        // of the pointer.
        GetRoot().RemoveChild(arrow.get());
    }
}

TEST_F(Arrows, ACircularOneThatNearlyLooksLikeABarGrowsOnlyAsFarAsItIsPulled) {
    const auto arrow = AddCircular();
    Set<CLitProp<bool>>(*arrow, u"Actor.Flat", false);
    // Looks along y with a tilt of only 0.05, so the circle in the xy plane is seen as a thin bar.
    m_viewport->GetCamera()->SetFrame({{0, -10, 0.5f}, {1, 0, 0}, {0, 0.05f, 1}});
    const auto radiusAfter = [&](const sglVec3f& from, const sglVec3f& way) {
        m_core->GetSelectionManager()->Select(arrow.get());
        Pull(Pixel(from), Pixel(from + way));
        // Read while the button is still down; Escape then cancels the pull, so the next call
        // starts from 0.6 again.
        const float radius = arrow->GetArrowDrawable()->m_fLength;
        m_viewport->OnKeyDown(Qt::Key_Escape);
        Release(Pixel(from + way));
        return radius;
    };
    // A way of 0.2 in depth shows as about 0.01 on the screen and must not blow up the radius. In
    // the second pull only the 0.2 to the side counts: 0.6 + 0.2 = 0.8.
    EXPECT_FLOAT_EQ(radiusAfter({0.3f, 0, 0}, {0, 0.2f, 0}), 0.6f);
    EXPECT_NEAR(radiusAfter({0.3f, 0, 0}, {0.2f, 0.1f, 0}), 0.8f, 0.01);
}

TEST_F(Arrows, TheEndOfACircularOneThatIsSeenEdgeOnIsDraggedAlongItsLine) {
    const auto arrow = AddCircular();
    // Without any tilt the circle is exactly a line, and the pointer's place no longer tells a
    // point in its plane. The end must still follow: 0.1 to the right turns the 200 degrees of
    // AddCircular into about 204.
    m_viewport->GetCamera()->SetFrame({{0, -10, 0}, {1, 0, 0}, {0, 0, 1}});
    m_viewport->RedrawNow();
    const float end = PlaceOf(*arrow, CLitRLArrowCircular::HANDLE_ARC_END).x;
    ExpectUndoableDrag(*arrow, Pixel({end, 0, 0}), Pixel({end + 0.1f, 0, 0}));
    EXPECT_NEAR(dynamic_cast<CLitDrawRLArrowCircular&>(*arrow->GetArrowDrawable()).GetAngle(), 204,
                2);
}

TEST_F(Arrows, AnEndSnapsToItsLineAndAttachesToWhatItIsDroppedOn) {
    const auto part = AddPart(-2);
    part->SetLocalFrame(At(1.2f, 0.3f));
    const auto arrow = AddStraight();
    m_core->GetSelectionManager()->Select(arrow.get());

    // Three pixels beside the arrow's line are near enough to snap, so y comes back to 0 almost
    // exactly.
    Drag(Pixel({1, 0, 0}), Pixel({1.5f, 0, 0}) + QPoint(0, 3));
    EXPECT_NEAR(PlaceOf(*arrow, 1).y, 0, 1e-5);
    Drag(Pixel({1.5f, 0, 0}), Pixel({1.4f, 0.5f, 0}));
    EXPECT_EQ(arrow->FindAnchor(1)->GetOwner(), part.get());
    // The end lands on the plate, which lies at z = -2, and not in the plane where the arrow was.
    EXPECT_TRUE(AreNear({PlaceOf(*arrow, 1)}, {{1.4f, 0.5f, -2}}, 0.02));

    // Raises the plate to z = 0 and the attached end with it. The length is then that of the flat
    // way from (-1, 0) to (1.4, 0.5), the root of 2.4² + 0.5², about 2.45. With the end left at -2
    // it would be about 3.16.
    part->SetLocalFrame(At(1.2f, 0.3f, 2));
    GetScene().GetSceneRoot();
    EXPECT_NEAR(arrow->GetLength(), std::hypot(2.4, 0.5), 0.02);
    // Dropped beside the part, the end is released from it.
    Drag(Pixel({1.4f, 0.5f, 0}), Pixel({1, -0.6f, 0}));
    EXPECT_FALSE(arrow->FindAnchor(1)->GetOwner());
}

// The arrow rises by 0.002 over 0.1, a slope of 0.02, so its line is y = 0.298 + 0.02x. Each drop
// is three pixels off that line and must snap back to it, although the end also attaches to the
// part and goes to z = -2. The second drag starts from an attached end, where a line taken in
// depth could bend the arrow.
TEST_F(Arrows, StayStraightWhenTheyAreLengthenedOnAPart) {
    const auto part = AddPart(-2);
    const auto arrow =
        AddArrow<CLitRLArrowLinear, CLitDrawRLArrowLinear>({{0.1f, 0.3f, 0}, {0.2f, 0.302f, 0}});
    m_core->GetSelectionManager()->Select(arrow.get());
    for (const float x : {0.4f, 0.6f}) {
        const sglVec3f end{x, 0.298f + 0.02f * x, 0};
        Drag(Pixel(PlaceOf(*arrow, 1)), Pixel(end) + QPoint(0, 3));
        EXPECT_EQ(arrow->FindAnchor(1)->GetOwner(), part.get());
        EXPECT_TRUE(AreNear({PlaceOf(*arrow, 1)}, {{x, end.y, -2}}, 0.01)) << x;
        EXPECT_NEAR((PlaceOf(*arrow, 1).y - 0.3f) / (PlaceOf(*arrow, 1).x - 0.1f), 0.02f, 1e-4);
    }
}

// The drop is at y = 0.5 over the part, yet the end stays at y = 0 and z = 0. It still gets the
// part as its owner, so with Alt the attachment doesn't move it onto the surface.
TEST_F(Arrows, AltKeepsAnEndOnItsLineAlsoWhereItIsDroppedOnAPart) {
    const auto part = AddPart(-2);
    part->SetLocalFrame(At(1.2f, 0.3f));
    const auto arrow = AddStraight();
    m_core->GetSelectionManager()->Select(arrow.get());
    for (const float x : {1.4f, 1.3f}) {
        Drag(Pixel(PlaceOf(*arrow, 1)), Pixel({x, 0.5f, 0}), Qt::AltModifier);
        EXPECT_EQ(arrow->FindAnchor(1)->GetOwner(), part.get());
        EXPECT_TRUE(AreNear({PlaceOf(*arrow, 1)}, {{x, 0, 0}}, 0.02));
    }
}

TEST_F(Arrows, WhatIsDraggedAlongItsPartStaysOnTheSurface) {
    const auto part = AddPart(0);
    // Tilts the plate about y, so that its surface is at z = -0.75x. Moving the end from x = 0.2
    // to 0.5 must lower it from -0.15 to -0.375; an end that kept its depth would be 0.18 off the
    // surface, far over the limit of 0.02.
    CLitFrame slope({0, 0, 0}, {0.8f, 0, -0.6f}, {0, 1, 0});
    part->SetLocalFrame(slope);
    const auto isOnSurface = [&](const CLitRLArrow& arrow, std::int32_t id) {
        return arrow.FindAnchor(id)->GetOwner() == part.get() &&
               std::abs(part->GetWorldFrame().PointToLocal(PlaceOf(arrow, id)).z) < 0.02;
    };
    const auto straight = AddStraight();
    m_core->GetSelectionManager()->Select(straight.get());
    Drag(Pixel({1, 0, 0}), Pixel({0.2f, 0.2f, 0}));
    ASSERT_TRUE(isOnSurface(*straight, 1));
    Drag(Pixel(PlaceOf(*straight, 1)), Pixel({0.5f, 0.2f, 0}));
    EXPECT_TRUE(isOnSurface(*straight, 1));

    // Held by its long leg, a corner goes by the pointer's way.
    const auto corner = AddCorner();
    m_core->GetSelectionManager()->Select(corner.get());
    // The way of (0.7, 0.7) takes the bend from (-0.5, -0.6) to (0.2, 0.1), which is where it has
    // to be seen, within 4 pixels.
    Drag(Pixel({0, -0.6f, 0}), Pixel({0.7f, 0.1f, 0}));
    EXPECT_TRUE(isOnSurface(*corner, 0));
    EXPECT_LE((Pixel(PlaceOf(*corner, 0)) - Pixel({0.2f, 0.1f, 0})).manhattanLength(), 4);
}

TEST_F(Arrows, ACornerTurnsWithAnEdgeThatIsSeenAndLiesFlatOverOneThatThePartHides) {
    const auto back = MakeTriangle(0, 0);
    // The upright edge at x = 0.3 lies at z = -1, behind the first triangle.
    back->setVertices(MakeArray<sglVec3f>({{0.3f, 0, -1}, {0.3f, 0.5f, -1}, {0.1f, 0, -1}}));
    const auto part = AddPart({MakeTriangle(0, 0), back});
    const auto corner = AddCorner();
    m_core->GetSelectionManager()->Select(corner.get());
    // Flat means facing the viewer: 0.99 allows a tilt of about 8 degrees.
    const auto isFlat = [&] { return std::abs(corner->GetWorldFrame().GetZAxis().z) > 0.99f; };
    const sglVec3f bend{-0.5f, -0.6f, 0}, leg{0.7f, 0, 0}, overHidden{0.3f, 0.2f, 0},
        overSeen{0.01f, 0.3f, 0};
    // The pointer holds the long leg 0.7 from the bend, and it is the bend that comes over the
    // edge.
    Drag(Pixel(bend + leg), Pixel(overHidden + leg));
    EXPECT_EQ(corner->FindAnchor(0)->GetOwner(), part.get());
    EXPECT_TRUE(isFlat());
    Drag(Pixel(overHidden + leg), Pixel(overSeen + leg));
    EXPECT_FALSE(isFlat());
}

TEST_F(Arrows, ACornerOfAProductInAnotherUnitKeepsItsSizeWhenItTurnsWithAnEdge) {
    AddPart(0);
    const auto corner = AddCorner();
    const sglVec3f bend{-0.5f, -0.6f, 0}, leg{0.3f, 0, 0}, overEdge{0.01f, 0.3f, 0};
    CLitFrame place;
    sglMatrixf half;
    // The diagonal of the 4 by 4 matrix, so the arrow is scaled to half its size. Its long leg
    // then reaches only 0.5 from the bend, which is why it is held at 0.3 here.
    half[0] = half[5] = half[10] = 0.5f;
    place.SetMatrix(half);
    place.SetOrigin(bend);
    corner->FindAnchor(0)->SetWorldFrame(place);
    corner->UpdateFromAnchors();
    m_core->GetSelectionManager()->Select(corner.get());
    Drag(Pixel(bend + leg), Pixel(overEdge + leg));
    EXPECT_LT(std::abs(corner->GetWorldFrame().GetZAxis().z), 0.1f);
    // Turning with the edge replaces the axes of the frame, and the scale of 0.5 must not get lost
    // with them.
    EXPECT_TRUE(AreNear({corner->GetWorldFrame().GetScale()}, {{0.5f, 0.5f, 0.5f}}));
}

TEST_F(Arrows, TheHeadIsAsWideAsTheBandButKeepsTheSizeThatItWasGiven) {
    const auto arrow = AddStraight();
    const std::string before = Describe(*arrow);
    Set<CLitPropNumerical<double>>(*arrow, u"Actor.Thickness2", 1.0);
    Set<Real>(*arrow, u"ActorArrow.Extremity.y", 0.2f);
    // The band reaches 0.5 to each side, so the head is drawn with 0.5 and not with the 0.2 it was
    // given.
    EXPECT_EQ(arrow->GetArrowDrawable()->GetSizes(0).m_fHeadHalfWidth, 0.5f);
    // One step back for each of the two values. The description must then be the same to the
    // letter, which shows that the widening was never written into the stored size.
    GetHistory().Undo();
    GetHistory().Undo();
    EXPECT_EQ(Describe(*arrow), before);
}

TEST_F(Arrows, DraggingTheBarbOfAnOldArrowCanBeUndone) {
    const auto arrow = AddStraight();
    Set<CLitProp<bool>>(*arrow, u"ActorArrow.OldVersion", true);
    Set<CLitPropNumerical<double>>(*arrow, u"Actor.Thickness2", 0.25);
    // Read after the settings above, so that the drag starts at the barb of the arrow as it now
    // is.
    const sglVec3f barb = PlaceOf(*arrow, CLitRLArrow::HANDLE_FIRST_BARB);
    ExpectUndoableDrag(*arrow, Pixel(barb), Pixel(barb + sglVec3f{0, 0.2f, 0}));
    EXPECT_FALSE(arrow->IsArrowMarked());
}

TEST_F(Arrows, CopiesAndSavedDocumentsKeepThem) {
    // The list is complete before the first round, so each saved document holds all three arrows.
    for (const LitRef<CLitRLArrow>& arrow : {AddStraight(), AddCorner(), AddCircular()}) {
        Set<Real>(*arrow, u"Length", 1.5f);
        const std::vector<sglVec3f> outline = arrow->GetArrowDrawable()->BuildOutline(1);
        // Must outlive the loop below, which goes through the reopened document by plain pointers.
        const LitRef<CLitVornic> reopened = Reopen();
        const LitRef<CLitRLArrow> copy = LitClone(*arrow);
        for (const CLitRLArrow* twin : {copy.get(), FindTwin(*reopened, *arrow)}) {
            ASSERT_TRUE(twin);
            EXPECT_TRUE(AreNear(twin->GetArrowDrawable()->BuildOutline(1), outline));
            EXPECT_TRUE(twin->GetWorldFrame().IsNearTol(arrow->GetWorldFrame(), 1e-4));
            EXPECT_EQ(twin->GetMarkColor(), arrow->GetMarkColor());
        }
    }
}

TEST_F(Arrows, EveryKindOfMarkLooksTheSameAfterSavingAndOpening) {
    const auto part = AddPart(-1);
    AddStraight();
    AddCorner();
    AddCircular();
    Set<Real>(*AddMark<CLitRLCircle, CLitDrawRLCircle>({{1, -0.6f, 0}}, part.get()),
              u"Actor.Radius", 0.25f);
    GetPolylineDrawable(*AddMark<CLitRedline>({{-1.5f, 0, 0}}))
        ->SetPoints({{0, 0, 0}, {0, 0.5f, 0}});
    const std::vector<sglVec3f> points{{-1.75f, -0.75f, 0}, {-1, 0.75f, 0}, {1.75f, -0.5f, 0}};
    Set<CLitProp<bool>>(*AddMark<CLitActorCurvePolyline>(points), u"ActorCurve.Smooth", true);
    Set<CLitPropEnum>(*AddMark<CLitActorCurvePolylinePath>(points), u"ActorCurvePath.Mode",
                      LIT_PATH_WORLD_AXES);
    // Has to be taken before SwitchTo puts the reopened document in place. The pictures are
    // compared pixel by pixel, without any tolerance.
    const QImage before = Photograph();

    SwitchTo(Reopen());
    EXPECT_EQ(Photograph(), before);
}

TEST_F(Arrows, AGradientFadesTowardsTheTail) {
    const auto arrow = AddStraight();
    // The tail point is just inside the end at x = 1, the neck just behind the head, which ends at
    // -0.6. The tail is seen to be red first, so a miss of the arrow can't pass for fading.
    const QPoint tail = Pixel({0.95f, 0, 0}), neck = Pixel({-0.5f, 0, 0});
    EXPECT_TRUE(IsReddish(Photograph().pixelColor(tail)));
    Set<CLitProp<bool>>(*arrow, u"Actor.Gradient", true);
    const QImage image = Photograph();
    EXPECT_FALSE(IsReddish(image.pixelColor(tail)));
    EXPECT_TRUE(IsReddish(image.pixelColor(neck)));
}

TEST_F(Arrows, WhatIsMeasuredInPixelsTakesNoRoomInTheModel) {
    for (const LitRef<CLitRLArrow>& arrow : {AddStraight(), AddCorner(), AddCircular()}) {
        const CLitBBox before = arrow->GetWorldBound();
        // In world units a band 40 wide fills a box of more than 20. The same 40 in pixels says
        // nothing about the model, so the box may not be larger than that of the arrow as it was
        // added.
        Set<CLitPropNumerical<double>>(*arrow, u"Actor.Thickness2", 40.0);
        EXPECT_GT(arrow->GetWorldBound().GetDiagonal(), 20);
        Set<CLitPropEnum>(*arrow, u"ActorArrow.AspectRatio", LIT_SIZING_ABSOLUTE);
        EXPECT_LE(arrow->GetWorldBound().GetDiagonal(), before.GetDiagonal());
    }
}

TEST_F(Arrows, OneMeasuredInPixelsIsFoundByItsHead) {
    const auto arrow = AddStraight();
    Set<CLitPropNumerical<double>>(*arrow, u"Actor.Thickness2", 80.0);
    Set<CLitPropEnum>(*arrow, u"ActorArrow.AspectRatio", LIT_SIZING_ABSOLUTE);
    const QPoint barb = Pixel({-1, 0, 0}) + QPoint(70, 30);
    // Makes sure that the point really shows the arrow, so that a failure below is one of picking
    // and not of aiming.
    ASSERT_TRUE(IsReddish(Photograph().pixelColor(barb)));
    // A drag without a way is a click.
    Drag(barb, barb);
    EXPECT_EQ(m_core->GetSelectionManager()->GetSingleSelectedGroup(), arrow.get());

    std::vector<CLitActor*> candidates;
    // The other side of the rule: 200 pixels below the line is well outside the arrow, so it may
    // not be offered there.
    m_viewport->GetPickCandidates(Pixel({0, 0, 0}) + QPoint(0, 200), candidates);
    EXPECT_EQ(std::ranges::count(candidates, arrow.get()), 0) << "far from it";
}

TEST_F(Arrows, ACircularOneIsFoundByItsWholeHead) {
    const auto arrow = AddCircular();
    const struct {
        LitArrowEnds head;
        float angle, halfWidth, length;
        sglVec3f point;
    } cases[] = {{LIT_HEAD_END, 200, 0.6f, 0.4f, {1.1f, -0.03f, 0}},
                 {LIT_HEAD_START, 124, 0.2f, 0.9f, {-0.92f, 0.11f, 0}}};
    for (const auto& [head, angle, halfWidth, length, point] : cases) {
        Set<CLitPropEnum>(*arrow, u"ActorArrow.Extremity", head);
        Set<Real>(*arrow, u"Actor.Angle", angle);
        Set<Real>(*arrow, u"ActorArrow.Extremity.y", halfWidth);
        Set<Real>(*arrow, u"ActorArrow.Extremity.Head", length);
        // The arrow is still selected from the round before, and the check below would pass
        // without a hit.
        m_core->GetSelectionManager()->Select(nullptr);
        MoveTo({});
        ASSERT_TRUE(IsReddish(Photograph().pixelColor(Pixel(point)))) << point;
        Drag(Pixel(point), Pixel(point));
        EXPECT_EQ(m_core->GetSelectionManager()->GetSingleSelectedGroup(), arrow.get()) << point;
    }
}

TEST_F(Arrows, AStraightOneIsMarkedWhenItIsSelectedWithOthers) {
    const auto arrow = AddStraight(), other = AddCorner();
    m_core->GetSelectionManager()->Select(other.get());
    // The upper edge of the straight band, 0.1 above its line and far from the corner. The strip
    // is 1 pixel wide and 5 high, so it catches a mark drawn along that edge.
    const QPoint border = Pixel({0.5f, 0.1f, 0});
    const auto getBorder = [&] {
        return Photograph().copy(QRect(border, border).adjusted(0, -2, 0, 2));
    };
    const QImage before = getBorder();
    LitValue<CLitSelection> selection;
    selection->Add(arrow.get());
    selection->Add(other.get());
    m_core->GetSelectionManager()->SetSelection(*selection);
    EXPECT_NE(getBorder(), before);
}

TEST_F(Arrows, WildValuesAreDrawnWithoutHarm) {
    const auto arrow = AddCircular();
    // No steps at all, and nearly as many as 32 bits can count. The sizes serve as both angle and
    // radius, so they also cover an empty, a negative and a huge arc. The outline must stay under
    // 1000 points, or drawing would take memory and time without bound.
    for (const std::uint32_t steps : {0u, 4000000000u})
        for (const float size : {0.0f, -1.0f, 1e30f}) {
            Set<CLitPropNumerical<std::uint32_t>>(*arrow, u"Actor.Step", steps);
            Set<Real>(*arrow, u"Actor.Angle", size);
            Set<Real>(*arrow, u"Actor.Radius", size);
            Photograph();
            EXPECT_LT(arrow->GetArrowDrawable()->BuildOutline(1).size(), 1000u);
        }
}

TEST_F(Arrows, KeepTheHeadThatTheirDocumentGivesThem) {
    m_core->SetDocumentVersion(6.9);
    // The head is given in full, so it must be taken as it is: length 60 and half width 15.
    // Derived from the width of 10, it would be 20 and 10.
    for (const QByteArray sizing : {"1", "2"}) {
        const LitRef<CLitRLArrow> arrow = ReadArrow(
            R"(<CLitRLArrowLinear Ident="Arrow"><Neutral><ActorArrow.AspectRatio Value=")" +
            sizing + R"("/><Actor.Thickness2 Value="10"/>
            <ActorArrow.Extremity.y Value="15"/><ActorArrow.Extremity.Head Value="60"/>
            </Neutral></CLitRLArrowLinear>)");
        ASSERT_TRUE(arrow);
        const CLitDrawRLArrow::Sizes sizes = arrow->GetArrowDrawable()->GetSizes(0);
        EXPECT_EQ(std::vector({sizes.m_fWidth, sizes.m_fHeadLength, sizes.m_fHeadHalfWidth}),
                  std::vector({10.0f, 60.0f, 15.0f}))
            << sizing.toStdString();
    }
}

// These documents give only a width of 5, and the head follows from it: twice the width long, 10,
// and once the width to each side, 5. Once read, these are sizes of their own. Setting the width
// to 2 must not shrink the head to 4 and 2, neither at once nor after saving and reopening.
TEST_F(Arrows, KeepTheHeadThatFollowedTheWidthOfTheirDocumentWhenItIsSavedWithAnother) {
    m_core->SetDocumentVersion(6.9);
    for (const QByteArray kind : {"Linear", "Corner", "Circular"}) {
        const LitRef<CLitRLArrow> arrow =
            ReadArrow("<CLitRLArrow" + kind + " Ident=\"" + kind +
                      R"("><Neutral><ActorArrow.AspectRatio Value="1"/>
            <Actor.Thickness2 Value="5"/></Neutral></CLitRLArrow)" +
                      kind + ">");
        ASSERT_TRUE(arrow);
        Set<CLitPropNumerical<double>>(*arrow, u"Actor.Thickness2", 2.0);
        const LitRef<CLitVornic> reopened = Reopen();
        for (const CLitRLArrow* const shown : {arrow.get(), FindTwin(*reopened, *arrow)}) {
            ASSERT_TRUE(shown);
            const CLitDrawRLArrow::Sizes sizes = shown->GetArrowDrawable()->GetSizes(0);
            EXPECT_EQ(std::vector({sizes.m_fWidth, sizes.m_fHeadLength, sizes.m_fHeadHalfWidth}),
                      std::vector({2.0f, 10.0f, 5.0f}))
                << kind.toStdString();
        }
    }
}

TEST_F(Arrows, ThoseOfTheFirstDocumentsGetAnchorsAndPlainHeads) {
    // Set before reading, as the arrow is read by the rules of the document's version.
    m_core->SetDocumentVersion(0.8);
    const LitRef<CLitRLArrow> arrow = ReadArrow(R"(<CLitRLArrowLinear Ident="Old"><Neutral>
        <Length Value="3"/><ActorArrow.Extremity.x Value="0.5"/></Neutral></CLitRLArrowLinear>)");
    ASSERT_TRUE(arrow);
    // The element has no anchors, only a length, so the ends are placed from it: the first at the
    // origin and the second 3 along x. The head back stays 0 although the element gives 0.5 for
    // ActorArrow.Extremity.x.
    EXPECT_TRUE(AreNear({PlaceOf(*arrow, 0), PlaceOf(*arrow, 1)}, {{0, 0, 0}, {3, 0, 0}}));
    EXPECT_EQ(arrow->GetArrowDrawable()->m_fHeadBack, 0);
}
