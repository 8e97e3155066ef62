/*
 * Files actors in sets by visibility mode and keeps the boxes and the list of cutting planes in
 * step with them. SetActorsVisibilityMode drives a change: it updates the list of planes, lets
 * ChangeVisibilityMode switch the actor and its place in the scene, and then refiles the changed
 * actors. The sets read the mode back from the actor, so the mode has to be set before filing.
 * OnActorsAdded and OnActorsRemoved bring in changes of the tree and also carry them into the
 * views, through the command history while a command runs. Queries for lists and boxes answer from
 * the state that these leave in m_visibility.
 */
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCuttingTimes.h"
#include "engine/commands/views/LitCmdChangeActorView.h"
#include "engine/commands/views/LitCmdChangeListViews.h"
#include "engine/commands/views/LitCmdRememberToggled.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/render/gl/LitRC.h"
#include "engine/render/renderer/LitIClipPlane.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/tree/LitAssyRoot.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitGhostOpacity.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManagerData.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"

#include <algorithm>

namespace {

void Append(std::vector<CLitActor*>& list, const std::vector<CLitActor*>& actors) {
    list.insert(list.end(), actors.begin(), actors.end());
}

} // namespace

// Sets

void CLitViewportManager::AddActorToVisibilitySet(CLitActor* actor) {
    // A null actor leaves the version as it is, whereas the list form raises it even for an empty
    // list.
    if (actor) AddActorsToVisibilitySets({actor});
}

// Files actors under the mode they have now. Call it after SetVisibilityMode, since the former
// mode is not passed in and the new one is read from the actor.
void CLitViewportManager::AddActorsToVisibilitySets(const std::vector<CLitActor*>& actors) {
    ++m_nVisibilityVersion;
    for (CLitActor* const actor : actors) {
        if (!actor) continue;
        const std::int32_t present = actor->GetVisibilityMode();
        LitRef<CLitActor> keep; // the set that it leaves may hold the last reference
        // The former mode is unknown here, so all sets but the present one are searched. An actor
        // that is already filed rightly is not taken out first.
        for (auto& [mode, set] : m_visibility->m_modes)
            if (mode != present)
                if (auto removed = set.Remove(*actor)) keep = removed;
        // Indexing creates the set when a mode turns up for the first time. The queries use find
        // instead, so that asking for a mode adds nothing.
        m_visibility->m_modes[present].Add(*actor);
        // The boxes go by IsVisible and not by the mode, so shown and ghosted need no cases of
        // their own here.
        if (actor->IsVisible())
            m_visibility->m_boxes.Add(*actor);
        else
            m_visibility->m_boxes.Remove(*actor);
    }
}

void CLitViewportManager::RemoveActorFromVisibilitySets(CLitActor* actor) {
    if (actor) RemoveActorsFromVisibilitySets({actor});
}

// Takes actors out whatever their mode says, by trying all sets. The references taken out are
// gathered and let go when the function ends, so an actor that dies cannot disturb the loop over
// the sets or the actors still to come.
void CLitViewportManager::RemoveActorsFromVisibilitySets(const std::vector<CLitActor*>& actors) {
    ++m_nVisibilityVersion;
    std::vector<LitRef<CLitActor>> removed;
    for (CLitActor* const actor : actors) {
        if (!actor) continue;
        m_visibility->m_boxes.Remove(*actor);
        for (auto& [mode, set] : m_visibility->m_modes)
            if (auto reference = set.Remove(*actor)) removed.push_back(std::move(reference));
    }
}

void CLitViewportManager::ClearVisibilitySets() {
    ++m_nVisibilityVersion;
    // What goes with an actor may ask for the sets.
    m_visibility->m_boxes.Clear();
    // The map is emptied before the former sets are destroyed at the end of the function. Code
    // that runs while actors die thus finds empty sets and not a map that is half torn down.
    const auto former = std::exchange(m_visibility->m_modes, {});
}

