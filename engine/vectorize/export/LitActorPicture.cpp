/*
 * Draws each actor off screen in a flat colour that encodes a number, then reads the pixels back
 * to learn what is seen where. Render runs the steps in a fixed order: Draw paints the surfaces
 * and DrawCaps the caps, both taking their numbers from AddRegion, and Decode turns colours into
 * numbers and boxes. The number is the place in m_regions plus one, so that list must only grow
 * while drawing and stay as it is afterwards.
 */
#include "engine/vectorize/export/LitActorPicture.h"

#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/passes/overlays/LitOverlayPainter.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/gl/LitShaderManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"

#include <set>

#include <GL/gl.h>

namespace {

/// Fills the pixels that an odd number of the fan's triangles cover.
void FillSectionFan(const std::vector<sglVec3f>& fan) {
    // The outline may be concave, and its fan then covers places outside of it an even number of
    // times. The first pass always fails the stencil test and so writes no colour or depth, but
    // flips the bit at each cover. The second draws where the bit is 1 and clears it, whether or
    // not the depth test passes, which leaves the stencil at 0 for the next fan.
    const auto draw = [&] {
        glBegin(GL_TRIANGLES);
        for (const sglVec3f& corner : fan)
            glVertex3fv(corner.data());
        glEnd();
    };
    glStencilFunc(GL_NEVER, 0, 1);
    glStencilOp(GL_INVERT, GL_KEEP, GL_KEEP);
    draw();
    glStencilFunc(GL_EQUAL, 1, 1);
    glStencilOp(GL_KEEP, GL_ZERO, GL_ZERO);
    draw();
}

} // namespace

std::optional<LitActorPicture> LitActorPicture::Render(CLitViewport& viewport,
                                                       std::span<CLitActor* const> actors) {
    constexpr std::uint32_t ATTACHMENTS = LIT_ATTACH_COLOR | LIT_ATTACH_DEPTH_STENCIL;
    CLitRC* const rc = viewport.GetRenderContext();
    const LitCurrentRC current(rc);
    if (!current || !rc->UsesFrameBuffers() || !viewport.GetCamera()) return {};
    CLitRenderer& renderer = viewport.GetRenderer();
    CLitShaderProgram* const program = renderer.GetProgram(LIT_PROGRAM_PICKING);
    LitActorPicture picture;
    picture.m_size = viewport.GetSize();
    CLitGLFrameBuffer buffer(*rc);
    if (!program || !buffer.Create(picture.m_size.width(), picture.m_size.height(), ATTACHMENTS) ||
        !rc->PushFrameBuffer(&buffer, ATTACHMENTS))
        return {};
    picture.Draw(renderer, *program, actors);
    rc->PopFrameBuffer();
    const std::vector<std::uint8_t> pixels = buffer.ReadPixels(LIT_ATTACH_COLOR, 4);
    if (pixels.empty()) return {};
    picture.Decode(pixels);
    return picture;
}

// Leaves the program running with the colour set; the caller draws and then has to end it.
void LitActorPicture::AddRegion(const Region& region, CLitShaderProgram& program) {
    m_regions.push_back(region);
    // The lowest byte goes into red: region 300 is 1 * 256 + 44 and gives red 44, green 1 and blue
    // 0. Division by 255 makes each byte come back unchanged from a buffer of 8 bits per channel.
    const auto getByte = [&](int shift) { return float(m_regions.size() >> shift & 255) / 255; };
    program.Begin();
    program.SetUniform("vColor", getByte(0), getByte(8), getByte(16), 1);
}

void LitActorPicture::Draw(CLitRenderer& renderer, CLitShaderProgram& program,
                           std::span<CLitActor* const> actors) {
    // Arrows leave out the pass of the selection.
    const LitOverlayPainter painter(renderer, LIT_PASS_HIGHLIGHT);
    glPushAttrib(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
    // Clearing obeys the write masks, so they are set before it. The clear colour 0 is the number
    // of the background.
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glDepthMask(GL_TRUE);
    glStencilMask(1);
    glClearColor(0, 0, 0, 0);
    glClearStencil(0);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
    // Blending, dithering and smoothing would mix colours into numbers of other regions.
    for (const GLenum capability : {GL_BLEND, GL_DITHER, GL_CULL_FACE, GL_LINE_SMOOTH})
        glDisable(capability);
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LESS);
    for (CLitActor* const& actor : actors) {
        // An actor gets its region even if nothing of it is drawn, so the first regions match the
        // actors one by one.
        AddRegion({actor}, program);
        painter.DrawActors({&actor, 1}, {});
        program.End();
    }
    DrawCaps(renderer, program, actors);
    glPopAttrib();
}

void LitActorPicture::DrawCaps(CLitRenderer& renderer, CLitShaderProgram& program,
                               std::span<CLitActor* const> actors) {
    if (!renderer.IsSceneCut()) return;
    const std::set<CLitActor*> listed(actors.begin(), actors.end());
    const std::vector<LitIClipPlane*> planes = LitGetClipPlanes(*renderer.GetViewportManager());
    for (LitIClipPlane* const clip : planes) {
        auto* const plane = dynamic_cast<CLitCuttingPlane*>(clip);
        if (!plane || !plane->GetSettings().m_bCapping) continue;
        renderer.EnableCuttingClipPlanes(false);
        glDisable(GL_CULL_FACE);
        glEnable(GL_STENCIL_TEST);
        // The fans are given in the plane's own frame; the matrix is popped after its last
        // section.
        plane->GetLocalFrame().PushGLMatrix();
        for (const LitPartSection& section : plane->GetSections()) {
            const auto type = section.m_part->GetGeometryType();
            if (!listed.contains(section.m_part.get()) ||
                (type != LIT_GEOMETRY_SOLID && type != LIT_GEOMETRY_PIPE))
                continue;
            GLenum clipPlane = GL_CLIP_PLANE0;
            for (const LitIClipPlane* const other : planes) {
                // The cap lies in its own plane, where rounding could clip parts of it away, so
                // only the other planes may cut it. The counter moves on for each plane, as its
                // place in the list decides which clip plane of OpenGL it has.
                const bool cuts = other != clip && other->Cuts(*section.m_part);
                cuts ? glEnable(clipPlane) : glDisable(clipPlane);
                ++clipPlane;
            }
            AddRegion({section.m_part.get(), plane}, program);
            FillSectionFan(section.m_fan);
            program.End();
        }
        glPopMatrix();
    }
    CLitRenderer::DisableClipPlanes();
}

void LitActorPicture::Decode(const std::vector<std::uint8_t>& pixels) {
    const int width = m_size.width(), height = m_size.height();
    m_numbers.resize(std::size_t(width) * std::size_t(height));
    const std::uint8_t* pixel = pixels.data();
    // OpenGL delivers the bottom row first, so y runs downwards to 0 while the pixels are read in
    // sequence.
    for (int y = height - 1; y >= 0; --y)
        for (int x = 0; x < width; ++x, pixel += 4) {
            const auto number = std::uint32_t(pixel[0] | pixel[1] << 8 | pixel[2] << 16);
            // Pixels left out here keep the 0 that resize() gave them.
            if (!number || number > m_regions.size()) continue;
            m_numbers[std::size_t(y) * width + x] = number;
            m_regions[number - 1].m_box |= QRect(x, y, 1, 1);
        }
}

const LitActorPicture::Region* LitActorPicture::GetRegionAt(int x, int y) const {
    if (!QRect({}, m_size).contains(x, y)) return nullptr;
    const std::uint32_t number = m_numbers[std::size_t(y) * m_size.width() + x];
    return number ? &m_regions[number - 1] : nullptr;
}
