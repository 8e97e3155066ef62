#pragma once

#include <QPoint>

#include <optional>
#include <vector>

class CLitRasterSurfaceBase;

/// The pixel corners around a region, one step apart and counter-clockwise as the raster is drawn
/// with row 0 at the top. Corner (x, y) is the upper left one of pixel (x, y).
using LitRegionBoundary = std::vector<QPoint>;

/// The outer boundaries of the 4-connected regions of an 8-bit raster, of all labels below
/// `labelCount`. Each region comes after the one that holds it, which is the region to the left of
/// its leftmost pixel; so painted in order, they cover each other's holes. Nothing when the user
/// presses Escape.
std::optional<std::vector<LitRegionBoundary>> TraceRegions(const CLitRasterSurfaceBase& labels,
                                                           int labelCount);
