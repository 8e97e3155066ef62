/*
 * Tests what happens when links are activated: those to markers, views and playback inside the
 * document, and those to files, web pages and other documents outside it. The fixture prepares two
 * views and three markers, and an observer notes the links that the link manager reports. Tests
 * call Activate directly, or Follow where they need the playback to be over, and then compare
 * time, mode, current view or noted links. Tests of outside links route QDesktopServices to a text
 * browser, whose source tells what would have been opened. Others rename markers through undoable
 * commands and check that links keep up.
 */
#include "engine/views/LitLinkManager.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdChangeMarkers.h"
#include "engine/document/managers/LitSelectionHotSpotManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/selection/LitSelectionHotSpot.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/views/LitLinkTarget.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/services/LitErrorManager.h"
#include "Fennix/values/LitLink.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/engine/viewport/ViewportFixture.h"
#include "tests/support/ScriptedPrompts.h"

#include <QDesktopServices>
#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <QTextBrowser>
#include <QTimer>

namespace {

struct NotedLinks : CLitIObsLinkManager {
    void OnLinkActivated(CLitObject*, const CLitLink& link) override { m_links += link.m_strValue; }
    QStringList m_links;
};

class LitLinkManagerTest : public ViewportFixture {
protected:
    void SetUp() override {
        ViewportFixture::SetUp();
        m_core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
        // Without smoothing, a change of view needs no time, so tests can look at the result right
        // after Activate.
        GetManager().SetCameraSmoothTime(0);
        Show();
        for (const char* name : {"First", "Second"}) {
            m_views.push_back(m_core->GetViewManager()->CaptureView(
                *m_viewport, QString::fromLatin1(name), false));
            // Stepping follows the order of this list, and tests use the same order as index:
            // m_views[0] is First, m_views[1] is Second.
            GetManager().GetViews().AddUnique(m_views.back());
        }
        for (const int time : {0, 10, 20})
            m_core->GetKeyframer()->AddMarker(
                LitMake<CLitMarker>(time, QStringLiteral("M%1").arg(time)));
        GetLinks().AddObserver(&*m_noted);
    }
    void TearDown() override {
        // Comes before the base class takes the document apart, while the link manager can still
        // be reached.
        GetLinks().RemoveObserver(&*m_noted);
        ViewportFixture::TearDown();
    }
    /// Until frame 30.
    void Animate(CLitActor& part) {
        const LitRef<CLitIModifier> modifier =
            part.FindModifier(CLitPropIDServer::Instance().GetID(u"Actor.Location"), true);
        const auto track = LitMake<CLitTrack>(modifier);
        track->SetKeyMap(LitMake<CLitKeyMap>());
        for (const int time : {0, 30}) {
            // The part has to be moved first, because the key takes its value from the part's
            // current property: At(0) for key 0 and At(30) for key 30.
            part.SetLocalFrame(At(float(time)));
            track->GetKeyMap()->AddKeyValue(time, part.GetPropertyById(modifier->GetPropertyID()));
        }
        m_core->GetKeyframer()->AddTrack(track);
    }
    CLitLinkManager& GetLinks() { return *m_core->GetLinkManager(); }
    /// To the end of the playback that it begins.
    void Follow(const char* link) {
        GetLinks().Activate(CLitLink(QString::fromLatin1(link)));
        m_core->GetKeyframer()->WaitForEnd();
    }

    std::vector<LitRef<CLitView>> m_views;
    LitValue<NotedLinks> m_noted;
};

} // namespace

TEST_F(LitLinkManagerTest, LeadsThroughTheDocument) {
    const struct {
        const char* link;
        int time;
        int view;
    } cases[] = {{"marker://M10", 10, -1}, {"previous://", 0, -1},  {"marker://none", 0, -1},
                 {"view://Second", 0, 1},  {"next://", 0, 0},       {"first://x", 0, 0},
                 {"last://", 0, 1},        {"marker://M20", 20, -1}};
    const ScriptedPrompts user;
    for (const auto& c : cases) {
        GetLinks().Activate(CLitLink(QString::fromLatin1(c.link)));
        EXPECT_EQ(m_core->GetKeyframer()->GetTime(), float(c.time)) << c.link;
        if (c.view < 0) {
            EXPECT_TRUE(m_core->IsAnimationMode()) << c.link;
        } else {
            EXPECT_FALSE(m_core->IsAnimationMode()) << c.link;
            EXPECT_EQ(m_core->GetCurrentView(), m_views[std::size_t(c.view)].get()) << c.link;
        }
    }
    EXPECT_EQ(m_noted->m_links.size(), qsizetype(std::size(cases)));
}

