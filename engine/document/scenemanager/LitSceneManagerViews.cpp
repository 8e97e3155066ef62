/*
 * Brings an opened document's camera and start view into the viewport, and writes actors'
 * visibility into views. ShowDocument sets up the current viewport's camera, tries ShowFirstParts,
 * and on its first full run applies a start view. Two flags carry the state from call to call:
 * m_bDocumentShown says that a viewport with a camera was there, m_bAwaitsParts that the camera
 * still has to be fitted to parts. ShowDocument and ShowFirstParts call each other, and these
 * flags end the recursion.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitMissingContent.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitSamePlace.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>

namespace {

CLitViewportManager* GetViewports(const CLitVornic* core) {
    return core ? core->GetViewportManager() : nullptr;
}

// Documents that were made without this program may say nothing of their camera, or half of it.
bool HasOwnView(const CLitPropertySet* camera) {
    if (!camera) return false;
    const auto has = [camera](QStringView name) { return camera->FindPropertyByName(name); };
    // The height or the field of view will do, but the other three must all be there: a set with
    // both anchors and the projection, yet neither Fov nor Height, counts as no view.
    return has(u"Anchor.1") && has(u"Anchor.2") && has(u"Navigator.Camera.Proj.Persp") &&
           (has(u"Navigator.Camera.Fov") || has(u"Navigator.Camera.Height"));
}

// The modifiers belong to the navigator and the values to the camera; they are paired by property
// ID. The location is updated first, so that the set is made from the camera as it stands now.
void LookThrough(CLitNavigator& navigator, CLitCameraActor& camera) {
    camera.UpdateLocation();
    const LitRef<CLitPropertySet> view = camera.CreatePropertySet();
    CLitModifierList modifiers;
    navigator.AppendCameraModifiers(modifiers, true);
    for (const LitRef<CLitIModifier>& modifier : modifiers)
        modifier->Apply(view->FindProperty(modifier->GetPropertyID()));
}

bool StartsWithView(const CLitVornic& core) {
    const CLitIOManager* const io = core.GetIOManager();
    return !core.GetStartViewName().isEmpty() || (io && io->GetLaunchAction() == 1);
}

// An empty reference and one that finds nothing both fall back to the first user view, so null
// means that there is no such view either.
CLitView* FindStartView(const CLitViewportManager& viewports, const QString& reference) {
    CLitView* const named =
        reference.isEmpty() ? nullptr : viewports.FindViewByReference(reference);
    return named ? named : viewports.GetFirstUserView();
}

/// The view has just been shown over the animation.
void NoteOwnOfStartView(const CLitVornic& core) {
    auto& own = core.GetViewManager()->m_ownOfStartView;
    // Cleared before the checks below, so that entries of a former start view don't outlive it
    // when one of the two views is missing.
    own.clear();
    const CLitView* const view = core.GetCurrentView();
    const CLitView* const animation = core.GetViewOfAnimation();
    if (!view || !animation) return;
    for (CLitActor* const actor : core.GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
        if (actor->GetAssyRoot() && actor->IsUpdateEnabled() &&
            actor->GetVisibilityAtRest() != LitVisibility(actor->GetVisibilityMode()))
            own[{actor, 0}] = LitMake<CLitHandle>(actor);
    // Another view may have the object at rest.
    const auto addValues = [&own](CLitModifiable& object, const CLitPropertySet* set,
                                  const CLitView& other) {
        std::vector<CLitProperty*> values;
        if (set) set->GetProperties(values);
        for (const CLitProperty* const value : values) {
            const std::int32_t id = value->GetNameID();
            // Where the other view has no record of the property, its neutral value stands in. If
            // this view holds 5, the other has no record and the neutral value is 5, nothing is
            // noted.
            const LitRef<CLitProperty> record = other.GetRecord(object, id);
            if (!LitIsSameValue(object, *value,
                                record ? record.get() : object.GetNeutralProperty(id)))
                own[{&object, id}] = LitMake<CLitHandle>(&object);
        }
    };
    // Compared from both sides, since a property may be recorded in only one of the views. What
    // both sides find shares one key of object and ID, so it is held once. ID 0 above marks an
    // actor's visibility.
    for (const auto& [object, set] : view->GetPropertyMap().GetObjectSets())
        addValues(*object, set.get(), *animation);
    for (const auto& [object, set] : animation->GetPropertyMap().GetObjectSets()) {
        const auto* const group = dynamic_cast<const CLitKAssyGroup*>(object.get());
        // Annotations follow the camera and their parts.
        if (group && !group->IsSpecialActor()) addValues(*object, set.get(), *view);
    }
    addValues(*core.GetCurrentViewport(), view->GetSet(CLitView::LIT_VIEWPORT), *animation);
}

void StartInDefaultRenderMode(CLitVornic& core) {
    // Has to live until the function ends, so that it covers both the switch of mode and the
    // neutral values set after it.
    const LitUntrackedChange noKeys(core.GetKeyframer(), false);
    CLitUICommands(core.GetCurrentViewport(), &core)
        .SetRenderMode(std::int32_t(CLitVornicPreferences::GetInstance().GetRenderMode()));
    // Otherwise the first time change would bring the former one back.
    for (const auto& viewport : core.GetViewportManager()->GetViewports())
        viewport->AddNeutralProperty(CLitPropIDServer::Instance().GetID(u"Viewport.Render.Mode"));
}

} // namespace

void CLitSceneManager::BuildDefaultView() {
    const CLitViewportManager* const viewports = GetViewports(m_pVornic);
    CLitView* const view = viewports ? viewports->GetNeutralConfiguration() : nullptr;
    if (view) RecordActorStates(*view);
}

// Adds only actors that the view doesn't refer to yet, under their present mode. Entries that it
// already has stay as they are, so this can be repeated when actors are added.
void CLitSceneManager::RecordActorStates(CLitView& view) {
    LitActorList actors = GetActors(LitActorCategory::LIT_ALL);
    // All look-ups before the first insertion: the view sorts its objects between the two.
    std::erase_if(actors, [&view](CLitActor* actor) { return view.IsReferenced(actor); });
    for (CLitActor* const actor : actors)
        view.AddToState(actor->GetVisibilityMode(), actor);
}

// Unlike RecordActorStates, this replaces the view's lists as a whole. Actors in the tree are
// sorted by their visibility at rest, others keep the states that the view already holds for them.
void CLitSceneManager::RecordVisibilityAtRest(CLitView& view) {
    std::array<LitActorList, CLitView::STATE_COUNT> actors;
    const CLitLoadOnDemandManager* const loader = m_pVornic->GetLoadOnDemandManager();
    // An actor that the loader lists as unseen counts as hidden, whatever its visibility at rest
    // says.
    const auto getMode = [loader](const CLitActor* actor) {
        return loader && loader->m_unseen.contains(actor)
                   ? LIT_MODE_HIDDEN
                   : std::int32_t(actor->GetVisibilityAtRest());
    };
    const auto record = [&](CLitActor* actor) {
        for (std::int32_t mode = 0; mode < CLitView::STATE_COUNT; ++mode)
            // The program's own actors aren't stored.
            if (IsInTree(*actor) ? getMode(actor) == mode : view.StateContains(mode, actor))
                actors[std::size_t(mode)].push_back(actor);
    };
    std::ranges::for_each(GetActors(LitActorCategory::LIT_ALL), record);
    // These aren't listed while they are hidden, such as the ground in a view without it.
    for (CLitActor* const actor :
         m_pVornic->GetViewportManager()->GetVisibilitySet(LIT_MODE_HIDDEN))
        if (!IsInTree(*actor)) record(actor);
    // The lists may be emptied only now: record asks the view's old ones through StateContains.
    for (std::int32_t mode = 0; mode < CLitView::STATE_COUNT; ++mode) {
        view.ClearState(mode);
        view.AddAllToState(mode, actors[std::size_t(mode)]);
    }
}

// Returns the view that was applied. On null, neither the current view name nor the start view's
// notes have been touched.
CLitView* CLitSceneManager::ApplyStartView(const QString& reference) {
    CLitViewportManager* const viewports = GetViewports(m_pVornic);
    if (!viewports || !viewports->GetCurrentViewport()) return nullptr;
    CLitView* const view = FindStartView(*viewports, reference);
    if (!view) return nullptr;
    viewports->SetCurrentViewName(view->GetName());
    viewports->ApplyView(view);
    m_pVornic->GetViewManager()->m_bStartView = true;
    // Must follow ApplyView, because it compares the view that is current by then with the
    // animation's.
    NoteOwnOfStartView(*m_pVornic);
    return view;
}

void CLitSceneManager::ShowDocument() {
    const CLitViewportManager* const viewports = GetViewports(m_pVornic);
    CLitViewport* const current = viewports ? viewports->GetCurrentViewport() : nullptr;
    CLitNavigator* const navigator = current ? current->GetNavigator() : nullptr;
    if (!navigator || !current->GetCameraActor()) {
        // m_bDocumentShown stays false here, so the next ShowFirstParts comes back to ShowDocument
        // instead of fitting a camera that isn't there.
        m_bAwaitsParts |= !m_bDocumentShown; // and a viewport
        return;
    }
    // What comes into an open document leaves the view alone, unless that has seen nothing yet.
    const bool wasShown = std::exchange(m_bDocumentShown, true);
    // A document that was shown gets past this line only while it still waits for parts.
    if (wasShown && !m_bAwaitsParts) return;
    for (const auto& viewport : viewports->GetViewports())
        viewport->HurryNextPicture();

    CLitCameraActor& camera = *current->GetCameraActor();
    // Judged by the neutral set, which ShowFirstParts fills after fitting.
    m_bAwaitsParts = !HasOwnView(camera.GetNeutralSet());
    if (!m_bAwaitsParts) {
        LookThrough(*navigator, camera);
        // What it was made for may have been deleted, unless that is only missing, or the document
        // opens with a title.
        GetSceneRoot();
        m_bAwaitsParts = !camera.IsPrepared() && navigator->MissesScene() &&
                         !navigator->ShowsNotes() && !LitHasMissingContent(*m_root);
    }
    ShowFirstParts();
    // The start view and the render mode belong to the first showing; later calls only finish the
    // camera.
    if (wasShown) return;

    // The animation is there before a view hides it.
    const CLitView* const view =
        StartsWithView(*m_pVornic) ? ApplyStartView(m_pVornic->GetStartViewName()) : nullptr;
    // The start view decides what is seen, so parts that come later must not move the camera.
    if (view) m_bAwaitsParts = false;
    // Without a start view the mode is left alone, unless it is overridden.
    if ((view && !view->m_bHasRenderMode) || CLitViewportManager::IsRenderModeOverridden())
        StartInDefaultRenderMode(*m_pVornic);
}

void CLitSceneManager::ShowFirstParts() {
    const CLitViewportManager* const viewports = GetViewports(m_pVornic);
    if (!m_bAwaitsParts || !viewports) return;
    if (!m_bDocumentShown) return ShowDocument();
    // They have just come, and stand where their groups stand from now on.
    GetSceneRoot();
    // Returning here leaves m_bAwaitsParts set, so a later call tries again once there is
    // something to fit.
    if (viewports->ComputeSceneBox().isEmpty()) return;
    // Where nothing is shown, as in a document that is only packed, nothing can be fitted.
    if (viewports->GetCurrentViewport()->GetSize().isEmpty()) return;
    // Cleared before the camera moves, so that a call arriving during the fitting returns at once.
    m_bAwaitsParts = false;
    // A camera without a view of its own comes to see the whole scene.
    CLitNavigator& navigator = *viewports->GetCurrentViewport()->GetNavigator();
    navigator.ZoomAll(*navigator.GetCamera());
    CLitCameraActor& camera = *viewports->GetCurrentViewport()->GetCameraActor();
    // The order matters: the navigator has been fitted, the camera takes that over from the
    // viewport, and only then is it kept as the camera's neutral state.
    camera.CaptureFromViewport();
    camera.CaptureNeutralSet();
}

void CLitSceneManager::NotifyViewsLoaded() {
    CLitViewportManager* const viewports = GetViewports(m_pVornic);
    if (!viewports) return;
    // Reset before the notices go out, so that observers already find it false when they are
    // called.
    viewports->m_bThumbnailsValid = false;
    viewports->Send(&CLitIObsViewportManager::OnViewsChanged, viewports,
                    std::cref(viewports->GetViews()), false);
    viewports->Send(&CLitIObsViewportManager::OnViewsReordered, viewports,
                    std::cref(viewports->GetViews()));
    viewports->Send(&CLitIObsViewportManager::OnConfigurationsChanged, viewports,
                    std::cref(viewports->GetViews(CLitView::LIT_LAYER)));
}
