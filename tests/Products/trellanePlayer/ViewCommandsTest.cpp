/*
 * Drives a whole player on a sample document through commands, keys in the view list and real
 * input, and compares what is seen before and after. See and SeeAll turn the state into named
 * numbers, and Compare tells how two such states differ, so a test mostly expects an empty string.
 * Commands go through Run, and CountSteps tells whether one was recorded for undo. Each test gets
 * a player and a document of its own, but within a test every call builds on the state that the
 * one before has left.
 */
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/actors/ground/LitActorGround.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/measurements/tools/LitQueryText1Point.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitCADView.h"
#include "engine/views/LitLinkManager.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitProp.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/values/LitLink.h"
#include "gui/panels/LitViewListCtrl.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitTimelineDlg.h"
#include "Products/trellanePlayer/MainFrame.h"
#include "Products/trellanePlayer/TrellanePlayerApp.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/samples/SampleDocument.h"
#include "tests/support/RealInput.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QSlider>
#include <QTimer>

#include <gtest/gtest.h>

#include <array>
#include <map>
#include <random>
#include <set>

namespace {

// So long that the playing of views can't go on by itself during a test; Escape has to end it.
constexpr int HOUR = 3'600'000; // ms

/// Numbers by what they tell of.
using Look = std::map<std::string, std::vector<double>>;

/// The first few things that differ; empty when there are none.
std::string Compare(const Look& seen, const Look& wanted) {
    std::ostringstream text;
    int count = 0;
    // Goes by the names in wanted, so a name that only seen has is passed over. Tests use this to
    // leave something out of a comparison by erasing it from the wanted side.
    for (const auto& [name, values] : wanted) {
        const auto found = seen.find(name);
        if (found == seen.end()) continue; // the mode tells
        // The tolerance grows with the wanted value, as matrices mix small rotations with large
        // distances: 0.001 around 0, but 0.011 at 1000.
        const auto [is, was] = std::ranges::mismatch(found->second, values, [](double a, double b) {
            return std::abs(a - b) < 1e-3 + 1e-5 * std::abs(b);
        });
        // The first four names that differ are written. At the fifth, count is 5 and the text
        // stays as it is, which keeps a failure readable when a whole assembly is out of place.
        if (was != values.end() && ++count < 5)
            text << name << ": " << *is << " instead of " << *was << "; ";
    }
    return text.str();
}

class ViewCommandsTest : public testing::Test {
protected:
    // A fatal failure in here skips the body of the test, while TearDown still runs.
    void SetUp() override {
        const QString path = m_folder.filePath("sample.vrk");
        ASSERT_TRUE(WriteSample(path));
        ASSERT_TRUE(m_player.InitInstance({path}));
        ASSERT_TRUE(showActive(GetFrame()));
        ASSERT_TRUE(waitFor([this] {
            return GetFrame().GetView() && GetFrame().GetView()->GetViewport()->WasPainted();
        }));
        // The keyboard was given to the view. If it came later, a pane would lose it again.
        ASSERT_TRUE(sendAndHandle({"sleep", "0"}));
        // Tests read the camera right after a command. Those that are to cover a smooth move set a
        // time of their own later.
        GetViewports().SetCameraSmoothTime(0);
    }
    void TearDown() override { m_player.ExitInstance(); }