TEST_F(LitLinkManagerTest, StepsFromTheViewThatTheDocumentOpensWith) {
    // The start view is applied while the document stays in animation mode. The step must
    // nevertheless count from that view and lead to Second, not to the next marker.
    m_core->GetSceneManager()->ApplyStartView(QStringLiteral("First"));
    ASSERT_TRUE(m_core->IsAnimationMode());
    GetLinks().Activate(CLitLink(QStringLiteral("next://")));
    EXPECT_EQ(m_core->GetCurrentView(), m_views[1].get());
}

TEST_F(LitLinkManagerTest, StepsThroughMarkersFromTheOnlyView) {
    GetManager().GetViews().Remove(m_views[1].get());
    Animate(*MakePart(MakeGeode({MakeLitTriangle()})));
    // Keeps the playbacks short: 30 frames at 300 a second take a tenth of a second.
    m_core->GetKeyframer()->SetFPS(300);
    for (const bool isOverAnimation : {true, false})
        for (const auto& [link, time] : {std::pair{"next://", 10}, {"previous://", 0}}) {
            if (isOverAnimation)
                m_core->GetSceneManager()->ApplyStartView(QStringLiteral("First"));
            else
                Follow("view://First");
            // The single view can be reached in two ways: as the start view it lies over the
            // animation, through a link it replaces it. The steps must come out the same from
            // both.
            ASSERT_EQ(m_core->IsViewInAnimation(), isOverAnimation);
            Follow(link);
            EXPECT_EQ(m_core->GetKeyframer()->GetTime(), float(time)) << link;
            EXPECT_TRUE(m_core->IsAnimationMode() && !m_core->IsViewInAnimation()) << link;
        }
}

TEST_F(LitLinkManagerTest, QuickClicksAreAStepEach) {
    // Playback needs something that moves. Without a track the time is reached at once, as
    // LeadsThroughTheDocument expects, and there would be no running playback to click into.
    Animate(*MakePart(MakeGeode({MakeLitTriangle()})));
    const struct {
        const char* start;
        const char* played;
        int time;
    } cases[] = {{"marker://M0", "next://", 20},
                 // The last step is played to its end, and so is one of the whole animation.
                 {"marker://M10", "next://", 20},
                 {"marker://M0", "play://", 10}};
    for (const auto& c : cases) {
        Follow(c.start);
        GetLinks().Activate(CLitLink(QString::fromLatin1(c.played)));
        ASSERT_TRUE(m_core->GetKeyframer()->IsRunning());
        Follow("next://");
        EXPECT_EQ(m_core->GetKeyframer()->GetTime(), float(c.time)) << c.start << ' ' << c.played;
    }
}

TEST_F(LitLinkManagerTest, StepsThroughViewsWhereThereAreNoMarkers) {
    for (const auto& [link, view] : {std::pair{"next://", 0}, {"next://", 1}, {"first://", 0}}) {
        m_core->GetKeyframer()->ClearMarkers();
        GetLinks().Activate(CLitLink(QString::fromLatin1(link)));
        EXPECT_EQ(m_core->GetCurrentView(), m_views[std::size_t(view)].get()) << link;
    }
}

