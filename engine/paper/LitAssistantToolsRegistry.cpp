/*
 * Keeps track of which tool the pointer is on. Catch starts a pass, which dims all drawables, and
 * asks the actors in order; Record notes the distances and lights up what is hit. The last two
 * passes are kept, so HasChanged can tell whether to draw again. A caught target freezes the
 * highlighting until EndMove.
 */
#include "engine/paper/LitAssistantToolsRegistry.h"

#include "engine/paper/LitIAssistantTools.h"

#include <algorithm>

void CLitAssistantToolsRegistry::Register(CLitIAssistantTools& actor) {
    // A second registration changes nothing, so an actor keeps its place in the order.
    if (std::ranges::find(m_actors, &actor) == m_actors.end()) m_actors.push_back(&actor);
}

void CLitAssistantToolsRegistry::Unregister(CLitIAssistantTools& actor) {
    std::erase(m_actors, &actor);
}

bool CLitAssistantToolsRegistry::Catch(const QPoint& pointer, CLitObject* target) {
    BeginPass();
    for (CLitIAssistantTools* const actor : m_actors) {
        CLitIDrawAssistantTools* const drawable = actor->GetDrawAssistantTools();
        const std::int32_t tool = drawable ? actor->FindToolAt(pointer) : 0;
        // Zero means no tool, also for an actor without a drawable.
        if (tool == 0) continue;
        if (target) {
            if (!drawable->IsSelected(tool)) drawable->m_selectedTools.push_back(tool);
            // Set before the click is passed on, so that passes and records made during it leave
            // the highlighting alone.
            m_bMoving = true;
            actor->OnToolClick(tool, target);
        }
        return true;
    }
    return false;
}

bool CLitAssistantToolsRegistry::HasChanged() const {
    // Compares how the tools look, not how far they are: from 30 to 20 away both alphas are the
    // dim one, and nothing counts as changed.
    return !std::ranges::equal(m_current, m_previous, [this](const auto& now, const auto& before) {
        return now.first == before.first && AlphaFor(now.second) == AlphaFor(before.second);
    });
}

void CLitAssistantToolsRegistry::EndMove() {
    m_bMoving = false;
    for (CLitIAssistantTools* const actor : m_actors)
        if (CLitIDrawAssistantTools* const drawable = actor->GetDrawAssistantTools())
            drawable->m_selectedTools.clear();
}

void CLitAssistantToolsRegistry::BeginPass() {
    // Copied even during a move, when both passes become equal and HasChanged says no.
    m_previous = m_current;
    if (m_bMoving) return;
    m_current.clear();
    for (CLitIAssistantTools* const actor : m_actors)
        if (CLitIDrawAssistantTools* const drawable = actor->GetDrawAssistantTools()) {
            drawable->m_hoveredTools.clear();
            drawable->m_nIconAlpha = m_nDimAlpha;
        }
}

void CLitAssistantToolsRegistry::Record(CLitIAssistantTools* actor, std::int32_t tool,
                                        float distance) {
    if (m_bMoving || !actor) return;
    if (CLitIDrawAssistantTools* const drawable = actor->GetDrawAssistantTools()) {
        if (distance <= 0) drawable->m_hoveredTools.push_back(tool);
        drawable->m_nIconAlpha = AlphaFor(distance);
    }
    // The first distance noted for a tool in a pass stays; later ones are ignored.
    m_current.try_emplace({actor, tool}, distance);
}
