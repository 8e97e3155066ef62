/*
 * Keeps the definition of a user property and turns it into a "Meta" element and back. The type
 * decides in both directions whether unit and limits take part, so a reader has to set it before
 * asking HasLimits. Labels exist at two levels, for the definition and for each entry, and the two
 * differ both in the case of their language codes and in their XML: one element a language for the
 * definition, one attribute a language for an entry.
 */
#include "Fennix/meta/LitMetaPropertyDef.h"

#include "Fennix/forms/LitXml.h"

using platform::XmlElement;

namespace {

/// Group of the property grid: "User properties".
constexpr std::int32_t userProperties = 27;

// Exactly "1" is on; an absent attribute or a word such as "true" is off.
bool isOn(const XmlElement& element, const char* attribute) {
    return XmlGetAttribute(element, attribute) == u"1";
}

void setSwitch(const XmlElement& element, const char* attribute, bool on) {
    element.setAttribute(attribute, on ? "1" : "0");
}

bool hasName(const XmlElement& element, const char* name) {
    return element.name().compare(QLatin1String(name), Qt::CaseInsensitive) == 0;
}

} // namespace

bool IsMetaPropertyName(QStringView name) { return name.startsWith(u"Meta.", Qt::CaseInsensitive); }

const QString& CLitMetaPropertyDef::Entry::GetLabel(const QString& language) const {
    // Finds "de" under "DE". SetEntry stores labels as it gets them, so their codes must be in
    // upper case already.
    const auto found = m_labels.find(language.toUpper());
    return found == m_labels.end() ? m_defaultLabel : found->second;
}

CLitMetaPropertyDef::CLitMetaPropertyDef(QStringView name)
    : CLitProperty(name), m_unit(QStringLiteral("None")) {
    SetGroup(userProperties);
}

CLitMetaPropertyDef::~CLitMetaPropertyDef() = default;

const QString& CLitMetaPropertyDef::GetLabel(const QString& language) const {
    const auto found = m_labels.find(language.toLower());
    return found == m_labels.end() ? m_defaultLabel : found->second;
}

bool CLitMetaPropertyDef::AddLocalizedLabel(const QString& language, const QString& text) {
    // The first text of a language stays: after "de", a label for "DE" is refused, as both fold to
    // the same key.
    return m_labels.emplace(language.toLower(), text).second;
}

QString CLitMetaPropertyDef::GetLabelAndName() const {
    return m_defaultLabel + QStringLiteral(" (") + GetName() + ')';
}

void CLitMetaPropertyDef::SetLimits(float minimum, float maximum, bool bounded) {
    m_fMinimum = minimum;
    m_fMaximum = maximum;
    m_bBounded = bounded;
}

bool CLitMetaPropertyDef::HasLimits() const {
    return m_type.compare(u"int", Qt::CaseInsensitive) == 0 ||
           m_type.compare(u"float", Qt::CaseInsensitive) == 0;
}

bool CLitMetaPropertyDef::IsSameKind(const CLitMetaPropertyDef& other) const {
    // Units are compared with their case, types without it. Entries must agree in their labels
    // too, not just in their ids, while limits and the definition's own labels don't count.
    return m_type.compare(other.m_type, Qt::CaseInsensitive) == 0 && m_unit == other.m_unit &&
           m_entries == other.m_entries;
}

void CLitMetaPropertyDef::WriteXml(const XmlElement& parent) const {
    const XmlElement meta = XmlAppendElement(parent, "Meta");
    meta.setAttribute("Name", GetName());
    meta.setAttribute("Type", m_type);
    if (HasLimits()) meta.setAttribute("Unit", m_unit);
    meta.setAttribute("DefaultLabel", m_defaultLabel);
    setSwitch(meta, "Mergeable", IsMergeable());
    setSwitch(meta, "AnimAble", IsAnimatable());
    setSwitch(meta, "VizAble", IsVisible());
    // Written only when it is on; ReadXml takes the absence for off.
    if (GetMarks() & LIT_PROP_READ_ONLY) setSwitch(meta, "ReadOnly", true);
    // As a signed number of 16 bits, an order of 65535 goes out as -1, and the reader's cast makes
    // 65535 of it again.
    if (IsVisible()) XmlSetAttribute(meta, "VizOrder", std::int16_t(GetOrder()));
    XmlSetAttribute(meta, "VizGroup", GetGroup());
    if (HasLimits()) {
        setSwitch(meta, "Bounded", m_bBounded);
        meta.setAttribute("MinValue", FormatDecimals(m_fMinimum));
        meta.setAttribute("MaxValue", FormatDecimals(m_fMaximum));
    }

    if (!m_labels.empty()) {
        const XmlElement localizations = XmlAppendElement(meta, "Localizations");
        for (const auto& [language, text] : m_labels) {
            const XmlElement localization = XmlAppendElement(localizations, "Localization");
            localization.setAttribute("Lang", language);
            XmlAppendElement(localization, "Label").setAttribute("Value", text);
        }
    }
    if (!m_entries.empty()) {
        const XmlElement entries = XmlAppendElement(XmlAppendElement(meta, "Data"), "Entries");
        for (const auto& [id, entry] : m_entries) {
            const XmlElement element = XmlAppendElement(entries, "Entry");
            element.setAttribute("ID", id);
            element.setAttribute("DefaultLabel", entry.m_defaultLabel);
            if (entry.m_labels.empty()) continue;
            const XmlElement localizations = XmlAppendElement(element, "Localizations");
            // The language code is the attribute's name here, so a single element holds all labels
            // of the entry.
            for (const auto& [language, text] : entry.m_labels)
                localizations.setAttribute(language, text);
        }
    }
}

