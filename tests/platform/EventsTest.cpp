#include "platform/Input.h"
#include "platform/Messages.h"
#include "platform/Timers.h"

#include <gtest/gtest.h>

#include <QAction>
#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QMainWindow>
#include <QMouseEvent>
#include <QProcess>
#include <QTimer>
#include <QWindow>

using namespace platform;

namespace {

void runEvents(int milliseconds = 50) {
    QElapsedTimer timer;
    for (timer.start(); timer.elapsed() < milliseconds;)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 5);
}

TEST(TimersTest, TickByNumberUntilStopped) {
    std::map<int, int> ticks;
    Timers timers([&](int number) {
        if (++ticks[number] == 2 && number == 11001) timers.stop(number);
    });
    timers.start(11001, 5);
    timers.start(11000, 100000);
    timers.start(11000, 5);
    runEvents();
    EXPECT_EQ(ticks[11001], 2);
    EXPECT_GT(ticks[11000], 2);
    EXPECT_FALSE(timers.isRunning(11001));
    EXPECT_FALSE(timers.stop(11001));
}

TEST(MessagesTest, ArriveLaterInTheirOrder) {
    std::vector<int> received;
    auto messages = std::make_unique<Messages>([&](const Message& message) {
        received.push_back(message.number + int(message.first) + int(message.second));
    });
    messages->post(10, 1, 2);
    messages->post(20);
    EXPECT_TRUE(received.empty());
    runEvents(1);
    EXPECT_EQ(received, (std::vector{13, 20}));
    messages->post(30);
    messages.reset();
    runEvents(1);
    EXPECT_EQ(received.size(), 2u);
}

class InputTest : public ::testing::Test {
protected:
    struct Window : QMainWindow {
        explicit Window(QStringList& log) : log(log) {}
        void mousePressEvent(QMouseEvent* event) override {
            log += QString("press %1,%2").arg(event->position().x()).arg(event->position().y());
        }
        void mouseMoveEvent(QMouseEvent* event) override {
            log += QString("move %1").arg(event->position().x());
        }
        void mouseReleaseEvent(QMouseEvent*) override { log += "release"; }
        void mouseDoubleClickEvent(QMouseEvent*) override { log += "double"; }
        void keyPressEvent(QKeyEvent* event) override {
            if (!event->text().isEmpty()) log += "key " + event->text();
        }
        QStringList& log;
    };

    InputTest() {
        auto* undo = new QAction(&window);
        undo->setShortcut(Qt::CTRL | Qt::Key_Z);
        QObject::connect(undo, &QAction::triggered, [this] { log += "undo"; });
        window.addAction(undo);
        window.resize(200, 100);
        window.show();
        window.activateWindow();
        QElapsedTimer timer;
        for (timer.start(); !window.isActiveWindow() && timer.elapsed() < 2000;)
            runEvents(10);
        window.setFocus();
        runEvents(20);
        log.clear();
    }

    /// Real input, sent through the X server: "at 10" is a place in the window.
    void input(const QStringList& actions) {
        QStringList arguments;
        for (const QString& action : actions) {
            if (action.startsWith("at ")) {
                const QPoint at = window.mapToGlobal(QPoint(action.mid(3).toInt(), 20));
                arguments += {"mousemove", QString::number(at.x()), QString::number(at.y())};
            } else {
                arguments += action.split(' ');
            }
        }
        ASSERT_EQ(QProcess::execute("xdotool", arguments), 0);
    }
    static bool isInputWaitingSoon() {
        QElapsedTimer timer;
        for (timer.start(); timer.elapsed() < 2000;)
            if (inputWaiting()) return true;
        return false;
    }

    QStringList log;
    Window window{log};
};

TEST_F(InputTest, WaitsUntilTheLoopRunsAgainAndKeepsItsOrder) {
    input({"at 5"});
    runEvents();
    EXPECT_FALSE(inputWaiting());

    int ticks = 0;
    QTimer timer;
    timer.callOnTimeout([&] { ++ticks; });
    timer.start(0);
    input({"at 10", "mousedown 1"});
    EXPECT_TRUE(isInputWaitingSoon());
    input({"key ctrl+z", "key a"});
    EXPECT_TRUE(inputWaiting());
    input({"at 40", "mouseup 1"});
    EXPECT_EQ(log.join(' ').toStdString(), "");
    EXPECT_EQ(ticks, 0);

    runEvents();
    EXPECT_EQ(log.join("; ").toStdString(), "press 10,20; undo; key a; move 40; release");
    EXPECT_GT(ticks, 0);
    EXPECT_FALSE(inputWaiting());
}

TEST_F(InputTest, AHandlerMayRunTheLoopForTheRest) {
    QAction dialog(&window);
    dialog.setShortcut(Qt::Key_F5);
    window.addAction(&dialog);
    QObject::connect(&dialog, &QAction::triggered, [this] {
        log += inputWaiting() ? "more waits" : "nothing waits";
        runEvents();
        log += "end";
    });
    input({"key F5", "key b"});
    EXPECT_TRUE(isInputWaitingSoon());
    runEvents();
    EXPECT_EQ(log.join("; ").toStdString(), "more waits; key b; end");
}

TEST_F(InputTest, CanBeDiscarded) {
    input({"at 10", "click 1", "key c"});
    EXPECT_TRUE(isInputWaitingSoon());
    discardWaitingInput();
    EXPECT_FALSE(inputWaiting());
    runEvents();
    EXPECT_EQ(log.join("; ").toStdString(), "");
}

} // namespace
