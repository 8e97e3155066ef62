/*
 * Carries out what menus, toolbars and clicks ask of a viewport and its document. Mouse modes and
 * filters are set directly, while changes to properties and visibility become commands that are
 * pushed to the document's history. Visibility commands gather actors, load missing products where
 * something is to appear, and end in PushVisibility. Steps that fly the camera go through
 * PushFlight, which takes them back on Escape. Undo and Redo finish alike, with the animation
 * reapplied before the redraw.
 */
#include "engine/views/LitUICommands.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/edit/LitKCmdChangePropertyMap.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdMoveKeys.h"
#include "engine/commands/views/LitCmdChangeView.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/commands/views/LitCmdRememberToggled.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/math/LitAxis.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/group/LitMissingContent.h"
#include "engine/selection/LitBranches.h"
#include "engine/selection/LitITextEditing.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitActorBoxes.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitLinkManager.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/LitView.h"
#include "engine/views/LitViewManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "engine/views/navigation/LitReturnToView.h"
#include "engine/views/navigation/LitVerticalFrame.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "platform/Input.h"
#include "platform/Prompts.h"

#include <cmath>
#include <numbers>
#include <set>
#include <unordered_set>

namespace {

constexpr QStringView GROUND = u"Viewport.Render.GroundGrid";

CLitNavigator* GetNavigator(const CLitViewport* viewport) {
    return viewport ? viewport->GetNavigator() : nullptr;
}

// Gets the object's property for the key, gives it the value and marks it as changed; null when
// there is no such property. Value must be exactly the type that the property holds, or the cast
// fails and the value isn't set. That is why callers convert first, as SetRenderMode does with
// std::uint32_t.
template <class Value>
LitRef<CLitProperty> MakeValue(const CLitModifiable& object, QStringView key, const Value& value) {
    const std::int32_t id = CLitPropIDServer::Instance().GetID(key);
    const LitRef<CLitProperty> property = object.GetPropertyById(id);
    if (auto* const typed = dynamic_cast<CLitProp<Value>*>(property.get())) typed->SetValue(value);
    if (property) property->SetChanged(true);
    return property;
}

// Compares each component by itself, so the tolerance bounds a box, not a distance.
bool IsNear(const sglVec3f& a, const sglVec3f& b, float tolerance) {
    return std::abs(a.x - b.x) < tolerance && std::abs(a.y - b.y) < tolerance &&
           std::abs(a.z - b.z) < tolerance;
}

} // namespace

// What the mouse does

CLitKSelectionManager* CLitUICommands::GetSelectionManager() const {
    return m_pViewport ? m_pViewport->GetSelectionManager() : nullptr;
}

/// Whoever has the clicks when they don't navigate has them again: the tool at work, or selecting.
static void LeaveNavigation(CLitViewport& viewport) {
    const CLitQueryManager* const queries = viewport.GetQueries();
    viewport.SetInteractionMode(queries && queries->HasActiveQuery() ? LitViewportMode::LIT_QUERY
                                                                     : LitViewportMode::LIT_SELECT);
}

void CLitUICommands::SelectMode() {
    if (m_pViewport) m_pViewport->SetInteractionMode(LitViewportMode::LIT_SELECT);
    if (CLitKSelectionManager* const selections = GetSelectionManager())
        selections->SetRedlineMode(false);
}

// Redlining uses the same interaction mode as selecting; only the selection manager's flag tells
// them apart.
bool CLitUICommands::IsSelectMode() const {
    return m_pViewport && m_pViewport->GetInteractionMode() == LitViewportMode::LIT_SELECT &&
           !IsRedlining();
}

// The flag alone doesn't do: SetNavigationMode leaves it set when navigation starts, so the
// interaction mode has to agree.
bool CLitUICommands::IsRedlining() const {
    const CLitKSelectionManager* const selections = GetSelectionManager();
    return selections && selections->IsRedlineMode() &&
           m_pViewport->GetInteractionMode() == LitViewportMode::LIT_SELECT;
}

void CLitUICommands::ToggleRedlining() {
    CLitKSelectionManager* const selections = GetSelectionManager();
    // A selection manager is only found through the viewport, so m_pViewport isn't null below.
    if (!selections) return;
    // Has to be read before the interaction mode changes, as IsRedlining depends on it. When the
    // user navigates with the flag still set, this gives true and redlining resumes.
    const bool on = !IsRedlining();
    m_pViewport->SetInteractionMode(LitViewportMode::LIT_SELECT);
    selections->SetRedlineMode(on);
}

void CLitUICommands::ToggleGeometryFilter() {
    if (m_pViewport) m_pViewport->SetInteractionMode(LitViewportMode::LIT_SELECT);
    if (CLitKSelectionManager* const selections = GetSelectionManager())
        selections->SetGeometryFilter(!selections->IsGeometryFilterOn());
}

void CLitUICommands::ToggleCollaborationFilter() {
    if (m_pViewport) m_pViewport->SetInteractionMode(LitViewportMode::LIT_SELECT);
    if (CLitKSelectionManager* const selections = GetSelectionManager())
        selections->SetCollaborationFilter(!selections->IsCollaborationFilterOn());
}

bool CLitUICommands::IsNavigationMode(std::int32_t mode) const {
    const CLitNavigator* const navigator = GetNavigator(m_pViewport);
    return navigator && m_pViewport->GetInteractionMode() == LitViewportMode::LIT_NAVIGATE &&
           navigator->GetMode() == mode;
}

void CLitUICommands::SetNavigationMode(std::int32_t mode) {
    if (!GetNavigator(m_pViewport)) return;
    // Asking for the mode that is at work switches it off and gives the clicks back; any other
    // mode replaces the present one.
    if (IsNavigationMode(mode)) {
        LeaveNavigation(*m_pViewport);
        if (CLitKSelectionManager* const selections = GetSelectionManager())
            selections->SetRedlineMode(false);
        return;
    }
    m_pViewport->SetInteractionMode(LitViewportMode::LIT_NAVIGATE);
    GetNavigator(m_pViewport)->SetMode(mode, true);
}

void CLitUICommands::FlyThrough() {
    if (!GetNavigator(m_pViewport)) return;
    // SetNavigationMode toggles, so whether flying starts must be known before the call. Flying
    // starts in perspective; when it ends, the projection stays as it is.
    const bool starts = !IsNavigationMode(LIT_NAVIGATION_FLY);
    SetNavigationMode(LIT_NAVIGATION_FLY);
    if (starts && !IsPerspective()) TogglePerspective();
}

