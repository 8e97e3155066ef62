#pragma once

#include "sgl/base/sglRef.h"

#include <vector>

class sglGeoSet;
class sglIndexedTriangleSet;
class sglIndexedTriangleStripSet;
class sglLineStripSet;
class sglMonoIndexedTriangleStripSet;
class sglPointSet;
class sglTriangleSet;

/// One set that holds what several sets of a class hold, one after the other. It looks like the
/// first of them: they should look alike. An attribute that one of them lacks is left out, but for
/// texture coordinates, which are 0 there. Null for fewer than two sets and for nothing to show;
/// null entries are skipped.
/// @{
sglRef<sglGeoSet> MergeGeoSets(const std::vector<const sglMonoIndexedTriangleStripSet*>& members);
sglRef<sglGeoSet> MergeGeoSets(const std::vector<const sglIndexedTriangleSet*>& members);
sglRef<sglGeoSet> MergeGeoSets(const std::vector<const sglIndexedTriangleStripSet*>& members);
sglRef<sglGeoSet> MergeGeoSets(const std::vector<const sglTriangleSet*>& members);
sglRef<sglGeoSet> MergeGeoSets(const std::vector<const sglLineStripSet*>& members);
sglRef<sglGeoSet> MergeGeoSets(const std::vector<const sglPointSet*>& members);
/// @}
