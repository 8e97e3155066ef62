/*
 * Checks the path, file, naming and dialog helpers of CLitIO against fixed expected results, then
 * file replacement, plugin registration, document rights and signature checks. Tests that need
 * files write them with WriteFile into a QTemporaryDir, which is removed when it goes out of
 * scope. Some settings are shared by the whole process and outlive a test: the identifier mode and
 * the program kind are set back to 0 after use, while the program version stays as set.
 */
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitDocumentRecord.h"
#include "engine/storage/io/LitFileReplace.h"
#include "engine/storage/readers/LitInteropPlugins.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/services/LitAppInfo.h"
#include "platform/SafeFile.h"
#include "sgl/io/sglPluginRegistry.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QFileInfo>
#include <QSaveFile>
#include <QTemporaryDir>
#include <QUrl>

#include <cerrno>
#include <cstddef>
#include <functional>
#include <thread>
#include <tuple>

#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

// Replaces any earlier content, since WriteOnly truncates. The file is closed when the function
// returns, so the caller finds all bytes on disk. A failed ASSERT_TRUE leaves only this helper,
// and the calling test runs on.
void WriteFile(const QString& path, const QByteArray& content) {
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(content);
}

/// From now on this thread can't change the permissions of files, as on many shares.
bool RefusePermissions() {
    // Loads the number of the system call and compares it twice. SYS_chmod skips one rule and
    // lands on the EPERM answer, SYS_fchmod falls through to it, and any other number skips it and
    // is allowed. The jumps count rules, so adding or moving one means adjusting them.
    sock_filter rules[] = {BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
                           BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_chmod, 1, 0),
                           BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_fchmod, 0, 1),
                           BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EPERM),
                           BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW)};
    const sock_fprog program{std::size(rules), rules};
    // The order matters: without privileges the kernel accepts a filter only after
    // PR_SET_NO_NEW_PRIVS is set. Neither step can be undone for the thread.
    return prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 &&
           prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program) == 0;
}

} // namespace

TEST(LitIOTest, takes_paths_apart) {
    struct Case {
        const char *path, *extension, *compound, *folder, *name, *title;
    };
    // Dots in folders don't count, so "/a.b/plain" has no extension, and backslashes part folders
    // too. The title loses only the last extension even where the compound one is longer:
    // "gear.prt.12" gives "prt.12" but "gear.prt".
    for (const Case& c :
         {Case{"/a/b.c/gear.prt.12", "12", "prt.12", "/a/b.c", "gear.prt.12", "gear.prt"},
          Case{"C:\\parts\\Bolt.vrkXml", "vrkXml", "vrkXml", "C:\\parts", "Bolt.vrkXml", "Bolt"},
          Case{"/a.b/plain", "", "", "/a.b", "plain", "plain"},
          Case{"bare.bmp", "bmp", "bmp", ".", "bare.bmp", "bare"},
          Case{"/root", "", "", "/", "root", "root"}, Case{"", "", "", ".", "", ""}}) {
        EXPECT_EQ(CLitIO::GetExtension(c.path), c.extension);
        EXPECT_EQ(CLitIO::GetExtension(c.path, true), c.compound);
        EXPECT_EQ(CLitIO::GetFolder(c.path), c.folder);
        EXPECT_EQ(CLitIO::GetFileName(c.path), c.name);
        EXPECT_EQ(CLitIO::GetFileTitle(c.path), c.title);
    }
    EXPECT_EQ(CLitIO::RemoveExtension("a/gear.prt.12", true), "a/gear");
    // A replaced character becomes its code in four hexadecimal digits: the blank turns into 0020
    // and the slash into 002f, while the umlaut, hyphen and dot stay.
    EXPECT_EQ(CLitIO::CleanName("Ä b/c-1.x"), "Ä0020b002fc-1.x");

    QString text = "file://a/file://b";
    CLitIO::KeepAfter("file://", text);
    EXPECT_EQ(text, "a/file://b");
    CLitIO::KeepAfter("nothing", text);
    EXPECT_EQ(text, "a/file://b");
}

