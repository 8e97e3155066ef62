/*
 * Checks how pictures get into an image from Targa files, other raster files and SVG drawings, and
 * how its alpha channel is derived afterwards. The fixture writes small Targa files into a
 * temporary folder and flattens loaded images into numbers, so that bytes can be compared exactly.
 * Drawings are turned into a bitmap and sampled at chosen points with some tolerance. The flag
 * passed when loading decides whether a failure is also told to the user.
 */
#include "engine/render/images/LitImage.h"

#include "platform/Texts.h"
#include "tests/support/ScriptedPrompts.h"
#include "tests/support/TurnedPhoto.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QImage>
#include <QLineF>
#include <QTemporaryDir>

#include <GL/gl.h>

namespace {

class LitImageTest : public testing::Test {
protected:
    /// A Targa file of that size.
    QString WriteTga(const char* name, int type, int width, int height, int depth,
                     std::initializer_list<int> data) {
        // The zeroed rest means no id, no colour table and rows from the bottom up. Only the low
        // byte of each size is set, so sides must stay below 256.
        QByteArray bytes(18, 0);
        bytes[2] = char(type);
        bytes[12] = char(width);
        bytes[14] = char(height);
        bytes[16] = char(depth);
        for (const int byte : data)
            bytes.append(char(byte));
        QFile file(m_folder.filePath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write(bytes);
        return file.fileName();
    }

    // Relies on rows following each other without padding. An image that holds nothing has a null
    // first pixel and gives an empty list.
    static std::vector<int> GetBytes(const CLitImage& image) {
        const std::uint8_t* const first = image.GetPixel(0, 0);
        const std::size_t count =
            std::size_t(image.GetComponentCount()) * image.GetWidth() * image.GetHeight();
        return first ? std::vector<int>(first, first + count) : std::vector<int>();
    }

    /// White but for its first columns.
    static CLitImage MakePicture(std::uint32_t size, std::uint32_t darkColumns) {
        std::vector<std::uint8_t> pixels(std::size_t(size) * size * 4, 255);
        // i / 4 % size is the column and i % 4 the channel: with size 100, i = 412 is pixel 103,
        // column 3 of the second row. Alpha stays 255 in the dark columns too.
        for (std::size_t i = 0; i < pixels.size(); ++i)
            if (i / 4 % size < darkColumns && i % 4 < 3) pixels[i] = 0;
        CLitImage image;
        image.CreateFromPixels(size, size, 32, pixels.data());
        return image;
    }

    QTemporaryDir m_folder;
};

// Targa keeps blue first, hence the swapped triples. In types 10 and 11 a packet byte from 0x80 up
// repeats one pixel, 0x81 twice, while 0 announces a single literal pixel. The 16-bit value 0x7FFF
// has 31 in each channel, and 31 * 8 is 248.
TEST_F(LitImageTest, ReadsTargaFiles) {
    const struct {
        int type, width, depth;
        std::initializer_list<int> data;
        std::uint32_t format;
        // Empty where the file must be refused.
        std::vector<int> pixels;
    } cases[] = {
        {2, 2, 24, {1, 2, 3, 4, 5, 6}, GL_RGB, {3, 2, 1, 6, 5, 4}},
        {2, 1, 32, {1, 2, 3, 4}, GL_RGBA, {3, 2, 1, 4}},
        // Without transparency.
        {2, 1, 32, {1, 2, 3, 0}, GL_RGBA, {3, 2, 1, 255}},
        {2, 1, 16, {0xFF, 0x7F}, GL_RGB, {248, 248, 248}},
        {10, 3, 24, {0x81, 1, 2, 3, 0, 7, 8, 9}, GL_RGB, {3, 2, 1, 3, 2, 1, 9, 8, 7}},
        // More pixels than the picture has.
        {10, 1, 24, {0x85, 1, 2, 3}, GL_RGB, {3, 2, 1}},
        // Cut off.
        {2, 2, 24, {1, 2, 3, 4}, GL_RGB, {3, 2, 1, 0, 0, 0}},
        {2, 1, 8, {1}, GL_RGB, {}},
        {10, 1, 16, {0, 1, 2}, GL_RGB, {}},
        // Grey.
        {3, 2, 8, {7, 9}, GL_RGB, {7, 7, 7, 9, 9, 9}},
        {11, 3, 8, {0x81, 5, 0, 6}, GL_RGB, {5, 5, 5, 5, 5, 5, 6, 6, 6}},
    };
    for (const auto& c : cases) {
        CLitImage image;
        const QString path = WriteTga("picture.Tga", c.type, c.width, 1, c.depth, c.data);
        EXPECT_EQ(image.LoadFile(path, false), !c.pixels.empty());
        EXPECT_EQ(GetBytes(image), c.pixels);
        EXPECT_TRUE(c.pixels.empty() || image.GetFormat() == c.format);
        // The path is kept even when the file was refused.
        EXPECT_EQ(image.GetPath(), path);
    }
}

TEST_F(LitImageTest, TargaPicturesStandUprightWhicheverRowIsFirst) {
    for (const bool fromTop : {false, true}) {
        // Both files describe a bottom row of 1 under a top row of 2; only the order in the file
        // differs. Row 0 of the loaded image is the bottom one.
        QFile file(WriteTga("picture.tga", 3, 1, 2, 8, {fromTop ? 2 : 1, fromTop ? 1 : 2}));
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        // Byte 17 carries the bit 0x20 for rows stored from the top down; WriteTga leaves it zero,
        // so it is patched afterwards.
        file.seek(17);
        file.putChar(fromTop ? 0x20 : 0);
        file.close();
        CLitImage image;
        ASSERT_TRUE(image.LoadFile(file.fileName(), false));
        EXPECT_EQ(GetBytes(image), (std::vector<int>{1, 1, 1, 2, 2, 2})) << fromTop;
    }
}

TEST_F(LitImageTest, GreyPicturesServeAsMasksAndHaveBorders) {
    QImage grey(8, 8, QImage::Format_Grayscale8);
    grey.fill(80);
    const QString path = m_folder.filePath("mask.jpg");
    ASSERT_TRUE(grey.save(path));
    CLitImage image;
    ASSERT_TRUE(image.LoadFile(path, false));
    EXPECT_NEAR(image.GetBorderColor().m_nGreen, 80, 2);
    CLitImage picture = MakePicture(8, 0);
    ASSERT_TRUE(picture.SetAlphaFile(path, 1));
    // The picture was opaque before, so 80 can come only from the grey of the mask.
    EXPECT_NEAR(picture.GetPixel(7, 7)[3], 80, 2);
    EXPECT_TRUE(image.MakeColorKeyAlpha({80, 80, 80}));
}

TEST_F(LitImageTest, ReadsAPictureWithTheExtensionOfAnotherKind) {
    QImage picture(2, 2, QImage::Format_RGB32);
    picture.fill(QColor(10, 20, 30));
    const QString path = m_folder.filePath("photo.jpg");
    // PNG content under a .jpg name; being lossless, it lets the colours be compared exactly.
    ASSERT_TRUE(picture.save(path, "PNG"));
    CLitImage image;
    ScriptedPrompts prompts;
    ASSERT_TRUE(image.LoadFile(path, true));
    EXPECT_EQ(GetBytes(image), (std::vector<int>{10, 20, 30, 10, 20, 30, 10, 20, 30, 10, 20, 30}));
    EXPECT_EQ(image.GetPath(), path);
    EXPECT_FALSE(image.IsOutdated());
}

TEST_F(LitImageTest, DrawingsAreReadWithTheirPatternsGradientsAndUprightPhotos) {
    QImage photo(32, 16, QImage::Format_RGB32);
    photo.fill(Qt::blue);
    for (int x = 0; x < 32; ++x)
        for (int y = 0; y < 8; ++y)
            photo.setPixelColor(x, y, Qt::red);
    const QString path = m_folder.filePath("photo.jpg");
    ASSERT_TRUE(photo.save(path, "JPEG", 100));
    // Upright, the photo is 16 by 32, and the quarter turn has carried its red top half to the
    // right.
    NoteQuarterTurn(path);
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    const QByteArray embedded = "data:image/jpeg;base64," + file.readAll().toBase64();
    // Each is red in its right half.
    const auto show = [](const QByteArray& picture) {
        return "<image width='16' height='32' href='" + picture + "'/>";
    };
    for (const QByteArray& content :
         {show("photo.jpg"), show(embedded),
          QByteArray("<linearGradient id='g'><stop offset='40%' stop-color='blue'/>"
                     "<stop offset='.6' style='stop-color: red'/></linearGradient>"
                     "<rect width='16' height='32' fill='url(#g)'/>"),
          QByteArray("<pattern id='p' width='16' height='4' patternUnits='userSpaceOnUse'>"
                     "<rect width='8' height='4' fill='blue'/>"
                     "<rect x='8' width='8' height='4' fill='red'/></pattern>"
                     "<rect width='16' height='32' fill='url(#p)'/>")}) {
        const QString drawing = m_folder.filePath("drawing.svg");
        QFile svg(drawing);
        ASSERT_TRUE(svg.open(QFile::WriteOnly));
        svg.write("<svg width='32' height='64' viewBox='0 0 16 32'>" + content + "</svg>");
        svg.close();
        CLitImage image;
        ASSERT_TRUE(image.LoadFile(drawing, false));
        const QImage seen = image.ToBitmap();
        // The 32 by 64 drawing grows 32 times, so one viewBox unit takes 64 pixels. Columns 128
        // and 896 are then x = 2 and 14, clear of the blend between 6.4 and 9.6; rows 128 and 1920
        // are y = 2 and 30, in the first and last pattern tile.
        ASSERT_EQ(seen.size(), QSize(1024, 2048)) << "enough for a window";
        for (const int y : {128, 1920}) {
            EXPECT_GT(seen.pixelColor(128, y).blue(), 200) << content.toStdString();
            EXPECT_GT(seen.pixelColor(896, y).red(), 200) << content.toStdString();
        }
    }
}

TEST_F(LitImageTest, GradientsOfDrawingsAreAsFaintAsTheirStopsAndShapesSay) {
    // The opacity at both ends, of 255.
    const std::tuple<const char*, const char*, int, int> cases[] = {
        {"<stop offset='.2' stop-color='red'/><stop offset='.5' stop-color='rgba(255,0,0,.2)'/>"
         "<stop offset='.8' stop-color='red' stop-opacity='.6'/>",
         "", 255, 153},
        {"<stop offset='.2' stop-color='red'/><stop offset='.8' stop-color='transparent'/>", "",
         255, 0},
        {"<stop offset='.5' stop-color='red'/><stop offset='.5' stop-opacity='.4'/>", "", 255, 102},
        {"<stop offset='.2' stop-color='red'/><stop offset='.8' stop-color='red'/>",
         "opacity='.8' fill-opacity='.5'", 102, 102}};
    // The sampled columns lie near the sides, where the outer stops apply: a stop-opacity of .6
    // gives 153, one of .4 gives 102. In the last case the two opacities of the shape multiply: .8
    // * .5 * 255 = 102.
    for (const auto& [stops, look, left, right] : cases) {
        const QString drawing = m_folder.filePath("drawing.svg");
        QFile svg(drawing);
        ASSERT_TRUE(svg.open(QFile::WriteOnly));
        svg.write(QString("<svg width='9' height='9'><linearGradient id='g'>%1</linearGradient>"
                          "<rect width='9' height='9' fill='url(#g)' %2/></svg>")
                      .arg(stops, look)
                      .toUtf8());
        svg.close();
        CLitImage image;
        ASSERT_TRUE(image.LoadFile(drawing, false));
        const QImage seen = image.ToBitmap();
        const int middle = seen.height() / 2;
        EXPECT_NEAR(seen.pixelColor(9, middle).alpha(), left, 2) << stops;
        EXPECT_NEAR(seen.pixelColor(seen.width() - 9, middle).alpha(), right, 2) << stops;
    }
}

// An outline overlaps itself at corners and where the arms of the cross meet, yet must fade as a
// whole: painting half-transparent red twice would give an alpha of 191, not 127.
TEST_F(LitImageTest, SeeThroughOutlinesOfDrawingsAreEvenlyFaint) {
    const QString drawing = m_folder.filePath("drawing.svg");
    QFile svg(drawing);
    ASSERT_TRUE(svg.open(QFile::WriteOnly));
    svg.write("<svg width='90' height='90' fill='none' stroke='red' stroke-width='12'>"
              "<circle cx='45' cy='45' r='36' opacity='.5'/>"
              "<rect x='30' y='30' width='30' height='30' stroke-opacity='.5'/>"
              "<path d='M41 45h8M45 41v8' stroke-width='4' stroke-linecap='round' opacity='.5'/>"
              "</svg>");
    svg.close();
    CLitImage image;
    ASSERT_TRUE(image.LoadFile(drawing, false));
    const QImage seen = image.ToBitmap();
    const double scale = seen.width() / 90.0;
    // The stroke of 12 around radius 36 covers 30 to 42, so all three radii lie inside it and
    // clear of the rectangle, whose outer corners are 29.7 from the centre.
    for (int degrees = 0; degrees < 360; ++degrees)
        for (const double radius : {31.0, 36.0, 41.0}) {
            const QPointF place = QLineF::fromPolar(radius, degrees).p2() + QPointF(45, 45);
            ASSERT_NEAR(seen.pixelColor((place * scale).toPoint()).alpha(), 127, 3)
                << radius << " " << degrees;
        }
    // The first three points are the middle, inner and outer side of a corner of the rectangle;
    // the others are the centre of the cross, an arm and a round end that reaches x = 39.
    for (const QPointF& place : {QPointF(30, 30), QPointF(33, 33), QPointF(27, 27), QPointF(45, 45),
                                 QPointF(42, 45), QPointF(40, 45)})
        EXPECT_NEAR(seen.pixelColor((place * scale).toPoint()).alpha(), 127, 3) << place.x();
}

TEST_F(LitImageTest, SaysWhatIsWrongWithAFile) {
    QFile file(m_folder.filePath("drawing.xyz"));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    ScriptedPrompts prompts;
    CLitImage image;
    EXPECT_FALSE(image.LoadFile(m_folder.filePath("none.bmp"), true));
    EXPECT_FALSE(image.LoadFile(file.fileName(), true));
    // Silent, hence three messages for four failures.
    EXPECT_FALSE(image.LoadFile(file.fileName(), false));
    // With a table of colours.
    EXPECT_FALSE(image.LoadFile(WriteTga("few.tga", 1, 1, 1, 8, {0}), true));
    EXPECT_EQ(prompts.texts, (QStringList{"'" + m_folder.filePath("none.bmp") + "' not found",
                                          "This file type is not supported!",
                                          "This file type is not supported!"}));
}

// Of the 396 border pixels 106 are black in the first picture and 290 in the second; the colour of
// the larger share is expected, not a mixture.
TEST_F(LitImageTest, FindsTheColourOfItsBorder) {
    EXPECT_EQ(MakePicture(100, 4).GetBorderColor().m_nRed, 255);
    EXPECT_EQ(MakePicture(100, 96).GetBorderColor().m_nRed, 0);
}

TEST_F(LitImageTest, BordersFadeOut) {
    CLitImage image = MakePicture(10, 0);
    const auto getAlpha = [&](int x, int y) {
        return int(image.GetPixel(std::uint32_t(x), std::uint32_t(y))[3]);
    };
    // With nothing transparent yet, the first call clears pixels along the edge. The second
    // measures from those: at distance 2 of 4 the opacity is 255 * 2 / 4, cut to 127.
    EXPECT_TRUE(image.FeatherAlpha(4));
    EXPECT_EQ(getAlpha(1, 5), 0);
    EXPECT_EQ(getAlpha(2, 2), 255);
    EXPECT_TRUE(image.FeatherAlpha(4));
    EXPECT_EQ(getAlpha(3, 5), 127) << "two pixels from what is transparent";

    CLitImage key;
    ASSERT_TRUE(key.LoadFile(WriteTga("key.tga", 2, 2, 1, 24, {0, 0, 10, 0, 0, 11}), false));
    // Red 10 is still within the tolerance around black and becomes transparent, 11 is not. The
    // three-channel image gains an alpha channel on the way.
    EXPECT_TRUE(key.MakeColorKeyAlpha(CLitColor(0, 0, 0)));
    EXPECT_EQ(GetBytes(key), (std::vector<int>{10, 0, 0, 0, 11, 0, 0, 255}));
    EXPECT_TRUE(key.SetColorKeyAlpha(CLitColor(0, 0, 0)));
    EXPECT_EQ(key.GetPixel(0, 0)[3], 255) << "here the tolerance itself is too much";
    EXPECT_FALSE(key.MakeColorKeyAlpha(CLitColor()));
}

TEST_F(LitImageTest, BrightnessBecomesOpacity) {
    // Columns 0 and 1 are black, 2 and 3 white; the factor 0.5 takes white from 255 to 127.
    CLitImage image = MakePicture(4, 2);
    ASSERT_TRUE(image.SetAlphaFromLuminance(0.5f));
    EXPECT_EQ(image.GetPixel(1, 1)[3], 0);
    EXPECT_EQ(image.GetPixel(2, 1)[3], 127);
    // Scaled to the picture; what the file says of opacity doesn't matter.
    ASSERT_TRUE(image.SetAlphaFile(WriteTga("light.tga", 2, 1, 1, 24, {80, 80, 80}), 1));
    EXPECT_EQ(image.GetPixel(0, 3)[3], 80);
    ASSERT_TRUE(image.SetAlphaFile(WriteTga("light.tga", 2, 1, 1, 32, {90, 90, 90, 255}), 1));
    EXPECT_EQ(image.GetPixel(0, 3)[3], 90);
}

} // namespace
