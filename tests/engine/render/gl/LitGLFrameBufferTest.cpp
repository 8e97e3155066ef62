/*
 * Draws into the off-screen buffers of a render context, reads them back and compares colours,
 * normals and depths with what was drawn. A buffer needs a successful Create before it can be
 * pushed on the context, and the OpenGL calls between push and pop land in it. Several tests
 * repeat their steps with 0 and 4 samples, so that plain buffers and those whose samples must be
 * averaged before reading meet the same expectations. Samples, scissor box and matrices are state
 * that outlives a single step, so the tests set or undo them between rounds.
 */
#include "tests/engine/render/RenderContextFixture.h"

#include "engine/render/gl/LitShaderManager.h"
#include "engine/render/images/LitBufferColor.h"

#include <set>

namespace {

class LitGLFrameBufferTest : public RenderContextFixture {
protected:
    static constexpr std::uint32_t ALL =
        LIT_ATTACH_DEPTH_STENCIL | LIT_ATTACH_COLOR | LIT_ATTACH_NORMALS | LIT_ATTACH_DEPTH_COLOR;

    /// Over the pixels from the lower left corner to a slanted edge.
    static void DrawSlantedTriangle(float depth = 0) {
        // The slanted edge runs from the lower right corner to the upper left one. The coordinates
        // span -1 to 1, so the shape fills half of the viewport only while both matrices are the
        // identity.
        glBegin(GL_TRIANGLES);
        glVertex3f(-1, -1, depth);
        glVertex3f(1, -1, depth);
        glVertex3f(-1, 1, depth);
        glEnd();
    }
    /// Colours along the edge that belong to neither side.
    static int CountBlends(CLitGLFrameBuffer& buffer) {
        // Only the red byte of each pixel matters, as the drawings compared here are red on black.
        // Reds of 0, 64, 128, 191 and 255 would give a set of five and so three blends. Taking
        // away 2 presumes that both pure colours occur in the picture.
        const auto pixels = buffer.ReadPixels(LIT_ATTACH_COLOR, 4);
        std::set<std::uint8_t> reds;
        for (std::size_t i = 0; i < pixels.size(); i += 4)
            reds.insert(pixels[i]);
        return int(reds.size()) - 2;
    }
};

TEST_F(LitGLFrameBufferTest, TakesOnlySizesThatTheDriverHas) {
    CLitGLFrameBuffer& scene = GetBuffer(LIT_BUFFER_SCENE);
    ASSERT_TRUE(scene.Create(60, 40, ALL));
    Paint(scene, LIT_ATTACH_COLOR, RED);
    const int most = m_rc->GetMaxFrameBufferSize();
    // A size above the limit, an empty side and an empty set of attachments must each be refused
    // without giving up the buffer that exists. The last Create repeats the size and attachments
    // of the first, so it must keep the red picture rather than start a new one.
    EXPECT_FALSE(scene.Create(most + 1, 40, ALL));
    EXPECT_FALSE(scene.Create(0, 40, ALL));
    EXPECT_FALSE(scene.Create(60, 40, 0));
    EXPECT_TRUE(scene.Create(60, 40, ALL));
    EXPECT_EQ(RED, GetPixel(scene, 3, 3)) << "the old picture is still there";
}

TEST_F(LitGLFrameBufferTest, SmoothsEdgesWhereTheDriverHasSamples) {
    CLitGLFrameBuffer& scene = GetBuffer(LIT_BUFFER_SCENE);
    // Create has to succeed even with 1000 samples, so the number is a wish and not a demand. What
    // the driver granted is asked of IsMultisampled below, which then picks the expectation.
    for (const int samples : {0, 2, 4, 1000}) {
        SCOPED_TRACE(samples);
        ASSERT_TRUE(scene.Create(60, 40, ALL, samples));
        ASSERT_TRUE(m_rc->PushFrameBuffer(&scene, LIT_ATTACH_COLOR));
        glViewport(0, 0, 60, 40);
        Clear(BLACK);
        glColor3f(1, 0, 0);
        DrawSlantedTriangle();
        m_rc->PopFrameBuffer();
        // Row 38 from the top is the second from the bottom, so this point is well inside the
        // triangle, while column 58 of row 1 lies near the opposite corner, beyond the edge.
        EXPECT_EQ(RED, GetPixel(scene, 1, 38));
        EXPECT_EQ(BLACK, GetPixel(scene, 58, 1));
        if (scene.IsMultisampled())
            EXPECT_GE(CountBlends(scene), 2);
        else
            EXPECT_EQ(0, CountBlends(scene));
    }
}

// Reading a buffer with samples has to average them first, even while the caller is drawing to
// that buffer. The test sets state that would spoil an ordinary draw and expects the read neither
// to suffer from it nor to change the program in use.
TEST_F(LitGLFrameBufferTest, AveragesSamplesInTheMidstOfAPass) {
    CLitGLFrameBuffer& scene = GetBuffer(LIT_BUFFER_SCENE);
    ASSERT_TRUE(scene.Create(60, 40, ALL, 4));
    Paint(scene, LIT_ATTACH_COLOR, RED);
    CLitShaderProgram* const program = m_rc->GetShaderManager().GetProgram(LIT_PROGRAM_GLOW);
    ASSERT_TRUE(program);
    ASSERT_TRUE(m_rc->PushFrameBuffer(&scene, LIT_ATTACH_COLOR));
    // Keeps the viewport, masks and tests set below from leaking into later work. The program in
    // use is not part of the attribute stack, so it is ended separately.
    glPushAttrib(GL_ALL_ATTRIB_BITS);
    glViewport(0, 0, 7, 7);
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    glDepthFunc(GL_NEVER);
    for (const GLenum test : {GL_DEPTH_TEST, GL_BLEND, GL_CULL_FACE, GL_SCISSOR_TEST})
        glEnable(test);
    glCullFace(GL_FRONT_AND_BACK);
    glScissor(0, 0, 1, 1);
    program->Begin();
    GLint used = 0, usedAfter = 0;
    glGetIntegerv(GL_CURRENT_PROGRAM, &used);
    // This pixel lies outside of both the 7 by 7 viewport and the scissor box of one pixel.
    // Averaging that obeyed either, or the closed colour mask, could not deliver its red.
    EXPECT_EQ(RED, GetPixel(scene, 50, 30));
    glGetIntegerv(GL_CURRENT_PROGRAM, &usedAfter);
    EXPECT_EQ(used, usedAfter);
    program->End();
    glPopAttrib();
    m_rc->PopFrameBuffer();
}

TEST_F(LitGLFrameBufferTest, EachAttachmentKeepsWhatWasDrawnToIt) {
    CLitGLFrameBuffer& scene = GetBuffer(LIT_BUFFER_SCENE);
    for (const int samples : {0, 4}) {
        SCOPED_TRACE(samples);
        ASSERT_TRUE(scene.Create(60, 40, ALL, samples));
        Paint(scene, LIT_ATTACH_COLOR, RED);
        Paint(scene, LIT_ATTACH_NORMALS, GREEN);
        // One call covers all attachments here, after two passes that each drew to a different
        // one.
        scene.Resolve(ALL);
        const auto colors = scene.ReadPixels(LIT_ATTACH_COLOR, 4);
        const auto normals = scene.ReadPixels(LIT_ATTACH_NORMALS, 3);
        const auto depths = scene.ReadPixels(LIT_ATTACH_DEPTH_COLOR, 4);
        // The sizes are exact products, so rows follow each other without padding, with four bytes
        // per pixel for colours and three for normals.
        ASSERT_EQ(60u * 40 * 4, colors.size());
        ASSERT_EQ(60u * 40 * 3, normals.size());
        EXPECT_EQ(RED, (Pixel{colors[0], colors[1], colors[2], colors[3]}));
        EXPECT_EQ((std::vector<std::uint8_t>{0, 255, 0}),
                  std::vector(normals.begin(), normals.begin() + 3));
        EXPECT_EQ(0, *std::max_element(depths.begin(), depths.end())) << "clear until drawn to";
    }
}

TEST_F(LitGLFrameBufferTest, KnowsTheDepthOfAPixel) {
    CLitGLFrameBuffer& scene = GetBuffer(LIT_BUFFER_SCENE);
    // A buffer without a size answers with the middle of the depth range instead of failing, the
    // same answer as for a point outside further down.
    EXPECT_EQ(0.5f, scene.ReadDepthAt(1, 1)) << "not made yet";
    for (const int samples : {0, 4}) {
        SCOPED_TRACE(samples);
        ASSERT_TRUE(scene.Create(60, 40, ALL, samples));
        ASSERT_TRUE(m_rc->PushFrameBuffer(&scene, LIT_ATTACH_COLOR));
        glViewport(0, 0, 60, 40);
        // OpenGL writes no depth while the depth test is off, so the triangle would leave the
        // cleared 1 everywhere without this.
        glEnable(GL_DEPTH_TEST);
        // what the scene's drawing leaves on must not cut what is read
        glScissor(0, 0, 1, 1);
        Clear(BLACK);
        // With identity matrices and the default depth range, z = -0.5 becomes (-0.5 + 1) / 2 =
        // 0.25 in the buffer. Pixels beyond the edge keep the 1 of the clear.
        DrawSlantedTriangle(-0.5f);
        // Turned on only after drawing, so the box of one pixel meets the reads alone.
        glEnable(GL_SCISSOR_TEST);
        m_rc->PopFrameBuffer();
        EXPECT_NEAR(0.25f, m_rc->ReadDepthAt(2, 2), 1e-4);
        EXPECT_EQ(1, m_rc->ReadDepthAt(58, 38));
        // Columns run from 0 to 59, so 60 is the first one outside.
        EXPECT_EQ(0.5f, m_rc->ReadDepthAt(60, 2)) << "outside";
        const std::vector<float> all = scene.ReadDepthBuffer();
        ASSERT_EQ(60u * 40, all.size());
        EXPECT_NEAR(0.25f, all.front(), 1e-4);
        EXPECT_EQ(1, all.back());
        // glClear obeys the scissor box, so leaving this on could cut the clear of the next round
        // to one pixel.
        glDisable(GL_SCISSOR_TEST);
    }
}

TEST_F(LitGLFrameBufferTest, CopiesAndDrawsPicturesUpright) {
    CLitGLFrameBuffer& scene = GetBuffer(LIT_BUFFER_SCENE);
    CLitGLFrameBuffer& saved = GetBuffer(LIT_BUFFER_SAVED);
    // 64 by 32: sizes that are powers of two are read by the pixel as well
    for (const auto& [width, height] : {std::pair{60, 40}, std::pair{64, 32}})
        for (const int samples : {0, 4}) {
            SCOPED_TRACE(testing::Message() << width << "x" << height << ", " << samples);
            ASSERT_TRUE(scene.Create(width, height, ALL, samples));
            ASSERT_TRUE(saved.Create(width, height, ALL));
            ASSERT_TRUE(m_rc->PushFrameBuffer(&scene, LIT_ATTACH_COLOR));
            glViewport(0, 0, width, height);
            Clear(RED);
            glColor3f(0, 1, 0);
            DrawSlantedTriangle();
            m_rc->PopFrameBuffer();

            // The target has no samples of its own, so for a scene with 4 samples the copy has to
            // deliver averaged colours.
            scene.CopyColorTo(&saved);
            EXPECT_EQ(GREEN, GetPixel(saved, 2, height - 3));
            EXPECT_EQ(RED, GetPixel(saved, width - 3, 2));

            // Wipes out the copy, so that the checks at the end can pass only through what
            // DrawFullScreen draws.
            Paint(saved, LIT_ATTACH_COLOR, BLACK);
            ASSERT_TRUE(m_rc->PushFrameBuffer(&saved, LIT_ATTACH_COLOR));
            glMatrixMode(GL_PROJECTION);
            glLoadIdentity();
            // Maps one unit to one pixel with y running downwards, the space in which the picture
            // is drawn. The last colour set above is green, so a picture multiplied by it would
            // show black where red is expected.
            glOrtho(0, width, height, 0, -1, 1);
            scene.DrawFullScreen();
            // The next round draws its triangle in coordinates from -1 to 1 and needs the identity
            // back.
            glLoadIdentity();
            glMatrixMode(GL_MODELVIEW);
            m_rc->PopFrameBuffer();
            EXPECT_EQ(GREEN, GetPixel(saved, 2, height - 3));
            EXPECT_EQ(RED, GetPixel(saved, width - 3, 2));
        }
}

TEST_F(LitGLFrameBufferTest, FiltersAnAttachmentInPlace) {
    CLitGLFrameBuffer& saved = GetBuffer(LIT_BUFFER_SAVED);
    ASSERT_TRUE(saved.Create(60, 40, ALL));
    ASSERT_TRUE(m_rc->PushFrameBuffer(&saved, LIT_ATTACH_NORMALS));
    glViewport(0, 0, 60, 40);
    Clear({0, 0, 0, 0});
    glColor3f(1, 0, 0);
    // Covers x from -1 to 0, which is columns 0 to 29 of 60. Column 30 is therefore the first
    // outside, where the filter has to answer with 255, while columns 10 and 50 have even
    // surroundings and give 0.
    glRectf(-1, -1, 0, 1);
    m_rc->PopFrameBuffer();
    saved.ApplyFilter(m_rc->GetShaderManager().GetProgram(LIT_PROGRAM_EDGE_DETECT),
                      LIT_ATTACH_NORMALS);
    const auto pixels = saved.ReadPixels(LIT_ATTACH_NORMALS, 4);
    const auto getRed = [&](int x, int y) { return pixels[std::size_t(y * 60 + x) * 4]; };
    EXPECT_EQ(0, getRed(10, 20));
    EXPECT_EQ(255, getRed(30, 20)) << "just outside of the red half";
    EXPECT_EQ(0, getRed(50, 20));
    // The filter cannot read and write one texture at once, so its result goes to a second one
    // that then takes the place of the first. Swapping again brings back the unfiltered picture,
    // whose first pixel is red.
    saved.SwapWithSpare(LIT_ATTACH_NORMALS);
    EXPECT_EQ(255, saved.ReadPixels(LIT_ATTACH_NORMALS, 4)[0]) << "the spare keeps what was there";
}

TEST_F(LitGLFrameBufferTest, ReadsPicturesBlueFirstAndBottomUp) {
    CLitGLFrameBuffer& scene = GetBuffer(LIT_BUFFER_SCENE);
    // At three bytes per pixel, a row of 61 takes 183 bytes, which is no multiple of four, so any
    // disagreement about row padding would shift the colours.
    ASSERT_TRUE(scene.Create(61, 40, ALL, 4));
    ASSERT_TRUE(m_rc->PushFrameBuffer(&scene, LIT_ATTACH_COLOR));
    glViewport(0, 0, 61, 40);
    Clear(BLACK);
    glColor3f(1, 0, 0);
    glRectf(-1, -1, 1, 0);
    m_rc->PopFrameBuffer();
    CLitBufferColor picture;
    ASSERT_TRUE(scene.ReadColor(picture));
    EXPECT_EQ(QSize(61, 40), picture.GetSize());
    // Row 3 counts from the bottom and lies in the red lower half, with red in the third byte. In
    // the image, the same row is 39 - 3 = 36.
    EXPECT_EQ(255, picture.GetPixel(60, 3)[2]);
    EXPECT_EQ(0, picture.GetPixel(60, 3)[0]);
    EXPECT_EQ(0, picture.GetPixel(60, 36)[2]);
    EXPECT_EQ(qRgb(255, 0, 0), picture.ToImage().pixel(60, 36)) << "images count from the top";
}

TEST_F(LitGLFrameBufferTest, ProgramsWriteNormalsOnlyWhileTheyAreAttached) {
    CLitGLFrameBuffer& scene = GetBuffer(LIT_BUFFER_SCENE);
    ASSERT_TRUE(scene.Create(60, 40, ALL, 4));
    CLitShaderProgram* const program =
        m_rc->GetShaderManager().GetLightingProgram(LIT_LIGHTING_NORMALS);
    ASSERT_TRUE(program);
    ASSERT_TRUE(m_rc->PushFrameBuffer(&scene, LIT_ATTACH_COLOR));
    glViewport(0, 0, 60, 40);
    glNormal3f(0, 0, 1);
    program->Begin();
    // Only between attaching and detaching may the program's second output reach the normals. The
    // rectangle after it is drawn with the same program and must leave no trace there.
    scene.AttachDeferredTargets();
    DrawSlantedTriangle();
    scene.DetachDeferredTargets();
    glRectf(0.5f, 0.5f, 1, 1);
    program->End();
    m_rc->PopFrameBuffer();
    // A normal's parts go from -1..1 to 0..255, so (0, 0, 1) is stored as 128, 128, 255. The index
    // size() - 2 is the blue of the last pixel, where a written z would show.
    const auto normals = scene.ReadPixels(LIT_ATTACH_NORMALS, 4);
    EXPECT_EQ((std::vector<std::uint8_t>{128, 128, 255, 255}),
              std::vector(normals.begin(), normals.begin() + 4));
    EXPECT_EQ(0, normals[normals.size() - 2]);
}

} // namespace
