#pragma once

#include <cmath>
#include <cstdlib>
#include <memory>
#include <ostream>

#include <gtest/gtest.h>

#include <GL/gl.h>

#include "platform/GlContext.h"
#include "platform/GlTarget.h"

/// Bytes of red, green and blue, as `pixel` returns them.
struct GlPixel {
    int red = 0, green = 0, blue = 0;

    /// Each part differs by at most `tolerance`.
    bool near(const GlPixel& other, int tolerance = 3) const {
        return std::abs(red - other.red) <= tolerance &&
               std::abs(green - other.green) <= tolerance &&
               std::abs(blue - other.blue) <= tolerance;
    }
    bool operator==(const GlPixel&) const = default;
    friend std::ostream& operator<<(std::ostream& out, const GlPixel& pixel) {
        return out << "rgb(" << pixel.red << ", " << pixel.green << ", " << pixel.blue << ")";
    }
};

/// A test that draws: a fresh context is current (sharing the program's objects), with a black
/// frame buffer of 100 by 100 pixels bound and cleared, the driver's default state otherwise. GL
/// errors left behind fail the test.
class GlFixture : public ::testing::Test {
protected:
    static constexpr int kSize = 100;

    void SetUp() override {
        m_context = platform::GlContext::offscreen();
        ASSERT_TRUE(m_context && m_context->push()) << "no OpenGL context: is DISPLAY set?";
        m_target = platform::GlTarget::create(kSize, kSize);
        ASSERT_TRUE(m_target);
        m_target->push();
        glScissor(0, 0, kSize, kSize);
        clear();
    }

    void TearDown() override {
        if (!m_target) return;
        EXPECT_EQ(GLenum(GL_NO_ERROR), glGetError());
        m_target->pop();
        m_target.reset();
        platform::GlContext::pop();
    }

    /// Colour (parts 0 to 1), depth and stencil of the whole frame buffer.
    void clear(float red = 0, float green = 0, float blue = 0) {
        glPushAttrib(GL_ALL_ATTRIB_BITS);
        glDisable(GL_SCISSOR_TEST);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        glDepthMask(GL_TRUE);
        glClearDepth(1);
        glClearColor(red, green, blue, 1);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
        glPopAttrib();
    }

    /// Counted from the lower left corner.
    GlPixel pixel(int x, int y) const {
        const auto found = m_target->read()[std::size_t(y) * kSize + x];
        return {found[0], found[1], found[2]};
    }

    /// How many pixels differ from `background`.
    int drawnPixels(const GlPixel& background = {}) const {
        int count = 0;
        for (const auto& found : m_target->read())
            count += GlPixel{found[0], found[1], found[2]} != background;
        return count;
    }

    platform::GlContext& context() { return *m_context; }

private:
    std::unique_ptr<platform::GlContext> m_context;
    std::unique_ptr<platform::GlTarget> m_target;
};
