/*
 * Compares colours and converts them from packed values and to and from hue, lightness and
 * saturation. The packed and the HLS setters go through SetRGB, which leaves alpha as it is.
 * SetHLS and GetHLS cut fractions off, so a round trip can change a colour: pure red gives hue 0,
 * lightness 127, saturation 255 and comes back as 254, 0, 0.
 */
#include "Fennix/values/LitColor.h"

#include <algorithm>
#include <tuple>

bool CLitColor::IsEqualRGB(const CLitColor& other) const {
    if (!m_bDefined && !other.m_bDefined) return true;
    return m_bDefined == other.m_bDefined && m_nRed == other.m_nRed && m_nGreen == other.m_nGreen &&
           m_nBlue == other.m_nBlue;
}

bool CLitColor::IsLess(const CLitColor& other) const {
    return std::tie(m_nRed, m_nGreen, m_nBlue, m_nAlpha) <
           std::tie(other.m_nRed, other.m_nGreen, other.m_nBlue, other.m_nAlpha);
}

void CLitColor::SetColorRef(std::uint32_t packed) {
    // The casts keep the lowest byte of each shifted value: 0x00E6CCCC gives red 0xCC (204), green
    // 0xCC and blue 0xE6 (230).
    SetRGB(std::uint8_t(packed), std::uint8_t(packed >> 8), std::uint8_t(packed >> 16));
}

void CLitColor::SetColorRefAlpha(std::uint32_t packed, std::uint8_t alpha) {
    SetColorRef(packed);
    m_nAlpha = alpha;
}

void CLitColor::SetRGB(std::uint8_t red, std::uint8_t green, std::uint8_t blue) {
    m_nRed = red;
    m_nGreen = green;
    m_nBlue = blue;
}

void CLitColor::SetRGBA(std::uint8_t red, std::uint8_t green, std::uint8_t blue,
                        std::uint8_t alpha) {
    SetRGB(red, green, blue);
    m_nAlpha = alpha;
}

void CLitColor::SetComponents(const std::uint8_t* red, const std::uint8_t* green,
                              const std::uint8_t* blue, const std::uint8_t* alpha) {
    if (red) m_nRed = *red;
    if (green) m_nGreen = *green;
    if (blue) m_nBlue = *blue;
    if (alpha) m_nAlpha = *alpha;
}

// The hue circle has 255 steps, so its six parts are 42.5 wide.

void CLitColor::SetHLS(std::uint8_t hue, std::uint8_t lightness, std::uint8_t saturation) {
    if (saturation == 0) return SetRGB(lightness, lightness, lightness);
    const double h = hue, l = lightness, s = saturation;
    const double high = lightness < 128 ? (s + 255) * l / 65025 : (s + l - s * l / 255) / 255;
    const double low = l / 127.5 - high;
    // Going round the hue circle, a component climbs from low to high over one sixth, stays high
    // for two, falls over the fourth and is low for the rest. Red and blue are read a third of the
    // circle (85) ahead and behind, so one wrap is enough.
    const auto component = [&](double at) {
        if (at > 255) at -= 255;
        if (at < 0) at += 255;
        double value = low;
        if (at < 42.5)
            value = low + (high - low) * at / 42.5;
        else if (at < 127.5)
            value = high;
        else if (at < 170)
            value = low + (high - low) * (170 - at) / 42.5;
        return std::uint8_t(std::clamp(value * 255, 0.0, 255.0));
    };
    SetRGB(component(h + 85), component(h), component(h - 85));
}

void CLitColor::GetHLS(std::uint8_t& hue, std::uint8_t& lightness, std::uint8_t& saturation) const {
    const double r = m_nRed, g = m_nGreen, b = m_nBlue;
    const auto [min, max] = std::minmax({r, g, b});
    const double l = (max + min) * 0.5;
    double h = 0, s = 0;
    // Greys have no span and keep hue and saturation 0; for black the division would be by zero.
    if (const double span = max - min; span > 0) {
        s = span * 255 / (l < 128 ? max + min : 511 - max - min);
        // Counted in sixths from the largest component: red at 0, green at 2, blue at 4. Magenta
        // (255, 0, 255) gives -1, so -42.5, which wraps to 212.5 and is stored as 212.
        h = r == max ? (g - b) / span : g == max ? (b - r) / span + 2 : (r - g) / span + 4;
        h *= 42.5;
        if (h < 0) h += 255;
        if (h > 255) h -= 255;
    }
    hue = std::uint8_t(h);
    lightness = std::uint8_t(l);
    saturation = std::uint8_t(s);
}

QString CLitColor::ToText() const {
    return QString::asprintf("Color R:%d G:%d B:%d A:%d", m_nRed, m_nGreen, m_nBlue, m_nAlpha);
}
