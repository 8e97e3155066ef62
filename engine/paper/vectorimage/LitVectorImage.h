#pragma once

#include "engine/paper/vectorimage/LitDrawVectorImage.h"
#include "engine/paper/widgets/Lit2dWidgetPanelPaperSpace.h"

/// Shows the drawing of an SVG file on the sheet. Its drawable is a CLitDrawVectorImage, which
/// holds its values; without one, setters do nothing.
class CLitVectorImage : public CLit2dWidgetPanelPaperSpace {
public:
    using CLit2dWidgetPanelPaperSpace::CLit2dWidgetPanelPaperSpace;

    /// A widget for the viewport's document, which the caller adds to it; see InitNew.
    static LitRef<CLitVectorImage> CreateAt(CLitViewport& viewport, const QRectF& rect,
                                            const QString& path);
    /// Gives a new widget a numbered name, a drawable, a shadow, the document's current style and
    /// the drawing, if a path is given. It fits into the largest square at the first corner of the
    /// rectangle, which is in device pixels and may have negative sizes.
    void InitNew(const CLitViewport& viewport, const QRectF& rect, const QString& path);

    std::size_t GetObjectSize() const override { return sizeof(CLitVectorImage); }
    CLitVectorImage* Clone() const override { return CloneAs<CLitVectorImage>(); }

    /// May be null.
    CLitDrawVectorImage* GetDrawable() const;

    /// The drawing
    /// @{
    /// Shows a local file. The line scale follows its size, and the height while the aspect is
    /// kept.
    void LoadImage(const QString& path);
    QString GetFilePath() const;
    /// Null while none is loaded.
    CLitVectorGroup* GetImage() const;
    /// In the drawing's units; never empty.
    QSizeF GetImageSize() const;
    bool KeepsAspectRatio() const { return GetDrawable() && GetDrawable()->m_bKeepAspectRatio; }
    float GetImageHeightForWidth(float width) const override;
    std::int32_t GetImagePathPropertyId() const override;
    void RefreshDrawables(bool keepTextures) override;
    /// @}

    /// The setters of the properties
    /// @{
    /// Looks for the file as for any of the document's; a new drawing has the default zoom.
    virtual void OnFilePathChanged(const QString& path);
    /// Circles keep the aspect.
    void OnShapeChanged(LitVectorShape shape);
    void OnLineScaleChanged(float scale);
    /// Lines grow with the widget when a person changes its size.
    /// @{
    void OnWidthChanged(float width) override;
    /// Ignored while the aspect is kept.
    void OnHeightChanged(float height) override;
    /// @}
    /// @}

    /// Lines grow with the widget.
    void OnAnchorDrag(CLitAnchor* anchor) override;

    void GetModifiers(CLitModifierList& list, bool all) override;
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
    void ReadAttributes(const platform::XmlElement& element);
    /// For subclasses that compose their own list: any "VectorImage." key. Without `all`, those
    /// that don't apply now are left out.
    void AppendVectorModifiers(CLitModifierList& list, bool all,
                               std::initializer_list<QStringView> keys);

protected:
    /// The property grid shows the path.
    bool m_bPathEditable = true;

private:
    float GetFittingLineScale() const;
    void FitLineScale();
    /// As a part of the step that changes the size.
    void ChangeLineScale();
};
