/*
 * Builds the property rows that several kinds of measurement share, each tying a key and its look
 * to a getter and setter, a field, or a maker of modifiers. A kind composes its table by calling
 * the Add functions it needs, and the larger ones call the smaller. Switches, symbols and strings
 * live in the label that the drawable holds, while the radii and the shape belong to the
 * measurement itself. Where the text or the geometry depends on a value, writing it composes the
 * label or follows the geometry anew. The arrow maker and RemoveModifiers work on the modifiers of
 * one measurement instead of on a table.
 */
#include "engine/measurements/base/LitQuotationRows.h"

#include "engine/annotations/lines/LitLineEnd.h"
#include "engine/measurements/base/LitDrawQuotation.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropVect.h"

#include <algorithm>

namespace {

/// Text numbers.
enum MeasureRowLabel : std::int32_t {
    ROW_SHOW_CONSTRUCTION = 11738,
    ROW_DISPLAY_VALUE = 11768,
    ROW_ADVANCED = 11796,
    ROW_CENTER_VALUE = 11797,
    ROW_SHOW_RED_LINES = 21024,
    /// Followed by the names of the symbols, by their codes.
    ROW_FIRST_SYMBOL = 76500,
    // Beyond the last name of a symbol, 76500 + 25, so the two ranges don't meet.
    ROW_UP_ARROW = 76530,
    ROW_DOWN_ARROW = 76531
};

// The keys and text numbers of one place around the value: those of its symbol and those of its
// string.
struct SymbolPlaceKeys {
    QStringView m_symbolKey, m_stringKey;
    std::int32_t m_nSymbolLabel, m_nStringLabel;
};

// Indexed by LitSymbolPlace, so the entries have to stay in the order of that enum.
constexpr SymbolPlaceKeys SYMBOL_PLACE_KEYS[] = {
    {u"Actor.PreSymbol", u"Text.PreString", 11763, 11737},
    {u"Actor.MiddleSymbol", u"Text.MiddleString", 11764, 11766},
    {u"Actor.PostSymbol", u"Text.PostString", 11765, 11729}};

// The choice of symbols for one place. An item's value is the symbol's code, which indexes
// PICTURES and is added to ROW_FIRST_SYMBOL for the name: code 20, the diameter, gets picture 15
// and text 76520. Code 19 has no picture and isn't offered.
LitRef<CLitPropEnum> MakeSymbolPrototype(LitSymbolPlace place, std::uint16_t order) {
    constexpr std::int32_t NO_SYMBOL = -1;
    // By code.
    constexpr std::int32_t PICTURES[] = {0,  1,  2,  3,  4,  5,  6,         7,  8,  9,  10, 11, 12,
                                         13, 14, 21, 22, 23, 24, NO_SYMBOL, 15, 16, 17, 18, 20, 19};
    const SymbolPlaceKeys& keys = SYMBOL_PLACE_KEYS[place];
    const auto prototype = MakePropertyPrototype<CLitPropEnum>(
        keys.m_symbolKey, {keys.m_nSymbolLabel, LitQuotationRows::VALUE_GROUP, order});
    for (std::uint32_t code = 0; code < std::size(PICTURES); ++code)
        if (PICTURES[code] != NO_SYMBOL)
            prototype->AddItemById(code, ROW_FIRST_SYMBOL + std::int32_t(code), PICTURES[code]);
    return prototype;
}

// The place is a template argument because LitBind takes the setter as one, and a lambda that
// captured the place couldn't be passed that way.
template <LitSymbolPlace Place>
void AddSymbolString(CLitQuotation::Table& table) {
    // The property takes the converted tolerance back: documents and keys keep what it holds.
    static constexpr auto set = [](CLitQuotation& measurement, CLitPropString* string) {
        measurement.SetSymbolString(Place, string->GetValue());
        if (const CLitDrawText* const label = measurement.GetDrawText())
            string->SetValue(label->GetSymbolString(Place));
    };
    // The prototype is made once, when the table is built; each call hands out a copy with the
    // measurement's present string, which is empty without a drawable.
    table.AddMaker(
        SYMBOL_PLACE_KEYS[Place].m_stringKey,
        [prototype = LitQuotationRows::MakeStringPrototype(Place, 14 + 2 * Place)](
            CLitQuotation& measurement) {
            const CLitDrawText* const label = measurement.GetDrawText();
            return LitBind<set>(
                &measurement,
                CopyWithValue(prototype, label ? label->GetSymbolString(Place) : QString()));
        });
}

// A row for a bool of the label settings, reached through the measurement's drawable. The rows are
// returned so that callers can chain what has to follow a change.
CLitQuotation::Table::Rows AddLabelSwitch(CLitQuotation::Table& table, QStringView key,
                                          const LitPropertyLook& look,
                                          bool LitLabelSettings::*field) {
    return table.AddField(MakePropertyPrototype<CLitProp<bool>>(key, look),
                          &CLitQuotation::GetDrawText, field);
}

} // namespace

