#pragma once

#include <QString>

#include <cstdint>

class QFont;

/// The fields of a font as documents store them. A negative height is that of the letters, a
/// positive one that of the line, in pixels of the screen; 0 in any field leaves the choice to the
/// system.
struct LitLogFont {
    /// Longest face name, in UTF-16 units.
    static constexpr int kFaceNameLength = 31;

    std::int32_t height = 0;
    std::int32_t width = 0;
    /// Tenths of degrees.
    std::int32_t escapement = 0;
    std::int32_t orientation = 0;
    /// 400 normal, 700 bold.
    std::int32_t weight = 0;
    std::uint8_t italic = 0;
    std::uint8_t underline = 0;
    std::uint8_t strikeOut = 0;
    std::uint8_t charSet = 0;
    std::uint8_t outPrecision = 0;
    std::uint8_t clipPrecision = 0;
    std::uint8_t quality = 0;
    std::uint8_t pitchAndFamily = 0;
    QString faceName;

    bool operator==(const LitLogFont&) const = default;
};

/// A font of texts, dimensions and styles.
class CLitLogFont {
public:
    /// Eight points, in the system's font or a bold one of our own as the preferences say.
    CLitLogFont();
    explicit CLitLogFont(const LitLogFont& font) : m_Font(font) {}

    bool IsEqual(const LitLogFont& font) const { return m_Font == font; }
    bool operator==(const CLitLogFont& other) const { return m_Font == other.m_Font; }

    void SetItalic(bool isItalic) { m_Font.italic = isItalic; }
    void SetBold(bool isBold) { m_Font.weight = isBold ? 700 : 400; }
    std::int32_t GetPointSize() const;
    void SetPointSize(double points);

    /// For the toolkit, which draws with it.
    QFont ToFont() const;

    /// The preference "UseDefaultGUIFont": new fonts start from the system's.
    static void UseDefaultGUIFont(bool use);

    LitLogFont m_Font;
};
