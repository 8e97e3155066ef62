#pragma once

#include "engine/measurements/distances/LitQuotationBetween.h"

class CLitDrawQuotationBetweenLines : public CLitDrawQuotationBetween {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitDrawQuotationBetweenLines); }
    CLitDrawQuotationBetweenLines* Clone() const override { return CloneLabel(*this); }
    void CopyFrom(const CLitModifiable& source) override;

    LitAnchored GetKind(std::size_t) const override { return LitAnchored::LINE; }
    void Paint(LitMeasurePainter& painter) const override;
    QString FormatValue(const CLitUnitManager& units) const override;
    bool IsAngle() const override { return std::holds_alternative<LitAngle>(Measure()); }

    /// The angle that is measured where the lines meet: m_sector, or that in which the label lies.
    LitSector GetSector() const;
    std::optional<LitSector> m_sector;

private:
    LitSpanOrAngle Measure() const;
};

/// The distance of two lines; where they meet, the angle in which a person has put the label. It
/// stays the same when a layout, a view or the animation puts the label elsewhere.
class CLitQuotationBetweenLines : public CLitQuotationBetween {
public:
    using Drawable = CLitDrawQuotationBetweenLines;
    using CLitQuotationBetween::CLitQuotationBetween;

    CLitQuotationBetweenLines* Clone() const override { return CloneMeasurement(*this); }
    void OnLabelDragged() override;

protected:
    const Table& GetMeasureProperties() const override;
    void FollowAnchors() override;
};

class CLitDrawQuotationLinePoint : public CLitDrawQuotationBetween {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitDrawQuotationLinePoint); }
    CLitDrawQuotationLinePoint* Clone() const override { return CloneLabel(*this); }

    /// Anchor 0 replaces the frame at the next update; the length stays.
    void SetLine(const CLitLine& line);

    LitAnchored GetKind(std::size_t feature) const override {
        return feature == 0 ? LitAnchored::LINE : LitAnchored::AXIS;
    }
    void Paint(LitMeasurePainter& painter) const override;
    QString FormatValue(const CLitUnitManager& units) const override;
    /// The point, while it lies on the line.
    std::optional<sglVec3f> GetLeaderTarget() const override;

private:
    LitSpan Measure() const { return MeasureToAxis(GetAxis(0), GetOrigin(1)); }
};

/// The distance from the line of anchor 0 to anchor 1; the coordinates of a point on the line.
class CLitQuotationLinePoint : public CLitQuotationBetween {
public:
    using Drawable = CLitDrawQuotationLinePoint;
    using CLitQuotationBetween::CLitQuotationBetween;

    CLitQuotationLinePoint* Clone() const override { return CloneMeasurement(*this); }

protected:
    const Table& GetMeasureProperties() const override;
};
