/*
 * Moves nodes to other parents in the assembly tree and keeps them where they are seen: now, at
 * rest, at the keys of the animation and in the records of views. Capture notes the placements
 * while the nodes still have their former parents, and looks up where earlier commands took them
 * from. Apply first gathers what depends on the old tree and then moves the nodes. After that
 * KeepInPlace converts the placements by way of Transfer or, when the command is swapped, the
 * noted ones are put back. Observers are told last, when tree and tracks agree.
 */
#include "engine/commands/edit/LitKCmdChangeAssy.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitTreeReferences.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/group/LitProductUnit.h"
#include "engine/scene/tree/LitAssyRoot.h"
#include "engine/selection/LitSelection.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitSamePlace.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

namespace {

std::int32_t GetLocationId() {
    static const std::int32_t id = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    return id;
}

/// Whether the animation moves the group evenly, or it starts and ends slowly.
LitRef<CLitPropEnum> GetTimeFunction(const CLitKAssyGroup& group) {
    static const std::int32_t id = CLitPropIDServer::Instance().GetID(u"Actor.Time.Func");
    const LitRef<CLitProperty> function = group.GetPropertyById(id);
    return LitRef(dynamic_cast<CLitPropEnum*>(function.get()));
}

/// Null without an animation of the place.
CLitKeyMap* GetLocationKeys(const CLitKAssyGroup& group) {
    const CLitTrack* const track = group.GetTrack(GetLocationId());
    return track ? track->GetKeyMap() : nullptr;
}

/// Annotations stand in the world, and stay where they belong in the tree.
bool IsBound(const CLitKAssyGroup& group) {
    // MoveActors leaves these where they are, and a command that moves nothing else doesn't report
    // a change of the assembly.
    return group.IsSpecialActor() && !group.IsLight() && !group.IsCoordinateSystem() &&
           !group.IsPmi();
}

LitRef<CLitProperty> CopyMoved(const CLitProperty& property, const sglMatrixf& matrix) {
    const LitRef<CLitProperty> copy = LitClone(property);
    // Works on a clone, so the keys, records or neutral values passed in stay as they are. A
    // property that holds no location is copied without being moved.
    if (auto* const location = dynamic_cast<CLitPropLocation*>(copy.get())) {
        CLitLocation moved;
        moved.SetMoved(location->GetValue(), matrix);
        location->SetValue(moved);
    }
    return copy;
}

/// Those in whose coordinates the group stands, from the inside out.
std::vector<CLitKAssyGroup*> ListFrameParents(const CLitKAssyGroup& group) {
    std::vector<CLitKAssyGroup*> parents;
    for (auto* above = group.GetFrameParent(); above; above = above->GetFrameParent())
        parents.push_back(above);
    return parents;
}

/// Those that the animation moves and that aren't among the others.
std::vector<CLitKAssyGroup*> ListMoving(const std::vector<CLitKAssyGroup*>& groups,
                                        const std::vector<CLitKAssyGroup*>& others) {
    std::vector<CLitKAssyGroup*> moving;
    for (CLitKAssyGroup* const group : groups) {
        const CLitTrack* const track = group->GetTrack(GetLocationId());
        // A group above both the old and the new parent moves both sides alike, so its motion
        // cancels out and is left out here.
        if (!track || std::ranges::find(others, group) != others.end()) continue;
        std::vector<std::pair<std::int32_t, std::int32_t>> changes;
        track->AppendChanges(changes);
        if (!changes.empty()) moving.push_back(group);
    }
    return moving;
}

std::set<std::int32_t> ListKeyTimes(const std::vector<CLitKAssyGroup*>& groups) {
    // Expects groups from ListMoving, as it uses their location keys without asking whether there
    // are any.
    std::set<std::int32_t> times;
    for (const CLitKAssyGroup* const group : groups)
        for (const auto& [time, key] : GetLocationKeys(*group)->GetKeys())
            times.insert(time);
    return times;
}

/// When the groups move, from rest to rest
std::vector<std::pair<std::int32_t, std::int32_t>>
ListMoves(const std::vector<CLitKAssyGroup*>& groups) {
    std::vector<std::pair<std::int32_t, std::int32_t>> moves;
    for (const CLitKAssyGroup* const group : groups) {
        std::vector<std::pair<std::int32_t, std::int32_t>> changes;
        group->GetTrack(GetLocationId())->AppendChanges(changes);
        for (const auto& [from, to] : changes) {
            const auto* const place =
                dynamic_cast<const CLitPropLocation*>(GetLocationKeys(*group)->GetValueAt(from));
            // A key marked as on the way doesn't end a move. Changes from 0 to 10 and from 10 to
            // 20 become one move from 0 to 20 if the key at 10 is marked, and stay two moves if it
            // isn't.
            if (place && place->m_bOnWay && !moves.empty() && moves.back().second == from)
                moves.back().second = to;
            else
                moves.emplace_back(from, to);
        }
    }
    return moves;
}

/// From key to key an object goes straight on. Where a group has led it around an axis, it gets
/// keys in between.
template <class GetPlace>
void AddBends(CLitKeyMap& keys, std::int32_t from, std::int32_t to, const GetPlace& getPlace) {
    // STRAIGHT is the share of the way's length by which the middle may lie beside the straight
    // line.
    constexpr float STRAIGHT = 0.03f, ROUNDING = 1e-5f;
    const auto getOrigin = [](const CLitProperty& place) {
        const auto* const location = dynamic_cast<const CLitPropLocation*>(&place);
        return location ? location->GetValue().GetFrame().GetOrigin() : sglVec3f();
    };
    // Rounds down, so for two neighbouring times such as 4 and 5 the middle is 4 again. This ends
    // the recursion, which halves the span each time.
    const std::int32_t middle = from + (to - from) / 2;
    if (middle == from) return;
    const sglVec3f start = getOrigin(*keys.GetValueAt(from)),
                   way = getOrigin(*keys.GetValueAt(to)) - start;
    const LitRef<CLitProperty> place = getPlace(middle);
    // The cross product is the way's length times the distance of the middle from the line, hence
    // the squared length on the other side. On a way of 100 the limit is 300: a middle 2 beside
    // the line gives 200 and needs no key, one 5 beside it gives 500 and gets one. A way with
    // hardly any length has no direction to measure against.
    const float length = way.length();
    if (length <= ROUNDING * std::max(start.length(), 1.0f) ||
        way.cross(getOrigin(*place) - start).length() <= STRAIGHT * length * length)
        return;
    // The mark lets ListMoves see the pieces as one move when this object is itself a group that
    // others are moved into or out of.
    dynamic_cast<CLitPropLocation&>(*place).m_bOnWay = true;
    keys.AddKeyValue(middle, place);
    AddBends(keys, from, middle, getPlace);
    AddBends(keys, middle, to, getPlace);
}

/// Null is the same as no keys.
bool HaveSameKeys(const CLitKAssyGroup& group, const CLitKeyMap* a, const CLitKeyMap* b) {
    const std::int32_t count = a ? a->GetCount() : 0;
    if (count != (b ? b->GetCount() : 0)) return false;
    // Times have to match exactly, places only as far as LitIsSamePlace asks for it.
    return count == 0 ||
           std::ranges::equal(
               a->GetKeys(), b->GetKeys(), [&group](const auto& one, const auto& other) {
                   return one.first == other.first &&
                          LitIsSamePlace(group, *one.second->GetValue(), other.second->GetValue());
               });
}

/// They stand in the order of the tree, which has changed.
void ReorderCuttingPlanes(CLitViewportManager& viewports) {
    // This copy of the list is needed for adding the planes again after the viewports have
    // released them.
    const auto planes = viewports.GetCuttingPlanes();
    if (planes.size() < 2) return;
    viewports.ReleaseCuttingPlanes();
    for (const auto& plane : planes)
        viewports.AddCuttingPlane(plane.get());
}

} // namespace

