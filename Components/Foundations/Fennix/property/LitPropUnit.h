/*
 * Promises the unit property's template from elsewhere, so includers don't instantiate it.
 */
#pragma once

#include "Fennix/property/LitProp.h"
#include "Fennix/values/LitUnit.h"

extern template class CLitProp<CLitUnit>;