void LitQuotationRows::AddLabel(Table& table) {
    AddLabelSwitch(table, u"Actor.DisplayValue",
                   {ROW_DISPLAY_VALUE, VALUE_GROUP, 12, LIT_PROP_ANIMATABLE},
                   &LitLabelSettings::m_bDisplayValue)
        .Then(&CLitQuotation::UpdateText);
    AddSymbols(table);
}

// With the places 0 to 2, symbols get the orders 13, 15 and 17 and strings 14, 16 and 18. So each
// string comes right behind its symbol, and all of them behind the switch of order 12 in AddLabel,
// although the symbols are added first here.
void LitQuotationRows::AddSymbols(Table& table) {
    for (const LitSymbolPlace place : {LIT_SYMBOL_PRE, LIT_SYMBOL_MIDDLE, LIT_SYMBOL_POST})
        table.Add(
            MakeSymbolPrototype(place, std::uint16_t(13 + 2 * place)),
            [place](CLitQuotation& measurement) {
                const CLitDrawText* const label = measurement.GetDrawText();
                return std::uint32_t(label ? label->GetSymbol(place) : LIT_SYMBOL_NONE);
            },
            [place](CLitQuotation& measurement, std::uint32_t code) {
                // The place is captured by value, since the table keeps this function after the
                // loop has ended.
                measurement.SetSymbol(place, std::int32_t(code));
            });
    AddSymbolString<LIT_SYMBOL_PRE>(table);
    AddSymbolString<LIT_SYMBOL_MIDDLE>(table);
    AddSymbolString<LIT_SYMBOL_POST>(table);
}

QStringView LitQuotationRows::GetStringKey(LitSymbolPlace place) {
    return SYMBOL_PLACE_KEYS[place].m_stringKey;
}

LitRef<CLitPropString> LitQuotationRows::MakeStringPrototype(LitSymbolPlace place,
                                                             std::uint16_t order) {
    const SymbolPlaceKeys& keys = SYMBOL_PLACE_KEYS[place];
    return MakePropertyPrototype<CLitPropString>(
        keys.m_stringKey, {keys.m_nStringLabel, VALUE_GROUP, order, LIT_PROP_ANIMATABLE});
}

void LitQuotationRows::AddAttachLine(Table& table) {
    AddLabelSwitch(table, u"Text.Attach.Line.Show",
                   {ROW_ADVANCED, CLitModifierAttach::ATTACH_GROUP, 2, LIT_PROP_ANIMATABLE},
                   &LitLabelSettings::m_bShowAttachLine);
    // Taken after the switch has been added, so the condition below covers the four stroke rows
    // only. If it covered the switch too, a line that was turned off couldn't be turned on again.
    const std::size_t stroke = table.GetSize();
    table.AddMaker(u"Text.Attach.Line.Width", &CLitQuotation::MakeLineWidthModifier);
    table.AddMaker(u"Text.Attach.Line.Type", &CLitQuotation::MakeLineTypeModifier);
    table.AddMaker(u"Text.Attach.Line.Color", &CLitQuotation::MakeLineColorModifier);
    table.AddMaker(u"Text.Attach.Line.Alpha", &CLitQuotation::MakeLineAlphaModifier);
    table.Since(stroke).When(
        [](CLitQuotation& measurement) { return measurement.GetDrawText()->m_bShowAttachLine; });
}

void LitQuotationRows::AddDimensionLine(Table& table) {
    AddAttachLine(table);
    AddArrow(table);
}

// The maker is virtual, so a kind that overrides it gets its own choice of arrowheads through this
// same row.
void LitQuotationRows::AddArrow(Table& table) {
    table.AddMaker(u"ActorCurve.Extremity.Leader", &CLitQuotation::MakeExtremityEndModifier);
    AddArrowSize(table);
}

void LitQuotationRows::AddArrowSize(Table& table) {
    table.AddMaker(u"ActorCurve.Extremity.Size", &CLitQuotation::MakeExtremitySizeModifier)
        .When([](CLitQuotation& measurement) {
            return measurement.GetLeaderExtremity() != LIT_END_NONE;
        });
}

LitQuotationRows::Table::Rows LitQuotationRows::AddShowConstruction(Table& table) {
    return AddLabelSwitch(table, u"Text.ShowConstruction", {ROW_SHOW_CONSTRUCTION, 0, 20},
                          &LitLabelSettings::m_bShowConstruction)
        .Then(&CLitQuotation::OnGeometryChanged);
}

void LitQuotationRows::AddShowRedline(Table& table) {
    AddLabelSwitch(table, u"Text.ShowRedline", {ROW_SHOW_RED_LINES, 0, 19},
                   &LitLabelSettings::m_bShowRedline)
        .Then(&CLitQuotation::OnGeometryChanged);
}

void LitQuotationRows::AddBetweenCorners(Table& table) {
    AddGeometry<CLitDrawQuotation>(
        table,
        MakePropertyPrototype<CLitProp<bool>>(u"Quotation.Corners",
                                              {.m_nOff = LIT_PROP_VISIBLE | LIT_PROP_ANIMATABLE}),
        &CLitDrawQuotation::m_bBetweenCorners);
    AddRadii(table);
}

