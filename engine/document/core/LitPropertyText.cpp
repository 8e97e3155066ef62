/*
 * Finds the property of an object that people are to see and turns properties into text. The
 * lookup tries a modifier, then the object itself, then the part that the object is a solid of.
 * The text is chosen by the property's class, one test after another, and numbers go through the
 * unit manager's conversion and formatting.
 */
#include "engine/document/core/LitPropertyText.h"

#include "engine/scene/group/LitCadPart.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/group/LitRealLength.h"
#include "engine/scene/tree/LitModifiable.h"
#include "Fennix/meta/LitMetaPropertyDef.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropEnumString.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitVisitNumber.h"
#include "Fennix/values/LitUnitManager.h"
#include "Fennix/values/LitWrittenNumber.h"

#include <QLocale>

#include <type_traits>

template <class Property>
static const Property* As(const CLitProperty* property) {
    return dynamic_cast<const Property*>(property);
}

LitRef<CLitProperty> FindShownProperty(const CLitModifiable& object, std::int32_t id) {
    // Modifiers can change their owner; here only their values are taken.
    const LitRef<CLitIModifier> modifier =
        const_cast<CLitModifiable&>(object).FindModifier(id, false);
    // A modifier that is found decides alone: if it has no property, the object's own isn't tried,
    // and the search goes on with the part.
    const LitRef<CLitProperty> kept(modifier ? modifier->GetProperty()
                                             : object.GetPropertyById(id));
    if (kept) return LitToSeenValue(object, kept);
    const CLitKAssyGroup* const part = LitFindPartOfSolid(object);
    if (!part) return {};
    const auto ofPart = part->GetMetaProperties().find(id);
    // The part's property is cloned, so that a caller who changes the result leaves the part as it
    // is.
    return ofPart == part->GetMetaProperties().end() ? nullptr : LitClone(*ofPart->second);
}

QString GetNumberDisplayText(const CLitProperty& property, const CLitUnitManager* units) {
    QString text;
    LitVisitNumber<CLitPropNumerical>(property, [&]<class Plain>(const auto& number, Plain) {
        CLitUnit unit = units ? units->GetUnit(number.GetUnitType()) : CLitUnit();
        const bool hasUnit = unit.m_nType != CLitUnit::LIT_UNIT_NONE;
        if constexpr (std::is_integral_v<Plain>) {
            // Whole numbers skip the conversion here and leave it to FormatValue. Without a unit
            // they are written plainly: 12 gives "12".
            const Plain value = number.GetValue();
            if (KeepsWholeNumbers(unit)) unit.m_nPrecision = 0;
            text = hasUnit ? unit.FormatValue(double(value), true) : QString::number(value);
        } else {
            // The converted double is narrowed to the property's own type first, so that a float
            // isn't written with digits that it never held.
            const double shown =
                GetWrittenNumber(Plain(unit.ConvertValue(double(number.GetValue()))));
            // Only matters without a unit: properties with a meta property's name then get their
            // own format instead of the unit's.
            const bool isUsers = IsMetaPropertyName(property.GetName());
            text = hasUnit   ? unit.FormatConverted(shown, true)
                   : isUsers ? FormatWrittenNumber(shown, 6, unit.m_cSeparator)
                             : unit.FormatValue(shown, true);
        }
    });
    return text;
}

QString GetPropertyDisplayText(const CLitProperty* property, const CLitUnitManager* units) {
    // Without a value, as the area of a part whose geometry tells nothing.
    if (!property || !property->IsChanged()) return {};
    // The first test that matches and has a text wins. A string choice whose value isn't among its
    // items falls through to the tests below.
    if (const auto* choice = As<CLitPropEnum>(property)) return choice->GetValueDisplayText();
    if (const auto* choice = As<CLitPropEnumString>(property))
        if (const auto item = choice->GetItems().find(choice->GetValue());
            item != choice->GetItems().end())
            return item->text;
    if (const auto* text = As<CLitProp<QString>>(property)) return text->GetValue();
    if (const auto* flag = As<CLitProp<bool>>(property))
        return flag->GetValue() ? QStringLiteral("true") : QStringLiteral("false");
    // An empty text means that the property holds no number, and the search goes on.
    if (const QString number = GetNumberDisplayText(*property, units); !number.isEmpty())
        return number;
    if (const auto* link = As<CLitProp<CLitLink>>(property)) return link->GetValue().m_strValue;
    // Only the day is shown, in the short form of the default locale; the time of day is dropped.
    if (const auto* date = As<CLitProp<QDateTime>>(property))
        return QLocale().toString(date->GetValue().date(), QLocale::ShortFormat);
    return {};
}
