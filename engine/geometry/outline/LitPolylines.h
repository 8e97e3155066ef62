#pragma once

#include "sgl/base/sglRef.h"
#include "sgl/sglVec.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

class sglLineStripSet;

/// Polylines whose points follow each other in one array. A closed one ends with its first point.
struct LitPolylines {
    std::vector<sglVec3f> m_points;
    /// Number of points of each polyline.
    std::vector<std::uint32_t> m_lengths;

    /// Calls `visit` with the points of each polyline.
    template <class Visit>
    void ForEach(Visit visit) const {
        std::size_t first = 0;
        for (const std::uint32_t length : m_lengths) {
            visit(std::span(m_points).subspan(first, length));
            first += length;
        }
    }
};

/// Empty for a set without vertices or strip lengths.
LitPolylines ReadPolylines(const sglLineStripSet& set);
/// A set in one colour and without statelets.
sglRef<sglLineStripSet> MakeLineStripSet(const LitPolylines& polylines, const sglVec4f& color);

/// Straight pieces, each from one point to another. Those of a line follow each other.
using LitSegments = std::vector<std::array<sglVec3f, 2>>;
double GetLength(const LitSegments& segments);
/// Half the length is before this point, gaps left out. Empty without any length.
std::optional<sglVec3f> FindMiddle(const LitSegments& segments);

/// Drops the points that lie nearer than the tolerance to the one kept before, then those that
/// Douglas-Peucker finds within it. Both ends stay.
/// @{
std::vector<sglVec3f> SimplifyPolyline(float tolerance, std::span<const sglVec3f> points);
LitPolylines SimplifyPolylines(float tolerance, const LitPolylines& polylines);
/// @}
