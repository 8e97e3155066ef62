/*
 * Brings a viewport to what a view describes, and back again. Capture stores the present state as
 * a view of its own, together with mode, camera, animation time and current view; Apply shows the
 * target state and Swap exchanges the two. Apply handles mode, names, bookkeeping and
 * notifications, while Show decides whether to move smoothly and hands the scene to a Change
 * object that lives for one run. That object loads what is missing, applies settings, and then
 * brings visibility, camera and object values in an order that depends on the type of view.
 * Without Capture the command can be used for a moment, and then leaves the document's records of
 * changes and missing content alone.
 */
#include "engine/commands/views/LitCmdChangeView.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/commands/edit/LitCmdLoadOnDemand.h"
#include "engine/commands/edit/LitKCmdChangePropertyMap.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitIMagnetAligner.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKCommandInstanceFactory.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitLostNodes.h"
#include "engine/selection/LitVisitModifiers.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/io/LitIO.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitUnseen.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"

#include <QCursor>
#include <QGuiApplication>

#include <algorithm>

namespace {

// Works on the viewport that is current when the command is created.
const LitCommandRegistrar s_cmdChangeViewRegistrar("CLitCmdChangeView", [](CLitVornic& core) {
    return LitRef<CLitCommand>(new CLitCmdChangeView(core.GetCurrentViewport()));
});

/// What others do differently while a view is applied.
class ViewChange {
public:
    // Stores the former flags instead of assuming them to be off, so that a change of view inside
    // another one doesn't end the outer one early.
    explicit ViewChange(CLitVornic& core) : m_core(core) {
        m_bCore = core.IsChangingView();
        core.SetChangingView(true);
        if (auto* const magnets = core.GetInterface<CLitIMagnetAligner>())
            magnets->ResetAttachments();
        core.GetViewportManager()->SuspendCameraObservation(true);
        if (CLitSceneManager* const scene = core.GetSceneManager())
            m_bScene = std::exchange(scene->m_bChangingView, true);
        // Cleared so that ChangeVisibility can tell whether objects were replaced during this
        // application. The destructor puts the former answer back.
        if (CLitLoadOnDemandManager* const loader = core.GetLoadOnDemandManager())
            m_bReplaced = std::exchange(loader->m_bObjectsReplaced, false);
    }
    ViewChange(const ViewChange&) = delete;
    ViewChange& operator=(const ViewChange&) = delete;
    // Undoes the constructor's steps in reverse order, also when the scope is left early.
    ~ViewChange() {
        if (CLitLoadOnDemandManager* const loader = m_core.GetLoadOnDemandManager())
            loader->m_bObjectsReplaced = m_bReplaced;
        if (CLitSceneManager* const scene = m_core.GetSceneManager())
            scene->m_bChangingView = m_bScene;
        m_core.GetViewportManager()->SuspendCameraObservation(false);
        m_core.SetChangingView(m_bCore);
    }

private:
    CLitVornic& m_core;
    bool m_bCore = false;
    bool m_bScene = false;
    bool m_bReplaced = false;
};

/// Everything in the map is to be applied, whoever has filled it.
void MarkChanged(const CLitPropertyMap& map) {
    // One vector serves all sets, so it has to be cleared for each. An object may have no set at
    // all.
    std::vector<CLitProperty*> values;
    for (const auto& [object, set] : map.GetObjectSets()) {
        values.clear();
        if (set) set->GetProperties(values);
        for (CLitProperty* const value : values)
            value->SetChanged(true);
    }
}

} // namespace

/// One application of a view.
class CLitCmdChangeView::Change {
public:
    // Views of type LIT_CAD_VIEW are always fitted to the window, layers never, and others if
    // their own settings ask for it. IsLayer can be used here because m_view is declared, and so
    // initialised, before m_bZoomFit.
    Change(CLitVornic& core, CLitViewport& viewport, CLitView& view, bool smooth, bool notify)
        : m_core(core),
          m_manager(*core.GetViewportManager()),
          m_viewport(viewport),
          m_view(view),
          m_bSmooth(smooth),
          m_bZoomFit(view.GetType() == CLitView::LIT_CAD_VIEW ||
                     (!IsLayer() && view.m_applied.m_bZoomFitAll)),
          m_visibility(LitMake<CLitCmdChangeVisibility>(&m_manager)),
          m_objects(LitMake<CLitKCmdChangePropertyMap>(&core)) {
        m_visibility->SetNotifying(notify);
        // Run redraws everything at its end.
        m_visibility->m_bRefresh = false;
        m_visibility->m_bSmooth = smooth;
        // A view says itself where the camera stands.
        m_visibility->m_bRefitAfterLoad = m_bZoomFit;
        m_objects->SetSmooth(smooth);
    }

