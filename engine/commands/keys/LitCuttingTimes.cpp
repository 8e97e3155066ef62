/*
 * Reads from the track of a cutting plane's switch at which frames the plane cuts, and works out
 * the key edits with which planes follow one another in time. LitCuttingTimes takes a snapshot
 * when it is made: End and Return only fill the command that they are given, and their edits don't
 * show in the snapshot. When planes are deleted, LitReturnReplacedPlanes goes through them by
 * their first frame, and brings back those that they had replaced, in the keys, in the views and
 * in what is displayed now.
 */
#include "engine/commands/keys/LitCuttingTimes.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitCmdKeepValues.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/commands/views/LitCmdChangeActorView.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/renderer/LitIClipPlane.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"

#include <algorithm>

namespace {

std::int32_t GetSwitchId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"CuttingPlane.Enable");
    return s_nId;
}

// A missing value counts as on, and so does one that isn't a bool: a plane cuts unless something
// says otherwise.
bool IsOn(const CLitProperty* value) {
    const auto* const on = dynamic_cast<const CLitProp<bool>*>(value);
    return !on || on->GetValue();
}

LitRef<CLitProperty> MakeSwitch(bool on) {
    const auto value = LitMake<CLitProp<bool>>(GetSwitchId());
    value->SetValue(on);
    return value;
}

void SetKey(CLitActor& plane, std::int32_t time, bool on, CLitCmdMoveKeys& keys) {
    const auto values = LitMake<CLitPropertyMap>();
    values->SetProperty(&plane, MakeSwitch(on));
    keys.SetKeys(time, *values);
}

void RemoveKey(CLitActor& plane, std::int32_t time, CLitCmdMoveKeys& keys) {
    // Never applied, so it needs no keyframer: it only carries the track and the frame to
    // RemoveKeysOf. The value false has no effect.
    const auto key = LitMake<CLitCmdMoveKeys>(nullptr);
    SetKey(plane, time, false, *key);
    keys.RemoveKeysOf(*key);
}

std::vector<LitIClipPlane::Replaced> GetReplaced(const CLitActor& plane) {
    return dynamic_cast<const LitIClipPlane&>(plane).GetReplaced();
}

bool HasReplaced(const CLitActor& plane, const CLitActor& former) {
    // Follows the chain: if C has replaced B and B has replaced A, C counts as a successor of A,
    // provided that both links are at rest.
    return std::ranges::any_of(GetReplaced(plane), [&former](const auto& replaced) {
        return replaced.m_bAtRest &&
               (replaced.m_pPlane == &former || HasReplaced(*replaced.m_pPlane, former));
    });
}

/// From that frame on, the first one at which another plane cuts that has taken the place of this
/// one.
std::optional<std::int32_t> FindNext(const CLitVornic& core, const CLitActor& plane,
                                     std::int32_t time) {
    std::optional<std::int32_t> next;
    for (CLitActor* const other :
         core.GetSceneManager()->GetActors(LitActorCategory::LIT_SPECIAL)) {
        if (!other->IsCuttingPlane() || !other->GetAssyRoot() ||
            other->GetVisibilityState() != LIT_LIVING || !HasReplaced(*other, plane))
            continue;
        const LitCuttingTimes times(*other);
        const auto start = times.CutsAt(time) ? time : times.FindBeginning(time);
        if (start) next = std::min(*start, next.value_or(*start));
    }
    return next;
}

bool CutsIn(const CLitView& view, CLitActor& plane) {
    return IsOn(view.GetRecord(plane, GetSwitchId()).get());
}

} // namespace

LitCuttingTimes::LitCuttingTimes(CLitActor& plane) : m_plane(plane) {
    CLitTrack* const track = plane.GetTrack(GetSwitchId());
    // An empty track counts as none: filling a CLitCmdMoveKeys may have attached one before there
    // is any key.
    if (!track || track->IsEmpty()) {
        m_cuts[0] = IsOn(plane.GetNeutralProperty(GetSwitchId()));
        return;
    }
    // The entry at 0 must exist, since CutsAt steps back from upper_bound and IsSwitched compares
    // with the first entry. A key at frame 0 replaces it below.
    m_cuts[0] = IsOn(track->GetValueAt(0).get());
    for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
        m_cuts[time] = IsOn(key->GetValue());
}

