/*
 * Runs the real player as a separate process without a session bus address, and checks that its
 * window appears and that a decoy dbus-launch was not run.
 */
#include "tests/engine/settings/UserFolder.h"
#include "tests/support/RealInput.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QFile>
#include <QProcess>

TEST(MessageBusTest, the_player_starts_without_one_and_launches_none) {
    const UserFolder user;
    // When run, the script leaves a file named after itself plus .called, which the last check
    // looks for.
    user.write("dbus-launch", "#!/bin/sh\ntouch \"$0.called\"\n");
    QFile::setPermissions(user.path("dbus-launch"), QFile::ReadOwner | QFile::ExeOwner);
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.remove("DBUS_SESSION_BUS_ADDRESS");
    environment.insert("XDG_RUNTIME_DIR", user.path({}));
    // The folder comes first in PATH, so the decoy is found before an installed dbus-launch.
    environment.insert("PATH", user.path({}) + ':' + environment.value("PATH"));
    QProcess player;
    player.setProcessEnvironment(environment);
    player.start(QCoreApplication::applicationDirPath() + "/KavroPlayer", QStringList());
    EXPECT_TRUE(waitFor([] {
        QProcess search;
        search.start("xdotool", {"search", "--onlyvisible", "--name", "Player"});
        search.waitForFinished();
        return !search.readAllStandardOutput().isEmpty();
    }));
    player.kill();
    player.waitForFinished();
    EXPECT_FALSE(QFile::exists(user.path("dbus-launch.called")));
}
