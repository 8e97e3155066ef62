/*
 * Makes a small blurred image of the scene's parts as seen from above the ground, and draws it as
 * one dark square on the ground plane. Update compares a fingerprint of parts, plane and softness
 * with that of the last image, and if they differ it places and sizes the square, has the casters
 * rendered, blurs the result and uploads it. Drawing uses whatever texture exists, with the place
 * and size stored when it was made, so these fields must change together with the texture.
 */
#include "engine/passes/effects/LitGroundShadow.h"

#include "engine/actors/ground/LitActorGround.h"
#include "engine/actors/ground/LitGroundPainter.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/passes/effects/LitShadowCasters.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/viewport/LitViewport.h"

#include <algorithm>
#include <array>
#include <cmath>

#include <GL/gl.h>

namespace {

// Assigning during static initialisation registers the maker; the variable exists only to run that
// assignment.
[[maybe_unused]] const bool s_bGroundShadowPlugged =
    (LitIGroundShadow::s_pMake = [](CLitRenderer& renderer) -> std::unique_ptr<LitIGroundShadow> {
        return std::make_unique<LitGroundShadow>(renderer);
    });

/// Pixels a side; the most are for wide scenes, whose shadows would be too soft to be seen.
/// @{
constexpr int GROUND_SHADOW_SIDE = 256, MOST_SHADOW_SIDE = 1024;
/// @}
/// Two box filters in a row come close to a Gaussian one.
constexpr int GROUND_SHADOW_BLURS = 2;
constexpr std::uint8_t GROUND_SHADOW_OPACITY = 130;

/// Averages each row over a window that slides along it, and returns the rows as columns.
std::vector<std::uint8_t> BlurRowsAndTranspose(const std::vector<std::uint8_t>& image, int side,
                                               int radius) {
    std::vector<std::uint8_t> blurred(image.size());
    for (int y = 0; y < side; ++y) {
        const std::uint8_t* const row = image.data() + y * side;
        int sum = 0;
        // Starts left of the row so that the window is filled before the first pixel is written.
        // Pixels outside count as 0 while the divisor stays, so edges fade. With radius 1, the row
        // 0 0 255 0 0 becomes 0 85 85 85 0.
        for (int x = -radius; x < side; ++x) {
            if (x + radius < side) sum += row[x + radius];
            if (x > radius) sum -= row[x - radius - 1];
            if (x >= 0) blurred[std::size_t(x * side + y)] = std::uint8_t(sum / (2 * radius + 1));
        }
    }
    return blurred;
}

} // namespace

CLitFrame LitGroundShadow::GetPlane() const {
    const CLitSceneManager* const scene = m_renderer.GetSceneManager();
    const CLitActorGround* const ground = scene ? scene->GetEnvironmentActor() : nullptr;
    if (!ground) return {};
    CLitFrame plane = ground->GetVerticalFrame();
    // The directions come from one frame of the ground, the origin from the other.
    plane.SetOrigin(ground->GetDiscFrame().GetOrigin());
    return plane;
}

int LitGroundShadow::GetSoftness() const {
    const CLitSceneManager* const scene = m_renderer.GetSceneManager();
    return int(std::clamp<std::uint32_t>(scene ? scene->GetGroundShadowPasses() : 1, 1, 32));
}

std::size_t LitGroundShadow::GetFingerprint(const LitShadowCasters& casters) const {
    // The softness and the 16 numbers of the plane's matrix, so that changing either makes the
    // image out of date.
    std::array<float, 17> values{float(GetSoftness())};
    std::copy_n(GetPlane().GetMatrix().data(), 16, values.begin() + 1);
    return casters.GetFingerprint(values);
}

bool LitGroundShadow::IsValid() const {
    return m_fingerprint && m_fingerprint == GetFingerprint(LitShadowCasters(m_renderer));
}

