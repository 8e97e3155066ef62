#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitIRenderPasses.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/render/renderer/LitTrail.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCurrentDC.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/viewport/LitViewportScheduler.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/navigation/LitNavigator.h"
#include "platform/Embedding.h"
#include "platform/Input.h"
#include "platform/InputWatch.h"
#include "sgl/draw/sglView.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QEvent>
#include <QGuiApplication>
#include <QScopedValueRollback>
#include <QWindow>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <GL/gl.h>

namespace {

constexpr int REDRAW_DELAY = 500;
/// Commands chosen in a menu come a little after it has gone.
constexpr int COMMAND_DELAY = 100;
constexpr int THUMBNAILS_DELAY = 300;
/// Before work that would keep a user waiting who only paused.
constexpr std::chrono::seconds LONG_REST{5};
/// Pictures a second that a hand doesn't have to wait for.
constexpr float FLUENT_FPS = 20;
/// From so many on, several samples a pixel keep the user waiting for the first picture.
constexpr std::size_t MANY_TRIANGLES = 1'000'000;
/// Slower than this, nobody wants several passes for a picture.
constexpr float HOPELESS_FPS = 0.05f;

// A paint that arrives while one is handled finds everything drawn.
bool s_bPainting = false;

// All viewports draw through one view: what it keeps from frame to frame is the scene's.
sglView& GetSharedView() {
    static sglView view;
    return view;
}

bool HasManyTriangles(CLitSceneManager& scene) {
    std::size_t count = 0;
    for (const CLitActor* const actor : scene.GetActors(LitActorCategory::LIT_ALL))
        for (const sglRef<sglDrawable>& drawable : actor->GetDrawables())
            count += drawable->getNumTriangles();
    return count >= MANY_TRIANGLES;
}

void DrawLensIntoScene(CLitRC& rc, CLitInspector& lens) {
    CLitGLFrameBuffer* const scene = rc.GetFrameBuffer(LIT_BUFFER_SCENE);
    const bool pushed = scene && rc.PushFrameBuffer(scene, LIT_ATTACH_COLOR);
    lens.DrawLensOverlay();
    if (pushed) rc.PopFrameBuffer();
}

/// The frame is one that people see.
void LeaveTrail(const CLitViewport& viewport) {
    if (viewport.IsPresentLocked()) return;
    CLitRenderer& renderer = viewport.GetRenderer();
    const LitCurrentDC dc(renderer.GetDC());
    LitLeaveTrail(renderer);
}

/// Leaves a whole picture for later when the user waits for something else in the program.
void RedrawUnlessPressed(CLitViewport& viewport, int mode) {
    const LitYieldingPicture picture(viewport.GetWindow());
    viewport.RedrawNow(mode);
    // The key that has given up high quality does nothing else, unless it is for a dialog.
    if (LitYieldingPicture::IsGivenUp() && !QApplication::activeModalWidget() &&
        platform::escapeWaiting())
        platform::takeEscape();
}

/// Frames come by themselves while an animation plays, unless it waits for a dialog.
bool AwaitsPlayedFrame(const CLitViewport& viewport) {
    const CLitVornic* const core = viewport.GetVornic();
    const CLitKKeyframer* const keyframer = core ? core->GetKeyframer() : nullptr;
    return keyframer && keyframer->IsRunning() && !keyframer->IsInDialog();
}

} // namespace

void CLitViewport::Scheduler::Request() {
    if (std::exchange(m_bRequested, true)) return;
    // Held back with the input while a frame looks for it.
    QCoreApplication::postEvent(this, new QEvent(QEvent::UpdateRequest));
}

bool CLitViewport::Scheduler::event(QEvent* event) {
    if (event->type() != QEvent::UpdateRequest) return QObject::event(event);
    m_bRequested = false;
    m_run();
    return true;
}

// When

bool CLitViewport::CanRedraw() const {
    return !m_bFirstPaintPending && m_renderContext && m_pManager && m_navigator &&
           !IsRedrawLocked() && !GetSize().isEmpty() && !AwaitsPlayedFrame(*this);
}

void CLitViewport::PopRedrawLock() {
    if (m_redrawLocks.empty()) return;
    m_redrawLocks.pop_back();
    if ((m_requestedRedraw || m_bFrameRequested) && !IsRedrawLocked()) m_scheduler->Request();
}

