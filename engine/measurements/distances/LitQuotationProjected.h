#pragma once

#include "engine/measurements/base/LitDrawQuotation.h"
#include "engine/measurements/base/LitQuotation.h"

/// A chain of dimensions between consecutive points, measured in the XY plane. Each has a label of
/// its own; the drawable's label only lends them its look.
class CLitDrawQuotationProjected : public CLitDrawQuotation {
public:
    /// A point, and the settings of the dimension that starts at it.
    struct Station {
        sglVec3f m_point;
        /// Of the dimension line, above the point.
        float m_fHeight = 0;
        /// Of the label, as a share of the way to the next point.
        float m_fPosition = 0;
        /// The part that the point lay on has gone: nobody knows where it is.
        bool m_bLost = false;
    };
    struct Dimension {
        /// The measured points; with y dropped while the chain is projected.
        LitSpan m_feet;
        /// The dimension line, which is level.
        LitSpan m_ends;
        sglVec3f m_label;
    };

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawQuotationProjected); }
    CLitDrawQuotationProjected* Clone() const override { return CloneLabel(*this); }
    void CopyFrom(const CLitModifiable& source) override;

    /// From that point to the next; empty when there is none, one is lost, or the next lies
    /// straight above.
    std::optional<Dimension> GetDimension(std::size_t index) const;
    /// The drawable of that dimension with its value; null when it is empty.
    CLitDrawDimension* UpdateDimension(std::size_t index);

    /// The lines along which the points are projected.
    void Paint(LitMeasurePainter& painter) const override;
    QString FormatValue(const CLitUnitManager&) const override { return {}; }
    void AppendComponents(std::vector<FramedComponent>& list,
                          const CLitViewport* viewport) override;
    void computeBound() override;

    std::vector<Station> m_stations;
    /// Only the distance along x is measured.
    bool m_bProjected = false;
    /// While picking: the one dimension that is drawn.
    std::optional<std::size_t> m_drawnDimension;

protected:
    void DrawContent(const LitLabelView& view) override;

private:
    // Kept from frame to frame for their glyphs.
    std::vector<LitRef<CLitDrawDimension>> m_dimensions;
};

/// A chain of distances in the plane of its own location. The first half of its anchors are the
/// points; each of the others holds the settings of one dimension: x the label's position, z the
/// height. The mouse drags a dimension along itself and up or down.
class CLitQuotationProjected : public CLitQuotation {
public:
    using Drawable = CLitDrawQuotationProjected;
    using CLitQuotation::CLitQuotation;

    /// "Projection.Axis"
    enum Axis : std::uint32_t { NO_AXIS, X_AXIS, Y_AXIS, Z_AXIS, USER_AXIS };

    std::size_t GetObjectSize() const override { return sizeof(CLitQuotationProjected); }
    CLitQuotationProjected* Clone() const override { return CloneMeasurement(*this); }

    Drawable* GetDrawable() const { return GetDrawableAs<Drawable>(); }
    std::uint32_t GetProjectionAxis() const;
    /// Turns the actor's x axis onto that of its parent's space.
    void SetProjectionAxis(std::uint32_t axis);
    /// Its anchors don't place it.
    void SetLocation(CLitPropLocation* property) override;
    bool MoveStoredValue(CLitProperty& value, const sglMatrixf& place) const override;
    bool IsPointAnchor(std::int32_t id) const override;
    void GetModifiers(CLitModifierList& list, bool all) override;

    /// The first dimension that is hit is the one that a press drags.
    double PickDepth(CLitDC* dc, const std::uint32_t* buffer, const CLitAxis* ray) override;
    bool OnMouseDown(CLitViewport* viewport, const QPoint& point) override;
    void OnMouseMove(CLitViewport* viewport, const QPoint& press, const QPoint& current) override;
    void OnMouseUp(CLitViewport* viewport, const QPoint& press, const QPoint& release,
                   CLitPropertyMap* changes) override;

protected:
    const Table& GetMeasureProperties() const override;
    void FollowAnchors() override;
    /// Dimensions between parts that are there still measure.
    void KeepStoredMeasure() override { FollowAnchors(); }

private:
    void DragDimension(const CLitViewport& viewport, const QPoint& press, const QPoint& current);

    std::optional<std::size_t> m_pickedSegment, m_draggedSegment;
};
