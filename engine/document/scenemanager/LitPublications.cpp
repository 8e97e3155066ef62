/*
 * Exchanges annotations, with their views and definitions, between documents through an XML file.
 * Writing puts the actors directly below a root element, with their locations converted from those
 * in their groups for the time of the save, then adds the views and the definitions. Reading first
 * works on the XML alone: it sets apart the effects that the document has already and replaces
 * names that are taken. Only then are objects created from it and pushed as chained commands, in
 * the order definitions, actors, views. Names have to be settled before that, because references
 * are translated as text.
 */
#include "engine/document/scenemanager/LitPublications.h"

#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/commands/edit/LitCmdAddDefinitions.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeActorView.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/factories/LitOtherUserValues.h"
#include "engine/geometry/LitNewId.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/tree/LitTextReference.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/storage/readers/LitDocumentVersion.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/viewport/LitViewLinkNames.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>
#include <map>
#include <optional>

using platform::XmlElement;

namespace {

constexpr char ROOT[] = "PublicationsVRK";
constexpr char OBJECTS[] = "CLitServerModifiable";
constexpr char DEFINITIONS[] = "Definitions";

/// The names that objects of a file have in the document.
class NewNames {
public:
    explicit NewNames(const CLitVornic& core) : m_core(core) {}

    // An element that no factory knows isn't taken for an object and is skipped with everything
    // below it. Nested objects get their names here too, since references may point to them.
    void GiveToObjects(const XmlElement& parent) {
        for (const XmlElement& element : parent) {
            if (!element.isElement() || !m_core.GetObjGlobalServer()->FindFactory(element.name()))
                continue;
            Give(element, [this](const QString& name) {
                return m_core.GetObjGlobalServer()->FindObject(name) != nullptr;
            });
            GiveToObjects(element);
        }
    }
    // A name counts as taken when a view of any kind from LIT_VIEW to LIT_CAD_PMI_VIEW has it,
    // because Translate later sees just a name, without the kind.
    void GiveToViews(const XmlElement& list) {
        for (const XmlElement& element : list)
            Give(element, [this](const QString& name) {
                for (std::int32_t kind = CLitView::LIT_VIEW; kind <= CLitView::LIT_CAD_PMI_VIEW;
                     ++kind)
                    for (const LitRef<CLitView>& view : m_core.GetViewportManager()->GetViews(kind))
                        if (view->GetName() == name) return true;
                return false;
            });
    }

    /// In everything below the element that refers to one of the objects.
    void Apply(const XmlElement& element) const {
        // "Ident" is an object's own name as well as a reference, so this step also renames the
        // objects and views themselves.
        for (const char* const reference : {"Ident", "AttachId"})
            if (const QString ident = element.attribute(reference); !ident.isEmpty())
                element.setAttribute(reference, Translate(ident));
        const QString value = element.attribute("Value");
        if (element.rawName() == "ViewGuid" || element.rawName() == "Quotation.Coordonnee.NetGUID")
            element.setAttribute("Value", Translate(value));
        if (element.rawName() == "Link")
            if (const QString view = LitGetLinkedView(value); !view.isNull())
                element.setAttribute("Value", "view://" + Translate(view));
        if (value.contains(LitTextReference::START)) {
            const auto findNone = [](const QString&) { return nullptr; };
            const auto translate = [this](const QString& target) { return Translate(target); };
            element.setAttribute("Value", LitMoveTextReferences(value, findNone, translate));
        }
        if (element.rawName() == "Ghostly" || element.rawName() == "Living" ||
            element.rawName() == "Invisible" || element.rawName() == "HiddenParts") {
            // The text is a list of names such as "A#B#C", and each is translated by itself.
            // Nothing below the element has to be visited after that.
            QStringList idents = element.text().split(u'#');
            for (QString& ident : idents)
                ident = Translate(ident);
            element.setText(idents.join(u'#'));
            return;
        }
        for (const XmlElement& child : element)
            if (child.isElement()) Apply(child);
    }

private:
    template <class IsTaken>
    void Give(const XmlElement& element, const IsTaken& isTaken) {
        const QString name = element.attribute("Ident");
        // Free names are entered too, mapped to themselves, so that Translate finds them behind a
        // path of groups and cuts the path off. Of equal names in the file the first decides, and
        // objects and views share this one table.
        if (!name.isEmpty() && !m_names.contains(name))
            m_names[name] = isTaken(name) ? NewIdString() : name;
    }

