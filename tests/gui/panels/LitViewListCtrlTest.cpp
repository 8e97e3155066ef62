/*
 * Checks that a list of views offers a drop on the canvas of the window it is docked in and
 * refuses the canvas of another window. Each window gets a canvas of its own, and the centre of
 * each is then put to the list in global coordinates.
 */
#include "gui/panels/LitViewListCtrl.h"

#include "gui/controls/frame/LitFrameWnd.h"
#include "gui/controls/frame/LitViewportContainer.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/support/RealInput.h"

#include <gtest/gtest.h>

#include <QDockWidget>

namespace {

class Canvas : public QWidget, public CLitViewportContainer {
public:
    QPoint ScreenToPixel(const QPoint& point) const override { return mapFromGlobal(point); }
};

class DraggedViews : public CLitViewListCtrl {
public:
    using CLitViewListCtrl::CanDropOutside;
};

} // namespace

TEST(LitViewListCtrlTest, views_are_dropped_on_the_3d_view_of_their_own_window) {
    const LitRef<CLitVornic> core = MakeDocument();
    // The dock widget becomes its parent through setWidget, so nothing here deletes it.
    auto* const views = new DraggedViews;
    CLitFrameWnd own, other;
    const auto fill = [](CLitFrameWnd& frame, int x) {
        auto* const canvas = new Canvas;
        frame.setCentralWidget(canvas);
        // The windows start at x 50 and 500 and are 300 wide, so they don't overlap and a global
        // point belongs to one canvas.
        frame.setGeometry(x, 50, 300, 200);
        EXPECT_TRUE(showActive(frame));
        return canvas;
    };
    const QWidget* const ownCanvas = fill(own, 50);
    const QWidget* const otherCanvas = fill(other, 500);
    auto* const pane = new QDockWidget;
    pane->setWidget(views);
    own.addDockWidget(Qt::LeftDockWidgetArea, pane);
    runEvents();
    views->SetVornic(core.get());
    const auto takes = [&](const QWidget* canvas) {
        return views->CanDropOutside(canvas->mapToGlobal(canvas->rect().center()));
    };
    EXPECT_TRUE(takes(ownCanvas));
    EXPECT_FALSE(takes(otherCanvas));
    // Detaches the list while the document and both windows still exist.
    views->SetVornic(nullptr);
}