TEST_F(LitLinkManagerTest, SaysWhatLeadsNowhere) {
    // Names that are unknown are dead. A scheme in capitals, one without a name and the bracketed
    // current position are not.
    for (const auto& [link, isDead] : {std::pair{"view://gone", true},
                                       {"view://Second", false},
                                       {"marker://gone", true},
                                       {"marker://M10", false},
                                       {"play://gone", true},
                                       {"playmarkersequence://gone", true},
                                       {"play://M10", false},
                                       {"Play://", false},
                                       {"play://[Current position]", false}}) {
        // The answer in advance has to agree with what following the link does: one message for a
        // dead link, none for a live one.
        EXPECT_EQ(LitHasTarget(*m_core, CLitLink(QString::fromLatin1(link))), !isDead) << link;
        // Made anew for each link, so that the count of texts starts at zero.
        ScriptedPrompts user;
        Follow(link);
        EXPECT_EQ(user.texts.size(), isDead) << link;
    }
    // This one is just asked about and not activated, as that would start a mail program.
    EXPECT_TRUE(LitHasTarget(*m_core, CLitLink(QStringLiteral("Mailto:service@example.com"))));

    m_core->SetErrorManager(LitMake<CLitSErrorManager>());
    ScriptedPrompts user;
    // A host name cannot contain spaces, so QUrl finds no valid address in this, and the user has
    // to get exactly one message.
    GetLinks().Activate(CLitLink(QStringLiteral("http://a mistyped address")));
    EXPECT_EQ(user.texts.size(), 1);
}

TEST_F(LitLinkManagerTest, APartsLinkFindsItsViewUnderAnyName) {
    const auto part = MakePart(MakeGeode({MakeLitTriangle()}));
    const auto link = LitMake<CLitProp<CLitLink>>(u"Link");
    link->SetValue(CLitLink(QStringLiteral("View://Second")));
    part->SetLinkProperty(link.get());
    m_views[1]->SetDisplayName(QStringLiteral("Last"));
    EXPECT_TRUE(part->FollowLink());
    EXPECT_EQ(m_core->GetCurrentView(), m_views[1].get());
}

TEST_F(LitLinkManagerTest, ViewsDoNotRecordWhereAPartsLinkedFileWasFound) {
    const QTemporaryDir folder;
    const QString manual = folder.filePath(QStringLiteral("manual.txt"));
    // Copying /dev/null makes an empty file. Its existence is what counts here, not its content.
    ASSERT_TRUE(QFile::copy(QStringLiteral("/dev/null"), manual));
    // Gives the relative link a folder to be looked up in. The document file itself does not have
    // to exist.
    m_core->SetDocumentPath(folder.filePath(QStringLiteral("a.vrk")));
    const auto part = MakePart<CLitActorMesh>(MakeGeode({MakeLitTriangle()}));
    part->CaptureNeutralSet();
    const std::int32_t id = CLitPropIDServer::Instance().GetID(u"Link");
    dynamic_cast<CLitProp<CLitLink>&>(*part->GetNeutralProperty(id))
        .SetValue(CLitLink(QStringLiteral("manual.txt")));
    // Resetting resolves the link: the neutral value stays manual.txt, while the part now has the
    // full path. The two differ without anybody having changed the link.
    part->ResetToNeutral(id);
    EXPECT_EQ(part->GetLink().m_strValue, manual);
    const LitRef<CLitView> view =
        m_core->GetViewManager()->CaptureView(*m_viewport, QStringLiteral("Third"), false);
    // If the resolved path counted as a change, the view would keep a path that holds on this
    // computer alone.
    EXPECT_FALSE(view->GetRecord(*part, id));
}

TEST_F(LitLinkManagerTest, APartLeadsToTheFileThatWasChosenLast) {
    const QTemporaryDir folder;
    const QString packed = folder.filePath(QStringLiteral("packed.vrk")),
                  corrected = folder.filePath(QStringLiteral("corrected.vrk"));
    ASSERT_TRUE(QFile::copy(QStringLiteral("/dev/null"), packed));
    // The corrected file does not exist yet when the link is set, so at first its name stands for
    // the packed one. Once the file is there and has been chosen, the link has to lead to it and
    // no longer to the packed copy.
    m_core->GetIOManager()->SetResource(corrected, packed);
    const auto part = MakePart<CLitActorMesh>(MakeGeode({MakeLitTriangle()}));
    part->SetLink(CLitLink(corrected));
    ASSERT_TRUE(QFile::copy(QStringLiteral("/dev/null"), corrected));
    m_core->GetIOManager()->SetChosenFile(corrected);
    EXPECT_TRUE(part->FollowLink());
    EXPECT_EQ(m_noted->m_links, QStringList(corrected));
}

