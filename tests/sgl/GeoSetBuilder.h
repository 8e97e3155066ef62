#pragma once

#include "sgl/geosets/sglGeoSet.h"

#include <algorithm>
#include <cstdint>
#include <vector>

/// An array for geometry sets.
template <typename T>
sglRef<sglDataPtr> makeData(const std::vector<T>& values) {
    auto array = std::make_unique<T[]>(values.size());
    std::copy(values.begin(), values.end(), array.get());
    return sglMake<sglDeleteableDataPtr<T>>(std::move(array));
}

/// Builds the same picture out of any class of geometry sets: squares in the plane of x and y, the
/// borders of squares for lines, their centres for points. Where a class has indices, its arrays
/// lie in another order than the corners.
class GeoSetBuilder {
public:
    enum Kind {
        POINT_SET,
        LINE_SET,
        LINE_STRIPS,
        TRIANGLE_SET,
        TRIANGLE_STRIPS,
        INDEXED_TRIANGLES,
        INDEXED_TRIANGLE_STRIPS,
        INDEXED_POLYGONS,
        MONO_INDEXED_TRIANGLE_STRIPS,
    };
    static constexpr Kind TRIANGLES[] = {TRIANGLE_SET,      TRIANGLE_STRIPS,
                                         INDEXED_TRIANGLES, INDEXED_TRIANGLE_STRIPS,
                                         INDEXED_POLYGONS,  MONO_INDEXED_TRIANGLE_STRIPS};

    explicit GeoSetBuilder(Kind kind) : m_kind(kind) {}

    /// With its lower left corner there. The value chooses normal, colour and texture coordinate.
    void addSquare(const sglVec3f& corner, float size, int value = 0);

    void setNormals(sglBinding binding, std::vector<sglVec3f> values) {
        m_normalBinding = binding;
        m_normals = std::move(values);
    }
    void setColors(sglBinding binding, std::vector<sglVec4f> values) {
        m_colorBinding = binding;
        m_colors = std::move(values);
    }
    void setTexCoords(std::vector<sglVec2f> values) { m_texCoords = std::move(values); }

    sglRef<sglGeoSet> build() const;

private:
    struct Corner {
        sglVec3f position;
        int value;
    };

    bool isIndexed() const { return m_kind >= INDEXED_TRIANGLES; }
    void addPrimitive(const std::vector<sglVec3f>& corners, int value);
    template <typename T>
    std::vector<T> arrange(sglBinding binding, const std::vector<T>& values) const;

    const Kind m_kind;
    std::vector<Corner> m_corners;
    std::vector<std::uint32_t> m_lengths;
    std::vector<int> m_primitiveValues;
    sglBinding m_normalBinding = SGL_OFF;
    sglBinding m_colorBinding = SGL_OFF;
    std::vector<sglVec3f> m_normals;
    std::vector<sglVec4f> m_colors;
    std::vector<sglVec2f> m_texCoords;
};