    CMainFrame& GetFrame() { return *m_player.GetMainFrame(); }
    CLitVornic& GetCore() { return *GetFrame().GetVornic(); }
    CLitViewportManager& GetViewports() { return *GetCore().GetViewportManager(); }
    CLitViewListCtrl& GetList() { return *GetFrame().findChild<CLitViewListCtrl*>(); }
    // An undone step doesn't count any more, so the number after an undo is again the one from
    // before the command.
    std::size_t CountSteps() { return GetCore().GetCommandManager()->GetDoneCount(); }
    /// To the end of the playback that it begins.
    void Run(int command) {
        GetFrame().GetCommands().Run(command);
        // Playback outlasts the command that begins it. Events are still handled during this wait,
        // which is how the timers of some tests get to interrupt it.
        if (command == COMMAND_PLAY) GetCore().GetKeyframer()->WaitForEnd();
    }
    /// In one step of its own.
    LitRef<CLitText> AddLabel() {
        const LitRef<CLitText> label = CLitQueryText1Point::BuildLabel(
            {*GetCore().GetCurrentViewport(), QPoint(300, 200), LitPlacement::DOCUMENT},
            LitReference::MakePoint({}, nullptr), LitLabelMode::LABEL);
        // The label is built on its own first; the composite carries its creation into the
        // document, so that one undo takes it away again.
        const LitRef<CLitCmdComposite> step = MakeCompositeStep(GetCore());
        AppendCreation(*step, GetCore(), std::array<CLitActor*, 1>{label.get()});
        CommitStep(GetCore(), step);
        return label;
    }
    void ChooseView(int row) {
        // Marking the row isn't enough, it is the Return key that opens the view. One test marks a
        // row without the key in order to update that view from what is on the screen. The event
        // is sent rather than posted, so it has been handled when this returns.
        GetList().setCurrentRow(row, QItemSelectionModel::ClearAndSelect);
        QKeyEvent key(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
        QCoreApplication::sendEvent(&GetList(), &key);
    }

    /// What the user sees of the document.
    Look See() {
        CLitSceneManager& scene = *GetCore().GetSceneManager();
        // Comes before anything is read, so that the places below include changes that were still
        // waiting.
        scene.GetAssyRoot()->PublishChanges();
        Look look;
        const auto addPlace = [&look](const std::string& name, const CLitFrame& frame) {
            for (int i = 0; i < 16; ++i)
                look[name].push_back(frame.GetMatrix()[i]);
        };
        const CLitCamera& camera = *GetCore().GetCurrentViewport()->GetCamera();
        addPlace("camera", camera.GetFrame());
        // The second number depends on the first: {1, field of view} for a perspective camera and
        // {0, size} for an orthographic one. The value that the current kind of camera doesn't use
        // is left out.
        look["lens"] = {double(camera.IsPerspective()),
                        camera.IsPerspective() ? camera.GetFieldOfView() : camera.GetOrthoSize()};
        look["render mode"] = {double(GetViewports().GetRenderMode())};
        LitActorList actors;
        scene.GetAllActors(actors);
        for (CLitActor* const actor : actors) {
            const std::string name = actor->GetIdent().toStdString();
            // Noted for each actor, also for a hidden one. Place and colour follow just for
            // visible meshes, so a part that disappears is told by its mode and not by its missing
            // entries.
            look["mode of " + name] = {double(actor->GetVisibilityMode())};
            if (!actor->IsVisible() || !actor->IsMesh()) continue;
            addPlace("place of " + name, actor->GetWorldFrame());
            CLitMaterial material;
            const CLitColor& color = actor->GetMaterial(material).m_diffuse;
            // Red and alpha are what is taken of the colour; a change in green or blue alone
            // doesn't show up in a comparison.
            look["colour of " + name] = {double(color.m_nRed), double(color.m_nAlpha)};
        }
        return look;
    }
    /// And of the window around it.
    Look SeeAll() {
        // For tests in which undo has to bring back the time, the marked row and the sheet too.
        // Where the same picture may be reached at another time or from another row, See is the
        // one to compare.
        Look look = See();
        look["time"] = {GetCore().GetKeyframer()->GetTime()};
        look["marked view"] = {double(GetList().currentRow())};
        const CLitViewport& viewport = *GetCore().GetCurrentViewport();
        look["sheet"] = {viewport.GetZoom(), viewport.GetPan()[0], viewport.GetPan()[1]};
        return look;
    }

    void SelectSomeParts() {
        LitActorList actors;
        GetCore().GetSceneManager()->GetAllActors(actors);
        std::erase_if(actors, [](const CLitActor* actor) { return !actor->IsMesh(); });
        // Sorted by name, so that the choice doesn't depend on the order in which the scene lists
        // its actors.
        std::ranges::sort(actors, std::less(), &CLitActor::GetIdent);
        const auto selection = LitMake<CLitSelection>();
        // Takes the parts 0, 7, 14 and so on: three of 15. Some parts are thus selected and most
        // are not, which gives hiding, isolating and inverting something to do on both sides.
        for (std::size_t i = 0; i < actors.size(); i += 7)
            selection->Add(actors[i]);
        GetCore().GetSelectionManager()->SetSelection(*selection);
    }

    /// Each of the commands, in any order, is one step back and one forth.
    void ExpectSingleSteps(const std::vector<int>& commands, int count) {
        // A fixed seed, and a remainder instead of a standard distribution, whose results differ
        // between libraries: the same commands come in the same order on each run and platform.
        std::mt19937 random(1);
        std::string done;
        for (int i = 0; i < count; ++i) {
            const int command = commands[random() % commands.size()];
            // Goes into the failure messages, as the state depends on all the commands so far and
            // not just on the last one.
            done += ' ' + std::to_string(command);
            const Look before = SeeAll();
            const std::size_t steps = CountSteps();
            Run(command);
            const Look after = SeeAll();
            // A command may go unrecorded, but then it must not have changed anything that is
            // seen. There is nothing to undo in that case, and an undo here would take back an
            // earlier command.
            if (CountSteps() == steps) {
                EXPECT_EQ(Compare(after, before), "") << "unrecorded:" << done;
                continue;
            }
            Run(COMMAND_UNDO);
            EXPECT_EQ(CountSteps(), steps) << done;
            EXPECT_EQ(Compare(SeeAll(), before), "") << "undone:" << done;
            Run(COMMAND_REDO);
            EXPECT_EQ(Compare(SeeAll(), after), "") << "redone:" << done;
            // After the rounds with i at 19, 39 and so on the history begins anew, unless that
            // round recorded nothing and was left above. The number of steps is read again in each
            // round, so none is carried over the clearing.
            if (i % 20 == 19) GetCore().GetCommandManager()->ClearHistory();
        }
    }

    // Declared before the player, so that the folders are there when it is constructed and outlast
    // it when the members are destroyed in reverse order.
    QTemporaryDir m_folder;
    UserFolder m_user;
    CtrellanePlayerApp m_player;
};

} // namespace

TEST_F(ViewCommandsTest, a_view_looks_the_same_wherever_one_comes_from) {
    const int count = GetList().count();
    std::vector<Look> looks;
    for (int view = 0; view < count; ++view) {
        // Each reference is taken from the same place, the start of the animation. A view that
        // leaves something as it was would otherwise get a reference that depends on the view
        // before.
        Run(COMMAND_REWIND);
        ChooseView(view);
        looks.push_back(See());
    }
    for (const std::uint32_t smoothTime : {0u, 2u}) {
        GetViewports().SetCameraSmoothTime(smoothTime);
        for (int to = 0; to < count; ++to) {
            const Look& wanted = looks[std::size_t(to)];
            // Without smoothing each pair of views is tried. With it, the views 0, 3, 6 and so on
            // are enough to come from, as the moves take time.
            for (int from = 0; from < count; from += smoothTime ? 3 : 1) {
                ChooseView(from);
                ChooseView(to);
                EXPECT_EQ(Compare(See(), wanted), "") << from << " to " << to;
                Run(COMMAND_UNDO);
                EXPECT_EQ(Compare(See(), looks[std::size_t(from)]), "") << to << " back " << from;
                EXPECT_EQ(GetList().currentRow(), from);
            }
            // From the middle of the animation, and back into it.
            Run(COMMAND_REWIND);
            // Goes one marker further for each view: view 0 is opened from the start of the
            // animation, view 3 from the third marker.
            for (int marker = 0; marker < to; ++marker)
                Run(COMMAND_NEXT_MARKER);
            const Look animation = See();
            ChooseView(to);
            EXPECT_EQ(Compare(See(), wanted), "") << "from a marker to " << to;
            // Sets the mode directly instead of running a rewind, which would go to the start and
            // not to the marker.
            GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
            EXPECT_EQ(Compare(See(), animation), "") << "back to the marker from " << to;
        }
    }
}

TEST_F(ViewCommandsTest, the_animation_shows_the_same_after_any_view) {
    Run(COMMAND_SHOW_ALL);
    Run(COMMAND_FORWARD);
    Look end = See();
    // A view may leave the camera elsewhere, and that is no fault of the animation. Once it is
    // erased from the wanted look, Compare doesn't ask for it; the lens is still compared.
    end.erase("camera");
    Run(COMMAND_REWIND);
    Look start = See();
    start.erase("camera");
    // Per view and way there are three rounds, each of which shows the view again first: forward
    // to the end, rewind from the end, and rewind when the time is at the start already and just
    // the view has to go.
    for (int view = 0; view < GetList().count(); ++view)
        for (const bool fromMenu : {false, true})
            for (const int command : {COMMAND_FORWARD, COMMAND_REWIND, COMMAND_REWIND}) {
                // The two ways lead to different states: the menu lays the view over the
                // animation, while the list leaves animation mode. Many of the tests below try
                // both for this reason.
                fromMenu ? Run(COMMAND_FIRST_VIEW + view) : ChooseView(view);
                Run(command);
                // Both references were taken with everything shown, so what the view has hidden
                // must be shown before comparing.
                Run(COMMAND_SHOW_ALL);
                EXPECT_EQ(Compare(See(), command == COMMAND_FORWARD ? end : start), "")
                    << view << ' ' << fromMenu << ' ' << command;
            }
}

TEST_F(ViewCommandsTest, every_command_is_one_step_that_comes_back_exactly) {
    SelectSomeParts();
    std::vector<int> commands{
        COMMAND_SHOW_ALL,        COMMAND_INVERT_VISIBILITY, COMMAND_INVERT_VISIBILITY_WITH_GHOST,
        COMMAND_UNGHOST,         COMMAND_ISOLATE_SELECTION, COMMAND_ISOLATE_SELECTION_WITH_GHOSTS,
        COMMAND_HIDE_SELECTION,  COMMAND_GHOST_SELECTION,   COMMAND_ZOOM_FIT_ALL,
        COMMAND_ZOOM_SELECTION,  COMMAND_PERSPECTIVE_MODE,  COMMAND_FRONT_BACK,
        COMMAND_CUSTOM_VIEW_1,   COMMAND_RENDER_SMOOTH,     COMMAND_RENDER_WIREFRAME,
        COMMAND_RENDER_TECHNICAL};
    for (int view = 0; view < GetList().count(); ++view)
        commands.push_back(COMMAND_FIRST_VIEW + view);
    std::vector<int> timed = commands;
    // The next marker is listed twice and so is drawn twice as often as the previous one, which
    // leads the run on through the animation.
    timed.insert(timed.end(), {COMMAND_NEXT_MARKER, COMMAND_NEXT_MARKER, COMMAND_PREVIOUS_MARKER,
                               COMMAND_REWIND, COMMAND_FORWARD});
    ExpectSingleSteps(timed, 150);
    // From here on a view is shown and the commands that move the time are left out. Going to the
    // next or previous view is tried in their place.
    ChooseView(0);
    commands.insert(commands.end(), {COMMAND_GO_TO_NEXT_VIEW, COMMAND_GO_TO_PREVIOUS_VIEW});
    ExpectSingleSteps(commands, 100);
    // The same with a camera that takes time to move: an undo or redo may then follow while the
    // move has only just begun.
    GetViewports().SetCameraSmoothTime(2);
    ExpectSingleSteps(commands, 15);
}

TEST_F(ViewCommandsTest, the_sheet_comes_into_the_window_with_what_is_fitted_and_goes_with_undo) {
    CLitViewport& viewport = *GetCore().GetCurrentViewport();
    SelectSomeParts();
    // Zoom 1 and no pan, in the order in which SeeAll notes the sheet.
    const std::vector<double> whole{1, 0, 0};
    // So that parts of it are out of the window, and so that it is all there.
    for (const auto& [zoom, pan] : {std::pair{0.5f, 0.0f}, {1.0f, 250.0f}, {2.0f, 0.0f}})
        for (const int command : {COMMAND_ZOOM_FIT_ALL, COMMAND_ZOOM_SELECTION, COMMAND_FRONT_BACK,
                                  COMMAND_CUSTOM_VIEW_1, COMMAND_ISOLATE_SELECTION}) {
            SCOPED_TRACE(std::to_string(command) + " at " + std::to_string(zoom));
            viewport.SetZoom(zoom, false);
            viewport.SetPan({pan, 0});
            const Look before = SeeAll();
            const std::size_t steps = CountSteps();
            Run(command);
            const Look after = SeeAll();
            // At zoom 0.5, or at zoom 1 with a pan of 250, the sheet is brought back to {1, 0, 0}.
            // At zoom 2 it stays as it was set. The values are set or copied and not calculated,
            // so they can be compared exactly.
            EXPECT_EQ(after.at("sheet"), zoom > 1 ? before.at("sheet") : whole);
            Run(COMMAND_UNDO);
            EXPECT_EQ(CountSteps(), steps);
            EXPECT_EQ(Compare(SeeAll(), before), "");
            Run(COMMAND_REDO);
            EXPECT_EQ(Compare(SeeAll(), after), "");
            // Takes the redone command back, so that the next one doesn't start from its camera or
            // visibility.
            Run(COMMAND_UNDO);
        }
}

TEST_F(ViewCommandsTest, a_look_at_something_takes_no_undo_away) {
    using Way = std::pair<const char*, std::function<void()>>;
    const auto sliders = GetFrame().findChildren<QSlider*>();
    // The window has several sliders; the one of the timeline is known by the type of its parent.
    const auto timeline = std::ranges::find_if(sliders, [](const QSlider* slider) {
        return dynamic_cast<const CLitTimelineDlg*>(slider->parentWidget());
    });
    ASSERT_NE(timeline, sliders.end());
    QSlider& slider = **timeline;
    const Way looks[] = {
        {"view", [&] { ChooseView(1); }},
        {"marker",
         [&] { GetCore().GetLinkManager()->Activate(CLitLink("marker://Open the housing")); }},
        {"view", [&] { ChooseView(2); }},
        {"Rewind", [&] { Run(COMMAND_REWIND); }},
        {"view", [&] { ChooseView(3); }},
        {"timeline",
         [&] {
             // Setting a value emits neither of these two signals, so a drag by the user is
             // imitated with press, move and release in this order.
             Q_EMIT slider.sliderPressed();
             slider.setValue(30);
             Q_EMIT slider.sliderReleased();
         }},
        {"view", [&] { ChooseView(0); }},
        {"Pause", [&] { Run(COMMAND_PAUSE); }},
    };
    // Each edit is made where the look before it has led to.
    struct Step {
        // A state to come back to: what had just been done, how many steps were recorded by then,
        // whether the animation was on, and what was seen.
        std::string m_name;
        std::size_t m_nSteps;
        bool m_bAnimation;
        Look m_look;
    };
    std::vector<Step> steps;
    const auto note = [&](const std::string& name) {
        steps.push_back({name, CountSteps(), GetCore().IsAnimationMode(), SeeAll()});
    };
    note("start");
    for (const auto& [name, look] : looks) {
        LitActorList actors;
        GetCore().GetSceneManager()->GetAllActors(actors);
        // Takes a part that is still visible. Each deletion thereby changes the picture, and no
        // two edits lead to the same look.
        const auto part = std::ranges::find_if(
            actors, [](CLitActor* actor) { return actor->IsMesh() && actor->IsVisible(); });
        ASSERT_NE(part, actors.end());
        CLitUICommands(GetCore().GetCurrentViewport(), &GetCore()).DeleteActors({*part});
        note(std::string("edit before ") + name);
        look();
        note(name);
    }
    // The second round goes through the history that redo has rebuilt, which must be as good as
    // the one that was recorded.
    for (int round = 0; round < 2; ++round) {
        // Starts below the last entry, as that is the current state. With eight looks there are 17
        // entries, so i runs from 15 to 0 and each undo must lead to exactly the entry before.
        for (std::size_t i = steps.size() - 1; i-- > 0;) {
            Run(COMMAND_UNDO);
            EXPECT_EQ(CountSteps(), steps[i].m_nSteps) << steps[i].m_name;
            EXPECT_EQ(GetCore().IsAnimationMode(), steps[i].m_bAnimation) << steps[i].m_name;
            EXPECT_EQ(Compare(SeeAll(), steps[i].m_look), "") << "undone to " << steps[i].m_name;
        }
        for (std::size_t i = 1; i < steps.size(); ++i) {
            Run(COMMAND_REDO);
            EXPECT_EQ(GetCore().IsAnimationMode(), steps[i].m_bAnimation) << steps[i].m_name;
            EXPECT_EQ(Compare(SeeAll(), steps[i].m_look), "") << "redone to " << steps[i].m_name;
        }
    }
}

TEST_F(ViewCommandsTest, a_look_at_something_takes_no_redo_away) {
    const std::pair<const char*, std::function<void()>> looks[] = {
        {"view", [&] { ChooseView(2); }},
        {"view of the menu", [&] { Run(COMMAND_FIRST_VIEW + 2); }},
        {"marker", [&] { Run(COMMAND_NEXT_MARKER); }},
        {"marker from behind", [&] {
             Run(COMMAND_NEXT_MARKER);
             Run(COMMAND_FRONT_BACK);
         }}};
    for (const auto& [name, look] : looks) {
        SelectSomeParts();
        const Look before = See();
        Run(COMMAND_HIDE_SELECTION);
        const Look after = See();
        // Makes sure that hiding is visible at all; otherwise the comparisons after redo and undo
        // would hold without either doing anything.
        ASSERT_NE(Compare(after, before), "");
        Run(COMMAND_UNDO);
        look();
        Run(COMMAND_REDO);
        // The whole look is compared, camera and places included. Redo therefore has to return to
        // where the parts were hidden, and not just hide them in what is being looked at now.
        EXPECT_EQ(Compare(See(), after), "") << name;
        Run(COMMAND_UNDO);
        EXPECT_EQ(Compare(See(), before), "") << name;
    }
}

TEST_F(ViewCommandsTest, after_the_animation_has_gone_on_undo_first_returns_to_the_view) {
    Run(COMMAND_FIRST_VIEW + 2);
    const Look view = See();
    // The mode is changed without a command. The undo below then has this change to take back
    // before it gets to the command that showed the view.
    GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    EXPECT_NE(Compare(See(), view), "");
    Run(COMMAND_UNDO);
    EXPECT_EQ(Compare(See(), view), "");
}

TEST_F(ViewCommandsTest, undoing_a_view_returns_the_camera_to_where_the_user_had_it) {
    // Puts the camera where neither the document nor a view has it, so that an undo that merely
    // went back to one of those would be noticed.
    Run(COMMAND_FRONT_BACK);
    const Look before = See();
    ChooseView(2);
    Run(COMMAND_UNDO);
    EXPECT_EQ(Compare(See(), before), "");
}

TEST_F(ViewCommandsTest, hidden_labels_come_back_with_the_same_key_after_an_undo) {
    Run(COMMAND_FIRST_VIEW + 2);
    const Look shown = See();
    Run(COMMAND_TOGGLE_COLLABORATION);
    const Look hidden = See();
    ASSERT_NE(Compare(hidden, shown), "");
    // What is undone is first the key itself, which had brought the labels back, and then the
    // showing of another view. After both, the labels are hidden and the key must still know them.
    for (const int undone : {COMMAND_TOGGLE_COLLABORATION, COMMAND_FIRST_VIEW}) {
        Run(undone);
        Run(COMMAND_UNDO);
        EXPECT_EQ(Compare(See(), hidden), "") << undone;
        Run(COMMAND_TOGGLE_COLLABORATION);
        EXPECT_EQ(Compare(See(), shown), "") << undone;
        // Hides the labels again, as the next round expects to find them.
        Run(COMMAND_UNDO);
    }
}

TEST_F(ViewCommandsTest, parts_are_isolated_with_labels_that_the_key_has_hidden_in_one_step) {
    Run(COMMAND_FIRST_VIEW + 2);
    Run(COMMAND_TOGGLE_COLLABORATION);
    SelectSomeParts();
    const auto selection = LitMake<CLitSelection>(*GetCore().GetSelectionManager()->GetSelection());
    // Labels that the key has hidden are taken from the list that it keeps of them and added to a
    // copy of the current selection.
    for (const auto& label : GetCore().m_toggledActors)
        selection->Add(label.get());
    GetCore().GetSelectionManager()->SetSelection(*selection);
    const Look before = SeeAll();
    Run(COMMAND_ISOLATE_SELECTION);
    // The camera has to move as well, so the single undo below proves that visibility and camera
    // were recorded in one step.
    EXPECT_NE(SeeAll().at("camera"), before.at("camera"));
    Run(COMMAND_UNDO);
    EXPECT_EQ(Compare(SeeAll(), before), "");
}

TEST_F(ViewCommandsTest, labels_that_the_key_brings_back_are_those_that_it_has_hidden) {
    const auto toggle = [&] { Run(COMMAND_TOGGLE_COLLABORATION); };
    const auto hideOne = [&] {
        LitActorList actors;
        GetCore().GetSceneManager()->GetAllActors(actors);
        const auto label = std::ranges::find_if(actors, [](const CLitActor* actor) {
            return actor->IsAnnotationKind() && actor->IsVisible();
        });
        // Leaves just this lambda and not the test when there is no visible label.
        ASSERT_NE(label, actors.end());
        GetCore().GetSelectionManager()->Select(*label);
        Run(COMMAND_HIDE_SELECTION);
    };
    // Makes two steps, one for showing and one for hiding. This is why two undos follow it in one
    // of the ways below.
    const auto showAllButOne = [&] {
        Run(COMMAND_SHOW_ALL);
        hideOne();
    };
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"one hidden", hideOne},
        {"off, all but one shown", [&] { toggle(), showAllButOne(); }},
        {"the same after an undo",
         [&] {
             toggle();
             showAllButOne();
             Run(COMMAND_UNDO);
             Run(COMMAND_UNDO);
             // Does the same again after both steps were undone, so that the key has to cope with
             // labels that were shown, hidden again by the undo and then shown once more.
             showAllButOne();
         }},
        {"off in the view, then the animation",
         [&] {
             Run(COMMAND_REWIND);
             showAllButOne();
             ChooseView(2);
             toggle();
             Run(COMMAND_REWIND);
         }},
        {"off in the view, then another one",
         [&] {
             toggle();
             ChooseView(7);
         }},
    };
    for (const auto& [name, way] : ways) {
        SCOPED_TRACE(name);
        // Each way begins with everything shown in the same view, whatever the one before has left
        // hidden.
        Run(COMMAND_REWIND);
        Run(COMMAND_SHOW_ALL);
        ChooseView(2);
        way();
        const Look seen = See();
        toggle();
        // The first press has to change something and the second has to restore it exactly. A
        // label that was hidden by hand must therefore not come back with those of the key.
        EXPECT_NE(Compare(See(), seen), "");
        toggle();
        EXPECT_EQ(Compare(See(), seen), "");
    }

    // Of the animation they are still the key's after a look at a view, and those that it hides in
    // a view that leaves them to the animation.
    for (const bool shows : {true, false}) {
        Run(COMMAND_REWIND);
        Run(COMMAND_SHOW_ALL);
        const Look seen = See();
        // Decides whether the view has a say in what is visible. If it does, the key is pressed in
        // the animation before the view is shown; if not, it is pressed in the view.
        GetViewports().GetViews()[2]->m_applied.m_bVisibility = shows;
        if (shows) toggle();
        ChooseView(2);
        if (!shows) toggle();
        Run(COMMAND_REWIND);
        // The labels must still be hidden after the return to the animation, and one more press
        // must bring them back there.
        EXPECT_NE(Compare(See(), seen), "") << shows;
        toggle();
        EXPECT_EQ(Compare(See(), seen), "") << shows;
    }
}

