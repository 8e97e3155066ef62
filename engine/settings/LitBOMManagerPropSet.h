#pragma once

#include "Fennix/LitPropertySet.h"

/// What the bill of materials shows.
class CLitBOMManagerPropSet : public virtual CLitPropertySet {
public:
    CLitBOMManagerPropSet();

    /// A bit for each kind of entry that is left out; 1 for what isn't visible.
    std::uint32_t GetBOMFilter() const;
    void SetBOMFilter(std::uint32_t bits);
};
