/*
 * Writes an object's neutral values and tracks to XML and reads them back. On reading, an
 * element's name leads to a property id, and the id to a modifier whose property takes the value.
 * ReadValue then fits what was read to the document that receives it: file names, names of
 * objects, units and the place relative to rest. Neutral values are gathered in a new set that
 * replaces the former one, while tracks are built key by key and go either to a map of the caller
 * or to the keyframer, which tells its observers once.
 */
#include "engine/animation/LitIObsKeyframer.h"
#include "engine/animation/LitKeyframer.h"
#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/scenario/LitOwnLook.h"
#include "engine/animation/scenario/LitScenarioReader.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/core/LitVornicHandler.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/group/LitPlaceFromRest.h"
#include "engine/scene/tree/LitAssyGroup.h"
#include "engine/scene/tree/LitModifiable.h"
#include "engine/scene/tree/LitModifiableExtras.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/scene/tree/LitTextReference.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "Fennix/forms/LitWrittenFiles.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/meta/LitMetaPropertyDef.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/services/LitXmlLog.h"
#include "platform/XmlOutput.h"

#include <QDir>

#include <algorithm>
#include <array>

namespace {

// Cameras used to have a location of their own kind.
QString PropertyName(const platform::XmlElement& element) {
    const QString name = element.baseName();
    // The new name serves to find the id. The element itself keeps the old one, which is why
    // ReadValue has a second way to read a location.
    return name == u"Navigator.Camera.Location" ? QStringLiteral("Actor.Location") : name;
}

/// What another document's link to a file that isn't packed is called as seen from this one. Empty
/// when there is no such file.
QString FindBeside(const QString& other, const QString& reference, const CLitIOManager& io) {
    const QString path = QString(reference).replace(u'\\', u'/');
    // An absolute reference means the same from everywhere, so there is nothing to look up and the
    // caller keeps the value.
    if (path.isEmpty() || !CLitURI(path).IsRelative()) return {};
    const QString product = CLitIO::FindUnpackedDocument(other);
    if (LitIsPassingFile(product)) return {};
    // The reference is resolved against the folder of the other document: "../a.png" seen from
    // "C:/p/sub" is looked for as "C:/p/a.png".
    const QString file =
        LitGetRealPath(CLitIO::FindPath(QDir::cleanPath(CLitIO::GetFolder(product) + u'/' + path)));
    const QString document = io.GetNamingPath();
    const QString folder = document.isEmpty() ? QString() : CLitIO::GetFolder(document);
    // While this document has no path yet, there is no folder to start from and the full path is
    // returned.
    return file.isEmpty() || folder.isEmpty() ? file : LitGetWay(folder, file);
}

// What a document inside another one names lies beside it, or in its package, whatever is called
// the same elsewhere.
void FindOwnFile(CLitProperty& value, const CLitPropertyContext& context) {
    const CLitLoadContext* const load = context.m_pLoad;
    auto* const path = dynamic_cast<CLitPropPath*>(&value);
    auto* const link = dynamic_cast<CLitProp<CLitLink>*>(&value);
    if (!load || (!path && !link)) return;
    // A path property counts as packed without a mark of its own; a link has to say so.
    const bool isPacked = path || link->GetValue().m_bResourcePack;
    const QString reference = path ? path->GetValue() : GetLinkedFile(link->GetValue());
    QString file;
    // A packed file that got a new name during this load is taken from the table of names, which
    // goes before a search in the other document.
    if (const auto renamed = load->m_fileNames.find(reference);
        isPacked && renamed != load->m_fileNames.end()) {
        file = renamed->second;
    } else if (!load->m_bAsDocument && !load->m_path.isEmpty()) {
        // The search needs the manager of the receiving document, which is reached through the
        // handler that serves as property server. With another kind of server the value stays as
        // it was read.
        const auto* const server = dynamic_cast<const CLitVornicHandler*>(context.m_pServer);
        CLitIOManager* const io =
            server && server->GetVornic() ? server->GetVornic()->GetIOManager() : nullptr;
        if (io)
            file = isPacked ? io->FindOwnFile(load->m_path, reference)
                            : FindBeside(load->m_path, reference, *io);
    }
    if (file.isEmpty()) return;
    if (path) return path->SetValue(file);
    CLitLink own = link->GetValue();
    // The file is the end of the link's text, so just that end is exchanged and what precedes it
    // stays. With the text "x:a.png", the reference "a.png" and the file "b/a.png", the link
    // becomes "x:b/a.png".
    own.m_strValue = own.m_strValue.chopped(reference.size()) + file;
    link->SetValue(own);
}

/// The text is a list of objects, with "#" between them.
bool ListsObjects(const CLitPropString& text) {
    static const std::array s_ids{
        CLitPropIDServer::Instance().GetID(u"Quotation.Coordonnee.NetGUID"),
        CLitPropIDServer::Instance().GetID(u"Panel2d.Digger.ListActor")};
    return std::ranges::count(s_ids, text.GetID()) > 0;
}

// The objects that such a document's texts refer to lie below the group that stands for it, or have
// got other names beside those that were there before.
void FindOwnObjects(CLitProperty& value, const CLitPropertyContext& context) {
    const CLitLoadContext* const load = context.m_pLoad;
    LitScenarioReader* const scenario = load ? load->m_pScenario : nullptr;
    // With a scenario, it counts whether that is reading a document. Without one, names can differ
    // only if there is a prefix or a table of renamed nodes; otherwise the text already means the
    // right objects.
    if (!load || (scenario ? scenario->IsReadingDocument()
                           : load->m_identifierPrefix.isEmpty() && load->m_nodeNames.empty()))
        return;
    auto* const text = dynamic_cast<CLitPropString*>(&value);
    if (text && ListsObjects(*text)) {
        // Empty entries are kept, so the others don't change their position: "A##B" becomes the
        // path of A, an empty entry and the path of B.
        QStringList objects = text->GetValue().split(u'#');
        for (QString& object : objects)
            if (!object.isEmpty()) object = load->GetFullPath(object);
        return text->SetValue(objects.join(u'#'));
    }
    // The cheap tests come first, as few texts need the search for objects below.
    if (!text || !text->IsLinkedText() || !text->GetValue().contains(LitTextReference::START))
        return;
    const auto* const server = dynamic_cast<const CLitObjGlobalServer*>(context.m_pServer);
    if (!server) return;
    // Of several objects that match, the first is taken; null tells that none was found.
    const auto find = [&](const QString& target) {
        std::vector<CLitModifiable*> objects;
        if (scenario)
            objects = scenario->ResolveInScope(target);
        else
            server->CollectNamed(target, 0, load, objects);
        return objects.empty() ? nullptr : objects.front();
    };
    const auto expect = [load](const QString& target) { return load->GetFullPath(target); };
    text->SetValue(LitMoveTextReferences(text->GetValue(), find, expect));
}

/// What the document means by the name counts nothing.
bool IsPlainNumber(const CLitLoadContext& load, const QString& name) {
    // A name that the other document doesn't define gives false, so its value is converted like a
    // quantity.
    const auto other = load.m_otherDefinitions.find(name);
    return other != load.m_otherDefinitions.end() && other->second->GetUnit() == u"None";
}

sglMatrixf MakeScaling(double scale) {
    sglMatrixf matrix;
    // These are the x, y and z places on the diagonal of a 4 by 4 matrix; the other elements stay
    // as the constructor sets them.
    matrix[0] = matrix[5] = matrix[10] = float(scale);
    return matrix;
}

// Of a part. The next version of a linked product may have other numbers for the same lengths.
void ScaleStored(CLitProperty& value, const CLitAssyGroup& part, const LitQuantityConversion& units,
                 double scale) {
    // This applies to values of any kind, also when the scale is 1. The rest of the function deals
    // with frames alone.
    units.ConvertStored(value, scale);
    if (scale == 1) return;
    // With a scale of 10, an origin of (1, 2, 0) moves to (10, 20, 0). A part that is no instance
    // gets the scale in its axes as well, through the matrix.
    const auto scaleFrame = [&](CLitFrame& frame) {
        // Other products in it keep their own numbers.
        if (part.GetInstanceOfPath().isEmpty())
            frame.SetOrigin(frame.GetOrigin() * float(scale));
        else
            frame.ApplyMatrix(MakeScaling(scale));
    };
    // A location changes its frames in place, whereas a property that is a single frame has to be
    // copied, scaled and set again.
    if (auto* const place = dynamic_cast<CLitPropLocation*>(&value)) {
        place->ChangeFrames(scaleFrame);
    } else if (auto* const axes = dynamic_cast<CLitProp<CLitFrame>*>(&value)) {
        CLitFrame frame = axes->GetValue();
        scaleFrame(frame);
        axes->SetValue(frame);
    }
}

// What is drawn in the coordinates of a group keeps its size there.
void ScaleInGroup(CLitProperty& value, const CLitAssyGroup& drawn, double scale) {
    // A scale of 1 leaves this null, and with it the two pointers below, so the function returns
    // without touching the value.
    auto* const place = scale == 1 ? nullptr : dynamic_cast<CLitPropLocation*>(&value);
    const auto* const placed = place ? dynamic_cast<const CLitKAssyGroup*>(&drawn) : nullptr;
    const CLitKAssyGroup* const group = placed ? placed->GetFrameParent() : nullptr;
    // Nothing is scaled unless the object is placed in the frame of a group that is not a special
    // actor itself.
    if (!group || group->IsSpecialActor()) return;
    CLitLocation location = place->GetValue();
    location.ApplyMatrix(MakeScaling(scale));
    place->SetValue(location);
}

// Such a document may have other units. What users or measurements say is meant as it is seen, and
// the limits of joints are lengths in the world.
void TakeUnit(CLitProperty& value, const CLitPropertyContext& context) {
    // A document that is opened as such, and not inside another one, keeps its numbers.
    if (!context.m_pLoad || context.m_pLoad->m_bAsDocument) return;
    const LitQuantityConversion& units = context.m_pLoad->m_quantities;
    const auto* const owner = dynamic_cast<const CLitAssyGroup*>(context.m_pOwner);
    // The scale is that of the surroundings, so it is asked for the owner's parent and not for the
    // owner. An owner that isn't a group passes null.
    const double scale = units.GetNumberScale(owner ? owner->GetParent() : nullptr);
    const QString& name = value.GetName();
    const bool isUsers = CLitModifiable::IsMetaPropertyName(name);
    // A count of 5 must stay 5 whatever units of length the two documents have.
    if (isUsers && IsPlainNumber(*context.m_pLoad, name)) return;
    // The order of these cases matters: a user property of a part has to be caught here before the
    // next case would treat it as a stored number.
    if (isUsers || name.startsWith(u"KinematicLink.") ||
        (owner && owner->IsSpecialActor() && name.startsWith(u"Actor.Prop.")))
        units.ConvertSeen(value);
    else if (owner && !owner->IsSpecialActor())
        ScaleStored(value, *owner, units, scale);
    else
        units.ConvertStored(value); // placed with the whole product
    // ScaleStored is for owners that aren't special and ScaleInGroup for those that are, so no
    // location gets this scale from both.
    if (owner && owner->IsSpecialActor()) ScaleInGroup(value, *owner, scale);
}

// Gives the property the value that the parent's child of its name has, and returns it; null when
// there is none.
LitRef<CLitProperty> ReadValue(const LitRef<CLitProperty>& value,
                               const platform::XmlElement& parent,
                               const CLitPropertyContext& context) {
    static const std::int32_t s_nLocation = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    if (value->ReadXml(parent, context)) {
        // Names are put right before units. The step for the rest place comes last, when the
        // location is already in the units of the receiving document.
        FindOwnFile(*value, context);
        FindOwnObjects(*value, context);
        TakeUnit(*value, context);
        if (context.m_pLoad && value->GetID() == s_nLocation)
            if (const auto* const owner = dynamic_cast<const CLitModifiable*>(context.m_pOwner))
                LitFollowRest(parent, *owner, *value);
        return value;
    }
    // For other properties a failed reading is final. A location may still be there under its old
    // camera name.
    if (value->GetID() != s_nLocation) return {};
    auto* const location = dynamic_cast<CLitPropLocation*>(value.get());
    // A temporary property with the old name does the reading, because a property looks for the
    // child that is called like itself. Its value then moves into the real one.
    const auto camera = LitMake<CLitPropLocation>(u"Navigator.Camera.Location");
    if (!location || !camera->ReadXml(parent, context)) return {};
    location->SetValue(camera->GetValue());
    location->SetSave(true);
    return value;
}

const CLitSaveContext& GetOptions(const CLitSaveContext* context) {
    // Callers without a context share these defaults, so the saving methods can read options
    // without asking for null.
    static const CLitSaveContext s_defaults;
    return context ? *context : s_defaults;
}

} // namespace

