/*
 * Checks which OpenGL features are taken as present, how contexts and their drawing targets nest,
 * and what arrives in a window. The support test works on plain strings and needs no context, the
 * LitRCTest cases use the fixture's context without a window, and the window tests make their own.
 * Targets form a stack that belongs to one context and can be pushed only while that context is
 * current. LitCurrentRC makes a context current for a scope and hands back the previous one at its
 * end.
 */
#include "tests/engine/render/RenderContextFixture.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "platform/GlContext.h"
#include "sgl/sgl.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QWindow>

namespace {

using LitRCTest = RenderContextFixture;
using Vendor = LitGLSupport::Vendor;

TEST(LitGLSupportTest, FollowsVersionAndExtensions) {
    struct Case {
        const char* vendor;
        const char* version;
        const char* extensions;
        Vendor expectedVendor;
        bool frameBuffers, rectangles, multisample, shaders;
    };
    // Features come from the version or from an extension, whichever offers them. Version 4.5
    // needs no extensions at all, while 2.1.2 has shaders but gets rectangles only through its
    // extension. Extension names must match as a whole: GL_ARB_texture_rectangle_more does not
    // count as GL_ARB_texture_rectangle.
    for (const Case& c : {
             Case{"Mesa/X.org", "4.5 (Compatibility Profile)", "", Vendor::LIT_UNKNOWN, true, true,
                  true, true},
             Case{"NVIDIA Corporation", "2.1.2", "GL_NV_texture_rectangle", Vendor::LIT_NVIDIA,
                  false, true, false, true},
             Case{"Intel Corporation", "1.4",
                  "GL_EXT_framebuffer_object GL_ARB_texture_rectangle_more", Vendor::LIT_INTEL,
                  true, false, false, false},
             Case{"ATI Technologies Inc.", "3.0.1", "GL_EXT_texture_rectangle", Vendor::LIT_ATI,
                  true, true, true, true},
             Case{"Microsoft Corporation", "1.1.0", "", Vendor::LIT_MICROSOFT, false, false, false,
                  false},
         }) {
        SCOPED_TRACE(c.vendor);
        const LitGLSupport support = LitGLSupport::Of({c.vendor, "", c.version, c.extensions, {}});
        EXPECT_EQ(c.expectedVendor, support.m_vendor);
        EXPECT_EQ(c.frameBuffers, support.m_bFrameBuffers);
        EXPECT_EQ(c.rectangles, support.m_bRectangleTextures);
        EXPECT_EQ(c.multisample, support.m_bMultisample);
        EXPECT_EQ(c.shaders, support.m_bShaders);
    }
}

TEST_F(LitRCTest, NestsInOtherContexts) {
    const LitRef<CLitRC> other = LitMake<CLitRC>(nullptr);
    ASSERT_TRUE(other->MakeCurrent());
    EXPECT_FALSE(m_rc->IsCurrent());
    // Binding now would act on the other context, so the push has to be refused.
    EXPECT_FALSE(m_rc->PushFrameBuffer(&GetBuffer(LIT_BUFFER_SCENE), LIT_ATTACH_COLOR));
    {
        const LitCurrentRC inner(m_rc.get());
        EXPECT_TRUE(inner && m_rc->IsCurrent());
    }
    EXPECT_TRUE(other->IsCurrent());
    // Undoes the MakeCurrent above, so that the fixture's context is current again when TearDown
    // asks for errors.
    other->RestoreCurrent();
    EXPECT_TRUE(m_rc->IsCurrent());
}

TEST_F(LitRCTest, PoppingReturnsToTheTargetBelow) {
    CLitGLFrameBuffer& scene = GetBuffer(LIT_BUFFER_SCENE);
    CLitGLFrameBuffer& saved = GetBuffer(LIT_BUFFER_SAVED);
    // Nothing has been pushed yet, so this pop must leave the stack usable for the pushes that
    // follow.
    m_rc->PopFrameBuffer();
    EXPECT_FALSE(m_rc->PushFrameBuffer(&scene, LIT_ATTACH_COLOR)) << "has no size yet";
    ASSERT_TRUE(scene.Create(60, 40, LIT_ATTACH_COLOR, 4));
    ASSERT_TRUE(saved.Create(60, 40, LIT_ATTACH_COLOR | LIT_ATTACH_NORMALS));

    m_rc->PushWindow();
    EXPECT_TRUE(m_rc->IsWindowTarget());
    ASSERT_TRUE(m_rc->PushFrameBuffer(&scene, LIT_ATTACH_COLOR));
    ASSERT_TRUE(m_rc->PushFrameBuffer(&saved, LIT_ATTACH_NORMALS));
    EXPECT_EQ(&saved, m_rc->GetTopFrameBuffer());
    Clear(GREEN);
    // A refused push must leave the stack as it was, with the saved buffer still on top, so the
    // next Clear goes to its normals again. Otherwise each pop below would uncover the wrong
    // target: first the scene, which turns red, then the window, then nothing.
    EXPECT_FALSE(m_rc->PushFrameBuffer(&scene, LIT_ATTACH_NORMALS)) << "the scene has none";
    Clear(GREEN);
    m_rc->PopFrameBuffer();
    Clear(RED);
    m_rc->PopFrameBuffer();
    m_rc->PopFrameBuffer();

    EXPECT_EQ(RED, GetPixel(scene, 1, 1));
    // Only the normals of this buffer were a target, so its colour still holds the zeros it was
    // created with.
    EXPECT_EQ((Pixel{}), GetPixel(saved, 1, 1));
    EXPECT_EQ(255, saved.ReadPixels(LIT_ATTACH_NORMALS, 4)[1]);
}

TEST(LitRCWindowTest, ShowsPicturesInItsWindow) {
    QWindow window;
    window.resize(60, 40);
    const LitRef<CLitRC> rc = LitMake<CLitRC>(&window);
    window.show();
    rc->Resize({60, 40});
    const LitCurrentRC current(rc.get());
    ASSERT_TRUE(current);
    CLitGLFrameBuffer& scene = *rc->GetFrameBuffer(LIT_BUFFER_SCENE);
    ASSERT_TRUE(scene.Create(60, 40, LIT_ATTACH_COLOR | LIT_ATTACH_DEPTH_STENCIL, 4));
    ASSERT_TRUE(rc->PushFrameBuffer(&scene, LIT_ATTACH_COLOR));
    glClearColor(0, 1, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    // Swapping while a frame buffer is the target must disturb neither its picture nor the stack,
    // as the copy below relies on both.
    rc->SwapBuffers();
    rc->PopFrameBuffer();
    // A null target stands for the window. The pixel is read before the next swap, because the
    // back buffer's content is undefined after one.
    scene.CopyColorTo(nullptr);
    std::array<std::uint8_t, 3> pixel{};
    glReadPixels(30, 20, 1, 1, GL_RGB, GL_UNSIGNED_BYTE, pixel.data());
    EXPECT_EQ((std::array<std::uint8_t, 3>{0, 255, 0}), pixel);
    rc->SwapBuffers();
    EXPECT_EQ(GLenum(GL_NO_ERROR), glGetError());
}

TEST(LitRCWindowTest, FillsItsWindowAtOnceWhenThatHasGrown) {
    QWindow window;
    window.resize(60, 40);
    const LitRef<CLitRC> rc = LitMake<CLitRC>(&window);
    // First while it is hidden, then after work that showed nothing.
    for (const QSize size : {QSize(200, 100), QSize(300, 200)}) {
        window.resize(size);
        window.show();
        // Events are handled for at least 300 ms and then for as long as the window is not yet
        // exposed.
        const QDeadlineTimer settled(300);
        while (!settled.hasExpired() || !window.isExposed())
            QCoreApplication::processEvents();
        // There is no call of Resize here, so making the context current has to be enough to take
        // up the new size. The pixel read is the one in the farthest corner, (199, 99) and then
        // (299, 199), both outside of the first 60 by 40.
        const LitCurrentRC current(rc.get());
        glClearColor(0, 1, 0, 1);
        glClear(GL_COLOR_BUFFER_BIT);
        std::uint8_t green = 0;
        glReadPixels(size.width() - 1, size.height() - 1, 1, 1, GL_GREEN, GL_UNSIGNED_BYTE, &green);
        EXPECT_EQ(255, green) << size.width();
    }
}

TEST(LitRCWindowTest, KeepsItsSecondBufferWhenTheDriverLacksSamples) {
    QWindow window;
    // A request for more samples than the driver has must still give a context, and one with two
    // buffers.
    const auto context = platform::GlContext::forWindow(window, {.samples = 64});
    // Declared after the context, so it is destroyed first, while the context still exists.
    const platform::GlCurrent current(context.get());
    ASSERT_TRUE(current);
    GLboolean twoBuffers = GL_FALSE;
    glGetBooleanv(GL_DOUBLEBUFFER, &twoBuffers);
    EXPECT_TRUE(twoBuffers);
}

TEST(LitRCWindowTest, DrawsInTheWindowWithoutFrameBuffers) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    // The context takes this preference when it is made, and stays without frame buffers after the
    // switch back. The preferences are one instance shared by all tests, so they are restored
    // before an assertion could end this one early.
    preferences.SetHardwareSupportAdvanced(false);
    QWindow window;
    window.resize(60, 40);
    const LitRef<CLitRC> rc = LitMake<CLitRC>(&window);
    preferences.SetHardwareSupportAdvanced(true);
    window.show();
    rc->Resize({60, 40});
    EXPECT_FALSE(rc->UsesFrameBuffers());
    EXPECT_FALSE(rc->GetFrameBuffer(LIT_BUFFER_SCENE));

    const LitCurrentRC current(rc.get());
    ASSERT_TRUE(current);
    const auto clear = [](float red, float green) {
        glClearColor(red, green, 0, 1);
        glClear(GL_COLOR_BUFFER_BIT);
    };
    const auto getGreen = [] {
        std::uint8_t green = 0;
        glReadPixels(59, 39, 1, 1, GL_GREEN, GL_UNSIGNED_BYTE, &green);
        return int(green);
    };
    EXPECT_FALSE(rc->RestoreImage()) << "nothing saved yet";
    clear(0, 1);
    rc->SaveImage();
    // Puts the green picture aside, so that the next save does not overwrite it. The red one is
    // then restored first, with a green of 0, and after the pop the green one returns with 255.
    rc->PushSavedImage();
    clear(1, 0);
    rc->SaveImage();
    EXPECT_TRUE(rc->RestoreImage());
    EXPECT_EQ(0, getGreen());
    rc->PopSavedImage();
    EXPECT_TRUE(rc->RestoreImage());
    EXPECT_EQ(255, getGreen());
    rc->SwapBuffers();
    // The saved picture is 60 wide and the window now 50, so restoring must be refused instead of
    // drawing a picture that does not fit.
    rc->Resize({50, 40});
    EXPECT_FALSE(rc->RestoreImage()) << "the picture has another size";
    EXPECT_EQ(GLenum(GL_NO_ERROR), glGetError());
}

} // namespace