TEST_F(ViewCommandsTest, a_label_deleted_while_it_was_hidden_stays_away) {
    Run(COMMAND_FIRST_VIEW + 2);
    LitActorList actors;
    GetCore().GetSceneManager()->GetAllActors(actors);
    std::erase_if(actors, [](const CLitActor* actor) {
        return !actor->IsAnnotationKind() || !actor->IsVisible();
    });
    // One label is deleted and another has to come back, to show that the key still works.
    ASSERT_GE(actors.size(), 2u);
    Run(COMMAND_TOGGLE_COLLABORATION);
    // Holds on to the label, so that it can be asked for its visibility after it was deleted.
    const LitRef<CLitActor> deleted(actors.front());
    CLitUICommands(GetCore().GetCurrentViewport(), &GetCore()).DeleteActors({deleted.get()});
    Run(COMMAND_TOGGLE_COLLABORATION);
    EXPECT_FALSE(deleted->IsVisible());
    EXPECT_TRUE(actors.back()->IsVisible());
}

TEST_F(ViewCommandsTest, what_changes_nothing_is_no_step) {
    Run(COMMAND_FORWARD);
    // Run once before counting, so that the same command in the loop finds no further marker to go
    // to.
    Run(COMMAND_NEXT_MARKER);
    const std::size_t steps = CountSteps();
    for (const int command : {COMMAND_NEXT_MARKER, COMMAND_UNGHOST, COMMAND_RENDER_SMOOTH,
                              COMMAND_ASSEMBLY_SELECTION_MODE, COMMAND_ASSEMBLY_SELECTION_MODE}) {
        Run(command);
        EXPECT_EQ(CountSteps(), steps) << command;
    }
}

