/*
 * Traces the regions of equal colour in a 32-bit picture and hands them out as scaled paths.
 * Convert reduces the picture to one palette index for each pixel, removes specks, traces the
 * regions and lets a shared network smooth and thin out their boundaries. The outlines are kept in
 * pixels with y downwards; height and scale are applied in GetPaths, so both can still change
 * after the conversion.
 */
#include "engine/vectorize/raster/LitRasterToVector.h"

#include "engine/render/images/LitColorReduction.h"
#include "engine/render/images/LitRasterSurfaceBase.h"
#include "engine/vectorize/raster/LitBoundaryNetwork.h"

#include <algorithm>

namespace {

constexpr int MAX_LABELS = 254;
/// In pixels.
constexpr float OUTLINE_TOLERANCE = 0.5f;

void MarkBackground(CLitRasterSurfaceBase& labels, const CLitRasterSurfaceBase& image,
                    const CLitColor& background, int label) {
    const auto rgb =
        std::uint32_t(background.m_nRed << 16 | background.m_nGreen << 8 | background.m_nBlue);
    labels.SetPaletteEntry(label, background);
    for (int y = 0; y < image.GetHeight(); ++y)
        for (int x = 0; x < image.GetWidth(); ++x)
            if ((image.GetPixel(x, y) & 0xFFFFFF) == rgb)
                labels.SetPixel(x, y, std::uint32_t(label));
}

} // namespace

bool CLitRasterToVector::Convert(const CLitRasterSurfaceBase& image, const LitTraceColors& colors) {
    if (!image.IsValid() || image.GetBitsPerPixel() != 32) return false;
    const int count = std::clamp(colors.m_nCount, 2, MAX_LABELS);
    std::vector<CLitColor> palette = colors.m_palette;
    if (palette.empty())
        palette = ComputeDominantColors(image, count, true, colors.m_bUseBackground,
                                        colors.m_background, colors.m_fixed);
    if (palette.empty()) return false;
    palette.resize(std::min(palette.size(), std::size_t(count)));

    CLitRasterSurfaceBase labels;
    labels.MapToPalette(image, palette, true, colors.m_background);
    // The background gets the number after the palette's last possible one. It is at most 254, so
    // it fits in a byte, and TraceRegions skips it because it isn't below the count.
    if (colors.m_bUseBackground) MarkBackground(labels, image, colors.m_background, count);
    labels.RemoveIsolatedPixels();
    labels.RemovePixelPairs();
    const std::optional<std::vector<LitRegionBoundary>> boundaries = TraceRegions(labels, count);
    if (!boundaries) return false;

    CLitBoundaryNetwork network(*boundaries);
    network.SmoothVertices();
    network.KeepTurningPoints();
    network.Simplify(OUTLINE_TOLERANCE);
    // Set only now, so a conversion that fails or is cancelled leaves the former outlines.
    m_outlines = network.GetOutlines();
    m_nHeight = image.GetHeight();
    return true;
}

void CLitRasterToVector::PlaceInPicture(int left, int top, int height) {
    // Shifts add up, so call this once for each conversion. With a top of 20 and a height of 100,
    // a point at y 5 moves to 25, and GetPaths puts it 75 above the bottom.
    for (std::vector<sglVec2f>& outline : m_outlines)
        for (sglVec2f& point : outline)
            point += {float(left), float(top)};
    m_nHeight = height;
}

void CLitRasterToVector::GetPaths(std::vector<Path>& paths) const {
    for (std::size_t i = 1; i < m_outlines.size(); ++i) {
        if (m_outlines[i].size() < 3) continue;
        Path& path = paths.emplace_back();
        for (const sglVec2f& point : m_outlines[i])
            path.push_back({point.x * m_fScale, (float(m_nHeight) - point.y) * m_fScale, 0});
    }
}
