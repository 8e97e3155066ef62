/*
 * Drives the player's real window with mouse and keyboard input and checks what its panes for
 * properties, views and markers then show and change. SetUp writes a sample document into a folder
 * of its own, starts the player with it and opens the properties; TearDown ends the player. In
 * between, the tests select objects, send actions by Do or type through GridUser, and compare the
 * pane, the document and the undo history. Since much of the window follows its events later,
 * results are mostly awaited with waitFor rather than read at once. History is shared by a whole
 * test, so checks of a single undo step clear it first.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/text/LitText.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/interaction/LitAddAnnotation.h"
#include "engine/paper/panels/LitPanel.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/values/LitLink.h"
#include "gui/panels/LitMarkerListCtrl.h"
#include "gui/panels/LitViewListCtrl.h"
#include "gui/panels/properties/LitDlgInputLinkedText.h"
#include "gui/player/LitOGLWnd.h"
#include "Products/trellanePlayer/MainFrame.h"
#include "Products/trellanePlayer/TrellanePlayerApp.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/gui/panels/properties/GridUser.h"
#include "tests/samples/SampleDocument.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"

#include <QAbstractButton>
#include <QDateTimeEdit>
#include <QDockWidget>
#include <QFileInfo>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QTimer>
#include <QToolButton>
#include <QToolTip>

namespace {

/// The player with the sample, and its panes of properties, views and markers.
class PanesTest : public testing::Test {
protected:
    // The sample must exist before InitInstance, which gets its path as an argument. The window
    // must be active before input is sent to it, and the first paint is awaited because the tests
    // click into the 3D view.
    void SetUp() override {
        ASSERT_TRUE(WriteSample(m_folder.path("sample.vrk")));
        ASSERT_TRUE(m_player.InitInstance({m_folder.path("sample.vrk")}));
        ASSERT_TRUE(showActive(Frame()));
        ASSERT_TRUE(waitFor(
            [&] { return Frame().GetView() && Frame().GetView()->GetViewport()->WasPainted(); }));
        Core().GetViewportManager()->SetCameraSmoothTime(0);
        ASSERT_TRUE(Frame().GetCommands().Run(COMMAND_PROPERTIES_PANE));
    }
    void TearDown() override { m_player.ExitInstance(); }

    // Looked up at each call, because a test may end the player and start it again within its own
    // body. A reference kept from before that would still mean the former window.
    CMainFrame& Frame() { return *m_player.GetMainFrame(); }
    CLitVornic& Core() { return *Frame().GetVornic(); }
    CLitCommandManager& History() { return *Core().GetCommandManager(); }
    CLitPropListCtrl& Grid() {
        return dynamic_cast<CLitPropListCtrl&>(*Frame().m_pPropertiesPanel);
    }
    // Gives the first list in the window that is a List. One must exist, since the result of the
    // search is dereferenced as it is.
    template <class List>
    List& FindList() {
        const auto lists = Frame().findChildren<QListWidget*>();
        return dynamic_cast<List&>(**std::ranges::find_if(
            lists, [](QListWidget* list) { return dynamic_cast<List*>(list) != nullptr; }));
    }

    const LitActorList& Actors() {
        return Core().GetSceneManager()->GetActors(LitActorCategory::LIT_ALL);
    }
    // Finds the first actor with this display name, which must exist. A test that renames the part
    // has to keep the reference, because a second search by the old name would no longer find it.
    CLitActor& Part(const QString& name) {
        return **std::ranges::find(Actors(), name, &CLitActor::GetDisplayName);
    }
    // Selects the object and waits until the grid has no update outstanding, so that rows looked
    // up afterwards belong to this object and not to the one selected before. A failed wait leaves
    // only this helper; the test itself goes on.
    void Select(CLitModifiable& object) {
        Core().GetSelectionManager()->Select(&object);
        ASSERT_TRUE(waitFor([this] { return !Grid().IsUpdateWanted(); }));
    }

    /// The action that moves the pointer to a point of a window.
    QString At(const QWidget& window, const QPoint& point) {
        // Actions count their pixels from the corner of the main window, so a point of a nested
        // widget is converted first.
        const QPoint place = window.mapTo(&Frame(), point);
        return QStringLiteral("at %1,%2").arg(place.x()).arg(place.y());
    }
    /// Onto an item's picture, at a share of its width.
    QString At(const QListWidget& list, int row, double share = 0.5) {
        // The share decides what a drop means: 0.1 is near the left edge, which puts the dragged
        // item before this one, and 0.5 is the middle, which merges the two. In a cell 100 pixels
        // wide these are 10 and 50 pixels from its left.
        const QRect cell = list.visualItemRect(list.item(row));
        return At(*list.viewport(), cell.topLeft() + QPoint(int(share * cell.width()), 30));
    }
    /// Each action arrives before the next is sent.
    void Do(const QStringList& actions) {
        // Each action is converted and sent on its own, so the window has handled, say, a click
        // before the key that depends on the focus it gives. A failure ends this loop but not the
        // calling test.
        for (const QString& action : actions)
            ASSERT_TRUE(sendAndHandle(toCommands(Frame(), {action})));
    }

    // Declared before the player, so it is constructed first and destroyed last: the folder with
    // the sample outlasts the player that has opened it.
    UserFolder m_folder;
    CtrellanePlayerApp m_player;
};

TEST_F(PanesTest, a_document_opens_with_the_values_of_its_view) {
    // With nothing selected the grid shows the viewport's own values. Filling it must not count as
    // an edit, hence the empty history.
    EXPECT_TRUE(waitFor([&] { return Grid().FindItem("Viewport.Bk.Color"); }));
    EXPECT_FALSE(History().CanUndo());
}

TEST_F(PanesTest, the_properties_come_back_on_the_side_to_which_they_were_moved) {
    // A function and not a pointer, because the restart below makes another window with another
    // dock of the same name.
    const auto findPane = [this] { return Frame().findChild<QDockWidget*>("Properties"); };
    ASSERT_EQ(Frame().dockWidgetArea(findPane()), Qt::RightDockWidgetArea);
    Frame().addDockWidget(Qt::LeftDockWidgetArea, findPane());
    // The second start gets no document and shares nothing with the first but what was stored on
    // exit, so the side must come from there. TearDown then ends this second run.
    m_player.ExitInstance();
    ASSERT_TRUE(m_player.InitInstance({}));
    EXPECT_EQ(Frame().dockWidgetArea(findPane()), Qt::LeftDockWidgetArea);
}

TEST_F(PanesTest, the_command_of_a_pane_behind_a_tab_brings_it_to_the_front) {
    auto& properties = *Frame().findChild<QDockWidget*>("Properties");
    auto& views = *Frame().findChild<QDockWidget*>("Views");
    // Puts the two docks into one place as tabs, where one of them covers the other.
    Frame().tabifyDockWidget(&views, &properties);
    CLitCommands& commands = Frame().GetCommands();
    const std::pair<int, const QWidget*> panes[] = {
        {COMMAND_PROPERTIES_PANE, Frame().m_pPropertiesPanel},
        {COMMAND_VIEWS_PANE, &FindList<CLitViewListCtrl>()},
        {COMMAND_ASSEMBLY_TREE, Frame().m_pAssemblyTree}};
    // Visibility alone isn't enough: Qt may count a dock behind a tab as visible while it lies
    // outside the window's rectangle. So a point near the pane's corner must fall within the
    // window as well.
    const auto isSeen = [this](const QWidget& pane) {
        return pane.isVisible() && Frame().rect().contains(pane.mapTo(&Frame(), QPoint(5, 5)));
    };
    // Whatever is in front, and whether or not the pane was open before.
    for (const bool closed : {false, true})
        for (const auto& [other, inFront] : panes)
            for (const auto& [command, pane] : panes) {
                // Names the pair of commands in a failure message, as the same checks run for 2 x
                // 3 x 3 = 18 combinations.
                SCOPED_TRACE(std::to_string(other) + " before " + std::to_string(command));
                // Running the command of a pane that is in front closes it, so this is done only
                // if it can be seen. If it is also the one wanted in front, the next line opens it
                // again.
                if (closed && isSeen(*pane)) commands.Run(command);
                if (!isSeen(*inFront)) commands.Run(other);
                ASSERT_TRUE(waitFor([&] { return isSeen(*inFront); }));
                EXPECT_TRUE(commands.GetAction(other)->isChecked());
                // The tick tells what is in front, not what is merely open: a pane behind a tab
                // has none.
                EXPECT_EQ(commands.GetAction(command)->isChecked(), command == other);
                commands.Run(command);
                // The command brings a covered or closed pane to the front, but hides the pane if
                // it is in front already. So it is seen afterwards exactly when command and other
                // differ.
                EXPECT_TRUE(waitFor([&] { return isSeen(*pane) == (command != other); }));
                EXPECT_EQ(commands.GetAction(command)->isChecked(), command != other);
            }

    // The keyboard goes to no pane that can't be seen, either.
    Frame().GetView()->TakeFocus();
    for (int i = 0; i < 3; ++i) {
        commands.Run(COMMAND_NEXT_PANE);
        ASSERT_TRUE(QApplication::focusWidget());
        EXPECT_TRUE(waitFor([&] { return isSeen(*QApplication::focusWidget()); })) << i;
    }
}

TEST_F(PanesTest, what_is_opened_and_closed_in_full_screen_leaves_the_window_as_it_was) {
    CLitCommands& commands = Frame().GetCommands();
    commands.Run(COMMAND_ASSEMBLY_TREE);
    // Lists the docks that aren't hidden, by name and title, so that a dock with another title
    // counts as a difference too. One that lies behind a tab is still listed.
    const auto getPanes = [this] {
        QStringList panes;
        for (const QDockWidget* const pane : Frame().findChildren<QDockWidget*>())
            if (!pane->isHidden()) panes << pane->objectName() + ' ' + pane->windowTitle();
        return panes;
    };
    const auto switchTo = [&](bool isFull) {
        commands.Run(COMMAND_FULL_SCREEN);
        return waitFor([&] { return Frame().IsFullScreenMode() == isFull; });
    };
    const QStringList before = getPanes();
    ASSERT_EQ(before.size(), 3);
    ASSERT_TRUE(switchTo(true));
    // Full screen begins without panes. Each command has to show one pane, hide it and show it
    // again, and the check at the top of each round sees that nothing was left over from the round
    // before.
    for (const int command : {COMMAND_BOM_TREE, COMMAND_MARKERS_PANE, COMMAND_PROPERTIES_PANE}) {
        EXPECT_EQ(getPanes(), QStringList());
        commands.Run(command);
        EXPECT_EQ(getPanes().size(), 1);
        commands.Run(command);
        EXPECT_EQ(getPanes(), QStringList());
        // This time the pane is closed by its own close() and not by the command. A command that
        // took it for open afterwards would fail in showing it.
        commands.Run(command);
        for (QDockWidget* const pane : Frame().findChildren<QDockWidget*>())
            if (!pane->isHidden()) pane->close();
    }
    commands.Run(COMMAND_BOM_TREE);
    CLitLoadOnDemandManager& loader = *Core().GetLoadOnDemandManager();
    CLitActor& part = Part("Fan cover");
    // Loading a part while the bill of materials is open must bring up no further pane, so the
    // part is first unloaded and then loaded on demand.
    loader.UnloadGroups({&part}, true);
    EXPECT_TRUE(loader.LoadForActors({&part}));
    EXPECT_EQ(getPanes().size(), 1) << "a part was loaded";
    // The bill of materials is still open here. On the way back it has to go, and the three panes
    // from before must return with the same names and titles.
    ASSERT_TRUE(switchTo(false));
    EXPECT_EQ(getPanes(), before);
}

TEST_F(PanesTest, a_slider_shows_every_step_and_is_undone_as_one) {
    CLitActor& part = Part("Fan cover");
    for (const LitVornicMode mode :
         {LitVornicMode::LIT_ANIMATION_MODE, LitVornicMode::LIT_VIEW_MODE}) {
        Core().SetMode(mode);
        Select(part);
        History().ClearHistory();
        // A drag may give the part a track for its opacity. Undo must take away a track that came
        // with the drag and leave one that was there before, so the former state is noted.
        const bool hadTrack = part.GetTrack(IdOf(u"Actor.Alpha"));
        std::vector<int> steps;
        // The callback runs after each of the two positions, while the mouse is still held. Of
        // 255, the shares 0.8 and 0.4 are 204 and 102. The part has to follow at once, yet there
        // is nothing to undo until the slider is released.
        GridUser(Grid()).Drag("Actor.Alpha", {0.8, 0.4}, [&] {
            steps.push_back(part.GetAlpha());
            EXPECT_FALSE(History().CanUndo());
        });
        EXPECT_EQ(steps, (std::vector{204, 102}));
        EXPECT_EQ(part.GetAlpha(), 102);

        // One undo must go back over both steps, from 102 to 255 and not to 204.
        History().Undo();
        EXPECT_FALSE(History().CanUndo());
        EXPECT_EQ(part.GetAlpha(), 255);
        EXPECT_EQ(part.GetTrack(IdOf(u"Actor.Alpha")) != nullptr, hadTrack);
        EXPECT_TRUE(
            waitFor([&] { return Grid().FindItem("Actor.Alpha")->FormatValue() == "255"; }));
    }
}

TEST_F(PanesTest, what_was_typed_goes_to_its_own_object_when_the_user_goes_elsewhere) {
    CLitActor& part = Part("Fan cover");
    const auto& timeline = *Frame().findChild<QWidget*>("Timeline")->findChild<QSlider*>();
    // Three ways to leave the field without Return: a click into the view, a shortcut, and the
    // wheel over the timeline, which X11 sends as button 4.
    const std::pair<QString, QStringList> ways[] = {
        {"Hood", {At(*Frame().GetView(), {15, 15}), "click 1"}},
        {"Lid", {"key ctrl+alt+Right"}},
        {"Cap", {At(timeline, timeline.rect().center()), "click 4"}}};
    for (const auto& [name, actions] : ways) {
        Select(part);
        // The last argument 0 leaves the text in the open editor, so the name can reach the part
        // only through the action that follows.
        GridUser(Grid()).Type("Actor.Name", name, 0);
        Do(actions);
        EXPECT_TRUE(waitFor([&] { return part.GetDisplayName() == name; })) << name.toStdString();
    }
}

TEST_F(PanesTest, a_typed_date_is_kept_by_a_click_into_the_view) {
    CLitActor& part = Part("Fan cover");
    const auto due = LitMake<CLitProp<QDateTime>>(u"Meta.Due");
    part.AddMetaProperty(due);
    // Reads the date from what the part holds under the property's ID, so the check doesn't depend
    // on whether that is still the object that was added.
    const auto getDate = [&] {
        const CLitProperty& stored = *part.GetMetaProperties().at(due->GetID());
        return dynamic_cast<const CLitProp<QDateTime>&>(stored).GetValue().date();
    };
    // A single digit may be unfinished: 2 could still become 20 to 29 and 3 could become 30 or 31,
    // while 4 can't grow. The click must keep the day in each case.
    for (const int day : {2, 3, 4}) {
        Select(part);
        auto& field = GridUser(Grid()).Reach<QDateTimeEdit>("Meta.Due");
        Do({At(field, {10, field.height() / 2}), "click 1", "key ctrl+a"});
        for (const QChar character : QStringLiteral("2022-12-%1").arg(day))
            GridUser::Press(Qt::Key_unknown, character);
        Do({At(*Frame().GetView(), {15, 15}), "click 1"});
        // The lost selection shows that the click did its usual work in the view and wasn't used
        // up by closing the editor.
        EXPECT_TRUE(waitFor([&] { return !Core().GetSelectionManager()->HasSelectedActor(); }));
        EXPECT_EQ(getDate(), QDate(2022, 12, day));
    }

    // Somebody looks into a menu in the middle of it, or saves.
    const QStringList pauses[] = {
        {"key alt+e", "key Escape"}, {"at 60,15", "click 1", "key Escape"}, {"key ctrl+s"}};
    // The day is typed in two halves around the pause. The 1 comes first, then day - 10, which is
    // 2, 3 and 4, so the dates are the 12th, 13th and 14th. If the pause ended the editing or
    // moved the cursor, the second digit would not join the first.
    int day = 12;
    for (const QStringList& pause : pauses) {
        Select(part);
        auto& field = GridUser(Grid()).Reach<QDateTimeEdit>("Meta.Due");
        Do({At(field, {10, field.height() / 2}), "click 1", "key ctrl+a", "type 2022-12-1"});
        Do(pause);
        Do({QStringLiteral("type %1").arg(day - 10), "key Return"});
        EXPECT_EQ(getDate(), QDate(2022, 12, day++));
    }
}

TEST_F(PanesTest, a_half_typed_number_waits_while_the_user_looks_at_another_program) {
    CLitActor& part = Part("Fan cover");
    const QString window = QString::number(Frame().winId());
    Select(part);
    // Unlike a click elsewhere in the window, going to another program must not enter the number.
    // The 4 stays in the editor while the part keeps 255, and the 5 typed after the return makes
    // it 45.
    GridUser(Grid()).Type("Actor.Alpha", "4", 0);
    Do({"windowminimize " + window});
    ASSERT_TRUE(waitFor([] { return !QGuiApplication::focusWindow(); }));
    EXPECT_EQ(part.GetAlpha(), 255);
    Do({"windowactivate " + window});
    ASSERT_TRUE(waitFor([] { return QGuiApplication::focusWindow(); }));
    Do({"type 5", "key Return"});
    EXPECT_EQ(part.GetAlpha(), 45);

    // The window may be closed from there.
    GridUser(Grid()).Type("Actor.Alpha", "6", 0);
    Do({"windowminimize " + window});
    ASSERT_TRUE(waitFor([] { return !QGuiApplication::focusWindow(); }));
    // Marks the earlier change to 45 as saved, so that only the typed 6 can be a reason to ask.
    // One prompt therefore shows that closing took over the number before it looked for changes.
    // Cancel keeps the player open for the last check.
    History().SetSaved();
    ScriptedPrompts prompts;
    prompts.answers = {platform::PromptAnswer::Cancel};
    Frame().close();
    EXPECT_TRUE(waitFor([&] { return prompts.texts.size() == 1; }));
    EXPECT_EQ(part.GetAlpha(), 6);
}

TEST_F(PanesTest, a_line_of_the_bill_of_materials_keeps_its_name_when_all_its_parts_get_a_number) {
    CLitKBOMManager& bom = *Core().GetBOMManager();
    // A copy of the number, as the part's own is about to change. It is used below to look at the
    // line that the part has left.
    const QString number = Part("Fan cover").GetBomId();
    bom.RenameItem(number, "Hood");
    // Gives the name of the line with this number, or an empty string if there is no such line. It
    // reads the lines afresh, since they change with each number typed.
    const auto nameOf = [&](const QString& line) {
        const auto lines = bom.GetSortedItems();
        const auto item = std::ranges::find(lines, line, [](const LitRef<CLitBOMItem>& candidate) {
            return CLitKBOMManager::GetItemBomId(candidate.get());
        });
        return item == lines.end() ? QString() : bom.GetItemDescription(item->get());
    };
    Select(Part("Fan cover"));
    GridUser(Grid()).Type("Actor.BomId", "70");
    EXPECT_EQ(nameOf("70"), "Hood");
    // One that has joined another line is a part of that.
    GridUser(Grid()).Type("Actor.BomId", Part("Fan").GetBomId());
    EXPECT_EQ(nameOf(Part("Fan").GetBomId()), "Fan");
    // Others don't take over the name that it had.
    bom.RenameItem(Part("Clear cover").GetBomId(), QString());
    Select(Part("Clear cover"));
    GridUser(Grid()).Type("Actor.BomId", "70");
    EXPECT_EQ(nameOf("70"), "Clear cover");
    Select(Part("Fan cover"));
    // The Fan cover has been in the Fan's line meanwhile, which kept its own name. On leaving for
    // a line of its own it has to be Hood again.
    GridUser(Grid()).Type("Actor.BomId", "71");
    EXPECT_EQ(nameOf("71"), "Hood");
    for (int step = 0; step < 7; ++step)
        History().Undo();
    EXPECT_EQ(nameOf(number), "Hood");

    // Nor is it lost when the number is cleared before the next one is typed.
    Select(Part("Fan cover"));
    // Typing 7, deleting it and pressing Return enters an empty number, so the part is in no
    // numbered line for a while. Its former number then goes to the Clear cover, which must not
    // inherit Hood.
    GridUser(Grid()).Type("Actor.BomId", "7", 0);
    GridUser::Press(Qt::Key_Backspace);
    GridUser::Press(Qt::Key_Return);
    EXPECT_EQ(Part("Fan cover").GetBomId(), "");
    Select(Part("Clear cover"));
    GridUser(Grid()).Type("Actor.BomId", number);
    EXPECT_EQ(nameOf(number), "Clear cover");
    Select(Part("Fan cover"));
    // The space at the end is typed on purpose: the line must still be found as 70, and under the
    // name from before the number was cleared.
    GridUser(Grid()).Type("Actor.BomId", "70 ");
    EXPECT_EQ(nameOf("70"), "Hood");

    // Also when they get it one after another.
    std::vector<CLitActor*> parts;
    std::ranges::copy_if(Actors(), std::back_inserter(parts),
                         [](CLitActor* actor) { return actor->GetDisplayName() == "Inner ring"; });
    // With a single part the line would move as a whole, and the case of parts that follow one
    // another wouldn't be tested.
    ASSERT_GT(parts.size(), 1U);
    bom.RenameItem(parts.front()->GetBomId(), "Race");
    // After the first round the parts are spread over the old line and 72. The name is checked in
    // each round, as it has to be there from the first part on and survive the arrival of the
    // rest.
    for (CLitActor* const part : parts) {
        Select(*part);
        GridUser(Grid()).Type("Actor.BomId", "72");
        EXPECT_EQ(nameOf("72"), "Race");
    }
    // Or are unlike each other.
    const auto renumber = [&](const QString& line) {
        for (const char* const name : {"Fan cover", "Clear cover", "Fan"}) {
            Select(Part(name));
            GridUser(Grid()).Type("Actor.BomId", line);
        }
    };
    renumber("73");
    bom.RenameItem("73", "Kit");
    renumber("74");
    EXPECT_EQ(nameOf("74"), "Kit");
    History().Undo();
    EXPECT_EQ(nameOf("73"), "Kit");
    EXPECT_EQ(nameOf("74"), "Fan cover");
    History().Redo();
    EXPECT_EQ(nameOf("74"), "Kit");
}

TEST_F(PanesTest, letters_over_the_model_are_for_a_property_only_after_a_click_on_it) {
    CLitPropListCtrl& grid = Grid();
    const QWidget& view = *Frame().GetView();
    Select(Part("Fan cover"));
    GridUser(grid).Reach("Actor.Name");
    const QRect name = grid.visualRect(grid.FindRow(grid.FindItem("Actor.Name")));
    const CLitPropRow* const group =
        *std::ranges::find_if(grid.GetShownRows(), &CLitPropRow::IsGroup);
    const QRect title = grid.visualRect(grid.FindRow(group));
    // The arrow that folds a group lies in the indentation before its title, so half an
    // indentation to the left of the title hits it.
    const QPoint arrow(title.left() - grid.indentation() / 2, title.center().y());
    const QWidget& bar = *grid.verticalScrollBar();
    ASSERT_TRUE(bar.isVisible());
    for (const QString& place :
         {At(*grid.viewport(), arrow), At(bar, {bar.width() / 2, bar.height() - 30})}) {
        // Clicks the name first, so that the grid has a row to which letters could go. The focus
        // then returns to the view, and the click on the arrow or the scroll bar must not bring
        // the letters back to that row.
        Do({At(*grid.viewport(), name.center()), "click 1"});
        Frame().GetView()->TakeFocus();
        Do({place, "click 1", At(view, view.rect().center()), "key x"});
        EXPECT_TRUE(Frame().GetView()->GetViewport()->IsInspectorActive()) << qPrintable(place);
        // A second x switches the inspector off again, so that the next place starts from the same
        // state.
        Do({"key x"});
    }
    // Shows that the click on the arrow really landed, for otherwise the first round would have
    // tested nothing.
    EXPECT_FALSE(group->m_bExpanded);
}

TEST_F(PanesTest, a_value_that_is_refused_leaves_nothing_to_undo) {
    CLitViewport& viewport = *Frame().GetView()->GetViewport();
    const LitRef<CLitPanel> panel =
        CLitPanel::CreateImagePanelAt(viewport, {}, {}, CLitPanel::Placement::LIT_AT_POINT);
    AddAnnotationWithFade(*panel);
    // A scale or a width of 0 is refused, while 2 is taken. The former text is what the grid has
    // to show again after the refusal.
    const struct {
        CLitActor& m_object;
        QString m_key, m_former;
    } cases[] = {{Part("Fan cover"), "Scale.X", "1.000"}, {*panel, "Panel.Width", "100.000"}};
    GridUser user(Grid());
    for (const auto& [object, key, former] : cases) {
        Select(object);
        History().ClearHistory();
        // The refused value comes first: once 2 is taken, the history has a step and the former
        // text is gone.
        for (const bool isTaken : {false, true}) {
            user.Type(key, isTaken ? "2" : "0");
            EXPECT_TRUE(waitFor([&] {
                return Grid().FindItem(key)->FormatValue() == (isTaken ? "2.000" : former);
            }));
            EXPECT_EQ(History().CanUndo(), isTaken) << qPrintable(key);
        }
    }
}

TEST_F(PanesTest, a_corrected_picture_that_is_chosen_again_is_an_edit) {
    const QString path = m_folder.path("picture.png");
    Core().SetMode(LitVornicMode::LIT_VIEW_MODE);
    // A view has to be current before the picture is chosen, which the assertion after this
    // confirms.
    CLitUICommands(Core().GetCurrentViewport(), &Core())
        .ApplyView(*Core().GetViewportManager()->GetViews()[0]);
    ASSERT_TRUE(Core().GetCurrentView());
    Select(Part("Fan cover"));
    GridUser user(Grid());
    user.Reach<QAbstractButton>("Texture.Activation").click();
    ASSERT_TRUE(waitFor([&] { return Grid().FindItem("Texture.Map.Path"); }));
    ScriptedPrompts prompts;
    // Both rounds save to the same path, first a red picture and then a green one. In the second
    // the path in the property stays the same, so a comparison of paths alone would see no change.
    for (const QColor color : {Qt::red, Qt::green}) {
        QImage picture(8, 8, QImage::Format_RGB32);
        picture.fill(color);
        ASSERT_TRUE(picture.save(path));
        History().ClearHistory();
        user.Reach("Texture.Map.Path");
        Grid().setFocus();
        // F4 goes to the row that is current in the focused grid, and the file prompt it opens is
        // answered from prompts.files. Focus, row and answer must all be set before the key.
        Grid().SetCurrentRow(Grid().FindItem("Texture.Map.Path"));
        prompts.files = {{{path}}};
        GridUser::Press(Qt::Key_F4);
        EXPECT_TRUE(History().CanUndo()) << color.name().toStdString();
    }
}

TEST_F(PanesTest, colour_and_opacity_rest_while_a_part_is_hidden) {
    CLitActor& part = Part("Fan cover");
    Select(part);
    for (const std::int32_t mode : {LIT_MODE_HIDDEN, LIT_MODE_SHOWN}) {
        // Hiding comes first and showing second, so the row has to become locked and then editable
        // again without a new selection.
        CLitUICommands(Core().GetCurrentViewport(), &Core()).SetSelectionVisibility(mode);
        EXPECT_TRUE(waitFor([&] {
            return Grid().FindItem("Actor.Alpha")->IsEditable() == (mode == LIT_MODE_SHOWN);
        }));
    }
}

TEST_F(PanesTest, a_single_object_of_any_class_shows_all_its_values) {
    // Blank until somebody computes them, or for a free format.
    const QStringList unknown{"Actor.Prop.Area", "Actor.Prop.Volume",
                              "Viewport.Publication.Aspect"};
    std::map<QString, CLitModifiable*> byClass{{"viewport", Frame().GetView()->GetViewport()}};
    // emplace keeps the first actor of a class and ignores later ones, so one object per class is
    // tested. The viewport is no actor and was put in beforehand.
    for (CLitActor* const actor : Actors())
        byClass.emplace(actor->GetClassName(), actor);
    for (const auto& [name, object] : byClass) {
        Select(*object);
        Grid().ExpandAll(true);
        for (CLitPropRow* const row : Grid().GetShownRows()) {
            const auto* const item = dynamic_cast<CLitPropItem*>(row);
            // Groups are rows too but have no value, so they are passed over.
            if (!item) continue;
            const QString& key = item->GetProperty().GetName();
            // The comparison works both ways: a value outside the list must be defined, and one in
            // the list must be blank. A listed value that appears unexpectedly fails as well.
            EXPECT_TRUE(row->NeedControl() && item->IsDefined() != unknown.contains(key) &&
                        !item->GetProperty().GetLabel().isEmpty())
                << (name + " " + key).toStdString();
        }
    }
}

TEST_F(PanesTest, the_text_dialog_types_live_and_inserts_references) {
    CLitText* text = nullptr;
    // Looks for a label that is tied to a part and isn't a measurement. The first one is taken for
    // want of a better; after that only one that isn't a callout replaces it.
    for (CLitActor* const actor : Actors())
        if (auto* const label = dynamic_cast<CLitText*>(actor); label && label->GetAnchorPart())
            if (!label->IsMeasurement() && (!text || !label->IsCallout())) text = label;
    ASSERT_TRUE(text);
    const auto getString = [text] {
        return static_cast<CLitPropString&>(*text->GetPropertyById(IdOf(u"Text.String")))
            .GetValue();
    };
    Select(*text);
    const QString original = getString();
    History().ClearHistory();
    GridUser user(Grid());
    user.Reach<QToolButton>("Text.String").click();
    QWidget& dialog = *Frame().m_pLinkedTextWnd;
    ASSERT_TRUE(waitFor([&] { return QApplication::activeWindow() == &dialog; }));

    // Escape has to take back what was already typed live and leave no step in the history.
    Do({"key ctrl+a", "type x", "key Escape"});
    EXPECT_TRUE(waitFor([&] { return dialog.isHidden() && Frame().isActiveWindow(); }));
    EXPECT_EQ(getString(), original);
    EXPECT_FALSE(History().CanUndo());
    dialog.show();
    ASSERT_TRUE(waitFor([&] { return QApplication::activeWindow() == &dialog; }));

    Do({"key ctrl+a", "type No."});
    EXPECT_TRUE(waitFor([&] { return getString() == "No."; }));
    EXPECT_FALSE(History().CanUndo());

    // The part that the text points at is offered first; any other can be selected, and the text.
    CLitActor& other = Part("Fan cover");
    other.StoreVolume(12345.678f);
    // Without an owner the row is picked from what the dialog itself selects, the part that the
    // text points at. With one, that object is selected first, as a user would do during the
    // insertion.
    const std::pair<CLitActor*, const char*> rows[] = {{nullptr, "Actor.Name"},
                                                       {&other, "Actor.Name"},
                                                       {text, "Actor.Name"},
                                                       {&other, "Actor.Prop.Volume"}};
    for (const auto& [owner, key] : rows) {
        FindControl<QAbstractButton>(dialog, CLitDlgInputLinkedText::ID_INSERT)->click();
        if (owner) Select(*owner);
        const QString before = getString();
        user.Reach(key);
        const QRect row = Grid().visualRect(Grid().FindRow(Grid().FindItem(key)));
        GridUser::SendMouse(*Grid().viewport(), QEvent::MouseButtonPress, row.center());
        GridUser::SendMouse(*Grid().viewport(), QEvent::MouseButtonRelease, row.center());
        ASSERT_TRUE(waitFor([&] { return getString() != before; }));
        // The selection returns to the text after the insertion, so pending events are handled
        // before it is checked.
        runEvents();
        EXPECT_TRUE(Core().GetSelectionManager()->GetSelection()->Contains(text));
    }
    // The part pointed at is written as 0, so its reference doesn't name a fixed part, while the
    // others carry their own ident. The volume also brings its unit along behind the reference.
    EXPECT_EQ(getString(), "No.$(0#Actor.Name)$(" + other.GetIdent() + "#Actor.Name)$(" +
                               text->GetIdent() + "#Actor.Name)$(" + other.GetIdent() +
                               "#Actor.Prop.Volume)  mm³");
    // The stored volume of 12345.678 mm³ is displayed as 12.35 cm³: divided by 1000 and rounded to
    // two places.
    EXPECT_EQ(text->GetDrawText()->GetDisplayedText(),
              "No." + text->GetAnchorPart()->GetDisplayName() + other.GetDisplayName() +
                  text->GetDisplayName() + "12.35 cm³");
    EXPECT_NE(Frame().GetView()->GetViewport()->GetInteractionMode(),
              LitViewportMode::LIT_QUERY_SELECT);
    while (History().CanUndo())
        History().Undo();
    EXPECT_EQ(getString(), original);
}

TEST_F(PanesTest, the_text_dialog_edits_no_locked_text) {
    QWidget& dialog = *Frame().m_pLinkedTextWnd;
    dialog.show();
    CLitPreferences& preferences = CLitPreferences::GetInstance();
    for (const auto& [locked, label] :
         {std::pair("text\\.string", "Label Planet gear z18"), {"", "Label Ring gear z54"}}) {
        // The pattern is matched against property names without regard to case, as text\.string
        // locks Text.String. The dialog stays open throughout and has to follow each newly
        // selected label.
        preferences.SetDisableMatchingProperties(locked);
        Select(Part(label));
        const auto* const edit =
            FindControl<QPlainTextEdit>(dialog, CLitDlgInputLinkedText::ID_EDIT);
        // A locked text must still be shown, so the field is disabled but not empty.
        EXPECT_TRUE(waitFor([edit, isEnabled = !*locked] {
            return !edit->toPlainText().isEmpty() && edit->isEnabled() == isEnabled;
        }));
    }
}

TEST_F(PanesTest, an_edit_goes_on_while_pictures_of_views_and_markers_are_made) {
    CLitActor& part = Part("Fan cover");
    // Runs the pending events as well, so that pictures are made in the middle of the user's edit
    // and not after it.
    const auto makePictures = [&] {
        EXPECT_TRUE(Frame().GetCommands().Run(COMMAND_REDRAW_THUMBNAILS));
        runEvents();
    };
    Select(part);
    std::vector<int> steps;
    GridUser(Grid()).Drag("Actor.Alpha", {0.8, 0.4}, [&] {
        makePictures();
        steps.push_back(part.GetAlpha());
    });
    EXPECT_EQ(steps, (std::vector{204, 102}));
    EXPECT_EQ(part.GetAlpha(), 102);

    GridUser(Grid()).Type("Actor.Name", "Ho", 0);
    // The editor is open with Ho in it. If the pictures closed it or selected its text, od would
    // not complete the name to Hood.
    makePictures();
    Do({"type od", "key Return"});
    EXPECT_TRUE(waitFor([&] { return part.GetDisplayName() == "Hood"; }))
        << part.GetDisplayName().toStdString();
}

TEST_F(PanesTest, a_save_takes_over_what_is_being_typed) {
    CLitActor& part = Part("Fan cover");
    auto& text = dynamic_cast<CLitText&>(Part("Label Planet gear z18"));
    // Two clicks 60 ms apart are a double click, which applies the third view. The label has to be
    // visible before it can be edited in place.
    Do({At(FindList<CLitViewListCtrl>(), 2), "click --repeat 2 --delay 60 1"});
    ASSERT_TRUE(waitFor([&] { return text.IsVisible(); }));
    const struct {
        const char* m_place;
        std::function<void()> m_begin;
        std::function<QString()> m_get;
    } cases[] = {
        {"view",
         [&] {
             Select(text);
             Frame().GetView()->TakeFocus();
             Do({"key F2"});
             ASSERT_TRUE(Core().GetSelectionManager()->GetTextEditing());
         },
         [&] { return text.GetTextString(); }},
        {"properties",
         [&] {
             Select(part);
             GridUser(Grid()).Type("Actor.Name", "H", 0);
         },
         [&] { return part.GetDisplayName(); }},
        {"text window",
         [&] {
             Select(text);
             GridUser(Grid()).Reach<QToolButton>("Text.String").click();
             ASSERT_TRUE(
                 waitFor([&] { return QApplication::activeWindow() == Frame().m_pLinkedTextWnd; }));
         },
         [&] { return text.GetTextString(); }},
    };
    const auto getSaveTime = [this] {
        // Makes a new QFileInfo each time, because one that is kept may answer with the time it
        // has cached.
        return QFileInfo(m_folder.path("sample.vrk")).lastModified();
    };
    for (const auto& [place, begin, get] : cases) {
        SCOPED_TRACE(place);
        const QDateTime before = getSaveTime();
        const QString former = get();
        begin();
        Do({"type ood", "key ctrl+s"});
        EXPECT_TRUE(waitFor([&] { return getSaveTime() != before; }));
        EXPECT_TRUE(get().endsWith("ood")) << get().toStdString();
        // If the text were entered after the file was written, the document would count as
        // modified again. So this, with the new file time, shows the order: first the edit, then
        // the save.
        EXPECT_FALSE(History().IsModified());
        // One undo must bring back the former text, so the save may not split the typing into
        // several steps. It also restores the names for the next case.
        History().Undo();
        EXPECT_EQ(get(), former);
    }
}

TEST_F(PanesTest, views_are_applied_renamed_reordered_merged_and_linked) {
    auto& list = FindList<CLitViewListCtrl>();
    const auto shows = [&](const QString& expected) {
        return waitFor([&] {
            return list.item(0)->text() + "," + list.item(1)->text() + "," + list.item(2)->text() ==
                   expected;
        });
    };
    // A single click only selects the item. The view is applied by the double click further down,
    // so the document is still in animation mode.
    Do({At(list, 1), "click 1"});
    EXPECT_TRUE(waitFor([&] { return list.currentRow() == 1; }));
    EXPECT_TRUE(Core().IsAnimationMode());
    Do({At(list, 0), "click --repeat 2 --delay 60 1"});
    ASSERT_TRUE(waitFor([&] { return !Core().IsAnimationMode(); }));
    auto& markers = FindList<CLitMarkerListCtrl>();
    EXPECT_FALSE(markers.isEnabled());
    Do({At(markers, 0)});
    EXPECT_TRUE(waitFor([] { return QToolTip::text().startsWith("A view is shown."); }));
    // The keyboard passes them by.
    Do({"key F6", "key F6"});
    // The focus is compared by window here, since the 3D view draws in a window of its own. The
    // third F6 then leads on to the list of views.
    EXPECT_EQ(QGuiApplication::focusWindow(), Frame().GetView()->GetViewport()->GetWindow());
    Do({"key F6"});
    EXPECT_TRUE(list.hasFocus());

    // Its picture may arrive at any moment.
    const auto makePicture = [this] {
        // Drops the picture of the first view, the one being renamed, and has it made again.
        // Neither that nor the update of the list may close the editor or lose its text.
        CLitViewportManager& viewports = *Core().GetViewportManager();
        viewports.GetFirstUserView()->SetThumbnail(nullptr, false);
        viewports.MakeViewThumbnails(false, true);
    };
    Do({"key F2"});
    makePicture();
    Do({"type A", "key space", "type B"});
    makePicture();
    Do({"key Return"});
    ASSERT_TRUE(shows("A B,Inside,Gear train")) << list.item(0)->text().toStdString();
    // Dropping at the left edge of the first item moves the third one before it.
    Do({At(list, 2), "mousedown 1", At(list, 0), At(list, 0, 0.1), "mouseup 1"});
    EXPECT_TRUE(shows("Gear train,A B,Inside"));
    // Dropping on the middle of an item merges: a new view takes the place of A B, and the dragged
    // Inside remains. The pointer passes through 0.4 first, so that it moves within the target
    // before the button is released.
    Do({At(list, 2), "mousedown 1", At(list, 1, 0.4), At(list, 1), "mouseup 1"});
    EXPECT_TRUE(shows("Gear train,A B + Inside,Inside"));
    ASSERT_TRUE(Core().GetCurrentView());
    EXPECT_EQ(Core().GetCurrentView()->GetDisplayName(), "A B + Inside");
    // The merged view is the selected one, so it is removed and the next view, Planet stage, moves
    // up into the first three.
    list.DeleteSelection();
    EXPECT_TRUE(shows("Gear train,Inside,Planet stage"));
    History().Undo();
    EXPECT_EQ(list.currentRow(), 1);
    // Takes back the merge, the move and the renaming, in this order.
    for (int step = 0; step < 3; ++step)
        History().Undo();
    EXPECT_TRUE(shows("Whole machine,Inside,Gear train"));

    // The same from the animation, which an undo returns to.
    History().Undo();
    EXPECT_TRUE(Core().IsAnimationMode());
    Do({At(list, 2), "mousedown 1", At(list, 1, 0.4), At(list, 1), "mouseup 1"});
    EXPECT_TRUE(shows("Whole machine,Inside + Gear train,Gear train"));
    EXPECT_FALSE(Core().IsAnimationMode());
    // The merge also left the animation, yet a single undo has to return both the list and the
    // mode.
    History().Undo();
    EXPECT_TRUE(shows("Whole machine,Inside,Gear train"));
    EXPECT_TRUE(Core().IsAnimationMode());

    // Into the middle of the 3D view, where the motor is.
    const QString there = At(*Frame().GetView(), Frame().GetView()->rect().center());
    // A view dropped into the 3D view without Ctrl is applied. With Ctrl, as below, it is linked
    // to what lies under the pointer.
    Do({At(list, 0), "mousedown 1", At(list, 1), there, "mouseup 1"});
    EXPECT_TRUE(
        waitFor([&] { return Core().GetCurrentView()->GetDisplayName() == "Whole machine"; }));
    const QStringList drop{At(list, 2), "mousedown 1", At(list, 1), "keydown ctrl",
                           there,       "mouseup 1",   "keyup ctrl"};
    LitDocumentRecord& record = Core().GetIOManager()->m_record;
    record.m_bHasRights = true;
    // Takes only the right to annotate from the default ones. The drop must then leave the count
    // of steps unchanged, while the same drop is carried out once the restriction is lifted.
    record.m_nRights = LIT_RIGHTS_DEFAULT & ~LIT_RIGHT_ANNOTATIONS;
    const auto steps = History().GetDoneCount();
    Do(drop);
    EXPECT_EQ(History().GetDoneCount(), steps) << "the author grants no annotations";
    record.m_bHasRights = false;
    Do(drop);
    EXPECT_TRUE(waitFor([&] {
        return std::ranges::any_of(Actors(), [&](const CLitActor* actor) {
            return Core().GetViewportManager()->LinkToViewName(actor->GetLink()).m_strValue ==
                   "view://Gear train";
        });
    }));
}

TEST_F(PanesTest, a_name_goes_to_its_view_though_others_are_removed_meanwhile) {
    auto& list = FindList<CLitViewListCtrl>();
    CLitViewportManager& viewports = *Core().GetViewportManager();
    Do({At(list, 1), "click 1", "key F2", "type Open"});
    // Removes the view before the one being renamed, whose item thereby moves from row 1 to row 0
    // while the editor is open.
    const auto removal = LitMake<CLitCmdChangeListViews>(&viewports);
    removal->RemoveView(viewports.GetFirstUserView());
    History().PushCommand(removal);
    // A script may show another one. That is the one to be updated next.
    CLitUICommands(Core().GetCurrentViewport(), &Core()).GoToView(2);
    Do({"key Return"});
    EXPECT_TRUE(waitFor([&] { return list.item(0)->text() == "Open"; }));
    // Gear train now has the row in which the editor was opened. It would have got the name if
    // that went by row and not by view.
    EXPECT_EQ(list.item(1)->text(), "Gear train");
    EXPECT_TRUE(waitFor([&] {
        const auto selected = list.selectedItems();
        return selected.size() == 1 &&
               selected.front()->text() == Core().GetCurrentView()->GetDisplayName();
    }));
    // The selection must follow the view that is shown, not stay with the one just renamed in row
    // 0.
    EXPECT_NE(list.currentRow(), 0);
}

TEST_F(PanesTest, markers_move_the_time_play_and_are_renamed) {
    auto& list = FindList<CLitMarkerListCtrl>();
    CLitKKeyframer& keyframer = *Core().GetKeyframer();
    // Each item holds its marker's time under Qt::UserRole, and the current time has to equal it.
    const auto isAt = [&](int row) {
        return waitFor(
            [&] { return keyframer.GetTime() == list.item(row)->data(Qt::UserRole).toInt(); });
    };
    Do({At(list, 1), "click 1"});
    EXPECT_TRUE(isAt(1));
    Do({"key Right"});
    EXPECT_TRUE(isAt(2));
    // The field grows over the next marker.
    const QString name = "Open_the_housing_and_take_it_off";
    Do({"key F2", "type " + name, "key Return"});
    EXPECT_TRUE(waitFor([&] { return list.item(2)->text() == name; }));
    EXPECT_TRUE(list.item(2)->toolTip().contains(name));
    History().Undo();
    // The list is filled anew once the editor has gone.
    EXPECT_TRUE(waitFor([&] { return list.item(2)->text() == "Open the housing"; }));

    bool played = false;
    QTimer watch;
    // Looks every 10 ms whether playback runs and stops it at once, so the test needn't sit
    // through the animation. The flag remembers that it ran, as a later look would find it
    // stopped.
    watch.callOnTimeout([&] {
        if (keyframer.IsRunning()) played = true, keyframer.Stop();
    });
    watch.start(10);
    Do({At(list, 4), "click --repeat 2 --delay 60 1"});
    EXPECT_TRUE(waitFor([&] { return played; }));
    // Playback starts at the marker, so wherever it was stopped, the time can't lie before it.
    EXPECT_GE(keyframer.GetTime(), list.item(4)->data(Qt::UserRole).toInt());
}

} // namespace
