/*
 * Checks single properties of every value type: flags, labels, comparison, cloning, and storage in
 * XML and the registry. Name, group, order and label belong to the common base, while each class
 * adds its value and extras such as limits or a description. Equality covers the value and also
 * flags and marks, so tests reset the changed mark where only the value should count. A typed
 * suite runs one round trip over all kinds, taking a value for each from a table of samples.
 * Several tests use state that outlives a property, such as labels kept by id and installed
 * interpolators.
 */
#include "Fennix/property/LitInterpolators.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropLogFont.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropPropertySet.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropUnit.h"
#include "Fennix/property/LitPropVect.h"

#include "platform/Registry.h"
#include "platform/Texts.h"
#include "platform/Xml.h"

#include <gtest/gtest.h>

#include <limits>

TEST(LitProperty, stays_small) {
    // The allocator hands out 40 bytes for anything from 25.
    EXPECT_LE(sizeof(CLitPropNumerical<float>), 40u);
    EXPECT_LE(sizeof(CLitProp<bool>), 40u);
    EXPECT_LE(sizeof(CLitPropNumerical<double>), 40u);
    EXPECT_LE(sizeof(CLitPropColor), 40u);
    EXPECT_LE(sizeof(CLitPropString), 56u);
}

TEST(LitProperty, is_saved_and_shown_from_the_start) {
    const CLitProp<bool> property(u"Test.New");
    // The whole flag word is compared, so changing any default flag shows up here.
    EXPECT_EQ(property.GetFlags(), 0x3Eu);
    EXPECT_EQ(property.GetLabelId(), -1);
    EXPECT_EQ(property.GetOrder(), 0xFFFF);
    EXPECT_EQ(property.GetGroup(), 0);
    EXPECT_EQ(property.GetMarks(), 0);
    EXPECT_EQ(property.GetName(), "Test.New");
}

TEST(LitProperty, is_not_animated_when_it_is_not_saved) {
    CLitProp<bool> property(u"Test.Flags");
    // Turning saving off also takes away the animatable flag, and turning it on again doesn't
    // bring that back.
    property.SetSave(false);
    EXPECT_FALSE(property.ShouldSave());
    EXPECT_FALSE(property.IsAnimatable());
    property.SetSave(true);
    EXPECT_TRUE(property.ShouldSave());
    EXPECT_FALSE(property.IsAnimatable());
}

TEST(LitProperty, is_saved_while_a_switch_says_so) {
    CLitProp<bool> plain(u"Test.Plain"), neutral(u"Test.Neutral");
    plain.SetSave(false);
    neutral.SetSave(false);
    neutral.SetFlag(LIT_PROP_SAVE_WITH_NEUTRAL, true);
    {
        // The switches need names: each holds until the end of its block, and a temporary would be
        // gone before the next line.
        const CLitProperty::SaveSwitch all(CLitProperty::SaveSwitch::ALL);
        EXPECT_TRUE(plain.ShouldSave());
        // The inner switch overrules the outer one while both exist, so the property falls back to
        // its own flag, which is off.
        const CLitProperty::SaveSwitch notAll(CLitProperty::SaveSwitch::ALL, false);
        EXPECT_FALSE(plain.ShouldSave());
    }
    {
        const CLitProperty::SaveSwitch withNeutral(CLitProperty::SaveSwitch::WITH_NEUTRAL);
        // This switch reaches only properties that carry the matching flag, so the plain one stays
        // unsaved.
        EXPECT_FALSE(plain.ShouldSave());
        EXPECT_TRUE(neutral.ShouldSave());
    }
    // With the switches gone the property's own flag counts again; they never changed it.
    EXPECT_FALSE(neutral.ShouldSave());
}

