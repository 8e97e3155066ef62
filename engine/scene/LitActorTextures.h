#pragma once

#include "engine/geometry/LitFrameTex.h"
#include "engine/render/LitTexture.h"
#include "engine/scene/LitActor.h"

#include <algorithm>
#include <array>

/// What an actor with textures keeps.
struct CLitActor::Textures {
    /// On the surface, and mirrored in it.
    std::array<LitRef<CLitTexture>, 2> m_textures;
    /// Made of the texture layers that came with the geometry.
    std::vector<LitRef<CLitTexture>> m_imported;
    CLitFrameTex m_frame;
    /// Shown when the texture is switched on; empty for the usual one.
    QString m_defaultMapPath;
    bool m_bMapPathShown = true;
    bool m_bMapPathAnimatable = true;
};

/// The colours that drawables had before the actor gave them one.
struct CLitActor::OwnColors {
    using Entry = std::pair<const sglDrawable*, CLitColor>;

    void Add(const sglDrawable* drawable, const CLitColor& color) {
        m_colors.insert(Find(drawable), {drawable, color});
    }
    /// Where the drawable's entry is or would be.
    std::vector<Entry>::const_iterator Find(const sglDrawable* drawable) const {
        return std::lower_bound(m_colors.begin(), m_colors.end(), drawable,
                                [](const Entry& e, const sglDrawable* d) { return e.first < d; });
    }

    // In the order of their addresses.
    std::vector<Entry> m_colors;
};
