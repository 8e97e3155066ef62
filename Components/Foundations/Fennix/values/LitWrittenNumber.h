#pragma once

#include <QString>

class CLitUnit;

/// The number that somebody has entered for this one: 23.7, not the 23.700000762939453 that the
/// nearest float is.
double GetWrittenNumber(float value);
inline double GetWrittenNumber(double value) { return value; }

/// With so many decimals; where these say less, as of 1.18e-07, with as many digits.
QString FormatWrittenNumber(double value, int decimals = 6, char separator = '.');

/// Whether all whole numbers of the engine are whole in this unit, too.
bool KeepsWholeNumbers(const CLitUnit& unit);
