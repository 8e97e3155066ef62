#pragma once

#include "engine/storage/geometryfile/LitGeometryRecords.h"
#include "sgl/sglMatrix.h"

#include <cstdint>
#include <vector>

class CLitVertexWeldGrid;
class sglGeode;
class sglGeoSet;

/// How the arrays of all geodes are written.
struct LitEncoding {
    /// Of CLitVRKLoader.
    std::uint8_t quantisation = 98;
    bool withNormals = true;
    /// Moves the vertices in the world; null leaves them.
    const CLitVertexWeldGrid* grid = nullptr;
};

/// A geode to be written. It stays as it is meanwhile.
struct LitGeodeSource {
    const sglGeode* geode = nullptr;
    std::vector<const sglGeoSet*> sets;
    /// To the world, for the grid.
    sglMatrixf matrix;
};

/// About how long the record becomes.
std::size_t EstimateGeodeRecord(const LitGeodeSource& source);
/// Appends the geode's record. False, and nothing is appended, when a mesh is too large for one.
bool EncodeGeode(const LitGeodeSource& source, const LitEncoding& encoding, LitByteWriter& writer);

/// The kinds of geometry sets that files hold.
bool IsStoredKind(int kind);
