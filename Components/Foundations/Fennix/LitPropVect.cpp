#include "Fennix/LitPropVect.h"

#include "Fennix/LitInterpolators.h"
#include "Fennix/LitVectorForm.h"

template class CLitProp<sglVec3<float>>;

CLitPropVect::~CLitPropVect() = default;

CLitInterpolator* CLitPropVect::CreateInterpolator(int type) const {
    return LitInterpolators<CLitPropVect>::Create(type);
}
