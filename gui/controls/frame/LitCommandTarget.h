#pragma once

#include "engine/views/LitUICommand.h"

#include <functional>
#include <map>

/// Carries out commands, which menus, toolbars and keys know by number. Each command goes from
/// target to target until one takes it; one that nobody takes is shown disabled.
class CLitCommandTarget {
public:
    virtual ~CLitCommandTarget() = default;

    /// Runs the command, or, with a state, says how it looks. False when it isn't this target's.
    virtual bool OnCmdMsg(int command, CLitUICommand* state);

protected:
    using Run = std::function<void()>;
    using RunNumbered = std::function<void(int command)>;
    using Update = std::function<void(CLitUICommand& state)>;

    /// Without an update the command is always enabled. A later entry replaces an earlier one.
    void AddCommand(int command, Run run, Update update = {});
    void AddCommands(int first, int last, const RunNumbered& run, const Update& update = {});

private:
    struct Entry {
        int m_nFirst = 0;
        RunNumbered m_run;
        Update m_update;
    };
    // By the last number of its range.
    std::map<int, Entry> m_commands;
};
