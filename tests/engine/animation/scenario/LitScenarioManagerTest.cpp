/*
 * Checks how animation scenarios, kept in files beside a document, become key tracks of its parts,
 * and how these come through saving, reopening, undo and loading parts later. The fixture builds a
 * small bike and writes it, together with a shared scenario, to a temporary folder. A test then
 * typically writes a scenario that has the shared one as its child, opens the bike with it, and
 * compares key frames or world places. Opening replaces the document, so references to nodes,
 * scenarios and commands of the former one must not be used afterwards.
 */
#include "engine/animation/scenario/LitScenarioManager.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/curves/LitActorCurvePolylinePath.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitKCmdChangeAssy.h"
#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdChangeTracks.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/selection/LitSelection.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitProjectSet.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "sgl/state/sglMaterial.h"
#include "tests/engine/animation/scenario/ScenarioFiles.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/support/ScriptedPrompts.h"

#include <QDir>
#include <QScopeGuard>

using namespace scenario;

namespace {

/// A bike with the parts Bike.Wheel.Rim, Bike.Spare.Wheel.Rim and Bike.FrontWheel.Rim.
class LitScenarioManagerTest : public testing::Test {
protected:
    // The heights 3, -3 and 7 tell the rims apart in the world. The shared rim.vrkSce moves x from
    // 0 to 10 within 50 frames and names its target just "Wheel.Rim". As the tail of a path this
    // fits Bike.Wheel.Rim and Bike.Spare.Wheel.Rim, but not Bike.FrontWheel.Rim, since names are
    // compared whole.
    void SetUp() override {
        m_core = MakeDocument();
        m_core->GetSceneManager()->CreateScene();
        CLitKAssyGroup& bike = AddGroup(*m_core->GetSceneManager()->GetAssyRoot(), "Bike", 0);
        AddWheel(bike, "Wheel", 3);
        AddWheel(AddGroup(bike, "Spare", 0), "Wheel", -3);
        AddWheel(bike, "FrontWheel", 7);
        TakeInEverything(*m_core);
        Save("bike.vrkXml");
        Write("rim.vrkSce", File({}, Moves("Wheel.Rim", {{0, 0}, {50, 10}})));
    }

    // The reference that is returned relies on the parent holding the group, as the local one ends
    // here.
    CLitKAssyGroup& AddGroup(CLitAssyGroup& parent, const char* name, float y) {
        const auto group = LitMake<CLitKAssyGroup>(m_core.get());
        group->SetName(name);
        parent.AddChild(group.get());
        CLitFrame frame;
        frame.SetOrigin({0, y, 0});
        group->SetLocalFrame(frame);
        // The place at rest, to which a node returns once no track moves it.
        group->AddNeutralProperty(IdOf(u"Actor.Location"));
        return *group;
    }
    void AddWheel(CLitAssyGroup& parent, const char* name, float y) {
        AddPart(*m_core, AddGroup(parent, name, y), "Rim", "Rim", 0)
            ->AddNeutralProperty(IdOf(u"Actor.Location"));
    }

    QString At(const QString& name) const { return m_folder.filePath(name); }
    // Makes the folders in the name first, so that "sub/nested.vrkSce" needs no preparation. The
    // file is closed, and thereby written out, on return. A failed assertion leaves this helper
    // alone; the test goes on.
    void Write(const QString& name, const QByteArray& text) const {
        QDir().mkpath(QFileInfo(At(name)).path());
        QFile file(At(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(text);
    }
    // Gives an empty array when the file can't be opened. A check that something is absent
    // therefore needs another one that finds something in the same file.
    QByteArray Read(const char* name) const {
        QFile file(At(name));
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }
    void Save(const char* name) {
        ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, At(name), {}));
    }
    void Open(const char* name) { m_core = OpenDocument(At(name)); }
    // The scenario has the base name of the document, which is how opening bike.vrkXml finds it.
    // The bike itself is taken as it was saved last, so changes that a test wants in it must be
    // saved before.
    void OpenWith(const QByteArray& scenario) {
        Write("bike.vrkSce", scenario);
        Open("bike.vrkXml");
    }

    CLitScenarioManager& Manager() const { return *m_core->GetScenarioManager(); }
    // The path must exist, since the result is dereferenced unchecked. Where a node may be gone,
    // tests ask FindNodeByPath instead.
    CLitKAssyGroup& Node(const QString& path) const {
        return *m_core->GetSceneManager()->FindNodeByPath(path)->AsKGroup();
    }
    /// "0,50"
    template <class ByFrame>
    static QString ListFrames(const ByFrame& entries) {
        // Works for keys and markers alike, as both are kept by their time; the frames come in the
        // order of the container.
        QStringList frames;
        for (const auto& [time, entry] : entries)
            frames << QString::number(time);
        return frames.join(u',');
    }
    /// The frames of the keys of the three rims: "0,50|0,50|".
    std::string Keys() const {
        // A rim without a location track adds an empty entry, so there are two bars in any case:
        // "||" means that no rim moves, "|0,50|" that just the spare one does.
        QStringList rims;
        for (const char* rim : {"Bike.Wheel.Rim", "Bike.Spare.Wheel.Rim", "Bike.FrontWheel.Rim"}) {
            const CLitTrack* const track = Node(rim).GetTrack(IdOf(u"Actor.Location"));
            rims << (track ? ListFrames(track->GetKeyMap()->GetKeys()) : QString());
        }
        return rims.join(u'|').toStdString();
    }
    // Leaves the document at the given frame, on which later steps of a test may build. The z
    // coordinate isn't compared.
    void ExpectPlaceAt(float frame, const char* path, float x, float y) const {
        m_core->GetKeyframer()->SetTimePos(frame, nullptr, true);
        m_core->GetSceneManager()->GetSceneRoot(); // brings the places up to date
        const sglVec3f origin = Node(path).GetWorldFrame().GetOrigin();
        EXPECT_NEAR(origin.x, x, 1e-4) << path;
        EXPECT_NEAR(origin.y, y, 1e-4) << path;
    }

    // Declared first and so destroyed last: the document goes before the folder that its files lie
    // in.
    QTemporaryDir m_folder;
    ScriptedPrompts m_prompts;
    LitRef<CLitVornic> m_core;
};

} // namespace

TEST_F(LitScenarioManagerTest, AStretchedChildMovesEveryInstanceAlsoAfterASaveElsewhere) {
    // The 50 frames of the child are stretched over the 100 from 100 to 200. Frame 150 is half of
    // them, hence frame 25 of the child, where x is 5.
    OpenWith(File(Child(0, "rim.vrkSce", "TimeStart='100' TimeEnd='200'")));
    QDir(At({})).mkdir("copy");
    // A round checks the document that the round before has saved and opened; the first one checks
    // the bike as it was opened above.
    for (const char* next : {"bike.vrkXml", "copy/bike.vrkXml", "bike.vrk", "last.vrk"}) {
        SCOPED_TRACE(next);
        ExpectPlaceAt(150, "Bike.Wheel.Rim", 5, 3);
        ExpectPlaceAt(150, "Bike.Spare.Wheel.Rim", 5, -3);
        ExpectPlaceAt(150, "Bike.FrontWheel.Rim", 0, 7);
        Save(next);
        Open(next);
    }
    // The reference has to be rewritten for the folder of the copy, because rim.vrkSce stays where
    // it is. That the tracks aren't written there as well shows in the next check.
    EXPECT_TRUE(Read("copy/bike.vrkSce").contains("IsInstanceOf=\"../rim.vrkSce\""));
    EXPECT_FALSE(Read("copy/bike.vrkSce").contains("Wheel.Rim"));
    EXPECT_EQ(m_prompts.texts, QStringList());
}