void CLitViewport::PopPresentLock() {
    if (!m_presentLocks.empty()) m_presentLocks.pop_back();
}

void CLitViewport::OnPaint() {
    // A playback that began with the document waits for the first paint, too.
    if (!GetVornic() || (AwaitsPlayedFrame(*this) && !m_bFirstPaintPending) || s_bPainting) return;
    const LitRef<CLitViewport> held(this);
    const QScopedValueRollback<bool> painting(s_bPainting, true);
    if (std::exchange(m_bFirstPaintPending, false)) {
        RedrawNow(LIT_REDRAW_FULL);
        CLitKSelectionManager* const selections = GetSelectionManager();
        if (selections && selections->GetPulsingActors().GetPeriod())
            selections->RestartPulseTimer();
        m_pManager->Send(&CLitIObsViewportManager::OnFirstPaint, m_pManager);
    } else if (m_requestedRedraw && m_picture == Picture::LIT_NONE) {
        // A picture that was put off for a menu. What was chosen there may need another one.
        m_scheduler->RequestLater(COMMAND_DELAY);
    } else if (!IsRedrawLocked() || m_picture != Picture::LIT_NONE) {
        PushRedrawLock(false);
        RedrawUnlessPressed(*this, LIT_REDRAW_REPAINT);
        PopRedrawLock();
    } else {
        // There is nothing to show before the lock is gone.
        m_requestedRedraw = LIT_REDRAW_FULL;
    }
    if (LacksThumbnails()) SetTimer(LIT_TIMER_THUMBNAILS, THUMBNAILS_DELAY);
}

void CLitViewport::RedrawLater() {
    if (!m_bFirstPaintPending) SetTimer(LIT_TIMER_REDRAW, REDRAW_DELAY);
}

void CLitViewport::Redraw(int mode) {
    if (IsPresentLocked()) return RedrawNow(mode);
    if (mode == LIT_REDRAW_HIGH_QUALITY) return RedrawUnlessPressed(*this, mode);
    if (!CanRedraw()) return;
    // Modes that make more of the picture anew have the lower numbers. One in high quality that was
    // put off does so too, but only for the scene as it was.
    if (m_requestedRedraw != LIT_REDRAW_HIGH_QUALITY || mode == LIT_REDRAW_FULL)
        m_requestedRedraw = std::min(mode, m_requestedRedraw.value_or(mode));
    m_scheduler->Request();
}

void CLitViewport::DrawSoon() {
    m_bFrameRequested = true;
    m_scheduler->Request();
}

void CLitViewport::RunRequestedRedraw() {
    // What was asked for before a lock came waits until it is gone.
    if (IsRedrawLocked()) return;
    const LitRef<CLitViewport> held(this);
    const bool frame = std::exchange(m_bFrameRequested, false);
    // Only a whole picture makes up for a frame.
    if (frame && (m_requestedRedraw != LIT_REDRAW_FULL || !CanRedraw())) Draw();
    const std::optional<int> mode = std::exchange(m_requestedRedraw, {});
    // The frame of a moving camera needs no repaint, which would end the move.
    const bool moves = frame && m_navigator && m_navigator->IsBusy();
    if (mode && !(moves && mode == LIT_REDRAW_REPAINT)) RedrawUnlessPressed(*this, *mode);
    // After a picture that took long, the windows have things to do before they rest.
    if (mode == LIT_REDRAW_FULL && LacksThumbnails())
        SetTimer(LIT_TIMER_THUMBNAILS, THUMBNAILS_DELAY);
}

void CLitViewport::CatchUp() {
    const LitYieldingPicture finished(nullptr);
    // Nobody who reads the picture waits for high quality.
    if (m_requestedRedraw == LIT_REDRAW_HIGH_QUALITY) m_requestedRedraw = LIT_REDRAW_FULL;
    if (m_bFrameRequested || m_requestedRedraw == LIT_REDRAW_FULL) RunRequestedRedraw();
    // After a change of size the whole scene is only drawn when the window rests.
    if (m_picture != Picture::LIT_NONE && m_pictureSize != GetSize()) RedrawNow(LIT_REDRAW_FULL);
}