    /// Objects that stood in groups come below the root.
    QString Translate(const QString& ident) const {
        // Tries the whole path, then drops one leading group after the other: "G1.G2.A" is looked
        // up as such, then as "G2.A", then as "A". The first hit returns the new name without the
        // groups before it. A path of which no end is known comes back unchanged, as it refers to
        // something outside the file.
        for (qsizetype start = 0;; ++start) {
            if (const auto found = m_names.find(ident.sliced(start)); found != m_names.end())
                return found->second;
            start = ident.indexOf(u'.', start);
            if (start < 0) return ident;
        }
    }

    const CLitVornic& m_core;
    std::map<QString, QString> m_names;
};

LitCreatedObjects CreateAll(CLitVornic& core, const XmlElement& parent, CLitLoadContext& context) {
    LitCreatedObjects objects;
    for (const XmlElement& element : parent)
        if (element.isElement())
            core.GetObjGlobalServer()->CreateObject(element, objects, false, context);
    return objects;
}

/// Coordinate systems, lights and annotations of CAD data are placed by the group that they lie in,
/// and have another location below the root: by this matrix.
std::optional<CLitFrame> FindPlaceBelowRoot(const CLitActor& actor) {
    // There is no matrix for an actor without a group or directly below the root, whose location
    // is right as it stands. Otherwise the group's frame is taken relative to the root's, both at
    // rest: with the group moved by 10 along an axis and the root by 4, the matrix moves by 6.
    const CLitKAssyGroup* const group = actor.GetFrameParent();
    if (!group || !group->GetParent()) return std::nullopt;
    const CLitFrame root =
        actor.GetVornic()->GetSceneManager()->GetAssyRoot()->GetWorldFrameAtRest();
    CLitFrame place = group->GetWorldFrameAtRest();
    place.ApplyMatrix(root.GetInverseMatrix());
    return place;
}

std::int32_t GetPlaceId() { return CLitPropIDServer::Instance().GetID(u"Actor.Location"); }

// Changes the actor itself for the time of the save and takes that back afterwards, so nothing may
// leave the function between the two loops over the values.
void WriteBelowRoot(CLitActor& actor, const XmlElement& tree, CLitSaveContext& context) {
    const std::optional<CLitFrame> place = FindPlaceBelowRoot(actor);
    if (!place) return actor.SaveXML(tree, &context);
    const std::int32_t id = GetPlaceId();
    // An actor that has no location of its own still needs one here, to take up the place of its
    // group. The property stays after the save.
    if (!actor.HasNeutralProperty(id)) actor.AddNeutralProperty(id);
    std::vector<CLitProperty*> values{actor.GetNeutralProperty(id)};
    // The keys hold locations within the group as well. Without them the animation would carry the
    // actor to places that are wrong below the root.
    if (const CLitTrack* const track = actor.GetTrack(id); track && track->GetKeyMap())
        for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
            values.push_back(key->GetValue());
    for (CLitProperty* const value : values)
        MovePlace(*value, place->GetMatrix());
    actor.SaveXML(tree, &context);
    for (CLitProperty* const value : values)
        MovePlace(*value, place->GetInverseMatrix());
}

/// With the locations that the actors have below the root.
void WriteViews(const CLitVornic& core, const XmlElement& root, CLitSaveContext& context,
                const std::vector<CLitActor*>& actors, const std::vector<CLitView*>& views) {
    // What has to be put back after the save. The reference keeps the former value alive while the
    // map holds the moved one.
    struct Replaced {
        CLitPropertyMap& m_map;
        CLitActor* m_actor;
        LitRef<CLitProperty> m_value;
    };
    std::vector<Replaced> replaced;
    for (CLitActor* const actor : actors) {
        const std::optional<CLitFrame> place = FindPlaceBelowRoot(*actor);
        if (!place) continue;
        for (CLitView* const view : views) {
            CLitPropertyMap& map = view->GetPropertyMap(true);
            const CLitPropertySet* const values = map.FindObjectSet(actor);
            const LitRef<CLitProperty> value =
                values ? values->FindProperty(GetPlaceId()) : nullptr;
            // A view that records no location for the actor has nothing to convert.
            if (!value) continue;
            // A clone is moved, not the value itself, so that the view gets back exactly what it
            // had.
            const LitRef<CLitProperty> moved = LitClone(*value);
            MovePlace(*moved, place->GetMatrix());
            map.SetProperty(actor, moved);
            replaced.push_back({map, actor, value});
        }
    }
    core.GetViewportManager()->SaveViews(root, &context, &views);
    for (const Replaced& former : replaced)
        former.m_map.SetProperty(former.m_actor, former.m_value);
}

/// It changes the picture of everything else.
bool IsEffect(const CLitActor& actor) { return actor.IsLight() || actor.IsCuttingPlane(); }

/// A second one of those that the document has is seen in the view that it comes with alone.
void SetKnownEffectsApart(const CLitAObjGlobalServer& server, const XmlElement& tree,
                          bool hasView) {
    // The document is searched by the names that the file uses, so this has to run before NewNames
    // replaces them. The next sibling is fetched ahead because the element may be removed.
    for (XmlElement element = tree.firstChild(), next; element; element = next) {
        next = element.nextSibling();
        const auto* const known =
            dynamic_cast<const CLitActor*>(server.FindObject(element.attribute("Ident")));
        // An object of the same name but of another class is no second copy. It stays in the tree
        // and gets a new name later, like other objects whose names are taken.
        if (!known || !IsEffect(*known) || known->GetClassName() != element.name()) continue;
        // With a view the copy is kept for that view to show. Without one it could only repeat
        // what the document's own effect does already.
        if (hasView)
            element.setAttribute("NeutralVisibility", "0");
        else
            element.remove();
    }
}

/// What comes with its view is seen there, and doesn't join the one that is shown now. Notes alone
/// do.
void SetFirstVisibility(CLitActor& actor, bool hasView, CLitCmdChangeActorView& inAnimation) {
    // Without a view in the file, notes are shown at once, while lights and cutting planes keep
    // their visibility at rest. With one, that visibility is kept only if the document has no
    // current view; otherwise the actor ends up invisible.
    const CLitVornic& core = *actor.GetVornic();
    if (!hasView && !IsEffect(actor)) return actor.SetVisibilityState(LIT_LIVING, true);
    actor.PropagateVisibility(actor.GetVisibilityAtRest());
    if (!hasView || !core.GetCurrentView()) return;
    // This has to be asked while the visibility at rest is in force, since the last line hides the
    // actor. What would have been visible is recorded for the view of the animation.
    if (core.GetViewOfAnimation() && actor.IsVisible())
        inAnimation.AddActorToView(actor, *core.GetViewOfAnimation());
    actor.PropagateVisibility(LIT_INVISIBLE);
}

/// Of these a document has one, and keeps its own.
bool IsUnique(const CLitActor& actor) {
    // LitReadPublications creates these from the file like the rest, but puts them into no
    // command, and ShowAtPresentTime passes them over.
    return actor.IsGround() || actor.IsCompass() || actor.GetName() == u"CameraActorId";
}

/// Everything is read as it is at rest.
void ShowAtPresentTime(const CLitVornic& core, const LitCreatedObjects& objects) {
    CLitKKeyframer* const keyframer = core.GetKeyframer();
    // Without a keyframer there is no time to apply, and while the animation has a view of its own
    // the objects are left as they were read.
    if (!keyframer || core.GetViewOfAnimation()) return;
    CLitModifiableSet animated;
    for (const LitRef<CLitObject>& object : objects)
        if (auto* const modifiable = dynamic_cast<CLitModifiable*>(object.get())) {
            const auto* const actor = dynamic_cast<const CLitActor*>(modifiable);
            if (!actor || !IsUnique(*actor)) animated.emplace(modifiable);
        }
    const LitUntrackedChange untracked(keyframer, false);
    keyframer->ApplyTimeChangeToSet(animated, -1, keyframer->GetTime());
}

} // namespace

