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

protected:
    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) TakeEmptyText();
        QDateTimeEdit::keyPressEvent(event);
    }
    void focusOutEvent(QFocusEvent* event) override {
        TakeEmptyText();
        QDateTimeEdit::focusOutEvent(event);
    }

private:
    /// By itself the field would fill in the former date again.
    void TakeEmptyText() {
        if (lineEdit()->text().isEmpty()) setDateTime(minimumDateTime());
    }
};
