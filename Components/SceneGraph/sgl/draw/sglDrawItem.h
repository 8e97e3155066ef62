#pragma once

#include <cstdint>

class sglDrawable;
class sglStateSet;
class sglTransformStateletBase;
struct sglStateTable;

/// One drawable as a cull pass found it. Nothing is owned: items are valid until the next pass.
struct sglDrawItem {
    sglDrawable* drawable;
    const sglStateSet* stateSet;
    const sglStateTable* table;
    const sglTransformStateletBase* transform;
};
