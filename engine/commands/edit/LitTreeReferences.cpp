/*
 * Keeps values that name objects by identifier right when those identifiers change. The
 * constructors go through objects, their keys and the views while the old identifiers still find
 * their objects, and store a copy of each value, the objects it names and a setter for the place
 * it came from. After the edit, Update writes the values again with the identifiers those objects
 * have by then. MoveIntoCopy takes the same path, but first exchanges objects in the source for
 * their counterparts in the copy.
 */
#include "engine/commands/edit/LitTreeReferences.h"

#include "engine/animation/LitKeyMap.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"

#include <array>

namespace {

std::int32_t GetId(QStringView name) { return CLitPropIDServer::Instance().GetID(name); }

std::int32_t GetCoordinateSystemId() {
    static const std::int32_t s_id = GetId(u"Quotation.Coordonnee.NetGUID");
    return s_id;
}

std::int32_t GetToolTipId() {
    static const std::int32_t s_id = GetId(u"Actor.ToolTip");
    return s_id;
}

/// The parts that a locked lens or a picture of it goes back to, with "#" behind each.
std::int32_t GetLensPartsId() {
    static const std::int32_t s_id = GetId(u"Panel2d.Digger.ListActor");
    return s_id;
}

/// The names of the lines in the bill of materials, and what single parts remember of them.
std::int32_t GetBomTextsId() {
    static const std::int32_t s_id = GetId(u"GroupInfoPropSet");
    return s_id;
}

// Add sends the last of these to AddNames, as its value names objects in its own way; the others
// are strings that NameTargets can read.
const std::array<std::int32_t, 5>& GetReferringIds() {
    static const std::array s_ids{GetId(u"Text.String"), GetToolTipId(), GetCoordinateSystemId(),
                                  GetLensPartsId(), GetBomTextsId()};
    return s_ids;
}

/// The value with the present identifiers of the objects that are found.
QString NameTargets(const CLitPropString& value, const LitFindTarget& find) {
    const QString& text = value.GetValue();
    // An identifier whose object isn't found stays as it is written, so one lost object doesn't
    // spoil the rest of the text.
    const auto name = [&find](const QString& identifier) {
        const CLitModifiable* const target = find(identifier);
        return target ? target->GetIdent() : identifier;
    };
    // Here the whole text is a single identifier.
    if (value.GetID() == GetCoordinateSystemId()) return name(text);
    // With b now called c, "a#b#" becomes "a#c#". The split also yields the empty part behind the
    // last "#", which has to stay in the list so that joining puts that "#" back.
    if (value.GetID() == GetLensPartsId()) {
        QStringList parts = text.split(u'#');
        for (QString& part : parts)
            part = name(part);
        return parts.join(u'#');
    }
    // Text that isn't linked is left alone even if it happens to contain the start of a reference.
    if (!value.IsLinkedText() || !text.contains(LitTextReference::START)) return text;
    return LitMoveTextReferences(text, find, [](const QString& identifier) { return identifier; });
}

/// A tool tip may show something else at the moment, and goes on doing so.
CLitActor* FindToolTipOwner(CLitModifiable& object, std::int32_t id) {
    return id == GetToolTipId() ? dynamic_cast<CLitActor*>(&object) : nullptr;
}

LitRef<CLitProperty> GetPresentValue(CLitModifiable& object, std::int32_t id) {
    // The scene itself knows the system in use.
    if (id == GetCoordinateSystemId()) return {};
    const CLitActor* const owner = FindToolTipOwner(object, id);
    // What the actor shows counts here, not what the property says; without a reference in it
    // there is nothing to follow.
    if (owner && !owner->GetToolTipText().contains(LitTextReference::START)) return {};
    const LitRef<CLitProperty> value = object.GetPropertyById(id);
    // The property lends its type and id, the text comes from the actor.
    if (auto* const text = dynamic_cast<CLitPropString*>(value.get()); text && owner)
        text->SetValue(owner->GetToolTipText());
    return value;
}

void SetPresentValue(CLitModifiable& object, std::int32_t id, CLitProperty& value) {
    // The cast holds because a tool tip gets into m_references only as a CLitPropString, and
    // Update passes on a clone of that.
    if (CLitActor* const owner = FindToolTipOwner(object, id))
        owner->SetToolTipText(static_cast<CLitPropString&>(value).GetValue());
    else if (const LitRef<CLitIModifier> modifier = object.FindModifier(id, true))
        modifier->Apply(&value);
}

std::vector<CLitModifiable*> ListObjects(const CLitVornic& core) {
    std::vector<CLitModifiable*> objects;
    // Without a server the list stays empty. The constructor for the whole document relies on it,
    // as it calls this before its own test.
    if (core.GetObjGlobalServer()) core.GetObjGlobalServer()->CollectByName({}, objects);
    return objects;
}

} // namespace

