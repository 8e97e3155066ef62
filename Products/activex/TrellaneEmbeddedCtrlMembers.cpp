#include "engine/actors/ground/LitActorGround.h"
#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/render/renderer/LitRenderer.h"
#include "engine/scene/kinematics/LitKinematicManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/preferences/LitHostPreferences.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitGLProgressBar.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/services/LitAppInfo.h"
#include "gui/player/LitOGLWnd.h"
#include "platform/Timers.h"
#include "Products/activex/TrellaneEmbeddedCtrl.h"
#include "Products/activex/TrellaneEmbeddedFrame.h"

#include <QRegularExpression>
#include <QScopedValueRollback>

#include <algorithm>
#include <cwchar>

// The control's own members of the dispatch interface.

namespace {

using Ctrl = CtrellaneEmbeddedCtrl;

/// A colour as a page writes it: "0,0,64". Nothing for less than two numbers.
std::optional<CLitColor> ReadColor(const QString& text) {
    static const QRegularExpression separators(QStringLiteral("[,;\\-/.]+"));
    const QStringList numbers = text.split(separators, Qt::SkipEmptyParts);
    if (numbers.size() < 2) return {};
    // Of each number the lowest eight bits count.
    const auto part = [&numbers](qsizetype i) {
        return std::uint8_t(numbers.value(i).trimmed().toLongLong());
    };
    return CLitColor(part(0), part(1), part(2), 255);
}

/// The whole number at the beginning of a text, 0 without one.
int ReadLeadingNumber(const QString& text) {
    return int(std::wcstol(text.toStdWString().c_str(), nullptr, 10));
}

} // namespace

const platform::DispatchTable<Ctrl>& Ctrl::GetTable() {
    static const Table table = [] {
        Table lines;
        AddFileMembers(lines);
        AddRenderMembers(lines);
        AddDocumentMembers(lines);
        AddBarMembers(lines);
        AddOtherMembers(lines);
        AddEvents(lines);
        AddEnumerations(lines);
        lines.include(platform::DispatchTable<CLitVornicAPI>::registered());
        return lines;
    }();
    return table;
}

void Ctrl::AddFileMembers(Table& table) {
    table.property(
        1, "DrawingName", [](const Ctrl& control) { return control.m_drawingName; },
        &Ctrl::SetDrawingName);
    table.property(
        113, "FileName",
        [](const Ctrl& control) {
            const Document& document = control.GetShown();
            return document.m_packed ? QString() : document.m_name;
        },
        &Ctrl::SetFileName);
    const auto modify = [](Ctrl& control) { control.SetModified(true); };
    table.field(117, "AutoPlay", &Ctrl::m_bAutoPlay, modify);
    table.field(151, "Zelvic3DPack", &Ctrl::m_bZelvic3DPack, modify);
    table.field(171, "UseGUID", &Ctrl::m_bUseGUID, modify);
    table.field(197, "WarningIfLessThan32Bits", &Ctrl::m_bWarningIfLessThan32Bits, modify);
    table.field(200, "StopIfLessThan32Bits", &Ctrl::m_bStopIfLessThan32Bits, modify);
    table.field(205, "StartupView", &Ctrl::m_startupView, [](Ctrl& control) {
        if (control.m_core) control.m_core->SetStartViewName(control.m_startupView);
        control.SetModified(true);
    });
    table.method(269, "GetTempFolder", [](const Ctrl&) { return CLitIO::GetTempFolder(); });
}

// How the scene looks

