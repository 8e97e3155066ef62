#pragma once

#include "sgl/sglVec.h"

/// The points origin + t * direction for t from 0 to length; the direction need not have length 1.
/// Tests that hit shorten the length to the parameter of the hit.
template <class T>
struct sglRaySegment {
    sglVec3<T> origin;
    sglVec3<T> direction;
    T length = 0;
};