/// Gives places in one group the coordinates of another. The animation and views have the groups
/// elsewhere than they are now, so each place goes by where they are when it is used.
class CLitKCmdChangeAssy::Transfer {
public:
    using Groups = std::vector<CLitKAssyGroup*>;

    /// The groups with all those above them, from the inside out.
    Transfer(const CLitVornic& core, const Groups& from, const Groups& to)
        : m_from(from),
          m_to(to),
          m_present(GetMatrix(&GetPresentPlace)),
          m_formerlyMoving(ListMoving(from, to)),
          m_formerTimes(ListKeyTimes(m_formerlyMoving)),
          m_newTimes(ListKeyTimes(ListMoving(to, from))),
          m_newMoves(ListMoves(ListMoving(to, from))) {
        // Rounding errors grow with the distance from the origin, so the tolerance does too: it is
        // 0.01 for groups 1000 away, and never less than 0.00001.
        const float distance = std::max(GetWorldFrame(from, &GetPresentPlace).GetOrigin().length(),
                                        GetWorldFrame(to, &GetPresentPlace).GetOrigin().length());
        m_fTolerance = ROUNDING * std::max(distance, 1.0f);
        // GetAt rounds to m_atStart, which therefore needs a value before the first call. With the
        // present matrix in it, a start that differs from the present by rounding alone becomes
        // exactly equal to it, as the plain comparisons elsewhere expect. The tolerance has to be
        // set before this as well.
        m_atStart = m_present;
        m_atStart = GetAt(0);
        if (!core.GetViewportManager()) return;
        // The order of the views is the index that KeepInPlace uses for several transfers at once,
        // so it has to be the same in each of them.
        for (const LitRef<CLitView>& view : core.GetViewportManager()->GetViews())
            AddView(*view);
        if (core.GetViewOfAnimation()) AddView(*core.GetViewOfAnimation());
    }

