/*
 * Declares the culling state, changed through setMode() so that mode and index agree.
 */
#pragma once

#include "sgl/state/sglStatelet.h"

/// Which faces of polygons are left out.
class sglCullMode : public sglStatelet {
public:
    // The values are used as indices, so their order matters: eBACK, the default mode, must stay
    // 0.
    enum Mode : int { eBACK, eOFF, eFRONT, eFRONT_AND_BACK };

    explicit sglCullMode(Mode mode = eBACK);

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return false; }

    Mode getMode() const { return m_mode; }
    void setMode(Mode mode);

private:
    Mode m_mode;
};
