/*
 * Checks two kinds of choice property, one with numeric keys and one with string keys. Items are
 * stored under a key, the value picks the item whose text is shown, and comparing two enums looks
 * at their items. A clone is changed afterwards to prove that it owns its items.
 */
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropEnumString.h"

#include <gtest/gtest.h>

namespace {

TEST(PropEnumTest, ShowsTheItemOfItsValue) {
    CLitPropEnum line(u"Line.Type");
    EXPECT_EQ(line.GetValueLabelId(), -1);
    EXPECT_EQ(line.GetValueDisplayText().toStdString(), "");

    line.AddItem(0, "Solid", 4);
    // Key 0 is taken already, so the item is replaced whole: its text becomes "None" and image 4
    // falls back to -1.
    line.AddItemById(0, 10628);
    line.AddItem(7, "Dashed");
    line.AddItemById(8, 99999);
    EXPECT_EQ(line.GetValueDisplayText().toStdString(), "None");
    EXPECT_EQ(line.GetItems()[0].image, -1) << "replaced whole";
    line.SetValue(7);
    EXPECT_EQ(line.GetValueDisplayText().toStdString(), "Dashed");
    line.SetValue(8);
    EXPECT_EQ(line.GetValueDisplayText().toStdString(), "") << "no such text";

    const auto copy = LitClone(line);
    EXPECT_TRUE(copy->IsSameEnum(line));
    copy->AddItem(7, "dashed");
    EXPECT_FALSE(copy->IsSameEnum(line));
    EXPECT_EQ(line.GetItems()[7].label.toStdString(), "Dashed");
}

TEST(PropEnumTest, NumbersATreeOfCaptionsInReadingOrder) {
    CLitPropEnum choice(u"Actor.LinkedToolTipProperty");
    // A caption with children is bold, and so is one whose third field is true. "User" has that
    // flag but no children, so an unselectable "(None)" follows it.
    choice.AddItemsFromTree(
        {{"Actor", {{"Name", {}}, {"Colour", {}}}}, {"User", {}, true}, {"Last", {}}});
    std::string items;
    for (const CLitPropEnum::Item& item : choice.GetItems())
        items += (item.isBold         ? "*"
                  : item.isSelectable ? ""
                                      : "-") +
                 item.label.toStdString() + " ";
    EXPECT_EQ(items, "*Actor Name Colour *User -(None) Last ");
}

TEST(PropEnumStringTest, ComparesItemsByKey) {
    CLitPropEnumString a(u"Meta.State"), b(u"Meta.State");
    a.AddItem("released", "Freigegeben");
    a.AddItem("Released", "Other");
    b.AddItem("Released", "Other");
    // Both enums now hold the same keys, but "released" reads "Offen" here and "Freigegeben" in
    // the other. Insertion order differs as well and must not count.
    b.AddItem("released", "Offen");
    EXPECT_FALSE(a.IsEqualEnum(b));
    b.AddItem("released", "Freigegeben");
    EXPECT_TRUE(a.IsEqualEnum(b));
    EXPECT_EQ(a.GetItems().size(), 2);
    EXPECT_TRUE(LitClone(a)->IsEqualEnum(a));
}

} // namespace