void CLitModifiable::SaveNeutral(const platform::XmlElement& parent, CLitSaveContext* context) {
    const CLitSaveContext& options = GetOptions(context);
    if (!options.m_bNeutralValues) return;
    // This switch has to live until the values are written, as it governs how they are saved.
    const CLitProperty::SaveSwitch copied(CLitProperty::SaveSwitch::WITH_NEUTRAL, options.m_bEmbed);
    // The element is written even if the object has no neutral set. Reading such an empty element
    // gives null and leaves the object's values alone.
    const platform::XmlElement neutral = XmlAppendElement(parent, "Neutral");
    if (!m_neutralSet) return;
    std::vector<CLitProperty*> values;
    m_neutralSet->GetProperties(values);
    // Links are resolved in a pass of their own, so that WriteXml finds the values ready.
    for (CLitProperty* value : values)
        ResolveLinkProperty(value);
    m_neutralSet->WriteXml(neutral);
}

void CLitModifiable::SaveTracks(const platform::XmlElement& parent, CLitSaveContext* context,
                                bool ownTracksOnly) {
    const CLitSaveContext& options = GetOptions(context);
    if (!options.m_bTracks) return;
    const CLitProperty::SaveSwitch copied(CLitProperty::SaveSwitch::WITH_NEUTRAL, options.m_bEmbed);
    const platform::XmlElement tracks = XmlAppendElement(parent, "Tracks");
    // A file can have so many keys that their elements would fill the memory.
    const bool isFile = !options.m_path.isEmpty();
    // For a file, a key is built under the root of this small document and handed to its track as
    // text before the next key begins.
    platform::XmlDocument passing;
    for (const auto& [id, track] : GetTracks()) {
        // On request, tracks that come from an origin are left out; those without one are the
        // object's own.
        if (ownTracksOnly && track->GetOrigin()) continue;
        // A track without a key map still leaves an empty element, which LoadTracks passes over.
        const platform::XmlElement trackElement = XmlAppendElement(tracks, "Track");
        const CLitKeyMap* const keys = track->GetKeyMap();
        if (!keys) continue;
        if (LitIsOwnLook(*track)) trackElement.setAttribute(LIT_OWN_LOOK, "1");
        // One neutral value serves all keys of the track, as they belong to the same property. It
        // may be null.
        const CLitProperty* const rest = GetNeutralProperty(id);
        for (const auto& [time, key] : keys->GetKeys()) {
            const platform::XmlElement keyElement =
                XmlAppendElement(isFile ? passing.root() : trackElement, "Key");
            ResolveLinkProperty(key->GetValue());
            key->GetValue()->WriteXml(keyElement);
            LitWriteRest(keyElement, *this, rest);
            LitMarkKeyAtRest(keyElement, *this, *key->GetValue());
            XmlSetAttribute(keyElement, "Time", time);
            // This must stay the last step for a key: once it is turned into text, attributes such
            // as "Time" could no longer be added to it.
            if (isFile) platform::appendAsText(trackElement, passing);
        }
    }
}

