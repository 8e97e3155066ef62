/*
 * Drives a real CLitFrameWnd with its tool bars, buttons and menus through the events a user's
 * mouse and keys cause, and checks which commands ran. The Frame class registers a few commands
 * whose handlers append to one list and whose states come from two flags, so a test sets the
 * flags, acts, and compares the list. The fixture adds bars and works inside popups, which open
 * and close on their own time. The last test needs no window: it walks the menu and tool bar
 * resources and checks that their commands have texts and icons.
 */
#include "gui/controls/frame/LitFrameWnd.h"
#include "gui/controls/frame/LitCommandIcon.h"
#include "gui/controls/frame/LitMenu.h"
#include "gui/controls/frame/LitToolBar.h"
#include "gui/controls/frame/LitToolButton.h"
#include "platform/Folders.h"
#include "platform/Texts.h"
#include "tests/support/RealInput.h"

#include <QAction>
#include <QApplication>
#include <QDir>
#include <QScreen>
#include <QTimer>

#include <gtest/gtest.h>

namespace {

// Commands of the product, which have texts and icons.
constexpr int PLAY = 53002, SMOOTH = 53534, WIREFRAME = 53535, UNKNOWN = 53541;

// UNKNOWN is left out on purpose, so that one command has an action but no handler. The three
// others share both flags, and m_done keeps the order in which they ran.
class Frame : public CLitFrameWnd {
public:
    Frame() {
        for (const int command : {PLAY, SMOOTH, WIREFRAME})
            AddCommand(
                command, [this, command] { m_done.push_back(command); },
                [this](CLitUICommand& state) {
                    state.Enable(m_bEnabled);
                    state.SetCheck(m_bChecked);
                });
        resize(400, 200);
    }

    std::vector<int> m_done;
    bool m_bEnabled = true;
    bool m_bChecked = false;
};

/// The main menu's render popup stands for any drop-down.
constexpr int RENDER_MENU = 13545, RENDER_BAR = 13520;

class LitFrameWndTest : public testing::Test {
protected:
    // The frame is the bar's parent and owns it, so the returned reference holds as long as
    // m_frame does.
    CLitToolBar& AddBar() {
        auto* const bar = new CLitToolBar(m_frame.GetCommands(), &m_frame);
        bar->LoadToolBar(RENDER_BAR);
        m_frame.addToolBar(bar);
        return *bar;
    }
    // Input goes to a window, so the place inside the widget is mapped to that window first and
    // then written as a command for sendInput.
    static QString At(const QWidget& window, const QWidget& widget, QPoint place) {
        place = widget.mapTo(&window, place);
        return QStringLiteral("at %1,%2").arg(place.x()).arg(place.y());
    }

    /// Does what opens a popup, then `use` with it, and waits until it is closed.
    void UseInPopup(const QStringList& open, const std::function<void(QWidget&)>& use) {
        // Opening a popup may block in its own event loop, so `use` is called from a timer that
        // goes on firing there. The flag makes it run once, though the timer fires every 50 ms.
        bool used = false;
        QTimer timer;
        QObject::connect(&timer, &QTimer::timeout, &m_frame, [&] {
            QWidget* const popup = QApplication::activePopupWidget();
            // The order matters: std::exchange comes last, so the flag is set only when the popup
            // is really on the screen. Asked earlier, it would use up the single call on a popup
            // that can't take input yet.
            if (!popup || !popup->windowHandle()->isExposed() || std::exchange(used, true)) return;
            use(*popup);
        });
        timer.start(50);
        ASSERT_TRUE(sendInput(m_frame, open));
        // The wait needs both halves: no popup is active before it opens either, so its absence
        // alone would end the wait too soon.
        ASSERT_TRUE(waitFor([&] { return used && !QApplication::activePopupWidget(); }));
        runEvents();
    }

    Frame m_frame;
};

} // namespace

