#include "engine/settings/LitPrimitivePropSet.h"

#include "engine/settings/LitSetting.h"

static const LitSetting<LitSettingProperty::Number>& OffsetSetting() {
    // "Primitive Offset (%)"
    static const LitSetting<LitSettingProperty::Number> setting(u"PrimitiveOffset", 0, 0, 11653);
    return setting;
}

CLitPrimitivePropSet::CLitPrimitivePropSet() { SetPrimitiveOffset(3); }

std::int32_t CLitPrimitivePropSet::GetPrimitiveOffset() const { return OffsetSetting().Get(*this); }
void CLitPrimitivePropSet::SetPrimitiveOffset(const std::int32_t& percent) {
    OffsetSetting().Set(*this, percent);
}
