/*
 * Describes a light's properties in a single table, from which GetModifiers appends and
 * FindModifier looks up. The table starts with location, tool tip, name and handles, followed by
 * the settings and finally the rows for spots. Conditions and the update of the scene light are
 * attached to ranges that begin at a remembered table size, so the order of the rows matters.
 * Unless a caller asks for all, the results pass through ShowIntensity, which presents a light
 * that is off as having intensity 0.
 */
#include "engine/actors/lights/LitLight.h"
#include "engine/annotations/lines/LitActorRows.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"

#include <algorithm>

namespace {

enum LightLabel : std::int32_t {
    LIGHT_LABEL_DIFFUSE = 11495,
    LIGHT_LABEL_AMBIENT = 11496,
    LIGHT_LABEL_CUT_OFF = 11497,
    LIGHT_LABEL_EXPONENT = 11498,
    LIGHT_LABEL_SPECULAR = 11499,
    LIGHT_LABEL_INTENSITY = 11500,
    LIGHT_LABEL_TYPE = 11501,
    LIGHT_LABEL_SPOT = 11502,
    LIGHT_LABEL_POSITIONAL = 11503,
    LIGHT_LABEL_DIRECTIONAL = 11504,
    LIGHT_LABEL_ON = 11506,
    LIGHT_LABEL_IN_ANIMATION = 11509
};

enum LightGroup : std::int32_t { LIGHT_GROUP_COLORS = 49, LIGHT_GROUP_SPOT = 51 };

/// The property shows this less the exponent, so that larger values give a harder rim.
constexpr float LIGHT_MAX_EXPONENT = 128;

constexpr QStringView INTENSITY_KEY = u"Light.Intensity";

using LightReal = CLitPropNumerical<float>;

/// The user sees how a light shines; views, files and undo get what is set.
void ShowIntensity(const CLitLight& light, const CLitIModifier& modifier) {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(INTENSITY_KEY);
    // Other properties, and lights that are on or have no drawable, pass unchanged.
    if (modifier.GetPropertyID() != s_nId || !light.GetDrawLight() || light.GetDrawLight()->m_bOn)
        return;
    // The cast relies on the intensity row being made as a LightReal. Only the property handed out
    // is altered; the light's own intensity remains.
    auto& intensity = static_cast<LightReal&>(*modifier.GetProperty());
    intensity.SetValue(0);
    intensity.SetMarks(LIT_PROP_READ_ONLY);
}

void AddLightSettingRows(LitPropertyTable<CLitLight>& table) {
    const auto addColor = [&](QStringView key, LightLabel label,
                              CLitColor LitLightSettings::*color) {
        // Goes through GetDrawLight because the colours are fields of the drawable, not of the
        // light.
        table.AddField(MakePropertyPrototype<CLitPropColor>(key, {label, LIGHT_GROUP_COLORS}),
                       &CLitLight::GetDrawLight, color);
    };
    addColor(u"Light.ColorDiffuse", LIGHT_LABEL_DIFFUSE, &LitLightSettings::m_diffuse);
    addColor(u"Light.ColorAmbient", LIGHT_LABEL_AMBIENT, &LitLightSettings::m_ambient);
    addColor(u"Light.SpecularColor", LIGHT_LABEL_SPECULAR, &LitLightSettings::m_specular);
    // Offered from 0 to 1. The setter is SetIntensity rather than the bare field, so that the last
    // value above 0 is remembered.
    table.Add(
        MakePropertyPrototype<LightReal, LitPlainUnit::Share>(INTENSITY_KEY,
                                                              {LIGHT_LABEL_INTENSITY, 0, 32}, 0, 1),
        [](CLitLight& light) {
            return light.GetDrawLight() ? light.GetDrawLight()->m_fIntensity : 0;
        },
        &CLitLight::SetIntensity);
    // A light without a drawable reads as on. Switching on through SetOn can also restore an
    // intensity.
    table.Add(
        MakePropertyPrototype<CLitProp<bool>>(u"Light.OnOff", {LIGHT_LABEL_ON, 0, 31}),
        [](CLitLight& light) { return !light.GetDrawLight() || light.GetDrawLight()->m_bOn; },
        &CLitLight::SetOn);
    // The chosen index is the stored type, so the labels must keep the order of LitLightKind.
    table.Add(
        MakeChoicePrototype(u"Light.Type", {LIGHT_LABEL_TYPE, 0, 30},
                            {LIGHT_LABEL_SPOT, LIGHT_LABEL_POSITIONAL, LIGHT_LABEL_DIRECTIONAL}),
        [](CLitLight& light) {
            return std::uint32_t(light.GetDrawLight() ? light.GetDrawLight()->m_eType
                                                      : LIT_LIGHT_SPOT);
        },
        [](CLitLight& light, std::uint32_t type) {
            // Larger numbers are ignored, since the type is also used as an index for the icon's
            // name.
            if (light.GetDrawLight() && type <= LIT_LIGHT_DIRECTIONAL)
                light.GetDrawLight()->m_eType = LitLightKind(type);
        });
    table.AddField(
        MakePropertyPrototype<CLitProp<bool>>(
            u"Light.DisplayInAnimation", {LIGHT_LABEL_IN_ANIMATION, 0, 33, LIT_PROP_ANIMATABLE}),
        &CLitLight::GetDrawLight, &LitLightSettings::m_bDisplayInAnimation);
}

} // namespace

