#pragma once

#include "sgl/sglMatrix.h"

#include <optional>

class CLitBBox;
class CLitRenderer;
class sglLight;

/// The depth of the parts as a renderer's first light sees them, for the lighting programs to
/// compare with. Drawn again only when the parts or the light have changed. A light that shines in
/// all directions throws no shadows.
class LitShadowMap {
public:
    explicit LitShadowMap(CLitRenderer& renderer) : m_renderer(renderer) {}

    /// Before each pass that uses it.
    void Update();
    /// On a texture unit, whose matrix then leads from the viewer's coordinates into the map.
    void Bind(int unit) const;

private:
    struct LightView {
        sglMatrixf m_projection, m_view;
    };
    /// Empty when the light has none that shows the box.
    std::optional<LightView> GetLightView(const sglLight& light, const CLitBBox& box) const;

    CLitRenderer& m_renderer;
    std::optional<std::size_t> m_fingerprint;
    sglMatrixf m_textureMatrix;
};
