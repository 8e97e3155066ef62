/*
 * Makes a property from a definition and checks whether a stored value suits it. CreateProperty
 * finds a maker function by the type's name, then copies label, group, order and flags from the
 * definition. LitFitToValue asks canHold about the value's element; if the value doesn't fit, it
 * returns a property of another type, chosen by the element's attributes. Neither reads the value
 * into the property it returns.
 */
#include "Fennix/meta/LitMetaPropertyDef.h"
#include "Fennix/meta/LitUserText.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropEnumString.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitVisitNumber.h"
#include "platform/Texts.h"
#include "platform/Xml.h"

#include <QRegularExpression>

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>

namespace {

template <class Property>
LitRef<CLitProperty> makePlain(const CLitMetaPropertyDef& definition) {
    return LitMake<Property>(definition.GetID());
}

/// Kind of quantity, as the units are numbered; -1 for an unknown name.
std::int32_t unitTypeOf(const QString& unit) {
    // The position in the list is the number, so the order mustn't change: "Length" is 0 and
    // "Volume" 7. Case matters, and "length" gives -1.
    static const QStringList names{"Length",       "Angle", "Time", "Speed",
                                   "Acceleration", "None",  "Area", "Volume"};
    return std::int32_t(names.indexOf(unit));
}

/// The nearest one that the type has: a float may lie just beyond the largest integer.
template <class Number>
Number toLimit(float limit) {
    using Plain = decltype(+Number());
    using Range = std::numeric_limits<Plain>;
    // The float nearest to 2147483647 is 2147483648, which no int holds, and converting it
    // directly would be undefined. A double holds both exactly, so the clamp gives 2147483647. The
    // unary plus in Plain turns a number class into its built-in type, for which numeric_limits
    // has values.
    return Plain(std::clamp(double(limit), double(Range::lowest()), double(Range::max())));
}

template <class Number>
LitRef<CLitProperty> makeNumber(const CLitMetaPropertyDef& definition) {
    const auto number = LitMake<CLitPropNumerical<Number>>(definition.GetID());
    // An unknown unit leaves the unit type as the property was constructed with.
    if (const std::int32_t type = unitTypeOf(definition.GetUnit()); type >= 0)
        number->SetUnitType(type);
    if (definition.IsBounded())
        number->SetRange(toLimit<Number>(definition.GetMinimum()),
                         toLimit<Number>(definition.GetMaximum()), true);
    return number;
}

LitRef<CLitProperty> makeEnumeration(const CLitMetaPropertyDef& definition) {
    const auto property = LitMake<CLitPropEnumString>(definition.GetID());
    // The labels are fixed here in the language of this moment.
    for (const auto& [id, entry] : definition.GetEntries())
        property->AddItem(id, entry.GetLabel(platform::textLanguage()));
    return property;
}

using Make = LitRef<CLitProperty> (*)(const CLitMetaPropertyDef&);

// Keys must be in lower case, because CreateProperty lowers the type's name before it looks here.
const std::map<QString, Make>& getTypes() {
    static const std::map<QString, Make> types{
        {"bool", makePlain<CLitProp<bool>>},      {"int", makeNumber<std::int32_t>},
        {"uint", makeNumber<std::uint32_t>},      {"long", makeNumber<CLitLong>},
        {"ulong", makeNumber<CLitULong>},         {"float", makeNumber<float>},
        {"double", makeNumber<double>},           {"time", makePlain<CLitProp<QDateTime>>},
        {"date", makePlain<CLitProp<QDateTime>>}, {"string", makePlain<CLitPropString>},
        {"color", makePlain<CLitPropColor>},      {"link", makePlain<CLitProp<CLitLink>>},
        {"path", makePlain<CLitPropPath>},        {"enum", makeEnumeration},
    };
    return types;
}

/// Whether documents write such a text for a number of that type.
template <class Number>
bool isWritten(QString text) {
    // As in part numbers.
    static const QRegularExpression leadingZero(QStringLiteral("^\\s*[-+]?0\\d"));
    // "007" and "-01" stay texts; "0" and "0.5" pass, since no digit follows their zero directly.
    if (text.contains(leadingZero)) return false;
    bool isRead = false;
    if constexpr (std::is_integral_v<Number>) {
        // "3.0" and "3." become "3". "3.5" keeps its fraction, so toLongLong fails and the value
        // counts as a text.
        static const QRegularExpression noFraction(QStringLiteral("\\.0*\\s*$"));
        // For uint, -1 and 4294967295 pass and 4294967296 doesn't.
        const qlonglong number = text.remove(noFraction).toLongLong(&isRead);
        // Unsigned ones are also written as the signed ones of the same bits.
        return isRead && number >= std::numeric_limits<std::int32_t>::min() &&
               number <= qlonglong(std::numeric_limits<Number>::max());
    } else {
        // A comma counts as the decimal point, so "1,5" is 1.5. "1e39" is too large for float but
        // not for double; infinity and NaN fail the comparison below.
        const double number = text.replace(u',', u'.').toDouble(&isRead);
        return isRead && std::abs(number) <= double(std::numeric_limits<Number>::max());
    }
}

/// As only texts and floating-point numbers are.
QString readProtected(const CLitProperty& property, const platform::XmlElement& element) {
    // A temporary text property does the reading, so that the property being tested stays as it
    // is.
    const auto text = LitMake<CLitPropString>(property.GetID());
    text->SetFlag(LIT_PROP_OWN_ELEMENT, true);
    text->ReadXml(element);
    return text->GetValue();
}

/// A text of another document, in one that means a number by its name. Files have to say so.
class ForeignText final : public CLitPropString {
public:
    using CLitPropString::CLitPropString;

