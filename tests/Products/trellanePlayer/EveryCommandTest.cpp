/*
 * Walks through the player's menus, tool bars, context menus and shortcuts, collects the actions
 * found there, and then tries each command in one prepared situation after another until it
 * visibly does something. "Something" is a difference between two snapshots from Look(), or
 * failing that between two pictures of the 3D view; stopped playback and moved keyboard focus have
 * checks of their own. Meanwhile a timer calls CloseWhatOpened(), which closes menus, dialogs and
 * playback that commands start and notes them, so that they count as an effect and don't block the
 * run. Faults are gathered in one list that has to be empty at the end. FindCommands() has to come
 * first, because some preparations trigger actions from the list it fills.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/annotations/text/LitText.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/measurements/tools/LitUIQueryCommands.h"
#include "engine/paper/captures/Lit2dWidgetImagePaperSpaceFromCropArea.h"
#include "engine/selection/LitITextEditing.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "gui/controls/frame/LitSmartUpdateUI.h"
#include "gui/controls/frame/LitToolButton.h"
#include "gui/panels/dialogs/LitDlgFindActor.h"
#include "gui/panels/LitViewListCtrl.h"
#include "gui/panels/properties/LitPropListCtrl.h"
#include "platform/PrintPrompts.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"

#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QContextMenuEvent>
#include <QDialog>
#include <QFileInfo>
#include <QListWidget>
#include <QMenuBar>
#include <QMouseEvent>
#include <QScreen>
#include <QTimer>
#include <QTreeView>
#include <QWindow>

#include <map>
#include <set>

namespace {

/// Cancels every question.
struct CancelledPrompts : ScriptedPrompts, platform::PrintResponder {
    // Counting before refusing matters: nothing is printed, so the count is what shows Look() that
    // a print command got as far as asking.
    bool askForPrinter(QPrinter&, platform::PrinterTask) override {
        ++m_nPrinters;
        return false;
    }
    // Look() compares this sum before and after a command, so just its change matters, not its
    // value.
    std::size_t CountQuestions() const { return prompts.size() + filePrompts.size() + m_nPrinters; }

    std::size_t m_nPrinters = 0;
};

/// They take minutes together, so each share of the commands is a test.
constexpr int SHARES = 8;

/// Finds everything that a person can choose in the player's window by walking through it.
class EveryCommandTest : public OpenPlayer, public testing::WithParamInterface<int> {
protected:
    // The action isn't owned and has to outlive the list. The place is the path by which it was
    // first met and is used to name it in fault messages.
    struct Found {
        QAction* m_action;
        QString m_place;
    };
    /// A command, and how it is chosen this time.
    struct Choice {
        // The same action is tried through several choices: once by Choose() and once for each of
        // its shortcuts by Press().
        QAction& m_action;
        std::function<void()> m_choose;
    };

    void SetUp() override {
        OpenPlayer::SetUp();
        ASSERT_TRUE(WriteSample(m_user.path("sample.vrk")));
        GetFrame().OpenDocument(m_user.path("sample.vrk"), true);
        WaitForDocument();
        // The timer starts after the document is there, because CloseWhatOpened() uses the
        // keyframer without a null check. Menus and modal dialogs run an event loop of their own
        // in which the timer still fires, so a command that waits for one to close gets to return.
        m_watch.callOnTimeout([this] { CloseWhatOpened(); });
        m_watch.start(5);
        // Changes are counted instead of comparing contents, so the clipboard's text needn't be
        // read. With m_watch as the context object the connection ends with the timer.
        QObject::connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, &m_watch,
                         [this] { ++m_nCopies; });
        for (const int command : {COMMAND_PROPERTIES_PANE, COMMAND_COLLABORATION_TREE,
                                  COMMAND_BOM_TREE, COMMAND_ASSEMBLY_TREE})
            ASSERT_TRUE(Run(command));
    }

    // Looked up at each call and not kept, because a command under test can open another document;
    // Look() uses the address of this object to notice that.
    CLitVornic& GetCore() { return *GetFrame().GetVornic(); }
    CLitViewport& GetViewport() { return *GetFrame().GetView()->GetViewport(); }
    CLitKSelectionManager& GetSelections() { return *GetCore().GetSelectionManager(); }
    CLitCommandManager& GetHistory() { return *GetCore().GetCommandManager(); }
    const LitActorList& GetParts() {
        return GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY);
    }
    // The dynamic_cast lets Widget be a class that isn't a QObject itself, such as
    // CLitSmartUpdateUI, for which findChildren() couldn't search directly.
    template <class Widget>
    std::vector<Widget*> FindAll() {
        std::vector<Widget*> all;
        for (QWidget* const widget : GetFrame().findChildren<QWidget*>())
            if (auto* const found = dynamic_cast<Widget*>(widget)) all.push_back(found);
        return all;
    }
    // Takes the first match; at() throws when there is none, which ends the test with a failure
    // instead of using a bad reference.
    template <class Widget>
    Widget& Find() {
        return *FindAll<Widget>().at(0);
    }
    // The view is tested for null first because the later conditions use it. Thumbnails have to be
    // finished too: their icons are part of Look(), and a late one would be taken for the effect
    // of a command. A failed assertion leaves just this function, so callers go on.
    void WaitForDocument() {
        ASSERT_TRUE(waitFor([this] {
            return GetFrame().GetView() && !GetFrame().IsOpening() &&
                   !GetFrame().GetView()->GetPath().isEmpty() && GetViewport().WasPainted() &&
                   GetCore().GetViewportManager()->m_bThumbnailsValid &&
                   GetCore().GetKeyframer()->AreThumbnailsDone();
        }));
        // Without a smoothing time the camera is where it belongs at once; one still gliding would
        // make two snapshots differ by itself.
        GetCore().GetViewportManager()->SetCameraSmoothTime(0);
    }

    // What can be chosen

    void AddCommand(QAction& action, const QString& place) {
        // An action is often in a menu, on a bar and on a key. It is kept once, under the place
        // that was searched first.
        if (std::ranges::find(m_found, &action, &Found::m_action) == m_found.end())
            m_found.push_back({&action, place});
    }

    // Goes down into submenus and lengthens the place on the way. Texts are compared within one
    // menu, so the same text in two different submenus is no fault. Entries without a command
    // number are checked for their text but not collected.
    void AddMenu(QMenu& menu, const QString& place) {
        std::set<QString> texts;
        for (QAction* const action : menu.actions()) {
            if (action->isSeparator() || !action->isVisible()) continue;
            const QString where = place + " > " + action->text();
            if (action->text().trimmed().isEmpty()) m_faults << where + " has no text";
            if (!texts.insert(action->text()).second) m_faults << where + " is there twice";
            if (action->menu())
                AddMenu(*action->menu(), where);
            else if (GetCommandOfAction(action))
                AddCommand(*action, where);
        }
    }
    void FindCommands() {
        for (QAction* const action : GetFrame().menuBar()->actions())
            AddMenu(*action->menu(), action->text());
        // The command of each button has to belong to a known action, and each entry of the menu
        // bar above has to have a menu; neither is checked for null.
        for (CLitToolButton* const button : FindAll<CLitToolButton>()) {
            QAction* const action = GetFrame().GetCommands().GetAction(button->GetCommand());
            const QString where =
                button->parentWidget()->windowTitle() + " bar > " + action->text();
            if (button->icon().isNull()) m_faults << where + " has no picture";
            if (button->toolTip().isEmpty()) m_faults << where + " has no tool tip";
            AddCommand(*action, where);
            if (!button->menu()) continue;
            // The signals are sent by hand so that a menu filled on aboutToShow has its entries
            // without being opened. Reading it has to happen between the two.
            emit button->menu()->aboutToShow();
            AddMenu(*button->menu(), where);
            emit button->menu()->aboutToHide();
        }
        // Menus that open under the pointer; CloseWhatOpened reads them.
        for (QAbstractScrollArea* const pane : GetFrame().findChildren<QAbstractScrollArea*>()) {
            QContextMenuEvent click(QContextMenuEvent::Mouse, {10, 10},
                                    pane->mapToGlobal(QPoint(10, 10)));
            QCoreApplication::sendEvent(pane->viewport(), &click);
        }
        // One set for all actions of the window, so a key sequence given to two of them is
        // noticed. This also finds commands that are in no menu and on no bar; their place is the
        // key itself.
        std::set<QString> keys;
        for (QAction* const action : GetFrame().actions())
            for (const QKeySequence& key : action->shortcuts()) {
                if (!keys.insert(key.toString()).second)
                    m_faults << key.toString() + " has two commands";
                AddCommand(*action, key.toString());
            }
        // The menu of a text being edited needs editing to have begun, so the order of these two
        // calls is fixed.
        EditLabel();
        ClickOnEditedText();
    }

    // Probes the view in steps of 5 pixels, row by row from the top left, until a point lies over
    // the text; in a view 800 pixels wide that is 160 probes a row. Text editing must be active.
    // The final wait gives the timer time to read and close the menu.
    void ClickOnEditedText() {
        const QSize size = GetViewport().GetSize();
        for (QPoint pixel; pixel.y() < size.height(); pixel.ry() += 5)
            for (pixel.rx() = 0; pixel.x() < size.width(); pixel.rx() += 5)
                if (GetSelections().GetTextEditing()->IsOverText(pixel)) {
                    QMouseEvent press(QEvent::MouseButtonPress, pixel, pixel, Qt::RightButton,
                                      Qt::RightButton, {});
                    QCoreApplication::sendEvent(GetViewport().GetWindow(), &press);
                    ASSERT_TRUE(waitFor([] { return !QApplication::activePopupWidget(); }));
                    return;
                }
        FAIL() << "the text isn't seen";
    }

    // Runs on each tick of m_watch and closes at most one menu or dialog, the menu first, since it
    // can lie on top of a dialog. Others follow on later ticks.
    void CloseWhatOpened() {
        if (CLitKKeyframer& keyframer = *GetCore().GetKeyframer(); keyframer.IsRunning()) {
            m_opened << "playback";
            // Has to run before Stop(), since StopsAnimation() asks whether the choice itself ends
            // playback. The callback is taken out before the call, so it runs once at most for
            // each time it is set.
            if (m_whilePlaying) std::exchange(m_whilePlaying, {})();
            keyframer.Stop();
        }
        if (auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget())) {
            m_opened << "menu";
            AddMenu(*menu, "Context menu");
            menu->close();
        } else if (auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
            m_opened << dialog->windowTitle();
            dialog->reject();
        }
    }

    // What a person sees

    using Seen = std::map<std::string, QString>;
    // Puts the state into named texts so that two snapshots can be compared with one operator.
    // What is missing here, such as keyboard focus, goes unnoticed unless a situation checks it.
    Seen Look() {
        Seen look;
        QStringList marks, windows, panes;
        for (const QAction* const action : GetFrame().findChildren<QAction*>())
            if (action->isChecked()) marks << action->text();
        for (const QWidget* const bar :
             GetFrame().findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
            if (bar->isVisible()) windows << bar->objectName();
        for (const QWidget* const window : QApplication::topLevelWidgets())
            if (window->isVisible()) windows << window->windowTitle();
        // indexBelow() steps through the rows as shown and skips the children of collapsed ones,
        // so expanding or collapsing a branch changes the result.
        for (const QTreeView* const tree : GetFrame().findChildren<QTreeView*>())
            for (QModelIndex row = tree->model()->index(0, 0); row.isValid();
                 row = tree->indexBelow(row))
                panes << row.data().toString();
        // The cache key changes when an icon is replaced, so a renewed thumbnail counts as a
        // change without comparing pixels.
        for (const QListWidget* const list : GetFrame().findChildren<QListWidget*>())
            for (int row = 0; row < list->count(); ++row)
                panes << QString::number(list->item(row)->icon().cacheKey());
        panes << QString::number(Find<CLitPropListCtrl>().GetShownRows().size());
        look["marks"] = marks.join(u',');
        look["windows"] = windows.join(u',');
        look["panes"] = panes.join(u',');
        // The list is never emptied, so a dialog that opened and was closed between two snapshots
        // still makes them differ.
        look["opened"] = m_opened.join(u',');
        look["questions"] = QString::number(m_prompts.CountQuestions());
        look["clipboard"] = QString::number(m_nCopies);

        // Time and size of the file reveal saving, which may leave everything else as it was. The
        // address of the core reveals that another document was opened.
        const QFileInfo file(GetFrame().GetView()->GetPath());
        look["document"] = QStringLiteral("%1 %2 %3")
                               .arg(std::uintptr_t(&GetCore()))
                               .arg(file.lastModified().toMSecsSinceEpoch())
                               .arg(file.size());
        // Undoing one of three steps with nothing to redo turns "3 0" into "2 1".
        look["history"] =
            QStringLiteral("%1 %2").arg(GetHistory().GetDoneCount()).arg(GetHistory().CanRedo());
        look["time"] = QString::number(GetCore().GetKeyframer()->GetTime());
        look["parts"] = QString::number(
            GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY).size());
        // Objects are told apart by address, so selecting another object of the same kind counts
        // as a change.
        QStringList selected;
        for (const auto& object : GetSelections().GetSelection()->GetObjects())
            selected << QString::number(std::uintptr_t(object.get()));
        look["selection"] = selected.join(u',');
        // QString::number() keeps six significant digits, so tinier movements of the camera aren't
        // seen here.
        QStringList camera{QString::number(GetViewport().GetZoom())};
        for (int i = 0; i < 16; ++i)
            camera << QString::number(GetViewport().GetCamera()->GetFrame().GetMatrix()[i]);
        look["camera"] = camera.join(u' ');
        return look;
    }
    // Grabs from the screen, so the picture has what was really drawn, and also whatever covers
    // the view at that moment.
    QImage GetPicture() {
        const QWindow& window = *GetViewport().GetWindow();
        return window.screen()->grabWindow(window.winId()).toImage();
    }

    // What commands do

    void Reset() {
        // Brings the player back to a common start, since the command before may have left tools,
        // playback, an edited text or even a hidden window behind. The window has to be visible
        // again before WaitForDocument(), which waits for painting.
        GetCore().GetKeyframer()->ClearStopFrame();
        Find<CLitViewListCtrl>().StopViews();
        GetFrame().ShowTab(CMainFrame::LIT_TAB_ASSEMBLY, true);
        if (!GetFrame().isVisible()) showActive(GetFrame());
        WaitForDocument();
        Find<CLitDlgFindActor>().hide();
        if (CLitITextEditing* const text = GetSelections().GetTextEditing())
            text->ValidateTextEdit();
        CLitUIQueryCommands(&GetViewport(), &GetCore()).StopTool();
        CLitUICommands(&GetViewport(), &GetCore()).SelectMode();
        // Text editing has ended above, so a step it may leave is undone as well. Clearing the
        // history afterwards removes what could be redone.
        while (GetHistory().CanUndo())
            GetHistory().Undo();
        GetHistory().ClearHistory();
        GetCore().SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    }
    // Clicks a tool button if an enabled one exists, so that the button's own connection is tried
    // too; otherwise the action is triggered, which does nothing while it is disabled.
    void Choose(QAction& action) {
        const int command = GetCommandOfAction(&action);
        for (CLitToolButton* const button : FindAll<CLitToolButton>())
            if (button->GetCommand() == command && action.isEnabled()) return button->click();
        action.trigger();
    }
    void GiveKeyboardToView() {
        GetFrame().GetView()->TakeFocus();
        EXPECT_TRUE(waitFor(
            [this] { return QGuiApplication::focusWindow() == GetViewport().GetWindow(); }));
    }
    // Turns Qt's names into those of the key tool: "Ctrl+Shift+Z" becomes "ctrl+shift+z", "F5"
    // goes through "f5" back to "F5", and "Enter", which in Qt is the key on the keypad, becomes
    // "KP_Enter".
    void Press(const QKeySequence& key) {
        QStringList names = key.toString().toLower().split(u'+');
        // Letters and modifiers have small names, other keys begin with a capital.
        if (QString& last = names.last(); last == "enter")
            last = "KP_Enter";
        else if (last.size() > 1)
            last[0] = last[0].toUpper();
        GiveKeyboardToView();
        EXPECT_TRUE(sendAndHandle({"key", names.join(u'+')}));
    }
    // Does nothing before FindCommands() has filled the list. Several actions can share a command,
    // and then all of them are triggered.
    void Trigger(int command) {
        for (const Found& found : m_found)
            if (GetCommandOfAction(found.m_action) == command) found.m_action->trigger();
    }
    /// Until panes, thumbnails and the 3D view show what was done.
    void WaitUntilCalm() {
        // Hidden panes are left out, so the wait doesn't depend on updates nobody would see.
        WaitForDocument();
        EXPECT_TRUE(waitFor([this] {
            return std::ranges::none_of(FindAll<CLitSmartUpdateUI>(), [](CLitSmartUpdateUI* pane) {
                const auto* const window = dynamic_cast<QAbstractScrollArea*>(pane);
                return window && window->isVisible() && pane->IsUpdateWanted();
            });
        }));
        GetViewport().RedrawNow();
        runEvents(5);
    }
    // Compares in two stages: the snapshot right after the choice, and just if that is unchanged
    // the picture and, once all is calm, the snapshot again. A disabled action yields false, which
    // leaves it to the next situation.
    bool DoesSomething(const std::function<void()>& prepare, const Choice& choice) {
        QAction& action = choice.m_action;
        Reset();
        prepare();
        WaitUntilCalm();
        GetFrame().GetCommands().UpdateStates();
        if (!action.isEnabled()) return false;
        const bool wasOn = action.isChecked();
        // Taken after preparing and waiting; otherwise late effects of the preparation would be
        // credited to the command.
        const Seen before = Look();
        const QImage picture = GetPicture();
        choice.m_choose();
        bool does = Look() != before;
        if (!does) {
            // Some draw or make pictures when there is time.
            runEvents();
            does = GetPicture() != picture;
            WaitUntilCalm();
            does |= Look() != before;
        }
        // What stays on is switched off again.
        if (action.isChecked() != wasOn && GetFrame().isVisible()) action.trigger();
        return does;
    }

    // What commands need

    void SelectParts(std::size_t first) {
        // Takes two neighbours in the list, so at least first + 2 parts have to exist; the index
        // isn't checked.
        const auto selection = LitMake<CLitSelection>();
        for (std::size_t i = first; i < first + 2; ++i)
            selection->Add(GetParts()[i]);
        GetSelections().SetSelection(*selection);
    }
    /// In the middle of the animation, some hidden and some ghosted.
    void ShowParts() {
        CLitKKeyframer& keyframer = *GetCore().GetKeyframer();
        // Needs three markers at least. If the third is at 20, the time becomes 25, away from the
        // marker itself.
        const int marker = std::next(keyframer.GetMarkers().begin(), 2)->first;
        keyframer.SetTimePos(float(marker + 5), nullptr, true);
        GetViewport().GetNavigator()->OrientCamera({900, 800, 700}, {-3, -2, -1}, {0, 0, 1}, 0);
        Trigger(COMMAND_PROPERTIES_BY_CATEGORY);
        // Parts 0 and 1 are hidden, then 2 and 3 ghosted. The last selection, 1 and 2, holds one
        // of each, so commands that show either again have something to work on.
        SelectParts(0);
        Run(COMMAND_HIDE_SELECTION);
        SelectParts(2);
        Run(COMMAND_GHOST_SELECTION);
        SelectParts(1);
        // Gives pasting something to insert. It is counted as a copy, but before the first
        // snapshot is taken.
        QGuiApplication::clipboard()->setText("Grease the bore");
        Run(COMMAND_RENDER_FLAT);
        Run(COMMAND_RENDER_TECHNICAL);
        Run(COMMAND_UNDO);
    }
    void SelectLabel() {
        Run(COMMAND_FIRST_VIEW + 2);
        const LitActorList& actors =
            GetCore().GetSceneManager()->GetActors(LitActorCategory::LIT_ALL);
        const auto label = std::ranges::find_if(actors, [](const CLitActor* actor) {
            return dynamic_cast<const CLitText*>(actor) && actor->IsVisible();
        });
        ASSERT_NE(label, actors.end());
        GetSelections().Select(*label);
    }
    /// In an enlarged view, with the mouse in use for panning and a text to search for.
    void ShowLabel() {
        // Runs for each command tried here, but adds a view just while no built-in one is in the
        // list.
        auto& views = GetCore().GetViewportManager()->GetViews();
        if (std::ranges::none_of(views, [](const auto& view) { return view->m_bBuiltIn; })) {
            // Documents can bring along what their animation begins with.
            const auto start =
                GetCore().GetViewManager()->CreateViewFromViewport(GetViewport(), "Start", false);
            start->m_bBuiltIn = true;
            views.AddUnique(start);
        }
        SelectLabel();
        Run(COMMAND_PAN);
        // Comes after SelectLabel(), which goes to a view and can thereby change the zoom.
        GetViewport().SetZoom(2, true);
        GetFrame().ShowTab(CMainFrame::LIT_TAB_COLLABORATION, true);
        Find<CLitViewListCtrl>().setCurrentRow(0);
        FindControl<QComboBox>(Find<CLitDlgFindActor>(), CLitDlgFindActor::ID_TEXT)
            ->setEditText("Coil");
        // ShowParts() sorts by category instead, so each of the two sort commands meets a
        // situation in which it changes something.
        Trigger(COMMAND_PROPERTIES_ALPHABETICALLY);
    }
    void UnloadPart() {
        CLitActor* const part = GetParts()[1];
        GetCore().GetLoadOnDemandManager()->UnloadGroups({part}, true);
        GetSelections().Select(part);
    }
    void SelectViewPicture() {
        CLitView& view = *GetCore().GetViewportManager()->GetViews()[0];
        GetSelections().Select(CreateViewImagePanel(GetViewport(), {200, 150}, view));
    }
    void EditLabel() {
        SelectLabel();
        GetSelections().BeginTextEdit();
        CLitITextEditing& text = *GetSelections().GetTextEditing();
        text.OnChar("A");
        // Home puts the cursor in front of the text without selecting any; the situation that
        // needs selected text selects it separately.
        text.OnKeyDown(Qt::Key_Home);
        // Any command would take it over.
        text.PauseTextEdit();
        text.ResumeTextEdit();
    }
    // The callback refers to local variables, so it has to be called before this function returns.
    // That happens in CloseWhatOpened() while Run(COMMAND_PLAY) is at work.
    bool StopsAnimation(const Choice& choice) {
        Reset();
        bool stops = false;
        m_whilePlaying = [&] {
            choice.m_choose();
            stops = !GetCore().GetKeyframer()->IsRunning();
        };
        Run(COMMAND_PLAY);
        return stops;
    }
    bool StopsViews(const Choice& choice) {
        Reset();
        const CLitViewListCtrl& views = Find<CLitViewListCtrl>();
        Run(COMMAND_FIRST_VIEW);
        Run(COMMAND_PLAY_VIEWS);
        // Without this check, views that never began to play would look as if the choice had
        // stopped them.
        EXPECT_TRUE(views.IsPlayingViews());
        choice.m_choose();
        const bool stops = !views.IsPlayingViews();
        Run(COMMAND_STOP_VIEWS);
        return stops;
    }
    // For commands whose whole effect is to move the focus. Starting from the 3D view gives them a
    // place to move it away from.
    bool MovesKeyboard(const Choice& choice) {
        Reset();
        GiveKeyboardToView();
        const QWidget* const former = QApplication::focusWidget();
        choice.m_choose();
        return QApplication::focusWidget() != former;
    }

    CancelledPrompts m_prompts;
    QTimer m_watch;
    QStringList m_opened;
    int m_nCopies = 0;
    std::function<void()> m_whilePlaying;
    QStringList m_faults;
    std::vector<Found> m_found;
};

} // namespace

TEST_P(EveryCommandTest, can_be_chosen_and_does_something) {
    FindCommands();
    // A copy, because CloseWhatOpened() can still add actions to m_found while commands are being
    // tried.
    std::vector<Found> waiting = m_found;
    std::erase_if(waiting, [](const Found& found) {
        // They open files that come with an installation.
        static const std::set<int> s_files{COMMAND_HELP, COMMAND_HELP_TOPICS,
                                           COMMAND_RELEASE_NOTES};
        // The remainder picks the share: with 8 shares, command 1003 is tried by share 3. Actions
        // with the same command therefore end up in the same share.
        const int command = GetCommandOfAction(found.m_action);
        return command % SHARES != GetParam() || s_files.contains(command);
    });
    using Situation = std::function<bool(const Choice&)>;
    const Situation situations[] = {
        [&](const Choice& choice) { return DoesSomething([this] { ShowParts(); }, choice); },
        [&](const Choice& choice) { return DoesSomething([this] { ShowLabel(); }, choice); },
        [&](const Choice& choice) {
            return DoesSomething([this] { SelectViewPicture(); }, choice);
        },
        [&](const Choice& choice) { return StopsAnimation(choice); },
        [&](const Choice& choice) { return StopsViews(choice); },
        [&](const Choice& choice) { return DoesSomething([this] { UnloadPart(); }, choice); },
        [&](const Choice& choice) { return DoesSomething([this] { EditLabel(); }, choice); },
        [&](const Choice& choice) {
            const auto selectText = [this] {
                EditLabel();
                GetSelections().GetTextEditing()->OnCommand(LitEditCommand::LIT_SELECT_ALL);
            };
            return DoesSomething(selectText, choice);
        },
        [&](const Choice& choice) { return MovesKeyboard(choice); }};
    // Each situation gets just the commands that no earlier one has settled. An action passes if
    // the choice and all its keys work in the same situation; one with two shortcuts is prepared
    // and tried three times, one without any needs the choice alone.
    for (const Situation& doesSomething : situations)
        std::erase_if(waiting, [&](const Found& found) {
            QAction& action = *found.m_action;
            // A picture that is only now finished looks as if the command had done something. Its
            // keys then don't, and the next situation decides.
            return doesSomething({action, [&] { Choose(action); }}) &&
                   std::ranges::all_of(action.shortcuts(), [&](const QKeySequence& key) {
                       return doesSomething({action, [&] { Press(key); }});
                   });
        });
    for (const Found& found : waiting)
        m_faults << found.m_place + " does nothing, or not by its keys";
    // Comparing the joined text with an empty one makes the failure message list all faults at
    // once.
    EXPECT_EQ(m_faults.join(u'\n').toStdString(), "");
}

// The range leaves out its end, so the parameters are 0 to 7, exactly the remainders that the test
// compares with.
INSTANTIATE_TEST_SUITE_P(, EveryCommandTest, testing::Range(0, SHARES));
