/*
 * Players are embedded in the panes of a Qt program through the vrk functions, then driven with
 * real mouse and key input to see how they share keys, selection, files and window lifetime with
 * their host. The fixture builds a window with a text field and two panes before each test. A test
 * makes a player in a pane by its window id, reaches inside through the frame that is the pane's
 * child, and waits for events before it checks results. Scripted prompts stand in for the
 * questions about unsaved work, so a test can count them, read them and choose the answers. At the
 * end the fixture deletes the player of each pane while the window still exists.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/measurements/arcs/LitQuotationDiameter.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitIO.h"
#include "engine/views/LitLinkManager.h"
#include "Fennix/values/LitLink.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWEmbedFrameWnd.h"
#include "platform/Folders.h"
#include "platform/WindowHold.h"
#include "Products/trellaneControl/KavroPlayerControl.h"
#include "samples/sample/Surveyor.h"
#include "tests/engine/actors/cutting/CuttingTools.h"
#include "tests/engine/geometry/Solids.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/Products/trellaneControl/HostDocuments.h"
#include "tests/samples/SampleDocument.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"

#include <gtest/gtest.h>

#include <QAction>
#include <QApplication>
#include <QDialog>
#include <QDir>
#include <QDockWidget>
#include <QFile>
#include <QLineEdit>
#include <QMainWindow>
#include <QMessageBox>
#include <QPixmap>
#include <QPointer>
#include <QProcess>
#include <QPushButton>
#include <QScreen>
#include <QSessionManager>
#include <QStatusBar>
#include <QStyle>
#include <QTimer>

#include <functional>
#include <utility>

namespace {

// With these settings a document is there when vrkSetFileName returns, which Open and many checks
// right after it rely on. A host that passes plain settings has to wait until IsDocumentAwaited is
// false.
const wchar_t* const WAITING = L"<Settings><UseGUIThread Value=\"1\"/></Settings>";

/// A program with the same toolkit, which has a field of its own beside two players.
class QtHostTest : public testing::Test {
protected:
    // The window has to be active before a test starts, since keys are sent to it as real input.
    void SetUp() override {
        ASSERT_TRUE(WriteMotor(m_user.path("motor.vrk")));
        m_window.resize(1100, 700);
        auto* const ground = new QWidget;
        m_window.setCentralWidget(ground);
        m_field = new QLineEdit(ground);
        m_field->setGeometry(10, 0, 300, 30);
        for (int i = 0; i < 2; ++i) {
            m_panes[i] = new QWidget(ground);
            // The panes start at x = 10 and x = 550 and are 530 wide, so 10 pixels lie between
            // them. The positions that the helpers click are worked out from these numbers.
            m_panes[i]->setGeometry(10 + i * 540, 40, 530, 640);
        }
        // Counts how often the host itself gets Ctrl+T, so a test can tell a key of the host from
        // one that a player kept.
        auto* const undo = new QAction("Undo", &m_window);
        undo->setShortcut(QKeySequence("Ctrl+T"));
        QObject::connect(undo, &QAction::triggered, [this] { ++m_nShortcuts; });
        m_window.addAction(undo);
        ASSERT_TRUE(showActive(m_window));
    }
    // Runs for panes without a player too, so the result isn't checked. A test that destroys a
    // pane must therefore put a new one in its place.
    void TearDown() override {
        for (QWidget* const pane : m_panes)
            vrkDeleteGUI(pane->winId());
        // Gives work that the players put off a chance to finish while the window and the folder
        // still exist.
        runEvents(100);
    }

    // Asked anew at each call, because the id changes when the window is closed and shown again.
    std::uintptr_t GetHost(int pane) { return m_panes[pane]->winId(); }
    // Looks only at direct children of the pane. The result is null before a player is made and
    // once it has been taken away, so tests also use it to see whether there is one. Don't keep
    // the pointer across a change of player.
    CLitPWEmbedFrameWnd* GetFrame(int pane) {
        for (QObject* const child : m_panes[pane]->children())
            if (auto* const frame = dynamic_cast<CLitPWEmbedFrameWnd*>(child)) return frame;
        return nullptr;
    }
    // A failed assertion leaves only this helper, not the test that called it. It may be called
    // while the pane still has a player, which then opens the file again.
    void Open(int pane) {
        ASSERT_TRUE(vrkCreateGUI(GetHost(pane), WAITING));
        ASSERT_TRUE(vrkSetFileName(GetHost(pane), m_user.path("motor.vrk").toStdWString().c_str()));
        ASSERT_TRUE(GetFrame(pane)->GetView());
    }
    // The view of a player has a native window of its own, so the keyboard is there when the
    // program's focus window is another than the host's. With no focus window at all the answer is
    // false.
    static bool IsKeyboardInPlayer(const QWidget& host) {
        const QWindow* const focus = QGuiApplication::focusWindow();
        return focus && focus != host.windowHandle();
    }
    /// Keys that come sooner are still the host's.
    bool ClickSecondView() {
        // The second pane starts at x = 550, so 570 is 20 pixels inside it.
        return sendInput(m_window, {"at 570,300", "click 2"}) &&
               waitFor([&] { return IsKeyboardInPlayer(m_window); });
    }
    /// As somebody who works there does.
    void Modify(int pane) {
        // Clicks 20 pixels inside the pane: x is 30 for the first and 30 + 540 = 570 for the
        // second. The input is handled before the document is marked.
        EXPECT_TRUE(sendAndHandle(
            toCommands(m_window, {QStringLiteral("at %1,300").arg(30 + pane * 540), "click 2"})));
        // Marks the document as changed without an edit, so its contents still equal the file.
        GetFrame(pane)->GetVornic()->GetCommandManager()->SetModified();
    }
    // Gives display names, also when the objects were selected by identity.
    QStringList GetSelected(int pane) {
        QStringList names;
        for (const auto& object :
             GetFrame(pane)->GetVornic()->GetSelectionManager()->GetSelection()->GetObjects())
            names << object->GetDisplayName();
        return names;
    }

    // Declared before the window, so the folder is still there when the window and what is left in
    // it are destroyed.
    UserFolder m_user;
    QMainWindow m_window;
    QLineEdit* m_field = nullptr;
    // Owned by their Qt parent. A test that deletes a pane or moves it to another parent must
    // leave a valid one here for TearDown.
    QWidget* m_panes[2] = {};
    int m_nShortcuts = 0;
};

} // namespace

// Two players at once must leave the style and name of the program alone, and each key must reach
// only the place that was clicked last.
TEST_F(QtHostTest, the_host_keeps_its_keys_and_its_style) {
    const QStyle* const style = QApplication::style();
    const QString name = QApplication::applicationName();
    Open(0);
    Open(1);
    EXPECT_EQ(QApplication::style(), style);
    EXPECT_EQ(m_field->style(), style);
    EXPECT_NE(GetFrame(0)->style(), style);
    EXPECT_EQ(QApplication::applicationName(), name);
    EXPECT_FALSE(m_field->hasFocus() && !m_window.isActiveWindow());

    // Keys go where the last click went: to the host, to the second player.
    ASSERT_TRUE(sendInput(*m_field, {"at 20,10", "click 1", "key a", "key b", "key ctrl+t"}));
    // Shows that the shortcut works while the host has the keyboard. Without this, the later check
    // that it stays silent would prove nothing.
    EXPECT_TRUE(waitFor([&] { return m_nShortcuts == 1; }));
    EXPECT_EQ(m_field->text(), "ab");
    // Two selections in a row give each player one step to undo, from \"Fan cover\" back to
    // \"Fan\".
    for (int pane = 0; pane < 2; ++pane) {
        EXPECT_TRUE(vrkSetSelection(GetHost(pane), L"Fan"));
        EXPECT_TRUE(vrkSetSelection(GetHost(pane), L"Fan cover"));
    }
    ASSERT_TRUE(ClickSecondView());
    ASSERT_TRUE(sendInput(m_window, {"key ctrl+z"}));
    EXPECT_TRUE(waitFor([&] { return GetSelected(1) == QStringList("Fan"); }));
    // The first player has the same step to undo, so it would show \"Fan\" if the key had reached
    // it as well.
    EXPECT_EQ(GetSelected(0), QStringList("Fan cover"));
    ASSERT_TRUE(sendInput(m_window, {"key ctrl+t"}));
    // Nothing is expected to happen, so there is no condition to wait for. The pause lets a key
    // that went astray arrive before the count is checked.
    runEvents(200);
    EXPECT_EQ(m_nShortcuts, 1);
    EXPECT_EQ(m_field->text(), "ab");
}

TEST_F(QtHostTest, keys_for_the_model_are_kept_from_the_hosts_menus) {
    QStringList heard;
    // Owns the actions and is declared after the list, so they are destroyed first and leave the
    // window before the list they write to is gone.
    QObject actions;
    for (const char* const keys : {"Del", "Space", "Ctrl+A", "Ctrl+C", "Ctrl+Z", "F4", "Ctrl+O"}) {
        auto* const action = new QAction(&actions);
        action->setShortcut(QKeySequence(keys));
        QObject::connect(action, &QAction::triggered, [&heard, keys] { heard << keys; });
        m_window.addAction(action);
    }
    const ScriptedPrompts prompts;
    Open(1);
    ASSERT_TRUE(ClickSecondView());
    // There is nothing to undo.
    ASSERT_TRUE(sendInput(m_window, {"key ctrl+z", "key ctrl+a", "key ctrl+c", "key space"}));
    // Ctrl+A has arrived once something is selected. The selection is then narrowed to one part,
    // so that Delete removes only that one.
    EXPECT_TRUE(waitFor([&] { return !GetSelected(1).isEmpty(); }));
    EXPECT_TRUE(vrkSetSelection(GetHost(1), L"Fan"));
    ASSERT_TRUE(sendInput(m_window, {"key Delete"}));
    EXPECT_TRUE(waitFor(
        [&] { return !GetFrame(1)->GetVornic()->GetObjGlobalServer()->FindByDisplayName("Fan"); }));
    // By now the deletion has taken effect, so the keys sent before it have been handled too and
    // none of them set off an action of the host.
    EXPECT_EQ(heard, QStringList());
    // The player has no use for these.
    ASSERT_TRUE(sendInput(m_window, {"key F4", "key ctrl+o"}));
    EXPECT_TRUE(waitFor([&] { return heard.size() >= 2; }));
    EXPECT_EQ(heard, QStringList({"F4", "Ctrl+O"}));
    EXPECT_TRUE(vrkDeleteGUI(GetHost(1)));
    // Deleting the part left unsaved work, so a question has to follow the removal of the player.
    EXPECT_TRUE(waitFor([&] { return !prompts.texts.isEmpty(); }));
}

TEST_F(QtHostTest, a_player_in_a_dialog_of_the_host_has_its_keys) {
    QDialog dialog(&m_window);
    dialog.resize(1000, 700);
    auto* const ok = new QPushButton("OK", &dialog);
    // Return would press this button and close the dialog if the player let the key through.
    ok->setDefault(true);
    QObject::connect(ok, &QPushButton::clicked, &dialog, &QDialog::accept);
    // The pane moves into the dialog and takes its window id with it to the functions that follow,
    // as GetHost asks for it each time.
    m_panes[1]->setParent(&dialog);
    m_panes[1]->setGeometry(0, 40, 1000, 650);
    // Queued now but run by the event loop of exec, so the player is made and used while the
    // dialog is modal.
    QTimer::singleShot(0, &dialog, [&] {
        Open(1);
        EXPECT_TRUE(vrkSetSelection(GetHost(1), L"Fan"));
        EXPECT_TRUE(vrkSetSelection(GetHost(1), L"Fan cover"));
        GetFrame(1)->GetCommands().Run(COMMAND_ASSEMBLY_TREE);
        const CLitOGLWnd& view = *GetFrame(1)->GetView();
        EXPECT_TRUE(sendInput(view, {"at 300,300", "click 2"}));
        EXPECT_TRUE(waitFor([&] { return IsKeyboardInPlayer(dialog); }));
        EXPECT_TRUE(sendInput(view, {"key ctrl+z"}));
        EXPECT_TRUE(waitFor([&] { return GetSelected(1) == QStringList("Fan"); }));
        // A row of the tree.
        EXPECT_TRUE(sendInput(*GetFrame(1), {"at 110,128", "click 1"}));
        EXPECT_TRUE(
            waitFor([&] { return GetFrame(1)->isAncestorOf(QApplication::focusWidget()); }));
        // If they reached the dialog, Return would accept it and Escape would reject it. Both have
        // to stay with the tree, although it is a plain widget and not the view.
        EXPECT_TRUE(sendInput(*GetFrame(1), {"key Return", "key Escape"}));
        runEvents(300);
        EXPECT_TRUE(dialog.isVisible());
        // Accepting gives 1 and rejecting gives 0, so a result of 7 proves that this call ended
        // the dialog and no key did.
        dialog.done(7);
    });
    EXPECT_EQ(dialog.exec(), 7);
    vrkDeleteGUI(GetHost(1));
    // The dialog would delete the pane along with its other children, but TearDown still needs it.
    m_panes[1]->setParent(m_window.centralWidget());
}

TEST_F(QtHostTest, a_player_plays_on_while_the_user_works_elsewhere) {
    Open(0);
    Open(1);
    CLitKKeyframer& keyframer = *GetFrame(0)->GetVornic()->GetKeyframer();
    // Has to be queued before Play is called below, so that these steps come up among the events
    // handled while the animation runs.
    QTimer::singleShot(0, [&] {
        EXPECT_TRUE(waitFor([&] { return keyframer.GetTime() > 1; }));
        // Neither Escape in the host's field nor the one sent to the second player below may stop
        // the animation of the first.
        sendInput(*m_field, {"at 20,10", "click 1", "key a", "key Escape"});
        EXPECT_TRUE(waitFor([&] { return m_field->text() == "a"; }));
        runEvents(100);
        EXPECT_TRUE(ClickSecondView());
        sendInput(m_window, {"key a", "key Escape"});
        runEvents(300);
        EXPECT_TRUE(keyframer.IsRunning());
        // The host may take the player away; it goes once nothing comes back to it.
        EXPECT_TRUE(vrkDeleteGUI(GetHost(0)));
        // The frame leaves the pane at once, even though the animation of its document was still
        // running when the host took it away.
        EXPECT_FALSE(GetFrame(0));
    });
    keyframer.Play();
    // The pane is free for a new player straight away, and null is accepted in place of settings.
    EXPECT_TRUE(vrkCreateGUI(GetHost(0), nullptr));
}

TEST_F(QtHostTest, the_key_that_starts_the_animation_leaves_it_running) {
    Open(1);
    ASSERT_TRUE(ClickSecondView());
    CLitKKeyframer& keyframer = *GetFrame(1)->GetVornic()->GetKeyframer();
    bool played = false;
    QTimer watch;
    // A timer does the watching because it also fires from events that are handled while the
    // animation plays. If the press or release of the key stopped the animation early, the time
    // would never reach 20 and the wait below would fail.
    QObject::connect(&watch, &QTimer::timeout, [&] {
        if (keyframer.GetTime() < 20) return;
        played = true;
        keyframer.Stop();
    });
    watch.start(0);
    ASSERT_TRUE(sendInput(m_window, {"key p"}));
    EXPECT_TRUE(waitFor([&] { return played; }));
}

TEST_F(QtHostTest, the_host_hears_what_becomes_of_a_part) {
    Open(0);
    // The callback is a plain function pointer and its lambda can't capture, so the list has to be
    // static. It is cleared because it outlasts a single run of the test.
    static QStringList heard;
    heard.clear();
    const auto hear = [](const wchar_t* text, void* event) {
        // The context that was registered with the event is the start of the line: \"ghosted \"
        // and the text \"Fan\" give \"ghosted Fan\".
        heard << static_cast<const char*>(event) + QString::fromWCharArray(text);
        return true;
    };
    char shown[] = "shown ", hidden[] = "hidden ", ghosted[] = "ghosted ";
    vrkRegisterCallback(GetHost(0), VRK_SHOWN, hear, shown);
    vrkRegisterCallback(GetHost(0), VRK_HIDDEN, hear, hidden);
    vrkRegisterCallback(GetHost(0), VRK_GHOSTED, hear, ghosted);
    for (const int command :
         {COMMAND_GHOST_SELECTION, COMMAND_HIDE_SELECTION, COMMAND_SHOW_SELECTION}) {
        // Selected anew each time, because the commands work on the selection and the one before
        // may have changed it.
        EXPECT_TRUE(vrkSetSelection(GetHost(0), L"Fan"));
        EXPECT_TRUE(GetFrame(0)->GetCommands().Run(command));
    }
    EXPECT_EQ(heard, QStringList({"ghosted Fan", "hidden Fan", "shown Fan"}));
    // They would outlive what they point to.
    for (const int event : {VRK_SHOWN, VRK_HIDDEN, VRK_GHOSTED})
        vrkRegisterCallback(GetHost(0), event, nullptr, nullptr);
}

TEST_F(QtHostTest, a_callback_may_take_its_player_away) {
    Open(0);
    Open(1);
    const auto remove = [](const wchar_t*, void* host) {
        return vrkDeleteGUI(*static_cast<std::uintptr_t*>(host));
    };
    std::uintptr_t host = GetHost(0);
    // The context points to a local variable, so the registration has to be removed before the
    // test ends.
    EXPECT_TRUE(vrkRegisterCallback(host, VRK_REMOVED_FROM_SELECTION, remove, &host));
    // Nothing was selected before, so nothing is removed and the player stays. The next selection
    // pushes \"Fan\" out, which calls back and deletes the player in the middle of
    // vrkSetSelection, and that call still has to return true.
    EXPECT_TRUE(vrkSetSelection(host, L"Fan"));
    EXPECT_TRUE(GetFrame(0));
    EXPECT_TRUE(vrkSetSelection(host, L"Fan cover"));
    EXPECT_FALSE(GetFrame(0));
    // Works on the pane's id after its player has gone, so the entry with the local pointer
    // doesn't stay behind.
    vrkRegisterCallback(host, VRK_REMOVED_FROM_SELECTION, nullptr, nullptr);
    // Nothing of the players keeps the host's program open.
    QTimer::singleShot(0, &m_window, &QWidget::close);
    // Returns once the last window is closed. The second player is still in its pane and must not
    // prevent that.
    EXPECT_EQ(QApplication::exec(), 0);
}

TEST_F(QtHostTest, a_link_to_a_damaged_file_leaves_the_document) {
    Open(0);
    m_user.write("damaged.vrk", "PK");
    ScriptedPrompts prompts;
    // Holds on to the document, so a new one can't appear at the same address and pass for it in
    // the comparison below.
    const LitRef<CLitVornic> core(GetFrame(0)->GetVornic());
    core->GetLinkManager()->Activate(CLitLink(m_user.path("damaged.vrk"), true));
    EXPECT_TRUE(waitFor([&] { return !prompts.texts.isEmpty(); }));
    EXPECT_EQ(GetFrame(0)->GetVornic(), core);
    EXPECT_EQ(GetFrame(0)->GetDocumentPath(), m_user.path("motor.vrk"));
    EXPECT_TRUE(vrkSetSelection(GetHost(0), L"Fan"));
    EXPECT_EQ(GetSelected(0), QStringList("Fan"));
}

TEST_F(QtHostTest, whoever_follows_a_link_is_offered_to_save_first) {
    ASSERT_TRUE(WriteMotor(m_user.path("other.vrk")));
    Open(0);
    CLitPWEmbedFrameWnd& frame = *GetFrame(0);
    frame.GetVornic()->GetCommandManager()->SetModified();
    // Cancel comes first and leaves the document open and still modified, so the second link asks
    // again. Discard then lets the other file in.
    for (const auto& [answer, shown] : {std::pair(platform::PromptAnswer::Cancel, "motor.vrk"),
                                        std::pair(platform::PromptAnswer::Discard, "other.vrk")}) {
        ScriptedPrompts prompts;
        prompts.answers = {answer};
        frame.GetVornic()->GetLinkManager()->Activate(CLitLink(m_user.path("other.vrk"), true));
        // The question alone isn't enough to wait for: the frame has to be out of use before its
        // path tells which document it ended up with.
        EXPECT_TRUE(waitFor([&] { return !prompts.texts.isEmpty() && !frame.IsInUse(); }));
        EXPECT_EQ(QFileInfo(frame.GetDocumentPath()).fileName(), shown);
    }
}

TEST_F(QtHostTest, unsaved_work_is_offered_when_the_host_has_closed_its_player) {
    Open(0);
    Modify(0);
    const QFileInfo former(m_user.path("motor.vrk"));
    const QDateTime time = former.lastModified();
    ScriptedPrompts prompts;
    prompts.answers = {platform::PromptAnswer::Save};
    // Runs inside exec. The player is deleted and the window closed before anyone has been asked,
    // and by the time exec returns the one question must have been put.
    QTimer::singleShot(0, &m_window, [&] {
        EXPECT_TRUE(vrkDeleteGUI(GetHost(0)));
        EXPECT_EQ(prompts.texts, QStringList()) << "a host waits for nobody";
        m_window.close();
    });
    EXPECT_EQ(QApplication::exec(), 0);
    EXPECT_EQ(prompts.texts.size(), 1);
    // The answer was Save, so a new time of change shows that the file was written although its
    // player had already gone.
    EXPECT_NE(QFileInfo(m_user.path("motor.vrk")).lastModified(), time);

    // The next document doesn't wait for the answer either.
    ASSERT_TRUE(WriteMotor(m_user.path("other.vrk")));
    // The window was closed to end the event loop and has to be back before the second pane can be
    // clicked.
    m_window.show();
    Open(1);
    Modify(1);
    EXPECT_TRUE(vrkSetFileName(GetHost(1), m_user.path("other.vrk").toStdWString().c_str()));
    EXPECT_EQ(QFileInfo(GetFrame(1)->GetDocumentPath()).fileName(), "other.vrk");
    EXPECT_TRUE(waitFor([&] { return prompts.texts.size() == 2; }));
    // The question is about the document that was left, even though the new one is already shown.
    EXPECT_TRUE(prompts.texts.last().contains("motor.vrk"));

    // A program may also close its players when its event loop is over.
    Modify(1);
    EXPECT_TRUE(vrkDeleteGUI(GetHost(1)));
    // Checked without waiting: with no event loop to come back to, the question has to be put
    // before vrkDeleteGUI returns.
    EXPECT_EQ(prompts.texts.size(), 3);
}

TEST_F(QtHostTest, a_document_knows_its_folder_whatever_the_host_calls_it) {
    const QString path = QFileInfo(m_user.path("motor.vrk")).absoluteFilePath();
    ASSERT_TRUE(vrkCreateGUI(GetHost(0), WAITING));
    // A path relative to the working directory and a file URL both have to end up as the same
    // absolute path.
    for (const QString& name : {QDir().relativeFilePath(path), "file://" + path}) {
        ASSERT_TRUE(vrkSetFileName(GetHost(0), name.toStdWString().c_str()));
        EXPECT_EQ(GetFrame(0)->GetDocumentPath(), path);
    }
}

TEST_F(QtHostTest, whoever_reads_a_former_size_is_told_once) {
    const LitRef<CLitVornic> core = MakeDocument();
    core->GetSceneManager()->CreateScene();
    const auto part = test::AddSolid(*core, test::MakeTubeCorners(0.3f, 0.12f, 0.4f, 64));
    // The tube is made with 0.12 while the measure on it stores a radius of 0.1, so the saved file
    // holds a size that doesn't fit its part.
    Surveyor(*core).Add<CLitQuotationDiameter>(
        "Bore", {Surveyor::Face(part.get(), {0, 0, 0.2f}, {0, 0, 1})}, {1, 1, 0},
        [](CLitQuotationCircle& diameter) { diameter.SetRadius(0.1f); });
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_user.path("pump.vrk"), {}));

    const ScriptedPrompts prompts;
    Open(0);
    EXPECT_EQ(prompts.texts, QStringList());
    const auto open = [this](const char* name) {
        EXPECT_TRUE(vrkSetFileName(GetHost(0), m_user.path(name).toStdWString().c_str()));
        EXPECT_EQ(QFileInfo(GetFrame(0)->GetDocumentPath()).fileName(), name);
    };
    // The first file gives the one message. Going to another document and back must not repeat it,
    // so the count stays at 1 in the three rounds.
    for (const char* const name : {"pump.vrk", "motor.vrk", "pump.vrk"}) {
        open(name);
        EXPECT_EQ(prompts.texts.size(), 1) << name;
    }
    // The part has changed again.
    const auto other = test::AddSolid(*core, test::MakeTubeCorners(0.3f, 0.14f, 0.4f, 64));
    ASSERT_TRUE(CLitSceneManager::SwapMeshGeometry(part.get(), other.get()));
    // The second solid only lent its mesh. It is taken out so that the file again holds a single
    // part.
    core->GetSceneManager()->GetAssyRoot()->RemoveChild(other.get());
    ASSERT_TRUE(core->GetIOManager()->SaveByExtension({}, m_user.path("pump.vrk"), {}));
    // Nobody reads what the host opens behind another page.
    m_panes[0]->hide();
    open("motor.vrk");
    open("pump.vrk");
    EXPECT_EQ(prompts.texts.size(), 1);
    // The message was held back while the pane was hidden. The first look brings it and raises the
    // count to 2, the second look adds nothing.
    for (int look = 0; look < 2; ++look) {
        m_panes[0]->show();
        EXPECT_EQ(prompts.texts.size(), 2);
        m_panes[0]->hide();
    }
    for (const QString& text : prompts.texts)
        EXPECT_TRUE(text.contains("Bore")) << qPrintable(text);
}

TEST_F(QtHostTest, unsaved_work_is_kept_when_the_host_destroys_its_window) {
    const ScriptedPrompts prompts;
    const QDir folder(QFileInfo(m_user.path("motor.vrk")).path());
    const auto destroy = [&] {
        // The new pane is made and stored before the old one is deleted, so the array never holds
        // a dangling pointer. Deleting the old pane destroys the player without a call to
        // vrkDeleteGUI.
        delete std::exchange(m_panes[0], new QWidget(m_window.centralWidget()));
        m_panes[0]->setGeometry(10, 40, 530, 640);
        m_panes[0]->show();
        return folder.entryList({"motor*.vrk"});
    };
    Open(0);
    // A document without changes leaves no copy behind.
    EXPECT_EQ(destroy(), QStringList("motor.vrk"));
    // The first copy stays in the folder, so the second round has to find a new name and must not
    // overwrite it.
    const QStringList kept{"motor (not saved).vrk", "motor (not saved) 2.vrk"};
    for (const QString& name : kept) {
        Open(0);
        Modify(0);
        EXPECT_TRUE(vrkSetSelection(GetHost(0), L"Fan"));
        // The click in Modify moves the keyboard with some delay, and Delete would go to the host
        // if it were sent sooner.
        EXPECT_TRUE(waitFor([&] { return IsKeyboardInPlayer(m_window); }));
        EXPECT_TRUE(sendAndHandle(toCommands(m_window, {"key Delete"})));
        EXPECT_TRUE(destroy().contains(name));
        ASSERT_TRUE(vrkCreateGUI(GetHost(0), WAITING));
        ASSERT_TRUE(vrkSetFileName(GetHost(0), folder.filePath(name).toStdWString().c_str()));
        const CLitObjGlobalServer& objects = *GetFrame(0)->GetVornic()->GetObjGlobalServer();
        // The copy must hold the edited state: the deleted part is missing and the other one is
        // still there.
        EXPECT_FALSE(objects.FindByDisplayName("Fan"));
        EXPECT_TRUE(objects.FindByDisplayName("Fan cover"));
        EXPECT_TRUE(vrkDeleteGUI(GetHost(0)));
    }
    EXPECT_EQ(prompts.texts, QStringList());
}

TEST_F(QtHostTest, unsaved_work_is_kept_when_the_desktop_ends) {
    const ScriptedPrompts prompts;
    Open(0);
    Modify(0);
    auto* const session = qApp->findChild<QSessionManager*>();
    ASSERT_TRUE(session && !session->allowsInteraction());
    // Emitted by hand in place of the desktop. The session allows no interaction, so the work has
    // to be written to a copy and no question asked.
    emit qApp->commitDataRequest(*session);
    EXPECT_TRUE(QFile::exists(m_user.path("motor (not saved).vrk")));
    // The document was modified, but its copy has been written, so taking the player away
    // afterwards raises no question.
    EXPECT_TRUE(vrkDeleteGUI(GetHost(0)));
    EXPECT_EQ(prompts.texts, QStringList()) << "too late for an answer";
}

TEST_F(QtHostTest, unsaved_work_is_kept_whatever_the_document_lacks) {
    const QDir folder(QFileInfo(m_user.path("motor.vrk")).path());
    for (const char* const name : {"book", "lib"})
        ASSERT_TRUE(folder.mkdir(name));
    ASSERT_TRUE(WriteMotor(m_user.path("lib/pump.vrkXml")));
    // This document takes its group from a file in the other folder, so it can lose either that
    // file or its own folder while it is open.
    m_user.write("book/book.vrkXml",
                 R"(<DocumentVRK Version="6.9"><Server Type="CLitServerModifiable">)"
                 R"(<CLitAssyRoot Ident="-1"><CLitAssyGroup Ident="g" )"
                 R"(IsInstanceOf="../lib/pump.vrkXml"/></CLitAssyRoot></Server></DocumentVRK>)");
    const QString beside = m_user.path("book/book (not saved).vrkXml");
    const QString elsewhere = platform::documentsFolder() + "/book (not saved).vrkXml";
    struct Case {
        // No folder is called \"nothing\", so that rename does nothing and the case shows the
        // usual outcome. Without \"lib\" the copy still goes beside the document, and without
        // \"book\" it has to go to the documents folder.
        const char* m_gone;
        QString m_kept;
    } const cases[] = {{"nothing", beside}, {"lib", beside}, {"book", elsewhere}};
    for (const auto& [gone, kept] : cases) {
        SCOPED_TRACE(gone);
        const ScriptedPrompts prompts;
        ASSERT_TRUE(vrkCreateGUI(GetHost(0), WAITING));
        ASSERT_TRUE(
            vrkSetFileName(GetHost(0), m_user.path("book/book.vrkXml").toStdWString().c_str()));
        Modify(0);
        QDir(folder).rename(gone, "gone");
        delete std::exchange(m_panes[0], new QWidget(m_window.centralWidget()));
        m_panes[0]->setGeometry(10, 40, 530, 640);
        m_panes[0]->show();
        // Succeeds only if the copy exists under this name. Removing it also frees the name, as
        // the first two cases expect the same file.
        EXPECT_TRUE(QFile::remove(kept));
        QDir(folder).rename("gone", gone);
    }
}

TEST_F(QtHostTest, unsaved_work_in_a_shown_view_is_kept_in_that_view) {
    ASSERT_TRUE(WriteSample(m_user.path("motor.vrk")));
    const ScriptedPrompts prompts;
    const auto showView = [this] { GetFrame(0)->GetCommands().Run(COMMAND_FIRST_VIEW); };
    const auto isHidden = [this] {
        const CLitObjGlobalServer& objects = *GetFrame(0)->GetVornic()->GetObjGlobalServer();
        const auto* const part =
            dynamic_cast<const CLitActor*>(objects.FindByDisplayName("Fan cover"));
        // A part that can't be found counts as not hidden, so a document that lost it doesn't
        // pass.
        return part && !part->IsDisplayed();
    };
    Open(0);
    showView();
    Modify(0);
    // Showing the view displays the part, so it is the command below that hides it and the state
    // found after reopening comes from that change.
    EXPECT_FALSE(isHidden());
    EXPECT_TRUE(vrkSetSelection(GetHost(0), L"Fan cover"));
    GetFrame(0)->GetCommands().Run(COMMAND_HIDE_SELECTION);
    EXPECT_TRUE(isHidden());
    delete std::exchange(m_panes[0], new QWidget(m_window.centralWidget()));
    m_panes[0]->setGeometry(10, 40, 530, 640);
    m_panes[0]->show();
    ASSERT_TRUE(QFile::rename(m_user.path("motor (not saved).vrk"), m_user.path("kept.vrk")));
    ASSERT_TRUE(vrkCreateGUI(GetHost(0), WAITING));
    ASSERT_TRUE(vrkSetFileName(GetHost(0), m_user.path("kept.vrk").toStdWString().c_str()));
    // The view is called up again, because the change has to be stored in the view and not only in
    // the scene as it was left.
    showView();
    EXPECT_TRUE(isHidden());
    EXPECT_EQ(prompts.texts, QStringList());
}

TEST_F(QtHostTest, a_document_that_the_host_opens_again_shows_what_its_user_has_saved) {
    const auto openAgain = [&] {
        EXPECT_TRUE(vrkSetFileName(GetHost(0), m_user.path("motor.vrk").toStdWString().c_str()));
    };
    const auto makeAgain = [&] {
        EXPECT_TRUE(vrkDeleteGUI(GetHost(0)));
        Open(0);
    };
    // The file carries over from one round to the next: the first saves it without \"Fan\", so the
    // second has to delete the other part.
    for (const auto& [part, next] : {std::pair("Fan", std::function<void()>(openAgain)),
                                     std::pair("Fan cover", std::function<void()>(makeAgain))}) {
        Open(0);
        Modify(0);
        EXPECT_TRUE(vrkSetSelection(GetHost(0), QString(part).toStdWString().c_str()));
        EXPECT_TRUE(sendInput(m_window, {"key Delete"}));
        // Looks up the frame and the document at each call, so the same check serves the old
        // document and the one that replaces it.
        const auto isDeleted = [&] {
            return !GetFrame(0)->GetVornic()->GetObjGlobalServer()->FindByDisplayName(part);
        };
        EXPECT_TRUE(waitFor(isDeleted));
        ScriptedPrompts prompts;
        prompts.answers = {platform::PromptAnswer::Save};
        next();
        // The next document doesn't wait for the answer, so it is given time to show what was
        // saved.
        EXPECT_TRUE(waitFor(isDeleted)) << part;
        EXPECT_EQ(prompts.texts.size(), 1);
    }
}

TEST_F(QtHostTest, the_question_for_saving_comes_where_the_player_was) {
    Open(1);
    Modify(1);
    // Taken beforehand, because the question comes when the player has gone and has to appear
    // where it was.
    const QRect place(m_panes[1]->mapToGlobal(QPoint()), m_panes[1]->size());
    // Takes the scripted answers away so that a real message box comes up. The former responder is
    // put back at the end, as the setting outlasts the test.
    platform::PromptResponder* const usual = platform::setPromptResponder(nullptr);
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, [&] {
        auto* const question = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
        // Until the box is exposed its position isn't settled, so the timer just tries again 10 ms
        // later.
        if (!question || !question->windowHandle()->isExposed()) return;
        // Stopped before the click so that the box is handled once. The wait below also takes this
        // as the sign that the question came.
        watch.stop();
        EXPECT_TRUE(place.contains(question->geometry().center()));
        EXPECT_EQ(question->windowHandle()->transientParent(), m_window.windowHandle());
        question->button(QMessageBox::Discard)->click();
    });
    watch.start(10);
    EXPECT_TRUE(vrkDeleteGUI(GetHost(1)));
    EXPECT_TRUE(waitFor([&] { return !watch.isActive(); }));
    platform::setPromptResponder(usual);
}

TEST_F(QtHostTest, unsaved_work_is_offered_whenever_the_host_opens_the_next_document) {
    ASSERT_TRUE(WriteMotor(m_user.path("other.vrk")));
    // The callback can't capture, so it reaches the host through this static function. It is set
    // anew at the start because it refers to the running test.
    static std::function<bool()> open;
    open = [&] {
        return vrkSetFileName(GetHost(0), m_user.path("other.vrk").toStdWString().c_str());
    };
    const auto openInCallback = [](const wchar_t*, void*) { return open(); };
    const auto callBack = [&] {
        // Selected before the callback is registered. Only the next selection pushes it out, and
        // the other document is then opened from inside that call.
        EXPECT_TRUE(vrkSetSelection(GetHost(0), L"Fan"));
        vrkRegisterCallback(GetHost(0), VRK_REMOVED_FROM_SELECTION, openInCallback, nullptr);
        EXPECT_TRUE(vrkSetSelection(GetHost(0), L"Fan cover"));
        vrkRegisterCallback(GetHost(0), VRK_REMOVED_FROM_SELECTION, nullptr, nullptr);
    };
    const auto play = [&] {
        // Keeps the document while its animation plays, since the timer has the host replace it in
        // the meantime.
        const LitRef<CLitVornic> core(GetFrame(0)->GetVornic());
        QTimer::singleShot(100, &m_window, [] { EXPECT_TRUE(open()); });
        core->GetKeyframer()->Play();
    };
    for (const std::function<void()>& begin : {std::function<void()>(callBack), {play}}) {
        Open(0);
        Modify(0);
        ScriptedPrompts prompts;
        begin();
        // The order in which these come true isn't fixed, and the frame may be missing in between,
        // so it is checked for null before it is used.
        EXPECT_TRUE(waitFor([&] {
            return !prompts.texts.isEmpty() && GetFrame(0) && !GetFrame(0)->IsInUse() &&
                   GetFrame(0)->GetDocumentPath() == m_user.path("other.vrk");
        }));
        EXPECT_TRUE(prompts.texts.value(0).contains("motor.vrk"));
    }
}

TEST_F(QtHostTest, a_quick_second_click_is_for_the_document_that_came_in_between) {
    ASSERT_TRUE(WriteMotor(m_user.path("other.vrk")));
    const int usual = QApplication::doubleClickInterval();
    // With a whole minute allowed, the click of the second round is near enough in time to pass
    // for a double click with the first. It still has to count as work in the document that came
    // in between, or no question would follow.
    QApplication::setDoubleClickInterval(60'000);
    Open(0);
    ScriptedPrompts prompts;
    for (const char* const next : {"other.vrk", "motor.vrk"}) {
        prompts.texts.clear();
        const QPoint bar = GetFrame(0)->statusBar()->mapTo(&m_window, QPoint(5, 5));
        EXPECT_TRUE(sendAndHandle(toCommands(
            m_window, {QStringLiteral("at %1,%2").arg(bar.x()).arg(bar.y()), "click 1"})));
        GetFrame(0)->GetVornic()->GetCommandManager()->SetModified();
        EXPECT_TRUE(vrkSetFileName(GetHost(0), m_user.path(next).toStdWString().c_str()));
        EXPECT_TRUE(waitFor([&] { return prompts.texts.size() == 1; })) << next;
    }
    // The interval belongs to the application and would otherwise change the clicks of later
    // tests.
    QApplication::setDoubleClickInterval(usual);
}

TEST_F(QtHostTest, a_window_that_was_closed_and_shown_again_keeps_its_player) {
    ASSERT_TRUE(WriteMotor(m_user.path("other.vrk")));
    m_user.write("settings.xml", R"(<Settings><UseGUIThread Value="1"/>)"
                                 R"(<BAR_TimelineBarVisibility Value="0"/></Settings>)");
    static int heard;
    heard = 0;
    const auto hear = [](const wchar_t*, void*) { return ++heard > 0; };
    const std::uintptr_t former = GetHost(0);
    ASSERT_TRUE(vrkCreateGUI(former, m_user.path("settings.xml").toStdWString().c_str()));
    // Without the file, a later player can only get its settings from what was kept of them.
    ASSERT_TRUE(QFile::remove(m_user.path("settings.xml")));
    ASSERT_TRUE(vrkSetFileName(former, m_user.path("motor.vrk").toStdWString().c_str()));
    m_window.close();
    ASSERT_TRUE(showActive(m_window));
    ASSERT_NE(GetHost(0), former);

    // The callback, the use of identities and the size are set under the new id and have to apply
    // to the players that follow, whichever of the two ids opens them.
    EXPECT_TRUE(vrkRegisterCallback(GetHost(0), VRK_REMOVED_FROM_SELECTION, hear, nullptr));
    EXPECT_TRUE(vrkSetUseGUID(GetHost(0), true));
    EXPECT_TRUE(vrkResize(GetHost(0), 500, 400));
    const ScriptedPrompts prompts;
    // The next player is like the former one, also for a host that still names the window as ever.
    for (const std::uintptr_t host : {GetHost(0), former}) {
        Modify(0);
        EXPECT_TRUE(vrkSetFileName(host, m_user.path("other.vrk").toStdWString().c_str()));
        EXPECT_EQ(GetFrame(0)->size(), QSize(500, 400));
        EXPECT_TRUE(GetFrame(0)->findChild<QWidget*>("Timeline")->isHidden());
        for (const char* const name : {"Fan", "Fan cover"}) {
            const CLitModifiable* const part =
                GetFrame(0)->GetVornic()->GetObjGlobalServer()->FindByDisplayName(name);
            // The host has switched to identities, so the part is looked up by its display name
            // and passed on by its own.
            EXPECT_TRUE(vrkSetSelection(host, part->GetName().toStdWString().c_str()));
            EXPECT_EQ(GetSelected(0), QStringList(name));
        }
        // Only the second of the two selections pushes a part out, so one call is expected in each
        // round. The count goes back to 0 for the next.
        EXPECT_EQ(std::exchange(heard, 0), 1);
    }
    EXPECT_TRUE(waitFor([&] { return prompts.texts.size() == 2; }));
    vrkRegisterCallback(GetHost(0), VRK_REMOVED_FROM_SELECTION, nullptr, nullptr);
}

TEST_F(QtHostTest, a_player_may_go_while_the_host_waits_for_its_document) {
    ASSERT_TRUE(vrkCreateGUI(GetHost(0), WAITING));
    // Comes up while vrkSetFileName handles events and waits for the document. The call has to
    // notice that its player has gone and return false.
    QTimer::singleShot(0, &m_window, [&] { EXPECT_TRUE(vrkDeleteGUI(GetHost(0))); });
    EXPECT_FALSE(vrkSetFileName(GetHost(0), m_user.path("motor.vrk").toStdWString().c_str()));
}

TEST_F(QtHostTest, a_waiting_host_learns_whether_a_file_was_read) {
    Open(0);
    m_user.write("damaged.vrk", "PK");
    m_user.write("tour.vrkView", R"(<ViewsVRK Version="6.9"><Server Type="CLitList">)"
                                 R"(<CLitView Ident="new" Name="New"/></Server></ViewsVRK>)");
    const ScriptedPrompts prompts;
    const struct {
        const char* name;
        bool isRead;
        const char* shown;
    } cases[] = {{"tour.vrkView", true, "motor.vrk"},
                 {"missing.vrkView", false, "motor.vrk"},
                 {"damaged.vrk", false, ""},
                 {"motor.vrk", true, "motor.vrk"}};
    for (const auto& [name, isRead, shown] : cases) {
        const std::wstring path = m_user.path(name).toStdWString();
        EXPECT_EQ(vrkSetFileName(GetHost(0), path.c_str()), isRead) << name;
        EXPECT_EQ(QFileInfo(GetFrame(0)->GetDocumentPath()).fileName(), shown) << name;
    }
}

TEST_F(QtHostTest, a_player_may_go_before_it_notices_a_press) {
    Open(0);
    const QPointer<QWidget> frame = GetFrame(0);
    // Handles what is pending, so that the press sent next is the only input still waiting.
    runEvents();
    QProcess::execute("xdotool", toCommands(m_window, {"at 300,300", "mousedown 1"}));
    {
        // While the frame is held, deleting the player can't destroy it, so the press reaches a
        // frame that is already on its way out. It may go when the hold ends.
        const platform::WindowHold atWork(frame);
        EXPECT_TRUE(vrkDeleteGUI(GetHost(0)));
        runEvents();
    }
    EXPECT_TRUE(waitFor([&] { return !frame; }));
    // Whenever a window is hidden, the toolkit looks at the pressed one.
    QDialog dialog(&m_window);
    EXPECT_TRUE(showActive(dialog));
    dialog.hide();
    // The button is pressed on the real display and would stay down for the tests that follow.
    QProcess::execute("xdotool", {"mouseup", "1"});
}

TEST_F(QtHostTest, panes_that_float_go_and_come_with_their_player) {
    Open(0);
    ASSERT_TRUE(GetFrame(0)->GetCommands().Run(COMMAND_ASSEMBLY_TREE));
    auto* const pane = GetFrame(0)->findChild<QDockWidget*>();
    ASSERT_TRUE(pane);
    pane->setFloating(true);
    pane->show();
    // A window with this attribute counts as visible to Qt without being on the screen, so
    // isVisible alone isn't enough.
    const auto isOnScreen = [pane] {
        return pane->isVisible() && !pane->testAttribute(Qt::WA_DontShowOnScreen);
    };
    for (const bool shown : {true, false, true}) {
        m_panes[0]->setVisible(shown);
        EXPECT_EQ(isOnScreen(), shown);
    }
}

TEST_F(QtHostTest, search_returns_with_its_player_but_without_the_keyboard) {
    Open(0);
    ASSERT_TRUE(GetFrame(0)->GetCommands().Run(COMMAND_SEARCH_ACTORS));
    auto* const search = GetFrame(0)->findChild<QDialog*>();
    // The dialog is activated first and the main window after it, so the host has the keyboard
    // before the pane is hidden.
    ASSERT_TRUE(search && showActive(*search) && showActive(m_window));
    m_panes[0]->hide();
    m_panes[0]->show();
    EXPECT_TRUE(waitFor([search] { return search->windowHandle()->isExposed(); }));
    // Leaves time for a late activation, which would take the keyboard from the host after the
    // dialog has come back.
    runEvents(200);
    EXPECT_TRUE(m_window.isActiveWindow());
}

TEST_F(QtHostTest, players_lie_where_the_host_says) {
    // Before a player is made, these calls fail and do nothing else. The id 1 below stands for no
    // widget of this program.
    EXPECT_FALSE(vrkSetUseGUID(GetHost(0), true));
    EXPECT_FALSE(vrkMoveWindow(GetHost(0), 0, 0, 10, 10));
    EXPECT_FALSE(vrkSetFileName(GetHost(0), L"x.vrk"));
    EXPECT_FALSE(vrkSetSelection(GetHost(0), L"x"));
    EXPECT_FALSE(vrkRefreshScene(GetHost(0), 0));
    EXPECT_FALSE(vrkCreateGUI(1, nullptr));

    // The numbers are left, top, right and bottom, so the size is 110 - 10 = 100 by 220 - 20 =
    // 200.
    ASSERT_TRUE(vrkCreateGUIRect(GetHost(0), 10, 20, 110, 220, L"<Settings/>"));
    EXPECT_EQ(GetFrame(0)->geometry(), QRect(10, 20, 100, 200));
    // A second call for the same pane succeeds but leaves the player and its place as they are.
    EXPECT_TRUE(vrkCreateGUIRect(GetHost(0), 0, 0, 300, 300, nullptr));
    EXPECT_EQ(GetFrame(0)->geometry(), QRect(10, 20, 100, 200));
    EXPECT_TRUE(vrkMoveWindow(GetHost(0), 5, 6, 305, 406));
    EXPECT_EQ(GetFrame(0)->geometry(), QRect(5, 6, 300, 400));
    // Takes only a size and puts the player back in the corner of its pane, away from 5, 6.
    EXPECT_TRUE(vrkResize(GetHost(0), 200, 100));
    EXPECT_EQ(GetFrame(0)->geometry(), QRect(0, 0, 200, 100));
    GetFrame(0)->ToggleFullScreen();
    EXPECT_EQ(GetFrame(0)->geometry(), QRect(0, 0, 200, 100));
    // There is no viewport before the first document.
    EXPECT_FALSE(vrkRefreshScene(GetHost(0), 5));
    EXPECT_TRUE(vrkSetUseGUID(GetHost(0), true));

    // An empty rectangle gives the default size of 800 by 600.
    ASSERT_TRUE(vrkCreateGUIRect(GetHost(1), 0, 0, 0, 0, nullptr));
    EXPECT_EQ(GetFrame(1)->geometry(), QRect(0, 0, 800, 600));
}

TEST_F(QtHostTest, objects_are_selected_by_name_or_identity) {
    Open(0);
    CLitModifiable* const fan =
        GetFrame(0)->GetVornic()->GetObjGlobalServer()->FindByDisplayName("Fan cover");
    ASSERT_TRUE(fan);
    // These characters have a meaning in XML. A plain name that contains them has to be found as
    // it stands and not be read as markup.
    fan->SetDisplayName("A<\"b&");
    const std::wstring identity = fan->GetName().toStdWString();
    EXPECT_TRUE(vrkSetSelection(GetHost(0), L"A<\"b&"));
    EXPECT_EQ(GetSelected(0), QStringList("A<\"b&"));
    // The same function also takes a selection written as XML, and here the name in it is a
    // display name because identities aren't in use yet.
    EXPECT_TRUE(vrkSetSelection(GetHost(0),
                                L"<CLitSelection Name=\"\"><CLitModifiable Name=\"Fan\"/>"
                                L"</CLitSelection>"));
    EXPECT_EQ(GetSelected(0), QStringList("Fan"));
    EXPECT_TRUE(vrkSetUseGUID(GetHost(0), true));
    EXPECT_TRUE(vrkSetSelection(GetHost(0), identity.c_str()));
    EXPECT_EQ(GetSelected(0), QStringList("A<\"b&"));
    EXPECT_TRUE(vrkSetSelection(GetHost(0), nullptr));
    EXPECT_EQ(GetSelected(0), QStringList());

    // Null closes the document, and an empty one takes its place, so the scene can still be asked
    // for its children.
    EXPECT_TRUE(vrkSetFileName(GetHost(0), nullptr));
    EXPECT_EQ(GetFrame(0)->GetVornic()->GetSceneManager()->GetAssyRoot()->GetChildCount(), 0);
    // What is left is the background, not a black hole.
    EXPECT_TRUE(waitFor([&] {
        // Reads a single pixel halfway across the pane, which is 530 wide. Lightness goes up to
        // 255, so black would fail.
        const QPixmap point = m_window.screen()->grabWindow(GetHost(0), 265, 400, 1, 1);
        return point.toImage().pixelColor(0, 0).lightness() > 50;
    }));
}

TEST_F(QtHostTest, a_key_of_the_host_selects_the_part_that_it_names) {
    Open(0);
    auto* const select = new QAction(&m_window);
    select->setShortcut(QKeySequence("Alt+P"));
    // The selection is changed from inside the host's own key handling, while the keyboard is in
    // the host's field and not in the player.
    QObject::connect(select, &QAction::triggered,
                     [this] { EXPECT_TRUE(vrkSetSelection(GetHost(0), L"Fan cover")); });
    m_window.addAction(select);
    ASSERT_TRUE(sendInput(*m_field, {"at 20,10", "click 1", "key alt+p"}));
    EXPECT_TRUE(waitFor([&] { return !GetSelected(0).isEmpty(); }));
    EXPECT_EQ(GetSelected(0), QStringList("Fan cover"));
}

TEST_F(QtHostTest, what_is_selected_belongs_to_the_document_that_was_named_before) {
    // These settings don't ask for waiting, so vrkSetFileName may return before the document is
    // there.
    ASSERT_TRUE(vrkCreateGUI(GetHost(0), L"<Settings/>"));
    for (const wchar_t* const name : {L"Fan", L"Fan cover"}) {
        EXPECT_TRUE(vrkSetFileName(GetHost(0), m_user.path("motor.vrk").toStdWString().c_str()));
        // Called while the document may still be on its way. In the second round the former one
        // has a part of the same name, but the selection has to be found in the new one.
        EXPECT_TRUE(vrkSetSelection(GetHost(0), name));
        EXPECT_TRUE(waitFor([&] { return !GetFrame(0)->IsDocumentAwaited(); }));
        EXPECT_EQ(GetSelected(0), QStringList(QString::fromWCharArray(name)));
    }
}
