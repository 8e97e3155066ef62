#pragma once

#include "engine/commands/edit/LitCmdChangePropertyMap.h"

class CLitVornic;

/// Shows the values of an edit that is still under way, without history and without keys. Before
/// the final value is recorded the preview is taken back, so that undo finds the original values.
class LitPropertyPreview {
public:
    bool IsShown() const { return m_firstStep != nullptr; }
    /// The later steps of an edit change nothing that the first one doesn't.
    void Show(CLitVornic& core, const LitRef<CLitCmdChangePropertyMap>& step);
    /// At the latest before the document goes.
    void TakeBack();

private:
    CLitVornic* m_pVornic = nullptr;
    /// Command that has recorded the values before the edit.
    LitRef<CLitCmdChangePropertyMap> m_firstStep;
};
