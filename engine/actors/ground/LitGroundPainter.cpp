/*
 * Draws the ground's disc, its border, its mirror image and its handles with immediate OpenGL
 * calls. A LitGroundLayer has to live around the drawing: it sets up blending, depth and an
 * endless projection, and puts the previous state back when it ends. Inside of it LitGroundPainter
 * builds its shapes from rings, circles and arrows measured in shares of the ground's radius. The
 * layer writes no depth and gives all of them the same one, so the order of the calls decides what
 * covers what.
 */
#include "engine/actors/ground/LitGroundPainter.h"

#include "engine/actors/axes/LitGLShapes.h"
#include "engine/passes/overlays/LitOverlayPainter.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/images/LitTexture.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "sgl/state/sglStateCache.h"
#include "sgl/texture/sglTexture2D.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include <GL/gl.h>

namespace {

constexpr int GROUND_SEGMENTS = 128;
/// Of the handles, in shares of the radius.
constexpr float GROUND_RING = 0.9f, GROUND_HUB_INNER = 0.03f, GROUND_HUB_OUTER = 0.15f;
/// Half of the angle that an arrow on the rim spans.
constexpr float GROUND_ARROW_ANGLE = 0.12566371f;

sglVec3f OnGroundCircle(float radius, float angle) {
    return {radius * std::cos(angle), radius * std::sin(angle), 0};
}

// The remainder brings segment 128 back to angle 0, so a closed strip ends on exactly the vertex
// where it began; segment 32 lies at a quarter turn.
float GetSegmentAngle(int segment) {
    return 2 * std::numbers::pi_v<float> * float(segment % GROUND_SEGMENTS) / GROUND_SEGMENTS;
}

/// Around the x axis, counter-clockwise.
std::vector<sglVec3f> GetArrowArc(float radius) {
    // Gives 25 points from -7.2 to 7.2 degrees.
    constexpr int STEPS = 12;
    std::vector<sglVec3f> arc;
    for (int i = -STEPS; i <= STEPS; ++i)
        arc.push_back(OnGroundCircle(radius, GROUND_ARROW_ANGLE * float(i) / STEPS));
    return arc;
}

void DrawGroundPoints(GLenum mode, const std::vector<sglVec3f>& points, const CLitColor& color) {
    SetGLColor(color);
    glBegin(mode);
    for (const sglVec3f& point : points)
        glVertex3fv(point.data());
    glEnd();
}

/// Lays the texture over a disc of that radius, repeated `scale` times across it.
void BindGroundTexture(const CLitTexture& texture, float radius, float scale) {
    auto* const picture = dynamic_cast<sglTexture2D*>(texture.GetTextureStatelet());
    // Without a valid 2D texture nothing is bound, and the disc keeps its plain colour.
    if (!picture || !picture->isValid()) return;
    picture->bind();
    sglStateCache cache;
    picture->apply(cache, 0);
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
    for (int axis = 0; axis < 2; ++axis) {
        float plane[] = {0, 0, 0, 0.5f};
        // The coordinate is 0.5 - x * scale / (2 * radius). With radius 5 and scale 2 it runs from
        // 1.5 at x = -5 to -0.5 at x = 5: two repeats, with the middle of the picture at the
        // centre. The radius must not be 0, which DrawSurface makes sure of.
        plane[axis] = -scale / (2 * radius);
        glTexGeni(GLenum(GL_S + axis), GL_TEXTURE_GEN_MODE, GL_OBJECT_LINEAR);
        glTexGenfv(GLenum(GL_S + axis), GL_OBJECT_PLANE, plane);
        glEnable(GLenum(GL_TEXTURE_GEN_S + axis));
    }
}

} // namespace

