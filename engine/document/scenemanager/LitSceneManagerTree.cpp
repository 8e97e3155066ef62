#include "engine/animation/LitTrack.h"
#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneActors.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/LitNewId.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitStyleSheets.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "sgl/base/LitUserData.h"
#include "sgl/nodes/sglGeode.h"

#include <array>

namespace {

/// Calls for the group and every group below it, parents first.
template <class Function>
void ForEachGroup(CLitKAssyGroup* top, Function function) {
    if (!top) return;
    std::vector<CLitAssyNode*> nodes;
    top->CollectNodes(nodes);
    for (CLitAssyNode* node : nodes)
        if (CLitKAssyGroup* group = node->AsKGroup()) function(group);
}

/// Files that the animation of the document itself names, not that of a scenario in another file.
void CollectFilesOfOwnKeys(const CLitModifiable& object, std::set<QString>& files) {
    for (const auto& [id, track] : object.GetTracks())
        if (const CLitKeyMap* const keys =
                track->GetOrigin() || !track->GetModifier() ? nullptr : track->GetKeyMap())
            for (const auto& [time, key] : keys->GetKeys())
                object.CollectFileReference(files, key->GetValue());
}

/// The assembly in which the annotation's first anchored object stands.
CLitAssyGroup* FindAnchoredGroup(const CLitActor& annotation) {
    for (const auto& [id, anchor] : annotation.GetAnchorMap())
        for (auto* node = dynamic_cast<CLitAssyNode*>(anchor->GetOwner()); node;
             node = node->GetParent())
            if (node->AsGroup() && node->AsGroup()->IsAssembly()) return node->AsGroup();
    return nullptr;
}

} // namespace

// Lists of the tree

void CLitSceneManager::ListAssyGroups(std::vector<CLitKAssyGroup*>& list) {
    ForEachGroup(m_root.get(), [&](CLitKAssyGroup* group) { list.push_back(group); });
}

void CLitSceneManager::ListAssyGroups(std::set<CLitKAssyGroup*>& set) {
    ForEachGroup(m_root.get(), [&](CLitKAssyGroup* group) { set.insert(group); });
}

void CLitSceneManager::CollectFlaggedGroups(std::vector<CLitKAssyGroup*>& list) {
    ForEachGroup(m_root.get(), [&](CLitKAssyGroup* group) {
        if (group->IsUpdateEnabled()) list.push_back(group);
    });
}

void CLitSceneManager::CollectFlaggedGroups(std::set<CLitKAssyGroup*>& set) {
    ForEachGroup(m_root.get(), [&](CLitKAssyGroup* group) {
        if (group->IsUpdateEnabled()) set.insert(group);
    });
}

void CLitSceneManager::CollectObjectList(std::vector<CLitModifiable*>& list) {
    if (!m_root) return;
    std::vector<CLitAssyNode*> nodes;
    m_root->CollectNodes(nodes);
    list.insert(list.end(), nodes.begin(), nodes.end());
}

void CLitSceneManager::CollectObjectSet(std::set<CLitModifiable*>& set) {
    std::vector<CLitModifiable*> objects;
    CollectObjectList(objects);
    set.insert(objects.begin(), objects.end());
}

void CLitSceneManager::CollectFileReferences(std::vector<QString>& paths, bool withInstances) {
    std::set<QString> files;
    std::vector<CLitAssyNode*> nodes;
    if (m_root) m_root->CollectNodes(nodes);
    // Brought by other documents: what stands in the tree, and the names of what stands beside it.
    std::set<const CLitAssyNode*> brought;
    QSet<QString> names;
    for (CLitAssyNode* const node : nodes) {
        if (const CLitAssyGroup* const group = withInstances ? nullptr : node->AsGroup())
            names += group->GetInstanceContent();
        const CLitAssyGroup* const above = withInstances ? nullptr : node->GetParent();
        if (above && (brought.contains(above) || !above->GetInstanceOfPath().isEmpty())) {
            brought.insert(node);
            CollectFilesOfOwnKeys(*node, files);
        } else {
            node->CollectFileReferences(files);
        }
    }
    const CLitLoadOnDemandManager* const demand =
        m_pVornic ? m_pVornic->GetLoadOnDemandManager() : nullptr;
    if (demand && !withInstances) demand->GetEditedProducts().CollectFileReferences(files);
    if (const CLitScenarioManager* const scenarios =
            m_pVornic && !withInstances ? m_pVornic->GetScenarioManager() : nullptr)
        scenarios->CollectFilesOfUnloaded(files);
    if (const auto* const compass = dynamic_cast<CLitModifiable*>(GetCompassObject()))
        compass->CollectFileReferences(files);
    CLitObject* const server = m_pVornic ? m_pVornic->GetObject<CLitAObjGlobalServer>() : nullptr;
    if (const auto* known = dynamic_cast<CLitObjGlobalServer*>(server))
        for (const auto& [identifier, object] : known->GetRegistry().GetSorted())
            if (!names.contains(identifier)) object->CollectFileReferences(files);
    if (const CLitViewportManager* const viewports =
            m_pVornic ? m_pVornic->GetViewportManager() : nullptr) {
        viewports->CollectFileReferences(files);
        for (std::int32_t kind = CLitView::LIT_VIEW; kind <= CLitView::LIT_CAD_PMI_VIEW; ++kind)
            for (const LitRef<CLitView>& view : viewports->GetViews(kind))
                if (!names.contains(view->GetName())) view->CollectFileReferences(files);
    }
    CLitIOManager* const io = m_pVornic ? m_pVornic->GetIOManager() : nullptr;
    if (io && !io->m_record.m_signature.m_picturePath.isEmpty())
        files.insert(io->m_record.m_signature.m_picturePath);
    std::set<QString> styleSheets;
    if (io)
        for (const QString& file : files)
            if (file.endsWith(u".svg", Qt::CaseInsensitive))
                for (const QString& sheet : LitListStyleSheets(io->FindResourceFile(file))) {
                    styleSheets.insert(sheet);
                    // Not what the document brought under the same name.
                    io->SetResource(sheet, sheet);
                }
    files.merge(styleSheets);
    paths.insert(paths.end(), files.begin(), files.end());
}

