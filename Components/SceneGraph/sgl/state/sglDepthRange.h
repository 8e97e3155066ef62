#pragma once

#include "sgl/state/sglStatelet.h"

/// Part of the depth buffer that drawing uses.
class sglDepthRange : public sglStatelet {
public:
    explicit sglDepthRange(double nearest = 0, double farthest = 1);

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return true; }

    /// Both are clamped to 0..1.
    void set(double nearest, double farthest);

private:
    double m_nearest;
    double m_farthest;
};