TEST(LitProperty, shares_its_label_with_all_of_its_id) {
    CLitProp<bool> first(u"Test.Labelled"), second(u"Test.Labelled");
    EXPECT_EQ(first.GetLabel(), "UNLABELED: Test.Labelled");
    first.SetLabelId(0);
    // Label id 0 stands for the bare name. It holds for this property alone, so the second one
    // still reports itself as unlabeled.
    EXPECT_EQ(first.GetLabel(), "Test.Labelled");
    EXPECT_EQ(second.GetLabel(), "UNLABELED: Test.Labelled");

    constexpr int noSuchText = 65535;
    ASSERT_FALSE(platform::hasText(noSuchText));
    // An id without a text gives an empty label here, and that must not be stored as the label of
    // all properties with this name.
    first.SetLabelId(noSuchText);
    EXPECT_EQ(first.GetLabel(), "");
    EXPECT_EQ(second.GetLabel(), "UNLABELED: Test.Labelled");

    // Each with a text of its own keeps that, whoever was asked first.
    constexpr int TEXT_WIDTH = 11178, TEXT_HEIGHT = 11179;
    CLitProp<bool> third(u"Test.Labelled");
    first.SetLabelId(TEXT_WIDTH);
    third.SetLabelId(TEXT_HEIGHT);
    // Order matters here: asking the first property stores its text for the id, and the second,
    // having no label id of its own, then shows it. The third keeps its own text.
    EXPECT_EQ(first.GetLabel(), platform::text(TEXT_WIDTH));
    EXPECT_EQ(second.GetLabel(), platform::text(TEXT_WIDTH));
    EXPECT_EQ(third.GetLabel(), platform::text(TEXT_HEIGHT));

    // A label set by hand applies to every property of the name and even wins over the first one's
    // own label id.
    second.SetLabel("Colour");
    EXPECT_EQ(first.GetLabel(), "Colour");
    EXPECT_EQ(first.GetLabelAndName(), "Colour (Test.Labelled)");
}

TEST(LitProperty, keeps_what_it_shares_with_others_apart) {
    CLitPropNumerical<float> a(u"Test.A"), b(u"Test.B");
    a.SetRange(0.01f, 8, true);
    a.SetLabelId(12);
    // Both now have the same label id, group and order. Changing the group and order of one
    // afterwards must not reach the other.
    b.SetLabelId(12);
    b.SetGroup(3);
    b.SetOrder(7);
    EXPECT_EQ(a.GetGroup(), 0);
    EXPECT_EQ(a.GetMinimum(), 0.01f);
    EXPECT_TRUE(a.IsLimited());
    EXPECT_FALSE(b.IsLimited());

    // The name, group and order come from the other property, but the range set above stays.
    a.CopyBase(b);
    EXPECT_EQ(a.GetName(), "Test.B");
    EXPECT_EQ(a.GetGroup(), 3);
    EXPECT_EQ(a.GetOrder(), 7);
    EXPECT_EQ(a.GetMaximum(), 8.f) << "limits aren't part of the base";
}

TEST(LitProperty, compares_flags_and_marks_but_not_its_place) {
    struct {
        const char* what;
        // A captureless lambda turns into a plain function pointer, so each row can hold the one
        // change it makes to a fresh copy.
        void (*change)(CLitProperty&);
        bool same;
    } const cases[] = {
        {"order", [](CLitProperty& p) { p.SetOrder(2); }, true},
        {"group", [](CLitProperty& p) { p.SetGroup(2); }, true},
        {"changed", [](CLitProperty& p) { p.SetChanged(true); }, false},
        {"marks", [](CLitProperty& p) { p.SetMarks(LIT_PROP_READ_ONLY); }, false},
        {"label", [](CLitProperty& p) { p.SetLabelId(2); }, false},
    };
    for (const auto& [what, change, same] : cases) {
        const CLitProp<bool> original(u"Test.Compared");
        CLitProp<bool> other(original);
        change(other);
        EXPECT_EQ(original.IsSameBase(other), same) << what;
        EXPECT_EQ(original.IsEqual(&other), same) << what;
    }
    // Null is a valid argument and equals nothing.
    EXPECT_FALSE(CLitProp<bool>(u"Test.Compared").IsEqual(nullptr));
}

