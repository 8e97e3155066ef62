#pragma once

#include "Fennix/object/LitRef.h"

#include <QStringList>

#include <cstdint>

class CLitCmdChangeSettings;
class CLitCommand;
class CLitVersionHistoryList;
class CLitVornic;

/// The past saves, and the version and comment of the next one. Whoever only looks at a history
/// prepares the next save, too, which makes no difference here. Empty for none.
QStringList LitDescribeHistory(const CLitVersionHistoryList* history);

/// All that changes in a document while it lives is one step of the history, together with the
/// settings that the managers keep.
class LitSettingsStep {
public:
    explicit LitSettingsStep(CLitVornic& core);
    ~LitSettingsStep();
    LitSettingsStep(const LitSettingsStep&) = delete;
    LitSettingsStep& operator=(const LitSettingsStep&) = delete;

private:
    CLitVornic& m_core;
    // Until it is one step, all that belongs to it is kept.
    std::uint32_t m_nUndoLimit = 0;
    /// The newest one from before; null for none.
    LitRef<CLitCommand> m_former;
    LitRef<CLitCmdChangeSettings> m_settings;
};

/// The settings as they were when it was made, for a change that hasn't served its purpose.
class LitFormerSettings {
public:
    explicit LitFormerSettings(CLitVornic& core);
    ~LitFormerSettings();
    LitFormerSettings(const LitFormerSettings&) = delete;
    LitFormerSettings& operator=(const LitFormerSettings&) = delete;

    /// Without a step. Version and comment of the next save stay, unless they are those of a
    /// history that was cleaned since.
    void Restore();

private:
    const LitRef<CLitCmdChangeSettings> m_settings;
};
