#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "Fennix/property/LitPropertySet.h"

/// Vector illustration settings in a document.
class CLitVectorizePropSet : public virtual CLitPropertySet {
public:
    CLitVectorizePropSet();

    LIT_DECLARE_SETTING(Text, CGMMetafileName)
};
