#include "engine/annotations/lines/LitStrokeProperties.h"

#include "engine/annotations/lines/LitLineEnd.h"

LitRef<CLitPropNumerical<float>> MakeLineWidthPrototype(QStringView key,
                                                        const LitPropertyLook& look) {
    return MakePropertyPrototype<CLitPropNumerical<float>>(key, look, 0.01f, 8.0f);
}

LitRef<CLitPropEnum> MakeLineTypePrototype(QStringView key, const LitPropertyLook& look) {
    const auto prototype = MakePropertyPrototype<CLitPropEnum>(key, look);
    for (std::int32_t pattern = 0; pattern < LIT_STIPPLE_PATTERN_COUNT; ++pattern)
        prototype->AddItemById(std::uint32_t(pattern), -1, pattern);
    return prototype;
}

LitRef<CLitPropEnum> MakeLineEndPrototype(QStringView key, const LitPropertyLook& look,
                                          bool atEnd) {
    constexpr std::int32_t ARROW_PICTURE = 7;
    const auto prototype = MakePropertyPrototype<CLitPropEnum>(key, look);
    for (std::int32_t shape = LIT_END_NONE; shape <= LIT_END_CROSS; ++shape)
        prototype->AddItemById(std::uint32_t(shape), LitLineEnd::GetLabelId(shape),
                               atEnd ? LIT_END_CROSS - shape : shape);
    prototype->AddItemById(LIT_END_ARROW, LitLineEnd::GetLabelId(LIT_END_ARROW), ARROW_PICTURE);
    return prototype;
}

LitRef<CLitPropNumerical<float>> MakeLineEndSizePrototype(std::int32_t group, std::uint16_t order) {
    return MakePropertyPrototype<CLitPropNumerical<float>>(
        u"ActorCurve.Extremity.Size", {LIT_LABEL_SIZE, group, order}, 0.5f, 100.0f);
}
