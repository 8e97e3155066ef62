#pragma once

#include "engine/annotations/labels/LitLabelProperties.h"
#include "engine/annotations/lines/LitActorRows.h"
#include "engine/annotations/text/LitTextFactory.h"
#include "engine/measurements/base/LitQuotation.h"

/// Text numbers of the labels that the properties of several measurements share.
enum LitMeasureLabel : std::int32_t {
    LIT_MEASURE_LENGTH = 11035,
    LIT_MEASURE_RADIUS = 11701,
    LIT_MEASURE_ARROW_STYLE = 21061
};

/// The rows that the measurements compose their property tables of. Their conditions are asked only
/// of a measurement that has its drawable.
struct LitQuotationRows {
    using Table = CLitQuotation::Table;
    /// Of the property grid.
    static constexpr std::int32_t VALUE_GROUP = 46;

    /// "Actor.DisplayValue", the symbols and the strings.
    static void AddLabel(Table& table);
    static void AddSymbols(Table& table);
    /// "Text.Attach.Line.Show" and the stroke that it switches on.
    static void AddAttachLine(Table& table);
    /// The same, and the arrowheads with their size.
    static void AddDimensionLine(Table& table);
    static void AddArrow(Table& table);
    static void AddArrowSize(Table& table);
    static Table::Rows AddShowConstruction(Table& table);
    static void AddShowRedline(Table& table);
    static void AddCenterValue(Table& table);
    /// "Quotation.Side", of a kind that only takes its x axis from the anchors.
    static void AddSide(Table& table);
    /// "Quotation.Corners": whether the value is that of corners or an edge of the parts; and
    /// what AddRadii adds.
    static void AddBetweenCorners(Table& table);
    /// "Quotation.Radii" and "Quotation.Shape": see CLitQuotation::m_radii and m_dShape.
    static void AddRadii(Table& table);

    /// A member of the drawable's geometry; `get(drawable)` returns a reference to it. Numbers that
    /// aren't finite are ignored.
    template <class Drawable, class Property, class Get>
    static Table::Rows AddGeometry(Table& table, const LitRef<Property>& prototype, Get get) {
        using Value = typename Property::ValueType;
        return table.Add(
            prototype,
            [get](CLitQuotation& measurement) -> std::optional<Value> {
                Drawable* const drawable = measurement.GetDrawableAs<Drawable>();
                if (!drawable) return {};
                return Value(std::invoke(get, *drawable));
            },
            [get](CLitQuotation& measurement, const Value& value) {
                Drawable* const drawable = measurement.GetDrawableAs<Drawable>();
                if constexpr (std::is_floating_point_v<Value>)
                    if (!std::isfinite(value)) return;
                if (!drawable) return;
                auto& field = std::invoke(get, *drawable);
                field = std::decay_t<decltype(field)>(value);
                measurement.OnGeometryChanged();
            });
    }

    /// For the size of a circle, which is none any more once its part is stretched.
    static void HideOfEllipse(CLitQuotation& measurement, CLitProperty& size);

    /// A push button.
    static Table::Rows AddAction(Table& table, QStringView key, const LitPropertyLook& look,
                                 const std::function<void(CLitQuotation&)>& act);
    /// The choice of arrowheads under a key; half arrows need a dimension line.
    static LitRef<CLitIModifier> MakeArrowModifier(CLitQuotation& measurement, QStringView key,
                                                   bool halfArrows);
    /// "Text.PreString" and its like
    /// @{
    static QStringView GetStringKey(LitSymbolPlace place);
    static LitRef<CLitPropString> MakeStringPrototype(LitSymbolPlace place, std::uint16_t order);
    /// @}
};

/// Takes the properties of those keys out of the list.
void RemoveModifiers(CLitModifierList& list, std::initializer_list<QStringView> keys);

template <class Measurement>
using LitMeasurementRegistrar = LitTextRegistrar<Measurement, typename Measurement::Drawable>;
