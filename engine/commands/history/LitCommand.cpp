/*
 * Undoing swaps the two states, applies the former one and then swaps them back again.
 */
#include "engine/commands/history/LitCommand.h"

#include "engine/commands/history/LitCommandInstanceFactory.h"

bool CLitCommand::Undo() {
    if (!Swap()) return false;
    const bool undone = Apply();
    Swap();
    return undone;
}

LitRef<CLitCommand> CLitCommandInstanceFactory::Create(const QString&) const { return nullptr; }