// Builds the set without assigning it to the object. Null means that the element has no content,
// which callers must tell from a set that is empty because nothing in it could be read.
LitRef<CLitPropertySet>
CLitModifiable::ReadNeutralValues(const platform::XmlElement& neutralElement,
                                  const CLitPropertyContext& context) {
    if (!neutralElement.firstChild()) return {};
    // ReadValue and its helpers judge by the owner, for instance when they choose a scale, so the
    // copy names this object.
    CLitPropertyContext own = context;
    own.m_pOwner = this;
    const auto set = LitMake<CLitPropertySet>();
    ModifierFinder modifiers(*this);
    for (const platform::XmlElement& element : neutralElement) {
        if (!element.isElement()) continue;
        const QString name = PropertyName(element);
        const std::int32_t id = CLitPropIDServer::Instance().GetID(name);
        CLitIModifier* const modifier = modifiers.Find(id);
        // A name for which the object has no property is skipped without a message.
        if (!modifier || !modifier->GetProperty()) continue;
        // The modifier was made for this: its property belongs to nobody else.
        LitRef<CLitProperty> property(modifier->GetProperty());
        // The property of a user value may be exchanged for one that suits the element, so the
        // result must be used from here on instead of the modifier's own property.
        if (element.rawName().starts_with("Meta.")) property = LitFitToValue(property, element);
        // The parent is passed and not the element, because a property looks up the child of its
        // name itself.
        if (const LitRef<CLitProperty> value = ReadValue(property, neutralElement, own)) {
            set->SetProperty(value);
        } else if (IsMetaPropertyName(name)) {
            // The name and the identifier are escaped, since characters like "<" in them would
            // break the markup of the message.
            CLitXmlLog::Instance().WriteMessage(
                QStringLiteral("<Error>An error occured when loading the property '%1' from the "
                               "object '%2' !</Error>")
                    .arg(name.toHtmlEscaped(), GetIdent().toHtmlEscaped()),
                true);
        }
    }
    // The modifiers found here are handed to the load if it collects them. That comes after the
    // loop, as the finder is still needed there.
    if (context.m_pLoad && context.m_pLoad->m_pModifiers)
        modifiers.MoveTo(*context.m_pLoad->m_pModifiers);
    return set;
}

