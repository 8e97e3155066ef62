#pragma once

#include "engine/annotations/lines/LitDrawLineStyle.h"
#include "engine/scene/drawn/LitPropertyTable.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"

/// Text numbers of the labels that properties of lines share.
enum LitLineLabel : std::int32_t {
    LIT_LABEL_OPACITY = 10710,
    LIT_LABEL_COLOR = 10711,
    LIT_LABEL_START = 11065,
    LIT_LABEL_END = 11066,
    LIT_LABEL_NONE = 11067,
    LIT_LABEL_BORDER_TYPE = 11114,
    LIT_LABEL_LINE_TYPE = 11140,
    LIT_LABEL_BORDER_WIDTH = 11141,
    LIT_LABEL_STAY_ON_TOP = 11171,
    LIT_LABEL_BORDER_COLOR = 11172,
    LIT_LABEL_SIZE = 11173,
    LIT_LABEL_LINE_WIDTH = 11178,
    LIT_LABEL_SHOW = 11265,
    LIT_LABEL_BORDER_OPACITY = 11267
};

/// Prototypes of the properties of lines
/// @{
/// Limited to 0.01 to 8.
LitRef<CLitPropNumerical<float>> MakeLineWidthPrototype(QStringView key,
                                                        const LitPropertyLook& look);
/// The table patterns, shown by their pictures.
LitRef<CLitPropEnum> MakeLineTypePrototype(QStringView key, const LitPropertyLook& look);
/// The shapes that a line may end in; their pictures point to the right with `atEnd`.
LitRef<CLitPropEnum> MakeLineEndPrototype(QStringView key, const LitPropertyLook& look, bool atEnd);
/// "ActorCurve.Extremity.Size", limited to 0.5 to 100.
LitRef<CLitPropNumerical<float>> MakeLineEndSizePrototype(std::int32_t group,
                                                          std::uint16_t order = 0xFFFF);
/// @}

/// The keys under which an object offers one stroke. Those without a name are left out.
struct LitStrokeKeys {
    struct Key {
        QStringView m_name{};
        /// In the group of the property grid.
        std::uint16_t m_nOrder = 0xFFFF;
        /// Text number; -1 for the usual "Show", "Width", "Opacity", "Color" or "Type".
        std::int32_t m_nLabel = -1;

        explicit operator bool() const { return !m_name.isEmpty(); }
    };

    LitPropertyLook GetLook(const Key& key, std::int32_t usualLabel) const {
        return {key.m_nLabel < 0 ? usualLabel : key.m_nLabel, m_nGroup, key.m_nOrder};
    }

    std::int32_t m_nGroup = 0;
    /// The style's `m_bBorder` for its border stroke, else its `m_bShowLine`. The other keys are
    /// listed only while it is on.
    Key m_show{};
    Key m_width{}, m_opacity{}, m_color{}, m_type{};
};

/// Binds properties of a table to one stroke of a line style.
///
///     LitStrokeBinder<CLitRLCircle>{&CLitRLCircle::GetLineStyle,
///     &CLitDrawLineStyle::m_pLineStroke}
///         .AddTo(table, {.m_nGroup = 3, .m_width = {u"ActorCurve.Line.Width", 20}});
template <class Owner>
struct LitStrokeBinder {
    using Table = LitPropertyTable<Owner>;

    /// Adds the rows in the order of the members of LitStrokeKeys.
    typename Table::Rows AddTo(Table& table, const LitStrokeKeys& keys) const {
        const bool border = m_stroke == &CLitDrawLineStyle::m_pBorderStroke;
        const auto shown = border ? &CLitDrawLineStyle::m_bBorder : &CLitDrawLineStyle::m_bShowLine;
        const std::size_t first = table.GetSize();
        if (keys.m_show)
            table.AddField(MakePropertyPrototype<CLitProp<bool>>(
                               keys.m_show.m_name, keys.GetLook(keys.m_show, LIT_LABEL_SHOW)),
                           m_getStyle, shown);
        const std::size_t details = table.GetSize();
        AddDetails(table, keys, border);
        if (keys.m_show)
            table.Since(details).When([getStyle = m_getStyle, shown](Owner& owner) {
                const CLitDrawLineStyle* const style = getStyle(owner);
                return style && style->*shown;
            });
        return table.Since(first);
    }

    /// Null while the object has no style.
    CLitDrawLineStippleStyle* operator()(Owner& owner) const {
        CLitDrawLineStyle* const style = m_getStyle(owner);
        return style ? &*(style->*m_stroke) : nullptr;
    }

    /// May return null.
    std::function<CLitDrawLineStyle*(Owner&)> m_getStyle;
    LitValue<CLitDrawLineStippleStyle> CLitDrawLineStyle::*m_stroke;

private:
    using Stroke = CLitDrawLineStippleStyle;

    template <class Property, class Get, class Set>
    void AddValue(Table& table, const LitRef<Property>& prototype, Get get, Set set) const {
        using Value = typename Property::ValueType;
        table.Add(
            prototype,
            [binder = *this, get](Owner& owner) -> std::optional<Value> {
                const Stroke* const stroke = binder(owner);
                if (!stroke) return std::nullopt;
                return Value(get(*stroke));
            },
            [binder = *this, set](Owner& owner, const Value& value) {
                if (Stroke* const stroke = binder(owner)) set(*stroke, value);
            });
    }

    void AddDetails(Table& table, const LitStrokeKeys& keys, bool border) const {
        const auto look = [&](const LitStrokeKeys::Key& key, LitLineLabel ofBorder,
                              LitLineLabel ofLine) {
            return keys.GetLook(key, border ? ofBorder : ofLine);
        };
        if (const auto& key = keys.m_width)
            table.AddField(MakeLineWidthPrototype(
                               key.m_name, look(key, LIT_LABEL_BORDER_WIDTH, LIT_LABEL_LINE_WIDTH)),
                           *this, &Stroke::m_fWidth);
        if (const auto& key = keys.m_opacity)
            AddValue(
                table,
                MakePropertyPrototype<CLitPropUChar>(
                    key.m_name, look(key, LIT_LABEL_BORDER_OPACITY, LIT_LABEL_OPACITY)),
                [](const Stroke& stroke) { return stroke.m_color.m_nAlpha; },
                [](Stroke& stroke, std::uint8_t alpha) { stroke.m_color.m_nAlpha = alpha; });
        if (const auto& key = keys.m_color)
            AddValue(
                table,
                MakePropertyPrototype<CLitPropColor>(
                    key.m_name, look(key, LIT_LABEL_BORDER_COLOR, LIT_LABEL_COLOR)),
                [](const Stroke& stroke) { return stroke.m_color; },
                [](Stroke& stroke, const CLitColor& color) {
                    stroke.m_color.SetColorRef(color.GetColorRef());
                });
        if (const auto& key = keys.m_type)
            AddValue(
                table,
                MakeLineTypePrototype(key.m_name,
                                      look(key, LIT_LABEL_BORDER_TYPE, LIT_LABEL_LINE_TYPE)),
                [](const Stroke& stroke) { return stroke.m_nPattern; },
                [](Stroke& stroke, std::uint32_t type) { stroke.SetPattern(std::int32_t(type)); });
    }
};
