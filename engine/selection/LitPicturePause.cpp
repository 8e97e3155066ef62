/*
 * Rests the text edit on construction and resumes it on destruction, but only if this object's own
 * request to rest succeeded.
 */
#include "engine/selection/LitPicturePause.h"

#include "engine/document/core/LitVornic.h"
#include "engine/selection/LitITextEditing.h"
#include "engine/selection/LitKSelectionManager.h"

LitPicturePause::LitPicturePause(CLitVornic& core) : m_core(&core) {
    CLitITextEditing* const text = FindTextEditing();
    m_bRests = text && text->RestTextEdit();
}

LitPicturePause::~LitPicturePause() {
    // Looked up again, as the edit may have ended since the constructor ran.
    CLitITextEditing* const text = FindTextEditing();
    if (m_bRests && text) text->ResumeTextEdit();
}

CLitITextEditing* LitPicturePause::FindTextEditing() const {
    const CLitKSelectionManager* const selections = m_core->GetSelectionManager();
    return selections ? selections->GetTextEditing() : nullptr;
}
