#pragma once

#include "engine/paper/images/LitDraw2dWidgetImage.h"
#include "engine/paper/widgets/Lit2dWidgetPanelPaperSpace.h"

/// The picture of an image widget of either class; null for other panels and without a drawable.
LitWidgetPicture* GetPicture(const CLit2dWidgetPanel& panel);

/// Names an actor by a text and the next number among the images of its document.
void NameNewImage(CLitActor& image, std::int32_t text);

/// Shows its texture in a panel on the screen, cut to a shape.
class CLit2dWidgetImage : public CLit2dWidgetPanel {
public:
    using CLit2dWidgetPanel::CLit2dWidgetPanel;

    std::size_t GetObjectSize() const override { return sizeof(CLit2dWidgetImage); }
    CLit2dWidgetImage* Clone() const override { return CloneAs<CLit2dWidgetImage>(); }

    void SetTexture(CLitTexture* texture) override;
    void GetModifiers(CLitModifierList& list, bool all) override;
};

/// The same on the sheet, with a shadow.
class CLit2dWidgetImagePaperSpace : public CLit2dWidgetPanelPaperSpace {
public:
    using CLit2dWidgetPanelPaperSpace::CLit2dWidgetPanelPaperSpace;

    /// A widget for the viewport's document, which the caller adds to it; see InitFromRectangle.
    /// An empty path stands for the checker picture.
    static LitRef<CLit2dWidgetImagePaperSpace> Create(CLitViewport& viewport, const QRectF& rect,
                                                      CLitActor* target, const QString& path);
    /// Gives a new widget a numbered name, its drawable over that rectangle of device pixels, a
    /// shadow and the document's current style, but no image yet. Its leader aims at the middle of
    /// the target, which may be null.
    void InitFromRectangle(const CLitViewport& viewport, const QRectF& rect, CLitActor* target);

    std::size_t GetObjectSize() const override { return sizeof(CLit2dWidgetImagePaperSpace); }
    CLit2dWidgetImagePaperSpace* Clone() const override {
        return CloneAs<CLit2dWidgetImagePaperSpace>();
    }

    void SetTexture(CLitTexture* texture) override;
    void SetTextureMapPath(CLitPropPath* property) override;
    void OnHeightChanged(float height) override;
    std::int32_t GetImagePathPropertyId() const override;
    void GetModifiers(CLitModifierList& list, bool all) override;

protected:
    /// For pictures that are taken again: a key would bring the former one back.
    void TakePathOutOfAnimation(const CLitModifierList& list) const;
};