// Returns the list of the set itself, or a shared empty one for a mode that has no set. Whoever
// changes modes while walking it needs a copy, as refiling alters the same list.
const std::vector<CLitActor*>& CLitViewportManager::GetVisibilitySet(std::int32_t mode) const {
    static const std::vector<CLitActor*> none;
    const auto found = m_visibility->m_modes.find(mode);
    return found == m_visibility->m_modes.end() ? none : found->second.Get();
}

std::size_t CLitViewportManager::GetVisibilityCount(std::int32_t mode) const {
    const auto found = m_visibility->m_modes.find(mode);
    return found == m_visibility->m_modes.end() ? 0 : found->second.GetCount();
}

// Appends to the list and neither clears it nor looks for duplicates. The other collectors that
// fill a vector do the same.
void CLitViewportManager::CollectActorsOfMode(std::vector<CLitActor*>& list,
                                              std::int32_t mode) const {
    Append(list, GetVisibilitySet(mode));
}

void CLitViewportManager::CollectShownActors(std::vector<CLitActor*>& list) const {
    Append(list, GetVisibilitySet(LIT_MODE_SHOWN));
}

void CLitViewportManager::CollectHiddenActors(std::vector<CLitActor*>& list) const {
    Append(list, GetVisibilitySet(LIT_MODE_HIDDEN));
}

// The shown actors come before the ghosted ones. Filing keeps an actor in one set at a time, so
// the two parts do not overlap.
void CLitViewportManager::CollectDisplayedActors(std::vector<CLitActor*>& list) const {
    Append(list, GetVisibilitySet(LIT_MODE_SHOWN));
    Append(list, GetVisibilitySet(LIT_MODE_GHOSTED));
}

void CLitViewportManager::CollectDisplayedActorSet(std::set<CLitActor*>& set) const {
    // Taking begin and end from two calls is sound because both return the same list by reference.
    for (const std::int32_t mode : {LIT_MODE_SHOWN, LIT_MODE_GHOSTED})
        set.insert(GetVisibilitySet(mode).begin(), GetVisibilitySet(mode).end());
}

void CLitViewportManager::CollectDisplayedPlainActors(std::vector<CLitActor*>& list) const {
    for (const std::int32_t mode : {LIT_MODE_SHOWN, LIT_MODE_GHOSTED})
        std::ranges::copy_if(GetVisibilitySet(mode), std::back_inserter(list),
                             [](const CLitActor* actor) { return !actor->IsSpecialActor(); });
}

void CLitViewportManager::CollectMeshActorsOfMode(std::vector<CLitActor*>& list,
                                                  std::int32_t mode) const {
    std::ranges::copy_if(GetVisibilitySet(mode), std::back_inserter(list), &CLitActor::IsMesh);
}

void CLitViewportManager::CollectShownMeshActors(std::vector<CLitActor*>& list) const {
    CollectMeshActorsOfMode(list, LIT_MODE_SHOWN);
}

// Gives the planes that a cutting plane replaces, or an empty list for any other actor. The cheap
// test comes first and spares other actors the dynamic_cast.
static std::vector<LitIClipPlane::Replaced> GetReplacedPlanes(const CLitActor& actor) {
    const auto* const plane =
        actor.IsCuttingPlane() ? dynamic_cast<const LitIClipPlane*>(&actor) : nullptr;
    return plane ? plane->GetReplaced() : std::vector<LitIClipPlane::Replaced>();
}

