/*
 * Reads queued model files into the open document and brings its views, selection and observers up
 * to date with them. Readers and the geometry loader are plugged in through registrars, so nothing
 * here depends on a particular format. UpdateScene drives one pass: LoadAndShow empties the queue,
 * TakeIn files the new actors, geometry is fetched for those that are seen, changes are published
 * and the view is built. An Update object carries the findings of each step to the later ones. The
 * order matters, as visibility has to be settled before actors are filed, and observers hear of
 * the end after m_bUpdating has been cleared.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/commands/edit/LitRestAsLeft.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCuttingTimes.h"
#include "engine/document/core/LitIBOM.h"
#include "engine/document/core/LitProjectPropSet.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitDocumentSetUp.h"
#include "engine/document/scenemanager/LitIEnvironment.h"
#include "engine/document/scenemanager/LitModelReaders.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitActorFactory.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/actor/LitGivenLook.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitLinkedDocuments.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitFileKinds.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitProjectSet.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitLinkManager.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "platform/Memory.h"
#include "platform/Prompts.h"
#include "sgl/nodes/sglScene.h"

#include <QFileInfo>
#include <QHash>
#include <QScopeGuard>

#include <algorithm>
#include <iterator>
#include <optional>

namespace {

// Built on first use, so a registrar constructed during static initialisation finds a ready table
// whatever order the source files are initialised in.
QHash<QString, LitModelReader>& GetReaders() {
    static QHash<QString, LitModelReader> readers;
    return readers;
}

// Null until a registrar sets it; LitLoadGeometry then returns without touching the actors.
LitGeometryLoader& GetGeometryLoader() {
    static LitGeometryLoader loader = nullptr;
    return loader;
}

/// What joins the document may have its lights and cutting planes, too, as another version of it
/// does. They would light and cut a second time, so they are seen in the views that come with them
/// alone.
void HideKnownEffects(const CLitAssyGroup& root, const LitModelLoad& load) {
    for (CLitAssyNode* const node : load.m_branches) {
        CLitActor* const actor = node->AsActor();
        if (!actor || !(actor->IsLight() || actor->IsCuttingPlane())) continue;
        const QString name = actor->GetName();
        // The pairs lead from the name an actor bears now (second) to the one to look for in the
        // tree (first). With the pair ("Sun", "Sun 2"), an actor called "Sun 2" is looked up as
        // "Sun"; an actor without a pair is looked up by its own name.
        const auto inFile = std::ranges::find(load.m_nodeNames, name,
                                              [](const auto& names) { return names.second; });
        const CLitAssyNode* const known =
            root.FindChild(inFile == load.m_nodeNames.end() ? name : inFile->first);
        // The search may come upon the actor itself, which must not hide itself. The class has to
        // match as well, so a part that merely shares the name of a light doesn't hide it.
        if (known && known != actor && known->GetClassName() == actor->GetClassName())
            actor->SetVisibilityState(LIT_INVISIBLE, true);
    }
}

/// What joins the document looks as it did alone, whatever look the whole of it was given.
void KeepLook(const std::vector<CLitAssyNode*>& branches) {
    // Works in two passes: the colour and alpha that each group among the branches has of its own
    // are gathered first, then LitNoteGiven works on the whole map, and the second pass picks the
    // given values out of it.
    CLitPropIDServer& ids = CLitPropIDServer::Instance();
    CLitPropertyMap looks;
    for (CLitAssyNode* const node : branches)
        if (CLitAssyGroup* const group = node->AsGroup())
            for (const QStringView name : {u"Actor.Color", u"Actor.Alpha"})
                if (const LitRef<CLitProperty> own = group->GetPropertyById(ids.GetID(name)))
                    looks.SetProperty(group, own);
    LitNoteGiven(looks);
    for (const auto& [object, values] : looks.GetObjectSets())
        for (const QStringView name : {LIT_COLOR_GIVEN, LIT_ALPHA_GIVEN})
            if (const CLitProperty* const given = values->FindProperty(ids.GetID(name))) {
                // The neutral value is replaced before the reset, so that the reset leads to the
                // noted look and not to the former neutral one.
                object->SetNeutralValue(given);
                object->ResetToNeutral(given->GetNameID());
            }
}

/// Other documents may come with cutting planes of their own, which take no place from those of the
/// document: without room for them they rest hidden.
void HideSurplusPlanes(const CLitViewportManager& viewports, const LitActorList& taken,
                       bool areOthers) {
    // Planes of the document itself are counted in the first pass and the others only afterwards,
    // so the order of the list gives no inner plane precedence. If the limit were 6, with 4 planes
    // in room and 1 of the document's own, the count would be 5: the first inner plane makes 6 and
    // stays, the next makes 7 and is hidden.
    LitActorList inner;
    std::size_t count = LitGetPlanesInRoom(viewports).size();
    for (CLitActor* const plane : taken) {
        // Planes that are hidden already, or that need no room by their cutting times, neither
        // count nor get changed.
        if (!plane->IsCuttingPlane() || !plane->IsVisible() || !LitCuttingTimes(*plane).NeedsRoom())
            continue;
        if (areOthers || LitIsInLinkedDocument(*plane))
            inner.push_back(plane);
        else
            ++count;
    }
    for (CLitActor* const plane : inner)
        if (++count > CLitViewportManager::MOST_CUTTING_PLANES)
            plane->SetVisibilityState(LIT_INVISIBLE, true);
}

/// The ghosts among the actors are ordinary ones as long as this lives: what a document gives them
/// is their look then, and being a ghost only covers it.
class UncoveredGhosts {
public:
    UncoveredGhosts(CLitVornic& core, const LitActorList& actors) : m_core(core) {
        // The destructor uses both the viewport manager and the root. Without either of them the
        // list stays empty, and the destructor then does nothing.
        if (!core.GetViewportManager() || !core.GetSceneManager()->GetAssyRoot()) return;
        std::ranges::copy_if(actors, std::back_inserter(m_ghosts), [](const CLitActor* actor) {
            return actor->GetVisibilityMode() == LIT_MODE_GHOSTED;
        });
        for (CLitActor* const ghost : m_ghosts)
            ghost->SetVisibilityMode(LIT_MODE_SHOWN);
    }
    // A copy would turn the same actors into ghosts a second time, and possibly too early, when it
    // is destroyed.
    UncoveredGhosts(const UncoveredGhosts&) = delete;
    ~UncoveredGhosts() {
        if (m_ghosts.empty()) return;
        // They take the colours of their geometry.
        m_core.GetSceneManager()->GetAssyRoot()->PublishChanges();
        // The mode is given back through the viewport manager rather than on each actor, so the
        // viewports take part in the change.
        m_core.GetViewportManager()->SetActorsVisibilityMode(m_ghosts, LIT_MODE_GHOSTED);
    }

private:
    CLitVornic& m_core;
    LitActorList m_ghosts;
};

} // namespace

// No extensions at all means the fallback reader, filed under the empty key. Extensions have to be
// given in lower case and without the dot, since OpenFileByType looks them up that way. A later
// registration for the same extension replaces the earlier one.
LitModelReaderRegistrar::LitModelReaderRegistrar(const QStringList& extensions,
                                                 LitModelReader reader) {
    for (const QString& extension : extensions.isEmpty() ? QStringList(QString()) : extensions)
        GetReaders().insert(extension, reader);
}

// Swaps the new loader in and keeps the former one for the destructor. Nested registrars therefore
// have to end in the reverse order of their construction, or a loader that was already withdrawn
// comes back.
LitGeometryLoaderRegistrar::LitGeometryLoaderRegistrar(LitGeometryLoader loader)
    : m_pFormer(std::exchange(GetGeometryLoader(), loader)) {}
LitGeometryLoaderRegistrar::~LitGeometryLoaderRegistrar() { GetGeometryLoader() = m_pFormer; }

// Loads geometry for actors of one document: the core is taken from the first actor and used for
// all of them. Afterwards each outcome is noted with the load-on-demand manager, and actors left
// without geometry are reported.
void LitLoadGeometry(const LitActorList& actors, LitActorList& completed) {
    const LitGeometryLoader loader = GetGeometryLoader();
    if (!loader || actors.empty() || !actors.front()->GetVornic()) return;
    CLitVornic& core = *actors.front()->GetVornic();
    // Lives until the function returns, so the ghosts are covered again only after the loader has
    // given them their look.
    const UncoveredGhosts ghosts(core, actors);
    // An actor with geometry has no reference any more.
    std::vector<QString> places;
    for (const CLitActor* const actor : actors)
        places.push_back(CLitLoadOnDemandManager::GetGeometryPlace(*actor));
    loader(actors, completed);

    CLitLoadOnDemandManager* const demand = core.GetLoadOnDemandManager();
    for (std::size_t i = 0; demand && i < actors.size(); ++i) {
        const CLitActor& actor = *actors[i];
        demand->NoteRead(places[i], actor.GetGeode());
        // What was wanted at once has been told of when the document was read.
        if (actor.GetGeode() || actor.IsUpdateEnabled()) continue;
        const QString& file = actor.GetSourceFile();
        // The line break keeps this key apart from the plain file name, so "already reported"
        // doesn't mix with "could not be read". Three actors lacking geometry from the same file
        // give one message: the first notes the key as failed, and the other two find it.
        const QString told = file + u'\n';
        if (demand->HasFailed(told)) continue;
        demand->NoteRead(told, false);
        const QString own =
            core.GetIOManager() ? core.GetIOManager()->GetGeometryFile() : QString();
        // With a source file the message names that file as the one lacking; without one it names
        // the geometry file of the document itself.
        LitReportFileError(
            &core, file.isEmpty() ? LIT_FILE_WITHOUT_GEOMETRY : LIT_FILE_LACKS_OTHER,
            {core.GetDocumentPath(), file.isEmpty() ? CLitIO::GetFileName(own) : file});
    }
}

void CLitSceneManager::QueueModel(const QString& path) { QueueModel(LitModelAttributes{path, {}}); }

// Empty paths and paths already waiting are dropped. The first entry wins, so the attributes of a
// later one with the same path are not taken over. Paths are compared as spelt.
void CLitSceneManager::QueueModel(const LitModelAttributes& model) {
    const bool queued = std::any_of(m_queue.begin(), m_queue.end(), [&](const auto& other) {
        return other.m_path == model.m_path;
    });
    if (!model.m_path.isEmpty() && !queued) m_queue.push_back(model);
}

// Picks the reader by extension, runs it and notes the outcome with the managers that keep track
// of files. The result is null if there is no reader, if the file has already failed in the
// current error scope, or if the reader itself fails.
std::unique_ptr<CLitDBRoot> CLitSceneManager::OpenFileByType(LitModelLoad& load) {
    const QString extension = QFileInfo(load.m_model.m_path).suffix().toLower();
    const auto& readers = GetReaders();
    // "Gear.STEP" is looked up as "step"; if nobody registered that, the fallback reader takes it,
    // and if there is none the reader is null.
    const LitModelReader reader = readers.value(extension, readers.value(QString()));
    // What has a parent was named by a document, unless the user has just chosen it.
    const QString& path = load.m_model.m_path;
    CLitIOManager* const io = m_pVornic ? m_pVornic->GetIOManager() : nullptr;
    if (io && (!load.m_pParent || platform::wasChosen(LitGetRealPath(path))))
        io->GetFileOrigins().AddOpened(path);
    CLitLoadOnDemandManager* const demand =
        m_pVornic ? m_pVornic->GetLoadOnDemandManager() : nullptr;
    // A new document starts afresh: files that failed for the former one may be tried and reported
    // again.
    if (demand && load.m_bAsDocument) demand->ForgetFailures();
    QSet<QString>* const unread =
        load.m_pParent ? LitFileErrorScope::GetUnread(m_pVornic) : nullptr;
    // A part used in many places of an assembly is tried once if it can't be read; its other uses
    // fail at once without opening the file.
    const bool isTried = unread && unread->contains(path);
    std::unique_ptr<CLitDBRoot> result = reader && !isTried ? reader(*this, load) : nullptr;
    if (unread && !result) unread->insert(path);
    if (io && result) io->GetFileOrigins().AddContent(path);
    if (demand && load.m_pParent) demand->NoteRead(path, result != nullptr);
    CLitScenarioManager* const scenarios = m_pVornic ? m_pVornic->GetScenarioManager() : nullptr;
    // The scenario manager hears of failures too, as false, so it isn't left waiting for the
    // animation of a part that didn't come.
    if (scenarios && load.m_pParent)
        scenarios->NoteProduct(*load.m_pParent, result && load.m_bAnimationRead);
    // Cleared after the reader has run, whether it succeeded or not, so the next load doesn't find
    // the pending set of this one.
    if (load.m_bAsDocument) CLitProjectSet::Pending() = nullptr;
    return result;
}

/// What an update has loaded so far.
struct CLitSceneManager::Update {
    std::vector<CLitAssyNode*> m_branches;
    LitActorList m_actors;
    // Stays false if every queued file failed; LoadAndShow then leaves history, keyframer and
    // shown document alone.
    bool m_bLoaded = false;
    /// The document itself, not only what joins it.
    bool m_bDocument = false;
    bool m_bSelectionGroups = false;
    /// The document is a model of another program.
    QString m_foreignModel;
};

// Does nothing while an update is running, so a call from an observer or a reader can't start a
// second one inside it. What was queued meanwhile waits for the next call. None of the parameters
// has an effect.
void CLitSceneManager::UpdateScene(const QString& /*secondPath*/, int /*flag*/, int /*option*/) {
    if (!m_pVornic || m_bUpdating) return;
    Update update;
    {
        m_bUpdating = true;
        // The end is told on every way out.
        const auto end = qScopeGuard([&] {
            // The flag falls before the observers are told, so that they may start another update
            // or refresh the scene.
            m_bUpdating = false;
            NotifySceneUpdated(update.m_actors);
        });
        LoadAndShow(update);
        OnSceneUpdated();
        if (!update.m_foreignModel.isEmpty() &&
            CLitPreferences::GetInstance().GetIOVRKAlwaysGenerated())
            SavePackageBeside(update.m_foreignModel);
    }
    // The document is at work behind the agreement.
    const CLitIOManager* const io = m_pVornic ? m_pVornic->GetIOManager() : nullptr;
    // Reached after the guard above has run, so m_bUpdating is already false while the user is
    // being asked.
    const LitSignature signature = io ? io->m_record.m_signature : LitSignature();
    if (update.m_bDocument && signature.m_bOn &&
        (signature.m_nMode == LitSignature::LIT_AGREEMENT_ASK ||
         signature.m_nMode == LitSignature::LIT_AGREEMENT_SHOW))
        ConfirmAgreement(); // whatever the answer
}

