/*
 * Checks that a document's path and content survive packing into bytes or text, and that bad data
 * and unsuitable names are refused. The helpers build blocks by hand, without the class under
 * test, so an error shared by its writer and reader would still show. A block is a length, a path
 * field of fixed size and the content. The later tests go through real files in a temporary user
 * folder.
 */
#include "Products/activex/LitPackedDocument.h"
#include "tests/engine/settings/UserFolder.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QtEndian>

namespace {

// Four bytes, lowest first, whatever the machine's own order: 520 becomes 08 02 00 00.
QByteArray Number(qsizetype value) {
    QByteArray bytes(4, '\0');
    qToLittleEndian(std::uint32_t(value), bytes.data());
    return bytes;
}

/// As controls of the first generation packed a file.
QByteArray PackOldBlock(const QByteArray& path, const QByteArray& content) {
    // The length counts the path field and the content but not its own four bytes: 14 bytes of
    // content give 274.
    return Number(content.size() + 260) + path.leftJustified(260, '\0') + content;
}

/// As controls of today do, byte by byte.
QByteArray PackBlock(const QByteArray& path, const QByteArray& content) {
    // A zero after each byte makes 16-bit units, so 260 units fill 520 bytes. This holds for ASCII
    // paths; other characters have to be patched in by the caller.
    QByteArray wide;
    for (const char unit : path)
        wide += QByteArray{&unit, 1} + '\0';
    return Number(content.size() + 520) + wide.leftJustified(520, '\0') + content;
}

} // namespace

TEST(PackedDocumentTest, EveryFormIsReadBack) {
    const QByteArray xml = "<DocumentVRK/>";
    const QByteArray package = "PK\x03\x04 and so on";
    const LitPackedDocument written{"/home/gear ä.vrk", package};
    const std::string base64 = PackOldBlock("C:\\gear.vrkXml", xml).toBase64().toStdString();
    const struct {
        const char* name;
        std::optional<LitPackedDocument> read;
        QString path;
        QByteArray content;
    } cases[] = {
        {"text", LitPackedDocument::FromText(written.ToText()), written.m_path, package},
        {"text of an XML document",
         LitPackedDocument::FromText(LitPackedDocument{"/a.vrkXml", xml}.ToText()), "/a.vrkXml",
         xml},
        {"old text", LitPackedDocument::FromText(QString::fromStdString(base64)), "C:\\gear.vrkXml",
         xml},
        {"bytes", LitPackedDocument::FromBytes(PackBlock("C:\\a.vrk", package)), "C:\\a.vrk",
         package},
        {"old bytes", LitPackedDocument::FromBytes(PackOldBlock("C:\\a.vrk", package)), "C:\\a.vrk",
         package},
        {"bytes with something behind them",
         LitPackedDocument::FromBytes(PackBlock("/a.vrk", package) + "??"), "/a.vrk", package},
    };
    for (const auto& test : cases) {
        ASSERT_TRUE(test.read) << test.name;
        EXPECT_EQ(test.read->m_path, test.path) << test.name;
        EXPECT_EQ(test.read->m_content, test.content) << test.name;
    }
    // Two characters of Base64 in a unit.
    EXPECT_EQ(written.ToText().size() * 2, written.ToBytes().toBase64().size());
    EXPECT_EQ(written.ToBytes(), [&] {
        QByteArray expected = PackBlock("/home/gear ?.vrk", package);
        // The "?" is character 11 of the path, so its low byte lies at 4 + 22 = 26. E4 there, with
        // the zero after it, is the "ä".
        expected[4 + 2 * 11] = char(0xE4);
        return expected;
    }());
}

TEST(PackedDocumentTest, AFileOfTheCurrentFolderMayHaveAnyName) {
    const UserFolder user;
    const QString file = QStringLiteral("чертёж.vrk"), former = QDir::currentPath();
    user.write(file, "PK");
    ASSERT_TRUE(QDir::setCurrent(user.path({})));
    const std::optional<LitPackedDocument> packed = LitPackedDocument::FromFile(file);
    // Set back before the assertions, because a failing ASSERT leaves the function and later tests
    // would run in the wrong folder.
    QDir::setCurrent(former);
    ASSERT_TRUE(packed);
    const std::optional<LitPackedDocument> read = LitPackedDocument::FromText(packed->ToText());
    ASSERT_TRUE(read);
    // The relative name was stored as a full path, with its Cyrillic letters intact.
    EXPECT_EQ(read->m_path, user.path(file));
    EXPECT_EQ(read->m_content, "PK");
}

TEST(PackedDocumentTest, DamagedDataIsNoDocument) {
    const QByteArray good = PackBlock("/a.vrk", "content");
    QByteArray tooLarge = good;
    qToLittleEndian(std::uint32_t(-1), tooLarge.data());
    // The good block has 4 + 520 + 7 = 531 bytes. The cuts end within the length, within the path
    // field and one byte before the end; tooLarge claims 4294967295 bytes, and the last block has
    // neither path nor content.
    for (const QByteArray& bytes : {QByteArray(), good.left(3), good.left(300), good.chopped(1),
                                    tooLarge, Number(520) + QByteArray(520, '\0')})
        EXPECT_FALSE(LitPackedDocument::FromBytes(bytes)) << bytes.size();
    EXPECT_FALSE(LitPackedDocument::FromText("no Base64!"));
}

TEST(PackedDocumentTest, OnlyDocumentsAreWrittenAndOnlyIntoTheFolder) {
    const UserFolder user;
    const QString folder = user.path("work");
    QDir().mkpath(folder);
    // The ending of the last path component decides, so ".vrk" earlier in the path or a dot in a
    // folder's name does not help. A refusal yields an empty path.
    for (const char* path : {"a.sh", "a", "a.vrk/../../b.sh", "a.x/vrk", "a.desktop"})
        EXPECT_EQ(LitPackedDocument(path, "content").Unpack(folder), QString()) << path;
    const QString written = LitPackedDocument("C:\\x\\a.vrkXml", "content").Unpack(folder);
    EXPECT_EQ(QFileInfo(written).path(), folder);
    EXPECT_TRUE(written.endsWith(".vrkXml"));
    // One file in all, so the refused paths left nothing behind here.
    EXPECT_EQ(QDir(folder).entryList(QDir::Files).size(), 1);
    EXPECT_EQ(LitPackedDocument::FromFile(written)->m_content, "content");
    EXPECT_FALSE(LitPackedDocument::FromFile(user.path("missing.vrk")));
}
