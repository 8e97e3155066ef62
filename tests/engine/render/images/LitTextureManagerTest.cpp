/*
 * Checks that loading a picture can make its plain background transparent, and that a picture
 * stays available after its file has vanished.
 */
#include "engine/render/images/LitTextureManager.h"
#include "engine/render/images/LitImage.h"
#include "engine/storage/io/LitIOManager.h"
#include "platform/SafeFile.h"
#include "tests/engine/storage/DocumentFixture.h"

#include <QImage>

#include <gtest/gtest.h>

namespace {

TEST(LitTextureManagerTest, APlainBackgroundDisappearsWithAndWithoutAnAlphaChannel) {
    const QTemporaryDir folder;
    const LitRef<CLitVornic> core = MakeDocument();
    for (const QImage::Format format : {QImage::Format_RGB888, QImage::Format_RGBA8888}) {
        // Each format gets its own name, as both rounds share one document.
        const QString path = folder.filePath(QString::number(format) + QStringLiteral(".png"));
        QImage picture(60, 60, format);
        picture.fill(Qt::white);
        for (int y = 20; y < 40; ++y)
            for (int x = 20; x < 40; ++x)
                picture.setPixelColor(x, y, Qt::red);
        if (picture.hasAlphaChannel())
            for (const int y : {29, 30})
                picture.setPixelColor(30, y, QColor(255, 0, 0, 100));
        ASSERT_TRUE(picture.save(path));
        const LitRef<CLitImage> image = core->GetTextureManager()->LoadImage(path, true);
        ASSERT_TRUE(image);
        EXPECT_EQ(image->GetPixel(10, 10)[3], 0) << format;
        EXPECT_EQ(image->GetPixel(26, 26)[3], 255) << format;
        EXPECT_EQ(image->GetPixel(30, 30)[3], picture.hasAlphaChannel() ? 100 : 255)
            << "what was transparent stays so";
    }
}

TEST(LitTextureManagerTest, APictureWhoseFileIsGoneIsSavedAsItIsShown) {
    const QTemporaryDir folder;
    const LitRef<CLitVornic> core = MakeDocument();
    const QString path = folder.filePath("wood.tga");
    ASSERT_TRUE(platform::saveFile(
        path, QByteArray::fromHex("000002000000000000000000010001001800") + "\x1e\x14\x0a"));
    core->GetIOManager()->SetChosenFile(path);
    // The picture has to be read before its file goes, which the order of the two operands
    // ensures; from here on the pixel can't come from the removed file itself.
    ASSERT_TRUE(core->GetTextureManager()->GetImage(path) && QFile::remove(path));
    core->GetIOManager()->RestoreFiles();
    const LitRef<CLitImage> image = core->GetTextureManager()->LoadImage(path, false);
    ASSERT_TRUE(image);
    // Targa keeps red last in a pixel, here 0x0a.
    EXPECT_EQ(image->GetPixel(0, 0)[0], 10);
}

} // namespace
