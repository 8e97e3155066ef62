/*
 * Checks how a group takes over place, bound, colour and opacity from the tree around it, and what
 * it offers to editors and to copy and paste. The trees are built from Thing, which can pose as
 * any kind and fill a cube, under a plain root without a document. Place only records a new
 * location; PublishChanges on the root carries it down to world frames and observers.
 * SetLocalFrame, SetWorldFrame and the attached frame setters are expected to work at once,
 * without publishing.
 */
#include "engine/scene/group/LitKAssyGroup.h"

#include "engine/geometry/math/LitPropFrame.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropVect.h"
#include "tests/engine/scene/TreeFixture.h"

#include <gtest/gtest.h>

#include <memory>
#include <numbers>

namespace {

/// A group of given kinds that fills a unit cube about its origin, or nothing.
struct Thing : CLitKAssyGroup {
    // The null core means that these tests must keep to what a group can do without one.
    explicit Thing(std::uint32_t kinds = 0, bool solid = false)
        : CLitKAssyGroup(nullptr), m_nKinds(kinds), m_bSolid(solid) {}
    std::uint32_t GetKinds() const override { return m_nKinds; }
    void CollectBound(CLitBBox& bound) override {
        CLitBBox cube({-0.5f, -0.5f, -0.5f}, {0.5f, 0.5f, 0.5f});
        // Bounds are collected in world coordinates, so the cube is placed by the group's world
        // frame first. The base class then adds what is below.
        cube.Transform(GetWorldFrame().GetMatrix());
        if (m_bSolid) bound.Merge(cube);
        CLitKAssyGroup::CollectBound(bound);
    }

    std::uint32_t m_nKinds;
    bool m_bSolid;
};

LitRef<Thing> Add(CLitAssyGroup& parent, std::uint32_t kinds = 0, bool solid = false) {
    const auto thing = LitMake<Thing>(kinds, solid);
    parent.AddChild(thing.get());
    return thing;
}

CLitFrame At(float x, float y = 0, float z = 0) {
    CLitFrame frame;
    frame.SetOrigin({x, y, z});
    return frame;
}

// Goes through the property as an edit does, so the world frame stays the old one until the next
// publishing.
void Place(CLitKAssyGroup& group, const CLitFrame& frame) {
    CLitLocation location;
    location.SetFrame(frame, true);
    const auto property = LitMake<CLitPropLocation>(u"Actor.Location");
    property->SetValue(location);
    group.SetLocation(property.get());
}

CLitFrame Turned(float scale) {
    CLitFrame frame;
    // A quarter of a turn about Z with all axes scaled alike: Turned(2) takes (1, 0, 0) to (0, 2,
    // 0).
    sglMatrixf matrix = MatrixFromAxisAngle({0, 0, 1}, std::numbers::pi / 2);
    for (int axis = 0; axis < 3; ++axis)
        matrix.setColumn(axis, matrix.column(axis) * scale);
    frame.SetMatrix(matrix);
    return frame;
}

bool IsAt(const CLitKAssyGroup& group, const sglVec3f& origin) {
    return group.GetWorldFrame().GetOrigin().equals(origin, 1e-5);
}

} // namespace

