/*
 * Draws actors, outlines, points and boxes in single colours over a picture that is already there.
 * The constructor sets up projection and GL state and the destructor takes them back, so the
 * drawing calls in between may leave state changed. Actors made of buffer geometry go through one
 * batch that skips what is out of view, left out or covered; the others draw themselves
 * afterwards. The stencil is shared: its top bit marks panels, the lower bits serve whichever
 * drawing is under way, so SetBehindPanels has to come before SetOneLayer or a stippled batch.
 */
#include "engine/passes/overlays/LitOverlayPainter.h"

#include "engine/document/core/LitVornic.h"
#include "engine/passes/overlays/LitOverlays.h"
#include "engine/passes/overlays/LitOverlayStep.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitCutAway.h"
#include "engine/render/renderer/LitFlatDrawing.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitMatRender.h"
#include "engine/render/renderer/LitOcclusionMap.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/draw/sglDrawTogether.h"
#include "sgl/draw/sglGeoDrawer.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <utility>

#include <GL/gl.h>

namespace {

/// Room for wide lines.
constexpr int LINE_MARGIN = 16;
/// Drawn between two looks whether the user waits for the next frame or for something else.
constexpr std::size_t ACTORS_PER_LOOK = 50;
/// Of fewer, it takes longer to find out which are covered.
constexpr std::size_t MANY_COVERED = 250;
/// Whatever is changed for a drawing.
constexpr GLbitfield DRAWN_STATE = GL_ENABLE_BIT | GL_CURRENT_BIT | GL_LINE_BIT | GL_POINT_BIT |
                                   GL_TRANSFORM_BIT | GL_POLYGON_BIT | GL_POLYGON_STIPPLE_BIT |
                                   GL_STENCIL_BUFFER_BIT | GL_COLOR_BUFFER_BIT |
                                   GL_DEPTH_BUFFER_BIT | GL_LIGHTING_BIT;

/// Geometry sets only: nothing that draws by rules of its own.
bool IsBatched(const CLitActor& actor) {
    // An actor without drawables passes too, as all_of holds for an empty list; it is then never
    // asked to draw itself.
    return !actor.IsSpecialActor() &&
           std::ranges::all_of(actor.GetDrawables(),
                               [](const auto& drawable) { return drawable->drawsFromBuffers(); });
}

bool HasToStop() { return LitYieldingPicture::Yields() || LitPassingFrame::IsTimeOver(); }

/// The bit of the stencil that is set under panels; the others are for one drawing at a time.
constexpr GLuint PANELS = 0x80;

} // namespace

/// Switches what only lines and points have off for polygons, which drivers otherwise take a slow
/// way. Where polygons are stippled, does the same by the stencil, for the same reason.
class LitOverlayPainter::QuickPolygons {
public:
    // Needs an enclosing glPushAttrib, as in DrawBatch: there is no destructor that turns stipple,
    // smoothing or the stencil test back.
    explicit QuickPolygons(const LitOverlayPainter& painter)
        : m_painter(painter), m_bStippled(glIsEnabled(GL_POLYGON_STIPPLE)) {
        for (const GLenum capability : {GL_LINE_SMOOTH, GL_LINE_STIPPLE, GL_POINT_SMOOTH})
            if (glIsEnabled(capability)) m_others.push_back(capability);
        if (!m_bStippled) return;
        {
            const LitFlatDrawing flat(false);
            glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
            painter.ClearStencil();
            // The rectangle is drawn while the stipple is still on, so only pixels that the
            // pattern lets through get a 1. Polygons tested for 1 afterwards show the same pattern
            // without the stipple.
            glStencilFunc(GL_ALWAYS, 1, ~0u);
            glStencilOp(GL_REPLACE, GL_REPLACE, GL_REPLACE);
            LitFlatDrawing::DrawRect(QRectF({}, painter.m_renderer.GetRC()->GetSize()), {});
        }
        glDisable(GL_POLYGON_STIPPLE);
    }