void CLitModifiable::LoadNeutral(const platform::XmlElement& element,
                                 const CLitPropertyContext& context) {
    const platform::XmlElement neutral = XmlSelectNode(element, "Neutral");
    const LitRef<CLitPropertySet> set = ReadNeutralValues(neutral, context);
    // Without neutral values in the document, the present set and the user properties stay
    // untouched.
    if (!set) return;
    // The object doesn't keep user properties whose values can't be read.
    std::vector<std::int32_t> unreadable;
    // Unreadable means that the document has an element of this name but the set got no value from
    // it. A user property that the document doesn't mention is kept.
    for (const auto& [id, property] : GetMetaProperties())
        if (!set->HasProperty(id) && neutral.child(property->GetName())) unreadable.push_back(id);
    // Removal waits until the walk is over, because it would change the map being walked.
    for (const std::int32_t id : unreadable)
        RemoveMetaProperty(id);
    // The reference keeps the old set alive after SetNeutralSet has put the new one in its place.
    const LitRef<CLitPropertySet> former = m_neutralSet;
    SetNeutralSet(set);
    if (!former) return;
    // What came from a prototype stays where the document doesn't repeat it.
    std::vector<CLitProperty*> values;
    former->GetProperties(values);
    // If the former set has A and B and the document gives just A, then A is the new value and B
    // is carried over, provided it has the flag. The test against the new set keeps old values
    // from overwriting what was read.
    for (const CLitProperty* value : values)
        if (value->GetFlags() & LIT_PROP_SAVE_WITH_NEUTRAL && !set->HasProperty(value->GetID()))
            SetNeutralValue(value);
}

