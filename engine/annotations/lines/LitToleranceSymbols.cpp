/*
 * Keeps the strokes of the tolerancing symbols in a table and turns one entry into a polyline that
 * can be drawn. An entry is a list of strips, and a strip is a row of points joined by lines; arcs
 * are computed, the rest is written out. The table is built on first use and only read afterwards,
 * while each successful call of CreateSymbolDrawable makes a new drawable that shares nothing with
 * the table.
 */
#include "engine/annotations/lines/LitToleranceSymbols.h"

#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/storage/io/LitIO.h"

#include <numbers>

namespace {

using SymbolStrip = std::vector<sglVec2f>;

/// From the x axis counter-clockwise, in equal steps.
SymbolStrip MakeSymbolArc(float radius, int degrees, int step) {
    SymbolStrip strip;
    // The end angle is included when `step` divides `degrees`: 360 in steps of 15 gives 25 points,
    // 180 in steps of 30 gives 7.
    for (int turn = 0; turn <= degrees; turn += step) {
        // The remainder turns 360 into 0, so the last point of a full circle equals the first
        // exactly and rounding leaves no gap.
        const double angle = turn % 360 * std::numbers::pi / 180;
        strip.push_back({radius * float(std::cos(angle)), radius * float(std::sin(angle))});
    }
    return strip;
}

const std::map<std::int32_t, std::vector<SymbolStrip>>& GetSymbolStrips() {
    const auto circle = [](float radius) { return MakeSymbolArc(radius, 360, 15); };
    // clang-format off
    static const SymbolStrip dome = MakeSymbolArc(0.5f, 180, 30),
                             bar{{-0.5f, 0}, {0.5f, 0}},
                             post{{0, 0.5f}, {0, -0.5f}},
                             base{{-0.5f, -0.5f}, {0.5f, -0.5f}},
                             leftSlant{{-0.5f, -0.5f}, {0, 0.5f}},
                             rightSlant{{0, -0.5f}, {0.5f, 0.5f}};
    // The named strips above have to be initialized before this table, which copies them. A closed
    // shape repeats its first point at the end, as number 2 does with (-0.3, 0.2). New shapes have
    // to stay within 0.5 of the origin on both axes.
    static const std::map<std::int32_t, std::vector<SymbolStrip>> symbols{
        // Straightness, flatness, circularity, cylindricity
        {1, {bar}},
        {2, {{{-0.3f, 0.2f}, {0.5f, 0.2f}, {0.3f, -0.2f}, {-0.5f, -0.2f}, {-0.3f, 0.2f}}}},
        {3, {circle(0.5f)}},
        {4, {circle(0.2f), leftSlant, rightSlant}},
        // Profile of a line, of a surface
        {5, {dome}},
        {6, {dome, bar}},
        // Angularity, perpendicularity, parallelism
        {7, {base, {{-0.5f, -0.5f}, {0.3f, 0.5f}}}},
        {8, {base, post}},
        {9, {leftSlant, rightSlant}},
        // Position, concentricity, symmetry
        {10, {circle(0.4f), bar, post}},
        {11, {circle(0.5f), circle(0.3f)}},
        {12, {{{-0.3f, 0.2f}, {0.3f, 0.2f}}, bar, {{-0.3f, -0.2f}, {0.3f, -0.2f}}}},
        // Circular runout, total runout
        {13, {{{-0.2f, -0.5f}, {0.2f, 0.5f}},
              {{-0.1f, 0.2f}, {0.2f, 0.1f}, {0.2f, 0.5f}, {-0.1f, 0.2f}}}},
        {14, {{{-0.45f, -0.5f}, {-0.05f, 0.5f}},
              {{-0.35f, 0.2f}, {-0.05f, 0.1f}, {-0.05f, 0.5f}, {-0.35f, 0.2f}},
              {{0.05f, -0.5f}, {0.45f, 0.5f}},
              {{0.15f, 0.2f}, {0.45f, 0.1f}, {0.45f, 0.5f}, {0.15f, 0.2f}},
              {{-0.45f, -0.5f}, {0.05f, -0.5f}}}},
        // Circled P, M, L and F: projected zone, material conditions, free state
        {15, {circle(0.5f), {{-0.1f, -0.3f}, {-0.1f, 0.3f}, {0.1f, 0.3f}, {0.17f, 0.225f},
                             {0.2f, 0.15f}, {0.17f, 0.075f}, {0.1f, 0}, {-0.1f, 0}}}},
        {16, {circle(0.5f), {{-0.2f, -0.3f}, {-0.2f, 0.3f}, {0, 0}, {0.2f, 0.3f}, {0.2f, -0.3f}}}},
        {17, {circle(0.5f), {{-0.15f, 0.3f}, {-0.15f, -0.2f}, {0.2f, -0.2f}}}},
        {18, {circle(0.5f), {{-0.15f, -0.3f}, {-0.15f, 0.3f}, {0.2f, 0.3f}},
              {{-0.15f, 0.05f}, {0.1f, 0.05f}}}},
        // Diameter, plus-minus, plus, minus, equal, to be defined
        {20, {circle(0.4f), {{0.5f, 0.5f}, {-0.5f, -0.5f}}}},
        {21, {bar, post, base}},
        {22, {bar, post}},
        {23, {bar}},
        {24, {{{0.5f, 0.2f}, {-0.5f, 0.2f}}, {{0.5f, -0.2f}, {-0.5f, -0.2f}}}},
        {25, {{{-0.2f, 0.15f}, {-0.15f, 0.25f}, {-0.05f, 0.325f}, {0.05f, 0.325f}, {0.15f, 0.3f},
               {0.2f, 0.2f}, {0.2f, 0.1f}, {0.1f, 0}, {0, -0.1f}, {0, -0.2f}},
              {{0, -0.3f}, {0, -0.4f}}}},
    };
    // clang-format on
    return symbols;
}

} // namespace

LitRef<CLitDrawPolyline> CreateSymbolDrawable(std::int32_t code) {
    const auto strips = GetSymbolStrips().find(code);
    if (strips == GetSymbolStrips().end()) return nullptr;
    const auto symbol = LitMake<CLitDrawPolyline>();
    symbol->SetName(CLitIO::NewIdString(8));
    symbol->m_bEnabled = true;
    symbol->m_pLineStyle->m_pLineStroke->m_color.SetRGB(255, 255, 255);
    // The points of all strips go into one list, and the counts tell where a strip ends. Number
    // 22, a bar and a post, gives four points and the counts 2 and 2; without the counts the end
    // of the bar would run on into the post.
    for (const SymbolStrip& strip : strips->second) {
        for (const sglVec2f& point : strip)
            symbol->AddPoint2D(point.x, point.y);
        symbol->AddStripCount(std::int32_t(strip.size()));
    }
    // Comes after the colour, the points and the counts have been set.
    symbol->CaptureNeutralSet();
    return symbol;
}
