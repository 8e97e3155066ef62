#pragma once

#include "Fennix/LitLink.h"
#include "Fennix/LitProp.h"

extern template class CLitProp<CLitLink>;