    bool IsStippled() const { return m_bStippled; }
    void DrawNext(const sglDrawable& drawable, sglGeoDrawer& drawer) {
        const bool polygons = drawable.getPrimitiveClass() == SGL_POLYGONS;
        // The optional is empty at first, so the first drawable sets the state whatever its class
        // is.
        if (m_polygons == polygons) return;
        m_polygons = polygons;
        // What is queued belongs to the former state and has to be drawn before that changes.
        drawer.flush();
        for (const GLenum capability : m_others)
            (polygons ? glDisable : glEnable)(capability);
        if (!m_bStippled) return;
        m_painter.ResetStencilTest();
        if (!polygons) return;
        glEnable(GL_STENCIL_TEST);
        // All bits are compared, so panels still hide polygons: a pixel under a panel keeps 0x80
        // and never equals 1.
        glStencilFunc(GL_EQUAL, 1, ~0u);
    }

private:
    const LitOverlayPainter& m_painter;
    const bool m_bStippled;
    std::vector<GLenum> m_others;
    std::optional<bool> m_polygons;
};

/// Where actors hide each other, finds those that lie behind what is drawn already: the inside of a
/// machine, mostly.
class LitOverlayPainter::Cover {
public:
    Cover(CLitGLFrameBuffer* target, const CLitMatRender& view, bool checkered)
        : m_pTarget(target), m_view(view), m_bCheckered(checkered) {}

    /// So many were drawn before it.
    bool Hides(CLitActor& actor, std::size_t drawn, sglGeoDrawer& drawer) {
        // Without a target nothing counts as hidden; DrawBatch passes null where its own drawing
        // can't cover anything.
        if (!m_pTarget) return false;
        // The depth map is costly, so it is renewed only when the count has doubled: at 250 drawn
        // actors, then at 500, then at 1000. In between the older map serves, which can miss newly
        // covered actors. The flush comes first so that queued geometry is in the depth that the
        // map reads.
        if (drawn >= m_nNext) {
            drawer.flush();
            m_map.emplace(*m_pTarget, m_view, m_bCheckered);
            m_nNext = 2 * drawn;
        }
        return m_map && m_map->IsHidden(actor.GetWorldBound());
    }

private:
    CLitGLFrameBuffer* const m_pTarget;
    const CLitMatRender& m_view;
    const bool m_bCheckered;
    std::optional<LitOcclusionMap> m_map;
    std::size_t m_nNext = MANY_COVERED;
};

// Cuts off the fraction: 127.9 gives 127, 300 gives 255 and -5 gives 0. The comparison is false
// for NaN, which therefore gives 0 too; converting such values directly would be undefined.
CLitColor WithOpacity(const CLitColor& color, float alpha) {
    return {color.m_nRed, color.m_nGreen, color.m_nBlue,
            std::uint8_t(alpha > 0 ? std::min(alpha, 255.0f) : 0)};
}

// Members are initialised in the order of their declaration, so the former pass is noted before
// the body replaces it. If the projection can't be set up, nothing has been pushed and the
// destructor has nothing to undo.
LitOverlayPainter::LitOverlayPainter(CLitRenderer& renderer, LitDrawPass pass)
    : m_renderer(renderer),
      m_dc(renderer.GetDC()),
      m_nFormerPass(renderer.GetDC().m_nPass),
      m_bBegun(renderer.GetViewportManager() && renderer.SetupCameraProjection()) {
    if (!m_bBegun) return;
    renderer.GetDC().m_nPass = CLitDC::GetCurrent().m_nPass = pass;
    renderer.BeginOverlay(false);
    // Drivers are known that restore only what was changed since the last push.
    glPushAttrib(DRAWN_STATE);
    CLitRenderer::DisableClipPlanes();
    for (const GLenum capability : {GL_STENCIL_TEST, GL_TEXTURE_2D, GL_FOG})
        glDisable(capability);
    // Of the lens's picture only a square is seen, which it has set as the scissor.
    const CLitRC& rc = *renderer.GetRC();
    // The scissor stays on only if the lens buffer exists and is the current target; elsewhere a
    // leftover rectangle would cut the drawing.
    const CLitGLFrameBuffer* const lens = rc.GetFrameBuffer(LIT_BUFFER_LENS);
    (lens && rc.GetTopFrameBuffer() == lens ? glEnable : glDisable)(GL_SCISSOR_TEST);
    glEnable(GL_NORMALIZE);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glPolygonStipple(GetCheckerStipple());
    SetLineWidth(1);
}

