/*
 * Writes small text models into a temporary folder and reads them back through sglReadModelFile,
 * which picks the reader by extension. The tests cover geometry and normals, refusal of numbers
 * that do not fit, and lists that name other files.
 */
#include "sgl/geosets/sglGeoSet.h"
#include "sgl/io/sglModelFile.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/nodes/sglGroup.h"

#include <QTemporaryDir>

#include <fstream>

#include <gtest/gtest.h>

namespace {

class sglTextModelsTest : public testing::Test {
protected:
    sglRef<sglNode> read(const char* name, const std::string& text) {
        const std::string path = m_folder.filePath(name).toStdString();
        // The temporary stream closes at the end of this statement, so the text is on disk before
        // it is read.
        std::ofstream(path) << text;
        return sglReadModelFile(path);
    }

    // Must stay declared before m_triangle, whose initializer uses it.
    const std::string m_material = "0 0 0  0.1 0.1 0.1  1 0 0  1 1 1  20 1\n";
    const std::string m_triangle = m_material + "2 1 1  3 1  0 0 0  1 0 0  0 1 0  3  0 1 2";
    QTemporaryDir m_folder;
};

TEST_F(sglTextModelsTest, FacesAreScaledAndTurnedRoundAndStripsAreNot) {
    // The .xan triangle reaches x = 1, which its leading 2 scales to 2, and its counter-clockwise
    // corners come out facing -z. The .scm strip keeps width 1 and +z.
    const std::tuple<const char*, std::string, float, float> cases[] = {
        {"a.xan", m_triangle, 2, -1}, {"a.scm", m_material + "1 3  3  0 0 0  1 0 0  0 1 0", 1, 1}};
    for (const auto& [name, text, width, facing] : cases) {
        const sglRef<sglNode> model = read(name, text);
        ASSERT_TRUE(model) << name;
        EXPECT_EQ(model->getName(), "a") << name;
        auto& set = dynamic_cast<sglGeoSet&>(*dynamic_cast<sglGeode&>(*model).getGeometry(0));
        EXPECT_EQ(set.getBound().max.x, width) << name;
        EXPECT_EQ(static_cast<const sglVec3f*>(set.getNormals().getHolder()->getData())->z, facing);
    }
}

TEST_F(sglTextModelsTest, CountsAndIndicesThatDoNotFitAreRefused) {
    // 4000000000 fits an unsigned 32-bit number, but a single vertex follows.
    EXPECT_FALSE(read("a.xan", m_material + "1 1 1  4000000000 4000000000  0 0 0"));
    // Three vertices allow the indices 0 to 2, so 3 is refused.
    EXPECT_FALSE(read("a.xan", m_material + "1 1 1  3 1  0 0 0  1 0 0  0 1 0  3  0 1 3"));
    EXPECT_FALSE(read("a.scm", m_material + "1 2  3  0 0 0  1 0 0  0 1 0"));
    EXPECT_FALSE(read("a.scm", m_material + "1 4000000000  4000000000  0 0 0"));
}

TEST_F(sglTextModelsTest, AListSkipsItselfAndWhatIsMissingAndFindsWhatLiesBesideIt) {
    // Called for the file it leaves in the folder; the list below refers to it.
    read("a.xan", m_triangle);
    const sglRef<sglNode> list =
        read("list.cmb", R"(5 "list.cmb" "none.xan" "a.xan" "A.XAN" "C:\authors\models\a.xan")");
    ASSERT_TRUE(list);
    // Of five entries the list itself and "none.xan" drop out. The other three lead to a.xan,
    // despite case and foreign folders.
    EXPECT_EQ(dynamic_cast<sglGroup&>(*list).getNumChildren(), 3u);
}

} // namespace