TEST_F(LitScenarioManagerTest, PartsWhoseGeometryComesLaterPlayTheirScenariosFromTheirOwnLook) {
    // The look at rest is to come from this material: an alpha of 0.4 is 102 of 255, a green of
    // 0.8 is 204.
    const auto glass = sglMake<sglMaterial>();
    glass->setDiffuse(0, 0.8f, 0, GL_FRONT_AND_BACK);
    glass->setAlpha(0.4f, GL_FRONT_AND_BACK);
    Node("Bike.Wheel.Rim").AsActor()->GetDrawables().front()->setStatelets(0, {glass});
    // An invisible part is left without geometry when only visible ones are loaded, which the loop
    // below asserts before it looks at the keys.
    Node("Bike.Spare.Wheel.Rim").SetVisibilityState(LIT_INVISIBLE, true);
    Save("bike.vrkXml");
    const QByteArray fade = "<CLitActorMesh NetGuid='Bike.Wheel.Rim'><Tracks>"
                            "<Track><Key Time='5'><Actor.Alpha Value='255'/></Key></Track>"
                            "<Track><Key Time='5'><Actor.Color R='200' G='0' B='0'/></Key></Track>"
                            "</Tracks></CLitActorMesh>";
    Write("fade.vrkSce", File({}, fade));
    // The same fade once as a child in a file of its own and once among the tracks of the root, as
    // the two take different ways into the document.
    const QByteArray scenarios[] = {File(Child(0, "rim.vrkSce") + Child(1, "fade.vrkSce")),
                                    File(Child(0, "rim.vrkSce"), fade)};
    for (const QByteArray& scenario : scenarios) {
        // Has to be set before the document is opened, since the opening goes by it.
        CLitProjectSet::Pending() = LitMake<CLitProjectSet>();
        CLitProjectSet::Pending()->SetLoadVisibleActorsOnly(true);
        OpenWith(scenario);
        ASSERT_FALSE(Node("Bike.Spare.Wheel.Rim").AsActor()->GetGeode());
        EXPECT_EQ(Keys(), "0,50|0,50|");
        ExpectPlaceAt(50, "Bike.Wheel.Rim", 10, 3);

        CLitKAssyGroup& rim = Node("Bike.Wheel.Rim");
        // The check before has moved the time to 50, behind the single key at 5, so the part shows
        // the 255 of that key.
        EXPECT_EQ(rim.GetAlpha(), 255);
        // Without its tracks' values the part must show its material again. Had the values of the
        // keys been taken for those at rest, 255 and a green of 0 would remain.
        rim.ResetToNeutral(IdOf(u"Actor.Alpha"));
        rim.ResetToNeutral(IdOf(u"Actor.Color"));
        EXPECT_EQ(rim.GetAlpha(), 102);
        EXPECT_EQ(rim.GetOwnColor().m_nGreen, 204);

        // The rim without geometry has to keep its keys in this format too.
        Save("bike.vrk");
        Open("bike.vrk");
        EXPECT_EQ(Keys(), "0,50|0,50|");
    }
}

TEST_F(LitScenarioManagerTest, PartsThatFadeFromTheStartKeepTheirLookAtRest) {
    // Works on whatever document is open when it is called, so it has to be called again after
    // each opening.
    const auto addGlass = [this] {
        const auto glass = sglMake<sglMaterial>();
        glass->setDiffuse(0, 0.8f, 0, GL_FRONT_AND_BACK);
        glass->setAlpha(0.4f, GL_FRONT_AND_BACK);
        Node("Bike.Wheel.Rim").AsActor()->GetDrawables().front()->setStatelets(0, {glass});
    };
    const std::int32_t id = IdOf(u"Actor.Alpha");
    // Taken before any glass is added: the colour that the plain rim has from its geometry.
    const int plainGreen = Node("Bike.Wheel.Rim").GetOwnColor().m_nGreen;
    // What the document says at rest goes before the geometry, and that for alpha and colour
    // separately. In the last case the document gives a colour alone: green is its 20, while alpha
    // still comes from the glass, 0.4 * 255 = 102.
    const struct {
        bool isGlass;
        /// What the document says; its geometry tells where it says nothing.
        const char* rest;
        int expected, green;
    } cases[] = {{false, "", 255, plainGreen},
                 {false, "<Actor.Alpha Value='255'/>", 255, plainGreen},
                 {false, "<Actor.Alpha Value='90'/>", 90, plainGreen},
                 {true, "", 102, 204},
                 {true, "<Actor.Alpha Value='255'/>", 255, 204},
                 {true, "<Actor.Color R='10' G='20' B='30'/>", 102, 20}};
    for (const auto& [isGlass, rest, expected, green] : cases)
        for (const bool later : {false, true}) {
            SCOPED_TRACE(testing::Message() << isGlass << rest << later);
            // Begins with the plain bike again, as the round before has left its own fading one
            // open.
            Open("bike.vrkXml");
            if (isGlass) addGlass();
            Save("fading.vrkXml");
            QByteArray text = Read("fading.vrkXml");
            // This replaces every occurrence, so other nodes with a neutral element get the value
            // too; the checks look at one rim alone.
            text.replace("<Neutral>", QByteArray("<Neutral>") + rest);
            Write("fading.vrkXml", text);
            // Both tracks have a key at frame 0, so the part is already faded and red when it is
            // opened. Its look at rest can't be read off what it shows then.
            Write("fading.vrkSce",
                  File({}, "<CLitActorMesh NetGuid='Bike.Wheel.Rim'><Tracks><Track>"
                           "<Key Time='0'><Actor.Alpha Value='0'/></Key>"
                           "<Key Time='50'><Actor.Alpha Value='255'/></Key>"
                           "</Track><Track><Key Time='0'><Actor.Color R='200' G='0' B='0'/></Key>"
                           "</Track></Tracks></CLitActorMesh>"));
            for (const char* const name : {"fading.vrkXml", "fading.vrk", "again.vrk"}) {
                SCOPED_TRACE(name);
                CLitProjectSet::Pending() = LitMake<CLitProjectSet>();
                CLitProjectSet::Pending()->SetLoadVisibleActorsOnly(later);
                // The first file was written by hand above, and a save would replace it. The other
                // two are saved from the document of the round before, so that a value lost in one
                // format shows in the next.
                if (name != std::string_view("fading.vrkXml")) Save(name);
                Open(name);
                CLitKAssyGroup& rim = Node("Bike.Wheel.Rim");
                ASSERT_TRUE(rim.GetTrack(id));
                // The key at 0 is in effect, not the value at rest.
                EXPECT_EQ(rim.GetAlpha(), 0);
                rim.ResetToNeutral(id);
                EXPECT_EQ(rim.GetAlpha(), expected);
                rim.ResetToNeutral(IdOf(u"Actor.Color"));
                EXPECT_EQ(rim.GetOwnColor().m_nGreen, green);
            }
        }
}

// Here the tracks stand in the document itself, and its neutral element gives no colour beside
// them.
TEST_F(LitScenarioManagerTest, WithoutAColorAtRestPartsReturnToThatOfTheirGeometry) {
    const auto green = sglMake<sglMaterial>();
    green->setDiffuse(0, 0.8f, 0, GL_FRONT_AND_BACK);
    Node("Bike.Wheel.Rim").AsActor()->GetDrawables().front()->setStatelets(0, {green});
    Save("green.vrkXml");
    QByteArray text = Read("green.vrkXml");
    const QByteArray end = "</Neutral>";
    // The first mesh in the file is Bike.Wheel.Rim, because its wheel was added first. If the mesh
    // or the end tag is missing, the result is -1 and the assertion stops the test before the
    // insertion.
    const qsizetype place = text.indexOf(end, text.indexOf("<CLitActorMesh "));
    ASSERT_GE(place, 0);
    text.insert(place + end.size(),
                "<Tracks><Track><Key Time='0'><Actor.Color R='200' G='0' B='0'/></Key>"
                "<Key Time='9'><Actor.Color R='0' G='0' B='0'/></Key></Track></Tracks>");
    Write("green.vrkXml", text);
    Open("green.vrkXml");
    CLitKAssyGroup& rim = Node("Bike.Wheel.Rim");
    // Red comes from the key at 0; after the reset the green of the material is back, 0.8 * 255 =
    // 204.
    EXPECT_EQ(rim.GetOwnColor().m_nRed, 200);
    rim.ResetToNeutral(IdOf(u"Actor.Color"));
    EXPECT_EQ(rim.GetOwnColor().m_nGreen, 204);
}

TEST_F(LitScenarioManagerTest, ChildrenCombineByPriorityModeAndScope) {
    // No part has the path Front.Wheel.Rim, so this file animates something only if its names are
    // resolved less strictly. Of the two spellings tried below, ForceResolution='1' does that and
    // 'true' does not.
    Write("other.vrkSce", File({}, Moves("Front.Wheel.Rim", {{7, 1}})));
    // Shifted by 50, the keys of the nested child lie at 50 and 100. Its parent ends at 10 instead
    // of 100, which shrinks them to 5 and 10. The path is relative to the folder of the nested
    // file, not to that of the document.
    Write("sub/nested.vrkSce", File(Child(0, "../rim.vrkSce", "TimeStart='50'")));
    const auto rim = [](int priority, const char* attributes) {
        return Child(priority, "rim.vrkSce", attributes);
    };
    // Of two children for the same part the one with the higher priority number wins, whichever
    // comes first in the file: 5 beats 2 and gives "5,55". If the winner merges, the keys of both
    // are united: 50,100 and 0,50 give "0,50,100", with 50 just once. The operator may be written
    // in capitals or not. A shift by -20 would put the first key at -20, where it is dropped, and
    // 30 remains.
    const struct {
        // A child fits parts by the tail of their path, whereas the tracks of the root need the
        // full one: "Wheel.Rim" there moves nothing. The tracks of the root also replace those of
        // a child for the same part, even if the child merges.
        QByteArray scenario;
        // NetGuid limits a child to one assembly. Car.Boot.Spare isn't there, but its last name
        // still finds Bike.Spare. "Spa" finds nothing, since names are compared whole, and the
        // child then plays everywhere.
        const char* keys;
    } cases[] = {
        {File(rim(0, "TimeStart='100'")), "100,150|100,150|"},
        {File(rim(0, "TimeStart='-20'")), "30|30|"},
        {File(rim(5, "TimeStart='5'") + rim(2, "TimeStart='2'")), "5,55|5,55|"},
        {File(rim(5, "TimeStart='50' Operator='MERGE'") + rim(2, "")), "0,50,100|0,50,100|"},
        {File(rim(1, "TimeStart='1'") + rim(1, "TimeStart='2' Operator='merge'")),
         "1,2,51,52|1,2,51,52|"},
        {File("<Child Ident='b' IsInstanceOf='rim.vrkSce' NetGuid='Bike.Spare'/>"
              "<Child Ident='a' IsInstanceOf='rim.vrkSce' NetGuid='Bike.Wheel' TimeStart='5'/>"),
         "5,55|0,50|"},
        {File(rim(0, "Operator='merge'"), Moves("Bike.Wheel.Rim", {{9, 1}})), "9|0,50|"},
        {File({}, Moves("Wheel.Rim", {{9, 1}})), "||"},
        {File(rim(0, "NetGuid='Bike.Spare'")), "|0,50|"},
        {File(rim(0, "NetGuid='Car.Boot.Spare'")), "|0,50|"},
        {File(rim(0, "NetGuid='Spa'")), "0,50|0,50|"},
        {File(Child(0, "other.vrkSce", "ForceResolution='true'")), "||"},
        {File(Child(0, "other.vrkSce", "ForceResolution='1'")), "7|7|"},
        {File(Child(0, "sub/nested.vrkSce", "TimeEnd='10'")), "5,10|5,10|"}};
    // The keys must be the same in three ways of loading: with everything at once, with the
    // geometry loaded after the scenario, and after a save of what came together in that second
    // way.
    for (const auto& test : cases) {
        OpenWith(test.scenario);
        EXPECT_EQ(Keys(), test.keys) << test.scenario.constData();
        Save("bike.vrkXml");
        // The geometry comes later.
        CLitProjectSet::Pending() = LitMake<CLitProjectSet>();
        CLitProjectSet::Pending()->SetLoadScenario(true);
        Open("bike.vrkXml");
        m_core->GetLoadOnDemandManager()->LoadGroups({&Node("Bike")});
        EXPECT_EQ(Keys(), test.keys) << test.scenario.constData();
        Save("bike.vrkXml");
        Open("bike.vrkXml");
        EXPECT_EQ(Keys(), test.keys) << test.scenario.constData();
    }
}

