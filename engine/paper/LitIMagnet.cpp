/*
 * Puts a magnet's saved alignment back through a property command applied directly, not through
 * the command history.
 */
#include "engine/paper/LitIMagnet.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"

void CLitIMagnet::RestoreAlignment(CLitVornic* core) {
    if (!core) return;
    const auto command = LitMake<CLitCmdChangePropertyMap>(core->GetPropertyManager());
    command->SetMap(*m_savedAlignment);
    // Must stay in scope until Apply has run.
    const LitUntrackedChange untracked(core->GetKeyframer());
    command->Apply();
}
