#pragma once

#include "engine/measurements/base/LitDrawQuotation.h"
#include "engine/measurements/base/LitQuotation.h"

/// Base of the drawables that relate two features: lines, circles, planes or points.
class CLitDrawQuotationBetween : public CLitDrawQuotation {
public:
    /// Documents that don't tell may have features of a cut.
    CLitDrawQuotationBetween() { m_bBetweenCorners = false; }

    using Frames = std::array<CLitFrame, 2>;

    CLitDrawQuotationBetween* Clone() const override = 0;
    void CopyFrom(const CLitModifiable& source) override;

    /// The actor's frame for features that have these frames in the world: halfway between them,
    /// and turned like the first.
    virtual CLitFrame ChooseFrame(const Frames& world) const;
    virtual LitAnchored GetKind(std::size_t /*feature*/) const { return LitAnchored::AXIS; }

    /// Orthonormal, in the actor's coordinates.
    Frames m_frames;
    /// How long a line is drawn, or the radius of a circle, as it was when it was measured.
    std::array<float, 2> m_sizes{};
    /// How much larger the feature has become since; 0 for what is a circle no more.
    std::array<float, 2> m_scales{1, 1};
    float GetSize(std::size_t feature) const { return m_sizes[feature] * m_scales[feature]; }

protected:
    sglVec3f GetOrigin(std::size_t feature) const { return m_frames[feature].GetOrigin(); }
    CLitAxis GetAxis(std::size_t feature) const;
    /// A measured line in red, while "Text.ShowConstruction" is on.
    void PaintLine(LitMeasurePainter& painter, std::size_t feature) const;
    /// Dotted lines from the ends of the span to the origins of the features.
    void PaintGuides(LitMeasurePainter& painter, const LitSpan& span, float width = 2) const;
};

/// Base of the measurements between the features that anchors 0 and 1 stand for.
class CLitQuotationBetween : public CLitQuotation {
public:
    using CLitQuotation::CLitQuotation;

    /// The label slides along the dimension line, to where it is seen nearest to the point.
    sglVec3f GetTextPoint(const sglVec3f& point) const override;

protected:
    LitAnchored GetAnchorKind() const override;
    void FollowAnchors() override;

    /// The properties of a kind that keeps sizes and frames of its features, under these keys and
    /// one label.
    static Table MakeFeatureTable(std::initializer_list<QStringView> sizeKeys,
                                  std::initializer_list<QStringView> frameKeys, std::int32_t label);
};
