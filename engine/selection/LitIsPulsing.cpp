#include "engine/selection/LitIsPulsing.h"

#include "engine/document/core/LitVornic.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"

#include <algorithm>

bool LitIsPulsing(const CLitActor& actor) {
    const CLitVornic* const core = actor.GetPulseMode() ? actor.GetVornic() : nullptr;
    CLitKSelectionManager* const selections = core ? core->GetSelectionManager() : nullptr;
    return selections &&
           std::ranges::any_of(selections->GetPulsingActors().GetActors(),
                               [&actor](const auto& other) { return other.get() == &actor; });
}