    /// How the groups move against each other.
    const std::shared_ptr<const Way>& GetWay() {
        if (m_way) return m_way;
        // Time 0 is in it even without any keys; emplace leaves that entry alone when a group has
        // a key at 0 too. The result is built on demand and then shared with the origins that are
        // kept.
        Way way{{0, m_atStart}};
        for (const auto* const times : {&m_formerTimes, &m_newTimes})
            for (const std::int32_t time : *times)
                way.emplace(time, GetAt(time));
        return m_way = std::make_shared<const Way>(std::move(way));
    }
    bool HasWay(const Way& way) {
        // Both the times and the matrices have to match, the latter within the tolerances of this
        // transfer.
        return std::ranges::equal(*GetWay(), way, [this](const auto& one, const auto& other) {
            return one.first == other.first && IsSame(one.second, other.second);
        });
    }
    bool IsBetween(const Groups& from, const Groups& to) const {
        return m_from == from && m_to == to;
    }
    /// False when only keys may be in different places.
    bool IsNeeded() const {
        // Motion of the new groups alone doesn't count. An object without keys simply goes along
        // with them, and one that has a track is dealt with by KeepInPlace in any case.
        return m_present != sglIdentity<float> || m_atStart != sglIdentity<float> ||
               !m_formerTimes.empty() || std::ranges::any_of(m_inViews, [](const auto& view) {
                   return view.second != sglIdentity<float>;
               });
    }
    const sglMatrixf& GetPresent() const { return m_present; }
    /// Of the animation, which goes for what isn't animated itself, too.
    const sglMatrixf& GetAtStart() const { return m_atStart; }
    const std::vector<std::pair<LitRef<CLitView>, sglMatrixf>>& GetInViews() const {
        return m_inViews;
    }
    /// The innermost that has moved what the group holds; null for none.
    const CLitKAssyGroup* GetFormerMover() const {
        return m_formerlyMoving.empty() ? nullptr : m_formerlyMoving.front();
    }
    /// When an object needs keys, with those that it has, or null: it goes on alone as it went with
    /// its former groups. The new ones take it along from its last key on, but not in the middle of
    /// a move: it would end elsewhere.
    std::set<std::int32_t> ListTimes(const CLitKeyMap* keys) const {
        std::set<std::int32_t> times = m_formerTimes;
        if (keys)
            for (const auto& [time, key] : keys->GetKeys())
                times.insert(time);
        // Without keys of its own and without former groups that moved, the object gets no keys
        // and follows its new groups all the time.
        if (times.empty()) return times;
        // If the last key falls inside a move of the new groups, the end is put off to the end of
        // that move, and again if this lies inside another. With a last key at 30 and moves from
        // 20 to 50 and from 45 to 60, it becomes 50 and then 60. The end only ever grows, so the
        // search stops.
        std::int32_t last = *times.rbegin();
        const auto isMoving = [&last](const auto& move) {
            return move.first < last && last < move.second;
        };
        for (auto move = m_newMoves.begin();
             (move = std::ranges::find_if(m_newMoves, isMoving)) != m_newMoves.end();)
            last = move->second;
        // The upper bound takes in a key of the new groups that lies exactly at the last time.
        times.insert(m_newTimes.begin(), m_newTimes.upper_bound(last));
        return times;
    }
    const sglMatrixf& GetAt(std::int32_t time) {
        // Each time is worked out once. A group with no track, or an empty one, counts with its
        // place at rest. Rounding makes times at which the groups stand as at the start give
        // exactly the same matrix, so GetMovedPlacement can tell by a plain comparison whether
        // they have moved in between.
        const auto [place, isNew] = m_atTimes.try_emplace(time);
        if (isNew) {
            place->second = Round(GetMatrix([time](const CLitKAssyGroup& group) {
                CLitTrack* const track = group.GetTrack(GetLocationId());
                return track && !track->IsEmpty() ? track->GetValueAt(float(time))
                                                  : GetPlaceAtRest(group);
            }));
        }
        return place->second;
    }

private:
    static constexpr float ROUNDING = 1e-5f;

    /// Null: where the group is now.
    /// @{
    static LitRef<CLitProperty> GetPresentPlace(const CLitKAssyGroup&) { return nullptr; }
    static LitRef<CLitProperty> GetPlaceAtRest(const CLitKAssyGroup& group) {
        return group.GetNeutralProperty(GetLocationId());
    }
    /// @}

