#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "Fennix/property/LitPropertySet.h"

/// Sizes of callouts.
class CLitCalloutPropSet : public virtual CLitPropertySet {
public:
    CLitCalloutPropSet();

    /// Characters that a callout is wide at least, unless all are as wide as the widest.
    LIT_DECLARE_SETTING(Count, CalloutMinSize)
    /// "x1" also behind the number of a part that occurs once.
    LIT_DECLARE_SETTING(Flag, ShowCalloutExponentX1)
    /// All callouts are as wide as the widest.
    LIT_DECLARE_SETTING(Flag, CalloutAutoSize)
};
