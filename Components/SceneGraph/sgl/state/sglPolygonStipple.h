#pragma once

#include "sgl/state/sglStatelet.h"

#include <array>
#include <cstdint>

/// Pattern of holes in filled polygons.
class sglPolygonStipple : public sglStatelet {
public:
    /// 32 rows of 32 bits.
    using Pattern = std::array<std::uint8_t, 128>;

    sglPolygonStipple();

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return true; }

    /// Null switches the stipple off.
    void setPattern(const Pattern* pattern);

private:
    bool m_on = false;
    Pattern m_pattern{};
};
