#pragma once

#include "engine/measurements/base/LitDrawQuotation.h"
#include "engine/measurements/base/LitQuotation.h"

/// A dimension from the origin along the x axis.
class CLitDrawQuotationLinear : public CLitDrawQuotation {
public:
    CLitDrawQuotationLinear() { m_lineStyle = m_BorderStyle; }

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawQuotationLinear); }
    CLitDrawQuotationLinear* Clone() const override { return CloneLabel(*this); }
    void CopyFrom(const CLitModifiable& source) override;

    void Paint(LitMeasurePainter& painter) const override;
    QString FormatValue(const CLitUnitManager& units) const override;
    std::vector<sglVec3f> GetEdgePoints() const override { return {{}, {GetLength(), 0, 0}}; }
    float GetLength() const { return m_fLength * m_scale.value_or(0); }

    /// As it was when it was measured.
    float m_fLength = 0;
    /// What is measured is an edge, which "Text.ShowConstruction" shows in red.
    bool m_bConstructionLine = false;
};

/// The points may lie on different parts, so each anchor stands for its own.
class CLitDrawQuotationBetweenPoints : public CLitDrawQuotationLinear {
public:
    /// Documents that don't tell what it was measured between may have any points.
    CLitDrawQuotationBetweenPoints() { m_bBetweenCorners = false; }

    CLitDrawQuotationBetweenPoints* Clone() const override { return CloneLabel(*this); }
    void CopyFrom(const CLitModifiable& source) override;
    std::vector<sglVec3f> GetEdgePoints() const override { return {}; }

    /// Measured was an edge of the box around a part, or around all of its group or document.
    bool m_bOfBox = false;
};

/// A given length, laid from anchor 0 along the anchor's x axis.
class CLitQuotationLinear : public CLitQuotation {
public:
    using Drawable = CLitDrawQuotationLinear;
    using CLitQuotation::CLitQuotation;

    std::size_t GetObjectSize() const override { return sizeof(CLitQuotationLinear); }
    CLitQuotationLinear* Clone() const override { return CloneMeasurement(*this); }

    void SetLength(float length);
    /// The label slides along the dimension line.
    sglVec3f GetTextPoint(const sglVec3f& point) const override;

protected:
    const Table& GetMeasureProperties() const override;
    LitAnchored GetAnchorKind() const override { return LitAnchored::LINE; }
    void FollowAnchors() override;
};

/// The distance between anchors 0 and 1.
class CLitQuotationBetweenPoints : public CLitQuotationLinear {
public:
    using Drawable = CLitDrawQuotationBetweenPoints;
    using CLitQuotationLinear::CLitQuotationLinear;

    CLitQuotationBetweenPoints* Clone() const override { return CloneMeasurement(*this); }

protected:
    const Table& GetMeasureProperties() const override;
    void FollowAnchors() override;
};