LitOverlayPainter::~LitOverlayPainter() {
    if (!m_bBegun) return;
    // Undone in the reverse order of the constructor: attributes, render state, then the matrices.
    glPopAttrib();
    m_renderer.PopRenderState();
    CLitRenderer::PopProjectionAndModelView();
    m_renderer.GetDC().m_nPass = m_nFormerPass;
}

// Falls back to the whole picture where no tighter area can be given: for an actor that draws
// itself, for an empty box, or if a corner isn't in front of the camera, where projecting it would
// give no usable position.
QRect LitOverlayPainter::GetScreenArea(Actors actors, int margin) const {
    const QRect whole({}, m_renderer.GetRC()->GetSize());
    CLitBBox box;
    for (CLitActor* const actor : actors) {
        if (!IsBatched(*actor)) return whole;
        box.Merge(actor->GetWorldBound());
    }
    CLitMatRender view;
    view.Capture();
    std::vector<sglVec3f> corners;
    box.GetCorners(corners);
    if (box.isEmpty() ||
        !std::ranges::all_of(corners, [&](const sglVec3f& at) { return view.IsInFront(at); }))
        return whole;
    const CLitBBox flat = view.ProjectBox(box, false);
    const QRectF area(QPointF(flat.min.x, flat.min.y), QPointF(flat.max.x, flat.max.y));
    // Clipped to the picture, then rounded outwards. An actor from x = 10.4 to 50.2 with a margin
    // of 16 reaches from -5.6 to 66.2, which becomes the pixels from 0 up to 67.
    return (area.adjusted(-margin, -margin, margin, margin) & QRectF(whole)).toAlignedRect();
}

void LitOverlayPainter::UseSceneDepth(Actors actors) const {
    const CLitRC& rc = *m_renderer.GetRC();
    CLitGLFrameBuffer* const scene = rc.GetFrameBuffer(LIT_BUFFER_SCENE);
    const CLitGLFrameBuffer* const target = rc.GetTopFrameBuffer();
    // The picture in the lens shows another part of the scene, with a depth of its own.
    if (scene && scene != target && !(target && target == rc.GetFrameBuffer(LIT_BUFFER_LENS)))
        scene->CopyDepthToTarget(GetScreenArea(actors, LINE_MARGIN));
}

// The result may hold actors that aren't covered: without a target, or with fewer than
// MANY_COVERED, all come back, and actors that draw themselves are kept at any size. Callers may
// rely only on the ones left out.
std::vector<CLitActor*> LitOverlayPainter::FindCovered(Actors actors) const {
    std::vector<CLitActor*> covered(actors.begin(), actors.end());
    CLitGLFrameBuffer* const target = m_renderer.GetRC()->GetTopFrameBuffer();
    if (!target || actors.size() < MANY_COVERED) return covered;
    CLitMatRender view;
    view.Capture();
    const LitOcclusionMap depths(*target, view);
    std::erase_if(covered, [&](CLitActor* actor) {
        return IsBatched(*actor) && depths.IsInFront(actor->GetWorldBound());
    });
    return covered;
}