TEST_F(ViewCommandsTest, steps_through_the_views_in_a_ring) {
    const int last = GetList().count() - 1;
    ChooseView(last);
    EXPECT_FALSE(GetCore().IsAnimationMode());
    Run(COMMAND_GO_TO_NEXT_VIEW);
    EXPECT_EQ(GetList().currentRow(), 0);
    Run(COMMAND_GO_TO_PREVIOUS_VIEW);
    EXPECT_EQ(GetList().currentRow(), last);
    // Links go on from the view that is seen.
    Run(COMMAND_UNDO);
    // The last view was chosen, next went round to 0 and previous back to the last. The undo has
    // returned to 0, so the view after it is the one at 1, and not the one that follows the last.
    EXPECT_EQ(GetViewports().FindViewByReference("ref:next"), GetViewports().GetViews()[1]);
}

TEST_F(ViewCommandsTest, plays_the_views_to_the_end_or_to_escape) {
    const int last = GetList().count() - 1;
    ChooseView(last - 1);
    GetList().PlayViews(1);
    // Playing goes to the next view at once and not after the first interval. When it has come to
    // the end, the list is back at row 0.
    EXPECT_EQ(GetList().currentRow(), last);
    ASSERT_TRUE(waitFor([this] { return !GetList().IsPlayingViews(); }));
    EXPECT_EQ(GetList().currentRow(), 0);
    GetList().PlayViews(HOUR);
    ASSERT_TRUE(sendInput(GetFrame(), {"key Escape"}));
    ASSERT_TRUE(waitFor([this] { return !GetList().IsPlayingViews(); }));
    // The call before had gone on to the next row at once, and Escape leaves the list there
    // instead of returning it to the start.
    EXPECT_NE(GetList().currentRow(), 0);
}

