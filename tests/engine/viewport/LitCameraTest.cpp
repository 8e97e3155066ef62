/*
 * Checks the camera's numbers without a window: its frame and target, the visible window in
 * perspective and orthographic projection, and the scene-graph nodes that go with it. Most
 * expectations are worked out by hand from simple angles and sizes. Where the picture itself must
 * stay the same, Project computes picture coordinates from the view matrix and the window, before
 * and after a change.
 */
#include "engine/viewport/LitCamera.h"

#include "sgl/nodes/sglGroup.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/nodes/sglViewPlatform.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

using std::numbers::pi;

void ExpectSamePoint(const sglVec3f& a, const sglVec3f& b, float tolerance = 1e-5f) {
    EXPECT_LT(a.distance(b), tolerance) << a << " and " << b;
}

// Where a point of the scene lies in the picture, from -1 to 1.
std::array<double, 2> Project(const CLitCamera& camera, const sglVec3f& point) {
    sglMatrixf view;
    camera.GetViewPlatform()->getViewMatrix(view);
    const sglVec3f eye = CLitFrame::TransformPoint(view, point);
    // In eye space the camera looks along -z, so -eye.z is the depth and must be positive.
    // Perspective scales the point onto the near plane, where the window is measured. With near 1
    // and a window from -1 to 1, the eye point (1, 0, -2) shrinks to x = 0.5 and is shown at 0.5.
    const double scale = camera.IsPerspective() ? camera.GetNear() / -eye.z : 1;
    const sglWindow& window = camera.GetFrustum();
    return {(eye.x * scale - window.left) / (window.right - window.left) * 2 - 1,
            (eye.y * scale - window.bottom) / (window.top - window.bottom) * 2 - 1};
}

TEST(LitCameraTest, LooksAlongTheIsometricDirectionWhenNew) {
    const auto camera = LitMake<CLitCamera>(nullptr);
    ExpectSamePoint(camera->GetViewDirection(), sglVec3f{-1, -1, -1} / std::sqrt(3.0f));
    ExpectSamePoint(camera->GetFrame().GetOrigin(), {});
    EXPECT_TRUE(camera->IsPerspective());
}

// The view spans the height of wide windows and the width of narrow ones.
TEST(LitCameraTest, FitsThePictureToTheWindow) {
    // The half width is the larger of the two aspects, and the half height is that width divided
    // by the window's aspect. A window of 1 with a reference of 2 gets 2 by 2 / 1 = 2, so the
    // whole reference picture stays visible.
    const struct {
        double m_aspect, m_referenceAspect, m_halfWidth, m_halfHeight;
    } cases[] = {{1, 1, 1, 1}, {2, 1, 2, 1}, {0.5, 1, 1, 2}, {1, 2, 2, 2}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.m_aspect);
        const auto perspective = LitMake<CLitCamera>(nullptr);
        // Near and far are given the wrong way round and get swapped. At near 1, an angle of 90
        // degrees gives a half height of tan(45 degrees) = 1, the same as the orthographic size of
        // 2 below.
        perspective->SetPerspective({.fieldOfView = pi / 2, .aspect = 1, .near = 10, .far = 1});
        EXPECT_EQ(perspective->GetNear(), 1);
        perspective->SetAspect(c.m_aspect, c.m_referenceAspect, 1, {});
        EXPECT_NEAR(perspective->GetFrustum().right, c.m_halfWidth, 1e-6);
        EXPECT_NEAR(perspective->GetFrustum().top, c.m_halfHeight, 1e-6);

        const auto orthographic = LitMake<CLitCamera>(nullptr, false);
        orthographic->SetOrthoSize(2);
        orthographic->SetAspect(c.m_aspect, c.m_referenceAspect, 1, {});
        EXPECT_NEAR(orthographic->GetFrustum().right, c.m_halfWidth, 1e-6);
        EXPECT_NEAR(orthographic->GetOrthoHeight(), 2 * c.m_halfHeight, 1e-6);
    }
}

TEST(LitCameraTest, ShowsThePartOfThePaperThatTheViewportShows) {
    const auto camera = LitMake<CLitCamera>(nullptr);
    camera->SetPerspective({.fieldOfView = pi / 2, .aspect = 2, .near = 1, .far = 10});
    // Without zoom the window is -2 to 2 by -1 to 1. The factor 2 widens it to 8 by 4, and the pan
    // shifts it by fractions of that: 0.5 * 8 = 4 to the right and 0.25 * 4 = 1 down.
    camera->SetZoomPan(2, {0.5f, 0.25f});
    const sglWindow& window = camera->GetFrustum();
    EXPECT_NEAR(window.left, 0, 1e-6);
    EXPECT_NEAR(window.right, 8, 1e-6);
    EXPECT_NEAR(window.bottom, -3, 1e-6);
    EXPECT_NEAR(window.top, 1, 1e-6);
}

