#pragma once

#include "engine/paper/panels/LitPanelBase.h"
#include "engine/paper/vectorimage/LitDrawVectorImageBase.h"

/// The drawable of a vector image in the scene. Its lines keep their width in pixels while the
/// camera moves.
class CLitDrawVectorImage3D : public CLitDrawPanelBase, public CLitDrawVectorImageBase {
public:
    CLitDrawVectorImage3D() { m_border->m_pBorderStroke->m_fWidth = 0; }

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawVectorImage3D); }
    CLitDrawVectorImage3D* Clone() const override;

    bool IsSizedInPixels() const override { return m_nBillboardMode == LIT_BILLBOARD_SCREEN; }
    /// Also derives the line scale, unless it is set: lines are as wide as the drawing has them.
    void UpdateSizes(const CLitViewport* viewport) override;
    float GetContentAspect() const override { return GetImageAspect(); }
    QRectF GetExtent() const override { return GetShapeRect(GetPageRect()); }
    void WriteVector(CLitVectoWriter& writer, const CLitFrame& frame, const CLitViewport& viewport,
                     const CLitMatRender& projector, float lineScale) const override;

    bool m_bLineScaleSet = false;
    /// Its border stroke is drawn while `m_bBorder` is on.
    LitValue<CLitDrawLineStyle> m_border;

protected:
    void DrawBody(float opacity) override;
    QPolygonF GetOutline() const override { return BuildOutline(GetExtent()); }
    LitRef<CLitRasterSurfaceBase> CreateMaskSurface() const override;

private:
    Layout GetLayout(float opacity) const;
};

/// Shows the drawing of an SVG file on a panel in the scene.
class CLitVectorImage3D : public CLitPanelBase {
public:
    explicit CLitVectorImage3D(CLitVornic* core) : CLitPanelBase(core) {
        m_bKeepAspectRatio = true;
    }

    /// A panel for the viewport's document, which the caller adds to it. It faces the camera in the
    /// middle of the rectangle of device pixels, as deep as the middle of the scene, and is as wide
    /// as the rectangle's shorter side. The path may be empty.
    static LitRef<CLitVectorImage3D> CreateAt(CLitViewport& viewport, const QRectF& rect,
                                              const QString& path);

    std::size_t GetObjectSize() const override { return sizeof(CLitVectorImage3D); }
    CLitVectorImage3D* Clone() const override { return CloneAs<CLitVectorImage3D>(); }

    /// May be null.
    CLitDrawVectorImage3D* GetDrawable() const;
    /// A new drawable gets the document's line width for its border.
    void SetGeode(sglNode* node) override;

    /// The drawing
    /// @{
    /// Shows a local file. The height follows while the aspect is kept.
    void LoadImage(const QString& path);
    QString GetFilePath() const;
    void RefreshDrawables(bool keepTextures) override;
    /// @}

    /// The setters of the properties
    /// @{
    /// Looks for the file as for any of the document's; a new drawing has the default zoom.
    void OnFilePathChanged(const QString& path);
    /// The circumscribed circle keeps the aspect.
    void OnShapeChanged(LitVectorShape shape);
    void OnLineScaleChanged(float scale);
    /// While the aspect is kept, the width decides.
    /// @{
    void OnPanelWidthChanged(float width) override;
    void OnPanelHeightChanged(float height) override;
    /// @}
    /// @}

    void GetModifiers(CLitModifierList& list, bool all) override;
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
    void ReadAttributes(const platform::XmlElement& element);

protected:
    QSizeF GetSizeForHandle(const QPointF& point, bool centered) const override;
    void OnResized(const CLitViewport* viewport) override;

private:
    /// Lines grow with the panel when a person changes its size.
    void ChangeLineScale(double formerHeight);
};