const LitPropertyTable<CLitLight>& CLitLight::GetProperties() {
    // Built at the first call and shared by all lights, so the rows take the light as an argument
    // and must not capture one.
    static const auto properties = [] {
        LitPropertyTable<CLitLight> table;
        table.AddMaker(u"Actor.Location", [](CLitLight& light) {
            const LitRef<CLitIModifier> location = light.MakeLocationModifier();
            // The handles are what is saved and changed; saving the location too would store the
            // same placement twice.
            location->GetProperty()->SetAnimatable(false);
            location->GetProperty()->SetSave(false);
            return location;
        });
        table.AddMaker(u"Actor.ToolTip", &CLitLight::MakeToolTipModifier)
            .When([](CLitLight& light) {
                return light.GetLinkedToolTipPropertyName() == u"Label String";
            });
        table.AddMaker(u"Actor.Name", [](CLitLight& light) { return light.MakeNameModifier(); });
        table.AddList(&CLitLight::AppendAnchorModifiers);
        // Taken before the rows are added, as it marks where those that affect the scene light
        // begin.
        const std::size_t settings = table.GetSize();
        AddLightSettingRows(table);

        const std::size_t spot = table.GetSize();
        // Reads the field but writes through SetCutOff, which limits the angle and moves the cone
        // and its handle.
        table.Add(
            MakePropertyPrototype<LightReal, LitPlainUnit::Radian>(
                u"Light.Spot.CutOff", {LIGHT_LABEL_CUT_OFF, LIGHT_GROUP_SPOT}, 0, MAX_CUT_OFF),
            &CLitLight::m_fCutOff, &CLitLight::SetCutOff);
        table.Add(
            MakePropertyPrototype<LightReal>(u"Light.Spot.Exponent",
                                             {LIGHT_LABEL_EXPONENT, LIGHT_GROUP_SPOT}, 0,
                                             LIGHT_MAX_EXPONENT),
            [](CLitLight& light) { return LIGHT_MAX_EXPONENT - light.m_fExponent; },
            [](CLitLight& light, float value) {
                // The stored exponent of 3 is shown as 125, and 125 is turned back into 3. Values
                // of 0 or less are stored as 128, values above 128 as 0.
                light.m_fExponent =
                    LIGHT_MAX_EXPONENT - (value > 0 ? std::min(value, LIGHT_MAX_EXPONENT) : 0);
            });
        // Covers just the two rows above; a bulb or a sun doesn't offer them.
        table.Since(spot).When([](CLitLight& light) {
            return light.GetDrawLight() && light.GetDrawLight()->m_eType == LIT_LIGHT_SPOT;
        });
        // Reaches from the colours to the spot's rows. A new row that changes how the light shines
        // has to be added after the settings index to be covered.
        table.Since(settings).Then(&CLitLight::UpdateSceneLight);
        return table;
    }();
    return properties;
}

void CLitLight::GetModifiers(CLitModifierList& list, bool all) {
    if (!all && !IsUpdateEnabled()) return;
    // The list may already hold entries of others; only those appended from here on are adjusted.
    const std::size_t first = list.size();
    GetProperties().Append(*this, list, all);
    // A caller that asks for all gets the intensity as set, even for a light that is off.
    if (all) return;
    for (std::size_t i = first; i < list.size(); ++i)
        ShowIntensity(*this, *list[i]);
}

LitRef<CLitIModifier> CLitLight::FindModifier(std::int32_t id, bool all) {
    if (!all && !IsUpdateEnabled()) return nullptr;
    LitRef<CLitIModifier> modifier = GetProperties().Find(*this, id, all);
    // The same adjustment as in GetModifiers, so that a single lookup and the full list agree. An
    // id that isn't found gives null.
    if (modifier && !all) ShowIntensity(*this, *modifier);
    return modifier;
}
