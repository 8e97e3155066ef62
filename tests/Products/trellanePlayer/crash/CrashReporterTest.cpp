/*
 * Crashes forked copies of the test program, or a started player, and looks at what remains: the
 * log, the dump, the rescued work and the way the process ended. A forked child installs the
 * reporter and crashes, while the parent waits for it and reads the files from the user folder
 * that both share. The tests with the player drive its windows through xdotool and so need a
 * display. Builds with AddressSanitizer leave the tests out.
 */
#include "Products/trellanePlayer/crash/CrashReporter.h"

#include "Fennix/services/LitXmlLog.h"
#include "tests/engine/settings/UserFolder.h"
#include "tests/samples/SampleDocument.h"
#include "tests/support/RealInput.h"
#include "tests/support/ScriptedPrompts.h"

#include <QGuiApplication>
#include <QProcess>
#include <QScopeGuard>
#include <QScreen>
#include <QSet>
#include <QtEndian>

#include <gtest/gtest.h>

#include <csignal>
#include <cstdlib>
#include <thread>

#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>

#ifndef __SANITIZE_ADDRESS__

namespace {

// A crashed program starts itself again to show its message, and this one would run all its tests.
const bool s_isNoMessageProcess =
    qEnvironmentVariableIsSet("LIT_TEST_CRASHED") ? (_exit(0), false) : true;

// Runs out of stack when it is given a non-null pointer, as each call then passes on its own
// frame, which is never null. Reading frame[0] after the inner call keeps the recursion from
// becoming a loop.
int Descend(volatile char* above) {
    volatile char frame[512] = {};
    return above ? Descend(frame) + frame[0] : 0;
}

// Sets both limits to zero in the calling process. They outlive exec, so a player that has this as
// its child process modifier keeps them.
void AvoidCoreFiles() {
    const rlimit none{};
    setrlimit(RLIMIT_CORE, &none);
}

class CrashReporterTest : public testing::Test {
protected:
    void SetUp() override { CLitXmlLog::Instance().Open(m_user.path("Log.xml")); }
    void TearDown() override { CLitXmlLog::Instance().Close(); }

    // A file that can't be opened fails the test without ending it, and the result is then empty.
    QByteArray ReadPrivate(const QString& program, const char* suffix) const {
        QFile file(m_user.path(program + suffix));
        EXPECT_TRUE(file.open(QFile::ReadOnly)) << suffix;
        EXPECT_FALSE(file.permissions() & (QFile::ReadGroup | QFile::ReadOther));
        return file.readAll();
    }
    QString ReadLog(const QString& program) const {
        // The log is UTF-16 in the byte order of the machine, so 10 bytes give 5 characters.
        const QByteArray bytes = ReadPrivate(program, "ERRORLOG.TXT");
        return QString(reinterpret_cast<const QChar*>(bytes.constData()), bytes.size() / 2);
    }
    /// The signal in the dump's exception stream; -1 when a stream lies outside the file.
    int ReadDumpedSignal(const QString& program) const {
        // The header has the number of streams at byte 8 and the place of their directory at byte
        // 12. A directory entry takes 12 bytes: type, size and offset. An empty file gives -1, as
        // the MDMP mark is missing.
        const QByteArray dump = ReadPrivate(program, "CRASH.DMP");
        if (!dump.startsWith("MDMP")) return -1;
        const auto word = [&dump](qint64 at) {
            return qFromLittleEndian<quint32>(dump.data() + at);
        };
        int signal = -1;
        for (quint32 entry = word(12), i = 0; i < word(8); ++i, entry += 12) {
            if (word(entry + 4) + word(entry + 8) > dump.size()) return -1;
            // Type 6 is the exception stream. The thread and padding fill its first 8 bytes, and
            // the code follows, here the signal.
            if (word(entry) == 6) signal = int(word(word(entry + 8) + 8));
        }
        return signal;
    }

    UserFolder m_user;
};

} // namespace

