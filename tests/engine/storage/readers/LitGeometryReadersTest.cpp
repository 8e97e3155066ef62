/*
 * Checks that geometry files keep their shapes, names and real size when they are opened, merged
 * into a document, inserted as a product or loaded late, and that lists of models report what they
 * lack. Most tests save a small document, whose geometry goes into a .vrkGeom file beside the
 * .vrkXml, then read one of the two back into another document. Some change preferences shared by
 * the whole process and set them back afterwards.
 */
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "sgl/base/LitUserData.h"
#include "tests/engine/storage/DocumentFixture.h"

#include <QTemporaryDir>

namespace {

/// Writes a document with a hidden part, which is the first in its geometry file.
void WriteHiddenPart(const QString& path, float height) {
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    const auto part =
        AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), "part", "Part", height);
    // Giving the geometry the same ident in every file makes files collide on purpose. The cast to
    // a reference throws if the user data is of another type.
    dynamic_cast<CLitUserData&>(*part->GetGeometryGeode()->getUserData()).m_strIdent = "1";
    TakeInEverything(*core);
    part->SetVisibilityState(LIT_INVISIBLE, true);
    // A failed ASSERT leaves only this helper. The calling test goes on and fails later for want
    // of the file.
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, path, {}));
}

TEST(LitGeometryReadersTest, a_part_that_comes_late_has_its_own_shape_though_files_number_alike) {
    const QTemporaryDir folder;
    WriteHiddenPart(folder.filePath("pump.vrkXml"), 3);
    WriteHiddenPart(folder.filePath("motor.vrkXml"), 5);
    // Only pump is opened with this preference on, so its hidden part arrives without a shape. It
    // is off again before motor is opened.
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(true);
    const LitRef<CLitVornic> core = OpenDocument(folder.filePath("pump.vrkXml"));
    CLitVornicPreferences::GetInstance().SetLoadVisibleActorsOnly(false);
    core->GetIOManager()->OpenModel(folder.filePath("motor.vrkGeom"));
    core->GetSceneManager()->UpdateScene();

    CLitAssyNode* const node = core->GetSceneManager()->FindNodeByPath("part");
    // Without this check the test could pass although the shape had been there from the start.
    ASSERT_TRUE(node && node->AsActor()->GetDrawables().empty());
    core->GetLoadOnDemandManager()->LoadForActors({node->AsActor()});
    // Both files call their geometry "1". A search by that ident alone could bring the shape of
    // motor, whose height is 5, instead of 3.
    EXPECT_EQ(node->AsActor()->GetBound().max.z, 3);
}

TEST(LitGeometryReadersTest, a_file_that_is_merged_twice_has_names_of_its_own_each_time) {
    const QTemporaryDir folder;
    WriteHiddenPart(folder.filePath("bolt.vrkXml"), 3);
    const LitRef<CLitVornic> core = MakeDocument();
    for (int i = 0; i < 3; ++i) {
        core->GetIOManager()->OpenModel(folder.filePath("bolt.vrkGeom"));
        core->GetSceneManager()->UpdateScene();
    }
    // A set keeps equal names once, so two parts that share a name would leave fewer than three.
    std::set<QString> names;
    for (const CLitAssyNode& node : core->GetSceneManager()->GetAssyRoot()->GetChildren())
        names.insert(node.GetIdent());
    EXPECT_EQ(names.size(), 3u);
}

TEST(LitGeometryReadersTest, a_geometry_file_in_a_document_has_the_same_names_each_time) {
    const QTemporaryDir folder;
    const QString title = "a bolt with a rather long name";
    WriteHiddenPart(folder.filePath(title + ".vrkXml"), 3);
    // The working copy is shared, so the usual type is remembered here and set again after the
    // loop.
    CLitVornicPreferences& defaults = CLitVornicPreferences::GetWorkingCopy();
    const std::uint32_t usual = defaults.GetIOIdentifierType();
    for (const std::uint32_t type : {0, 1, 2}) {
        defaults.SetIOIdentifierType(type);
        const LitRef<CLitVornic> core = MakeDocument();
        core->GetSceneManager()->CreateScene();
        // This reaches only core. The document opened at the end of the round has just the default
        // set above, so both need the same type for their names to agree.
        core->GetIOManager()->SetIOIdentifierType(type);
        const auto listNames = [](const CLitVornic& document) {
            std::vector<CLitAssyNode*> nodes;
            document.GetSceneManager()->GetAssyRoot()->CollectNodes(nodes);
            std::set<QString> names;
            // The names are copied into the set, so they outlive the document opened only for the
            // comparison.
            for (const CLitAssyNode* node : nodes)
                names.insert(node->GetIdent());
            return names;
        };
        ASSERT_TRUE(core->GetSceneManager()->InsertProduct(folder.filePath(title + ".vrkGeom"),
                                                           core->GetSceneManager()->GetAssyRoot(),
                                                           "bolt", true));
        const QString path = folder.filePath("whole.vrkXml");
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, path, {}));
        EXPECT_EQ(listNames(*OpenDocument(path)), listNames(*core)) << type;
    }
    defaults.SetIOIdentifierType(usual);
}