void CLitViewport::ShowWith(const std::function<void()>& draw, bool withHighlights) {
    const LitCurrentRC current(m_renderContext.get());
    if (!current || !CanRedraw() || m_picture == Picture::LIT_NONE || m_pictureSize != GetSize())
        return;
    ShowPicture(false);
    if (withHighlights)
        DrawHighlights();
    else if (IsInspectorActive())
        m_inspector->Draw();
    draw();
    Present();
}

void CLitViewport::RedrawNow(int mode) {
    if (!CanRedraw() || m_bRedrawing) return;
    const QScopedValueRollback<bool> redrawing(m_bRedrawing, true);
    const LitCurrentRC current(m_renderContext.get());
    if (!current) return;

    if (mode == LIT_REDRAW_OVERLAY && IsInspectorActive()) {
        // The selection is a part of the lens's picture, which a bare window can only draw first.
        if (m_renderContext->UsesFrameBuffers())
            m_inspector->PrepareFrame();
        else
            mode = LIT_REDRAW_FULL;
    }
    const bool resized = m_pictureSize != GetSize();
    if (mode != LIT_REDRAW_HIGH_QUALITY &&
        (m_picture == Picture::LIT_NONE || (resized && mode == LIT_REDRAW_OVERLAY)))
        mode = m_requestedRedraw == LIT_REDRAW_HIGH_QUALITY ? LIT_REDRAW_HIGH_QUALITY
                                                            : LIT_REDRAW_FULL;
    UpdateHotSpotMap();
    // The last frame of a hurried move may lack parts, and a whole picture can take seconds.
    if (mode == LIT_REDRAW_FULL && IsFrameInterrupted() && !IsPresentLocked() &&
        LitYieldingPicture::Begin())
        Draw();
    QElapsedTimer time;
    time.start();
    if (mode == LIT_REDRAW_FULL || mode == LIT_REDRAW_HIGH_QUALITY) {
        KillTimer(LIT_TIMER_REDRAW);
        m_requestedRedraw.reset();
        m_bFrameRequested = false;
        if (LitYieldingPicture::Begin(mode == LIT_REDRAW_HIGH_QUALITY)) {
            DrawWholeScene(mode == LIT_REDRAW_HIGH_QUALITY);
            if (!LitYieldingPicture::HasYielded()) LeaveTrail(*this);
            LitIOverlays* const overlays = m_renderer->GetOverlays();
            if (overlays && !LitYieldingPicture::HasYielded()) overlays->DrawPickingBuffer();
            if (!LitYieldingPicture::HasYielded()) KeepPicture(true);
        }
        if (LitYieldingPicture::HasYielded()) {
            // What is in the window stays until the program rests. Whoever reads the picture before
            // has it finished first.
            m_picture = Picture::LIT_NONE;
            m_requestedRedraw = LitYieldingPicture::IsGivenUp() ? LIT_REDRAW_FULL : mode;
            m_bHurried |= m_bDraft;
            KillTimer(LIT_TIMER_REDRAW);
            return m_scheduler->RequestLater(REDRAW_DELAY);
        }
        if (CLitSceneManager* const scene = m_renderer->GetSceneManager();
            scene && CLitPreferences::GetInstance().GetStatsDisplay())
            scene->RefreshStatistics();
        ShowPicture(true);
    } else if (resized) {
        ShowResized();
    } else {
        // Without frame buffers the overlay is drawn whenever the picture is shown.
        if (mode == LIT_REDRAW_OVERLAY && m_renderContext->UsesFrameBuffers()) KeepPicture(true);
        if (mode == LIT_REDRAW_REPAINT) m_navigator->CancelInteraction();
        ShowPicture(false);
    }
    DrawHighlights();
    Present();
    if (mode == LIT_REDRAW_FULL) MeasureFrame(time.nsecsElapsed() * 1e-6);
}

