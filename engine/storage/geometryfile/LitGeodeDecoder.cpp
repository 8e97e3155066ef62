/*
 * Turns the payload of a geode's record into plain arrays and checks them, without building any
 * scene graph object. DecodeGeode walks the chunks in file order, so the box must come before the
 * sets whose positions are quantised in it. Each set has its own SetDecoder, which reads the
 * attributes, then the arrays, and only then compares counts and indices, since the arrays may
 * come in any order. Bounds and missing normals are computed after these checks because they
 * follow the indices. A set that fails is counted and left out, and the other sets stay.
 */
#include "engine/storage/geometryfile/LitGeodeData.h"

#include "engine/geometry/mesh/LitCreaseNormals.h"
#include "sgl/base/LitUserData.h"
#include "sgl/draw/sglRenderStats.h"
#include "sgl/sglVec.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <numeric>

namespace {

/// What all quantised positions of a geode are parts of.
struct Box {
    float min[3] = {};
    float max[3] = {};

    bool IsFinite() const {
        return std::all_of(min, max + 3, [](float value) { return std::isfinite(value); });
    }
};
// The box is read from the file as one piece, so it must be six floats without padding.
static_assert(sizeof(Box) == 6 * sizeof(float));

bool AreFinite(const float* values, std::size_t count) {
    // No early way out: the compiler then tests several at once.
    bool isFinite = true;
    // The comparison is false for infinities and for values that aren't numbers, so one test finds
    // both.
    for (std::size_t i = 0; i < count; ++i)
        isFinite &= std::fabs(values[i]) <= FLT_MAX;
    return isFinite;
}

template <class T>
T* Allocate(LitMeshArray& array, std::size_t count) {
    // Memory comes from malloc because LitMeshArray gives it back with free. The count is in
    // elements of T, so a caller that allocates single floats for vectors has to correct it.
    array.data.reset(std::malloc(count * sizeof(T)));
    if (!array.data) throw std::bad_alloc();
    array.count = count;
    return static_cast<T*>(array.data.get());
}

/// Returns the step to which they have been rounded.
template <class T>
float DecodePositions(const std::uint8_t* bytes, std::size_t count, const Box& box, float* out) {
    // The value 0 stands for the box's minimum and the largest value of T for its maximum. In 16
    // bits, an axis from 0 to 131.07 has a step of 131.07 / 65535 = 0.002, and the value 1000
    // becomes 2.0. Doubles keep the difference of two large floats from overflowing.
    double min[3], step[3];
    for (int axis = 0; axis < 3; ++axis) {
        min[axis] = box.min[axis];
        step[axis] = (double(box.max[axis]) - box.min[axis]) / std::numeric_limits<T>::max();
    }
    for (std::size_t i = 0; i < count; ++i) {
        T values[3];
        // Copied because the stored bytes needn't be aligned for T.
        std::memcpy(values, bytes + i * sizeof values, sizeof values);
        for (int axis = 0; axis < 3; ++axis)
            out[3 * i + axis] = float(min[axis] + values[axis] * step[axis]);
    }
    // The diagonal of one cell of the grid: steps of 1, 2 and 2 give 3.
    return float(std::hypot(step[0], step[1], step[2]));
}

// Only the direction counts, so the integers are brought to length 1 without scaling them first:
// (0, 0, -127) becomes (0, 0, -1). The lower limit of 1 on the squared length avoids a division by
// zero and changes nothing else, as no other integer vector is shorter than 1.
template <class T>
void DecodeNormals(const std::uint8_t* bytes, std::size_t count, float* out) {
    for (std::size_t i = 0; i < count; ++i) {
        T values[3];
        std::memcpy(values, bytes + i * sizeof values, sizeof values);
        const float x = values[0], y = values[1], z = values[2];
        // A normal without a direction stays without one.
        const float scale = 1 / std::sqrt(std::max(x * x + y * y + z * z, 1.0f));
        out[3 * i] = x * scale;
        out[3 * i + 1] = y * scale;
        out[3 * i + 2] = z * scale;
    }
}

std::size_t GetElementSize(std::uint8_t encoding) {
    // Bytes of one element by encoding; a number beyond the table gives 0. DecodeArray asks Suits
    // before it uses this.
    constexpr std::size_t sizes[] = {0, 12, 6, 3, 6, 3, 8, 4, 4, 2};
    return encoding < std::size(sizes) ? sizes[encoding] : 0;
}

// Relies on the order of the roles: texture coordinates come after the colors and before the
// vertex indices, and from there on all roles hold integers, the strip lengths included.
bool Suits(std::uint16_t role, std::uint8_t encoding) {
    if (role == LIT_ROLE_POSITIONS)
        return encoding >= LIT_ENCODE_FLOAT3 && encoding <= LIT_ENCODE_POSITION8;
    if (role == LIT_ROLE_NORMALS)
        return encoding == LIT_ENCODE_FLOAT3 || encoding == LIT_ENCODE_NORMAL16 ||
               encoding == LIT_ENCODE_NORMAL8;
    if (role == LIT_ROLE_COLORS) return encoding == LIT_ENCODE_COLOR;
    if (role < LIT_ROLE_VERTEX_INDICES) return encoding == LIT_ENCODE_FLOAT2;
    return encoding == LIT_ENCODE_UINT32 || encoding == LIT_ENCODE_UINT16;
}

/// The bytes of an array and how they are encoded.
struct Stored {
    std::uint8_t encoding = 0;
    LitByteReader elements;

