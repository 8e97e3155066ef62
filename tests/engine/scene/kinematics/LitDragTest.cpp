/*
 * Drags parts of mechanisms and compares where they end up with calculated places, also after
 * undo, redo, reopening and at other frames. A drag begins with StartFreeDragging; then
 * DragLinkedGroup sets the movement since the start and Step solves it, as often as needed;
 * CommitDrag makes one step of the history out of the whole, and StopFreeDragging ends it. The
 * crank tests share AddCrank, DragCrank and GetCrankPlace, with angles in degrees that run on past
 * a full turn. Two tests do without joints: one sets a scale, the other drags the handle of a
 * path.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitMarker.h"
#include "engine/animation/LitTrack.h"
#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/anchors/LitAnchor3DPath.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "tests/engine/storage/DocumentFixture.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// The helpers read m_core at the time of the call, because a test may put another document in its
// place halfway.
class LitDragTest : public testing::Test {
protected:
    // Adds the group to the scene's root. A test that wants it deeper in a mechanism calls
    // AddChild afterwards; the local frame keeps its numbers then and counts from the new parent.
    LitRef<CLitKAssyGroup> Add(const QString& name, const sglVec3f& place) {
        const auto group = LitMake<CLitKAssyGroup>(m_core.get());
        group->SetName(name);
        m_core->GetSceneManager()->GetAssyRoot()->AddChild(group.get());
        CLitFrame frame;
        frame.SetOrigin(place);
        group->SetLocalFrame(frame);
        return group;
    }
    CLitCommandManager& History() { return *m_core->GetCommandManager(); }
    /// Commands that others have pushed go back with them.
    std::ptrdiff_t CountSteps() {
        const auto& history = History().GetHistory();
        return std::count_if(history.begin(), history.end(),
                             [](const auto& command) { return !command->IsChained(); });
    }

    // Applies a value straight through the modifier, without a command, so that it doesn't show up
    // in CountSteps. Property has to be the class that the modifier really holds, since the cast
    // is unchecked.
    template <class Property, class Value>
    static void Set(const LitRef<CLitIModifier>& modifier, Value value) {
        auto* const property = static_cast<Property*>(modifier->GetProperty());
        property->SetValue(value);
        modifier->Apply(property);
    }

    /// On a base, with its hinge at the origin, and selected.
    LitRef<CLitKAssyGroup> AddCrank() {
        // The attached frame set below lies in the coordinates of the base. An empty one therefore
        // puts the hinge at the base's origin and not at the crank's, which makes the crank's path
        // a circle of radius 10.
        const auto base = Add("Base", {}), crank = Add("Crank", {10, 0, 0});
        base->AddChild(crank.get());
        crank->SetLocalAttachedFrame({});
        m_core->GetSceneManager()->GetAssyRoot()->PublishChanges();
        // Taken at angle 0, before there is any animation: this is the pose to which the crank has
        // to return once its tracks are undone.
        crank->CaptureNeutralSet();
        Set<CLitPropEnum>(crank->MakeLinkTypeModifier(), 1u);
        Select(*crank);
        return crank;
    }
    void Select(CLitKAssyGroup& group) {
        LitValue<CLitSelection> selection;
        selection->Add(&group);
        m_core->GetSelectionManager()->SetSelection(*selection);
    }
    // The point on the circle for an angle counted from the crank's first position. 360 gives the
    // same point as 0, so the place at the end doesn't tell how many turns were made. That is why
    // the tests look at a frame halfway as well.
    static sglVec3f GetCrankPlace(double degrees) {
        const double angle = degrees * std::numbers::pi / 180;
        return sglVec3f{float(10 * std::cos(angle)), float(10 * std::sin(angle)), 0};
    }
    // Leads the crank round its circle in nine steps. start has to be the angle at which it stands
    // now; degrees may be negative or more than a full turn. The steps have to stay below half a
    // turn, or the same place would be nearer the other way round: the longest drag here, 720,
    // advances by 80 at a time. A failed ASSERT leaves this helper but not the test that called
    // it.
    void DragCrank(CLitKAssyGroup& crank, int start, int degrees) {
        CLitKinematicManager& manager = *m_core->GetKinematicManager();
        m_core->GetSceneManager()->GetAssyRoot()->PublishChanges();
        ASSERT_TRUE(manager.StartFreeDragging());
        for (int step = 1; step <= 9; ++step) {
            // Measured from the start of the drag, not from the step before: 90 degrees from 0 end
            // with {0, 10, 0} - {10, 0, 0} = {-10, 10, 0}. Steps in between are cut to whole
            // degrees, as 400 * 1 / 9 = 44, but the ninth is exact because the division comes
            // last.
            const sglVec3f way = GetCrankPlace(start + degrees * step / 9) - GetCrankPlace(start);
            manager.DragLinkedGroup(&crank, sglMatrixf::translation(way));
            manager.Step();
        }
        manager.CommitDrag();
        manager.StopFreeDragging();
    }

    LitRef<CLitVornic> m_core = LitMake<CLitVornic>();
};

// Compares the origin in the parent's coordinates and leaves the orientation out.
bool IsAt(const CLitKAssyGroup& group, const sglVec3f& place) {
    return group.GetLocalFrame().GetOrigin().equals(place, 1e-3);
}

} // namespace

TEST_F(LitDragTest, a_scale_stretches_one_axis_about_the_origin) {
    const auto group = Add("A", {1, 2, 3});
    group->SetLocalAttachedFrame(CLitFrame({5, 0, 0}, {1, 0, 0}, {0, 1, 0}));
    Set<CLitPropNumerical<float>>(group->MakeScaleYModifier(), 2.0f);
    EXPECT_TRUE(group->GetLocalFrame().GetScale().equals({1, 2, 1}, 1e-5));
    EXPECT_TRUE(IsAt(*group, {1, 2, 3}));
    // The pivot keeps its place too, although the group is now twice as long along y.
    EXPECT_EQ(group->GetLocalLocation().FindAttachedFrame()->GetOrigin(), (sglVec3f{5, 0, 0}));
    // A factor of 0 would flatten the group and leave a matrix without an inverse. It is ignored,
    // and the 2 stays.
    Set<CLitPropNumerical<float>>(group->MakeScaleYModifier(), 0.0f);
    EXPECT_TRUE(group->GetLocalFrame().GetScale().equals({1, 2, 1}, 1e-5));
}

TEST_F(LitDragTest, the_drag_of_a_mechanism_is_one_step_of_the_history) {
    const auto base = Add("Base", {0, 0, 0}), door = Add("Door", {0, 0, 0});
    base->AddChild(door.get());
    CLitFrame place, hinge;
    place.SetOrigin({10, 0, 0});
    // The hinge is 3 away from the door's origin, so a quarter turn takes the door from {10, 0, 0}
    // to {7, 3, 0}, which is what the last movement below asks for. The first two aim at {9, 1, 0}
    // and {8, 2, 0}, which are off the circle and can only be approached.
    hinge.SetOrigin({7, 0, 0});
    door->SetLocalFrame(place);
    door->SetLocalAttachedFrame(hinge);
    m_core->GetSceneManager()->GetAssyRoot()->PublishChanges();
    Set<CLitPropEnum>(door->MakeLinkTypeModifier(), 1u);
    LitValue<CLitSelection> selection;
    selection->Add(door.get());
    m_core->GetSelectionManager()->SetSelection(*selection);

    CLitKinematicManager& manager = *m_core->GetKinematicManager();
    ASSERT_TRUE(manager.StartFreeDragging());
    for (int step = 1; step <= 3; ++step) {
        manager.DragLinkedGroup(door.get(),
                                sglMatrixf::translation({-1.0f * step, 1.0f * step, 0}));
        manager.Step();
    }
    manager.CommitDrag();
    EXPECT_TRUE(IsAt(*door, {7, 3, 0}));
    // Three movements were solved but one step is recorded: the commit covers the way from the
    // first place to the last.
    EXPECT_EQ(CountSteps(), 1);
    EXPECT_TRUE(manager.IsRebuildRequested());
    // Escape from a tool that was started afterwards.
    manager.ResetToBuildPose();
    // After a commit a reset doesn't lead back to {10, 0, 0}, where the drag began.
    EXPECT_TRUE(IsAt(*door, {7, 3, 0}));

    EXPECT_TRUE(History().Undo());
    EXPECT_TRUE(IsAt(*door, {10, 0, 0}));
    EXPECT_TRUE(History().Redo());
    EXPECT_TRUE(IsAt(*door, {7, 3, 0}));

    // Seized by its middle while something else is selected.
    selection->Clear();
    selection->Add(base.get());
    m_core->GetSelectionManager()->SetSelection(*selection);
    // The point is in the door's own coordinates, so its origin is pulled from {7, 3, 0} by {3,
    // -3, 0} to {10, 0, 0}, back round the hinge. This works although the base is what is
    // selected.
    manager.SetGrabPoint(door.get(), {0, 0, 0});
    manager.DragLinkedGroup(door.get(), sglMatrixf::translation({3, -3, 0}));
    manager.Step();
    EXPECT_TRUE(IsAt(*door, {10, 0, 0}));
    manager.ResetToBuildPose();
    // Nothing has moved since: Escape takes nothing back.
    manager.RebuildKinematics();
    manager.ResetToBuildPose();
    // Covers both resets. The first has to take back the drag that was not committed, or the door
    // would still be at {10, 0, 0}; the second finds nothing to take back.
    EXPECT_TRUE(IsAt(*door, {7, 3, 0}));
}

TEST_F(LitDragTest, the_animation_turns_a_crank_as_far_as_it_was_dragged) {
    const LitRef<CLitKAssyGroup> crank = AddCrank();
    const auto at = &GetCrankPlace;
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    // A case is undone down to its beginning, so no command may drop out of the history. Six drags
    // with an edit after each are already twelve.
    History().SetUndoLimit(100);
    // People do other things between two drags.
    const auto edit = [&] {
        // Puts a command that doesn't concern the crank's place between two drags, so that the
        // next drag can't count on finding the one before it on top of the history.
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_core->GetPropertyManager());
        const auto name = LitMake<CLitPropString>(u"Actor.Name");
        name->SetValue(crank->GetDisplayName() + 'x');
        name->SetChanged(true);
        command->GetMap().SetProperty(crank.get(), name);
        History().PushCommand(command);
    };
    // half is the sum of the drags divided by two, the angle to be seen midway in time. It shows
    // the turns that the end hides: {270} has to pass 135, where the short way to the same end
    // would pass -45, and {360} passes 180 although it ends where it began.
    const struct {
        // In one drag after the other, at the same frame.
        std::vector<int> drags;
        int half;
    } cases[] = {{{90}, 45},
                 {{270}, 135},
                 {{-270}, -135},
                 {{360}, 180},
                 {{90, 270}, 180},
                 {{270, 270}, 270},
                 {{90, 90, 90, 90, 90, 90}, 270},
                 {{400, 400, 400, 400}, 800},
                 {{270, -180}, 45},
                 {{270, -90, 540}, 360},
                 {{360, -720}, -180},
                 {{150, 100}, 125},
                 {{270, -150}, 60}};
    // From the beginning, or in a step of its own.
    for (const int start : {0, 20}) {
        // With a marker at 20 the motion begins there, and midway is frame 40 instead of 30. The
        // marker stays for the remaining cases.
        if (start > 0) keyframer.AddMarker(LitMake<CLitMarker>(start, "Step"));
        for (const auto& [drags, half] : cases) {
            keyframer.SetTimePos(60, nullptr, true);
            int end = 0;
            for (const int drag : drags) {
                DragCrank(*crank, end, drag);
                // The undo has to lead to the angle before this drag, not to 0, and the redo
                // restores the angle from which the next drag starts.
                History().Undo();
                EXPECT_TRUE(IsAt(*crank, at(end)));
                History().Redo();
                edit();
                end += drag;
            }
            // The first pass checks the frames, undoes everything and does it again. The second
            // checks that the repeated animation is the same, and leaves everything undone, so
            // that the next case finds a crank without tracks at angle 0.
            for (int i = 0; i < 2; ++i) {
                for (const auto& [time, angle] :
                     {std::pair{start, 0}, {(start + 60) / 2, half}, {60, end}}) {
                    keyframer.SetTimePos(float(time), nullptr, true);
                    EXPECT_TRUE(IsAt(*crank, at(angle))) << time << ' ' << end;
                }
                while (History().GetDoneCount() > 0)
                    History().Undo();
                EXPECT_FALSE(crank->HasTracks());
                EXPECT_TRUE(IsAt(*crank, at(0)));
                if (i == 0)
                    while (History().CanRedo())
                        History().Redo();
            }
        }
    }
}

TEST_F(LitDragTest, a_crank_that_starts_and_ends_slowly_does_not_halt_on_its_way) {
    const LitRef<CLitKAssyGroup> crank = AddCrank();
    // Slow start and end apply to the turn as a whole. If a long turn were eased in parts, the
    // crank would slow down between them.
    Set<CLitPropEnum>(crank->MakeTimeFunctionModifier(), 1u);
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    keyframer.SetTimePos(60, nullptr, true);
    DragCrank(*crank, 0, 270);
    keyframer.SetTimePos(0, nullptr, true);
    for (int time = 1; time <= 60; ++time) {
        const sglVec3f before = crank->GetLocalFrame().GetOrigin();
        keyframer.SetTimePos(float(time), nullptr, true);
        const float way = before.distance(crank->GetLocalFrame().GetOrigin());
        // 270 degrees on a radius of 10 are a way of about 47, or 0.79 for one of 60 equal frames.
        // The first and the last frame have to stay well below that, and those from 10 to 50 near
        // or above it. The frames between are left unchecked, since the speed changes there.
        EXPECT_TRUE(time == 1 || time == 60 ? way < 0.2f : time < 10 || time > 50 || way > 0.6f)
            << time << ' ' << way;
    }
}

TEST_F(LitDragTest, a_crank_is_turned_on_after_its_document_was_opened_again) {
    const QTemporaryDir folder;
    // A drag has to continue the turn that the file holds, not just the place. {150, 100} ends at
    // 250 and passes 125; taken the short way, as -110, it would pass -55.
    const struct {
        std::vector<int> drags;
        int half;
    } cases[] = {{{150, 100}, 125}, {{-150, -100}, -125}, {{150, -100}, 25},     {{90, 270}, 180},
                 {{200, -130}, 35}, {{-300, 270}, -15},   {{250, -40, -140}, 35}};
    for (const auto& [drags, half] : cases) {
        m_core = MakeDocument();
        m_core->GetSceneManager()->CreateScene();
        LitRef<CLitKAssyGroup> crank = AddCrank();
        crank->CaptureNeutralSet(); // with its joint
        m_core->GetKeyframer()->SetTimePos(60, nullptr, true);
        int end = 0;
        for (const int drag : drags) {
            DragCrank(*crank, end, drag);
            end += drag;
            const QString path = folder.filePath("crank.vrk");
            ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
            const LitRef<CLitVornic> former = m_core; // as long as its crank
            m_core = OpenDocument(path);
            // The crank held so far belongs to the former document, so its counterpart is looked
            // up by its path in the tree. Selection and frame are set again too, for the next drag
            // to work on frame 60.
            crank = m_core->GetSceneManager()->FindNodeByPath("Base.Crank")->AsKGroup();
            Select(*crank);
            m_core->GetKeyframer()->SetTimePos(60, nullptr, true);
        }
        for (const auto& [time, angle] : {std::pair{0, 0}, {30, half}, {60, end}}) {
            m_core->GetKeyframer()->SetTimePos(float(time), nullptr, true);
            EXPECT_TRUE(IsAt(*crank, GetCrankPlace(angle))) << time << ' ' << end;
        }
    }
}

TEST_F(LitDragTest, a_crank_that_goes_from_notch_to_notch_keeps_those_before_the_one_corrected) {
    const LitRef<CLitKAssyGroup> crank = AddCrank();
    CLitKKeyframer& keyframer = *m_core->GetKeyframer();
    // A notch adds 80 degrees at its own frame: 80 at 15, 160 at 30 and 240 at 45. The start that
    // is passed on is the angle at which the key before has left the crank.
    for (const int notch : {1, 2, 3}) {
        keyframer.SetTimePos(float(15 * notch), nullptr, true);
        DragCrank(*crank, 80 * (notch - 1), 80);
    }
    // Without a history, the correction has to work from the keys alone and can't lean on the
    // commands of the drags before.
    History().ClearHistory();
    // The time is still 45, so this turns 240 into 220 there and has to leave the keys at 15 and
    // 30 as they are.
    DragCrank(*crank, 240, -20);
    for (const auto& [time, angle] : {std::pair{15, 80}, {30, 160}, {45, 220}}) {
        keyframer.SetTimePos(float(time), nullptr, true);
        EXPECT_TRUE(IsAt(*crank, GetCrankPlace(angle))) << time;
    }
}

TEST_F(LitDragTest, a_free_annotation_keeps_its_place_in_the_inner_group_of_a_mechanism) {
    enum { PIVOT = 1, RIGID = 4 };
    // Once the arm can turn on the base and once it is fixed to it; the forearm turns about its
    // elbow in both cases.
    for (const std::uint32_t outerLink : {PIVOT, RIGID}) {
        const auto base = Add("Base", {0, 0, 0}), arm = Add("Arm", {0, 0, 0}),
                   forearm = Add("Forearm", {10, 0, 0});
        base->AddChild(arm.get());
        arm->AddChild(forearm.get());
        CLitFrame elbow;
        elbow.SetOrigin({5, 0, 0});
        forearm->SetLocalAttachedFrame(elbow);
        const auto note = LitMake<CLitText>(m_core.get());
        forearm->AddChild(note.get());
        CLitFrame place;
        place.SetOrigin({12, 1, 0});
        // Given in the world. Seen from the forearm at {10, 0, 0} this is {2, 1, 0}, the place
        // that has to be found again after the drag.
        note->SetWorldFrame(place);
        m_core->GetSceneManager()->GetAssyRoot()->PublishChanges();
        Set<CLitPropEnum>(arm->MakeLinkTypeModifier(), outerLink);
        Set<CLitPropEnum>(forearm->MakeLinkTypeModifier(), std::uint32_t(PIVOT));
        LitValue<CLitSelection> selection;
        selection->Add(forearm.get());
        m_core->GetSelectionManager()->SetSelection(*selection);

        CLitKinematicManager& manager = *m_core->GetKinematicManager();
        ASSERT_TRUE(manager.StartFreeDragging());
        // Aims at {7, 4, 0}, which is 4.47 from the elbow at {5, 0, 0}, while the forearm's origin
        // is 5 away from it. The elbow alone can't reach that, so an arm that can turn has to give
        // way, and a rigid one stays.
        manager.DragLinkedGroup(forearm.get(), sglMatrixf::translation({-3, 4, 0}));
        manager.Step();
        manager.CommitDrag();
        EXPECT_EQ(arm->GetLocalFrame() == CLitFrame(), outerLink == RIGID);
        EXPECT_FALSE(IsAt(*forearm, {10, 0, 0}));
        const sglVec3f inside =
            forearm->GetWorldFrame().PointToLocal(note->GetWorldFrame().GetOrigin());
        EXPECT_TRUE(inside.equals({2, 1, 0}, 1e-3)) << inside.x << ' ' << inside.y;
        manager.StopFreeDragging();
    }
}

TEST_F(LitDragTest, what_is_selected_further_out_on_a_mechanism_comes_along) {
    enum { LINEAR = 3, RIGID = 4 };
    const auto base = Add("Base", {}), arm = Add("Arm", {}), forearm = Add("Forearm", {10, 0, 0}),
               hand = Add("Hand", {5, 0, 0});
    base->AddChild(arm.get());
    arm->AddChild(forearm.get());
    forearm->AddChild(hand.get());
    m_core->GetSceneManager()->GetAssyRoot()->PublishChanges();
    for (const auto& [group, link] : {std::pair{arm, LINEAR}, {forearm, RIGID}, {hand, LINEAR}}) {
        Set<CLitPropEnum>(group->MakeLinkTypeModifier(), std::uint32_t(link));
        Set<CLitPropEnum>(group->MakeLinkAxisModifier(), 0u);
    }
    // The forearm between the two is left out of the selection; it has no freedom of its own and
    // links them rigidly.
    LitValue<CLitSelection> selection;
    selection->Add(arm.get());
    selection->Add(hand.get());
    m_core->GetSelectionManager()->SetSelection(*selection);

    CLitKinematicManager& manager = *m_core->GetKinematicManager();
    ASSERT_TRUE(manager.StartFreeDragging());
    const auto movement = sglMatrixf::translation({20, 0, 0});
    manager.DragLinkedGroup(arm.get(), movement);
    // Hands the arm's movement on to the chain further out, so that the selected hand is dragged
    // by the same 20 as the arm that carries it.
    manager.PropagateDrag(arm.get(), movement, manager.CollectDragChain(arm.get()));
    manager.Step();
    EXPECT_TRUE(IsAt(*arm, {20, 0, 0}));
    // Measured from the forearm. In the world the hand went from 15 to 35, as far as the arm, so
    // its own joint did not slide.
    EXPECT_TRUE(IsAt(*hand, {5, 0, 0}));
    manager.StopFreeDragging();
}

TEST_F(LitDragTest, the_drag_of_a_path_handle_is_one_step_of_the_history) {
    const auto group = Add("A", {0, 0, 0});
    const auto track = LitMake<CLitTrack>(group->MakeLocationModifier());
    const auto keys = LitMake<CLitKeyMap>();
    const std::int32_t id = group->MakeLocationModifier()->GetPropertyID();
    for (const std::int32_t time : {0, 10}) {
        const auto value = LitMake<CLitPropLocation>(id);
        CLitFrame frame;
        frame.SetOrigin({float(time), 0, 0});
        CLitLocation location;
        location.SetFrame(frame, false);
        value->SetValue(location);
        keys->AddKeyValue(time, value);
    }
    track->SetKeyMap(keys);
    m_core->GetKeyframer()->AddTracks({track});
    const auto handle = LitMake<CLitAnchor3DPath>(10, CLitAnchor3DPath::KEY);
    handle->m_nId = 1;
    group->AddAnchor(handle.get());

    // Looks up the track and the key afresh at every call, since a drag or an undo may have put
    // another value there.
    const auto keyAt = [&](std::int32_t time) {
        const auto* value = group->GetTrack(id)->GetKeyMap()->GetValueAt(time);
        return static_cast<const CLitPropLocation*>(value)->GetValue().GetFrame().GetOrigin();
    };
    // The drag works on a copy; the handle that was added to the group is not moved by the test
    // itself.
    const auto dragged = LitClone(*handle);
    EXPECT_TRUE(group->OnAnchorDragStart(dragged.get()));
    for (int step = 1; step <= 5; ++step) {
        dragged->SetOrigin({10, float(step), 0});
        group->OnAnchorDrag(dragged.get());
        // The key follows during the drag, before anything is committed.
        EXPECT_TRUE(keyAt(10).equals({10, float(step), 0}, 1e-5));
    }
    group->OnAnchorDragEnd(dragged.get());
    EXPECT_TRUE(keyAt(10).equals({10, 5, 0}, 1e-5));
    EXPECT_EQ(CountSteps(), 1);
    // One undo goes from y = 5 straight to y = 0, without the four places between.
    EXPECT_TRUE(History().Undo());
    EXPECT_TRUE(keyAt(10).equals({10, 0, 0}, 1e-5));
    EXPECT_TRUE(keyAt(0).equals({0, 0, 0}, 1e-5));
}
