/*
 * Changes how an actor's drawables look and remembers what they brought along, so that each change
 * starts from the original and not from the last result. OwnLook::Keep records an entry for each
 * drawable before its look is replaced; UpdateRenderStates then builds new statelets from these
 * entries and the wanted material. Pending changes reach it through ApplyInheritedColor, which
 * leaves it out when nothing differs. An OwnLook object shows the recorded look for as long as it
 * lives. The entries stay sorted by address, and OnDrawablesChanged has to remove those of
 * drawables that went.
 */
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/document/core/LitVornic.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/geometry/mesh/LitToColor.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/scene/actor/LitActorOwnLook.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/scene/actor/LitIllustration.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "sgl/geosets/sglGeoSet.h"
#include "sgl/state/sglBlending.h"
#include "sgl/state/sglLighting.h"
#include "sgl/state/sglLineWidth.h"
#include "sgl/state/sglMaterial.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <map>

namespace {

// Lines and points show colours, not a material.
sglGeoSet* AsLines(const sglRef<sglDrawable>& drawable) {
    const sglPrimitiveClass kind = drawable->getPrimitiveClass();
    return kind == SGL_LINES || kind == SGL_POINTS ? dynamic_cast<sglGeoSet*>(drawable.get())
                                                   : nullptr;
}

// Undefined when the drawable has none.
CLitColor GetColor(const sglRef<sglDrawable>& drawable) {
    // The first colour of the array speaks for all of them; HasVertexColors tells whether there
    // are more. Without a usable array, lines fall back to their material.
    if (const sglGeoSet* const lines = AsLines(drawable); lines && lines->getColors().isUsable())
        return LitToColor(lines->getColors().getColor(0));
    if (const sglMaterial* const material = FindMaterial(*drawable))
        return LitToColor(material->getDiffuse());
    CLitColor none;
    none.m_bDefined = false;
    return none;
}

// With that material, a surface has colours that it doesn't tell.
bool ShowsVertexColors(const sglDrawable& drawable, const sglMaterial* material) {
    const auto* const set = dynamic_cast<const sglGeoSet*>(&drawable);
    return set && set->getPrimitiveClass() == SGL_POLYGONS && material &&
           material->getColorMaterialMode() && set->getColorBinding() != SGL_OFF;
}

// More than one colour, or one that the material doesn't tell.
bool HasVertexColors(const sglDrawable& drawable) {
    const auto* const set = dynamic_cast<const sglGeoSet*>(&drawable);
    if (!set) return false;
    // Relies on the order of the bindings: beyond SGL_OVERALL there is more than one colour. A
    // single overall colour of lines doesn't count here, because GetColor can tell it; for
    // polygons it does count.
    if (set->getPrimitiveClass() != SGL_POLYGONS) return set->getColorBinding() > SGL_OVERALL;
    return ShowsVertexColors(drawable, FindMaterial(drawable));
}

// Colours of vertices take the place of the material's, opacity included. There may be millions of
// them, so a fade leaves them alone and blends the whole surface by one opacity.
const sglRef<sglStatelet>& GetFadeOfVertexColors(float opacity) {
    static std::array<sglRef<sglStatelet>, 256> s_fades;
    // Rounded to a byte, so that equal fades share one statelet: 0.5 becomes 128. The opacity has
    // to lie between 0 and 1, or the index would be wrong.
    const auto alpha = std::uint8_t(opacity * 255 + 0.5f);
    if (!s_fades[alpha])
        s_fades[alpha] = sglMake<sglBlending>(GL_CONSTANT_ALPHA, GL_ONE_MINUS_CONSTANT_ALPHA, true,
                                              float(alpha) / 255);
    return s_fades[alpha];
}

// A new material brings these anew.
bool GoesWithMaterial(int type) {
    // Whoever sets a material drops these types from the old list first, then adds transparency
    // and blending again only where the new look needs them. Otherwise an object that has become
    // opaque would still be drawn as see-through.
    return type == sglStateletType::Material || type == sglStateletType::Transparency ||
           type == sglStateletType::Blending || type == sglStateletType::CullMode;
}

// Of an array with that binding.
std::size_t CountColors(const sglGeoSet& set, sglBinding binding) {
    if (binding == SGL_OVERALL) return 1;
    const bool isPerPrimitive = binding == SGL_PER_PRIMITIVE;
    const std::size_t count = isPerPrimitive ? set.getNumPrimitives() : geoset::CountCorners(set);
    const sglGeoTopology topology = set.getTopology();
    const bool isIndexed = topology.colorIndices && topology.colorIndices->isUsable() &&
                           (topology.indexesPrimitives || !isPerPrimitive);
    // With indices, the length of the array follows from the elements they refer to, not from the
    // corners. For colours per primitive the indices count only if the topology says that they
    // index primitives.
    return isIndexed ? geoset::CountElements(*topology.colorIndices, count) : count;
}

bool IsBlack(const CLitColor& color) { return color.GetColorRef() == 0; }

// It is found by a division, and so comes back a little different.
bool HasSameEmission(const CLitMaterial& a, const CLitMaterial& b) {
    return std::abs(a.m_fEmission - b.m_fEmission) < 1e-4f;
}

// Leaves the colour out, since callers compare it by rules of their own.
bool HasSameFinish(const CLitMaterial& a, const CLitMaterial& b) {
    return a.m_diffuse.m_nAlpha == b.m_diffuse.m_nAlpha && a.m_fShininess == b.m_fShininess &&
           HasSameEmission(a, b);
}

CLitMaterial GetLook(const sglMaterial* material) {
    return material ? CLitMaterial(*material) : CLitMaterial();
}

/// Materials by what they look like: parts that look alike share one, so that the renderer needn't
/// change its state between them.
class SharedMaterials {
public:
    /// The original material, which may be null, with another look and the present textures. A
    /// painted surface shows no colours of its vertices.
    static sglRef<sglMaterial> Get(const sglDrawable& drawable, const sglMaterial* original,
                                   const CLitMaterial& look, bool painted = false) {
        const sglMaterial* const present = FindMaterial(drawable);
        const auto material = sglMake<sglMaterial>();
        // The rest of the original goes in first, so that the look applied below overrides it. The
        // textures come from what is shown now, as they may have been changed since.
        if (original) CopySglMaterial(*original, *material);
        if (present) material->textureLayers = present->textureLayers;
        // Mode 0 switches the colour material off, so that colours of vertices have no say on a
        // painted surface. Otherwise a drawable that shows such colours needs a mode even if the
        // original has none, or they would give way to the diffuse colour.
        if (painted)
            material->setColorMaterial(GL_FRONT_AND_BACK, 0);
        else if (HasVertexColors(drawable) && !material->getColorMaterialMode())
            material->setColorMaterial(GL_FRONT_AND_BACK, GL_DIFFUSE);
        look.ApplyTo(*material);
        // What paints itself, such as a picture, gives the lighting programs nothing to work with.
        material->litByProgram = drawable.getPrimitiveClass() == SGL_POLYGONS;
        // Textures aren't part of the key, so two materials that differ only in them would be
        // taken for one. A textured material is therefore never shared, and callers may still
        // change its layers.
        if (material->getTextureCount()) return material;

        static std::map<Values, sglRef<sglMaterial>> s_materials;
        constexpr std::size_t many = 1000;
        // Emptying the map only ends the sharing with earlier materials: those in use are kept
        // alive by the statelet lists that refer to them.
        if (s_materials.size() > many) s_materials.clear();
        // If there is an equal material, emplace keeps it and the new one is dropped. The result
        // may belong to many drawables and must not be changed afterwards.
        return s_materials.emplace(GetValues(*material), material).first->second;
    }

private:
    // As bits: what is no number has no order.
    using Values = std::array<std::uint32_t, 44>;

