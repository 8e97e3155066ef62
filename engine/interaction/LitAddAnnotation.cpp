#include "engine/interaction/LitAddAnnotation.h"

#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdFade.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/actor/LitActor.h"

#include <array>

void AddAnnotationWithFade(CLitActor& actor) {
    CLitVornic& core = *actor.GetVornic();
    const auto step = LitMake<CLitCmdComposite>();
    const auto add = LitMake<CLitCmdChangeActors>(&core);
    add->AddActors({&actor});
    step->AddCommand(add);
    actor.CaptureNeutralSet();
    AppendFadeIn(*step, core, std::array{&actor}, false);
    core.GetCommandManager()->PushCommand(step);
    core.RedrawAll();
}
