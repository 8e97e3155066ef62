#pragma once

#include "sgl/state/sglBooleanStatelet.h"

/// Smooth edges of filled polygons: the state cache draws them once more as smooth lines.
class sglAntiAliasPolygon : public sglBooleanStatelet {
public:
    explicit sglAntiAliasPolygon(bool on = false)
        : sglBooleanStatelet(sglStateletType::AntiAliasPolygon, on) {}

    void apply(sglStateCache&) const override {}
};
