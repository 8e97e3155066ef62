/*
 * Sends rays and open columns through scenes of unit boxes and checks which box answers, how far
 * away it is and what is reported with it. A Part is a chain of transforms that ends in a geode
 * with one box; tests hang the roots of several parts into a group or probe a root directly. The
 * options given to a probe or pick decide both how closely it looks and which fields it fills, and
 * the same object is run repeatedly to show that old results don't remain. Boxes count their exact
 * probes, which shows how much of a scene was asked.
 */
#include "sgl/draw/sglProbe.h"
#include "sgl/draw/sglPick.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"

#include "tests/sgl/BoxDrawable.h"

#include <gtest/gtest.h>

namespace {

sglMatrixf scaling(float x, float y, float z) {
    return {{x, 0, 0, 0, 0, y, 0, 0, 0, 0, z, 0, 0, 0, 0, 1}};
}

sglMatrixf placing(const sglVec3f& origin) { return sglMatrixf::translation(origin); }

/// A box of size 1 in the middle of its own coordinates, placed by the matrices from the root down.
struct Part {
    // The first matrix makes the root and each later one hangs below the one before. At least one
    // is needed, because the geode is added to the last transform. geode and box already exist
    // here, since their initializers run before the body.
    explicit Part(std::initializer_list<sglMatrixf> matrices) {
        sglGroup* parent = nullptr;
        for (const sglMatrixf& matrix : matrices) {
            auto transform = sglMake<sglTransform<float>>();
            transform->setMatrix(matrix);
            if (parent)
                parent->addChild(transform.get());
            else
                root = transform;
            parent = transform.get();
        }
        geode->addGeometry(box.get());
        parent->addChild(geode.get());
    }
    sglRef<sglNode> root;
    sglRef<sglGeode> geode = sglMake<sglGeode>();
    sglRef<BoxDrawable> box = sglMake<BoxDrawable>();
};

/// Down the z axis from a height of 100 onto x and y.
template <typename T>
sglRaySegment<T> rayOnto(T x, T y) {
    // With the start at 100, a box whose top is at height h is met after 100 - h.
    return {{x, y, 100}, {0, 0, -1}, 1000};
}

sglPolytope<float> columnAround(float x, float y, float radius) {
    sglPolytope<float> column;
    column.count = 4;
    // A point is inside where a plane gives a positive value. For x = 2.3 and a radius of 0.5 the
    // first two planes leave 1.8 to 2.8. No plane limits z, so the column is endless that way.
    column.planes[0] = {1, 0, 0, radius - x};
    column.planes[1] = {-1, 0, 0, radius + x};
    column.planes[2] = {0, 1, 0, radius - y};
    column.planes[3] = {0, -1, 0, radius + y};
    return column;
}

} // namespace

template <typename T>
class sglProbeIn : public ::testing::Test {};
using Precisions = ::testing::Types<float, double>;
TYPED_TEST_SUITE(sglProbeIn, Precisions);

TYPED_TEST(sglProbeIn, FindsTheNearestPart) {
    const Part low({placing({5, 0, 0})}), high({placing({5, 0, 10})}),
        other({placing({-5, 0, 50})});
    auto scene = sglMake<sglGroup>();
    for (const Part* part : {&low, &high, &other})
        scene->addChild(part->root.get());

    sglProbeTemplate<TypeParam> probe(SGL_PROBE_EXACT | SGL_PROBE_DRAWABLES | SGL_PROBE_GEODES |
                                      SGL_PROBE_PATH | SGL_PROBE_MATRIX);
    ASSERT_TRUE(probe.run(*scene, rayOnto<TypeParam>(5, 0)));
    EXPECT_EQ(high.box.get(), probe.hitDrawable);
    EXPECT_EQ(high.geode.get(), probe.hitGeode);
    // The upper box is centred at 10 and its top is at 10.5, so the segment is cut down to 89.5.
    // The lower box is met first in the scene and would have given 99.5.
    EXPECT_NEAR(89.5, probe.segment.length, 1e-4);
    EXPECT_EQ(10, probe.hitMatrix[14]);
    const std::deque<sglNode*> path{scene.get(), high.root.get(), high.geode.get()};
    EXPECT_EQ(path, probe.hitPath);
    // Reuses the probe on a line without boxes; the path of the first run has to be gone.
    EXPECT_FALSE(probe.run(*scene, rayOnto<TypeParam>(0, 5)));
    EXPECT_TRUE(probe.hitPath.empty());
}

