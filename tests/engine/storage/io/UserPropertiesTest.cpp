/*
 * Checks that the text shown for a user property survives when two sources define the name Meta.X
 * with different types. The helpers write small documents into a temporary folder, each with its
 * own definition. A test then opens or links them and compares what ReadShown gets for a group.
 * The first two tests save and reopen the document and expect the same text again, so that a
 * conversion at loading or at saving would show. The third uses one document whose track and view
 * hold a text although the property is a number.
 */
#include "engine/animation/LitTrack.h"
#include "engine/document/core/LitPropertyText.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "tests/engine/storage/DocumentFixture.h"

#include <QFile>

namespace {

/// A document with a group of that name, for which it defines the user property "Meta.X".
void Write(const QString& path, const QString& group, const QString& definition,
           const QString& value) {
    // The definition lands inside the start tag of Meta, so it must bring the bracket that closes
    // this tag and may add child elements behind it. An empty value leaves Meta.X without
    // attributes. The one call of arg fills all three places in a single pass, so a percent sign
    // in an argument is not taken for another place.
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(QStringLiteral(R"(<DocumentVRK Version="6.11">
        <Server Type="PropertyDefinitions"><MetaProperties><Meta Name="Meta.X" %2</Meta>
        </MetaProperties></Server>
        <Server Type="CLitServerModifiable"><CLitAssyRoot Ident="-1"><CLitAssyGroup Ident="%1">
        <Neutral><Meta.X %3/></Neutral></CLitAssyGroup></CLitAssyRoot></Server></DocumentVRK>)")
                   .arg(group, definition, value)
                   .toUtf8());
}

/// The animation beside the document, which gives the group that value.
void WriteScenario(const QString& path, const QString& group, const QString& value) {
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(QStringLiteral(R"(<ScenarioVRK Version="6.11"><Server Type="CLitServerModifiable">
        <CLitAssyGroup NetGuid="%1"><Tracks><Track><Key Time="0"><Meta.X %2/></Key></Track></Tracks>
        </CLitAssyGroup></Server></ScenarioVRK>)")
                   .arg(group, value)
                   .toUtf8());
}

// The group is a path with dots, such as Own.Pump for a product linked below Own. The unit manager
// is needed for lengths, which are expected with their unit, as in 2.5 mm.
QString ReadShown(const CLitVornic& core, const QString& group) {
    return CLitPropertyManager::GetLinkedPropertyText(core.GetSceneManager()->FindNodeByPath(group),
                                                      "Meta.X", core.GetUnitManager());
}

// Closes the start tag of Meta before the entries, as Write expects of a definition.
QString MakeList(const QString& entries) {
    return R"(Type="enum"><Data><Entries>)" + entries + "</Entries></Data>";
}

} // namespace

TEST(UserPropertiesTest, products_that_mean_different_things_by_a_name_keep_their_values) {
    const QTemporaryDir folder;
    const QString text = R"(Type="string">)", number = R"(Type="float">)", whole = R"(Type="int">)",
                  length = R"(Type="float" Unit="Length">)", flag = R"(Type="bool">)",
                  day = R"(Type="date">)", color = R"(Type="color">)";
    const QString metals = MakeList(R"(<Entry ID="1" DefaultLabel="Steel"/>
                                       <Entry ID="2" DefaultLabel="Brass"/>)"),
                  plastics = MakeList(R"(<Entry ID="1" DefaultLabel="Nylon"/>
                                         <Entry ID="3" DefaultLabel="Steel"/>)");
    const QString someDay = R"(Year="2024" Month="5" Day="17" Hour="8" Min="0" Sec="0")";
    // Here is the type in the document opened first, there the type in the one added to it, which
    // also holds the value. A text such as 1.10 or 0815 would lose a digit if it were read as a
    // number, and M8 is no number, date or colour at all. For lists the label counts and not the
    // ID: 1 is Steel among the metals but Nylon among the plastics, and must still read Steel.
    const struct {
        QString here, there, value, shown;
    } cases[] = {
        {text, number, R"(Value="2.5")", "2.5"},
        {number, text, R"(Value="M8")", "M8"},
        {number, text, R"(Value="1.10")", "1.10"},
        {whole, text, R"(Value="3.0")", "3.0"},
        {whole, text, R"(Value="0815")", "0815"},
        {flag, text, R"(Value="M8")", "M8"},
        {day, text, R"(Value="M8")", "M8"},
        {color, text, R"(Value="M8")", "M8"},
        {metals, text, R"(Value="M8")", "M8"},
        {text, day, someDay, QLocale().toString(QDate(2024, 5, 17), QLocale::ShortFormat)},
        {text, length, R"(Value="2.5")", "2.5 mm"},
        {number, length, R"(Value="2.5")", "2.5 mm"},
        {text, metals, R"(Value="1")", "Steel"},
        {plastics, metals, R"(Value="1")", "Steel"},
        {plastics, metals, R"(Value="2")", "Brass"},
    };
    for (const auto& c : cases)
        for (const bool isAnimated : {false, true}) {
            SCOPED_TRACE((c.here + ' ' + c.there + ' ' + c.value).toStdString());
            Write(folder.filePath("own.vrkXml"), "Own", c.here, "");
            Write(folder.filePath("other.vrkXml"), "Other", c.there, c.value);
            // Written in both rounds, because the file of the round before would otherwise stay
            // beside the document. The track repeats the value that the group has at rest, so both
            // rounds expect the same text.
            WriteScenario(folder.filePath("other.vrkSce"), isAnimated ? "Other" : "", c.value);
            // Own comes first, so its definition of Meta.X is already in place when the other
            // document brings a different one.
            const LitRef<CLitVornic> core = OpenDocument(folder.filePath("own.vrkXml"));
            core->GetIOManager()->OpenModel(folder.filePath("other.vrkXml"));
            core->GetSceneManager()->UpdateScene();
            EXPECT_EQ(ReadShown(*core, "Other"), c.shown) << isAnimated;
            ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, folder.filePath("copy.vrk"), {}));
            EXPECT_EQ(ReadShown(*OpenDocument(folder.filePath("copy.vrk")), "Other"), c.shown)
                << isAnimated;
        }
}

