/*
 * Inserts a product file into the open document as a group, and lets views exchange one object for
 * another. InsertProduct first looks for a changed product of the same name and file and clones
 * it; otherwise it makes an empty group and has the load-on-demand manager fill it. The group is
 * put into the tree before it is filled, and taken out again if nothing came. Its animation is
 * shifted last, because the tracks must be there by then. Source file and first frame are stored
 * as neutral properties of the group, where later insertions find them.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitTreeReferences.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdChangeTracks.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitProductFile.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"

#include <QCursor>
#include <QGuiApplication>
#include <QScopedValueRollback>
#include <QScopeGuard>

#include <algorithm>
#include <limits>

namespace {

/// The frame at which the animation of an inserted product begins is a value at rest of its group,
/// so that copies and documents have it, too.
/// @{
std::int32_t GetFirstFrameId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Assy.FirstFrame");
    return s_nId;
}

// A missing property, or one of another type, counts as frame 0.
std::int32_t GetFirstFrame(const CLitModifiable& group) {
    const auto* const frame = dynamic_cast<const CLitPropNumerical<std::uint32_t>*>(
        group.GetNeutralProperty(GetFirstFrameId()));
    return frame ? std::int32_t(frame->GetValue()) : 0;
}

void SetFirstFrame(CLitModifiable& group, std::int32_t frame) {
    const auto value = LitMake<CLitPropNumerical<std::uint32_t>>(GetFirstFrameId());
    // The property is unsigned, so a negative frame is raised to 0 before the cast.
    value->SetValue(std::uint32_t(std::max(frame, 0)));
    group.SetNeutralValue(value.get());
}
/// @}

/// The frame of an inserted product's animation that comes to the present one. Its keys may have
/// been moved since it was inserted.
std::int32_t FindBeginning(const CLitModifiable& top, const std::vector<CLitTrack*>& tracks,
                           std::int32_t present) {
    const std::int32_t inserted = GetFirstFrame(top);
    // Frame 0 also stands for a group without the property. Its time is then taken to begin at 0,
    // and the whole animation moves by the present frame.
    if (inserted == 0) return 0;
    std::int32_t earliest = std::numeric_limits<std::int32_t>::max();
    bool isMoved = true;
    bool losesKeys = false;
    for (const CLitTrack* const track : tracks) {
        const CLitKeyMap::Keys& keys = track->GetKeyMap()->GetKeys();
        // Needs at least one key; BeginAnimation has removed the empty tracks before.
        const auto& [first, key] = *keys.begin();
        // The other values don't change with time.
        if (!key->GetValue()->IsAnimatable()) continue;
        earliest = std::min(earliest, first);
        // One track that still begins at the stored frame is enough to show that the keys were not
        // moved as a whole.
        if (first == inserted) isMoved = false;
        // Those at frame 0 stay there.
        const auto next = keys.upper_bound(0);
        // With 50 stored and 20 present, the shift would be -30, and a key at frame 10 would land
        // at -20. As 10 is less than 30, the earliest key is taken as the beginning instead: at 10
        // it gives a shift of +10, and no key falls below 0.
        if (next != keys.end() && next->first < inserted - present) losesKeys = true;
    }
    const bool isKnown = earliest != std::numeric_limits<std::int32_t>::max();
    // Without an animatable track, earliest keeps its start value and must not be used; the stored
    // frame holds then.
    return isKnown && (isMoved || losesKeys) ? earliest : inserted;
}

/// Lets the animation of everything below begin at the present frame.
void BeginAnimation(CLitAssyGroup& top, CLitKeyframer& keyframer) {
    std::vector<CLitAssyNode*> nodes;
    top.CollectNodes(nodes);
    std::vector<CLitTrack*> tracks;
    for (const CLitAssyNode* const node : nodes)
        node->AppendTracks(tracks);
    // What is the same at all times stays so.
    std::erase_if(tracks,
                  [](CLitTrack* track) { return track->IsEmpty() || track->GetOnlyValue(); });
    const std::int32_t present = std::max(std::int32_t(keyframer.GetTime()), 0);
    // Reads the frame stored at the last insertion, so it has to come before SetFirstFrame
    // overwrites it.
    const std::int32_t beginning = FindBeginning(top, tracks, present);
    const std::int32_t offset = present - beginning;
    if (GetFirstFrame(top) != present) SetFirstFrame(top, present);
    if (offset == 0) return;
    // Products nested in this one have a first frame of their own, which moves along with their
    // keys. The top group was already set above.
    for (CLitAssyNode* const node : nodes)
        if (node != &top && node->HasNeutralProperty(GetFirstFrameId()))
            SetFirstFrame(*node, GetFirstFrame(*node) + offset);
    // The objects rest until then. Where the animation comes forward, frame 0 has the values that
    // earlier keys have led to.
    const std::int32_t first = std::max(-offset, 0);
    // With the beginning at 50 and the present at 20, offset is -30 and first is 30. A track
    // without a key at 30 gets one there with its value at that time, and the shift brings it to
    // frame 0. When moving later, first is 0 and a key at 0 holds the objects until the animation
    // begins. Tracks that start exactly at a beginning above 0 need neither, as their first key
    // lands on the present frame.
    for (CLitTrack* const track : tracks)
        if (beginning > 0 && track->GetFirstKeyTime() == beginning)
            continue;
        else if (first == 0)
            track->EnsureKeyAt(0);
        else if (!track->GetKeyMap()->HasKey(first))
            track->GetKeyMap()->AddKeyValue(first, track->GetValueAt(float(first)));
    const auto command = LitMake<CLitCmdChangeKeys>(&keyframer);
    // The keys added above have to exist by now, so that they are part of the shift.
    command->ShiftTracks(tracks, offset);
    command->Apply();
}

/// From which file a product came is such a value, too.
/// @{
std::int32_t GetFileId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Assy.File");
    return s_nId;
}

/// None when nobody knows it.
LitProductFile GetFile(CLitAssyGroup& group, const CLitIOManager& io) {
    // Three sources in order: the stored property, the path the group is an instance of, and what
    // the IO manager noted when it took the group in.
    const auto* const file =
        dynamic_cast<const CLitPropString*>(group.GetNeutralProperty(GetFileId()));
    if (file) return LitProductFile::FromText(file->GetValue());
    const QString path = group.GetAbsoluteInstanceOfPath();
    return LitProductFile(path.isEmpty() ? io.GetTakenIn(group) : path);
}

void SetFile(CLitModifiable& group, const LitProductFile& file) {
    const auto value = LitMake<CLitPropString>(GetFileId());
    value->SetValue(file.ToText());
    group.SetNeutralValue(value.get());
}
/// @}

/// One that came from this file and was changed since: any other is what the file holds.
const CLitKAssyGroup* FindChangedProduct(const CLitVornic& core, const QString& identity,
                                         const LitProductFile& file) {
    const CLitLoadOnDemandManager& demand = *core.GetLoadOnDemandManager();
    const bool isKnown = demand.m_bKnowsProducts;
    CLitAssyRoot& root = *core.GetSceneManager()->GetAssyRoot();
    // The same name can occur more than once, so the namesakes are tried in turn until one fits.
    // An empty identity matches nothing.
    for (CLitAssyNode* node = identity.isEmpty() ? nullptr : root.FindByName(identity); node;
         node = node->GetNextNamesake()) {
        CLitKAssyGroup* const group = node->AsKGroup();
        if (!group || !group->HasChildren()) continue;
        // A group that still refers to its file and has no changes would give the same as loading
        // that file, so it isn't worth copying.
        if (!group->GetInstanceOfPath().isEmpty() && !demand.GetEditedProducts().HasChanges(*group))
            continue;
        const LitProductFile own = GetFile(*group, *core.GetIOManager());
        // A group whose origin is unknown is accepted by its name alone, but just in documents
        // that don't record where products came from.
        if (own.IsSame(file) || (own.IsNone() && !isKnown)) return group;
    }
    return nullptr;
}

/// Annotations in the copy may point at other parts of the source at other times than the present
/// one: their keys then name those of the copy.
void AttachKeys(const CLitAssyGroup& source, CLitAssyGroup& copy) {
    std::vector<CLitAssyNode*> nodes;
    copy.CollectNodes(nodes);
    std::vector<CLitTrack*> tracks;
    for (CLitAssyNode* const node : nodes) {
        // AppendTracks adds to the list, so without this the tracks of earlier nodes would be
        // handled again.
        tracks.clear();
        node->AppendTracks(tracks);
        for (const CLitTrack* const track : tracks) {
            if (!track->GetKeyMap()) continue;
            for (const auto& [time, key] : track->GetKeyMap()->GetKeys()) {
                auto* const value = dynamic_cast<CLitPropAnchor*>(key->GetValue());
                if (!value) continue;
                CLitAssyNode* const owner = LitFindCopy(
                    source, copy, dynamic_cast<const CLitAssyNode*>(value->GetValue().GetOwner()));
                // An owner outside the source has no counterpart in the copy, and the key goes on
                // pointing at it.
                if (!owner) continue;
                CLitAnchor3D anchor = value->GetValue();
                // The flag tells whether the anchor belongs to another node than the one whose
                // track holds the key.
                anchor.SetOwner(owner, owner != node);
                value->SetValue(anchor);
            }
        }
    }
}

} // namespace

// Returns the new group, or null when the document can't take it, the command refuses it or the
// file brings no content. In these cases the tree is left without the new group.
CLitKAssyGroup* CLitSceneManager::InsertProduct(const QString& path, CLitAssyGroup* parent,
                                                const QString& identity, bool anyDocument) {
    CLitIOManager* const io = m_pVornic ? m_pVornic->GetIOManager() : nullptr;
    CLitLoadOnDemandManager* const loader =
        m_pVornic ? m_pVornic->GetLoadOnDemandManager() : nullptr;
    // That sign ends a name in every list of objects.
    if (!m_root || !io || !loader || identity.contains(u'#')) return nullptr;
    const QString document = io->GetDocumentPath();
    if (!anyDocument && CLitIO::GetExtension(document).toLower() != GetProjectExtension()) {
        constexpr int NO_PROJECT = 11426;
        platform::tell(platform::text(NO_PROJECT));
        return nullptr;
    }
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    // Restores the cursor on each way out, the early returns included.
    const auto restoreCursor = qScopeGuard([] { QGuiApplication::restoreOverrideCursor(); });

    // Has to be looked up before the product arrives; the camera is fitted further down, when the
    // new content is in place.
    const LitRef<CLitCameraActor> unprepared = CLitCameraActor::FindUnprepared(*m_pVornic);
    LitRef<CLitKAssyGroup> group;
    const LitProductFile file(path);
    // Searched before the new group gets its name. Later, the search by name could come upon the
    // new group itself.
    const CLitKAssyGroup* const known = FindChangedProduct(*m_pVornic, identity, file);
    BeginClone();
    // A changed product is copied from the tree, since its file doesn't have the changes.
    if (known)
        group = LitClone(*known);
    else
        group = LitMake<CLitKAssyGroup>(m_pVornic);
    EndClone();
    if (known) AttachKeys(*known, *group);
    group->SetName(identity.isEmpty() ? CLitIO::NewIdString() : identity);
    // Else the command would make one up.
    if (!known) group->SetDisplayName(CLitIO::GetFileTitle(path));
    const auto insertion = LitMake<CLitCmdChangeActors>(m_pVornic);
    // Without a parent the product goes directly below the root.
    if (insertion->AddActor(group.get(), parent ? parent : m_root.get()) !=
        CLitCmdChangeActors::LIT_DONE)
        return nullptr;
    insertion->Capture();
    insertion->Apply();
    // Stored before loading, so that the group already carries its origin, and a later insertion
    // of the same file can recognise it.
    SetFile(*group, file);
    if (known) {
        // Nobody edits what is just coming.
        group->SetInstanceLoaded(false);
        LitTreeReferences::MoveIntoCopy(*m_pVornic, *known, *group);
        group->SetInstanceLoaded(true);
        if (group->GetInstanceOfPath().isEmpty()) io->SetTakenIn(*group, path);
    } else {
        group->SetInstance(path, path, true, false);
        group->SetDisplayName(QString()); // for the product to give
        {
            // The loader knows the group as the inserted one just for this block; the former value
            // comes back at its end, before the result is judged.
            const QScopedValueRollback inserted(loader->m_pInserted, group.get());
            const CLitIOManager::InsertionScope losses(*io);
            loader->LoadGroups({group.get()});
        }
        // A group without children means that loading brought nothing. The insertion is undone, so
        // that no empty group stays in the tree.
        if (!group->HasChildren()) {
            insertion->Undo();
            return nullptr;
        }
        const QString name = group->GetDisplayName();
        // A product that gives no name, or just "root" in upper or lower case, is shown under the
        // title of its file.
        if (name.isEmpty() || name.toLower() == u"root")
            group->SetDisplayName(CLitIO::GetFileTitle(path));
        group->AddNeutralProperty(CLitPropIDServer::Instance().GetID(u"Actor.Name"));
        ShowDocument(); // unless one is open
    }
    if (unprepared) unprepared->FitRest();
    if (CLitCommandManager* const commands = m_pVornic->GetCommandManager())
        commands->SetModified();
    if (CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer()) {
        // Only now are the tracks complete, whether cloned or loaded. Before this point there
        // might be nothing to shift.
        BeginAnimation(*group, *keyframer);
        keyframer->SetThumbnailsDone(false); // it may have brought markers
    }
    if (CLitViewportManager* const viewports = m_pVornic->GetViewportManager())
        viewports->RedrawAll(LIT_REDRAW_FULL);
    return group.get();
}

// A null object is passed on to the views as it is. Without a document or viewport manager nothing
// happens.
void CLitSceneManager::ReplaceInViews(CLitModifiable& former, CLitModifiable* object) {
    CLitViewportManager* const viewports = m_pVornic ? m_pVornic->GetViewportManager() : nullptr;
    if (!viewports) return;
    // Views are kept by kind, so each of the four lists has to be fetched; a kind left out here
    // would go on referring to the former object.
    for (const CLitView::Type kind : {CLitView::LIT_VIEW, CLitView::LIT_LAYER,
                                      CLitView::LIT_CAD_VIEW, CLitView::LIT_CAD_PMI_VIEW})
        for (const LitRef<CLitView>& view : viewports->GetViews(kind))
            view->ReplaceObject(former, object);
}
