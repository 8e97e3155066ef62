/*
 * Keeps a table of command ranges and answers each command by running its entry or by filling in
 * its state.
 */
#include "gui/controls/frame/LitCommandTarget.h"

bool CLitCommandTarget::OnCmdMsg(int command, CLitUICommand* state) {
    // Finds the first range that ends at or after the command. With 10 to 19 stored under 19,
    // command 12 finds it, while 5 finds it too and is turned away by the first number.
    const auto place = m_commands.lower_bound(command);
    if (place == m_commands.end() || command < place->second.m_nFirst) return false;
    // A copy: what a command does may change the table.
    const Entry entry = place->second;
    if (!state)
        entry.m_run(command);
    else if (entry.m_update)
        entry.m_update(*state);
    else
        state->Enable(true);
    return true;
}

void CLitCommandTarget::AddCommand(int command, Run run, Update update) {
    AddCommands(
        command, command, [run = std::move(run)](int) { run(); }, update);
}

void CLitCommandTarget::AddCommands(int first, int last, const RunNumbered& run,
                                    const Update& update) {
    m_commands[last] = {first, run, update};
}
