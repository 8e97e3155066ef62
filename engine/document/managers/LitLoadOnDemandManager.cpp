/*
 * Brings documents and geometry into the scene when they are wanted, and lets geometry go again.
 * The public ways to load gather unread groups and actors without geometry for Load, which reads
 * the documents first and the geometry after them. UnloadGroups keeps the tree and leaves in each
 * stripped actor a reference by which Load can find the geometry again. Both work inside an
 * Operation, whose busy flag keeps them from nesting. Places that couldn't be read are remembered
 * with the time of their file, so that views try them again only once the file has changed.
 */
#include "engine/document/managers/LitLoadOnDemandManager.h"

#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/document/scenemanager/LitModelReaders.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/settings/preferences/LitDataPathSet.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/net/LitURI.h"
#include "sgl/base/LitUserData.h"
#include "sgl/nodes/sglGeode.h"

#include <QCursor>
#include <QFileInfo>
#include <QGuiApplication>
#include <QScopedValueRollback>

#include <unordered_set>

static const LitManagerRegistrar<CLitLoadOnDemandManager, CLitIObsLoadOnDemandManager>
    s_loadOnDemandManagerRegistrar;

/// The time in which parts come or go; the scene manager's observers hear its begin and its end on
/// every way out.
class CLitLoadOnDemandManager::Operation {
public:
    // The flag is the manager's m_bLoading or m_bUnloading, held by reference; Load and
    // UnloadGroups return at once while either is set.
    Operation(CLitVornic& core, bool& isBusy)
        : m_core(core), m_scene(*core.GetSceneManager()), m_isBusy(isBusy) {
        m_isBusy = true;
        QGuiApplication::setOverrideCursor(Qt::WaitCursor);
        m_scene.StopOutlineThread();
        m_scene.Send(&CLitIObsSceneManager::OnUpdateBegin, &m_scene);
    }
    Operation(const Operation&) = delete;
    ~Operation() {
        if (m_bDocumentsRead) {
            m_scene.NotifyViewsLoaded();
            // They may point at what has come.
            for (CLitActor* const text : m_scene.GetActors(LitActorCategory::LIT_TEXTS))
                m_scene.MarkForRefresh(text);
        }
        // Observers hear this while the flag is still set, so a load that they start from here
        // does nothing. The redraw and the last notification come after the flag has fallen.
        m_scene.NotifyLoaded(m_bDocumentsRead, LIT_LOADED_ON_DEMAND);
        m_isBusy = false;
        m_scene.StartOutlineThread();
        QGuiApplication::restoreOverrideCursor();
        // Unloading leaves the list empty and so skips this.
        if (!m_loaded.empty()) {
            // The parts take the look of the render mode.
            if (CLitViewportManager* const viewports = m_core.GetViewportManager())
                viewports->RefreshRenderers();
            m_scene.ShowFirstParts();
        }
        if (m_bRedraws) m_core.RedrawAll();
        m_scene.NotifySceneUpdated(m_loaded);
    }

    LitActorList m_loaded;
    bool m_bRedraws = true;
    /// Views and selection groups may have come with the parts.
    bool m_bDocumentsRead = false;

private:
    CLitVornic& m_core;
    CLitSceneManager& m_scene;
    bool& m_isBusy;
};

// The groups at and below the branches; branches that are no groups themselves are passed over.
static std::vector<CLitKAssyGroup*> ListGroups(const std::vector<CLitAssyNode*>& branches) {
    std::vector<CLitAssyNode*> nodes;
    for (CLitAssyNode* const branch : branches)
        if (CLitAssyGroup* const top = branch->AsGroup()) top->CollectNodes(nodes);
    std::vector<CLitKAssyGroup*> groups;
    for (CLitAssyNode* const node : nodes)
        if (CLitKAssyGroup* const group = node->AsKGroup()) groups.push_back(group);
    return groups;
}

