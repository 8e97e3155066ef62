#pragma once

#include "gui/controls/inputs/LitLeavingClick.h"
#include "gui/controls/inputs/LitLentKeyboard.h"
#include "gui/controls/inputs/LitNumberText.h"

#include <QLineEdit>
#include <QVariant>

#include <functional>

/// What was typed or pasted into a field of one line, as the field shows it.
QString GetTypedLine(const QLineEdit& field);

/// A field for a whole number of any width, a real number or a text. The first value that it gets
/// decides the type.
class CLitEdit : public QLineEdit {
public:
    explicit CLitEdit(QWidget* parent = nullptr) : QLineEdit(parent) {}

    /// A value of another type is ignored.
    void SetValue(const QVariant& value);
    /// What the text says, within the range; 0 for a text that is no number.
    QVariant GetValue() const;
    void SetValueRange(double minimum, double maximum) { m_range = {minimum, maximum}; }
    /// The value that was set last, as it is shown.
    QString FormatValue() const;

protected:
    /// Gives the value what the text says, in its own type. False for a type that can't be typed.
    virtual bool ReadText(QVariant& value) const;

private:
    QVariant m_value;
    std::optional<LitNumberRange> m_range;
};

/// The field in which a value of the property grid is typed.
class CLitPropListEdit : public CLitEdit {
public:
    using CLitEdit::CLitEdit;

    /// The user has gone elsewhere: the grid takes over what was typed.
    std::function<void()> m_onFinished;

protected:
    void focusOutEvent(QFocusEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    LitLeavingClick m_leavingClick{*this};
    LitLentKeyboard m_lentKeyboard{*this};
};
