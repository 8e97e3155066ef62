#pragma once

#include "sgl/base/sglRef.h"
#include "sgl/sglMatrix.h"

#include <cstdint>
#include <vector>

class sglDataPtr;
class sglDrawable;
class sglGeoSet;
class sglMaterial;
class sglNode;

struct LitGeometryCounts {
    std::uint32_t m_nPrimitives = 0;
    std::uint32_t m_nTriangles = 0;
    std::uint32_t m_nDrawables = 0;
    std::uint32_t m_nVertices = 0;
};

/// Adds what lies below the node. Unless every instance counts, geodes with the same identifier
/// count once and those without one not at all; neither do simpler forms for seeing from afar, of
/// which only the stored triangles are added. `storedOnly` leaves the node itself out when it is a
/// geode that files don't store; below a group these never count.
void CountGeometry(const sglNode* node, LitGeometryCounts& counts, bool everyInstance = false,
                   bool storedOnly = false);

/// From the node's coordinates into those of its root, along first parents.
sglMatrixf GetNodeWorldMatrix(const sglNode* node);

/// Step to which files have rounded the vertices, in their coordinates; 0 when all are exact.
float GetStoredStep(const std::vector<sglRef<sglDrawable>>& drawables);

/// The first one; null without a material and for what is no geometry set.
sglMaterial* GetGeoSetMaterial(const sglDrawable* drawable);
/// Null where the set has no coordinates for the texture unit.
sglDataPtr* GetTexCoordData(const sglGeoSet* set, unsigned unit);
/// Layers of the material when the set has just the coordinates that they need, else 0.
int CountMatchingTextureLayers(const sglGeoSet* set);
