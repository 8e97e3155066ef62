#include "engine/document/core/LitPropertyText.h"

#include "engine/scene/tree/LitModifiable.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropEnumString.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"

#include <QLocale>

template <class Property>
static const Property* As(const CLitProperty* property) {
    return dynamic_cast<const Property*>(property);
}

LitRef<CLitProperty> FindShownProperty(const CLitModifiable& object, std::int32_t id) {
    // Modifiers can change their owner; here only their values are taken.
    const LitRef<CLitIModifier> modifier =
        const_cast<CLitModifiable&>(object).FindModifier(id, false);
    return modifier ? modifier->GetProperty() : object.GetPropertyById(id);
}

QString GetPropertyDisplayText(const CLitProperty* property) {
    // Without a value, as the area of a part whose geometry tells nothing.
    if (!property || !property->IsChanged()) return {};
    if (const auto* choice = As<CLitPropEnum>(property)) return choice->GetValueDisplayText();
    if (const auto* choice = As<CLitPropEnumString>(property))
        if (const auto item = choice->GetItems().find(choice->GetValue());
            item != choice->GetItems().end())
            return item->text;
    if (const auto* text = As<CLitProp<QString>>(property)) return text->GetValue();
    if (const auto* flag = As<CLitProp<bool>>(property))
        return flag->GetValue() ? QStringLiteral("true") : QStringLiteral("false");
    if (const auto* number = As<CLitProp<std::int32_t>>(property))
        return QString::number(number->GetValue());
    if (const auto* number = As<CLitProp<std::uint32_t>>(property))
        return QString::number(number->GetValue());
    if (const auto* number = As<CLitProp<std::uint8_t>>(property))
        return QString::number(number->GetValue());
    if (const auto* number = As<CLitProp<float>>(property))
        return QString::number(number->GetValue(), 'f', 6);
    if (const auto* number = As<CLitProp<double>>(property))
        return QString::number(number->GetValue(), 'f', 6);
    if (const auto* date = As<CLitProp<QDateTime>>(property))
        return QLocale().toString(date->GetValue().date(), QLocale::ShortFormat);
    return {};
}