// Camera

void CLitUICommands::ZoomFitAll() {
    CLitNavigator* const navigator = GetNavigator(m_pViewport);
    if (!navigator || !navigator->GetCamera() || navigator->IsZoomLocked()) return;
    // Made before the camera changes and destroyed on return, so it spans the whole move.
    const CLitNavigator::Move move(*navigator);
    navigator->ZoomAllSmooth();
}

void CLitUICommands::ZoomSelection() {
    CLitNavigator* const navigator = GetNavigator(m_pViewport);
    if (!navigator || !navigator->GetCamera() || navigator->IsZoomLocked()) return;
    const CLitBBox box = LitGetBoxToShow(*m_pViewport->GetManager(),
                                         m_pCore->GetSelectionManager()->GetSeenGroups());
    // With nothing to fit, the camera stays where it is.
    if (box.isEmpty()) return;
    const CLitNavigator::Move move(*navigator);
    navigator->ZoomToBoxSmooth(box);
}

// With the selection in sight, or everything.
void CLitUICommands::Look(const sglVec3f& direction) {
    // Doesn't test for a navigator: the caller must have done so, as StandardView does.
    CLitNavigator& navigator = *GetNavigator(m_pViewport);
    const CLitNavigator::Move move(navigator);
    navigator.LookAlong(direction, 2);
}

// Works out the direction in which the camera looks, which is against the axis whose side is to be
// seen; hence the minus signs. In the corner codes the up axis stands for X, the front axis for Y
// and the vertical one for Z. So LIT_CORNER_NOT_X_Y_Z gives up - front - vertical.
void CLitUICommands::StandardView(StandardViewCode code) {
    const CLitNavigator* const navigator = GetNavigator(m_pViewport);
    if (!navigator || !navigator->GetCamera() || navigator->IsRotationLocked()) return;
    const sglVec3f up = navigator->GetUpAxis(), front = navigator->GetFrontAxis(),
                   vertical = navigator->GetVerticalAxisVector();
    sglVec3f direction;
    switch (code) {
    case LIT_FRONT_BACK:
        direction = -up;
        break;
    case LIT_RIGHT_LEFT:
        direction = -front;
        break;
    case LIT_TOP_BOTTOM:
        direction = -vertical;
        break;
    case LIT_CORNER_X_Y_Z:
        direction = -up - front - vertical;
        break;
    case LIT_CORNER_X_NOT_Y_Z:
        direction = front - up - vertical;
        break;
    case LIT_CORNER_NOT_X_NOT_Y_Z:
        direction = up + front - vertical;
        break;
    case LIT_CORNER_NOT_X_Y_Z:
        direction = up - front - vertical;
        break;
    }
    // The sum of three perpendicular unit vectors is about 1.73 long, and the comparison below
    // goes by components, so the length must be taken out first.
    direction = direction.normalized();
    constexpr float SAME = 0.001f;
    // When the camera looks that way already, the same command shows the opposite side. This is
    // how one code serves for both front and back.
    if (IsNear(direction, navigator->GetCamera()->GetViewDirection(true), SAME))
        direction = -direction;
    Look(direction);
}

void CLitUICommands::UserView(const QString& preset) {
    CLitNavigator* const navigator = GetNavigator(m_pViewport);
    if (!navigator || !navigator->GetCamera() || navigator->IsRotationLocked()) return;
    const LitCameraView view = CLitVornicPreferences::ParseCameraView(preset);
    constexpr float DEGREE = std::numbers::pi_v<float> / 180;
    // The preset has its angles in degrees, the functions below take radians.
    const float theta = view.theta * DEGREE, phi = view.phi * DEGREE;
    const sglVec3f x = navigator->GetUpAxis(), y = navigator->GetFrontAxis();
    // The eye's place on a sphere, negated to get the way it looks. Theta turns within the plane
    // of x and y, phi rises from it towards their cross product. Theta 0 and phi 0 look along -x,
    // theta 90 and phi 0 along -y, and phi 90 along -(x cross y), whatever theta is.
    sglVec3f direction = -(x * (std::cos(phi) * std::cos(theta)) +
                           y * (std::cos(phi) * std::sin(theta)) + x.cross(y) * std::sin(phi))
                              .normalized();
    constexpr float SAME = 1e-6f;
    if (IsNear(direction, navigator->GetCamera()->GetViewDirection(true), SAME))
        direction = -direction;
    const CLitNavigator::Move move(*navigator);
    // The two flags are opposites, so equal ones mean that the projection differs from the
    // preset's: a perspective camera and an orthographic preset are both true, and the camera
    // switches.
    if (navigator->IsPerspective() == view.isOrthographic) navigator->SwitchProjection();
    navigator->LookAlong(direction, 2);
}

QString CLitUICommands::GetUserViewName(const QString& preset) {
    const LitCameraView view = CLitVornicPreferences::ParseCameraView(preset);
    // Without a name of its own the preset is called by its angles: 45 and 30 in perspective give
    // "Theta = 45.0, Phi = 30.0 (p)".
    if (!view.name.isEmpty()) return view.name;
    return QStringLiteral("Theta = %1, Phi = %2 (%3)")
        .arg(double(view.theta), 0, 'f', 1)
        .arg(double(view.phi), 0, 'f', 1)
        .arg(QLatin1Char(view.isOrthographic ? 'o' : 'p'));
}

bool CLitUICommands::IsPerspective() const {
    const CLitNavigator* const navigator = GetNavigator(m_pViewport);
    return navigator && navigator->IsPerspective();
}

void CLitUICommands::TogglePerspective() {
    CLitNavigator* const navigator = GetNavigator(m_pViewport);
    if (!navigator || !navigator->GetCamera() || !m_pCore) return;
    const bool perspective = navigator->IsPerspective();
    // Flying doesn't go on without perspective. The navigator keeps its mode while the user
    // selects or a tool is at work, so the second test makes sure that the viewport is really
    // navigating; otherwise a tool would lose the clicks for nothing.
    if (perspective && IsFlyMode(navigator->GetMode()) && IsNavigationMode(navigator->GetMode()))
        LeaveNavigation(*m_pViewport);
    {
        // The block ends the move before the redraw.
        const CLitNavigator::Move move(*navigator);
        navigator->SwitchProjection();
    }
    m_pViewport->Redraw();
}

