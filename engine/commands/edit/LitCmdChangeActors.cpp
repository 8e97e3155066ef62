/*
 * Collects actors to add and to remove, and changes the document only in Apply: first the tree,
 * through the moves of the base class, then the scene, and last the selection and whatever else
 * hangs on the actors. Swap exchanges the two lists along with the moves, so the next Apply goes
 * the other way with the same code. The active coordinate system and the earlier selection are
 * held from one Apply to the next for that purpose. A recorded command writes both lists to XML,
 * and reading one applies it immediately.
 */
#include "engine/commands/edit/LitCmdChangeActors.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/edit/LitCmdChangeSelection.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKCommandInstanceFactory.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/tree/LitTreeCtrlViz.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/camera/LitUprightCamera.h"
#include "engine/views/LitQueryManager.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/services/FennixGUIServices.h"
#include "sgl/base/LitUserData.h"
#include "sgl/nodes/sglGeode.h"

#include <algorithm>
#include <array>

namespace {

// The name is the one that SaveXml gives to its element.
const LitCommandRegistrar s_cmdChangeActorsRegistrar("CLitCmdChangeActors", [](CLitVornic& core) {
    return LitRef<CLitCommand>(new CLitCmdChangeActors(&core));
});

constexpr char LIST[] = "ListActors";

/// The elements that list what is added, and then what is removed.
std::array<platform::XmlElement, 2> FindLists(const platform::XmlElement& element) {
    // Both lists have the same element name, so only their order tells them apart. SaveXml
    // therefore writes both, even when one is empty. A list that isn't there stays a default
    // element, and a third one is ignored.
    std::array<platform::XmlElement, 2> lists;
    std::size_t count = 0;
    for (const platform::XmlElement& child : element)
        if (child.rawName() == LIST && count < lists.size()) lists[count++] = child;
    return lists;
}

/// Whoever undoes a removal after the document was saved finds nothing of the parts in its geometry
/// file. That of a package lies unpacked in the work folder, and stays there.
void LoadOwnGeometry(const CLitVornic& core, const std::vector<CLitActor*>& actors) {
    CLitLoadOnDemandManager* const loader = core.GetLoadOnDemandManager();
    const CLitIOManager* const io = core.GetIOManager();
    if (!loader || !io || LitIsPassingFile(io->GetGeometryFile())) return;
    // Parts that name a source file of their own aren't in the document's geometry file and are
    // left out.
    LitActorList own;
    std::ranges::copy_if(actors, std::back_inserter(own),
                         [](const CLitActor* actor) { return actor->GetSourceFile().isEmpty(); });
    loader->LoadForView(own);
}

} // namespace

bool LitIsLoadingOnDemand(const CLitVornic& core) {
    const CLitLoadOnDemandManager* const loader = core.GetLoadOnDemandManager();
    return loader && (loader->IsLoading() || loader->IsUnloading());
}

void LitWarnNotLoaded(const char* key) {
    constexpr int NOT_LOADED = 11515;
    if (CFennixGUIServices* const services = CFennixGUIServices::Instance())
        services->MessageBoxById(NOT_LOADED, QLatin1String(key));
}

bool CLitCmdChangeActors::Actors::Add(CLitActor* actor) {
    // The null test must come first, or null would enter the set as a known actor. The set keeps
    // duplicates out, while the references in the list keep the actors alive, so the set's plain
    // pointers stay valid.
    if (!actor || !m_known.insert(actor).second) return false;
    m_list.emplace_back(actor);
    return true;
}

std::vector<CLitActor*> CLitCmdChangeActors::Actors::Get() const {
    std::vector<CLitActor*> actors;
    actors.reserve(m_list.size());
    for (const LitRef<CLitActor>& actor : m_list)
        actors.push_back(actor.get());
    return actors;
}

CLitCmdChangeActors::CLitCmdChangeActors(CLitVornic* core) : m_pVornic(core) {}

CLitCmdChangeActors::~CLitCmdChangeActors() = default;

std::size_t CLitCmdChangeActors::GetMemoryUsage() const {
    // An estimate for an actor's entries in the list and the set, without the actor itself: with
    // pointers of 8 bytes, 10 actors count as 480 bytes.
    constexpr std::size_t ACTOR = 6 * sizeof(void*);
    return CLitCmdChangeAssy::GetMemoryUsage() +
           (m_added.Get().size() + m_removed.Get().size()) * ACTOR;
}

// Adding