    bool operator==(const Stored& other) const {
        // The encoding belongs to the comparison because equal bytes can mean different things:
        // four bytes are one 32-bit index or two 16-bit ones. Sizes are compared first, so that
        // memcmp stays within both.
        return encoding == other.encoding && elements.GetSize() == other.elements.GetSize() &&
               std::memcmp(elements.GetData(), other.elements.GetData(), elements.GetSize()) == 0;
    }
};

/// Decodes one geometry set and checks whatever OpenGL and the engine will trust in it.
class SetDecoder {
public:
    // Set and box are held by reference and must outlive the decoder. One decoder serves one set,
    // because what it remembers of the arrays isn't reset.
    SetDecoder(LitGeoSetData& set, const Box& box) : m_set(set), m_box(box) {}

    /// False when the set can't be used.
    bool Decode(LitByteReader content) {
        m_set.kind = content.Get<std::uint8_t>();
        m_set.normalBinding = content.Get<std::uint8_t>();
        m_set.colorBinding = content.Get<std::uint8_t>();
        // Bindings are 0 for none, 1 for one value for the whole set, 2 for one per primitive and
        // 3 for one per vertex or corner. Anything else is treated as none.
        if (m_set.normalBinding > 3) m_set.normalBinding = 0;
        if (m_set.colorBinding > 3) m_set.colorBinding = 0;
        const bool needsNormals = content.Get<std::uint8_t>() == 1;
        m_set.primitives = content.Get<std::uint32_t>();
        m_set.material = content.Get<std::uint32_t>();
        m_set.levelOfDetail = content.Get<std::int32_t>();
        m_set.triangles = content.Get<std::int32_t>();
        m_set.lighting = content.Get<std::uint8_t>();
        m_set.transparency = content.Get<std::uint8_t>();
        m_set.culling = content.Get<std::uint8_t>();
        m_set.frontFace = content.Get<std::uint8_t>();
        m_set.lineWidth = content.Get<float>();
        m_set.stipplePattern = content.Get<std::uint16_t>();
        m_set.stippleFactor = content.Get<std::uint16_t>();

        LitChunk chunk;
        while (GetChunk(content, chunk)) {
            // A chunk that is no array is passed over, unless it is marked as needed; then the set
            // can't be used.
            if (chunk.type == 0 || chunk.type >= LIT_ROLE_COUNT) {
                if (chunk.isNeeded) return false;
                continue;
            }
            if (!DecodeArray(chunk.type, chunk.content)) return false;
        }
        // From here on, all arrays are there and can be compared. Measure and ComputeNormals
        // follow indices and lengths without tests of their own, so they must come after
        // CheckPrimitives.
        if (!content.IsValid() || !CheckPrimitives()) return false;
        Measure();
        if (needsNormals) {
            // A set that asks for computed normals and brings some contradicts itself.
            if (Has(LIT_ROLE_NORMALS) || Has(LIT_ROLE_NORMAL_INDICES)) return false;
            m_set.areNormalsComputed = ComputeNormals();
            // Computed normals are made in the right number and need no check. Points and lines
            // get none and fall through to the usual check with the binding that was stored.
            if (m_set.areNormalsComputed) return CheckColors() && CheckTexCoords();
        }
        return CheckAttribute(m_set.normalBinding, LIT_ROLE_NORMALS, LIT_ROLE_NORMAL_INDICES) &&
               CheckColors() && CheckTexCoords();
    }