TEST(LitKAssyGroup, follows_the_groups_above_once_they_are_published) {
    const auto root = LitMake<PlainRoot>();
    const auto outer = Add(*root), inner = Add(*outer), part = Add(*inner);
    Place(*part, At(1));
    Place(*inner, Turned(2));
    Place(*outer, At(10));
    root->PublishChanges();
    // From the inside out: (1, 0, 0) is turned and doubled to (0, 2, 0), then shifted by 10 to
    // (10, 2, 0).
    EXPECT_TRUE(IsAt(*part, {10, 2, 0}));
    Place(*outer, At(0, 0, 5));
    // The outer group has a new place but hasn't published it, so the part still stands where it
    // was.
    EXPECT_TRUE(IsAt(*part, {10, 2, 0}));
    root->PublishChanges();
    EXPECT_TRUE(IsAt(*part, {0, 2, 5}));

    // The local frame is found backwards: (0, 4, 5) less the outer shift is (0, 4, 0), and turned
    // back and halved (2, 0, 0).
    part->SetWorldFrame(At(0, 4, 5));
    EXPECT_TRUE(part->GetLocalFrame().GetOrigin().equals({2, 0, 0}, 1e-5));
    // Local here means the space of the group above. In the part's own space this point would be
    // zero.
    EXPECT_TRUE(part->PointToLocal({0, 4, 5}).equals({2, 0, 0}, 1e-5));
    EXPECT_TRUE(part->PointToWorld({2, 0, 0}).equals({0, 4, 5}, 1e-5));
    // A vector is turned and scaled but not shifted, so the 5 in z doesn't appear.
    EXPECT_TRUE(part->VectorToWorld({1, 0, 0}).equals({0, 2, 0}, 1e-5));
    // Without a frame parent the conversions change nothing.
    EXPECT_EQ(outer->PointToLocal({1, 2, 3}), (sglVec3f{1, 2, 3}));
}

TEST(LitKAssyGroup, keeps_the_pivot_at_its_place_on_the_object) {
    const auto root = LitMake<PlainRoot>();
    const auto outer = Add(*root), part = Add(*outer);
    outer->SetLocalFrame(At(10));
    part->SetLocalAttachedFrame(At(1));
    EXPECT_TRUE(part->GetWorldAttachedFrame().GetOrigin().equals({11, 0, 0}, 1e-5));
    // Moving the object by 3 in y takes the pivot along, from (11, 0, 0) to (11, 3, 0).
    part->SetLocalFrame(At(0, 3));
    EXPECT_TRUE(part->GetWorldAttachedFrame().GetOrigin().equals({11, 3, 0}, 1e-5));
    part->SetWorldAttachedFrame(At(12));
    // The pivot is stored in the space of the group above: 12 in the world less the outer 10 is 2.
    EXPECT_TRUE(part->GetLocalLocation().FindAttachedFrame()->GetOrigin().equals({2, 0, 0}, 1e-5));
}

TEST(LitKAssyGroup, places_annotations_in_the_world_and_lights_with_their_part) {
    struct Case {
        std::uint32_t kinds;
        // True if the thing moves with its part, and then ends at 5 + 1 = 6; otherwise its own 1
        // counts from the world origin.
        bool follows;
    };
    // Kinds are bits and can be combined. An annotation stays in the world, but a light or a
    // coordinate system follows its part even when it is an annotation too.
    const Case cases[] = {{0, true},
                          {LIT_KIND_ANNOTATION, false},
                          {LIT_KIND_MEASUREMENT | LIT_KIND_ANNOTATION, false},
                          {LIT_KIND_LIGHT | LIT_KIND_ANNOTATION, true},
                          {LIT_KIND_COORDINATE_SYSTEM | LIT_KIND_ANNOTATION, true},
                          {LIT_KIND_PMI, true},
                          {LIT_KIND_CALLOUT, false},
                          // No special kinds.
                          {LIT_KIND_PRIMITIVE, true},
                          {LIT_KIND_CUTTING_LINE, true}};
    const auto root = LitMake<PlainRoot>();
    const auto part = Add(*root);
    for (const Case& c : cases) {
        const auto thing = Add(*part, c.kinds);
        Place(*thing, At(1));
        Place(*part, At(5));
        root->PublishChanges();
        EXPECT_TRUE(IsAt(*thing, {c.follows ? 6.0f : 1.0f, 0, 0})) << c.kinds;
    }
}

TEST(LitKAssyGroup, points_dont_grow_with_their_part) {
    const auto root = LitMake<PlainRoot>();
    const auto part = Add(*root), point = Add(*part, LIT_KIND_POINT);
    Place(*point, At(1));
    Place(*part, Turned(3));
    root->PublishChanges();
    // The distance from the part is tripled and turned like that of other children; only the scale
    // of the point's own frame is kept at 1.
    EXPECT_TRUE(IsAt(*point, {0, 3, 0}));
    EXPECT_TRUE(point->GetWorldFrame().GetScale().equals({1, 1, 1}, 1e-5));
}

