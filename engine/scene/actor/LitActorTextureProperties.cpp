/*
 * Builds the modifiers through which the texture settings of an actor are read and set: each joins
 * a copy of a shared prototype property, holding the present value, to the setter that takes a new
 * one. A static table leads from property ids to the Make methods; AppendTextureModifiers walks it
 * to list them and FindTextureModifier to find one. IsOffered judges by the place in that table,
 * so its order is part of the logic. Where there is no texture yet, the values are the usual ones
 * that the setters compare against.
 */
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/geometry/math/LitPropFrameTex.h"
#include "engine/scene/actor/LitActorTextures.h"
#include "engine/scene/tree/LitPropertyPrototype.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "sgl/texture/sglTexEnv.h"

namespace {

/// Texts of the string table.
enum TextureLabel : std::int32_t {
    // The labels count on from this one, up to 72758 for LABEL_FIRST_PROJECTION, so their order
    // has to match the texts.
    LABEL_SHOW = 72750,
    LABEL_MAP_PATH,
    LABEL_TRANSPARENCY,
    LABEL_PROJECTION_MODE,
    LABEL_BLENDING,
    LABEL_MOSAIC,
    LABEL_RATIO,
    LABEL_SCALE,
    // "Planar" and the modes after it.
    LABEL_FIRST_PROJECTION
};

/// Groups of the property grid.
enum TextureGroup : std::int32_t { GROUP_TEXTURE = 1, GROUP_EFFECT = 25 };

// Places on a slider from 0 to 100: a single picture stands in the middle.
constexpr float MIDDLE = 50;

// Undoes GetScale in LitActorTextures.cpp: a scale of 1 gives 50, 3 gives 46 and 0.5 gives 75.
// Change both together, or the slider jumps after it is set.
float GetScalePosition(float scale) {
    return scale >= 1 ? MIDDLE - (scale - 1) * 2 : (2 - scale) * MIDDLE;
}

// Undoes GetRatio for the slider: equal scales give 50, a V scale of half the U scale gives 25,
// twice gives 55. Without a U scale the ratio is undefined, hence the middle.
float GetRatioPosition(const CLitTexture& texture) {
    if (texture.GetScaleU() <= 0) return MIDDLE;
    const float ratio = texture.GetScaleV() / texture.GetScaleU();
    return ratio < 1 ? ratio * MIDDLE : (ratio - 1) * 5 + MIDDLE;
}

QString GetMapPath(const CLitTexture* texture) {
    return texture ? texture->GetImagePath() : QString();
}

using Maker = LitRef<CLitIModifier> (CLitActor::*)();

struct Entry {
    std::int32_t m_nId;
    Maker m_pMake;
};

// The first tells what the actor mirrors, the second whether it has a texture; the others belong to
// the texture.
const std::vector<Entry>& GetMakers() {
    // Made on the first call, when the ids are asked for by name. The first two places have a
    // meaning for IsOffered; a new maker belongs after them.
    static const std::vector<Entry> s_makers = [] {
        const std::pair<QStringView, Maker> makers[] = {
            {u"Actor.Env.Map.Path", &CLitActor::MakeEnvMapPathModifier},
            {u"Texture.Activation", &CLitActor::MakeTextureActivationModifier},
            {u"Texture.Map.Path", &CLitActor::MakeTextureMapPathModifier},
            {u"Texture.Projection.Mode", &CLitActor::MakeTextureProjectionModeModifier},
            {u"Texture.Blending.Mode", &CLitActor::MakeTextureBlendingModeModifier},
            {u"Texture.Transparency", &CLitActor::MakeTextureTransparencyModifier},
            {u"Texture.Border.Mode", &CLitActor::MakeTextureBorderModeModifier},
            {u"Texture.UV.Scale", &CLitActor::MakeTextureUVScaleModifier},
            {u"Texture.UV.Ratio", &CLitActor::MakeTextureUVRatioModifier},
            {u"Texture.Frame.2D", &CLitActor::MakeTextureFrame2DModifier},
            {u"Texture.Frame.Gen", &CLitActor::MakeTextureFrameGenModifier},
        };
        std::vector<Entry> entries;
        for (const auto& [name, make] : makers)
            entries.push_back({CLitPropIDServer::Instance().GetID(name), make});
        return entries;
    }();
    return s_makers;
}

// Where reflections cover the surface, nothing but their picture is offered. Elsewhere the
// activation at place 1 is always on offer, since it is a way to a first texture; the rest waits
// for a shown picture.
bool IsOffered(const CLitActor& actor, std::size_t place) {
    if (place == 0) return actor.GetEnvEffect();
    return !actor.IsSurfaceCovered() && (place == 1 || actor.GetShownTexture());
}

} // namespace

