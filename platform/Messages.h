#pragma once

#include <QObject>

#include <cstdint>
#include <functional>

namespace platform {

/// A posted message: a number and two values whose meaning its receiver defines.
struct Message {
    int number = 0;
    std::intptr_t first = 0;
    std::intptr_t second = 0;
};

/// Messages that somebody posts now and that arrive from the event loop of this object's thread,
/// in their order. An owner that goes takes its waiting messages with it.
class Messages : public QObject {
public:
    explicit Messages(std::function<void(const Message&)> onMessage);

    /// From any thread.
    void post(int number, std::intptr_t first = 0, std::intptr_t second = 0);

protected:
    bool event(QEvent* event) override;

private:
    std::function<void(const Message&)> m_onMessage;
};

} // namespace platform
