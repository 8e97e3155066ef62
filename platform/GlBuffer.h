#pragma once

#include <cstddef>
#include <span>
#include <vector>

namespace platform {

/// Vertices that seldom change: in a buffer object that the program's contexts share, or in plain
/// memory for a context that can't use one. Needs a current context only to be bound.
class GlBuffer {
public:
    GlBuffer() = default;
    ~GlBuffer();
    GlBuffer(const GlBuffer&) = delete;
    GlBuffer& operator=(const GlBuffer&) = delete;

    void assign(std::span<const std::byte> content);
    /// Binds it as GL_ARRAY_BUFFER, which glPopClientAttrib undoes. Returns the address of the
    /// content as glVertexPointer and its like want it.
    std::size_t bind();

private:
    std::vector<std::byte> m_content;
    unsigned m_name = 0;
    bool m_uploaded = false;
};

} // namespace platform