    // Each run changes visibility once, but at different times: before the camera for a view that
    // is fitted to the window, after it for other views, and without any camera for a layer.
    // Object values follow last, when loading during the change of visibility can no longer leave
    // them with replaced objects.
    void Run() {
        LoadMissing();
        // Without smooth movement nothing is drawn until all is in place. A smooth change has to
        // be seen on its way, so it isn't locked here.
        if (!m_bSmooth) m_manager.PushRedrawLockAll(true);
        ApplySettings();
        PrepareObjects();
        PrepareVisibility();
        PlaceAppearing();
        // What the camera is to show whole has to be there first.
        if (IsLayer() || m_bZoomFit) ChangeVisibility();
        if (!IsLayer()) MoveCamera();
        if (!IsLayer() && !m_bZoomFit) ChangeVisibility();
        Apply(*m_objects);
        Apply(*m_hidden);
        KeepFromAnimation();
        if (!m_bSmooth) m_manager.PopRedrawLockAll();
        // Group places have to be published before the lights are set, as lights are moved along
        // with their groups.
        PublishPlaces();
        PlaceLights();
        for (const auto& viewport : m_manager.GetViewports())
            if (viewport->GetNavigator()) viewport->GetNavigator()->InvalidateBoxes();
        m_manager.UpdateClipPlanesAll();
        m_manager.RedrawAll(LIT_REDRAW_FULL);
    }

private:
    bool IsLayer() const { return m_view.GetType() == CLitView::LIT_LAYER; }
    bool IsOrdinary() const { return m_view.GetType() == CLitView::LIT_VIEW; }

    void LoadMissing() {
        CLitLoadOnDemandManager* const loader = m_core.GetLoadOnDemandManager();
        // Loading applies only to top mode 0. A vrkxml document is loaded from even while the
        // loader is switched off.
        if (!loader || loader->GetTopMode() != 0) return;
        const bool isXml = CLitIO::GetExtension(m_core.GetDocumentPath()).toLower() == u"vrkxml";
        if (!isXml && !loader->IsOn()) return;
        const auto load = LitMake<CLitCmdLoadOnDemand>(loader);
        load->SetView(&m_view);
        load->Apply();
    }

    void Apply(CLitCmdChangePropertyMap& command) {
        // All property maps of this class go through here: an empty one costs nothing, the values
        // are marked so that they count as changes, and the keyframer is kept from tracking them.
        if (command.GetMap().IsEmpty()) return;
        MarkChanged(command.GetMap());
        const LitUntrackedChange untracked(m_core.GetKeyframer());
        command.Apply();
    }

    // Settings

