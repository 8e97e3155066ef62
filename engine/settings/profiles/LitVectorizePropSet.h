#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "Fennix/property/LitPropertySet.h"

/// What a document says of its vector illustrations.
class CLitVectorizePropSet : public virtual CLitPropertySet {
public:
    CLitVectorizePropSet();

    LIT_DECLARE_SETTING(Text, CGMMetafileName)
};