TEST_F(LitScenarioManagerTest, WhatCannotBeReadIsToldOnceAndNotDroppedUnasked) {
    // The loop closes through a link to the folder itself, so that the same file comes back under
    // another path. Comparing the paths as they are written would not notice it.
    Write("loop.vrkSce", File(Child(0, "link/bike.vrkSce")));
    QFile::link(At({}), At("link"));
    Write("broken.vrkSce", "<ScenarioVRK");
    // A chain of 70 files, of which the last one names a deep70 that isn't there. The message
    // expected is not the one for a missing file, so reading has to give up before it gets that
    // far.
    for (int level = 0; level < 70; ++level)
        Write(QString("deep%1").arg(level), File(Child(0, "deep" + QByteArray::number(level + 1))));
    // A null message means that nothing is shown on opening. The broken file still counts as
    // unread when the document is saved.
    const struct {
        const char* file;
        const char* message;
    } cases[] = {{"loop.vrkSce", "Scenario loop detected in"},
                 {"missing.vrkSce", "File not found : \"missing.vrkSce\""},
                 {"deep0", "The scenario"},
                 {"broken.vrkSce", nullptr}};
    for (const auto& [file, message] : cases) {
        SCOPED_TRACE(file);
        // The prompts gather their texts over the whole test, so those of the round before have to
        // go.
        m_prompts.texts.clear();
        // Two children name the unreadable file, yet it is told once. The third child is readable
        // and must play regardless.
        OpenWith(File(Child(0, file) + Child(1, file, "TimeStart='1'") + Child(2, "rim.vrkSce")));
        EXPECT_EQ(Keys(), "0,50|0,50|");
        ASSERT_EQ(m_prompts.texts.size(), message ? 1 : 0);
        EXPECT_TRUE(!message || m_prompts.texts[0].startsWith(message));
        // Saving would drop what wasn't read, so it asks. With No as the answer it must fail, here
        // for the broken file too.
        m_prompts.answers = {platform::PromptAnswer::No};
        EXPECT_FALSE(m_core->GetIOManager()->SaveByExtension({}, At("bike.vrkXml"), {}));
    }
}

TEST_F(LitScenarioManagerTest, EditedChildrenNeedReloadingAndAreSaved) {
    // "Bike.Spa" finds no assembly, so the second child moves both rims and, with its higher
    // priority, replaces the first one. The keys expected below are therefore those of the second
    // child.
    OpenWith(File(Child(0, "rim.vrkSce", "TimeStart='100' NetGuid='Bike.Spare'") +
                  Child(1, "rim.vrkSce", "TimeStart='100' NetGuid='Bike.Spa'")));
    CLitScenario& root = Manager().GetRootScenario();
    ASSERT_EQ(root.GetChildren().size(), 2u);
    CLitScenario& child = *root.GetChildren()[1];
    const std::int32_t stretching = IdOf(u"Scenario.TimeStretching");
    // Stretching applies to a child and can't be switched on for the root. As long as it is off, a
    // child offers no end time.
    EXPECT_TRUE(root.GetPropertyById(stretching)->GetMarks() & LIT_PROP_READ_ONLY);
    EXPECT_FALSE(child.GetPropertyById(stretching)->GetMarks() & LIT_PROP_READ_ONLY);
    EXPECT_FALSE(child.GetPropertyById(IdOf(u"Scenario.EndTime")));
    EXPECT_FALSE(Manager().IsModified());

    const auto on = LitMake<CLitProp<bool>>(stretching);
    on->SetValue(true);
    // Goes through the modifier, as an edit in the property list does, rather than through the
    // setter.
    child.FindModifier(stretching, false)->Apply(on.get());
    EXPECT_TRUE(Manager().IsModified());
    // As an undo does.
    child.SetEndTime(1700);
    // The end time still differs from the one at the start, but without stretching it has no
    // effect, so nothing needs reloading.
    child.SetTimeStretching(false);
    EXPECT_FALSE(Manager().IsModified());
    child.FindModifier(stretching, false)->Apply(on.get());
    // Switching on again keeps the end time that was set before and doesn't work out a new one.
    EXPECT_EQ(child.m_nEndTime, 1700);
    child.SetEndTime(1900);
    // Saves the scenario alone. Loading it arranges the keys anew: 0 and 50 of the child come to
    // lie at 100 and 1900.
    Save("bike.vrkSce");
    EXPECT_TRUE(Manager().LoadScenario(At("bike.vrkSce")));
    EXPECT_EQ(Keys(), "100,1900|100,1900|");
    EXPECT_FALSE(Manager().IsModified());

    ExpectPlaceAt(1900, "Bike.Wheel.Rim", 10, 3);
    Write("empty.vrkSce", File({}));
    // A scenario without tracks takes away those of the one before, and the rim returns from x 10
    // to its place at rest.
    EXPECT_TRUE(Manager().LoadScenario(At("empty.vrkSce")));
    EXPECT_EQ(Keys(), "||");
    ExpectPlaceAt(1900, "Bike.Wheel.Rim", 0, 3);
}

// In neither of the two files can the child remain a reference, so its keys must be written out,
// at the times its start says by then.
TEST_F(LitScenarioManagerTest, WhatIsSavedWithoutItsScenariosHasThemAsTheyAreArranged) {
    // The last one replaces the file of the scenario.
    for (const char* next : {"bike.vrk", "rim.vrkXml"}) {
        SCOPED_TRACE(next);
        OpenWith(File(Child(0, "rim.vrkSce", "TimeStart='100'"),
                      Moves("Bike.FrontWheel.Rim", {{9, 1}})));
        // Changes the start without arranging the keys: they stay at 100 and 150 until the save
        // writes them at 200 and 250.
        Manager().GetRootScenario().GetChildren()[0]->SetStartTime(200);
        // Taking in parts must not arrange the others anew, nor give back tracks later.
        Manager().ExtendScenario({&Node("Bike.FrontWheel.Rim")});
        const auto rest = LitMake<CLitCmdChangeTracks>(m_core->GetKeyframer());
        rest->RemovePropertyTracks({&Node("Bike.Wheel.Rim")}, IdOf(u"Actor.Location"));
        // Applied directly and not pushed, so it can't be undone. The track that is removed here
        // must not come back from the child's file when the document is opened again.
        rest->Apply();
        EXPECT_EQ(Keys(), "|100,150|9");
        Save(next);
        Open(next);
        EXPECT_EQ(Keys(), "|200,250|9");
    }
}

