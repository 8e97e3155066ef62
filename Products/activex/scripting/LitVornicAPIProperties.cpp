/*
 * Lets scripts read and change the properties of document objects as XML text. The getters turn
 * the selection text into objects, gather their values as people see them and write them out. The
 * two setters fill the map of a single change command, take out what merely repeats values already
 * told, bring in the files that it names, add what has to change along with it, and push the
 * command last. Each of these steps works on the map as the one before left it, so their order
 * counts.
 */
#include "Products/activex/scripting/LitVornicAPI.h"

#include "engine/bom/LitKBOMManager.h"
#include "engine/bom/LitNumberedParts.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/history/LitObjectState.h"
#include "engine/document/core/LitPropertyText.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/measurements/tools/LitPlacement.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/scene/group/LitCadPart.h"
#include "engine/scene/group/LitRealLength.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/selection/LitVisitModifiers.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitRemoteFolders.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "platform/DispatchTable.h"
#include "Products/activex/scripting/LitScriptObjects.h"
#include "Products/activex/scripting/LitScriptTexts.h"
#include "Products/activex/scripting/LitScriptValues.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>

#include <algorithm>
#include <array>
#include <utility>

static const platform::MemberRegistrar<CLitVornicAPI> s_propertyMembers([](auto& table) {
    using Api = CLitVornicAPI;
    table.method(135, "SetPropertyMap", &Api::SetPropertyMap, "strPropertyMap");
    table.method(137, "SetPropertySet", &Api::SetPropertySet, "strSelection", "strPropertySet");
    table.method(167, "GetProperties", &Api::GetProperties, "strSelection", "bIntersect",
                 "bMatchValue");
    table.method(217, "GetPropertyValue", &Api::GetPropertyValue, "strSelection",
                 "strPropertyName");
    table.method(285, "GetActorsProperties", &Api::GetActorsProperties, "strSelection");
});

