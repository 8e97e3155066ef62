/*
 * Keeps the functions that registrars add to the overlay steps and runs those of one step in the
 * order of their registration.
 */
#include "engine/passes/overlays/LitOverlayStep.h"

#include <utility>
#include <vector>

namespace {

// Made on first use, so registrars in other sources may run before this one's globals are
// initialised.
auto& GetOverlaySteps() {
    static std::vector<std::pair<LitOverlayStep, void (*)(CLitRenderer&)>> steps;
    return steps;
}

} // namespace

LitOverlayRegistrar::LitOverlayRegistrar(LitOverlayStep step, void (*run)(CLitRenderer&)) {
    GetOverlaySteps().emplace_back(step, run);
}

void LitRunOverlayStep(LitOverlayStep step, CLitRenderer& renderer) {
    for (const auto& [registered, run] : GetOverlaySteps())
        if (registered == step) run(renderer);
}
