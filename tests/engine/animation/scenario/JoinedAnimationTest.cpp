/*
 * Checks that animations keep their duration, lengths and markers when their document is opened
 * in, or inserted into, one with another frame rate. SetUp saves a machine at 15 frames a second
 * and a line at 10 that links it. The tests join these files to a fresh hall at 30 and compare key
 * times in frames. Most of them then save and open the result again, since the converted times
 * must survive that without being converted twice.
 */
#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/annotations/arrows/LitDrawRLArrowKinds.h"
#include "engine/annotations/arrows/LitRLArrowLinear.h"
#include "engine/commands/edit/LitKCmdChangeAssy.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "tests/engine/scene/drawn/EditedDocument.h"
#include "tests/support/ScriptedPrompts.h"

#include <QFile>
#include <QScopeGuard>

using namespace edited;

namespace {

/// A machine in centimetres, with 15 frames a second. Within two seconds its bolt moves, and an
/// arrow becomes 3 cm thick. Then comes a marker.
class JoinedAnimationTest : public testing::Test {
protected:
    void SetUp() override {
        Document machine;
        CLitVornic& core = *machine.m_core;
        core.GetKeyframer()->SetFPS(15);
        CLitUnit length = core.GetUnitManager()->GetLengthUnit();
        length.SetRangeLitToSI(CLitUnit::LIT_UNIT_CENTIMETER);
        core.GetUnitManager()->SetLengthUnit(length);
        const auto arrow = LitMake<CLitRLArrowLinear>(&core);
        arrow->SetName("Arrow");
        arrow->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawRLArrowLinear>().get()).get());
        arrow->GetArrowDrawable()->m_nAspectRatio = LIT_SIZING_WORLD;
        machine.m_group->AddChild(arrow.get());
        // Captured before the thickness is changed, so the neutral set does not hold the 3 cm.
        arrow->CaptureNeutralSet();
        core.GetKeyframer()->AddMarker(LitMake<CLitMarker>(30, "Moved"));
        // The changes below are keyed at the present frame, so this comes first. Frame 30 at 15
        // frames a second is two seconds.
        core.GetKeyframer()->SetTimePos(30, nullptr, true);
        CLitLocation place;
        place.SetFrame(Document::MakeFrame({4, 0, 0}, 0, 1), false);
        machine.Change(*machine.m_bolt, Make<CLitPropLocation>(u"Actor.Location", place));
        machine.Change(*arrow, Make<CLitPropNumerical<double>>(u"Actor.Thickness2", 3.0));
        for (const char* const file : {"machine.vrk", "machine.vrkXml"})
            ASSERT_TRUE(core.GetIOManager()->SaveByExtension({}, At(file), {}));
        // It stands in a line, which other documents take in.
        const LitRef<CLitVornic> line = MakeHall();
        ASSERT_TRUE(
            line->GetSceneManager()->InsertProduct(At("machine.vrkXml"), nullptr, "Line", true));
        // The bolt has its last key at 60 by now, and a new rate leaves the frames as they are. At
        // 10 a second they last six seconds instead of two, which makes 180 frames in a hall.
        line->GetKeyframer()->SetFPS(10);
        ASSERT_TRUE(line->GetIOManager()->SaveByExtension({}, At("line.vrkXml"), {}));
    }
    QString At(const QString& name) const { return m_folder.filePath(name); }
    /// At 30 frames a second.
    static LitRef<CLitVornic> MakeHall() {
        // The hall has one part and no moves of its own, so the keys of a bolt or an arrow found
        // in it come from what has joined it.
        const LitRef<CLitVornic> core = MakeDocument();
        core->GetSceneManager()->CreateScene();
        AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), "Floor", "Floor", 0);
        TakeInEverything(*core);
        core->GetKeyframer()->SetFPS(30);
        return core;
    }
    // Gives the first node of that name, or null if there is none. The raw pointer keeps nothing
    // alive, so the caller must hold the document while using it.
    static CLitModifiable* Find(const CLitVornic& core, const char* name) {
        std::vector<CLitAssyNode*> nodes;
        core.GetSceneManager()->GetAssyRoot()->CollectNodes(nodes);
        const auto node = std::ranges::find(nodes, QString(name), &CLitAssyNode::GetName);
        return node == nodes.end() ? nullptr : *node;
    }

    // Each test gets its own folder, which goes away with the fixture, so the tests can use the
    // same file names.
    QTemporaryDir m_folder;
    ScriptedPrompts m_user;
};

} // namespace