LitGroundLayer::LitGroundLayer(Depth depth) {
    // These groups cover what is changed below, colour mask and depth range included. They don't
    // cover matrices, so the projection is kept in m_projection instead.
    glPushAttrib(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_ENABLE_BIT | GL_LIGHTING_BIT |
                 GL_POLYGON_BIT | GL_LINE_BIT | GL_CURRENT_BIT | GL_VIEWPORT_BIT | GL_TEXTURE_BIT);
    CLitRenderer::ResetTextureUnits();
    CLitRenderer::DisableClipPlanes();
    for (const GLenum capability : {GL_LIGHTING, GL_CULL_FACE, GL_LINE_STIPPLE, GL_POLYGON_STIPPLE,
                                    GL_ALPHA_TEST, GL_POLYGON_OFFSET_FILL})
        glDisable(capability);
    glShadeModel(GL_SMOOTH);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glFrontFace(GL_CCW);
    glCullFace(GL_BACK);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    glEnable(GL_DEPTH_TEST);
    glDepthMask(GL_FALSE);
    // Every fragment gets depth 1. Behind the scene it passes only where the depth buffer still
    // holds 1, that is where nothing nearer was drawn; over the scene it always passes.
    glDepthFunc(depth == BEHIND_SCENE ? GL_LEQUAL : GL_ALWAYS);
    glDepthRange(1, 1);
    // Behind the scene the alpha already in the frame buffer stays as it is.
    if (depth == BEHIND_SCENE) glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_FALSE);

    // Without perspective everything lies at one depth. With it the far plane is at infinity, and
    // the near one much closer than the camera's.
    glGetDoublev(GL_PROJECTION_MATRIX, m_projection.data());
    sglMatrix<double> endless = m_projection;
    const bool perspective = endless[11] != 0;
    // In a perspective matrix element 10 is -(f + n) / (f - n) and element 14 is -2fn / (f - n),
    // so this quotient gives back n.
    const double near = perspective ? endless[14] / (endless[10] - 1) : 0;
    endless[10] = 0;
    // Clip depth is now the constant -near / 100, while w is the distance from the eye. Only what
    // is closer than near / 100 gets cut, and no distance is too far. In a parallel projection
    // near is 0, so depth is 0 everywhere and cuts nothing.
    endless[14] = -near / 100;
    glMatrixMode(GL_PROJECTION);
    glLoadMatrixd(endless.data());
    glMatrixMode(GL_MODELVIEW);
}

// The saved matrix is loaded over the current one, so changes made to the projection meanwhile are
// lost. The attributes come off a stack, so layers and other pushes have to nest.
LitGroundLayer::~LitGroundLayer() {
    glMatrixMode(GL_PROJECTION);
    glLoadMatrixd(m_projection.data());
    glMatrixMode(GL_MODELVIEW);
    glPopAttrib();
}

// Radius and opacity are taken once, here; the other settings are read through the reference at
// each drawing and must outlive the painter. A negative diameter counts like a positive one.
LitGroundPainter::LitGroundPainter(const CLitGroundPropertySet& settings)
    : m_settings(settings),
      m_fRadius(std::abs(settings.GetGroundDiameter()) / 2),
      m_fOpacity(settings.GetViewportRenderGroundAlpha() * 255) {}

// A value of 0.3 keeps the inner 30 percent solid and fades the rest. With a border the disc is
// solid up to the rim, and DrawSurface uses the same setting for the width of the border's tint.
float LitGroundPainter::GetFallOff() const {
    return m_settings.GetGroundBorderShow() ? 1
                                            : std::clamp(m_settings.GetGroundFallOff(), 0.0f, 1.0f);
}

void LitGroundPainter::DrawRing(float inner, float outer, const CLitColor& innerColor,
                                const CLitColor& outerColor) const {
    glBegin(GL_QUAD_STRIP);
    // Runs one step past the last segment to close the strip. The vertices go counter-clockwise as
    // seen from above, so with culling on the ring can't be seen from below. An inner share of 0
    // makes it a full disc.
    for (int i = 0; i <= GROUND_SEGMENTS; ++i) {
        const sglVec3f rim = OnGroundCircle(m_fRadius, GetSegmentAngle(i));
        SetGLColor(innerColor);
        glVertex3fv((rim * inner).data());
        SetGLColor(outerColor);
        glVertex3fv((rim * outer).data());
    }
    glEnd();
}

