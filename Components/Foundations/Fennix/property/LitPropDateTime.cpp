/*
 * Compiles the date-and-time property once for all files that include its header.
 */
#include "Fennix/property/LitPropDateTime.h"

#include "Fennix/forms/LitScalarForms.h"

template class CLitProp<QDateTime>;
