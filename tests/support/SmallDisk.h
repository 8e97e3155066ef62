#pragma once

#include <csignal>

#include <sys/resource.h>

/// While it lives, no file of the program grows beyond the size: writing then fails as on a full
/// disk.
class SmallDisk {
public:
    explicit SmallDisk(rlim_t size) : m_handler(std::signal(SIGXFSZ, SIG_IGN)) {
        getrlimit(RLIMIT_FSIZE, &m_former);
        const rlimit limit{size, m_former.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~SmallDisk() {
        setrlimit(RLIMIT_FSIZE, &m_former);
        std::signal(SIGXFSZ, m_handler);
    }
    SmallDisk(const SmallDisk&) = delete;
    SmallDisk& operator=(const SmallDisk&) = delete;

private:
    void (*const m_handler)(int);
    rlimit m_former;
};