    template <class GetPlace>
    static CLitFrame GetWorldFrame(const Groups& groups, const GetPlace& getPlace) {
        CLitFrame frame;
        // The groups come from the inside out, so each matrix takes the frame one level further
        // up. For an empty list the frame stays as it was constructed.
        for (CLitKAssyGroup* const group : groups) {
            const LitRef<CLitProperty> place = getPlace(*group);
            const auto* const location = dynamic_cast<const CLitPropLocation*>(place.get());
            frame.ApplyMatrix(
                (location ? location->GetValue().GetFrame() : group->GetLocalFrame()).GetMatrix());
        }
        return frame;
    }
    template <class GetPlace>
    sglMatrixf GetMatrix(const GetPlace& getPlace) const {
        // Goes from the old group to the world and from there into the new one. With the old group
        // at x = 10 and the new one at x = 4, what was at 1 is at 11 in the world and at 7 in the
        // new group. Equal frames give the exact identity, which multiplying by an inverse might
        // miss and which IsNeeded compares with.
        const CLitFrame from = GetWorldFrame(m_from, getPlace), to = GetWorldFrame(m_to, getPlace);
        return from.GetMatrix() == to.GetMatrix() ? sglIdentity<float>
                                                  : to.GetInverseMatrix() * from.GetMatrix();
    }
    /// What differs from the start by rounding alone doesn't differ.
    sglMatrixf Round(const sglMatrixf& matrix) const {
        return IsSame(matrix, m_atStart) ? m_atStart : matrix;
    }
    bool IsSame(const sglMatrixf& a, const sglMatrixf& b) const {
        // The first twelve numbers are the axes, which don't depend on the size of the scene. The
        // last four hold the shift, so they get the tolerance for distances.
        for (int i = 0; i < 16; ++i)
            if (std::abs(a[i] - b[i]) > (i < 12 ? ROUNDING : m_fTolerance)) return false;
        return true;
    }

    void AddView(CLitView& view) {
        const auto getPlace = [&view](CLitKAssyGroup& group) {
            // Where the view has recorded nothing for a group, the place at rest counts, not the
            // present one.
            const LitRef<CLitProperty> record = view.GetRecord(group, GetLocationId());
            return record ? record : GetPlaceAtRest(group);
        };
        m_inViews.emplace_back(&view, Round(GetMatrix(getPlace)));
    }

    // The constructor fills some of these from others above them, so their order matters:
    // m_present is worked out from m_from and m_to, and m_formerTimes from m_formerlyMoving.
    const Groups m_from;
    const Groups m_to;
    const sglMatrixf m_present;
    const Groups m_formerlyMoving;
    const std::set<std::int32_t> m_formerTimes;
    const std::set<std::int32_t> m_newTimes;
    const std::vector<std::pair<std::int32_t, std::int32_t>> m_newMoves;
    sglMatrixf m_atStart;
    /// Of distances
    float m_fTolerance = 0;
    std::vector<std::pair<LitRef<CLitView>, sglMatrixf>> m_inViews;
    Way m_atTimes;
    std::shared_ptr<const Way> m_way;
};

CLitKCmdChangeAssy::CLitKCmdChangeAssy(CLitVornic* core) : m_pVornic(core) {}

CLitKCmdChangeAssy::~CLitKCmdChangeAssy() = default;

std::size_t CLitKCmdChangeAssy::GetMemoryUsage() const {
    return CLitCmdChangeAssy::GetMemoryUsage() +
           m_before.size() * (sizeof(decltype(m_before)::value_type) + 2 * sizeof(void*)) +
           (m_formerOrigins.size() + m_origins.size()) *
               (sizeof(decltype(m_origins)::value_type) + 2 * sizeof(void*));
}

bool CLitKCmdChangeAssy::CanHoldParts(CLitAssyGroup& group) {
    // A group that isn't a CLitKAssyGroup can hold parts; of the others, special actors, axes and
    // CAD views can't.
    const CLitKAssyGroup* const target = group.AsKGroup();
    return !target || !(target->IsSpecialActor() || target->IsAxis() || target->IsCADView());
}

void CLitKCmdChangeAssy::MoveActors(const CLitSelection& selection, CLitAssyGroup* parent) {
    if (!m_pVornic || !parent || !CanHoldParts(*parent)) return;
    const CLitLoadOnDemandManager* const loader = m_pVornic->GetLoadOnDemandManager();
    // Without a loader, or while it is at work, nodes are moved without asking whether they are
    // complete. Otherwise a group is moved only if the target is fully loaded and nothing in the
    // group's own branch is awaited. Nodes that aren't groups are moved in either case.
    const bool isBusy = !loader || LitIsLoadingOnDemand(*m_pVornic);
    const bool isTargetLoaded =
        parent->IsInstanceLoaded() && !CLitAssyGroup::IsBranchPartlyLoaded(parent);
    bool isLoaded = true;
    const auto move = [&](CLitAssyNode& node) {
        const CLitKAssyGroup* const group = node.AsKGroup();
        if (group && IsBound(*group)) return;
        if (isBusy || !node.AsGroup() || (isTargetLoaded && !loader->IsBranchAwaited(node)))
            SetParent(&node, parent);
        else
            isLoaded = false;
    };

    // The groups above the selected nodes limit the walk below to branches that contain some of
    // them. Walking the tree, not the selection, records the moves in the order of the tree.
    std::set<CLitAssyGroup*> above;
    for (const LitRef<CLitModifiable>& object : selection.GetObjects()) {
        const auto* const node = dynamic_cast<const CLitAssyNode*>(object.get());
        if (node && node->GetParent()) node->GetParent()->AddWithAncestors(above);
    }
    const auto visit = [&](const auto& visit, const CLitAssyGroup& group) -> void {
        for (CLitAssyNode& child : group.GetChildren()) {
            if (selection.Contains(&child)) move(child);
            if (above.contains(child.AsGroup())) visit(visit, *child.AsGroup());
        }
    };
    for (const CLitAssyGroup* group : above)
        if (!group->GetParent()) visit(visit, *group);
    // One warning stands for all the groups left behind; the others are moved nevertheless.
    if (!isLoaded) LitWarnNotLoaded("BranchNotFullyLoadedMoveActors");
}

