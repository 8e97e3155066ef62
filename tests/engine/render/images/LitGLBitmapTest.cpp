/*
 * Checks that a bitmap loader yields unpadded rows from the bottom up, drops its pixels when a
 * file is damaged, and scales pictures to powers of two.
 */
#include "engine/render/images/LitGLBitmap.h"

#include <QFile>
#include <QImage>
#include <QTemporaryDir>

#include <gtest/gtest.h>

TEST(GLBitmap, ReadsFilesBottomUpAndRefusesDamagedOnes) {
    QImage picture(1, 2, QImage::Format_RGB32);
    picture.setPixel(0, 0, qRgb(0, 0, 0));
    picture.setPixel(0, 1, qRgb(10, 20, 30));
    const QTemporaryDir folder;
    const QString path = folder.filePath("two.bmp");
    ASSERT_TRUE(picture.save(path));

    CLitGLBitmap bitmap;
    ASSERT_TRUE(bitmap.LoadFromFile(path));
    EXPECT_EQ(bitmap.GetPixels(), (std::vector<std::uint8_t>{10, 20, 30, 0, 0, 0}));
    bitmap.SetRGBAOutput();
    ASSERT_TRUE(bitmap.LoadFromFile(path));
    EXPECT_EQ(bitmap.GetPixels(), (std::vector<std::uint8_t>{10, 20, 30, 255, 0, 0, 0, 0}));

    QFile file(path);
    ASSERT_TRUE(file.open(QFile::ReadWrite));
    // Bytes 18 to 25 of a BMP hold width and height, four bytes each with the low byte first, so
    // both become 2147483647.
    constexpr int WIDTH_FIELD = 18;
    file.seek(WIDTH_FIELD);
    file.write("\xff\xff\xff\x7f\xff\xff\xff\x7f");
    file.close();
    EXPECT_FALSE(bitmap.LoadFromFile(path));
    EXPECT_TRUE(bitmap.GetPixels().empty());
}

// 100 is 28 from 128 but 36 from 64, so it grows; 96 is 32 from both 64 and 128, and such a tie
// goes down.
TEST(GLBitmap, ScalesToTheNearerPowerOfTwo) {
    for (const auto& [size, scaled] :
         {std::pair{QSize(100, 200), QSize(128, 256)}, std::pair{QSize(96, 48), QSize(64, 32)}}) {
        QImage picture(size, QImage::Format_RGB32);
        picture.fill(Qt::red);
        CLitGLBitmap bitmap(true);
        ASSERT_TRUE(bitmap.LoadFromBitmap(picture));
        EXPECT_EQ(QSize(bitmap.GetWidth(), bitmap.GetHeight()), scaled);
    }
}