void CLitUICommands::StoreCameraInCameraActor(bool recordKeys) {
    // Without a viewport of its own the command takes the document's current one, or else its
    // first.
    CLitViewport* const viewport = m_pViewport                     ? m_pViewport
                                   : !m_pCore                      ? nullptr
                                   : m_pCore->GetCurrentViewport() ? m_pCore->GetCurrentViewport()
                                                                   : m_pCore->GetFirstViewport();
    CLitCameraActor* const camera = GetNavigator(viewport) ? viewport->GetCameraActor() : nullptr;
    if (!camera || !m_pCore) return;
    const LitRef<CLitPropertySet> state = camera->CaptureViewState(true);
    // Reduces the captured state to the properties that are saved, less the actor's location, so
    // neither the keys nor the property change below touch anything else.
    state->KeepFlagged(LIT_PROP_SAVE);
    state->RemoveProperty(CLitPropIDServer::Instance().GetID(u"Actor.Location"));
    std::vector<CLitProperty*> values;
    state->GetProperties(values);
    // Marks all values as changed, as MakeValue does for a single one.
    for (CLitProperty* const value : values)
        value->SetChanged(true);
    CLitViewportManager& manager = *m_pCore->GetViewportManager();
    // Must be paired with the call at the end: a return in between would leave the observation
    // suspended.
    manager.SuspendCameraObservation(true);
    // Keys are recorded only on request and when the document has an animation. Otherwise the same
    // state goes straight into the camera actor's properties.
    if (CLitKKeyframer* const keyframer = m_pCore->GetKeyframer(); recordKeys && keyframer) {
        const auto map = LitMake<CLitPropertyMap>();
        map->SetObjectSet(camera, state);
        const auto command = LitMake<CLitKCmdMoveKeys>(keyframer);
        command->SetKeysAt(*map, -1);
        m_pCore->GetCommandManager()->PushCommand(command);
    } else {
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_pCore->GetPropertyManager());
        command->GetMap().SetObjectSet(camera, state);
        command->SetEdit(false);
        m_pCore->GetCommandManager()->PushCommand(command);
    }
    manager.SuspendCameraObservation(false);
}

// Look of the scene

void CLitUICommands::SetRenderMode(std::int32_t mode) {
    if (!m_pViewport || !m_pCore) return;
    const auto command = LitMake<CLitCmdChangePropertyMap>(m_pCore->GetPropertyManager());
    command->SetEdit(false);
    CLitViewportManager* const manager = m_pViewport->GetManager();
    const auto add = [&](CLitViewport& viewport) {
        // A viewport that has the mode already adds nothing. If that goes for all of them, the map
        // stays empty and the history gets no step.
        if (viewport.GetRenderer().GetRenderMode() == mode) return;
        command->GetMap().SetProperty(
            &viewport, MakeValue(viewport, u"Viewport.Render.Mode", std::uint32_t(mode)));
    };
    // All viewports of the manager change in a single command, so one undo takes them back
    // together. A viewport without a manager changes alone.
    if (manager)
        for (const auto& viewport : manager->GetViewports())
            add(*viewport);
    else
        add(*m_pViewport);
    if (command->GetMap().IsEmpty()) return;
    m_pCore->GetCommandManager()->PushCommand(command);
    m_pCore->RedrawAll();
}

// Null when there is no document, scene or environment, or when the ground object isn't an actor.
static CLitActor* GetGround(const CLitVornic* core) {
    const CLitSceneManager* const scene = core ? core->GetSceneManager() : nullptr;
    const CLitIEnvironment* const environment = scene ? scene->GetEnvironment() : nullptr;
    return environment ? dynamic_cast<CLitActor*>(environment->GetGroundObject()) : nullptr;
}

void CLitUICommands::ToggleGround() {
    CLitActor* const ground = GetGround(m_pCore);
    if (!ground || !m_pViewport) return;
    // A view may have hidden it.
    const bool on = !m_pViewport->GetRenderer().IsGroundVisible();
    // The setting alone wouldn't bring back a ground that a view has hidden, so the visibility
    // changes with it. The composite makes one step of both.
    const auto values = LitMake<CLitCmdChangePropertyMap>(m_pCore->GetPropertyManager());
    values->GetMap().SetProperty(ground, MakeValue(*ground, GROUND, on));
    values->SetEdit(false);
    const auto visibility = LitMake<CLitCmdChangeVisibility>(m_pCore->GetViewportManager());
    visibility->SetActorVisibility(ground, on ? LIT_MODE_SHOWN : LIT_MODE_HIDDEN);
    const auto command = LitMake<CLitCmdComposite>();
    command->AddCommand(values);
    command->AddCommand(visibility);
    m_pCore->GetCommandManager()->PushCommand(command);
    m_pCore->RedrawAll();
}

void CLitUICommands::SetGroundOption(const QString& key, bool on) {
    CLitActor* const ground = GetGround(m_pCore);
    if (!ground) return;
    const auto command = LitMake<CLitCmdComposite>();
    const auto values = LitMake<CLitCmdChangePropertyMap>(m_pCore->GetPropertyManager());
    values->GetMap().SetProperty(ground, MakeValue(*ground, key, on));
    values->SetEdit(false);
    // An option of a hidden ground couldn't be seen, so switching one on shows the ground as well
    // and turns its setting on. Switching one off leaves the ground's visibility alone.
    if (on) {
        const auto visibility = LitMake<CLitCmdChangeVisibility>(m_pCore->GetViewportManager());
        visibility->SetActorVisibility(ground, LIT_MODE_SHOWN);
        command->AddCommand(visibility);
        values->GetMap().SetProperty(ground, MakeValue(*ground, GROUND, true));
    }
    command->AddCommand(values);
    m_pCore->GetCommandManager()->PushCommand(command);
    m_pCore->RedrawAll();
}

void CLitUICommands::ToggleDigger() {
    if (!m_pViewport) return;
    // A tool stays at work: the lens may show what it is to pick.
    if (m_pViewport->GetInteractionMode() == LitViewportMode::LIT_NAVIGATE)
        LeaveNavigation(*m_pViewport);
    if (m_pViewport->IsInspectorActive()) {
        m_pViewport->SetInspector(nullptr);
    } else {
        m_pViewport->GetDigger(); // made on first use
        m_pViewport->SetInspector(m_pViewport->GetDiggerAsInspector());
    }
    m_pViewport->Redraw();
}

