/*
 * Checks that images survive the way through files and that damaged files are refused with a
 * message. A fixture gives each test a temporary folder and catches the library's notifications,
 * so that a test writes or assembles a file, reads it back and compares pixels and log. SGI and
 * JPEG files come mostly from the library's own writers, bitmaps and TGA files are put together
 * byte by byte. Rows run from the bottom up in memory. The last test damages files at random and
 * checks what the readers still accept.
 */
#include "sgl/io/sglImageFile.h"
#include "sgl/base/sglOStream.h"
#include "sgl/io/sglImageLoader.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <random>
#include <sstream>
#include <vector>

#include <jpeglib.h>

namespace {

using Bytes = std::vector<std::uint8_t>;

/// Files in a folder of their own, and what the readers and writers say about them.
class sglImageFile : public ::testing::Test {
protected:
    sglImageFile() { sgl::setNotifyStream(&m_log); }
    // The log is a member, so the library must let go of it before it is destroyed.
    ~sglImageFile() override { sgl::setNotifyStream(nullptr); }

    std::string path(const std::string& name) const {
        return m_folder.filePath(QString::fromStdString(name)).toStdString();
    }

    std::string store(const std::string& name, const Bytes& bytes) const {
        // The stream is a temporary: it is closed at the end of this statement, before anyone gets
        // the path to read from.
        std::ofstream(path(name), std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
        return path(name);
    }

    Bytes load(const std::string& name) const {
        // A missing file gives no bytes, just as an empty one does.
        std::ifstream file(path(name), std::ios::binary);
        return Bytes(std::istreambuf_iterator<char>(file), {});
    }

    /// What was logged since the last call.
    std::string takeLog() {
        // The text is taken out before the stream is emptied. A test that loops over cases thus
        // finds the messages of the current case and none from an earlier one.
        const std::string text = m_log.str();
        m_log.str({});
        return text;
    }

private:
    QTemporaryDir m_folder;
    std::ostringstream m_log;
};

Bytes pixelsOf(const sglImage& image) {
    // A failed read becomes an empty list, so comparisons fail with a message instead of touching
    // a null pointer.
    return image ? Bytes(image.pixels.get(), image.pixels.get() + image.byteCount) : Bytes();
}

// Writes the lowest byte first, as bitmaps and TGA files store numbers: 70 in four bytes is 70, 0,
// 0, 0. The bytes must exist already, since nothing is appended.
void put(Bytes& bytes, std::size_t offset, std::uint32_t value, int size) {
    for (int i = 0; i < size; ++i)
        bytes[offset + i] = std::uint8_t(value >> 8 * i);
}

/// Headers of a Windows bitmap, to be followed by its palette and pixels.
Bytes bitmap(int width, int height, int bits, int compression = 0, int colors = 0) {
    // 14 bytes of file header and 40 of picture header. The field for the file size stays 0.
    Bytes bytes(54);
    bytes[0] = 'B';
    bytes[1] = 'M';
    // Where the pixels start: behind the palette of four bytes a colour, so at 54 + 16 = 70 for
    // four colours.
    put(bytes, 10, 54 + 4 * colors, 4);
    put(bytes, 14, 40, 4);
    put(bytes, 18, std::uint32_t(width), 4);
    // A negative height goes in as its two's complement, which one of the broken files relies on.
    put(bytes, 22, std::uint32_t(height), 4);
    put(bytes, 26, 1, 2);
    put(bytes, 28, std::uint32_t(bits), 2);
    put(bytes, 30, std::uint32_t(compression), 4);
    put(bytes, 46, std::uint32_t(colors), 4);
    return bytes;
}

Bytes operator+(Bytes bytes, const Bytes& more) {
    bytes.insert(bytes.end(), more.begin(), more.end());
    return bytes;
}

/// Palette of black, red (1), green (2) and blue (3).
const Bytes fourColors{0, 0, 0, 0, 0, 0, 255, 0, 0, 255, 0, 0, 255, 0, 0, 0};

/// The pixels as the indexes into `fourColors` that they come from.
std::string indexesOf(const sglImage& image) {
    // Meant for RGB pixels of one byte a channel in one of the four palette colours, without
    // padding between rows. A failed read gives an empty string.
    std::string indexes;
    for (int i = 0; image && i < image.width * image.height; ++i) {
        const std::uint8_t* pixel = image.pixels.get() + 3 * i;
        indexes += pixel[0] ? '1' : pixel[1] ? '2' : pixel[2] ? '3' : '0';
    }
    return indexes;
}

TEST_F(sglImageFile, storesEveryLayoutThatSgiFilesKnow) {
    // Room for 3 x 2 pixels of four channels with four bytes each, more than any case below reads.
    Bytes pixels(3 * 2 * 4 * 4);
    // Groups of eight equal bytes, so that packed rows contain runs as well as changes.
    for (std::size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = std::uint8_t(i / 8 * 37);
    const struct {
        GLenum format, type;
        GLenum storedFormat, storedType;
        int size; // of a stored pixel
    } cases[] = {
        {GL_LUMINANCE, GL_UNSIGNED_BYTE, GL_LUMINANCE, GL_UNSIGNED_BYTE, 1},
        {GL_LUMINANCE_ALPHA, GL_UNSIGNED_BYTE, GL_LUMINANCE_ALPHA, GL_UNSIGNED_BYTE, 2},
        {GL_RGB, GL_UNSIGNED_BYTE, GL_RGB, GL_UNSIGNED_BYTE, 3},
        {GL_RGBA, GL_UNSIGNED_BYTE, GL_RGBA, GL_UNSIGNED_BYTE, 4},
        {GL_RGB, GL_UNSIGNED_SHORT, GL_RGB, GL_UNSIGNED_SHORT, 6},
        {GL_ALPHA, GL_UNSIGNED_BYTE, GL_RGBA, GL_UNSIGNED_BYTE, 4},
        {GL_RGB, GL_FLOAT, GL_RGB, GL_UNSIGNED_SHORT, 6},
    };
    for (const auto& test : cases) {
        // With widths of 3 and 1 most rows are not a multiple of four bytes long, so padding added
        // by the writer or the reader would show.
        for (unsigned width : {3u, 1u}) {
            // The extension is in capitals on purpose; it has to be recognized all the same.
            ASSERT_TRUE(
                sglWriteImageFile(path("a.SGI"), pixels.data(), width, 2, test.format, test.type));
            const sglImage image = sglReadImageFile(path("a.SGI"));
            ASSERT_TRUE(image) << takeLog();
            EXPECT_EQ(int(width), image.width);
            EXPECT_EQ(2, image.height);
            EXPECT_EQ(test.storedFormat, image.format);
            EXPECT_EQ(test.storedType, image.type);
            // Three RGB pixels of two bytes a channel in two rows give 3 * 2 * 6 = 36 bytes.
            EXPECT_EQ(width * 2 * test.size, image.byteCount);
            // Alpha is stored as RGBA and floats as shorts. Their bytes cannot equal the source,
            // so for them the layout alone is checked.
            if (test.format != test.storedFormat || test.type != test.storedType) continue;
            EXPECT_EQ(Bytes(pixels.begin(), pixels.begin() + image.byteCount), pixelsOf(image));
        }
    }
}

TEST_F(sglImageFile, packsRunsOfSgiRowsAndSharesEqualRows) {
    const Bytes row(200, 9);
    ASSERT_TRUE(sglWriteImageFile(path("a.bw"), (row + row).data(), 200, 2, GL_LUMINANCE,
                                  GL_UNSIGNED_BYTE));
    const Bytes file = load("a.bw");
    // Behind the header of 512 bytes come the tables, a start and a length of four bytes for each
    // of two rows, so 16 bytes. The one packed row after them serves both rows. A count has seven
    // bits, so 200 nines become 127 and 73, and 0 ends the row.
    EXPECT_EQ((Bytes{127, 9, 73, 9, 0}), Bytes(file.begin() + 512 + 16, file.end()));

    // Runs of every length around the longest one, between values that differ.
    Bytes mixed;
    // The lengths are 1 to 5, then 18, 31 and so on up to 252, which passes the limit of 127. Each
    // run is followed by as many bytes that differ from their neighbours, so that both kinds of
    // packets have to be split. All of it is one row of 5160 pixels.
    for (int length = 1; length < 260; length += length < 5 ? 1 : 13) {
        mixed.insert(mixed.end(), length, std::uint8_t(length));
        for (int i = 0; i < length; ++i)
            mixed.push_back(std::uint8_t(i * 7));
    }
    ASSERT_TRUE(sglWriteImageFile(path("b.bw"), mixed.data(), unsigned(mixed.size()), 1,
                                  GL_LUMINANCE, GL_UNSIGNED_BYTE));
    EXPECT_EQ(mixed, pixelsOf(sglReadImageFile(path("b.bw"))));
}

TEST_F(sglImageFile, readsTheFirstFourOfMoreSgiChannels) {
    Bytes file(512);
    // Numbers are stored with the high byte first: magic number 474, no packing, one byte a
    // channel, dimension 1, then 2 x 2 pixels with 6 channels. The dimension does not fit the
    // rest, which is worth a warning but no refusal.
    const Bytes header{1, 218, 0, 1, 0, 1, 0, 2, 0, 2, 0, 6};
    std::copy(header.begin(), header.end(), file.begin());
    // Channels are stored one after the other as whole planes, so plane c holds four bytes of
    // value c. In memory they are interleaved, and the last of the four pixels starts at byte 12.
    for (int channel = 0; channel < 6; ++channel)
        file.insert(file.end(), 4, std::uint8_t(channel));
    const sglImage image = sglReadImageFile(store("a.rgb", file));
    ASSERT_TRUE(image);
    EXPECT_EQ(GLenum(GL_RGBA), image.format);
    EXPECT_EQ((Bytes{0, 1, 2, 3}), Bytes(image.pixels.get() + 12, image.pixels.get() + 16));
    EXPECT_NE(std::string::npos, takeLog().find("invalid dimension (1) for a 2 row & 6 channel"));
}

TEST_F(sglImageFile, refusesBrokenSgiFiles) {
    const Bytes pixels{1, 1, 1, 1, 5, 6, 7, 8};
    ASSERT_TRUE(
        sglWriteImageFile(path("a.rgb"), pixels.data(), 4, 2, GL_LUMINANCE, GL_UNSIGNED_BYTE));
    // The tables lie at 512 (starts) and 520 (lengths). Since the high byte comes first, changing
    // byte 512 moves the first row far beyond the end, while byte 523 makes it 200 bytes long.
    const Bytes intact = load("a.rgb"); // rows 4 1 0 and 132 5 6 7 8 0 from 528 on
    // A single byte is changed in each case. At 528 the run of 4 becomes 5, too long for the row,
    // or 3, which leaves a pixel unset. At 531 the second row claims nine single values where it
    // has four. Byte 8 is the high byte of the height, so 200 asks for 200 * 256 + 2 rows, whose
    // tables the file cannot hold.
    const struct {
        const char* what;
        std::size_t offset;
        int value;
    } cases[] = {
        {"invalid magic number", 0, 9},
        {"invalid storage format", 2, 2},
        {"invalid bytes_per_channel", 3, 4},
        {"invalid zsize", 11, 0},
        {"obsolete dithered", 107, 1},
        {"obsolete color-indexed", 107, 2},
        {"colormap format", 107, 3},
        {"unknown color format", 104, 1},
        {"invalid size", 9, 0},
        {"unexpected end of file", 8, 200},
        {"invalid run lengths", 512, 200},
        {"invalid run lengths", 523, 200},
        {"invalid run lengths", 528, 5},
        {"invalid run lengths", 528, 3},
        {"invalid run lengths", 531, 0x80 | 9},
    };
    for (const auto& test : cases) {
        Bytes broken = intact;
        broken[test.offset] = std::uint8_t(test.value);
        EXPECT_FALSE(sglReadImageFile(store("b.rgb", broken))) << test.what;
        EXPECT_NE(std::string::npos, takeLog().find(test.what)) << test.what;
    }
    // Coarse steps through the header, then every length up to one byte short. Even the final 0 of
    // the last row may not be missing.
    for (std::size_t size = 0; size < intact.size(); size += size < 500 ? 100 : 1)
        EXPECT_FALSE(sglReadImageFile(store("b.rgb", Bytes(intact.begin(), intact.begin() + size))))
            << size;
}

TEST_F(sglImageFile, readsBitmapsOfEveryDepth) {
    // Rows are padded to four bytes, and the leftmost pixel sits in the highest bits: 0xA0 starts
    // with 101, and 0x12, 0x30 gives 1, 2, 3. In packed files a count and a value make a run, so
    // 4, 2 is 2222. After a 0 comes a command: 0 ends the row, 1 ends the picture, 2 jumps by the
    // next two bytes, and a larger number announces that many single values, padded to an even
    // number of bytes.
    const struct {
        Bytes file;
        const char* expected; // from the bottom row up
    } cases[] = {
        {bitmap(3, 2, 1, 0, 2) + Bytes(fourColors.begin(), fourColors.begin() + 8) +
             Bytes{0xA0, 0, 0, 0, 0x40, 0, 0, 0},
         "101010"},
        {bitmap(3, 2, 4, 0, 4) + fourColors + Bytes{0x12, 0x30, 0, 0, 0x32, 0x10, 0, 0}, "123321"},
        {bitmap(3, 2, 8, 0, 4) + fourColors + Bytes{1, 2, 3, 0, 3, 2, 1, 0}, "123321"},
        {bitmap(1, 2, 24) + Bytes{0, 0, 255, 0, 255, 0, 0, 0}, "13"},
        // A run, the end of the row, values with their padding, the end.
        {bitmap(4, 2, 8, 1, 4) + fourColors + Bytes{4, 2, 0, 0, 0, 3, 1, 2, 3, 0, 1, 1, 0, 1},
         "22221231"},
        // Nibbles take turns; a jump leaves black pixels.
        {bitmap(5, 2, 4, 2, 4) + fourColors + Bytes{5, 0x12, 0, 0, 0, 2, 2, 0, 0, 3, 0x31, 0x20},
         "1212100312"},
    };
    // The last packed picture stops without an end mark, which is accepted because its rows are
    // complete.
    for (const auto& test : cases) {
        const sglImage image = sglReadImageFile(store("a.bmp", test.file));
        EXPECT_EQ(test.expected, indexesOf(image)) << takeLog();
        EXPECT_EQ(GLenum(GL_RGB), image.format);
    }
    // The fourth byte of a pixel counts as opacity if any pixel has one. When all are 0 the
    // picture would be invisible, so it is taken as opaque.
    const struct {
        std::uint8_t stored[2], opacity[2];
    } opacities[] = {{{4, 0}, {4, 0}}, {{0, 0}, {255, 255}}};
    for (const auto& [stored, opacity] : opacities) {
        // Stored as blue, green, red, opacity, so the first and third bytes change places.
        const Bytes pixels{1, 2, 3, stored[0], 5, 6, 7, stored[1]};
        const sglImage image = sglReadImageFile(store("a.bmp", bitmap(2, 1, 32) + pixels));
        EXPECT_EQ(GLenum(GL_RGBA), image.format);
        EXPECT_EQ((Bytes{3, 2, 1, opacity[0], 7, 6, 5, opacity[1]}), pixelsOf(image));
    }
}

TEST_F(sglImageFile, takesTheLargestOfABitmapArray) {
    Bytes file;
    // Three entries in a chain, each a header of 14 bytes and a bitmap, starting at 0, 72 and 156.
    // Every pixel byte holds the size of its picture, so the result tells which one was taken.
    for (int size : {1, 2, 1}) {
        Bytes entry(14);
        entry[0] = 'B';
        entry[1] = 'A';
        Bytes picture = bitmap(size, size, 24);
        // 4 * size * size is also right with padded rows: one row of 4 bytes for size 1, two rows
        // of 8 for size 2.
        const std::size_t end = file.size() + 14 + 54 + 4 * size * size;
        // The pixel offset counts from the start of the whole file, not of the entry.
        put(picture, 10, std::uint32_t(file.size()) + 14 + 54, 4);
        // Position of the next entry; the 0 in the third one ends the chain.
        put(entry, 6, file.size() > 100 ? 0 : std::uint32_t(end), 4);
        file = file + entry + picture + Bytes(4 * size * size, std::uint8_t(size));
    }
    const sglImage image = sglReadImageFile(store("a.bmp", file));
    // 2 x 2 pixels of three bytes; the padding is gone.
    EXPECT_EQ(Bytes(12, 2), pixelsOf(image)) << takeLog();

    // Now the chain ends after the first entry, so its single pixel is the largest there is.
    put(file, 6, 0, 4);
    EXPECT_EQ(1, sglReadImageFile(store("a.bmp", file)).width);
    // The second entry names itself as the next one. The reader has to notice that instead of
    // following it for good.
    put(file, 72 + 6, 72, 4);
    put(file, 6, 72, 4);
    EXPECT_FALSE(sglReadImageFile(store("a.bmp", file))) << "an array that never ends";
}

TEST_F(sglImageFile, refusesBrokenBitmaps) {
    // A packed picture of 4 x 2 pixels with four colours, to which the cases add their runs.
    const Bytes runs = bitmap(4, 2, 8, 1, 4) + fourColors;
    // The sizes of a million and of two thousand million are there because their products overflow
    // 32 bits: they have to be held against the length of the file without wrapping round. The
    // palette index 4 is the first one past the four colours.
    const struct {
        const char* what;
        Bytes file;
    } cases[] = {
        {"invalid type(PN)", {'P', 'N', 0, 0}},
        {"unexpected end of file", {'B'}},
        {"invalid width", bitmap(0, 1, 24)},
        {"invalid height", bitmap(1, -1, 24) + Bytes(4)},
        {"invalid compression", bitmap(1, 1, 24, 1) + Bytes(4)},
        {"invalid # of colors", bitmap(1, 1, 1, 0, 3) + Bytes(16)},
        {"unexpected end of file", bitmap(1000000, 1000000, 24) + Bytes(100)},
        {"unexpected end of file", bitmap(2000000000, 2000000000, 8, 1) + Bytes(1100)},
        {"unexpected end of file", bitmap(1, 1, 8, 0, 256) + Bytes(4)},
        {"invalid pixels", bitmap(1, 1, 8, 0, 4) + fourColors + Bytes{4, 0, 0, 0}},
        {"invalid pixels", runs + Bytes{5, 1, 0, 1}},             // a run beyond the row
        {"invalid pixels", runs + Bytes{0, 5, 1, 1, 1, 1, 1, 0}}, // values beyond the row
        {"invalid pixels", runs + Bytes{0, 4, 1, 1}},             // values beyond the file
        {"invalid pixels", runs + Bytes{0, 2, 9, 0, 0, 1}},       // a jump beyond the row
        {"invalid pixels", runs + Bytes{1, 7, 0, 1}},             // a colour beyond the palette
        {"invalid pixels", runs + Bytes{4, 1}},                   // no end
        {"", bitmap(1, 1, 16) + Bytes(4)},                        // sound, but not supported
    };
    for (const auto& test : cases) {
        EXPECT_FALSE(sglReadImageFile(store("a.bmp", test.file))) << test.what;
        const std::string log = takeLog();
        // An empty text means that the file is refused without any message.
        EXPECT_TRUE(*test.what ? log.find(test.what) != std::string::npos : log.empty())
            << test.what << ": " << log;
    }
}

TEST_F(sglImageFile, readsTrueColorTgaFiles) {
    Bytes header(18);
    header[0] = 2; // bytes of identification
    header[2] = 2;
    header[12] = header[14] = 1;
    header[16] = 24;
    // The two bytes of 77 are the identification that byte 0 of the header announces and have to
    // be skipped. Colours are stored as blue, green, red.
    EXPECT_EQ((Bytes{3, 2, 1}),
              pixelsOf(sglReadImageFile(store("a.tga", header + Bytes{77, 77, 1, 2, 3}))));
    EXPECT_FALSE(sglReadImageFile(store("a.tga", header + Bytes{77, 77, 1, 2})));
    EXPECT_NE(std::string::npos, takeLog().find("unexpected end"));
    // Four bytes a pixel now, the last of them being the opacity.
    header[16] = 32;
    EXPECT_EQ((Bytes{3, 2, 1, 4}),
              pixelsOf(sglReadImageFile(store("a.tga", header + Bytes{77, 77, 1, 2, 3, 4}))));
    // Type 10 is true colour in packed form.
    header[2] = 10;
    EXPECT_FALSE(sglReadImageFile(store("a.tga", header + Bytes(20))));
    EXPECT_NE(std::string::npos, takeLog().find("compressed images not supported"));
}

TEST_F(sglImageFile, keepsPicturesUprightInJpegFiles) {
    Bytes pixels(32 * 32 * 3, 250); // white above red
    // The first 16 rows in memory are the lower half. JPEG files start with the top row, so writer
    // and reader both have to turn the picture; if one of them did not, the halves would change
    // places.
    for (int i = 0; i < 32 * 16; ++i)
        pixels[3 * i + 1] = pixels[3 * i + 2] = 5;
    ASSERT_TRUE(sglWriteImageFile(path("a.jpe"), pixels.data(), 32, 32, GL_RGB, GL_UNSIGNED_BYTE));
    store("a.JPG", load("a.jpe"));
    const sglImage image = sglReadImageFile(path("a.JPG"));
    ASSERT_TRUE(image) << takeLog();
    EXPECT_EQ(GLenum(GL_RGB), image.format);
    // The green value of the first pixel in rows 4 and 28: low in red, high in white. Both rows
    // are well away from the border between the halves, and the tolerance allows for the lossy
    // format.
    EXPECT_NEAR(5, image.pixels[3 * 32 * 4 + 1], 20);
    EXPECT_NEAR(250, image.pixels[3 * 32 * 28 + 1], 20);

    // JPEG has no format for opacity alone, so the values come back as luminance.
    ASSERT_TRUE(sglWriteImageFile(path("b.jpg"), pixels.data(), 8, 8, GL_ALPHA, GL_UNSIGNED_BYTE));
    EXPECT_EQ(GLenum(GL_LUMINANCE), sglReadImageFile(path("b.jpg")).format);
    EXPECT_EQ(pixelsOf(image), pixelsOf(sglReadImageFile(path("a.jpe"))));
}

TEST_F(sglImageFile, readsJpegFilesForPrinting) {
    // Little cyan, half of the magenta, no yellow and a little black.
    const JSAMPLE inks[] = {25, 128, 0, 51};
    // Files with Adobe's marker hold the inks inverted, those without it as they are. Both have to
    // give the same colours.
    for (const bool inverted : {false, true}) {
        jpeg_error_mgr errors;
        jpeg_compress_struct codec{};
        codec.err = jpeg_std_error(&errors);
        jpeg_create_compress(&codec);
        unsigned char* bytes = nullptr;
        unsigned long size = 0;
        jpeg_mem_dest(&codec, &bytes, &size);
        codec.image_width = codec.image_height = 8;
        codec.input_components = 4;
        codec.in_color_space = JCS_CMYK;
        jpeg_set_defaults(&codec);
        // Has to follow jpeg_set_defaults(), which makes its own choice about this marker.
        codec.write_Adobe_marker = inverted;
        jpeg_start_compress(&codec, TRUE);
        JSAMPLE row[32];
        for (int i = 0; i < 32; ++i)
            row[i] = inverted ? 255 - inks[i % 4] : inks[i % 4];
        JSAMPROW rows[] = {row};
        while (codec.next_scanline < codec.image_height)
            jpeg_write_scanlines(&codec, rows, 1);
        // The buffer and its size are final only after this call, so the bytes are copied
        // afterwards. The buffer belongs to the caller, who frees it.
        jpeg_finish_compress(&codec);
        jpeg_destroy_compress(&codec);
        const sglImage image = sglReadImageFile(store("a.jpg", Bytes(bytes, bytes + size)));
        std::free(bytes);

        ASSERT_TRUE(image) << takeLog();
        ASSERT_EQ(GLenum(GL_RGB), image.format);
        // Each colour is what its ink leaves, dimmed by the black: 51 / 255 = 0.2 leaves 0.8, so
        // red is (255 - 25) * 0.8 = 184 and blue 204. Pixel 63 is the last of 8 x 8.
        for (int part = 0; part < 3; ++part)
            EXPECT_NEAR((255 - inks[part]) * 0.8, image.pixels[3 * 63 + part], 4) << part;
    }
}

TEST_F(sglImageFile, refusesBrokenJpegFiles) {
    Bytes pixels(64 * 64 * 3);
    for (std::size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = std::uint8_t(i * i);
    ASSERT_TRUE(sglWriteImageFile(path("a.jpg"), pixels.data(), 64, 64, GL_RGB, GL_UNSIGNED_BYTE));
    const Bytes intact = load("a.jpg");
    for (std::size_t size : {std::size_t(0), std::size_t(100), intact.size() / 2}) {
        EXPECT_FALSE(
            sglReadImageFile(store("b.jpg", Bytes(intact.begin(), intact.begin() + size))));
        EXPECT_NE(std::string::npos, takeLog().find("loadImageJPEG(): ")) << size;
    }

    // A header that promises far more pixels than the file could hold.
    Bytes broken = intact;
    // The marker that starts the frame header. Its length takes two bytes and the precision one,
    // so height and width are the four bytes from 5 on; both become 0xFDFD = 65021.
    const Bytes frame{0xFF, 0xC0};
    const auto start = std::search(broken.begin(), broken.end(), frame.begin(), frame.end());
    std::fill_n(start + 5, 4, 0xFD);
    EXPECT_FALSE(sglReadImageFile(store("b.jpg", broken)));
}

TEST_F(sglImageFile, namesFormatsThatNobodyKnows) {
    // Has to come before wheel.rgb is written below, since that file would answer the request.
    EXPECT_FALSE(sglReadImageFile(path("wheel.xyz")));
    EXPECT_EQ("Error loading file " + path("wheel.xyz") +
                  "; no reader found for files of this format.\n",
              takeLog());
    const Bytes pixel{1, 2, 3};
    // Bitmaps can be read but not written, so the extension is known to one side only.
    EXPECT_FALSE(sglWriteImageFile(path("a.bmp"), pixel.data(), 1, 1, GL_RGB, GL_UNSIGNED_BYTE));
    EXPECT_EQ("Error writing file " + path("a.bmp") +
                  "; no writer found for files of this format.\n",
              takeLog());

    // A converted copy beside the file serves instead.
    ASSERT_TRUE(sglWriteImageFile(path("wheel.rgb"), pixel.data(), 1, 1, GL_RGB, GL_UNSIGNED_BYTE));
    EXPECT_EQ(pixel, pixelsOf(sglReadImageFile(path("wheel.xyz"))));
}

TEST_F(sglImageFile, leavesNoFileThatCouldNotBeWritten) {
    const Bytes pixels(64);
    EXPECT_FALSE(sglWriteImageFile(path("a.rgb"), pixels.data(), 1, 1, GL_RGB, GL_BITMAP));
    EXPECT_FALSE(sglWriteImageFile(path("a.jpg"), pixels.data(), 1, 1, GL_RGB, GL_BITMAP));
    // The size fields of an SGI header have 16 bits, too few for 70000, and there are no rows
    // either.
    EXPECT_FALSE(sglWriteImageFile(path("a.rgb"), pixels.data(), 70000, 0, GL_RGB, GL_BYTE));
    EXPECT_FALSE(sglWriteImageFile(path("a.jpg"), nullptr, 1, 1, GL_RGB, GL_UNSIGNED_BYTE));
    // The folder is new for this test, so any bytes found here would be remains of a failed
    // attempt.
    EXPECT_TRUE(load("a.rgb").empty());
    EXPECT_TRUE(load("a.jpg").empty());
}

TEST_F(sglImageFile, takesFunctionsOfPluginsForItsOwn) {
    // Registered in capitals and found in lower case. The reader ignores the path, so any.pix need
    // not exist.
    sglRegisterImageReader("PIX",
                           [](const char*, int* width, int* height, GLenum* format, GLenum* type,
                              std::uint32_t* byteCount) -> void* {
                               *width = *height = 1;
                               *format = GL_LUMINANCE;
                               *type = GL_UNSIGNED_BYTE;
                               *byteCount = 1;
                               return std::calloc(1, 1);
                           });
    EXPECT_EQ(Bytes{0}, pixelsOf(sglReadImageFile("any.pix")));
    // A null function removes the reader again, also under the other spelling, so that it does not
    // stay behind for later tests.
    sglRegisterImageReader("pix", nullptr);
    EXPECT_FALSE(sglFindImageReader("pix"));
}

using LongSglImageFile = sglImageFile;

TEST_F(LongSglImageFile, survivesRandomDamage) {
    // The fixed seed makes each run damage the same bytes, so a round that fails can be repeated
    // by its number.
    std::minstd_rand random(1);
    Bytes pixels(40 * 30 * 4);
    // Seven possible values make short runs likely, so the packed rows get both kinds of packets.
    for (std::uint8_t& value : pixels)
        value = std::uint8_t(random() % 7 * 30);
    std::vector<std::pair<std::string, Bytes>> intact;
    for (const char* name : {"a.rgb", "a.jpg"})
        for (GLenum type : {GL_UNSIGNED_BYTE, GL_UNSIGNED_SHORT}) {
            ASSERT_TRUE(sglWriteImageFile(path(name), pixels.data(), 20, 30, GL_RGB, type));
            intact.emplace_back(name, load(name));
        }
    const Bytes runs{4, 2, 0, 0, 0, 3, 1, 2, 3, 0, 1, 1, 0, 1};
    intact.emplace_back("a.bmp", bitmap(4, 2, 8, 1, 4) + fourColors + runs);
    intact.emplace_back("a.bmp", bitmap(4, 2, 4, 2, 4) + fourColors + runs);
    intact.emplace_back("a.bmp", bitmap(20, 30, 24) + pixels);
    Bytes header(18);
    header[2] = 2;
    header[12] = header[14] = 20;
    header[16] = 32;
    intact.emplace_back("a.tga", header + pixels);

    for (int round = 0; round < 10000; ++round) {
        // A copy, so that the damage of one round does not add up with that of the next. The
        // intact files take turns.
        auto [name, bytes] = intact[round % intact.size()];
        // Up to three bytes are changed; with none, an intact or merely shortened file is read.
        for (unsigned damages = random() % 4; damages > 0; --damages) {
            // Mostly in the headers.
            const std::size_t end =
                random() % 3 ? std::min<std::size_t>(bytes.size(), 130) : bytes.size();
            // A third of the values are just 0 or 255, which push counts and sizes to their
            // limits.
            bytes[random() % end] = std::uint8_t(random() % 3 ? random() : random() % 2 * 255);
        }
        // One file in six is also cut off, perhaps down to nothing.
        if (random() % 6 == 0) bytes.resize(random() % bytes.size());
        const sglImage image = sglReadImageFile(store(name, bytes));
        // Throws the messages away, or the log would grow over all the rounds.
        takeLog();
        if (!image) continue;
        const std::size_t channels = std::size_t(sglImageLoader::getChannelCount(image.format));
        const std::size_t size = image.type == GL_UNSIGNED_SHORT ? 2 : 1;
        // Whatever is accepted must describe itself correctly: byteCount has to follow from size,
        // format and type without padding.
        ASSERT_EQ(channels * size * image.width * image.height, image.byteCount) << round;
        // Touches the last byte that the image claims to have, so that a buffer that is too small
        // shows up under a memory checker.
        image.pixels[image.byteCount - 1] ^= 1;
    }
}

} // namespace
