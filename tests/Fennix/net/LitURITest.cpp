#include "Fennix/net/LitURI.h"

#include "Fennix/net/LitURLEncode.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

namespace {

TEST(LitURLEncodeTest, EscapesWhatAURLReserves) {
    const std::pair<const char*, const char*> cases[] = {
        {"", ""},         {"a b\t@%", "a%20b%09%40%25"}, {"aZ09-._'()*", "aZ09-._'()*"},
        {"~{", "%7E%7B"}, {"é中", "%C3%A9%E4%B8%AD"},
    };
    for (const auto& [text, encoded] : cases)
        EXPECT_EQ(CURLEncode::Encode(QString::fromUtf8(text)), encoded);
}

TEST(LitURITest, SplitsPaths) {
    const struct {
        const char* text;
        LitURIKind kind;
        bool relative;
        const char *host, *path, *server, *drive, *folder;
    } cases[] = {
        {R"(C:\Data\Model.vrk)", LIT_URI_LOCAL, false, "C:", R"(\Data\Model.vrk)", "", "C",
         R"(\Data\)"},
        {R"(\\server\share\dir\a.vrk)", LIT_URI_UNC, false, R"(\\server\share)", R"(\dir\a.vrk)",
         "share", "", R"(\dir\)"},
        {"C:/Data/a.vrk", LIT_URI_LOCAL, false, "", "C:/Data/a.vrk", "", "", "C:/Data/"},
        {"/home/me/a.vrk", LIT_URI_LOCAL, false, "", "/home/me/a.vrk", "", "", "/home/me/"},
        {R"(sub\b.jpg)", LIT_URI_LOCAL, true, "", R"(sub\b.jpg)", "", "", R"(sub\)"},
        {"b.jpg", LIT_URI_LOCAL, true, "", "b.jpg", "", "", ".\\"},
        {"", LIT_URI_LOCAL, true, "", "", "", "", ".\\"},
    };
    for (const auto& expected : cases) {
        const CLitURI uri{QString(expected.text)};
        EXPECT_EQ(uri.GetKind(), expected.kind) << expected.text;
        EXPECT_EQ(uri.IsRelative(), expected.relative) << expected.text;
        EXPECT_EQ(uri.GetHost(), expected.host);
        EXPECT_EQ(uri.GetPath(), expected.path);
        EXPECT_EQ(uri.GetServer(), expected.server);
        EXPECT_EQ(uri.GetDrive(), expected.drive);
        EXPECT_EQ(uri.GetPathFolder(true), expected.folder);
        EXPECT_EQ(uri.GetURL(), expected.text);
    }
    EXPECT_EQ(CLitURI("file://C:/x/a.vrk").GetURL(), "C:/x/a.vrk");
    const CLitURI nothing("file://");
    EXPECT_EQ(nothing.GetKind(), LIT_URI_LOCAL);
    EXPECT_TRUE(nothing.IsRelative());
    EXPECT_EQ(nothing.GetURL(), "");
}

TEST(LitURITest, SplitsURLs) {
    const CLitURI ftp("FTP://me:p%40ss@host/dir/my%20file;type=i?x#y");
    EXPECT_EQ(ftp.GetKind(), LIT_URI_URL);
    EXPECT_EQ(ftp.GetScheme(), LIT_SCHEME_FTP);
    EXPECT_EQ(ftp.GetUserName(), "me");
    EXPECT_EQ(ftp.GetPassword(), "p@ss");
    EXPECT_EQ(ftp.GetPath(), "/dir/my file");
    EXPECT_EQ(ftp.GetParams(), "type=i");
    EXPECT_EQ(ftp.GetQuery(), "x");
    EXPECT_EQ(ftp.GetFragment(), "y");

    const std::pair<const char*, const char*> cases[] = {
        {"ftp://me:p%40ss@host/f;type=i", "ftp://me:p%40ss@host:21/f;type=i"},
        {"http://host", "http://host:80"},
        {"https://host/a/../b/./c.vrk?q=1#end", "https://host:443/b/c.vrk?q=1"},
        {"http://[::1]:8080/a", "http://[::1]:8080/a"},
        {"http://иван:ł€@host:80/a", "http://%D0%B8%D0%B2%D0%B0%D0%BD:%C5%82%E2%82%AC@host:80/a"},
        {"http://host/100%/a%3Fb%23", "http://host:80/100%/a?b#"},
        {"http://host/a%2Fb/c%252F%41", "http://host:80/a%2Fb/c%252FA"},
        {"config://My view", "view://My view"},
    };
    for (const auto& [text, url] : cases) {
        EXPECT_EQ(CLitURI(text).GetURL(), url);
        EXPECT_EQ(CLitURI(CLitURI(text).GetEscapedURL()).GetURL(), url);
    }
    EXPECT_EQ(CLitURI("http://host:port/a").GetKind(), LIT_URI_NONE);
}

TEST(LitURITest, Extensions) {
    const struct {
        const char* name;
        bool cadVersions;
        const char *extension, *title;
    } cases[] = {{"gear.PRT.12", true, "prt.12", "gear.PRT.12"},
                 {"gear.prt.12", true, "prt.12", "gear"},
                 {"gear.prt.12", false, "12", "gear.prt"},
                 {"gear.step", true, "step", "gear"},
                 {"gear", true, "", "gear"},
                 {".step", true, "step", ""}};
    for (const auto& [name, cadVersions, extension, title] : cases) {
        const CLitURI uri("C:\\x.y\\" + QString(name));
        EXPECT_EQ(uri.GetExtension(cadVersions), extension);
        EXPECT_EQ(uri.GetFileTitle(cadVersions), title);
    }
}

TEST(LitURITest, ResolvesAgainstABase) {
    const struct {
        const char* base;
        bool isFile;
        const char *other, *expected;
    } cases[] = {
        {R"(C:\Data\a.vrk)", true, R"(sub\b.jpg)", R"(C:\Data\sub\b.jpg)"},
        {R"(C:\Data)", false, "sub/b.jpg", R"(C:\Data\sub\b.jpg)"},
        {"/data/a.vrk", true, R"(..\x\.\b.jpg)", "/x/b.jpg"},
        {"/data", false, "../../../b.jpg", "/b.jpg"},
        {"/data/a.vrk", true, "/other/b.jpg", "/other/b.jpg"},
        {R"(C:\Data\a.vrk)", true, R"(D:\x.jpg)", R"(D:\x.jpg)"},
        {"/data/a.vrk", true, "http://host/b", "http://host:80/b"},
        {"http://host/dir/a.vrk", true, R"(sub\b.jpg)", "http://host:80/dir/sub/b.jpg"},
    };
    for (const auto& [base, isFile, other, expected] : cases)
        EXPECT_EQ(CLitURI(other).ResolveAgainst(CLitURI(base, isFile)), expected);
    CLitURI base("C:\\Data\\a.vrk");
    EXPECT_EQ(base.MakeAbsolute(CLitURI("D:\\x.jpg")), "");
    EXPECT_EQ(base.GetURL(), "C:\\Data\\a.vrk");
}

TEST(LitURITest, FindsTheWayFromABase) {
    const struct {
        const char *base, *target, *expected;
    } cases[] = {
        {R"(C:\Data)", R"(C:\data\sub\b.jpg)", R"(.\sub\b.jpg)"},
        {R"(C:\Data\x)", R"(C:\Data\b.jpg)", R"(..\b.jpg)"},
        {R"(D:\Data)", R"(C:\Data\b.jpg)", R"(C:\Data\b.jpg)"},
        {"/data", "/data/sub/b.jpg", "./sub/b.jpg"},
        {"/Data/x", "/data/b.jpg", "../../data/b.jpg"},
        {"a", "b/c.jpg", "b/c.jpg"},
    };
    for (const auto& [base, target, expected] : cases)
        EXPECT_EQ(CLitURI(target).MakeRelative(CLitURI(base, false)), expected);
}

TEST(LitURITest, ListsAFolder) {
    QTemporaryDir place;
    const CLitURI folder(place.path(), false);
    for (const char* name : {"b.Vrk", "a.vrk", "c.vrkGeom", "vrk", ".d.vrk"})
        EXPECT_TRUE(QFile(place.filePath(name)).open(QIODevice::WriteOnly));
    EXPECT_TRUE(CLitURI(place.filePath("Sub"), false).CreateFolder());
    EXPECT_FALSE(CLitURI(place.filePath("x/y"), false).CreateFolder());
    EXPECT_FALSE(CLitURI(place.filePath("z")).CreateFolder());

    QStringList files;
    EXPECT_TRUE(folder.ListFiles({"*.VRK"}, files, LIT_EXCLUDE_FOLDERS | LIT_EXCLUDE_HIDDEN));
    EXPECT_EQ(files, (QStringList{place.filePath("a.vrk"), place.filePath("b.Vrk")}));
    files.clear();
    EXPECT_TRUE(folder.ListFiles({"*.VRK"}, files, LIT_EXCLUDE_FOLDERS));
    EXPECT_EQ(files.size(), 3) << "a hidden file too";
    files = {place.filePath("aa")};
    EXPECT_TRUE(folder.ListFiles({"*.vrkGeom"}, files, LIT_LIST_ALL));
    EXPECT_EQ(files, (QStringList{place.filePath("Sub"), place.filePath("aa"),
                                  place.filePath("c.vrkGeom")}));
    EXPECT_FALSE(CLitURI(place.path()).ListFiles({}, files, LIT_LIST_ALL));
    EXPECT_FALSE(CLitURI("/no/such/folder", false).ListFiles({}, files, LIT_LIST_ALL));
}

TEST(LitURITest, PathTexts) {
    EXPECT_EQ(CollapseBackslashes(R"(\\server\\share\\a)"), R"(\\server\share\a)");
    EXPECT_EQ(GetSchemePrefix("http://a://b"), "http://");
    EXPECT_EQ(StripScheme("http://a"), "a");
    EXPECT_EQ(StripScheme("a"), "a");
    QTemporaryDir place;
    EXPECT_TRUE(PathExists(QString(place.path()).replace('/', '\\')));
    EXPECT_FALSE(IsExistingFile(place.path()));
}

} // namespace
