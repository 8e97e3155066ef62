/*
 * Draws a circle that turns to the viewer, through GL or as line segments for vector output. Both
 * ways scale the same unit circle by the radii from GetRing and turn it with LitLineEnd::Orient.
 * For GL, drawImpl measures a pixel, sets the state that the background and the outline rely on,
 * draws them in this order and restores the state. For vector output, BuildOutline picks a single
 * radius, BuildFacingOutline turns the points, and Vectorize or ProjectOutline passes them on.
 */
#include "engine/annotations/redlines/LitDrawRLCircle.h"

#include "engine/annotations/lines/LitLineEnd.h"
#include "engine/annotations/lines/LitVectorView.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"

#include <algorithm>

#include <GL/gl.h>

namespace {

/// Points at distance 1 from the origin, counter-clockwise.
const std::vector<sglVec3f>& GetUnitCircle() {
    // The outline of the round line end has a radius of one half, hence the factor 2.
    static const auto circle = [] {
        std::vector<sglVec3f> points;
        for (const sglVec3f& point : LitLineEnd::GetOutline(LIT_END_ROUND))
            points.push_back(point * 2);
        return points;
    }();
    return circle;
}

void DrawCirclePoints(GLenum primitive, float radius) {
    glBegin(primitive);
    for (const sglVec3f& point : GetUnitCircle())
        glVertex2f(point.x * radius, point.y * radius);
    glEnd();
}

/// With the present stipple; `pixel` is the length of one. The pieces of a wide line would leave
/// notches between them.
void DrawCircleLine(float radius, float width, float pixel) {
    constexpr float WIDE = 3;
    // Stippled circles stay GL lines at any width, because GL applies the line stipple to lines
    // and not to filled quads.
    if (width < WIDE || glIsEnabled(GL_LINE_STIPPLE)) return DrawCirclePoints(GL_LINE_LOOP, radius);
    const std::vector<sglVec3f>& circle = GetUnitCircle();
    // Half the width lies on either side of the radius: 6 pixels of length 0.5 around a radius of
    // 10 cover 8.5 to 11.5.
    const float half = width * pixel / 2;
    glBegin(GL_QUAD_STRIP);
    // One step more than there are points: the remainder returns to the first pair, which closes
    // the strip.
    for (std::size_t i = 0; i <= circle.size(); ++i) {
        glVertex3fv((circle[i % circle.size()] * std::max(radius - half, 0.0f)).data());
        glVertex3fv((circle[i % circle.size()] * (radius + half)).data());
    }
    glEnd();
}

} // namespace

CLitDrawRLCircle::CLitDrawRLCircle() {
    setStatelets(
        0, {NoCullingStatelet(), LightingStatelet(false), TransparencyStatelet(), OnTopStatelet()});
}

CLitDrawRLCircle* CLitDrawRLCircle::Clone() const {
    auto* const copy = new CLitDrawRLCircle;
    // The circle's data sits in a second base class beside the component, so it is assigned
    // separately.
    copy->LitCircleData::operator=(*this);
    copy->CopyFrom(*this);
    return copy;
}

void CLitDrawRLCircle::computeBound() {
    // A cube and not a flat box, since the circle may face in any direction.
    const sglVec3f corner{m_fRadius, m_fRadius, m_fRadius};
    m_bound = CLitBBox(-corner, corner);
    clearBoundDirty();
}

CLitDrawRLCircle::Ring CLitDrawRLCircle::GetRing(float pixel) const {
    // Thickness means two things. With a radius of 10, a thickness of 20 is 20 percent here and
    // gives 8 to 10; below it is 20 pixels, which at a length of 0.1 each give 9 to 11.
    if (m_bNewVersion)
        return {m_fRadius * (1 - std::clamp(m_fThickness / 100, 0.0f, 1.0f)), m_fRadius};
    const float half = m_fThickness * pixel / 2;
    return {std::max(m_fRadius - half, 0.0f), m_fRadius + half};
}

void CLitDrawRLCircle::drawImpl(const sglTexCoordList&) {
    CLitFrame eye;
    const float pixel = ComputeScreenScaleFactor(eye, {}) * eye.GetXAxis().length();
    // The thickness counts pixels of an ordinary screen and is converted to those being drawn.
    // DrawOutline gets the plain length of a drawn pixel instead.
    const Ring ring = GetRing(pixel * ScreenToDrawnPixels(1));
    const float opacity = float(m_color.m_nAlpha) / 255;
    LitLineEnd::Orient(eye, true).PushGLMatrix();
    glPushAttrib(GL_ENABLE_BIT | GL_DEPTH_BUFFER_BIT | GL_LINE_BIT | GL_POINT_BIT | GL_CURRENT_BIT |
                 GL_LIGHTING_BIT);
    // Everything lies in one plane.
    glDepthFunc(IsStayOnTop() ? GL_ALWAYS : GL_LEQUAL);
    // Blended parts that wrote depth could hide what is drawn behind them later.
    glDepthMask(GL_FALSE);
    glDisable(GL_LIGHTING);
    glDisable(GL_CULL_FACE);
    glShadeModel(GL_SMOOTH);
    glEnable(GL_BLEND);
    DrawBackground(ring, opacity);
    DrawOutline(ring.m_fOuter, pixel, opacity);
    glPopAttrib();
    glPopMatrix();
}