// What is shown

// What is there for the pointer alone isn't what the user has shown.
static LitRef<CLitCmdChangeVisibility> BeginVisibility(CLitVornic& core) {
    core.GetLinkManager()->TakeBackTexts();
    return LitMake<CLitCmdChangeVisibility>(core.GetViewportManager());
}

// Pushes the command only if it has an effect, so that the history gets no empty steps. The
// document must exist.
void CLitUICommands::PushVisibility(const LitRef<CLitCmdChangeVisibility>& command) {
    command->m_bSmooth = true;
    if (command->ChangesAnything()) m_pCore->GetCommandManager()->PushCommand(command);
}

/// With what is missing, once it comes.
static LitRef<CLitCmdChangeVisibility> MakeShown(const CLitVornic& core,
                                                 const std::vector<CLitActor*>& loaded,
                                                 const std::vector<CLitActor*>& actors) {
    const auto command = LitMake<CLitCmdChangeVisibility>(core.GetViewportManager());
    command->AddLoaded(loaded);
    command->SetActorsVisibility(actors, LIT_MODE_SHOWN);
    // Given to the root, this covers whatever is still missing anywhere in the assembly, such as a
    // product that couldn't be read.
    command->SetMissingVisibility({core.GetSceneManager()->GetAssyRoot()}, LIT_MODE_SHOWN);
    return command;
}

/// The products that haven't come so far. What couldn't be read isn't tried each time. Returns what
/// has come.
static std::vector<CLitActor*> LoadRest(const CLitVornic& core) {
    CLitLoadOnDemandManager* const loader = core.GetLoadOnDemandManager();
    if (!loader) return {};
    // Has to come before the filter below, which asks HasFailed: a failure that is forgotten here
    // gets another try.
    loader->ForgetChangedFailures();
    std::vector<CLitKAssyGroup*> groups;
    core.GetSceneManager()->ListAssyGroups(groups);
    std::erase_if(groups, [loader](const CLitKAssyGroup* group) {
        return group->IsInstanceLoaded() || loader->HasFailed(*group);
    });
    return groups.empty() ? std::vector<CLitActor*>() : loader->LoadToShow(groups);
}

void CLitUICommands::ShowAll() {
    CLitSceneManager* const scene = m_pCore ? m_pCore->GetSceneManager() : nullptr;
    if (!scene) return;
    // Loads before the actors are listed, so that those that have just come are in the list.
    const std::vector<CLitActor*> loaded = LoadRest(*m_pCore);
    std::vector<CLitActor*> actors;
    scene->GetAllActors(actors);
    // Cutting planes would hide half of what is shown, and lights are as the author has them.
    std::erase_if(actors, [](const CLitActor* actor) {
        return actor->Is2dArea() || actor->IsCuttingPlane() || actor->IsLight();
    });
    PushVisibility(MakeShown(*m_pCore, loaded, actors));
}

void CLitUICommands::ShowAllGeometry() {
    CLitSceneManager* const scene = m_pCore ? m_pCore->GetSceneManager() : nullptr;
    if (!scene || !m_pViewport) return;
    const std::vector<CLitActor*> loaded = LoadRest(*m_pCore);
    std::vector<CLitActor*> actors;
    scene->GetGeometryActors(actors);
    PushVisibility(MakeShown(*m_pCore, loaded, actors));
}

void CLitUICommands::InvertVisibility(bool ghost) {
    CLitSceneManager* const scene = m_pCore ? m_pCore->GetSceneManager() : nullptr;
    if (!scene) return;
    const auto command = BeginVisibility(*m_pCore);
    const std::vector<CLitActor*> loaded = LoadRest(*m_pCore);
    command->AddLoaded(loaded);
    // What has just come and is visible needs no inverting: it was absent before, so being seen is
    // already the opposite. Toggling it would hide it at once.
    const std::unordered_set<const CLitActor*> appeared(loaded.begin(), loaded.end());
    std::vector<CLitActor*> actors;
    scene->GetInvertibleActors(actors);
    // The document's lights shine on what appears, too.
    std::erase_if(actors, [&appeared](const CLitActor* actor) {
        return actor->Is2dArea() || actor->IsCuttingPlane() || actor->IsGround() ||
               actor->IsLight() || (appeared.contains(actor) && actor->IsVisible());
    });
    command->ToggleVisibility(actors, ghost);
    // What is still missing is inverted, too, for the time when it comes.
    command->ToggleMissingVisibility(*scene->GetAssyRoot(), ghost);
    PushVisibility(command);
}

bool CLitUICommands::HasSelection() const {
    const CLitKSelectionManager* const manager = m_pCore ? m_pCore->GetSelectionManager() : nullptr;
    // Assemblies and actors both count, as both are CLitKAssyGroup; a selection of other objects
    // alone counts as none.
    return manager && std::ranges::any_of(manager->GetSelection()->GetObjects(), [](const auto& o) {
               return dynamic_cast<CLitKAssyGroup*>(o.get());
           });
}

std::vector<CLitActor*> CLitUICommands::GetSelectedActors() const {
    const CLitKSelectionManager* const manager = m_pCore ? m_pCore->GetSelectionManager() : nullptr;
    if (!manager) return {};
    // An assembly is all that lies in it, a part only itself.
    std::vector<CLitActor*> actors;
    for (CLitKAssyGroup* const group : manager->GetSelectedGroups())
        CollectBranchActors(group, actors, !group->IsActor());
    // A selected part may lie in an assembly that is selected as well and so be collected twice;
    // the set keeps one of each. It sorts by address, so the order of selection is lost.
    const std::set<CLitActor*> each(actors.begin(), actors.end());
    return {each.begin(), each.end()};
}

// Adds selected groups whose content isn't there to those that the selection has as usual. Needs a
// document with a selection manager, which the callers make sure of through HasSelection.
std::vector<CLitKAssyGroup*> CLitUICommands::GetSelectedWithMissing() const {
    const CLitKSelectionManager& manager = *m_pCore->GetSelectionManager();
    std::vector<CLitKAssyGroup*> groups = manager.GetSelectedGroups();
    for (const LitRef<CLitModifiable>& missing : manager.GetSelection()->GetMissing())
        if (auto* const group = dynamic_cast<CLitKAssyGroup*>(missing.get());
            group && LitLacksContent(*group))
            groups.push_back(group);
    return groups;
}

