/*
 * Checks which properties are offered for a selection, how changes are applied and reported, how
 * live edits are taken back, and how values become linked text. Show hands objects to the manager
 * as a change of selection, Apply sends it one property for one object, and GetShown writes the
 * offered properties as a string. Log, added as observer by the fixture, counts the two kinds of
 * report separately, since applying to an object that isn't shown must cause only the first.
 */
#include "tests/engine/animation/Gauge.h"
#include "tests/engine/scene/TreeFixture.h"

#include "engine/geometry/math/LitPropFrame.h"
#include "engine/selection/LitPropertyManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/selection/LitSelection.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/values/LitUnitManager.h"

#include <gtest/gtest.h>

namespace {

struct Log : CLitIObsProperties {
    void OnPropertiesChanged(CLitObject*, CLitPropertyMap* changes) override {
        // Observers may hold it for a moment.
        const LitRef<CLitPropertyMap> held = changes;
        ++m_nChanged;
    }
    void OnShownPropertiesChanged(CLitObject*) override { ++m_nShown; }
    int m_nChanged = 0;
    int m_nShown = 0;
};

class LitPropertyManagerTest : public testing::Test {
protected:
    LitPropertyManagerTest() { m_manager->AddObserver(m_log.get()); }

    void Show(const CLitSelection::ObjectList& objects) {
        // The selection ends with this function, so the manager can't rely on the pointer later,
        // for instance in RefreshSelection.
        LitValue<CLitSelection> selection;
        *selection += objects;
        m_manager->OnSelectionChanged(nullptr, &*selection);
    }

    // Only red varies, so one number tells which change an object has taken.
    static LitRef<CLitPropColor> Color(std::uint8_t red) {
        const auto property = LitMake<CLitPropColor>(u"Actor.Color");
        property->SetValue(CLitColor(red, 0, 0, 255));
        return property;
    }
    void Apply(CLitModifiable& object, const LitRef<CLitProperty>& property) {
        // The map lives on the stack while Log takes and drops a reference to it; that must not
        // destroy it.
        CLitPropertyMap changes;
        changes.SetProperty(&object, property);
        m_manager->ApplyPropertyMap(changes);
    }

    /// "Actor.Alpha Actor.Color*": a star where the objects differ.
    QString GetShown() {
        std::vector<CLitProperty*> properties;
        m_manager->GetShownProperties().GetProperties(properties);
        QStringList names;
        for (const CLitProperty* property : properties)
            names << property->GetName() + (property->IsChanged() ? "" : "*");
        // Sorted, so the expected strings don't depend on the order in the set.
        names.sort();
        return names.join(u' ');
    }

    const LitRef<PlainRoot> m_root = LitMake<PlainRoot>(QStringLiteral("Root"));
    // Built from *m_root, which therefore has to be declared first.
    const LitRef<PlainGroup> m_a = AddGroup(*m_root, "A"), m_b = AddGroup(*m_root, "B");
    const LitRef<Log> m_log = LitMake<Log>();
    const LitRef<CLitPropertyManager> m_manager = LitMake<CLitPropertyManager>();
};

} // namespace

TEST_F(LitPropertyManagerTest, OffersWhatTheSelectedObjectsHaveInCommon) {
    const auto supplier = LitMake<CLitPropString>(u"meta.supplier");
    supplier->SetValue("X");
    m_a->AddMetaProperty(supplier);
    Show({m_a.get()});
    EXPECT_EQ(GetShown(), "Actor.Alpha Actor.Color Actor.Name meta.supplier");
    EXPECT_TRUE(m_manager->IsShown(m_a.get()));
    EXPECT_FALSE(m_manager->IsShown(m_b.get()));

    // Names belong to one object.
    Show({m_a.get(), m_b.get()});
    EXPECT_EQ(GetShown(), "Actor.Alpha Actor.Color");
    // Both objects still have a colour, but the values differ now, hence the star.
    Apply(*m_b, Color(9));
    EXPECT_EQ(GetShown(), "Actor.Alpha Actor.Color*");
    m_b->AddMetaProperty(supplier);
    // The property was added to the object directly, so the manager has to be asked to compare
    // again.
    m_manager->RefreshSelection();
    EXPECT_EQ(GetShown(), "Actor.Alpha Actor.Color* meta.supplier");

    const auto gauge = LitMake<Gauge>();
    Show({m_a.get(), m_b.get(), gauge.get()});
    // A gauge has nothing in common with the groups. Then even a selected object isn't shown,
    // though all three are still counted.
    EXPECT_EQ(GetShown(), "");
    EXPECT_FALSE(m_manager->IsShown(m_a.get()));
    EXPECT_EQ(m_manager->GetSelectedCount(), 3);
}