void CLitCmdChangeActors::NameGeometry(CLitActor& actor) const {
    // Shared by all commands, so that generated names go on counting from one command to the next.
    static int s_nUnnamed = 0;
    sglNode* const node = actor.GetGeode();
    if (!node) return;
    sglRef<CLitUserData> record = dynamic_cast<CLitUserData*>(node->getUserData());
    // An ident of "-1" counts as none. Such a record gets a new ident in place and keeps its other
    // data, while a node without a record gets a new one.
    if (!record || record->m_strIdent == "-1") {
        const std::string ident = CLitIO::NewIdString().toStdString();
        if (record) {
            record->m_strIdent = ident;
        } else {
            record = sglMake<CLitUserData>();
            record->m_strIdent = ident;
            record->m_bPersistent = !actor.IsSpecialActor();
            node->setUserData(record);
        }
        CLitObjGlobalServer* const server = m_pVornic ? m_pVornic->GetObjGlobalServer() : nullptr;
        // Reached only when the ident was made just now; a node that came with a valid one isn't
        // registered here. Geometry of special actors that got its record above isn't either, as
        // that record isn't persistent.
        if (server && actor.GetGeometryGeode() && record->m_bPersistent)
            server->RegisterGeode(actor.GetGeometryGeode(), actor.GetSourceFile());
    }
    const QString& name = actor.GetDisplayName();
    // Names go both ways. A nameless node takes the actor's display name or, failing that, a
    // counted one; then an actor without a proper name takes the node's. If both have none, both
    // become "vrk 0"; an unnamed actor whose node is called "bolt" becomes "bolt".
    if (node->getName().empty())
        node->setName(name.isEmpty() ? "vrk " + std::to_string(s_nUnnamed++) : name.toStdString());
    if (name.isEmpty() || name == u"Unknown")
        actor.SetDisplayName(QString::fromStdString(node->getName()));
}

CLitCmdChangeActors::Result CLitCmdChangeActors::AddActor(CLitAssyNode* node,
                                                          CLitAssyGroup* parent) {
    if (!node || !m_pVornic) return LIT_REFUSED;
    // Tested before anything is noted, so a refused node leaves the command as it was. While parts
    // are being loaded on demand, branches are partly loaded by nature, and the test would block
    // the loader's own changes.
    if (!m_bNoTreeChange && !LitIsLoadingOnDemand(*m_pVornic) &&
        (CLitAssyGroup::IsBranchPartlyLoaded(node) || CLitAssyGroup::IsBranchPartlyLoaded(parent)))
        return LIT_NOT_LOADED;
    // Add is false for null and for an actor that is listed already, so geometry is named once,
    // and nodes that aren't actors pass through.
    if (CLitActor* const actor = node->AsActor(); m_added.Add(actor)) NameGeometry(*actor);
    if (node->GetPathName() == u"-1") node->SetName(CLitIO::NewIdString());
    // No move is noted then, and groups below the node aren't listed.
    if (m_bNoTreeChange) return LIT_DONE;
    // A node that has a parent stays where it is unless the caller names another: it's listed as
    // added, but gets no move.
    if (!parent && !node->GetParent() && m_pVornic->GetSceneManager())
        parent = m_pVornic->GetSceneManager()->GetAssyRoot();
    if (parent) SetParent(node, parent);
    // Groups below are listed too, so that they are registered and enter the scene. They have a
    // parent already and are passed none, so they get no moves and travel with the top of their
    // branch.
    if (CLitAssyGroup* const group = node->AsGroup())
        for (CLitAssyNode& child : group->GetChildren())
            if (child.AsGroup()) AddActor(&child);
    return LIT_DONE;
}

void CLitCmdChangeActors::AddActors(const std::vector<CLitActor*>& actors) {
    // One actor that isn't loaded doesn't stop the others. A refused one, such as null, causes no
    // warning.
    bool isLoaded = true;
    for (CLitActor* const actor : actors)
        isLoaded &= AddActor(actor) != LIT_NOT_LOADED;
    if (!isLoaded) LitWarnNotLoaded("BranchNotFullyLoadedAddActors");
}

// Removing

bool CLitCmdChangeActors::MustStay(CLitAssyNode& node) const {
    // The document needs the top of its tree.
    if (node.AsRoot() && !node.GetParent()) return true;
    // Callers make sure that there is a document. Without an IO manager no rights are set, and
    // only the node itself can object.
    const CLitIOManager* const io = m_pVornic->GetIOManager();
    const std::uint32_t rights = io ? GetLoadSaveFlags(io->m_record, 2) : 0;
    // Meshes are held back only if both rights are set; one of the two isn't enough. The right to
    // keep actors holds everything by itself.
    constexpr std::uint32_t KEEP_PARTS = LIT_RIGHT_SAVE | LIT_RIGHT_KEEP_PARTS;
    const CLitKAssyGroup* const group = node.AsKGroup();
    return !node.CanRemove() || rights & LIT_RIGHT_KEEP_ACTORS ||
           (group && group->IsMesh() && (rights & KEEP_PARTS) == KEEP_PARTS);
}