void CLitViewport::Draw(bool overlay, bool present, bool intoFrameBuffer) {
    // A picture for a file needs no window that was painted.
    if ((m_bFirstPaintPending && present) || !m_pManager || !m_navigator || GetSize().isEmpty())
        return;
    // When the window is shown again, it gets a whole picture.
    if (present && m_pWindow && !platform::isSeen(*m_pWindow)) {
        m_picture = Picture::LIT_NONE;
        return;
    }
    const LitCurrentRC current(m_renderContext.get());
    if (!current) return;
    // The user has gone on: an ordinary picture follows when that rests.
    if (present && m_requestedRedraw == LIT_REDRAW_HIGH_QUALITY) {
        m_requestedRedraw.reset();
        RedrawLater();
    }
    // Where several samples a pixel make a hand wait, edges are smooth again when it rests.
    if (present && m_fFps < FLUENT_FPS) m_bDraft = true;
    // What isn't for the screen is drawn whole, also right after a hurried move.
    if (!present) SetInterruptedMode(*m_renderer, false);
    QElapsedTimer time;
    time.start();
    const LitPassingFrame frame(present);
    // No whole picture comes before an animation that plays on has ended.
    if (AwaitsPlayedFrame(*this)) EndRestingMove(*m_pManager);
    DrawScene(intoFrameBuffer);
    if (!intoFrameBuffer) {
        if (overlay) DrawSelectionOverlay();
        if (IsInspectorActive()) m_inspector->DrawLensOverlay();
        return;
    }
    if (present) LeaveTrail(*this);
    // What is laid over the scene gets as much time.
    SetFrameBudgetStart();
    KeepPicture(overlay);
    if (present) {
        m_bFrameRequested = false;
        ShowPicture(true);
        if (IsInspectorActive()) m_inspector->Draw();
        Present();
        FitFrameBudget(std::chrono::nanoseconds(time.nsecsElapsed()));
    } else {
        // Vector output is of the scene alone.
        if (IsInspectorActive() && CLitDC::GetCurrent().GetMode() != LitDrawMode::LIT_VECTORIZE)
            DrawLensIntoScene(*m_renderContext, *m_inspector);
        m_picture = Picture::LIT_NONE; // perhaps of another view
    }
    MeasureFrame(time.nsecsElapsed() * 1e-6);
    if (m_bDraft || frame.IsUnfinished() || IsFrameInterrupted() || IsPictureUnfinished() ||
        LitShowsTrail(*m_renderer))
        RedrawLater();
}

LitForwardRef<CLitBufferColor> CLitViewport::ReadPicture() {
    const LitCurrentRC current(m_renderContext.get());
    if (!current || GetSize().isEmpty()) return nullptr;
    {
        const QScopedValueRollback compass(m_renderer->m_switches.m_bCompass, false);
        const QScopedValueRollback messages(m_renderer->m_switches.m_bMessages, false);
        // The frame before may show another view.
        const QScopedValueRollback background(m_renderer->m_background);
        m_renderer->SetMotionBlur(false);
        Draw(false, false);
    }
    const auto picture = LitMake<CLitBufferColor>();
    if (CLitGLFrameBuffer* const scene = m_renderContext->GetFrameBuffer(LIT_BUFFER_SCENE))
        return scene->ReadColor(*picture) ? picture : nullptr;
    picture->SetSize(GetSize());
    picture->ReadPixels();
    return picture;
}

void CLitViewport::MeasureFrame(double milliseconds) {
    m_fFps = milliseconds > 0 ? float(1000 / milliseconds) : 100;
    ++m_nFrames;
    m_fAverageFps += (m_fFps - m_fAverageFps) / float(m_nFrames);
    NoteFrameTime(*this, std::chrono::duration<double, std::milli>(milliseconds));
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    if (m_fFps < HOPELESS_FPS && preferences.GetAntiAliasingOnIdle())
        preferences.SetAntiAliasingOnIdle(false);
}

// The scene

