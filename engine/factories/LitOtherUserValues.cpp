/*
 * Rewrites the user property values below a section in place, so that a document with other
 * definitions can take them in. A walk over the elements picks those under "Meta.", reads each
 * with the definition from the document it comes from, and creates the property expected here
 * under the same name. Translate compares the two kinds and gives the text that replaces "Value".
 * The definitions in m_otherDefinitions must be there before the walk, as names that it lacks are
 * passed over.
 */
#include "engine/factories/LitOtherUserValues.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "Fennix/meta/LitUserText.h"
#include "Fennix/property/LitPropEnumString.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitVisitNumber.h"
#include "Fennix/values/LitWrittenNumber.h"

#include <QLocale>

#include <algorithm>

using platform::XmlElement;

namespace {

QString GetChoiceText(const CLitPropEnumString& choice) {
    const auto item = choice.GetItems().find(choice.GetValue());
    return item == choice.GetItems().end() ? choice.GetValue() : item->text;
}

/// The key that stands for the text, or the text itself.
QString FindChoice(const CLitPropEnumString& choices, const QString& text) {
    // With two items of the same text, the first in the order of the container wins. A text that
    // no item has is kept, so the value isn't lost.
    const CLitPropEnumString::Items& items = choices.GetItems();
    const auto item = std::ranges::find(items, text, &CLitPropEnumString::Item::text);
    return item == items.end() ? text : item.key();
}

/// Null for a value that stays as it is written.
QString Translate(const CLitProperty& value, const CLitProperty& expected,
                  const CLitUnitManager& units) {
    if (const auto* const choice = dynamic_cast<const CLitPropEnumString*>(&value)) {
        const auto* const choices = dynamic_cast<const CLitPropEnumString*>(&expected);
        return choices ? FindChoice(*choices, GetChoiceText(*choice)) : GetChoiceText(*choice);
    }
    const auto* const flag = dynamic_cast<const CLitProp<bool>*>(&value);
    // Words are needed only where no flag is expected; "true" or "false" then reads sensibly as
    // text.
    if (flag && !dynamic_cast<const CLitProp<bool>*>(&expected))
        return flag->GetValue() ? QStringLiteral("true") : QStringLiteral("false");
    QString text;
    LitVisitNumber<CLitPropNumerical>(value, [&]<class Plain>(const auto& number, Plain) {
        const CLitUnit unit = units.GetUnit(number.GetUnitType());
        const bool hasUnit = unit.m_nType != CLitUnit::LIT_UNIT_NONE;
        // Leaving here keeps the text null, so the caller doesn't touch the attribute.
        if (hasUnit && value.HasUnitOf(expected)) return;
        using Real = std::conditional_t<std::is_same_v<Plain, float>, float, double>;
        // The conversion runs in double, but a number stored as float goes back to float before it
        // is rounded for writing; otherwise digits that a float can't hold could show up.
        const double shown = GetWrittenNumber(Real(unit.ConvertValue(double(number.GetValue()))));
        // Documents write 4711 as 4711.000000.
        text = QString::number(shown, 'f', QLocale::FloatingPointShortest);
        // A value shown as 2.5 in a unit abbreviated "mm" becomes "2.5 mm".
        if (hasUnit) text += u' ' + unit.GetAbbreviation();
    });
    return text;
}

} // namespace

void LitTranslateUserValues(const XmlElement& section, const CLitVornic& core,
                            const CLitLoadContext& context) {
    // A stack replaces recursion, so elements aren't met in document order; each is translated on
    // its own, and the order doesn't matter. The element is copied out before pop_back, as the
    // insertion below may move the vector's storage.
    std::vector<XmlElement> elements{section};
    while (!elements.empty()) {
        const XmlElement element = elements.back();
        elements.pop_back();
        if (!element.rawName().starts_with("Meta.")) {
            elements.insert(elements.end(), element.begin(), element.end());
            continue;
        }
        const auto other = context.m_otherDefinitions.find(element.name());
        // Protected ones stay so.
        if (other == context.m_otherDefinitions.end() || !element.hasAttribute("Value") ||
            element.hasAttribute("Crypted"))
            continue;
        const LitRef<CLitProperty> value = LitFitToValue(other->second->CreateProperty(), element);
        const LitRef<CLitProperty> expected =
            core.GetPropertyManager()->FindDefinition(element.name())->CreateProperty();
        if (!value || !expected || !value->ReadXml(element.parent())) continue;
        // This has to precede Translate, which would otherwise write the unconverted number.
        context.m_quantities.ConvertSeen(*value);
        if (const QString text = Translate(*value, *expected, *core.GetUnitManager());
            !text.isNull())
            element.setAttribute("Value", text);
        // The mark depends on the kind that the value had in its own document, not on whether
        // "Value" was rewritten.
        if (dynamic_cast<const CLitPropString*>(value.get()))
            element.setAttribute(LIT_USER_TEXT, "1");
    }
}
