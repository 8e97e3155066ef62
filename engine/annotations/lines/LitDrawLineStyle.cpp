/*
 * Turns the strokes of a line style into OpenGL state: colour, line width, point size and stipple.
 * The Apply methods choose stroke, colour and width and pass them to ApplyStroke, which needs a
 * current viewport and returns the width for the caller to reckon with. Dashes come from a fixed
 * table or from custom lengths, which are sampled into the 16 bits that OpenGL takes. The methods
 * change the current context and leave it so; they also note in m_bBorderPass whether the border
 * was applied last.
 */
#include "engine/annotations/lines/LitDrawLineStyle.h"

#include "engine/scene/drawn/LitPaperScale.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/viewport/LitDC.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "Fennix/forms/LitXml.h"

#include <QRegularExpression>
#include <QStringList>

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include <GL/gl.h>

namespace {

// The two arguments of glLineStipple: each bit of the pattern lasts for as many pixels as the
// factor says.
struct TableStipple {
    std::uint16_t m_nPattern;
    std::int32_t m_nFactor;
};

// The array's size comes from the enumeration. If that grew without a new row here, the last entry
// would be zero, a pattern that draws nothing.
constexpr std::array<TableStipple, LIT_STIPPLE_PATTERN_COUNT> TABLE_STIPPLES{
    {{0xFFFF, 1}, {0xFF00, 1}, {0xFCFC, 2}, {0xFC30, 2}, {0xFFF0, 2}, {0xCCCC, 1}, {0xF3FF, 2}}};

/// Length of one bit of a table pattern on paper.
constexpr float STIPPLE_BIT_MILLIMETRES = 0.37125f;

bool IsTablePattern(std::int32_t index) { return index >= 0 && index < LIT_STIPPLE_PATTERN_COUNT; }

const TableStipple& GetTableStipple(std::int32_t index) {
    // An index outside the table gets the first entry.
    return TABLE_STIPPLES[IsTablePattern(index) ? std::size_t(index) : 0];
}

std::uint8_t ScaleAlpha(std::uint8_t alpha, float opacity) {
    // Alpha 200 becomes 100 at an opacity of 0.5, and is held at 255 at 2, where the conversion to
    // 8 bits would otherwise overflow. Zero, negative and NaN opacities give 0.
    return opacity > 0 ? std::uint8_t(std::min(float(alpha) * opacity, 255.0f)) : 0;
}

std::int32_t RoundStippleFactor(float factor) {
    constexpr float LARGEST = 256;
    // OpenGL takes whole factors from 1 to 256. 2.6 becomes 3, and anything below 1, or NaN,
    // becomes 1.
    return factor >= 1 ? std::int32_t(std::min(factor, LARGEST) + 0.5f) : 1;
}

void ApplyStipple(const CLitDrawLineStippleStyle& stroke, bool onPaper) {
    if (!stroke.m_bCustom && stroke.m_nPattern == 0) return glDisable(GL_LINE_STIPPLE);
    std::uint16_t pattern = GetStipplePattern(stroke.m_nPattern);
    std::int32_t factor = GetStippleFactor(stroke.m_nPattern);
    if (stroke.m_bCustom) {
        // Custom dashes are lengths on paper, so the scale is the number of drawn pixels in one
        // millimetre.
        stroke.GetGLStipple(pattern, factor, PaperToDrawnPixels(1));
    } else if (onPaper) {
        // Where a bit's length on paper makes 1.485 pixels, a table factor of 2 gives 2.97 and is
        // rounded to 3. The thinning has to come before the rounding, which would raise small
        // factors to 1 and stretch the dashes.
        float scaled = float(factor) * PaperToDrawnPixels(STIPPLE_BIT_MILLIMETRES);
        FitStippleFactor(pattern, scaled);
        factor = RoundStippleFactor(scaled);
    } else {
        // Keeps the table's size in screen pixels: if one of them covers 3 drawn pixels, a factor
        // of 2 becomes 6.
        factor *= RoundStippleFactor(ScreenToDrawnPixels(1));
    }
    glEnable(GL_LINE_STIPPLE);
    glLineStipple(factor, pattern);
}

float ApplyStroke(const CLitDrawLineStippleStyle& stroke, const CLitColor& color, float millimetres,
                  bool stippleOnPaper) {
    if (!CLitDC::GetCurrent().GetViewport()) return 0;
    ApplyColorGL(color);
    const float wanted = PaperToDrawnPixels(millimetres);
    float width = wanted;
    ClampLineWidth(width);
    glLineWidth(width);
    glPointSize(width);
    ApplyStipple(stroke, stippleOnPaper);
    // Returns the larger of the two widths. If 30 pixels are wanted and the driver allows 10,
    // OpenGL is set to 10 but the caller learns 30; a wish for 0.3 that was raised to 1 returns 1.
    return std::max(wanted, width);
}

CLitColor WithOpacity(CLitColor color, float opacity) {
    color.m_nAlpha = ScaleAlpha(color.m_nAlpha, opacity);
    return color;
}

} // namespace

