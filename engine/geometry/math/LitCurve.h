#pragma once

#include <numbers>
#include <vector>

#include "engine/geometry/math/LitBBox.h"
#include "engine/geometry/math/LitFrame.h"
#include "Fennix/object/LitRef.h"

class CLitAxis;

/// A small curve that a frame places, drawn in the current colour.
class CLitCurve : public CLitObject {
public:
    const CLitFrame& GetFrame() const { return *m_frFrame; }
    CLitFrame& GetFrame() { return *m_frFrame; }

    CLitCurve* Clone() const override = 0;

    /// With `full` an arc shows its whole circle and its axis.
    void Render(bool full) const;
    /// That of an arc, one radius to each side; a line has none.
    void RenderAxis() const;
    CLitBBox GetBound() const;
    /// Of the curve to a ray, both where the frame stands.
    sglVec3f FindNearestPoint(const CLitAxis& ray) const;
    /// Of the curve, as seen along a ray.
    sglVec3f FindForemostPoint(const CLitAxis& ray) const;

protected:
    virtual void DrawLocal(bool full) const = 0;
    virtual void DrawAxis() const {}
    /// In the frame.
    virtual std::vector<sglVec3f> ListCorners() const = 0;
    virtual CLitBBox GetLocalBound() const = 0;

private:
    LitValue<CLitFrame> m_frFrame;
};

/// Arc around the frame's z axis, from its x axis towards its y axis. A full circle when new.
class CLitArc : public CLitCurve {
public:
    CLitArc* Clone() const override { return new CLitArc(*this); }
    std::size_t GetObjectSize() const override { return sizeof(*this); }

    double GetRadius() const { return m_dRadius; }
    void SetRadius(double radius) { m_dRadius = radius; }
    double GetAngle() const { return m_dAngle; }
    /// In radians. True for the angle of a circle, which makes the arc full; no other angle makes
    /// it anything less.
    bool SetAngle(double angle);
    bool IsFull() const { return m_bFull; }
    void SetFull();
    /// Around all that the arc passes once it is placed so.
    CLitBBox GetExtent(const sglMatrixf& place) const;

protected:
    void DrawLocal(bool full) const override;
    void DrawAxis() const override;
    std::vector<sglVec3f> ListCorners() const override { return ListCorners(m_dAngle); }
    CLitBBox GetLocalBound() const override;

private:
    std::vector<sglVec3f> ListCorners(double sweep) const;

    bool m_bFull = true;
    double m_dRadius = 0;
    double m_dAngle = std::numbers::pi_v<float> * 2;
};

/// Segment of the frame's x axis from its origin; what other objects hide of it is drawn dashed.
class CLitLine : public CLitCurve {
public:
    CLitLine* Clone() const override { return new CLitLine(*this); }
    std::size_t GetObjectSize() const override { return sizeof(*this); }

    double GetLength() const { return m_dLength; }
    void SetLength(double length) { m_dLength = length; }

protected:
    void DrawLocal(bool full) const override;
    std::vector<sglVec3f> ListCorners() const override { return {{}, {float(m_dLength), 0, 0}}; }
    CLitBBox GetLocalBound() const override;

private:
    double m_dLength = 0;
};
