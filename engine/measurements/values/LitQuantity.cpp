#include "engine/measurements/values/LitQuantity.h"

#include "engine/annotations/text/LitText.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/tree/LitPropertyPrototype.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/values/LitUnitManager.h"
#include "platform/Texts.h"

#include <set>

float MeasureCurves(const CLitSensor& annotation) {
    std::set<const CLitAssyGroup*> curves;
    for (const auto& [id, anchor] : annotation.GetAnchorMap())
        if (!IsControlAnchor(id))
            curves.insert(dynamic_cast<const CLitAssyGroup*>(anchor->GetOwner()));
    float total = 0;
    for (const CLitAssyGroup* const curve : curves) {
        const float length = curve ? curve->GetCurveLength() : -1;
        if (length < 0) return -1;
        total += length;
    }
    return curves.empty() ? -1 : total;
}

QString LitQuantity::Format(const CLitUnitManager& units, float value) const {
    return value > 0 ? units.GetUnit(m_nUnit).FormatValue(value, true)
                     : platform::text(m_nUndefined);
}

LitRef<CLitPropNumerical<float>> LitQuantity::MakeProperty() const {
    const auto property = MakePropertyPrototype<CLitPropNumerical<float>>(m_key, {m_nLabel});
    property->SetUnitType(m_nUnit);
    return property;
}
