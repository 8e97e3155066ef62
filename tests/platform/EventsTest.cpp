/*
 * Runs timers, posted messages and pending input against a live Qt event loop, with real windows
 * as the receivers. The window of the input fixture writes what reaches it into one string list,
 * and the tests compare that list as text. Input is first made to wait by polling inputWaiting or
 * actionWaiting, which must leave clicks and keys undelivered, and is then let through by
 * runEvents or waitFor. Several tests queue a call first, so that it runs in the middle of such a
 * poll and shows what may happen there.
 */
#include "platform/Input.h"
#include "platform/Messages.h"
#include "platform/Timers.h"
#include "tests/support/RealInput.h"

#include <gtest/gtest.h>

#include <QAction>
#include <QApplication>
#include <QDialog>
#include <QDrag>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QMainWindow>
#include <QMimeData>
#include <QMouseEvent>
#include <QtGui/qtestsupport_gui.h>
#include <QTimer>
#include <QWindow>

using namespace platform;

namespace {

TEST(TimersTest, TickByNumberUntilStopped) {
    std::map<int, int> ticks;
    // The callback captures the object that is still being constructed, which works because it
    // first runs from the event loop. On its second tick 11001 stops itself from inside its own
    // callback.
    Timers timers([&](int number) {
        if (++ticks[number] == 2 && number == 11001) timers.stop(number);
    });
    timers.start(11001, 5);
    timers.start(11000, 100000);
    // Starting a running number again replaces its interval. With the first 100000 still in force,
    // the wait below would not see three ticks.
    timers.start(11000, 5);
    waitFor([&] { return ticks[11001] == 2 && ticks[11000] > 2; });
    // Gives 11001 the chance to tick a third time if stopping had not worked.
    runEvents(20);
    EXPECT_EQ(ticks[11001], 2);
    EXPECT_GT(ticks[11000], 2);
    EXPECT_FALSE(timers.isRunning(11001));
    EXPECT_FALSE(timers.stop(11001));
}

TEST(MessagesTest, ArriveLaterInTheirOrder) {
    std::vector<int> received;
    // Held by pointer so that the test can destroy it while a message is still pending.
    auto messages = std::make_unique<Messages>([&](const Message& message) {
        received.push_back(message.number + int(message.first) + int(message.second));
    });
    messages->post(10, 1, 2);
    messages->post(20);
    EXPECT_TRUE(received.empty());
    runEvents(1);
    // The sums show that the values arrive with their number: 10 + 1 + 2 = 13, while 20 alone
    // stays 20, so values left out count as zero.
    EXPECT_EQ(received, (std::vector{13, 20}));
    messages->post(30);
    // Message 30 is dropped with its owner, so the count stays at the two received before.
    messages.reset();
    runEvents(1);
    EXPECT_EQ(received.size(), 2u);
}

class InputTest : public ::testing::Test {
protected:
    struct Window : QMainWindow {
        explicit Window(QStringList& log) : log(log) {}
        void mousePressEvent(QMouseEvent* event) override {
            // Widget coordinates go into the log, while the place on the screen is kept apart,
            // because a late event could have one right and the other wrong.
            log += QString("press %1,%2").arg(event->position().x()).arg(event->position().y());
            pressedOnScreen += event->globalPosition().toPoint();
        }
        void mouseMoveEvent(QMouseEvent* event) override {
            log += QString("move %1").arg(event->position().x());
        }
        void mouseReleaseEvent(QMouseEvent*) override { log += "release"; }
        void mouseDoubleClickEvent(QMouseEvent*) override { log += "double"; }
        // Qt sends the moves and the drop only to a widget that has accepted the entry.
        void dragEnterEvent(QDragEnterEvent* event) override { event->accept(); }
        void dragMoveEvent(QDragMoveEvent*) override { log += "drag"; }
        void dropEvent(QDropEvent*) override { log += "drop"; }
        void keyPressEvent(QKeyEvent* event) override {
            // Modifier keys carry no text, so the Control of ctrl+z leaves no entry.
            if (!event->text().isEmpty()) log += "key " + event->text();
        }
        QStringList& log;
        QList<QPoint> pressedOnScreen;
    };

    InputTest() {
        auto* undo = new QAction(&window);
        undo->setShortcut(Qt::CTRL | Qt::Key_Z);
        QObject::connect(undo, &QAction::triggered, [this] { log += "undo"; });
        window.addAction(undo);
        window.resize(200, 100);
        EXPECT_TRUE(showActive(window));
        window.setFocus();
        // Showing and focusing the window may already have logged something, and the tests compare
        // the whole list.
        log.clear();
    }

    void input(const QStringList& actions) { ASSERT_TRUE(sendInput(window, actions)); }
    // Sent input takes a while to arrive, so this asks again for up to two seconds before it
    // answers no.
    static bool isInputWaitingSoon() {
        QElapsedTimer timer;
        for (timer.start(); timer.elapsed() < 2000;)
            if (inputWaiting()) return true;
        return false;
    }