/// The group's document wasn't found when the group was read. True if it is there now.
static bool FindLateProduct(CLitKAssyGroup& group, CLitIOManager* io) {
    // Only a group with a reference, but with neither a resolved place nor children, can be a late
    // one. The cheap tests come first, so that the search for the file is made for few groups.
    const QString reference = group.GetInstanceOfPath();
    if (!io || reference.isEmpty() || !group.GetAbsoluteInstanceOfPath().isEmpty() ||
        group.HasChildren())
        return false;
    // The reference leads there from the document in which it stands.
    QString document;
    // The nearest group above that has a resolved place counts. If there is none, the scope gets a
    // null manager and the reference is resolved without such a folder.
    for (const CLitAssyGroup* above = group.GetParent(); above && document.isEmpty();
         above = above->GetParent())
        document = above->GetAbsoluteInstanceOfPath();
    const CLitIOManager::FolderScope folder(document.isEmpty() ? nullptr : io, CLitURI(document));
    CLitURI place;
    bool isInDataPath = false;
    if (!io->ResolvePath(CLitURI(reference), LIT_PATH_PRODUCT, place, isInDataPath)) return false;
    group.SetInstance(reference, place.ToString(), isInDataPath, false);
    return true;
}

// An actor without an external reference isn't missing anything: there is nothing to load it from.
static bool IsMissing(const CLitActor* actor) {
    return actor && !actor->GetGeode() && !actor->GetExternalReference().isEmpty();
}

QString CLitLoadOnDemandManager::GetGeometryPlace(const CLitActor& actor) {
    // This is also the key under which failures are noted, and GetFile takes the part before the
    // line break again. Source "a.stl" with reference "g7" gives "a.stl", a break and "g7";
    // without a source the file part is empty, which GetWritten takes for the core's own geometry
    // file.
    return actor.GetSourceFile() + u'\n' + actor.GetExternalReference();
}

/// By which the actor's geometry is found again.
static QString GetReference(const CLitActor& actor) {
    // The geode must still be there, so UnloadGroups asks for the reference before it clears the
    // geode.
    const auto* const record = dynamic_cast<const CLitUserData*>(actor.GetGeode()->getUserData());
    // That of a file which documents name stands there already.
    if (actor.GetSourceFile().isEmpty() || actor.GetExternalReference().isEmpty())
        return actor.GetGeometryId();
    // A whole file has no identifier for what is in it.
    return QStringLiteral("Ref:Ext:%1#%2")
        .arg(actor.GetSourceFile(),
             record && record->m_bWholeFile ? QString() : actor.GetGeometryId());
}

CLitLoadOnDemandManager::CLitLoadOnDemandManager() {
    CopyProjectOptions(CLitVornicPreferences::GetInstance());
}

void CLitLoadOnDemandManager::WriteXml(const platform::XmlElement& element,
                                       CLitSaveContext* context) const {
    CLitManager::WriteXml(element, context);
    const CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    // Names and copies are written from the tree, so without a context or a root only the base
    // class's data is saved.
    if (!context || !scene || !scene->GetAssyRoot()) return;
    m_contentNames.WriteXml(element, *scene->GetAssyRoot());
    m_editedProducts.WriteCopies(element, *scene->GetAssyRoot(), context->m_bEmbed);
}

void CLitLoadOnDemandManager::ReadXml(const platform::XmlElement& element) {
    CLitManager::ReadXml(element);
    m_contentNames.ReadXml(element);
    m_editedProducts.ReadCopies(element);
}

bool CLitLoadOnDemandManager::IsOn() const {
    return m_pVornic && m_pVornic->GetProjectOptions().GetLoadOnVisibility();
}

bool CLitLoadOnDemandManager::IsPathNeeded(const QString& path) const {
    // With both sets empty there is no restriction. A path in m_prefixPaths is needed itself, but
    // that says nothing of what lies below it.
    if ((m_prefixPaths.empty() && m_neededPaths.empty()) || m_prefixPaths.contains(path))
        return true;
    // A path is also needed if it or a path above it is in m_neededPaths. For "0.3.12" this tries
    // "0.3.12", "0.3" and "0"; whole steps are compared, so "0.3" doesn't cover "0.31". The loop
    // ends before end - 1 can become negative, which lastIndexOf would count from the back.
    for (qsizetype end = path.size(); end > 0; end = path.lastIndexOf(u'.', end - 1))
        if (m_neededPaths.contains(path.left(end))) return true;
    return false;
}

QString CLitLoadOnDemandManager::GetObjectIdent(const CLitModifiable* object) const {
    return object ? object->GetIdent() : QString();
}

