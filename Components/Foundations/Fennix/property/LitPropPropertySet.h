#pragma once

#include "Fennix/property/LitProp.h"
#include "Fennix/property/LitPropertySet.h"

extern template class CLitProp<LitRef<CLitPropertySet>>;

/// A property set as a member of another. Copies share the set; a new one holds none.
class CLitPropPropertySet : public CLitProp<LitRef<CLitPropertySet>> {
public:
    using CLitProp::CLitProp;
    ~CLitPropPropertySet() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitPropPropertySet); }
    CLitPropPropertySet* Clone() const override { return new CLitPropPropertySet(*this); }

    void SetSet(const LitRef<CLitPropertySet>& set) { SetValue(set); }
    CLitPropertySet* GetSet() const { return GetValue().get(); }
    void CopySet(const CLitPropPropertySet& source) { CopyFrom(source); }
};
