/*
 * Turns the present state of a viewport and its scene into views. One way is a chain: CaptureView
 * calls CreateViewFromViewport, which calls NewLayerView, and each adds to what it gets back. The
 * other goes through UpdateView, which captures what the switches in the properties allow and
 * serves CreateViewWithProperties and RecaptureView. Both ways take back momentary looks before
 * they read any visibility. RecaptureView then completes the fresh view with what the live scene
 * can't tell: annotations switched off in the window, values held by the former view, and objects
 * that aren't loaded.
 */
#include "engine/commands/edit/LitTakeAlong.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitSelectionHotSpotManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitLostNodes.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/selection/LitPropertyMap.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitLinkManager.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropertySet.h"

#include <algorithm>

namespace {

// The manager is asked for first: a viewport without one counts as having no document, and the
// callers then give up with null or false.
CLitVornic* GetCore(const CLitViewport& viewport) {
    return viewport.GetManager() ? viewport.GetVornic() : nullptr;
}

/// What is seen or see-through for the pointer alone is no part of a view.
void TakeBackMomentaryLooks(const CLitVornic& core) {
    core.GetLinkManager()->TakeBackTexts();
    if (CLitKSelectionManager* const selections = core.GetSelectionManager())
        selections->ClearGhosts();
}

// Hot spots whose object is gone or isn't modifiable are skipped, as the cast gives null for both.
// Without a hot spot manager the view isn't touched, whereas an empty list is still handed over.
void CaptureHotSpots(const CLitVornic& core, CLitView& view) {
    const CLitSelectionHotSpotManager* const manager = core.GetHotSpotManager();
    if (!manager) return;
    std::vector<CLitModifiable*> hotSpots;
    for (const auto& hotSpot : manager->GetHotSpots())
        if (auto* const object = dynamic_cast<CLitModifiable*>(hotSpot.GetObject().get()))
            hotSpots.push_back(object);
    view.CaptureHotSpots(hotSpots);
}

// It stands in no tree, and follows the viewport's settings.
void CaptureGround(const CLitVornic& core, CLitView& view) {
    CLitIEnvironment* const environment =
        core.GetSceneManager() ? core.GetSceneManager()->GetEnvironment() : nullptr;
    auto* const ground =
        environment ? dynamic_cast<CLitModifiable*>(environment->GetGroundObject()) : nullptr;
    // The ground goes in by the same call as the hot spots, as a list of one.
    if (ground) view.CaptureHotSpots({ground});
}

void CaptureBOMInfo(const CLitVornic& core, CLitView& view) {
    auto* const bom = core.GetInterface<CLitIBOMInfoOwner>();
    if (const CLitModifiable* const info = bom ? bom->GetBOMInfoObject() : nullptr)
        view.CaptureBOMInfo(*info);
}

// A digger counts only while it is the viewport's active inspector and enabled. One that is merely
// there, or replaced by another inspector, leaves the view without a digger.
void CaptureActiveDigger(const CLitViewport& viewport, CLitView& view) {
    CLitInspector* const digger = viewport.GetDiggerAsInspector();
    if (digger && digger == viewport.GetInspector() && digger->IsEnabled())
        view.CaptureDigger(digger);
}

/// Groups, the actors that `accept` lets through, and those to which these are attached.
template <class Accept>
std::vector<CLitModifiable*> ListObjects(CLitSceneManager& scene, const Accept& accept) {
    std::vector<CLitModifiable*> objects;
    scene.CollectObjectList(objects);
    std::set<const CLitDraw*> carriers;
    // Accepted objects move to the front in their old order, and their carriers are collected on
    // the way. The rejected ones can be judged only afterwards, since a carrier may come before
    // what is attached to it. Say A, B, C, where only B is accepted and hangs on A: the order
    // becomes B, A, C with A as carrier, then C is dropped and B, A remain.
    const auto rejected = std::ranges::stable_partition(objects, [&](CLitModifiable* object) {
        auto* const node = dynamic_cast<CLitAssyNode*>(object);
        CLitActor* const actor = node ? node->AsActor() : nullptr;
        const bool isWanted = !actor || accept(*actor);
        if (actor && isWanted) CLitView::CollectCarriers(*actor, carriers);
        return isWanted;
    });
    // Works on the rejected tail alone, so an accepted object can't be lost here. What is left
    // over lies at the end of the whole vector and is erased in one go.
    const auto unused = std::ranges::remove_if(rejected, [&carriers](CLitModifiable* object) {
        return !carriers.contains(dynamic_cast<const CLitDraw*>(object));
    });
    objects.erase(unused.begin(), unused.end());
    return objects;
}

/// An edit of an annotation is recorded at once. An update only takes in what is shown and what the
/// view is about.
void KeepAnnotations(const CLitView& former, CLitView& view) {
    std::vector<CLitProperty*> values;
    for (const auto& [object, set] : former.GetPropertyMap().GetObjectSets()) {
        auto* const node = dynamic_cast<CLitAssyNode*>(object.get());
        CLitActor* const actor = node ? node->AsActor() : nullptr;
        // Only annotations that still stand in the assembly are taken over. Cameras are special
        // actors too, but are left out here.
        if (!set || !actor || !actor->IsSpecialActor() || actor->IsCameraActor() ||
            !actor->GetAssyRoot())
            continue;
        // The vector is reused from object to object and must not carry over the values of the one
        // before.
        values.clear();
        set->GetProperties(values);
        // The former value is kept where the new view has no record and doesn't record the
        // property of a shown actor itself. So a hidden annotation keeps its old text, while a
        // shown one whose text is being recorded takes the present state. A record that the new
        // view already has is never overwritten.
        for (CLitProperty* const value : values)
            if (!(actor->IsShown() && view.IsRecording(*object, value->GetNameID())) &&
                !view.GetRecord(*object, value->GetNameID()))
                view.SetRecord(*object, value->GetNameID(), value);
    }
}

/// What the switches for annotations have hidden is only hidden in the window.
void KeepSwitchedOff(CLitView& view) {
    // Both switches are checked, because UpdateView sets the one for visibility only when objects
    // are captured at all.
    if (!view.m_applied.m_bObject || !view.m_applied.m_bVisibility) return;
    LitViewObjects& hidden = view.GetActorState(LIT_MODE_HIDDEN).m_objects;
    // An actor that the switch hides is entered as shown, so that the view doesn't turn a setting
    // of the window into a hidden object. Actors that are visible or have left the document need
    // no correction.
    for (const auto& actor : view.GetVornic()->m_toggledActors) {
        // Some views are only about a few objects.
        const bool isAbout = !view.m_applied.m_bSelection || hidden.Contains(actor.get());
        if (!isAbout || actor->IsVisible() || HasLeftTheDocument(*actor)) continue;
        // Removed first, so that the actor doesn't stand in two states at once. When the view
        // covers the whole scene, hidden objects weren't listed and there may be nothing to
        // remove.
        hidden.Remove(actor.get());
        view.AddToState(LIT_MODE_SHOWN, actor.get());
    }
}

// A handle with a target gives the target's present identifier; without one, the name stored in
// the handle has to serve.
QString GetMissingIdent(const CLitHandle& handle) {
    return handle.GetTarget() ? handle.GetTarget()->GetIdent() : handle.GetName();
}

/// The state in which a view had the object, unless the user has given it another one since, or the
/// group that it will come with.
std::int32_t GetMissingState(const CLitVornic& core, const CLitHandle& handle,
                             std::int32_t former) {
    const CLitViewManager::MissingContent& states = core.GetViewManager()->m_missingContent;
    if (states.empty()) return former;
    const CLitAssyNode* node =
        core.GetSceneManager()->GetAssyRoot()->FindOrAwait(GetMissingIdent(handle));
    // The search starts at the object itself and climbs to the root, so the nearest group with an
    // entry decides. An object recorded as ghosted under a group that is now hidden becomes
    // hidden. One recorded as hidden stays hidden under a ghosted group and changes only when the
    // group is shown.
    for (; node; node = node->GetParent())
        if (const auto present = states.find(node->GetIdent()); present != states.end())
            // What is hidden doesn't come back as a ghost.
            return former == LIT_MODE_HIDDEN && present->second != LIT_MODE_SHOWN ? former
                                                                                  : present->second;
    return former;
}

/// What isn't loaded can't be seen: it is as the shown view has it, otherwise as it was.
void KeepMissingObjects(CLitView& former, CLitView& view) {
    CLitView* const shown = view.GetVornic()->GetCurrentView();
    // The shown view replaces the former one as source only when both are full views; a partial
    // view on either side would bring in or lose objects that the other doesn't cover.
    CLitView& source = former.IsFullView() && shown && shown->IsFullView() ? *shown : former;
    // Each handle may change its state on the way: one read from the ghosted list can be added to
    // the hidden one.
    for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state)
        for (const LitRef<CLitHandle>& handle : source.GetActorState(state, true).m_handles)
            view.AddHandleToState(GetMissingState(*view.GetVornic(), *handle, state), handle);
    // The property sets are cloned so that the two views don't share them and a later change to
    // one can't reach the other. An entry without a set stays an entry without a set.
    for (const auto& [handle, values] : source.GetPropertyMap(true).GetNamedSets())
        view.GetPropertyMap().SetNamedObjectSet(handle.get(), values ? LitClone(*values) : nullptr);
}

} // namespace

