#include "engine/document/core/LitPropertyText.h"

#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"

#include <QLocale>

template <class Property>
static const Property* As(const CLitProperty* property) {
    return dynamic_cast<const Property*>(property);
}

QString GetPropertyDisplayText(const CLitProperty* property) {
    if (const auto* choice = As<CLitPropEnum>(property)) return choice->GetValueDisplayText();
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
