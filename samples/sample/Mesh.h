#pragma once

#include "sgl/base/sglRef.h"
#include "sgl/sglMatrix.h"

#include <cstdint>
#include <numbers>
#include <vector>

inline constexpr float PI = std::numbers::pi_v<float>;

class sglGeoSet;

/// Triangles of a solid under construction, counter-clockwise seen from outside. Millimetres.
class Mesh {
public:
    std::uint32_t AddVertex(const sglVec3f& position);
    /// One without an area is left out.
    void AddTriangle(std::uint32_t a, std::uint32_t b, std::uint32_t c);
    /// Vertices in the order of a quadrilateral's corners.
    void AddQuad(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d);
    /// Another solid in its place; the two may touch, and the joint isn't seen.
    Mesh& Add(const Mesh& other, const sglMatrixf& place = sglIdentity<float>);

    /// With smooth normals, but for sharp edges.
    sglRef<sglGeoSet> MakeGeoSet() const;

private:
    std::vector<sglVec3f> m_positions;
    std::vector<std::uint32_t> m_indices;
};

/// About the z axis, in radians.
sglMatrixf TurnBy(float angle);

struct Point {
    float x = 0;
    float y = 0;
};
/// Closed, counter-clockwise.
using Outline = std::vector<Point>;

Outline MakeCircle(float radius, int corners, Point center = {});
Outline MakeRectangle(float width, float height, float cornerRadius, Point center = {});
/// Part of a ring, from one angle to another.
Outline MakeSector(float innerRadius, float outerRadius, float from, float to, int corners);
Outline Turned(Outline outline, float angle);

/// A prism between two heights; holes go through it.
Mesh Extrude(const Outline& outline, const std::vector<Outline>& holes, float bottom, float top);
/// The profile (radius, height), counter-clockwise, turned about the z axis.
Mesh Lathe(const std::vector<Point>& profile, int corners = 72);
/// A round wire along a closed, flat path.
Mesh Sweep(const std::vector<sglVec3f>& path, float radius, int corners = 12);
Mesh MakeBall(float radius, int corners = 24);
