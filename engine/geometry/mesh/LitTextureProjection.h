#pragma once

#include "engine/geometry/math/LitBBox.h"
#include "engine/geometry/math/LitFrameTex.h"
#include "sgl/sglVec.h"

class sglNode;

/// Distance from the z axis, angle about it from 0 to 2 pi, and height.
struct LitCylindrical {
    float r = 0.0f;
    float theta = 0.0f;
    float z = 0.0f;
};
LitCylindrical ToCylindrical(const sglVec3f& point);

/// Where a point lies in the texture that the frame projects: u and v run from 0 to 1 over the box,
/// which is given in the frame's coordinates. Round an axis the texture is mirrored, so that its
/// ends meet.
sglVec2f ProjectTextureCoordinate(const sglVec3f& point, const CLitFrameTex& frame,
                                  const CLitBBox& box);

/// Gives the triangles of the geode texture coordinates for the frame. The geode is the node or the
/// first one below it; modes that project nothing leave its coordinates.
void GenerateTextureCoordinates(sglNode* node, const CLitFrameTex& frame);
