#pragma once

#include "engine/measurements/base/LitDrawQuotation.h"
#include "engine/measurements/base/LitQuotation.h"

/// An angle at the origin, whose first arm is the x axis.
class CLitDrawQuotationAngle : public CLitDrawQuotation {
public:
    /// Documents that don't tell may have any points.
    CLitDrawQuotationAngle() { m_bBetweenCorners = false; }

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawQuotationAngle); }
    CLitDrawQuotationAngle* Clone() const override { return CloneLabel(*this); }
    void CopyFrom(const CLitModifiable& source) override;

    LitAngle GetAngle() const { return {{}, {m_fRadius, 0, 0}, m_vEndPoint}; }
    void Paint(LitMeasurePainter& painter) const override;
    QString FormatValue(const CLitUnitManager& units) const override;
    bool IsAngle() const override { return true; }

    /// The length of the first arm.
    float m_fRadius = 0;
    /// On the second arm.
    sglVec3f m_vEndPoint;
};

/// The angle at anchor 0 between the arms to anchors 1 and 2.
class CLitQuotationAngle : public CLitQuotation {
public:
    using Drawable = CLitDrawQuotationAngle;
    using CLitQuotation::CLitQuotation;

    CLitQuotationAngle* Clone() const override { return CloneMeasurement(*this); }

protected:
    const Table& GetMeasureProperties() const override;
    LitAnchored GetAnchorKind() const override { return LitAnchored::ARC; }
    void FollowAnchors() override;
};
