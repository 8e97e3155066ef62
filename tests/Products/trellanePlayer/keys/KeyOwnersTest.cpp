/*
 * Presses real keys in many states of the player and checks who gets them: the view, a pane, a
 * text field, a menu or a dialog. Rest brings the document and the pointer back to a known start,
 * a helper then enters a state, and Press compares two snapshots made by See and names what the
 * key has done. Tables pair states with the expected words, and TryKeys runs them in a window and
 * in full screen. Further tests lend the keyboard to menus, dialogs or other programs and check
 * that typing goes on at the same place.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/text/LitText.h"
#include "engine/bom/LitBOMInfo.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/interaction/editing/LitEditedDrawable.h"
#include "engine/paper/lens/LitDigger.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "gui/controls/frame/LitTabWnd.h"
#include "gui/controls/frame/LitToolButton.h"
#include "gui/panels/dialogs/LitDlgFindActor.h"
#include "gui/panels/LitMarkerListCtrl.h"
#include "gui/panels/LitViewListCtrl.h"
#include "gui/panels/trees/LitAssemblyTreeCtrl.h"
#include "gui/panels/trees/LitBOMTreeCtrl.h"
#include "gui/player/LitKeyTarget.h"
#include "gui/player/LitTimelineDlg.h"
#include "gui/player/LitTypingPause.h"
#include "tests/gui/panels/properties/GridUser.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"
#include "tests/Products/trellanePlayer/RealUser.h"
#include "tests/support/Controls.h"

#include <QClipboard>
#include <QComboBox>
#include <QDockWidget>
#include <QFileInfo>
#include <QHeaderView>
#include <QMenuBar>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QProcess>
#include <QSlider>

namespace {

/// Presses keys in the states that people can be in.
class KeyOwnersTest : public OpenPlayer {
protected:
    void SetUp() override {
        OpenPlayer::SetUp();
        WriteAndOpen("sample.vrk");
        // Later places are shares of the view's size and input goes to the model, so the view has
        // to be there first.
        ASSERT_TRUE(waitFor([&] { return GetViewport().WasPainted(); }));
        // The camera then jumps instead of gliding, so no key meets a view that is still moving.
        GetCore().GetViewportManager()->SetCameraSmoothTime(0);
        Run(COMMAND_PROPERTIES_PANE);
        Run(COMMAND_ASSEMBLY_TREE);
    }

    CLitVornic& GetCore() { return *GetFrame().GetVornic(); }
    CLitViewport& GetViewport() { return *GetFrame().GetView()->GetViewport(); }
    CLitKSelectionManager& GetSelections() { return *GetCore().GetSelectionManager(); }
    CLitCommandManager& GetHistory() { return *GetCore().GetCommandManager(); }
    // The part must exist, as the result of the search isn't compared with the end. Some tests
    // rely on this to show that a part still has its name.
    CLitActor& GetPart(const QString& name) {
        return **std::ranges::find(
            GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_ALL), name,
            &CLitActor::GetDisplayName);
    }
    /// The action that moves the pointer to shares of the view's width and height.
    QString At(double x, double y) {
        // Shares above 1 lie beyond the view. In a view of 800 by 600, At(0.5, 1.1) gives 400,660,
        // which is 60 pixels below its lower edge and so beside the model.
        const QWidget& view = *GetFrame().GetView();
        return OpenPlayer::At(view, {int(x * view.width()), int(y * view.height())});
    }

    // Another active window counts as work, too, so closing a dialog or the text window with
    // Escape is reported as "ends".
    bool IsBusy() {
        return GetViewport().IsAtWork() || GetCore().GetKeyframer()->IsRunning() ||
               FindPane<CLitTimelineDlg>().IsDragging() ||
               FindPane<CLitViewListCtrl>().IsPlayingViews() ||
               QApplication::activeWindow() != &GetFrame();
    }

    // A snapshot of what a key can change. Press compares two of them, so an effect that has no
    // field here goes unnoticed.
    struct Look {
        QString m_text;
        QDateTime m_saved;
        std::size_t m_done, m_selected, m_shown;
        bool m_bLens, m_bGhosts, m_bBusy, m_bFullScreen;
    };
    Look See() {
        // The text of the label is the fallback. If a line edit or a combo box has the focus, its
        // text takes the place, so m_text follows whatever is being typed.
        const auto* const label = dynamic_cast<CLitText*>(
            GetCore().GetObjGlobalServer()->FindByDisplayName(LABEL)); // may have been cut
        QString text = label ? label->GetTextString() : QString();
        QWidget* const focus = QApplication::focusWidget();
        if (const auto* const field = qobject_cast<QLineEdit*>(focus)) text = field->text();
        if (const auto* const field = qobject_cast<QComboBox*>(focus)) text = field->currentText();
        std::size_t shown = 0;
        for (const auto& actor : GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
            shown += actor->IsVisible();
        return {text,
                QFileInfo(m_user.path("sample.vrk")).lastModified(),
                GetHistory().GetDoneCount(),
                GetSelections().GetSelectedActors().size(),
                shown,
                GetViewport().IsInspectorActive(),
                GetSelections().HasGhosts(),
                IsBusy(),
                GetFrame().IsFullScreenMode()};
    }
    /// What the key has done.
    QString Press(const QString& key) {
        // The words are put together in the fixed order of the checks below, which the expected
        // texts have to follow: a key that undoes a step and changes the lens gives "undoes lens".
        const Look before = See();
        Do({"key " + key});
        const Look after = See();
        QStringList done;
        if (before.m_bBusy && !after.m_bBusy) done << "ends";
        if (after.m_saved != before.m_saved) done << "saves";
        if (after.m_done < before.m_done) done << "undoes";
        // One or two more objects aren't a selection of everything: with 2 selected before, it
        // takes at least 13 afterwards.
        if (after.m_selected > before.m_selected + 10) done << "selects all";
        if (after.m_shown < before.m_shown) done << "hides";
        if (after.m_bLens != before.m_bLens) done << "lens";
        if (after.m_bGhosts && !before.m_bGhosts) done << "ghosts";
        if (before.m_bFullScreen && !after.m_bFullScreen) done << LEAVES_FULL_SCREEN;
        // Text counts only if nothing else was seen, as undoing or leaving a field may change it
        // as well.
        if (done.isEmpty() && after.m_text != before.m_text) done << "types";
        return done.join(u' ');
    }

    /// A part was selected last, and the pointer is over the model.
    void Rest() {
        // Several things may be going on at once, and an Escape may end only one of them. The
        // limit keeps a state that won't end from hanging the test; the assertion at the end then
        // reports it.
        for (int i = 0; i < 5 && IsBusy(); ++i)
            Do({"key Escape"});
        // The lens is no work in the sense of IsBusy, so the loop above doesn't close it.
        if (GetViewport().IsInspectorActive()) GetViewport().HideDigger();
        GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
        GetCore().GetKeyframer()->GoToStart();
        GetFrame().GetView()->TakeFocus(); // what is still being typed becomes a step
        // Takes back whatever earlier rounds have changed, so that hidden parts and new names are
        // as they were in the sample. It has to come after the focus has left the fields, or their
        // last text would stay.
        while (GetHistory().CanUndo())
            GetHistory().Undo();
        // The view is selected first and the part second. After a deletion of the part the view is
        // what remains.
        for (CLitModifiable* const object : {static_cast<CLitModifiable*>(&GetViewport()),
                                             static_cast<CLitModifiable*>(&GetPart("Fan cover"))})
            GetSelections().Select(object);
        // A pointer that is there already wouldn't move.
        Do({At(0.45, 0.5), At(0.5, 0.5)});
        ASSERT_FALSE(IsBusy());
    }
    // Shows the third view before it selects the label; in the second one the label is hidden,
    // which the test of cutting makes use of.
    void SelectLabel() {
        Run(COMMAND_FIRST_VIEW + 2);
        GetSelections().Select(&GetPart(LABEL));
        runEvents();
    }
    // The text stays open: nothing confirms it, so tests can see what becomes of unfinished
    // typing.
    void TypeLabel() {
        SelectLabel();
        Do({"key F2", "type ab"});
    }
    void TypeProperty() {
        // The first letter replaces the value through the grid's helper, and the rest comes as
        // real keys. The part is then about to be called "Hoo", a name that other tests look for.
        GridUser(FindPane<CLitPropListCtrl>()).Type("Actor.Name", "H", 0);
        Do({"type oo"});
    }
    // Reach makes the row available, and the click goes to the middle of the whole row, as a user
    // would choose it.
    void ClickName(const QString& property) {
        auto& grid = FindPane<CLitPropListCtrl>();
        GridUser(grid).Reach(property);
        const QRect row = grid.visualRect(grid.FindRow(grid.FindItem(property)));
        Do({OpenPlayer::At(*grid.viewport(), row.center()), "click 1"});
    }
    void TypeInTextWindow() {
        SelectLabel();
        GetFrame().m_pLinkedTextWnd->show();
        // Keys go to the active window, so typing any sooner could reach the main window instead.
        ASSERT_TRUE(waitFor([&] { return GetFrame().m_pLinkedTextWnd->isActiveWindow(); }));
        Do({"type ab"});
    }
    void TypePartName() {
        GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_ASSEMBLY, true);
        runEvents(); // the tree lists its rows and goes to what is selected
        auto& tree = FindPane<CLitAssemblyTreeCtrl>();
        ASSERT_TRUE(waitFor([&] { return tree.currentIndex().data() == "Fan cover"; }));
        tree.setFocus();
        Do({"key F2", "type ab"});
    }
    void TypeBomLine() {
        GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_BOM, true);
        auto& table = FindPane<CLitBOMTreeCtrl>();
        // A table that is still to be updated could replace its rows and close the editor with
        // them.
        ASSERT_TRUE(
            waitFor([&] { return !table.IsUpdateWanted() && table.GetFirstItem().isValid(); }));
        table.setCurrentIndex(table.GetFirstItem());
        table.setFocus();
        Do({"key F2", "type ab"});
    }
    void TypeViewName() {
        GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_VIEWS, true);
        auto& views = FindPane<CLitViewListCtrl>();
        views.setCurrentRow(1);
        views.setFocus();
        Do({"key F2", "type ab"});
    }
    /// The places of the main window where texts are typed, by name.
    using Typing = std::vector<std::pair<const char*, std::function<void()>>>;
    // The functions keep this fixture and run only when a test calls them. Each leaves an
    // unconfirmed text with the cursor at its end.
    Typing ListTyping() {
        return {{"label", [this] { TypeLabel(); }},
                {"property", [this] { TypeProperty(); }},
                {"name in a tree", [this] { TypePartName(); }},
                {"line of the bill of materials", [this] { TypeBomLine(); }},
                {"name of a view", [this] { TypeViewName(); }}};
    }
    void DragLabel() {
        SelectLabel();
        // Asks where the text is drawn, and divides the middle of its box by the size of the view
        // because At takes shares. The button stays down after the moves.
        const auto text = LitEditedDrawable::PlaceTextEditor(GetPart(LABEL), GetViewport());
        ASSERT_TRUE(text);
        const double x = text->m_box.center().x() / GetFrame().GetView()->width();
        const double y = text->m_box.center().y() / GetFrame().GetView()->height();
        Do({At(x, y), "mousedown 1", At(x - 0.05, y), At(x - 0.1, y + 0.1)});
    }
    /// Undocks the pane of a list.
    void Float(QWidget& list) {
        // Climbs from the list to the dock that holds it. The list must lie in one, as the climb
        // has no other end.
        QWidget* pane = &list;
        while (!qobject_cast<QDockWidget*>(pane))
            pane = pane->parentWidget();
        static_cast<QDockWidget*>(pane)->setFloating(true);
        ASSERT_TRUE(showActive(*pane));
    }
    // Leaves the button down, so that a key can be pressed during the drag. The caller has to let
    // it go. Points are converted to the frame's coordinates, which the "at" action takes.
    void Drag(QWidget& window, const QPoint& from) {
        const auto at = [&](const QPoint& place) {
            const QPoint point = window.mapTo(&GetFrame(), place);
            return QStringLiteral("at %1,%2").arg(point.x()).arg(point.y());
        };
        Do({at(from), "mousedown 1", at(from + QPoint(10, 0)), at(from + QPoint(30, 0))});
    }
    void DragTime() {
        auto& slider = *FindPane<CLitTimelineDlg>().findChild<QSlider*>();
        Drag(slider, {8, slider.height() / 2});
    }
    void OpenSearch() {
        Run(COMMAND_SEARCH_ACTORS);
        ASSERT_TRUE(waitFor([this] { return QApplication::activeWindow() != &GetFrame(); }));
        // Types another number each time, 1 and then 2, so the text can't be mistaken for that of
        // an earlier search.
        Do({QStringLiteral("type %1").arg(++m_nSearches)});
    }

    int m_nSearches = 0;
    static constexpr const char* LABEL = "Label Planet gear z18";
    static constexpr const char* LEAVES_FULL_SCREEN = "leaves full screen";
};

/// What a key has paused goes on after a while: on a busy machine before anybody looks.
class PausedForGood : public CLitIObsKeyframer {
public:
    // Only for use with a keyframer: the cast to a reference throws if the sender is anything
    // else.
    void OnPlayEnd(CLitObject* sender, float) override {
        dynamic_cast<CLitKKeyframer&>(*sender).DisarmAutoPlay();
    }
};

/// In a window, and in full screen with the same panes.
class KeysInEveryStateTest : public KeyOwnersTest, public testing::WithParamInterface<bool> {
protected:
    void SwitchFullScreen() {
        // Does nothing while the mode is still right, so the panes below are only arranged after a
        // real switch. In full screen, an Escape that left it makes the next round switch again.
        if (GetFrame().IsFullScreenMode() == GetParam()) return;
        Run(COMMAND_FULL_SCREEN);
        // The window manager takes its time; the pointer's place is a share of the size.
        ASSERT_TRUE(waitFor([this] {
            // Both sides are compared with the parameter: the frame's own flag may change before
            // the window has its new size.
            return GetFrame().IsFullScreenMode() == GetParam() &&
                   (GetFrame().size() == GetFrame().screen()->size()) == GetParam();
        }));
        Run(COMMAND_PROPERTIES_PANE);
        Run(COMMAND_MARKERS_PANE);
        GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_VIEWS, true);
        runEvents();
    }

    /// Presses the key while the animation plays.
    QString PressInPlayback(const QString& key) {
        QString done;
        // Outlives the playback, and is taken from the keyframer again before it goes out of
        // scope.
        LitValue<PausedForGood> paused;
        GetCore().GetKeyframer()->AddObserver(&*paused);
        // The command below blocks, so the key has to come from inside its event loop, 100 ms
        // after the start. Stop then lets the command return even if the key didn't end the
        // playback.
        QTimer::singleShot(100, [&] {
            done = Press(key);
            if (GetCore().GetKeyframer()->IsRunning()) done += " and plays on";
            GetCore().GetKeyframer()->Stop();
        });
        Run(COMMAND_PLAY); // returns when the playback is over
        GetCore().GetKeyframer()->RemoveObserver(&*paused);
        return done;
    }

    // m_done holds one text for each of the seven keys in TryKeys, in the same order. An empty
    // text means that the key may do nothing that See can notice.
    struct State {
        const char* m_name;
        std::function<void()> m_enter;
        /// By the keys in turn.
        QStringList m_done;
    };
    void TryKeys(const std::vector<State>& states, bool playing = false) {
        // Changing the order or the number of keys means changing the lists of expected words in
        // the tests below, which are read by index.
        const QStringList keys{"Escape", "Tab", "space", "Delete", "ctrl+s", "ctrl+z", "ctrl+a"};
        for (const auto& [name, enter, expected] : states)
            for (int i = 0; i < keys.size(); ++i) {
                // Each key gets a fresh start. Otherwise the effect of one key, such as a hidden
                // part or an ended drag, would change the state for the next.
                SwitchFullScreen();
                Rest();
                enter();
                const QString done = playing ? PressInPlayback(keys[i]) : Press(keys[i]);
                // In a window there is no full screen to leave. At rest, Escape is expected to
                // give "leaves full screen" in one run and nothing in the other, so both can share
                // a table.
                const bool leaves = !GetParam() && expected[i] == LEAVES_FULL_SCREEN;
                EXPECT_EQ(done.toStdString(), leaves ? "" : expected[i].toStdString())
                    << name << ", " << keys[i].toStdString()
                    << ", pointer over the view: " << GetFrame().GetView()->IsUnderPointer();
                // The states may leave the left or the right button down, which would spoil the
                // next round.
                Do({"mouseup 1", "mouseup 3"});
            }
    }
};
// Names the two runs for the test report; false comes first and means the window.
INSTANTIATE_TEST_SUITE_P(, KeysInEveryStateTest, testing::Bool(), [](const auto& info) {
    return info.param ? "in_full_screen" : "in_a_window";
});

TEST_P(KeysInEveryStateTest, typing) {
    // Delete does nothing because the cursor stands at the end of the text. Ctrl+A has an empty
    // entry as well: it may select the text, which See doesn't record, but not the parts.
    const QStringList done{"types", "types", "types", "", "saves", "types", ""};
    QStringList doneInWindow = done;
    // Escape ends work in the view or closes a window here, which IsBusy notices. In the other
    // fields it only puts the old text back and so counts as "types".
    doneInWindow[0] = "ends";
    TryKeys({{"label", [&] { TypeLabel(); }, doneInWindow},
             {"property", [&] { TypeProperty(); }, done},
             {"text window", [&] { TypeInTextWindow(); }, doneInWindow},
             {"search", [&] { OpenSearch(); }, doneInWindow},
             {"name in a tree", [&] { TypePartName(); }, done},
             {"name of a view", [&] { TypeViewName(); }, done}});
}

TEST_P(KeysInEveryStateTest, view_at_work) {
    // Begins near the lower left corner and keeps the button down, so the key arrives in the
    // middle of the drag.
    const QStringList drag{At(0.05, 0.95), "mousedown 1", At(0.1, 0.9), At(0.2, 0.8)};
    // No other view comes while a key is at work.
    constexpr int HOUR = 3'600'000;
    // Escape goes to the work first and leaves full screen only where none is going on, as at rest
    // or with the lens. Saving is possible in every one of these states, while a drag holds back
    // Tab, space, Delete and Ctrl+A.
    TryKeys(
        {{"at rest",
          [] {},
          {LEAVES_FULL_SCREEN, "ghosts", "lens", "hides", "saves", "undoes", "selects all"}},
         {"redlining",
          [&] { Run(COMMAND_REDLINING); },
          {"ends", "ghosts", "lens", "hides", "saves", "undoes", "selects all"}},
         {"stroke",
          [&] {
              Run(COMMAND_REDLINING);
              Do(drag);
          },
          {"", "", "", "", "saves", "", ""}},
         {"rubber band", [&] { Do(drag); }, {"ends", "", "", "", "saves", "ends", ""}},
         {"label drag", [&] { DragLabel(); }, {"ends", "", "", "", "saves", "ends", ""}},
         {"measuring",
          [&] {
              Run(COMMAND_LINEAR_LENGTH);
              Do({"click 1"});
          },
          {"ends", "ghosts", "lens", "", "saves", "ends", "selects all"}},
         {"flying",
          [&] { Run(COMMAND_FLY_THROUGH); },
          {"ends", "", "lens", "", "saves", "undoes", "selects all"}},
         {"lens",
          [&] { GetViewport().ShowDigger(); },
          {LEAVES_FULL_SCREEN, "ghosts", "lens", "hides", "saves", "undoes lens", "selects all"}},
         {"views",
          [&] { FindPane<CLitViewListCtrl>().PlayViews(HOUR); },
          {"ends", "ghosts", "lens", "hides", "saves", "ends undoes", "selects all"}}});
    // Stands apart because the key has to be pressed from within the playback. Delete ends it and
    // then hides the part, whereas saving lets it play on.
    TryKeys({{"playing",
              [] {},
              {"ends", "ghosts", "ends", "ends hides", "saves and plays on", "ends undoes",
               "ends selects all"}}},
            true);
}

TEST_P(KeysInEveryStateTest, drags) {
    const auto dragThumbnail = [&] {
        GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_VIEWS, true);
        runEvents();
        auto& views = FindPane<CLitViewListCtrl>();
        Drag(*views.viewport(), views.visualItemRect(views.item(1)).center());
    };
    const auto dragPart = [&] {
        Run(COMMAND_KINEMATIC_FREE_DRAGGING);
        Do({At(0.5, 0.5), "mousedown 1", At(0.52, 0.5), At(0.55, 0.5)});
    };
    const auto turn = [&] { Do({At(0.5, 0.5), "mousedown 3", At(0.52, 0.5), At(0.55, 0.5)}); };
    // The left button flies forward and the right one back. Only the middle of the flight is
    // tested, with the button still down.
    const auto fly = [&](const char* button) {
        Run(COMMAND_FLY_THROUGH);
        Do({At(0.5, 0.5), QStringLiteral("mousedown %1").arg(button), At(0.52, 0.5)});
    };
    // In all of these drags Tab, space, Delete and Ctrl+A do nothing. Undo ends the drag of a part
    // instead of taking back a step.
    TryKeys({{"flight", [&] { fly("1"); }, {"ends", "", "", "", "saves", "", ""}},
             {"flight back", [&] { fly("3"); }, {"", "", "", "", "saves", "", ""}},
             {"turning", turn, {"", "", "", "", "saves", "", ""}},
             {"part", dragPart, {"ends", "", "", "", "saves", "ends", ""}},
             {"time", [&] { DragTime(); }, {"ends", "", "", "", "saves", "", ""}},
             {"thumbnail", dragThumbnail, {"", "", "", "", "", "", ""}}});
}

TEST_P(KeysInEveryStateTest, panes) {
    // A list and a tree differ in two keys: space opens the lens from a list but hides from a
    // tree, and Ctrl+A selects all only from a tree.
    const QStringList inList{LEAVES_FULL_SCREEN, "ghosts", "lens", "hides", "saves", "undoes", ""};
    const QStringList inTree{LEAVES_FULL_SCREEN, "ghosts",     "hides", "hides", "saves",
                             "undoes",           "selects all"};
    const auto show = [&](CLitPWFrameWnd::Tab tab, QWidget& list) {
        GetFrame().ShowTab(tab, true);
        list.setFocus();
    };
    TryKeys(
        {{"views", [&] { show(CLitPWFrameWnd::LIT_TAB_VIEWS, FindPane<CLitViewListCtrl>()); },
          inList},
         {"markers", [&] { FindPane<CLitMarkerListCtrl>().setFocus(); }, inList},
         {"tree", [&] { show(CLitPWFrameWnd::LIT_TAB_ASSEMBLY, FindPane<CLitAssemblyTreeCtrl>()); },
          inTree},
         {"bill of materials",
          [&] { show(CLitPWFrameWnd::LIT_TAB_BOM, FindPane<CLitBOMTreeCtrl>()); }, inTree},
         {"properties",
          [&] {
              // After the click the pointer goes back over the model. The row still keeps the
              // space and Delete for itself, while Tab goes to the model.
              ClickName("Actor.Name");
              Do({At(0.5, 0.5)});
          },
          {LEAVES_FULL_SCREEN, "ghosts", "types", "", "saves", "undoes", "selects all"}}});
}

TEST_F(KeyOwnersTest, the_keys_that_open_and_close_a_list_do_nothing_else) {
    const std::function<void()> places[] = {[&] { ClickName("Actor.LinkedToolTipProperty"); },
                                            [&] {
                                                OpenSearch();
                                                Do({"key Return"});
                                            }};
    for (const auto& enter : places) {
        Rest();
        enter();
        // The view must not react to either key, and a moved camera is how a reaction would show.
        const sglVec3f camera = GetViewport().GetCamera()->GetFrame().GetOrigin();
        Do({"key alt+Down"});
        EXPECT_TRUE(QApplication::activePopupWidget());
        Do({"key alt+Down"}); // elsewhere it moves the view
        EXPECT_FALSE(QApplication::activePopupWidget());
        EXPECT_EQ(GetViewport().GetCamera()->GetFrame().GetOrigin(), camera);
    }
}

TEST_F(KeyOwnersTest, the_properties_of_the_view_follow_a_deletion) {
    Rest();
    Do({"key Delete"});
    // Rest has selected the view and then the part. With the part gone, the view is the single
    // object that remains.
    EXPECT_TRUE(GetSelections().GetSelection()->GetSingleViewport());
}

TEST_F(KeyOwnersTest, escape_takes_back_a_drag_of_the_time) {
    const CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
    Rest();
    const auto done = GetHistory().GetDoneCount();
    DragTime();
    EXPECT_GT(keyframer.GetTime(), 0);
    // The pointer moves on with the button still down, so a drag that had only been paused would
    // change the time again.
    Do({"key Escape", At(0.5, 0.5)});
    EXPECT_EQ(keyframer.GetTime(), 0);
    // Letting the button go must not finish the drag either, or the time would jump and a step
    // would be added.
    Do({"mouseup 1"});
    EXPECT_EQ(keyframer.GetTime(), 0);
    EXPECT_EQ(GetHistory().GetDoneCount(), done);
}

TEST_F(KeyOwnersTest, after_a_save_people_type_on_where_they_were) {
    Typing texts = ListTyping();
    // These two have windows of their own, so they aren't in ListTyping, which is for the main
    // window.
    texts.insert(texts.begin(),
                 {{"text window", [&] { TypeInTextWindow(); }}, {"search", [&] { OpenSearch(); }}});
    for (const auto& [name, type] : texts) {
        Rest();
        type();
        // Puts the cursor before the last character. Text that only appears at the end couldn't
        // show whether the place of the cursor was kept.
        Do({"key Left"});
        const QString typed = See().m_text;
        EXPECT_EQ(Press("ctrl+s"), "saves") << name;
        // What is typed must be part of the saved file: were it left out, it would still count as
        // a change.
        EXPECT_FALSE(GetHistory().IsModified()) << name;
        // Pictures of the views come when the program has time.
        GetCore().GetViewportManager()->MakeViewThumbnails(false, false);
        Do({"type c"});
        // With "ab" and the cursor before the b, the c has to give "acb". A cursor that has jumped
        // to the end would give "abc", and a closed editor no c at all.
        EXPECT_EQ(See().m_text, QString(typed).insert(typed.size() - 1, u'c')) << name;
    }
}

TEST_F(KeyOwnersTest, after_a_look_at_another_program_people_type_on_where_they_were) {
    const QString window = QString::number(GetFrame().winId());
    for (const auto& [name, type] : ListTyping()) {
        Rest();
        type();
        Do({"key Left"});
        const QString typed = See().m_text;
        Do({"windowminimize " + window});
        // Waits until the program has lost the keyboard, or the window would come back before
        // anything could go wrong.
        ASSERT_TRUE(waitFor([] { return !QGuiApplication::focusWindow(); }));
        // From there the window can be closed, too.
        m_prompts.texts.clear();
        // Cancel keeps the window open. That the question comes shows that the unfinished text
        // counts as a change even without the focus.
        m_prompts.answers = {platform::PromptAnswer::Cancel};
        GetFrame().close();
        EXPECT_TRUE(waitFor([this] { return m_prompts.texts.size() == 1; })) << name;
        Do({"windowactivate " + window});
        ASSERT_TRUE(waitFor([] { return QGuiApplication::focusWindow(); }));
        Do({"type c"});
        EXPECT_EQ(See().m_text, QString(typed).insert(typed.size() - 1, u'c')) << name;
    }
}

TEST_F(KeyOwnersTest, the_print_preview_has_what_is_typed_and_people_type_on_where_they_were) {
    for (const auto& [name, type] : ListTyping()) {
        Rest();
        type();
        Do({"key Left"});
        const QString typed = See().m_text;
        // The preview is closed as soon as it is there. The typed text has become a change by
        // then, and the field must still be open for the c that follows.
        EXPECT_TRUE(useModalDialog([this] { Run(COMMAND_PRINT_PREVIEW); },
                                   [](QWidget& dialog) { dialog.close(); }));
        EXPECT_TRUE(GetHistory().IsModified()) << name;
        Do({"type c"});
        EXPECT_EQ(See().m_text, QString(typed).insert(typed.size() - 1, u'c')) << name;
    }
}

TEST_F(KeyOwnersTest, what_is_typed_counts_as_unsaved_also_while_a_dialog_is_open) {
    for (const auto& [name, type] : ListTyping()) {
        Rest();
        type();
        EXPECT_TRUE(useModalDialog([this] { Run(COMMAND_APPLICATION_PREFERENCES); },
                                   [&](QWidget& dialog) {
                                       { const LitTypingPause typing(*GetFrame().GetView()); }
                                       // The pause above has begun and ended inside the dialog.
                                       // The text must be in the document after it, although the
                                       // field belongs to a window that the dialog blocks.
                                       EXPECT_TRUE(GetHistory().IsModified()) << name;
                                       dialog.close();
                                   }));
    }
}

TEST_F(KeyOwnersTest, what_is_typed_in_a_floating_pane_is_asked_about_from_the_task_bar) {
    Rest();
    Float(FindPane<CLitPropListCtrl>());
    TypeProperty();
    // The floating pane is a window of its own. If the frame were active, this would only repeat
    // the test of the main window.
    ASSERT_NE(QApplication::activeWindow(), &GetFrame());
    Do({"windowminimize " + QString::number(GetFrame().winId())});
    ASSERT_TRUE(waitFor([] { return !QGuiApplication::focusWindow(); }));
    m_prompts.texts.clear();
    m_prompts.answers = {platform::PromptAnswer::Cancel};
    GetFrame().close();
    EXPECT_TRUE(waitFor([this] { return m_prompts.texts.size() == 1; }));
    // Finding the part by its new name shows that the text had reached the document before the
    // question was asked.
    EXPECT_EQ(GetPart("Hoo").GetDisplayName(), "Hoo");
}

TEST_F(KeyOwnersTest, escape_gives_up_what_was_typed_also_after_a_look_at_another_program) {
    const QString window = QString::number(GetFrame().winId());
    for (const auto& [name, type] : ListTyping()) {
        Rest();
        type();
        Do({"windowminimize " + window});
        ASSERT_TRUE(waitFor([] { return !QGuiApplication::focusWindow(); }));
        Do({"windowactivate " + window});
        ASSERT_TRUE(waitFor([] { return QGuiApplication::focusWindow(); }));
        Do({"key Escape"});
        // Rest has undone everything, so a document that counts as changed would mean that the
        // text was taken over when the window went away.
        EXPECT_FALSE(GetHistory().IsModified()) << name;
    }
}

TEST_F(KeyOwnersTest, a_click_on_a_caption_keeps_the_name_that_is_typed) {
    Rest();
    TypeBomLine();
    // The number of the line is read before the clicks, which may sort the table anew and move the
    // line elsewhere.
    const QString line =
        CLitKBOMManager::GetItemBomId(GetCore().GetBOMManager()->GetSortedItems().front().get());
    // Clicks the captions of each visible header, as the frame has more than one and any of them
    // might end the editor.
    for (QHeaderView* const captions : GetFrame().findChildren<QHeaderView*>())
        if (captions->isVisible()) Do({OpenPlayer::At(*captions, {20, 8}), "click 1"});
    EXPECT_EQ(GetCore().GetBOMManager()->GetBOMInfo().GetGroup(line).m_name, "ab");
}

TEST_F(KeyOwnersTest, undo_is_for_the_document_where_nothing_is_left_to_take_back) {
    for (const auto& [name, type] : ListTyping()) {
        Rest();
        // Makes a step in the document that the second undo can take back, before the typing
        // starts on another part.
        GetSelections().Select(&GetPart("Fan"));
        EXPECT_EQ(Press("Delete"), "hides");
        GetSelections().Select(&GetPart("Fan cover"));
        type();
        const auto done = GetHistory().GetDoneCount();
        // The first undo belongs to the text and leaves the history alone. With the text back as
        // it was, the second goes to the document and takes back the deletion, which leaves done -
        // 1 steps.
        EXPECT_EQ(Press("ctrl+z"), "types") << name;
        EXPECT_EQ(GetHistory().GetDoneCount(), done) << name;
        Do({"key ctrl+z"});
        EXPECT_EQ(GetHistory().GetDoneCount(), done - 1) << name;
    }
}

TEST_F(KeyOwnersTest, after_a_click_on_undo_in_the_toolbar_people_type_on_where_they_were) {
    const QList<QToolButton*> buttons = GetFrame().findChildren<QToolButton*>();
    // The frame has other tool buttons as well, so the visible one with the undo command is looked
    // for. Its pointer is used in every round below.
    const auto undo = std::ranges::find_if(buttons, [](const QToolButton* button) {
        const auto* const own = dynamic_cast<const CLitToolButton*>(button);
        return own && own->isVisible() && own->GetCommand() == COMMAND_UNDO;
    });
    ASSERT_NE(undo, buttons.end());
    Typing places = ListTyping();
    // In a floating pane the click also changes the active window, so the field has more to lose
    // than in the docked one.
    places.emplace_back("property in a floating pane", [this] {
        Float(FindPane<CLitPropListCtrl>());
        TypeProperty();
    });
    for (const auto& [name, type] : places) {
        Rest();
        type();
        const auto done = GetHistory().GetDoneCount();
        // The button must be enabled before the click, and its state is otherwise brought up to
        // date at a time of its own.
        GetFrame().GetCommands().UpdateStates();
        Do({OpenPlayer::At(**undo, (*undo)->rect().center()), "click 1"});
        // The click must undo typing and not the last step of the document. The letter then shows
        // that the field still has the keyboard.
        EXPECT_EQ(GetHistory().GetDoneCount(), done) << name;
        EXPECT_EQ(Press("x"), "types") << name;
    }
}

TEST_F(KeyOwnersTest, in_a_dialog_undo_and_redo_are_for_its_text) {
    Rest();
    GetSelections().Select(&GetPart("Fan cover"));
    EXPECT_EQ(Press("Delete"), "hides");
    // The deletion gives the document a step that undo could wrongly take back while the dialog is
    // open.
    const auto done = GetHistory().GetDoneCount();
    OpenSearch();
    const QString typed = See().m_text;
    EXPECT_EQ(Press("ctrl+z"), "types");
    GetFrame().GetCommands().UpdateStates();
    EXPECT_EQ(Press("ctrl+y"), "types");
    // Undo and redo cancel each other out, so the search text must be the same as before.
    EXPECT_EQ(See().m_text, typed);
    // Tab leaves the text field. Even from another control of the dialog, the two keys must not
    // reach the history.
    Do({"key Tab", "key ctrl+z", "key ctrl+y"});
    EXPECT_EQ(GetHistory().GetDoneCount(), done);
}

TEST_F(KeyOwnersTest,
       letters_and_delete_are_for_the_model_under_the_pointer_after_a_view_was_chosen) {
    Rest();
    GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_VIEWS, true);
    auto& views = FindPane<CLitViewListCtrl>();
    views.setCurrentRow(0);
    views.setFocus();
    // The list has the focus, but Rest has left the pointer over the model, which decides for
    // letters and Delete. The second x closes the lens that the first one opened.
    EXPECT_EQ(Press("x"), "lens");
    EXPECT_EQ(Press("x"), "lens");
    EXPECT_EQ(Press("Delete"), "hides");
    Do({"key Down"}); // goes on in the list
    EXPECT_GT(views.currentRow(), 0);
}

TEST_F(KeyOwnersTest, what_was_copied_is_pasted_right_after_a_pane_was_used) {
    const std::pair<const char*, std::function<void()>> panes[] = {
        {"views",
         [&] {
             GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_VIEWS, true);
             runEvents();
             auto& views = FindPane<CLitViewListCtrl>();
             // Two clicks with 60 ms between them make a double click, which shows the view.
             Do({OpenPlayer::At(*views.viewport(), views.visualItemRect(views.item(0)).center()),
                 "click --repeat 2 --delay 60 1"});
         }},
        {"views reached by keys",
         [&] {
             GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_VIEWS, true);
             // The pointer leaves the model first, so that only F6 decides where the keys go.
             Do({At(0.5, 1.1), "key F6"});
         }},
        {"properties", [&] {
             ClickName("Actor.Name");
             Do({"type a", "key Return"});
         }}};
    for (const auto& [name, use] : panes) {
        Rest();
        SelectLabel();
        // The label has to be copied from the view. The pane is used only afterwards and must not
        // take the place of what was copied.
        GetFrame().GetView()->TakeFocus();
        Do({"key ctrl+c"});
        use();
        ASSERT_FALSE(GetFrame().GetView()->IsUnderPointer());
        const auto count =
            GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_TEXTS).size();
        Do({"key ctrl+v"});
        EXPECT_EQ(GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_TEXTS).size(),
                  count + 1)
            << name;
        // Copying, too, is for what is selected, and not for the name of a view or a row.
        QGuiApplication::clipboard()->clear();
        Do({"key ctrl+c"});
        // Something must be on the clipboard, but no text, as a copied name of a view or a row
        // would be.
        EXPECT_FALSE(QGuiApplication::clipboard()->mimeData()->formats().isEmpty()) << name;
        EXPECT_EQ(QGuiApplication::clipboard()->text(), "") << name;
    }
}

TEST_F(KeyOwnersTest, keys_go_where_the_user_works) {
    const auto show = [&](CLitPWFrameWnd::Tab tab, QWidget& list) {
        GetFrame().ShowTab(tab, true);
        list.setFocus();
    };
    const QStringList keys{"x", "Delete", "ctrl+x"};
    const struct {
        const char* m_name;
        std::function<void()> m_enter;
        /// By the keys in turn, with the pointer over the model and beside it.
        QStringList m_over, m_beside;
    } owners[] = {
        {"view",
         [&] { GetFrame().GetView()->TakeFocus(); },
         {"lens", "hides", "hides"},
         {"lens", "hides", "hides"}},
        {"views",
         [&] { show(CLitPWFrameWnd::LIT_TAB_VIEWS, FindPane<CLitViewListCtrl>()); },
         {"lens", "hides", "hides"},
         {"", "", ""}},
        {"tree",
         [&] { show(CLitPWFrameWnd::LIT_TAB_ASSEMBLY, FindPane<CLitAssemblyTreeCtrl>()); },
         {"lens", "hides", "hides"},
         {"", "hides", "hides"}},
        {"tree reached by keys",
         [&] {
             // Rest has left the pointer at the middle of the view, and the later move to the same
             // place changes nothing. So the tree, as the last thing reached, keeps x for itself
             // even with the pointer over the model.
             GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_ASSEMBLY, true);
             GetFrame().GetView()->TakeFocus();
             Do({"key F6"});
         },
         {"", "hides", "hides"},
         {"", "hides", "hides"}},
        {"views reached by keys",
         [&] {
             GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_VIEWS, true);
             GetFrame().GetView()->TakeFocus();
             Do({At(0.5, 0.5), "key F6"});
         },
         {"", "", ""},
         {"", "", ""}},
        {"tree left by the pointer",
         [&] {
             GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_ASSEMBLY, true);
             GetFrame().GetView()->TakeFocus();
             // Starts at 0.4, so the later move to 0.5 is a real one. A pointer that moves over
             // the model after F6 gives the letters back to it, which is why x opens the lens here
             // and not in the row above.
             Do({At(0.4, 0.5), "key F6"});
         },
         {"lens", "hides", "hides"},
         {"", "hides", "hides"}},
        {"properties reached by keys",
         [&] {
             GetFrame().GetView()->TakeFocus();
             // F6 twice passes the first pane and reaches the properties; Down then chooses a row
             // by key.
             Do({"key F6", "key F6", "key Down"});
         },
         {"types", "", "hides"},
         {"types", "", ""}},
        {"row of properties",
         [&] { ClickName("Actor.Name"); },
         {"types", "", "hides"},
         {"types", "", ""}},
        {"confirmed property",
         [&] {
             // Confirming the value ends the typing. Over the model x is then a command, while
             // beside it a letter starts a new value.
             ClickName("Actor.Name");
             Do({"type a", "key Return"});
         },
         {"lens", "", "hides"},
         {"types", "", ""}},
        {"property chosen from a list by keys",
         [&] {
             ClickName("Actor.LinkedToolTipProperty");
             // Chosen by keys alone, so the keyboard stays with the list: x and Delete do nothing
             // even over the model.
             Do({"key alt+Down", "key Down", "key Return"});
         },
         {"", "", "hides"},
         {"", "", ""}},
        {"property reached by keys and chosen from a list with the mouse",
         [&] {
             ClickName("Actor.LinkedToolTipProperty");
             // Opens and closes the list by keys first, so that the mouse click that follows has
             // to change the owner of the keys.
             Do({"key alt+Down", "key Escape"});
             auto& grid = FindPane<CLitPropListCtrl>();
             const QWidget& list = GridUser(grid).Reach("Actor.LinkedToolTipProperty");
             Do({OpenPlayer::At(list, list.rect().center()), "click 1", "key Return"});
         },
         {"lens", "hides", "hides"},
         {"", "", ""}},
        {"next property",
         [&] {
             ClickName("Actor.Name");
             // Walking away and back with the arrows makes the row count as reached by keys again,
             // so over the model x types, unlike right after the confirmation.
             Do({"type a", "key Return", "key Down", "key Up"});
         },
         {"types", "", "hides"},
         {"types", "", ""}}};
    // Goes through 12 owners, 3 keys and 2 places of the pointer, so 72 times in all. Each run
    // starts anew with the label selected, since the keys change the document.
    for (const auto& [name, enter, over, beside] : owners)
        for (int i = 0; i < keys.size(); ++i)
            for (const bool isOver : {true, false}) {
                Rest();
                SelectLabel();
                enter();
                Do({At(0.5, isOver ? 0.5 : 1.1)});
                EXPECT_EQ(Press(keys[i]), (isOver ? over : beside)[i])
                    << name << ", " << keys[i].toStdString() << ", over the model: " << isOver;
            }
}

TEST_F(KeyOwnersTest, a_value_is_typed_anew_while_the_pointer_rests_over_the_model) {
    // Once the value is simply typed over, and once Ctrl+A comes first, which has to select the
    // old text.
    for (const QStringList& again : {QStringList{}, {"key ctrl+a"}}) {
        Rest();
        SelectLabel();
        ClickName("Actor.Name");
        Do({At(0.5, 0.5), "type ab", "key Return"});
        Do(again);
        const std::size_t selected = See().m_selected;
        Do({"type cd", "key Return"});
        // The second text must replace the first: a cursor that stayed behind the old value would
        // give "abcd".
        EXPECT_TRUE(GetCore().GetObjGlobalServer()->FindByDisplayName("cd")) << again.size();
        // A letter that went to the model as a command could change what is selected.
        EXPECT_EQ(See().m_selected, selected);
        EXPECT_EQ(Press("Delete"), "");
    }
}

TEST_F(KeyOwnersTest, tab_goes_on_to_the_next_property_after_a_value_was_confirmed) {
    // The first height lies over the model and the second below the view, as the pointer mustn't
    // matter here.
    for (const double y : {0.5, 1.1}) {
        Rest();
        SelectLabel();
        ClickName("Actor.Name");
        // Kept before the value is confirmed, to be compared with the row that Tab has reached.
        const CLitPropRow* const row = FindPane<CLitPropListCtrl>().GetCurrentRow();
        Do({At(0.5, y), "type a", "key Return", "key Tab"});
        EXPECT_TRUE(FindPane<CLitPropListCtrl>().IsEditing()) << y;
        EXPECT_NE(FindPane<CLitPropListCtrl>().GetCurrentRow(), row) << y;
        // An open editor has to keep Delete, so the part mustn't be hidden.
        EXPECT_NE(Press("Delete"), "hides") << y;
    }
}

TEST_F(KeyOwnersTest, letters_are_for_the_pane_that_floats_over_the_model) {
    Rest();
    GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_ASSEMBLY, true);
    auto& tree = FindPane<CLitAssemblyTreeCtrl>();
    Float(tree);
    tree.setFocus();
    // The middle of the floating tree is a point on the screen and has to become one in the frame,
    // as the "at" action counts from there.
    const QPoint point = GetFrame().mapFromGlobal(tree.mapToGlobal(tree.rect().center()));
    Do({QStringLiteral("at %1,%2").arg(point.x()).arg(point.y())});
    const QWidget& view = *GetFrame().GetView();
    // The pane must really cover the view at this point. Beside the model, x would do nothing in
    // any case.
    ASSERT_TRUE(view.rect().contains(view.mapFromGlobal(QCursor::pos())));
    EXPECT_EQ(Press("x"), "");
}

TEST_F(KeyOwnersTest, the_menu_cuts_what_is_hidden_only_from_a_tree) {
    const auto isThere = [&] {
        return GetCore().GetObjGlobalServer()->FindByDisplayName(LABEL) != nullptr;
    };
    Rest();
    SelectLabel();
    // Goes to a view in which the label is hidden while it is still selected.
    Run(COMMAND_FIRST_VIEW + 1);
    GetFrame().GetView()->TakeFocus();
    // From the view, cutting must spare what can't be seen there. The tree lists hidden parts,
    // too, so the same command removes the label below.
    Run(COMMAND_CUT);
    EXPECT_TRUE(isThere());
    GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_ASSEMBLY, true);
    FindPane<CLitAssemblyTreeCtrl>().setFocus();
    Run(COMMAND_CUT);
    EXPECT_FALSE(isThere());
}

TEST_F(KeyOwnersTest, a_text_that_cant_be_changed_can_be_copied) {
    Rest();
    GridUser(FindPane<CLitPropListCtrl>()).Reach<QLineEdit>("Actor.Prop.BboxVolume").setFocus();
    const auto* const field = qobject_cast<QLineEdit*>(QApplication::focusWidget());
    ASSERT_TRUE(field && field->isReadOnly() && !field->text().isEmpty());
    // The parts mustn't be selected in place of the text, which would be reported as "selects
    // all".
    EXPECT_EQ(Press("ctrl+a"), "");
    Do({"key ctrl+c"});
    EXPECT_EQ(QGuiApplication::clipboard()->text(), field->text());
    QGuiApplication::clipboard()->clear();
    // The command must copy the same text as the key. The clipboard was cleared, so nothing can be
    // left over from before.
    Run(COMMAND_COPY);
    EXPECT_EQ(QGuiApplication::clipboard()->text(), field->text());
    // A field that can't be changed has no use for letters, so the view gets them.
    EXPECT_EQ(Press("x"), "lens");
}

TEST_F(KeyOwnersTest, the_menu_copies_the_lines_of_the_bom_as_the_key_does) {
    Rest();
    GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_BOM, true);
    auto& table = FindPane<CLitBOMTreeCtrl>();
    // Waits for the update, as an unfinished table might give the key and the command different
    // lines.
    ASSERT_TRUE(waitFor([&] { return !table.IsUpdateWanted(); }));
    table.setFocus();
    Do({"key ctrl+c"});
    const QString lines = QGuiApplication::clipboard()->text();
    // The tab shows that lines with several columns were copied and not a single name.
    EXPECT_TRUE(lines.contains(u'\t'));
    QGuiApplication::clipboard()->clear();
    Run(COMMAND_COPY);
    EXPECT_EQ(QGuiApplication::clipboard()->text(), lines);
}

TEST_F(KeyOwnersTest, keys_are_for_the_model_again_once_a_menu_was_left_with_escape) {
    Rest();
    for (const QStringList& menu : {QStringList{"at 60,15", "click 1"}, {"key alt+e"}}) {
        Do(menu);
        ASSERT_TRUE(waitFor([] { return QApplication::activePopupWidget(); }));
        Do({"key Escape", At(0.5, 0.5)});
        // The second x closes the lens again, so the next round starts as this one did.
        EXPECT_EQ(Press("x"), "lens") << menu.front().toStdString();
        EXPECT_EQ(Press("x"), "lens");
    }
    // Opens a menu over a field and leaves it with Escape. The result is true only if the menu was
    // there and x was added to the same text: "ab" has to become "abx".
    const auto typesOn = [&](const QStringList& menu) {
        const QString typed = See().m_text;
        Do(menu);
        // Alt alone opens no popup but gives the menu bar the focus, so either of them counts.
        const bool isThere = waitFor([] {
            return QApplication::activePopupWidget() ||
                   qobject_cast<QMenuBar*>(QApplication::focusWidget());
        });
        Do({"key Escape", "type x"});
        return isThere && See().m_text == typed + u'x';
    };
    const std::pair<const char*, std::function<void()>> fields[] = {
        {"property", [&] { TypeProperty(); }},
        {"name in a tree", [&] { TypePartName(); }},
        {"name of a view", [&] { TypeViewName(); }}};
    // The label is edited in the view and not in a field of a pane. It is tried with the two ways
    // that open a popup, without Alt alone.
    for (const QStringList& menu : {QStringList{"key alt+e"}, {"at 60,15", "click 1"}}) {
        Rest();
        TypeLabel();
        EXPECT_TRUE(typesOn(menu)) << menu.front().toStdString();
    }
    for (const QStringList& menu :
         {QStringList{"key alt+e"}, {"at 60,15", "click 1"}, {"key Alt_L"}})
        for (const auto& [name, type] : fields) {
            Rest();
            type();
            EXPECT_TRUE(typesOn(menu)) << name << ", " << menu.front().toStdString();
        }

    // Who clicks elsewhere instead has ended it.
    Rest();
    TypePartName();
    const auto& tree = FindPane<CLitAssemblyTreeCtrl>();
    // A persistent index follows its row if the tree changes, so the check after the click still
    // asks about the same name.
    const QPersistentModelIndex edited = tree.currentIndex();
    EXPECT_TRUE(tree.isPersistentEditorOpen(edited));
    Do({"key Alt_L", At(0.5, 0.5), "click 1"});
    EXPECT_FALSE(tree.isPersistentEditorOpen(edited));
}

TEST_F(KeyOwnersTest, a_menu_that_a_key_has_opened_is_for_the_text_that_is_being_typed) {
    const std::pair<const char*, std::function<void()>> fields[] = {
        {"property", [&] { TypeProperty(); }},
        {"name in a tree", [&] { TypePartName(); }},
        {"name of a view", [&] { TypeViewName(); }}};
    for (const auto& [name, type] : fields) {
        Rest();
        type();
        Do({"key ctrl+a"});
        const auto* const field = qobject_cast<QLineEdit*>(QApplication::focusWidget());
        ASSERT_TRUE(field) << name;
        // Read before the menu opens, as a field may drop its selection when it loses the focus.
        const QString selected = field->selectedText();
        Do({"key alt+e"});
        ASSERT_TRUE(waitFor([] { return QApplication::activePopupWidget(); })) << name;
        Do({"key Down"});
        // Copying has to be enabled for the selected text while the menu is open, so the states
        // are updated at this very moment.
        GetFrame().GetCommands().UpdateStates();
        EXPECT_TRUE(GetFrame().GetCommands().GetAction(COMMAND_COPY)->isEnabled()) << name;
        Do({"key Escape"});
        // The same field must have the keyboard again, with its selection, and not a new editor
        // that has replaced it.
        ASSERT_EQ(QApplication::focusWidget(), field) << name;
        EXPECT_FALSE(selected.isEmpty()) << name;
        EXPECT_EQ(field->selectedText(), selected) << name;
    }
}

TEST_F(KeyOwnersTest, the_menu_pastes_into_the_text_that_is_typed_in_a_floating_pane) {
    const std::pair<QWidget*, std::function<void()>> panes[] = {
        {&FindPane<CLitPropListCtrl>(), [&] { TypeProperty(); }},
        {&FindPane<CLitAssemblyTreeCtrl>(), [&] { TypePartName(); }}};
    for (const auto& [pane, type] : panes) {
        Rest();
        Float(*pane);
        type();
        const QString typed = See().m_text;
        const std::size_t done = GetHistory().GetDoneCount();
        // People may come to the menu from another program.
        QProcess other;
        other.start("xmessage", {"-geometry", "+600+600", "other program"});
        // The other window has to take the keyboard, or the menu would be reached from this
        // program as usual.
        EXPECT_TRUE(waitFor([] { return !QGuiApplication::focusWindow(); }));
        QGuiApplication::clipboard()->setText("cd");
        RealUser::Run([](RealUser& user) { EXPECT_TRUE(user.Choose({"Edit", "Paste"})); });
        EXPECT_TRUE(waitFor([&] { return pane->window()->isActiveWindow(); }));
        Do({"type e"});
        // Pasting adds "cd" and the next key "e", so "ab" becomes "abcde". A paste that replaced
        // the text or moved the cursor would be seen here.
        EXPECT_EQ(See().m_text, typed + "cde");
        // The paste went into the open text, so it must not have added a step to the document.
        EXPECT_EQ(GetHistory().GetDoneCount(), done);
        other.kill();
        other.waitForFinished();

        // Who has gone back to the model pastes there.
        Do({At(0.5, 0.05), "click 1"});
        // Counted after the click, which ends the typing and may add a step itself. Only the paste
        // can then raise the number.
        const std::size_t left = GetHistory().GetDoneCount();
        RealUser::Run([](RealUser& user) { EXPECT_TRUE(user.Choose({"Edit", "Paste"})); });
        EXPECT_TRUE(waitFor([&] { return GetHistory().GetDoneCount() > left; }));
    }
}

TEST_F(KeyOwnersTest, whoever_had_the_keyboard_before_a_menu_or_a_dialog_has_it_again) {
    auto& properties = FindPane<CLitPropListCtrl>();
    auto& tree = FindPane<CLitAssemblyTreeCtrl>();
    // An unfinished number is typed without confirmation. If it is still open afterwards, the 7
    // gives "1.57".
    const auto typeNumber = [&] { GridUser(properties).Type("Actor.Shininess", "1.5", 0); };
    const std::pair<const char*, std::function<void()>> owners[] = {
        {"view", [] {}},
        {"label", [&] { TypeLabel(); }},
        {"number", typeNumber},
        {"number in a floating pane",
         [&] {
             Float(properties);
             typeNumber();
         }},
        {"name in a floating tree", [&] {
             Float(tree);
             TypePartName();
         }}};
    const QString bar = toCommands(GetFrame(), {"at 60,15"}).join(u' ');
    const struct {
        const char* m_name;
        std::function<void(RealUser&)> m_begin;
        /// The document is given what has been typed, so that only a number is still open.
        bool m_bTakesOver = false;
    } loans[] = {{"menu",
                  [&](RealUser& user) {
                      user.Do({bar, "click 1"});
                      user.WaitUntil([] { return QApplication::activePopupWidget(); });
                      user.Do({"key Down"});
                  }},
                 {"menu opened by a key", [](RealUser& user) { user.Do({"key alt+e"}); }},
                 {"file dialog",
                  [](RealUser& user) {
                      user.Choose({"File", "Open..."});
                  }},
                 {"search", [](RealUser& user) { user.Do({"key ctrl+f"}); }, true},
                 {"question whether to save",
                  [this](RealUser&) {
                      // Queued, because the question would otherwise hold up the steps that wait
                      // for it and press Escape.
                      QMetaObject::invokeMethod(&GetFrame(), &QWidget::close, Qt::QueuedConnection);
                  },
                  true}};
    // The keyboard is also away while no window of the program is active, as between two windows
    // that are changing places.
    const auto isLent = [this] {
        return QApplication::activePopupWidget() || IsInDialog(GetFrame()) ||
               !QApplication::activeWindow();
    };
    for (const auto& [owner, enter] : owners)
        for (const auto& [loan, begin, takesOver] : loans) {
            const std::string name = owner + std::string(", ") + loan;
            // Two of the loans give the document what was typed, so only the two owners with a
            // number go through them. Of 25 pairs, 19 are left.
            if (takesOver && !name.starts_with("number")) continue;
            Rest();
            enter();
            const QWidget* const window = QApplication::activeWindow();
            const QString typed = See().m_text;
            RealUser::Run([&](RealUser& user) {
                begin(user);
                EXPECT_TRUE(user.WaitUntil(isLent)) << name;
                user.Do({"key Escape"});
                user.WaitForWindowManager(GetFrame());
                // Waits for the very window that was active before: with a floating pane this
                // isn't the main window.
                EXPECT_TRUE(user.WaitUntil([&] {
                    return !isLent() && QApplication::activeWindow() == window;
                })) << name;
            });
            // A menu bar that kept the focus would take the next letter for one of its menus.
            EXPECT_FALSE(qobject_cast<QMenuBar*>(GetFrame().focusWidget())) << name;
            if (owner == std::string("view")) {
                EXPECT_EQ(Press("x"), "lens") << name;
                continue;
            }
            Do({"type 7"});
            // Only the beginning is compared, so the field may show more behind the number.
            EXPECT_TRUE(See().m_text.startsWith(typed + u'7')) << name;
        }
}

TEST_F(KeyOwnersTest, whoever_types_on_when_the_next_part_was_found_gives_it_a_value_of_its_own) {
    for (const bool inDialog : {false, true}) {
        Rest();
        TypeProperty();
        if (inDialog)
            OpenSearch();
        else
            Run(COMMAND_ZOOM_FIT_ALL);
        // Another part is selected while the name is still being typed, either directly or behind
        // an open search.
        GetSelections().Select(&GetPart("Motor housing"));
        if (inDialog) Do({"key Escape"});
        ASSERT_TRUE(waitFor([this] { return GetFrame().isActiveWindow(); }));
        Do({"type ab"});
        // The new text must stand alone. "Hooab" would mean that the first part's unfinished name
        // had been carried over to the second.
        EXPECT_EQ(See().m_text, "ab") << inDialog;
    }
}

TEST_F(KeyOwnersTest, a_name_stays_with_its_part_when_a_script_selects_another_and_saves) {
    const auto select = [this] { GetSelections().Select(&GetPart("Motor housing")); };
    // Making and dropping a pause stands for what a save does with unfinished typing.
    const auto save = [this] { const LitTypingPause typing(*GetFrame().GetView()); };
    for (const bool savesFirst : {false, true}) {
        Rest();
        // Holds the part itself, as it can no longer be found as "Fan cover" once it has its new
        // name.
        const LitRef<CLitActor> part = &GetPart("Fan cover");
        TypeProperty();
        if (savesFirst) save();
        select();
        if (!savesFirst) save();
        // Whether the save comes before or after the new selection, the name belongs to the part
        // at which it was typed.
        EXPECT_EQ(part->GetDisplayName(), "Hoo") << savesFirst;
        Do({"type ab", "key Return"});
        // The field must still be bound to the first part, so "ab" is added to "Hoo" there and not
        // to the selected one.
        EXPECT_EQ(part->GetDisplayName(), "Hooab") << savesFirst;
        select(); // still has its name
    }
}

TEST_F(KeyOwnersTest, who_opens_another_document_while_typing_a_label_may_stay_or_go) {
    ASSERT_TRUE(WriteSample(m_user.path("other.vrk")));
    Rest();
    TypeLabel();
    const QString typed = See().m_text;
    const auto open = [this](platform::PromptAnswer answer) {
        // Sets the file and the answer before the key, as the prompts come while it is being
        // handled. The list of texts is emptied to count only this question.
        m_prompts.files = {{{m_user.path("other.vrk")}}};
        m_prompts.answers = {answer};
        m_prompts.texts.clear();
        Do({"key ctrl+o"});
        EXPECT_TRUE(waitFor([this] { return m_prompts.texts.size() == 1; }));
    };
    open(platform::PromptAnswer::Cancel);
    // After Cancel the document stays, and so does the open label with its cursor at the end.
    Do({"type c"});
    EXPECT_EQ(See().m_text, typed + u'c');
    open(platform::PromptAnswer::Discard);
    EXPECT_TRUE(
        waitFor([this] { return GetFrame().GetView()->GetPath() == m_user.path("other.vrk"); }));
    // The editor of the label must have gone with the old document.
    EXPECT_FALSE(GetViewport().IsAtWork());
}

TEST_F(KeyOwnersTest, escape_leaves_full_screen_that_was_chosen_in_a_menu) {
    const auto chooseByKeys = [this](RealUser& user) {
        user.Do({toCommands(GetFrame(), {"at 95,15"}).join(u' '), "click 1"});
        EXPECT_TRUE(user.WaitUntil([] { return QApplication::activePopupWidget(); }));
        // Up goes from the freshly opened menu to its last entry, so the command has to be the
        // last one there.
        user.Do({"key Up", "key Return"});
    };
    const auto click = [](RealUser& user) { user.Choose({"View", "Full Screen"}); };
    const auto rest = [] {};
    const auto typeInPane = [this] {
        Float(FindPane<CLitPropListCtrl>());
        TypeProperty();
    };
    // Both ways of choosing are tried at rest and while a name is typed in a floating pane, where
    // another window than the frame is active.
    const std::pair<std::function<void()>, std::function<void(RealUser&)>> ways[] = {
        {rest, chooseByKeys}, {rest, click}, {typeInPane, chooseByKeys}, {typeInPane, click}};
    for (const auto& [enter, choose] : ways) {
        Rest();
        enter();
        RealUser::Run([&, choose = choose](RealUser& user) {
            choose(user);
            EXPECT_TRUE(user.WaitUntil([this] { return GetFrame().IsFullScreenMode(); }));
            // Escape must not come before the new window has settled, or the keyboard may still be
            // on its way.
            user.WaitForWindowManager(GetFrame());
        });
        Do({"key Escape"});
        EXPECT_TRUE(waitFor([this] { return !GetFrame().IsFullScreenMode(); }));
    }
}

TEST_F(KeyOwnersTest, tab_hides_what_lies_under_a_pointer_that_rests) {
    Do({At(0.5, 0.5)});
    // Opens another document under a pointer that doesn't move any more. Tab must find what lies
    // there without waiting for a move.
    WriteAndOpen("other.vrk");
    ASSERT_TRUE(waitFor([&] { return GetViewport().WasPainted(); }));
    EXPECT_EQ(Press("Tab"), "ghosts");
    // Pictures of markers that are still due wait.
    GetCore().GetKeyframer()->SetThumbnailsDone(false);
    // Calls the timer by hand instead of waiting for it. Making the pictures now would take the
    // ghosts away.
    GetViewport().OnTimer(CLitViewport::LIT_TIMER_THUMBNAILS);
    EXPECT_TRUE(GetSelections().HasGhosts());
}

TEST_F(KeyOwnersTest, the_lens_opens_in_the_picture_while_the_pointer_is_over_a_pane) {
    Rest();
    Do({At(0.5, 1.1)});
    EXPECT_EQ(Press("x"), "lens");
    // The pointer is below the view, so a lens centered on it would lie outside the picture.
    const QRect picture({}, GetViewport().GetSize());
    EXPECT_TRUE(picture.contains(GetViewport().GetDigger()->GetCircle().m_center.toPoint()));
}

TEST_F(KeyOwnersTest, return_plays_over_the_model_after_a_marker_was_chosen_with_the_mouse) {
    auto& markers = FindPane<CLitMarkerListCtrl>();
    const auto plays = [&](const QStringList& actions) {
        bool played = false;
        QTimer watch;
        // Looks every 10 ms whether the animation runs and stops it at once, so that Do isn't kept
        // waiting by a whole playback. The result tells whether it ran at all.
        QObject::connect(&watch, &QTimer::timeout, [&] {
            if (!GetCore().GetKeyframer()->IsRunning()) return;
            played = true;
            GetCore().GetKeyframer()->Stop();
        });
        watch.start(10);
        Do(actions);
        return played;
    };
    Rest();
    const QPoint marker =
        markers.viewport()->mapTo(&GetFrame(), markers.visualItemRect(markers.item(2)).center());
    Do({QStringLiteral("at %1,%2").arg(marker.x()).arg(marker.y()), "click 1"});
    const float time = GetCore().GetKeyframer()->GetTime();
    // The click must have moved to a later time, so that the Left key below has somewhere to go
    // back to.
    EXPECT_GT(time, 0);
    EXPECT_TRUE(plays({At(0.5, 0.5), "key Return"}));
    // Whoever walks from marker to marker with the arrows chooses one.
    EXPECT_FALSE(plays({"key Left", "key Return"}));
    // The arrow went to an earlier marker in the list, which shows that Return was kept by the
    // list as well.
    EXPECT_LT(GetCore().GetKeyframer()->GetTime(), time);
}

TEST_F(KeyOwnersTest, f6_goes_round_the_panes) {
    Rest();
    GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_VIEWS, true);
    GetFrame().GetView()->TakeFocus();
    // The null entry means the view, which comes after the last pane. Shift then goes back the way
    // that was just taken.
    const std::pair<const char*, const QWidget*> steps[] = {
        {"F6", &FindPane<CLitViewListCtrl>()},
        {"F6", &FindPane<CLitPropListCtrl>()},
        {"F6", &FindPane<CLitMarkerListCtrl>()},
        {"F6", nullptr},
        {"shift+F6", &FindPane<CLitMarkerListCtrl>()}};
    for (const auto& [key, pane] : steps) {
        Do({QStringLiteral("key %1").arg(key)});
        const QWidget* const focus = QApplication::focusWidget();
        // A field inside the pane may have the focus instead of the pane itself. The view is
        // recognized by its window.
        if (pane)
            EXPECT_TRUE(pane == focus || pane->isAncestorOf(focus)) << typeid(*pane).name();
        else
            EXPECT_EQ(QGuiApplication::focusWindow(), GetViewport().GetWindow());
    }
}

TEST_F(KeyOwnersTest, who_changes_the_pane_by_its_command_types_in_the_one_that_is_seen) {
    Rest();
    GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_VIEWS, true);
    GetFrame().GetView()->TakeFocus();
    Do({"key F6"});
    // The same command first brings the tree to the front and then gives the place back to the
    // views. The last one closes the pane that has the keyboard, which then goes to the view.
    const std::pair<int, const QWidget*> steps[] = {
        {COMMAND_ASSEMBLY_TREE, &FindPane<CLitAssemblyTreeCtrl>()},
        {COMMAND_ASSEMBLY_TREE, &FindPane<CLitViewListCtrl>()},
        {COMMAND_VIEWS_PANE, nullptr}};
    for (const auto& [command, list] : steps) {
        Run(command);
        if (list)
            EXPECT_EQ(QApplication::focusWidget(), list) << command;
        else
            EXPECT_TRUE(waitFor(
                [this] { return QGuiApplication::focusWindow() == GetViewport().GetWindow(); }));
    }
}

TEST_F(KeyOwnersTest, tab_leaves_a_pane_that_was_reached_by_keys_wherever_the_pointer_rests) {
    for (const auto tab : {CLitPWFrameWnd::LIT_TAB_VIEWS, CLitPWFrameWnd::LIT_TAB_ASSEMBLY}) {
        Rest();
        GetFrame().ShowTab(tab, true);
        GetFrame().GetView()->TakeFocus();
        Do({"key F6"});
        const QWidget* const list = QApplication::focusWidget();
        // Goes from the list to the tabs above it instead of showing ghosts, although the pointer
        // rests over the model.
        EXPECT_EQ(Press("shift+Tab"), "") << tab;
        EXPECT_TRUE(dynamic_cast<CLitTabCtrl*>(QApplication::focusWidget())) << tab;
        EXPECT_EQ(Press("x"), "lens") << tab;
        EXPECT_EQ(Press("Tab"), "") << tab;
        EXPECT_EQ(QApplication::focusWidget(), list) << tab;
        // A real move over the model makes Tab a key of the view again.
        Do({At(0.4, 0.5)});
        EXPECT_EQ(Press("Tab"), "ghosts") << tab;
    }
}

TEST_F(KeyOwnersTest, ctrl_is_up_after_a_save) {
    Rest();
    SelectLabel();
    EXPECT_EQ(Press("ctrl+s"), "saves");
    // With Ctrl still down, x would cut the label, and the answer would be "hides".
    EXPECT_EQ(Press("x"), "lens"); // and cuts nothing
}

TEST_F(KeyOwnersTest, escape_leaves_full_screen_when_nothing_is_left_to_end) {
    const std::pair<const char*, std::function<void()>> works[] = {
        {"label", [&] { TypeLabel(); }},
        {"redlining", [&] { Run(COMMAND_REDLINING); }},
        {"rubber band",
         [&] {
             Do({At(0.05, 0.95), "mousedown 1", At(0.1, 0.9), At(0.2, 0.8)});
         }},
        {"search", [&] { OpenSearch(); }},
        {"views", [&] { Run(COMMAND_PLAY_VIEWS); }},
        {"animation", [&] {
             // The command returns when the playback is over.
             QTimer::singleShot(100, [&] { Do({"key Escape"}); });
             Run(COMMAND_PLAY);
         }}};
    Rest();
    Run(COMMAND_FULL_SCREEN);
    for (const auto& [name, begin] : works) {
        begin();
        // One Escape may end the work but mustn't leave full screen as well. The animation is over
        // by now, and a further Escape would leave it.
        if (IsBusy()) Do({"key Escape"});
        EXPECT_TRUE(waitFor([&] { return !IsBusy(); })) << name;
        EXPECT_TRUE(GetFrame().IsFullScreenMode()) << name;
        Do({"mouseup 1"});
    }
    // Nothing is going on any more, so this Escape is the one that leaves full screen.
    Do({"key Escape"});
    EXPECT_TRUE(waitFor([this] { return !GetFrame().IsFullScreenMode(); }));
}

} // namespace
