#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/values/LitColor.h"
#include "sgl/sglVec.h"

#include <vector>

class CLitRasterSurfaceBase;

/// How a picture is reduced to the colours whose regions are traced.
struct LitTraceColors {
    /// Limited to 2 to 254.
    int m_nCount = 2;
    CLitColor m_background{255, 255, 255};
    /// Pixels of exactly the background's colour belong to no region.
    bool m_bUseBackground = false;
    /// Colours that a computed palette must have.
    std::vector<CLitColor> m_fixed = {};
    /// Its first colours are used; when empty, a palette is computed from the picture.
    std::vector<CLitColor> m_palette = {};
};

/// Turns a picture into the smooth outlines of its regions of equal colour.
class CLitRasterToVector : public CLitObject {
public:
    using Path = std::vector<sglVec3f>;

    std::size_t GetObjectSize() const override { return sizeof(CLitRasterToVector); }

    /// Row 0 of the image is its top. False unless it has 32 bits, and when the user presses
    /// Escape.
    bool Convert(const CLitRasterSurfaceBase& image, const LitTraceColors& colors);

    /// The converted image was a cut-out of a picture of that height, with its upper left corner
    /// at these pixels. Paths are the picture's from now on.
    void PlaceInPicture(int left, int top, int height);

    /// The length of a pixel in the paths.
    /// @{
    float GetScale() const { return m_fScale; }
    void SetScale(float scale) { m_fScale = scale; }
    /// @}
    /// Appends the outer boundary of each region, containers before what they hold, except for the
    /// first, which is taken for the background. Paths are counter-clockwise with y upwards from
    /// the picture's bottom, and don't repeat their first point.
    void GetPaths(std::vector<Path>& paths) const;

private:
    /// In painting order and in pixels from the upper left corner.
    std::vector<std::vector<sglVec2f>> m_outlines;
    int m_nHeight = 0;
    float m_fScale = 1;
};
