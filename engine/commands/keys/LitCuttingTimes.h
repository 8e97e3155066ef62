#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

class CLitActor;
class CLitCmdMoveKeys;
class CLitViewportManager;
class CLitVornic;

/// When a cutting plane cuts in the animation.
class LitCuttingTimes {
public:
    explicit LitCuttingTimes(CLitActor& plane);

    bool CutsAt(std::int32_t time) const;
    bool CutsBefore(std::int32_t time) const;
    /// At some times it cuts, at others it doesn't.
    bool IsSwitched() const;
    /// At the present time it needs one of the clip planes that MOST_CUTTING_PLANES counts. One
    /// that isn't switched always does, so that people can tick it.
    bool NeedsRoom() const;
    /// The first frame at which it cuts; 0 if it never does.
    std::int32_t GetStart() const;
    /// The first frame after that time at which it cuts, but not right before.
    std::optional<std::int32_t> FindBeginning(std::int32_t time) const;

    /// From that frame on it doesn't cut, until it begins anew or another frame is reached at which
    /// it cuts.
    void End(std::int32_t time, CLitCmdMoveKeys& keys, std::optional<std::int32_t> end = {}) const;
    /// It has cut before, and no longer does from that very frame on.
    bool HasEndedAt(std::int32_t time) const;
    /// It cuts at that frame, or would if it hadn't ended there for another one.
    bool GoesOnAt(std::int32_t time) const;
    /// As if it hadn't ended there, up to where the next one begins.
    void Return(std::int32_t time, std::optional<std::int32_t> next, CLitCmdMoveKeys& keys) const;

private:
    CLitActor& m_plane;
    /// By the frames from which on it is so.
    std::map<std::int32_t, bool> m_cuts;
};

/// Those displayed that need room now.
std::vector<CLitActor*> LitGetPlanesInRoom(const CLitViewportManager& viewports);

/// Wherever deleted cutting planes were seen, those that they had replaced are seen again: in
/// views, and in the animation until one begins that has taken their place since. They have left
/// the tree, but nobody has heard of it yet. As a step to undo with the deletion.
void LitReturnReplacedPlanes(const CLitVornic& core, const std::vector<CLitActor*>& deleted);
