#pragma once

#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"

#include <gtest/gtest.h>

#include <GL/gl.h>

/// A render context without a window, current; errors of OpenGL left behind fail the test.
class RenderContextFixture : public ::testing::Test {
protected:
    using Pixel = std::array<std::uint8_t, 4>;
    static constexpr Pixel BLACK{0, 0, 0, 255};
    static constexpr Pixel RED{255, 0, 0, 255};
    static constexpr Pixel GREEN{0, 255, 0, 255};

    void SetUp() override {
        ASSERT_TRUE(m_rc->MakeCurrent()) << "no OpenGL context: is DISPLAY set?";
        ASSERT_TRUE(m_rc->UsesFrameBuffers());
        m_rc->Resize({60, 40});
    }
    void TearDown() override {
        EXPECT_EQ(GLenum(GL_NO_ERROR), glGetError());
        m_rc->RestoreCurrent();
    }

    CLitGLFrameBuffer& GetBuffer(LitFrameBufferSlot slot) { return *m_rc->GetFrameBuffer(slot); }

    static void Clear(const Pixel& color) {
        glClearColor(color[0] / 255.f, color[1] / 255.f, color[2] / 255.f, color[3] / 255.f);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    }
    /// Clears the attachment, of the samples if there are any.
    void Paint(CLitGLFrameBuffer& buffer, LitAttachment attachment, const Pixel& color) {
        ASSERT_TRUE(m_rc->PushFrameBuffer(&buffer, attachment));
        Clear(color);
        m_rc->PopFrameBuffer();
    }
    /// Of the colour; y counts from the top.
    static Pixel GetPixel(CLitGLFrameBuffer& buffer, int x, int y) {
        Pixel pixel{};
        EXPECT_TRUE(buffer.ReadPixelRGBA(x, y, pixel));
        return pixel;
    }

    LitRef<CLitRC> m_rc = LitMake<CLitRC>(nullptr);
};
