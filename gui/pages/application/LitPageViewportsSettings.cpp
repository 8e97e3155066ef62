/*
 * Registers and builds a preferences page of paired lists: the first of a pair chooses an effect,
 * the second, beside it, when it is drawn. The helpers add the rows in the order in which the
 * constructor calls them. Most of the lists are open to the user just when the hardware path is
 * advanced, which is asked of the global preferences and not of the page.
 */
#include "gui/pages/application/LitPageViewportsSettings.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "gui/pages/LitEnumLabels.h"
#include "gui/pages/LitPageRegistrar.h"
#include "platform/Texts.h"

namespace {

constexpr int VIEWPORT_SETTINGS_DIALOG = 14235, VIEWPORT_SETTINGS_ICON = 13626;
constexpr int TEXT_REAL_TIME = 13617, TEXT_ON_IDLE = 13618, TEXT_ON_DEMAND = 13619;
/// Characters.
constexpr int EFFECT_LIST_WIDTH = 29, ACTION_LIST_WIDTH = 24;

/// Of the keys that end in ".Control".
constexpr int EFFECT_OFF = 2;

const CLitPageRegistrar
    s_viewportSettingsPage(LitPreferencesPlace::Viewport, LitPageKey::Viewports,
                           CLitPageRegistrar::MakeUnlessSync<CLitPageViewportsSettings>);

// Asks the preferences anew at each call, so that the page's enabling follows a change made while
// it is open.
bool HasAdvancedPath() { return CLitPreferences::GetInstance().GetHardwareSupportAdvanced(); }

} // namespace

CLitPageViewportsSettings::CLitPageViewportsSettings()
    : CLitPagePreferences(VIEWPORT_SETTINGS_DIALOG) {
    SetPageIconId(VIEWPORT_SETTINGS_ICON);
    AddRows({Row::Heading(ID_QUALITY_HEADING)});
    AddEffect(ID_PER_PIXEL, "PerPixelLighting.Control", ID_PER_PIXEL_ACTION,
              "PerPixelLighting.Action");
    AddEffect(ID_SHADOWS, "ShadowMap.Control", ID_SHADOWS_ACTION, "ShadowMap.Action");
    AddEffect(ID_OCCLUSION, "AmbientOcclusion.Control", ID_OCCLUSION_ACTION,
              "AmbientOcclusion.Action");
    AddEffect(ID_DEPTH_OF_FIELD, "DepthOfField.Control", ID_DEPTH_OF_FIELD_ACTION,
              "DepthOfField.Action");
    AddAntiAliasing();
    AddRows({
        Row::Heading(ID_GENERAL_HEADING),
        Row::Check(ID_STATISTICS, "StatsDisplay"),
        Row::Check(ID_GUI_FONT, "UseDefaultGUIFont"),
        Row::Check(ID_SHOW_PAPER, "ShowPaper"),
    });
}

// The key serves twice, as the setting to edit and as the name under which the list's items are
// looked up.
LitPageRow CLitPageViewportsSettings::MakeList(int id, Row::Key key) {
    return Row::Choice(id, key, GetEnumItems(QString::fromLatin1(key))).Wide(EFFECT_LIST_WIDTH);
}

// The second list depends on two things: the advanced path and the first list's present value on
// the page. With "ShadowMap.Control" at 2, for example, the list for "ShadowMap.Action" is
// disabled even before anything is saved.
void CLitPageViewportsSettings::AddEffect(int id, Row::Key key, int actionId, Row::Key actionKey) {
    AddRows({
        MakeList(id, key).EnabledIf(HasAdvancedPath),
        MakeList(actionId, actionKey).Beside().Wide(ACTION_LIST_WIDTH).EnabledIf([this, id] {
            return HasAdvancedPath() && GetValue(id).toInt() != EFFECT_OFF;
        }),
    });
}

// Unlike the effects, the anti-aliasing type and its action don't need the advanced path. The list
// beside the samples has no key and a single item, so it edits no setting.
void CLitPageViewportsSettings::AddAntiAliasing() {
    AddRows({
        MakeList(ID_ANTI_ALIASING, "AntiAliasingType"),
        Row::Choice(ID_ANTI_ALIASING_ACTION, "AntiAliasingOnIdle",
                    {{true, platform::text(TEXT_ON_IDLE)}, {false, platform::text(TEXT_ON_DEMAND)}})
            .Beside()
            .Wide(ACTION_LIST_WIDTH),
        MakeList(ID_SAMPLES, "HardwareSupport.MSAA").EnabledIf(HasAdvancedPath),
        Row::Choice(ID_SAMPLES_ACTION, {}, {{0, platform::text(TEXT_REAL_TIME)}})
            .Beside()
            .Wide(ACTION_LIST_WIDTH),
        Row::Heading(ID_JITTERING_HEADING),
        Row::Slider(ID_PASSES, "AntiAliasingNbPass", 1, 8),
        Row::Slider(ID_RADIUS, "AntiAliasingJitteringFactor", 2, 10),
    });
}

void CLitPageViewportsSettings::SaveValues() {
    CLitPagePreferences::SaveValues();
    // The setter tells the fonts, which a working copy must not do.
    CLitPreferences::GetInstance().SetUseDefaultGUIFont(GetValue(ID_GUI_FONT).toBool());
}
