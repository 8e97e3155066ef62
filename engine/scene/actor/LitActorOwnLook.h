#pragma once

#include "engine/scene/actor/LitActor.h"
#include "sgl/geosets/sglGeoSet.h"
#include "sgl/state/sglMaterial.h"
#include "sgl/state/sglStateletList.h"

#include <map>

/// Original look of the drawables, before the actor changed them.
struct CLitActor::OwnMaterials {
    /// Of lines, points and vertices, which no material tells.
    struct ArrayColors {
        ArrayColors() = default;
        explicit ArrayColors(const sglGeoSet& set)
            : m_binding(set.getColorBinding()), m_colors(set.getColors()) {}

        /// Faded to that opacity, from 0 to 1, and as pale as a coloured illustration has them.
        void GiveTo(sglGeoSet& set, float alpha = 1, bool pale = false) const;

        sglBinding m_binding = SGL_OFF;
        sglColorPtr m_colors;
    };
    struct Entry {
        /// One of the actor's.
        const sglDrawable* m_pDrawable;
        /// May be null.
        sglRef<sglMaterial> m_material;
        /// Of lines and points, else of the material; undefined when there is neither.
        CLitColor m_color;
        /// Of lines and points, and of what has colours by vertex while it shows paler ones.
        ArrayColors m_arrayColors;
        /// Those in whose places the actor has put others, by type; null when it came without.
        std::map<int, sglRef<sglStatelet>> m_replaced;
        /// Has the texture layers at rest while the actor shows others.
        sglRef<sglMaterial> m_layersAtRest;

        /// Not for lines and points.
        void ShowVertexColors(sglDrawable& drawable, bool pale);

        /// Before a statelet of that type is replaced. Returns the one that it came with.
        sglRef<sglStatelet> KeepStatelet(const sglDrawable& drawable, int type);
    };

    /// Null for a drawable that came later.
    Entry* Find(const sglDrawable* drawable);
    /// After entries have been added.
    void Sort();

    /// In the order of their addresses.
    std::vector<Entry> m_entries;
    /// The actor's, which a black material can't tell.
    float m_fEmission = 0;
};

/// While it lives, the actor's drawables have the materials, colours and other states that they
/// came with. That is how geometry is stored and handed to other instances: what groups, render
/// modes and the actor's own properties add is no part of it.
class CLitActor::OwnLook {
public:
    /// For a file, pictures on the geometry are those at rest: a view may show others.
    explicit OwnLook(const CLitActor& actor, bool forFile = false);
    OwnLook(OwnLook&&) = default;
    ~OwnLook();
    /// The actor had changed something.
    bool IsOther() const { return !m_shown.empty(); }

    /// For the time being
    /// @{
    static void Replace(CLitActor& actor, sglDrawable& drawable,
                        const sglRef<sglStatelet>& statelet);
    /// The drawable's own one of that type, or none, again.
    static void Restore(CLitActor& actor, sglDrawable& drawable, int type);
    /// Of the drawables that know of lighting.
    static void SetLightingEnabled(CLitActor& actor, bool on);
    /// Lines of the geometry stay twice as wide as the actor's outline, unless they had no width of
    /// their own. With the usual width they are as they came.
    static void ApplyOutlineWidth(CLitActor& actor);
    /// @}

    /// Before that property changes the layers of textured geometry.
    static void KeepLayers(CLitActor& actor, std::int32_t property);
    /// A view has changed them.
    static bool HasOtherLayers(const CLitActor& actor);

private:
    friend CLitActor;
    static OwnMaterials& Keep(CLitActor& actor);

    struct Shown {
        sglRef<sglDrawable> m_drawable;
        sglStateletList::Statelets m_statelets;
        OwnMaterials::ArrayColors m_arrayColors;
    };
    std::vector<Shown> m_shown;
};
