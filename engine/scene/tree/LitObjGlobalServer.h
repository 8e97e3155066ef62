#pragma once

#include "engine/scene/group/LitHandleT.h"
#include "engine/scene/tree/LitObjectMatch.h"
#include "engine/scene/tree/LitServer.h"
#include "Fennix/property/LitPropertyContext.h"
#include "sgl/base/sglRef.h"
#include "sgl/sglVec.h"

#include <functional>
#include <memory>
#include <optional>

class CLitActor;
class CLitAssyGroup;
class CLitAssyNode;
class CLitAssyRoot;
class CLitLoadContext;
class LitGeodeRegistry;
class sglGeode;
class sglNode;

/// Attribute of nodes: their former paths, with "#" between them.
inline constexpr char LIT_FORMER_PATHS[] = "FormerPaths";
/// Ends those at which only annotations find the node.
inline constexpr char16_t LIT_FOR_ANNOTATIONS = u'/';

/// Finds a document's objects by text: those of the assembly tree through the tree's own index of
/// names, the others because they are registered here. Keeps handles for objects that are still to
/// come, and the geometry that actors share.
///
/// Texts are compared exactly. An identifier is the dotted path of a node or the name of a
/// registered object.
class CLitObjGlobalServer : public virtual CLitObject, public CLitIPropertyFactory {
public:
    CLitObjGlobalServer();
    ~CLitObjGlobalServer() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitObjGlobalServer); }

    /// Makes no property; the document's server does.
    LitRef<CLitProperty> CreatePropertyForKey(const QString& name) override;

    /// Objects
    /// @{
    /// An empty identifier stands for the object's name. Nodes of the tree needn't be registered,
    /// but may be. False for null and for objects without a name.
    bool RegisterObject(const QString& identifier, CLitModifiable* object);
    /// False when this object isn't registered so.
    bool UnregisterObject(const QString& identifier, CLitModifiable* object);
    const CLitServer<CLitModifiable>& GetRegistry() const { return m_objects; }
    /// Lets the registered objects write themselves.
    void SaveModifiables(const platform::XmlElement& parent, CLitSaveContext* context) const {
        m_objects.SaveXml(parent, context);
    }
    /// @}

    /// Assembly roots: the document's own has the empty name
    /// @{
    void RegisterRoot(const QString& name, CLitAssyRoot* root);
    void UnregisterRoot(const QString& name);
    bool ContainsName(const QString& name, CLitAssyRoot** root = nullptr) const;
    /// Null when there is none and none can be made.
    CLitAssyRoot* GetRoot(const QString& name);
    /// The root in which objects are looked for.
    void PushRoot(CLitAssyRoot* root);
    void PopRoot();
    CLitAssyRoot* GetCurrentRoot() const;
    /// @}

    /// Look-ups
    /// @{
    /// "-1" is the current root. A name alone finds registered objects and top-level nodes.
    CLitModifiable* FindModifiable(const QString& identifier) const;
    /// Appends it, and all bodies of a part that had a single one when that was called so.
    void CollectModifiables(const QString& identifier, std::vector<CLitModifiable*>& list) const;
    /// Where the node was in earlier states of its document. It is also found there, as is what
    /// lies below it, unless something else is there now.
    /// @{
    void AddFormerPaths(CLitAssyNode& node, const QStringList& paths);
    /// The latest first.
    QStringList GetFormerPaths(const CLitAssyNode& node) const;
    void WriteFormerPaths(const CLitAssyNode& node, const platform::XmlElement& element) const;
    /// @}
    /// The registered object of that name, or the first node, at any depth.
    CLitModifiable* FindObject(const QString& name) const;
    /// Appends the objects whose identifier is the text or ends with "." and the text; all for an
    /// empty text.
    void CollectByName(const QString& text, std::vector<CLitModifiable*>& list) const;
    /// Drops leading names until something matches as in CollectByName; null when several do.
    CLitModifiable* FindBySuffix(const QString& identifier) const;
    CLitModifiable* FindByDisplayName(const QString& text) const;
    void CollectByDisplayName(const QString& text, std::vector<CLitModifiable*>& list) const;
    /// Appends what a document names that is being read; one that is read into another names the
    /// objects below the group that stands for it. `matches` joins LitObjectMatch values.
    void CollectNamed(const QString& identifier, std::uint32_t matches,
                      const CLitLoadContext* context, std::vector<CLitModifiable*>& list) const;
    /// The first of them, by identifier or by name alone; null when there is none yet.
    CLitModifiable* FindNamed(const QString& identifier, const CLitLoadContext* context) const;
    /// Whether loaded views look for their objects by the ends of identifiers, too. A new server
    /// asks the preferences.
    bool IsResolutionForced() const { return m_bForcedResolution; }
    void SetResolutionForced(bool on) { m_bForcedResolution = on; }
    /// @}

    /// Handles of objects that are still to come
    /// @{
    /// Unbound, also when the object is there: it binds itself when it comes.
    LitRef<CLitHandle> GetHandle(const QString& identifier);
    /// For what CollectNamed doesn't find.
    LitRef<CLitHandle> GetNamedHandle(const QString& identifier, const CLitLoadContext* context);
    /// The same for an annotation's part, which may have become several bodies: the handle gets the
    /// one at the place on the part.
    LitRef<CLitHandle> GetAnnotationHandle(const QString& identifier, const sglVec3f& place,
                                           const CLitLoadContext* context);
    /// Gives the object to the handles that wait for what a document names so.
    void BindNamedHandles(CLitModifiable* object, const QString& identifier,
                          const CLitLoadContext& context);
    /// Gives the object to the handles that wait for it.
    void BindHandles(CLitModifiable* object, const QString& identifier);
    /// Takes out the handles that have their object and appends the actors: for a plain group those
    /// below it that belong to the product.
    static void ResolveHandles(CLitHandleSet& handles, std::vector<CLitActor*>& actors);
    /// @}

    /// Geometry, by the name of its user data and the file it came from (empty: the document's own)
    /// @{
    /// Any thread may use these; everything else here is for the user-interface thread.
    bool RegisterGeode(sglGeode* geode, const QString& sourceFile = QString());
    bool UnregisterGeode(sglGeode* geode);
    /// The file under which a geode is registered; nothing for others.
    std::optional<QString> FindFileOfGeode(const sglGeode* geode) const;
    /// Gives a registered geode another identifier.
    void ReregisterGeode(sglGeode* geode, const QString& identifier);
    /// Appends the geodes in the order in which they came; without a file those of all files.
    void FindGeometryNodes(const QString& identifier, std::vector<sglRef<sglGeode>>& list,
                           const QString* sourceFile = nullptr) const;
    /// The first of them, or null: a bolt may have ten thousand.
    sglRef<sglGeode> FindGeometryNode(const QString& identifier,
                                      const QString* sourceFile = nullptr) const;
    /// Appends the objects that show the geometry; that of a geode comes from its own file.
    void CollectGeometryUsers(const QString& identifier,
                              std::vector<LitRef<CLitAssyGroup>>& list) const;
    void CollectGeometryUsers(const sglGeode* geode,
                              std::vector<LitRef<CLitAssyGroup>>& list) const;
    /// The first of them that will do, or null. `accept` must not ask the server anything.
    LitRef<CLitAssyGroup> FindGeometryUser(const sglGeode* geode,
                                           const std::function<bool(CLitAssyGroup&)>& accept) const;
    /// Registered, with fewer than two users.
    bool IsGeometryUnshared(const QString& identifier) const;
    bool IsGeometryRegistered(const QString& identifier) const;
    /// Drops what nobody else holds.
    void PurgeGeometry();
    /// The object that shows a node, or null. Set and cleared here alone, so that no thread gets
    /// hold of one that goes.
    static CLitAssyGroup* FindObjectOfNode(const sglNode* node);
    static void SetObjectOfNode(sglNode* node, CLitAssyGroup* object);
    /// @}

protected:
    /// Null here; the document's server makes one for its core.
    virtual LitRef<CLitAssyRoot> CreateRoot(const QString& name);

private:
    friend class CLitAssyRoot;
    struct Names;

    void OnRootGone(CLitAssyRoot* root);
    template <class Function>
    void VisitBySuffix(QStringView names, const Function& function) const;
    bool IsRegistered(const CLitAssyNode* node) const;
    /// Not by a former path.
    CLitModifiable* FindPresent(const QString& identifier) const;
    Names& UpdateDisplayNames() const;

    CLitServer<CLitModifiable> m_objects;
    CLitServer<CLitAssyRoot> m_roots;
    // Those that still wait.
    CLitServer<CLitHandle> m_handles;
    std::vector<LitRef<CLitAssyRoot>> m_currentRoots;
    // Roots that know this server.
    std::vector<CLitAssyRoot*> m_servedRoots;
    std::unique_ptr<Names> m_names;
    std::unique_ptr<LitGeodeRegistry> m_geodes;
    bool m_bForcedResolution;
};
