/*
 * Checks which properties a dummy offers for editing, and that a clone keeps its class, display
 * name and local frame.
 */
#include "engine/scene/group/LitDummy.h"

#include "Fennix/property/LitModifier.h"

#include "tests/engine/scene/ActorFixture.h"

#include <QStringList>

using LitDummy = ActorFixture;

TEST_F(LitDummy, offers_its_place_and_its_names) {
    const auto dummy = LitMake<CLitDummy>(m_core.get());
    GetRoot().AddChild(dummy.get());
    // Joins the names in list order, so a changed order fails as much as a missing name.
    const auto offered = [&dummy](bool all) {
        CLitModifierList list;
        dummy->GetModifiers(list, all);
        QStringList names;
        for (const auto& modifier : list)
            names << modifier->GetProperty()->GetName();
        return names.join(u' ');
    };
    EXPECT_EQ(offered(false), "Actor.Location Actor.Name Actor.BomId");
    // With updates disabled the dummy hides its properties, unless the caller asks for all of
    // them.
    dummy->SetUpdateEnabled(false);
    EXPECT_EQ(offered(false), "");
    EXPECT_EQ(offered(true), "Actor.Location Actor.Name Actor.BomId");
}

TEST_F(LitDummy, copies_stand_where_the_original_stood) {
    const auto dummy = LitMake<CLitDummy>(m_core.get());
    CLitFrame frame;
    frame.SetOrigin({1, 2, 3});
    dummy->SetLocalFrame(frame);
    dummy->SetDisplayName("A place");
    // The clone is checked without being added to a tree, hence by its local frame.
    const auto copy = LitClone(*dummy);
    EXPECT_EQ(copy->GetClassName(), "CLitDummy");
    EXPECT_EQ(copy->GetDisplayName(), "A place");
    EXPECT_EQ(copy->GetLocalFrame().GetOrigin(), (sglVec3f{1, 2, 3}));
}
