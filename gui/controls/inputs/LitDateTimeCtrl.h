#pragma once

#include "gui/controls/inputs/LitLeavingClick.h"
#include "gui/controls/inputs/LitLentKeyboard.h"

#include <QDateTimeEdit>

#include <functional>

/// A field for a date and time, with a calendar. Dates have no time zone: the field says universal
/// time, which has every hour of every day. The earliest time stands for none.
///
/// It is typed into like any other text. By itself the toolkit's field corrects each number before
/// the next one is there: 29 February, or a year of two digits, becomes another date.
class CLitDateTimeCtrl : public QDateTimeEdit {
public:
    explicit CLitDateTimeCtrl(QWidget* parent = nullptr);

    bool eventFilter(QObject* watched, QEvent* event) override;
    /// Escape is for the field as long as there is something to discard.
    bool event(QEvent* event) override;

    /// What was typed is confirmed or discarded.
    std::function<void()> m_onDone;

protected:
    /// No wheel changes a date that people scroll past.
    StepEnabled stepEnabled() const override { return StepNone; }
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    QValidator::State validate(QString& text, int& caret) const override;
    QDateTime dateTimeFromText(const QString& text) const override;

private:
    bool IsBlank() const { return dateTime() == minimumDateTime(); }
    bool IsDiscarding(const QEvent& event) const;
    /// By itself the field would fill in the former date again.
    bool TakeEmptyText();

    LitLeavingClick m_leavingClick{*this};
    LitLentKeyboard m_lentKeyboard{*this};
};
