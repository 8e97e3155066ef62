#pragma once

#include <cstddef>
#include <memory>
#include <vector>

/// Objects that are made once and used again from pass to pass. They keep their addresses.
template <typename T>
class sglStore {
public:
    /// The next object, as its last user left it.
    T& take() {
        if (m_used == m_blocks.size() * BLOCK) m_blocks.push_back(std::make_unique<T[]>(BLOCK));
        T& object = m_blocks[m_used / BLOCK][m_used % BLOCK];
        ++m_used;
        return object;
    }
    /// Gives back all objects at once.
    void rewind() { m_used = 0; }
    std::size_t getNumUsed() const { return m_used; }

private:
    static constexpr std::size_t BLOCK = 128;

    std::vector<std::unique_ptr<T[]>> m_blocks;
    std::size_t m_used = 0;
};
