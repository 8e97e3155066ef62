/*
 * Checks the handles with which the path of a camera's eye is edited in a viewport. The fixture
 * puts three keys on the eye's track and builds the handles; the tests find them by ids that count
 * up from 1000, or drag one through Pull and then end or abort the drag. Results of a drag are
 * read from the key map, not from the handle. Where a test changes keys directly, it calls
 * BuildPathHandles again before it looks for handles.
 */
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "Fennix/property/LitModifier.h"
#include "tests/engine/storage/DocumentFixture.h"

namespace {

/// A camera whose eye has keys at frames 0, 10 and 20, with custom tangents, at frame 10.
class LitCameraPathTest : public testing::Test {
protected:
    void SetUp() override {
        m_core->GetSceneManager()->CreateScene();
        m_core->GetViewportManager()->AddViewport(m_viewport.get());
        const LitRef<CLitIModifier> eye =
            GetCamera().FindModifier(CLitPropAnchor::GetIDOf(1), true);
        const auto track = LitMake<CLitTrack>(eye);
        track->SetKeyMap(LitMake<CLitKeyMap>());
        std::int32_t time = 0;
        for (const sglVec3f& place : {sglVec3f{0, 0, 5}, sglVec3f{10, 0, 5}, sglVec3f{10, 10, 5}}) {
            // A clone is moved, so that the camera's own eye anchor stays where it is while the
            // keys are made from it.
            const auto anchor = LitClone(*GetCamera().FindAnchor(CLitCameraActor::LIT_EYE));
            anchor->SetOrigin(place);
            track->GetKeyMap()->AddKeyValue(time, LitMake<CLitPropAnchor>(*anchor));
            time += 10;
        }
        m_core->GetKeyframer()->AddTracks({track});
        // Frame 10 becomes the present one, which is why the handles belong to the keys at 0 and
        // 20.
        m_core->GetKeyframer()->SetTimePos(10, nullptr, true);
        GetCamera().StoreInterpolationMode(2);
        ASSERT_TRUE(GetCamera().BuildPathHandles());
    }
    // The manager was given a bare pointer, and m_viewport, declared after m_core, is destroyed
    // before it.
    void TearDown() override { m_core->GetViewportManager()->RemoveViewport(m_viewport.get()); }

    CLitCameraActor& GetCamera() { return *m_core->GetViewportManager()->GetCameraActor(); }
    // Returns a copy, which a test may change without touching the track. The cast throws if the
    // key holds no anchor.
    CLitAnchor3D GetKey(std::int32_t time) {
        return dynamic_cast<CLitPropAnchor&>(
                   *GetCamera().GetEyeTrack()->GetKeyMap()->GetValueAt(time))
            .GetValue();
    }
    /// With the button still down.
    LitRef<CLitAnchor> Pull(std::int32_t id, const sglVec3f& place) {
        // The camera is handed a moved copy of its handle. The caller decides how the drag ends,
        // with AbortAnchorDrag or OnAnchorDragEnd.
        const LitRef<CLitAnchor> handle = LitClone(*GetCamera().FindAnchor(id));
        GetCamera().OnAnchorDragStart(handle.get());
        handle->SetOrigin(place);
        GetCamera().OnAnchorDrag(handle.get());
        return handle;
    }

