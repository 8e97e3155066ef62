/*
 * Rows for numbers and single-line texts, with or without a slider. LitPropNumber::Read decides
 * which of the two a property is: a number is formatted, parsed, limited and written in the unit
 * shown, and anything else is handled as a string. Typed text goes through OnTyped and slider
 * moves go directly to SendNumber, which writes into a clone and sends it.
 */
#include "gui/panels/properties/rows/LitPropItemEdit.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "Fennix/meta/LitMetaPropertyDef.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/values/LitUnit.h"
#include "Fennix/values/LitWrittenNumber.h"
#include "gui/controls/inputs/LitSliderCtrl.h"
#include "gui/panels/properties/rows/LitPropField.h"
#include "gui/panels/properties/rows/LitPropNumber.h"

#include <QHBoxLayout>

#include <algorithm>

namespace {

constexpr int MOST_DECIMALS = 6;
/// Shares of the width.
constexpr int FIELD_STRETCH = 38, SLIDER_STRETCH = 62;

} // namespace

// Hides a password from those who ask the row for its text. The field itself is filled from
// GetText and masks it by its echo mode.
QString CLitPropItemEdit::FormatValue() const { return IsPassword() ? QString() : GetText(); }

QString CLitPropItemEdit::GetText() const {
    if (!IsDefined()) return {};
    const auto number = LitPropNumber::Read(GetProperty(), GetVornic());
    if (!number) return As<CLitPropString>().GetValue();
    // A copy, so that the precision can be set for display only. Whole numbers get no decimals.
    CLitUnit shown = number->m_quantity;
    shown.m_nPrecision = number->m_bWhole ? 0 : GetDecimals();
    const QString digits =
        IsMetaPropertyName(GetProperty().GetName())
            ? FormatWrittenNumber(number->m_fValue, shown.m_nPrecision, shown.m_cSeparator)
            : shown.FormatConverted(number->m_fValue, false);
    return number->m_unit.isEmpty() ? digits : digits + u' ' + number->m_unit;
}

int CLitPropItemEdit::GetDecimals() const {
    // The minimum is taken before the cast, so a large preference can't overflow int: 9 gives 6, 3
    // stays 3.
    return int(std::min<std::uint32_t>(
        MOST_DECIMALS, CLitPreferences::GetInstance().GetPropertiesValueNbOfDecimal()));
}

QWidget* CLitPropItemEdit::CreateControl() {
    m_pField = new LitPropField([this](const QString& text) { OnTyped(text); });
    if (IsPassword()) m_pField->setEchoMode(QLineEdit::Password);
    return m_pField;
}

void CLitPropItemEdit::UpdateControl() {
    GetControl()->setEnabled(IsEnabled());
    m_pField->setReadOnly(!IsEditable());
    m_pField->m_bNumber = LitPropNumber::Read(GetProperty(), GetVornic()).has_value();
    m_pField->ShowText(IsDefined() ? std::optional(GetText()) : std::nullopt);
}

void CLitPropItemEdit::OnTyped(const QString& text) {
    const auto number = LitPropNumber::Read(GetProperty(), GetVornic());
    if (!number) {
        // Compared with GetText, because FormatValue is empty for a password and would make an
        // unchanged one look new.
        if (!IsDefined() || text != GetText()) SendValue<CLitPropString>(text);
        return;
    }

    const std::optional<double> typed = LitPropNumber::Parse(text, GetProperty(), GetVornic());
    // Text that isn't a number sends nothing; the control is refreshed from the unchanged
    // property.
    if (!typed) return UpdateControl();
    double value = *typed;
    // The lower limit holds whenever there is a range, the upper one only with m_bLimited. For 0
    // to 100, -5 becomes 0 in both cases, while 150 becomes 100 if limited and otherwise stays
    // 150.
    if (const auto& range = number->m_range)
        value =
            std::max(range->m_fMin, number->m_bLimited ? std::min(value, range->m_fMax) : value);
    if (!IsDefined() || value != number->m_fValue) SendNumber(value, false);
}

void CLitPropItemEdit::SendNumber(double value, bool intermediate) {
    const LitRef<CLitProperty> edited = LitClone(GetProperty());
    LitPropNumber::Write(*edited, value, GetVornic());
    Send(edited, intermediate);
}

QWidget* CLitPropItemSliderEdit::CreateControl() {
    QWidget* const field = CLitPropItemEdit::CreateControl();
    m_pSlider = new CLitSliderCtrl;
    m_pSlider->SetValueTip(true);
    // Values are intermediate until the slider reports that it is done.
    m_pSlider->m_onChanged = [this](float value, bool done) { SendNumber(value, !done); };
    m_pSlider->m_onTakenBack = [this] { TakeBack(); };

    auto* const control = new QWidget;
    auto* const layout = new QHBoxLayout(control);
    layout->setContentsMargins(0, 0, 2, 0);
    layout->setSpacing(0);
    // With size hints ignored, the stretch factors alone divide the width: of 200 pixels, the
    // field gets 76 and the slider 124.
    for (QWidget* const part : {field, static_cast<QWidget*>(m_pSlider)}) {
        part->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
        layout->addWidget(part, part == field ? FIELD_STRETCH : SLIDER_STRETCH);
    }
    control->setFocusProxy(field);
    return control;
}

void CLitPropItemSliderEdit::UpdateControl() {
    CLitPropItemEdit::UpdateControl();
    m_pSlider->setEnabled(IsEditable());
    // Each intermediate value comes back here through Send and SetProperty. The field follows it,
    // but the slider must not be moved under the user's hand.
    if (m_pSlider->isSliderDown()) return;

    const auto number = LitPropNumber::Read(GetProperty(), GetVornic());
    // This row is only for numbers with a range; both are dereferenced below.
    assert(number && number->m_range);
    m_pSlider->SetIntegerValues(number->m_bWhole);
    m_pSlider->m_cDecimalSign = number->m_quantity.m_cSeparator;
    m_pSlider->SetValueRange(float(number->m_range->m_fMin), float(number->m_range->m_fMax));
    if (IsDefined())
        m_pSlider->SetValue(float(number->m_fValue));
    else
        m_pSlider->SetDeterminate(false);
}
