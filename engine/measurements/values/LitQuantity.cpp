#include "engine/measurements/values/LitQuantity.h"

#include "engine/scene/tree/LitPropertyPrototype.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/values/LitUnitManager.h"
#include "platform/Texts.h"

QString LitQuantity::Format(const CLitUnitManager& units, float value) const {
    return value > 0 ? units.GetUnit(m_nUnit).FormatValue(value, true)
                     : platform::text(m_nUndefined);
}

LitRef<CLitPropNumerical<float>> LitQuantity::MakeProperty() const {
    const auto property = MakePropertyPrototype<CLitPropNumerical<float>>(m_key, {m_nLabel});
    property->SetUnitType(m_nUnit);
    return property;
}