TEST_F(ViewCommandsTest, the_next_view_waits_while_one_is_renamed) {
    ChooseView(1);
    GetList().PlayViews(1);
    GetList().editItem(GetList().currentItem());
    // Much longer than the 1 ms for which a view is shown, yet row 2 has to stay because its name
    // is being edited.
    runEvents(50);
    EXPECT_EQ(GetList().currentRow(), 2);
    ASSERT_TRUE(sendInput(GetFrame(), {"key a"}));
    // A script may show another one.
    CLitUICommands(GetCore().GetCurrentViewport(), &GetCore()).GoToView(0);
    ASSERT_TRUE(sendInput(GetFrame(), {"key b Return"}));
    // The text has both letters, although another view was shown between them: the editor stayed
    // open and belonged to the same row throughout.
    EXPECT_TRUE(waitFor([this] { return GetList().item(2)->text() == "ab"; }));
    EXPECT_TRUE(waitFor([this] { return GetList().currentRow() != 2; }));
}

TEST_F(ViewCommandsTest, the_next_view_waits_for_a_tool_that_was_begun_after_the_first) {
    for (const int command : {COMMAND_LABEL, COMMAND_REDLINING}) {
        ChooseView(1);
        // Begun before the views are played. Playing puts such a tool away, as the two
        // expectations below check; it is the same tool begun once more afterwards that holds the
        // views up.
        Run(command);
        GetList().PlayViews(1);
        EXPECT_FALSE(GetCore().GetQueryManager()->HasActiveQuery());
        EXPECT_FALSE(GetCore().GetSelectionManager()->IsRedlineMode());
        Run(command);
        runEvents();
        CLitViewport& viewport = *GetCore().GetCurrentViewport();
        const LitViewportMode mode = viewport.GetInteractionMode();
        // The user may navigate while a tool is in use. Another interaction mode alone must not be
        // taken for the end of the tool, so row 2 has to stay.
        viewport.SetInteractionMode(LitViewportMode::LIT_NAVIGATE);
        runEvents();
        EXPECT_EQ(GetList().currentRow(), 2);
        // The mode goes back first, so that running the command again ends the tool in the state
        // in which it was begun.
        viewport.SetInteractionMode(mode);
        Run(command);
        EXPECT_TRUE(waitFor([this] { return GetList().currentRow() != 2; }));
        EXPECT_TRUE(waitFor([this] { return !GetList().IsPlayingViews(); }));
    }
}

