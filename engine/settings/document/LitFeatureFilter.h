#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"
#include "Fennix/property/LitProp.h"

#include <QStringList>

#include <map>

/// Names of the knowledge parameters that an import takes over from a feature, in their order.
class CLitKnowledgeParamFilter : public CLitObject {
public:
    void WriteXml(const platform::XmlElement& parent) const;
    /// Appends the names.
    void ReadXml(const platform::XmlElement& element);

    QStringList m_names;
};

/// The features of one type that an import takes over, by name.
class CLitNameFilter : public CLitObject {
public:
    void WriteXml(const platform::XmlElement& parent) const;
    /// Adds to what the filter holds.
    void ReadXml(const platform::XmlElement& element);

    std::map<QString, LitRef<CLitKnowledgeParamFilter>> m_features;
};

/// The features of CAD files that an import takes over, by type. Copies share what lies below the
/// types.
class CLitFeatureFilter : public CLitObject {
public:
    void Clear() { m_types.clear(); }

    /// Appends an "IOFeaturesFilter" element.
    void WriteXml(const platform::XmlElement& parent) const;
    /// Adds to what the filter holds. Takes that element or its parent.
    void ReadXml(const platform::XmlElement& element);
    /// A file, or the document itself; what can't be read changes nothing.
    void LoadFromXml(const QString& pathOrText);

    std::map<QString, LitRef<CLitNameFilter>> m_types;
};

/// The filter as a setting.
extern template class CLitProp<CLitFeatureFilter>;
