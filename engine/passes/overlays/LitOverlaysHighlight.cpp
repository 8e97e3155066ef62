/*
 * Shows what the pointer is over: tinted actors with their edges and box, or instead of these a
 * hovered curve or a picked point, and then the anchors. DrawSelectionHighlight leads the way and
 * sorts the actors into groups that differ in colour. The helpers share one painter and work by
 * switching the depth function, so that visible and covered parts look different; they hand it
 * back as GL_ALWAYS. A single callout also highlights the part it points at, through a second
 * round of the same methods.
 */
#include "engine/annotations/callouts/LitCalloutManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/geometry/math/LitCurve.h"
#include "engine/passes/overlays/LitOverlayPainter.h"
#include "engine/passes/overlays/LitOverlays.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/selection/LitBranches.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/values/LitLink.h"
#include "platform/Texts.h"

#include <algorithm>
#include <functional>
#include <memory>

#include <GL/glu.h>

// What lies under the pointer.

namespace {

constexpr int TEXT_KEEP_ATTACHED = 11423;

/// Both sides of two-sided surfaces are blended, so each gets half.
float GetHighlightIntensity(const CLitRenderer& renderer) {
    // A factor of 1 gives 1 for one-sided drawing and 0.5 for two-sided.
    const float factor = CLitPreferences::GetInstance().GetImageIntensityFactor();
    return renderer.IsTwoSided() ? factor / 2 : factor;
}

/// Tints what is seen of the actors and traces their edges.
void TintHovered(const LitOverlayPainter& painter, const CLitRenderer& renderer,
                 const LitActorList& actors, const CLitColor& color) {
    // Expects the scene's depth to be in place and the polygon offset to be set, both of which
    // DrawHoveredActors does. The first pass reaches what the scene leaves visible, the second
    // what it covers.
    if (actors.empty()) return;
    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    const CLitColor edgeColor(0, 64, 0);
    glDepthFunc(GL_LEQUAL);
    // Three pixels wide at an intensity of 1, two when surfaces are two-sided.
    painter.SetLineWidth(2 * GetHighlightIntensity(renderer) + 1);
    painter.DrawActors(actors, color);
    for (CLitActor* const actor : actors) {
        LitOverlayPainter::SetColor(WithOpacity(color, 64));
        actor->DrawChildren(&CLitDC::GetCurrent());
    }
    if (preferences.GetSelectionHiddenEdges()) {
        const std::vector<CLitActor*> outlined = painter.FindOutlined(actors);
        painter.DrawOutlines(outlined, edgeColor);
        // From here on only what lies behind the scene passes. The polygon offset pulls the
        // actors' own visible faces in front of their stored depth, so these fail and aren't
        // tinted again.
        glDepthFunc(GL_GREATER);
        painter.SetLineWidth(1);
        painter.SetDashed(true);
        // Nothing hides what lies on the sheet: it would be tinted twice.
        LitActorList inScene = actors;
        std::erase_if(inScene, std::mem_fn(&CLitActor::Is2dOverlay));
        painter.SetOneLayer(true);
        // A quarter of the visible tint: an alpha of 128 becomes 32.
        painter.DrawActors(inScene, WithOpacity(color, color.m_nAlpha / 4.0f));
        painter.SetOneLayer(false);
        painter.DrawOutlines(outlined, edgeColor);
        painter.SetDashed(false);
    }
    // The curves that follow show through everything, and the next group starts from the same
    // state.
    glDepthFunc(GL_ALWAYS);
    painter.SetLineWidth(1);
    if (renderer.m_switches.m_bHoverCurves && preferences.GetCurvesHighLighting())
        painter.DrawOutlines(actors, {0, 255, 0});
}

// Solid lines where the box is in front of the scene, dashed ones behind it, and red corners
// regardless of depth. Actors that aren't of the product don't enlarge the box.
void DrawHoverBox(const LitActorList& actors, const CLitColor& color) {
    CLitBBox box;
    for (CLitActor* const actor : actors)
        if (IsOfProduct(*actor)) box.Merge(actor->GetWorldBound());
    glDepthFunc(GL_LESS);
    LitOverlayPainter::DrawBox(box, LIT_BBOX_OUTLINE, WithOpacity(color, 48));
    glDepthFunc(GL_GREATER);
    LitOverlayPainter::DrawBox(box, LIT_BBOX_DASHED, WithOpacity(color, 48));
    glDepthFunc(GL_ALWAYS);
    LitOverlayPainter::DrawBox(box, LIT_BBOX_CORNERS, {255, 0, 0});
}

// The box appears only if every object is a group with an actor of its own and no remaining actor
// is hidden, ground or a hot spot. One exception drops the box for all, but not the tint.
void DrawHoveredActors(LitOverlayPainter& painter, const CLitRenderer& renderer,
                       const CLitKSelectionManager& selection,
                       const std::vector<CLitObject*>& objects) {
    const CLitViewport::HotSpotMap& hotSpots = renderer.GetViewport()->GetHotSpotMap();
    LitActorList all, plain, selected, linked;
    bool boxed = true;
    for (CLitObject* const object : objects) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(object);
        boxed = boxed && group && group->AsActor();
        if (group) CollectBranchActors(group, all, false);
    }
    // Done before the box is decided, so actors dropped here can't prevent it.
    std::erase_if(all, [&renderer](const CLitActor* actor) {
        return actor->IsSelectionExcluded() ||
               (actor->Is2dOverlay() && !renderer.m_switches.m_bOverlays);
    });
    for (CLitActor* const actor : all) {
        // The lists below don't overlap, and a link counts before selection: an actor that is both
        // linked and selected is tinted as linked.
        boxed = boxed && actor->IsShown() && !actor->IsGround() && !hotSpots.contains(actor);
        (actor->GetLink().IsDefined()                ? linked
         : selection.GetSelection()->Contains(actor) ? selected
                                                     : plain)
            .push_back(actor);
    }
    if (all.empty()) return;

