#pragma once

#include <QCalendarWidget>
#include <QDateTimeEdit>
#include <QEvent>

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
};
