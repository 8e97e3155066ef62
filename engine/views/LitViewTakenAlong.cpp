/*
 * Works out where annotations go when a view has a linked document at another place than at rest.
 * Writing marks the recorded values that equal the computed ones, and lists the annotations
 * without a record as left behind. Reading computes the places anew from the present document and
 * puts them over the records that follow. Both rely on ListTakenAlong, so the same values are
 * considered each time.
 */
#include "engine/views/LitViewTakenAlong.h"

#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitLinkedDocuments.h"
#include "engine/scene/group/LitTakenAlong.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/views/LitSamePlace.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropIDServer.h"

namespace {

// One place of an annotation, already moved along with its document. The property is a clone, so
// the callers may change it or hand it to the view as a record.
struct Taken {
    CLitActor* m_annotation;
    LitRef<CLitProperty> m_place;
};

std::vector<std::int32_t> ListPlaces(const CLitActor& actor) {
    // A view says itself where cameras stand.
    if (actor.IsCameraActor()) return {};
    if (!actor.IsLight()) return LitListPlacesTakenAlong(actor);
    // In the animation lights follow their groups. A view brings back the anchors, too.
    std::vector<std::int32_t> ids;
    for (const auto& [id, anchor] : actor.GetAnchorMap())
        ids.push_back(CLitPropAnchor::GetIDOf(id));
    return ids;
}

CLitAssyGroup* GetRoot(const CLitView& view) {
    const CLitVornic* const core = view.GetVornic();
    const CLitSceneManager* const scene = core ? core->GetSceneManager() : nullptr;
    return scene ? scene->GetAssyRoot() : nullptr;
}

// The list is empty for a view without a scene or without recorded values. An actor comes once for
// each of its places that can be moved, so it may stand there several times.
std::vector<Taken> ListTakenAlong(const CLitView& view) {
    static const std::int32_t s_nPlace = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    std::vector<Taken> list;
    const CLitAssyGroup* const root = GetRoot(view);
    if (!root || view.GetPropertyMap().IsEmpty()) return list;
    for (CLitKAssyGroup* const document : LitListLinkedDocuments(*root)) {
        bool isPlaced = false;
        // While the movement is worked out, isPlaced notes whether the view records a place for
        // one of the groups that are asked for. If it has none, the actors aren't even collected
        // and the document adds nothing to the list.
        const sglMatrixf movement = LitGetMovementFromRest(*document, [&](CLitKAssyGroup& group) {
            const LitRef<CLitProperty> place = view.GetRecord(group, s_nPlace);
            isPlaced |= bool(place);
            return place;
        });
        LitActorList actors;
        if (isPlaced) document->CollectActors(actors);
        for (CLitActor* const actor : actors)
            for (const std::int32_t id : ListPlaces(*actor))
                if (const LitRef<CLitProperty> rest = LitGetPlaceAtRest(*actor, id)) {
                    // MoveStoredValue works in place, so a clone is moved and the value at rest
                    // stays as it is.
                    const LitRef<CLitProperty> place = LitClone(*rest);
                    if (actor->MoveStoredValue(*place, movement)) list.push_back({actor, place});
                }
    }
    return list;
}

} // namespace

void LitMarkTakenAlong(CLitView& view, const platform::XmlElement& values) {
    std::map<QString, QStringList> names;
    std::set<QString> leftBehind;
    for (const auto& [annotation, place] : ListTakenAlong(view)) {
        const LitRef<CLitProperty> own = view.GetRecord(*annotation, place->GetNameID());
        if (!own) {
            leftBehind.insert(annotation->GetIdent());
            continue;
        }
        // The base part is taken over from the record before the comparison, so a difference there
        // can't make two equal places count as different.
        place->CopyBase(*own);
        if (LitIsSamePlace(*annotation, *place, own.get()))
            names[annotation->GetIdent()] << place->GetName();
    }
    // An annotation with several such values gets their names in one attribute, parted by spaces.
    // Elements of other objects remain without it.
    for (const platform::XmlElement& element : values)
        if (const auto taken = names.find(element.attribute("Ident")); taken != names.end())
            element.setAttribute(LitTakenAlong::PLACES, taken->second.join(u' '));
    CLitAssyGroup* const root = GetRoot(view);
    if (!root || LitListLinkedDocuments(*root).empty()) return;
    LitTakenAlong::AddMissing(leftBehind, {}, *root);
    LitTakenAlong::SetLeftBehind(values, leftBehind);
}

void LitReadTakenAlong(CLitView& view, const platform::XmlElement& values,
                       const std::function<std::vector<CLitModifiable*>(const QString&)>& find) {
    LitTakenAlong known;
    known.ReadLeftBehind(values, find);
    for (const platform::XmlElement& element : values)
        if (element.hasAttribute(LitTakenAlong::PLACES))
            for (const CLitModifiable* const annotation : find(element.attribute("Ident")))
                known.ReadPlaces(element, *annotation);
    // The list depends on the places of groups that the view records, which is why its values must
    // have been read before. Each place is computed from the rest position in the present
    // document, not from the file.
    for (const auto& [annotation, place] : ListTakenAlong(view)) {
        const std::int32_t id = place->GetNameID();
        const bool hasPlace = bool(view.GetRecord(*annotation, id));
        // A value that the view doesn't have yet is added only where it would record one; an
        // existing record is replaced if it follows.
        if (known.Follows(*annotation, id, hasPlace) &&
            (hasPlace || view.IsRecording(*annotation, id)))
            view.SetRecord(*annotation, id, place);
    }
}
