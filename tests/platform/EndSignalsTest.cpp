#include "platform/EndSignals.h"

#include <gtest/gtest.h>

#include <csignal>

#include <sys/wait.h>
#include <unistd.h>

TEST(EndSignals, what_is_ignored_since_the_start_stays_ignored) {
    const pid_t child = fork();
    if (child == 0) {
        std::signal(SIGHUP, SIG_IGN);
        platform::endOnSignals([] {});
        // The first of the others is only noted, the second ends the program.
        for (const int signal : {SIGHUP, SIGHUP, SIGTERM, SIGTERM})
            std::raise(signal);
        _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGTERM) << status;
}
