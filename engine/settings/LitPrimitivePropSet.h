#pragma once

#include "engine/settings/LitSettings.h"
#include "Fennix/LitPropertySet.h"

/// Settings of primitive actors.
class CLitPrimitivePropSet : public virtual CLitPropertySet {
public:
    CLitPrimitivePropSet();

    /// Percent.
    LIT_DECLARE_SETTING(Number, PrimitiveOffset)
};