// Reads straight into the properties that the set already holds. Elements for other properties are
// ignored, and file names, object names and units aren't adapted as they are in ReadValue.
void CLitModifiable::ReadNeutralInto(const platform::XmlElement& element, CLitPropertySet& set,
                                     const CLitPropertyContext& context) {
    const platform::XmlElement neutral = XmlSelectNode(element, "Neutral");
    if (!neutral.firstChild()) return;
    std::vector<CLitProperty*> values;
    set.GetProperties(values);
    for (CLitProperty* value : values)
        value->ReadXml(neutral, context);
}

void CLitModifiable::LoadTracks(const platform::XmlElement& element,
                                const CLitPropertyContext& context, CLitKeyframer* keyframer,
                                const std::set<QString>* excludedNames, CLitTrackMap* target) {
    CLitPropertyContext own = context;
    own.m_pOwner = this;
    // Key times count frames of the document being read and are converted when the keys are added.
    // Without a load the scale is 1.
    const LitRetiming retiming{
        .m_dScale = context.m_pLoad ? context.m_pLoad->m_quantities.GetFrameScale() : 1};
    // One finder serves all tracks of the object, so modifiers found for one track are at hand for
    // the next.
    ModifierFinder modifiers(*this);
    std::vector<LitRef<CLitTrack>> tracks;
    for (const platform::XmlElement& trackElement :
         XmlSelectNodes(XmlSelectNode(element, "Tracks"), "Track")) {
        const std::vector<platform::XmlElement> keyElements = XmlSelectNodes(trackElement, "Key");
        if (keyElements.empty()) continue;
        // The first key names the property for the whole track; the other keys are expected to
        // hold the same one.
        const QString name = PropertyName(keyElements.front().firstChild());
        if (name.isEmpty() || (excludedNames && excludedNames->count(name))) continue;
        const std::int32_t id = CLitPropIDServer::Instance().GetID(name);
        CLitIModifier* const modifier = modifiers.Find(id);
        LitRef<CLitProperty> property(modifier ? modifier->GetProperty() : nullptr);
        // A property that isn't meant to be saved doesn't get a track from a document either.
        if (!property || !property->ShouldSave()) continue;
        // The property goes from key to key and may be exchanged on the way, so it has been fitted
        // to every key before the first value is read.
        if (IsMetaPropertyName(name))
            for (const platform::XmlElement& keyElement : keyElements)
                property = LitFitToValue(property, keyElement.firstChild());

        const auto keys = LitMake<CLitKeyMap>();
        // Each key reads into its own clone. With a shared property all keys would end up with the
        // value of the last one. A key whose value can't be read is left out.
        for (const platform::XmlElement& keyElement : keyElements)
            if (const LitRef<CLitProperty> value = LitFollowKeyAtRest(
                    keyElement, *this, ReadValue(LitClone(*property), keyElement, own)))
                keys->AddKeyValue(retiming.GetFrame(XmlGetIntAttribute(keyElement, "Time")), value);
        const auto track = LitMake<CLitTrack>(modifier);
        track->SetKeyMap(keys);
        // Without the mark that SaveTracks writes for an own look, the track is taken as part of
        // an animation.
        if (trackElement.attribute(LIT_OWN_LOOK) != u"1") track->SetOfAnimation();
        // If the document has two tracks for one property, the first stays in the target. Tracks
        // that go there aren't put in the list, so the keyframer doesn't hear of them.
        if (target)
            target->try_emplace(id, track);
        else
            tracks.push_back(track);
    }
    // Without a target and a keyframer the tracks are dropped here.
    if (!keyframer || tracks.empty()) return;
    // The tracks are added before the message goes out, so observers find them in the keyframer.
    keyframer->AddTracks(tracks);
    std::vector<CLitTrack*> changed;
    for (const LitRef<CLitTrack>& track : tracks)
        changed.push_back(track.get());
    // One message covers the whole list, which spares observers an update for every track.
    keyframer->Send(&CLitIObsKeyframer::OnTracksChanged, keyframer, changed);
}
