#pragma once

class CLitVornic;

/// Places of parts that lie nearer to each other than this are the same but for rounding. It grows
/// with the size of the product, also of what is hidden. Looks at all parts: ask once for many.
double LitGetPlaceTolerance(CLitVornic& core);