    /// As work that doesn't stop for the user.
    static void holdBackFor(int milliseconds) {
        QElapsedTimer timer;
        for (timer.start(); timer.elapsed() < milliseconds;)
            actionWaiting();
    }
    /// True when Escape closes it.
    bool showDialog() {
        QDialog dialog(&window);
        QTimer::singleShot(10000, &dialog, &QDialog::accept);
        QTimer escape;
        // The timer repeats, so an Escape that comes before the dialog can take it is followed by
        // another 200 ms later. If none gets through, the accept after ten seconds ends the dialog
        // and the result is false.
        escape.callOnTimeout([&] { input({"key Escape"}); });
        escape.start(200);
        return dialog.exec() == QDialog::Rejected;
    }

    // Must stay declared before the window, which is constructed with a reference to it.
    QStringList log;
    Window window{log};
};

TEST_F(InputTest, WaitsUntilTheLoopRunsAgainAndKeepsItsOrder) {
    EXPECT_FALSE(inputWaiting());

    int ticks = 0;
    QTimer timer;
    timer.callOnTimeout([&] { ++ticks; });
    // An interval of zero is due at once, so a count that stays at zero proves that asking for
    // input runs no timers.
    timer.start(0);
    input({"at 10,20", "mousedown 1"});
    EXPECT_TRUE(isInputWaitingSoon());
    input({"key ctrl+z", "key a"});
    EXPECT_TRUE(inputWaiting());
    input({"at 40,20", "mouseup 1"});
    EXPECT_EQ(log.join(' ').toStdString(), "");
    EXPECT_EQ(ticks, 0);

    runEvents();
    // The first move is missing because Qt reports moves without a pressed button only to widgets
    // that track the mouse.
    EXPECT_EQ(log.join("; ").toStdString(), "press 10,20; undo; key a; move 40; release");
    EXPECT_GT(ticks, 0);
    EXPECT_FALSE(inputWaiting());
}

TEST_F(InputTest, AHandlerMayRunTheLoopForTheRest) {
    QAction dialog(&window);
    dialog.setShortcut(Qt::Key_F5);
    window.addAction(&dialog);
    QObject::connect(&dialog, &QAction::triggered, [this] {
        log += isInputWaitingSoon() ? "more waits" : "nothing waits";
        // The loop runs nested inside the handler, so "key b" must be logged before "end".
        waitFor([this] { return log.endsWith("key b"); });
        log += "end";
    });
    input({"key F5", "key b"});
    EXPECT_TRUE(isInputWaitingSoon());
    waitFor([this] { return log.endsWith("end"); });
    EXPECT_EQ(log.join("; ").toStdString(), "more waits; key b; end");
}

TEST_F(InputTest, ClicksKeepTheirPlacesAndComeWithoutPicturesBetween) {
    input({"at 10,20", "click 1", "at 90,60", "click 1", "at 150,30", "sleep 0.3"});
    // Takes in all the input, with the pointer already at 150,30, before any of it is handled. The
    // clicks must still report 10,20 and 90,60.
    holdBackFor(50);
    QTimer picture;
    picture.callOnTimeout([this] { log += "picture"; });
    picture.start(0);
    waitFor([this] { return log.contains("picture"); });
    // The timer is always due, yet its first entry may come only after both clicks. Later pictures
    // are cut off, since their number varies.
    EXPECT_EQ(log.mid(0, 5).join("; ").toStdString(),
              "press 10,20; release; press 90,60; release; picture");
    EXPECT_EQ(window.pressedOnScreen,
              (QList{window.mapToGlobal(QPoint(10, 20)), window.mapToGlobal(QPoint(90, 60))}));
}

TEST_F(InputTest, TapsInTheMiddleOfWorkAreClicks) {
    struct Touches : QTest::QTouchEventSequence {
        // Without automatic commit, each step goes out exactly where commit is called.
        Touches(QWindow* window, QPointingDevice* screen)
            : QTouchEventSequence(window, screen, false) {}
    };
    const std::unique_ptr<QPointingDevice> screen(QTest::createTouchDevice());
    Touches finger(window.windowHandle(), screen.get());
    // Queued, so that the finger touches down while actionWaiting below is looking for events.
    QMetaObject::invokeMethod(
        &window,
        [&] {
            finger.press(0, {10, 20}).commit(false);
            finger.release(0, {10, 20}).commit(false);
        },
        Qt::QueuedConnection);
    EXPECT_TRUE(actionWaiting());
    EXPECT_EQ(log.join("; ").toStdString(), "");
    runEvents();
    EXPECT_EQ(log.join("; ").toStdString(), "press 10,20; release");
}

TEST_F(InputTest, DoesNotReachAWindowBehindADialog) {
    QAction open(&window);
    open.setShortcut(Qt::Key_F5);
    window.addAction(&open);
    QObject::connect(&open, &QAction::triggered, [this] { log += showDialog() ? "left" : "deaf"; });
    input({"key F5", "key b", "at 10,20", "click 1", "sleep 0.3"});
    // Key and click are taken in before F5 has opened the dialog. They must not reach the window
    // afterwards, so "left" is the sole entry.
    holdBackFor(50);
    waitFor([this] { return log.contains("left") || log.contains("deaf"); });
    EXPECT_EQ(log.join("; ").toStdString(), "left");
}

TEST_F(InputTest, ReachesADialogThatOpensInTheMiddleOfWork) {
    QMetaObject::invokeMethod(
        &window, [this] { log += showDialog() ? "left" : "deaf"; }, Qt::QueuedConnection);
    // The queued call runs in here and opens the dialog, so its Escape has to get through while
    // this call is still on the stack. No further run of the loop is needed before the check.
    inputWaiting();
    EXPECT_EQ(log.join("; ").toStdString(), "left");
}

TEST_F(InputTest, EndsADragInADialogInTheMiddleOfWork) {
    struct Dialog : QDialog {
        using QDialog::QDialog;
        void mouseMoveEvent(QMouseEvent*) override {
            // Has to be arranged before exec, which returns only when the drag is over.
            callLater(this, release);
            auto* const drag = new QDrag(this);
            drag->setMimeData(new QMimeData);
            drag->exec();
            isOver = true;
        }
        std::function<void()> release;
        bool isOver = false;
    };
    Dialog dialog(&window);
    dialog.setModal(true);
    dialog.resize(200, 100);
    ASSERT_TRUE(showActive(dialog));
    bool isStuck = false;
    dialog.release = [&] {
        ASSERT_TRUE(sendInput(dialog, {"mouseup 1"}));
        EXPECT_TRUE(isInputWaitingSoon());
        // Ends a drag that missed its release, so that the test fails instead of hanging.
        QTimer::singleShot(5000, &dialog, [&] {
            isStuck = !dialog.isOver;
            QDrag::cancel();
        });
    };
    ASSERT_TRUE(sendInput(dialog, {"at 50,50", "mousedown 1", "at 90,50"}));
    EXPECT_TRUE(waitFor([&] { return dialog.isOver; }));
    EXPECT_FALSE(isStuck);
}

TEST_F(InputTest, WorkStopsForWhatIsDraggedFromAnotherProgram) {
    window.setAcceptDrops(true);
    const QMimeData files;
    // The event type is passed as an empty tag object, since a template argument can't be named
    // when calling a lambda. Qt deletes the posted event.
    const auto isWaiting = [&]<class Event>(std::type_identity<Event>) {
        QCoreApplication::postEvent(
            window.windowHandle(),
            new Event({10, 20}, Qt::CopyAction, &files, Qt::LeftButton, Qt::NoModifier));
        return actionWaiting();
    };
    isWaiting(std::type_identity<QDragEnterEvent>());
    EXPECT_TRUE(isWaiting(std::type_identity<QDragMoveEvent>()));
    // The move has been delivered already, before the loop runs again.
    EXPECT_EQ(log.join("; ").toStdString(), "drag") << "the other program waits for the answer";
    runEvents();
    EXPECT_FALSE(actionWaiting());
    EXPECT_TRUE(isWaiting(std::type_identity<QDropEvent>()));
    runEvents();
    EXPECT_EQ(log.join("; ").toStdString(), "drag; drop");
}

TEST_F(InputTest, LaterCallsWaitForTheEndOfWork) {
    callLater(&window, [this] { log += "called"; });
    // Polling processes events, but must not run the call that was put off.
    holdBackFor(20);
    EXPECT_TRUE(log.isEmpty());
    EXPECT_TRUE(waitFor([this] { return log.contains("called"); }));
}

TEST_F(InputTest, ThatWaitsFindsAPaneRefreshed) {
    input({"at 10,20"});
    runEvents();
    for (const char* const action : {"click 1", "key a"}) {
        log.clear();
        input({action});
        EXPECT_TRUE(isInputWaitingSoon());
        // Requested after the input had arrived, yet it has to run first, so "refresh" must stand
        // at position 0.
        refreshLater(&window, [this] { log += "refresh"; });
        EXPECT_TRUE(waitFor([this] { return log.size() > 1; }));
        EXPECT_EQ(log.join("; ").toStdString().find("refresh"), 0U) << action;
    }
}

TEST_F(InputTest, TheProgramClosesItsWindowBehindADialogInTheMiddleOfWork) {
    QDialog dialog(&window);
    dialog.setModal(true);
    ASSERT_TRUE(showActive(dialog));
    QMetaObject::invokeMethod(
        &window, [this] { window.close(); }, Qt::QueuedConnection);
    // The close runs in the middle of this poll. It comes from the program, so the modal dialog
    // must not hold it back as it would a click.
    inputWaiting();
    EXPECT_TRUE(waitFor([this] { return window.isHidden(); }));
}

TEST_F(InputTest, CanBeDiscarded) {
    input({"at 10,20", "click 1", "key c"});
    EXPECT_TRUE(isInputWaitingSoon());
    QElapsedTimer timer;
    for (timer.start(); timer.elapsed() < 300;) // until the last of it has come
        discardWaitingInput();
    EXPECT_FALSE(inputWaiting());
    runEvents();
    EXPECT_EQ(log.join("; ").toStdString(), "");
}

} // namespace
