/*
 * Turns an actor's material, colour and opacity into statelets on its drawables, and reads them
 * back from there. ApplyPendingChanges() drives this: a move updates the transform and the
 * winding, while a marked appearance goes to ApplyInheritedColor(), which settles colour and alpha
 * and passes them to UpdateRenderStates(). That method records the drawables' own colours before
 * painting over them, so that they can be restored later. m_nMaterialMode remembers whether it
 * last painted one colour or left the drawables their own.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/document/LitVornic.h"
#include "engine/scene/LitActorTextures.h"
#include "engine/scene/LitStatelets.h"
#include "engine/viewport/LitMaterial.h"
#include "sgl/sglGeoSet.h"
#include "sgl/sglMaterial.h"

#include <algorithm>
#include <array>
#include <map>

namespace {

// Of the first state set; null when there is none.
sglMaterial* FindMaterial(const sglDrawable& drawable) {
    for (const auto& statelet : GetStatelets(drawable))
        if (statelet->getType() == sglStateletType::Material)
            return static_cast<sglMaterial*>(statelet.get());
    return nullptr;
}

// Clamps first, since converting a float outside the byte's range is undefined, then truncates:
// 0.5 gives 127.
std::uint8_t ToByte(float component) {
    return std::uint8_t(std::clamp(component, 0.0f, 1.0f) * 255);
}

CLitColor ToColor(const sglVec4f& color) {
    return {ToByte(color.x), ToByte(color.y), ToByte(color.z), ToByte(color.w)};
}

// Lines and points are painted in the first of their colours.
sglGeoSet* AsLines(const sglRef<sglDrawable>& drawable) {
    const sglPrimitiveClass kind = drawable->getPrimitiveClass();
    return kind == SGL_LINES || kind == SGL_POINTS ? dynamic_cast<sglGeoSet*>(drawable.get())
                                                   : nullptr;
}

// Undefined when the drawable has none.
CLitColor GetColor(const sglRef<sglDrawable>& drawable) {
    // A usable colour array on lines or points wins over the material, whose diffuse colour is
    // only the fallback.
    if (const sglGeoSet* const lines = AsLines(drawable); lines && lines->getColors().isUsable())
        return ToColor(lines->getColors().getColor(0));
    if (const sglMaterial* const material = FindMaterial(*drawable))
        return ToColor(material->getDiffuse());
    CLitColor none;
    none.m_bDefined = false;
    return none;
}

// SGL_OVERALL needs just one entry. The former array is replaced, so a set with several colours
// has one afterwards, even when painted in its own.
void PaintLines(sglGeoSet& lines, const CLitColor& color) {
    const auto data = sglMake<sglDeleteableDataPtr<sglVec4f>>(new sglVec4f[1]);
    *data->getArray() = {color.m_nRed / 255.0f, color.m_nGreen / 255.0f, color.m_nBlue / 255.0f,
                         color.m_nAlpha / 255.0f};
    lines.setColors(SGL_OVERALL, data);
}

/// Materials by what they look like: parts that look alike share one, so that the renderer needn't
/// change its state between them.
class SharedMaterials {
public:
    /// The former material, if any, with another look.
    static sglRef<sglMaterial> Get(const sglMaterial* former, const CLitMaterial& look) {
        // The look is applied to a copy, because other drawables may share the former material.
        const auto material = sglMake<sglMaterial>();
        if (former) CopySglMaterial(*former, *material);
        look.ApplyTo(*material);
        // The key holds nothing about textures, so a textured material can't be shared by it.
        if (material->getTextureCount()) return material;

        static std::map<Values, sglRef<sglMaterial>> s_materials;
        // Keeps the map from growing without end: once it holds 1001 entries, the next call
        // empties it. Drawables still hold references to their materials, so only the sharing with
        // those ends.
        constexpr std::size_t many = 1000;
        if (s_materials.size() > many) s_materials.clear();
        // emplace leaves an existing entry alone, so a lookalike found there is returned and the
        // new copy is dropped.
        return s_materials.emplace(GetValues(*material), material).first->second;
    }

private:
    using Values = std::array<float, 44>;

    // Fills 42 of the 44 floats: 17 for each face, 4 for the line colour, and one each for line
    // width, colour material face, colour material mode and flags. The rest stay zero, so equal
    // looks give equal keys. A further property that affects the look must be added here, or
    // materials differing in it would be merged.
    static Values GetValues(const sglMaterial& material) {
        Values values{};
        float* next = values.data();
        const auto add = [&](const sglVec4f& color) {
            for (const float component : {color.x, color.y, color.z, color.w})
                *next++ = component;
        };
        for (const GLenum face : {GL_FRONT, GL_BACK}) {
            add(material.getAmbient(face));
            add(material.getDiffuse(face));
            add(material.getSpecular(face));
            add(material.getEmission(face));
            *next++ = material.getShininess(face);
        }
        add(material.lineColor);
        *next++ = material.lineWidth;
        *next++ = float(material.getColorMaterialFace());
        *next++ = float(material.getColorMaterialMode());
        // Each flag has its own power of two, so combinations can't collide: litByProgram with
        // hasTexture1 gives 1 + 4 = 5.
        const sglMaterial::ProgramFlags& flags = material.programFlags;
        *next++ = float(flags.litByProgram + 2 * flags.hasTexture0 + 4 * flags.hasTexture1 +
                        8 * flags.texture0Replaces + 16 * flags.texture1Replaces);
        return values;
    }
};

// Of an outline behind an object of this opacity.
std::uint8_t GetOutlineAlpha(std::uint8_t alpha) {
    // An opaque object gets 128, but alpha 254 already drops to 47, and 8 gives 17. From 7 down
    // the outline fades out with the object: 7 gives 1 and 0 gives 0.
    if (alpha == 255) return 128;
    return std::uint8_t(alpha > 7 ? alpha * 32 / 255.0 + 16 : alpha * 48 / 255.0);
}

} // namespace

sglMaterial* CLitActor::GetFirstMaterial() const {
    return m_drawables.empty() ? nullptr : FindMaterial(*m_drawables.front());
}

// Compares each material with the one before it, as bytes, so that tiny float differences don't
// count. Drawables without a material are passed over; an actor with no materials counts as
// uniform.
bool CLitActor::HasUniformColour() const {
    const sglMaterial* first = nullptr;
    for (const auto& drawable : m_drawables) {
        const sglMaterial* const material = FindMaterial(*drawable);
        if (!material || material == first) continue;
        if (first && ToColor(material->getDiffuse()) != ToColor(first->getDiffuse())) return false;
        first = material;
    }
    return true;
}

// Fills and returns the argument, taking the look from the first drawable alone. A known mode
// answers the question of one colour without a walk over the drawables; force makes it look at
// them anyway.
CLitMaterial& CLitActor::GetMaterial(CLitMaterial& material, bool force) const {
    const sglMaterial* const first = GetFirstMaterial();
    material = first ? CLitMaterial(*first) : CLitMaterial();
    const bool look = force || m_nMaterialMode == MATERIAL_UNKNOWN;
    material.SetOneColor(look ? HasUniformColour() : m_nMaterialMode == MATERIAL_ONE_COLOR);
    return material;
}

// Unless the drawables have the colour anyway.
void CLitActor::RecordOwnColors(const CLitColor& replacement) {
    // The first record stays, since by the next painting the drawables show the paint and no
    // longer their own colours.
    if (m_ownColors) return;
    auto own = std::make_unique<OwnColors>();
    bool lost = false;
    for (const auto& drawable : m_drawables) {
        const CLitColor color = GetColor(drawable);
        if (!color.m_bDefined) continue;
        own->Add(drawable.get(), color);
        lost = lost || color.IsDifferentRGB(replacement);
    }
    if (!lost) return;
    m_ownColors = std::move(own);
}

// The recorded colour, or the one it has.
CLitColor CLitActor::GetOwnColorOf(const sglRef<sglDrawable>& drawable) const {
    // The key is compared too, so that another drawable's entry is never taken for this one's.
    if (m_ownColors) {
        const auto place = m_ownColors->Find(drawable.get());
        if (place != m_ownColors->m_colors.end() && place->first == drawable.get())
            return place->second;
    }
    return GetColor(drawable);
}

void CLitActor::UpdateRenderStates(const CLitMaterial& material, unsigned frontFace) {
    const bool painted = material.HasOneColor();
    m_nMaterialMode = painted ? MATERIAL_ONE_COLOR : MATERIAL_OWN_COLORS;
    // Must come before the loop, which overwrites the colours to be recorded.
    if (painted) RecordOwnColors(material.m_diffuse);

    const std::int32_t effect = GetEnvEffect();
    const bool glass = effect == 5 || effect == 6;
    const bool transparent = ForcesTransparency() || material.m_diffuse.m_nAlpha < 255 || glass ||
                             (m_textures && IsTextureTransparent());
    for (const auto& drawable : m_drawables) {
        CLitMaterial look = material;
        // Each drawable gets its own colour back, but the opacity comes from the given material
        // and holds for the whole actor.
        if (!painted)
            if (CLitColor own = GetOwnColorOf(drawable); own.m_bDefined) {
                own.m_nAlpha = material.m_diffuse.m_nAlpha;
                look.m_diffuse = own;
            }
        if (sglGeoSet* const lines = AsLines(drawable)) PaintLines(*lines, look.m_diffuse);

        sglStateletList::Statelets statelets;
        bool lit = false;
        // Keeps all but the statelets rebuilt below, so that repeated calls don't pile them up. A
        // frontFace of 0 leaves the winding alone, GL_CW replaces it, and another value such as
        // GL_CCW just removes the statelet.
        for (const auto& statelet : GetStatelets(*drawable)) {
            const int type = statelet->getType();
            if (type == sglStateletType::Material || type == sglStateletType::Transparency ||
                type == sglStateletType::CullMode ||
                (type == sglStateletType::FrontFace && frontFace))
                continue;
            lit = lit || type == sglStateletType::Lighting;
            statelets.push_back(statelet);
        }
        if (!lit) statelets.push_back(LightingStatelet(true));
        if (frontFace == GL_CW) statelets.push_back(ClockwiseStatelet());
        // The drawable still has its former statelets here, so FindMaterial() yields the old
        // material as the base of the new one.
        statelets.push_back(SharedMaterials::Get(FindMaterial(*drawable), look));
        // Back faces can be seen through a transparent front, so they mustn't be culled.
        if (transparent) {
            statelets.push_back(TransparencyStatelet());
            statelets.push_back(NoCullingStatelet());
        }
        drawable->setStatelets(0, std::move(statelets));
    }

    const CLitKKeyframer* const keyframer = m_pVornic ? m_pVornic->GetKeyframer() : nullptr;
    const bool playing = keyframer && keyframer->IsRunning();
    CLitColor outline = m_outlineColor;
    // Only a translucent actor whose outline isn't attached keeps its outline's alpha while the
    // keyframer runs; otherwise the alpha follows from the material's.
    if (material.m_diffuse.m_nAlpha == 255 || m_bOutlineAttached || !playing)
        outline.m_nAlpha = GetOutlineAlpha(material.m_diffuse.m_nAlpha);
    if (outline != m_outlineColor) SetOutlineColor(outline);
}

// All drawables share this very material, not a copy. The mode and the recorded colours stay
// untouched.
void CLitActor::SetMaterialStatelet(sglMaterial* material) {
    if (!material) return;
    const bool transparent = material->getAlpha() < 1;
    for (const auto& drawable : m_drawables) {
        sglStateletList::Statelets statelets = GetStatelets(*drawable);
        // FindMaterial() takes the first match, so an old material left in the list would hide the
        // one appended.
        std::erase_if(statelets, [](const auto& statelet) {
            return statelet->getType() == sglStateletType::Material ||
                   statelet->getType() == sglStateletType::Transparency;
        });
        statelets.emplace_back(material);
        if (transparent) {
            statelets.push_back(TransparencyStatelet());
            statelets.push_back(NoCullingStatelet());
        }
        drawable->setStatelets(0, std::move(statelets));
    }
    if (!transparent) return;
    CLitColor outline = m_outlineColor;
    outline.m_nAlpha = 32;
    SetOutlineColor(outline);
}

// Does nothing unless a painting was recorded, and keeps the record for further calls. Without
// withAlpha, a material recorded at 255 but now at 100 gets its RGB back and stays at 100.
void CLitActor::RestoreDrawableColours(bool withAlpha) {
    if (!m_ownColors) return;
    for (const auto& drawable : m_drawables) {
        const CLitColor color = GetOwnColorOf(drawable);
        if (sglGeoSet* const lines = AsLines(drawable)) PaintLines(*lines, color);
        const sglMaterial* const former = FindMaterial(*drawable);
        if (!former) continue;
        CLitMaterial look(*former);
        const std::uint8_t alpha = look.m_diffuse.m_nAlpha;
        look.m_diffuse = color;
        if (!withAlpha) look.m_diffuse.m_nAlpha = alpha;
        ReplaceStatelet(*drawable, SharedMaterials::Get(former, look));
    }
}

// A mirroring matrix reverses the winding on screen, so front faces must then be declared
// clockwise. The remembered winding spares the drawables any work until it flips.
void CLitActor::UpdateFrontFace() {
    const bool mirrored = CLitFrame::IsMirrored(GetWorldFrame().GetMatrix());
    const std::uint8_t winding = mirrored ? WINDING_MIRRORED : WINDING_ORDINARY;
    if (winding == m_nWinding) return;
    m_nWinding = winding;
    for (const auto& drawable : m_drawables)
        if (mirrored)
            ReplaceStatelet(*drawable, ClockwiseStatelet());
        else
            RemoveStatelets(*drawable, sglStateletType::FrontFace);
}

// Runs for every actor below a moved group, in every frame of a drag.
void CLitActor::ApplyPendingChanges() {
    // Read before the base class runs, so that the tests below see the marks as they were on
    // entry.
    const std::uint8_t marks = GetOwnMarks();
    CLitKAssyGroup::ApplyPendingChanges();
    if (marks & LIT_NODE_LOCATION) {
        if (GetPath()) FollowAttachedAnchors();
        UpdateGeodeTransform();
        UpdateFrontFace();
    }
    if ((marks & LIT_NODE_APPEARANCE) && GetVisibilityMode() != LIT_GHOSTLY && !IsSpecialActor())
        ApplyInheritedColor();
    InvalidateBound();
}

void CLitActor::ApplyInheritedColor() {
    CLitMaterial material;
    GetMaterial(material);
    const CLitMaterial former = material;
    // Happens once, while the material still shows the actor's own colour and alpha. An own alpha
    // of 128 under a parent's 128 gives 64; the flag keeps later calls from multiplying again.
    if (!m_bAlphaFromParent) {
        SetOwnColor(material.m_diffuse, true);
        const CLitColor inherited = GetInheritedColor();
        SetEffectiveColor(inherited.m_bDefined ? inherited : material.m_diffuse);
        SetEffectiveAlpha(std::uint8_t(material.m_diffuse.m_nAlpha * GetParentAlpha() / 255));
        m_bAlphaFromParent = true;
    }
    const std::uint8_t alpha = GetShownAlpha();
    const CLitColor& color = GetEffectiveColor();
    if (!color.m_bDefined) RestoreDrawableColours(false);
    if (!color.m_bDefined && material.m_diffuse.m_nAlpha == alpha) return;
    // Without an effective colour, material still holds the diffuse colour read before the
    // restoring. Clearing the one-colour flag makes UpdateRenderStates() use each drawable's own
    // colour instead.
    if (color.m_bDefined)
        material.m_diffuse = color;
    else
        material.SetOneColor(false);
    material.m_diffuse.m_nAlpha = alpha;
    // An unknown mode means the states haven't been built here yet, so they are built even if the
    // material is unchanged.
    if (m_nMaterialMode == MATERIAL_UNKNOWN || !(material == former)) UpdateRenderStates(material);
}

void CLitActor::RefreshDrawables(bool keepTextures) {
    LitDrawableList drawables = SelectOutline(3);
    drawables.insert(drawables.end(), m_drawables.begin(), m_drawables.end());
    for (const auto& drawable : drawables) {
        // Drawables without display lists are skipped, as switching off and on would leave them
        // with one.
        if (!drawable->areDisplayListsEnabled()) continue;
        drawable->setDisplayListEnabled(false);
        drawable->setDisplayListEnabled(true);
    }
    if (!keepTextures && m_textures) ClearTextures();
}
