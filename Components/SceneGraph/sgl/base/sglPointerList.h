#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iterator>

/// A list of plain pointers that holds a single one in itself. Most nodes have one parent and most
/// groups one child: reaching it then takes no allocation and no further trip to memory.
template <typename T>
class sglPointerList {
public:
    sglPointerList() = default;
    sglPointerList(const sglPointerList&) = delete;
    sglPointerList& operator=(const sglPointerList&) = delete;
    ~sglPointerList() {
        if (m_capacity > 1) delete[] m_many;
    }

    std::size_t size() const { return m_size; }
    std::size_t capacity() const { return m_capacity; }
    bool empty() const { return m_size == 0; }

    T** begin() { return m_capacity > 1 ? m_many : &m_one; }
    T* const* begin() const { return m_capacity > 1 ? m_many : &m_one; }
    T** end() { return begin() + m_size; }
    T* const* end() const { return begin() + m_size; }
    auto rbegin() const { return std::make_reverse_iterator(end()); }
    auto rend() const { return std::make_reverse_iterator(begin()); }
    T*& operator[](std::size_t index) { return begin()[index]; }
    T* operator[](std::size_t index) const { return begin()[index]; }
    T* back() const { return end()[-1]; }

    void push_back(T* pointer) { insert(m_size, pointer); }
    void insert(std::size_t index, T* pointer) {
        if (m_size == m_capacity) grow();
        std::copy_backward(begin() + index, end(), end() + 1);
        begin()[index] = pointer;
        ++m_size;
    }
    void erase(std::size_t index) {
        std::copy(begin() + index + 1, end(), begin() + index);
        --m_size;
    }
    /// Takes out every entry of the pointer and answers how many there were.
    std::size_t eraseAll(const T* pointer) {
        const auto count = std::uint32_t(end() - std::remove(begin(), end(), pointer));
        m_size -= count;
        return count;
    }

private:
    void grow() {
        T** const larger = new T*[2 * std::size_t(m_capacity)];
        std::copy(begin(), end(), larger);
        if (m_capacity > 1) delete[] m_many;
        m_many = larger;
        m_capacity *= 2;
    }

    union {
        T* m_one = nullptr;
        T** m_many;
    };
    std::uint32_t m_size = 0;
    std::uint32_t m_capacity = 1;
};
