/*
 * Picks the material for a set of strips. Ghosted actors get a faint black, others the colour set
 * for the kind of line or the look of the geometry itself. The alpha of a kind's colour is
 * replaced by that of the geometry, so that lines of a transparent object are as transparent as
 * the object.
 */
#include "engine/vectorize/hiddenlines/LitHlrStyles.h"

#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/state/sglMaterial.h"

namespace {

void SetStripColor(sglLineStripSet& strips, const CLitColor& color) {
    const auto material = sglMake<sglMaterial>();
    CLitMaterial(color).ApplyTo(*material);
    strips.setStatelets(0, {material});
}

/// Whether all lines of the kind have one colour, and which.
std::pair<bool, CLitColor> GetColorOfKind(const LitHLRSettings& settings, HlrLineKind kind) {
    if (kind == HLR_SECTIONS)
        return {settings.m_bSameColorCuttingLines, settings.m_colorCuttingLines};
    if (kind == HLR_HIDDEN) return {settings.m_bSameColorHidden, settings.m_colorHidden};
    // Edges and silhouettes share the colour for visible lines.
    return {settings.m_bSameColorVisible, settings.m_colorVisible};
}

// Geometry without a material counts as opaque.
std::uint8_t GetGeoSetAlpha(const sglGeoSet& geometry) {
    const sglMaterial* const material = FindMaterial(geometry);
    return material ? CLitMaterial(*material).m_diffuse.m_nAlpha : 255;
}

CLitColor GetFirstColor(const sglGeoSet& geometry) {
    const sglVec4f color = geometry.getColors().getColor(0) * 255.0f;
    // Rounds to the nearest step: 0.5 arrives as 127.5 and becomes 128.
    const auto toByte = [](float value) { return std::uint8_t(std::lround(value)); };
    return {toByte(color.x), toByte(color.y), toByte(color.z), toByte(color.w)};
}

} // namespace

void ApplyStripSetMaterial(const LitHLRSettings& settings, const CLitActor& actor,
                           const sglGeoSet& geometry, sglLineStripSet& strips, HlrLineKind kind) {
    if (kind == HLR_EDGES_BEHIND_LAYER || kind == HLR_SILHOUETTES_BEHIND_LAYER) return;
    auto [same, color] = GetColorOfKind(settings, kind);
    color.m_nAlpha = GetGeoSetAlpha(geometry);
    // An actor that is neither shown nor ghosted takes the kind's colour even where the setting is
    // off. A wire with usable colours gives its first one to the whole set.
    if (actor.GetVisibilityMode() == LIT_MODE_GHOSTED)
        SetStripColor(strips, CLitColor(0, 0, 0, 16));
    else if (same || actor.GetVisibilityMode() != LIT_MODE_SHOWN)
        SetStripColor(strips, color);
    else if (dynamic_cast<const sglLineStripSet*>(&geometry) && geometry.getColors().isUsable())
        SetStripColor(strips, GetFirstColor(geometry));
    else
        strips.setStatelets(0, GetStatelets(geometry));
}
