/*
 * Finds the length, area or volume of the parts that a measurement points at, and keeps its stored
 * number in line with them. MeasurePart() answers for one part and Measure() combines the answers.
 * The sign carries the meaning: above 0 is a value, 0 one that isn't known, -1 none at all.
 * ReplaceNumber() and KeepFollowed() only ask whether the result is negative, that is, whether the
 * measurement can still follow its parts.
 */
#include "engine/measurements/values/LitQuantity.h"

#include "engine/annotations/text/LitKeptMeasure.h"
#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitPropertyText.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/tree/LitAssyGroup.h"
#include "engine/scene/tree/LitPropertyPrototype.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/values/LitUnitManager.h"
#include "platform/Texts.h"

#include <set>

float LitQuantity::MeasurePart(const CLitAssyGroup& part) const {
    // Lengths come from the part itself; the other quantities are looked up among its properties
    // by the key.
    if (m_nUnit == CLitUnit::LIT_UNIT_LENGTH) return part.GetCurveLength();
    const LitRef<CLitProperty> shown =
        FindShownProperty(part, CLitPropIDServer::Instance().GetID(m_key));
    const auto* const number = dynamic_cast<const CLitPropNumerical<float>*>(shown.get());
    if (!number || !(number->GetValue() > 0)) return -1;
    // A number without the changed mark counts as not known, which differs from having none.
    return number->IsChanged() ? number->GetValue() : 0;
}

float LitQuantity::Measure(const CLitSensor& annotation) const {
    // A set, so that a part with several anchors is counted once. An owner that is no part, or a
    // missing one, goes in as null and makes the whole result -1 below.
    std::set<const CLitAssyGroup*> parts;
    for (const auto& [id, anchor] : annotation.GetAnchorMap())
        if (!IsControlAnchor(id))
            parts.insert(dynamic_cast<const CLitAssyGroup*>(anchor->GetOwner()));
    float total = 0;
    bool isKnown = true;
    for (const CLitAssyGroup* const part : parts) {
        const float value = part ? MeasurePart(*part) : -1;
        if (value < 0) return -1;
        // One unknown area or volume makes the sum unknown, while a length of 0 is a proper value.
        // Areas of 4 and 6 give 10, 4 and 0 give 0, 4 and -1 give -1; lengths of 3 and 0 give 3.
        isKnown &= value > 0 || m_nUnit == CLitUnit::LIT_UNIT_LENGTH;
        total += value;
    }
    if (parts.empty()) return -1;
    return isKnown ? total : 0;
}

void LitQuantity::ReplaceNumber(CLitActor& measurement) const {
    const CLitVornic* const core = measurement.GetVornic();
    CLitCommandManager* const history = core ? core->GetCommandManager() : nullptr;
    // As long as the parts yield a result, even 0, the measurement follows them and no number has
    // to be replaced.
    if (!history || Measure(measurement) >= 0) return;
    const LitRef<CLitPropNumerical<float>> number = MakeProperty();
    // Format() shows -1 as the word for a missing value.
    number->SetValue(-1);
    number->SetChanged(true);
    const auto command = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    command->GetMap().SetProperty(&measurement, number);
    // Has to be set before the push: it joins this change to the step of the drag, so that both
    // are undone together.
    command->SetChained(true);
    history->PushCommand(command);
}

void LitQuantity::KeepFollowed(CLitText& measurement) const {
    const std::int32_t id = CLitPropIDServer::Instance().GetID(m_key);
    // Anchors that still wait for their owner count as following, although Measure() can't find a
    // part for them yet.
    const bool follows = Measure(measurement) >= 0 || AwaitsAnchorOwner(measurement);
    if (follows && ShowsMeasureOfRest(measurement))
        measurement.SetNeutralValue(measurement.GetPropertyById(id).get());
}

bool LitQuantity::MoveLength(CLitProperty& value, const sglMatrixf& place) const {
    auto* const length = m_nUnit == CLitUnit::LIT_UNIT_LENGTH && value.GetName() == m_key
                             ? dynamic_cast<CLitPropNumerical<float>*>(&value)
                             : nullptr;
    // The -1 that stands for a missing value must not be scaled.
    if (!length || !(length->GetValue() > 0)) return false;
    // The length of the first column is the scale of the placement along x: with 2, a length of 5
    // becomes 10.
    length->SetValue(length->GetValue() * place.column(0).length());
    return true;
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
