#include "engine/commands/keys/LitCuttingTimes.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/document/core/LitVornic.h"
#include "engine/render/renderer/LitIClipPlane.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"

#include <algorithm>
#include <set>

namespace {

std::int32_t GetSwitchId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"CuttingPlane.Enable");
    return s_nId;
}

bool IsOn(const CLitProperty* value) {
    const auto* const on = dynamic_cast<const CLitProp<bool>*>(value);
    return !on || on->GetValue();
}

LitRef<CLitPropertyMap> MakeOff(CLitActor& plane) {
    const auto off = LitMake<CLitProp<bool>>(u"CuttingPlane.Enable");
    off->SetValue(false);
    const auto values = LitMake<CLitPropertyMap>();
    values->SetProperty(&plane, off);
    return values;
}

void RemoveKey(CLitActor& plane, std::int32_t time, CLitCmdMoveKeys& keys) {
    const auto key = LitMake<CLitCmdMoveKeys>(nullptr);
    key->SetKeys(time, *MakeOff(plane));
    keys.RemoveKeysOf(*key);
}

/// Each only once.
std::vector<CLitActor*> FindReplaced(const std::vector<CLitActor*>& planes,
                                     std::set<CLitActor*>& met) {
    std::vector<CLitActor*> found;
    for (const CLitActor* const plane : planes)
        for (const auto& replaced : dynamic_cast<const LitIClipPlane&>(*plane).GetReplaced())
            if (met.insert(replaced.m_pPlane).second) found.push_back(replaced.m_pPlane);
    return found;
}

} // namespace

LitCuttingTimes::LitCuttingTimes(CLitActor& plane)
    : LitCuttingTimes(plane, plane.GetTrack(GetSwitchId())) {}

LitCuttingTimes::LitCuttingTimes(CLitActor& plane, CLitTrack* track) : m_plane(plane) {
    if (!track || track->IsEmpty()) {
        m_cuts[0] = IsOn(plane.GetNeutralProperty(GetSwitchId()));
        return;
    }
    m_cuts[0] = IsOn(track->GetValueAt(0).get());
    for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
        m_cuts[time] = IsOn(key->GetValue());
}

bool LitCuttingTimes::CutsAt(std::int32_t time) const {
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

std::optional<std::int32_t> LitCuttingTimes::FindBeginning(std::int32_t time) const {
    bool cuts = CutsAt(time);
    for (auto next = m_cuts.upper_bound(time); next != m_cuts.end(); ++next) {
        if (next->second && !cuts) return next->first;
        cuts = next->second;
    }
    return {};
}

void LitCuttingTimes::End(std::int32_t time, CLitCmdMoveKeys& keys) const {
    for (auto next = m_cuts.upper_bound(time); next != m_cuts.end() && next->second; ++next)
        RemoveKey(m_plane, next->first, keys);
    keys.SetKeys(time, *MakeOff(m_plane));
}

void LitCuttingTimes::TakeOver(const LitCuttingTimes& other, CLitCmdMoveKeys& keys) const {
    const std::optional<std::int32_t> start = other.FindBeginning(0);
    // It may have ended once more before, for one that may be deleted later.
    if (!start || !m_cuts.contains(*start) || CutsAt(*start)) return;
    RemoveKey(m_plane, *start, keys);
    const auto end = std::find_if(other.m_cuts.upper_bound(*start), other.m_cuts.end(),
                                  [](const auto& entry) { return !entry.second; });
    if (end != other.m_cuts.end() && !m_cuts.contains(end->first))
        keys.SetKeys(end->first, *MakeOff(m_plane));
}

std::vector<CLitActor*> LitGetPlanesInRoom(const CLitViewportManager& viewports) {
    std::vector<CLitActor*> planes;
    for (const auto& plane : viewports.GetCuttingPlanes())
        if (LitCuttingTimes(*plane).NeedsRoom()) planes.push_back(plane.get());
    return planes;
}

void LitReturnCuttingTimes(
    const CLitVornic& core,
    const std::vector<std::pair<LitRef<CLitModifiable>, LitRef<CLitTrack>>>& deleted) {
    CLitCommandManager* const commands = core.GetCommandManager();
    if (!commands || !commands->IsExecuting() || commands->IsUndoing() || commands->IsRedoing())
        return;
    // In the order in which they have followed one another.
    std::multimap<std::int32_t, std::pair<CLitActor*, LitCuttingTimes>> planes;
    for (const auto& [object, track] : deleted) {
        auto* const actor = dynamic_cast<CLitActor*>(object.get());
        if (!actor || !dynamic_cast<const LitIClipPlane*>(actor) ||
            track->GetPropertyId() != GetSwitchId() || actor->GetVisibilityState() != LIT_LIVING)
            continue;
        const LitCuttingTimes times(*actor, track.get());
        if (const auto start = times.FindBeginning(0)) planes.insert({*start, {actor, times}});
    }
    for (const auto& [start, entry] : planes) {
        const auto begins = [start](CLitActor* plane) {
            return plane->GetAssyRoot() && plane->GetVisibilityState() == LIT_LIVING &&
                   LitCuttingTimes(*plane).FindBeginning(start - 1) == start;
        };
        const auto keys = LitMake<CLitCmdMoveKeys>(core.GetKeyframer());
        std::set<CLitActor*> met;
        // Those that it has replaced go on; where none of them does, those before them.
        for (std::vector<CLitActor*> former = FindReplaced({entry.first}, met); !former.empty();
             former = FindReplaced(former, met)) {
            for (CLitActor* const plane : former)
                if (plane->GetAssyRoot()) LitCuttingTimes(*plane).TakeOver(entry.second, *keys);
            if (!keys->IsEmpty() || std::ranges::any_of(former, begins)) break;
        }
        if (!keys->IsEmpty()) commands->PushCommand(keys);
    }
}
