/*
 * Saves the gear motor sample as a package and as XML, then opens 500 damaged copies, one after
 * the other. The damage is done to the bytes of the package, to the XML or geometry before they
 * are packed again, or to the names of the packed entries. A copy has to yield actors or report an
 * error, and opening it must leave the listing of the test folder unchanged. The draws come from
 * one seeded generator, so the order of calls decides which damage a copy gets.
 */
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/geometryfile/LitInflater.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "samples/sample/GearMotor.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/support/ScriptedPrompts.h"

#include <QDir>

#include <random>

namespace {

QByteArray ReadFile(const QString& path) {
    QFile file(path);
    EXPECT_TRUE(file.open(QFile::ReadOnly)) << path.toStdString();
    return file.readAll();
}

void WriteFile(const QString& path, const QByteArray& bytes) {
    QFile file(path);
    EXPECT_TRUE(file.open(QFile::WriteOnly)) << path.toStdString();
    file.write(bytes);
}

QByteArray Inflate(const QString& path) {
    LitWorkers workers;
    LitInflater inflater(path, workers);
    QByteArray bytes;
    while (const std::shared_ptr<LitBlock> block = inflater.Next())
        bytes.append(reinterpret_cast<const char*>(block->data.get()), qsizetype(block->size));
    return bytes;
}

// Compresses the bytes anew after they were damaged, so that inflating succeeds and the damage
// reaches the code that reads the geometry itself.
QByteArray Deflate(const QByteArray& bytes) {
    const std::vector<std::uint8_t> member = DeflateMember(
        reinterpret_cast<const std::uint8_t*>(bytes.data()), std::size_t(bytes.size()), 1);
    return {reinterpret_cast<const char*>(member.data()), qsizetype(member.size())};
}

/// Copies of the sample, each damaged in a way of its own.
class LongDamagedSampleTest : public testing::Test {
protected:
    void SetUp() override {
        const LitRef<CLitVornic> core = MakeDocument();
        core->GetSceneManager()->CreateScene();
        AnimateGearMotor(*core, BuildGearMotor(*core));
        core->GetSceneManager()->GetSceneRoot();
        for (const char* name : {"sample.vrk", "sample.vrkXml"})
            ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, At(name), {}));
        m_package = ReadFile(At("sample.vrk"));
        m_xml = ReadFile(At("sample.vrkXml"));
        m_geometry = Inflate(At("sample.vrkGeom"));
        ASSERT_GT(m_geometry.size(), 100'000);
    }

