/*
 * Loads scenario files into a document, spreads their tracks over its objects and keeps track of
 * what differs from the files. A reader fills a tree of scenarios and a map of tracks; ApplyTracks
 * attaches the tracks, and SetRoot makes the tree the present one and resets the record of
 * changes. m_bLoading is set meanwhile, so that the manager doesn't take its own work for edits by
 * the user. Documents linked into the assembly bring animations of their own, which are noted in
 * m_products and put back after another scenario has been loaded. Parts that are loaded later get
 * their tracks through ExtendScenario.
 */
#include "engine/animation/scenario/LitScenarioManager.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/scenario/LitOwnLook.h"
#include "engine/animation/scenario/LitProductMovement.h"
#include "engine/animation/scenario/LitScenarioReader.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitManagerRegistrar.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitLinkedDocuments.h"
#include "engine/scene/group/LitProductUnit.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitSelection.h"
#include "engine/storage/io/LitFileErrors.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropIDServer.h"
#include "platform/Prompts.h"

#include <QScopedValueRollback>

#include <algorithm>

namespace {

// Nothing refers to this object by name: its construction at program start is what counts.
const LitManagerRegistrar<CLitScenarioManager, CLitIObsScenario> s_scenarioManagerRegistrar;

/// While it lives, nothing is drawn and changes of values become no keys.
class AnimationUpdate {
public:
    explicit AnimationUpdate(const CLitVornic& core)
        : m_keyframer(*core.GetKeyframer()),
          m_pViewports(core.GetViewportManager()),
          m_bWasUpdating(m_keyframer.IsPlaying()) {
        m_keyframer.SetUpdating(true);
        // Locks are pushed and popped in pairs, so an update may run inside another lock, as it
        // does within LoadScenario.
        if (m_pViewports) m_pViewports->PushRedrawLockAll(true);
    }
    ~AnimationUpdate() {
        m_keyframer.SetUpdating(m_bWasUpdating);
        if (m_pViewports) m_pViewports->PopRedrawLockAll();
    }
    // A copy would pop the redraw lock a second time.
    AnimationUpdate(const AnimationUpdate&) = delete;

private:
    CLitKeyframer& m_keyframer;
    CLitViewportManager* const m_pViewports;
    const bool m_bWasUpdating;
};

// The methods below use these managers without further checks once this has held. The viewport,
// command and selection managers aren't covered and are checked where they are used.
bool CanAnimate(const CLitVornic* core) {
    return core && core->GetKeyframer() && core->GetSceneManager() && core->GetIOManager();
}

std::vector<CLitKAssyGroup*> ListGroupsBelow(const std::vector<CLitAssyNode*>& branches) {
    // CollectNodes gathers nodes of each kind; those that aren't groups of the wanted kind are
    // dropped in the second loop. Branches that aren't groups add nothing.
    std::vector<CLitAssyNode*> nodes;
    for (CLitAssyNode* const branch : branches)
        if (CLitAssyGroup* const group = branch->AsGroup()) group->CollectNodes(nodes);
    std::vector<CLitKAssyGroup*> groups;
    for (CLitAssyNode* const node : nodes)
        if (CLitKAssyGroup* const group = node->AsKGroup()) groups.push_back(group);
    return groups;
}

void TellMessages(const LitScenarioReader& reader) {
    for (const QString& text : reader.GetMessages())
        platform::tell(text);
}

} // namespace

// The new root has no children yet, so ObserveScenarios looks up no targets and doesn't touch
// m_pVornic here.
CLitScenarioManager::CLitScenarioManager() : m_root(LitMake<CLitScenario>()) { ObserveScenarios(); }

CLitScenarioManager::~CLitScenarioManager() {
    // Scenarios can outlive the manager through other references, and would then send to an object
    // that is gone.
    for (const LitRef<CLitScenario>& scenario : m_observed)
        scenario->RemoveObserver(this);
}

