/*
 * Checks what belongs to the user and what to an animation when LoadScenario replaces one
 * animation by another, in a document, in its saved copies and in products it links. The tests
 * build a state with Open and with edits, often save it, and then load a new scenario. The user's
 * edits must outlive that, moved along with the rate and held within the new length, while places,
 * fades and cameras of the old animation must go. For links, a shop document takes in
 * product.vrkXml, and the animation saved with a document lies beside it with the ending vrkSce.
 */
#include "engine/animation/scenario/LitOwnLook.h"

#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitKCmdChangeAssy.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/measurements/tools/LitQueryText1Point.h"
#include "engine/storage/io/LitProjectSet.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/navigation/LitNavigator.h"
#include "tests/engine/animation/scenario/ScenarioFiles.h"
#include "tests/engine/scene/drawn/EditedDocument.h"

#include <QFile>

using namespace edited;

namespace {

class LitOwnLookTest : public testing::Test {
protected:
    CLitVornic& GetCore() { return *m_document.m_core; }
    // The rate goes in ahead of the closing tag, so that it lies inside the root element. Nothing
    // is loaded here, which lets a test load the one file into several documents.
    void Write(const QByteArray& objects, int rate = 25) {
        QFile file(m_file);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        const QByteArray play = "<Server Type='CLitKKeyframer'><Play FPS='" +
                                QByteArray::number(rate) + "'/></Server></ScenarioVRK>";
        file.write(scenario::File({}, objects).replace("</ScenarioVRK>", play));
    }
    void Open(const QByteArray& objects, int rate = 25) {
        Write(objects, rate);
        EXPECT_TRUE(GetCore().GetScenarioManager()->LoadScenario(m_file));
        GetCore().GetSceneManager()->GetSceneRoot();
    }
    /// A document that links "product.vrkXml".
    QString WriteShop() {
        // Each call starts the file anew, which also takes back a move of Shop into Street. The
        // product is given by its bare name, so it belongs in the same folder.
        const QString path = m_folder.filePath("shop.vrkXml");
        QFile shop(path);
        EXPECT_TRUE(shop.open(QFile::WriteOnly));
        shop.write("<DocumentVRK Version='6.9'><Server Type='CLitServerModifiable'><CLitAssyRoot>"
                   "<CLitAssyGroup Ident='Shop' IsInstanceOf='product.vrkXml'/>"
                   "<CLitAssyGroup Ident='Street'/></CLitAssyRoot></Server></DocumentVRK>");
        return path;
    }
    /// The document, and what was saved of it.
    std::vector<LitRef<CLitVornic>> SaveAndOpen() {
        // The first entry is the live document, the others are read back from both formats. The
        // references keep the opened documents alive for the caller.
        std::vector<LitRef<CLitVornic>> documents{&GetCore()};
        for (const char* const name : {"saved.vrk", "saved.vrkXml"}) {
            const QString path = m_folder.filePath(name);
            EXPECT_TRUE(GetCore().GetIOManager()->SaveByExtension({}, path, {}));
            documents.push_back(OpenDocument(path));
        }
        return documents;
    }
    static LitRef<CLitProperty> MakePlace(float x) {
        CLitLocation place;
        place.SetFrame(Document::MakeFrame({x, 0, 0}, 0, 1), false);
        return Make<CLitPropLocation>(u"Actor.Location", place);
    }
    static float GetPlace(const CLitKAssyGroup& part) { return part.GetWorldFrame().GetOrigin().x; }
    static std::string GetText(const CLitModifiable& object, const CLitProperty& like) {
        return ToText(*object.GetPropertyById(like.GetNameID())).toStdString();
    }

    QTemporaryDir m_folder;
    // Built from m_folder, so it has to be declared after it.
    const QString m_file = m_folder.filePath("other.vrkSce");
    Document m_document;
};

} // namespace

