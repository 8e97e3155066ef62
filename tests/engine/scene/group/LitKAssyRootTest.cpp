/*
 * Looks up the modifiers of a scene's root by property id while its updates are disabled, and
 * checks that a clone is a root with the same name and colour but with a child of its own.
 */
#include "engine/scene/group/LitKAssyRoot.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"

#include <gtest/gtest.h>

TEST(LitKAssyRoot, offers_its_properties_while_it_is_editable) {
    const auto root = LitMake<CLitKAssyRoot>(nullptr);
    const auto meta = LitMake<CLitPropString>(u"Meta.Maker");
    root->AddMetaProperty(meta);
    root->SetUpdateEnabled(false);
    for (const QString name :
         {"Actor.Name", "Actor.BomId", "Actor.Color", "Actor.Alpha", "Group.Pvs", "Meta.Maker"}) {
        const std::int32_t id = CLitPropIDServer::Instance().GetID(name);
        // With updates disabled, a lookup with false finds none of these properties. Passing true
        // finds them nonetheless, even the one that was added as a meta property.
        EXPECT_FALSE(root->FindModifier(id, false)) << name.toStdString();
        EXPECT_TRUE(root->FindModifier(id, true)) << name.toStdString();
    }
    EXPECT_FALSE(root->FindModifier(CLitPropIDServer::Instance().GetID(u"Actor.Location"), true));
}

TEST(LitKAssyRoot, clones_are_roots_with_children_of_their_own) {
    const auto root = LitMake<CLitKAssyRoot>(nullptr);
    const auto group = LitMake<CLitKAssyGroup>(nullptr);
    group->SetName("group");
    root->AddChild(group.get());
    root->SetOwnColor(CLitColor(1, 2, 3), true);
    const LitRef<CLitKAssyRoot> copy = LitClone(*root);
    EXPECT_EQ(copy->GetIdent(), "-1");
    EXPECT_EQ(copy->GetDisplayName(), "Root");
    EXPECT_EQ(copy->GetOwnColor(), CLitColor(1, 2, 3));
    ASSERT_TRUE(copy->FindByName(u"group"));
    // Another address under the same name: the child was copied, not shared.
    EXPECT_NE(copy->FindByName(u"group"), group.get());
    EXPECT_TRUE(copy->PublishChanges());
}
