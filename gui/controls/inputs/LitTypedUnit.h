#pragma once

#include "Fennix/values/LitUnit.h"

#include <optional>

/// Units as people type them behind numbers.

/// The unit of the same kind that a person means by this abbreviation or name.
std::optional<CLitUnit> FindTypedUnit(CLitUnit unit, const QString& name);

/// What `value` of the typed unit is in the shown one: 3 "cm" are 30 "mm". Nothing when these are
/// neither the same nor two lengths, two angles or two times.
std::optional<double> ConvertTypedUnit(double value, const QString& typed, const QString& shown);
