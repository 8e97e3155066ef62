/*
 * Checks property sets: membership, copying, merging, comparing, and storage in the registry and
 * in XML. A set keeps one property for each id, ids come from the shared server, and members are
 * listed by ascending id. When two sets meet, by intersection or combination, the changed mark
 * carries the result: it stays where both values agree and is cleared where they differ. Most of
 * the later tests set values first, which marks them, and then look at that mark. Merging shares
 * the property objects, whereas assigning and combining make copies.
 */
#include "Fennix/object/LitManager.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/values/LitUnit.h"
#include "tests/Fennix/property/LampSettings.h"

#include "platform/Registry.h"
#include "platform/Xml.h"

#include <gtest/gtest.h>

namespace {

// Asks the same server that the properties use, so the id fits theirs. A name that is new gets an
// id by being asked for.
std::int32_t ID(const char16_t* name) { return CLitPropIDServer::Instance().GetID(name); }

} // namespace

TEST(LitPropertySet, keeps_one_property_an_id) {
    CLitPropertySet set;
    const auto first = LitMake<CLitProp<bool>>(u"Lamp.On"),
               second = LitMake<CLitProp<bool>>(u"Lamp.On");
    EXPECT_FALSE(set.AddProperty(nullptr));
    EXPECT_TRUE(set.AddProperty(first));
    // Adding never replaces: a second property with the same id is refused and the first stays.
    // SetProperty below does replace it, and ignores null.
    EXPECT_FALSE(set.AddProperty(second));
    EXPECT_EQ(set.FindPropertyByName(u"Lamp.On"), first.get());
    set.SetProperty(nullptr);
    set.SetProperty(second);
    EXPECT_EQ(set.FindProperty(ID(u"Lamp.On")), second.get());
    EXPECT_EQ(set.GetCount(), 1u);
    EXPECT_EQ(set.FindPropertyByName(u"Lamp.Off"), nullptr);
    EXPECT_TRUE(set.RemoveProperty(ID(u"Lamp.On")));
    EXPECT_FALSE(set.RemoveProperty(ID(u"Lamp.On")));
}

TEST(LitPropertySet, lists_members_in_the_order_of_their_ids) {
    LampSettings lamp;
    QStringList saved;
    lamp.GetNames(saved, LIT_PROP_SAVE);
    EXPECT_EQ(saved, (QStringList{"Lamp.On", "Lamp.Power", "Lamp.Name"}));
    std::vector<std::int32_t> ids;
    // The mask takes in the secret member as well, which the save flag alone leaves out, hence
    // four ids against three names.
    lamp.GetIDs(ids, 0xFF);
    EXPECT_EQ(ids.size(), 4u);
    EXPECT_TRUE(std::ranges::is_sorted(ids));

    lamp.KeepFlagged(LIT_PROP_SAVE);
    EXPECT_EQ(lamp.GetCount(), 3u);
}

TEST(LitPropertySet, copies_by_assignment_and_shares_by_merging) {
    LampSettings lamp;
    CLitPropertySet copy(lamp), shared;
    // Merging takes over the pointers, so the power set on the lamp later shows up here too, but
    // not in the copy.
    shared.Merge(lamp);
    EXPECT_TRUE(copy.IsEqual(lamp));
    lamp.SetPower(60);
    EXPECT_FALSE(copy.IsEqual(lamp));
    EXPECT_TRUE(shared.IsEqual(lamp));
    copy.Assign(lamp);
    EXPECT_TRUE(copy.IsEqual(lamp));
    copy.AddProperty(LitMake<CLitProp<bool>>(u"Lamp.Dimmer"));
    EXPECT_FALSE(copy.IsEqual(lamp));
    // Assigning a set to itself must not clear it first, or the five members would be lost.
    copy.Assign(copy);
    EXPECT_EQ(copy.GetCount(), 5u);

    const LitRef<CLitPropertySet> clone = LitClone<CLitPropertySet>(lamp);
    // Cloning as the base class gives a plain set, not another LampSettings, though with equal
    // members.
    EXPECT_EQ(clone->GetClassName(), "CLitPropertySet");
    EXPECT_TRUE(clone->IsEqual(lamp));
}