// Must be called whenever the tree of scenarios has changed, since adding or removing a child
// sends nothing. It brings the observed scenarios, their loaded arrangements and the targets up to
// date.
void CLitScenarioManager::ObserveScenarios() {
    for (const LitRef<CLitScenario>& scenario : std::exchange(m_observed, {m_root}))
        scenario->RemoveObserver(this);
    // The list grows while it is walked, which reaches every level of the tree. An index is used
    // because an insertion may move the elements; the children come from the scenario's own list,
    // which stays put.
    for (std::size_t i = 0; i < m_observed.size(); ++i) {
        m_observed[i]->AddObserver(this);
        const auto& children = m_observed[i]->GetChildren();
        m_observed.insert(m_observed.end(), children.begin(), children.end());
    }
    // Those that stay are where they were loaded.
    std::map<const CLitScenario*, Arrangement> loaded;
    for (const LitRef<CLitScenario>& scenario : m_observed) {
        const auto former = m_loaded.find(scenario.get());
        // A scenario that is seen for the first time counts as loaded the way it is now, so it
        // doesn't make the tree rearranged.
        loaded.emplace(scenario.get(),
                       former == m_loaded.end() ? GetArrangement(*scenario) : former->second);
    }
    m_loaded = std::move(loaded);
    m_bRearranged = IsRearranged();
    std::map<const CLitScenario*, Target> targets;
    for (const LitRef<CLitScenario>& child : m_root->GetChildren()) {
        if (child->m_strNetGuid.isEmpty()) continue;
        Target target;
        if (const auto former = m_targets.find(child.get()); former != m_targets.end())
            target = former->second;
        // It may have been loaded since.
        if (!target.m_group || !target.m_path.isEmpty())
            if (const Target present = FindTarget(child->m_strNetGuid); present.m_group)
                target = present;
        if (target.m_group) targets.emplace(child.get(), target);
    }
    m_targets = std::move(targets);
}

CLitScenarioManager::Target CLitScenarioManager::FindTarget(const QString& identifier) const {
    // A loaded object with exactly this identifier comes first. Otherwise the group that
    // FindUnloaded names is taken together with the rest of the identifier: if that has 12
    // characters and the group's own 8, the path is the last 4.
    if (auto* const group = dynamic_cast<CLitKAssyGroup*>(
            m_pVornic->GetObjGlobalServer()->FindModifiable(identifier)))
        return {LitMake<CLitHandle>(group), {}};
    if (auto* const group = dynamic_cast<CLitKAssyGroup*>(FindUnloaded(identifier)))
        return {LitMake<CLitHandle>(group), identifier.mid(group->GetIdent().size())};
    return {};
}

// Gives the identifier that the target has now, which may differ from the one in the file. A child
// whose target was never found keeps the one from the file; an empty result means that a target
// was known and has left the assembly.
QString CLitScenarioManager::GetTargetName(const CLitScenario& child) const {
    const auto target = m_targets.find(&child);
    if (target == m_targets.end()) return child.m_strNetGuid;
    // Or what has come in its place, such as the next version of a product.
    for (const auto& [handle, path] : {target->second, FindTarget(child.m_strNetGuid)})
        if (auto* const group =
                dynamic_cast<CLitKAssyGroup*>(handle ? handle->GetTarget() : nullptr);
            group && group->GetAssyRoot())
            return group->GetIdent() + path;
    return {};
}

bool CLitScenarioManager::HasLostTarget(const CLitScenario& child) const {
    // An empty identifier is no loss: such a child applies to all that its parent applies to.
    return !child.m_strNetGuid.isEmpty() && GetTargetName(child).isEmpty();
}

CLitScenarioManager::Arrangement CLitScenarioManager::GetArrangement(const CLitScenario& scenario) {
    // The order must be the same as in Arrange: the two times have the same type, so swapping them
    // in one place would go unnoticed by the compiler.
    return {scenario.m_nStartTime, scenario.m_nEndTime, scenario.m_eApplyMode,
            scenario.m_bForceResolution};
}

// Writes the members directly and not through the setters, so observers aren't told.
void CLitScenarioManager::Arrange(CLitScenario& scenario, const Arrangement& arrangement) {
    std::tie(scenario.m_nStartTime, scenario.m_nEndTime, scenario.m_eApplyMode,
             scenario.m_bForceResolution) = arrangement;
}

bool CLitScenarioManager::IsRearranged() const {
    // Compares values instead of counting edits, so the answer turns false again when a user sets
    // a time back to what it was.
    return std::ranges::any_of(
        m_loaded, [](const auto& entry) { return GetArrangement(*entry.first) != entry.second; });
}

void CLitScenarioManager::SetRoot(const LitRef<CLitScenario>& root) {
    m_root = root;
    m_loadedTracks.clear();
    // Comes before SetModified, because it computes m_bRearranged itself. Tracks of the new root
    // have to be added with AddLoadedTracks after this method, which has just emptied that set.
    ObserveScenarios();
    SetModified(false, false, {});
    Send(&CLitIObsScenario::OnScenarioLoaded, this, m_root.get());
}

void CLitScenarioManager::SetTreeModified(bool on) {
    SetModified(on, m_bRearranged, m_removedTracks);
}

