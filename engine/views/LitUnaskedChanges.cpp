#include "engine/views/LitUnaskedChanges.h"

#include "engine/document/core/LitVornic.h"
#include "engine/render/images/LitBufferColor.h"
#include "engine/views/LitUntakenChanges.h"
#include "engine/views/LitView.h"

LitRef<CLitView> LitFindUnaskedChanges(const CLitVornic& core) {
    if (!LitHasUntakenWork(core)) return nullptr;
    const LitRef<CLitView> updated = LitFindUntakenChanges(core);
    CLitView& shown = *core.GetCurrentView();
    for (std::int32_t state = 0; state < CLitView::STATE_COUNT; ++state)
        updated->GetActorState(state) = shown.GetActorState(state);
    // The next save by the user asks about the rest.
    updated->m_changedByUser = shown.m_changedByUser;
    return updated;
}

LitViewForCopy::LitViewForCopy(const CLitVornic& core) {
    const LitRef<CLitView> updated = LitFindUnaskedChanges(core);
    if (!updated) return;
    m_view = core.GetCurrentView();
    m_former = LitClone(*m_view);
    m_former->SetThumbnail(m_view->GetThumbnail(), false);
    m_view->Assign(*updated);
    // Whoever opens the copy gets one of what the view shows there.
    m_view->SetThumbnail(nullptr, false);
}

LitViewForCopy::~LitViewForCopy() {
    if (!m_view) return;
    m_view->Assign(*m_former);
    m_view->SetThumbnail(m_former->GetThumbnail(), false);
}
