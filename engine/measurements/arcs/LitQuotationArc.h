#pragma once

#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/measurements/base/LitDrawQuotation.h"
#include "engine/measurements/base/LitQuotation.h"

/// An arc in red that begins at the origin; the label's leader goes to its middle point. Points on
/// a line draw nothing.
class CLitDrawQuotationArc : public CLitDrawQuotation {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitDrawQuotationArc); }
    CLitDrawQuotationArc* Clone() const override { return CloneLabel(*this); }
    void CopyFrom(const CLitModifiable& source) override;

    /// In the world, as it was when the arc was measured.
    const LitArcPoints& GetAttachPoints() const { return m_vAttach; }
    /// The label keeps its place beside the middle point.
    void SetAttachPoints(const LitArcPoints& points);
    const std::optional<LitMeasuredArc>& GetArc() const { return m_arc; }

    bool HasOwnStroke() const override { return true; }
    void Paint(LitMeasurePainter& painter) const override;
    QString FormatValue(const CLitUnitManager& units) const override;
    std::optional<sglVec3f> GetLeaderTarget() const override;
    std::vector<sglVec3f> GetEdgePoints() const override;
    std::optional<LitLabelLayout> ComputeLayout(const LitLabelView& view) override;

    /// As it was when the arc was measured; it doesn't follow the points by itself.
    float m_fLength = 0;

private:
    LitArcPoints m_vAttach{};
    std::optional<LitMeasuredArc> m_arc;
};

/// The length of an arc through three points, or of a whole circle. Anchor 0 has the arc's frame,
/// so that the arc turns with its part.
class CLitQuotationArc : public CLitQuotation, public LitIChangesInPart {
public:
    using Drawable = CLitDrawQuotationArc;
    using CLitQuotation::CLitQuotation;

    CLitQuotationArc* Clone() const override { return CloneMeasurement(*this); }

    /// Puts the actor on the arc through the points, and shows its length. False, with nothing
    /// changed, for points on a line.
    bool FitArc(const LitArcPoints& points);
    /// The actor moves with the arc; the length stays.
    void SetArcPoint(LitArcPoint which, const sglVec3f& point);
    /// Measures the other arc between start and end instead.
    void SetComplementary();

    /// Labels stay where they are when the other arc is measured, in each view and at each time.
    /// @{
    bool IsChangedInPart(const CLitProperty& value) const override;
    LitRef<CLitProperty> MakeChanged(const CLitProperty& kept, const CLitProperty& former,
                                     const CLitProperty& value) const override;
    /// @}

    bool CanSnap() const override { return false; }
    void GetModifiers(CLitModifierList& list, bool all) override;
    void OnSceneEntered() override;

protected:
    const Table& GetMeasureProperties() const override;
    LitAnchored GetAnchorKind() const override { return LitAnchored::ARC; }
    void FollowAnchors() override;
    /// The middle point.
    sglVec3f GetPositionOrigin() const override;

private:
    void SetPoints(const LitArcPoints& points);
    /// Some documents have an anchor that only tells where the arc begins, or that still has the
    /// frame of the complement.
    void CompleteAnchor();
    bool IsNear(const CLitFrame& frame, const CLitFrame& arc) const;
    bool HasComplement() const;

    bool m_bChangesArc = false;
};
