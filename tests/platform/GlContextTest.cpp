/*
 * Checks how GL contexts share objects, nest as the current one, announce their end and outlive a
 * native window, and how offscreen targets nest. Contexts become current by push and pop or for
 * the length of a scope, and each way has to bring back what was current before. The target tests
 * draw on the surface of a shared fixture and read its pixels back.
 */
#include "platform/GlContext.h"

#include <vector>

#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QWindow>

#include "tests/support/GlFixture.h"

using platform::GlContext;
using platform::GlCurrent;

namespace {

TEST(GlContextTest, contextsShareTheirListsAndTextures) {
    auto first = GlContext::offscreen();
    auto second = GlContext::offscreen({.samples = 4});
    QWindow window;
    auto third = GlContext::forWindow(window);
    auto alone = GlContext::isolated();
    ASSERT_TRUE(first && second && third && alone);

    GLuint list = 0, texture = 0;
    {
        GlCurrent current(first.get());
        list = glGenLists(1);
        glNewList(list, GL_COMPILE);
        glEndList();
        glGenTextures(1, &texture);
        // A generated texture name counts as a texture only once it has been bound, so glIsTexture
        // would be false without this.
        glBindTexture(GL_TEXTURE_2D, texture);
    }
    for (GlContext* other : {second.get(), third.get(), GlContext::hidden()}) {
        EXPECT_EQ(first->group(), other->group());
        GlCurrent current(other);
        EXPECT_TRUE(glIsList(list) && glIsTexture(texture));
    }
    EXPECT_NE(first->group(), alone->group());
    GlCurrent current(alone.get());
    // The names are mere numbers in a group where nothing was made, so neither may be known here.
    EXPECT_FALSE(glIsList(list) || glIsTexture(texture));
}

TEST(GlContextTest, popBringsBackWhatWasCurrentAlsoAForeignContext) {
    auto first = GlContext::offscreen();
    auto second = GlContext::offscreen();
    ASSERT_TRUE(first && second);
    QOpenGLContext foreign;
    QOffscreenSurface surface;
    surface.create();
    ASSERT_TRUE(foreign.create() && foreign.makeCurrent(&surface));

    ASSERT_TRUE(first->push());
    ASSERT_TRUE(second->push());
    // Pushing the current context again still counts. The three pops below lead from second to
    // second, then to first, then to the foreign context.
    ASSERT_TRUE(second->push());
    EXPECT_EQ(second.get(), GlContext::current());
    GlContext::pop();
    EXPECT_EQ(second.get(), GlContext::current());
    GlContext::pop();
    EXPECT_EQ(first.get(), GlContext::current());
    GlContext::pop();
    // A context that was not made by GlContext is reported as null here, although Qt still has it
    // current.
    EXPECT_EQ(nullptr, GlContext::current());
    EXPECT_EQ(&foreign, QOpenGLContext::currentContext());
    // The surface is destroyed before the context, so the context has to let go of it first.
    foreign.doneCurrent();
}

TEST(GlContextTest, listenersHearOfContextsAndGroupsWhileNamesCanStillBeDeleted) {
    std::vector<std::pair<char, int>> heard;
    const int context = platform::glWhenContextGoes([&](int id) {
        // Returns null without a current context, so this proves that the listener can still make
        // GL calls, such as deleting names.
        EXPECT_NE(nullptr, glGetString(GL_VERSION));
        heard.emplace_back('c', id);
    });
    const int group = platform::glWhenGroupGoes([&](int id) { heard.emplace_back('g', id); });

    auto shared = GlContext::offscreen();
    auto alone = GlContext::isolated();
    // Read now, since the contexts are gone when the results are compared.
    const int sharedId = shared->id(), aloneId = alone->id(), aloneGroup = alone->group();
    shared.reset();
    alone.reset();
    platform::glForget(context);
    platform::glForget(group);
    // Both listeners have been removed, so this end must add no further entry.
    GlContext::offscreen().reset();

    // The end of the shared context takes no group with it. The isolated one was alone in its
    // group, so the group follows, after its context.
    const std::vector<std::pair<char, int>> expected{
        {'c', sharedId}, {'c', aloneId}, {'g', aloneGroup}};
    EXPECT_EQ(expected, heard);
}

TEST(GlContextTest, drawsInAWindowAndSurvivesItsNativeSurface) {
    QWindow window;
    window.resize(40, 30);
    auto context = GlContext::forWindow(window);
    ASSERT_TRUE(context);
    {
        GlCurrent current(context.get());
        ASSERT_TRUE(current);
        glClearColor(0, 1, 0, 1);
        glClear(GL_COLOR_BUFFER_BIT);
        unsigned char pixel[4] = {};
        // Read before the swap, after which the content of the back buffer is undefined.
        glReadPixels(5, 5, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel);
        EXPECT_EQ(255, pixel[1]);
        context->swapBuffers();
    }
    // Only the native window goes; the QWindow object stays. Pushing then has to fail without a
    // crash, and the context must still announce its end.
    window.destroy();
    EXPECT_FALSE(context->push());
    int gone = 0;
    const int listener = platform::glWhenContextGoes([&](int id) { gone = id; });
    const int id = context->id();
    context.reset();
    platform::glForget(listener);
    EXPECT_EQ(id, gone);
}

class GlTargetTest : public GlFixture {};

TEST_F(GlTargetTest, targetsNestAndResolveTheirSamples) {
    clear(1, 0, 0);
    auto inner = platform::GlTarget::create(20, 10, 4);
    ASSERT_TRUE(inner);
    inner->push();
    glClearColor(0, 0, 1, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    // Index 199 is the last pixel of 20 by 10, so the whole picture has to be there, resolved from
    // its four samples.
    EXPECT_EQ(255, inner->read().at(20 * 10 - 1)[2]);
    inner->pop();
    GLint viewport[4];
    glGetIntegerv(GL_VIEWPORT, viewport);
    // The pop brings back the viewport as well as the surface, which is still red.
    EXPECT_EQ(kSize, viewport[2]);
    EXPECT_EQ((GlPixel{255, 0, 0}), pixel(10, 5));
    // An empty size yields null instead of a target.
    EXPECT_EQ(nullptr, platform::GlTarget::create(0, 10));
}

// Immediate mode and quads are missing from the core profile, so this draws only in a
// compatibility context.
TEST_F(GlTargetTest, isACompatibilityContext) {
    glBegin(GL_QUADS);
    glColor3f(0, 1, 0);
    glVertex2f(-1, -1);
    glVertex2f(0, -1);
    glVertex2f(0, 0);
    glVertex2f(-1, 0);
    glEnd();
    EXPECT_EQ((GlPixel{0, 255, 0}), pixel(25, 25));
    // From -1 to 0 is half the width and half the height, hence a quarter of the pixels.
    EXPECT_EQ(kSize * kSize / 4, drawnPixels());
    EXPECT_NE(nullptr, platform::glFunction("glBindBuffer"));
}

} // namespace
