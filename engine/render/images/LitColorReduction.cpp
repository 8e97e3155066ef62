/*
 * Reduces a 32-bit picture to a palette and cleans up the indexed result. ComputeDominantColors
 * samples the surface on two grids, has ColorClusters move its centres through the encoded samples
 * and decodes them into a palette. MapToPalette then writes the index of a near palette colour for
 * each source pixel into an 8-bit surface. The two removal passes compare palette indices, so they
 * come after the mapping. Colours travel as 0x00RRGGBB or as chroma codes, and values compared
 * with each other must be in the same one of these forms.
 */
#include "engine/render/images/LitColorReduction.h"

#include "engine/render/images/LitRasterSurfaceBase.h"
#include "platform/Input.h"

#include <QPoint>
#include <QRgb>

#include <algorithm>
#include <cassert>
#include <cmath>
#include <numbers>
#include <random>
#include <span>

namespace {

constexpr std::size_t MAX_CLUSTERS = 256;
// One less than the palette has entries: of 256 colours passed to MapToPalette the last is left
// out, and no pixel is mapped to index 255.
constexpr std::size_t MAX_MAPPED_COLORS = 255;
// Hue is counted in sectors of 60 degrees, so a hue of 1.5 stands for 90 degrees.
constexpr double SECTOR_ANGLE = std::numbers::pi / 3;

// The alpha byte is 0, which makes the result comparable by == with a pixel masked by RGB_MASK.
std::uint32_t PackColor(const CLitColor& color) {
    return qRgba(color.m_nRed, color.m_nGreen, color.m_nBlue, 0);
}

std::uint32_t PackClamped(double high, double middle, double low) {
    // The fraction is cut off before clamping: 254.9 becomes 254, and -3.2 becomes 0.
    const auto toByte = [](double value) { return std::clamp(int(value), 0, 255); };
    return qRgba(toByte(high), toByte(middle), toByte(low), 0);
}

// Without the square root the order of distances is the same. The largest value, 3 * 255 * 255 =
// 195075, fits easily into an int; alpha is not compared.
int SquaredColorDistance(std::uint32_t a, std::uint32_t b) {
    const int red = qRed(a) - qRed(b), green = qGreen(a) - qGreen(b), blue = qBlue(a) - qBlue(b);
    return red * red + green * green + blue * blue;
}

/// The first of equally near ones.
std::size_t FindNearestColor(std::span<const std::uint32_t> colors, std::uint32_t color) {
    // Stays 0 when there are no colours, so callers with an empty palette get index 0.
    std::size_t nearest = 0;
    int least = std::numeric_limits<int>::max();
    for (std::size_t i = 0; i < colors.size(); ++i)
        if (const int distance = SquaredColorDistance(colors[i], color); distance < least) {
            least = distance;
            nearest = i;
        }
    return nearest;
}

/// The space in which colours are compared.
std::uint32_t EncodeColor(std::uint32_t rgb, bool useChromaCode) {
    // The mask removes the alpha of surface pixels; otherwise equal colours could differ from
    // packed ones.
    return useChromaCode ? RgbToChromaCode(rgb) : rgb & RGB_MASK;
}

/// K-means over encoded colours; the first centres are fixed.
class ColorClusters {
public:
    /// Empty clusters start again at one of the `seeds`, which are not encoded.
    ColorClusters(std::size_t count, const std::vector<std::uint32_t>& fixed,
                  std::vector<std::uint32_t> seeds, bool useChromaCode)
        : m_centers(count),
          m_sums(count),
          m_seeds(std::move(seeds)),
          m_nFixed(fixed.size()),
          m_bChromaCode(useChromaCode) {
        // There must not be more fixed colours than clusters, since they fill the first centres;
        // ComputeDominantColors stops collecting at that number.
        for (std::size_t i = 0; i < m_nFixed; ++i)
            m_centers[i] = EncodeColor(fixed[i], useChromaCode);
    }