    // Each face takes 4 * 4 + 1 = 17 values, both 34, and the line colour and the four single
    // values bring it to 42. The remaining places stay zero and so don't affect the comparison. A
    // property that is added to the look of a material has to be added here too, or different
    // materials would be merged.
    static Values GetValues(const sglMaterial& material) {
        std::array<float, std::tuple_size_v<Values>> values{};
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
        *next++ = float(material.litByProgram);
        return std::bit_cast<Values>(values);
    }
};

// From 0 to 1, besides what the own colour has.
float GetFading(const CLitMaterial& look, const CLitColor& own) {
    // An own opacity of 200 shown at 100 gives 0.5. An own opacity of 0 gives 1, as there is
    // nothing to divide by, and a look more opaque than the own colour is cut to 1.
    return own.m_nAlpha ? std::min(1.0f, float(look.m_diffuse.m_nAlpha) / own.m_nAlpha) : 1;
}

// An opacity that changes by the same share as another one has from its own to its present value.
std::uint8_t ChangeAlike(int alpha, int own, int present) {
    if (own == present) return std::uint8_t(alpha);
    // Half of the divisor is added to round to the nearest: 100 with a change from 200 to 100
    // gives (10000 + 100) / 200 = 50. From 0 there is no share to take, so the present value is
    // used as it is.
    return std::uint8_t(own ? std::min((alpha * present + own / 2) / own, 255) : present);
}

// Of an outline behind an object of this opacity.
std::uint8_t GetOutlineAlpha(std::uint8_t alpha) {
    // An opaque object gets 128, but one of 254 only 47. Below that the value falls slowly to 17
    // at 8, and from 7 on it runs down to 0, so that the outline vanishes together with the
    // object.
    if (alpha == 255) return 128;
    return std::uint8_t(alpha > 7 ? alpha * 32 / 255.0 + 16 : alpha * 48 / 255.0);
}

} // namespace