    LitRef<CLitVornic> m_core = MakeDocument();
    LitRef<CLitViewport> m_viewport = LitMake<CLitViewport>();
};

TEST_F(LitCameraPathTest, KeysButThePresentOneHaveHandlesWithAutomaticTangents) {
    // Key 0, its right tangent, key 20, its left tangent. A tangent reaches a quarter of the way
    // to the key at frame 10: 0 + 10 / 4 = 2.5 and 10 - 10 / 4 = 7.5.
    const sglVec3f places[] = {{0, 0, 5}, {2.5f, 0, 5}, {10, 10, 5}, {10, 7.5f, 5}};
    std::int32_t id = 1000;
    for (const sglVec3f& place : places)
        EXPECT_EQ(GetCamera().FindAnchor(id++)->GetOrigin(), place);
    // The id is now 1004: the outer sides of the first and last key have no tangents.
    EXPECT_FALSE(GetCamera().FindAnchor(id));
}

TEST_F(LitCameraPathTest, ADraggedKeyTakesItsTangentAlongInOneStep) {
    Pull(1002, {20, 10, 5});
    GetCamera().AbortAnchorDrag();
    EXPECT_EQ(GetKey(20).GetOrigin(), sglVec3f(10, 10, 5));

    GetCamera().OnAnchorDragEnd(Pull(1002, {20, 10, 5}).get());
    EXPECT_EQ(GetKey(20).GetOrigin(), sglVec3f(20, 10, 5));
    // The key went 10 along x, and its tangent with it, from (10, 7.5, 5) to (20, 7.5, 5).
    EXPECT_TRUE(GetKey(20).GetLeftCtrl()->equals({20, 7.5f, 5}, 1e-4));
    m_core->GetCommandManager()->Undo();
    EXPECT_EQ(GetKey(20).GetOrigin(), sglVec3f(10, 10, 5));

    // Id 1001 is a tangent, so the key itself must stay.
    GetCamera().OnAnchorDragEnd(Pull(1001, {1, 1, 1}).get());
    EXPECT_EQ(GetKey(0).GetOrigin(), sglVec3f(0, 0, 5));
    EXPECT_EQ(*GetKey(0).GetRightCtrl(), sglVec3f(1, 1, 1));
}

TEST_F(LitCameraPathTest, TheWayOntoAPartLeadsThereWithoutADetour) {
    const auto part = AddPart(*m_core, *m_core->GetSceneManager()->GetAssyRoot(), "1", "Crane", 0);
    CLitFrame place;
    place.SetOrigin({100, 200, 0});
    part->SetLocalFrame(place);
    CLitAnchor3D last = GetKey(20);
    // The world frame is read before the owner changes and set again afterwards, so the key keeps
    // its place in the world but is stored relative to the part.
    const CLitFrame seen = last.GetWorldFrame();
    last.SetOwner(part.get());
    last.SetWorldFrame(seen);
    GetCamera().GetEyeTrack()->GetKeyMap()->AddKeyValue(20, LitMake<CLitPropAnchor>(last));
    GetCamera().BuildPathHandles();
    // Still a quarter of the way in world coordinates. Mixing the part's coordinates with those of
    // the key at frame 10 would send the tangent far off.
    EXPECT_EQ(GetCamera().FindAnchor(1003)->GetWorldFrame().GetOrigin(), sglVec3f(10, 7.5f, 5));

    // The other end is moved, and the tangents become part of the keys.
    GetCamera().OnAnchorDragEnd(Pull(1000, {0, 1, 5}).get());
    EXPECT_EQ(GetKey(20).GetWorldFrame().GetLeftCtrl()[0], sglVec3f(10, 7.5f, 5));
}

TEST_F(LitCameraPathTest, LongPathsAreEditedAtEachOfTheirKeys) {
    constexpr std::int32_t LAST = 500;
    CLitKeyMap& keys = *GetCamera().GetEyeTrack()->GetKeyMap();
    // A key at each frame from 30 to 500, 471 more in all, so the ids run far beyond the first
    // four.
    for (std::int32_t time = 30; time <= LAST; ++time)
        keys.AddKeyValue(time, LitMake<CLitPropAnchor>(GetKey(20)));
    GetCamera().BuildPathHandles();
    std::int32_t id = 1000;
    // Ids have no gaps, so the search stops at the highest one, the left tangent of the last key;
    // the key itself is one below.
    while (GetCamera().FindAnchor(id + 1))
        ++id;
    // The last key has no tangent behind it.
    GetCamera().OnAnchorDragEnd(Pull(id - 1, {1, 2, 3}).get());
    EXPECT_EQ(GetKey(LAST).GetOrigin(), sglVec3f(1, 2, 3));
}

} // namespace
