/*
 * Runs one interactive tool at a time and passes it mouse, key, timer and selection events.
 * PushQuery puts a tool into m_query and LetGo takes it out, with prompt, timer, preview and
 * animation hold following along. A click or move fills a LitPick step by step and offers it to
 * handler after handler until one accepts. Handlers may end or replace the tool, so callers keep
 * their own reference and AfterStep looks at m_query afresh. Previews are drawn over the finished
 * picture, and m_bPreviewShown records that one must be erased.
 */
#include "engine/views/LitQueryManager.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitSnapManager.h"
#include "engine/render/gl/LitClipPlanes.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitIRenderPasses.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/selection/LitITextEditing.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitSelection.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitCurrentDC.h"
#include "engine/viewport/LitLensLook.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryPicking.h"

#include <QScopedValueRollback>
#include <QScopeGuard>

#include <GL/gl.h>

// Its constructor runs during static initialisation, so the manager is registered without any call
// from this code.
static const LitManagerRegistrar<CLitQueryManager, CLitIObsQueries> s_queryManagerRegistrar;

CLitQueryManager::~CLitQueryManager() = default;

// Tools

bool CLitQueryManager::PushQuery(const LitForwardRef<CLitQuery>& query) {
    if (!query) return false;
    // Taken before the old tool ends, because the passed reference may be to the very tool that
    // EndActiveQuery lets go.
    const LitRef<CLitQuery> next(query.get());
    EndActiveQuery();
    CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    CLitKSelectionManager* const selections = viewport ? viewport->GetSelectionManager() : nullptr;
    // Both let go of the animation.
    if (selections) selections->SetRedlineMode(false);
    // Must follow EndActiveQuery: ending the old tool may arm autoplay again through
    // ReleasePlayback, and this takes hold of it once more for the new tool.
    HoldPlayback();
    if (CLitITextEditing* const text = selections ? selections->GetTextEditing() : nullptr)
        text->ValidateTextEdit();
    m_query = next;
    // StepBack compares this with the newest step later, to tell whether the history has changed
    // since the tool began.
    m_pStepBefore = GetNewestStep();
    ShowPrompt();
    Send(&CLitIObsQueries::OnQueryStarted, this, next.get());
    if (viewport && next->m_nTimerPeriod > 0)
        viewport->SetTimer(CLitViewport::LIT_TIMER_QUERY, next->m_nTimerPeriod);
    return true;
}

// The timer is killed and m_query emptied before observers hear of the end, so one of them may
// call PushQuery from OnQueryDone. The local reference keeps the old tool alive until that message
// is sent.
void CLitQueryManager::LetGo() {
    if (CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr)
        viewport->KillTimer(CLitViewport::LIT_TIMER_QUERY);
    const LitRef<CLitQuery> ended = std::exchange(m_query, nullptr);
    ErasePreview();
    m_rememberedHit.reset();
    if (CLitSnapManager* const snap = m_pVornic ? m_pVornic->GetSnapManager() : nullptr)
        snap->ShowSnapMarkers(false);
    Send(&CLitIObsQueries::OnQueryDone, this, ended.get());
    // The prompt and the animation hold then belong to the next tool. m_bHoldsPlayback is still
    // set from before, so playback is armed again when that tool ends.
    if (m_query) return; // somebody has begun the next one
    ShowPrompt();
    ReleasePlayback();
    Send(&CLitIObsQueries::OnNoActiveQuery, this);
}

// Sets the flag only when there was something to stop. An animation that stood still before the
// tool began is therefore not started by ReleasePlayback, and a second call while already holding
// leaves the flag as it is.
void CLitQueryManager::HoldPlayback() {
    CLitKKeyframer* const keyframer = m_pVornic ? m_pVornic->GetKeyframer() : nullptr;
    if (!keyframer || !(keyframer->IsRunning() || keyframer->IsAutoPlayArmed())) return;
    keyframer->Stop(true);
    m_bHoldsPlayback = true;
}

void CLitQueryManager::ReleasePlayback() {
    if (std::exchange(m_bHoldsPlayback, false)) m_pVornic->GetKeyframer()->ArmAutoPlay();
}

void CLitQueryManager::EndActiveQuery() {
    if (m_query) LetGo();
}

void CLitQueryManager::EndAllQueries() {
    if (!m_query) return;
    // Reset comes first, while the tool is still the active one; EndActiveQuery lets go without
    // it.
    m_query->Reset();
    LetGo();
}