    QString At(const QString& name) const { return m_folder.filePath(name); }
    /// Beside the copies and above the folder that they are unpacked into.
    std::string ListFiles() const {
        return QDir(m_folder.path()).entryList(QDir::AllEntries).join(u' ').toStdString();
    }
    /// From 0 to one less than the count.
    qsizetype Pick(qsizetype count) {
        // Both ends of the distribution are inclusive, hence the minus one; the count must be at
        // least 1.
        return std::uniform_int_distribution<qsizetype>(0, count - 1)(m_random);
    }
    QByteArray Cut(const QByteArray& bytes) { return bytes.left(Pick(bytes.size())); }
    QByteArray ChangeBytes(QByteArray bytes) {
        for (qsizetype i = 1 + Pick(20); i > 0; --i)
            bytes[Pick(bytes.size())] = char(Pick(256));
        return bytes;
    }
    /// Numbers that counts, indices and sizes can't be.
    QByteArray ChangeNumbers(QByteArray bytes) {
        constexpr std::array<std::uint32_t, 6> NUMBERS{0,          1,          0x7fffffff,
                                                       0x80000000, 0xffffffff, 0x10000};
        // The start can be any byte, not just a multiple of four, and is at most size - 5, so the
        // four bytes stay inside.
        for (qsizetype i = 1 + Pick(5); i > 0; --i)
            std::memcpy(bytes.data() + Pick(bytes.size() - 4),
                        &NUMBERS[std::size_t(Pick(NUMBERS.size()))], 4);
        return bytes;
    }
    /// Swaps, repeats or takes out a piece; numbers become others.
    QByteArray ChangeXml(QByteArray bytes) {
        for (qsizetype i = 1 + Pick(5); i > 0; --i) {
            const qsizetype from = bytes.indexOf('<', Pick(bytes.size() - 1));
            const qsizetype to = bytes.indexOf('<', Pick(bytes.size() - 1));
            const qsizetype end = bytes.indexOf('>', from);
            if (from < 0 || to < 0 || end < 0) continue;
            // This is one tag from bracket to bracket, without its content or closing tag: a start
            // at 3 and an end at 6 give 4 bytes. Repeating or removing it can therefore break the
            // nesting.
            const QByteArray element = bytes.mid(from, end + 1 - from);
            switch (Pick(4)) {
            case 0:
                bytes.insert(to, element);
                break;
            case 1:
                bytes.remove(from, element.size());
                break;
            case 2:
                // A miss gives -1 + 2 = 1 and fails the test, while a hit gives 2 or more. The
                // attribute may belong to a later tag, as the search doesn't stop at the end of
                // this one.
                if (const qsizetype value = bytes.indexOf("=\"", from) + 2; value > 1)
                    bytes.replace(value, bytes.indexOf('"', value) - value,
                                  Pick(2) ? "-99999999999999999999" : "nan");
                break;
            default:
                if (const qsizetype value = bytes.indexOf("=\"", from) + 2; value > 1)
                    bytes.replace(value, bytes.indexOf('"', value) - value, "");
            }
        }
        return bytes;
    }
    QByteArray Pack(const QByteArray& xml, const QByteArray& geometry) {
        WriteFile(At("part.xml"), xml);
        WriteFile(At("part.geometry"), geometry);
        EXPECT_TRUE(CLitVRKWriter().Write(At("packed.vrk"), At("part.geometry"), At("part.xml"),
                                          {{"notes.txt", At("part.xml")}}));
        return ReadFile(At("packed.vrk"));
    }
    QByteArray MakeDamaged(int kind) {
        switch (kind) {
        // Kinds 0 and 1 hit the package itself; 2 to 5 damage the content and then pack it
        // properly, so that the damage is met behind an intact package.
        case 0:
            return ChangeBytes(m_package);
        case 1:
            return Cut(m_package);
        case 2:
            return Pack(ChangeXml(m_xml), Deflate(m_geometry));
        case 3:
            return Pack(ChangeBytes(m_xml), Deflate(m_geometry));
        case 4:
            return Pack(m_xml, Deflate(ChangeNumbers(m_geometry)));
        case 5:
            return Pack(m_xml, Deflate(Cut(m_geometry)));
        case 6:
            return Pack(Deflate(m_geometry), m_xml); // swapped
        default: {
            // Entries that would leave the folder: names of the same length.
            QByteArray package = Pack(m_xml, Deflate(m_geometry));
            const bool isXml = Pick(2);
            // Each occurrence of the name is replaced. The lengths match, 14 and 14 or 15 and 15,
            // so the other bytes keep their offsets.
            return isXml ? package.replace("product.vrkXml", "../../outs.xml")
                         : package.replace("product.vrkGeom", "/tmp/../out.geo");
        }
        }
    }

    QTemporaryDir m_folder;
    QByteArray m_package, m_xml, m_geometry;
    // The fixed seed makes the draws repeat; one Pick more or less changes the copies after it.
    std::mt19937 m_random{7};
};

} // namespace

TEST_F(LongDamagedSampleTest, opens_what_can_be_read) {
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    // The preferences are one instance for the whole process, so the former folder is put back at
    // the end; an ASSERT that returned from the loop would skip that.
    const QString former = preferences.GetPathFolderWork();
    // Seen from work/deep, ../../outs.xml lies directly in m_folder, where ListFiles would show
    // it.
    ASSERT_TRUE(QDir(m_folder.path()).mkpath("work/deep"));
    preferences.SetPathFolderWork(At("work/deep"));
    const QTemporaryDir target;
    constexpr int COPIES = 500;
    constexpr int KINDS = 8;
    int readable = 0;
    for (int i = 0; i < COPIES; ++i) {
        SCOPED_TRACE(i);
        WriteFile(At("damaged.vrk"), MakeDamaged(i % KINDS));
        // Taken after MakeDamaged and WriteFile, which add files of their own to m_folder.
        const std::string files = ListFiles();
        ScriptedPrompts user;
        const LitRef<CLitVornic> core = OpenDocument(At("damaged.vrk"));
        LitActorList parts;
        core->GetSceneManager()->GetAllActors(parts);
        // What could be read is usable: it can be saved.
        if (!parts.empty()) {
            ++readable;
            core->GetIOManager()->SaveByExtension({}, target.filePath("again.vrk"), {});
        } else {
            EXPECT_NE(ErrorsOf(*core), "");
        }
        EXPECT_EQ(ListFiles(), files);
    }
    preferences.SetPathFolderWork(former);
    // At least 251 of the 500 must yield actors, so a reader that turns everything down doesn't
    // pass.
    EXPECT_GT(readable, COPIES / 2);
}