    /// One iteration; true when the clusters have settled.
    bool Iterate(const std::vector<std::uint32_t>& samples) {
        // This looks at the sums of the previous call, so it has to run before they are cleared.
        // In the first call they are all zero, and every free centre gets a seed.
        for (std::size_t i = m_nFixed; i < m_centers.size(); ++i)
            if (!m_sums[i].count) m_centers[i] = DrawSeed();
        std::fill(m_sums.begin(), m_sums.end(), Sum());
        // Samples must be encoded like the centres. Fixed centres attract samples too, which keeps
        // the free ones from settling on the same colours.
        for (const std::uint32_t sample : samples)
            m_sums[FindNearestColor(m_centers, sample)].Add(sample);
        bool settled = true;
        for (std::size_t i = m_nFixed; i < m_centers.size(); ++i) {
            const Sum& sum = m_sums[i];
            // An empty cluster has no mean; it keeps its centre until the next call draws a new
            // seed for it.
            const std::uint32_t center = sum.count ? sum.GetMean() : m_centers[i];
            // An empty cluster prevents settling. With fewer distinct samples than free clusters
            // the caller's limit on iterations ends the search; with fixed clusters only, the
            // first call settles.
            settled = settled && sum.count && center == m_centers[i];
            m_centers[i] = center;
        }
        return settled;
    }

    // The result is plain RGB again, whichever form the centres have.
    std::uint32_t GetRgb(std::size_t cluster) const {
        return m_bChromaCode ? ChromaCodeToRgb(m_centers[cluster]) : m_centers[cluster];
    }

private:
    // Channel totals are 64 bits wide, as a large picture can overflow 32 bits: 255 times 20
    // million is 5.1 billion.
    struct Sum {
        std::int64_t red = 0, green = 0, blue = 0, count = 0;

        void Add(std::uint32_t color) {
            red += qRed(color);
            green += qGreen(color);
            blue += qBlue(color);
            ++count;
        }
        // Needs a count above 0. Division cuts off: 10 and 13 give 11. In chroma codes the mean of
        // hues 5.9 and 0.1 lies close to 0, not at 3, because sines and cosines are averaged.
        std::uint32_t GetMean() const {
            return qRgba(int(red / count), int(green / count), int(blue / count), 0);
        }
    };

    // The seeds hold a colour once for each pixel that has it, so frequent colours are drawn more
    // often. Without seeds the centre starts at black.
    std::uint32_t DrawSeed() {
        return EncodeColor(m_seeds.empty() ? 0 : m_seeds[m_random() % m_seeds.size()],
                           m_bChromaCode);
    }

    std::vector<std::uint32_t> m_centers;
    std::vector<Sum> m_sums;
    std::vector<std::uint32_t> m_seeds;
    std::size_t m_nFixed;
    bool m_bChromaCode;
    // The constant start value makes the draws repeatable, and with them the palette.
    std::mt19937 m_random{1};
};

// Takes the pixels at 0, step, 2 * step and so on in both directions, so even a surface smaller
// than the step gives one sample. With step 16, 40 by 40 pixels give 3 * 3 = 9.
std::vector<std::uint32_t> SampleGrid(const CLitRasterSurfaceBase& surface, int step,
                                      bool useChromaCode) {
    std::vector<std::uint32_t> samples;
    for (int y = 0; y < surface.GetHeight(); y += step)
        for (int x = 0; x < surface.GetWidth(); x += step)
            samples.push_back(EncodeColor(surface.GetPixel(x, y), useChromaCode));
    return samples;
}

/// Gives the pixels of a speck the value of the nearest-coloured neighbour, unless one of these has
/// the speck's own value. Offsets count from `at`.
bool AbsorbSpeck(CLitRasterSurfaceBase& surface, const QPoint& at,
                 std::initializer_list<QPoint> speck, std::initializer_list<QPoint> neighbours) {
    const auto read = [&](const QPoint& offset) {
        return surface.GetPixel(at.x() + offset.x(), at.y() + offset.y());
    };
    // The values read here are palette indices, not colours.
    const std::uint32_t own = read({});
    const auto isOwn = [&](const QPoint& offset) { return read(offset) == own; };
    if (std::ranges::any_of(neighbours, isOwn) || !std::ranges::all_of(speck, isOwn)) return false;
    // Nearness is measured between the palette's colours, because neighbouring indices need not
    // look alike.
    const std::uint32_t color = PackColor(surface.GetPaletteColor(own));
    const std::uint32_t nearest = read(std::ranges::min(neighbours, {}, [&](const QPoint& offset) {
        return SquaredColorDistance(PackColor(surface.GetPaletteColor(read(offset))), color);
    }));
    // The replacement has been chosen before this first write, so overwriting the speck can't
    // influence it.
    for (const QPoint& offset : speck)
        surface.SetPixel(at.x() + offset.x(), at.y() + offset.y(), nearest);
    return true;
}

} // namespace

