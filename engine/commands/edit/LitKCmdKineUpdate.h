#pragma once

#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitKCmdChangePropertyMap.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/scene/group/LitKAssyGroup.h"

#include <utility>
#include <vector>

/// How a joint has come to its place at a frame, in one drag or in several. Turns are in radians
/// and go on beyond a full one.
struct LitJointWay {
    /// Null when nothing has turned.
    LitRef<CLitKAssyGroup> m_group;
    std::int32_t m_nTime = 0;
    double m_fTurn = 0;
    /// Where everything was at a turn, from 0 on.
    std::vector<std::pair<double, LitRef<CLitPropertyMap>>> m_places;
    /// Those on the way; may be null.
    LitRef<CLitCmdMoveKeys> m_keys;
    /// Copies of the tracks of all that was placed, as the drag has left them.
    std::vector<LitRef<CLitTrack>> m_tracks;
};

/// Places the groups of a mechanism where a drag has brought them.
class CLitKCmdKineUpdate : public CLitKCmdChangePropertyMap {
public:
    explicit CLitKCmdKineUpdate(CLitVornic* core);

    std::size_t GetObjectSize() const override { return sizeof(CLitKCmdKineUpdate); }

    /// The next drag starts from the new places, also after an undo.
    bool Apply() override;

    /// For the next drag, which may go on with it.
    LitJointWay m_way;

private:
    CLitVornic* m_pVornic; // not owned
};
