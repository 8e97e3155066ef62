/*
 * Sends random mouse and keyboard input to a running player, to see that it neither crashes nor
 * gets stuck in a dialog. One test just starts this program again in a process of its own, where
 * the disabled test does the work. Hands draws events from a seed and RealUser sends them; from
 * time to time LeaveDialogs closes whatever asks something and a random command of the window is
 * run. The code that acts as the user looks at widgets only inside See and WaitUntil. When the
 * window gets closed, the player is started again until enough events are done.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/storage/package/LitVRKPackage.h"
#include "gui/player/LitOGLWnd.h"
#include "platform/Input.h"
#include "Products/trellanePlayer/MainFrame.h"
#include "Products/trellanePlayer/TrellanePlayerApp.h"
#include "samples/showcase/Showcase.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/Products/trellanePlayer/RealUser.h"
#include "tests/samples/DocumentSpoiler.h"
#include "tests/samples/SampleDocument.h"

#include <QAction>
#include <QApplication>
#include <QDir>
#include <QFileDialog>
#include <QProcess>
#include <QTimer>

#include <random>

#include <gtest/gtest.h>

namespace {

/// Hands on mouse and keyboard without any idea. The same seed does the same.
class Hands {
public:
    explicit Hands(unsigned seed) : m_random(seed) {}

    // Gives 0 to below - 1, so below must be greater than 0. The numbers of std::mt19937 are fixed
    // by the standard, unlike the results of the standard distributions, so a seed draws the same
    // with another library.
    int Draw(int below) { return int(m_random() % unsigned(below)); }

    // The list must not be empty. The result refers into the list, so one taken from a temporary
    // has to be used within the same expression, as happens with the held keys in Act.
    template <class List>
    const auto& Choose(const List& list) {
        return list[std::size_t(Draw(int(std::size(list))))];
    }

    /// One or a few events of xdotool.
    QStringList Act(const QRect& window, bool isDialog) {
        // An entry that stands here twice, such as ctrl+z, is drawn twice as often. The row of
        // nines is a single event that types several keys. Adding or removing an entry changes
        // what a given seed does.
        static const char* const keys[] = {"ctrl+z",
                                           "ctrl+z",
                                           "ctrl+y",
                                           "ctrl+t",
                                           "ctrl+c",
                                           "ctrl+v",
                                           "ctrl+x",
                                           "ctrl+m",
                                           "ctrl+f",
                                           "ctrl+alt+Left",
                                           "ctrl+alt+Right",
                                           "ctrl+alt+Up",
                                           "ctrl+alt+Down",
                                           "ctrl+alt+shift+Up",
                                           "ctrl+shift+Left",
                                           "ctrl+shift+Right",
                                           "ctrl+shift+Up",
                                           "ctrl+shift+Down",
                                           "alt+Left",
                                           "alt+Right",
                                           "alt+Up",
                                           "alt+Down",
                                           "F3",
                                           "Escape",
                                           "Escape",
                                           "Tab",
                                           "Return",
                                           "Delete",
                                           "space",
                                           "Left",
                                           "Right",
                                           "Up",
                                           "Down",
                                           "Home",
                                           "End",
                                           "Prior",
                                           "Next",
                                           "a",
                                           "f",
                                           "h",
                                           "s",
                                           "x",
                                           "y",
                                           "z",
                                           "plus",
                                           "minus",
                                           "1",
                                           "5",
                                           "BackSpace",
                                           "ctrl+a",
                                           "9 9 9 9 9 9 9 9 9 9 9",
                                           "ctrl+s",
                                           "ctrl+o"};
        const int button = Draw(3) + 1;
        switch (Draw(10)) {
        case 0:
        case 1:
        case 2:
            return {Move(window, isDialog)};
        case 3:
            return {Move(window, isDialog), QStringLiteral("click %1").arg(button)};
        case 4:
            return {QStringLiteral("click %1").arg(4 + Draw(2))};
        case 5:
            // What is held may be let go much later, or never.
            return {Choose(std::array{"keydown shift", "keyup shift", "keydown ctrl", "keyup ctrl",
                                      "keydown alt", "keyup alt"})};
        case 6:
            return {QStringLiteral("key --clearmodifiers ") + Choose(keys)};
        case 7:
            return {QStringLiteral("click --repeat 2 --delay 20 %1").arg(button)};
        default:
            // Press, two moves and release. In one of eight cases the release draws a button of
            // its own, which may leave the pressed one down.
            return {QStringLiteral("mousedown %1").arg(button), Move(window, isDialog),
                    Move(window, isDialog),
                    QStringLiteral("mouseup %1").arg(Draw(8) ? button : Draw(3) + 1)};
        }
    }

private:
    /// In the main window mostly in the 3D view, to which the middle belongs.
    QString Move(const QRect& window, bool isDialog) {
        // In the main window a width of 800 gives 200 to 599 in three of four cases and 0 to 799
        // otherwise; a dialog is covered evenly. Half the size must not be 0, because Draw divides
        // by it.
        const auto draw = [&](int size) {
            return !isDialog && Draw(4) ? size / 4 + Draw(size / 2) : Draw(size);
        };
        return QStringLiteral("mousemove %1 %2")
            .arg(window.x() + draw(window.width()))
            .arg(window.y() + draw(window.height()));
    }

    std::mt19937 m_random;
};

/// Files of the person who runs the test are safe from those hands.
class FileKeeper : public QObject {
public:
    explicit FileKeeper(const QString& folder) : m_folder(folder) {
        qApp->installEventFilter(this);
    }

private:
    // Catches a file dialog as it is shown. Read-only keeps it from renaming, deleting or creating
    // anything, and entering a folder outside m_folder leads back there. Returning false lets the
    // event go on to the dialog.
    bool eventFilter(QObject* object, QEvent* event) override {
        auto* const dialog =
            event->type() == QEvent::Show ? qobject_cast<QFileDialog*>(object) : nullptr;
        if (!dialog) return false;
        dialog->setOption(QFileDialog::ReadOnly);
        connect(dialog, &QFileDialog::directoryEntered, dialog,
                [this, dialog](const QString& path) {
                    if (!path.startsWith(m_folder)) dialog->setDirectory(m_folder);
                });
        return false;
    }

    const QString m_folder;
};

// Act may leave keys and buttons down. A held Ctrl, for example, would turn the Escape of
// LeaveDialogs into another shortcut.
void LetGo(RealUser& user) {
    user.Do({"keyup shift", "keyup ctrl", "keyup alt", "mouseup 1", "mouseup 2", "mouseup 3"});
}

bool WriteShowcase(const QString& path, const QString& folder) {
    const LitRef<CLitVornic> core = MakeDocument();
    MakeShowcase(*core, folder);
    return core->GetIOManager()->SaveByExtension({}, path, {});
}

/// The same with other values, references and places of its elements.
bool WriteHostileShowcase(const QString& path, const QString& folder, unsigned seed) {
    const QTemporaryDir unpacked;
    CLitVRKReader::ResourceMap resources;
    if (!WriteShowcase(path, folder) ||
        CLitVRKReader::Unpack(path, unpacked.path(), {}, resources) != CLitVRKReader::LIT_UNPACKED)
        return false;
    const QString document = unpacked.filePath("product.vrkXml");
    QFile file(document);
    if (!file.open(QFile::ReadWrite)) return false;
    const QByteArray spoiled = DocumentSpoiler(seed).Spoil(file.readAll());
    // After readAll the position is at the end. Emptying the file brings it back to 0, so the
    // spoiled text replaces the old one instead of following it.
    file.resize(0);
    file.write(spoiled);
    file.close();
    return CLitVRKWriter().Write(path, unpacked.filePath("product.vrkGeom"), document, {});
}

/// Lets the program catch up, and presses Escape for whatever asks something. False when that
/// doesn't help.
bool LeaveDialogs(RealUser& user) {
    // A question may have a list open, and more questions behind it.
    for (int i = 0; i < 20; ++i) {
        user.WaitUntil([] { return !platform::actionWaiting(); });
        if (!user.See([] { return QApplication::activeModalWidget(); })) return true;
        LetGo(user);
        user.Do({"key Escape", "sleep 0.3"});
    }
    user.TakePicture("dialog");
    return false;
}

/// The parameter is the seed.
class LongRandomInputTest : public testing::TestWithParam<int> {};

} // namespace

// 20,000 events, side by side.
INSTANTIATE_TEST_SUITE_P(Long, LongRandomInputTest, testing::Range(0, 4));

// In a process of its own: the settings that it changes would stay for the tests that follow.
TEST_P(LongRandomInputTest, nothing_that_people_do_breaks_the_player) {
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    // The filter leaves a single test, which Google Test gives to shard 0. With an inherited shard
    // index of 1 the child would run nothing and still exit with 0.
    environment.remove("GTEST_TOTAL_SHARDS");
    environment.remove("GTEST_SHARD_INDEX");
    QProcess program;
    program.setProcessEnvironment(environment);
    program.setProcessChannelMode(QProcess::ForwardedChannels);
    program.start(QCoreApplication::applicationFilePath(),
                  {QStringLiteral("--gtest_filter=*DISABLED_acts_at_random/%1").arg(GetParam()),
                   "--gtest_also_run_disabled_tests"});
    // Waits without a limit, as the default would give up after 30 seconds. A crash shows in the
    // exit status, a failed expectation in the exit code.
    ASSERT_TRUE(program.waitForFinished(-1));
    EXPECT_EQ(program.exitStatus(), QProcess::NormalExit);
    EXPECT_EQ(program.exitCode(), 0);
}

// What the one above starts.
TEST_P(LongRandomInputTest, DISABLED_acts_at_random) {
    constexpr int ACTIONS_A_LOOK = 12;
    const int wanted = qEnvironmentVariableIntValue("LIT_EVENTS");
    const int count = wanted ? wanted : 5'000; // some minutes
    // Seeds 0 and 2 open the plain sample, 1 the showcase and 3 the spoiled one. LIT_SEED shifts
    // them: with 4 the seeds are 4 to 7, which means the same kinds of files with other events.
    const int seed = GetParam() + qEnvironmentVariableIntValue("LIT_SEED");
    const UserFolder home;
    const QString sample = home.path("sample.vrk"), open = home.path("open.vrk");
    ASSERT_TRUE(seed % 2 == 0   ? WriteSample(sample)
                : seed % 4 == 1 ? WriteShowcase(sample, home.path({}))
                                : WriteHostileShowcase(sample, home.path({}), unsigned(seed)));
    const QString folder = QDir::currentPath();
    QDir::setCurrent(home.path({}));
    const FileKeeper keeper(home.path({}));
    qputenv("CUPS_SERVER", "none"); // no paper either

    Hands hands{unsigned(seed)};
    int done = 0, starts = 0;
    // Closing the window is one of the things that people do.
    while (done < count) {
        ++starts;
        // QFile::copy doesn't replace an existing file, and the player may have saved over the
        // last copy.
        QFile::remove(open);
        QFile::copy(sample, open);
        CtrellanePlayerApp player;
        ASSERT_TRUE(player.InitInstance({open}));
        CMainFrame& frame = *player.GetMainFrame();
        RealUser::Run([&](RealUser& user) {
            ASSERT_TRUE(user.WaitUntil([&] {
                return frame.GetView() &&
                       (frame.isActiveWindow() || QApplication::activeModalWidget());
            }));
            while (done < count) {
                // The last one is at fault when the program ends here.
                std::fprintf(stderr, "seed %d, event %d\n", seed, done);
                QRect window;
                bool isDialog = false;
                std::vector<int> commands;
                const bool open = user.See([&] {
                    const QWidget* const dialog = QApplication::activeModalWidget();
                    isDialog = dialog;
                    window = dialog ? dialog->geometry() : frame.geometry();
                    for (const QAction* const action : frame.findChildren<QAction*>())
                        if (const int command = GetCommandOfAction(action))
                            commands.push_back(command);
                    return frame.isVisible();
                });
                if (!open) break;
                // Sorted, so that a seed chooses the same command whatever order the actions are
                // found in. A command with two actions stays in twice and is chosen twice as
                // often.
                std::sort(commands.begin(), commands.end());
                QStringList events;
                for (int i = 0; i < ACTIONS_A_LOOK; ++i) {
                    const QStringList next = hands.Act(window, isDialog);
                    events += next;
                    // Counts events and not actions: a drag has four, so one look adds between 12
                    // and 48.
                    done += int(next.size());
                }
                user.Do(events);
                // In a dialog, three of four looks go on with it, which gives the hands time to do
                // something there before Escape closes it.
                if (isDialog && hands.Draw(4)) continue;
                ASSERT_TRUE(LeaveDialogs(user)) << "seed " << seed << ", event " << done;
                // Not in the middle of what the program does, as a click on a button.
                const int command = hands.Choose(commands);
                // The timer just queues the command, so See is over before it runs, even when the
                // command opens a dialog that waits for an answer.
                user.See([&] {
                    QTimer::singleShot(1, &frame,
                                       [&frame, command] { frame.GetCommands().Run(command); });
                });
                ++done;
            }
            LetGo(user);
        });
        player.ExitInstance();
        // An ASSERT inside Run leaves only the lambda it stands in, so the outer loop has to check
        // for failures itself or it would start the player again.
        if (HasFailure()) break;
    }
    QDir::setCurrent(folder);
    std::printf("%d events, %d starts\n", done, starts);
}
