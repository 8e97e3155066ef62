#include "engine/selection/filters/LitOpText.h"
#include "engine/selection/filters/LitOpValues.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropString.h"

namespace {

template <class... Kinds>
constexpr std::uint32_t KindMask(Kinds... kinds) {
    return ((1u << kinds) | ...);
}

constexpr std::uint32_t EQUALITY_KINDS = KindMask(LIT_OPERATOR_EQUAL, LIT_OPERATOR_DIFF);
constexpr std::uint32_t ORDER_KINDS =
    EQUALITY_KINDS |
    KindMask(LIT_OPERATOR_SUP, LIT_OPERATOR_SUPEQUAL, LIT_OPERATOR_INF, LIT_OPERATOR_INFEQUAL);
constexpr std::uint32_t TEXT_KINDS =
    ORDER_KINDS | KindMask(LIT_OPERATOR_STRICTEQUAL, LIT_OPERATOR_STRICTDIFF, LIT_OPERATOR_CONTAIN,
                           LIT_OPERATOR_MATCH);
constexpr std::uint32_t FILE_KINDS = KindMask(LIT_OPERATOR_EXIST, LIT_OPERATOR_NOTEXIST);

/// The operators for one class of properties.
struct OperatorFamily {
    const char* m_name;
    std::uint32_t m_nKinds;
    bool (*m_pServes)(const CLitProperty* property);
    LitRef<CLitOperator> (*m_pCreate)(const char* name, LitOperatorKind kind);

    /// Null for a kind that the family lacks.
    LitRef<CLitOperator> Create(std::int32_t kind) const {
        if (kind < 0 || kind > LIT_OPERATOR_PROPERTYFOUND || !(m_nKinds & KindMask(kind)))
            return nullptr;
        return m_pCreate(m_name, LitOperatorKind(kind));
    }
};

template <class Property, class Operator = CLitOpValue<typename Property::ValueType>>
constexpr OperatorFamily MakeFamily(const char* name, std::uint32_t kinds) {
    return {name, kinds,
            [](const CLitProperty* property) -> bool {
                return dynamic_cast<const Property*>(property);
            },
            [](const char* family, LitOperatorKind kind) -> LitRef<CLitOperator> {
                return LitMake<Operator>(family, kind);
            }};
}

constexpr OperatorFamily OPERATOR_FAMILIES[] = {
    MakeFamily<CLitProperty, CLitOpPropertyFound>("", KindMask(LIT_OPERATOR_PROPERTYFOUND)),
    MakeFamily<CLitPropEnum>("Enum", EQUALITY_KINDS),
    MakeFamily<CLitPropNumerical<CLitLong>>("Long", ORDER_KINDS),
    MakeFamily<CLitPropNumerical<CLitULong>>("ULong", ORDER_KINDS),
    MakeFamily<CLitPropNumerical<std::int32_t>>("Int", ORDER_KINDS),
    MakeFamily<CLitPropNumerical<std::uint32_t>>("UInt", ORDER_KINDS),
    MakeFamily<CLitPropUChar>("UChar", ORDER_KINDS),
    MakeFamily<CLitPropNumerical<float>>("Float", ORDER_KINDS),
    MakeFamily<CLitPropNumerical<double>>("Double", ORDER_KINDS),
    MakeFamily<CLitPropColor>("Color", EQUALITY_KINDS),
    MakeFamily<CLitPropLogFont>("LogFont", EQUALITY_KINDS),
    MakeFamily<CLitPropString, CLitOpString>("String",
                                             TEXT_KINDS | KindMask(LIT_OPERATOR_JOKERMATCH)),
    MakeFamily<CLitPropPath, CLitOpPath>("Path", FILE_KINDS),
    MakeFamily<CLitProp<CLitLink>, CLitOpLink>("Link", TEXT_KINDS | FILE_KINDS),
    MakeFamily<CLitProp<bool>>("Bool", EQUALITY_KINDS),
    MakeFamily<CLitProp<QDateTime>>("Time", ORDER_KINDS),
};

} // namespace

LitRef<CLitOperator> CLitOperator::CreateByType(QStringView type) {
    for (const OperatorFamily& family : OPERATOR_FAMILIES) {
        if (!type.startsWith(QLatin1String(family.m_name), Qt::CaseInsensitive)) continue;
        for (std::int32_t kind = LIT_OPERATOR_EQUAL; kind <= LIT_OPERATOR_PROPERTYFOUND; ++kind) {
            const LitRef<CLitOperator> candidate = family.Create(kind);
            if (candidate && type.compare(candidate->GetTypeName(), Qt::CaseInsensitive) == 0)
                return candidate;
        }
    }
    return nullptr;
}

LitRef<CLitOperator> CLitOperator::CreateForProperty(const CLitProperty* property,
                                                     std::int32_t kind) {
    // A choice is stored as an unsigned number, but its values have no order.
    if (dynamic_cast<const CLitPropEnum*>(property) && kind >= LIT_OPERATOR_SUP &&
        kind <= LIT_OPERATOR_INFEQUAL)
        return nullptr;
    for (const OperatorFamily& family : OPERATOR_FAMILIES)
        if (family.m_pServes(property))
            if (const LitRef<CLitOperator> created = family.Create(kind)) return created;
    return nullptr;
}