TEST_F(CrashReporterTest, every_kind_of_crash_leaves_a_report_and_ends_by_its_signal) {
    const QString rescued = m_user.path("rescued");
    // Runs in the crashed child. The empty file proves that the rescue was called, and the second
    // crash inside it mustn't keep the report from being finished.
    const auto rescue = [&rescued](auto crash) {
        QFile(rescued).open(QFile::WriteOnly);
        // It may fail, too.
        crash();
        return rescued;
    };
    // The text is what the log must hold for this kind of crash. A write to 0x10 has to appear
    // with eight digits as 00000010, and the endless recursion has to be listed as far as frame
    // 63.
    const struct {
        void (*crash)();
        int signal;
        const char* text;
    } cases[] = {
        {[] { *reinterpret_cast<volatile int*>(0x10) = 1; }, SIGSEGV, "Write to location 00000010"},
        {[] { Descend(std::array<char, 1>().data()); }, SIGSEGV, "#63 0x"},
        {[] { reinterpret_cast<void (*)()>(0x20)(); }, SIGSEGV, "?? ?? "},
        {[] { std::abort(); }, SIGABRT, "(SIGABRT)"}};
    const QString program = QFileInfo(QCoreApplication::applicationFilePath()).fileName();
    for (const auto& test : cases) {
        SCOPED_TRACE(test.text);
        const pid_t child = fork();
        if (child == 0) {
            AvoidCoreFiles();
            // Set only in the child: a copy of this program that it starts then ends in
            // s_isNoMessageProcess, before main.
            qputenv("LIT_TEST_CRASHED", "1");
            InstallCrashReporter();
            SetCrashRescue([&] { return rescue(test.crash); });
            test.crash();
            _exit(0);
        }
        int status = 0;
        waitpid(child, &status, 0);
        EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == test.signal) << status;
        const QString log = ReadLog(program);
        for (const char* text :
             {test.text, "Stack:\r\n0x", "libQt6Core", "ERRORLOG.TXT] =====\r\n"})
            EXPECT_TRUE(log.contains(text)) << text;
        EXPECT_EQ(ReadDumpedSignal(program), test.signal);
        // Removing succeeds only if the rescue made the file, and it clears the place for the next
        // case.
        EXPECT_TRUE(QFile::remove(rescued));
    }
}

TEST_F(CrashReporterTest, work_is_rescued_by_its_own_thread_when_another_has_crashed) {
    const QString rescued = m_user.path("rescued");
    const pid_t child = fork();
    if (child == 0) {
        AvoidCoreFiles();
        qputenv("LIT_TEST_CRASHED", "1");
        InstallCrashReporter();
        // The id is taken here, on the child's main thread. The abort comes on another one, so the
        // file appears only if the rescue is brought to the main thread, which is waiting in join.
        SetCrashRescue([&rescued, thread = std::this_thread::get_id()] {
            if (std::this_thread::get_id() == thread) QFile(rescued).open(QFile::WriteOnly);
            return rescued;
        });
        std::thread([] { std::abort(); }).join();
        _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGABRT) << status;
    EXPECT_TRUE(QFile::exists(rescued));
}

TEST_F(CrashReporterTest, the_log_stays_until_the_report_program_has_taken_it) {
    const QString place = QCoreApplication::applicationDirPath() + "/KavroCrashReport";
    const auto remove = qScopeGuard([&place] { QFile::remove(place); });
    // It ends when the test lets it.
    const QString gate = m_user.path("gate");
    // Whoever opens a fifo for reading waits until somebody opens it for writing, so the script
    // below runs until the test writes to the gate.
    ASSERT_EQ(mkfifo(QFile::encodeName(gate), 0600), 0);
    QFile reporter(place);
    ASSERT_TRUE(reporter.open(QFile::WriteOnly));
    reporter.write("#!/bin/sh\nread line < \"$2/gate\"\n");
    reporter.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    reporter.close();
    CLitXmlLog& log = CLitXmlLog::Instance();
    const QString path = log.GetPath();
    const pid_t child = fork();
    if (child == 0) {
        AvoidCoreFiles();
        InstallCrashReporter();
        std::abort();
    }
    // Returns while the script still waits at the gate, so the crashed process must not wait for
    // the report program.
    waitpid(child, nullptr, 0);
    log.Open(path);
    EXPECT_NE(log.GetPath(), path);
    QFile opened(gate);
    ASSERT_TRUE(opened.open(QFile::WriteOnly));
    opened.write("\n");
    opened.close();
    EXPECT_TRUE(waitFor([&] {
        log.Open(path);
        return log.GetPath() == path;
    }));
}

TEST_F(CrashReporterTest, the_player_shows_a_box_after_it_has_gone) {
    const QString program = QCoreApplication::applicationDirPath() + "/KavroPlayer";
    const auto findWindow = [](const char* title) {
        QProcess search;
        search.start("xdotool", {"search", "--onlyvisible", "--name", title});
        search.waitForFinished();
        return QString(search.readLine().trimmed());
    };
    QProcess player;
    player.setChildProcessModifier(&AvoidCoreFiles);
    player.start(program);
    ASSERT_TRUE(waitFor([&] { return !findWindow("Kavro Vornic Player").isEmpty(); }));
    kill(pid_t(player.processId()), SIGBUS);
    player.waitForFinished(-1);
    EXPECT_EQ(player.exitStatus(), QProcess::CrashExit);

    QString box;
    // The title tells the box from the player, whose own title has a space after Kavro.
    ASSERT_TRUE(waitFor([&] { return !(box = findWindow("^KavroVornic")).isEmpty(); }));
    // Starting the player again doesn't empty the log that the box names.
    const QString log = m_user.path(".local/share/KavroVornic/KavroPlayer%1.xml");
    EXPECT_TRUE(QFile::exists(log.arg("CRASHLog")));
    EXPECT_FALSE(QFile::exists(log.arg("Log")));
    QProcess::execute("xdotool", {"windowactivate", "--sync", box, "key", "Return"});
    EXPECT_TRUE(waitFor([&] { return findWindow("^KavroVornic").isEmpty(); }));
}

