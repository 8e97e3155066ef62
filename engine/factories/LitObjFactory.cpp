/*
 * Holds what the factories of document objects share. LoadObject takes a newly made object through
 * its steps: user properties, a name that is free among its siblings, its place in the tree,
 * registration with the server, values and tracks, and finally the children, which go back through
 * the server's CreateObject and so to their own factories. The context carries the parent group,
 * the records for the second pass and the list that collects modifiers; whoever changes one of
 * these for a nested step puts it back afterwards. The registry of factory classes is kept here
 * too.
 */
#include "engine/factories/LitObjFactory.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/animation/scenario/LitScenarioReader.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitEditedProducts.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/factories/LitFactoryRegistrar.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitNamesakes.h"
#include "engine/selection/LitVisitModifiers.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "Fennix/forms/LitXml.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <array>

using platform::XmlElement;

namespace {

/// Children of an object's element that describe the object itself.
bool IsOwnContent(std::string_view name) {
    // Older documents hold user properties here.
    if (name.find('.') != name.npos) return true;
    // LoadChildren skips these names. One that is missing here would go to CreateObject, which,
    // finding no factory, logs it and may mark the document as having unknown content.
    constexpr std::array<std::string_view, 11> NAMES{
        "Neutral",      "Tracks",       "Dynamic",           "MeshAttributes",
        "ListActors",   "ListIdAnchor", "Generic1",          "Generic2",
        "WidgetAreaId", "ListReplaced", "ListReplacedAtRest"};
    return name.starts_with("CLitDraw") || name == LitEditedProducts::LIST ||
           name == LitEditedProducts::NODES || std::ranges::find(NAMES, name) != NAMES.end();
}

/// Many documents may share one file of definitions, and another one may have removed some there.
bool HasUndefinedValues(const CLitKPropertyManager& definitions, const XmlElement& values) {
    return std::ranges::any_of(values.begin(), values.end(), [&](const XmlElement& value) {
        return value.rawName().starts_with("Meta.") && !definitions.FindDefinition(value.name());
    });
}

template <class Anchor>
void AddAnchors(CLitKAssyGroup& group, const XmlElement& ids) {
    // The identifiers are separated by '#', and the first empty piece ends the reading: "3#7#"
    // gives the anchors 3 and 7, and so does "3#7##9". An empty text gives none.
    const QString text = XmlGetNodeText(ids);
    for (const QString& id : text.split(u'#')) {
        if (id.isEmpty()) return;
        const auto anchor = LitMake<Anchor>();
        anchor->m_nId = ParseInteger(id);
        group.AddAnchor(anchor.get());
    }
}

} // namespace

void LitApplyNeutralValues(CLitModifiable& object, const CLitModifierList& known) {
    const LitRef<CLitPropertySet> neutral = object.GetNeutralSet();
    if (!neutral) return;
    std::vector<std::int32_t> ids;
    neutral->GetIDs(ids, 0xff);
    LitVisitModifiers(
        object, ids, true, [&](CLitIModifier& modifier) { object.ApplyNeutralValue(&modifier); },
        known);
}

void LitFactoryClass::Register(const LitFactoryClass& factory) {
    // The vector itself isn't const, only the reference to it, so the cast is allowed. A server
    // takes over the classes in its constructor, which means that a class registered later is
    // unknown to servers that exist already.
    const_cast<std::vector<LitFactoryClass>&>(GetAll()).push_back(factory);
}

const std::vector<LitFactoryClass>& LitFactoryClass::GetAll() {
    // Made on first use, since registrars of other sources may run before this source's own
    // statics.
    static std::vector<LitFactoryClass> classes;
    return classes;
}

LitRef<CLitModifiable> CLitKObjFactory::CreateSample() { return {}; }

// A factory that doesn't override this makes nothing, and CreateObject returns false for its
// elements.
bool CLitKObjFactory::Create(const XmlElement&, LitCreatedObjects&, bool, CLitLoadContext&) {
    return false;
}

bool CLitKObjFactory::Resolve(const XmlElement&, CLitLoadContext&) { return true; }

bool CLitKObjFactory::LoadScenario(const XmlElement&, CLitLoadContext&) { return true; }

bool CLitKObjFactory::LoadScenarioTracks(const XmlElement& element, CLitLoadContext& context,
                                         CLitModifiable& object) {
    LitScenarioReader* const reader = context.m_pScenario;
    // The tracks that the reader has first for an object stay; a second element for the same
    // object changes nothing and gives false.
    if (!reader || reader->HasTracksOf(object)) return false;
    CLitTrackMap tracks;
    // Without a keyframer and with a map of its own, so that the tracks go to the scenario's
    // reader and not into the document's animation.
    object.LoadTracks(element, {m_pVornic->GetObjGlobalServer(), &object, &context}, nullptr,
                      nullptr, &tracks);
    // Key values of a group have to follow the place that its document is given, just as
    // ResolveObjects moves the group's other stored values. Where the place is the identity there
    // is nothing to move.
    if (const auto* const placed = dynamic_cast<CLitKAssyGroup*>(&object);
        placed && context.m_place != sglIdentity<float>)
        for (const auto& [id, track] : tracks)
            for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
                placed->MoveStoredValue(*key->GetValue(), context.m_place);
    reader->AddTracks(object, std::move(tracks));
    return true;
}

