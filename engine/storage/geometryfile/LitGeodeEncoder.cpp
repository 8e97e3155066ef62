/*
 * Writes one geode as a record: its name and node data, the box of its vertices, its materials and
 * then one chunk with nested arrays for each geometry set that is complete. EncodeGeode drives a
 * short-lived GeodeEncoder and takes the bytes back when something did not fit. The encoder first
 * gathers the vertices of these sets in one list and may round them, since the box, the
 * quantisation and the rounding step are common to them. Values within a chunk carry no tags, so
 * their order is part of the format.
 */
#include "engine/storage/geometryfile/LitGeodeEncoder.h"

#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/geometry/mesh/LitVertexWeldGrid.h"
#include "engine/storage/geometryfile/LitGeodeData.h"
#include "engine/storage/package/LitVRKLoader.h"
#include "Fennix/forms/LitWrittenFiles.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/LitUserDataGeoset.h"
#include "sgl/geosets/sglGeoSet.h"
#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/state/sglCullMode.h"
#include "sgl/state/sglFrontFace.h"
#include "sgl/state/sglLighting.h"
#include "sgl/state/sglLineStipple.h"
#include "sgl/state/sglLineWidth.h"
#include "sgl/state/sglMaterial.h"
#include "sgl/state/sglTransparency.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <ranges>
#include <string>

namespace {

/// How many elements the arrays of a geometry set have, which only its indices tell.
struct SetSizes {
    // With lengths, the corners are their sum: 4 and 5 make 9. Without, 10 primitives of 3
    // vertices make 30. Vertex indices then decide how long the vertex array must be; without them
    // there is one position for each corner.
    explicit SetSizes(const sglGeoSet& set) : topology(set.getTopology()) {
        if (topology.lengths)
            for (unsigned i = 0; i < set.getNumPrimitives(); ++i)
                corners += (*topology.lengths)[i];
        else
            corners = std::size_t(set.getNumPrimitives()) * set.getVerticesPerPrimitive();
        positions =
            topology.vertexIndices ? CountElements(*topology.vertexIndices, corners) : corners;
    }

    // The highest index plus one: 7, 2 and 5 need 8 elements, even though some between them are
    // not used. No indices give 0.
    static std::size_t CountElements(const sglIndexPtr& indices, std::size_t count) {
        std::size_t elements = 0;
        for (std::size_t i = 0; i < count; ++i)
            elements = std::max<std::size_t>(elements, std::size_t(indices[i]) + 1);
        return elements;
    }

    const sglGeoTopology topology;
    std::size_t corners = 0;
    // Length of the vertex array. It is less than corners where vertices are shared, and can be
    // more where the indices leave gaps.
    std::size_t positions = 0;
};

/// Everything that the primitives need is there.
bool isComplete(const sglGeoSet& set) {
    const sglGeoTopology topology = set.getTopology();
    // A missing index array is fine, one that is there but unusable is not. A set that fails here
    // is left out of the record without making it fail, and SetSizes does not get to read its
    // indices.
    const auto isThere = [](const sglIndexPtr* indices) { return !indices || indices->isUsable(); };
    return IsStoredKind(set.getStatisticsKind()) && set.getNumPrimitives() > 0 &&
           set.getVertices().isUsable() && isThere(topology.lengths) &&
           isThere(topology.vertexIndices);
}

// Good for one call of Write, as parts, positions and materials pile up in the members. It keeps
// references to its arguments, which must outlive it.
class GeodeEncoder {
public:
    GeodeEncoder(const LitGeodeSource& source, const LitEncoding& encoding, LitByteWriter& writer)
        : m_source(source), m_encoding(encoding), m_writer(writer) {}