TEST_F(ViewCommandsTest, escape_puts_a_tool_away_and_the_views_go_on) {
    for (const int command : {COMMAND_LABEL, COMMAND_REDLINING}) {
        ChooseView(1);
        GetList().PlayViews(1);
        Run(command);
        // With a tool in use, Escape ends the tool and not the playing. Without one it ends the
        // playing, as another test shows.
        ASSERT_TRUE(sendInput(GetFrame(), {"key Escape"}));
        EXPECT_TRUE(waitFor([this] { return GetList().currentRow() != 2; }));
        EXPECT_FALSE(GetCore().GetQueryManager()->HasActiveQuery());
        EXPECT_FALSE(GetCore().GetSelectionManager()->IsRedlineMode());
        EXPECT_TRUE(waitFor([this] { return !GetList().IsPlayingViews(); }));
    }
}

TEST_F(ViewCommandsTest, the_animation_goes_on_after_a_tool_unless_it_was_paused_meanwhile) {
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    // The 0 stands for no command at all, which is the one case in which playback may go on by
    // itself after the tool.
    for (const int command :
         std::initializer_list<int>{0, COMMAND_PAUSE, COMMAND_FORWARD, COMMAND_PLAY}) {
        // Fires while the next line waits for the end of the playback, so the tool interrupts a
        // running animation and makes that wait return.
        QTimer::singleShot(1, [&] { Run(COMMAND_LABEL); });
        Run(COMMAND_PLAY);
        // It is paused again, too.
        if (command == COMMAND_PLAY) QTimer::singleShot(1, [&] { Run(COMMAND_PAUSE); });
        // For the play command this starts the animation again with the tool still there, and the
        // timer set above pauses it in the same way during the wait.
        if (command) Run(command);
        ASSERT_TRUE(GetCore().GetQueryManager()->HasActiveQuery());
        Run(COMMAND_LABEL);
        EXPECT_EQ(keyframer.IsAutoPlayArmed(), command == 0) << command;
        // In the first round the animation is ready to go on; it must not do so in the middle of
        // the next one.
        keyframer.DisarmAutoPlay();
    }
}

TEST_F(ViewCommandsTest, pictures_of_the_views_stop_the_animation_where_it_is) {
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    QTimer pictures;
    pictures.callOnTimeout([&] {
        if (keyframer.GetTime() < 10) return;
        // Stopped before the pictures are made, so that they are made once, even if events are
        // handled meanwhile.
        pictures.stop();
        GetViewports().MakeViewThumbnails(false, false);
    });
    pictures.start(1);
    Run(COMMAND_PLAY);
    EXPECT_GE(keyframer.GetTime(), 10);
    const Look shown = SeeAll();
    // Moves the time away and back to have everything placed anew for the same moment. If the
    // pictures had left parts where a view has them, this would move them and the comparison would
    // fail.
    keyframer.SetTimePos(keyframer.GetTime() + 1, nullptr, true);
    keyframer.SetTimePos(keyframer.GetTime() - 1, nullptr, true);
    EXPECT_EQ(Compare(SeeAll(), shown), "");
}

TEST_F(ViewCommandsTest, an_updated_view_shows_what_was_seen) {
    ChooseView(1);
    Run(COMMAND_FRONT_BACK);
    Run(COMMAND_INVERT_VISIBILITY);
    const Look seen = See();
    GetList().UpdateSelectedViews();
    // Goes to another view first. Otherwise the screen would still show what it was updated from,
    // whether the view had kept it or not.
    ChooseView(0);
    ChooseView(1);
    EXPECT_EQ(Compare(See(), seen), "");
}

TEST_F(ViewCommandsTest, an_updated_view_keeps_annotations_that_are_only_switched_off) {
    ChooseView(2);
    const Look seen = See();
    Run(COMMAND_TOGGLE_COLLABORATION);
    EXPECT_NE(Compare(See(), seen), "");
    // At this moment the labels are hidden on the screen, but by the key. The view must go on
    // listing them as shown.
    GetList().UpdateSelectedViews();
    ChooseView(0);
    ChooseView(2);
    EXPECT_EQ(Compare(See(), seen), "");
}

TEST_F(ViewCommandsTest, views_that_are_updated_together_share_one_new_picture) {
    GetList().selectAll();
    Run(COMMAND_FRONT_BACK);
    // Holds on to the old picture, so that its address can't be used for the new one and the
    // comparison of pointers below means something.
    const LitRef<CLitBufferColor> before(GetViewports().GetFirstUserView()->GetThumbnail());
    GetList().UpdateSelectedViews();
    // A set of addresses: however many views there are, one shared picture leaves one entry.
    std::set<CLitBufferColor*> pictures;
    for (const LitRef<CLitView>& view : GetViewports().GetViews())
        if (view->IsFullView()) pictures.insert(view->GetThumbnail());
    EXPECT_EQ(pictures.size(), 1);
    EXPECT_FALSE(pictures.contains(before.get()));
    EXPECT_FALSE(pictures.contains(nullptr));
}

TEST_F(ViewCommandsTest, what_is_noted_at_a_moment_is_seen_in_its_view_at_any_time) {
    static const std::int32_t s_nAlpha = CLitPropIDServer::Instance().GetID(u"Actor.Alpha");
    CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    enum class Place { VIEW, VIEW_OVER_ANIMATION, ANIMATION };
    constexpr struct {
        const char* m_name;
        Place m_place;
        // This and the number after it are written to the view before each case. With 2 properties
        // the view also sets locations, which makes it the exploded one.
        bool m_bVisibility;
        std::int32_t m_nProperties;
    } CASES[] = {
        {"made in the view", Place::VIEW, true, 1},
        {"made in the animation, then kept by a view", Place::ANIMATION, true, 1},
        {"made in a view over the animation", Place::VIEW_OVER_ANIMATION, true, 1},
        {"made in a view that only says what is shown", Place::VIEW_OVER_ANIMATION, true, 0},
        {"made in an exploded view", Place::VIEW_OVER_ANIMATION, false, 2}};
    for (const auto& [name, place, isAboutVisibility, properties] : CASES) {
        SCOPED_TRACE(name);
        CLitView& view = *GetViewports().GetViews()[0];
        view.m_applied.m_bVisibility = isAboutVisibility;
        view.m_applied.m_nProperties = properties;
        view.m_applied.m_bLocation = properties == 2;
        Run(COMMAND_FORWARD);
        // The label must be made at another time than the start, where it is looked at later.
        // Otherwise a label that is visible at just one moment would pass.
        ASSERT_GT(keyframer.GetTime(), 10);
        if (place == Place::VIEW) ChooseView(0);
        if (place == Place::VIEW_OVER_ANIMATION) Run(COMMAND_FIRST_VIEW);
        const LitRef<CLitText> label = AddLabel();
        // The label needs tracks when it belongs to the animation, and also when the view has no
        // say in visibility, as in the exploded case, where the animation decides it. In the other
        // cases the view itself says that it is shown.
        EXPECT_EQ(label->HasTracks(), place == Place::ANIMATION || !isAboutVisibility);
        for (const bool isUpdated : {false, true}) {
            // Before the update the view doesn't know of a label that was made in the animation,
            // so there is nothing to expect of it yet.
            if (!isUpdated && place == Place::ANIMATION) continue;
            SCOPED_TRACE(isUpdated ? "after an update" : "as it was");
            if (isUpdated) {
                // Marks the view without opening it, so that the update takes over what is on the
                // screen now.
                GetList().setCurrentRow(0, QItemSelectionModel::ClearAndSelect);
                Run(COMMAND_UPDATE_VIEW);
            }
            Run(COMMAND_REWIND);
            ASSERT_TRUE(GetCore().IsAnimationMode());
            ChooseView(0);
            EXPECT_TRUE(label->IsVisible());
            const LitRef<CLitProperty> alpha = label->GetPropertyById(s_nAlpha);
            // The label must be fully opaque, and as the next line checks, without the view having
            // to set opacities itself.
            EXPECT_EQ(dynamic_cast<CLitProp<std::uint8_t>&>(*alpha).GetValue(), 255);
            EXPECT_FALSE(GetViewports().GetViews()[0]->m_applied.m_bOpacity);
        }
    }
}

