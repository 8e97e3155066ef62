/*
 * Measures reading a JPEG file of twelve million pixels through sglReadImageFile against decoding
 * it with the JPEG library alone. The picture is made once, in a temporary folder, before the
 * comparison is returned, and both sides then read the same file again in each round.
 */
#include "benchmarks/support/Bench.h"
#include "sgl/io/sglImageFile.h"

#include <QTemporaryDir>

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <random>
#include <vector>

#include <jpeglib.h>

namespace {

constexpr int width = 4000;
constexpr int height = 3000;

/// Soft shapes under a little noise, about as hard to decode as a photograph.
void writePicture(const std::string& path) {
    std::minstd_rand random;
    std::vector<std::uint8_t> pixels(std::size_t(width) * height * 3);
    for (std::size_t i = 0; i < pixels.size(); ++i) {
        // Three bytes make a pixel: i = 12,004 is channel 1 of pixel 4,001, which is x = 1, y = 1.
        const std::size_t x = i / 3 % width;
        const std::size_t y = i / 3 / width;
        const double shape = std::sin(double(x) / 40 + double(i % 3)) * std::cos(double(y) / 90);
        // The shape gives 30 to 210 and the noise adds up to 23, so the sum stays within a byte.
        pixels[i] = std::uint8_t(120 + 90 * shape + random() % 24);
    }
    if (!sglWriteImageFile(path, pixels.data(), width, height, GL_RGB, GL_UNSIGNED_BYTE))
        std::abort();
}

/// Decodes every row into the same few bytes.
void decodeWithLibrary(const std::string& path) {
    jpeg_decompress_struct codec;
    jpeg_error_mgr errors;
    // Must be in place before the decoder is created, which already reports its errors through it.
    codec.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&codec);
    std::FILE* const file = std::fopen(path.c_str(), "rb");
    jpeg_stdio_src(&codec, file);
    jpeg_read_header(&codec, TRUE);
    jpeg_start_decompress(&codec);
    // The output sizes are settled only by jpeg_start_decompress.
    std::vector<JSAMPLE> row(codec.output_width * codec.output_components);
    JSAMPROW rows = row.data();
    while (codec.output_scanline < codec.output_height)
        jpeg_read_scanlines(&codec, &rows, 1);
    jpeg_finish_decompress(&codec);
    jpeg_destroy_decompress(&codec);
    std::fclose(file);
}

const bench::Benchmark image("image.jpeg", 1.3, [] {
    const auto folder = std::make_shared<QTemporaryDir>();
    const std::string path = folder->filePath("picture.jpg").toStdString();
    writePicture(path);
    return bench::Comparison{.work =
                                 [folder, path] {
                                     // The captured folder keeps the file on disk for as long as
                                     // the comparison lives.
                                     if (!sglReadImageFile(path)) std::abort();
                                 },
                             .floor = [path] { decodeWithLibrary(path); }};
});

} // namespace