void CLitDrawRLCircle::DrawBackground(const Ring& ring, float opacity) const {
    // The alpha of `m_color` is left out here because it arrives as `opacity`.
    const CLitColor color(m_color.GetColorRef(), m_nBackgroundOpacity);
    if (m_nBackground == LIT_CIRCLE_FILLED) {
        ApplyColorGL(color, opacity);
        DrawCirclePoints(GL_TRIANGLE_FAN, ring.m_fOuter);
    } else if (m_nBackground == LIT_CIRCLE_GRADIENT) {
        const std::vector<sglVec3f>& circle = GetUnitCircle();
        glBegin(GL_QUAD_STRIP);
        // Each step gives a transparent inner and a coloured outer vertex; the smooth shading set
        // in drawImpl makes the fade between them.
        for (std::size_t i = 0; i <= circle.size(); ++i) {
            ApplyColorGL(color, 0);
            glVertex3fv((circle[i % circle.size()] * ring.m_fInner).data());
            ApplyColorGL(color, opacity);
            glVertex3fv((circle[i % circle.size()] * ring.m_fOuter).data());
        }
        glEnd();
    }
}

void CLitDrawRLCircle::DrawOutline(float radius, float pixel, float opacity) const {
    CLitRenderer::SmoothLines();
    // The border goes first so that the line covers its middle. Applying a style sets GL's state
    // and returns the width, so it has to come right before the circle it is for.
    if (m_style->m_bBorder) DrawCircleLine(radius, m_style->ApplyGL(opacity), pixel);
    DrawCircleLine(radius, m_style->ApplyLineGL(opacity), pixel);

    // The centre can be picked too.
    GLint mode = GL_RENDER;
    glGetIntegerv(GL_RENDER_MODE, &mode);
    // The point is issued only while picking, as it would otherwise show up in the picture.
    if (mode != GL_SELECT) return;
    glPointSize(ScreenToDrawnPixels(12));
    glBegin(GL_POINTS);
    glVertex2f(0, 0);
    glEnd();
}

std::vector<sglVec3f> CLitDrawRLCircle::BuildOutline(float pixel) const {
    const Ring ring = GetRing(pixel);
    // One circle has to stand for the ring. With a radius of 10 and a thickness of 20 this is 9,
    // the middle, in percent; with pixels of length 0.1 it is 10 for a gradient and 11 otherwise.
    const float radius = m_bNewVersion ? (ring.m_fInner + ring.m_fOuter) / 2
                         : m_nBackground == LIT_CIRCLE_GRADIENT ? m_fRadius
                                                                : ring.m_fOuter;
    std::vector<sglVec3f> outline = GetUnitCircle();
    for (sglVec3f& point : outline)
        point *= radius;
    return outline;
}

std::vector<sglVec3f> CLitDrawRLCircle::BuildFacingOutline(const CLitFrame& frame,
                                                           const CLitDC* dc) const {
    const LitVectorView view(frame, dc);
    // The view gives the length of a device pixel, while BuildOutline wants one of an ordinary
    // screen: at a pixel ratio of 2 that is twice as long.
    const CLitFrame screen = LitLineEnd::Orient(view.GetEye(), true);
    std::vector<sglVec3f> outline =
        BuildOutline(view.GetPixelLength({}) * (dc ? dc->GetPixelRatio() : 1));
    for (sglVec3f& point : outline)
        point = screen.PointToGlobal(point);
    return outline;
}

void CLitDrawRLCircle::Vectorize(Segments& segments, const CLitFrame& frame, CLitDC* dc) {
    LitVectorView(frame, dc).AppendStrip(segments[0], BuildFacingOutline(frame, dc), true);
}

bool CLitDrawRLCircle::ProjectOutline(const Segments& hidden, std::vector<sglVec3f>& points,
                                      const CLitFrame& frame, const CLitDC* dc) const {
    const CLitRenderer* const renderer = dc ? dc->GetRenderer() : nullptr;
    // Entry 0 is the one that Vectorize fills. If it is missing, nothing is known about hidden
    // parts, which also answers false; `points` is then left as it was.
    if (!renderer || !hidden.contains(0) || !hidden.at(0).empty()) return false;
    points = BuildFacingOutline(frame, dc);
    for (sglVec3f& point : points)
        point = ProjectLocalPoint(renderer->GetFrameMatrices(), frame, point);
    return true;
}