TEST_F(JoinedAnimationTest, LastsAsLongAndIsAsLargeAsBefore) {
    CLitVornicPreferences& preferences = CLitVornicPreferences::GetInstance();
    // The preferences are shared by the whole process, and a failing ASSERT leaves the test early,
    // so a guard resets them.
    const auto restore = qScopeGuard([&] { preferences.SetLoadProduct(true); });
    // The machine's 30 frames at 15 a second are 60 at the hall's 30. The line's 60 frames at 10 a
    // second are 180.
    for (const auto& [file, end] : {std::pair("machine.vrk", 60), std::pair("machine.vrkXml", 60),
                                    std::pair("line.vrkXml", 180)})
        for (const bool isInserted : {false, true}) {
            SCOPED_TRACE(testing::Message() << file << ' ' << isInserted);
            const LitRef<CLitVornic> hall = MakeHall();
            if (isInserted) {
                ASSERT_TRUE(hall->GetSceneManager()->InsertProduct(At(file), nullptr, "In", true));
            } else {
                hall->GetIOManager()->OpenModel(At(file));
                hall->GetSceneManager()->UpdateScene();
            }
            // An ASSERT in here leaves only the lambda, so the test goes on with its next step.
            const auto expectAnimation = [end](const CLitVornic& core) {
                const CLitModifiable *const bolt = Find(core, "Bolt"), *const arrow =
                                                                           Find(core, "Arrow");
                ASSERT_TRUE(bolt && arrow);
                EXPECT_EQ(bolt->GetLastKeyTime(), end);
                CLitTrack* const track = arrow->GetTrack(IdOf(u"Actor.Thickness2"));
                ASSERT_TRUE(track);
                const LitRef<CLitProperty> width = track->GetValueAt(float(end));
                // The machine's 3 cm count 30 in the hall, so lengths have to be converted as well
                // as times.
                EXPECT_NEAR(dynamic_cast<CLitPropNumerical<double>&>(*width).GetValue(), 30, 1e-3);
            };
            expectAnimation(*hall);
            // Whoever changes the speed of the document changes it for all.
            hall->GetKeyframer()->SetFPS(20);
            // The keys keep their frames at the new rate, so 60 frames now last three seconds. If
            // opening a copy timed the machine by its own two seconds again, it would end at 40.
            for (const char* const copy : {"hall.vrkXml", "hall.vrk"}) {
                SCOPED_TRACE(copy);
                ASSERT_TRUE(hall->GetIOManager()->SaveByExtension({}, At(copy), {}));
                for (const bool isLoaded : {true, false}) {
                    preferences.SetLoadProduct(isLoaded);
                    const LitRef<CLitVornic> opened = OpenDocument(At(copy));
                    // When products are not loaded on opening, the parts come in only here, and
                    // have to be timed just as if they had been there at once.
                    opened->GetLoadOnDemandManager()->LoadGroups(
                        {opened->GetSceneManager()->GetAssyRoot()});
                    expectAnimation(*opened);
                }
                preferences.SetLoadProduct(true);
            }
        }
}

TEST_F(JoinedAnimationTest, BringsItsMarkersWhereThereAreNone) {
    for (const char* const file : {"machine.vrk", "machine.vrkXml"})
        for (const bool isInserted : {false, true})
            for (const bool hasMarkers : {false, true}) {
                SCOPED_TRACE(testing::Message() << file << ' ' << isInserted << ' ' << hasMarkers);
                const LitRef<CLitVornic> hall = MakeHall();
                CLitKeyframer& keyframer = *hall->GetKeyframer();
                if (hasMarkers) keyframer.AddMarker(LitMake<CLitMarker>(7, "Hall"));
                // Gives inserted files a start other than 0: the machine's marker, 60 frames in,
                // lands at 65.
                keyframer.SetTimePos(5, nullptr, true);
                if (isInserted) {
                    hall->GetSceneManager()->InsertProduct(At(file), nullptr, "In", true);
                } else {
                    hall->GetIOManager()->OpenModel(At(file));
                    hall->GetSceneManager()->UpdateScene();
                }
                // Only what is inserted begins at the present frame.
                const int time = hasMarkers ? 7 : isInserted ? 65 : 60;
                const auto expectMarker = [&](const CLitVornic& core) {
                    // Exactly one: a marker of the hall keeps the machine's out, and saving and
                    // opening must not double it.
                    ASSERT_EQ(core.GetKeyframer()->GetMarkers().size(), 1u);
                    const CLitMarker* const marker = core.GetKeyframer()->FindMarker(time);
                    ASSERT_TRUE(marker);
                    EXPECT_EQ(marker->GetLabel(), hasMarkers ? "Hall" : "Moved");
                };
                expectMarker(*hall);
                ASSERT_TRUE(hall->GetIOManager()->SaveByExtension({}, At("hall.vrkXml"), {}));
                expectMarker(*OpenDocument(At("hall.vrkXml")));
                // Who takes them off doesn't find them again.
                keyframer.ClearMarkers();
                ASSERT_TRUE(hall->GetIOManager()->SaveByExtension({}, At("hall.vrkXml"), {}));
                // The machine's file still has its marker, and opening the hall must not fetch it
                // again.
                EXPECT_TRUE(OpenDocument(At("hall.vrkXml"))->GetKeyframer()->GetMarkers().empty());
            }
}

