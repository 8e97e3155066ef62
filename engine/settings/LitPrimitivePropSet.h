#pragma once

#include "Fennix/LitPropertySet.h"

/// Settings of primitive actors.
class CLitPrimitivePropSet : public virtual CLitPropertySet {
public:
    CLitPrimitivePropSet();

    /// Percent.
    std::int32_t GetPrimitiveOffset() const;
    void SetPrimitiveOffset(std::int32_t percent);
};
