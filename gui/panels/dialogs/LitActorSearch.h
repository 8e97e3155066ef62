#pragma once

#include "engine/selection/filters/LitOperator.h"

#include <vector>

class CLitCommand;
class CLitKAssyGroup;
class CLitOperatorSet;
class CLitSelection;
class CLitSelectionGroupsTreeCtrl;
class CLitVornic;
class QModelIndex;

/// A search through the assembly in the order of its tree, and what is done with the matches.
class LitActorSearch {
public:
    enum class Way { NEXT, PREVIOUS, ALL };
    /// The user's settings store the numbers.
    enum Scope : std::int32_t { VISIBLE_ACTORS = 0, SELECTION = 1, ALL_ACTORS = 2 };

    /// Goes on from the tree's caret, and around its end. All changes are one step of the history.
    /// False, and the document stays as it is, when nothing matches.
    bool Run(CLitSelectionGroupsTreeCtrl& tree, Way way);

    /// The property that is tested, with the value to compare with.
    LitRef<CLitProperty> m_reference;
    /// Numbers are seen rounded: those from the reference to this one look like what was typed.
    /// Null for other values.
    LitRef<CLitProperty> m_upper;
    std::int32_t m_nOperator = LIT_OPERATOR_CONTAIN;
    std::int32_t m_nScope = ALL_ACTORS;
    bool m_bMatchCase = false;
    bool m_bIgnoreNodes = false;
    bool m_bIgnoreLeaves = false;

    bool m_bSelect = true;
    bool m_bShow = true;
    bool m_bZoomFit = false;
    bool m_bGhostOthers = false;
    bool m_bHideOthers = false;

private:
    using Matches = std::vector<LitRef<CLitKAssyGroup>>;

    LitRef<CLitOperatorSet> MakeFilter() const;
    Matches Find(const CLitSelectionGroupsTreeCtrl& tree, Way way) const;
    bool IsCandidate(const CLitSelectionGroupsTreeCtrl& tree, const QModelIndex& item) const;
    /// Null when nothing would change.
    /// @{
    LitRef<CLitCommand> MakeSelectionChange(CLitVornic& core, const Matches& matches) const;
    LitRef<CLitCommand> MakeVisibilityChange(CLitVornic& core, const Matches& matches) const;
    /// @}

    /// What is selected or visible now, as the scope says; empty for all actors.
    LitRef<CLitSelection> CollectScope(CLitVornic& core) const;

    /// What was in the scope when the user began to step through it. It holds as long as the last
    /// step is all that has changed the scope.
    /// @{
    LitRef<CLitSelection> m_searched;
    LitRef<CLitSelection> m_left; // by the last step
    std::int32_t m_nSearchedScope = ALL_ACTORS;
    /// @}
};
