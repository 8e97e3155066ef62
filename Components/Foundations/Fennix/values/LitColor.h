#pragma once

#include <QString>

#include <cstdint>

/// Red, green, blue and alpha, each 0 to 255, or no colour at all.
class CLitColor {
public:
    /// A light blue grey.
    CLitColor() = default;
    CLitColor(std::uint8_t red, std::uint8_t green, std::uint8_t blue, std::uint8_t alpha = 255)
        : m_nRed(red), m_nGreen(green), m_nBlue(blue), m_nAlpha(alpha) {}
    /// From 0x00BBGGRR.
    explicit CLitColor(std::uint32_t packed, std::uint8_t alpha = 255) {
        SetColorRefAlpha(packed, alpha);
    }

    CLitColor& CopyFrom(const CLitColor& other) { return *this = other; }

    /// Undefined colours are equal whatever their components.
    bool IsEqual(const CLitColor& other) const {
        return IsEqualRGB(other) && (!m_bDefined || m_nAlpha == other.m_nAlpha);
    }
    bool IsDifferent(const CLitColor& other) const { return !IsEqual(other); }
    bool IsEqualRGB(const CLitColor& other) const;
    bool IsDifferentRGB(const CLitColor& other) const { return !IsEqualRGB(other); }
    bool operator==(const CLitColor& other) const { return IsEqual(other); }
    /// By red, then green, blue and alpha; for ordered containers.
    bool IsLess(const CLitColor& other) const;

    /// From 0x00BBGGRR; alpha stays.
    void SetColorRef(std::uint32_t packed);
    void SetColorRefAlpha(std::uint32_t packed, std::uint8_t alpha);
    std::uint32_t GetColorRef() const { return m_nRed | m_nGreen << 8 | m_nBlue << 16; }
    void SetRGB(std::uint8_t red, std::uint8_t green, std::uint8_t blue);
    void SetRGBA(std::uint8_t red, std::uint8_t green, std::uint8_t blue, std::uint8_t alpha);
    /// Null leaves a component as it is.
    void SetComponents(const std::uint8_t* red, const std::uint8_t* green, const std::uint8_t* blue,
                       const std::uint8_t* alpha);

    /// Hue, lightness and saturation on scales of 0 to 255; alpha stays.
    void SetHLS(std::uint8_t hue, std::uint8_t lightness, std::uint8_t saturation);
    void GetHLS(std::uint8_t& hue, std::uint8_t& lightness, std::uint8_t& saturation) const;

    /// "Color R:204 G:204 B:230 A:255"
    QString ToText() const;

    std::uint8_t m_nRed = 204;
    std::uint8_t m_nGreen = 204;
    std::uint8_t m_nBlue = 230;
    std::uint8_t m_nAlpha = 255;
    /// False: no colour. Setters of components leave it alone.
    bool m_bDefined = true;
};
