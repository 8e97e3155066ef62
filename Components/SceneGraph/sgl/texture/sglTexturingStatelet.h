#pragma once

#include "sgl/state/sglStatelet.h"

/// State of one texture unit: unit 0 by itself, another one through an sglMultiTextureStatelet.
class sglTexturingStatelet : public sglStatelet {
public:
    void apply(sglStateCache& cache) const override { apply(cache, 0); }
    virtual void apply(sglStateCache& cache, unsigned unit) const = 0;
    bool hasUniqueValues() const override { return true; }

protected:
    using sglStatelet::sglStatelet;

    /// Selects the unit that the next texturing calls act on.
    static void selectUnit(unsigned unit);
};
