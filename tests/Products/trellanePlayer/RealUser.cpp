/*
 * Plays a person's mouse and keyboard by sending commands from a second thread while the thread of
 * the windows keeps handling events. Run starts that thread and turns the event loop until the
 * callback is over. What the callback wants to know of widgets goes through RunThere, which queues
 * a function to the window thread and blocks until it has run. Clicks and drags pass through
 * Press, which remembers the last place and time so that separate presses stay separate.
 */
#include "tests/Products/trellanePlayer/RealUser.h"

#include "platform/Prompts.h"
#include "platform/Timers.h"
#include "tests/support/RealInput.h"

#include <QApplication>
#include <QMainWindow>
#include <QMenu>
#include <QMenuBar>
#include <QPixmap>
#include <QProcess>
#include <QScreen>
#include <QSemaphore>
#include <QStyleHints>
#include <QThread>
#include <QWindow>

#include <atomic>
#include <memory>
#include <thread>

namespace {

/// As people read it: without the mark of its key and without its shortcut.
QString GetCaption(const QAction& action) {
    return action.text().section(u'\t', 0, 0).remove(u'&');
}

// Null when no visible entry has the caption. Disabled entries are returned too, so the caller has
// to check for that.
QAction* FindAction(const QWidget& menu, const QString& caption) {
    for (QAction* const action : menu.actions())
        if (action->isVisible() && GetCaption(*action) == caption) return action;
    return nullptr;
}

// Qt counts in device-independent pixels, the X server in real ones: with a ratio of 2, (100, 50)
// becomes (200, 100).
QPoint ToScreen(const QWidget& widget, QPoint place) {
    return widget.mapToGlobal(place) * widget.devicePixelRatio();
}

QString Move(QPoint place) {
    return QStringLiteral("mousemove %1 %2").arg(place.x()).arg(place.y());
}

// One window a call, the topmost first: a menu open over a dialog goes now, the dialog at the next
// call.
void CloseWindow() {
    QWidget* window = QApplication::activePopupWidget();
    if (!window) window = QApplication::activeModalWidget();
    if (!window) window = QApplication::activeWindow();
    if (window) window->close();
}

} // namespace

void RealUser::Run(const std::function<void(RealUser&)>& act) {
    // Else the program ends with its first window.
    QApplication::setQuitOnLastWindowClosed(false);
    platform::PromptResponder* const responder = platform::setPromptResponder(nullptr);
    std::atomic<bool> done = false;
    // Shared, since a queued leaveLoop may still run after this function has returned and its
    // locals are gone.
    const auto left = std::make_shared<std::atomic<bool>>(false);
    const int level = QThread::currentThread()->loopLevel();
    const auto leaveLoop = [left, level] {
        // Else the program is only busy, and will notice by itself.
        if (!*left && QThread::currentThread()->loopLevel() > level) CloseWindow();
    };
    std::thread thread([&] {
        RealUser user;
        act(user);
        // Set before the empty event is posted: the loop below sleeps until an event comes and
        // looks at the flag only then.
        done = true;
        // After a failure dialogs may be open and animations play, each with a loop of its own.
        QMetaObject::invokeMethod(
            qApp, [] {}, Qt::QueuedConnection);
        for (int i = 0; !*left; ++i) {
            QThread::msleep(20);
            // First after 50 rounds of 20 ms, so nested loops get about a second to end by
            // themselves before a window is closed, and another second before the next one.
            if (i % 50 == 49) QMetaObject::invokeMethod(qApp, leaveLoop, Qt::QueuedConnection);
        }
    });
    while (!done)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    *left = true;
    thread.join();
    platform::setPromptResponder(responder);
}

// Capturing `look` by reference works because this waits until it has run. The semaphore is
// shared, as release may still be using it when acquire returns. On the window thread itself this
// would block forever.
void RealUser::RunThere(const std::function<void()>& look) {
    // Not in the middle of work: while pictures of markers are made, time and camera are theirs.
    const auto seen = std::make_shared<QSemaphore>();
    const auto lookAndTell = [&look, seen] {
        look();
        seen->release();
    };
    QMetaObject::invokeMethod(
        qApp, [lookAndTell] { platform::callLater(qApp, lookAndTell); }, Qt::QueuedConnection);
    seen->acquire();
}

void RealUser::Do(const QStringList& commands) {
    // One flat list, so that the commands go out together. Splitting at spaces means that no
    // argument can contain one; text with spaces goes through Type.
    QStringList arguments;
    for (const QString& command : commands)
        arguments += command.split(' ');
    sendCommands(arguments);
}

void RealUser::Type(const QString& text) { QProcess::execute("xdotool", {"type", text}); }

