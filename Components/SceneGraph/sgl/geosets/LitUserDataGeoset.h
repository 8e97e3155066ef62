#pragma once

#include "sgl/base/sglObject.h"

#include <cstdint>

/// Attributes of a geometry set in a file, besides its arrays.
class CLitUserDataGeoset : public sglUserData {
public:
    /// 0 for the full geometry, others for simpler ones to show from afar.
    std::int32_t m_iLevelOfDetail = 0;
    /// -1 when the file gives none.
    std::int32_t m_iTriangleCount = -1;
    /// The file holds no normals: those of the set are guessed from its triangles.
    bool m_bNormalsComputed = false;
    /// Step to which files have rounded the vertices, in their coordinates; 0 when they are exact.
    float m_fRoundedTo = 0;
};
