#pragma once

#include "sgl/geosets/sglDataPtr.h"
#include "sgl/sglVec.h"

#include <cstddef>
#include <cstdint>

/// Type of one component of an array's elements, by the numbers that files hold.
enum sglElementType : int {
    SGL_BYTE,
    SGL_UNSIGNED_BYTE,
    SGL_SHORT,
    SGL_UNSIGNED_SHORT,
    SGL_INT,
    SGL_UNSIGNED_INT,
    SGL_FLOAT,
    SGL_DOUBLE,
};

/// Bytes of one component.
int sglGetElementTypeSize(int type);

/// Where a geometry set finds one of its arrays inside a data holder. Offsets and strides are in
/// bytes; stride 0 stands for packed elements.
class sglGeoSetDataPtr {
public:
    sglDataPtr* getHolder() const { return m_holder.get(); }
    /// The stride as it was given.
    int getStride() const { return m_stride; }

protected:
    void setData(sglRef<sglDataPtr> holder, int stride) {
        m_holder = std::move(holder);
        m_stride = stride;
    }
    /// Null without a holder or its array.
    void* getAddress(std::ptrdiff_t offset) const;

private:
    sglRef<sglDataPtr> m_holder;
    int m_stride = 0;
};

/// An array of unsigned 32-bit numbers: indices, or the lengths of strips.
class sglIndexPtr : public sglGeoSetDataPtr {
public:
    void set(sglRef<sglDataPtr> holder, std::ptrdiff_t offset = 0, int stride = 0);

    /// There is an array, and its stride isn't negative.
    bool isUsable() const { return m_elements && getStride() >= 0; }
    std::uint32_t* getElements() const { return m_elements; }
    /// Counted in elements.
    int getElementStride() const { return m_elementStride; }
    std::uint32_t operator[](std::size_t i) const {
        return m_elements[std::ptrdiff_t(i) * m_elementStride];
    }

private:
    std::uint32_t* m_elements = nullptr;
    int m_elementStride = 0;
};

/// An array of elements with any type and number of components.
class sglMultiTypePtr : public sglGeoSetDataPtr {
public:
    void set(sglRef<sglDataPtr> holder, int type, int size, std::ptrdiff_t offset, int stride);

    /// There is an array, of a type and size that this attribute can have.
    bool isUsable() const { return m_usable; }
    int getType() const { return m_type; }
    /// Number of components.
    int getSize() const { return m_size; }
    /// From one element to the next.
    int getByteStride() const { return m_byteStride; }
    void* getElements() const { return m_elements; }
    void* getElement(std::size_t i) const {
        return static_cast<char*>(m_elements) + std::ptrdiff_t(i) * m_byteStride;
    }

protected:
    sglMultiTypePtr() = default;
    ~sglMultiTypePtr() = default;

private:
    virtual bool supports(int type, int size) const = 0;

    void* m_elements = nullptr;
    int m_type = SGL_FLOAT;
    int m_size = 0;
    int m_byteStride = 0;
    bool m_usable = false;
};

/// Positions of 2, 3 or 4 components: shorts, ints, floats or doubles.
class sglVertexPtr : public sglMultiTypePtr {
public:
    /// z is 0 where it isn't given, and a fourth component divides the others.
    template <typename T>
    sglVec3<T> getPoint(std::size_t i) const;

private:
    bool supports(int type, int size) const override;
};

/// Normals: three components of a signed type.
class sglNormalPtr : public sglMultiTypePtr {
public:
    /// Integers stand for -1 to 1.
    sglVec3f getNormal(std::size_t i) const;

private:
    bool supports(int type, int size) const override;
};

/// Colours of 3 or 4 components of any type.
class sglColorPtr : public sglMultiTypePtr {
public:
    /// Integers stand for 0 to 1; alpha is 1 where it isn't given.
    sglVec4f getColor(std::size_t i) const;

private:
    bool supports(int type, int size) const override;
};
