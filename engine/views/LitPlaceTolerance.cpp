/*
 * Scales a comparison tolerance with the diagonal of the box around the geometry actors.
 */
#include "engine/views/LitPlaceTolerance.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"

#include <algorithm>

double LitGetPlaceTolerance(CLitVornic& core) {
    constexpr double SMALLEST = 1e-5, PART_OF_SIZE = 1e-6;
    const LitActorList& parts = core.GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY);
    // The floor holds up to a diagonal of 10; a diagonal of 5000 gives 0.005.
    return std::max(SMALLEST, GetActorsWorldBox(parts).GetDiagonal() * PART_OF_SIZE);
}
