/*
 * Turns identifiers, names and display names into scene objects, and binds handles to objects that
 * come later. Registered objects are looked up in m_objects, other nodes through the current root,
 * which is the top of the PushRoot stack, so finding nodes needs a root there. GetHandle records a
 * handle as waiting; RegisterObject and BindNamedHandles end the wait through BindHandles. The
 * tables in Names have to change together with m_objects and m_handles. Paths noted by
 * AddFormerPaths serve both lookup and binding. Geometry calls are passed on to m_geodes.
 */
#include "engine/scene/tree/LitObjGlobalServer.h"

#include "engine/scene/actor/LitActor.h"
#include "engine/scene/actor/LitGeodeRegistry.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/group/LitMissingContent.h"
#include "engine/scene/tree/LitAssyRoot.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "Fennix/property/LitProperty.h"

#include <map>
#include <utility>

namespace {

// Without a point, lastIndexOf gives -1 and the whole identifier is returned. The result is a view
// into the argument and must not outlive it.
QStringView LastName(QStringView identifier) {
    return identifier.sliced(identifier.lastIndexOf(u'.') + 1);
}

/// Between the identifier that a handle for annotations waits for and the place on that part.
constexpr char16_t BEFORE_PLACE = u'\n';

QStringView WithoutPlace(QStringView identifier) {
    const qsizetype end = identifier.indexOf(BEFORE_PLACE);
    return end < 0 ? identifier : identifier.first(end);
}

// Whole names must match: "A.BC" ends with "BC", but not with "C", because the character before it
// is no point. If names is longer than the path, endsWith fails before the index is used.
bool EndsWithNames(QStringView path, QStringView names) {
    const qsizetype before = path.size() - names.size();
    return path.endsWith(names) && (before == 0 || path[before - 1] == u'.');
}

QString GetFullPath(const QString& identifier, const CLitLoadContext* context) {
    return context ? context->GetFullPath(identifier) : identifier;
}

using FormerNames = std::unordered_map<QString, QString>;

// Whether the node's identifier is the path or, unless `whole`, ends with its names. The path may
// have the former names of groups.
bool IsAtPath(const CLitAssyNode* node, const CLitAssyRoot* root, QStringView path, bool whole,
              const FormerNames* formerNames = nullptr) {
    // Compares from the node upwards, cutting off one name and its point per round. For
    // "Car.Door", the node Door takes "Door", chop(5) leaves "Car", and the parent Car uses up the
    // rest. A name that itself holds points is compared in one piece.
    for (;;) {
        QString name = node->GetPathName();
        if (!EndsWithNames(path, name)) {
            if (!formerNames) return false;
            const auto former = formerNames->find(name);
            if (former == formerNames->end() || !EndsWithNames(path, former->second)) return false;
            name = former->second;
        }
        const CLitAssyGroup* const parent = node->GetParent();
        // The path is used up. A whole path must also have arrived just below the root; for an
        // ending, it doesn't matter what is above.
        if (path.size() == name.size()) return !whole || parent == root;
        // Names are left over, but there is no group above to match them.
        if (parent == root) return false;
        node = parent;
        path.chop(name.size() + 1);
    }
}

} // namespace

template <>
void CLitServer<CLitModifiable>::SaveXml(const platform::XmlElement& parent,
                                         CLitSaveContext* context) const {
    for (const auto& [identifier, object] : GetSorted())
        if (object->IsSavedByServer()) object->SaveXML(parent, context);
}

// Indexes beside m_objects and m_handles. RegisterObject and UnregisterObject keep m_registered in
// step; GetHandle, GetAnnotationHandle and StopAwaiting do so for m_awaited and m_places.
struct CLitObjGlobalServer::Names {
    struct Named {
        CLitModifiable* m_pObject;
        // Index of the next object of the same display name; 0 for none.
        std::size_t m_nNext;
    };

    // Identifiers of registered objects by their last name.
    std::unordered_multimap<QString, QString> m_registered;
    // How many handles wait for an object of that last name.
    std::unordered_map<QString, std::size_t> m_awaited;
    // The number of waiting handles from which GetHandle drops unused ones; it is set anew after
    // each such run.
    std::size_t m_nHandlesToClean = 1000;
    // Places on parts for which annotations wait, by the part's identifier and the handle's.
    std::unordered_map<QString, std::map<QString, sglVec3f>> m_places;
    // Those that nodes have in older documents, where siblings may share one, by the present ones.
    FormerNames m_formerNames;

    // Present paths of nodes by former ones, and the other way round, the latest first.
    std::unordered_map<QString, QStringList> m_movedNodes;
    // Equal keys keep the order in which they were inserted, so GetFormerPaths returns the paths
    // in the order AddFormerPaths took them.
    std::multimap<QString, QString> m_formerPaths;