TEST(LitProp, is_marked_changed_by_every_assignment) {
    CLitPropNumerical<float> property(u"Test.Value");
    property.SetRange(0.01f, 8, true);
    property.SetValue(20);
    EXPECT_EQ(property.GetValue(), 20.f) << "limits are for editors";
    property.ResetChanged();
    // The same value is set again, and the mark must return all the same: it records the
    // assignment, not a difference.
    property.SetValue(20);
    EXPECT_TRUE(property.IsChanged());
}

TEST(LitProp, equals_properties_of_its_own_kind_only) {
    CLitPropNumerical<float> number(u"Test.Kind");
    const CLitProp<float> plain(u"Test.Kind");
    const CLitPropNumerical<double> wide(u"Test.Kind");
    // What counts is the value type: a plain float property equals the numerical one, and a double
    // with the same value doesn't.
    EXPECT_TRUE(number.IsEqual(&plain));
    EXPECT_FALSE(number.IsEqual(&wide));

    CLitPropNumerical<float> near(number);
    near.SetValue(0.5f);
    // Without this the mark alone would make them unequal, and the check of the tolerance would
    // prove nothing.
    near.ResetChanged();
    EXPECT_FALSE(number.IsEqual(&near, 1)) << "numbers take no notice of the tolerance";

    // NaN isn't equal to itself, so such a property doesn't even equal its own clone. Code that
    // waits for equality after copying can't rely on it here.
    number.SetValue(std::numeric_limits<float>::quiet_NaN());
    EXPECT_FALSE(number.IsEqual(LitClone(number).get()));
}

TEST(LitProp, clones_carry_everything_of_their_class) {
    CLitPropDataPath path(u"Test.Path");
    path.SetValue("/parts");
    path.SetMultiLine(true);
    path.SetDescription("Parts");
    path.SetGroup(61);
    // Cloned through the base class, so the cast below shows that the real class survives along
    // with what it adds.
    const LitRef<CLitProperty> copy = LitClone<CLitProperty>(path);
    const auto* same = dynamic_cast<CLitPropDataPath*>(copy.get());
    ASSERT_TRUE(same);
    EXPECT_TRUE(path.IsEqual(same));
    EXPECT_TRUE(path.IsSameDataPath(*same));
    EXPECT_EQ(same->GetDescription(), "Parts");
    EXPECT_EQ(same->GetGroup(), 61);

    CLitPropUChar byte(u"Test.Byte");
    byte.SetUnitType(1);
    const LitRef<CLitPropUChar> copied = LitClone(byte);
    EXPECT_TRUE(copied->IsSameNumerical(byte));
    EXPECT_EQ(copied->GetMaximum(), 255);
}

// Every kind of property, each with a value other than its first.
template <class Property>
struct Sample;
// The value is variadic because commas inside braces, as in {1, 2, 3}, would otherwise split it
// into several macro arguments.
#define SAMPLE(Type, ...)                                                                          \
    template <>                                                                                    \
    struct Sample<Type> {                                                                          \
        static Type::ValueType Value() { return __VA_ARGS__; }                                     \
    }
SAMPLE(CLitPropAction, true);
SAMPLE(CLitPropUChar, 7);
SAMPLE(CLitPropNumerical<std::int32_t>, -7);
SAMPLE(CLitPropNumerical<std::uint32_t>, 7u);
SAMPLE(CLitPropNumerical<CLitLong>, -7);
SAMPLE(CLitPropNumerical<CLitULong>, 7u);
SAMPLE(CLitPropNumerical<float>, 0.5f);
SAMPLE(CLitPropNumerical<double>, 0.5);
SAMPLE(CLitPropPath, "/a");
SAMPLE(CLitPropVect, sglVec3<float>{1, 2, 3});
SAMPLE(CLitPropColor, CLitColor(1, 2, 3));
// The lambda is called at once, as a font needs a statement to set its size and the sample has to
// be one expression.
SAMPLE(CLitPropLogFont, [] {
    CLitLogFont font;
    font.SetPointSize(20);
    return font;
}());
SAMPLE(CLitProp<CLitLink>, CLitLink("view://A"));
SAMPLE(CLitProp<CLitUnit>, CLitUnit(CLitUnit::LIT_UNIT_LENGTH, 1, 3, ',', 0, 1));
SAMPLE(CLitProp<QDateTime>, QDateTime(QDate(2012, 12, 16), QTime(9, 5, 7), Qt::UTC));
#undef SAMPLE

