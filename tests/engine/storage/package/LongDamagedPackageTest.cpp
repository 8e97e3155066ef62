/*
 * Damages a small package at each of its bytes in turn, and cuts it off at each length, then
 * unpacks every variant, once without and once with a password. The result codes are not looked
 * at: what counts is that unpacking returns and that nothing appears outside the folder out.
 */
#include "engine/storage/package/LitVRKPackage.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <random>

// Whatever a damaged package holds, it is unpacked as far as possible, into its folder.
TEST(LongDamagedPackageTest, any_byte_may_differ) {
    const QTemporaryDir folder;
    const auto write = [&](const QString& name, const QByteArray& content) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        return file.fileName();
    };
    const QString xml = write("a.vrkXml", "<DocumentVRK><Server/></DocumentVRK>");
    const QString geometry = write("a.vrkGeom", QByteArray(300, 'g'));
    const std::vector<LitPackageResource> resources{{"a.jpg", write("a.jpg", "picture")}};
    QDir(folder.path()).mkdir("out");
    // Taken after out is made but before the package is written, so the package has to be removed
    // before the final comparison.
    const QStringList around = QDir(folder.path()).entryList();

    std::mt19937 random(3);
    for (const QString& password : {QString(), QString("secret")}) {
        CLitVRKWriter writer;
        writer.SetPassword(password);
        const QString package = folder.filePath("a.vrk");
        ASSERT_TRUE(writer.Write(package, geometry, xml, resources));
        QFile file(package);
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        // Every variant is written over the same a.vrk, so the intact bytes are kept in memory.
        const QByteArray whole = file.readAll();
        file.close();

        const auto unpack = [&](const QByteArray& content) {
            write("a.vrk", content);
            CLitVRKReader::ResourceMap map;
            CLitVRKReader::Unpack(package, folder.filePath("out"), password, map);
            QDir out(folder.filePath("out"));
            // Emptying the folder gives the next variant a fresh start, and fails if a file can't
            // be removed.
            for (const QString& name : out.entryList(QDir::Files | QDir::Hidden))
                EXPECT_TRUE(out.remove(name));
        };
        for (qsizetype at = 0; at < whole.size(); ++at) {
            QByteArray damaged = whole;
            // Odd positions get 0xFF, which makes sizes and offsets huge, and even ones get a
            // random byte. The fixed seed makes a failure repeatable.
            damaged[at] = at % 2 ? char(0xFF) : char(random());
            unpack(damaged);
            unpack(whole.left(at));
        }
        QFile::remove(package);
        EXPECT_EQ(QDir(folder.path()).entryList(), around);
    }
}
