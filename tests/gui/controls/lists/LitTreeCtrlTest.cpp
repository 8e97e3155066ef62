/*
 * Steps through a small tree in both directions and checks that a parent comes before its children
 * and these before its next sibling, so a(b(c) d) e reads abcde forwards and edcba backwards. The
 * wrapped steps must join the last item to the first.
 */
#include "gui/controls/lists/LitTreeCtrl.h"

#include <QStandardItemModel>

#include <gtest/gtest.h>

TEST(LitTreeCtrlTest, items_are_walked_in_the_order_in_which_they_stand) {
    // a(b(c) d) e
    QStandardItemModel model;
    const auto add = [](QStandardItem* parent, const char* name) {
        auto* const item = new QStandardItem(name);
        parent->appendRow(item);
        return item;
    };
    QStandardItem* const a = add(model.invisibleRootItem(), "a");
    add(add(a, "b"), "c");
    add(a, "d");
    add(model.invisibleRootItem(), "e");

    CLitTreeCtrl tree;
    EXPECT_FALSE(tree.GetFirstItem().isValid());
    tree.setModel(&model);
    std::string forward, backward;
    for (QModelIndex item = tree.GetFirstItem(); item.isValid();
         item = tree.GetNextItemInOrder(item))
        forward += item.data().toString().toStdString();
    for (QModelIndex item = tree.GetLastItem(); item.isValid();
         item = tree.GetPrevItemInOrder(item))
        backward += item.data().toString().toStdString();
    EXPECT_EQ(forward, "abcde");
    EXPECT_EQ(backward, "edcba");
    EXPECT_EQ(tree.GetNextItemWrapped(tree.GetLastItem()), tree.GetFirstItem());
    EXPECT_EQ(tree.GetPrevItemWrapped(tree.GetFirstItem()), tree.GetLastItem());

    // With b, c and d gone there is nothing below a to descend into, so the next item is its
    // sibling e.
    tree.DeleteChildItems(a->index());
    EXPECT_EQ(tree.GetNextItemInOrder(a->index()).data(), "e");
}
