/*
 * Scales uncompressed images by weighted averages, for the mipmaps and for sizes the driver
 * doesn't take. An Axis describes one direction: for each new texel, a run of old ones and their
 * weights. halveImage and resizeImage build one Axis for the columns and one for the rows, and
 * differ only in how they do so. resample then picks the component type, makes room in the
 * destination and sums the old texels, weighted by row and by column.
 */
#include "sgl/texture/sglTexture2D.h"

#include "sgl/base/sglOStream.h"

#include <algorithm>
#include <cmath>
#include <type_traits>

namespace {

/// Which texels of a line of the source each texel of the new line is made of, and by what share.
class Axis {
public:
    struct Span {
        // Counts from the start of the whole line, border included.
        int first;
        // An index rather than a pointer, because m_weights moves while it grows.
        std::size_t weight; ///< place of the first weight
        int count;
    };

    /// Pairs of neighbours; an odd last one is left out, a single one stays.
    static Axis halved(int size, bool border) {
        Axis axis(size, border);
        const int inside = axis.m_inside;
        // 5 texels give the pairs 0-1 and 2-3, each texel with a weight of 1/2. For a single texel
        // the end is held at 1, so it gets the full weight.
        for (int i = 0; i < std::max(inside / 2, 1); ++i)
            axis.add(2 * i, std::min(2 * i + 2, inside));
        return axis.closed();
    }

    /// Areas of the old line when the new one is shorter, points between two texels otherwise.
    static Axis resized(int size, int newSize, bool border) {
        Axis axis(size, border);
        const int inside = axis.m_inside;
        const int newInside = newSize - 2 * border;
        const bool shorter = newInside < inside;
        // Shrinking 5 to 2 has a step of 2.5: the first texel takes 0.4, 0.4 and 0.2 of texels 0
        // to 2. Growing 2 to 3 has a step of 0.5, so the middle texel is half of each, and the
        // outer ones match the old ends. The case of 1 avoids a division by 0.
        const double step = shorter          ? double(inside) / newInside
                            : newInside == 1 ? inside - 1
                                             : double(inside - 1) / (newInside - 1);
        for (int i = 0; i < newInside; ++i)
            axis.add(i * step, i * step + (shorter ? step : 1));
        return axis.closed();
    }

    int size() const { return int(m_spans.size()); }
    const Span& operator[](int i) const { return m_spans[i]; }
    const double* weights(const Span& span) const { return m_weights.data() + span.weight; }

private:
    Axis(int size, bool border) : m_border(border), m_inside(size - 2 * border) {
        // Spans are stored in the order of the new line, so the border texel comes before the
        // inner ones and closed() adds the other last.
        if (border) addBorder(0);
    }

    // Ends the building: the contents move into the result and this object must not be used
    // further.
    Axis closed() {
        if (m_border) addBorder(m_inside + 1);
        return std::move(*this);
    }

    // A single weight of 1 copies the border texel instead of mixing it with the inside.
    void addBorder(int place) {
        m_spans.push_back({place, m_weights.size(), 1});
        m_weights.push_back(1);
    }

    /// The texels from `start` to `end`, by how much of them lies between.
    void add(double start, double end) {
        // start and end count without the border. The limit keeps a start that rounding pushed to
        // the end of the line on the last texel.
        Span span{std::min(int(start), m_inside - 1), m_weights.size(), 0};
        // At least one texel is taken, even if the range is empty by rounding.
        for (int i = span.first; i < m_inside && (i < end || span.count == 0); ++i, ++span.count)
            m_weights.push_back((std::min(end, i + 1.) - std::max(start, double(i))) /
                                (end - start));
        // From here the place counts with the border, as resample needs it.
        span.first += m_border;
        m_spans.push_back(span);
    }