// Does the work of one update with redraws locked. Early steps settle what the later ones rely on:
// the branches are loaded, then filed, then completed with geometry, and only then are bounds and
// the default view worked out.
void CLitSceneManager::LoadAndShow(Update& update) {
    m_bSceneReady = false;
    // The outline thread must not run while the tree changes under it; it is started again once
    // the scene is complete.
    StopOutlineThread();
    CLitViewportManager* const viewports = m_pVornic->GetViewportManager();
    if (viewports) viewports->PushRedrawLockAll(true);
    const auto unlock = qScopeGuard([&] {
        if (!viewports) return;
        // The lock is taken off before the redraw is asked for, and on every way out, so the
        // viewports show the result in one go.
        viewports->PopRedrawLockAll();
        viewports->RedrawAll(LIT_REDRAW_FULL);
    });
    Send(&CLitIObsSceneManager::OnUpdateBegin, this);

    CreateScene();
    LitSetUpDocument(*m_pVornic);
    // Looked for before anything is loaded and held by reference, so it is still there after the
    // models have come in.
    const LitRef<CLitCameraActor> unprepared = CLitCameraActor::FindUnprepared(*m_pVornic);
    LoadQueuedModels(update);
    TakeIn(update.m_branches, update.m_actors);
    LitRestAsLeft(update.m_actors);
    const LitFileErrorScope errors(*m_pVornic);
    // What isn't seen waits on.
    if (!CLitActorFactory::IsGeometryWanted(*m_pVornic, {})) LoadShownActors(update.m_actors);
    FileOwnActors();
    UpdateChangedScene();
    BuildDefaultView();
    m_bSceneReady = true;
    if (viewports) viewports->RefreshRenderers();
    if (update.m_bLoaded) {
        // Read before ShowDocument, so it tells whether a document was shown before this load.
        const bool isNew = update.m_bDocument || !m_bDocumentShown;
        m_bAwaitsParts |= update.m_bDocument && m_root && m_root->HasChildren();
        ShowDocument();
        if (unprepared && !isNew) unprepared->FitRest();
        CLitCommandManager* const commands = m_pVornic->GetCommandManager();
        // A document just opened has nothing to undo; one that others join has more to save.
        if (commands && isNew) commands->ClearHistory();
        if (commands && !update.m_bDocument) commands->SetModified();
        if (CLitKKeyframer* keyframer = m_pVornic->GetKeyframer())
            keyframer->SetThumbnailsDone(false);
    }
    StartOutlineThread();
    NotifyViewsLoaded();
    NotifyLoaded(update.m_bSelectionGroups,
                 update.m_bLoaded ? std::optional(LIT_LOADED_MODELS) : std::nullopt);
}

