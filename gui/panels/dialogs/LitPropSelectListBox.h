#pragma once

#include "gui/controls/lists/LitListBox.h"

class CLitColumnTreeList;
class CLitColumnTreePropSet;
class CLitKBOMManager;

/// A list of properties whose entries hold their keys as data. Editing an entry gives its column a
/// caption of its own.
class CLitPropSelectListBox : public CLitListBox {
public:
    using CLitListBox::CLitListBox;

    QString GetKey(int index) const { return item(index)->data(Qt::UserRole).toString(); }
    void AddProperty(const QString& key, const QString& text);

    // Not owned; needed for editing only.
    const CLitColumnTreeList* m_pColumnList = nullptr;
    const CLitKBOMManager* m_pBOM = nullptr;

protected:
    QString GetItemText(int index) const override;
    QString MakeItemText(int index, const QString& edited) const override;

private:
    CLitColumnTreePropSet* FindColumn(int index) const;
};
