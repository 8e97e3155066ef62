/*
 * Switches redline mode, starts and ends the editing of a text in place, and hands clipboard calls
 * on to the clipboard kept in m_interaction. BeginTextEdit starts nothing while GetTextEditing
 * still returns an edit, so one edit at most is held there. Entering redline mode validates that
 * edit before the running interaction is cancelled. Cut leaves out what isn't seen, while Copy and
 * CutWithHidden pass on the whole selection.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/interaction/editing/LitTextEdit.h"
#include "engine/interaction/editing/LitTypedOn.h"
#include "engine/interaction/LitInteraction.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitBranches.h"
#include "engine/settings/preferences/LitLockedProperties.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitQueryManager.h"

// Redlining, editing texts in place, and the clipboard.

bool LitIsSeen(CLitModifiable& object) {
    // Visibility is tested for assembly groups alone; an object of another type counts as seen.
    auto* const group = dynamic_cast<CLitKAssyGroup*>(&object);
    return !group || IsBranchSeen(*group);
}

void CLitKSelectionManager::SetRedlineMode(bool on) {
    // Setting the mode it already has ends here, so a repeated call doesn't hold or release the
    // playback twice.
    if (std::exchange(m_bRedlineMode, on) == on) return;
    if (CLitQueryManager* const queries = m_pVornic ? m_pVornic->GetQueryManager() : nullptr)
        on ? queries->HoldPlayback() : queries->ReleasePlayback();
    if (CLitITextEditing* const text = on ? GetTextEditing() : nullptr) text->ValidateTextEdit();
    CancelInteraction();
    DropHover();
    UpdateCursor();
}

void CLitKSelectionManager::BeginTextEdit() {
    CLitKAssyGroup* const selected = GetSingleSelectedGroup();
    const LitRef<CLitActor> actor = selected ? selected->AsActor() : nullptr;
    if (!actor || !LitIsSeen(*actor)) return;
    if (!GetViewport() || GetTextEditing()) return;
    if (LitLockedProperties().Contains(QStringLiteral("Text.String"))) return;
    if (LitEditedDrawable::IsEditable(*actor)) CancelInteraction();
    // The member is emptied before End runs, so code reached from End no longer finds the former
    // object.
    if (const auto former = std::exchange(m_interaction->m_typedOn, {})) former->End();
    m_interaction->m_textEdit = LitTextEdit::Begin(*actor, *GetViewport(), [this] {
        // Taking the edit out of the member makes GetTextEditing return null from here on, while
        // the local pointer keeps the edit alive for the lines below.
        const std::shared_ptr<LitTextEdit> edit = std::exchange(m_interaction->m_textEdit, {});
        QWindow* const window = edit->GetViewport().GetWindow();
        if (window && edit->IsEndedWithReturn())
            m_interaction->m_typedOn = std::make_shared<LitTypedOn>(*m_pVornic, *window);
        UpdateCursor();
    });
    UpdateCursor();
}

CLitITextEditing* CLitKSelectionManager::GetTextEditing() const {
    return m_interaction->m_textEdit.get();
}

bool CLitKSelectionManager::Copy() {
    return m_interaction->GetClipboard(m_pVornic).Copy(*GetSelection());
}

bool CLitKSelectionManager::Cut() {
    if (m_bLockSelection) return false;
    const auto seen = LitMake<CLitSelection>();
    // The filter fills a new selection; the current one isn't changed by it.
    for (CLitModifiable* const object : GetSelection()->GetList())
        if (LitIsSeen(*object)) seen->Add(object);
    return m_interaction->GetClipboard(m_pVornic).Cut(GetViewport(), *seen);
}

bool CLitKSelectionManager::CutWithHidden() {
    if (m_bLockSelection) return false;
    return m_interaction->GetClipboard(m_pVornic).Cut(GetViewport(), *GetSelection());
}

bool CLitKSelectionManager::Paste() {
    CancelInteraction();
    return m_interaction->GetClipboard(m_pVornic).Paste(GetViewport());
}

bool CLitKSelectionManager::CopyProperties() {
    return m_interaction->GetClipboard(m_pVornic).CopyMetas(*GetSelection());
}
