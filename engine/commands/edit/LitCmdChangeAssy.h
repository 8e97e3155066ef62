#pragma once

#include "engine/commands/history/LitCommand.h"
#include "engine/scene/tree/LitAssyGroup.h"

#include <set>
#include <unordered_map>
#include <vector>

class CLitAssyRoot;
class CLitVornic;

/// Moves nodes of an assembly tree to other groups, or takes them out of it. Undone, each is back
/// among its siblings where it was, under the name that it had unless another one has that now.
class CLitCmdChangeAssy : public CLitCommand {
public:
    CLitCmdChangeAssy();
    ~CLitCmdChangeAssy() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdChangeAssy); }
    std::size_t GetMemoryUsage() const override;

    /// Without a group the node is taken out; in one a nameless node gets names. False, and nothing
    /// is noted, for a node that is there already, and for a group that would stand in itself.
    bool SetParent(CLitAssyNode* node, CLitAssyGroup* parent);
    bool HasMoves() const { return !m_moves.empty(); }

    bool Apply() override;
    bool Swap() override;
    void Capture() override;

protected:
    struct Place {
        LitRef<CLitAssyGroup> m_parent;
        /// The sibling behind; null for the last place.
        LitRef<CLitAssyNode> m_next;
        /// Empty for the present one. Another is chosen if a sibling has it.
        QString m_name;
        /// For a node that users see under another one elsewhere.
        /// @{
        QString m_displayName;
        bool m_bHasDisplayName = false;
        /// @}
    };
    struct Move {
        LitRef<CLitAssyNode> m_node;
        Place m_target;
        Place m_before;
    };
    /// What was changed: groups that got or lost children, and the tree, null for none.
    struct Change {
        std::set<CLitAssyGroup*> m_groups;
        CLitAssyRoot* m_pRoot = nullptr;
    };

    const std::vector<Move>& GetMoves() const { return m_moves; }
    /// Moves the nodes without notifying observers.
    Change MoveNodes();
    void ClearMoves();
    /// The node, or a group above it, is to be taken out.
    bool IsTakenOut(const CLitAssyNode* node) const;
    /// The scenarios need to be reloaded once the nodes have moved; after an undo, only if they did
    /// before.
    void MarkScenarios(CLitVornic& core);

    /// While it is undone.
    bool m_bSwapped = false;

private:
    /// False when there is nothing to do.
    static bool PutInPlace(Move& move);

    std::vector<Move> m_moves;
    std::unordered_map<const CLitAssyNode*, std::size_t> m_places;
    bool m_bNeededReload = false;
};
