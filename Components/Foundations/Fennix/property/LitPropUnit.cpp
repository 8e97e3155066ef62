/*
 * Instantiates the unit property's template once, with its form included.
 */
#include "Fennix/property/LitPropUnit.h"

#include "Fennix/forms/LitUnitForm.h"

template class CLitProp<CLitUnit>;
