#include "Fennix/meta/LitMetaPropertyDef.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropEnumString.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropNumerical.h"
#include "platform/Texts.h"

#include <QRegularExpression>

#include <algorithm>
#include <cmath>
#include <limits>
#include <set>

namespace {

template <class Property>
LitRef<CLitProperty> makePlain(const CLitMetaPropertyDef& definition) {
    return LitMake<Property>(definition.GetID());
}

/// Kind of quantity, as the units are numbered; -1 for an unknown name.
std::int32_t unitTypeOf(const QString& unit) {
    static const QStringList names{"Length",       "Angle", "Time", "Speed",
                                   "Acceleration", "None",  "Area", "Volume"};
    return std::int32_t(names.indexOf(unit));
}

/// The nearest one that the type has: a float may lie just beyond the largest integer.
template <class Number>
Number toLimit(float limit) {
    using Plain = decltype(+Number());
    using Range = std::numeric_limits<Plain>;
    return Plain(std::clamp(double(limit), double(Range::lowest()), double(Range::max())));
}

template <class Number>
LitRef<CLitProperty> makeNumber(const CLitMetaPropertyDef& definition) {
    const auto number = LitMake<CLitPropNumerical<Number>>(definition.GetID());
    if (const std::int32_t type = unitTypeOf(definition.GetUnit()); type >= 0)
        number->SetUnitType(type);
    if (definition.IsBounded())
        number->SetRange(toLimit<Number>(definition.GetMinimum()),
                         toLimit<Number>(definition.GetMaximum()), true);
    return number;
}

LitRef<CLitProperty> makeEnumeration(const CLitMetaPropertyDef& definition) {
    const auto property = LitMake<CLitPropEnumString>(definition.GetID());
    for (const auto& [id, entry] : definition.GetEntries())
        property->AddItem(id, entry.GetLabel(platform::textLanguage()));
    return property;
}

using Make = LitRef<CLitProperty> (*)(const CLitMetaPropertyDef&);

const std::map<QString, Make>& getTypes() {
    static const std::map<QString, Make> types{
        {"bool", makePlain<CLitProp<bool>>},      {"int", makeNumber<std::int32_t>},
        {"uint", makeNumber<std::uint32_t>},      {"long", makeNumber<CLitLong>},
        {"ulong", makeNumber<CLitULong>},         {"float", makeNumber<float>},
        {"double", makeNumber<double>},           {"time", makePlain<CLitProp<QDateTime>>},
        {"date", makePlain<CLitProp<QDateTime>>}, {"string", makePlain<CLitPropString>},
        {"color", makePlain<CLitPropColor>},      {"link", makePlain<CLitProp<CLitLink>>},
        {"path", makePlain<CLitPropPath>},        {"enum", makeEnumeration},
    };
    return types;
}

/// False for a text that a number of that type can't hold.
bool fitsInto(const QString& type, QString text) {
    static const std::set<QString> wholes{"int", "uint", "long", "ulong"};
    bool isRead = false;
    if (wholes.contains(type)) {
        static const QRegularExpression noFraction(QStringLiteral("\\.0*\\s*$"));
        const qlonglong number = text.remove(noFraction).toLongLong(&isRead);
        // Unsigned ones are also written as the signed ones of the same bits.
        const qlonglong highest = type.startsWith(u'u') ? std::numeric_limits<std::uint32_t>::max()
                                                        : std::numeric_limits<std::int32_t>::max();
        return isRead && number >= std::numeric_limits<std::int32_t>::min() && number <= highest;
    }
    if (type != u"float" && type != u"double") return true;
    const double number = text.replace(u',', u'.').toDouble(&isRead);
    return isRead &&
           (type == u"double" || std::abs(number) <= double(std::numeric_limits<float>::max()));
}

} // namespace

LitRef<CLitProperty> CLitMetaPropertyDef::CreateProperty(const QString& value) const {
    const QString wanted = m_type.toLower();
    const bool isText = !value.isNull() && !fitsInto(wanted, value);
    const auto type = getTypes().find(isText ? QStringLiteral("string") : wanted);
    if (type == getTypes().end()) return nullptr;
    const LitRef<CLitProperty> property = type->second(*this);
    property->SetLabel(GetLabel(platform::textLanguage()));
    property->SetGroup(GetGroup());
    property->SetOrder(GetOrder());
    property->SetMarks(GetMarks());
    property->SetAnimatable(IsAnimatable());
    property->SetMergeable(IsMergeable());
    property->SetVisible(IsVisible());
    property->SetFlag(LIT_PROP_ENCRYPTED, GetFlags() & LIT_PROP_ENCRYPTED);
    property->SetChanged(true);
    return property;
}