// The tool may first take back a step of its own. If it has none and the history's newest step is
// still the one from its start, the tool itself ends. False means that nothing was done here:
// there is no tool, or the history has moved on since.
bool CLitQueryManager::StepBack() {
    if (!m_query) return false;
    if (m_query->StepBack()) {
        ErasePreview();
        ShowPrompt();
        return true;
    }
    if (m_pStepBefore != GetNewestStep()) return false;
    EndAllQueries();
    return true;
}

// Null without a document or history. StepBack only compares the pointer and does not look into
// the command.
const CLitCommand* CLitQueryManager::GetNewestStep() const {
    const CLitCommandManager* const history = m_pVornic ? m_pVornic->GetCommandManager() : nullptr;
    return history ? history->GetNewestStep() : nullptr;
}

void CLitQueryManager::ShowPrompt() const {
    if (CLitIOManager* const io = m_pVornic ? m_pVornic->GetIOManager() : nullptr)
        io->ShowPrompt(m_query ? m_query->m_strPrompt : QString());
}

// Call after any handler that may finish a step. A positive repeat count drops by one per finished
// step and the tool ends at 0: with 3 it ends after the third step. A negative count is left
// alone, so the tool goes on until something else ends it.
void CLitQueryManager::AfterStep() {
    if (!m_query) return;
    if (std::exchange(m_query->m_bStepDone, false)) {
        Send(&CLitIObsQueries::OnQueryDone, this, m_query.get());
        // Tested again each time, since an observer of the message above may have ended the tool.
        if (m_query && m_query->m_nRepeatCount > 0) --m_query->m_nRepeatCount;
        if (m_query && m_query->m_nRepeatCount == 0) EndActiveQuery();
    }
    if (m_query)
        ShowPrompt();
    else if (CLitViewport* const viewport = m_pVornic->GetCurrentViewport())
        viewport->UpdateCursor();
}

void CLitQueryManager::ApplyCurrentStyle(CLitModifiable* object, bool suppressKeys,
                                         std::int32_t option) {
    CLitKPropertyManager* const properties = m_pVornic ? m_pVornic->GetPropertyManager() : nullptr;
    if (!properties) return;
    // Stays null when keys are wanted, so the keyframer is then left out of both the untracked
    // scope and the flag below.
    CLitKKeyframer* const keyframer = suppressKeys ? m_pVornic->GetKeyframer() : nullptr;
    const LitUntrackedChange untracked(keyframer);
    // The style stays when the time changes.
    if (keyframer) keyframer->SetTouchedWhileBusy(false);
    properties->ApplyCurrentStyle(object, option);
}

// What lies under the mouse

CLitViewport* CLitQueryManager::GetWorkingViewport() const {
    if (!m_query || !m_pVornic) return nullptr;
    const CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer();
    return keyframer && keyframer->IsRunning() ? nullptr : m_pVornic->GetCurrentViewport();
}

// Sets m_worldPoint only when a point can be read at the pixel, while m_point is also estimated
// beside the scene. Only hovering renews the remembered hit; a click just uses it.
void CLitQueryManager::FindWorldPoint(LitPick& pick, bool hover) {
    pick.m_viewport.CatchUp();
    const LitLensLook look(pick.m_viewport, pick.m_mouse.m_point);
    sglVec3f point;
    if (pick.m_viewport.ReadPointAtPixel(pick.m_mouse.m_point, point)) {
        pick.m_worldPoint = point;
        if (hover) m_rememberedHit = point;
    } else if (const auto ray = pick.m_viewport.ScreenToWorld(pick.m_mouse.m_point);
               ray && m_rememberedHit && pick.m_viewport.GetCamera()) {
        // Beside the scene as deep as it was hit last.
        const sglVec3f axis = pick.m_viewport.GetCamera()->GetViewDirection(true);
        const sglVec3f way = ray->m_direction.normalized();
        const float slope = way.dot(axis);
        point = ray->m_origin;
        // Goes along the ray to the plane through the remembered hit that faces the camera. If the
        // hit lies 10 deep and slope is 0.5, the way is 10 / 0.5 = 20. A slope of 0 means the ray
        // never meets that plane, and the point stays at the ray's origin.
        if (slope != 0) point += way * ((*m_rememberedHit - ray->m_origin).dot(axis) / slope);
    }
    pick.m_point = point;
    pick.m_hit.m_vNearestVertex = pick.m_hit.m_vSurfacePoint = point;
}

