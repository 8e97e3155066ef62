#pragma once

#include "engine/paper/widgets/LitWidgetTexture.h"
#include "Fennix/object/LitRef.h"
#include "sgl/base/sglRef.h"

#include <QPointF>
#include <QString>

class CLitImage;
class CLitTexture;
class sglDataPtr;

/// "Widget.Shape": what is shown of an image.
enum LitImageShape : std::int32_t {
    LIT_SHAPE_NONE = 0,
    /// All but what has the colour of the image's border.
    LIT_SHAPE_AUTO = 1,
    /// The brightness of a mask file is the opacity; without one, as LIT_SHAPE_AUTO.
    LIT_SHAPE_USER = 2,
    LIT_SHAPE_ELLIPSE = 3,
    LIT_SHAPE_RHOMBUS = 4
};

/// The image of a widget's texture, cut to a shape. The texture stays as it is; the cut is made
/// when it is needed, and again when the texture has another image.
class LitWidgetPicture {
public:
    LitWidgetPicture();
    ~LitWidgetPicture();
    void CopyFrom(const LitWidgetPicture& source);

    /// May be null.
    void SetTexture(CLitTexture* texture);
    LitImageShape GetShape() const { return m_nShape; }
    void SetShape(LitImageShape shape);
    /// The shapes in the image's opacity have no outline of their own to draw a border along.
    bool HasBorder() const { return m_nShape != LIT_SHAPE_AUTO && m_nShape != LIT_SHAPE_USER; }
    /// As it was given; the file is where it was found.
    const QString& GetMaskPath() const { return m_maskPath; }
    void SetMask(const QString& path, const QString& file);

    /// Cut to the shape; null without an image.
    CLitImage* GetImage() const;
    /// The point is given in fractions of the image, from its top left corner.
    bool IsOpaqueAt(const QPointF& point) const;
    /// Multiplied by the current colour.
    void Draw(const QRectF& rect) const;

private:
    LitRef<CLitImage> ApplyShapeMask(const LitRef<CLitImage>& source) const;

    LitRef<CLitTexture> m_texture;
    LitImageShape m_nShape = LIT_SHAPE_NONE;
    QString m_maskPath;
    QString m_maskFile;

    // The pixels that the other two were made of; null when they are out of date.
    mutable sglRef<sglDataPtr> m_source;
    mutable LitRef<CLitImage> m_cut;
    mutable LitWidgetTexture m_drawn;
};