void CLitLoadOnDemandManager::RemapLoadedActors(
    const std::map<CLitModifiable*, QString>& identifiers, CLitPropertyMap& map) const {
    CLitObject* const object = m_pVornic ? m_pVornic->GetObject<CLitAObjGlobalServer>() : nullptr;
    const auto* const server = dynamic_cast<const CLitObjGlobalServer*>(object);
    if (!server) return;
    for (const auto& [former, identifier] : identifiers) {
        CLitModifiable* const present = server->FindModifiable(identifier);
        const LitRef<CLitPropertySet> values = map.FindObjectSet(former);
        // Objects without values, those that aren't there now and those that are still the same
        // keep their entries.
        if (!values || !present || present == former) continue;
        // The values are held here while the former object's entry is rebound, and then go to the
        // present one.
        map.RebindByName(former);
        map.SetObjectSet(present, values);
    }
}

bool CLitLoadOnDemandManager::LoadGroups(const std::vector<CLitKAssyGroup*>& groups) {
    return !LoadBranches(groups).empty();
}

LitActorList CLitLoadOnDemandManager::LoadBranches(const std::vector<CLitKAssyGroup*>& groups) {
    std::vector<CLitKAssyGroup*> files;
    LitActorList actors;
    bool wasMissing = false;
    for (CLitKAssyGroup* group : groups) {
        if (!group) continue;
        std::vector<CLitAssyNode*> nodes;
        // The head alone limits which documents are read; the actors below are gathered in either
        // case.
        if (m_bHeadOnly)
            nodes.push_back(group);
        else
            group->CollectNodes(nodes);
        for (CLitAssyNode* node : nodes) {
            CLitKAssyGroup* const file = node->AsKGroup();
            if (!file) continue;
            // What was unloaded has its content still, without geometry.
            const bool isLate =
                file->IsInstanceLoaded() &&
                FindLateProduct(*file, m_pVornic ? m_pVornic->GetIOManager() : nullptr);
            // This takes in unloaded groups that still have their children. Load only marks those
            // as loaded, and their geometry comes back through the actors.
            if (!file->IsInstanceLoaded()) files.push_back(file);
            wasMissing |= isLate;
        }
        group->CollectActors(actors);
    }
    return Load(files, actors, wasMissing);
}

LitActorList CLitLoadOnDemandManager::LoadToShow(const std::vector<CLitKAssyGroup*>& groups) {
    // Load doesn't redraw then, which is left to the caller. The former value returns on every way
    // out.
    const QScopedValueRollback unseen(m_bShowLoaded, false);
    return IsOn() ? LoadBranches(groups) : LitActorList();
}

bool CLitLoadOnDemandManager::LoadUnseen(const std::vector<CLitKAssyGroup*>& groups) {
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (!scene) return false;
    const LitFileErrorScope errors(*m_pVornic);
    // Taken before the load, because only the difference between the two lists is hidden: actors
    // that the scene had already keep their visibility.
    const LitActorList former = scene->GetActors(LitActorCategory::LIT_ALL);
    const QScopedValueRollback unseen(m_bShowLoaded, false);
    if (!LoadGroups(groups)) return false;
    const std::unordered_set<const CLitActor*> known(former.begin(), former.end());
    LitActorList loaded = scene->GetActors(LitActorCategory::LIT_ALL);
    std::erase_if(loaded, [&known](const CLitActor* actor) { return known.contains(actor); });
    // This has to come before the hiding, after which none would count as visible. So m_unseen
    // gets just those that would have been seen.
    std::ranges::copy_if(loaded, std::inserter(m_unseen, m_unseen.end()), &CLitActor::IsVisible);
    const auto hide = LitMake<CLitCmdChangeVisibility>(m_pVornic->GetViewportManager());
    hide->SetActorsVisibility(loaded, LIT_MODE_HIDDEN);
    return hide->Apply();
}

bool CLitLoadOnDemandManager::LoadForActors(const LitActorList& actors) {
    // Earlier failures don't matter here: each missing actor is tried again, unlike in
    // LoadForView.
    return !Load({}, actors).empty();
}

