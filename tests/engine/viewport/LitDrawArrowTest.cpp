/*
 * Draws an arrow in two styles into the fixture's picture and reads single pixels back. Draw
 * builds the arrow from a frame whose z axis points up in the picture, so the tests can tell from
 * a few points where head and shaft lie and what covers them.
 */
#include "engine/viewport/LitDrawArrow.h"

#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/viewport/LitDC.h"
#include "tests/support/GlFixture.h"

namespace {

class LitDrawArrowTest : public GlFixture {
protected:
    /// A red arrow that points up, with its origin in the middle.
    void Draw(CLitDrawArrow::ArrowStyle style) {
        CLitFrame frame;
        frame.SetFromXAndZAxes({}, {1, 0, 0}, {0, 1, 0});
        const auto arrow = LitMake<CLitDrawArrow>();
        arrow->m_fLength = 0.5f;
        arrow->m_fHeadLength = 0.3f;
        arrow->m_nStyle = style;
        arrow->SetLocalFrame(frame);
        arrow->SetMaterial(LitMake<CLitMaterial>(CLitColor(255, 0, 0)));
        LitValue<CLitDC> dc;
        arrow->Draw(&*dc);
    }
};

const GlPixel RED{255, 0, 0};
const GlPixel BLACK{0, 0, 0};

TEST_F(LitDrawArrowTest, PointsAlongItsAxis) {
    Draw(CLitDrawArrow::LIT_SOLID);
    EXPECT_EQ(pixel(58, 66), RED);   // the head opens upwards
    EXPECT_EQ(pixel(58, 55), BLACK); // and ends in the origin
    // Without this, the red of the solid arrow would still be there and could pass for the line
    // arrow.
    clear();
    Draw(CLitDrawArrow::LIT_LINE);
    EXPECT_EQ(pixel(58, 77), RED); // the head stands on the shaft
    EXPECT_EQ(pixel(58, 88), BLACK);
    EXPECT_EQ(pixel(50, 65), RED);
}

TEST_F(LitDrawArrowTest, LinesShineThroughEverything) {
    glEnable(GL_DEPTH_TEST);
    for (const auto style : {CLitDrawArrow::LIT_SOLID, CLitDrawArrow::LIT_LINE}) {
        clear();
        glColor3f(0, 0, 1);
        // The blue square fills the picture in front of the arrow. It hides the solid style, while
        // the line style must still show red.
        glBegin(GL_QUADS);
        for (const auto& [x, y] : {std::pair(-1, -1), {1, -1}, {1, 1}, {-1, 1}})
            glVertex3f(float(x), float(y), -0.9f);
        glEnd();
        Draw(style);
        EXPECT_EQ(pixel(50, 77), style == CLitDrawArrow::LIT_LINE ? RED : (GlPixel{0, 0, 255}));
        // The line style gets past the depth test, so drawing has to leave the depth function at
        // GL_LESS for whatever is drawn next.
        GLint function = 0;
        glGetIntegerv(GL_DEPTH_FUNC, &function);
        EXPECT_EQ(function, GL_LESS);
    }
}

} // namespace
