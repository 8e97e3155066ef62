#pragma once

#include "engine/animation/scenario/LitNameScopes.h"
#include "engine/animation/scenario/LitScenarioTracks.h"
#include "engine/scene/group/LitNamesakes.h"
#include "engine/scene/group/LitTakenAlong.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "platform/Xml.h"

#include <QSet>
#include <QStringList>

#include <optional>
#include <unordered_set>

class CLitKObjFactory;
class CLitVornic;

/// One reading of a scenario file and of all that it refers to. It collects their tracks and gives
/// them to nobody. A child that can't be read is skipped.
class LitScenarioReader {
public:
    /// The root element of a scenario file.
    static constexpr char ROOT[] = "ScenarioVRK";
    /// Of an object: the properties whose tracks a linked product has brought. They hold only when
    /// that comes without animation.
    static constexpr char OF_PRODUCT[] = "OfProduct";

    enum Role {
        /// The document's own scenario: objects are known by their whole identifiers, and the
        /// timeline, the camera and the like are read too.
        DOCUMENT,
        /// The same, for the objects of the assembly alone.
        DOCUMENT_TRACKS,
        /// That of another document whose objects have joined this one. They are known by their
        /// identifiers there.
        MERGED,
        /// That of a product, wherever it stands in the assembly.
        PRODUCT
    };

    /// The groups are those that children, and the file of a product or of another document, can
    /// apply to. The names are the present ones of merged nodes, by those in its files.
    LitScenarioReader(CLitVornic& core, Role role, std::vector<CLitKAssyGroup*> groups,
                      const LitNameScopes::Names& nodeNames = {});

    /// Whether the file is there and is a scenario. The document doesn't change yet.
    bool CanRead(const QString& path) { return Open(path); }
    /// Whether any part that the file names is in the document, or may yet be loaded. A file
    /// without parts suits all documents. Those of its children aren't looked for.
    bool SuitsDocument(const QString& path);
    /// The scenario's children are reused by name. False when the file can't be read.
    bool ReadScenarioFile(const QString& path, CLitScenario& scenario, LitScenarioTracks& tracks);
    /// The same, of what hasn't been written: references lead from the file `base`, and the
    /// scenario keeps its file names.
    void ReadScenario(const platform::XmlDocument& document, const QString& base,
                      CLitScenario& scenario, LitScenarioTracks& tracks);
    /// The group whose product the scenario belongs to.
    void SetGroup(const CLitKAssyGroup& group);
    /// What the other document means whose scenario it is.
    void SetTerms(const LitDocumentTerms& terms);
    /// The content of the file that was read first.
    const platform::XmlDocument& GetDocument() const { return m_document; }
    /// No object has this identifier of the file that was read first.
    bool HasMissed(const QString& identifier) const { return m_missed.contains(identifier); }
    /// What that file says of annotations that its animation moves with linked documents.
    const LitTakenAlong& GetTakenAlong() const { return m_takenAlong; }
    /// Something that the files hold wasn't read.
    bool IsIncomplete() const { return m_bIncomplete; }
    /// References to those that aren't there, or are damaged.
    const QStringList& GetLostFiles() const { return m_lostFiles; }
    /// What the user is to be told when nothing is half made any more, each text once.
    const QStringList& GetMessages() const { return m_messages; }

    /// For the factories, while they read the objects of a file
    /// @{
    bool IsReadingDocument() const { return m_eRole == DOCUMENT && m_chain.size() == 1; }
    /// Lets the factory read the element for each object that the identifier stands for.
    void LoadServerObject(const QString& identifier, CLitKObjFactory& factory,
                          const platform::XmlElement& element, CLitLoadContext& context);
    /// The first element that names an object counts.
    bool HasTracksOf(CLitModifiable& object) const;
    void AddTracks(CLitModifiable& object, CLitTrackMap tracks);
    /// The first group in scope whose identifier ends so, or all bodies that it has become.
    std::vector<CLitModifiable*> ResolveInScope(const QString& identifier);
    /// @}

private:
    struct File {
        QString m_location;
        QString m_localPath;
        /// Without links, to tell loops.
        QString m_realPath = {};
        bool m_bInDataPath = false;
        platform::XmlDocument m_xml;
    };
    struct Reading {
        const File* m_pFile;
        CLitScenario* m_pScenario;
        QString m_base;
        LitScenarioTracks m_ownTracks = {};
        /// What the file's identifiers stand for; read when it is first asked for.
        std::optional<std::unordered_set<const CLitModifiable*>> m_named = {};
    };

    const File* Open(const QString& reference);
    QString GetRealPath(const QString& path);
    bool MayEnter(const File& file);
    /// These return the length in frames.
    /// @{
    std::int32_t Read(const File& file, CLitScenario& scenario, LitScenarioTracks& tracks,
                      const QString& base);
    std::int32_t ReadChild(const platform::XmlElement& element, CLitScenario& child,
                           const File& file, LitScenarioTracks& tracks);
    std::int32_t ReadObjects(const platform::XmlElement& root, LitScenarioTracks& tracks);
    /// @}
    /// False when the list is of a form that is no longer read.
    bool ReadChildren(const platform::XmlElement& root, LitScenarioTracks& tracks,
                      std::int32_t& duration);
    bool IsReadingRoot() const { return m_eRole != PRODUCT && m_chain.size() == 1; }
    /// By the identifier that they have in the root's file.
    std::vector<CLitModifiable*> FindOfRoot(const QString& identifier);
    /// Those in scope whose identifiers end so.
    std::vector<CLitKAssyGroup*> Match(const QString& identifier);
    /// By its path in the file that is read first, also when a linked product has it in another
    /// group by now.
    CLitKAssyGroup* FindByPath(const QString& identifier) const;
    /// It lies in a linked document that hasn't been read yet, or wasn't found.
    bool IsAwaited(const QString& identifier) const;
    /// The objects that the identifier stands for in the file being read.
    std::vector<CLitModifiable*> FindObjects(const QString& identifier);
    /// The file being read has the object's own identifier.
    bool IsNamed(const CLitModifiable& object);
    /// The first object that the element can mean; others may have its identifier in the file.
    CLitModifiable& ChooseNamesake(CLitModifiable& object, const QString& displayName);
    void LeaveToProduct(const platform::XmlElement& element, CLitModifiable& object);
    void Complain(int textId, const QStringList& arguments = {});

    CLitVornic& m_core;
    const Role m_eRole;
    LitNameScopes m_scopes;
    LitNamesakes m_namesakes;
    // What the file that is read first means in the document.
    CLitLoadContext m_meaning;
    // By the file that refers to them and the reference: a component's file is parsed once.
    std::map<std::pair<QString, QString>, std::optional<File>> m_files;
    // Without links, by the path that leads there.
    std::map<QString, QString> m_realFolders;
    // The files being read, the outermost first.
    std::vector<Reading> m_chain;
    std::size_t m_nFilesRead = 0;
    platform::XmlDocument m_document;
    LitTakenAlong m_takenAlong;
    QSet<QString> m_missed;
    QStringList m_messages;
    QStringList m_lostFiles;
    bool m_bIncomplete = false;
};