void CLitActor::AppendTextureModifiers(CLitModifierList& list, bool all) {
    for (std::size_t place = 0; place < GetMakers().size(); ++place)
        if (all || IsOffered(*this, place)) list.push_back((this->*GetMakers()[place].m_pMake)());
}

LitRef<CLitIModifier> CLitActor::FindTextureModifier(std::int32_t id, bool all) {
    // Documents keep a picture that is switched off, for whoever switches it on again.
    static const auto s_hidden = MakePropertyPrototype<CLitPropPath>(
        u"Texture.Map.Hidden",
        {.m_nOff = LIT_PROP_VISIBLE | LIT_PROP_MERGEABLE | LIT_PROP_ANIMATABLE});
    // Answered before the table is searched: it isn't listed there, so AppendTextureModifiers
    // leaves it out, and it is found whatever all says.
    if (id == s_hidden->GetNameID()) {
        // Emptying the property must not erase the remembered path: SetTextureActivation empties
        // it once the picture is shown again.
        constexpr auto set = [](CLitActor& actor, CLitPropPath* path) {
            if (path && !path->GetValue().isEmpty())
                actor.NeedTextures().m_defaultMapPath = path->GetValue();
        };
        const bool isHidden = m_textures && !GetShownTexture();
        return LitBind<set>(
            this, CopyWithValue(s_hidden, isHidden ? m_textures->m_defaultMapPath : QString()));
    }
    // A known property that isn't offered gives null just as an unknown id does, unless all is
    // set.
    for (std::size_t place = 0; place < GetMakers().size(); ++place)
        if (GetMakers()[place].m_nId == id)
            return all || IsOffered(*this, place) ? (this->*GetMakers()[place].m_pMake)() : nullptr;
    return nullptr;
}

LitRef<CLitIModifier> CLitActor::MakeTextureActivationModifier() {
    static const auto s_prototype = MakePropertyPrototype<CLitProp<bool>>(
        u"Texture.Activation",
        {LABEL_SHOW, GROUP_TEXTURE, 16, LIT_PROP_ANIMATABLE | LIT_PROP_SAVE});
    // A texture without a picture counts as switched off; its other settings stay.
    return LitBind<&CLitActor::SetTextureActivation>(
        this, CopyWithValue(s_prototype, bool(GetShownTexture())));
}

LitRef<CLitIModifier> CLitActor::MakeTextureMapPathModifier() {
    static const auto s_prototype = MakePropertyPrototype<CLitPropPath>(
        u"Texture.Map.Path", {LABEL_MAP_PATH, GROUP_TEXTURE, 17});
    const auto property = CopyWithValue(s_prototype, GetMapPath(GetTexture(0)));
    // Tells the path as it was given, not where the file was found: given wood.png and found as
    // maps/wood.png, it says wood.png. With a missing picture both sides are empty, so the name
    // that was asked for is still told.
    if (m_textures && property->GetValue() == m_textures->m_foundMapPath)
        property->SetValue(m_textures->m_givenMapPath);
    return LitBind<&CLitActor::SetTextureMapPath>(this, property);
}

LitRef<CLitIModifier> CLitActor::MakeTextureTransparencyModifier() {
    static const auto s_prototype = MakePropertyPrototype<CLitProp<bool>>(
        u"Texture.Transparency", {LABEL_TRANSPARENCY, GROUP_TEXTURE, 18, LIT_PROP_ANIMATABLE});
    const CLitTexture* const texture = GetTexture(0);
    return LitBind<&CLitActor::SetTextureTransparency>(
        this, CopyWithValue(s_prototype, texture && texture->IsTransparent()));
}

LitRef<CLitIModifier> CLitActor::MakeTextureProjectionModeModifier() {
    static const auto s_prototype = [] {
        const auto property = MakePropertyPrototype<CLitPropEnum>(
            u"Texture.Projection.Mode",
            {LABEL_PROJECTION_MODE, GROUP_TEXTURE, 19, LIT_PROP_ANIMATABLE | LIT_PROP_SAVE});
        // Labels are reckoned from the mode: planar gets 72758, the next mode 72759.
        for (std::int32_t mode = LIT_PROJECTION_PLANAR; mode <= LIT_PROJECTION_IMPORTED; ++mode)
            property->AddItemById(std::uint32_t(mode),
                                  LABEL_FIRST_PROJECTION + mode - LIT_PROJECTION_PLANAR);
        return property;
    }();
    return LitBind<&CLitActor::SetTextureProjectionMode>(
        this, CopyWithValue(s_prototype, std::uint32_t(GetTextureFrame().GetProjectionMode())));
}

