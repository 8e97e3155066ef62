/*
 * Holds the mouse button in the middle of a drag and checks what Escape, a right click or an early
 * release does then. The fixture opens a sample with the properties and the bill of materials in
 * sight, and the tests send real input through Do. Tables of drags give the widget, the starting
 * point and a function that reads the state, so that sliders, borders and panes go through the
 * same steps. A drag that was taken back must leave neither a changed state nor a step in the
 * history.
 */
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "gui/panels/LitViewListCtrl.h"
#include "gui/panels/trees/LitBOMTreeCtrl.h"
#include "gui/player/LitTimelineDlg.h"
#include "tests/gui/panels/properties/GridUser.h"
#include "tests/Products/trellanePlayer/OpenPlayer.h"

#include <QContextMenuEvent>
#include <QDockWidget>
#include <QHeaderView>
#include <QTimer>

namespace {

class DragsTakenBackTest : public OpenPlayer {
protected:
    void SetUp() override {
        OpenPlayer::SetUp();
        WriteAndOpen("sample.vrk");
        Run(COMMAND_PROPERTIES_PANE);
        GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_BOM, true);
    }
};

TEST_F(DragsTakenBackTest, escape_takes_back_what_is_dragged_beside_the_view) {
    const CLitVornic& core = *GetFrame().GetVornic();
    const auto parts = core.GetSceneManager()->GetActors(LitActorCategory::LIT_ALL);
    // The first star takes the element from the iterator, the second the actor from its pointer.
    // The sample must have this part, as the result isn't compared with the end.
    CLitActor& part = **std::ranges::find(parts, "Fan cover", &CLitActor::GetDisplayName);
    core.GetSelectionManager()->Select(&part);
    // Gives the number as bytes, so that it can be compared in the same way as the saved layouts.
    const auto getOpacity = [&] {
        const auto value = part.GetPropertyById(CLitPropIDServer::Instance().GetID(u"Actor.Alpha"));
        return QByteArray::number(dynamic_cast<CLitPropUChar&>(*value).GetValue());
    };
    const auto getLayout = [&] { return GetFrame().saveState(); };

    auto& grid = FindPane<CLitPropListCtrl>();
    const auto& slider = GridUser(grid).Reach<QSlider>("Actor.Alpha");
    const auto& table = FindPane<CLitBOMTreeCtrl>();
    ASSERT_TRUE(waitFor([&] { return !table.IsUpdateWanted() && table.GetFirstItem().isValid(); }));
    const auto& captions = *table.parentWidget()->findChild<QHeaderView*>();
    const auto& pane = *GetFrame().findChild<QDockWidget*>();
    const auto& bar = FindPane<CLitTimelineDlg>();

    // m_from is a point in the widget and m_way the whole distance from there. Borders are gripped
    // within 2 pixels: a first column of 120 pixels is taken at 118, and the border of a pane just
    // outside it.
    const struct {
        const char* m_name;
        const QWidget& m_widget;
        QPoint m_from, m_way;
        std::function<QByteArray()> m_read;
    } drags[] = {{"slider", slider, {slider.width() - 6, 10}, {-30, 0}, getOpacity},
                 {"border in the grid",
                  *grid.viewport(),
                  {grid.columnWidth(0), 40},
                  {-30, 0},
                  [&] { return QByteArray::number(grid.columnWidth(0)); }},
                 {"border of a column",
                  captions,
                  {captions.sectionSize(0) - 2, 10},
                  {-30, 0},
                  [&] { return captions.saveState(); }},
                 {"border of a pane", pane, {pane.width() + 2, 100}, {40, 0}, getLayout},
                 {"pane", pane, {30, 8}, {200, 200}, getLayout},
                 {"bar", bar, {4, bar.height() / 2}, {50, 200}, getLayout}};
    const auto done = core.GetCommandManager()->GetDoneCount();
    for (const auto& [name, widget, from, way, read] : drags) {
        const QByteArray before = read();
        // Moves in two steps, as a single jump may not count as a drag: a way of -30 goes through
        // -15.
        Do({At(widget, from), "mousedown 1", At(widget, from + way / 2), At(widget, from + way)});
        // Without a visible change first, Escape would have nothing to take back and the test
        // would prove nothing.
        EXPECT_TRUE(waitFor([&] { return read() != before; })) << name;
        Do({"key Escape"});
        EXPECT_EQ(read(), before) << name;
        // The release comes after Escape and over another window. It mustn't finish the drag that
        // was given up.
        Do({At(*GetFrame().GetView(), {200, 200}), "mouseup 1"});
        EXPECT_EQ(read(), before) << name;
    }
    EXPECT_EQ(core.GetCommandManager()->GetDoneCount(), done);
}

