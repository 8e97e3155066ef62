/*
 * Walks the tree to list groups, objects and the files they refer to, finds nodes by path or name,
 * and edits the tree: it swaps the geometry of two actors, removes a needless top group, gives
 * nodes their identifiers and places cloned annotations. The lists rest on CollectNodes with
 * parents first, which CollectFileReferences needs in order to know what an instance brought.
 * SwapMeshGeometry first records both sides, then changes them, using the static helpers before
 * it. Clones are kept between BeginClone and the matching outermost EndClone.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/animation/scenario/LitScenarioManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneActors.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/LitNewId.h"
#include "engine/geometry/math/LitFrameTex.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "engine/selection/LitVisitModifiers.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitStyleSheets.h"
#include "engine/viewport/LitGhostOpacity.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"
#include "sgl/base/LitUserData.h"
#include "sgl/nodes/sglGeode.h"

#include <array>

namespace {

/// Calls for the group and every group below it, parents first.
template <class Function>
void ForEachGroup(CLitKAssyGroup* top, Function function) {
    if (!top) return;
    std::vector<CLitAssyNode*> nodes;
    // The nodes are gathered before the first call, so the function works on a fixed list and not
    // on the tree as it is being walked.
    top->CollectNodes(nodes);
    for (CLitAssyNode* node : nodes)
        if (CLitKAssyGroup* group = node->AsKGroup()) function(group);
}

/// Files that the animation of the document itself names, not that of a scenario in another file.
void CollectFilesOfOwnKeys(const CLitModifiable& object, std::set<QString>& files) {
    // A track with an origin or without a modifier is passed over. For the others each key is
    // asked, since every key may name another file.
    for (const auto& [id, track] : object.GetTracks())
        if (const CLitKeyMap* const keys =
                track->GetOrigin() || !track->GetModifier() ? nullptr : track->GetKeyMap())
            for (const auto& [time, key] : keys->GetKeys())
                object.CollectFileReference(files, key->GetValue());
}

/// The assembly in which the annotation's first anchored object stands.
CLitAssyGroup* FindAnchoredGroup(const CLitActor& annotation) {
    // An anchor whose owner isn't in the tree, or has no assembly above it, is passed over and the
    // next one is tried. Null means that none of them leads to an assembly.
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

// Appends to the paths without clearing them. The collected files go through a set, so each is
// added once and in sorted order, but a path that the caller already had can appear again.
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
            // The other document sees to the remaining files of this node. Only keys that this
            // document set on it can name files that are missing there.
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
    // The picture of the signature belongs to the record of the file and not to an object, so none
    // of the steps above finds it.
    CLitIOManager* const io = m_pVornic ? m_pVornic->GetIOManager() : nullptr;
    if (io && !io->m_record.m_signature.m_picturePath.isEmpty())
        files.insert(io->m_record.m_signature.m_picturePath);
    // Kept apart from the files until the loop is done, so that it goes only through what was
    // collected above.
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

// An empty path or the root's name gives the root, which is null without a tree. An exact match by
// FindByPath comes before the walk name by name.
CLitAssyNode* CLitSceneManager::FindNodeByPath(const QString& path) const {
    if (!m_root || path.isEmpty() || path == m_root->GetName()) return m_root.get();
    if (CLitAssyNode* const named = m_root->FindByPath(path)) return named;
    CLitAssyNode* node = m_root.get();
    for (const QStringView name : QStringView(path).split(u'.', Qt::SkipEmptyParts)) {
        CLitAssyGroup* const group = node->AsGroup();
        // The walk ends at an actor without children, even if names are left: for "A.B.C" with B
        // such an actor, B is returned. A name that isn't found on the way gives null instead.
        if (!group || (node->IsActor() && !group->HasChildren())) return node;
        node = group->FindChild(name);
        if (!node) return nullptr;
    }
    return node;
}

// With several assemblies of the same display name, the first in tree order is returned. Other
// groups with that name are passed over.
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
    // The order matters: the geode leaves the register under its former identifier, gets the new
    // one, and is entered again. A change in between would leave the old entry behind.
    if (server) server->UnregisterGeode(&geode);
    if (auto* const record = dynamic_cast<CLitUserData*>(geode.getUserData())) {
        record->m_strIdent = NewIdString().toStdString();
        record->m_strIdent2.clear();
    }
    if (server) server->RegisterGeode(&geode);
    actor.ClearGeometryReference();
}

// What the actor was given itself, as it has it now.
static LitRef<CLitPropertySet> GetGivenValues(const CLitActor& actor) {
    static const std::int32_t s_location = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    std::set<std::int32_t> ids;
    if (const LitRef<CLitPropertySet> neutral = actor.GetNeutralSet()) neutral->GetIDs(ids, 0xff);
    for (const auto& [id, track] : actor.GetTracks())
        ids.insert(id);
    // The location is left out because the values are applied again after the swap: the actors
    // trade shapes and stay where they are.
    ids.erase(s_location);
    const auto values = LitMake<CLitPropertySet>();
    for (const std::int32_t id : ids)
        if (const LitRef<CLitProperty> value = actor.GetPropertyById(id);
            value && value->ShouldSave())
            values->AddProperty(value);
    return values;
}

// Pictures and reflections lie on a shape without being in it.
static bool IsCover(const CLitProperty& value) {
    return value.GetName().startsWith(u"Texture.") || value.GetName() == u"Actor.Env.Effect";
}

// Has to run after the values were read and before the drawables are taken, so that the values
// still name the covers while the shape goes over without them.
static void TakeCoversOff(CLitActor& actor) {
    const auto none = LitMake<CLitPropEnum>(u"Actor.Env.Effect");
    if (const LitRef<CLitIModifier> effect = actor.FindModifier(none->GetNameID(), true))
        effect->Apply(none.get());
    actor.ClearTextures();
}

// Names the picture and the reflections.
static LitRef<CLitPropString> GetCover(const CLitActor& actor) {
    static const std::int32_t s_picture = CLitPropIDServer::Instance().GetID(u"Texture.Map.Path");
    const LitRef<CLitProperty> value = actor.GetPropertyById(s_picture);
    const auto* const picture = dynamic_cast<const CLitPropString*>(value.get());
    const auto cover = LitMake<CLitPropString>(LIT_COVER_OF_SHAPE);
    cover->SetValue(QString::number(actor.GetEnvEffect()) + u' ' +
                    (picture ? picture->GetValue() : QString()));
    return cover;
}

// A cover equal to the one noted at an earlier swap came with the shape and isn't the actor's own.
// Without such a note, whatever is shown counts as its own, and with neither picture nor effect
// the answer is false.
static bool HasOwnCover(const CLitActor& actor) {
    if (!actor.GetShownTexture() && !actor.GetEnvEffect()) return false;
    const LitRef<CLitPropString> cover = GetCover(actor);
    const auto* const ofShape =
        dynamic_cast<const CLitPropString*>(actor.GetNeutralProperty(cover->GetNameID()));
    return !ofShape || ofShape->GetValue() != cover->GetValue();
}

static void TakeCovers(CLitActor& actor, CLitPropertySet& own, const CLitPropertySet& others) {
    const auto visit = [&actor](const CLitPropertySet& set, const auto& change) {
        std::vector<CLitProperty*> values;
        set.GetProperties(values);
        // The loop holds a reference of its own to each value. Without it, removing a value from
        // the set could destroy it before the second removal reads its identifier. Covers with a
        // track are left alone, as the animation sets them.
        for (const LitRef<CLitProperty> value : values)
            if (IsCover(*value) && !actor.GetTrack(value->GetNameID())) change(*value);
    };
    // They may have come with the former shape.
    visit(own, [&](const CLitProperty& value) {
        own.RemoveProperty(value.GetNameID());
        actor.GetNeutralSet()->RemoveProperty(value.GetNameID());
    });
    actor.PlaceTextureFrame({});
    visit(others, [&](const CLitProperty& value) {
        actor.SetNeutralValue(&value);
        // A clone, so that the two sets don't share a property that a later change to one would
        // alter in the other.
        own.SetProperty(LitClone(value));
    });
}

// The actor keeps what it was given itself. The rest of its look comes with the geometry.
static void TakeLookOfGeometry(CLitActor& actor, const CLitPropertySet& own) {
    CLitMaterial look;
    // Called when the actor already holds the new drawables, so this colour is that of the new
    // geometry. The actor's own values are applied after it and take precedence.
    actor.SetOwnColor(actor.GetMaterial(look).m_diffuse, true);
    std::vector<std::int32_t> ids;
    own.GetIDs(ids, 0xff);
    std::ranges::sort(ids);
    LitVisitModifiers(actor, ids, true, [&](CLitIModifier& modifier) {
        modifier.Apply(own.FindProperty(modifier.GetPropertyID()));
    });
    if (actor.HasTexturedGeometry()) actor.ApplyTexture(actor.GetShownTexture());
    actor.RefreshTextures();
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
        // A quantity is left as it is on both actors unless both have a modifier for it.
        if (!modifierA || !modifierB) continue;
        modifierA->Apply(modifierB->GetProperty());
        modifierB->Apply(modifierA->GetProperty());
        a.AddNeutralProperty(id);
        b.AddNeutralProperty(id);
    }
}

// Returns false without having changed anything if either actor is null or has no geode. The work
// goes in two rounds: both sides are recorded and uncovered first, and only then is each one
// filled from what was recorded of the other.
bool CLitSceneManager::SwapMeshGeometry(CLitActor* a, CLitActor* b) {
    struct Side {
        CLitActor* m_pActor;
        sglGeode* m_pGeode;
        LitRef<CLitPropertySet> m_values;
        // Holds references, so the drawables live on while they are in neither geode.
        LitDrawableList m_geometry;
        bool m_bCovered;
    };
    std::array<Side, 2> sides;
    for (std::size_t i = 0; i < sides.size(); ++i) {
        CLitActor* const actor = i ? b : a;
        // Whether the cover is the actor's own is decided here, since the steps below take the
        // covers off and the answer would be lost.
        sides[i] = {actor,
                    actor ? dynamic_cast<sglGeode*>(actor->GetGeode()) : nullptr,
                    {},
                    {},
                    actor && HasOwnCover(*actor)};
        if (!sides[i].m_pGeode) return false;
    }
    SwapQuantitiesOfGeometry(*a, *b);
    for (Side& side : sides) {
        CLitVornic* const core = side.m_pActor->GetVornic();
        // The two actors may belong to different documents, so each is asked for its own core.
        if (core && core->GetSceneManager()) core->GetSceneManager()->StopOutlineThread();
        side.m_pActor->ClearRepresentation();
        side.m_values = GetGivenValues(*side.m_pActor);
        TakeCoversOff(*side.m_pActor);
        side.m_geometry = side.m_pActor->GetDrawables();
    }
    const auto replace = [](Side& side, const Side& other) {
        CLitActor& actor = *side.m_pActor;
        const CLitVornic* const core = actor.GetVornic();
        // Lives until the end of the lambda and so covers all the values that are set below.
        const LitUntrackedChange noKeys(core ? core->GetKeyframer() : nullptr, false);
        for (const auto& drawable : side.m_geometry)
            side.m_pGeode->removeGeometry(drawable.get());
        // Without any, it forgets how they were painted.
        actor.CollectDrawables();
        for (const auto& drawable : other.m_geometry)
            side.m_pGeode->addGeometry(drawable.get());
        OwnGeometry(actor, *side.m_pGeode);
        actor.CollectDrawables();
        // An actor with a cover of its own keeps it on the new shape. Otherwise its former covers
        // are taken away and those in the other set put in their place.
        if (!side.m_bCovered) TakeCovers(actor, *side.m_values, *other.m_values);
        TakeLookOfGeometry(actor, *side.m_values);
        // Noted after the look has been applied, so that it describes what is shown now. At the
        // next swap HasOwnCover finds the same text and lets the cover go with the shape.
        if (!side.m_bCovered) actor.PutNeutralProperty(GetCover(actor));
        if (core && core->GetViewportManager()) LitUpdateGhostOpacity(*core->GetViewportManager());
        actor.InvalidateBound();
        actor.SetDirty(LIT_NODE_LOCATION | LIT_NODE_APPEARANCE);
    };
    replace(sides[0], sides[1]);
    replace(sides[1], sides[0]);
    return true;
}

// Turns root, G, {a, b} into root, {a, b}. Only one level is removed, and a single actor at the
// top stays.
void CLitSceneManager::CollapseSingleTopGroup(CLitAssyRoot* root) {
    if (!root || root->GetChildCount() != 1) return;
    // The reference keeps the group alive while its children are moved and it is taken out of the
    // root.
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

// The map of used names is handed through the whole recursion, so identifiers are counted across
// the branch and, if the caller keeps the map, across several calls.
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
        // Being an actor is tested first, so a node that is both an actor and of the product type
        // is named as an actor.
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
    // The first copy of an annotation counts. A second one is neither stored nor put into the
    // order, so EndClone places each annotation's copy once.
    if (m_clones->m_copies.emplace(annotation, copy).second) m_clones->m_order.emplace_back(copy);
}

// Null outside of a cloning run as well as for an annotation that has no copy yet.
CLitActor* CLitSceneManager::FindClone(const CLitActor* annotation) const {
    if (!m_clones) return nullptr;
    const auto copy = m_clones->m_copies.find(annotation);
    return copy == m_clones->m_copies.end() ? nullptr : copy->second.get();
}

// An inner call only lowers the depth; the outermost places the copies, in the order in which they
// were added. Without a BeginClone it does nothing.
void CLitSceneManager::EndClone() {
    if (!m_clones || --m_clones->m_nDepth > 0) return;
    // Moved out before the copies are placed, so the manager is already out of the run: FindClone
    // gives null from here on, and a BeginClone set off by AddChild starts afresh.
    const std::unique_ptr<Clones> clones = std::move(m_clones);
    for (const LitRef<CLitActor>& copy : clones->m_order) {
        // A copy that has been given a place in the tree during the run stays there. The others go
        // to the assembly of their first anchored object, or under the root if there is none.
        if (copy->GetParent()) continue;
        CLitAssyGroup* const group = FindAnchoredGroup(*copy);
        (group ? group : m_root.get())->AddChild(copy.get());
    }
}
