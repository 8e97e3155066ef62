/*
 * Turns the arrays and bindings of a geometry set into one interleaved vertex buffer with a single
 * index array. The assembler first chooses the vertex format, then walks the corners of all
 * primitives, writes each candidate vertex at the end of the buffer and keeps it only if no equal
 * one is there. `joinCorners` then turns the resulting vertex numbers into points, lines or
 * triangles, or leaves the primitives whole. The digest comes last, since it covers everything the
 * earlier steps produce.
 */
#include "sgl/geosets/sglGeoMesh.h"

#include "sgl/draw/sglCapabilities.h"
#include "sgl/geosets/sglGeoSet.h"
#include "sgl/geosets/sglTriangleWalk.h"

#include <GL/gl.h>

#include <algorithm>
#include <bit>
#include <cstring>

std::uint32_t sglVertexFormat::getSize() const {
    std::uint32_t floats = normals ? 6 : 3;
    // Four colour bytes take the room of one float. With normals, byte colours and one pair of
    // texture coordinates, a vertex has 6 + 1 + 2 = 9 floats, or 36 bytes.
    if (colorType) floats += colorType == GL_FLOAT ? 4 : 1;
    for (const std::uint8_t size : texCoordSizes)
        floats += size;
    return floats * sizeof(float);
}

namespace {

/// Of two independent halves, for a stream of bytes.
class Hash {
public:
    void add(const void* data, std::size_t size) {
        const auto* bytes = static_cast<const std::byte*>(data);
        for (; size >= sizeof(std::uint64_t); size -= sizeof(std::uint64_t)) {
            std::uint64_t word;
            std::memcpy(&word, bytes, sizeof word);
            bytes += sizeof word;
            add(word);
        }
        // Up to seven bytes are left. On a little-endian machine their count stays in the top
        // byte, so a tail of two bytes differs from the same tail with a zero after it.
        std::uint64_t rest = std::uint64_t(size) << 56;
        if (size) std::memcpy(&rest, bytes, size);
        add(rest);
    }

    const std::array<std::uint64_t, 2>& get() const { return m_halves; }

private:
    void add(std::uint64_t word) {
        m_halves[0] = (m_halves[0] ^ word) * 0x9e3779b97f4a7c15u;
        // A product carries bits upwards only; the shift brings the high ones back down, where the
        // vertex table takes its places from.
        m_halves[0] ^= m_halves[0] >> 32;
        m_halves[1] = (m_halves[1] ^ word) * 0xc2b2ae3d27d4eb4fu;
        m_halves[1] ^= m_halves[1] >> 29;
    }

    std::array<std::uint64_t, 2> m_halves{};
};

} // namespace

/// Makes one vertex for all corners of a set that are the same.
class sglGeoMesh::Assembler {
public:
    Assembler(sglGeoMesh& mesh, const sglGeoSet& set, const sglTexCoordList& texCoords)
        : m_mesh(mesh), m_set(set), m_topology(set.getTopology()), m_texCoords(texCoords) {
        // The format has to be settled before its size is taken, as all offsets into the buffer
        // are multiples of `m_size`.
        chooseFormat();
        m_size = mesh.format.getSize();
    }

    /// The vertex of each corner.
    std::vector<std::uint32_t> run() {
        const std::size_t numCorners = m_set.countCorners(m_topology);
        // A power of two, so that a mask can wrap the places, and more than twice the corners, so
        // that a search always meets a free one. 36 corners give bit_ceil(73) = 128 places.
        m_table.assign(std::bit_ceil(2 * numCorners + 1), NONE);
        // About six corners meet in a vertex of a closed surface.
        if (m_topology.vertexIndices) m_recent.resize(std::bit_ceil(numCorners / 4 + 1));
        // Without indices there is room for every corner to be its own vertex; with them this is a
        // first guess, which `addVertex` doubles when it is full.
        m_mesh.vertices.resize((m_recent.empty() ? numCorners : m_recent.size()) * m_size);

        std::vector<std::uint32_t> corners(numCorners);
        const sglIndexPtr* const lengths = m_topology.lengths;
        const std::uint32_t commonLength = m_set.getVerticesPerPrimitive();
        std::size_t corner = 0;
        for (std::uint32_t primitive = 0; primitive < m_set.m_numPrimitives; ++primitive) {
            const std::size_t end = corner + (lengths ? (*lengths)[primitive] : commonLength);
            for (; corner < end; ++corner)
                corners[corner] = findVertex(getElements(corner, primitive));
        }
        // Cuts off the spare room, along with a last candidate that turned out to be a duplicate.
        m_mesh.vertices.resize(m_mesh.numVertices * m_size);
        return corners;
    }

private:
    static constexpr std::uint32_t NONE = ~0u;

    /// What a corner takes from each array; 0 for those that aren't used.
    struct Elements {
        std::uint32_t position = 0;
        std::uint32_t normal = 0;
        std::uint32_t color = 0;
        std::uint32_t texCoord = 0;
        bool operator==(const Elements&) const = default;
    };
    struct Recent {
        Elements elements;
        std::uint32_t vertex = NONE;
    };