bool CLitKObjFactory::IsOlderThan(double version, const CLitLoadContext& context) const {
    // The comparison is strict: a document of version 3.0 isn't older than 3.0. Content in the
    // current form, or a factory without a core, never counts as older.
    return !context.m_bCurrentForm && m_pVornic && m_pVornic->GetDocumentVersion() < version;
}

/// Views, selections and links know a node by the names on the way to it. The name is the same each
/// time, since a document that is part of others isn't saved with them. Returns the name by which
/// the document goes on to call the node; empty when that is its own.
static QString NameApart(CLitAssyNode& node, const CLitAssyGroup& siblings,
                         const CLitLoadContext& context) {
    const QString name = node.GetName();
    if (name.isEmpty()) return {};
    // The names chosen in the context belong to the children of one group only; the same name
    // elsewhere is left alone.
    const auto chosen = context.m_pNamedGroup == &siblings ? context.m_nodeNames.find(name)
                                                           : context.m_nodeNames.end();
    if (chosen != context.m_nodeNames.end()) node.SetName(chosen->second);
    const QString known = node.GetName();
    // Counting from the number of children makes an early hit likely: if "Bolt" is taken among
    // four siblings, the first try has the number 5, the next 6. The number goes onto the name
    // from the element, even when a chosen one had replaced it.
    for (int number = siblings.GetChildCount() + 1; siblings.FindChild(node.GetName()); ++number)
        node.SetName(LitAppendNumber(name, number));
    // If "Bolt" was to be called "Pin" and "Pin" is free, the result is empty; if "Pin" is taken
    // too, the node gets a numbered "Bolt" and the result is "Pin".
    return node.GetName() == known ? QString() : known;
}

std::vector<std::int32_t> CLitKObjFactory::AddUserProperties(const XmlElement& element,
                                                             CLitModifiable& object,
                                                             const CLitLoadContext& context) const {
    std::vector<std::int32_t> outside;
    CLitKPropertyManager* const definitions = m_pVornic->GetPropertyManager();
    const bool isInInstance = !context.m_identifierPrefix.isEmpty();
    CLitIOManager* const io = m_pVornic->GetIOManager();
    // The mark is set once for the whole document, so it is tested first and spares the search
    // through the definitions for later objects.
    if (definitions && io && !io->HasUndefinedValues() && (context.m_bAsDocument || isInInstance) &&
        (HasUndefinedValues(*definitions, element) ||
         HasUndefinedValues(*definitions, XmlSelectNode(element, "Neutral"))))
        io->SetUndefinedValues();
    if (definitions && !definitions->GetDefinitions().empty()) {
        const auto found = LitMake<CLitPropertySet>();
        definitions->CollectObjectMetaProperties(element, *found);
        // Taken before the values under "Neutral" are collected, so the result names only those
        // that stand directly in the element. Only these are read here; for the others the
        // properties are just added, ahead of LoadNeutral.
        found->GetIDs(outside, 0xff);
        if (!outside.empty()) found->ReadXml(element);
        definitions->CollectObjectMetaProperties(XmlSelectNode(element, "Neutral"), *found);
        std::vector<CLitProperty*> properties;
        found->GetProperties(properties);
        for (CLitProperty* property : properties)
            object.AddMetaProperty(property);
    }
    return outside;
}

/// What stands outside the tree would be seen, but not saved.
static CLitAssyGroup* FindParent(const CLitAssyNode& node, const CLitVornic& core,
                                 const CLitLoadContext& context) {
    // A server object without a parent group stays without one, while other nodes fall back to the
    // root of the assembly.
    if (context.m_pParentGroup || node.IsServerObject()) return context.m_pParentGroup;
    const CLitSceneManager* const scene = core.GetSceneManager();
    CLitKAssyRoot* const root = scene ? scene->GetAssyRoot() : nullptr;
    // The root itself passes through here as well and must not become its own child.
    return root == &node ? nullptr : root;
}

static void AddFormerPaths(const XmlElement& element, CLitAssyNode& node,
                           CLitObjGlobalServer& server, const CLitLoadContext& context) {
    QStringList paths = element.attribute(LIT_FORMER_PATHS).split(u'#', Qt::SkipEmptyParts);
    for (QString& path : paths)
        path = context.GetFullPath(path);
    if (!paths.isEmpty()) server.AddFormerPaths(node, paths);
}