// All changes of the three records pass through here, except where ObserveScenarios recomputes the
// arrangement. The keys are taken by value because callers hand in m_removedTracks itself.
void CLitScenarioManager::SetModified(bool modified, bool rearranged, TrackKeys removed) {
    const bool was = IsModified(), hasFile = !m_root->m_strAbsoluteFilename.isEmpty();
    // Without a scenario file there is nothing that the tree could differ from, so both flags stay
    // off.
    m_bModified = modified && hasFile;
    m_bRearranged = rearranged && hasFile;
    m_removedTracks = std::move(removed);
    if (IsModified() != was) Send(&CLitIObsScenario::OnModifiedChanged, this);
}

void CLitScenarioManager::OnScenarioChanged(CLitObject*, CLitScenario*) {
    // Recomputed from all scenarios, as the change may just as well have undone an earlier one.
    SetModified(m_bModified, IsRearranged(), m_removedTracks);
}

void CLitScenarioManager::AddLoadedTracks(const LitScenarioTracks& tracks) {
    for (const auto& [object, ofObject] : tracks)
        for (const auto& [id, track] : ofObject)
            m_loadedTracks.emplace(object.get(), id);
}

void CLitScenarioManager::OnTracksChanged(CLitObject*, const std::vector<CLitTrack*>& tracks) {
    // Tracks that the manager attaches itself come from files and aren't changes by the user.
    if (m_bLoading) return;
    const auto isKnown = [this](const CLitScenario* scenario) {
        return std::ranges::find(m_observed, scenario, &LitRef<CLitScenario>::get) !=
               m_observed.end();
    };
    // Works on a copy, so that SetModified can still compare the state before with the state
    // after.
    TrackKeys removed = m_removedTracks;
    for (CLitTrack* const track : tracks) {
        if (!track || !dynamic_cast<CLitAssyNode*>(track->GetOwner())) continue;
        // An undo may bring back tracks of a scenario that a save has taken into the document.
        if (track->GetOrigin() && !isKnown(track->GetOrigin())) track->SetOrigin(nullptr);
        const TrackKeys::value_type key(track->GetOwner(), track->GetPropertyId());
        // If a loaded track loses its keys, it is noted as removed; if an undo gives them back,
        // the note goes away. A track that the user made and emptied again leaves no note, as no
        // file has it.
        if (!track->IsEmpty())
            removed.erase(key);
        else if (m_loadedTracks.contains(key))
            removed.insert(key);
    }
    SetModified(m_bModified, m_bRearranged, std::move(removed));
}

CLitScenarioManager::Groups CLitScenarioManager::ListGroups() const {
    Groups groups;
    m_pVornic->GetSceneManager()->ListAssyGroups(groups);
    return groups;
}

bool CLitScenarioManager::Read(LitScenarioReader& reader, const QString& path,
                               CLitScenario& scenario, LitScenarioTracks& tracks) {
    // The former value is restored on leaving, not simply false, since callers such as
    // ReadChildren may have set the flag themselves.
    const QScopedValueRollback loading(m_bLoading, true);
    const bool isRead = reader.ReadScenarioFile(path, scenario, tracks);
    // A save would drop what is missing: the user is asked first.
    if (reader.IsIncomplete()) m_pVornic->GetIOManager()->SetIncomplete(true);
    return isRead;
}

void CLitScenarioManager::ApplyTracks(const LitScenarioTracks& tracks) {
    if (tracks.empty()) return;
    // Values at rest are kept when tracks come: parts that have just been loaded take their colours
    // and opacity from their geometry first.
    for (const auto& [object, ofObject] : tracks)
        if (auto* const part = dynamic_cast<CLitActor*>(object.get()); part && part->IsMesh())
            part->UpdateNow();
    // The event below also reaches OnTracksChanged of this manager, which has to ignore it.
    const QScopedValueRollback loading(m_bLoading, true);
    std::vector<LitRef<CLitTrack>> list;
    std::vector<CLitTrack*> changed;
    for (const auto& [object, ofObject] : tracks)
        for (const auto& [id, track] : ofObject) {
            list.push_back(track);
            changed.push_back(track.get());
        }
    CLitKKeyframer& keyframer = *m_pVornic->GetKeyframer();
    keyframer.AttachTracks(list);
    keyframer.Send(&CLitIObsKeyframer::OnTracksChanged, this, changed);
}

