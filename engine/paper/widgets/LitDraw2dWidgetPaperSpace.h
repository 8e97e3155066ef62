#pragma once

#include "engine/paper/widgets/LitDraw2dWidget.h"
#include "engine/paper/widgets/LitWidgetTexture.h"

class CLitRasterSurfaceBase;

/// The drop shadow of a widget.
struct CLitShadowProperties {
    /// "Widget.ShadowPredefType" of a shadow that is near none of the presets.
    static constexpr std::uint32_t USER = 4;

    /// Null for USER and unknown keys.
    static const CLitShadowProperties* GetPreset(std::uint32_t key);
    /// The key of the first preset that it is near; else USER.
    std::uint32_t FindPreset() const;
    bool IsNear(const CLitShadowProperties& other) const;

    /// In percent of the widget's shorter side.
    float m_fBlur = 0;
    /// 0 to 255.
    std::int32_t m_nOpacity = 0;
    /// In millimetres.
    float m_fDistance = 0;
    /// Degrees; 0 is to the right, 90 down the page.
    float m_fOrientation = 0;
};

/// The drawable of a widget on the sheet. It makes two textures of the widget's shape, when they
/// are first drawn: a blurred one for the shadow, and one that is tinted for the highlight. Moving
/// the widget, or resizing it in proportion, rebuilds neither.
class CLitDraw2dWidgetPaperSpace : public CLitDraw2dWidget {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitDraw2dWidgetPaperSpace); }
    CLitDraw2dWidgetPaperSpace* Clone() const override {
        return CloneAs<CLitDraw2dWidgetPaperSpace>();
    }
    void CopyFrom(const CLitModifiable& source) override;

    /// The shape has changed: both textures are made anew.
    void InvalidateShapeMask() { m_shadowMask.m_fAspect = m_highlightMask.m_fAspect = 0; }

    bool m_bShadow = false;
    CLitShadowProperties m_shadow;

protected:
    /// The coverage of the widget's shape, 8 bits a pixel and the bottom row first. Here the whole
    /// rectangle; null casts a shadow without blur.
    virtual LitRef<CLitRasterSurfaceBase> GetShapeMask() const;
    /// For DrawBody, before the widget itself.
    void DrawShadow(const CLitViewport& viewport, const QRectF& rect, float opacity);
    void DrawHighlight(const CLitDC& dc, const QRectF& rect, const CLitColor& color) override;

private:
    /// A texture and what it was built for.
    struct Mask {
        bool Suits(float aspect) const { return std::abs(aspect - m_fAspect) < m_fAspect / 10; }

        LitWidgetTexture m_texture;
        /// Width by height; 0 before it is built.
        float m_fAspect = 0;
        float m_fBlur = 0;
    };

    void UpdateShadowTexture(float aspect);
    void UpdateHighlightTexture(float aspect);

    Mask m_shadowMask, m_highlightMask;
};
