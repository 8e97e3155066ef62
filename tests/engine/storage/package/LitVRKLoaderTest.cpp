/*
 * Saves scenes to a geometry file with CLitVRKLoader, loads them back and compares shapes, looks,
 * data and tree, then goes on to reduced accuracy, failing saves and damaged files. The fixture
 * gives each test its own folder and its own loader. Most tests go through SaveAndLoad and pick
 * nodes from the returned root with CollectGeodes or FirstSet. Settings made on the loader stay in
 * force for later saves in the same test, so loops set again what has to differ or what a save may
 * have changed.
 */
#include "tests/engine/storage/GeometryFixture.h"
#include "tests/support/SmallDisk.h"

#include "engine/storage/geometryfile/LitGeometryRecords.h"
#include "engine/storage/geometryfile/LitInflater.h"
#include "engine/storage/package/LitVRKLoader.h"
#include "sgl/geosets/LitUserDataGeoset.h"
#include "sgl/io/LitDBRoot.h"
#include "sgl/state/sglCullMode.h"
#include "sgl/state/sglFrontFace.h"
#include "sgl/state/sglLighting.h"
#include "sgl/state/sglLineStipple.h"
#include "sgl/state/sglLineWidth.h"
#include "sgl/state/sglMaterial.h"
#include "sgl/state/sglTransparency.h"

#include "engine/geometry/mesh/LitStatelets.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <random>

using namespace geometryFixture;