void CLitViewport::DrawWholeScene(bool highQuality) {
    CLitSceneManager* const scene = m_renderer->GetSceneManager();
    m_bDraft =
        std::exchange(m_bHurried, false) && !highQuality && scene && HasManyTriangles(*scene);
    SetInterruptedMode(*m_renderer, false);
    m_navigator->InvalidateBoxes();

    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    CLitRenderer::Switches& switches = m_renderer->m_switches;
    m_renderer->m_nAntiAliasingKind =
        highQuality ? LIT_ANTI_ALIASING_FRAMES : int(preferences.GetAntiAliasingType());
    // Several samples a pixel make several passes needless.
    switches.m_bIdleAntiAliasing =
        highQuality || (preferences.GetAntiAliasingOnIdle() && !IsInspectorActive() &&
                        m_renderContext->GetSamples() == 0);
    switches.m_bIdlePass = !highQuality;
    switches.m_bHighQualityPass = highQuality;
    switches.m_bInterruptible = !highQuality;
    if (!m_bDraft) ++m_renderer->m_nTransparencyFrames;
    DrawScene(true);
    switches.m_bIdleAntiAliasing = switches.m_bIdlePass = switches.m_bHighQualityPass = false;
    switches.m_bInterruptible = true;
    m_renderer->m_nAntiAliasingKind = int(preferences.GetAntiAliasingType());
    // As soon as the draft is to be seen, and the rest of the window with it.
    if (m_bDraft)
        SetTimer(LIT_TIMER_REDRAW, 0);
    else if (IsPictureUnfinished())
        RedrawLater();
}

// The render context is current.
void CLitViewport::DrawScene(bool intoFrameBuffer) {
    StartFrameBudget(*m_renderer);
    PrepareFrame();
    if (intoFrameBuffer) {
        // What has moved, come or gone lies between the planes, too.
        const CLitVornic* const core = GetVornic();
        if (core && core->GetSceneManager()) core->GetSceneManager()->GetSceneRoot();
        m_navigator->UpdateClipPlanes();
    }
    CLitGLFrameBuffer* const buffer =
        intoFrameBuffer ? m_renderContext->GetFrameBuffer(LIT_BUFFER_SCENE) : nullptr;
    if (intoFrameBuffer) ResizeFrameBuffers();
    const bool pushed = buffer && m_renderContext->PushFrameBuffer(
                                      buffer, LIT_ATTACH_COLOR | LIT_ATTACH_DEPTH_STENCIL);
    {
        const LitCurrentDC dc(m_renderer->GetDC());
        if (IsInspectorActive()) m_inspector->PrepareFrame();
        DrawContents();
        FinishFrame();
    }
    if (pushed) m_renderContext->PopFrameBuffer();
    m_pictureSize = GetSize();
}

void CLitViewport::DrawContents() {
    sglView& view = GetSharedView();
    CLitCamera* const camera = GetCamera();
    if (!m_renderer->BeginView(GetSize(), view, camera)) return;
    if (m_renderContext->UsesFrameBuffers())
        m_renderer->RenderView(view);
    else
        m_renderer->RenderViewAccum(view);
    m_renderer->EndView(view, camera);
}

// The picture

// Without frame buffers the scene lies in the window, and a copy is kept of it.
void CLitViewport::KeepPicture(bool overlay) {
    m_picture = Picture::LIT_SCENE;
    CLitGLFrameBuffer* const scene = m_renderContext->GetFrameBuffer(LIT_BUFFER_SCENE);
    if (!scene) return m_renderContext->SaveImage();
    CLitGLFrameBuffer* const saved = m_renderContext->GetFrameBuffer(LIT_BUFFER_SAVED);
    if (!overlay || !saved || !HasSelectionOverlay()) return;
    scene->CopyColorTo(saved);
    if (!m_renderContext->PushFrameBuffer(saved, LIT_ATTACH_COLOR)) return;
    DrawSelectionOverlay();
    m_renderContext->PopFrameBuffer();
    m_picture = Picture::LIT_WITH_OVERLAY;
}

// `fresh`: what was kept last is still in the window when there are no frame buffers.
void CLitViewport::ShowPicture(bool fresh) {
    if (m_renderContext->UsesFrameBuffers()) {
        const auto slot =
            m_picture == Picture::LIT_WITH_OVERLAY ? LIT_BUFFER_SAVED : LIT_BUFFER_SCENE;
        if (CLitGLFrameBuffer* const buffer = m_renderContext->GetFrameBuffer(slot))
            buffer->CopyColorTo(nullptr);
        return;
    }
    if (!fresh) m_renderContext->RestoreImage();
    if (HasSelectionOverlay()) DrawSelectionOverlay();
}

