/*
 * Reads and writes a filter of three levels: types, the features of each type and the parameter
 * names of each feature. The two upper levels share the templates ReadEntries and WriteEntries, in
 * which each entry handles the content element of the level below. Reading adds to what is there,
 * so a caller that wants only the new content must clear the filter first, as the property form at
 * the end does.
 */
#include "engine/settings/document/LitFeatureFilter.h"

#include "Fennix/forms/LitValueForm.h"

#include "platform/Xml.h"

#include <QFileInfo>

namespace {

constexpr char FILTER[] = "IOFeaturesFilter";

/// Has the children of that name read themselves: the entry named by an attribute reads the content
/// element below. A child without it leaves no entry.
template <class Filter>
void ReadEntries(const platform::XmlElement& element, const char* childName, const char* attribute,
                 const char* contentName, std::map<QString, LitRef<Filter>>& entries) {
    // Children with the same attribute value are merged into one entry. An entry that copies of
    // the filter share is extended for them too.
    for (const platform::XmlElement& child : element.children(childName)) {
        const platform::XmlElement content = child.child(contentName);
        // Has to come before the map is indexed, since indexing alone would create a null entry.
        if (!content) continue;
        LitRef<Filter>& entry = entries[child.attribute(attribute)];
        if (!entry) entry = LitMake<Filter>();
        entry->ReadXml(content);
    }
}

template <class Filter>
void WriteEntries(const platform::XmlElement& element, const char* childName, const char* attribute,
                  const std::map<QString, LitRef<Filter>>& entries) {
    for (const auto& [name, entry] : entries) {
        if (!entry) continue;
        // The entry appends its own content element below this child, where ReadEntries looks for
        // it. An entry without content still writes that element and so survives a round trip.
        const platform::XmlElement child = element.appendElement(childName);
        child.setAttribute(attribute, name);
        entry->WriteXml(child);
    }
}

} // namespace

void CLitKnowledgeParamFilter::WriteXml(const platform::XmlElement& parent) const {
    const platform::XmlElement element = parent.appendElement("KnowledgeParameters");
    for (const QString& name : m_names)
        element.appendElement("KP").setText(name);
}

void CLitKnowledgeParamFilter::ReadXml(const platform::XmlElement& element) {
    // The names of the children aren't checked, and a name read twice is held twice.
    for (const platform::XmlElement& child : element)
        m_names.append(child.text());
}

void CLitNameFilter::WriteXml(const platform::XmlElement& parent) const {
    WriteEntries(parent.appendElement("FeatureNames"), "FeatureName", "Name", m_features);
}

void CLitNameFilter::ReadXml(const platform::XmlElement& element) {
    ReadEntries(element, "FeatureName", "Name", "KnowledgeParameters", m_features);
}

void CLitFeatureFilter::WriteXml(const platform::XmlElement& parent) const {
    WriteEntries(parent.appendElement(FILTER), "FeatureType", "Type", m_types);
}

void CLitFeatureFilter::ReadXml(const platform::XmlElement& element) {
    const bool isFilter = element.name() == QLatin1String(FILTER);
    ReadEntries(isFilter ? element : element.child(FILTER), "FeatureType", "Type", "FeatureNames",
                m_types);
}

void CLitFeatureFilter::LoadFromXml(const QString& pathOrText) {
    platform::XmlDocument document;
    // A path without a file is parsed as XML text. Successful reading adds to the types already
    // held.
    if (QFileInfo::exists(pathOrText) ? document.load(pathOrText) : document.parse(pathOrText))
        ReadXml(document.documentElement());
}

/// The filter's own element lies within that of the property. The registry has no form for it.
template <>
struct LitValueForm<CLitFeatureFilter> : LitValueFormBase<CLitFeatureFilter> {
    static void WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                         const CLitFeatureFilter& filter) {
        filter.WriteXml(parent.appendElement(property.GetName()));
    }
    static bool ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                        CLitFeatureFilter& filter) {
        // Without the element the filter stays as it was, and false tells the caller so.
        const platform::XmlElement element = parent.child(property.GetXmlName());
        if (!element) return false;
        // What the setting held before isn't part of it any more.
        filter.Clear();
        // The property IOFeaturesFilter has the same name as the filter's own element, so two
        // elements of that name are nested. Given the outer one, CLitFeatureFilter::ReadXml would
        // take it for the filter and find no types. Without an inner element, the outer one is
        // read itself.
        const platform::XmlElement inner = element.child(FILTER);
        filter.ReadXml(inner ? inner : element);
        return true;
    }
    static bool IsEqual(const CLitFeatureFilter& a, const CLitFeatureFilter& b) {
        return a.m_types == b.m_types;
    }
};

// Must follow the specialization above, which the instantiated property uses. Other files see only
// the extern declaration in the header.
template class CLitProp<CLitFeatureFilter>;
