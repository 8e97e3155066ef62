/*
 * Draws a polyline with immediate-mode OpenGL. drawImpl checks the viewport and the points,
 * applies the transform and the fading, and creates a Painter for this one drawing. The Painter
 * builds the strips once and draws back line, fill, line and ends in that order, later stages over
 * earlier ones. Its stages talk through GL state: the style sets colour, width, point size and
 * stipple, and DrawStrips strokes with them and reads them back to decide about joints.
 */
#include "engine/annotations/lines/LitDrawPolyline.h"

#include "engine/actors/pmi/LitPmiFade.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/geometry/mesh/LitFilledPolygon.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"

#include <QGuiApplication>

#include <algorithm>

#include <GL/gl.h>

/// One drawing of a polyline, in the coordinates that OpenGL is in.
class CLitDrawPolyline::Painter {
public:
    // Holds references to the line, its style and the viewport, so it must not outlive the drawing
    // call.
    Painter(const CLitDrawPolyline& line, const CLitViewport& viewport, float opacity)
        : m_line(line),
          m_style(*line.m_pLineStyle),
          m_viewport(viewport),
          m_dc(CLitDC::GetCurrent()),
          m_strips(line.BuildStrips()),
          m_fOpacity(opacity) {}

    void Draw() const {
        // The style's methods restore nothing, so these groups have to cover what the stages
        // change. A stage that needs other state saves it itself, as DrawFill does for the polygon
        // offset.
        glPushAttrib(GL_ENABLE_BIT | GL_DEPTH_BUFFER_BIT | GL_LINE_BIT | GL_POINT_BIT |
                     GL_CURRENT_BIT);
        glDisable(GL_LIGHTING);
        glDisable(GL_CULL_FACE);
        glEnable(GL_BLEND);
        CLitRenderer::SmoothLines();
        if (m_line.m_bBackLine && !m_line.m_bAlwaysInFront) DrawBackLine();
        if (m_line.m_bAlwaysInFront)
            glDisable(GL_DEPTH_TEST);
        else
            glEnable(GL_DEPTH_TEST);
        // The line runs over the same vertices as its border, at equal depth; GL_LESS would reject
        // it there.
        glDepthFunc(GL_LEQUAL);
        if (m_line.m_bFill) DrawFill();
        DrawLine();
        DrawEnds();
        glPopAttrib();
    }

private:
    // In this mode DrawStrips draws nothing, and DrawFill paints opaque whatever the line's
    // opacity.
    bool IsCaptured() const { return m_dc.GetMode() == LitDrawMode::LIT_VECTORIZE; }

    static void DrawPoints(GLenum primitive, std::span<const sglVec3f> points) {
        glBegin(primitive);
        for (const sglVec3f& point : points)
            glVertex3fv(point.data());
        glEnd();
    }

    /// From the current GL coordinates into the world.
    static CLitFrame GetFrameToWorld(const CLitMatRender& scene) {
        CLitMatRender current;
        current.Capture();
        CLitFrame frame;
        frame.SetMatrix(scene.GetModelViewFrame().GetMatrix() *
                        current.GetModelViewFrame().GetInverseMatrix());
        return frame;
    }

    void DrawFill() const {
        CLitColor color = m_line.m_fillColor;
        if (IsCaptured()) color.m_nAlpha = 255;
        ApplyColorGL(color, IsCaptured() ? 1 : m_fOpacity);
        // The line lies in the same plane and stays in sight.
        glPushAttrib(GL_POLYGON_BIT);
        glEnable(GL_POLYGON_OFFSET_FILL);
        glPolygonOffset(1, 1);
        // m_filled belongs to the line, so it lasts beyond this painter and its strips.
        DrawFilledPolygon(m_strips, m_line.m_filled);
        glPopAttrib();
    }

