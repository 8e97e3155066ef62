/*
 * Takes a window's key presses for a while, so that text typed on after an edit doesn't set off
 * commands. The filter sees events before the window does: OnKeyPress takes keys that type and
 * restarts a three-second timer, and the release of a taken key is taken too. The first taken key
 * shows a hint in the status line. End, reached by the timer, a click, lost focus or another key,
 * puts the active query's prompt back.
 */
#include "engine/interaction/editing/LitTypedOn.h"

#include "engine/document/core/LitVornic.h"
#include "engine/views/LitQueryManager.h"
#include "platform/Texts.h"

#include <QKeyEvent>
#include <QWindow>

#include <chrono>

namespace {

constexpr int TEXT_NEW_LINE = 70050;
constexpr std::chrono::seconds PAUSE(3);

/// Also the locks.
bool IsModifier(int key) {
    return (key >= Qt::Key_Shift && key <= Qt::Key_ScrollLock) || key == Qt::Key_AltGr;
}

/// Goes with what is typed.
bool IsCorrection(int key) { return key >= Qt::Key_Backspace && key <= Qt::Key_Delete; }

} // namespace

bool LitIsTypedWith(Qt::KeyboardModifiers keys) {
    constexpr Qt::KeyboardModifiers commandKeys =
        Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier;
    // Some systems report AltGr as Control and Alt.
    return !(keys & commandKeys) || (keys & commandKeys) == (Qt::ControlModifier | Qt::AltModifier);
}

bool LitIsTyped(const QKeyEvent& event) {
    const QString text = event.text();
    return LitIsTypedWith(event.modifiers()) && !text.isEmpty() && text.front().isPrint();
}

LitTypedOn::LitTypedOn(const CLitVornic& core, QWindow& window) : m_core(core) {
    m_pause.setSingleShot(true);
    connect(&m_pause, &QTimer::timeout, this, &LitTypedOn::End);
    m_pause.start(PAUSE);
    window.installEventFilter(this);
}

void LitTypedOn::End() {
    m_pause.stop();
    if (!std::exchange(m_bTold, false)) return;
    const CLitQueryManager* const tools = m_core.GetQueryManager();
    const CLitQuery* const tool = tools ? tools->GetActiveQuery() : nullptr;
    m_core.ShowStatus(tool ? tool->m_strPrompt : QString());
}

// True when it was for the text.
bool LitTypedOn::OnKeyPress(const QKeyEvent& event) {
    const int key = event.key();
    if (!m_pause.isActive() || IsModifier(key)) return false;
    // Qt's codes from Backspace to Delete include Return, Enter and Insert, so these are taken
    // too, but not before something has been typed.
    if (!LitIsTyped(event) && !(m_bTold && IsCorrection(key))) {
        End();
        return false;
    }
    m_pressed.insert(key);
    m_pause.start();
    if (!std::exchange(m_bTold, true)) m_core.ShowStatus(platform::text(TEXT_NEW_LINE));
    return true;
}

bool LitTypedOn::eventFilter(QObject*, QEvent* event) {
    switch (event->type()) {
    case QEvent::KeyPress:
        return OnKeyPress(*static_cast<QKeyEvent*>(event));
    case QEvent::KeyRelease:
        // Also after End, so that the window doesn't get the release of a key whose press it never
        // got.
        return m_pressed.erase(static_cast<QKeyEvent*>(event)->key()) > 0;
    case QEvent::MouseButtonPress:
    case QEvent::FocusOut:
        End();
        return false;
    default:
        return false;
    }
}
