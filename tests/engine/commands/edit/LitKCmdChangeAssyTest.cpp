/*
 * Checks how a part keeps its way along the x-axis when it is moved from one animated group to
 * another and back. MakeMoving builds groups whose location keys carry their children along, Move
 * puts a part into a group through the command history, and GetPlaces reads the world position at
 * chosen frames. The tests compare these places before and after a move, so a key that is lost,
 * doubled or left over shows as a wrong number.
 */
#include "tests/engine/scene/ActorFixture.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitKCmdChangeAssy.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/selection/LitSelection.h"
#include "Fennix/property/LitPropIDServer.h"

#include <cmath>

namespace {

using Steps = std::vector<std::pair<std::int32_t, float>>;

class LitKCmdChangeAssyTest : public ActorFixture {
protected:
    void SetUp() override {
        ActorFixture::SetUp();
        m_core->SetObjGlobalServer(LitMake<CLitAObjGlobalServer>());
    }

    // Without steps the track is not handed to the keyframer, so a group such as Still has no way
    // and stands still.
    LitRef<CLitKAssyGroup> MakeMoving(const char* name, const Steps& steps) {
        const auto group = LitMake<CLitKAssyGroup>(m_core.get());
        group->SetName(name);
        GetRoot().AddChild(group.get());
        const auto track = LitMake<CLitTrack>(group->MakeLocationModifier());
        track->SetKeyMap(LitMake<CLitKeyMap>());
        AddKeys(*track, steps);
        if (!steps.empty()) m_core->GetKeyframer()->AddTracks({track});
        return group;
    }
    /// Places along the x-axis
    static void AddKeys(CLitTrack& track, const Steps& steps) {
        for (const auto& [time, x] : steps) {
            CLitLocation location;
            location.SetFrame(At(x), false);
            const auto value = LitMake<CLitPropLocation>(track.GetPropertyId());
            value->SetValue(location);
            track.GetKeyMap()->AddKeyValue(time, value);
        }
    }
    static CLitTrack* GetWay(const CLitKAssyGroup& group) {
        return group.GetTrack(CLitPropIDServer::Instance().GetID(u"Actor.Location"));
    }
    void Move(CLitKAssyGroup& part, CLitAssyGroup& target) {
        LitValue<CLitSelection> selection;
        selection->Add(&part);
        const auto move = LitMake<CLitKCmdChangeAssy>(m_core.get());
        move->MoveActors(*selection, &target);
        m_core->GetCommandManager()->PushCommand(move);
    }
    // The places are rounded to hundredths so that whole vectors can be compared for equality.
    // Setting the time back to 0 makes the next move start from the same frame.
    std::vector<float> GetPlaces(CLitKAssyGroup& part, std::initializer_list<float> times) {
        std::vector<float> places;
        for (const float time : times) {
            m_core->GetKeyframer()->SetTimePos(time, nullptr, true);
            GetRoot().PublishChanges();
            places.push_back(std::round(100 * part.GetWorldFrame().GetOrigin().x) / 100);
        }
        m_core->GetKeyframer()->SetTimePos(0, nullptr, true);
        return places;
    }
};

TEST_F(LitKCmdChangeAssyTest, AWrongMoveLeavesNothingBehindUnlessWorkHasFollowedIt) {
    const auto still = MakeMoving("Still", {}), early = MakeMoving("Early", {{10, 0}, {20, 10}});
    // Late adds its 10 once frame 40 is past: 10 of the part's own plus 10 make 20 at frame 60.
    // Moving on takes this away again, unless keys have followed. With the part's key of 5 at 25
    // the sum 5 + 10 = 15 stays, with the group's key of 30 at 50 it is 10 + 30 = 40.
    const struct {
        const char* m_name;
        CLitAssyGroup* m_target;
        /// Keys that follow the wrong move
        Steps m_ofPart, m_ofGroup;
        /// At the frames 10, 20, 25 and 60
        std::vector<float> m_places;
    } cases[] = {
        {"back", early.get(), {}, {}, {0, 10, 10, 10}},
        {"elsewhere", still.get(), {}, {}, {0, 10, 10, 10}},
        {"part moved", early.get(), {{25, 5}}, {}, {0, 10, 5, 15}},
        {"group moved", still.get(), {}, {{50, 30}}, {0, 10, 10, 40}},
    };
    for (const auto& [name, target, ofPart, ofGroup, places] : cases) {
        SCOPED_TRACE(name);
        const auto wrong = MakeMoving((std::string("Late ") + name).c_str(), {{30, 0}, {40, 10}});
        const LitRef<PlainPart> part = MakePart(MakeGeode({MakeTriangle()}, name), early.get());
        part->SetName(name);
        Move(*part, *wrong);
        EXPECT_EQ(GetPlaces(*part, {10, 20, 25, 60}), (std::vector<float>{0, 10, 10, 20}));
        // These keys go straight into the key maps, past the history, so the undo below takes back
        // the second move and not them.
        AddKeys(*GetWay(*part), ofPart);
        AddKeys(*GetWay(*wrong), ofGroup);
        const std::vector<float> between = GetPlaces(*part, {10, 20, 25, 60});
        Move(*part, *target);
        EXPECT_EQ(GetPlaces(*part, {10, 20, 25, 60}), places);
        // It has no way of its own again.
        EXPECT_EQ(!GetWay(*part), target == early && ofPart.empty());
        m_core->GetCommandManager()->Undo();
        EXPECT_EQ(GetPlaces(*part, {10, 20, 25, 60}), between);
        m_core->GetCommandManager()->Redo();
        EXPECT_EQ(GetPlaces(*part, {10, 20, 25, 60}), places);
    }
}

TEST_F(LitKCmdChangeAssyTest, APartThatArrivesWhileItsNewGroupMovesStaysWhereItArrives) {
    const auto still = MakeMoving("Still", {}), group = MakeMoving("Late", {{30, 0}, {40, 10}});
    AddKeys(*GetWay(*group), {{50, 10}, {60, 30}});
    const LitRef<PlainPart> part = MakePart(MakeGeode({MakeTriangle()}), still.get());
    const auto way = LitMake<CLitTrack>(part->MakeLocationModifier());
    way->SetKeyMap(LitMake<CLitKeyMap>());
    AddKeys(*way, {{0, 0}, {35, 7}});
    m_core->GetKeyframer()->AddTracks({way});
    Move(*part, *group);
    // At 35 the part arrives at 7 while the group is still on its way to 10. The rest of that
    // travel must not shift it, so 40 and 50 give 7 too. The group's later way from 10 to 30
    // carries it along: 7 + 20 = 27.
    EXPECT_EQ(GetPlaces(*part, {0, 35, 40, 50, 60}), (std::vector<float>{0, 7, 7, 7, 27}));
}

} // namespace
