#pragma once

#include "Fennix/object/LitObject.h"
#include "sgl/base/sglRef.h"
#include "sgl/sglVec.h"

#include <vector>

class sglMonoIndexedTriangleStripSet;

/// A smooth curve through space made of cubic pieces. Every third control point, from the first on,
/// lies on it; those between are the handles of their neighbours.
class CLitBezier : public CLitObject {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitBezier); }
    std::size_t GetMemoryUsage() const override { return m_points.capacity() * sizeof(sglVec3f); }
    CLitBezier* Clone() const override { return new CLitBezier(*this); }

    const std::vector<sglVec3f>& GetControlPoints() const { return m_points; }
    /// False, and nothing changed, unless there are 4, 7, 10 ... points.
    bool SetControlPoints(std::vector<sglVec3f> points);
    /// The curve that Tessellate made these points of; false for a number that it never makes.
    bool SetTessellation(const std::vector<sglVec3f>& points);
    /// Moves one point alone. False for an index that doesn't exist, as below.
    bool SetControlPoint(std::size_t index, const sglVec3f& point);
    /// Keeps the curve smooth: handles follow their point, and the opposite handle turns along.
    bool MoveControlPoint(std::size_t index, const sglVec3f& point);

    /// On the first piece, for a parameter from 0 to 1.
    sglVec3f GetPoint(float parameter) const { return GetPoint(0, parameter); }
    /// Appends 32 points for the first piece and 31 for each of the others.
    void Tessellate(std::vector<sglVec3f>& points) const;
    /// The curve as a tube of so many sides; null without points.
    sglRef<sglMonoIndexedTriangleStripSet> BuildTube(float radius, unsigned sides) const;

private:
    sglVec3f GetPoint(std::size_t piece, float parameter) const;

    std::vector<sglVec3f> m_points;
};