    // Registered objects by identifier, then the nodes of the current root, parents first.
    std::vector<Named> m_displayed;
    // Indexes into m_displayed. Knowing the last one lets Display append without walking the
    // chain.
    struct Chain {
        std::size_t m_nFirst;
        std::size_t m_nLast;
    };
    std::unordered_map<QString, Chain> m_displayNames;
    // Only compared with the current root, to notice a change.
    const CLitAssyRoot* m_pDisplayRoot = nullptr;
    // The value of CLitModifiable::s_nDisplayNameStamp at the last rebuild.
    std::uint32_t m_nDisplayStamp = 0;

    void Display(CLitModifiable* object) {
        const std::size_t at = m_displayed.size();
        // Index 0 can end a chain because the object there has none before it and so is never a
        // next one. Three objects of one name at 0, 3 and 5 give the chain {0, 5} with the links
        // 3, 5 and 0.
        m_displayed.push_back({object, 0});
        const auto [place, added] =
            m_displayNames.try_emplace(object->GetDisplayName(), Chain{at, at});
        if (added) return;
        m_displayed[place->second.m_nLast].m_nNext = at;
        place->second.m_nLast = at;
    }

    /// Where a node is now that was at the path, alone or with a group above it; empty when nobody
    /// knows. It may have become several.
    QStringList GetPresentPaths(const QString& path) const {
        // Tries the longest beginning first, so that a move of the node itself counts before one
        // of a group above it. If "A.B" has become "X", "A.B.C" isn't found, "A.B" is, and ".C" is
        // put behind "X" to give "X.C".
        for (qsizetype end = path.size(); end > 0; end = path.lastIndexOf(u'.', end - 1)) {
            const auto moved = m_movedNodes.find(path.left(end));
            if (moved == m_movedNodes.end()) continue;
            QStringList present = moved->second;
            for (QString& next : present)
                next += path.sliced(end);
            return present;
        }
        return {};
    }
    // Follows moves until a path leads to a node of the tree. If A became B and later B became C,
    // "A" gives "B", which is no longer there, and then "C".
    void CollectMoved(const CLitAssyRoot& root, QString path,
                      std::vector<CLitModifiable*>& list) const {
        // Nodes may have changed places, or been moved several times.
        for (std::size_t i = 0; i < m_movedNodes.size(); ++i) {
            // The number of rounds is limited to the number of recorded moves, or two nodes that
            // have swapped paths could lead round in a circle for ever.
            const QStringList present = GetPresentPaths(path);
            if (present.isEmpty()) return;
            const std::size_t known = list.size();
            for (const QString& next : present)
                if (CLitAssyNode* const node = root.FindByPath(next)) list.push_back(node);
            if (list.size() > known) return;
            // If none of several paths leads to a node, only the first is followed further.
            path = present.front();
        }
    }

    /// The first node below a group that had the same name as the one that is there now.
    CLitAssyNode* FindAtFormerPath(const CLitObjGlobalServer& server, const QString& path) const {
        const CLitAssyRoot* const root = server.GetCurrentRoot();
        if (m_formerNames.empty() || !root) return nullptr;
        // Candidates are nodes whose present name is the last one of the path; on the way up,
        // IsAtPath also accepts the former names of the groups.
        CLitAssyNode* node = root->FindByName(LastName(path));
        while (node && !IsAtPath(node, root, path, true, &m_formerNames))
            node = node->GetNextNamesake();
        if (!node) return nullptr;
        // What is still to be loaded may have it, too.
        return root->FindOrAwait(path) ? nullptr : node;
    }

    // Takes back what GetHandle and GetAnnotationHandle have noted for the identifier. It has to
    // run whenever a handle leaves m_handles.
    void StopAwaiting(const QString& identifier) {
        // The place is cut off first because its numbers may hold points: the last name of
        // "A.B\n1.5 2 3" would otherwise be "5 2 3" instead of "B".
        const QStringView name = WithoutPlace(identifier);
        const auto place = m_awaited.find(LastName(name).toString());
        // A count of 0 is removed, since BindHandles only asks whether the name is there.
        if (place != m_awaited.end() && --place->second == 0) m_awaited.erase(place);
        const auto part = m_places.find(name.toString());
        if (part == m_places.end()) return;
        // For a handle without a place this erases nothing, as the keys here all contain one.
        part->second.erase(identifier);
        if (part->second.empty()) m_places.erase(part);
    }
};

CLitObjGlobalServer::CLitObjGlobalServer()
    : m_names(std::make_unique<Names>()),
      m_geodes(std::make_unique<LitGeodeRegistry>()),
      m_bForcedResolution(CLitPreferences::GetInstance().GetForceNetGUIDResolutionAtLoading()) {}

