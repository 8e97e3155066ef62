/*
 * Holds a table of units for each kind of quantity and turns values into text through them.
 * FormatValue first converts with a factor that joins two steps, from the engine's unit to SI and
 * from SI to the unit shown; FormatConverted then picks the decimals, rounds, sets the separator
 * and adds the name. The type selects a table and the range is the index into it, so a pair that
 * isn't there gives factor 0 and the name "Error". LIT_UNIT_NONE has no table: its factors are 1,
 * and FormatValue handles it apart.
 */
#include "Fennix/values/LitUnit.h"

#include "Fennix/property/LitCmp.h"
#include "platform/Texts.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace {

constexpr int kSquare = 10017;
constexpr int kCube = 10018;
/// A document may ask for any number of decimals; no double has more that say something.
constexpr int kMostDecimals = 60;

/// One unit of a kind. A name without a number in the string table isn't translated.
struct Unit {
    const char* abbreviation;
    int fullNameId;
    const char* fullName;
    // Read for the engine's unit, while fromSI is read for the one shown. A length held in
    // millimetres and shown in centimetres gets 0.001 * 100 = 0.1, so 250 becomes 25.
    double toSI;
    double fromSI;
};

// The way back of the imperial units is rounded, not 1 / toSI: documents count on these figures.
constexpr Unit kLengths[] = {
    {"µm", 10012, nullptr, 1e-6, 1e6},
    {"mm", 10013, nullptr, 0.001, 1000},
    {"cm", 10000, nullptr, 0.01, 100},
    {"dm", 10001, nullptr, 0.1, 10},
    {"m", 10002, nullptr, 1, 1},
    {"\"", 10003, nullptr, 0.0254, 39.37007874},
    {"'", 10004, nullptr, 0.3048, 3.280839895},
    {"Yd", 10005, nullptr, 0.9144, 1.093613298},
};
constexpr Unit kAreas[] = {
    {"µm", 10012, nullptr, 1e-12, 1e12},
    {"mm", 10013, nullptr, 1e-6, 1e6},
    {"cm", 10000, nullptr, 0.0001, 10000},
    {"dm", 10001, nullptr, 0.01, 100},
    {"m", 10002, nullptr, 1, 1},
    {"\"", 10003, nullptr, 0.00064516, 1550.003099},
    {"'", 10004, nullptr, 0.09290304, 10.76391041},
    {"Yd", 10005, nullptr, 0.83612736, 1.195990045},
};
constexpr Unit kVolumes[] = {
    {"µm", 10012, nullptr, 1e-18, 1e18},
    {"mm", 10013, nullptr, 1e-9, 1e9},
    {"cm", 10000, nullptr, 1e-6, 1e6},
    {"dm", 10001, nullptr, 0.001, 1000},
    {"m", 10002, nullptr, 1, 1},
    {"\"", 10003, nullptr, 1.6387064e-05, 61023.744095},
    {"'", 10004, nullptr, 0.028316846, 35.314666721},
    {"Yd", 10005, nullptr, 0.764554857, 1.3079506181},
};
// The factors of the engine's own unit are here the same as from SI, not their inverses: the engine
// holds such values in SI units, and an index other than that of the SI unit scales them up.
constexpr Unit kAngles[] = {
    {"Deg", 10006, nullptr, 57.29577951308232, 57.29577951308232},
    {"Rad", 10014, nullptr, 1, 1},
    {"Grad", 10015, nullptr, 63.66197723675813, 63.66197723675813},
};
constexpr Unit kTimes[] = {
    {"ms", 0, "millisecond", 1000, 1000},
    {"s", 0, "second", 1, 1},
    {"mn", 0, "minut", 1.0 / 60, 1.0 / 60},
    {"h", 0, "hour", 1.0 / 3600, 1.0 / 3600},
};
constexpr Unit kSpeeds[] = {
    {"mm/s", 0, "millimeter per second", 1000, 1000},
    {"cm/s", 0, "centimeter per second", 100, 100},
    {"m/s", 0, "meter per second", 1, 1},
};
// The square of the seconds comes from GetPowerSuffix, for short and full names alike.
constexpr Unit kAccelerations[] = {
    {"mm/s", 0, "mm/s", 1000, 1000},
    {"cm/s", 0, "cm/s", 100, 100},
    {"m/s", 0, "m/s", 1, 1},
};

std::span<const Unit> unitsOf(std::int32_t type) {
    switch (type) {
    case CLitUnit::LIT_UNIT_LENGTH:
        return kLengths;
    case CLitUnit::LIT_UNIT_ANGLE:
        return kAngles;
    case CLitUnit::LIT_UNIT_TIME:
        return kTimes;
    case CLitUnit::LIT_UNIT_SPEED:
        return kSpeeds;
    case CLitUnit::LIT_UNIT_ACCELERATION:
        return kAccelerations;
    case CLitUnit::LIT_UNIT_AREA:
        return kAreas;
    case CLitUnit::LIT_UNIT_VOLUME:
        return kVolumes;
    default:
        return {};
    }
}

const Unit* find(std::int32_t type, std::int32_t range) {
    const std::span<const Unit> units = unitsOf(type);
    return range >= 0 && std::size_t(range) < units.size() ? &units[std::size_t(range)] : nullptr;
}

QString noName(std::int32_t type) {
    const QString error = QStringLiteral("Error");
    return type == CLitUnit::LIT_UNIT_ACCELERATION ? error : error + CLitUnit::GetPowerSuffix(type);
}

