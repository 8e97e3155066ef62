/*
 * Plays and positions the animation, zooms and redraws the viewport, and passes undo and mouse
 * modes on, for scripts. Jumps to a frame go through GoToFrame, which pushes a time command.
 * Playing needs a visible window; a marker sequence without one jumps to its end and reports its
 * begin and end later, by a timer held in m_unseenSequence. Pausing, stopping or playing in a
 * visible window drops that timer, so a sequence that was cut short isn't reported afterwards.
 */
#include "Products/activex/scripting/LitVornicAPI.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/keys/LitCmdChangeTimePos.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/navigation/LitNavigator.h"
#include "gui/player/LitOGLWnd.h"
#include "platform/DispatchTable.h"
#include "platform/Timers.h"
#include "Products/activex/scripting/LitScriptObjects.h"

#include <algorithm>
#include <memory>

static const platform::MemberRegistrar<CLitVornicAPI> s_playbackMembers([](auto& table) {
    using Api = CLitVornicAPI;
    table.method(4, "RedrawScene", &Api::RedrawScene);
    table.method(5, "ZoomAll", &Api::ZoomAll);
    table.method(6, "ZoomIn", &Api::ZoomIn);
    table.method(7, "ZoomOut", &Api::ZoomOut);
    table.method(8, "PrintDrawing", &Api::PrintDrawing, "ShowDialog");
    table.method(9, "Rotate", &Api::Rotate, "nAngle");
    table.method(101, "Play", &Api::Play);
    table.method(102, "Stop", &Api::Stop);
    table.method(106, "Antialiasing", &Api::Antialiasing);
    table.method(109, "ZoomFitAll", &Api::ZoomFitAll);
    table.method(110, "ZoomSelection", &Api::ZoomSelection);
    table.method(111, "Undo", &Api::Undo);
    table.method(112, "Redo", &Api::Redo);
    table.method(130, "GoToMarker", &Api::GoToMarker, "strMarkerName");
    table.method(131, "PlayMarkerSequence", &Api::PlayMarkerSequence, "strMarkerName");
    table.method(136, "RefreshScene", &Api::RefreshScene, "RefreshType");
    table.property(153, "Pos", &Api::GetPos, &Api::SetPos);
    table.method(169, "Pause", &Api::Pause);
    table.method(267, "SetMouseNavigationMode", &Api::SetMouseNavigationMode, "NavigationType");
});

namespace {

// Scripts pass these numbers, so they have to stay as they are; other numbers leave RefreshScene
// without effect.
enum RefreshType : std::int16_t {
    LIT_REFRESH_FAST = 0,
    LIT_REFRESH_SCENE = 1,
    LIT_REFRESH_ANTIALIASED = 2
};

enum MouseNavigation : std::int32_t {
    LIT_MOUSE_SELECTS = 0,
    LIT_MOUSE_ROTATES = 1,
    LIT_MOUSE_PANS = 2,
    LIT_MOUSE_ZOOMS = 3,
    LIT_MOUSE_FLIES = 4
};

// A frame below zero becomes 0, so -5 goes to the start; no upper limit is set here.
void GoToFrame(const CLitVornic& core, std::int32_t frame) {
    const auto command = LitMake<CLitCmdChangeTimePos>(LitRef<CLitKeyframer>(core.GetKeyframer()));
    command->SetFrame(std::max(frame, 0));
    command->Push();
}

/// Only then is anything played: nobody could stop what nobody sees.
bool IsSeen(const CLitOGLWnd* view) { return view && view->window()->isVisible(); }

/// To the rectangle around the middle that is larger than the viewport by the factor.
bool ZoomToMiddle(const CLitVornic* core, float factor) {
    CLitViewport* const viewport = core ? core->GetCurrentViewport() : nullptr;
    if (!viewport || !viewport->GetCamera()) return false;
    CLitNavigator& navigator = *viewport->GetNavigator();
    const QSize size = viewport->GetSize();
    const QPoint middle(size.width() / 2, size.height() / 2);
    // In a viewport of 800 by 600 the middle is (400, 300). The factor 0.75 gives the half size
    // (300, 225) and a rectangle from (100, 75) to (700, 525), which zooms in; 1.25 gives (-100,
    // -75) to (900, 675), which zooms out.
    const QPoint half(int(float(middle.x()) * factor), int(float(middle.y()) * factor));
    {
        // The braces end the move before the viewport is drawn.
        const CLitNavigator::Move move(navigator);
        navigator.ZoomToRectSmooth(middle - half, middle + half);
    }
    viewport->Draw();
    return true;
}

} // namespace

