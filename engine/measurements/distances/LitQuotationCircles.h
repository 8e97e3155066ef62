#pragma once

#include "engine/measurements/distances/LitQuotationBetween.h"

class CLitDrawQuotationBetweenAxis : public CLitDrawQuotationBetween {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitDrawQuotationBetweenAxis); }
    CLitDrawQuotationBetweenAxis* Clone() const override { return CloneLabel(*this); }

    void Paint(LitMeasurePainter& painter) const override;
    QString FormatValue(const CLitUnitManager& units) const override;
    /// Where the axes meet, if they do.
    std::optional<sglVec3f> GetLeaderTarget() const override;

private:
    /// From the first axis to the second. Nearly parallel ones have another distance at each place:
    /// it is that at the centre of the first circle.
    LitSpan Measure() const;
};

class CLitDrawQuotationBetweenCentres : public CLitDrawQuotationBetween {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitDrawQuotationBetweenCentres); }
    CLitDrawQuotationBetweenCentres* Clone() const override { return CloneLabel(*this); }

    void Paint(LitMeasurePainter& painter) const override;
    QString FormatValue(const CLitUnitManager& units) const override;
};

/// Base of the measurements between two circles, each around the z axis of its anchor.
class CLitQuotationBetweenCircles : public CLitQuotationBetween {
public:
    using CLitQuotationBetween::CLitQuotationBetween;

protected:
    const Table& GetMeasureProperties() const override;
};

/// The distance of their axes; the coordinates of the point where these meet.
class CLitQuotationBetweenAxis : public CLitQuotationBetweenCircles {
public:
    using Drawable = CLitDrawQuotationBetweenAxis;
    using CLitQuotationBetweenCircles::CLitQuotationBetweenCircles;

    CLitQuotationBetweenAxis* Clone() const override { return CloneMeasurement(*this); }
};

/// The distance of their centres.
class CLitQuotationBetweenCentres : public CLitQuotationBetweenCircles {
public:
    using Drawable = CLitDrawQuotationBetweenCentres;
    using CLitQuotationBetweenCircles::CLitQuotationBetweenCircles;

    CLitQuotationBetweenCentres* Clone() const override { return CloneMeasurement(*this); }
};