TEST_F(LitScenarioManagerTest, WhatWasChangedInAStepGoesAlongWithIt) {
    // The second number says how often the document is saved in a row. A second save must not
    // shift the keys once more.
    QDir(m_folder.path()).mkdir("copy");
    // The last one replaces the file of the scenario.
    const std::pair<const char*, int> saves[] = {
        {"copy/bike.vrkXml", 1}, {"bike.vrkXml", 2}, {"bike.vrk", 2}, {"rim.vrkXml", 2}};
    for (const auto& [next, count] : saves) {
        SCOPED_TRACE(next);
        // Three steps of 50 frames that follow each other, so that frames 50 and 100 are the end
        // of one and the beginning of the next.
        OpenWith(File(Child(0, "rim.vrkSce") +
                      Child(1, "rim.vrkSce", "TimeStart='50' Operator='merge'") +
                      Child(2, "rim.vrkSce", "TimeStart='100' Operator='merge'")));
        const auto places = LitMake<CLitPropertyMap>();
        CLitKAssyGroup& rim = Node("Bike.Wheel.Rim");
        places->SetProperty(&rim, rim.GetPropertyById(IdOf(u"Actor.Location")));
        // Gathers the keys of three nodes, which become one command when it is pushed.
        const auto edit = LitMake<CLitKCmdMoveKeys>(m_core->GetKeyframer());
        // Frame 60 lies 10 frames within the second step and should keep that distance when the
        // step is moved.
        edit->SetKeys(60, *places);
        // The other one fades when the last step begins.
        CLitKAssyGroup& other = Node("Bike.FrontWheel.Rim");
        // The fade runs from 90 to 100 and thus ends exactly where the last step begins.
        for (const auto& [time, alpha] : {std::pair{0, 255}, {90, 255}, {100, 0}}) {
            const auto opacity = LitMake<CLitPropUChar>(u"Actor.Alpha");
            opacity->SetValue(std::uint8_t(alpha));
            const auto look = LitMake<CLitPropertyMap>();
            look->SetProperty(&other, opacity);
            edit->SetKeys(time, *look);
        }
        // Its wheel is put elsewhere then.
        CLitKAssyGroup& wheel = Node("Bike.FrontWheel");
        for (const int time : {99, 100}) {
            const auto place = wheel.GetPropertyById(IdOf(u"Actor.Location"));
            auto& value = dynamic_cast<CLitPropLocation&>(*place);
            CLitLocation location = value.GetValue();
            // Moves the wheel by nothing at 99 and by 1 at 100, so that it jumps within one frame.
            location.Translate({0, 0, float(time - 99)});
            value.SetValue(location);
            const auto moved = LitMake<CLitPropertyMap>();
            moved->SetProperty(&wheel, place);
            edit->SetKeys(time, *moved);
        }
        m_core->GetCommandManager()->PushCommand(edit);
        EXPECT_EQ(Keys(), "0,50,60,100,150|0,50,100,150|");
        for (const int time : {0, 50, 60, 100, 150})
            m_core->GetKeyframer()->AddMarker(LitMake<CLitMarker>(time, "Step"));

        const auto& steps = Manager().GetRootScenario().GetChildren();
        // The second step moves by 20 and the last one by 100, which tells by its new frame which
        // step a key has gone along with.
        steps[1]->SetStartTime(70);
        steps[2]->SetStartTime(200);
        for (int i = 0; i < count; ++i)
            Save(next);
        Open(next);
        // The first step keeps 0 and 50. In the second one 50, 60 and 100 become 70, 80 and 120,
        // in the last one 100 and 150 become 200 and 250. A key on the border belongs to both
        // steps and is there twice.
        EXPECT_EQ(Keys(), "0,50,70,80,120,200,250|0,50,70,120,200,250|");
        // The key at 90 lies within the second step, which would bring it to 110. It belongs to
        // the change that ends at 100, though, and goes with the last step to 190, so the fade
        // still takes 10 frames.
        EXPECT_EQ(
            ListFrames(
                Node("Bike.FrontWheel.Rim").GetTrack(IdOf(u"Actor.Alpha"))->GetKeyMap()->GetKeys()),
            "0,190,200");
        // Likewise the key at 99 stays right before the one at 100, and the jump remains a jump.
        EXPECT_EQ(
            ListFrames(
                Node("Bike.FrontWheel").GetTrack(IdOf(u"Actor.Location"))->GetKeyMap()->GetKeys()),
            "199,200");
        // A marker can't be in two steps: on a border it goes with the step that begins there, so
        // 50 becomes 70 and 100 becomes 200.
        EXPECT_EQ(ListFrames(m_core->GetKeyframer()->GetMarkers()), "0,70,80,200,250");
    }
}

TEST_F(LitScenarioManagerTest, AnnotationsThatWereMovedInAStepAreThereWhenItBeginsLater) {
    // An annotation is a node like any other for the scenario: it is found by the tail of its
    // path, "Wheel.Way".
    const auto way = LitMake<CLitActorCurvePolylinePath>(m_core.get());
    way->SetName("Way");
    Node("Bike.Wheel").AddChild(way.get());
    way->AddNeutralProperty(IdOf(u"Actor.Location"));
    TakeInEverything(*m_core);
    Save("bike.vrkXml");
    Write("way.vrkSce", File({}, Moves("Wheel.Way", {{0, 0}, {50, 10}})));
    OpenWith(File(Child(0, "way.vrkSce")));
    CLitLocation place;
    // Compared with the world place below: y is expected to be 7, not 7 on top of the 3 of the
    // wheel.
    place.Translate({5, 7, 0});
    const auto corrected = LitMake<CLitPropLocation>(u"Actor.Location");
    corrected->SetValue(place);
    const auto places = LitMake<CLitPropertyMap>();
    places->SetProperty(&Node("Bike.Wheel.Way"), corrected);
    const auto edit = LitMake<CLitKCmdMoveKeys>(m_core->GetKeyframer());
    // Replaces the value of the key that the child has at 0, so the document now differs from the
    // child's file there.
    edit->SetKeys(0, *places);
    m_core->GetCommandManager()->PushCommand(edit);
    ExpectPlaceAt(0, "Bike.Wheel.Way", 5, 7);

    // The corrected key moves from 0 to 20. Before it the annotation has to be at the corrected
    // place as well, as the value of the first key holds for the time before.
    Manager().GetRootScenario().GetChildren()[0]->SetStartTime(20);
    Save("bike.vrk");
    Open("bike.vrk");
    for (const float frame : {0, 20})
        ExpectPlaceAt(frame, "Bike.Wheel.Way", 5, 7);
}

TEST_F(LitScenarioManagerTest, WhatIsSeenFromAStepOnIsUnseenBeforeAlsoWhenStepsChangeTheirOrder) {
    const struct {
        // The starts that the three steps get, by their index among the children. They were made
        // at 0, 50 and 100, so the third case swaps the last two and the fourth one the first two.
        std::array<int, 3> starts;
        // Of what is seen in the second step alone, and of what is seen from the last one on.
        std::array<std::pair<int, int>, 2> seen;
    } cases[] = {{{0, 50, 100}, {{{50, 99}, {100, 150}}}},
                 {{20, 70, 120}, {{{70, 119}, {120, 170}}}},
                 {{0, 100, 50}, {{{100, 150}, {50, 150}}}},
                 {{50, 0, 100}, {{{0, 99}, {100, 150}}}}};
    // In the third case the second step runs from 100 to 150, and the part of that step is seen
    // then, while the other part appears with the last step at 50. In the fourth case the second
    // step begins at 0, and its part is seen until the last step begins at 100.
    for (const auto& [starts, seen] : cases) {
        OpenWith(File(Child(0, "rim.vrkSce") +
                      Child(1, "rim.vrkSce", "TimeStart='50' Operator='merge'") +
                      Child(2, "rim.vrkSce", "TimeStart='100' Operator='merge'")));
        const auto edit = LitMake<CLitKCmdMoveKeys>(m_core->GetKeyframer());
        // Sets opacities at the given frames. Below, keys one frame apart, such as 0 at 49 and 255
        // at 50, switch a part from one frame to the next instead of fading it.
        const auto set = [&](const char* part, std::initializer_list<std::pair<int, int>> keys) {
            for (const auto& [time, alpha] : keys) {
                const auto opacity = LitMake<CLitPropUChar>(u"Actor.Alpha");
                opacity->SetValue(std::uint8_t(alpha));
                const auto look = LitMake<CLitPropertyMap>();
                look->SetProperty(&Node(part), opacity);
                edit->SetKeys(time, *look);
            }
        };
        set("Bike.Wheel.Rim", {{0, 0}, {49, 0}, {50, 255}, {99, 255}, {100, 0}});
        set("Bike.FrontWheel.Rim", {{0, 0}, {99, 0}, {100, 255}});
        m_core->GetCommandManager()->PushCommand(edit);
        // Changes the starts alone. The keys are put in their new order by the save and the
        // opening that follow.
        for (std::size_t i = 0; i < starts.size(); ++i)
            Manager().GetRootScenario().GetChildren()[i]->SetStartTime(starts[i]);
        Save("bike.vrkXml");
        Open("bike.vrkXml");
        for (int time = 0; time <= 150; time += 5) {
            SCOPED_TRACE(testing::Message() << time << ' ' << starts[0] << ' ' << starts[1]);
            m_core->GetKeyframer()->SetTimePos(float(time), nullptr, true);
            // Both ends of the range count. For the other part the beginning alone is compared,
            // since it stays visible up to the end.
            EXPECT_EQ(Node("Bike.Wheel.Rim").GetEffectiveAlpha() > 0,
                      seen[0].first <= time && time <= seen[0].second);
            EXPECT_EQ(Node("Bike.FrontWheel.Rim").GetEffectiveAlpha() > 0, seen[1].first <= time);
        }
    }
}