CLitCmdChangeActors::Result CLitCmdChangeActors::RemoveActor(CLitAssyNode* node, bool checkLoaded) {
    if (!node || !m_pVornic || MustStay(*node)) return LIT_REFUSED;
    const CLitLoadOnDemandManager* const loader = m_pVornic->GetLoadOnDemandManager();
    if (checkLoaded && loader && !LitIsLoadingOnDemand(*m_pVornic) &&
        loader->IsBranchAwaited(*node))
        return LIT_NOT_LOADED;
    // A node that isn't a group stands for itself; for a group, the list is filled from its branch
    // instead.
    std::vector<CLitAssyNode*> nodes{node};
    if (CLitAssyGroup* const group = node->AsGroup()) {
        nodes.clear();
        group->CollectNodes(nodes);
        // A single node that must stay holds back the whole branch. This is settled before the
        // first entry is made, so a refusal changes nothing.
        if (group->HasChildren() &&
            std::ranges::any_of(nodes, [this](CLitAssyNode* below) { return MustStay(*below); }))
            return LIT_REFUSED;
    }
    // All actors of the branch are listed, because each must leave the scene, but only the top
    // gets a move. If a node above was taken out earlier, there is no further move at all.
    for (CLitAssyNode* const gone : nodes)
        m_removed.Add(gone->AsActor());
    // What stands below stays there, and comes back with it.
    if (!IsTakenOut(node)) SetParent(node, nullptr);
    return LIT_DONE;
}

void CLitCmdChangeActors::RemoveActors(const std::vector<CLitAssyNode*>& nodes) {
    bool isLoaded = true;
    for (CLitAssyNode* const node : nodes)
        isLoaded &= RemoveActor(node) != LIT_NOT_LOADED;
    // Done here rather than in Apply, while the parts are still in the document. The list can't
    // have entries without a document, as RemoveActor refuses everything then.
    if (!m_removed.empty()) LoadOwnGeometry(*m_pVornic, m_removed.Get());
    if (!isLoaded) LitWarnNotLoaded("BranchNotFullyLoadedRemoveActors");
}

// Applying

bool CLitCmdChangeActors::IsQuiet() const {
    // A command without any moves counts as quiet too. One group that is no special actor, or that
    // the tree shows, is enough to make it a full change.
    return std::ranges::all_of(GetMoves(), [](const Move& move) {
        CLitKAssyGroup* const group = move.m_node->AsKGroup();
        if (!group || !group->IsSpecialActor()) return false;
        const auto* const listed = dynamic_cast<const CLitTreeCtrlViz*>(group);
        return !listed || !listed->IsShownInTree();
    });
}

// What has come into an added group without a step of its own, such as a product, goes with it.
void CLitCmdChangeActors::CollectRemoved() {
    // A move without a target parent takes its node out. That is so for a removal, and also when
    // an addition is undone, since Swap has put the earlier, empty place into the target. Actors
    // that are listed already are skipped by Add.
    for (const Move& move : GetMoves()) {
        CLitAssyGroup* const group = move.m_target.m_parent ? nullptr : move.m_node->AsGroup();
        std::vector<CLitActor*> actors;
        if (group) group->CollectActors(actors);
        for (CLitActor* const actor : actors)
            m_removed.Add(actor);
    }
}

void CLitCmdChangeActors::ChangeTree() {
    // Removed actors are unregistered while they still stand in the tree, and PutIntoScene
    // registers the added ones once they have their new place. Idents depend on the place, so this
    // can't be moved behind the moves.
    CLitObjGlobalServer* const server = m_pVornic->GetObjGlobalServer();
    if (server && m_bRegisterIdents)
        for (CLitActor* const actor : m_removed.Get())
            server->UnregisterObject(QString(), actor);
    const bool isQuiet = IsQuiet();
    bool hasDropped = false;
    // The operator doesn't stop at the first hit, so every node that gets a new parent drops its
    // tracks, and observers hear of it once.
    if (!isQuiet)
        // Those that leave the document keep theirs for their return.
        for (const Move& move : GetMoves())
            hasDropped |= move.m_target.m_parent && move.m_node->RemoveSourcedTracks();
    CLitKKeyframer* const keyframer = m_pVornic->GetKeyframer();
    if (hasDropped && keyframer)
        keyframer->Send(&CLitIObsKeyframer::OnTracksChanged, this, std::vector<CLitTrack*>());
    // Nobody needs to hear of it: the nodes move, but OnAssyChanged isn't sent and the scenarios
    // aren't marked.
    if (isQuiet) {
        MoveNodes();
        return;
    }
    CLitCmdChangeAssy::Apply();
    MarkScenarios(*m_pVornic);
}

