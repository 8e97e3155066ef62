#include "Fennix/forms/LitScalarForms.h"

#include "Fennix/forms/LitReadingState.h"
#include "Fennix/forms/LitWrittenFiles.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitProperty.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/services/LitCrypto.h"
#include "platform/Registry.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <type_traits>

using platform::RegistryKey;
using platform::XmlElement;

namespace {

template <class T>
constexpr bool isReal = std::is_floating_point_v<T>;

/// These are numbers in the registry; the others are texts there.
template <class T>
constexpr bool isRegistryNumber = std::is_same_v<T, bool> || std::is_same_v<T, std::uint8_t> ||
                                  std::is_same_v<T, std::uint32_t> || std::is_same_v<T, CLitULong>;

XmlElement appendElement(const CLitProperty& property, const XmlElement& parent) {
    return parent.appendElement(property.GetXmlName().view());
}

// Numbers

std::string toText(float value) { return FormatExact(value); }
std::string toText(double value) { return FormatDecimals(value); }
/// Unsigned numbers are written as the signed ones of the same bits.
template <class T>
std::string toText(T value) {
    return FormatInteger(std::int32_t(value));
}
/// Others write them as they are.
std::uint32_t parseUnsigned(const char* text) {
    constexpr long long highest = std::numeric_limits<std::uint32_t>::max();
    const long long number = std::strtoll(text, nullptr, 10);
    return number > 0 ? std::uint32_t(std::min(number, highest))
                      : std::uint32_t(ParseInteger(text));
}

template <class T>
T fromText(const char* text) {
    if constexpr (std::is_same_v<T, bool>)
        // Documents know only that; scripts say it in words, too.
        return qstrcmp(text, "1") == 0 ||
               (LoadingDocumentVersion() < 0 && qstricmp(text, "true") == 0);
    else if constexpr (isReal<T>)
        return std::is_same_v<T, float> ? T(ParseFloatAnyLocale(text))
                                        : T(ParseDoubleAnyLocale(text));
    else if constexpr (std::is_same_v<T, std::uint8_t>)
        return ParseByte(text);
    else if constexpr (std::is_same_v<T, std::uint32_t> || std::is_same_v<T, CLitULong>)
        return parseUnsigned(text);
    else
        return T(ParseInteger(text));
}

/// What these widths held before they were millimetres.
enum class OldWidth { None, Line, DoubleLine, Radius, Pixels };

OldWidth oldWidthOf(std::int32_t id) {
    static const std::vector<OldWidth> widths = [] {
        std::vector<OldWidth> known;
        const auto add = [&known](QStringView name, OldWidth width) {
            const auto id = std::size_t(CLitPropIDServer::Instance().GetID(name));
            known.resize(std::max(known.size(), id + 1), OldWidth::None);
            known[id] = width;
        };
        for (const QStringView name :
             {u"Text.LineWidth", u"Text.Attach.Line.Width", u"Text.Border.Width",
              u"ActorPoint.Width", u"Attach.Border.Width", u"ActorCurve.Extremity.Size",
              u"ActorCurve.BackLine.Width", u"ActorCurve.Line.Width", u"ActorCurve.Motif.Size",
              u"ActorCurve.Motif.BackLine.Size", u"ActorArrow.Border.Width", u"Line.Width"})
            add(name, OldWidth::Line);
        add(u"ActorCurve.Border.Width", OldWidth::DoubleLine);
        add(u"Digger.Radius", OldWidth::Radius);
        // Of wires, which are drawn in pixels to this day.
        add(u"ActorCurve.Width", OldWidth::Pixels);
        return known;
    }();
    return std::size_t(id) < widths.size() ? widths[std::size_t(id)] : OldWidth::None;
}

float inMillimetres(float value, OldWidth width) {
    constexpr float line = 0.37125f;
    switch (width) {
    case OldWidth::None:
    case OldWidth::Pixels:
        return value;
    case OldWidth::Line:
        return value * line;
    case OldWidth::DoubleLine:
        return value * line * 2;
    case OldWidth::Radius:
        return value * LitPaperExtents::Current().m_fHorizontal;
    }
    return value;
}

// Texts

/// The text of an element's "Value", and whether it was scrambled there.
struct StoredText {
    QString text;
    bool isCrypted = false;
};

StoredText readText(const XmlElement& element) {
    constexpr std::array<std::string_view, 2> names = {"Value", "Crypted"};
    const auto [value, crypted] = element.rawAttributes(names);
    StoredText stored{QString::fromUtf8(value)};
    stored.isCrypted = crypted && std::string_view(crypted) == "1";
    if (stored.isCrypted) {
        const double version = LoadingDocumentVersion();
        const bool isOld = version > 0 && version < 6.7;
        stored.text = isOld ? DecryptStringA(stored.text) : DecryptString(stored.text);
    }
    return stored;
}

void writeText(const XmlElement& element, const QString& text, bool crypted) {
    if (crypted) element.setAttribute("Crypted", "1");
    element.setAttribute("Value", crypted ? CryptString(text) : text);
}

std::vector<XmlElement> childElements(const XmlElement& parent) {
    std::vector<XmlElement> children;
    for (const XmlElement& node : parent)
        if (node.isElement()) children.push_back(node);
    return children;
}

// Dates

constexpr const char* dateFields[] = {"Year", "Month", "Day", "Hour", "Min", "Sec"};

std::array<int, 6> fieldsOf(const QDateTime& date) {
    if (!date.isValid()) return {-1, -1, -1, -1, -1, -1};
    const QDate day = date.date();
    const QTime time = date.time();
    return {day.year(), day.month(), day.day(), time.hour(), time.minute(), time.second()};
}

/// In universal time, which has no missing hours.
QDateTime dateOf(const std::array<int, 6>& fields) {
    const QDate day(fields[0], fields[1], fields[2]);
    const QTime time(fields[3], fields[4], fields[5]);
    if (!day.isValid() || !time.isValid() || day.year() < 100 || day.year() > 9999) return {};
    return {day, time, Qt::UTC};
}

} // namespace

