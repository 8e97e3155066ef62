/*
 * Draws the depth of the shadow casters as the renderer's first light sees them into a frame
 * buffer, and offers it as a texture that compares depths. Update gets the light's view from
 * GetLightView, builds the matrix that leads into the map, and draws only if the fingerprint of
 * casters, size and matrix isn't the one drawn last. Bind puts the texture and the matrix on a
 * texture unit. The matrix depends on the camera, so Update has to run before Bind even when the
 * depth itself can stay.
 */
#include "engine/passes/effects/LitShadowMap.h"

#include "engine/passes/effects/LitPlainGLState.h"
#include "engine/passes/effects/LitShadowCasters.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "sgl/draw/sglEntryPoints.h"
#include "sgl/nodes/sglLight.h"
#include "sgl/nodes/sglTransform.h"

#include <algorithm>
#include <array>
#include <cmath>

#include <GL/gl.h>

namespace {

/// Outside of the map everything is lit.
void SetUpShadowTexture(std::uint32_t texture) {
    // Border texels hold depth 1, which no coordinate within 0..1 exceeds, so the comparison below
    // passes there.
    constexpr float farthest[] = {1, 1, 1, 1};
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexParameterfv(GL_TEXTURE_2D, GL_TEXTURE_BORDER_COLOR, farthest);
    // A lookup gives the result of the comparison, not the depth: 1 where the coordinate is at
    // most the stored depth. With linear filtering it is a mix of the neighbouring results.
    constexpr std::pair<GLenum, GLint> PARAMETERS[] = {
        {GL_TEXTURE_WRAP_S, GL_CLAMP_TO_BORDER},
        {GL_TEXTURE_WRAP_T, GL_CLAMP_TO_BORDER},
        {GL_TEXTURE_MIN_FILTER, GL_LINEAR},
        {GL_TEXTURE_MAG_FILTER, GL_LINEAR},
        {GL_TEXTURE_COMPARE_MODE, GL_COMPARE_R_TO_TEXTURE},
        {GL_TEXTURE_COMPARE_FUNC, GL_LEQUAL}};
    for (const auto& [name, value] : PARAMETERS)
        glTexParameteri(GL_TEXTURE_2D, name, value);
}

} // namespace

std::optional<LitShadowMap::LightView> LitShadowMap::GetLightView(const sglLight& light,
                                                                  const CLitBBox& box) const {
    const CLitCamera& camera = *m_renderer.GetCamera();
    // A light that hangs directly below the camera's node has its position and direction in the
    // camera's coordinates, any other in those of the scene.
    const bool turnsWithViewer = light.getNumParents() && light.getParent(0) == &camera.GetNode();
    const CLitFrame space = turnsWithViewer ? camera.GetFrame() : CLitFrame();
    // The sphere around the box, with 1 % to spare, fits the view from any direction. The negated
    // test also refuses a radius that isn't a number.
    const float radius = 1.01f * box.GetDiagonal() / 2;
    if (!(radius > 0)) return {};
    CLitFrame place;
    LightView view;
    sglMatrixf& projection = view.m_projection;
    if (const auto* const spot = dynamic_cast<const sglSpotLight*>(&light)) {
        if (spot->getDirection().length() == 0 || !(spot->getCutoff() > 0)) return {};
        // A view looks along its negative z axis, so that axis is turned against the beam.
        place.SetFromOriginAndZAxis(space.PointToGlobal(spot->getPosition()),
                                    -space.VectorToGlobal(spot->getDirection()));
        const float depth = -place.PointToLocal(box.GetCenter()).z;
        // With the light inside the sphere the near plane would fall behind it: radius 10 at depth
        // 4 gives far 14 and near 0.1 instead of -6. Far doesn't exceed near when the sphere lies
        // behind the light.
        const float far = depth + radius, near = std::max(depth - radius, 0.01f * radius);
        if (far <= near) return {};
        // The tangent grows without bound towards a right angle, so the cutoff stops at 1.5
        // radians.
        projection[0] = projection[5] = 1 / std::tan(std::min(spot->getCutoff(), 1.5f));
        projection[10] = (far + near) / (near - far);
        projection[11] = -1;
        projection[14] = 2 * far * near / (near - far);
        projection[15] = 0;
    } else if (const auto* const sun = dynamic_cast<const sglDirectionalLight*>(&light)) {
        if (sun->getDirection().xyz().length() == 0) return {};
        place.SetFromOriginAndZAxis(box.GetCenter(),
                                    space.VectorToGlobal(sun->getDirection().xyz()));
        // The box's centre is the origin here, so the sphere fills -1..1 on all axes; what lies
        // farthest along the direction gets the nearest depth.
        projection[0] = projection[5] = 1 / radius;
        projection[10] = -1 / radius;
    } else {
        return {};
    }
    view.m_view = place.GetInverseMatrix();
    return view;
}

