#pragma once

#include "engine/document/core/LitForwardRef.h"
#include "engine/settings/preferences/LitSettings.h"
#include "engine/settings/profiles/LitProfileProperties.h"

class CLitSelection;

/// What of the scene a new view keeps, and later brings back.
class CLitViewProperties : public CLitProfileProperties {
public:
    CLitViewProperties();
    CLitViewProperties(const CLitViewProperties& other);

    CLitViewProperties* Clone() const override { return new CLitViewProperties(*this); }

#define VIEW_SETTING LIT_DECLARE_SETTING
#include "engine/views/LitViewProperties.def"

    /// What a view of the selection concerns; null for what the user has selected.
    LitForwardRef<CLitSelection> m_objects;
};