// A root can outlive the server, so it must not keep a pointer to it.
CLitObjGlobalServer::~CLitObjGlobalServer() {
    for (CLitAssyRoot* root : m_servedRoots)
        root->m_pServer = nullptr;
}

LitRef<CLitProperty> CLitObjGlobalServer::CreatePropertyForKey(const QString&) { return {}; }

// With an empty reference from here, GetRoot registers nothing and returns null.
LitRef<CLitAssyRoot> CLitObjGlobalServer::CreateRoot(const QString&) { return {}; }

// A node inside a tree that is no server object isn't put into m_objects, since it can be found
// through its root. Anything else needs a key, either the identifier or its own name, and is
// refused without one. Handles are bound in both cases.
bool CLitObjGlobalServer::RegisterObject(const QString& identifier, CLitModifiable* object) {
    if (!object) return false;
    const auto* const node = dynamic_cast<CLitAssyNode*>(object);
    if (!node || !node->GetParent() || object->IsServerObject()) {
        const QString key = identifier.isEmpty() ? object->GetName() : identifier;
        if (key.isEmpty()) return false;
        // Asked before Register, so that a key registered again doesn't get a second entry in
        // m_registered.
        if (!m_objects.Find(key)) m_names->m_registered.emplace(LastName(key).toString(), key);
        m_objects.Register(key, object);
        // Makes UpdateDisplayNames rebuild its list at the next use.
        ++CLitModifiable::s_nDisplayNameStamp;
    } else if (!identifier.isEmpty() && identifier != node->GetName()) {
        // There is one former name for each present name; a later one replaces it.
        m_names->m_formerNames[node->GetName()] = identifier;
    }
    BindHandles(object, identifier);
    return true;
}

// Does nothing if the key is unknown or belongs to another object, so that an object can't remove
// the one that has taken its key.
bool CLitObjGlobalServer::UnregisterObject(const QString& identifier, CLitModifiable* object) {
    const QString key = identifier.isEmpty() && object ? object->GetName() : identifier;
    if (!object || m_objects.Find(key) != object) return false;
    // Identifiers such as "A.Lamp" and "B.Lamp" share the entry "Lamp", so the one with the full
    // key has to be picked out.
    auto [next, end] = m_names->m_registered.equal_range(LastName(key).toString());
    while (next != end && next->second != key)
        ++next;
    if (next != end) m_names->m_registered.erase(next);
    ++CLitModifiable::s_nDisplayNameStamp;
    return m_objects.Unregister(key);
}

void CLitObjGlobalServer::RegisterRoot(const QString& name, CLitAssyRoot* root) {
    if (root) m_roots.Register(name, root);
}

void CLitObjGlobalServer::UnregisterRoot(const QString& name) { m_roots.Unregister(name); }

// If a root pointer is passed, it is set in either case, to null when the name is unknown.
bool CLitObjGlobalServer::ContainsName(const QString& name, CLitAssyRoot** root) const {
    CLitAssyRoot* const found = m_roots.Find(name);
    if (root) *root = found;
    return found;
}

// Makes the root on first demand; the result is null if CreateRoot supplies none.
CLitAssyRoot* CLitObjGlobalServer::GetRoot(const QString& name) {
    if (CLitAssyRoot* root = m_roots.Find(name)) return root;
    const LitRef<CLitAssyRoot> root = CreateRoot(name);
    RegisterRoot(name, root.get());
    return root.get();
}

// A null root is stacked, too, so that each push can have its pop. Until then it hides the roots
// below, and GetCurrentRoot returns null.
void CLitObjGlobalServer::PushRoot(CLitAssyRoot* root) {
    m_currentRoots.emplace_back(root);
    if (!root || root->m_pServer == this) return;
    // A root has one server at a time. The former one must forget it, or its destructor would
    // reset m_pServer although that points here by then.
    if (root->m_pServer) root->m_pServer->OnRootGone(root);
    root->m_pServer = this;
    m_servedRoots.push_back(root);
}

// The root stays among m_servedRoots and keeps its m_pServer; it merely stops being the current
// one.
void CLitObjGlobalServer::PopRoot() {
    if (!m_currentRoots.empty()) m_currentRoots.pop_back();
}

CLitAssyRoot* CLitObjGlobalServer::GetCurrentRoot() const {
    return m_currentRoots.empty() ? nullptr : m_currentRoots.back().get();
}

void CLitObjGlobalServer::OnRootGone(CLitAssyRoot* root) { std::erase(m_servedRoots, root); }

// An object that is now at the identifier comes before one that has moved away from there. If a
// moved node has become several, the first is returned.
CLitModifiable* CLitObjGlobalServer::FindModifiable(const QString& identifier) const {
    if (CLitModifiable* const object = FindPresent(identifier)) return object;
    std::vector<CLitModifiable*> moved;
    if (const CLitAssyRoot* const root = GetCurrentRoot())
        m_names->CollectMoved(*root, identifier, moved);
    return moved.empty() ? nullptr : moved.front();
}

