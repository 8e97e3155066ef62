/*
 * Keeps the filter of the bill of materials, at first 0: nothing left out.
 */
#include "engine/settings/document/LitBOMManagerPropSet.h"

#include "engine/settings/preferences/LitSetting.h"

LIT_DEFINE_SETTING(CLitBOMManagerPropSet, Count, BOMFilter, "BOM.Filter", 94, 0)

CLitBOMManagerPropSet::CLitBOMManagerPropSet() { SetBOMFilter(0); }
