/*
 * Lets a window be refreshed only while it isn't suspended, and keeps a bit mask of the refreshes
 * it wants.
 */
#include "gui/controls/frame/LitSmartUpdateUI.h"

#include <QWidget>

void CLitSmartUpdateUI::UpdateIfActive(std::uint32_t hint) {
    if (!m_bSuspended) Update(hint);
}

bool CLitSmartUpdateUI::IsUpdateWanted(std::uint32_t mask) const {
    return mask ? m_nUpdateMask & mask : m_nUpdateMask;
}

void CLitSmartUpdateUI::ModifyUpdateMask(std::uint32_t add, std::uint32_t remove) {
    m_nUpdateMask = (m_nUpdateMask & ~remove) | add;
}

void CLitSmartUpdateUI::OnWindowShown(QWidget* window, bool shown) {
    auto* const node = dynamic_cast<CLitSmartUpdateUI*>(window);
    CLitSmartUpdateUI* const root = node ? node->GetUpdateRoot() : nullptr;
    if (!root) return;
    // The flag must change first: UpdateIfActive reads it, so a hidden window gets no refresh.
    root->SetSuspendedRecursive(!shown);
    root->UpdateIfActive();
}
