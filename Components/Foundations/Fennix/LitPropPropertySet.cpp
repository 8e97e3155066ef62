#include "Fennix/LitPropPropertySet.h"

#include "Fennix/LitPropertySetForm.h"

template class CLitProp<LitRef<CLitPropertySet>>;

CLitPropPropertySet::~CLitPropPropertySet() = default;
