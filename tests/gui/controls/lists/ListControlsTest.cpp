/*
 * Checks editing, sorting and dragging in the list controls. Small subclasses write what happens
 * to them into one list of strings that the test owns, so a whole drag can be compared as one line
 * of text, in order. The dragging tests send real mouse and key input and look at the list only
 * after it has been handled. The others fill a control directly and compare its rows, data or
 * pixels.
 */
#include "gui/controls/dialogs/LitDialog.h"
#include "gui/controls/lists/LitImageListCtrl.h"
#include "gui/controls/lists/LitListBox.h"
#include "gui/controls/lists/LitListCtrl.h"
#include "tests/support/Controls.h"
#include "tests/support/RealInput.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QScrollBar>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

// The events belong to the test and are held by reference, so they have to be declared before the
// list and outlive it.
class DraggingList : public CLitThumbnailListCtrl {
public:
    explicit DraggingList(QStringList& events) : m_events(events) {
        m_bDragOut = m_bCopyWithCtrl = true;
    }
    void AllowDropInside() { m_bDropInside = true; }

protected:
    void OnChosen(int value) override { m_events << "chosen " + QString::number(value); }
    void DropOutside(const QPoint&, const std::vector<int>& rows) override {
        // Only the first dragged row is written down, which is enough as the tests drag one item
        // at a time.
        m_events << "dropped " + QString::number(rows.at(0));
    }

private:
    QStringList& m_events;
};

class WatchingTarget : public QWidget, public CLitDropTarget {
public:
    explicit WatchingTarget(QStringList& events) : m_events(events) {}

    bool DragOver(const QPoint&) override {
        // DragOver comes with each move of the mouse. Only the first of a run is written, so the
        // result doesn't depend on how many moves arrive, while a return after \"left\" would show
        // again.
        if (!m_events.endsWith("over")) m_events << "over";
        return true;
    }
    void DragLeave() override { m_events << "left"; }
    // Stays empty, because the list itself records the drop in DropOutside.
    void Drop(const QPoint&, CLitDataSource&) override {}

private:
    QStringList& m_events;
};

} // namespace

TEST(LitListBoxTest, return_and_escape_end_the_editing_and_not_the_dialog) {
    CLitDialog dialog(0);
    auto* const list = new CLitListBox;
    (new QHBoxLayout(&dialog))->addWidget(list);
    list->SetEditable(true);
    list->setSortingEnabled(true);
    list->addItems({"b", "c"});
    // The data marks the item, so it can be recognised after sorting has moved it.
    list->item(0)->setData(Qt::UserRole, 7);
    list->setCurrentRow(0);
    QStringList changes;
    list->m_onEntryChanged = [&](int index, const QString& old) {
        changes << old + QString::number(index);
    };
    ASSERT_TRUE(showActive(dialog));

    // Escape throws the x away, and the plain Return leaves the text as it was, so neither is
    // reported. The third edit turns b into z, which sorts behind c: the callback gets the old
    // text and the new row, \"b1\".
    pressKeys("F2 x Escape F2 Return F2 z Return");
    EXPECT_TRUE(dialog.isVisible());
    EXPECT_EQ(changes, QStringList{"b1"});
    EXPECT_EQ(list->currentItem()->text(), "z");
    EXPECT_EQ(list->item(1)->data(Qt::UserRole), 7);
}

TEST(LitListCtrlTest, columns_sort_by_their_kind_and_totals_stay_last) {
    CLitListCtrl list;
    list.AddColumn("Name");
    list.AddColumn("Size", LitSortKind::Numeric);
    list.AddColumn("Date", LitSortKind::Date);
    // Added first and yet expected last in each case below, in descending order too.
    list.AddRow({"-", "5", ""}, CLitListCtrl::PINNED);
    // As text, \"1,234\" would come before \"100\" and \"99\", and \"Fri\" before \"Wed\". Sorted
    // by kind, the sizes are 99, 100, 1234, and the date of 2012 precedes that of 2013.
    list.AddRow({"B", "1,234", "Wed Sep 19 10:15:00 2012"});
    list.AddRow({"a", "99", "Fri Jan 4 08:00:00 2013"});
    // \"never\" is no date. Such a row counts as earlier than every real date here, so it comes
    // first ascending and last descending.
    list.AddRow({"c", "100", "never"});
    const struct {
        int m_nColumn;
        Qt::SortOrder m_order;
        const char* m_names;
    } cases[] = {{0, Qt::AscendingOrder, "aBc-"},
                 {0, Qt::DescendingOrder, "cBa-"},
                 {1, Qt::AscendingOrder, "acB-"},
                 {2, Qt::AscendingOrder, "cBa-"},
                 {2, Qt::DescendingOrder, "aBc-"}};
    for (const auto& [column, order, expected] : cases) {
        list.sortByColumn(column, order);
        QString names;
        for (int row = 0; row < list.topLevelItemCount(); ++row)
            names += list.topLevelItem(row)->text(0);
        EXPECT_EQ(names.toStdString(), expected);
    }
}

