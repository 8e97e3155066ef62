#include "platform/Registry.h"
#include "tests/support/SmallDisk.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QScopeGuard>
#include <QStandardPaths>
#include <QTemporaryDir>

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

using platform::RegistryBatch;
using platform::RegistryKey;
using platform::RegistryValue;

namespace {

class RegistryTest : public ::testing::Test {
protected:
    void SetUp() override {
        qputenv("XDG_CONFIG_DIRS", QFile::encodeName(folder.filePath("machine")));
        user.remove();
    }
    void TearDown() override {
        user.remove();
        qunsetenv("XDG_CONFIG_DIRS");
    }

    QString valuesFile() const {
        return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) +
               "/KavroVornic/" + user.path() + "/@values";
    }

    QTemporaryDir folder;
    // Tests run side by side.
    const RegistryKey user =
        RegistryKey::currentUser().subkey(QString("Registry test %1").arg(getpid()));
};

TEST_F(RegistryTest, ValuesKeepTheirKindAndContent) {
    const std::pair<QString, RegistryValue> cases[] = {
        {"Number", 4294967295u},
        {"Empty", QString()},
        {"a=b\\c", QString("C:\\new\\x=1\r\nsecond line")},
        {QString::fromUtf8("Größe"), QString::fromUtf8("漢字 🙂")},
        {"Bytes", QByteArray("\0\1\xff\n", 4)},
    };
    for (const auto& [name, value] : cases)
        EXPECT_TRUE(user.setValue(name, value));
    // A second program has only the file.
    const pid_t reader = fork();
    if (reader == 0) {
        QFile file(valuesFile());
        file.open(QIODevice::ReadWrite);
        const QByteArray content = file.readAll();
        file.seek(0);
        file.write(content + "More=text:x\n");
        file.close();
        _exit(0);
    }
    waitpid(reader, nullptr, 0);
    EXPECT_EQ(user.text("More"), "x");
    for (const auto& [name, value] : cases)
        EXPECT_EQ(user.value(name), value) << qPrintable(name);
    EXPECT_EQ(user.valueNames().size(), 6);
    EXPECT_FALSE(user.text("Number"));
    EXPECT_EQ(RegistryValue(0x00420041u).asText(), "AB");
}

TEST_F(RegistryTest, KeysFormATreeThatNoNameLeaves) {
    const RegistryKey child = user.subkey("Players\\GuiSettings");
    const RegistryKey machine = RegistryKey::localMachine().subkey(child.path());
    EXPECT_FALSE(child.exists());
    child.setValue("Width", 300u);
    EXPECT_TRUE(user.subkey("Players").exists());
    EXPECT_FALSE(user.number("Width"));
    user.subkey("..\\a/b\\..\\..").setValue("Width", 1u);
    EXPECT_EQ(user.subkey("..\\a/b\\..\\..").number("Width"), 1u);
    EXPECT_FALSE(machine.exists());
    EXPECT_TRUE(machine.setValue("Width", 400u));
    EXPECT_EQ(child.number("Width"), 300u);

    EXPECT_TRUE(child.removeValue("Width"));
    EXPECT_FALSE(child.removeValue("Width"));
    EXPECT_TRUE(user.remove());
    EXPECT_FALSE(user.subkey("..").exists());
    EXPECT_FALSE(user.remove());
}

TEST_F(RegistryTest, SettingsOfTheMachineComeFromAllItsFoldersAndTheFirstCountsMost) {
    const RegistryKey key = RegistryKey::localMachine().subkey("Viewer");
    key.setValue("Language", QString("DEU"));
    key.setValue("Undo", 20u);
    key.subkey("Pages").create();
    qputenv("XDG_CONFIG_DIRS",
            QFile::encodeName(folder.filePath("site") + "::" + folder.filePath("machine")));
    key.setValue("Undo", 50u);
    EXPECT_EQ(key.text("Language"), "DEU");
    EXPECT_EQ(key.number("Undo"), 50u);
    EXPECT_EQ(key.valueNames(), (QStringList{"Undo", "Language"}));
    EXPECT_EQ(key.subkeyNames(), QStringList{"Pages"});
    EXPECT_TRUE(key.subkey("Pages").exists());
}