bool CLitLoadOnDemandManager::LoadForView(const LitActorList& actors) {
    // First, so that files which have changed since get another try. What is still noted as failed
    // is left out below, or each view would read the same bad files again.
    ForgetChangedFailures();
    LitActorList missing;
    std::ranges::copy_if(actors, std::back_inserter(missing), [this](const CLitActor* actor) {
        return IsMissing(actor) && !HasFailed(GetGeometryPlace(*actor));
    });
    return !Load({}, missing).empty();
}

QDateTime CLitLoadOnDemandManager::GetWritten(const QString& path) const {
    // An empty path stands for the geometry file of the core's own document. A file that can't be
    // read has an invalid time, and invalid times equal one another, so a missing file stays a
    // failure until it appears.
    const bool isOwn = path.isEmpty() && m_pVornic && m_pVornic->GetIOManager();
    const QFileInfo file(
        CLitIO::FindPath(isOwn ? m_pVornic->GetIOManager()->GetGeometryFile() : path));
    return file.isReadable() ? file.lastModified() : QDateTime();
}

static QString GetFile(const QString& path) { return path.section(u'\n', 0, 0); }

void CLitLoadOnDemandManager::NoteRead(const QString& path, bool isRead) {
    const QString file = GetFile(path);
    auto failures = m_failed.find(file);
    if (isRead) {
        // Only this place is cleared; others in the same file may still fail. An entry left
        // without places counts as no failure.
        if (failures != m_failed.end()) failures->second.m_paths.erase(path);
        return;
    }
    // The time is that of the first failure in the file, and later ones don't renew it. If the
    // file is written between two failures, both are forgotten at the next check.
    if (failures == m_failed.end()) failures = m_failed.try_emplace(file, GetWritten(file)).first;
    failures->second.m_paths.insert(path);
}

bool CLitLoadOnDemandManager::HasFailed(const QString& path) const {
    const auto failures = m_failed.find(GetFile(path));
    return failures != m_failed.end() && failures->second.m_paths.contains(path);
}

void CLitLoadOnDemandManager::ForgetChangedFailures() {
    // All places in a changed file go together, since its time is kept once for them.
    std::erase_if(m_failed, [this](const auto& failed) {
        return failed.second.m_written != GetWritten(failed.first);
    });
}

bool CLitLoadOnDemandManager::HasFailed(const CLitAssyGroup& group) const {
    // A document's place has no line break, so its whole path serves as both file and place.
    return !group.IsInstanceLoaded() && HasFailed(group.GetAbsoluteInstanceOfPath());
}

bool CLitLoadOnDemandManager::IsBranchAwaited(CLitAssyNode& node) const {
    const CLitAssyGroup* group = node.AsGroup();
    if (!group) group = node.GetParent();
    // Climbs past groups that are loaded, that refer to no document or whose document has failed.
    // Whatever is left has a document still to be read, so an actor in a loaded group is awaited
    // if a group further up isn't loaded.
    while (group &&
           (group->IsInstanceLoaded() || group->GetInstanceOfPath().isEmpty() || HasFailed(*group)))
        group = group->GetParent();
    return group;
}