// While the window changes its size: the scene itself if it is quick, else the last picture, as
// large as the camera would show it. The whole scene follows when the window rests.
void CLitViewport::ShowResized() {
    CLitGLFrameBuffer* const scene = m_renderContext->GetFrameBuffer(LIT_BUFFER_SCENE);
    if (m_fFps >= FLUENT_FPS / 2 || !scene) {
        m_bDraft |= m_fFps < FLUENT_FPS;
        DrawScene(true);
        LeaveTrail(*this);
        KeepPicture(true);
        return ShowPicture(true);
    }
    const QSize size = GetSize();
    const auto height = float(size.height());
    const float width = float(m_pictureSize.width()) * height / float(m_pictureSize.height());
    const float margin = (float(size.width()) - width) / 2;
    glDisable(GL_SCISSOR_TEST); // still as large as the last frame
    CLitRenderer::Begin2D(size.width(), size.height(), true);
    glDisable(GL_BLEND);
    scene->Resolve(LIT_ATTACH_COLOR);
    if (margin > 0) {
        // The columns at its edges go on beside it.
        const float wide = margin * float(m_pictureSize.width());
        scene->DrawTexture(float(size.width()) - wide, 0, wide, height);
        glEnable(GL_SCISSOR_TEST);
        glScissor(0, 0, int(std::ceil(margin)), size.height());
        scene->DrawTexture(0, 0, wide, height);
        glDisable(GL_SCISSOR_TEST);
    }
    scene->DrawTexture(margin, 0, width, height);
    CLitRenderer::End2D();
}

void CLitViewport::Present() {
    m_navigator->DrawZoomAreaFrame();
    if (m_pManager->GetViewports().size() > 1 && m_pManager->IsCurrentViewport(this))
        m_renderer->DrawViewportEdges();
    if (CLitPreferences::GetInstance().GetStatsDisplay()) DrawStatistics();
    if (m_pManager->m_bShowFrameBuffers) DrawFrameBufferThumbnails();
    if (!IsPresentLocked()) m_renderContext->SwapBuffers();
}

bool CLitViewport::LacksThumbnails() const {
    const CLitVornic* const core = GetVornic();
    const CLitKKeyframer* const keyframer = core ? core->GetKeyframer() : nullptr;
    return keyframer && !(keyframer->AreThumbnailsDone() && m_pManager->m_bThumbnailsValid);
}

// Pictures of views and markers are made when nobody waits for the viewport: it shows each of them
// for a moment, unseen.
void CLitViewport::MakeThumbnails() {
    if (!LacksThumbnails()) return KillTimer(LIT_TIMER_THUMBNAILS);
    CLitKKeyframer* const keyframer = GetVornic()->GetKeyframer();
    CLitSceneManager* const scene = GetVornic()->GetSceneManager();
    const CLitKSelectionManager* const selections = GetSelectionManager();
    // An animation that waits for a dialog goes on afterwards.
    if (!CanRedraw() || s_bPainting || !GetCamera() || keyframer->IsRunning()) return;
    // Keeping the document's state for later would end the ghosts.
    if (selections && selections->HasGhosts()) return;
    if (HasActiveQuery() || m_navigator->IsBusy() || m_navigator->HasUnrecordedMove() ||
        (selections && selections->IsInteracting()) ||
        QGuiApplication::mouseButtons() != Qt::NoButton || QApplication::activePopupWidget() ||
        platform::isWindowOpening() || platform::inputWaiting() ||
        (scene && !platform::isInputResting(LONG_REST) && HasManyTriangles(*scene)))
        return keyframer->KeepStateForThumbnails();
    KillTimer(LIT_TIMER_THUMBNAILS);
    const LitRef<CLitViewport> held(this);
    {
        const QScopedValueRollback<bool> painting(s_bPainting, true);
        // A dialog may have come to the screen just now.
        m_pManager->PaintOtherWindows();
        const CLitNavigator::View view = m_navigator->GetView();
        m_pManager->MakeViewThumbnails(true, true);
        if (!keyframer->AreThumbnailsDone()) keyframer->MakeMarkerThumbnails(true);
        m_navigator->SetView(view);
    }
    if (LacksThumbnails()) SetTimer(LIT_TIMER_THUMBNAILS, THUMBNAILS_DELAY);
}