TEST_F(LitFrameWndTest, a_command_is_shown_as_its_target_says) {
    QAction& play = *m_frame.GetCommands().GetAction(PLAY);
    QAction& unknown = *m_frame.GetCommands().GetAction(UNKNOWN);
    EXPECT_TRUE(play.isEnabled());
    EXPECT_FALSE(unknown.isEnabled()) << "nobody takes it";
    EXPECT_FALSE(m_frame.GetCommands().Run(UNKNOWN));

    // Without being asked, as soon as the program waits for events again.
    m_frame.m_bEnabled = false;
    m_frame.m_bChecked = true;
    // The loop ends at the first change of the action. quit() only marks it as finished, so the
    // slot that is changing the action still runs to its end before the checks below.
    QEventLoop loop;
    QObject::connect(&play, &QAction::changed, &loop, &QEventLoop::quit);
    loop.exec();
    EXPECT_FALSE(play.isEnabled());
    EXPECT_TRUE(play.isChecked());
    // A disabled command is refused by Run just as an unknown one is, and its handler isn't
    // called.
    EXPECT_FALSE(m_frame.GetCommands().Run(PLAY));
    EXPECT_TRUE(m_frame.m_done.empty());
}

TEST_F(LitFrameWndTest, what_is_chosen_in_a_buttons_menu_takes_its_place) {
    CLitToolBar& bar = AddBar();
    bar.AddDropDownButton(SMOOTH, RENDER_MENU);
    ASSERT_TRUE(showActive(m_frame));
    CLitToolButton& button = *bar.GetButton(SMOOTH);
    // Near the right edge a click opens the menu instead of running the button's own command. The
    // keys then pick WIREFRAME, and the button takes that command over.
    UseInPopup({At(m_frame, button, {button.width() - 4, 10}), "click 1"}, [](QWidget& menu) {
        sendInput(menu, {"key w", "key Return"});
    });
    EXPECT_TRUE(waitFor([&] { return m_frame.m_done == std::vector{WIREFRAME}; }));
    EXPECT_EQ(button.GetCommand(), WIREFRAME);
    // The button now runs WIREFRAME itself, without the menu, so the list holds it twice.
    button.click();
    EXPECT_EQ(m_frame.m_done, (std::vector{WIREFRAME, WIREFRAME}));

    // A disabled one still has its menu.
    m_frame.m_bEnabled = false;
    // Brings the new flag to the actions at once, so that the button is already disabled when the
    // click comes.
    m_frame.GetCommands().UpdateStates();
    UseInPopup({At(m_frame, button, {5, 10}), "click 1"},
               [](QWidget& menu) { sendInput(menu, {"key Escape"}); });
    EXPECT_EQ(m_frame.m_done.size(), 2u);
}

TEST_F(LitFrameWndTest, a_button_that_is_held_down_opens_more) {
    CLitToolBar& bar = AddBar();
    bar.AddFlyoutButton(SMOOTH, RENDER_BAR);
    ASSERT_TRUE(showActive(m_frame));
    CLitToolButton& button = *bar.GetButton(SMOOTH);
    // Press and release go out together, so the button isn't held long enough to open its flyout.
    ASSERT_TRUE(sendInput(m_frame, {At(m_frame, button, {8, 8}), "click 1"}));
    ASSERT_TRUE(waitFor([&] { return !m_frame.m_done.empty(); }));
    EXPECT_EQ(m_frame.m_done, std::vector{SMOOTH}) << "a quick click is a click";

    const QStringList press{At(m_frame, button, {8, 8}), "mousedown 1"};
    ASSERT_TRUE(sendInput(m_frame, press));
    ASSERT_TRUE(waitFor([&] { return button.isDown(); }));
    // Busy until long after the release.
    ASSERT_TRUE(sendInput(m_frame, {"mouseup 1", "sleep 0.4"}));
    ASSERT_TRUE(waitFor([&] { return m_frame.m_done.size() == 2; }));
    // Takes the second SMOOTH away again, so that the list below starts with just one.
    m_frame.m_done.pop_back();

    UseInPopup(press, [](QWidget& flyout) {
        // The mouse button is still down from `press`. Letting it go over a choice is what chooses
        // it, so only a release is sent, at the button whose default action belongs to WIREFRAME.
        for (const QToolButton* const choice : flyout.findChildren<QToolButton*>())
            if (GetCommandOfAction(choice->defaultAction()) == WIREFRAME)
                sendInput(flyout, {At(flyout, *choice, {8, 8}), "mouseup 1"});
    });
    EXPECT_EQ(m_frame.m_done, (std::vector{SMOOTH, WIREFRAME}));
    EXPECT_EQ(button.GetCommand(), WIREFRAME);

    // The place is 20 pixels from the frame's lower right corner, as the frame is 400 by 200. The
    // release closes the flyout and the list keeps its two entries.
    UseInPopup(press, [this](QWidget&) { sendInput(m_frame, {"at 380,180", "mouseup 1"}); });
    EXPECT_EQ(m_frame.m_done.size(), 2u) << "let go elsewhere, nothing is chosen";
}

