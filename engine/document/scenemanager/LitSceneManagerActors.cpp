/*
 * Keeps a scene's actors in step in three places: their nodes in the scene graph, the registry
 * m_actors, and lists cached by category. AddActor and RemoveActor change the node and the
 * registry and then mark the affected lists, which GetActors rebuilds on demand. Actor sets form a
 * stack of temporary scenes: PushActorSet saves the registry, node moves are noted in the
 * innermost set, and PopActorSet undoes them. While a set is open, the cached lists still draw on
 * the registry from before the first push, whereas IsRegistered and getters such as GetLights read
 * the current one.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneActors.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/viewport/LitActorBoxes.h"
#include "engine/viewport/LitViewportManager.h"
#include "sgl/nodes/sglTransform.h"

#include <algorithm>
#include <limits>
#include <unordered_set>

namespace {

using Transform = sglTransform<float>;

void Append(LitActorList& list, const LitActorList& actors) {
    list.insert(list.end(), actors.begin(), actors.end());
}

/// A node for the children of another, which they don't leave.
sglRef<Transform> MakeStandIn(const Transform& node, bool filled) {
    auto standIn = sglMake<Transform>();
    standIn->setMatrix(node.getMatrix(), node.getInverse());
    for (std::size_t i = 0; filled && i < node.getNumChildren(); ++i)
        standIn->addChild(node.getChild(i));
    return standIn;
}

bool IsChild(const sglNode& node, const sglGroup& parent) {
    for (std::size_t i = 0; i < node.getNumParents(); ++i)
        if (node.getParent(i) == &parent) return true;
    return false;
}

// Takes the node from all its parents and adds one to emptied for each parent left without
// children. Those parents stay in the graph until SweepEmptyNodes. Returns false if there was no
// parent to begin with.
bool TakeOut(sglNode& node, std::size_t& emptied) {
    if (!node.getNumParents()) return false;
    // The parents may hold the last references, so this one keeps the node alive until the loop is
    // through.
    const sglRef<sglNode> guard(&node);
    while (sglGroup* const parent = node.getParent(0)) {
        parent->removeChild(&node);
        if (!parent->getNumChildren()) ++emptied;
    }
    return true;
}

} // namespace

// Nodes

void CLitSceneManager::AttachNode(CLitActor& actor) {
    sglNode* const node = actor.GetGeode();
    // Texts that keep clear of the model are drawn over the finished picture.
    if (!node || !GetCollaborationsNode() || actor.IsPlacedAsCallout()) return;
    ActorSet* const set = m_actorSets.empty() ? nullptr : m_actorSets.back().get();
    // With no entry yet, nullptr is noted, which tells PopActorSet that the node was out of the
    // scene. An existing entry is left as it is, so the first state noted in a set wins: a node
    // added, removed and added again still has nullptr and is taken out by the pop.
    if (set && !node->getNumParents()) {
        // Back to where it was, if it was in the scene.
        const auto [former, wasOut] = set->m_places.try_emplace(node, nullptr);
        if (!wasOut && former->second) former->second->addChild(node);
    }

    Transform* const place = actor.IsSpecialActor() ? m_collaborations.get() : m_geometries.get();
    // Outside a set no former place is known, so a node that was detached gets a new Transform
    // here. The old one stays behind empty, which is what SweepEmptyNodes later clears.
    if (!node->getNumParents()) {
        const auto transform = sglMake<Transform>();
        transform->addChild(node);
        place->addChild(transform.get());
        actor.UpdateGeodeTransform();
    }
    if (!set || !set->m_shownCollaborations) return;

    sglGroup* const parent = node->getParent(0);
    const bool direct = parent == m_geometries.get() || parent == m_collaborations.get();
    sglNode* const branch = direct ? node : parent;
    Transform* const shown =
        (actor.IsSpecialActor() ? set->m_shownCollaborations : set->m_shownGeometries).get();
    if (!IsChild(*branch, *shown)) shown->addChild(branch);
}

bool CLitSceneManager::DetachNode(CLitActor& actor) {
    const sglRef<sglNode> node = actor.GetGeode();
    if (!node || !node->getNumParents()) return false;
    // Noted before TakeOut, after which there is no parent left to ask. If AttachNode or an
    // earlier detach in this set has made an entry, that one stays.
    if (!m_actorSets.empty()) {
        m_actorSets.back()->m_places.try_emplace(node, node->getParent(0));
    }
    TakeOut(*node, m_nEmptyNodes);
    // With a set open, an emptied parent may be the very place a node must return to. Sweeping it
    // would make PopActorSet hang the node below a Transform that is no longer in the scene.
    if (m_actorSets.empty()) SweepEmptyNodes();
    return true;
}

// A sweep rebuilds both child lists, so it waits for at least 64 emptied nodes that also come to
// half of all children. With 100 and 60 children the half is 80: 79 are left alone, 80 start a
// sweep. With 100 children in all, the half is 50 and the limit of 64 decides.
void CLitSceneManager::SweepEmptyNodes() {
    // Both at once: what was emptied is counted for both.
    if (!m_collaborations || m_nEmptyNodes < 64 ||
        m_nEmptyNodes < (m_geometries->getNumChildren() + m_collaborations->getNumChildren()) / 2)
        return;
    m_nEmptyNodes = 0;
    for (Transform* place : {m_geometries.get(), m_collaborations.get()}) {
        // Taken out from the end, where it costs nothing.
        std::vector<sglRef<sglNode>> kept;
        while (const std::size_t count = place->getNumChildren()) {
            sglRef<sglNode> child = place->removeChildAt(count - 1);
            const auto* const group = dynamic_cast<sglGroup*>(child.get());
            if (!group || group->getNumChildren()) kept.push_back(std::move(child));
        }
        // The kept children were gathered from last to first, so they are added backwards to
        // restore their order: A, B, C with B empty is kept as C, A and comes back as A, C.
        for (auto child = kept.rbegin(); child != kept.rend(); ++child)
            place->addChild(child->get());
    }
}

// Registered actors

LitSceneActors& CLitSceneManager::ChangeActors() {
    // Copy on write: PushActorSet shares the registry with the set instead of copying it. The
    // first change made while it is shared works on a copy, so the saved registry stays as it was.
    // Changes to m_actors must therefore go through here.
    if (m_actors.use_count() > 1) m_actors = std::make_shared<LitSceneActors>(*m_actors);
    return *m_actors;
}

void CLitSceneManager::AddActor(CLitActor* actor) {
    if (!actor) return;
    // Annotations settle where they are when they enter.
    if (!m_actors->m_all.Contains(*actor)) PlaceAnchorOwners(*actor);
    // Contains is asked before ChangeActors, so that adding a known actor doesn't copy a shared
    // registry for nothing.
    const bool added = !m_actors->m_all.Contains(*actor) && ChangeActors().Add(*actor);
    // Done for registered actors too: one that was removed with detachOnly gets its node back
    // here, without being announced a second time.
    AttachNode(*actor);
    if (!added) return;
    InvalidateLists(*actor);
    actor->OnSceneEntered();
}

void CLitSceneManager::AddActors(const LitActorList& actors) {
    for (CLitActor* actor : actors)
        AddActor(actor);
}

bool CLitSceneManager::RemoveActor(CLitActor* actor, bool detachOnly) {
    if (!actor) return false;
    // Keeps the actor alive while its node and its registration go, as it is still used below. The
    // guard stays empty if AddRef(0) reports no positive count.
    const LitRef<CLitActor> guard = actor->AddRef(0) > 0 ? actor : nullptr;
    const bool detached = DetachNode(*actor);
    // Only the node is gone: the actor stays registered and the cached lists keep their state.
    if (detachOnly) return detached;
    if (m_actors->m_all.Contains(*actor)) {
        ChangeActors().Remove(*actor);
        InvalidateLists(*actor);
    }
    // What is measured from a hidden coordinate system still is.
    if (m_activeCS && m_activeCS.GetObject().get() == static_cast<CLitObject*>(actor) &&
        !actor->GetAssyRoot())
        SetActiveCS(nullptr);
    return detached;
}

void CLitSceneManager::RemoveAllActors(bool /*unregisterOnly*/) {
    if (!m_actorSets.empty()) {
        ActorSet& set = *m_actorSets.back();
        // The compass has a place of its own below the scene root.
        if (auto* compass = dynamic_cast<CLitActor*>(m_compass.GetObject().get()))
            DetachNode(*compass);
        if (GetCollaborationsNode()) {
            set.m_shownGeometries = MakeStandIn(*m_geometries, false);
            set.m_shownCollaborations = MakeStandIn(*m_collaborations, false);
            ShowNodes(set.m_shownGeometries.get(), set.m_shownCollaborations.get());
        }
        m_actors = std::make_shared<LitSceneActors>();
    } else {
        // Holds the former registry, and with it the list being walked, until the loop ends;
        // m_actors is already the new, empty one.
        const std::shared_ptr<LitSceneActors> former =
            std::exchange(m_actors, std::make_shared<LitSceneActors>());
        for (CLitActor* actor : former->m_all.Get())
            DetachNode(*actor);
        InvalidateCategories();
    }
    SetActiveCS(nullptr);
}