void Ctrl::AddRenderMembers(Table& table) {
    table.field(104, "RenderGroundShadow", &Ctrl::m_bRenderGroundShadow,
                &Ctrl::OnRenderGroundShadow);
    table.property(
        105, "RenderMode", [](const Ctrl& control) { return control.m_nRenderMode; },
        [](Ctrl& control, std::int16_t mode) {
            if (mode < LIT_RENDER_SMOOTH || mode > LIT_RENDER_CUSTOM) return;
            control.m_nRenderMode = mode;
            control.OnRenderMode();
        });
    table.field(107, "CameraPlayMode", &Ctrl::m_bCameraPlayMode, &Ctrl::OnCameraPlayMode);
    table.field(114, "AntiAliasingOnIdle", &Ctrl::m_bAntiAliasingOnIdle,
                &Ctrl::OnAntiAliasingOnIdle);
    table.property(
        115, "CameraInertia",
        [](const Ctrl&) { return CLitPreferences::GetInstance().GetCameraInertia(); },
        [](Ctrl&, bool on) {
            LitSetForHost([on](CLitPreferences& preferences) { preferences.SetCameraInertia(on); });
        });
    table.field(116, "GroundGrid", &Ctrl::m_bGroundGrid, &Ctrl::OnGroundGrid);
    table.field(157, "BorderMask", &Ctrl::m_bBorderMask, &Ctrl::OnBorderMask);
    table.field(170, "CameraSmoothTime", &Ctrl::m_nCameraSmoothTime, &Ctrl::OnCameraSmoothTime);
    table.field(181, "NoHighlight", &Ctrl::m_bNoHighlight, &Ctrl::OnNoHighlight);
    table.field(194, "ProgressFrontColor", &Ctrl::m_progressFrontColor,
                &Ctrl::OnProgressFrontColor);
    table.field(195, "ProgressBackColor", &Ctrl::m_progressBackColor, &Ctrl::OnProgressBackColor);
    table
        .property(
            240, "RenderMirror",
            [](const Ctrl& control) {
                return control.m_core && control.m_core->GetSceneManager() &&
                       control.m_core->GetSceneManager()->IsGroundReflectOn();
            },
            [](Ctrl& control, bool on) {
                control.SwitchGround(u"Viewport.Render.GroundReflect", on);
            })
        .hidden();
    table.property(
        260, "ShowPaper", [](const Ctrl&) { return CLitPreferences::GetInstance().GetShowPaper(); },
        [](Ctrl& control, bool on) {
            if (CLitPreferences::GetInstance().GetShowPaper() == on) return;
            LitSetForHost([on](CLitPreferences& preferences) { preferences.SetShowPaper(on); });
            if (control.m_core) control.m_core->RedrawAll();
        });
    table.field(286, "OverloadedDocProperties", &Ctrl::m_nOverloadedDocProperties);
}

void Ctrl::SwitchGround(QStringView key, bool on) {
    const CLitSceneManager* const scene = m_core ? m_core->GetSceneManager() : nullptr;
    if (CLitActorGround* const ground = scene ? scene->GetEnvironmentActor() : nullptr) {
        const auto value = LitMake<CLitProp<bool>>(key);
        value->SetValue(on);
        ground->ApplyHostValue(value);
        // The document or a view may have hidden it.
        if (on) m_core->GetViewportManager()->SetActorVisibilityMode(ground, LIT_MODE_SHOWN);
    }
    Redraw();
    SetModified(true);
}

void Ctrl::OnRenderGroundShadow() {
    SwitchGround(u"Viewport.Render.GroundShadows", m_bRenderGroundShadow);
}

void Ctrl::OnRenderMode() {
    CLitViewport* const viewport = GetCurrentViewport();
    if (viewport && m_nRenderMode >= LIT_RENDER_SMOOTH && m_nRenderMode <= LIT_RENDER_CUSTOM) {
        const auto mode = LitMake<CLitPropEnum>(u"Viewport.Render.Mode");
        mode->SetValue(std::uint32_t(m_nRenderMode));
        viewport->ApplyHostValue(mode);
        viewport->Redraw();
    }
    SetModified(true);
}

void Ctrl::OnCameraPlayMode() {
    CLitViewport* const viewport = GetCurrentViewport();
    if (viewport && viewport->GetNavigator())
        viewport->GetNavigator()->SetCameraPlayMode(m_bCameraPlayMode);
    SetModified(true);
}

void Ctrl::OnGroundGrid() { SwitchGround(u"Viewport.Render.GroundGrid", m_bGroundGrid); }

void Ctrl::OnAntiAliasingOnIdle() {
    LitSetForHost([on = m_bAntiAliasingOnIdle](CLitPreferences& preferences) {
        preferences.SetAntiAliasingOnIdle(on);
    });
    Redraw();
    SetModified(true);
}

void Ctrl::OnCameraSmoothTime() {
    if (m_core && m_core->GetViewportSettings())
        m_core->GetViewportSettings()->SetCameraSmoothTime(
            std::uint32_t(std::max<int>(m_nCameraSmoothTime, 0)) * s_nSmoothTimeUnit);
    SetModified(true);
}

void Ctrl::OnNoHighlight() {
    if (m_core && m_core->GetSelectionManager())
        m_core->GetSelectionManager()->PauseHighlight(CLitKSelectionManager::LIT_PAUSED_BY_HOST,
                                                      m_bNoHighlight);
    SetModified(true);
}