void LitGroundPainter::DrawBand(float inner, float outer, const CLitColor& color) const {
    DrawRing(inner, outer, WithOpacity(color, 0), color);
}

void LitGroundPainter::DrawCircle(float radius, const CLitColor& color) const {
    glLineWidth(ScreenToDrawnPixels(2));
    CLitRenderer::SmoothLines();
    SetGLColor(color);
    glBegin(GL_LINE_LOOP);
    // Stops before the first point comes again, as a line loop closes itself.
    for (int i = 0; i < GROUND_SEGMENTS; ++i)
        glVertex3fv(OnGroundCircle(m_fRadius * radius, GetSegmentAngle(i)).data());
    glEnd();
}

// The surface

void LitGroundPainter::DrawSurface(CLitRenderer& renderer, const CLitTexture* texture,
                                   float textureScale, CLitGLFrameBuffer* mirror) const {
    if (!(m_fRadius > 0)) return;
    const bool border = m_settings.GetGroundBorderShow();
    const CLitColor color = WithOpacity(m_settings.GetGroundColor(), m_fOpacity);
    glEnable(GL_CULL_FACE);
    if (border) DrawRimBand();

    // Keeps texture, generated coordinates and mixing to the disc itself; the border below is
    // drawn without them.
    glPushAttrib(GL_TEXTURE_BIT | GL_ENABLE_BIT);
    if (texture) BindGroundTexture(*texture, m_fRadius, textureScale);
    if (mirror) BeginReflectionBlend(renderer, *mirror);
    DrawRing(0, GetFallOff(), color, color);
    if (!border) DrawRing(GetFallOff(), 1, color, WithOpacity(color, 0));
    if (mirror) EndReflectionBlend(*mirror);
    glPopAttrib();
    if (!border) return;

    const CLitColor rim = WithOpacity(m_settings.GetGroundBorderColor(), m_fOpacity);
    // The border's tint grows outwards from here: a fall-off of 0.3 starts it at 0.7 of the
    // radius.
    const float inner = 1 - std::clamp(m_settings.GetGroundFallOff(), 0.0f, 1.0f);
    DrawCircle(1, rim);
    DrawRing(inner, 1, WithOpacity(color, 0), rim);
    if (!mirror) DrawBand(inner, 1, {125, 125, 125, 45});
}

// A lit chamfer below the rim.
void LitGroundPainter::DrawRimBand() const {
    constexpr float WIDTH = 1.025f, HEIGHT = 0.012f;
    const CLitColor rim = WithOpacity(m_settings.GetGroundBorderColor(), m_fOpacity);
    glPushAttrib(GL_ENABLE_BIT | GL_LIGHTING_BIT);
    glPushMatrix();
    // OpenGL transforms a light's position by the matrix that is current when it is set. With the
    // identity the light stays fixed to the viewer however the camera turns; its last component of
    // 0 makes it a direction.
    glLoadIdentity();
    constexpr float fromViewer[] = {0, 0.5f, 1, 0}, white[] = {1, 1, 1, 1}, black[] = {0, 0, 0, 1};
    for (GLenum light = GL_LIGHT1; light <= GL_LIGHT7; ++light)
        glDisable(light);
    glLightfv(GL_LIGHT0, GL_POSITION, fromViewer);
    glLightfv(GL_LIGHT0, GL_DIFFUSE, white);
    glLightf(GL_LIGHT0, GL_SPOT_CUTOFF, 180);
    glPopMatrix();
    glMaterialfv(GL_FRONT_AND_BACK, GL_SPECULAR, black);
    glMaterialfv(GL_FRONT_AND_BACK, GL_EMISSION, black);
    glColorMaterial(GL_FRONT_AND_BACK, GL_AMBIENT_AND_DIFFUSE);
    for (const GLenum capability : {GL_LIGHTING, GL_LIGHT0, GL_COLOR_MATERIAL})
        glEnable(capability);

    glPushMatrix();
    // At radius 10 the band goes from 10.25 at 0.12 below the ground up to 10 at its level.
    glTranslatef(0, 0, -HEIGHT * m_fRadius);
    SetGLColor(rim);
    DrawConeSide(WIDTH * m_fRadius, m_fRadius, HEIGHT * m_fRadius, GROUND_SEGMENTS);
    // Ends the lighting before the outline is drawn, while the lowered matrix stays, so that the
    // circle follows the band's bottom edge.
    glPopAttrib();
    const auto darken = [](std::uint8_t channel) { return std::uint8_t(channel * 0.7f); };
    DrawCircle(WIDTH,
               {darken(rim.m_nRed), darken(rim.m_nGreen), darken(rim.m_nBlue), rim.m_nAlpha});
    glPopMatrix();
}