// Replaces the root even if the file could be read in part or not at all; the result tells the
// caller which. The annotations are left to the callers, which first have to settle the rate.
bool CLitScenarioManager::LoadRoot(LitScenarioReader& reader, const QString& path) {
    const auto root = LitMake<CLitScenario>();
    bool isRead = false;
    LitScenarioTracks tracks;
    {
        // The scope ends before SetRoot, so the update is over when observers hear of the new
        // scenario.
        const AnimationUpdate update(*m_pVornic);
        isRead = Read(reader, path, *root, tracks);
        ApplyTracks(tracks);
    }
    m_lostFiles = reader.GetLostFiles();
    // Precedes SetRoot, whose search for targets falls back on parts that aren't loaded.
    KeepUnloaded(reader);
    SetRoot(root);
    // Has to follow SetRoot, which empties the set of loaded tracks.
    AddLoadedTracks(tracks);
    if (m_pVornic->IsAnimationMode()) ShowPresentTime();
    TellMessages(reader);
    return isRead;
}

bool CLitScenarioManager::LoadWithDocument(const QString& path) {
    if (!CanAnimate(m_pVornic)) return false;
    LitScenarioReader reader(*m_pVornic, LitScenarioReader::DOCUMENT, ListGroups());
    const bool isRead = LoadRoot(reader, path);
    TakeAnnotationsAlong(reader.GetTakenAlong(), nullptr);
    return isRead;
}

bool CLitScenarioManager::CanLoadScenario(const QString& path) const {
    // The reader gets no groups, as nothing is assigned to any here. Its messages aren't told,
    // unlike in LoadScenario.
    return CanAnimate(m_pVornic) &&
           LitScenarioReader(*m_pVornic, LitScenarioReader::DOCUMENT, {}).CanRead(path);
}

bool CLitScenarioManager::LoadScenario(const QString& path) {
    if (!CanAnimate(m_pVornic)) return false;
    LitScenarioReader reader(*m_pVornic, LitScenarioReader::DOCUMENT, ListGroups());
    // Asked before anything is cleared, so a file that can't be read leaves the present animation
    // as it is.
    if (!reader.CanRead(path)) {
        TellMessages(reader);
        return false;
    }
    CLitKKeyframer& keyframer = *m_pVornic->GetKeyframer();
    CLitViewportManager* const viewports = m_pVornic->GetViewportManager();
    if (viewports) viewports->PushRedrawLockAll(true);
    // Listed now because ClearAnimation takes all tracks away. Those of linked documents are left
    // out: ReturnTracksOfProducts restores them from the noted keys.
    std::vector<LitRef<CLitTrack>> look = LitListOwnLook(keyframer),
                                   appearances = LitListAppearances(keyframer);
    for (auto* const tracks : {&look, &appearances})
        std::erase_if(*tracks, [this](const auto& track) { return IsOfProduct(*track); });
    // Leaves m_unloaded empty for what the new file brings, while ReturnOwnLookOf still gets the
    // former entries.
    const std::vector<Unloaded> unloaded = std::exchange(m_unloaded, {});
    const platform::XmlDocument held = m_elementsOfUnloaded;
    ClearAnimation();
    // The file may bring another rate, so the former one has to be read before loading.
    const std::uint32_t formerRate = keyframer.GetFPS();
    LoadRoot(reader, path);
    // Goes before the next steps, as both TakeAnnotationsAlong and ReturnTracksOfProducts read
    // keys with the scale that is adjusted here.
    KeepSpeedOfProducts(formerRate);
    TakeAnnotationsAlong(reader.GetTakenAlong(), nullptr);
    LitReturnOwnLook(keyframer, std::move(look));
    ReturnOwnLookOf(unloaded);
    ReturnTracksOfProducts();
    LitReturnAppearances(keyframer, std::move(appearances), formerRate);
    keyframer.StayWithinAnimation();
    // The markers are new.
    keyframer.SetThumbnailsDone(false);
    // Former steps mean keys that are gone.
    if (CLitCommandManager* const commands = m_pVornic->GetCommandManager())
        commands->ClearHistory();
    if (viewports) viewports->PopRedrawLockAll();
    m_pVornic->RedrawAll();
    return true;
}

// Reads a scenario from memory instead of a file, with the root's file name as its place. The
// tracks are handed back without being attached, so the caller can filter them first.
LitTakenAlong CLitScenarioManager::ReadChildren(const platform::XmlDocument& document,
                                                CLitScenario& root, LitScenarioTracks& tracks,
                                                QStringList* lostFiles) {
    // They are stretched by their whole length and find their nodes among all that are there.
    LitScenarioReader reader(*m_pVornic, LitScenarioReader::DOCUMENT_TRACKS, ListGroups());
    const AnimationUpdate update(*m_pVornic);
    const QScopedValueRollback loading(m_bLoading, true);
    reader.ReadScenario(document, m_root->m_strAbsoluteFilename, root, tracks);
    if (reader.IsIncomplete()) m_pVornic->GetIOManager()->SetIncomplete(true);
    if (lostFiles) *lostFiles = reader.GetLostFiles();
    return reader.GetTakenAlong();
}

