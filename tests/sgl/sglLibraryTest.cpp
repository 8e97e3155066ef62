/*
 * Initializes the library again and again with altered driver descriptions and environment
 * variables, and checks the capabilities and limits it settles on; further tests cover the reuse
 * of display lists and textures, messages and time stamps. start() hands a changed copy of the
 * current driver to sgl::initialize() and returns the log. The results live in library-wide
 * variables, so TearDown() clears the environment first and then initializes once more.
 */
#include "sgl/sgl.h"

#include <cstdlib>
#include <sstream>

#include "sgl/base/sglOStream.h"
#include "sgl/base/sglTimeStamp.h"
#include "tests/support/GlFixture.h"

namespace {

/// Starts the library with made-up drivers, and with the real one in the end.
class sglLibraryTest : public GlFixture {
protected:
    void TearDown() override {
        for (const char* name :
             {"SGL_NUM_TEXTURE_UNITS", "SGL_DISABLE_HARDWARE_MIPMAP", "SGL_DISABLE_MSALPHA"})
            unsetenv(name);
        sgl::setNotifyLevel(SGL_WARNING);
        sgl::initialize(std::cout);
        GlFixture::TearDown();
    }

    // With missingFunction left empty, lookups go through to sgl::getProcAddress(). A given name
    // is hidden together with its ARB form, so the library can't fall back on that.
    std::string start(std::string version, std::string extensions = {},
                      const std::string& missingFunction = {}) {
        std::ostringstream log;
        sglDriver driver = sglDriver::current();
        driver.version = std::move(version);
        driver.extensions = std::move(extensions);
        driver.getFunction = [&](const std::string& name) {
            return name == missingFunction || name == missingFunction + "ARB"
                       ? nullptr
                       : sgl::getProcAddress(name);
        };
        sgl::initialize(log, driver);
        // log ends with this call, so the library must let go of it first.
        sgl::setNotifyStream(nullptr);
        return log.str();
    }
};

TEST_F(sglLibraryTest, anOldDriverCanNothing) {
    sgl::setNotifyLevel(SGL_INFORMATION);
    const std::string log = start("1.1.0");
    EXPECT_EQ(1, sgl::s_num_texture_units);
    EXPECT_EQ(42, sgl::s_num_statelet_types);
    EXPECT_EQ(GLenum(GL_CLAMP), sgl::s_clamp_to_edge_mode);
    EXPECT_EQ(GLenum(GL_CLAMP), sgl::s_clamp_to_border_mode);
    EXPECT_EQ(GLenum(GL_NORMALIZE), sgl::s_normal_rescale_mode);
    // Without its first letter the word is found whether or not it starts with a capital.
    EXPECT_EQ(std::string::npos, log.find("upported\n")) << log;
    EXPECT_EQ(std::string::npos, log.find("upported.")) << log;
    EXPECT_EQ(0u, log.find("Initializing SGL...\nGL_VENDOR: ")) << log;
    EXPECT_NE(std::string::npos, log.find("GL version: 1.1\n")) << log;
}

TEST_F(sglLibraryTest, versionsAndExtensionsBothCount) {
    // Version 1.4 is enough for shadows, cube maps, mipmap generation and additive environments;
    // the two extensions add ambient shadows and the four compressed formats.
    start("1.4 whatever", "GL_ARB_shadow_ambient GL_EXT_texture_compression_s3tc");
    EXPECT_TRUE(sgl::s_shadow && sgl::s_cube_map && sgl::s_generate_mipmap && sgl::s_texenv_add);
    EXPECT_TRUE(sgl::s_shadow_ambient);
    EXPECT_EQ(4u, sgl::s_compressed_formats.size());
    EXPECT_FALSE(sgl::s_shadow_funcs || sgl::s_npot_textures || sgl::s_point_sprite ||
                 sgl::s_framebuffer_objects);
    EXPECT_EQ(1, sgl::s_max_anisotropy);

    // A name is only found whole.
    start("1.1", "GL_ARB_shadow_ambient");
    // GL_ARB_shadow is the beginning of GL_ARB_shadow_ambient, so a plain substring search would
    // turn this on.
    EXPECT_FALSE(sgl::s_shadow);
}

TEST_F(sglLibraryTest, textureUnitsCanOnlyBeLowered) {
    start("2.1");
    const int units = sgl::s_num_texture_units;
    ASSERT_GT(units, 2);
    // Each unit after the first adds four statelet types: 8 units would make 42 + 4 * 7 = 70.
    EXPECT_EQ(42 + 4 * (units - 1), sgl::s_num_statelet_types);
    for (const auto& [value, expected] :
         {std::pair("2", 2), std::pair("0", units), std::pair("99", units)}) {
        setenv("SGL_NUM_TEXTURE_UNITS", value, 1);
        start("2.1");
        EXPECT_EQ(expected, sgl::s_num_texture_units) << value;
    }
    unsetenv("SGL_NUM_TEXTURE_UNITS");
    start("2.1", "", "glMultiTexCoord2fv");
    EXPECT_EQ(1, sgl::s_num_texture_units);
}

TEST_F(sglLibraryTest, theUserCanSwitchOffWhatDriversDoWrong) {
    setenv("SGL_DISABLE_MSALPHA", "0", 1);
    start("2.1");
    EXPECT_TRUE(sgl::s_multisample_alpha && sgl::s_generate_mipmap);
    setenv("SGL_DISABLE_MSALPHA", "yes", 1);
    // For this variable even 0 switches the feature off, whereas 0 left multisample alpha on
    // above.
    setenv("SGL_DISABLE_HARDWARE_MIPMAP", "0", 1);
    start("2.1");
    EXPECT_FALSE(sgl::s_multisample_alpha || sgl::s_generate_mipmap);
}

TEST_F(sglLibraryTest, releasedListsAreUsedAgainInTheirOwnGroupOnly) {
    sgl::flushDeletedDisplayLists();
    const unsigned first = sgl::allocDisplayList();
    const unsigned second = sgl::allocDisplayList();
    glNewList(first, GL_COMPILE);
    glEndList();
    sgl::releaseDisplayList(first);
    sgl::releaseDisplayList(second);
    // Zero names no list; if it were kept, the next allocation could hand it out.
    sgl::releaseDisplayList(0);
    // The list released last is handed out first, which leaves the other one waiting to be
    // deleted.
    EXPECT_EQ(second, sgl::allocDisplayList());
    {
        const auto alone = platform::GlContext::isolated();
        const platform::GlCurrent current(alone.get());
        // A context that shares nothing has names of its own, starting at 1, and its flush must
        // leave the list waiting in the other group alone.
        EXPECT_EQ(1u, sgl::allocDisplayList());
        sgl::flushDeletedDisplayLists();
    }
    EXPECT_TRUE(glIsList(first));
    sgl::flushDeletedDisplayLists();
    EXPECT_FALSE(glIsList(first));

    const unsigned texture = sgl::genTexture();
    // A generated name becomes a texture only once it is bound; without this, glIsTexture() would
    // be false in any case.
    glBindTexture(GL_TEXTURE_2D, texture);
    sgl::releaseTexture(texture);
    sgl::flushDeletedTextures();
    EXPECT_FALSE(glIsTexture(texture));
}

TEST(sglOStreamTest, writesWhatTheLevelLetsThrough) {
    std::ostringstream log;
    sgl::setNotifyStream(&log);
    // Counts on a notify level that passes warnings but not information; the test sets none
    // itself.
    sglOStream(SGL_INFORMATION) << std::string(1000, 'x') << std::endl;
    sglOStream(SGL_WARNING) << "count = " << 3 << ", " << 0.5f << std::endl;
    EXPECT_EQ("count = 3, 0.5\n", log.str());
    sgl::setNotifyStream(nullptr);
    sglOStream(SGL_WARNING) << "lost" << std::endl;
    EXPECT_EQ("count = 3, 0.5\n", log.str());
}

TEST(sglOStreamTest, textsOfSystemErrors) {
    EXPECT_EQ("No such file or directory", sgl::getSystemErrorText(2));
    EXPECT_EQ("Unkown error", sgl::getSystemErrorText(99999));
}

TEST(sglTimeStampTest, subtractsAndPrints) {
    // 2 s less 100 ns borrows a second: 1 s and 1,000,000,000 - 100 ns.
    EXPECT_EQ((sglTimeStamp{1, 999'999'900}), (sglTimeStamp{5, 100}) - (sglTimeStamp{3, 200}));
    std::ostringstream text;
    // Nanoseconds are padded to nine digits; the 7 shows that no padding stays on the stream.
    text << sglTimeStamp{12, 5'000'000} << ' ' << 7;
    EXPECT_EQ("12.005000000 7", text.str());
}

} // namespace
