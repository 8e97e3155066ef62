#include "gui/pages/application/LitPageCamerasSettings.h"

#include "engine/document/core/LitVornic.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "gui/pages/LitPageRegistrar.h"

#include <numbers>
#include <utility>

namespace {

constexpr int CAMERA_DIALOG = 14245, CAMERA_ICON = 13623;

const CLitPageRegistrar s_cameraPage(LitPreferencesPlace::Camera, LitPageKey::Camera,
                                     CLitPageRegistrar::MakeUnlessSync<CLitPageCamerasSettings>);

} // namespace

CLitPageCamerasSettings::CLitPageCamerasSettings()
    : CLitPagePreferences(CAMERA_DIALOG),
      m_fAppliedPerspective(CLitPreferences::GetInstance().GetCameraPerspectiveDefault()) {
    SetPageIconId(CAMERA_ICON);
    AddRows({
        Row::Unsigned(ID_PERSPECTIVE, "CameraPerspectiveDefault")
            .Via(&CLitPreferences::GetCameraPerspectiveDefault,
                 &CLitPreferences::SetCameraPerspectiveDefault)
            .Scaled(180 / std::numbers::pi)
            .Range(1, 180),
        Row::Unsigned(ID_LEAST_FPS, "CameraFpsMin").Range(0, 30).Unit(QStringLiteral("FPS")),
        Row::Check(ID_FREE_ROTATION, "CameraFreeRotation"),
        Row::Check(ID_INERTIA, "CameraInertia"),
        Row::Check(ID_VOLATILE_MODE, "CameraModeVolatile"),
        Row::CheckHeading(ID_KEYBOARD, "KeyboardNavigation"),
        Row::Integer(ID_PAN_STEP, "KeyboardTranslation").EnabledBy(ID_KEYBOARD),
        Row::Real(ID_ROTATION_STEP, "KeyboardRotation", 2).EnabledBy(ID_KEYBOARD),
    });
}

void CLitPageCamerasSettings::SaveValues() {
    CLitPagePreferences::SaveValues();
    const float now = CLitPreferences::GetInstance().GetCameraPerspectiveDefault();
    if (std::exchange(m_fAppliedPerspective, now) != now) ApplyPerspectiveToCamera(now);
}

void CLitPageCamerasSettings::ApplyPerspectiveToCamera(float radians) {
    CLitViewport* const viewport = GetVornic() ? GetVornic()->GetCurrentViewport() : nullptr;
    CLitCamera* const camera = viewport ? viewport->GetCamera() : nullptr;
    if (!camera || !camera->IsPerspective()) return;
    CLitCamera::Perspective perspective = camera->GetProjectionParams();
    perspective.fieldOfView = radians;
    camera->SetPerspective(perspective);
    viewport->Redraw();
}