    /// Step to which the vertices have been rounded; 0 when they are as they were written.
    float GetStep() const { return m_step; }

private:
    const LitMeshArray& GetArray(std::uint16_t role) const {
        const LitMeshArray& array = m_set.arrays[role];
        // One step is enough: DecodeArray looks for an equal array from the lowest role upwards,
        // so the one it finds is never itself a reference to another.
        return array.sameAs ? m_set.arrays[array.sameAs] : array;
    }
    template <class T>
    const T* Get(std::uint16_t role) const {
        return static_cast<const T*>(GetArray(role).data.get());
    }
    std::size_t Count(std::uint16_t role) const { return GetArray(role).count; }
    bool Has(std::uint16_t role) const { return GetArray(role).data != nullptr; }

    bool DecodeArray(std::uint16_t role, LitByteReader content) {
        Stored stored;
        stored.encoding = content.Get<std::uint8_t>();
        content.Skip(3);
        const std::uint64_t count = content.Get<std::uint32_t>();
        // What others share mustn't change, not even where it was empty.
        if (m_stored[role].encoding || !Suits(role, stored.encoding)) return false;
        // A 32-bit count times at most 12 bytes can't overflow 64 bits. The part is tested before
        // any array is allocated, so a count that the content can't hold costs no memory.
        stored.elements = content.GetPart(count * GetElementSize(stored.encoding));
        if (!content.IsValid()) return false;
        // Keeps a view of the stored bytes, not a copy, for the comparison with later arrays.
        m_stored[role] = stored;

        // The highest unit plus one, not the number of arrays: coordinates for unit 2 alone give
        // 3, and units 0 and 1 stay empty.
        if (role >= LIT_ROLE_TEX_COORDS && role < LIT_ROLE_VERTEX_INDICES)
            m_set.texCoordUnits = std::max(m_set.texCoordUnits, role - LIT_ROLE_TEX_COORDS + 1);
        // Most sets index their normals like their vertices: one array then serves both.
        for (std::uint16_t other = LIT_ROLE_VERTEX_INDICES; other < role; ++other)
            if (m_stored[other].encoding && m_stored[other] == stored) {
                m_set.arrays[role].sameAs = other;
                // IsWithin looks up the maximum by role, so the sharing role needs it as well.
                m_maxima[role] = m_maxima[other];
                return true;
            }
        return DecodeElements(role, stored, count);
    }

    bool DecodeElements(std::uint16_t role, const Stored& stored, std::size_t count) {
        // A texture unit may have a place and no coordinates.
        if (count == 0) return true;
        LitMeshArray& array = m_set.arrays[role];
        const std::uint8_t* const bytes = stored.elements.GetData();
        const std::size_t size = stored.elements.GetSize();
        switch (stored.encoding) {
        case LIT_ENCODE_FLOAT3:
        case LIT_ENCODE_FLOAT2: {
            // Allocated as single floats and then counted in elements: ten positions are 120
            // bytes, or 30 floats, and the count is set back to 10.
            const std::size_t floats = size / sizeof(float);
            float* const values = Allocate<float>(array, floats);
            std::memcpy(values, bytes, size);
            array.count = count;
            return AreFinite(values, floats);
        }
        case LIT_ENCODE_POSITION16:
        case LIT_ENCODE_POSITION8: {
            // Tested here and not when the box is read, so that a broken box harms only the sets
            // that are quantised in it.
            if (!m_box.IsFinite()) return false;
            // The vectors are filled as a plain run of floats, three to each.
            float* const positions = &Allocate<sglVec3f>(array, count)->x;
            m_step = stored.encoding == LIT_ENCODE_POSITION16
                         ? DecodePositions<std::uint16_t>(bytes, count, m_box, positions)
                         : DecodePositions<std::uint8_t>(bytes, count, m_box, positions);
            return true;
        }
        case LIT_ENCODE_NORMAL16:
            DecodeNormals<std::int16_t>(bytes, count, &Allocate<sglVec3f>(array, count)->x);
            return true;
        case LIT_ENCODE_NORMAL8:
            DecodeNormals<std::int8_t>(bytes, count, &Allocate<sglVec3f>(array, count)->x);
            return true;
        case LIT_ENCODE_COLOR: {
            float* const colors = &Allocate<sglVec4f>(array, count)->x;
            // Runs over the bytes, four to a color: 255 becomes 1.0 and 51 becomes 0.2.
            for (std::size_t i = 0; i < size; ++i)
                colors[i] = bytes[i] / 255.0f;
            return true;
        }
        default:
            DecodeIndices(role, stored, count);
            return true;
        }
    }