// The least channel tells which pair of sectors the colour lies in, and the difference of the
// other two shifts the hue from the middle of that pair. For (1, 0.5, 0) blue is least: 1 - 0.5 /
// 1 = 0.5, which is orange. Pure red comes out as 6, not 0.
sglVec3f RgbToHsv(const sglVec3f& rgb) {
    const auto [red, green, blue] = rgb;
    const auto [least, most] = std::minmax({red, green, blue});
    // Greys have no hue, and the divisions below would be by zero.
    if (least == most) return {0, 0, most};
    const auto [sector, slope] = red == least     ? std::pair(3.0f, green - blue)
                                 : green == least ? std::pair(5.0f, blue - red)
                                                  : std::pair(1.0f, red - green);
    return {sector - slope / (most - least), (most - least) / most, most};
}

sglVec3f HsvToRgb(const sglVec3f& hsv) {
    const auto [hue, saturation, value] = hsv;
    const int sector = int(hue);
    // The middle channel rises through even sectors and falls through odd ones. Hue 0.5 at full
    // saturation and value gives share 0.5, hence (1, 0.5, 0).
    const float share = sector % 2 ? hue - float(sector) : 1 - (hue - float(sector));
    const float least = (1 - saturation) * value, middle = (1 - share * saturation) * value;
    const sglVec3f colors[] = {{value, middle, least}, {middle, value, least},
                               {least, value, middle}, {least, middle, value},
                               {middle, least, value}, {value, least, middle}};
    // Sector 6 is let in because RgbToHsv returns 6 for pure red; the remainder leads it back to
    // the first entry.
    return sector >= 0 && sector <= 6 ? colors[sector % 6] : sglVec3f();
}

// The value stays between 0 and 255, as saturation and hue are ratios that don't depend on the
// scale. Pure red has angle 0 and radius 127 and becomes 0xFF80FF; greys have 128 in the first two
// bytes.
std::uint32_t RgbToChromaCode(std::uint32_t rgb) {
    const auto [hue, saturation, value] =
        RgbToHsv({float(qRed(rgb)), float(qGreen(rgb)), float(qBlue(rgb))});
    const double angle = hue < 6 ? hue * SECTOR_ANGLE : 0, radius = saturation * 127.0;
    return PackClamped(radius * std::cos(angle) + 128, radius * std::sin(angle) + 128, value);
}

std::uint32_t ChromaCodeToRgb(std::uint32_t code) {
    const double cosine = qRed(code) - 128, sine = qGreen(code) - 128;
    // The arc tangent gives -3 to 3 sectors; adding 6 and taking the remainder makes that 0 to 6.
    // Straight down, -1.5 becomes 4.5.
    const double hue = std::fmod(std::atan2(sine, cosine) / SECTOR_ANGLE + 6, 6);
    // A byte of 0 stands for -128, slightly beyond the radius of 127, so the saturation is limited
    // to 1.
    const double saturation = std::min(1.0, std::hypot(sine, cosine) / 127);
    const sglVec3f rgb = HsvToRgb({float(hue), float(saturation), float(qBlue(code))});
    return PackClamped(rgb.x, rgb.y, rgb.z);
}