void CLitCmdChangeActors::PutIntoScene(CLitSceneManager& scene) {
    const std::vector<CLitActor*> actors = m_added.Get();
    // An Apply that only removes ends here, but m_forgotten gets its Return even so.
    if (actors.empty()) return m_forgotten.Return(*m_pVornic, this);
    CLitObjGlobalServer* const server = m_pVornic->GetObjGlobalServer();
    for (CLitActor* const actor : actors) {
        // Hidden actors are registered and reported as added like the others, but don't enter the
        // scene.
        if (server && m_bRegisterIdents) server->RegisterObject(QString(), actor);
        if (actor->IsVisible()) scene.AddActor(actor);
    }
    // Held since TakeOutOfScene took it away. It's set after the actors are in the scene again,
    // and the exchange empties the member, so that a later Apply doesn't set it once more.
    if (m_activeCS) scene.SetActiveCS(std::exchange(m_activeCS, nullptr));
    if (IsNotifying()) scene.Send(&CLitIObsSceneManager::OnActorsAdded, &scene, actors);

    const CLitQueryManager* const queries = m_pVornic->GetManager<CLitQueryManager>();
    const CLitCommandManager* const commands = m_pVornic->GetCommandManager();
    CLitKSelectionManager* const manager = m_pVornic->GetSelectionManager();
    // True only if an active query waits for the result. During undo, or with a locked selection,
    // the selection isn't taken over.
    const bool isForTool = queries && queries->HasActiveQuery() &&
                           !(commands && commands->IsUndoing()) &&
                           !(manager && manager->IsSelectionLocked());
    // Actors that come back may select themselves again.
    if (isForTool && manager) m_selectedBefore = LitMake<CLitSelection>(*manager->GetSelection());
    m_forgotten.Return(*m_pVornic, this);
    if (!isForTool) return;
    // The tool goes on with what it has made.
    LitValue<CLitSelection> selection;
    for (CLitActor* const actor : actors)
        selection->Add(actor);
    // Applied directly and not through the command manager, as it's part of this command.
    // TakeOutOfScene restores the earlier selection from m_selectedBefore.
    const auto select = LitMake<CLitCmdChangeSelection>(manager, server);
    select->SetSelection(*selection);
    select->Apply();
}

void CLitCmdChangeActors::TakeOutOfScene(CLitSceneManager& scene) {
    const std::vector<CLitActor*> actors = m_removed.Get();
    CLitKSelectionManager* const manager = m_pVornic->GetSelectionManager();
    // Read before the actors leave, because their removal can change the selection.
    const bool isDeselected = manager && manager->GetSelection()->GetSingleViewport();
    // This reference keeps the coordinate system while its actor is removed. It's remembered only
    // if the scene has no active one afterwards; if another system is still active, there is
    // nothing to bring back.
    const LitForwardRef<CLitCS> activeCS = scene.HoldActiveCS();
    for (CLitActor* const actor : actors)
        scene.RemoveActor(actor);
    if (activeCS && !scene.GetActiveCS()) m_activeCS = activeCS;
    // Without notification, neither the dependent objects nor the selection are dealt with.
    if (!IsNotifying()) return;
    std::vector<CLitAssyNode*> nodes;
    for (const Move& move : GetMoves()) {
        // Nodes that only change their parent stay in the document, and so does what refers to
        // them.
        if (move.m_target.m_parent) continue;
        if (CLitAssyGroup* const group = move.m_node->AsGroup()) group->CollectNodes(nodes);
    }
    std::set<CLitKAssyGroup*> groups;
    for (CLitAssyNode* const node : nodes)
        if (CLitKAssyGroup* const group = node->AsKGroup()) groups.insert(group);
    // The earlier selection returns only if this command stored one, no single viewport was
    // selected before the removal, and now nothing or just a viewport is. Whatever else the user
    // has selected since is left alone.
    if (!groups.empty()) m_forgotten.Remove(*m_pVornic, actors, groups);
    // What is selected goes with them, and the view takes its place.
    if (m_selectedBefore && manager && !isDeselected &&
        (manager->GetSelection()->IsEmpty() || manager->GetSelection()->GetSingleViewport()))
        manager->SetSelection(*m_selectedBefore);
}

