/*
 * Checks which parts a view draws and in what order, by reading a string. Each geode's owner is a
 * letter, and a hook that runs after each drawn part appends it to the string, so a frame reads
 * like "aebcd". Further hooks add marks of their own between the letters. The hooks and switches
 * are global to the library, so the fixture puts them back after each test. The last test instead
 * counts allocations through replaced operators new and delete.
 */
#include "sgl/draw/sglCull.h"

#include <cstdlib>
#include <new>
#include <string>

#include "sgl/nodes/sglTransform.h"
#include "sgl/state/sglDepthTest.h"
#include "sgl/state/sglLineWidth.h"
#include "sgl/state/sglMaterial.h"
#include "sgl/state/sglTransparency.h"
#include "tests/sgl/SceneFixture.h"

namespace {
std::size_t allocations = 0;
}

// Every allocation of this program passes here, so that a test can count them. The address
// sanitizer wants to have them to itself.
#if !defined(__SANITIZE_ADDRESS__)
[[gnu::noinline]] void* operator new(std::size_t size) {
    ++allocations;
    // malloc may answer a size of 0 with null, which would look like a failure, so at least one
    // byte is asked for. The default array forms of new and delete end up in these operators as
    // well.
    if (void* block = std::malloc(size ? size : 1)) return block;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* block) noexcept { std::free(block); }
[[gnu::noinline]] void operator delete(void* block, std::size_t) noexcept { std::free(block); }
#endif

namespace {

class sglCullTest : public SceneFixture {
protected:
    void SetUp() override {
        SceneFixture::SetUp();
        // Without captures, so that it can serve as a plain function pointer; the string arrives
        // through the hook's data. The owner is read as text, so each geode drawn under this
        // fixture needs one.
        sgl::s_post_draw_hook = [](void* order, void* owner) {
            *static_cast<std::string*>(order) += *static_cast<const char*>(owner);
        };
        sgl::s_post_draw_hook_data = &drawn;
    }
    void TearDown() override {
        // The hooks write into drawn, which dies with the fixture, so they must not stay in place
        // for the next test.
        sgl::s_post_draw_hook = nullptr;
        sgl::s_draw_interrupt_test = nullptr;
        sgl::s_after_unsorted_hook = nullptr;
        sgl::s_draw_sorted = sgl::s_draw_unsorted = sgl::s_view_culling_enabled = true;
        SceneFixture::TearDown();
    }

    /// A part whose letter joins `drawn` when it is drawn.
    void addPart(const char* letter, sglGroup* parent = nullptr,
                 sglStateletList::Statelets statelets = {}, float z = -1, float x = 0) {
        add(makeRectangle(x, 0, x + 0.1f, 0.1f, z, {1, 0, 0, 1}), std::move(statelets), parent)
            ->setOwner(const_cast<char*>(letter));
    }
    sglRef<sglGroup> addTransform(float x) {
        auto transform = sglMake<sglTransform<float>>();
        transform->setMatrix(sglMatrixf::translation({x, 0, 0}));
        scene->addChild(transform.get());
        return transform;
    }
    const std::string& draw() {
        // The returned reference is to this same string, so a later draw overwrites what an
        // earlier one gave.
        drawn.clear();
        render();
        return drawn;
    }