// Like FindModifiable, but adds each of the nodes that a moved one has become.
void CLitObjGlobalServer::CollectModifiables(const QString& identifier,
                                             std::vector<CLitModifiable*>& list) const {
    if (CLitModifiable* const object = FindPresent(identifier))
        list.push_back(object);
    else if (const CLitAssyRoot* const root = GetCurrentRoot())
        m_names->CollectMoved(*root, identifier, list);
}

// The order decides between equal identifiers: "-1" is the current root, then come registered
// objects, then nodes of the tree.
CLitModifiable* CLitObjGlobalServer::FindPresent(const QString& identifier) const {
    if (identifier.isEmpty()) return nullptr;
    CLitAssyRoot* const root = GetCurrentRoot();
    if (identifier == u"-1") return root;
    if (CLitModifiable* object = m_objects.Find(identifier)) return object;
    if (!root) return nullptr;

    // Mostly only one node has the last name, which is cheaper to check than to go down to.
    CLitAssyNode* const node = root->FindByName(LastName(identifier));
    // With a point in the identifier the search goes on, because a node's own name may hold
    // points: for "A.B.C" there may be no node "C", but a node "B.C" below A.
    if (!node && !identifier.contains(u'.')) return nullptr;
    const bool isOnly = node && !node->GetNextNamesake();
    if (isOnly && IsAtPath(node, root, identifier, true)) return node;
    return root->FindByPath(identifier);
}

// Notes that the node was once at these paths. A path that already leads to another node still in
// the tree is left alone, unless both are actors with the same parent; then it leads to both.
void CLitObjGlobalServer::AddFormerPaths(CLitAssyNode& node, const QStringList& paths) {
    const CLitAssyRoot* const root = GetCurrentRoot();
    const QString present = node.GetIdent();
    for (const QString& path : paths) {
        QStringList& known = m_names->m_movedNodes[path];
        if (known.contains(present)) continue;
        // The first known path stands for all of them. Without a current root nothing can be
        // checked, and the known paths count as gone.
        const CLitAssyNode* const other =
            root && !known.isEmpty() ? root->FindByPath(known.front()) : nullptr;
        // A copy doesn't take the place of its original, but the only body of a part may have
        // become several.
        const bool areBodies =
            other && other->IsActor() && node.IsActor() && other->GetParent() == node.GetParent();
        if (other && !areBodies) continue;
        // The node known so far is no longer at its path, so the new one takes its place.
        if (!other) known.clear();
        known.append(present);
        m_names->m_formerPaths.emplace(present, path);
    }
}

// Gives only what is noted for the node's own path, not what follows from a move of a group above
// it.
QStringList CLitObjGlobalServer::GetFormerPaths(const CLitAssyNode& node) const {
    // Saves building the node's path in the usual case that nothing has moved.
    if (m_names->m_formerPaths.empty()) return {};
    QStringList paths;
    const auto [first, last] = m_names->m_formerPaths.equal_range(node.GetIdent());
    for (auto next = first; next != last; ++next)
        paths.append(next->second);
    return paths;
}

void CLitObjGlobalServer::WriteFormerPaths(const CLitAssyNode& node,
                                           const platform::XmlElement& element) const {
    const QStringList paths = GetFormerPaths(node);
    // Two paths "A.B" and "C" are written as "A.B#C"; without any, the attribute is left out.
    if (!paths.isEmpty()) element.setAttribute(LIT_FORMER_PATHS, paths.join(u'#'));
}

// Takes the name as it stands: a registered object first, then the first node so named anywhere in
// the tree.
CLitModifiable* CLitObjGlobalServer::FindObject(const QString& name) const {
    if (CLitModifiable* object = m_objects.Find(name)) return object;
    const CLitAssyRoot* const root = GetCurrentRoot();
    return root ? root->FindByName(name) : nullptr;
}

// Calls the function for each object at whose identifier's end the names stand, until it answers
// true.
template <class Function>
void CLitObjGlobalServer::VisitBySuffix(QStringView names, const Function& function) const {
    // Only identifiers with the same last name can match, which spares going through all
    // registered objects.
    const auto [first, last] = m_names->m_registered.equal_range(LastName(names).toString());
    for (auto next = first; next != last; ++next) {
        const QStringView identifier = next->second;
        if (EndsWithNames(identifier, names) && function(m_objects.Find(next->second))) return;
    }
    const CLitAssyRoot* const root = GetCurrentRoot();
    if (!root) return;
    // A last name that holds points begins at any of them.
    for (qsizetype point = names.size(); point > 0;) {
        // For "A.B.C" this looks up "C", then "B.C", then "A.B.C"; there lastIndexOf gives -1, the
        // slice starts at 0 and the loop ends.
        point = names.lastIndexOf(u'.', point - 1);
        CLitAssyNode* node = root->FindByName(names.sliced(point + 1));
        // Nodes registered under their own name are left to the loop above, so that none is
        // visited twice.
        for (; node; node = node->GetNextNamesake())
            if (!IsRegistered(node) && IsAtPath(node, root, names, false) && function(node)) return;
    }
}

