#include "engine/scene/actor/LitActor.h"
#include "engine/views/LitIUpdatableCapture.h"
#include "engine/views/LitUICommands.h"

void CLitUICommands::RefreshCaptures(CLitIUpdatableCapture* capture) {
    if (capture) {
        capture->Update();
        return;
    }
    for (CLitActor* const actor : GetSelectedActors())
        if (auto* const selected = dynamic_cast<CLitIUpdatableCapture*>(actor)) selected->Update();
}
