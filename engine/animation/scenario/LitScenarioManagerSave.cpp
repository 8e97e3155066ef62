/*
 * Builds the XML of a scenario from the present animation and writes it to disk, and tells which
 * tracks still are as a file or a linked product brought them. Saving first turns passing children
 * into the document's own tracks, then writes child references, object tracks and markers, and
 * then adds the stored elements of objects that haven't come. File names and the flags for changes
 * follow only when the file has been written. Moved tracks, former arrangements and moved markers
 * are put into the live document for the time of writing, so each such exchange has to be undone
 * before other code compares or shows the animation.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/scenario/LitOwnLook.h"
#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/animation/scenario/LitScenarioReader.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/factories/LitPropertyCatalogue.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitLinkedDocuments.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/storage/readers/LitDocumentVersion.h"
#include "engine/views/LitSamePlace.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/services/LitXmlLog.h"

#include <algorithm>
#include <functional>

namespace {

constexpr char OBJECT_SECTION[] = "CLitServerModifiable";

platform::XmlElement FindObjectSection(const platform::XmlDocument& document) {
    // The first section of this type counts. Without one the result is a null element.
    for (const platform::XmlElement& section : document.documentElement().children("Server"))
        if (section.attribute("Type") == QLatin1String(OBJECT_SECTION)) return section;
    return {};
}

/// For a root at `path`; without one, as the present root has it. Absolute names stay, and those
/// that a data path completes.
QString GetChildReference(const CLitScenario& child, const QString& path) {
    if (path.isEmpty() || child.m_bFoundInDataPath ||
        !CLitURI(child.m_strRelativeFilename).IsRelative())
        return child.m_strRelativeFilename;
    // The absolute name is the starting point, because the stored relative one refers to the
    // root's former place and the new path may lie in another folder.
    return CLitURI(child.m_strAbsoluteFilename).MakeRelative(CLitURI(path));
}

void WriteChildReference(const platform::XmlElement& list, const CLitScenario& child,
                         const QString& target, const QString& path, std::int32_t priority) {
    const platform::XmlElement element = list.appendElement("Child");
    XmlSetAttribute(element, "Priority", priority);
    element.setAttribute("Ident", child.GetName());
    element.setAttribute("IsInstanceOf", GetChildReference(child, path));
    XmlSetAttribute(element, "TimeStart", child.m_nStartTime);
    // The end is written only for a stretched child. Otherwise the attribute is missing, and the
    // child is as long as its own content.
    if (child.IsStretched()) XmlSetAttribute(element, "TimeEnd", child.m_nEndTime);
    if (!target.isEmpty()) element.setAttribute("NetGuid", target);
    element.setAttribute("Operator", child.m_eApplyMode == LIT_APPLY_MERGE ? "merge" : "replace");
    element.setAttribute("ForceResolution", child.m_bForceResolution ? "1" : "0");
}

platform::XmlElement WriteOwnTracks(const platform::XmlElement& section, CLitKAssyGroup& group,
                                    const CLitKObjGlobalServer& server, CLitSaveContext& context) {
    // The name chooses the factory that reads the tracks.
    QString name = group.GetClassName();
    // The plain class, and a class for which the server has no factory, are written under the
    // common name, so that the element doesn't name something that nobody can read.
    if (name == u"CLitKAssyGroup" || !server.FindFactory(name))
        name = QStringLiteral("CLitAssyGroup");
    const platform::XmlElement element = section.appendElement(name);
    element.setAttribute("Name", group.GetDisplayName());
    element.setAttribute("NetGuid", group.GetIdent());
    group.SaveTracks(element, &context, true);
    return element;
}

/// By the names of what they animate.
std::map<QString, platform::XmlElement> ListTracks(const platform::XmlElement& object) {
    std::map<QString, platform::XmlElement> tracks;
    // The name is that of the first element in the track's first key. A track without keys has no
    // name and is left out, and of two tracks with the same name the first one stays.
    for (const platform::XmlElement& track : object.child("Tracks").children("Track"))
        if (const platform::XmlElement key = track.child("Key"))
            tracks.emplace(key.firstChild().name(), track);
    return tracks;
}

bool HaveSameKeys(const CLitKeyMap& a, const CLitKeyMap& b) {
    // Different numbers of keys make the result false, and two empty maps are equal. Only times
    // and values are compared, nothing else that a track may have.
    return std::ranges::equal(a.GetKeys(), b.GetKeys(), [](const auto& one, const auto& other) {
        return one.first == other.first &&
               one.second->GetValue()->IsEqual(other.second->GetValue());
    });
}

bool HaveSamePlaces(const CLitKAssyGroup& object, const CLitKeyMap& a, const CLitKeyMap& b) {
    return std::ranges::equal(a.GetKeys(), b.GetKeys(), [&](const auto& one, const auto& other) {
        // A clone, as the next call overwrites the common part of the value and the keys of the
        // caller have to stay as they are.
        const LitRef<CLitProperty> place = LitClone(*one.second->GetValue());
        // Marks don't count, such as those of what was hidden at that time.
        place->CopyBase(*other.second->GetValue());
        return one.first == other.first && LitIsSamePlace(object, *place, other.second->GetValue());
    });
}

/// Those of the keys that the object has.
QStringList ListPresent(const CLitKAssyGroup& object,
                        const std::map<std::int32_t, LitRef<CLitKeyMap>>& keys) {
    QStringList names;
    for (const auto& [id, expected] : keys)
        if (const CLitTrack* const track = object.GetTrack(id);
            track && track->GetKeyMap() && HaveSamePlaces(object, *expected, *track->GetKeyMap()))
            names << CLitPropIDServer::Instance().GetString(id);
    return names;
}

/// On the way down from the group to the path, names of which may hold points, the first one that
/// stands for another document.
CLitAssyGroup* FindProductAbove(const CLitAssyGroup& top, QStringView path) {
    // For "A.B.C" this tries "A" and then "A.B", but not the whole path, since the product has to
    // be above the object. If the child is called "A.B", the first try finds nothing and the
    // second goes on below it with "C". A prefix that leads to no product doesn't end the search,
    // as a longer one may.
    for (qsizetype end = path.indexOf(u'.'); end >= 0; end = path.indexOf(u'.', end + 1)) {
        CLitAssyNode* const child = top.FindChild(path.first(end));
        CLitAssyGroup* const group = child ? child->AsGroup() : nullptr;
        if (!group) continue;
        if (!group->GetInstanceOfPath().isEmpty()) return group;
        if (CLitAssyGroup* const below = FindProductAbove(*group, path.sliced(end + 1)))
            return below;
    }
    return nullptr;
}

void SetMarkers(CLitKeyframer& keyframer, const CLitMarkerMap& markers) {
    // The keyframer's markers are gone before the new ones are read, so the argument mustn't be
    // the keyframer's own map.
    keyframer.ClearMarkers();
    for (const auto& [time, marker] : markers)
        keyframer.AddMarker(marker);
}

/// While it lives, the markers lie where the steps do now.
class MovedMarkers {
public:
    MovedMarkers(CLitKeyframer* keyframer, const LitMovedSteps& steps)
        : m_pKeyframer(steps.IsNone() ? nullptr : keyframer) {
        if (!m_pKeyframer) return;
        // This has to be a copy, taken before SetMarkers empties the keyframer. The destructor
        // puts it back.
        m_former = m_pKeyframer->GetMarkers();
        SetMarkers(*m_pKeyframer, steps.MoveMarkers(m_former));
    }
    ~MovedMarkers() {
        if (m_pKeyframer) SetMarkers(*m_pKeyframer, m_former);
    }
    // A copy would put the former markers back as soon as it dies, while the first one is still
    // needed.
    MovedMarkers(const MovedMarkers&) = delete;

private:
    CLitKeyframer* const m_pKeyframer;
    CLitMarkerMap m_former;
};

} // namespace

bool CLitScenarioManager::IsOfProduct(const CLitTrack& track) const {
    // An owner that isn't a group of this class, or one for which no product has keys, makes the
    // result false.
    const auto* const object = dynamic_cast<const CLitKAssyGroup*>(track.GetOwner());
    const LitRef<CLitKeyMap> keys =
        object ? FindKeysOfProduct(*object, track.GetPropertyId()) : nullptr;
    return keys && track.GetKeyMap() && HaveSameKeys(*keys, *track.GetKeyMap());
}

// The file holds them all the same, for when the product comes without its animation.
QStringList CLitScenarioManager::ListTracksOfProduct(const CLitKAssyGroup& group) const {
    QStringList names;
    for (const auto& [id, track] : group.GetTracks())
        if (IsOfProduct(*track)) names << CLitPropIDServer::Instance().GetString(id);
    return names;
}

CLitScenarioManager::TracksOfProduct
CLitScenarioManager::ListTracksOfCopy(const CLitKAssyGroup& group) const {
    TracksOfProduct tracks;
    const auto product = m_products.find(&group);
    // The map compares bare addresses, and another group may have got the address of one that is
    // gone. Only the handle tells that the entry is about this group.
    if (product == m_products.end() || product->second.m_group->GetTarget() != &group) return {};
    LitRetiming retiming;
    // The product's keys are kept in its own frames. With a scale of 2, its key at 10 is expected
    // at 20 in the present track.
    retiming.m_dScale = product->second.m_dFrameScale;
    for (const auto& [path, properties] : product->second.m_keys) {
        // The rest of an identifier begins with the separator, which is dropped here. An object
        // that isn't found only leaves its properties out of the list.
        const CLitAssyNode* const object = group.FindByPath(QStringView(path).mid(1));
        for (const auto& [id, keys] : properties) {
            const CLitTrack* const track = object ? object->GetTrack(id) : nullptr;
            if (track && track->GetKeyMap() &&
                HaveSameKeys(*LitRetime(*keys, retiming), *track->GetKeyMap()))
                tracks[path] << CLitPropIDServer::Instance().GetString(id);
        }
    }
    return tracks;
}

LitMovedSteps CLitScenarioManager::ListMovedSteps(const std::set<const CLitScenario*>* among) {
    LitMovedSteps steps;
    if (!m_bRearranged) return steps;
    for (const LitRef<CLitScenario>& child : m_root->GetChildren()) {
        // Each child needs an entry in m_loaded, as at() throws without one. Whoever changes the
        // root's children has to call ObserveScenarios before this runs again.
        const auto [start, end, mode, force] = m_loaded.at(child.get());
        // Only start and end count here. Another apply mode or way to find parts changes no times,
        // so such a child is an unmoved step.
        if ((start == child->m_nStartTime && end == child->m_nEndTime) ||
            (among && !among->contains(child.get()))) {
            steps.AddUnmoved(start);
            continue;
        }
        // The last key in the unarranged content gives the length of a child that has no end of
        // its own, before or now.
        const LitScenarioTracks content = ReadUnarranged(*child);
        std::int32_t length = 0;
        for (const auto& [object, tracks] : content)
            for (const auto& [id, track] : tracks)
                length = std::max(length, track->GetLastKeyTime());
        // Loaded from 100 to 300 and now lying from 150 to 550, a child has a former length of 200
        // and a present one of 400, so its scale is 2 and what was at 100 goes to 150. Had it been
        // loaded without an end, with its last key at 200, the result would be the same. A former
        // length of 0 gets the scale 1, as there is nothing to divide by.
        const std::int32_t former = end == CLitScenario::NO_END ? length : end - start,
                           present = child->IsStretched() ? child->m_nEndTime - child->m_nStartTime
                                                          : length;
        const double scale = former > 0 ? double(present) / former : 1;
        steps.Add({start, start + former, {child->m_nStartTime, scale}}, content);
    }
    if (steps.IsNone()) return steps;
    static const std::int32_t s_nPlace = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    for (const LitRef<CLitModifiable>& object : m_pVornic->GetKeyframer()->GetAnimatedObjects()) {
        const auto* const part = dynamic_cast<const CLitKAssyGroup*>(object.get());
        CLitTrack* const track = object->GetTrack(s_nPlace);
        // Who moves a part by hand sets one key, unless markers divide the animation.
        if (part && !part->IsSpecialActor() && track && !track->GetOrigin() &&
            track->GetKeyCount() > 1)
            steps.NoteOwnMovement(*track);
    }
    return steps;
}

void CLitScenarioManager::AddOwnTracks(const LitMovedSteps& steps,
                                       LitScenarioTracks& tracks) const {
    if (steps.IsNone()) return;
    for (const LitRef<CLitModifiable>& object : m_pVornic->GetKeyframer()->GetAnimatedObjects())
        for (const auto& [id, own] : object->GetTracks()) {
            // Tracks with an origin follow their scenario anyway, and those of a product stay as
            // it has them. A track with a single value looks the same at any time, so moving its
            // keys would change nothing.
            if (own->GetOrigin() || own->IsEmpty() || own->GetOnlyValue() || IsOfProduct(*own))
                continue;
            const LitRef<CLitKeyMap> keys = steps.MoveKeys(*own);
            if (!keys) continue;
            // The live track keeps its keys. The clone with the moved ones goes into the list and
            // replaces an entry that is there for the same object and property.
            const LitRef<CLitTrack> track = LitClone(*own);
            track->SetKeyMap(keys);
            tracks[object][id] = track;
        }
}

platform::XmlDocument CLitScenarioManager::WriteScenario(const QString& path,
                                                         const Groups& groups) {
    const platform::XmlDocument document;
    const platform::XmlElement root = LitMakeDocumentRoot(document, LitScenarioReader::ROOT);
    if (!m_root->GetChildren().empty()) {
        const platform::XmlElement list = root.appendElement("ScenarioChilds");
        std::int32_t priority = 0;
        // The priority counts only the children that are written. When the second of three has
        // lost its target, the others get 0 and 1, without a gap.
        for (const LitRef<CLitScenario>& child : m_root->GetChildren())
            if (!HasLostTarget(*child))
                WriteChildReference(list, *child, GetTargetName(*child), path, priority++);
    }

    const CLitKObjGlobalServer& server = *m_pVornic->GetObjGlobalServer();
    CLitSaveContext context(0, path, false, true, false, false);
    context.m_bNeutralValues = false;
    const platform::XmlElement section = root.appendElement("Server");
    section.setAttribute("Type", OBJECT_SECTION);
    const KeysOfObjects takenAlong = groups.empty() ? KeysOfObjects() : ListKeysTakenAlong(nullptr);
    std::set<QString> leftBehind;
    // An annotation is listed when at least one of its places has no track here or has the one
    // that the product brought. Where the user has given other keys to all of them, it isn't.
    for (const auto& [annotation, places] : takenAlong)
        for (const auto& [id, keys] : places)
            if (const CLitTrack* const own = annotation->GetTrack(id); !own || IsOfProduct(*own))
                leftBehind.insert(annotation->GetIdent());
    CLitAssyGroup* const parts = m_pVornic->GetSceneManager()->GetAssyRoot();
    // Without groups nothing was compared, so the list from the last file is handed on as it is.
    // Otherwise it is made anew, together with what AddMissing takes from the former one.
    if (groups.empty()) {
        LitTakenAlong::SetLeftBehind(section, m_leftBehind);
    } else if (parts && !LitListLinkedDocuments(*parts).empty()) {
        LitTakenAlong::AddMissing(leftBehind, m_leftBehind, *parts);
        LitTakenAlong::SetLeftBehind(section, leftBehind);
    }
    const LitMovedSteps steps = groups.empty() ? LitMovedSteps() : ListMovedSteps();
    LitScenarioTracks moved;
    AddOwnTracks(steps, moved);
    const auto exchangeTracks = [&moved](CLitModifiable& object) {
        // A swap: the first call puts the moved tracks into the object and keeps the present ones
        // in the list, the second one reverses that. Calls therefore have to come in pairs. The
        // present track is never null, as AddOwnTracks lists only tracks that the object has.
        if (const auto tracks = moved.find(LitRef(&object)); tracks != moved.end())
            for (auto& [id, track] : tracks->second) {
                const LitRef<CLitTrack> present = object.GetTrack(id);
                object.SetTrack(track);
                track = present;
            }
    };
    for (CLitKAssyGroup* const group : groups)
        if (!group->IsServerObject() && group->HasOwnTracks()) {
            // The moved tracks are there for the writing alone. The comparisons with the product's
            // keys further down need the present ones back.
            exchangeTracks(*group);
            const platform::XmlElement element = WriteOwnTracks(section, *group, server, context);
            exchangeTracks(*group);
            if (const QStringList names = ListTracksOfProduct(*group); !names.isEmpty())
                element.setAttribute(LitScenarioReader::OF_PRODUCT, names.join(u' '));
            const auto keys = takenAlong.find(group);
            if (keys == takenAlong.end()) continue;
            if (const QStringList names = ListPresent(*group, keys->second); !names.isEmpty())
                element.setAttribute(LitTakenAlong::PLACES, names.join(u' '));
        }
    context.m_bModifiables = true;
    // Now all listed objects are exchanged at once, since SaveModifiables chooses by itself what
    // it writes.
    for (const auto& [object, tracks] : moved)
        exchangeTracks(*object);
    server.SaveModifiables(section, &context);
    for (const auto& [object, tracks] : moved)
        exchangeTracks(*object);
    if (CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer()) {
        // Lives until the XML is written, and then puts the present markers back.
        const MovedMarkers markers(keyframer, steps);
        keyframer->WriteXml(root);
    }
    return document;
}

platform::XmlDocument CLitScenarioManager::WriteLoaded() {
    std::vector<std::pair<CLitScenario*, Arrangement>> present;
    for (const LitRef<CLitScenario>& child : m_root->GetChildren()) {
        present.emplace_back(child.get(), GetArrangement(*child));
        // The present arrangement has to be noted first. Arrange tells nobody, so this short
        // change doesn't count as one by the user.
        Arrange(*child, m_loaded.at(child.get()));
    }
    // The empty path keeps the references as the root has them. Without groups no steps are looked
    // for either, so no track of an object is exchanged while the arrangement is a borrowed one.
    platform::XmlDocument document = WriteScenario({}, {});
    for (const auto& [child, arrangement] : present)
        Arrange(*child, arrangement);
    return document;
}

void CLitScenarioManager::LeaveToScenarios(const SourcedTracks& tracks) {
    if (tracks.empty() || !m_pVornic->GetIOManager()) return;
    const auto root = LitMake<CLitScenario>();
    LitScenarioTracks found;
    // The document has the tracks of files that aren't there just now.
    CLitIOManager& io = *m_pVornic->GetIOManager();
    const bool wasIncomplete = io.IsIncomplete();
    // The children are read into a root of their own, so the document's scenarios and tracks stay
    // untouched. Files that are missing here may mark the document as incomplete, which is why
    // that state is put back.
    ReadChildren(WriteLoaded(), *root, found);
    io.SetIncomplete(wasIncomplete);
    for (const auto& [track, scenario] : tracks) {
        const auto ofObject = found.find(LitRef<CLitModifiable>(track->GetOwner()));
        if (ofObject == found.end()) continue;
        const auto same = ofObject->second.find(track->GetPropertyId());
        // Only equal keys give the track to the scenario. One that differs, or that the files
        // don't have, keeps the origin it has.
        if (same != ofObject->second.end() && track->GetKeyMap() && same->second->GetKeyMap() &&
            HaveSameKeys(*track->GetKeyMap(), *same->second->GetKeyMap()))
            track->SetOrigin(scenario);
    }
}

QString CLitScenarioManager::Unloaded::GetIdentifier() const {
    auto* const node = dynamic_cast<CLitAssyNode*>(m_known.get());
    // An object that isn't a node has no place in the tree to lose, so it always has an
    // identifier.
    return node && !node->GetAssyRoot() ? QString() : m_known->GetIdent() + m_path;
}

void CLitScenarioManager::KeepUnloaded(const LitScenarioReader& reader) {
    m_unloaded.clear();
    // The elements in m_unloaded belong to this document, so both are emptied together.
    m_elementsOfUnloaded = {};
    const platform::XmlElement section = FindObjectSection(reader.GetDocument());
    m_leftBehind = LitTakenAlong::GetLeftBehind(section);
    for (const platform::XmlElement& element : section) {
        const QString identifier = element.attribute("NetGuid");
        CLitModifiable* known = FindUnloaded(identifier);
        // An object that is missing below a product is kept only if the reader has looked for it
        // in vain.
        if (!known && reader.HasMissed(identifier)) known = FindLackingProduct(identifier);
        // The identifier is split at the known object: with "A.B.C" and a known "A", the rest is
        // ".B.C". For the object itself the rest is empty. The element is copied, as it has to
        // outlive the reader.
        if (known)
            m_unloaded.push_back({known, identifier.mid(known->GetIdent().size()),
                                  m_elementsOfUnloaded.root().appendCopy(element)});
    }
}

void CLitScenarioManager::ReturnOwnLookOf(const std::vector<Unloaded>& objects) {
    // No returned key may lie behind this frame. With an end of 100, a key at 250 goes to 100 and
    // one at 40 stays.
    const std::int32_t end = m_pVornic->GetKeyframer()->GetEnd();
    std::map<QString, platform::XmlElement> present;
    for (const Unloaded& object : m_unloaded) {
        // Runs over what the new file says, whose tracks lose the mark. Those returned from the
        // former file keep it, as they are copied with their attributes.
        for (const auto& [name, track] : ListTracks(object.m_element))
            track.removeAttribute(LIT_OWN_LOOK);
        present.emplace(object.GetIdentifier(), object.m_element);
    }
    for (const Unloaded& object : objects) {
        const QStringList ofProduct =
            object.m_element.attribute(LitScenarioReader::OF_PRODUCT).split(u' ');
        for (const auto& [name, track] : ListTracks(object.m_element)) {
            if (track.attribute(LIT_OWN_LOOK) != u"1" || ofProduct.contains(name)) continue;
            // Creates a null element if the new file says nothing of the object. As this is a
            // reference, the element made below is found again for the object's next track.
            platform::XmlElement& element = present[object.GetIdentifier()];
            if (!element) {
                // It gets no identifier here, because AddUnloaded sets the one that is valid when
                // the file is written.
                element = m_elementsOfUnloaded.root().appendElement(object.m_element.name());
                element.setAttribute("Name", object.m_element.attribute("Name"));
                m_unloaded.push_back({object.m_known, object.m_path, element});
            }
            // What the new file says of a property goes before what the former one said.
            if (ListTracks(element).contains(name)) continue;
            const platform::XmlElement tracks = element.child("Tracks");
            const platform::XmlElement look =
                (tracks ? tracks : element.appendElement("Tracks")).appendCopy(track);
            // Later keys would make the animation longer.
            for (const platform::XmlElement& key : look.children("Key"))
                XmlSetAttribute(key, "Time", std::min(XmlGetIntAttribute(key, "Time"), end));
        }
    }
}

void CLitScenarioManager::AddUnloaded(const platform::XmlDocument& document,
                                      const std::function<bool(const QString&)>& wants) const {
    if (m_unloaded.empty()) return;
    const platform::XmlElement section = FindObjectSection(document);
    std::set<QString> written;
    for (const platform::XmlElement& element : section)
        written.insert(element.attribute("NetGuid"));
    // An object that has been written already isn't added again, nor one that has left the tree.
    // The identifier is set anew, since the group may have got another place since the element was
    // read.
    for (const Unloaded& object : m_unloaded)
        if (const QString identifier = object.GetIdentifier();
            !identifier.isEmpty() && !written.contains(identifier) && wants(identifier)) {
            const platform::XmlElement element = section.appendCopy(object.m_element);
            element.setAttribute("NetGuid", identifier);
            LitNameFilesAlong(element);
        }
}

void CLitScenarioManager::CollectFilesOfUnloaded(std::set<QString>& files) const {
    // Takes all stored elements, without asking whether AddUnloaded would still write them.
    LitCollectFilesAlong(m_elementsOfUnloaded.root(), files);
}

CLitModifiable* CLitScenarioManager::FindUnloaded(const QString& identifier) const {
    // An object that is there with its content needs nothing from the stored elements, so the
    // result is null. One that isn't found may still be awaited by a group in the tree.
    if (CLitModifiable* const object = m_pVornic->GetObjGlobalServer()->FindModifiable(identifier))
        return object->IsUpdateEnabled() ? nullptr : object;
    const CLitKAssyRoot* const root = m_pVornic->GetSceneManager()->GetAssyRoot();
    return root ? root->FindOrAwait(identifier) : nullptr;
}

CLitModifiable* CLitScenarioManager::FindLackingProduct(const QString& identifier) const {
    const CLitKAssyRoot* const root = m_pVornic->GetSceneManager()->GetAssyRoot();
    const bool isThere = m_pVornic->GetObjGlobalServer()->FindModifiable(identifier);
    return root && !isThere ? FindProductAbove(*root, identifier) : nullptr;
}

void CLitScenarioManager::TakeInPassingChildren(const Groups& groups, const QString& savedFile) {
    std::set<const CLitScenario*> passing;
    // The real path of the saved file is found once and compared with that of each child, so that
    // different spellings of one file match. A child without a file name never counts as replaced.
    const auto isPassing = [replaced = LitGetRealPath(savedFile)](const QString& file) {
        return LitIsPassingFile(file) || (!file.isEmpty() && LitGetRealPath(file) == replaced);
    };
    // A scenario further down is passing if its parent is already in the set, so m_observed has to
    // list parents before their children. The root has no parent and is left out.
    for (const LitRef<CLitScenario>& scenario : m_observed)
        if (const CLitScenario* const parent = scenario->GetParent();
            parent == m_root.get() ? isPassing(scenario->m_strAbsoluteFilename)
                                   : passing.contains(parent))
            passing.insert(scenario.get());
    if (passing.empty()) return;
    // Their files won't be there for a reload.
    LitScenarioTracks arranged = ReadArrangedTracks();
    // Scenarios that stay still wait for a reload, so their rearranged tracks mustn't be applied
    // here.
    for (auto& [object, tracks] : arranged)
        std::erase_if(tracks, [&passing](const auto& entry) {
            return !passing.contains(entry.second->GetOrigin());
        });
    // Has to come before the children are removed, as it reads their files and present
    // arrangement. The others count as unmoved, because they remain references in the file.
    const LitMovedSteps steps = ListMovedSteps(&passing);
    AddOwnTracks(steps, arranged);
    ApplyTracks(arranged);
    // Unlike in MovedMarkers, the markers are moved for good, so the observers are told.
    if (!steps.IsNone()) {
        CLitKKeyframer& keyframer = *m_pVornic->GetKeyframer();
        SetMarkers(keyframer, steps.MoveMarkers(keyframer.GetMarkers()));
        keyframer.Send(&CLitIObsKeyframer::OnMarkersChanged, this, keyframer.GetMarkers());
    }
    // What still names a passing scenario as its origin would otherwise be taken for the affair of
    // a file that the root no longer refers to.
    for (CLitKAssyGroup* const group : groups)
        for (const auto& [id, track] : group->GetTracks())
            if (passing.contains(track->GetOrigin())) track->SetOrigin(nullptr);
    for (const CLitScenario* const scenario : passing)
        m_root->RemoveChild(scenario);
    // Up to here m_observed holds references to the removed scenarios, which keep the bare
    // pointers in the set valid.
    ObserveScenarios();
}

void CLitScenarioManager::WriteArranged(const std::function<void()>& write) {
    LitScenarioTracks arranged = ReadArrangedTracks();
    const LitMovedSteps steps = ListMovedSteps();
    AddOwnTracks(steps, arranged);
    std::vector<std::tuple<CLitModifiable*, std::int32_t, LitRef<CLitTrack>>> present;
    for (const auto& [object, tracks] : arranged)
        for (const auto& [id, track] : tracks) {
            // Null is noted for a property that had no track, which the last loop needs to know.
            // The bare pointers stay valid because `arranged` refers to the objects until the end.
            present.emplace_back(object.get(), id, object->GetTrack(id));
            object->SetTrack(track);
        }
    {
        const MovedMarkers markers(m_pVornic->GetKeyframer(), steps);
        write();
    }
    // A scenario may bring tracks that the object didn't have before. Those are taken away again,
    // the others get their former track back.
    for (const auto& [object, id, track] : present)
        if (track)
            object->SetTrack(track);
        else
            object->RemoveTrack(id, false);
}

bool CLitScenarioManager::SaveScenario(const QString& path, const QString& file) {
    if (!m_pVornic || !m_pVornic->GetSceneManager() || !m_pVornic->GetObjGlobalServer())
        return false;
    Groups groups;
    m_pVornic->GetSceneManager()->ListAssyGroups(groups);
    // Has to come before writing: a child may lie in the very file that is about to be replaced,
    // and what it says would be lost.
    TakeInPassingChildren(groups, path);
    const platform::XmlDocument document = WriteScenario(path, groups);
    // Asks again whether the object is still missing. One that has come since and has no tracks
    // now mustn't get its former ones back from the stored element.
    AddUnloaded(document, [this](const QString& name) {
        return FindUnloaded(name) || FindLackingProduct(name);
    });

    CLitIO::CreateFolder(CLitIO::GetFolder(file));
    // After a failure, file names and flags stay as they were, so the document still counts as
    // changed. Passing children have been taken in by then.
    if (const platform::XmlResult result = document.save(file); !result) {
        CLitXmlLog::Instance().WriteMessage(
            QStringLiteral("*** ERROR *** saving %1: %2").arg(path, result.message()));
        return false;
    }
    // Follows only after success. The absolute names, from which the references are made, don't
    // change.
    for (const LitRef<CLitScenario>& child : m_root->GetChildren())
        child->m_strRelativeFilename = GetChildReference(*child, path);
    m_root->m_strRelativeFilename = m_root->m_strAbsoluteFilename = path;
    // Without children the file holds the animation as it is.
    if (m_root->GetChildren().empty()) {
        // With children left, a removed track stays noted, as a reload may find something for it
        // in one of them. Without any, nothing can bring it back, and it no longer counts as
        // animated by the files.
        for (const auto& track : m_removedTracks)
            m_loadedTracks.erase(track);
        SetModified(false, false, {});
    }
    // The file now has these tracks too, so taking one away later has to be noticed as a change to
    // what the files say.
    for (CLitKAssyGroup* const group : groups)
        for (const auto& [id, track] : group->GetTracks())
            if (!track->IsEmpty()) m_loadedTracks.emplace(group, id);
    Send(&CLitIObsScenario::OnScenarioLoaded, this, m_root.get());
    return true;
}