    // False when a material or a set did not fit. The record is closed even then, but has to be
    // thrown away, which EncodeGeode does.
    bool Write() {
        const std::size_t record = m_writer.BeginRecord(LIT_RECORD_GEODE);
        // The cast is not checked, so the geode must carry a CLitUserData.
        const auto& userData = static_cast<const CLitUserData&>(*m_source.geode->getUserData());
        std::size_t chunk = m_writer.BeginChunk(LIT_CHUNK_IDENT);
        m_writer.PutString(userData.GetName());
        m_writer.EndChunk(chunk);
        chunk = m_writer.BeginChunk(LIT_CHUNK_NODE_DATA);
        LitNodeData::Write(m_writer, userData, m_source.geode->getName());
        m_writer.EndChunk(chunk);

        // Must run before the box, the rounding and the parts are used below, as it fills the
        // members for all of them.
        CollectPositions();
        chunk = m_writer.BeginChunk(LIT_CHUNK_BOX);
        m_writer.Put(m_min);
        m_writer.Put(m_max);
        m_writer.EndChunk(chunk);
        if (m_fRoundedTo > 0) {
            chunk = m_writer.BeginChunk(LIT_CHUNK_ROUNDED);
            m_writer.Put(m_fRoundedTo);
            m_writer.EndChunk(chunk);
        }

        // The operator &= does not short-circuit: the rest is written after a failure, too, and
        // one false result stays.
        bool fits = true;
        // Materials first: sets name them by number.
        for (const Part& part : m_parts)
            fits &= AddMaterial(FindStatelet<sglMaterial>(*part.set));
        // Moves through m_positions in step with m_parts, as both were filled in the same order.
        // After a part of 8 positions, the next set starts at element 8.
        const sglVec3f* positions = m_positions.data();
        for (const Part& part : m_parts) {
            fits &= WriteSet(*part.set, part.sizes, positions);
            positions += part.sizes.positions;
        }
        m_writer.EndRecord(record);
        return fits;
    }

private:
    // The sizes are kept because working them out takes a pass over the indices.
    struct Part {
        const sglGeoSet* set;
        SetSizes sizes;
    };

    /// One box for the whole geode keeps vertices equal that its sets share.
    void CollectPositions() {
        // The first pass picks the sets and adds up their vertices, so that the list is allocated
        // once.
        std::size_t count = 0;
        for (const sglGeoSet* set : m_source.sets)
            if (isComplete(*set))
                count += m_parts.emplace_back(Part{set, SetSizes(*set)}).sizes.positions;
        m_positions.reserve(count);
        for (const Part& part : m_parts)
            for (std::size_t i = 0; i < part.sizes.positions; ++i)
                m_positions.push_back(part.set->getVertices().getPoint<float>(i));
        // Must come before the box is taken. Snapped vertices may lie outside the old box, and
        // WriteQuantised needs one that holds them all.
        Round();

        // The box starts inside out, so that the first vertex sets both of its ends.
        const float largest = std::numeric_limits<float>::max();
        m_min = {largest, largest, largest};
        m_max = -m_min;
        for (sglVec3f& position : m_positions)
            for (int axis = 0; axis < 3; ++axis) {
                // A reader would drop the whole set for one such vertex.
                if (!std::isfinite(position[axis])) position[axis] = 0;
                m_min[axis] = std::min(m_min[axis], position[axis]);
                m_max[axis] = std::max(m_max[axis], position[axis]);
            }
        // Without vertices the box would stay inside out.
        if (m_positions.empty()) m_min = m_max = {};
    }

