#pragma once

#include "engine/commands/edit/LitCmdChangeAssy.h"
#include "engine/commands/views/LitRestingVisibility.h"
#include "engine/geometry/math/LitLocation.h"

#include <map>
#include <memory>
#include <optional>

class CLitKAssyGroup;
class CLitKeyMap;
class CLitProperty;
class CLitPropEnum;
class CLitScenario;
class CLitSelection;
class CLitView;
class CLitVornic;

/// Moves nodes of a document's assembly to other groups. They stay where they are in space, all
/// along their animation and in every view. A node that was moved before and hasn't changed since
/// goes to the new group as if it came from where it was first: a wrong move leaves nothing behind.
class CLitKCmdChangeAssy : public CLitCmdChangeAssy {
public:
    explicit CLitKCmdChangeAssy(CLitVornic* core);
    ~CLitKCmdChangeAssy() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitKCmdChangeAssy); }
    std::size_t GetMemoryUsage() const override;

    /// Annotations, axes and views that came with CAD data stand in the tree, too, but hold
    /// nothing.
    static bool CanHoldParts(CLitAssyGroup& group);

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
        LitRef<CLitAssyGroup> m_formerParent;
        /// Those in whose coordinates it stood, from the inside out.
        std::vector<CLitKAssyGroup*> m_formerParents;
        /// The same for its former origin; none without one in the tree.
        std::optional<std::vector<CLitKAssyGroup*>> m_originParents;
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
    /// Places of a group in another one's coordinates, by time
    using Way = std::map<std::int32_t, sglMatrixf>;
    /// Where a node stood before it was moved.
    struct Origin {
        LitRef<CLitAssyGroup> m_parent;
        Placement m_placement;
        /// Of the views that have one
        std::vector<std::pair<LitRef<CLitView>, LitRef<CLitProperty>>> m_records;
        /// Of its group then, in the one that it was moved to
        std::shared_ptr<const Way> m_way;
    };

    static Placement GetPlacement(const CLitKAssyGroup& group);
    /// The present location doesn't count.
    static bool IsSamePlacement(const CLitKAssyGroup& group, const Placement& a,
                                const Placement& b);
    /// For one of the transfer's views; null for none.
    /// @{
    static LitRef<CLitProperty> GetMovedRecord(CLitKAssyGroup& group, const Origin& origin,
                                               const Transfer& transfer, std::size_t view);
    static bool HasRecord(CLitKAssyGroup& group, const Transfer& transfer, std::size_t view,
                          const CLitProperty* place);
    /// @}
    Moved MakeMoved(CLitKAssyGroup& group) const;
    void SetPlacement(CLitKAssyGroup& group, const Placement& placement);
    /// Of the place; null for none.
    void SetKeys(CLitKAssyGroup& group, const LitRef<CLitKeyMap>& keys);
    /// But for the present location.
    static Placement GetMovedPlacement(CLitKAssyGroup& group, const Placement& placement,
                                       Transfer& transfer);
    void SwapRecords();
    void KeepInPlace(const std::vector<Moved>& moved);
    /// Scenarios below the document's may not find a branch in its new place: what they animate in
    /// it becomes the document's own until that is known.
    void TakeOverTracks(CLitAssyNode& node);

    CLitVornic* m_pVornic; // not owned
    std::unordered_map<const CLitAssyNode*, Placement> m_before;
    /// Those that earlier moves have left, and those that this one leaves.
    /// @{
    std::unordered_map<const CLitAssyNode*, Origin> m_formerOrigins;
    std::unordered_map<const CLitAssyNode*, Origin> m_origins;
    /// @}
    std::vector<Record> m_records;
    /// By the present step
    std::vector<LitRef<CLitTrack>> m_changedTracks;
    // With their scenarios, which are only compared.
    std::vector<std::pair<LitRef<CLitTrack>, CLitScenario*>> m_takenOver;
    LitRestingVisibility m_resting;
};