namespace {

/// Of a part in a scaled group, the document keeps them as they are without the scale.
const std::array<std::int32_t, 2>& GetSizeIds() {
    // The numbers come from the server at run time, so they are looked up on the first call and
    // then kept.
    static const std::array s_ids{CLitPropIDServer::Instance().GetID(u"Actor.Prop.Area"),
                                  CLitPropIDServer::Instance().GetID(u"Actor.Prop.Volume")};
    return s_ids;
}

/// As people read it.
LitRef<CLitProperty> FindSeenProperty(const CLitModifiable& object, std::int32_t id) {
    // All but area and volume pass straight through to FindShownProperty.
    if (std::ranges::find(GetSizeIds(), id) == GetSizeIds().end())
        return FindShownProperty(object, id);
    const LitRef<CLitProperty> shown = FindShownProperty(object, id);
    constexpr float UNKNOWN = -1;
    auto* const size = dynamic_cast<CLitPropNumerical<float>*>(shown.get());
    // A size that isn't marked changed is told as -1, which no real area or volume can be. The
    // cast also lets a missing property through as null, without touching it.
    if (size && !size->IsChanged()) size->SetValue(UNKNOWN);
    return shown;
}

// The two sizes are added apart from the rest, because they have to go through FindSeenProperty to
// get their -1 where they are unknown.
void AddSeenProperties(const CLitModifiable& object, CLitPropertySet& set) {
    for (const std::int32_t id : GetSizeIds())
        set.AddProperty(FindSeenProperty(object, id));
    AddSeenValues(object, *object.CreatePropertySet(), set);
}

/// What CAD says of a solid that people click stands at its part.
void AddPropertiesOfPart(const CLitModifiable& object, CLitPropertySet& set) {
    // The part only says which ids there are. Each value is then looked up through the object
    // itself. An object without such a part adds nothing.
    if (const CLitKAssyGroup* const part = LitFindPartOfSolid(object))
        for (const auto& [id, property] : part->GetMetaProperties())
            set.AddProperty(FindSeenProperty(object, id));
}

// The order counts: IsReturned and TakeLooks reach for the color as the first entry and the alpha
// as the second.
constexpr std::array<QStringView, 2> LOOKS{u"Actor.Color", u"Actor.Alpha"};

/// Only who hands back all that he has been told of a part gives it a size.
bool HasAllTold(const CLitPropertySet& values) {
    // A script that only paints a part sends a color without area and alpha. That fails here, so
    // its color is taken as a wish and not as an echo of what was read.
    return values.HasProperty(GetSizeIds().front()) &&
           std::ranges::all_of(LOOKS,
                               [&](QStringView name) { return values.FindPropertyByName(name); });
}

// Compares with the value as a script would be told it, not as the object stores it. False where
// the object lacks the property.
bool IsToldNow(const CLitModifiable& object, const CLitProperty& value) {
    const LitRef<CLitProperty> own = object.GetPropertyById(value.GetNameID());
    return own && LitObjectState::HaveSameValue(*LitToSeenValue(object, own), value);
}

/// A script may hand back all that it has been told of a part. That changes nothing of what people
/// can only read, such as some sizes, and of the look that the part has from its groups.
void DropRead(CLitPropertyMap& map) {
    // The objects are listed beforehand, since the loop takes properties out of the map while it
    // runs.
    std::vector<CLitModifiable*> objects;
    map.CollectObjects(objects);
    for (CLitModifiable* const object : objects) {
        const CLitPropertySet& values = *map.FindObjectSet(object);
        // Worked out before anything is removed: once the color is gone, HasAllTold would fail and
        // the alpha would be judged differently. It holds only where color and alpha both are as
        // they are seen now.
        const bool isUnchanged =
            HasAllTold(values) && std::ranges::all_of(LOOKS, [&](QStringView name) {
                return IsToldNow(*object, *values.FindPropertyByName(name));
            });
        for (const QStringView name : LOOKS) {
            // Fetched anew in each pass, with null allowed for, since an earlier pass may have
            // changed what the map holds for this object.
            const CLitPropertySet* const set = map.FindObjectSet(object);
            const CLitProperty* const value = set ? set->FindPropertyByName(name) : nullptr;
            const LitRef<CLitProperty> own =
                value ? object->GetPropertyById(value->GetNameID()) : nullptr;
            // A value that differs from what is seen now stays. One that equals it goes if
            // everything came back unchanged, or if the object's own value is another. Say a part
            // is red of its own and seen blue through its group: blue alone is dropped, red is
            // kept. Were it blue of its own, blue alone would be kept too.
            if (own && (isUnchanged || !LitObjectState::HaveSameValue(*own, *value)) &&
                IsToldNow(*object, *value))
                map.RemoveProperty(object, value);
        }
        for (const std::int32_t id : GetSizeIds()) {
            const CLitPropertySet* const set = map.FindObjectSet(object);
            const CLitProperty* const value = set ? set->FindProperty(id) : nullptr;
            // Only the marks matter here, so the -1 of FindSeenProperty isn't needed. A size that
            // may be written stays in the map.
            const LitRef<CLitProperty> seen = value ? FindShownProperty(*object, id) : nullptr;
            if (seen && seen->GetMarks() & LIT_PROP_READ_ONLY) map.RemoveProperty(object, value);
        }
    }
}

/// A part that stands out from its groups gets back the look that it had among them.
bool IsReturned(const CLitActor& part, const CLitPropertySet& values) {
    // With zero for both color and opacity, the part has no look of its own to give back.
    if (part.GetGiven(LitLook::COLOR) + part.GetGiven(LitLook::OPACITY) == 0) return false;
    const CLitPropertySet* const rest = part.GetNeutralSet();
    const auto* const color = rest ? rest->Find<CLitPropColor>(LOOKS[0]) : nullptr;
    const auto* const alpha = rest ? rest->Find<CLitPropUChar>(LOOKS[1]) : nullptr;
    const auto* const told = values.Find<CLitPropColor>(LOOKS[0]);
    if (!color || !alpha || !told || !HasAllTold(values)) return false;
    // The told color has to match the inherited one where that is defined, and the neutral one
    // otherwise. With a neutral gray under a blue group, blue counts as returned and gray doesn't.
    // Only red, green and blue are compared; the alpha is checked against the neutral value by
    // itself.
    const CLitColor above = part.GetInheritedColor();
    return told->GetValue().IsEqualRGB(above.m_bDefined ? above : color->GetValue()) &&
           LitObjectState::HaveSameValue(*values.FindPropertyByName(LOOKS[1]), *alpha);
}

/// Leaves in the map, of the looks that it gives, those that are the objects' own.
void TakeLooks(CLitPropertyMap& map) {
    // These parts have to be found before DropRead, which may take out the very color and alpha
    // that IsReturned looks at.
    CLitSelection::ObjectList returned;
    for (const auto& [object, values] : map.GetObjectSets())
        if (const auto* const part = dynamic_cast<const CLitActor*>(object.get());
            part && IsReturned(*part, *values))
            returned.push_back(object.get());
    DropRead(map);
    LitNoteGiven(map);
    LitNoteGivenOver(map);
    // Runs after the notes above, so that the neutral values are the last to go into the map for a
    // returned part. A name for which the part has no neutral property is passed over.
    for (CLitModifiable* const part : returned)
        for (const QStringView name : {LOOKS[0], LOOKS[1], LIT_COLOR_GIVEN, LIT_ALPHA_GIVEN})
            if (const CLitProperty* const rest =
                    part->GetNeutralProperty(CLitPropIDServer::Instance().GetID(name))) {
                // Marked on a clone, so that the part's neutral property itself stays as it is.
                const LitRef<CLitProperty> own = LitClone(*rest);
                own->SetChanged(true);
                map.SetProperty(part, own);
            }
}

/// Leaves out what the object lacks. Where its value differs, the property isn't marked changed.
void IntersectWithObject(CLitPropertySet& common, CLitModifiable& object) {
    // Only ids that are still common after the objects before are asked of this one. No loop here
    // depends on their order; it can matter only to LitVisitModifiers.
    std::vector<std::int32_t> ids;
    common.GetIDs(ids, 0xff);
    std::ranges::sort(ids);
    const auto own = LitMake<CLitPropertySet>();
    for (const std::int32_t id : GetSizeIds())
        if (common.HasProperty(id)) own->AddProperty(FindSeenProperty(object, id));
    LitVisitModifiers(object, ids, true, [&](const CLitIModifier& modifier) {
        own->AddProperty(LitToSeenValue(object, LitRef(modifier.GetProperty())));
    });
    // Adds all the ids of the part, also those that aren't common. The intersection leaves these
    // out again.
    AddPropertiesOfPart(object, *own);
    common.IntersectWith(*own);
}

/// Hosts write pictures anew while the document shows them. Where its package has brought one, the
/// file counts from the first time that it is written later.
void RefreshPicture(const CLitVornic& core, const QString& name) {
    if (!CLitIO::IsImageFileExtension(name)) return;
    CLitIOManager& io = *core.GetIOManager();
    const QFileInfo document(core.GetDocumentPath());
    const QDateTime saved = document.lastModified();
    // A relative name means the one beside the document.
    const QString file = document.dir().filePath(name);
    // A document that has no file yet has no valid time, so its resources stay. Otherwise, for a
    // document saved at 10:00, a picture beside it from 9:50 leaves the packaged one in place,
    // while one from 10:05 replaces it. Once replaced, the paths are equal and the step isn't
    // repeated.
    if (saved.isValid() && io.HasResource(name) && io.FindResourceFile(name) != file &&
        QFileInfo(file).lastModified() > saved) {
        io.SetResource(name, file);
        // No step to undo says so where the name stays the same.
        core.GetCommandManager()->SetModified();
    }
    // Done for each image, replaced or not, since a host may have written new content under the
    // same name.
    core.GetTextureManager()->RefreshImage(LitFindPicture(io, name, LIT_MISSING_IGNORED));
}

} // namespace

