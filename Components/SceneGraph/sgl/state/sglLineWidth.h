#pragma once

#include "sgl/state/sglStatelet.h"

/// Width of lines, in pixels.
class sglLineWidth : public sglStatelet {
public:
    explicit sglLineWidth(float width = 1);

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache& cache) const override;
    bool hasUniqueValues() const override { return true; }

    float getWidth() const { return m_width; }
    /// A width that isn't above 0 becomes 1.
    void setWidth(float width);

private:
    float m_width;
};

namespace sgl {

/// Device pixels for one pixel of lines, their dashes, and points: more than one on fine screens
/// and in enlarged pictures. Set it before a view is drawn.
extern float s_pixel_scale;

} // namespace sgl