void CLitSceneManager::ReleaseObjects() {
    StopOutlineThread();
    ClearQueuedModels();
    RemoveAllActors();
    SetTargetObject(nullptr);
    SetCurrentView(nullptr);
    SetCompass(nullptr);
    m_environment.reset();
    m_markedActors.clear();
    m_pendingStates.clear();
    m_clones.reset();
}

// Answers for the current registry, so after RemoveAllActors in an open set it is false even for
// actors that the document still has. A null actor gives false.
bool CLitSceneManager::IsRegistered(const CLitActor* actor) const {
    return actor && m_actors->m_all.Contains(*actor);
}

// Actor sets

void CLitSceneManager::ShowNodes(Transform* geometries, Transform* collaborations) {
    const auto show = [&](sglRef<Transform>& shown, Transform* own, Transform* node) {
        if (!own) return;
        sglNode* const former = shown ? shown.get() : own;
        if (!node) node = own;
        const std::size_t index = m_sceneRoot->indexOfChild(former);
        if (index != sglGroup::NotFound && node != former) m_sceneRoot->replaceChild(index, node);
        shown = node;
    };
    show(m_shownGeometries, m_geometries.get(), geometries);
    show(m_shownCollaborations, m_collaborations.get(), collaborations);
}

void CLitSceneManager::PushActorSet() {
    auto set = std::make_unique<ActorSet>();
    set->m_actors = m_actors;
    set->m_activeCS = m_activeCS;
    const ActorSet* const outer = m_actorSets.empty() ? nullptr : m_actorSets.back().get();
    if (outer && outer->m_shownCollaborations) {
        set->m_shownGeometries = MakeStandIn(*outer->m_shownGeometries, true);
        set->m_shownCollaborations = MakeStandIn(*outer->m_shownCollaborations, true);
        ShowNodes(set->m_shownGeometries.get(), set->m_shownCollaborations.get());
    }
    m_actorSets.push_back(std::move(set));
}