TEST_F(LitFrameWndTest, filters_leave_no_needless_separators) {
    CLitToolBar& bar = AddBar();
    bar.FilterButtons({SMOOTH, WIREFRAME});
    QString seen;
    // Each visible action becomes one letter, b for a button and - for a separator, so a separator
    // left at either end or between the two would show up in the string.
    for (const QAction* const action : bar.actions())
        if (action->isVisible()) seen += action->isSeparator() ? u'-' : u'b';
    EXPECT_EQ(seen, "bb");

    CLitMenu menu(m_frame.GetCommands());
    // A set without commands lets nothing through, unlike a null pointer, which is no set at all.
    // LoadMenu then reports false and leaves the menu empty.
    const std::set<int> none;
    EXPECT_FALSE(menu.LoadMenu(RENDER_MENU, &none));
    EXPECT_TRUE(menu.isEmpty());
}

TEST_F(LitFrameWndTest, leaving_full_screen_brings_the_window_back) {
    ASSERT_TRUE(showActive(m_frame));
    // Taken only once the window is shown, because the window system may still move or resize it
    // until then.
    const QRect before = m_frame.geometry();
    m_frame.ToggleFullScreen();
    ASSERT_TRUE(waitFor([&] { return m_frame.size() == m_frame.screen()->size(); }));
    m_frame.ToggleFullScreen();
    ASSERT_TRUE(waitFor([&] { return m_frame.geometry() == before; }));
}

// A command without text or picture is a hole in the window.
TEST(MenuResourcesTest, every_command_has_its_texts_and_every_button_its_picture) {
    // A std::function, because the lambda calls itself for the items of submenus and so needs a
    // name to capture.
    const std::function<void(const LitMenuItems&, bool, int)> check = [&](const LitMenuItems& items,
                                                                          bool bar, int resource) {
        for (const LitMenuItem& item : items) {
            // Items with the number 0 are passed over together with whatever is below them.
            if (item.m_nId == 0) continue;
            EXPECT_TRUE(platform::hasText(item.m_nId)) << resource << ", " << item.m_nId;
            EXPECT_TRUE(!bar || !GetCommandIcon(item.m_nId).isNull()) << item.m_nId;
            // Buttons add the keys that the command really has.
            EXPECT_FALSE(platform::textLine(item.m_nId, 1).contains("Ctrl+")) << item.m_nId;
            check(item.m_items, bar, resource);
        }
    };
    int count = 0;
    for (const bool bar : {false, true}) {
        const QDir folder(platform::resourcesFolder() + (bar ? "/toolbars" : "/menus"));
        for (const QString& file : folder.entryList(QDir::Files)) {
            // Only the file's name counts here: what stands before its first dot is the resource
            // number, which the getters then load.
            const int number = file.section(u'.', 0, 0).toInt();
            check(bar ? GetToolBarResource(number) : GetMenuResource(number), bar, number);
            ++count;
        }
    }
    // Without this, a missing or empty folder would let the test pass with nothing checked.
    EXPECT_GT(count, 20);
}
