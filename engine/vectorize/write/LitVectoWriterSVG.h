#pragma once

#include "engine/vectorize/write/LitVectoWriter.h"
#include "platform/Xml.h"

class QImage;

/// Writes an SVG file. The document stays in memory until End; pictures go at once, as JPEG files,
/// into "ImagesFolder" beside it.
class CLitVectoWriterSVG : public CLitVectoWriter {
public:
    bool Begin(const QString& path, const QSizeF& pageSize,
               const CLitVectorizeProperties* settings) override;
    /// May run inside a paint: a failure is told from the event loop, and only once for a folder
    /// until a file has been saved again.
    bool End() override;
    bool HasOutput() const override { return true; }

    void WritePolyline(std::span<const sglVec3f> points, const CLitVectoLineStyle* style) override;
    void WritePolylines(const std::vector<Curve>& polylines,
                        const CLitVectoLineStyle* style) override;
    void WriteCurves(const std::vector<Curve>& curves, const CLitVectoLineStyle* style) override;
    void WriteEllipseArc(const CLitVectoEllipseArc& arc, const CLitVectoLineStyle* style) override;
    void WritePolygon(std::span<const sglVec3f> points, const LitVectoPaint& paint) override;
    void WriteContours(const std::vector<Contour>& contours, const LitVectoPaint& paint) override;
    void WriteText(const LitVectoText& text) override;
    void WriteImage(const CLitImage* image, const std::array<sglVec3f, 4>& corners) override;
    void WriteMaskedImage(const CLitImage* image, const QRectF& rect) override;
    void WriteBackground(const CLitObject* owner, const QString& path, const CLitColor& background,
                         bool skipBackground) override;
    void WriteHotSpot(const CLitHotSpot& hotSpot) override;
    void BeginGroup(const CLitVectoGroupInfo& group) override;
    void EndGroup() override;

private:
    /// Values of the attribute "style".
    /// @{
    QString BuildStrokeStyle(const CLitVectoLineStyle& style) const;
    QString BuildFillStrokeStyle(LitVectoPaint paint) const;
    /// @}
    /// "x,y" on the page.
    QString FormatPoint(const sglVec3f& point) const;
    QString BuildPolylineData(std::span<const sglVec3f> points) const;
    /// Of a transform that takes the unit vectors and the origin to these.
    QString FormatMatrix(const sglVec3f& xAxis, const sglVec3f& yAxis,
                         const sglVec3f& origin) const;
    platform::XmlElement AddStroked(const char* name, const CLitVectoLineStyle* style) const;
    void SetRect(const platform::XmlElement& element, const QRectF& rect) const;
    /// Returns the reference to the file, whether or not it could be written.
    QString WriteSidePicture(const QImage& picture, const QString& kind, int number) const;

    QString BuildScript() const;
    void AddToolTipGroup() const;

    platform::XmlDocument m_document;
    platform::XmlElement m_definitions;
    /// Receives the next element.
    platform::XmlElement m_group;
    /// Begins the names of the side files.
    QString m_documentId;
    int m_nImages = 0;
    int m_nHotSpots = 0;
};
