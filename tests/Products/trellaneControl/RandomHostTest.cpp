/*
 * Runs two embedded players side by side in one window and lets randomly timed work hit them while
 * they are busy. A step schedules two host calls and the next step, and then starts something that
 * may block, such as a modal dialog or a drag. The event loop of that dialog keeps the timers
 * going, so calls, further steps and the closing of dialogs land in the middle of it. The test
 * body prepares the folder the players work in, and unpacks the documents found there at the end.
 */
#include "engine/commands/LitCommandIds.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "gui/player/LitOGLWnd.h"
#include "gui/player/LitPWEmbedFrameWnd.h"
#include "platform/Prompts.h"
#include "Products/trellaneControl/KavroPlayerControl.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/Products/trellaneControl/HostDocuments.h"
#include "tests/support/RealInput.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDialog>
#include <QMainWindow>
#include <QProcess>
#include <QTimer>

#include <random>

namespace {

/// A program that does anything with its two players at any time, whatever they are just doing. The
/// same seed draws the same.
class RandomHost : public QObject {
public:
    RandomHost(int seed, int steps, const UserFolder& user)
        : m_random(unsigned(seed)), m_nSteps(steps), m_user(user) {
        // The window owns its central widget, which owns the panes, so nothing here is deleted by
        // hand.
        auto* const ground = new QWidget;
        m_window.setCentralWidget(ground);
        m_window.resize(1100, 700);
        for (int i = 0; i < 2; ++i) {
            m_panes[i] = new QWidget(ground);
            // The panes start at x = 10 and x = 550 and are 530 wide, which leaves a gap of 10
            // between them.
            m_panes[i]->setGeometry(10 + i * 540, 10, 530, 680);
        }
    }

    // A failing assertion leaves only this method; the caller still puts back the prompt responder
    // and the current folder.
    void Run() {
        ASSERT_TRUE(showActive(m_window));
        for (QWidget* const pane : m_panes) {
            ASSERT_TRUE(vrkCreateGUI(pane->winId(), nullptr));
            // The bare name is found because the test has made the user folder the current one.
            ASSERT_TRUE(Open(*pane, "motor.vrk"));
        }
        // The first step waits a second, while LeaveDialogs starts its own chain of 300 ms at
        // once.
        QTimer::singleShot(1000, this, &RandomHost::Step);
        LeaveDialogs();
        QApplication::exec();
        // Call may have deleted the player of a pane before, so this can be a second deletion.
        for (QWidget* const pane : m_panes)
            vrkDeleteGUI(pane->winId());
    }

private:
    // The cast keeps the modulo unsigned, so the result lies in 0 to count - 1; count must be
    // above zero.
    int Draw(int count) { return int(m_random() % unsigned(count)); }
    QWidget& DrawPane() { return *m_panes[Draw(2)]; }
    static bool Open(QWidget& pane, const QString& name) {
        return vrkSetFileName(pane.winId(), name.toStdWString().c_str());
    }
    // Searches direct children only. It gives null for a pane without a player, for instance after
    // vrkDeleteGUI, so callers have to check.
    static CLitPWEmbedFrameWnd* FindFrame(const QWidget& pane) {
        for (QObject* const child : pane.children())
            if (auto* const frame = dynamic_cast<CLitPWEmbedFrameWnd*>(child)) return frame;
        return nullptr;
    }

    // Starting with 2 steps, this works twice, and the third run finds 0 and ends the event loop.
    void Step() {
        if (m_nSteps-- == 0) return QCoreApplication::exit();
        for (int i = 0; i < 2; ++i)
            QTimer::singleShot(Draw(300), this, &RandomHost::Call);
        // The timers are set before Work, because Work may not return until a dialog is closed.
        // The calls fall within 300 ms and the next step at 500 ms or later, so both can come
        // while the dialog is open.
        QTimer::singleShot(500 + Draw(200), this, &RandomHost::Step);
        Work();
    }

    /// These wait for the user, or for an end.
    void Work() {
        static constexpr int commands[] = {COMMAND_SAVE_AS,
                                           COMMAND_SAVE,
                                           COMMAND_DOCUMENT_PROPERTIES,
                                           COMMAND_APPLICATION_PREFERENCES,
                                           COMMAND_PRINT,
                                           COMMAND_PRINT_ALL_VIEWS,
                                           COMMAND_PRINT_PREVIEW,
                                           COMMAND_PRINT_SETUP,
                                           COMMAND_SAVE_IMAGE_AS,
                                           COMMAND_CHOOSE_VIEW,
                                           COMMAND_ABOUT,
                                           COMMAND_PLAY};
        QWidget& pane = DrawPane();
        // The 12 commands take the kinds 0 to 12 - 1; of the two extra kinds, 12 drags in the
        // scene and 13 in the panes below.
        const int kind = Draw(int(std::size(commands)) + 2);
        // Printed before the work starts, so after a crash or a hang the last lines tell what was
        // going on.
        std::fprintf(stderr, "%d: work %d\n", m_nSteps, kind);
        if (kind >= int(std::size(commands)))
            Drag(pane, kind % 2 == 0);
        else if (CLitPWEmbedFrameWnd* const frame = FindFrame(pane))
            frame->GetCommands().Run(commands[kind]);
    }

