#pragma once

#include "engine/measurements/distances/LitQuotationBetween.h"

/// The first feature is a plane. The actor sits on its origin, with x towards the second feature.
class CLitDrawQuotationFromPlane : public CLitDrawQuotationBetween {
public:
    LitAnchored GetKind(std::size_t) const override { return LitAnchored::PLANE; }
    CLitFrame ChooseFrame(const Frames& world) const override {
        return LitSpan{world[0].GetOrigin(), world[1].GetOrigin()}.GetFrame();
    }

protected:
    /// The dimension, and the rectangle through both origins: dotted in that colour across the gap,
    /// orange along the plane.
    void PaintGap(LitMeasurePainter& painter, const LitSpan& span,
                  const std::array<std::uint8_t, 3>& color) const;
};

class CLitDrawQuotationBetweenPlanes : public CLitDrawQuotationFromPlane {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitDrawQuotationBetweenPlanes); }
    CLitDrawQuotationBetweenPlanes* Clone() const override { return CloneLabel(*this); }

    LitSpanOrAngle Measure() const { return MeasureBetweenPlanes(m_frames[0], m_frames[1]); }
    bool IsAngle() const override { return std::holds_alternative<LitAngle>(Measure()); }
    void Paint(LitMeasurePainter& painter) const override;
    QString FormatValue(const CLitUnitManager& units) const override;
};

/// The distance of parallel planes, else their angle. The anchors' z axes are the normals.
class CLitQuotationBetweenPlanes : public CLitQuotationBetween {
public:
    using Drawable = CLitDrawQuotationBetweenPlanes;
    using CLitQuotationBetween::CLitQuotationBetween;

    CLitQuotationBetweenPlanes* Clone() const override { return CloneMeasurement(*this); }

protected:
    const Table& GetMeasureProperties() const override;
};

class CLitDrawQuotationPlanePoint : public CLitDrawQuotationFromPlane {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitDrawQuotationPlanePoint); }
    CLitDrawQuotationPlanePoint* Clone() const override { return CloneLabel(*this); }

    LitAnchored GetKind(std::size_t feature) const override {
        return feature == 0 ? LitAnchored::PLANE : LitAnchored::AXIS;
    }
    LitSpan Measure() const { return MeasureToPlane(m_frames[0], GetOrigin(1)); }
    void Paint(LitMeasurePainter& painter) const override;
    QString FormatValue(const CLitUnitManager& units) const override;
};

/// The distance from the plane of anchor 0 to anchor 1.
class CLitQuotationPlanePoint : public CLitQuotationBetween {
public:
    using Drawable = CLitDrawQuotationPlanePoint;
    using CLitQuotationBetween::CLitQuotationBetween;

    std::size_t GetObjectSize() const override { return sizeof(CLitQuotationPlanePoint); }
    CLitQuotationPlanePoint* Clone() const override { return CloneMeasurement(*this); }
    void CopyFrom(const CLitModifiable& source) override;

    /// Not 0 in documents of former versions if the point was put on a face parallel to the plane.
    /// CLitQuotation::m_radii tells of all faces.
    sglVec3f m_vFace;

protected:
    const Table& GetMeasureProperties() const override;
};

/// A label that also marks a plane, as tools show it over the face under the pointer.
class CLitDrawPlaneAndNormal : public CLitDrawText {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitDrawPlaneAndNormal); }
    CLitDrawPlaneAndNormal* Clone() const override { return CloneLabel(*this); }
    void CopyFrom(const CLitModifiable& source) override;

    /// In the drawable's coordinates; its z axis is the normal.
    CLitFrame m_frPlane;

protected:
    void DrawLeaders(const LitLabelView& view, const LitLabelLayout& layout) override;
};
