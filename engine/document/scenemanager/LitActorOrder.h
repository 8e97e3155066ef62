#pragma once

#include "engine/scene/actor/LitActor.h"

#include <QHash>

#include <cstddef>
#include <vector>

/// Actors in the order in which they came, each once and with one reference. Coming and going cost
/// the same however many there are.
class LitActorOrder {
public:
    /// False when it is there already.
    bool Add(CLitActor& actor) {
        const qsizetype known = m_places.size();
        std::size_t& place = m_places[&actor];
        if (m_places.size() == known) return false;
        place = m_actors.size();
        m_actors.push_back(&actor);
        m_references.emplace_back(&actor);
        return true;
    }
    /// Null when it isn't there. The caller decides when the actor may go.
    LitRef<CLitActor> Remove(const CLitActor& actor) {
        const auto place = m_places.constFind(&actor);
        if (place == m_places.cend()) return {};
        const std::size_t index = *place;
        m_places.erase(place);
        m_actors[index] = nullptr;
        ++m_nGaps;
        return std::move(m_references[index]);
    }
    bool Contains(const CLitActor& actor) const { return m_places.contains(&actor); }
    std::size_t GetCount() const { return std::size_t(m_places.size()); }

    /// Valid until the next change.
    const std::vector<CLitActor*>& Get() const {
        if (m_nGaps) Close();
        return m_actors;
    }

private:
    void Close() const {
        std::size_t count = 0;
        for (std::size_t i = 0; i < m_actors.size(); ++i) {
            if (!m_actors[i]) continue;
            if (count != i) {
                m_places[m_actors[i]] = count;
                m_actors[count] = m_actors[i];
                m_references[count] = std::move(m_references[i]);
            }
            ++count;
        }
        m_actors.resize(count);
        m_references.resize(count);
        m_nGaps = 0;
    }

    // Those that went have left gaps, which are closed when somebody asks for the list.
    mutable std::vector<CLitActor*> m_actors;
    mutable std::vector<LitRef<CLitActor>> m_references;
    mutable QHash<const CLitActor*, std::size_t> m_places;
    mutable std::size_t m_nGaps = 0;
};