    void DecodeIndices(std::uint16_t role, const Stored& stored, std::size_t count) {
        // Indices of either width end up as 32 bits, so the rest of the code knows a single type.
        auto* const indices = Allocate<std::uint32_t>(m_set.arrays[role], count);
        const std::uint8_t* const bytes = stored.elements.GetData();
        std::uint32_t maximum = 0;
        for (std::size_t i = 0; i < count; ++i) {
            if (stored.encoding == LIT_ENCODE_UINT16) {
                std::uint16_t value;
                std::memcpy(&value, bytes + i * sizeof value, sizeof value);
                indices[i] = value;
            } else {
                std::memcpy(indices + i, bytes + i * sizeof *indices, sizeof *indices);
            }
            // Found while decoding, so that the later test of a whole index array is one
            // comparison.
            maximum = std::max(maximum, indices[i]);
        }
        m_maxima[role] = maximum;
    }

    /// Each index names an element of the array.
    bool IsWithin(std::uint16_t indices, std::uint16_t elements) const {
        // A highest index of 7 needs at least 8 elements. An empty index array names nothing and
        // passes; whether it may be empty is for the callers to test.
        return Count(indices) == 0 || m_maxima[indices] < Count(elements);
    }

    /// Kinds with indices of their own for each attribute.
    bool IsIndexed() const {
        return m_set.kind == SGL_KIND_INDEXED_TRIANGLES ||
               m_set.kind == SGL_KIND_INDEXED_TRIANGLE_STRIPS ||
               m_set.kind == SGL_KIND_INDEXED_POLYGONS;
    }

    bool CheckPrimitives() const {
        // Widened before the products below: in 32 bits, 3 * 1,431,655,766 would wrap round to 2
        // and could match a tiny array.
        const std::size_t primitives = m_set.primitives, positions = Count(LIT_ROLE_POSITIONS);
        const std::size_t indices = Count(LIT_ROLE_VERTEX_INDICES);
        // A set without primitives or positions is refused, which lets the code below count on at
        // least one of each.
        if (primitives == 0 || positions == 0 ||
            !IsWithin(LIT_ROLE_VERTEX_INDICES, LIT_ROLE_POSITIONS))
            return false;
        // The kind decides which array holds the corners: four plain triangles need 12 positions,
        // four indexed ones 12 vertex indices. Kinds made of strips or polygons have a list of
        // lengths that must add up to the corners.
        switch (m_set.kind) {
        case SGL_KIND_POINTS:
            return positions == primitives;
        case SGL_KIND_LINES:
            return positions == 2 * primitives;
        case SGL_KIND_TRIANGLES:
            return positions == 3 * primitives;
        case SGL_KIND_LINE_STRIPS:
        case SGL_KIND_TRIANGLE_STRIPS:
            return CheckLengths(positions);
        case SGL_KIND_INDEXED_TRIANGLES:
            return indices == 3 * primitives;
        case SGL_KIND_INDEXED_TRIANGLE_STRIPS:
        case SGL_KIND_INDEXED_POLYGONS:
        case SGL_KIND_MONO_INDEXED_TRIANGLE_STRIPS:
            return CheckLengths(indices);
        default:
            return false;
        }
    }

