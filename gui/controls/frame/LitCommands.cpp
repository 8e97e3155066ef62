/*
 * Makes one QAction a command on demand and keeps it in step with what the route answers. A
 * triggered action goes through OnTriggered to Run, which asks for its state afresh, routes the
 * command and then refreshes all actions. Between commands the event dispatcher calls OnIdle
 * before it blocks, and a clock and a timer together limit how often that leads to a refresh.
 * Accelerators are put on the same actions, so FindAccelerator knows only those made so far.
 */
#include "gui/controls/frame/LitCommands.h"

#include "gui/controls/frame/LitCmdUI.h"
#include "gui/controls/frame/LitCommandIcon.h"
#include "platform/Folders.h"
#include "platform/Memory.h"
#include "platform/Texts.h"

#include <QAbstractEventDispatcher>
#include <QAction>
#include <QFile>
#include <QKeyEvent>
#include <QWidget>

namespace {

/// While much happens, the states are asked for this often: in milliseconds.
constexpr int UPDATE_PERIOD = 60;
/// Until what a closed menu covered is painted again: in milliseconds.
constexpr int MENU_CLOSING_TIME = 30;

// Indices into the lines of a command's text, so their order has to match the resource.
enum TextLine { PROMPT, TOOL_TIP, CAPTION };

} // namespace

int GetCommandOfAction(const QAction* action) { return action ? action->data().toInt() : 0; }

CLitCommands::CLitCommands(QWidget* window, Route route)
    : QObject(window), m_pWindow(window), m_route(std::move(route)) {
    m_updateTimer.setSingleShot(true);
    // Only notes it, so that the states are asked for after everything that waits has been done.
    connect(&m_updateTimer, &QTimer::timeout, this, [this] { m_bUpdateDue = true; });
    if (QAbstractEventDispatcher* const events = QAbstractEventDispatcher::instance())
        connect(events, &QAbstractEventDispatcher::aboutToBlock, this, &CLitCommands::OnIdle);
}

// If the last refresh was 20 ms ago, this one is put off and the timer started. When it fires it
// wakes the event loop and sets the flag, so the next idle moment refreshes even if no other event
// comes. Without the timer the last change of a busy spell could stay unseen.
void CLitCommands::OnIdle() {
    const bool rested = !m_sinceUpdate.isValid() || m_sinceUpdate.elapsed() >= UPDATE_PERIOD;
    if (m_bUpdateDue || rested)
        UpdateStates();
    else if (!m_updateTimer.isActive())
        m_updateTimer.start(UPDATE_PERIOD);
}

QAction* CLitCommands::GetAction(int command) {
    // A reference into the map, so the assignment below fills the entry. The entry is null until
    // then, which is why the loops over the map test for null.
    QAction*& action = m_actions[command];
    if (action) return action;
    action = new QAction(this);
    action->setData(command);
    action->setIcon(GetCommandIcon(command));
    QString toolTip = platform::textLine(command, TOOL_TIP);
    if (toolTip.isEmpty()) toolTip = platform::textLine(command, PROMPT);
    QString caption = platform::textLine(command, CAPTION);
    // In an action's text a single & marks the underlined letter, in a tool tip it is plain: "Find
    // & Replace" has to become "Find && Replace".
    if (caption.isEmpty()) caption = QString(toolTip).replace(u'&', QStringLiteral("&&"));
    // Keys come from the table of accelerators.
    action->setText(caption.section(u'\t', 0, 0));
    action->setToolTip(toolTip);
    action->setStatusTip(platform::textLine(command, PROMPT));
    connect(action, &QAction::triggered, this, [this, command] { OnTriggered(command); });
    UpdateState(*action);
    return action;
}

void CLitCommands::OnTriggered(int command) {
    // The clock is invalid until a menu has closed for the first time; commands from toolbars and
    // keys then run at once.
    if (m_sinceMenu.isValid() && m_sinceMenu.elapsed() < MENU_CLOSING_TIME)
        QTimer::singleShot(MENU_CLOSING_TIME, this, [this, command] { Run(command); });
    else
        Run(command);
}

bool CLitCommands::Run(int command) {
    // Makes the action if need be, so a command that is in no menu or toolbar can be run as well.
    QAction* const action = GetAction(command);
    // What it depends on may have changed since its state was asked for.
    UpdateState(*action);
    platform::makeRoom();
    // A disabled command never reaches the route, whoever called Run.
    const bool done = action->isEnabled() && m_route(command, nullptr);
    UpdateStates();
    return done;
}

void CLitCommands::UpdateStates() {
    // This pass settles whatever was pending. The clock starts again only at the end, so a slow
    // pass doesn't use up the pause that follows it.
    m_updateTimer.stop();
    m_bUpdateDue = false;
    for (const auto& [command, action] : m_actions)
        if (action) UpdateState(*action);
    m_sinceUpdate.start();
}

void CLitCommands::UpdateState(QAction& action) {
    CLitCmdUI state;
    if (!m_route(GetCommandOfAction(&action), &state)) state.Enable(false);
    state.ShowIn(action);
}

int CLitCommands::FindAccelerator(const QKeyEvent& key) const {
    // Without the keypad modifier a digit on the keypad matches the same digit in the main block.
    // If two commands share a key, the lower number wins, because the map is ordered.
    const QKeySequence pressed(
        QKeyCombination(key.modifiers() & ~Qt::KeypadModifier, Qt::Key(key.key())));
    for (const auto& [command, action] : m_actions)
        if (action && action->shortcuts().contains(pressed)) return command;
    return 0;
}

void CLitCommands::LoadAccelerators(int number, bool inWindow) {
    QFile file(
        QStringLiteral("%1/accelerators/%2.txt").arg(platform::resourcesFolder()).arg(number));
    if (!file.open(QIODevice::ReadOnly)) return;
    for (const QByteArray& line : file.readAll().split('\n')) {
        // Cuts off the remark: "Ctrl+S 120 # remark" leaves two words, the key and the command.
        // Lines with any other number of words are passed over, blank ones included.
        const QByteArray text = line.left(line.indexOf('#') < 0 ? line.size() : line.indexOf('#'));
        const QList<QByteArray> words = text.simplified().split(' ');
        if (words.size() != 2) continue;
        QAction* const action = GetAction(words[1].toInt());
        // Adds to the keys the action has already, so several lines may name the same command.
        QList<QKeySequence> keys = action->shortcuts();
        keys << QKeySequence(QString::fromLatin1(words[0]));
        action->setShortcuts(keys);
        // Menus show the keys all the same.
        if (inWindow)
            m_pWindow->addAction(action);
        else
            action->setShortcutContext(Qt::WidgetShortcut);
    }
}