TEST(LitGeometryReadersTest, geometry_keeps_its_real_size_whatever_the_unit) {
    const QTemporaryDir folder;
    const auto makeDocument = [](CLitUnit::LengthRange unit, float height) {
        const LitRef<CLitVornic> core = MakeDocument();
        core->GetSceneManager()->CreateScene();
        CLitUnit length = core->GetUnitManager()->GetLengthUnit();
        // The unit is changed on a copy and has to be handed back. That comes before the part is
        // added, so its height counts in the new unit.
        length.SetRangeLitToSI(unit);
        core->GetUnitManager()->SetLengthUnit(length);
        AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), "part", "Part", height);
        TakeInEverything(*core);
        return core;
    };
    const auto findTop = [](CLitVornic& core) {
        core.GetSceneManager()->GetSceneRoot();
        const float top = core.GetSceneManager()->GetAssyRoot()->GetWorldBound().max.z;
        // The value is formatted in the document's own unit, so documents with different units can
        // be compared as text.
        return core.GetUnitManager()->GetLengthUnit().FormatValue(top, true).toStdString();
    };
    ASSERT_TRUE(makeDocument(CLitUnit::LIT_UNIT_INCH, 3)
                    ->GetIOManager()
                    ->SaveByExtension({}, folder.filePath("hall.vrkXml"), {}));
    const QString geometry = folder.filePath("hall.vrkGeom");
    // 3 inches are 3 * 25.4 = 76.2 mm. Had the bare number been kept, the unit of the file would
    // be lost.
    EXPECT_EQ(findTop(*OpenDocument(geometry)), "76.20 mm");

    for (const bool isMerged : {true, false}) {
        // The document's own part is 0.01 m, or 10 mm, high and stays below the 76.2 mm of the
        // hall, so the top is that of the added geometry. Taken over unconverted, the 3 would mean
        // 3 m here.
        const LitRef<CLitVornic> core = makeDocument(CLitUnit::LIT_UNIT_METER, 0.01f);
        if (isMerged) {
            core->GetIOManager()->OpenModel(geometry);
            core->GetSceneManager()->UpdateScene();
        } else {
            ASSERT_TRUE(core->GetSceneManager()->InsertProduct(
                geometry, core->GetSceneManager()->GetAssyRoot(), "hall", true));
        }
        EXPECT_EQ(findTop(*core), "76.20 mm") << isMerged;
        const QString whole = folder.filePath("whole.vrkXml");
        // Saving and opening again shows that the conversion is neither lost nor applied a second
        // time.
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, whole, {}));
        EXPECT_EQ(findTop(*OpenDocument(whole)), "76.20 mm") << isMerged;
    }
}

TEST(LitGeometryReadersTest, a_list_of_models_tells_which_of_them_it_lacks) {
    const QTemporaryDir folder;
    const auto write = [&folder](const QString& name, const QByteArray& text) {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(text);
    };
    const QByteArray model = "0 0 0  0 0 0  1 0 0  1 1 1  20 1  1 1 1  3 1  "
                             "0 0 0  1 0 0  0 1 0  3  0 1 2";
    write("a.xan", model);
    // The first 40 characters end before "3 1", so all the coordinates are missing.
    write("cut.xan", model.left(40));
    write("Gehäuse.xan", model);
    // A list starts with the number of its names. This one announces two and holds one, so it is
    // damaged itself when another list names it.
    write("short.cmb", R"(2 "a.xan")");
    // Each case pairs the text of a list with what the errors must mention, or nullptr if there
    // must be none. The last two spell the same file name in UTF-8 and in Latin-1, and both must
    // find it.
    const struct {
        QByteArray list;
        const char* missing;
    } cases[] = {{R"(2 "a.xan" "none.xan")", "none.xan"},
                 {R"(2 "a.xan" "cut.xan")", "cut.xan"},
                 {R"(2 "none.xan" "cut.xan")", "none.xan cut.xan"},
                 // The end is missing.
                 {R"(3 "a.xan" "cut.xan")", "list.cmb\" is damaged"},
                 {R"(3 "a.xan" "a.xa)", "list.cmb\" is damaged"},
                 {R"(2 "a.xan" "short.cmb")", "short.cmb"},
                 // A list may name itself, which adds nothing.
                 {R"(2 "a.xan" "list.cmb")", nullptr},
                 {"2 \"a.xan\" \"Gehäuse.xan\"", nullptr},
                 {"2 \"a.xan\" \"Geh\xE4use.xan\"", nullptr}};
    for (const auto& [list, missing] : cases) {
        write("list.cmb", list);
        const LitRef<CLitVornic> core = OpenDocument(folder.filePath("list.cmb"));
        const std::string errors = ErrorsOf(*core);
        // A document counts as incomplete only if something was loaded while something else was
        // missing. With none.xan and cut.xan alone nothing is loaded, so there are errors but no
        // incomplete document.
        EXPECT_EQ(core->GetIOManager()->IsIncomplete(), missing && list.contains("a.xan"))
            << list.toStdString();
        EXPECT_EQ(errors.empty(), !missing) << errors;
        // Searching for "" succeeds in any string, so cases without errors pass here and are
        // decided by the line before.
        EXPECT_NE(errors.find(missing ? missing : ""), std::string::npos) << errors;
    }
}

} // namespace
