/*
 * Tests how cameras turn a perspective or a window into a frustum, and how a view platform derives
 * its view matrix from the transforms above it. Expected windows lie on the near plane, mostly at
 * distance 1 with a right angle of view, so that half a side is simply tan(45°) = 1. Refused input
 * is checked through return values, the state left behind and the text sent to the notify stream.
 */
#include "sgl/nodes/sglCamera.h"

#include <cmath>
#include <numbers>
#include <sstream>

#include <gtest/gtest.h>

#include "sgl/base/sglOStream.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/nodes/sglViewPlatform.h"

namespace {

constexpr double pi = std::numbers::pi;

// Catches notifications for as long as it lives. The destructor detaches the stream before the
// member text is destroyed.
class Log {
public:
    Log() { sgl::setNotifyStream(&text); }
    ~Log() { sgl::setNotifyStream(nullptr); }
    std::ostringstream text;
};

TEST(sglCameraTest, aNewPerspectiveIs45DegreesHigh) {
    const auto camera = sglMake<sglPerspectiveCamera>();
    // The near distance is 0.1, so the top is 0.1 * tan(22.5°) = 0.0414214, and the right edge is
    // 4/3 of that.
    EXPECT_NEAR(0.0414214, camera->getWindow().top, 1e-7);
    EXPECT_NEAR(0.0552285, camera->getWindow().right, 1e-7);
    EXPECT_NEAR(4.0 / 3, camera->getFrustum().aspect, 1e-12);
    EXPECT_NEAR(pi / 4, camera->getFrustum().fovy, 1e-12);
}

TEST(sglCameraTest, perspectiveWindows) {
    using Perspective = sglPerspectiveCamera::Perspective;
    struct Case {
        const char* what;
        Perspective given;
        sglWindow window;
    };
    const double right = pi / 2;
    // The angle spans the shorter side: aspect 2 widens the window to -2..2, aspect 0.5 heightens
    // it instead. Offsets are fractions of the full side, so 0.5 of 2 moves it by 1, to the right
    // or down. The zoom of 0.5 comes first: the width shrinks to 1, and the offset then moves
    // -0.5..0.5 to 0..1.
    for (const Case& c : {
             Case{"wide", {right, 2, 1, 100}, {-2, 2, -1, 1}},
             Case{"narrow", {right, 0.5, 1, 100}, {-1, 1, -2, 2}},
             Case{"near and far exchanged", {right, 1, 100, 1}, {-1, 1, -1, 1}},
             Case{"moved right", {right, 1, 1, 100, 1, 1, {0.5f, 0}}, {0, 2, -1, 1}},
             Case{"moved down", {right, 1, 1, 100, 1, 1, {0, 0.5f}}, {-1, 1, -2, 0}},
             Case{"zoomed", {right, 1, 1, 100, 1, 0.5, {0.5f, 0}}, {0, 1, -0.5, 0.5}},
         }) {
        const auto camera = sglMake<sglPerspectiveCamera>();
        ASSERT_TRUE(camera->setPerspective(c.given)) << c.what;
        EXPECT_NEAR(c.window.left, camera->getWindow().left, 1e-9) << c.what;
        EXPECT_NEAR(c.window.right, camera->getWindow().right, 1e-9) << c.what;
        EXPECT_NEAR(c.window.bottom, camera->getWindow().bottom, 1e-9) << c.what;
        EXPECT_NEAR(c.window.top, camera->getWindow().top, 1e-9) << c.what;
        // Exchanged distances are put in order, so near is 1 for that case too.
        EXPECT_EQ(1, camera->getNear()) << c.what;
        Perspective found;
        EXPECT_TRUE(camera->getPerspective(found)) << c.what;
        EXPECT_EQ(c.given.fieldOfView, found.fieldOfView) << c.what;
    }
}

TEST(sglCameraTest, refusesWhatGivesNoView) {
    Log log;
    const auto camera = sglMake<sglPerspectiveCamera>();
    // An angle must lie between 0 and pi, which 3.2 exceeds; aspect and near must be positive. A
    // refusal here is silent and keeps the old near distance, whereas setFrustum below reports its
    // failure.
    EXPECT_FALSE(camera->setPerspective({0, 1, 1, 2}));
    EXPECT_FALSE(camera->setPerspective({3.2, 1, 1, 2}));
    EXPECT_FALSE(camera->setPerspective({1, -1, 1, 2}));
    EXPECT_FALSE(camera->setPerspective({1, 1, 0, 2}));
    EXPECT_EQ(0.1, camera->getNear());
    EXPECT_EQ("", log.text.str());

    EXPECT_FALSE(camera->setFrustum({-1, 1, -1, 1}, 0, 10));
    EXPECT_EQ("sglPerspectiveCamera error: sglFrustum::buildPerspective failed\n", log.text.str());
    sglPerspectiveCamera::Perspective perspective;
    EXPECT_FALSE(camera->getPerspective(perspective));

    // Empties the text so that the next comparison sees the orthographic message alone.
    log.text.str("");
    const auto ortho = sglMake<sglOrthographicCamera>();
    // Left equals right, so the window has no width. The frustum is left with a count of 0.
    EXPECT_FALSE(ortho->setOrtho({1, 1, -1, 1}, 0, 10));
    EXPECT_EQ("sglOrthographicCamera error: sglFrustum::buildOrtho failed\n", log.text.str());
    EXPECT_EQ(0, ortho->getFrustum().count);
}

TEST(sglViewPlatformTest, looksFromWhereItHangs) {
    const auto outer = sglMake<sglTransform<float>>();
    const auto inner = sglMake<sglTransform<float>>();
    const auto platform = sglMake<sglViewPlatform>(sglMake<sglPerspectiveCamera>().get());
    outer->addChild(inner.get());
    inner->addChild(platform.get());
    outer->setMatrix(sglMatrixf::translation({1, 2, 3}));
    // Scales by 2 and moves by 10 along z. The platform thus stands at (0, 0, 10) + (1, 2, 3) =
    // (1, 2, 13). The point (3, 2, 13) is 2 away along x, which the scale halves to 1.
    inner->setMatrix({{2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, 0, 0, 10, 1}});

    sglMatrixf matrix;
    platform->getViewMatrix(matrix);
    EXPECT_TRUE((matrix * sglVec4f{3, 2, 13, 1}).xyz().equals({1, 0, 0}, 1e-5))
        << matrix * sglVec4f{3, 2, 13, 1};

    // Without copy flags the camera is shared, not cloned. The copy has no parents, so the matrix
    // below shows its rotation alone; with w = 0 a direction is tested, not a point.
    const auto copy = sglClone(*platform, 0);
    EXPECT_EQ(platform->getCamera(), copy->getCamera());
    copy->setRotated(true);
    sglMatrixd rotated;
    copy->getViewMatrix(rotated);
    EXPECT_EQ((sglVec4d{0, -1, 0, 0}), rotated * sglVec4d(0, 0, 1, 0));
}

} // namespace
