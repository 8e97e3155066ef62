#pragma once

#include "Fennix/object/LitObject.h"

#include <algorithm>
#include <functional>
#include <tuple>
#include <type_traits>
#include <vector>

/// News on its way: delivers itself to one observer after the other.
template <class IObs>
class CLitAbstractEvent : public CLitObject {
public:
    /// Null observers are skipped.
    virtual void Deliver(IObs* observer) = 0;
};

/// Carries the handler to call, the sender and up to two arguments, by value.
template <class IObs, class Method, class... Arguments>
class CLitEvent final : public CLitAbstractEvent<IObs> {
public:
    template <class... Values>
    explicit CLitEvent(Method handler, Values&&... arguments)
        : m_pHandler(handler), m_Arguments(std::forward<Values>(arguments)...) {
        this->AddRef(); // lives on the stack of Send
    }

    void Deliver(IObs* observer) override {
        if (!observer) return;
        std::apply([observer, handler = m_pHandler](
                       const auto&... arguments) { (observer->*handler)(arguments...); },
                   m_Arguments);
    }

private:
    Method m_pHandler;
    std::tuple<Arguments...> m_Arguments;
};

/// Whoever has news derives from this, once for each observer interface. A class with several has
/// to say which: `using CLitDispatcher<CLitIObsUnit>::AddObserver;`.
///
/// Observers aren't owned: each leaves before it is destroyed. User-interface thread only.
template <class IObs>
class CLitDispatcher : public virtual CLitObject {
public:
    CLitDispatcher() = default;
    /// A copy has observers of its own.
    CLitDispatcher(const CLitDispatcher& other) : CLitObject(other) {}
    CLitDispatcher& operator=(const CLitDispatcher&) { return *this; }

    void AddObserver(IObs* observer) {
        const auto place =
            std::lower_bound(m_Observers.begin(), m_Observers.end(), observer, Before());
        if (observer && (place == m_Observers.end() || *place != observer))
            m_Observers.insert(place, observer);
    }

    void RemoveObserver(IObs* observer) {
        const auto place =
            std::lower_bound(m_Observers.begin(), m_Observers.end(), observer, Before());
        if (place != m_Observers.end() && *place == observer) m_Observers.erase(place);
    }

    /// By address. Spares building news that nobody hears, and finds observers of a class.
    const std::vector<IObs*>& GetObservers() const { return m_Observers; }

    /// While locked, what is sent is lost. Each lock needs its unlock.
    void Lock() { ++m_nLockCount; }
    void Unlock() { --m_nLockCount; }

    /// Calls the handler on every observer now, in the order of their addresses, with the sender
    /// and the arguments: `Send(&CLitIObsUnit::OnUnitChanged, this, &unit)`. Handlers may add and
    /// remove observers, themselves too.
    template <class Method, class... Arguments>
    void Send(Method handler, Arguments&&... arguments) {
        static_assert(sizeof...(Arguments) <= 3, "the sender and at most two arguments");
        if (m_nLockCount > 0 || m_Observers.empty()) return;
        CLitEvent<IObs, Method, std::decay_t<Arguments>...> event(
            handler, std::forward<Arguments>(arguments)...);
        for (auto next = m_Observers.begin(); next != m_Observers.end();) {
            IObs* const served = *next;
            event.Deliver(served);
            next = std::upper_bound(m_Observers.begin(), m_Observers.end(), served, Before());
        }
    }

private:
    using Before = std::less<IObs*>;

    std::vector<IObs*> m_Observers; // by address
    std::int32_t m_nLockCount = 0;
};
