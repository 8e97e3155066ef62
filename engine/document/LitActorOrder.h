#pragma once

#include "engine/scene/LitActor.h"

#include <cstddef>
#include <unordered_map>
#include <vector>

/// Actors in the order in which they came, each once and with one reference. Coming and going cost
/// the same however many there are.
class LitActorOrder {
public:
    /// False when it is there already.
    bool Add(CLitActor& actor) {
        if (!m_places.try_emplace(&actor, Place{&actor, m_actors.size()}).second) return false;
        m_actors.push_back(&actor);
        return true;
    }
    /// Null when it isn't there. The caller decides when the actor may go.
    LitRef<CLitActor> Remove(const CLitActor& actor) {
        const auto place = m_places.find(&actor);
        if (place == m_places.end()) return {};
        m_actors[place->second.m_nIndex] = nullptr;
        ++m_nGaps;
        LitRef<CLitActor> removed = std::move(place->second.m_actor);
        m_places.erase(place);
        return removed;
    }
    bool Contains(const CLitActor& actor) const { return m_places.contains(&actor); }
    std::size_t GetCount() const { return m_places.size(); }

    /// Valid until the next change.
    const std::vector<CLitActor*>& Get() const {
        if (m_nGaps) Close();
        return m_actors;
    }

private:
    struct Place {
        LitRef<CLitActor> m_actor;
        std::size_t m_nIndex;
    };

    void Close() const {
        std::size_t count = 0;
        for (std::size_t i = 0; i < m_actors.size(); ++i) {
            if (!m_actors[i]) continue;
            if (count != i) m_places.find(m_actors[i])->second.m_nIndex = count;
            m_actors[count++] = m_actors[i];
        }
        m_actors.resize(count);
        m_nGaps = 0;
    }

    // Those that went have left gaps, which are closed when somebody asks for the list.
    mutable std::vector<CLitActor*> m_actors;
    mutable std::unordered_map<const CLitActor*, Place> m_places;
    mutable std::size_t m_nGaps = 0;
};