// Ghosted and hidden content end up in one set, so the caller can't tell them apart, and an
// identifier that occurs in both is there once.
std::set<QString> CLitViewManager::GetHiddenContent(const CLitView& view) {
    std::set<QString> hidden;
    for (const std::int32_t state : {LIT_MODE_GHOSTED, LIT_MODE_HIDDEN})
        for (const LitRef<CLitHandle>& handle : view.GetActorState(state).m_handles)
            hidden.insert(GetMissingIdent(*handle));
    return hidden;
}

LitRef<CLitView> CLitViewManager::NewLayerView(CLitViewport& viewport, const QString& name) const {
    CLitVornic* const core = GetCore(viewport);
    if (!core) return {};
    TakeBackMomentaryLooks(*core);
    const auto view = LitMake<CLitView>(core, CLitView::LIT_LAYER);
    if (!name.isEmpty()) view->SetDisplayName(name);
    // Hidden objects aren't recorded: what is in neither of the two lists is what the layer
    // doesn't show.
    for (const std::int32_t mode : {LIT_MODE_GHOSTED, LIT_MODE_SHOWN})
        view->AddAllToState(mode, viewport.GetManager()->GetVisibilitySet(mode));
    if (viewport.GetNavigator()) view->CaptureCompass(*viewport.GetNavigator());
    // Some may be there by the will of the present view.
    if (name.isEmpty())
        std::ranges::copy_if(core->m_toggledActors, std::back_inserter(view->m_toggledActors),
                             [](const auto& actor) { return !actor->IsVisible(); });
    return view;
}

