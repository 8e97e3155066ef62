#pragma once

#include "engine/annotations/arrows/LitDrawRLArrow.h"
#include "engine/geometry/math/LitAxis.h"

/// A straight arrow from the origin along X: a ribbon that turns about its axis to face the viewer.
class CLitDrawRLArrowLinear : public CLitDrawRLArrow {
public:
    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLitDrawRLArrowLinear* Clone() const override { return CloneAs<CLitDrawRLArrowLinear>(); }

    LitArrowShape BuildShape(const Sizes& sizes, const CLitFrame& eye) const override;
    void computeBound() override;
    /// Not in the selection pass while its handles show that it is selected.
    void drawImpl(const sglTexCoordList& texCoords) override;

    /// While an end is dragged: the line from the other end that it snaps to, in the drawable's
    /// coordinates.
    std::optional<CLitAxis> m_guideAxis;

protected:
    void DrawGuides(std::uint8_t alpha) const override;

private:
    /// Only then its handles are shown.
    bool IsSelectedAlone(const CLitViewport* viewport) const;
};

/// An L in the XY plane with its bend at the origin. It starts on the Y leg and ends on the X leg;
/// the heads lie beyond the legs' lengths.
class CLitDrawRLArrowCorner : public CLitDrawRLArrow {
public:
    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLitDrawRLArrowCorner* Clone() const override { return CloneAs<CLitDrawRLArrowCorner>(); }

    LitArrowShape BuildShape(const Sizes& sizes, const CLitFrame& eye) const override;
    void computeBound() override;
};

/// A band along an arc around Z, counter-clockwise from the X axis. Its "start" is where the sweep
/// ends, its "end" lies on the X axis.
class CLitDrawRLArrowCircular : public CLitDrawRLArrow {
public:
    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLitDrawRLArrowCircular* Clone() const override { return CloneAs<CLitDrawRLArrowCircular>(); }

    /// In degrees; up to one turn above 360 or below 0 is wrapped.
    void SetAngle(float degrees);
    float GetAngle() const { return m_fAngle; }
    /// Limited to what can be drawn.
    void SetStep(std::uint32_t steps);
    std::uint32_t GetStep() const { return m_nStep; }

    LitArrowShape BuildShape(const Sizes& sizes, const CLitFrame& eye) const override;
    void computeBound() override;

    /// While the body is dragged: the radius that it had, shown as a guide.
    std::optional<float> m_editRadius;

protected:
    float GetAbsoluteShare() const override { return m_bAutoSize ? 0.5f : 1.0f; }
    CLitColor GetHighlightColor(const CLitColor& highlight) const override { return highlight; }
    void DrawGuides(std::uint8_t alpha) const override;

private:
    /// The direction from the centre after that many steps of the sweep.
    sglVec3f GetRadial(std::uint32_t step) const;
};