    std::size_t GetObjectSize() const override { return sizeof(ForeignText); }
    // Copies have to be of this class too, because its WriteXml is what sets the mark.
    ForeignText* Clone() const override { return new ForeignText(*this); }
    void WriteXml(const platform::XmlElement& parent) const override {
        if (!ShouldSave()) return;
        CLitPropString::WriteXml(parent);
        // The base class has just appended its element, so the last one of this name is the one to
        // mark; earlier ones may belong to other properties.
        const std::vector<platform::XmlElement> elements = parent.children(GetName());
        if (!elements.empty()) elements.back().setAttribute(LIT_USER_TEXT, "1");
    }
};

bool canHold(const CLitProperty& property, const platform::XmlElement& element) {
    // The argument only names the type. The cast also accepts classes derived from CLitProp of
    // that type.
    const auto is = [&property]<class Value>(Value) {
        return dynamic_cast<const CLitProp<Value>*>(&property) != nullptr;
    };
    // These three attributes each belong to one type, so they decide before the value is looked
    // at.
    if (element.hasAttribute("Year")) return is(QDateTime());
    if (element.hasAttribute("R")) return is(CLitColor());
    if (element.hasAttribute("AutoLink")) return is(CLitLink());
    // Without a value there is nothing to contradict the type, and texts and links take any value.
    if (!element.hasAttribute("Value") || is(QString()) || is(CLitLink())) return true;
    // Comes after the test for texts: the mark speaks only against the other types.
    if (element.hasAttribute(LIT_USER_TEXT)) return false;

    const bool isProtected = element.attribute("Crypted") == u"1";
    const QString text =
        isProtected ? readProtected(property, element) : element.attribute("Value");
    if (is(bool()))
        return !isProtected &&
               QStringList{"0", "1", "true", "false"}.contains(text, Qt::CaseInsensitive);
    bool fits = false;
    // `fits` stays false for a property that isn't a number, such as a date whose element has only
    // a value. Of the numbers, only a float takes a protected value.
    LitVisitNumber<CLitProp>(property, [&]<class Plain>(const auto&, Plain) {
        fits = isWritten<Plain>(text) && (!isProtected || std::is_same_v<Plain, float>);
    });
    return fits;
}

} // namespace

// Null for an unknown type name, which LitFitToValue passes on as it is.
LitRef<CLitProperty> CLitMetaPropertyDef::CreateProperty() const {
    const auto type = getTypes().find(m_type.toLower());
    if (type == getTypes().end()) return nullptr;
    const LitRef<CLitProperty> property = type->second(*this);
    property->SetLabel(GetLabel(platform::textLanguage()));
    property->SetGroup(GetGroup());
    property->SetOrder(GetOrder());
    property->SetMarks(GetMarks());
    property->SetAnimatable(IsAnimatable());
    property->SetMergeable(IsMergeable());
    property->SetVisible(IsVisible());
    property->SetFlag(LIT_PROP_ENCRYPTED, GetFlags() & LIT_PROP_ENCRYPTED);
    property->SetChanged(true);
    return property;
}

// Tests the attributes in the order of canHold. An int whose value is "1.5" becomes a plain text,
// which needs no mark: it won't read as an int next time either. A marked "1" becomes a
// ForeignText, which writes the mark again; without it, the value would come back as a number.
LitRef<CLitProperty> LitFitToValue(const LitRef<CLitProperty>& property,
                                   const platform::XmlElement& element) {
    if (!property || canHold(*property, element)) return property;
    const std::int32_t id = property->GetID();
    LitRef<CLitProperty> fitting;
    if (element.hasAttribute("Year"))
        fitting = LitMake<CLitProp<QDateTime>>(id);
    else if (element.hasAttribute("R"))
        fitting = LitMake<CLitPropColor>(id);
    else if (element.hasAttribute("AutoLink"))
        fitting = LitMake<CLitProp<CLitLink>>(id);
    else if (element.hasAttribute(LIT_USER_TEXT))
        fitting = LitMake<ForeignText>(id);
    else
        fitting = LitMake<CLitPropString>(id);
    fitting->CopyBase(*property);
    return fitting;
}
