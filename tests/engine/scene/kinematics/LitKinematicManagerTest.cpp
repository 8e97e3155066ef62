/*
 * Sets up joints through the modifiers of groups and checks what follows from them: the modifiers
 * on offer, the freedoms of the link, the manager's record of linked groups, and the movement of a
 * dragged group. Applying a type other than FREE gives a group its link, and FREE takes it away,
 * but the limits are kept for the next joint. A drag is set with DragLinkedGroup and carried out
 * by Step; ResetToBuildPose takes it back. The last test draws the symbols of joints and reads the
 * pixels.
 */
#include "engine/scene/kinematics/LitKinematicManager.h"

#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/scene/group/LitDummy.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/values/LitUnitManager.h"
#include "tests/support/GlFixture.h"

#include <QStringList>

#include <gtest/gtest.h>

namespace {

// The order matters: the values are passed on as they are to the property for the link type.
enum { FREE, PIVOT, SPHERICAL, LINEAR, RIGID };

class LitKinematicManagerTest : public testing::Test {
protected:
    LitRef<CLitKAssyGroup> Add(CLitKAssyGroup* parent, const sglVec3f& place = {}) {
        const auto group = LitMake<CLitKAssyGroup>(m_core.get());
        if (parent) parent->AddChild(group.get());
        CLitFrame frame;
        frame.SetOrigin(place);
        group->SetLocalFrame(frame);
        return group;
    }
    CLitKinematicManager& Manager() { return *m_core->GetKinematicManager(); }

    LitRef<CLitVornic> m_core = LitMake<CLitVornic>();
    // Add uses m_core, so this has to be declared after it. The base has no parent.
    LitRef<CLitKAssyGroup> m_base = Add(nullptr);
};

template <class Property, class Value>
void Set(const LitRef<CLitIModifier>& modifier, Value value) {
    auto* const property = static_cast<Property*>(modifier->GetProperty());
    property->SetValue(value);
    modifier->Apply(property);
}
// Passing true to the lookup finds the modifier even where the present type of joint doesn't offer
// it, so a test can set a limit or an axis regardless of the type.
template <class Property, class Value>
void Set(CLitKAssyGroup& group, QStringView name, Value value) {
    Set<Property>(group.FindModifier(CLitPropIDServer::Instance().GetID(name), true), value);
}
void SetType(CLitKAssyGroup& group, std::uint32_t type) {
    Set<CLitPropEnum>(group.MakeLinkTypeModifier(), type);
}

// Lists what the group offers for its present type, in order, with the part of the name before the
// first dot cut off: KinematicLink.Axis becomes Axis.
QString Offered(CLitKAssyGroup& group) {
    CLitModifierList list;
    group.AppendKinematicModifiers(list, false);
    QStringList names;
    for (const auto& modifier : list)
        names << modifier->GetProperty()->GetName().section(u'.', 1);
    return names.join(u' ');
}

// Six digits: the shifts along x, y and z, then the turns about them. The group must have a link,
// so not while its type is FREE.
std::string Freedoms(const CLitKAssyGroup& group) {
    std::string text;
    for (const bool free : group.GetKineLink()->m_bFree)
        text += free ? '1' : '0';
    return text;
}

} // namespace

TEST_F(LitKinematicManagerTest, links_offer_what_their_type_needs) {
    struct Case {
        std::uint32_t type, axis;
        bool limited;
        const char* offered;
        const char* freedoms;
    };
    // A pivot about axis 2 frees index 3 + 2 = 5, and a linear joint along axis 1 frees index 1. A
    // spherical joint turns about three axes and so offers no axis to choose. Limits are offered
    // for the free directions once they are activated, minimums before maximums; a rigid joint
    // offers nothing even then.
    const Case cases[] = {
        {PIVOT, 2, false, "Axis BoundariesActivation", "000001"},
        {PIVOT, 0, true, "Axis BoundariesActivation DOF3MinValue DOF3MaxValue", "000100"},
        {SPHERICAL, 1, true,
         "BoundariesActivation DOF3MinValue DOF4MinValue DOF5MinValue DOF3MaxValue DOF4MaxValue "
         "DOF5MaxValue",
         "000111"},
        {LINEAR, 1, true, "Axis BoundariesActivation DOF1MinValue DOF1MaxValue", "010000"},
        {RIGID, 1, true, "", "000000"}};
    const auto group = Add(m_base.get());
    EXPECT_EQ(Offered(*group), "");
    for (const Case& c : cases) {
        SCOPED_TRACE(c.offered);
        SetType(*group, c.type);
        Set<CLitPropEnum>(*group, u"KinematicLink.Axis", c.axis);
        Set<CLitProp<bool>>(*group, u"KinematicLink.BoundariesActivation", c.limited);
        EXPECT_EQ(Offered(*group), c.offered);
        EXPECT_EQ(Freedoms(*group), c.freedoms);
    }
    // Known, but not for this type.
    bool found = false;
    const std::int32_t axis = CLitPropIDServer::Instance().GetID(u"KinematicLink.Axis");
    // No modifier comes back, but found is set: this tells a property that doesn't suit the joint
    // from an id that is unknown to the group.
    EXPECT_FALSE(group->FindModifier(axis, false, found));
    EXPECT_TRUE(found);
}

