#include "gui/pages/application/LitPageCamerasSettings.h"

#include "engine/document/core/LitVornic.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/navigation/LitNavigator.h"
#include "gui/pages/LitPageRegistrar.h"

#include <cmath>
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
    const float former = std::exchange(m_fAppliedPerspective, now);
    if (former != now) ApplyPerspectiveToCamera(former, now);
}

void CLitPageCamerasSettings::ApplyPerspectiveToCamera(float former, float now) {
    CLitViewport* const viewport = GetVornic() ? GetVornic()->GetCurrentViewport() : nullptr;
    CLitNavigator* const navigator = viewport ? viewport->GetNavigator() : nullptr;
    if (!navigator) return;
    const CLitNavigator::Move move(*navigator);
    CLitNavigator::View view = navigator->GetView();
    if (std::abs(view.m_dFieldOfView - former) > 1e-4) return;
    view.m_dFieldOfView = now;
    if (view.m_bPerspective) { // else it is for when it is switched on again
        // What lies at the target stays as large.
        const float scale = std::tan(former / 2) / std::tan(now / 2);
        CLitFrame frame = view.m_location.GetFrame();
        frame.Translate(frame.GetZAxis() *
                        (navigator->GetCamera()->GetTargetDistance() * (scale - 1)));
        view.m_location.SetFrame(frame, false);
    }
    navigator->SetView(view);
    viewport->Redraw();
}
