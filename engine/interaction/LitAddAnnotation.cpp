#include "engine/interaction/LitAddAnnotation.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdFade.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/actor/LitActor.h"

void AddAnnotationWithFade(CLitActor& actor) {
    CLitVornic& core = *actor.GetVornic();
    const auto step = LitMake<CLitCmdComposite>();
    const auto add = LitMake<CLitCmdChangeActors>(&core);
    add->AddActors({&actor});
    step->AddCommand(add);
    actor.CaptureNeutralSet();
    if (CLitKKeyframer* const keyframer = core.GetKeyframer()) {
        const auto fade = LitMake<CLitCmdFade>(keyframer, false);
        fade->AddActor(std::int32_t(keyframer->GetTime()), &actor);
        step->AddCommand(fade);
    }
    core.GetCommandManager()->PushCommand(step);
    core.RedrawAll();
}