    void ApplySettings() {
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_core.GetPropertyManager());
        CLitPropertyMap& map = command->GetMap();
        CLitNavigator* const navigator = m_viewport.GetNavigator();
        // A layer brings only its compass settings. For other views the camera is left out of the
        // navigator's values, because MoveCamera brings it there later, possibly in flight.
        if (IsLayer()) {
            map.SetObjectSet(navigator, m_view.GetCompassSet());
        } else {
            m_view.AppendSettings(m_viewport, map);
            // Before it gets other values: it takes back its own.
            if (CLitInspector* const lens = m_viewport.GetInspector();
                lens && map.FindObjectSet(lens))
                lens->ReleaseTarget(true);
            // The navigator's set goes in after AppendSettings, so that it is this one, without
            // the camera, that stands in the map.
            map.SetObjectSet(navigator, m_view.GetNavigatorSetWithoutCamera());
            LeaveRenderMode();
        }
        // The lock is needed here also in the smooth case, where Run holds none, so that no
        // picture shows half of the settings.
        m_manager.PushRedrawLockAll(true);
        Apply(*command);
        m_manager.PopRedrawLockAll();
    }

    // What the present render mode has made of the scene goes before another one comes.
    void LeaveRenderMode() {
        // Nothing to leave if the view says nothing of the viewport, or names the mode that is
        // already on. Otherwise the renderer goes to LIT_RENDER_SMOOTH first, and the settings
        // then bring the mode of the view.
        if (!m_view.HasSet(CLitView::LIT_VIEWPORT)) return;
        const auto* const mode = dynamic_cast<const CLitPropEnum*>(
            m_view.GetSet(CLitView::LIT_VIEWPORT)->FindPropertyByName(u"Viewport.Render.Mode"));
        CLitRenderer& renderer = m_viewport.GetRenderer();
        if (mode && std::int32_t(mode->GetValue()) != renderer.GetRenderMode())
            renderer.ApplyRenderMode(LIT_RENDER_SMOOTH);
    }

    // Objects

    void PrepareObjects() {
        CLitPropertyMap& map = m_objects->GetMap();
        // The view's own values come first; what it implies for objects at rest is added to this
        // map or to the one for hidden objects. The identifiers gathered on the way serve to find
        // objects again that loading replaces.
        map.Assign(m_view.GetPropertyMap(true));
        m_view.AppendObjectsAtRest(map, m_hidden->GetMap(), m_identifiers);
        // What appears is in its place when it appears.
        if (!IsOrdinary()) return;
        // A copy, because the map is changed inside the loop.
        const auto values = map.GetObjectSets();
        for (const auto& [object, set] : values) {
            auto* const node = dynamic_cast<CLitAssyNode*>(object.get());
            CLitActor* const actor = node ? node->AsActor() : nullptr;
            // Only actors that are hidden now are set in advance. Those already visible have to
            // change before the user's eyes, and camera actors are left to MoveCamera.
            if (!actor || actor->GetVisibilityMode() != LIT_MODE_HIDDEN || actor->IsCameraActor())
                continue;
            m_appearing->GetMap().SetObjectSet(actor, set);
            m_appearingActors.push_back(actor);
            map.RebindByName(actor);
        }
    }

    // Collects what is to be hidden first and then brings back what the view lists, so an actor
    // that a full view doesn't know ends up hidden. How much is hidden depends on the view: only
    // PMI for some, nothing beyond the listed ones for a selection, and all actors otherwise.
    void PrepareVisibility() {
        const CLitView::Applied& applied = m_view.m_applied;
        CLitSceneManager& scene = *m_core.GetSceneManager();
        std::vector<CLitActor*> actors;
        const auto show = [&](std::int32_t state) {
            for (const auto& object : m_view.GetActorState(state, true).m_objects.GetAll())
                m_visibility->SetActorVisibility(object->AsActor(), state);
        };
        // Geometry stays as it is here. Cutting planes are added only for LIT_CAD_PMI_VIEW.
        if (m_view.GetAppliedToPMIOnly() || m_view.GetType() == CLitView::LIT_CAD_VIEW) {
            scene.CollectPmiActors(actors);
            // The type is asked again inside the loop, as this branch also serves LIT_CAD_VIEW,
            // where the planes are left alone.
            for (const auto& plane : m_manager.GetCuttingPlanes())
                if (m_view.GetType() == CLitView::LIT_CAD_PMI_VIEW) actors.push_back(plane.get());
        } else if (IsOrdinary() && !(applied.m_bObject && applied.m_bVisibility)) {
            // An ordinary view that doesn't cover the visibility of objects leaves all of it
            // alone, the compass included.
            return;
        } else if (IsOrdinary() && applied.m_bSelection) {
            // A view of a selection hides just the actors it lists as hidden. The list of actors
            // stays empty, so the others keep their present visibility.
            show(LIT_MODE_HIDDEN);
        } else {
            m_core.m_toggledActors = m_view.m_toggledActors;
            scene.GetAllActors(actors);
            if (m_view.GetType() == CLitView::LIT_CAD_PMI_VIEW) m_manager.HideAllCuttingPlanes();
        }
        // Has to come before the two states below, which take their actors out of hiding again.
        m_visibility->SetActorsVisibility(actors, LIT_MODE_HIDDEN);
        show(LIT_MODE_GHOSTED);
        show(LIT_MODE_SHOWN);
        // The animation returns as it rests, and with the same ones switched off.
        for (const auto& actor : m_view.m_toggledActors)
            if (!HasLeftTheDocument(*actor))
                m_visibility->SetActorVisibility(actor.get(), LIT_MODE_HIDDEN);
        if (auto* const compass = dynamic_cast<CLitActor*>(scene.GetCompassObject()))
            m_visibility->SetActorVisibility(compass, m_view.IsCompassHidden() ? LIT_MODE_HIDDEN
                                                                               : LIT_MODE_SHOWN);
    }

    void PlaceAppearing() {
        // The actors are shown for a moment under the redraw lock, get their values, and are
        // hidden again. ChangeVisibility then starts from hidden, as the user has seen it, but
        // with the values in place.
        if (m_appearingActors.empty()) return;
        // Colours reach living actors only.
        m_manager.PushRedrawLockAll(true);
        m_manager.SetActorsVisibilityMode(m_appearingActors, LIT_MODE_SHOWN, false);
        Apply(*m_appearing);
        m_manager.SetActorsVisibilityMode(m_appearingActors, LIT_MODE_HIDDEN, false);
        m_manager.PopRedrawLockAll();
    }

    void ChangeVisibility() {
        // May load objects and put them in the place of others. The two maps that are applied
        // later are then pointed at the new ones by identifier.
        m_visibility->Apply();
        const CLitLoadOnDemandManager* const loader = m_core.GetLoadOnDemandManager();
        if (loader && loader->m_bObjectsReplaced) {
            loader->RemapLoadedActors(m_identifiers, m_objects->GetMap());
            loader->RemapLoadedActors(m_identifiers, m_hidden->GetMap());
        }
    }

    // Also what was at rest already is there by the view's will now, not by the animation's, which
    // view mode has put aside anyway.
    void KeepFromAnimation() const {
        CLitKKeyframer* const keyframer = m_core.GetKeyframer();
        const CLitView::Applied& applied = m_view.m_applied;
        // Only for ordinary views that bring object values for the whole scene, and only in
        // animation mode.
        if (!keyframer || !m_core.IsAnimationMode() || !IsOrdinary() || !applied.m_bObject ||
            applied.m_bSelection || applied.m_nProperties != 1)
            return;
        for (const LitRef<CLitModifiable>& object : keyframer->GetAnimatedObjects())
            if (dynamic_cast<CLitAssyNode*>(object.get())) keyframer->TouchObject(object.get());
    }

    // Camera

    void ApplyCameraActors() {
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_core.GetPropertyManager());
        command->SetMap(m_view.GetCameraMap());
        Apply(*command);
    }

    /// Gives the navigator the camera's place and projection; nobody hears of it.
    void TakeCamera(CLitNavigator& navigator, const CLitPropertySet& values) const {
        // The identifiers are looked up and sorted once, at the first call, and serve all later
        // ones.
        static const std::vector<std::int32_t> s_ids = [] {
            std::vector<std::int32_t> ids;
            for (const QStringView name : CLitCameraModifiers::NAMES)
                ids.push_back(CLitPropIDServer::Instance().GetID(name));
            std::ranges::sort(ids);
            return ids;
        }();
        // Camera properties that the set doesn't contain leave the navigator as it is. A clone is
        // applied, so the values of the view aren't handed over themselves.
        LitVisitModifiers(navigator, s_ids, true, [&values](CLitIModifier& modifier) {
            if (const CLitProperty* const value = values.FindProperty(modifier.GetPropertyID()))
                modifier.Apply(LitClone(*value).get());
        });
    }

    // The camera goes where it will be in the end, unseen, and then flies there from where it was.
    void MoveCamera() {
        CLitNavigator* const navigator = m_viewport.GetNavigator();
        if (!navigator || !navigator->GetCamera()) return;
        // Keeps the navigator alive until MoveTo, whatever the steps between do to the viewport.
        const LitRef<CLitNavigator> held(navigator);
        m_manager.PushRedrawLockAll(true);
        if (!m_view.GetCameraMap().IsEmpty()) ApplyCameraActors();
        const CLitCameraActor* const actor = m_viewport.GetCameraActor();
        // A camera attached to something gets its place from there, so the view's own location
        // isn't used for it.
        const bool rides =
            actor && (actor->IsEyeAnchorAttached() || actor->IsTargetAnchorAttached());
        const CLitPropertySet* const own = m_view.GetSet(CLitView::LIT_NAVIGATOR);
        // A navigator set may exist without a camera in it. The location tells whether it has one.
        const bool hasOwn = own && own->FindPropertyByName(u"Actor.Location");

        // Taken after the camera actors were applied, so the flight starts from where these have
        // left the camera.
        const LitRef<CLitCamera> before(navigator->GetCamera()->Clone());
        const LitWindowRoom roomBefore = m_viewport.GetRoom();
        // An attached camera and a fitted one both depend on where objects will be, so these are
        // moved to their final places first.
        if (rides || m_bZoomFit) PlaceObjects();
        m_viewport.SetRoom({}); // older views say nothing of it
        if (hasOwn && !rides)
            TakeCamera(*navigator, *own);
        else if (actor && !m_view.GetCameraMap().IsEmpty())
            TakeCamera(*navigator, *actor->CreatePropertySet());
        // The room is cleared once more, as the camera values just taken may have set one, and
        // ZoomAll is to fit the whole window.
        if (m_bZoomFit) {
            m_viewport.SetRoom({});
            navigator->ZoomAll(*navigator->GetCamera());
        }
        // Needed only in a smooth change, and only if the view was made for a window of another
        // size.
        if (m_bSmooth && m_viewport.GetRoom().m_window != m_viewport.GetSize()) GiveRoom();
        // End position and end room are noted before everything is set back to the start.
        const LitRef<CLitCamera> after(navigator->GetCamera()->Clone());
        const LitWindowRoom roomAfter = m_viewport.GetRoom();
        *navigator->GetCamera() = *before;
        m_viewport.ReturnToRoom(roomBefore);
        // Objects return as well. Run applies them again later, and a smooth change needs their
        // old places to start from.
        TakeBackObjects();
        m_manager.PopRedrawLockAll();
        // Views from CAD data leave the animation where it is, so that it can't bring that back.
        if (!IsOrdinary() && m_core.IsAnimationMode() && !m_core.IsViewInAnimation() &&
            !navigator->GetProjectionOfAnimation())
            navigator->SetProjectionOfAnimation(before->IsPerspective());
        // After the lock is released, so that the way there can be drawn.
        navigator->MoveTo(*after, roomAfter);
    }

    void PlaceObjects() {
        // May be called twice in one run, by MoveCamera and by GiveRoom. Only the first call may
        // capture, as a second one would take the final places for the original ones.
        if (m_bPlaced || m_objects->GetMap().IsEmpty()) return;
        m_bPlaced = true;
        // The final values are needed at once for the calculation, not at the end of a movement.
        m_objects->SetSmooth(false);
        MarkChanged(m_objects->GetMap());
        // Stores the present values for TakeBackObjects, so it has to come before Apply.
        m_objects->Capture();
        Apply(*m_objects);
        PublishPlaces();
    }

    void TakeBackObjects() {
        // Does nothing unless objects were really moved, and clears the flag so that the undo
        // happens only once.
        if (!std::exchange(m_bPlaced, false)) return;
        const LitUntrackedChange untracked(m_core.GetKeyframer());
        m_objects->Undo();
        PublishPlaces();
        // The same command is applied once more by Run, then with the movement that was asked for.
        m_objects->SetSmooth(m_bSmooth);
    }

    // How much the texts need is known once they are there, with what they point at.
    void GiveRoom() {
        PlaceObjects();
        const bool notifies = m_visibility->IsNotifying();
        m_visibility->SetNotifying(false);
        m_visibility->m_bSmooth = false;
        // Captured anew, because for a fitted view the visibility was already changed before: the
        // undo has to return to that, not to the start.
        m_visibility->Capture();
        m_visibility->Apply();
        m_viewport.PrepareTexts();
        m_visibility->Undo();
        // This method is reached only in a smooth change, so true is the former value.
        m_visibility->m_bSmooth = true;
        m_visibility->SetNotifying(notifies);
    }

    void PublishPlaces() const {
        if (CLitKAssyRoot* const root = m_core.GetSceneManager()->GetAssyRoot())
            root->PublishChanges();
    }

    // Groups take lights along, also those that were where the view has them before the groups
    // were.
    void PlaceLights() {
        // Applies the values of lights from all three maps a second time, now that no group moves
        // any more.
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_core.GetPropertyManager());
        for (CLitCmdChangePropertyMap* const objects :
             {m_appearing.get(), m_hidden.get(),
              static_cast<CLitCmdChangePropertyMap*>(m_objects.get())})
            for (const auto& [object, set] : objects->GetMap().GetObjectSets())
                if (const auto* const group = dynamic_cast<const CLitKAssyGroup*>(object.get());
                    group && group->IsLight())
                    command->GetMap().SetObjectSet(object.get(), set);
        Apply(*command);
    }

    CLitVornic& m_core;
    CLitViewportManager& m_manager;
    CLitViewport& m_viewport;
    CLitView& m_view;
    const bool m_bSmooth;
    const bool m_bZoomFit;
    const LitRef<CLitCmdChangeVisibility> m_visibility;
    const LitRef<CLitKCmdChangePropertyMap> m_objects;
    const LitRef<CLitCmdChangePropertyMap> m_appearing =
        LitMake<CLitCmdChangePropertyMap>(m_core.GetPropertyManager());
    std::vector<CLitActor*> m_appearingActors;
    /// What the view hides is at rest, too, when somebody shows it.
    const LitRef<CLitCmdChangePropertyMap> m_hidden =
        LitMake<CLitCmdChangePropertyMap>(m_core.GetPropertyManager());
    std::map<CLitModifiable*, QString> m_identifiers;
    /// For the moment, the objects are where the view has them.
    bool m_bPlaced = false;
};