TEST_F(LitOwnLookTest, WhatDoesNotMoveStaysAsItsUserHasMadeIt) {
    CLitActor &bolt = *m_document.m_bolt, &lamp = *m_document.m_lamp;
    const auto color = Make<CLitPropColor>(u"Actor.Color", BLUE);
    const auto alpha = Make<CLitPropUChar>(u"Actor.Alpha", std::uint8_t(100));
    const auto background = Make<CLitPropColor>(u"Viewport.Bk.Color", BLUE);
    m_document.Change({&bolt, &lamp}, {color, alpha, MakePlace(4)});
    m_document.Change(*m_document.m_viewport, background);
    // The second animation replaces the first, so the edits have to last although they have been
    // carried over once already.
    for (const int length : {50, 20}) {
        SCOPED_TRACE(length);
        Open(scenario::Moves("Group.Lamp", {{0, 0}, {length, 10}}));
        EXPECT_EQ(GetPlace(lamp), 0);
        // Looked at from the end and from the start, since an edit must not become a change in the
        // course of the animation.
        for (const float time : {length, 0}) {
            GetCore().GetKeyframer()->SetTimePos(time, nullptr, true);
            for (const CLitActor* const part : {&bolt, &lamp}) {
                EXPECT_EQ(GetText(*part, *color), ToText(*color).toStdString());
                EXPECT_EQ(GetText(*part, *alpha), ToText(*alpha).toStdString());
            }
            EXPECT_EQ(GetPlace(bolt), 4);
            EXPECT_EQ(GetText(*m_document.m_viewport, *background),
                      ToText(*background).toStdString());
        }
    }
}

TEST_F(LitOwnLookTest, WhatAnAnimationHasBroughtGoesWithItAlsoAfterASave) {
    Open(scenario::Moves("Group.Bolt", {{0, 3}}) + scenario::Moves("Group.Twin", {{0, 3}}));
    EXPECT_EQ(GetPlace(*m_document.m_twin), 3);
    m_document.Change(*m_document.m_bolt, MakePlace(4));
    // Saved while the first animation is still in. The files have to tell its 3 for the twin from
    // the user's 4 for the bolt, or the copies could not drop the one and keep the other.
    const std::vector<LitRef<CLitVornic>> documents = SaveAndOpen();
    Write(scenario::Moves("Group.Lamp", {{0, 0}, {50, 10}}));
    for (const LitRef<CLitVornic>& core : documents) {
        EXPECT_TRUE(core->GetScenarioManager()->LoadScenario(m_file));
        CLitSceneManager& scene = *core->GetSceneManager();
        scene.GetSceneRoot();
        EXPECT_EQ(GetPlace(*scene.FindNodeByPath("Group.Twin")->AsKGroup()), 0);
        EXPECT_EQ(GetPlace(*scene.FindNodeByPath("Group.Bolt")->AsKGroup()), 4);
    }
}

TEST_F(LitOwnLookTest, WhatADocumentsOwnAnimationHasBroughtGoesWithItUnlessItWasEdited) {
    CLitActor &bolt = *m_document.m_bolt, &twin = *m_document.m_twin;
    Write(scenario::Moves("Group.Bolt", {{0, 3}}) + scenario::Moves("Group.Twin", {{0, 3}}));
    // The animation comes in as the document's own this time. Even so, a place it has set counts
    // as the user's only once it is edited, as the bolt's is next.
    ASSERT_TRUE(GetCore().GetScenarioManager()->LoadWithDocument(m_file));
    m_document.Change(bolt, MakePlace(4));
    // Whatever group it lies in.
    const auto move = LitMake<CLitKCmdChangeAssy>(&GetCore());
    move->SetParent(&twin, m_document.m_arm.get());
    m_document.Push(move);
    // The twin must stay where it was in the world. Its place is now reckoned through the arm,
    // hence the tolerance.
    EXPECT_NEAR(GetPlace(twin), 3, 1e-4);
    Open(scenario::Moves("Group.Lamp", {{0, 0}, {50, 10}}));
    EXPECT_EQ(GetPlace(bolt), 4);
    // A change of group is no edit of the place, so the twin still goes back to 0, in the world
    // and not just within the arm.
    EXPECT_NEAR(GetPlace(twin), 0, 1e-4);
}

TEST_F(LitOwnLookTest, EditsAreKeptWithinTheNewAnimation) {
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    Open(scenario::Moves("Group.Lamp", {{0, 0}, {250, 10}}));
    for (const auto& [before, after] : {std::pair(250, 100), std::pair(40, 40)}) {
        // The edit below lands at the present time, which is held within the new length: 250
        // becomes 100, and 40 stays. The bolt's key at 100 from the first round must not remain in
        // the second.
        keyframer.SetTimePos(float(before), nullptr, true);
        Open(scenario::Moves("Group.Lamp", {{0, 0}, {100, 10}}));
        m_document.Change(*m_document.m_bolt, MakePlace(4));
        EXPECT_EQ(m_document.m_bolt->GetLastKeyTime(), after);
        EXPECT_EQ(keyframer.GetLastKeyTime(), 100);
    }
}

