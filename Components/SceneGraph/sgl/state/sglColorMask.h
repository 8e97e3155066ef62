/*
 * Declares the state for channel writes. The flags and the index have to change together, so set()
 * is the one way to change them, and the constructor uses it too.
 */
#pragma once

#include "sgl/state/sglStatelet.h"

/// Which channels drawing writes.
class sglColorMask : public sglStatelet {
public:
    explicit sglColorMask(bool red = true, bool green = true, bool blue = true, bool alpha = true);

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return false; }

    void set(bool red, bool green, bool blue, bool alpha);

private:
    bool m_red;
    bool m_green;
    bool m_blue;
    bool m_alpha;
};