CLitCmdChangeView::CLitCmdChangeView(CLitViewport* viewport) : m_pViewport(viewport) {}

CLitCmdChangeView::~CLitCmdChangeView() = default;

// Exactly one side holds a view that was made by Capture, before or after Swap. Without Capture
// the command owns nothing worth counting.
std::size_t CLitCmdChangeView::GetMemoryUsage() const {
    // The other view is the document's.
    const State& own = m_before.m_bCaptured ? m_before : m_target;
    if (!own.m_bCaptured || !own.m_view) return 0;
    return own.m_view->GetMemoryUsage() + CLitViewManager::GetSizeOf(own.m_missingContent) +
           own.m_changes.GetMemoryUsage();
}

void CLitCmdChangeView::SetView(const LitForwardRef<CLitView>& view) {
    // A null view leaves the former target in place.
    if (view) m_target.m_view = view;
}

void CLitCmdChangeView::MakeCurrent() {
    // Has to follow SetView, as it takes the name from the view set there.
    if (m_target.m_view) m_target.m_currentName = m_target.m_view->GetName();
}

// Runs forward and backward alike. A captured target means that a recorded state is brought back,
// with its name, time, current view and camera; a target from SetView takes most of that from the
// view itself. Returns false before anything is changed if the viewport, document, view or scene
// is lacking.
bool CLitCmdChangeView::Apply() {
    CLitViewportManager* const manager = m_pViewport ? m_pViewport->GetManager() : nullptr;
    CLitVornic* const core = manager ? manager->GetVornic() : nullptr;
    if (!core || !m_target.m_view || !core->GetSceneManager()) return false;
    // Notifications below may release the command or the viewport, and both are used until the
    // end.
    const LitRef<CLitCommand> heldCommand(this);
    const LitRef<CLitViewport> held(m_pViewport);
    // A copy, so that observers who change the command don't change the run that is under way.
    const State state = m_target;
    const bool layer = state.m_view->GetType() == CLitView::LIT_LAYER;
    // An undo returns to the view that was seen, as it was seen.
    const LitForwardRef<CLitView> told = !layer && state.m_current ? state.m_current : state.m_view;
    // Before the mode changes, since the view of the animation is only noted while the animation
    // mode is off.
    if (state.m_mode) KeepAnimation(*core);
    // The animation stops where it is.
    if (state.m_mode && !state.m_bCaptured) core->ChangeMode(*state.m_mode, state.m_animation);
    // A captured name is set even if it is empty, because there may have been no current view.
    // Otherwise an empty name means that MakeCurrent wasn't called, and the old name stays.
    if (state.m_bCaptured || !state.m_currentName.isEmpty())
        manager->SetCurrentViewName(state.m_currentName);
    if (IsNotifying())
        manager->Send(layer ? &CLitIObsViewportManager::OnConfigurationApplying
                            : &CLitIObsViewportManager::OnViewApplying,
                      this, std::cref(*told));
    // A pause lasts while unseen pictures are taken.
    if (CLitKKeyframer* const keyframer = core->GetKeyframer(); keyframer && !LitUnseen::IsOn()) {
        // The time is set after the rewind, which would lose it. Layers don't touch it.
        keyframer->StopAndRewind();
        if (state.m_bCaptured && !layer) keyframer->SetTimePos(state.m_fTime, this, false);
    }
    if (!manager->GetCurrentViewport()) return false;

    // A layer only changes what is seen of the present view.
    const LitForwardRef<CLitView> current = state.m_bCaptured ? state.m_current
                                            : layer
                                                ? LitForwardRef<CLitView>(core->GetCurrentView())
                                                : state.m_view;
    // Only a view that the document lists can be the current one. One that was made for a moment,
    // or has been removed since, leaves the document without a current view.
    const bool isShown = current && !current->m_bBuiltIn &&
                         manager->GetViews(CLitView::LIT_VIEW).Contains(current.get());
    // Taken back, the animation shows itself when its mode returns.
    const bool returns = state.m_bCaptured && state.m_mode == LitVornicMode::LIT_ANIMATION_MODE &&
                         !core->IsAnimationMode();
    if (state.m_mode) core->ChangeMode(*state.m_mode, state.m_animation);
    // Views from CAD data only change what is seen, too, but take the place of the present one.
    const bool isOverAnimation =
        isShown || (state.m_bCaptured ? state.m_bOverAnimation
                                      : state.m_view->GetType() != CLitView::LIT_VIEW &&
                                            core->IsViewInAnimation());
    if (IsNotifying()) core->SetViewInAnimation(isOverAnimation);
    // Others apply views for a moment, and then what was there before.
    const bool isRecorded = state.m_bCaptured || m_before.m_bCaptured;
    m_endedLooks.Restore();
    if (isRecorded && isShown && state.m_view.get() == current.get()) {
        const auto looks = core->GetViewManager()->m_shownForLook.FindFormer(*core);
        if (const auto found = looks.find(current.get()); found != looks.end())
            m_endedLooks.TakeInView(*current, found->second);
    }
    // Skipped when an undo goes back to the animation mode, unless a view lay over the animation
    // then.
    if (isOverAnimation || !returns) Show(*core, state);
    core->SetCurrentView(isShown ? current : nullptr);
    // A view that covers only part of the scene can't say what is missing, so the present record
    // stays.
    if (isRecorded && (state.m_bCaptured || state.m_view->IsFullView()))
        core->GetViewManager()->m_missingContent = state.m_missingContent;
    if (isRecorded && !layer) {
        core->GetViewManager()->m_bStartView = state.m_bStartView;
        // In an undo this gives back the changes that the view had when it was left.
        if (isShown) current->m_changes = state.m_changes;
        // Gets true for a target without a recorded current view, as when a view is applied for
        // the first time, and false when a recorded one returns.
        m_leaving.Set(!state.m_current);
    }
    CLitNavigator* const navigator = m_pViewport->GetNavigator();
    // After Show, which moves the camera according to the view. The captured camera is the exact
    // one and has the last word.
    if (state.m_camera && navigator && navigator->GetCamera()) navigator->SetView(*state.m_camera);
    m_pViewport->UpdateCursor();
    // Last: observers may edit what is shown, or go on to another view.
    if (IsNotifying())
        manager->Send(layer ? &CLitIObsViewportManager::OnConfigurationApplied
                            : &CLitIObsViewportManager::OnViewApplied,
                      this, std::cref(*told));
    return true;
}

