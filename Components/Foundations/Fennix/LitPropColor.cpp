#include "Fennix/LitPropColor.h"

#include "Fennix/LitColorForm.h"
#include "Fennix/LitInterpolators.h"

template class CLitProp<CLitColor>;

CLitPropColor::~CLitPropColor() = default;

CLitInterpolator* CLitPropColor::CreateInterpolator(int type) const {
    return LitInterpolators<CLitPropColor>::Create(type);
}
