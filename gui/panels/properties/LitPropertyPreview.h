#pragma once

#include "engine/commands/edit/LitCmdChangePropertyMap.h"

class CLitVornic;

/// Shows the values of an edit that is still under way, without history and without keys. Before
/// the final value is recorded the preview is taken back, so that undo finds the original values.
class LitPropertyPreview {
public:
    bool IsShown() const { return m_firstStep != nullptr; }
    /// All steps of one edit change the same properties of the same objects.
    void Show(CLitVornic& core, const LitRef<CLitCmdChangePropertyMap>& step);
    /// At the latest before the document goes.
    void TakeBack();

private:
    CLitVornic* m_pVornic = nullptr;
    /// Command that has recorded the values before the edit.
    LitRef<CLitCmdChangePropertyMap> m_firstStep;
};
