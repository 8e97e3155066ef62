/*
 * Tells whether a coloured illustration shows an actor paler, and works out the paler colour.
 */
#include "engine/scene/actor/LitIllustration.h"

#include "engine/document/core/LitVornic.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/viewport/LitViewportManager.h"

bool LitIsPale(const CLitActor& actor) {
    const CLitVornic* const core = actor.GetVornic();
    const CLitViewportManager* const viewports = core ? core->GetViewportManager() : nullptr;
    return viewports && viewports->GetModeOfParts() == LIT_RENDER_COLOR_ILLUSTRATION &&
           TakesIllustration(actor);
}

CLitColor LitGetPaleColor(CLitColor color) {
    std::uint8_t hue, lightness, saturation;
    color.GetHLS(hue, lightness, saturation);
    // Goes three quarters of the way to full lightness and keeps the hue: lightness 100 gives
    // 216.25, cut to 216.
    color.SetHLS(hue, std::uint8_t(lightness + (255 - lightness) * 0.75), saturation);
    return color;
}
