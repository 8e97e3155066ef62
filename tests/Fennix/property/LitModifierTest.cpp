#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropNumerical.h"

#include <gtest/gtest.h>

// Stands in for the scene's object with modifiers.
class CLitModifiable {
public:
    virtual ~CLitModifiable() = default;
    bool AreModifiersSuspended() const { return m_bSuspended; }
    void AnnounceChange() {}

    bool m_bSuspended = false;
};

namespace {

class Lamp : public CLitModifiable {
public:
    void SetOn(CLitProp<bool>* property) {
        m_bOn = property->GetValue();
        ++m_nCalls;
        // A setter may hold the property for a while.
        const LitRef<CLitProperty> held(property);
    }
    void SetPower(CLitPropNumerical<float>*) { ++m_nCalls; }
    void SetAny(CLitProperty*) { ++m_nCalls; }

    bool m_bOn = false;
    int m_nCalls = 0;
};

class Table : public CLitModifiable {};

} // namespace

TEST(LitModifier, hands_properties_of_its_id_and_class_to_the_setter) {
    Lamp lamp;
    const auto own = LitMake<CLitProp<bool>>(u"Lamp.On");
    const LitRef<CLitIModifier> on = LitBind<&Lamp::SetOn>(&lamp, own);
    const auto power =
        LitBind<&Lamp::SetPower>(&lamp, LitMake<CLitPropNumerical<float>>(u"Lamp.Power"));
    EXPECT_EQ(on->GetProperty(), own.get());
    EXPECT_EQ(on->GetOwner(), &lamp);

    // Nobody holds the property: it must survive the call.
    CLitPropAction action(u"Lamp.On");
    action.SetValue(true);
    on->Apply(&action);
    EXPECT_TRUE(lamp.m_bOn) << "a class derived from the bound one will do";
    EXPECT_FALSE(own->GetValue()) << "storing the value is the setter's job";

    lamp.m_nCalls = 0;
    CLitProp<bool> otherId(u"Lamp.Off");
    CLitProp<float> otherClass(u"Lamp.Power");
    on->Apply(&otherId);
    on->Apply(nullptr);
    power->Apply(&otherClass);
    lamp.m_bSuspended = true;
    on->Apply(&action);
    EXPECT_EQ(lamp.m_nCalls, 0);
}

TEST(LitModifier, follows_its_owner) {
    Lamp first, second;
    Table table;
    CLitProp<bool> property(u"Lamp.On");
    const auto on = LitBind<&Lamp::SetOn>(&first, LitMake<CLitProp<bool>>(u"Lamp.On"));
    on->SetOwner(&second);
    on->SetOwner(nullptr);
    on->Apply(&property);
    EXPECT_EQ(first.m_nCalls, 0);
    EXPECT_EQ(second.m_nCalls, 1);
    on->SetOwner(&table);
    EXPECT_EQ(on->GetOwner(), nullptr);
    on->SetOwner(&first);
    on->DetachOwner();
    on->Apply(&property);
    EXPECT_EQ(on->GetProperty(), nullptr);
    EXPECT_EQ(first.m_nCalls, 0);
}

TEST(LitModifier, without_a_property_matches_only_unnamed_ones) {
    Lamp lamp;
    const auto any = LitBind<&Lamp::SetAny>(&lamp, LitRef<CLitProperty>());
    CLitProp<bool> named(u"Lamp.On"), unnamed(0);
    any->Apply(&named);
    EXPECT_EQ(lamp.m_nCalls, 0);
    any->Apply(&unnamed);
    EXPECT_EQ(lamp.m_nCalls, 1);
}