// Each pixel of the disc is mixed with the mirror image's pixel at the same place on the screen.
void LitGroundPainter::BeginReflectionBlend(CLitRenderer& renderer,
                                            CLitGLFrameBuffer& mirror) const {
    constexpr int UNIT = 3;
    // The texture environment calls below act on the active unit, so the binding has to leave this
    // one active. If it fails, the disc is drawn unmixed.
    if (!mirror.BindTexture(LIT_ATTACH_COLOR, UNIT)) return;
    const float own = 1 - m_settings.GetViewportRenderGroundReflectOpacity();
    const float share[] = {own, own, own, own};
    glTexEnvfv(GL_TEXTURE_ENV, GL_TEXTURE_ENV_COLOR, share);
    // Colour becomes previous * own + mirror * (1 - own). With a reflection opacity of 0.25, a
    // disc channel of 200 and a mirror channel of 100 give 150 + 25 = 175. Alpha is passed on from
    // the previous unit, so the disc's opacity and its fade remain.
    constexpr std::pair<GLenum, GLint> COMBINER[] = {
        {GL_TEXTURE_ENV_MODE, GL_COMBINE}, {GL_COMBINE_RGB, GL_INTERPOLATE},
        {GL_SOURCE0_RGB, GL_PREVIOUS},     {GL_SOURCE1_RGB, GL_TEXTURE},
        {GL_SOURCE2_RGB, GL_CONSTANT},     {GL_OPERAND2_RGB, GL_SRC_COLOR},
        {GL_COMBINE_ALPHA, GL_REPLACE},    {GL_SOURCE0_ALPHA, GL_PREVIOUS}};
    for (const auto& [name, value] : COMBINER)
        glTexEnvi(GL_TEXTURE_ENV, name, value);
    glMatrixMode(GL_TEXTURE);
    // Stretches coordinates to the image's size in pixels: 0.5 becomes 400 in an image 800 wide.
    glScalef(float(mirror.GetWidth()), float(mirror.GetHeight()), 1);
    glMatrixMode(GL_MODELVIEW);
    renderer.SetupProjectiveTexGen(nullptr);
}

void LitGroundPainter::EndReflectionBlend(CLitGLFrameBuffer& mirror) {
    mirror.UnbindTexture(LIT_ATTACH_COLOR);
    CLitRenderer::ResetTextureUnits();
}

// The handles

void LitGroundPainter::DrawHandles() const {
    const CLitColor grey(125, 125, 125, 45), dark(100, 100, 100, 45);
    DrawHeightArrow(grey);
    DrawBand(GROUND_HUB_INNER, GROUND_HUB_OUTER, grey);
    DrawCircle(GROUND_HUB_INNER, grey);
    DrawCircle(GROUND_HUB_OUTER, grey);
    DrawBand(GROUND_RING, 1, grey);
    DrawCircle(1, grey);
    DrawRingArrows(grey.m_nAlpha);
    DrawSizeArrows(grey, {255, 255, 255, grey.m_nAlpha}, 1);
    DrawBand(0.99f, 1, dark);
    DrawCircle(1, dark);
}