/// What the user notes in a view is seen in that view; all else, and what is noted without one, in
/// the animation.
static void JoinShownView(CLitViewportManager& manager, const std::vector<CLitActor*>& actors) {
    const CLitVornic& core = *manager.GetVornic();
    CLitCommandManager* const commands = core.GetCommandManager();
    // Records only while a command runs for the first time. Undo and redo replay what was recorded
    // then, and recording again would add it twice.
    if (!commands || !commands->IsExecuting() || commands->IsUndoing() || commands->IsRedoing())
        return;
    CLitView* view = core.GetCurrentView();
    // The current view counts only if it was applied with both its objects and their visibility.
    // Otherwise the actors go to the view of the animation.
    if (view && !(view->m_applied.m_bObject && view->m_applied.m_bVisibility)) view = nullptr;
    const auto command = LitMake<CLitCmdChangeActorView>(&manager);
    for (CLitActor* const actor : actors) {
        if (!actor->IsVisible()) continue;
        LitNoteUserChange(core, *actor);
        if (actor->IsCuttingPlane())
            for (const CLitView* const place : {view, static_cast<CLitView*>(nullptr)})
                core.GetViewManager()->m_shownForLook.AddCut(place, *actor);
        // A special actor joins the current view, and the planes it replaces are set to not shown
        // there, so that view does not have both.
        if (view && actor->IsSpecialActor()) {
            command->AddActorToView(*actor, *view);
            for (const LitIClipPlane::Replaced& plane : GetReplacedPlanes(*actor))
                command->SetShown(*plane.m_pPlane, *view, false);
            if (LitIsViewApart(core)) actor->SetVisibilityState(LIT_INVISIBLE, false);
        } else if (core.GetViewOfAnimation()) {
            command->AddActorToView(*actor, *core.GetViewOfAnimation());
        }
        // The animation also begins with it.
        if (actor->GetVisibilityAtRest() != LIT_LIVING) continue;
        // Only actors whose visibility at rest is LIT_LIVING get this far. They are added to the
        // built-in views as well.
        for (const LitRef<CLitView>& start : manager.GetViews())
            if (start->m_bBuiltIn) command->AddActorToView(*actor, *start);
    }
    // An empty command is dropped, so the history gets no step that does nothing.
    if (!command->IsEmpty()) commands->PushCommand(command);
}

// The order matters: AddCuttingPlane may hide other planes, which refiles them in the sets filled
// just before. JoinShownView comes after that, so it passes over actors that are no longer visible
// by then.
void CLitViewportManager::OnActorsAdded(CLitObject*, const std::vector<CLitActor*>& actors) {
    AddActorsToVisibilitySets(actors);
    for (CLitActor* const actor : actors)
        if (actor->IsCuttingPlane() && actor->IsVisible()) AddCuttingPlane(actor);
    if (m_pCurrent) m_pCurrent->GetRenderer().UpdateMeshOutlines(actors);
    if (m_pVornic) JoinShownView(*this, actors);
    InvalidateCachedImages();
}

/// Views from CAD data leave the lists with their place in the tree.
static void UnlistCADViews(CLitViewportManager& manager, const std::set<CLitKAssyGroup*>& groups) {
    CLitCommandManager* const commands = manager.GetVornic()->GetCommandManager();
    // When a removal is undone or redone, the history itself brings the lists to their former
    // state.
    if (commands && (commands->IsUndoing() || commands->IsRedoing())) return;
    for (CLitKAssyGroup* const group : groups) {
        if (!group || !group->IsCADView()) continue;
        const auto command = LitMake<CLitCmdChangeListViews>(&manager);
        command->RemoveView(dynamic_cast<CLitView*>(group));
        // Within a running command the change goes to the history and can be undone along with it.
        // Otherwise it is applied at once and leaves no step behind.
        if (commands && commands->IsExecuting())
            commands->PushCommand(command);
        else
            command->Apply();
    }
}

void CLitViewportManager::OnActorsRemoved(CLitObject*, const std::vector<CLitActor*>& actors,
                                          const std::set<CLitKAssyGroup*>& groups) {
    // The helpers below use the document without a check of their own.
    if (!m_pVornic) return;
    UnlistCADViews(*this, groups);
    RemoveActorsFromVisibilitySets(actors);
    for (CLitActor* const actor : actors)
        if (actor && actor->IsCuttingPlane()) RemoveCuttingPlane(actor);
    for (const auto& viewport : m_viewports) {
        CLitRenderer& renderer = viewport->GetRenderer();
        if (renderer.GetHighlightSet().IsEmpty()) continue;
        // Works on a copy, because the renderer is told of a change through SetHighlightSet. If 2
        // of 5 highlighted actors go, the counts 3 and 5 differ and the copy is set; if none goes,
        // the renderer is left alone.
        CLitSet<CLitActor> highlighted(renderer.GetHighlightSet());
        for (CLitActor* const actor : actors)
            highlighted.Remove(actor);
        if (highlighted.GetCount() != renderer.GetHighlightSet().GetCount())
            renderer.SetHighlightSet(highlighted);
    }
    ForgetInViews(groups);
    InvalidateCachedImages();
}

