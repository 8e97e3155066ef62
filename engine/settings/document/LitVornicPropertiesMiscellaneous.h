#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "Fennix/property/LitPropertySet.h"

/// Background, lights and speed that the views and animations of a document start with.
class CLitVornicPropertiesMiscellaneous : public virtual CLitPropertySet {
public:
    CLitVornicPropertiesMiscellaneous();

#define LIT_SETTING LIT_DECLARE_SETTING
#include "engine/settings/document/LitVornicPropertiesMiscellaneous.def"
};