// Puts the package next to the model under the same base name: "/work/gear.v2.step" gives
// "/work/gear.v2." and the package extension, as only the last suffix is cut off. A package that
// already stands for the model isn't written again, and the mark is set only if saving succeeded.
void CLitSceneManager::SavePackageBeside(const QString& modelPath) {
    const QFileInfo model(modelPath);
    const QString target =
        model.path() + u'/' + model.completeBaseName() + u'.' + GetPackageExtension();
    if (!LitDoesPackageStandFor(target, modelPath) && SaveCopy(target)) LitMarkGenerated(target);
}

// Families are announced after every update, groups only if a file brought some. Without a code
// nothing was loaded, and the observers of the file manager hear nothing.
void CLitSceneManager::NotifyLoaded(bool selectionGroups, std::optional<LitLoadCode> code) {
    if (CLitKSelectionManager* selection = m_pVornic->GetSelectionManager()) {
        CLitFList<CLitSelection>* const groups = &selection->GetGroups();
        if (selectionGroups)
            selection->Send(&CLitIObsSelection::OnSelectionGroupsChanged, selection, groups);
        selection->Send(&CLitIObsSelection::OnFamiliesChanged, selection, groups);
    }
    CLitObject* const io = m_pVornic->GetObject<CLitIOManager>();
    if (auto* news = dynamic_cast<CLitDispatcher<CLitIObsIOManager>*>(io); news && code)
        news->Send(&CLitIObsIOManager::OnDocumentLoaded, io, std::uint32_t(*code));
}