template <class GetDrawables>
void LitOverlayPainter::DrawBatch(Actors actors, const CLitColor& color, bool shaded,
                                  GetDrawables get) const {
    // Saves what the tint, QuickPolygons and the switching of the front face change, so it has to
    // come before all of them.
    glPushAttrib(GL_ENABLE_BIT | GL_LIGHTING_BIT | GL_POLYGON_BIT | GL_STENCIL_BUFFER_BIT);
    SetTintMaterial(color, shaded);
    QuickPolygons quick(*this);
    LitCutAway cut(*m_renderer.GetViewport());
    CLitMatRender view;
    view.Capture();
    const sglPolytope<float> seen = view.GetSeenSpace();
    GLboolean writesDepth = GL_FALSE;
    glGetBooleanv(GL_DEPTH_WRITEMASK, &writesDepth);
    // Only opaque drawing that writes depth can hide later actors; with an alpha of 254 they would
    // shine through and must be drawn.
    const bool covers = writesDepth && color.m_nAlpha == 255 && !IsFrameInterrupted();
    const CLitOverlays& overlays = CLitOverlays::Of(m_renderer);
    Cover cover(covers ? m_renderer.GetRC()->GetTopFrameBuffer() : nullptr, view,
                quick.IsStippled());
    sglGeoDrawer drawer;
    bool wasMirrored = false;
    glFrontFace(GL_CCW);
    std::size_t count = 0;
    for (CLitActor* const actor : actors) {
        unsigned planes = seen.allPlanes();
        // The test for cover stands last because it may flush the drawer and read the depth. Only
        // actors that pass every test are counted, so the count tells Cover how much has been
        // drawn.
        if (!IsBatched(*actor) || overlays.IsLeftOut(*actor) ||
            !seen.testBound(actor->GetWorldBound(), planes) || cover.Hides(*actor, count, drawer))
            continue;
        // The question whether to stop is asked at the 50th, 100th and so on. Stopping leaves the
        // loop, not the method, so the state is still restored below.
        if (++count % ACTORS_PER_LOOK == 0 && HasToStop()) break;
        // A mirroring matrix reverses the winding of triangles, and culling and lighting would
        // take their backs for fronts. GL is told only on a change: ordinary, mirrored, mirrored,
        // ordinary makes two switches.
        const bool mirrored = CLitFrame::IsMirrored(actor->GetWorldFrame().GetMatrix());
        if (std::exchange(wasMirrored, mirrored) != mirrored)
            glFrontFace(mirrored ? GL_CW : GL_CCW);
        cut.DrawSeen(*actor, [&] {
            actor->PushWorldMatrix();
            for (const sglRef<sglDrawable>& drawable : get(*actor)) {
                quick.DrawNext(*drawable, drawer);
                drawer.draw(*drawable, *drawable->getStateSet(0));
            }
            // Queued drawables need this actor's matrix, so they are drawn before it is popped.
            drawer.flush();
            glPopMatrix();
        });
    }
    drawer.release();
    CLitRenderer::DisableClipPlanes();
    glPopAttrib();
}

// Works in two rounds: first the batched actors together, then the others in the order given. Both
// skip what the overlays leave out.
void LitOverlayPainter::DrawSurfaces(Actors actors, const CLitColor& color, bool shaded) const {
    // The return type is written out to hand on a reference; a deduced one would copy the list for
    // every actor.
    DrawBatch(actors, color, shaded, [](const CLitActor& actor) -> const LitDrawableList& {
        return actor.GetDrawables();
    });
    const CLitOverlays& overlays = CLitOverlays::Of(m_renderer);
    LitCutAway cut(*m_renderer.GetViewport());
    // Of a large selection, labels are drawn together.
    std::optional<sglDrawTogether> together;
    // DrawBatch turns the stipple off for itself, but its glPopAttrib has brought back the
    // caller's setting by now.
    if (glIsEnabled(GL_POLYGON_STIPPLE)) together.emplace();
    for (CLitActor* const actor : actors) {
        if (IsBatched(*actor) || overlays.IsLeftOut(*actor)) continue;
        const LitDrawableList& drawables = actor->GetDrawables();
        // Only an uncut actor with a single drawable that is no 2D overlay can join the group. Any
        // other flushes the group before it draws with its own state.
        if (together && drawables.size() == 1 && !actor->Is2dOverlay() && !cut.Cuts(*actor))
            together->begin(*drawables.front(), true);
        else
            sglDrawTogether::flush();
        cut.DrawSeen(*actor, [&] {
            glPushAttrib(GL_ENABLE_BIT | GL_LINE_BIT | GL_POLYGON_BIT | GL_DEPTH_BUFFER_BIT);
            glDisable(GL_CULL_FACE);
            // A 2D overlay would otherwise fail the test for the panel bit, which is set where
            // panels lie.
            if (actor->Is2dOverlay()) glDisable(GL_STENCIL_TEST);
            SetColor(color);
            actor->Draw(&m_renderer.GetDC());
            glPopAttrib();
        });
    }
    together.reset();
    CLitRenderer::DisableClipPlanes();
}

