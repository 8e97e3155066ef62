#pragma once

#include <cstdint>
#include <vector>

class CLitModifiable;

/// The ids of what the object returns to when time changes or a view is left: all that is stored
/// and has a value at rest, in ascending order. What isn't stored only tells of other values, as
/// the depth of a cutting plane does of its place: put back, it would change these.
std::vector<std::int32_t> LitGetRestingIds(const CLitModifiable& object);
