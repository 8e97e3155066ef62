#pragma once

#include "engine/views/navigation/LitNavigator.h"
#include "platform/MotionDevices.h"

/// Moves the camera of a viewport as the cap of a 3D mouse is pushed and twisted. From the first
/// motion until the cap is at rest again is one step to undo, the view turns around what lay under
/// the pointer, and nothing is highlighted.
class CLitSpaceMouse {
public:
    /// The viewport outlives it.
    explicit CLitSpaceMouse(CLitViewport& viewport) : m_viewport(viewport) {}
    ~CLitSpaceMouse() {
        if (m_bHeld) ResumeHighlight();
    }
    CLitSpaceMouse(const CLitSpaceMouse&) = delete;
    CLitSpaceMouse& operator=(const CLitSpaceMouse&) = delete;

    /// Of several reports of one kind the last counts. None at all end the motion.
    void OnRawInput(const std::vector<platform::MotionReport>& reports);

private:
    /// In the device's units, along and about the axes of the camera.
    struct Motion {
        sglVec3f m_translation{};
        sglVec3f m_rotation{};

        bool IsRest() const { return m_translation == sglVec3f{} && m_rotation == sglVec3f{}; }
    };

    static Motion WithoutLocked(Motion motion, const CLitNavigator& navigator);
    void BeginNavigation(CLitNavigator& navigator);
    void EndNavigation(CLitNavigator& navigator);
    void MoveCamera(CLitNavigator& navigator, const Motion& motion);
    void ResumeHighlight();

    CLitViewport& m_viewport;
    // The device sends its two halves in turn: one of them at rest doesn't end the motion.
    Motion m_cap;
    bool m_bHeld = false;
};