// Yields the tracks as they would be with the times and modes that the user has set. The present
// tracks stay untouched; the result is empty if nothing was rearranged.
LitScenarioTracks CLitScenarioManager::ReadArrangedTracks() {
    LitScenarioTracks tracks;
    if (!m_bRearranged || !CanAnimate(m_pVornic)) return tracks;
    const auto root = LitMake<CLitScenario>();
    // The present tree is written to memory and read into a throwaway root, so m_root doesn't gain
    // children from it.
    ReadChildren(WriteScenario({}, {}), *root, tracks);
    for (auto& [object, ofObject] : tracks)
        std::erase_if(ofObject, [&](const auto& entry) {
            const auto& [id, track] = entry;
            const CLitTrack* const present = object->GetTrack(id);
            // The reader's origin would point into the throwaway tree, so the one of the present
            // track takes its place.
            track->SetOrigin(present ? present->GetOrigin() : nullptr);
            // What the user has changed or taken away stays so.
            return present ? !present->GetOrigin() : m_loadedTracks.contains({object.get(), id});
        });
    return tracks;
}

// Reads a single child without its start and end, so that the keys lie as if it had been neither
// moved nor stretched. The document is a fresh copy in memory, so cutting it down changes nothing
// in the tree.
LitScenarioTracks CLitScenarioManager::ReadUnarranged(const CLitScenario& child) {
    const platform::XmlDocument document = WriteScenario({}, {});
    for (const platform::XmlElement& element :
         document.documentElement().child("ScenarioChilds").children("Child")) {
        element.removeAttribute("TimeStart");
        element.removeAttribute("TimeEnd");
        if (element.attribute("Ident") != child.GetName()) element.remove();
    }
    const auto root = LitMake<CLitScenario>();
    LitScenarioTracks tracks;
    ReadChildren(document, *root, tracks);
    return tracks;
}

// Gives parts that were loaded after the scenario the tracks that it has for them. Does nothing
// during a load, which covers the parts itself, or if the root has no file.
void CLitScenarioManager::ExtendScenario(const Groups& loaded) {
    if (!CanAnimate(m_pVornic) || m_bLoading || loaded.empty() ||
        m_root->m_strAbsoluteFilename.isEmpty())
        return;
    std::set<QString> identifiers;
    for (const CLitKAssyGroup* const group : loaded)
        identifiers.insert(group->GetIdent());
    const auto isLoaded = [&](const QString& name) { return identifiers.contains(name); };
    // Until a reload, these parts have the children where all others have them.
    std::vector<std::pair<LitRef<CLitScenario>, Arrangement>> present;
    // Reading goes into the present root and may overwrite these values, which are put back below.
    for (const LitRef<CLitScenario>& child : m_root->GetChildren())
        present.emplace_back(child, GetArrangement(*child));
    const platform::XmlDocument document = WriteLoaded();
    // And what the root's own file says of them.
    AddUnloaded(document, isLoaded);
    const AnimationUpdate update(*m_pVornic);
    LitScenarioTracks tracks;
    QStringList lostFiles;
    const LitTakenAlong takenAlong = ReadChildren(document, *m_root, tracks, &lostFiles);
    for (const QString& file : lostFiles)
        if (!m_lostFiles.contains(file))
            LitReportFileError(m_pVornic, LIT_FILE_LACKS_OTHER,
                               {m_pVornic->GetDocumentPath(), file});
    m_lostFiles = lostFiles;
    for (const auto& [child, arrangement] : present)
        Arrange(*child, arrangement);
    std::erase_if(m_unloaded, [&](const Unloaded& object) {
        const bool hasCome = isLoaded(object.GetIdentifier());
        // The element goes as well, so the list and the document behind it keep naming the same
        // parts.
        if (hasCome) object.m_element.remove();
        return hasCome;
    });
    const std::set<const CLitModifiable*> wanted(loaded.begin(), loaded.end());
    // The whole scenario was read, but the other parts already have their tracks, which the user
    // may have changed since.
    std::erase_if(tracks, [&](const auto& entry) { return !wanted.contains(entry.first.get()); });
    ApplyTracks(tracks);
    AddLoadedTracks(tracks);
    TakeAnnotationsAlong(takenAlong, nullptr, &wanted);
    // Last, because children may have been added and targets that lay in unloaded parts can now be
    // found as groups.
    ObserveScenarios();
}