TEST(LitKAssyGroup, tells_its_observers_of_moves_when_they_are_published) {
    struct Observer : CLitIObsActor {
        void OnLocationChanged(CLitKAssyGroup*, CLitPropLocation* location) override {
            // Notes the location that is handed over, which is the group's own and not its place
            // in the world.
            m_places.push_back(location->GetValue().GetFrame().GetOrigin().x);
        }
        void OnInterpolationModeChanged(CLitKAssyGroup*, CLitPropEnum*) override {}
        std::vector<float> m_places;
    } observer;
    const auto root = LitMake<PlainRoot>();
    const auto outer = Add(*root), part = Add(*outer);
    root->PublishChanges();
    part->AddObserver(&observer);
    Place(*part, At(1));
    // Two moves before one publishing are told once, with the last value.
    Place(*part, At(2));
    EXPECT_TRUE(observer.m_places.empty());
    root->PublishChanges();
    Place(*part, At(2));
    // Setting the location that it already has leaves nothing to publish, and the observer isn't
    // told.
    EXPECT_FALSE(root->PublishChanges());
    // With the group above it moves too; its own location is the same.
    Place(*outer, At(7));
    root->PublishChanges();
    // The first 2 comes from the part's own move, the second from that of the group above.
    EXPECT_EQ(observer.m_places, (std::vector<float>{2, 2}));
}

TEST(LitKAssyGroup, bounds_hold_what_is_below_wherever_it_moves) {
    const auto root = LitMake<PlainRoot>();
    const auto outer = Add(*root), inner = Add(*outer);
    const auto cube = Add(*inner, 0, true);
    root->PublishChanges();
    EXPECT_TRUE(outer->GetWorldBound().GetCenter().equals({0, 0, 0}, 1e-5));

    Place(*cube, At(4));
    Place(*outer, At(10));
    // Asked too early, it is still the old one, but it doesn't stay so.
    outer->GetWorldBound();
    root->PublishChanges();
    // The cube's 4 and the outer 10 add up to 14 in the world. GetBound below leaves out the
    // group's own place and gives 4.
    EXPECT_TRUE(outer->GetWorldBound().GetCenter().equals({14, 0, 0}, 1e-5));
    EXPECT_TRUE(outer->GetBound().GetCenter().equals({4, 0, 0}, 1e-5));

    inner->RemoveChild(cube.get());
    // Taking out the cube is seen at once, without publishing.
    EXPECT_TRUE(outer->GetWorldBound().isEmpty());
}

TEST(LitKAssyGroup, the_outermost_colour_decides) {
    const auto root = LitMake<PlainRoot>();
    const auto outer = Add(*root), middle = Add(*outer), inner = Add(*middle);
    const CLitColor red(255, 0, 0), green(0, 255, 0);
    inner->SetOwnColor(green, true);
    root->PublishChanges();
    EXPECT_EQ(inner->GetEffectiveColor(), green);
    // Colours go down and not up: the green of the inner group doesn't reach the middle one.
    EXPECT_FALSE(middle->GetEffectiveColor().m_bDefined);

    outer->SetOwnColor(red, true);
    // The groups were published before, so the new colour is marked as a change for the next
    // publishing to carry it down.
    outer->SetDirty(LIT_NODE_APPEARANCE);
    root->PublishChanges();
    EXPECT_EQ(inner->GetEffectiveColor(), red);
    outer->SetOwnColor(CLitColor(), true);
}