void CLitSceneManager::PopActorSet() {
    if (m_actorSets.empty()) return;
    // Taken off the stack first, so that back() below is the outer set.
    const std::unique_ptr<ActorSet> set = std::move(m_actorSets.back());
    m_actorSets.pop_back();
    m_actors = set->m_actors;
    for (const auto& [node, place] : set->m_places) {
        // A node that is back at its noted place needs no move. Any other is taken out wherever it
        // hangs, and stays out if its place is null.
        if (place && node->getNumParents() && node->getParent(0) == place) continue;
        TakeOut(*node, m_nEmptyNodes);
        if (!place) continue;
        place->addChild(node.get());
        // The place has a child again and no longer counts as empty. The test keeps the unsigned
        // count from wrapping below zero.
        if (m_nEmptyNodes) --m_nEmptyNodes;
    }
    const ActorSet* const outer = m_actorSets.empty() ? nullptr : m_actorSets.back().get();
    ShowNodes(outer ? outer->m_shownGeometries.get() : nullptr,
              outer ? outer->m_shownCollaborations.get() : nullptr);
    m_activeCS = set->m_activeCS;
}

bool CLitSceneManager::IsActorSetOpen() const { return !m_actorSets.empty(); }

// Lists

bool CLitSceneManager::IsInTree(CLitActor& actor) const {
    return m_root && actor.GetAssyRoot() == static_cast<CLitAssyRoot*>(m_root.get());
}

