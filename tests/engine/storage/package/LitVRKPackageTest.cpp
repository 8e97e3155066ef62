/*
 * Checks how .vrk packages, which are zip archives, are packed and unpacked, using real files in a
 * temporary folder. A test either lets CLitVRKWriter pack files or builds an archive with libzip,
 * changes some of its bytes where needed, and hands it to CLitVRKReader. Unpack() keeps the target
 * folder and the resource map in the fixture, where Unpacked() and UnpackedNames() look, so these
 * tell about the latest call and must come after it. The tests compare the result code and also
 * what is left on disk.
 */
#include "engine/storage/package/LitVRKPackage.h"
#include "tests/support/SmallDisk.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIO.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <random>

#include <zip.h>

namespace {

// GoogleTest builds a new fixture for each test, so neither files nor the attempt counter carry
// over from one test to the next.
class LitVRKPackageTest : public testing::Test {
protected:
    // ASSERT_* needs a function that returns void, so a failed open is only noted here and the
    // test goes on. The file is closed, and thereby flushed, on return. A folder within the name
    // must exist already.
    QString WriteFile(const QString& name, const QByteArray& content) const {
        const QString path = m_folder.filePath(name);
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        return path;
    }
    // The word "missing" keeps an absent file apart from an empty one. Otherwise a comparison with
    // "" would pass without any file.
    QByteArray ReadFile(const QString& path) const {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("missing");
    }
    /// Into a folder of its own each time.
    CLitVRKReader::Result Unpack(const QString& package, const QString& password = {}) {
        // The first call gets out0, the next one out1, so no file of an earlier attempt can be
        // taken for a result of this one. The map is emptied for the same reason.
        m_target = m_folder.filePath("out" + QString::number(m_attempt++));
        QDir().mkpath(m_target);
        m_resources.clear();
        return CLitVRKReader::Unpack(package, m_target, password, m_resources);
    }
    QByteArray Unpacked(const QString& name) const { return ReadFile(m_target + '/' + name); }
    QStringList UnpackedNames() const {
        return QDir(m_target).entryList(QDir::Files | QDir::Hidden);
    }