// Numbers

template <class T>
void LitScalarForm<T>::WriteXml(const CLitProperty& property, const XmlElement& parent,
                                const T& value) {
    appendElement(property, parent).setAttribute("Value", toText(value));
}

template <class T>
bool LitScalarForm<T>::ReadXml(CLitProperty& property, const XmlElement& parent, T& value) {
    const XmlElement element = parent.child(property.GetXmlName());
    if (!element) return false;
    if (const char* text = element.rawAttribute("Value"))
        value = fromText<T>(text);
    else if constexpr (std::is_same_v<T, std::uint8_t>)
        value = 0;
    return true;
}

template <class T>
void LitScalarForm<T>::SaveToRegistry(const CLitProperty& property, const RegistryKey& key,
                                      const T& value) {
    if constexpr (isRegistryNumber<T>)
        key.setValue(property.GetName(), std::uint32_t(value));
    else if constexpr (isReal<T>)
        key.setValue(property.GetName(), QString::fromStdString(FormatExact(value)));
    else
        key.setValue(property.GetName(), QString::number(std::int32_t(value)));
}

template <class T>
bool LitScalarForm<T>::LoadFromRegistry(CLitProperty& property, const RegistryKey& key, T& value) {
    const auto stored = key.value(property.GetName());
    if (!stored) return false;
    if constexpr (isRegistryNumber<T>) {
        const auto number = stored->number();
        if (number) value = T(*number);
        return number.has_value();
    } else {
        const QByteArray text = stored->asText().toUtf8();
        if (!text.isEmpty()) value = fromText<T>(text.constData());
        return !text.isEmpty();
    }
}

template <>
void LitScalarForm<float>::WriteXml(const CLitProperty& property, const XmlElement& parent,
                                    const float& value) {
    const XmlElement element = appendElement(property, parent);
    if (property.GetFlags() & LIT_PROP_ENCRYPTED)
        writeText(element, QString::fromStdString(toText(value)), true);
    else
        element.setAttribute("Value", toText(value));
    if (oldWidthOf(property.GetID()) != OldWidth::None) element.setAttribute("Unit", "1");
}

template <>
bool LitScalarForm<float>::ReadXml(CLitProperty& property, const XmlElement& parent, float& value) {
    const XmlElement element = parent.child(property.GetXmlName());
    if (!element) return false;
    constexpr std::array<std::string_view, 2> names = {"Value", "Crypted"};
    const auto [text, crypted] = element.rawAttributes(names);
    if (text && crypted && std::string_view(crypted) == "1") {
        property.SetFlag(LIT_PROP_ENCRYPTED, true);
        value = ParseFloatAnyLocale(readText(element).text);
    } else if (text) {
        value = ParseFloatAnyLocale(text);
    }
    const OldWidth width = oldWidthOf(property.GetID());
    const bool isStored = LoadingDocumentVersion() >= 0;
    if (isStored && width != OldWidth::None && element.attribute("Unit").isEmpty())
        value = inMillimetres(value, width);
    return true;
}

