/*
 * Declares the dithering state, on by default; flag and index come from sglBooleanStatelet.
 */
#pragma once

#include "sgl/state/sglBooleanStatelet.h"

/// Dithering of colours.
class sglDithering : public sglBooleanStatelet {
public:
    explicit sglDithering(bool on = true) : sglBooleanStatelet(sglStateletType::Dithering, on) {}

    void apply(sglStateCache& cache) const override;
};