void LitOverlayPainter::DrawActors(Actors actors, const CLitColor& color) const {
    DrawSurfaces(actors, color, false);
}

void LitOverlayPainter::DrawShadedActors(Actors actors, const CLitColor& color) const {
    DrawSurfaces(actors, color, true);
}

void LitOverlayPainter::DrawOutlines(Actors actors, const CLitColor& color) const {
    // Unlike the surfaces, there is no second round: actors that aren't batched get no outline
    // here.
    DrawBatch(actors, color, false,
              [](const CLitActor& actor) { return actor.SelectOutline(actor.GetOutlineMode()); });
}

std::vector<CLitActor*> LitOverlayPainter::FindOutlined(Actors actors) const {
    const CLitVornic* const core = m_renderer.GetVornic();
    const CLitIOManager* const settings = core ? core->GetIOManager() : nullptr;
    // Without a document or settings, outlines count as not on demand, and every actor with a
    // built outline is taken.
    const bool onDemand = settings && settings->GetOutlineOnDemand();
    std::vector<CLitActor*> outlined;
    std::ranges::copy_if(actors, std::back_inserter(outlined),
                         onDemand ? &CLitActor::IsOutlineAttached : &CLitActor::IsOutlineBuilt);
    return outlined;
}

void LitOverlayPainter::DrawPoint(const sglVec3f& point, float size, const CLitColor& color) const {
    // Smoothing and size stay set until the painter ends. A size of 9 at a pixel ratio of 2 gives
    // 18 pixels.
    glEnable(GL_POINT_SMOOTH);
    glPointSize(size * m_renderer.GetDC().GetPixelRatio());
    SetColor(color);
    glBegin(GL_POINTS);
    glVertex3fv(point.data());
    glEnd();
}

void LitOverlayPainter::DrawBox(const CLitBBox& box, LitBBoxDrawMode mode, const CLitColor& color) {
    SetColor(color);
    // Replaces a width given by SetLineWidth, which has to be set again for lines drawn after the
    // box.
    glLineWidth(CLitDC::GetCurrent().GetPixelRatio());
    box.Draw(mode);
}

// Splits the colour between emission and diffuse light. Shaded, a red of 200 gives 110/255 by
// emission and up to 90/255 by light, so a surface facing the viewer has the full colour and one
// seen edge-on 55 percent of it. Unshaded, emission carries all 200/255 and no light is on. The
// modelview matrix must be the current one, as the light is placed through it.
void LitOverlayPainter::SetTintMaterial(const CLitColor& color, bool shaded) {
    constexpr float SHADED_SHARE = 0.45f;
    const auto scaled = [&](float share) {
        return sglVec4f{color.m_nRed * share, color.m_nGreen * share, color.m_nBlue * share,
                        float(color.m_nAlpha)} /
               255.0f;
    };
    glEnable(GL_LIGHTING);
    // With it on, the colours sent by the geometry would replace the material.
    glDisable(GL_COLOR_MATERIAL);
    glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, shaded && !glIsEnabled(GL_CULL_FACE));
    glMaterialfv(GL_FRONT_AND_BACK, GL_AMBIENT, scaled(0).data());
    glMaterialfv(GL_FRONT_AND_BACK, GL_SPECULAR, scaled(0).data());
    glMaterialfv(GL_FRONT_AND_BACK, GL_DIFFUSE, scaled(SHADED_SHARE).data());
    glMaterialfv(GL_FRONT_AND_BACK, GL_EMISSION, scaled(shaded ? 1 - SHADED_SHARE : 1).data());
    for (GLenum light = GL_LIGHT0; light <= GL_LIGHT7; ++light)
        glDisable(light);
    if (!shaded) return;
    constexpr float white[] = {1, 1, 1, 1}, fromViewer[] = {0, 0, 1, 0};
    glEnable(GL_LIGHT0);
    glLightfv(GL_LIGHT0, GL_DIFFUSE, white);
    glLightf(GL_LIGHT0, GL_SPOT_CUTOFF, 180);
    // GL transforms a light's position by the current matrix. Under identity the direction stays
    // fixed to the viewer, and the 0 in its last place makes it a direction instead of a point.
    glPushMatrix();
    glLoadIdentity();
    glLightfv(GL_LIGHT0, GL_POSITION, fromViewer);
    glPopMatrix();
}

