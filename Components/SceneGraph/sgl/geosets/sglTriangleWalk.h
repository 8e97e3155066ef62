#pragma once

#include "sgl/geosets/sglGeoSetDataPtr.h"

#include <GL/gl.h>

/// Calls visit(a, b, c) for each triangle that primitives of a mode (GL_TRIANGLES,
/// GL_TRIANGLE_STRIP or GL_POLYGON; others have none) make up, with its corners, which are counted
/// through all primitives. All triangles of a strip wind the same way.
template <typename Visit>
void sglVisitTriangles(unsigned mode, std::size_t numPrimitives, const sglIndexPtr* lengths,
                       Visit&& visit) {
    if (mode == GL_TRIANGLES) {
        for (std::size_t corner = 0; corner < 3 * numPrimitives; corner += 3)
            visit(corner, corner + 1, corner + 2);
        return;
    }
    if ((mode != GL_TRIANGLE_STRIP && mode != GL_POLYGON) || !lengths) return;

    std::size_t first = 0;
    for (std::size_t primitive = 0; primitive < numPrimitives; ++primitive) {
        const std::size_t length = (*lengths)[primitive];
        for (std::size_t k = 0; k + 2 < length; ++k) {
            const std::size_t corner = first + k;
            if (mode == GL_POLYGON)
                visit(first, corner + 1, corner + 2);
            else if (k % 2 == 0)
                visit(corner, corner + 1, corner + 2);
            else
                visit(corner + 1, corner, corner + 2);
        }
        first += length;
    }
}
