#include "engine/annotations/labels/LitTextCoverage.h"

#include "engine/annotations/lines/LitCoverageSheet.h"
#include "engine/annotations/lines/LitPrimitiveBatch.h"
#include "engine/geometry/math/LitBBox.h"
#include "engine/vectorize/LitVectorFontServer.h"

#include <QImage>
#include <QPainter>
#include <QTransform>

#include <algorithm>
#include <array>
#include <cstdint>
#include <iterator>
#include <map>
#include <memory>
#include <tuple>
#include <unordered_map>
#include <vector>

namespace {

/// Steps of a pixel that glyphs are painted at, finer than anybody sees.
constexpr int STEPS = 64;

/// How much of each pixel a glyph covers, the lowest row first.
struct PaintedGlyph {
    /// Keeps another one from taking its address.
    std::shared_ptr<const LitGlyphShape> m_shape;
    /// From the pixel in which the pen stands.
    QRect m_area;
    std::vector<std::uint8_t> m_pixels;
};

/// Empty, and at least so large. It stays for all glyphs: a new picture's painter would first have
/// to find out how much memory they take.
QImage& GetCanvas(const QSize& size) {
    static QImage s_canvas;
    // Pictures of other kinds are painted by several threads, which are woken up for each glyph.
    if (s_canvas.size().expandedTo(size) != s_canvas.size())
        s_canvas = QImage(s_canvas.size().expandedTo(size), QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < size.height(); ++y)
        std::fill_n(reinterpret_cast<QRgb*>(s_canvas.scanLine(y)), size.width(), QRgb(0));
    return s_canvas;
}

PaintedGlyph PaintGlyph(const std::shared_ptr<const LitGlyphShape>& shape, double em,
                        const QPointF& pen) {
    const QTransform toPixels = QTransform::fromTranslate(pen.x(), pen.y()).scale(em, em);
    const QRect area = toPixels.mapRect(shape->m_blackBox).toAlignedRect().adjusted(-1, -1, 1, 1);
    QImage& canvas = GetCanvas(area.size());
    QPainter painter(&canvas);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setTransform(toPixels * QTransform::fromTranslate(-area.x(), -area.y()));
    painter.fillPath(shape->m_path, Qt::black);
    painter.end();
    PaintedGlyph glyph{shape, area, {}};
    glyph.m_pixels.reserve(std::size_t(area.width()) * std::size_t(area.height()));
    for (int y = 0; y < area.height(); ++y) {
        const auto* const row = reinterpret_cast<const QRgb*>(canvas.constScanLine(y));
        std::transform(row, row + area.width(), std::back_inserter(glyph.m_pixels),
                       [](QRgb pixel) { return std::uint8_t(qAlpha(pixel)); });
    }
    return glyph;
}

/// The same letters stand in thousands of labels, mostly at one size.
const PaintedGlyph& GetPaintedGlyph(const std::shared_ptr<const LitGlyphShape>& shape, int em,
                                    int penX, int penY) {
    constexpr std::size_t MOST_PIXELS = 8 << 20;
    static std::map<std::tuple<const LitGlyphShape*, int, int, int>, PaintedGlyph> s_glyphs;
    static std::size_t s_nPixels = 0;
    const std::tuple key(shape.get(), em, penX, penY);
    if (const auto known = s_glyphs.find(key); known != s_glyphs.end()) return known->second;
    if (s_nPixels > MOST_PIXELS) {
        s_glyphs.clear();
        s_nPixels = 0;
    }
    const QPointF pen(double(penX) / STEPS, double(penY) / STEPS);
    const auto added = s_glyphs.emplace(key, PaintGlyph(shape, double(em) / STEPS, pen)).first;
    s_nPixels += added->second.m_pixels.size() + sizeof(PaintedGlyph);
    return added->second;
}

/// The first row is the lowest.
QImage PaintCoverage(const LitGlyphLine& line, const QRect& area, float emPixels) {
    QImage image(area.size(), QImage::Format_Alpha8);
    image.fill(0);
    for (const VectorGlyph& glyph : line.m_glyphs) {
        if (glyph.m_shape->m_path.isEmpty()) continue;
        const int x = qRound(glyph.m_position.x * emPixels * STEPS),
                  y = qRound(glyph.m_position.y * emPixels * STEPS);
        // Shifted down, negative numbers keep a share that isn't.
        const PaintedGlyph& painted = GetPaintedGlyph(glyph.m_shape, qRound(emPixels * STEPS),
                                                      x & (STEPS - 1), y & (STEPS - 1));
        const QRect place = painted.m_area.translated(
            QPoint((x - (x & (STEPS - 1))) / STEPS, (y - (y & (STEPS - 1))) / STEPS) -
            area.topLeft());
        const QRect shown = place & QRect(QPoint(), area.size());
        for (int row = shown.top(); row <= shown.bottom(); ++row) {
            const std::uint8_t* const source =
                &painted.m_pixels[std::size_t(row - place.top()) * std::size_t(place.width()) +
                                  std::size_t(shown.left() - place.left())];
            std::uint8_t* const target = image.scanLine(row) + shown.left();
            std::transform(source, source + shown.width(), target, target,
                           [](unsigned added, unsigned present) {
                               return std::uint8_t(added + (255 - added) * present / 255);
                           });
        }
    }
    return image;
}

using CoverageTable =
    std::unordered_multimap<const LitGlyphLine*, std::weak_ptr<const LitTextCoverage>>;

/// Those that labels hold. It stays until the process is gone: some labels live as long.
CoverageTable& GetCoverages() {
    static CoverageTable& coverages = *new CoverageTable;
    return coverages;
}

} // namespace

