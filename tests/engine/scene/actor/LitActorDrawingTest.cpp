#include "tests/engine/scene/ActorFixture.h"

#include "engine/geometry/math/LitAxis.h"
#include "engine/viewport/LitDC.h"
#include "Fennix/property/LitPropNumerical.h"
#include "tests/support/GlFixture.h"

namespace {

/// A part with a triangle at each of two depths, seen from the front in a frame from -1 to 1.
class LitActorDrawingTest : public GlFixture, public ActorTools {
protected:
    void SetUp() override {
        GlFixture::SetUp();
        CreateScene();
        m_part = MakePart(MakeGeode({MakeTriangle(-0.5f), MakeTriangle(0.5f)}));
        glMatrixMode(GL_MODELVIEW);
        glLoadIdentity();
        glSelectBuffer(256, m_buffer);
    }

    // Only what lies within half a unit of the point is drawn.
    void LookAt(float x, float y) {
        glMatrixMode(GL_PROJECTION);
        glLoadIdentity();
        glOrtho(x - 0.01, x + 0.01, y - 0.01, y + 0.01, -1, 1);
        glMatrixMode(GL_MODELVIEW);
        m_ray = CLitAxis({x, y, 0}, {0, 0, -1});
    }
    double Pick() { return m_part->PickDepthInFrame(&m_dc, m_buffer, &m_ray); }
    void SetAlpha(std::uint8_t alpha) {
        const auto property = LitMake<CLitPropUChar>(u"Actor.Alpha");
        property->SetValue(alpha);
        m_part->SetAlpha(property.get());
    }

    LitRef<PlainPart> m_part;
    CLitDC m_dc;
    CLitAxis m_ray;
    GLuint m_buffer[256] = {};
};

TEST_F(LitActorDrawingTest, ThePointerMeetsTheNearestFace) {
    LookAt(0.2f, 0.2f);
    // The nearer triangle lies a quarter into the depth, of which 2 is the end.
    EXPECT_NEAR(Pick(), 0.5, 0.01);
    m_part->SetLocalFrame(At(5));
    EXPECT_EQ(Pick(), -1);
    LookAt(5.2f, 0.2f);
    EXPECT_NEAR(Pick(), 0.5, 0.01);
    EXPECT_TRUE(m_part->HitTestInFrame(&m_dc, &m_ray));
    LookAt(5.9f, 0.9f);
    EXPECT_EQ(Pick(), -1);
    EXPECT_FALSE(m_part->HitTestInFrame(&m_dc, &m_ray));
}

TEST_F(LitActorDrawingTest, WhatIsHardlySeenIsNotPicked) {
    LookAt(0.2f, 0.2f);
    SetAlpha(8);
    EXPECT_GT(Pick(), 0);
    SetAlpha(7);
    EXPECT_EQ(Pick(), -1);
    EXPECT_TRUE(m_part->HitTestInFrame(&m_dc, &m_ray)) << "a selection band";
    LookAt(0.9f, 0.9f);
    EXPECT_FALSE(m_part->HitTestInFrame(&m_dc, &m_ray)) << "a selection band beside it";
}

TEST_F(LitActorDrawingTest, DrawsItselfOutsideTheSceneUnlessLinesAreWanted) {
    LookAt(0.2f, 0.2f);
    m_part->Draw(&m_dc);
    EXPECT_GT(drawnPixels(), 0);
    clear();
    CLitDC::GetCurrent().SetMode(LitDrawMode::LIT_VECTORIZE);
    m_part->Draw(&m_dc);
    CLitDC::GetCurrent().SetMode(LitDrawMode::LIT_SCREEN);
    EXPECT_EQ(drawnPixels(), 0);
}

} // namespace
