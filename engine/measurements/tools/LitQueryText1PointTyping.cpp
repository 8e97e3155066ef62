/*
 * Opens a new label for typing with its whole proposed text selected, so that typing replaces it.
 * This happens only in LABEL mode and when the label is the single selected group.
 */
#include "engine/measurements/tools/LitQueryText1Point.h"
#include "engine/selection/LitITextEditing.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/viewport/LitViewport.h"

void CLitQueryText1Point::OnCommitted(const LitPick& pick, LitReferences /*references*/,
                                      CLitActor& label) {
    CLitKSelectionManager* const selections = pick.m_viewport.GetSelectionManager();
    // The selection may be locked.
    if (m_nMode != LitLabelMode::LABEL || !selections ||
        selections->GetSingleSelectedGroup() != &label)
        return;
    selections->BeginTextEdit();
    // The editor is asked for only after BeginTextEdit(), and may still be null then.
    if (CLitITextEditing* const text = selections->GetTextEditing())
        text->OnCommand(LitEditCommand::LIT_SELECT_ALL);
}
