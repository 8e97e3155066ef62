#include "gui/panels/properties/rows/LitPropNumber.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "Fennix/property/LitVisitNumber.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>

namespace {

CLitUnit GetShownUnit(std::int32_t type, const CLitVornic* core) {
    return core && core->GetUnitManager() ? core->GetUnitManager()->GetUnit(type) : CLitUnit();
}

} // namespace

std::optional<LitPropNumber> LitPropNumber::Read(const CLitProperty& property,
                                                 const CLitVornic* core) {
    std::optional<LitPropNumber> result;
    LitVisitNumber<CLitPropNumerical>(property, [&]<class Plain>(const auto& number, Plain) {
        const CLitUnit unit = GetShownUnit(number.GetUnitType(), core);
        const auto show = [&unit](Plain stored) {
            const double shown = unit.ConvertValue(double(stored));
            return std::is_integral_v<Plain> ? std::round(shown) : shown;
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
    LitVisitNumber<CLitPropNumerical>(property, [&]<class Plain>(auto& number, Plain) {
        using Limits = std::numeric_limits<Plain>;
        double stored = GetShownUnit(number.GetUnitType(), core).ConvertBack(shown);
        if (std::is_integral_v<Plain>) stored = std::round(stored);
        number.SetValue(Plain(std::clamp(stored, double(Limits::lowest()), double(Limits::max()))));
    });
}
