/*
 * Checks what a transform derives from its matrix: the kind of scaling, the bound of its children
 * in parent coordinates, and the inverse. The tests set a matrix and read the results, so they
 * depend on setMatrix() renewing them.
 */
#include "sgl/nodes/sglTransform.h"
#include "sgl/nodes/sglGeode.h"

#include "tests/sgl/BoxDrawable.h"

#include <gtest/gtest.h>

TEST(sglTransform, KnowsWhatItsMatrixDoes) {
    struct Case {
        const char* name;
        sglMatrixf matrix;
        bool identity, uniform, nonUniform;
    };
    const auto diagonal = [](float x, float y, float z) {
        return sglMatrixf{{x, 0, 0, 0, 0, y, 0, 0, 0, 0, z, 0, 0, 0, 0, 1}};
    };
    // A plain turn or move sets none of the flags. Small moves are judged with a tolerance: 1e-8
    // still counts as the identity, 1e-6 does not.
    const Case cases[] = {
        {"nothing", diagonal(1, 1, 1), true, false, false},
        {"next to nothing", sglMatrixf::translation({1e-8f, 0, 0}), true, false, false},
        {"moves a little", sglMatrixf::translation({1e-6f, 0, 0}), false, false, false},
        {"turns", MatrixFromAxisAngle({1, 2, 3}, 0.7), false, false, false},
        {"enlarges", diagonal(2, 2, 2), false, true, false},
        {"stretches", diagonal(1, 1, 2), false, false, true},
        {"flattens", diagonal(0, 1, 1), false, false, true},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        auto transform = sglMake<sglTransform<float>>();
        transform->setMatrix(c.matrix);
        EXPECT_EQ(c.identity, transform->isIdentity());
        EXPECT_EQ(c.uniform, transform->getScale().uniform);
        EXPECT_EQ(c.nonUniform, transform->getScale().nonUniform);
    }
}

TEST(sglTransform, ItsBoundIsInTheCoordinatesOfItsParent) {
    auto geode = sglMake<sglGeode>();
    geode->addGeometry(sglMake<BoxDrawable>(sglVec3f{1, 0, 0}, 2.f).get());
    auto transform = sglMake<sglTransform<float>>();
    transform->addChild(geode.get());
    // Columns are stored one after another, so the last four numbers hold the translation. The
    // centre {1, 0, 0} goes to {3, 5, 0}, and the radius sqrt(3) grows by the largest factor, 3,
    // though only x is stretched.
    transform->setMatrix({{3, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 5, 0, 1}});
    EXPECT_EQ((sglVec3f{3, 5, 0}), transform->getBound().center);
    EXPECT_FLOAT_EQ(3 * std::sqrt(3.f), transform->getBound().radius);

    // A negative radius stands for everything. It must stay negative through the matrix, and the
    // bound already computed above must give way to it.
    const sglSphereBound<float> everything({}, -1);
    geode->setBound(&everything, eSTATIC);
    EXPECT_GT(0, transform->getBound().radius);
}

TEST(sglTransform, LeadsBackToTheCoordinatesOfItsParent) {
    auto transform = sglMake<sglTransform<float>>();
    transform->setMatrix(sglMatrixf::translation({1, 2, 3}) * MatrixFromAxisAngle({0, 0, 1}, 1));
    sglMatrixd matrix(transform->getMatrix());
    // Multiplies by the inverse, so the transform's own matrix has to end up as the identity.
    transform->applyInverse(matrix);
    EXPECT_TRUE(Matrix4x4IsNear(sglMatrixf(matrix), sglIdentity<float>, 1e-6));

    const auto copy = sglClone(*transform, 0);
    EXPECT_EQ(transform->getMatrix(), copy->getMatrix());
    EXPECT_EQ(transform->getInverse(), copy->getInverse());
}
