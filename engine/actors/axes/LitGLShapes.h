#pragma once

#include "sgl/sglVec.h"

#include <initializer_list>

class CLitColor;

// Immediate-mode helpers of the axes, grids, lights and the ground.

void SetGLColor(const CLitColor& color);
/// One GL primitive of that mode, in the current colour.
void DrawVertices(unsigned mode, std::initializer_list<sglVec3f> vertices);
/// The side of a cone around the z axis, with normals, from z = 0 to the height.
void DrawConeSide(float baseRadius, float topRadius, float height, int slices);

/// Lines are stippled while it lives.
class LitLineStipple {
public:
    explicit LitLineStipple(unsigned short pattern);
    ~LitLineStipple();
    LitLineStipple(const LitLineStipple&) = delete;
    LitLineStipple& operator=(const LitLineStipple&) = delete;
};
