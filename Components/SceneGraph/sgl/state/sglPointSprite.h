#pragma once

#include "sgl/state/sglBooleanStatelet.h"

/// Points that carry a whole texture each.
class sglPointSprite : public sglBooleanStatelet {
public:
    explicit sglPointSprite(bool on = false)
        : sglBooleanStatelet(sglStateletType::PointSprite, on) {}

    void apply(sglStateCache& cache) const override;
};