bool CLitScenarioManager::ImportScenarioIntoGroup(const QString& path, CLitKAssyGroup* group,
                                                  const LitDocumentTerms& terms) {
    if (!group || !CanAnimate(m_pVornic)) return false;
    LitScenarioReader reader(*m_pVornic, LitScenarioReader::PRODUCT, ListGroupsBelow({group}));
    // Besides limiting the search to what lies below the group, the reader is told the group
    // itself.
    reader.SetGroup(*group);
    return Import(reader, path, terms, group);
}

bool CLitScenarioManager::ImportMergedScenario(const QString& path,
                                               const std::vector<CLitAssyNode*>& nodes,
                                               const std::map<QString, QString, std::less<>>& names,
                                               const LitDocumentTerms& terms) {
    if (!CanAnimate(m_pVornic)) return false;
    LitScenarioReader reader(*m_pVornic, LitScenarioReader::MERGED, ListGroupsBelow(nodes), names);
    return Import(reader, path, terms, nullptr);
}

// The scenario that is read here is dropped at the end: it doesn't become a child of the root, and
// its tracks aren't recorded as loaded.
bool CLitScenarioManager::Import(LitScenarioReader& reader, const QString& path,
                                 const LitDocumentTerms& terms, const CLitKAssyGroup* group) {
    reader.SetTerms(terms);
    const auto scenario = LitMake<CLitScenario>();
    LitScenarioTracks tracks;
    const bool isRead = Read(reader, path, *scenario, tracks);
    static const std::int32_t s_nLink = CLitPropIDServer::Instance().GetID(u"Link");
    for (const auto& [object, own] : tracks)
        if (const auto links = own.find(s_nLink); links != own.end() && links->second->GetKeyMap())
            for (const auto& [time, key] : links->second->GetKeyMap()->GetKeys())
                terms.LeadToOwnView(key->GetValue());
    // Follows the loop over the links, so the terms have seen their values before any observer
    // hears of the tracks.
    ApplyTracks(tracks);
    if (group) TakeAnnotationsAlong(reader.GetTakenAlong(), group);
    TellMessages(reader);
    return isRead;
}

// Keeps what a linked document animates, for the time when another scenario clears all tracks.
// Noting the same group again replaces the earlier entry.
void CLitScenarioManager::NoteProduct(CLitKAssyGroup& group, bool isAnimationRead) {
    Product product{LitMake<CLitHandle>(&group), {}};
    product.m_bAnimationRead = isAnimationRead;
    const qsizetype length = group.GetIdent().size();
    // The group itself may be animated by the document that refers to the other one.
    for (const CLitKAssyGroup* const object : ListGroupsBelow({&group}))
        for (const auto& [id, track] : object->GetTracks())
            if (object != &group && !track->IsEmpty())
                product.m_keys[object->GetIdent().mid(length)][id] = LitClone(*track->GetKeyMap());
    m_products[&group] = std::move(product);
}

// Like NoteProduct, but for listed paths and property names instead of all tracks. Paths that lead
// to no object and properties without keys are passed over.
void CLitScenarioManager::NoteCopy(CLitKAssyGroup& group, const TracksOfProduct& tracks) {
    Product product{LitMake<CLitHandle>(&group), {}};
    for (const auto& [path, names] : tracks) {
        // The first character is cut off for the search, while the whole path remains the key
        // under which FindKeysOfProduct looks.
        const CLitAssyNode* const object = group.FindByPath(QStringView(path).mid(1));
        for (const QString& name : names) {
            const std::int32_t id = CLitPropIDServer::Instance().GetID(name);
            const CLitTrack* const track = object ? object->GetTrack(id) : nullptr;
            if (track && track->GetKeyMap())
                product.m_keys[path][id] = LitClone(*track->GetKeyMap());
        }
    }
    m_products[&group] = std::move(product);
}

const CLitScenarioManager::Product*
CLitScenarioManager::FindProduct(const CLitAssyGroup& group) const {
    const auto product = m_products.find(&group);
    // The map goes by address, which a new group may have taken over from a deleted one, so the
    // handle must still lead to this very group. The group must also still refer to a document,
    // and have either keys or an animation that was read.
    return product != m_products.end() && product->second.m_group->GetTarget() == &group &&
                   (product->second.m_bAnimationRead || !product->second.m_keys.empty()) &&
                   !group.GetInstanceOfPath().isEmpty()
               ? &product->second
               : nullptr;
}

