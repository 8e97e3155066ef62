/*
 * Instantiates the set property's template once, with its form included.
 */
#include "Fennix/property/LitPropPropertySet.h"

#include "Fennix/forms/LitPropertySetForm.h"

template class CLitProp<LitRef<CLitPropertySet>>;

CLitPropPropertySet::~CLitPropPropertySet() = default;
