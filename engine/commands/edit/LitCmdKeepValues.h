/*
 * Gathers new property values for objects, each meant either for the object at rest or for its
 * record in a view, and keeps them as entries for the overrides of the command interface.
 */
#pragma once

#include "engine/commands/history/LitCommand.h"
#include "Fennix/object/LitRef.h"

#include <cstdint>
#include <vector>

class CLitModifiable;
class CLitProperty;
class CLitPropertyManager;
class CLitView;

/// Gives objects other values at rest and in the record of a view. What they have at present stays.
class CLitCmdKeepValues : public CLitCommand {
public:
    explicit CLitCmdKeepValues(const CLitPropertyManager* manager);
    ~CLitCmdKeepValues() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdKeepValues); }
    std::size_t GetMemoryUsage() const override;

    void SetAtRest(CLitModifiable& object, const LitRef<CLitProperty>& value);
    void SetInView(CLitView& view, CLitModifiable& object, const LitRef<CLitProperty>& value);
    bool IsEmpty() const { return m_entries.empty(); }

    bool IsIndependent() const override { return true; }
    bool Apply() override;
    bool Swap() override;
    void Capture() override;

private:
    struct Entry;

    LitRef<const CLitPropertyManager> m_manager;
    // Entry is only declared here, so the destructor, which destroys these, has to be defined
    // where the type is complete.
    std::vector<Entry> m_entries;
    bool m_bSwapped = false;
};