bool RealUser::WaitUntil(const std::function<bool()>& condition) {
    for (int i = 0; i < 3000; ++i) {
        if (See(condition)) return true;
        QThread::msleep(20);
    }
    return false;
}

QPoint RealUser::FindPlace(QWidget* widget, QPoint fromCenter) {
    return See([&] { return ToScreen(*widget, widget->rect().center() + fromCenter); });
}

void RealUser::WaitForWindowManager(const QWidget& window) {
    const QString id = QString::number(See([&] { return window.winId(); }));
    // What it does first may call for more.
    for (const QString& name : {QStringLiteral("first"), QStringLiteral("second")}) {
        // The manager answers by publishing the new name as the visible one. A call ends with
        // "second", so "first" is a change again at the next call and no leftover passes for an
        // answer.
        Do({QStringLiteral("set_window --icon-name %1 %2").arg(name, id)});
        const auto isRead = [&] {
            QProcess look;
            look.start("xprop", {"-id", id, "_NET_WM_VISIBLE_ICON_NAME"});
            look.waitForFinished();
            return look.readAllStandardOutput().contains(name.toUtf8());
        };
        for (int i = 0; i < 3000 && !isRead(); ++i)
            QThread::msleep(5);
    }
}

// A quick test would make a double-click of two clicks, or of a click and a drag.
void RealUser::Press(QPoint place, const QStringList& commands) {
    constexpr int NEAR = 10;
    const int pause = QGuiApplication::styleHints()->mouseDoubleClickInterval();
    // The sum of both distances: 4 and 5 pixels away is near, 6 and 5 is not. Farther presses need
    // no pause.
    const bool isNear = (place - m_pressed).manhattanLength() < NEAR;
    while (isNear && m_sincePress.isValid() && !m_sincePress.hasExpired(pause))
        QThread::msleep(10);
    Do(QStringList{Move(place), "sleep 0.05"} + commands);
    m_pressed = place;
    m_sincePress.start();
}

void RealUser::Click(QPoint place, int button) {
    Press(place, {QStringLiteral("click %1").arg(button)});
}

void RealUser::DoubleClick(QPoint place) { Press(place, {"click --repeat 2 --delay 60 1"}); }

void RealUser::Drag(QPoint from, QPoint to, int button, const QString& keys) {
    QStringList commands;
    if (!keys.isEmpty()) commands << "keydown " + keys;
    commands << QStringLiteral("mousedown %1").arg(button);
    constexpr int STEPS = 10;
    // Multiplied before it is divided, so the tenth step lands exactly on `to`. From (100, 100) to
    // (200, 150) the first is (110, 105).
    for (int i = 1; i <= STEPS; ++i)
        commands << Move(from + (to - from) * i / STEPS) << "sleep 0.02";
    commands << "sleep 0.3" << QStringLiteral("mouseup %1").arg(button);
    if (!keys.isEmpty()) commands << "keyup " + keys;
    Press(from, commands);
}

// Each caption is sought in the open popup, else in the menu bar, so the next one is polled for
// until its menu has appeared. The last caption has to be an entry that closes the menus, or the
// final wait fails.
bool RealUser::Choose(const QStringList& captions) {
    for (const QString& caption : captions) {
        QPoint place;
        const bool found = WaitUntil([&] {
            QWidget* menu = QApplication::activePopupWidget();
            if (!menu)
                for (QWidget* const window : QApplication::topLevelWidgets())
                    if (const auto* const frame = qobject_cast<QMainWindow*>(window);
                        frame && frame->isVisible())
                        menu = frame->menuBar();
            // A click on a menu that isn't on the screen yet goes to the window below.
            if (!menu || !menu->window()->windowHandle()->isExposed()) return false;
            const QAction* const action = FindAction(*menu, caption);
            if (!action || !action->isEnabled()) return false;
            const auto* const bar = qobject_cast<QMenuBar*>(menu);
            const QRect area =
                bar ? bar->actionGeometry(const_cast<QAction*>(action))
                    : qobject_cast<QMenu*>(menu)->actionGeometry(const_cast<QAction*>(action));
            place = ToScreen(*menu, area.center());
            return true;
        });
        if (!found) return false;
        Click(place);
    }
    return WaitUntil([] { return !QApplication::activePopupWidget(); });
}

void RealUser::TakePicture(const QString& name) {
    const QString folder = qEnvironmentVariable("LIT_PICTURES");
    if (folder.isEmpty()) return;
    QThread::msleep(700);
    // Numbered in the order taken, with two digits, such as "01-start.png", so that sorting by
    // name keeps the order.
    const QString path =
        QStringLiteral("%1/%2-%3.png").arg(folder).arg(++m_nPictures, 2, 10, QChar('0')).arg(name);
    See([&] { QGuiApplication::primaryScreen()->grabWindow(0).save(path); });
}