/// Loads what the groups lack, and appends the parts that have come. Returns all that has come.
static std::vector<CLitActor*> LoadSelected(const CLitVornic& core,
                                            const std::vector<CLitKAssyGroup*>& groups,
                                            std::vector<CLitActor*>& actors) {
    CLitLoadOnDemandManager* const loader = core.GetLoadOnDemandManager();
    if (!loader) return {};
    std::vector<CLitActor*> loaded = loader->LoadToShow(groups);
    if (loaded.empty()) return loaded;
    // The groups are walked a second time because loading has put new actors below them. What the
    // caller's list had before is left out, so that only new actors are appended, and no special
    // ones.
    const std::set<CLitActor*> known(actors.begin(), actors.end());
    std::vector<CLitActor*> present;
    for (CLitKAssyGroup* const group : groups)
        CollectBranchActors(group, present, !group->IsActor());
    std::ranges::copy_if(present, std::back_inserter(actors), [&known](CLitActor* actor) {
        return !actor->IsSpecialActor() && !known.contains(actor);
    });
    return loaded;
}

void CLitUICommands::SetSelectionVisibility(std::int32_t mode) {
    if (!HasSelection()) return;
    std::vector<CLitActor*> actors = GetSelectedActors();
    std::vector<CLitKAssyGroup*> groups = GetSelectedWithMissing();
    const auto command = LitMake<CLitCmdChangeVisibility>(m_pCore->GetViewportManager());
    // Hiding needs nothing loaded. To show or ghost the selection, what it lacks is loaded first,
    // and LoadSelected appends the new parts to the actors before their state is set.
    if (mode != LIT_MODE_HIDDEN) command->AddLoaded(LoadSelected(*m_pCore, groups, actors));
    if (mode != LIT_MODE_SHOWN) SpareLights(actors);
    command->SetActorsVisibility(actors, mode);
    // The actors have their state from above; what is left are assemblies, whose missing content
    // is to follow once it comes.
    std::erase_if(groups, [](const CLitKAssyGroup* group) { return group->IsActor(); });
    command->SetMissingVisibility(groups, mode);
    PushVisibility(command);
}

void CLitUICommands::IsolateSelection(bool ghost) {
    CLitSceneManager* const scene = m_pCore ? m_pCore->GetSceneManager() : nullptr;
    if (!scene || !HasSelection()) return;
    std::vector<CLitActor*> selected = GetSelectedActors();
    const std::vector<CLitKAssyGroup*> groups = GetSelectedWithMissing();
    const std::vector<CLitActor*> loaded = LoadSelected(*m_pCore, groups, selected);
    // With nothing to show even after loading, isolating would only empty the scene.
    if (selected.empty()) return;
    std::vector<CLitActor*> others;
    scene->GetInvertibleActors(others);
    std::erase_if(others, [](const CLitActor* actor) {
        return actor->Is2dArea() || actor->IsCameraActor() || actor->IsLight();
    });
    // What is hidden isn't to come back as a ghost, and what is only switched off isn't to be gone
    // for good.
    std::set<const CLitActor*> switchedOff;
    for (const auto& actor : m_pCore->m_toggledActors)
        switchedOff.insert(actor.get());
    // When ghosting, all hidden actors are left alone. When hiding, only those in m_toggledActors
    // are, so that ToggleCategory, which reads the same list, can still bring them back.
    std::erase_if(others, [&](const CLitActor* actor) {
        return !actor->IsVisible() && (ghost || switchedOff.contains(actor));
    });
    const auto command = LitMake<CLitCmdChangeVisibility>(m_pCore->GetViewportManager());
    command->AddLoaded(loaded);
    // The others may include the selected actors, so the selection has to be set after them.
    // Likewise the root comes before the selected groups below.
    command->SetActorsVisibility(others, ghost ? LIT_MODE_GHOSTED : LIT_MODE_HIDDEN);
    command->SetActorsVisibility(selected, LIT_MODE_SHOWN);
    command->SetMissingVisibility({scene->GetAssyRoot()},
                                  ghost ? LIT_MODE_GHOSTED : LIT_MODE_HIDDEN);
    command->SetMissingVisibility(groups, LIT_MODE_SHOWN);
    PushVisibility(command);
    // Comes after the push, so that the camera fits what is left in sight.
    ZoomFitAll();
    // Both are one step.
    const CLitCommandManager& history = *m_pCore->GetCommandManager();
    // Steps that were undone lie beyond this end and mustn't be chained.
    const auto end = history.GetHistory().begin() + std::ptrdiff_t(history.GetDoneCount());
    // When PushVisibility found nothing to change, the command isn't in the history; own is then
    // the end, and nothing gets chained.
    const auto own = std::find(history.GetHistory().begin(), end, command);
    // What follows from the first one goes with it already.
    const auto next = own == end ? end : std::find_if_not(own + 1, end, [](const auto& step) {
        return step->IsChained();
    });
    // With the isolation, one chained follower and the zoom in the history, the search skips the
    // follower and stops at the zoom. Once that is chained, too, one undo takes back all three. If
    // the camera was locked there is no zoom, and next is the end.
    if (next != end) (*next)->SetChained(true);
}

void CLitUICommands::Unghost() {
    if (!m_pViewport || !m_pCore) return;
    std::vector<CLitActor*> actors =
        m_pCore->GetViewportManager()->GetVisibilitySet(LIT_MODE_GHOSTED);
    std::erase_if(actors, [](const CLitActor* actor) { return actor->IsSpecialActor(); });
    const auto command = BeginVisibility(*m_pCore);
    command->SetActorsVisibility(actors, LIT_MODE_SHOWN);
    // What is missing, too, once it comes.
    const auto& missing = m_pCore->GetViewManager()->m_missingContent;
    std::vector<CLitKAssyGroup*> groups;
    // Listing all groups is only worth it when something is missing. Otherwise the list stays
    // empty, and the steps below have nothing to do.
    if (!missing.empty()) m_pCore->GetSceneManager()->ListAssyGroups(groups);
    // Keeps the groups whose content is noted to come as a ghost; those noted as hidden stay so.
    std::erase_if(groups, [&missing](const CLitKAssyGroup* group) {
        const auto found = missing.find(group->GetIdent());
        return found == missing.end() || found->second != LIT_MODE_GHOSTED;
    });
    command->SetMissingVisibility(groups, LIT_MODE_SHOWN);
    PushVisibility(command);
}