// Without a visible window this does nothing, and a pending unseen sequence stays. Otherwise that
// sequence is dropped first, so that its end can't be reported during this play.
void CLitVornicAPI::StartPlay() {
    CLitOGLWnd* const view = GetViewWindow();
    if (!IsSeen(view)) return;
    m_unseenSequence.reset();
    view->OnCmdMsg(COMMAND_PLAY, nullptr);
}

void CLitVornicAPI::Play() {
    // Another document may be opened meanwhile.
    const LitRef<CLitVornic> core(m_pVornic);
    StartPlay();
    // Waits on the document that was open at the start, not on the one that m_pVornic may point to
    // by now.
    if (core && core->GetKeyframer()) WaitForPlayEnd(*core->GetKeyframer());
}

void CLitVornicAPI::WaitForPlayEnd(CLitKeyframer& keyframer) { keyframer.WaitForEnd(); }

void CLitVornicAPI::Pause() {
    CLitKKeyframer* const keyframer = m_pVornic ? m_pVornic->GetKeyframer() : nullptr;
    if (!keyframer) return;
    m_unseenSequence.reset();
    if (keyframer->IsRunning()) keyframer->Stop(true);
    // Done even when nothing is running, so that a play still due to start by itself doesn't begin
    // after the pause.
    keyframer->DisarmAutoPlay();
}

void CLitVornicAPI::Stop() {
    CLitKKeyframer* const keyframer = m_pVornic ? m_pVornic->GetKeyframer() : nullptr;
    if (!keyframer) return;
    m_unseenSequence.reset();
    keyframer->StopAndRewind();
}

std::int32_t CLitVornicAPI::GetPos() const {
    const CLitKKeyframer* const keyframer = m_pVornic ? m_pVornic->GetKeyframer() : nullptr;
    return keyframer ? std::int32_t(keyframer->GetTime()) : 0;
}

void CLitVornicAPI::SetPos(std::int32_t frame) {
    if (!m_pVornic) return;
    GoToFrame(*m_pVornic, frame);
    SetModified(true);
}

bool CLitVornicAPI::GoToMarker(const QString& name) {
    const CLitKKeyframer* const keyframer = m_pVornic ? m_pVornic->GetKeyframer() : nullptr;
    const CLitMarker* const marker = keyframer ? keyframer->FindMarkerByReference(name) : nullptr;
    if (!marker) return false;
    GoToFrame(*m_pVornic, marker->GetTime());
    return true;
}

bool CLitVornicAPI::PlayMarkerSequence(const QString& name) {
    // A true answer also means that there are a document and a keyframer, so neither is tested
    // below.
    if (!GoToMarker(name)) return false;
    // Another document may be opened meanwhile.
    const LitRef<CLitVornic> core(m_pVornic);
    const LitRef<CLitKKeyframer> keyframer(core->GetKeyframer());
    m_unseenSequence.reset();
    if (IsSeen(GetViewWindow())) {
        keyframer->Start(true);
        WaitForPlayEnd(*keyframer);
    } else {
        const float start = keyframer->GetTime();
        const std::int32_t next = keyframer->GetNextMarkerTime();
        // The end is the next marker if it lies later, otherwise the last key, but not before the
        // present position. From a marker at 30, a next one at 75 gives 75; with no later marker,
        // a last key at 60 gives 60, and one at 20 leaves the time at 30.
        GoToFrame(*core, next > GetPos() ? next : std::max(GetPos(), keyframer->GetLastKeyTime()));
        const float end = keyframer->GetTime();
        // Begin and end are told together when the time is up. The start is kept from before the
        // jump, as the keyframer already stands at the end.
        const auto tell = [this, keyframer, start, end](int) {
            m_unseenSequence.reset();
            keyframer->Send(&CLitIObsKeyframer::OnPlayBegin, keyframer.get(), start);
            keyframer->Send(&CLitIObsKeyframer::OnPlayEnd, keyframer.get(), end);
        };
        // When it would be over with a window: a page may play the next one then, and so on without
        // an end.
        const float length = (end - start) / float(keyframer->GetFPS()) * 1000;
        // Held in a member so that Pause, Stop or another sequence can drop it. From frame 30 to
        // 75 at 30 frames a second, the wait is 45 / 30 * 1000 = 1500 ms.
        m_unseenSequence = std::make_unique<platform::Timers>(tell);
        // The limit keeps the conversion in range, as a 32-bit int ends at 2147483647.
        m_unseenSequence->start(0, int(std::min(length, 1e9f)));
    }
    core->RedrawAll();
    return true;
}