TEST_F(LitKinematicManagerTest, knows_the_groups_that_are_linked) {
    const auto first = Add(m_base.get()), second = Add(m_base.get());
    SetType(*first, PIVOT);
    SetType(*second, LINEAR);
    EXPECT_EQ(Manager().GetLinks().size(), 2u);
    std::set<CLitAssyGroup*> groups;
    Manager().CollectLinkedGroups(groups);
    // The base counts as well, although it has no link itself: two links, but three groups.
    EXPECT_EQ(groups, (std::set<CLitAssyGroup*>{m_base.get(), first.get(), second.get()}));

    SetType(*first, FREE);
    EXPECT_FALSE(first->GetKineLink());
    // The second group is still linked, so losing one joint must not clear the mark on their
    // parent.
    EXPECT_TRUE(m_base->HasLinkedChild());
    SetType(*second, FREE);
    EXPECT_FALSE(m_base->HasLinkedChild());
    EXPECT_TRUE(Manager().GetLinks().empty());
}

TEST_F(LitKinematicManagerTest, limits_change_only_when_they_are_set_to_another_value) {
    const auto group = Add(m_base.get());
    SetType(*group, PIVOT);
    Manager().StartFreeDragging();
    CLitModifierList list;
    group->AppendKinematicModifiers(list, true);
    // The axis, the activation and a minimum and a maximum for six directions: 2 + 12 = 14,
    // whatever the type needs.
    EXPECT_EQ(list.size(), 14u);
    for (const auto& modifier : list)
        modifier->Apply(modifier->GetProperty());
    EXPECT_FALSE(Manager().IsRebuildRequested());
    // The limit is a double but its property a float, and 3.14159 doesn't survive that conversion
    // exactly. Equality here shows that applying an unchanged value wrote nothing back.
    EXPECT_EQ(group->GetKineLink()->m_fMax[5], 3.14159);
    Set<CLitPropNumerical<float>>(*group, u"KinematicLink.DOF5MaxValue", 1.0f);
    EXPECT_TRUE(Manager().IsRebuildRequested());
    EXPECT_EQ(group->GetKineLink()->m_fMax[5], 1.0);
    LitValue<CLitUnitManager> units;
    units->SetLocaleDefaults();
    const auto text = [&](QStringView key) {
        return units->FormatFloatProperty(
            group->GetPropertyById(CLitPropIDServer::Instance().GetID(key)).get(), true);
    };
    // Directions 3 to 5 are angles, kept in radians: 1 radian is 57.30 degrees. Directions 0 to 2
    // are lengths.
    EXPECT_EQ(text(u"KinematicLink.DOF5MaxValue"), "57.30 Deg");
    EXPECT_EQ(text(u"KinematicLink.DOF2MaxValue"), "150.00 mm");
}

