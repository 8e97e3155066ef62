#pragma once

#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/state/sglStateSet.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

class sglGeoSet;

/// What each vertex of a buffer holds, one attribute after the other: three floats of position,
/// three of a normal, a colour, then texture coordinates as floats.
struct sglVertexFormat {
    static constexpr int MAX_TEXTURE_UNITS = 8;

    bool normals = false;
    /// GL_UNSIGNED_BYTE or GL_FLOAT, four of them; 0 without colours.
    std::uint16_t colorType = 0;
    /// Components on each texture unit.
    std::array<std::uint8_t, MAX_TEXTURE_UNITS> texCoordSizes{};

    /// Bytes of a vertex.
    std::uint32_t getSize() const;
    bool operator==(const sglVertexFormat&) const = default;
};

/// The geometry of a set as OpenGL draws it fastest: interleaved vertices, each there once, and one
/// index array for all of them. Strips become separate lines and triangles.
class sglGeoMesh {
public:
    /// With `whole`, line strips and polygons stay what they are: it shows in stippled lines and in
    /// the outlines of polygons.
    sglGeoMesh(const sglGeoSet& set, const sglTexCoordList& texCoords, bool whole);

    /// The same for the same contents alone, as good as certainly.
    using Digest = std::array<std::uint64_t, 2>;
    const Digest& getDigest() const { return m_digest; }

    sglVertexFormat format;
    /// GL_POINTS, GL_LINES or GL_TRIANGLES, or that of the set.
    unsigned mode = 0;
    std::uint32_t numVertices = 0;
    std::vector<std::byte> vertices;
    std::vector<std::uint32_t> indices;
    /// Numbers of indices of the strips or polygons that stayed whole.
    std::vector<std::int32_t> lengths;

private:
    class Assembler;

    void joinCorners(const sglGeoSet& set, const std::vector<std::uint32_t>& corners, bool whole);
    Digest computeDigest() const;

    Digest m_digest{};
};