TEST_F(LitPropertyManagerTest, TellsOnceWhatIsAppliedAndShown) {
    Show({m_a.get()});
    *m_log = Log();
    // m_b isn't selected, so this is reported as a change but not as a change of what is shown.
    Apply(*m_b, Color(1));
    EXPECT_EQ(m_log->m_nShown, 0);
    Apply(*m_a, Color(1));
    EXPECT_EQ(m_log->m_nShown, 1);
    const auto unchanged = Color(2);
    // A property not marked as changed carries no value to apply: red stays 1, yet the call is
    // reported as the third.
    unchanged->ResetChanged();
    Apply(*m_a, unchanged);
    EXPECT_EQ(m_log->m_nChanged, 3);
    EXPECT_EQ(m_a->GetEffectiveColor().m_nRed, 1);
    // What it was before the first change.
    EXPECT_EQ(
        dynamic_cast<CLitPropColor*>(m_a->GetNeutralProperty(Color(0)->GetID()))->GetValue().m_nRed,
        LitMake<PlainGroup>()->GetEffectiveColor().m_nRed);

    // A cutting plane that has moved shows another depth.
    const auto location = LitMake<CLitPropLocation>(u"Actor.Location");
    location->SetValue(CLitLocation());
    *m_log = Log();
    Apply(*m_a, location);
    // The location isn't among the offered properties, but applying it to a shown object still has
    // to be reported.
    EXPECT_EQ(m_log->m_nShown, 1);
}

TEST_F(LitPropertyManagerTest, TakesLiveEditsBack) {
    Apply(*m_a, Color(1));
    m_manager->SaveState();
    Apply(*m_a, Color(2));
    m_manager->SaveState();
    // Two edits after one SaveState go back in one step to 2, the value at the time of saving, not
    // to 3.
    Apply(*m_a, Color(3));
    Apply(*m_a, Color(4));
    m_manager->RestoreState();
    EXPECT_EQ(m_a->GetEffectiveColor().m_nRed, 2);
    m_manager->RestoreState();
    EXPECT_EQ(m_a->GetEffectiveColor().m_nRed, 1);
    // Both saved states are used up, so this changes nothing.
    m_manager->RestoreState();
    EXPECT_EQ(m_a->GetEffectiveColor().m_nRed, 1);
}

TEST_F(LitPropertyManagerTest, LinkedTextsShowValuesInTheUsersUnits) {
    struct Ruler : Gauge {
        void GetModifiers(CLitModifierList& list, bool) override {
            const auto length = LitMake<Level>(u"Ruler.Length");
            length->SetUnitType(CLitUnit::LIT_UNIT_LENGTH);
            // Held in millimetres, the last unit given to the CLitUnit below. In centimetres with
            // two decimals, 25.4 becomes "2.54 cm".
            length->SetValue(25.4f);
            list.push_back(LitBind<&Gauge::SetLevel>(static_cast<Gauge*>(this), length));
        }
    };
    const auto ruler = LitMake<Ruler>();
    const auto units = LitMake<CLitUnitManager>();
    units->SetLengthUnit(CLitUnit(CLitUnit::LIT_UNIT_LENGTH, CLitUnit::LIT_UNIT_CENTIMETER, 2, '.',
                                  CLitUnit::LIT_UNIT_SHORT_NAME, CLitUnit::LIT_UNIT_MILLIMETER));
    m_a->SetDisplayName("Bolt");
    const auto text = &CLitPropertyManager::GetLinkedPropertyText;
    EXPECT_EQ(text(ruler.get(), "Ruler.Length", units.get()), "2.54 cm");
    // This name gives the display name of the object, to which no unit applies.
    EXPECT_EQ(text(m_a.get(), "Label String", units.get()), "Bolt");
    EXPECT_EQ(text(m_a.get(), "Ruler.Length", units.get()), "");
}

// GetGroupInfo is called on the class, so captions depend neither on a selection nor on the
// fixture's manager.
TEST_F(LitPropertyManagerTest, GroupsOfPropertiesHaveCaptions) {
    EXPECT_EQ(CLitPropertyManager::GetGroupInfo(8).m_caption, "Animation");
    EXPECT_EQ(CLitPropertyManager::GetGroupInfo(42).m_caption, "Style (subscribed): ");
    EXPECT_EQ(CLitPropertyManager::GetGroupInfo(99).m_nOrder, 100001);
    EXPECT_EQ(CLitPropertyManager::GetGroupInfo(100).m_caption, "");
}