// Showing, hiding and ghosting

void CLitViewportManager::SetActorVisibilityMode(CLitActor* actor, std::int32_t mode, bool restore,
                                                 std::uint8_t ghostAlpha) {
    SetActorsVisibilityMode({actor}, mode, restore, ghostAlpha);
}

// Changes the mode of many actors and does the shared work once at the end. Null entries are
// skipped. Observers are not told here: a caller such as HidePlanes sends the message itself.
void CLitViewportManager::SetActorsVisibilityMode(const std::vector<CLitActor*>& actors,
                                                  std::int32_t mode, bool restore,
                                                  std::uint8_t ghostAlpha) {
    if (!m_pVornic) return;
    // Zero stands for the general ghost opacity, so a ghost of opacity 0 cannot be asked for.
    if (ghostAlpha == 0) ghostAlpha = GetGhostOpacity();
    std::vector<CLitActor*> changed;
    for (CLitActor* const actor : actors) {
        if (!actor) continue;
        // Planes are handled before the test for an unchanged mode, so a plane that already has
        // the mode still enters or leaves the list. A ghosted plane counts as a shown one.
        if (actor->IsCuttingPlane()) {
            if (mode == LIT_MODE_HIDDEN) {
                const LitCurrentRC current(GetSharedRenderContext());
                if (current) CLitRenderer::DisableClipPlanes();
                RemoveCuttingPlane(actor);
            } else {
                // This may call back into this function to hide other planes. At that point the
                // mode of this actor is not yet changed.
                AddCuttingPlane(actor);
            }
        }
        if (actor->GetVisibilityMode() == mode) continue;
        ChangeVisibilityMode(*actor, mode, restore, ghostAlpha);
        changed.push_back(actor);
    }
    if (changed.empty()) return;
    if (mode != LIT_MODE_HIDDEN) CLitCmdRememberToggled::Forget(*m_pVornic, changed);
    for (CLitActor* const actor : changed)
        LitNoteUserChange(*m_pVornic, *actor);
    // Must follow the loop that changes the modes, as the sets read the mode from the actor.
    AddActorsToVisibilitySets(changed);
    if (m_pCurrent) m_pCurrent->GetRenderer().UpdateMeshOutlines(changed);
    InvalidateCachedImages();
}

// Of a surface that is drawn from one side only, twice as much.
std::uint8_t CLitViewportManager::GetGhostOpacity() const {
    const int alpha = GetGhostAlpha();
    const bool oneSided = m_pCurrent && !m_pCurrent->GetRenderer().IsTwoSided();
    // Reckons in int so that doubling cannot wrap round in a byte: 60 becomes 120, while 200
    // becomes 400 and is cut to 255. Without a current viewport nothing is doubled.
    return std::uint8_t(std::min(oneSided ? 2 * alpha : alpha, 255));
}

// Changes the alpha of the diffuse colour and keeps the rest of the actor's present material.
static void SetOpacity(CLitActor& actor, std::uint8_t alpha) {
    CLitMaterial material;
    actor.GetMaterial(material).m_diffuse.m_nAlpha = alpha;
    actor.UpdateRenderStates(material);
}

