/*
 * Carries a unit between the object and its two stored shapes: one XML element with six
 * attributes, or five registry numbers under a prefix. The type travels as an attribute in XML,
 * but in the registry it is what picks the prefix, so a unit must have its type set before it is
 * saved or loaded there. Both readers put the separator's code through one helper, which makes up
 * for a missing one.
 */
#include "Fennix/forms/LitUnitForm.h"

#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitProperty.h"
#include "platform/Registry.h"

using UnitForm = LitValueForm<CLitUnit>;

namespace {

/// Empty for a kind that the registry doesn't hold. Lengths are spelled as they have always been.
QString registryPrefix(const CLitUnit& unit) {
    switch (unit.m_nType) {
    case CLitUnit::LIT_UNIT_LENGTH:
        return QStringLiteral("Unit.Lenght.");
    case CLitUnit::LIT_UNIT_ANGLE:
        return QStringLiteral("Unit.Angle.");
    case CLitUnit::LIT_UNIT_AREA:
        return QStringLiteral("Unit.Area.");
    case CLitUnit::LIT_UNIT_VOLUME:
        return QStringLiteral("Unit.Volume.");
    default:
        return {};
    }
}

/// Numbers without a separator would read a hundred times as large.
char toSeparator(std::int64_t code) {
    // The cast keeps the low eight bits: 44 gives a comma, while 0, which ReadXml also gets for an
    // absent attribute, ends as a point.
    const char separator = char(code);
    return separator ? separator : '.';
}

} // namespace

void UnitForm::WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                        const CLitUnit& value) {
    const platform::XmlElement element = XmlAppendElement(parent, property.GetXmlName().view());
    XmlSetAttribute(element, "Type", value.m_nType);
    XmlSetAttribute(element, "Range", value.m_nRange);
    XmlSetAttribute(element, "Precision", value.m_nPrecision);
    // The character goes out as its code, a comma as 44. Being unsigned, the code stays within 0
    // to 255.
    XmlSetAttribute(element, "Separator", std::uint8_t(value.m_cSeparator));
    XmlSetAttribute(element, "ShowName", value.m_nShowName);
    XmlSetAttribute(element, "RangeLitToSI", value.GetRangeLitToSI());
}

bool UnitForm::ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                       CLitUnit& value) {
    const platform::XmlElement element = parent.child(property.GetXmlName());
    if (!element) return false;
    // From here on the element decides every field: an absent attribute sets 0 and doesn't keep
    // the old value, unlike in LoadFromRegistry.
    value.m_nType = XmlGetIntAttribute(element, "Type");
    value.m_nRange = XmlGetIntAttribute(element, "Range");
    value.m_nPrecision = XmlGetIntAttribute(element, "Precision");
    value.m_cSeparator = toSeparator(XmlGetIntAttribute(element, "Separator"));
    value.m_nShowName = XmlGetIntAttribute(element, "ShowName");
    const QString range = XmlGetAttribute(element, "RangeLitToSI");
    // ParseInteger would make 0 of an absent attribute, so the default of 1 has to be chosen
    // before it.
    value.SetRangeLitToSI(range.isEmpty() ? 1 : ParseInteger(range));
    return true;
}

void UnitForm::SaveToRegistry(const CLitProperty&, const platform::RegistryKey& key,
                              const CLitUnit& value) {
    const QString prefix = registryPrefix(value);
    if (prefix.isEmpty()) return;
    const platform::RegistryBatch batch;
    key.setValue(prefix + "Range", std::uint32_t(value.m_nRange));
    key.setValue(prefix + "Precision", std::uint32_t(value.m_nPrecision));
    // Sign extension makes a large number of a code above 127: 0xB7 is stored as 0xFFFFFFB7.
    // toSeparator cuts it back to the same character.
    key.setValue(prefix + "Separator", std::uint32_t(std::int8_t(value.m_cSeparator)));
    key.setValue(prefix + "ShowName", std::uint32_t(value.m_nShowName));
    key.setValue(prefix + "RangeLitToSI", std::uint32_t(value.GetRangeLitToSI()));
}

bool UnitForm::LoadFromRegistry(CLitProperty&, const platform::RegistryKey& key, CLitUnit& value) {
    const QString prefix = registryPrefix(value);
    // A kind without a prefix, or a key that isn't there, counts as success, and the unit stays as
    // it is.
    if (prefix.isEmpty() || !key.exists()) return true;
    const auto range = key.number(prefix + "Range");
    const auto precision = key.number(prefix + "Precision");
    const auto separator = key.number(prefix + "Separator");
    const auto showName = key.number(prefix + "ShowName");
    const auto rangeLitToSI = key.number(prefix + "RangeLitToSI");
    // Each number stands for itself: one that is absent leaves its field alone. The casts bring
    // back negative values, which SaveToRegistry stored as unsigned: 4294967295 is -1 again.
    if (range) value.m_nRange = std::int32_t(*range);
    if (precision) value.m_nPrecision = std::int32_t(*precision);
    if (separator) value.m_cSeparator = toSeparator(*separator);
    if (showName) value.m_nShowName = std::int32_t(*showName);
    if (rangeLitToSI) value.SetRangeLitToSI(std::int32_t(*rangeLitToSI));
    return range && precision && separator && showName && rangeLitToSI;
}