// Being a server object isn't enough, since another object may be registered under that name.
bool CLitObjGlobalServer::IsRegistered(const CLitAssyNode* node) const {
    return node->IsServerObject() && m_objects.Find(node->GetName()) == node;
}

// An empty text stands for everything: registered objects first, then the other nodes without the
// root. UpdateDisplayNames relies on this order and adds the root itself.
void CLitObjGlobalServer::CollectByName(const QString& text,
                                        std::vector<CLitModifiable*>& list) const {
    if (!text.isEmpty()) {
        VisitBySuffix(text, [&list](CLitModifiable* object) {
            list.push_back(object);
            // Asks for the next match; returning true would end the visit.
            return false;
        });
        return;
    }
    for (const auto& [identifier, object] : m_objects.GetSorted())
        list.push_back(object.get());
    CLitAssyRoot* const root = GetCurrentRoot();
    if (!root) return;
    std::vector<CLitAssyNode*> nodes;
    root->CollectNodes(nodes);
    for (CLitAssyNode* node : nodes)
        if (node != root && !IsRegistered(node)) list.push_back(node);
}

// Drops names from the front until something matches: "Car.Door.Grip", then "Door.Grip", then
// "Grip". The first ending that fits anything decides, and the result is null if it fits more than
// one object.
CLitModifiable* CLitObjGlobalServer::FindBySuffix(const QString& identifier) const {
    QStringView rest = identifier;
    while (!rest.isEmpty()) {
        CLitModifiable* found = nullptr;
        bool several = false;
        VisitBySuffix(rest, [&](CLitModifiable* object) {
            // Becomes true at the second match, which also ends the visit.
            several = found;
            found = object;
            return several;
        });
        // A shorter ending would fit these objects as well, so going on couldn't make the match
        // unique.
        if (several) return nullptr;
        if (found) return found;
        const qsizetype dot = rest.indexOf(u'.');
        if (dot < 0) return nullptr;
        rest = rest.sliced(dot + 1);
    }
    return nullptr;
}

// Goes from the strictest reading to the loosest and stops at the first that yields anything: the
// full path, including moves, then names changed while loading, former group names, and last the
// looser matches that the caller allows. Found objects are appended; what the list already holds
// stays.
void CLitObjGlobalServer::CollectNamed(const QString& identifier, std::uint32_t matches,
                                       const CLitLoadContext* context,
                                       std::vector<CLitModifiable*>& list) const {
    const QString path = GetFullPath(identifier, context);
    // A prefix means that the content is loaded into a group, and the looser matches must then lie
    // within that group.
    const bool isInside = context && !context->m_identifierPrefix.isEmpty();
    const std::size_t before = list.size();
    CLitModifiable* object = nullptr;
    // While a document is loaded on its own, "-1" means the root named in the context, which
    // needn't be the current one.
    if (identifier == u"-1" && context && !isInside)
        object = m_roots.Find(context->m_rootName);
    else
        CollectModifiables(path, list);
    if (list.size() > before) return;
    // Cameras, hot spots and the like belong to no group.
    if (!object && isInside) {
        // The context may know the object by another name; otherwise the identifier is tried
        // unchanged.
        const auto name = context->m_names.find(identifier);
        object = m_objects.Find(name == context->m_names.end() ? identifier : name->second);
    }
    if (!object && context) object = m_names->FindAtFormerPath(*this, path);
    if (object) return list.push_back(object);

    const auto* const group =
        isInside ? dynamic_cast<CLitAssyGroup*>(FindModifiable(context->m_identifierPrefix))
                 : nullptr;
    // Without a prefix nothing is outside. An object that is no node is passed on as null.
    const auto isOutside = [&](CLitModifiable* found) {
        return isInside && !CLitAssyNode::IsInBranch(group, dynamic_cast<CLitAssyNode*>(found));
    };
    if (matches & LIT_MATCH_SUFFIX) {
        const std::size_t known = list.size();
        CollectByName(identifier, list);
        // Starts at the old end of the list, so that entries from before the call aren't filtered.
        list.erase(std::remove_if(list.begin() + std::ptrdiff_t(known), list.end(), isOutside),
                   list.end());
        if (list.size() > known) return;
    }
    // FindBySuffix judges uniqueness among all objects; only its result is then checked against
    // the group.
    if (matches & LIT_MATCH_UNIQUE_SUFFIX) object = FindBySuffix(identifier);
    if (object && !isOutside(object)) return list.push_back(object);
    // A plain name has no points. An object found outside the group just before is overwritten
    // below.
    if (!(matches & LIT_MATCH_PLAIN_NAME) || identifier.contains(u'.')) return;
    if (!isInside) {
        object = FindObject(identifier);
    } else {
        // Passes over namesakes elsewhere in the tree until one lies in the group.
        CLitAssyNode* node = GetCurrentRoot() ? GetCurrentRoot()->FindByName(identifier) : nullptr;
        while (node && isOutside(node))
            node = node->GetNextNamesake();
        object = node;
    }
    if (object) list.push_back(object);
}

