#include "Fennix/LitPropUnit.h"

#include "Fennix/LitUnitForm.h"

template class CLitProp<CLitUnit>;
