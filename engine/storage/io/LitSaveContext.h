#pragma once

#include <QSet>
#include <QString>
#include <QStringList>

#include <cstdint>

/// Contents of a save.
class CLitSaveContext {
public:
    CLitSaveContext() = default;
    CLitSaveContext(std::uint32_t identifierMode, const QString& path, bool views, bool embed,
                    bool plainGeometry, bool markedOnly)
        : m_bViews(views),
          m_bEmbed(embed),
          m_bPlainGeometry(plainGeometry),
          m_bMarkedOnly(markedOnly),
          m_nIdentifierMode(identifierMode),
          m_path(path) {}

    /// Hidden actors become plain groups when something below them is visible, else they go.
    bool m_bVisibleOnly = false;
    bool m_bTracks = true;
    /// All views and selections, also those that aren't always saved.
    bool m_bViews = true;
    /// The document stands alone: instanced sub-assemblies in full, copied values too.
    bool m_bEmbed = true;
    /// Geometry identifiers without the file they come from.
    bool m_bPlainGeometry = false;
    /// Files that are named nevertheless, as their geometry stays there.
    QSet<QString> m_namedGeometry;
    /// Special actors.
    bool m_bAnnotations = true;
    /// The file has none of the groups that they lie in, only the root.
    bool m_bBelowRoot = false;
    bool m_bNeutralValues = true;
    /// The objects that the object server keeps.
    bool m_bModifiables = false;
    /// No views whose saved mark is clear.
    bool m_bMarkedOnly = false;
    /// Not 0: actors without a name get one.
    std::uint32_t m_nIdentifierMode = 0;
    /// The file being written, from which references go out; may be empty.
    QString m_path;
    /// Extensions of files that lie beside it and hold a share of the document.
    QStringList m_filesBeside;

    /// References to the documents of sub-assemblies
    /// @{
    /// Written as seen from the new file; else as they are.
    bool m_bRelativeReferences = false;
    /// Those of empty groups lead from the document that they stand in (data path resolution 0).
    bool m_bReferencesFromDocument = true;
    /// That document for the groups of the open one: its path, or its project's product root.
    QString m_referenceBase;
    /// @}
};

/// While it is on, texts write the values that only exports have.
inline bool g_bExportSave = false;
