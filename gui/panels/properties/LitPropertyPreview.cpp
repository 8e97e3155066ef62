/*
 * Applies the steps of an unfinished edit to the document and puts the former values back from the
 * first step, the only one that captured them.
 */
#include "gui/panels/properties/LitPropertyPreview.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"

#include <QScopedValueRollback>

#include <utility>

void LitPropertyPreview::Show(CLitVornic& core, const LitRef<CLitCmdChangePropertyMap>& step) {
    m_pVornic = &core;
    {
        const LitUntrackedChange untracked(core.GetKeyframer(), false);
        // The other properties are gathered again when the edit has ended.
        const QScopedValueRollback quiet(core.GetPropertyManager()->m_bRefreshSuspended, true);
        // Captured once, before anything is applied; a later step would capture values of the
        // preview.
        if (!m_firstStep) {
            m_firstStep = step;
            step->Capture();
        }
        step->Apply();
    }
    for (const auto& viewport : core.GetViewportManager()->GetViewports())
        viewport->DrawSoon();
}

void LitPropertyPreview::TakeBack() {
    // Emptied first, so a second call does nothing.
    const LitRef<CLitCmdChangePropertyMap> first = std::exchange(m_firstStep, nullptr);
    if (!first) return;
    const LitUntrackedChange untracked(m_pVornic->GetKeyframer(), false);
    // Turns the step round: Apply now writes the captured values.
    first->Swap();
    first->Apply();
    m_pVornic->RedrawAll();
}
