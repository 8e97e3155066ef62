#include "gui/controls/inputs/LitDateTimeCtrl.h"

#include <QCalendarWidget>
#include <QKeyEvent>
#include <QLineEdit>
#include <QLocale>
#include <QRegularExpression>

namespace {

/// People write two digits for the years around the present one.
constexpr int YEARS_AHEAD = 50;

/// With or without the time, leading zeros and the century.
QDateTime ReadDateTime(const QString& text, const QLocale& locale) {
    static const QRegularExpression s_years(QStringLiteral("y+"));
    static const QRegularExpression s_zeros(QStringLiteral("\\b(d|M)\\1\\b"));
    QString date = locale.dateFormat(QLocale::ShortFormat);
    date.replace(s_zeros, QStringLiteral("\\1"));
    const QString times[] = {{},
                             u' ' + locale.timeFormat(QLocale::ShortFormat),
                             QStringLiteral(" H:mm"),
                             QStringLiteral(" H:mm:ss")};
    for (const QString& years : {QStringLiteral("yyyy"), QStringLiteral("yy")})
        for (const QString& day : {date.replace(s_years, years), years + QStringLiteral("-M-d")})
            for (const QString& time : times) {
                const QDateTime read = locale.toDateTime(text, day + time);
                if (!read.isValid()) continue;
                const bool isLastCentury =
                    years.size() == 2 &&
                    read.date().year() + 100 <= QDate::currentDate().year() + YEARS_AHEAD;
                return {read.date().addYears(isLastCentury ? 100 : 0), read.time(), Qt::UTC};
            }
    return {};
}

} // namespace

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
    if (IsDiscarding(*event)) return setDateTime(dateTime());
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
    if (m_onReturn) m_onReturn();
}

void CLitDateTimeCtrl::focusInEvent(QFocusEvent* event) { QAbstractSpinBox::focusInEvent(event); }

void CLitDateTimeCtrl::focusOutEvent(QFocusEvent* event) {
    TakeEmptyText();
    QDateTimeEdit::focusOutEvent(event);
}

QValidator::State CLitDateTimeCtrl::validate(QString&, int&) const {
    return QValidator::Acceptable;
}

QDateTime CLitDateTimeCtrl::dateTimeFromText(const QString& text) const {
    QDateTime typed = ReadDateTime(text.trimmed(), locale());
    if (!typed.isValid()) return dateTime();
    // The field may leave out the seconds.
    if (typed.time() == ReadDateTime(textFromDateTime(dateTime()), locale()).time())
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
