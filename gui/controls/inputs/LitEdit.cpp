/*
 * Turns the text of a one-line field into a value of a fixed type, and such a value into text.
 * SetValue keeps the value and shows it; GetValue lets ReadText fill a copy from the text, so that
 * asking doesn't change the kept value. The property grid's field adds the moment of reporting:
 * when it loses the keyboard, or after a drop if no such loss is to come.
 */
#include "gui/controls/inputs/LitEdit.h"

#include "Fennix/values/LitWrittenNumber.h"
#include "platform/Prompts.h"
#include "platform/Timers.h"
#include "platform/TypedLine.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// The limit is lowest(), as min() of a floating-point type is its smallest positive number.
template <class Number>
constexpr LitNumberRange RANGE_OF{double(std::numeric_limits<Number>::lowest()),
                                  double(std::numeric_limits<Number>::max())};

/// Nothing for a value that is no number.
std::optional<LitNumberRange> GetRangeOfType(const QVariant& value) {
    switch (value.typeId()) {
    case QMetaType::SChar:
        return RANGE_OF<signed char>;
    case QMetaType::UChar:
        return RANGE_OF<unsigned char>;
    case QMetaType::Short:
        return RANGE_OF<short>;
    case QMetaType::UShort:
        return RANGE_OF<unsigned short>;
    case QMetaType::Int:
        return RANGE_OF<int>;
    case QMetaType::UInt:
        return RANGE_OF<unsigned>;
    case QMetaType::Float:
        return RANGE_OF<float>;
    case QMetaType::Double:
        return RANGE_OF<double>;
    default:
        return {};
    }
}

bool IsRealValue(const QVariant& value) {
    return value.typeId() == QMetaType::Float || value.typeId() == QMetaType::Double;
}

} // namespace

QString GetTypedLine(const QLineEdit& field) {
    return field.echoMode() == QLineEdit::Password ? platform::asPassword(field.text())
                                                   : platform::withoutLineBreak(field.text());
}

void CLitEdit::SetValue(const QVariant& value) {
    if (m_value.isValid() && m_value.metaType() != value.metaType()) return;
    m_value = value;
    setText(FormatValue());
}

QVariant CLitEdit::GetValue() const {
    QVariant value = m_value;
    ReadText(value);
    return value;
}

QString CLitEdit::FormatValue() const {
    if (!GetRangeOfType(m_value)) return m_value.toString();
    constexpr int DECIMALS = 3;
    return FormatForPeople(m_value.toDouble(), 'f', IsRealValue(m_value) ? DECIMALS : 0);
}

bool CLitEdit::ReadText(QVariant& value) const {
    if (value.typeId() == QMetaType::QString) {
        value = text();
        return true;
    }
    const std::optional<LitNumberRange> limits = GetRangeOfType(value);
    if (!limits) return false;
    // Even a whole number is read as a real one, so that its fraction is cut off: 2.7 gives 2,
    // where the kinds for whole numbers would round it to 3.
    double number = ScanNumber(text(), LitNumberKind::Real).value_or(0);
    if (!IsRealValue(value)) number = std::trunc(number);
    if (m_range) number = std::max(m_range->m_fMin, std::min(number, m_range->m_fMax));
    // The type is kept here because the assignment below makes the value a double. The clamp keeps
    // the conversion within the type: without a range of the field, 300 becomes 255 for an
    // unsigned char.
    const QMetaType type = value.metaType();
    value = std::clamp(number, limits->m_fMin, limits->m_fMax);
    return value.convert(type);
}

void CLitPropListEdit::focusOutEvent(QFocusEvent* event) {
    CLitEdit::focusOutEvent(event);
    const platform::TypedWork own;
    if (m_onFinished) m_onFinished();
}

void CLitPropListEdit::dropEvent(QDropEvent* event) {
    CLitEdit::dropEvent(event);
    // A field that people aren't typing in gets no keyboard by a drop, and so loses none later. The
    // other program waits for the end of the drop, and the text may need a message.
    platform::callLater(this, [this] {
        // With the focus, or while it waits for the keyboard, the field has a focus-out still to
        // come, which reports.
        if (!hasFocus() && LitLentKeyboard::FindField() != this && m_onFinished) m_onFinished();
    });
}