sglMaterial* CLitActor::GetFirstMaterial() const {
    return m_drawables.empty() ? nullptr : FindMaterial(*m_drawables.front());
}

bool CLitActor::HasUniformColour() const {
    CLitColor first;
    first.m_bDefined = false;
    for (const auto& drawable : m_drawables) {
        if (HasVertexColors(*drawable)) return false;
        const CLitColor color = GetColor(drawable);
        // Drawables without a colour don't speak against a uniform one. An actor without drawables
        // counts as uniform too.
        if (!color.m_bDefined) continue;
        if (first.m_bDefined && color != first) return false;
        first = color;
    }
    return true;
}

CLitMaterial& CLitActor::GetMaterial(CLitMaterial& material, bool force) const {
    const sglMaterial* const first = GetFirstMaterial();
    material = first ? CLitMaterial(*first) : CLitMaterial();
    // The first drawable stands for the whole actor. Its colour is asked for separately, because
    // lines may show one that their material doesn't have.
    if (!m_drawables.empty())
        if (const CLitColor color = GetColor(m_drawables.front()); color.m_bDefined)
            material.m_diffuse = color;
    // Only an unknown mode, or force, makes it search all the drawables; otherwise the mode set by
    // the last UpdateRenderStates answers.
    const bool look = force || m_nMaterialMode == MATERIAL_UNKNOWN;
    // The emission can't be told from a black material, so the recorded one takes its place.
    if (m_ownMaterials && IsBlack(material.m_diffuse))
        material.m_fEmission = m_ownMaterials->m_fEmission;
    material.SetOneColor(look ? HasUniformColour() : m_nMaterialMode == MATERIAL_ONE_COLOR);
    return material;
}

// A binary search, which needs the entries sorted by address. The pointer holds only until Keep
// next replaces the list.
CLitActor::OwnMaterials::Entry* CLitActor::OwnMaterials::Find(const sglDrawable* drawable) {
    const auto place = std::ranges::lower_bound(m_entries, drawable, {}, &Entry::m_pDrawable);
    return place != m_entries.end() && place->m_pDrawable == drawable ? &*place : nullptr;
}

void CLitActor::OwnMaterials::ArrayColors::GiveTo(sglGeoSet& set, float alpha, bool pale) const {
    // With nothing to change, the set gets the recorded array itself back, with its own layout and
    // without a copy.
    if (!m_colors.isUsable() || (alpha == 1 && !pale)) {
        set.setColors(m_binding, m_colors.getHolder(), m_colors.getType(), m_colors.getSize(),
                      geoset::GetOffset(m_colors), m_colors.getStride());
        return;
    }
    set.setColors(m_binding,
                  geoset::Fill<sglVec4f>(CountColors(set, m_binding), [&](std::size_t i) {
                      // Read from the recorded array and not from the set, so that repeated fades
                      // don't add up. An opacity of 0.8 at alpha 0.5 becomes 0.4 each time.
                      sglVec4f color = m_colors.getColor(i);
                      if (pale) {
                          const CLitColor shown = LitGetPaleColor(LitToColor(color));
                          color = {shown.m_nRed / 255.0f, shown.m_nGreen / 255.0f,
                                   shown.m_nBlue / 255.0f, color.w};
                      }
                      color.w *= alpha;
                      return color;
                  }));
}

// For surfaces, a usable m_arrayColors also means that the pale colours are on show now. It is
// filled just before they replace the original ones and emptied once these are back, which lets
// the first test skip a surface that is already in the wanted state.
void CLitActor::OwnMaterials::Entry::ShowVertexColors(sglDrawable& drawable, bool pale) {
    // A fade asks in each frame, and there may be millions.
    if (pale == m_arrayColors.m_colors.isUsable()) return;
    auto* const set = dynamic_cast<sglGeoSet*>(&drawable);
    if (set && pale && !m_arrayColors.m_colors.isUsable()) m_arrayColors = ArrayColors(*set);
    if (!set || !m_arrayColors.m_colors.isUsable()) return;
    m_arrayColors.GiveTo(*set, 1, pale);
    if (!pale) m_arrayColors = {};
}

void CLitActor::OwnMaterials::Sort() { std::ranges::sort(m_entries, {}, &Entry::m_pDrawable); }

// Unless the drawables look like that anyway.
void CLitActor::RecordOwnMaterials(const CLitMaterial& replacement) {
    // Tells whether the replacement would change something about this drawable. Colours matter
    // only if it paints everything in one; otherwise each drawable keeps its own.
    const auto isLost = [&](const sglRef<sglDrawable>& drawable) {
        const CLitMaterial own = GetLook(FindMaterial(*drawable));
        const CLitColor color = GetColor(drawable);
        return !HasSameFinish(own, replacement) || own.m_lineColor != replacement.m_lineColor ||
               own.m_fLineWidth != replacement.m_fLineWidth ||
               (replacement.HasOneColor() &&
                (color != replacement.m_diffuse || HasVertexColors(*drawable)));
    };
    // Once there is a record, Keep runs every time, because drawables may have come since that
    // have no entry yet. The emission stored with it is the one about to be shown, for GetMaterial
    // to read when the colour is black.
    if (m_ownMaterials || std::ranges::any_of(m_drawables, isLost))
        OwnLook::Keep(*this).m_fEmission = replacement.m_fEmission;
}

