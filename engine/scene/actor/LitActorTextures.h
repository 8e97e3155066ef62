#pragma once

#include "engine/geometry/math/LitFrameTex.h"
#include "engine/render/images/LitTexture.h"
#include "engine/scene/actor/LitActor.h"

#include <array>

/// Texture data of an actor; absent in actors without textures.
struct CLitActor::Textures {
    /// On the surface, and mirrored in it.
    std::array<LitRef<CLitTexture>, 2> m_textures;
    /// Made of the texture layers that came with the geometry.
    std::vector<LitRef<CLitTexture>> m_imported;
    CLitFrameTex m_frame;
    /// Shown when the texture is switched on; empty for the usual one.
    QString m_defaultMapPath;
    /// The picture as it was asked for, and the file that was found for it; empty when it is
    /// missing.
    /// @{
    QString m_givenMapPath;
    QString m_foundMapPath;
    /// @}
};