TEST_F(DragsTakenBackTest, a_right_click_opens_no_menu_during_a_drag) {
    GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_VIEWS, true);
    auto& views = FindPane<CLitViewListCtrl>();
    const QPoint view = views.visualItemRect(views.item(1)).center();
    auto& bar = FindPane<CLitTimelineDlg>();
    auto& slider = *bar.findChild<QSlider*>();
    const CLitVornic& core = *GetFrame().GetVornic();
    const auto parts = core.GetSceneManager()->GetActors(LitActorCategory::LIT_ALL);
    core.GetSelectionManager()->Select(
        *std::ranges::find(parts, "Fan cover", &CLitActor::GetDisplayName));
    auto& opacity = GridUser(FindPane<CLitPropListCtrl>()).Reach<QSlider>("Actor.Alpha");
    auto& table = FindPane<CLitBOMTreeCtrl>();
    // m_isDragging tells whether the widget is in the state the case is about. The last three
    // cases want it not to be dragging although the button is held.
    const struct {
        QWidget& m_widget;
        QPoint m_from;
        std::function<bool()> m_isDragging;
        int m_nWay = 30;
    } drags[] = {{*views.viewport(), view, [&] { return views.IsDragging(); }},
                 {slider, {8, slider.height() / 2}, [&] { return bar.IsDragging(); }},
                 // Beside its handle, which comes nearer while the button is held.
                 {opacity, {8, opacity.height() / 2}, [&] { return !opacity.isSliderDown(); }},
                 // Held before they move.
                 {*views.viewport(), view, [&] { return !views.IsDragging(); }, 0},
                 {*table.viewport(), {60, 10}, [&] { return !table.IsDragging(); }, 0}};
    for (const auto& [widget, from, isDragging, way] : drags) {
        // The table shares its place with the list of views, which the earlier cases need, so its
        // tab comes to the front only now.
        if (&widget == table.viewport()) GetFrame().ShowTab(CLitPWFrameWnd::LIT_TAB_BOM, true);
        Do({At(widget, from), "mousedown 1", At(widget, from + QPoint(way, 0))});
        EXPECT_TRUE(isDragging());
        // A menu would run an event loop.
        bool isOver = false, wasOpen = false;
        // A menu opened inside sendEvent would run this timer in its own loop, where the popup is
        // seen and closed so that sendEvent can return. Without a menu the timer fires in waitFor
        // below and finds no popup.
        QTimer::singleShot(0, &GetFrame(), [&] {
            isOver = true;
            wasOpen = QApplication::activePopupWidget();
            if (wasOpen) QApplication::activePopupWidget()->close();
        });
        QContextMenuEvent asked(QContextMenuEvent::Mouse, from, widget.mapToGlobal(from));
        QApplication::sendEvent(&widget, &asked);
        // The timer writes to variables of this round, so it must have fired before they go.
        EXPECT_TRUE(waitFor([&] { return isOver; }));
        EXPECT_FALSE(wasOpen);
        Do({"key Escape", "mouseup 1"});
    }
}

TEST_F(DragsTakenBackTest, the_button_may_be_let_go_before_escape) {
    const QWidget& view = *GetFrame().GetView();
    const CLitKSelectionManager& selections = *GetFrame().GetVornic()->GetSelectionManager();
    const QPoint start(10, view.height() - 10), end(view.width() - 100, 100);
    // The round with Escape comes first and leaves nothing selected, so what the second one finds
    // comes from its own rubber band.
    for (const bool escapes : {true, false}) {
        Do({At(view, start), "mousedown 1", At(view, (start + end) / 2), At(view, end)});
        EXPECT_TRUE(selections.IsInteracting());
        // Escape goes down before the button is let go and comes up after it.
        if (escapes) Do({"keydown Escape"});
        Do({"mouseup 1", "keyup Escape"});
        EXPECT_EQ(selections.GetSelectedActors().empty(), escapes);
    }
}

} // namespace
