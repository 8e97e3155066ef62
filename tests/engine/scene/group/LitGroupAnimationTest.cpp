/*
 * Plays a group along keyed locations and checks where a part inside it is drawn. Choose sets the
 * kind of path and the time function through the group's modifiers, Animate gives the group its
 * track, and SetTimePos moves it to a moment. Each case runs with the choice made before the track
 * exists and again after it has been played, and both must end at the same place.
 */
#include "tests/engine/scene/ActorFixture.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "Fennix/property/LitPropEnum.h"

namespace {

class LitGroupAnimationTest : public ActorFixture {
protected:
    // The value is set in the modifier's own property and then applied. The cast to a reference
    // throws if the property is no enum.
    static void Choose(const LitRef<CLitIModifier>& modifier, std::uint32_t item) {
        dynamic_cast<CLitPropEnum&>(*modifier->GetProperty()).SetValue(item);
        modifier->Apply(modifier->GetProperty());
    }

    /// Around three sides of a square of 16, a side in ten frames.
    void Animate(CLitKAssyGroup& group) {
        const auto track = LitMake<CLitTrack>(group.MakeLocationModifier());
        const auto keys = LitMake<CLitKeyMap>();
        // The keys lie at 0, 10, 20 and 30, so times from 10 to 20 fall on the side from (0, 16)
        // to (16, 16).
        int time = 0;
        for (const CLitFrame& corner : {At(0, 0), At(0, 16), At(16, 16), At(16, 0)}) {
            CLitLocation location;
            location.SetFrame(corner, false);
            // For curves that are bent by hand: straight up from each key.
            CLitFrame pivot = corner;
            const sglVec3f above = corner.GetOrigin() + sglVec3f{0, 0, 4};
            pivot.SetLeftCtrl(&above);
            pivot.SetRightCtrl(&above);
            location.SetAttachedFrameCopy(pivot);
            const auto value = LitMake<CLitPropLocation>(track->GetPropertyId());
            value->SetValue(location);
            keys->AddKeyValue(time, value);
            time += 10;
        }
        track->SetKeyMap(keys);
        m_core->GetKeyframer()->AddTracks({track});
    }
};

TEST_F(LitGroupAnimationTest, PartsGoTheWayThatTheirGroupHasChosen) {
    enum { LINEAR = 0, CUSTOM = 2, SMOOTH = 4, EVEN = 0, SINE = 1 };
    // At 12.5 a quarter of the second side has passed: evenly that is 16 / 4 = 4, with the sine 16
    // * (1 - cos(45°)) / 2 = 2.3431.
    const struct {
        std::uint32_t path, timeFunction;
        float time;
        // Half-way, the control points 4 above both ends lift the custom curve to 3/4 * 4 = 3. The
        // smooth one swings out to (9 * 16 + 9 * 16) / 16 = 18, as the outer keys have y = 0. At
        // 20 it meets the key itself.
        sglVec3f place;
    } cases[] = {{LINEAR, EVEN, 12.5f, {4, 16, 0}},
                 {LINEAR, SINE, 12.5f, {2.3431f, 16, 0}},
                 {CUSTOM, EVEN, 15, {8, 16, 3}},
                 {SMOOTH, EVEN, 15, {8, 18, 0}},
                 {SMOOTH, SINE, 20, {16, 16, 0}}};
    // The choice is made before there is a track, or for one that has been played.
    for (const bool afterwards : {false, true})
        for (const auto& [path, timeFunction, time, place] : cases) {
            const auto group = LitMake<CLitKAssyGroup>(m_core.get());
            GetRoot().AddChild(group.get());
            const auto part = MakePart(MakeGeode({MakeTriangle()}), group.get());
            if (afterwards) Animate(*group);
            // In the second pass this plays the track before the choice is made, so the choice has
            // to reach a track in use.
            m_core->GetKeyframer()->SetTimePos(1, nullptr, true);
            Choose(group->MakeInterpolationModeModifier(), path);
            Choose(group->MakeTimeFunctionModifier(), timeFunction);
            if (!afterwards) Animate(*group);
            m_core->GetKeyframer()->SetTimePos(time, nullptr, true);
            GetScene().GetSceneRoot();
            const sglVec3f shown = part->FindOwnTransform()->getMatrix().column(3);
            EXPECT_TRUE(shown.equals(place, 1e-3)) << path << ' ' << timeFunction << ": " << shown;
        }
}

} // namespace
