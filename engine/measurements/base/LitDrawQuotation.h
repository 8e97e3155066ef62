#pragma once

#include "engine/annotations/labels/LitDrawText.h"
#include "engine/geometry/measure/LitMeasure.h"

#include <vector>

class CLitUnitManager;
class LitMeasurePainter;
struct FramedComponent;

/// Base of the drawables that show a value together with the geometry that it was taken from. A
/// kind holds that geometry, in its actor's coordinates, and says what it looks like in Paint.
/// Whoever changes the geometry calls UpdateFromAnchors of the actor afterwards.
class CLitDrawQuotation : public CLitDrawText {
public:
    CLitDrawQuotation* Clone() const override = 0;
    void CopyFrom(const CLitModifiable& source) override;

    /// Everything but the label and its leader.
    virtual void Paint(LitMeasurePainter& painter) const = 0;
    /// The measured value as text, in the document's units.
    virtual QString FormatValue(const CLitUnitManager& units) const = 0;
    /// Otherwise the value is a length.
    virtual bool IsAngle() const { return false; }
    /// Where the label's leader goes; empty while the label is centred on a dimension instead.
    virtual std::optional<sglVec3f> GetLeaderTarget() const { return {}; }

    /// Points of the measured edge, for a kind that is anchored to one; else the anchors have them.
    virtual std::vector<sglVec3f> GetEdgePoints() const { return {}; }

    /// The box around the shapes, for a label whose lower left corner lies at the point.
    CLitBBox GetExtent(const sglVec3f& labelCorner) const;
    /// The measured points of the dimension line; empty while there is none.
    std::optional<LitSpan> GetSpan() const;
    /// Of the dimension line or the arc, as it lies beside the label; empty without one.
    std::optional<sglVec3f> FindMiddleForLabel() const;
    /// For vector output: the shapes, and a label that is centred among them.
    virtual void AppendComponents(std::vector<FramedComponent>& list, const CLitViewport* viewport);

    sglVec3f GetMainPoint() const override { return GetLeaderTarget().value_or(sglVec3f()); }
    bool IsCentered() const override { return !GetLeaderTarget(); }
    std::optional<LitLabelLayout> ComputeLayout(const LitLabelView& view) override;
    /// Otherwise dimension lines and leaders have the stroke of the label's outline.
    virtual bool HasOwnStroke() const { return m_bShowAttachLine; }
    LitValue<CLitDrawLineStyle> GetLineStyle() const override;
    void computeBound() override;

    /// How much larger the measured edge is than when its size was taken. Empty when it was a
    /// circle and has become an ellipse.
    std::optional<float> m_scale = 1;
    /// Measured was an edge of a part, which can have another place or size when the part changes;
    /// not points of a cut, nor what somebody has typed. Of points and faces,
    /// CLitQuotation::m_radii tells more.
    bool m_bBetweenCorners = true;

protected:
    void DrawLeaders(const LitLabelView& view, const LitLabelLayout& layout) override;
    /// Of an edge that was so long when its size was taken; "Not measurable" without a scale.
    QString FormatScaled(const CLitUnitManager& units, float length) const;
    /// The world coordinates of a point of the drawable, between blanks and without a unit.
    QString FormatPlace(const CLitUnitManager& units, const sglVec3f& point) const;
};

/// The body of a drawable's Clone.
template <class Drawable>
Drawable* CloneLabel(const Drawable& source) {
    auto* const copy = new Drawable;
    copy->CopyFrom(source);
    return copy;
}

/// As the document holds lengths; without one, in millimetres.
float FromMillimetres(const CLitVornic* core, float length);

/// With the name of the document's unit.
/// @{
QString FormatLength(const CLitUnitManager& units, double length);
QString FormatMeasure(const CLitUnitManager& units, const LitSpanOrAngle& measure);
/// @}

/// A centred label with a text of its own, whatever its owner shows, and optionally its dimension
/// line: one of several that an actor draws, or the label of a dimension in vector output.
class CLitDrawDimension final : public CLitDrawQuotation {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitDrawDimension); }
    CLitDrawDimension* Clone() const override { return CloneLabel(*this); }
    void CopyFrom(const CLitModifiable& source) override;

    void Paint(LitMeasurePainter& painter) const override;
    QString FormatValue(const CLitUnitManager&) const override { return m_shown; }
    QString GetDisplayedText() const override { return m_shown; }

    /// Everything that a plain label copies of another.
    void TakeLook(const CLitDrawText& source);

    QString m_shown;
    /// The measured points, and the ends of the line.
    struct Line {
        LitSpan m_feet, m_ends;
        /// A dotted line joins the measured points.
        bool m_bDottedBase;
    };
    std::optional<Line> m_line;
};
