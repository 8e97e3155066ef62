/*
 * Forks, runs the function in the child and sends its result back through a pipe as the raw bytes
 * of a double.
 */
#include "benchmarks/engine/ChildProcess.h"

#include "benchmarks/engine/GzipFloor.h"

#include <sys/wait.h>
#include <unistd.h>

double bench::inChild(const std::function<double()>& run) {
    int channel[2];
    bench::require(pipe(channel) == 0, "no pipe");
    const pid_t child = fork();
    if (child == 0) {
        try {
            const double answer = run();
            _exit(write(channel[1], &answer, sizeof answer) == sizeof answer ? 0 : 1);
        } catch (...) {
            _exit(1);
        }
    }
    // With the parent's write end closed, read returns at the child's death instead of waiting
    // forever.
    close(channel[1]);
    double answer = 0;
    bench::require(read(channel[0], &answer, sizeof answer) == sizeof answer, "a process failed");
    close(channel[0]);
    waitpid(child, nullptr, 0);
    return answer;
}