// Placement

CLitKCmdChangeAssy::Placement CLitKCmdChangeAssy::GetPlacement(const CLitKAssyGroup& group) {
    const CLitProperty* const neutral = group.GetNeutralProperty(GetLocationId());
    // The neutral place is cloned, but the key map is the one in use. It mustn't be written to
    // through a placement, which is why moved objects get a new map and undoing sets a clone.
    return {group.GetLocalLocation(), neutral ? LitClone(*neutral) : nullptr,
            GetLocationKeys(group), GetTimeFunction(group)};
}

void CLitKCmdChangeAssy::SetKeys(CLitKAssyGroup& group, const LitRef<CLitKeyMap>& keys) {
    CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer();
    LitRef<CLitTrack> track(group.GetTrack(GetLocationId()));
    // An empty track counts as none. With no keys before or after there is nothing to do, and no
    // track is made.
    const bool hadKeys = track && !track->IsEmpty(), hasKeys = keys && keys->GetCount() > 0;
    if (!keyframer || (!hadKeys && !hasKeys)) return;
    // Its former groups have moved what had none.
    const bool isOfAnimation = !hadKeys || track->IsOfAnimation();
    // A track that goes keeps its keys for the steps that hold it.
    if (!hadKeys || !hasKeys) track = LitMake<CLitTrack>(group.FindModifier(GetLocationId(), true));
    // Where keys existed and still do, the track stays and only its map is replaced. An object
    // that gains or loses its keys gets a new track.
    track->SetKeyMap(keys);
    if (isOfAnimation) track->SetOfAnimation();
    keyframer->AttachTracks({track});
    // Apply tells the observers about these once the whole tree is in order.
    m_changedTracks.push_back(track);
}

void CLitKCmdChangeAssy::SetPlacement(CLitKAssyGroup& group, const Placement& placement) {
    CLitPropertySet* const neutral = group.GetNeutralSet();
    // A placement without a neutral place takes the property away again, and the set too if this
    // leaves it empty. So undoing also removes what KeepInPlace has added.
    if (placement.m_neutral)
        group.SetNeutralValue(placement.m_neutral.get());
    else if (neutral && neutral->RemoveProperty(GetLocationId()) && neutral->GetCount() == 0)
        group.SetNeutralSet(nullptr);
    const LitRef<CLitPropEnum> function = GetTimeFunction(group);
    // The time function is touched only if both sides have one and they differ. It is then set as
    // the present and as the neutral value.
    if (function && placement.m_timeFunction &&
        !function->IsEqual(placement.m_timeFunction.get())) {
        group.SetTimeFunction(placement.m_timeFunction.get());
        group.SetNeutralValue(placement.m_timeFunction.get());
    }
    SetKeys(group, placement.m_keys);
    group.SetLocalLocation(placement.m_location);
}

