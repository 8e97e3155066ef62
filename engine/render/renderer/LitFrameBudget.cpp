/*
 * Decides when drawing breaks off and when later frames stay cheap. StartFrameBudget installs
 * CheckFrameInterrupt as the draw interrupt test, which cuts a frame once its time is used up and
 * a timed move or the user's hand asks for the next one. FitFrameBudget adapts that time to what
 * frames really took. LitPassingFrame and LitYieldingPicture are nested scopes, and their static
 * methods ask the innermost instance. The state is shared without locks, so the calls belong on
 * one thread.
 */
#include "engine/render/renderer/LitFrameBudget.h"

#include "engine/render/renderer/LitRenderer.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "platform/InputWatch.h"
#include "sgl/draw/sglCullDrawablePool.h"

#include <QApplication>

#include <algorithm>
#include <cstdint>
#include <utility>

namespace {

using std::chrono::steady_clock;

struct Budget {
    const CLitRenderer* m_pRenderer = nullptr;
    steady_clock::duration m_length{};
    /// The part of the allowed time after which drawing stops.
    double m_fShare = 1;
    steady_clock::time_point m_start;
    /// Came since the frame began, and waits until it ends.
    bool m_bInputWaits = false;
    // Concerns one frame, while m_bInterrupted outlives it until EndRestingMove or
    // SetInterruptedMode clears it.
    bool m_bFrameCut = false;
    bool m_bInterrupted = false;
    bool m_bPictureUnfinished = false;
};

Budget s_budget;
LitPassingFrame* s_pFrame = nullptr;

/// The last one with most of a document's actors.
struct FullFrame {
    const CLitViewportManager* m_pManager = nullptr; // only compared
    std::chrono::duration<double> m_time{};
};

FullFrame s_fullFrame;

// Compares as if the appearing actors had already gone from hidden to seen, which shifts the
// difference by two for each. With 30 seen, 50 hidden and 10 appearing, 30 + 20 >= 50 holds, as 40
// would face 40.
bool ShowsMostActors(const CLitViewportManager& manager, std::size_t appearing) {
    const std::size_t hidden = manager.GetVisibilityCount(LIT_MODE_HIDDEN);
    const std::size_t seen =
        manager.GetVisibilityCount(LIT_MODE_SHOWN) + manager.GetVisibilityCount(LIT_MODE_GHOSTED);
    return seen + 2 * appearing >= hidden;
}

/// What moves in the view waits for the user's hand. A whole picture comes when that rests.
bool FollowsHand(const CLitViewport& viewport) {
    if (viewport.GetNavigator()->IsBusy()) return true;
    const CLitKSelectionManager* const selections = viewport.GetSelectionManager();
    const bool drags =
        selections && (selections->HasDraggedObjects() || selections->GetDraggedAnchor() ||
                       selections->GetManipulator());
    // Sliders change what the view shows, too.
    return QGuiApplication::mouseButtons() != Qt::NoButton &&
           (drags || LitPassingFrame::IsPassing());
}

} // namespace

void StartFrameBudget(CLitRenderer& renderer) {
    s_budget.m_bFrameCut = s_budget.m_bInputWaits = false;
    const std::uint32_t fps = CLitPreferences::GetInstance().GetCameraFpsMin();
    if (!fps) {
        sgl::s_draw_interrupt_test = nullptr;
        return;
    }
    s_budget.m_pRenderer = &renderer;
    s_budget.m_length = std::chrono::duration_cast<steady_clock::duration>(
        std::chrono::duration<double>(s_budget.m_fShare / fps));
    s_budget.m_start = steady_clock::now();
    sgl::s_draw_interrupt_test = CheckFrameInterrupt;
    platform::watchInput();
}

void SetFrameBudgetStart(steady_clock::time_point time) {
    s_budget.m_start = time;
    s_budget.m_bFrameCut = false;
}

void FitFrameBudget(steady_clock::duration frame) {
    const std::uint32_t fps = CLitPreferences::GetInstance().GetCameraFpsMin();
    const double length = std::chrono::duration<double>(frame).count();
    if (!fps || length <= 0) return;
    constexpr double LEAST_SHARE = 0.1;
    // Scales the share by how far the frame missed its time. At 10 fps a frame of 0.2 s halves a
    // share of 1, so the next one may draw for 50 ms; if that one takes 0.1 s in all, the share
    // stays at 0.5.
    s_budget.m_fShare = std::clamp(s_budget.m_fShare / (length * fps), LEAST_SHARE, 1.0);
}

bool CheckFrameInterrupt() {
    // Once cut, a frame stays cut until SetFrameBudgetStart or the next frame, so later calls stop
    // too. A picture that yields is cut as well, but doesn't set m_bInterrupted.
    s_budget.m_bFrameCut = s_budget.m_bFrameCut || LitYieldingPicture::Yields();
    if (s_budget.m_bFrameCut) return true;
    const CLitViewport* const viewport =
        s_budget.m_pRenderer ? s_budget.m_pRenderer->GetViewport() : nullptr;
    const CLitNavigator* const navigator = viewport ? viewport->GetNavigator() : nullptr;
    if (!navigator) return true;
    // A picture that isn't for the screen is whole, whatever moves meanwhile.
    if (s_pFrame && !LitPassingFrame::IsPassing()) return false;
    if (steady_clock::now() - s_budget.m_start <= s_budget.m_length) return false;
    // The next step of a timed move is always due by now.
    s_budget.m_bInputWaits = s_budget.m_bInputWaits || platform::sawInput();
    // A timed move needs no input to go on. Otherwise input alone isn't enough: it has to meet a
    // hand that moves something, or the frame is finished.
    if (!navigator->IsTimedMove() && !(s_budget.m_bInputWaits && FollowsHand(*viewport)))
        return false;
    s_budget.m_bFrameCut = s_budget.m_bInterrupted = true;
    return true;
}