// Movement needs a smoothing time above zero, a viewport that has been painted and can be drawn,
// and no undo or redo in progress. The guard stays until the end, so everything in Run happens
// with the document marked as changing its view.
void CLitCmdChangeView::Show(CLitVornic& core, const State& state) const {
    const CLitViewportManager& manager = *core.GetViewportManager();
    const CLitCommandManager* const history = core.GetCommandManager();
    // In an undo the camera is there at once, and everything else with it.
    bool smooth = m_bSmooth && manager.GetCameraSmoothTime() > 0 && manager.CanDrawCurrent() &&
                  m_pViewport->WasPainted() &&
                  !(history && (history->IsUndoing() || history->IsRedoing()));
    if (smooth && state.m_view->GetType() != CLitView::LIT_LAYER) {
        std::vector<CLitKAssyGroup*> groups;
        core.GetSceneManager()->ListAssyGroups(groups);
        // Large scenes jump instead. With a threshold of 100, 99 groups still move smoothly, since
        // 99 + 1 is not above it, but 100 groups don't. Layers aren't held to this, as they don't
        // move the camera.
        smooth = groups.size() + 1 <= manager.GetCameraSmoothThreshold();
    }
    const ViewChange change(core);
    // Whoever flies isn't waiting.
    if (!smooth) QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    Change(core, *m_pViewport, *state.m_view, smooth, m_bNotifyVisibility).Run();
    if (!smooth) QGuiApplication::restoreOverrideCursor();
}