TEST_F(LitKinematicManagerTest, a_joint_that_was_free_meanwhile_has_its_limits_again) {
    const auto group = Add(m_base.get());
    // Goes through the history as an edit by the user would, unlike Set, which applies a value
    // directly.
    const auto edit = [&](const LitRef<CLitProperty>& value) {
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
        command->GetMap().SetProperty(group.get(), value);
        m_core->GetCommandManager()->PushCommand(command);
    };
    const auto setType = [&](std::uint32_t type) {
        const auto value = LitMake<CLitPropEnum>(u"KinematicLink.Type");
        value->SetValue(type);
        edit(value);
    };
    setType(PIVOT);
    const auto limit = LitMake<CLitPropNumerical<float>>(u"KinematicLink.DOF5MaxValue");
    limit->SetValue(0.5f);
    edit(limit);
    const auto limited = LitMake<CLitProp<bool>>(u"KinematicLink.BoundariesActivation");
    limited->SetValue(true);
    edit(limited);
    setType(FREE);
    // The group has no link at this moment, so the value comes from what it has kept of its former
    // joint.
    const auto kept = group->FindModifier(limited->GetID(), true);
    EXPECT_TRUE(kept->GetProperty()->IsEqual(limited.get())) << "a view made now keeps this";
    setType(PIVOT);
    EXPECT_EQ(group->GetKineLink()->m_fMax[5], 0.5);
    EXPECT_TRUE(group->GetKineLink()->m_bBoundariesActive);
}

TEST_F(LitKinematicManagerTest, a_joint_of_a_copied_part_turns_as_that_of_the_part) {
    const auto part = Add(m_base.get());
    for (const bool limited : {false, true}) {
        // The part is still a pivot from the first pass. It gets its limits activated and is then
        // set free, so this time the copy is made of a part without a link that has kept settings.
        // In the first pass the part had never had a joint.
        if (limited) {
            Set<CLitProp<bool>>(*part, u"KinematicLink.BoundariesActivation", true);
            SetType(*part, FREE);
        }
        const auto copy = Add(m_base.get());
        // The part is free at this point in both passes; the two get their joints after the copy,
        // which must lead to the same freedoms.
        copy->CopyPropertiesFrom(*part, true, true, false, false, true);
        SetType(*part, PIVOT);
        SetType(*copy, PIVOT);
        EXPECT_EQ(Freedoms(*copy), Freedoms(*part));
        EXPECT_EQ(copy->GetKineLink()->m_bBoundariesActive, limited);
    }
}

TEST_F(LitKinematicManagerTest, a_dragged_door_turns_on_its_hinge_and_escape_closes_it) {
    const auto door = Add(m_base.get(), {10, 0, 0});
    CLitFrame hinge;
    hinge.SetOrigin({7, 0, 0});
    door->SetLocalAttachedFrame(hinge);
    SetType(*door, PIVOT);
    m_core->GetSelectionManager()->GetSelection()->Add(door.get());
    ASSERT_TRUE(Manager().StartFreeDragging());
    // Starting to drag moves nothing by itself.
    EXPECT_TRUE(door->GetLocalFrame().GetOrigin().equals({10, 0, 0}, 1e-5));

    // The hinge is 3 away, so this asks for exactly a quarter turn. It merely sets the goal:
    // IsDone is false until Step has solved it, and then the door's X axis points along y.
    Manager().DragLinkedGroup(door.get(), sglMatrixf::translation({-3, 3, 0}));
    EXPECT_FALSE(Manager().IsDone());
    Manager().Step();
    EXPECT_TRUE(Manager().IsDone());
    EXPECT_TRUE(door->GetLocalFrame().GetOrigin().equals({7, 3, 0}, 1e-3));
    EXPECT_TRUE(door->GetLocalFrame().GetXAxis().equals({0, 1, 0}, 1e-3));

    Manager().ResetToBuildPose();
    EXPECT_TRUE(door->GetLocalFrame().GetOrigin().equals({10, 0, 0}, 1e-5));
    EXPECT_TRUE(door->GetLocalFrame().GetXAxis().equals({1, 0, 0}, 1e-5));
}

