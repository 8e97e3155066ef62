/*
 * Turns views into XML elements and back. CLitView::SaveXML writes flags, settings, the lists of
 * shown, hidden and ghosted objects and, for plain views, the recorded values.
 * CLitViewFactory::Create reads them in a fixed order, since what a short list leaves unsaid
 * depends on the lists read before. Names that aren't found wait in the states as handles. If the
 * document already has a view of that name, Create may compare the texts that both would be
 * written as and report a change; otherwise it finds the new view its place among the others.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/factories/LitFactoryRegistrar.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitMissingContent.h"
#include "engine/scene/group/LitNamesakes.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitCADView.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewTakenAlong.h"
#include "engine/views/navigation/LitNavigator.h"
#include "engine/views/navigation/LitPropVertical.h"
#include "Fennix/forms/LitReadingState.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitProp.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/services/LitDigest.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <array>
#include <map>
#include <unordered_map>
#include <unordered_set>

using platform::XmlElement;

namespace {

// The LIT_MODE values are the indices here, so the order must follow them. The words are element
// names in files: with another word, lists in existing files wouldn't be found.
constexpr const char* STATE_NAMES[] = {"Living", "Invisible", "Ghostly"};

/// Elements of the settings; those of the lens's kinds stand in that of the lens.
constexpr const char* PART_NAMES[] = {"Navigator",    "Viewport",     "BOMInfo", "Digger",
                                      "DigClipPlane", "DigOnionSkin", "DigXRay", "DigZoom"};

constexpr QStringView ANIMATION_VIEW = u"VRK layer animation";

/// "View.VisibleBehavior": what the lists of a whole view name.
enum Behaviour : std::uint32_t {
    SHOWN_ACTORS = 0,
    HIDDEN_ACTORS = 1,
    // WriteStates asks for values from this one up when it means assemblies, so both kinds of
    // assemblies must stay behind those of actors.
    SHOWN_ASSEMBLIES = 2,
    HIDDEN_ASSEMBLIES = 3
};

// Without a document or its IO manager, lists count as naming the shown assemblies.
std::uint32_t GetBehaviour(const CLitVornic* core) {
    const CLitIOManager* const io = core ? core->GetIOManager() : nullptr;
    return io ? io->GetViewVisibleBehavior() : std::uint32_t(SHOWN_ASSEMBLIES);
}

bool NamesHidden(std::uint32_t behaviour) {
    return behaviour == HIDDEN_ACTORS || behaviour == HIDDEN_ASSEMBLIES;
}

// A name in the file and the member that it stands for. SaveXML and Create go through the same
// table, so an entry added there is both written and read.
struct Flag {
    const char* m_name;
    bool CLitView::Applied::*m_pValue;
};

constexpr Flag FLAGS[] = {
    {"AppliedToDigger", &CLitView::Applied::m_bDigger},
    {"AppliedToObject", &CLitView::Applied::m_bObject},
    {"AppliedToVisibility", &CLitView::Applied::m_bVisibility},
    {"AppliedToSelection", &CLitView::Applied::m_bSelection},
    {"AppliedZoomFitAll", &CLitView::Applied::m_bZoomFitAll},
    {"AppliedLocationProp", &CLitView::Applied::m_bLocation},
    {"AppliedToMaterialProp", &CLitView::Applied::m_bMaterial},
    {"AppliedToOpacityProp", &CLitView::Applied::m_bOpacity},
    {"AppliedToLinkProp", &CLitView::Applied::m_bLink},
    {"AppliedToSelectedProperties", &CLitView::Applied::m_bSelectedProperties},
    {"AppliedToHotSpotProperties", &CLitView::Applied::m_bHotSpotProperties},
};

// The target is asked first, since it may have got another name after the handle was made. The
// handle's own name serves only while nothing has been found for it.
QString GetHandleIdent(const CLitHandle& handle) {
    return handle.GetTarget() ? handle.GetTarget()->GetIdent() : handle.GetName();
}

// In an order of their own, so that the same document gives the same file.
QString MakeList(std::vector<QString> idents, const CLitHandleSet& handles) {
    for (const LitRef<CLitHandle>& handle : handles)
        idents.push_back(GetHandleIdent(*handle));
    std::ranges::sort(idents);
    QString text;
    // Each name ends with the separator, also the last one: A and B give "A#B#". Readers skip the
    // empty part that this leaves at the end.
    for (const QString& ident : idents)
        text += ident + u'#';
    return text;
}

XmlElement WriteList(const XmlElement& parent, const char* name, std::vector<QString> idents,
                     const CLitHandleSet& handles) {
    // The element is made for an empty list, too. ReadShortLists takes a "Living" that names
    // nothing as "nothing is shown", but a missing one as a reason to look at the other list.
    const XmlElement element = XmlAppendElement(parent, name);
    XmlSetNodeText(element, MakeList(std::move(idents), handles));
    return element;
}

/// A list that has this names each annotation that it means: names of groups don't stand for those
/// below them, which may have been made later, for other views.
constexpr const char* NAMES_ANNOTATIONS = "NamesAnnotations";

/// The same of each part that lies in what a linked document hides: the next version may have more.
constexpr const char* NAMES_HIDDEN = "NamesHidden";

// True only if the group is invisible, IsVisibilityAlone doesn't hold for it, and the manager for
// loading on demand says that the visibility is that of the product. Without a document or such a
// manager the answer is no.
bool IsHiddenByProduct(CLitAssyGroup& group) {
    if (group.GetVisibilityState() != LIT_INVISIBLE || group.IsVisibilityAlone()) return false;
    const CLitVornic* const core = group.AsKGroup() ? group.AsKGroup()->GetVornic() : nullptr;
    const CLitLoadOnDemandManager* const demand = core ? core->GetLoadOnDemandManager() : nullptr;
    return demand && demand->GetEditedProducts().HasVisibilityOfProduct(group);
}

bool LiesInHiddenByProduct(CLitAssyGroup& part) {
    CLitAssyGroup* group = &part;
    // The part itself is asked first, then the groups above it. Past the root the pointer is null,
    // which makes the result false.
    while (group && !IsHiddenByProduct(*group))
        group = group->GetParent();
    return group;
}

template <class Objects>
std::vector<QString> GetIdents(const Objects& objects) {
    std::vector<QString> idents;
    idents.reserve(objects.size());
    for (const auto& object : objects)
        idents.push_back(object->GetIdent());
    return idents;
}

/// In files of views, which may be older than the document that reads them, a list also has the
/// digest of all objects that its groups stood for.
/// @{
constexpr const char* DIGEST = "Digest";

// Goes up two levels: the view stands in a list, and the list in "ViewsVRK". In a document's own
// file the name there is another one, and no digest is written.
bool IsInFileOfViews(const XmlElement& view) {
    const XmlElement list = view.parent();
    return list && list.parent() && list.parent().name() == u"ViewsVRK";
}

// Made from all objects and handles of the state, not from the shortened list, so it changes when
// a part is added below a group that the list names. MakeList sorts, so the order in which objects
// joined the state has no influence.
QString GetDigest(const CLitView::State& state) {
    return MD5HexString(MakeList(GetIdents(state.m_objects.GetAll()), state.m_handles));
}
/// @}

/// What hides all that it doesn't name hides parts, too, that nobody had when it was written,
/// unless it says which ones it has hidden: "HiddenParts" lists these, each branch by its uppermost
/// node.
constexpr const char* HIDDEN_PARTS = "HiddenParts";

/// The view of a linked document behind which the document's own one stands.
constexpr const char* FOLLOWS = "Follows";

// Goes through the tree once and gathers the names of branches in which nothing is seen. While it
// climbs back up, the names from below are replaced by that of the group above if that one is
// hidden as a whole.
class HiddenLister {
public:
    explicit HiddenLister(const CLitView& view) : m_view(view) {
        // The targets are groups whose content hasn't been read: they wait as handles and would
        // otherwise look hidden. Handles without a target only add a null, which no group equals.
        for (const std::int32_t state : SEEN)
            for (const LitRef<CLitHandle>& handle : view.GetActorState(state).m_handles)
                m_awaited.insert(handle->GetTarget());
    }

    // The result is moved out, so a lister serves for one call.
    std::vector<QString> List(CLitAssyGroup& root) {
        Add(root);
        return std::move(m_idents);
    }

private:
    static constexpr std::int32_t SEEN[] = {LIT_MODE_SHOWN, LIT_MODE_GHOSTED};
    enum class Branch { WITHOUT_PARTS, HIDDEN, SEEN_IN_PART };

    bool IsSeen(CLitAssyGroup& group) const {
        // Ghosted parts count as seen, too: the list is to name only what the view doesn't show at
        // all.
        return m_awaited.contains(&group) || std::ranges::any_of(SEEN, [&](std::int32_t state) {
                   return m_view.GetActorState(state).m_objects.Contains(group.AsKGroup());
               });
    }

    // With parts a1 and a2 below group A, both hidden, each adds its name first. A then cuts the
    // list back to where it began and adds only "A". If a2 is seen, A isn't hidden as a whole,
    // nothing is cut, and "a1" remains.
    Branch Add(CLitAssyGroup& group) {
        if (group.IsSpecialActor()) return Branch::WITHOUT_PARTS;
        // Names from this index on come from below this group. They may be dropped without
        // touching those of its neighbours.
        const std::size_t begin = m_idents.size();
        // Nobody knows which parts are missing: all of them count as known.
        const bool isPart = group.IsActor() || LitLacksContent(group);
        const bool isHidden = isPart && !IsSeen(group);
        // A group that is no part itself starts with neither; its children decide. Annotations are
        // left out above and have no say.
        bool hasParts = isPart, isSeen = isPart && !isHidden;
        for (CLitAssyNode& child : group.GetChildren()) {
            if (!child.AsGroup()) continue;
            const Branch below = Add(*child.AsGroup());
            hasParts |= below != Branch::WITHOUT_PARTS;
            isSeen |= below == Branch::SEEN_IN_PART;
        }
        if (!hasParts) return Branch::WITHOUT_PARTS;
        if (!isSeen) m_idents.resize(begin);
        // A linked document may show in its next version what it hides in this one.
        if (!isSeen && IsHiddenByProduct(group)) return Branch::WITHOUT_PARTS;
        // A part that is hidden itself while something below it is seen gets its name into the
        // list as well, though its branch counts as seen in part.
        if (!isSeen || isHidden) m_idents.push_back(group.GetIdent());
        return isSeen ? Branch::SEEN_IN_PART : Branch::HIDDEN;
    }

    const CLitView& m_view;
    std::set<const CLitModifiable*> m_awaited;
    std::vector<QString> m_idents;
};

/// It says of every part whether it is shown.
bool ConcernsAllParts(const CLitView& view) {
    const CLitView::Applied& applied = view.m_applied;
    // Views from CAD data don't belong here, nor does a view of the selection, which says nothing
    // of the parts outside it.
    return (view.GetType() == CLitView::LIT_VIEW || view.GetType() == CLitView::LIT_LAYER) &&
           applied.m_bObject && applied.m_bVisibility && !applied.m_bSelection;
}

} // namespace

// Writing

XmlElement CLitView::SaveXML(const XmlElement& parent, CLitSaveContext* context) {
    // An empty element tells the caller that nothing was written. The last two conditions need a
    // context. WriteText passes none, so it gets the text of any view that isn't built in,
    // whatever the save at hand would leave out.
    if (m_bBuiltIn || (context && !context->m_bViews && !m_bAlwaysSave) ||
        (context && context->m_bMarkedOnly && !m_bSavedMark))
        return {};
    const XmlElement element = XmlAppendElement(parent, GetClassName());
    const auto setFlag = [&element](const char* name, bool on) {
        XmlSetAttribute(element, name, on ? QStringLiteral("1") : QStringLiteral("0"));
    };
    XmlSetAttribute(element, "Ident", GetName());
    XmlSetAttribute(element, "Name", m_displayName);
    XmlSetAttribute(element, "Type", QString::number(m_nType));
    if (context && !m_awaited.isEmpty()) XmlSetAttribute(element, FOLLOWS, m_awaited);
    for (const Flag& flag : FLAGS)
        setFlag(flag.m_name, m_applied.*flag.m_pValue);
    setFlag("IsUsedByUpdatableCapture", m_bUsedByUpdatableCapture);
    XmlSetAttribute(element, "AppliedToProperties", QString::number(m_applied.m_nProperties));

    // Gives an empty element if the view has no such set. The digger relies on that below: its
    // lens parts are written only if there is an element to hold them.
    const auto writePart = [&](const XmlElement& into, Part part) {
        if (!HasSet(part)) return XmlElement();
        const XmlElement own = XmlAppendElement(into, PART_NAMES[part]);
        m_sets[part]->WriteXml(own);
        return own;
    };
    // Layers have no settings, and Create doesn't look for them there either.
    if (m_nType != LIT_LAYER) {
        writePart(element, LIT_NAVIGATOR);
        if (!m_cameras->IsEmpty()) m_cameras->WriteXml(XmlAppendElement(element, "Camera"), true);
        writePart(element, LIT_VIEWPORT);
        if (const XmlElement digger = writePart(element, LIT_DIGGER))
            for (const Part part : LENS_PARTS)
                writePart(digger, part);
    }
    // The states have to be written before the next step, which looks for the "Living" element
    // among them. Where only "Invisible" was written, that list already says what is hidden, and
    // HIDDEN_PARTS isn't needed.
    WriteStates(element);
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (scene && scene->GetAssyRoot() && ConcernsAllParts(*this) &&
        XmlSelectNode(element, STATE_NAMES[LIT_MODE_SHOWN]))
        WriteList(element, HIDDEN_PARTS, HiddenLister(*this).List(*scene->GetAssyRoot()), {});
    // Layers and views from CAD data end here: only plain views have lines of the bill of
    // materials and recorded values.
    if (m_nType != LIT_VIEW) return element;

    writePart(element, LIT_BOM_INFO);
    std::vector<CLitProperty*> values;
    for (const auto& [object, set] : GetPropertyMap(true).GetObjectSets()) {
        // The vector is used again for each object. Without clearing it, an object with no set
        // would get the values of the one before.
        values.clear();
        if (set) set->GetProperties(values);
        for (CLitProperty* const value : values)
            object->ResolveLinkProperty(value);
    }
    const XmlElement configuration = XmlAppendElement(element, "Configuration");
    m_configuration->WriteXml(configuration, true);
    // Puts its marks on the elements that WriteXml has just made, so it can't come earlier.
    LitMarkTakenAlong(*this, configuration);
    return element;
}

void CLitView::SaveXml(const XmlElement& parent, CLitSaveContext* context) {
    SaveXML(parent, context);
}

// Writes the ghosted objects in full. The shown and hidden ones follow either in full as well, or
// as one short list in which groups stand for what is below them; the setting for the visible
// behaviour says which of the two states that list names.
void CLitView::WriteStates(const XmlElement& element) {
    for (std::int32_t state = 0; state < STATE_COUNT; ++state)
        GetActorState(state, true);
    const auto write = [&](std::int32_t state, std::vector<QString> idents) {
        const XmlElement list = WriteList(element, STATE_NAMES[state], std::move(idents),
                                          GetActorState(state).m_handles);
        // Only the shown list bears these marks. In "Invisible" the name of a group therefore
        // stands for the annotations below it, too, when ListExpander reads it.
        if (state != LIT_MODE_SHOWN) return;
        XmlSetAttribute(list, NAMES_ANNOTATIONS, 1);
        XmlSetAttribute(list, NAMES_HIDDEN, 1);
        if (IsInFileOfViews(element))
            XmlSetAttribute(list, DIGEST, GetDigest(GetActorState(state)));
    };
    const auto writeFull = [&](std::int32_t state) {
        write(state, GetIdents(GetActorState(state).m_objects.GetAll()));
    };
    writeFull(LIT_MODE_GHOSTED);

    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    CLitKAssyRoot* const root = scene ? scene->GetAssyRoot() : nullptr;
    // The name of a group would stand for what is missing below it, too.
    if (!root || !(IsFullView() || m_displayName == ANIMATION_VIEW) ||
        LitHasMissingContent(*root)) {
        // ReadObjects expands groups only in full views and in the animation view. Lists of other
        // views are read name by name, so they have to name each object.
        writeFull(LIT_MODE_SHOWN);
        writeFull(LIT_MODE_HIDDEN);
        return;
    }
    const std::uint32_t behaviour = GetBehaviour(m_pVornic);
    const bool namesHidden = NamesHidden(behaviour);
    const std::int32_t state = namesHidden ? LIT_MODE_HIDDEN : LIT_MODE_SHOWN;
    if (behaviour == HIDDEN_ASSEMBLIES) {
        // One of the two lists has to say what is shown.
        const bool hidesUnknown = !GetActorState(LIT_MODE_HIDDEN).m_handles.empty();
        if (hidesUnknown || !GetActorState(LIT_MODE_SHOWN).m_handles.empty())
            writeFull(LIT_MODE_SHOWN);
        if (hidesUnknown) return;
    }

    std::set<CLitKAssyGroup*> objects;
    for (const LitRef<CLitKAssyGroup>& object : GetActorState(state).m_objects.GetAll())
        objects.insert(object.get());
    // An actor that is in no state at all isn't seen either. It joins the hidden ones, or the
    // reader, who takes everything unnamed as shown, would bring it to light.
    if (namesHidden) {
        std::vector<CLitActor*> actors;
        scene->GetAllActors(actors);
        for (CLitActor* const actor : actors)
            if (!GetActorState(LIT_MODE_SHOWN).m_objects.Contains(actor) &&
                !GetActorState(LIT_MODE_GHOSTED).m_objects.Contains(actor))
                objects.insert(actor);
    }
    std::vector<CLitKAssyGroup*> list;
    // Leaves a group in place of its actors where the whole group is in the set.
    scene->ReduceVisibilityList(objects, list);
    // The root only lists its own; others are registered beside the tree.
    if (behaviour >= SHOWN_ASSEMBLIES)
        for (CLitKAssyGroup* const object : objects)
            if (object->GetRoot() != root) list.push_back(object);
    if (!namesHidden) {
        // The marks on "Living" promise that annotations, and parts in what a product hides, are
        // named one by one. The reduced list may have put a group in their place, so they are
        // added here unless they stand in it already.
        const std::unordered_set<const CLitKAssyGroup*> listed(list.begin(), list.end());
        for (CLitKAssyGroup* const object : objects)
            if ((object->IsSpecialActor() || LiesInHiddenByProduct(*object)) &&
                !listed.contains(object))
                list.push_back(object);
    }
    write(state, GetIdents(list));
}

// Reading

namespace {

/// Finds the objects that a list names.
class ListReader {
public:
    ListReader(CLitAObjGlobalServer& server, const CLitLoadContext& context)
        : m_server(server), m_context(context) {}

    /// What isn't found joins the handles.
    std::vector<CLitKAssyGroup*> Read(const XmlElement& element, CLitHandleSet& handles) const {
        std::vector<CLitKAssyGroup*> objects;
        if (!element) return objects;
        std::vector<CLitModifiable*> named;
        LitNamesakes namesakes;
        for (const QString& ident : XmlGetNodeText(element).split(u'#', Qt::SkipEmptyParts)) {
            named.clear();
            m_server.CollectNamed(ident, m_context.m_nMatches, &m_context, named);
            if (named.size() == 1) named[0] = namesakes.GetNext(named[0]);
            // A name may be found and still mean no group. Such an object is passed over, and no
            // handle is made for it either, since the name isn't unknown.
            for (CLitModifiable* const object : named)
                if (auto* const group = dynamic_cast<CLitKAssyGroup*>(object))
                    objects.push_back(group);
            if (named.empty()) handles.insert(m_server.GetNamedHandle(ident, &m_context));
        }
        return objects;
    }

private:
    CLitAObjGlobalServer& m_server;
    const CLitLoadContext& m_context;
};

/// Puts the actors that the objects of a short list stand for into a state. Groups whose files
/// haven't been read wait there as handles.
class ListExpander {
public:
    ListExpander(CLitView::State& state, const XmlElement& list, const CLitLoadContext& context)
        : m_state(state),
          m_others(context.m_others),
          m_namesAnnotations(list && !XmlGetAttribute(list, NAMES_ANNOTATIONS).isEmpty()),
          // In other files it doesn't say what this document hides.
          m_namesHidden(list && context.m_bAsDocument &&
                        !XmlGetAttribute(list, NAMES_HIDDEN).isEmpty()) {}

    // Actors that the list names itself are taken as they are, annotations included. The filters
    // in AddBranch concern only what is reached through the name of a group.
    void Add(const std::vector<CLitKAssyGroup*>& objects) {
        for (CLitKAssyGroup* const object : objects)
            if (object->AsActor())
                m_state.m_objects.Insert(object);
            else
                AddBranch(*object);
    }

private:
    void AddBranch(CLitKAssyGroup& group) {
        // A list may name a group any number of times.
        if (m_others.contains(&group) || !m_seen.insert(&group).second) return;
        // Ends the whole branch: the list has named the parts below it that the view shows, and
        // those go in through Add.
        if (m_namesHidden && IsHiddenByProduct(group)) return;
        if (group.AsActor()) {
            // An annotation below a named group is skipped if the list promises to name each one.
            // The way down goes on all the same, since actors may have children, too.
            if (!m_namesAnnotations || !group.IsSpecialActor()) m_state.m_objects.Insert(&group);
        } else if (LitLacksContent(group)) {
            m_state.m_handles.insert(LitMakeContentHandle(group));
        }
        for (CLitAssyNode& child : group.GetChildren())
            if (CLitKAssyGroup* const below = child.AsKGroup()) AddBranch(*below);
    }

    CLitView::State& m_state;
    // A reference into the context, which therefore has to live as long as the expander.
    const std::unordered_set<const CLitAssyNode*>& m_others;
    const bool m_namesAnnotations, m_namesHidden;
    std::unordered_set<const CLitKAssyGroup*> m_seen;
};

/// It was in the open document before the one came that is being read.
bool IsOther(const CLitAssyNode* node, const CLitLoadContext& context) {
    // The usual case of a document opened alone needs no climb through the tree for each actor.
    // Otherwise the node itself or any group above it may be the one that was there before.
    if (context.m_others.empty()) return false;
    while (node && !context.m_others.contains(node))
        node = node->GetParent();
    return node;
}

void ReadShortLists(const XmlElement& element, CLitVornic& core, const CLitLoadContext& context,
                    const ListReader& reader, CLitView& view) {
    const XmlElement living = XmlSelectNode(element, "Living");
    const XmlElement invisible = XmlSelectNode(element, "Invisible");
    CLitView::State& shown = view.GetActorState(LIT_MODE_SHOWN);
    CLitView::State& hidden = view.GetActorState(LIT_MODE_HIDDEN);
    // Both lists are read before anything is concluded from them: the steps below take as shown
    // what is found in no other state.
    ListExpander(shown, living, context).Add(reader.Read(living, shown.m_handles));
    ListExpander(hidden, invisible, context).Add(reader.Read(invisible, hidden.m_handles));
    // The settings may have changed since the view was written: what it names counts.
    if (living || (!invisible && !NamesHidden(GetBehaviour(&core)))) return;

    // Only "Invisible" was there, or neither list and a setting that names hidden objects. Shown
    // is then every actor that is neither hidden nor ghosted and doesn't belong to another
    // document. ReadObjects has read the ghosted ones before.
    std::vector<CLitActor*> actors;
    core.GetSceneManager()->GetAllActors(actors);
    for (CLitActor* const actor : actors)
        if (!hidden.m_objects.Contains(actor) &&
            !view.GetActorState(LIT_MODE_GHOSTED).m_objects.Contains(actor) &&
            !IsOther(actor, context))
            view.AddToState(LIT_MODE_SHOWN, actor);
    // Groups whose content hasn't been read have no actors yet that could be shown. They wait as
    // handles under the same rule: shown unless they are among the hidden ones.
    std::set<const CLitModifiable*> hiddenGroups;
    for (const LitRef<CLitHandle>& handle : hidden.m_handles)
        hiddenGroups.insert(handle->GetTarget());
    std::vector<CLitKAssyGroup*> groups;
    core.GetSceneManager()->ListAssyGroups(groups);
    for (CLitKAssyGroup* const group : groups)
        if (!group->AsActor() && LitLacksContent(*group) && !hiddenGroups.contains(group) &&
            !IsOther(group, context))
            shown.m_handles.insert(LitMakeContentHandle(*group));
}

/// Finds the parts that came after a view was written: it names them nowhere. They do as most of
/// what it knows beside them.
class NewPartFinder {
public:
    // The order of the values counts: NoteGone keeps the greater of two, so a group that had both
    // kinds of parts is remembered as shown.
    enum class Branch { UNKNOWN, HIDDEN, SHOWN };

    /// Those that it has hidden, each branch by its uppermost node.
    NewPartFinder(const CLitView& view, const std::vector<CLitKAssyGroup*>& hidden,
                  const CLitHandleSet& hiddenNames)
        : m_view(view), m_hidden(hidden.begin(), hidden.end()) {
        // The document must have a scene with a root. A handle with a target is a group that waits
        // for its content; one without a target names something that has gone, which is noted for
        // the group where it was.
        const CLitAssyGroup& root = *view.GetVornic()->GetSceneManager()->GetAssyRoot();
        for (const LitRef<CLitHandle>& handle : view.GetActorState(LIT_MODE_SHOWN).m_handles)
            if (handle->GetTarget())
                m_shownContent.insert(handle->GetTarget());
            else
                NoteGone(root, handle->GetName(), Branch::SHOWN);
        for (const LitRef<CLitHandle>& handle : hiddenNames)
            NoteGone(root, handle->GetName(), Branch::HIDDEN);
    }
    /// What lay in a group that a list names, and is in another one now, does as that group did.
    void AddNames(const XmlElement& list, Branch branch, const CLitLoadContext& context) {
        // emplace keeps the first entry, so a name that stands in two lists has the branch that
        // was added first. ListNewParts adds the hidden ones before the shown ones.
        for (const QString& ident : XmlGetNodeText(list).split(u'#', Qt::SkipEmptyParts))
            m_names.emplace(context.GetFullPath(ident), branch);
    }

    /// Those that are to be seen.
    std::vector<CLitActor*> Find(CLitKAssyGroup& top) {
        // Parts for which even the topmost group has no hint remain undecided, and are shown. The
        // result is moved out, so Find serves for one call.
        std::vector<CLitActor*> undecided;
        Add(top, undecided);
        m_parts.insert(m_parts.end(), undecided.begin(), undecided.end());
        return std::move(m_parts);
    }

private:
    using Count = std::map<Branch, std::size_t>;

    /// What has gone with a whole assembly counts once.
    void NoteGone(const CLitAssyGroup& root, const QString& ident, Branch branch) {
        // Looks for the lowest group above the lost object that still exists. If of "A.B.c.d" only
        // "A" is left, "A.B.c" and "A.B" are tried in vain, and "B" is noted as gone from A. Other
        // parts of B give the same entry, so B counts once. If not even "A" is found, "A" is noted
        // as gone from the root.
        const CLitAssyNode* group = &root;
        qsizetype end = ident.lastIndexOf(u'.');
        for (; end > 0; end = ident.lastIndexOf(u'.', end - 1))
            if (const CLitAssyNode* const above = root.FindByPath(QStringView(ident).first(end))) {
                group = above;
                break;
            }
        const QString name = ident.sliced(std::max<qsizetype>(end, -1) + 1).section(u'.', 0, 0);
        // An entry that exists already is kept and only raised: one shown part makes the whole
        // lost branch a shown one.
        Branch& known = m_gone[group].try_emplace(name, branch).first->second;
        known = std::max(known, branch);
    }

    Branch GetState(CLitKAssyGroup& group) const {
        // A group that waits for its content stands in a handle and not among the objects, so it
        // has to be asked for apart.
        if (m_shownContent.contains(&group)) return Branch::SHOWN;
        for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state)
            if (m_view.GetActorState(state).m_objects.Contains(&group))
                return state == LIT_MODE_SHOWN ? Branch::SHOWN : Branch::HIDDEN;
        return Branch::UNKNOWN;
    }

    Branch GetFormerState(const CLitKAssyGroup& group) const {
        // Tries each former path from its full length up: "A.B.c", then "A.B", then "A". The
        // nearest group that a list names decides. Paths that end with the mark for annotations
        // are passed over.
        for (const QString& path : m_view.GetVornic()->GetObjGlobalServer()->GetFormerPaths(group))
            for (qsizetype end = path.size(); end > 0 && !path.endsWith(LIT_FOR_ANNOTATIONS);
                 end = path.lastIndexOf(u'.', end - 1))
                if (const auto named = m_names.find(path.first(end)); named != m_names.end())
                    return named->second;
        return Branch::UNKNOWN;
    }

    /// Where the view knows nothing, the groups above decide.
    Branch Add(CLitKAssyGroup& group, std::vector<CLitActor*>& undecided) {
        // Annotations neither count for a decision nor become new parts.
        if (group.IsSpecialActor()) return Branch::UNKNOWN;
        // Nothing in a branch that is listed as hidden is new to the view, so the way down ends
        // here with one vote for hidden.
        if (m_hidden.contains(&group)) return Branch::HIDDEN;
        std::vector<CLitActor*> parts;
        Count known;
        std::size_t newBranches = 0;
        Branch own = GetState(group);
        // No state knows this group. Where it was before may still give a vote, so a part that
        // only moved does as its former group did. If it is an actor, it also joins the parts to
        // be decided about, unless it is invisible in the document.
        if (own == Branch::UNKNOWN) {
            own = GetFormerState(group);
            if (group.AsActor() && group.GetVisibilityState() != LIT_INVISIBLE)
                parts.push_back(group.AsActor());
        }
        if (own != Branch::UNKNOWN) ++known[own];
        for (CLitAssyNode& child : group.GetChildren()) {
            if (!child.AsKGroup()) continue;
            // A child without a vote hands its undecided parts up into this list. If the list has
            // grown, the child is a branch that is new to the view.
            const std::size_t former = parts.size();
            if (const Branch below = Add(*child.AsKGroup(), parts); below != Branch::UNKNOWN)
                ++known[below];
            else if (parts.size() > former)
                ++newBranches;
        }
        // What has gone is counted twice over: as votes with those that are still there, and by
        // itself to recognise new names below.
        Count gone;
        if (const auto names = m_gone.find(&group); names != m_gone.end())
            for (const auto& [name, branch] : names->second)
                ++gone[branch];
        for (const auto& [branch, count] : gone)
            known[branch] += count;

        // With no vote here or below, the parts go up to the group above, which may know more.
        // Without this step a new assembly among known ones would never be decided.
        if (known.empty()) {
            // Its own document may have hidden it.
            if (group.GetVisibilityState() != LIT_INVISIBLE || group.IsVisibilityAlone())
                undecided.insert(undecided.end(), parts.begin(), parts.end());
            return Branch::UNKNOWN;
        }
        // The majority decides. With three shown branches and one hidden, new parts beside them
        // are shown; two against two keeps them hidden. The result is a single vote in the group
        // above, however many parts lie here.
        const bool isShown = known[Branch::SHOWN] > known[Branch::HIDDEN];
        // What was hidden may have got another name.
        const bool isSuccessor =
            gone[Branch::HIDDEN] > 0 && !gone[Branch::SHOWN] && newBranches <= gone[Branch::HIDDEN];
        if (isShown && !isSuccessor) m_parts.insert(m_parts.end(), parts.begin(), parts.end());
        return isShown ? Branch::SHOWN : Branch::HIDDEN;
    }

    const CLitView& m_view;
    std::unordered_set<const CLitKAssyGroup*> m_hidden;
    std::unordered_set<const CLitModifiable*> m_shownContent;
    std::unordered_map<QString, Branch> m_names;
    /// By the groups in which they were.
    std::unordered_map<const CLitAssyNode*, std::map<QString, Branch>> m_gone;
    // Those already decided to be shown. What is decided as hidden isn't kept anywhere.
    std::vector<CLitActor*> m_parts;
};

/// Documents before 6.1 kept the ground with the viewport.
void MoveGround(CLitVornic& core, CLitPropertySet& viewport, CLitView& view) {
    constexpr double OWN_GROUND = 6.1;
    const CLitIEnvironment* const environment = core.GetSceneManager()->GetEnvironment();
    auto* const ground =
        environment ? dynamic_cast<CLitActor*>(environment->GetGroundObject()) : nullptr;
    const double version = LoadingDocumentVersion();
    // A document that gives no version above zero is left alone, as is a scene without a ground
    // that is an actor.
    if (!ground || version <= 0 || version >= OWN_GROUND) return;
    // The names have to match those of the stored properties letter by letter.
    const auto values = LitMake<CLitPropertySet>();
    for (const QStringView name :
         {u"Viewport.Render.GroundShadows", u"Viewport.Render.GroundShadowsNbPass",
          u"Viewport.Render.GroundGrid", u"Viewport.Render.GroundReflect",
          u"Viewport.Rennder.GroundReflect.Opacity", u"Viewport.Rennder.GroundTexture",
          u"Viewport.Rennder.GroundAlpha"}) {
        const LitRef<CLitProperty> value(viewport.FindPropertyByName(name));
        if (!value) continue;
        // The reference above keeps the value alive when it leaves the viewport. It mustn't stay
        // there, since the caller stores that set in the view afterwards.
        values->SetProperty(value);
        viewport.RemoveProperty(value->GetNameID());
    }
    if (values->GetCount() == 0) return;
    view.GetPropertyMap().SetObjectSet(ground, values);
    const auto* const shown = values->Find<CLitProp<bool>>(u"Viewport.Render.GroundGrid");
    // The grid says whether the ground is seen at all; without a value for it the ground joins
    // neither state.
    if (shown) view.AddToState(shown->GetValue() ? LIT_MODE_SHOWN : LIT_MODE_HIDDEN, ground);
}

/// A document inside another one is seen where the group stands that it belongs to.
void MoveValues(const CLitView& view, const sglMatrixf& place) {
    // Without an object the set holds settings of the view itself: each value is first offered to
    // the inspector, and to the camera if the inspector has no use for it. Values of objects that
    // aren't groups stay as they are.
    const auto move = [&](const CLitPropertySet* set, const CLitModifiable* object) {
        std::vector<CLitProperty*> values;
        if (set) set->GetProperties(values);
        const auto* const placed = dynamic_cast<const CLitKAssyGroup*>(object);
        for (CLitProperty* const value : values) {
            // Moving a value to where its document stands is no change of the view, so the mark
            // gets back what it was before.
            const bool wasChanged = value->IsChanged();
            if (placed)
                placed->MoveStoredValue(*value, place);
            else if (!object && !CLitInspector::MoveStoredValue(*value, place))
                CLitCameraActor::MoveCameraValue(*value, place);
            value->SetChanged(wasChanged);
        }
    };
    // Only these settings hold places. Of the viewport, just the vertical is turned, and the maps
    // bring their own objects along.
    for (const CLitView::Part part :
         {CLitView::LIT_NAVIGATOR, CLitView::LIT_DIGGER, CLitView::LIT_DIG_CLIP_PLANE})
        move(view.GetSet(part), nullptr);
    if (const CLitPropertySet* const viewport = view.GetSet(CLitView::LIT_VIEWPORT))
        if (auto* const vertical = viewport->Find<CLitPropVertical>(u"Navigator.Camera.Vertical"))
            vertical->Turn(place);
    for (const CLitPropertyMap* const map : {&view.GetCameraMap(), &view.GetPropertyMap()})
        for (const auto& [object, set] : map->GetObjectSets())
            move(set.get(), object.get());
}

/// Viewports know cameras by their numbers, of which those of another document may have got others.
void FollowCamera(CLitPropertySet& viewport, const CLitLoadContext& context) {
    // The name of a camera is NAME with its number behind it. For number 3 the name ending in 3 is
    // looked up among those that got others; if it became one ending in 7, the viewport gets 7.
    // Zero and names that were kept are left alone.
    auto* const number = viewport.Find<CLitPropEnum>(u"Viewport.CameraToSeeInterface");
    if (!number || number->GetValue() == 0) return;
    const auto name = context.m_names.find(CLitCameraActor::NAME.toString() +
                                           QString::number(number->GetValue()));
    if (name != context.m_names.end())
        number->SetValue(name->second.sliced(CLitCameraActor::NAME.size()).toUInt());
}

/// Views of one name that stand beside each other are several, not one that is stored twice.
bool HasNamesakeBefore(const XmlElement& element) {
    // Looks only at elements before this one. Of three views with the same name the first gives
    // false, the other two true, so the first keeps the name and the others get new ones.
    const QString ident = XmlGetAttribute(element, "Ident");
    for (const XmlElement& other : element.parent()) {
        if (other == element) return false;
        if (XmlGetAttribute(other, "Ident") == ident && other.name() == element.name()) return true;
    }
    return false;
}

/// As files have it.
QString WriteText(CLitView& view) {
    const platform::XmlDocument document;
    view.SaveXML(document.root(), nullptr);
    return document.toText();
}

/// Without what it says of objects that the document neither has nor awaits.
QString WriteTextOfPresent(CLitView& view) {
    // Takes the absent objects out of the view for a moment, writes it, and puts them back.
    // Nothing may return in between, or the view would lose them for good.
    const CLitSceneManager* const scene = view.GetVornic()->GetSceneManager();
    const CLitAssyGroup* const root = scene ? scene->GetAssyRoot() : nullptr;
    if (!root) return WriteText(view);
    // A handle without a target may still be awaited by the tree, for content that hasn't been
    // read. Only what isn't expected either counts as gone.
    const auto isGone = [root](const LitRef<CLitHandle>& handle) {
        return !handle->GetTarget() && !root->FindOrAwait(handle->GetName());
    };
    std::array<CLitHandleSet, CLitView::STATE_COUNT> handles;
    for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state) {
        CLitHandleSet& own = view.GetActorState(state, true).m_handles;
        // The whole set is kept aside before names are erased, and is moved back at the end.
        handles[std::size_t(state)] = own;
        std::erase_if(own, isGone);
    }
    CLitPropertyMap& values = view.GetPropertyMap(true);
    CLitPropertyMap present;
    for (const auto& [object, set] : values.GetObjectSets())
        present.SetObjectSet(object.get(), set);
    for (const auto& [handle, set] : values.GetNamedSets())
        if (!isGone(handle)) present.SetNamedObjectSet(handle.get(), set);

    // After the first swap the view holds the shortened map and the local one the full map; the
    // second swap turns this back.
    values.Swap(present);
    const QString text = WriteText(view);
    values.Swap(present);
    for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state)
        view.GetActorState(state).m_handles = std::move(handles[std::size_t(state)]);
    return text;
}

/// The view has come: those of the document around it that stand behind it go there.
void PlaceAwaiting(CLitFList<CLitView>& list, const CLitView& view,
                   const CLitAObjGlobalServer& server) {
    // A run of views is moved: the first one that awaits this view and those behind it, up to one
    // that awaits another view or came with an inner document. From P, Q, X, where P awaits X,
    // which came with an inner document, the order becomes X, P, Q.
    const auto first = std::ranges::find(list, view.GetName(), &CLitView::m_awaited);
    if (first == list.end()) return;
    const auto last = std::find_if(first + 1, list.end(), [&](const auto& next) {
        return (!next->m_awaited.isEmpty() && next->m_awaited != view.GetName()) ||
               server.IsNameOfInstance(next->GetName());
    });
    // The references are copied first: removing views from the list would make the iterators
    // useless and might drop the last hold on a view.
    const std::vector<LitRef<CLitView>> moved(first, last);
    for (const LitRef<CLitView>& own : moved) {
        own->m_awaited.clear();
        list.Remove(own.get());
    }
    // The position is looked for after the removal, which may have shifted it. Each view then goes
    // one place further, so that they keep their order.
    auto place = std::size_t(std::ranges::find(list, &view, &LitRef<CLitView>::get) - list.begin());
    for (const LitRef<CLitView>& own : moved)
        list.InsertUnique(own, ++place);
}

/// Names of what came with the documents that are read after that of the group when all are read at
/// once: those behind it in the tree, and those around it.
QSet<QString> ListContentBehind(CLitAssyGroup& group) {
    QSet<QString> names;
    // On each level up to the root, the nodes behind the current one are taken with all below
    // them. The groups above give their own content, too, as documents around this one are read
    // after it; the group itself doesn't.
    for (CLitAssyGroup* above = &group; above; above = above->GetParent()) {
        if (above != &group) names += above->GetInstanceContent();
        std::vector<CLitAssyNode*> nodes;
        for (CLitAssyNode* next = above->GetNext(); next; next = next->GetNext())
            if (CLitAssyGroup* const other = next->AsGroup()) other->CollectNodes(nodes);
        for (CLitAssyNode* const node : nodes)
            if (const CLitAssyGroup* const other = node->AsGroup())
                names += other->GetInstanceContent();
    }
    return names;
}

class CLitViewFactory : public CLitKObjFactory {
public:
    bool Create(const XmlElement& element, LitCreatedObjects& created, bool attach,
                CLitLoadContext& context) override;
    // When the annotations have found their anchors.
    bool Resolve(const XmlElement&, CLitLoadContext& context) override {
        // Only a document that stands at another place than its own needs this. The step waits for
        // Resolve since the values of annotations depend on their anchors.
        const auto* const view = dynamic_cast<CLitView*>(context.GetCurrentObject());
        if (view && context.m_place != sglIdentity<float>) MoveValues(*view, context.m_place);
        return true;
    }

private:
    LitRef<CLitView> MakeView(const XmlElement& element, CLitLoadContext& context);
    void PlaceInTree(const XmlElement& element, CLitLoadContext& context, CLitCADView& view,
                     bool attach);
    void ReadSettings(const XmlElement& element, CLitLoadContext& context, CLitView& view);
    void ReadObjects(const XmlElement& element, CLitLoadContext& context, CLitView& view);
    std::vector<CLitActor*> ListNewParts(const XmlElement& element, const CLitLoadContext& context,
                                         const CLitView& view) const;
    /// Present values, and those of the element over them.
    LitRef<CLitPropertySet> ReadSet(const XmlElement& element, CLitModifiable* present,
                                    CLitLoadContext& context);
};

const LitFactoryRegistrar<CLitViewFactory> s_factory{"CLitView", "CLitCADView"};

LitRef<CLitPropertySet> CLitViewFactory::ReadSet(const XmlElement& element, CLitModifiable* present,
                                                 CLitLoadContext& context) {
    CLitAObjGlobalServer* const server = m_pVornic->GetObjGlobalServer();
    LitRef<CLitPropertySet> set;
    if (present) set = present->ReadNeutralValues(element, {server, present, &context});
    // The result is never null, and the callers rely on that when they dereference it.
    if (!set) set = LitMake<CLitPropertySet>();
    if (present)
        present->AddPropertiesTo(set.get());
    else if (server)
        // Nothing of that kind is there to say what the view may hold: it keeps what it has.
        set->CreateFromXml(element, *server);
    return set;
}

LitRef<CLitView> CLitViewFactory::MakeView(const XmlElement& element, CLitLoadContext& context) {
    // A missing type means a plain view, and so does any number that is neither a layer nor one of
    // the two CAD kinds. The result is null if the context wants only views from CAD data and this
    // is none.
    const QString text = XmlGetAttribute(element, "Type");
    const std::int32_t type =
        text.isEmpty() ? std::int32_t(CLitView::LIT_VIEW) : ParseInteger(text);
    const bool fromCad = type == CLitView::LIT_CAD_VIEW || type == CLitView::LIT_CAD_PMI_VIEW;
    if (context.m_bCADViewsOnly && !fromCad) return {};
    if (fromCad) return LitMake<CLitCADView>(m_pVornic, type);
    return LitMake<CLitView>(m_pVornic, type == CLitView::LIT_LAYER ? type : CLitView::LIT_VIEW);
}

void CLitViewFactory::ReadSettings(const XmlElement& element, CLitLoadContext& context,
                                   CLitView& view) {
    const CLitViewportManager* const manager = m_pVornic->GetViewportManager();
    // Number 0 is preferred, then the first viewport there is. The viewport only says which values
    // a view may hold, so a temporary one serves as well.
    CLitViewport* viewport = manager ? manager->FindViewportByNumber(0) : nullptr;
    if (manager && !viewport) viewport = manager->GetFirstViewport();
    // A program without windows says what views may hold, too.
    const LitRef<CLitViewport> sample = viewport ? nullptr : LitMake<CLitViewport>();
    if (!viewport) viewport = sample.get();
    // Gives back the element that was found, so that the caller can ask what the file itself said;
    // the set also holds values that didn't come from it.
    const auto read = [&](const XmlElement& parent, CLitView::Part part, CLitModifiable* present) {
        const XmlElement own = XmlSelectNode(parent, PART_NAMES[part]);
        if (own) view.SetSet(part, *ReadSet(own, present, context));
        return own;
    };

    const XmlElement navigator = read(element, CLitView::LIT_NAVIGATOR, viewport->GetNavigator());
    // Without a place of its own the view isn't seen from where the camera stands just now.
    if (navigator && !XmlSelectNode(navigator, "Actor.Location") &&
        !XmlSelectNode(navigator, "Navigator.Camera.Location"))
        view.SetSet(CLitView::LIT_NAVIGATOR, *view.GetNavigatorSetWithoutCamera());
    if (const XmlElement cameras = XmlSelectNode(element, "Camera")) {
        const auto map = LitMake<CLitPropertyMap>();
        map->ReadXml(cameras, m_pVornic->GetObjGlobalServer(), LIT_MATCH_IDENTIFIER, &context);
        view.SetCameraMap(*map);
    } else if (CLitCameraActor* const camera = manager ? manager->GetCameraActor() : nullptr;
               camera && navigator) {
        // A file without a "Camera" element may have the camera's values in "Navigator". They
        // become a map for the present camera, unless there are none.
        const LitRef<CLitPropertySet> values = camera->LoadViewState(navigator);
        if (values->GetCount() > 0) {
            const auto map = LitMake<CLitPropertyMap>();
            map->SetObjectSet(camera, values);
            view.SetCameraMap(*map);
        }
    }
    if (const XmlElement own = XmlSelectNode(element, "Viewport")) {
        // Has to be asked of the element: the set that is read next gets values of the present
        // viewport, too, and no longer tells where they came from.
        view.m_bHasRenderMode = bool(XmlSelectNode(own, "Viewport.Render.Mode"));
        const LitRef<CLitPropertySet> values = ReadSet(own, viewport, context);
        // Takes the ground's values out of the set, so it must run before the set goes to the
        // view.
        MoveGround(*m_pVornic, *values, view);
        // A number that came from the present viewport is right already. Only one that the file
        // gives may have to follow a new name.
        if (XmlSelectNode(own, "Viewport.CameraToSeeInterface")) FollowCamera(*values, context);
        view.SetSet(CLitView::LIT_VIEWPORT, *values);
    }
    if (!sample && XmlSelectNode(element, "Digger")) viewport->GetDigger(); // made on first use
    // May be null if there is no lens. ReadSet then keeps what the element holds, as it does for
    // lens kinds without a renderer.
    CLitInspector* const digger = viewport->GetDiggerAsInspector();
    auto* const renderers = dynamic_cast<CLitILensRenderers*>(digger);
    if (const XmlElement own = XmlSelectNode(element, PART_NAMES[CLitView::LIT_DIGGER])) {
        if (const auto* const paper = m_pVornic->GetInterface<CLitIPaper>())
            paper->PublishPaperSize();
        const LitRef<CLitPropertySet> values = ReadSet(own, digger, context);
        // A view shows the lens that it stores, whether there is one just now or not.
        auto* const enabled = values->Find<CLitProp<bool>>(u"Inspector.Enabled");
        if (enabled && !XmlSelectNode(own, "Inspector.Enabled")) enabled->SetValue(true);
        view.SetSet(CLitView::LIT_DIGGER, *values);
        for (const CLitView::Part part : CLitView::LENS_PARTS)
            read(own, part, renderers ? renderers->GetLensRenderer(part) : nullptr);
    }
}

void CLitViewFactory::ReadObjects(const XmlElement& element, CLitLoadContext& context,
                                  CLitView& view) {
    CLitAObjGlobalServer* const server = m_pVornic->GetObjGlobalServer();
    if (!server || !m_pVornic->GetSceneManager()) return;
    const ListReader reader(*server, context);
    const auto readFull = [&](std::int32_t state) {
        const XmlElement list = XmlSelectNode(element, STATE_NAMES[state]);
        for (CLitKAssyGroup* const object : reader.Read(list, view.GetActorState(state).m_handles))
            view.AddToState(state, object);
    };
    // Comes first, because ReadShortLists asks which actors are ghosted before it takes the rest
    // as shown.
    readFull(LIT_MODE_GHOSTED);
    if (view.IsFullView() || view.GetDisplayName() == ANIMATION_VIEW) {
        ReadShortLists(element, *m_pVornic, context, reader, view);
    } else {
        readFull(LIT_MODE_SHOWN);
        readFull(LIT_MODE_HIDDEN);
    }
    if (const XmlElement values = XmlSelectNode(element, "Configuration")) {
        // The records have to be in the view before LitReadTakenAlong, which computes places from
        // them.
        view.GetPropertyMap().ReadXml(values, server, context.m_nMatches, &context);
        const auto find = [&](const QString& ident) {
            std::vector<CLitModifiable*> objects;
            server->CollectNamed(ident, context.m_nMatches, &context, objects);
            return objects;
        };
        // What comes to another place, or in another unit, is moved there as it is.
        if (context.m_place == sglIdentity<float>) LitReadTakenAlong(view, values, find);
    }
    // A document that joins this one, or stands in it, has other names for the same lines.
    const bool isOwn = context.m_bAsDocument || context.m_path.isEmpty();
    if (const XmlElement info = XmlSelectNode(element, "BOMInfo"); info && isOwn) {
        auto* const bom = m_pVornic->GetInterface<CLitIBOMInfoOwner>();
        const LitRef<CLitPropertySet> values =
            ReadSet(info, bom ? bom->GetBOMInfoObject() : nullptr, context);
        // Some lines may have come with a product after the view was made.
        if (bom) bom->AddMissingLines(*values);
        view.SetSet(CLitView::LIT_BOM_INFO, *values);
    }
}

std::vector<CLitActor*> CLitViewFactory::ListNewParts(const XmlElement& element,
                                                      const CLitLoadContext& context,
                                                      const CLitView& view) const {
    // Finds parts that the view can't have known when it was written. Only a view with a list of
    // hidden parts can tell them from those it has hidden, so for others the result is empty.
    const XmlElement list = XmlSelectNode(element, HIDDEN_PARTS);
    CLitAObjGlobalServer* const server = m_pVornic->GetObjGlobalServer();
    if (!list || !server || !m_pVornic->GetSceneManager()) return {};
    // A document that joins this one knows nothing of its parts.
    const bool isOwn = context.m_bAsDocument || context.m_path.isEmpty();
    // A document inside this one is searched from its group down, the document itself from the
    // root. A document that joins this one without a group has nowhere to search.
    CLitKAssyGroup* const top = context.m_pParentGroup ? context.m_pParentGroup->AsKGroup()
                                : isOwn                ? m_pVornic->GetSceneManager()->GetAssyRoot()
                                                       : nullptr;
    if (!top) return {};
    CLitHandleSet gone;
    const std::vector<CLitKAssyGroup*> hidden = ListReader(*server, context).Read(list, gone);
    // The finder reads the states of the view, so these must be complete by now. Hidden names are
    // added before shown ones, and where both lists have a name, the first counts.
    NewPartFinder finder(view, hidden, gone);
    finder.AddNames(list, NewPartFinder::Branch::HIDDEN, context);
    finder.AddNames(XmlSelectNode(element, STATE_NAMES[LIT_MODE_SHOWN]),
                    NewPartFinder::Branch::SHOWN, context);
    return finder.Find(*top);
}

// Returns true only if a new view was made and given to the caller. It returns false for a view
// that the document has already, also when that one has changed: the change is then handed over in
// m_pChangedViews.
bool CLitViewFactory::Create(const XmlElement& element, LitCreatedObjects& created, bool attach,
                             CLitLoadContext& context) {
    CLitViewportManager* const manager = m_pVornic ? m_pVornic->GetViewportManager() : nullptr;
    const LitRef<CLitView> view = manager ? MakeView(element, context) : nullptr;
    if (!view) return false;
    CLitFList<CLitView>& list = manager->GetViews(view->GetType());
    QString ident = XmlGetAttribute(element, "Ident");
    // Without attaching, no name counts as known, so the view is made whatever the list holds.
    const auto isKnown = [&](const QString& name) {
        return attach && !name.isEmpty() && std::ranges::any_of(list, [&name](const auto& known) {
                   return known->GetName() == name;
               });
    };
    // A capture from CAD data stands in the tree and in the list. In a document inside this one it
    // may have got another name the first time.
    const auto chosen = context.m_names.find(ident);
    // A sub-assembly came before the views file of the document around it, and may have taken the
    // names of its views.
    const bool isTaken =
        context.m_bAsDocument && m_pVornic->GetObjGlobalServer()->IsNameOfInstance(ident);
    // A document that is merged with this one has its own, whatever this one calls the same.
    const bool isInside = !context.m_identifierPrefix.isEmpty();
    const bool isMerged = context.m_pNamedGroup && !context.m_bAsDocument && !isInside;
    // The name under which the view would be in the list already: the one chosen earlier, if there
    // is one. It stays empty where an equal name would mean another view; then nothing is found
    // and a new name is chosen.
    const QString known = chosen != context.m_names.end()   ? chosen->second
                          : isInside || isMerged || isTaken ? QString()
                                                            : ident;
    // Views from CAD data stand in the tree, too, and what came with other documents is theirs.
    const bool mayBeChanged = context.m_pChangedViews && view->GetType() <= CLitView::LIT_LAYER &&
                              known != u"-1" &&
                              !m_pVornic->GetObjGlobalServer()->IsNameOfInstance(known);
    LitRef<CLitView> own;
    // Three ways lead on from a known name. A second view of that name in the same file becomes a
    // view of its own, with a fresh name. One that may have changed is compared with the present
    // one. Any other is there already, and nothing is done.
    if (isKnown(known)) {
        if (HasNamesakeBefore(element))
            ident.clear();
        else if (mayBeChanged)
            own = *std::ranges::find(list, known, [](const auto& v) { return v->GetName(); });
        else
            return false;
    }
    // What the document has is found as when it was opened.
    const QScopedValueRollback matches(context.m_nMatches);
    if (own)
        context.m_nMatches =
            LIT_MATCH_PLAIN_NAME | (m_pVornic->GetObjGlobalServer()->IsResolutionForced()
                                        ? std::uint32_t(LIT_MATCH_UNIQUE_SUFFIX)
                                        : 0);
    const QString name =
        own ? known : m_pVornic->GetObjGlobalServer()->ChooseName(ident, isKnown(ident), context);
    if (isKnown(name) && !own) return false;
    // Noted so that a later element with this name, such as the same capture in the tree, is led
    // to the chosen one.
    if (isMerged && !ident.isEmpty() && ident != u"-1") context.m_names[ident] = name;
    view->SetName(name);
    view->SetDisplayName(XmlGetAttribute(element, "Name"));
    view->m_bAlwaysSave = context.m_bAlwaysSave;
    view->m_pictureState = XmlGetAttribute(element, "PictureState");
    manager->NoteName(view->GetType() == CLitView::LIT_LAYER
                          ? CLitViewportManager::NameWord::LIT_LAYER
                          : CLitViewportManager::NameWord::LIT_VIEW,
                      view->GetDisplayName());

    const auto readFlag = [&element](const char* name, bool& value) {
        // Only the opposite of what holds without it is read.
        if (XmlGetAttribute(element, name) == (value ? u"0" : u"1")) value = !value;
    };
    for (const Flag& flag : FLAGS)
        readFlag(flag.m_name, view->m_applied.*flag.m_pValue);
    readFlag("IsUsedByUpdatableCapture", view->m_bUsedByUpdatableCapture);
    const QString properties = XmlGetAttribute(element, "AppliedToProperties");
    // Other values, and a missing attribute, leave what a new view has.
    if (properties == u"0" || properties == u"2")
        view->m_applied.m_nProperties = properties == u"0" ? 0 : 2;

    if (view->GetType() != CLitView::LIT_LAYER) ReadSettings(element, context, *view);
    // Follows the settings, since MoveGround may have put values and a state for the ground into
    // the view by then.
    ReadObjects(element, context, *view);
    // If the digest fits, the list meant just what the present view shows, though its groups may
    // stand for other parts by now. The present state is taken over, so parts that came since
    // don't look like a change. A list without a digest never fits.
    if (const XmlElement shown = XmlSelectNode(element, STATE_NAMES[LIT_MODE_SHOWN]); own && shown)
        if (const CLitView::State& present = own->GetActorState(LIT_MODE_SHOWN, true);
            XmlGetAttribute(shown, DIGEST) == GetDigest(present))
            view->GetActorState(LIT_MODE_SHOWN) = present;
    // Looks at the states, so it comes after the shown one may have been replaced. The parts
    // themselves are added only after the first comparison.
    const std::vector<CLitActor*> newParts = ListNewParts(element, context, *view);
    // The document may have got parts since that its own view doesn't show.
    const QString present = own ? WriteTextOfPresent(*own) : QString();
    // The texts are compared twice, without the new parts and with them. A view counts as changed
    // only if it differs both times: the present one may or may not show the parts that came
    // since.
    const bool isSame = own && WriteTextOfPresent(*view) == present;
    view->AddAllToState(LIT_MODE_SHOWN, newParts);
    if (own) {
        const bool isChanged = !isSame && WriteTextOfPresent(*view) != present;
        // The same file may come again.
        view->SetName(MD5HexString(WriteText(*view)));
        if (isChanged && !isKnown(view->GetName()))
            context.m_pChangedViews->emplace_back(own, view);
        return false;
    }
    created.emplace_back(view);
    if (attach) {
        // The document's own come first, since it opens with one of them, unless they were placed
        // behind others.
        const auto isOfInstance = [this](const auto& known) {
            return m_pVornic->GetObjGlobalServer()->IsNameOfInstance(known->GetName());
        };
        const QString former = XmlGetAttribute(element, FOLLOWS);
        const auto isFormer = [&former](const auto& known) { return known->GetName() == former; };
        const QStringList& order = m_pVornic->GetObjGlobalServer()->GetOrderOfViews();
        // The order that the document keeps for its views concerns those of inner documents. A
        // view that stands in it goes by that order, whatever it followed when it was written.
        const qsizetype rank = isInside ? order.indexOf(view->GetName()) : -1;
        auto place =
            former.isEmpty() || rank >= 0 ? list.end() : std::ranges::find_if(list, isFormer);
        // Gathered once for each context: the tree is searched for the first view of an inner
        // document, and the others use the same names.
        if (isInside && !context.m_namesBehind)
            context.m_namesBehind = ListContentBehind(*context.m_pParentGroup);
        // If the view to follow isn't there yet, its name is kept, and PlaceAwaiting moves this
        // one when it comes. If it is there but waits itself, this view waits for the same one, so
        // that both move together.
        if (!isInside) view->m_awaited = place == list.end() ? former : (*place)->m_awaited;
        // A view goes right behind the one it follows. Otherwise one of an inner document goes
        // before the first view that belongs behind it: with the order a, b, c, view b is put
        // before c. One of the document itself goes before the first that came with an inner
        // document. Where nothing is found, it goes to the end.
        if (place != list.end())
            ++place;
        else if (isInside)
            place = std::ranges::find_if(
                list, [behind = rank < 0 ? *context.m_namesBehind
                                         : QSet<QString>(order.begin() + rank + 1, order.end())](
                          const auto& known) { return behind.contains(known->GetName()); });
        else if (!isOfInstance(view))
            place = std::ranges::find_if(list, isOfInstance);
        list.InsertUnique(view, std::size_t(place - list.begin()));
        // Needs the view in the list already, as the others are put right behind it.
        if (isInside) PlaceAwaiting(list, *view, *m_pVornic->GetObjGlobalServer());
    }
    if (auto* const fromCad = dynamic_cast<CLitCADView*>(view.get()))
        PlaceInTree(element, context, *fromCad, attach);
    return true;
}

void CLitViewFactory::PlaceInTree(const XmlElement& element, CLitLoadContext& context,
                                  CLitCADView& view, bool attach) {
    // The group of the document being read is the parent, or else the root. Values are loaded even
    // if the view isn't attached or there is no parent.
    CLitAssyGroup* parent = context.m_pParentGroup;
    if (!parent && m_pVornic->GetSceneManager())
        parent = m_pVornic->GetSceneManager()->GetAssyRoot();
    if (attach && parent) parent->AddChild(&view);
    LoadValues(element, view, context);
}

} // namespace