TEST_F(CrashReporterTest, the_player_keeps_unsaved_work_when_it_crashes_or_is_ended) {
    const QString program = QCoreApplication::applicationDirPath() + "/KavroPlayer";
    const auto findWindow = [](const char* title) {
        return QProcess::execute("xdotool", {"search", "--onlyvisible", "--name", title}) == 0;
    };
    // Counts the colors along the middle row of the screen: a shaded model brings more than 100 of
    // them.
    const auto isModelSeen = [] {
        const QImage screen = QGuiApplication::primaryScreen()->grabWindow().toImage();
        QSet<QRgb> colors;
        for (int x = 0; x < screen.width(); ++x)
            colors.insert(screen.pixel(x, screen.height() / 2));
        constexpr int many = 100;
        return colors.size() > many;
    };
    ASSERT_TRUE(WriteSample(m_user.path("motor.vrk")));
    const QString kept = m_user.path("motor (not saved).vrk");
    constexpr int DISPLAY_GONE = 0;
    // The box that tells of a crash would lie over the next player.
    for (const int signal : {SIGTERM, DISPLAY_GONE, SIGSEGV}) {
        SCOPED_TRACE(signal);
        QProcess player;
        player.setChildProcessModifier(&AvoidCoreFiles);
        player.start(program, {m_user.path("motor.vrk")});
        ASSERT_TRUE(waitFor(isModelSeen));
        // The dialog comes when the part has gone.
        QProcess::execute(
            "xdotool", {"mousemove", "750", "500", "click", "1", "key", "Delete", "key", "ctrl+o"});
        ASSERT_TRUE(waitFor([&] { return findWindow("^Open"); }));
        // Real crashes don't come while a library holds its locks, which a signal from outside may.
        const auto getTime = [&player] {
            // Fields 14 and 15 are the user and system time of the process, which are 13 and 14
            // when counted from 0. Splitting at spaces works because the program's name has none.
            QFile stat(QStringLiteral("/proc/%1/stat").arg(player.processId()));
            return stat.open(QFile::ReadOnly) ? stat.readAll().split(' ').mid(13, 2)
                                              : QByteArrayList();
        };
        EXPECT_TRUE(waitFor([&] {
            const QByteArrayList before = getTime();
            runEvents(200);
            return getTime() == before;
        }));
        if (signal == DISPLAY_GONE)
            QProcess::execute("xdotool", {"search", "--name", "^Open", "windowkill"});
        else
            kill(pid_t(player.processId()), signal);
        player.waitForFinished(-1);
        // Only the segmentation fault counts as a crash. The other two ends are normal exits, and
        // they have to keep the work as well.
        EXPECT_EQ(player.exitStatus() == QProcess::CrashExit, signal == SIGSEGV);
        EXPECT_TRUE(QFile::remove(kept));
        QFile recent(m_user.path(".config/KavroVornic/Software/Quillon Merquel/KavroVornic/"
                                 "Kavro Player/Recent File List/@values"));
        EXPECT_TRUE(recent.open(QFile::ReadOnly));
        EXPECT_TRUE(recent.readAll().startsWith("File1=text:" + QFile::encodeName(kept)));
        recent.remove();
    }
    ASSERT_TRUE(waitFor([&] { return findWindow("^KavroVornic"); }));
    QProcess::execute("xdotool", {"key", "Return"});
    EXPECT_TRUE(waitFor([&] { return !findWindow("^KavroVornic"); }));
}

TEST_F(CrashReporterTest, the_message_lists_only_files_that_were_written) {
    ScriptedPrompts prompts;
    EXPECT_FALSE(ShowCrashMessage({"a.vrk"}));
    // The dump is reported as failed here, so it gets a message of its own and is missing from the
    // list of files in the second one.
    EXPECT_TRUE(ShowCrashMessage({"--crash-message", "no-dump", "/kept", "/log", "/dump", "/xml"}));
    ASSERT_EQ(prompts.texts.size(), 2);
    EXPECT_TRUE(prompts.texts[0].startsWith("Error creating dump file\n/dump."));
    EXPECT_TRUE(prompts.texts[1].contains("file(s):\n\n/log\n/xml\n\n"));
    EXPECT_TRUE(prompts.texts[1].endsWith("/kept"));
}

#endif
