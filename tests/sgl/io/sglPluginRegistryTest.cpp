/*
 * Tests how file extensions lead to readers, writers and plugin libraries, and how paths are taken
 * apart and data files found. The fixture sends error reports to a global string and notifications
 * to a stream, then resets the registry, so that a test can compare both channels word for word.
 * Registry, callback, stream and data path list are shared by the whole process, which is why they
 * are put back after use.
 */
#include "sgl/io/sglPluginRegistry.h"
#include "sgl/base/sglOStream.h"
#include "sgl/io/sglImageFile.h"
#include "sgl/io/sglModelFile.h"
#include "sgl/nodes/sglGroup.h"
#include "sgl/nodes/sglPath.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <sstream>

#include <gtest/gtest.h>

namespace {

// Global because the callback in SetUp captures nothing. A report is kept as its level, a space,
// the text and a line break.
std::string reported;

class sglPluginRegistryTest : public ::testing::Test {
protected:
    void SetUp() override {
        reported.clear();
        sglErrorReportCallback = [](const std::string& text, int level) {
            reported += std::to_string(level) + ' ' + text + '\n';
        };
        sgl::setNotifyStream(&log);
        sglInitPluginRegistry(0, QCoreApplication::applicationDirPath().toStdString());
    }
    // The stream must be detached here, since log is a member and goes with the fixture.
    void TearDown() override {
        sglErrorReportCallback = nullptr;
        sgl::setNotifyStream(nullptr);
        sglInitPluginRegistry(0);
    }
    std::ostringstream log;
};

} // namespace

TEST_F(sglPluginRegistryTest, ALibraryBringsTheFormatsMappedToIt) {
    sglRegisterPluginExtension("One", "FormatPlugin");
    sglRegisterPluginExtension("two", "FormatPlugin");
    // Registering an extension loads nothing yet; the first write does. Extensions are compared
    // without regard to case: "One", "one" and "oNe" are the same.
    EXPECT_EQ(nullptr, sglFindModelWriter("one"));
    EXPECT_TRUE(sglWriteModelFile("good/part.oNe", nullptr));
    EXPECT_FALSE(sglWriteModelFile("bad/part.one", nullptr));
    EXPECT_EQ("", reported);

    const sglImage image = sglReadImageFile("picture.TWO");
    EXPECT_EQ(2, image.width);
    EXPECT_TRUE(image);

    // The library brings no model reader for this extension. That log holds just this message also
    // proves that the steps above wrote nothing to it.
    EXPECT_EQ(nullptr, sglReadModelFile("part.one"));
    EXPECT_EQ("6 *** ERROR *** : Unable to get reader for : part.one\n", reported);
    EXPECT_EQ("*** ERROR *** Error loading file part.one; no reader found for files of this "
              "format.\n",
              log.str());

    // Unloading goes by extension, not by library name. The writer disappears but the mapping
    // stays, so the next write loads the library again.
    sglUnloadPlugin("one");
    EXPECT_EQ(nullptr, sglFindModelWriter("one"));
    EXPECT_TRUE(sglWriteModelFile("good/part.one", nullptr)) << "loaded anew";
    sglUnloadPlugin("one");
}

TEST_F(sglPluginRegistryTest, SomeWritersAreFreshForEveryFile) {
    sglRegisterPluginExtension("u3d", "FormatPlugin");
    for (int i = 0; i < 2; ++i)
        EXPECT_TRUE(sglWriteModelFile("part.u3d", nullptr));
    // Unlike the writer for "one" above, this one is not kept after a write, yet the second pass
    // through the loop succeeds.
    EXPECT_EQ(nullptr, sglFindModelWriter("u3d"));
}

TEST_F(sglPluginRegistryTest, AMissingLibraryIsTriedOnce) {
    sglRegisterPluginExtension("xyz", "NoSuchPlugin");
    const std::string library = sglFindPluginLibrary("XYZ");
    // Each failed write is reported, but the loading error reaches the log once for both passes.
    for (int i = 0; i < 2; ++i) {
        reported.clear();
        EXPECT_FALSE(sglWriteModelFile("part.xyz", nullptr));
        EXPECT_EQ("6 *** ERROR *** : Unable to load DLL : " + library + '\n', reported);
    }
    EXPECT_EQ("Error loading dll: " + library + '\n', log.str());
}

