/*
 * Promises the link property's template from elsewhere, so includers don't instantiate it.
 */
#pragma once

#include "Fennix/property/LitProp.h"
#include "Fennix/values/LitLink.h"

extern template class CLitProp<CLitLink>;
