/*
 * Checks which actors an animation query counts as animated or static, and at which frames it
 * wants the camera. Both tests go through Animate, which fills a key map, hangs a track on the
 * object's modifier and hands it to the keyframer of m_core. The query is made afterwards from the
 * same m_core.
 */
#include "engine/animation/LitAnimationQuery.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "tests/engine/viewport/ViewportFixture.h"

namespace {

class LitAnimationQueryTest : public ViewportFixture {
protected:
    using Keys = std::vector<std::pair<int, int>>;

    /// The values are opacities, or places along x.
    void Animate(CLitModifiable& object, QStringView key, const Keys& values) {
        const std::int32_t id = CLitPropIDServer::Instance().GetID(key);
        const auto keys = LitMake<CLitKeyMap>();
        for (const auto& [frame, value] : values) {
            const auto alpha = LitMake<CLitPropUChar>(id);
            alpha->SetValue(std::uint8_t(value));
            const auto place = LitMake<CLitPropLocation>(id);
            CLitLocation location;
            location.SetFrame(At(float(value)), true);
            place->SetValue(location);
            // Both properties are built for each pair, and the key decides which one enters the
            // map. A value for Actor.Alpha has to fit into a byte.
            keys->AddKeyValue(frame, key == u"Actor.Alpha" ? LitRef<CLitProperty>(alpha) : place);
        }
        object.AddNeutralProperty(id);
        const auto track = LitMake<CLitTrack>(object.FindModifier(id, true));
        track->SetKeyMap(keys);
        m_core->GetKeyframer()->AddTrack(track);
    }
};

} // namespace

TEST_F(LitAnimationQueryTest, OnlyRealChangesCount) {
    const std::tuple<QStringView, Keys, bool> cases[] = {
        {u"Actor.Location", {{0, 3}, {100, 3}}, false},
        {u"Actor.Location", {{0, 3}, {100, 4}}, true},
        {u"Actor.Location", {{40, 3}}, true},
        {u"Actor.Alpha", {{0, 255}, {9, 255}}, false},
        {u"Actor.Alpha", {{0, 128}, {9, 255}}, true},
        {u"Actor.Alpha", {{0, 128}}, false},
    };
    for (const auto& [key, keys, changes] : cases) {
        const auto part = MakePart(MakeGeode({MakeTriangle()}));
        Animate(*part, key, keys);
        CLitAnimationQuery::Actors animated, still;
        const CLitAnimationQuery query(*m_core, {part.get()});
        query.CollectAnimated(animated);
        query.CollectStatic(still);
        // The bool is compared with a count, so true asks for exactly one animated actor and false
        // for none.
        EXPECT_EQ(changes, animated.size()) << keys.back().second;
        EXPECT_EQ(!changes, still.size());
    }
}

TEST_F(LitAnimationQueryTest, CameraFramesComeEveryQuarterSecondOfAMove) {
    m_core->GetKeyframer()->SetFPS(24);
    Animate(*m_viewport->GetNavigator(), u"Actor.Location", {{0, 1}, {30, 1}, {60, 2}});
    std::vector<std::int32_t> frames;
    // At 24 frames a second, a quarter of a second is 6 frames. The rest from 0 to 30 gives just 0
    // and 6, the move from 30 to 60 gives every sixth frame, and 66 comes one step behind the last
    // key.
    CLitAnimationQuery(*m_core, {}).GetCameraFrames(frames);
    EXPECT_EQ((std::vector<std::int32_t>{0, 6, 30, 36, 42, 48, 54, 60, 66}), frames);
}