TEST_F(LitOwnLookTest, LabelsAppearAndSectionsCutAtTheirFormerSteps) {
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    Open(scenario::Moves("Group.Lamp", {{0, 0}, {100, 10}}));
    std::vector<std::pair<LitRef<CLitActor>, LitRef<CLitCuttingPlane>>> steps;
    for (const float time : {30, 70}) {
        // The label and the plane belong to the frame at which their creation is pushed, so the
        // time is set first. One composite command brings in both.
        keyframer.SetTimePos(time, nullptr, true);
        steps.emplace_back(CLitQueryText1Point::BuildLabel(
                               {*m_document.m_viewport, {}, LitPlacement::DOCUMENT},
                               LitReference::MakePoint({}, nullptr), LitLabelMode::LABEL),
                           CLitCuttingPlane::Create(GetCore()));
        const LitRef<CLitCmdComposite> step = MakeCompositeStep(GetCore());
        AppendCreation(
            *step, GetCore(),
            std::array<CLitActor*, 2>{steps.back().first.get(), steps.back().second.get()});
        m_document.Push(step);
    }
    // The second step lies behind the end of the shortest one.
    for (const auto& [rate, length, first, before, second] : {std::array{25, 100, 30, 60, 70},
                                                              {50, 200, 60, 120, 140},
                                                              {25, 80, 30, 60, 70},
                                                              {25, 50, 30, 49, 50},
                                                              {50, 200, 60, 99, 100},
                                                              {25, 100, 30, 49, 50}}) {
        // Each row goes on from the one before. Seconds are kept, so frame 70 at 25 a second
        // becomes 140 at 50. The length of 50 pulls the second step to its end, and there it
        // stays: the next row has it at 100 instead of 140, and the last at 50 instead of 70.
        Open(scenario::Moves("Group.Lamp", {{0, 0}, {length, 10}}), rate);
        EXPECT_EQ(keyframer.GetLastKeyTime(), length);
        for (const auto& [time, seen] : {std::pair(0, 0), {first, 1}, {before, 1}, {second, 2}}) {
            SCOPED_TRACE(testing::Message() << time << " of " << length << " at " << rate);
            keyframer.SetTimePos(float(time), nullptr, true);
            // Step i is in force once more than i steps have been reached. One frame before the
            // second, at 49 or 99, only the first may show.
            for (int i = 0; i < 2; ++i) {
                EXPECT_EQ(steps[i].first->GetEffectiveAlpha() > 0, i < seen);
                EXPECT_EQ(steps[i].second->IsClipping(), i < seen);
            }
        }
    }
}

TEST_F(LitOwnLookTest, PartsGetTheirColorsAtTheirFormerStepsAndTheOldAnimationsFadesGo) {
    // The twin has faded out by 50 and stays so, which is why it is at 0 when looked at from 70.
    const QByteArray fade = "<CLitAssyGroup NetGuid='Group.Twin'><Tracks><Track>"
                            "<Key Time='0'><Actor.Alpha Value='255'/></Key>"
                            "<Key Time='50'><Actor.Alpha Value='0'/></Key>"
                            "</Track></Tracks></CLitAssyGroup>";
    Open(scenario::Moves("Group.Lamp", {{0, 0}, {100, 10}}) + fade);
    GetCore().GetKeyframer()->SetTimePos(70, nullptr, true);
    const auto color = Make<CLitPropColor>(u"Actor.Color", BLUE);
    m_document.Change(*m_document.m_bolt, color);
    EXPECT_EQ(m_document.m_twin->GetEffectiveAlpha(), 0);
    // Seen through from the start, but less so for some steps.
    for (const auto& [time, opacity] : {std::pair(0, 90), {20, 200}, {60, 80}}) {
        GetCore().GetKeyframer()->SetTimePos(float(time), nullptr, true);
        m_document.Change(*m_document.m_lamp,
                          Make<CLitPropUChar>(u"Actor.Alpha", std::uint8_t(opacity)));
    }
    // Taken after the last edit, so the live document and both saved copies have to come to the
    // same result.
    const std::vector<LitRef<CLitVornic>> documents = SaveAndOpen();
    Write(scenario::Moves("Group.Lamp", {{0, 0}, {50, 10}}));
    for (const LitRef<CLitVornic>& core : documents) {
        EXPECT_TRUE(core->GetScenarioManager()->LoadScenario(m_file));
        CLitSceneManager& scene = *core->GetSceneManager();
        CLitKAssyGroup &bolt = *scene.FindNodeByPath("Group.Bolt")->AsKGroup(),
                       &twin = *scene.FindNodeByPath("Group.Twin")->AsKGroup(),
                       &lamp = *scene.FindNodeByPath("Group.Lamp")->AsKGroup();
        for (const int time : {0, 20, 50}) {
            core->GetKeyframer()->SetTimePos(float(time), nullptr, true);
            // The color was given at 70, behind the new end, so it comes at 50 and must not show
            // at 20.
            EXPECT_EQ(GetText(bolt, *color) == ToText(*color).toStdString(), time == 50);
            EXPECT_EQ(twin.GetEffectiveAlpha(), 255);
            // The 90 of the start still holds at 20, as the 200 given there is not taken over. The
            // 80 given at 60 comes at the new end.
            EXPECT_EQ(lamp.GetEffectiveAlpha(), time == 50 ? 80 : 90);
        }
        // Neither the edits at 60 and 70 nor the former 100 frames may make the new animation
        // longer.
        EXPECT_EQ(core->GetKeyframer()->GetLastKeyTime(), 50);
    }
}

