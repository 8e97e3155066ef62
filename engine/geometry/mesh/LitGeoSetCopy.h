#pragma once

#include "sgl/geosets/sglGeoSet.h"

/// A set of the same class with everything that the source has. They read the same arrays: what
/// changes a set gives it new ones. Null for what isn't geometry.
sglRef<sglGeoSet> CopyGeoSet(sglDrawable* drawable);
