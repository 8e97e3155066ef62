#include "Fennix/LitPropLogFont.h"

#include "Fennix/LitInterpolators.h"
#include "Fennix/LitLogFontForm.h"

template class CLitProp<CLitLogFont>;

CLitPropLogFont::~CLitPropLogFont() = default;

CLitInterpolator* CLitPropLogFont::CreateInterpolator(int type) const {
    return LitInterpolators<CLitPropLogFont>::Create(type);
}
