#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

namespace platform {

/// A frame-buffer object with colour, depth and stencil of a size of its own, to draw out of sight
/// with any context. Belongs to the context that is current when it is made; that one is current
/// whenever it is used or destroyed.
class GlTarget {
public:
    using Pixel = std::array<std::uint8_t, 4>;

    /// `samples` above 0 asks for anti-aliasing; the driver may give fewer. Null when the driver
    /// can't.
    static std::unique_ptr<GlTarget> create(int width, int height, int samples = 0);
    ~GlTarget();
    GlTarget(const GlTarget&) = delete;
    GlTarget& operator=(const GlTarget&) = delete;

    /// Draws go here, with the viewport on the whole of it, until `pop` brings back frame buffer
    /// and viewport.
    void push();
    void pop();

    int width() const { return m_width; }
    int height() const { return m_height; }
    /// Red, green, blue and alpha of all pixels, rows from the bottom up, no gaps.
    std::vector<Pixel> read() const;

private:
    GlTarget(int width, int height) : m_width(width), m_height(height) {}

    struct Buffer {
        unsigned object = 0;
        unsigned color = 0;
        unsigned depth = 0;
    };
    bool build(Buffer& buffer, int samples, bool withDepth);
    static void release(Buffer& buffer);

    int m_width;
    int m_height;
    Buffer m_drawn;
    // What the samples are resolved into; unused without them.
    Buffer m_resolved;
    std::array<int, 2> m_savedBuffers{};
    std::array<int, 4> m_savedViewport{};
};

} // namespace platform
