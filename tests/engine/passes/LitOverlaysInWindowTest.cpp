/*
 * Checks in a live viewport that a selected part's highlight keeps its darker rear layer out of
 * sight and leaves the scene's depth values alone. The fixture is built with one hardware
 * preference off and drawn with it on. Colour and depth are then read at the same pixels.
 */
#include "tests/engine/passes/PassesFixture.h"

namespace {

class LitOverlaysInWindowTest : public PassesFixture {
protected:
    void SetUp() override {
        // The base SetUp must run between these two calls: what it builds sees the switch off, the
        // drawing sees it on.
        CLitPreferences::GetInstance().SetHardwareSupportAdvanced(false);
        PassesFixture::SetUp();
        CLitPreferences::GetInstance().SetHardwareSupportAdvanced(true);
    }

    /// A triangle that faces the viewer, drawn before a darker one behind it.
    LitRef<CLitActorMesh> AddTwoLayers() {
        const auto faces = sglMake<sglTriangleSet>();
        faces->setNumPrimitives(2);
        faces->setVertices(MakeArray<sglVec3f>({{-1.5f, -0.5f, -1},
                                                {0.5f, -0.5f, -1},
                                                {-1.5f, 0.9f, -1},
                                                {-1.5f, -0.5f, -2},
                                                {0.5f, -0.5f, -2},
                                                {-1.5f, 0.9f, -2}}));
        const sglVec3f near(0, 0, 1), far(0.98f, 0, 0.2f);
        faces->setNormals(SGL_PER_VERTEX, MakeArray<sglVec3f>({near, near, near, far, far, far}));
        return AddMesh(faces);
    }
};

} // namespace

TEST_F(LitOverlaysInWindowTest, SelectionHidesItsOwnFarSidesAndLeavesTheDepthOfTheScene) {
    const auto selected = AddTwoLayers();
    AddBox({-0.6f, -0.8f, 0}, {0.4f, 0.8f, 0.2f});
    GetSelections().Select(selected.get());
    const QImage picture = Redraw();
    // Pixel 45 shows the bare triangle, 85 the box over it. Both glow, yet depth stays -1 and 0.2.
    for (const int x : {45, 85}) {
        EXPECT_GT(picture.pixelColor(x, 60).red(), 220) << x;
        sglVec3f seen;
        EXPECT_TRUE(m_viewport->ReadPointAtPixel({x, 60}, seen));
        EXPECT_NEAR(seen.z, x == 45 ? -1 : 0.2, 0.01);
    }
}
