/*
 * Keeps a set of references to a document's objects, with an optional second record of the
 * sequence in which they came, and reads and writes it as XML. The set decides who is a member;
 * Add and Erase carry their changes over to the sequence, and the bulk operators come down to
 * these two wherever a sequence has to be kept. Awaited objects stand as handles, which the
 * getters try to turn into members first, so that even a const call can change the set. Saving
 * turns members into identifiers; LoadXml looks those up at the server and adds what it finds.
 */
#include "engine/selection/LitSelection.h"

#include "engine/scene/group/LitHandleT.h"
#include "engine/scene/tree/LitAssyRoot.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/storage/io/LitSaveContext.h"
#include "platform/Xml.h"

#include <list>
#include <unordered_map>

using platform::XmlElement;

// The list holds the sequence, the map finds an object's place in it without a search. This works
// because iterators of a std::list stay valid while other elements come and go.
struct CLitSelection::Order {
    using Places = std::list<LitRef<CLitModifiable>>;

    // The object must not be listed yet. The list entry is made before emplace runs, and emplace
    // would refuse a second key, which would leave an entry that Remove can't find. Add sees to it
    // by asking the set first.
    void Append(CLitModifiable* object) {
        m_places.emplace(object, m_objects.insert(m_objects.end(), LitRef(object)));
    }
    bool Remove(CLitModifiable* object) {
        const auto place = m_places.find(object);
        if (place == m_places.end()) return false;
        m_objects.erase(place->second);
        m_places.erase(place);
        return true;
    }

    Places m_objects;
    std::unordered_map<CLitModifiable*, Places::iterator> m_places;
};

CLitSelection::CLitSelection(bool ordered) {
    if (ordered) m_order = std::make_unique<Order>();
}

// Assign meets an empty selection without an Order here and so copies the set as a whole. The
// identifier isn't taken over.
CLitSelection::CLitSelection(const CLitSelection& other) : CLitObject() {
    CLitSelection::Assign(other);
}

CLitSelection::~CLitSelection() = default;

// An estimate from the usual layout of the nodes. With pointers of 8 bytes a member counts 40 and
// a place 56, so three members of an ordered selection make 3 * 40 + 3 * 56 = 288 bytes, besides
// the Order itself and the name.
std::size_t CLitSelection::GetMemoryUsage() const {
    // A tree node: colour, three links and the member; a place in the list and one in its index.
    constexpr std::size_t member = 5 * sizeof(void*), place = 7 * sizeof(void*);
    return (m_objects.size() + m_handles.size() + m_missing.size()) * member +
           (m_order ? sizeof(Order) + m_order->m_objects.size() * place : 0) +
           std::size_t(m_name.size()) * sizeof(QChar);
}

CLitSelection& CLitSelection::Assign(const CLitSelection& other) {
    // Clear would otherwise empty the source before it is read.
    if (&other == this) return *this;
    Clear();
    // Add keeps set and sequence in step. The sequence then follows the addresses in the other's
    // set, not the order in which the other got its members.
    if (m_order) {
        for (const LitRef<CLitModifiable>& object : other.m_objects)
            Add(object.get());
    } else {
        m_objects = other.m_objects;
    }
    m_missing = other.m_missing;
    m_name = other.m_name;
    m_bPersistent = other.m_bPersistent;
    return *this;
}

// The sequence has no say: two ordered selections with the same objects are equal even if these
// came in a different order.
bool CLitSelection::IsEqual(const CLitSelection& other) const {
    return m_bPersistent == other.m_bPersistent && m_name == other.m_name &&
           m_objects == other.m_objects && m_missing == other.m_missing;
}

QString CLitSelection::GetIdent() const {
    const QString ident = CLitObject::GetName();
    return ident.isEmpty() ? QStringLiteral("-1") : ident;
}

// Const, since the getters call it; hence the mutable sets. What joins here goes straight into
// m_objects, past Add, and gets no place in the sequence.
void CLitSelection::ResolveHandles() const {
    if (!m_handles.empty()) ::ResolveHandles(m_handles, m_objects, true);
}

// The reference is to the set itself, not to a copy. A loop over it must not remove the member at
// which it stands; GetList gives a copy for that.
const CLitSelection::ObjectSet& CLitSelection::GetObjects() const {
    ResolveHandles();
    return m_objects;
}

// The pointers in the list don't keep their objects alive.
CLitSelection::ObjectList CLitSelection::GetList() const {
    ObjectList list;
    if (!m_order) {
        AppendTo(list);
        return list;
    }
    ResolveHandles();
    list.reserve(m_order->m_objects.size());
    for (const LitRef<CLitModifiable>& object : m_order->m_objects)
        list.push_back(object.get());
    return list;
}

void CLitSelection::AppendTo(ObjectList& list) const {
    ResolveHandles();
    list.reserve(list.size() + m_objects.size());
    for (const LitRef<CLitModifiable>& object : m_objects)
        list.push_back(object.get());
}

bool CLitSelection::Contains(CLitModifiable* object) const {
    ResolveHandles();
    return object && m_objects.count(LitRef(object));
}