TEST(LitIOTest, copies_moves_and_deletes) {
    const QTemporaryDir folder;
    const QString a = folder.filePath("a.txt"), b = folder.filePath("b.txt");
    WriteFile(a, "first äöü");
    WriteFile(b, "second");
    QFile::setPermissions(a, QFile::ReadOwner);
    EXPECT_TRUE(CLitIO::IsReadOnlyFile(a));
    // The copy overwrites the existing b and doesn't take over that a is read-only. The failed
    // copy after it must leave b as it is, because its text is read next.
    EXPECT_TRUE(CLitIO::CopyFile(a, b));
    EXPECT_FALSE(CLitIO::IsReadOnlyFile(b));
    EXPECT_FALSE(CLitIO::CopyFile(folder.filePath("none"), b));
    // The text read is appended to what the string holds, hence the "> ". In pieces of 1 byte each
    // umlaut, two bytes in UTF-8, is split and has to be joined again.
    for (const int piece : {0, 1, 4}) {
        QString text = "> ";
        EXPECT_TRUE(CLitIO::ReadTextFile(b, text, piece));
        EXPECT_EQ(text, "> first äöü") << "in pieces of " << piece;
    }
    EXPECT_FALSE(CLitIO::MoveFile(folder.filePath("none"), folder.filePath("c")));
    EXPECT_TRUE(CLitIO::MoveFile(b, folder.filePath("c")));
    EXPECT_FALSE(CLitIO::PathExists(b));

    const QString deep = folder.filePath("x/y/z");
    EXPECT_FALSE(CLitIO::CreateFolder(deep));
    EXPECT_TRUE(CLitIO::CreateFolder(deep, true));
    EXPECT_TRUE(CLitIO::FolderExists(deep + "/"));
    CLitIO::DeleteFolder(folder.filePath("x"), false);
    EXPECT_TRUE(CLitIO::FolderExists(deep));
    // What a link leads to isn't part of the folder.
    QFile::link(folder.path(), folder.filePath("x/link"));
    // The link leads back to the temporary folder, so following it would delete a as well.
    CLitIO::DeleteFolder(folder.filePath("x"), true);
    EXPECT_FALSE(CLitIO::PathExists(folder.filePath("x")));
    EXPECT_TRUE(CLitIO::PathExists(a));
    // An empty path must not be taken for the current folder.
    CLitIO::DeleteFolder({}, true);
    EXPECT_TRUE(CLitIO::FolderExists("."));
}

TEST(LitIOTest, copies_to_shares_without_permissions) {
    const QTemporaryDir folder;
    const QString photo = folder.filePath("photo.jpg"), copy = folder.filePath("copy.jpg");
    WriteFile(photo, "a photo");
    // The filter lasts as long as its thread, so a thread of its own keeps it from the tests that
    // follow.
    std::thread([&] {
        ASSERT_TRUE(RefusePermissions());
        // Makes sure that the refusal works; otherwise the copy would prove nothing.
        ASSERT_FALSE(QFile::setPermissions(photo, QFile::ReadOwner));
        EXPECT_TRUE(CLitIO::CopyFile(photo, copy));
    }).join();
    QString text;
    EXPECT_TRUE(CLitIO::ReadTextFile(copy, text));
    EXPECT_EQ(text, "a photo");
}

TEST(LitIOTest, finds_names_as_other_systems_spell_them) {
    const QString composed = QStringLiteral("pièce ポンプ.jpg");
    const QString decomposed = composed.normalized(QString::NormalizationForm_D);
    const struct {
        QString m_present, m_sought;
    } cases[] = {{decomposed, composed},
                 {composed, decomposed},
                 {decomposed, composed.toUpper()},
                 {decomposed, QUrl::toPercentEncoding(composed)}};
    // Each case gets a fresh folder, so only one spelling is present. The path returned has the
    // spelling on disk, not the one sought.
    for (const auto& [present, sought] : cases) {
        const QTemporaryDir folder;
        WriteFile(folder.filePath(present), "a photo");
        EXPECT_EQ(CLitIO::FindPath(folder.filePath(sought)), folder.filePath(present));
    }
}

