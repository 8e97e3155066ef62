#pragma once

#include "Fennix/meta/LitIObsMetaProperties.h"
#include "Fennix/meta/LitMetaPropertyDef.h"
#include "Fennix/object/LitDispatcher.h"
#include "Fennix/object/LitManager.h"

#include <map>
#include <set>

/// Keeps definitions of user properties and tells its observers about them. Documents hold them in
/// a section of their own or name a file that holds them.
class CLitMetaPropertyManager : public CLitManager, public CLitDispatcher<CLitIObsMetaProperties> {
public:
    using Definitions = std::map<QString, LitRef<CLitMetaPropertyDef>>;

    CLitMetaPropertyManager();
    ~CLitMetaPropertyManager() override;

    /// Takes the place of a definition of the same name; false for null.
    virtual bool AddDefinition(const LitRef<CLitMetaPropertyDef>& definition);
    /// Null when there is none of exactly that name.
    virtual CLitMetaPropertyDef* FindDefinition(const QString& name) const;
    /// False when there is none of that name.
    virtual bool RemoveDefinition(const QString& name);
    /// By name.
    const Definitions& GetDefinitions() const { return m_definitions; }

    /// One that isn't enabled neither writes nor reads definitions, and collects nothing.
    void SetEnabled(bool on) { m_bEnabled = on; }
    bool IsEnabled() const { return m_bEnabled; }
    /// Write the name of the definitions' file back as it was read, because it is found in the data
    /// paths.
    void SetKeepFileName(bool on) { m_bKeepFileName = on; }

    /// The file of their own from which the definitions came; empty when there is none.
    const QString& GetExternalFilePath() const { return m_externalFilePath; }
    /// Appends the section of definitions. They stay in a file of their own when they came from one
    /// and the path is given of the document that names it. Many documents may share that file:
    /// only what was added, replaced or removed here changes there. What else it lacks stands in a
    /// second section.
    void WriteDefinitionsXml(const platform::XmlElement& parent,
                             const QString& documentPath = {}) const;
    /// Reads the section, into which its file has been loaded if it names one; the path is that of
    /// this file. False when the manager isn't enabled.
    bool ReadDefinitionsXml(const platform::XmlElement& section, const QString& filePath = {});
    /// The same of a document inside this one: only names that are new here get its definitions.
    /// `others` receives those by whose names something else is meant here.
    bool AddDefinitionsXml(const platform::XmlElement& section, Definitions& others);

    /// Adds a property for every value of a defined user property that an object's element holds.
    void CollectObjectMetaProperties(const platform::XmlElement& object,
                                     CLitPropertySet& properties);

private:
    struct ExternalFile;
    ExternalFile GetExternalFile(const QString& documentPath) const;
    void Store(const LitRef<CLitMetaPropertyDef>& definition);

    Definitions m_definitions;
    /// Names of those that were added, replaced or removed since the file was read or written.
    mutable std::set<QString> m_edited;
    /// Name of the file in the document.
    QString m_externalFileName;
    /// Where it was found.
    QString m_externalFilePath;
    bool m_bKeepFileName = false;
    bool m_bEnabled = true;
    bool m_bFileNameRead = false;
};