TEST_F(sglPluginRegistryTest, ReadersGetThePathAndGiveTheNodeAway) {
    // The reader returns a bare new node without a reference. sglReadModelFile takes it over, so
    // the count of 1 below belongs to the caller's sglRef.
    sglRegisterModelReader("Abc", [](const char* path, unsigned options) -> sglNode* {
        auto* group = new sglGroup;
        group->setName(path + std::to_string(options));
        return group;
    });
    const sglRef<sglNode> node = sglReadModelFile("folder.x/part.ABC", 7);
    ASSERT_TRUE(node);
    // The path arrives with its case unchanged, followed by the options 7; the dot in "folder.x"
    // is not mistaken for the extension.
    EXPECT_EQ("folder.x/part.ABC7", node->getName());
    EXPECT_EQ(1u, node->getRefCount());
    // Registering nullptr takes the reader away again.
    sglRegisterModelReader("abc", nullptr);
    EXPECT_FALSE(sglReadModelFile("part.abc"));
}

TEST_F(sglPluginRegistryTest, SomeFormatsAreKnownOnlyWhenAskedFor) {
    EXPECT_NE("", sglFindPluginLibrary("vrkGeom"));
    EXPECT_EQ("", sglFindPluginLibrary("step"));
    // The flags decide which formats are known: "step" has no library with 0 and gets one with
    // 0x40.
    sglInitPluginRegistry(0x40);
    EXPECT_EQ("LitInteropSTP", sglFindPluginLibrary("STEP"));
}

TEST(sglPath, TakesNamesApart) {
    struct Case {
        const char *path, *extension, *name, *stripped;
    };
    // Both slashes separate folders. The extension starts after the last dot, the name after the
    // last slash, while stripFolder drops the first folder alone: "a\b/c.tar.Gz" leaves
    // "b/c.tar.Gz".
    const Case cases[] = {
        {"a\\b/c.tar.Gz", "Gz", "c.tar.Gz", "b/c.tar.Gz"},
        {"name", "", "name", "name"},
        {"folder\\", "", "", ""},
        {"name.", "", "name.", "name."},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(c.extension, sgl::getFileExtension(c.path));
        EXPECT_EQ(c.name, sgl::getFileName(c.path));
        EXPECT_EQ(c.stripped, sgl::stripFolder(c.path));
    }
    // An empty part between separators is kept, the one after the final separator is not.
    EXPECT_EQ((std::vector<std::string>{"a", "", "b"}), sgl::splitString("a;;b;", ";"));
}

TEST(sglPath, FindsDataFilesWhateverTheirCaseAndSlashes) {
    QTemporaryDir folder;
    QDir root(folder.path());
    ASSERT_TRUE(root.mkpath("Textures"));
    for (const char* name : {"Textures/wood.rgb", "stone.rgb"}) {
        QFile file(root.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    }
    const std::string base = folder.path().toStdString();
    struct Case {
        const char* name;
        std::string directory, found;
    };
    // In turn: case and slashes are matched to the real file, foreign folders are dropped, the
    // path list serves when no directory is given, and subfolders are not searched for a bare
    // name.
    const Case cases[] = {
        {"Textures\\Wood.RGB", base + "/", base + "/Textures/wood.rgb"},
        {"D:\\old\\Stone.rgb", base, base + "/stone.rgb"},
        {"stone.rgb", "", base + "/stone.rgb"},
        {"wood.rgb", base, ""},
    };
    sgl::setDataPathList({"/nowhere", base});
    for (const Case& c : cases) {
        std::string found;
        EXPECT_EQ(!c.found.empty(), sglFindDataFile(c.name, c.directory, found)) << c.name;
        EXPECT_EQ(c.found, found);
    }
    sgl::setDataPathList({});
}
