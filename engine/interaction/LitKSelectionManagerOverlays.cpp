/*
 * Tells whether the selection needs a drawing pass over the scene and draws that pass. HasOverlays
 * answers from the same state that DrawSelectionOverlays reads later, so an overlay added to one
 * needs its condition in the other. The drawing goes in a fixed order: marked objects, link
 * symbols, gizmos, the frame of the assembly level and the pulse. The functions ahead of the class
 * methods each prepare one of these layers and leave early when it has nothing to show.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/interaction/LitInteraction.h"
#include "engine/passes/overlays/LitOverlayPainter.h"
#include "engine/passes/overlays/LitOverlays.h"
#include "engine/render/renderer/LitFlatDrawing.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/scene/tree/LitTreeCtrlViz.h"
#include "engine/selection/LitBranches.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"

#include <algorithm>

// What is laid over the picture of the scene for the selection.

namespace {

/// The actors that show the selection. Of assemblies these are the parts, not what annotates them.
std::vector<CLitObject*> CollectMarkedActors(const CLitKSelectionManager::Groups& groups,
                                             bool assemblies) {
    // Assemblies contribute the actors of their branches, and selected actors contribute
    // themselves. Branches are walked for top-level groups alone, so an assembly inside another
    // selected one isn't walked a second time.
    std::vector<CLitActor*> actors;
    for (CLitKAssyGroup* const group : KeepTopLevel(groups))
        if (!group->AsActor()) CollectBranchActors(group, actors, false);
    for (CLitKAssyGroup* const group : groups)
        if (CLitActor* const actor = group->AsActor()) actors.push_back(actor);
    // An actor selected along with an assembly above it can come out of both loops. std::unique
    // drops neighbours only, so equal pointers have to be sorted next to each other first.
    std::ranges::sort(actors);
    actors.erase(std::unique(actors.begin(), actors.end()), actors.end());
    // Special actors give way only where something else is marked. With two parts and one special
    // actor the two parts remain; with the special actor alone all_of is true and it stays, or
    // nothing would show the selection.
    if (assemblies && !std::ranges::all_of(actors, &CLitActor::IsSpecialActor))
        std::erase_if(actors, [](const CLitActor* actor) {
            const auto* const listed = dynamic_cast<const CLitTreeCtrlViz*>(actor);
            return actor->IsSpecialActor() && !(listed && listed->IsAlwaysListed());
        });
    return {actors.begin(), actors.end()};
}

/// Those of the selected groups; without a selection all, while mechanisms can be dragged.
void DrawLinkSymbols(CLitRenderer& renderer, const CLitKSelectionManager::Groups& groups) {
    const CLitKinematicManager* const kinematics = renderer.GetVornic()->GetKinematicManager();
    if (!kinematics || kinematics->GetLinks().empty()) return;
    const LitOverlayPainter painter(renderer, LIT_PASS_ORDINARY);
    if (!painter) return;
    if (groups.empty() && kinematics->IsFreeDragging()) kinematics->DrawLinkGizmos();
    for (CLitKAssyGroup* const group : groups)
        kinematics->DrawLinkGizmo(*group);
}

// At 800 x 600 and a pixel ratio of 1 the upper and lower bars are 800 x 3, at y 0 and 597. The
// side bars are 3 x 594 and start at y 3: the colour lets the scene through, and bars that
// overlapped would make the corners stand out.
void DrawAssemblyFrame(const CLitViewport& viewport) {
    const CLitColor color = WithOpacity(viewport.GetManager()->GetSelectionAssyColor(), 128);
    const double band = 3 * viewport.GetPixelRatio();
    const QSizeF size = viewport.GetSize();
    const LitFlatDrawing flat(true);
    glDisable(GL_SCISSOR_TEST);
    glEnable(GL_BLEND);
    for (const double y : {0.0, size.height() - band})
        flat.DrawRect({0, y, size.width(), band}, color);
    for (const double x : {0.0, size.width() - band})
        flat.DrawRect({x, band, band, size.height() - 2 * band}, color);
}

// The pulse rests while the animation runs or the view is being dragged. Actors are drawn one by
// one because each brings its own colour.
void DrawPulse(CLitRenderer& renderer, const LitPulsingActors& pulsing) {
    const CLitKKeyframer* const keyframer = renderer.GetVornic()->GetKeyframer();
    const CLitNavigator* const navigator = renderer.GetViewport()->GetNavigator();
    if ((keyframer && keyframer->IsRunning()) || (navigator && navigator->IsDragged())) return;
    const LitOverlayPainter painter(renderer, LIT_PASS_HIGHLIGHT);
    if (!painter) return;
    glEnable(GL_POLYGON_STIPPLE);
    for (const auto& held : pulsing.GetActors())
        if (CLitActor* const actor = held.get();
            actor->IsVisible() && !actor->IsSelectionExcluded())
            painter.DrawActors({&actor, 1}, actor->GetPulseColor());
}

} // namespace

// Links count even when no group is selected, since DrawLinkSymbols shows them all while free
// dragging is on. True therefore means that the pass may have something to draw, not that it will.
bool CLitKSelectionManager::HasOverlays() const {
    const CLitKinematicManager* const kinematics =
        m_pVornic ? m_pVornic->GetKinematicManager() : nullptr;
    const bool hasFrame =
        m_bAssemblyLevel && m_pVornic && m_pVornic->m_switches.m_bAssemblySelectionIndicator;
    return HasSelectedGroup() || hasFrame || (m_bPulseOn && m_pulsingActors.GetPeriod()) ||
           (kinematics && !kinematics->GetLinks().empty());
}

void CLitKSelectionManager::DrawSelectionOverlays(CLitDC& dc) {
    CLitRenderer* const renderer = dc.GetRenderer();
    if (!renderer || !renderer->GetVornic()) return;
    const LitCurrentDC current(dc);
    CLitOverlays& overlays = CLitOverlays::Of(*renderer);

    // The list may be empty; front() is read only after the size has been found to be 1.
    const Groups groups = GetSelectedGroups();
    // A single assembly has a box and handles of its own.
    const bool isAssembly = groups.size() == 1 && !groups.front()->AsActor();
    overlays.DrawSelectedObjects(CollectMarkedActors(groups, m_bAssemblyMode || m_bAssemblyLevel),
                                 !isAssembly);
    if (isAssembly) overlays.DrawSelectedObjects({groups.front()}, true);
    DrawLinkSymbols(*renderer, groups);

    if (!groups.empty() && CLitPreferences::GetInstance().GetGizmos()) {
        const std::vector<CLitGizmo*> gizmos = GetGizmos();
        // The scale belongs to the view that is drawn now. It is renewed before the drawing
        // because another viewport may have set it for itself.
        for (CLitGizmo* const gizmo : gizmos)
            gizmo->UpdateScreenScale(&dc);
        overlays.DrawObjectsOnTop({gizmos.begin(), gizmos.end()});
    }
    if (m_bAssemblyLevel && m_pVornic->m_switches.m_bAssemblySelectionIndicator)
        DrawAssemblyFrame(*dc.GetViewport());
    if (m_bPulseOn && m_pulsingActors.GetPeriod()) DrawPulse(*renderer, m_pulsingActors);
}