// Reads the whole queue; a file that fails is skipped and the rest goes on. The first one read
// into an empty scene becomes the document and the others join it.
void CLitSceneManager::LoadQueuedModels(Update& update) {
    const bool wasEmpty = m_root && !m_root->HasChildren();
    CLitViewportManager* const viewports = m_pVornic->GetViewportManager();
    CLitCameraActor* const camera =
        m_bDocumentShown && viewports ? viewports->GetCameraActor() : nullptr;
    if (!m_queue.empty()) platform::makeRoom();
    // The queue is emptied before the first file is read, so models queued by a reader wait for
    // the next update instead of changing the list being walked.
    for (const LitModelAttributes& model : std::exchange(m_queue, {})) {
        LitModelLoad load;
        load.m_model = model;
        // With A, B and C queued for an empty scene and A unreadable, m_bLoaded is still false
        // when B comes, so B becomes the document and C joins it.
        load.m_bAsDocument = wasEmpty && !update.m_bLoaded;
        // How a template is seen says nothing of the parts that come into it.
        const LitRef<CLitPropertySet> formerView(
            load.m_bAsDocument && camera ? camera->GetNeutralSet() : nullptr);
        if (formerView) camera->SetNeutralSet(nullptr);
        // Lasts to the end of this turn of the loop, so it also covers the hiding of effects and
        // the keeping of looks below.
        std::optional<CLitIOManager::InsertionScope> insertion;
        if (CLitIOManager* const io = m_pVornic->GetIOManager(); io && !load.m_bAsDocument)
            insertion.emplace(*io);
        if (!OpenFileByType(load)) {
            // The file brought nothing to take the template's place, so the camera gets its former
            // neutral view back.
            if (formerView) camera->SetNeutralSet(formerView);
            continue;
        }
        if (!load.m_bAsDocument && m_root) {
            HideKnownEffects(*m_root, load);
            KeepLook(load.m_branches);
        }
        update.m_bLoaded = true;
        update.m_bDocument |= load.m_bAsDocument;
        update.m_bSelectionGroups |= load.m_bSelectionGroups;
        if (load.m_bForeignFormat && load.m_bAsDocument) update.m_foreignModel = model.m_path;
        update.m_branches.insert(update.m_branches.end(), load.m_branches.begin(),
                                 load.m_branches.end());
    }
    // Files are read by many threads, each with its buffers.
    if (update.m_bLoaded) platform::releaseFreeMemory();
}

