/*
 * Reads and writes SGI pictures, translating between their separate channel planes and the
 * interleaved pixels of the images in memory. Loading checks the header and the least size of the
 * file, then readRows() places each stored row, through expandRow() if it is compressed. Writing
 * first converts the pixels to 8 or 16 bits, then storeRows() gathers one row of one channel at a
 * time and compressRow() packs it. The tables stand before the packets in the file, so everything
 * is built in memory before the first byte is written. The constants at the end tie both
 * directions to the file extensions.
 */
#include "sgl/base/sglOStream.h"
#include "sgl/io/sglImageFormat.h"
#include "sgl/io/sglImageLoader.h"

#include <cstdio>
#include <limits>
#include <string_view>
#include <unordered_map>
#include <vector>

// SGI pictures: numbers are big-endian; a picture is stored channel by channel, each from the
// bottom row up. Compressed ones have two tables after the header, with the offset and the length
// of every row of every channel.
namespace {

// Tables, or the pixels of an uncompressed picture, start here; offsets in the tables count from
// the start of the file, header included.
constexpr std::size_t headerSize = 512;
constexpr int magic = 474;

// A packet is a count, with `literal` for as many values that follow, without it for one value that
// is repeated. A count of 0 ends the row.
constexpr unsigned literal = 0x80;
// A packet therefore covers at most 127 values, and longer runs take several.
constexpr unsigned countMask = 0x7F;

// Returns an empty image so that a caller can log and give up in one statement.
sglImage failSgi(const char* reason, const std::string& path) {
    sglOStream(SGL_WARNING) << "loadImageSGI(): " << reason << ' ' << path << std::endl;
    return {};
}

// Puts the bytes together by shifts, so neither the byte order of the machine nor the alignment of
// the data matters: 0x01, 0x02 gives 258.
template <typename T>
T readValue(const std::uint8_t* from) {
    if constexpr (sizeof(T) == 1)
        return *from;
    else
        return T(from[0] << 8 | from[1]);
}

/// Expands the packets of a row; false unless they give exactly `width` values.
template <typename T>
bool expandRow(const std::uint8_t* packets, std::size_t size, T* to, int width, int step) {
    // Rounds down to whole values: of 5 bytes with 16-bit values 4 are used. A packet can then
    // never start on half a value.
    const std::uint8_t* const end = packets + size / sizeof(T) * sizeof(T);
    int left = width;
    while (packets < end) {
        // The count has the width of the values, so in 16-bit pictures it takes two bytes, though
        // only its low 8 bits are used. With width 5, the bytes 83 01 02 03 02 09 00 (hex) expand
        // to 1 2 3 9 9.
        const unsigned unit = readValue<T>(packets);
        packets += sizeof(T);
        const int count = int(unit & countMask);
        if (count == 0) break;
        const std::size_t valueCount = unit & literal ? count : 1;
        // Must come before the copy: the first test keeps it from writing past the row, the second
        // from reading past the packets, such as a count at the very end with no value behind it.
        if (count > left || std::size_t(end - packets) < valueCount * sizeof(T)) return false;
        // With 0 the loop reads the same value again for each repetition.
        const std::size_t advance = unit & literal ? sizeof(T) : 0;
        for (int i = 0; i < count; ++i, to += step)
            *to = readValue<T>(packets + i * advance);
        packets += valueCount * sizeof(T);
        left -= count;
    }
    // Packets may stop at a 0 or simply run out; either way a row that is too short fails.
    return left == 0;
}

/// The file has `storedChannels`, the image takes the first ones.
template <typename T>
bool readRows(const sglImageBytes& file, bool compressed, int storedChannels, sglImage& image) {
    // T has to match the component type of the image; loadImageSGI() derives both from the same
    // header byte.
    const int channels = sglImageLoader::getChannelCount(image.format);
    // The table of lengths follows the offsets of all stored channels, including those the image
    // doesn't take. With height 2 and 3 channels it starts at 512 + 4 * 2 * 3 = 536.
    const std::size_t lengths = headerSize + 4 * std::size_t(image.height) * storedChannels;
    T* const pixels = reinterpret_cast<T*>(image.pixels.get());
    // Runs on across the channels, since it is the index in the tables and in the uncompressed
    // data: channel * height + y.
    std::size_t row = 0;
    for (int channel = 0; channel < channels; ++channel) {
        for (int y = 0; y < image.height; ++y, ++row) {
            // First value of this channel in row y; the steps of `channels` then skip the others.
            // For RGB of width 10, row 1 and channel 2 give 30 + 2 = 32.
            T* to = pixels + std::size_t(y) * image.width * channels + channel;
            if (compressed) {
                const std::size_t start = file.bigEndian32(headerSize + 4 * row);
                const std::size_t length = file.bigEndian32(lengths + 4 * row);
                // Offsets and lengths come from the file and may point anywhere, so each range is
                // checked before it is read.
                if (!file.has(start, length) ||
                    !expandRow(file.at(start), length, to, image.width, channels))
                    return false;
                continue;
            }
            // Needs no check here because loadImageSGI() has made sure that all uncompressed rows
            // are there.
            const std::uint8_t* from = file.at(headerSize + row * image.width * sizeof(T));
            for (int x = 0; x < image.width; ++x, to += channels)
                *to = readValue<T>(from + x * sizeof(T));
        }
    }
    return true;
}

sglImage loadImageSGI(const std::string& path) {
    sglImageBytes file;
    if (!file.load(path)) return failSgi("Error opening file", path);
    // The fixed offsets read below, up to byte 107, rely on this check.
    if (!file.has(0, headerSize)) return failSgi("unexpected end of file", path);

    const int storage = *file.at(2);
    const int bytesPerChannel = *file.at(3);
    const int dimension = file.bigEndian16(4);
    const int width = file.bigEndian16(6);
    const int height = file.bigEndian16(8);
    const int storedChannels = file.bigEndian16(10);
    const std::uint32_t colorMap = file.bigEndian32(104);

    if (file.bigEndian16(0) != magic) return failSgi("invalid magic number in file", path);
    if (bytesPerChannel != 1 && bytesPerChannel != 2)
        return failSgi("invalid bytes_per_channel in file", path);
    // A wrong dimension only gives a warning; height and storedChannels decide what is read.
    if (dimension == 1 && (height != 1 || storedChannels != 1))
        sglOStream(SGL_WARNING) << "loadImageSGI(): invalid dimension (1) for a " << height
                                << " row & " << storedChannels << " channel image: " << path
                                << std::endl;
    if (dimension == 2 && storedChannels != 1)
        sglOStream(SGL_WARNING) << "loadImageSGI(): invalid dimension (2) for a " << storedChannels
                                << " channel image: " << path << std::endl;
    if (storage > 1) return failSgi("invalid storage format in file", path);
    // Zero would also give the index -1 in `formats` further down.
    if (storedChannels == 0) return failSgi("invalid zsize in file", path);
    switch (colorMap) {
    case 0:
        break;
    case 1:
        return failSgi("obsolete dithered format not supported", path);
    case 2:
        return failSgi("obsolete color-indexed format not supported", path);
    case 3:
        return failSgi("colormap format not supported", path);
    default:
        return failSgi("unknown color format in file", path);
    }

    const bool compressed = storage == 1;
    const std::size_t rowCount = std::size_t(height) * storedChannels;
    // For compressed pictures only the tables can be checked, 8 bytes per row; readRows() checks
    // the packets. Done before memory is taken for the image.
    const std::size_t leastSize = compressed ? rowCount * 8 : rowCount * width * bytesPerChannel;
    if (!file.has(headerSize, leastSize)) return failSgi("unexpected end of file", path);

    constexpr GLenum formats[] = {GL_LUMINANCE, GL_LUMINANCE_ALPHA, GL_RGB, GL_RGBA};
    // More than four channels are read as RGBA, and the rest is ignored.
    sglImage image = sglMakeImage(width, height, formats[std::min(storedChannels, 4) - 1],
                                  bytesPerChannel == 1 ? GL_UNSIGNED_BYTE : GL_UNSIGNED_SHORT);
    if (!image) return failSgi("invalid size in file", path);
    const bool complete = bytesPerChannel == 1
                              ? readRows<std::uint8_t>(file, compressed, storedChannels, image)
                              : readRows<std::uint16_t>(file, compressed, storedChannels, image);
    // Rows already expanded are dropped with the image; there are no partial results.
    if (!complete) return failSgi("invalid run lengths in file", path);
    return image;
}

using Bytes = std::vector<std::uint8_t>;

// High byte first. Bits above the low 16 are lost, so callers must keep the value below 65536.
void append16(Bytes& bytes, unsigned value) {
    bytes.push_back(std::uint8_t(value >> 8));
    bytes.push_back(std::uint8_t(value));
}

void append32(Bytes& bytes, std::uint32_t value) {
    append16(bytes, value >> 16);
    append16(bytes, value & 0xFFFF);
}

template <typename T>
void appendValue(Bytes& bytes, T value) {
    if constexpr (sizeof(T) == 1)
        bytes.push_back(value);
    else
        append16(bytes, value);
}

/// Appends a row of two or more values as packets.
template <typename T>
void compressRow(const std::vector<T>& row, Bytes& packets) {
    // `first` to `next` - 1 is the run not yet written, and `repeats` tells whether its values are
    // all alike. The row 5 5 5 7 8 gives, as bytes in hex, 03 05 for the repetition, 82 07 08 for
    // the two that differ, and 00 for the end. A row of one value would be read past its end in
    // the line for `repeats`.
    const std::size_t width = row.size();
    std::size_t first = 0; // of the run that is being collected
    std::size_t next = 2;
    bool repeats = row[1] == row[0];

    const auto emit = [&](std::size_t count) {
        // `count` stays at or below 127, so the bit of `literal` is free to tell the two kinds
        // apart.
        appendValue(packets, T(repeats ? count : count | literal));
        for (std::size_t i = 0; i < (repeats ? 1 : count); ++i)
            appendValue(packets, row[first + i]);
    };
    while (next < width) {
        const std::size_t count = next - first;
        // A run ends when it is full or when a repetition meets another value.
        if (count == countMask || (repeats && row[next] != row[first])) {
            emit(count);
            first = next;
            // Looks one value ahead to choose the kind of the new run. The last value of a row has
            // no neighbour and becomes a literal packet of one.
            repeats = next + 1 < width && row[next + 1] == row[next];
            next += next + 1 < width ? 2 : 1;
        } else if (!repeats && row[next] == row[next - 1]) {
            // The previous value belongs to the repetition that starts here, so it is left out of
            // this packet: 1 2 2 gives 81 01, then 02 02. The run has at least two values at this
            // point, so the count can't become 0, which would end the row for a reader.
            emit(count - 1);
            first = next - 1;
            repeats = true;
            ++next;
        } else {
            ++next;
        }
    }
    // The loop leaves a run of at least one value unwritten.
    emit(width - first);
    appendValue(packets, T(0));
}

/// What follows the header; empty when it is too long for the offsets of the format.
template <typename T>
Bytes storeRows(const T* pixels, std::size_t width, std::size_t height, int channels) {
    // compressRow() needs two values, so pictures one pixel wide are stored plain. writeImageSGI()
    // sets the storage byte by the same test, and the two must agree.
    const bool compressed = width > 1;
    const std::size_t rowCount = height * channels;
    const std::size_t dataStart = headerSize + (compressed ? 8 * rowCount : 0);
    Bytes starts, lengths, data;
    std::vector<T> row(width);
    // Start and length of packets in `data`, by the hash of their bytes. It is a multimap because
    // different packets may have the same hash.
    std::unordered_multimap<std::size_t, std::pair<std::size_t, std::size_t>> stored;

    for (std::size_t i = 0; i < rowCount; ++i) {
        // Goes through all rows of one channel before the next. With width 4, height 2 and 3
        // channels, i = 3 is row 1 of channel 1, which starts at 1 * 4 * 3 + 1 = 13.
        const T* from = pixels + i % height * width * channels + i / height;
        for (T& value : row) {
            value = *from;
            from += channels;
        }
        if (!compressed) {
            appendValue(data, row[0]);
            continue;
        }

        // Rows that are alike share their packets.
        std::size_t start = data.size();
        compressRow(row, data);
        const std::size_t length = data.size() - start;
        // Makes a new view at each call, because appending to `data` may move its memory. The
        // length serves for the other row too, as it is compared first.
        const auto text = [&](std::size_t offset) {
            return std::string_view(reinterpret_cast<const char*>(data.data()) + offset, length);
        };
        const std::size_t hash = std::hash<std::string_view>()(text(start));
        bool shared = false;
        for (auto [at, end] = stored.equal_range(hash); at != end && !shared; ++at) {
            const auto [otherStart, otherLength] = at->second;
            if (otherLength != length || text(otherStart) != text(start)) continue;
            // The new packets are the last thing in `data`, so cutting it back removes exactly
            // them; the row's table entry then points to the earlier ones.
            data.resize(start);
            start = otherStart;
            shared = true;
        }
        if (!shared) stored.emplace(hash, std::pair(start, length));
        // Tested before the casts, which would otherwise wrap silently.
        if (dataStart + data.size() > std::numeric_limits<std::uint32_t>::max()) return {};
        append32(starts, std::uint32_t(dataStart + start));
        append32(lengths, std::uint32_t(length));
    }
    // Offsets, lengths, packets: the order in which readRows() looks for them. For plain rows the
    // two tables are empty.
    starts.insert(starts.end(), lengths.begin(), lengths.end());
    starts.insert(starts.end(), data.begin(), data.end());
    return starts;
}

bool writeImageSGI(const char* path, const void* pixels, unsigned width, unsigned height,
                   GLenum format, GLenum type, int) {
    constexpr unsigned largest = std::numeric_limits<std::uint16_t>::max();
    // Width and height go into 16-bit fields of the header.
    if (!pixels || width < 1 || height < 1 || width > largest || height > largest) return false;

    // Types wider than a byte are stored with 16 bits, so 32-bit integers and floats lose
    // precision.
    const bool wide = type == GL_SHORT || type == GL_UNSIGNED_SHORT || type == GL_INT ||
                      type == GL_UNSIGNED_INT || type == GL_FLOAT;
    // Also taken for GL_RED, GL_GREEN and GL_BLUE, which keep their place in the colour this way;
    // GL_ALPHA needs all four channels to keep its alpha.
    GLenum storedFormat = GL_RGB;
    if (format == GL_ALPHA || format == GL_RGBA)
        storedFormat = GL_RGBA;
    else if (format == GL_LUMINANCE || format == GL_LUMINANCE_ALPHA)
        storedFormat = format;
    sglPixels converted;
    pixels = sglConvertPixels(pixels, int(width), int(height), format, storedFormat, type,
                              wide ? GL_UNSIGNED_SHORT : GL_UNSIGNED_BYTE, converted);
    if (!pixels) return false;

    const int channels = sglImageLoader::getChannelCount(storedFormat);
    const Bytes rows =
        wide ? storeRows(static_cast<const std::uint16_t*>(pixels), width, height, channels)
             : storeRows(static_cast<const std::uint8_t*>(pixels), width, height, channels);
    // Width and height are at least 1, so no rows can only mean that the offsets didn't fit.
    if (rows.empty()) return false;

    Bytes header;
    append16(header, magic);
    header.push_back(width > 1);
    header.push_back(wide ? 2 : 1);
    // GL_LUMINANCE is the one stored format with a single channel, and the loader warns when 2
    // comes with more.
    append16(header, format == GL_LUMINANCE ? 2 : 3);
    append16(header, width);
    append16(header, height);
    append16(header, unsigned(channels));
    append32(header, 0);
    append32(header, 255);
    // Fills the rest with zeros, which includes the colour map field at byte 104, where the loader
    // accepts nothing but 0.
    header.resize(headerSize);

    if (!sglWriteImageBytes(path, {header, rows})) {
        sglOStream(SGL_WARNING) << "writeImageSGI(): Error writing file " << path << std::endl;
        return false;
    }
    return true;
}

const sglImageFormat sgiReader({"bw", "int", "inta", "rgb", "rgba", "sgi"},
                               sglReadImageWith<loadImageSGI>);
const sglImageFormat sgiWriter({"bw", "int", "inta", "rgb", "rgba", "sgi"}, writeImageSGI);

} // namespace