// Switches one actor, its membership in the scene and its opacity. With restore, a former ghost
// gets its own look back. The caller has to refile the actor in the visibility sets and must have
// checked that there is a document.
void CLitViewportManager::ChangeVisibilityMode(CLitActor& actor, std::int32_t mode, bool restore,
                                               std::uint8_t ghostAlpha) {
    static const std::int32_t s_nAlpha = CLitPropIDServer::Instance().GetID(u"Actor.Alpha");
    // Both answers are needed below and change with SetVisibilityMode, so they are read first.
    const bool wasVisible = actor.IsVisible();
    const bool wasGhost = actor.GetVisibilityMode() == LIT_MODE_GHOSTED;
    CLitSceneManager* const scene = m_pVornic->GetSceneManager();
    // Annotations keep their opacity in what they draw: only a ghost tells it apart from its look.
    const LitRef<CLitIModifier> opacity =
        wasGhost || (mode == LIT_MODE_GHOSTED && actor.IsSpecialActor())
            ? actor.FindModifier(s_nAlpha, true)
            : nullptr;
    // Keeps a special actor's own alpha before the ghost's opacity covers it. A former ghost is
    // left out, since its own alpha was noted when it became one.
    if (const auto* const own =
            opacity && !wasGhost ? dynamic_cast<CLitPropUChar*>(opacity->GetProperty()) : nullptr)
        actor.SetOwnAlpha(own->GetValue());
    const auto takeBackLook = [&] {
        if (opacity) opacity->Apply(opacity->GetProperty());
        // Ghosts miss what the groups above them pass down.
        actor.SetDirty(LIT_NODE_APPEARANCE);
    };

    // A ghost that is hidden passes through the shown mode, so that its look is taken back while
    // it is no longer a ghost. It then shows properly when it next appears.
    if (mode == LIT_MODE_HIDDEN && wasGhost && restore) {
        actor.SetVisibilityMode(LIT_MODE_SHOWN);
        takeBackLook();
    }
    actor.SetVisibilityMode(mode);
    if (mode == LIT_MODE_HIDDEN) {
        if (wasVisible && scene) scene->RemoveActor(&actor);
        return;
    }
    // The scene changes only when visibility does: from ghosted to shown the actor is neither
    // added nor removed.
    if (!wasVisible && scene) scene->AddActor(&actor);
    if (mode == LIT_MODE_SHOWN) {
        if (wasGhost && restore) takeBackLook();
        return;
    }

    if (m_pCurrent) SetOpacity(actor, ghostAlpha);
}

// Gives present ghosts the general opacity anew, which SetActorsVisibilityMode does not do for
// actors already in the mode. An opacity that was passed in for single ghosts is replaced too.
void LitUpdateGhostOpacity(CLitViewportManager& manager) {
    const std::vector<CLitActor*>& ghosts = manager.GetVisibilitySet(LIT_MODE_GHOSTED);
    if (ghosts.empty()) return;
    const std::uint8_t opacity = manager.GetGhostOpacity();
    for (CLitActor* const ghost : ghosts)
        SetOpacity(*ghost, opacity);
    manager.InvalidateCachedImages();
}

// Boxes

void CLitViewportManager::OnNodesUpdated(CLitObject* sender) {
    const auto* const root = dynamic_cast<CLitAssyRoot*>(sender);
    if (!root) return InvalidateBoxes();
    m_visibility->m_boxes.Invalidate(root->GetUpdatedNodes());
}

void CLitViewportManager::InvalidateBoxes() { m_visibility->m_boxes.InvalidateAll(); }

LitActorBoxes& CLitViewportManager::GetActorBoxes() const { return m_visibility->m_boxes; }

CLitBBox CLitViewportManager::GetVisibleBox() const {
    return m_visibility->m_boxes.Get(LitActorBoxes::LIT_VISIBLE);
}

CLitViewportManager::VisibleBoxes CLitViewportManager::ComputeVisibleBoxes() const {
    return {GetVisibleBox(), m_visibility->m_boxes.Get(LitActorBoxes::LIT_MODEL)};
}

CLitBBox CLitViewportManager::ComputeSceneBox() const {
    return m_visibility->m_boxes.Get(LitActorBoxes::LIT_SCENE);
}

CLitBBox CLitViewportManager::ComputeMeshBox() const {
    return m_visibility->m_boxes.Get(LitActorBoxes::LIT_MESHES);
}

// Cutting planes

