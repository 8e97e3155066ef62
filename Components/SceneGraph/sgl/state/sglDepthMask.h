#pragma once

#include "sgl/state/sglBooleanStatelet.h"

/// Whether drawing writes depths. Transparent drawing can overrule it.
class sglDepthMask : public sglBooleanStatelet {
public:
    explicit sglDepthMask(bool on = true) : sglBooleanStatelet(sglStateletType::DepthMask, on) {}

    void apply(sglStateCache& cache) const override;
};