// The host wants the files that its script names in the document. Those that the document itself
// names may be anybody's. To find out takes a walk through it, so it is done once for each name: a
// script may link a file to ten thousand parts, one after the other.
void CLitVornicAPI::TakeNamedFiles(const CLitPropertyMap& map) {
    // Has to run before the command is pushed. Afterwards the script's own names could be among
    // those that the scene reports, and would be taken for the document's.
    std::set<QString> files;
    std::vector<CLitProperty*> values;
    for (const auto& [object, set] : map.GetObjectSets()) {
        values.clear();
        set->GetProperties(values);
        // The qualified call runs the version of CLitModifiable, even for an object whose class
        // overrides it.
        for (const CLitProperty* const value : values)
            object->CLitModifiable::CollectFileReference(files, value);
    }
    // Comes before the names are sorted out below, because a picture that was written anew keeps
    // its name and path and would be dropped there.
    for (const QString& name : files)
        RefreshPicture(*m_pVornic, name);
    CLitIOManager& io = *m_pVornic->GetIOManager();
    // Drops names without a file and those already sorted with the same path. The exchange stores
    // the new path and gives back the old one: a name's first use finds no old path and stays, its
    // second finds the same and goes. If the name later leads to another file, it is looked at
    // again.
    std::erase_if(files, [&](const QString& name) {
        const QString file = io.FindResourceFile(name);
        return file.isEmpty() || std::exchange(m_sortedFiles[name], file) == file;
    });
    // Spares the walk through the scene when there is nothing new, which is the usual case for a
    // script that repeats one name.
    if (files.empty()) return;
    std::vector<QString> known;
    m_pVornic->GetSceneManager()->CollectFileReferences(known);
    for (const QString& name : known)
        files.erase(name);
    for (const QString& name : files) {
        const QString file = io.FindResourceFile(name);
        io.GetFileOrigins().AddChosen(file);
        // Many hosts delete it before the document is saved.
        io.SetResource(name, file);
    }
}

