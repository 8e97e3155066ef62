#pragma once

#include "engine/scene/drawn/LitDrawComponent.h"
#include "Fennix/values/LitColor.h"
#include "sgl/sglVec.h"

#include <cstdint>
#include <vector>

class CLitImage;
class CLitTexture;

/// A bitmap on a rectangle around the origin that faces the viewer: handles, symbols of lights,
/// progress markers. Its user may draw it directly, outside of any geode.
class CLitDrawIcon : public CLitDrawComponent {
public:
    CLitDrawIcon();
    ~CLitDrawIcon() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawIcon); }
    CLitDrawIcon* Clone() const override;
    void GetModifiers(CLitModifierList&, bool) override {}
    void computeBound() override;
    void drawImpl(const sglTexCoordList& texCoords) override;

    /// The bitmap, from the texture manager of the viewport's document; `takeSize` sets width and
    /// height to its pixels. False without a viewport or a name, which changes nothing, and for an
    /// unknown bitmap, which leaves the icon without one.
    /// @{
    bool SetTextureById(const CLitViewport* viewport, int id, bool takeSize);
    bool SetTextureByName(const CLitViewport* viewport, const QString& name, bool takeSize);
    /// @}
    /// Likewise, for a texture at hand.
    bool SetTexture(const LitRef<CLitTexture>& texture, bool takeSize);
    /// Null without a bitmap.
    CLitImage* GetTextureImage() const;
    /// Components above 255 count as 255.
    void SetBorderColor(unsigned red, unsigned green, unsigned blue, unsigned alpha);
    const CLitColor& GetBorderColor() const { return m_borderColor; }

    /// Collects the icons that are drawn while it lives, and draws those with the same bitmap at
    /// once: setting up GL for each costs much more than its few pixels.
    class Series {
    public:
        Series();
        ~Series();
        Series(const Series&) = delete;
        Series& operator=(const Series&) = delete;

    private:
        friend class CLitDrawIcon;
        /// In eye coordinates.
        struct Corner {
            sglVec3f m_position;
            sglVec2f m_texture;
            std::uint8_t m_nAlpha;
        };

        void Add(const CLitDrawIcon& icon, const sglVec2f& half);
        void Draw();

        std::vector<Corner> m_corners;
        LitRef<CLitTexture> m_bitmap;
        Series* const m_pOuter;
    };

    /// In pixels of an ordinary screen while `m_bScreenConstant`, else in local units.
    float m_fWidth = 1.0f, m_fHeight = 1.0f;
    bool m_bScreenConstant = true;
    /// Inset of the texture coordinates on each side.
    float m_fTexMargin = 0.0f;
    std::uint8_t m_nAlpha = 255;
    /// A dashed frame.
    bool m_bBorder = false;
    float m_fBorderWidth = 1.0f;
    /// Turned in the plane of the screen, by degrees.
    bool m_bRotate = false;
    float m_fAngle = 0.0f;

private:
    static inline Series* s_pSeries = nullptr;

    sglVec2f GetHalfSize(const CLitViewport* viewport) const;
    /// In the plane of the screen, around the icon's place.
    void TurnGLMatrix() const;
    sglVec2f GetTextureCoordinate(const sglVec2f& corner) const;
    void DrawBitmap(const sglVec2f& half) const;
    void DrawBorder(const sglVec2f& half) const;

    LitRef<CLitTexture> m_pTexture;
    CLitColor m_borderColor{255, 0, 0, 0};
};
