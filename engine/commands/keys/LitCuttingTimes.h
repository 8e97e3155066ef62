#pragma once

#include "Fennix/object/LitRef.h"

#include <cstdint>
#include <map>
#include <optional>
#include <utility>
#include <vector>

class CLitActor;
class CLitCmdMoveKeys;
class CLitModifiable;
class CLitTrack;
class CLitViewportManager;
class CLitVornic;

/// When a cutting plane cuts in the animation.
class LitCuttingTimes {
public:
    explicit LitCuttingTimes(CLitActor& plane);
    /// With the track of a plane that has been deleted; null for none.
    LitCuttingTimes(CLitActor& plane, CLitTrack* track);

    bool CutsAt(std::int32_t time) const;
    bool CutsBefore(std::int32_t time) const;
    /// At some times it cuts, at others it doesn't.
    bool IsSwitched() const;
    /// At the present time it needs one of the clip planes that MOST_CUTTING_PLANES counts. One
    /// that isn't switched always does, so that people can tick it.
    bool NeedsRoom() const;
    /// The first frame after that time at which it cuts, but not right before.
    std::optional<std::int32_t> FindBeginning(std::int32_t time) const;

    /// From that frame on it doesn't cut, until it begins anew.
    void End(std::int32_t time, CLitCmdMoveKeys& keys) const;
    /// It has ended where the other one begins: it cuts in the place of that one, too.
    void TakeOver(const LitCuttingTimes& other, CLitCmdMoveKeys& keys) const;

private:
    CLitActor& m_plane;
    /// By the frames from which on it is so.
    std::map<std::int32_t, bool> m_cuts;
};

/// Those displayed that need room now.
std::vector<CLitActor*> LitGetPlanesInRoom(const CLitViewportManager& viewports);

/// Where a deleted cutting plane has begun, those go on that have ended there for it or for those
/// that it had replaced. As a step to undo with the deletion; the tracks are those of all that was
/// deleted.
void LitReturnCuttingTimes(
    const CLitVornic& core,
    const std::vector<std::pair<LitRef<CLitModifiable>, LitRef<CLitTrack>>>& deleted);