TEST_F(ViewCommandsTest, what_is_noted_in_a_view_stays_out_of_the_animation_and_other_views) {
    constexpr int VIEW = 2, OTHER = 3;
    for (const bool fromMenu : {true, false}) {
        SCOPED_TRACE(fromMenu ? "from the menu" : "from the list");
        const auto show = [&](int view) {
            fromMenu ? Run(COMMAND_FIRST_VIEW + view) : ChooseView(view);
        };
        Run(COMMAND_REWIND);
        // Remembered to undo the whole round later, so that the second one starts without this
        // label and section.
        const std::size_t steps = CountSteps();
        show(VIEW);
        const LitRef<CLitText> label = CLitQueryText1Point::BuildLabel(
            {*GetCore().GetCurrentViewport(), QPoint(300, 200), LitPlacement::DOCUMENT},
            LitReference::MakePoint({}, nullptr), LitLabelMode::LABEL);
        const LitRef<CLitCuttingPlane> section = CLitCuttingPlane::Create(GetCore());
        const LitRef<CLitCmdComposite> step = MakeCompositeStep(GetCore());
        AppendCreation(*step, GetCore(), std::array<CLitActor*, 2>{label.get(), section.get()});
        CommitStep(GetCore(), step);
        const auto isSeen = [&] { return std::pair(label->IsVisible(), section->IsVisible()); };
        EXPECT_EQ(isSeen(), std::pair(true, true));
        // Both ways out of the view are tried: back to the animation, and on to another view.
        // After each one the notes have to be gone, and both an undo and showing the view again
        // have to bring them back.
        for (const auto& leave : {std::function<void()>([&] { Run(COMMAND_REWIND); }),
                                  std::function<void()>([&] { show(OTHER); })}) {
            leave();
            EXPECT_EQ(isSeen(), std::pair(false, false));
            Run(COMMAND_UNDO);
            EXPECT_EQ(isSeen(), std::pair(true, true));
            leave();
            show(VIEW);
            EXPECT_EQ(isSeen(), std::pair(true, true));
        }
        while (CountSteps() > steps)
            Run(COMMAND_UNDO);
    }
}