    /// Of the scene, or in the panes below it.
    static void Drag(const QWidget& pane, bool scene) {
        const QPoint place = pane.mapToGlobal(QPoint(260, scene ? 250 : 640));
        // The process is detached so that events are still handled while the button is down. It
        // stays down for about 0.6 s, long enough for calls to arrive during the drag.
        QProcess::startDetached(
            "xdotool", QStringLiteral("mousemove %1 %2 mousedown 1 mousemove_relative 30 10 "
                                      "sleep 0.3 mousemove_relative 30 10 sleep 0.3 mouseup 1")
                           .arg(place.x())
                           .arg(place.y())
                           .split(u' '));
    }

    void Call() {
        QWidget& pane = DrawPane();
        const std::uintptr_t host = pane.winId();
        const int kind = Draw(8);
        std::fprintf(stderr, "%d: call %d\n", m_nSteps, kind);
        switch (kind) {
        case 0:
            vrkDeleteGUI(host);
            break;
        case 1:
        case 2:
            // Creation goes on to opening a document, as a host would do it; kinds 3 and 4 open
            // one in whatever the pane holds.
            vrkCreateGUI(host, Draw(2) ? L"<Settings><UseGUIThread Value=\"1\"/></Settings>"
                                       : L"<Settings/>");
            [[fallthrough]];
        case 3:
        case 4: {
            static const char* const names[] = {"motor.vrk", "other.vrk", "missing.vrk", ""};
            const QString name = names[Draw(4)];
            Open(pane, name.isEmpty() ? name : m_user.path(name));
            break;
        }
        case 5:
            vrkSetSelection(host, L"Fan");
            break;
        case 6:
            vrkMoveWindow(host, 0, 0, 200 + Draw(300), 200 + Draw(400));
            break;
        case 7:
            // Saving needs a player that has a view and is not still opening. Only three target
            // names exist, so later saves overwrite earlier ones.
            if (const CLitPWEmbedFrameWnd* const frame = FindFrame(pane);
                frame && frame->GetView() && !frame->IsOpening())
                frame->GetView()->SaveDocumentAs(m_user.path("saved%1.vrk").arg(Draw(3)));
            break;
        }
    }

    void LeaveDialogs() {
        // Set again first, since accepting a dialog or stopping a player may itself take a while.
        QTimer::singleShot(300, this, &RandomHost::LeaveDialogs);
        if (QWidget* const menu = QApplication::activePopupWidget())
            menu->close();
        else if (auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget()))
            Draw(3) ? dialog->reject() : dialog->accept();
        // Also ends what no dialog shows, such as playing.
        for (const QWidget* const pane : m_panes)
            if (CLitPWEmbedFrameWnd* const frame = FindFrame(*pane))
                frame->GetCommands().Run(COMMAND_STOP);
    }

    std::mt19937 m_random;
    int m_nSteps;
    const UserFolder& m_user;
    QMainWindow m_window;
    QWidget* m_panes[2] = {};
};

/// The parameter is the seed.
class RandomHostTest : public testing::TestWithParam<int> {};

} // namespace

INSTANTIATE_TEST_SUITE_P(Seeds, RandomHostTest, testing::Range(1, 4));

TEST_P(RandomHostTest, players_take_anything_at_any_time) {
    const UserFolder user;
    ASSERT_TRUE(WriteMotor(user.path("motor.vrk")));
    ASSERT_TRUE(WriteMotor(user.path("other.vrk")));
    const QString folder = QDir::currentPath();
    QDir::setCurrent(user.path({}));
    qputenv("CUPS_SERVER", "none"); // no paper
    // Questions come as dialogs.
    platform::PromptResponder* const responder = platform::setPromptResponder(nullptr);
    // An unset variable reads as 0, which means 25 steps and the plain seeds 1 to 3; LIT_SEED=10
    // would run 11 to 13.
    const int wanted = qEnvironmentVariableIntValue("LIT_STEPS");
    RandomHost(GetParam() + qEnvironmentVariableIntValue("LIT_SEED"), wanted > 0 ? wanted : 25,
               user)
        .Run();
    platform::setPromptResponder(responder);
    QDir::setCurrent(folder);

    // What was saved is whole, and nothing else is left.
    for (const QString& name : QDir(user.path({})).entryList({"*.vrk*"}, QDir::Files)) {
        const QTemporaryDir unpacked;
        CLitVRKReader::ResourceMap resources;
        // The pattern also takes names that go on after .vrk, so a partly written leftover fails
        // here.
        EXPECT_EQ(CLitVRKReader::Unpack(user.path(name), unpacked.path(), {}, resources),
                  CLitVRKReader::LIT_UNPACKED)
            << name.toStdString();
    }
}
