/*
 * Opens a dialog and a message box on top of it, closes both without running the event loop in
 * between, and expects the window below to become active again, four times in a row.
 */
#include "platform/KeyboardOwner.h"
#include "tests/support/RealInput.h"

#include <QMessageBox>

#include <gtest/gtest.h>

TEST(KeyboardOwnerTest, two_dialogs_that_close_at_once_leave_the_keyboard_to_the_window_below) {
    platform::returnKeyboard();
    QWidget window;
    ASSERT_TRUE(showActive(window));
    for (int round = 0; round < 4; ++round) {
        QDialog dialog(&window);
        QMessageBox question(&dialog);
        for (QDialog* const opened : {&dialog, static_cast<QDialog*>(&question)}) {
            opened->open();
            ASSERT_TRUE(waitFor([&] { return opened->isActiveWindow(); }));
        }
        question.accept();
        dialog.accept();
        ASSERT_TRUE(waitFor([&] { return window.isActiveWindow(); }));
    }
}