LitRef<CLitKeyMap> CLitScenarioManager::FindKeysOfProduct(const CLitKAssyGroup& object,
                                                          std::int32_t id) const {
    const CLitKeyMap* keys = nullptr;
    LitRetiming retiming;
    // A document animates also what those bring that it refers to.
    for (const CLitAssyGroup* above = object.GetParent(); above; above = above->GetParent()) {
        const Product* const product = FindProduct(*above);
        if (!product) continue;
        const auto ofObject = product->m_keys.find(object.GetIdent().mid(above->GetIdent().size()));
        if (ofObject == product->m_keys.end()) continue;
        const auto known = ofObject->second.find(id);
        if (known == ofObject->second.end()) continue;
        keys = known->second.get();
        retiming.m_dScale = product->m_dFrameScale;
    }
    // The result is retimed from the noted keys, which themselves stay at the rate they had when
    // noted.
    return keys ? LitRetime(*keys, retiming) : nullptr;
}

// Works out the keys that annotations need to move along with their linked document. Without a
// document it starts at the root of the assembly; without a set it takes all actors.
CLitScenarioManager::KeysOfObjects
CLitScenarioManager::ListKeysTakenAlong(const CLitKAssyGroup* document,
                                        const std::set<const CLitModifiable*>* among) const {
    KeysOfObjects list;
    const CLitAssyGroup* const top =
        document ? document : m_pVornic->GetSceneManager()->GetAssyRoot();
    if (!top) return list;
    for (CLitKAssyGroup* const product : LitListLinkedDocuments(*top)) {
        const LitProductMovement movement(*product, document);
        LitActorList actors;
        // Where the product doesn't move, the list stays empty and the loops below have nothing to
        // do.
        if (!movement.IsNone()) product->CollectActors(actors);
        if (among) std::erase_if(actors, [&](CLitActor* actor) { return !among->contains(actor); });
        for (CLitActor* const actor : actors)
            for (const std::int32_t id : LitListPlacesTakenAlong(*actor)) {
                LitRef<CLitKeyMap> keys = FindKeysOfProduct(*actor, id);
                if (!keys) {
                    // An annotation that its document doesn't animate still has to follow, so its
                    // place at rest serves as a single key at frame 0.
                    keys = LitMake<CLitKeyMap>();
                    keys->AddKeyValue(0, LitGetPlaceAtRest(*actor, id));
                }
                // Places for which the movement gives no keys are left out, so callers find no
                // null in the list.
                if ((keys = movement.Move(*actor, *keys))) list[actor][id] = keys;
            }
    }
    return list;
}

void CLitScenarioManager::TakeAnnotationsAlong(const LitTakenAlong& known,
                                               const CLitKAssyGroup* document,
                                               const std::set<const CLitModifiable*>* among) {
    LitScenarioTracks tracks;
    for (const auto& [annotation, places] : ListKeysTakenAlong(document, among))
        for (const auto& [id, keys] : places) {
            const CLitTrack* const own = annotation->GetTrack(id);
            // The last argument is true just for a track of the object's own, not for one that a
            // linked document has brought.
            if (!known.Follows(*annotation, id, own && !IsOfProduct(*own))) continue;
            const auto track = LitMake<CLitTrack>(annotation->FindModifier(id, true));
            track->SetKeyMap(keys);
            tracks[LitRef<CLitModifiable>(annotation)][id] = track;
        }
    // Attached together at the end, so the loop above judges by the tracks that were there before.
    ApplyTracks(tracks);
}

bool CLitScenarioManager::IsAnimatedByProduct(const CLitModifiable& object) const {
    const auto* const node = dynamic_cast<const CLitAssyNode*>(&object);
    // Starts at the parent: a linked group isn't animated by its own document, but by one further
    // up.
    for (const CLitAssyGroup* above = node ? node->GetParent() : nullptr; above;
         above = above->GetParent())
        if (FindProduct(*above)) return true;
    return false;
}

void CLitScenarioManager::KeepSpeedOfProducts(std::uint32_t formerRate) {
    const std::uint32_t rate = m_pVornic->GetKeyframer()->GetFPS();
    const CLitKAssyRoot* const parts = m_pVornic->GetSceneManager()->GetAssyRoot();
    if (rate == formerRate || !parts) return;
    // Keys count frames, so they must stretch with the rate: from 30 to 60 the factor is 2, and a
    // key at frame 45 moves to 90, still at 1.5 seconds.
    const double factor = double(rate) / formerRate;
    LitScaleLinkedAnimations(*parts, factor);
    for (auto& [address, product] : m_products)
        product.m_dFrameScale *= factor;
}