CLitActor* CLitQueryManager::FindActorAt(CLitViewport& viewport, const QPoint& pixel) {
    // The pick needs a mouse state, so it gets one with no buttons or keys. The result is a bare
    // pointer; a caller that keeps it must hold its own reference.
    LitPick pick{{pixel, Qt::NoButton, Qt::NoModifier}, viewport, viewport.GetRenderer().GetDC()};
    FindSeenSurface(pick, pixel);
    return pick.m_pActor;
}

// Needs the point from FindWorldPoint and the hit as filled so far. Without a snap the pick keeps
// its point.
void CLitQueryManager::Snap(LitPick& pick) const {
    CLitSnapManager* const snap = m_pVornic->GetSnapManager();
    if (!snap) return;
    snap->ShowSnapMarkers(true);
    const LitLensLook look(pick.m_viewport, pick.m_mouse.m_point);
    if (!snap->Snap(pick.m_mouse.m_point, pick.m_point, &pick.m_dc, pick.m_hit, false)) return;
    pick.m_point = pick.m_hit.m_vSurfacePoint;
    // Both belonged to the place before snapping and would contradict the moved point.
    pick.m_ownPoint = pick.m_ownVertex = std::nullopt;
}

// From handler to handler

void CLitQueryManager::Click(LitPick& pick) {
    const LitRef<CLitQuery> query = m_query;
    if (query->OnClick(pick)) return;
    FindWorldPoint(pick, false);
    if (pick.m_worldPoint && query->OnClickWorldPoint(pick)) return;
    FindPickedActor(pick);
    Snap(pick);
    if (pick.m_pActor) {
        // A handler may delete the actor, yet the handlers after it still use the pick.
        const LitRef<CLitActor> held(pick.m_pActor);
        if (query->OnClickSurface(pick) || query->OnClickAxis(pick)) return;
        const auto selection = LitMake<CLitSelection>();
        selection->Add(pick.m_pActor);
        if (query->OnClickSelection(*selection, pick.m_dc)) return;
        if (query->WantsCurve(pick.m_mouse)) FindPickedCurve(pick);
        if (pick.m_curve && query->OnClickDrawable(pick)) return;
    }
    query->OnClickOther(pick);
}

// Asks in the same order as Click, so that the preview matches what a click would do. The first
// non-null preview wins; null leaves it to OnMouseMove to highlight an actor or erase.
CLitQuery::Preview CLitQueryManager::Hover(LitPick& pick) {
    const LitRef<CLitQuery> query = m_query;
    // What a tool changes to show its preview becomes no key.
    const LitUntrackedChange untracked(m_pVornic->GetKeyframer());
    // A preview in the lens is laid out and drawn as that shows the scene.
    {
        const LitLensLook look(pick.m_viewport, pick.m_mouse.m_point);
        if (auto preview = query->OnHover(pick)) return preview;
    }
    FindWorldPoint(pick, true);
    const LitLensLook look(pick.m_viewport, pick.m_mouse.m_point);
    if (pick.m_worldPoint)
        if (auto preview = query->OnHoverWorldPoint(pick)) return preview;
    FindPickedActor(pick);
    Snap(pick);
    if (pick.m_pActor) {
        const LitRef<CLitActor> held(pick.m_pActor);
        if (auto preview = query->OnHoverSurface(pick)) return preview;
        if (auto preview = query->OnHoverAxis(pick)) return preview;
        const auto selection = LitMake<CLitSelection>();
        selection->Add(pick.m_pActor);
        if (auto preview = query->OnHoverSelection(*selection, pick.m_dc)) return preview;
        if (query->WantsCurve(pick.m_mouse)) FindPickedCurve(pick);
        if (pick.m_curve)
            if (auto preview = query->OnHoverDrawable(pick)) return preview;
    }
    return query->OnHoverOther(pick);
}

// Previews lie over the last picture, which stays as it is.