bool CLitCmdChangeActors::Apply() {
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    if (!scene) return false;
    // Must precede the notification and the scene changes below, which rely on a complete list of
    // removed actors.
    CollectRemoved();
    // The order matters: observers hear of leaving actors while these are still in tree and scene,
    // and the tree changes before the scene, so that added actors are registered and shown at
    // their new places.
    const auto change = [&] {
        if (IsNotifying() && !m_removed.empty())
            scene->Send(&CLitIObsSceneManager::OnActorsLeaving, scene, m_removed.Get());
        if (!m_bNoTreeChange) ChangeTree();
        PutIntoScene(*scene);
        TakeOutOfScene(*scene);
    };
    // The coordinate system that gives the vertical axis may be among them.
    if (const LitRef<CLitViewport> viewport = m_pVornic->GetCurrentViewport())
        LitTurnUpright(*viewport, change);
    else
        change();
    return true;
}

bool CLitCmdChangeActors::Swap() {
    // Both must turn together: with only the lists exchanged, actors would enter the scene while
    // their nodes leave the tree.
    std::swap(m_added, m_removed);
    return CLitCmdChangeAssy::Swap();
}

// XML

void CLitCmdChangeActors::SaveXml(const platform::XmlElement& parent) const {
    const platform::XmlElement element = XmlAppendElement(parent, "CLitCmdChangeActors");
    const platform::XmlElement added = XmlAppendElement(element, LIST);
    CLitSaveContext context;
    // Only the tops of added branches are written. An actor whose parent is being added as well is
    // left out, or it would be listed twice.
    for (CLitActor* const actor : m_added.Get())
        if (!m_added.Contains(actor->GetParent() ? actor->GetParent()->AsActor() : nullptr))
            actor->SaveXML(added, &context);
    // What has left the tree already is named as it was there.
    std::unordered_map<const CLitAssyNode*, QString> places;
    // An actor that was taken out has lost the upper part of its ident. If "pump" was removed from
    // "hall", the actor "pump.rotor" below it is written as "hall.pump.rotor". Nodes from directly
    // below the root need no prefix.
    for (const Move& move : GetMoves())
        if (CLitAssyGroup* const before = move.m_before.m_parent.get();
            before && !before->AsRoot() && !move.m_node->GetParent())
            places[move.m_node.get()] = before->GetIdent() + u'.';
    const platform::XmlElement removed = XmlAppendElement(element, LIST);
    for (CLitActor* const actor : m_removed.Get()) {
        // The place is stored for the top of the removed branch, so actors further down find it
        // through their root.
        const auto place = places.find(actor->GetRoot());
        const QString ident = actor->GetIdent();
        // The element name is the same for all kinds of actors, as LoadXml reads only the ident.
        XmlSetAttribute(XmlAppendElement(removed, "CLitActorMesh"), "Ident",
                        place == places.end() ? ident : place->second + ident);
    }
}

void CLitCmdChangeActors::LoadXml(const platform::XmlElement& element,
                                  CLitObjGlobalServer* server) {
    auto* const factories = dynamic_cast<CLitKObjGlobalServer*>(server);
    if (!factories) return;
    const auto [added, removed] = FindLists(element);
    CLitLoadContext context;
    LitCreatedObjects created;
    for (const platform::XmlElement& child : added)
        if (child.isElement()) factories->CreateObject(child, created, false, context);
    // Created objects that have a parent came with their branch, and AddActor finds the groups
    // among them by itself. Only the tops are passed on.
    std::vector<CLitActor*> actors;
    for (const LitRef<CLitObject>& object : created)
        if (auto* const node = dynamic_cast<CLitAssyNode*>(object.get());
            node && !node->GetParent())
            actors.push_back(node->AsActor());
    AddActors(actors);
    // An ident that isn't found gives null, which RemoveActor refuses without a warning.
    std::vector<CLitAssyNode*> gone;
    for (const platform::XmlElement& child : removed)
        if (child.isElement())
            gone.push_back(dynamic_cast<CLitAssyNode*>(
                server->FindModifiable(XmlGetAttribute(child, "Ident"))));
    RemoveActors(gone);
    Apply();
    // The lists and moves are emptied, so the command no longer holds the actors. References
    // between the new objects are resolved last, when these are in the document.
    m_added = m_removed = {};
    ClearMoves();
    factories->ResolveObjects(context);
}