LitRef<CLitView> CLitViewManager::CreateViewFromViewport(CLitViewport& viewport,
                                                         const QString& name,
                                                         bool makeThumbnail) const {
    const LitRef<CLitView> view = NewLayerView(viewport, name);
    if (!view) return {};
    // It was made as a layer and becomes a full view only here, before cameras and viewport are
    // added.
    view->SetType(CLitView::LIT_VIEW);
    if (viewport.GetNavigator()) view->CaptureNavigator(*viewport.GetNavigator());
    view->CaptureCameras();
    view->CaptureViewport(viewport);
    CaptureActiveDigger(viewport, *view);
    if (makeThumbnail) MakeThumbnail(viewport, *view);
    return view;
}

LitRef<CLitView> CLitViewManager::CaptureView(CLitViewport& viewport, const QString& name,
                                              bool makeThumbnail) const {
    const LitRef<CLitView> view = CreateViewFromViewport(viewport, name, makeThumbnail);
    CLitSceneManager* const scene = view ? view->GetVornic()->GetSceneManager() : nullptr;
    // Without a scene manager the view is still returned, with the viewport's part but without
    // properties of objects.
    if (!scene) return view;
    // Also what is hidden, which is to be where it was when it is shown again.
    std::vector<CLitModifiable*> objects;
    scene->CollectObjectList(objects);
    view->CaptureProperties(objects, 0);
    CaptureHotSpots(*view->GetVornic(), *view);
    CaptureGround(*view->GetVornic(), *view);
    CaptureBOMInfo(*view->GetVornic(), *view);
    return view;
}