    // Snaps the vertices in world coordinates and brings them back to those of the geode, so that
    // geodes with different matrices meet on the same world grid. When nothing is moved,
    // m_fRoundedTo keeps the step that the sets came with.
    void Round() {
        const auto getRounding = [](const Part& part) {
            const auto* data = dynamic_cast<const CLitUserDataGeoset*>(part.set->getUserData());
            return data ? data->m_fRoundedTo : 0;
        };
        if (m_parts.empty()) return;
        // The smallest step counts, and a set without the user data has 0. So a single exact set
        // makes the whole geode exact: 0.5 and 0 give 0.
        m_fRoundedTo = std::ranges::min(m_parts | std::views::transform(getRounding));
        sglMatrixf inverse;
        // Without an inverse there is no way back from the world, so the vertices stay where they
        // are.
        if (!m_encoding.grid || !InvertMatrix4x4(inverse, m_source.matrix)) return;
        CLitBBox box;
        for (const sglVec3f& position : m_positions)
            box.ExtendBy(CLitFrame::TransformPoint(m_source.matrix, position));
        // A part of a few cells would lose its shape.
        constexpr float leastCells = 20, enoughCells = 100;
        const CLitVertexWeldGrid* grid = m_encoding.grid;
        // Declared outside the branch because grid may point to it until the end of the method.
        CLitVertexWeldGrid finer;
        // With cells of 1 and a diagonal of 5, which is less than 20, the part gets a grid of its
        // own with cells of 5 / 100 = 0.05.
        if (const float size = box.GetDiagonal(); size < leastCells * grid->GetCellSize()) {
            box.Inflate(size);
            finer.SetBox(box);
            finer.SetCellSize(size / enoughCells);
            grid = &finer;
        }
        CLitFrame frame;
        frame.SetMatrix(m_source.matrix);
        // The cell as seen in the geode: 0.1 in the world under a scale of 2 is a step of 0.05.
        // The x axis stands for all three, which holds for a uniform scale.
        const float step = grid->GetCellSize() / frame.GetXAxis().length();
        // Each rounding to other places would add an error to the last. Meanwhile the setting may
        // have gone through another unit, and a small part has got a slightly different size.
        if (m_fRoundedTo >= 0.9f * step) return;
        for (sglVec3f& position : m_positions)
            position = CLitFrame::TransformPoint(
                inverse, grid->SnapPoint(CLitFrame::TransformPoint(m_source.matrix, position)));
        m_fRoundedTo = step;
    }

    // Writes a material when it is first met, so its place in m_materials is also its place among
    // the material chunks. Materials are compared by address, not by value. A set without one is
    // no failure.
    bool AddMaterial(const sglMaterial* material) {
        if (!material || FindMaterial(material)) return true;
        m_materials.push_back(material);
        const std::size_t chunk = m_writer.BeginChunk(LIT_CHUNK_MATERIAL);
        // readMaterial goes through the faces and their four colours in this same order.
        for (const GLenum face : {GL_FRONT, GL_BACK}) {
            m_writer.Put(material->getAmbient(face));
            m_writer.Put(material->getDiffuse(face));
            m_writer.Put(material->getSpecular(face));
            m_writer.Put(material->getEmission(face));
        }
        m_writer.Put(material->lineColor);
        m_writer.Put(material->lineWidth);
        m_writer.Put(material->getShininess(GL_FRONT));
        m_writer.Put(material->getShininess(GL_BACK));
        m_writer.Put(std::uint32_t(material->getColorMaterialMode()));
        m_writer.Put(std::uint32_t(material->getColorMaterialFace()));
        const int layers = material->getTextureCount();
        m_writer.Put(std::uint32_t(layers));
        for (int i = 0; i < layers; ++i) {
            const sglMaterial::TextureLayer& layer = material->textureLayers[i];
            m_writer.Put(std::int32_t(layer.mapping));
            m_writer.Put(layer.matrix);
            m_writer.Put(std::uint8_t(layer.alphaTest));
            m_writer.Put(std::uint8_t(layer.transparent));
            // Fills up the four bytes that the two flags began; readMaterial skips it.
            m_writer.Put(std::uint16_t(0));
            m_writer.Put(std::int32_t(layer.mode));
            m_writer.Put(std::int32_t(layer.wrap));
            // The file gets the name that LitWrittenFiles returns, which need not be the layer's
            // own.
            m_writer.PutString(LitWrittenFiles::Write(QString::fromStdString(layer.name)));
        }
        return m_writer.EndChunk(chunk);
    }

    /// From 1; 0 for none.
    std::uint32_t FindMaterial(const sglMaterial* material) const {
        // The third material gives 3. LitGeometryBuilder::MakeStatelets takes the 1 off again.
        const auto found = std::find(m_materials.begin(), m_materials.end(), material);
        return found == m_materials.end() ? 0 : std::uint32_t(found - m_materials.begin() + 1);
    }

