#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "Fennix/property/LitPropertySet.h"

/// Contents of the bill of materials.
class CLitBOMManagerPropSet : public virtual CLitPropertySet {
public:
    CLitBOMManagerPropSet();

    /// A bit for each kind of entry that is left out; 1 for what isn't visible.
    LIT_DECLARE_SETTING(Count, BOMFilter)
};