// Files the actors of the new branches with viewports, animation, selection and links. Actors
// already in the list are kept but not handled again, and branches that aren't groups are passed
// over.
void CLitSceneManager::TakeIn(const std::vector<CLitAssyNode*>& branches, LitActorList& actors) {
    const std::size_t known = actors.size();
    for (CLitAssyNode* branch : branches) {
        CLitAssyGroup* const group = branch->AsGroup();
        if (!group) continue;
        // Visibility is settled before the actors are used, as everything below sorts them by
        // IsVisible.
        group->PropagateVisibility(group->GetVisibilityAtRest());
        group->CollectActors(actors);
    }
    const LitActorList taken(actors.begin() + std::ptrdiff_t(known), actors.end());
    if (taken.empty() || !m_pVornic) return;
    // Has to come before the actors are sorted, so that a plane hidden for want of room is neither
    // added to the scene nor to the cutting planes.
    if (const CLitViewportManager* const viewports = m_pVornic->GetViewportManager())
        HideSurplusPlanes(*viewports, taken, m_bDocumentShown);
    for (CLitActor* actor : taken) {
        if (actor->IsVisible())
            AddActor(actor);
        else
            RemoveActor(actor);
    }
    if (CLitViewportManager* viewports = m_pVornic->GetViewportManager()) {
        viewports->AddActorsToVisibilitySets(taken);
        for (CLitActor* actor : taken)
            if (actor->IsCuttingPlane() && actor->IsVisible()) viewports->AddCuttingPlane(actor);
        // Made and destroyed on the spot for its effect: actors that arrived as ghosts are shown,
        // changes are published, and the viewport manager then makes them ghosts itself.
        const UncoveredGhosts ghosts(*m_pVornic, taken);
    }
    // While a view is shown, the animation waits with what it had before they came.
    if (CLitView* const animation = m_pVornic->GetViewOfAnimation())
        for (CLitActor* const actor : taken)
            animation->AddActorByVisibility(*actor);
    // Families and links take them in; nobody else hears of added actors while a document is
    // loaded.
    if (CLitKSelectionManager* const selection = m_pVornic->GetSelectionManager())
        selection->OnActorsAdded(this, taken);
    if (CLitLinkManager* const links = m_pVornic->GetLinkManager())
        links->OnActorsAdded(this, taken);
}