// Clip planes follow the scene in every frame: nothing may move in the picture.
TEST(LitCameraTest, KeepsThePictureWhenThePlanesMove) {
    for (const bool perspective : {true, false}) {
        const auto camera = LitMake<CLitCamera>(nullptr, perspective);
        const sglVec3f point{-3, -2, -4};
        const auto before = Project(*camera, point);
        // The perspective window lies on the near plane, so it has to grow and shrink with the
        // near distance; otherwise the angle of view would change. Going from 0.01 to 2 scales it
        // by 200.
        camera->SetNearFar(0.01, 500);
        camera->SetNearFar(2, 50);
        const auto after = Project(*camera, point);
        EXPECT_NEAR(before[0], after[0], 1e-5);
        EXPECT_NEAR(before[1], after[1], 1e-5);
        EXPECT_EQ(camera->GetNear(), 2);
        EXPECT_EQ(camera->GetFar(), 50);
    }
}

TEST(LitCameraTest, TakesItsTargetAlong) {
    const auto camera = LitMake<CLitCamera>(nullptr);
    camera->SetFrame(CLitFrame({0, 0, 10}, {1, 0, 0}, {0, 1, 0}));
    camera->SetTargetDistance(10);
    ExpectSamePoint(camera->GetTargetPosition(), {});
    // The frame's third axis is x cross y, here (1, 0, 0), and the camera looks against it. The
    // distance of 10 is kept, which puts the target at 5 - 10 = -5.
    camera->SetFrame(CLitFrame({5, 0, 0}, {0, 1, 0}, {0, 0, 1})); // looks along -x
    ExpectSamePoint(camera->GetTargetPosition(), {-5, 0, 0});
    EXPECT_NEAR(camera->GetTargetDistance(), 10, 1e-5);
    ExpectSamePoint(camera->GetViewDirection(), {-10, 0, 0});
    ExpectSamePoint(camera->GetViewDirection(true), {-1, 0, 0});
    // From the eye at (5, 0, 0) this target lies square to the view, with no distance along it.
    // The camera does not turn, and the direction comes back with length 1 instead of 0.
    camera->SetTargetPosition({5, 3, 3});
    ExpectSamePoint(camera->GetViewDirection(), {-1, 0, 0});
}

TEST(LitCameraTest, ChangesItsProjection) {
    const auto camera = LitMake<CLitCamera>(nullptr, false);
    camera->SetFrame(CLitFrame({1, 2, 3}, {1, 0, 0}, {0, 1, 0}));
    camera->SetOrthoWindow({-1, 1, -1, 1}, 1, 20);
    const auto light = sglMake<sglGroup>();
    camera->GetNode().addChild(light.get());

    camera->SetPerspectiveMode(true);
    EXPECT_NEAR(camera->GetFieldOfView(), pi / 4, 1e-6);
    EXPECT_EQ(camera->GetNear(), 1);
    EXPECT_EQ(camera->GetFar(), 20);
    // The orthographic height is 0 in perspective, and the field of view is 0 in the orthographic
    // mode further down.
    EXPECT_EQ(camera->GetOrthoHeight(), 0);
    EXPECT_EQ(camera->GetViewPlatform()->getCamera(), camera->GetSglCamera());
    ExpectSamePoint(camera->GetFrame().GetOrigin(), {1, 2, 3});
    // What travels with the camera still does.
    EXPECT_EQ(light->getParent(0), &camera->GetNode());
    camera->SetPerspectiveMode(false);
    EXPECT_EQ(camera->GetFieldOfView(), 0);
    EXPECT_EQ(light->getParent(0), &camera->GetNode());
}

TEST(LitCameraTest, CopiesLookTheSameAndLeaveTheNodesAlone) {
    for (const bool perspective : {true, false}) {
        const auto camera = LitMake<CLitCamera>(nullptr, perspective);
        camera->SetFrame(CLitFrame({1, 2, 3}, {1, 0, 0}, {0, 1, 0}));
        camera->SetAspect(1.5, 1, 1, {});
        camera->SetNearFar(3, 30);
        const auto light = sglMake<sglGroup>();
        camera->GetNode().addChild(light.get());
        const LitRef<CLitCamera> copy = LitClone(*camera);
        EXPECT_EQ(*copy, *camera);
        EXPECT_EQ(Project(*copy, {4, 4, -20}), Project(*camera, {4, 4, -20}));
        EXPECT_EQ(light->getParent(0), &camera->GetNode());
        // Until here the light belongs to the original, since a clone has nodes of its own.
        // Adopting moves the light over: the copy then has its own child and the light, the
        // original just its own child.
        copy->AdoptNodes(*camera);
        EXPECT_EQ(light->getParent(0), &copy->GetNode());
        EXPECT_EQ(copy->GetNode().getNumChildren(), 2u);
        EXPECT_EQ(camera->GetNode().getNumChildren(), 1u);
        copy->SetAspect(1, 1, 1, {});
        EXPECT_FALSE(*copy == *camera);
    }
}

} // namespace
