/*
 * Translates between typed properties and the few kinds of value that pages hold. Both directions
 * try flag, text and colour by cast and leave the remaining kinds to the number visitor, so a new
 * kind of value has to be added to both.
 */
#include "gui/controls/sheets/LitPropertyValue.h"

#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitVisitNumber.h"

#include <QColor>

#include <algorithm>
#include <cmath>
#include <limits>

QVariant GetPageValue(const CLitProperty* property) {
    if (const auto* const flag = dynamic_cast<const CLitProp<bool>*>(property))
        return flag->GetValue();
    if (const auto* const text = dynamic_cast<const CLitProp<QString>*>(property))
        return text->GetValue();
    if (const auto* const colour = dynamic_cast<const CLitProp<CLitColor>*>(property)) {
        const CLitColor& value = colour->GetValue();
        return QColor(value.m_nRed, value.m_nGreen, value.m_nBlue, value.m_nAlpha);
    }
    QVariant number;
    // Null fails each cast above and gets this far, but the visitor needs an object.
    if (property)
        LitVisitNumber<CLitProp>(
            *property, [&](const auto& typed, auto) { number = double(typed.GetValue()); });
    return number;
}

void SetPageValue(CLitProperty* property, const QVariant& value) {
    if (auto* const flag = dynamic_cast<CLitProp<bool>*>(property))
        return flag->SetValue(value.toBool());
    if (auto* const text = dynamic_cast<CLitProp<QString>*>(property))
        return text->SetValue(value.toString());
    if (auto* const colour = dynamic_cast<CLitProp<CLitColor>*>(property)) {
        const auto chosen = value.value<QColor>();
        return colour->SetValue(CLitColor(std::uint8_t(chosen.red()), std::uint8_t(chosen.green()),
                                          std::uint8_t(chosen.blue()),
                                          std::uint8_t(chosen.alpha())));
    }
    if (!property) return;
    LitVisitNumber<CLitProp>(*property, [&]<class Plain>(auto& typed, Plain) {
        using Limits = std::numeric_limits<Plain>;
        // Halves go away from zero: 2.5 becomes 3 and -2.5 becomes -3. A bare cast would cut 2.9
        // down to 2.
        const double number = Limits::is_integer ? std::round(value.toDouble()) : value.toDouble();
        // Clamped while still a double, since casting one that lies outside the type's range is
        // undefined. For an unsigned 8-bit type 300 becomes 255.
        typed.SetValue(Plain(std::clamp<double>(number, Limits::lowest(), Limits::max())));
    });
}
