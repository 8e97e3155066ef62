/*
 * Starts the player as a process of its own on a document, with an outdated install folder in the
 * user's settings, and waits until that settings file names the folder above the program's own.
 */
#include "tests/engine/settings/UserFolder.h"
#include "tests/support/RealInput.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <QProcess>

TEST(UpdatedPlayerTest, help_is_looked_for_beside_it_also_when_it_opens_a_document) {
    const UserFolder user;
    const QString program = QCoreApplication::applicationDirPath() + "/KavroPlayer";
    const QString settings =
        ".config/KavroVornic/Software/Quillon Merquel/KavroVornic/Preferences/@values";
    user.write(settings, "PathFolderInstallPlayers=text:/opt/removed\n");
    QProcess player;
    player.start(program, {user.path("pump.vrk")});
    EXPECT_TRUE(waitFor([&] {
        QFile file(user.path(settings));
        return file.open(QFile::ReadOnly) &&
               file.readAll().contains(QFileInfo(QFileInfo(program).path()).path().toUtf8());
    }));
    // The player is left running by the wait, so it is ended here and waited for before QProcess
    // goes.
    player.kill();
    player.waitForFinished();
}