    /// Here the positions are in the cache, and nobody waits for this thread.
    void Measure() {
        const auto* const positions = Get<sglVec3f>(LIT_ROLE_POSITIONS);
        const bool usesIndices = IsIndexed() || m_set.kind == SGL_KIND_MONO_INDEXED_TRIANGLE_STRIPS;
        const auto* const indices =
            usesIndices ? Get<std::uint32_t>(LIT_ROLE_VERTEX_INDICES) : nullptr;
        const std::size_t count = Count(usesIndices ? LIT_ROLE_VERTEX_INDICES : LIT_ROLE_POSITIONS);
        if (count == 0) return;
        // Starts at the first vertex in use, not at the origin, which would otherwise be drawn
        // into every bound. Positions that no index names are left out.
        sglVec3f min = positions[indices ? indices[0] : 0], max = min;
        for (std::size_t i = 1; i < count; ++i) {
            const sglVec3f p = positions[indices ? indices[i] : i];
            min = {std::min(min.x, p.x), std::min(min.y, p.y), std::min(min.z, p.z)};
            max = {std::max(max.x, p.x), std::max(max.y, p.y), std::max(max.z, p.z)};
        }
        m_set.bound.expandByPoint(min);
        m_set.bound.expandByPoint(max);
    }

    bool CheckLengths(std::size_t corners) const {
        // The number of lengths is compared first, because the sum below reads one for each
        // primitive.
        if (Count(LIT_ROLE_STRIP_LENGTHS) != m_set.primitives) return false;
        const auto* const lengths = Get<std::uint32_t>(LIT_ROLE_STRIP_LENGTHS);
        // Lengths of 3 and 5 need 8 corners. The 64-bit sum can't wrap, since fewer than 2^32
        // lengths of less than 2^32 each are added.
        return std::accumulate(lengths, lengths + m_set.primitives, std::uint64_t(0)) == corners;
    }

    // Indexed kinds need as many indices as the binding asks for, and each must lie within the
    // elements. For 12 triangles with 36 corners that is 12 at binding 2 and 36 at binding 3.
    // Other kinds, including strips with a single index list for everything, need the elements
    // themselves in that number, per primitive or per position.
    bool CheckAttribute(std::uint8_t binding, std::uint16_t elements, std::uint16_t indices) const {
        if (binding == 0) return true;
        // One value for the whole set needs no index, so the index array isn't looked at.
        if (binding == 1) return Count(elements) >= 1;
        if (IsIndexed())
            return Count(indices) ==
                       (binding == 2 ? m_set.primitives : Count(LIT_ROLE_VERTEX_INDICES)) &&
                   IsWithin(indices, elements);
        return Count(elements) == (binding == 2 ? m_set.primitives : Count(LIT_ROLE_POSITIONS));
    }
    bool CheckColors() const {
        return CheckAttribute(m_set.colorBinding, LIT_ROLE_COLORS, LIT_ROLE_COLOR_INDICES);
    }

    bool CheckTexCoords() const {
        bool hasAny = false;
        for (int unit = 0; unit < m_set.texCoordUnits; ++unit) {
            const std::uint16_t role = LIT_ROLE_TEX_COORDS + unit;
            if (Count(role) == 0) continue;
            hasAny = true;
            // All units share one index array, so its highest index must fit into each unit that
            // has coordinates. Without indices of its own, a unit needs one pair for each
            // position.
            if (IsIndexed() ? !IsWithin(LIT_ROLE_TEX_COORD_INDICES, role)
                            : Count(role) != Count(LIT_ROLE_POSITIONS))
                return false;
        }
        return !hasAny || !IsIndexed() ||
               Count(LIT_ROLE_TEX_COORD_INDICES) == Count(LIT_ROLE_VERTEX_INDICES);
    }