CLitAssyNode* CLitSceneManager::FindNodeByPath(const QString& path) const {
    if (!m_root || path.isEmpty() || path == m_root->GetName()) return m_root.get();
    if (CLitAssyNode* const named = m_root->FindByPath(path)) return named;
    CLitAssyNode* node = m_root.get();
    for (const QStringView name : QStringView(path).split(u'.', Qt::SkipEmptyParts)) {
        CLitAssyGroup* const group = node->AsGroup();
        if (!group || (node->IsActor() && !group->HasChildren())) return node;
        node = group->FindChild(name);
        if (!node) return nullptr;
    }
    return node;
}

CLitKAssyGroup* CLitSceneManager::FindProductGroup(const QString& name) const {
    if (!m_root) return nullptr;
    std::vector<CLitAssyNode*> nodes;
    m_root->CollectNodes(nodes);
    for (CLitAssyNode* node : nodes) {
        CLitKAssyGroup* const group = node->AsKGroup();
        if (group && group->IsAssembly() && group->GetDisplayName() == name) return group;
    }
    return nullptr;
}

// Editing

void CLitSceneManager::MarkCuttingPlanesDirty() {
    // Each part that moves asks for it. Hidden planes are marked when they are shown.
    for (CLitActor* plane : m_actors->m_cuttingPlanes.Get())
        plane->SetDirty(LIT_NODE_LOCATION);
}

// What the actor shows now is in none of the files that it came from.
static void OwnGeometry(CLitActor& actor, sglGeode& geode) {
    CLitObjGlobalServer* const server =
        actor.GetVornic() ? actor.GetVornic()->GetObjGlobalServer() : nullptr;
    if (server) server->UnregisterGeode(&geode);
    if (auto* const record = dynamic_cast<CLitUserData*>(geode.getUserData())) {
        record->m_strIdent = NewIdString().toStdString();
        record->m_strIdent2.clear();
    }
    if (server) server->RegisterGeode(&geode);
    actor.ClearGeometryReference();
}

// Of its look the actor keeps what it was given itself. The rest comes with the geometry.
static void TakeLookOfGeometry(CLitActor& actor, const CLitPropertySet& former) {
    static const std::array s_ids = [] {
        CLitPropIDServer& ids = CLitPropIDServer::Instance();
        return std::array{ids.GetID(u"Actor.Color"), ids.GetID(u"Actor.Shininess"),
                          ids.GetID(u"Actor.Emission")};
    }();
    CLitMaterial look;
    actor.SetOwnColor(actor.GetMaterial(look).m_diffuse, false);
    for (const std::int32_t id : s_ids)
        if (actor.HasNeutralProperty(id) || actor.GetTrack(id))
            if (const LitRef<CLitIModifier> modifier = actor.FindModifier(id, true))
                modifier->Apply(former.FindProperty(id));
}

// What documents know of a shape goes with it, also that nobody knows it.
static void SwapQuantitiesOfGeometry(CLitActor& a, CLitActor& b) {
    static const std::array s_ids = [] {
        CLitPropIDServer& ids = CLitPropIDServer::Instance();
        return std::array{ids.GetID(u"Actor.Prop.Area"), ids.GetID(u"Actor.Prop.Volume"),
                          ids.GetID(u"Actor.InertiaAxes"), ids.GetID(u"Actor.ChordalError")};
    }();
    for (const std::int32_t id : s_ids) {
        const LitRef<CLitIModifier> modifierA = a.FindModifier(id, true);
        const LitRef<CLitIModifier> modifierB = b.FindModifier(id, true);
        if (!modifierA || !modifierB) continue;
        modifierA->Apply(modifierB->GetProperty());
        modifierB->Apply(modifierA->GetProperty());
        a.AddNeutralProperty(id);
        b.AddNeutralProperty(id);
    }
}

