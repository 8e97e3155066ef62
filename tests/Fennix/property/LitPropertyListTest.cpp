/*
 * Checks the list of shared objects and the property that wraps it. The list refuses null and
 * duplicates, shares its items with plain copies and duplicates them for clones. The property
 * saves its items as child elements and rebuilds them on reading, and its own clones share items
 * instead. Two helpers make path items and collect the values of a list for comparison.
 */
#include "Fennix/property/LitPropertyList.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"

#include "platform/Registry.h"
#include "platform/Xml.h"

#include <gtest/gtest.h>

#include <array>

namespace {

using Paths = CLitPropertyList<CLitPropDataPath>;

LitRef<CLitPropDataPath> Path(const char16_t* name, const char* value) {
    const auto path = LitMake<CLitPropDataPath>(name);
    path->SetValue(value);
    return path;
}

QStringList Values(const Paths& list) {
    QStringList values;
    for (const LitRef<CLitPropDataPath>& path : list.GetValue())
        values.append(path->GetValue());
    return values;
}

} // namespace

TEST(LitList, holds_each_object_once) {
    CLitList<CLitProp<bool>> list;
    std::vector<LitRef<CLitProp<bool>>> items;
    // Long enough to pass from searching to an index.
    for (int i = 0; i < 100; ++i)
        items.push_back(LitMake<CLitProp<bool>>(i + 1));
    EXPECT_FALSE(list.AddUnique(nullptr));
    for (const auto& item : items) {
        EXPECT_TRUE(list.AddUnique(item));
        EXPECT_FALSE(list.AddUnique(item));
        // The first item is offered again at every size, so duplicates are caught before, during
        // and after the change to an index.
        EXPECT_FALSE(list.AddUnique(items.front()));
    }
    EXPECT_EQ(list.GetCount(), 100u);
    EXPECT_EQ(list[99], items.back().get());
    list.Clear();
    // Clearing has to empty the index along with the items, or the first object would still count
    // as present.
    EXPECT_TRUE(list.AddUnique(items.front()));
}

TEST(LitList, shares_its_items_with_copies_and_copies_them_for_clones) {
    CLitList<CLitPropDataPath> list;
    list.AddUnique(Path(u"Path0", "/a"));
    const CLitList<CLitPropDataPath> copy(list);
    const LitRef<CLitList<CLitPropDataPath>> clone = LitClone(list);
    // The change goes through the shared object, so the copy sees "/b" while the clone keeps "/a".
    // Clearing the original then leaves both of them their single item.
    list[0]->SetValue("/b");
    list.Clear();
    ASSERT_EQ(copy.GetCount(), 1u);
    EXPECT_EQ(copy[0]->GetValue(), "/b");
    ASSERT_EQ(clone->GetCount(), 1u);
    EXPECT_EQ((*clone)[0]->GetValue(), "/a");
}

TEST(LitPropertyList, comes_back_from_xml) {
    Paths written(u"DataPath.StyleList");
    written.GetList().AddUnique(Path(u"Path0", "/a"));
    written.GetList().AddUnique(Path(u"Path1", "/b"));
    platform::XmlDocument document;
    const platform::XmlElement element = document.root().appendElement("Set");
    written.WriteXml(element);

    Paths read(u"DataPath.StyleList");
    // The old item and the cleared save flag are both expected to be gone after reading: the items
    // are replaced, not appended to, and a successful read turns saving on again.
    read.GetList().AddUnique(Path(u"Old", "/old"));
    read.SetSave(false);
    EXPECT_TRUE(read.ReadXml(element));
    EXPECT_EQ(Values(read), (QStringList{"/a", "/b"}));
    EXPECT_TRUE(read.ShouldSave());

    Paths missing(u"DataPath.OtherList");
    missing.GetList().AddUnique(Path(u"Old", "/old"));
    // The element has no child of this name, so the read fails, but the old items are removed all
    // the same.
    EXPECT_FALSE(missing.ReadXml(element));
    EXPECT_TRUE(missing.GetValue().IsEmpty());
}

TEST(LitPropertyList, reads_every_item_of_one_name) {
    platform::XmlDocument document;
    // Path0 occurs twice. Looking items up by name would find "/a" twice and lose "/c", so the
    // children have to be walked one after the other.
    ASSERT_TRUE(document.parse(QByteArray("<Set><DataPath.StyleList><Path0 Value='/a'/>"
                                          "<Path1 Value='/b'/><Path0 Value='/c'/>"
                                          "</DataPath.StyleList></Set>")));
    Paths list(u"DataPath.StyleList");
    EXPECT_TRUE(list.ReadXml(document.documentElement()));
    EXPECT_EQ(Values(list), (QStringList{"/a", "/b", "/c"}));
}

TEST(LitPropertyList, is_equal_whatever_it_holds) {
    Paths a(u"DataPath.StyleList"), b(u"DataPath.StyleList");
    a.GetList().AddUnique(Path(u"Path0", "/a"));
    // One list holds an item and the other none, yet they count as equal. Comparing properties
    // therefore says nothing about the contents of lists.
    EXPECT_TRUE(a.IsEqual(&b));
    EXPECT_TRUE(a.IsSameValue(b));

    const LitRef<Paths> clone = LitClone(a);
    // Pointers are compared here: cloning the property gives it a list of its own but the same
    // item objects, unlike cloning the list itself.
    EXPECT_EQ(clone->GetValue()[0], a.GetValue()[0]);
    a.GetList().Clear();
    EXPECT_EQ(clone->GetValue().GetCount(), 1u);
    EXPECT_FALSE(a.LoadFromRegistry(platform::RegistryKey::currentUser()));
}