    /// For a set that was written without them; false for a kind that has none.
    bool ComputeNormals() {
        const auto* const positions = Get<sglVec3f>(LIT_ROLE_POSITIONS);
        const auto* const indices = Get<std::uint32_t>(LIT_ROLE_VERTEX_INDICES);
        const auto* const lengths = Get<std::uint32_t>(LIT_ROLE_STRIP_LENGTHS);
        const std::size_t primitives = m_set.primitives, vertices = Count(LIT_ROLE_POSITIONS);
        const std::size_t corners = Count(LIT_ROLE_VERTEX_INDICES);
        // Sets the binding along with the memory, and runs only for kinds that have normals, so
        // the others leave the set as it was.
        const auto makeNormals = [&](std::size_t count, std::uint8_t binding) {
            m_set.normalBinding = binding;
            return Allocate<sglVec3f>(m_set.arrays[LIT_ROLE_NORMALS], count);
        };
        switch (m_set.kind) {
        case SGL_KIND_TRIANGLES:
            CreaseNormalsTriangles(positions, vertices, makeNormals(vertices, 3));
            return true;
        case SGL_KIND_TRIANGLE_STRIPS: {
            // Plain strips use their vertices in order. With the indices 0, 1, 2 and so on, they
            // can go through the function for strips with a single index list.
            std::vector<std::uint32_t> inOrder(vertices);
            std::iota(inOrder.begin(), inOrder.end(), 0);
            CreaseNormalsMonoIndexedStrips(positions, lengths, inOrder.data(), primitives, vertices,
                                           makeNormals(vertices, 3));
            return true;
        }
        case SGL_KIND_MONO_INDEXED_TRIANGLE_STRIPS:
            // One normal for each vertex, found by the same index as its position, so no normal
            // indices are needed.
            CreaseNormalsMonoIndexedStrips(positions, lengths, indices, primitives, vertices,
                                           makeNormals(vertices, 3));
            return true;
        case SGL_KIND_INDEXED_TRIANGLES:
            CreaseNormalsIndexedTriangles(positions, indices, primitives, makeNormals(corners, 3));
            break;
        case SGL_KIND_INDEXED_TRIANGLE_STRIPS:
            CreaseNormalsIndexedStrips(positions, lengths, indices, primitives, corners,
                                       makeNormals(corners, 3));
            break;
        case SGL_KIND_INDEXED_POLYGONS:
            FlatNormals(makeNormals(primitives, 2));
            break;
        default:
            return false;
        }
        // The kinds that reach this point look up normals by indices of their own. The normals
        // were written in the order of use, so the indices just count up: two triangles have six
        // normals and the indices 0 to 5.
        auto* const inOrder =
            Allocate<std::uint32_t>(m_set.arrays[LIT_ROLE_NORMAL_INDICES], Count(LIT_ROLE_NORMALS));
        std::iota(inOrder, inOrder + Count(LIT_ROLE_NORMALS), 0);
        return true;
    }

    /// One a polygon.
    void FlatNormals(sglVec3f* normals) const {
        const auto* const positions = Get<sglVec3f>(LIT_ROLE_POSITIONS);
        const auto* corner = Get<std::uint32_t>(LIT_ROLE_VERTEX_INDICES);
        const auto* const lengths = Get<std::uint32_t>(LIT_ROLE_STRIP_LENGTHS);
        // The step to the next polygon adds the current length before the counter moves on.
        for (std::size_t polygon = 0; polygon < m_set.primitives; corner += lengths[polygon++]) {
            sglVec3d sum;
            for (std::size_t i = 2; i < lengths[polygon]; ++i) {
                // Read inside the loop, so that a polygon without corners doesn't touch an index
                // past the end. Differences in doubles keep small polygons far from the origin
                // exact.
                const sglVec3d origin(positions[corner[0]]);
                // Sums the cross products of the fan around the first corner, which also gives a
                // polygon with a dent the right side. The unit square in the x-y plane gives (0,
                // 0, 1) twice, so (0, 0, 2), and (0, 0, 1) after scaling.
                sum += (sglVec3d(positions[corner[i - 1]]) - origin)
                           .cross(sglVec3d(positions[corner[i]]) - origin);
            }
            normals[polygon] = sglVec3f(sum.normalized());
        }
    }

    LitGeoSetData& m_set;
    const Box& m_box;
    // By role; an encoding of 0 means that the role hasn't been read yet.
    std::array<Stored, LIT_ROLE_COUNT> m_stored;
    // Highest value of each integer array, by role; stays 0 for an empty one.
    std::array<std::uint32_t, LIT_ROLE_COUNT> m_maxima{};
    float m_step = 0;
};

} // namespace