bool LitCuttingTimes::CutsAt(std::int32_t time) const {
    // The last entry at or before the frame decides. With {0: off, 10: on, 30: off}, frame 29
    // finds 30 as the upper bound and steps back to 10, so it cuts.
    return std::prev(m_cuts.upper_bound(std::max(time, 0)))->second;
}

bool LitCuttingTimes::CutsBefore(std::int32_t time) const {
    return std::any_of(m_cuts.begin(), m_cuts.lower_bound(time),
                       [](const auto& entry) { return entry.second; });
}

bool LitCuttingTimes::IsSwitched() const {
    return std::ranges::any_of(
        m_cuts, [this](const auto& entry) { return entry.second != m_cuts.begin()->second; });
}

bool LitCuttingTimes::NeedsRoom() const {
    const CLitVornic* const core = m_plane.GetVornic();
    if (!core || !core->GetKeyframer() || !IsSwitched()) return true;
    if (!core->GetCurrentView()) return CutsAt(std::int32_t(core->GetKeyframer()->GetTime()));
    // A view that is about to be shown has values of its own for the planes that come with it.
    return !core->IsChangingView() && dynamic_cast<const LitIClipPlane&>(m_plane).IsClipping();
}

std::int32_t LitCuttingTimes::GetStart() const {
    // FindBeginning looks only at later frames, so a plane that cuts from 0 on has to be
    // recognized first.
    return CutsAt(0) ? 0 : FindBeginning(0).value_or(0);
}

std::optional<std::int32_t> LitCuttingTimes::FindBeginning(std::int32_t time) const {
    bool cuts = CutsAt(time);
    for (auto next = m_cuts.upper_bound(time); next != m_cuts.end(); ++next) {
        // Only a change from off to on counts. With {0: on, 20: on, 30: off, 50: on}, the search
        // from 0 passes over 20 and returns 50.
        if (next->second && !cuts) return next->first;
        cuts = next->second;
    }
    return {};
}

void LitCuttingTimes::End(std::int32_t time, CLitCmdMoveKeys& keys,
                          std::optional<std::int32_t> end) const {
    // Drops the keys that would switch it on again, up to the first that switches it off. With {0:
    // on, 20: on, 40: off, 60: on}, ending at 10 drops 20 and leaves 60 for a new beginning.
    for (auto next = m_cuts.upper_bound(time); next != m_cuts.end() && next->second; ++next)
        RemoveKey(m_plane, next->first, keys);
    // One that begins at that very frame has a key right before, which tells so when it goes on.
    if (time > 0 && CutsAt(time) && !CutsAt(time - 1)) SetKey(m_plane, time - 1, false, keys);
    SetKey(m_plane, time, false, keys);
    // Judged by the snapshot, thus as it was before these edits. If the key at that frame was
    // dropped above, it is there in the end all the same, as CLitCmdMoveKeys::Apply removes before
    // it sets.
    if (end && CutsAt(*end)) SetKey(m_plane, *end, true, keys);
}

bool LitCuttingTimes::HasEndedAt(std::int32_t time) const {
    // A key must lie at that very frame: with {0: on, 20: off} this is true at 20 but not at 21.
    return m_cuts.contains(time) && !CutsAt(time) && CutsBefore(time);
}

bool LitCuttingTimes::GoesOnAt(std::int32_t time) const {
    if (!HasEndedAt(time)) return CutsAt(time);
    // It may have ended once more before, for one that may be deleted later.
    return CutsAt(time - 1) || m_cuts.contains(time - 1);
}

void LitCuttingTimes::Return(std::int32_t time, std::optional<std::int32_t> next,
                             CLitCmdMoveKeys& keys) const {
    // With {0: on, 20: off}, Return(20, 50) drops the key at 20, so that the plane goes on, and
    // sets an off key at 50. If it didn't cut at 19 but goes on at 20, dropping the key wouldn't
    // switch it on, and an on key takes its place.
    if (HasEndedAt(time)) {
        if (GoesOnAt(time) && !CutsAt(time - 1))
            SetKey(m_plane, time, true, keys);
        else
            RemoveKey(m_plane, time, keys);
    }
    if (next && !m_cuts.contains(*next)) SetKey(m_plane, *next, false, keys);
}

