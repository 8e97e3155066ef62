#include "engine/settings/LitBOMManagerPropSet.h"

#include "engine/settings/LitSetting.h"

LIT_DEFINE_SETTING(CLitBOMManagerPropSet, Count, BOMFilter, "BOM.Filter", 94, 0)

CLitBOMManagerPropSet::CLitBOMManagerPropSet() { SetBOMFilter(0); }