void CLitVornicAPI::Antialiasing() { RefreshScene(LIT_REFRESH_ANTIALIASED); }

void CLitVornicAPI::ZoomFitAll() {
    if (!m_pVornic) return;
    PublishMoves(*m_pVornic);
    CLitUICommands(m_pVornic->GetCurrentViewport(), m_pVornic).ZoomFitAll();
}

void CLitVornicAPI::ZoomSelection() {
    if (!m_pVornic) return;
    PublishMoves(*m_pVornic);
    CLitUICommands(m_pVornic->GetCurrentViewport(), m_pVornic).ZoomSelection();
}

std::int16_t CLitVornicAPI::ZoomAll() {
    ZoomFitAll();
    return 1;
}

// Answers 1 after a zoom and 0 without a viewport or camera, whereas ZoomAll and ZoomOut answer 1
// in either case.
std::int16_t CLitVornicAPI::ZoomIn() { return ZoomToMiddle(m_pVornic, 0.75f); }

std::int16_t CLitVornicAPI::ZoomOut() {
    ZoomToMiddle(m_pVornic, 1.25f);
    return 1;
}

// The fast way draws all viewports and needs just a document; the other two redraw the current
// viewport and do nothing without one.
void CLitVornicAPI::RefreshScene(std::int16_t refreshType) {
    CLitViewport* const viewport = m_pVornic ? m_pVornic->GetCurrentViewport() : nullptr;
    if (refreshType == LIT_REFRESH_FAST && m_pVornic)
        m_pVornic->GetViewportManager()->DrawAll();
    else if (refreshType == LIT_REFRESH_SCENE && viewport)
        viewport->Redraw();
    else if (refreshType == LIT_REFRESH_ANTIALIASED && viewport)
        viewport->Redraw(LIT_REDRAW_HIGH_QUALITY);
}

// In answer to a click or a key, the user's last step. A script that acts by itself takes back its
// own steps.
void CLitVornicAPI::Undo() {
    if (m_pVornic) CLitUICommands(m_pVornic->GetCurrentViewport(), m_pVornic).Undo();
}

void CLitVornicAPI::Redo() {
    if (m_pVornic) CLitUICommands(m_pVornic->GetCurrentViewport(), m_pVornic).Redo();
}

bool CLitVornicAPI::SetMouseNavigationMode(std::int32_t navigation) {
    if (!m_pVornic) return false;
    CLitUICommands commands(m_pVornic->GetCurrentViewport(), m_pVornic);
    // Selecting and flying have commands of their own, while the other three set a navigation
    // mode. An unknown number changes no mode and gives false.
    switch (navigation) {
    case LIT_MOUSE_SELECTS:
        commands.SelectMode();
        return true;
    case LIT_MOUSE_ROTATES:
        commands.SetNavigationMode(LIT_NAVIGATION_ROTATE);
        return true;
    case LIT_MOUSE_PANS:
        commands.SetNavigationMode(LIT_NAVIGATION_PAN);
        return true;
    case LIT_MOUSE_ZOOMS:
        commands.SetNavigationMode(LIT_NAVIGATION_ZOOM);
        return true;
    case LIT_MOUSE_FLIES:
        commands.FlyThrough();
        return true;
    default:
        return false;
    }
}
