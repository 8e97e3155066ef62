#pragma once

#include "engine/annotations/lines/LitStrokeProperties.h"
#include "engine/scene/drawn/LitPub.h"
#include "Fennix/values/LitUnit.h"

/// Rows that the property tables of curves and redlines have in common.
template <class Actor>
struct LitActorRows {
    using Table = LitPropertyTable<Actor>;

    static void AddName(Table& table) {
        table.AddMaker(u"Actor.Name", [](Actor& actor) { return actor.MakeNameModifier(); });
        table.AddMaker(u"Actor.ToolTip", &Actor::MakeToolTipModifier).When(&Actor::HasOwnToolTip);
    }

    /// Anchors, style and the link of the tool tip.
    static void AddCommon(Table& table) {
        table.AddList(&Actor::AppendAnchorModifiers);
        table.AddMaker(u"Actor.Style", &Actor::MakeStyleModifier);
        table.AddMaker(u"Actor.LinkedToolTipProperty", &Actor::MakeLinkedToolTipPropertyModifier);
        table.AddMaker(u"Actor.LinkedToolTipPropertyName",
                       &Actor::MakeLinkedToolTipPropertyNameModifier);
    }

    static void AddMetaProperties(Table& table) {
        table.AddList(&Actor::AppendMetaPropertyModifiers);
    }

    /// "ActorCurve.Border" and its details.
    static void AddCurveBorder(Table& table, std::function<CLitDrawLineStyle*(Actor&)> getStyle) {
        LitStrokeBinder<Actor>{std::move(getStyle), &CLitDrawLineStyle::m_pBorderStroke}.AddTo(
            table, {.m_nGroup = 2,
                    .m_show = {u"ActorCurve.Border", 24},
                    .m_width = {u"ActorCurve.Border.Width", 25},
                    .m_opacity = {u"ActorCurve.Border.Opacity", 26},
                    .m_color = {u"ActorCurve.Border.Color", 27},
                    .m_type = {u"ActorCurve.Border.Type", 28}});
    }
};

/// A number that the property grid shows in the document's unit of length.
template <class Number = float>
LitRef<CLitPropNumerical<Number>> MakeLengthPrototype(QStringView key,
                                                      const LitPropertyLook& look) {
    const auto prototype = MakePropertyPrototype<CLitPropNumerical<Number>>(key, look);
    prototype->SetUnitType(CLitUnit::LIT_UNIT_LENGTH);
    return prototype;
}

/// A choice whose values count from 0, with the text numbers of their labels.
inline LitRef<CLitPropEnum> MakeChoicePrototype(QStringView key, const LitPropertyLook& look,
                                                std::initializer_list<std::int32_t> labels) {
    const auto prototype = MakePropertyPrototype<CLitPropEnum>(key, look);
    std::uint32_t value = 0;
    for (const std::int32_t label : labels)
        prototype->AddItemById(value++, label);
    return prototype;
}

/// Gives a number property a slider from 0 to a multiple of its value; to 1 when that is 0.
inline void SlideToMultiple(CLitProperty& property, float factor) {
    auto& number = static_cast<CLitPropNumerical<float>&>(property);
    number.SetRange(0, number.GetValue() > 0 ? factor * number.GetValue() : 1, false);
}
