#pragma once

#include "Fennix/LitProp.h"
#include "Fennix/LitUnit.h"

extern template class CLitProp<CLitUnit>;
