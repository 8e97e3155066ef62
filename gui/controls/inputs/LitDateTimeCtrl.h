#pragma once

#include <QCalendarWidget>
#include <QDateTimeEdit>
#include <QEvent>
#include <QKeyEvent>
#include <QLineEdit>

/// A field for a date and time, with a calendar. Dates have no time zone: the field says universal
/// time, which has every hour of every day.
class CLitDateTimeCtrl : public QDateTimeEdit {
public:
    explicit CLitDateTimeCtrl(QWidget* parent = nullptr) : QDateTimeEdit(parent) {
        setTimeSpec(Qt::UTC);
        setCalendarPopup(true);
        calendarWidget()->installEventFilter(this);
    }

    /// The earliest time stands for none: from there nobody finds the present.
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (event->type() == QEvent::Show && dateTime() == minimumDateTime())
            calendarWidget()->showToday();
        return QDateTimeEdit::eventFilter(watched, event);
    }

    /// Escape is for the field as long as there is something to discard.
    bool event(QEvent* event) override {
        if (event->type() != QEvent::ShortcutOverride || !IsDiscarding(*event))
            return QDateTimeEdit::event(event);
        event->accept();
        return true;
    }

protected:
    void keyPressEvent(QKeyEvent* event) override {
        if (IsDiscarding(*event)) return setDateTime(dateTime());
        if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
            return QDateTimeEdit::keyPressEvent(event);
        // By itself the field would report the former date, too. Only a blank one that is emptied
        // is reported as it was: it may stand for several dates.
        const bool isBlank = dateTime() == minimumDateTime();
        if (!TakeEmptyText())
            interpretText();
        else if (isBlank)
            Q_EMIT dateTimeChanged(dateTime());
        event->ignore();
    }
    void focusOutEvent(QFocusEvent* event) override {
        TakeEmptyText();
        QDateTimeEdit::focusOutEvent(event);
    }

private:
    bool IsDiscarding(const QEvent& event) const {
        const bool isBlank = dateTime() == minimumDateTime();
        return static_cast<const QKeyEvent&>(event).key() == Qt::Key_Escape &&
               text() != (isBlank ? specialValueText() : textFromDateTime(dateTime()));
    }
    /// By itself the field would fill in the former date again.
    bool TakeEmptyText() {
        if (!lineEdit()->text().isEmpty()) return false;
        setDateTime(minimumDateTime());
        return true;
    }
};
