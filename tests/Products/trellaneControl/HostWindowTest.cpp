#include "tests/engine/settings/UserFolder.h"
#include "tests/Products/trellaneControl/HostDocuments.h"
#include "tests/support/RealInput.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDateTime>
#include <QFileInfo>
#include <QGuiApplication>
#include <QImage>
#include <QPixmap>
#include <QProcess>
#include <QScreen>

#include <cstdlib>

namespace {

/// The example host in C, in a process of its own: driven by its commands and by the X server.
class HostWindowTest : public testing::Test {
protected:
    /// Places in the host's window: nothing and the motor in the views, the title of the second
    /// player's pane, and the host's border.
    static constexpr QPoint CORNER{60, 180}, FIRST{235, 245}, SECOND{725, 245}, PANE{640, 433},
        BORDER{5, 5};
    /// The button of the first player's pane, and the name in it.
    static constexpr QPoint PROPERTIES{234, 35}, NAME{385, 116};

    void SetUp() override {
        m_linked = m_user.path("linked.vrk");
        ASSERT_TRUE(WriteMotor(m_linked));
        ASSERT_TRUE(WriteMotor(m_user.path("motor.vrk"), "file://" + m_linked));
        const QString folder = QCoreApplication::applicationDirPath();
        m_host.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        m_host.start(folder + "/hostWindow",
                     {folder + "/libKavroPlayerControl.so", m_user.path("motor.vrk"), m_linked});
        ASSERT_TRUE(m_host.waitForStarted());
        ASSERT_TRUE(WaitForDocument(1));
        ASSERT_TRUE(WaitForDocument(2));
        QProcess search;
        search.start("xdotool", {"search", "--name", "Players in a window"});
        ASSERT_TRUE(search.waitForFinished());
        m_window = search.readAllStandardOutput().trimmed();
        ASSERT_FALSE(m_window.isEmpty());
    }

    void TearDown() override {
        if (m_host.state() == QProcess::NotRunning) return;
        m_host.kill();
        m_host.waitForFinished();
    }

    /// A part of the document can be selected, so it can leave the selection.
    bool WaitForDocument(int player, const QString& part = "Fan") {
        const QString select = QStringLiteral("select %1 ").arg(player);
        return waitForLong([&] {
            Run(select + part);
            Run(select + "Nothing");
            return Heard(QStringLiteral("%1: 5 ").arg(player) + part);
        });
    }

    static bool waitForLong(const std::function<bool()>& condition) {
        for (int attempt = 0; attempt < 6; ++attempt)
            if (waitFor(condition)) return true;
        return false;
    }

    void Read() {
        while (m_host.canReadLine())
            m_lines << QString::fromUtf8(m_host.readLine()).trimmed();
    }

    /// The host's answer: whether the call succeeded.
    bool Run(const QString& command) {
        m_host.write(command.toUtf8() + '\n');
        const auto answer = [this] {
            Read();
            return m_lines.indexOf(QRegularExpression("= .*"));
        };
        waitForLong([&] { return answer() >= 0 || m_host.state() == QProcess::NotRunning; });
        return answer() >= 0 && m_lines.takeAt(answer()) == "= 1";
    }

    /// Takes the first line that begins so, and what came before.
    bool Heard(const QString& begin) {
        Read();
        const qsizetype place =
            m_lines.indexOf(QRegularExpression('^' + QRegularExpression::escape(begin) + ".*"));
        if (place < 0) return false;
        m_lines.remove(0, place + 1);
        return true;
    }
    bool Hears(const QString& begin) {
        return waitForLong([&] { return Heard(begin); });
    }

    void Send(QPoint place, const QString& actions) {
        const QStringList move{"mousemove", "--window", m_window, QString::number(place.x()),
                               QString::number(place.y())};
        QProcess::execute("xdotool", move + actions.split(' ', Qt::SkipEmptyParts));
    }

    /// The window to which the X server sends keys.
    static QString FindReceiver() {
        QProcess focus;
        focus.start("xdotool", {"getwindowfocus", "-f"});
        focus.waitForFinished();
        return focus.readAllStandardOutput().trimmed();
    }
    /// Clicks there, and returns when keys go to the host itself, or to a player.
    bool MoveKeyboard(QPoint place, bool toHost) {
        Send(place, "click 1");
        return waitForLong([&] { return (FindReceiver() == m_window) == toHost; });
    }

    /// What is seen around this place, once it has come to rest.
    QImage Photograph(QPoint place) {
        const auto grab = [&] {
            return QGuiApplication::primaryScreen()
                ->grabWindow(WId(m_window.toULongLong()), place.x() - 80, place.y() - 80, 160, 160)
                .toImage();
        };
        QImage picture = grab();
        waitForLong([&] {
            runEvents(1000);
            return picture == std::exchange(picture, grab());
        });
        return picture;
    }

