#pragma once

#include "sgl/state/sglStatelet.h"

#include <cstdint>

/// Pattern of dashed lines.
class sglLineStipple : public sglStatelet {
public:
    static constexpr std::uint16_t Solid = 0xFFFF;

    explicit sglLineStipple(std::uint16_t pattern = Solid, int factor = 1);

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return true; }

    std::uint16_t getPattern() const { return m_pattern; }
    int getFactor() const { return m_factor; }
    /// Each bit of the pattern stands for `factor` pixels, 1 to 255.
    void setPattern(std::uint16_t pattern, int factor);

private:
    std::uint16_t m_pattern;
    int m_factor;
};