CLitModifiable* CLitSelection::GetSingleViewport() const {
    if (m_objects.size() != 1) return nullptr;
    CLitModifiable* const object = m_objects.begin()->get();
    return object->IsViewport() ? object : nullptr;
}

void CLitSelection::Add(CLitModifiable* object) {
    // The set's answer guards the sequence: an object that comes again keeps its first place.
    // Adding A, B, A gives A, B.
    if (object && m_objects.insert(object).second && m_order) m_order->Append(object);
}

void CLitSelection::AddHandle(const LitRef<CLitHandle>& handle) {
    if (handle) m_handles.insert(handle);
}

bool CLitSelection::Erase(CLitModifiable* object) {
    // Whatever goes with the object finds the selection without it.
    const auto member = m_objects.extract(LitRef(object));
    const bool listed = !m_order || m_order->Remove(object);
    return !member.empty() && listed;
}

bool CLitSelection::Remove(CLitModifiable* object, CLitObjGlobalServer* server,
                           const QString& ident) {
    // Contains resolves the handles first, so an object that has just come counts as a member. The
    // new handle is added after that, and this call doesn't resolve it again.
    if (!Contains(object)) return false;
    if (server && !ident.isEmpty()) AddHandle(server->GetHandle(ident));
    return Erase(object);
}

void CLitSelection::RemoveObjects(const ObjectList& objects, CLitObjGlobalServer* server,
                                  const QString& ident) {
    for (CLitModifiable* object : objects)
        Remove(object, server, ident);
}

void CLitSelection::RemoveObjects(const ObjectSet& objects, CLitObjGlobalServer* server,
                                  const QString& ident) {
    // Erasing from the set that the loop runs over would invalidate the loop's iterator, so the
    // selection's own set is copied to a list first. This happens when a selection is subtracted
    // from itself.
    if (&objects == &m_objects) return RemoveObjects(GetList(), server, ident);
    for (const LitRef<CLitModifiable>& object : objects)
        Remove(object.get(), server, ident);
}

void CLitSelection::Toggle(CLitModifiable* object) {
    if (!object) return;
    if (m_objects.count(LitRef(object)))
        Erase(object);
    else
        Add(object);
}

void CLitSelection::Clear() {
    // The index goes before the list into which its iterators point. The objects survive the end
    // of this block, as m_objects still refers to them.
    if (m_order) {
        m_order->m_places.clear();
        const Order::Places order = std::exchange(m_order->m_objects, {});
    }
    // The contents move into locals, which release them at the end of the function. An object that
    // is destroyed then, and looks at the selection from its destructor, finds it empty and not
    // half cleared.
    const ObjectSet objects = std::exchange(m_objects, {});
    const HandleSet handles = std::exchange(m_handles, {});
    const ObjectSet missing = std::exchange(m_missing, {});
}

void CLitSelection::AddMissing(CLitModifiable& group) { m_missing.emplace(&group); }

CLitSelection& CLitSelection::operator+=(const ObjectSet& objects) {
    if (m_order) {
        for (const LitRef<CLitModifiable>& object : objects)
            Add(object.get());
    } else {
        // Without a sequence the set can take all at once. That skips the null check in Add, so a
        // null entry is taken out afterwards.
        m_objects.insert(objects.begin(), objects.end());
        m_objects.erase(nullptr);
    }
    return *this;
}

CLitSelection& CLitSelection::operator+=(const ObjectList& objects) {
    for (CLitModifiable* object : objects)
        Add(object);
    return *this;
}

CLitSelection& CLitSelection::operator+=(const CLitSelection& other) {
    m_missing.insert(other.m_missing.begin(), other.m_missing.end());
    return *this += other.m_objects;
}

CLitSelection& CLitSelection::operator-=(const ObjectSet& objects) {
    RemoveObjects(objects);
    return *this;
}

CLitSelection& CLitSelection::operator-=(const ObjectList& objects) {
    RemoveObjects(objects);
    return *this;
}

CLitSelection& CLitSelection::operator-=(const CLitSelection& other) {
    // The loop runs over a copy because `other` may be this selection, whose set shrinks with each
    // erase.
    for (const LitRef<CLitModifiable>& group : ObjectSet(other.m_missing))
        m_missing.erase(group);
    return *this -= other.m_objects;
}

CLitSelection& CLitSelection::operator^=(const ObjectSet& objects) {
    // Toggling a set with itself leaves nothing, which is the same as subtracting it, and the
    // subtraction copes with its own set as argument.
    if (&objects == &m_objects) return *this -= objects;
    for (const LitRef<CLitModifiable>& object : objects)
        Toggle(object.get());
    return *this;
}

CLitSelection& CLitSelection::operator^=(const ObjectList& objects) {
    for (CLitModifiable* object : objects)
        Toggle(object);
    return *this;
}

CLitSelection& CLitSelection::operator^=(const CLitSelection& other) {
    for (const LitRef<CLitModifiable>& group : ObjectSet(other.m_missing))
        if (!m_missing.erase(group)) m_missing.insert(group);
    return *this ^= other.m_objects;
}