bool LitTextCoverage::Suits(const CLitBBox& bound, float emPixels) {
    constexpr float LARGEST_EM = 200, LARGEST_SIDE = 2000;
    return emPixels <= LARGEST_EM && bound.GetMaxSize() * emPixels <= LARGEST_SIDE;
}

// With an empty pixel all around.
QRect LitTextCoverage::GetArea(const CLitBBox& bound, float emPixels) {
    const sglVec3f low = bound.min * emPixels, high = bound.max * emPixels;
    return QRectF(QPointF(low.x, low.y), QPointF(high.x, high.y))
        .toAlignedRect()
        .adjusted(-1, -1, 1, 1);
}

std::shared_ptr<const LitTextCoverage>
LitTextCoverage::Get(const std::shared_ptr<const LitGlyphLine>& line, const CLitBBox& bound,
                     float emPixels) {
    CoverageTable& coverages = GetCoverages();
    const auto [first, last] = coverages.equal_range(line.get());
    for (auto known = first; known != last; ++known)
        if (auto coverage = known->second.lock(); coverage && coverage->Serves(emPixels))
            return coverage;
    const std::shared_ptr<const LitTextCoverage> coverage(
        new LitTextCoverage(line, bound, emPixels));
    coverages.emplace(line.get(), coverage);
    return coverage;
}

LitTextCoverage::LitTextCoverage(const std::shared_ptr<const LitGlyphLine>& line,
                                 const CLitBBox& bound, float emPixels)
    : m_line(line),
      m_fEmPixels(emPixels),
      m_area(GetArea(bound, emPixels)),
      m_sheet(LitCoverageSheet::FindOpen(m_area.size())),
      m_place(m_sheet->Add(PaintCoverage(*line, m_area, emPixels))) {}

LitTextCoverage::~LitTextCoverage() {
    CoverageTable& coverages = GetCoverages();
    const auto [first, last] = coverages.equal_range(m_line.get());
    coverages.erase(
        std::find_if(first, last, [](const auto& known) { return known.second.expired(); }));
}

bool LitTextCoverage::Serves(float emPixels) const {
    // Sizes that are worked out from matrices vary a little from frame to frame.
    constexpr float TOLERANCE = 0.004f;
    return std::abs(emPixels - m_fEmPixels) <= TOLERANCE * m_fEmPixels && m_sheet->Serves();
}

bool LitTextCoverage::IsRetired() const { return m_sheet->IsRetired(); }

void LitTextCoverage::Draw() const {
    const auto getCorner = [&](int x, int y) -> LitCoveredCorner {
        const QPoint offset(x * m_area.width(), y * m_area.height());
        const QPoint position = m_area.topLeft() + offset, texel = m_place + offset;
        return {{float(position.x()), float(position.y())}, {float(texel.x()), float(texel.y())}};
    };
    DrawCovered(m_sheet, {getCorner(0, 0), getCorner(1, 0), getCorner(1, 1), getCorner(0, 1)});
}