void Ctrl::OnBorderMask() {
    if (CLitViewport* const viewport = GetCurrentViewport()) {
        viewport->GetRenderer().m_switches.m_bEmbedded = m_bBorderMask;
        viewport->Redraw();
    }
    SetModified(true);
}

void Ctrl::OnProgressFrontColor() {
    const std::optional<CLitColor> color = ReadColor(m_progressFrontColor);
    if (!color) return;
    CLitGLProgressBar::s_textColor = *color;
    SetModified(true);
}

void Ctrl::OnProgressBackColor() {
    const std::optional<CLitColor> color = ReadColor(m_progressBackColor);
    if (!color) return;
    CLitGLProgressBar::s_backgroundColor = *color;
    SetModified(true);
}

void Ctrl::OnSceneUpdated() {
    CLitViewport* const viewport = GetCurrentViewport();
    // Documents that are merged leave the page's settings alone.
    if (!viewport || !m_frame || !m_frame->IsOpening()) return;
    if (m_document.m_bDownloaded)
        if (CLitIOManager* const io = m_core->GetIOManager())
            io->SetDownloadedPath(m_document.m_file);
    const QScopedValueRollback settings(m_bAppliesSettings, true);
    OnBorderMask();
    ApplyAmbientBackColor();
    constexpr std::int32_t groundShadow = 1, renderMode = 2, groundGrid = 4;
    if (m_core->IsAnimationMode()) {
        if (m_nOverloadedDocProperties & groundShadow) OnRenderGroundShadow();
        if (m_nOverloadedDocProperties & renderMode) OnRenderMode();
        if (m_nOverloadedDocProperties & groundGrid) OnGroundGrid();
    }
    OnCameraPlayMode();
    // Pages keep all settings: only another time than that of new documents is the page's own.
    if (m_nCameraSmoothTime != GetDefaultSmoothTime()) OnCameraSmoothTime();
}

// The document and the program

void Ctrl::AddDocumentMembers(Table& table) {
    table.property(
        182, "AssySelectionMode",
        [](const Ctrl& control) {
            const CLitKSelectionManager* const selection =
                control.m_core ? control.m_core->GetSelectionManager() : nullptr;
            return selection && selection->GetAssemblyMode();
        },
        [](Ctrl& control, bool on) {
            if (control.m_core && control.m_core->GetSelectionManager())
                control.m_core->GetSelectionManager()->SetSelectionMode(on, true);
        });
    table.property(193, "KinematicActivated", &Ctrl::IsKinematicActivated,
                   &Ctrl::SetKinematicActivated);
    table.property(235, "EventsMask", &Ctrl::GetEventsMask, &Ctrl::SetEventsMask);
    table.property(
        242, "AutoKeyMode",
        [](const Ctrl& control) {
            const CLitKKeyframer* const keyframer =
                control.m_core ? control.m_core->GetKeyframer() : nullptr;
            return keyframer && keyframer->IsAutoKey();
        },
        [](Ctrl& control, bool on) {
            if (control.m_core && control.m_core->GetKeyframer())
                control.m_core->GetKeyframer()->SetAutoKey(on);
        });
    table.property(
        261, "AssySelectionModeViewportIndicator",
        [](const Ctrl& control) {
            return !control.m_core || control.m_core->m_switches.m_bAssemblySelectionIndicator;
        },
        [](Ctrl& control, bool on) {
            if (!control.m_core || control.m_core->m_switches.m_bAssemblySelectionIndicator == on)
                return;
            control.m_core->m_switches.m_bAssemblySelectionIndicator = on;
            control.m_core->RedrawAll();
        });
    table.property(
        270, "LoopPlay",
        [](const Ctrl& control) { return control.m_core && CLitKeyframer::IsLooping(); },
        [](Ctrl& control, bool on) {
            if (control.m_core) CLitKeyframer::SetLooping(on);
        });
    table.property(276, "ApplicationProfile", &Ctrl::GetApplicationProfile,
                   &Ctrl::SetApplicationProfile);
    table.method(278, "GetVersion",
                 [](const Ctrl&) { return CLitAppInfo::Instance().GetVersion(); });
    table.method(279, "GetFileVersion", [](const Ctrl& control) {
        return control.m_core ? QString::number(control.m_core->GetDocumentVersion(), 'f', 1)
                              : QString();
    });
    table.method(281, "GetMeasurementPersistency", [](const Ctrl& control) {
        const CLitSceneManager* const scene =
            control.m_core ? control.m_core->GetSceneManager() : nullptr;
        return !scene || scene->m_bMeasurementsPersist;
    });
    table.method(
        282, "SetMeasurementPersistency",
        [](Ctrl& control, bool persist) {
            if (control.m_core && control.m_core->GetSceneManager())
                control.m_core->GetSceneManager()->m_bMeasurementsPersist = persist;
        },
        "bPersistency");
}