TEST(LitThumbnailListCtrlTest, a_drag_drops_only_outside_and_chooses_nothing) {
    QStringList events;
    QWidget window;
    auto* const list = new DraggingList(events);
    auto* const row = new QHBoxLayout(&window);
    row->addWidget(list, 1);
    row->addWidget(new WatchingTarget(events), 1);
    // Used again in the middle of a drag, where it removes the very item that is being dragged.
    const auto fill = [list] {
        list->clear();
        list->AddThumbnail("first", nullptr, 10);
        list->AddThumbnail("second", nullptr, 11);
    };
    fill();
    window.resize(600, 300);
    ASSERT_TRUE(showActive(window));

    // The press falls on the second item, row 1 with the value 11. Without a move it chooses; with
    // a move inside the list it neither chooses nor drops. The place at 450 is over the target in
    // the right half. Escape, or a list filled anew, ends the drag, and the move after it must not
    // start another, hence no second \"over\".
    const std::pair<QStringList, const char*> cases[] = {
        {{}, "chosen 11"},
        {{"at 170,80"}, ""},
        {{"at 170,80", "at 450,100"}, "over,left,dropped 1"},
        {{"at 170,80", "at 450,100", "key Escape", "at 460,100"}, "over,left"},
        {{"at 170,80", "at 450,100", "fill", "at 460,100"}, "over,left"}};
    for (const auto& [way, expected] : cases) {
        events.clear();
        for (const QString& action :
             QStringList{"at 170,40", "mousedown 1"} + way + QStringList{"mouseup 1"}) {
            // Not an input but a call in between, which is why the actions are sent one by one.
            if (action == "fill")
                fill();
            else
                ASSERT_TRUE(sendAndHandle(toCommands(window, {action})));
        }
        EXPECT_EQ(events.join(u',').toStdString(), expected);
        // However the drag ended, neither its state nor its cursor may stay behind for the next
        // case.
        EXPECT_FALSE(list->IsDragging() || QApplication::overrideCursor());
    }

    // Ctrl takes a selected item out of the selection, but not out of the drag. One that isn't
    // selected is dragged alone.
    for (const int selected : {1, 0}) {
        events.clear();
        // With row 1 selected, the press with Ctrl would take it out of the selection; with row 0
        // selected, the pressed row isn't part of it. Both must drop row 1.
        list->setCurrentRow(selected);
        for (const char* action : {"at 170,40", "keydown ctrl", "mousedown 1", "at 170,80",
                                   "at 450,100", "mouseup 1", "keyup ctrl"})
            ASSERT_TRUE(sendAndHandle(toCommands(window, {action})));
        EXPECT_EQ(events.join(u',').toStdString(), "over,left,dropped 1") << selected;
    }
}

TEST(LitThumbnailListCtrlTest, a_drag_that_rests_near_the_edge_scrolls_to_the_end) {
    QStringList events;
    DraggingList list(events);
    list.AllowDropInside();
    for (int value = 0; value < 20; ++value)
        list.AddThumbnail("item", nullptr, value);
    list.resize(300, 300);
    ASSERT_TRUE(showActive(list));
    // The first move starts the drag, the second stops 5 pixels above the lower edge. No further
    // move follows, so the scrolling has to go on by itself.
    ASSERT_TRUE(sendInput(list, {"at 50,40", "mousedown 1", "at 50,100", "at 50,295"}));
    const QScrollBar& bar = *list.verticalScrollBar();
    // The value must be above 0 as well, because a list that can't scroll has 0 for both value and
    // maximum.
    EXPECT_TRUE(waitFor([&] { return bar.value() > 0 && bar.value() == bar.maximum(); }));
    ASSERT_TRUE(sendInput(list, {"mouseup 1"}));
    EXPECT_TRUE(waitFor([&] { return !list.IsDragging(); }));
}

TEST(LitImageListCtrlTest, lists_only_pictures) {
    const QTemporaryDir folder;
    QImage red(40, 25, QImage::Format_RGB32);
    red.fill(Qt::red);
    ASSERT_TRUE(red.save(folder.filePath("red.bmp")));
    CLitImageListCtrl list;
    // A folder can't be read as a picture and is refused without leaving a row, so the file added
    // next is row 0.
    EXPECT_FALSE(list.AddImageFile("folder", folder.path(), "a"));
    EXPECT_TRUE(list.AddImageFile("red", folder.filePath("red.bmp"), "b"));
    EXPECT_EQ(list.GetDataPath(0), "b");
    EXPECT_EQ(list.grab().toImage().pixelColor(40, 40), QColor(Qt::red));
}
