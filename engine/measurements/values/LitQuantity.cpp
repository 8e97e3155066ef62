#include "engine/measurements/values/LitQuantity.h"

#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/tree/LitPropertyPrototype.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/values/LitUnitManager.h"
#include "platform/Texts.h"

#include <functional>
#include <set>

float LitQuantity::Measure(const CLitSensor& annotation) const {
    std::set<const CLitAssyGroup*> parts;
    for (const auto& [id, anchor] : annotation.GetAnchorMap())
        if (!IsControlAnchor(id))
            parts.insert(dynamic_cast<const CLitAssyGroup*>(anchor->GetOwner()));
    float total = 0;
    for (const CLitAssyGroup* const part : parts) {
        const float value = part ? std::invoke(m_get, *part) : -1;
        if (value < 0) return -1;
        total += value;
    }
    return parts.empty() ? -1 : total;
}

void LitQuantity::ReplaceNumber(CLitActor& measurement) const {
    const CLitVornic* const core = measurement.GetVornic();
    CLitCommandManager* const history = core ? core->GetCommandManager() : nullptr;
    if (!history || Follow(measurement) >= 0) return;
    const LitRef<CLitPropNumerical<float>> number = MakeProperty();
    number->SetValue(Measure(measurement));
    number->SetChanged(true);
    const auto command = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    command->GetMap().SetProperty(&measurement, number);
    command->SetChained(true);
    history->PushCommand(command);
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