template <class Property>
class LitPropOfEveryKind : public testing::Test {};
using EveryKind =
    testing::Types<CLitPropAction, CLitPropUChar, CLitPropNumerical<std::int32_t>,
                   CLitPropNumerical<std::uint32_t>, CLitPropNumerical<CLitLong>,
                   CLitPropNumerical<CLitULong>, CLitPropNumerical<float>,
                   CLitPropNumerical<double>, CLitPropPath, CLitPropVect, CLitPropColor,
                   CLitPropLogFont, CLitProp<CLitLink>, CLitProp<CLitUnit>, CLitProp<QDateTime>>;
TYPED_TEST_SUITE(LitPropOfEveryKind, EveryKind);

TYPED_TEST(LitPropOfEveryKind, copies_and_comes_back_from_xml) {
    TypeParam property(u"Test.Kind");
    const LitRef<TypeParam> clone = LitClone(property);
    EXPECT_TRUE(property.IsEqual(clone.get()));
    property.SetValue(Sample<TypeParam>::Value());
    // Equality looks at the changed mark too, so it is reset to let the value alone make the
    // difference.
    property.ResetChanged();
    EXPECT_FALSE(property.IsEqual(clone.get()));

    platform::XmlDocument document;
    const platform::XmlElement element = document.root().appendElement("Set");
    property.WriteXml(element);
    // Reading goes into the clone, which still has the first value. To be equal afterwards it must
    // take the value over and not be left marked as changed.
    EXPECT_TRUE(clone->ReadXml(element));
    EXPECT_TRUE(property.IsEqual(clone.get()));
}

TEST(LitProp, has_interpolators_once_somebody_makes_them) {
    const CLitPropColor color(u"Test.Colour");
    EXPECT_EQ(color.CreateInterpolator(0), nullptr);
    // Only the addresses of these bytes are used, to show which type was asked for; nothing is
    // read through the pointers. They are static so that the lambda can reach them without a
    // capture, which a function pointer needs.
    static char made[2];
    LitInterpolators<CLitPropColor>::Install(
        [](int type) { return reinterpret_cast<CLitInterpolator*>(&made[type]); });
    EXPECT_EQ(static_cast<void*>(color.CreateInterpolator(1)), &made[1]);
    EXPECT_EQ(CLitPropNumerical<float>(u"Test.Number").CreateInterpolator(1), nullptr);
    // The maker belongs to the class, not to one property, so it is taken out again or later tests
    // would get these pointers.
    LitInterpolators<CLitPropColor>::Install(nullptr);
}

TEST(LitProp, tells_apart_what_its_class_adds) {
    CLitPropNumerical<std::int32_t> a(u"Test.Number"), b(u"Test.Number");
    // An explicit unit type of 0 differs from the default, so the numericals differ while their
    // values still agree.
    b.SetUnitType(0);
    EXPECT_TRUE(a.IsSameValue(b));
    EXPECT_FALSE(a.IsSameNumerical(b));
    b.CopyNumerical(a);
    EXPECT_TRUE(a.IsSameNumerical(b));

    CLitPropString line(u"Test.Text"), lines(u"Test.Text");
    lines.SetMultiLine(true);
    EXPECT_TRUE(line.IsSameValue(lines));
    EXPECT_FALSE(line.IsSameString(lines));
    lines.SetValue("a");
    line.SetValue("A");
    // Texts are compared with regard to case.
    EXPECT_FALSE(line.IsSameValue(lines));
}