TEST_F(LitLinkManagerTest, HotSpotsFindTheirViewUnderAnyName) {
    const auto hotSpot = LitMake<CLitSelectionHotSpot>(m_core.get());
    const auto link = LitMake<CLitProp<CLitLink>>(u"Link");
    link->SetValue(CLitLink(QStringLiteral("view://Second")));
    // The hot spot gets its link as a property, through the modifier for the property's ID.
    hotSpot->FindModifier(link->GetID(), true)->Apply(link.get());
    m_views[1]->SetDisplayName(QStringLiteral("Last"));
    GetLinks().Activate(hotSpot->GetLink());
    EXPECT_EQ(m_core->GetCurrentView(), m_views[1].get());
}

TEST_F(LitLinkManagerTest, LinksGoWithTheirMarkersAlsoWhenTheseSwapNames) {
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    const auto part = MakePart<CLitActorMesh>(MakeGeode({MakeLitTriangle()}));
    part->SetLink(CLitLink(QStringLiteral("Marker://M10")));
    part->CaptureNeutralSet();
    // The markers at 10 and 20 swap names by way of x. The link goes from M10 to x, stays there
    // when the marker at 20 becomes M10, and ends as M20, so that it leads to time 10 throughout.
    const std::pair<int, const char*> names[] = {{10, "x"}, {20, "M10"}, {10, "M20"}};
    for (const auto& [time, name] : names) {
        const auto rename = LitMake<CLitCmdChangeMarkers>(LitRef<CLitKeyframer>(&keyframer));
        rename->RenameMarker(keyframer.FindMarker(time), QString::fromLatin1(name));
        m_core->GetCommandManager()->PushCommand(rename);
        part->FollowLink();
        EXPECT_EQ(keyframer.GetTime(), 10) << name;
        // Back to the start, so that the next FollowLink has to move the time to 10 itself.
        keyframer.SetTimePos(0, nullptr, true);
    }
    // The neutral value was captured with the old name. Resetting to it shows that renaming
    // changes it as well and not just the current link.
    part->ResetToNeutral(CLitPropIDServer::Instance().GetID(u"Link"));
    EXPECT_EQ(part->GetLink().m_strValue, "marker://M20");
    while (m_core->GetCommandManager()->CanUndo())
        m_core->GetCommandManager()->Undo();
    // Undoing brings back the name but not the capital with which the link was first written.
    EXPECT_EQ(part->GetLink().m_strValue, "marker://M10");
}

TEST_F(LitLinkManagerTest, AHotSpotLeadsToItsMarkerAlsoWhenThatWasRenamedWhileAViewWasShown) {
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    const auto hotSpot = LitMake<CLitSelectionHotSpot>(m_core.get());
    m_core->GetHotSpotManager()->Add(hotSpot);
    const auto link = LitMake<CLitProp<CLitLink>>(u"Link");
    link->SetValue(CLitLink(QStringLiteral("marker://M10")));
    hotSpot->FindModifier(link->GetID(), true)->Apply(link.get());
    // Leaves animation mode, so the marker is renamed while a view is in force. Going back to
    // animation mode must not bring back the hot spot's old link.
    Follow("view://Second");
    const auto rename = LitMake<CLitCmdChangeMarkers>(LitRef<CLitKeyframer>(&keyframer));
    rename->RenameMarker(keyframer.FindMarker(10), QStringLiteral("Opened"));
    m_core->GetCommandManager()->PushCommand(rename);
    m_core->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    EXPECT_EQ(hotSpot->GetLink().m_strValue, "marker://Opened");
}