bool CLitSceneManager::SwapMeshGeometry(CLitActor* a, CLitActor* b) {
    auto* const geodeA = a ? dynamic_cast<sglGeode*>(a->GetGeode()) : nullptr;
    auto* const geodeB = b ? dynamic_cast<sglGeode*>(b->GetGeode()) : nullptr;
    if (!geodeA || !geodeB) return false;
    for (CLitActor* const actor : {a, b}) {
        CLitVornic* const core = actor->GetVornic();
        if (core && core->GetSceneManager()) core->GetSceneManager()->StopOutlineThread();
        actor->ClearRepresentation();
    }
    const LitDrawableList geometryA = a->GetDrawables();
    const LitDrawableList geometryB = b->GetDrawables();
    const auto replace = [](CLitActor& actor, sglGeode& geode, const LitDrawableList& former,
                            const LitDrawableList& geometry) {
        const LitRef<CLitPropertySet> values = actor.CreatePropertySet();
        for (const auto& drawable : former)
            geode.removeGeometry(drawable.get());
        // Without any, it forgets how they were painted.
        actor.CollectDrawables();
        for (const auto& drawable : geometry)
            geode.addGeometry(drawable.get());
        OwnGeometry(actor, geode);
        actor.CollectDrawables();
        TakeLookOfGeometry(actor, *values);
        actor.InvalidateBound();
        actor.SetDirty(LIT_NODE_LOCATION | LIT_NODE_APPEARANCE);
    };
    SwapQuantitiesOfGeometry(*a, *b);
    replace(*a, *geodeA, geometryA, geometryB);
    replace(*b, *geodeB, geometryB, geometryA);
    return true;
}

void CLitSceneManager::CollapseSingleTopGroup(CLitAssyRoot* root) {
    if (!root || root->GetChildCount() != 1) return;
    const LitRef<CLitAssyNode> only = root->GetFirstChild();
    CLitAssyGroup* const group = only->AsGroup();
    if (!group || group->IsActor()) return;
    root->CopyPropertiesFrom(*group, true, true, true, false, true);
    CLitKAssyGroup* const placedRoot = root->AsKGroup();
    CLitKAssyGroup* const placedGroup = group->AsKGroup();
    if (placedRoot && placedGroup) placedRoot->SetLocalLocation(placedGroup->GetLocalLocation());
    for (const LitRef<CLitAssyNode>& child : group->GetChildList())
        root->AddChild(child.get());
    root->RemoveChild(group);
}

void CLitSceneManager::AssignIdents(CLitAssyNode* node, bool recursive,
                                    std::unordered_map<QString, int>& used) {
    if (!node) return;
    if (node->AsRoot()) {
        node->SetName(QStringLiteral("-1"));
    } else {
        QString text = node->GetName().isEmpty() ? node->GetDisplayName() : node->GetName();
        // The mark of converters stands before the name.
        if (text.startsWith(u"TRVGUID")) text = text.mid(text.indexOf(u'@') + 1);
        constexpr std::int32_t PRODUCT = 2;
        const CLitKAssyGroup* const group = node->AsKGroup();
        const bool isProduct = group && group->GetNodeType() == PRODUCT;
        node->SetName(CLitIO::BuildNodeIdentifier(text, used,
                                                  node->IsActor() ? CLitIO::LIT_IDENT_ACTOR
                                                  : isProduct     ? CLitIO::LIT_IDENT_PRODUCT
                                                                  : CLitIO::LIT_IDENT_INSTANCE));
    }
    if (!recursive || !node->AsGroup()) return;
    for (const LitRef<CLitAssyNode>& child : node->AsGroup()->GetChildList())
        AssignIdents(child.get(), true, used);
}

// Clones

void CLitSceneManager::BeginClone() {
    if (!m_clones) m_clones = std::make_unique<Clones>();
    ++m_clones->m_nDepth;
}

void CLitSceneManager::AddClone(const CLitActor* annotation, CLitActor* copy) {
    if (!m_clones || !annotation || !copy) return;
    if (m_clones->m_copies.emplace(annotation, copy).second) m_clones->m_order.emplace_back(copy);
}

CLitActor* CLitSceneManager::FindClone(const CLitActor* annotation) const {
    if (!m_clones) return nullptr;
    const auto copy = m_clones->m_copies.find(annotation);
    return copy == m_clones->m_copies.end() ? nullptr : copy->second.get();
}

void CLitSceneManager::EndClone() {
    if (!m_clones || --m_clones->m_nDepth > 0) return;
    const std::unique_ptr<Clones> clones = std::move(m_clones);
    for (const LitRef<CLitActor>& copy : clones->m_order) {
        if (copy->GetParent()) continue;
        CLitAssyGroup* const group = FindAnchoredGroup(*copy);
        (group ? group : m_root.get())->AddChild(copy.get());
    }
}