TEST(LitProp, is_saved_again_once_it_came_from_a_file) {
    platform::XmlDocument document;
    ASSERT_TRUE(document.parse(QByteArray("<Set><Test.Read Value='4'/></Set>")));
    for (const char16_t* name : {u"Test.Read", u"Test.Missing"}) {
        CLitPropNumerical<std::int32_t> property(name);
        property.SetSave(false);
        // A successful read clears the disabled mark and turns saving on, but leaves read-only
        // alone. For the missing name, flags, marks and value all stay as they were.
        property.SetMarks(LIT_PROP_DISABLED | LIT_PROP_READ_ONLY);
        const bool read = property.ReadXml(document.documentElement());
        EXPECT_EQ(read, property.GetName() == "Test.Read");
        EXPECT_EQ(property.ShouldSave(), read);
        EXPECT_EQ(property.GetMarks(),
                  read ? LIT_PROP_READ_ONLY : LIT_PROP_DISABLED | LIT_PROP_READ_ONLY);
        EXPECT_EQ(property.GetValue(), read ? 4 : 0);
    }
}

TEST(LitProp, writes_nothing_when_it_is_not_saved) {
    platform::XmlDocument document;
    const platform::XmlElement element = document.root().appendElement("Set");
    CLitProp<bool> property(u"Test.Unsaved");
    property.SetSave(false);
    property.WriteXml(element);
    EXPECT_FALSE(element.firstChild());
    property.SetSave(true);
    property.WriteXml(element);
    EXPECT_TRUE(element.child("Test.Unsaved"));
}

TEST(LitProp, deletes_its_registry_value) {
    const platform::RegistryKey key = platform::RegistryKey::currentUser().subkey("LitPropTest");
    CLitPropNumerical<std::int32_t> property(u"Test.Stored");
    property.SetValue(42);
    // Nothing is stored yet, so there is nothing to delete and the call says so.
    EXPECT_FALSE(property.DeleteRegistryValue(key));
    property.SaveToRegistry(key);
    CLitPropNumerical<std::int32_t> loaded(u"Test.Stored");
    EXPECT_TRUE(loaded.LoadFromRegistry(key));
    EXPECT_EQ(loaded.GetValue(), 42);
    EXPECT_TRUE(property.DeleteRegistryValue(key));
    EXPECT_FALSE(loaded.LoadFromRegistry(key));
    // A failed load leaves the value it had before.
    EXPECT_EQ(loaded.GetValue(), 42);
    key.remove();
}

TEST(LitPropDataPath, keeps_its_description_beside_its_path) {
    platform::XmlDocument document;
    const platform::XmlElement element = document.root().appendElement("Set");
    CLitPropDataPath path(u"Path0");
    path.SetValue("/first");
    path.SetDescription("First");
    path.WriteXml(element);
    path.SetValue("/second");
    path.SetDescription("Second");
    // The parent now has two elements called Path0, as writing appends instead of replacing.
    // Reading takes the first.
    path.WriteXml(element);

    CLitPropDataPath read(u"Path0");
    EXPECT_TRUE(read.ReadXml(element));
    EXPECT_EQ(read.GetValue(), "/first");
    EXPECT_EQ(read.GetDescription(), "First");

    element.firstChild().removeAttribute("Description");
    // Loading is skipped for an unsaved path, so the description stays even though its attribute
    // is gone. Once saving is on, the missing attribute empties it.
    read.SetSave(false);
    EXPECT_FALSE(read.ReadXml(element)) << "an unsaved path reads nothing";
    EXPECT_EQ(read.GetDescription(), "First");
    read.SetSave(true);
    EXPECT_TRUE(read.ReadXml(element));
    EXPECT_EQ(read.GetDescription(), "");
}

TEST(LitPropPropertySet, shares_the_set_with_its_clones) {
    auto property = LitMake<CLitPropPropertySet>(u"Test.Nested");
    property->SetSet(LitMake<CLitPropertySet>());
    // The property gets the set it already holds. Letting go of the old one before taking the new
    // one would destroy it.
    property->SetSet(property->GetValue());
    const LitRef<CLitPropPropertySet> clone = LitClone(*property);
    // The clone is now the only one of the two properties left, so the set has to live on through
    // its reference.
    property.reset();
    ASSERT_TRUE(clone->GetSet());
    EXPECT_TRUE(clone->GetSet()->AddProperty(LitMake<CLitProp<bool>>(u"Test.Member")));
    EXPECT_TRUE(clone->IsChanged());
}