LitRef<CLitIModifier> CLitActor::MakeTextureBlendingModeModifier() {
    static const auto s_prototype = MakePropertyPrototype<CLitProp<bool>>(
        u"Texture.Blending.Mode", {LABEL_BLENDING, GROUP_TEXTURE, 20, LIT_PROP_ANIMATABLE});
    const CLitTexture* const texture = GetTexture(0);
    const sglTexEnv* const environment = texture ? texture->GetTexEnv() : nullptr;
    // GL_MODULATE is also the answer without a texture, matching what ChangeTexture gives to a new
    // one. A texture that has no environment counts as not blending.
    const bool blends = !texture || (environment && environment->getMode() == GL_MODULATE);
    return LitBind<&CLitActor::SetTextureBlendingMode>(this, CopyWithValue(s_prototype, blends));
}

LitRef<CLitIModifier> CLitActor::MakeTextureBorderModeModifier() {
    static const auto s_prototype = MakePropertyPrototype<CLitProp<bool>>(
        u"Texture.Border.Mode", {LABEL_MOSAIC, GROUP_TEXTURE, 21, LIT_PROP_ANIMATABLE});
    const CLitTexture* const texture = GetTexture(0);
    // Wrap mode 0 means on, in line with SetTextureBorderMode, which takes a missing texture for 0
    // as well.
    return LitBind<&CLitActor::SetTextureBorderMode>(
        this, CopyWithValue(s_prototype, !texture || texture->GetWrapMode() == 0));
}

LitRef<CLitIModifier> CLitActor::MakeTextureUVRatioModifier() {
    static const auto s_prototype = MakePropertyPrototype<CLitPropNumerical<float>>(
        u"Texture.UV.Ratio", {LABEL_RATIO, GROUP_TEXTURE, 22}, 0, 100);
    const CLitTexture* const texture = GetTexture(0);
    return LitBind<&CLitActor::SetTextureUVRatio>(
        this, CopyWithValue(s_prototype, texture ? GetRatioPosition(*texture) : MIDDLE));
}

LitRef<CLitIModifier> CLitActor::MakeTextureUVScaleModifier() {
    static const auto s_prototype = MakePropertyPrototype<CLitPropNumerical<float>>(
        u"Texture.UV.Scale", {LABEL_SCALE, GROUP_TEXTURE, 23}, 0, 100);
    const CLitTexture* const texture = GetTexture(0);
    // U alone gives the scale, because SetTextureUVScale moves V along with it.
    return LitBind<&CLitActor::SetTextureUVScale>(
        this,
        CopyWithValue(s_prototype, texture ? GetScalePosition(texture->GetScaleU()) : MIDDLE));
}

LitRef<CLitIModifier> CLitActor::MakeTextureFrame2DModifier() {
    static const auto s_prototype =
        MakePropertyPrototype<CLitPropFrame>(u"Texture.Frame.2D", {.m_nOff = LIT_PROP_VISIBLE});
    const CLitTexture* const texture = GetTexture(0);
    return LitBind<&CLitActor::SetTextureFrame2D>(
        this, CopyWithValue(s_prototype, texture ? texture->GetFrame() : CLitFrame()));
}

LitRef<CLitIModifier> CLitActor::MakeTextureFrameGenModifier() {
    static const auto s_prototype = MakePropertyPrototype<CLitProp<CLitFrameTex>>(
        u"Texture.Frame.Gen", {.m_nOff = LIT_PROP_VISIBLE | LIT_PROP_ANIMATABLE});
    return LitBind<&CLitActor::SetTextureFrameGen>(this,
                                                   CopyWithValue(s_prototype, GetTextureFrame()));
}

LitRef<CLitIModifier> CLitActor::MakeEnvMapPathModifier() {
    static const auto s_prototype = MakePropertyPrototype<CLitPropPath>(
        u"Actor.Env.Map.Path", {LABEL_MAP_PATH, GROUP_EFFECT, 6, LIT_PROP_ANIMATABLE});
    // Texture 1 holds the reflections; its path is told as it is, without the given and found
    // names kept for the surface.
    return LitBind<&CLitActor::SetEnvMapPath>(
        this, CopyWithValue(s_prototype, GetMapPath(GetTexture(1))));
}
