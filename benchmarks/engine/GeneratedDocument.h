#pragma once

#include "engine/document/core/LitVornic.h"

namespace bench {

/// An empty document.
LitRef<CLitVornic> makeCore();
/// The generated parts, in groups of fifty, with names and places.
LitRef<CLitVornic> makeDocument(int parts);

} // namespace bench
