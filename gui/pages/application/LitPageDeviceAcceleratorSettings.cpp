#include "gui/pages/application/LitPageDeviceAcceleratorSettings.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "gui/pages/application/LitMouseButtonCtrl.h"
#include "gui/pages/LitPageRegistrar.h"

namespace {

constexpr int NAVIGATION_DIALOG = 14181, NAVIGATION_ICON = 14190;
constexpr int PICTURE_RIGHT_BUTTON = 14187, PICTURE_MIDDLE_BUTTON = 14188, PICTURE_WHEEL = 14189;
constexpr int TEXT_RIGHT_BUTTON = 70052, TEXT_MIDDLE_BUTTON = 70053;
constexpr int TEXT_RESET_MOUSE = 14192, TEXT_MOUSE_AS_HOST = 13622;

const CLitPageRegistrar
    s_navigationPage(LitPreferencesPlace::Navigation, LitPageKey::Navigation,
                     CLitPageRegistrar::Make<CLitPageDeviceAcceleratorSettings>);

} // namespace

CLitPageDeviceAcceleratorSettings::CLitPageDeviceAcceleratorSettings()
    : CLitPagePreferences(NAVIGATION_DIALOG) {
    SetPageIconId(NAVIGATION_ICON);
    const auto button = [this](int id, const CLitMouseButtonCtrl::Look& look,
                               CLitNavigationMap& map) {
        return Row::Custom(id, [this, look, &map] {
            return new CLitMouseButtonCtrl(look, map, [this] { OnEdited(); });
        });
    };
    AddRows({
        Row::Heading(ID_HEADING),
        button(ID_RIGHT_BUTTON,
               {PICTURE_RIGHT_BUTTON, TEXT_RIGHT_BUTTON, ID_RIGHT_DEFAULT, ID_RIGHT_MODIFIER,
                ID_RIGHT_EXTENDED},
               m_mapRightButton),
        button(ID_MIDDLE_BUTTON,
               {PICTURE_MIDDLE_BUTTON, TEXT_MIDDLE_BUTTON, ID_MIDDLE_DEFAULT, ID_MIDDLE_MODIFIER,
                ID_MIDDLE_EXTENDED},
               m_mapMiddleButton),
        Row::Custom(ID_WHEEL, [] { return CLitMouseButtonCtrl::CreatePicture(PICTURE_WHEEL); }),
        Row::Check(ID_REVERSE_WHEEL, "MouseWheelReverse").Beside(),
        Row::Button(ID_RESET, [this] { OnReset(); }),
        Row::Button(ID_SET_AS_HOST, [this] { OnSetAsBlockara(); }).Beside(),
    });
}

void CLitPageDeviceAcceleratorSettings::LoadFromPreferences(const CLitPreferences& preferences) {
    LoadRows(preferences);
    m_mapRightButton.SetRotatePreset();
    m_mapMiddleButton.SetPanPreset();
    m_mapRightButton.FromText(preferences.GetMouseButtonRight());
    m_mapMiddleButton.FromText(preferences.GetMouseButtonMiddle());
    ShowMaps();
}

void CLitPageDeviceAcceleratorSettings::SaveToPreferences(CLitPreferences& preferences) {
    SaveRows(preferences);
    preferences.SetMouseButtonRight(m_mapRightButton.ToText());
    preferences.SetMouseButtonMiddle(m_mapMiddleButton.ToText());
    preferences.ApplyNavigationMaps();
}

void CLitPageDeviceAcceleratorSettings::ShowMaps() {
    for (const int id : {ID_RIGHT_BUTTON, ID_MIDDLE_BUTTON})
        if (auto* const button = FindControl<CLitMouseButtonCtrl>(*this, id)) button->ShowMap();
}

void CLitPageDeviceAcceleratorSettings::OnReset() {
    if (!Confirm(TEXT_RESET_MOUSE)) return;
    m_mapRightButton.SetRotatePreset();
    m_mapMiddleButton.SetPanPreset();
    SetValue(ID_REVERSE_WHEEL, false);
    ShowMaps();
}

void CLitPageDeviceAcceleratorSettings::OnSetAsBlockara() {
    if (!Confirm(TEXT_MOUSE_AS_HOST)) return;
    m_mapRightButton.SetNonePreset();
    m_mapMiddleButton.SetMixedPreset();
    SetValue(ID_REVERSE_WHEEL, true);
    ShowMaps();
}