TEST_F(LitOwnLookTest, TheCameraOfTheFormerAnimationGoesWithIt) {
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    CLitNavigator& navigator = *m_document.m_viewport->GetNavigator();
    for (const float time : {0, 200}) {
        keyframer.SetTimePos(time, nullptr, true);
        // Around what stays in the middle.
        CLitNavigator::View view = navigator.GetView();
        // The view and this frame are copies, so the new origin has to be written back through
        // both before the camera is stored. The origins (0, 9, 9) and (200, 9, 9) give the camera
        // a way to travel.
        CLitFrame eye = view.m_location.GetFrame();
        eye.SetOrigin({time, 9, 9});
        view.m_location.SetFrame(eye, false);
        navigator.SetView(view);
        CLitUICommands(m_document.m_viewport.get(), &GetCore()).StoreCameraInCameraActor(true);
    }
    // Shows that the camera was keyed at all; otherwise the checks below could pass without
    // anything having been removed.
    ASSERT_EQ(keyframer.GetLastKeyTime(), 200);
    Open(scenario::Moves("Group.Lamp", {{0, 0}, {50, 10}}));
    EXPECT_EQ(keyframer.GetLastKeyTime(), 50);
    EXPECT_FALSE(m_document.m_camera->HasTracks());
}

TEST_F(LitOwnLookTest, PartsThatAreLoadedLaterAreAsTheirUserHasMadeThem) {
    const QString path = WriteShop();
    ASSERT_TRUE(
        GetCore().GetIOManager()->SaveByExtension({}, m_folder.filePath("product.vrkXml"), {}));
    const QByteArray user = scenario::Moves("Shop.Group.Bolt", {{0, 4}, {90, 4}}) +
                            scenario::Moves("Shop.Group.Lamp", {{0, 4}});
    // The mark goes on the user's tracks only, as the twin's are appended after the replacing. So
    // the places of the bolt and the lamp are the user's, and the twin's is the old animation's.
    Write(QByteArray(user).replace("<Track>", "<Track OwnLook='1'>") +
          scenario::Moves("Shop.Group.Twin", {{0, 4}}));
    // With the shop's name and beside it, the file serves as the shop's own animation.
    // QFile::rename does not overwrite, so there must be none yet.
    ASSERT_TRUE(QFile::rename(m_file, m_folder.filePath("shop.vrkSce")));
    Write(scenario::Moves("Shop.Group.Lamp", {{0, 5}}));
    // The order matters: the first round loads the new animation and saves the shop, the second
    // only opens what was saved, and both have to end alike.
    for (const bool isSaved : {false, true}) {
        SCOPED_TRACE(isSaved);
        CLitProjectSet::Pending() = LitMake<CLitProjectSet>();
        // Leaves the product out on opening, so that the animation is replaced while the parts it
        // speaks of are not there yet.
        CLitProjectSet::Pending()->SetLoadProduct(false);
        const LitRef<CLitVornic> core = OpenDocument(path);
        CLitSceneManager& scene = *core->GetSceneManager();
        ASSERT_FALSE(scene.FindNodeByPath("Shop.Group"));
        if (!isSaved) {
            EXPECT_TRUE(core->GetScenarioManager()->LoadScenario(m_file));
            ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, path, {}));
        }
        core->GetLoadOnDemandManager()->LoadGroups({scene.FindNodeByPath("Shop")->AsKGroup()});
        scene.GetSceneRoot();
        // The bolt keeps the user's 4. The lamp's 4 gives way to 5, since the new animation places
        // it, and the twin loses the 4 that the old one had brought.
        EXPECT_EQ(GetPlace(*scene.FindNodeByPath("Shop.Group.Bolt")->AsKGroup()), 4);
        EXPECT_EQ(GetPlace(*scene.FindNodeByPath("Shop.Group.Lamp")->AsKGroup()), 5);
        EXPECT_EQ(GetPlace(*scene.FindNodeByPath("Shop.Group.Twin")->AsKGroup()), 0);
        // The new animation has its one key at 0, so the bolt's track up to 90 must not prolong
        // it.
        EXPECT_EQ(core->GetKeyframer()->GetLastKeyTime(), 0);
    }
}

