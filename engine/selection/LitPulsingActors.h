#pragma once

#include "engine/document/core/LitForwardRef.h"

#include <algorithm>
#include <functional>
#include <utility>
#include <vector>

class CLitActor;

/// The actors that blink until the user has clicked them. All blink together, with the period of
/// the one that began last.
class LitPulsingActors {
public:
    using List = std::vector<LitForwardRef<CLitActor>>;

    const List& GetActors() const { return m_actors; }
    /// In milliseconds; 0 for none.
    int GetPeriod() const { return m_actors.empty() ? 0 : m_nPeriod; }

    void Add(const LitForwardRef<CLitActor>& actor, int period) {
        if (Find(actor.get()) == m_actors.end()) m_actors.push_back(actor);
        m_nPeriod = period;
        if (m_onChange) m_onChange();
    }
    void Remove(const CLitActor* actor) {
        const auto place = Find(actor);
        if (place == m_actors.end()) return;
        m_actors.erase(place);
        if (m_onChange) m_onChange();
    }
    void Clear() {
        const List actors = std::exchange(m_actors, {});
        if (!actors.empty() && m_onChange) m_onChange();
    }

    /// Called when actors or period change, for whoever lets them blink.
    void SetOnChange(std::function<void()> function) { m_onChange = std::move(function); }

private:
    List::const_iterator Find(const CLitActor* actor) const {
        return std::find_if(m_actors.begin(), m_actors.end(),
                            [actor](const auto& other) { return other.get() == actor; });
    }

    List m_actors;
    int m_nPeriod = 0;
    std::function<void()> m_onChange;
};
