#pragma once

#include "sgl/state/sglBooleanStatelet.h"

/// Asks for the bound of the drawable to be drawn too.
class sglHighlight : public sglBooleanStatelet {
public:
    explicit sglHighlight(bool on = false) : sglBooleanStatelet(sglStateletType::Highlight, on) {}

    void apply(sglStateCache&) const override {}
};
