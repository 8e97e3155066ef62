/*
 * Keeps, for each ghost, the actor together with its material and whether it was outlined before.
 * Add records these before it changes the look, and Remove restores from them; Clear goes through
 * Remove, from the latest ghost to the first.
 */
#include "engine/interaction/LitGhosts.h"

#include "engine/scene/actor/LitActor.h"

#include <algorithm>

LitGhosts::LitGhosts() = default;

LitGhosts::~LitGhosts() = default;

void LitGhosts::Add(CLitActor& actor, std::uint8_t alpha) {
    // A second entry would record the grey look as the actor's own.
    if (Contains(&actor)) return;
    Entry& entry = m_entries.emplace_back(Entry{&actor, {}, actor.IsOutlineAttached()});
    actor.GetMaterial(entry.m_material);
    if (!entry.m_bOutlined) actor.AttachDrawables(true, LIT_OUTLINE_ALL_EDGES);
    actor.UpdateRenderStates(CLitMaterial(CLitColor(128, 128, 128, alpha)));
}

void LitGhosts::Remove(const CLitActor& actor) {
    const auto entry = std::ranges::find_if(
        m_entries, [&actor](const Entry& other) { return other.m_actor == &actor; });
    if (entry == m_entries.end()) return;
    // An outline that was there before the ghost stays.
    if (!entry->m_bOutlined) entry->m_actor->AttachDrawables(false, LIT_OUTLINE_ALL_EDGES);
    entry->m_actor->UpdateRenderStates(entry->m_material);
    // This comes last, as the entry may hold the last reference to the actor.
    m_entries.erase(entry);
}

void LitGhosts::Clear() {
    while (!m_entries.empty())
        Remove(*m_entries.back().m_actor);
}

bool LitGhosts::Contains(const CLitSensor* sensor) const {
    return std::ranges::any_of(m_entries,
                               [sensor](const Entry& entry) { return entry.m_actor == sensor; });
}

std::vector<CLitActor*> LitGhosts::GetActors() const {
    std::vector<CLitActor*> actors;
    for (const Entry& entry : m_entries)
        actors.push_back(entry.m_actor.get());
    return actors;
}