// Both fields lie in the measurement, not in its drawable, so the getters return the measurement
// itself. They are hidden from the user but not taken out of what is saved, and writing them
// doesn't update the geometry by itself.
void LitQuotationRows::AddRadii(Table& table) {
    table.AddField(
        MakePropertyPrototype<CLitPropVect>(u"Quotation.Radii",
                                            {.m_nOff = LIT_PROP_VISIBLE | LIT_PROP_ANIMATABLE}),
        [](CLitQuotation& measurement) { return &measurement; }, &CLitQuotation::m_radii);
    table.AddField(
        MakePropertyPrototype<CLitProp<double>>(u"Quotation.Shape",
                                                {.m_nOff = LIT_PROP_VISIBLE | LIT_PROP_ANIMATABLE}),
        [](CLitQuotation& measurement) { return &measurement; }, &CLitQuotation::m_dShape);
}

// A push button holds no state worth keeping, so it is left out of what is saved.
void LitQuotationRows::AddCenterValue(Table& table) {
    AddAction(table, u"Quotation.CenterValue",
              {.m_nLabel = ROW_CENTER_VALUE, .m_nOff = LIT_PROP_SAVE},
              &CLitQuotation::SetCenterValue);
}

// Until a side is kept, the row gives the y axis that the actor has now. The setter ignores its
// vector, because FindSide is what supplies the side; it only has the measurement placed again.
void LitQuotationRows::AddSide(Table& table) {
    table.Add(
        MakePropertyPrototype<CLitPropVect>(u"Quotation.Side",
                                            {.m_nOff = LIT_PROP_VISIBLE | LIT_PROP_ANIMATABLE}),
        [](CLitQuotation& measurement) {
            return measurement.FindSide().value_or(measurement.GetWorldFrame().GetYAxis());
        },
        [](CLitQuotation& measurement, const sglVec3f&) { measurement.OnGeometryChanged(); });
}

// Acts only on a drawable whose m_scale is unset; with a scale, or without such a drawable, the
// size stays as it is.
void LitQuotationRows::HideOfEllipse(CLitQuotation& measurement, CLitProperty& size) {
    const auto* const drawable = measurement.GetDrawableAs<CLitDrawQuotation>();
    if (!drawable || drawable->m_scale) return;
    size.SetVisible(false);
    size.SetChanged(false); // Texts that quote it have no number, either.
}

LitQuotationRows::Table::Rows
LitQuotationRows::AddAction(Table& table, QStringView key, const LitPropertyLook& look,
                            const std::function<void(CLitQuotation&)>& act) {
    // Reads as false at all times, so the button never appears pressed, and writing false does
    // nothing. The action is copied into the setter because the reference may be to a temporary
    // that ends with the call.
    return table.Add(
        MakePropertyPrototype<CLitPropAction>(key, look), [](CLitQuotation&) { return false; },
        [act](CLitQuotation& measurement, bool pressed) {
            if (pressed) act(measurement);
        });
}

// Fills the choice, selects the present shape and binds it to the measurement. The property itself
// is bound, not a copy as for the strings, so it must not be shared between measurements.
LitRef<CLitIModifier> LitQuotationRows::MakeArrowModifier(CLitQuotation& measurement,
                                                          QStringView key, bool halfArrows) {
    constexpr std::int32_t UP_ARROW_PICTURE = 8, DOWN_ARROW_PICTURE = 9;
    const LitRef<CLitPropEnum> property = MakeLineEndPrototype(
        key, {LIT_MEASURE_ARROW_STYLE, CLitModifierAttach::ATTACH_GROUP}, true);
    const std::int32_t present = measurement.GetLeaderExtremity();
    // One that was chosen before the measurement got its present form is still drawn.
    if (halfArrows || present == LIT_END_UPPER_HALF_ARROW)
        property->AddItemById(LIT_END_UPPER_HALF_ARROW, ROW_UP_ARROW, UP_ARROW_PICTURE);
    if (halfArrows || present == LIT_END_LOWER_HALF_ARROW)
        property->AddItemById(LIT_END_LOWER_HALF_ARROW, ROW_DOWN_ARROW, DOWN_ARROW_PICTURE);
    property->SetValue(std::uint32_t(present));
    constexpr auto set = [](CLitQuotation& owner, CLitPropEnum* shape) {
        owner.SetLeaderExtremity(std::int32_t(shape->GetValue()));
    };
    return LitBind<set>(&measurement, property);
}

// Compares by the id of the key and takes out every match, duplicates included. Empty entries stay
// in the list, and a key that no modifier has changes nothing.
void RemoveModifiers(CLitModifierList& list, std::initializer_list<QStringView> keys) {
    for (const QStringView key : keys) {
        const std::int32_t id = CLitPropIDServer::Instance().GetID(key);
        std::erase_if(list, [id](const LitRef<CLitIModifier>& modifier) {
            return modifier && modifier->GetPropertyID() == id;
        });
    }
}
