/*
 * Instantiates the CLitProp template for CLitFrame and for CLitLocation.
 */
#include "engine/geometry/LitPropFrame.h"

template class CLitProp<CLitFrame>;
template class CLitProp<CLitLocation>;
