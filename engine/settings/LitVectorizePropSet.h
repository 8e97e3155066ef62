#pragma once

#include "engine/settings/LitSettings.h"
#include "Fennix/LitPropertySet.h"

/// What a document says of its vector illustrations.
class CLitVectorizePropSet : public virtual CLitPropertySet {
public:
    CLitVectorizePropSet();

    LIT_DECLARE_SETTING(Text, CGMMetafileName)
};