TEST(LitIOTest, keeps_identifiers_apart) {
    CLitIO::IdentifierTable used;
    const auto build = [&](const QString& text) {
        return CLitIO::BuildNodeIdentifier(text, used, CLitIO::LIT_IDENT_PRODUCT);
    };
    // The text from the bar on is dropped, the dot becomes an underscore and so do the two
    // trailing blanks, while single blanks inside stay.
    EXPECT_EQ(build("M6 x 20.1  |second"), "PM6 x 20_1__");
    EXPECT_EQ(build("Bolt"), "PBolt");
    EXPECT_EQ(build("Bolt1"), "PBolt1");
    // "PBolt1" is already taken by the text "Bolt1", so numbering repeats of "Bolt" without
    // looking into the table would give a duplicate.
    const QString second = build("Bolt"), third = build("Bolt");
    EXPECT_EQ(std::set<QString>({"PBolt", "PBolt1", second, third}).size(), 4u);

    // The mode is returned by reference and holds for later calls too, so it has to go back to 0.
    CLitIO::IdentifierMode() = 2;
    EXPECT_EQ(build("A text of more than sixteen characters").size(), 33);
    CLitIO::IdentifierMode() = 0;

    EXPECT_EQ(CLitIO::NewIdString(0).size(), 8);
    EXPECT_EQ(CLitIO::NewIdString(8).size(), 16);
    EXPECT_EQ(CLitIO::NewIdString(99).size(), 32);
}

TEST(LitIOTest, reads_the_version_of_a_program_file) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("plugin");
    CLitAppInfo::Instance().SetVersion("6.11.0.2227");
    // The lengths are given because the literals contain zero bytes, at which QByteArray would
    // otherwise stop.
    const QByteArray head("program...\xBD\x04\xEF\xFE\0\0\1\0", 18);
    // The numbers are stored low byte first: 0x0B is 11, then comes 6, and 0x08B3 is 2227.
    WriteFile(path, head + QByteArray("\x0B\0\6\0\xB3\x08\0\0 more", 13));
    EXPECT_TRUE(CLitIO::MatchesProgramVersion(path, true));
    // 0x08B4 is 2228, so only the last part differs, which counts just when the second argument is
    // true.
    WriteFile(path, head + QByteArray("\x0B\0\6\0\xB4\x08\0\0 more", 13));
    EXPECT_FALSE(CLitIO::MatchesProgramVersion(path, true));
    EXPECT_TRUE(CLitIO::MatchesProgramVersion(path, false));
    // The data ends within the version, which is no match even for the loose comparison.
    WriteFile(path, head + "\x0B");
    EXPECT_FALSE(CLitIO::MatchesProgramVersion(path, false));
    EXPECT_FALSE(CLitIO::MatchesProgramVersion(folder.filePath("none"), false));
}

TEST(LitIOTest, lists_the_filters_of_dialogs) {
    QString text = "Others|*.*|";
    CLitIO::GetOpenFilter(text, 1);
    const QStringList parts = text.split('|');
    // Eight pairs of label and pattern, plus the empty part after the last bar. Pattern n, counted
    // from 1, is at 2n - 1, and the filter passed in ends up last.
    ASSERT_EQ(parts.size(), 2 * 8 + 1);
    EXPECT_EQ(parts[1], "*.vrk;*.vrkXml;*.vrkGeom;*.geom;*.vrkProj;*.vrkSce;*.vrkView")
        << "nothing reads pictures";
    EXPECT_EQ(parts[9], "*.vrkProj") << "the fifth filter is that of projects";
    EXPECT_EQ(parts[15], "*.*");

    QString images;
    CLitIO::GetImageFilter(images, true);
    EXPECT_EQ(images.count('|'), 12);
    EXPECT_EQ(images.count("*.svg"), 2) << "alone and among all";
}

TEST(LitIOTest, takes_local_files_as_they_are) {
    CLitURI local;
    for (const char* address : {"/a/b c.pdf", "file:///a/b c.pdf"}) {
        EXPECT_TRUE(CLitIO::DownloadResource(CLitURI(address), local));
        EXPECT_EQ(local.ToString(), "/a/b c.pdf");
    }
    EXPECT_FALSE(CLitIO::DownloadResource(CLitURI("http://example.com/a.pdf"), local));
}

TEST(LitIOTest, hands_the_mark_of_a_download_on) {
    const QTemporaryDir folder;
    const QString a = folder.filePath("a"), b = folder.filePath("b");
    WriteFile(a, "#!/bin/sh");
    WriteFile(b, "#!/bin/sh");
    const auto all = QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner;
    QFile::setPermissions(a, all);
    CLitIO::MarkAsDownloaded(a, "http://example.com/a");
    EXPECT_FALSE(QFileInfo(a).isExecutable());

    QFile::setPermissions(b, all);
    // The source is the folder, which was never marked, so b must keep its right to execute.
    CLitIO::CopyDownloadMark(folder.path(), b);
    EXPECT_TRUE(QFileInfo(b).isExecutable()) << "an unmarked file hands nothing on";
}

