#pragma once

#include "sgl/state/sglStatelet.h"

/// Moves the depths of what is drawn, so that lines on a surface stay in front of it.
class sglPolygonOffset : public sglStatelet {
public:
    explicit sglPolygonOffset(float factor = 0, float units = 0);

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return true; }

    float getFactor() const { return m_factor; }
    /// Two zeros switch it off.
    void set(float factor, float units);

private:
    bool m_on;
    float m_factor;
    float m_units;
};