TEST(LitPropertySet, marks_differing_values_when_sets_meet) {
    LampSettings lamp, other;
    lamp.SetPower(60);
    other.SetPower(100);
    lamp.SetText(u"Lamp.Name", "same");
    other.SetText(u"Lamp.Name", "same");
    // Each set now has a member that the other lacks: the intersection keeps three of the lamp's
    // four, and the combination has those four and the dimmer.
    other.RemoveProperty(ID(u"Lamp.On"));
    other.AddProperty(LitMake<CLitProp<bool>>(u"Lamp.Dimmer"));

    // That one can't be changed is no difference between the values.
    other.FindPropertyByName(u"Lamp.Name")->SetMarks(LIT_PROP_READ_ONLY);

    CLitPropertySet common;
    common.Merge(lamp);
    // The merged set holds the lamp's own objects. The power differs, 60 against 100, so its mark
    // must be cleared on a copy; clearing it on the shared object would alter the lamp.
    common.IntersectWith(other);
    EXPECT_EQ(common.GetCount(), 3u);
    EXPECT_FALSE(common.FindPropertyByName(u"Lamp.Power")->IsChanged());
    EXPECT_TRUE(lamp.FindPropertyByName(u"Lamp.Power")->IsChanged()) << "the owner's stays marked";
    EXPECT_TRUE(common.FindPropertyByName(u"Lamp.Name")->IsChanged());

    CLitPropertySet all(lamp);
    all.CombineWith(other);
    EXPECT_EQ(all.GetCount(), 5u);
    EXPECT_FALSE(all.FindPropertyByName(u"Lamp.Power")->IsChanged());
    EXPECT_TRUE(all.FindPropertyByName(u"Lamp.Name")->IsChanged());
    // The dimmer comes from the other set as a copy, so editing the combination leaves that set
    // alone.
    EXPECT_NE(all.FindPropertyByName(u"Lamp.Dimmer"), other.FindPropertyByName(u"Lamp.Dimmer"));
}

TEST(LitPropertySet, compares_the_items_of_lists_that_are_numbered_anew) {
    const auto choose = [](std::uint32_t value, const QStringList& items) {
        const auto choice = LitMake<CLitPropEnum>(u"Lamp.Shown");
        // Items are numbered by their position, so the same entry gets another key when one before
        // it is missing.
        for (const QString& item : items)
            choice->AddItem(std::uint32_t(choice->GetItems().size()), item);
        // Setting the value marks the choice as changed, and a mark that is still there after the
        // intersection means that the values were the same.
        choice->SetValue(value);
        const auto set = LitMake<CLitPropertySet>();
        set->AddProperty(choice);
        return set;
    };
    const QStringList items{"Own text", "Glass (Lamp.Glass)", "Power (Lamp.Power)"};
    const struct {
        std::uint32_t m_value;
        QStringList m_items;
        // The common choice is always 2, "Power (Lamp.Power)". In the third case that entry has
        // key 1 and still counts as the same; in the fourth, key 2 stands for the socket and
        // differs although the numbers agree. So the chosen text decides, not the key.
        bool m_isSame;
    } cases[] = {{2, items, true},
                 {1, items, false},
                 {1, {"Own text", "Power (Lamp.Power)"}, true},
                 {2, {"Own text", "Power (Lamp.Power)", "Socket (Lamp.Socket)"}, false}};
    for (const auto& [value, others, isSame] : cases) {
        const auto common = choose(2, items);
        common->IntersectWith(*choose(value, others));
        EXPECT_EQ(common->FindPropertyByName(u"Lamp.Shown")->IsChanged(), isSame)
            << others.join(u',').toStdString() << value;
    }
}

TEST(LitPropertySet, a_number_of_several_units_has_none) {
    using Number = CLitPropNumerical<float>;
    const auto measure = [](LitPlainUnit unit) {
        const auto number = LitMake<Number>(u"Lamp.Left");
        number->SetPlainUnit(unit);
        number->SetValue(50);
        const auto set = LitMake<CLitPropertySet>();
        set->AddProperty(number);
        return set;
    };
    // The value is 50 each time, so only the unit can make a difference. 50 pixels against 50
    // percent clears the mark and leaves the number with no unit, since neither would be right for
    // both.
    for (const LitPlainUnit unit : {LitPlainUnit::Pixel, LitPlainUnit::Percent}) {
        const bool isSame = unit == LitPlainUnit::Pixel;
        const auto common = measure(LitPlainUnit::Pixel), all = measure(LitPlainUnit::Pixel);
        common->IntersectWith(*measure(unit));
        all->CombineWith(*measure(unit));
        for (const auto& set : {common, all}) {
            const auto& number = *set->Find<Number>(u"Lamp.Left");
            EXPECT_EQ(number.IsChanged(), isSame);
            EXPECT_EQ(number.GetPlainUnit(), isSame ? unit : LitPlainUnit::None);
        }
    }
}