void CLitQueryManager::ShowPreview(CLitViewport& viewport, const CLitQuery::Preview& preview) {
    m_bPreviewShown = true;
    CLitRenderer& renderer = viewport.GetRenderer();
    CLitDC& dc = renderer.GetDC();
    viewport.ShowWith([&] {
        auto* const draw = dynamic_cast<CLitDraw*>(preview.get());
        // What keeps its size on the screen is measured as the scene is shown there.
        const auto measureAsBefore = qScopeGuard([&] { renderer.CaptureFrameMatrices(); });
        const LitLensLook look(viewport, viewport.GetCursorPos().value_or(QPoint(-1, -1)));
        // Measures with the lens look in force. On leaving, the look is destroyed before the guard
        // declared above it, so the guard captures the matrices without the lens again, also on
        // the early return.
        renderer.CaptureFrameMatrices();
        if (!draw || !renderer.SetupCameraProjection()) return;
        const LitCurrentDC current(dc);
        // Covers blending, depth function and mask, and the clip plane switches changed below,
        // along with lighting and polygon state that Draw may alter.
        glPushAttrib(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_LIGHTING_BIT | GL_POLYGON_BIT |
                     GL_TRANSFORM_BIT);
        LitDisableAllClipPlanes();
        // The preview passes every depth test and writes no depth, so it shows in front of the
        // scene and leaves the scene's depth values as they were.
        glDepthFunc(GL_ALWAYS);
        glDepthMask(GL_FALSE);
        glEnable(GL_BLEND);
        glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
        draw->Draw(&dc);
        glPopAttrib();
        CLitRenderer::PopProjectionAndModelView();
    });
    if (m_query) m_query->ShowPreview(*preview, dc);
}

void CLitQueryManager::ShowHighlight(CLitViewport& viewport, CLitActor& actor) {
    m_bPreviewShown = true;
    CLitRenderer& renderer = viewport.GetRenderer();
    const QScopedValueRollback<bool> curves(renderer.m_switches.m_bHoverCurves,
                                            m_query && m_query->UsesPreviewHighlight());
    if (viewport.GetRenderContext()->UsesFrameBuffers()) {
        // Set only while ShowWith runs and then put back, so no pointer to the actor outlives the
        // call.
        const QScopedValueRollback<CLitActor*> highlighted(m_pHighlighted, &actor);
        return viewport.ShowWith([] {}, true);
    }
    // The lens would need a whole frame to show it in its own picture.
    viewport.ShowWith([&] {
        const LitCurrentDC dc(renderer.GetDC());
        if (LitIOverlays* const overlays = renderer.GetOverlays())
            overlays->DrawSelectionHighlight({&actor}, true);
    });
}

void CLitQueryManager::ErasePreview() {
    CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    // Clears the flag before redrawing, so repeated calls from mouse moves without a preview cost
    // no further repaint.
    if (std::exchange(m_bPreviewShown, false) && viewport) viewport->Redraw(LIT_REDRAW_REPAINT);
}

// Input

void CLitQueryManager::OnLButtonDown(const LitMouse& mouse) {
    // Has to come before GetWorkingViewport, which returns null while the animation runs;
    // otherwise a click could not stop playback and reach the tool.
    if (m_query) HoldPlayback();
    CLitViewport* const viewport = GetWorkingViewport();
    if (!viewport) return;
    const LitRef<CLitQuery> query = m_query;
    CLitDC& dc = viewport->GetRenderer().GetDC();
    if (!query->OnButtonDown(mouse, dc)) {
        LitPick pick{mouse, *viewport, dc};
        Click(pick);
    }
    AfterStep();
}

void CLitQueryManager::OnLButtonUp(const LitMouse& mouse) {
    CLitViewport* const viewport = GetWorkingViewport();
    if (!viewport) return;
    const LitRef<CLitQuery> query = m_query;
    query->OnButtonUp(mouse, viewport->GetRenderer().GetDC());
}

void CLitQueryManager::OnMouseMove(const LitMouse& mouse) {
    CLitViewport* const viewport = GetWorkingViewport();
    if (!viewport) return;
    const LitRef<CLitQuery> query = m_query;
    // The keys that are held may change what the tool asks for.
    const auto showPrompt = qScopeGuard([this] { ShowPrompt(); });
    CLitDC& dc = viewport->GetRenderer().GetDC();
    // A tool that handles the move itself gets no hovering, and what is shown stays. The prompt is
    // still refreshed by the guard above.
    if (query->OnMouseMove(mouse, dc)) return;
    LitPick pick{mouse, *viewport, dc};
    if (const CLitQuery::Preview preview = Hover(pick))
        ShowPreview(*viewport, preview);
    else if (CLitActor* const actor =
                 pick.m_pActor ? query->GetHighlightedActor(pick.m_pActor) : nullptr)
        ShowHighlight(*viewport, *actor);
    else
        ErasePreview();
}

