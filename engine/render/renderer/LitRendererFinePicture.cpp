/*
 * Renders one picture as the mean of several passes, to smooth edges or to blur what lies outside
 * the focus. For each pass the camera is moved by a fraction of a pixel and, for depth of field,
 * also turned about the focus. The finished pass is then blended into a second buffer that holds
 * the mean so far. Input may cut the series short, and the result is copied back to the target at
 * the end. The camera's frame is changed during the loop and put back after it.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/gl/LitClipPlanes.h"
#include "engine/render/gl/LitGLFrameBuffer.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/gl/LitTile.h"
#include "engine/render/renderer/LitCoveredMeshes.h"
#include "engine/render/renderer/LitFrameBudget.h"
#include "engine/render/renderer/LitIRenderPasses.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/camera/LitTargetObject.h"
#include "Fennix/services/LitProgressBar.h"
#include "platform/InputWatch.h"
#include "platform/Texts.h"
#include "sgl/nodes/sglTransform.h"

#include <QScopedValueRollback>
#include <QWidget>

#include <algorithm>
#include <array>
#include <random>

#include <GL/gl.h>

namespace {

constexpr int TEXT_FINE_PICTURE = 11315;
constexpr int CURSOR_FINE_PICTURE = 11011;

/// Where within a pixel each frame looks.
constexpr std::array<std::array<float, 2>, 8> SAMPLES = {{{0.5625f, 0.4375f},
                                                          {0.0625f, 0.9375f},
                                                          {0.3125f, 0.6875f},
                                                          {0.6875f, 0.8125f},
                                                          {0.8125f, 0.1875f},
                                                          {0.9375f, 0.5625f},
                                                          {0.4375f, 0.0625f},
                                                          {0.1875f, 0.3125f}}};

/// Moves a camera by fractions of a pixel.
class Jitter {
public:
    // The step is what one pixel amounts to: an angle for perspective, a length for parallel
    // views. An angle of 0.8, a height of 800, a factor of 1 and no lens zoom give 0.8 / 1600 =
    // 0.0005. Factors below 1 count as 1; larger ones also move the pivot from the eye to the near
    // plane.
    Jitter(const CLitCamera& camera, const QSize& size, float lensZoom)
        : m_start(camera.GetFrame()), m_bPerspective(camera.IsPerspective()) {
        float factor = CLitPreferences::GetInstance().GetAntiAliasingJitteringFactor();
        m_pivot = m_start.GetOrigin();
        if (factor > 1)
            m_pivot = m_start.PointToGlobal({0, 0, -float(camera.GetNear())});
        else
            factor = 1;
        const sglWindow& window = camera.GetFrustum();
        if (m_bPerspective) {
            const LitTile* const tile = LitTile::GetCurrent();
            const double angle = tile ? tile->m_dJitterScale : camera.GetFieldOfView();
            m_fStep = float(factor * angle / (2 * size.height())) * (1 - lensZoom);
        } else {
            m_fStep = float(factor * 0.25 * (window.right - window.left) / size.height());
        }
    }

    // Frame 0 looks at 0.5625 - 0.5 = 0.0625 steps across and -0.0625 steps up. The table repeats
    // after 8 frames, so a longer depth of field series uses the same places again.
    CLitFrame GetFrame(int frame) const {
        const auto& sample = SAMPLES[std::size_t(frame) % SAMPLES.size()];
        const float x = (sample[0] - 0.5f) * m_fStep;
        const float y = (sample[1] - 0.5f) * m_fStep;
        CLitFrame moved = m_start;
        if (m_bPerspective) {
            moved.RotateAround(m_pivot, moved.GetYAxis(), x);
            moved.RotateAround(m_pivot, moved.GetXAxis(), y);
        } else {
            moved.Translate(moved.GetXAxis() * x + moved.GetYAxis() * y);
        }
        return moved;
    }

private:
    CLitFrame m_start;
    sglVec3f m_pivot;
    // Multiplied by sample offsets between -0.5 and 0.5.
    float m_fStep;
    bool m_bPerspective;
};

/// Moves a camera as if the light came through a lens that is sharp at a point.
void LookThroughLens(CLitFrame& frame, const sglVec3f& focus, float size,
                     std::minstd_rand& random) {
    // Turning about the focus leaves that point where it was in the picture, while nearer and
    // farther things shift and blur in the mean. A size of 0.02 gives angles from -0.01 to 0.01.
    std::uniform_real_distribution<float> angle(-size / 2, size / 2);
    frame.RotateAround(focus, frame.GetXAxis(), angle(random));
    frame.RotateAround(focus, frame.GetYAxis(), angle(random));
}

/// Shows how far the picture is. Nothing else happens in the middle of it.
class Progress {
public:
    // Tiles show no progress of their own: the bar becomes null, which the other methods test.
    Progress(CLitProgressBar* bar, int frames) : m_pBar(LitTile::GetCurrent() ? nullptr : bar) {
        if (!m_pBar) return;
        m_pBar->SetHandlesEvents(false);
        m_pBar->BeginStep(frames, platform::text(TEXT_FINE_PICTURE));
    }
    ~Progress() {
        if (!m_pBar) return;
        m_pBar->EndStep();
        m_pBar->SetHandlesEvents(true);
    }
    // A copy would end the step a second time in its destructor.
    Progress(const Progress&) = delete;
    Progress& operator=(const Progress&) = delete;
    void Advance() {
        if (m_pBar) m_pBar->Advance(1);
    }

private:
    CLitProgressBar* m_pBar;
};

} // namespace

// Many frames, each seen from a slightly other place, whose mean is the picture.
void CLitRenderer::RenderFinePicture(sglView& view, CLitCamera& camera, bool depthOfField) {
    CLitRC& rc = *GetRC();
    const CLitPreferences& preferences = CLitPreferences::GetInstance();
    CLitVornic& core = *GetVornic();
    CLitSceneManager& scene = *GetSceneManager();
    CLitGLFrameBuffer* const sum = rc.GetFrameBuffer(LIT_BUFFER_SAVED);
    CLitGLFrameBuffer* const target = rc.GetTopFrameBuffer();
    // Without a buffer for the mean, one ordinary pass is the picture.
    if (!sum || !target) return RenderPass(view);

    const bool showsCursor = preferences.GetAntiAliasingType() == LIT_ANTI_ALIASING_FRAMES;
    if (showsCursor) m_pViewport->SetCursor(CURSOR_FINE_PICTURE);
    // A preference of 4 gives 5 frames. The limit of 8 matches the number of samples, so smoothing
    // alone never repeats a place.
    int frames = depthOfField ? m_effects.m_nDepthOfFieldPasses
                              : std::clamp(int(preferences.GetAntiAliasingNbPass()) + 1, 3, 8);
    Progress progress(core.GetProgressBar(), frames);
    platform::watchInput();
    const CLitFrame start = camera.GetFrame();
    const Jitter jitter(camera, m_pViewport->GetSize(), m_fLensZoom);
    CLitTargetObject* const focused = depthOfField ? scene.GetTargetObject() : nullptr;
    const sglVec3f focus =
        focused ? focused->GetWorldFrame().GetOrigin() : camera.GetTargetPosition();
    // The same places in each picture: the tiles of an image fit together.
    std::minstd_rand random;
    bool interrupted = false;
    const LitLikeFrames alike(*this);
    for (int frame = 0; frame < frames; ++frame) {
        progress.Advance();
        CLitFrame place = jitter.GetFrame(frame);
        // The last one leaves the depth that picks and measurements read.
        if (depthOfField && frame + 1 < frames)
            LookThroughLens(place, focus, m_effects.m_fDepthOfFieldSize, random);
        camera.SetFrame(place);
        RenderPass(view);
        // A pass that yielded is left out of the mean.
        if (LitYieldingPicture::HasYielded()) break;
        // A few frames through a lens show everything several times; the last one alone is sharp.
        AddToMean(*target, *sum, depthOfField && interrupted ? 1 : frame + 1);
        // Stopping after frame 2 sets frames to 3 and ends the loop, as the mean so far is usable.
        // With depth of field it becomes 4: frame 3 is then the last, skips the lens and goes in
        // with a count of 1, which replaces the blurred mean.
        if (frame + 1 < frames && !interrupted &&
            (LitYieldingPicture::IsGivenUp() ||
             (m_switches.m_bInterruptible && !LitTile::GetCurrent() && platform::sawInput()))) {
            interrupted = true;
            SetPictureUnfinished(true);
            frames = frame + (depthOfField ? 2 : 1);
        }
    }
    camera.SetFrame(start);

    sum->CopyColorTo(target, LIT_ATTACH_NORMALS);
    if (showsCursor) m_pViewport->UpdateCursor();
    // Drawn after the copy, so the statistics are not averaged with the frames.
    if (m_overlays && m_switches.m_bOverlays && !LitYieldingPicture::HasYielded())
        m_overlays->DrawStatsOverlay();
}

// After the n-th frame the sum holds the mean of all so far.
void CLitRenderer::AddToMean(CLitGLFrameBuffer& frame, CLitGLFrameBuffer& sum, int count) {
    // Saved before Begin2DInViewport switches planes off. They are restored at the end even if the
    // buffer could not be pushed.
    const ClipPlanes planes = SaveClipPlaneStates();
    frame.Resolve(LIT_ATTACH_COLOR);
    if (GetRC()->PushFrameBuffer(&sum, LIT_ATTACH_NORMALS)) {
        Begin2DInViewport(true, false);
        // Pushed inside the 2D bracket, so it has to be popped before End2D. GL_ENABLE_BIT also
        // covers the clip planes switched off next.
        glPushAttrib(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_ENABLE_BIT);
        LitDisableAllClipPlanes();
        glDisable(GL_DEPTH_TEST);
        glEnable(GL_BLEND);
        // Opacity is averaged like the colours: the background stays transparent.
        glBlendColor(0, 0, 0, 1.0f / float(count));
        // The new frame weighs 1 / count and the mean keeps the rest. Values of 0.9, 0.3 and 0.3
        // give 0.9, then 0.6, then 0.5. A count of 1 overwrites the buffer, which therefore needs
        // no clearing.
        glBlendFunc(GL_CONSTANT_ALPHA, GL_ONE_MINUS_CONSTANT_ALPHA);
        frame.DrawFullScreen();
        glPopAttrib();
        End2D();
        GetRC()->PopFrameBuffer();
    }
    ApplyClipPlaneStates(planes);
}
