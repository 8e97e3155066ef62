/*
 * Draws small scenes of solids and cutting planes in a real viewport, grabs the window from the
 * screen and judges the cuts by the colours of single pixels. A test adds blocks and planes
 * through the fixture's helpers, calls Photograph, and then reads places along x as a short string
 * of letters. All these readings use the last grabbed picture, so a changed property shows only
 * after another Photograph or Grab. Other tests leave the picture aside and ask the pick pass, or
 * the check that hides annotations, whether they agree with what the planes cut away. Each test
 * runs once with and once without advanced hardware support.
 */
#include "engine/passes/sections/LitCuttingPlaneRenderer.h"

#include "engine/actors/cutting/LitDrawCuttingPlane.h"
#include "engine/annotations/arrows/LitDrawRLArrowKinds.h"
#include "engine/annotations/arrows/LitRLArrowCircular.h"
#include "engine/annotations/arrows/LitRLArrowCorner.h"
#include "engine/annotations/arrows/LitRLArrowLinear.h"
#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/text/LitTextMultiplePoints.h"
#include "engine/interaction/picking/LitPickPass.h"
#include "engine/render/renderer/LitCutAway.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/viewport/ViewportFixture.h"

namespace {

using namespace test;
using HatchCount = CLitPropNumerical<std::uint32_t>;

/// Seen along -z, 50 pixels a unit. Parts are red, caps blue, lines black. The parameter says
/// whether the context has frame buffers.
class SectionPictureTest : public ViewportFixture, public testing::WithParamInterface<bool> {
protected:
    // The viewer looks along this direction, so a plane with this normal keeps the half farther
    // from the viewer and turns its cap towards the viewer.
    static constexpr sglVec3f AWAY{0, 0, -1};

    // The preference is set before the base fixture sets up, so that whatever is created there
    // already finds the value of this run.
    void SetUp() override {
        CLitPreferences::GetInstance().SetHardwareSupportAdvanced(GetParam());
        ViewportFixture::SetUp();
        Show();
    }
    // The preferences are one object for the whole process. Support is set back to true after
    // either run, or the runs without it would change the tests that follow.
    void TearDown() override {
        ViewportFixture::TearDown();
        CLitPreferences::GetInstance().SetHardwareSupportAdvanced(true);
    }

    // The cube's corners lie at 1 and -1, so `half` is half the width of the block. By default a
    // block at x = 0 reaches from -0.6 to 0.6, which is pixels 70 to 130.
    LitRef<CLitActorMesh> AddBlock(float x, float half = 0.6f) {
        return AddSolid(*m_core, MakeCubeCorners(), MakeScaled({half, half, half}, {x, 0, 0}));
    }
    // The back space is the side that the normal points to, and the front space the other one. A
    // new plane keeps the back and hides the front: with the normal {1, 0, 0} the part at x < 0
    // goes. Hatching and cutting lines are off, because their dark pixels would spoil the colours
    // read from a cap.
    LitRef<CLitCuttingPlane> AddPlainPlane(const sglVec3f& origin, const sglVec3f& normal) {
        const auto plane = AddPlane(*m_core, origin, normal);
        ChangeValue<HatchCount>(*plane, u"CuttingPlane.Hatch", 0u);
        ChangeValue<CLitProp<bool>>(*plane, u"CuttingPlane.CuttingLineShow", false);
        return plane;
    }

    // Takes what is on the screen without drawing anew, which lets a test look at a frame that it
    // drew in another way. The context must be current for glFinish, which waits until the drawing
    // is done. The rectangle is one of the screen, so the window has to stand at 40, 40 with
    // nothing in front of it.
    void Grab() {
        const LitCurrentRC current(m_viewport->GetRenderContext());
        glFinish();
        m_picture = m_window.screen()->grabWindow(0, 40, 40, WIDTH, HEIGHT).toImage();
    }
    // A full redraw comes first, so changes made to properties since the last picture are in this
    // one.
    void Photograph() {
        m_viewport->RedrawNow(LIT_REDRAW_FULL);
        Grab();
    }
    // The order of the tests matters: a dark blue cap can have a lightness below 50 too and must
    // be taken as a cap before it could pass for a line. A bright green part, such as (0, 200, 0),
    // has a lightness of 100 and reads as background, so tests that use one look for the red part
    // behind it or ask the pick pass.
    static char Name(const QColor& color) {
        if (color.blue() > 90 && color.red() < 40) return 'c';
        if (color.red() > 60 && color.red() > 2 * color.green()) return 'p';
        return color.lightness() < 50 ? 'l' : '.';
    }
    // The origin is at pixel 100, 50, and rows count downwards, so y is subtracted. The place
    // (0.5, 0.3) is pixel 125, 35. It holds only while the camera shows 50 pixels a unit without
    // perspective.
    QColor ColorAt(float x, float y = 0) const {
        return m_picture.pixelColor(int(100 + 50 * x), int(50 - 50 * y));
    }
    /// Cap, part, line or background, for places along x.
    std::string Along(std::initializer_list<float> places, float y = 0) const {
        // One letter for each place, in the order given, so an expected string can be read from
        // left to right like the scene.
        std::string names;
        for (const float x : places)
            names += Name(ColorAt(x, y));
        return names;
    }
    int CountCapPixels() const {
        int count = 0;
        for (int y = 0; y < HEIGHT; ++y)
            for (int x = 0; x < WIDTH; ++x)
                count += Name(m_picture.pixelColor(x, y)) == 'c';
        return count;
    }
    /// Along the x axis.
    int CountHatchLines(float from, float to) const {
        // Counts the steps from a bright pixel to a darker neighbour, so a line that is several
        // pixels wide counts once. A line that already covers the first pixel isn't counted, as
        // its bright side lies outside the range.
        int count = 0;
        for (int x = int(100 + 50 * from); x < 100 + 50 * to; ++x)
            count += m_picture.pixelColor(x, 50).blue() >= 105 &&
                     m_picture.pixelColor(x + 1, 50).blue() < 105;
        return count;
    }