    // Fixed values come first, then the state, the attribute arrays and the index arrays. The
    // positions are this set's share of m_positions, possibly rounded, so the set's own vertices
    // are not read again.
    bool WriteSet(const sglGeoSet& set, const SetSizes& sizes, const sglVec3f* positions) {
        const sglGeoTopology& topology = sizes.topology;
        // Sets with indices for each attribute write them all; a single index array is written
        // once.
        const bool isIndexed = topology.indexesPrimitives;
        // An attribute counts only when its values can be reached. If the set has indices for each
        // attribute, any binding but SGL_OVERALL needs a usable index array, or else the attribute
        // is written as off.
        const auto isDrawn = [&](int binding, const sglIndexPtr* indices) {
            return binding == SGL_OVERALL ||
                   (binding != SGL_OFF && (!isIndexed || indices->isUsable()));
        };
        const bool hasOwnNormals = isDrawn(set.getNormalBinding(), topology.normalIndices);
        const bool leavesNormalsOut =
            hasOwnNormals && !m_encoding.withNormals && set.getPrimitiveClass() == SGL_POLYGONS;
        const int normals = hasOwnNormals && !leavesNormalsOut ? set.getNormalBinding() : SGL_OFF;
        const int colors =
            isDrawn(set.getColorBinding(), topology.colorIndices) ? set.getColorBinding() : SGL_OFF;

        const std::size_t chunk = m_writer.BeginChunk(LIT_CHUNK_GEO_SET);
        m_writer.Put(std::uint8_t(set.getStatisticsKind()));
        m_writer.Put(std::uint8_t(normals));
        m_writer.Put(std::uint8_t(colors));
        // Tells a set whose normals were left out from one that had none, since both have SGL_OFF
        // as their binding.
        m_writer.Put(std::uint8_t(leavesNormalsOut));
        m_writer.Put(std::uint32_t(set.getNumPrimitives()));
        m_writer.Put(FindMaterial(FindStatelet<sglMaterial>(set)));
        const auto* levels = dynamic_cast<const CLitUserDataGeoset*>(set.getUserData());
        m_writer.Put(levels ? levels->m_iLevelOfDetail : std::int32_t(0));
        // MakeGeoSet takes a level of 0 and a count of -1 for the defaults, which need no user
        // data.
        m_writer.Put(levels ? levels->m_iTriangleCount : std::int32_t(-1));
        WriteState(set);

        const std::size_t primitives = set.getNumPrimitives();
        // How many indices a binding consumes, in contrast to countValues, which tells how many
        // values they choose from.
        const auto countUses = [&](int binding) {
            return binding == SGL_PER_PRIMITIVE ? primitives : sizes.corners;
        };
        // Without own indices, values run along with the primitives or with the vertex array. So 4
        // triangles on 6 shared positions have 4 normals per primitive, or 6 per vertex.
        const auto countValues = [&](int binding, const sglIndexPtr* indices) {
            if (binding == SGL_OVERALL) return std::size_t(1);
            if (isIndexed) return SetSizes::CountElements(*indices, countUses(binding));
            return binding == SGL_PER_PRIMITIVE ? primitives : sizes.positions;
        };

        bool fits = WritePositions(positions, sizes.positions);
        if (normals)
            fits &= WriteNormals(set.getNormals(), countValues(normals, topology.normalIndices));
        if (colors)
            fits &= WriteColors(set.getColors(), countValues(colors, topology.colorIndices));
        // The cast is needed to call getStateSet; the list is only read.
        const sglTexCoordList& texCoords =
            const_cast<sglGeoSet&>(set).getStateSet(0)->getTexCoords();
        const bool hasTexCoords =
            !texCoords.empty() && isDrawn(SGL_PER_VERTEX, topology.texCoordIndices);
        if (hasTexCoords)
            fits &=
                WriteTexCoords(texCoords, countValues(SGL_PER_VERTEX, topology.texCoordIndices));

        // Written for both ways of indexing. When isIndexed is false, this array serves the other
        // attributes that are bound to vertices, too.
        if (topology.vertexIndices)
            fits &= WriteIndices(LIT_ROLE_VERTEX_INDICES, *topology.vertexIndices, sizes.corners);
        // Relies on SGL_OFF and SGL_OVERALL being the lowest bindings. A single overall value has
        // nothing to index.
        if (isIndexed && normals > SGL_OVERALL)
            fits &=
                WriteIndices(LIT_ROLE_NORMAL_INDICES, *topology.normalIndices, countUses(normals));
        if (isIndexed && hasTexCoords)
            fits &=
                WriteIndices(LIT_ROLE_TEX_COORD_INDICES, *topology.texCoordIndices, sizes.corners);
        if (isIndexed && colors > SGL_OVERALL)
            fits &= WriteIndices(LIT_ROLE_COLOR_INDICES, *topology.colorIndices, countUses(colors));
        if (topology.lengths)
            fits &= WriteIndices(LIT_ROLE_STRIP_LENGTHS, *topology.lengths, primitives);
        // EndChunk stands first, so that the chunk is closed even when something inside it did not
        // fit.
        return m_writer.EndChunk(chunk) && fits;
    }