// The parts come from a CAD program, which may write numbers in one version and texts in the next.
TEST(UserPropertiesTest, values_of_linked_products_read_as_they_were_written) {
    const QTemporaryDir folder;
    const QString text = R"(Type="string">)", number = R"(Type="double">)",
                  whole = R"(Type="int">)";
    // Which zeros go depends on the type in the linked product. Its text 1.10 keeps the last zero,
    // while its number 2.500000 reads 2.5 and 100000.000000 keeps the zeros before the point. The
    // type in the handbook must not matter: 2.5 stays 2.5 although whole numbers are defined
    // there.
    const struct {
        QString here, there, value, shown;
    } cases[] = {{number, text, R"(Value="1.10")", "1.10"},
                 {number, text, R"(Value="1.9")", "1.9"},
                 {whole, text, R"(Value="3.0")", "3.0"},
                 {text, number, R"(Value="4711.000000")", "4711"},
                 {text, number, R"(Value="2.500000")", "2.5"},
                 {text, number, R"(Value="100000.000000")", "100000"},
                 {whole, number, R"(Value="2.500000")", "2.5"},
                 {whole, number, R"(Value="3.000000")", "3"}};
    const QString handbook = folder.filePath("handbook.vrkXml");
    for (const auto& c : cases) {
        SCOPED_TRACE((c.here + ' ' + c.there + ' ' + c.value).toStdString());
        Write(folder.filePath("pump.vrkXml"), "Pump", c.there, c.value);
        // The group text closes the Ident attribute early and adds a second one, so that Own
        // becomes an instance of the pump, which is named relative to the handbook's folder.
        Write(handbook, R"(Own" IsInstanceOf="pump.vrkXml)", c.here, "");
        const LitRef<CLitVornic> core = OpenDocument(handbook);
        EXPECT_EQ(ReadShown(*core, "Own.Pump"), c.shown);
        // Saves over the file that was opened, so the next line reads the link and the definitions
        // as this save left them.
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, handbook, {}));
        EXPECT_EQ(ReadShown(*OpenDocument(handbook), "Own.Pump"), c.shown);
    }
}

TEST(UserPropertiesTest, views_and_animations_keep_what_an_earlier_definition_allowed) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("own.vrkXml");
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(R"(<DocumentVRK Version="6.11">
        <Server Type="PropertyDefinitions"><MetaProperties><Meta Name="Meta.X" Type="float"
        AnimAble="1"/></MetaProperties></Server>
        <Server Type="CLitServerModifiable"><CLitAssyRoot Ident="-1"><CLitAssyGroup Ident="Own">
        <Neutral><Meta.X Value="2.5"/></Neutral><Tracks><Track><Key Time="10"><Meta.X Value="3"/>
        </Key><Key Time="20"><Meta.X Value="M8"/></Key></Track></Tracks></CLitAssyGroup>
        </CLitAssyRoot></Server><Server Type="CLitList"><CLitView Ident="view" Name="View">
        <Configuration><CLitModifiable Ident="Own"><Meta.X Value="M8"/></CLitModifiable>
        </Configuration></CLitView></Server></DocumentVRK>)");
    // The file object lives until the end of the test, so without this the text could still be in
    // its buffer when the document is opened.
    file.close();
    const LitRef<CLitVornic> core = OpenDocument(path);
    CLitAssyNode* const group = core->GetSceneManager()->FindNodeByPath("Own");
    ASSERT_TRUE(group);
    CLitTrack* const track = group->GetTrack(IdOf(u"Meta.X"));
    ASSERT_TRUE(track);
    // The key at 10 fits the float definition and the one at 20 does not; both must stay in the
    // same track.
    EXPECT_EQ(GetPropertyDisplayText(track->GetValueAt(10).get(), nullptr), "3");
    EXPECT_EQ(GetPropertyDisplayText(track->GetValueAt(20).get(), nullptr), "M8");
    const CLitView* const view = core->GetViewportManager()->FindViewByReference("view");
    ASSERT_TRUE(view && view->GetPropertyMap().FindObjectSet(group));
    EXPECT_EQ(
        GetPropertyDisplayText(
            view->GetPropertyMap().FindObjectSet(group)->FindPropertyByName(u"Meta.X"), nullptr),
        "M8");
}
