#include "gui/controls/frame/LitSmartUpdateUI.h"

#include <QWidget>

#include <algorithm>
#include <cassert>

void CLitSmartUpdateUI::Update(std::uint32_t) {
    for (CLitSmartUpdateUI* const child : m_children)
        if (child->IsUpdateWanted()) child->Update(0);
}

void CLitSmartUpdateUI::UpdateIfActive(std::uint32_t hint) {
    if (!m_bSuspended) Update(hint);
}

void CLitSmartUpdateUI::AddUpdateChild(CLitSmartUpdateUI& child) {
    assert(&child != this);
    if (std::ranges::find(m_children, &child) == m_children.end()) m_children.push_back(&child);
}

void CLitSmartUpdateUI::RemoveUpdateChild(CLitSmartUpdateUI& child) {
    std::erase(m_children, &child);
}

bool CLitSmartUpdateUI::IsUpdateWanted(std::uint32_t mask) const {
    return mask ? m_nUpdateMask & mask : m_nUpdateMask;
}

void CLitSmartUpdateUI::ModifyUpdateMask(std::uint32_t add, std::uint32_t remove) {
    m_nUpdateMask = (m_nUpdateMask & ~remove) | add;
}

void CLitSmartUpdateUI::SetSuspendedRecursive(bool suspended) {
    for (CLitSmartUpdateUI* const child : m_children)
        child->SetSuspendedRecursive(suspended);
    m_bSuspended = suspended;
}

void CLitSmartUpdateUI::OnWindowShown(QWidget* window, bool shown) {
    auto* const node = dynamic_cast<CLitSmartUpdateUI*>(window);
    CLitSmartUpdateUI* const root = node ? node->GetUpdateRoot() : nullptr;
    if (!root) return;
    root->SetSuspendedRecursive(!shown);
    root->UpdateIfActive();
}