    // Every state has a value for "not set", for which the reader adds no statelet. Switches use 0
    // for that, 1 for on and 2 for off. Culling uses 255, which lies above the modes that
    // MakeStatelets accepts.
    void WriteState(const sglGeoSet& set) {
        const auto getSwitch = [](const auto* statelet) {
            return std::uint8_t(!statelet ? 0 : statelet->isOn() ? 1 : 2);
        };
        m_writer.Put(getSwitch(FindStatelet<sglLighting>(set)));
        m_writer.Put(getSwitch(FindStatelet<sglTransparency>(set)));
        const auto* culling = FindStatelet<sglCullMode>(set);
        m_writer.Put(std::uint8_t(culling ? culling->getMode() : 255));
        const auto* front = FindStatelet<sglFrontFace>(set);
        m_writer.Put(std::uint8_t(!front ? 0 : front->getWinding() == GL_CCW ? 1 : 2));
        const auto* width = FindStatelet<sglLineWidth>(set);
        m_writer.Put(width ? width->getWidth() : 0.0f);
        const auto* stipple = FindStatelet<sglLineStipple>(set);
        m_writer.Put(stipple ? stipple->getPattern() : std::uint16_t(0));
        // A factor of 0 means no stipple, whatever the pattern says.
        m_writer.Put(std::uint16_t(stipple ? stipple->getFactor() : 0));
    }

    /// A chunk with the elements that the function puts.
    template <class F>
    bool WriteArray(std::uint16_t role, std::uint8_t encoding, std::size_t count, F putElements) {
        // A count beyond 32 bits is cut when it is put. The result below reports that, and the
        // whole record is then dropped.
        const std::size_t chunk = m_writer.BeginChunk(role);
        m_writer.Put(std::uint32_t(encoding));
        m_writer.Put(std::uint32_t(count));
        putElements();
        return m_writer.EndChunk(chunk) && count <= std::numeric_limits<std::uint32_t>::max();
    }

    template <class T>
    T* Extend(std::size_t count) {
        // Fill the returned room before the writer is used again.
        return reinterpret_cast<T*>(m_writer.Extend(count * sizeof(T)));
    }

    // Quantised positions are shares of the geode's box and cannot be read without it. Any
    // quantisation other than these two gives plain floats.
    bool WritePositions(const sglVec3f* positions, std::size_t count) {
        if (m_encoding.quantisation == CLitVRKLoader::LIT_QUANTISE_16)
            return WriteQuantised<std::uint16_t>(LIT_ENCODE_POSITION16, positions, count);
        if (m_encoding.quantisation == CLitVRKLoader::LIT_QUANTISE_8)
            return WriteQuantised<std::uint8_t>(LIT_ENCODE_POSITION8, positions, count);
        return WriteArray(LIT_ROLE_POSITIONS, LIT_ENCODE_FLOAT3, count, [&] {
            std::memcpy(m_writer.Extend(count * sizeof *positions), positions,
                        count * sizeof *positions);
        });
    }

