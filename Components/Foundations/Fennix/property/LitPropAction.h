#pragma once

#include "Fennix/property/LitProp.h"

/// A push button in the property grid: pressing it sets the value to true.
class CLitPropAction : public CLitProp<bool> {
public:
    using CLitProp::CLitProp;
    ~CLitPropAction() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitPropAction); }
    CLitPropAction* Clone() const override { return new CLitPropAction(*this); }
};