TEST_F(JoinedAnimationTest, KeepsItsSpeedWhenAnAnimationWithAnotherRateIsOpened) {
    const LitRef<CLitVornic> hall = MakeHall();
    ASSERT_TRUE(hall->GetSceneManager()->InsertProduct(At("machine.vrkXml"), nullptr, "In", true));
    ASSERT_TRUE(hall->GetIOManager()->SaveByExtension({}, At("hall.vrkXml"), {}));
    LitRef<CLitVornic> core = OpenDocument(At("hall.vrkXml"));
    // Two seconds each time.
    for (const auto& [rate, end] : {std::pair(3, 6), std::pair(10, 20), std::pair(30, 60)}) {
        SCOPED_TRACE(rate);
        QFile other(At("other.vrkSce"));
        ASSERT_TRUE(other.open(QFile::WriteOnly));
        // The scenario holds a rate and no tracks, so the keys measured below come from the linked
        // machine.
        other.write("<ScenarioVRK Version='6.9'><Server Type='CLitKKeyframer'><Play FPS='" +
                    QByteArray::number(rate) + "'/></Server></ScenarioVRK>");
        // Closing writes out what is still buffered, so the loader finds the whole file.
        other.close();
        ASSERT_TRUE(core->GetScenarioManager()->LoadScenario(At("other.vrkSce")));
        // Unlike SetFPS, loading a scenario with another rate keeps the seconds and moves the
        // keys: 60 frames at 30 a second become 6 at 3.
        EXPECT_EQ(Find(*core, "Bolt")->GetLastKeyTime(), end);
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, At("hall.vrkXml"), {}));
        const LitRef<CLitVornic> opened = OpenDocument(At("hall.vrkXml"));
        EXPECT_EQ(opened->GetKeyframer()->GetFPS(), std::uint32_t(rate));
        EXPECT_EQ(Find(*opened, "Bolt")->GetLastKeyTime(), end);
        // In the next round after opening, too.
        if (rate == 10) core = opened;
    }
}

TEST_F(JoinedAnimationTest, KeepsItsSpeedWhenItIsMovedOutOfTheProductThatLinksIt) {
    const LitRef<CLitVornic> hall = MakeHall();
    ASSERT_TRUE(hall->GetSceneManager()->InsertProduct(At("line.vrkXml"), nullptr, "In", true));
    auto* machine = dynamic_cast<CLitAssyNode*>(Find(*hall, "Bolt"));
    // Climbs from the bolt to the nearest group that is linked from a file. That is the machine,
    // since the line's group lies further up.
    while (machine->GetParent() && machine->AsGroup()->GetInstanceOfPath().isEmpty())
        machine = machine->GetParent();
    // This is 180, because the line plays the machine at 10 frames a second. Linked straight from
    // the hall, the machine would end at 60, so the move has to keep what the line has made of it.
    const std::int32_t end = Find(*hall, "Bolt")->GetLastKeyTime();
    const auto command = LitMake<CLitKCmdChangeAssy>(hall.get());
    command->SetParent(machine, hall->GetSceneManager()->GetAssyRoot());
    hall->GetCommandManager()->PushCommand(command);
    // The first round looks at the move and the second at its undoing, each in the document itself
    // and in a saved copy.
    for (const bool undone : {false, true}) {
        if (undone) hall->GetCommandManager()->Undo();
        EXPECT_EQ(Find(*hall, "Bolt")->GetLastKeyTime(), end);
        ASSERT_TRUE(hall->GetIOManager()->SaveByExtension({}, At("hall.vrkXml"), {}));
        // The opened document is a temporary that lives until the end of the statement, so its
        // node can still be read here.
        EXPECT_EQ(Find(*OpenDocument(At("hall.vrkXml")), "Bolt")->GetLastKeyTime(), end) << undone;
    }
}

TEST_F(JoinedAnimationTest, WhatWasEditedBeforeItStartsIsSoAtAllTimesWhereverItJoins) {
    {
        const LitRef<CLitVornic> core = MakeHall();
        CLitModifiable& floor = *Find(*core, "Floor");
        // No time is set before this edit, so it is made at the frame where a new document stands.
        const auto command = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
        command->GetMap().SetProperty(&floor, Make<CLitPropColor>(u"Actor.Color", BLUE));
        core->GetCommandManager()->PushCommand(command);
        ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, At("blue.vrkXml"), {}));
    }
    const LitRef<CLitVornic> hall = MakeHall();
    CLitKeyframer& keyframer = *hall->GetKeyframer();
    for (const float joining : {300, 200}) {
        keyframer.SetTimePos(joining, nullptr, true);
        CLitKAssyGroup* const product =
            hall->GetSceneManager()->InsertProduct(At("blue.vrkXml"), nullptr, "In", true);
        ASSERT_TRUE(product);
        std::vector<CLitActor*> parts;
        product->CollectActors(parts);
        ASSERT_EQ(parts.size(), 1u);
        // Frames 0 and 150 lie before either joining, 300 is the first joining and lies behind the
        // second, and 500 lies behind both. The part must not turn blue only when its product
        // joins.
        for (const float time : {0, 150, 300, 500}) {
            keyframer.SetTimePos(time, nullptr, true);
            EXPECT_TRUE(parts[0]->GetOwnColor().IsEqualRGB(BLUE)) << joining << ' ' << time;
        }
    }
}