TEST_F(RegistryTest, ABatchIsSavedOnceAtItsEndAndSeenBefore) {
    user.setValue("Old", 1u);
    {
        const RegistryBatch batch;
        user.setValue("New", 2u);
        user.removeValue("Old");
        EXPECT_EQ(user.number("New"), 2u);
        EXPECT_FALSE(user.number("Old"));
        EXPECT_EQ(user.valueNames(), QStringList{"New"});
        QFile file(valuesFile());
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        EXPECT_EQ(file.readAll(), "Old=number:1\n");
    }
    QFile file(valuesFile());
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), "New=number:2\n");
}

TEST_F(RegistryTest, TwoProgramsLoseNothingOfEachOther) {
    constexpr int programs = 3, each = 30;
    std::vector<pid_t> children;
    for (int program = 0; program < programs; ++program) {
        children.push_back(fork());
        if (children.back() != 0) continue;
        for (int i = 0; i < each; ++i)
            user.setValue(QString("%1.%2").arg(program).arg(i), std::uint32_t(i));
        _exit(0);
    }
    for (const pid_t child : children)
        waitpid(child, nullptr, 0);
    EXPECT_EQ(user.valueNames().size(), programs * each);
}

TEST_F(RegistryTest, DamageCostsOnlyWhatItHits) {
    user.setValue("A", 1u);
    user.subkey("Below").setValue("B", 2u);
    QFile file(valuesFile());
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(QByteArray("A=numb\n\xff\xfe\0\0garbage\nC=number:12x\nD=text:kept\n=\n", 46));
    file.close();
    EXPECT_FALSE(user.value("A"));
    EXPECT_FALSE(user.value("C"));
    EXPECT_EQ(user.text("D"), "kept");
    EXPECT_EQ(user.subkey("Below").number("B"), 2u);
    EXPECT_TRUE(user.setValue("A", 3u));
    EXPECT_EQ(user.valueNames(), (QStringList{"A", "D"}));
}

TEST_F(RegistryTest, AFullDiskLeavesTheOldValues) {
    ASSERT_TRUE(user.setValue("A", 1u));
    {
        const SmallDisk disk(20);
        EXPECT_FALSE(user.setValue("B", QString(100, 'x')));
    }
    EXPECT_EQ(user.valueNames(), QStringList{"A"});
    EXPECT_EQ(user.number("A"), 1u);
}

TEST_F(RegistryTest, WhatCannotBeReadForAMomentIsNotLost) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "The sanitizers have to open files, too.";
#endif
    const pid_t other = fork();
    if (other == 0) {
        user.setValue("A", 1u);
        _exit(0);
    }
    waitpid(other, nullptr, 0);
    {
        // No more files can be opened.
        rlimit former;
        getrlimit(RLIMIT_NOFILE, &former);
        const rlimit none{0, former.rlim_max};
        setrlimit(RLIMIT_NOFILE, &none);
        const auto restore = qScopeGuard([&former] { setrlimit(RLIMIT_NOFILE, &former); });
        EXPECT_FALSE(user.value("A"));
    }
    EXPECT_TRUE(user.setValue("B", 2u));
    EXPECT_EQ(user.valueNames(), (QStringList{"A", "B"}));
}

TEST_F(RegistryTest, ABatchThatFoundTheDiskFullIsSavedWithTheNext) {
    const QString text(100, 'x');
    {
        const SmallDisk disk(20);
        const RegistryBatch batch;
        user.setValue("A", text);
    }
    EXPECT_EQ(user.text("A"), text);
    EXPECT_FALSE(QFile::exists(valuesFile()));
    { const RegistryBatch next; }
    QFile file(valuesFile());
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), "A=text:" + text.toUtf8() + '\n');
}

} // namespace
