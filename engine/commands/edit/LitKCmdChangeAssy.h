#pragma once

#include "engine/commands/edit/LitCmdChangeAssy.h"
#include "engine/commands/views/LitRestingVisibility.h"
#include "engine/geometry/math/LitLocation.h"

class CLitKAssyGroup;
class CLitKeyMap;
class CLitProperty;
class CLitPropEnum;
class CLitScenario;
class CLitSelection;
class CLitView;
class CLitVornic;

/// Moves nodes of a document's assembly to other groups. They stay where they are in space, all
/// along their animation and in every view.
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
    void Capture() override;

    /// They keep their place relative to the group instead.
    bool m_bKeepLocalPlacement = false;
    /// The animation is shown anew where it is.
    bool m_bRefreshTime = true;

private:
    class Transfer;
    struct Moved {
        CLitKAssyGroup* m_pGroup;
        /// Those in whose coordinates it stood, from the inside out.
        std::vector<CLitKAssyGroup*> m_formerParents;
    };
    /// The other place of a node in a view: the one to come, or to come back.
    struct Record {
        LitRef<CLitView> m_view;
        CLitKAssyGroup* m_pGroup; // a move holds it
        /// Null for none.
        LitRef<CLitProperty> m_value;
    };
    /// Where a node stands in its group.
    struct Placement {
        CLitLocation m_location;
        LitRef<CLitProperty> m_neutral;
        LitRef<CLitKeyMap> m_keys;
        /// Null stays as it is.
        LitRef<CLitPropEnum> m_timeFunction;
    };

    static Placement GetPlacement(const CLitKAssyGroup& group);
    void SetPlacement(CLitKAssyGroup& group, const Placement& placement);
    /// Of the place; null for none.
    void SetKeys(CLitKAssyGroup& group, const LitRef<CLitKeyMap>& keys);
    static Placement GetMovedPlacement(CLitKAssyGroup& group, Transfer& transfer);
    /// Notes the places in views that change.
    void MoveRecords(CLitKAssyGroup& group, const Transfer& transfer);
    void SwapRecords();
    void KeepInPlace(const std::vector<Moved>& moved);
    /// Scenarios below the document's may not find a branch in its new place: what they animate in
    /// it becomes the document's own until that is known.
    void TakeOverTracks(CLitAssyNode& node);

    CLitVornic* m_pVornic; // not owned
    std::unordered_map<const CLitAssyNode*, Placement> m_before;
    std::vector<Record> m_records;
    /// By the present step
    std::vector<LitRef<CLitTrack>> m_changedTracks;
    // With their scenarios, which are only compared.
    std::vector<std::pair<LitRef<CLitTrack>, CLitScenario*>> m_takenOver;
    LitRestingVisibility m_resting;
};