// Moves are published before anything is read, so that the getters tell the present state. The
// true lets an identifier that fits several objects name them all.
std::vector<CLitModifiable*> CLitVornicAPI::GetUpToDate(const QString& selection) const {
    if (m_pVornic) PublishMoves(*m_pVornic);
    return SelectionFromText(selection, true)->GetList();
}

// Without intersect, the properties of all objects gather in one set. With it, the first object
// fills the set and each further one narrows it.
QString CLitVornicAPI::GetProperties(const QString& selection, bool intersect,
                                     bool matchValue) const {
    const CLitSelection::ObjectList objects = GetUpToDate(selection);
    if (objects.empty()) return {};
    const auto properties = LitMake<CLitPropertySet>();
    for (CLitModifiable* const object : objects) {
        // The first object is never intersected, as the set is still empty then and would stay so.
        if (intersect && object != objects.front()) {
            IntersectWithObject(*properties, *object);
        } else {
            AddSeenProperties(*object, *properties);
            AddPropertiesOfPart(*object, *properties);
        }
    }
    std::vector<std::int32_t> ids;
    properties->GetIDs(ids, 0xff);
    // A place has to be that of all the objects together, so it is put in after they have been
    // gone through one by one, and before the filter below judges it.
    for (const std::int32_t id : ids)
        properties->SetProperty(FindPlaceOfWhole(objects, id));
    // After an intersection, values that differ are no longer marked changed, so what is left is
    // what the objects agree on.
    if (matchValue) properties->KeepFlagged(LIT_PROP_CHANGED);
    return WritePropertyText(*properties);
}