TEST_F(LitLinkManagerTest, LinksStayApartWhenAMarkerIsGivenTheNameOfAnother) {
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    CLitCommandManager& history = *m_core->GetCommandManager();
    const LitRef<CLitActor> parts[] = {MakePart<CLitActorMesh>(MakeGeode({MakeLitTriangle()})),
                                       MakePart<CLitActorMesh>(MakeGeode({MakeLitTriangle()}))};
    // Documents may have two of one name. Its links lead to the first.
    keyframer.AddMarker(LitMake<CLitMarker>(30, QStringLiteral("M10")));
    parts[0]->SetLink(CLitLink(QStringLiteral("marker://M10")));
    parts[1]->SetLink(CLitLink(QStringLiteral("marker://M20")));
    // Each step renames the marker at a time and lists the links that both parts must have
    // afterwards. A name that is taken gets a number: the marker at 10 asks for M20 and becomes
    // "M20 2", so the first part's link does not run into the second's. The name "last" is
    // numbered too, although no marker here has it.
    const struct {
        int time;
        const char* name;
        const char* links[2];
    } steps[] = {{30, "free", {"marker://M10", "marker://M20"}},
                 {10, "M20", {"marker://M20 2", "marker://M20"}},
                 {0, "M20", {"marker://M20 2", "marker://M20"}},
                 {10, "Opened", {"marker://Opened", "marker://M20"}},
                 {20, "Opened", {"marker://Opened", "marker://Opened 2"}},
                 {10, "last", {"marker://last 2", "marker://Opened 2"}}};
    // Takes the array by reference to keep its size of two, one link for each part.
    const auto expectLinks = [&parts](const char* const(&links)[2], const char* when) {
        for (int i = 0; i < 2; ++i)
            EXPECT_EQ(parts[i]->GetLink().m_strValue.toStdString(), links[i]) << when;
    };
    for (const auto& step : steps) {
        const auto rename = LitMake<CLitCmdChangeMarkers>(LitRef<CLitKeyframer>(&keyframer));
        rename->RenameMarker(keyframer.FindMarker(step.time), QString::fromLatin1(step.name));
        history.PushCommand(rename);
        expectLinks(step.links, step.name);
    }
    // After step i is undone, the links of step i - 1 must hold. With six steps i runs from 5 down
    // to 1, which leaves the first step to the Undo below, since no row describes the state before
    // it.
    for (std::size_t i = std::size(steps); i-- > 1;) {
        history.Undo();
        expectLinks(steps[i - 1].links, "undone");
    }
    history.Undo();
    expectLinks({"marker://M10", "marker://M20"}, "all undone");
    // Redoing has to give the same numbered names as the first time, not count further.
    for (const auto& step : steps) {
        history.Redo();
        expectLinks(step.links, "redone");
    }
}

TEST_F(LitLinkManagerTest, OnlyMarkersWithoutLinksBecomeNamelessAndPlaybackDoesNotBeginThere) {
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    const auto part = MakePart<CLitActorMesh>(MakeGeode({MakeLitTriangle()}));
    part->SetLink(CLitLink(QStringLiteral("play://M20")));
    Animate(*part);
    // All three are asked to give up their names. The markers at 0 and 10 do, but the one at 20
    // keeps M20, because the part's link names it.
    for (const auto& [time, name] : {std::pair{0, ""}, {10, ""}, {20, "M20"}}) {
        const auto rename = LitMake<CLitCmdChangeMarkers>(LitRef<CLitKeyframer>(&keyframer));
        rename->RenameMarker(keyframer.FindMarker(time), QString());
        m_core->GetCommandManager()->PushCommand(rename);
        EXPECT_EQ(keyframer.FindMarker(time)->GetLabel(), QLatin1String(name)) << time;
    }
    EXPECT_EQ(part->GetLink().m_strValue, "play://M20");
    // Time 12 lies between the nameless marker at 10 and M20. The sequence has to play on from
    // there to 20.
    keyframer.SetTimePos(12, nullptr, true);
    Follow("playmarkersequence://");
    EXPECT_EQ(keyframer.GetTime(), 20);
}

TEST_F(LitLinkManagerTest, PlaysUpToAMarkerAlsoWherePlaybackLoops) {
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    const auto part = MakePart(MakeGeode({MakeLitTriangle()}));
    Animate(*part);
    // The animation has to go on behind the last marker at 20. Otherwise stopping at the marker
    // could not be told from stopping at the end.
    ASSERT_EQ(keyframer.GetLastKeyTime(), 30);
    keyframer.SetFPS(300);
    // Looping is a static setting that all keyframers share, so the old value is kept and put back
    // at the end.
    const bool looping = CLitKeyframer::IsLooping();
    CLitKeyframer::SetLooping(true);
    QTimer patience;
    // A playback that misses its marker would loop forever and WaitForEnd would not return. After
    // five seconds this rewinds it, and the comparison of the time fails instead of the test
    // hanging.
    patience.callOnTimeout([&keyframer] { keyframer.StopAndRewind(); });
    patience.start(5000);
    for (const auto& [link, time] : {std::pair{"next://", 10.0f}, std::pair{"last://", 20.0f}}) {
        keyframer.GoToStart();
        Follow(link);
        EXPECT_EQ(keyframer.GetTime(), time) << link;
    }
    // Behind the end comes the beginning.
    keyframer.GoToEnd();
    // From 30 the playback goes round to the beginning and has to stop at 10, the first marker
    // after it.
    Follow("playmarkersequence://");
    EXPECT_EQ(keyframer.GetTime(), 10);
    CLitKeyframer::SetLooping(looping);
}

