/*
 * Checks that a mouse button does not stay pressed for Qt when a click beside an open menu closes
 * it and the release follows at once.
 */
#include "platform/HiddenWindows.h"

#include "tests/support/RealInput.h"

#include <gtest/gtest.h>

#include <QGuiApplication>
#include <QMenu>
#include <QWidget>

using namespace platform;

namespace {

/// The button is up again before its press is handled.
struct QuickFinger : QObject {
    bool eventFilter(QObject*, QEvent* event) override {
        // Sent from within the filter, so the release is under way before the menu has closed.
        // Returning false lets the menu handle the press as usual.
        if (event->type() == QEvent::MouseButtonPress) sendCommands({"mouseup", "1"});
        return false;
    }
};

TEST(HiddenWindowsTest, AQuickClickBesideAMenuIsReleased) {
    keepPointerFromHiddenWindows();
    QWidget window;
    window.resize(400, 300);
    ASSERT_TRUE(showActive(window));
    QMenu menu;
    menu.addAction("Red");
    QuickFinger finger;
    menu.installEventFilter(&finger);
    menu.popup(window.mapToGlobal(QPoint(10, 10)));
    ASSERT_TRUE(waitFor([&] { return menu.isVisible(); }));
    ASSERT_TRUE(sendInput(window, {"at 300,200", "mousedown 1"}));
    ASSERT_TRUE(waitFor([&] { return !menu.isVisible(); }));
    EXPECT_TRUE(waitFor([] { return QGuiApplication::mouseButtons() == Qt::NoButton; }));
}

} // namespace
