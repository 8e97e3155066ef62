#pragma once

#include "engine/document/LitForwardRef.h"
#include "engine/geometry/LitFrameTex.h"
#include "engine/scene/LitActor.h"

#include <map>

/// What an actor with textures keeps.
struct CLitActor::Textures {
    /// By id, one each.
    std::map<unsigned, LitForwardRef<CLitTexture>> m_textures;
    /// Made of the texture layers that came with the geometry.
    std::vector<LitForwardRef<CLitTexture>> m_imported;
    CLitFrameTex m_frame;
    /// Shown when the texture is switched on; empty for the usual one.
    QString m_defaultMapPath;
    bool m_bMapPathShown = true;
    bool m_bMapPathAnimatable = true;
};

/// The colours that drawables had before the actor gave them one.
struct CLitActor::OwnColors {
    // In the order of their addresses.
    std::vector<std::pair<const sglDrawable*, CLitColor>> m_colors;
};