    const CLitViewportPropSet& settings = *renderer.GetViewportManager();
    const CLitColor assemblyColor = settings.GetHighLightAssyColor();
    const CLitColor color =
        selection.IsAssemblyModeEffective() ? assemblyColor : settings.GetHighLightColor();
    const float factor = CLitPreferences::GetInstance().GetImageIntensityFactor();
    const float alpha = renderer.GetRC()->UsesFrameBuffers() ? 128 : 64;
    // A single actor that isn't on a panel is enough to put the whole highlight behind the panels.
    painter.SetBehindPanels(!std::ranges::all_of(all, LitIsOnPanels));
    painter.UseSceneDepth(all);
    glEnable(GL_POLYGON_OFFSET_FILL);
    // Draws the faces slightly nearer than the scene did. Without it they would compete with their
    // own stored depth and the tint would come out patchy.
    glPolygonOffset(-2, -2);
    TintHovered(painter, renderer, plain, WithOpacity(color, alpha * factor));
    TintHovered(painter, renderer, selected, WithOpacity(assemblyColor, 150 * factor));
    TintHovered(painter, renderer, linked, WithOpacity({255, 255, 0}, 150 * factor));
    if (boxed) DrawHoverBox(all, color);
    painter.SetBehindPanels(false);
}

/// A line or an arc of the actor's outline, which is given in the actor's coordinates.
void DrawHoveredFeature(const LitOverlayPainter& painter, const CLitCurve& feature,
                        const CLitActor* actor) {
    // Without an actor the feature is drawn in the coordinates that are current, and the pop
    // restores the matrix either way.
    glPushMatrix();
    if (actor) glMultMatrixf(actor->GetWorldFrame().GetMatrix().data());
    LitOverlayPainter::SetColor({255, 0, 0, 196});
    painter.SetLineWidth(3);
    feature.Render(true);
    painter.SetLineWidth(1);
    glPopMatrix();
}

/// A disc on the surface with an arrow along its normal.
void DrawPickedPoint(const LitOverlayPainter& painter, const CLitAxis& point, float size) {
    // Everything scales with `size`. For 60, the disc has a radius of 10, the dashed tail reaches
    // 30 behind the surface, the shaft 60 in front of it, and the tip ends at 90.
    const auto drawAxis = [](float length) {
        glBegin(GL_LINES);
        glVertex3f(0, 0, 0);
        glVertex3f(0, 0, length);
        glEnd();
    };
    const std::unique_ptr<GLUquadric, decltype(&gluDeleteQuadric)> quadric(gluNewQuadric(),
                                                                           &gluDeleteQuadric);
    CLitFrame frame;
    frame.SetFromOriginAndZAxis(point.GetOrigin(), point.GetDirection());
    // Makes the point the origin and its normal the z axis, which the shapes below rely on. The
    // glPopMatrix at the end takes this back.
    frame.PushGLMatrix();
    // The disc has to be visible from behind the surface too.
    glDisable(GL_CULL_FACE);
    LitOverlayPainter::SetColor({255, 0, 0, 204});
    gluDisk(quadric.get(), 0, size / 6, 64, 1);
    CLitRenderer::SmoothLines();
    glEnable(GL_LINE_STIPPLE);
    // Read from the lowest bit: 4 pixels on, 6 off, 2 on, 4 off.
    glLineStipple(1, 0x0C0F);
    drawAxis(-size / 2);
    glDisable(GL_LINE_STIPPLE);
    // The larger black point goes first and remains as a rim around the yellow one.
    painter.DrawPoint({}, 8, {0, 0, 0});
    painter.DrawPoint({}, 6, {255, 255, 0});
    LitOverlayPainter::SetColor({255, 0, 0});
    painter.SetLineWidth(2);
    drawAxis(size);
    // gluCylinder starts at z = 0, so the origin moves to the end of the shaft.
    glTranslatef(0, 0, size);
    gluCylinder(quadric.get(), size / 6, 0, size / 2, 16, 1);
    glPopMatrix();
}