CLitModifiable* CLitObjGlobalServer::FindNamed(const QString& identifier,
                                               const CLitLoadContext* context) const {
    std::vector<CLitModifiable*> objects;
    CollectNamed(identifier, LIT_MATCH_PLAIN_NAME, context, objects);
    return objects.empty() ? nullptr : objects.front();
}

// Rebuilds the list only when the stamp or the current root has changed. The returned tables hold
// plain pointers and are valid only until the next such change.
CLitObjGlobalServer::Names& CLitObjGlobalServer::UpdateDisplayNames() const {
    Names& names = *m_names;
    CLitAssyRoot* const root = GetCurrentRoot();
    // The stamp is static and shared by all servers, so a change in one makes the others rebuild
    // as well.
    if (names.m_nDisplayStamp == CLitModifiable::s_nDisplayNameStamp &&
        names.m_pDisplayRoot == root)
        return names;
    names.m_nDisplayStamp = CLitModifiable::s_nDisplayNameStamp;
    names.m_pDisplayRoot = root;
    names.m_displayed.clear();
    names.m_displayNames.clear();
    std::vector<CLitModifiable*> objects;
    CollectByName(QString(), objects);
    for (CLitModifiable* object : objects)
        names.Display(object);
    // An object that a person has given the root's name is meant before it.
    if (root && !names.m_displayNames.contains(root->GetDisplayName())) names.Display(root);
    return names;
}

void CLitObjGlobalServer::CollectByDisplayName(const QString& text,
                                               std::vector<CLitModifiable*>& list) const {
    const Names& names = UpdateDisplayNames();
    const auto place = names.m_displayNames.find(text);
    if (place == names.m_displayNames.end()) return;
    std::size_t at = place->second.m_nFirst;
    // A chain has at least one object and may begin at index 0, which is also the end mark, so the
    // test has to come after the step.
    do {
        list.push_back(names.m_displayed[at].m_pObject);
        at = names.m_displayed[at].m_nNext;
    } while (at);
}

// Of several objects with the text, a registered one wins over a node, because it was listed
// first.
CLitModifiable* CLitObjGlobalServer::FindByDisplayName(const QString& text) const {
    const Names& names = UpdateDisplayNames();
    const auto place = names.m_displayNames.find(text);
    return place == names.m_displayNames.end()
               ? nullptr
               : names.m_displayed[place->second.m_nFirst].m_pObject;
}

// Callers that ask for the same identifier share a handle while it waits. Once BindHandles has
// bound it for good it leaves m_handles, and the next call makes a new one.
LitRef<CLitHandle> CLitObjGlobalServer::GetHandle(const QString& identifier) {
    if (CLitHandle* handle = m_handles.Find(identifier)) return handle;
    if (m_handles.GetCount() >= m_names->m_nHandlesToClean) {
        // Each dropped handle must also leave m_awaited and m_places, hence the callback.
        m_handles.DropUnused([this](const QString& dropped) { m_names->StopAwaiting(dropped); });
        // The limit grows with what remains, so that cleaning stays rare: if 600 handles are still
        // in use, the next run comes at 2200.
        m_names->m_nHandlesToClean = 2 * m_handles.GetCount() + 1000;
    }
    const auto handle = LitMake<CLitHandle>();
    const QStringView name = WithoutPlace(identifier);
    // The handle's name lacks the place, but it is registered under the full identifier, so that
    // handles for different places on a part stay apart.
    handle->SetName(name.toString());
    m_handles.Register(identifier, handle);
    // Lets BindHandles see cheaply whether anything waits for an object of that name.
    ++m_names->m_awaited[LastName(name).toString()];
    return handle;
}

LitRef<CLitHandle> CLitObjGlobalServer::GetNamedHandle(const QString& identifier,
                                                       const CLitLoadContext* context) {
    return GetHandle(GetFullPath(identifier, context));
}

