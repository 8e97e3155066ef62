#pragma once

#include "sgl/geosets/sglGeoSet.h"

/// An empty set of the class that a number of sglGeoKind stands for; null for other numbers.
sglRef<sglGeoSet> MakeGeoSet(int kind);

/// The index arrays of a set, whatever its class. Those that it doesn't have aren't usable.
struct LitGeoSetIndices {
    LitGeoSetIndices() = default;
    explicit LitGeoSetIndices(const sglGeoSet& set);

    /// What isn't usable, or has no place in the set's class, is left out.
    void GiveTo(sglGeoSet& set) const;

    /// Of strips and polygons.
    sglIndexPtr m_lengths;
    sglIndexPtr m_vertices;
    sglIndexPtr m_normals;
    sglIndexPtr m_colors;
    sglIndexPtr m_texCoords;
};