    std::string drawn;
};

TEST_F(sglCullTest, groupsByTransformAndThenByWhatIsAskedFor) {
    const auto thick = sglMake<sglLineWidth>(2.f);
    const auto last = sglMake<sglDepthTest>(GL_NEVER);
    addPart("a", nullptr, {last});
    const auto first = addTransform(0.1f);
    addPart("b", first.get(), {thick});
    const auto second = addTransform(0.2f);
    addPart("c", second.get());
    addPart("d", second.get(), {thick});
    addPart("e");
    // The parts without a transform, a and e, come together first, then those of each transform.
    // GL_NEVER keeps a from leaving pixels but not from being drawn, so its letter still appears.
    EXPECT_EQ("aebcd", draw());

    auto& pool = view->getCull().getPool();
    pool.setSortTypes({});
    EXPECT_EQ("abcde", draw());
    // Now the transform does not count: a, c and e have no line width and go first, b and d share
    // one and follow.
    pool.setSortTypes({sglStateletType::LineWidth, sglStateletType::Transparency});
    EXPECT_EQ("aceb"
              "d",
              draw());
    // The first type weighs most, so a goes last for its depth test, and the transforms order the
    // rest.
    pool.setSortTypes({sglStateletType::DepthTest, sglStateletType::Transform});
    EXPECT_EQ("ebcda", draw());
}

TEST_F(sglCullTest, whatIsSortedByDistanceComesLastAndCanBeLeftOut) {
    const auto transparent = sglMake<sglTransparency>(true);
    addPart("2", nullptr, {transparent}, -2);
    addPart("o", nullptr, {}, -7);
    addPart("5", nullptr, {transparent}, -5);
    addPart("3", nullptr, {transparent}, -3);
    sgl::s_after_unsorted_hook = [](void* order) { *static_cast<std::string*>(order) += '|'; };
    sgl::s_after_unsorted_hook_data = &drawn;
    // The opaque part comes first although it is the farthest. The others follow from far to near,
    // and the camera looks along -z, so -5 precedes -3 and -2.
    EXPECT_EQ("o|532", draw());
    sgl::s_draw_sorted = false;
    EXPECT_EQ("o|", draw());
    sgl::s_draw_sorted = true;
    sgl::s_draw_unsorted = false;
    EXPECT_EQ("|532", draw());
}

TEST_F(sglCullTest, seeThroughPartsAroundTheSameMiddleKeepTheirOrder) {
    const auto transparent = sglMake<sglTransparency>(true);
    float z = -2;
    // In each pair the inner part lies a hair behind, level with or before the outer one. By exact
    // depth the first pair would come out as "io"; such small differences must not count.
    for (const float rounding : {-1e-5f, 0.f, 1e-5f}) {
        const auto addAround = [&](const char* letter, float size, float place) {
            add(makeRectangle(0.5f - size, 0.5f - size, 0.5f + size, 0.5f + size, place,
                              {1, 0, 0, 1}),
                {transparent})
                ->setOwner(const_cast<char*>(letter));
        };
        addAround("o", 0.2f, --z);
        addAround("i", 0.1f, z + rounding);
    }
    EXPECT_EQ("oioioi", draw());
}

TEST_F(sglCullTest, seeThroughPartsKeepTheirOrderWhenOnePans) {
    const auto transparent = sglMake<sglTransparency>(true);
    const auto model = sglMake<sglTransform<float>>();
    scene->addChild(model.get());
    // Whichever comes first.
    addPart("b", model.get(), {transparent}, -2, 0.3f);
    addPart("a", model.get(), {transparent}, -2, -0.4f);
    add(makeRectangle(-0.5f, 0, 0.5f, 0.1f, -2, {1, 0, 0, 1}), {transparent}, model.get())
        ->setOwner(const_cast<char*>("o"));
    // All three parts keep the depth -2. Shifted by -0.4, b is nearest to the axis, and shifted by
    // 0.4 it is a, so an order that counted sideways distance would swap them while panning.
    for (const float x : {-0.4f, 0.f, 0.4f}) {
        model->setMatrix(sglMatrixf::translation({x, 0, 0}));
        EXPECT_EQ("oab", draw()) << x;
    }
}

TEST_F(sglCullTest, brokenTransformsDoNotUpsetTheOrder) {
    const auto transparent = sglMake<sglTransparency>(true);
    for (int i = 0; i < 60; ++i) {
        // Every third transform is not a number, 20 of the 60. Comparisons with such a distance
        // contradict each other, which a sort may not survive.
        const auto transform = addTransform(i % 3 ? 0 : std::nanf(""));
        addPart("x", transform.get(), {transparent}, -9 + 0.1f * float(i));
    }
    // The 40 sound parts must appear; whether the broken ones do is left open.
    EXPECT_LE(40u, draw().size());
}

TEST_F(sglCullTest, leavesOutWhatTheCameraDoesNotSee) {
    addPart("a");
    const auto away = addTransform(5);
    addPart("b", away.get());
    // Its own x of -5 is out of view, but the transform's 5 brings it back to 0. A test in the
    // wrong coordinates would drop c and keep b.
    addPart("c", away.get(), {}, -1, -5);
    addPart("d", nullptr, {}, -11);
    EXPECT_EQ("ac", draw());
    sgl::s_view_culling_enabled = false;
    // Without culling d, beyond the far end at 10, and b return, and the order by transform puts a
    // and d first.
    EXPECT_EQ("adbc", draw());
}

TEST_F(sglCullTest, asksNowAndThenWhetherToGoOn) {
    const auto together = sglMake<sglGeode>();
    char letter[] = ".";
    together->setOwner(letter);
    scene->addChild(together.get());
    static std::string* order = nullptr;
    // The interrupt test takes no arguments and can capture nothing, so it reaches the string
    // through a static pointer, set here because drawn belongs to this fixture alone.
    order = &drawn;
    sgl::s_draw_interrupt_test = [] {
        *order += '?';
        // True stops the drawing. With 20 parts the question at 13 characters still lets it go on,
        // and the next one ends it.
        return order->size() > 14;
    };
    for (const auto& [parts, expected] :
         {std::pair(5, "?..?..?."), std::pair(20, "?...?...?...?..")}) {
        // The geode keeps its parts between rounds, so the second adds only 15. The pause between
        // questions grows from two parts to three; the text is cut at 15 characters because the
        // drawing goes slightly further.
        while (int(together->getNumGeometries()) < parts)
            together->addGeometry(makeRectangle(0, 0, 1, 1, -1, {1, 0, 0, 1}).get());
        EXPECT_EQ(expected, draw().substr(0, 15)) << parts;
    }
}

TEST_F(sglCullTest, aSteadySceneIsCulledWithoutAllocating) {
    for (int i = 0; i < 300; ++i) {
        const auto transform = addTransform(float(i % 100) / 100);
        addPart(".", transform.get(), {sglMake<sglMaterial>()}, -1 - float(i % 7));
        addPart(".", transform.get(), {sglMake<sglTransparency>(true)}, -1 - float(i % 7));
    }
    // Besides showing that nothing is culled, this first frame lets the buffers grow to the size
    // that the next one needs.
    EXPECT_EQ(600u, draw().size());
    const std::size_t before = allocations;
    view->updateScene();
    view->cull();
    // Drawing is left out of the measured part, so the pool is sorted by a call of its own.
    view->getCull().getPool().sort();
    EXPECT_EQ(before, allocations);
}

} // namespace
