#include "engine/settings/LitPrimitivePropSet.h"

#include "engine/settings/LitSetting.h"

LIT_DEFINE_SETTING(CLitPrimitivePropSet, Number, PrimitiveOffset, "PrimitiveOffset", 0, 0, 11653)

CLitPrimitivePropSet::CLitPrimitivePropSet() { SetPrimitiveOffset(3); }
