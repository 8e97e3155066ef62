/*
 * Compiles the property templates once for the scalar types and strings, so that files including
 * the headers needn't. The member bodies call LitValueForm, whose scalar forms must therefore be
 * included here.
 */
#include "Fennix/forms/LitScalarForms.h"
#include "Fennix/property/LitPropNumerical.h"

template class CLitProp<bool>;
template class CLitProp<std::uint8_t>;
template class CLitProp<std::int32_t>;
template class CLitProp<std::uint32_t>;
template class CLitProp<CLitLong>;
template class CLitProp<CLitULong>;
template class CLitProp<float>;
template class CLitProp<double>;
template class CLitProp<QString>;

// bool and QString are left out: they get only the plain property.
template class CLitPropNumerical<std::uint8_t>;
template class CLitPropNumerical<std::int32_t>;
template class CLitPropNumerical<std::uint32_t>;
template class CLitPropNumerical<CLitLong>;
template class CLitPropNumerical<CLitULong>;
template class CLitPropNumerical<float>;
template class CLitPropNumerical<double>;
