/*
 * Keeps each row's property key in Qt::UserRole beside its text, and links the row by that key to
 * its column and caption.
 */
#include "gui/panels/dialogs/LitPropSelectListBox.h"

#include "engine/bom/LitKBOMManager.h"

void CLitPropSelectListBox::AddProperty(const QString& key, const QString& text) {
    auto* const entry = new QListWidgetItem(text);
    entry->setData(Qt::UserRole, key);
    addItem(entry);
}

// Null without a column list and a BOM; the dialog gives them only to its displayed list.
CLitColumnTreePropSet* CLitPropSelectListBox::FindColumn(int index) const {
    return m_pColumnList && m_pBOM ? m_pColumnList->FindColumn(GetKey(index)) : nullptr;
}

QString CLitPropSelectListBox::GetItemText(int index) const {
    const CLitColumnTreePropSet* const column = FindColumn(index);
    return column ? m_pBOM->GetColumnLabel(*column) : QString();
}

QString CLitPropSelectListBox::MakeItemText(int index, const QString& edited) const {
    CLitColumnTreePropSet* const column = FindColumn(index);
    if (!column) return item(index)->text();
    // Typing the key's own label clears the column's caption instead of storing a copy.
    column->SetLabel(edited == m_pBOM->GetKeyLabel(GetKey(index)) ? QString() : edited);
    return QStringLiteral("%1 (%2)").arg(m_pBOM->GetColumnLabel(*column), GetKey(index));
}