    /// Edges become smoother while a view is at rest; anything else would change more.
    static bool LooksAlike(const QImage& first, const QImage& second) {
        if (first.size() != second.size()) return false;
        int difference = 0;
        for (int y = 0; y < first.height(); ++y)
            for (int x = 0; x < first.width(); ++x)
                difference += std::abs(qGray(first.pixel(x, y)) - qGray(second.pixel(x, y)));
        return difference < 2 * first.width() * first.height();
    }

    UserFolder m_user;
    QString m_linked;
    QString m_window;
    QStringList m_lines;
    QProcess m_host;
};

} // namespace

TEST_F(HostWindowTest, players_lie_side_by_side_and_tell_the_host_what_happens) {
    // Each has its own mouse and keys.
    Send(CORNER, "click 1");
    EXPECT_TRUE(Hears("1: 8 gain"));
    // The linked document lies beside the first, and opens in its place.
    Send(FIRST, "click 1");
    EXPECT_TRUE(Hears("1: 0 " + m_linked));
    EXPECT_TRUE(Hears("1: 8 gain"));
    ASSERT_TRUE(WaitForDocument(1, "Clear cover"));
    Send(BORDER, "");
    const QImage first = Photograph(FIRST), second = Photograph(SECOND);
    Send(FIRST, "mousedown 3 sleep 0.1 mousemove_relative 40 20 sleep 0.1 "
                "mousemove_relative 40 20 sleep 0.1 mouseup 3");
    Send(BORDER, "");
    EXPECT_TRUE(waitFor([&] { return !LooksAlike(Photograph(FIRST), first); }));
    EXPECT_TRUE(LooksAlike(Photograph(SECOND), second));

    Send(SECOND, "click 1");
    EXPECT_TRUE(Hears("2: 6 "));
    EXPECT_TRUE(Hears("2: 8 gain"));
    Send(BORDER, "");
    EXPECT_TRUE(Hears("2: 7 "));
    EXPECT_TRUE(Run("select 2 Fan"));
    Send(SECOND, "key h");
    EXPECT_TRUE(Hears("2: 2 Fan"));
    // A click beside the view takes the keyboard too, wherever the pointer goes then.
    EXPECT_TRUE(MoveKeyboard(BORDER, true));
    EXPECT_TRUE(MoveKeyboard(PANE, false));
    Send(BORDER, "key ctrl+t");
    EXPECT_TRUE(Hears("2: 1 "));
    EXPECT_TRUE(MoveKeyboard(BORDER, true));
    Send(BORDER, "key x");
    EXPECT_TRUE(Hears("host: key 120"));
    EXPECT_EQ(m_lines.filter("1: "), QStringList());
}

TEST_F(HostWindowTest, keys_are_for_what_was_clicked_last) {
    Send(CORNER, "click 1");
    EXPECT_TRUE(Hears("1: 8 gain"));
    EXPECT_TRUE(Run("select 1 Fan"));
    Send(PROPERTIES, "click 1");
    Photograph(NAME);
    Send(NAME, "click --repeat 2 --delay 60 1 sleep 0.3 key 2 8 Return");
    EXPECT_TRUE(Run("select 1 Nothing"));
    ASSERT_TRUE(Hears("1: 5 28"));

    EXPECT_TRUE(Run("select 1 28"));
    EXPECT_TRUE(MoveKeyboard(BORDER, true));
    for (const QPoint place : {CORNER, NAME}) {
        Send(place, "sleep 0.3 key Delete");
        EXPECT_TRUE(Hears("host: key 65535"));
    }
    EXPECT_EQ(m_lines.filter("1: 5 "), QStringList());

    // What was typed is for the part that was selected then.
    Send(NAME, "click --repeat 2 --delay 60 1 sleep 0.3 key 3 1");
    EXPECT_TRUE(MoveKeyboard(BORDER, true));
    Send(CORNER, "click 1");
    EXPECT_TRUE(Hears("1: 5 31"));
}