TEST_F(LitLinkManagerTest, EachPlaybackEndsBeforeTheNextBegins) {
    // Clicks a link from within the playback's own notifications, where starting the next playback
    // could easily nest in the one that is running. m_nOpen counts playbacks that have begun but
    // not ended, and m_nDeepest keeps its highest value.
    struct Clicking : CLitIObsKeyframer {
        void OnPlayBegin(CLitObject*, float) override {
            m_nDeepest = std::max(m_nDeepest, ++m_nOpen);
        }
        void OnPlayEnd(CLitObject*, float) override { --m_nOpen; }
        void OnPlayTimeChanged(CLitObject*, float) override {
            // Counts down from 5, so the first five changes of time click and the next one stops
            // the playback.
            if (m_nClicks-- > 0)
                m_pLinks->Activate(CLitLink(QStringLiteral("play://M10")));
            else
                m_pKeyframer->Stop();
        }
        // Both pointers have no initial value and must be set before the observer is added.
        CLitLinkManager* m_pLinks;
        CLitKKeyframer* m_pKeyframer;
        int m_nOpen = 0, m_nDeepest = 0, m_nClicks = 5;
    };
    const auto part = MakePart(MakeGeode({MakeLitTriangle()}));
    Animate(*part);
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    LitValue<Clicking> clicking;
    clicking->m_pLinks = &GetLinks();
    clicking->m_pKeyframer = &keyframer;
    keyframer.AddObserver(&*clicking);
    GetLinks().Activate(CLitLink(QStringLiteral("play://M10")));
    // The end of one playback may be the beginning of another, so a single WaitForEnd might return
    // too early.
    while (clicking->m_nOpen > 0)
        keyframer.WaitForEnd();
    keyframer.RemoveObserver(&*clicking);
    // One activation from the test and five from the observer make 6.
    EXPECT_EQ(m_noted->m_links.size(), 6);
    EXPECT_EQ(clicking->m_nDeepest, 1);
    EXPECT_EQ(clicking->m_nOpen, 0);
    EXPECT_FALSE(keyframer.IsRunning());
}

TEST_F(LitLinkManagerTest, OtherProgramsCannotSaveInFilesThatGoWithTheDocument) {
    QTextBrowser browser;
    // File links now arrive in the browser's setSource, so no program is started and source()
    // tells what was opened.
    QDesktopServices::setUrlHandler(QStringLiteral("file"), &browser, "setSource");
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    // The folders belong to the preferences of the whole process and are put back below.
    const QString work = preferences.GetPathFolderWork(), cache = preferences.GetPathFolderCache();
    const QTemporaryDir folder;
    preferences.SetPathFolderWork(folder.filePath(QStringLiteral("work")));
    preferences.SetPathFolderCache(folder.filePath(QStringLiteral("cache")));
    // The first two lie in the program's work and cache folders, the third outside both, like a
    // file of the user's own.
    for (const char* const place : {"work", "cache", "own"}) {
        const QString pump = folder.filePath(QString(place) + "/pump"),
                      list = pump + "/checklist.txt";
        ASSERT_TRUE(QDir().mkpath(pump) && QFile::copy(QStringLiteral("/dev/null"), list));
        // Writable to begin with, so that a missing permission afterwards must come from
        // activating the link.
        ASSERT_TRUE(QFile::setPermissions(list, QFile::ReadOwner | QFile::WriteOwner));
        for (const QString& target : {pump, list}) {
            GetLinks().Activate(CLitLink(target));
            EXPECT_EQ(browser.source(), QUrl::fromLocalFile(target));
        }
        // The administrator may write anything, so only the permissions tell.
        EXPECT_EQ(QFile::permissions(list).testFlag(QFile::WriteOwner), QString(place) == "own")
            << place;
        // A folder still takes files.
        EXPECT_TRUE(QFile::permissions(pump).testFlag(QFile::WriteOwner));
    }
    preferences.SetPathFolderWork(work);
    preferences.SetPathFolderCache(cache);
    // The handler refers to the local browser and so has to go before it does.
    QDesktopServices::unsetUrlHandler(QStringLiteral("file"));
}

