/*
 * Saves two small scenes, keeps their files and the inflated streams in memory, and loads
 * thousands of spoilt variants of both. LoadStream packs a damaged stream anew, so that the damage
 * lies in the content and not in the packing, whereas Load takes a damaged file as it is. A load
 * may fail, but what does load is walked by Use, which reads the corners and wants finite
 * positions.
 */
#include "tests/engine/storage/GeometryFixture.h"

#include "engine/storage/geometryfile/LitInflater.h"
#include "engine/storage/package/LitVRKLoader.h"
#include "sgl/io/LitDBRoot.h"
#include "sgl/state/sglLineStipple.h"
#include "sgl/state/sglMaterial.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include <random>

using namespace geometryFixture;

namespace {

using Bytes = std::vector<std::uint8_t>;

/// A mesh of each kind; their bindings take turns.
sglRef<sglGroup> makeScene(int firstBinding) {
    auto scene = sglMake<sglGroup>();
    int number = firstBinding;
    for (const int kind : kinds) {
        // Gives 1, 2 and 3 in turn. The first kind gets 1 if firstBinding is 0 and 2 if it is 1,
        // so the two scenes pair kinds and bindings differently.
        const int binding = 1 + number % 3;
        const auto set = makeSet(kind, binding, binding, binding == 3);
        const auto material = sglMake<sglMaterial>();
        material->textureLayers[0].name = "a.bmp";
        material->textureLayers[0].mapping = 1;
        set->setStatelets(0, {material, sglMake<sglLineStipple>(1, 2)});
        const auto geode = makeGeode(std::to_string(number++), set);
        scene->addChild(place({1, 2, 3}, *geode).get());
    }
    return scene;
}

/// A file with everything that the format knows, small enough to damage it at every byte.
class LongDamagedGeometryTest : public testing::Test {
protected:
    void SetUp() override {
        CLitVRKLoader loader;
        loader.m_record.m_signature.m_bOn = true;
        for (const bool withNormals : {true, false}) {
            const auto scene = makeScene(withNormals ? 0 : 1);
            loader.m_bWriteNormals = withNormals;
            // Normals with floats in one file, no normals with 16 bits in the other, so that the
            // damage meets both ways of writing.
            loader.m_eQuantisation =
                withNormals ? CLitVRKLoader::LIT_QUANTISE_FLOAT : CLitVRKLoader::LIT_QUANTISE_16;
            ASSERT_TRUE(loader.Save({}, m_path, scene.get()));
            QFile file(m_path);
            ASSERT_TRUE(file.open(QIODevice::ReadOnly));
            m_files.push_back(file.readAll());
            LitWorkers workers;
            LitInflater inflater(m_path, workers);
            Bytes& stream = m_streams.emplace_back();
            while (const auto block = inflater.Next())
                stream.insert(stream.end(), block->data.get(), block->data.get() + block->size);
        }
    }

    void Load(const QByteArray& content) {
        {
            // The inner scope closes the file and so writes out its buffer before the loader opens
            // the same path.
            QFile file(m_path);
            ASSERT_TRUE(file.open(QIODevice::WriteOnly));
            file.write(content);
        }
        CLitVRKLoader loader;
        if (const auto loaded = loader.Load(m_path)) Use(*loaded->GetRoot());
    }
    void LoadStream(const Bytes& stream) {
        const Bytes member = DeflateMember(stream.data(), stream.size(), 1);
        Load({reinterpret_cast<const char*>(member.data()), qsizetype(member.size())});
    }

    /// Touches whatever OpenGL and the engine will read.
    void Use(sglNode& node) {
        node.getBound();
        if (auto* group = dynamic_cast<sglGroup*>(&node))
            for (std::size_t i = 0; i < group->getNumChildren(); ++i)
                Use(*group->getChild(i));
        if (auto* geode = dynamic_cast<sglGeode*>(&node))
            for (std::size_t i = 0; i < geode->getNumGeometries(); ++i)
                for (const Corner& corner :
                     cornersOf(dynamic_cast<sglGeoSet&>(*geode->getGeometry(i)))) {
                    for (int axis = 0; axis < 3; ++axis)
                        EXPECT_TRUE(std::isfinite(corner.position[axis]));
                    m_sum = m_sum + corner.normal.x + corner.color.x + corner.texCoord0.x;
                }
    }

    const QTemporaryDir m_folder;
    const QString m_path = m_folder.filePath("part.vrkGeom");
    std::vector<QByteArray> m_files;
    /// The same, inflated.
    std::vector<Bytes> m_streams;
    // Being volatile, it keeps the compiler from dropping the reads that Use sums up here.
    volatile float m_sum = 0;
};

} // namespace

TEST_F(LongDamagedGeometryTest, any_byte_may_differ) {
    // The fixed seed gives the same damage in each run, so a failure can be repeated.
    std::mt19937 random(7);
    for (const Bytes& stream : m_streams) {
        for (std::size_t at = 0; at < stream.size(); ++at) {
            Bytes damaged = stream;
            damaged[at] = at % 2 ? 0xFF : std::uint8_t(random());
            LoadStream(damaged);
        }
        for (int round = 0; round < 3000; ++round) {
            Bytes damaged = stream;
            for (int i = 0; i < 4; ++i) {
                // Numbers of four bytes: small ones, and those at the ends of their range.
                constexpr std::uint32_t values[] = {0, 1, 5, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF};
                const std::uint32_t value = values[random() % std::size(values)];
                // Picks a whole number of four bytes: with 10 bytes, 10 / 4 leaves two places, at
                // 0 and 4, so the copy ends at byte 8 at the latest.
                std::memcpy(damaged.data() + random() % (damaged.size() / 4) * 4, &value, 4);
            }
            LoadStream(damaged);
        }
    }
}

TEST_F(LongDamagedGeometryTest, any_end_may_lack) {
    // Steps of 7 take less time than trying each length and, as 7 and 4 share no factor, still cut
    // numbers of four bytes at each of their bytes.
    for (const Bytes& stream : m_streams)
        for (std::size_t size = 0; size < stream.size(); size += 7)
            LoadStream(Bytes(stream.begin(), stream.begin() + std::ptrdiff_t(size)));
    for (const QByteArray& file : m_files)
        for (qsizetype size = 0; size < file.size(); ++size)
            Load(file.left(size));
}

TEST_F(LongDamagedGeometryTest, the_packing_may_be_damaged) {
    std::mt19937 random(8);
    for (const QByteArray& file : m_files)
        for (qsizetype at = 0; at < file.size(); ++at) {
            QByteArray damaged = file;
            damaged[at] = char(random());
            Load(damaged);
        }
}
