/*
 * Defines the offset setting of primitives and starts each new set at 3 percent.
 */
#include "engine/settings/document/LitPrimitivePropSet.h"

#include "engine/settings/preferences/LitSetting.h"

LIT_DEFINE_SETTING(CLitPrimitivePropSet, PercentNumber, PrimitiveOffset, "PrimitiveOffset", 0, 0,
                   11653)

CLitPrimitivePropSet::CLitPrimitivePropSet() { SetPrimitiveOffset(3); }