CLitKCmdChangeAssy::Placement CLitKCmdChangeAssy::GetMovedPlacement(CLitKAssyGroup& group,
                                                                    const Placement& placement,
                                                                    Transfer& transfer) {
    // Some offer no place that could be edited.
    if (!placement.m_neutral) return {};
    // The location stays empty here, since it depends on the present time and not on the keys;
    // KeepInPlace fills it in.
    Placement moved{{},
                    CopyMoved(*placement.m_neutral, transfer.GetAtStart()),
                    LitMake<CLitKeyMap>(),
                    placement.m_timeFunction};
    const CLitKeyMap* const keys =
        placement.m_keys && placement.m_keys->GetCount() > 0 ? placement.m_keys.get() : nullptr;
    // The keys that the object is about to get repeat the motion of its former group, so they have
    // to run with that group's time function.
    if (!keys && transfer.GetFormerMover())
        moved.m_timeFunction = GetTimeFunction(*transfer.GetFormerMover());
    // Other keys than these may move it now.
    LitRef<CLitTrack> way;
    const auto getBetween = [&](std::int32_t time) {
        // Builds a track from the given keys on first use, to find places at times that have no
        // key. Without a key at 0 the neutral place is put there, so that there is a place to
        // start from. Without keys this isn't reached, because getPlace takes the neutral place
        // then.
        if (!way) {
            const CLitTrack* const track = group.GetTrack(GetLocationId());
            way = track ? LitClone(*track)
                        : LitMake<CLitTrack>(group.FindModifier(GetLocationId(), true));
            way->SetKeyMap(LitClone(*keys));
            if (!keys->HasKey(0)) way->GetKeyMap()->AddKeyValue(0, placement.m_neutral);
        }
        return way->GetValueAt(float(time));
    };
    const auto getPlace = [&](std::int32_t time) {
        LitRef<CLitProperty> place(keys ? keys->GetValueAt(time) : placement.m_neutral.get());
        if (!place) place = getBetween(time);
        // Each place is converted by where the groups are at that very time, so the object takes
        // the motion of its former groups into its own keys and has that of the new ones taken
        // out.
        return CopyMoved(*place, transfer.GetAt(time));
    };
    const std::set<std::int32_t> times = transfer.ListTimes(keys);
    for (const std::int32_t time : times)
        moved.m_keys->AddKeyValue(time, getPlace(time));
    // Between two times for which the conversion is the same, a straight way stays straight. Only
    // where it differs can the way bend and need more keys.
    for (auto time = times.begin(); time != times.end() && std::next(time) != times.end(); ++time)
        if (transfer.GetAt(*time) != transfer.GetAt(*std::next(time)))
            AddBends(*moved.m_keys, *time, *std::next(time), getPlace);
    return moved;
}

bool CLitKCmdChangeAssy::IsSamePlacement(const CLitKAssyGroup& group, const Placement& a,
                                         const Placement& b) {
    // The present location isn't compared, as it changes with the time. A time function that is
    // missing on one side counts as equal.
    return a.m_neutral && LitIsSamePlace(group, *a.m_neutral, b.m_neutral.get()) &&
           HaveSameKeys(group, a.m_keys.get(), b.m_keys.get()) &&
           (!a.m_timeFunction || !b.m_timeFunction ||
            a.m_timeFunction->IsEqual(b.m_timeFunction.get()));
}

LitRef<CLitProperty> CLitKCmdChangeAssy::GetMovedRecord(CLitKAssyGroup& group, const Origin& origin,
                                                        const Transfer& transfer,
                                                        std::size_t view) {
    // A place that the view has recorded is converted by where the view has the groups.
    const auto& [shown, matrix] = transfer.GetInViews()[view];
    for (const auto& [recorded, place] : origin.m_records)
        if (recorded == shown) return CopyMoved(*place, matrix);
    // A view that has moved only the groups has moved what lay in them along.
    const CLitProperty* const neutral = origin.m_placement.m_neutral.get();
    // Without a record of its own, the object gets one only if the view records it and has the
    // groups standing otherwise than at the start. Null means that the view needs no record.
    return neutral && matrix != transfer.GetAtStart() && shown->IsRecording(group, GetLocationId())
               ? CopyMoved(*neutral, matrix)
               : nullptr;
}

void CLitKCmdChangeAssy::SwapRecords() {
    for (auto& [view, group, value] : m_records) {
        // Afterwards the list holds what the views had before, so a second call brings that back.
        // Null stands for no record in both directions.
        const LitRef<CLitProperty> present = view->GetRecord(*group, GetLocationId());
        view->SetRecord(*group, GetLocationId(), value);
        value = present;
    }
}

bool CLitKCmdChangeAssy::HasRecord(CLitKAssyGroup& group, const Transfer& transfer,
                                   std::size_t view, const CLitProperty* place) {
    const LitRef<CLitProperty> record =
        transfer.GetInViews()[view].first->GetRecord(group, GetLocationId());
    return place && record ? LitIsSamePlace(group, *place, record.get()) : !place && !record;
}

CLitKCmdChangeAssy::Moved CLitKCmdChangeAssy::MakeMoved(CLitKAssyGroup& group) const {
    // Has to run before the nodes are moved, as it asks for the present parent.
    Moved moved{&group, group.GetParent(), ListFrameParents(group), {}};
    const auto origin = m_formerOrigins.find(&group);
    if (origin == m_formerOrigins.end()) return moved;
    CLitAssyGroup* const parent = origin->second.m_parent.get();
    // An earlier origin is of no use if its parent has gone, belongs to another tree or lies
    // inside the moved group itself.
    if (!parent || parent->GetAssyRoot() != group.GetAssyRoot() ||
        CLitAssyNode::IsInBranch(&group, parent))
        return moved;
    // An empty list isn't the same as none: it means that the object came from a parent with no
    // coordinates of its own, while none means that there is no origin to go back to.
    moved.m_originParents.emplace();
    if (CLitKAssyGroup* const above = parent->AsKGroup()) {
        moved.m_originParents = ListFrameParents(*above);
        moved.m_originParents->insert(moved.m_originParents->begin(), above);
    }
    return moved;
}

