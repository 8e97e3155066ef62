/*
 * Registers the plug-in library before each test and checks what other programs then get from it:
 * its entries in the registry, and the objects that can be created by identifier or by name. One
 * test takes the registration away again and looks for leftovers; the other follows the bitmap
 * files that one of the objects makes, from their creation until Dispose.
 */
#include "platform/Automation.h"
#include "platform/CadInterface.h"
#include "platform/Registry.h"
#include "tests/engine/settings/UserFolder.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QFile>
#include <QImage>

using platform::RegistryKey;
using platform::Status;

namespace {

const QString ADD_IN = QStringLiteral("{1A49690A-CC1F-4C81-9B96-303C52F14AC3}");

class RegistrationTest : public ::testing::Test {
protected:
    // A failed assertion here keeps the test's body from running, so the tests can rely on the
    // registration.
    void SetUp() override { ASSERT_EQ(platform::registerLibrary(LIBRARY), Status::Ok); }

    static RegistryKey GetAddIns() {
        return RegistryKey::localMachine().subkey("SOFTWARE\\Blockara\\AddIns");
    }
    static RegistryKey GetStartUp() {
        return RegistryKey::currentUser().subkey("SOFTWARE\\Blockara\\AddInsStartup");
    }

    const QString LIBRARY =
        QApplication::applicationDirPath() + QStringLiteral("/libKavroBlockaraPlug-in.so");
    const UserFolder m_user;
};

TEST_F(RegistrationTest, TheCadProgramFindsTheAddInUntilItIsRemoved) {
    // Compares the whole list, so the entry of another add-in would fail this too.
    EXPECT_EQ(GetAddIns().subkeyNames(), QStringList{ADD_IN});
    EXPECT_EQ(GetAddIns().subkey(ADD_IN).text("Title"), u"Kavro Blockara Plug-in");
    EXPECT_EQ(GetStartUp().subkey(ADD_IN).number({}), 1u);
    // The identifier and the readable name must both lead to an object that has both interfaces.
    for (const QString& name : {ADD_IN, QStringLiteral("BkVrkAddin.BkVrkAddin")}) {
        const auto object = platform::createObject(name);
        EXPECT_TRUE(dynamic_cast<platform::Dispatch*>(object.get())) << qPrintable(name);
        EXPECT_TRUE(dynamic_cast<platform::cad::AddIn*>(object.get())) << qPrintable(name);
    }

    EXPECT_EQ(platform::unregisterLibrary(LIBRARY), Status::Ok);
    // The key that holds the add-ins stays; only the entry below it goes.
    EXPECT_TRUE(GetAddIns().exists());
    EXPECT_TRUE(GetAddIns().subkeyNames().isEmpty());
    EXPECT_FALSE(GetStartUp().subkey(ADD_IN).exists());
    EXPECT_FALSE(platform::createObject(ADD_IN));
}

TEST_F(RegistrationTest, BitmapsStayUntilTheyAreDisposedOf) {
    const auto bitmaps = platform::createObject<platform::Dispatch>("BkVrkAddin.BitmapHandler");
    ASSERT_TRUE(bitmaps);
    constexpr int PROGRAM_ICON = 128, MISSING = 1;
    const auto create = [&](int resource) {
        return bitmaps->invokeByName("createbitmapfilefromresource", platform::InvokeKind::Call,
                                     {resource});
    };
    const QString files[] = {create(PROGRAM_ICON).value.toString(),
                             create(PROGRAM_ICON).value.toString()};
    // Asking twice for the same resource gives two files, so neither caller depends on the
    // other's.
    EXPECT_NE(files[0], files[1]);
    EXPECT_EQ(create(MISSING).status, Status::Failed);
    // The failed call in between has left the earlier files readable.
    for (const QString& file : files)
        EXPECT_FALSE(QImage(file, "BMP").isNull());
    // One call deletes the files of all earlier ones.
    EXPECT_EQ(bitmaps->invokeByName("Dispose", platform::InvokeKind::Call).status, Status::Ok);
    for (const QString& file : files)
        EXPECT_FALSE(QFile::exists(file));
}

} // namespace