    void DrawLine() const {
        // Motifs that replace the stroke also replace its border and the split marking.
        if (m_line.m_motifs.ReplaceStroke()) return DrawMotifs(false);
        if (m_style.m_bBorder) {
            m_style.ApplyGL(m_fOpacity);
            DrawStrips();
        }
        // Must follow the border's strips, since it overwrites the border's colour and width.
        // DrawStrips also leaves the stipple disabled, so each stroke needs its own call to the
        // style first.
        m_style.ApplyLineGL(m_fOpacity, m_line.m_bPresetInPaper);
        if (const std::optional<Split> split = GetShownSplit())
            DrawSplit(*split);
        else
            DrawStrips();
    }

    void DrawBackLine() const {
        glPushAttrib(GL_DEPTH_BUFFER_BIT);
        glEnable(GL_DEPTH_TEST);
        // Passes only where something nearer is already in the depth buffer, which is where the
        // line is hidden.
        glDepthFunc(GL_GREATER);
        // What is hidden must not open what hides it to later drawables.
        glDepthMask(GL_FALSE);
        if (m_line.m_backMotifs.ReplaceStroke()) {
            DrawMotifs(true);
        } else {
            m_style.ApplyBackLineGL();
            // ApplyBackLineGL takes no opacity, so the colour is set again after it with the alpha
            // scaled: 128 at half opacity becomes about 64.
            ApplyColorGL(m_style.m_pBackLineStroke->m_color, m_fOpacity);
            DrawStrips();
        }
        glPopAttrib();
    }

    void DrawStrips() const {
        if (IsCaptured()) return;
        // A solid pattern here leaves the stipple that the style has just set.
        if (m_line.m_nGLPattern != 0xFFFF) {
            constexpr std::int32_t LARGEST = 256;
            // Limits the factor to the range GL accepts before scaling it: 0 becomes 1 and 300
            // becomes 256.
            const std::int32_t factor = std::clamp(m_line.m_nGLPatternFactor, 1, LARGEST);
            glEnable(GL_LINE_STIPPLE);
            glLineStipple(qRound(ScreenToDrawnPixels(float(factor))), m_line.m_nGLPattern);
        }
        for (const std::vector<sglVec3f>& strip : m_strips)
            DrawPoints(m_line.IsClosed() ? GL_LINE_LOOP : GL_LINE_STRIP, strip);
        // Has to be read before the stipple is disabled, because the joints below depend on it.
        const bool isDashed = glIsEnabled(GL_LINE_STIPPLE);
        glDisable(GL_LINE_STIPPLE);
        // Thin lines leave no gaps at their joints, where a point would only thicken them. On
        // translucent ones it would be a darker dot, and it would join dashes.
        constexpr GLfloat THIN = 1.5f, SOLID = 0.95f;
        GLfloat width = 0, color[4];
        glGetFloatv(GL_POINT_SIZE, &width);
        glGetFloatv(GL_CURRENT_COLOR, color);
        // An alpha of 243 out of 255 still counts as solid, 242 does not. The default border with
        // alpha 250 gets joints, but no longer at an opacity of 0.9.
        if (isDashed || width <= THIN || color[3] < SOLID) return;
        // Not every driver has round points with multisampling.
        glPushAttrib(GL_ENABLE_BIT);
        glDisable(GL_MULTISAMPLE);
        glEnable(GL_POINT_SMOOTH);
        // A closed strip has a joint at each point, an open one only at its inner points: 5 points
        // give 3 joints, 2 give none. The size check also keeps size - 2 from wrapping around.
        for (const std::span<const sglVec3f> strip : m_strips)
            if (m_line.IsClosed())
                DrawPoints(GL_POINTS, strip);
            else if (strip.size() > 2)
                DrawPoints(GL_POINTS, strip.subspan(1, strip.size() - 2));
        glPopAttrib();
    }