    /// An attribute that varies and has the indices it needs.
    static bool isUsed(sglBinding binding, const sglIndexPtr* indices, bool indexesPrimitives) {
        // The number of the primitive serves as the index here, so the state of `indices` doesn't
        // matter.
        if (binding == SGL_PER_PRIMITIVE && !indexesPrimitives) return true;
        // Relies on the order of the binding values: those below `SGL_PER_PRIMITIVE` don't vary
        // within the set and are left out of the vertices.
        return binding >= SGL_PER_PRIMITIVE && (!indices || indices->isUsable());
    }

    void chooseFormat() {
        const bool indexed = m_topology.indexesPrimitives;
        m_mesh.format.normals = isUsed(m_set.m_normalBinding, m_topology.normalIndices, indexed);
        if (isUsed(m_set.m_colorBinding, m_topology.colorIndices, indexed))
            m_mesh.format.colorType =
                m_set.m_colors.getType() == SGL_UNSIGNED_BYTE ? GL_UNSIGNED_BYTE : GL_FLOAT;

        // Coordinates that can't be looked up are left out altogether, and their sizes stay 0.
        if (m_topology.texCoordIndices && !m_topology.texCoordIndices->isUsable()) return;
        const bool allUnits = m_set.m_multiTexture || m_topology.indexesPrimitives;
        const std::size_t numUnits =
            allUnits ? std::min(sgl::s_num_texture_units, sglVertexFormat::MAX_TEXTURE_UNITS) : 1;
        for (std::size_t unit = 0; unit < std::min(numUnits, m_texCoords.size()); ++unit)
            if (m_texCoords[unit].isUsable()) {
                m_mesh.format.texCoordSizes[unit] = std::uint8_t(m_texCoords[unit].getSize());
                m_hasTexCoords = true;
            }
    }

    // For corner 7 in primitive 2, position index 4 at place 7 gives element 4; without indices it
    // would be 7. A normal for each primitive is element 2, or what its index array holds at place
    // 2.
    Elements getElements(std::size_t corner, std::uint32_t primitive) const {
        const auto element = [&](sglBinding binding, const sglIndexPtr* indices) {
            if (binding == SGL_PER_VERTEX)
                return indices ? (*indices)[corner] : std::uint32_t(corner);
            return m_topology.indexesPrimitives ? (*indices)[primitive] : primitive;
        };
        Elements elements{.position = element(SGL_PER_VERTEX, m_topology.vertexIndices)};
        if (m_mesh.format.normals)
            elements.normal = element(m_set.m_normalBinding, m_topology.normalIndices);
        if (m_mesh.format.colorType)
            elements.color = element(m_set.m_colorBinding, m_topology.colorIndices);
        if (m_hasTexCoords) elements.texCoord = element(SGL_PER_VERTEX, m_topology.texCoordIndices);
        return elements;
    }

    /// Corners of the same elements are the same without a look at their values.
    std::uint32_t findVertex(const Elements& elements) {
        if (m_recent.empty()) return addVertex(elements);
        // A small cache with one entry a slot. With 16 slots, positions 3 and 19 both use slot 3
        // and push each other out; that costs a second `addVertex`, which finds the equal vertex
        // by its bytes.
        Recent& recent = m_recent[elements.position & (m_recent.size() - 1)];
        if (recent.vertex == NONE || recent.elements != elements)
            recent = {elements, addVertex(elements)};
        return recent.vertex;
    }

    std::uint32_t addVertex(const Elements& elements) {
        const std::size_t used = m_mesh.numVertices * m_size;
        if (used == m_mesh.vertices.size()) m_mesh.vertices.resize(2 * used);
        // Taken only after the resize, which may move the buffer.
        m_end = m_mesh.vertices.data() + used;
        // The order of these appends is the layout that `sglVertexFormat` describes, and their
        // sizes must add up to `getSize`.
        append(m_set.m_vertices.getPoint<float>(elements.position).data(), 3);
        if (m_mesh.format.normals) append(m_set.m_normals.getNormal(elements.normal).data(), 3);
        if (m_mesh.format.colorType) appendColor(elements.color);
        for (int unit = 0; m_hasTexCoords && unit < sglVertexFormat::MAX_TEXTURE_UNITS; ++unit)
            if (const int size = m_mesh.format.texCoordSizes[unit])
                append(m_texCoords[unit].getTexCoord(elements.texCoord).data(), size);
        return joinLastVertex();
    }

    void appendColor(std::size_t i) {
        if (m_mesh.format.colorType == GL_FLOAT) {
            append(m_set.m_colors.getColor(i).data(), 4);
            return;
        }
        // Starts as opaque white, so that a colour of three bytes keeps an alpha of 255.
        std::array<std::uint8_t, 4> color{255, 255, 255, 255};
        std::memcpy(color.data(), m_set.m_colors.getElement(i), m_set.m_colors.getSize());
        append(color.data(), 4);
    }

