#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/edit/LitCmdLoadOnDemand.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/keys/LitCmdChangeTimePos.h"
#include "engine/commands/views/LitCmdChangeView.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/document/scenemanager/LitIEnvironment.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitDocumentRecord.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitISelecting.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitProp.h"
#include "Fennix/property/LitPropIDServer.h"
#include "gui/controls/frame/LitMenu.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWFrameWnd.h"

#include <QApplication>
#include <QCursor>
#include <QLineEdit>

// Commands of the view.

namespace {

constexpr int FIRST_VIEW = 53033;
constexpr int LAST_VIEW = 53232;

/// The user's changes of how things look aren't keys of the animation, and stay when it goes on.
class LookChange {
public:
    explicit LookChange(const CLitVornic* core)
        : m_keyframer(core ? core->GetKeyframer() : nullptr) {
        if (!m_keyframer) return;
        m_bAutoKey = m_keyframer->IsAutoKey();
        m_keyframer->SetAutoKey(true);
    }
    LookChange(const LookChange&) = delete;
    LookChange& operator=(const LookChange&) = delete;
    ~LookChange() {
        if (m_keyframer) m_keyframer->SetAutoKey(m_bAutoKey);
    }

private:
    const LitRef<CLitKKeyframer> m_keyframer;
    bool m_bAutoKey = false;
};

/// After an undo the animation has the last word again, but for what isn't where it has put it: a
/// view, or the user, has moved that since.
void ReapplyTime(const CLitVornic& core) {
    CLitViewportManager* const viewports = core.GetViewportManager();
    CLitKKeyframer* const keyframer = core.GetKeyframer();
    if (!viewports) return;
    if (keyframer && core.IsAnimationMode()) {
        CLitModifiableSet objects;
        std::ranges::set_difference(keyframer->GetAnimatedObjects(), keyframer->GetTouchedObjects(),
                                    std::inserter(objects, objects.end()));
        viewports->BlockNavigatorModifiers();
        keyframer->ApplyTimeChangeToSet(objects, -1, keyframer->GetTime());
        viewports->UnblockNavigatorModifiers();
    }
    viewports->RedrawAll(LIT_REDRAW_FULL);
}

void PushTime(const CLitVornic& core, const LitRef<CLitCmdChangeTimePos>& command) {
    if (command->ChangesAnything())
        core.GetCommandManager()->PushCommand(command);
    else
        command->Apply(); // it still ends a pause
}

void GoToTime(const CLitVornic& core, std::int32_t frame) {
    const auto command = LitMake<CLitCmdChangeTimePos>(core.GetKeyframer());
    command->SetFrame(frame);
    PushTime(core, command);
}

void Play(CLitVornic& core, bool reverse) {
    // Another document may be opened meanwhile.
    const LitRef<CLitVornic> held(&core);
    core.SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    const LitRef<CLitKKeyframer> keyframer(core.GetKeyframer());
    if (keyframer->IsRunning()) return keyframer->Stop(true);
    if (!reverse && keyframer->GetTime() >= float(keyframer->GetLastKeyTime()))
        keyframer->GoToStart();
    else if (reverse && keyframer->GetTime() <= float(keyframer->GetFirstKeyTime()))
        keyframer->GoToEnd();
    keyframer->Play(false, reverse);
    core.RedrawAll();
}

/// Objects and timeline as the animation begins, in one step.
void RestoreAnimation(CLitVornic& core, const LitRef<CLitView>& start) {
    core.SetMode(LitVornicMode::LIT_ANIMATION_MODE);
    const auto view = LitMake<CLitCmdChangeView>(core.GetCurrentViewport());
    view->SetView(start);
    core.GetCommandManager()->PushCommand(view);
    const auto time = LitMake<CLitCmdChangeTimePos>(core.GetKeyframer());
    time->SetChained(true);
    core.GetCommandManager()->PushCommand(time);
}

bool IsGroundGridShown(const CLitSceneManager& scene) {
    static const std::int32_t s_id = CLitPropIDServer::Instance().GetID(u"Ground.Grid.Show");
    const auto* const ground =
        dynamic_cast<CLitModifiable*>(scene.GetEnvironment()->GetGroundObject());
    const LitRef<CLitProperty> value = ground ? ground->GetPropertyById(s_id) : nullptr;
    const auto* const shown = dynamic_cast<CLitProp<bool>*>(value.get());
    return scene.IsGroundGridOn() && shown && shown->GetValue();
}

/// Menus would take an ampersand of a name for the mark of a key.
QString AsCaption(QString name) {
    return name.isEmpty() ? QStringLiteral(" ") : name.replace(u'&', QStringLiteral("&&"));
}

/// What the selected groups refer to; `headOnly` leaves out what that refers to in turn.
void LoadSelection(const CLitVornic& core, bool headOnly) {
    CLitLoadOnDemandManager* const loader = core.GetLoadOnDemandManager();
    if (!loader) return;
    const auto command = LitMake<CLitCmdLoadOnDemand>(loader);
    command->AddGroupsToLoad(core.GetSelectionManager()->GetSelection()->GetObjects());
    const bool former = std::exchange(loader->m_bHeadOnly, headOnly);
    command->Apply();
    loader->m_bHeadOnly = former;
}

} // namespace