TYPED_TEST(sglProbeIn, MeasuresAlikeInEveryCoordinateSystem) {
    struct Case {
        const char* name;
        std::initializer_list<sglMatrixf> matrices;
        TypeParam top; ///< of the box
    };
    const Case cases[] = {
        {"in place", {placing({3, 0, 0})}, 0.5},
        {"larger", {placing({3, 0, 0}), scaling(2, 2, 2)}, 1},
        {"much larger", {scaling(100, 100, 30)}, 15},
        {"smaller", {placing({3, 0, 0}), scaling(.5, .5, .5)}, 0.25},
        {"larger and smaller", {scaling(2, 2, 2), placing({1.5, 0, 0}), scaling(.5, .5, .5)}, 0.5},
        {"flat", {placing({3, 0, 0}), scaling(1, 1, 0.01f)}, 0.005},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const Part part(c.matrices);
        sglProbeTemplate<TypeParam> probe;
        EXPECT_TRUE(probe.run(*part.root, rayOnto<TypeParam>(TypeParam(3.1), TypeParam(0.1))));
        // The expected length is in the units of the scene, whatever the scale at the box. A half
        // box of 0.5 under a scale of 30 has its top at 15, so the ray ends after 85. Scales of 2
        // and 0.5 in one chain cancel out and give 0.5 again.
        EXPECT_NEAR(100 - c.top, probe.segment.length, 1e-4);
    }
}

TYPED_TEST(sglProbeIn, AnswersAsPreciselyAsAsked) {
    const Part part({placing({0, 0, 0})});

    // The box reaches to 0.5, while the sphere around it has a radius of about 0.87, so x = 0.7
    // tells the two apart. Without SGL_PROBE_EXACT the box alone answers and the drawable isn't
    // asked.
    sglProbeTemplate<TypeParam> byBox(SGL_PROBE_DRAWABLES);
    EXPECT_FALSE(byBox.run(*part.root, rayOnto<TypeParam>(TypeParam(0.7), 0)))
        << "past the box but through its sphere";
    EXPECT_TRUE(byBox.run(*part.root, rayOnto<TypeParam>(TypeParam(0.4), 0)));
    EXPECT_EQ(part.box.get(), byBox.hitDrawable);
    EXPECT_EQ(nullptr, byBox.hitGeode);
    EXPECT_EQ(0, part.box->exactProbes);

    // With no options at all the bounding sphere is enough for a hit, and the geode is still
    // reported.
    sglProbeTemplate<TypeParam> bySphere(0);
    EXPECT_TRUE(bySphere.run(*part.root, rayOnto<TypeParam>(TypeParam(0.7), 0)));
    EXPECT_EQ(part.geode.get(), bySphere.hitGeode);
    // The start at z = 0.5 is within the sphere, and that doesn't count as a hit.
    EXPECT_FALSE(bySphere.run(*part.root, {{0, 0, 0.5f}, {0, 0, -1}, 10})) << "begins inside";
}

TEST(sglProbe, ARayThroughTenThousandPartsAsksOnlyThoseInItsWay) {
    auto scene = sglMake<sglGroup>();
    std::vector<Part> parts;
    for (int i = 0; i < 10000; ++i) {
        parts.emplace_back(Part({placing({float(i % 100) * 3, float(i / 100) * 3, 0})}));
        scene->addChild(parts.back().root.get());
    }
    sglProbeTemplate<double> probe;
    // The boxes stand 3 apart in rows of 100, so (150, 60) is column 50 of row 20, which is number
    // 2050. Even the spheres of its neighbours end more than 2 units away from the ray.
    ASSERT_TRUE(probe.run(*scene, rayOnto(150., 60.)));
    EXPECT_EQ(parts[2050].box.get(), probe.hitDrawable);
    int asked = 0;
    for (const Part& part : parts)
        asked += part.box->exactProbes;
    EXPECT_EQ(1, asked);
}