CLitAssyNode* LitFindCopy(const CLitAssyGroup& source, CLitAssyGroup& copy,
                          const CLitAssyNode* object) {
    if (object == &source) return &copy;
    // Null also for objects outside the source, which tells MoveIntoCopy to leave a reference to
    // them as it is.
    if (!object || !CLitAssyNode::IsInBranch(&source, object)) return nullptr;
    // Cuts off the identifier of the source and one separator. For a source A/B and an object
    // A/B/C, sliced(4) leaves C, which is then looked for below the copy. The copy must therefore
    // have the same names inside as the source.
    return copy.FindByPath(object->GetIdent().sliced(source.GetIdent().size() + 1));
}

LitTreeReferences::LitTreeReferences(CLitVornic& core, const std::vector<CLitModifiable*>& objects)
    : m_core(core) {
    // AddTarget uses the server without a test of its own, so nothing may be added if there is
    // none.
    if (!core.GetObjGlobalServer()) return;
    for (CLitModifiable* const object : objects)
        AddObject(*object);
}

LitTreeReferences::LitTreeReferences(CLitVornic& core)
    : LitTreeReferences(core, ListObjects(core)) {
    // Tested again, since a return from the other constructor doesn't keep this body from running.
    if (!core.GetObjGlobalServer()) return;
    if (const CLitViewportManager* const viewports = core.GetViewportManager())
        for (const std::int32_t kind : {CLitView::LIT_VIEW, CLitView::LIT_LAYER,
                                        CLitView::LIT_CAD_VIEW, CLitView::LIT_CAD_PMI_VIEW})
            for (const LitRef<CLitView>& view : viewports->GetViews(kind))
                AddView(*view);
    // Added apart from the views that the viewport manager lists by kind.
    if (core.GetViewOfAnimation()) AddView(*core.GetViewOfAnimation());
}

LitTreeReferences::~LitTreeReferences() = default;

// A value can be present, at rest and in each key of a track, and each place gets its own setter.
// The setters hold the object by plain reference, so it has to live until Update is done.
void LitTreeReferences::AddObject(CLitModifiable& object) {
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object);
    const bool isProduct = group && !group->HasKind(LIT_KINDS_SPECIAL | LIT_KIND_PUBLICATION);
    for (const std::int32_t id : GetReferringIds()) {
        // Most objects are parts, and have nothing else.
        if (isProduct && id != GetToolTipId()) continue;
        Add(GetPresentValue(object, id).get(), [&object, id](const LitRef<CLitProperty>& value) {
            SetPresentValue(object, id, *value);
        });
        Add(object.GetNeutralProperty(id),
            [&object](const LitRef<CLitProperty>& value) { object.SetNeutralValue(value.get()); });
        const CLitTrack* const track = object.GetTrack(id);
        if (!track || !track->GetKeyMap()) continue;
        for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
            Add(key->GetValue(),
                [key](const LitRef<CLitProperty>& value) { key->SetValue(value); });
    }
}

// Covers three stores with different ways back: the records of objects, the set for the viewport
// and the sets for lenses.
void LitTreeReferences::AddView(CLitView& view) {
    for (const auto& [object, set] : view.GetPropertyMap(true).GetObjectSets())
        AddRecords(view, *object, set.get());
    // The first viewport stands for the object of this set, also when the setter writes the record
    // back. Without a viewport the set is passed over.
    if (CLitViewport* const viewport = m_core.GetFirstViewport())
        AddRecords(view, *viewport, view.GetSet(CLitView::LIT_VIEWPORT));
    for (const CLitView::Part part : CLitView::LENS_PARTS)
        if (const CLitPropertySet* const lens = view.GetSet(part))
            Add(lens->FindProperty(GetLensPartsId()),
                [&view, part](const LitRef<CLitProperty>& value) {
                    // Fetches the set when the setter runs, not when it is made, so that other
                    // changes to it in the meantime are kept. A changed copy then replaces it as a
                    // whole.
                    const auto changed = LitMake<CLitPropertySet>(*view.GetSet(part));
                    changed->RemoveProperty(GetLensPartsId());
                    changed->SetProperty(value);
                    view.SetSet(part, *changed);
                });
}

