/*
 * Joins several commands into one by passing each call on to its parts. AddCommand fills the list,
 * and Apply runs through it from front to back. Swap turns the parts round from the last to the
 * first and then reverses the list, so the next Apply undoes the latest change first.
 */
#include "engine/commands/history/LitCmdComposite.h"

#include "engine/commands/history/LitCommandInstanceFactory.h"
#include "platform/Xml.h"

#include <algorithm>

std::size_t CLitCmdComposite::GetMemoryUsage() const {
    std::size_t size = m_commands.capacity() * sizeof(LitRef<CLitCommand>);
    for (const LitRef<CLitCommand>& command : m_commands)
        size += command->GetObjectSize() + command->GetMemoryUsage();
    return size;
}

void CLitCmdComposite::AddCommand(const LitRef<CLitCommand>& command) {
    if (command) m_commands.push_back(command);
}

// Without commands this is true, as is IsIndependent, while IsEdit is false.
bool CLitCmdComposite::KeepsRedo() const {
    return std::ranges::all_of(m_commands, &CLitCommand::KeepsRedo,
                               &LitRef<CLitCommand>::operator*);
}

bool CLitCmdComposite::IsIndependent() const {
    return std::ranges::all_of(m_commands, &CLitCommand::IsIndependent,
                               &LitRef<CLitCommand>::operator*);
}

bool CLitCmdComposite::IsEdit() const {
    return std::ranges::any_of(m_commands, &CLitCommand::IsEdit, &LitRef<CLitCommand>::operator*);
}

// The call stands before "&& all" so that a failure doesn't keep later commands from being
// applied.
bool CLitCmdComposite::Apply() {
    bool all = true;
    for (const LitRef<CLitCommand>& command : m_commands)
        all = command->Apply() && all;
    return all;
}

// If B of A, B and C can't be swapped, C is swapped back and A was never touched.
bool CLitCmdComposite::Swap() {
    for (auto next = m_commands.rbegin(); next != m_commands.rend(); ++next) {
        if ((*next)->Swap()) continue;
        // Half of the commands turned round would be redone as something else.
        while (next != m_commands.rbegin())
            (*--next)->Swap();
        return false;
    }
    std::ranges::reverse(m_commands);
    return true;
}

void CLitCmdComposite::Capture() {
    for (const LitRef<CLitCommand>& command : m_commands)
        command->Capture();
}

void CLitCmdComposite::SaveXml(const platform::XmlElement& parent) const {
    const platform::XmlElement element = parent.appendElement("CLitKCmdComposite");
    for (const LitRef<CLitCommand>& command : m_commands)
        command->SaveXml(element);
}

// Without a factory nothing is read, and elements that the factory doesn't know are skipped.
void CLitCmdComposite::LoadXml(const platform::XmlElement& element, CLitObjGlobalServer* server) {
    if (!m_pFactory) return;
    for (const platform::XmlElement& child : element) {
        const LitRef<CLitCommand> command = m_pFactory->Create(child.name());
        if (!command) continue;
        command->LoadXml(child, server);
        AddCommand(command);
    }
}
