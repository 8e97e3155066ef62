/*
 * Decodes bitmap files into RGB or RGBA images and registers itself for "bmp" at program start.
 * The whole file is loaded first, then the headers are read, either of the single bitmap or of the
 * largest one in an array. loadImageBMP() checks them before it makes an image, because the
 * decoders rely on these checks. Pixels of 24 and 32 bits are copied directly; smaller ones are
 * indexes that Painter looks up in the palette, which has to be read before the pixels. Any
 * failure gives an empty image.
 */
#include "sgl/base/sglOStream.h"
#include "sgl/io/sglImageFormat.h"

#include <algorithm>
#include <array>

// Windows and OS/2 bitmaps: numbers are little-endian, rows go from the bottom up.
namespace {

constexpr std::size_t fileHeaderSize = 14;
constexpr std::uint32_t coreHeaderSize = 12;
constexpr std::uint32_t infoHeaderSize = 40;

enum Compression : std::uint32_t { None, RunLength8, RunLength4 };

// The fields without a default are set by readHeaders() and mean nothing before it succeeds.
// Offsets count from the start of the file.
struct Headers {
    std::int32_t width;
    std::int32_t height;
    int planes;
    int bits;
    std::uint32_t compression = None;
    std::uint64_t imageSize = 0;
    std::uint32_t colorsUsed = 0;
    std::size_t palette; ///< where it starts
    std::size_t colorSize;
    std::size_t pixels; ///< where they start

    // Rows are padded to whole groups of 4 bytes: 3 pixels of 24 bits are 72 bits, (72 + 31) / 32
    // = 3 groups, so 12 bytes. The 64-bit cast keeps a large width from overflowing.
    std::size_t rowSize() const { return (std::uint64_t(width) * bits + 31) / 32 * 4; }
};

using Color = std::array<std::uint8_t, 3>;

sglImage fail(const char* reason, const std::string& path) {
    sglOStream(SGL_WARNING) << "loadImageBMP(): " << reason << ' ' << path << std::endl;
    return {};
}

/// Reads the headers of the bitmap at an offset. Answers what is wrong with them, or null.
const char* readHeaders(const sglImageBytes& file, std::size_t offset, Headers& headers) {
    const std::size_t info = offset + fileHeaderSize;
    if (!file.has(info, coreHeaderSize)) return "unexpected end of file";
    // This offset counts from the start of the file even for a bitmap inside an array, so `offset`
    // is not added to it. The palette, in contrast, directly follows the info header.
    headers.pixels = file.littleEndian32(offset + 10);
    const std::uint32_t size = file.littleEndian32(info);
    headers.palette = info + size;

    if (size == coreHeaderSize) {
        headers.width = std::int16_t(file.littleEndian16(info + 4));
        headers.height = std::int16_t(file.littleEndian16(info + 6));
        headers.planes = file.littleEndian16(info + 8);
        headers.bits = file.littleEndian16(info + 10);
        // Palette entries are blue, green and red here; the longer header adds a fourth byte that
        // readPalette() skips.
        headers.colorSize = 3;
    } else if (size >= infoHeaderSize) {
        if (!file.has(info, infoHeaderSize)) return "unexpected end of file";
        headers.width = std::int32_t(file.littleEndian32(info + 4));
        headers.height = std::int32_t(file.littleEndian32(info + 8));
        headers.planes = file.littleEndian16(info + 12);
        headers.bits = file.littleEndian16(info + 14);
        headers.compression = file.littleEndian32(info + 16);
        headers.imageSize = file.littleEndian32(info + 20);
        headers.colorsUsed = file.littleEndian32(info + 32);
        headers.colorSize = 4;
    } else {
        return "invalid info header size in file";
    }
    // Uncompressed bitmaps may leave it out.
    if (headers.imageSize == 0 && headers.width > 0 && headers.height > 0)
        headers.imageSize = headers.rowSize() * headers.height;
    return nullptr;
}

/// Finds the largest bitmap of an OS/2 bitmap array.
const char* readLargestHeaders(const sglImageBytes& file, Headers& headers) {
    constexpr std::size_t entrySize = 14;
    bool found = false;
    std::size_t entry = 0;
    do {
        // The two extra bytes are the type letters of the bitmap behind the entry, which are
        // looked at below.
        if (!file.has(entry, entrySize + 2)) return "unexpected end of file";
        const std::size_t next = file.littleEndian32(entry + 6);
        const std::size_t bitmap = entry + entrySize;
        if (file.at(bitmap)[0] == 'B' && file.at(bitmap)[1] == 'M') {
            Headers candidate;
            // One broken bitmap makes the whole array fail, even if an earlier one was usable.
            if (const char* error = readHeaders(file, bitmap, candidate)) return error;
            // Among bitmaps of equal size the last one wins. `headers` is not read before
            // something has been found, as it is still unset then.
            if (!found || candidate.imageSize >= headers.imageSize) headers = candidate;
            found = true;
        }
        // Entries must lead forward through the file, so the loop can't run in circles; an offset
        // of 0 ends the list.
        if (next != 0 && next <= entry) return "invalid bitmap array in file";
        entry = next;
    } while (entry != 0);
    return found ? nullptr : "No bitmap found in bmp archive";
}

/// Turns indexes into the colours of the image, from the lower left corner on.
class Painter {
public:
    Painter(const sglImageBytes& file, const Headers& headers, sglImage& image)
        : m_file(file), m_headers(headers), m_image(image) {
        // The palette holds at most what the bits can address: with 4 bits, colorsUsed of 0 or 200
        // both give 16 colours. Only depths up to 8 come here, so 256 entries in m_colors are
        // enough.
        const std::size_t most = std::size_t(1) << headers.bits;
        m_colorCount = headers.colorsUsed ? std::min<std::size_t>(headers.colorsUsed, most) : most;
    }