std::uint16_t GetStipplePattern(std::int32_t index) { return GetTableStipple(index).m_nPattern; }

std::int32_t GetStippleFactor(std::int32_t index) { return GetTableStipple(index).m_nFactor; }

void FitStippleFactor(std::uint16_t& pattern, float& factor) {
    // From 0.5 on, the factor rounds to at least 1 without much distortion. Below that, every
    // second or fourth bit is kept and the factor grows to match, so the period keeps its length:
    // 0xFF00 at 0.3 becomes 0xF0F0 at 0.6, both repeating after 4.8 pixels.
    if (factor >= 0.5f) return;
    const int stride = factor < 0.25f ? 4 : 2;
    unsigned thinned = 0;
    for (int bit = 0; bit < 16; ++bit)
        thinned |= (pattern >> (bit * stride % 16) & 1u) << bit;
    pattern = std::uint16_t(thinned);
    factor *= float(stride);
}

void ClampLineWidth(float& width) {
    // All contexts of the process belong to one driver.
    static GLint s_least = 0, s_most = 0;
    // Asked once, with a context current; a largest width of 0 means that there is no answer yet.
    // Lines and points get the same width, so the range is what both allow: points up to 63 and
    // lines up to 10 give 10.
    if (s_most == 0) {
        GLint points[2] = {}, lines[2] = {};
        glGetIntegerv(GL_POINT_SIZE_RANGE, points);
        glGetIntegerv(GL_LINE_WIDTH_RANGE, lines);
        s_least = std::max({points[0], lines[0], 1});
        s_most = std::min(points[1], lines[1]);
    }
    width = std::fmax(std::fmin(width, float(s_most)), float(s_least));
}

void ApplyColorGL(const CLitColor& color, float opacity) {
    glColor4ub(color.m_nRed, color.m_nGreen, color.m_nBlue, ScaleAlpha(color.m_nAlpha, opacity));
}

// Strokes

QString CLitDrawLineStippleStyle::GetDashText() const {
    QStringList words;
    for (const float dash : m_vDashes) {
        // One decimal is used if it reads back as the same float, as for 0.5. A dash of 0.25 would
        // change, so it is written exactly.
        const QString tenths = QString::number(double(dash), 'f', 1);
        words.append(tenths.toFloat() == dash ? tenths : QString::fromStdString(FormatExact(dash)));
    }
    return words.join(u' ');
}

// Takes the number at the start of each word and skips words without one, then returns the text in
// its normal form: "3_1.5mm" gives "3.0 1.5". A hyphen separates words, so no dash is negative.
QString CLitDrawLineStippleStyle::SetDashText(const QString& text) {
    static const QRegularExpression separators(QStringLiteral("[ ,;_-]"));
    static const QRegularExpression number(QStringLiteral(R"(^\+?(\d+\.?\d*|\.\d+)([eE]\+?\d+)?)"));
    m_vDashes.clear();
    for (const QString& word : text.split(separators, Qt::SkipEmptyParts)) {
        bool read = false;
        const float dash = number.match(word).captured().toFloat(&read);
        if (read) m_vDashes.push_back(dash);
    }
    return GetDashText();
}

void CLitDrawLineStippleStyle::SetPattern(std::int32_t pattern) {
    // An index outside the table changes nothing. Switching to another table pattern ends the use
    // of custom dashes.
    if (pattern == m_nPattern || !IsTablePattern(pattern)) return;
    m_nPattern = pattern;
    m_bCustom = false;
}

// Samples one period of the dashes at 16 even steps; dashes with an even index are drawn, the
// others are gaps. For 3 and 1 the period is 4, and samples 0 to 11 lie within the first dash,
// which gives 0x0FFF. A single 2 counts as 2 and 2 and gives 0x00FF.
void CLitDrawLineStippleStyle::ComputeDashBits(std::uint16_t& pattern, float& total) const {
    std::vector<float> dashes = m_vDashes;
    // Of an odd number, each is drawn in one turn and skipped in the next.
    if (dashes.size() % 2) dashes.insert(dashes.end(), m_vDashes.begin(), m_vDashes.end());
    total = std::accumulate(dashes.begin(), dashes.end(), 0.0f);
    pattern = 0xFFFF;
    // Without dashes, or with a sum of 0, the line is solid and the total tells the caller so.
    if (!(total > 0)) return;
    std::size_t dash = 0;
    float end = dashes[0];
    pattern = 0;
    std::vector<bool> isSampled(dashes.size());
    for (int sample = 0; sample < 16; ++sample) {
        const float position = float(sample) * total / 15;
        // Of dashes that end at the same place the last one counts.
        while (dash + 1 < dashes.size() && (end < position || dashes[dash + 1] == 0))
            end += dashes[++dash];
        // Lines begin with the lowest bit.
        pattern = std::uint16_t(pattern | (dash % 2 == 0) << sample);
        isSampled[dash] = true;
    }
    // Dots and short gaps may lie between two samples.
    float start = 0;
    // Gives each dash or gap that no sample met the bit nearest its middle. For 10, 2, 0.5 and 2.5
    // the samples lie at 0 to 15 and miss the dot from 12 to 12.5; its middle, 12.25, sets bit 12,
    // and 0x07FF becomes 0x17FF.
    for (dash = 0; dash < dashes.size(); start += dashes[dash++]) {
        if (isSampled[dash] || !(dashes[dash] > 0)) continue;
        const int bit = 1 << std::lround((start + dashes[dash] / 2) * 15 / total);
        pattern = std::uint16_t(dash % 2 == 0 ? pattern | bit : pattern & ~bit);
    }
}