TEST_F(LitOwnLookTest, WhatALinkedProductHasBroughtStaysItsOwn) {
    const QString product = m_folder.filePath("product.vrkXml"), path = WriteShop();
    // The path names the lamp as it is seen from the shop. The call also leaves m_file behind,
    // which is loaded into the shop in both rounds.
    Open(scenario::Moves("Shop.Group.Lamp", {{0, 0}, {50, 10}}));
    for (const float place : {4, 5}) {
        m_document.Change(*m_document.m_bolt, MakePlace(place));
        ASSERT_TRUE(GetCore().GetIOManager()->SaveByExtension({}, product, {}));
        const LitRef<CLitVornic> core = OpenDocument(path);
        const auto& bolt = *core->GetSceneManager()->FindNodeByPath("Shop.Group.Bolt")->AsKGroup();
        EXPECT_EQ(GetPlace(bolt), place);
        EXPECT_TRUE(core->GetScenarioManager()->LoadScenario(m_file));
        core->GetSceneManager()->GetSceneRoot();
        EXPECT_EQ(GetPlace(bolt), place);
        // The second round opens this file, saved when the bolt stood at 4. The product says 5 by
        // then, and that has to win.
        EXPECT_TRUE(core->GetIOManager()->SaveByExtension({}, path, {}));
    }
}

TEST_F(LitOwnLookTest, LinkedProductsMoveAsTheirOwnDocumentsSay) {
    const QString path = WriteShop();
    const auto saveProduct = [this](int length) {
        // A length of 0 opens a scenario without objects, so the product is saved with no moves.
        Open(length > 0 ? scenario::Moves("Group.Bolt", {{0, 0}, {length, 4}}) : QByteArray());
        EXPECT_TRUE(
            GetCore().GetIOManager()->SaveByExtension({}, m_folder.filePath("product.vrkXml"), {}));
    };
    // Others of the shop, from before the product moved at all, and from when it moved otherwise.
    const QString scenario = m_folder.filePath("shop.vrkSce");
    for (const int former : {0, 20}) {
        saveProduct(former);
        // Saving the shop writes shop.vrkSce beside it, which is then put by as an older
        // animation. QFile::copy does not overwrite, hence a file name for each former length.
        ASSERT_TRUE(OpenDocument(path)->GetIOManager()->SaveByExtension({}, path, {}));
        const QString other = m_folder.filePath(QString("former%1.vrkSce").arg(former));
        ASSERT_TRUE(QFile::copy(scenario, other));
        for (const bool isMoved : {false, true}) {
            SCOPED_TRACE(testing::Message() << former << ' ' << isMoved);
            WriteShop();
            saveProduct(30);
            const LitRef<CLitVornic> core = OpenDocument(path);
            CLitSceneManager& scene = *core->GetSceneManager();
            EXPECT_TRUE(core->GetScenarioManager()->LoadScenario(other));
            // The loaded file knows the product without moves or with 20 frames, yet the 30 that
            // the product has now must count.
            EXPECT_EQ(core->GetKeyframer()->GetLastKeyTime(), 30);
            if (isMoved) {
                const auto move = LitMake<CLitKCmdChangeAssy>(core.get());
                move->SetParent(scene.FindNodeByPath("Shop"),
                                scene.FindNodeByPath("Street")->AsGroup());
                core->GetCommandManager()->PushCommand(move);
            }
            // The last time the shop is saved in this round, while its product ends at 30. Below
            // only the product changes, and the shop has to follow it at each opening, down to 0.
            ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, path, {}));
            for (const int length : {30, 40, 0}) {
                saveProduct(length);
                EXPECT_EQ(OpenDocument(path)->GetKeyframer()->GetLastKeyTime(), length);
            }
            // Its animation is missing, not removed.
            ASSERT_TRUE(QFile::remove(m_folder.filePath("product.vrkSce")));
            // Without the product's own file, what the shop has saved counts. That is the 30 from
            // its last save, not the 0 with which the product was saved last.
            EXPECT_EQ(OpenDocument(path)->GetKeyframer()->GetLastKeyTime(), 30);
        }
    }
}
