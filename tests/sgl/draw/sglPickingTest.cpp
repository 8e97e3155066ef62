/*
 * Hangs small rectangles at random places and asks for a grid of points which one is in front, by
 * a probe on the scene and by drawing in OpenGL's selection mode. Both look along the same line
 * from depth 0 to 10. The link between them is the owner of a geode: it holds the index of its
 * transform in the scene and is loaded as the selection name before each draw.
 */
#include "sgl/draw/sglProbe.h"
#include "sgl/nodes/sglTransform.h"
#include "sgl/state/sglLighting.h"
#include "sgl/state/sglStateCache.h"

#include "tests/sgl/SceneFixture.h"

#include <random>

/// Finds what is in front at a point, by a ray and by OpenGL's selection mode.
class sglPickingTest : public SceneFixture {
protected:
    sglNode* byRay(double x, double y) {
        sglProbeTemplate<double> probe;
        probe.run(*scene, {{x, y, 0}, {0, 0, -1}, 10});
        return probe.hitGeode;
    }

    sglNode* bySelection(double x, double y) {
        camera->setOrtho({x - 1e-4, x + 1e-4, y - 1e-4, y + 1e-4}, 0, 10);
        std::array<GLuint, 4096> hits{};
        glSelectBuffer(GLsizei(hits.size()), hits.data());
        glRenderMode(GL_SELECT);
        glInitNames();
        glPushName(0);
        sgl::s_pre_draw_hook = [](void*, void* owner) {
            glLoadName(GLuint(reinterpret_cast<std::uintptr_t>(owner)));
        };
        render();
        sgl::s_pre_draw_hook = nullptr;
        const int count = glRenderMode(GL_RENDER);

        const GLuint* front = nullptr;
        // Each record takes four numbers, as there is one name on the stack. hit[1] is the least
        // depth, so the smallest one is in front, and [3] is the name.
        for (const GLuint* hit = hits.data(); hit != hits.data() + 4 * count; hit += 4)
            if (!front || hit[1] < front[1]) front = hit;
        return front ? scene->getChild(front[3]) : nullptr;
    }

    /// Hangs a rectangle somewhere into the scene, turned and scaled; its name is its place there.
    void addSomewhere() {
        std::uniform_real_distribution<float> unit(-1, 1);
        auto transform = sglMake<sglTransform<float>>();
        // The middles lie between z = -9 and -1, and after doubling no corner is more than 0.45
        // away from its middle. Nothing is cut off by the ends of the ray or the camera's range.
        transform->setMatrix(
            sglMatrixf::translation({unit(random), unit(random), -5 + 4 * unit(random)}) *
            MatrixFromAxisAngle({unit(random), unit(random), unit(random)}, unit(random)) *
            sglMatrixf{{2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1}});
        sglGeode* geode =
            add(makeRectangle(-.1f, -.2f, .1f, .2f, 0, {1, 1, 1, 1}), {}, transform.get());
        // Must run before addChild(), while the count still equals the index the transform will
        // get.
        geode->setOwner(reinterpret_cast<void*>(scene->getNumChildren()));
        scene->addChild(transform.get());
    }

    std::mt19937 random{7};
};

TEST_F(sglPickingTest, RaysAndTheSelectionModeFindTheSameInFront) {
    for (int i = 0; i < 60; ++i)
        addSomewhere();
    view->updateScene();
    int hits = 0;
    for (double x = -0.95; x < 1; x += 0.19) {
        for (double y = -0.95; y < 1; y += 0.19) {
            sglNode* geode = byRay(x, y);
            EXPECT_EQ(geode ? geode->getParent(0) : nullptr, bySelection(x, y)) << x << ", " << y;
            hits += geode != nullptr;
        }
    }
    // Eleven steps each way make 121 points, so the bounds demand both hits and misses.
    EXPECT_LT(50, hits);
    EXPECT_GT(121, hits);
}