void CLitDrawLineStippleStyle::GetGLStipple(std::uint16_t& pattern, std::int32_t& factor,
                                            float scale) const {
    float total = 0;
    ComputeDashBits(pattern, total);
    // The period is spread over 16 bits: a total of 4 at a scale of 10 makes 40 pixels, or 2.5 a
    // bit, which rounds to 3.
    float bit = total > 0 ? total * scale / 16 : 1;
    FitStippleFactor(pattern, bit);
    factor = RoundStippleFactor(bit);
}

// Styles

CLitColor CLitDrawLineStyle::GetPassColor(const CLitColor& color, float opacity) {
    const CLitDC& dc = CLitDC::GetCurrent();
    const bool marked = dc.m_nPass == LIT_PASS_SELECTION || dc.m_nPass == LIT_PASS_HIGHLIGHT;
    const CLitViewport* const viewport = marked ? dc.GetViewport() : nullptr;
    if (!viewport || !viewport->GetManager()) return WithOpacity(color, opacity);
    const CLitViewportPropSet& settings = CLitViewportPropSet::Of(viewport->GetVornic());
    // A selected line gets the selection colour whatever its opacity; a highlighted one gets the
    // preferences' intensity instead of the opacity passed in. In other passes, or without a
    // viewport and its manager, the stroke's own colour counts.
    if (dc.m_nPass == LIT_PASS_SELECTION)
        return CLitColor(settings.GetSelectionColor().GetColorRef());
    return WithOpacity(settings.GetHighLightColor(),
                       float(CLitPreferences::GetInstance().GetImageIntensityFactor()));
}

float CLitDrawLineStyle::ApplyStrokeGL(const CLitDrawLineStippleStyle& stroke, float opacity,
                                       bool scaleStipple) {
    const std::int32_t pass = CLitDC::GetCurrent().m_nPass;
    // Blending lets the alpha of the marking colour take effect. It stays enabled after the call.
    if (pass == LIT_PASS_SELECTION || pass == LIT_PASS_HIGHLIGHT) glEnable(GL_BLEND);
    return ApplyStroke(stroke, GetPassColor(stroke.m_color, opacity), stroke.m_fWidth,
                       scaleStipple);
}

// Unlike the line, the border keeps its own colour when selected or highlighted, since it doesn't
// go through GetPassColor.
float CLitDrawLineStyle::ApplyBorder(float width, float opacity) const {
    m_bBorderPass = true;
    return ApplyStroke(*m_pBorderStroke, WithOpacity(m_pBorderStroke->m_color, opacity), width,
                       false);
}

float CLitDrawLineStyle::ApplyGL(float opacity) const {
    // Uses the bordered width, whereas ApplyBorderStrokeGL uses the border stroke's own.
    return ApplyBorder(GetBorderedWidth(), opacity);
}

float CLitDrawLineStyle::ApplyGLOpaque() const { return ApplyGL(1); }

float CLitDrawLineStyle::ApplyBorderStrokeGL(float opacity) const {
    return ApplyBorder(m_pBorderStroke->m_fWidth, opacity);
}

float CLitDrawLineStyle::ApplyLineGL(float opacity, bool scaleStipple) const {
    m_bBorderPass = false;
    return ApplyStrokeGL(*m_pLineStroke, opacity, scaleStipple);
}

float CLitDrawLineStyle::ApplyLineGLOpaque() const {
    m_bBorderPass = false;
    // Passes over GetPassColor, so neither selection nor highlight changes the colour; the
    // stroke's own alpha still counts.
    return ApplyStroke(*m_pLineStroke, m_pLineStroke->m_color, m_pLineStroke->m_fWidth, false);
}

float CLitDrawLineStyle::ApplyBackLineGL() const {
    m_bBorderPass = false;
    // As with the opaque line, the stroke's colour is used unchanged in every pass.
    return ApplyStroke(*m_pBackLineStroke, m_pBackLineStroke->m_color, m_pBackLineStroke->m_fWidth,
                       false);
}