XmlElement CLitSelection::AppendElement(const XmlElement& parent) const {
    const XmlElement element = parent.appendElement(GetClassName());
    element.setAttribute("Name", GetName());
    element.setAttribute("Ident", GetIdent());
    return element;
}

void CLitSelection::SaveXml(const XmlElement& parent, CLitSaveContext* context) const {
    // Without a context, as from SaveXmlDefault, even a selection that isn't persistent is
    // written.
    if (!m_bPersistent && context && !context->m_bViews) return;
    AppendElement(parent).setText(GetMembersText());
}

QString CLitSelection::GetMembersText() const {
    QStringList idents;
    if (m_order)
        for (const LitRef<CLitModifiable>& object : m_order->m_objects)
            idents << object->GetIdent();
    else
        for (const LitRef<CLitModifiable>& object : m_objects)
            idents << object->GetIdent();
    // Handles are asked for their targets instead of being resolved. One without a target still
    // writes its name, so that an awaited object isn't lost by saving; "-1" stands for no
    // identifier and is left out.
    for (const LitRef<CLitHandle>& handle : m_handles) {
        if (const CLitModifiable* object = handle->GetTarget())
            idents << object->GetIdent();
        else if (const QString ident = handle->GetName(); !ident.isEmpty() && ident != u"-1")
            idents << ident;
    }
    // Their only order is that of their addresses, which are others each time.
    if (!m_order) idents.sort();
    // Members "7" and "12" give "12#7#" in an unordered selection, since they are sorted as text.
    // No members give an empty text, not a lone "#", which LoadXml would read as one empty
    // identifier.
    return idents.isEmpty() ? QString() : idents.join(u'#') + u'#';
}

void CLitSelection::SaveNamesXml(const XmlElement& parent) const {
    const XmlElement element = AppendElement(parent);
    const auto append = [&element](const CLitModifiable& object) {
        const XmlElement member = element.appendElement("CLitModifiable");
        member.setAttribute("Name", object.GetDisplayName());
        // Others may have the same name.
        member.setAttribute("Ident", object.GetIdent());
    };
    if (m_order)
        for (const LitRef<CLitModifiable>& object : m_order->m_objects)
            append(*object);
    else
        for (const LitRef<CLitModifiable>& object : m_objects)
            append(*object);
}

QString CLitSelection::ToXmlText(bool full) const {
    platform::XmlDocument document;
    if (full)
        SaveXmlDefault(document.root());
    else
        SaveNamesXml(document.root());
    return document.toText();
}

// All but the root. The document's camera and its ground stand in no tree.
static void CollectTree(CLitAssyRoot* root, CLitSelection::ObjectList& objects) {
    if (!root) return;
    std::vector<CLitAssyNode*> nodes;
    root->CollectNodes(nodes);
    for (CLitAssyNode* const node : nodes)
        if (node != root) objects.push_back(node);
}

// Without a server nothing changes, not even the name. The objects are added to the members
// already there; whoever wants to replace them has to call Clear first.
void CLitSelection::LoadXml(const XmlElement& element, CLitObjGlobalServer* server, bool all) {
    if (!server) return;
    if (const QString name = element.attribute("Name"); !name.isEmpty()) m_name = name;

    ObjectList objects;
    if (element.child("CLitModifiable")) {
        // An identifier means one object, a name alone all that have it.
        for (const XmlElement& child : element) {
            const QString name = child.attribute("Name");
            // The identifier goes first. If two objects are called "Wheel" and the identifier
            // finds one of them, only that one joins, even when `all` is set.
            if (CLitModifiable* const object = server->FindModifiable(child.attribute("Ident")))
                objects.push_back(object);
            else if (name.isEmpty())
                continue;
            else if (all)
                server->CollectByDisplayName(name, objects);
            else
                objects.push_back(server->FindByDisplayName(name));
        }
        *this += objects;
        return;
    }

    const QString text = element.text();
    // The pieces are views into `text`, which has to outlive them. "12#7#" and "12#7" both end as
    // two identifiers, an empty text as none. A lone "#" leaves one empty identifier, which stands
    // for the whole tree when `all` is set.
    QList<QStringView> idents = QStringView(text).split(u'#');
    // What follows the last "#" counts only when there is something.
    if (idents.back().isEmpty()) idents.pop_back();
    for (const QStringView ident : idents) {
        if (CLitModifiable* const object = server->FindModifiable(ident.toString()))
            objects.push_back(object);
        else if (all && ident.isEmpty())
            CollectTree(server->GetCurrentRoot(), objects);
        else if (all)
            server->CollectByName(ident.toString(), objects);
    }
    *this += objects;
}

// The header declares this specialisation so that no other file instantiates the general template
// instead. Hot spots in the list write nothing here, as their SaveXml wants a context and
// SaveXmlDefault passes none.
template <>
void CLitList<CLitSelection>::WriteXml(const XmlElement& parent) const {
    const XmlElement element = parent.appendElement("Server");
    element.setAttribute("Type", "CLitList");
    for (const LitRef<CLitSelection>& selection : m_items)
        selection->SaveXmlDefault(element);
}
