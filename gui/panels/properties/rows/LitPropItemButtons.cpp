/*
 * Rows edited with a check box, a push button, a colour button or a date field. UpdateControl
 * brings the property's state into the control, and the control's signal takes a new value back
 * through SendValue, which clones the property and passes it to the grid. The handlers capture the
 * row, so it has to outlive its control's signals. Where the selected objects disagree, the
 * control shows no definite value.
 */
#include "gui/panels/properties/rows/LitPropItemButtons.h"

#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropDateTime.h"
#include "gui/controls/inputs/LitColorButton.h"
#include "gui/controls/inputs/LitDateTimeCtrl.h"
#include "gui/panels/properties/LitPropRowView.h"
#include "platform/Texts.h"

#include <QCheckBox>
#include <QSignalBlocker>

#include <functional>

namespace {

constexpr int TEXT_ENABLE = 13512;
constexpr int TEXT_PROCEED = 14388;
constexpr int TEXT_YES = 70045, TEXT_NO = 70046;

class PropColorButton : public CLitColorButtonState {
public:
    /// Also when it is the colour shown: that may be the colour of only one of the objects.
    std::function<void()> m_onChosen;
    // Called without a check, like m_onChosen, so both must be set before the button can be used.
    std::function<void(const std::function<void()>& dialog)> m_open;

protected:
    void OnColourChosen() override { m_onChosen(); }
    void AskForOthers() override {
        m_open([this] { CLitColorButtonState::AskForOthers(); });
    }
    /// A colour that can't be changed can still be seen.
    bool ShowsColour() const override { return IsDeterminate(); }
};

} // namespace

QString CLitPropItemBool::FormatValue() const {
    if (!IsDefined()) return {};
    return platform::text(As<CLitProp<bool>>().GetValue() ? TEXT_YES : TEXT_NO);
}

QWidget* CLitPropItemBool::CreateControl() {
    auto* const box = new QCheckBox(platform::text(TEXT_ENABLE));
    QObject::connect(box, &QCheckBox::clicked, [this] {
        // The new value is derived from the property, not from the box, which has already moved to
        // its next state and may cycle through three. Disagreeing objects all get true; otherwise
        // true becomes false and false becomes true. clicked isn't emitted by setCheckState, so
        // UpdateControl sends nothing back.
        SendValue<CLitProp<bool>>(!IsDefined() || !As<CLitProp<bool>>().GetValue());
    });
    return box;
}

void CLitPropItemBool::UpdateControl() {
    auto& box = static_cast<QCheckBox&>(*GetControl());
    box.setEnabled(IsEditable());
    box.setCheckState(!IsDefined()                      ? Qt::PartiallyChecked
                      : As<CLitProp<bool>>().GetValue() ? Qt::Checked
                                                        : Qt::Unchecked);
}

QWidget* CLitPropItemAction::CreateControl() {
    auto* const button = new QPushButton(platform::text(TEXT_PROCEED));
    // In a dialog, Return could otherwise press this button.
    button->setAutoDefault(false);
    QObject::connect(button, &QPushButton::clicked, [this] { SendValue<CLitProp<bool>>(true); });
    return button;
}

QString CLitColorProp2::FormatValue() const {
    const CLitColor& color = As<CLitPropColor>().GetValue();
    return IsDefined() && color.m_bDefined
               ? QColor(color.m_nRed, color.m_nGreen, color.m_nBlue).name()
               : QString();
}

void CLitColorProp2::OnButtonClick() {
    BeginEdit();
    if (IsEditable()) static_cast<QPushButton*>(GetControl())->showMenu();
}

QWidget* CLitColorProp2::CreateControl() {
    auto* const button = new PropColorButton;
    button->m_open = [this](const auto& dialog) { Open(dialog); };
    button->m_onChosen = [this, button] {
        const CLitColor& former = As<CLitPropColor>().GetValue();
        const QColor& rgb = button->GetColour();
        // The button's red, green and blue are used, while the alpha of the former colour is kept.
        // An invalid colour from the button gives a value with m_bDefined false.
        CLitColor chosen(std::uint8_t(rgb.red()), std::uint8_t(rgb.green()),
                         std::uint8_t(rgb.blue()), former.m_nAlpha);
        chosen.m_bDefined = rgb.isValid();
        if (!IsDefined() || chosen != former) SendValue<CLitPropColor>(chosen);
    };
    return button;
}

void CLitColorProp2::UpdateControl() {
    auto& button = static_cast<PropColorButton&>(*GetControl());
    const CLitColor& color = As<CLitPropColor>().GetValue();
    button.setEnabled(IsEditable());
    button.OfferAutomatic(GetProperty().GetMarks() & LIT_PROP_OPTIONAL);
    button.SetColour(QColor(color.m_nRed, color.m_nGreen, color.m_nBlue));
    // An undefined colour looks the same as disagreeing objects: in both cases the button is
    // indeterminate.
    button.SetDeterminate(IsDefined() && color.m_bDefined);
}

QString CLitPropItemTime::FormatValue() const {
    // The text comes from the field, so a row without a control has none. Trimming turns the blank
    // that stands for no date into an empty text.
    return GetControl() ? static_cast<CLitDateTimeCtrl*>(GetControl())->text().trimmed()
                        : QString();
}

QWidget* CLitPropItemTime::CreateControl() {
    auto* const field = new CLitDateTimeCtrl;
    field->setFrame(false);
    // Without this, dateTimeChanged would come while a date is still being typed, and each step
    // would be sent as an edit.
    field->setKeyboardTracking(false);
    // The earliest time stands for none, and is shown blank.
    field->setSpecialValueText(QStringLiteral(" "));
    QObject::connect(field, &QDateTimeEdit::dateTimeChanged, [this, field](const QDateTime& time) {
        SendValue<CLitProp<QDateTime>>(time == field->minimumDateTime() ? QDateTime() : time);
    });
    // Undo is for the document again after Return and Escape, as it is in other rows.
    field->m_onDone = [this] {
        if (GetOwnerList()) GetOwnerList()->setFocus();
    };
    return field;
}

void CLitPropItemTime::UpdateControl() {
    auto& field = static_cast<CLitDateTimeCtrl&>(*GetControl());
    const QDateTime& time = As<CLitProp<QDateTime>>().GetValue();
    // Date and time are taken over as they read and only labelled UTC, without conversion: 14:30
    // stays 14:30. No date, or disagreeing objects, becomes the minimum, which the change handler
    // turns back into an invalid QDateTime.
    const QDateTime shown = IsDefined() && time.isValid()
                                ? QDateTime(time.date(), time.time(), Qt::UTC)
                                : field.minimumDateTime();
    // setDateTime emits dateTimeChanged, which would send the value just shown back to the grid as
    // an edit.
    const QSignalBlocker quiet(field);
    field.setEnabled(IsEditable());
    if (field.dateTime() != shown) field.setDateTime(shown);
}
