#pragma once

#include "Fennix/property/LitProp.h"
#include "Fennix/values/LitLogFont.h"

extern template class CLitProp<CLitLogFont>;

/// A font.
class CLitPropLogFont : public CLitProp<CLitLogFont> {
public:
    using CLitProp::CLitProp;
    ~CLitPropLogFont() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitPropLogFont); }
    CLitPropLogFont* Clone() const override { return new CLitPropLogFont(*this); }
    CLitInterpolator* CreateInterpolator(int type) const override;
};
