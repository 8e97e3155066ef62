#pragma once

#include "sgl/state/sglBooleanStatelet.h"

/// Round, smooth points. The state cache switches it for each drawable, by what it draws.
class sglAntiAliasPoint : public sglBooleanStatelet {
public:
    explicit sglAntiAliasPoint(bool on = false)
        : sglBooleanStatelet(sglStateletType::AntiAliasPoint, on) {}

    void apply(sglStateCache&) const override {}
};
