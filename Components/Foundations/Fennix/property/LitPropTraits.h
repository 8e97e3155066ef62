#pragma once

#include <cstdint>

/// What a number is in that stands for no quantity of the model, and is shown as it is stored.
enum class LitPlainUnit : std::uint8_t {
    /// A count, a level, a ratio of lengths.
    None,
    /// Of the sheet, whatever the document's unit of length is.
    Millimetre,
    Point,
    /// Of the screen.
    Pixel,
    Degree,
    Radian,
    Percent,
    /// 1 is the whole.
    Share,
    /// 255 is the whole.
    ByteShare
};

/// What many properties say alike: their label, their place in the property grid and the limits of
/// their number. Equal traits are kept once, for the life of the process, and addressed by index,
/// so that a property carries four bytes for all of it.
struct LitPropTraits {
    /// Text number of the label; -1 for none, 0 when the dotted name is the label.
    std::int32_t m_nLabelId = -1;
    std::int32_t m_nGroup = 0;
    /// Place within the group; the default comes last.
    std::uint16_t m_nOrder = 0xFFFF;
    /// The limits apply.
    bool m_bLimited = false;
    /// Kind of quantity, numbered as the units are; 5 is a plain number.
    std::int32_t m_nUnitType = 5;
    /// Of a plain number.
    LitPlainUnit m_plainUnit = LitPlainUnit::None;
    double m_dMinimum = 0;
    double m_dMaximum = 0;

    bool operator==(const LitPropTraits&) const = default;

    static constexpr std::uint32_t s_nDefault = 0;
    static const LitPropTraits& Get(std::uint32_t index);
    /// Index of the traits. They mostly follow from those of `previous` in the way they did before,
    /// which is found without a search.
    static std::uint32_t Share(const LitPropTraits& traits, std::uint32_t previous);
};
