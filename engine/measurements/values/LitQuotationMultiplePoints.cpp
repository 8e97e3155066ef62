/*
 * Composes the text of labels that show one total for the parts of all their anchors. The number
 * lives in the drawable: it comes from SetValue, or from the quantity's Measure when the parts can
 * tell. UpdateText then formats it and joins it with the strings around it. A moved part only
 * marks the total as outdated; the next view update or a reader of the modifiers brings it up to
 * date. The concrete classes differ in the quantity they return.
 */
#include "engine/measurements/values/LitQuotationMultiplePoints.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/measurements/base/LitQuotationRows.h"

#include <map>

namespace {

const LitLeadersRegistrar<CLitQuotationVolumeMultiplePoints> s_totalVolumeRegistrar{
    "CLitQuotationVolumeMultiplePoints"};
const LitLeadersRegistrar<CLitQuotationAreaMultiplePoints> s_totalAreaRegistrar{
    "CLitQuotationAreaMultiplePoints"};
const LitLeadersRegistrar<CLitQuotationPipeLengthMultiplePoints> s_totalLengthRegistrar{
    "CLitQuotationPipeLengthMultiplePoints"};

} // namespace

// CLitText is a virtual base, so the most derived class constructs it. That is why each concrete
// class names it again in its own constructor.
CLitQuotationMultiplePoints::CLitQuotationMultiplePoints(CLitVornic* core)
    : CLitText(core), CLitTextMultiplePoints(core) {
    m_bLinkToAnchorPart = false;
}

void CLitQuotationMultiplePoints::SetValue(float value) {
    if (Drawable* const label = GetPointsDrawable()) label->m_fValue = value;
    UpdateText();
}

void CLitQuotationMultiplePoints::SetSymbolString(LitSymbolPlace place, const QString& string) {
    if (CLitDrawText* const label = GetDrawText()) label->SetSymbolString(place, string);
    UpdateText();
}

// The base follows the anchors at once. While a location change is waiting, the measuring is left
// to MeasureNow.
void CLitQuotationMultiplePoints::UpdateFromAnchors() {
    CLitTextMultiplePoints::UpdateFromAnchors();
    if (!m_bMeasureLater) Measure();
}

void CLitQuotationMultiplePoints::OnLocationChanged(CLitKAssyGroup* group,
                                                    CLitPropLocation* location) {
    // Set before the base is called, so that an update of the anchors from in there would not
    // measure yet.
    m_bMeasureLater = true;
    CLitTextMultiplePoints::OnLocationChanged(group, location);
}

void CLitQuotationMultiplePoints::MeasureNow() {
    // Clears the mark as it reads it: ten parts that moved since the last frame cost one
    // measurement, and a second call does nothing.
    if (std::exchange(m_bMeasureLater, false)) Measure();
}

void CLitQuotationMultiplePoints::UpdateForView(const LitViewProjection& projection) {
    MeasureNow();
    CLitTextMultiplePoints::UpdateForView(projection);
}

void CLitQuotationMultiplePoints::Measure() {
    Drawable* const label = GetPointsDrawable();
    // A negative total means that the parts can't tell, and the number given by SetValue stays.
    // Zero is a real total. The text is composed in both cases.
    if (const float total = GetQuantity().Measure(*this); label && total >= 0)
        label->m_fValue = total;
    UpdateText();
}

void CLitQuotationMultiplePoints::SaveXML(const platform::XmlElement& parent,
                                          CLitSaveContext* context) {
    // Goes before the base writes, so that anything it changes in the label is saved too.
    GetQuantity().KeepFollowed(*this);
    CLitTextMultiplePoints::SaveXML(parent, context);
}

void CLitQuotationMultiplePoints::UpdateText() {
    const Drawable* const label = GetPointsDrawable();
    if (!label) return;
    // Without a unit manager the last formatted value stays in use.
    if (const CLitUnitManager* const units = m_pVornic ? m_pVornic->GetUnitManager() : nullptr)
        m_strValue = GetQuantity().Format(*units, label->m_fValue);
    // A hidden number is left out of the label, but GetValueText still returns it.
    QStringList pieces{
        label->GetSymbolString(LIT_SYMBOL_PRE), label->m_bShowText ? m_strValue : QString(),
        label->GetSymbolString(LIT_SYMBOL_MIDDLE), label->GetSymbolString(LIT_SYMBOL_POST)};
    // Drops the empty pieces, which would leave double blanks. With "Sum" before, "3 l" as value
    // and nothing else, the label reads "Sum 3 l".
    pieces.removeAll(QString());
    // Calls the base by name because SetString of this class ignores its argument.
    CLitText::SetString(pieces.join(u' '));
}

const LitPropertyTable<CLitQuotationMultiplePoints>&
CLitQuotationMultiplePoints::GetTotalProperties() const {
    using Total = CLitQuotationMultiplePoints;
    // This function serves all concrete classes, so one static table would mix their quantities.
    // The unit is the key: two quantities with the same unit would share a table, including the
    // number's property. References into a map stay valid when others are added.
    static std::map<CLitUnit::Type, LitPropertyTable<Total>> s_tables;
    const auto [entry, isNew] = s_tables.try_emplace(GetQuantity().m_nUnit);
    LitPropertyTable<Total>& table = entry->second;
    if (!isNew) return table;
    // The lambdas below hold the place by value, since they outlive this loop.
    for (const LitSymbolPlace place : {LIT_SYMBOL_PRE, LIT_SYMBOL_MIDDLE, LIT_SYMBOL_POST})
        table.Add(
            LitQuotationRows::MakeStringPrototype(place, std::uint16_t(13 + 2 * place)),
            [place](Total& total) {
                return total.GetDrawText() ? total.GetDrawText()->GetSymbolString(place)
                                           : QString();
            },
            [place](Total& total, const QString& string) { total.SetSymbolString(place, string); });
    // The number is for editing when the parts can't tell; otherwise the next measurement would
    // replace what was typed.
    table.AddField(GetQuantity().MakeProperty(), &Total::GetPointsDrawable, &Drawable::m_fValue)
        .When([](Total& total) { return total.GetQuantity().Measure(total) < 0; })
        .Then(&Total::UpdateText);
    return table;
}

void CLitQuotationMultiplePoints::GetModifiers(CLitModifierList& list, bool all) {
    if (!all && !IsUpdateEnabled()) return;
    // The list is a reader too, so a waiting measurement is made before the values are taken.
    MeasureNow();
    CLitTextMultiplePoints::GetModifiers(list, all);
    // The base lists the whole text, which is composed here and can't be set.
    RemoveModifiers(list, {u"Text.String"});
    if (all || GetDrawText()) GetTotalProperties().Append(*this, list, all);
}

LitRef<CLitIModifier> CLitQuotationMultiplePoints::FindModifier(std::int32_t id, bool all) {
    MeasureNow();
    const LitRef<CLitIModifier> own = all ? GetTotalProperties().Find(*this, id, true) : nullptr;
    return own ? own : CLitTextMultiplePoints::FindModifier(id, all);
}
