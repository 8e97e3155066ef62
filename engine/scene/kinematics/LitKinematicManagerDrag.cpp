/*
 * Builds mechanisms from the dragged groups, moves their goals, solves them and turns the outcome
 * into commands. A rebuild attaches each dragged group below the links above it and gives it a
 * goal; dragging sets targets, and the next step solves and places the groups. Committing notes
 * the solved places, sets the groups back to rest and only then pushes its command. If the places
 * are animated, the way of the turn is worked out too, because keys alone lose the direction and
 * count of large turns.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitKCmdKineUpdate.h"
#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/history/LitObjectState.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/views/LitSamePlace.h"
#include "engine/views/LitUntakenChanges.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <ranges>
#include <utility>

namespace {

CLitKAssyGroup* ParentOf(const CLitAssyNode& node) {
    CLitAssyGroup* const parent = node.GetParent();
    return parent ? parent->AsKGroup() : nullptr;
}

LitRef<CLitPropLocation> MakeLocation(const CLitLocation& location) {
    const auto property = LitMake<CLitPropLocation>(u"Actor.Location");
    property->SetValue(location);
    return property;
}

/// Calls `visit` with every group that the mechanisms place, and its link.
template <class Visit>
void ForEachGroup(const std::vector<LitRef<CLitIKSystem>>& systems, Visit visit) {
    for (const LitRef<CLitIKSystem>& system : systems) {
        // Disabled systems are passed over as a whole, and so are links whose group has gone.
        if (!system->IsEnabled()) continue;
        for (const LitRef<CLitKineLink>& link : system->GetNodes())
            if (CLitAssyGroup* group = link->GetGroup()) visit(*group->AsKGroup(), *link);
    }
}

void PutSolvedPlaces(const std::vector<LitRef<CLitIKSystem>>& systems, CLitPropertyMap& places) {
    ForEachGroup(systems, [&places](CLitKAssyGroup& group, const CLitKineLink& link) {
        places.SetProperty(&group, MakeLocation(link.GetSolvedLocation()));
    });
}

// The second is pi / 1.5, about 2.094 or 120 degrees. That is well below half a turn, so the
// shorter way between two such places is the one that was really taken.
constexpr double HALF_TURN = std::numbers::pi, THIRD_OF_TURN = HALF_TURN / 1.5;

/// Up to its frame, everything still moves as the drag has left it.
bool IsUpToDate(const LitJointWay& way) {
    // upper_bound ends the range behind a key at the frame itself, so later keys may change
    // without making the way stale.
    const auto listKeys = [&way](const CLitTrack& track) {
        const CLitKeyMap::Keys& keys = track.GetKeyMap()->GetKeys();
        return std::ranges::subrange(keys.begin(), keys.upper_bound(way.m_nTime));
    };
    const auto isSame = [](const auto& key, const auto& former) {
        return key.first == former.first &&
               key.second->GetValue()->IsEqual(former.second->GetValue());
    };
    // The former tracks are clones made when the drag was committed. Each is compared with the
    // track that its owner has now for the same property; a track that has gone counts as changed.
    return std::ranges::all_of(way.m_tracks, [&](const LitRef<CLitTrack>& former) {
        const CLitTrack* const track = former->GetOwner()->GetTrack(former->GetPropertyId());
        return track && std::ranges::equal(listKeys(*track), listKeys(*former), isSame);
    });
}

/// The way that the newest drag has taken with the same joint at the same frame; an empty one if
/// the joint has been moved otherwise since.
LitJointWay GetFormerWay(const CLitCommandManager& commands, const CLitKAssyGroup* group,
                         std::int32_t time) {
    // Goes from the newest command back and leaves out those that are undone. The first match
    // decides: when its keys have changed since, no older drag is tried.
    for (std::size_t place = commands.GetDoneCount(); place > 0; --place) {
        const CLitCommand& command = *commands.GetHistory()[place - 1];
        const auto* const drag = dynamic_cast<const CLitKCmdKineUpdate*>(&command);
        if (drag && drag->m_way.m_group == group && drag->m_way.m_nTime == time)
            return IsUpToDate(drag->m_way) ? drag->m_way : LitJointWay();
    }
    return {};
}

// The map must hold a location for the group. PutSolvedPlaces adds one for each group that the
// mechanisms place.
const CLitFrame& GetPlace(const CLitPropertyMap& places, CLitKAssyGroup& group) {
    return places.FindObjectSet(&group)
        ->Find<CLitPropLocation>(u"Actor.Location")
        ->GetValue()
        .GetFrame();
}

/// As long as the sine of the angle.
sglVec3f GetTurnAxis(const CLitFrame& from, const CLitFrame& to) {
    // Each axis crossed with its turned self adds up to twice the sine along the axis of the turn,
    // hence the half. For 90 degrees about Z, X and Y give one Z each and Z gives nothing, so the
    // result has length 1. Past a quarter turn the sine falls again, so the angle can be read from
    // it only for places close together.
    sglVec3f axis;
    for (const auto getAxis : {&CLitFrame::GetXAxis, &CLitFrame::GetYAxis, &CLitFrame::GetZAxis})
        axis += (from.*getAxis)().normalized().cross((to.*getAxis)().normalized()) / 2;
    return axis;
}

/// Null when it isn't animated.
CLitTrack* FindKeyedTrack(const CLitModifiable& object, std::int32_t id) {
    CLitTrack* const track = object.GetTrack(id);
    return track && !track->IsEmpty() ? track : nullptr;
}

/// That of the key before; 0 for none.
std::int32_t FindFrameBefore(const CLitTrack& track, std::int32_t time) {
    // The lookup may give a key at or after the frame when there is none before, hence the test.
    const std::int32_t key = track.GetKeyMap()->FindKeyAtOrBefore(time - 1)->GetTime();
    return key < time ? key : 0;
}

/// How the animation brings the joint from one key to its `present` place at the next. Turns about
/// the axis count as positive.
LitJointWay GetWayBetweenKeys(CLitKAssyGroup& group, const CLitPropertyMap& present,
                              const sglVec3f& axis, std::int32_t start, std::int32_t time) {
    LitJointWay way;
    constexpr int STEPS = 4; // between two keys things turn by half a circle at most
    // From frame 10 to 30 this samples 10, 15, 20 and 25 and takes `present` as it is for 30. Half
    // a turn in four steps makes 45 degrees each, which keeps the arcsine below unambiguous.
    // Properties without keys keep their present value in each sample.
    for (int step = 0; step <= STEPS; ++step) {
        const auto places = LitMake<CLitPropertyMap>(present);
        for (const auto& [object, set] : present.GetObjectSets()) {
            std::vector<CLitProperty*> values;
            set->GetProperties(values);
            for (const CLitProperty* const value : values)
                if (CLitTrack* const moved = FindKeyedTrack(*object, value->GetNameID());
                    moved && step < STEPS)
                    places->SetProperty(object.get(),
                                        LitClone(*moved->GetValueAt(
                                            float(start) + float((time - start) * step) / STEPS)));
        }
        if (step > 0) {
            const sglVec3f turned =
                GetTurnAxis(GetPlace(*way.m_places.back().second, group), GetPlace(*places, group));
            // Rounding may bring the length just above 1, where asin gives no number. The sign
            // tells whether the step turned about `axis` or against it.
            way.m_fTurn +=
                std::copysign(std::asin(std::min(turned.length(), 1.0f)), turned.dot(axis));
        }
        // The place at the last frame is counted in the turn but not listed: the caller has it as
        // the start of what follows.
        if (step < STEPS) way.m_places.emplace_back(way.m_fTurn, places);
    }
    return way;
}

bool IsKeyOnWay(const CLitTrack& track, std::int32_t time) {
    const auto* const place =
        dynamic_cast<const CLitPropLocation*>(track.GetKeyMap()->GetValueAt(time));
    return place && place->m_bOnWay;
}

/// Adds the keys on the way that the animation has at that frame, with those of the annotations
/// that were taken along.
void ListKeysOnWay(const CLitPropertyMap& places, std::int32_t time, CLitCmdMoveKeys& keys) {
    const auto keyed = LitMake<CLitPropertyMap>();
    for (const auto& [object, set] : places.GetObjectSets()) {
        std::vector<CLitProperty*> values;
        set->GetProperties(values);
        for (CLitProperty* const value : values) {
            const CLitTrack* const track = FindKeyedTrack(*object, value->GetNameID());
            // A location is listed only if its key is marked as lying on a way, so a key that was
            // set otherwise stays. Other properties are listed whenever they have a key at this
            // frame.
            if (track && track->GetKeyMap()->HasKey(time) &&
                (!dynamic_cast<CLitPropLocation*>(value) || IsKeyOnWay(*track, time)))
                keyed->SetProperty(object.get(), value);
        }
    }
    keys.SetKeys(time, *keyed);
}

/// How the animation brings the joint to this frame, from the last key that isn't on its way.
LitJointWay GetAnimatedWay(CLitKeyframer& keyframer, CLitKAssyGroup& group,
                           const CLitPropertyMap& present, const sglVec3f& axis,
                           std::int32_t time) {
    const CLitTrack* const track =
        FindKeyedTrack(group, CLitPropIDServer::Instance().GetID(u"Actor.Location"));
    if (!track) return {};
    std::int32_t start = FindFrameBefore(*track, time);
    LitJointWay way = GetWayBetweenKeys(group, present, axis, start, time);
    way.m_keys = LitMake<CLitKCmdMoveKeys>(&keyframer);
    // Each marked key is passed on the way back, and the places there become the end of an earlier
    // stretch. If that stretch turned by 90 degrees, places listed at 0 and 20 move on to 90 and
    // 110. The walk ends at frame 0 or at the first key that isn't marked.
    while (start > 0 && IsKeyOnWay(*track, start)) {
        const LitRef<CLitPropertyMap> places = way.m_places.front().second;
        ListKeysOnWay(*places, start, *way.m_keys);
        const std::int32_t earlier = FindFrameBefore(*track, start);
        const LitJointWay before = GetWayBetweenKeys(group, *places, axis, earlier, start);
        for (auto& [turn, map] : way.m_places)
            turn += before.m_fTurn;
        way.m_places.insert(way.m_places.begin(), before.m_places.begin(), before.m_places.end());
        way.m_fTurn += before.m_fTurn;
        start = earlier;
    }
    return way;
}

/// From the places before the drag to the last ones, going on with the way of the drag before. The
/// places on it are at most a third of a turn apart.
LitJointWay GetWay(const std::vector<LitRef<CLitIKSystem>>& systems, const CLitPropertyMap& last,
                   const CLitCommandManager& commands, CLitKeyframer& keyframer) {
    const auto time = std::int32_t(keyframer.GetTime());
    double turn = 0;
    CLitKAssyGroup* turned = nullptr;
    // The joint that turned furthest, in either direction, leads the way; among equals the first
    // one does. Without any counted turn there is no way to keep.
    ForEachGroup(systems, [&](CLitKAssyGroup& group, const CLitKineLink& link) {
        if (std::abs(link.GetTurn()) <= std::abs(turn)) return;
        turn = link.GetTurn();
        turned = &group;
    });
    if (!turned) return {};
    // The groups must stand at rest here, as CommitDragInto leaves them, so that the captured
    // values are those before the drag.
    const auto before = LitMake<CLitPropertyMap>(last);
    before->CaptureValues();
    std::vector<std::pair<double, LitRef<CLitPropertyMap>>> steps{{0, before}};
    // A turn of 300 degrees is 2.5 thirds, which makes 3 steps and places at 100 and 200 between
    // the ends. PlaceOnWay changes what the systems report as solved, so the final places must
    // have been read from them before.
    const double count = std::ceil(std::abs(turn) / THIRD_OF_TURN);
    for (int step = 1; step < count; ++step) {
        for (const LitRef<CLitIKSystem>& system : systems)
            system->PlaceOnWay(step / count);
        const auto places = LitMake<CLitPropertyMap>();
        PutSolvedPlaces(systems, *places);
        LitTakeAlong(*places);
        steps.emplace_back(turn * step / count, places);
    }
    LitJointWay way = GetFormerWay(commands, turned, time);
    if (!way.m_group) {
        // The axis is taken from the first step, which is at most a third of a turn. Compared over
        // all of 300 degrees, the frames would seem to have turned by 60 the other way. Negating
        // it for a negative turn gives the direction that counts as positive.
        const CLitPropertyMap& next = steps.size() > 1 ? *steps[1].second : last;
        const sglVec3f axis = GetTurnAxis(GetPlace(*before, *turned), GetPlace(next, *turned));
        way = GetAnimatedWay(keyframer, *turned, *before, turn > 0 ? axis : -axis, time);
    }
    way.m_group = turned;
    way.m_nTime = time;
    for (const auto& [part, places] : steps)
        way.m_places.emplace_back(way.m_fTurn + part, places);

    // Who turns back takes that part of the way back.
    const double end = way.m_fTurn += turn;
    auto& places = way.m_places;
    std::erase_if(places, [end](const auto& place) {
        return place.first != 0 &&
               (place.first * end <= 0 || std::abs(place.first) >= std::abs(end));
    });
    // A place is superfluous when its neighbours are at most a third of a turn apart. Of 0, 90,
    // 100 and 200 with the end at 300, only 90 goes, since 0 and 100 are near enough. After
    // erasing, the index stays because the next place has moved into it.
    for (std::size_t i = 1; i < places.size();) {
        const double next = i + 1 < places.size() ? places[i + 1].first : end;
        if (std::abs(next - places[i - 1].first) <= THIRD_OF_TURN)
            places.erase(places.begin() + std::ptrdiff_t(i));
        else
            ++i;
    }
    return way;
}

/// Between two keys things turn the shorter way. What an edit has just given a key for its last
/// place gets others before it, for those on the way.
LitRef<CLitCmdMoveKeys> MakeKeysOnWay(CLitKeyframer& keyframer, const CLitPropertyMap& last,
                                      const LitJointWay& way) {
    const auto keys = LitMake<CLitKCmdMoveKeys>(&keyframer);
    const std::int32_t now = way.m_nTime;
    const auto addKeys = [&](CLitModifiable& object, const CLitProperty& value) {
        const std::int32_t id = value.GetNameID();
        const CLitTrack* const track = object.GetTrack(id);
        const CLitProperty* const key =
            track && track->GetKeyMap() ? track->GetKeyMap()->GetValueAt(now) : nullptr;
        // Only a property whose key at this frame has the value just committed gets keys before
        // it; without such a key there is nothing to lead up to.
        if (!key || !LitObjectState::HaveSameValue(*key, value)) return;
        std::vector<std::pair<double, CLitProperty*>> places;
        for (const auto& [turn, map] : way.m_places)
            if (const CLitPropertySet* const values = map->FindObjectSet(&object))
                if (CLitProperty* const place = values->FindProperty(id))
                    places.emplace_back(turn, place);
        // What stands still along the whole way needs no keys. An empty list ends here as well,
        // which the use of front() below relies on.
        if (std::all_of(places.begin(), places.end(), [&](const auto& place) {
                return LitIsSamePlace(object, *place.second, &value);
            }))
            return;

        // When the key at this frame is the first of the track, the lookup can't give an earlier
        // one. The motion then starts at frame 0 from the neutral value.
        const CLitKey& former = *track->GetKeyMap()->FindKeyAtOrBefore(now - 1);
        const bool isFirst = former.GetTime() >= now;
        const std::int32_t start = isFirst ? 0 : former.GetTime();
        const CLitProperty* const before =
            isFirst ? object.GetNeutralProperty(id) : former.GetValue();
        // It may have been elsewhere at that key: it gets there on a part of the way of its own.
        const auto& [firstTurn, firstPlace] = places.front();
        const bool startsHere = firstTurn != 0 || LitIsSamePlace(object, *firstPlace, before);
        // With a turn of 360 and places at 0, 120 and 240, a different start gives -120. Between
        // frames 0 and 100 the keys then fall on 25, 50 and 75. If the object starts at the first
        // place, they fall on 33 and 67, and the one for frame 0 is left out.
        const double first = startsHere ? 0 : -way.m_fTurn / double(places.size());
        for (const auto& [turn, place] : places) {
            const double part = (turn - first) / (way.m_fTurn - first);
            const std::int32_t time = start + std::int32_t(std::lround((now - start) * part));
            const LitRef<CLitProperty> key = LitClone(*place);
            // The mark lets a later drag recognise this key and replace it. It is set on a clone,
            // so the places kept in the way stay unmarked.
            if (auto* const location = dynamic_cast<CLitPropLocation*>(key.get()))
                location->m_bOnWay = true;
            const auto only = LitMake<CLitPropertyMap>();
            only->SetProperty(&object, key);
            // Rounding may put a place on either end when there are few frames. The keys there
            // hold the real start and end and must not be overwritten.
            if (time > start && time < now) keys->SetKeys(time, *only);
        }
    };
    for (const auto& [object, set] : last.GetObjectSets()) {
        std::vector<CLitProperty*> values;
        set->GetProperties(values);
        for (const CLitProperty* const value : values)
            addKeys(*object, *value);
    }
    return keys;
}

} // namespace

bool CLitKinematicManager::StartFreeDragging() {
    // Stays on even if the rebuild finds nothing to drag, so the result tells only whether there
    // is a mechanism now.
    m_bFreeDragging = true;
    m_pVornic->RedrawAll();
    return RebuildKinematics();
}

void CLitKinematicManager::StopFreeDragging() {
    m_bFreeDragging = false;
    m_grabbedGroup.reset();
    Clear();
    m_pVornic->RedrawAll();
}

void CLitKinematicManager::Clear() {
    // The goals and the group table hold bare pointers to systems that only m_systems keeps alive,
    // so they go first.
    m_goals.clear();
    m_systemOfGroup.clear();
    m_systems.clear();
    SetDone(true);
}

bool CLitKinematicManager::RebuildKinematics() {
    m_bRebuildRequested = false;
    Clear();
    if (Build()) return true;
    Clear();
    return false;
}

bool CLitKinematicManager::Build() {
    // Pins are left from the build before; those that still apply are set again below.
    for (const LitRef<CLitKineLink>& link : m_links)
        link->m_bPinned = false;

    const auto isDragged = [this](const CLitKAssyGroup* group) {
        return m_goals.count(group) != 0;
    };
    for (CLitKAssyGroup* group : GetDraggedGroups()) {
        const CLitKineLink& link = *group->GetKineLink();
        const sglMatrixf& world = group->GetWorldFrame().GetMatrix();
        bool follows = false;
        // This looks for an outer group that has a goal already, which works only because
        // GetDraggedGroups lists outer groups first.
        for (CLitKAssyGroup* above = ParentOf(*group); above && !follows; above = ParentOf(*above))
            follows = isDragged(above);
        // A group that follows gets a goal too, so that PropagateDrag can move it along. Its goal
        // starts at its own placement, even if it was grabbed by a point.
        if (follows) group->GetKineLink()->m_bPinned = true;
        AddGoal(group, link.m_bGrabbed && !follows
                           ? world * sglMatrixf::translation(link.m_grabPoint)
                           : world);
    }
    if (m_goals.empty()) return false;

    for (const LitRef<CLitIKSystem>& system : m_systems)
        system->Solve();
    ApplySolution();
    m_pVornic->RedrawAll();
    return true;
}

// The linked ones of the selection. Outer groups come first: what is dragged with them only keeps
// its place on them.
std::vector<CLitKAssyGroup*> CLitKinematicManager::GetDraggedGroups() const {
    const CLitKSelectionManager* const selections =
        m_pVornic ? m_pVornic->GetSelectionManager() : nullptr;
    if (!selections || m_links.empty()) return {};
    // A grabbed group outside the selection is dragged alone, and the selection is left out of the
    // mechanism.
    if (m_grabbedGroup && !selections->GetSelection()->Contains(m_grabbedGroup.get()))
        return {m_grabbedGroup.get()};
    std::vector<std::pair<int, CLitKAssyGroup*>> groups;
    for (const LitRef<CLitModifiable>& object : selections->GetSelection()->GetObjects()) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(object.get());
        if (group && group->IsLinked()) groups.emplace_back(group->GetDepth(), group);
    }
    // Sorting by depth puts ancestors before what they carry; being stable, it keeps the order of
    // the selection within one depth.
    std::stable_sort(groups.begin(), groups.end(),
                     [](const auto& a, const auto& b) { return a.first < b.first; });
    std::vector<CLitKAssyGroup*> sorted;
    for (const auto& [depth, group] : groups)
        sorted.push_back(group);
    return sorted;
}

// The mechanism that moves the group, with the group's link and those above it.
CLitIKSystem* CLitKinematicManager::Attach(CLitKAssyGroup* group) {
    // Groups that share a base share its system, which is what this table finds. A null result is
    // kept there too, for a linked group with no base above it.
    const auto known = m_systemOfGroup.find(group);
    if (known != m_systemOfGroup.end()) return known->second;
    CLitIKSystem* system = nullptr;
    // The climb ends at the first group without a link. Its own parents don't matter to the
    // mechanism, which starts from its present world place.
    if (!group->IsLinked()) {
        // The fixed base of a mechanism.
        const auto base = LitMake<CLitIKSystem>();
        const auto node = LitMake<CLitKineNode>(group);
        node->SetRest(group->GetWorldLocation());
        base->SetRootNode(node);
        m_systems.push_back(base);
        // The parent is attached before the group, so nodes are added from the base outwards. For
        // C on B on an unlinked A, the system is made for A and then gets the links of B and C in
        // that order. SetLocation takes the present place as rest, from which drags and undo are
        // reckoned.
        system = base.get();
    } else if (CLitKAssyGroup* parent = ParentOf(*group); parent && (system = Attach(parent))) {
        group->GetKineLink()->SetLocation(group->GetWorldLocation());
        system->AddNode(group->GetKineLink());
    }
    m_systemOfGroup[group] = system;
    return system;
}

void CLitKinematicManager::AddGoal(CLitKAssyGroup* group, const sglMatrixf& start) {
    CLitIKSystem* const system = Attach(group);
    if (!system || m_goals.count(group)) return;
    const auto goal = LitMake<CLitKineGoal>();
    goal->SetLink(group->GetKineLink());
    goal->SetStart(start);
    system->AddGoal(goal);
    m_goals[group] = {goal, system};
}

void CLitKinematicManager::SetGrabPoint(CLitKAssyGroup* group, const sglVec3f& point) {
    // Clearing the others first leaves at most one link grabbed. The rebuild at the end is needed
    // because the start of a goal depends on the grab point.
    for (const LitRef<CLitKineLink>& link : m_links)
        link->m_bGrabbed = false;
    if (CLitKineLink* link = group->GetKineLink()) {
        link->m_bGrabbed = true;
        link->m_grabPoint = point;
    }
    m_grabbedGroup = group;
    RebuildKinematics();
}

void CLitKinematicManager::DragLinkedGroup(CLitKAssyGroup* group, const sglMatrixf& transform) {
    const auto place = m_goals.find(group);
    if (place == m_goals.end()) return;
    const DragGoal& dragged = place->second;
    // The target is reckoned from the start and not from the last target, so repeated calls don't
    // add up and moves may be skipped. Solving waits for Step, which SetDone(false) asks for.
    dragged.m_goal->SetTarget(transform * dragged.m_goal->GetStart());
    dragged.m_pSystem->SetNeedsSolution();
    SetDone(false);
}

std::vector<LitRef<CLitKineGoal>>
CLitKinematicManager::CollectDragChain(CLitKAssyGroup* group) const {
    const auto place = m_goals.find(group);
    if (place == m_goals.end()) return {};
    return place->second.m_pSystem->GetGoals();
}

void CLitKinematicManager::PropagateDrag(CLitKAssyGroup* group, const sglMatrixf& transform,
                                         const std::vector<LitRef<CLitKineGoal>>& chain) {
    for (const LitRef<CLitKineGoal>& goal : chain) {
        CLitAssyGroup* const held = goal->GetLink() ? goal->GetLink()->GetGroup() : nullptr;
        // The climb begins at the parent, so a goal of the group itself is not moved, only those
        // of groups below it.
        const CLitAssyGroup* above = held ? held->GetParent() : nullptr;
        while (above && above != group)
            above = above->GetParent();
        if (above) DragLinkedGroup(held->AsKGroup(), transform);
    }
}

void CLitKinematicManager::Step() {
    // Only systems whose goals have moved are solved again, but the places of all enabled ones are
    // written.
    for (const LitRef<CLitIKSystem>& system : m_systems)
        if (system->IsEnabled() && system->NeedsSolution()) system->Solve();
    ApplySolution();
    SetDone(true);
}

void CLitKinematicManager::ApplySolution() {
    ForEachGroup(m_systems, [](CLitKAssyGroup& group, const CLitKineLink& link) {
        group.SetLocation(MakeLocation(link.GetSolvedLocation()).get());
    });
    PublishPlaces();
}

void CLitKinematicManager::PublishPlaces() {
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (CLitKAssyRoot* root = scene ? scene->GetAssyRoot() : nullptr) root->PublishChanges();
}

void CLitKinematicManager::CommitDrag() {
    const auto changes = LitMake<CLitPropertyMap>();
    CommitDragInto(*changes);
}

void CLitKinematicManager::CommitDragInto(CLitPropertyMap& changes) {
    CLitCommandManager* const commands = m_pVornic ? m_pVornic->GetCommandManager() : nullptr;
    if (!commands) return;
    // Read before the groups go back to rest and before GetWay puts the systems on intermediate
    // places. From here on `changes` is what holds the outcome of the drag.
    PutSolvedPlaces(m_systems, changes);
    if (changes.IsEmpty()) return;
    // The command takes down where the groups stand, and undo leads there.
    ForEachGroup(m_systems, [](CLitKAssyGroup& group, const CLitKineLink& link) {
        group.SetLocation(MakeLocation(link.GetRestLocation()).get());
    });
    PublishPlaces();
    LitTakeAlong(changes);
    CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer();
    LitJointWay way;
    const auto isAnimated = [this](const auto& entry) {
        return LitAnimatesPlace(*m_pVornic, *entry.first);
    };
    // The way matters only if the commit will write keys: something that moved must be animated
    // and automatic keys must be on.
    if (keyframer && std::ranges::any_of(changes.GetObjectSets(), isAnimated) &&
        keyframer->IsAutoKey())
        way = GetWay(m_systems, changes, *commands, *keyframer);
    const auto command = LitMake<CLitKCmdKineUpdate>(m_pVornic);
    command->SetMap(changes);
    commands->PushCommand(command);
    // Chained commands belong to the one before them, so the drag and its keys remain one step of
    // the history.
    const auto push = [&](const LitRef<CLitCmdMoveKeys>& keys) {
        keys->SetChained(true);
        if (!keys->IsEmpty()) commands->PushCommand(keys);
    };
    // The former keys on the way go before new ones are made. Otherwise MakeKeysOnWay would find
    // one of them as the key before this frame and spread the whole way over the short rest.
    if (way.m_keys) {
        const auto former = LitMake<CLitKCmdMoveKeys>(keyframer);
        former->RemoveKeysOf(*way.m_keys);
        push(former);
        way.m_keys.reset();
    }
    // About 177 degrees. From there on, the shorter way between two keys may be the wrong one, so
    // the turn needs keys between; below it the last key is enough.
    if (std::abs(way.m_fTurn) >= HALF_TURN - 0.05) {
        way.m_keys = MakeKeysOnWay(*keyframer, changes, way);
        push(way.m_keys);
    }
    // Cloned after all keys have been written, because IsUpToDate compares later tracks with this
    // final state.
    way.m_tracks.clear();
    for (const auto& [object, set] : changes.GetObjectSets())
        for (const auto& [id, track] : object->GetTracks())
            if (set->FindProperty(id)) way.m_tracks.push_back(LitClone(*track));
    command->m_way = way;
    m_grabbedGroup.reset();
    // Escape takes back nothing that is in the history.
    Clear();
    PublishPlaces();
}

void CLitKinematicManager::OnSelectionChanged(CLitObject*, CLitSelection*) {
    // Without this, a group grabbed outside the former selection would go on being dragged alone.
    // The rebuild is only requested, so a change of selection costs no solving.
    m_grabbedGroup.reset();
    RequestRebuild();
}

void CLitKinematicManager::ResetToBuildPose() {
    const auto hasMoved = [](const LitRef<CLitIKSystem>& system) { return system->HasMoved(); };
    if (!m_bFreeDragging || std::none_of(m_systems.begin(), m_systems.end(), hasMoved)) return;
    for (const LitRef<CLitIKSystem>& system : m_systems)
        system->Reset();
    // The systems must still exist here, since the rest places are written through them; they are
    // cleared only afterwards.
    ApplySolution();
    m_grabbedGroup.reset();
    Clear();
}
