/*
 * Keeps an observer's document type and CLitVornic up to date as switches and closings are
 * announced, and finds the manager and its linked text dialog by their run-time type.
 */
#include "gui/controls/frame/LitUIManager.h"

#include "gui/controls/frame/LitIObsPropList.h"

#include <QWidget>

void CLitIObsUIEvent::OnDocumentSwitch(bool after, LitDocType type) {
    if (!after) return;
    m_docType = type;
    if (type != LIT_DOC_3D) m_pVornic = nullptr;
}

void CLitIObsUIEvent::OnCloseVornic(CLitVornic*, bool closing) {
    if (closing) m_pVornic = nullptr;
}

void CLitIObsUIEvent::OnVornicSwitch(bool after, CLitVornic* core) {
    if (after) m_pVornic = core;
}

CLitUIManager::CLitUIManager() = default;

CLitUIManager* CLitUIManager::FindAbove(QWidget* widget) {
    // The search begins with the widget itself; a null widget gives null.
    for (; widget; widget = widget->parentWidget())
        if (auto* const manager = dynamic_cast<CLitUIManager*>(widget)) return manager;
    return nullptr;
}

CLitIObsPropList* CLitUIManager::GetLinkedTextDialog() const {
    return dynamic_cast<CLitIObsPropList*>(m_pLinkedTextWnd);
}
