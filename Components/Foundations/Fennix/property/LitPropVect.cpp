/*
 * Holds the shared instantiation of the vector property and creates its interpolators by type.
 */
#include "Fennix/property/LitPropVect.h"

#include "Fennix/forms/LitVectorForm.h"
#include "Fennix/property/LitInterpolators.h"

template class CLitProp<sglVec3<float>>;

CLitPropVect::~CLitPropVect() = default;

CLitInterpolator* CLitPropVect::CreateInterpolator(int type) const {
    return LitInterpolators<CLitPropVect>::Create(type);
}