/// Not by a script that does something by itself.
static bool IsForUser() {
    // While an action is being handled, a script answers the user, so its work counts as the
    // user's own.
    return !platform::Unattended::isScriptAtWork() || platform::getHandledAction() != 0;
}

/// Wherever the document keeps whether the actor is shown now.
static bool IsHiddenInDocument(const CLitVornic& core, CLitActor& actor) {
    // With the animation as keeper, the state at rest decides, and a ghost counts as hidden.
    // Otherwise the current view is asked, so there must be one.
    return LitFindKeeper(core, actor, nullptr) == LitKeeper::ANIMATION
               ? actor.GetVisibilityAtRest() != LIT_LIVING
               : !core.GetCurrentView()->StateContains(LIT_MODE_SHOWN, &actor);
}

// Brings back what was switched off before or, if there is nothing to bring back, hides what is
// visible of the category. Once parts a and b are switched off, the next call shows them again,
// even when it is for another category, and hides nothing; the call after that hides again.
void CLitUICommands::ToggleCategory(const std::vector<CLitActor*>& category) {
    const auto visibility = BeginVisibility(*m_pCore);
    CLitCmdRememberToggled::Actors shown;
    for (CLitActor* const actor : category)
        if (actor->IsVisible()) shown.emplace_back(actor);
    // Those that were deleted meanwhile stay away.
    std::vector<CLitActor*> all, hidden;
    m_pCore->GetSceneManager()->GetAllActors(all);
    // The binary search below needs this order, which is by address.
    std::ranges::sort(all);
    bool isHiddenInDocument = false;
    for (const auto& actor : m_pCore->m_toggledActors) {
        if (actor->IsVisible() || !std::ranges::binary_search(all, actor.get())) continue;
        isHiddenInDocument = isHiddenInDocument || IsHiddenInDocument(*m_pCore, *actor);
        hidden.push_back(actor.get());
    }
    visibility->SetActorsVisibility(hidden, LIT_MODE_SHOWN);
    // The document goes on to show what is only switched off for a look. A script means it.
    visibility->m_bLasting = hidden.empty() ? !IsForUser() : isHiddenInDocument;
    if (hidden.empty())
        for (const auto& actor : shown)
            visibility->SetActorVisibility(actor.get(), LIT_MODE_HIDDEN);
    // PushVisibility would pass over an empty change without a word, but the remembered actors
    // must only change along with a real step.
    if (!visibility->ChangesAnything()) return;
    PushVisibility(visibility);
    // After hiding, remembers what was hidden, for the next call to bring back. After showing, an
    // empty list clears the memory, so that the next call hides.
    CLitCmdRememberToggled::Push(*m_pCore,
                                 hidden.empty() ? shown : CLitCmdRememberToggled::Actors());
}

void CLitUICommands::ToggleCollaboration() {
    CLitSceneManager* const scene = m_pCore ? m_pCore->GetSceneManager() : nullptr;
    if (!scene) return;
    std::vector<CLitActor*> actors;
    scene->GetSpecialActors(actors);
    // The document's lights shine on what stays.
    std::erase_if(actors, [](const CLitActor* actor) {
        return actor->IsGround() || actor->IsCompass() || actor->IsLight();
    });
    ToggleCategory(actors);
}

void CLitUICommands::TogglePmi() {
    CLitSceneManager* const scene = m_pCore ? m_pCore->GetSceneManager() : nullptr;
    if (!scene) return;
    std::vector<CLitActor*> actors;
    scene->CollectPmiActors(actors);
    ToggleCategory(actors);
}

// History

/// The animation has the last word again, but for what isn't where it has put it: a view, or the
/// user, has moved that since.
static void ReapplyAnimation(const CLitVornic& core) {
    if (!core.GetKeyframer() || !core.IsAnimationMode()) return;
    // The block must be lifted again after ReapplyTime, so nothing may return in between.
    core.GetViewportManager()->BlockNavigatorModifiers();
    core.GetKeyframer()->ReapplyTime();
    core.GetViewportManager()->UnblockNavigatorModifiers();
}

static void FinishHistoryStep(const CLitVornic& core) {
    // The animation goes first, so that the redraw shows where it has put things.
    if (CLitViewportManager* const viewports = core.GetViewportManager()) {
        ReapplyAnimation(core);
        viewports->RedrawAll(LIT_REDRAW_FULL);
    }
    // Whatever lay below the resting pointer may be elsewhere now.
    CLitKSelectionManager* const selections = core.GetSelectionManager();
    if (selections && !selections->IsInteracting()) selections->DropHover();
}

// Looks for something still in progress: first a step within the tool at work, then an interaction
// with the selection, which is cancelled along with its manipulator. True means that this was the
// undo, and the history stays as it is.
static bool TakeBackUnfinished(const CLitVornic& core) {
    if (CLitQueryManager* const queries = core.GetQueryManager(); queries && queries->StepBack())
        return true;
    CLitKSelectionManager* const selections = core.GetSelectionManager();
    if (!selections || !selections->IsInteracting()) return false;
    selections->CancelInteraction();
    selections->SetManipulator(nullptr);
    return true;
}

void CLitUICommands::Undo() {
    if (!m_pCore) return;
    // A script that goes back by itself means its own steps.
    if (IsForUser() && TakeBackUnfinished(*m_pCore)) return;
    // What is shown for the pointer alone belongs to no step, so it goes before the history
    // restores anything.
    m_pCore->GetLinkManager()->TakeBackTexts();
    const CLitKSelectionManager* const selections = m_pCore->GetSelectionManager();
    if (CLitITextEditing* const text = selections ? selections->GetTextEditing() : nullptr;
        text && IsForUser())
        text->HandOverUndone();
    // The text being edited has been told by now, and the animation and the picture follow below;
    // neither order may be turned round.
    m_pCore->GetCommandManager()->Undo();
    FinishHistoryStep(*m_pCore);
}