TEST_F(LitScenarioManagerTest, AViewStaysAsItIsUntilAnotherAnimationIsOpened) {
    OpenWith(File(Child(0, "rim.vrkSce")));
    const auto viewport = LitMake<CLitViewport>();
    CLitViewportManager& viewports = *m_core->GetViewportManager();
    viewports.AddViewport(viewport.get());
    // Captured before the time is moved, so the view has the rim at x 0.
    const LitRef<CLitView> start = m_core->GetViewManager()->CaptureView(*viewport, "Start", false);
    viewports.GetViews().AddUnique(start);
    ExpectPlaceAt(50, "Bike.Wheel.Rim", 10, 3);
    // The view puts the rim back to 0 although the time is still 50. From here on the two
    // disagree, which is what lets the test see whether something plays the animation over the
    // view.
    CLitUICommands(viewport.get(), m_core.get()).ApplyView(*start);
    // Doesn't set the time, unlike ExpectPlaceAt, because that would place the parts by their keys
    // and end the state under test.
    const auto expectPlace = [&](float x) {
        m_core->GetSceneManager()->GetSceneRoot();
        EXPECT_NEAR(Node("Bike.Wheel.Rim").GetWorldFrame().GetOrigin().x, x, 1e-4);
    };
    expectPlace(0);

    LitValue<CLitSelection> selection;
    selection->Add(&Node("Bike.Wheel.Rim"));
    // Moving a part and undoing it touches its tracks, as does taking it in again below. Neither
    // may bring the rim to the x of 10 that it has at frame 50.
    const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
    move->MoveActors(*selection, &Node("Bike.Spare"));
    m_core->GetCommandManager()->PushCommand(move);
    m_core->GetCommandManager()->Undo();
    expectPlace(0);
    Manager().ExtendScenario({&Node("Bike.Wheel.Rim")});
    expectPlace(0);
    EXPECT_EQ(m_core->GetCurrentView(), start.get());

    Write("other.vrkSce", File({}, Moves("Bike.Wheel.Rim", {{0, 0}, {50, 30}})));
    // Another animation does replace the view. The time has stayed at 50, where the new keys give
    // x 30.
    EXPECT_TRUE(Manager().LoadScenario(At("other.vrkSce")));
    expectPlace(30);
    EXPECT_FALSE(m_core->GetCurrentView());
    // The document outlives this local viewport and must not keep it.
    viewports.RemoveViewport(viewport.get());
}

// A document counts as modified when reloading its files would bring animation that it lacks.
// Tracks that it has beyond them don't count.
TEST_F(LitScenarioManagerTest, OnlyAnimationThatTheFilesHaveAndTheDocumentHasNotNeedsReloading) {
    for (const bool hasChild : {false, true}) {
        SCOPED_TRACE(hasChild);
        OpenWith(File(hasChild ? Child(0, "rim.vrkSce") : QByteArray(),
                      Moves("Bike.Wheel.Rim", {{9, 1}})));
        const std::int32_t place = IdOf(u"Actor.Location");
        CLitCommandManager& commands = *m_core->GetCommandManager();
        const auto animate = LitMake<CLitCmdChangeTracks>(m_core->GetKeyframer());
        const auto track = CLitCmdChangeTracks::GetOrCopyTrack(Node("Bike.FrontWheel.Rim"), place);
        track->EnsureKeyAt(5);
        animate->AddTrack(track);
        commands.PushCommand(animate);
        // Adding a track and taking it back leaves nothing that the files have and the document
        // hasn't.
        commands.Undo();
        EXPECT_FALSE(Manager().IsModified());
        const auto rest = LitMake<CLitCmdChangeTracks>(m_core->GetKeyframer());
        // Now the file has a track for this rim and the document has none.
        rest->RemovePropertyTracks({&Node("Bike.Wheel.Rim")}, place);
        commands.PushCommand(rest);
        EXPECT_TRUE(Manager().IsModified());
        CLitUICommands(nullptr, m_core.get()).DeleteActors({&Node("Bike.Spare.Wheel.Rim")});
        // Brings the deleted part back, but the track removed before it is still missing, so the
        // state may not be reset altogether.
        commands.Undo();
        EXPECT_TRUE(Manager().IsModified());
        commands.Undo();
        EXPECT_FALSE(Manager().IsModified());
        commands.Redo();
        EXPECT_TRUE(Manager().IsModified());
        Save("bike.vrkXml");
        // The save takes the track out of the document's own scenario file, which settles it if
        // there is no child. With one, rim.vrkSce still moves this rim, and reloading would bring
        // that back.
        EXPECT_EQ(Manager().IsModified(), hasChild);
        commands.Undo();
        // The track is back in the document. That the file just saved lacks it doesn't matter.
        EXPECT_FALSE(Manager().IsModified());
        // Writes the track again, so the redo below once more removes something that the file has.
        // The state has to be compared with the latest save, not with the one before.
        Save("bike.vrkXml");
        commands.Redo();
        EXPECT_TRUE(Manager().IsModified()) << "the save has written it";
    }
}

TEST_F(LitScenarioManagerTest, TheRootOfAFileMayHaveAnotherName) {
    // The file is read completely before Write opens it again. The replacement changes the start
    // and the end tag, so the text stays well formed.
    Write("rim.vrkSce", Read("rim.vrkSce").replace("ScenarioVRK", "Scenario"));
    OpenWith(File(Child(0, "rim.vrkSce")).replace("ScenarioVRK", "Scenario"));
    EXPECT_FALSE(m_core->GetIOManager()->IsIncomplete());
    EXPECT_EQ(Keys(), "0,50|0,50|");
}

TEST_F(LitScenarioManagerTest, AFileThatIsNoScenarioLeavesTheAnimation) {
    OpenWith(File(Child(0, "rim.vrkSce")));
    const std::string keys = Keys();
    Write("broken.vrkSce", "<ScenarioVRK");
    // A file that isn't there, one that breaks off, and one that is well formed but holds a
    // document. Each has to be refused before the present tracks are touched.
    for (const char* file : {"missing.vrkSce", "broken.vrkSce", "bike.vrkXml"}) {
        EXPECT_FALSE(Manager().LoadScenario(At(file))) << file;
        EXPECT_EQ(Keys(), keys) << file;
        // The file beside the document was read in full, so a failed attempt with another one must
        // not make the next save ask.
        EXPECT_FALSE(m_core->GetIOManager()->IsIncomplete()) << file;
    }
    // Beside a document it may be somebody's work: the next save asks before it replaces the file.
    Write("bike.vrkSce", Read("bike.vrkXml"));
    Open("bike.vrkXml");
    EXPECT_TRUE(m_core->GetIOManager()->IsIncomplete());
}

TEST_F(LitScenarioManagerTest, PeopleHearOnceWhichFileIsGoneWhenPartsAreLoaded) {
    OpenWith(File(Child(0, "rim.vrkSce")));
    const std::string keys = Keys();
    // The child's file disappears while the document is open, and taking in a part has to read it
    // again.
    QFile::rename(At("rim.vrkSce"), At("elsewhere"));
    for (int i = 0; i < 2; ++i)
        Manager().ExtendScenario({&Node("Bike.Wheel.Rim")});
    // Two attempts leave one error. The tracks read earlier stay, as the last check shows.
    EXPECT_EQ(m_core->GetErrorManager()->GetErrors().size(), 1);
    EXPECT_NE(ErrorsOf(*m_core).find("rim.vrkSce"), std::string::npos);
    EXPECT_EQ(Keys(), keys);
}

TEST_F(LitScenarioManagerTest, AnotherAnimationIsntPlayedToTheEndOfTheOneBefore) {
    OpenWith(File({}, Moves("Bike.Wheel.Rim", {{0, 0}, {50, 10}})));
    Write("other.vrkSce", File({}, Moves("Bike.Wheel.Rim", {{0, 0}, {9, 30}})));
    // Playback has begun with an animation of 50 frames; the next one ends at 9. Going on would
    // use the end of the former, so loading has to stop it.
    m_core->GetKeyframer()->Start();
    ASSERT_TRUE(m_core->GetKeyframer()->IsRunning());
    EXPECT_TRUE(Manager().LoadScenario(At("other.vrkSce")));
    EXPECT_FALSE(m_core->GetKeyframer()->IsRunning());
}

TEST_F(LitScenarioManagerTest, APartThatComesBackIsStillAnimatedByItsScenario) {
    OpenWith(File(Child(0, "rim.vrkSce")));
    const QString part = "Bike.Wheel.Rim";
    CLitUICommands(nullptr, m_core.get()).DeleteActors({&Node(part)});
    ASSERT_FALSE(m_core->GetSceneManager()->FindNodeByPath(part));
    // The file animates a part that the document no longer has, which counts as a difference until
    // the undo.
    EXPECT_TRUE(Manager().IsModified());
    m_core->GetCommandManager()->Undo();
    EXPECT_FALSE(Manager().IsModified());
    EXPECT_EQ(Keys(), "0,50|0,50|");
    // After its return the track still counts as that of the child, not as one of the document's
    // own.
    EXPECT_FALSE(Node(part).HasOwnTracks());
}