    // Replaced by each Grab. Values that a test needs for comparison must be copied out before the
    // next picture.
    QImage m_picture;
};

// The tube is scaled by 0.1 in its group and by 2 in its own frame, so its radii 4.5 and 2 become
// 0.9 and 0.4 units, or 45 and 20 pixels. The factor -2 also mirrors it, which turns its triangles
// inside out, and the cap has to come out the same.
TEST_P(SectionPictureTest, TheCapOfAPlacedTubeIsItsRing) {
    const auto group = LitMake<CLitKAssyGroup>(m_core.get());
    GetRoot().AddChild(group.get());
    CLitFrame turned = MakeScaled({0.1f, 0.1f, 0.1f}, {0.5f, 0, 0});
    turned.RotateAround({0.5f, 0, 0}, {0, 0, 1}, 0.4f);
    group->SetLocalFrame(turned);
    AddSolid(*m_core, MakeTubeCorners(4.5f, 2, 8), MakeScaled({-2, 2, 1}), group.get());
    for (const float z : {0.13f, 0.0f}) {
        const auto plane = AddPlainPlane({0, 0, z}, AWAY);
        Photograph();
        // The area is pi * (2025 - 400), about 5105 pixels, and 2 percent leaves about 102 for the
        // pixels along the two circles.
        const double ring = std::numbers::pi * (45 * 45 - 20 * 20);
        EXPECT_NEAR(CountCapPixels(), ring, 0.02 * ring) << z;
        // The centre is at 0.5. The place -1 is outside, -0.2 is 0.7 from the centre and so within
        // the ring, and 0.5 is in the hole, which must stay open.
        EXPECT_EQ(Along({-1, -0.2f, 0.5f}), ".c.");
        // Planes stay in the scene, so each one is hidden before the next is added. Otherwise the
        // cut at 0.13 would act on the second round as well.
        GetManager().SetActorVisibilityMode(plane.get(), LIT_MODE_HIDDEN);
    }
    // With both planes hidden the uncut end of the tube is seen, in the colour of the part.
    Photograph();
    EXPECT_EQ(Along({-0.2f}), "p");
}

// Where coordinates are coarse, parts mustn't cover the cutting line, nor lose a face in the plane.
TEST_P(SectionPictureTest, FarFromTheOriginPartsEndAtThePlane) {
    // Near 5000 neighbouring float values are about 0.0005 apart, so positions worked out in
    // different ways may differ by that much.
    constexpr sglVec3f PLACE{5000, 2500, -5000}, X{1, 0, 0}, Y{0, 1, 0}, Z{0, 0, 1};
    CLitCamera& camera = *m_viewport->GetCamera();
    camera.SetFrame({PLACE + Z * 10, X, Y});
    const auto block = AddSolid(*m_core, MakeCubeCorners(), MakeScaled({0.6f, 0.6f, 0.6f}, PLACE));
    // The plane keeps z < -2x, measured from PLACE. The upper face at z = 0.6 therefore remains up
    // to x = -0.3, and the cap slopes down from there to the lower face at x = 0.3, where the line
    // is looked for on both sides of the edge.
    const auto slanted = AddPlainPlane(PLACE, {-1, 0, -0.5f});
    ChangeValue<CLitProp<bool>>(*slanted, u"CuttingPlane.CuttingLineShow", true);
    Photograph();
    EXPECT_EQ(Along({-0.5f, -0.2f, 0.2f, 0.29f, 0.31f}), "pccll");

    GetManager().SetActorVisibilityMode(slanted.get(), LIT_MODE_HIDDEN);
    // This green block is moved on top of the red one in every turn. The two touch in the plane,
    // so green must vanish while the red face in the same plane remains.
    const auto standing = AddSolid(*m_core, MakeCubeCorners());
    ChangeValue<CLitPropColor>(*standing, u"Actor.Color", CLitColor(0, 200, 0));
    // Turning the blocks, the plane and the camera together gives the same picture each time, but
    // with other rounding of the coordinates.
    for (int turn = 0; turn < 12; ++turn) {
        CLitFrame frame(PLACE, X, Y);
        frame.RotateAround(PLACE, {1, 2, 3}, float(turn));
        block->SetWorldFrame(frame);
        const sglVec3f top = frame.GetZAxis();
        // Both cubes reach 1 from their centres, so centres 2 apart make the faces meet at PLACE +
        // top, where the plane goes.
        standing->SetWorldFrame({PLACE + top * 2, frame.GetXAxis(), frame.GetYAxis()});
        const auto plane = AddPlainPlane(PLACE + top, -top);
        camera.SetFrame({PLACE + top * 10, frame.GetXAxis(), frame.GetYAxis()});
        Photograph();
        EXPECT_EQ(Along({-0.5f, 0, 0.5f}), "ppp") << turn;
        GetManager().SetActorVisibilityMode(plane.get(), LIT_MODE_HIDDEN);
    }
}

// The upper face of the block lies exactly in the plane and belongs to the kept half. The bright
// red pixels are counted without and with the plane, and the two counts may differ by 5 percent at
// most.
TEST_P(SectionPictureTest, AFaceInThePlaneStaysInCloseUps) {
    CLitCamera& camera = *m_viewport->GetCamera();
    camera.SetPerspectiveMode(true);
    const auto block = AddBlock(0);
    // The near plane is close while the viewer stands among the parts.
    for (const float place : {-100.0f, 100.0f})
        AddSolid(*m_core, MakeCubeCorners(), MakeScaled({1, 1, 1}, {place, place, place}));
    // Takes its own picture, so each call shows the scene as it is then. Only strongly lit red
    // counts, which leaves out a blue cap as well as the background.
    const auto countBright = [&] {
        Photograph();
        int count = 0;
        for (int y = 0; y < HEIGHT; ++y)
            for (int x = 0; x < WIDTH; ++x) {
                const QColor color = m_picture.pixelColor(x, y);
                count += color.red() > 200 && color.green() < 100;
            }
        return count;
    };
    for (int turn = 0; turn < 12; ++turn) {
        CLitFrame frame({}, {1, 0, 0}, {0, 1, 0});
        frame.RotateAround({}, {1, 2, 3}, float(turn));
        // The new frame has no scale, so the block grows from 0.6 to 1 and its face lies at `top`,
        // where the plane is put.
        block->SetWorldFrame(frame);
        const sglVec3f top = frame.GetZAxis();
        // The camera looks from askew at the middle of the block. Its y axis is at right angles to
        // its offset from there: for 10 top - 6 y and 10 y + 6 top the product is 60 - 60 = 0.
        camera.SetFrame(
            {top * 10 - frame.GetYAxis() * 6, frame.GetXAxis(), frame.GetYAxis() * 10 + top * 6});
        const int whole = countBright();
        const auto plane = AddPlainPlane(top, -top);
        EXPECT_NEAR(countBright(), whole, 0.05 * whole) << turn;
        GetManager().SetActorVisibilityMode(plane.get(), LIT_MODE_HIDDEN);
    }
}

// Its other side lies less than a pixel behind the cap.
TEST_P(SectionPictureTest, AThinSheetIsSeenToBeCutFromAskewToo) {
    // The plane runs along the sheet through its middle, so 0.004 units of it remain behind the
    // cap. That is 0.2 pixels, and the far side must not show through.
    CLitFrame turned = MakeScaled({0.8f, 0.6f, 0.004f});
    turned.RotateAround({}, {0, 1, 0}, 0.8f);
    AddSolid(*m_core, MakeCubeCorners(), turned);
    const auto plane = AddPlainPlane({}, {-std::sin(0.8f), 0, -std::cos(0.8f)});
    Photograph();
    EXPECT_EQ(Along({-0.4f, 0, 0.4f}), "ccc");
    // Both halves of the line, on the cap and beside it.
    ChangeValue<CLitProp<bool>>(*plane, u"CuttingPlane.CuttingLineShow", true);
    // The sheet is turned by 0.8, so its half width of 0.8 is seen as 0.8 * cos(0.8) = 0.557. The
    // line is made thick enough to be found 1.5 pixels to either side of that edge.
    ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.CuttingLineThickness", 6);
    Photograph();
    for (const float edge : {-0.557f, 0.557f})
        EXPECT_EQ(Along({edge - 0.03f, edge + 0.03f}), "ll") << edge;
}

// The blocks share the face at x = 0, and a line has to part their caps there. Turning the normal
// round and exchanging the two opacities keeps the same half, so both rounds must give the same
// picture.
TEST_P(SectionPictureTest, LinesPartWhatTouchesOnEitherSide) {
    AddBlock(-0.6f);
    AddBlock(0.6f);
    for (const bool isBehind : {false, true}) {
        const auto plane = AddPlainPlane({}, isBehind ? -AWAY : AWAY);
        ChangeValue<CLitProp<bool>>(*plane, u"CuttingPlane.CuttingLineShow", true);
        ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceBackAlpha", isBehind ? 0 : 255);
        ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceFrontAlpha", isBehind ? 255 : 0);
        Photograph();
        EXPECT_EQ(Along({-0.5f, 0, 0.5f}), "clc") << isBehind;
        GetManager().SetActorVisibilityMode(plane.get(), LIT_MODE_HIDDEN);
    }
}

// The green block has its foot on the red one exactly in the plane and lies wholly in the space
// that is cut away, so it must leave neither a cap nor its lowest face.
TEST_P(SectionPictureTest, WhatStandsOnTheFaceOfAPartIsCutAwayWithItsFoot) {
    AddSolid(*m_core, MakeCubeCorners(), MakeScaled({0.6f, 0.6f, 0.6f}, {-0.6f, 0, -0.6f}));
    const auto standing =
        AddSolid(*m_core, MakeCubeCorners(), MakeScaled({0.6f, 0.6f, 0.6f}, {0, 0, 0.6f}));
    ChangeValue<CLitPropColor>(*standing, u"Actor.Color", CLitColor(0, 200, 0));
    // The screw is one solid of two cubes that meet in the plane: a head from z = 0 to 0.8 and a
    // thinner shank from -0.4 to 0. Only the shank remains, so there is a cap at 1.3 but nothing
    // at 1 and 1.6, where the head was.
    Corners screw;
    for (const auto& [size, height] : {std::pair(0.4f, 0.4f), std::pair(0.2f, -0.2f)})
        for (const sglVec3f& corner : MakeCubeCorners())
            screw.push_back(corner * size + sglVec3f{0, 0, height});
    AddSolid(*m_core, screw, MakeScaled({1, 1, 1}, {1.3f, 0, 0}));
    for (const bool isBehind : {false, true}) {
        const auto plane = AddPlainPlane({}, isBehind ? -AWAY : AWAY);
        ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceBackAlpha", isBehind ? 0 : 255);
        ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceFrontAlpha", isBehind ? 255 : 0);
        Photograph();
        EXPECT_EQ(Along({-0.9f, -0.5f, -0.3f, -0.1f, 0.3f, 1, 1.3f, 1.6f}), "pppp..c.") << isBehind;
        // Pixel 85 is x = -0.3, where the green block stood above the red one. A click there must
        // not find it either.
        LitPickPass pass(*m_viewport, {QPoint(85, 50), QSize(2, 2)});
        EXPECT_FALSE(pass.Hits(*standing)) << isBehind;
        GetManager().SetActorVisibilityMode(plane.get(), LIT_MODE_HIDDEN);
    }
}

// The first block spans -1.8 to -1 and the mirrored one -1.3 to -0.5, so -1.15 lies in both. The
// shell is drawn as faces only and gets no cap: its inside is seen in red at 0.4.
TEST_P(SectionPictureTest, OnlyShownSolidsOfTheListAreCapped) {
    const auto solid = AddBlock(-1.4f, 0.4f), shell = AddBlock(0.4f, 0.3f);
    const auto other = AddBlock(1.4f, 0.4f);
    const auto mirrored =
        AddSolid(*m_core, MakeCubeCorners(), MakeScaled({-0.4f, 0.4f, 0.4f}, {-0.9f, 0, 0}));
    ChangeValue<CLitPropEnum>(*shell, u"Actor.GeometryType", LIT_GEOMETRY_FACE);
    const auto plane = AddPlainPlane({}, AWAY);
    Photograph();
    EXPECT_EQ(Along({-1.6f, -1.15f, -0.7f, 0.4f, 1.4f}), "cccpc");

    // From here on the plane cuts the first block only. At -1.15 the uncut mirrored block stands
    // in front of the cap, so the letter there changes from c to p.
    plane->SetActors({solid.get()});
    Photograph();
    EXPECT_EQ(Along({-1.6f, -1.15f, 1.4f}), "cpp");
    AddPlainPlane({0, 0, 0.1f}, AWAY)->SetActors({other.get()});
    Photograph();
    EXPECT_EQ(Along({-1.6f, -1.15f, 1.4f}), "cpc");
}

// Each plane has a list of one part. The middle block is in neither list and must stay whole,
// although the front plane runs through it.
TEST_P(SectionPictureTest, EachPlaneCutsItsOwnPartsOnly) {
    const auto left = AddBlock(-1, 0.4f), middle = AddBlock(0, 0.4f), right = AddBlock(1, 0.4f);
    const auto front = AddPlainPlane({}, AWAY), side = AddPlainPlane({1, 0, 0}, {1, 0, 0});
    ChangeValue<CLitProp<bool>>(*front, u"CuttingPlane.CuttingLineShow", true);
    front->SetActors({left.get()});
    side->SetActors({right.get()});
    Photograph();
    // The first place is the left edge of the left block, where its cutting line lies. With the
    // other half shown the letter there isn't settled, so the later checks drop it with substr(1).
    const std::initializer_list<float> places{-1.4f, -1, 0, 0.8f, 1.2f};
    EXPECT_EQ(Along(places), "lcp.p");
    // Picks two by two pixels at a place on the x axis, as ColorAt would find it. The planes have
    // to be set as wanted before the call, but no new picture is needed.
    const auto isHit = [&](CLitActor& part, float x) {
        return LitPickPass(*m_viewport, {QPoint(int(100 + 50 * x), 50), QSize(2, 2)}).Hits(part);
    };
    EXPECT_TRUE(isHit(*left, -1) && isHit(*middle, 0) && isHit(*right, 1.2f));
    EXPECT_FALSE(isHit(*right, 0.8f));

    // The other way round, the halves in front are seen.
    for (const auto& plane : {front, side}) {
        ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceFrontAlpha", 255);
        ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceBackAlpha", 0);
    }
    Photograph();
    EXPECT_EQ(Along(places).substr(1), "ppp.");
    EXPECT_TRUE(isHit(*left, -1) && isHit(*middle, 0) && isHit(*right, 0.8f));
    EXPECT_FALSE(isHit(*right, 1.2f));

    // The left block lies wholly at x < 1, in front of the side plane, so being listed there as
    // well must not take away the half that is already seen.
    side->SetActors({left.get(), right.get()});
    Photograph();
    EXPECT_EQ(Along(places).substr(1), "ppp.") << "what lies in front of any plane is seen";
}

// The three planes keep z < 0, x > 0 and y > 0, so of the four quarters read, upper row first,
// only the upper right one shows a cap.
TEST_P(SectionPictureTest, ThreePlanesCutEachOthersCapsAndAFourthHidesThem) {
    AddBlock(0);
    AddPlainPlane({}, AWAY);
    AddPlainPlane({}, {1, 0, 0});
    AddPlainPlane({}, {0, 1, 0});
    Photograph();
    EXPECT_EQ(Along({-0.3f, 0.3f}, 0.3f) + Along({-0.3f, 0.3f}, -0.3f), ".c..");
    // After the fourth plane, which keeps x < 0, the left half is seen in red in both rows and
    // without a cap, so the first three no longer cut.
    AddPlainPlane({}, {-1, 0, 0});
    Photograph();
    EXPECT_EQ(Along({-0.3f, 0.3f}, 0.3f) + Along({-0.3f, 0.3f}, -0.3f), "p.p.");
}

// The right block starts at x = 0.2 and is wholly cut away by the first plane. The selected plane
// would draw its line along that edge, so the column is searched from y = -0.4 to 0.4 for anything
// dark.
TEST_P(SectionPictureTest, ASelectedPlaneDrawsNoLinesAroundWhatAnotherCutsAway) {
    AddBlock(-0.8f);
    AddBlock(0.8f);
    AddPlainPlane({}, {-1, 0, 0});
    const auto plane = AddPlainPlane({}, AWAY);
    ChangeValue<CLitProp<bool>>(*plane, u"CuttingPlane.CuttingLineShow", true);
    m_core->GetSelectionManager()->Select(plane.get());
    Photograph();
    int darkest = 255;
    for (int y = -20; y <= 20; ++y)
        darkest = std::min(darkest, ColorAt(0.2f, float(y) / 50).lightness());
    EXPECT_GT(darkest, 100);
}

TEST_P(SectionPictureTest, EachSpaceHasItsOpacity) {
    AddBlock(0);
    const auto plane = AddPlainPlane({}, {1, 0, 0});
    // Compares the green of each half with the background's, since the part is red and has little
    // of it. A dot is within 8 of the background, # is less than half of it, and + is what lies
    // between, a part that shines through. An opacity of 80 of 255 has to give a +.
    const auto greens = [&](int front, int back) {
        ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceFrontAlpha", front);
        ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceBackAlpha", back);
        Photograph();
        std::string seen;
        for (const float x : {-0.3f, 0.3f}) {
            const int green = ColorAt(x).green(), background = ColorAt(1.5f).green();
            seen += green > background - 8 ? '.' : green < background / 2 ? '#' : '+';
        }
        return seen;
    };
    EXPECT_EQ(greens(0, 255), ".#");
    EXPECT_EQ(greens(255, 0), "#.");
    EXPECT_EQ(greens(80, 255), "+#");
    EXPECT_EQ(greens(255, 80), "#+");
    EXPECT_EQ(greens(255, 255), "##");
    EXPECT_EQ(greens(0, 0), "..");
}

// The place (-0.3, 0.3) is in the faint space of the first plane and in the kept space of the
// second. Hiding and showing a plane makes it the one shown last, and that must not change the
// colour.
TEST_P(SectionPictureTest, SeveralPlanesLookTheSameWhicheverWasShownLast) {
    AddBlock(0);
    const auto faint = AddPlainPlane({}, {1, 0, 0}), other = AddPlainPlane({}, {0, 1, 0});
    ChangeValue<CLitPropUChar>(*faint, u"CuttingPlane.SpaceFrontAlpha", 80);
    Photograph();
    const QColor cutAway = ColorAt(-0.3f, 0.3f);
    EXPECT_LT(cutAway.green(), ColorAt(1.5f, 0.3f).green() - 8) << "faintly seen";
    for (const auto& plane : {faint, other}) {
        GetManager().SetActorVisibilityMode(plane.get(), LIT_MODE_HIDDEN);
        GetManager().SetActorVisibilityMode(plane.get(), LIT_MODE_SHOWN);
        Photograph();
        EXPECT_EQ(ColorAt(-0.3f, 0.3f).green(), cutAway.green());
    }
}

TEST_P(SectionPictureTest, CapsAreAsOpaqueAsWhatTheyClose) {
    AddBlock(0);
    const auto plane = AddPlainPlane({}, AWAY);
    // Each call takes a new picture, and the colour is that of the cap in the middle of the block.
    const auto getCap = [&](int front, int back) {
        ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceFrontAlpha", front);
        ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceBackAlpha", back);
        Photograph();
        return ColorAt(0);
    };
    EXPECT_EQ(Name(getCap(0, 255)), 'c');
    // The first value comes from the picture with opacity 255 and has to be read before getCap
    // takes the next one. The two are set from left to right, so their order in this line matters.
    const QColor opaque = ColorAt(0), faint = getCap(0, 60);
    EXPECT_GT(faint.green(), opaque.green() + 60) << "the background shines through";
    EXPECT_LT(faint.green(), ColorAt(1.5f).green() - 10);
}

// Caps in the colours of the parts are expected only in the run with frame buffers. Without them
// the cap keeps the plane's own blue.
TEST_P(SectionPictureTest, CapsInThePartsColoursStaySoWhereTheyCannotBeDrawn) {
    AddBlock(0);
    const auto plane = AddPlainPlane({}, AWAY);
    constexpr QStringView key = u"CuttingPlane.Capping.ActorColor";
    const std::int32_t id = CLitPropIDServer::Instance().GetID(key);
    ChangeValue<CLitProp<bool>>(*plane, key, true);
    Photograph();
    EXPECT_EQ(Along({0}), GetParam() ? "p" : "c");
    // The stored property must remain true in both runs, even where the picture can't follow it.
    // The modifier that is found once the plane is selected gives instead what is really drawn.
    const LitRef<CLitProperty> kept = plane->GetPropertyById(id);
    EXPECT_TRUE(dynamic_cast<const CLitProp<bool>&>(*kept).GetValue()) << "for views and files";

    m_core->GetSelectionManager()->Select(plane.get());
    const LitRef<CLitIModifier> seen = plane->FindModifier(id, false);
    EXPECT_EQ(dynamic_cast<const CLitProp<bool>&>(*seen->GetProperty()).GetValue(), GetParam());
}

// The disabled plane still lists the right block. That block must then be whole again, while the
// cap of the left one stays.
TEST_P(SectionPictureTest, APlaneThatIsOffLeavesPartsToTheOthers) {
    const auto left = AddBlock(-1, 0.4f), right = AddBlock(1, 0.4f);
    AddPlainPlane({}, AWAY)->SetActors({left.get()});
    const auto other = AddPlainPlane({0, 0, 0.1f}, AWAY);
    other->SetActors({right.get()});
    Photograph();
    EXPECT_EQ(Along({-1, 1}), "cc");
    ChangeValue<CLitProp<bool>>(*other, u"CuttingPlane.Enable", false);
    Photograph();
    EXPECT_EQ(Along({-1, 1}), "cp");
}

TEST_P(SectionPictureTest, APlaneThatIsOffDecidesNothingForTheOthers) {
    const auto block = AddBlock(0);
    const auto off = AddPlainPlane({}, {0, 1, 0});
    AddPlainPlane({}, {1, 0, 0});
    ChangeValue<CLitPropUChar>(*off, u"CuttingPlane.SpaceFrontAlpha", 255);
    ChangeValue<CLitProp<bool>>(*off, u"CuttingPlane.Enable", false);
    Photograph();
    EXPECT_EQ(Along({-0.3f, 0.3f}), ".p");
    EXPECT_FALSE(LitPickPass(*m_viewport, {QPoint(85, 50), QSize(2, 2)}).Hits(*block));
}

// The pictures are compared as a whole, so a single pixel left by the disabled plane makes the
// first comparison fail.
TEST_P(SectionPictureTest, APlaneThatIsOffIsSeenOnlyWhileItIsSelected) {
    AddBlock(0);
    Photograph();
    const QImage before = m_picture;
    const auto plane = AddPlainPlane({0, 0, 0.1f}, AWAY);
    ChangeValue<CLitProp<bool>>(*plane, u"CuttingPlane.Enable", false);
    Photograph();
    EXPECT_EQ(m_picture, before);
    m_core->GetSelectionManager()->Select(plane.get(), true);
    Photograph();
    EXPECT_NE(m_picture, before);
}

TEST_P(SectionPictureTest, ClicksTakeTheHalfThatIsSeen) {
    const auto block = AddBlock(0);
    const auto plane = AddPlainPlane({}, {1, 0, 0});
    const auto isHit = [&](float x, float y = 0) {
        const QPoint point(int(100 + 50 * x), int(50 - 50 * y));
        LitPickPass pass(*m_viewport, {point, QSize(2, 2)});
        return pass.Hits(*block);
    };
    // Each row holds the opacity of the front and of the back, and whether a click on the left and
    // on the right should find the block.
    for (const auto& [front, back, left, right] :
         {std::tuple{0, 255, false, true}, {255, 0, true, false}, {255, 255, true, true}}) {
        ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceFrontAlpha", front);
        ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceBackAlpha", back);
        Photograph();
        EXPECT_EQ(left, isHit(-0.3f)) << front << ", " << back;
        EXPECT_EQ(right, isHit(0.3f)) << front << ", " << back;
        // Only with both spaces shown is there nothing for the cut to hide, and the cut must say
        // so.
        EXPECT_EQ(left && right, !LitCutAway(*m_viewport).HidesAnything());
    }
    // What two planes keep is a corner, and what they cut away an angle.
    AddPlainPlane({}, {0, 1, 0});
    // The second plane keeps y > 0. If the first keeps x > 0, only the upper right quarter can be
    // clicked. If it shows its front instead, that same quarter is the only one that can't.
    for (const bool keepsCorner : {true, false}) {
        ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceFrontAlpha", keepsCorner ? 0 : 255);
        ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceBackAlpha", keepsCorner ? 255 : 0);
        Photograph();
        for (const auto& [x, y] : {std::pair{0.3f, 0.3f}, {0.3f, -0.3f}, {-0.3f, 0.3f}})
            EXPECT_EQ(isHit(x, y), (y > 0 && x > 0) == keepsCorner) << x << ", " << y;
    }
}

TEST_P(SectionPictureTest, QuickFramesAndSelectionsKeepToTheSpaceThatIsSeen) {
    const auto block = AddBlock(0);
    const auto plane = AddPlainPlane({}, {1, 0, 0});
    AddPlainPlane({}, {0, 1, 0});
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const auto fps = preferences.GetCameraFpsMin();
    preferences.SetCameraFpsMin(10);
    // Compares two pictures at one pixel in each quarter, 0.3 units from the middle: upper right,
    // lower right, lower left, upper left. Asking only whether a pixel changed works whatever
    // colour a quick frame or a selected part has.
    const auto getChanged = [&](const QImage& before) {
        std::string quarters;
        for (const auto& [x, y] : {std::pair{15, -15}, {15, 15}, {-15, 15}, {-15, -15}})
            quarters +=
                before.pixel(100 + x, 50 + y) == m_picture.pixel(100 + x, 50 + y) ? '.' : '#';
        return quarters;
    };
    for (const auto& [front, back, seen] :
         {std::tuple{0, 255, "#..."}, {255, 0, ".###"}, {255, 255, "####"}}) {
        // The picture without the block is taken anew in every round, and the block has to be
        // shown again before the ones compared with it.
        GetManager().SetActorVisibilityMode(block.get(), LIT_MODE_HIDDEN);
        Photograph();
        const QImage empty = m_picture;
        GetManager().SetActorVisibilityMode(block.get(), LIT_MODE_SHOWN);
        ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceFrontAlpha", front);
        ChangeValue<CLitPropUChar>(*plane, u"CuttingPlane.SpaceBackAlpha", back);
        Photograph();
        const QImage whole = m_picture;
        EXPECT_EQ(getChanged(empty), seen);

        // While the interrupted mode is on, the viewport is drawn with Draw and grabbed directly,
        // because Photograph would make a full redraw and replace the quick frame.
        SetInterruptedMode(m_viewport->GetRenderer(), true);
        m_viewport->Draw();
        Grab();
        EXPECT_EQ(getChanged(empty), seen) << "quick";
        SetInterruptedMode(m_viewport->GetRenderer(), false);

        m_core->GetSelectionManager()->Select(block.get());
        Photograph();
        EXPECT_EQ(getChanged(whole), seen) << "selected";
        m_core->GetSelectionManager()->Select(nullptr);
    }
    // The preference outlives the test and is put back, as it would otherwise change how later
    // tests draw.
    preferences.SetCameraFpsMin(fps);
}

// The plane first keeps the half nearer to the viewer, so its cap is turned away and the red face
// is seen. With AutoFlip it has to turn so that the cap faces the viewer.
TEST_P(SectionPictureTest, CapsShowInEveryWayOfDrawing) {
    AddBlock(0);
    const auto plane = AddPlainPlane({}, -AWAY);
    Photograph();
    EXPECT_EQ(Along({0}), "p");
    ChangeValue<CLitProp<bool>>(*plane, u"CuttingPlane.AutoFlip", true);
    CLitRenderer& renderer = m_viewport->GetRenderer();
    // The smooth mode comes last, so the checks for lighting by pixel and for the quick frame
    // below run in it.
    for (const LitRenderMode mode :
         {LIT_RENDER_TECHNICAL, LIT_RENDER_SILHOUETTE, LIT_RENDER_CUSTOM, LIT_RENDER_SMOOTH}) {
        renderer.ApplyRenderMode(mode);
        Photograph();
        EXPECT_EQ(Along({0.2f, 1}), "c.") << mode;
    }
    renderer.m_effects.m_bPerPixelLighting = true;
    Photograph();
    EXPECT_EQ(Along({0.2f, 1}), "c.");

    CLitPreferences& preferences = CLitPreferences::GetInstance();
    const auto fps = preferences.GetCameraFpsMin();
    preferences.SetCameraFpsMin(10);
    SetInterruptedMode(renderer, true);
    m_viewport->Draw();
    Grab();
    EXPECT_EQ(Along({0.2f, 1}), "c.");
    SetInterruptedMode(renderer, false);
    preferences.SetCameraFpsMin(fps);
}

// A part set to silhouette shows no surface while it is whole, as the last check confirms with the
// plane hidden. The red surface at 0.3 therefore appears because the part is cut.
TEST_P(SectionPictureTest, PartsOfTheCustomModeKeepSurfacesAndOutlinesWhenTheyAreCut) {
    const auto block = AddBlock(0);
    const auto plane = AddPlainPlane({}, {1, 0, 0});
    GetScene().UpdateScene();
    m_viewport->GetRenderer().ApplyRenderMode(LIT_RENDER_CUSTOM);
    for (const std::int32_t rendering : {LIT_RENDERING_SILHOUETTE, LIT_RENDERING_TECHNICAL}) {
        SCOPED_TRACE(rendering);
        ChangeValue<CLitPropEnum>(*block, u"Actor.Rendering", std::uint32_t(rendering));
        Photograph();
        EXPECT_EQ(Along({-0.3f, 0.3f}), ".p");
        // The outline may be attached some time after the picture, so the test waits for it
        // instead of asking once.
        EXPECT_TRUE(waitFor([&] { return block->IsOutlineAttached(); }));
    }
    ChangeValue<CLitPropEnum>(*block, u"Actor.Rendering", std::uint32_t(LIT_RENDERING_SILHOUETTE));
    GetManager().SetActorVisibilityMode(plane.get(), LIT_MODE_HIDDEN);
    Photograph();
    EXPECT_EQ(Along({-0.3f, 0.3f}), "..");
}

// As the lens does.
TEST_P(SectionPictureTest, PartsThatAreLeftOutHaveNoCuttingLines) {
    const auto kept = AddBlock(-1, 0.5f), left = AddBlock(1, 0.5f);
    // This plane is made without AddPlainPlane, as its cutting lines have to stay on. Only the
    // hatching is taken away.
    const auto plane = AddPlane(*m_core, {}, AWAY);
    ChangeValue<HatchCount>(*plane, u"CuttingPlane.Hatch", 0u);
    Photograph();
    // The edge of a block may fall between two pixels, so the neighbours one pixel to either side
    // are tried too.
    const auto hasLine = [&](float x) {
        return Name(ColorAt(x)) == 'l' || Name(ColorAt(x - 0.02f)) == 'l' ||
               Name(ColorAt(x + 0.02f)) == 'l';
    };
    EXPECT_TRUE(hasLine(-1.5f) && hasLine(1.5f));
    GetScene().PushActorSet();
    GetScene().RemoveAllActors();
    GetScene().AddActors({kept.get(), plane.get()});
    Photograph();
    // The full set of actors comes back before the checks. They read the grabbed picture, so this
    // doesn't change their result.
    GetScene().PopActorSet();
    EXPECT_TRUE(hasLine(-1.5f));
    EXPECT_FALSE(hasLine(1.5f));
}

TEST_P(SectionPictureTest, ALongShaftIsHatchedAcross) {
    AddSolid(*m_core, MakeTubeCorners(0.8f, 0, 160), MakeScaled({1, 1, 1}, {0, 0, -70}));
    ChangeValue<HatchCount>(*AddPlainPlane({}, AWAY), u"CuttingPlane.Hatch", 20u);
    Photograph();
    // 0.16 apart, and slanted.
    EXPECT_NEAR(CountHatchLines(-0.7f, 0.7f), 6, 1);
    // Also as a small part of a large model.
    AddSolid(*m_core, MakeCubeCorners(), MakeScaled({1, 1, 1}, {60, 0, -70}));
    Photograph();
    EXPECT_GE(CountHatchLines(-0.7f, 0.7f), 2);
}

// The right block asks for 30 lines where the plane has 10, so about 6 instead of 2 are expected
// on it. Without frame buffers both blocks share the count of the plane.
TEST_P(SectionPictureTest, HatchingByActorTellsNeighboursApart) {
    const auto left = AddBlock(-0.7f), right = AddBlock(0.7f);
    const auto plane = AddPlainPlane({}, AWAY);
    ChangeValue<HatchCount>(*plane, u"CuttingPlane.Hatch", 10u);
    ChangeValue<CLitProp<bool>>(*plane, u"CuttingPlane.HatchByActor", true);
    ChangeValue<HatchCount>(*right, u"Actor.Hatch.Plane", 30u);
    // As after saving and opening.
    right->CaptureNeutralSet();
    Photograph();
    EXPECT_NEAR(CountHatchLines(-1.25f, -0.15f), 2, 1);
    EXPECT_NEAR(CountHatchLines(0.15f, 1.25f), GetParam() ? 6 : 2, 1);
}

TEST_P(SectionPictureTest, ADraggedPlaneFollowsThePointerAndOneUndoTakesItBack) {
    AddBlock(-1, 0.3f);
    AddBlock(1, 0.3f);
    const auto plane = AddPlainPlane({}, sglVec3f{-1, 0, -1}.normalized());
    const CLitFrame start = plane->GetLocalFrame();
    // Moves, presses, drags in two steps and lets go. Letting go must leave the frame as it was
    // held, and a single undo has to take back both steps, which also readies the plane for the
    // next drag.
    const auto drag = [&](const QPoint& from, const QPoint& to) {
        Photograph();
        m_viewport->OnMouseMove({from, {}, {}});
        m_viewport->OnLButtonDown({from, Qt::LeftButton, {}});
        m_viewport->OnMouseMove({(from + to) / 2, Qt::LeftButton, {}});
        m_viewport->OnMouseMove({to, Qt::LeftButton, {}});
        const CLitFrame held = plane->GetLocalFrame();
        m_viewport->OnLButtonUp({to, {}, {}});
        EXPECT_TRUE(plane->GetLocalFrame().IsNearTol(held, 1e-5));
        m_core->GetCommandManager()->Undo();
        EXPECT_TRUE(plane->GetLocalFrame().IsNearTol(start, 1e-6));
        return held;
    };
    // Between the blocks. The grabbed point stays under the pointer.
    const CLitFrame slid = drag({110, 50}, {90, 50});
    EXPECT_TRUE(slid.GetOrigin().equals({-0.4f, 0, -0.4f}, 0.01)) << slid.GetOrigin();
    EXPECT_TRUE(slid.GetZAxis().equals(start.GetZAxis(), 1e-5));

    // The upper edge turns it about its x axis.
    const QPoint edge(100, 51 - qRound(50 * plane->GetDrawable()->GetCorners()[2].y));
    const CLitFrame turned = drag(edge, edge + QPoint(15, 0));
    EXPECT_TRUE(turned.GetOrigin().equals({}, 1e-4));
    EXPECT_TRUE(turned.GetXAxis().equals(start.GetXAxis(), 1e-4));
    EXPECT_FALSE(turned.GetZAxis().equals(start.GetZAxis(), 0.05));
}

/// Stands for any text.
struct SectionNote : CLitActor {
    using CLitActor::CLitActor;
    // Makes the planes treat this actor as an annotation, so it can be tested through its anchors
    // alone.
    std::uint32_t GetKinds() const override { return LIT_KIND_ANNOTATION; }
};

// The plane hides x < 0. A note without anchors stays, an anchor exactly in the plane counts as
// seen, and one seen anchor is enough to keep the note.
TEST_P(SectionPictureTest, AnAnnotationGoesWhenAllItsAnchorsAreCutAway) {
    AddBlock(0);
    AddPlainPlane({}, {1, 0, 0});
    const struct {
        std::vector<float> anchors;
        bool hidden;
    } cases[] = {{{}, false}, {{-0.5f}, true}, {{0}, false}, {{-0.5f, 0.5f}, false}};
    for (const auto& c : cases) {
        const auto note = LitMake<SectionNote>(m_core.get());
        for (const float x : c.anchors) {
            const auto anchor = LitMake<CLitAnchor3D>();
            // The count before the anchor is added serves as its number, so the numbers start at 0
            // and differ within a note.
            anchor->m_nId = std::int32_t(note->GetAnchorCount());
            anchor->SetOrigin({x, 0, 0});
            note->AddAnchor(anchor.get());
        }
        EXPECT_EQ(IsHiddenByCuttingPlanes(*note, *m_viewport), c.hidden);
    }
}

// The plane cuts only one of the two blocks, and all anchors lie at x = -0.5, in the space it
// hides. A note goes if all its parts are cut. Without a part it goes only if the plane lists the
// note itself.
TEST_P(SectionPictureTest, AnAnnotationGoesWithTheCutPartsWheneverItWasMade) {
    const auto cut = AddBlock(0), whole = AddBlock(0, 0.7f);
    AddBlock(5000); // however large the scene
    const auto plane = AddPlainPlane({}, {1, 0, 0});
    const struct {
        std::vector<CLitActor*> parts;
        bool isListed, hidden;
    } cases[] = {{{cut.get()}, false, true},   {{cut.get()}, true, true},
                 {{whole.get()}, true, false}, {{cut.get(), whole.get()}, true, false},
                 {{nullptr}, true, true},      {{nullptr}, false, false}};
    for (const auto& c : cases) {
        const auto note = LitMake<SectionNote>(m_core.get());
        for (CLitActor* const part : c.parts) {
            const auto anchor = LitMake<CLitAnchor3D>();
            anchor->m_nId = std::int32_t(note->GetAnchorCount());
            anchor->SetOwner(part);
            anchor->SetOrigin({-0.5f, 0, 0});
            note->AddAnchor(anchor.get());
        }
        // The list is set anew for each case, which also removes the note that the case before may
        // have added.
        plane->SetActors({cut.get()});
        if (c.isListed) plane->AddActor(note.get());
        EXPECT_EQ(IsHiddenByCuttingPlanes(*note, *m_viewport), c.hidden) << &c - cases;
    }
}

// One label is on the side that the plane cuts away and one on the side it keeps. Neither is tied
// to a part, so both must stay for either kind of attachment.
TEST_P(SectionPictureTest, ALabelWithoutAPartStays) {
    AddBlock(0);
    AddPlainPlane({}, {1, 0, 0});
    for (const int x : {20, WIDTH - 20}) {
        const auto label =
            CLitTextMultiplePoints::CreatePastedLabel(m_viewport.get(), {x, 20}, "Pump", "Note");
        AddToScene(*label, nullptr);
        for (const std::int32_t kind : {LIT_ATTACH_NONE, LIT_ATTACH_MODEL}) {
            label->GetDrawText()->m_nAttachKind = kind;
            EXPECT_FALSE(IsHiddenByCuttingPlanes(*label, *m_viewport)) << x;
        }
    }
}

/// With one anchor for each part, at these places along x.
template <class Arrow, class Drawable>
LitRef<CLitRLArrow> MakeArrow(CLitVornic& core, LitArrowSizing sizing,
                              const std::vector<std::pair<CLitActor*, float>>& anchors) {
    const auto drawable = sglMake<Drawable>();
    // The drawable gets its sizes before it goes into the arrow. With lengths of 0.2, an arrow at
    // x = -0.5 stays clear of a plane at 0, while one at -0.1 can reach across it.
    drawable->m_nAspectRatio = sizing;
    drawable->SetThickness(0.02);
    drawable->m_fLength = drawable->m_fLength2 = 0.2f;
    const auto arrow = LitMake<Arrow>(&core);
    arrow->SetGeode(MakeAnnotationGeode(drawable.get()).get());
    for (std::int32_t id = 0; const auto& [part, x] : anchors) {
        const auto anchor = LitMake<CLitAnchor3D>();
        anchor->m_nId = id++;
        // The part may be null, which stands for an anchor that points at a place and at no part.
        anchor->SetOwner(part);
        anchor->SetWorldFrame(CLitFrame({x, 0, 0}, {1, 0, 0}, {0, 1, 0}));
        arrow->AddAnchor(anchor.get());
    }
    AddToScene(*arrow, nullptr);
    // The arrow takes its shape from its anchors, so this comes after all of them have been added.
    arrow->UpdateFromAnchors();
    return arrow;
}

TEST_P(SectionPictureTest, AnArrowGoesWithThePartThatItPointsAt) {
    const auto cut = AddBlock(0), whole = AddBlock(0, 0.7f);
    const auto plane = AddPlainPlane({}, {1, 0, 0});
    const auto straight = MakeArrow<CLitRLArrowLinear, CLitDrawRLArrowLinear>;
    const auto corner = MakeArrow<CLitRLArrowCorner, CLitDrawRLArrowCorner>;
    const auto circular = MakeArrow<CLitRLArrowCircular, CLitDrawRLArrowCircular>;
    const struct {
        decltype(straight) make;
        std::vector<std::pair<CLitActor*, float>> anchors;
        // The first flag is for a plane that cuts everything, the second for one whose list holds
        // only `cut`. They differ for arrows that point at the whole block or at no part, which
        // such a limited plane must leave alone.
        bool hidden, hiddenByLimited;
    } cases[] = {{straight, {{cut.get(), -0.5f}, {cut.get(), -0.3f}}, true, true},
                 {straight, {{nullptr, -0.9f}, {cut.get(), -0.5f}}, true, true},
                 {straight, {{nullptr, -0.5f}, {cut.get(), 0.5f}}, false, false},
                 {straight, {{cut.get(), -0.5f}, {whole.get(), -0.3f}}, true, false},
                 {straight, {{nullptr, -0.5f}, {nullptr, -0.3f}}, true, false},
                 {corner, {{cut.get(), -0.5f}}, true, true},
                 {corner, {{cut.get(), -0.1f}}, false, false},
                 {circular, {{cut.get(), -0.5f}}, true, true},
                 {circular, {{cut.get(), -0.1f}}, false, false}};
    for (const LitArrowSizing sizing : {LIT_SIZING_ABSOLUTE, LIT_SIZING_WORLD})
        for (const auto& c : cases) {
            const LitRef<CLitRLArrow> arrow = c.make(*m_core, sizing, c.anchors);
            // An empty list means that the plane cuts all parts, so this undoes the limit set for
            // the case before.
            plane->SetActors({});
            EXPECT_EQ(IsHiddenByCuttingPlanes(*arrow, *m_viewport), c.hidden) << &c - cases;
            plane->SetActors({cut.get()});
            EXPECT_EQ(IsHiddenByCuttingPlanes(*arrow, *m_viewport), c.hiddenByLimited)
                << &c - cases;
        }
}

// The values are false and true, so each test above runs in both kinds of context, and its
// expectations must hold in both or depend on GetParam.
INSTANTIATE_TEST_SUITE_P(WithAndWithoutFrameBuffers, SectionPictureTest, testing::Bool());

} // namespace