std::vector<CLitActor*> LitGetPlanesInRoom(const CLitViewportManager& viewports) {
    std::vector<CLitActor*> planes;
    for (const auto& plane : viewports.GetCuttingPlanes())
        if (LitCuttingTimes(*plane).NeedsRoom()) planes.push_back(plane.get());
    return planes;
}

/// The plane was deleted, and had begun at that frame.
static void ReturnReplaced(const CLitVornic& core, CLitActor& plane, std::int32_t start) {
    CLitViewportManager& viewports = *core.GetViewportManager();
    const auto keys = LitMake<CLitCmdMoveKeys>(core.GetKeyframer());
    const auto inViews = LitMake<CLitCmdChangeActorView>(&viewports);
    const auto switches = LitMake<CLitCmdKeepValues>(core.GetPropertyManager());
    const auto now = LitMake<CLitCmdChangeVisibility>(&viewports);
    now->m_bLasting = false;
    for (const auto& [former, atRest] : GetReplaced(plane)) {
        const LitCuttingTimes times(*former);
        // Otherwise it was hidden for the plane.
        const bool hasEnded = times.HasEndedAt(start);
        for (std::int32_t type = CLitView::LIT_VIEW; type <= CLitView::LIT_CAD_PMI_VIEW; ++type)
            for (const LitRef<CLitView>& view : viewports.GetViews(type)) {
                if (!view->StateContains(LIT_MODE_SHOWN, &plane)) continue;
                const bool cuts = CutsIn(*view, plane);
                if (view->StateContains(LIT_MODE_SHOWN, former)) {
                    // The former plane is switched on only where the deleted one cut in its place,
                    // and only if it had cut earlier and would have gone on at that frame.
                    if (cuts && !CutsIn(*view, *former) && times.CutsBefore(start) &&
                        times.GoesOnAt(start))
                        switches->SetInView(*view, *former, MakeSwitch(true));
                } else if (!hasEnded) {
                    inViews->SetShown(*former, *view, true);
                    // The view had no cut from the deleted plane, so the one that comes back
                    // mustn't bring one either.
                    if (!cuts) switches->SetInView(*view, *former, MakeSwitch(false));
                }
            }

        // One that has ended resumes where the deleted plane began; one that was hidden comes back
        // for all its own time, from its first frame on.
        const std::int32_t from = hasEnded ? start : times.GetStart();
        const std::optional<std::int32_t> next = FindNext(core, *former, from);
        // If another successor cuts at that frame already, there is no time left for the former
        // plane to return to.
        const bool returns = atRest && plane.GetVisibilityState() == LIT_LIVING && next != from;
        if (returns && (hasEnded || former->GetVisibilityState() != LIT_LIVING))
            times.Return(from, next, *keys);
        if (hasEnded) continue;
        if (returns) inViews->SetShownAtRest(*former, true);
        if (plane.IsVisible() && (core.GetCurrentView() || returns))
            now->SetActorVisibility(former, LIT_MODE_SHOWN);
    }
    CLitCommandManager& commands = *core.GetCommandManager();
    // Pushed only now, so that all the replaced planes have been judged before any of these
    // commands runs. Empty ones are left out.
    if (!keys->IsEmpty()) commands.PushCommand(keys);
    if (!inViews->IsEmpty()) commands.PushCommand(inViews);
    if (!switches->IsEmpty()) commands.PushCommand(switches);
    if (!now->IsEmpty()) commands.PushCommand(now);
}

void LitReturnReplacedPlanes(const CLitVornic& core, const std::vector<CLitActor*>& deleted) {
    const CLitCommandManager* const commands = core.GetCommandManager();
    // The commands pushed in the first run are undone and redone with the deletion; pushed again
    // then, they would be doubled.
    if (!commands || !commands->IsExecuting() || commands->IsUndoing() || commands->IsRedoing())
        return;
    // In the order in which they have followed one another.
    std::multimap<std::int32_t, CLitActor*> planes;
    // A multimap, since several planes may begin at the same frame. The loop finishes taking all
    // of them from the viewport manager before the first one is dealt with.
    for (CLitActor* const actor : deleted) {
        if (!actor->IsCuttingPlane()) continue;
        planes.insert({LitCuttingTimes(*actor).GetStart(), actor});
        // It takes no room from those that come back.
        core.GetViewportManager()->RemoveCuttingPlane(actor);
    }
    for (const auto& [start, plane] : planes)
        ReturnReplaced(core, *plane, start);
}