TEST_F(LitScenarioManagerTest, PartsThatGetAnotherPlaceInTheTreeStillMoveAsTheirScenarioSays) {
    for (const char* next : {"moved.vrkXml", "moved.vrk"}) {
        SCOPED_TRACE(next);
        OpenWith(File(Child(0, "rim.vrkSce")));
        LitValue<CLitSelection> selection;
        selection->Add(&Node("Bike.Wheel"));
        const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
        // The wheel keeps its place in the world: under the front wheel, which is at y 7, the rim
        // is still expected at y 3.
        move->MoveActors(*selection, &Node("Bike.FrontWheel"));
        m_core->GetCommandManager()->PushCommand(move);
        m_core->GetCommandManager()->Undo();
        ExpectPlaceAt(50, "Bike.Wheel.Rim", 10, 3);
        // Undoing the move must give back the link to the child along with the tracks.
        EXPECT_FALSE(Node("Bike.Wheel.Rim").HasOwnTracks());
        m_core->GetCommandManager()->Redo();
        ExpectPlaceAt(50, "Bike.FrontWheel.Wheel.Rim", 10, 3);
        // After reopening, the child finds the rim by its path again. "Wheel.Rim" is still the
        // tail of Bike.FrontWheel.Wheel.Rim.
        Save(next);
        Open(next);
        ExpectPlaceAt(50, "Bike.FrontWheel.Wheel.Rim", 10, 3);
    }
}

TEST_F(LitScenarioManagerTest, AMovedAssemblyFollowsItsFileAsLongAsThatFindsIt) {
    const auto moveWheel = [this] {
        LitValue<CLitSelection> selection;
        selection->Add(&Node("Bike.Wheel"));
        const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
        move->MoveActors(*selection, &Node("Bike.FrontWheel"));
        m_core->GetCommandManager()->PushCommand(move);
    };
    const char* rim = "Bike.FrontWheel.Wheel.Rim";
    // Within its assembly "Rim" is found wherever the wheel lies, so the rim follows the changed
    // file: 75 + 5 = 80. "Bike.Wheel.Rim" no longer fits the path after the move, and the rim
    // keeps the keys it was saved with: 50 + 5 = 55.
    const struct {
        const char* name;
        int lastKey;
    } cases[] = {{"Rim", 80}, {"Bike.Wheel.Rim", 55}};
    for (const auto& [name, lastKey] : cases) {
        SCOPED_TRACE(name);
        Write("step.vrkSce", File({}, Moves(name, {{0, 0}, {50, 10}})));
        OpenWith(File(Child(0, "step.vrkSce", "NetGuid='Bike.Wheel' TimeStart='5'")));
        // The start is changed before the move and set back after it. The keys must end where they
        // were, with the last one at 55, as if it had not been touched.
        Manager().GetRootScenario().GetChildren()[0]->SetStartTime(30);
        moveWheel();
        Manager().GetRootScenario().GetChildren()[0]->SetStartTime(5);
        EXPECT_EQ(Node(rim).GetLastKeyTime(), 55);
        Save("moved.vrkXml");
        // Changes the child's file behind the saved document, which shows whether the rim is read
        // from it or from what was stored.
        Write("step.vrkSce", File({}, Moves(name, {{0, 0}, {75, 10}})));
        Open("moved.vrkXml");
        EXPECT_EQ(Node(rim).GetLastKeyTime(), lastKey);
    }
}

TEST_F(LitScenarioManagerTest, AChildOfOneAssemblyNeverMovesItsLike) {
    // Both wheels have the same name, and a child that doesn't find its assembly could fall back
    // on the other one. The second child has the higher priority and would win there, with 9 + 50
    // = 59 as the last key.
    const QByteArray scenario =
        File(Child(0, "rim.vrkSce", "NetGuid='Bike.Wheel' TimeStart='5'") +
             Child(1, "rim.vrkSce", "NetGuid='Bike.Spare.Wheel' TimeStart='9'"));
    for (const char* next : {"less.vrkXml", "less.vrk"}) {
        SCOPED_TRACE(next);
        OpenWith(scenario);
        ASSERT_EQ(Keys(), "5,55|9,59|");
        CLitUICommands(nullptr, m_core.get()).DeleteActors({&Node("Bike.Spare.Wheel")});
        Manager().GetRootScenario().GetChildren()[0]->SetStartTime(6);
        Save(next);
        Open(next);
        // 50 frames after the new start 6: the first child has moved the wheel, and the second one
        // has not taken its place.
        EXPECT_EQ(Node("Bike.Wheel.Rim").GetLastKeyTime(), 56);
    }
    // One that comes back still has its own.
    OpenWith(scenario);
    // The save without the spare wheel comes between its deletion and its return. The child must
    // not be lost for good by it, so the second save has to write it again.
    CLitUICommands(nullptr, m_core.get()).DeleteActors({&Node("Bike.Spare.Wheel")});
    Save("less.vrkXml");
    m_core->GetCommandManager()->Undo();
    Save("less.vrkXml");
    Open("less.vrkXml");
    EXPECT_EQ(Keys(), "5,55|9,59|");
    EXPECT_FALSE(Node("Bike.Spare.Wheel.Rim").HasOwnTracks());
    // As does another one in its place.
    CLitUICommands(nullptr, m_core.get()).DeleteActors({&Node("Bike.Spare.Wheel")});
    // A new node, not the deleted one, under the same path: the child belongs to it from then on.
    AddWheel(Node("Bike.Spare"), "Wheel", -3);
    TakeInEverything(*m_core);
    Save("less.vrkXml");
    Open("less.vrkXml");
    EXPECT_EQ(Keys(), "5,55|9,59|");
}

TEST_F(LitScenarioManagerTest, AChildStaysWhenAProductIsLoadedWhileItsAssemblyIsDeleted) {
    // One bike is linked twice, so both products have parts with the same tails of paths. Their
    // first name alone tells them apart.
    Write("shop.vrkXml",
          "<DocumentVRK Version='6.9'><Server Type='CLitServerModifiable'><CLitAssyRoot>"
          "<CLitAssyGroup Ident='First' IsInstanceOf='bike.vrkXml'/>"
          "<CLitAssyGroup Ident='Second' IsInstanceOf='bike.vrkXml'/>"
          "</CLitAssyRoot></Server></DocumentVRK>");
    // Both children belong to the first product and have nothing to say in the second one.
    Write("shop.vrkSce", File(Child(0, "rim.vrkSce", "NetGuid='First.Bike.Wheel' TimeStart='5'") +
                              Child(1, "rim.vrkSce", "NetGuid='First.Bike.Spare'")));
    CLitProjectSet::Pending() = LitMake<CLitProjectSet>();
    // Leaves the products unloaded on opening, so that the order of loading can be chosen below.
    CLitProjectSet::Pending()->SetLoadProduct(false);
    Open("shop.vrkXml");
    m_core->GetLoadOnDemandManager()->LoadGroups({&Node("First")});
    CLitUICommands(nullptr, m_core.get()).DeleteActors({&Node("First.Bike.Wheel")});
    // Loads the second product while the wheel that the first child belongs to is deleted. The
    // child then has no assembly, but it may neither go over to the second wheel nor be dropped.
    m_core->GetLoadOnDemandManager()->LoadGroups({&Node("Second")});
    EXPECT_EQ(Node("Second.Bike.Wheel.Rim").GetTracks().size(), 0u);
    m_core->GetCommandManager()->Undo();
    const auto& steps = Manager().GetRootScenario().GetChildren();
    ASSERT_EQ(steps.size(), 2u);
    // The child still names the wheel it was written for, so after the undo it plays there again.
    EXPECT_EQ(steps[0]->m_strNetGuid, "First.Bike.Wheel");
    EXPECT_FALSE(Node("First.Bike.Wheel.Rim").HasOwnTracks());
    Save("shop.vrkXml");
    Open("shop.vrkXml");
    // The start 5 and the 50 frames of the child: it was saved as a child and found its wheel
    // again.
    EXPECT_EQ(Node("First.Bike.Wheel.Rim").GetLastKeyTime(), 55);
    EXPECT_EQ(Manager().GetRootScenario().GetChildren().size(), 2u);
}

