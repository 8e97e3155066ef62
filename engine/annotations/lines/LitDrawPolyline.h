#pragma once

#include "engine/annotations/lines/LitDrawLineStyle.h"
#include "engine/annotations/lines/LitLineEnd.h"
#include "engine/annotations/lines/LitMotifs.h"
#include "engine/geometry/mesh/LitFilledPolygon.h"
#include "engine/scene/drawn/LitDrawComponent.h"

class CLitActor;
class CLitAxis;

/// Everything that a polyline shows, beside its line style.
struct LitPolylineData {
    /// In the drawable's coordinates. Whoever changes them afterwards uses SetPoints.
    std::vector<sglVec3f> m_vPoints;
    /// Points of each strip; with fewer than two counts all points form one strip.
    std::vector<std::int32_t> m_vStripCounts;
    std::uint8_t m_nOpacity = 255;
    /// Drawn without depth test; there is no back line then.
    bool m_bAlwaysInFront = true;
    /// What geometry hides is drawn with the back-line stroke.
    bool m_bBackLine = false;
    LitMotifs m_motifs, m_backMotifs;
    /// A curve through the points instead of straight segments.
    bool m_bSmooth = false;
    bool m_bClose = false;
    /// Filling closes the strips and flattens them into one plane.
    bool m_bFill = false;
    CLitColor m_fillColor{0, 0, 255, 255};
    /// Table patterns grow with the paper.
    bool m_bPresetInPaper = true;
    /// A GL stipple that replaces that of the strokes, unless it is solid.
    std::uint16_t m_nGLPattern = 0xFFFF;
    std::int32_t m_nGLPatternFactor = 1;
    /// With Alt held, the highlight shows how dragging the segment under the mouse would split the
    /// line.
    bool m_bTrackSegment = false;
};

/// Strips of points in space, stroked with a line style; optionally smoothed, closed and filled,
/// with line ends, motifs and a back line.
class CLitDrawPolyline : public CLitDrawComponent, public LitPolylineData {
public:
    using Strips = std::vector<std::vector<sglVec3f>>;

    /// Shares the style; without one it has a thin default style of its own.
    explicit CLitDrawPolyline(const LitRef<CLitDrawLineStyle>& style = nullptr,
                              CLitActor* owner = nullptr);

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawPolyline); }
    std::size_t GetMemoryUsage() const override;
    CLitDrawPolyline* Clone() const override;
    /// The copy has a style of its own and no owner.
    void CopyFrom(const CLitModifiable& source) override;
    void GetModifiers(CLitModifierList& list, bool all) override;

    /// Points
    /// @{
    void SetPoints(std::vector<sglVec3f> points);
    void AddPointVec(const sglVec3f& point);
    void AddPoint(float x, float y, float z) { AddPointVec({x, y, z}); }
    void AddPoint2D(float x, float y) { AddPointVec({x, y, 0}); }
    void AddStripCount(std::int32_t count) { m_vStripCounts.push_back(count); }
    /// Appends the points as a strip of their own.
    void AddStrip(std::span<const sglVec3f> points);
    /// The points strip by strip; counts that go beyond the points are cut.
    std::vector<std::span<const sglVec3f>> SplitStrips() const;
    /// The strips as they are drawn. Closed ones don't repeat their first point.
    Strips BuildStrips() const;
    bool IsClosed() const { return m_bClose || m_bFill; }
    /// Of the plane in which a strip is filled: that of its first points that aren't in line. Null
    /// if there is none.
    static sglVec3f FindNormal(std::span<const sglVec3f> strip);
    /// @}

    /// XML: the children "points" and "indices"
    /// @{
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
    void ReadXml(const platform::XmlElement& element) override;
    void WriteIndices(const platform::XmlElement& element) const;
    /// Counts that don't fit the points are dropped.
    void ReadIndices(const platform::XmlElement& element);
    /// @}

    void computeBound() override;
    void drawImpl(const sglTexCoordList& texCoords) override;
    void Vectorize(Segments& segments, const CLitFrame& frame, CLitDC* dc) override {
        VectorizeStrips(segments, frame, dc, 0);
    }
    /// Each strip under its own key, counted from `firstKey`, in the camera's coordinates.
    void VectorizeStrips(Segments& segments, const CLitFrame& frame, const CLitDC* dc,
                         std::int32_t firstKey) const;

    /// The frames of the line ends; there must be two points.
    /// @{
    CLitFrame GetStartFrame() const;
    CLitFrame GetEndFrame() const;
    /// @}
    /// The motifs of the line or the back line along the strips that BuildStrips has made.
    std::vector<LitMotifs::Placed> PlaceMotifs(bool back, const Strips& strips,
                                               const LitMotifs::View& view) const;
    /// Their look, without a shape.
    LitLineEnd GetMotifLook(bool back, float opacity) const;

    /// Dragging a segment: it moves with all points on one side, and its other end slides along the
    /// neighbouring segment
    /// @{
    struct Split {
        /// From this point to the next.
        std::size_t m_nSegment;
        /// The points up to the segment's end move; else those from its start on.
        bool m_bAfter;
    };
    /// At the segment nearest to a ray in the drawable's coordinates; empty without segments.
    std::optional<Split> FindSplit(const CLitAxis& ray) const;
    /// Where a segment comes nearest to a ray: 0 at its start, 1 at its end.
    static float FindNearest(const CLitAxis& ray, const sglVec3f& start, const sglVec3f& end);
    /// Shown instead of the split under the mouse while a drag lasts.
    std::optional<Split> m_draggedSplit;
    /// @}

    /// Never null.
    LitRef<CLitDrawLineStyle> m_pLineStyle;
    /// Not owned; may be null.
    CLitActor* m_pOwner = nullptr;

private:
    class Painter;

    mutable LitFilledPolygon m_filled;
};

/// The first drawable of the actor when it is a polyline, else null.
CLitDrawPolyline* GetPolylineDrawable(const CLitActor& actor);