namespace {

// The order of the members matters: m_path is made from m_folder, which must therefore be declared
// before it. m_loaded holds the result of the last Load and is replaced by the next, while the
// reference handed out keeps its nodes alive beyond that.
class LitVRKLoaderTest : public testing::Test {
protected:
    sglRef<sglGroup> SaveAndLoad(sglNode* scene) {
        EXPECT_TRUE(m_loader.Save("part.vrkXml", m_path, scene));
        return Load();
    }
    // Gives null both when loading fails and when the root is no group, so tests have to check the
    // result before they use it. Without a wanted list no restriction is passed on.
    sglRef<sglGroup> Load(const CLitVRKLoader::Identifiers* wanted = nullptr) {
        m_loaded = m_loader.Load(m_path, wanted);
        return m_loaded ? sglRef<sglGroup>(dynamic_cast<sglGroup*>(m_loaded->GetRoot())) : nullptr;
    }
    QByteArray Read() const {
        QFile file(m_path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    // Replaces the whole content of the file. It is closed on return, so a Load that follows sees
    // all of it.
    void Write(const QByteArray& content) const {
        QFile file(m_path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    }

    const QTemporaryDir m_folder;
    const QString m_path = m_folder.filePath("part.vrkGeom");
    CLitVRKLoader m_loader;
    std::unique_ptr<CLitDBRoot> m_loaded;
};

// The node must have user data; data of another type makes the cast throw, which fails the test.
const CLitUserData& DataOf(const sglNode& node) {
    return dynamic_cast<const CLitUserData&>(*node.getUserData());
}

// Goes depth first in the order of the children. A geode that hangs in two places is listed twice,
// which the count after a partial load in keeps_the_tree relies on.
void CollectGeodes(sglNode& node, std::vector<sglGeode*>& geodes) {
    if (auto* geode = dynamic_cast<sglGeode*>(&node)) geodes.push_back(geode);
    if (auto* group = dynamic_cast<sglGroup*>(&node))
        for (std::size_t i = 0; i < group->getNumChildren(); ++i)
            CollectGeodes(*group->getChild(i), geodes);
}

// Throws when the tree has no geode, or when the first geometry is no geo set, so the test fails
// instead of going on with a null pointer.
sglGeoSet& FirstSet(sglNode& node) {
    std::vector<sglGeode*> geodes;
    CollectGeodes(node, geodes);
    return dynamic_cast<sglGeoSet&>(*geodes.at(0)->getGeometry(0));
}

} // namespace

TEST_F(LitVRKLoaderTest, keeps_every_kind_of_geometry) {
    for (const int bits : {8, 16, 32})
        for (const int kind : kinds)
            for (int binding = 0; binding < 4; ++binding) {
                // Normals and colours run through the four bindings in opposite directions: normal
                // binding 0 goes with colour binding 3, 1 with 2, and so on. Mixing up the two
                // would show, as they are never equal.
                const auto set = makeSet(kind, binding, 3 - binding, binding != 2);
                m_loader.SetQuantisationBits(bits);
                const auto root = SaveAndLoad(makeGeode("one", set).get());
                ASSERT_TRUE(root);
                EXPECT_FALSE(m_loader.IsIncomplete());
                const sglGeoSet& loaded = FirstSet(*root);
                const std::string name = "kind " + std::to_string(kind) + ", binding " +
                                         std::to_string(binding) + ", bits " + std::to_string(bits);
                EXPECT_EQ(loaded.getStatisticsKind(), kind) << name;
                EXPECT_EQ(loaded.getNormalBinding(), binding) << name;
                EXPECT_EQ(loaded.getColorBinding(), 3 - binding) << name;
                const auto* data = dynamic_cast<const CLitUserDataGeoset*>(loaded.getUserData());
                // The set records how far its positions were rounded, and 32 bits count as not
                // rounded. Missing user data reads as not rounded too, so it is accepted for 32
                // bits and fails for 8 and 16.
                EXPECT_EQ(data && data->m_fRoundedTo > 0, bits < 32) << name;
                const std::vector<Corner> expected = cornersOf(*set), corners = cornersOf(loaded);
                ASSERT_EQ(corners.size(), expected.size()) << name;
                // Half a step of the geode's box, which is at most 4 wide.
                const double step = (bits == 8 ? 4 / 510.0 : bits == 16 ? 4 / 131070.0 : 0) + 1e-6;
                for (std::size_t i = 0; i < corners.size(); ++i) {
                    const Corner &a = corners[i], &b = expected[i];
                    EXPECT_TRUE(a.position.equals(b.position, step)) << name;
                    EXPECT_TRUE(a.normal.equals(b.normal, bits == 8 ? 0.01 : 1e-4)) << name;
                    EXPECT_LT((a.color - b.color).length(), 0.005) << name;
                    EXPECT_EQ(a.texCoord0, b.texCoord0) << name;
                    EXPECT_EQ(a.texCoord2, b.texCoord2) << name;
                }
            }
}

// Cracks would show between sets whose common vertices went different ways.
TEST_F(LitVRKLoaderTest, keeps_shared_vertices_together) {
    Points left = makePoints(40), right(left.begin() + 20, left.end());
    // The far point stretches the box of the second set well beyond that of the first. If each set
    // were rounded within its own box, the twenty common points would land on different grids.
    right.push_back({1000, 1000, 1000});
    const auto geode = makeGeode("one", nullptr);
    for (const Points& points : {left, right}) {
        const auto set = sglMake<sglPointSet>();
        set->setNumPrimitives(unsigned(points.size()));
        set->setVertices(hold(points));
        geode->addGeometry(set.get());
    }
    const auto root = SaveAndLoad(geode.get());
    ASSERT_TRUE(root);
    const auto& loaded = dynamic_cast<sglGeode&>(*root->getChild(0));
    const auto& first = dynamic_cast<sglGeoSet&>(*loaded.getGeometry(0)).getVertices();
    const auto& second = dynamic_cast<sglGeoSet&>(*loaded.getGeometry(1)).getVertices();
    // Point i + 20 of the first set and point i of the second were the same before saving. They
    // are compared exactly, because even the smallest difference would be a crack.
    for (std::size_t i = 0; i < 20; ++i)
        EXPECT_EQ(first.getPoint<float>(i + 20), second.getPoint<float>(i));
}

TEST_F(LitVRKLoaderTest, keeps_looks_and_data) {
    const auto material = sglMake<sglMaterial>();
    // Front and back get different values, so that a mix-up of the faces shows when both are
    // compared below.
    material->setDiffuse(0.1f, 0.2f, 0.3f, GL_FRONT);
    material->setAlpha(0.5f, GL_BACK);
    material->setSpecular(1, 1, 1, GL_FRONT);
    material->setShininess(77, GL_BACK);
    material->setColorMaterial(GL_FRONT, GL_DIFFUSE);
    material->lineColor = {0.5f, 0.25f, 0, 1};
    material->lineWidth = 3;
    // A reference into the material, so the comparisons at the end read what was really saved.
    auto& layer = material->textureLayers[0];
    // The umlaut here, like the Ø in the geode's name below, checks that characters outside ASCII
    // come back.
    layer.name = "maps/Holz ä.bmp";
    layer.mapping = 1;
    layer.wrap = 1;
    layer.transparent = true;
    layer.matrix = sglMatrixf::translation({1, 2, 3});

    const auto set = makeSet(SGL_KIND_INDEXED_TRIANGLES, 3, 0);
    // Lighting is switched off explicitly: a state that is off has to be stored as well, not just
    // left out.
    set->setStatelets(0, {material, sglMake<sglLighting>(false), sglMake<sglTransparency>(true),
                          sglMake<sglCullMode>(sglCullMode::eFRONT), sglMake<sglFrontFace>(GL_CW),
                          sglMake<sglLineWidth>(2.5f), sglMake<sglLineStipple>(0x0F0F, 4)});
    const auto levels = sglMake<CLitUserDataGeoset>();
    levels->m_iLevelOfDetail = 2;
    levels->m_iTriangleCount = 99;
    set->setUserData(levels);
    const auto geode = makeGeode("Bolzen Ø8", set);
    // The node's own name and the name in its user data are two things, and both must come back
    // unchanged.
    geode->setName("node");
    auto& data = static_cast<CLitUserData&>(*geode->getUserData());
    data.m_nLayer = 7;
    data.m_strLayerName = "Layer";
    data.m_strDescription = "Ein Bolzen";
    data.m_fArea = 1.5f;
    // Just one element of each array is set, so a value that comes back at another index is
    // noticed.
    data.m_nTriple[2] = 9;
    data.m_vectors[1] = {1, 2, 3};
    data.m_nKind = 3;
    data.m_nMerge = 0;

    m_loader.m_fileIdent = "0123456789abcdef";
    m_loader.m_record.m_bHasRights = true;
    m_loader.m_record.m_nRights = LIT_RIGHT_SAVE | LIT_RIGHT_BOM;
    m_loader.m_record.m_signature = {.m_bOn = true, .m_picturePath = "a.bmp", .m_text = "Yes#@No"};
    const auto root = SaveAndLoad(geode.get());
    ASSERT_TRUE(root);

    EXPECT_EQ(m_loader.GetFileIdent(), "0123456789abcdef");
    EXPECT_EQ(m_loader.m_record.m_nRights, LIT_RIGHT_SAVE | LIT_RIGHT_BOM);
    EXPECT_EQ(m_loader.m_record.m_signature.m_text, "Yes#@No");
    EXPECT_FALSE(m_loader.m_record.m_bSignatureModified);

    const sglNode& loadedGeode = *root->getChild(0);
    EXPECT_EQ(loadedGeode.getName(), "node");
    const CLitUserData& loadedData = DataOf(loadedGeode);
    EXPECT_EQ(loadedData.GetName(), "Bolzen Ø8");
    EXPECT_EQ(loadedData.m_nLayer, 7);
    EXPECT_EQ(loadedData.m_strLayerName, "Layer");
    EXPECT_EQ(loadedData.m_strDescription, "Ein Bolzen");
    EXPECT_EQ(loadedData.m_fArea, 1.5f);
    EXPECT_EQ(loadedData.m_nTriple[2], 9u);
    // The extra parentheses keep the preprocessor from taking the commas in the braces for further
    // macro arguments.
    EXPECT_EQ(loadedData.m_vectors[1], (sglVec3f{1, 2, 3}));
    EXPECT_EQ(loadedData.m_nKind, 3);
    EXPECT_EQ(loadedData.m_nMerge, 0);

    const sglGeoSet& loaded = FirstSet(*root);
    const auto& loadedLevels = dynamic_cast<const CLitUserDataGeoset&>(*loaded.getUserData());
    EXPECT_EQ(loadedLevels.m_iLevelOfDetail, 2);
    EXPECT_EQ(loadedLevels.m_iTriangleCount, 99);
    EXPECT_FALSE(FindStatelet<sglLighting>(loaded)->isOn());
    EXPECT_TRUE(FindStatelet<sglTransparency>(loaded)->isOn());
    EXPECT_EQ(FindStatelet<sglCullMode>(loaded)->getMode(), sglCullMode::eFRONT);
    EXPECT_EQ(FindStatelet<sglFrontFace>(loaded)->getWinding(), GLenum(GL_CW));
    EXPECT_EQ(FindStatelet<sglLineWidth>(loaded)->getWidth(), 2.5f);
    EXPECT_EQ(FindStatelet<sglLineStipple>(loaded)->getPattern(), 0x0F0F);
    EXPECT_EQ(FindStatelet<sglLineStipple>(loaded)->getFactor(), 4);

    const auto* loadedMaterial = FindStatelet<sglMaterial>(loaded);
    ASSERT_TRUE(loadedMaterial);
    for (const GLenum face : {GL_FRONT, GL_BACK}) {
        EXPECT_EQ(loadedMaterial->getDiffuse(face), material->getDiffuse(face));
        EXPECT_EQ(loadedMaterial->getSpecular(face), material->getSpecular(face));
        EXPECT_EQ(loadedMaterial->getShininess(face), material->getShininess(face));
    }
    EXPECT_EQ(loadedMaterial->getColorMaterialMode(), GLenum(GL_DIFFUSE));
    EXPECT_EQ(loadedMaterial->lineColor, material->lineColor);
    EXPECT_EQ(loadedMaterial->lineWidth, 3);
    ASSERT_EQ(loadedMaterial->getTextureCount(), 1);
    EXPECT_EQ(loadedMaterial->textureLayers[0].name, layer.name);
    EXPECT_EQ(loadedMaterial->textureLayers[0].wrap, 1);
    EXPECT_TRUE(loadedMaterial->textureLayers[0].transparent);
    EXPECT_EQ(loadedMaterial->textureLayers[0].matrix, layer.matrix);
}

TEST_F(LitVRKLoaderTest, keeps_the_tree) {
    const auto set = makeSet(SGL_KIND_TRIANGLES, 3, 0);
    // Two separate geodes with the same name and the same set, unlike the geode called shared,
    // which is one object hung in two places. The file has to keep this difference.
    const auto bolt = makeGeode("bolt", set), again = makeGeode("bolt", set);
    const auto shared = makeGeode("shared", set), own = makeGeode("-1", set);
    const auto hidden = makeGeode("hidden", set), elsewhere = makeGeode("elsewhere", set);
    static_cast<CLitUserData&>(*hidden->getUserData()).m_bPersistent = false;
    const auto plain = sglMake<sglGeode>();
    plain->addGeometry(set.get());

    const auto product = sglMake<sglGroup>(), empty = sglMake<sglGroup>();
    product->setName("product");
    const auto productData = sglMake<CLitUserData>();
    productData->m_strIdent = "P1";
    product->setUserData(productData);
    // Of these eight children four come back: the two placed bolts, shared and own. The one that
    // is not persistent, the one stored elsewhere, the geode without user data and the empty group
    // are dropped, so the indices below count the remaining four.
    product->addChild(place({1, 0, 0}, *bolt).get());
    product->addChild(place({2, 0, 0}, *again).get());
    product->addChild(shared.get());
    product->addChild(own.get());
    product->addChild(hidden.get());
    product->addChild(elsewhere.get());
    product->addChild(plain.get());
    product->addChild(empty.get());
    const auto scene = sglMake<sglGroup>();
    scene->addChild(product.get());
    scene->addChild(shared.get());

    m_loader.m_isStoredElsewhere = [&](const sglGeode& geode) { return &geode == elsewhere.get(); };
    const auto root = SaveAndLoad(scene.get());
    ASSERT_TRUE(root && root->getNumChildren() == 2);
    const auto& loaded = dynamic_cast<sglGroup&>(*root->getChild(0));
    EXPECT_EQ(loaded.getName(), "product");
    EXPECT_EQ(DataOf(loaded).GetName(), "P1");
    ASSERT_EQ(loaded.getNumChildren(), 4u);
    EXPECT_EQ(loaded.getChild(2), root->getChild(1)) << "one geode in two places";
    EXPECT_EQ(DataOf(*loaded.getChild(3)).GetName(), "-1");

    // Two parts that look the same are two geodes around the same arrays.
    std::vector<sglGeode*> geodes;
    CollectGeodes(*loaded.getChild(0), geodes);
    CollectGeodes(*loaded.getChild(1), geodes);
    ASSERT_EQ(geodes.size(), 2u);
    EXPECT_NE(geodes[0], geodes[1]);
    EXPECT_EQ(DataOf(*geodes[1]).GetName(), "bolt");
    // The sets differ as objects while their vertices share one holder, so the arrays are in
    // memory once for both bolts.
    EXPECT_NE(geodes[0]->getGeometry(0), geodes[1]->getGeometry(0));
    EXPECT_EQ(FirstSet(*geodes[0]).getVertices().getHolder(),
              FirstSet(*geodes[1]).getVertices().getHolder());
    // The fourth column of the matrix holds the translation, which is what tells the second bolt
    // from the first.
    EXPECT_EQ(dynamic_cast<sglTransform<float>&>(*loaded.getChild(1)).getMatrix().column(3),
              (sglVec3f{2, 0, 0}));

    // Loading by name gives the shared geode in both of its places. What was left out on request
    // must not make the file count as incomplete.
    const CLitVRKLoader::Identifiers wanted{"shared"};
    const auto part = Load(&wanted);
    ASSERT_TRUE(part);
    // The pointers collected so far belong to the first load and would be counted along with the
    // new ones.
    geodes.clear();
    CollectGeodes(*part, geodes);
    EXPECT_EQ(geodes.size(), 2u);
    EXPECT_FALSE(m_loader.IsIncomplete());
}

TEST_F(LitVRKLoaderTest, computes_the_normals_it_left_out) {
    for (const int kind : kinds) {
        const auto set = makeSet(kind, 3, 1);
        // The set has normals, but they are not written, so those found after loading were
        // computed. Their exact direction is left open; they need a binding and a length of one,
        // and the colours must keep their binding.
        m_loader.m_bWriteNormals = false;
        const auto root = SaveAndLoad(makeGeode("one", set).get());
        ASSERT_TRUE(root);
        const sglGeoSet& loaded = FirstSet(*root);
        EXPECT_NE(loaded.getNormalBinding(), 0) << kind;
        for (const Corner& corner : cornersOf(loaded))
            EXPECT_NEAR(corner.normal.length(), 1, 1e-3) << kind;
        EXPECT_EQ(loaded.getColorBinding(), 1);
    }
}

TEST_F(LitVRKLoaderTest, joins_vertices_at_reduced_accuracy) {
    // Two triangles whose corners lie a hundredth apart, in parts that lie a tenth off.
    const auto makePart = [](const std::string& ident, float gap) {
        const auto set = sglMake<sglTriangleSet>();
        set->setNumPrimitives(1);
        set->setVertices(hold(Points{{gap, 0, 0}, {10, 0, 0}, {10, 10, 0}}));
        // The triangle lies flat in the plane z = 0, so its true normal would be 0, 0, 1. This one
        // is tilted on purpose, to tell a normal that was kept from one computed anew.
        set->setNormals(SGL_OVERALL, hold(Points{{0, 0.6f, 0.8f}}));
        return makeGeode(ident, set);
    };
    const auto scene = sglMake<sglGroup>();
    scene->addChild(makePart("a", 0).get());
    // The corner at -0.09 is moved by 0.1 and lies at 0.01 in the scene, next to the corner at 0
    // of the first part. Both are well within the accuracy of 0.5.
    scene->addChild(place({0.1f, 0, 0}, *makePart("b", -0.09f)).get());
    m_loader.m_bReduceAccuracy = true;
    m_loader.m_dAccuracy = 0.5;
    m_loader.m_eQuantisation = CLitVRKLoader::LIT_QUANTISE_FLOAT;
    m_loader.m_lengthUnit = CLitUnit(CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_MILLIMETER, 2,
                                     '.', 0, CLitUnit::LIT_UNIT_MILLIMETER);
    const auto root = SaveAndLoad(scene.get());
    ASSERT_TRUE(root);
    const sglVec3f a = cornersOf(FirstSet(*root->getChild(0)))[0].position;
    // Positions are relative to their part, so the offset of the second part is added before the
    // two corners are compared in the scene.
    const sglVec3f b = cornersOf(FirstSet(*root->getChild(1)))[0].position + sglVec3f{0.1f, 0, 0};
    // The corner was written at the origin, so another position proves that rounding took place
    // and the match below is not just the input.
    EXPECT_NE(a, (sglVec3f{}));
    EXPECT_TRUE(a.equals(b, 1e-4)) << a << b;
    // Made of rounded positions, they would show dents in flat faces.
    const sglVec3f normal = cornersOf(FirstSet(*root->getChild(0)))[0].normal;
    EXPECT_TRUE(normal.equals(sglVec3f{0, 0.6f, 0.8f}, 1e-3)) << normal;

    // Too fine for a grid, and too coarse for the parts.
    m_loader.m_lengthUnit.m_nRange = CLitUnit::LIT_UNIT_METER;
    for (const double step : {1e-9, 0.1}) {
        QStringList log;
        // The log lives for one pass only, so the loader gets its address anew before each save.
        // Both steps must leave messages there, while the shape is still saved close to the
        // original.
        m_loader.m_pSaveLog = &log;
        m_loader.m_dAccuracy = step;
        const auto kept = SaveAndLoad(scene.get());
        ASSERT_TRUE(kept);
        EXPECT_EQ(log.size(), 3) << step;
        EXPECT_TRUE(
            cornersOf(FirstSet(*kept->getChild(0)))[2].position.equals(sglVec3f{10, 10, 0}, 0.2));
    }
}

TEST_F(LitVRKLoaderTest, an_accuracy_that_is_refused_becomes_a_tenth_of_a_millimetre) {
    m_loader.m_bReduceAccuracy = true;
    // The second value is the length of a millimetre in the units of the scene: 1 for millimetres,
    // 0.001 for metres. With it the part measures 100 mm in both passes, as 100 or as 0.1.
    for (const auto& [unit, millimetre] :
         {std::pair{CLitUnit::LIT_UNIT_MILLIMETER, 1.0f}, {CLitUnit::LIT_UNIT_METER, 0.001f}}) {
        const float size = 100 * millimetre;
        const auto set = sglMake<sglTriangleSet>();
        set->setNumPrimitives(1);
        set->setVertices(hold(Points{{0, 0, 0}, {size, 0, 0}, {size, size, 0}}));
        set->setNormals(SGL_OVERALL, hold(Points{{0, 0, 1}}));
        const auto scene = sglMake<sglGroup>();
        scene->addChild(makeGeode("a", set).get());
        m_loader.m_lengthUnit =
            CLitUnit(CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_CENTIMETER, 2, '.', 0, unit);
        // Given in centimetres, so 5 means 50 mm on a part of 100 mm and is refused. The save
        // writes the accuracy it used back into this member, which is why each pass sets it again.
        m_loader.m_dAccuracy = 5;
        QStringList log;
        m_loader.m_pSaveLog = &log;
        const auto root = SaveAndLoad(scene.get());
        ASSERT_TRUE(root);
        EXPECT_EQ(log.size(), 3);
        // A tenth of a millimetre, expressed in the centimetres of the length unit, is 0.01,
        // whichever unit the scene has.
        EXPECT_NEAR(m_loader.m_dAccuracy, 0.01, 1e-6);
        const sglVec3f corner = cornersOf(FirstSet(*root->getChild(0)))[2].position;
        EXPECT_TRUE(corner.equals(sglVec3f{size, size, 0}, 0.2 * millimetre)) << corner;
    }
}

TEST_F(LitVRKLoaderTest, reduced_accuracy_leaves_something_of_the_smallest_parts) {
    const auto scene = sglMake<sglGroup>();
    // The smallest part is ten times smaller than the accuracy of 1 set below. On a grid of whole
    // millimetres all its corners would fall onto one point and the triangle would vanish.
    for (const float size : {0.1f, 10.0f, 200.0f}) {
        const auto set = sglMake<sglTriangleSet>();
        set->setNumPrimitives(1);
        set->setVertices(hold(Points{{0, 0, 0}, {size, 0, 0}, {size, size, 0}}));
        set->setNormals(SGL_OVERALL, hold(Points{{0, 0, 1}}));
        scene->addChild(makeGeode(std::to_string(size), set).get());
    }
    m_loader.m_bReduceAccuracy = true;
    m_loader.m_dAccuracy = 1;
    m_loader.m_lengthUnit = CLitUnit(CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_MILLIMETER, 2,
                                     '.', 0, CLitUnit::LIT_UNIT_MILLIMETER);
    QStringList log;
    m_loader.m_pSaveLog = &log;
    const auto root = SaveAndLoad(scene.get());
    ASSERT_TRUE(root);
    // An empty log tells that the accuracy was accepted, unlike in the tests above where it was
    // refused.
    EXPECT_EQ(log, QStringList());
    // The first child is the part of size 0.1. A corner that had collapsed to the origin would be
    // off by 0.1 in x and y, ten times the tolerance.
    const auto corners = cornersOf(FirstSet(*root->getChild(0)));
    EXPECT_TRUE(corners[2].position.equals(sglVec3f{0.1f, 0.1f, 0}, 0.01)) << corners[2].position;
}

TEST_F(LitVRKLoaderTest, replaces_files_as_a_whole) {
    const auto geode = makeGeode("one", makeSet(SGL_KIND_TRIANGLES, 3, 0));
    ASSERT_TRUE(SaveAndLoad(geode.get()));
    const QByteArray former = Read();
    // The folder does not exist, so the save has to report failure, as does loading a path where
    // there is no file.
    EXPECT_FALSE(m_loader.Save({}, m_folder.filePath("none/part.vrkGeom"), geode.get()));
    EXPECT_FALSE(m_loader.Load(m_folder.filePath("none")));
    ASSERT_TRUE(m_loader.Save({}, m_path, geode.get()));
    // Saving the same scene again gives the same bytes, so nothing that changes from one save to
    // the next may get into the file.
    EXPECT_EQ(Read(), former);
    // Hidden files are counted too, so that a temporary file left behind by either save is found.
    EXPECT_EQ(QDir(m_folder.path()).entryList(QDir::Files | QDir::Hidden).size(), 1);
}

TEST_F(LitVRKLoaderTest, keeps_the_old_file_when_the_disk_is_full) {
    ASSERT_TRUE(SaveAndLoad(makeGeode("one", makeSet(SGL_KIND_TRIANGLES, 3, 0)).get()));
    const QByteArray former = Read();

    // A fixed seed gives the same points in each run. Random values hardly compress, so 30,000
    // points stay far larger than what the small disk takes.
    std::mt19937 random(1);
    Points points(30'000);
    for (sglVec3f& point : points)
        point = {float(random()), float(random()), float(random())};
    const auto large = sglMake<sglPointSet>();
    large->setNumPrimitives(unsigned(points.size()));
    large->setVertices(hold(points));
    {
        // The small disk exists for this one save; it is gone before the checks read the former
        // file and count what is in the folder.
        const SmallDisk disk(50'000);
        EXPECT_FALSE(m_loader.Save({}, m_path, makeGeode("one", large).get()));
    }
    EXPECT_EQ(Read(), former);
    EXPECT_EQ(QDir(m_folder.path()).entryList(QDir::Files | QDir::Hidden).size(), 1);
}

TEST_F(LitVRKLoaderTest, reads_what_a_damaged_file_holds_complete) {
    // Enough for several members.
    const auto scene = sglMake<sglGroup>();
    std::mt19937 random(1);
    // Each part has 3000 triangles of its own random corners, so the parts cannot share arrays and
    // the data spread over the length of the file.
    const int parts = 40;
    for (int part = 0; part < parts; ++part) {
        Points points(9000);
        for (sglVec3f& point : points)
            point = {float(random() % 1000), float(random() % 1000), float(random() % 1000)};
        const auto set = sglMake<sglTriangleSet>();
        set->setNumPrimitives(3000);
        set->setVertices(hold(points));
        scene->addChild(makeGeode(std::to_string(part), set).get());
    }
    ASSERT_TRUE(SaveAndLoad(scene.get()));
    EXPECT_FALSE(m_loader.IsIncomplete());
    const QByteArray whole = Read();
    // Loads the current file and counts its geodes. A load that fails gives 0, the same as an
    // empty scene.
    const auto countGeodes = [&] {
        const auto root = Load();
        std::vector<sglGeode*> geodes;
        if (root) CollectGeodes(*root, geodes);
        return int(geodes.size());
    };

    // With a quarter cut off, more than 20 of the 40 parts must still come back, but not all of
    // them, and the loader has to say that something is missing.
    Write(whole.left(whole.size() * 3 / 4));
    const int left = countGeodes();
    EXPECT_TRUE(left > parts / 2 && left < parts) << left;
    EXPECT_TRUE(m_loader.IsIncomplete());

    // Any program may have packed the stream anew: one member, or members that end anywhere.
    LitWorkers workers;
    std::vector<std::uint8_t> stream;
    // Puts the complete file back before the inflater opens it, since the shortened one is still
    // on the disk.
    Write(whole);
    LitInflater all(m_path, workers);
    while (const auto block = all.Next())
        stream.insert(stream.end(), block->data.get(), block->data.get() + block->size);
    // The first size packs the stream as one member. The second cuts it without regard to its
    // content: 1,500,000 bytes, for example, would give two pieces of 700,001 and a last one of
    // 99,998.
    for (const std::size_t piece : {stream.size(), std::size_t(700'001)})
        for (const bool tellsLength : {true, false}) {
            QByteArray packed;
            for (std::size_t at = 0; at < stream.size(); at += piece) {
                auto member =
                    DeflateMember(stream.data() + at, std::min(piece, stream.size() - at), 1);
                // Overwrites one byte near the start of the member in half of the runs. The parts
                // must come back completely either way, and the file must not count as incomplete.
                if (!tellsLength) member[12] = 'X';
                packed.append(reinterpret_cast<const char*>(member.data()),
                              qsizetype(member.size()));
            }
            Write(packed);
            EXPECT_EQ(countGeodes(), parts) << piece << tellsLength;
            EXPECT_FALSE(m_loader.IsIncomplete());
        }

    // Two files that hold no geometry: plain text that was never packed, and a text that unpacks
    // well but is something else. Both have to end without geodes rather than with an exception.
    Write("no geometry");
    EXPECT_EQ(countGeodes(), 0);
    const auto other =
        DeflateMember(reinterpret_cast<const std::uint8_t*>("another kind of file...."), 24, 9);
    Write(QByteArray(reinterpret_cast<const char*>(other.data()), qsizetype(other.size())));
    EXPECT_EQ(countGeodes(), 0);
}
