#pragma once

#include "sgl/base/sglObject.h"

#include <cstdlib>
#include <memory>

/// An array that any number of geometry sets and textures read; the last to let go frees it. How
/// many elements it has is known to whoever put them in.
class sglDataPtr : public sglObject {
public:
    /// Null when there is no array.
    virtual void* getData() const = 0;
};

/// Owns an array made with new[].
template <typename T>
class sglDeleteableDataPtr : public sglDataPtr {
public:
    explicit sglDeleteableDataPtr(T* array) : m_array(array) {}
    explicit sglDeleteableDataPtr(std::unique_ptr<T[]> array) : m_array(std::move(array)) {}

    void* getData() const override { return m_array.get(); }
    T* getArray() const { return m_array.get(); }

private:
    const std::unique_ptr<T[]> m_array;
};

/// Owns a block made with malloc.
class sglFreeableDataPtr : public sglDataPtr {
public:
    explicit sglFreeableDataPtr(void* block) : m_block(block, &std::free) {}

    void* getData() const override { return m_block.get(); }
    /// Hands the block to the caller, who frees it; for the only holder.
    void* takeData() { return m_block.release(); }

private:
    std::unique_ptr<void, decltype(&std::free)> m_block;
};
