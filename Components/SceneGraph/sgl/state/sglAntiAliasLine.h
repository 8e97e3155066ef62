#pragma once

#include "sgl/state/sglBooleanStatelet.h"

/// Smooth lines. The state cache switches it for each drawable, by what it draws.
class sglAntiAliasLine : public sglBooleanStatelet {
public:
    explicit sglAntiAliasLine(bool on = false)
        : sglBooleanStatelet(sglStateletType::AntiAliasLine, on) {}

    void apply(sglStateCache&) const override {}
};