/// Places among siblings, from the top of the tree down to the node.
static std::vector<int> GetPlaceInTree(const CLitAssyNode& node) {
    std::vector<int> place;
    // The third child of the root's first child gives 2, 0, 0 on the way up and {0, 0, 2} once
    // reversed. Comparing two such lists decides at the highest level where they differ, and a
    // parent comes before its children.
    for (const CLitAssyNode* at = &node; at; at = at->GetParent()) {
        int before = 0;
        for (const CLitAssyNode* next = at->GetPrevious(); next; next = next->GetPrevious())
            ++before;
        place.push_back(before);
    }
    std::ranges::reverse(place);
    return place;
}

// Hides the planes and tells the observers, which the change of mode alone does not do. An empty
// list sends nothing.
static void HidePlanes(CLitViewportManager& manager, const std::vector<CLitActor*>& planes) {
    manager.SetActorsVisibilityMode(planes, LIT_MODE_HIDDEN);
    if (!planes.empty())
        manager.Send(&CLitIObsViewportManager::OnVisibilityChanged, &manager, planes);
}

// Lists a plane once, at its place in tree order. A null plane or one already listed changes
// nothing.
void CLitViewportManager::AddCuttingPlane(CLitActor* plane) {
    const auto listed = [plane](const auto& entry) { return entry.get() == plane; };
    if (!plane || std::ranges::any_of(m_cuttingPlanes, listed)) return;
    // When the room is used up and this plane needs some, all the others are hidden, not just one.
    // Hiding shrinks m_cuttingPlanes, so the place for the new plane is sought afterwards.
    if (const std::vector<CLitActor*> others = LitGetPlanesInRoom(*this);
        others.size() >= MOST_CUTTING_PLANES && LitCuttingTimes(*plane).NeedsRoom())
        HidePlanes(*this, others);
    // The first one's look holds for all. It must not depend on which was shown last.
    const std::vector<int> place = GetPlaceInTree(*plane);
    // Finds the first listed plane that stands behind the new one. With planes at {0, 1} and {0,
    // 4}, one at {0, 3} goes between them; if none stands behind, it goes to the end.
    const auto behind = std::ranges::find_if(
        m_cuttingPlanes, [&place](const auto& other) { return place < GetPlaceInTree(*other); });
    m_cuttingPlanes.emplace(behind, plane);
}

void CLitViewportManager::RemoveCuttingPlane(CLitActor* plane) {
    std::erase_if(m_cuttingPlanes, [plane](const auto& entry) { return entry.get() == plane; });
}

void CLitViewportManager::HideAllCuttingPlanes() {
    // Copied first, because hiding a plane erases it from m_cuttingPlanes.
    std::vector<CLitActor*> planes;
    for (const auto& plane : m_cuttingPlanes)
        planes.push_back(plane.get());
    HidePlanes(*this, planes);
}

void CLitViewportManager::ReapplyCuttingPlaneFrames() {
    // Sets each plane's frame to the value it already has, so that what follows from setting it
    // happens again. The copy keeps the setter from reading the frame it is writing.
    for (const auto& plane : m_cuttingPlanes)
        plane->SetLocalFrame(CLitFrame(plane->GetLocalFrame()));
}

// A selected plane wins, in the order of the selection and whether or not it is listed. Without
// one, a single listed plane is the answer; with two or more the choice would be open, so the
// result is null.
CLitActor* CLitViewportManager::GetActiveCuttingPlane() const {
    const CLitKSelectionManager* const manager =
        m_pVornic ? m_pVornic->GetSelectionManager() : nullptr;
    if (manager)
        for (const auto& object : manager->GetSelection()->GetObjects())
            if (auto* const actor = dynamic_cast<CLitActor*>(object.get()))
                if (actor->IsCuttingPlane()) return actor;
    return m_cuttingPlanes.size() == 1 ? m_cuttingPlanes.front().get() : nullptr;
}

// Being listed is not enough: a plane may be in the list with its clipping off.
bool CLitViewportManager::IsAnyCuttingPlaneEnabled() const {
    return std::ranges::any_of(m_cuttingPlanes, [](const auto& plane) {
        const auto* const clip = dynamic_cast<const LitIClipPlane*>(plane.get());
        return clip && clip->IsClipping();
    });
}