// Uses the same shapes and shares as DrawHandles, so the highlight lies exactly over the handle.
// The small arrows on the ring are not drawn again.
void LitGroundPainter::DrawHighlight(LitGroundHandle handle, const CLitColor& color) const {
    switch (handle) {
    case LIT_GROUND_HANDLE_HEIGHT:
        return DrawHeightArrow(color);
    case LIT_GROUND_HANDLE_CENTER:
        return DrawBand(GROUND_HUB_INNER, GROUND_HUB_OUTER, color);
    case LIT_GROUND_HANDLE_RING:
        DrawBand(GROUND_RING, 1, color);
        return DrawCircle(1, color);
    case LIT_GROUND_HANDLE_SIZE:
        return DrawSizeArrows(color, color, 2);
    case LIT_GROUND_HANDLE_NONE:
        return;
    }
}

void LitGroundPainter::DrawRimHint() const { DrawCircle(1, {255, 255, 255, 40}); }

// A spindle that points up and down.
void LitGroundPainter::DrawHeightArrow(const CLitColor& color) const {
    const float height = 0.42f * 0.24f * m_fRadius;
    glColor4f(color.m_nRed * 0.75f / 255, color.m_nGreen * 0.75f / 255, color.m_nBlue * 0.75f / 255,
              color.m_nAlpha * 0.58f / 255);
    for (const float up : {1.0f, -1.0f}) {
        glPushMatrix();
        // At radius 10 the height is 1.008. The upper half is widest at 0.504 and has its tips at
        // 1.512 and 0.168; the lower half is its mirror image, which leaves a gap around the
        // ground's plane.
        glTranslatef(0, 0, up * height / 2);
        DrawConeSide(0.22f * height, 0, up * height, GROUND_SEGMENTS / 4);
        DrawConeSide(0.22f * height, 0, -up * height / 3, GROUND_SEGMENTS / 4);
        glPopMatrix();
    }
}

void LitGroundPainter::DrawSizeArrows(const CLitColor& color, const CLitColor& outline,
                                      float width) const {
    std::vector<sglVec3f> arrow = GetArrowArc(1.044f * m_fRadius);
    // The tip comes first because it is the hub of the triangle fan; the line loop returns to it
    // along the arrow's second side.
    arrow.insert(arrow.begin(), {1.264f * m_fRadius, 0, 0});
    glLineWidth(ScreenToDrawnPixels(width));
    CLitRenderer::SmoothLines();
    for (const float degrees : {45.0f, 135.0f, 225.0f, 315.0f}) {
        glPushMatrix();
        glRotatef(degrees, 0, 0, 1);
        DrawGroundPoints(GL_TRIANGLE_FAN, arrow, WithOpacity(color, color.m_nAlpha * 0.68f));
        DrawGroundPoints(GL_LINE_LOOP, arrow, outline);
        glPopMatrix();
    }
}

// A curved bar on the ring with a head at each end.
void LitGroundPainter::DrawRingArrows(std::uint8_t alpha) const {
    const float size = 0.07f * m_fRadius;
    const auto draw = [alpha](const std::vector<sglVec3f>& shape) {
        DrawGroundPoints(GL_TRIANGLE_FAN, shape, {255, 255, 255, alpha});
        DrawGroundPoints(GL_LINE_LOOP, shape, {64, 64, 64, alpha});
    };
    glLineWidth(ScreenToDrawnPixels(1));
    std::vector<sglVec3f> bar = GetArrowArc(m_fRadius - size);
    const std::vector<sglVec3f> outer = GetArrowArc(m_fRadius - size / 2);
    // The outer arc is added backwards, so the points run once around the bar and the line loop
    // draws its outline without crossing it.
    bar.insert(bar.end(), outer.rbegin(), outer.rend());
    draw(bar);
    // The middle of the bar, which lies between 0.93 and 0.965 of the radius.
    const float x = m_fRadius - 0.75f * size;
    for (const float side : {1.0f, -1.0f}) {
        glPushMatrix();
        // The bar ends at 7.2 degrees. A head's base lies at about 8.5 and its tip at about 11.9,
        // so a small gap stays between them; `side` turns the second head the other way.
        glRotatef(11 * side, 0, 0, 1);
        draw({{x, 0.2f * size * side, 0},
              {x + size / 4, -0.6f * size * side, 0},
              {x - size / 4, -0.6f * size * side, 0}});
        glPopMatrix();
    }
}