// In the author's folder to the chapter itself, where he goes on working, else to the packed one.
TEST_F(LitLinkManagerTest, LeadsToChaptersWhereTheirAuthorHasThem) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("a.vrk"), contents = folder.filePath("contents.vrk");
    const LitRef<CLitVornic> chapter = MakeDocument(), author = MakeDocument();
    for (const LitRef<CLitVornic>& core : {chapter, author}) {
        core->GetSceneManager()->CreateScene();
        AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), "part", "Part", 1);
        TakeInEverything(*core);
    }
    ASSERT_TRUE(chapter->GetIOManager()->SaveByExtension({}, file, {}));
    const auto link = LitMake<CLitProp<CLitLink>>(u"Link");
    link->SetValue(CLitLink("file://" + file));
    // The link is stored in the part's neutral value, so that it is there after loading without
    // any view.
    author->GetSceneManager()->FindNodeByPath("part")->AsActor()->SetNeutralValue(link.get());
    ASSERT_TRUE(author->GetIOManager()->SaveByExtension({}, contents, {}));

    m_core->GetIOManager()->OpenModel(contents);
    m_core->GetSceneManager()->UpdateScene();
    const auto follow = [&] {
        m_core->GetSceneManager()->FindNodeByPath("part")->AsActor()->FollowLink();
        // value(0) is an empty string if nothing was noted, so a link that is not followed counts
        // as a miss.
        return m_noted->m_links.value(0) == file;
    };
    EXPECT_TRUE(follow());
    m_noted->m_links.clear();
    // With the chapter gone from its place, the same link must lead to another file, and one that
    // exists.
    ASSERT_TRUE(QFile::rename(file, folder.filePath("b.vrk")));
    EXPECT_FALSE(follow());
    EXPECT_TRUE(QFile::exists(m_noted->m_links.value(0)));
}

// Saved as loose files with its chapters beside it.
TEST_F(LitLinkManagerTest, LeadsFromChaptersBackToTheLooseDocumentBesideThem) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("a.vrk"), contents = folder.filePath("contents.vrk"),
                  loose = folder.filePath("sent/contents.vrkXml");
    ASSERT_TRUE(QDir(folder.path()).mkdir("sent"));
    const LitRef<CLitVornic> chapter = MakeDocument(), author = MakeDocument();
    // Links the part to the given file and saves the document at the given place, with the kind of
    // file taken from the extension.
    const auto save = [](const CLitVornic& core, const QString& place, const QString& linked) {
        const auto link = LitMake<CLitProp<CLitLink>>(u"Link");
        link->SetValue(CLitLink("file://" + linked));
        core.GetSceneManager()->FindNodeByPath("part")->AsActor()->SetNeutralValue(link.get());
        ASSERT_TRUE(core.GetIOManager()->SaveByExtension({}, place, {}));
    };
    for (const LitRef<CLitVornic>& core : {chapter, author}) {
        core->GetSceneManager()->CreateScene();
        AddPart(*core, *core->GetSceneManager()->GetAssyRoot(), "part", "Part", 1);
        TakeInEverything(*core);
    }
    // The two documents link to each other, so one has to exist before the other can be saved with
    // its link. Contents is written here without a link and again below with one.
    ASSERT_TRUE(author->GetIOManager()->SaveByExtension({}, contents, {}));
    save(*chapter, file, contents);
    save(*author, contents, file);
    save(*OpenDocument(contents), loose, file);

    // The test does not put a chapter into this folder itself: saving the loose document has to
    // have brought it along.
    m_core->GetIOManager()->OpenModel(folder.filePath("sent/a.vrk"));
    m_core->GetSceneManager()->UpdateScene();
    m_core->GetSceneManager()->FindNodeByPath("part")->AsActor()->FollowLink();
    // The chapter was saved with a link to contents.vrk in the folder above. From its new place it
    // must find the loose file beside it, which has another extension.
    EXPECT_EQ(m_noted->m_links.value(0), loose);
}

