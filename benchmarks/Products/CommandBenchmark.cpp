// Commands on everything in a document of 10,000 parts, against one plain redraw of it, and how
// long a click on a menu waits while the program is at work.

#include "benchmarks/engine/GzipFloor.h"
#include "benchmarks/Products/OpenPlayer.h"
#include "benchmarks/support/Bench.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"
#include "gui/player/LitOGLWnd.h"
#include "Products/trellanePlayer/MainFrame.h"

#include <QApplication>
#include <QCursor>
#include <QElapsedTimer>
#include <QMenu>
#include <QMenuBar>
#include <QWindow>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include <pthread.h>

namespace {

using bench::OpenPlayer;

double MeasureSeconds(const std::function<void()>& work) {
    QElapsedTimer time;
    time.start();
    work();
    return double(time.nsecsElapsed()) * 1e-9;
}

/// Until the picture that shows what the command has done stands.
void RunAndFinish(int command) {
    OpenPlayer& player = OpenPlayer::GetInstance();
    bench::require(player.Run(command), "the command isn't there");
    player.Finish();
}

/// The slowest of hiding, showing and undoing, each in the median of several rounds.
const bench::Figure s_visibility("visibility.all", 2, [] {
    constexpr int COMMANDS[] = {COMMAND_HIDE_SELECTION, COMMAND_SHOW_ALL, COMMAND_UNDO,
                                COMMAND_UNDO};
    constexpr std::size_t ROUNDS = 5;
    OpenPlayer& player = OpenPlayer::GetInstance();
    CLitKSelectionManager& selections = *player.GetFrame().GetVornic()->GetSelectionManager();
    std::array<std::array<double, ROUNDS>, std::size(COMMANDS)> ratios;
    for (std::size_t round = 0; round < ROUNDS; ++round) {
        const double floor = MeasureSeconds([&player] { player.Redraw(); });
        selections.SelectAll();
        player.Finish();
        for (std::size_t i = 0; i < std::size(COMMANDS); ++i)
            ratios[i][round] = MeasureSeconds([&] { RunAndFinish(COMMANDS[i]); }) / floor;
        selections.Select(nullptr);
        player.Finish();
    }
    double slowest = 0;
    for (auto& command : ratios) {
        std::ranges::sort(command);
        slowest = std::max(slowest, command[ROUNDS / 2]);
    }
    return slowest;
});

const bench::Benchmark s_treeCollapse("tree.collapse", 0.5, [] {
    OpenPlayer& player = OpenPlayer::GetInstance();
    bench::require(player.Run(COMMAND_ASSEMBLY_TREE), "the tree isn't there");
    return bench::Comparison{.work =
                                 [] {
                                     RunAndFinish(COMMAND_COLLAPSE_ALL);
                                     QCoreApplication::processEvents();
                                 },
                             .floor = [&player] { player.Redraw(); },
                             .prepare =
                                 [] {
                                     RunAndFinish(COMMAND_EXPAND_ALL);
                                     QCoreApplication::processEvents();
                                 }};
});

/// Tells how long the program needs on a machine that does nothing else, however busy this one is:
/// the processor time of the thread that runs the windows, or the share of each processor in that
/// of all threads, whichever is longer.
class NeededTime {
public:
    NeededTime() { pthread_getcpuclockid(pthread_self(), &m_windows); }

    /// From any thread.
    void Start() { m_start = Read(); }
    double GetSeconds() const {
        const Times now = Read();
        return std::max(now.m_windows - m_start.m_windows,
                        (now.m_all - m_start.m_all) / std::thread::hardware_concurrency());
    }

private:
    struct Times {
        double m_windows, m_all;
    };
    Times Read() const { return {Read(m_windows), Read(CLOCK_PROCESS_CPUTIME_ID)}; }
    static double Read(clockid_t clock) {
        timespec time;
        clock_gettime(clock, &time);
        return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
    }

    clockid_t m_windows;
    Times m_start{};
};

/// Sees when a menu is painted first.
class MenuWatch : public QObject {
public:
    MenuWatch() { qApp->installEventFilter(this); }
    bool IsSeen() const { return m_bSeen; }

private:
    bool eventFilter(QObject* object, QEvent* event) override {
        m_bSeen |= event->type() == QEvent::Paint && qobject_cast<QMenu*>(object);
        return false;
    }

    bool m_bSeen = false;
};

/// Seconds from a click on a menu until it is seen, so long after the work has begun.
double MeasureMenu(const std::function<void()>& work, double delay) {
    OpenPlayer& player = OpenPlayer::GetInstance();
    QMenuBar& menus = *player.GetFrame().menuBar();
    QAction* const first = menus.actions().front();
    const QPoint place = menus.mapToGlobal(menus.actionGeometry(first).center());
    // Runs from the beginning, so that its start isn't measured.
    const std::unique_ptr<FILE, decltype(&pclose)> mouse(popen("xdotool -", "w"), &pclose);
    bench::require(mouse != nullptr, "xdotool doesn't start");
    const auto tell = [&mouse](const std::string& command) {
        std::fputs((command + '\n').c_str(), mouse.get());
        std::fflush(mouse.get());
    };
    tell("mousemove " + std::to_string(place.x()) + ' ' + std::to_string(place.y()));
    while (QCursor::pos() != place)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 10);

    const MenuWatch menu;
    NeededTime time;
    // On a thread of its own, since the work keeps this one.
    std::jthread user([&, delay] {
        std::this_thread::sleep_for(std::chrono::duration<double>(delay));
        time.Start();
        tell("click 1");
    });
    work();
    while (!menu.IsSeen())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 10);
    const double waited = time.GetSeconds();
    QApplication::activePopupWidget()->close();
    player.Finish();
    return waited;
}

/// In seconds, the longest of all.
const bench::Figure s_inputWait("input.wait", 0.25, [] {
    OpenPlayer& player = OpenPlayer::GetInstance();
    const double frame = MeasureSeconds([&player] { player.Redraw(); });
    const auto run = [&player](int command) {
        return [&player, command] {
            bench::require(player.Run(command), std::to_string(command).c_str());
        };
    };
    CLitKSelectionManager& selections = *player.GetFrame().GetVornic()->GetSelectionManager();
    selections.SelectAll();
    player.Finish();
    double longest = 0;
    for (const double moment : {0.1, 0.5, 0.9}) {
        for (const int command :
             {COMMAND_HIDE_SELECTION, COMMAND_SHOW_ALL, COMMAND_UNDO, COMMAND_REDO,
              COMMAND_RENDER_TECHNICAL, COMMAND_RENDER_SMOOTH, COMMAND_HIGH_QUALITY_RENDERING}) {
            const double waited = MeasureMenu(run(command), moment * frame);
            longest = std::max(longest, waited);
        }
    }
    return longest;
});

} // namespace