void LitGroundShadow::Update() {
    if (!m_renderer.IsGroundVisible()) return;
    const LitShadowCasters casters(m_renderer);
    const std::size_t fingerprint = GetFingerprint(casters);
    if (m_fingerprint == fingerprint) return;
    // An old image may stay for a while if making one takes long. Its fingerprint isn't updated,
    // so a later call tries again.
    if (m_nTexture && LitPassingFrame::LeavesOut(m_effort, m_made)) return;
    const auto start = std::chrono::steady_clock::now();
    // Released before the early returns below, so that an empty scene leaves no old shadow behind.
    ReleaseGroundShadowTexture();

    m_place = GetPlane();
    CLitBBox box = casters.GetBox();
    if (box.isEmpty()) return;
    box.Transform(m_place.GetInverseMatrix());
    // Moves the origin to the point of the ground plane below or above the middle of the box, so
    // the square is centred on the parts.
    m_place.SetOrigin(m_place.PointToGlobal({box.GetCenter().x, box.GetCenter().y, 0}));
    const float width = std::max(box.GetSize().x, box.GetSize().y);
    if (!(width > 0)) return;
    // In a wide scene, too, shadows are as soft as things are high.
    const float least = width / (2 * MOST_SHADOW_SIDE);
    const float flatness = std::max(width / (2 * std::max(box.GetSize().z, least)), 1.0f);
    // Width 100 and height 50 give flatness 1 and 256 pixels; height 10 gives flatness 5 and,
    // capped, 1024 pixels. With softness 4 the radius is 4 in the first case and 3 in the second.
    m_nSide = std::min(int(GROUND_SHADOW_SIDE * flatness), MOST_SHADOW_SIDE);
    const float finer = float(m_nSide) / GROUND_SHADOW_SIDE;
    const int radius = std::max(int(std::lround(float(GetSoftness()) * finer / flatness)), 1);
    // With room for the blur, and a clear pixel beyond it.
    const int margin = GROUND_SHADOW_BLURS * radius + 1;
    // Enlarges the square so that the box itself fills only what the margins leave: width 100 at
    // 256 pixels with a margin of 9 gives about 53.8. The radius never exceeds 32, so the divisor
    // stays at 126 or more.
    m_fHalfSize = width / 2 * float(m_nSide) / float(m_nSide - 2 * margin);

    std::vector<std::uint8_t> image = MakeImage(casters);
    // Each call blurs one direction and swaps the axes, so four calls blur both directions twice
    // and leave the image the right way round.
    for (int pass = 0; pass < 2 * GROUND_SHADOW_BLURS; ++pass)
        image = BlurRowsAndTranspose(image, m_nSide, radius);
    Upload(image);
    m_fingerprint = fingerprint;
    m_made = std::chrono::steady_clock::now();
    m_effort = m_made - start;
}

std::vector<std::uint8_t> LitGroundShadow::MakeImage(const LitShadowCasters& casters) const {
    const float middle = float(m_nSide) / 2, scale = middle / m_fHalfSize;
    sglMatrixf toPixels = sglMatrixf::translation({middle, middle, 0});
    toPixels[0] = toPixels[5] = scale;
    // What lies under the ground throws no shadow; what lies on it does, in spite of rounding.
    const sglVec3f up = m_place.GetZAxis().normalized();
    // The tolerance grows with the size of the coordinates, as rounding errors do: a reach of 1000
    // lets parts lie 0.1 below the ground.
    const float reach = (casters.GetBox().GetCenter() - m_place.GetOrigin()).length() +
                        casters.GetBox().GetDiagonal();
    return LitMakeShadowImage(
        m_nSide,
        casters.ListSurfaces(toPixels * m_place.GetInverseMatrix(),
                             {up.x, up.y, up.z, reach * 1e-4f - up.dot(m_place.GetOrigin())}));
}

void LitGroundShadow::Upload(const std::vector<std::uint8_t>& image) {
    glPushAttrib(GL_TEXTURE_BIT);
    glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
    // Rows are tightly packed bytes, and a side such as 513 isn't a multiple of the default
    // alignment of 4.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    glGenTextures(1, &m_nTexture);
    glBindTexture(GL_TEXTURE_2D, m_nTexture);
    // There are no mipmaps, which the default minifying filter would need.
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTexParameteri(GL_TEXTURE_2D, filter, GL_LINEAR);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_ALPHA, m_nSide, m_nSide, 0, GL_ALPHA, GL_UNSIGNED_BYTE,
                 image.data());
    glPopClientAttrib();
    glPopAttrib();
}

void LitGroundShadow::ReleaseGroundShadowTexture() {
    if (m_nTexture) glDeleteTextures(1, &m_nTexture);
    m_nTexture = 0;
    m_fingerprint.reset();
}

void LitGroundShadow::DrawGroundShadow() {
    // The projection is set up last, so every early return leaves the matrix stacks as they were,
    // and the pops at the end have their match.
    if (!m_nTexture || !m_renderer.IsGroundVisible() || !m_renderer.SetupCameraProjection()) return;
    m_place.PushGLMatrix();
    {
        const LitGroundLayer layer(LitGroundLayer::BEHIND_SCENE);
        glEnable(GL_CULL_FACE);
        glEnable(GL_TEXTURE_2D);
        glBindTexture(GL_TEXTURE_2D, m_nTexture);
        glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
        CLitRenderer::DisableTexGen();
        // The texture holds only alpha, so the black comes from here, and full coverage gives 130
        // of 255, about half.
        glColor4ub(0, 0, 0, GROUND_SHADOW_OPACITY);
        glBegin(GL_QUADS);
        // Counterclockwise from above, so with GL's default winding the shadow is culled when seen
        // from below the ground.
        for (const sglVec2f& corner :
             {sglVec2f{0, 0}, sglVec2f{1, 0}, sglVec2f{1, 1}, sglVec2f{0, 1}}) {
            glTexCoord2fv(corner.data());
            glVertex2f((2 * corner.x - 1) * m_fHalfSize, (2 * corner.y - 1) * m_fHalfSize);
        }
        glEnd();
    }
    glPopMatrix();
    CLitRenderer::PopProjectionAndModelView();
}
