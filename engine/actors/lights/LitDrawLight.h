#pragma once

#include "engine/scene/drawn/LitDrawComponent.h"
#include "Fennix/values/LitColor.h"

class CLitDrawIcon;

/// "Light.Type"
enum LitLightKind : std::uint32_t {
    LIT_LIGHT_SPOT = 0,
    LIT_LIGHT_POSITIONAL = 1,
    LIT_LIGHT_DIRECTIONAL = 2
};

/// Properties of a light.
struct LitLightSettings {
    LitLightKind m_eType = LIT_LIGHT_SPOT;
    CLitColor m_diffuse{200, 200, 200, 255};
    CLitColor m_specular{255, 255, 255, 255};
    CLitColor m_ambient{20, 20, 20, 255};
    float m_fIntensity = 1;
    bool m_bOn = true;
    bool m_bDisplayInAnimation = false;
    /// From the light to its target, along the z axis.
    float m_fConeLength = 10;
    /// Of a spot's cone at the target.
    float m_fConeRadius = 5;
};

/// The symbol of a light: an icon of constant size, with a spot's cone and beam or the arrow of a
/// directional light. An aid for authors, which a player and images don't show.
class CLitDrawLight : public CLitDrawComponent, public LitLightSettings {
public:
    CLitDrawLight();
    ~CLitDrawLight() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawLight); }
    CLitDrawLight* Clone() const override;
    void GetModifiers(CLitModifierList&, bool) override {}
    void computeBound() override;
    void drawImpl(const sglTexCoordList& texCoords) override;
    /// Draws for the current drawing context, whether or not the document is being authored.
    void DrawSymbol();

private:
    /// The file among the program's pictures.
    QString GetIconName() const;
    void DrawDirectional(bool highlighted) const;
    void DrawSpot(const CLitColor& beam) const;
    void DrawIcon(const CLitViewport& viewport);

    LitRef<CLitDrawIcon> m_icon;
    QString m_loadedIcon;
    /// The length of one unit of the icon at the last draw.
    float m_fIconScale = 1;
};