    template <typename T>
    void append(const T* values, int count) {
        std::memcpy(m_end, values, count * sizeof(T));
        m_end += count * sizeof(T);
    }

    /// Keeps the vertex at the end unless an equal one is there, and answers which it is.
    std::uint32_t joinLastVertex() {
        const std::byte* const last = m_mesh.vertices.data() + m_mesh.numVertices * m_size;
        Hash hash;
        hash.add(last, m_size);
        // Takes the next place while other vertices are in the way. Whole bytes are compared,
        // without tolerance: 0.0 and -0.0 stay separate vertices.
        for (std::size_t place = hash.get()[0];; ++place) {
            std::uint32_t& vertex = m_table[place & (m_table.size() - 1)];
            // Raising the count is what keeps the candidate; otherwise the next one overwrites it.
            if (vertex == NONE) return vertex = m_mesh.numVertices++;
            if (std::memcmp(m_mesh.vertices.data() + vertex * m_size, last, m_size) == 0)
                return vertex;
        }
    }

    sglGeoMesh& m_mesh;
    const sglGeoSet& m_set;
    const sglGeoTopology m_topology;
    const sglTexCoordList& m_texCoords;
    bool m_hasTexCoords = false;
    /// Bytes of a vertex.
    std::size_t m_size = 0;
    /// Vertices by the hash of their bytes.
    std::vector<std::uint32_t> m_table;
    /// The last corner by the low bits of its position's index; empty for sets without indices.
    std::vector<Recent> m_recent;
    /// Of the vertex that is being written.
    std::byte* m_end = nullptr;
};

sglGeoMesh::sglGeoMesh(const sglGeoSet& set, const sglTexCoordList& texCoords, bool whole) {
    // An incomplete set leaves the mesh empty, with mode 0 and a digest of zeros.
    if (!set.isComplete(set.getTopology())) return;
    joinCorners(set, Assembler(*this, set, texCoords).run(), whole);
    m_digest = computeDigest();
}

void sglGeoMesh::joinCorners(const sglGeoSet& set, const std::vector<std::uint32_t>& corners,
                             bool whole) {
    mode = set.getPrimitiveMode();
    const sglIndexPtr* const stripLengths = set.getTopology().lengths;
    if (mode == GL_POINTS || mode == GL_LINES || whole) {
        // Every corner stays, even where neighbours share a vertex, so that `lengths` still fits
        // the indices.
        indices = corners;
        for (unsigned i = 0; stripLengths && i < set.getNumPrimitives(); ++i)
            lengths.push_back(std::int32_t((*stripLengths)[i]));
    } else if (mode == GL_LINE_STRIP) {
        mode = GL_LINES;
        std::size_t corner = 0;
        for (unsigned i = 0; i < set.getNumPrimitives(); ++i) {
            const std::size_t end = corner + (*stripLengths)[i];
            // Strips of four corners become three lines, or six indices; those of one corner or
            // none give nothing.
            for (; corner + 1 < end; ++corner)
                indices.insert(indices.end(), {corners[corner], corners[corner + 1]});
            // Steps over the last corner, so that no line joins one strip to the next.
            corner = end;
        }
    } else {
        // An upper limit for strips and polygons, trimmed below: a strip of 5 corners has 3
        // triangles and fills at most 9 of 15 places.
        indices.resize(mode == GL_TRIANGLES ? corners.size() : 3 * corners.size());
        auto end = indices.begin();
        sglVisitTriangles(mode, set.getNumPrimitives(), stripLengths,
                          [&](std::size_t a, std::size_t b, std::size_t c) {
                              const std::uint32_t i = corners[a], j = corners[b], k = corners[c];
                              // Compares joined vertices rather than corners, so triangles whose
                              // corners merely have equal contents go too.
                              if (i == j || j == k || k == i) return;
                              // Flat shading takes the colour of a triangle from its last vertex,
                              // that of a polygon from its first.
                              const bool turned = mode == GL_POLYGON;
                              *end++ = turned ? j : i;
                              *end++ = turned ? k : j;
                              *end++ = turned ? i : k;
                          });
        indices.erase(end, indices.end());
        // Only now, because the visit above still needs the mode of the set.
        mode = GL_TRIANGLES;
    }
}

sglGeoMesh::Digest sglGeoMesh::computeDigest() const {
    Hash hash;
    // Widened to equal integers, so that no padding bytes of undefined content get into the hash.
    const std::uint32_t kind[] = {mode, format.normals, format.colorType};
    hash.add(kind, sizeof kind);
    hash.add(format.texCoordSizes.data(), format.texCoordSizes.size());
    hash.add(vertices.data(), vertices.size());
    // `sizeof` doesn't evaluate its operand, so an empty array is fine here.
    hash.add(indices.data(), indices.size() * sizeof(indices[0]));
    hash.add(lengths.data(), lengths.size() * sizeof(lengths[0]));
    return hash.get();
}