bool CLitCmdChangeView::Swap() {
    // Without Capture there is nothing to go back to, and the target stays.
    if (m_before.m_view) std::swap(m_target, m_before);
    return true;
}

// Stores what an undo needs, so it has to run before Apply. If only a mode is set and no view, it
// also builds the target from the captured state.
void CLitCmdChangeView::Capture() {
    const CLitVornic* const core = m_pViewport ? m_pViewport->GetVornic() : nullptr;
    CLitViewManager* const views = core ? core->GetViewManager() : nullptr;
    if (!views || !(m_target.m_view || m_target.m_mode)) return;
    if (m_target.m_view && m_target.m_view->GetType() == CLitView::LIT_LAYER) {
        // A layer changes only what is seen, so a layer is enough for the way back.
        m_before.m_view = views->NewLayerView(*m_pViewport, QString());
    } else {
        const LitRef<CLitView> changed = LitFindUntakenChanges(*core);
        views->m_leftWithChanges = changed ? changed->GetDisplayName() : QString();
        // Who shows the same view once more wants it as it was.
        if (const CLitView* const left = core->GetCurrentView();
            left && left->GetName() != m_target.m_currentName)
            m_leaving.Leave(*core);
        // What is captured doesn't know the picture over which the lens lies.
        if (const CLitInspector* const lens = m_pViewport->GetInspector();
            lens && lens->HasTarget())
            m_pViewport->SetInspector(nullptr);
        m_before.m_view = views->CaptureView(*m_pViewport, QString(), false);
    }
    // From here on the state counts as recorded, and Apply restores its name, time and current
    // view from it instead of asking the view.
    m_before.m_bCaptured = true;
    m_before.m_current = core->GetCurrentView();
    // A copy of the changes, as the view may be given others while the command is applied.
    if (m_before.m_current) m_before.m_changes = m_before.m_current->m_changes;
    m_before.m_bOverAnimation = core->IsViewInAnimation();
    m_before.m_currentName = core->GetViewportManager()->GetCurrentViewName();
    m_before.m_missingContent = views->m_missingContent;
    m_before.m_bStartView = views->m_bStartView;
    if (core->GetKeyframer()) m_before.m_fTime = core->GetKeyframer()->GetTime();
    if (const CLitNavigator* const navigator = m_pViewport->GetNavigator();
        navigator && navigator->GetCamera())
        m_before.m_camera = navigator->GetView();
    if (!m_target.m_mode) return;
    const LitVornicMode mode = *m_target.m_mode;
    m_before.m_mode = core->GetMode();
    KeepAnimation(*core);
    if (m_target.m_view) return;
    // A change of mode alone shows the same view again in the new mode. The time stays that of the
    // capture, while current view, animation and camera are cleared, so Apply sets no camera of
    // its own at the end.
    m_target = m_before;
    m_target.m_mode = mode;
    m_target.m_current = nullptr;
    m_target.m_animation = nullptr;
    m_target.m_camera.reset();
}

