#pragma once

#include "gui/pages/LitPagePreferences.h"

/// How the camera follows the mouse and the keys.
class CLitPageCamerasSettings : public CLitPagePreferences {
public:
    enum Control {
        ID_PERSPECTIVE = 14239,
        ID_LEAST_FPS = 14240,
        ID_FREE_ROTATION = 14252,
        ID_INERTIA = 14251,
        ID_VOLATILE_MODE = 14241,
        ID_KEYBOARD = 13765,
        ID_PAN_STEP = 13756,
        ID_ROTATION_STEP = 13757
    };

    CLitPageCamerasSettings();

    /// The current camera takes a changed perspective, unless it has one of its own.
    void SaveValues() override;

private:
    /// Radians.
    void ApplyPerspectiveToCamera(float former, float now);

    /// Radians. A loaded profile changes the preference, and the camera when the page is saved.
    float m_fAppliedPerspective;
};
