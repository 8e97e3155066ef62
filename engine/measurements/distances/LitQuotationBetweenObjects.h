#pragma once

#include "engine/measurements/distances/LitQuotationBetween.h"

/// What an object of a CLitQuotationBetweenObjects is. Its frame is that of its anchor.
struct CLitDrawGeneric {
    enum Type : std::int32_t {
        /// From the origin along the x axis.
        LIT_GENERIC_EDGE = 0,
        /// Around the z axis.
        LIT_GENERIC_CIRCLE = 1,
        LIT_GENERIC_POINT = 2,
        /// The z axis is its normal.
        LIT_GENERIC_PLANE = 3
    };

    bool HasAxis() const { return m_nType == LIT_GENERIC_EDGE || m_nType == LIT_GENERIC_CIRCLE; }
    /// Where a dimension ends: the middle of an edge, else the origin.
    sglVec3f GetCharacteristicPoint(const CLitFrame& frame) const;
    void Paint(LitMeasurePainter& painter, const CLitFrame& frame) const;

    void WriteXml(const platform::XmlElement& element) const;
    /// False when the type, or the size of a curve, is missing; what was read before stays.
    bool ReadXml(const platform::XmlElement& element);

    /// Type; documents may hold other numbers, which measure nothing.
    std::int32_t m_nType = LIT_GENERIC_POINT;
    /// At most one of the two: the length of an edge, the radius of a circle. In the coordinates of
    /// the anchor.
    std::optional<float> m_length, m_radius;
    /// From there to the world.
    float m_fScale = 1;
};

class CLitDrawQuotationBetweenObjects : public CLitDrawQuotationBetween {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitDrawQuotationBetweenObjects); }
    CLitDrawQuotationBetweenObjects* Clone() const override { return CloneLabel(*this); }
    void CopyFrom(const CLitModifiable& source) override;

    /// On the first characteristic point, with x towards the second.
    CLitFrame ChooseFrame(const Frames& world) const override;
    LitAnchored GetKind(std::size_t feature) const override;
    void Paint(LitMeasurePainter& painter) const override;
    /// Measured between the endless lines, axes and planes that carry the objects: the drawn
    /// dimension may be longer.
    QString FormatValue(const CLitUnitManager& units) const override;
    /// Of two planes that aren't parallel.
    bool IsAngle() const override;
    /// Between the characteristic points.
    float GetDistance() const { return Join(m_frames).GetLength(); }

    std::array<CLitDrawGeneric, 2> m_generics;

private:
    LitSpan Join(const Frames& frames) const;
    LitAngle GetPlaneAngle() const { return {{}, -m_frames[0].GetZAxis(), m_frames[1].GetZAxis()}; }
    QString FormatFromPlane(const CLitUnitManager& units, std::size_t plane) const;
};

/// The least distance of two edges, circles, points or planes; where they meet, the point or the
/// angle. Only documents make one. Its label stays in the middle of the dimension.
class CLitQuotationBetweenObjects : public CLitQuotationBetween {
public:
    using Drawable = CLitDrawQuotationBetweenObjects;
    using CLitQuotationBetween::CLitQuotationBetween;

    CLitQuotationBetweenObjects* Clone() const override { return CloneMeasurement(*this); }
    platform::XmlElement WriteXml(const platform::XmlElement& parent,
                                  CLitSaveContext* context) override;

protected:
    const Table& GetMeasureProperties() const override;
    void FollowAnchors() override;
};
