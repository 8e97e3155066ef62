#pragma once

#include "Fennix/object/LitRef.h"

class CLitCmdChangeSettings;
class CLitCommand;
class CLitVornic;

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
    /// The newest one from before; null for none.
    LitRef<CLitCommand> m_former;
    LitRef<CLitCmdChangeSettings> m_settings;
};
