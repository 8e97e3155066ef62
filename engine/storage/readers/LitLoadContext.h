#pragma once

#include "engine/document/core/LitForwardRef.h"
#include "engine/scene/group/LitProductUnit.h"
#include "engine/scene/tree/LitObjectMatch.h"
#include "Fennix/meta/LitMetaPropertyDef.h"
#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"
#include "platform/Xml.h"
#include "sgl/sglMatrix.h"

#include <QSet>
#include <QString>
#include <QStringList>

#include <functional>
#include <map>
#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

class CLitAssyGroup;
class CLitAssyNode;
class CLitIModifier;
class CLitKObjFactory;
class CLitView;
class LitGeometryFile;
class LitScenarioReader;

/// The identifier with the uppermost node's new name, if there is one. Names may hold points.
QString LitRenameTopNode(const QString& identifier,
                         const std::map<QString, QString, std::less<>>& names);

/// An element of the document being read, who read it, and what came of it (null: nothing new).
struct LitLoadRecord {
    platform::XmlElement m_element;
    CLitKObjFactory* m_pFactory;
    LitRef<CLitObject> m_object;
};

/// Source and target of a load.
class CLitLoadContext {
public:
    /// The document being read.
    QString m_path;
    /// Extensions of the files beside it that hold a share of the document, as it says.
    QStringList m_filesBeside;
    /// The geometry that belongs to it; empty for the document's own.
    QString m_geometryFile;
    /// Brings more of that geometry; not owned, null when there is no more to come.
    LitGeometryFile* m_pGeometry = nullptr;
    /// Other geometry files that it names, by the texts that name them.
    struct GeometryFile {
        QString m_path;
        /// There is nothing more to read.
        bool m_bRead = false;
    };
    std::map<QString, GeometryFile> m_otherGeometryFiles;
    /// The geometry becomes the document's own: the file that it comes from won't stay.
    bool m_bKeepGeometry = false;
    /// New names of pictures and linked files, by those in the file, which the document has given
    /// to others.
    std::map<QString, QString> m_fileNames;
    /// An actor's geometry wasn't found, and a save would forget where it was.
    bool m_bGeometryMissed = false;
    /// The first of the other files that lacked some.
    QString m_missedFile;
    /// Name of the assembly root that receives the objects; empty for the document's own.
    QString m_rootName;
    /// Under which objects are created; not owned.
    CLitAssyGroup* m_pParentGroup = nullptr;
    /// The group that stands for the document; empty unless it is read into another one. What it
    /// names lies below that group.
    QString m_identifierPrefix;
    /// Where that group stands at rest. What the document has in world coordinates goes there.
    sglMatrixf m_place = sglIdentity<float>;
    /// From the units of such a document.
    LitQuantityConversion m_quantities;
    /// By these names of user properties it means something else than the document that it joins.
    std::map<QString, LitRef<CLitMetaPropertyDef>> m_otherDefinitions;
    /// What such a document brings beside its assembly tree: the names of its views, groups, hot
    /// spots and cameras, and those that they have in the document itself.
    std::map<QString, QString> m_names;
    /// The same of documents that come behind it in the tree, and may have been read before. Listed
    /// when the first view is placed.
    std::optional<QSet<QString>> m_namesBehind;
    /// New names of the document's uppermost nodes, by those in the file, which nodes that were
    /// there before have.
    std::map<QString, QString, std::less<>> m_nodeNames;
    /// What an identifier in the file is in the document, with both of these.
    QString GetFullPath(const QString& identifier) const;
    /// Receives these nodes; null when all keep their names.
    const CLitAssyGroup* m_pNamedGroup = nullptr;
    /// Uppermost nodes of the open document that the file is merged with. Lists of the file that
    /// name the whole tree don't mean them.
    std::unordered_set<const CLitAssyNode*> m_others;
    /// At once, whatever the settings of load on demand.
    bool m_bLoadGeometry = false;
    /// Results of these settings, determined when the first part is read.
    std::optional<bool> m_isGeometryWanted;
    /// Update flag of the groups.
    bool m_bModifiable = true;
    bool m_bSelections = true;
    bool m_bPersistentSelections = true;
    /// Mark of the views.
    bool m_bAlwaysSave = true;
    bool m_bCADViewsOnly = false;
    /// Receives the document's views that the file has otherwise, each with that of the file. Null
    /// when those of the file are passed over.
    std::vector<std::pair<LitForwardRef<CLitView>, LitForwardRef<CLitView>>>* m_pChangedViews =
        nullptr;
    /// Takes the tracks, and knows the scope of identifiers; null unless the file is a scenario.
    LitScenarioReader* m_pScenario = nullptr;
    /// The file becomes the document itself: its settings, its identity and its timeline hold.
    bool m_bAsDocument = false;
    /// Data of the running program, which needs no conversion from older versions.
    bool m_bCurrentForm = false;
    /// How the objects of views are found: LitObjectMatch values.
    std::uint32_t m_nMatches = LIT_MATCH_PLAIN_NAME;

    /// Receives new modifiers of an object whose values are read, in the order of their ids, for
    /// whoever goes on to apply these; null when nobody does.
    std::vector<LitRef<CLitIModifier>>* m_pModifiers = nullptr;

    /// Told of every object that is read; may be empty.
    std::function<void()> m_advance;
    /// Nobody needs the elements afterwards: they go as soon as they are read, and their memory
    /// serves the objects.
    bool m_bConsumesElements = false;

    /// What waits for the second pass.
    std::vector<LitLoadRecord> m_records;
    /// What was made of the element that the second pass is at; null for what was there before.
    CLitObject* GetCurrentObject() const { return m_pCurrentObject; }

private:
    friend class CLitKObjGlobalServer;

    CLitObject* m_pCurrentObject = nullptr; // held by its record
    int m_nDepth = 0;
};
