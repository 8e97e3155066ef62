#include "engine/settings/LitVectorizePropSet.h"

#include "engine/settings/LitSetting.h"

LIT_DEFINE_SETTING(CLitVectorizePropSet, Text, CGMMetafileName, "CGMMetafileName", 0)

CLitVectorizePropSet::CLitVectorizePropSet() { SetCGMMetafileName({}); }