// Texts

template <>
void LitScalarForm<QString>::WriteXml(const CLitProperty& property, const XmlElement& parent,
                                      const QString& value) {
    const XmlElement element = appendElement(property, parent);
    const bool crypted = property.GetFlags() & LIT_PROP_ENCRYPTED;
    if (property.IsMultiLine() && value.contains('\n')) {
        for (const QString& line : value.split('\n'))
            writeText(element.appendElement("Line"), line, crypted);
    } else {
        const bool isPath =
            LitWrittenFiles::HasNames() && dynamic_cast<const CLitPropPath*>(&property);
        writeText(element, isPath ? LitWrittenFiles::Write(value) : value, crypted);
    }
}

template <>
bool LitScalarForm<QString>::ReadXml(CLitProperty& property, const XmlElement& parent,
                                     QString& value) {
    const XmlElement element =
        property.GetFlags() & LIT_PROP_OWN_ELEMENT ? parent : parent.child(property.GetXmlName());
    if (!element) return false;

    if (element.child("Line")) {
        // What is read for an object that isn't there has the kind of another one's text.
        if (auto* const text = dynamic_cast<CLitPropString*>(&property)) text->SetMultiLine(true);
        QStringList texts;
        for (const XmlElement& line : childElements(element)) {
            const StoredText stored = readText(line);
            // A protected text is written protected again.
            if (stored.isCrypted) property.SetFlag(LIT_PROP_ENCRYPTED, true);
            texts << stored.text;
        }
        value = texts.join('\n');
        return true;
    }

    const StoredText stored = readText(element);
    if (stored.isCrypted) property.SetFlag(LIT_PROP_ENCRYPTED, true);
    value = stored.text;
    const double version = LoadingDocumentVersion();
    if (property.IsMultiLine() && version >= 0 && version < 6.4) value.replace(u'§', '\n');
    return true;
}

template <>
void LitScalarForm<QString>::SaveToRegistry(const CLitProperty& property, const RegistryKey& key,
                                            const QString& value) {
    key.setValue(property.GetName(), value);
}

template <>
bool LitScalarForm<QString>::LoadFromRegistry(CLitProperty& property, const RegistryKey& key,
                                              QString& value) {
    const auto stored = key.value(property.GetName());
    if (stored) value = stored->asText();
    return stored.has_value();
}

// Dates

template <>
void LitScalarForm<QDateTime>::WriteXml(const CLitProperty& property, const XmlElement& parent,
                                        const QDateTime& value) {
    const XmlElement element = appendElement(property, parent);
    const auto fields = fieldsOf(value);
    for (std::size_t i = 0; i < fields.size(); ++i)
        XmlSetAttribute(element, dateFields[i], fields[i]);
}

template <>
bool LitScalarForm<QDateTime>::ReadXml(CLitProperty& property, const XmlElement& parent,
                                       QDateTime& value) {
    const XmlElement element = parent.child(property.GetXmlName());
    if (!element) return false;
    std::array<int, 6> fields;
    for (std::size_t i = 0; i < fields.size(); ++i)
        fields[i] = XmlGetIntAttribute(element, dateFields[i]);
    value = dateOf(fields);
    // Nobody need have entered one.
    return value.isValid() || fields == fieldsOf({});
}

template <>
void LitScalarForm<QDateTime>::SaveToRegistry(const CLitProperty& property, const RegistryKey& key,
                                              const QDateTime& value) {
    key.setValue(property.GetName(), value.toString(QStringLiteral("yyyy-MM-dd-HH-mm-ss")));
}

template <>
bool LitScalarForm<QDateTime>::LoadFromRegistry(CLitProperty& property, const RegistryKey& key,
                                                QDateTime& value) {
    const auto stored = key.value(property.GetName());
    if (!stored || stored->asText().isEmpty()) return false;
    std::array<int, 6> fields{};
    std::sscanf(stored->asText().toLatin1().constData(), "%d-%d-%d-%d-%d-%d", &fields[0],
                &fields[1], &fields[2], &fields[3], &fields[4], &fields[5]);
    value = dateOf(fields);
    return value.isValid();
}

template struct LitScalarForm<bool>;
template struct LitScalarForm<std::uint8_t>;
template struct LitScalarForm<std::int32_t>;
template struct LitScalarForm<std::uint32_t>;
template struct LitScalarForm<CLitLong>;
template struct LitScalarForm<CLitULong>;
template struct LitScalarForm<float>;
template struct LitScalarForm<double>;
