#include <gtest/gtest.h>

#include <QApplication>
#include <QStandardPaths>

// Tests of windows need an application; tests never touch the settings of the person who runs them.
int main(int argc, char** argv) {
    ::testing::InitGoogleTest(&argc, argv);
    QStandardPaths::setTestModeEnabled(true);
    QApplication application(argc, argv);
    if (::testing::GTEST_FLAG(filter) == "*" && !qEnvironmentVariableIsSet("LIT_TEST_LONG"))
        ::testing::GTEST_FLAG(filter) = "-Long*";
    return RUN_ALL_TESTS();
}
