/*
 * Carries a number and two values through the toolkit's event queue: post() wraps them in a
 * private event, and event() unwraps them for the handler in the thread of the object.
 */
#include "platform/Messages.h"

#include <QCoreApplication>

namespace platform {
namespace {

class PostedMessage : public QEvent {
public:
    explicit PostedMessage(const Message& message) : QEvent(type()), message(message) {}
    PostedMessage* clone() const override { return new PostedMessage(message); }

    // Hides QEvent::type() and is static, so the base can be constructed with it. The number is
    // registered once, on first use.
    static Type type() {
        static const int type = registerEventType();
        return Type(type);
    }

    const Message message;
};

} // namespace

Messages::Messages(std::function<void(const Message&)> onMessage)
    : m_onMessage(std::move(onMessage)) {}

void Messages::post(int number, std::intptr_t first, std::intptr_t second) {
    QCoreApplication::postEvent(this, new PostedMessage({number, first, second}));
}

bool Messages::event(QEvent* event) {
    if (event->type() != PostedMessage::type()) return QObject::event(event);
    // By value: the handler may delete this object.
    const auto onMessage = m_onMessage;
    onMessage(static_cast<PostedMessage*>(event)->message);
    return true;
}

} // namespace platform
