#pragma once

#include "engine/scene/tree/LitAssyGroup.h"

#include <cstdint>
#include <optional>
#include <unordered_map>
#include <vector>

class CLitActor;
class CLitVornic;

/// Hiding parts for a look is no work, but the file has it when the document is saved meanwhile.
/// Who then brings back what was there when it was opened has something to save.
class LitSavedLook {
public:
    void OnOpened(const CLitVornic& core);
    void OnSaved(const CLitVornic& core);
    /// Something is shown again, or hidden again and nothing else with it, as it was at first, and
    /// otherwise in the file.
    bool IsGone(const CLitVornic& core) const;
    /// Empty for what came later.
    std::optional<LitVisibility> FindAtOpening(const CLitActor& actor) const;

    /// What the user has shown or hidden since the last save, so that the document would open
    /// otherwise than before, while he shows a view now that says nothing of it.
    std::vector<const CLitActor*> FindUnseen(const CLitVornic& core) const;
    /// He has been asked whether that is saved, and has left these out.
    void Settle(const CLitVornic& core, const std::vector<const CLitActor*>& leftOut);

private:
    /// Only to be compared with: some may be gone.
    using States = std::unordered_map<const CLitAssyGroup*, LitVisibility>;

    States m_atOpening;
    /// Those of them that the file has otherwise.
    States m_lost;
    /// Behind the last step that was saved, or that the user was asked about.
    std::uint64_t m_nSettled = 0;
};
