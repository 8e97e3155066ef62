/*
 * Turns a data holder, an offset and a stride into element addresses, and reads elements of any
 * supported type as vectors. Each set() stores the holder, derives stride and address, and settles
 * whether the array is usable. For attributes that rests on the subclass's supports(), and the
 * typed readers count on it: they check neither type nor size again. Normals and colours are
 * scaled to unit ranges, while positions and texture coordinates keep their values.
 */
#include "sgl/geosets/sglGeoSetDataPtr.h"

#include "sgl/base/sglOStream.h"
#include "sgl/geosets/sglTexCoordPtr.h"

#include <algorithm>
#include <limits>
#include <type_traits>

namespace {

/// Calls `function` with an element's address as the type that the code stands for.
template <typename Function>
auto withType(int type, const void* element, Function&& function) {
    // The return type is deduced, so `function` must return the same type for every element type.
    // Codes without a case are read as floats.
    switch (type) {
    case SGL_BYTE:
        return function(static_cast<const std::int8_t*>(element));
    case SGL_UNSIGNED_BYTE:
        return function(static_cast<const std::uint8_t*>(element));
    case SGL_SHORT:
        return function(static_cast<const std::int16_t*>(element));
    case SGL_UNSIGNED_SHORT:
        return function(static_cast<const std::uint16_t*>(element));
    case SGL_INT:
        return function(static_cast<const std::int32_t*>(element));
    case SGL_UNSIGNED_INT:
        return function(static_cast<const std::uint32_t*>(element));
    case SGL_DOUBLE:
        return function(static_cast<const double*>(element));
    default:
        return function(static_cast<const float*>(element));
    }
}

/// As OpenGL reads colours and normals: the whole range of an integer type stands for -1 to 1, or
/// for 0 to 1 when it has no sign.
template <typename T>
float normalized(T value) {
    // Has to be decided at compile time, since make_unsigned_t doesn't exist for floating-point
    // types.
    if constexpr (std::is_floating_point_v<T>) {
        return float(value);
    } else {
        // For a signed byte the range is 255: -128 gives -255 / 255 = -1, 127 gives 1, and 0 gives
        // 1 / 255 rather than 0. In double, 2 * value + 1 is exact for 32-bit integers too, where
        // int would overflow.
        const double range = std::numeric_limits<std::make_unsigned_t<T>>::max();
        return float((std::is_signed_v<T> ? 2.0 * double(value) + 1 : double(value)) / range);
    }
}

/// Components that aren't there keep what `result` holds.
sglVec4f readNormalized(const sglMultiTypePtr& pointer, std::size_t i, sglVec4f result) {
    withType(pointer.getType(), pointer.getElement(i), [&](const auto* element) {
        // `result` has four places, so the pointer's size must not exceed 4; supports() sees to
        // that for usable arrays.
        for (int c = 0; c < pointer.getSize(); ++c)
            result[c] = normalized(element[c]);
    });
    return result;
}

/// Of the types whose values OpenGL takes as they are.
bool isCoordinateType(int type) {
    return type == SGL_SHORT || type == SGL_INT || type == SGL_FLOAT || type == SGL_DOUBLE;
}

} // namespace

int sglGetElementTypeSize(int type) {
    // In the order of sglElementType. The 0 for unknown codes is what makes sglColorPtr::supports
    // refuse them.
    static constexpr int sizes[] = {1, 1, 2, 2, 4, 4, 4, 8};
    return type >= SGL_BYTE && type <= SGL_DOUBLE ? sizes[type] : 0;
}

void* sglGeoSetDataPtr::getAddress(std::ptrdiff_t offset) const {
    char* const data = m_holder ? static_cast<char*>(m_holder->getData()) : nullptr;
    // Tested before the offset is added, so that a missing array stays null and isUsable can tell.
    return data ? data + offset : nullptr;
}

void sglIndexPtr::set(sglRef<sglDataPtr> holder, std::ptrdiff_t offset, int stride) {
    constexpr int size = sizeof(std::uint32_t);
    setData(std::move(holder), stride);
    if (stride % size != 0)
        sglOStream(1) << "sglIndexPtr::set() stride: " << stride
                      << " is not a multiple of index type size" << std::endl;
    // Bytes become elements: stride 12 gives 3, and 0 gives 1 for packed numbers.
    m_elementStride = stride ? stride >> 2 : 1;
    // Fetched once, after setData has stored the holder. If the holder's array moves, set() must
    // be called again.
    m_elements = static_cast<std::uint32_t*>(getAddress(offset));
}

void sglMultiTypePtr::set(sglRef<sglDataPtr> holder, int type, int size, std::ptrdiff_t offset,
                          int stride) {
    setData(std::move(holder), stride);
    m_type = type;
    m_size = size;
    // Three packed floats give 3 * 4 = 12 bytes.
    m_byteStride = stride ? stride : size * sglGetElementTypeSize(type);
    // A negative stride leaves no address, and so makes the array unusable.
    m_elements = stride < 0 ? nullptr : getAddress(offset);
    // A virtual call, so the subclass decides. It also works from the constructor of
    // sglTexCoordPtr, where that class's override is already in place.
    m_usable = m_elements && supports(type, size);
}

bool sglVertexPtr::supports(int type, int size) const {
    return isCoordinateType(type) && size >= 2 && size <= 4;
}

template <typename T>
sglVec3<T> sglVertexPtr::getPoint(std::size_t i) const {
    return withType(getType(), getElement(i), [this](const auto* p) -> sglVec3<T> {
        if (getSize() == 2) return {T(p[0]), T(p[1]), 0};
        // The size is tested first, so that p[3] is read only where it exists. A fourth component
        // of 0 can't divide, and the others are taken as they are.
        if (getSize() == 3 || p[3] == 0) return {T(p[0]), T(p[1]), T(p[2])};
        // Converted before dividing, so integers keep their fractions: (1, 2, 3, 2) gives (0.5, 1,
        // 1.5).
        return sglVec3<T>{T(p[0]), T(p[1]), T(p[2])} / T(p[3]);
    });
}
// The template's body is only in this file, so the types that others use are instantiated here.
template sglVec3<float> sglVertexPtr::getPoint(std::size_t) const;
template sglVec3<double> sglVertexPtr::getPoint(std::size_t) const;

bool sglNormalPtr::supports(int type, int size) const {
    return size == 3 && (type == SGL_BYTE || isCoordinateType(type));
}

sglVec3f sglNormalPtr::getNormal(std::size_t i) const {
    // Floats need no scaling and are read in one piece, as supports() admits only three
    // components. The length isn't brought to 1.
    if (getType() == SGL_FLOAT) return *static_cast<const sglVec3f*>(getElement(i));
    return readNormalized(*this, i, {}).xyz();
}

bool sglColorPtr::supports(int type, int size) const {
    return sglGetElementTypeSize(type) && (size == 3 || size == 4);
}

sglVec4f sglColorPtr::getColor(std::size_t i) const {
    // The last 1 is the alpha that colours of three components keep.
    return readNormalized(*this, i, {0, 0, 0, 1});
}

bool sglTexCoordPtr::supports(int type, int size) const {
    return isCoordinateType(type) && size >= 1 && size <= 4;
}

sglVec4f sglTexCoordPtr::getTexCoord(std::size_t i) const {
    return withType(getType(), getElement(i), [this](const auto* element) {
        // Two components (0.5, 2) become (0.5, 2, 0, 1); integers aren't scaled.
        sglVec4f result{0, 0, 0, 1};
        for (int c = 0; c < getSize(); ++c)
            result[c] = float(element[c]);
        return result;
    });
}
