/*
 * Turns the font fields that documents store into a QFont, and point sizes into heights and back.
 * Heights are in pixels, so a point size depends on the resolution of the primary screen both when
 * it is set and when it is read; without an application or a screen, 96 dots per inch are assumed.
 * One flag for the whole process decides what the default constructor starts from.
 */
#include "Fennix/values/LitLogFont.h"

#include <QFont>
#include <QFontDatabase>
#include <QFontMetricsF>
#include <QGuiApplication>
#include <QScreen>

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

constexpr std::uint8_t kDefaultCharSet = 1;
constexpr std::uint8_t kSwissFamily = 0x20;
constexpr int kPointsPerInch = 72;
constexpr double kLargestPointSize = 32767;
// In pixels: the toolkit's metrics of larger fonts overflow.
constexpr std::int32_t kLargestMeasuredSize = 10000;

constexpr QLatin1String kDefaultFace("Arial Unicode MS");

// Read by the default constructor alone, so a change leaves existing fonts as they are.
bool g_useDefaultGuiFont = true;

int screenDotsPerInch() {
    const QScreen* screen = qGuiApp ? QGuiApplication::primaryScreen() : nullptr;
    return screen ? int(std::lround(screen->logicalDotsPerInchY())) : 96;
}

// Rounded, half away from zero.
std::int32_t scaled(std::int64_t value, std::int64_t factor, std::int64_t divisor) {
    const std::int64_t product = value * factor;
    return std::int32_t((product + (product < 0 ? -divisor : divisor) / 2) / divisor);
}

// Where the default face is missing, texts get one with the same metrics.
QString installedFace(const QString& face) {
    if (face != kDefaultFace || !qGuiApp || QFontDatabase::hasFamily(face)) return face;
    return QStringLiteral("Arial");
}

} // namespace

CLitLogFont::CLitLogFont() {
    // Negative, so this is the height of the letters: at 96 dots per inch 8 * 96 / 72 = 10.67,
    // rounded to 11 pixels.
    m_Font.height = -scaled(8, screenDotsPerInch(), kPointsPerInch);
    m_Font.charSet = kDefaultCharSet;
    if (g_useDefaultGuiFont) {
        const QFont system = qGuiApp ? QGuiApplication::font() : QFont();
        m_Font.weight = 400;
        m_Font.italic = system.italic();
        m_Font.underline = system.underline();
        m_Font.strikeOut = system.strikeOut();
        m_Font.faceName = system.family().left(LitLogFont::kFaceNameLength);
    } else {
        m_Font.weight = 700;
        m_Font.pitchAndFamily = kSwissFamily;
        m_Font.faceName = kDefaultFace;
    }
}

std::int32_t CLitLogFont::GetPointSize() const {
    return std::abs(scaled(m_Font.height, kPointsPerInch, screenDotsPerInch()));
}

void CLitLogFont::SetPointSize(double points) {
    // Documents may hold any number, or none.
    const double size = std::fmin(std::abs(points), kLargestPointSize);
    // For NaN, fmin gives the limit, so the integer conversion stays defined. Fractions are
    // rounded to whole points first: 10.5 becomes 11, and at 96 dots per inch 15 pixels.
    m_Font.height = -scaled(std::int64_t(size + 0.5), screenDotsPerInch(), kPointsPerInch);
}

QFont CLitLogFont::ToFont() const {
    QFont font(installedFace(m_Font.faceName));
    font.setItalic(m_Font.italic);
    font.setUnderline(m_Font.underline);
    font.setStrikeOut(m_Font.strikeOut);
    // Both scales end at 900 and 1000; 0 leaves the weight to the font.
    if (m_Font.weight > 0) font.setWeight(QFont::Weight(std::min(m_Font.weight, 1000)));
    const std::int32_t largest =
        scaled(std::int64_t(kLargestPointSize), screenDotsPerInch(), kPointsPerInch);
    // The lower limit also keeps -height from overflowing for the smallest integer. A height of 0
    // enters neither branch and leaves the font's default size.
    const std::int32_t height = std::clamp(m_Font.height, -largest, largest);
    if (height < 0) font.setPixelSize(-height);
    if (height > 0) {
        const int measured = std::min(height, kLargestMeasuredSize);
        font.setPixelSize(measured);
        // How the line relates to the pixel size depends on the face, so it is measured once and
        // scaled: if a wanted line of 20 measures 23 at size 20, the size becomes 400 / 23,
        // rounded to 17.
        const double line = QFontMetricsF(font).height();
        font.setPixelSize(std::max(1, int(std::lround(double(height) * measured / line))));
    }
    return font;
}

void CLitLogFont::UseDefaultGUIFont(bool use) { g_useDefaultGuiFont = use; }
