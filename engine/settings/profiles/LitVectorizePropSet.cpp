#include "engine/settings/profiles/LitVectorizePropSet.h"

#include "engine/settings/preferences/LitSetting.h"

LIT_DEFINE_SETTING(CLitVectorizePropSet, Text, CGMMetafileName, "CGMMetafileName", 0)

CLitVectorizePropSet::CLitVectorizePropSet() { SetCGMMetafileName({}); }
