/*
 * Builds groups with keyed locations, checks the tangents added to the keys, and checks that the
 * handles of a path can be removed apart from other anchors. The tangents are control points of
 * the frame attached to a key's location, which PivotAt looks up. They appear when
 * CompletePathTangents is called after interpolation mode 2 was stored.
 */
#include "engine/animation/LitTrack.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/anchors/LitAnchor3DPath.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "Fennix/property/LitModifier.h"

#include <gtest/gtest.h>

namespace {

LitRef<CLitPropLocation> LocationAt(float x) {
    const auto property = LitMake<CLitPropLocation>(u"Actor.Location");
    CLitFrame frame;
    frame.SetOrigin({x, 0, 0});
    CLitLocation location;
    location.SetFrame(frame, false);
    property->SetValue(location);
    return property;
}

/// A group that travels along x through the keys: at frame t it is at t.
LitRef<CLitKAssyGroup> MakeTraveller(std::initializer_list<std::int32_t> times) {
    const auto group = LitMake<CLitKAssyGroup>(nullptr);
    const auto track = LitMake<CLitTrack>(group->MakeLocationModifier());
    const auto keys = LitMake<CLitKeyMap>();
    for (const std::int32_t time : times)
        keys->AddKeyValue(time, LocationAt(float(time)));
    track->SetKeyMap(keys);
    group->SetTrack(track);
    return group;
}

// Falls back on the neutral property where the track has no key at that time. The result is null
// while the location has no attached frame, as before the tangents are made.
const CLitFrame* PivotAt(const CLitKAssyGroup& group, std::int32_t time) {
    const std::int32_t id = LocationAt(0)->GetID();
    const CLitProperty* value = group.GetTrack(id)->GetKeyMap()->GetValueAt(time);
    if (!value) value = group.GetNeutralProperty(id);
    return static_cast<const CLitPropLocation*>(value)->GetValue().FindAttachedFrame();
}

} // namespace

TEST(LitPath, keys_without_tangents_point_at_their_neighbours) {
    const auto group = MakeTraveller({0, 10, 20});
    group->CompletePathTangents();
    EXPECT_EQ(PivotAt(*group, 10), nullptr);

    group->StoreInterpolationMode(2);
    group->CompletePathTangents();
    EXPECT_FALSE(PivotAt(*group, 0)->GetLeftCtrl());
    // A handle lies a quarter of the way to the neighbour: 10 / 4 = 2.5 here, and 10 - 2.5 = 7.5
    // on the left of the next key. The ends of the path have none on their outer side.
    EXPECT_EQ(PivotAt(*group, 0)->GetRightCtrl()->x, 2.5f);
    EXPECT_EQ(PivotAt(*group, 10)->GetLeftCtrl()->x, 7.5f);
    EXPECT_EQ(PivotAt(*group, 10)->GetRightCtrl()->x, 12.5f);
    EXPECT_FALSE(PivotAt(*group, 20)->GetRightCtrl());
}

TEST(LitPath, begins_at_the_place_of_rest) {
    const auto group = MakeTraveller({5});
    group->StoreInterpolationMode(2);
    group->CompletePathTangents();
    // There is no key at 0, so the neutral place serves as the first point: 5 / 4 = 1.25, and 5 -
    // 1.25 = 3.75 at the key.
    EXPECT_EQ(PivotAt(*group, 0)->GetRightCtrl()->x, 1.25f);
    EXPECT_EQ(PivotAt(*group, 5)->GetLeftCtrl()->x, 3.75f);
}

TEST(LitPath, its_handles_go_and_other_anchors_stay) {
    const auto group = MakeTraveller({5});
    const auto own = LitMake<CLitAnchor3D>();
    own->m_nId = 7;
    const auto handle = LitMake<CLitAnchor3DPath>(5, CLitAnchor3DPath::KEY);
    handle->m_nId = 3;
    group->AddAnchor(own.get());
    group->AddAnchor(handle.get());
    EXPECT_EQ(group->GetFirstAnchorId(), 3);
    group->RemovePathAnchors();
    EXPECT_EQ(group->GetFirstAnchorId(), 7);
    EXPECT_EQ(group->GetAnchorCount(), 1u);
}
