#pragma once

#include "sgl/sglVec.h"

#include <vector>

/// A closed ring of points; the last one connects to the first.
using LitContour = std::vector<sglVec3f>;

/// Which regions of overlapping contours are inside.
enum class LitFillRule {
    /// Even-odd rule: a contour within another is a hole.
    LIT_ODD,
    /// Non-zero winding rule: a hole runs in the opposite direction.
    LIT_NON_ZERO
};

/// Triangles, three points each, that fill a planar polygon with holes and self-intersections.
/// Needs no GL context; callers keep the result for as long as the outline stays the same. Contours
/// with a coordinate that is not finite are skipped.
std::vector<sglVec3f> TessellateContours(const std::vector<LitContour>& contours,
                                         LitFillRule rule = LitFillRule::LIT_ODD);

/// Draws the result of TessellateContours in the current GL state.
void DrawFilledContours(const std::vector<sglVec3f>& triangles);

/// What was drawn last, for contours that rarely change between frames.
struct LitFilledPolygon {
    std::vector<LitContour> m_contours;
    std::vector<sglVec3f> m_triangles;
};
/// Tessellates only contours that differ from the last ones.
void DrawFilledPolygon(const std::vector<LitContour>& contours, LitFilledPolygon& last);
