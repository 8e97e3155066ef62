#include "gui/panels/properties/LitPropRow.h"

#include "gui/panels/properties/LitPropRowView.h"

#include <QCoreApplication>
#include <QKeyEvent>

#include <cassert>

void CLitPropRow::AddSubRow(const LitRef<CLitPropRow>& row) {
    assert(IsGroup() && !m_pOwnerList && row && !row->m_pParent);
    row->m_pParent = this;
    m_subRows.push_back(row);
}

void CLitPropRow::SetOwnerList(CLitPropRowView* list) {
    m_pOwnerList = list;
    for (const LitRef<CLitPropRow>& row : m_subRows)
        row->SetOwnerList(list);
    if (list || !m_control) return;
    // The control may be in the middle of reporting the edit that has led here.
    m_control->hide();
    m_control->deleteLater();
}

QWidget* CLitPropRow::NeedControl() {
    if (m_control || !m_pOwnerList || IsGroup()) return m_control;
    m_control = CreateControl();
    assert(m_control);
    // The control's handlers call the row, also after it has left the list.
    QObject::connect(m_control, &QObject::destroyed, [row = LitRef(this)] {});
    m_pOwnerList->AdoptControl(*this);
    UpdateControl();
    return m_control;
}

void CLitPropRow::BeginEdit() {
    QWidget* const control = NeedControl();
    if (!control || !control->isEnabled()) return;
    control->show();
    // As by the Tab key, which selects the text of a field.
    control->setFocus(Qt::TabFocusReason);
}

void CLitPropRow::OnEditorKey(const QKeyEvent& key) {
    BeginEdit();
    if (!m_control || !m_control->hasFocus()) return;
    QKeyEvent copy(key.type(), key.key(), key.modifiers(), key.text());
    QCoreApplication::sendEvent(m_control->window()->focusWidget(), &copy);
}