void LitOverlayPainter::SetColor(const CLitColor& color) {
    glColor4ub(color.m_nRed, color.m_nGreen, color.m_nBlue, color.m_nAlpha);
}

void LitOverlayPainter::SetLineWidth(float width) const {
    // Limited before scaling, so no line gets thinner than one ordinary pixel: 0.5 at a ratio of 2
    // gives 2.
    glLineWidth(std::max(width, 1.0f) * m_renderer.GetDC().GetPixelRatio());
}

void LitOverlayPainter::SetDashed(bool on) const {
    // The pattern is two on, two off, and the factor stretches it: at a ratio of 2, four pixels on
    // and four off. Fractions are dropped, so 1.5 counts as 1.
    glLineStipple(std::max(1, int(m_renderer.GetDC().GetPixelRatio())), 0x3333);
    (on ? glEnable : glDisable)(GL_LINE_STIPPLE);
}

void LitOverlayPainter::ClearStencil() const {
    // glClear obeys the stencil mask, so the panel bit survives while panels are in use. The mask
    // stays set and the test on; callers choose function and operation next.
    glStencilMask(m_bBehindPanels ? ~PANELS : ~0u);
    glClearStencil(0);
    glClear(GL_STENCIL_BUFFER_BIT);
    glEnable(GL_STENCIL_TEST);
}

void LitOverlayPainter::ResetStencilTest() const {
    (m_bBehindPanels ? glEnable : glDisable)(GL_STENCIL_TEST);
    // Only the panel bit is compared: 0x05 passes, 0x80 and 0x81 fail.
    glStencilFunc(GL_EQUAL, 0, PANELS);
    glStencilOp(GL_KEEP, GL_KEEP, GL_KEEP);
}

void LitOverlayPainter::SetOneLayer(bool on) const {
    if (!on) return ResetStencilTest();
    ClearStencil();
    // The first surface finds 0, draws and raises it to 1, so the next one fails. Under a panel
    // the value is at least 0x80 and nothing is drawn. Surfaces that fail the depth test don't
    // count. Each call with true clears the lower bits and starts a new layer.
    glStencilFunc(GL_EQUAL, 0, ~0u);
    glStencilOp(GL_KEEP, GL_KEEP, GL_INCR);
}

void LitOverlayPainter::SetBehindPanels(bool on) {
    // Has to be false here so that ClearStencil clears the old panel bits as well and leaves them
    // writable for the step below.
    m_bBehindPanels = false;
    // The picture in the lens has no panels.
    if (on && m_renderer.m_switches.m_bOverlays) {
        ClearStencil();
        glStencilFunc(GL_ALWAYS, PANELS, ~0u);
        // Replaces in all three cases, so a panel is marked even where its depth test fails.
        glStencilOp(GL_REPLACE, GL_REPLACE, GL_REPLACE);
        LitRunOverlayStep(LitOverlayStep::LIT_PANEL_DEPTHS, m_renderer);
        m_bBehindPanels = true;
    }
    ResetStencilTest();
}