void LitTreeReferences::AddRecords(CLitView& view, CLitModifiable& object,
                                   const CLitPropertySet* records) {
    if (!records) return;
    for (const std::int32_t id : GetReferringIds())
        if (const CLitProperty* const record = records->FindProperty(id))
            Add(record, [&view, &object, id](const LitRef<CLitProperty>& value) {
                // Goes through SetRecord, not into the set that was read, so the view itself takes
                // in the change.
                view.SetRecord(object, id, value);
            });
}

void LitTreeReferences::Add(const CLitProperty* value, const Setter& set) {
    if (value && value->GetID() == GetBomTextsId()) return AddNames(*value, set);
    const auto* const text = dynamic_cast<const CLitPropString*>(value);
    if (!text || text->GetValue().isEmpty()) return;
    bool hasTarget = false;
    // One pass does two things: AddTarget remembers the object behind each identifier, and the
    // result is the text as it would be written now, against which Update compares.
    const QString present = NameTargets(*text, [&](const QString& identifier) {
        CLitModifiable* const target = AddTarget(identifier);
        hasTarget |= target != nullptr;
        return target;
    });
    // Text that names no known object can't change by an edit of the tree, and isn't kept. The
    // clone stays as it was, whatever happens to the original.
    if (hasTarget) m_references.push_back({LitClone(*text), present, set});
}

void LitTreeReferences::AddNames(const CLitProperty& value, const Setter& set) {
    const auto* const names = dynamic_cast<const LitINamesObjects*>(&value);
    if (!names) return;
    // Most views have the same as the document.
    if (m_names.empty() || !m_names.back().m_value->IsEqual(&value)) {
        // Called only to have AddTarget see each identifier; the value it returns isn't needed
        // yet.
        names->MakeMoved([this](const QString& identifier) { return AddTarget(identifier); });
        m_names.push_back({LitClone(value), {}});
    }
    // An equal value right after the former one shares its entry, so Update has to work it out
    // only once for all these setters.
    m_names.back().m_setters.push_back(set);
}

CLitModifiable* LitTreeReferences::AddTarget(const QString& identifier) {
    CLitModifiable* const target = m_core.GetObjGlobalServer()->FindModifiable(identifier);
    // The key is the identifier as written in the value, which Update looks up again after the
    // object has got another one.
    if (target) m_targets.emplace(identifier, target);
    return target;
}

CLitModifiable* LitTreeReferences::FindTarget(const QString& identifier) const {
    const auto found = m_targets.find(identifier);
    CLitModifiable* const target = found == m_targets.end() ? nullptr : found->second.get();
    auto* const node = dynamic_cast<CLitAssyNode*>(target);
    // A node that is no longer in a tree counts as not found, so texts keep the identifier they
    // had for it.
    return node && !node->GetAssyRoot() ? nullptr : target;
}

// To be called after the edit, when the objects have their new identifiers.
void LitTreeReferences::Update() const {
    const auto find = [this](const QString& identifier) { return FindTarget(identifier); };
    for (const auto& [value, former, set] : m_references) {
        const QString text = NameTargets(*value, find);
        // Compared with the text worked out before the edit, not with the original one. Values
        // whose objects keep their identifiers are thus not set at all, which spares records and
        // keys needless changes.
        if (text == former) continue;
        const LitRef<CLitPropString> moved = LitClone(*value);
        moved->SetValue(text);
        set(moved);
    }
    // Each setter gets a clone of its own, so that no two places share one value. If MakeMoved
    // returns null, nothing is set.
    for (const auto& [value, setters] : m_names)
        if (const LitRef<CLitProperty> moved =
                dynamic_cast<const LitINamesObjects&>(*value).MakeMoved(find))
            for (const Setter& set : setters)
                set(LitClone(*moved));
}

// Nodes in a copy still name objects in the source. If A is copied to B, a text in B that names
// A/x is to name B/x, while one that names C/y outside the source stays. The copy has to be in the
// tree by now, as FindTarget passes over nodes without a root.
void LitTreeReferences::MoveIntoCopy(CLitVornic& core, const CLitAssyGroup& source,
                                     CLitAssyGroup& copy) {
    std::vector<CLitAssyNode*> nodes;
    copy.CollectNodes(nodes);
    LitTreeReferences references(core, {nodes.begin(), nodes.end()});
    // Only the objects are exchanged; the keys remain the old identifiers, by which Update finds
    // them.
    for (auto& [identifier, target] : references.m_targets)
        if (CLitAssyNode* const own =
                LitFindCopy(source, copy, dynamic_cast<CLitAssyNode*>(target.get())))
            target = own;
    // Lives to the end of the method and so covers everything that Update sets.
    const LitUntrackedChange noKeys(core.GetKeyframer(), false);
    references.Update();
}
