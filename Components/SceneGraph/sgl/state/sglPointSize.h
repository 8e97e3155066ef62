#pragma once

#include "sgl/state/sglStatelet.h"

/// Size of points, in pixels.
class sglPointSize : public sglStatelet {
public:
    explicit sglPointSize(float size = 1);

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return true; }

    float getSize() const { return m_size; }
    /// A size that isn't above 0 becomes 1.
    void setSize(float size);

private:
    float m_size;
};