LitRef<CLitView> CLitViewManager::CreateViewWithProperties(const CLitViewProperties& properties,
                                                           CLitViewport& viewport,
                                                           const QString& name,
                                                           bool makeThumbnail) const {
    CLitVornic* const core = GetCore(viewport);
    if (!core) return {};
    const auto view = LitMake<CLitView>(core, CLitView::LIT_VIEW);
    if (!name.isEmpty()) view->SetDisplayName(name);
    // The result isn't needed: when nothing can be captured, the view still comes back with its
    // name.
    UpdateView(properties, viewport, *view);
    if (makeThumbnail) MakeThumbnail(viewport, *view);
    return view;
}

LitRef<CLitView> CLitViewManager::RecaptureView(CLitView& former, CLitViewport& viewport) const {
    const auto kept = LitMake<CLitViewProperties>();
    // The former view describes itself as properties, which then steer the new capture, so the new
    // view covers the same kinds of state. A view that can't be described this way ends here.
    if (!former.FillViewProperties(*kept)) return {};
    const LitRef<CLitView> view =
        CreateViewWithProperties(*kept, viewport, former.GetDisplayName(), false);
    if (!view) return {};
    // Identity and flags aren't part of the properties and are carried over by hand. The display
    // name went in above, and no thumbnail is made.
    view->SetName(former.GetName());
    view->m_bAlwaysSave = former.m_bAlwaysSave;
    view->m_bUsedByUpdatableCapture = former.m_bUsedByUpdatableCapture;
    KeepSwitchedOff(*view);
    KeepAnnotations(former, *view);
    const CLitVornic& core = *view->GetVornic();
    // In animation mode the scene shows the view's own state only while a view is part of the
    // animation. Otherwise what was taken along isn't read from it.
    const bool isSeen = !core.IsAnimationMode() || core.IsViewInAnimation();
    if (isSeen && core.GetCurrentView() == &former) LitKeepTakenAlong(former, *view);
    KeepMissingObjects(former, *view);
    return view;
}

