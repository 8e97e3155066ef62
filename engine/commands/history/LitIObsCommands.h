#pragma once

#include "Fennix/object/LitObject.h"

class CLitCommand;

/// Hears of commands that succeeded. Redone ones aren't told.
class CLitIObsCommands : public virtual CLitObject {
public:
    /// Before a step is recorded, undone or redone: what is still being done can become a step.
    virtual void OnHistoryChanging(CLitObject* /*sender*/) {}
    virtual void OnCommandExecuted(CLitObject* /*sender*/, CLitCommand* /*command*/) {}
    /// The command holds the state from before the change as its own at that moment.
    virtual void OnCommandUndone(CLitObject* /*sender*/, CLitCommand* /*command*/) {}
};