// Gives each place on a part a handle of its own, since the part may turn out to be several
// bodies. The part "A.B" at (1, 2.5, 0) waits as "A.B\n1 2.5 0".
LitRef<CLitHandle> CLitObjGlobalServer::GetAnnotationHandle(const QString& identifier,
                                                            const sglVec3f& place,
                                                            const CLitLoadContext* context) {
    const QString part = GetFullPath(identifier, context);
    const QString own =
        part + BEFORE_PLACE + QStringLiteral("%1 %2 %3").arg(place.x).arg(place.y).arg(place.z);
    const LitRef<CLitHandle> handle = GetHandle(own);
    // If the same place is asked for again, emplace leaves the entry as it is.
    m_names->m_places[part].emplace(own, place);
    return handle;
}

void CLitObjGlobalServer::BindNamedHandles(CLitModifiable* object, const QString& identifier,
                                           const CLitLoadContext& context) {
    if (!identifier.isEmpty()) BindHandles(object, GetFullPath(identifier, &context));
}

// Gives the object to the handles that wait for its name, its path, the identifier passed in or
// one of its former paths.
void CLitObjGlobalServer::BindHandles(CLitModifiable* object, const QString& identifier) {
    if (!object || m_handles.GetCount() == 0) return;
    const auto bind = [this, object](const QString& awaited) {
        // The reference keeps the handle alive while it is taken out of m_handles.
        const LitRef<CLitHandle> handle = m_handles.Find(awaited);
        if (!handle) return;
        handle->SetTarget(object, false);
        m_handles.Unregister(awaited);
        m_names->StopAwaiting(awaited);
    };
    const auto bindAnnotations = [&](const QString& part, bool isCertain) {
        const auto known = m_names->m_places.find(part);
        if (known == m_names->m_places.end()) return;
        // Goes through a copy, because bind calls StopAwaiting, which erases from this very map
        // and may remove it altogether.
        for (const auto& [awaited, place] : std::map(known->second)) {
            CLitHandle* const handle = m_handles.Find(awaited);
            // A certain match ends the wait. Otherwise the handle gets a target but stays
            // registered, so that another body of the same part that comes later can still be
            // chosen by the place.
            if (isCertain)
                bind(awaited);
            else if (!handle->GetTarget())
                handle->SetTarget(object, false);
            else // Others of the same part have come before.
                handle->SetTarget(LitChooseOwner(LitListTargets(*handle), place), false);
        }
    };
    const auto bindPresent = [&](const QString& awaited) {
        bind(awaited);
        bindAnnotations(awaited, true);
    };
    const QString name = object->GetName();
    // Most of the work is avoided here for objects that nobody waits for, as GetIdent is called
    // only if the last name is awaited.
    if (m_names->m_awaited.count(LastName(name).toString())) {
        bindPresent(name);
        bindPresent(object->GetIdent());
    }
    // The identifier may end with another name than the object has, so it is tried whatever the
    // test above says.
    if (!identifier.isEmpty()) bindPresent(identifier);
    if (m_names->m_formerPaths.empty()) return;
    const QString path = object->GetIdent();
    // Goes from the object's own path up through its groups. If "X" was once "A.B", an object at
    // "X.C" is also given to handles that wait for "A.B.C".
    for (qsizetype end = path.size(); end > 0; end = path.lastIndexOf(u'.', end - 1)) {
        const auto [first, last] = m_names->m_formerPaths.equal_range(path.left(end));
        for (auto next = first; next != last; ++next) {
            const QString former = next->second + path.sliced(end);
            // A path marked this way serves annotations only; the mark, one character, is cut off
            // before the lookup.
            if (former.endsWith(LIT_FOR_ANNOTATIONS)) {
                bindAnnotations(former.chopped(1), true);
            } else {
                bind(former);
                // Several bodies may share this former path, so the match isn't certain.
                bindAnnotations(former, false);
            }
        }
    }
}

// Collects the actors behind the handles and erases each handle that is dealt with. Those left in
// the set have no target yet, or a group whose content is still missing, so the call can be
// repeated later.
void CLitObjGlobalServer::ResolveHandles(CLitHandleSet& handles, std::vector<CLitActor*>& actors) {
    for (auto next = handles.begin(); next != handles.end();) {
        CLitModifiable* const target = (*next)->GetTarget();
        if (!target) {
            ++next;
            continue;
        }
        auto* const node = dynamic_cast<CLitAssyNode*>(target);
        if (node && node->AsActor()) {
            // One handle may stand for several bodies; each that is an actor is added.
            for (CLitModifiable* const body : LitListTargets(**next))
                if (auto* const actor = dynamic_cast<CLitActor*>(body)) actors.push_back(actor);
        } else if (CLitAssyGroup* group = node ? node->AsGroup() : nullptr) {
            // The actors below aren't complete before the content is there, so the handle stays.
            if (LitLacksContent(*group)) {
                ++next;
                continue;
            }
            // The group's own handle is dropped after this, so groups below that lack content get
            // handles of their own in the set.
            std::vector<CLitAssyNode*> below;
            group->CollectNodes(below);
            for (CLitAssyNode* other : below) {
                CLitAssyGroup* const otherGroup = other->AsGroup();
                CLitActor* const otherActor = other->AsActor();
                if (otherActor && otherGroup && !otherGroup->IsSpecialActor())
                    actors.push_back(otherActor);
                else if (otherGroup && LitLacksContent(*otherGroup))
                    handles.insert(LitMakeContentHandle(*otherGroup));
            }
        }
        // Also reached for targets that are neither actor nor group; these are dropped without
        // adding anything.
        next = handles.erase(next);
    }
}

