#include "Fennix/LitPropDateTime.h"

#include "Fennix/LitScalarForms.h"

template class CLitProp<QDateTime>;
