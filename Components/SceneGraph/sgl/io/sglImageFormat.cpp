/*
 * Holds the helpers that the image formats share: loading a file whole, making the image to decode
 * into, converting pixels before they are written, and writing the finished bytes. Readers
 * typically load an sglImageBytes, check ranges with has() and fill what sglMakeImage() returns.
 * Failures come back as false, null or an image without pixels, and nothing is reported here.
 */
#include "sgl/io/sglImageFormat.h"

#include "sgl/io/sglImageLoader.h"

#include <cstdio>
#include <filesystem>
#include <limits>

#if __has_include(<sys/mman.h>)
#include <sys/mman.h>
#endif

namespace {

/// From malloc, or to be freed like it. The system hands out a large block in pages of 4 KB while
/// it is written, which takes as long as decoding half of a picture; large pages cost next to
/// nothing.
void* allocate(std::size_t size) {
#ifdef MADV_HUGEPAGE
    constexpr std::size_t pageSize = std::size_t(2) << 20;
    if (size >= 4 * pageSize) {
        // aligned_alloc() wants a multiple of the alignment: 9 MB is rounded up to 10 MB.
        const std::size_t whole = (size + pageSize - 1) / pageSize * pageSize;
        void* const block = std::aligned_alloc(pageSize, whole);
        // Only a hint, so its result doesn't matter; the block is usable either way.
        if (block) madvise(block, whole, MADV_HUGEPAGE);
        return block;
    }
#endif
    return std::malloc(size);
}

} // namespace

sglImage sglMakeImage(int width, int height, GLenum format, GLenum type) {
    sglImage image{width, height, format, type};
    const int componentSize = type == GL_UNSIGNED_SHORT ? 2 : 1;
    const std::uint64_t rowSize =
        std::uint64_t(width) * sglImageLoader::getChannelCount(format) * componentSize;
    // The sizes are tested first, so the division never sees a height of 0. Dividing avoids an
    // overflow of the product, which must fit the 32-bit byteCount: 40000 by 40000 in RGB has rows
    // of 120000 bytes, above the limit of 107374, and is refused. The refused image keeps its
    // sizes but has no pixels.
    if (width < 1 || height < 1 ||
        rowSize > std::numeric_limits<std::uint32_t>::max() / std::uint64_t(height))
        return image;
    image.byteCount = std::uint32_t(rowSize * height);
    image.pixels.reset(static_cast<std::uint8_t*>(allocate(image.byteCount)));
    return image;
}

// Expects four channels of one byte. A single fourth byte other than 0 means that the channel is
// in use, and then nothing changes.
void sglFillUnusedAlpha(sglImage& image) {
    std::uint8_t* const alpha = image.pixels.get() + 3;
    bool isUsed = false;
    for (std::size_t i = 0; i < image.byteCount && !isUsed; i += 4)
        isUsed = alpha[i] != 0;
    for (std::size_t i = 0; i < image.byteCount && !isUsed; i += 4)
        alpha[i] = 255;
}

const void* sglConvertPixels(const void* pixels, int width, int height, GLenum format,
                             GLenum newFormat, GLenum type, GLenum newType, sglPixels& owner) {
    // The type goes first, since reformatImage() below is given pixels that already have newType.
    if (type != newType) {
        owner = sglImageLoader::changeImageType(format, type, width, height, newType, pixels);
        pixels = owner.get();
    }
    if (pixels && format != newFormat) {
        // The new block replaces the old one in `owner` only after the call has returned, so the
        // source stays alive while it is read.
        owner = sglImageLoader::reformatImage(format, newType, width, height, newFormat, pixels);
        pixels = owner.get();
    }
    return pixels;
}

bool sglWriteImageBytes(const char* path,
                        std::initializer_list<std::span<const std::uint8_t>> parts) {
    std::FILE* const file = std::fopen(path, "wb");
    if (!file) return false;
    bool written = true;
    for (const auto& part : parts)
        written = written && std::fwrite(part.data(), 1, part.size(), file) == part.size();
    // fclose() stands first so that it runs even after a failed write. It can fail itself when
    // buffered bytes don't reach the disk.
    written = std::fclose(file) == 0 && written;
    if (!written) std::remove(path);
    return written;
}

bool sglImageBytes::load(const std::string& path) {
    std::error_code error;
    const std::uintmax_t size = std::filesystem::file_size(path, error);
    if (error) return false;
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "rb"),
                                                               &std::fclose);
    if (!file) return false;
    // The extra byte keeps an empty file from asking for 0 bytes, for which malloc() may return
    // null.
    m_bytes.reset(static_cast<std::uint8_t*>(std::malloc(size + 1)));
    if (!m_bytes) return false;
    // Counts what was really read, so has() stays right if the file has shrunk since its size was
    // taken.
    m_size = std::fread(m_bytes.get(), 1, size, file.get());
    return !std::ferror(file.get());
}
