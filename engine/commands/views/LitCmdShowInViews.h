#pragma once

#include "engine/commands/history/LitCommand.h"
#include "Fennix/object/LitRef.h"

#include <vector>

class CLitActor;
class CLitView;
class CLitVornic;

/// Shows actors in views, or hides them there; the values that the views have for them stay. What
/// is seen at the moment doesn't change.
class CLitCmdShowInViews : public CLitCommand {
public:
    explicit CLitCmdShowInViews(CLitVornic& core);
    ~CLitCmdShowInViews() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCmdShowInViews); }
    std::size_t GetMemoryUsage() const override { return m_entries.capacity() * sizeof(Entry); }

    /// Passes over views that have it so already.
    void SetShown(CLitActor& actor, CLitView& view, bool on);
    /// The same for the animation.
    void SetShownAtRest(CLitActor& actor, bool on);
    bool IsEmpty() const { return m_entries.empty(); }

    bool Apply() override;
    bool Swap() override;
    void Capture() override {}

private:
    struct Entry {
        LitRef<CLitActor> m_actor;
        /// Null for the animation.
        LitRef<CLitView> m_view;
        bool m_bShown;
    };

    CLitVornic& m_core;
    std::vector<Entry> m_entries;
};