void CLitScenarioManager::ReturnTracksOfProducts() {
    LitScenarioTracks tracks;
    for (const auto& [address, product] : m_products) {
        auto* const group = dynamic_cast<CLitKAssyGroup*>(product.m_group->GetTarget());
        if (!group || !FindProduct(*group)) continue;
        const qsizetype length = group->GetIdent().size();
        for (CLitKAssyGroup* const object : ListGroupsBelow({group})) {
            const auto keys = product.m_keys.find(object->GetIdent().mid(length));
            if (keys == product.m_keys.end()) continue;
            for (const auto& [id, ofProduct] : keys->second) {
                // What the loaded scenario or the user's own look has already put there takes
                // precedence.
                if (object->GetTrack(id)) continue;
                const auto track = LitMake<CLitTrack>(object->FindModifier(id, true));
                // Not simply the keys of this product: if a document further out animates the same
                // property, its keys are used. So the order in which the products are visited
                // doesn't matter.
                track->SetKeyMap(FindKeysOfProduct(*object, id));
                tracks[LitRef<CLitModifiable>(object)][id] = track;
            }
        }
    }
    ApplyTracks(tracks);
}

// Takes all tracks and markers away and brings the objects back to neutral values. The parts
// themselves stay.
void CLitScenarioManager::ClearAnimation() {
    // A view would be seen without what it has moved, and have the former animation behind it.
    m_pVornic->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    CLitKKeyframer& keyframer = *m_pVornic->GetKeyframer();
    keyframer.Stop();
    const AnimationUpdate update(*m_pVornic);
    if (CLitKSelectionManager* const selections = m_pVornic->GetSelectionManager()) {
        // As after a click beside the parts.
        LitValue<CLitSelection> view;
        if (CLitViewport* const viewport = m_pVornic->GetCurrentViewport()) view->Add(viewport);
        selections->SetSelection(*view);
    }

    // Cameras stand beside the tree, and a part that isn't animated may have been moved.
    CLitModifiableSet objects = keyframer.GetAnimatedObjects();
    Groups groups;
    m_pVornic->GetSceneManager()->ListAssyGroups(groups);
    objects.insert(groups.begin(), groups.end());
    const auto toNeutral = LitMake<CLitCmdChangePropertyMap>(m_pVornic->GetPropertyManager());
    toNeutral->SetFromObjects(objects);
    keyframer.ClearAllTracks(false);
    keyframer.ClearMarkers();
    keyframer.Send(&CLitIObsKeyframer::OnMarkersChanged, this, keyframer.GetMarkers());

    const bool wasTouching = keyframer.IsTouchedWhileBusy();
    keyframer.SetTouchedWhileBusy(false);
    // Applied once the tracks are gone. The flag is off for just this step and then gets its
    // former value back.
    toNeutral->Apply();
    keyframer.SetTouchedWhileBusy(wasTouching);

    // What the former animation began with.
    if (!m_pVornic->GetViewportManager()) return;
    CLitFList<CLitView>& views = m_pVornic->GetViewportManager()->GetViews();
    // Runs backwards because a removal shifts the views behind it, which have been dealt with by
    // then.
    for (std::size_t i = views.GetCount(); i-- > 0;)
        if (views[i]->m_bBuiltIn) views.Remove(views[i]);
}

// The time stays the same, but its values are applied again, which is needed after tracks have
// been attached or cleared.
void CLitScenarioManager::ShowPresentTime() {
    CLitKKeyframer& keyframer = *m_pVornic->GetKeyframer();
    keyframer.ApplyTimeChange(-1, keyframer.GetTime());
    keyframer.Send(&CLitIObsKeyframer::OnMarkersChanged, this, keyframer.GetMarkers());
}

// Leaves the document without an animation but with the same scenario file. Without applyTime, the
// caller has to bring the display up to date.
void CLitScenarioManager::ResetAnimation(bool applyTime) {
    if (!CanAnimate(m_pVornic)) return;
    ClearAnimation();
    if (applyTime) ShowPresentTime();
    const auto root = LitMake<CLitScenario>();
    // The path is taken from the old root while it is still there. With it the new root has a
    // file, so SetModified goes on noting changes.
    root->m_strRelativeFilename = root->m_strAbsoluteFilename = m_root->m_strAbsoluteFilename;
    // Emptied before SetRoot, so that no part of the former scenario is left when the new root is
    // announced.
    m_unloaded.clear();
    m_elementsOfUnloaded = {};
    m_leftBehind.emplace();
    SetRoot(root);
}
