/*
 * Keeps the list of all registered actors and the lists by kind in step. Add and Remove change the
 * full list first and touch the others only if that succeeded. Both find those through
 * ForEachList, so an actor's kinds have to be the same at its removal as when it was added, or it
 * would stay behind in a list.
 */
#include "engine/document/scenemanager/LitSceneActors.h"

template <class Function>
void LitSceneActors::ForEachList(CLitActor& actor, Function function) {
    const std::uint32_t kinds = actor.GetKinds();
    if (!(kinds & LIT_KINDS_SPECIAL)) return; // parts, mostly
    const auto offer = [&](std::uint32_t kind, LitActorOrder& list) {
        if (kinds & kind) function(list);
    };
    offer(LIT_KIND_LIGHT, m_lights);
    offer(LIT_KIND_CUTTING_PLANE, m_cuttingPlanes);
    // A grid is listed here alone, even if it counts as a coordinate system too.
    if (kinds & LIT_KIND_GRID)
        function(m_grids);
    else
        offer(LIT_KIND_COORDINATE_SYSTEM, m_coordinateSystems);
    offer(LIT_KIND_MAGNET_LINE, m_magneticLines);
    offer(LIT_KIND_2D_OVERLAY, m_overlays);
    // Compasses and magnet lines may be overlays, but aren't widgets.
    if ((kinds & LIT_KIND_2D_OVERLAY) && !(kinds & (LIT_KIND_COMPASS | LIT_KIND_MAGNET_LINE)))
        function(m_widgets);
    if (actor.AsMagnet()) function(m_magnets);
}

bool LitSceneActors::Add(CLitActor& actor) {
    if (!m_all.Add(actor)) return false;
    ForEachList(actor, [&](LitActorOrder& list) { list.Add(actor); });
    return true;
}

LitRef<CLitActor> LitSceneActors::Remove(CLitActor& actor) {
    // Holds the actor while the other lists let go of it.
    LitRef<CLitActor> removed = m_all.Remove(actor);
    if (removed) ForEachList(actor, [&](LitActorOrder& list) { list.Remove(actor); });
    return removed;
}