bool CLitMetaPropertyDef::ReadXml(const XmlElement& meta, const CLitPropertyContext&) {
    const QString name = XmlGetAttribute(meta, "Name");
    // The name goes in through the constructor of a fresh definition, whose base part is then
    // copied. This has to come before the setters below, which change that base part.
    CopyBase(CLitMetaPropertyDef(name));
    m_defaultLabel = XmlGetAttribute(meta, "DefaultLabel");
    if (m_defaultLabel.isEmpty()) m_defaultLabel = name;
    m_type = XmlGetAttribute(meta, "Type");
    SetMergeable(isOn(meta, "Mergeable"));
    SetAnimatable(isOn(meta, "AnimAble"));
    SetVisible(isOn(meta, "VizAble"));
    if (isOn(meta, "ReadOnly")) SetMarks(GetMarks() | LIT_PROP_READ_ONLY);
    // An invisible property has no "VizOrder" and gets 65535, which is -1 in 16 bits. A visible
    // one that lacks the attribute gets 0.
    SetOrder(std::uint16_t(IsVisible() ? XmlGetIntAttribute(meta, "VizOrder") : -1));
    const QString group = XmlGetAttribute(meta, "VizGroup");
    // The empty text is tested first because ParseInteger would make it group 0, which is also a
    // number that can be written.
    SetGroup(group.isEmpty() ? userProperties : ParseInteger(group));
    // Relies on the type read above. For other types these attributes are ignored even if the
    // element has them.
    if (HasLimits()) {
        m_unit = XmlGetAttribute(meta, "Unit");
        if (m_unit.isEmpty()) m_unit = QStringLiteral("None");
        m_bBounded = isOn(meta, "Bounded");
        const QString minimum = XmlGetAttribute(meta, "MinValue");
        const QString maximum = XmlGetAttribute(meta, "MaxValue");
        // An absent limit keeps the one that the definition has, which is 0 or 100 in a new one.
        if (!minimum.isEmpty()) m_fMinimum = ParseFloatAnyLocale(minimum);
        if (!maximum.isEmpty()) m_fMaximum = ParseFloatAnyLocale(maximum);
    }

    // A language that occurs twice keeps its first label, since AddLocalizedLabel doesn't replace.
    for (const XmlElement& localization : XmlSelectNode(meta, "Localizations"))
        for (const XmlElement& label : localization)
            if (hasName(label, "Label"))
                AddLocalizedLabel(XmlGetAttribute(localization, "Lang"),
                                  XmlGetAttribute(label, "Value"));

    for (const XmlElement& element : XmlSelectNode(XmlSelectNode(meta, "Data"), "Entries")) {
        if (!hasName(element, "Entry")) continue;
        // An id that occurs again meets the same entry: its default label is replaced, and its
        // other labels are merged.
        Entry& entry = m_entries[XmlGetAttribute(element, "ID")];
        entry.m_defaultLabel = XmlGetAttribute(element, "DefaultLabel");
        const XmlElement localizations = XmlSelectNode(element, "Localizations");
        // The value is fetched by the name as spelled in the file, and stored under upper case,
        // where Entry::GetLabel looks. Of "de" and "DE" the later one stays.
        for (const QString& language : localizations.attributeNames())
            entry.m_labels[language.toUpper()] = XmlGetAttribute(localizations, language);
    }
    return true;
}
