#pragma once

#include "engine/paper/captures/LitUpdatableCapture.h"
#include "engine/paper/images/Lit2dWidgetImage.h"

class CLitImageProperties;

/// An image on the sheet that shows a saved view, as it was when the picture was last taken.
class CLit2dWidgetImagePaperSpaceFromCropArea : public CLit2dWidgetImagePaperSpace,
                                                public CLitUpdatableCapture {
public:
    using CLit2dWidgetImagePaperSpace::CLit2dWidgetImagePaperSpace;

    /// A sixth of the sheet in size, around that pixel, and still without a picture. The caller
    /// adds it to the document. Null for a viewport without a document.
    static LitRef<CLit2dWidgetImagePaperSpaceFromCropArea>
    CreateFromView(CLitViewport& viewport, const QPoint& point, CLitView& view);
    /// Makes it a button, with a black border, that leads to the view.
    void SetupViewLink(const CLitView& view);

    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLit2dWidgetImagePaperSpaceFromCropArea* Clone() const override {
        return CloneAs<CLit2dWidgetImagePaperSpaceFromCropArea>();
    }
    void CopyFrom(const CLitModifiable& source) override;
    void GetModifiers(CLitModifierList& list, bool all) override;
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
    void ReadAttributes(const platform::XmlElement& element) { ReadViewName(element); }
    /// Takes the picture as fine as it is printed in its present size.
    bool Update() override;

protected:
    bool Capture(CLitViewport& viewport) override;
    QString GetFilePrefix() const override { return QStringLiteral("Image2D_"); }
    QString GetFileExtension() const override { return QStringLiteral(".jpg"); }

private:
    bool SavePicture(CLitViewport& viewport, const CLitImageProperties& profile,
                     const QString& path) const;

    /// In pixels.
    int m_nPrintWidth = 0;
};

/// Puts a picture of the view on the sheet around that pixel, as one step to undo. Returns the new
/// widget; null for a viewport without a document.
CLit2dWidgetImagePaperSpaceFromCropArea* CreateViewImagePanel(CLitViewport& viewport,
                                                              const QPoint& point, CLitView& view);
