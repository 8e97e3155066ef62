/*
 * Checks pictures held in memory: scaling, copying, marking, saving and conversion to images and
 * back, without OpenGL. Pixels are stored blue first, and MakeRamp writes each pixel's position
 * into its blue and green, so a test can tell from a value where it came from. Bytes not written
 * keep the 128 of a new buffer, which is how the tests recognise untouched places.
 */
#include "engine/render/images/LitBufferColor.h"

#include "engine/render/images/LitImage.h"
#include "Fennix/values/LitColor.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

namespace {

/// Each pixel's blue tells its column, its green its row.
CLitBufferColor MakeRamp(int width, int height, int bits = 24) {
    CLitBufferColor buffer({width, height}, bits);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            buffer.GetPixel(x, y)[0] = std::uint8_t(x);
            buffer.GetPixel(x, y)[1] = std::uint8_t(y);
        }
    return buffer;
}

TEST(LitBufferColorTest, ScalesToFitKeepingItsShape) {
    struct Case {
        QSize picture, asked, expected;
    };
    // The smaller of the two factors applies to both sides: 300 by 150 into 100 by 100 shrinks by
    // 3 to 100 by 50. With one asked side of 0 the factor is 0, and each side is held at 1. Asking
    // for 0 by 0, or scaling an empty buffer, gives null.
    for (const Case& c :
         {Case{{400, 200}, {200, 100}, {200, 100}}, Case{{300, 150}, {100, 100}, {100, 50}},
          Case{{150, 300}, {100, 100}, {50, 100}}, Case{{300, 150}, {100, 0}, {1, 1}},
          Case{{30, 20}, {30, 20}, {30, 20}}}) {
        const LitRef<CLitBufferColor> scaled = CLitBufferColor(c.picture).ScaledToFit(c.asked);
        ASSERT_TRUE(scaled);
        EXPECT_EQ(c.expected, scaled->GetSize());
    }
    EXPECT_FALSE(CLitBufferColor({30, 20}).ScaledToFit({0, 0}));
    EXPECT_FALSE(CLitBufferColor().ScaledToFit({30, 20}));
}

TEST(LitBufferColorTest, EveryPixelCountsWhenItShrinks) {
    CLitBufferColor small({5, 2});
    // Two columns and two rows merge into one pixel. For x = 3, columns 6 and 7 have a mean of
    // 6.5, and the half is dropped.
    MakeRamp(10, 4).Resample(small);
    for (int x = 0; x < 5; ++x)
        EXPECT_EQ(2 * x, small.GetPixel(x, 0)[0]) << x; // the mean of 2x and 2x + 1
    CLitBufferColor same({10, 4});
    const CLitBufferColor ramp = MakeRamp(10, 4);
    ramp.Resample(same);
    EXPECT_EQ(ramp.ToImage(), same.ToImage());
}

TEST(LitBufferColorTest, CopiesOnlyWhatLiesInBoth) {
    const CLitBufferColor source = MakeRamp(10, 10);
    CLitBufferColor target({6, 6});
    // Buffers of different depth are not converted, so the copy is refused.
    EXPECT_FALSE(target.CopyRect(CLitBufferColor({6, 6}, 32), {}, {}, {2, 2}));
    // Target row -1 is cut off together with source row 7, so row 0 receives source row 8 and row
    // 1 receives 9. Columns 4 and 5 receive 7 and 8. Target row 2 would need source row 10, which
    // does not exist, and stays 128.
    EXPECT_TRUE(target.CopyRect(source, {7, 7}, {4, -1}, {20, 20}));
    EXPECT_EQ(128, target.GetPixel(3, 0)[0]);
    EXPECT_EQ(7, target.GetPixel(4, 0)[0]);
    EXPECT_EQ(8, target.GetPixel(4, 0)[1]);
    EXPECT_EQ(8, target.GetPixel(5, 1)[0]);
    EXPECT_EQ(128, target.GetPixel(5, 2)[0]);
}

