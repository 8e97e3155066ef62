#pragma once

#include "engine/vectorize/write/LitVectoStyles.h"

#include <QRectF>

#include <array>
#include <span>

class CLitHotSpot;
class CLitImage;
class CLitObject;
class CLitVectoEllipseArc;
class CLitVectorizeProperties;

/// From a producer's coordinates to those of the page.
struct CLitVectoTransform {
    sglVec3f m_origin{0, 0, 0};
    sglVec3f m_offset{0, 0, 0};
    float m_fScale = 1;
};

/// Where vector content goes, whatever the format. One writer serves one output: Begin, drawing,
/// End. Coordinates are millimetres from the upper left corner of the page, y downwards; z is
/// ignored. A null line style leaves the stroke to the enclosing groups.
class CLitVectoWriter {
public:
    using Contour = std::vector<sglVec3f>;
    using Curve = std::vector<sglVec2f>;

    virtual ~CLitVectoWriter() = default;

    /// Without settings, dashes keep their size and hot spots are written.
    virtual bool Begin(const QString& path, const QSizeF& pageSize,
                       const CLitVectorizeProperties* settings);
    /// False when the output couldn't be saved.
    virtual bool End() { return true; }
    virtual bool HasOutput() const { return false; }

    /// Lines
    /// @{
    virtual void WritePolyline(std::span<const sglVec3f> /*points*/, const CLitVectoLineStyle*) {}
    virtual void WritePolylines(const std::vector<Curve>& polylines,
                                const CLitVectoLineStyle* style);
    /// Each is a start point, then three points for every cubic Bezier segment.
    virtual void WriteCurves(const std::vector<Curve>& /*curves*/, const CLitVectoLineStyle*) {}
    virtual void WriteEllipseArc(const CLitVectoEllipseArc&, const CLitVectoLineStyle*) {}
    /// @}

    /// Closed shapes, without their first point repeated
    /// @{
    virtual void WritePolygon(std::span<const sglVec3f> /*points*/, const LitVectoPaint&) {}
    /// Filled by the even-odd rule.
    virtual void WriteContours(const std::vector<Contour>& /*contours*/, const LitVectoPaint&) {}
    /// @}

    virtual void WriteText(const LitVectoText&) {}
    /// The corners of the picture: bottom left, bottom right, top right, top left.
    virtual void WriteImage(const CLitImage*, const std::array<sglVec3f, 4>& /*corners*/) {}
    /// Upright, with its opacity.
    virtual void WriteMaskedImage(const CLitImage*, const QRectF& /*rect*/) {}
    /// Copies the filled regions of an SVG file, as opaque as their owner; `skipBackground` drops
    /// those of the background's colour.
    virtual void WriteBackground(const CLitObject* /*owner*/, const QString& /*path*/,
                                 const CLitColor& /*background*/, bool /*skipBackground*/) {}
    virtual void WriteHotSpot(const CLitHotSpot&) {}

    /// Groups nest and pair
    /// @{
    virtual void BeginGroup(const CLitVectoGroupInfo& group);
    virtual void EndGroup();
    /// Line style of the innermost group that has one.
    const CLitVectoLineStyle& GetCurrentLineStyle() const { return m_lineStyles.back(); }
    /// Null repeats the current one.
    void PushLineStyle(const CLitVectoLineStyle* style);
    void PopLineStyle();
    /// @}

    /// While set, it replaces the colours of lines, texts and fills; shapes with a border become
    /// white inside.
    /// @{
    const std::optional<CLitColor>& GetOverrideColor() const { return m_overrideColor; }
    void SetOverrideColor(const std::optional<CLitColor>& color) { m_overrideColor = color; }
    /// @}

    virtual sglVec3f TransformPoint(const sglVec3f& point) const;
    virtual sglVec3f TransformVector(const sglVec3f& vector) const;
    virtual float ScaleLength(float length) const { return length * m_transform.m_fScale; }

protected:
    CLitVectoTransform m_transform;
    QString m_path;
    QSizeF m_pageSize{210, 297};
    float m_fDashSize = 1;
    bool m_bHotSpots = true;

private:
    /// Never empty.
    std::vector<CLitVectoLineStyle> m_lineStyles{CLitVectoLineStyle()};
    std::optional<CLitColor> m_overrideColor;
};