void CLitQueryManager::OnKeyDown(int key) {
    CLitViewport* const viewport = GetWorkingViewport();
    // Empty without a working viewport or when there is no cursor position, so keys act only where
    // a pick is possible.
    const std::optional<QPoint> point = viewport ? viewport->GetCursorPos() : std::nullopt;
    if (!point) return;
    if (CLitKSelectionManager* const selections = viewport->GetSelectionManager()) {
        if (key == Qt::Key_Backtab)
            selections->RemoveLastGhost(true);
        else if (key == Qt::Key_Tab)
            selections->AddGhost(selections->PickAt(selections->GetPickArea(*point)), true);
    }
    if (key != Qt::Key_Shift && key != Qt::Key_Control && key != Qt::Key_Alt) return;
    // The preview follows the keys that change what a click makes.
    Qt::KeyboardModifiers keys;
    // The pressed key is counted in by itself, so the result does not depend on whether the
    // viewport already reports it as down. Pressing Shift while Ctrl is held gives both.
    keys.setFlag(Qt::ShiftModifier, key == Qt::Key_Shift || viewport->IsShiftDown());
    keys.setFlag(Qt::ControlModifier, key == Qt::Key_Control || viewport->IsCtrlDown());
    keys.setFlag(Qt::AltModifier, key == Qt::Key_Alt || viewport->IsAltDown());
    OnMouseMove({*point, Qt::NoButton, keys});
}

void CLitQueryManager::OnKeyUp(int key) {
    // Asks for the tool alone and not for a working viewport, so Escape and End also work while
    // the animation runs.
    if (!m_query) return;
    const LitRef<CLitQuery> query = m_query;
    if (key == Qt::Key_Escape) {
        if (CLitKinematicManager* const kinematics =
                m_pVornic ? m_pVornic->GetKinematicManager() : nullptr)
            kinematics->ResetToBuildPose();
        EndAllQueries();
        if (m_pVornic) m_pVornic->RedrawAll();
    } else if (key == Qt::Key_End) {
        query->OnEndKey();
        AfterStep();
    }
}

void CLitQueryManager::OnTimer(int timer) {
    CLitViewport* const viewport = GetWorkingViewport();
    if (!viewport || timer != CLitViewport::LIT_TIMER_QUERY) return;
    const LitRef<CLitQuery> query = m_query;
    query->OnTimer(viewport->GetRenderer().GetDC());
}

void CLitQueryManager::UpdateCursor() {
    constexpr int TOOL = 11019;
    // The tool is asked only if the cursor is not being kept, and the default below applies only
    // if the tool sets none.
    if (m_bKeepCursor || (m_query && m_query->SetCursor())) return;
    if (CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr)
        viewport->SetCursor(TOOL);
}

// Objects that are chosen elsewhere

void CLitQueryManager::OnObjectsSelected(CLitObject*, CLitSelection* objects) {
    CLitViewport* const viewport = GetWorkingViewport();
    if (!viewport || !objects) return;
    const LitRef<CLitQuery> query = m_query;
    // There is no mouse position here, so the tool gets the selection directly, without the other
    // handlers of Click. AfterStep then counts a finished step just as for a click.
    query->OnClickSelection(*objects, viewport->GetRenderer().GetDC());
    AfterStep();
}

void CLitQueryManager::OnObjectsDeselected(CLitObject*, CLitSelection* objects) {
    CLitViewport* const viewport = GetWorkingViewport();
    if (!viewport || !objects || !m_pVornic->GetSelectionManager()) return;
    const LitRef<CLitQuery> query = m_query;
    // A copy, so the tool can work through what is still selected even if it changes the selection
    // meanwhile.
    const auto present = LitMake<CLitSelection>(*m_pVornic->GetSelectionManager()->GetSelection());
    query->OnSelectionLost(*objects, *present, viewport->GetRenderer().GetDC());
    AfterStep();
}

// Shows the preview the tool would give for an object highlighted elsewhere; the selection
// manager's own highlights are passed over. Hovering finishes no step, so AfterStep is not called.
void CLitQueryManager::OnHighlightGained(CLitObject* sender, CLitModifiable* object) {
    CLitViewport* const viewport = GetWorkingViewport();
    if (!viewport || !object || sender == m_pVornic->GetObject<CLitKSelectionManager>()) return;
    const auto selection = LitMake<CLitSelection>();
    selection->Add(object);
    const LitRef<CLitQuery> query = m_query;
    const LitUntrackedChange untracked(m_pVornic->GetKeyframer());
    if (const auto preview = query->OnHoverSelection(*selection, viewport->GetRenderer().GetDC()))
        ShowPreview(*viewport, preview);
}
