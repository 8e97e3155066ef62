#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "Fennix/property/LitPropertySet.h"

/// What the bill of materials shows.
class CLitBOMManagerPropSet : public virtual CLitPropertySet {
public:
    CLitBOMManagerPropSet();

    /// A bit for each kind of entry that is left out; 1 for what isn't visible.
    LIT_DECLARE_SETTING(Count, BOMFilter)
};
