#pragma once

#include "engine/vectorize/LitVectorElement.h"

#include <QPolygonF>
#include <QRectF>
#include <QTransform>

class CLitActor;
class CLitRasterSurfaceBase;
class CLitVornic;
namespace platform {
class XmlElement;
}

/// "VectorImage.Shape": the frame around a drawing.
enum LitVectorShape : std::int32_t {
    LIT_VECTOR_RECTANGLE = 0,
    /// The circle through the corners of the rectangle.
    LIT_VECTOR_CIRCUMSCRIBED = 1,
    LIT_VECTOR_INSCRIBED = 2
};

/// What vector images on the sheet and in the scene have in common: the drawing of a file, its
/// place in a rectangle, and the frame around it. Rectangles have y growing downwards.
class CLitDrawVectorImageBase {
public:
    static constexpr float DEFAULT_ZOOM = 95;

    /// How the image appears in one frame or output.
    struct Layout {
        QRectF m_rect;
        /// From the drawing to the rectangle's coordinates.
        QTransform m_placement;
        /// Pixels for a line of width 1, before the line scale and the zoom.
        float m_fLineUnit = 1;
        float m_fOpacity = 1;
    };

    /// The drawing
    /// @{
    /// The local file that a document means by the image's path; the path itself when there is
    /// none. When it has come from the net, the image gets its path again.
    static QString ResolveFile(CLitActor& image, const QString& path);
    /// Shows the file, which the document reads once for all its images. Returns false, and shows
    /// nothing, for a file that is missing or of another type; the latter is reported.
    bool Load(const CLitVornic* core, const QString& path);
    const QString& GetFilePath() const { return m_filePath; }
    /// The file as it is now.
    bool Shows(const CLitVornic* core, const QString& path) const;
    /// Null shows the placeholder.
    void SetGroup(const LitRef<CLitVectorGroup>& group);
    CLitVectorGroup* GetGroup() const { return m_group.get(); }
    /// In the drawing's units; never empty.
    const QRectF& GetImageBox() const { return m_imageBox; }
    /// Height by width.
    float GetImageAspect() const { return float(m_imageBox.height() / m_imageBox.width()); }
    /// The drawing that was shown last, for which the line scale is meant. Its file may be
    /// corrected while nobody looks, so documents keep the size, in the drawing's units. Empty if
    /// it isn't known.
    /// @{
    const QSizeF& GetDrawingSize() const { return m_drawingSize; }
    void SetDrawingSize(const QSizeF& size) { m_drawingSize = size; }
    void WriteDrawingSize(const platform::XmlElement& element) const;
    static QSizeF ReadDrawingSize(const platform::XmlElement& element);
    /// @}
    /// @}

    /// Geometry, for the image's rectangle
    /// @{
    /// The rectangle, or the square around the circumscribed circle.
    QRectF GetShapeRect(const QRectF& rect) const;
    /// Stretches the drawing over the zoom's share of the rectangle, around its middle.
    QTransform FitInto(const QRectF& rect) const;
    /// @}

    /// The frame, for the rectangle of GetShapeRect
    /// @{
    QPolygonF BuildOutline(const QRectF& shapeRect) const;
    /// Its coverage, 8 bits a pixel; null for an empty size.
    LitRef<CLitRasterSurfaceBase> CreateShapeMask(const QSizeF& size) const;
    /// @}

    /// Draws the background, the drawing or its placeholder, and the border. The caller has turned
    /// lighting and depth writes off, and blending on.
    void DrawImage(const Layout& layout, const CLitDrawLineStyle& border) const;
    /// The same as vector output; the matrix leads from the rectangle's coordinates to those of the
    /// writer, or of the output's projector. Widths are multiplied by the output's factor.
    void WriteImage(const Layout& layout, const CLitDrawLineStyle& border,
                    const LitVectorExport& output, const sglMatrixf& matrix) const;

    LitVectorShape m_nShape = LIT_VECTOR_RECTANGLE;
    bool m_bBackground = true;
    std::uint8_t m_nBackgroundOpacity = 255;
    CLitColor m_backgroundColor{255, 255, 255};
    /// The share of the rectangle that the drawing fills, in percent.
    float m_fZoom = DEFAULT_ZOOM;
    /// Multiplies the widths of the drawing's lines.
    float m_fLineScale = 1;

private:
    CLitColor GetFillColor(float opacity) const;
    void DrawBackground(const QPolygonF& outline, float opacity, bool smooth) const;
    void DrawGroup(const Layout& layout, bool smooth) const;
    void DrawPlaceholder(const Layout& layout) const;

    QString m_filePath;
    LitRef<CLitVectorGroup> m_group;
    QRectF m_imageBox{0, 0, 100, 100};
    QSizeF m_drawingSize;
};