TEST_F(LitScenarioManagerTest, AChildOfAnAssemblyThatIsLoadedLaterNeverMovesItsLike) {
    // To be used for each opening that should leave the products out, as the setting is made
    // before the opening.
    const auto openUnloaded = [this](const char* name) {
        CLitProjectSet::Pending() = LitMake<CLitProjectSet>();
        CLitProjectSet::Pending()->SetLoadProduct(false);
        Open(name);
    };
    const auto load = [this](const char* product) {
        m_core->GetLoadOnDemandManager()->LoadGroups({&Node(product)});
    };
    Write("shop.vrkXml",
          "<DocumentVRK Version='6.9'><Server Type='CLitServerModifiable'><CLitAssyRoot>"
          "<CLitAssyGroup Ident='Hall'>"
          "<CLitAssyGroup Ident='First' IsInstanceOf='bike.vrkXml'/></CLitAssyGroup>"
          "<CLitAssyGroup Ident='Second' IsInstanceOf='bike.vrkXml'/>"
          "</CLitAssyRoot></Server></DocumentVRK>");
    Write("shop.vrkSce",
          File(Child(0, "rim.vrkSce", "NetGuid='Hall.First.Bike.Wheel' TimeStart='5'")));
    openUnloaded("shop.vrkXml");
    // Loads the wrong product first. At this time Bike.Wheel exists in the second one alone, and
    // the child has to wait for its own.
    load("Second");
    EXPECT_EQ(Node("Second.Bike.Wheel.Rim").GetTracks().size(), 0u);
    load("Hall.First");
    EXPECT_EQ(Node("Hall.First.Bike.Wheel.Rim").GetLastKeyTime(), 55);
    EXPECT_EQ(Node("Second.Bike.Wheel.Rim").GetTracks().size(), 0u);

    // Nor when it is deleted before that with what it lies in.
    openUnloaded("shop.vrkXml");
    // The hall goes with a product that was never loaded in this document, so the wheel of the
    // child is nowhere to be found in it.
    CLitUICommands(nullptr, m_core.get()).DeleteActors({&Node("Hall")});
    ASSERT_FALSE(m_core->GetSceneManager()->FindNodeByPath("Hall"));
    // Saved under other names, which leaves the shop as it is: one file without the hall, one
    // after its return.
    Save("less.vrkXml");
    m_core->GetCommandManager()->Undo();
    Save("again.vrkXml");
    Open("less.vrkXml");
    // The hall is gone, and its child with it as far as the second bike is concerned. In the other
    // file it plays with the last key at 55 again.
    EXPECT_EQ(Node("Second.Bike.Wheel.Rim").GetTracks().size(), 0u);
    Open("again.vrkXml");
    EXPECT_EQ(Node("Hall.First.Bike.Wheel.Rim").GetLastKeyTime(), 55);
}

TEST_F(LitScenarioManagerTest, AnimatedTextsOfASubAssemblyReferToItsOwnParts) {
    // The text names a part by its path within the bike. As soon as the bike is part of another
    // document, that path needs the name of the product in front.
    Write("bike.vrkSce",
          File({}, "<CLitAssyGroup NetGuid='Bike.Wheel.Rim'><Tracks><Track><Key Time='0'>"
                   "<Actor.ToolTip Value='$(Bike.FrontWheel.Rim#Actor.Name)'/>"
                   "</Key></Track></Tracks></CLitAssyGroup>"));
    Write("race.vrkXml", "<DocumentVRK Version='6.9'><Server Type='CLitServerModifiable'>"
                         "<CLitAssyRoot Ident='-1'>"
                         "<CLitAssyGroup Ident='first' IsInstanceOf='bike.vrkXml'/>"
                         "<CLitAssyGroup Ident='second' IsInstanceOf='bike.vrkXml'/>"
                         "</CLitAssyRoot></Server></DocumentVRK>");
    Open("race.vrkXml");
    for (const QString bike : {"first", "second"}) {
        const CLitTrack* const track =
            Node(bike + ".Bike.Wheel.Rim").GetTrack(IdOf(u"Actor.ToolTip"));
        ASSERT_TRUE(track);
        const CLitProperty* const text = track->GetKeyMap()->GetKeys().begin()->second->GetValue();
        // For the first product the text becomes "$(first.Bike.FrontWheel.Rim#Actor.Name)". Each
        // product refers to its own part, although both come from one file.
        EXPECT_EQ(dynamic_cast<const CLitPropString&>(*text).GetValue(),
                  "$(" + bike + ".Bike.FrontWheel.Rim#Actor.Name)");
    }
}

TEST_F(LitScenarioManagerTest, FindsWhatALinkedProductHasInAnotherGroupByNow) {
    const auto write = [this](const char* name, const QByteArray& groups) {
        Write(name, "<DocumentVRK Version='6.9'><Server Type='CLitServerModifiable'>"
                    "<CLitAssyRoot Ident='-1'>" +
                        groups + "</CLitAssyRoot></Server></DocumentVRK>");
    };
    // The shaft has gone into the group Drive and remembers its former path. The manual still
    // calls it Pump.Shaft, both as the part to animate and within the text.
    write("pump.vrkXml", "<CLitAssyGroup Ident='Drive'>"
                         "<CLitActorMesh Ident='Shaft' FormerPaths='Shaft'/></CLitAssyGroup>");
    write("manual.vrkXml", "<CLitAssyGroup Ident='Pump' IsInstanceOf='pump.vrkXml'/>");
    Write("manual.vrkSce",
          File({}, "<CLitAssyGroup NetGuid='Pump.Shaft'><Tracks><Track>"
                   "<Key Time='0'><Actor.ToolTip Value='$(Pump.Shaft#Actor.Name)'/>"
                   "</Key></Track></Tracks></CLitAssyGroup>"));
    write("machine.vrkXml", "<CLitAssyGroup Ident='first' IsInstanceOf='manual.vrkXml'/>"
                            "<CLitAssyGroup Ident='second' IsInstanceOf='manual.vrkXml'/>");
    // Checks the track and the path in its text together, since both have to follow the shaft to
    // its new group.
    const auto expectText = [this](const QString& shaft) {
        SCOPED_TRACE(qPrintable(shaft));
        const CLitTrack* const track = Node(shaft).GetTrack(IdOf(u"Actor.ToolTip"));
        ASSERT_TRUE(track);
        const CLitProperty* const text = track->GetKeyMap()->GetKeys().begin()->second->GetValue();
        EXPECT_EQ(dynamic_cast<const CLitPropString&>(*text).GetValue(),
                  "$(" + shaft + "#Actor.Name)");
    };
    Open("machine.vrkXml");
    expectText("first.Pump.Drive.Shaft");
    expectText("second.Pump.Drive.Shaft");
    // Merged with a document that has a pump already, which keeps its own.
    write("hall.vrkXml", "<CLitAssyGroup Ident='Pump'><CLitActorMesh Ident='Shaft'/>"
                         "</CLitAssyGroup>");
    Open("hall.vrkXml");
    // Merges the manual into the open hall instead of replacing it.
    m_core->GetIOManager()->OpenModel(At("manual.vrkXml"));
    m_core->GetSceneManager()->UpdateScene();
    // This pump belongs to the hall. That it has exactly the path which the manual names is no
    // reason to animate it.
    EXPECT_FALSE(Node("Pump.Shaft").GetTrack(IdOf(u"Actor.ToolTip")));
    // The merged pump is taken as the last child and asked for its name, because the name Pump is
    // already in use here.
    const CLitAssyNode* const merged = m_core->GetSceneManager()->GetAssyRoot()->GetLastChild();
    ASSERT_TRUE(merged);
    expectText(merged->GetIdent() + ".Drive.Shaft");
    // Nor does it animate that pump when its own one has another name by now.
    write("manual.vrkXml", "<CLitAssyGroup Ident='Compressor' IsInstanceOf='pump.vrkXml'/>");
    Open("hall.vrkXml");
    m_core->GetIOManager()->OpenModel(At("manual.vrkXml"));
    m_core->GetSceneManager()->UpdateScene();
    // The path Pump.Shaft now exists in the hall alone. A scenario that was merged in must look
    // for it within its own product and, finding nothing there, leave it.
    EXPECT_FALSE(Node("Pump.Shaft").GetTrack(IdOf(u"Actor.ToolTip")));
}

