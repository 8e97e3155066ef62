#pragma once

#include "sgl/state/sglStatelet.h"

/// How points shrink and fade with their distance.
class sglPointParameters : public sglStatelet {
public:
    /// The attenuation at a distance d is constant + linear d + quadratic d^2.
    sglPointParameters(float constant, float linear, float quadratic, float fadeThreshold,
                       float minimumSize, float maximumSize);

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return true; }

private:
    float m_attenuation[3];
    float m_fadeThreshold;
    float m_minimumSize;
    float m_maximumSize;
};