// Unlike Undo, doesn't look for unfinished work but goes straight to the history.
void CLitUICommands::Redo() {
    if (!m_pCore) return;
    m_pCore->GetLinkManager()->TakeBackTexts();
    m_pCore->GetCommandManager()->Redo();
    FinishHistoryStep(*m_pCore);
}

// Views

/// Does a step that flies the camera. False when the user has taken it back with Escape.
static bool PushFlight(const CLitVornic& core, const LitRef<CLitCommand>& command) {
    CLitCommandManager& history = *core.GetCommandManager();
    // Also where nothing can be undone later.
    const std::uint32_t limit = history.GetUndoLimit();
    // With a limit of 0 the history would keep no step to take back, so there is room for at least
    // one until the outcome is known. A limit of 20 stays at 20.
    history.SetUndoLimit(std::max(limit, 1u));
    history.PushCommand(command);
    // Relies on the flight being over when PushCommand returns: an Escape pressed on the way is
    // noticed only here.
    const bool isTakenBack = platform::takeEscape();
    if (isTakenBack) {
        history.TakeBack();
        // Taking the step back is an undo, so it needs the same finish as Undo.
        FinishHistoryStep(core);
    }
    // Comes after TakeBack, which needs the raised limit, and is reached either way.
    history.SetUndoLimit(limit);
    return !isTakenBack;
}

/// False when the user has taken it back with Escape.
static bool PushView(CLitVornic& core, CLitView& view, bool drive) {
    core.GetLinkManager()->TakeBackTexts();
    const auto command = LitMake<CLitCmdChangeView>(core.GetCurrentViewport());
    command->SetView(&view);
    if (drive || view.GetType() == CLitView::LIT_VIEW) command->MakeCurrent();
    if (drive) command->SetMode(LitVornicMode::LIT_VIEW_MODE);
    if (!PushFlight(core, command)) return false;
    // Such a view doesn't replace the animation, which is therefore applied again on top of it.
    // After an Escape this isn't needed, as PushFlight has already done it.
    if (view.GetType() != CLitView::LIT_VIEW) ReapplyAnimation(core);
    return true;
}

bool CLitUICommands::ApplyView(CLitView& view) {
    if (!m_pCore || !m_pCore->GetCurrentViewport()) return false;
    // Keeps the view alive until the step is done, even if the step drops the last other
    // reference.
    const LitRef<CLitView> held(&view);
    return PushView(*m_pCore, view, true);
}

void CLitUICommands::ActivateView(CLitView& view) {
    if (view.GetType() == CLitView::LIT_VIEW)
        ApplyView(view);
    else if (m_pCore && m_pCore->GetCurrentViewport())
        PushView(*m_pCore, view, false);
}

bool CLitUICommands::ActivateViewLink(const QString& reference) {
    const CLitViewportManager* const manager = m_pCore ? m_pCore->GetViewportManager() : nullptr;
    CLitView* const view = manager ? manager->FindViewByReference(reference) : nullptr;
    if (view) ApplyView(*view);
    // Says whether the reference was found, not whether the view was reached: it is true even when
    // Escape has ended the flight.
    return view;
}

void CLitUICommands::GoToView(int index) {
    const CLitViewportManager* const manager = m_pCore ? m_pCore->GetViewportManager() : nullptr;
    // With three views, the indices 0 to 2 are taken and others ignored. The sign is tested before
    // the cast, which would make a huge number of -1.
    if (!manager || !manager->GetCurrentViewport() || index < 0 ||
        std::size_t(index) >= manager->GetViews().GetCount())
        return;
    const LitRef<CLitView> view(manager->GetViews()[std::size_t(index)]);
    PushView(*m_pCore, *view, false);
}

// Clicks

void CLitUICommands::OnLButtonUp(bool doubleClick, const LitMouse& mouse) {
    if (!m_pViewport) return;
    // What the click sets off may release the viewport or the document, so both are held until the
    // end.
    const LitRef<CLitViewport> held(m_pViewport);
    const LitRef<CLitVornic> core(m_pCore);
    CLitKSelectionManager* const selection = core ? core->GetSelectionManager() : nullptr;
    // The highlight and the lens are read before the viewport handles the release, as that may
    // change them.
    LitRef<CLitActor> actor(selection ? selection->GetHighlightedActor() : nullptr);
    const bool onLens =
        m_pViewport->IsInspectorActive() && m_pViewport->GetInspector()->HasHandleAt(mouse.m_point);
    m_pViewport->OnLButtonUp(mouse);
    if (onLens) return;
    // A press that is dragged away is no click.
    if (!selection || !m_pViewport->IsWithinClick(m_pViewport->GetPressPoint(), mouse.m_point))
        return;

    const CLitNavigator* const navigator = GetNavigator(m_pViewport);
    // Quick clicks also go through objects that lie behind one another.
    const bool cycles = selection->HasGhosts() && selection->GetSelection()->GetCount() == 1;
    // Without a camera that may zoom, or while quick clicks go through a pile of objects, a double
    // click is passed on as a plain click.
    const bool moves =
        doubleClick && !cycles && navigator && navigator->GetCamera() && !navigator->IsZoomLocked();
    // Only a double click needs to know what lies there when nothing is highlighted, so the search
    // is kept for that case.
    if (moves && !actor) actor = CLitQueryManager::FindActorAt(*m_pViewport, mouse.m_point);
    if (moves) OnDoubleClick(actor.get(), mouse);
    // Observers hear of the click after the camera has been dealt with, and get the viewport
    // itself where no actor was hit.
    selection->Send(moves ? &CLitIObsSelection::OnDoubleClick : &CLitIObsSelection::OnClick,
                    m_pViewport, actor ? static_cast<CLitModifiable*>(actor.get()) : m_pViewport);
}

