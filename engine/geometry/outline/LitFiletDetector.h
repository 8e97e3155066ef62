#pragma once

#include "sgl/base/sglRef.h"

class sglGeoSet;
class sglLineStripSet;

/// A rounded edge meets its neighbours without a crease, so that outlines miss it. This finds the
/// line along its middle.
class CLitFiletDetector {
public:
    /// The set is one connected face with a normal a vertex. Null unless it is a piece of a
    /// cylinder or of a torus that turns by 135 degrees at most; faces of more than 1500 vertices
    /// aren't examined.
    static sglRef<sglLineStripSet> FindFiletLine(sglGeoSet& set);
};