TEST(LitIOTest, a_replaced_file_stays_that_of_its_group) {
    const QTemporaryDir folder;
    // Three ways to put new content in place of an old file. A newly created file would normally
    // get the group of the process, so the old group has to be carried over.
    const auto commit = [](const QString& path) {
        QSaveFile file(path);
        return file.open(QFile::WriteOnly) && CommitFile(file, path);
    };
    const auto replace = [&](const QString& path) {
        WriteFile(folder.filePath("new"), "new");
        return ReplaceFile(folder.filePath("new"), path);
    };
    const auto save = [](const QString& path) { return platform::saveFile(path, "new"); };
    const struct {
        QString m_name;
        std::function<bool(const QString&)> m_write;
    } cases[] = {
        {"project", commit}, {"package", replace}, {"text", save}, {QString(250, u'a'), save}};
    // The name of 250 characters is close to the usual Linux limit of 255 bytes, leaving little
    // room for a longer temporary name beside it.
    for (const auto& [name, write] : cases) {
        const QString path = folder.filePath(name);
        WriteFile(path, "old");
        // Who isn't the administrator may not choose this one, and tests less.
        std::ignore = chown(QFile::encodeName(path), uid_t(-1), 1);
        // Read back rather than assumed to be 1, as the change may have been refused.
        const uint group = QFileInfo(path).groupId();
        EXPECT_TRUE(write(path));
        EXPECT_EQ(QFileInfo(path).groupId(), group) << name.left(10).toStdString();
    }
}

TEST(LitInteropPluginsTest, registers_libraries_beside_the_program) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("InteropPlugins.xml");
    WriteFile(path, "<InteropPlugins><Plugin Extension='QQ1' Library='One'/>"
                    "<Plugin Extension='qq2' Library='../Two'/><Plugin Extension='qq3'/>"
                    "<Plugin Extension='qq4' Library='C:\\Four'/></InteropPlugins>");
    // Only the first entry counts: the others lead out of the folder, name no library or give an
    // absolute path. Its extension "QQ1" is found in lower case.
    EXPECT_EQ(RegisterInteropPlugins(path), 1);
    EXPECT_NE(sglFindPluginLibrary("qq1").find("One"), std::string::npos);
    EXPECT_EQ(sglFindPluginLibrary("qq2"), "");
    EXPECT_EQ(RegisterInteropPlugins(folder.filePath("none")), 0);
}

TEST(LitDocumentRecordTest, answers_the_rights_that_hold) {
    LitDocumentRecord record;
    EXPECT_EQ(GetLoadSaveFlags(record, 0, true), LIT_RIGHTS_DEFAULT);
    EXPECT_EQ(GetLoadSaveFlags(record, 0, false), 0u);
    record.m_bHasRights = true;
    record.m_nRights = LIT_RIGHT_SAVE;
    CLitAppInfo::Instance().SetKind(CLitAppInfo::LIT_APP_PLAYER);
    // With rights of its own, the record decides for 0 and the defaults hold for 1. For 2 it
    // depends on the kind of program: the player keeps to the record, authoring gets the defaults.
    EXPECT_EQ(GetLoadSaveFlags(record, 0), LIT_RIGHT_SAVE);
    EXPECT_EQ(GetLoadSaveFlags(record, 1), LIT_RIGHTS_DEFAULT);
    EXPECT_EQ(GetLoadSaveFlags(record, 2), LIT_RIGHT_SAVE);
    CLitAppInfo::Instance().SetKind(CLitAppInfo::LIT_APP_AUTHORING);
    EXPECT_EQ(GetLoadSaveFlags(record, 2), LIT_RIGHTS_DEFAULT);
    CLitAppInfo::Instance().SetKind(0);

    LitSignature signature;
    // A signature that is off has the check 0, and once it is on, its text enters the check.
    EXPECT_EQ(ComputeSignatureCheck(signature), 0u);
    signature.m_bOn = true;
    const std::uint32_t check = ComputeSignatureCheck(signature);
    signature.m_text = "Agreed";
    EXPECT_NE(ComputeSignatureCheck(signature), check);
}