CLitActor::OwnMaterials& CLitActor::OwnLook::Keep(CLitActor& actor) {
    if (!actor.m_ownMaterials) {
        CLitMaterial present;
        // Has to come before the record exists: for a black colour GetMaterial would otherwise
        // read the emission from the new, still unfilled record.
        const float emission = actor.GetMaterial(present).m_fEmission;
        actor.m_ownMaterials = std::make_unique<OwnMaterials>();
        actor.m_ownMaterials->m_fEmission = emission;
    }
    OwnMaterials& own = *actor.m_ownMaterials;
    // Equal counts are taken to mean that no drawable is new. This holds only because
    // OnDrawablesChanged removes the entries of those that went.
    if (own.m_entries.size() == actor.m_drawables.size()) return own;

    std::vector<OwnMaterials::Entry> entries;
    entries.reserve(actor.m_drawables.size());
    for (const auto& drawable : actor.m_drawables) {
        // A known entry is copied as it is. Reading the drawable again would record its changed
        // look as its own.
        if (const OwnMaterials::Entry* const known = own.Find(drawable.get())) {
            entries.push_back(*known);
            continue;
        }
        entries.push_back(
            {drawable.get(), FindMaterial(*drawable), GetColor(drawable), {}, {}, {}});
        // It goes and comes with each material that is shown.
        entries.back().KeepStatelet(*drawable, sglStateletType::Transparency);
        // Painting lines overwrites their colours, so these are kept from the start, while
        // surfaces keep theirs only once they turn pale.
        if (const sglGeoSet* const lines = AsLines(drawable))
            entries.back().m_arrayColors = OwnMaterials::ArrayColors(*lines);
    }
    own.m_entries = std::move(entries);
    own.Sort();
    return own;
}

sglRef<sglStatelet> CLitActor::OwnMaterials::Entry::KeepStatelet(const sglDrawable& drawable,
                                                                 int type) {
    // Only the first call for a type records anything, so it has to come before the first
    // replacement. A null value is a record as well: the drawable had no statelet of this type,
    // and going back means removing it.
    const auto [place, isNew] = m_replaced.try_emplace(type);
    const auto& statelets = GetStatelets(drawable);
    const auto present = std::ranges::find(statelets, type, &sglStatelet::getType);
    if (isNew && present != statelets.end()) place->second = *present;
    return place->second;
}

void CLitActor::OwnLook::Replace(CLitActor& actor, sglDrawable& drawable,
                                 const sglRef<sglStatelet>& statelet) {
    // The drawable must be one of the actor's, since Keep makes entries for no others.
    Keep(actor).Find(&drawable)->KeepStatelet(drawable, statelet->getType());
    ReplaceStatelet(drawable, statelet);
}

void CLitActor::OwnLook::Restore(CLitActor& actor, sglDrawable& drawable, int type) {
    const auto* const own = actor.m_ownMaterials ? actor.m_ownMaterials->Find(&drawable) : nullptr;
    // Without a record nothing was replaced, and what the drawable has now is its own.
    if (!own || !own->m_replaced.contains(type)) return;
    if (const sglRef<sglStatelet>& statelet = own->m_replaced.at(type))
        ReplaceStatelet(drawable, statelet);
    else
        RemoveStatelets(drawable, type);
}

void CLitActor::OwnLook::ApplyOutlineWidth(CLitActor& actor) {
    const float width = actor.m_fOutlineWidth + 0.5f;
    OwnMaterials& all = Keep(actor);
    for (const auto& drawable : actor.m_drawables) {
        const sglRef<sglStatelet> own =
            all.Find(drawable.get())->KeepStatelet(*drawable, sglStateletType::LineWidth);
        const auto* const came = static_cast<const sglLineWidth*>(own.get());
        // Former versions stored the actor's width with the geometry.
        const bool isWider = came && came->getWidth() != width;
        // A width of 1 counts as the ordinary one and brings back what the geometry had, even if
        // that was nothing.
        if (actor.m_fOutlineWidth != 1)
            ReplaceStatelet(*drawable, LineWidthStatelet(isWider ? width * 2 : width));
        else if (came)
            ReplaceStatelet(*drawable, own);
        else
            RemoveStatelets(*drawable, sglStateletType::LineWidth);
    }
}

