/*
 * Declares a property that holds a colour and inherits its value handling from CLitProp.
 */
#pragma once

#include "Fennix/property/LitProp.h"
#include "Fennix/values/LitColor.h"

extern template class CLitProp<CLitColor>;

/// A colour.
class CLitPropColor : public CLitProp<CLitColor> {
public:
    using CLitProp::CLitProp;
    ~CLitPropColor() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitPropColor); }
    // Overridden so that a copy made through a base pointer keeps this class.
    CLitPropColor* Clone() const override { return new CLitPropColor(*this); }
    CLitInterpolator* CreateInterpolator(int type) const override;
};
