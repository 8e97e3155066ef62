#pragma once

#include <QDateTime>

class QLocale;

/// The date that somebody has written in the locale's short form, with or without the time, leading
/// zeros and the century, or as 2000-2-29. In universal time; invalid for anything else.
QDateTime ReadWrittenDate(QString text, const QLocale& locale);