TEST(sglProbe, AGroupOfManyKeepsUpWithItsChildren) {
    auto scene = sglMake<sglGroup>();
    std::vector<Part> parts;
    for (int i = 0; i < 40; ++i) {
        parts.emplace_back(Part({placing({float(i) * 3, 0, 0})}));
        scene->addChild(parts.back().root.get());
    }
    const auto boxAt = [&](double x) {
        sglProbeTemplate<double> probe;
        probe.run(*scene, rayOnto(x, 0.));
        return probe.hitDrawable;
    };
    EXPECT_EQ(parts[39].box.get(), boxAt(117));

    // Both boxes end up at x = 117: number 39 stands there already, and number 20 goes from 60 by
    // another 57. The heights of 5 and 8 make number 20 the nearer one. The group has to follow
    // although only drawables below it have moved.
    parts[39].box->moveTo({0, 0, 5});
    parts[20].box->moveTo({57, 0, 8});
    EXPECT_EQ(parts[20].box.get(), boxAt(117)) << "the nearer of two";
    scene->removeChild(parts[20].root.get());
    EXPECT_EQ(parts[39].box.get(), boxAt(117));
    // One child is gone, so this second entry of the same part gets index 39. Taking that entry
    // out again must leave the first one to be found.
    scene->addChild(parts[39].root.get());
    scene->removeChildAt(39);
    EXPECT_EQ(nullptr, boxAt(60));
    EXPECT_EQ(parts[39].box.get(), boxAt(117));

    // From here the group keeps its bound, so a change below can no longer show in it. Box 0 moves
    // to x = 30 above part 10, and the child's own bound is brought up to date before the ray is
    // sent.
    scene->setBound(nullptr, eSTATIC);
    parts[0].box->moveTo({30, 0, 10});
    parts[0].root->getBound();
    EXPECT_EQ(parts[0].box.get(), boxAt(30)) << "also below a bound that stays";
}

TYPED_TEST(sglProbeIn, PicksWhatLiesInAVolume) {
    using T = TypeParam;
    const Part near({placing({3, 0, 0})}), scaled({scaling(4, 4, 4)}), far({placing({50, 0, 0})});
    auto second = sglMake<BoxDrawable>(sglVec3f{0, 40, 0});
    near.geode->addGeometry(second.get());
    auto scene = sglMake<sglGroup>();
    // The column covers x from 1.8 to 2.8 and y from -0.5 to 0.5. It cuts the near box, which
    // begins at 2.5, and the scaled one, which ends at 2. The far box and the second drawable at y
    // = 40 are missed. Results come in the order of the scene, hence near before scaled.
    for (const Part* part : {&far, &near, &scaled})
        scene->addChild(part->root.get());

    sglPolytope<T> column;
    const sglPolytope<float> planes = columnAround(2.3f, 0, 0.5f);
    column.count = planes.count;
    for (int i = 0; i < planes.count; ++i)
        column.planes[i] = sglVec4<T>(planes.planes[i]);

    sglPick<T> pick(SGL_PROBE_DRAWABLES | SGL_PROBE_GEODES | SGL_PROBE_MATRIX | SGL_PROBE_PATH);
    // The second round must find the same two results again, not add them to the first two.
    for (int round = 0; round < 2; ++round) {
        const auto& results = pick.run(*scene, column);
        ASSERT_EQ(2u, results.size());
        EXPECT_EQ(near.box.get(), results[0]->drawable);
        EXPECT_EQ(near.geode.get(), results[0]->geode);
        EXPECT_EQ(3, results[0]->matrix[12]);
        const std::vector<sglNode*> path{scene.get(), near.root.get(), near.geode.get()};
        EXPECT_EQ(path, results[0]->path);
        EXPECT_EQ(scaled.box.get(), results[1]->drawable);
        EXPECT_EQ(4, results[1]->matrix[0]);
    }

    // Without SGL_PROBE_DRAWABLES there is one result for each geode. The drawable and the path
    // must be empty, although the runs before had filled them.
    pick.options = SGL_PROBE_GEODES;
    const auto& results = pick.run(*scene, column);
    ASSERT_EQ(2u, results.size());
    EXPECT_EQ(near.geode.get(), results[0]->geode);
    EXPECT_EQ(nullptr, results[0]->drawable);
    EXPECT_TRUE(results[0]->path.empty());
}
