#include "engine/geometry/math/LitPropFrame.h"

template class CLitProp<CLitFrame>;
template class CLitProp<CLitLocation>;