TEST_F(LitLinkManagerTest, LeavesDocumentsToOthersAndProgramsAlone) {
    const QTemporaryDir folder;
    const QString document = folder.filePath(QStringLiteral("other.vrk"));
    const QString program = folder.filePath(QStringLiteral("program.sh"));
    const QString trace = folder.filePath(QStringLiteral("trace"));
    // Both files hold a script that would create the trace file, but just the program may be
    // executed. If either were run, the trace would give it away.
    for (const QString& path : {document, program}) {
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write("#!/bin/sh\ntouch " + trace.toUtf8() + "\n");
        file.setPermissions(QFile::ReadOwner | QFile::WriteOwner |
                            (path == program ? QFile::ExeOwner : QFile::Permissions()));
    }
    GetLinks().Activate(CLitLink(QStringLiteral("file://") + document));
    GetLinks().Activate(CLitLink(program));
    GetLinks().Activate(CLitLink());
    // The empty link was activated too but is not reported.
    EXPECT_EQ(m_noted->m_links, QStringList({document, program}));
    // Gives a process that was started by mistake time to leave its trace.
    runEvents(100);
    EXPECT_FALSE(QFile::exists(trace));

    // Stands in for the system's programs.
    QTextBrowser browser;
    for (const char* scheme : {"file", "http"})
        QDesktopServices::setUrlHandler(scheme, &browser, "setSource");
    // Other spellings of the same local path must not get the program past the check. Like the
    // project file below, it must not reach the browser either.
    for (const char* scheme : {"FILE://", "File://localhost"})
        GetLinks().Activate(CLitLink(scheme + program));
    const QString project = folder.filePath("pump.vrkproj");
    ASSERT_TRUE(QFile::copy("/dev/null", project));
    GetLinks().Activate(CLitLink("file://" + project));
    EXPECT_TRUE(browser.source().isEmpty());

    // On memory sticks every file may be executed.
    const QString manual = folder.filePath(QStringLiteral("The 5% manual.txt"));
    ASSERT_TRUE(QFile::copy(QStringLiteral("/dev/null"), manual));
    ASSERT_TRUE(QFile::setPermissions(manual, QFile::ReadOwner | QFile::ExeOwner));
    // The name has a space and a percent sign. One link has them as they are, the other encoded as
    // %20 and %25, and both must lead to the same file.
    for (const QString& link :
         {"file://" + manual, QUrl::fromLocalFile(manual).toString(QUrl::FullyEncoded)}) {
        // Empties the source, so that a link that does nothing cannot pass on the result of the
        // one before.
        browser.setSource({});
        GetLinks().Activate(CLitLink(link));
        EXPECT_EQ(browser.source(), QUrl::fromLocalFile(manual)) << link.toStdString();
    }
    // What is called the same beside the document has nothing to do with a page.
    m_core->SetDocumentPath(document);
    for (const QString page :
         {"www.example.invalid", "www.example.invalid/program.sh", "www.example.invalid/pump "}) {
        GetLinks().Activate(CLitLink(page));
        // The address that is opened gets a scheme and loses the blank at its end, while observers
        // get the link unchanged.
        EXPECT_EQ(browser.source(), QUrl("http://" + page.trimmed()));
        EXPECT_EQ(m_noted->m_links.last(), page) << "as the document has it";
    }
    GetLinks().Activate(CLitLink("www.example.invalid/other.vrk"));
    EXPECT_EQ(m_noted->m_links.last(), "www.example.invalid/other.vrk");
    // Asks for the address of a document on the web, which is completed and trimmed in the same
    // way.
    EXPECT_EQ(CLitLinkManager::GetDocument(CLitLink("www.example.invalid/other.vrk ")),
              "http://www.example.invalid/other.vrk");
    GetLinks().Activate(CLitLink("file://The 5% manual.txt "));
    EXPECT_EQ(browser.source(), QUrl::fromLocalFile(manual));
    for (const char* scheme : {"file", "http"})
        QDesktopServices::unsetUrlHandler(scheme);
}
