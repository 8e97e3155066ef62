#pragma once

namespace platform {

/// To live while the application object is made. The toolkit looks for the desktop's message bus,
/// through which screen readers and the like find the program. Where there is none it would start
/// one: that forks the process from among its threads, and may hang it for good.
class NoNewMessageBus {
public:
    NoNewMessageBus();
    ~NoNewMessageBus();
    NoNewMessageBus(const NoNewMessageBus&) = delete;
    NoNewMessageBus& operator=(const NoNewMessageBus&) = delete;

private:
    const bool m_isNeeded;
};

} // namespace platform