TEST_F(ViewCommandsTest, the_start_of_the_animation_comes_back_for_good_and_leaves_notes_alone) {
    Run(COMMAND_REWIND);
    const LitRef<CLitView> start = GetCore().GetViewManager()->CaptureView(
        *GetCore().GetCurrentViewport(), QStringLiteral("Start"), false);
    GetViewports().GetViews().AddUnique(start);
    // The first one is of a time when notes didn't join what the animation begins with.
    for (const bool joins : {false, true}) {
        // Whether the label made next joins the state that the view has stored, as the assertion
        // below checks. The first label is therefore unknown to it and the second one is known.
        start->m_bBuiltIn = joins;
        const LitRef<CLitText> label = AddLabel();
        ASSERT_TRUE(label->IsVisible());
        ASSERT_EQ(start->StateContains(LIT_MODE_SHOWN, label.get()), joins);
    }

    // On the screen and in the document.
    const auto describe = [this] {
        // Two numbers for each actor that belongs to the assembly: the visibility on the screen
        // and the one at rest. Restoring has to set both, or the next rewind would undo it.
        Look look;
        for (CLitActor* const actor :
             GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
            if (actor->GetAssyRoot())
                look[actor->GetIdent().toStdString()] = {double(actor->GetVisibilityMode()),
                                                         double(actor->GetVisibilityAtRest())};
        return look;
    };
    const Look wanted = describe();
    SelectSomeParts();
    for (const int command : {COMMAND_HIDE_SELECTION, COMMAND_GHOST_SELECTION, COMMAND_SHOW_ALL,
                              COMMAND_TOGGLE_COLLABORATION}) {
        Run(command);
        const Look changed = describe();
        EXPECT_NE(Compare(changed, wanted), "") << command;
        Run(COMMAND_RESTORE_ANIMATION_PROPERTIES);
        EXPECT_EQ(Compare(describe(), wanted), "") << command;
        // Takes back just the restoring, so that the change is there again; the undo after it
        // takes back the command itself.
        Run(COMMAND_UNDO);
        EXPECT_EQ(Compare(describe(), changed), "") << command;
        Run(COMMAND_UNDO);
    }
}

TEST_F(ViewCommandsTest, annotations_that_are_hidden_in_a_view_stay_in_the_animation) {
    constexpr int VIEW = 2;
    // Returns the general actor type for both kinds. Label and section thus have the same type and
    // can stand in one list below.
    const auto add = [this](const LitRef<CLitActor>& actor) {
        const LitRef<CLitCmdComposite> step = MakeCompositeStep(GetCore());
        AppendCreation(*step, GetCore(), std::array<CLitActor*, 1>{actor.get()});
        CommitStep(GetCore(), step);
        return actor;
    };
    Run(COMMAND_REWIND);
    const auto label = add(CLitQueryText1Point::BuildLabel(
        {*GetCore().GetCurrentViewport(), QPoint(300, 200), LitPlacement::DOCUMENT},
        LitReference::MakePoint({}, nullptr), LitLabelMode::LABEL));
    const auto section = add(CLitCuttingPlane::Create(GetCore()));
    const auto run = [&](int command) {
        for (const auto& actor : {label, section}) {
            GetCore().GetSelectionManager()->Select(actor.get());
            Run(command);
        }
    };
    const std::function<void()> ways[] = {[&] { Run(COMMAND_TOGGLE_COLLABORATION); },
                                          [&] { run(COMMAND_HIDE_SELECTION); }};
    for (const auto& hide : ways)
        for (const bool fromMenu : {true, false}) {
            fromMenu ? Run(COMMAND_FIRST_VIEW + VIEW) : ChooseView(VIEW);
            // The annotations were made in the animation and needn't be visible in this view, so
            // they are shown in it first. Otherwise there would be nothing to hide.
            run(COMMAND_SHOW_SELECTION);
            ASSERT_TRUE(label->IsVisible() && section->IsVisible());
            hide();
            EXPECT_FALSE(label->IsVisible());
            Run(COMMAND_REWIND);
            EXPECT_TRUE(label->IsVisible());
            EXPECT_TRUE(section->IsVisible());
        }
}

TEST_F(ViewCommandsTest, the_animation_keeps_its_look_whatever_is_changed_in_a_view) {
    constexpr int VIEW = 0;
    Run(COMMAND_REWIND);
    CLitViewport& viewport = *GetCore().GetCurrentViewport();
    const auto& ground = *GetCore().GetSceneManager()->GetEnvironmentActor();
    // The property that is passed gives both the name to look up and the type to read, so the same
    // object serves for setting a value and for reading the current one.
    const auto getValue = [&]<class Property>(const Property& named) {
        return dynamic_cast<const Property&>(*viewport.GetPropertyById(named.GetNameID()))
            .GetValue();
    };
    // Pushes the change as a command instead of writing to the viewport, as it is the commands
    // that have to tell the view's settings from the animation's.
    const auto setValue = [&](const LitRef<CLitProperty>& value) {
        const auto command = LitMake<CLitCmdChangePropertyMap>(GetCore().GetPropertyManager());
        command->GetMap().SetProperty(&viewport, value);
        GetCore().GetCommandManager()->PushCommand(command);
    };
    const auto color = LitMake<CLitPropColor>(u"Viewport.Bk.Color");
    color->SetValue({1, 200, 3});
    const auto blur = LitMake<CLitProp<bool>>(u"Viewport.MotionBlur");
    blur->SetValue(true);
    const auto see = [&] {
        const CLitSceneManager& scene = *GetCore().GetSceneManager();
        return std::tuple(GetViewports().GetRenderMode(), ground.IsShown(),
                          ground.GetSettings().GetViewportRenderGroundGrid(),
                          scene.AreGroundShadowsOn(), scene.IsGroundReflectOn(),
                          ground.GetSettings().GetGroundGridShow(), getValue(*color).GetColorRef(),
                          getValue(*blur), viewport.IsInspectorActive());
    };
    const auto animation = see();
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"render mode", [&] { Run(COMMAND_RENDER_ILLUSTRATION); }},
        {"ground", [&] { Run(COMMAND_GROUND); }},
        {"shadow", [&] { Run(COMMAND_SHADOW); }},
        {"mirror", [&] { Run(COMMAND_MIRROR); }},
        {"grid", [&] { Run(COMMAND_TOGGLE_GROUND_GRID); }},
        {"background", [&] { setValue(color); }},
        {"motion blur", [&] { setValue(blur); }},
        {"lens", [&] { Run(COMMAND_DIGGER); }}};
    for (const auto& [name, change] : changes)
        for (const bool fromMenu : {false, true}) {
            SCOPED_TRACE(name);
            SCOPED_TRACE(fromMenu ? "from the menu" : "from the list");
            fromMenu ? Run(COMMAND_FIRST_VIEW + VIEW) : ChooseView(VIEW);
            const auto view = see();
            change();
            // The change has to take effect in the view; if it did nothing, finding the animation
            // unchanged afterwards would prove nothing.
            EXPECT_NE(see(), view);
            Run(COMMAND_REWIND);
            EXPECT_EQ(see(), animation);
        }

    // What is set for the whole document isn't the view's.
    Run(COMMAND_FIRST_VIEW + VIEW);
    {
        // For as long as this object lives, changes are made for the whole document. The block
        // ends its life before the rewind, which then has to keep the new colour.
        const LitEditsSettings settings;
        setValue(color);
    }
    Run(COMMAND_REWIND);
    EXPECT_NE(see(), animation);
}

TEST_F(ViewCommandsTest, what_is_hidden_and_shown_again_stays_where_the_view_has_it) {
    constexpr int ALL_PARTS = 5;
    CLitViewportManager& viewports = GetViewports();
    CLitFList<CLitView>& layers = viewports.GetViews(CLitView::LIT_LAYER);
    // The sample gets a layer and a CAD view of its own here, as these kinds are shown over the
    // current view further down.
    layers.AddUnique(
        GetCore().GetViewManager()->NewLayerView(*GetCore().GetCurrentViewport(), "Layer"));
    const auto fromCad = LitMake<CLitCADView>(&GetCore(), CLitView::LIT_CAD_VIEW);
    viewports.GetViews(CLitView::LIT_CAD_VIEW).AddUnique(fromCad);
    for (const bool fromMenu : {true, false}) {
        SCOPED_TRACE(fromMenu ? "in the animation" : "in view mode");
        Run(COMMAND_REWIND);
        const Look animation = See();
        fromMenu ? Run(COMMAND_FIRST_VIEW + ALL_PARTS) : ChooseView(ALL_PARTS);
        const Look view = See();
        SelectSomeParts();
        Run(COMMAND_HIDE_SELECTION);
        EXPECT_NE(Compare(See(), view), "");
        Run(COMMAND_SHOW_SELECTION);
        // Hiding and showing must not move anything: the parts come back where the view has them,
        // not where the animation has them at this time.
        EXPECT_EQ(Compare(See(), view), "");

        Look places = view;
        // Such a view may change what is visible and from where it is seen, so just the places are
        // kept for the comparison.
        std::erase_if(places, [](const auto& entry) { return !entry.first.starts_with("place"); });
        for (CLitView* const other :
             {static_cast<CLitView*>(fromCad.get()), &*layers[layers.GetCount() - 1]}) {
            CLitUICommands(GetCore().GetCurrentViewport(), &GetCore()).ActivateView(*other);
            EXPECT_EQ(Compare(See(), places), "");
            Run(COMMAND_UNDO);
            EXPECT_EQ(Compare(See(), view), "");
        }
        // Shows the last of the two views again, so that the rewind has to clear away that one
        // together with the view below it.
        Run(COMMAND_REDO);
        Run(COMMAND_REWIND);
        EXPECT_EQ(Compare(See(), animation), "");
    }
}