void CLitCmdChangeView::KeepAnimation(const CLitVornic& core) {
    // In animation mode the value stored earlier is kept.
    if (!core.IsAnimationMode()) m_before.m_animation = core.GetViewOfAnimation();
}

void CLitCmdChangeView::SaveXml(const platform::XmlElement& parent) const {
    // Only name and type are written, not the view itself, so the document that is read has to
    // contain it. Without a view nothing is written.
    if (!GetView()) return;
    const platform::XmlElement element = XmlAppendElement(parent, "CLitCmdChangeView");
    XmlSetAttribute(element, "Ident", GetView()->GetName());
    XmlSetAttribute(element, "Type", QString::number(GetView()->GetType()));
}

void CLitCmdChangeView::LoadXml(const platform::XmlElement& element, CLitObjGlobalServer*) {
    const std::int32_t type = XmlGetIntAttribute(element, "Type");
    const CLitViewportManager* const manager = m_pViewport ? m_pViewport->GetManager() : nullptr;
    // Only ordinary views and layers are looked up. For other types, or a name that isn't in the
    // list, the command keeps the target it has, and without one Apply returns false.
    if (!manager || (type != CLitView::LIT_VIEW && type != CLitView::LIT_LAYER)) return;
    const QString ident = XmlGetAttribute(element, "Ident");
    for (const LitRef<CLitView>& view : manager->GetViews(type))
        if (view->GetName() == ident) return SetView(view);
}
