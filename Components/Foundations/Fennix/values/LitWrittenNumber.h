#pragma once

#include <QString>

class CLitUnit;

/// The number that somebody has entered for this one: 23.7, not the 23.700000762939453 that the
/// nearest float is.
double GetWrittenNumber(float value);
inline double GetWrittenNumber(double value) { return value; }

/// With so many decimals; where these say less, as of 1.18e-07, with as many digits.
QString FormatWrittenNumber(double value, int decimals = 6, char separator = '.');

/// Where people write a comma, numbers that stand in no document have one, too. A point where the
/// desktop's sign needs more than a byte.
char GetDecimalSign();

/// A number for people, with that sign. Format and precision are those of QString::number.
QString FormatForPeople(double value, char format = 'g', int precision = 6);

/// What other programs are to read for a number that a document shows: with the desktop's sign
/// instead of the document's. A German spreadsheet takes 2.500 for 2500.
QString GetCopiedNumber(QString shown);

/// Where both signs stand in the number at the front, as in 1.250,50, the first ones part
/// thousands, and go.
QString WithoutThousands(const QString& text);

/// Whether all whole numbers of the engine are whole in this unit, too.
bool KeepsWholeNumbers(const CLitUnit& unit);