void CLitKCmdChangeAssy::KeepInPlace(const std::vector<Moved>& moved) {
    CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer();
    const std::int32_t id = GetLocationId();
    m_records.clear();
    m_origins.clear();
    // One may have stood in another: all places are found before any is changed.
    std::vector<std::pair<CLitKAssyGroup*, Placement>> placements;
    // Objects that are moved together mostly share their parents, so a transfer is worked out
    // again only when the groups on either side change.
    std::optional<Transfer> present, former, direct;
    const auto find = [this](std::optional<Transfer>& transfer, const auto& from, const auto& to) {
        if (!transfer || !transfer->IsBetween(from, to)) transfer.emplace(*m_pVornic, from, to);
    };
    for (const auto& [group, formerParent, formerParents, originParents] : moved) {
        const std::vector<CLitKAssyGroup*> parents = ListFrameParents(*group);
        find(present, formerParents, parents);
        if (!present->IsNeeded() && !group->GetTrack(id) && !originParents) continue;
        // Makes sure that there is a place at rest to convert. GetPlacement notes it just below,
        // and GetMovedPlacement returns nothing without it.
        if (!group->HasNeutralProperty(id)) group->AddNeutralProperty(id);
        Origin last{formerParent, GetPlacement(*group), {}, present->GetWay()};
        for (const auto& [view, matrix] : present->GetInViews())
            if (const LitRef<CLitProperty> record = view->GetRecord(*group, id))
                last.m_records.emplace_back(view, record);

        // This move replaces an earlier one if nothing has changed since.
        const Origin* origin = &last;
        // For an object taken from A to B and now to C, the place that the first move gave it in B
        // is worked out again. If it still stands there and the groups have moved in the same way,
        // the original placement in A is converted straight to C. So rounding and added keys don't
        // pile up, and going back to A gives the original values. If anything was edited in B, the
        // conversion starts from B.
        if (originParents) {
            const Origin& first = m_formerOrigins.at(group);
            find(former, *originParents, formerParents);
            if (former->HasWay(*first.m_way) &&
                IsSamePlacement(*group, last.m_placement,
                                GetMovedPlacement(*group, first.m_placement, *former))) {
                origin = &first;
                find(direct, *originParents, parents);
            }
        }
        const bool isReplaced = origin != &last;
        Placement placement =
            GetMovedPlacement(*group, origin->m_placement, isReplaced ? *direct : *present);
        // What is seen now always follows from the present location and the present matrix, even
        // when keys and neutral place are taken from the earlier origin.
        placement.m_location = last.m_placement.m_location;
        placement.m_location.ApplyMatrix(present->GetPresent());
        placements.emplace_back(group, placement);
        for (std::size_t view = 0; view < present->GetInViews().size(); ++view) {
            // The same question for each view: if its record is still the one that the earlier
            // move left, it is converted straight from the origin, otherwise from what the view
            // holds now. Only records that would change are noted.
            const LitRef<CLitProperty> left =
                isReplaced ? GetMovedRecord(*group, *origin, *former, view) : nullptr;
            const bool isLeft = isReplaced && HasRecord(*group, *present, view, left.get());
            const LitRef<CLitProperty> place =
                GetMovedRecord(*group, isLeft ? *origin : last, isLeft ? *direct : *present, view);
            if (!HasRecord(*group, *present, view, place.get()))
                m_records.push_back({present->GetInViews()[view].first, group, place});
        }
        // It stays where it is seen until the time moves.
        if (keyframer && (isReplaced || present->GetPresent() != present->GetAtStart()))
            keyframer->TouchObject(group);
        // The origin is kept for a later command to find. If it was carried over from an earlier
        // one, its way has to lead from there to the new parents, because the next move compares
        // with exactly that.
        Origin& kept = m_origins.insert_or_assign(group, *origin).first->second;
        if (isReplaced) kept.m_way = direct->GetWay();
    }
    for (const auto& [group, placement] : placements)
        SetPlacement(*group, placement);
    // Up to here the list holds the new records; this puts them into the views and leaves the
    // former ones in the list for undoing.
    SwapRecords();
}

// Applying

void CLitKCmdChangeAssy::TakeOverTracks(CLitAssyNode& node) {
    std::vector<CLitAssyNode*> nodes{&node};
    if (CLitAssyGroup* const group = node.AsGroup()) {
        nodes.clear();
        group->CollectNodes(nodes);
    }
    // Tracks in the moved branch that come from a scenario are detached from it. The pairs are
    // kept so that undoing can return each to its scenario.
    for (const CLitAssyNode* const below : nodes)
        for (const auto& [id, track] : below->GetTracks())
            if (CLitScenario* const scenario = track->GetOrigin()) {
                m_takenOver.emplace_back(track, scenario);
                track->SetOrigin(nullptr);
            }
}