void CLitSceneManager::InvalidateCategories() { m_categories->Invalidate(); }

void CLitSceneManager::InvalidateLists(CLitActor& actor) {
    // Changes within a set don't reach the cached lists, which ComputeCategory builds from the
    // registry of the outermost set, so there is nothing to mark.
    if (IsActorSetOpen()) return;
    InvalidateBounds();
    MarkCuttingPlanesDirty();
    // A plane that is hidden lets its sections go.
    if (actor.IsCuttingPlane()) actor.SetDirty(LIT_NODE_LOCATION);
    if (!IsInTree(actor)) return InvalidateCategories();
    // It stays in the document and is only shown or hidden.
    (*m_categories)[LitActorCategory::LIT_VISIBLE].m_bValid = false;
    (*m_categories)[LitActorCategory::LIT_VISIBLE_COLLABORATIONS].m_bValid = false;
}

// Categories build on each other through GetActors, for example LIT_TEXTS on LIT_SPECIAL and that
// on LIT_ALL. A new category must not lead back to itself, or the calls would never end.
void CLitSceneManager::ComputeCategory(LitActorCategory category, LitActorList& list) {
    // While actors are swapped for a drawing, the document is what it was before.
    const LitSceneActors& registered =
        m_actorSets.empty() ? *m_actors : *m_actorSets.front()->m_actors;
    const auto filter = [&](const LitActorList& actors, auto belongs) {
        std::copy_if(actors.begin(), actors.end(), std::back_inserter(list), belongs);
    };
    const auto hasKind = [](std::uint32_t kinds) {
        return [kinds](const CLitActor* actor) { return actor->HasKind(kinds); };
    };

    switch (category) {
    case LitActorCategory::LIT_ALL:
        if (m_root) m_root->CollectActors(list);
        // Tree actors came from m_root already, registered or not. Leaving them out here keeps
        // them from being listed twice.
        filter(registered.m_all.Get(), [&](CLitActor* actor) { return !IsInTree(*actor); });
        // The BOM table isn't registered while it is hidden.
        if (const auto* const viewports = m_pVornic ? m_pVornic->GetViewportManager() : nullptr)
            filter(viewports->GetVisibilitySet(LIT_MODE_HIDDEN),
                   hasKind(LIT_KIND_BOM_VECTOR_IMAGE));
        break;
    case LitActorCategory::LIT_VISIBLE:
        filter(GetActors(LitActorCategory::LIT_ALL),
               [](const CLitActor* actor) { return actor->IsVisible(); });
        break;
    case LitActorCategory::LIT_SPECIAL:
        filter(GetActors(LitActorCategory::LIT_ALL), hasKind(LIT_KINDS_SPECIAL));
        break;
    case LitActorCategory::LIT_GEOMETRY:
        filter(GetActors(LitActorCategory::LIT_ALL),
               [&](CLitActor* actor) { return !actor->IsSpecialActor() && IsInTree(*actor); });
        break;
    case LitActorCategory::LIT_INVERTIBLE:
        filter(GetActors(LitActorCategory::LIT_ALL), [](const CLitActor* actor) {
            return !actor->HasKind(LIT_KIND_CUTTING_PLANE | LIT_KIND_GROUND | LIT_KIND_COMPASS);
        });
        break;
    case LitActorCategory::LIT_PMI:
        filter(GetActors(LitActorCategory::LIT_SPECIAL), hasKind(LIT_KIND_PMI));
        break;
    case LitActorCategory::LIT_COLLABORATIONS:
        filter(GetActors(LitActorCategory::LIT_SPECIAL),
               [&](CLitActor* actor) { return IsInTree(*actor); });
        break;
    case LitActorCategory::LIT_TEXTS:
        filter(GetActors(LitActorCategory::LIT_SPECIAL),
               hasKind(LIT_KIND_ANNOTATION | LIT_KIND_MEASUREMENT | LIT_KIND_CALLOUT));
        break;
    case LitActorCategory::LIT_VISIBLE_COLLABORATIONS:
        // LIT_SPECIAL also holds tree actors that aren't registered, so visibility alone isn't
        // enough and the registry is asked as well.
        filter(GetActors(LitActorCategory::LIT_SPECIAL), [&](const CLitActor* actor) {
            return actor->IsVisible() && !actor->HasKind(LIT_KIND_GROUND | LIT_KIND_COMPASS) &&
                   registered.m_all.Contains(*actor);
        });
        break;
    case LitActorCategory::LIT_END:
        break;
    }
}

