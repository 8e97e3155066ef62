/*
 * Decides which properties a mesh offers and builds the modifier through which each is read and
 * set. GetModifiers lists them in a fixed order and FindModifier looks up a single id, and both go
 * through MakeModifierForId, so a property listed by id comes out the same either way. That method
 * first asks a table that gives a property's maker, the condition under which it applies and, for
 * some, a conversion for display; ids not in the table go on to the group, the textures and the
 * anchors. The makers below keep one static prototype each, built on first use, and hand out a
 * copy that carries the mesh's current value, bound to its setter. Passing `all` skips both
 * conditions and conversions, so the caller gets the values as they are kept.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/tree/LitPropertyPrototype.h"
#include "engine/scene/tree/LitRestingText.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/values/LitLink.h"
#include "Fennix/values/LitUnit.h"

#include <QFileInfo>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <unordered_map>

namespace {

/// Texts of the string table.
enum Label : std::int32_t {
    LABEL_ANGLE = 10008,
    LABEL_NONE = 10628,
    LABEL_OPACITY = 10710,
    // Used for the outline's colour and the hatching's alike; the group of the property tells them
    // apart.
    LABEL_COLOR = 10711,
    LABEL_THICKNESS = 11081,
    LABEL_HATCH = 11354,
    LABEL_MINIMUM_ANGLE = 13869,
    LABEL_EMISSION = 72700,
    LABEL_SHININESS = 72701,
    LABEL_TYPE = 72702,
    LABEL_RENDERING = 72703,
    LABEL_WIDTH = 72704,
    // "Chromic" and the effects after it.
    LABEL_FIRST_EFFECT = 72711,
    // "Smooth" and the styles after it.
    LABEL_FIRST_RENDERING = 72730
};

/// Groups of the property grid.
enum Group : std::int32_t {
    GROUP_NONE = 0,
    GROUP_OUTLINE = 20,
    GROUP_EFFECT = 25,
    GROUP_CUSTOM_RENDERING = 26,
    GROUP_HATCHING = 60
};

using Ids = std::vector<std::int32_t>;

// Turns names into ids in the order given, which is also the order in which GetModifiers lists the
// properties. The ids are known only at run time, so the callers keep the result in function
// statics.
Ids GetIds(std::initializer_list<QStringView> names) {
    Ids ids;
    for (const QStringView name : names)
        ids.push_back(CLitPropIDServer::Instance().GetID(name));
    return ids;
}

/// A property of meshes: when it applies, and who makes it.
struct Offer {
    // Each value other than ALWAYS needs its own case in AppliesTo; one without a case falls to
    // the default there and applies to every mesh.
    enum Condition : std::uint8_t {
        ALWAYS,
        TOOL_TIP_TEXT,
        PULSE,
        LINKED_FILE,
        SHININESS,
        EMISSION,
        HATCHING
    };
    using Maker = LitRef<CLitIModifier> (*)(CLitActorMesh& mesh);

    // A plain function pointer, so only lambdas without captures and instances of Call fit here.
    Maker m_pMake;
    Condition m_nCondition = ALWAYS;
    /// Turns what the document keeps into what people read, where these differ.
    void (*m_pShow)(CLitActorMesh& mesh, CLitProperty& property) = nullptr;

    // Asked only when the caller doesn't want all properties. It is evaluated anew on each call,
    // as the answers change with the mesh, its link and the document.
    bool AppliesTo(const CLitActorMesh& mesh) const {
        switch (m_nCondition) {
        case TOOL_TIP_TEXT:
            // The mesh's own tool tip text matters only while the tool tip is linked to this
            // property and not to another one.
            return mesh.GetLinkedToolTipPropertyName() == u"Label String";
        case PULSE:
            return mesh.GetPulseMode();
        // Needs a document with a file manager, a link that isn't empty and a target that resolves
        // to an existing file; a folder doesn't count. The disk is consulted, so this costs more
        // than the other conditions and the cheap tests come first.
        case LINKED_FILE: {
            const CLitVornic* const core = mesh.GetVornic();
            const CLitIOManager* const files = core ? core->GetIOManager() : nullptr;
            const QString& link = mesh.GetLink().m_strValue;
            return files && !link.isEmpty() && QFileInfo(files->FindResourceFile(link)).isFile();
        }
        case SHININESS:
            // Unlike emission, shininess is also withheld while the surface is covered.
            return mesh.GetFirstMaterial() && !mesh.IsSurfaceCovered();
        case EMISSION:
            return mesh.GetFirstMaterial();
        case HATCHING:
            return mesh.IsHatchByActorInUse();
        default:
            return true;
        }
    }
};

/// Kept in the part's own coordinates, a quantity is offered as large as the part is seen. Nobody
/// knows the area of a part that is stretched more in one direction than in another.
template <int DIMENSION>
void OfferAsSeen(CLitActorMesh& mesh, CLitProperty& property) {
    // Serves as an absolute tolerance around a scale of 1 and as a relative one when two axes are
    // compared.
    constexpr float ROUNDING = 1e-5f;
    const CLitFrame& frame = mesh.GetWorldFrame();
    auto& quantity = dynamic_cast<CLitPropNumerical<float>&>(property);
    // The lengths of the world axes are the scales along them. They include what the parents
    // contribute, not just the part's own scale.
    const auto [least, most] = std::minmax(
        {frame.GetXAxis().length(), frame.GetYAxis().length(), frame.GetZAxis().length()});
    // A quantity that isn't marked as changed is left alone, and so is one of a part seen at its
    // own size, which therefore doesn't get the read-only mark below.
    if (!quantity.IsChanged() || (std::abs(least - 1) < ROUNDING && std::abs(most - 1) < ROUNDING))
        return;
    // The triple product gives the factor for volumes even when the axes differ or are skewed; the
    // absolute value keeps it positive for mirrored parts.
    const float volume = std::abs(frame.GetXAxis().cross(frame.GetYAxis()).dot(frame.GetZAxis()));
    // With all axes of length 2, an area of 3 becomes 3 * 2 * 2 = 12 and a volume of 3 becomes 3 *
    // 8 = 24. For an area the product of least and most is right only if the two are equal, which
    // the next step checks.
    quantity.SetValue(quantity.GetValue() * (DIMENSION == 3 ? volume : least * most));
    // A volume stays known under any stretching. An area stays known only if the scales agree
    // relative to their size: at a scale of 1000 they may differ by just under 0.01, while axes of
    // 1, 1 and 2 clear the mark.
    quantity.SetChanged(DIMENSION == 3 || most - least < ROUNDING * most);
    // The number is no longer the one the part keeps and nothing here converts it back, so it must
    // not be edited.
    quantity.SetMarks(LIT_PROP_READ_ONLY);
}

// Makes a plain function out of a member function, which is what Offer::Maker asks for. The member
// is a template argument, so nothing has to be stored, and makers inherited from base classes work
// as well.
template <auto Make>
LitRef<CLitIModifier> Call(CLitActorMesh& mesh) {
    return (mesh.*Make)();
}

// What meshes have beside the properties of groups, their textures and anchors.
const std::unordered_map<std::int32_t, Offer>& GetOffers() {
    using Mesh = CLitActorMesh;
    // Built once, on the first call, because names become ids only through the id server. Later
    // calls share the same map, so nothing that depends on a single mesh may go into it; such
    // things belong in a condition or a maker.
    static const std::unordered_map<std::int32_t, Offer> s_offers = [] {
        // An entry here takes precedence over whatever the group would make for the same id. A
        // third element is a conversion for display; it is given the property without a null
        // check, so a maker paired with one has to return a modifier that has a property.
        const std::pair<QStringView, Offer> offers[] = {
            {u"Actor.ToolTip", {Call<&Mesh::MakeToolTipModifier>, Offer::TOOL_TIP_TEXT}},
            {u"Actor.Prop.Area", {Call<&Mesh::MakeAreaModifier>, Offer::ALWAYS, OfferAsSeen<2>}},
            {u"Actor.Prop.Volume",
             {Call<&Mesh::MakeVolumeModifier>, Offer::ALWAYS, OfferAsSeen<3>}},
            {u"Actor.Prop.BboxVolume",
             {Call<&Mesh::MakeBboxVolumeModifier>, Offer::ALWAYS,
              [](Mesh& mesh, CLitProperty& text) { mesh.OfferBboxVolume(text); }}},
            {u"Actor.GeometryType", {Call<&Mesh::MakeGeometryTypeModifier>}},
            {u"Actor.ChordalError", {Call<&Mesh::MakeChordalErrorModifier>}},
            {u"Actor.IssuedFrom", {Call<&Mesh::MakeIssuedFromModifier>}},
            {u"Actor.InertiaAxes", {Call<&Mesh::MakeInertiaAxesModifier>}},
            {u"Actor.Rendering", {Call<&Mesh::MakeRenderingModifier>}},
            {u"Actor.Priority", {Call<&Mesh::MakePriorityModifier>}},
            {u"Actor.VectoVisibleLinesStipple",
             {Call<&Mesh::MakeVectoVisibleLinesStippleModifier>}},
            {u"Actor.VectoHiddenLinesStipple", {Call<&Mesh::MakeVectoHiddenLinesStippleModifier>}},
            {u"Actor.LayerOpacity", {Call<&Mesh::MakeLayerOpacityModifier>}},
            {u"Actor.Pulse", {Call<&Mesh::MakePulseModifier>}},
            {u"Actor.Pulse.Color", {Call<&Mesh::MakePulseColorModifier>, Offer::PULSE}},
            {LIT_COLOR_GIVEN,
             {[](Mesh& mesh) { return LitMakeGivenModifier(mesh, LitLook::COLOR); }}},
            {LIT_ALPHA_GIVEN,
             {[](Mesh& mesh) { return LitMakeGivenModifier(mesh, LitLook::OPACITY); }}},
            {LIT_COLOR_GIVEN_OVER,
             {[](Mesh& mesh) { return LitMakeGivenOverModifier(mesh, LitLook::COLOR); }}},
            {LIT_ALPHA_GIVEN_OVER,
             {[](Mesh& mesh) { return LitMakeGivenOverModifier(mesh, LitLook::OPACITY); }}},
            {LIT_COVER_OF_SHAPE,
             {[](Mesh& mesh) { return LitMakeRestingText(mesh, LIT_COVER_OF_SHAPE); }}},
            {u"Link", {Call<&Mesh::MakeLinkModifier>}},
            {u"Link.Resource.Pack",
             {Call<&Mesh::MakeLinkResourcePackModifier>, Offer::LINKED_FILE}},
            {u"Actor.LinkedToolTipProperty", {Call<&Mesh::MakeLinkedToolTipPropertyModifier>}},
            {u"Actor.LinkedToolTipPropertyName",
             {Call<&Mesh::MakeLinkedToolTipPropertyNameModifier>}},
            {u"Actor.Shininess", {Call<&Mesh::MakeShininessModifier>, Offer::SHININESS}},
            {u"Actor.Emission", {Call<&Mesh::MakeEmissionModifier>, Offer::EMISSION}},
            {u"Actor.Env.Effect", {Call<&Mesh::MakeEnvEffectModifier>}},
            {u"Actor.Outline.Width", {Call<&Mesh::MakeOutlineWidthModifier>}},
            {u"Actor.Outline.Angle", {Call<&Mesh::MakeOutlineAngleModifier>}},
            {u"Actor.Outline.Color", {Call<&Mesh::MakeOutlineColorModifier>}},
            {u"Actor.Hatch.Plane", {Call<&Mesh::MakeHatchPlaneModifier>, Offer::HATCHING}},
            {u"Actor.Hatch.Color", {Call<&Mesh::MakeHatchColorModifier>, Offer::HATCHING}},
            {u"Actor.Hatch.Thickness", {Call<&Mesh::MakeHatchThicknessModifier>, Offer::HATCHING}},
            {u"Actor.Hatch.Angle", {Call<&Mesh::MakeHatchAngleModifier>, Offer::HATCHING}},
        };
        std::unordered_map<std::int32_t, Offer> byId;
        // If a name were listed twice, the later entry would replace the earlier one.
        for (const auto& [name, offer] : offers)
            byId[CLitPropIDServer::Instance().GetID(name)] = offer;
        return byId;
    }();
    return s_offers;
}

} // namespace

// Appends to the list without clearing it. While updates are disabled nothing is added unless all
// properties are asked for; FindModifier keeps to the same rule.
void CLitActorMesh::GetModifiers(CLitModifierList& list, bool all) {
    if (!IsUpdateEnabled() && !all) return;
    const auto add = [&](const Ids& ids) {
        // Makers may return null, and so does a property that doesn't apply now; these are
        // skipped, so the list gets no null entries from here.
        for (const std::int32_t id : ids)
            if (auto modifier = MakeModifierForId(id, all)) list.push_back(std::move(modifier));
    };
    static const Ids s_general = GetIds(
        {u"Actor.Name", u"Actor.ToolTip", u"Actor.BomId", u"Assy.TreeOrder", u"Actor.Location",
         u"Scale.X", u"Scale.Y", u"Scale.Z", u"Actor.Prop.Area", u"Actor.Prop.Volume",
         u"Actor.Prop.BboxVolume", u"Actor.GeometryType", u"Actor.ChordalError",
         u"Actor.IssuedFrom", u"Actor.InertiaAxes", u"Actor.Rendering", u"Actor.Priority",
         u"Actor.VectoVisibleLinesStipple", u"Actor.VectoHiddenLinesStipple", u"Actor.LayerOpacity",
         // Brings its picture along, and may take the texture off.
         u"Actor.Env.Effect"});
    static const Ids s_animation =
        GetIds({u"Actor.Interpolator.Location", u"Actor.Time.Func", u"KinematicLink.Type"});
    static const Ids s_display =
        GetIds({u"Actor.Alpha", u"Actor.Style", u"Actor.Pulse", u"Actor.Pulse.Color"});
    static const Ids s_events =
        GetIds({u"Actor.PathCenter", u"Link", u"Link.Resource.Pack", u"Actor.LinkedToolTipProperty",
                u"Actor.LinkedToolTipPropertyName"});
    // The conditions of these two are in the table, so they need no test when they are added
    // below.
    static const Ids s_material = GetIds({u"Actor.Shininess", u"Actor.Emission"});
    static const Ids s_color = GetIds({u"Actor.Color"});
    static const Ids s_outline = GetIds({u"Actor.Outline.Width", u"Actor.Outline.Angle"});
    static const Ids s_outlineColor = GetIds({u"Actor.Outline.Color"});
    static const Ids s_hatching = GetIds({u"Actor.Hatch.Plane", u"Actor.Hatch.Color",
                                          u"Actor.Hatch.Thickness", u"Actor.Hatch.Angle"});

    add(s_general);
    // Comes after the general properties, so that the environment effect stands in the list before
    // the textures it may change.
    AppendTextureModifiers(list, all);
    AppendAnchorModifiers(list);
    add(s_animation);
    // Without a kinematic link these are listed only on request for everything.
    if (GetKineLink() || all) AppendKinematicModifiers(list, all);
    add(s_display);
    LitAppendGivenModifiers(*this, list);
    AppendMetaPropertyModifiers(list);
    add(s_events);
    add(s_material);
    // The colour isn't in the table, so MakeModifierForId can't apply this condition by itself; it
    // has to be tested here.
    if (all || !IsSurfaceCovered()) add(s_color);
    add(s_outline);
    if (all || !CLitViewportPropSet::Of(m_pVornic).GetOutlineColorPerActor()) add(s_outlineColor);
    // The table has the same condition for each of the four. Testing it once here spares four
    // lookups that would end in null.
    if (all || IsHatchByActorInUse()) add(s_hatching);
}

LitRef<CLitIModifier> CLitActorMesh::FindModifier(std::int32_t id, bool all) {
    return IsUpdateEnabled() || all ? MakeModifierForId(id, all) : nullptr;
}

// Sources are tried from the most specific to the most general search: the table, the group, the
// textures, then the anchors. The first one that knows the id decides.
LitRef<CLitIModifier> CLitActorMesh::MakeModifierForId(std::int32_t id, bool all) {
    const auto offer = GetOffers().find(id);
    if (offer != GetOffers().end()) {
        // Null here is final: a property of the table that doesn't apply now isn't looked for in
        // the group or the textures.
        if (!all && !offer->second.AppliesTo(*this)) return nullptr;
        auto modifier = offer->second.m_pMake(*this);
        // Only the copy inside the modifier is converted. With `all` this is skipped, so that an
        // area is handed out in the part's own coordinates and not as scaled by its place in the
        // scene.
        if (!all && offer->second.m_pShow) offer->second.m_pShow(*this, *modifier->GetProperty());
        return modifier;
    }
    // Lets the group say that it knows the id although it has no modifier to offer. The search
    // then ends with null instead of going on to textures and anchors.
    bool found = false;
    if (auto modifier = CLitKAssyGroup::FindModifier(id, all, found); modifier || found)
        return modifier;
    if (auto modifier = FindTextureModifier(id, all)) return modifier;
    // Anchors are kept by their own ids, so each one's property id is worked out and compared.
    for (const auto& [anchorId, anchor] : GetAnchorMap())
        if (CLitPropAnchor::GetIDOf(anchorId) == id) return MakeAnchorModifier(anchorId, true);
    return nullptr;
}

LitRef<CLitIModifier> CLitActorMesh::MakeEmissionModifier() {
    static const auto s_prototype =
        MakePropertyPrototype<CLitPropNumerical<float>, LitPlainUnit::Share>(
            u"Actor.Emission", {LABEL_EMISSION, GROUP_NONE, 8}, 0, 1);
    CLitMaterial shown;
    // The mesh's own material wins; without one, the emission is taken from the material that
    // GetMaterial fills in.
    const CLitMaterial* const kept = CLitDraw::GetMaterial();
    // Held as a double, so that the scaling by a million below doesn't itself eat into the digits
    // of the float.
    const double emission = kept ? kept->m_fEmission : GetMaterial(shown).m_fEmission;
    // It is measured by the surface's colour: the last digits would differ from part to part.
    constexpr double DIGITS = 1e6;
    // Rounds to six decimals: 0.30000041 becomes 300000.41, then 300000, and is offered as 0.3.
    // Parts with the same emission thus show the same value.
    const auto value = float(std::round(emission * DIGITS) / DIGITS);
    return LitBind<&CLitActorMesh::SetEmission>(this, CopyWithValue(s_prototype, value));
}

LitRef<CLitIModifier> CLitActorMesh::MakeShininessModifier() {
    static const auto s_prototype = MakePropertyPrototype<CLitPropNumerical<float>>(
        u"Actor.Shininess", {LABEL_SHININESS, GROUP_NONE, 7}, 1, 127);
    const CLitMaterial* const kept = CLitDraw::GetMaterial();
    const sglMaterial* const shown = GetFirstMaterial();
    // The mesh's own material comes first, then the one it is drawn with. The 0 is below the range
    // of 1 to 127 and stands for a mesh with neither; it can be reached with `all`, which skips
    // the condition that asks for a material.
    const float shininess = kept    ? kept->m_fShininess
                            : shown ? CLitMaterial(*shown).m_fShininess
                                    : 0;
    return LitBind<&CLitActorMesh::SetShininess>(this, CopyWithValue(s_prototype, shininess));
}

LitRef<CLitIModifier> CLitActorMesh::MakeOutlineWidthModifier() {
    static const auto s_prototype =
        MakePropertyPrototype<CLitPropNumerical<float>, LitPlainUnit::Pixel>(
            u"Actor.Outline.Width", {LABEL_WIDTH, GROUP_OUTLINE, 9});
    // SetOutlineWidth is overloaded, as the header also brings in the one of CLitActor. The typed
    // pointer picks the overload that takes a property; the bare name would be ambiguous as a
    // template argument. The outline's colour and angle need the same.
    constexpr void (CLitActorMesh::*set)(CLitPropNumerical<float>*) =
        &CLitActorMesh::SetOutlineWidth;
    return LitBind<set>(this, CopyWithValue(s_prototype, GetOutlineWidth()));
}

LitRef<CLitIModifier> CLitActorMesh::MakeOutlineColorModifier() {
    static const auto s_prototype = MakePropertyPrototype<CLitPropColor>(
        u"Actor.Outline.Color", {LABEL_COLOR, GROUP_OUTLINE, 10});
    constexpr void (CLitActorMesh::*set)(CLitPropColor*) = &CLitActorMesh::SetOutlineColor;
    // The opacity follows the object's, so it isn't offered.
    CLitColor color = GetOutlineColor();
    // Changes only the local copy: whatever alpha the outline has, the property carries 128.
    color.m_nAlpha = 128;
    return LitBind<set>(this, CopyWithValue(s_prototype, color));
}

LitRef<CLitIModifier> CLitActorMesh::MakeOutlineAngleModifier() {
    // The unit has to be set on the prototype before it is first copied, hence the lambda that
    // runs once. The range is 0 to pi, so the value is kept in radians, unlike the hatch angle,
    // which is in whole degrees.
    static const auto s_prototype = [] {
        const auto property = MakePropertyPrototype<CLitPropNumerical<float>>(
            u"Actor.Outline.Angle", {LABEL_MINIMUM_ANGLE, GROUP_OUTLINE, 11, LIT_PROP_ANIMATABLE},
            0, std::numbers::pi_v<float>);
        property->SetUnitType(CLitUnit::LIT_UNIT_ANGLE);
        return property;
    }();
    constexpr void (CLitActorMesh::*set)(CLitPropNumerical<float>*) =
        &CLitActorMesh::SetOutlineAngle;
    return LitBind<set>(this, CopyWithValue(s_prototype, GetOutlineAngle()));
}

LitRef<CLitIModifier> CLitActorMesh::MakeHatchPlaneModifier() {
    // The upper limit matches the one the header states for GetHatchPlane.
    static const auto s_prototype = MakePropertyPrototype<CLitPropNumerical<std::uint32_t>>(
        u"Actor.Hatch.Plane", {LABEL_HATCH, GROUP_HATCHING}, 0, 500);
    return LitBind<&CLitActorMesh::SetHatchPlane>(this, CopyWithValue(s_prototype, m_nHatchPlane));
}

LitRef<CLitIModifier> CLitActorMesh::MakeHatchColorModifier() {
    static const auto s_prototype =
        MakePropertyPrototype<CLitPropColor>(u"Actor.Hatch.Color", {LABEL_COLOR, GROUP_HATCHING});
    return LitBind<&CLitActorMesh::SetHatchColor>(this, CopyWithValue(s_prototype, m_clrHatch));
}

LitRef<CLitIModifier> CLitActorMesh::MakeHatchThicknessModifier() {
    // The least thickness is also FIRST_HATCH_THICKNESS, the value that leaves the choice to the
    // cutting plane.
    static const auto s_prototype = MakePropertyPrototype<CLitPropUChar, LitPlainUnit::Pixel>(
        u"Actor.Hatch.Thickness", {LABEL_THICKNESS, GROUP_HATCHING}, 1, 8);
    return LitBind<&CLitActorMesh::SetHatchThickness>(
        this, CopyWithValue(s_prototype, m_byHatchThickness));
}

LitRef<CLitIModifier> CLitActorMesh::MakeHatchAngleModifier() {
    // Both ends are included, so 0 and 360 are distinct values for the same direction.
    static const auto s_prototype =
        MakePropertyPrototype<CLitPropNumerical<std::uint32_t>, LitPlainUnit::Degree>(
            u"Actor.Hatch.Angle", {LABEL_ANGLE, GROUP_HATCHING}, 0, 360);
    return LitBind<&CLitActorMesh::SetHatchAngle>(this, CopyWithValue(s_prototype, m_nHatchAngle));
}

LitRef<CLitIModifier> CLitActorMesh::MakeLayerOpacityModifier() {
    static const auto s_prototype = MakePropertyPrototype<CLitPropUChar>(
        u"Actor.LayerOpacity", {LABEL_OPACITY, GROUP_CUSTOM_RENDERING, 1});
    // Passes through ForCustomRendering, as the rendering style does, since both belong to the
    // custom render mode.
    return LitBind<&CLitActorMesh::SetLayerOpacity>(
        this, ForCustomRendering(CopyWithValue(s_prototype, m_byLayerOpacity)));
}

LitRef<CLitIModifier> CLitActorMesh::MakeEnvEffectModifier() {
    static const auto s_prototype = [] {
        const auto property =
            MakePropertyPrototype<CLitPropEnum>(u"Actor.Env.Effect", {LABEL_TYPE, GROUP_EFFECT, 5});
        // Added by itself because its text doesn't lie in the run of texts that starts at
        // LABEL_FIRST_EFFECT.
        property->AddItemById(LIT_ENV_NONE, LABEL_NONE, 0);
        std::int32_t picture = 0;
        // The text follows from the effect's value, the picture from its place in this list. An
        // effect with the value 3 gets the text 72711 + 3 - 1 = 72713 wherever it stands, while
        // moving it would change its picture.
        for (const LitEnvEffect effect :
             {LIT_ENV_CHROMIC, LIT_ENV_CHROMIC_COLOR, LIT_ENV_METAL, LIT_ENV_BRUSHED_METAL,
              LIT_ENV_PLASTIC, LIT_ENV_GLASS, LIT_ENV_GLASS_PLASTIC, LIT_ENV_GOLD, LIT_ENV_ALUMINUM,
              LIT_ENV_SATIN})
            property->AddItemById(std::uint32_t(effect),
                                  LABEL_FIRST_EFFECT + std::int32_t(effect) - 1, ++picture);
        return property;
    }();
    return LitBind<&CLitActorMesh::SetEnvEffect>(
        this, CopyWithValue(s_prototype, std::uint32_t(m_eEnvEffect)));
}

LitRef<CLitIModifier> CLitActorMesh::MakeRenderingModifier() {
    static const auto s_prototype = [] {
        const auto property = MakePropertyPrototype<CLitPropEnum>(
            u"Actor.Rendering", {LABEL_RENDERING, GROUP_CUSTOM_RENDERING, 2, LIT_PROP_ANIMATABLE});
        std::uint32_t style = 0;
        // One picture for each style, in the order of LitMeshRendering, since the position becomes
        // the stored value. The third entry is style 2, technical, with the text 72730 + 2 = 72732
        // and picture 10. A new style needs a picture here and a text right after the others.
        for (const std::int32_t picture : {5, 6, 10, 11, 12}) {
            property->AddItemById(style, LABEL_FIRST_RENDERING + std::int32_t(style), picture);
            ++style;
        }
        return property;
    }();
    const auto property = CopyWithValue(s_prototype, std::uint32_t(m_eRendering));
    return LitBind<&CLitActorMesh::SetRenderingFromProperty>(this, ForCustomRendering(property));
}