bool Ctrl::IsKinematicActivated() const {
    const CLitKinematicManager* const kinematics = m_core ? m_core->GetKinematicManager() : nullptr;
    return kinematics && kinematics->IsFreeDragging();
}

void Ctrl::SetKinematicActivated(bool on) {
    CLitKinematicManager* const kinematics = m_core ? m_core->GetKinematicManager() : nullptr;
    if (kinematics && m_core->GetSelectionManager()) {
        m_core->GetSelectionManager()->SetDragMode(on ? LitDragMode::LIT_FREE
                                                      : LitDragMode::LIT_NORMAL);
        if (on)
            kinematics->StartFreeDragging();
        else
            kinematics->StopFreeDragging();
    }
    SetModified(true);
}

std::int16_t Ctrl::GetApplicationProfile() const {
    return m_core ? std::int16_t(CLitPreferences::GetInstance().GetTypeSettings()) : 0;
}

void Ctrl::SetApplicationProfile(std::int16_t profile) {
    if (!CLitPreferences::HasPreset(profile)) return;
    LitSetForHost([profile](CLitPreferences& preferences) {
        // A copy: the preferences share what they take over.
        preferences.Merge(*LitClone(CLitPreferences::GetPreset(profile)));
        preferences.SetTypeSettings(std::uint32_t(profile));
    });
    if (m_core) m_core->RedrawAll();
}

// Bars and panes

struct Ctrl::Bar {
    std::int32_t m_nId;
    const char* m_pName;
    bool Ctrl::*m_pShown;
    int m_nCommand;
};

const std::vector<Ctrl::Bar>& Ctrl::GetBarTable() {
    static const std::vector<Bar> bars = {
        {119, "ShowMarkerBar", &Ctrl::m_bShowMarkerBar, COMMAND_MARKERS_PANE},
        {120, "ShowStandardToolBar", &Ctrl::m_bShowStandardToolBar, COMMAND_STANDARD_TOOLBAR},
        {121, "ShowRenderToolBar", &Ctrl::m_bShowRenderToolBar, COMMAND_RENDER_TOOLBAR},
        {122, "ShowCameraToolBar", &Ctrl::m_bShowCameraToolBar, COMMAND_NAVIGATE_TOOLBAR},
        {123, "ShowTimelineBar", &Ctrl::m_bShowTimelineBar, COMMAND_TIMELINE},
        {124, "ShowStatusBar", &Ctrl::m_bShowStatusBar, COMMAND_STATUS_BAR},
        {125, "ShowRedlineToolBar", &Ctrl::m_bShowRedlineToolBar, COMMAND_REDLINE_TOOLBAR},
        {126, "ShowAnnotationToolBar", &Ctrl::m_bShowAnnotationToolBar, COMMAND_ANNOTATION_TOOLBAR},
        {127, "ShowCuttingPlaneToolBar", &Ctrl::m_bShowCuttingPlaneToolBar,
         COMMAND_CUTTING_PLANE_TOOLBAR},
        {128, "ShowCollabToolBar", &Ctrl::m_bShowCollabToolBar, COMMAND_COLLABORATION_TOOLBAR},
        {144, "ShowGeometryToolBar", &Ctrl::m_bShowGeometryToolBar, COMMAND_MEASUREMENT_TOOLBAR},
        {145, "ShowMain3DToolBar", &Ctrl::m_bShowMain3DToolBar, COMMAND_MAIN_3D_TOOLBAR},
        {146, "ShowCameraViewToolBar", &Ctrl::m_bShowCameraViewToolBar,
         COMMAND_CAMERA_VIEWS_TOOLBAR},
        {147, "ShowVisibilityToolBar", &Ctrl::m_bShowVisibilityToolBar, COMMAND_VISIBILITY_TOOLBAR},
        {165, "ShowPropertyBar", &Ctrl::m_bShowPropertyBar, COMMAND_PROPERTIES_PANE},
        {178, "ShowMeasurementToolBar", &Ctrl::m_bShowMeasurementToolBar,
         COMMAND_MEASUREMENT_TOOLBAR},
        {210, "ShowViewBar", &Ctrl::m_bShowViewBar, COMMAND_VIEWS_PANE},
        {211, "ShowBOMTreeBar", &Ctrl::m_bShowBOMTreeBar, COMMAND_BOM_TREE},
        {212, "ShowAssemblyTreeBar", &Ctrl::m_bShowAssemblyTreeBar, COMMAND_ASSEMBLY_TREE},
        {213, "ShowCollabTreeBar", &Ctrl::m_bShowCollabTreeBar, COMMAND_COLLABORATION_TREE},
    };
    return bars;
}

