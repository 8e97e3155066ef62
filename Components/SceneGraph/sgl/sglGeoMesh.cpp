/*
 * Turns the separately indexed attributes of a geometry set into one interleaved vertex array with
 * a single index list. The Assembler first fixes the vertex format, then walks the corners
 * primitive by primitive, makes a vertex for each new combination of elements and returns the
 * vertex number of each corner. From these numbers joinCorners makes indices for points, lines or
 * triangles, or keeps strips and polygons whole with their lengths. An incomplete set goes through
 * neither step and leaves the mesh as it started.
 */
#include "sgl/sglGeoMesh.h"

#include "sgl/sglCapabilities.h"
#include "sgl/sglGeoSet.h"
#include "sgl/sglTriangleWalk.h"

#include <GL/gl.h>

#include <algorithm>
#include <cstring>
#include <limits>

// Bytes per vertex. Byte colours take the room of one float: normals, byte colours and one pair of
// texture coordinates give 6 + 1 + 2 = 9 floats, 36 bytes. The sum has to match what append
// writes.
std::uint32_t sglVertexFormat::getSize() const {
    std::uint32_t floats = normals ? 6 : 3;
    if (colorType) floats += colorType == GL_FLOAT ? 4 : 1;
    for (const std::uint8_t size : texCoordSizes)
        floats += size;
    return floats * sizeof(float);
}

/// Makes one vertex of each different combination of elements that the corners of a set name.
class sglGeoMesh::Assembler {
public:
    Assembler(sglGeoMesh& mesh, const sglGeoSet& set, const sglTexCoordList& texCoords)
        : m_mesh(mesh), m_set(set), m_topology(set.getTopology()), m_texCoords(texCoords) {
        chooseFormat();
    }

    /// The vertex of each corner.
    std::vector<std::uint32_t> run() {
        const std::size_t numCorners = m_set.countCorners(m_topology);
        prepareLookup(numCorners);
        // An estimate that needs the lookup table: a position with several normals or colours
        // takes more than one vertex.
        m_mesh.vertices.reserve(std::min<std::size_t>(m_first.size(), numCorners) *
                                m_mesh.format.getSize());

        std::vector<std::uint32_t> corners;
        corners.reserve(numCorners);
        const sglIndexPtr* const lengths = m_topology.lengths;
        for (std::uint32_t primitive = 0; primitive < m_set.m_numPrimitives; ++primitive) {
            const std::uint32_t length =
                lengths ? (*lengths)[primitive] : m_set.getVerticesPerPrimitive();
            // The size of the list is the number of the corner to come, counted through all
            // primitives.
            for (std::uint32_t i = 0; i < length; ++i)
                corners.push_back(getVertex(getElements(corners.size(), primitive)));
        }
        return corners;
    }

private:
    static constexpr std::uint32_t NONE = ~0u;

    /// By their numbers in the arrays of the set.
    struct Elements {
        std::uint32_t vertex = 0;
        std::uint32_t normal = 0;
        std::uint32_t color = 0;
        std::uint32_t texCoord = 0;

        bool operator==(const Elements&) const = default;
    };

    /// An attribute that varies and has the indices it needs.
    static bool isUsed(sglBinding binding, const sglIndexPtr* indices, bool indexesPrimitives) {
        // The primitive's own number serves as the index here, so the state of the index list
        // doesn't matter.
        if (binding == SGL_PER_PRIMITIVE && !indexesPrimitives) return true;
        // Relies on the order of the bindings: those that vary start at SGL_PER_PRIMITIVE.
        return binding >= SGL_PER_PRIMITIVE && (!indices || indices->isUsable());
    }

