#pragma once

#include <chrono>
#include <cstddef>

class CLitRenderer;
class CLitViewport;
class CLitViewportManager;
class QWindow;

/// How long a frame may take while the user moves the camera, or drags something that changes the
/// picture. A frame that takes longer than the preferences allow is broken off as soon as new input
/// waits; the frames after it take a cheaper way, until the viewport has time for a whole one. One
/// frame of one renderer is measured at a time.

/// Begins a frame. Nothing is measured when the preferences allow every frame its time.
void StartFrameBudget(CLitRenderer& renderer);
/// Gives the frame its whole time once more, also when it was broken off.
void SetFrameBudgetStart(
    std::chrono::steady_clock::time_point time = std::chrono::steady_clock::now());
/// Tells how long a frame took until it stood in the window. Drivers finish much of it only then,
/// so the frames after it stop drawing early enough.
void FitFrameBudget(std::chrono::steady_clock::duration frame);
/// For whoever draws: true when it has to stop. Ask it every few objects.
bool CheckFrameInterrupt();
/// The frame that began last was broken off.
bool WasFrameCut();

/// Frames take the cheaper way.
/// @{
bool IsFrameInterrupted();
/// Frames are whole again, unless a view of the document is still being moved.
void EndRestingMove(const CLitViewportManager& manager);
void SetInterruptedMode(CLitRenderer& renderer, bool on);
/// @}

/// The user's hand ended the last whole picture before all of the frames were drawn that it is the
/// mean of. It has to be drawn again when that rests.
/// @{
bool IsPictureUnfinished();
void SetPictureUnfinished(bool on);
/// @}

/// Around a frame of something that moves, such as a dragged part or an animation. What takes
/// longer than a frame may, and lies beside what moves, needn't be made anew for each of them.
class LitPassingFrame {
public:
    explicit LitPassingFrame(bool passing);
    ~LitPassingFrame();
    LitPassingFrame(const LitPassingFrame&) = delete;
    LitPassingFrame& operator=(const LitPassingFrame&) = delete;

    /// Such a frame is being drawn.
    static bool IsPassing();
    /// Something was left as it was. A whole picture has to follow.
    bool IsUnfinished() const { return m_bUnfinished; }
    /// For work that took `length` and ended at `end`: true when the frame that is being drawn does
    /// without it. It gets a tenth of the time at most.
    static bool LeavesOut(std::chrono::steady_clock::duration length,
                          std::chrono::steady_clock::time_point end);
    /// For whoever lays something over the scene: true when such a frame has to stop. Ask it every
    /// few objects.
    static bool IsTimeOver();

private:
    LitPassingFrame* m_pOuter;
    bool m_bPassing;
    bool m_bUnfinished = false;
};

/// Around a whole picture for a window. It isn't begun, or is broken off, when the user presses
/// Escape, or a button elsewhere in the program, and in an open menu by any input. Nor is it begun
/// while a menu or a dialog is on its way to the screen: nobody waits for the picture before they
/// see it. One in high quality takes longer: it is broken off by other keys, too, and given up by
/// Escape and by the mouse in the window itself.
class LitYieldingPicture {
public:
    /// Without a window, and within such a one, pictures are finished whatever the user does.
    explicit LitYieldingPicture(const QWindow* window);
    ~LitYieldingPicture();
    LitYieldingPicture(const LitYieldingPicture&) = delete;
    LitYieldingPicture& operator=(const LitYieldingPicture&) = delete;

    /// Asked before the picture is begun: false when it has to wait already.
    static bool Begin(bool highQuality = false);
    /// The picture has to wait, and to be drawn anew then.
    static bool HasYielded() { return s_pInnermost && s_pInnermost->m_bYielded; }
    /// For whoever draws: true when it has to stop. Ask it every few objects.
    static bool Yields() { return s_pInnermost && s_pInnermost->LooksForInput(); }
    /// As much as is drawn of high quality has to do.
    static bool IsGivenUp() { return s_pInnermost && s_pInnermost->m_bGivenUp; }

private:
    bool LooksForInput();

    static LitYieldingPicture* s_pInnermost;
    LitYieldingPicture* m_pOuter;
    const QWindow* m_pWindow;
    bool m_bBegun = false;
    bool m_bHighQuality = false;
    bool m_bYielded = false;
    bool m_bGivenUp = false;
};

/// How long a frame of a viewport takes that doesn't go the cheaper way. So many more actors than
/// now are shown in it.
/// @{
void NoteFrameTime(const CLitViewport& viewport, std::chrono::duration<double> time);
std::chrono::duration<double> GetFrameTime(const CLitViewport& viewport, std::size_t appearing = 0);
/// @}
/// Whether a transition of that length can be seen as such: at least four frames fit into it. So
/// many more actors than now are shown meanwhile.
bool HasTimeForTransition(const CLitViewport& viewport, std::chrono::milliseconds length,
                          std::size_t appearing = 0);

/// Forgets a renderer that goes.
void LeaveFrameBudget(const CLitRenderer& renderer);