bool CLitViewManager::UpdateView(const CLitViewProperties& properties, CLitViewport& viewport,
                                 CLitView& view) const {
    CLitVornic* const core = GetCore(viewport);
    CLitSceneManager* const scene = core ? core->GetSceneManager() : nullptr;
    if (!scene) return false;
    // Has to come before any visibility is read, or objects that are see-through only for the
    // pointer would be recorded as ghosted.
    TakeBackMomentaryLooks(*core);
    const CLitViewportManager& manager = *viewport.GetManager();
    CLitView::Applied& applied = view.m_applied;
    if (properties.GetCamera()) {
        if (viewport.GetNavigator()) view.CaptureNavigator(*viewport.GetNavigator());
        view.CaptureCameras();
    }
    if (properties.GetCompass() && viewport.GetNavigator())
        view.CaptureCompass(*viewport.GetNavigator());
    // Fitting depends on the camera: with the camera off and fitting on, the view doesn't fit.
    applied.m_bZoomFitAll = properties.GetCamera() && properties.GetZoomFitAll();
    if (properties.GetViewport()) view.CaptureViewport(viewport);
    applied.m_bDigger = properties.GetDigger();
    if (applied.m_bDigger) CaptureActiveDigger(viewport, view);
    if (properties.GetBOMDescription()) CaptureBOMInfo(*core, view);

    applied.m_bObject = properties.GetObject();
    applied.m_bOpacity = properties.GetPropOpacity();
    applied.m_bLocation = properties.GetPropLocation();
    applied.m_bMaterial = properties.GetPropMaterial();
    applied.m_bLink = properties.GetPropLink();
    applied.m_bSelectedProperties = properties.GetSelectedProperties();
    applied.m_bHotSpotProperties = properties.GetHotSpotProperties();
    if (applied.m_bObject) {
        // Set before the lambda below is called, since that reads it: with visibility off, no mode
        // is added, whatever the selection.
        applied.m_bVisibility = properties.GetVisibility();
        const auto addModes = [&](std::initializer_list<std::int32_t> modes) {
            for (const std::int32_t mode : modes)
                if (applied.m_bVisibility) view.AddAllToState(mode, manager.GetVisibilitySet(mode));
        };
        std::vector<CLitModifiable*> objects;
        applied.m_bSelection = properties.GetSelection() != 0;
        // Selection 1 means particular objects: those stored in the properties, or else what is
        // selected now. Without a selection manager no branch applies, and the list of objects
        // stays empty.
        if (properties.GetSelection() == 1 && core->GetSelectionManager()) {
            const LitRef<CLitSelection> chosen(properties.m_objects
                                                   ? properties.m_objects.get()
                                                   : core->GetSelectionManager()->GetSelection());
            for (const auto& object : chosen->GetObjects()) {
                auto* const node = dynamic_cast<CLitAssyNode*>(object.get());
                CLitActor* const actor = node ? node->AsActor() : nullptr;
                if (actor && applied.m_bVisibility)
                    view.AddToState(actor->GetVisibilityMode(), actor);
                // A view keeps its own objects, also those that are hidden now.
                if (!actor || actor->IsShown() || properties.m_objects)
                    objects.push_back(object.get());
            }
        } else if (properties.GetSelection() == 2) {
            // Selection 2 also lists the hidden objects, as the view is only about part of the
            // scene and can't leave them to be inferred. Properties are taken from the shown
            // actors that are enabled for updates.
            addModes({LIT_MODE_SHOWN, LIT_MODE_GHOSTED, LIT_MODE_HIDDEN});
            objects = ListObjects(*scene, [](const CLitActor& actor) {
                return actor.IsUpdateEnabled() && actor.IsShown();
            });
        } else if (properties.GetSelection() == 0) {
            // With selection 0 the view is about the whole scene, so hidden objects follow from
            // being in neither list.
            addModes({LIT_MODE_SHOWN, LIT_MODE_GHOSTED});
            // A hidden part is to be where it was when it is shown again.
            objects = ListObjects(*scene, [](const CLitActor& actor) {
                // A hidden part passes because it isn't special; a hidden annotation doesn't,
                // unless a wanted actor is attached to it.
                return actor.IsShown() || !actor.IsSpecialActor();
            });
        }
        applied.m_nProperties = properties.GetProperties();
        // Comes after the switches above have been set, as the view is asked for the groups that
        // it applies. With no properties chosen the collected objects go unused, and only
        // visibility is recorded.
        if (applied.m_nProperties != 0) view.CaptureProperties(objects, view.GetAppliedGroups());
    }
    if (applied.m_bHotSpotProperties) CaptureHotSpots(*core, view);
    // The ground goes with the viewport switch, not with the one for hot spots, although both use
    // the same call.
    if (properties.GetViewport()) CaptureGround(*core, view);
    return true;
}

LitForwardRef<CLitBufferColor> CLitViewManager::CaptureThumbnail(CLitViewport& viewport) const {
    CLitViewportManager* const manager = viewport.GetManager();
    if (!manager) return nullptr;
    constexpr int WIDTH = 128, HEIGHT = 100;
    // Pictures are those of the current viewport.
    CLitViewport* const current = manager->GetCurrentViewport();
    // The manager draws its current viewport, so this one is made current for the picture and the
    // other is put back afterwards, also when the picture failed. Nothing is switched when it is
    // current already.
    if (current != &viewport) manager->SetCurrentViewport(&viewport);
    const LitForwardRef<CLitBufferColor> picture = manager->CapturePicture(WIDTH, HEIGHT);
    if (current != &viewport) manager->SetCurrentViewport(current);
    return picture;
}

bool CLitViewManager::MakeThumbnail(CLitViewport& viewport, CLitView& view) const {
    const LitForwardRef<CLitBufferColor> picture = CaptureThumbnail(viewport);
    // On failure the view keeps the thumbnail that it had.
    if (!picture) return false;
    view.SetThumbnail(picture.get(), true);
    return true;
}