bool WasFrameCut() { return s_budget.m_bFrameCut; }

bool IsFrameInterrupted() { return s_budget.m_bInterrupted; }

void EndRestingMove(const CLitViewportManager& manager) {
    const auto isMoved = [](const LitForwardRef<CLitViewport>& viewport) {
        return viewport->GetNavigator()->IsTimedMove() || FollowsHand(*viewport);
    };
    // Can only clear the mode, never set it: the views are looked at just when it is on.
    s_budget.m_bInterrupted =
        s_budget.m_bInterrupted && std::ranges::any_of(manager.GetViewports(), isMoved);
}

void SetInterruptedMode(CLitRenderer& renderer, bool on) {
    s_budget.m_bInterrupted = on;
    if (!on) renderer.ClearFastPathOrder();
}

bool IsPictureUnfinished() { return s_budget.m_bPictureUnfinished; }

void SetPictureUnfinished(bool on) { s_budget.m_bPictureUnfinished = on; }

// Frames nest: one that isn't passing, begun inside one that is, makes IsPassing false until it
// ends, and the time no longer cuts it.
LitPassingFrame::LitPassingFrame(bool passing)
    : m_pOuter(std::exchange(s_pFrame, this)), m_bPassing(passing) {}

LitPassingFrame::~LitPassingFrame() { s_pFrame = m_pOuter; }

bool LitPassingFrame::IsPassing() { return s_pFrame && s_pFrame->m_bPassing; }

bool LitPassingFrame::LeavesOut(steady_clock::duration length, steady_clock::time_point end) {
    const std::uint32_t fps = CLitPreferences::GetInstance().GetCameraFpsMin();
    if (!IsPassing() || !fps) return false;
    if (length <= std::chrono::duration<double>(1.0 / fps)) return false;
    // Work of 200 ms is left out until 1.8 s after it ended, so it takes 0.2 s out of 2 s.
    if (steady_clock::now() - end >= 9 * length) return false;
    s_pFrame->m_bUnfinished = true;
    return true;
}

bool LitPassingFrame::IsTimeOver() {
    // With no test installed no frame is being measured, and the start and length of an earlier
    // one mustn't decide.
    return IsPassing() && sgl::s_draw_interrupt_test && CheckFrameInterrupt();
}

LitYieldingPicture* LitYieldingPicture::s_pInnermost = nullptr;

// m_pOuter is declared first and so is set before m_pWindow reads it. A scope without a window
// passes that on to those inside it.
LitYieldingPicture::LitYieldingPicture(const QWindow* window)
    : m_pOuter(std::exchange(s_pInnermost, this)),
      m_pWindow(m_pOuter && !m_pOuter->m_pWindow ? nullptr : window) {}

LitYieldingPicture::~LitYieldingPicture() { s_pInnermost = m_pOuter; }

bool LitYieldingPicture::Begin(bool highQuality) {
    // m_bBegun stays false here, so LooksForInput returns before it would need the window.
    if (!s_pInnermost || !s_pInnermost->m_pWindow) return true;
    s_pInnermost->m_bBegun = true;
    s_pInnermost->m_bHighQuality = highQuality;
    s_pInnermost->m_bYielded = platform::isWindowOpening();
    return !Yields();
}

bool LitYieldingPicture::LooksForInput() {
    using platform::Press;
    if (!m_bBegun || m_bYielded) return m_bYielded;
    if (QApplication::activePopupWidget()) {
        m_bYielded = platform::sawInput();
    } else if (m_bHighQuality) {
        const Press press = platform::waitingPress(*m_pWindow);
        m_bYielded = press == Press::BesideWindow || press == Press::OtherKey;
        // Giving up doesn't yield: whoever draws in high quality learns of it through IsGivenUp
        // instead.
        m_bGivenUp |= press == Press::InWindow || press == Press::Escape;
    } else {
        m_bYielded = platform::sawCall(*m_pWindow);
    }
    return m_bYielded;
}

void NoteFrameTime(const CLitViewport& viewport, std::chrono::duration<double> time) {
    const CLitViewportManager* const manager = viewport.GetManager();
    // Frames on the cheaper way would make whole ones look quick, so they aren't noted.
    if (!s_budget.m_bInterrupted && ShowsMostActors(*manager, 0)) s_fullFrame = {manager, time};
}

std::chrono::duration<double> GetFrameTime(const CLitViewport& viewport, std::size_t appearing) {
    const CLitViewportManager* const manager = viewport.GetManager();
    // While little was shown, frames were quick.
    const bool full = s_fullFrame.m_pManager == manager && ShowsMostActors(*manager, appearing);
    return full ? s_fullFrame.m_time : std::chrono::duration<double>(1 / double(viewport.GetFps()));
}

bool HasTimeForTransition(const CLitViewport& viewport, std::chrono::milliseconds length,
                          std::size_t appearing) {
    constexpr int LEAST_FRAMES = 4;
    // At 50 ms a frame, 200 ms are needed: a transition of 250 ms passes, one of 150 ms doesn't.
    return LEAST_FRAMES * GetFrameTime(viewport, appearing) <= length;
}

void LeaveFrameBudget(const CLitRenderer& renderer) {
    // Another renderer may have begun a frame since, and its measuring has to go on.
    if (s_budget.m_pRenderer != &renderer) return;
    s_budget.m_pRenderer = nullptr;
    sgl::s_draw_interrupt_test = nullptr;
}
