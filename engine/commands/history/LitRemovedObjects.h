#pragma once

#include "Fennix/object/LitRef.h"

#include <cstdint>
#include <set>
#include <utility>
#include <vector>

class CLitActor;
class CLitKAssyGroup;
class CLitModifiable;
class CLitObject;
class CLitSelection;
class CLitTrack;
class CLitVornic;

/// What a document forgets of objects that leave it, for commands that bring them back: their
/// animation, that they were selected, that they had ceased to blink, and that cutting planes were
/// limited to them.
class LitRemovedObjects {
public:
    LitRemovedObjects();
    ~LitRemovedObjects();

    /// Tells the scene manager's observers that the groups have left the tree, among them the
    /// actors.
    void Remove(CLitVornic& core, const std::vector<CLitActor*>& actors,
                const std::set<CLitKAssyGroup*>& groups);
    void Return(CLitVornic& core, CLitObject* sender);

private:
    void LeaveCuttingPlanes(CLitVornic& core, const std::vector<CLitActor*>& actors);
    void ShortenAnimation(CLitVornic& core, std::int32_t formerEnd);

    std::vector<std::pair<LitRef<CLitModifiable>, LitRef<CLitTrack>>> m_tracks;
    // Where the animation was, and where it went since it ended earlier without them.
    std::pair<float, float> m_times;
    LitRef<CLitSelection> m_selected;
    std::vector<LitRef<CLitActor>> m_stilled;
    // Planes, each with an actor that it was limited to.
    std::vector<std::pair<LitRef<CLitActor>, LitRef<CLitActor>>> m_cut;
};
