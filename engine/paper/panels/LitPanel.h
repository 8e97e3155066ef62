#pragma once

#include "engine/paper/panels/LitPanelBase.h"

class CLitImage;
class sglDataPtr;

/// "Texture.Image.Fill.Mode"
enum LitPanelFillMode : std::int32_t {
    /// The height follows from the width.
    LIT_FILL_NO_DEFORMATION = 0,
    LIT_FILL_STRETCH = 1,
    LIT_FILL_REPEAT = 2
};

/// Draws the texture of its panel, which reaches it as a render state.
class CLitDrawPanel : public CLitDrawPanelBase {
public:
    CLitDrawPanel();
    ~CLitDrawPanel() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawPanel); }
    CLitDrawPanel* Clone() const override;

    void UpdateSizes(const CLitViewport* viewport) override;
    float GetContentAspect() const override;
    /// The height follows from the width and the image.
    bool DeterminesHeight() const;
    void WriteVector(CLitVectoWriter& writer, const CLitFrame& frame, const CLitViewport& viewport,
                     const CLitMatRender& projector, float lineScale) const override;

    LitPanelFillMode m_nFillMode = LIT_FILL_STRETCH;

protected:
    void DrawBody(float opacity) override;
    LitRef<CLitRasterSurfaceBase> CreateMaskSurface() const override;

private:
    /// May be null.
    CLitImage* GetImage() const;

    /// Input from which the highlight was built.
    sglRef<sglDataPtr> m_masked;
};

/// A raster image in the scene.
class CLitPanel : public CLitPanelBase {
public:
    /// Where a new panel stands and how large it is.
    enum class Placement {
        /// A billboard on the surface under the point, with one unit for each pixel of the image.
        LIT_AT_POINT,
        /// There too, but fixed before the camera and a third of the scene wide.
        LIT_FITTED_AT_POINT,
        /// The same in the middle of the scene.
        LIT_FITTED
    };

    using CLitPanelBase::CLitPanelBase;

    /// A panel for the viewport's document, which the caller adds to it. The path may be empty.
    static LitRef<CLitPanel> CreateImagePanelAt(CLitViewport& viewport, const QPoint& point,
                                                const QString& path, Placement placement);

    std::size_t GetObjectSize() const override { return sizeof(CLitPanel); }
    CLitPanel* Clone() const override { return CloneAs<CLitPanel>(); }

    /// May be null.
    CLitDrawPanel* GetDrawable() const { return dynamic_cast<CLitDrawPanel*>(GetDrawPanel()); }
    void SetTexture(CLitTexture* texture) override;
    void SetTextureMapPath(CLitPropPath* property) override;
    void OnPanelHeightChanged(float height) override;
    void OnFillModeChanged(LitPanelFillMode mode);

    void GetModifiers(CLitModifierList& list, bool all) override;
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;

private:
    // The last one that was set, also while the picture determines another; 0 for none.
    float m_fHeight = 0;
};