// Returns the cached list itself, not a copy. A later call may clear and refill it after an
// invalidation, so a caller that changes actors while looping should work on a copy, as the
// methods using Append provide.
const LitActorList& CLitSceneManager::GetActors(LitActorCategory category) {
    const std::uint32_t structure = m_root ? m_root->GetStructureVersion() : 0;
    // A new structure version makes all categories stale at once, since each of them derives from
    // the tree's actors. Without a root the version counts as 0.
    if (structure != m_categories->m_nStructure) {
        m_categories->Invalidate();
        m_categories->m_nStructure = structure;
    }
    LitActorCategories::Category& known = (*m_categories)[category];
    if (!known.m_bValid) {
        known.m_actors.clear();
        ComputeCategory(category, known.m_actors);
        known.m_bValid = true;
    }
    return known.m_actors;
}

void CLitSceneManager::GetAllActors(LitActorList& list) {
    Append(list, GetActors(LitActorCategory::LIT_ALL));
}

void CLitSceneManager::CollectActors(std::set<CLitActor*>& set) {
    const LitActorList& actors = GetActors(LitActorCategory::LIT_ALL);
    set.insert(actors.begin(), actors.end());
}

void CLitSceneManager::GetVisibleActors(LitActorList& list) {
    Append(list, GetActors(LitActorCategory::LIT_VISIBLE));
}

void CLitSceneManager::GetGeometryActors(LitActorList& list) {
    Append(list, GetActors(LitActorCategory::LIT_GEOMETRY));
}

void CLitSceneManager::GetInvertibleActors(LitActorList& list) {
    Append(list, GetActors(LitActorCategory::LIT_INVERTIBLE));
}

void CLitSceneManager::GetCollaborationActors(LitActorList& list) {
    Append(list, GetActors(LitActorCategory::LIT_COLLABORATIONS));
}

void CLitSceneManager::GetTextActors(LitActorList& list) {
    Append(list, GetActors(LitActorCategory::LIT_TEXTS));
}

void CLitSceneManager::GetVisibleCollaborations(LitActorList& list) {
    Append(list, GetActors(LitActorCategory::LIT_VISIBLE_COLLABORATIONS));
}

void CLitSceneManager::GetSpecialActors(LitActorList& list) {
    Append(list, GetActors(LitActorCategory::LIT_SPECIAL));
}

void CLitSceneManager::GetCameraActors(LitActorList& list) {
    // They belong to the document, also while none of them is shown.
    const CLitAObjGlobalServer* const server =
        m_pVornic ? m_pVornic->GetObjGlobalServer() : nullptr;
    if (!server) return;
    for (const auto& [name, object] : server->GetRegistry().GetSorted())
        if (auto* const actor = dynamic_cast<CLitActor*>(object.get());
            actor && actor->HasKind(LIT_KIND_CAMERA))
            list.push_back(actor);
}

void CLitSceneManager::CollectPmiActors(LitActorList& list) {
    Append(list, GetActors(LitActorCategory::LIT_PMI));
}

void CLitSceneManager::GetActorsByClassName(const QString& className, LitActorList& list) {
    // Two passes put registered actors before the others, each group in the order of LIT_ALL: with
    // A unregistered and B and C registered, the result is B, C, A.
    for (const bool registered : {true, false})
        for (CLitActor* actor : GetActors(LitActorCategory::LIT_ALL))
            if (IsRegistered(actor) == registered && actor->GetClassName() == className)
                list.push_back(actor);
}

