#pragma once

#include "sgl/base/sglRef.h"

class CLitLoadContext;
class CLitVornic;
class sglGeode;

namespace platform {
class XmlElement;
}

/// The geometry that the element of a PMI, a set of points or an old redline names; null when it
/// names none or that isn't found. It is read at once, also while the geometry of parts waits:
/// nothing would ask for it later, and a save would go without it.
sglRef<sglGeode> LitLoadLooseGeometry(CLitVornic& core, const platform::XmlElement& element,
                                      CLitLoadContext& context);