/// What is rounded to zero has no sign.
QString formatFixed(double value, int decimals) {
    // asprintf writes a point whatever the locale, and the callers rely on that when they put in
    // their separator. With two decimals -0.001 comes out as -0.00 and then loses its sign.
    const QString text = QString::asprintf("%.*f", decimals, value);
    const bool isZero = std::ranges::none_of(text, [](QChar c) { return c >= u'1' && c <= u'9'; });
    return isZero && text.startsWith(u'-') ? text.mid(1) : text;
}

/// Two decimals of a millimetre say much, two of a metre or an inch nothing of a thin plate: a
/// small size has two digits, or one with a single decimal, down to a hundredth of a millimetre.
int findDecimals(const CLitUnit& unit, double value) {
    const Unit* const shown = find(unit.m_nType, unit.m_nRange);
    const Unit* const millimetre = find(unit.m_nType, CLitUnit::LIT_UNIT_MILLIMETER);
    const bool isSize = unit.m_nType == CLitUnit::LIT_UNIT_LENGTH ||
                        unit.m_nType == CLitUnit::LIT_UNIT_AREA ||
                        unit.m_nType == CLitUnit::LIT_UNIT_VOLUME;
    const double size = std::abs(value);
    // The order matters: isSize ensures that the millimetre row exists, and shown is tested before
    // it is read. The last condition also keeps zero away from the logarithm, and !(size < 1) lets
    // NaN leave here.
    if (!isSize || !shown || shown->toSI <= millimetre->toSI || unit.m_nPrecision <= 0 ||
        !(size < 1) || size * shown->toSI < 0.01 * millimetre->toSI)
        return unit.m_nPrecision;
    // Counts the zeros between the point and the first other digit. For 0.005 m with precision 2
    // the logarithm is about -2.3, floored to -3, which makes 2 zeros and 2 + 2 = 4 decimals.
    const int zeros = -1 - int(std::floor(std::log10(size)));
    return std::max(unit.m_nPrecision, zeros + std::min(unit.m_nPrecision, 2));
}

} // namespace

CLitUnit::CLitUnit(std::int32_t type, std::int32_t range, std::int32_t precision, char separator,
                   std::int32_t showName, std::int32_t rangeLitToSI)
    : m_nType(type),
      m_nRange(range),
      m_nPrecision(precision),
      m_nShowName(showName),
      m_cSeparator(separator) {
    // Needs m_nType, which the initializers have set by now, to choose the table. If the range
    // isn't in it, the factor keeps its initial 1.
    SetRangeLitToSI(rangeLitToSI);
}

bool CLitUnit::IsEqual(const CLitUnit& other) const {
    return m_nType == other.m_nType && m_nRange == other.m_nRange &&
           m_nPrecision == other.m_nPrecision && m_cSeparator == other.m_cSeparator &&
           m_nShowName == other.m_nShowName;
}

// m_nType is public: whoever changes it must call this again, or the factor stays that of the old
// type.
void CLitUnit::SetRangeLitToSI(std::int32_t range) {
    m_nRangeLitToSI = range;
    if (m_nType == LIT_UNIT_NONE)
        m_dFactorToSI = 1;
    else if (const Unit* unit = find(m_nType, range))
        m_dFactorToSI = unit->toSI;
}

double CLitUnit::GetFactorFromSI() const {
    if (m_nType == LIT_UNIT_NONE) return 1;
    const Unit* unit = find(m_nType, m_nRange);
    return unit ? unit->fromSI : 0;
}

double CLitUnit::GetInverseFactor() const {
    const double factor = GetFactor();
    // A unit that doesn't exist has factor 0, so ConvertBack yields 0 instead of dividing by it.
    return CLitCmp<double>::Default().IsZero(factor) ? 0 : 1 / factor;
}

QString CLitUnit::GetPowerSuffix(std::int32_t type) {
    switch (type) {
    case LIT_UNIT_ACCELERATION:
    case LIT_UNIT_AREA:
        return platform::text(kSquare);
    case LIT_UNIT_VOLUME:
        return platform::text(kCube);
    default:
        return {};
    }
}

QString CLitUnit::GetAbbreviation() const {
    const Unit* unit = find(m_nType, m_nRange);
    return unit ? QString::fromUtf8(unit->abbreviation) + GetPowerSuffix(m_nType) : noName(m_nType);
}

QString CLitUnit::GetFullName() const {
    const Unit* unit = find(m_nType, m_nRange);
    if (!unit) return noName(m_nType);
    const QString name =
        unit->fullNameId ? platform::text(unit->fullNameId) : QString::fromUtf8(unit->fullName);
    return name + GetPowerSuffix(m_nType);
}

QString CLitUnit::FormatValue(double value, bool withName) const {
    // Precision and name take no part here: 3.5 becomes 3.500000 with a point as separator.
    if (m_nType == LIT_UNIT_NONE)
        return formatFixed(value, 6).replace(u'.', QLatin1Char(m_cSeparator));
    return FormatConverted(ConvertValue(value), withName);
}

QString CLitUnit::FormatConverted(double value, bool withName) const {
    const int decimals = std::min(findDecimals(*this, value), kMostDecimals);
    QString text = formatFixed(value, decimals);
    // Takes zeros only from the decimals that findDecimals added: with precision 2, 0.0050 becomes
    // 0.005, while 0.50 keeps its zero.
    for (int further = decimals - m_nPrecision; further > 0 && text.endsWith(u'0'); --further)
        text.chop(1);
    // Done before the name is added, so that a point within a name would stay.
    text.replace(u'.', QLatin1Char(m_cSeparator));
    if (withName && m_nShowName == LIT_UNIT_SHORT_NAME) text += u' ' + GetAbbreviation();
    if (withName && m_nShowName == LIT_UNIT_LONG_NAME) text += u' ' + GetFullName();
    return text;
}