    /// Each function answers false for what lies outside of the file, the palette or the image.
    bool readPalette() {
        if (!m_file.has(m_headers.palette, m_colorCount * m_headers.colorSize)) return false;
        for (std::size_t i = 0; i < m_colorCount; ++i) {
            const std::uint8_t* from = m_file.at(m_headers.palette + i * m_headers.colorSize);
            // The file stores blue first, the image wants red first.
            m_colors[i] = {from[2], from[1], from[0]};
        }
        return true;
    }

    // Needs no checks of the file, because loadImageBMP() has already made sure that all rows are
    // there.
    bool readPlain() {
        const int bits = m_headers.bits;
        const unsigned mask = (1u << bits) - 1;
        for (; m_y < m_headers.height; endRow()) {
            const std::uint8_t* from = m_file.at(m_headers.pixels + m_y * m_headers.rowSize());
            for (std::size_t bit = 0; m_x < m_headers.width; bit += bits)
                if (!put(from[bit / 8] >> (8 - bits - bit % 8) & mask)) return false;
        }
        return true;
    }

    /// What the runs leave out is black.
    bool readRunLength() {
        // sglMakeImage() doesn't clear the pixels, and skipped ones are never written below.
        std::fill_n(m_image.pixels.get(), m_image.byteCount, std::uint8_t(0));
        const bool nibbles = m_headers.compression == RunLength4;
        std::size_t at = m_headers.pixels;
        while (m_y < m_headers.height) {
            // A file may end without an end mark, but only once its last row is full.
            if (!m_file.has(at, 2)) return m_y + 1 == m_headers.height && m_x == m_headers.width;
            const int count = m_file.at(at)[0];
            const int value = m_file.at(at)[1];
            at += 2;
            if (count > 0) {
                // With 4 bits the two halves of the byte take turns, high one first: count 5 and
                // value 0x12 give 1, 2, 1, 2, 1.
                for (int i = 0; i < count; ++i)
                    if (!put(!nibbles ? value : i % 2 ? value & 0xF : value >> 4)) return false;
            } else if (value == 0) {
                endRow();
            } else if (value == 1) {
                return true;
            } else if (value == 2) {
                if (!m_file.has(at, 2)) return false;
                // A move to the right and up that leaves pixels untouched.
                m_x += m_file.at(at)[0];
                m_y += m_file.at(at)[1];
                at += 2;
                // Standing just behind the last pixel is allowed, as the end of the row may come
                // next. A move beyond the last row simply ends the loop.
                if (m_x > m_headers.width) return false;
            } else {
                // Two pixels share a byte with 4 bits, rounded up: 5 pixels take 3 bytes.
                const std::size_t size = nibbles ? (value + 1) / 2 : value;
                if (!m_file.has(at, size)) return false;
                const std::uint8_t* from = m_file.at(at);
                for (int i = 0; i < value; ++i) {
                    const int index = !nibbles ? from[i]
                                      : i % 2  ? from[i / 2] & 0xF
                                               : from[i / 2] >> 4;
                    if (!put(index)) return false;
                }
                // Literal pixels are padded to an even number of bytes, so those 3 bytes advance
                // by 4.
                at += size + size % 2;
            }
        }
        return true;
    }

private:
    // Guards both the palette and the row. It doesn't check m_y, so callers must call it only
    // while m_y is below the height.
    bool put(std::size_t index) {
        if (index >= m_colorCount || m_x >= m_headers.width) return false;
        const std::size_t pixel = std::size_t(m_y) * m_headers.width + m_x++;
        std::copy_n(m_colors[index].data(), 3, m_image.pixels.get() + 3 * pixel);
        return true;
    }

