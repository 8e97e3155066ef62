#pragma once

#include "engine/commands/edit/LitCmdChangeAssy.h"
#include "engine/commands/history/LitRemovedObjects.h"
#include "engine/geometry/math/LitLocation.h"

class CLitKAssyGroup;
class CLitKeyMap;
class CLitProperty;
class CLitSelection;
class CLitVornic;

/// Moves nodes of a document's assembly to other groups. They stay where they are in space, at rest
/// and all along their animation.
class CLitKCmdChangeAssy : public CLitCmdChangeAssy {
public:
    explicit CLitKCmdChangeAssy(CLitVornic* core);
    ~CLitKCmdChangeAssy() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitKCmdChangeAssy); }
    std::size_t GetMemoryUsage() const override;

    /// Those of the selection that may move, in the order in which they stand. Warns the user when
    /// some can't since they aren't loaded.
    void MoveActors(const CLitSelection& selection, CLitAssyGroup* parent);

    bool Apply() override;
    bool Swap() override;
    void Capture() override;

    /// They keep their place relative to the group instead.
    bool m_bKeepLocalPlacement = false;
    /// The animation is shown anew where it is.
    bool m_bRefreshTime = true;

private:
    /// Where a node stands in its group.
    struct Placement {
        CLitLocation m_location;
        LitRef<CLitProperty> m_neutral;
        LitRef<CLitKeyMap> m_keys;
    };

    static Placement GetPlacement(const CLitKAssyGroup& group);
    static void SetPlacement(CLitKAssyGroup& group, const Placement& placement);
    static void MovePlacement(CLitKAssyGroup& group, const sglMatrixf& matrix);
    /// The animation that scenarios below the document's gave to a branch ends with its old place.
    bool DropSourcedTracks(CLitAssyNode& node);
    void Notify(const Change& change, bool isSpecial);

    CLitVornic* m_pVornic; // not owned
    std::unordered_map<const CLitAssyNode*, Placement> m_before;
    LitRemovedObjects m_forgotten;
    std::vector<LitRef<CLitTrack>> m_dropped;
    // The scenarios, before the change.
    bool m_bNeededReload = false;
    bool m_bSwapped = false;
};