    /// An archive whose entries may be called anything.
    QString WriteArchive(const QString& name,
                         const std::vector<std::pair<QByteArray, QByteArray>>& entries,
                         int method = ZIP_CM_DEFLATE, const char* password = nullptr,
                         int encryption = ZIP_EM_NONE) const {
        const QString path = m_folder.filePath(name);
        // ZIP_TRUNCATE drops the content of an archive that has the same name, so a test can write
        // a.vrk repeatedly without gathering entries.
        zip_t* archive = zip_open(QFile::encodeName(path), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
        for (const auto& [entry, content] : entries) {
            // The final 0 leaves the bytes in the caller's hands. libzip reads them as late as
            // zip_close(), so the entries must stay alive and unchanged until then.
            zip_source_t* source =
                zip_source_buffer(archive, content.constData(), zip_uint64_t(content.size()), 0);
            const zip_int64_t index = zip_file_add(archive, entry, source, ZIP_FL_ENC_UTF_8);
            EXPECT_GE(index, 0);
            zip_set_file_compression(archive, zip_uint64_t(index), method, 0);
            if (password) {
                EXPECT_EQ(zip_file_set_encryption(archive, zip_uint64_t(index),
                                                  zip_uint16_t(encryption), password),
                          0);
            }
        }
        EXPECT_EQ(zip_close(archive), 0);
        return path;
    }

    const QTemporaryDir m_folder;
    QString m_target;
    CLitVRKReader::ResourceMap m_resources;
    int m_attempt = 0;
};

/// More than the writer deflates at once.
QByteArray LongText() {
    QByteArray text;
    // A round adds 16 fixed characters and up to 10 digits, which makes about 200,000 rounds. The
    // largest number is then near 1.6 billion and still fits an int.
    for (int i = 0; text.size() < 5'000'000; ++i)
        text += "<Part Ident=\"" + QByteArray::number(i * 7919) + "\"/>";
    return text;
}

} // namespace

TEST_F(LitVRKPackageTest, brings_everything_back) {
    const QByteArray xmlText = LongText();
    // Random bytes hardly deflate, so the geometry stays large within the package too, unlike the
    // repetitive text. The fixed seed gives the same bytes in every run.
    QByteArray geometryBytes(3'000'000, '\0');
    std::mt19937 random(1);
    for (char& byte : geometryBytes)
        byte = char(random());
    const QString xml = WriteFile("a.vrkXml", xmlText);
    const QString geometry = WriteFile("a.vrkGeom", geometryBytes);
    const QString picture = WriteFile("p.bmp", "BM");
    // WriteFile() creates no folders, so x has to be there before the resources below are written.
    QDir(m_folder.path()).mkdir("x");
    // Each resource pairs a reference with a file. Two files differ in name only by case, two
    // references share one file, one file doesn't exist, one is called like the package's own list
    // resources.xml, and one has a colon, which the reader refuses in entry names. All but the
    // absent one must come back under their references.
    const std::vector<LitPackageResource> resources{
        {"C:\\maps\\wood.jpg", WriteFile("wood.jpg", "one")},
        {"wood.jpg", WriteFile("x/Wood.jpg", "two")},
        {"file://wood.jpg", WriteFile("wood.jpg", "one")},
        {"gone.jpg", m_folder.filePath("gone.jpg")},
        {"odd", WriteFile("x/resources.xml", "")},
        {"colon", WriteFile("x/a:b.txt", "c")}};

    // The second round writes over the package of the first, so an open package is also replaced
    // by a locked one.
    for (const QString& password : {QString(), QString("Schlüssel")}) {
        const QString package = m_folder.filePath("a.vrk");
        CLitVRKWriter writer;
        writer.SetPassword(password);
        writer.SetPicture(picture);
        ASSERT_TRUE(writer.Write(package, geometry, xml, resources));
        EXPECT_EQ(CLitVRKReader::IsEncrypted(package), !password.isEmpty());
        if (!password.isEmpty()) {
            // No password and one that differs in a single letter, u for ü, must give the same
            // answer and leave no file behind.
            EXPECT_EQ(Unpack(package), CLitVRKReader::LIT_WRONG_PASSWORD);
            EXPECT_EQ(Unpack(package, "Schlussel"), CLitVRKReader::LIT_WRONG_PASSWORD);
            EXPECT_TRUE(UnpackedNames().isEmpty());
        }
        ASSERT_EQ(Unpack(package, password), CLitVRKReader::LIT_UNPACKED);
        // Comparing inside EXPECT_TRUE keeps megabytes of content out of the log when the test
        // fails.
        EXPECT_TRUE(Unpacked("product.vrkXml") == xmlText);
        EXPECT_TRUE(Unpacked("product.vrkGeom") == geometryBytes);
        // The picture is packed only when there is no password, since a locked package would
        // otherwise show it or hold it to no use.
        EXPECT_EQ(UnpackedNames().contains("image.bmp"), password.isEmpty());
        // Six references less gone.jpg, whose file doesn't exist, make five. The absent file
        // doesn't make Write() fail.
        ASSERT_EQ(m_resources.size(), 5u);
        EXPECT_EQ(ReadFile(m_resources["C:\\maps\\wood.jpg"]), "one");
        EXPECT_EQ(ReadFile(m_resources["wood.jpg"]), "two");
        // Both references name the same source file, so they must lead to one unpacked file and
        // not to two copies.
        EXPECT_EQ(m_resources["file://wood.jpg"], m_resources["C:\\maps\\wood.jpg"]);
        EXPECT_EQ(ReadFile(m_resources["odd"]), "");
        EXPECT_EQ(ReadFile(m_resources["colon"]), "c");
        // The three are a.vrk, a.vrkXml and a.vrkGeom. A temporary file named after the package
        // would be the fourth.
        EXPECT_EQ(QDir(m_folder.path()).entryList({"a.vrk*"}).size(), 3) << "nothing is left over";
    }
}

TEST_F(LitVRKPackageTest, replaces_packages_as_a_whole) {
    const QString xml = WriteFile("a.vrkXml", "<a/>");
    const QString package = WriteFile("a.vrk", "former");
    CLitVRKWriter writer;
    // The last argument makes the writer delete its sources, but only after success: here the
    // geometry file is absent, so both the former package and the XML must survive.
    EXPECT_FALSE(writer.Write(package, m_folder.filePath("none"), xml, {}, true));
    EXPECT_EQ(ReadFile(package), "former");
    EXPECT_TRUE(QFile::exists(xml));
    {
        std::mt19937 random(1);
        QByteArray bytes(200'000, '\0');
        for (char& byte : bytes)
            byte = char(random());
        // The file is written before the disk becomes small, so that only the writer runs out of
        // room. 200,000 random bytes can't be deflated to fit into 100,000.
        const QString geometry = WriteFile("large.vrkGeom", bytes);
        const SmallDisk disk(100'000);
        EXPECT_FALSE(writer.Write(package, geometry, xml, {}, true));
    }
    EXPECT_EQ(ReadFile(package), "former");
    // These are a.vrk and a.vrkXml. large.vrkGeom doesn't match the pattern, so a half-written
    // package beside them would be noticed.
    EXPECT_EQ(QDir(m_folder.path()).entryList({"a.vrk*"}, QDir::Files).size(), 2);
    // An empty geometry path means that there is none and is accepted, unlike the path of an
    // absent file above. Now the source is deleted.
    EXPECT_TRUE(writer.Write(package, {}, xml, {}, true));
    EXPECT_FALSE(QFile::exists(xml));
    EXPECT_EQ(Unpack(package), CLitVRKReader::LIT_UNPACKED);
    EXPECT_EQ(Unpacked("product.vrkXml"), "<a/>");
}

TEST_F(LitVRKPackageTest, unpacks_only_into_its_folder) {
    // The names cover parent folders with both kinds of slash, absolute paths, drives, streams,
    // device names, and endings and characters that Windows can't keep. The first two differ only
    // by case and would be one file on some systems, so the earlier one wins.
    const QString package = WriteArchive("evil.vrk", {{"product.vrkXml", "first"},
                                                      {"PRODUCT.VRKXML", "second"},
                                                      {"../a.bmp", "x"},
                                                      {"..\\a.bmp", "x"},
                                                      {"C:\\a.bmp", "x"},
                                                      {"a.bmp:x", "x"},
                                                      {"/tmp/litEvil.bmp", "x"},
                                                      {"folder/a.bmp", "x"},
                                                      {"nul", "x"},
                                                      {"COM1.txt", "x"},
                                                      {"..", "x"},
                                                      {"dot.", "x"},
                                                      {"blank ", "x"},
                                                      {"new\nline", "x"},
                                                      {"good name.bmp", "good"}});
    // A link that waits under the name of an entry leads nowhere.
    m_target = m_folder.filePath("linked");
    QDir().mkpath(m_target);
    const QString outside = WriteFile("outside", "untouched");
    QFile::link(outside, m_target + "/good name.bmp");
    // The reader is called directly because the fixture's Unpack() would choose a new folder, in
    // which no link waits.
    EXPECT_EQ(CLitVRKReader::Unpack(package, m_target, {}, m_resources),
              CLitVRKReader::LIT_DAMAGED);
    EXPECT_EQ(ReadFile(outside), "untouched");

    // Refused names don't count as damage: the result is still success, with just the two usable
    // entries on disk.
    EXPECT_EQ(Unpack(package), CLitVRKReader::LIT_UNPACKED);
    EXPECT_EQ(UnpackedNames(), QStringList({"good name.bmp", "product.vrkXml"}));
    EXPECT_EQ(Unpacked("product.vrkXml"), "first");
    EXPECT_FALSE(QFile::exists("/tmp/litEvil.bmp"));
    // The target is out0 within m_folder, so "../a.bmp" would have ended up exactly here.
    EXPECT_FALSE(QFile::exists(m_folder.filePath("a.bmp")));
}

TEST_F(LitVRKPackageTest, ignores_resources_that_name_other_files) {
    // The file lies beside the target folder, so '../secret' names something that exists and is
    // left out for its path, not for being absent.
    WriteFile("secret", "x");
    const QString package =
        WriteArchive("a.vrk", {{"a.bmp", "a"},
                               {"resources.xml",
                                "<Resources><Resource Reference='one' Entry='A.bmp'/>"
                                "<Resource Reference='two' Entry='../secret'/>"
                                "<Resource Reference='three' Entry='/etc/passwd'/></Resources>"}});
    // Only the first reference is kept: 'A.bmp' finds the entry a.bmp regardless of case. The
    // other two are dropped without making the package count as damaged.
    EXPECT_EQ(Unpack(package), CLitVRKReader::LIT_UNPACKED);
    EXPECT_EQ(m_resources.size(), 1u);
    EXPECT_EQ(ReadFile(m_resources["one"]), "a");
}

TEST_F(LitVRKPackageTest, reads_packages_of_other_programs) {
    const QByteArray text = LongText().left(200'000);
    for (const int method : {ZIP_CM_STORE, ZIP_CM_DEFLATE, ZIP_CM_BZIP2}) {
        EXPECT_EQ(Unpack(WriteArchive("a.vrk", {{"product.vrkXml", text}}, method)),
                  CLitVRKReader::LIT_UNPACKED);
        EXPECT_TRUE(Unpacked("product.vrkXml") == text) << method;
    }
    // The second argument asks whether this libzip can encrypt with the old cipher, not merely
    // decrypt. Where it can't, the block is skipped.
    if (zip_encryption_method_supported(ZIP_EM_TRAD_PKWARE, 1)) {
        const QString old = WriteArchive("old.vrk", {{"product.vrkXml", text}}, ZIP_CM_DEFLATE,
                                         "secret", ZIP_EM_TRAD_PKWARE);
        EXPECT_EQ(Unpack(old, "secret"), CLitVRKReader::LIT_UNPACKED);
        // One wrong password in 256 passes the cipher's own test.
        for (int i = 0; i < 600; ++i)
            EXPECT_EQ(Unpack(old, QString::number(i)), CLitVRKReader::LIT_WRONG_PASSWORD);
    }

    // Others encrypt with a code of their own in place of the check value.
    for (const int method : {ZIP_CM_STORE, ZIP_CM_DEFLATE}) {
        QByteArray coded = ReadFile(
            WriteArchive("b.vrk", {{"product.vrkXml", text}}, method, "secret", ZIP_EM_AES_256));
        // A zip archive describes an entry twice, in a local header before the data and in the
        // central directory at the end. The check value is 14 bytes into the first and 16 into the
        // second, and both copies have to agree.
        for (const auto& [header, checkValue] : {std::pair("PK\3\4", 14), {"PK\1\2", 16}}) {
            const qsizetype at = coded.indexOf(header);
            coded.replace(at + checkValue, 4, QByteArray(4, '\0'));
            // The extra field for AES starts with its id 0x9901 and its length 7, low bytes first.
            // The version follows 4 bytes in, and 2 says that the check value is unused. The
            // search starts at the current header, so the second round finds the second field.
            const qsizetype form = coded.indexOf(QByteArray("\x01\x99\x07\0", 4), at) + 4;
            coded[form] = 2;
        }
        EXPECT_EQ(Unpack(WriteFile("coded.vrk", coded), "secret"), CLitVRKReader::LIT_UNPACKED);
        EXPECT_TRUE(Unpacked("product.vrkXml") == text) << method;
        if (method == ZIP_CM_STORE) continue;
        coded[1000] = char(coded[1000] + 1);
        EXPECT_NE(Unpack(WriteFile("coded.vrk", coded), "secret"), CLitVRKReader::LIT_UNPACKED);
    }

    // Packages for pages carry a mark in front.
    const QByteArray plain = ReadFile(WriteArchive("a.vrk", {{"product.vrkXml", text}}));
    // The mark moves everything by 3 bytes, while the offsets stored in the archive still count
    // from its former start.
    EXPECT_EQ(Unpack(WriteFile("marked.vrk", "VRK" + plain)), CLitVRKReader::LIT_UNPACKED);
    EXPECT_TRUE(Unpacked("product.vrkXml") == text);
}

TEST_F(LitVRKPackageTest, tells_what_is_wrong) {
    EXPECT_EQ(Unpack(m_folder.filePath("none")), CLitVRKReader::LIT_CANNOT_OPEN);
    // A file that is no archive gets the same answer as one that doesn't exist.
    EXPECT_EQ(Unpack(WriteFile("text.vrk", "no package")), CLitVRKReader::LIT_CANNOT_OPEN);

    // One byte of the first entry differs: the other is still there.
    const QByteArray text = LongText().left(100'000);
    QByteArray package = ReadFile(WriteArchive("a.vrk", {{"a.txt", text}, {"b.txt", "b"}}));
    package[1000] = char(package[1000] + 1);
    EXPECT_EQ(Unpack(WriteFile("damaged.vrk", package)), CLitVRKReader::LIT_DAMAGED);
    // Unpacking goes on after the damaged entry, whose incomplete file must not stay.
    EXPECT_EQ(UnpackedNames(), QStringList("b.txt"));

    // Packed by a method without a name, or by one that comes later.
    QByteArray strange = ReadFile(WriteArchive("c.vrk", {{"a.txt", text}}));
    // The method is 8 bytes into the local header and 10 into the central one. Both are changed so
    // that they don't contradict each other.
    for (const auto& [header, method] : {std::pair("PK\3\4", 8), {"PK\1\2", 10}})
        strange[strange.indexOf(header) + method] = 77;
    EXPECT_EQ(Unpack(WriteFile("strange.vrk", strange)), CLitVRKReader::LIT_UNKNOWN_METHOD);

    // An entry that claims to be small and isn't.
    QByteArray bomb = ReadFile(WriteArchive("b.vrk", {{"a.txt", QByteArray(30'000'000, '\0')}}));
    // 30,000,000 is 0x01C9C380, stored with the low byte first. It is found once in each header,
    // and both are set to 16.
    const QByteArray size("\x80\xC3\xC9\x01", 4);
    ASSERT_EQ(bomb.count(size), 2);
    bomb.replace(size, QByteArray("\x10\0\0\0", 4));
    EXPECT_EQ(Unpack(WriteFile("bomb.vrk", bomb)), CLitVRKReader::LIT_DAMAGED);
    // What was written before the excess showed must be gone again.
    EXPECT_TRUE(UnpackedNames().isEmpty());
}

TEST_F(LitVRKPackageTest, tells_a_full_disk_from_a_damaged_package) {
    const QString package = WriteArchive("a.vrk", {{"product.vrkXml", LongText()}});
    {
        // The archive is complete before the disk becomes small, so only unpacking its 5 MB can
        // fail. The same package unpacks once the scope ends, which shows that it was sound.
        const SmallDisk disk(100'000);
        EXPECT_EQ(Unpack(package), CLitVRKReader::LIT_NO_ROOM);
    }
    EXPECT_EQ(Unpack(package), CLitVRKReader::LIT_UNPACKED);
}

TEST_F(LitVRKPackageTest, unpacks_one_entry) {
    const QString package = WriteArchive("a.vrk", {{"Image.bmp", "BM"}});
    QString path;
    // The second round finds the file of the first in the same folder and must still succeed. The
    // name is matched regardless of case.
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(CLitVRKReader::UnpackEntry(package, "image.bmp", m_folder.path(), {}, path),
                  CLitVRKReader::LIT_UNPACKED);
    EXPECT_EQ(ReadFile(path), "BM");
    EXPECT_EQ(CLitVRKReader::UnpackEntry(package, "none", m_folder.path(), {}, path),
              CLitVRKReader::LIT_CANNOT_OPEN);
}

TEST_F(LitVRKPackageTest, shows_the_picture_of_a_document) {
    QDir(m_folder.path()).mkdir("work");
    // The preferences are shared by the whole process, so the last line empties the path again
    // before the folder disappears.
    CLitPreferences::GetInstance().SetPathFolderWork(m_folder.filePath("work"));
    WriteArchive("a.vrk", {{"image.bmp", "BM picture"}});
    // No a.vrkXml was written: the picture comes from the package with the same base name beside
    // it. b.vrkXml below has no such package and yields an empty path.
    EXPECT_EQ(ReadFile(CLitIO::GetDocumentPreviewImage(m_folder.filePath("a.vrkXml"))),
              "BM picture");
    WriteArchive("GEAR.VRK", {{"image.bmp", "BM gear"}});
    EXPECT_EQ(ReadFile(CLitIO::GetDocumentPreviewImage(m_folder.filePath("GEAR.VRK"))), "BM gear");
    // Of a locked one there is none to be seen, and nobody is told of that.
    WriteArchive("locked.vrk", {{"image.bmp", "BM"}}, ZIP_CM_DEFLATE, "secret", ZIP_EM_AES_256);
    EXPECT_EQ(CLitIO::GetDocumentPreviewImage(m_folder.filePath("locked.vrk")), "");
    EXPECT_EQ(CLitIO::GetDocumentPreviewImage({}), "");
    EXPECT_EQ(CLitIO::GetDocumentPreviewImage(m_folder.filePath("b.vrkXml")), "");
    CLitPreferences::GetInstance().SetPathFolderWork({});
}