TEST(LitKAssyGroup, opacities_multiply_on_the_way_down) {
    const auto setAlpha = [](CLitKAssyGroup& group, std::uint8_t alpha) {
        const auto property = LitMake<CLitPropUChar>(u"Actor.Alpha");
        property->SetValue(alpha);
        group.SetAlpha(property.get());
    };
    const auto root = LitMake<PlainRoot>();
    const auto outer = Add(*root), inner = Add(*outer);
    setAlpha(*outer, 128);
    setAlpha(*inner, 128);
    root->PublishChanges();
    EXPECT_EQ(outer->GetEffectiveAlpha(), 128);
    // 128 of 255 taken twice is 128 * 128 / 255 = 64.25, kept as 64. The group's own alpha stays
    // at 128.
    EXPECT_EQ(inner->GetEffectiveAlpha(), 64);
    EXPECT_EQ(inner->GetAlpha(), 128);

    inner->SetVisibilityMode(LIT_GHOSTLY);
    // While the group is ghostly, the new alpha of 10 doesn't show in GetAlpha, which still
    // answers 128.
    setAlpha(*inner, 10);
    EXPECT_EQ(inner->GetAlpha(), 128);
}

TEST(LitKAssyGroup, copy_and_paste_takes_annotations_but_no_helpers) {
    struct Case {
        std::uint32_t kinds;
        bool copied;
    };
    // Annotations, overlays and callouts are taken. A coordinate system or a BOM vector image is
    // not, even if it also has a kind that is; nor is a group without kinds.
    const Case cases[] = {{0, false},
                          {LIT_KIND_ANNOTATION, true},
                          {LIT_KIND_ANNOTATION | LIT_KIND_COORDINATE_SYSTEM, false},
                          {LIT_KIND_2D_OVERLAY, true},
                          {LIT_KIND_2D_OVERLAY | LIT_KIND_BOM_VECTOR_IMAGE, false},
                          {LIT_KIND_CAMERA, false},
                          {LIT_KIND_CUTTING_PLANE, false},
                          {LIT_KIND_CALLOUT, true}};
    for (const Case& c : cases)
        EXPECT_EQ(LitMake<Thing>(c.kinds)->IsCopyPasteKind(), c.copied);
}

TEST(LitKAssyGroup, offers_its_properties_one_by_one_and_as_a_list) {
    const auto group = LitMake<Thing>();
    CLitModifierList list;
    group->GetModifiers(list, false);
    QStringList names;
    for (const auto& modifier : list)
        names << modifier->GetProperty()->GetName();
    // The joined string fixes the order of the list as well as its content.
    EXPECT_EQ(names.join(u' '),
              "Actor.Name Actor.Alpha Actor.Location Actor.Interpolator.Location Actor.Time.Func "
              "Actor.Color Scale.X Scale.Y Scale.Z KinematicLink.Type Actor.PathCenter "
              "Actor.Style Actor.BomId Assy.TreeOrder Group.Pvs");
    for (const auto& modifier : list) {
        // Each property of the list must also be found alone by its id, and with the same value.
        const auto found = group->FindModifier(modifier->GetPropertyID(), false);
        ASSERT_TRUE(found);
        EXPECT_TRUE(found->GetProperty()->IsEqual(modifier->GetProperty()));
    }

    // Unloaded groups hide theirs.
    group->SetUpdateEnabled(false);
    list.clear();
    group->GetModifiers(list, false);
    EXPECT_TRUE(list.empty());
    // The modifier can still be made directly, which gives the id to ask for; only FindModifier
    // holds it back.
    EXPECT_FALSE(group->FindModifier(group->MakeBomIdModifier()->GetPropertyID(), false));
}

TEST(LitKAssyGroup, the_centre_of_the_path_is_that_of_the_bound_until_set) {
    const auto root = LitMake<PlainRoot>();
    const auto group = Add(*root), cube = Add(*group, 0, true);
    Place(*cube, At(3));
    root->PublishChanges();
    // Made after the publishing, so that the bound already holds the cube at its new place and the
    // centre starts at (3, 0, 0).
    const auto modifier = group->MakePathCenterModifier();
    // The pointer belongs to the modifier's property, so the modifier has to be kept while it is
    // used.
    auto* const center = static_cast<CLitPropVect*>(modifier->GetProperty());
    EXPECT_TRUE(center->GetValue().equals({3, 0, 0}, 1e-5));
    center->SetValue({1, 2, 3});
    modifier->Apply(center);
    // Once applied, the set value takes the place of the bound's centre.
    EXPECT_EQ(group->GetPathCenter(), (sglVec3f{1, 2, 3}));
}
