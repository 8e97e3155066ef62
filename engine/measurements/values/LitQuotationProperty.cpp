/*
 * Shows a quantity of one part, such as its volume, in a label that stores the number itself.
 * FollowAnchors asks the quantity for the number whenever the anchors are followed, and
 * FormatValue turns what is stored into text. SetValue serves parts that can't tell. The concrete
 * classes differ only in the quantity, on which the unit, the properties and the leader's label
 * depend.
 */
#include "engine/measurements/values/LitQuotationProperty.h"

#include "engine/measurements/base/LitQuotationRows.h"

#include <map>

namespace {

const LitMeasurementRegistrar<CLitQuotationVolume> s_volumeRegistrar{"CLitQuotationVolume"};
const LitMeasurementRegistrar<CLitQuotationArea> s_areaRegistrar{"CLitQuotationArea"};
const LitMeasurementRegistrar<CLitQuotationPipeLength> s_pipeLengthRegistrar{
    "CLitQuotationPipeLength"};

} // namespace

void CLitDrawValue::CopyFrom(const CLitModifiable& source) {
    CLitDrawText::CopyFrom(source);
    // A plain text as source has no number, so the present one stays.
    if (const auto* const other = dynamic_cast<const CLitDrawValue*>(&source))
        m_fValue = other->m_fValue;
}

void CLitQuotationProperty::SetValue(float value) {
    if (Drawable* const drawable = GetDrawableAs<Drawable>()) drawable->m_fValue = value;
    UpdateFromAnchors();
}

void CLitQuotationProperty::FollowAnchors() {
    CLitQuotation::FollowAnchors();
    // Below zero the part can't tell and the stored number stays; zero is taken as a measurement.
    if (const float value = GetQuantity().Measure(*this); value >= 0)
        GetDrawableAs<Drawable>()->m_fValue = value;
}

std::optional<QString> CLitQuotationProperty::FormatValue(const CLitUnitManager& units) const {
    const Drawable* const drawable = GetDrawableAs<Drawable>();
    // No drawable means no number to show, which differs from a number still unknown.
    return drawable ? std::optional(GetQuantity().Format(units, drawable->m_fValue)) : std::nullopt;
}

LitRef<CLitIModifier> CLitQuotationProperty::MakeExtremityEndModifier() {
    // Takes the version of CLitModifierAttach by name, then gives its property the label of this
    // quantity.
    const LitRef<CLitIModifier> modifier = CLitModifierAttach::MakeExtremityEndModifier();
    modifier->GetProperty()->SetLabelId(GetQuantity().m_nEndLabel);
    return modifier;
}

void CLitQuotationProperty::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    GetQuantity().KeepFollowed(*this);
    CLitQuotation::SaveXML(parent, context);
}

const CLitQuotation::Table& CLitQuotationProperty::GetMeasureProperties() const {
    // One function serves all quantities, so the tables are kept by unit and filled when a unit is
    // first asked for.
    static std::map<CLitUnit::Type, Table> s_tables;
    const auto [entry, isNew] = s_tables.try_emplace(GetQuantity().m_nUnit);
    if (isNew) {
        LitQuotationRows::AddLabel(entry->second);
        LitQuotationRows::AddGeometry<Drawable>(entry->second, GetQuantity().MakeProperty(),
                                                &Drawable::m_fValue)
            .When([&quantity = GetQuantity()](CLitQuotation& measurement) {
                return quantity.Measure(measurement) < 0;
            });
    }
    return entry->second;
}
