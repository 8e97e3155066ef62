/*
 * Compiles the colour property's template once and gets its interpolators from the installed
 * maker, if there is one.
 */
#include "Fennix/property/LitPropColor.h"

#include "Fennix/forms/LitColorForm.h"
#include "Fennix/property/LitInterpolators.h"

template class CLitProp<CLitColor>;

CLitPropColor::~CLitPropColor() = default;

CLitInterpolator* CLitPropColor::CreateInterpolator(int type) const {
    return LitInterpolators<CLitPropColor>::Create(type);
}