LitActorList CLitLoadOnDemandManager::Load(const std::vector<CLitKAssyGroup*>& groups,
                                           const LitActorList& actors, bool wasMissing) {
    // Decided before the Operation is made, so that observers hear nothing and no cursor changes
    // when there is nothing to load.
    const bool needed = !groups.empty() || std::ranges::any_of(actors, &IsMissing);
    if (m_bLoading || m_bUnloading || !needed || !m_pVornic || !m_pVornic->GetSceneManager())
        return {};

    CLitSceneManager& scene = *m_pVornic->GetSceneManager();
    const LitFileErrorScope errors(*m_pVornic);
    Operation operation(*m_pVornic, m_bLoading);
    operation.m_bRedraws = m_bShowLoaded;
    std::vector<CLitAssyNode*> branches;
    for (CLitKAssyGroup* group : groups) {
        // Content that is there already, as after UnloadGroups, must not be read a second time.
        // The same goes for a group that came twice through overlapping branches and has got its
        // children by now. Without a resolved place there is nothing to read.
        if (group->HasChildren() || group->GetAbsoluteInstanceOfPath().isEmpty()) {
            group->SetInstanceLoaded(true);
            continue;
        }
        LitModelLoad load;
        load.m_model.m_path = group->GetAbsoluteInstanceOfPath();
        load.m_pParent = group;
        load.m_bLoadGeometry = true;
        const CLitIOManager::OtherFilesScope others(m_pVornic->GetIOManager(), load.m_model.m_path);
        // The group stays unloaded, so that it can be asked for again, and the other groups go on.
        if (!scene.OpenFileByType(load)) continue;
        group->SetInstanceLoaded(true);
        m_editedProducts.ApplyTo(*group);
        operation.m_bDocumentsRead = true;
        branches.insert(branches.end(), load.m_branches.begin(), load.m_branches.end());
    }
    // One call for the branches of all documents. The list is filled inside the operation, whose
    // destructor passes it on to the observers.
    scene.TakeIn(branches, operation.m_loaded);

    LitActorList missing;
    std::ranges::copy_if(actors, std::back_inserter(missing), &IsMissing);
    // Those of which somebody has wanted the geometry before.
    const auto countLost = [&missing] {
        return std::ranges::count_if(missing, [](const CLitActor* actor) {
            return IsMissing(actor) && actor->IsUpdateEnabled();
        });
    };
    // Counted before and after reading: a smaller number means that geometry has come which
    // thumbnails were drawn without. UnloadGroups turns updates off, so what it took away doesn't
    // count. Of three missing actors with one unloaded there, 2 are lost; if one of these two
    // comes, 1 < 2 drops the thumbnails, but if only the unloaded one comes, they stay.
    const auto lost = countLost();
    LitActorList completed;
    LitLoadGeometry(missing, completed);
    if (CLitViewportManager* const viewports = m_pVornic->GetViewportManager();
        viewports && (wasMissing || countLost() < lost))
        viewports->DropViewThumbnails();
    // Also for a caller that shows it afterwards: it would find nothing to change.
    for (CLitActor* actor : completed)
        if (actor->IsVisible()) scene.AddActor(actor);
    // Parts that only lacked their geometry have their tracks.
    if (CLitScenarioManager* const scenarios = m_pVornic->GetScenarioManager())
        scenarios->ExtendScenario(ListGroups(branches));
    operation.m_loaded.insert(operation.m_loaded.end(), completed.begin(), completed.end());
    // The copy for the caller is made before the operation's destructor runs.
    return operation.m_loaded;
}

void CLitLoadOnDemandManager::UnloadGroups(const std::vector<CLitKAssyGroup*>& groups,
                                           bool isExplicit) {
    if (m_bLoading || m_bUnloading || !m_pVornic || !m_pVornic->GetSceneManager()) return;
    CLitSceneManager& scene = *m_pVornic->GetSceneManager();
    // Put back only after the inner block, because the operation's destructor notifies observers
    // at the end of that block, and m_bExplicit must still hold for them.
    const bool wasExplicit = std::exchange(m_bExplicit, isExplicit);
    {
        Operation operation(*m_pVornic, m_bUnloading);
        for (CLitKAssyGroup* group : groups) {
            if (!group) continue;
            LitActorList actors;
            group->CollectActors(actors);
            for (CLitActor* actor : actors) {
                // Actors without a geode are skipped too, so a second unloading doesn't overwrite
                // the reference that the first one left.
                if (actor->IsSpecialActor() || !actor->GetGeode()) continue;
                scene.RemoveActor(actor);
                // The reference is made from the geode's record, so this must come before the
                // geode is cleared. From then on IsMissing holds for the actor, if the reference
                // isn't empty.
                actor->SetExternalReference(GetReference(*actor));
                actor->ClearRepresentation();
                actor->SetGeode(nullptr);
                // Marks geometry that was let go on purpose, which Load tells by this from
                // geometry that was wanted and not found.
                actor->SetUpdateEnabled(false);
            }
            // The children stay, so loading the group again brings back geometry without reading
            // the document.
            if (!group->IsActor()) group->SetInstanceLoaded(false);
        }
        CLitObject* const object = m_pVornic->GetObject<CLitAObjGlobalServer>();
        // Once for all groups, after their actors have let go of the geometry.
        if (auto* server = dynamic_cast<CLitObjGlobalServer*>(object)) server->PurgeGeometry();
    }
    m_bExplicit = wasExplicit;
}