void CLitActor::OwnLook::SetLightingEnabled(CLitActor& actor, bool on) {
    for (const auto& drawable : actor.m_drawables) {
        const auto* const present = FindStatelet<sglLighting>(*drawable);
        // A drawable without a lighting statelet is left alone; UpdateRenderStates gives it one
        // that is on.
        if (!present || present->isOn() == on) continue;
        if (!on) {
            Replace(actor, *drawable, LightingStatelet(false));
            continue;
        }
        // Some geometry is unlit by itself.
        Restore(actor, *drawable, sglStateletType::Lighting);
    }
}

void CLitActor::OnDrawablesChanged(bool wasEmpty) {
    if (m_drawables.empty()) {
        m_ownMaterials.reset();
        m_nMaterialMode = MATERIAL_UNKNOWN;
    } else if (m_ownMaterials) {
        // Sorted in a copy, because the order of m_drawables matters: its first one stands for the
        // actor. Removing entries keeps the others in order, so they needn't be sorted again.
        LitDrawableList present = m_drawables;
        std::ranges::sort(present, {}, &sglRef<sglDrawable>::get);
        std::erase_if(m_ownMaterials->m_entries, [&](const OwnMaterials::Entry& entry) {
            return !std::ranges::binary_search(present, entry.m_pDrawable, {},
                                               &sglRef<sglDrawable>::get);
        });
    } else if (wasEmpty && GetParent()) {
        // Geometry that comes late takes the colours that hold for it.
        SetDirty(LIT_NODE_APPEARANCE);
    }
}

/// What the object has at all times; null where the value is animated.
static const CLitProperty* GetValueAtRest(const CLitActor& actor, std::int32_t id) {
    const CLitTrack* const track = actor.GetTrack(id);
    if (!track) return actor.GetNeutralProperty(id);
    const CLitKeyMap* const keys = track->GetKeyMap();
    // A single key gives the same value at all times and so counts as being at rest. Several keys,
    // or none, give null.
    return keys && keys->GetCount() == 1 ? keys->GetKeys().begin()->second->GetValue() : nullptr;
}

static bool ShowsLayersAtRest(const CLitActor& actor) {
    static const std::array s_ids = [] {
        CLitPropIDServer& ids = CLitPropIDServer::Instance();
        return std::array{ids.GetID(u"Texture.Map.Path"), ids.GetID(u"Texture.Blending.Mode"),
                          ids.GetID(u"Texture.Border.Mode"), ids.GetID(u"Texture.Transparency")};
    }();
    return std::ranges::all_of(s_ids, [&](std::int32_t id) {
        const CLitProperty* const rest = GetValueAtRest(actor, id);
        // An animated property has no value at rest to differ from, and so doesn't count against
        // it.
        return !rest || rest->IsEqual(actor.GetPropertyById(id).get());
    });
}

bool CLitActor::OwnLook::HasOtherLayers(const CLitActor& actor) {
    return actor.m_ownMaterials &&
           std::ranges::any_of(actor.m_ownMaterials->m_entries,
                               [](const auto& entry) { return bool(entry.m_layersAtRest); }) &&
           !ShowsLayersAtRest(actor);
}

// Has to be called before the property changes the layers. If they already differ from those at
// rest, the present ones are of no use, and what an earlier call recorded stays.
void CLitActor::OwnLook::KeepLayers(CLitActor& actor, std::int32_t property) {
    if (!actor.HasTexturedGeometry()) return;
    actor.KeepNeutral(property);
    if (!ShowsLayersAtRest(actor)) return;
    OwnMaterials& all = Keep(actor);
    for (const auto& drawable : actor.m_drawables)
        all.Find(drawable.get())->m_layersAtRest = FindMaterial(*drawable);
}

// Puts the recorded look on the drawables, and the destructor takes it off again. What is shown
// now is saved for each drawable before it is touched. For a file, the layers at rest take the
// place of those that an animation or a view shows at present.
CLitActor::OwnLook::OwnLook(const CLitActor& actor, bool forFile) {
    if (!actor.m_ownMaterials) return;
    const bool hasOtherLayers = forFile && HasOtherLayers(actor);
    for (const auto& drawable : actor.m_drawables) {
        const OwnMaterials::Entry* const own = actor.m_ownMaterials->Find(drawable.get());
        if (!own) continue;
        m_shown.push_back({drawable, GetStatelets(*drawable), {}});
        for (const auto& [type, statelet] : own->m_replaced)
            if (statelet)
                ReplaceStatelet(*drawable, statelet);
            else
                RemoveStatelets(*drawable, type);
        // Surfaces are concerned only while they are pale. In both cases the drawable is a
        // geometry set, which the cast below relies on.
        if (AsLines(drawable) || own->m_arrayColors.m_colors.isUsable()) {
            auto& set = static_cast<sglGeoSet&>(*drawable);
            m_shown.back().m_arrayColors = OwnMaterials::ArrayColors(set);
            own->m_arrayColors.GiveTo(set);
        }
        // This takes away the blending that stands for a fade of vertex colours.
        RemoveStatelets(*drawable, sglStateletType::Blending);
        if (!own->m_material) {
            RemoveStatelets(*drawable, sglStateletType::Material);
        } else if (own->m_material->getTextureCount()) {
            // Its layers may have been changed for good.
            const sglRef<sglMaterial> material = SharedMaterials::Get(
                *drawable, own->m_material.get(), GetLook(own->m_material.get()));
            // The texture count is asked again because Get shares materials without textures, and
            // a change to a shared one would show on other parts.
            if (hasOtherLayers && own->m_layersAtRest && material->getTextureCount())
                material->textureLayers = own->m_layersAtRest->textureLayers;
            ReplaceStatelet(*drawable, material);
        } else {
            ReplaceStatelet(*drawable, own->m_material);
        }
    }
}

