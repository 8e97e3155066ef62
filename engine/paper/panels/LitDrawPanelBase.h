#pragma once

#include "engine/paper/widgets/LitWidgetTexture.h"
#include "engine/scene/drawn/LitDrawComponent.h"

#include <QPolygonF>
#include <QRectF>

class CLitPanelBase;
class CLitRasterSurfaceBase;
class CLitVectoWriter;

/// "Billboard": how a panel in the scene is turned.
enum LitBillboardMode : std::int32_t {
    /// It lies in its actor's XY plane.
    LIT_BILLBOARD_NONE = 0,
    /// It faces the viewer.
    LIT_BILLBOARD_XYZ = 1,
    /// The same; a vector image also keeps its size on the screen.
    LIT_BILLBOARD_SCREEN = 2,
    /// It turns about the vertical axis only.
    LIT_BILLBOARD_UP = 3
};

/// The size and the turning of a panel in the scene.
struct LitPanelData {
    LitBillboardMode m_nBillboardMode = LIT_BILLBOARD_NONE;
    /// In the actor's units, and in pixels of an ordinary screen. One follows from the other each
    /// time the panel is drawn.
    QSizeF m_worldSize{0, 0}, m_pixelSize{0, 0};
};

/// The drawable of a flat panel in the scene: it places the panel and draws its highlight.
///
/// Subclasses work in page coordinates: the actor's units from the panel's top left corner, with y
/// growing downwards.
class CLitDrawPanelBase : public CLitDrawComponent, public LitPanelData {
public:
    CLitDrawPanelBase* Clone() const override = 0;
    /// The owner too.
    void CopyFrom(const CLitModifiable& source) override;
    void GetModifiers(CLitModifierList&, bool) override {}
    /// That of a billboard holds however it is turned.
    void computeBound() override;

    /// Not owned; may be null.
    CLitPanelBase* GetPanel() const { return m_pPanel; }
    void SetPanel(CLitPanelBase* panel) { m_pPanel = panel; }

    /// Sizes
    /// @{
    /// The world size follows from the pixel size, not the other way round.
    virtual bool IsSizedInPixels() const { return false; }
    /// The one of the two that governs.
    const QSizeF& GetSize() const { return IsSizedInPixels() ? m_pixelSize : m_worldSize; }
    /// Brings what follows from that size up to date. The viewport may be null.
    virtual void UpdateSizes(const CLitViewport* viewport);
    /// In the actor's units, at its origin; 0 when the viewport doesn't show that point.
    float GetPixelLength(const CLitViewport* viewport) const;
    /// Of the content, height by width; 0 without content.
    virtual float GetContentAspect() const = 0;
    QRectF GetPageRect() const { return {QPointF(), m_worldSize}; }
    /// Around all that is drawn, in page coordinates.
    virtual QRectF GetExtent() const { return GetPageRect(); }
    /// @}

    /// The shape has changed: the highlight's texture is made anew when it is next drawn.
    void InvalidateMaskTexture() { m_bMaskValid = false; }

    /// Output, with the actor placed by the frame
    /// @{
    void Vectorize(Segments& segments, const CLitFrame& frame, CLitDC* dc) override;
    /// In the projector's window, of which a millimetre of a line's width is `lineScale`.
    virtual void WriteVector(CLitVectoWriter& writer, const CLitFrame& frame,
                             const CLitViewport& viewport, const CLitMatRender& projector,
                             float lineScale) const = 0;
    /// @}

protected:
    void drawImpl(const sglTexCoordList&) override;
    /// The ordinary pass: in page coordinates, unlit and with blending on.
    virtual void DrawBody(float opacity) = 0;
    /// Closed, in page coordinates.
    virtual QPolygonF GetOutline() const;
    /// The coverage of the extent, 8 bits a pixel and the bottom row first; null for all of it.
    virtual LitRef<CLitRasterSurfaceBase> CreateMaskSurface() const = 0;

    /// From page coordinates to the actor's.
    sglMatrixf GetPageMatrix(const CLitViewport* viewport) const;
    float GetOpacity() const;

private:
    void UpdateMaskTexture();
    void DrawHighlight(const CLitDC& dc);

    CLitPanelBase* m_pPanel = nullptr;
    LitWidgetTexture m_mask;
    bool m_bMaskValid = false;
};
