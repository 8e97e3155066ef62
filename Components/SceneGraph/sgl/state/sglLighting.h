#pragma once

#include "sgl/state/sglBooleanStatelet.h"

/// Whether lights and materials colour what is drawn.
class sglLighting : public sglBooleanStatelet {
public:
    explicit sglLighting(bool on = false) : sglBooleanStatelet(sglStateletType::Lighting, on) {}

    void apply(sglStateCache& cache) const override;
};