CLitActor::OwnLook::~OwnLook() {
    // The whole list is put back, so statelets set while the object was alive are lost.
    for (Shown& shown : m_shown) {
        if (AsLines(shown.m_drawable) || shown.m_arrayColors.m_colors.isUsable())
            shown.m_arrayColors.GiveTo(static_cast<sglGeoSet&>(*shown.m_drawable));
        shown.m_drawable->setStatelets(0, std::move(shown.m_statelets));
    }
}

// The value of frontFace is GL_CW, another winding, or 0 to leave the front faces as they are.
void CLitActor::UpdateRenderStates(const CLitMaterial& material, unsigned frontFace) {
    if (m_drawables.empty()) return;
    const bool painted = material.HasOneColor();
    m_nMaterialMode = painted ? MATERIAL_ONE_COLOR : MATERIAL_OWN_COLORS;
    const bool pale = !painted && LitIsPale(*this);
    // Paling changes colours even if the material itself brings nothing new, in which case
    // RecordOwnMaterials alone might keep no record.
    if (pale) OwnLook::Keep(*this);
    RecordOwnMaterials(material);
    const auto findOwn = [&](const sglRef<sglDrawable>& drawable) {
        return m_ownMaterials ? m_ownMaterials->Find(drawable.get()) : nullptr;
    };
    // The actor's values are those of its first drawable. Unless painted, the others fade with it,
    // a pane as much as its frame, and keep what they have in place of its unchanged values.
    const OwnMaterials::Entry* const first = findOwn(m_drawables.front());
    const CLitMaterial firstLook = GetLook(first ? first->m_material.get() : nullptr);
    // Painting in the colour that the first drawable has anyway, as when only the opacity changes,
    // still lets the others keep their finish and their share of opacity.
    const bool keepsOwn = first && (!painted || first->m_color.IsEqualRGB(material.m_diffuse));
    const bool isGhost = GetVisibilityMode() == LIT_GHOSTLY;

    const std::int32_t effect = GetEnvEffect();
    const bool transparent = ForcesTransparency() || effect == LIT_ENV_GLASS ||
                             effect == LIT_ENV_GLASS_PLASTIC || IsTextureTransparent();
    for (const auto& drawable : m_drawables) {
        OwnMaterials::Entry* const own = findOwn(drawable);
        const CLitColor ownColor = own ? own->m_color : GetColor(drawable);
        CLitMaterial look = material;
        // Only red, green and blue are taken over; the opacity is settled by the step below.
        if (!painted && ownColor.m_bDefined)
            look.m_diffuse.SetColorRef((pale ? LitGetPaleColor(ownColor) : ownColor).GetColorRef());
        // If the first drawable goes from 255 to 128, a pane with an own opacity of 128 goes to
        // 64. A ghostly actor has the same opacity all over instead.
        if (keepsOwn && !isGhost && own && ownColor.m_bDefined)
            look.m_diffuse.m_nAlpha = ChangeAlike(ownColor.m_nAlpha, first->m_color.m_nAlpha,
                                                  material.m_diffuse.m_nAlpha);
        if (keepsOwn && own && own->m_material) {
            const CLitMaterial finish(*own->m_material);
            // A value equal to the first drawable's own counts as unchanged, and then each
            // drawable keeps its own; a different one holds for all of them.
            if (material.m_fShininess == firstLook.m_fShininess)
                look.m_fShininess = finish.m_fShininess;
            if (HasSameEmission(material, firstLook)) look.m_fEmission = finish.m_fEmission;
        }
        sglGeoSet* const lines = AsLines(drawable);
        // Lines have their colours in the geometry, so a new material alone wouldn't show. Painted
        // ones get a single colour; the others get their recorded colours, faded and paled.
        if (lines && (painted || !ownColor.m_bDefined))
            PaintLines(*lines, look.m_diffuse);
        else if (lines && own)
            own->m_arrayColors.GiveTo(*lines, GetFading(look, ownColor), pale);
        else if (own && !painted)
            own->ShowVertexColors(*drawable, pale);

        sglStateletList::Statelets statelets;
        bool lit = false;
        for (const auto& statelet : GetStatelets(*drawable)) {
            const int type = statelet->getType();
            // With frontFace 0 the present winding stays in the list, or mirrored parts would lose
            // it with each change of colour.
            if (GoesWithMaterial(type) || (type == sglStateletType::FrontFace && frontFace))
                continue;
            lit = lit || type == sglStateletType::Lighting;
            statelets.push_back(statelet);
        }
        if (!lit) statelets.push_back(LightingStatelet(true));
        if (frontFace == GL_CW) statelets.push_back(ClockwiseStatelet());
        // The recorded material comes first, as the present one may be the result of an earlier
        // change.
        const sglMaterial* const original = own ? own->m_material.get() : FindMaterial(*drawable);
        // The new list must not be set before this, because the present textures are read from the
        // old one.
        const auto shown = SharedMaterials::Get(*drawable, original, look, painted);
        statelets.push_back(shown);
        // Which sides are seen is up to the viewport.
        if (transparent || look.m_diffuse.m_nAlpha < 255)
            statelets.push_back(TransparencyStatelet());
        // Some of the colours may be see-through by themselves.
        const float fading = GetFading(look, ownColor);
        // Colours of vertices ignore the opacity of the material, so the fade has to come from
        // blending. With an own opacity of 200 and a look of 100 the whole surface is blended at
        // 128 of 255.
        if (fading < 1 && ShowsVertexColors(*drawable, shown.get()))
            statelets.push_back(GetFadeOfVertexColors(fading));
        drawable->setStatelets(0, std::move(statelets));
    }

    const CLitKKeyframer* const keyframer = m_pVornic ? m_pVornic->GetKeyframer() : nullptr;
    const bool playing = keyframer && keyframer->IsRunning();
    CLitColor outline = m_outlineColor;
    // While an animation runs, a see-through actor leaves its outline's opacity alone unless the
    // outline is attached.
    if (material.m_diffuse.m_nAlpha == 255 || m_bOutlineAttached || !playing)
        outline.m_nAlpha = GetOutlineAlpha(material.m_diffuse.m_nAlpha);
    // Even an unchanged colour is set again if the outline is built and its colour goes by actor.
    if (outline != m_outlineColor ||
        (IsOutlineBuilt() && CLitViewportPropSet::Of(m_pVornic).GetOutlineColorPerActor()))
        SetOutlineColor(outline);
}