bool CLitKCmdChangeAssy::Apply() {
    if (!m_pVornic) return false;
    std::vector<Moved> moved;
    std::vector<std::pair<CLitKAssyGroup*, double>> frameScales;
    bool isSpecial = true, hasChildren = false;
    m_resting.Restore();
    for (const Move& move : GetMoves()) {
        CLitAssyNode& node = *move.m_node;
        // Nodes that are already below their target are passed over and have no part in what
        // follows.
        if (node.GetParent() == move.m_target.m_parent) continue;
        if (!m_bSwapped) TakeOverTracks(node);
        hasChildren |= node.HasChildren();
        CLitKAssyGroup* const group = node.AsKGroup();
        if (!m_bSwapped && group) m_resting.KeepMoved(*group, *move.m_target.m_parent);
        isSpecial &= group && IsBound(*group);
        if (group) moved.push_back(MakeMoved(*group));
        // The scale of the old parent has to be read now; after the move the node would give that
        // of the new one.
        if (group && node.GetParent() && move.m_target.m_parent)
            frameScales.emplace_back(group, LitGetFrameScale(*node.GetParent()));
    }
    // Set up while the tree is still the old one and updated when the nodes have moved, so it
    // encloses MoveNodes.
    LitTreeReferences references(*m_pVornic);
    const Change change = MoveNodes();
    references.Update();
    for (const auto& [group, scale] : frameScales)
        if (group->GetParent()) LitKeepAnimationSpeed(*group, scale);

    // When swapped, nothing is worked out again: the placements noted by Capture are put back and
    // the records exchanged. Otherwise the places are converted, unless the objects are to keep
    // their local ones.
    if (m_bSwapped) {
        for (const Moved& node : moved) {
            const auto before = m_before.find(node.m_pGroup);
            if (before == m_before.end()) continue;
            Placement placement = before->second;
            // Other commands change the keys of the track, and undo that elsewhere.
            if (placement.m_keys) placement.m_keys = LitClone(*placement.m_keys);
            SetPlacement(*node.m_pGroup, placement);
        }
        SwapRecords();
    } else if (!m_bKeepLocalPlacement) {
        KeepInPlace(moved);
    }
    for (const Moved& node : moved)
        node.m_pGroup->SetDirty(LIT_NODE_ALL);

    CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer();
    std::vector<CLitTrack*> returned;
    if (m_bSwapped)
        for (const auto& [track, scenario] : std::exchange(m_takenOver, {})) {
            track->SetOrigin(scenario);
            returned.push_back(track.get());
        }
    // This list keeps the changed tracks alive until the observers have been called, since those
    // get plain pointers. The member is emptied for the next run.
    const std::vector<LitRef<CLitTrack>> changed = std::exchange(m_changedTracks, {});
    for (const LitRef<CLitTrack>& track : changed)
        returned.push_back(track.get());
    if (!returned.empty() && keyframer)
        keyframer->Send(&CLitIObsKeyframer::OnTracksChanged, this, returned);
    if (hasChildren) MarkScenarios(*m_pVornic);
    // Reported only if the tree gives a root and at least one moved node isn't a bound special
    // actor.
    if (change.m_pRoot && !isSpecial)
        change.m_pRoot->Send(&CLitIObsAssy::OnAssyChanged, this, change.m_groups);
    if (CLitScenarioManager* const scenarios = m_pVornic->GetScenarioManager();
        scenarios && !m_bSwapped)
        scenarios->LeaveToScenarios(m_takenOver);
    if (m_pVornic->GetViewportManager()) ReorderCuttingPlanes(*m_pVornic->GetViewportManager());
    if (m_bRefreshTime && keyframer && m_pVornic->IsAnimationMode()) keyframer->ReapplyTime();
    return true;
}

void CLitKCmdChangeAssy::Capture() {
    CLitCmdChangeAssy::Capture();
    m_before.clear();
    m_formerOrigins.clear();
    if (m_bKeepLocalPlacement) return;
    // The moved node gets other keys: these stay as they are.
    for (const Move& move : GetMoves())
        if (const CLitKAssyGroup* const group = move.m_node->AsKGroup())
            m_before.emplace(group, GetPlacement(*group));
    const CLitCommandManager* const history = m_pVornic ? m_pVornic->GetCommandManager() : nullptr;
    // Goes from the latest command back to the oldest. As insert doesn't replace an entry, the
    // latest origin found for a node is the one that counts.
    for (std::size_t done = history ? history->GetDoneCount() : 0; done > 0; --done) {
        const auto* const earlier =
            dynamic_cast<const CLitKCmdChangeAssy*>(history->GetHistory()[done - 1].get());
        if (!earlier || earlier == this) continue;
        for (const auto& [node, placement] : m_before)
            if (const auto origin = earlier->m_origins.find(node);
                origin != earlier->m_origins.end())
                m_formerOrigins.insert(*origin);
    }
}
