#pragma once

#include <chrono>

class CLitRenderer;

/// How long a frame may take while the user moves. A frame that takes longer than the preferences
/// allow is broken off as soon as new input waits; the frames after it take a cheaper way, until
/// the viewport has time for a whole one. One frame of one renderer is measured at a time.

/// Begins a frame. Nothing is measured when the preferences allow every frame its time.
void StartFrameBudget(CLitRenderer& renderer);
/// Gives the frame its whole time once more.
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
void SetInterruptedMode(CLitRenderer& renderer, bool on);
/// @}

/// Around a frame of something that moves, such as a dragged part or an animation. What takes
/// longer than a frame may, and lies beside what moves, needn't be made anew for each of them.
class LitPassingFrame {
public:
    explicit LitPassingFrame(bool passing);
    ~LitPassingFrame();
    LitPassingFrame(const LitPassingFrame&) = delete;
    LitPassingFrame& operator=(const LitPassingFrame&) = delete;

    /// Something was left as it was. A whole picture has to follow.
    bool IsUnfinished() const { return m_bUnfinished; }
    /// For work that took `length` and ended at `end`: true when the frame that is being drawn does
    /// without it. It gets a tenth of the time at most.
    static bool LeavesOut(std::chrono::steady_clock::duration length,
                          std::chrono::steady_clock::time_point end);

private:
    LitPassingFrame* m_pOuter;
    bool m_bPassing;
    bool m_bUnfinished = false;
};

/// Forgets a renderer that goes.
void LeaveFrameBudget(const CLitRenderer& renderer);