TEST_F(LitScenarioManagerTest, PartsThatAreLoadedLaterGetTheirTracksAndKeepThemUntilThen) {
    // Also while nothing can be written there.
    const QByteArray temporary = qgetenv("TMPDIR");
    // Puts the variable back even when an assertion ends the test early. A null value means that
    // it wasn't set, which differs from an empty one.
    const auto restore = qScopeGuard(
        [&temporary] { temporary.isNull() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", temporary); });
    Write("full", {});
    // Points to a file instead of a folder, so no temporary file can be made there. The test's own
    // folder exists already and isn't affected.
    qputenv("TMPDIR", QFile::encodeName(At("full")));
    // What the document says of them goes before what their own file says.
    Write("bike.vrkSce",
          File({}, Moves("Bike.FrontWheel.Rim", {{3, 1}}) + Moves("Bike.Wheel.Rim", {{4, 1}}) +
                       Moves("Bike.Spare.Wheel.Rim", {{5, 1}})));
    Write("shop.vrkXml",
          "<DocumentVRK Version='6.9'><Server Type='CLitServerModifiable'><CLitAssyRoot>"
          "<CLitAssyGroup Ident='Shop' IsInstanceOf='bike.vrkXml'/>"
          "</CLitAssyRoot></Server></DocumentVRK>");
    // Three sources compete here. For the wheel the document's own key at 9 goes before the
    // child's 50 and the bike's 4; for the spare wheel the child's 50 goes before the bike's 5;
    // the front wheel has the bike's 3 alone.
    Write("shop.vrkSce", File(Child(0, "rim.vrkSce"), Moves("Shop.Bike.Wheel.Rim", {{9, 1}})));
    const auto openUnloaded = [this] {
        CLitProjectSet::Pending() = LitMake<CLitProjectSet>();
        CLitProjectSet::Pending()->SetLoadProduct(false);
        Open("shop.vrkXml");
        ASSERT_FALSE(Node("Shop").HasChildren());
    };
    openUnloaded();
    // Saved while the products are missing: the tracks for their parts have no node to lie on and
    // must be carried along nevertheless.
    Save("shop.vrkXml");
    openUnloaded();
    m_core->GetLoadOnDemandManager()->LoadGroups({&Node("Shop")});
    // The first round looks at the parts just loaded, the second one at the document saved with
    // them and opened in full.
    for (const bool isReopened : {false, true}) {
        SCOPED_TRACE(isReopened);
        EXPECT_EQ(Node("Shop.Bike.Wheel.Rim").GetLastKeyTime(), 9);
        EXPECT_EQ(Node("Shop.Bike.Spare.Wheel.Rim").GetLastKeyTime(), 50);
        EXPECT_EQ(Node("Shop.Bike.FrontWheel.Rim").GetLastKeyTime(), 3);
        EXPECT_TRUE(Node("Shop.Bike.FrontWheel.Rim").HasOwnTracks());
        // The track comes from the child, so it doesn't count as the part's own, unlike the one
        // from the bike's file above.
        EXPECT_FALSE(Node("Shop.Bike.Spare.Wheel.Rim").HasOwnTracks());
        Save("shop.vrkXml");
        Open("shop.vrkXml");
    }
}

TEST_F(LitScenarioManagerTest, PartsThatAreLoadedLaterMoveWithTheOthersAlsoWhenAStepWasMoved) {
    Write("shop.vrkXml",
          "<DocumentVRK Version='6.9'><Server Type='CLitServerModifiable'><CLitAssyRoot>"
          "<CLitAssyGroup Ident='Shop' IsInstanceOf='bike.vrkXml'/></CLitAssyRoot></Server>"
          "</DocumentVRK>");
    Write("shop.vrkSce", File(Child(0, "rim.vrkSce", "TimeStart='10'")));
    CLitProjectSet::Pending() = LitMake<CLitProjectSet>();
    CLitProjectSet::Pending()->SetLoadProduct(false);
    Open("shop.vrkXml");
    CLitScenario& step = *Manager().GetRootScenario().GetChildren().at(0);
    // The keys of the document stay arranged for the start 10 until it is reloaded.
    step.SetStartTime(30);
    m_core->GetLoadOnDemandManager()->LoadGroups({&Node("Shop")});
    // The parts come in as 10 + 50 = 60 rather than 80, so that they move together with those that
    // were there before, while the step keeps its new start of 30.
    EXPECT_EQ(Node("Shop.Bike.Wheel.Rim").GetLastKeyTime(), 60);
    EXPECT_EQ(step.m_nStartTime, 30);
    EXPECT_TRUE(Manager().IsModified());
    // As an undo does.
    step.SetStartTime(10);
    EXPECT_FALSE(Manager().IsModified());
    step.SetStartTime(30);
    Save("shop.vrkXml");
    Open("shop.vrkXml");
    // Reopening arranges everything by the start that was saved: 30 + 50 = 80.
    EXPECT_EQ(Node("Shop.Bike.Wheel.Rim").GetLastKeyTime(), 80);
}

TEST_F(LitScenarioManagerTest, PartsThatALinkedProductLacksForAWhileKeepTheirTracks) {
    Write("shop.vrkXml",
          "<DocumentVRK Version='6.9'><Server Type='CLitServerModifiable'><CLitAssyRoot>"
          "<CLitAssyGroup Ident='Shop' IsInstanceOf='bike.vrkXml'/><CLitAssyGroup Ident='Street'/>"
          "</CLitAssyRoot></Server></DocumentVRK>");
    Write("shop.vrkSce", File({}, Moves("Shop.Bike.Wheel.Rim", {{9, 1}}) +
                                      Moves("Shop.Bike.FrontWheel.Rim", {{5, 1}})));
    const QByteArray bike = Read("bike.vrkXml");
    // Renames the wheel and the spare one in the linked file. The quotes keep FrontWheel out of
    // it.
    Write("bike.vrkXml", QByteArray(bike).replace("Ident=\"Wheel\"", "Ident=\"Disc\""));
    // Two rounds, because the tracks without a part must come through a save that was itself made
    // from a document lacking the part.
    for (int i = 0; i < 2; ++i) {
        Open("shop.vrkXml");
        EXPECT_EQ(Node("Shop.Bike.FrontWheel.Rim").GetLastKeyTime(), 5);
        // The tracks wait for their part by name and don't go over to the one that has taken its
        // place.
        EXPECT_EQ(Node("Shop.Bike.Disc.Rim").GetTracks().size(), 0u);
        Save("shop.vrkXml");
    }
    Write("bike.vrkXml", bike);
    Open("shop.vrkXml");
    EXPECT_EQ(Node("Shop.Bike.Wheel.Rim").GetLastKeyTime(), 9);
    Save("shop.vrkXml");
    // Once the part is back, its tracks lie on it again and must not also be written as waiting
    // ones.
    EXPECT_EQ(Read("shop.vrkSce").count("Shop.Bike.Wheel.Rim"), 1);

    // They move with the product, and go with it.
    Write("bike.vrkXml", QByteArray(bike).replace("Ident=\"Wheel\"", "Ident=\"Disc\""));
    Open("shop.vrkXml");
    const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
    move->SetParent(&Node("Shop"), &Node("Street"));
    m_core->GetCommandManager()->PushCommand(move);
    Save("shop.vrkXml");
    // Tracks that wait for a part follow the product they belong to: their path gets the new
    // parent in front. The quote in the search pins the beginning of the path, so after the undo
    // the longer one would not be counted.
    EXPECT_EQ(Read("shop.vrkSce").count("\"Street.Shop.Bike.Wheel.Rim"), 1);
    m_core->GetCommandManager()->Undo();
    Save("shop.vrkXml");
    EXPECT_EQ(Read("shop.vrkSce").count("\"Shop.Bike.Wheel.Rim"), 1);
    const auto command = LitMake<CLitCmdChangeActors>(m_core.get());
    command->RemoveActor(&Node("Shop"));
    m_core->GetCommandManager()->PushCommand(command);
    Save("shop.vrkXml");
    // With the product its waiting tracks go as well, those of the missing wheel included.
    EXPECT_EQ(Read("shop.vrkSce").count("Rim"), 0);
}

TEST_F(LitScenarioManagerTest, WhatALinkedProductAnimatesAnewIsSeenUnlessTheDocumentHasItsOwn) {
    const auto writeBike = [this](int wheel, int front) {
        Write("bike.vrkSce", File({}, Moves("Bike.Wheel.Rim", {{wheel, 1}}) +
                                          Moves("Bike.FrontWheel.Rim", {{front, 1}})));
    };
    writeBike(3, 3);
    Write("shop.vrkXml",
          "<DocumentVRK Version='6.9'><Server Type='CLitServerModifiable'><CLitAssyRoot>"
          "<CLitAssyGroup Ident='Shop' IsInstanceOf='bike.vrkXml'/>"
          "</CLitAssyRoot></Server></DocumentVRK>");
    const auto expectLastKeys = [this](int wheel, int front) {
        EXPECT_EQ(Node("Shop.Bike.Wheel.Rim").GetLastKeyTime(), wheel);
        EXPECT_EQ(Node("Shop.Bike.FrontWheel.Rim").GetLastKeyTime(), front);
    };
    Open("shop.vrkXml");
    // A save without changes must not store the bike's tracks in the shop, or the new key at 4
    // would stay unseen.
    Save("shop.vrkXml");
    writeBike(4, 4);
    Open("shop.vrkXml");
    expectLastKeys(4, 4);

    // From here on the shop has a track of its own for this rim, with the last key at 8. The front
    // rim has none and goes on following the bike's file, to 5.
    Node("Shop.Bike.Wheel.Rim").GetTrack(IdOf(u"Actor.Location"))->EnsureKeyAt(8);
    Save("shop.vrkXml");
    writeBike(5, 5);
    Open("shop.vrkXml");
    expectLastKeys(8, 5);

    // Stored in full, it is as it was.
    LitNoteEditedContent(Node("Shop.Bike.Wheel"));
    Save("shop.vrkXml");
    writeBike(6, 6);
    Open("shop.vrkXml");
    // Storing the wheel in full changes nothing in this: its rim keeps 8. The front rim stays at 5
    // although the bike's file says 6 by now.
    expectLastKeys(8, 5);
}

TEST_F(LitScenarioManagerTest, PartsWhoseGeometryComesLaterAreAnimatedThen) {
    CLitProjectSet::Pending() = LitMake<CLitProjectSet>();
    // The scenario is read with the document, the geometry not before LoadGroups below. The keys
    // must reach the parts then, from the child as well as from the root.
    CLitProjectSet::Pending()->SetLoadScenario(true);
    OpenWith(File(Child(0, "rim.vrkSce"), Moves("Bike.FrontWheel.Rim", {{3, 1}})));
    m_core->GetLoadOnDemandManager()->LoadGroups({&Node("Bike")});
    EXPECT_EQ(Keys(), "0,50|0,50|3");
}
