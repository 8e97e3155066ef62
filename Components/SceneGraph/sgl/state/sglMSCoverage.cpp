/*
 * Sends the multisample settings to OpenGL. They are fixed by the constructor, and every object
 * has UniqueIndex, even one with the default values.
 */
#include "sgl/state/sglMSCoverage.h"

#include "sgl/base/sglValueName.h"
#include "sgl/sgl.h"

#include <GL/gl.h>

sglMSCoverage::sglMSCoverage(bool invert, bool alphaToOne, bool alphaToCoverage, bool useCoverage,
                             float coverage)
    : sglStatelet(sglStateletType::MSCoverage, UniqueIndex),
      m_invert(invert),
      m_alphaToOne(alphaToOne),
      m_alphaToCoverage(alphaToCoverage),
      m_useCoverage(useCoverage),
      m_coverage(coverage) {}

void sglMSCoverage::print(std::ostream& stream, const std::string& indent) const {
    sglStatelet::print(stream, indent);
    stream << indent << "alpha_to_one: " << sglNameOf(m_alphaToOne) << '\n'
           << indent << "alpha_to_coverage: " << sglNameOf(m_alphaToCoverage) << '\n'
           << indent << "coverage_value_enable: " << sglNameOf(m_useCoverage) << '\n'
           << indent << "sample_coverage_invert: " << sglNameOf(m_invert) << '\n'
           << indent << "coverage_value: " << m_coverage << '\n';
}

void sglMSCoverage::apply(sglStateCache&) const {
    // The function is reached through a pointer, which is null where it isn't available. None of
    // the switches below is touched then, not just the coverage value.
    if (!sgl::glSampleCoverage) return;
    m_alphaToOne ? glEnable(GL_SAMPLE_ALPHA_TO_ONE) : glDisable(GL_SAMPLE_ALPHA_TO_ONE);
    m_alphaToCoverage ? glEnable(GL_SAMPLE_ALPHA_TO_COVERAGE)
                      : glDisable(GL_SAMPLE_ALPHA_TO_COVERAGE);
    if (m_useCoverage) {
        glEnable(GL_SAMPLE_COVERAGE);
        // The value is the share of samples to keep, and inverting takes the others: 0.25 with
        // four samples keeps about one, inverted about three.
        sgl::glSampleCoverage(m_coverage, m_invert);
    } else {
        glDisable(GL_SAMPLE_COVERAGE);
    }
}
