#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "engine/factories/LitObjFactory.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "platform/Xml.h"

#include <QSet>

#include <set>
#include <unordered_map>
#include <utility>

class CLitSaveContext;
class CLitView;

/// The object server of a document core: beside what all servers know it has the factories of the
/// document's objects, and reads and writes the document's XML.
///
/// Nothing that a file holds is trusted: an element that can't be read ends alone, with a line in
/// the log, and the rest is read.
class CLitKObjGlobalServer : public CLitObjGlobalServer, public CLitVornicHandler {
public:
    /// With a factory of each registered class.
    CLitKObjGlobalServer();
    ~CLitKObjGlobalServer() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitKObjGlobalServer); }
    void SetVornic(CLitVornic* core) override;

    /// Factories by the names of elements, or the "Type" of "Server" elements, exactly as written
    /// @{
    /// Takes the place of an earlier one.
    void RegisterFactory(const QString& key, const LitRef<CLitKObjFactory>& factory);
    /// Null when there is none.
    CLitKObjFactory* FindFactory(const QString& key) const;
    /// @}

    /// An anchor for "Anchor.3"; for other names the property that an object of a document would
    /// have. Null without a core.
    LitRef<CLitProperty> CreatePropertyForKey(const QString& name) override;

    /// Elements
    /// @{
    /// First pass: makes the object of an element, and what stands below it, and notes them in the
    /// context. False when there is no factory, and when the factory made nothing.
    bool CreateObject(const platform::XmlElement& element, LitCreatedObjects& created, bool attach,
                      CLitLoadContext& context);
    /// How many have come to a factory so far.
    std::uint64_t GetNumElementsRead() const { return m_nElementsRead; }
    /// The name of a view, a group or another object beside the assembly tree. The document's own
    /// keep theirs; of two instances of a document one has the group in front.
    QString ChooseName(const QString& ident, bool isTaken, CLitLoadContext& context);
    /// The object came with a sub-assembly's document.
    bool IsNameOfInstance(const QString& name) const { return m_instanceNames.contains(name); }
    /// The document itself was read with an object of that name beside its tree.
    bool IsOwnName(const QString& name) const { return m_ownNames.contains(name); }
    /// Names of the views that came with sub-assemblies' documents, in the order that somebody has
    /// given them in this one; empty while they stand as in the tree.
    /// @{
    const QStringList& GetOrderOfViews() const { return m_orderOfViews; }
    void SetOrderOfViews(const QStringList& names) { m_orderOfViews = names; }
    /// @}
    /// Second pass over everything that the context has noted.
    void ResolveObjects(CLitLoadContext& context);
    /// Reads the "Server" sections of a document in the order in which they need each other.
    void LoadSections(const platform::XmlElement& root, LitCreatedObjects& created,
                      CLitLoadContext& context);
    /// @}

    /// Documents ("vrkXml")
    /// @{
    /// Replaces the file as a whole; false, told to the user, when it couldn't.
    bool Save(const QString& path, CLitSaveContext& context);
    /// False when the file is no document.
    bool Load(const QString& path, CLitLoadContext& context, LitCreatedObjects* created = nullptr);
    /// Annotations of documents from before these rested as they were left (LitRestAsLeft), as far
    /// as they have been read since the last call.
    std::set<LitRef<CLitObject>> TakeOlderAnnotations() {
        return std::exchange(m_olderAnnotations, {});
    }
    /// @}

    /// Views files ("vrkView")
    /// @{
    /// All views of the document, or those listed.
    bool SaveViews(const QString& path, const std::vector<CLitView*>* views = nullptr);
    /// The number of new views; those that the document has already are passed over. -1 when the
    /// file is none of views.
    int LoadViews(const QString& path, CLitLoadContext& context,
                  LitCreatedObjects* created = nullptr);
    /// @}

protected:
    LitRef<CLitAssyRoot> CreateRoot(const QString& name) override;

private:
    std::unordered_map<QString, LitRef<CLitKObjFactory>> m_factories;
    // Logged once each.
    QSet<QString> m_unknownKeys;
    // Names beside the assembly tree of the document itself, as it was read.
    QSet<QString> m_ownNames;
    // The same of the documents that groups stand for.
    QSet<QString> m_instanceNames;
    std::set<LitRef<CLitObject>> m_olderAnnotations;
    // LIT_REMOVED_NODES of the document itself, as it was read.
    platform::XmlDocument m_removedNodes;
    std::uint64_t m_nElementsRead = 0;
    QStringList m_orderOfViews;
};
