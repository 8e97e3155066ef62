#pragma once

#include "sgl/state/sglStatelet.h"

/// Asks the draw pools to order drawables by their distance.
class sglDepthSort : public sglStatelet {
public:
    enum Mode : int { eOFF, eFRONT_TO_BACK, eBACK_TO_FRONT };

    explicit sglDepthSort(Mode mode = eOFF);

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache&) const override {}
    bool hasUniqueValues() const override { return false; }

    Mode getMode() const { return m_mode; }
    void setMode(Mode mode);

private:
    Mode m_mode;
};
