/*
 * Renders what the lens shows into a picture of its own and lays that over the finished viewport.
 * PrepareFrame marks the picture stale; DrawLensContent fills it, at once where there are no frame
 * buffers, else when DrawLensOverlay next needs it. DrawLensOverlay also takes it anew when the
 * highlighted sensor has changed, then draws the ring and marks, and Draw adds handles and a
 * tooltip. The stale flag and the remembered highlight tie these steps together.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/paper/lens/LitDigger.h"
#include "engine/paper/lens/LitLensMarks.h"
#include "engine/passes/overlays/LitOverlays.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitSensor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCurrentDC.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"
#include "sgl/draw/sglView.h"

#include <QScopedValueRollback>

// The lens keeps a picture of its own and lays it over the viewport's: while only the lens changes,
// the scene around it isn't drawn again.

bool CLitDigger::HasContent() const {
    // When this is false, DrawLensContent leaves the picture cleared: at depth 0, without light or
    // centre of interest, no actors are rendered for the lens.
    return GetDepth() > 0 || GetCurrentRenderer().m_bLightOn || UsesInterest();
}

// Whoever makes an image turns the messages off.
bool CLitDigger::IsOnScreen() const { return GetViewport()->GetRenderer().m_switches.m_bMessages; }

// HitWidget asks this too, so handles that aren't drawn can't be grabbed; the ring alone stays
// within reach.
bool CLitDigger::ShowTools() const {
    if (!IsReady() || !IsOnScreen()) return false;
    const CLitVornic& core = *GetViewport()->GetVornic();
    return !(core.GetKeyframer() && core.GetKeyframer()->IsRunning());
}

// A renderer's button has the same number as the renderer's place in m_renderers, which is why the
// default case can compare it with m_nRenderer.
bool CLitDigger::IsButtonActive(LitLensButton kind) const {
    switch (kind) {
    case LIT_BUTTON_TOOLS:
        return m_dToolsSpread > 0;
    case LIT_BUTTON_LIGHT:
        return m_drag == Drag::LIT_LIGHT;
    case LIT_BUTTON_INTEREST:
        return m_drag == Drag::LIT_INTEREST;
    case LIT_BUTTON_LOCK:
        return GetCurrentRenderer().HasLockedActors();
    default:
        return kind == m_nRenderer;
    }
}

// The picture

void CLitDigger::PrepareFrame() {
    m_bPictureStale = true;
    // In a frame buffer the picture can wait until it is needed.
    if (IsReady() && !GetViewport()->GetRenderContext()->UsesFrameBuffers()) DrawLensContent();
}

void CLitDigger::DrawLensContent() {
    // Cleared before the early returns, so that a lens with nothing to show counts as up to date
    // and DrawLensOverlay doesn't come back here for it.
    m_bPictureStale = false;
    m_picture.Clear();
    if (!IsReady()) return;
    // Noted even if the picture stays empty, or DrawLensOverlay would find a difference at each
    // call.
    m_pPictureHighlight = GetHighlightedSensor();
    CLitDigRenderer& lens = GetCurrentRenderer();
    const LitLensView view = MakeView(lens.GetScale());
    const QRect square = view.GetTargetSquare();
    if (!HasContent() || square.isEmpty()) return;

    CLitRenderer& renderer = GetViewport()->GetRenderer();
    const LitCurrentDC dc(renderer.GetDC());
    const Actors actors = CollectLensActors(view, lens.NeedsRayOrder());
    // The clip plane depends on both the view and the actors, so it is fitted after they are
    // collected and before anything is rendered.
    if (&lens == &GetClipPlaneRenderer()) GetClipPlaneRenderer().FitTo(view, actors);
    m_view->setScissor({{square.x(), square.y(), square.width(), square.height()}});
    SetFrameBudgetStart();
    m_picture.Take(*renderer.GetRC(), view, [&] {
        const LitLensView::Scope throughLens(view);
        lens.RenderLensActors(renderer, *m_view, actors);
        // Images get the actors without selection or highlight.
        if (!IsOnScreen()) return;
        // Only what can be picked is lit.
        lens.BeginPick(renderer);
        DrawSelection(actors);
        lens.EndPick(renderer);
    });
    renderer.CaptureFrameMatrices();
}

// An actor highlighted by the query manager comes first, even if hover highlighting is off;
// otherwise it is the first hovered sensor, or null.
CLitSensor* CLitDigger::GetHighlightedSensor() const {
    const CLitQueryManager* const tools = GetViewport()->GetVornic()->GetQueryManager();
    if (CLitActor* const aimedAt = tools ? tools->GetHighlightedActor() : nullptr) return aimedAt;
    const CLitKSelectionManager* const selections = GetViewport()->GetSelectionManager();
    if (!selections || !selections->IsHighlightEnabled()) return nullptr;
    const std::vector<CLitSensor*> hovered = selections->GetHoveredSensors();
    return hovered.empty() ? nullptr : hovered.front();
}

// Selection marks must not appear for actors that the renderer didn't draw. With candidates A, B
// and C of which ChooseDrawn keeps A, the overlays leave out B and C.
void CLitDigger::DrawSelection(const Actors& candidates) {
    CLitRenderer& renderer = GetViewport()->GetRenderer();
    CLitKSelectionManager* const selections = GetViewport()->GetSelectionManager();
    if (!selections || !renderer.GetOverlays()) return;
    // The lens leaves out what lies on the sheet.
    const QScopedValueRollback widgets(renderer.m_switches.m_bOverlays, false);
    const auto drawn = GetCurrentRenderer().ChooseDrawn(candidates);
    Actors leftOut = candidates;
    std::erase_if(leftOut, [&drawn](CLitActor* actor) { return drawn.contains(actor); });
    CLitOverlays& overlays = CLitOverlays::Of(renderer);
    overlays.LeaveOut(leftOut);
    if (selections->HasOverlays()) selections->DrawSelectionOverlays(renderer.GetDC());
    overlays.DrawObjectHighlight(GetHighlightedSensor());
    // The list belongs to the renderer's shared overlays; left filled, it would hide marks outside
    // the lens as well.
    overlays.LeaveOut({});
}

// Over the viewport's picture

void CLitDigger::DrawLensOverlay() {
    if (!IsReady()) return;
    CLitRenderer& renderer = GetViewport()->GetRenderer();
    const LitCurrentDC dc(renderer.GetDC());
    if (m_bPictureStale || m_pPictureHighlight != GetHighlightedSensor()) {
        // Without frame buffers the picture is taken from the window before a whole frame.
        if (GetViewport()->GetRenderContext()->UsesFrameBuffers())
            DrawLensContent();
        else if (IsOnScreen())
            GetViewport()->DrawSoon();
    }

    const LitLensCircle circle = GetCircle();
    const LitLensView view = MakeView();
    glDisable(GL_SCISSOR_TEST);
    CLitRenderer::ResetTextureUnits();
    m_picture.DrawTexturedDisk(*renderer.GetRC(), view, circle);
    // A capture takes the bare disk, without ring, cross or pointer.
    if (renderer.GetViewportManager()->m_bDiggerCapture) return;

    const LitLensDrawing drawing(circle);
    if (GetSourceWidget()) DrawLensHatch(circle);
    m_ring.Draw(false);
    DrawLensCross();
    // Projecting may give no pixel, and then there is no pointer. It is drawn during the drag as
    // well, before the interest is switched on.
    if (const std::optional<QPointF> pixel = view.Project(m_interest); pixel && UsesInterest())
        DrawLensPointer(circle, *pixel);
}

void CLitDigger::Draw() {
    DrawLensOverlay();
    if (!ShowTools()) return;
    const LitCurrentDC dc(GetViewport()->GetRenderer().GetDC());
    DrawHandles();
    if (!CLitPreferences::GetInstance().GetHighLighting()) return;
    // The handle being dragged explains itself first; OnMouseMove clears m_pHovered during a drag,
    // so the last case is for a resting lens.
    if (m_drag == Drag::LIT_DEPTH)
        m_slider.ShowTooltip();
    else if (m_drag == Drag::LIT_RADIUS)
        m_tab.ShowTooltip();
    else if (m_pHovered)
        m_pHovered->ShowTooltip();
}

void CLitDigger::DrawHandles() const {
    const LitLensDrawing drawing(GetCircle());
    m_slider.Draw(false);
    m_tab.Draw(false);
    // While the radius changes, the arrow is drawn twice: a translucent grey shadow, shifted by 3
    // units, and the pale arrow over it. The pushed matrix keeps the shift from the second one.
    if (m_drag == Drag::LIT_RADIUS) {
        glPushMatrix();
        glTranslatef(3, -3, 0);
        glColor4ub(128, 128, 128, 32);
        m_tab.DrawArrow();
        glPopMatrix();
        glColor3ub(255, 255, 204);
        m_tab.DrawArrow();
    }
    if (m_drag == Drag::LIT_LIGHT && GetCurrentRenderer().m_bLightOn)
        DrawLightGizmo(GetCircle(), GetCurrentRenderer().m_lightPosition);
    for (const auto& button : m_buttons)
        if (ShowsButton(button->GetKind())) button->Draw(false);
    // Drawn a second time, highlighted, after the rest, so that no neighbour covers it.
    if (m_pHovered) m_pHovered->Draw(true);
}
