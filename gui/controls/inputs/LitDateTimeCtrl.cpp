#include "gui/controls/inputs/LitDateTimeCtrl.h"

#include "Fennix/values/LitWrittenDate.h"

#include <QCalendarWidget>
#include <QKeyEvent>
#include <QLineEdit>

CLitDateTimeCtrl::CLitDateTimeCtrl(QWidget* parent) : QDateTimeEdit(parent) {
    setTimeSpec(Qt::UTC);
    setCalendarPopup(true);
    calendarWidget()->installEventFilter(this);
    if (QString format = displayFormat(); !format.contains(QLatin1String("yyyy")))
        setDisplayFormat(format.replace(QLatin1String("yy"), QLatin1String("yyyy")));
    // The toolkit would correct the text whenever the caret reaches another number.
    disconnect(lineEdit(), &QLineEdit::cursorPositionChanged, this, nullptr);
}

bool CLitDateTimeCtrl::eventFilter(QObject* watched, QEvent* event) {
    // From the earliest time nobody finds the present.
    if (event->type() == QEvent::Show && IsBlank()) calendarWidget()->showToday();
    return QDateTimeEdit::eventFilter(watched, event);
}

bool CLitDateTimeCtrl::event(QEvent* event) {
    if (event->type() != QEvent::ShortcutOverride || !IsDiscarding(*event))
        return QDateTimeEdit::event(event);
    event->accept();
    return true;
}

void CLitDateTimeCtrl::keyPressEvent(QKeyEvent* event) {
    if (IsDiscarding(*event)) {
        setDateTime(dateTime());
        if (m_onDone) m_onDone();
        return;
    }
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
        return QAbstractSpinBox::keyPressEvent(event);
    // By itself the field would report the former date, too. Only a blank one that is emptied is
    // reported as it was: it may stand for several dates.
    const bool isBlank = IsBlank();
    if (!TakeEmptyText())
        interpretText();
    else if (isBlank)
        Q_EMIT dateTimeChanged(dateTime());
    event->ignore();
    if (m_onDone) m_onDone();
}

void CLitDateTimeCtrl::focusInEvent(QFocusEvent* event) { QAbstractSpinBox::focusInEvent(event); }

void CLitDateTimeCtrl::focusOutEvent(QFocusEvent* event) {
    TakeEmptyText();
    QDateTimeEdit::focusOutEvent(event);
    lineEdit()->setModified(false); // the date may read as it was typed
}

QValidator::State CLitDateTimeCtrl::validate(QString&, int&) const {
    return QValidator::Acceptable;
}

QDateTime CLitDateTimeCtrl::dateTimeFromText(const QString& text) const {
    QDateTime typed = ReadWrittenDate(text, locale());
    if (!typed.isValid()) return dateTime();
    // The field may leave out the seconds.
    if (typed.time() == ReadWrittenDate(textFromDateTime(dateTime()), locale()).time())
        typed.setTime(dateTime().time());
    return typed;
}

bool CLitDateTimeCtrl::IsDiscarding(const QEvent& event) const {
    return static_cast<const QKeyEvent&>(event).key() == Qt::Key_Escape &&
           text() != (IsBlank() ? specialValueText() : textFromDateTime(dateTime()));
}

bool CLitDateTimeCtrl::TakeEmptyText() {
    if (!lineEdit()->text().isEmpty()) return false;
    setDateTime(minimumDateTime());
    return true;
}
