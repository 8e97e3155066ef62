/*
 * Declares the multisample state, which has no setters: other settings need a new object.
 */
#pragma once

#include "sgl/state/sglStatelet.h"

/// How samples of a pixel are covered when several are taken.
class sglMSCoverage : public sglStatelet {
public:
    explicit sglMSCoverage(bool invert = false, bool alphaToOne = false,
                           bool alphaToCoverage = false, bool useCoverage = false,
                           float coverage = 1);

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return true; }

private:
    bool m_invert;
    bool m_alphaToOne;
    bool m_alphaToCoverage;
    // The coverage value and the invert flag reach OpenGL only when this is set; the two alpha
    // switches don't depend on it.
    bool m_useCoverage;
    float m_coverage;
};
