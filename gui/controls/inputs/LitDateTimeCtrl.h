#pragma once

#include <QDateTimeEdit>

/// A field for a date and time, with a calendar.
class CLitDateTimeCtrl : public QDateTimeEdit {
public:
    explicit CLitDateTimeCtrl(QWidget* parent = nullptr) : QDateTimeEdit(parent) {
        setCalendarPopup(true);
    }
};
