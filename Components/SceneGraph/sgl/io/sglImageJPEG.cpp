#include "sgl/base/sglOStream.h"
#include "sgl/io/sglImageFormat.h"

#include <algorithm>
#include <csetjmp>
#include <cstdio>
#include <utility>

#include <jerror.h>
#include <jpeglib.h>

namespace {

/// Brings errors of the library back to the function that called it.
struct ErrorManager {
    jpeg_error_mgr base; // first, because the library answers a pointer to it
    std::jmp_buf caller;
    char text[JMSG_LENGTH_MAX];

    ErrorManager() {
        jpeg_std_error(&base);
        base.error_exit = [](j_common_ptr codec) {
            ErrorManager* self = reinterpret_cast<ErrorManager*>(codec->err);
            codec->err->format_message(codec, self->text);
            std::longjmp(self->caller, 1);
        };
        base.emit_message = [](j_common_ptr codec, int level) {
            // A warning for the library, but a part of the picture is missing.
            if (level < 0 && codec->err->msg_code == JWRN_HIT_MARKER) codec->err->error_exit(codec);
        };
    }
};

/// False when an error of the library cut the function short. It must not leave anything behind
/// that a destructor would have to release.
template <typename Function>
bool attempt(ErrorManager& errors, const Function& function) {
    if (setjmp(errors.caller)) return false;
    function();
    return true;
}

/// Outlives the jump of an error, so that everything is released on every way out.
struct Reader {
    ErrorManager errors;
    jpeg_decompress_struct codec{};
    std::FILE* file = nullptr;
    sglImage image;

    ~Reader() {
        jpeg_destroy_decompress(&codec);
        if (file) std::fclose(file);
    }
};

/// Fewer bytes than that can't describe a picture: every block of 8 by 8 takes a bit or more.
constexpr double mostPixelsPerByte = 4096;

/// Reads a row of cyan, magenta, yellow and black. Most programs store these inverted, and say so
/// with a marker of their own.
void readPrintedRow(jpeg_decompress_struct& codec, JSAMPARRAY buffer, std::uint8_t* rgb) {
    jpeg_read_scanlines(&codec, buffer, 1);
    const int inversion = codec.saw_Adobe_marker ? 0 : 255;
    const JSAMPLE* ink = buffer[0];
    for (JDIMENSION x = 0; x < codec.output_width; ++x, ink += 4)
        for (int part = 0; part < 3; ++part)
            *rgb++ = std::uint8_t((ink[part] ^ inversion) * (ink[3] ^ inversion) / 255);
}

/// An error jumps over it.
void decode(Reader& jpegReader, double fileSize) {
    jpeg_decompress_struct& codec = jpegReader.codec;
    jpeg_stdio_src(&codec, jpegReader.file);
    jpeg_read_header(&codec, TRUE);
    if (double(codec.image_width) * codec.image_height > fileSize * mostPixelsPerByte)
        ERREXIT(&codec, JERR_INPUT_EOF);
    jpeg_start_decompress(&codec);
    const bool printed = codec.out_color_space == JCS_CMYK;
    const int components = printed ? 3 : codec.output_components;
    if (components != 1 && components != 3) ERREXIT(&codec, JERR_CONVERSION_NOTIMPL);

    const int width = int(codec.output_width);
    const int height = int(codec.output_height);
    jpegReader.image = sglMakeImage(width, height, components == 1 ? GL_LUMINANCE : GL_RGB);
    if (!jpegReader.image) ERREXIT1(&codec, JERR_OUT_OF_MEMORY, 0);

    // The file starts with the top row.
    const std::size_t rowSize = std::size_t(width) * components;
    const JSAMPARRAY inks = printed ? codec.mem->alloc_sarray(j_common_ptr(&codec), JPOOL_IMAGE,
                                                              codec.output_width * 4, 1)
                                    : nullptr;
    while (printed && codec.output_scanline < codec.output_height) {
        const std::size_t row = height - 1 - codec.output_scanline;
        readPrintedRow(codec, inks, jpegReader.image.pixels.get() + row * rowSize);
    }
    while (codec.output_scanline < codec.output_height) {
        JSAMPROW rows[16];
        const int count = std::min<int>(std::size(rows), height - int(codec.output_scanline));
        for (int i = 0; i < count; ++i)
            rows[i] =
                jpegReader.image.pixels.get() + (height - 1 - codec.output_scanline - i) * rowSize;
        jpeg_read_scanlines(&codec, rows, count);
    }
    jpeg_finish_decompress(&codec);
}

sglImage loadImageJPEG(const std::string& path) {
    Reader jpegReader;
    jpegReader.file = std::fopen(path.c_str(), "rb");
    if (!jpegReader.file) return {};
    std::fseek(jpegReader.file, 0, SEEK_END);
    const double size = double(std::ftell(jpegReader.file));
    std::rewind(jpegReader.file);

    jpegReader.codec.err = &jpegReader.errors.base;
    const bool intact = attempt(jpegReader.errors, [&] {
        jpeg_create_decompress(&jpegReader.codec);
        decode(jpegReader, size);
    });
    if (!intact) {
        sglOStream(SGL_WARNING) << "loadImageJPEG(): " << jpegReader.errors.text << " in file "
                                << path << std::endl;
        return {};
    }
    return std::move(jpegReader.image);
}

struct Writer {
    ErrorManager errors;
    jpeg_compress_struct codec{};
    std::FILE* file = nullptr;