TEST(LitBufferColorTest, MarksThumbnails) {
    const CLitColor color(0, 128, 255);
    const auto countMarks = [&](int width, int height, auto mark) {
        CLitBufferColor buffer({width, height});
        mark(buffer);
        int count = 0;
        // New pixels hold 128, so a 255 here can come only from a mark.
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                count += buffer.GetPixel(x, y)[2] == 255;
        return count;
    };
    const auto border = [&](int width) {
        return [=](CLitBufferColor& buffer) { buffer.DrawBorder(color, width); };
    };
    // The rim of 5 by 5 is 25 - 9 = 16 pixels. A buffer of 2 by 2 is too small for a border and
    // stays as it is.
    EXPECT_EQ(16, countMarks(5, 5, border(1)));
    EXPECT_EQ(16, countMarks(5, 5, border(3))) << "too wide: one pixel";
    EXPECT_EQ(0, countMarks(2, 2, border(1)));
    const auto diagonals = [&](int count) {
        return [=](CLitBufferColor& buffer) { buffer.DrawDiagonals(color, count); };
    };
    EXPECT_EQ(8, countMarks(8, 8, diagonals(1)));
    EXPECT_EQ(16, countMarks(8, 8, diagonals(2)));
    EXPECT_EQ(0, countMarks(8, 8, diagonals(0)));

    CLitBufferColor ramp = MakeRamp(4, 4);
    ramp.GreyLowerTriangle();
    // The pixel on the diagonal keeps its colour. The one below it becomes grey with the mean of
    // blue 3, green 2 and the untouched red 128, which is 44.
    EXPECT_EQ(3, ramp.GetPixel(3, 3)[0]);
    EXPECT_EQ((3 + 2 + 128) / 3, ramp.GetPixel(3, 2)[0]);
}

TEST(LitBufferColorTest, SavesBitmapsWithAlphaAndResolution) {
    QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("picture.bmp"));
    CLitBufferColor picture({3, 2}, 32);
    // The alpha of the first pixel in the second row, after one row of 3 pixels with 4 bytes each.
    picture.GetPixels()[4 * 3 + 3] = 255;
    ASSERT_TRUE(picture.SaveImage(path));
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray content = file.readAll();
    // The headers take 14 + 40 = 54 bytes, and rows of 4 bytes per pixel need no padding. The
    // alpha is found at its offset in memory plus 54, so rows are saved in the order they are
    // held.
    EXPECT_EQ(54 + 4 * 3 * 2, content.size());
    EXPECT_EQ(char(255), content[54 + 4 * 3 + 3]);
    const QImage image(path);
    EXPECT_EQ(QSize(3, 2), image.size());
    EXPECT_EQ(2835, image.dotsPerMeterX());

    for (const char* name : {"picture.jpg", "picture.jpe"}) {
        const QString photo = folder.filePath(name);
        EXPECT_TRUE(MakeRamp(9, 7).SaveImage(photo));
        EXPECT_EQ(QSize(9, 7), QImage(photo).size());
        // 2835 dots per metre are about 72 per inch; the tolerance allows for rounding between the
        // two units.
        EXPECT_NEAR(2835, QImage(photo).dotsPerMeterX(), 1) << name;
    }
    EXPECT_TRUE(MakeRamp(9, 7).SaveImage(folder.filePath(QStringLiteral("picture.rgb"))));
    EXPECT_FALSE(MakeRamp(9, 7).SaveImage(folder.filePath(QStringLiteral("picture.unknown"))));
}

TEST(LitBufferColorTest, TakesPixelsFromImagesAndBack) {
    for (const int bits : {24, 32}) {
        CLitBufferColor picture = MakeRamp(5, 3, bits);
        const LitRef<CLitImage> image = CLitImage::FromColorBuffer(picture);
        ASSERT_TRUE(image->HasPixels());
        EXPECT_EQ(4, image->GetPixel(4, 1)[2]) << "red comes first in images";
        const LitRef<CLitBufferColor> back = image->CreateColorBuffer();
        ASSERT_TRUE(back);
        EXPECT_EQ(bits, back->GetBitsPerPixel());
        EXPECT_EQ(picture.ToImage(), back->ToImage());
    }
    // An empty buffer still gives an image object, but one from which no buffer can be made.
    EXPECT_FALSE(CLitImage::FromColorBuffer(CLitBufferColor())->CreateColorBuffer());
}

} // namespace