// The order of the reads is the layout in the file and must not change.
void LitNodeData::Read(LitByteReader content) {
    layer = content.Get<std::int32_t>();
    area = content.Get<float>();
    volume = content.Get<float>();
    content.GetArray(triple, std::size(triple));
    content.GetArray(vectors, std::size(vectors));
    kind = content.Get<std::uint8_t>();
    content.Skip(3);
    merge = content.Get<std::int32_t>();
    layerName = content.GetString();
    description = content.GetString();
    nodeName = content.GetString();
    // -1 is also the value that both have before anything is read.
    for (float* value : {&area, &volume})
        if (!std::isfinite(*value)) *value = -1;
    // One bad component clears all nine, because the vectors are of no use in part.
    if (!AreFinite(vectors, std::size(vectors)))
        std::fill(std::begin(vectors), std::end(vectors), 0.0f);
}

void LitNodeData::CopyTo(CLitUserData& data) const {
    // Copies everything but nodeName, which Write also takes apart from the user data.
    data.m_nLayer = layer;
    data.m_fArea = area;
    data.m_fVolume = volume;
    std::copy(std::begin(triple), std::end(triple), data.m_nTriple);
    data.setVectors(vectors);
    data.m_nKind = kind;
    data.m_nMerge = merge;
    data.m_strLayerName = layerName.toStdString();
    data.m_strDescription = description.toStdString();
}

std::size_t LitGeodeData::GetSize() const {
    // Millions of empty ones fill the memory, too.
    constexpr std::size_t objectSize = 1000;
    // One set with 100 positions and 300 indices comes to 2000 + 1200 + 1200 = 4400 bytes. An
    // array that refers to another has no data and so isn't counted twice.
    std::size_t size = (1 + sets.size()) * objectSize;
    for (const LitGeoSetData& set : sets)
        for (std::uint16_t role = 1; role < LIT_ROLE_COUNT; ++role) {
            const std::size_t element = role >= LIT_ROLE_VERTEX_INDICES ? 4
                                        : role == LIT_ROLE_COLORS       ? 16
                                                                        : 12;
            if (set.arrays[role].data) size += set.arrays[role].count * element;
        }
    return size;
}

LitGeodeData DecodeGeode(LitByteReader payload, const std::function<bool(const QString&)>& isWanted,
                         float roundedTo) {
    LitGeodeData geode;
    // The caller's step is where the record starts from; coarser steps of its sets raise it.
    geode.roundedTo = roundedTo;
    Box box;
    LitChunk chunk;
    while (GetChunk(payload, chunk)) {
        LitByteReader& content = chunk.content;
        switch (chunk.type) {
        case LIT_CHUNK_IDENT:
            geode.ident = content.GetString();
            // With the identifier ahead of the sets, an unwanted geode costs next to nothing, as
            // nothing after it is decoded.
            if (isWanted && !isWanted(geode.ident)) {
                geode.isWanted = false;
                return geode;
            }
            break;
        case LIT_CHUNK_NODE_DATA:
            geode.node.Read(content);
            break;
        case LIT_CHUNK_BOX:
            box = content.Get<Box>();
            break;
        case LIT_CHUNK_MATERIAL:
            geode.materials.emplace_back(reinterpret_cast<const char*>(content.GetData()),
                                         content.GetSize());
            break;
        case LIT_CHUNK_GEO_SET: {
            // A new set each time, so that what a failed one has allocated goes with it.
            LitGeoSetData set;
            SetDecoder decoder(set, box);
            if (decoder.Decode(content)) {
                // The set is moved away while the decoder still refers to it; GetStep uses only
                // the decoder's own value.
                geode.sets.push_back(std::move(set));
                geode.roundedTo = std::max(geode.roundedTo, decoder.GetStep());
            } else {
                ++geode.damagedSets;
            }
            break;
        }
        case LIT_CHUNK_ROUNDED:
            // Replaces the step outright, even a larger one from sets that came earlier. A value
            // that isn't finite is ignored.
            if (const auto step = content.Get<float>(); std::isfinite(step)) geode.roundedTo = step;
            break;
        default:
            // Whoever wrote it says that the geode means nothing without it.
            if (chunk.isNeeded) {
                geode.sets.clear();
                ++geode.damagedSets;
                return geode;
            }
        }
    }
    // The chunks ended in the middle of something. The sets decoded so far stay, and the count
    // makes the loader report the file as incomplete.
    if (!payload.IsValid()) ++geode.damagedSets;
    return geode;
}
