/*
 * Offers the lighting mode, the ground's shadow and the look of callout texts as rows, and moves
 * their values between a property set and the open document. The constructor binds each value row
 * to a property key. ReadFromDocument gathers the values from the viewport settings, the callout
 * manager, the scene and the current viewport into one set; WriteToDocument spreads such a set out
 * again. Ground and lighting changes are first collected in change objects and then pushed, and
 * the renderers are refreshed last.
 */
#include "gui/pages/document/LitPageImageQuality.h"

#include "engine/actors/ground/LitActorGround.h"
#include "engine/annotations/callouts/LitCalloutManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/settings/document/LitVornicProperties.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitPropEnum.h"
#include "gui/pages/document/LitViewportChange.h"
#include "gui/pages/LitPageRegistrar.h"

namespace {

constexpr int QUALITY_DIALOG = 13802, QUALITY_ICON = 13618;
/// In the order of the lighting modes.
constexpr int LIGHTING_ITEMS[] = {13818, 13820, 13822, 13825, 13828, 13829};
constexpr int ITEM_VARIABLE_WIDTH = 13753, ITEM_UNIFORM_WIDTH = 13754;

const CLitPageRegistrar s_qualityPage(
    LitPropertiesPlace::ImageQuality, LitPageKey::ImageQuality,
    CLitPageRegistrar::Make<CLitPageImageQuality, LIT_PAGES_DOCUMENT | LIT_PAGES_DEFAULTS>);

} // namespace

CLitPageImageQuality::CLitPageImageQuality() : CLitPagePropertiesBase(QUALITY_DIALOG) {
    SetPageIconId(QUALITY_ICON);
    // An item's value is its place in LIGHTING_ITEMS, as the size is taken before the item is
    // added: 13818 gets 0 and 13829 gets 5. Reordering the array would make the same stored number
    // stand for another mode.
    Row::Items lightings;
    for (const int item : LIGHTING_ITEMS)
        lightings.push_back({double(lightings.size()), GetText(item)});
    AddRows({
        Row::Heading(ID_LIGHTING_HEADING),
        Row::Radios(ID_LIGHTING, "LightingMode", lightings).InColumns(3),
        Row::CheckHeading(ID_SHADOW, "Viewport.Render.GroundShadows"),
        Row::Slider(ID_SOFTNESS, "Viewport.Render.GroundShadowsNbPass", 2, 32).EnabledBy(ID_SHADOW),
        Row::Heading(ID_TEXT_HEADING),
        Row::Check(ID_AUTO_FADE, "PmiAutoFade"),
        Row::Radios(ID_CALLOUT_WIDTH, "CalloutAutoSize",
                    {{false, GetText(ITEM_VARIABLE_WIDTH)}, {true, GetText(ITEM_UNIFORM_WIDTH)}})
            .InColumns(1),
        Row::Unsigned(ID_LEAST_CHARACTERS, "CalloutMinSize").Range(0, 10).EnabledIf([this] {
            // Open only while the variable width is chosen, whose value is false.
            return !GetValue(ID_CALLOUT_WIDTH).toBool();
        }),
    });
}

void CLitPageImageQuality::ReadFromDocument(CLitVornicProperties& set) {
    const CLitVornic& core = *GetVornic();
    CopyEditedProperties(*core.GetViewportSettings(), set);
    // Without a callout manager the callout values in the set stay as they were.
    if (core.GetCalloutManager()) CopyEditedProperties(*core.GetCalloutManager(), set);
    // Also what a hidden ground doesn't show.
    if (const CLitActorGround* const ground = core.GetSceneManager()->GetEnvironmentActor())
        set.SetViewportRenderGroundShadows(ground->GetSettings().GetViewportRenderGroundShadows());
    // Comes from the scene manager, not from the ground, so it is read even when there is no
    // ground.
    set.SetViewportRenderGroundShadowsNbPass(core.GetSceneManager()->GetGroundShadowPasses());
    if (const CLitViewport* const viewport = core.GetCurrentViewport())
        set.SetLightingMode(std::uint32_t(viewport->GetRenderer().GetLightingMode()));
}

void CLitPageImageQuality::WriteToDocument(const CLitVornicProperties& set) {
    CLitVornic& core = *GetVornic();
    CopyEditedProperties(set, *core.GetViewportSettings());
    if (core.GetCalloutManager()) CopyEditedProperties(set, *core.GetCalloutManager());
    LitGroundChange ground(core);
    for (const QStringView key :
         {u"Viewport.Render.GroundShadows", u"Viewport.Render.GroundShadowsNbPass"})
        if (IsChanged(set, key)) ground.Set(key, set);
    ground.Push();

    // The set calls the mode "LightingMode", the change "Viewport.Render.Lighting.Mode", so it is
    // handed over by name.
    LitViewportChange change;
    if (IsChanged(set, u"LightingMode"))
        change.Set<CLitPropEnum>(u"Viewport.Render.Lighting.Mode", set.GetLightingMode());
    change.Push(core);
    // Last, so that the renderers meet the settings, the ground and the lighting already changed.
    core.GetViewportManager()->RefreshRenderers();
}