// Keeps one set for each object, where GetProperties merges them all into one.
QString CLitVornicAPI::GetActorsProperties(const QString& selection) const {
    const CLitSelection::ObjectList objects = GetUpToDate(selection);
    if (objects.empty()) return {};
    // Has a name so that it lives until the return and is still in force while the map is written.
    const CLitProperty::SaveSwitch all(CLitProperty::SaveSwitch::ALL);
    const auto map = LitMake<CLitPropertyMap>();
    for (CLitModifiable* const object : objects) {
        const auto values = LitMake<CLitPropertySet>();
        AddSeenProperties(*object, *values);
        AddPropertiesOfPart(*object, *values);
        map->SetObjectSet(object, values);
    }
    return map->ToXmlText(true);
}

// Asks first for a place of all the objects together. Any other property can be told for one
// object only, so several objects then give an empty text.
QString CLitVornicAPI::GetPropertyValue(const QString& selection, const QString& name) const {
    const std::int32_t id = CLitPropIDServer::Instance().GetID(name);
    CLitSelection::ObjectList objects = GetUpToDate(selection);
    LitRef<CLitProperty> value = FindPlaceOfWhole(objects, id);
    if (!value) {
        // An object and its solid, in this order, count as one. The solid stays and is the one
        // that is read.
        if (objects.size() == 2 && FindSolidOf(objects.front()) == objects.back())
            objects.erase(objects.begin());
        if (objects.size() != 1) return {};
        value = FindSeenProperty(*objects.front(), id);
    }
    const auto set = LitMake<CLitPropertySet>();
    set->AddProperty(value);
    // Cuts away the element around the set, which leaves the property alone.
    return WritePropertyText(*set)
        .remove(QStringLiteral("<CLitPropertySet>"))
        .remove(QStringLiteral("</CLitPropertySet>"));
}

// True says that the text could be read, not that a value changed.
bool CLitVornicAPI::SetPropertyMap(const QString& propertyMap) {
    if (!m_pVornic) return false;
    const platform::XmlDocument document = ReadScriptText(*this, propertyMap);
    if (!document.documentElement()) return false;
    const auto command = LitMake<CLitCmdChangePropertyMap>(m_pVornic->GetPropertyManager());
    command->GetMap().ReadXml(document.documentElement(), m_pVornic->GetObjGlobalServer());
    for (const auto& [object, values] : command->GetMap().GetObjectSets())
        TakeRealLengths(*object, *values);
    // Goes through the same entries a second time, now for the changes of parts. Entries whose
    // object isn't found are passed over.
    for (const platform::XmlElement& entry : document.documentElement())
        if (const CLitModifiable* const object = FindEntryObject(*m_pVornic, entry))
            LitScriptValues(*m_pVornic, entry).ReadChangesOfPart(*object, command->GetMap());
    TakeLooks(command->GetMap());
    TakeNamedFiles(command->GetMap());
    PublishMoves(*m_pVornic);
    LitTakeAlong(command->GetMap());
    m_pVornic->GetBOMManager()->TakeTextsAlong(command->GetMap());
    RenameAfterText(command->GetMap());
    LitNumberedParts::RenameAlike(command->GetMap());
    // All that was added on the way is in this one command, so it takes effect together.
    PushChange(*m_pVornic, command);
    return true;
}

bool CLitVornicAPI::SetPropertySet(const QString& selection, const QString& propertySet) {
    if (!m_pVornic) return false;
    const LitScriptValues values(*m_pVornic, ReadScriptText(*this, propertySet));
    const auto command = LitMake<CLitCmdChangePropertyMap>(m_pVornic->GetPropertyManager());
    values.ReadFor(SelectionFromText(selection, true)->GetList(), command->GetMap());
    TakeLooks(command->GetMap());
    // Checked after TakeLooks, which may have emptied the map: a script that hands back only what
    // it was told gets false, and no command is pushed.
    if (command->GetMap().IsEmpty()) return false;
    TakeNamedFiles(command->GetMap());
    PublishMoves(*m_pVornic);
    LitTakeAlong(command->GetMap());
    m_pVornic->GetBOMManager()->TakeTextsAlong(command->GetMap());
    RenameAfterText(command->GetMap());
    LitNumberedParts::RenameAlike(command->GetMap());
    PushChange(*m_pVornic, command);
    return true;
}
