/*
 * Makes the prototypes for the width, pattern, end shape and end size of lines, from which
 * property tables build their rows. The numeric ones get their limits here, in millimetres; the
 * enumerated ones get one item per pattern or shape, with that pattern's or shape's own number as
 * its id.
 */
#include "engine/annotations/lines/LitStrokeProperties.h"

#include "engine/annotations/lines/LitLineEnd.h"

LitRef<CLitPropNumerical<float>> MakeLineWidthPrototype(QStringView key,
                                                        const LitPropertyLook& look) {
    return MakePropertyPrototype<CLitPropNumerical<float>, LitPlainUnit::Millimetre>(key, look,
                                                                                     0.01f, 8.0f);
}

LitRef<CLitPropEnum> MakeLineTypePrototype(QStringView key, const LitPropertyLook& look) {
    const auto prototype = MakePropertyPrototype<CLitPropEnum>(key, look);
    // LitStrokeBinder passes the chosen id straight to SetPattern, so the ids have to stay equal
    // to the pattern numbers.
    for (std::int32_t pattern = 0; pattern < LIT_STIPPLE_PATTERN_COUNT; ++pattern)
        prototype->AddItemById(std::uint32_t(pattern), -1, pattern);
    return prototype;
}

LitRef<CLitPropEnum> MakeLineEndPrototype(QStringView key, const LitPropertyLook& look,
                                          bool atEnd) {
    constexpr std::int32_t ARROW_PICTURE = 7;
    const auto prototype = MakePropertyPrototype<CLitPropEnum>(key, look);
    // The pictures for the two ends run in opposite order: LIT_END_CROSS has picture LIT_END_CROSS
    // at the start of a line and 0 at its end. The arrow stands apart and has the same picture for
    // both.
    for (const std::int32_t shape :
         {LIT_END_NONE, LIT_END_ARROW, LIT_END_BOLD_ARROW, LIT_END_MEDIUM_ARROW, LIT_END_THIN_ARROW,
          LIT_END_RHOMBUS, LIT_END_ROUND, LIT_END_CROSS})
        prototype->AddItemById(std::uint32_t(shape), LitLineEnd::GetLabelId(shape),
                               shape == LIT_END_ARROW ? ARROW_PICTURE
                               : atEnd                ? LIT_END_CROSS - shape
                                                      : shape);
    return prototype;
}

LitRef<CLitPropNumerical<float>> MakeLineEndSizePrototype(std::int32_t group, std::uint16_t order) {
    return MakePropertyPrototype<CLitPropNumerical<float>, LitPlainUnit::Millimetre>(
        u"ActorCurve.Extremity.Size", {LIT_LABEL_SIZE, group, order}, 0.5f, 100.0f);
}