    template <class T>
    bool WriteQuantised(std::uint8_t encoding, const sglVec3f* positions, std::size_t count) {
        constexpr double most = std::numeric_limits<T>::max();
        double scale[3];
        for (int axis = 0; axis < 3; ++axis) {
            // Taken in double, as the difference of two huge floats could overflow.
            const double extent = double(m_max[axis]) - m_min[axis];
            // A flat axis has no extent to divide by. Its values become 0, which stands for m_min.
            scale[axis] = extent > 0 ? most / extent : 0;
        }
        return WriteArray(LIT_ROLE_POSITIONS, encoding, count, [&] {
            T* values = Extend<T>(3 * count);
            for (std::size_t i = 0; i < count; ++i)
                for (int axis = 0; axis < 3; ++axis) {
                    // With bytes, a box from 0 to 10 and a position of 5, the scale is 25.5 and
                    // the share 127.5, stored as 128. The limit below keeps rounding errors at the
                    // upper end from wrapping to 0.
                    const double share = (double(positions[i][axis]) - m_min[axis]) * scale[axis];
                    *values++ = T(std::min(std::floor(share + 0.5), most));
                }
        });
    }

    bool WriteNormals(const sglNormalPtr& normals, std::size_t count) {
        if (m_encoding.quantisation == CLitVRKLoader::LIT_QUANTISE_16)
            return WriteNormalsAs<std::int16_t>(LIT_ENCODE_NORMAL16, normals, count);
        if (m_encoding.quantisation == CLitVRKLoader::LIT_QUANTISE_8)
            return WriteNormalsAs<std::int8_t>(LIT_ENCODE_NORMAL8, normals, count);
        return WriteArray(LIT_ROLE_NORMALS, LIT_ENCODE_FLOAT3, count, [&] {
            for (std::size_t i = 0; i < count; ++i)
                m_writer.Put(GetNormal(normals, i));
        });
    }

    template <class T>
    bool WriteNormalsAs(std::uint8_t encoding, const sglNormalPtr& normals, std::size_t count) {
        return WriteArray(LIT_ROLE_NORMALS, encoding, count, [&] {
            T* values = Extend<T>(3 * count);
            for (std::size_t i = 0; i < count; ++i) {
                // With unit length no component leaves the range of T. For bytes 0.6 becomes 76.2
                // and is stored as 76; the range is symmetric, from -127 to 127.
                const sglVec3f normal = GetNormal(normals, i).normalized();
                for (int axis = 0; axis < 3; ++axis)
                    *values++ = T(std::lrint(normal[axis] * std::numeric_limits<T>::max()));
            }
        });
    }

    /// One that is no direction has none.
    static sglVec3f GetNormal(const sglNormalPtr& normals, std::size_t i) {
        // One dot product catches NaN and infinity in any component, and also a length whose
        // square overflows.
        const sglVec3f normal = normals.getNormal(i);
        return std::isfinite(normal.dot(normal)) ? normal : sglVec3f{};
    }

    bool WriteColors(const sglColorPtr& colors, std::size_t count) {
        return WriteArray(LIT_ROLE_COLORS, LIT_ENCODE_COLOR, count, [&] {
            // Four bytes for each colour, rounded to the nearest: 0.5 gives 127.5 + 0.5 = 128.
            std::uint8_t* values = m_writer.Extend(4 * count);
            for (std::size_t i = 0; i < count; ++i) {
                const sglVec4f color = colors.getColor(i);
                for (int k = 0; k < 4; ++k)
                    // The order of the arguments makes 0 of what is no number.
                    *values++ = std::uint8_t(std::min(std::max(0.0f, color[k]), 1.0f) * 255 + 0.5f);
            }
        });
    }

    bool WriteTexCoords(const sglTexCoordList& units, std::size_t count) {
        bool fits = true;
        // Units beyond LIT_TEX_COORD_UNITS are left out without a failure.
        for (std::size_t unit = 0; unit < std::min<std::size_t>(units.size(), LIT_TEX_COORD_UNITS);
             ++unit) {
            const sglTexCoordPtr& texCoords = units[unit];
            // An unusable unit gets an array without elements, and the units after it keep their
            // roles.
            const std::size_t present = texCoords.isUsable() ? count : 0;
            fits &= WriteArray(std::uint16_t(LIT_ROLE_TEX_COORDS + unit), LIT_ENCODE_FLOAT2,
                               present, [&] {
                                   for (std::size_t i = 0; i < present; ++i) {
                                       const sglVec4f value = texCoords.getTexCoord(i);
                                       m_writer.Put(std::isfinite(value.x) ? value.x : 0.0f);
                                       m_writer.Put(std::isfinite(value.y) ? value.y : 0.0f);
                                   }
                               });
        }
        return fits;
    }