TEST_F(HostWindowTest, dialogs_stay_above_the_host_and_give_the_keyboard_back) {
    const auto findLast = [](const QString& property) {
        QProcess list;
        list.start("xprop", {"-root", property});
        list.waitForFinished();
        const QByteArray number = list.readAllStandardOutput().trimmed().split(' ').last();
        return QString::number(number.toULongLong(nullptr, 0));
    };
    const auto findTopmost = [&] { return findLast("_NET_CLIENT_LIST_STACKING"); };
    Send(SECOND, "click 1");
    EXPECT_TRUE(Hears("2: 8 gain"));
    EXPECT_TRUE(Run("select 2 Fan"));
    const QString view = FindReceiver();
    Send(SECOND, "key ctrl+f");
    EXPECT_TRUE(Hears("2: 8 loose"));
    QString dialog;
    EXPECT_TRUE(waitForLong([&] { return (dialog = findTopmost()) != m_window; }));
    QProcess::execute("xdotool", {"windowactivate", "--sync", m_window});
    EXPECT_EQ(findTopmost(), dialog);

    // A message of the dialog's gives it back to that: "q was not found."
    QProcess::execute("xdotool", {"windowactivate", "--sync", dialog, "key", "q", "Return"});
    EXPECT_TRUE(waitForLong([&] { return findTopmost() != dialog; }));
    QProcess::execute("xdotool", {"key", "Return"});
    EXPECT_TRUE(waitForLong([&] { return findTopmost() == dialog; }));
    EXPECT_TRUE(waitFor([&] { return findLast("_NET_ACTIVE_WINDOW") == dialog; }));

    // The press closes the dialog, and the release comes to the view: the selection stays.
    QProcess::execute("xdotool", {"keydown", "Escape"});
    EXPECT_TRUE(waitForLong([&] { return findTopmost() == m_window && FindReceiver() == view; }));
    QProcess::execute("xdotool", {"keyup", "Escape", "key", "h"});
    EXPECT_TRUE(Hears("2: 2 Fan"));
}

TEST_F(HostWindowTest, a_player_may_go_while_it_plays_or_reads) {
    Send(SECOND, "click 1");
    EXPECT_TRUE(Hears("2: 8 gain"));
    Send(SECOND, "key ctrl+alt+Up");
    const QImage before = Photograph(FIRST);
    EXPECT_TRUE(Run("delete 2"));
    EXPECT_FALSE(Run("delete 2"));
    EXPECT_TRUE(Run("create 2"));
    EXPECT_TRUE(Run("open 2 " + m_linked));
    EXPECT_TRUE(Run("delete 2"));
    EXPECT_TRUE(Run("create 2 <CLitPropertySet/>"));
    EXPECT_TRUE(Run("open 2 " + m_linked));
    EXPECT_TRUE(WaitForDocument(2));
    EXPECT_TRUE(LooksAlike(Photograph(FIRST), before));
    EXPECT_TRUE(Run("open 1 " + m_linked));
    m_host.write("quit\n");
    EXPECT_TRUE(waitForLong([&] { return m_host.state() == QProcess::NotRunning; }));
    EXPECT_EQ(m_host.exitStatus(), QProcess::NormalExit);
    EXPECT_EQ(m_host.exitCode(), 0);
}

TEST_F(HostWindowTest, the_host_may_end_whatever_its_players_do) {
    Send(SECOND, "click 1");
    EXPECT_TRUE(Hears("2: 8 gain"));
    Send(SECOND, "key alt+Return");
    EXPECT_TRUE(Hears("2: 8 loose")); // a dialog has the keyboard
    EXPECT_TRUE(Run("destroy 1"));
    m_host.write("leave\n");
    EXPECT_TRUE(waitForLong([&] { return m_host.state() == QProcess::NotRunning; }));
    EXPECT_EQ(m_host.exitStatus(), QProcess::NormalExit);
    EXPECT_EQ(m_host.exitCode(), 0);
}

TEST_F(HostWindowTest, the_host_may_end_while_a_player_calls_it) {
    m_host.write("exit\nselect 1 Fan\nselect 1 Nothing\n");
    EXPECT_TRUE(waitForLong([&] { return m_host.state() == QProcess::NotRunning; }));
    EXPECT_EQ(m_host.exitStatus(), QProcess::NormalExit);
    EXPECT_EQ(m_host.exitCode(), 0);
}

TEST_F(HostWindowTest, whoever_has_changed_a_document_may_save_it_when_the_host_ends) {
    // What the host itself has changed is no reason to wait for somebody.
    ASSERT_TRUE(WriteMotor(m_user.path("other.vrkSce")));
    EXPECT_TRUE(Run("open 1 " + m_user.path("other.vrkSce")));
    const QDateTime former = QFileInfo(m_linked).lastModified();
    Send(SECOND, "click 1");
    EXPECT_TRUE(Hears("2: 8 gain"));
    EXPECT_TRUE(Run("select 2 Fan"));
    Send(SECOND, "key Delete");
    EXPECT_TRUE(Hears("2: 5 Fan"));
    m_host.write("leave\n");
    QString question;
    const auto findQuestion = [&question] {
        QProcess search;
        search.start("xdotool", {"search", "--onlyvisible", "--name", "^KavroPlayer$"});
        search.waitForFinished();
        question = search.readLine().trimmed();
        return !question.isEmpty();
    };
    ASSERT_TRUE(waitForLong(findQuestion));
    QProcess::execute("xdotool", {"windowactivate", "--sync", question, "key", "Return"});
    EXPECT_TRUE(waitForLong([&] { return m_host.state() == QProcess::NotRunning; }));
    EXPECT_EQ(m_host.exitStatus(), QProcess::NormalExit);
    EXPECT_NE(QFileInfo(m_linked).lastModified(), former);
}
