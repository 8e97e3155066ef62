#include "gui/panels/properties/rows/LitPropNumber.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "Fennix/property/LitPropNumerical.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>

namespace {

/// Calls the visitor with the property as its own class, and with a zero of its plain type.
template <class Property, class Visitor>
void VisitNumber(Property& property, const Visitor& visitor) {
    const auto visitAs = [&]<class Stored, class Plain>(Stored, Plain zero) {
        using Number =
            std::conditional_t<std::is_const_v<Property>, const CLitPropNumerical<Stored>,
                               CLitPropNumerical<Stored>>;
        if (auto* const number = dynamic_cast<Number*>(&property)) visitor(*number, zero);
    };
    visitAs(CLitLong(), std::int32_t());
    visitAs(CLitULong(), std::uint32_t());
    visitAs(std::int32_t(), std::int32_t());
    visitAs(std::uint32_t(), std::uint32_t());
    visitAs(std::uint8_t(), std::uint8_t());
    visitAs(float(), float());
    visitAs(double(), double());
}

CLitUnit GetShownUnit(std::int32_t type, const CLitVornic* core) {
    return core && core->GetUnitManager() ? core->GetUnitManager()->GetUnit(type) : CLitUnit();
}

} // namespace

std::optional<LitPropNumber> LitPropNumber::Read(const CLitProperty& property,
                                                 const CLitVornic* core) {
    std::optional<LitPropNumber> result;
    VisitNumber(property, [&]<class Plain>(const auto& number, Plain) {
        const CLitUnit unit = GetShownUnit(number.GetUnitType(), core);
        const auto show = [&unit](Plain stored) {
            const double shown = unit.ConvertValue(double(stored));
            return std::is_integral_v<Plain> ? std::trunc(shown) : shown;
        };
        const bool isNamed =
            unit.m_nType == CLitUnit::LIT_UNIT_AREA || unit.m_nType == CLitUnit::LIT_UNIT_VOLUME;
        result = LitPropNumber{show(number.GetValue()),
                               {},
                               std::is_integral_v<Plain>,
                               isNamed ? unit.GetAbbreviation() : QString()};
        if (number.IsLimited())
            result->m_range = {show(number.GetMinimum()), show(number.GetMaximum())};
    });
    return result;
}

void LitPropNumber::Write(CLitProperty& property, double shown, const CLitVornic* core) {
    VisitNumber(property, [&]<class Plain>(auto& number, Plain) {
        using Limits = std::numeric_limits<Plain>;
        const double stored = GetShownUnit(number.GetUnitType(), core).ConvertBack(shown);
        number.SetValue(Plain(std::clamp(stored, double(Limits::lowest()), double(Limits::max()))));
    });
}