// The prompt names the highlighted actor only while an anchor is dragged and only if that actor is
// a text other than a callout.
void DrawDraggedAnchor(const CLitKSelectionManager& selection, const CLitVornic& core) {
    CLitAnchor* const anchor = selection.GetDraggedAnchor();
    if (!anchor) return;
    anchor->DrawHighlight(&CLitDC::GetCurrent());
    const CLitActor* const text = selection.GetHighlightedActor();
    if (text && text->IsTextActor() && !text->IsCallout())
        core.GetIOManager()->ShowPrompt(platform::text(TEXT_KEEP_ATTACHED) + QStringLiteral(" : ") +
                                        text->GetDisplayName());
}

/// The part that a callout points at; null for other objects.
CLitActor* FindCalloutTarget(CLitObject* object) {
    // Takes the first suitable owner in the order of the anchor map. Owners that are callouts are
    // passed over, which also ends the recursion in DrawSelectionHighlight after one step.
    const auto* const callout = dynamic_cast<CLitActor*>(object);
    if (!callout || !callout->IsCallout()) return nullptr;
    for (const auto& [id, anchor] : callout->GetAnchorMap())
        if (auto* const owner = dynamic_cast<CLitActor*>(anchor->GetOwner());
            owner && !owner->IsCallout())
            return owner;
    return nullptr;
}

} // namespace

void CLitOverlays::DrawSelectionHighlight(const std::vector<CLitObject*>& objects, bool) {
    const CLitVornic* const core = m_renderer.GetVornic();
    const CLitKSelectionManager* const selection = core ? core->GetSelectionManager() : nullptr;
    if (objects.empty() || !selection) return;
    if (LitOverlayPainter painter(m_renderer, LIT_PASS_HIGHLIGHT); painter) {
        const CLitCurve* const feature = selection->GetHoveredFeature();
        const CLitAxis* const point = selection->GetHoveredAxis();
        // A hovered curve or point replaces the tint of the actors, while anchors are drawn in
        // both cases.
        if (!feature && !point) DrawHoveredActors(painter, m_renderer, *selection, objects);
        for (CLitObject* const object : objects)
            if (auto* const group = dynamic_cast<CLitKAssyGroup*>(object);
                group && group->GetAnchorCount() && !group->IsCameraActor() &&
                (m_renderer.m_switches.m_bOverlays || !group->Is2dOverlay()))
                group->DrawAnchors(&m_renderer.GetDC());
        DrawDraggedAnchor(*selection, *core);
        if (feature) DrawHoveredFeature(painter, *feature, selection->GetHighlightedActor());
        if (point)
            DrawPickedPoint(painter, *point,
                            m_renderer.GetCamera()->GetScaleAtPoint(point->GetOrigin()));
    }
    // Comes after the painter's scope has closed, because the call creates a painter of its own.
    // For anything but a callout the target is null and nothing happens.
    if (objects.size() == 1) DrawObjectHighlight(FindCalloutTarget(objects.front()));
}

void CLitOverlays::DrawObjectHighlight(CLitObject* object) {
    // Gizmos are the sensors that belong to no assembly.
    auto* const sensor = dynamic_cast<CLitSensor*>(object);
    // A sensor that is also a group takes the other path. Null fails both tests and draws nothing.
    if (sensor && !dynamic_cast<CLitKAssyGroup*>(sensor))
        DrawYellowHighlight(*sensor);
    else if (object)
        DrawSelectionHighlight({object}, true);
}

void CLitOverlays::DrawYellowHighlight(CLitDraw& object) {
    const LitOverlayPainter painter(m_renderer, LIT_PASS_HIGHLIGHT);
    if (!painter) return;
    // At a factor of 1 the alpha is 128, or 64 with two-sided surfaces.
    LitOverlayPainter::SetColor(
        WithOpacity({255, 255, 0}, GetHighlightIntensity(m_renderer) * 128));
    object.Draw(&m_renderer.GetDC());
}
