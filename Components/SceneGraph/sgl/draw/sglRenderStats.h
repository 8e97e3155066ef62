#pragma once

#include <array>

/// Kinds of geometry sets, by the numbers under which they are counted. Those without a name here
/// have a row in the statistics and no class.
enum sglGeoKind : int {
    SGL_KIND_POINTS = 0,
    SGL_KIND_LINES = 1,
    SGL_KIND_LINE_STRIPS = 2,
    SGL_KIND_TRIANGLES = 3,
    SGL_KIND_TRIANGLE_STRIPS = 5,
    SGL_KIND_INDEXED_TRIANGLES = 12,
    SGL_KIND_INDEXED_TRIANGLE_STRIPS = 14,
    SGL_KIND_INDEXED_POLYGONS = 17,
    SGL_KIND_MONO_INDEXED_TRIANGLE_STRIPS = 23,
    SGL_NUM_GEO_KINDS = 39,
};

/// What was drawn. Numbers are floats, so that averages fit in place.
class sglRenderStats {
public:
    struct Geometry {
        float sets = 0;
        float primitives = 0;
        float vertices = 0;
        float triangles = 0;
    };

    /// A row for each kind of geometry set.
    std::array<Geometry, SGL_NUM_GEO_KINDS> geometry;

    /// Heading of a row.
    static const char* getKindName(int kind);
};
