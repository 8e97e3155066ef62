/*
 * Registers the commands of the document view. Each gets a closure that runs it and another that
 * sets its enabled state and, where needed, its mark or text. The closures fetch document,
 * viewport managers and frame when they are called, so one registration serves whatever document
 * comes later. Run closures seldom test for a document, so they count on the state closure having
 * disabled the command without one. Most of the work goes to a short-lived CLitUICommands, while
 * time, animation view and visibility are changed by commands pushed to the history. View commands
 * are numbered by position in the document's view list, a rule that the registration and
 * FillViewsMenu must share.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdChangeTimePos.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/commands/views/LitCmdChangeView.h"
#include "engine/commands/views/LitCmdChangeVisibility.h"
#include "engine/document/core/LitProjectPropSet.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitIEnvironment.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/interaction/clipboard/LitClipboardObjects.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitDocumentRecord.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitQueryManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitProp.h"
#include "Fennix/property/LitPropIDServer.h"
#include "gui/controls/frame/LitMenu.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWFrameWnd.h"
#include "platform/Input.h"

#include <QApplication>
#include <QCursor>
#include <QKeyEvent>

#include <algorithm>
#include <functional>
#include <optional>

// Commands of the view.

namespace {

/// The user's changes of how things look aren't keys of the animation, and stay when it goes on.
class LookChange {
public:
    // Switches the keyframer's auto key on for the lifetime of the object and remembers what it
    // was. It has to be a named local that stands before the change, as a temporary would end, and
    // put the setting back, before the change is made. A null document, or one without a
    // keyframer, makes it do nothing.
    explicit LookChange(const CLitVornic* core)
        : m_keyframer(core ? core->GetKeyframer() : nullptr) {
        if (!m_keyframer) return;
        // The old value must be read before it is overwritten, since the destructor has nothing
        // else to go by.
        m_bAutoKey = m_keyframer->IsAutoKey();
        m_keyframer->SetAutoKey(true);
    }
    // A copy would have a destructor of its own, which would put the setting back while the first
    // object still needs it.
    LookChange(const LookChange&) = delete;
    LookChange& operator=(const LookChange&) = delete;
    // Restores the former value rather than false, so that nested objects and a user who had it on
    // both keep their state, also when the change is left by an exception.
    ~LookChange() {
        if (m_keyframer) m_keyframer->SetAutoKey(m_bAutoKey);
    }

private:
    const LitRef<CLitKKeyframer> m_keyframer;
    bool m_bAutoKey = false;
};

// Moves the timeline by a step of its own, pushed by the command itself. RestoreAnimation builds
// the same kind of command but chains it to others, so it doesn't come through here.
void GoToTime(const CLitVornic& core, std::int32_t frame) {
    const auto command = LitMake<CLitCmdChangeTimePos>(core.GetKeyframer());
    command->SetFrame(frame);
    command->SetStepping();
    command->Push();
}

// One call both starts and stops. While anything runs, it stops, whichever direction is asked for:
// pressing reverse during forward play halts, and a second press then starts backwards. The
// keyframer must exist; the playback commands are disabled without one.
void Play(CLitVornic& core, bool reverse) {
    core.SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    CLitKKeyframer& keyframer = *core.GetKeyframer();
    if (keyframer.IsRunning())
        keyframer.Stop(true);
    else
        keyframer.StartAgain(false, reverse);
}

/// The view of the start with what came later: notes at any time, and parts since the document was
/// opened. Whatever else it doesn't name is to be hidden.
LitRef<CLitView> AddLaterOnes(const CLitVornic& core, const CLitView& start) {
    // Works on a clone, since the view of the start belongs to the document and must stay as it is
    // for the next time.
    const LitRef<CLitView> whole = LitClone(start);
    // Visibility at rest is asked for, not the present one, so an object that is only hidden or
    // shown for a look is judged by its lasting state.
    const LitShownForLook& looks = core.GetViewManager()->m_shownForLook;
    for (CLitActor* const actor : core.GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
        if (looks.GetAtRest(*actor) == LIT_LIVING && !whole->StateContains(LIT_MODE_GHOSTED, actor))
            whole->AddToState(LIT_MODE_SHOWN, actor);
    // An object that the start names as ghosted stays ghosted, though it is living; other living
    // ones are now in the shown state, even if the start didn't name them.
    return whole;
}

/// The document keeps what is shown now. Hidden is only what is so in files.
void KeepVisibility(const CLitVornic& core) {
    const LitShownForLook& looks = core.GetViewManager()->m_shownForLook;
    // Collects the objects whose present mode differs from the one at rest. One that is shown now
    // but ghosted at rest is recorded as shown. One that is hidden now is recorded only if its
    // state at rest is LIT_INVISIBLE; otherwise it is left out and keeps what it had.
    const auto command = LitMake<CLitCmdChangeVisibility>(core.GetViewportManager());
    for (CLitActor* const actor : core.GetSceneManager()->GetActors(LitActorCategory::LIT_ALL))
        if (LitVisibility(actor->GetVisibilityMode()) != actor->GetVisibilityAtRest() &&
            (actor->GetVisibilityMode() != LIT_MODE_HIDDEN ||
             looks.GetAtRest(*actor) == LIT_INVISIBLE))
            command->SetActorVisibility(actor, actor->GetVisibilityMode());
    // Without a difference nothing is pushed, so the history gets no empty step.
    if (command->IsEmpty()) return;
    // Joins the command to the one pushed before it, so a caller must have pushed the step that
    // this one belongs to.
    command->SetChained(true);
    core.GetCommandManager()->PushCommand(command);
}

/// Objects and timeline as the animation begins, in one step.
void RestoreAnimation(const CLitVornic& core, const CLitView& start) {
    // The only one of the three commands that isn't chained: it opens the step to which visibility
    // and time are then joined. Pushing another command in between would tear them apart.
    const auto view = LitMake<CLitCmdChangeView>(core.GetCurrentViewport());
    view->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    view->SetView(AddLaterOnes(core, start));
    core.GetCommandManager()->PushCommand(view);
    // Comes after the view has been pushed, because it compares what the objects show at that
    // moment with what they have at rest.
    KeepVisibility(core);
    // No frame is set here, unlike in GoToTime: the command keeps the target it is made with.
    const auto time = LitMake<CLitCmdChangeTimePos>(core.GetKeyframer());
    time->SetChained(true);
    core.GetCommandManager()->PushCommand(time);
}

// Reads the grid's switch as a property of the ground object. A missing ground object, a missing
// property or one that isn't a bool all count as no grid. The scene must have an environment,
// which the caller in AddLookCommands tests first.
bool HasGroundGrid(const CLitSceneManager& scene) {
    // The number for the name is looked up once, at the first call, because this runs whenever the
    // state of the command is refreshed.
    static const std::int32_t s_id = CLitPropIDServer::Instance().GetID(u"Ground.Grid.Show");
    const auto* const ground =
        dynamic_cast<CLitModifiable*>(scene.GetEnvironment()->GetGroundObject());
    const LitRef<CLitProperty> value = ground ? ground->GetPropertyById(s_id) : nullptr;
    const auto* const shown = dynamic_cast<CLitProp<bool>*>(value.get());
    return shown && shown->GetValue();
}

/// Menus would take an ampersand of a name for the mark of a key.
QString AsCaption(QString name) {
    // "Nuts & bolts" becomes "Nuts && bolts", which a menu draws with one ampersand. An empty name
    // becomes a single blank, so that the caption is never empty.
    return name.isEmpty() ? QStringLiteral(" ") : name.replace(u'&', QStringLiteral("&&"));
}

/// Something is being done that becomes a step only when the button is let go.
bool IsDragging() { return QGuiApplication::mouseButtons() != Qt::NoButton; }

} // namespace

// Made anew at each call from the present viewport and document. Closures should call this each
// time instead of keeping the result, which would go on pointing to a document that has since been
// replaced.
CLitUICommands CLitOGLWnd::GetUICommands() const { return {m_viewport.get(), GetVornic()}; }

void CLitOGLWnd::AddPlain(int command, const Run& run) {
    // The pointer serves as the condition: null disables. It is asked for at each refresh, so
    // opening or closing a document needs no new registration.
    AddCommand(command, run, [this](CLitUICommand& state) { state.Enable(GetVornic()); });
}

void CLitOGLWnd::AddForSelection(int command, const Run& run) {
    AddCommand(command, run,
               [this](CLitUICommand& state) { state.Enable(GetUICommands().HasSelection()); });
}

// The closure isOn may use the document without a test, since it is called only when there is one.
// Both closures are copied into the command, so what they capture must outlive this call.
void CLitOGLWnd::AddRadio(int command, const Run& run, const std::function<bool()>& isOn) {
    AddCommand(command, run, [this, isOn](CLitUICommand& state) {
        state.Enable(GetVornic());
        state.SetCheck(GetVornic() && isOn());
    });
}

// File and tool commands aren't among these; they have functions of their own.
void CLitOGLWnd::AddViewCommands() {
    AddEditCommands();
    AddAnimationCommands();
    AddLookCommands();
    AddVisibilityCommands();
    AddNavigationCommands();
    AddCameraCommands();
    AddViewListCommands();
}

void CLitOGLWnd::AddEditCommands() {
    AddCommand(
        COMMAND_UNDO,
        [this] {
            const CLitKSelectionManager* const selections = m_viewport->GetSelectionManager();
            // With a button held, undo passes only if the selection manager is in the middle of an
            // interaction, which can be taken back as a whole. During another drag, such as a turn
            // of the camera, it does nothing.
            if (!IsDragging() || (selections && selections->IsInteracting()))
                GetUICommands().Undo();
        },
        [this](CLitUICommand& state) {
            if (!GetVornic()) return state.Enable(false);
            const CLitNavigator* const navigator = m_viewport->GetNavigator();
            const CLitQueryManager* const tools = GetVornic()->GetQueryManager();
            const CLitKSelectionManager* const selections = m_viewport->GetSelectionManager();
            // What has only begun is no step yet, but can be taken back.
            state.Enable(GetVornic()->GetCommandManager()->GetNewestStep() ||
                         (navigator && navigator->HasUnrecordedMove()) ||
                         (tools && tools->HasActiveQuery()) ||
                         (selections && selections->IsInteracting()));
        });
    AddCommand(
        COMMAND_REDO,
        [this] {
            if (!IsDragging()) GetUICommands().Redo();
        },
        [this](CLitUICommand& state) {
            if (!GetVornic()) return state.Enable(false);
            const CLitCommandManager& history = *GetVornic()->GetCommandManager();
            const auto& steps = history.GetHistory();
            // What a page has taken back by itself is the page's own affair.
            state.Enable(
                !std::all_of(steps.begin() + std::ptrdiff_t(history.GetDoneCount()), steps.end(),
                             [](const LitRef<CLitCommand>& step) { return step->IsAside(); }));
        });
    // `accepts` says whether an object will do; without it no selection is needed.
    using Accepts = bool (*)(const CLitKAssyGroup& object);
    // Registers an edit that goes to the viewport's selection manager; the bool that it returns is
    // dropped. The closures are stored beyond this function, so they take edit and accepts by
    // value.
    const auto addEdit = [this](int command,
                                const std::function<bool(CLitKSelectionManager&)>& edit,
                                Accepts accepts) {
        AddCommand(
            command, [this, edit] { edit(*m_viewport->GetSelectionManager()); },
            [this, accepts](CLitUICommand& state) {
                const CLitKSelectionManager* const selections = m_viewport->GetSelectionManager();
                // Without accepts the manager alone decides, which is how paste is enabled with
                // nothing selected.
                if (!selections || !accepts) return state.Enable(selections);
                const auto& objects =
                    GetVornic()->GetSelectionManager()->GetSelection()->GetObjects();
                // One suitable object in the selection is enough; the others needn't qualify.
                // Nothing is offered during an interaction, when the selection may still be
                // changing under the hand.
                state.Enable(!selections->IsInteracting() &&
                             std::ranges::any_of(objects, [accepts](const auto& object) {
                                 const auto* const group =
                                     dynamic_cast<CLitKAssyGroup*>(object.get());
                                 return group && accepts(*group);
                             }));
            });
    };
    // Both conditions are needed: the object itself must be of a kind for copying, and its class
    // must be one that can be pasted again.
    const Accepts canBePasted = [](const CLitKAssyGroup& object) {
        return object.IsCopyPasteKind() && IsPasteableClass(object.GetClassName());
    };
    addEdit(COMMAND_COPY, &CLitKSelectionManager::Copy, canBePasted);
    const auto cut = [](CLitKSelectionManager& selections) {
        // Builds the platform's own key press for cutting, so that isKeyWanted can be asked about
        // it although the command may have come from a menu.
        const QKeyCombination keys = QKeySequence(QKeySequence::Cut)[0];
        const QKeyEvent key(QEvent::KeyPress, keys.key(), keys.keyboardModifiers());
        // From a tree, which shows hidden objects, too.
        return platform::isKeyWanted(key) ? selections.CutWithHidden() : selections.Cut();
    };
    addEdit(COMMAND_CUT, cut, canBePasted);
    addEdit(COMMAND_PASTE, &CLitKSelectionManager::Paste, nullptr);
    // Properties can be taken from any group, so the test accepts each one; objects of other types
    // are still ruled out by the cast in addEdit.
    addEdit(COMMAND_COPY_USER_PROPERTIES, &CLitKSelectionManager::CopyProperties,
            [](const CLitKAssyGroup&) { return true; });

    // For switches of the selection. The manager is handed to each run closure, but the two
    // filters ignore it and go through CLitUICommands; their marks are still read from the
    // manager.
    const auto addSelecting =
        [this](int command, const std::function<void(CLitKSelectionManager&)>& run,
               const std::function<bool(const CLitKSelectionManager&)>& isOn) {
            AddCommand(
                command, [this, run] { run(*m_viewport->GetSelectionManager()); },
                [this, isOn](CLitUICommand& state) {
                    const CLitKSelectionManager* const selections =
                        m_viewport->GetSelectionManager();
                    state.Enable(selections);
                    state.SetCheck(selections && isOn(*selections));
                });
        };
    addSelecting(
        COMMAND_ASSEMBLY_SELECTION_MODE,
        [](CLitKSelectionManager& selections) {
            selections.SetSelectionMode(!selections.GetAssemblyMode(), true);
        },
        &CLitKSelectionManager::GetAssemblyMode);
    addSelecting(
        COMMAND_SELECT_GEOMETRY,
        [this](CLitKSelectionManager&) { GetUICommands().ToggleGeometryFilter(); },
        &CLitKSelectionManager::IsGeometryFilterOn);
    addSelecting(
        COMMAND_SELECT_COLLABORATION,
        [this](CLitKSelectionManager&) { GetUICommands().ToggleCollaborationFilter(); },
        &CLitKSelectionManager::IsCollaborationFilterOn);
    // Free dragging has two halves, the drag mode of the viewport's selection manager and the
    // kinematic manager of the document. Only both together count as on; if just one is set, the
    // command switches both on.
    const auto isDraggingFreely = [this] {
        const CLitKSelectionManager* const selections = m_viewport->GetSelectionManager();
        return selections && selections->GetDragMode() == LitDragMode::LIT_FREE &&
               GetVornic()->GetKinematicManager()->IsFreeDragging();
    };
    AddCommand(
        COMMAND_KINEMATIC_FREE_DRAGGING,
        [this, isDraggingFreely] {
            // Must be worked out before the drag mode is set, because isDraggingFreely reads that
            // mode and would give another answer afterwards.
            const bool on = !isDraggingFreely();
            m_viewport->GetSelectionManager()->SetDragMode(on ? LitDragMode::LIT_FREE
                                                              : LitDragMode::LIT_NORMAL);
            if (on)
                GetVornic()->GetKinematicManager()->StartFreeDragging();
            else
                GetVornic()->GetKinematicManager()->StopFreeDragging();
        },
        [this, isDraggingFreely](CLitUICommand& state) {
            const CLitKSelectionManager* const selections = m_viewport->GetSelectionManager();
            // The single ampersand binds tighter than the double ones, so the last term tests one
            // bit of the frame's rights. A window without a frame has no rights to ask for and
            // leaves the command disabled.
            state.Enable(selections && !selections->IsSelectionLocked() && GetFrame() &&
                         GetFrame()->GetRights() & LIT_RIGHT_SIMULATION);
            state.SetCheck(isDraggingFreely());
        });
}

void CLitOGLWnd::AddAnimationCommands() {
    // Shared by the commands of the timeline: they need a keyframer, a frame and an animation
    // longer than 0. An empty isOn means that the command has no mark; a given one is called only
    // when there is something to play.
    const auto addPlayback = [this](int command, const Run& run,
                                    const std::function<bool(const CLitKKeyframer&)>& isOn) {
        AddCommand(command, run, [this, isOn](CLitUICommand& state) {
            const CLitKKeyframer* const keyframer =
                GetVornic() ? GetVornic()->GetKeyframer() : nullptr;
            const bool moves = keyframer && GetFrame() && GetFrame()->GetAnimationLength() > 0;
            state.Enable(moves);
            if (isOn) state.SetCheck(moves && isOn(*keyframer));
        });
    };
    // Captures by reference only because it is called within this function. The closures that it
    // hands on are stored and therefore capture by value.
    const auto addPlay = [&](int command, bool reverse) {
        addPlayback(
            command,
            [this, reverse] {
                // Set before playing starts, as the keyframer is only asked whether it runs, not
                // in which direction. While it runs backwards, reverse has the mark and play has
                // none; once it stops, neither has.
                m_bReverse = reverse;
                Play(*GetVornic(), reverse);
            },
            [this, reverse](const CLitKKeyframer& keyframer) {
                return keyframer.IsRunning() && m_bReverse == reverse;
            });
    };
    addPlay(COMMAND_PLAY, false);
    addPlay(COMMAND_PLAY_REVERSE, true);
    addPlayback(COMMAND_STOP,
                [this] {
                    CLitKKeyframer& keyframer = *GetVornic()->GetKeyframer();
                    // Rewinding is for a running animation only. The stop frame and the armed
                    // start are cleared in any case, so the command also ends a pause, whose mark
                    // depends on the stop frame.
                    if (keyframer.IsRunning()) keyframer.StopAndRewind();
                    keyframer.ClearStopFrame();
                    keyframer.DisarmAutoPlay();
                },
                {});
    addPlayback(
        COMMAND_PAUSE,
        [this] {
            // Unlike Play this never starts anything: pressing it again on a halted animation
            // leaves it halted. It also disarms a pending automatic start.
            GetVornic()->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
            CLitKKeyframer& keyframer = *GetVornic()->GetKeyframer();
            if (keyframer.IsRunning()) keyframer.Stop(true);
            keyframer.DisarmAutoPlay();
        },
        [](const CLitKKeyframer& keyframer) { return keyframer.HasStopFrame(); });
    const auto addTime = [&](int command, bool end) {
        addPlayback(command,
                    [this, end] {
                        // The last key time is read when the command runs, so keys added after
                        // registration count.
                        GoToTime(*GetVornic(),
                                 end ? GetVornic()->GetKeyframer()->GetLastKeyTime() : 0);
                    },
                    {});
    };
    addTime(COMMAND_REWIND, false);
    addTime(COMMAND_FORWARD, true);
    // Looping is a static setting of the keyframer class, so it isn't tied to one document, and
    // neither closure needs the keyframer at hand.
    addPlayback(
        COMMAND_LOOP_PLAY_MODE, [] { CLitKeyframer::SetLooping(!CLitKeyframer::IsLooping()); },
        [](const CLitKKeyframer&) { return CLitKeyframer::IsLooping(); });
    // The two marker commands differ only in the member function that picks the target, so that is
    // passed as a pointer and called on a new command before it is pushed.
    const auto addMarker = [this](int command, void (CLitCmdChangeTimePos::*set)()) {
        AddCommand(
            command,
            [this, set] {
                const auto step = LitMake<CLitCmdChangeTimePos>(GetVornic()->GetKeyframer());
                (step.get()->*set)();
                step->Push();
            },
            [this](CLitUICommand& state) {
                // Needs at least two markers: with none or one the command stays disabled. Outside
                // animation mode it is disabled, too.
                state.Enable(GetVornic() && GetVornic()->IsAnimationMode() &&
                             GetVornic()->GetKeyframer()->GetMarkers().size() > 1);
            });
    };
    addMarker(COMMAND_PREVIOUS_MARKER, &CLitCmdChangeTimePos::SetToPreviousMarker);
    addMarker(COMMAND_NEXT_MARKER, &CLitCmdChangeTimePos::SetToNextMarker);

    // Finds the first built-in view in the document's list, or null. It is searched for anew both
    // for the state and for the run, as the list can change in between.
    const auto findAnimationView = [this]() -> CLitView* {
        if (!GetVornic()) return nullptr;
        for (const LitRef<CLitView>& own : GetVornic()->GetViewportManager()->GetViews())
            if (own->m_bBuiltIn) return own.get();
        return nullptr;
    };
    AddCommand(
        COMMAND_RESTORE_ANIMATION_PROPERTIES,
        [this, findAnimationView] {
            if (CLitView* const start = findAnimationView()) RestoreAnimation(*GetVornic(), *start);
        },
        [findAnimationView](CLitUICommand& state) { state.Enable(findAnimationView()); });
}

void CLitOGLWnd::AddLookCommands() {
    const std::pair<int, LitRenderMode> modes[] = {
        {COMMAND_RENDER_CUSTOM, LIT_RENDER_CUSTOM},
        {COMMAND_RENDER_SMOOTH, LIT_RENDER_SMOOTH},
        {COMMAND_RENDER_SMOOTH_WITH_OUTLINE, LIT_RENDER_SMOOTH_OUTLINE},
        {COMMAND_RENDER_TECHNICAL, LIT_RENDER_TECHNICAL},
        {COMMAND_RENDER_FLAT_TECHNICAL, LIT_RENDER_FLAT_TECHNICAL},
        {COMMAND_RENDER_SILHOUETTE, LIT_RENDER_SILHOUETTE},
        {COMMAND_RENDER_FLAT, LIT_RENDER_FLAT},
        {COMMAND_RENDER_WIREFRAME, LIT_RENDER_WIREFRAME},
        {COMMAND_RENDER_POINTS, LIT_RENDER_POINTS},
        {COMMAND_RENDER_ILLUSTRATION, LIT_RENDER_ILLUSTRATION},
        {COMMAND_RENDER_COLOR_ILLUSTRATION, LIT_RENDER_COLOR_ILLUSTRATION},
        {COMMAND_RENDER_PLAIN_ILLUSTRATION, LIT_RENDER_PLAIN_ILLUSTRATION}};
    // Each mode is copied into its closures, because the table is gone when this function returns.
    for (const auto& [command, mode] : modes)
        AddRadio(
            command,
            [this, mode = mode] {
                // Lives until the end of the closure and so covers the change of mode; see
                // LookChange. The ground commands below do the same.
                const LookChange change(GetVornic());
                GetUICommands().SetRenderMode(mode);
            },
            [this, mode = mode] {
                return GetVornic()->GetViewportManager()->GetRenderMode() == mode;
            });
    // With a key the command sets that option to the opposite of its present state; with null it
    // toggles the ground as a whole. The key is stored as a bare pointer in the closures, so it
    // must be a string literal.
    const auto addGround = [this](int command, const char* key,
                                  const std::function<bool(const CLitSceneManager&)>& isOn) {
        // Tests document, scene and environment before it calls isOn, which may therefore rely on
        // all three. It gives both the mark and the value to be inverted: shadows that are on
        // yield true, so the run sets false.
        const auto state = [this, isOn] {
            const CLitSceneManager* const scene =
                GetVornic() ? GetVornic()->GetSceneManager() : nullptr;
            return scene && scene->GetEnvironment() && isOn(*scene);
        };
        AddCommand(
            command,
            [this, key, state] {
                const LookChange change(GetVornic());
                if (key)
                    GetUICommands().SetGroundOption(QLatin1String(key), !state());
                else
                    GetUICommands().ToggleGround();
            },
            [this, state](CLitUICommand& look) {
                const CLitSceneManager* const scene =
                    GetVornic() ? GetVornic()->GetSceneManager() : nullptr;
                look.Enable(scene && scene->GetEnvironment());
                look.SetCheck(state());
            });
    };
    const auto isGroundVisible = [this] { return m_viewport->GetRenderer().IsGroundVisible(); };
    addGround(COMMAND_GROUND, nullptr,
              [isGroundVisible](const CLitSceneManager&) { return isGroundVisible(); });
    addGround(COMMAND_SHADOW, "Viewport.Render.GroundShadows",
              &CLitSceneManager::AreGroundShadowsOn);
    addGround(COMMAND_MIRROR, "Viewport.Render.GroundReflect",
              &CLitSceneManager::IsGroundReflectOn);
    // The grid counts as on only if the ground is visible as well. With the ground hidden and the
    // property true, the state is false, so the command sets the property to true rather than to
    // false.
    addGround(COMMAND_TOGGLE_GROUND_GRID, "Ground.Grid.Show",
              [isGroundVisible](const CLitSceneManager& scene) {
                  return isGroundVisible() && HasGroundGrid(scene);
              });
    AddCommand(
        COMMAND_SHOW_CONSTRUCTION_EDGES, [] {},
        [this](CLitUICommand& state) {
            state.Enable(false);
            state.SetCheck(m_viewport->GetRenderer().GetSharedEdgesLevel() == 1);
        });
    AddCommand(
        COMMAND_DIGGER, [this] { GetUICommands().ToggleDigger(); },
        [this](CLitUICommand& state) {
            // Not every program has a lens.
            state.Enable(CLitViewport::s_pMakeDigger);
            state.SetCheck(m_viewport->IsInspectorActive());
        });
    AddPlain(COMMAND_HIGH_QUALITY_RENDERING, [this] {
        CLitPreferences& preferences = CLitPreferences::GetInstance();
        // The preference is changed for this one redraw and then put back, so the user's own
        // choice survives. The order matters: Redraw has to come between the two calls.
        const auto type = preferences.GetAntiAliasingType();
        preferences.SetAntiAliasingType(1);
        m_viewport->Redraw(LIT_REDRAW_HIGH_QUALITY);
        preferences.SetAntiAliasingType(type);
    });
}

void CLitOGLWnd::AddVisibilityCommands() {
    // The commands up to the collaboration toggle concern the document as a whole and need no
    // selection; the ones after it are registered with AddForSelection.
    AddPlain(COMMAND_SHOW_ALL, [this] { GetUICommands().ShowAll(); });
    AddPlain(COMMAND_SHOW_ALL_GEOMETRY, [this] { GetUICommands().ShowAllGeometry(); });
    AddPlain(COMMAND_INVERT_VISIBILITY, [this] { GetUICommands().InvertVisibility(false); });
    AddPlain(COMMAND_INVERT_VISIBILITY_WITH_GHOST,
             [this] { GetUICommands().InvertVisibility(true); });
    AddPlain(COMMAND_UNGHOST, [this] { GetUICommands().Unghost(); });
    AddPlain(COMMAND_TOGGLE_COLLABORATION, [this] { GetUICommands().ToggleCollaboration(); });
    AddForSelection(COMMAND_ISOLATE_SELECTION, [this] { GetUICommands().IsolateSelection(false); });
    AddForSelection(COMMAND_ISOLATE_SELECTION_WITH_GHOSTS,
                    [this] { GetUICommands().IsolateSelection(true); });
    AddForSelection(COMMAND_HIDE_SELECTION,
                    [this] { GetUICommands().SetSelectionVisibility(LIT_MODE_HIDDEN); });
    AddForSelection(COMMAND_SHOW_SELECTION,
                    [this] { GetUICommands().SetSelectionVisibility(LIT_MODE_SHOWN); });
    AddForSelection(COMMAND_GHOST_SELECTION,
                    [this] { GetUICommands().SetSelectionVisibility(LIT_MODE_GHOSTED); });
    AddRadio(
        COMMAND_LOAD_ON_VISIBILITY,
        [this] {
            CLitProjectPropSet& options = GetVornic()->GetProjectOptions();
            // Set directly in the options and not by a command, so it adds no step to the history.
            // That is why the document has to be marked as modified by hand.
            options.SetLoadOnVisibility(!options.GetLoadOnVisibility());
            // Other documents don't keep it.
            if (GetVornic()->GetProjectSet()) GetVornic()->GetCommandManager()->SetModified();
        },
        [this] { return GetVornic()->GetProjectOptions().GetLoadOnVisibility(); });
}

void CLitOGLWnd::AddNavigationCommands() {
    AddRadio(
        COMMAND_SELECT, [this] { GetUICommands().SelectMode(); },
        [this] { return GetUICommands().IsSelectMode(); });
    // The lock that disables a mode is passed as a member function, since several modes share one:
    // the zoom window obeys the zoom lock, and flying obeys the rotation lock.
    const auto addNavigation = [this](int command, std::int32_t mode,
                                      bool (CLitNavigator::*isLocked)() const) {
        AddCommand(
            command,
            [this, mode] {
                if (mode == LIT_NAVIGATION_FLY)
                    GetUICommands().FlyThrough();
                else
                    GetUICommands().SetNavigationMode(mode);
            },
            [this, mode, isLocked](CLitUICommand& state) {
                const CLitNavigator* const navigator = m_viewport->GetNavigator();
                // The navigator is tested first, as the member pointer can't be called on null. A
                // locked mode is disabled but may still carry its mark.
                state.Enable(navigator && !(navigator->*isLocked)());
                // Keys make other rotations of the one.
                bool isOn = GetUICommands().IsNavigationMode(mode);
                // The first half of the condition stands in the loop only to skip it for other
                // modes. For rotation it goes through each mode from ROLL to ROTATE_FREE, and one
                // that is active gives the rotate command its mark.
                for (std::int32_t other = LIT_NAVIGATION_ROLL;
                     mode == LIT_NAVIGATION_ROTATE && other <= LIT_NAVIGATION_ROTATE_FREE; ++other)
                    isOn = isOn || GetUICommands().IsNavigationMode(other);
                state.SetCheck(isOn);
            });
    };
    addNavigation(COMMAND_ROTATE, LIT_NAVIGATION_ROTATE, &CLitNavigator::IsRotationLocked);
    addNavigation(COMMAND_PAN, LIT_NAVIGATION_PAN, &CLitNavigator::IsPanLocked);
    addNavigation(COMMAND_ZOOM, LIT_NAVIGATION_ZOOM, &CLitNavigator::IsZoomLocked);
    addNavigation(COMMAND_ZOOM_WINDOW, LIT_NAVIGATION_AREA, &CLitNavigator::IsZoomLocked);
    addNavigation(COMMAND_FLY_THROUGH, LIT_NAVIGATION_FLY, &CLitNavigator::IsRotationLocked);
}

void CLitOGLWnd::AddCameraCommands() {
    AddPlain(COMMAND_ZOOM_FIT_ALL, [this] { GetUICommands().ZoomFitAll(); });
    AddForSelection(COMMAND_ZOOM_SELECTION, [this] { GetUICommands().ZoomSelection(); });
    AddCommand(
        COMMAND_PERSPECTIVE_MODE, [this] { GetUICommands().TogglePerspective(); },
        [this](CLitUICommand& state) {
            // A camera is asked for instead of a document, because the projection that is toggled
            // and marked is the camera's.
            state.Enable(m_viewport->GetCamera());
            state.SetCheck(GetUICommands().IsPerspective());
        });
    const std::pair<int, CLitUICommands::StandardViewCode> directions[] = {
        {COMMAND_FRONT_BACK, CLitUICommands::LIT_FRONT_BACK},
        {COMMAND_RIGHT_LEFT, CLitUICommands::LIT_RIGHT_LEFT},
        {COMMAND_TOP_BOTTOM, CLitUICommands::LIT_TOP_BOTTOM},
        {COMMAND_CORNER_X_Y_Z, CLitUICommands::LIT_CORNER_X_Y_Z},
        {COMMAND_CORNER_X_NOT_Y_Z, CLitUICommands::LIT_CORNER_X_NOT_Y_Z},
        {COMMAND_CORNER_NOT_X_NOT_Y_Z, CLitUICommands::LIT_CORNER_NOT_X_NOT_Y_Z},
        {COMMAND_CORNER_NOT_X_Y_Z, CLitUICommands::LIT_CORNER_NOT_X_Y_Z}};
    for (const auto& [command, direction] : directions)
        AddPlain(command,
                 [this, direction = direction] { GetUICommands().StandardView(direction); });
    int number = 0;
    for (const int command : {COMMAND_CUSTOM_VIEW_1, COMMAND_CUSTOM_VIEW_2, COMMAND_CUSTOM_VIEW_3,
                              COMMAND_CUSTOM_VIEW_4}) {
        // Raised before it is captured, so the presets are numbered from 1: the first command gets
        // 1, the fourth gets 4. Each closure keeps its own copy.
        ++number;
        const auto getPreset = [this, number] {
            return GetVornic() ? GetVornic()->GetViewportSettings()->GetViewUser(number)
                               : QString();
        };
        AddCommand(
            command, [this, getPreset] { GetUICommands().UserView(getPreset()); },
            [this, getPreset](CLitUICommand& state) {
                state.Enable(GetVornic());
                // The preset is read at each refresh, so a renamed view shows up in the caption.
                // Without a document the text is left as it was.
                if (GetVornic())
                    state.SetText(AsCaption(CLitUICommands::GetUserViewName(getPreset())));
            });
    }
}

void CLitOGLWnd::AddViewListCommands() {
    AddCommand(
        COMMAND_CHOOSE_VIEW,
        [this] {
            // The menu takes its commands from the frame, so a window that stands alone can't show
            // one. An empty menu isn't opened either.
            if (!GetFrame()) return;
            CLitMenu menu(GetFrame()->GetCommands(), this);
            if (FillViewsMenu(menu)) menu.ShowAt(QCursor::pos());
        },
        [this](CLitUICommand& state) {
            const CLitViewportManager* const viewports =
                GetVornic() ? GetVornic()->GetViewportManager() : nullptr;
            state.Enable(viewports &&
                         std::ranges::any_of(viewports->GetViews(), [viewports](const auto& view) {
                             return view->IsListed() && !viewports->IsFilteredOut(*view);
                         }));
        });
    // Registers the whole range of numbers, both ends included, however many views there are. The
    // index is the position in the full list, so the number FIRST_VIEW plus 2 goes to the third
    // view, even if a view before it isn't listed.
    for (int index = 0; index <= COMMAND_LAST_VIEW - COMMAND_FIRST_VIEW; ++index)
        AddCommand(
            COMMAND_FIRST_VIEW + index, [this, index] { GetUICommands().GoToView(index); },
            [this, index](CLitUICommand& state) {
                const CLitViewportManager* const viewports =
                    GetVornic() ? GetVornic()->GetViewportManager() : nullptr;
                // A number without a view is disabled, and the return keeps the lines below from
                // reading past the end of the list.
                const bool exists =
                    viewports && std::size_t(index) < viewports->GetViews().GetCount();
                state.Enable(exists);
                if (!exists) return;
                const CLitView* const own = viewports->GetViews()[std::size_t(index)];
                state.SetText(AsCaption(own->GetDisplayName()));
                state.SetCheck(GetVornic()->GetCurrentView() == own);
            });
    AddPlain(COMMAND_REDRAW_THUMBNAILS, [this] {
        GetVornic()->GetKeyframer()->MakeMarkerThumbnails();
        GetVornic()->GetViewportManager()->MakeViewThumbnails(false, false);
        // The one that has ended it does nothing else.
        platform::dropEscape();
    });
    AddCommand(
        COMMAND_UPDATE_PICTURES, [this] { GetUICommands().RefreshCaptures(); },
        [this](CLitUICommand& state) { state.Enable(GetUICommands().HasCaptures()); });
}

// Adds an entry for each view that is listed and not filtered out. The entries carry no text; the
// state closures in AddViewListCommands supply name and mark. Without a document the menu stays
// untouched.
bool CLitOGLWnd::FillViewsMenu(CLitMenu& menu) const {
    const CLitViewportManager* const viewports =
        GetVornic() ? GetVornic()->GetViewportManager() : nullptr;
    if (!viewports) return false;
    LitMenuItems items;
    int command = COMMAND_FIRST_VIEW;
    for (const LitRef<CLitView>& view : viewports->GetViews()) {
        // The numbers behind these belong to other commands.
        if (command > COMMAND_LAST_VIEW) break;
        if (view->IsListed() && !viewports->IsFilteredOut(*view)) items.push_back({command, {}});
        // Counts the views that are left out, too, since the number stands for the position. Of
        // three views with the second unlisted, the entries get FIRST_VIEW and FIRST_VIEW plus 2.
        // Counting only the entries would make the last one open the wrong view.
        ++command;
    }
    menu.AddItems(items);
    return !items.empty();
}
