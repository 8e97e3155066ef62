#pragma once

#include "engine/annotations/lines/LitStrokeProperties.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropVect.h"

/// Groups of the property grid.
enum LitTextGroup : std::int32_t {
    LIT_GROUP_LABEL_HALO = 2,
    LIT_GROUP_LABEL_LINE = 3,
    LIT_GROUP_TEXT = 21,
    LIT_GROUP_SHAPE = 22,
    LIT_GROUP_CALLOUT_EXPONENT = 58
};

/// Text numbers of the labels that text actors and their drawables share.
enum LitTextLabel : std::int32_t {
    LIT_LABEL_SHAPE = 11022,
    LIT_LABEL_TEXT_COLOR = 11024,
    LIT_LABEL_TEXT_STRING = 11025
};

/// "Text.Bk"
inline LitRef<CLitPropEnum> MakeBackgroundPrototype(const LitPropertyLook& look) {
    const auto property = MakePropertyPrototype<CLitPropEnum>(u"Text.Bk", look);
    std::uint32_t shape = 0;
    for (const std::int32_t label : {10628, 11072, 11073, 11074, 11075, 11076})
        property->AddItemById(shape++, label);
    return property;
}

/// "Text.String", which may have several lines.
inline LitRef<CLitPropString> MakeTextStringPrototype(const LitPropertyLook& look) {
    const auto property = MakePropertyPrototype<CLitPropString>(u"Text.String", look);
    property->SetMultiLine(true);
    return property;
}
