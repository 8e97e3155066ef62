#pragma once

#include "sgl/state/sglStatelet.h"

/// Lets what lies behind show through. Transparent drawables are drawn last, back to front.
class sglTransparency : public sglStatelet {
public:
    enum Mode : int {
        eMULTISAMPLE =
            2, ///< by the share of samples covered: depths are written, nothing is sorted
        eBLENDED = 3,
    };

    explicit sglTransparency(bool on = false);

    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return true; }

    bool isOn() const { return m_on; }
    Mode getMode() const { return m_mode; }

private:
    bool m_on;
    Mode m_mode;
};