// Puts the same material on all drawables without recording what they had, so whoever wants to go
// back has to call Keep before. A null material changes nothing.
void CLitActor::SetMaterialStatelet(sglMaterial* material) {
    if (!material) return;
    const bool transparent = material->getAlpha() < 1;
    for (const auto& drawable : m_drawables) {
        sglStateletList::Statelets statelets = GetStatelets(*drawable);
        std::erase_if(statelets,
                      [](const auto& statelet) { return GoesWithMaterial(statelet->getType()); });
        statelets.emplace_back(material);
        if (transparent) statelets.push_back(TransparencyStatelet());
        drawable->setStatelets(0, std::move(statelets));
    }
    if (!transparent) return;
    CLitColor outline = m_outlineColor;
    outline.m_nAlpha = 32;
    SetOutlineColor(outline);
}

void CLitActor::RestoreDrawableColours(bool withAlpha) {
    const auto* const first =
        m_ownMaterials ? m_ownMaterials->Find(m_drawables.front().get()) : nullptr;
    if (!first) return;
    CLitMaterial material;
    // Without one colour for all, UpdateRenderStates takes the colour of each drawable from its
    // entry.
    GetMaterial(material).SetOneColor(false);
    // With the first drawable back at its own opacity, the others return to theirs as well.
    if (withAlpha) material.m_diffuse.m_nAlpha = first->m_color.m_nAlpha;
    UpdateRenderStates(material);
}

void CLitActor::UpdateFrontFace() {
    // Mirroring reverses the order in which the corners of a face run, so what was its front would
    // count as its back.
    const bool mirrored = CLitFrame::IsMirrored(GetWorldFrame().GetMatrix());
    const std::uint8_t winding = mirrored ? WINDING_MIRRORED : WINDING_ORDINARY;
    // The winding last set is remembered, so that a move which doesn't mirror touches no drawable.
    if (winding == m_nWinding) return;
    m_nWinding = winding;
    for (const auto& drawable : m_drawables)
        if (mirrored)
            ReplaceStatelet(*drawable, ClockwiseStatelet());
        else
            RemoveStatelets(*drawable, sglStateletType::FrontFace);
}

