#include "engine/selection/LitKSelectionManager.h"

// Redlining, editing texts in place, and the clipboard.

void CLitKSelectionManager::SetRedlineMode(bool on) {
    if (std::exchange(m_bRedlineMode, on) != on) UpdateCursor();
}

void CLitKSelectionManager::BeginTextEdit() {}

CLitITextEditing* CLitKSelectionManager::GetTextEditing() const { return nullptr; }

bool CLitKSelectionManager::Copy() { return false; }

bool CLitKSelectionManager::Cut() { return false; }

bool CLitKSelectionManager::Paste() { return false; }

bool CLitKSelectionManager::CopyProperties() { return false; }
