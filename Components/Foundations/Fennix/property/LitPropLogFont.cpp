#include "Fennix/property/LitPropLogFont.h"

#include "Fennix/forms/LitLogFontForm.h"
#include "Fennix/property/LitInterpolators.h"

template class CLitProp<CLitLogFont>;

CLitPropLogFont::~CLitPropLogFont() = default;

CLitInterpolator* CLitPropLogFont::CreateInterpolator(int type) const {
    return LitInterpolators<CLitPropLogFont>::Create(type);
}
