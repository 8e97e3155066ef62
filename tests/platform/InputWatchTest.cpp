/*
 * Checks that new input can be noticed without being handled. Each round empties the event loop,
 * calls watchInput to mark what counts as new, sends one action and polls sawInput.
 */
#include "platform/InputWatch.h"

#include "tests/support/RealInput.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QWheelEvent>
#include <QWidget>

#include <chrono>
#include <thread>

using namespace platform;

namespace {

// Asks for up to a second, 200 times 5 ms, and sleeps in between instead of running the event
// loop, which would deliver the input.
bool seesInputSoon() {
    for (int i = 0; i < 200; ++i) {
        if (sawInput()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return false;
}

struct Wheeled : QWidget {
    int turns = 0;
    void wheelEvent(QWheelEvent*) override { ++turns; }
};

TEST(InputWatchTest, SeesInputWithoutHandlingIt) {
    Wheeled window;
    window.resize(200, 100);
    ASSERT_TRUE(showActive(window));
    ASSERT_TRUE(sendInput(window, {"at 50,50"}));
    runEvents();
    watchInput();
    EXPECT_FALSE(sawInput()) << "nothing new";
    // During a drag the pointer belongs to the window.
    for (const char* action : {"mousemove_relative 9 9", "click 5", "mousedown 1",
                               "mousemove_relative 9 9", "mouseup 1"}) {
        runEvents();
        watchInput();
        window.turns = 0;
        ASSERT_TRUE(sendInput(window, {action}));
        EXPECT_TRUE(seesInputSoon()) << action;
        // Button 5 turns the wheel, which must have been seen but not delivered.
        EXPECT_EQ(window.turns, 0);
    }
    runEvents();
    watchInput();
    ASSERT_TRUE(sendInput(window, {"mousemove_relative 9 9"}));
    // This question takes in the move, and sawInput must still report it afterwards.
    for (int i = 0; i < 200 && isInputResting({}); ++i) // until it has taken the move
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_TRUE(sawInput()) << "whoever asked something else before";
}

} // namespace
