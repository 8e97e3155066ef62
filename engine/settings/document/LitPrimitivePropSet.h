/*
 * Declares a set whose virtual base lets combined document sets share one property store.
 */
#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "Fennix/property/LitPropertySet.h"

/// Settings of primitive actors.
class CLitPrimitivePropSet : public virtual CLitPropertySet {
public:
    CLitPrimitivePropSet();

    /// Percent.
    LIT_DECLARE_SETTING(PercentNumber, PrimitiveOffset)
};
