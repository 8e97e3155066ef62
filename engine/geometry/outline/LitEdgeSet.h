#pragma once

#include "engine/geometry/outline/LitPolylines.h"

#include <utility>

/// Edges without a direction, as pairs of indices into an array of points.
using LitEdgeSet = std::vector<std::pair<std::uint32_t, std::uint32_t>>;

/// Gives the points that lie within the tolerance of each other one index. Afterwards the set is
/// sorted and holds each edge once, smaller index first, and none of length 0.
void WeldEdgeSet(std::span<const sglVec3f> points, LitEdgeSet& edges, double tolerance);

/// Joins welded edges into as long polylines as it can. Where more than two edges meet, a polyline
/// goes on to the lowest index and the other edges are left to later ones.
LitPolylines ChainEdgeSet(const LitEdgeSet& edges, std::span<const sglVec3f> points);
