#pragma once

#include "Fennix/object/LitRef.h"

#include <cstdint>

class CLitDrawPolyline;

/// A geometric-tolerancing symbol (1 "Straightness" to 25 "To Be Defined") as a white polyline in
/// the square from -0.5 to 0.5. Null for codes without a symbol: 0, 19 and unknown ones.
LitRef<CLitDrawPolyline> CreateSymbolDrawable(std::int32_t code);