void Ctrl::AddBarMembers(Table& table) {
    const auto show = [](int command, bool Ctrl::*shown) {
        return [=](Ctrl& control) { control.ShowBar(command, control.*shown); };
    };
    for (const Bar& bar : GetBarTable())
        table.field(bar.m_nId, bar.m_pName, bar.m_pShown, show(bar.m_nCommand, bar.m_pShown));
    table.field(118, "ShowDiapoBar", &Ctrl::m_bShowViewBar,
                show(COMMAND_VIEWS_PANE, &Ctrl::m_bShowViewBar));
    table.field(188, "ShowTreesBar", &Ctrl::m_bShowTreesBar, [](Ctrl& control) {
        control.ShowBar(COMMAND_ASSEMBLY_TREE, control.m_bShowAssemblyTreeBar);
        control.ShowBar(COMMAND_COLLABORATION_TREE, control.m_bShowCollabTreeBar);
    });
    table.property(
        280, "RemoveMeasurementCommands",
        [](const Ctrl& control) {
            return control.m_frame && control.m_frame->AreMeasurementsLocked();
        },
        [](Ctrl& control, bool locked) {
            if (control.m_frame) control.m_frame->LockMeasurements(locked);
        });
}

void Ctrl::ShowBar(int command, bool shown) {
    // A toolbar may have two names.
    OnBarShown(command, shown);
    if (!GetWindow()) return;
    m_frame->WantBar(command, shown);
    if (shown) m_frame->SelectTab(command);
    SetModified(true);
}

std::map<int, bool> Ctrl::GetBars() const {
    std::map<int, bool> bars;
    for (const Bar& bar : GetBarTable())
        bars[bar.m_nCommand] |= this->*bar.m_pShown;
    return bars;
}

void Ctrl::OnBarShown(int command, bool visible) {
    for (const Bar& bar : GetBarTable())
        if (bar.m_nCommand == command) this->*bar.m_pShown = visible;
}

// Commands of the frame

void Ctrl::AddOtherMembers(Table& table) {
    table.field(2, "ShowRedLining", &Ctrl::m_bShowRedLining, [](Ctrl& control) {
        if (control.GetWindow() && control.m_frame->GetView())
            CLitUICommands(control.GetCurrentViewport(), control.m_core.get())
                .ToggleCollaboration();
        control.SetModified(true);
    });
    table.field(3, "RedLineTools", &Ctrl::m_nRedLineTools, &Ctrl::OnRedLineTools);
    table.method(201, "LaunchCommandMessage", &Ctrl::LaunchCommandMessage, "strCommandCode");
    table.method(-552, "AboutBox", &Ctrl::AboutBox);
}

void Ctrl::OnRedLineTools() {
    enum Tool { LIT_CIRCLE = 3, LIT_PICKING = 5, LIT_TEXT = 9 };
    CLitViewport* const viewport = GetCurrentViewport();
    CLitKSelectionManager* const selection = m_core ? m_core->GetSelectionManager() : nullptr;
    if (GetWindow() && viewport && selection) switch (m_nRedLineTools) {
        case LIT_CIRCLE:
            m_frame->GetCommands().Run(COMMAND_CIRCLE);
            break;
        case LIT_TEXT:
            m_frame->GetCommands().Run(COMMAND_LABEL);
            break;
        case LIT_PICKING:
            if (viewport->GetInteractionMode() == LitViewportMode::LIT_SELECT) {
                selection->SetFeatureMode(!selection->GetFeatureMode());
            } else {
                viewport->SetInteractionMode(LitViewportMode::LIT_SELECT);
                selection->SetFeatureMode(true);
            }
            break;
        }
    SetModified(true);
}

bool Ctrl::LaunchCommandMessage(const QString& code) {
    if (!GetWindow() || code.isNull()) return false;
    // Runs it only if a menu would let the user choose it then. The host may have closed its
    // window.
    platform::callLater(m_frame, [frame = m_frame.get(), command = ReadLeadingNumber(code)] {
        if (frame->window()->isVisible()) frame->GetCommands().Run(command);
    });
    return true;
}
