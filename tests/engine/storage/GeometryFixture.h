/*
 * Makes small geometry sets of nine kinds with chosen normal and colour bindings, and reads any
 * set back as a plain list of corners. makeSet picks the class, fills in indices and strip
 * lengths, then adds the shared vertex, normal, colour and texture arrays. cornersOf resolves
 * indices and bindings, so two sets that store their data differently can be compared by what they
 * draw. makeGeode and place wrap a set in the nodes around it.
 */
#pragma once

#include "sgl/base/LitUserData.h"
#include "sgl/geosets/sglIndexedPolygonSet.h"
#include "sgl/geosets/sglIndexedTriangleSet.h"
#include "sgl/geosets/sglIndexedTriangleStripSet.h"
#include "sgl/geosets/sglLineSet.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/geosets/sglMonoIndexedTriangleStripSet.h"
#include "sgl/geosets/sglPointSet.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/geosets/sglTriangleSet.h"
#include "sgl/geosets/sglTriangleStripSet.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglTransform.h"

#include <cmath>
#include <memory>
#include <string>
#include <vector>

/// Small meshes of every kind that geometry files hold.
namespace geometryFixture {

// Copies the values into an array that the result owns, so a temporary vector may be passed. The
// length isn't handed on: primitive counts, strip lengths and indices have to stay within the
// array by themselves.
template <class T>
sglRef<sglDataPtr> hold(const std::vector<T>& values) {
    auto array = std::make_unique<T[]>(values.size());
    std::copy(values.begin(), values.end(), array.get());
    return sglMake<sglDeleteableDataPtr<T>>(std::move(array));
}

using Points = std::vector<sglVec3f>;
using Indices = std::vector<std::uint32_t>;

// Each kind listed here has a case in makeSet; a kind without one gets a null set there.
inline constexpr int kinds[] = {SGL_KIND_POINTS,
                                SGL_KIND_LINES,
                                SGL_KIND_LINE_STRIPS,
                                SGL_KIND_TRIANGLES,
                                SGL_KIND_TRIANGLE_STRIPS,
                                SGL_KIND_INDEXED_TRIANGLES,
                                SGL_KIND_INDEXED_TRIANGLE_STRIPS,
                                SGL_KIND_INDEXED_POLYGONS,
                                SGL_KIND_MONO_INDEXED_TRIANGLE_STRIPS};

/// `count` points on a bent surface.
inline Points makePoints(std::size_t count) {
    // Points come in pairs that share x and z and lie 3 apart in y. Point 5, for example, has x =
    // 2, y = 3 and z = 2 sin 2 - 7, about -5.18.
    Points points;
    for (std::size_t i = 0; i < count; ++i)
        points.push_back({float(i / 2), float(i % 2) * 3, std::sin(float(i / 2)) * 2 - 7});
    return points;
}

/// Two primitives of the kind, over six places, with normals and colours in the given bindings and
/// texture coordinates for the first and third unit.
inline sglRef<sglGeoSet> makeSet(int kind, int normals, int colors, bool texCoords = true) {
    // Six positions are the default. Kinds without indices need one position for each corner: 2
    // for two points, 4 for two lines, 3 + 5 = 8 for two strips.
    std::size_t positions = 6, corners = 6, primitives = 2;
    sglRef<sglGeoSet> set;
    // Strips and polygons of three and of five corners.
    const Indices lengths{3, 5}, stripIndices{0, 1, 2, 1, 2, 3, 4, 5};
    // Fills all four index lists of an indexed set. Values bound per primitive need two indices,
    // one for each primitive; otherwise the vertex indices serve.
    const auto setIndices = [&](sglIndexedGeoSet& indexed, const Indices& vertexIndices) {
        corners = vertexIndices.size();
        // Swapped on purpose of telling apart: primitive 0 takes element 1, so a reader that
        // ignores these indices gets the wrong normal or colour.
        const Indices perPrimitive{1, 0};
        indexed.setVertexIndices(hold(vertexIndices));
        indexed.setNormalIndices(hold(normals == SGL_PER_PRIMITIVE ? perPrimitive : vertexIndices));
        indexed.setColorIndices(hold(colors == SGL_PER_PRIMITIVE ? perPrimitive : vertexIndices));
        indexed.setTexCoordIndices(hold(vertexIndices));
    };
    switch (kind) {
    case SGL_KIND_POINTS:
        set = sglMake<sglPointSet>();
        positions = 2;
        break;
    case SGL_KIND_LINES:
        set = sglMake<sglLineSet>();
        positions = 4;
        break;
    case SGL_KIND_TRIANGLES:
        set = sglMake<sglTriangleSet>();
        break;
    case SGL_KIND_LINE_STRIPS:
    case SGL_KIND_TRIANGLE_STRIPS: {
        positions = 8;
        sglRef<sglGeoStripSet> strips;
        if (kind == SGL_KIND_LINE_STRIPS)
            strips = sglMake<sglLineStripSet>();
        else
            strips = sglMake<sglTriangleStripSet>();
        strips->setStripLengths(hold(lengths));
        set = strips;
        break;
    }
    case SGL_KIND_INDEXED_TRIANGLES: {
        const auto indexed = sglMake<sglIndexedTriangleSet>();
        // The last two are out of order, so reading the vertices straight through gives different
        // corners than following the indices.
        setIndices(*indexed, {0, 1, 2, 3, 5, 4});
        set = indexed;
        break;
    }
    case SGL_KIND_INDEXED_TRIANGLE_STRIPS:
    case SGL_KIND_INDEXED_POLYGONS: {
        sglRef<sglIndexedGeoStripSet> strips;
        if (kind == SGL_KIND_INDEXED_POLYGONS)
            strips = sglMake<sglIndexedPolygonSet>();
        else
            strips = sglMake<sglIndexedTriangleStripSet>();
        // The eight indices split by the lengths into 0 1 2 and 1 2 3 4 5; positions 1 and 2 are
        // used by both primitives.
        setIndices(*strips, stripIndices);
        strips->setStripLengths(hold(lengths));
        set = strips;
        break;
    }
    case SGL_KIND_MONO_INDEXED_TRIANGLE_STRIPS: {
        const auto strips = sglMake<sglMonoIndexedTriangleStripSet>();
        // This kind takes a single index list, so setIndices with its separate lists doesn't
        // apply.
        strips->setIndices(hold(stripIndices));
        strips->setStripLengths(hold(lengths));
        set = strips;
        break;
    }
    default:
        return nullptr;
    }
    set->setNumPrimitives(unsigned(primitives));
    set->setVertices(hold(makePoints(positions)));

    Points directions;
    std::vector<sglVec4f> palette;
    std::vector<sglVec2f> places;
    // Each array gets as many entries as there are positions, whatever the binding. That is enough
    // for all of them, since an overall value needs one and per-primitive values need two.
    for (std::size_t i = 0; i < positions; ++i) {
        // The y of 1 keeps the vector from having no length before it is normalized.
        directions.push_back(sglVec3f{float(i) - 2, 1, float(i % 3)}.normalized());
        // The components are whole 255ths: 1/15 is 17/255, 0.2 is 51/255 and 0.6 is 153/255.
        // Keeping them as bytes therefore loses no more than float rounding.
        palette.push_back({float(i) / 15, 1 - float(i) / 15, 0.2f, 0.6f});
        // These leave the range 0 to 1 and go negative: entry 4 is (1.33, -4).
        places.push_back({float(i) / 3, -float(i)});
    }
    // A binding of 0 stands for none, here as in cornersOf.
    if (normals) set->setNormals(normals, hold(directions));
    if (colors) set->setColors(colors, hold(palette));
    // The second unit is present but empty, so the third has to keep its place.
    if (texCoords)
        set->setTexCoords({sglTexCoordPtr(hold(places), SGL_FLOAT, 2), sglTexCoordPtr(),
                           sglTexCoordPtr(hold(places), SGL_FLOAT, 2)});
    return set;
}

inline sglRef<sglGeode> makeGeode(const std::string& ident, const sglRef<sglGeoSet>& set) {
    const auto userData = sglMake<CLitUserData>();
    userData->m_strIdent = ident;
    auto geode = sglMake<sglGeode>();
    geode->setUserData(userData);
    // A null set gives a geode that has an ident but no geometry.
    if (set) geode->addGeometry(set.get());
    return geode;
}

inline sglRef<sglTransform<float>> place(const sglVec3f& at, sglNode& node) {
    auto transform = sglMake<sglTransform<float>>();
    transform->setMatrix(sglMatrixf::translation(at));
    transform->addChild(&node);
    return transform;
}

/// What is drawn at the corners of the set's primitives: position, normal, colour, two texture
/// coordinates; zeros for what it doesn't have.
struct Corner {
    sglVec3f position, normal;
    sglVec4f color, texCoord0, texCoord2;
};

inline std::vector<Corner> cornersOf(const sglGeoSet& set) {
    const sglGeoTopology topology = set.getTopology();
    // Without a usable index list an element is found by its own running number.
    const auto at = [](const sglIndexPtr* indices, std::size_t i) {
        return indices && indices->isUsable() ? (*indices)[i] : i;
    };
    const auto& texCoords = const_cast<sglGeoSet&>(set).getStateSet(0)->getTexCoords();
    std::vector<Corner> corners;
    // k counts corners through the whole set and isn't reset for a primitive: with lengths 3 and 5
    // the second one starts at k = 3.
    for (unsigned primitive = 0, k = 0; primitive < set.getNumPrimitives(); ++primitive) {
        const unsigned length =
            topology.lengths ? (*topology.lengths)[primitive] : set.getVerticesPerPrimitive();
        for (unsigned i = 0; i < length; ++i, ++k) {
            // Finds the element for a normal or colour: the first for the whole set, one for each
            // corner through the indices, or one for each primitive. In the last case the index
            // list is used only if the topology says that it counts primitives.
            const auto element = [&](int binding, const sglIndexPtr* indices) -> std::size_t {
                if (binding == SGL_OVERALL) return 0;
                if (binding == SGL_PER_VERTEX) return at(indices, k);
                return topology.indexesPrimitives ? at(indices, primitive) : primitive;
            };
            Corner corner;
            corner.position = set.getVertices().getPoint<float>(at(topology.vertexIndices, k));
            if (const int binding = set.getNormalBinding())
                corner.normal =
                    set.getNormals().getNormal(element(binding, topology.normalIndices));
            if (const int binding = set.getColorBinding())
                corner.color = set.getColors().getColor(element(binding, topology.colorIndices));
            // Texture coordinates have no binding; they go by corner.
            const std::size_t t = at(topology.texCoordIndices, k);
            if (texCoords.size() > 0) corner.texCoord0 = texCoords[0].getTexCoord(t);
            if (texCoords.size() > 2) corner.texCoord2 = texCoords[2].getTexCoord(t);
            corners.push_back(corner);
        }
    }
    return corners;
}

} // namespace geometryFixture
