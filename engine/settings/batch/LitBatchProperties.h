#pragma once

#include "engine/settings/document/LitFeatureFilter.h"
#include "engine/settings/preferences/LitSettings.h"
#include "Fennix/property/LitPropertySet.h"

#include <QStringList>

#include <array>

/// The settings of a batch conversion: its input files, and how they are imported and written. It
/// only holds them; the converter is another program.
class CLitBatchProperties {
public:
    /// Each is an element of the job's file.
    enum Section { PROPERTIES, TRANSLATE, UPDATE, IMAGE, SECTIONS };

    CLitBatchProperties();
    virtual ~CLitBatchProperties() = default;
    CLitBatchProperties(const CLitBatchProperties&) = delete;
    CLitBatchProperties& operator=(const CLitBatchProperties&) = delete;

    /// All but the version and the loaded flag.
    virtual void Assign(const CLitBatchProperties& source);
    /// The keys, the files and the recursive flag.
    virtual bool IsEqual(const CLitBatchProperties& other) const;
    bool IsDifferent(const CLitBatchProperties& other) const { return !IsEqual(other); }
    /// Of the keys and the recursive flag.
    virtual void SetDefaults();
    /// Leaves no key, no file and no feature filter.
    virtual void Clear();

    /// These tell the user when they fail. What a file lacks keeps its value.
    /// @{
    bool Save(const QString& path, bool withFileList) const;
    bool Load(const QString& path);
    /// @}
    /// Of the program that wrote the file last loaded, else of this one.
    const QString& GetVersion() const { return m_version; }

    /// A getter of a key that isn't there returns false, 0 or nothing.
#define LIT_BATCH_SETTING LIT_DECLARE_SETTING
#include "engine/settings/batch/LitBatchProperties.def"

    const CLitPropertySet& GetSection(Section section) const { return *m_sections[section]; }

    QStringList m_files;
    bool m_bRecursive = true;
    CLitFeatureFilter m_featureFilter;

protected:
    /// These get the root element.
    /// @{
    virtual void WriteSections(const platform::XmlElement& root) const;
    virtual void ReadSections(const platform::XmlElement& root);
    /// @}
    /// Between "Update" and "GenerateImage".
    virtual void WriteOwnSections(const platform::XmlElement& /*root*/) const {}

private:
    void WriteFileList(const platform::XmlElement& parent) const;
    void ReadFileList(const platform::XmlElement& list);

    std::array<LitValue<CLitPropertySet>, SECTIONS> m_sections;
    QString m_version;
};