// Plain parts that only follow their group don't come here: see LitCarriedParts.
void CLitActor::ApplyPendingChanges() {
    // Read before the base class does its part, so that the steps below go by the marks as they
    // were on entry.
    const std::uint8_t marks = GetOwnMarks();
    CLitKAssyGroup::ApplyPendingChanges();
    if (marks & LIT_NODE_LOCATION) {
        if (GetPath()) FollowAttachedAnchors();
        UpdateGeodeTransform();
    }
    // Geometry may have come since the last move.
    UpdateFrontFace();
    // A ghostly or special actor doesn't take its look from inherited colours.
    if ((marks & LIT_NODE_APPEARANCE) && GetVisibilityMode() != LIT_GHOSTLY && !IsSpecialActor())
        ApplyInheritedColor();
    InvalidateBound();
}

// Replaces a value at rest by a copy with another value. The flag marks it as given, which
// RestWithLook relies on in order not to replace an opacity twice.
template <class Property, class Value>
static void PutAtRest(CLitActor& actor, const Property& former, const Value& value) {
    const LitRef<Property> rest = LitClone(former);
    rest->SetValue(value);
    rest->SetFlag(LIT_PROP_SAVE, true);
    actor.SetNeutralValue(rest.get());
}

// Tracks that came before the geometry have kept the values at rest of an actor without a look.
static void RestWithLook(CLitActor& actor, const CLitColor& look) {
    if (!actor.HasTracks()) return;
    CLitPropIDServer& ids = CLitPropIDServer::Instance();
    static const std::int32_t s_color = ids.GetID(u"Actor.Color"),
                              s_alpha = ids.GetID(u"Actor.Alpha");
    const auto* const color = dynamic_cast<const CLitPropColor*>(actor.GetNeutralProperty(s_color));
    // An undefined colour at rest means that the track was made while there was nothing to see.
    if (color && !color->GetValue().m_bDefined && actor.GetTrack(s_color))
        PutAtRest(actor, *color, look);
    const auto* const alpha = dynamic_cast<const CLitPropUChar*>(actor.GetNeutralProperty(s_alpha));
    // An opacity is never undefined, so the missing flag has to tell that nobody has set it.
    if (alpha && !(alpha->GetFlags() & LIT_PROP_SAVE)) PutAtRest(actor, *alpha, look.m_nAlpha);
}

// But for those that the actor was given before its geometry came.
void CLitActor::TakeColorsFrom(const CLitMaterial& material) {
    // The first keys may have changed what is shown.
    const auto* const own = m_ownMaterials && !m_drawables.empty()
                                ? m_ownMaterials->Find(m_drawables.front().get())
                                : nullptr;
    RestWithLook(*this, own ? own->m_color : material.m_diffuse);
    // A colour that is already defined was given to the actor and wins over that of the geometry.
    // For the opacity, 255 counts as not given.
    if (!GetOwnColor().m_bDefined) SetOwnColor(material.m_diffuse, false);
    if (GetAlpha() == 255) SetOwnAlpha(material.m_diffuse.m_nAlpha);
    SetEffectiveColor(LitGetSeenColor(*this));
    RefreshEffectiveAlpha();
    // ApplyInheritedColor comes here only while this is false, so the colours are taken over just
    // once.
    m_bAlphaFromParent = true;
}

void CLitActor::ApplyInheritedColor() {
    // The colours will come with the geometry.
    if (m_drawables.empty() && !GetExternalReference().isEmpty()) return;
    CLitMaterial material;
    // Reads what is shown now, both to compare with and to keep the finish when only the colour
    // changes.
    GetMaterial(material);
    if (!m_bAlphaFromParent) TakeColorsFrom(material);

    CLitColor color = IsIllustrated() ? Illustrate(GetEffectiveColor()) : GetEffectiveColor();
    color.m_nAlpha = GetShownAlpha();
    const CLitColor& shown = material.m_diffuse;
    // An undefined colour leaves the drawables their own, so there is something to do only if they
    // are painted in one. An unknown mode never counts as the same, which makes sure that the
    // first look is applied.
    const bool same = m_nMaterialMode != MATERIAL_UNKNOWN && color.m_nAlpha == shown.m_nAlpha &&
                      (color.m_bDefined ? color == shown : m_nMaterialMode != MATERIAL_ONE_COLOR);
    if (same) return;
    material.m_diffuse = color;
    UpdateRenderStates(material);
}

// Has the display lists made anew, for the outline as well as for the geometry, after something
// has changed that they contain.
void CLitActor::RefreshDrawables(bool keepTextures) {
    LitDrawableList drawables = SelectOutline(LIT_OUTLINE_EVERYTHING);
    drawables.insert(drawables.end(), m_drawables.begin(), m_drawables.end());
    for (const auto& drawable : drawables) {
        // Drawables without lists are passed over, as switching them on below would give them one.
        if (!drawable->areDisplayListsEnabled()) continue;
        drawable->setDisplayListEnabled(false);
        drawable->setDisplayListEnabled(true);
    }
    if (!keepTextures && m_textures) ClearTextures();
}