void CLitOGLWnd::AddViewCommands() {
    const auto view = [this] { return CLitUICommands(m_viewport.get(), GetVornic()); };
    const auto addRadio = [this](int command, const Run& run, const std::function<bool()>& isOn) {
        AddCommand(command, run, [this, isOn](CLitUICommand& state) {
            state.Enable(GetVornic());
            state.SetCheck(GetVornic() && isOn());
        });
    };

    // Document
    AddCommand(
        57643,
        [this] {
            GetVornic()->GetCommandManager()->Undo();
            ReapplyTime(*GetVornic());
        },
        [this](CLitUICommand& state) {
            const CLitNavigator* const navigator = m_viewport->GetNavigator();
            state.Enable(GetVornic() && (GetVornic()->GetCommandManager()->CanUndo() ||
                                         (navigator && navigator->HasUnrecordedMove())));
        });
    AddCommand(
        57644,
        [this] {
            GetVornic()->GetCommandManager()->Redo();
            ReapplyTime(*GetVornic());
        },
        [this](CLitUICommand& state) {
            state.Enable(GetVornic() && GetVornic()->GetCommandManager()->CanRedo());
        });
    // `accepts` says whether one object alone will do; without it no selection is needed.
    using Accepts = bool (*)(const CLitKAssyGroup& object);
    const auto addEdit = [this](int command, bool (CLitISelecting::*edit)(),
                                const std::function<void(QLineEdit&)>& editText, Accepts accepts) {
        AddCommand(
            command,
            [this, edit, editText] {
                auto* const line = qobject_cast<QLineEdit*>(QApplication::focusWidget());
                if (line && editText)
                    editText(*line);
                else if (CLitISelecting* const selecting = m_viewport->GetSelecting())
                    (selecting->*edit)();
            },
            [this, accepts](CLitUICommand& state) {
                const CLitISelecting* const selecting = m_viewport->GetSelecting();
                if (!selecting || !accepts) return state.Enable(selecting);
                const auto& objects =
                    GetVornic()->GetSelectionManager()->GetSelection()->GetObjects();
                const auto* const only = objects.size() == 1
                                             ? dynamic_cast<CLitKAssyGroup*>(objects.begin()->get())
                                             : nullptr;
                state.Enable(!selecting->IsInteracting() &&
                             (objects.size() > 1 || (only && accepts(*only))));
            });
    };
    const Accepts isAnnotation = [](const CLitKAssyGroup& object) {
        return object.IsAnnotationKind();
    };
    addEdit(57634, &CLitISelecting::Copy, &QLineEdit::copy, isAnnotation);
    addEdit(57635, &CLitISelecting::Cut, &QLineEdit::cut, isAnnotation);
    addEdit(57637, &CLitISelecting::Paste, &QLineEdit::paste, nullptr);
    addEdit(54077, &CLitISelecting::CopyProperties, nullptr,
            [](const CLitKAssyGroup&) { return true; });

    const auto addSelecting = [this](int command, const std::function<void(CLitISelecting&)>& run,
                                     const std::function<bool(const CLitISelecting&)>& isOn) {
        AddCommand(
            command, [this, run] { run(*m_viewport->GetSelecting()); },
            [this, isOn](CLitUICommand& state) {
                const CLitISelecting* const selecting = m_viewport->GetSelecting();
                state.Enable(selecting);
                state.SetCheck(selecting && isOn(*selecting));
            });
    };
    addSelecting(
        53289,
        [this](CLitISelecting& selecting) {
            selecting.SetSelectionMode(!selecting.IsAssemblyMode(), true);
            GetVornic()->GetViewportManager()->RedrawAll(LIT_REDRAW_OVERLAY);
        },
        &CLitISelecting::IsAssemblyMode);
    addSelecting(
        53823, [view](CLitISelecting&) { view().ToggleGeometryFilter(); },
        &CLitISelecting::IsGeometryFilterOn);
    addSelecting(
        53824, [view](CLitISelecting&) { view().ToggleCollaborationFilter(); },
        &CLitISelecting::IsCollaborationFilterOn);
    addSelecting(
        53502, [view](CLitISelecting&) { view().ToggleRedlining(); },
        [view](const CLitISelecting&) { return view().IsRedlining(); });
    const auto isDraggingFreely = [this] {
        const CLitISelecting* const selecting = m_viewport->GetSelecting();
        return selecting && selecting->GetDragMode() == 1 &&
               GetVornic()->GetKinematicManager()->IsFreeDragging();
    };
    AddCommand(
        53295,
        [this, isDraggingFreely] {
            const bool on = !isDraggingFreely();
            m_viewport->GetSelecting()->SetDragMode(on ? 1 : 0);
            if (on)
                GetVornic()->GetKinematicManager()->StartFreeDragging();
            else
                GetVornic()->GetKinematicManager()->StopFreeDragging();
        },
        [this, isDraggingFreely](CLitUICommand& state) {
            const CLitISelecting* const selecting = m_viewport->GetSelecting();
            state.Enable(selecting && !selecting->IsSelectionLocked() && GetFrame() &&
                         GetFrame()->GetRights() & LIT_RIGHT_SIMULATION);
            state.SetCheck(isDraggingFreely());
        });

    // Animation
    const auto addPlayback = [this](int command, const Run& run,
                                    const std::function<bool(const CLitKKeyframer&)>& isOn) {
        AddCommand(command, run, [this, isOn](CLitUICommand& state) {
            const CLitKKeyframer* const keyframer =
                GetVornic() ? GetVornic()->GetKeyframer() : nullptr;
            const bool moves =
                keyframer && keyframer->GetLastKeyTime() > keyframer->GetFirstKeyTime();
            state.Enable(moves);
            if (isOn) state.SetCheck(moves && isOn(*keyframer));
        });
    };
    const auto addPlay = [&](int command, bool reverse) {
        addPlayback(
            command,
            [this, reverse] {
                m_bReverse = reverse;
                Play(*GetVornic(), reverse);
            },
            [this, reverse](const CLitKKeyframer& keyframer) {
                return keyframer.IsRunning() && m_bReverse == reverse;
            });
    };
    addPlay(53002, false);
    addPlay(53006, true);
    addPlayback(53003,
                [this] {
                    CLitKKeyframer& keyframer = *GetVornic()->GetKeyframer();
                    if (keyframer.IsRunning()) keyframer.StopAndRewind();
                    keyframer.ClearStopFrame();
                    keyframer.DisarmAutoPlay();
                },
                {});
    addPlayback(
        53235,
        [this] {
            GetVornic()->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
            CLitKKeyframer& keyframer = *GetVornic()->GetKeyframer();
            if (keyframer.IsRunning()) keyframer.Stop(true);
            keyframer.DisarmAutoPlay();
        },
        [](const CLitKKeyframer& keyframer) { return keyframer.HasStopFrame(); });
    const auto addTime = [&](int command, bool end) {
        addPlayback(command,
                    [this, end] {
                        GetVornic()->SetMode(LitVornicMode::LIT_ANIMATION_MODE);
                        GoToTime(*GetVornic(),
                                 end ? GetVornic()->GetKeyframer()->GetLastKeyTime() : 0);
                    },
                    {});
    };
    addTime(53004, false);
    addTime(53005, true);
    addPlayback(
        53275, [] { CLitKeyframer::SetLooping(!CLitKeyframer::IsLooping()); },
        [](const CLitKKeyframer&) { return CLitKeyframer::IsLooping(); });
    const auto addMarker = [this](int command, void (CLitCmdChangeTimePos::*set)()) {
        AddCommand(
            command,
            [this, set] {
                const auto step = LitMake<CLitCmdChangeTimePos>(GetVornic()->GetKeyframer());
                (step.get()->*set)();
                PushTime(*GetVornic(), step);
            },
            [this](CLitUICommand& state) {
                state.Enable(GetVornic() && GetVornic()->IsAnimationMode() &&
                             GetVornic()->GetKeyframer()->GetMarkers().size() > 1);
            });
    };
    addMarker(53841, &CLitCmdChangeTimePos::SetToPreviousMarker);
    addMarker(53842, &CLitCmdChangeTimePos::SetToNextMarker);

    const auto findAnimationView = [this]() -> CLitView* {
        if (!GetVornic()) return nullptr;
        for (const LitRef<CLitView>& own : GetVornic()->GetViewportManager()->GetViews())
            if (own->m_bBuiltIn) return own.get();
        return nullptr;
    };
    AddCommand(
        53262,
        [this, findAnimationView] {
            if (CLitView* const start = findAnimationView()) RestoreAnimation(*GetVornic(), start);
        },
        [findAnimationView](CLitUICommand& state) { state.Enable(findAnimationView()); });

    // Look of the scene
    const std::pair<int, LitRenderMode> modes[] = {{53874, LIT_RENDER_CUSTOM},
                                                   {53534, LIT_RENDER_SMOOTH},
                                                   {53536, LIT_RENDER_SMOOTH_OUTLINE},
                                                   {53538, LIT_RENDER_TECHNICAL},
                                                   {53539, LIT_RENDER_FLAT_TECHNICAL},
                                                   {53537, LIT_RENDER_SILHOUETTE},
                                                   {53540, LIT_RENDER_FLAT},
                                                   {53535, LIT_RENDER_WIREFRAME},
                                                   {53541, LIT_RENDER_POINTS},
                                                   {53816, LIT_RENDER_ILLUSTRATION},
                                                   {53817, LIT_RENDER_COLOR_ILLUSTRATION},
                                                   {53818, LIT_RENDER_PLAIN_ILLUSTRATION}};
    for (const auto& [command, mode] : modes)
        addRadio(
            command,
            [this, view, mode = mode] {
                const LookChange change(GetVornic());
                view().SetRenderMode(mode);
            },
            [this, mode = mode] {
                return GetVornic()->GetViewportManager()->GetRenderMode() == mode;
            });
    const auto addGround = [this, view](int command, const char* key,
                                        const std::function<bool(const CLitSceneManager&)>& isOn) {
        const auto state = [this, isOn] {
            const CLitSceneManager* const scene =
                GetVornic() ? GetVornic()->GetSceneManager() : nullptr;
            return scene && scene->GetEnvironment() && isOn(*scene);
        };
        AddCommand(
            command,
            [this, view, key, state] {
                const LookChange change(GetVornic());
                if (key)
                    view().SetGroundOption(QLatin1String(key), !state());
                else
                    view().ToggleGround();
            },
            [this, state](CLitUICommand& look) {
                const CLitSceneManager* const scene =
                    GetVornic() ? GetVornic()->GetSceneManager() : nullptr;
                look.Enable(scene && scene->GetEnvironment());
                look.SetCheck(state());
            });
    };
    addGround(53565, nullptr, &CLitSceneManager::IsGroundGridOn);
    addGround(53564, "Viewport.Render.GroundShadows", &CLitSceneManager::AreGroundShadowsOn);
    addGround(53940, "Viewport.Render.GroundReflect", &CLitSceneManager::IsGroundReflectOn);
    addGround(54059, "Ground.Grid.Show", &IsGroundGridShown);
    AddCommand(
        53599, [] {},
        [this](CLitUICommand& state) {
            state.Enable(false);
            state.SetCheck(m_viewport->GetRenderer().GetSharedEdgesLevel() == 1);
        });
    AddCommand(
        53566, [view] { view().ToggleDigger(); },
        [this](CLitUICommand& state) {
            // Not every program has a lens.
            state.Enable(CLitViewport::s_pMakeDigger);
            state.SetCheck(m_viewport->IsInspectorActive());
        });
    AddCommand(
        53567,
        [this] {
            CLitPreferences& preferences = CLitPreferences::GetInstance();
            const auto type = preferences.GetAntiAliasingType();
            preferences.SetAntiAliasingType(1);
            m_viewport->Redraw(LIT_REDRAW_HIGH_QUALITY);
            preferences.SetAntiAliasingType(type);
        },
        [this](CLitUICommand& state) { state.Enable(GetVornic()); });

    // What is shown
    const auto addPlain = [this](int command, const Run& run) {
        AddCommand(command, run, [this](CLitUICommand& state) { state.Enable(GetVornic()); });
    };
    const auto addSelection = [this, view](int command, const Run& run) {
        AddCommand(command, run,
                   [view](CLitUICommand& state) { state.Enable(view().HasSelection()); });
    };
    addPlain(53571, [view] { view().ShowAll(); });
    addPlain(53957, [view] { view().ShowAllGeometry(); });
    addPlain(53574, [view] { view().InvertVisibility(false); });
    addPlain(53573, [view] { view().InvertVisibility(true); });
    addPlain(53941, [view] { view().Unghost(); });
    addPlain(53578, [view] { view().ToggleCollaboration(); });
    addSelection(53568, [view] { view().IsolateSelection(false); });
    addSelection(53572, [view] { view().IsolateSelection(true); });
    addSelection(53569, [view] { view().SetSelectionVisibility(LIT_MODE_HIDDEN); });
    addSelection(53595, [view] { view().SetSelectionVisibility(LIT_MODE_SHOWN); });
    addSelection(53570, [view] { view().SetSelectionVisibility(LIT_MODE_GHOSTED); });
    addRadio(
        53825,
        [this] {
            bool& isOn = GetVornic()->m_switches.m_bLoadOnVisibility;
            isOn = !isOn;
        },
        [this] { return GetVornic()->m_switches.m_bLoadOnVisibility; });
    for (const bool headOnly : {false, true})
        AddCommand(
            headOnly ? 53307 : 53300, [this, headOnly] { LoadSelection(*GetVornic(), headOnly); },
            [this](CLitUICommand& state) {
                const CLitSceneManager* const scene =
                    GetVornic() ? GetVornic()->GetSceneManager() : nullptr;
                state.Enable(scene && !scene->HasNoLoadableSource());
            });

    // What the mouse does
    addRadio(
        53555, [view] { view().SelectMode(); }, [view] { return view().IsSelectMode(); });
    const auto addNavigation = [this, view](int command, std::int32_t mode,
                                            bool (CLitNavigator::*isLocked)() const) {
        AddCommand(
            command,
            [view, mode] {
                if (mode == LIT_NAVIGATION_FLY)
                    view().FlyThrough();
                else
                    view().SetNavigationMode(mode);
            },
            [this, view, mode, isLocked](CLitUICommand& state) {
                const CLitNavigator* const navigator = m_viewport->GetNavigator();
                state.Enable(navigator && !(navigator->*isLocked)());
                // Keys make other rotations of the one.
                bool isOn = view().IsNavigationMode(mode);
                for (std::int32_t other = LIT_NAVIGATION_ROLL;
                     mode == LIT_NAVIGATION_ROTATE && other <= LIT_NAVIGATION_ROTATE_FREE; ++other)
                    isOn = isOn || view().IsNavigationMode(other);
                state.SetCheck(isOn);
            });
    };
    addNavigation(53558, LIT_NAVIGATION_ROTATE, &CLitNavigator::IsRotationLocked);
    addNavigation(53543, LIT_NAVIGATION_PAN, &CLitNavigator::IsPanLocked);
    addNavigation(53544, LIT_NAVIGATION_ZOOM, &CLitNavigator::IsZoomLocked);
    addNavigation(53545, LIT_NAVIGATION_AREA, &CLitNavigator::IsZoomLocked);
    addNavigation(53598, LIT_NAVIGATION_FLY, &CLitNavigator::IsRotationLocked);

    // Camera
    addPlain(53554, [view] { view().ZoomFitAll(); });
    addSelection(53546, [view] { view().ZoomSelection(); });
    AddCommand(
        53557, [view] { view().TogglePerspective(); },
        [this, view](CLitUICommand& state) {
            state.Enable(m_viewport->GetCamera());
            state.SetCheck(view().IsPerspective());
        });
    const std::pair<int, CLitUICommands::StandardViewCode> directions[] = {
        {53547, CLitUICommands::LIT_FRONT_BACK},
        {53548, CLitUICommands::LIT_RIGHT_LEFT},
        {53549, CLitUICommands::LIT_TOP_BOTTOM},
        {53553, CLitUICommands::LIT_CORNER_X_Y_Z},
        {53550, CLitUICommands::LIT_CORNER_X_NOT_Y_Z},
        {53551, CLitUICommands::LIT_CORNER_NOT_X_NOT_Y_Z},
        {53552, CLitUICommands::LIT_CORNER_NOT_X_Y_Z}};
    for (const auto& [command, direction] : directions)
        addPlain(command, [view, direction = direction] { view().StandardView(direction); });
    int number = 0;
    for (const int command : {53813, 53814, 53815, 53851}) {
        ++number;
        const auto getPreset = [this, number] {
            return GetVornic() ? GetVornic()->GetViewportSettings()->GetViewUser(number)
                               : QString();
        };
        AddCommand(
            command, [view, getPreset] { view().UserView(getPreset()); },
            [this, getPreset](CLitUICommand& state) {
                state.Enable(GetVornic());
                if (GetVornic())
                    state.SetText(AsCaption(CLitUICommands::GetUserViewName(getPreset())));
            });
    }

    // Views
    AddCommand(
        53032,
        [this] {
            if (!GetFrame()) return;
            CLitMenu menu(GetFrame()->GetCommands(), this);
            if (FillViewsMenu(menu)) menu.exec(QCursor::pos());
        },
        [this](CLitUICommand& state) {
            const CLitViewportManager* const viewports =
                GetVornic() ? GetVornic()->GetViewportManager() : nullptr;
            state.Enable(viewports && std::ranges::any_of(viewports->GetViews(), [](const auto& v) {
                             return !v->m_bBuiltIn;
                         }));
        });
    for (int index = 0; index <= LAST_VIEW - FIRST_VIEW; ++index)
        AddCommand(
            FIRST_VIEW + index, [view, index] { view().GoToView(index); },
            [this, index](CLitUICommand& state) {
                const CLitViewportManager* const viewports =
                    GetVornic() ? GetVornic()->GetViewportManager() : nullptr;
                const bool exists =
                    viewports && std::size_t(index) < viewports->GetViews().GetCount();
                state.Enable(exists);
                if (!exists) return;
                const CLitView* const own = viewports->GetViews()[std::size_t(index)];
                state.SetText(AsCaption(own->GetDisplayName()));
                state.SetCheck(GetVornic()->GetCurrentView() == own);
            });
    addPlain(53501, [this] {
        GetVornic()->GetViewportManager()->MakeViewThumbnails(false, false);
        GetVornic()->GetKeyframer()->MakeMarkerThumbnails();
    });
}

bool CLitOGLWnd::FillViewsMenu(CLitMenu& menu) const {
    const CLitViewportManager* const viewports =
        GetVornic() ? GetVornic()->GetViewportManager() : nullptr;
    if (!viewports) return false;
    LitMenuItems items;
    int command = FIRST_VIEW;
    for (const LitRef<CLitView>& view : viewports->GetViews()) {
        // The numbers behind these belong to other commands.
        if (command > LAST_VIEW) break;
        if (!view->m_bBuiltIn) items.push_back({command, {}});
        ++command;
    }
    menu.AddItems(items);
    return !items.empty();
}
