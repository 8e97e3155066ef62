/*
 * Declares a property of three floats that can be cloned and interpolated. Its template is
 * instantiated elsewhere, so includers only refer to it.
 */
#pragma once

#include "Fennix/property/LitProp.h"
#include "sgl/sglVec.h"

extern template class CLitProp<sglVec3<float>>;

/// Three numbers: a position, a direction or scales.
class CLitPropVect : public CLitProp<sglVec3<float>> {
public:
    using CLitProp::CLitProp;
    ~CLitPropVect() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitPropVect); }
    CLitPropVect* Clone() const override { return new CLitPropVect(*this); }
    CLitInterpolator* CreateInterpolator(int type) const override;
};