TEST(LitPropertySet, loads_what_the_registry_holds) {
    const platform::RegistryKey key =
        platform::RegistryKey::currentUser().subkey("LitPropertySetTest");
    LampSettings written, read;
    written.SetPower(60);
    written.SaveToRegistry(key);
    EXPECT_TRUE(read.LoadFromRegistry(key));
    EXPECT_EQ(read.GetPower(), 60);

    key.removeValue("Lamp.On");
    written.SetText(u"Lamp.Name", "changed");
    written.SaveToRegistry(key);
    // The power comes before the name in id order, so loading meets the gap first. It reports
    // failure but must go on to read the changed name.
    key.removeValue("Lamp.Power");
    EXPECT_FALSE(read.LoadFromRegistry(key));
    EXPECT_EQ(read.GetText(u"Lamp.Name"), "changed") << "members behind a missing one are read too";
    key.remove();
}

TEST(LitPropertySet, creates_the_properties_that_the_server_knows) {
    struct Server : CLitIPropertyFactory {
        LitRef<CLitProperty> CreatePropertyForKey(const QString& name) override {
            // Null tells the set to skip the element, which is how Other is left out below.
            if (!name.startsWith("Lamp.")) return nullptr;
            return LitMake<CLitPropNumerical<float>>(name);
        }
    } server;
    platform::XmlDocument document;
    // The comment and the loose text are children of the root too and must be passed over, as only
    // elements can name a property.
    ASSERT_TRUE(document.parse(QByteArray(
        "<Set><!-- -->text<Lamp.Power Value='7'/><Other/><Lamp.Level Value='2'/></Set>")));
    CLitPropertySet set;
    set.CreateFromXml(document.documentElement(), server);
    ASSERT_EQ(set.GetCount(), 2u);
    EXPECT_EQ(set.Find<CLitPropNumerical<float>>(u"Lamp.Level")->GetValue(), 2.f);
}

TEST(LitManager, writes_its_properties_and_clones_to_a_plain_set) {
    CLitManager manager;
    EXPECT_TRUE(manager.IsInitialised());
    manager.AddProperty(LitMake<CLitProp<bool>>(u"Lamp.On"));
    platform::XmlDocument document;
    const platform::XmlElement server = document.root().appendElement("Server");
    manager.WriteXml(server, nullptr);
    EXPECT_TRUE(server.child("Lamp.On"));
    // The manager is a set itself, but its clone is a plain one that carries just the properties.
    const LitRef<CLitPropertySet> clone = LitClone<CLitPropertySet>(manager);
    EXPECT_EQ(clone->GetClassName(), "CLitPropertySet");
    EXPECT_EQ(clone->GetCount(), 1u);
}

TEST(LitPropertySet, a_number_that_differs_by_rounding_is_the_same) {
    using Number = CLitPropNumerical<float>;
    const auto measure = [](QStringView name, std::int32_t unit, float value) {
        const auto number = LitMake<Number>(name);
        number->SetUnitType(unit);
        number->SetValue(value);
        const auto set = LitMake<CLitPropertySet>();
        set->AddProperty(number);
        return set;
    };
    // Two numbers are the same when they differ by no more than float rounding. Near 28
    // neighbouring floats lie about 0.0000019 apart, so 28.000002 is one step away and 28.00001
    // about five. 1000.008 is some 130 steps from 1000 and counts as different.
    const struct {
        QStringView m_name;
        std::int32_t m_unit;
        float m_value, m_other;
        bool m_isSame;
    } cases[] = {// The second one was given in inches.
                 {u"Meta.Cut", CLitUnit::LIT_UNIT_LENGTH, 28, 28.000002f, true},
                 {u"Meta.Cut", CLitUnit::LIT_UNIT_LENGTH, 123456.7f, 123456.8f, false},
                 {u"Meta.Order", CLitUnit::LIT_UNIT_NONE, 4711001, 4711002, false},
                 // In a group that is turned and scaled.
                 {u"Lamp.Width", CLitUnit::LIT_UNIT_LENGTH, 28, 28.00001f, true},
                 {u"Lamp.Width", CLitUnit::LIT_UNIT_LENGTH, 1000, 1000.008f, false}};
    for (const auto& [name, unit, value, other, isSame] : cases) {
        const auto common = measure(name, unit, value), all = measure(name, unit, value);
        common->IntersectWith(*measure(name, unit, other));
        all->CombineWith(*measure(name, unit, other));
        EXPECT_EQ(common->FindPropertyByName(name)->IsChanged(), isSame) << value << ' ' << other;
        EXPECT_EQ(all->FindPropertyByName(name)->IsChanged(), isSame) << value << ' ' << other;
    }
}