    // One large index puts the whole array into 32 bits: a maximum of 65535 still takes 16 bits,
    // 65536 does not. Strip lengths are written this way, too.
    bool WriteIndices(std::uint16_t role, const sglIndexPtr& indices, std::size_t count) {
        std::uint32_t maximum = 0;
        for (std::size_t i = 0; i < count; ++i)
            maximum = std::max(maximum, indices[i]);
        if (maximum < 65536)
            return WriteIndicesAs<std::uint16_t>(role, LIT_ENCODE_UINT16, indices, count);
        return WriteIndicesAs<std::uint32_t>(role, LIT_ENCODE_UINT32, indices, count);
    }

    template <class T>
    bool WriteIndicesAs(std::uint16_t role, std::uint8_t encoding, const sglIndexPtr& indices,
                        std::size_t count) {
        return WriteArray(role, encoding, count, [&] {
            T* values = Extend<T>(count);
            for (std::size_t i = 0; i < count; ++i)
                values[i] = T(indices[i]);
        });
    }

    const LitGeodeSource& m_source;
    const LitEncoding& m_encoding;
    LitByteWriter& m_writer;
    std::vector<Part> m_parts;
    /// Of all parts, one after the other.
    std::vector<sglVec3f> m_positions;
    // The box of m_positions after rounding, against which WriteQuantised scales.
    sglVec3f m_min, m_max;
    /// Step in the coordinates of the geode; 0 when its vertices are exact.
    float m_fRoundedTo = 0;
    std::vector<const sglMaterial*> m_materials;
};

} // namespace

// A reader has to take the values in this very order. The node's name comes from the caller, as it
// belongs to the geode and not to its user data.
void LitNodeData::Write(LitByteWriter& writer, const CLitUserData& data,
                        const std::string& nodeName) {
    writer.Put(data.m_nLayer);
    writer.Put(data.m_fArea);
    writer.Put(data.m_fVolume);
    for (const std::uint32_t value : data.m_nTriple)
        writer.Put(value);
    for (const sglVec3f& vector : data.m_vectors)
        writer.Put(vector);
    // Goes through 8 bits first, so that a negative kind such as -1 is stored as 255 and not with
    // all 32 bits set.
    writer.Put(std::uint32_t(std::uint8_t(data.m_nKind)));
    writer.Put(data.m_nMerge);
    writer.PutString(data.m_strLayerName);
    writer.PutString(data.m_strDescription);
    writer.PutString(nodeName);
}

// isComplete asks this, so a set of any other kind is left out. A kind added here must also be one
// that the builder can make a set of.
bool IsStoredKind(int kind) {
    switch (kind) {
    case SGL_KIND_POINTS:
    case SGL_KIND_LINES:
    case SGL_KIND_LINE_STRIPS:
    case SGL_KIND_TRIANGLES:
    case SGL_KIND_TRIANGLE_STRIPS:
    case SGL_KIND_INDEXED_TRIANGLES:
    case SGL_KIND_INDEXED_TRIANGLE_STRIPS:
    case SGL_KIND_INDEXED_POLYGONS:
    case SGL_KIND_MONO_INDEXED_TRIANGLE_STRIPS:
        return true;
    default:
        return false;
    }
}

// One set of 1000 triangles gives 256 + 256 + 16000 = 16512 bytes. The greater of the two counts
// is used because a strip is one primitive with many triangles. Encoding options are not
// considered, so do not take this for a limit.
std::size_t EstimateGeodeRecord(const LitGeodeSource& source) {
    std::size_t size = 256;
    for (const sglGeoSet* set : source.sets) {
        // About two indices and half a vertex a triangle.
        const std::size_t primitives = std::max(set->getNumPrimitives(), set->getNumTriangles());
        size += 256 + 16 * primitives;
    }
    return size;
}

bool EncodeGeode(const LitGeodeSource& source, const LitEncoding& encoding, LitByteWriter& writer) {
    // The writer may hold earlier records, so only what was added from here on is taken back.
    const std::size_t start = writer.GetSize();
    if (GeodeEncoder(source, encoding, writer).Write()) return true;
    writer.Truncate(start);
    return false;
}