    std::optional<Split> GetShownSplit() const {
        const bool marked =
            m_dc.m_nPass == LIT_PASS_SELECTION || m_dc.m_nPass == LIT_PASS_HIGHLIGHT;
        if (!m_line.m_bTrackSegment || !m_line.m_pOwner || !marked) return std::nullopt;
        // A running drag wins over the mouse and needs no Alt key, so the marking stays on the
        // segment being dragged.
        if (m_line.m_draggedSplit) return m_line.m_draggedSplit;
        const bool alt = QGuiApplication::queryKeyboardModifiers() & Qt::AltModifier;
        const std::optional<QPoint> cursor = alt ? m_viewport.GetCursorPos() : std::nullopt;
        if (!cursor) return std::nullopt;
        // The pick ray is taken into the owner's coordinates, where FindSplit compares it with the
        // points.
        return m_line.FindSplit(
            m_line.m_pOwner->GetWorldFrame().AxisToLocal(m_viewport.GetPickAxis(*cursor)));
    }

    /// Red what would move or stretch, blue what stays.
    void DrawSplit(const Split& split) const {
        const std::span<const sglVec3f> points = m_line.m_vPoints;
        // The colours meet one point beyond the sliding end, as the neighbouring segment
        // stretches. With 5 points and segment 1, m_bAfter gives joint 3: points 0 to 3 are red
        // and 3 to 4 blue. Without it the joint is 0 and all is red. The max keeps segment 0 from
        // wrapping below zero, and the min caps the joint at the last point.
        const std::size_t joint = std::min(
            split.m_bAfter ? split.m_nSegment + 2 : std::max<std::size_t>(split.m_nSegment, 1) - 1,
            points.size() - 1);
        const std::uint8_t alpha = m_style.m_pLineStroke->m_color.m_nAlpha;
        const CLitColor red(255, 0, 0, alpha), blue(0, 0, 255, alpha);
        // Shows the marking through geometry; the glPopAttrib in Draw brings the former state
        // back.
        glDisable(GL_DEPTH_TEST);
        ApplyColorGL(split.m_bAfter ? red : blue);
        DrawPoints(GL_LINE_STRIP, points.first(joint + 1));
        ApplyColorGL(split.m_bAfter ? blue : red);
        DrawPoints(GL_LINE_STRIP, points.subspan(joint));
    }

    void DrawMotifs(bool back) const {
        const CLitMatRender* const scene = CLitRenderer::GetSceneView();
        // Motifs are placed with the scene's view, so without one they are left out.
        if (!scene) return;
        LitLineEnd look = m_line.GetMotifLook(back, m_fOpacity);
        for (const LitMotifs::Placed& motif : m_line.PlaceMotifs(
                 back, m_strips, {*scene, GetFrameToWorld(*scene), PaperToDrawnPixels(1), true})) {
            look.m_nShape = motif.m_nShape;
            look.DrawAt(motif.m_frame);
        }
    }

    // The end frames need two points, which drawImpl has made sure of.
    void DrawEnds() const {
        if (m_style.m_nStartShape != LIT_END_NONE)
            LitLineEnd(m_style.m_nStartShape, m_style, m_fOpacity).DrawAt(m_line.GetStartFrame());
        if (m_style.m_nEndShape != LIT_END_NONE)
            LitLineEnd(m_style.m_nEndShape, m_style, m_fOpacity).DrawAt(m_line.GetEndFrame());
    }

    const CLitDrawPolyline& m_line;
    const CLitDrawLineStyle& m_style;
    const CLitViewport& m_viewport;
    const CLitDC& m_dc;
    const Strips m_strips;
    const float m_fOpacity;
};

void CLitDrawPolyline::drawImpl(const sglTexCoordList&) {
    const CLitViewport* const viewport = CLitDC::GetCurrent().GetViewport();
    if (!viewport || m_vPoints.size() < 2) return;
    float opacity = float(m_nOpacity) / 255;
    if (m_bEnabled) {
        PushTransform();
        opacity = FadePmiAlpha(opacity);
    }
    // A fully faded line skips the drawing but not the PopTransform below, which must match the
    // push above.
    if (opacity > 0) Painter(*this, *viewport, opacity).Draw();
    if (m_bEnabled) PopTransform();
}
