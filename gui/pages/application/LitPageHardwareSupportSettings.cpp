#include "gui/pages/application/LitPageHardwareSupportSettings.h"

#include "engine/render/gl/LitRC.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "Fennix/services/LitAppInfo.h"
#include "gui/pages/LitPageRegistrar.h"
#include "platform/Texts.h"

namespace {

constexpr int HARDWARE_DIALOG = 14309, HARDWARE_ICON = 13622;
constexpr int ITEM_ADVANCED_PATH = 13754, ITEM_STANDARD_PATH = 13755;
constexpr int TEXT_RESTART_FOR_HARDWARE = 14232;

const CLitPageRegistrar s_hardwarePage(LitPreferencesPlace::HardwareSupport,
                                       LitPageKey::HardwareSupport,
                                       CLitPageRegistrar::Make<CLitPageHardwareSupportSettings>);

} // namespace

CLitPageHardwareSupportSettings::CLitPageHardwareSupportSettings()
    : CLitPagePreferences(HARDWARE_DIALOG) {
    SetPageIconId(HARDWARE_ICON);
    const auto standard = [this] {
        return GetValue(ID_OPENGL).toBool() && !GetValue(ID_PATH).toBool();
    };
    AddRows({
        Row::Heading(ID_GRAPHICS_HEADING),
        Row::Check(ID_OPENGL, "HardwareSupport.OGL"),
        Row::Radios(ID_PATH, "HardwareSupport.Advanced",
                    {{true, GetText(ITEM_ADVANCED_PATH)}, {false, GetText(ITEM_STANDARD_PATH)}})
            .InColumns(1)
            .Indented()
            .EnabledBy(ID_OPENGL),
        Row::Check(ID_AUX_BUFFERS, "HardwareSupport.AuxBuffer").Indented(2).EnabledIf(standard),
        Row::Check(ID_DISPLAY_LISTS, "HardwareSupport.OGL.DisplayLists"),
        Row::Check(ID_TEXT_RESET, "HardwareSupport.ResetDisplay")
            .Indented()
            .EnabledBy(ID_DISPLAY_LISTS),
        Row::Label(ID_RESTART_NOTICE)
            .Labelled(platform::text(TEXT_RESTART_FOR_HARDWARE,
                                     {CLitAppInfo::Instance().GetProductName()})),
    });
}

void CLitPageHardwareSupportSettings::LoadFromPreferences(const CLitPreferences& preferences) {
    LoadRows(preferences);
    if (LitGLSupport::OfDriver().HasFrameBuffers()) return;
    SetValue(ID_PATH, false);
    EnableControls(IsEditable());
}
