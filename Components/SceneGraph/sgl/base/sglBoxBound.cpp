/*
 * Grows a box around arrays of vertices, draws it with immediate-mode OpenGL and prints it.
 * expandByVertices checks its arguments and then picks an instance of the expand template from a
 * table, so the element type is decided once for each call and not for each vertex. Both draw
 * methods number the corners by the same bits and need a current OpenGL context.
 */
#include "sgl/base/sglBoxBound.h"

#include <cstring>

#include <GL/gl.h>

namespace {

template <class T, int COMPONENTS>
void expand(sglBoxBound& box, const void* first, std::ptrdiff_t byteStride, std::size_t count,
            const std::uint32_t* indices, std::ptrdiff_t indexStride) {
    const auto* bytes = static_cast<const unsigned char*>(first);
    for (std::size_t k = 0; k < count; ++k) {
        // The index stride counts indices, the byte stride bytes. Both are signed, so the products
        // are formed in a signed type.
        const std::size_t index = indices ? indices[std::ptrdiff_t(k) * indexStride] : k;
        T v[COMPONENTS];
        // Copying the bytes works for any stride, even where a vertex isn't aligned for its
        // element type.
        std::memcpy(v, bytes + std::ptrdiff_t(index) * byteStride, sizeof v);
        sglVec3f p{float(v[0]), float(v[1]), 0};
        if constexpr (COMPONENTS > 2) p.z = float(v[2]);
        if constexpr (COMPONENTS > 3) p /= float(v[3]);
        box.expandByPoint(p);
    }
}

using Expand = void (*)(sglBoxBound&, const void*, std::ptrdiff_t, std::size_t,
                        const std::uint32_t*, std::ptrdiff_t);

/// One row for 2, 3 and 4 components, one column for each element type code.
template <int COMPONENTS>
constexpr Expand EXPAND_ROW[8] = {nullptr,
                                  nullptr,
                                  &expand<std::int16_t, COMPONENTS>,
                                  nullptr,
                                  &expand<std::int32_t, COMPONENTS>,
                                  nullptr,
                                  &expand<float, COMPONENTS>,
                                  &expand<double, COMPONENTS>};
constexpr const Expand* EXPAND[3] = {EXPAND_ROW<2>, EXPAND_ROW<3>, EXPAND_ROW<4>};

} // namespace

bool sglBoxBound::expandByVertices(const void* first, int type, int components,
                                   std::ptrdiff_t byteStride, std::size_t count,
                                   const std::uint32_t* indices, std::ptrdiff_t indexStride) {
    // These limits keep both table indices in range: eight type codes and three component counts.
    // A code in range that has no known type finds a null entry below.
    if (!first || type < 0 || type > 7 || components < 2 || components > 4) return false;
    const Expand expandBy = EXPAND[components - 2][type];
    if (!expandBy) return false;
    expandBy(*this, first, byteStride, count, indices, indexStride);
    return true;
}

void sglBoxBound::draw() const {
    // Four strips of three edges; bits of a corner's number: 1 right, 2 top, 4 far.
    static constexpr int strips[4][4] = {{0, 2, 6, 7}, {2, 3, 7, 5}, {3, 1, 5, 4}, {1, 0, 4, 6}};
    // The four strips together draw each of the twelve edges once. Corner 6, for example, is top
    // and far: min.x, max.y, max.z.
    for (const auto& strip : strips) {
        glBegin(GL_LINE_STRIP);
        for (const int corner : strip)
            glVertex3f(corner & 1 ? max.x : min.x, corner & 2 ? max.y : min.y,
                       corner & 4 ? max.z : min.z);
        glEnd();
    }
}

void sglBoxBound::drawSolid() const {
    // Each strip of eight corners makes six triangles, which cover three faces. The order turns
    // every face counterclockwise as seen from outside, which matters when back faces are culled.
    static constexpr int strips[2][8] = {{1, 0, 3, 2, 7, 6, 5, 4}, {3, 7, 1, 5, 0, 4, 2, 6}};
    for (const auto& strip : strips) {
        glBegin(GL_TRIANGLE_STRIP);
        for (const int corner : strip)
            glVertex3f(corner & 1 ? max.x : min.x, corner & 2 ? max.y : min.y,
                       corner & 4 ? max.z : min.z);
        glEnd();
    }
}

std::ostream& operator<<(std::ostream& out, const sglBoxBound& box) {
    if (box.isEmpty()) return out << "bbox (empty)";
    return out << "bbox (" << box.min << ")->(" << box.max << ')';
}