// Tells the selection manager of the camera, compass and ground, which come from the viewport and
// scene managers and not from a loaded branch. It runs in every update, so the same actors are
// passed repeatedly.
void CLitSceneManager::FileOwnActors() {
    CLitKSelectionManager* const selection = m_pVornic->GetSelectionManager();
    const CLitViewportManager* const viewports = m_pVornic->GetViewportManager();
    if (!selection || !viewports) return;
    LitActorList actors{viewports->GetCameraActor()};
    actors.push_back(dynamic_cast<CLitActor*>(GetCompassObject()));
    if (GetEnvironment())
        actors.push_back(dynamic_cast<CLitActor*>(GetEnvironment()->GetGroundObject()));
    selection->OnActorsAdded(this, actors);
}

// Fetches geometry only for actors that are visible, have none yet and refer to some outside
// place. Those the loader completes are then added to the scene.
void CLitSceneManager::LoadShownActors(const LitActorList& actors) {
    LitActorList shown, completed;
    std::ranges::copy_if(actors, std::back_inserter(shown), [](const CLitActor* actor) {
        return actor->IsVisible() && !actor->GetGeode() && !actor->GetExternalReference().isEmpty();
    });
    LitLoadGeometry(shown, completed);
    AddActors(completed);
}

// Brings the tree up to date in two rounds. The first publishes what changed, so special actors
// can read current anchors; moving them changes the tree again, which the second publishes.
// Pending changes are applied last, on settled positions.
void CLitSceneManager::UpdateChangedScene() {
    m_bNodesChanged = false;
    InvalidateBounds();
    if (!m_root) return;
    m_root->PublishChanges();
    const LitActorList special = GetActors(LitActorCategory::LIT_SPECIAL);
    for (CLitActor* actor : special)
        actor->UpdateFromAnchors();
    // Annotations have followed the parts that moved.
    m_root->PublishChanges();
    for (CLitActor* actor : special)
        if (actor->WaitsForSceneUpdate()) actor->ApplyPendingChanges();
    // Cleared once more, since the steps above may have marked nodes as changed themselves.
    m_bNodesChanged = false;
}