std::vector<CLitColor> ComputeDominantColors(const CLitRasterSurfaceBase& surface, int count,
                                             bool useChromaCode, bool excludeBackground,
                                             const CLitColor& background,
                                             const std::vector<CLitColor>& fixedColors) {
    if (surface.GetBitsPerPixel() != 32 || count <= 0) return {};
    const std::size_t size = std::min(std::size_t(count), MAX_CLUSTERS);
    std::vector<std::uint32_t> fixed;
    const auto isFixed = [&](std::uint32_t rgb) { return std::ranges::count(fixed, rgb) > 0; };
    // Duplicates are dropped, so a fixed colour can stand further to the front in the palette than
    // in the list passed in.
    for (const CLitColor& color : fixedColors)
        if (fixed.size() < size && !isFixed(PackColor(color))) fixed.push_back(PackColor(color));

    // Every pixel is a candidate, in plain RGB, since DrawSeed does the encoding.
    std::vector<std::uint32_t> seeds = SampleGrid(surface, 1, false);
    // This affects only where clusters start. Background pixels still count as samples below and
    // can attract centres.
    std::erase_if(seeds, [&](std::uint32_t rgb) {
        return isFixed(rgb) || (excludeBackground && rgb == PackColor(background));
    });
    ColorClusters clusters(size, fixed, std::move(seeds), useChromaCode);

    // A coarse grid of pixels finds the clusters, a fine one settles them.
    for (const auto& [step, iterations] : {std::pair(16, 20), {4, 100}}) {
        // The clusters carry on with the centres from the coarse grid. For 640 by 480 pixels that
        // grid has 40 * 30 = 1200 samples, the fine one 160 * 120 = 19200.
        const std::vector<std::uint32_t> samples = SampleGrid(surface, step, useChromaCode);
        for (int i = 0; i < iterations; ++i) {
            // Asked before each iteration; a half-finished palette is not returned.
            if (platform::escapeWaiting()) return {};
            if (clusters.Iterate(samples)) break;
        }
    }

    std::vector<CLitColor> palette(MAX_CLUSTERS, CLitColor(0, 0, 0));
    for (std::size_t i = 0; i < size; ++i) {
        // The way to the chroma code and back is not exact.
        const std::uint32_t rgb = i < fixed.size() ? fixed[i] : clusters.GetRgb(i);
        palette[i].SetRGB(std::uint8_t(qRed(rgb)), std::uint8_t(qGreen(rgb)),
                          std::uint8_t(qBlue(rgb)));
    }
    return palette;
}

void CLitRasterSurfaceBase::MapToPalette(const CLitRasterSurfaceBase& source,
                                         std::span<const CLitColor> colors, bool useChromaCode,
                                         const CLitColor& background) {
    // Resizing this surface would destroy the pixels still to be read if it were the source as
    // well.
    assert(&source != this);
    if (!Resize(source.m_nWidth, source.m_nHeight, 8)) return;
    SetGreyPalette();
    std::vector<std::uint32_t> codes;
    for (const CLitColor& color : colors.first(std::min(colors.size(), MAX_MAPPED_COLORS))) {
        // Palette entries and codes are filled in step, so an index found among the codes is valid
        // in the palette.
        SetPaletteEntry(int(codes.size()), color);
        codes.push_back(EncodeColor(PackColor(color), useChromaCode));
    }
    const std::uint32_t backgroundRgb = PackColor(background);
    // The background is matched in plain RGB even when the other colours are compared by chroma
    // code.
    const std::size_t backgroundIndex =
        FindNearestColor(std::span(m_palette).first(codes.size()), backgroundRgb);
    // Rendered pictures have long runs of one colour.
    std::uint32_t lastRgb = backgroundRgb;
    std::size_t index = backgroundIndex;
    for (int y = 0; y < m_nHeight; ++y)
        for (int x = 0; x < m_nWidth; ++x) {
            // Without its alpha the pixel can be compared with the packed background.
            const std::uint32_t rgb = source.GetPixel(x, y) & RGB_MASK;
            if (rgb == backgroundRgb)
                index = backgroundIndex;
            else if (rgb != lastRgb)
                index = FindNearestColor(codes, EncodeColor(rgb, useChromaCode));
            lastRgb = rgb;
            SetPixel(x, y, std::uint32_t(index));
        }
}

// Works in place, so later pixels see earlier replacements. Only the four pixels that share an
// edge count: a diagonal line one pixel wide consists of isolated pixels.
void CLitRasterSurfaceBase::RemoveIsolatedPixels() {
    for (int y = 0; y < m_nHeight; ++y)
        for (int x = 0; x < m_nWidth; ++x)
            AbsorbSpeck(*this, {x, y}, {{0, 0}}, {{1, 0}, {-1, 0}, {0, -1}, {0, 1}});
}

// The pair to the right is tried first, and the one in the next row only if nothing was absorbed.
// The six offsets are the pixels that share an edge with the pair. Single pixels stay, since both
// pixels of a pair must have the same value.
void CLitRasterSurfaceBase::RemovePixelPairs() {
    for (int y = 0; y < m_nHeight; ++y)
        for (int x = 0; x < m_nWidth; ++x)
            if (!AbsorbSpeck(*this, {x, y}, {{0, 0}, {1, 0}},
                             {{2, 0}, {-1, 0}, {0, -1}, {0, 1}, {1, -1}, {1, 1}}))
                AbsorbSpeck(*this, {x, y}, {{0, 0}, {0, 1}},
                            {{1, 0}, {0, -1}, {-1, 0}, {-1, 1}, {1, 1}, {0, 2}});
}