bool CLitObjGlobalServer::RegisterGeode(sglGeode* geode, const QString& sourceFile) {
    return m_geodes->Register(geode, sourceFile);
}

bool CLitObjGlobalServer::UnregisterGeode(sglGeode* geode) { return m_geodes->Unregister(geode); }

std::optional<QString> CLitObjGlobalServer::FindFileOfGeode(const sglGeode* geode) const {
    return m_geodes->FindFile(geode);
}

void CLitObjGlobalServer::ReregisterGeode(sglGeode* geode, const QString& identifier) {
    m_geodes->Rename(geode, identifier.toStdString());
}

void CLitObjGlobalServer::FindGeometryNodes(const QString& identifier,
                                            std::vector<sglRef<sglGeode>>& list,
                                            const QString* sourceFile) const {
    m_geodes->Visit(identifier.toStdString(), sourceFile, [&list](sglGeode& geode) {
        list.emplace_back(&geode);
        // Asks for the next geode, so that all matching ones are listed.
        return false;
    });
}

sglRef<sglGeode> CLitObjGlobalServer::FindGeometryNode(const QString& identifier,
                                                       const QString* sourceFile) const {
    sglRef<sglGeode> found;
    m_geodes->Visit(identifier.toStdString(), sourceFile, [&found](sglGeode& geode) {
        found = &geode;
        // Ends the visit at the first match; without one, the reference stays empty.
        return true;
    });
    return found;
}

void CLitObjGlobalServer::CollectGeometryUsers(const QString& identifier,
                                               std::vector<LitRef<CLitAssyGroup>>& list) const {
    m_geodes->VisitUsers(identifier.toStdString(), nullptr,
                         [&list](const LitRef<CLitAssyGroup>& user) {
                             list.push_back(user);
                             return false;
                         });
}

void CLitObjGlobalServer::CollectGeometryUsers(const sglGeode* geode,
                                               std::vector<LitRef<CLitAssyGroup>>& list) const {
    if (!geode) return;
    m_geodes->VisitUsers(*geode, [&list](const LitRef<CLitAssyGroup>& user) {
        list.push_back(user);
        return false;
    });
}

// Asks accept about one user after another and returns the first it agrees to. The result is empty
// for a null geode or if none is accepted.
LitRef<CLitAssyGroup>
CLitObjGlobalServer::FindGeometryUser(const sglGeode* geode,
                                      const std::function<bool(CLitAssyGroup&)>& accept) const {
    LitRef<CLitAssyGroup> found;
    if (!geode) return found;
    m_geodes->VisitUsers(*geode, [&](const LitRef<CLitAssyGroup>& user) {
        if (!accept(*user)) return false;
        found = user;
        return true;
    });
    return found;
}

// True for geometry that is registered and has at most one user, so also for geometry without
// users. An unknown identifier gives false.
bool CLitObjGlobalServer::IsGeometryUnshared(const QString& identifier) const {
    const std::string key = identifier.toStdString();
    if (!m_geodes->Contains(key)) return false;
    int users = 0;
    // Stops at the second user, since further ones don't change the answer.
    m_geodes->VisitUsers(key, nullptr,
                         [&users](const LitRef<CLitAssyGroup>&) { return ++users == 2; });
    return users < 2;
}

bool CLitObjGlobalServer::IsGeometryRegistered(const QString& identifier) const {
    return m_geodes->Contains(identifier.toStdString());
}

void CLitObjGlobalServer::PurgeGeometry() { m_geodes->Purge(); }

// The cast checks nothing: it relies on the owner being a group, as SetObjectOfNode sets it.
CLitAssyGroup* CLitObjGlobalServer::FindObjectOfNode(const sglNode* node) {
    return node ? static_cast<CLitAssyGroup*>(node->getOwner()) : nullptr;
}

void CLitObjGlobalServer::SetObjectOfNode(sglNode* node, CLitAssyGroup* object) {
    if (!node) return;
    // The mutex is static, so one lock serves the nodes of all servers.
    const std::lock_guard lock(LitGeodeRegistry::s_mutex);
    node->setOwner(object);
}
