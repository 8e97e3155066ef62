#include <gtest/gtest.h>

#include <QApplication>
#include <QStandardPaths>

#include <csignal>
#include <cstdio>
#include <execinfo.h>
#include <unistd.h>

#include <array>

namespace {

/// Says in which test and where. `addr2line -Cfe PROGRAM +OFFSET` names the line.
void TellEnd(int signal) {
    std::signal(signal, SIG_DFL);
    if (const auto* const test = ::testing::UnitTest::GetInstance()->current_test_info())
        std::fprintf(stderr, "%s in %s.%s\n", signal == SIGALRM ? "Hangs" : "Crashed",
                     test->test_suite_name(), test->name());
    std::array<void*, 250> calls;
    backtrace_symbols_fd(calls.data(), backtrace(calls.data(), int(calls.size())), STDERR_FILENO);
    std::raise(signal);
}

/// A test that hangs tells where, before whoever runs it gives up on the program.
class HangTeller : public ::testing::EmptyTestEventListener {
    void OnTestStart(const ::testing::TestInfo&) override { alarm(1700); }
    void OnTestEnd(const ::testing::TestInfo&) override { alarm(0); }
};

} // namespace

// Tests of windows need an application; tests never touch the settings of the person who runs them.
int main(int argc, char** argv) {
    ::testing::InitGoogleTest(&argc, argv);
#ifndef __SANITIZE_ADDRESS__ // which tells more
    std::signal(SIGSEGV, TellEnd);
#endif
    std::signal(SIGALRM, TellEnd);
    ::testing::UnitTest::GetInstance()->listeners().Append(new HangTeller);
    QStandardPaths::setTestModeEnabled(true);
    QApplication application(argc, argv);
    if (::testing::GTEST_FLAG(filter) == "*" && !qEnvironmentVariableIsSet("LIT_TEST_LONG"))
        ::testing::GTEST_FLAG(filter) = "-Long*";
    return RUN_ALL_TESTS();
}