void LitShadowMap::Update() {
    CLitRC* const rc = m_renderer.GetRC();
    CLitGLFrameBuffer* const buffer = rc ? rc->GetFrameBuffer(LIT_BUFFER_SHADOW_MAP) : nullptr;
    if (!buffer || !m_renderer.GetCamera() || m_renderer.GetLights().empty()) return;
    const int side = CLitPreferences::GetBufferSize(
        CLitPreferences::GetInstance().GetHardwareSupportShadowBufferSize());
    const QSize size = side ? QSize(side, side) : rc->GetSize();
    const LitShadowCasters casters(m_renderer);
    const std::optional<LightView> light =
        GetLightView(*m_renderer.GetLights().front(), casters.GetBox());

    // From -1..1 to 0..1. Without a view everything lies at the map's nearest depth.
    constexpr sglMatrixf bias{{0.5f, 0, 0, 0, 0, 0.5f, 0, 0, 0, 0, 0.5f, 0, 0.5f, 0.5f, 0.5f, 1}};
    constexpr sglMatrixf nearest{{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1}};
    const sglMatrixf toMap = light ? bias * light->m_projection * light->m_view : nearest;
    // Set before the fingerprint is compared, because a camera that moves changes this matrix
    // while the map may stay valid.
    m_textureMatrix = toMap * m_renderer.GetCamera()->GetFrame().GetMatrix();

    std::array<float, 18> values{float(size.width()), float(size.height())};
    std::copy_n(toMap.data(), 16, values.begin() + 2);
    const std::size_t fingerprint = casters.GetFingerprint(values);
    // The fingerprint is stored only after the drawing below, so that a buffer that couldn't be
    // made or pushed is tried again next time.
    if (m_fingerprint == fingerprint ||
        !buffer->Create(size.width(), size.height(), LIT_ATTACH_DEPTH) ||
        !rc->PushFrameBuffer(buffer, LIT_ATTACH_DEPTH))
        return;
    {
        const LitPlainGLState state(size.width(), size.height());
        glEnable(GL_DEPTH_TEST);
        glDepthFunc(GL_LESS);
        glDepthMask(GL_TRUE);
        glClear(GL_DEPTH_BUFFER_BIT);
        // Soft shadows compare with the neighbouring texels too, which a slope must not reach.
        glEnable(GL_POLYGON_OFFSET_FILL);
        glPolygonOffset(4, 4);
        if (light) {
            glMatrixMode(GL_PROJECTION);
            glLoadMatrixf(light->m_projection.data());
            glMatrixMode(GL_MODELVIEW);
            glLoadMatrixf(light->m_view.data());
            casters.DrawSolid();
        }
        SetUpShadowTexture(buffer->GetTexture(LIT_ATTACH_DEPTH));
    }
    rc->PopFrameBuffer();
    m_fingerprint = fingerprint;
}

void LitShadowMap::Bind(int unit) const {
    const CLitGLFrameBuffer* const buffer =
        m_renderer.GetRC()->GetFrameBuffer(LIT_BUFFER_SHADOW_MAP);
    if (!buffer) return;
    sgl::glActiveTexture(GLenum(GL_TEXTURE0 + unit));
    glBindTexture(GL_TEXTURE_2D, buffer->GetTexture(LIT_ATTACH_DEPTH));
    glMatrixMode(GL_TEXTURE);
    glLoadMatrixf(m_textureMatrix.data());
    glMatrixMode(GL_MODELVIEW);
    sgl::glActiveTexture(GL_TEXTURE0);
}