    void chooseFormat() {
        const bool indexed = m_topology.indexesPrimitives;
        m_mesh.format.normals = isUsed(m_set.m_normalBinding, m_topology.normalIndices, indexed);
        if (isUsed(m_set.m_colorBinding, m_topology.colorIndices, indexed))
            m_mesh.format.colorType =
                m_set.m_colors.getType() == SGL_UNSIGNED_BYTE ? GL_UNSIGNED_BYTE : GL_FLOAT;

        if (m_topology.texCoordIndices && !m_topology.texCoordIndices->isUsable()) return;
        // Otherwise just unit 0 gets coordinates, however long the list is. A unit whose
        // coordinates aren't usable keeps size 0 and takes no room in the vertex.
        const bool allUnits = m_set.m_multiTexture || m_topology.indexesPrimitives;
        const std::size_t numUnits =
            allUnits ? std::min(sgl::s_num_texture_units, sglVertexFormat::MAX_TEXTURE_UNITS) : 1;
        for (std::size_t unit = 0; unit < std::min(numUnits, m_texCoords.size()); ++unit)
            if (m_texCoords[unit].isUsable())
                m_mesh.format.texCoordSizes[unit] = std::uint8_t(m_texCoords[unit].getSize());
    }

    // Sizes the table by the range of positions in use: indices from 1000 to 1003 need 4 entries,
    // but 0 and 1000 alone need 1001.
    void prepareLookup(std::size_t numCorners) {
        std::uint32_t lowest = 0, highest = std::uint32_t(numCorners);
        if (const sglIndexPtr* const indices = m_topology.vertexIndices) {
            lowest = std::numeric_limits<std::uint32_t>::max();
            highest = 0;
            for (std::size_t corner = 0; corner < numCorners; ++corner) {
                lowest = std::min(lowest, (*indices)[corner]);
                highest = std::max(highest, (*indices)[corner]);
            }
        }
        m_lowest = lowest;
        // Without corners an indexed set still has lowest above highest, and the difference would
        // wrap around.
        if (numCorners) m_first.assign(std::size_t(highest) - lowest + 1, NONE);
    }

    // A per-vertex attribute goes by the corner, through indices if there are any; otherwise the
    // primitive counts, through indices only if the topology indexes primitives.
    static std::uint32_t getElement(sglBinding binding, const sglIndexPtr* indices,
                                    bool indexesPrimitives, std::size_t corner,
                                    std::uint32_t primitive) {
        if (binding == SGL_PER_VERTEX) return indices ? (*indices)[corner] : std::uint32_t(corner);
        return indexesPrimitives ? (*indices)[primitive] : primitive;
    }

    Elements getElements(std::size_t corner, std::uint32_t primitive) const {
        const auto get = [&](sglBinding binding, const sglIndexPtr* indices) {
            return getElement(binding, indices, m_topology.indexesPrimitives, corner, primitive);
        };
        // Attributes outside the format stay 0, so they can't split vertices that would be equal.
        Elements elements;
        elements.vertex = get(SGL_PER_VERTEX, m_topology.vertexIndices);
        if (m_mesh.format.normals)
            elements.normal = get(m_set.m_normalBinding, m_topology.normalIndices);
        if (m_mesh.format.colorType)
            elements.color = get(m_set.m_colorBinding, m_topology.colorIndices);
        if (m_mesh.format.texCoordSizes != sglVertexFormat().texCoordSizes)
            elements.texCoord = get(SGL_PER_VERTEX, m_topology.texCoordIndices);
        return elements;
    }

    // Looks through the vertices made at this position, the latest first. If position 7 came with
    // normal 0 as vertex 0 and then with normal 3 as vertex 1, its entry holds 1, whose next is 0,
    // and vertex 0 ends the chain.
    std::uint32_t getVertex(const Elements& elements) {
        std::uint32_t& first = m_first[elements.vertex - m_lowest];
        for (std::uint32_t vertex = first; vertex != NONE; vertex = m_made[vertex].next)
            if (m_made[vertex].elements == elements) return vertex;

        // The former head goes into the new vertex before it is overwritten. m_made and
        // numVertices grow together, so a vertex number is also an index into m_made.
        m_made.push_back({elements, first});
        first = m_mesh.numVertices++;
        append(elements);
        return first;
    }

