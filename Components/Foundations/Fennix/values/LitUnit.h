#pragma once

#include <QString>

#include <cstdint>

/// How a quantity of one kind is shown: in which unit, with how many decimals, which separator and
/// which name. Converts between that unit and the one in which the engine holds such values.
class CLitUnit {
public:
    enum Type : std::int32_t {
        LIT_UNIT_LENGTH,
        LIT_UNIT_ANGLE,
        LIT_UNIT_TIME,
        LIT_UNIT_SPEED,
        LIT_UNIT_ACCELERATION,
        LIT_UNIT_NONE,
        LIT_UNIT_AREA,
        LIT_UNIT_VOLUME,
    };
    enum ShowName : std::int32_t { LIT_UNIT_SHORT_NAME, LIT_UNIT_LONG_NAME, LIT_UNIT_NO_NAME };
    /// Ranges of lengths, areas and volumes.
    enum LengthRange : std::int32_t {
        LIT_UNIT_MICROMETER,
        LIT_UNIT_MILLIMETER,
        LIT_UNIT_CENTIMETER,
        LIT_UNIT_DECIMETER,
        LIT_UNIT_METER,
        LIT_UNIT_INCH,
        LIT_UNIT_FOOT,
        LIT_UNIT_YARD,
    };

    /// A plain number with two decimals: the unit of whatever has none.
    CLitUnit() : CLitUnit(LIT_UNIT_NONE, 0, 2, '.', LIT_UNIT_SHORT_NAME, 1) {}
    CLitUnit(std::int32_t type, std::int32_t range, std::int32_t precision, char separator,
             std::int32_t showName, std::int32_t rangeLitToSI);

    CLitUnit& CopyFrom(const CLitUnit& other) { return *this = other; }

    /// Whether both look the same to the user: the engine's own unit takes no part.
    bool IsEqual(const CLitUnit& other) const;
    bool IsDifferent(const CLitUnit& other) const { return !IsEqual(other); }
    bool operator==(const CLitUnit& other) const { return IsEqual(other); }

    /// The unit, by its range, in which the engine holds values of this kind. One that the kind
    /// doesn't have is stored, and the factor stays.
    void SetRangeLitToSI(std::int32_t range);
    std::int32_t GetRangeLitToSI() const { return m_nRangeLitToSI; }

    double GetFactorToSI() const { return m_dFactorToSI; }
    /// 0 for a unit that doesn't exist.
    double GetFactorFromSI() const;
    /// From the engine's value to the one shown.
    double GetFactor() const { return GetFactorFromSI() * GetFactorToSI(); }
    /// 0 where there is no way back.
    double GetInverseFactor() const;
    double ConvertValue(double value) const { return value * GetFactor(); }
    double ConvertBack(double value) const { return value * GetInverseFactor(); }

    static QString GetPowerSuffix(std::int32_t type);
    /// "Error" for a unit that doesn't exist.
    QString GetAbbreviation() const;
    QString GetFullName() const;

    /// The engine's value as the user reads it.
    QString FormatValue(double value, bool withName) const;
    QString FormatConverted(double value, bool withName) const;

    std::int32_t m_nType;
    std::int32_t m_nRange;
    std::int32_t m_nPrecision;
    std::int32_t m_nShowName;
    char m_cSeparator;

private:
    double m_dFactorToSI = 1;
    std::int32_t m_nRangeLitToSI = 0;
};
