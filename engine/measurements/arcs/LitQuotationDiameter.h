#pragma once

#include "engine/measurements/base/LitDrawQuotation.h"
#include "engine/measurements/base/LitQuotation.h"

struct LitPropertyLook;

/// "Text.Attach.Type"
enum LitCircleAttachType : std::int32_t {
    /// A leader to the circle, and a line across it.
    LIT_CIRCLE_SIMPLE = 0,
    /// A dimension line beside the circle.
    LIT_CIRCLE_DOUBLE = 1
};

struct LitMeasuredCircle {
    /// LitCircleAttachType.
    std::int32_t m_nAttachType = LIT_CIRCLE_SIMPLE;
    /// As it was when it was measured.
    float m_fRadius = 0;
    /// How much of the circle the measured edge is, in radians from the x axis.
    float m_fSweep = 2 * std::numbers::pi_v<float>;
    bool m_bShowAxis = false;
};

/// A circle around the z axis, with its diameter or its radius.
class CLitDrawQuotationCircle : public CLitDrawQuotation, public LitMeasuredCircle {
public:
    CLitDrawQuotationCircle() { m_nAttachKind = LIT_ATTACH_MODEL; }

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawQuotationCircle); }
    void CopyFrom(const CLitModifiable& source) override;

    /// The value is so many radii.
    virtual float GetRadiusCount() const = 0;
    /// 0 for an ellipse.
    float GetRadius() const { return m_fRadius * m_scale.value_or(0); }
    bool IsSimple() const { return m_nAttachType != LIT_CIRCLE_DOUBLE; }

    void Paint(LitMeasurePainter& painter) const override;
    QString FormatValue(const CLitUnitManager& units) const override;
    std::optional<sglVec3f> GetLeaderTarget() const override;
    std::vector<sglVec3f> GetEdgePoints() const override;

private:
    /// In the circle's plane, from the centre towards the label.
    sglVec3f GetLabelDirection() const;
};

class CLitDrawQuotationDiameter : public CLitDrawQuotationCircle {
public:
    CLitDrawQuotationDiameter() { m_nAttachType = LIT_CIRCLE_DOUBLE; }

    CLitDrawQuotationDiameter* Clone() const override { return CloneLabel(*this); }
    float GetRadiusCount() const override { return 2; }
};

class CLitDrawQuotationRadius : public CLitDrawQuotationCircle {
public:
    CLitDrawQuotationRadius* Clone() const override { return CloneLabel(*this); }
    float GetRadiusCount() const override { return 1; }
    /// A leader always has its own stroke.
    bool HasOwnStroke() const override { return IsSimple() || m_bShowAttachLine; }
};

/// Base of the measurements of one circle. Anchor 0 is its centre and lies with its z axis along
/// the circle's; the size is a given value.
class CLitQuotationCircle : public CLitQuotation {
public:
    using CLitQuotation::CLitQuotation;

    void SetRadius(float radius);
    void SetLeaderExtremity(std::int32_t shape) override;
    /// The arrowheads have one key for each presentation.
    LitRef<CLitIModifier> MakeExtremityEndModifier() override;

protected:
    LitAnchored GetAnchorKind() const override { return LitAnchored::ARC; }
    void FollowAnchors() override;
    /// "Actor.Radius" holds the value that is shown, be it a diameter.
    static Table MakeCircleTable(const LitPropertyLook& valueLook);
};

class CLitQuotationDiameter : public CLitQuotationCircle {
public:
    using Drawable = CLitDrawQuotationDiameter;
    using CLitQuotationCircle::CLitQuotationCircle;

    CLitQuotationDiameter* Clone() const override { return CloneMeasurement(*this); }
    /// With the sign of a diameter as a character.
    LitRef<CLitPropString> GetStudioValue() const override;

protected:
    const Table& GetMeasureProperties() const override;
};

class CLitQuotationRadius : public CLitQuotationCircle {
public:
    using Drawable = CLitDrawQuotationRadius;
    using CLitQuotationCircle::CLitQuotationCircle;

    CLitQuotationRadius* Clone() const override { return CloneMeasurement(*this); }

protected:
    const Table& GetMeasureProperties() const override;
};