    void endRow() {
        m_x = 0;
        ++m_y;
    }

    const sglImageBytes& m_file;
    const Headers& m_headers;
    sglImage& m_image;
    std::array<Color, 256> m_colors;
    std::size_t m_colorCount;
    int m_x = 0;
    int m_y = 0;
};

// Copies rows of 3 or 4 bytes per pixel, swapping blue and red. The image has no padding, so `to`
// runs on while `from` starts anew for each row.
void readTrueColor(const sglImageBytes& file, const Headers& headers, sglImage& image) {
    const int size = headers.bits / 8;
    std::uint8_t* to = image.pixels.get();
    for (int y = 0; y < headers.height; ++y) {
        const std::uint8_t* from = file.at(headers.pixels + y * headers.rowSize());
        for (int x = 0; x < headers.width; ++x, from += size, to += size) {
            to[0] = from[2];
            to[1] = from[1];
            to[2] = from[0];
            if (size == 4) to[3] = from[3];
        }
    }
    if (size == 4) sglFillUnusedAlpha(image);
}

sglImage loadImageBMP(const std::string& path) {
    sglImageBytes file;
    if (!file.load(path)) return fail("Error opening file", path);
    if (!file.has(0, 2)) return fail("unexpected end of file", path);

    const char first = char(file.at(0)[0]);
    const char second = char(file.at(0)[1]);
    if (first != 'B' || (second != 'M' && second != 'A')) {
        sglOStream(SGL_WARNING) << "loadImageBMP(): invalid type(" << first << second
                                << ") in file " << path << std::endl;
        return {};
    }
    // Both header functions fill this; nothing in it may be used until the error has been checked.
    Headers headers;
    const char* error =
        second == 'M' ? readHeaders(file, 0, headers) : readLargestHeaders(file, headers);
    if (error) return fail(error, path);

    const int bits = headers.bits;
    const std::uint32_t compression = headers.compression;
    if (headers.width <= 0) return fail("invalid width in file", path);
    if (headers.height <= 0) return fail("invalid height in file", path);
    if (headers.planes != 1) return fail("invalid # of planes in file", path);
    // Other depths, such as 16, give an empty image without a warning.
    if (bits != 1 && bits != 4 && bits != 8 && bits != 24 && bits != 32) return {};
    if (compression != None && !(compression == RunLength8 && bits == 8) &&
        !(compression == RunLength4 && bits == 4))
        return fail("invalid compression in file", path);
    if (bits == 1 && headers.colorsUsed != 0 && headers.colorsUsed != 2)
        return fail("invalid # of colors used in file", path);

    if (compression == None) {
        // The padding of the last row may be missing: 3 by 2 pixels of 24 bits need 12 + 9 = 21
        // bytes, not 24.
        const std::size_t lastRow = (std::uint64_t(headers.width) * bits + 7) / 8;
        if (!file.has(headers.pixels, headers.rowSize() * (headers.height - 1) + lastRow))
            return fail("unexpected end of file", path);
    } else {
        // Two bytes stand for 255 pixels at most.
        const std::uint64_t pixelCount = std::uint64_t(headers.width) * headers.height;
        // Bounds the image that a short file can ask for before memory is taken: 100 by 100 pixels
        // need at least 10000 / 128 = 78 bytes. The real limits are checked while the runs are
        // read.
        if (!file.has(headers.pixels, pixelCount / 128))
            return fail("unexpected end of file", path);
    }
    // Indexed pictures become RGB as well, because Painter writes three bytes per pixel.
    sglImage image = sglMakeImage(headers.width, headers.height, bits == 32 ? GL_RGBA : GL_RGB);
    if (!image) return fail("invalid size in file", path);

    if (bits >= 24) {
        readTrueColor(file, headers, image);
        return image;
    }
    Painter painter(file, headers, image);
    if (!painter.readPalette()) return fail("unexpected end of file", path);
    if (!(compression == None ? painter.readPlain() : painter.readRunLength()))
        return fail("invalid pixels in file", path);
    return image;
}

// Its constructor does the registering, so the object is needed although nothing refers to it.
const sglImageFormat reader({"bmp"}, sglReadImageWith<loadImageBMP>);

} // namespace