TEST_F(LitKinematicManagerTest, limits_are_mirrored_with_the_group) {
    const auto lid = Add(m_base.get(), {0, 0, 20});
    SetType(*lid, LINEAR);
    Set<CLitProp<bool>>(*lid, u"KinematicLink.BoundariesActivation", true);
    // The limits are places along the z axis of the base, and the lid starts at the lower one, 20.
    // No axis is set, so the joint keeps its default, z.
    Set<CLitPropNumerical<float>>(*lid, u"KinematicLink.DOF2MinValue", 20.0f);
    Set<CLitPropNumerical<float>>(*lid, u"KinematicLink.DOF2MaxValue", 80.0f);
    m_core->GetSelectionManager()->GetSelection()->Add(lid.get());
    // A pivot stays when its group is mirrored. The second group has none yet.
    for (const bool hasPivot : {true, false}) {
        // Takes back the mirroring and the pivot of the pass before.
        m_base->SetLocalLocation({});
        if (hasPivot) m_base->SetLocalAttachedFrame({});
        Set<CLitPropNumerical<float>>(m_base->MakeScaleZModifier(), -1.0f);
        // Brings the lid up to date with its mirrored base before the drag is started.
        lid->UpdateNow();
        ASSERT_TRUE(Manager().StartFreeDragging());
        // The pull is in the world and counts from the start of the drag; in the mirrored base its
        // sign is reversed. -30 leads to 20 + 30 = 50, -90 would lead to 110 and stops at 80, and
        // 9 would lead to 11 and stops at 20.
        for (const auto& [pull, reached] : {std::pair{-30.0f, 50.0f}, {-90.0f, 80.0f}, {9, 20}}) {
            Manager().DragLinkedGroup(lid.get(), sglMatrixf::translation({0, 0, pull}));
            Manager().Step();
            EXPECT_NEAR(lid->GetLocalFrame().GetOrigin().z, reached, 1e-2);
        }
        Manager().ResetToBuildPose();
    }
}

/// One unit is one pixel, and the viewer looks down the z axis.
class LitKineLinkSymbol : public GlFixture {
protected:
    void SetUp() override {
        GlFixture::SetUp();
        CLitPreferences::GetInstance().SetGizmosSize(120);
        glMatrixMode(GL_PROJECTION);
        glLoadIdentity();
        glOrtho(0, kSize, 0, kSize, -1000, 1000);
        glMatrixMode(GL_MODELVIEW);
        glLoadIdentity();
        glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    }
};

TEST_F(LitKineLinkSymbol, shows_how_the_joint_moves) {
    const auto core = LitMake<CLitVornic>();
    const auto root = LitMake<CLitKAssyRoot>(core.get());
    const auto base = LitMake<CLitKAssyGroup>(core.get());
    const auto group = LitMake<CLitDummy>(core.get());
    root->AddChild(base.get());
    base->AddChild(group.get());
    CLitFrame middle;
    middle.SetOrigin({50, 50, 0});
    group->SetLocalFrame(middle);
    SetType(*group, RIGID);
    core->GetKinematicManager()->DrawLinkGizmos();
    EXPECT_EQ(drawnPixels(), 0);

    // Turns about the line of sight: an arrow goes round it, open from 270 to 360 degrees.
    SetType(*group, PIVOT);
    core->GetKinematicManager()->DrawLinkGizmos();
    // Takes the strongest blue in a square of 5 x 5 pixels, so that a thin line may run a little
    // beside the calculated point.
    const auto isBlue = [this](int x, int y) {
        int blue = 0;
        for (int dx = -2; dx <= 2; ++dx)
            for (int dy = -2; dy <= 2; ++dy)
                blue = std::max(blue, pixel(x + dx, y + dy).blue);
        return blue > 60;
    };
    // The arrow has a radius of about 45 round {50, 50}. The first two points lie on it at 0 and
    // 90 degrees; {82, 18} lies on it at 315, in the gap.
    EXPECT_TRUE(isBlue(95, 50));
    EXPECT_TRUE(isBlue(50, 95));
    EXPECT_FALSE(isBlue(82, 18));

    // Without this the arrow of the pivot would still be there and could be counted below.
    clear();
    SetType(*group, LINEAR);
    Set<CLitPropEnum>(group->MakeLinkAxisModifier(), 0u);
    core->GetKinematicManager()->DrawLinkGizmos();
    int red = 0;
    // Counts the columns with red in them, which gives the length of the symbol along x. The line
    // at y = 50 lies between the pixel rows 49 and 50 and may be drawn in either.
    for (int x = 0; x < kSize; ++x)
        red += pixel(x, 50).red > 60 || pixel(x, 49).red > 60;
    EXPECT_GT(red, 40);
    EXPECT_LT(red, 75);

    clear();
    // The group still has its joint and its parent, but is no longer part of the scene, and so its
    // symbol must not be drawn.
    root->RemoveChild(base.get());
    core->GetKinematicManager()->DrawLinkGizmos();
    EXPECT_EQ(drawnPixels(), 0);
}
