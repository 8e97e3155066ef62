#pragma once

#include "engine/scene/tree/LitAssyGroup.h"

#include <optional>
#include <unordered_map>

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

private:
    /// Only to be compared with: some may be gone.
    using States = std::unordered_map<const CLitAssyGroup*, LitVisibility>;

    States m_atOpening;
    /// Those of them that the file has otherwise.
    States m_lost;
};