    ~Writer() {
        jpeg_destroy_compress(&codec);
        if (file) std::fclose(file);
    }
};

/// An error jumps over it.
void encode(Writer& writer, const std::uint8_t* pixels, unsigned width, unsigned height,
            int channels) {
    jpeg_compress_struct& codec = writer.codec;
    jpeg_stdio_dest(&codec, writer.file);
    codec.image_width = width;
    codec.image_height = height;
    codec.input_components = channels;
    codec.in_color_space = channels == 1 ? JCS_GRAYSCALE : JCS_RGB;
    jpeg_set_defaults(&codec);
    jpeg_start_compress(&codec, TRUE);
    while (codec.next_scanline < height) {
        const std::size_t row = height - 1 - codec.next_scanline;
        JSAMPROW samples = const_cast<JSAMPROW>(pixels + row * width * channels);
        jpeg_write_scanlines(&codec, &samples, 1);
    }
    jpeg_finish_compress(&codec);
}

bool writeImageJPEG(const char* path, const void* pixels, unsigned width, unsigned height,
                    GLenum format, GLenum type, int) {
    if (!pixels || width < 1 || height < 1 || width > JPEG_MAX_DIMENSION ||
        height > JPEG_MAX_DIMENSION)
        return false;
    const bool grey = format == GL_ALPHA || format == GL_LUMINANCE || format == GL_LUMINANCE_ALPHA;
    sglPixels converted;
    pixels = sglConvertPixels(pixels, int(width), int(height), format, grey ? GL_LUMINANCE : GL_RGB,
                              type, GL_UNSIGNED_BYTE, converted);
    if (!pixels) return false;

    Writer writer;
    writer.file = std::fopen(path, "wb");
    if (!writer.file) return false;
    writer.codec.err = &writer.errors.base;
    bool written = attempt(writer.errors, [&] {
        jpeg_create_compress(&writer.codec);
        encode(writer, static_cast<const std::uint8_t*>(pixels), width, height, grey ? 1 : 3);
    });
    written = std::fclose(std::exchange(writer.file, nullptr)) == 0 && written;
    if (!written) std::remove(path);
    return written;
}

const sglImageFormat jpegReader({"jpg", "jpeg", "jpe"}, sglReadImageWith<loadImageJPEG>);
const sglImageFormat writer({"jpg", "jpeg", "jpe"}, writeImageJPEG);

} // namespace