bool LitWritePublications(CLitVornic& core, const QString& path,
                          const std::vector<CLitActor*>& actors,
                          const std::vector<CLitView*>& views) {
    const platform::XmlDocument document;
    const XmlElement root = LitMakeDocumentRoot(document, ROOT);
    const XmlElement section = XmlAppendElement(root, "Server");
    XmlSetAttribute(section, "Type", OBJECTS);
    const XmlElement tree = XmlAppendElement(section, "CLitAssyRoot");
    XmlSetAttribute(tree, "Ident", "-1");
    XmlSetAttribute(tree, "NodeType", "0");
    CLitSaveContext context;
    context.m_path = path;
    context.m_bBelowRoot = true;
    for (CLitActor* const actor : actors)
        WriteBelowRoot(*actor, tree, context);
    if (!views.empty()) WriteViews(core, root, context, actors, views);
    // Comes last, when the root already holds the objects and views whose definitions are to be
    // written.
    CLitCmdAddDefinitions::WriteUsed(core, root, XmlAppendElement(root, DEFINITIONS));
    if (document.save(path)) return true;
    LitReportFileError(&core, LIT_FILE_NOT_SAVED, {path});
    return false;
}

bool LitReadPublications(CLitVornic& core, const QString& path) {
    platform::XmlDocument document;
    // A file that can't be read or has another root element is turned down before anything in the
    // document has changed. From here on the answer is true, even if the file holds no objects.
    if (!document.load(path) || document.documentElement().rawName() != ROOT) return false;
    const XmlElement root = document.documentElement();
    const LitDocumentVersionScope version(root, &core);

    NewNames names(core);
    XmlElement tree, list;
    // A section of any other type is taken for the list of views. If there is none, `list` stays
    // null, and the calls below take that as a file without views.
    for (const XmlElement& section : XmlSelectNodes(root, "Server"))
        if (XmlGetAttribute(section, "Type") == QLatin1StringView(OBJECTS))
            tree = section.child("CLitAssyRoot");
        else
            list = section;
    SetKnownEffectsApart(*core.GetObjGlobalServer(), tree, bool(list));
    // Objects and views all get their names before the first reference is translated, because a
    // reference may stand ahead of its target.
    names.GiveToObjects(tree);
    names.GiveToViews(list);
    names.Apply(root);

    CLitLoadContext context;
    context.m_path = path;
    const auto definitions =
        LitMake<CLitCmdAddDefinitions>(core, root.child(DEFINITIONS), context.m_otherDefinitions);
    // This works on the XML, so it has to come before CreateAll reads the values from there.
    if (!context.m_otherDefinitions.empty()) LitTranslateUserValues(root, core, context);
    const bool hasNewDefinitions = !definitions->IsEmpty();
    if (hasNewDefinitions) core.GetCommandManager()->PushCommand(definitions);
    const auto actors = LitMake<CLitCmdChangeActors>(&core);
    // Chained only if the definitions were really pushed. Otherwise the actors begin the step, and
    // chaining would tie them to whatever the user did before.
    actors->SetChained(hasNewDefinitions);
    const auto inAnimation = LitMake<CLitCmdChangeActorView>(core.GetViewportManager());
    LitCreatedObjects annotations;
    {
        const LitUntrackedChange untracked(core.GetKeyframer(), false);
        annotations = CreateAll(core, tree, context);
        // Only actors without a parent are added by the command; those below others come along
        // with them.
        for (const LitRef<CLitObject>& object : annotations)
            if (auto* const actor = dynamic_cast<CLitActor*>(object.get());
                actor && !actor->GetParent() && !IsUnique(*actor)) {
                SetFirstVisibility(*actor, bool(list), *inAnimation);
                actors->AddActor(actor);
            }
    }
    if (!actors->IsEmpty()) core.GetCommandManager()->PushCommand(actors);
    // No test is needed here: SetFirstVisibility enters an actor right before it is added to
    // `actors`, so this command is never filled while that one is empty.
    inAnimation->SetChained(true);
    if (!inAnimation->IsEmpty()) core.GetCommandManager()->PushCommand(inAnimation);

    const auto views = LitMake<CLitCmdChangeListViews>(core.GetViewportManager());
    // They are about this document, as those of a file of views.
    context.m_path.clear();
    const LitCreatedObjects created = CreateAll(core, list, context);
    {
        const LitUntrackedChange untracked(core.GetKeyframer(), false);
        // References are resolved once, when annotations and views both exist, so that either may
        // refer to the other.
        core.GetObjGlobalServer()->ResolveObjects(context);
    }
    ShowAtPresentTime(core, annotations);
    for (const LitRef<CLitObject>& object : created)
        views->AddView(dynamic_cast<CLitView*>(object.get()));
    // A file with nothing but views begins a step of its own here. With actors or new definitions
    // before them, the views join that step, and one undo takes back everything.
    views->SetChained(!actors->IsEmpty() || hasNewDefinitions);
    if (!created.empty()) core.GetCommandManager()->PushCommand(views);
    core.RedrawAll();
    return true;
}
