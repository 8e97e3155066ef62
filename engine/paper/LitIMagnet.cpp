#include "engine/paper/LitIMagnet.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"

void CLitIMagnet::RestoreAlignment(CLitVornic* core) {
    if (!core) return;
    const auto command = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    command->SetMap(*m_savedAlignment);
    CLitKKeyframer* const keyframer = core->GetKeyframer();
    const bool wasUpdating = keyframer && keyframer->IsPlaying();
    if (keyframer) {
        keyframer->SetUpdating(true);
        keyframer->SetTouchedWhileBusy(true);
    }
    command->Apply();
    if (keyframer) keyframer->SetUpdating(wasUpdating);
}