const LitActorList& CLitSceneManager::GetLights() const { return m_actors->m_lights.Get(); }
const LitActorList& CLitSceneManager::GetCoordinateSystems() const {
    return m_actors->m_coordinateSystems.Get();
}
const LitActorList& CLitSceneManager::GetGrids() const { return m_actors->m_grids.Get(); }
const LitActorList& CLitSceneManager::GetMagneticLines() const {
    return m_actors->m_magneticLines.Get();
}
const LitActorList& CLitSceneManager::GetMagnets() const { return m_actors->m_magnets.Get(); }
const LitActorList& CLitSceneManager::Get2dWidgets() const { return m_actors->m_widgets.Get(); }
const LitActorList& CLitSceneManager::Get2dOverlays() const { return m_actors->m_overlays.Get(); }

// Duplicates aren't filtered, so an actor marked twice is refreshed twice.
void CLitSceneManager::MarkForRefresh(CLitActor* actor) {
    if (actor) m_markedActors.emplace_back(actor);
}

void CLitSceneManager::RefreshMarkedItems() {
    // Paths show where parts travel.
    if (std::exchange(m_bTracksChanged, false))
        for (CLitActor* const actor : GetActors(LitActorCategory::LIT_SPECIAL))
            if (actor->IsPath()) MarkForRefresh(actor);
    // What is marked meanwhile waits for the next frame.
    for (const LitForwardRef<CLitActor>& actor : std::exchange(m_markedActors, {}))
        actor->RefreshMarked();
}

// Bounds

CLitBBox GetActorsWorldBox(const LitActorList& actors) {
    constexpr float ENDLESS = 1e10f;
    CLitBBox box;
    for (CLitActor* actor : actors) {
        const CLitBBox& bound = actor->GetWorldBound();
        // Boxes with a diagonal of 1e10 or more are skipped, as a single one would swamp the size
        // of everything else.
        if (!bound.isEmpty() && bound.GetDiagonal() < ENDLESS) box.Merge(bound);
    }
    LitGiveRoom(box);
    return box;
}

CLitBBox CLitSceneManager::GetOverallBound() {
    return GetActorsWorldBox(GetActors(LitActorCategory::LIT_VISIBLE));
}

// Computed on the first call and kept until m_bBoundsValid is cleared, whereas GetOverallBound
// merges the visible actors' boxes anew each time.
const CLitBBox& CLitSceneManager::GetSceneBounds() {
    if (!m_bBoundsValid) {
        m_bounds = GetOverallBound();
        m_bBoundsValid = true;
    }
    return m_bounds;
}

// Orders actors by the nearest corner of their world box, measured along the direction, and drops
// those that lie behind the origin. It is no hit test: an actor far to the side of the ray stays
// in the list. The direction needn't have unit length, since a positive scale changes neither
// order nor sign.
void CLitSceneManager::SortActorsAlongRay(const sglVec3f& origin, const sglVec3f& direction,
                                          LitActorList& actors) {
    struct Depth {
        float m_fNearest;
        CLitActor* m_pActor;
    };
    std::vector<Depth> depths;
    std::vector<sglVec3f> corners;
    for (CLitActor* actor : actors) {
        corners.clear();
        actor->GetWorldBound().GetCorners(corners);
        float nearest = std::numeric_limits<float>::max();
        float farthest = std::numeric_limits<float>::lowest();
        for (const sglVec3f& corner : corners) {
            const float depth = (corner - origin).dot(direction);
            nearest = std::min(nearest, depth);
            farthest = std::max(farthest, depth);
        }
        // One corner in front is enough. Along z from 0, a box from -2 to 3 is kept with depth -2
        // and sorts before one from 1 to 4, while a box from -5 to -1 is dropped. Without corners,
        // farthest keeps its lowest value and the actor is dropped too.
        if (farthest > 0) depths.push_back({nearest, actor});
    }
    // Stable, so actors at equal depth keep the order in which they were passed.
    std::stable_sort(depths.begin(), depths.end(),
                     [](const Depth& a, const Depth& b) { return a.m_fNearest < b.m_fNearest; });
    actors.clear();
    for (const Depth& depth : depths)
        actors.push_back(depth.m_pActor);
}
