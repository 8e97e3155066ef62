#pragma once

#include "engine/commands/history/LitCommand.h"
#include "engine/document/core/LitForwardRef.h"

#include <vector>

class CLitActor;
class CLitVornic;

/// Changes which actors the switch for a category, such as annotations, shows again: those that it
/// has hidden, until somebody else shows them. Goes with the command that hides or shows them.
class CLitCmdRememberToggled : public CLitCommand {
public:
    using Actors = std::vector<LitForwardRef<CLitActor>>;

    CLitCmdRememberToggled(CLitVornic& core, Actors actors);
    ~CLitCmdRememberToggled() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdRememberToggled); }
    bool IsEdit() const override { return false; }
    bool IsLook() const override { return true; }
    bool Apply() override;
    bool Swap() override;
    void Capture() override;

    /// Undone with the command that was pushed before.
    static void Push(CLitVornic& core, Actors actors);
    /// A command shows these.
    static void Forget(CLitVornic& core, const std::vector<CLitActor*>& shown);

private:
    CLitVornic& m_core;
    Actors m_actors;
    Actors m_before;
};