// The first case that fits wins, so their order counts. Relies on OnLButtonUp having made sure of
// a document, a selection manager and a navigator with a camera.
void CLitUICommands::OnDoubleClick(CLitActor* actor, const LitMouse& mouse) {
    if (actor && actor->Is2dOverlay() && m_pViewport->GetDigger() &&
        m_pViewport->GetDiggerAsInspector()->Reopen(*actor))
        return;
    CLitNavigator* const navigator = GetNavigator(m_pViewport);
    CLitActor* const plane = m_pCore->GetViewportManager()->GetActiveCuttingPlane();
    const bool turns = !navigator->IsRotationLocked();
    // Doesn't ask what was hit: while the active cutting plane is selected, a double click turns
    // the view to face it, except on an overlay that the lens reopens.
    if (turns && plane && m_pCore->GetSelectionManager()->GetSelection()->Contains(plane)) {
        const CLitNavigator::Move move(*navigator);
        navigator->LookAlong(plane->GetWorldFrame().GetZAxis(), 1);
    } else if (turns && actor && (actor->IsPmi() || actor->IsGrid())) {
        FacePlaneOf(*actor, mouse);
    } else if (actor && actor->IsCameraActor()) {
        navigator->SetShown(true);
    } else if (actor && actor->IsCoordinateSystem()) {
        UseAxesOf(*actor, turns);
    } else if (actor) {
        // Also reached by annotations and grids while rotation is locked: they are zoomed to, as
        // the camera can't turn to face them.
        const CLitNavigator::Move move(*navigator);
        navigator->ZoomToBoxSmooth(actor->GetWorldBound());
    } else if (m_pViewport->IsOutsidePaper(mouse.m_point)) {
        m_pViewport->ResetZoom();
        m_pViewport->Redraw();
    } else {
        ZoomFitAll();
    }
}

// From as far away as before.
void CLitUICommands::FacePlaneOf(const CLitActor& actor, const LitMouse& mouse) {
    // Works in the actor's frame, where its plane is z = 0. It finds the point of the plane below
    // the pointer, puts the eye straight over it and takes the result back to the world.
    CLitNavigator* const navigator = GetNavigator(m_pViewport);
    // Without the scale, lengths in this frame are those of the world, so the camera's distance
    // can be measured in it.
    const CLitFrame frame = actor.GetWorldFrame().CopyWithoutScale();
    const CLitAxis ray = m_pViewport->GetPickAxis(mouse.m_point);
    const sglVec3f origin = frame.PointToLocal(ray.GetOrigin());
    const sglVec3f way = frame.VectorToLocal(ray.GetDirection()).normalized();
    const CLitFrame& camera = navigator->GetCamera()->GetFrame();
    const sglVec3f former = frame.PointToLocal(camera.GetOrigin());
    // Seen edge-on, a pixel more or less would make all the difference: as deep as the target.
    constexpr float EDGE_ON = 0.02f;
    // The fallback for a plane seen edge-on: the point on the ray as far away as the camera's
    // target, dropped onto the plane.
    sglVec3f hit = origin + way * navigator->GetCamera()->GetTargetDistance();
    hit.z = 0;
    // Where the ray meets z = 0: from z = 10 with way.z = -0.5, origin.z / way.z is -20, so the
    // hit lies 20 units along the ray. Under 0.02, a slope of about 1.1 degrees, the division
    // would throw the point far off.
    if (std::abs(way.z) > EDGE_ON) hit = origin - way * (origin.z / way.z);
    sglVec3f eye = hit;
    // The eye stays on its side of the plane and keeps its distance to the point: from (3, 0, 4)
    // with the hit at (0, 0, 0) it goes to (0, 0, 5).
    eye.z = former.z < 0 ? -former.distance(hit) : former.distance(hit);
    // When the camera already faces the plane, to within about a quarter of a degree, the double
    // click shows it from the other side.
    if (std::abs(frame.VectorToLocal(camera.GetZAxis()).z) > 1 - 1e-5f) eye.z = -eye.z;
    const CLitNavigator::Move move(*navigator);
    navigator->OrientCamera(frame.PointToGlobal(eye), frame.VectorToGlobal(hit - eye),
                            frame.GetYAxis(), 0);
    // The target follows to the point that was hit; otherwise it would stay where the former view
    // had it.
    navigator->GetCamera()->SetTargetPosition(frame.PointToGlobal(hit));
}

namespace {

// Makes a command of the look from the corner, so that it can be part of the composite in
// UseAxesOf and be undone with the rest.
class ShowCorner final : public LitReturnToView {
public:
    using LitReturnToView::LitReturnToView;

    std::size_t GetObjectSize() const override { return sizeof(ShowCorner); }

private:
    void ChangeView() override { LookFromCorner(*m_navigator); }
};

} // namespace

// The coordinate system becomes the current one, and if the camera may turn, says what is vertical.
void CLitUICommands::UseAxesOf(CLitActor& system, bool turns) {
    constexpr std::uint32_t OF_CURRENT_SYSTEM = 6;
    CLitNavigator& navigator = *GetNavigator(m_pViewport);
    const auto axis = std::uint32_t(navigator.GetVerticalMode());
    const bool isCurrent = m_pCore->GetSceneManager()->GetActiveCSObject() == &system;
    // Nothing would change: the system is the current one already, and the camera mustn't turn.
    if (isCurrent && !turns) return;
    // The axes are in force as well, so only the camera moves, without any change to the
    // viewport's properties.
    if (isCurrent && axis == OF_CURRENT_SYSTEM) {
        const CLitNavigator::Move move(navigator);
        return LookFromCorner(navigator);
    }
    const auto step = LitMake<CLitCmdComposite>();
    // Each change is a command of its own, since both properties are set twice and the order
    // within the step counts.
    const auto change = [&](QStringView key, const auto& value) {
        const auto command = LitMake<CLitCmdChangePropertyMap>(m_pCore->GetPropertyManager());
        command->GetMap().SetProperty(m_pViewport, MakeValue(*m_pViewport, key, value));
        step->AddCommand(command);
    };
    if (turns) {
        // Only another vertical axis turns the view: in between, the world's counts.
        change(u"Quotation.Coordonnee.NetGUID", QString());
        // If the vertical already follows the current system, setting the same mode again would be
        // no change. Going to the world's mode first makes the last change a real one.
        change(u"Navigator.Camera.Vertical",
               axis == OF_CURRENT_SYSTEM ? std::uint32_t(navigator.GetWorldVerticalMode()) : axis);
    }
    change(u"Quotation.Coordonnee.NetGUID", system.GetIdent());
    if (turns) {
        change(u"Navigator.Camera.Vertical", OF_CURRENT_SYSTEM);
        // Comes last, when the new system and its vertical axis are in force.
        step->AddCommand(LitMake<ShowCorner>(navigator));
    }
    // An Escape takes back the whole step, the new system included, and PushFlight has then
    // already redrawn.
    if (PushFlight(*m_pCore, step)) m_pCore->RedrawAll();
}
