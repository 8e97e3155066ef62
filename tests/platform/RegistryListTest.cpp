#include "platform/RegistryList.h"
#include "tests/engine/settings/UserFolder.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QStandardPaths>

TEST(RegistryListTest, WhatComesWhileTheSettingsAreAwayJoinsTheListThatComesBack) {
    const UserFolder user;
    const platform::RegistryList list(platform::RegistryKey::currentUser().subkey("Lists"), "File",
                                      1, 3);
    list.save({"b", "a", "c"});
    const QString settings =
        QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation);
    const QString away = user.path("away");
    ASSERT_TRUE(QDir().rename(settings, away));
    ASSERT_TRUE(QFile::link("/proc/none", settings));
    EXPECT_EQ(list.load(), QStringList());
    list.save({"a"});
    EXPECT_EQ(list.load(), QStringList("a"));
    ASSERT_TRUE(QFile::remove(settings) && QDir().rename(away, settings));
    const QStringList whole{"a", "b", "c"};
    EXPECT_EQ(list.load(), whole);
    EXPECT_EQ(list.entry(1), "b");
    list.save({"d", "a", "b"});
    EXPECT_EQ(list.load(), (QStringList{"d", "a", "b"}));
}