    void append(const Elements& elements) {
        append(m_set.m_vertices.getPoint<float>(elements.vertex).data(), 3);
        if (m_mesh.format.normals) append(m_set.m_normals.getNormal(elements.normal).data(), 3);
        if (m_mesh.format.colorType == GL_FLOAT)
            append(m_set.m_colors.getColor(elements.color).data(), 4);
        if (m_mesh.format.colorType == GL_UNSIGNED_BYTE) {
            // Colours with three bytes keep 255 as their alpha.
            std::array<std::uint8_t, 4> color{255, 255, 255, 255};
            std::memcpy(color.data(), m_set.m_colors.getElement(elements.color),
                        m_set.m_colors.getSize());
            append(color.data(), 4);
        }
        for (int unit = 0; unit < sglVertexFormat::MAX_TEXTURE_UNITS; ++unit)
            if (const int size = m_mesh.format.texCoordSizes[unit])
                append(m_texCoords[unit].getTexCoord(elements.texCoord).data(), size);
    }

    template <typename T>
    void append(const T* values, int count) {
        const auto* bytes = reinterpret_cast<const std::byte*>(values);
        m_mesh.vertices.insert(m_mesh.vertices.end(), bytes, bytes + count * sizeof(T));
    }

    struct Made {
        Elements elements;
        /// Another vertex at the same position.
        std::uint32_t next;
    };

    sglGeoMesh& m_mesh;
    const sglGeoSet& m_set;
    const sglGeoTopology m_topology;
    const sglTexCoordList& m_texCoords;

    std::vector<Made> m_made;
    /// The vertex made last for each position, from the lowest position in use.
    std::vector<std::uint32_t> m_first;
    std::uint32_t m_lowest = 0;
};

sglGeoMesh::sglGeoMesh(const sglGeoSet& set, const sglTexCoordList& texCoords, bool whole) {
    if (!set.isComplete(set.getTopology())) return;
    joinCorners(set, Assembler(*this, set, texCoords).run(), whole);
}

void sglGeoMesh::joinCorners(const sglGeoSet& set, const std::vector<std::uint32_t>& corners,
                             bool whole) {
    mode = set.getPrimitiveMode();
    const sglIndexPtr* const stripLengths = set.getTopology().lengths;
    if (mode == GL_POINTS || mode == GL_LINES || whole) {
        indices = corners;
        for (unsigned i = 0; stripLengths && i < set.getNumPrimitives(); ++i)
            lengths.push_back(std::int32_t((*stripLengths)[i]));
    } else if (mode == GL_LINE_STRIP) {
        // Corners a, b, c, d become the lines ab, bc, cd. No line joins two strips, and a strip of
        // one corner gives none.
        mode = GL_LINES;
        std::size_t corner = 0;
        for (unsigned i = 0; i < set.getNumPrimitives(); ++i) {
            const std::size_t end = corner + (*stripLengths)[i];
            for (; corner + 1 < end; ++corner)
                indices.insert(indices.end(), {corners[corner], corners[corner + 1]});
            corner = end;
        }
    } else {
        indices.reserve(3 * corners.size());
        sglVisitTriangles(mode, set.getNumPrimitives(), stripLengths,
                          [&](std::size_t a, std::size_t b, std::size_t c) {
                              const std::uint32_t i = corners[a], j = corners[b], k = corners[c];
                              // Compares finished vertices: corners at one position with different
                              // normals don't count as equal. Turning i to the end for a polygon
                              // keeps the winding.
                              if (i == j || j == k || k == i) return;
                              // Flat shading takes the colour of a triangle from its last vertex,
                              // that of a polygon from its first.
                              if (mode == GL_POLYGON)
                                  indices.insert(indices.end(), {j, k, i});
                              else
                                  indices.insert(indices.end(), {i, j, k});
                          });
        // Set last, because the visitor above still asks for GL_POLYGON.
        mode = GL_TRIANGLES;
    }
}