    bool m_border;
    int m_inside;
    std::vector<Span> m_spans;
    std::vector<double> m_weights;
};

// Never more than 4, the length of the sums in resample.
int getComponentCount(GLenum format) {
    switch (format) {
    case GL_RGB:
    case GL_BGR:
        return 3;
    case GL_RGBA:
    case GL_BGRA:
        return 4;
    case GL_LUMINANCE_ALPHA:
    case GL_DUDV_ATI:
        return 2;
    default:
        return 1;
    }
}

// Conversion to a whole type cuts off the fraction, so 2.9999999999 would become 2. The nudge goes
// away from 0, which serves negative values too.
template <typename T>
T toComponent(double value) {
    if constexpr (std::is_floating_point_v<T>) return T(value);
    // Sums of fractions can miss a whole number by a hair.
    else
        return T(value + std::copysign(1e-6, value));
}

// Source rows must follow each other without padding, and so do the new ones. The source must not
// be the block that is written.
template <typename T>
void resample(const T* source, int width, int components, const Axis& columns, const Axis& rows,
              T* to) {
    for (int y = 0; y < rows.size(); ++y) {
        const Axis::Span& row = rows[y];
        for (int x = 0; x < columns.size(); ++x) {
            const Axis::Span& column = columns[x];
            double sums[4] = {};
            for (int i = 0; i < row.count; ++i) {
                const T* from =
                    source + (std::size_t(row.first + i) * width + column.first) * components;
                for (int j = 0; j < column.count; ++j) {
                    // The share of a texel is the product of both directions: halving 10, 20 over
                    // 30, 40 weighs each by 1/4 and gives 25.
                    const double weight = rows.weights(row)[i] * columns.weights(column)[j];
                    for (int c = 0; c < components; ++c)
                        sums[c] += weight * double(*from++);
                }
            }
            for (int c = 0; c < components; ++c)
                *to++ = toComponent<T>(sums[c]);
        }
    }
}

/// Makes the buffer as long as needed, keeping the block where that is possible.
bool reserve(sglPixels& buffer, std::size_t size) {
    // When realloc fails, the old block is still valid and stays with the buffer. When it
    // succeeds, the old pointer is void, so it is released first; reset would free it again.
    void* const block = std::realloc(buffer.get(), size);
    if (!block) return false;
    buffer.release();
    buffer.reset(static_cast<std::uint8_t*>(block));
    return true;
}

bool resample(GLenum format, GLenum type, int width, const void* source, const Axis& columns,
              const Axis& rows, sglPixels& destination) {
    const int components = getComponentCount(format);
    // The argument serves only to carry the component type; its value isn't used.
    const auto run = [&](auto component) {
        using T = decltype(component);
        // Starting with sizeof makes the whole product std::size_t, so large images don't overflow
        // int.
        const std::size_t size = sizeof(T) * components * columns.size() * rows.size();
        if (!reserve(destination, size)) return false;
        resample(static_cast<const T*>(source), width, components, columns, rows,
                 reinterpret_cast<T*>(destination.get()));
        return true;
    };
    switch (type) {
    case GL_BYTE:
        return run(std::int8_t());
    case GL_UNSIGNED_BYTE:
        return run(std::uint8_t());
    case GL_SHORT:
        return run(std::int16_t());
    case GL_UNSIGNED_SHORT:
        return run(std::uint16_t());
    case GL_INT:
        return run(std::int32_t());
    case GL_UNSIGNED_INT:
        return run(std::uint32_t());
    case GL_FLOAT:
        return run(float());
    // Other types, such as packed ones, leave the destination as it was. fitImage and
    // buildMipmapImages therefore test for an empty buffer too.
    default:
        return true;
    }
}

/// Says on the log why an image can't be scaled.
bool canScale(GLenum type, const char* caller, const char* noun) {
    if (type == 0) {
        sglOStream(SGL_WARNING) << caller << " doesn't support compressed " << noun << std::endl;
        return false;
    }
    if (type == GL_BITMAP) {
        sglOStream(SGL_WARNING) << caller << " currently doesn't support bitmap " << noun
                                << std::endl;
        return false;
    }
    return true;
}

} // namespace

bool sglTexture2D::halveImage(GLenum format, GLenum type, int& width, int& height, bool border,
                              const void* source, sglPixels& destination) {
    if (!canScale(type, "sglTexture2D::halveImage()", "textures")) return false;
    const Axis columns = Axis::halved(width, border);
    const Axis rows = Axis::halved(height, border);
    if (!resample(format, type, width, source, columns, rows, destination)) return false;
    // Changed only on success. The sizes include the border: 66 becomes 34.
    width = columns.size();
    height = rows.size();
    return true;
}

// The new sizes include the border too and must leave at least 1 texel inside.
bool sglTexture2D::resizeImage(GLenum format, GLenum type, int oldWidth, int oldHeight, bool border,
                               int newWidth, int newHeight, const void* source,
                               sglPixels& destination) {
    if (!canScale(type, "sglTexture2D::resizeImage()", "images")) return false;
    return resample(format, type, oldWidth, source, Axis::resized(oldWidth, newWidth, border),
                    Axis::resized(oldHeight, newHeight, border), destination);
}