void CLitKObjFactory::LoadObject(const XmlElement& element, CLitModifiable& object,
                                 LitCreatedObjects& created, bool attach,
                                 CLitLoadContext& context) {
    auto* const node = dynamic_cast<CLitAssyNode*>(&object);
    CLitKAssyGroup* const group = node ? node->AsKGroup() : nullptr;
    CLitAObjGlobalServer* const server = m_pVornic->GetObjGlobalServer();
    if (group) group->ReadNeutralVisibility(element);

    const std::vector<std::int32_t> outside = AddUserProperties(element, object, context);
    if (const XmlElement dynamic = XmlSelectNode(element, "Dynamic"); dynamic && group) {
        AddAnchors<CLitAnchor3D>(*group, XmlSelectNode(dynamic, "Anchor"));
        AddAnchors<CLitAnchor2D>(*group, XmlSelectNode(dynamic, "Anchor2D"));
    }

    // Has to come before the children: CreateObject takes the first new entry as the object of
    // this element's record.
    created.emplace_back(&object);
    if (attach) {
        QString formerName;
        if (CLitAssyGroup* const parent = node ? FindParent(*node, *m_pVornic, context) : nullptr) {
            // Once the node is a child of the parent, the search for namesakes would find the node
            // itself and rename it without need, so the name is settled first.
            formerName = NameApart(*node, *parent, context);
            parent->AddChild(node);
        }
        if (object.IsServerObject()) formerName.clear();
        if (server && node) AddFormerPaths(element, *node, *server, context);
        if (server) server->RegisterObject(formerName, &object);
    }
    LoadValues(element, object, context);
    // LoadNeutral looks after the values under "Neutral"; those that stood beside it have been
    // read already and only have to be declared neutral.
    for (const std::int32_t id : outside)
        object.AddNeutralProperty(id);
    // The children are attached even if this object isn't, since they belong to it and not to the
    // tree that it was kept out of.
    LoadChildren(element, group, created, true, context);
}

void CLitKObjFactory::LoadValues(const XmlElement& element, CLitModifiable& object,
                                 CLitLoadContext& context) {
    const CLitPropertyContext surroundings{m_pVornic->GetObjGlobalServer(), &object, &context};
    CLitModifierList modifiers;
    {
        // LoadNeutral can note modifiers in the local list through the context. The former pointer
        // comes back even when an exception leaves the block, so the context doesn't keep one to a
        // list that is gone.
        const QScopedValueRollback receiver(context.m_pModifiers, &modifiers);
        object.LoadNeutral(element, surroundings);
    }
    // What one value brings about in others is nobody's edit.
    const LitUntrackedChange noKeys(m_pVornic->GetKeyframer(), false);
    object.LoadTracks(element, surroundings, m_pVornic->GetKeyframer());
    // What follows is placed as at rest; the animation comes when everything is there.
    LitApplyNeutralValues(object, modifiers);
}

void CLitKObjFactory::LoadChildren(const XmlElement& element, CLitAssyGroup* group,
                                   LitCreatedObjects& created, bool attach,
                                   CLitLoadContext& context) {
    CLitAObjGlobalServer* const server = m_pVornic ? m_pVornic->GetObjGlobalServer() : nullptr;
    if (!server) return;
    // Null when the object is no group; nodes below it then find their parent through FindParent,
    // which falls back to the root.
    CLitAssyGroup* const former = std::exchange(context.m_pParentGroup, group);
    for (XmlElement child = element.firstChild(), next; child; child = next) {
        // Fetched beforehand, because a child that is removed below no longer leads to its
        // sibling.
        next = child.nextSibling();
        if (!child.isElement() || IsOwnContent(child.rawName())) continue;
        const std::size_t waiting = context.m_records.size();
        server->CreateObject(child, created, attach, context);
        // An element may go only if neither it nor anything below it has left a record, for
        // ResolveObjects still reads the recorded ones. With 10 records before and 12 after, the
        // child stays.
        if (context.m_bConsumesElements && context.m_records.size() == waiting) child.remove();
    }
    context.m_pParentGroup = former;
}

CLitModifiable* CLitKObjFactory::FindObject(const XmlElement& element,
                                            const CLitLoadContext& context) const {
    // A current object settles the matter: if it isn't modifiable the result is null, and its name
    // isn't tried.
    if (CLitObject* object = context.GetCurrentObject())
        return dynamic_cast<CLitModifiable*>(object);
    const CLitAObjGlobalServer* const server =
        m_pVornic ? m_pVornic->GetObjGlobalServer() : nullptr;
    const QString ident = XmlGetAttribute(element, "Ident");
    if (!server || ident.isEmpty()) return nullptr;
    CLitModifiable* const object = server->FindModifiable(ident);
    // A name with a dot ends with the first search, but a plain one such as "Door" is also tried
    // with FindObject.
    return object || ident.contains(u'.') ? object : server->FindObject(ident);
}
