#pragma once

class CLitProperty;

/// Whether both hold a number that has a unit, and differ by rounding at most: one may have been
/// converted from another unit, or computed from the scale of an object's groups. False for numbers
/// without a unit, such as counts and prices: they are equal or not.
bool LitIsSameNumber(const CLitProperty& one, const CLitProperty& other);