// Left out during an update, which calls UpdateChangedScene itself and redraws when its lock ends.
void CLitSceneManager::RefreshScene() {
    if (!m_pVornic || !m_pVornic->GetCurrentViewport() || m_bUpdating) return;
    UpdateChangedScene();
    m_pVornic->GetViewportManager()->RedrawAll(LIT_REDRAW_FULL);
}

void CLitSceneManager::RefreshUnitAnnotations() {
    if (!m_pVornic) return;
    for (CLitActor* actor : GetActors(LitActorCategory::LIT_TEXTS)) {
        // A text in another unit may take more or less room, so its old bound can't be kept.
        actor->InvalidateBound();
        MarkForRefresh(actor);
    }
    // The marked texts are refreshed together here, before the property display and the redraw.
    RefreshMarkedItems();
    if (CLitKPropertyManager* properties = m_pVornic->GetPropertyManager())
        properties->RefreshSelection();
    m_pVornic->RedrawAll();
}

void CLitSceneManager::NotifySceneUpdated(const LitActorList& loaded) {
    // The list goes by reference and belongs to the running UpdateScene; an observer that needs it
    // later has to copy it.
    Send(&CLitIObsSceneManager::OnUpdateEnd, this, std::cref(loaded));
    if (auto* bom = m_pVornic ? m_pVornic->GetInterface<CLitIBOM>() : nullptr)
        bom->NotifyColumnsAndSort();
}
