/*
 * Reads a typed date by trying formats in turn and taking the first that parses. The locale's
 * short form comes before year-month-day, and each is tried without a time and then with three
 * forms of it. CompleteYear runs anew for each day format, because the format decides which word
 * of the text is the year.
 */
#include "Fennix/values/LitWrittenDate.h"

#include "Fennix/values/LitTypedSigns.h"

#include <QLocale>
#include <QRegularExpression>

namespace {

/// Puts the century before a year of two digits: people write these for the years around the
/// present one.
QString CompleteYear(const QString& text, const QString& format) {
    constexpr int YEARS_AHEAD = 50;
    static const QRegularExpression s_words(QStringLiteral("\\w+"),
                                            QRegularExpression::UseUnicodePropertiesOption);
    QRegularExpressionMatchIterator words = s_words.globalMatch(text);
    QRegularExpressionMatchIterator fields = s_words.globalMatch(format);
    // Words and fields are paired by position: with d.M.yyyy and 5.3.24, the third pair finds 24
    // to be the year.
    while (words.hasNext() && fields.hasNext()) {
        const QRegularExpressionMatch word = words.next();
        if (!fields.next().captured().startsWith(u'y')) continue;
        const QString year = word.captured();
        if (year.size() != 2 || !year[0].isDigit() || !year[1].isDigit()) break;
        const int latest = QDate::currentDate().year() + YEARS_AHEAD;
        // Picks the century that puts the year in the hundred years ending at the latest one. If
        // that is 2080, 80 gives 2000 / 100 = 20 and so 2080, while 81 gives 1999 / 100 = 19 and
        // so 1981.
        const int century = (latest - year[0].digitValue() * 10 - year[1].digitValue()) / 100;
        // In the digits that the year is written in.
        const int zero = year[0].unicode() - year[0].digitValue();
        // Both digits go in at the same place, so the second digit of the century must be inserted
        // first; the other then pushes it to the right.
        return QString(text)
            .insert(word.capturedStart(), QChar(zero + century % 10))
            .insert(word.capturedStart(), QChar(zero + century / 10));
    }
    return text;
}

} // namespace

QDateTime ReadWrittenDate(QString text, const QLocale& locale) {
    static const QRegularExpression s_years(QStringLiteral("y+"));
    // The word boundaries limit this to exactly dd or MM; a month name such as MMM stays as it is.
    static const QRegularExpression s_zeros(QStringLiteral("\\b(d|M)\\1\\b"));
    QString date = locale.dateFormat(QLocale::ShortFormat);
    date.replace(s_zeros, QStringLiteral("\\1")).replace(s_years, QStringLiteral("yyyy"));
    const QString times[] = {{},
                             u' ' + locale.timeFormat(QLocale::ShortFormat),
                             QStringLiteral(" H:mm"),
                             QStringLiteral(" H:mm:ss")};
    text = WithUsualSigns(text).trimmed();
    // Some locales have a space there that no key types.
    for (const QString& half : {locale.amText(), locale.pmText()})
        text.replace(QString(half).replace(QChar::Nbsp, u' '), half, Qt::CaseInsensitive);
    for (const QString& day : {date, QStringLiteral("yyyy-M-d")})
        for (const QString& time : times) {
            const QDateTime read = locale.toDateTime(CompleteYear(text, day), day + time);
            // The date and time are labelled as universal time without conversion, so the clock
            // reading stays as written.
            if (read.isValid()) return {read.date(), read.time(), Qt::UTC};
        }
    return {};
}
